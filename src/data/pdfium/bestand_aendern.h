// Changes to annotations and form fields that stand in the opened file, made where they stand.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/fremde_anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

// One page of the file.
struct Bestand {
  int blatt = -1;                          // the sheet on which its new annotations are drawn; -1: it has none
  std::set<int> weg{};                     // places in /Annots of own annotations that go, or are written anew
  std::set<int> notizen{};                 // those of own replies below annotations of other programs
  std::vector<FremdeAnmerkungPtr> fremde;  // annotations of other programs that the user has changed
  std::vector<FormFeldPtr> entfernt{}, verschoben{};  // fields
  std::vector<Textumzug> umzuege{};                   // what changed texts moved, and with them what lies there
  std::set<int> eigene{};                             // places of own annotations, which know where they belong
  bool leer() const {
    return weg.empty() && fremde.empty() && entfernt.empty() && verschoben.empty() && umzuege.empty();
  }
};

// Replies and states for annotations of other programs are drawn on their sheets first: `bestandAendern` ties them
// together.
Aufgabe<> antwortenInDokument(std::shared_ptr<PdfDocument> blaetter,
                              std::map<int, std::vector<FremdeAnmerkungPtr>> fremde);

// `seite`: the page's object.
void bestandAendern(PdfRoh& roh, int seite, const Bestand& bestand);

}  // namespace ostrel
