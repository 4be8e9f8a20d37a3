// Visible signatures drawn with Cairo: the preview on the screen, and in files the text that the standard fonts cannot
// show, for which the system's fonts go into the file.
#pragma once
#include <cairo.h>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/signatur/signatur_aufbau.h"

namespace ostrel {

// In a box whose upper left corner is the origin, one unit a point.
void signaturMalen(cairo_t* c, const SignaturAufbau& aufbau, const SignaturStil& stil,
                   const std::optional<Bildpunkte>& bild, double hoehe);

double andereSchriftBreite(std::string_view text, bool fett);  // at size 1
// The lines as a form XObject of this size.
PdfWert textFormular(PdfRoh& roh, const std::vector<SignaturAufbau::Zeile>& zeilen, double breite, double hoehe);

}  // namespace ostrel
