// Accents that are set as signs of their own: people read and search one letter, and its box covers both.
#pragma once
#include <string_view>
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

// Where the lines run in which most accents stand, in quarter turns to the left: 0 to the right, 1 up the sheet,
// however the page is shown.
int akzentRichtung(FPDF_TEXTPAGE text);

constexpr size_t KEIN_AKZENT = size_t(-1);
// Makes one letter of each accent and its own. Answers for each character the letter that it joined as an accent.
std::vector<size_t> akzenteZuordnen(PdfPageRawText& roh, int richtung);
// TeX's older fonts draw a stroke through the "l" behind it, and PDFium takes that for a blank. The letter that both
// make; 0: it is a blank.
char16_t mitStrich(const PdfRechteck& strich, std::u16string_view letter, const PdfRechteck& ort);
// TeX opens a quotation with a closing mark that it lowers: that becomes the low one. Answers the places of such marks.
std::vector<size_t> anfuehrungenUnten(PdfPageRawText& roh);
// Two letters: by a blank. `gedreht`: their lines run up or down.
bool getrennt(const PdfRechteck& a, const PdfRechteck& b, bool gedreht);
void akzenteVerbinden(PdfPageRawText& roh, int richtung);  // joins them, and the accents go

}  // namespace ostrel
