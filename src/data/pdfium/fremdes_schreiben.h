// Writes the user's changes to annotations of other programs into a document that is about to be saved.
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "data/pdfium/fremde_anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

// By page index, each page with all of its foreign annotations. Pages where none is `zuSchreiben()` can be left out.
// Without `mitAntworten` only removals and new texts are written. `eigeneDarunter`: for each of a page, how many of our
// own annotations will lie below it (fremdesEinreihen).
Aufgabe<> fremdeInDokument(std::shared_ptr<PdfDocument> dokument, std::map<int, std::vector<FremdeAnmerkungPtr>> fremde,
                           bool mitAntworten, std::map<int, std::vector<int>> eigeneDarunter = {});

}  // namespace ostrel
