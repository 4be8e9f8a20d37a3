// Where text stands that is typed on a printed page: who taps a line, a blank of dots, or a row of a table means it.
#pragma once
#include <utility>
#include <vector>

#include "data/modell/text/text_einrasten.h"

namespace ostrel {

// How far below the tapped point the baseline of its first line is. It is that of the words or dots at this height,
// else a little above the rule there, or in the middle of the cell; where nothing is printed, the letters have the
// point in their middle. `linien`: what is drawn on the page; `drehung`: how the text will lie on it.
double grundlinieUnter(const SeitenZeichen& zeichen, const std::vector<std::pair<PdfPunkt, PdfPunkt>>& linien,
                       PdfPunkt punkt, int drehung, double groesse);

}  // namespace ostrel
