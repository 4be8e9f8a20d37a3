// Cuts rectangles out of drawn paths: filled areas lose what lies inside, lines lose the pieces that run there.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

using Strecke = std::pair<double, double>;  // a piece of a segment: where it begins and ends, from 0 to 1

// The path's operators, painting included, without what lies in the rectangles (which are in the coordinates of its
// page or form). Empty when nothing is left of it. A clip remains one.
std::string pfadOhne(const Inhaltsstrom& strom, const Malobjekt& pfad, const std::vector<PdfRechteck>& flaechen);

double halbeStrichbreite(const Malobjekt& pfad);  // on the page
bool istRechteck(const Malobjekt& pfad);          // an upright rectangle, which shows nothing but itself

}  // namespace ostrel
