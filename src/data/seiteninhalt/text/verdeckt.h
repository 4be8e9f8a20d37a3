// Texts that lie under the picture of a scan, as some programs put what they recognised there: nobody sees them.
#pragma once
#include <string_view>
#include <unordered_set>

#include "engine/pdfium.h"

namespace ostrel {

std::unordered_set<FPDF_PAGEOBJECT> verdeckteTexte(FPDF_PAGE seite);

bool hatMarke(FPDF_PAGEOBJECT objekt, std::string_view name);
// Painted by no font; the words of letters that are drawn are none of these.
bool unsichtbarerText(FPDF_PAGEOBJECT text);

}  // namespace ostrel
