// Text of visible signatures that the standard fonts cannot show: laid out with the system's fonts, which then stand in
// the file.
#pragma once
#include "data/pdf_roh/pdf_nachtrag.h"
#include "data/signatur/signatur_aufbau.h"

namespace ostrel {

double andereSchriftBreite(std::string_view text, bool fett);  // at size 1
// The lines as a form XObject of this size.
PdfWert textFormular(PdfRoh& roh, const std::vector<SignaturAufbau::Zeile>& zeilen, double breite, double hoehe);

}  // namespace ostrel
