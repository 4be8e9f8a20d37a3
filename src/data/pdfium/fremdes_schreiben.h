// Writes the user's changes to annotations of other programs into a document that is about to be saved.
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "data/pdfium/fremde_anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;
class PdfRoh;

// By page index, each page with all of its foreign annotations. Pages where none is `zuSchreiben()` can be left out.
// Without `mitAntworten` only removals and new texts are written.
Aufgabe<> fremdeInDokument(std::shared_ptr<PdfDocument> dokument, std::map<int, std::vector<FremdeAnmerkungPtr>> fremde,
                           bool mitAntworten);

// A page's own annotations, drawn last, and those of others, by their places in the file that the page comes from.
struct Schichtung {
  std::vector<int> eigene{};  // -1: newer than all
  std::vector<FremdeAnmerkungPtr> fremde{};
  bool gemischt() const;  // others lie in front of own ones
};
// What lay in front of a comment lies there again.
void schichten(PdfRoh& roh, int seite, const Schichtung& s);

}  // namespace ostrel
