// PDFium draws annotations that bring no appearance along, but not lines, polygons and polylines.
#pragma once
#include "engine/pdfium.h"

namespace ostrel {

// Gives them one: in the colours of the file, as wide as /Border says (/BS is out of PDFium's reach), without line
// ends.
void linienbilderErgaenzen(FPDF_PAGE seite);

}  // namespace ostrel
