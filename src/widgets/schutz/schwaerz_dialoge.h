// The dialogs of redaction and clean-up.
#pragma once
#include <optional>
#include <string>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "widgets/kern/geschwaerztes.h"

namespace ostrel {

struct SchwaerzWahl {
  std::string darstellung = "schwarz";  // "verpixeln", "weich"
  uint32_t farbe = 0xFF000000;
  std::string text{};
  bool alsBild = false;  // the pages are rebuilt as pictures
};
// `datei`: what the next save will replace, if there is one.
Aufgabe<std::optional<SchwaerzWahl>> schwaerzenDialog(int bereiche, std::string mitgehendes, std::string datei);

Aufgabe<std::optional<MusterSuche>> musterSchwaerzenDialog();

struct BereinigenFrage {
  BereinigungErgebnis da;
  Wiederholungen reste;  // where redacted text still stands; what can be removed of it is chosen
  std::vector<VerborgenerFeldtext> feldtexte;
  std::string verdecktes;  // what the clean-up leaves below shapes, as a sentence
  bool formular = false;   // there are form fields
};
struct BereinigenWahl {
  Bereinigung was;
  std::vector<VerborgenerFeldtext> feldtexte;
};
Aufgabe<std::optional<BereinigenWahl>> bereinigenDialog(BereinigenFrage frage);

}  // namespace ostrel
