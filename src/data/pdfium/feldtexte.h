// Values, entries and captions of form fields beyond Latin-1 (the euro sign, Turkish, Greek …). PDFium stores them but
// draws them with fonts that do not fit; here they get a picture of their own in the place of its text. So do lists.
#pragma once
#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdfium/schrift.h"

namespace ostrel {

struct Feldtext {
  FormFeldPtr feld;  // as it was before it got the value
  Feldschrift schrift;
  std::string wert;
  bool quer = false;  // its text runs up or down the page
};

double automatischeGroesse(double feldhoehe);  // of one line, as it is painted on the screen
bool brauchtFeldtext(const FormFeld& feld, std::string_view wert);
// On the engine's worker: draws the text into a stamp over the widget and ties the two together.
void feldtextSchreiben(FPDF_PAGE seite, FPDF_ANNOTATION widget, Schrift& schrift, const Feldtext& text,
                       const std::string& marke);
// In the finished file: moves the pictures out of the stamps into the appearances of their widgets.
void feldtexteEinsetzen(PdfRoh& roh);
// PDFium sets text so close to the frame that the dots of an "Ä" are lost: in this field's appearance it moves to where
// the screen shows it.
void feldtextRuecken(PdfRoh& roh, int widget);

}  // namespace ostrel
