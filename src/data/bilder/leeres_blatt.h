// Whether the picture of a page shows nothing that somebody wrote, printed or drew. One rule for scans and for
// documents.
#pragma once
#include "data/bilder/bildpunkte.h"

namespace ostrel {

// Paper of any colour, with what is left on the backs of sheets: holes, dust, shadows at the edges, folds, and what
// shines through from the other side. A single short word is enough to keep a page. For background tasks.
bool ohneSchrift(const Bildpunkte& seite);

}  // namespace ostrel
