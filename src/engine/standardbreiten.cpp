/*
 * Measures the letter widths of a standard font by having PDFium lay out a page made in memory and
 * reading where letters land. The name is first reduced to one of the 14, which with the encoding
 * is the key of a cache. That cache is static and has no lock, so calls must not overlap.
 */
#include "engine/standardbreiten.h"

#include <map>
#include <utility>

#include "engine/pdfium_griffe.h"

namespace ostrel {
namespace {
// The one of the 14 standard fonts that is closest.
std::string standardname(const std::string& grundname) {
  const auto hat = [&](std::string_view t) { return grundname.find(t) != std::string::npos; };
  const bool fett = hat("Bold") || hat("bold"), kursiv = hat("Italic") || hat("Oblique");
  std::string name = hat("Courier") ? "Courier" : hat("Times") || hat("Serif") ? "Times" : "Helvetica";
  const char* schraeg = name == "Times" ? "Italic" : "Oblique";
  // "Arial,BoldItalic" becomes "Helvetica-BoldOblique".
  if (fett || kursiv)
    name += std::string("-") + (fett ? "Bold" : "") + (kursiv ? schraeg : "");
  else if (name == "Times")
    name = "Times-Roman";
  if (hat("Symbol")) name = "Symbol";
  if (hat("Dingbats")) name = "ZapfDingbats";
  return name;
}

double linkerRand(FPDF_PAGEOBJECT objekt) {
  FS_MATRIX m;
  return FPDFPageObj_GetMatrix(objekt, &m) ? m.e : 0;
}

}  // namespace

std::array<double, 256> standardbreiten(const std::string& grundname, const std::string& kodierung) {
  constexpr size_t GEMERKTE = 64;
  static std::map<std::pair<std::string, std::string>, std::array<double, 256>> bekannt;
  const std::pair schluessel(standardname(grundname), kodierung);
  if (const auto ort = bekannt.find(schluessel); ort != bekannt.end()) return ort->second;
  std::string inhalt;  // each code with a letter behind it, whose place tells its width
  for (size_t c = 0; c < 256; ++c) {
    constexpr std::string_view hex = "0123456789ABCDEF";
    // BT starts again at 0 and the size is 1000, so a code 667/1000 em wide puts its A at 667.
    inhalt += std::string("BT /F 1000 Tf <") + hex[c / 16] + hex[c % 16] + "> Tj (A) Tj ET ";
  }
  const std::string pdf =
      "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> "
      "endobj\n3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 1000 1000] /Contents 4 0 R /Resources << /Font << "
      "/F << /Type /Font /Subtype /Type1 /BaseFont /" +
      schluessel.first + (kodierung.empty() ? "" : " /Encoding " + kodierung) +
      " >> >> >> >> endobj\n4 0 obj << /Length " + std::to_string(inhalt.size()) + " >> stream\n" + inhalt +
      "\nendstream endobj\ntrailer << /Root 1 0 R >>\n%%EOF\n";
  std::array<double, 256> aus{};
  // PDFium reads from `pdf` while the document is open, so the string must outlive it.
  const DokumentGriff dokument(FPDF_LoadMemDocument64(pdf.data(), pdf.size(), nullptr));
  const SeitenGriff seite(dokument ? FPDF_LoadPage(dokument.get(), 0) : nullptr);
  // Code 65 has object 130 and its A is 131. With another count these places would not match: all
  // widths stay 0, and are cached so.
  if (seite && FPDFPage_CountObjects(seite.get()) == 512)
    for (int c = 0; c < 256; ++c) aus[size_t(c)] = linkerRand(FPDFPage_GetObject(seite.get(), 2 * c + 1));
  // Emptied before the insert, it never holds more than 64.
  if (bekannt.size() >= GEMERKTE) bekannt.clear();
  return bekannt[schluessel] = aus;
}

}  // namespace ostrel
