// The dialogs of redaction and clean-up.
#pragma once
#include <optional>
#include <string>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_muster.h"

namespace ostrel {

struct SchwaerzWahl {
  std::string darstellung = "schwarz";  // "verpixeln", "weich"
  uint32_t farbe = 0xFF000000;
  std::string text{};
  bool alsBild = false;  // the pages are rebuilt as pictures
};
Aufgabe<std::optional<SchwaerzWahl>> schwaerzenDialog(int bereiche);

Aufgabe<std::optional<MusterSuche>> musterSchwaerzenDialog();

// `hinweis`: what else the user should know, in words. `formular`: there are form fields.
Aufgabe<std::optional<Bereinigung>> bereinigenDialog(BereinigungErgebnis da, std::string hinweis, bool formular);

}  // namespace ostrel
