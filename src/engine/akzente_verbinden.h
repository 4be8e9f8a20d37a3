// Accents that are set as signs of their own: people read and search one letter, and its box covers both.
#pragma once
#include "engine/seitentext.h"

namespace ostrel {

void akzenteVerbinden(PdfPageRawText& roh, bool gedreht);  // `gedreht`: the page is shown turned by a quarter

}  // namespace ostrel
