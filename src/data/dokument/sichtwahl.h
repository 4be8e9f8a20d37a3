#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

// What PdfBearbeitung::gezeigt leaves out beyond what the document hides itself.
struct Sichtwahl {
  std::optional<std::vector<int>> seiten{};       // these, in this order; none: all
  std::function<bool(const Anmerkung&)> zeigt{};  // own comments; none: all
  bool ohneKommentare = false;                    // neither own ones nor those of other programs
};

}  // namespace ostrel
