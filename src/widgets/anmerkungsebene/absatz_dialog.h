// Asks for the margins and spacing of a paragraph that is being written, in millimetres.
#pragma once
#include <optional>

#include "grund/aufgabe.h"

namespace ostrel {

struct AbsatzWerte {  // points, added to what the paragraph has
  double links = 0, rechts = 0;
  double erste = 0;  // first line; negative: it hangs out
  double davor = 0;
  std::optional<double> zeilenabstand{};  // factor; none: as it is
  bool operator==(const AbsatzWerte&) const = default;
};

Aufgabe<std::optional<AbsatzWerte>> absatzDialog(AbsatzWerte jetzt);

}  // namespace ostrel
