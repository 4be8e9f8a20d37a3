// Takes out of pages what their document hides, for copies in which nothing would hide it any more.
#pragma once
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

// What lies on layers that are switched off. Throws where a page cannot be read for certain.
Bytes ohneVersteckteEbenen(Bytes pdf);
// These pages end where they are cut: nothing beside them can be shown again.
Bytes blaetterKuerzen(Bytes pdf, const std::vector<int>& seiten);

}  // namespace ostrel
