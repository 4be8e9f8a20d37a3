#pragma once
#include "data/pdf_roh/datei/pdf_datei.h"

namespace ostrel {

// Whether the pages of a later state of a file draw what they did when it was signed: their contents, and the fonts,
// pictures and forms that these name. Their fields stand where they stood.
bool zeichnetDasselbe(const PdfDatei& damals, const PdfDatei& jetzt);

// Whether a later state of a file has nothing new but signatures.
bool nurSigniert(const PdfDatei& damals, const PdfDatei& jetzt);

}  // namespace ostrel
