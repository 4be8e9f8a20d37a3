// Measuring areas in the file: the viewports of pages that carry a scale.
#pragma once
#include "data/modell/seiten/messbereich.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

Messbereiche messbereicheAus(const PdfObjekte& roh);  // never fails
// For the pages in the map; an empty list removes a page's areas. Viewports without a scale that we understand (maps,
// unknown units) and those that already say the same stay as they are.
void messbereicheSchreiben(PdfRoh& roh, const Messbereiche& bereiche);
// The /Measure of a viewport or an annotation, for a drawing that is `faktor` times as large now.
PdfWert massFuerGroesse(const PdfObjekte& roh, PdfWert mass, double faktor);

}  // namespace ostrel
