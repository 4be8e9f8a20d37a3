// Annotations that only the file knows, such as links, go along when the text below them has moved.
#pragma once
#include <set>
#include <vector>

#include "data/modell/text/textumzug.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// `seite`: the page's object. Windows of comments and those at the places in `ausser` stay, and so do fields, which are
// put where the document has them; unless it is a copy to look at. Answers the places of links whose words are gone.
std::set<int> umgezogeneAnnotationen(PdfRoh& roh, int seite, const std::vector<Textumzug>& umzuege,
                                     const std::set<int>& ausser, bool mitFeldern = false);

// For a page that PDFium has taken over, without the application's own annotations. What its source says of the others
// is found by their old places, until these are forgotten.
void annotationenUmziehen(PdfRoh& roh, int seite, const std::vector<Textumzug>& umzuege, bool mitFeldern);
void alteOrteVergessen(PdfRoh& roh);

}  // namespace ostrel
