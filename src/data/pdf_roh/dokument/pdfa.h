// Declares a finished file as PDF/A-2b: metadata, colour profile, and a catalog without what PDF/A forbids.
#pragma once
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

void pdfAKennzeichnen(PdfRoh& roh, const std::map<std::string, std::string>& metadaten);
Bytes alsPdfA(PdfRoh& roh, const std::map<std::string, std::string>& metadaten);  // the new file

std::string xmpDatum(std::string_view pdfDatum);
// One for printing colours. `rgb`: how the steps of all four are shown, those of black following each other.
constexpr int CMYK_STUFEN = 9;
std::string cmykProfil(std::span<const uint8_t> rgb);

}  // namespace ostrel
