// The entries of a menu or list in a form: clicked, or found by typing how they begin.
#pragma once
#include <optional>
#include <string>

#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

// The new value; nothing when it was cancelled.
Aufgabe<std::optional<std::string>> eintragWaehlen(FormFeldPtr feld);

}  // namespace ostrel
