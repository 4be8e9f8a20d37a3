// Lines and polygons of other programs that bring no picture along, drawn as this program draws its own.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Gives the annotation its appearance when it is such a one and has none.
void linienbildSchreiben(PdfRoh& roh, int annotation);

}  // namespace ostrel
