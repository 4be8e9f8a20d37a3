// The scripts of a whole form in the file: the document's named JavaScript and the order of calculation.
#pragma once
#include "data/modell/formular/formular_skripte.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// What an action runs; nothing when it is no script. Typesetters write UTF-8 there without saying so.
std::optional<std::string> skriptText(const PdfObjekte& roh, const PdfWert& aktion);
FormularSkripte formularSkripteAus(const PdfObjekte& roh);  // never fails
// What the file says already stays as it is.
void formularSkripteSchreiben(PdfRoh& roh, const FormularSkripte& skripte);

}  // namespace ostrel
