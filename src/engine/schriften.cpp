#include "engine/schriften.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "engine/pdfium.h"
#include "engine/systemschrift.h"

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
    const PdfFontQuery anfrage{face ? face : "", weight, italic != 0, charset, pitchFamily};
    if (const Systemschrift* schrift = systemschriftFuer(anfrage, !nurFehlendeZeichen))
      return const_cast<Systemschrift*>(schrift);
    merken(anfrage);
  } catch (const std::exception&) {  // PDFium does not expect one
  }
  return nullptr;  // PDFium takes one of its built-in fonts
}

// PDFium asks for a whole collection by its mark, then for what begins with this font.
unsigned long schriftDaten(FPDF_SYSFONTINFO*, void* schrift, unsigned tafel, unsigned char* ziel, unsigned long platz) {
  const auto& s = *static_cast<const Systemschrift*>(schrift);
  const bool ganz = tafel == 0x74746366;  // ttcf
  if ((tafel != 0 && !ganz) || (ganz && !s.sammlung)) return 0;
  const auto daten = s.datei.subspan(ganz ? 0 : s.versatz);
  if (ziel && platz >= daten.size()) std::copy(daten.begin(), daten.end(), ziel);
  return daten.size();
}

unsigned long schriftName(FPDF_SYSFONTINFO*, void* schrift, char* ziel, unsigned long platz) {
  const std::string& name = static_cast<const Systemschrift*>(schrift)->familie;
  if (ziel && platz > name.size()) std::copy_n(name.c_str(), name.size() + 1, ziel);
  return name.size() + 1;
}

}  // namespace

void schriftMelderEinrichten() {
  static FPDF_SYSFONTINFO melder{
      .mapFont = schriftSuchen,
      .getFontData = schriftDaten,
      .getFaceName = schriftName,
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
