// Compares two PDF files as they look, page by page: what only one of them shows stands out in a new document.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "engine/dokument.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct SeitenUnterschied {
  int seite = 0;         // from 1
  double anteil = 0;     // of all that has ink in either
  int64_t entfernt = 0;  // pixels with ink only in the old version, or clearly darker there
  int64_t hinzu = 0;     // the same in the new one
  // By pixels, not by share: a single digit counts on a full page, too. Fewer than these come from rounding.
  bool sichtbar() const { return entfernt + hinzu >= 4; }
};

struct PdfVergleich {
  Bytes pdf;
  std::vector<SeitenUnterschied> unterschiede;  // of the pages that both have
  int seitenAlt = 0, seitenNeu = 0;
};

struct VergleichsSeite {
  Bytes pdf;
  std::string name;
  PdfDocument::PasswordProvider kennwort{};
};
// `fortschritt`: the page that comes next, from 1, and how many there are.
Aufgabe<PdfVergleich> pdfsVergleichen(VergleichsSeite alt, VergleichsSeite neu,
                                      std::function<void(int seite, int seiten)> fortschritt = {});

}  // namespace ostrel
