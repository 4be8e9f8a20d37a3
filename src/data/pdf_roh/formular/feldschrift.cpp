/*
 * Reads the font, size and colour of a field out of its default appearance, a string of drawing
 * operators. feldschriftLesen gets the string from feldaussehen, parses it like page content and
 * leaves the operands of colour operators to farbeLesen.
 */
#include "data/pdf_roh/formular/feldschrift.h"

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {

std::string feldaussehen(const PdfObjekte& roh, const PdfWert& widget) {
  PdfWert aussehen = roh.geerbt(widget, "/DA");
  if (!aussehen.istZeichenkette()) aussehen = roh.wert(roh.dict(roh.katalog()["/AcroForm"]), "/DA");
  return aussehen.bytes();
}

Feldschrift feldschriftLesen(const PdfObjekte& roh, const PdfWert& widget) {
  Feldschrift aus;
  const std::string text = feldaussehen(roh, widget);
  PdfParser parser(text);
  for (PdfBefehl b; parser.befehl(b);) {
    const size_t n = b.werte.size();
    if (b.name == "Tf" && n >= 2) {
      const double groesse = b.werte[n - 1].zahl(0);
      // A size of 0, below it or above 2000 ends up as 0, so the text is fitted instead.
      aus.groesse = groesse > 0 && groesse <= 2000 ? groesse : 0;
      const std::string name = b.werte[n - 2].name();
      if (name.starts_with("/Ti")) aus.schrift = TextSchrift::times;
      if (name.starts_with("/Co")) aus.schrift = TextSchrift::courier;
      aus.fett = name.ends_with("Bo") || name.find("Bold") != name.npos;  // "/HeBo", "/Helvetica-Bold"
    } else if (b.name == "g" || b.name == "rg" || b.name == "k") {
      aus.farbe = farbeLesen(roh, b.werte).value_or(aus.farbe);
    }
  }
  return aus;
}

std::optional<uint32_t> farbeLesen(const PdfObjekte& roh, const std::vector<PdfWert>& anteile) {
  const size_t anzahl = anteile.size();
  if (anzahl != 1 && anzahl != 3 && anzahl != 4) return {};
  const auto anteil = [&](size_t i) { return std::clamp(roh.zahl(anteile[i]).value_or(0), 0.0, 1.0); };
  uint32_t farbe = 0xFF;
  for (size_t i = 0; i < 3; ++i) {
    // CMYK: cyan 0.2 with black 0.5 gives 0.8 * 0.5 = 0.4, so red becomes 102. A single part
    // serves all three channels.
    const double wert = anzahl == 4 ? (1 - anteil(i)) * (1 - anteil(3)) : anteil(anzahl == 3 ? i : 0);
    // The 0xFF from the start moves up with each shift and ends as the alpha byte.
    farbe = farbe << 8 | uint32_t(std::lround(wert * 255));
  }
  return farbe;
}

}  // namespace ostrel
