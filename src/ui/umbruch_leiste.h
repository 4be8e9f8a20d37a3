// A bar of controls in blocks with thin lines between them. Where it is too narrow, whole blocks go to the next row.
#pragma once
#include <vector>

#include "oberflaeche/knoten.h"

namespace ostrel {
Knoten UmbruchLeiste(std::vector<Kinder> bloecke);
}
