// What pages say of their own order, and what no longer holds when they have moved since: what is written on them
// stays.
#pragma once
#include <memory>
#include <set>

#include "data/dokument/pdf_bearbeitung.h"
#include "grund/aufgabe.h"

namespace ostrel {

std::set<int> verzeichnisSeiten(const SeitenListe& seiten);  // of a contents page, by the links that cover its lines

struct VeralteteZahlen {
  bool seitenzahlen = false;  // in headers, footers and stamps
  bool verzeichnis = false;   // of contents
  bool eintraege = false;     // there: pages that came later have none
};
Aufgabe<VeralteteZahlen> veralteteZahlen(std::shared_ptr<const PdfBearbeitung> b);

}  // namespace ostrel
