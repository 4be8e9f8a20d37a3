// The dialogs of redaction and clean-up.
#pragma once
#include <optional>
#include <string>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_muster.h"
#include "widgets/kern/geschwaerztes.h"

namespace ostrel {

struct SchwaerzWahl {
  std::string darstellung = "schwarz";  // "verpixeln", "weich"
  uint32_t farbe = 0xFF000000;
  std::string text{};
  bool alsBild = false;  // the pages are rebuilt as pictures
};
Aufgabe<std::optional<SchwaerzWahl>> schwaerzenDialog(int bereiche, std::string mitgehendes);

Aufgabe<std::optional<MusterSuche>> musterSchwaerzenDialog();

// `reste`: where redacted text still stands; what can be removed of it is chosen. `formular`: there are form fields.
Aufgabe<std::optional<Bereinigung>> bereinigenDialog(BereinigungErgebnis da, Wiederholungen reste, bool formular);

}  // namespace ostrel
