// The annotations that pages of a file list: taking some away, and bringing in new ones from other files.
#pragma once
#include <set>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Pages that other programs have copied may list the same annotations. Each gets its own, at the same places: what is
// done to them on one page must leave the others as they are.
void annotationenTrennen(PdfRoh& roh);

// Takes the annotations at these places of /Annots off the page, and their windows with them.
void annotationenEntfernen(PdfRoh& roh, int seite, std::set<int> stellen);
// The places of these annotations and of all that was answered to them.
std::set<int> mitAntworten(const PdfRoh& roh, int seite, std::set<int> stellen);

void annotationenAnfuegen(PdfRoh& roh, int seite, std::vector<PdfWert> neue);

// The application's own annotations on a page as they lie above each other: their objects, and 0 for new ones.
// `gezeichnet`: which of them come from elsewhere.
struct Eigenfolge {
  std::vector<int> objekte{};
  std::vector<bool> gezeichnet{};
};
// Brings over what stands on the pages of `blaetter`: that of its i-th page comes to page `seiten[i]`. What was drawn
// anew keeps its object and its place, so that all that other programs wrote about it still leads to it; the rest comes
// to the end.
void annotationenUebernehmen(PdfRoh& roh, const PdfDatei& blaetter, const std::vector<int>& seiten,
                             std::vector<Eigenfolge> eigene);
// Puts the page's annotations with these objects into this order, on the places that they have together.
void annotationenOrdnen(PdfRoh& roh, int seite, const std::vector<int>& objekte);

}  // namespace ostrel
