// The entries of a menu or list in a form: clicked, or found by typing how they begin.
#pragma once
#include <optional>
#include <string>

#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

struct Eintragswahl {
  std::string wert{};   // the field's new one
  bool weiter = false;  // Tab took it: typing goes on in the next field
};

// Nothing when it was cancelled.
Aufgabe<std::optional<Eintragswahl>> eintragWaehlen(FormFeldPtr feld);

}  // namespace ostrel
