// The annotations that pages of a file list: taking some away, and bringing in new ones from other files.
#pragma once
#include <functional>
#include <set>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Takes the annotations at these places of /Annots off the page, and their windows with them.
void annotationenEntfernen(PdfRoh& roh, int seite, std::set<int> stellen);
// The places of these annotations and of all that was answered to them.
std::set<int> mitAntworten(const PdfRoh& roh, int seite, std::set<int> stellen);

// Brings over what stands on the pages of `blaetter`: that of its i-th page comes to the end of page `seiten[i]`.
// `welche`: only those for which it answers true, by the page's index and the annotation.
void annotationenUebernehmen(PdfRoh& roh, const PdfDatei& blaetter, const std::vector<int>& seiten,
                             const std::function<bool(int, const PdfWert&)>& welche = {});

}  // namespace ostrel
