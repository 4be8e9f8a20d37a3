// Whether a picture of a page shows nothing but paper: one rule for new scans and for pages of a document.
#pragma once
#include "data/bilder/bildpunkte.h"

namespace ostrel {

// What is left on backs of sheets does not count: punched holes, dust, folds, what shines through. The shortest entry
// does. Grey or RGB.
bool leeresBlatt(const Bildpunkte& bild);

}  // namespace ostrel
