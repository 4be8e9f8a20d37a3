// Short dialogs with one field: ask for a text or a number.
#pragma once
#include <optional>
#include <string>

#include "grund/aufgabe.h"

namespace ostrel {

// The text exactly as typed, nothing when it was cancelled.
Aufgabe<std::optional<std::string>> textErfragen(std::string titel, std::string vorgabe = {}, bool mehrzeilig = true);

struct ZahlFrage {
  std::string titel, hilfe;         // `hilfe` stands below the field
  std::string davor{}, dahinter{};  // fixed texts in the field: "1 :", "mm"
  std::string vorgabe{};
};
// As people type numbers, "1.000" and "12,5"; nothing for everything that is not a finite number.
Aufgabe<std::optional<double>> zahlErfragen(ZahlFrage frage);
std::optional<double> zahlAusEingabe(std::string text);

// Where a printer or scanner is, trimmed; nothing when nothing was typed. `enter`: the key is enough to confirm.
Aufgabe<std::optional<std::string>> geraeteAdresseErfragen(std::string titel, std::string schluessel, bool enter);

}  // namespace ostrel
