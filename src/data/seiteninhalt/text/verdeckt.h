// Texts that lie under the picture of a scan, as some programs put what they recognised there: nobody sees them.
#pragma once
#include <unordered_set>

#include "engine/pdfium.h"

namespace ostrel {

std::unordered_set<FPDF_PAGEOBJECT> verdeckteTexte(FPDF_PAGE seite);

}  // namespace ostrel
