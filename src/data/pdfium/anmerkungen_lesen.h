// What the editor shows and edits on the pages of a document that has just been opened: its own annotations, those of
// other programs and the form fields. Read from the file itself, so that no page has to be laid out for it.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/formular/formular.h"
#include "data/pdfium/eigene_stellen.h"
#include "data/pdfium/fremde_anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDatei;
class PdfDocument;

// By page index; pages without any are missing. Positions count from the lower left corner of the visible box.
struct GeleseneAnmerkungen {
  std::map<int, std::vector<AnmerkungPtr>> anmerkungen;  // sounds come without their recording: see pdf_ton.h
  std::map<int, std::vector<FremdeAnmerkungPtr>> fremde;
  std::map<int, std::vector<FormFeldPtr>> felder;
  std::map<int, EigeneStellen> stellen;
  std::set<int> anhangSeiten;  // pages with files that annotations of other programs hold
};

// Takes the application's own annotations off the engine's pages, where they would be drawn twice: call it once, before
// the document is shown. `datei` is the same file as the raw readers have it (Rohdaten::datei); null: it is opened
// anew.
Aufgabe<GeleseneAnmerkungen> anmerkungenEinlesen(std::shared_ptr<PdfDocument> dokument,
                                                 std::shared_ptr<const PdfDatei> datei = nullptr);

}  // namespace ostrel
