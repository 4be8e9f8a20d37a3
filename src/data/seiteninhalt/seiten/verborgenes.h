// Takes out of pages what their document hides, for copies in which nothing would hide it any more.
#pragma once
#include "grund/bytes.h"

namespace ostrel {

// What lies on layers that are switched off. Throws where a page cannot be read for certain.
Bytes ohneVersteckteEbenen(Bytes pdf);

}  // namespace ostrel
