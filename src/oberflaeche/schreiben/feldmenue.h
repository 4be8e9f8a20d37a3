// The context menu that all text fields share.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "oberflaeche/navigator.h"

namespace ostrel {

struct FeldMenue {
  bool auswahl = false, schreibbar = true;  // something is selected and may be copied; the text can be changed
  std::vector<MenueZeile> eigene{};         // further rows
};
// Answers "rueckgaengig", "ausschneiden", "kopieren", "einfuegen", "alles_auswaehlen", "loeschen" or the id of one of
// the further rows.
Aufgabe<std::optional<std::string>> feldmenueZeigen(Punkt fenster, FeldMenue menue);

}  // namespace ostrel
