// Values of form fields that the standard fonts cannot show (Turkish, Greek, Cyrillic …). PDFium stores them but draws
// them badly; here they get a picture with embedded fonts, in the place of PDFium's text.
#pragma once
#include "data/modell/formular.h"
#include "data/pdf_roh/pdf_nachtrag.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/schrift.h"

namespace ostrel {

struct Feldtext {
  FormFeldPtr feld;  // as it was before it got the value
  Feldschrift schrift;
  std::string wert;
};

// On the engine's worker: draws the text into a stamp over the widget and ties the two together.
void feldtextSchreiben(FPDF_PAGE seite, FPDF_ANNOTATION widget, Schrift& schrift, const Feldtext& text,
                       const std::string& marke);
// In the finished file: moves the pictures out of the stamps into the appearances of their widgets.
void feldtexteEinsetzen(PdfRoh& roh);

}  // namespace ostrel
