// Layers that a document hides: nobody can mean their texts.
#pragma once
#include <unordered_set>

#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

struct PdfDocumentUse;

// Also those inside forms.
std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);
void verstecktesEntfernen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);  // from the loaded page alone
void ohneVersteckte(Textstuecke& alle, FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);

}  // namespace ostrel
