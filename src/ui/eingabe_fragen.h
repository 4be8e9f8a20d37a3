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
  std::optional<double> vorgabe{};
  double min = 0, max = 1e9;
  int nachkomma = 2;       // 0: whole numbers only
  bool tausender = false;  // "1.000" is a thousand although there may be decimals
};
Aufgabe<std::optional<double>> zahlErfragen(ZahlFrage frage);  // nothing when it was cancelled

// Where a printer or scanner is, trimmed; nothing when nothing was typed. `enter`: the key is enough to confirm.
Aufgabe<std::optional<std::string>> geraeteAdresseErfragen(std::string titel, std::string schluessel, bool enter);

}  // namespace ostrel
