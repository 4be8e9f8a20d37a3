// Annotations made of text: typewriter text, text boxes and callouts.
#include <algorithm>

#include "data/pdfium/schreiber.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// The lines below each other from `anker`, their top left corner in reading direction. Without a width they are aligned
// in that of the widest.
Objekte textBlock(Schrift& schrift, const Anmerkung& a, PdfPunkt anker, std::optional<double> platz, Farbe farbe) {
  const double s = a.schriftgroesse;
  const bool kasten = a.art != AnmerkungsArt::text;
  std::vector<Schrift::Zeile> zeilen;
  double breite = platz.value_or(0);
  for (const std::string& text : kasten ? a.kastenZeilen() : geteilt(a.text, "\n")) {
    zeilen.push_back(schrift.zeile(text, a.format, s));
    if (!platz) breite = std::max(breite, zeilen.back().breite);
  }

  Objekte objekte;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    Schrift::Zeile& zeile = zeilen[i];
    const double y = -0.9 * s - 1.2 * s * a.format.zeilenabstand * static_cast<double>(i);
    const double x = (breite - zeile.breite) * faktor(a.format.ausrichtung);
    transformieren(zeile.objekte, {1, 0, 0, 1, static_cast<float>(x), static_cast<float>(y)});
    fuellen(zeile.objekte, farbe);
    anfuegen(objekte, std::move(zeile.objekte));
    if (!(zeile.breite > 0)) continue;
    const auto strich = [&](double hoehe) {
      objekte.push_back(bemalt(pfad({{{x, y + hoehe}, {x + zeile.breite, y + hoehe}}}),
                               {.linie = farbe, .breite = std::max(0.5, 0.06 * s)}));
    };
    if (a.format.unterstrichen) strich(-0.12 * s);
    if (a.format.durchgestrichen) strich(0.3 * s);
  }
  const SichtAchsen achsen = sichtAchsen(a.drehung);
  transformieren(objekte,
                 {static_cast<float>(achsen.x.x), static_cast<float>(achsen.x.y), static_cast<float>(-achsen.y.x),
                  static_cast<float>(-achsen.y.y), static_cast<float>(anker.x), static_cast<float>(anker.y)});
  return objekte;
}

void leitlinie(const Anmerkung& a, Farbe farbe, Objekte& objekte) {
  const std::vector<Linienzug> pfeil = a.legendenPfeil();
  if (pfeil.empty()) return;
  const Malweise stift{.linie = farbe, .breite = a.breite, .ecke = FPDF_LINEJOIN_ROUND};
  objekte.push_back(bemalt(pfad(pfeil), stift));
  for (const Figur& spitze : a.legendenSpitze()) {
    if (!spitze.geschlossen || spitze.punkte.size() < 3) continue;
    objekte.push_back(bemalt(pfad({spitze.punkte}, true), {.flaeche = farbe, .linie = farbe, .breite = a.breite}));
  }
}

ObjektGriff kasten(const Anmerkung& a, Farbe farbe) {
  const std::vector<Bogen> boegen = a.randBoegen();
  const PdfRechteck r = a.kastenRechteck();
  ObjektGriff rand =
      boegen.empty() ? pfad({{{r.links, r.unten}, {r.rechts, r.unten}, {r.rechts, r.oben}, {r.links, r.oben}}}, true)
                     : kurvenPfad(boegen);
  const std::vector<double> muster = a.musterZumZeichnen();
  if (muster.size() > 1) {
    const std::vector<float> striche(muster.begin(), muster.end());
    FPDFPageObj_SetDashArray(rand.get(), striche.data(), striche.size(), 0);
  }
  const Farbe flaeche = a.gefuellt ? a.flaechenFarbe() : 0xFFFFFF;
  return bemalt(std::move(rand), {.flaeche = (flaeche & 0xFFFFFF) | (farbe & 0xFF000000),
                                  .linie = farbe,
                                  .breite = a.breite,
                                  .ecke = boegen.empty() ? FPDF_LINEJOIN_MITER : FPDF_LINEJOIN_ROUND});
}

}  // namespace

AnmerkungsGriff textSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  const PdfPunkt anker = a.punkte.empty() ? PdfPunkt() : a.punkte[0];
  objekteAnhaengen(schrift.dokument, annotation.get(),
                   textBlock(schrift, a, anker, {}, mitDeckkraft(a.farbe, a.deckkraft)));
  textSetzen(annotation.get(), "Contents", a.text);
  return annotation;
}

AnmerkungsGriff legendeSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  const Farbe farbe = mitDeckkraft(a.farbe, a.deckkraft);
  Objekte objekte;
  leitlinie(a, farbe, objekte);
  objekte.push_back(kasten(a, farbe));

  const double rand = 0.4 * a.schriftgroesse;
  const PdfRechteck r = a.kastenRechteck();
  const double breite = (a.drehung & 1 ? r.hoehe() : r.breite()) - 2 * rand;
  anfuegen(objekte, textBlock(schrift, a, sichtPunkt(a.kastenObenLinks(), a.drehung, rand, rand), breite,
                              mitDeckkraft(a.schriftFarbe(), a.deckkraft)));
  objekteAnhaengen(schrift.dokument, annotation.get(), std::move(objekte), a.umriss());
  textSetzen(annotation.get(), "Contents", a.text);
  return annotation;
}

}  // namespace ostrel
