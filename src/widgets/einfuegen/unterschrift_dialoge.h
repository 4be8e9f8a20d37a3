// The user's handwritten signatures: chosen from those that are kept, drawn, or taken from a picture of one on paper.
#pragma once
#include <optional>

#include "data/modell/anmerkungen/unterschrift.h"
#include "grund/aufgabe.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

Aufgabe<std::optional<Unterschrift>> unterschriftWaehlen();

}  // namespace ostrel
