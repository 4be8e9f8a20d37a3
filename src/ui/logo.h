// The program's mark and name, as the start page shows them.
#pragma once
#include "oberflaeche/bausteine.h"

namespace ostrel {
Knoten Logo();
}
