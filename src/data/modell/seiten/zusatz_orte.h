// Where the text of a header or watermark runs on its page, for whoever asks what lies on it.
#pragma once
#include <string_view>
#include <vector>

#include "data/modell/seiten/seiten_zusatz.h"

namespace ostrel {

// Points along the text, from the lower left corner of the page's box.
std::vector<PdfPunkt> zusatzOrte(SeitenZusatz zusatz, std::string_view text, int drehung, double breite, double hoehe);

}  // namespace ostrel
