// What a page hides, on layers that are switched off or beside its visible part: nobody can mean these texts.
#pragma once
#include <unordered_set>

#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

class Ebenensicht;
class PdfObjekte;
struct Inhaltsstrom;
struct PdfDocumentUse;

// On layers that are switched off, also inside forms.
std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);
std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfObjekte& roh, const Ebenensicht& sicht,
                                                      const Inhaltsstrom& strom);
// Also what lies wholly beside the visible page, as after cropping: for other formats.
std::unordered_set<FPDF_PAGEOBJECT> ungesehene(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);
void ungeseheneEntfernen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);  // from the loaded page alone

// Whether a picture or a text goes on beyond the visible page: all of the sheet (`blatt`) can be shown again.
bool abgeschnitten(FPDF_PAGE seite, const PdfRechteck& blatt);

}  // namespace ostrel
