// Accents that are set as signs of their own: people read and search one letter, and its box covers both.
#pragma once
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

constexpr size_t KEIN_AKZENT = size_t(-1);
// Makes one letter of each accent and its own. Answers for each character the letter that it joined as an accent.
std::vector<size_t> akzenteZuordnen(PdfPageRawText& roh, bool gedreht);
bool getrennt(const PdfRechteck& a, const PdfRechteck& b, bool gedreht);  // two letters: by a blank
// Joins them, and the accents go.
void akzenteVerbinden(PdfPageRawText& roh, bool gedreht);  // `gedreht`: the page is shown turned by a quarter

}  // namespace ostrel
