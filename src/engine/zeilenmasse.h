// Measures of the lines in a page's text: which way they run, and how their program parts words.
#pragma once
#include "engine/seitentext.h"

namespace ostrel {

constexpr double VERSAL = 0.72;  // of the font size: how high digits and capitals are

// As one reads it, on turned pages, too.
PdfRechteck gelesen(const PdfRechteck& r, PdfTextDirection richtung);
bool hochGeschrieben(char16_t zeichen);
// How low a letter reaches; for a raised sign, about where its line stands: "m³" has as many of these as others.
double standhoehe(char16_t zeichen, const PdfRechteck& r);

// The box of the blank that is put between two cells of a table whose frames say where they end: inside out, and empty.
inline PdfRechteck zellenrand(PdfPunkt p) { return {p.x + 1, p.y, p.x, p.y}; }
inline bool istZellenrand(const PdfRechteck& r) { return r.breite() < 0; }

// Whether the file has blanks of its own: then a gap without one is as good as the end of a line.
bool schreibtLeerzeichen(const PdfPageText& text);

// Whether a justified line has stretched the file's own blank there. `weit`: from letter to letter.
bool gedehnt(const PdfPageText& text, size_t leerzeichen, double weit, double schriftgroesse);

// In typewriter fonts all letters stand equally far apart, thin ones, too: how far; 0 in other fonts.
double gleicherSchritt(const PdfPageText& text, size_t von, size_t bis);

}  // namespace ostrel
