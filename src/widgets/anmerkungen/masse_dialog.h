// Asks for the exact position and size of something on a page, in millimetres.
#pragma once
#include <optional>

#include "grund/aufgabe.h"

namespace ostrel {

struct ObjektMasse {  // points; x and y from the upper left corner of the page
  double x = 0, y = 0, breite = 0, hoehe = 0;
  bool operator==(const ObjektMasse&) const = default;
};

// Nothing when it was cancelled, and when nothing was changed.
Aufgabe<std::optional<ObjektMasse>> masseDialog(ObjektMasse jetzt);

}  // namespace ostrel
