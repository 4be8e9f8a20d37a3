// What arrays and trees of a PDF hold, as lists.
#pragma once
#include <string_view>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// The entries of a name tree ("/Names") or a number tree ("/Nums") in their order: keys and values as they are written.
std::vector<std::pair<PdfWert, PdfWert>> baumEintraege(const PdfObjekte& roh, PdfWert wurzel, std::string_view liste);

std::vector<double> zahlenAus(const PdfObjekte& roh, const PdfWert& array);  // 0 for what is none

}  // namespace ostrel
