// Layers that a document hides: nobody can mean their texts.
#pragma once
#include "data/seiteninhalt/textzeilen.h"

namespace ostrel {

struct PdfDocumentUse;

void ohneVersteckte(Textstuecke& alle, FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index);

}  // namespace ostrel
