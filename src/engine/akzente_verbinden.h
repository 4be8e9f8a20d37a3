// Accents that are set as signs of their own: people read and search one letter, and its box covers both.
#pragma once
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

// Whether the lines in which most accents stand run up or down the sheet, however the page is shown.
bool akzenteGedreht(FPDF_TEXTPAGE text);

constexpr size_t KEIN_AKZENT = size_t(-1);
// Makes one letter of each accent and its own. Answers for each character the letter that it joined as an accent.
std::vector<size_t> akzenteZuordnen(PdfPageRawText& roh, bool gedreht);
// TeX opens a quotation with a closing mark that it lowers: that becomes the low one. Answers the places of such marks.
std::vector<size_t> anfuehrungenUnten(PdfPageRawText& roh);
bool getrennt(const PdfRechteck& a, const PdfRechteck& b, bool gedreht);  // two letters: by a blank
// Joins them, and the accents go.
void akzenteVerbinden(PdfPageRawText& roh, bool gedreht);  // `gedreht`: see above

}  // namespace ostrel
