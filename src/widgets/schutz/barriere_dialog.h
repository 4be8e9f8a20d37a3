// Shows what the check for accessibility found.
#pragma once
#include <vector>

#include "data/dokument/barrierefreiheit.h"
#include "grund/aufgabe.h"

namespace ostrel {
Aufgabe<bool> barriereBerichtZeigen(std::vector<PruefBefund> befunde);  // true: mend what can be mended
}
