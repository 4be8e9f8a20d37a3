// Layers that a document hides: nobody can mean their texts.
#pragma once
#include <unordered_set>

#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

class Ebenensicht;
class PdfObjekte;
struct Inhaltsstrom;
struct PdfDocumentUse;

// Also those inside forms.
std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);
std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfObjekte& roh, const Ebenensicht& sicht,
                                                      const Inhaltsstrom& strom);
void verstecktesEntfernen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);  // from the loaded page alone

}  // namespace ostrel
