// Handwritten signatures for whoever needs one. Who keeps them sets how they are chosen.
#pragma once
#include <functional>
#include <optional>

#include "data/modell/anmerkungen/unterschrift.h"
#include "grund/aufgabe.h"

namespace ostrel {

inline std::function<Aufgabe<std::optional<Unterschrift>>()> handschriftWaehlen;  // null: there are none

}  // namespace ostrel
