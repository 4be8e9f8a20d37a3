// Whether the picture of a page shows nothing that somebody wrote, printed or drew: one rule for all scans, and one for
// pages that programs have drawn.
#pragma once
#include "data/bilder/bildpunkte.h"

namespace ostrel {

// Paper of any colour, with what is left on the backs of sheets: holes, dust, shadows at the edges, folds, and what
// shines through from the other side. A single short word is enough to keep a page. For background tasks.
bool ohneSchrift(const Bildpunkte& seite);
bool einfarbig(const Bildpunkte& seite);

}  // namespace ostrel
