// Colour spaces that mix printing colours: PDF/A wants each colour described by itself as well.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

void druckfarbenBeschreiben(PdfRoh& roh);

}  // namespace ostrel
