// What pages say of their own order, and what no longer holds when they have moved since: what is written on them
// stays.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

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

// By how much more than their places the numbers are that are printed on these pages, once `davor` sheets stand before
// them. 0 where they do not count through the whole document. `seiten`: with their titles, whose numbers do not count.
Aufgabe<int> gedruckterVersatz(std::shared_ptr<const PdfBearbeitung> b, std::map<int, std::vector<std::string>> seiten,
                               int davor);

}  // namespace ostrel
