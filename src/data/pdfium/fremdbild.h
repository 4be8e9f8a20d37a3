// Annotations of other programs that bring no appearance along, drawn as their entries describe them: the engine shows
// some of them poorly and others not at all.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Gives the annotation an appearance when it has none and the engine would not draw it rightly. Answers are hidden.
void fremdbildSchreiben(PdfRoh& roh, int annotation);
// The same for all pages. Annotations keep their places.
void fremdbilderErgaenzen(PdfRoh& roh);
bool fremdbildFehlt(const PdfObjekte& roh, const PdfWert& annotation);

}  // namespace ostrel
