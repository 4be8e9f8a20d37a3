// The button that switches snapping on and off, and its menu of what the pointer snaps to.
#pragma once
#include <memory>

#include "oberflaeche/knoten.h"

namespace ostrel {

class AnmerkungsSteuerung;

Knoten FangMenue(std::shared_ptr<AnmerkungsSteuerung> steuerung);

}  // namespace ostrel
