#include "engine/schriften.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "engine/pdfium.h"

namespace ostrel {
namespace {

std::vector<PdfFontQuery> fehlende;  // touched by the worker alone

void merken(PdfFontQuery anfrage) {
  if (anfrage.face == "Symbol" || anfrage.face == "ZapfDingbats") return;  // PDFium has its own
  const auto alt =
      std::find_if(fehlende.begin(), fehlende.end(), [&](const auto& f) { return f.face == anfrage.face; });
  if (alt == fehlende.end())
    fehlende.push_back(std::move(anfrage));
  else
    *alt = std::move(anfrage);
}

void* schriftSuchen(FPDF_SYSFONTINFO*, int weight, int italic, int charset, int pitchFamily, const char* face, int*) {
  try {
    merken({face ? face : "", weight, italic != 0, charset, pitchFamily});
  } catch (const std::exception&) {  // PDFium does not expect one
  }
  return nullptr;  // PDFium takes one of its built-in fonts
}

}  // namespace

void schriftMelderEinrichten() {
  static FPDF_SYSFONTINFO melder{
      .mapFont = schriftSuchen,
      .getFontData = [](FPDF_SYSFONTINFO*, void*, unsigned, unsigned char*, unsigned long) { return 0ul; },
      .getFaceName = [](FPDF_SYSFONTINFO*, void*, char*, unsigned long) { return 0ul; },
      .getCharset = [](FPDF_SYSFONTINFO*, void*) { return 1; },  // default
      .deleteFont = [](FPDF_SYSFONTINFO*, void*) {},
  };
  FPDF_SetSystemFontInfo(&melder);
}

std::vector<PdfFontQuery> getAndClearMissingFonts() { return std::exchange(fehlende, {}); }

std::string text(const PdfFontQuery& a) {
  std::string lage;
  for (const auto& [bit, name] : {std::pair{0x01, "fixed"}, {0x10, "roman"}, {0x40, "script"}})
    if (a.pitchFamily & bit) lage += (lage.empty() ? "" : ",") + std::string(name);
  return "PdfFontQuery(face: \"" + a.face + "\", weight: " + std::to_string(a.weight) +
         ", italic: " + (a.italic ? "true" : "false") + ", charset: " + std::to_string(a.charset) +
         ", pitchFamily: " + std::to_string(a.pitchFamily) + "=[" + lage + "])";
}

}  // namespace ostrel
