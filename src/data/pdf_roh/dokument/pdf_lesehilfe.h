// What screen readers and title bars need, written into the file.
#pragma once
#include "data/modell/seiten/lesehilfe.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// `felderBeschriften`: form fields without a description get their name as one.
void lesehilfeSchreiben(PdfRoh& roh, const Lesehilfe& lesehilfe, bool felderBeschriften);

}  // namespace ostrel
