// PDFium draws annotations that bring no appearance along, but not lines, polygons and polylines, and marked text only
// when it stands level.
#pragma once
#include "engine/pdfium.h"

namespace ostrel {

// Gives them what is missing: in the colours of the file, as wide as /Border says (/BS is out of PDFium's reach),
// without line ends. For pages that are only drawn or flattened: their entries change.
void linienbilderErgaenzen(FPDF_PAGE seite);

}  // namespace ostrel
