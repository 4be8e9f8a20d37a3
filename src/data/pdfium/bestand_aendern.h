// Changes to annotations and form fields that stand in the opened file, made where they stand.
#pragma once
#include <set>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/fremde_anmerkung.h"
#include "data/pdfium/notizen.h"

namespace ostrel {

// What is new below a comment that stands in the file: notes that lead to it.
struct Notizwechsel {
  int kommentar = -1;        // its place in /Annots
  std::vector<int> weg{};    // the places of answers that were deleted
  std::vector<Notiz> neu{};  // those with a state take the place of the last one that was written here
  bool leer() const { return weg.empty() && neu.empty(); }
};

// One of the page's own annotations.
struct EigenerPlatz {
  int stelle = -1;          // in /Annots; -1: it is new
  bool gezeichnet = false;  // it comes from the sheet, in place of the one that stands there
  std::string daten{};      // its private text, when that alone is new
  std::string name{};       // for one that has none yet
};

// One page of the file.
struct Bestand {
  int blatt = -1;                          // the sheet on which its new annotations are drawn; -1: it has none
  std::vector<EigenerPlatz> eigene{};      // as they lie above each other; those drawn in the order of the sheet
  std::set<int> weg{};                     // places in /Annots of own annotations that go, and of all that hangs on them
  std::vector<Notizwechsel> notizen{};
  std::vector<FremdeAnmerkungPtr> fremde;  // annotations of other programs that the user has changed
  std::vector<FormFeldPtr> entfernt{}, verschoben{};  // fields
  std::vector<Textumzug> umzuege{};                   // what changed texts moved, and with them what lies there
  std::set<int> eigeneStellen{};                      // of own annotations, which know where they belong
  bool eigenesNeu = false;                            // there are changes to those
  bool leer() const {
    return !eigenesNeu && weg.empty() && notizen.empty() && fremde.empty() && entfernt.empty() && verschoben.empty() &&
           umzuege.empty();
  }
};

// `seite`: the page's object. Answers the objects of its own annotations in their order, and 0 for new ones.
std::vector<int> bestandAendern(PdfRoh& roh, int seite, const Bestand& bestand);

}  // namespace ostrel
