// A bar of controls in blocks with thin lines between them. Where it is too narrow, whole blocks go to the next row.
#pragma once
#include <functional>
#include <vector>

#include "oberflaeche/knoten.h"

namespace ostrel {
// `gemessen` is told how wide one row with all of it is, and how much room there is: to leave out what can be spared.
Knoten UmbruchLeiste(std::vector<Kinder> bloecke, std::function<void(int einzeilig, int platz)> gemessen = {});
}
