/*
 * Gives nine points along the middle of an extra's text, shrunk and placed the way passendeGroesse
 * and zusatzPlatz do it.
 */
#include "data/modell/seiten/zusatz_orte.h"

#include <cmath>
#include <numbers>

#include "data/modell/text/schrift_breiten.h"

namespace ostrel {

std::vector<PdfPunkt> zusatzOrte(SeitenZusatz z, std::string_view text, int drehung, double breite, double hoehe) {
  constexpr int ANZAHL = 9;
  constexpr double MITTE = 0.35;  // font sizes above the baseline
  const double jePunkt = standardTextBreite(text, z.lage == ZusatzLage::mitte, "");
  z.groesse = passendeGroesse(z, drehung, breite, hoehe, jePunkt * z.groesse);
  // The width is taken again at the reduced size, which zusatzPlatz expects.
  const double lang = jePunkt * z.groesse, hoch = MITTE * z.groesse;
  const ZusatzPlatz platz = zusatzPlatz(z, drehung, breite, hoehe, lang);
  const double w = platz.winkel * std::numbers::pi / 180, c = std::cos(w), s = std::sin(w);
  std::vector<PdfPunkt> aus;
  for (int i = 0; i < ANZAHL; ++i) {
    // Centres of nine equal pieces: the fifth lies at 4.5 / 9, exactly half way.
    const double x = lang * (i + 0.5) / ANZAHL;
    aus.push_back({platz.x + x * c - hoch * s, platz.y + x * s + hoch * c});
  }
  return aus;
}

}  // namespace ostrel
