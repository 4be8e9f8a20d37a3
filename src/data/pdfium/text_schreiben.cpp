// Annotations made of text: typewriter text, text boxes and callouts.
#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/pdfium/schreiber.h"

namespace ostrel {
namespace {

// Draws typed text and callouts as page objects inside stamp annotations. Text is typeset into
// lines first, and each line becomes glyph objects plus its strokes; stamps use the same path. A
// callout is stacked from the back to the front: leader, box, text.
void leitlinie(const Anmerkung& a, Farbe farbe, Objekte& objekte) {
  const std::vector<Linienzug> pfeil = a.legendenPfeil();
  if (pfeil.empty()) return;
  const Malweise stift{.linie = farbe, .breite = a.breite, .ecke = FPDF_LINEJOIN_ROUND};
  objekte.push_back(bemalt(pfad(pfeil), stift));
  for (const Figur& spitze : a.legendenSpitze()) {
    // Only a closed figure of three or more points has an area to fill; others are skipped.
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
  // Without a fill of its own the box is white, not transparent, and takes its alpha from the line
  // colour: 0x80C02020 gives 0x80FFFFFF.
  const Farbe flaeche = a.gefuellt ? a.flaechenFarbe() : 0xFFFFFF;
  return bemalt(std::move(rand), {.flaeche = (flaeche & 0xFFFFFF) | (farbe & 0xFF000000),
                                  .linie = farbe,
                                  .breite = a.breite,
                                  .ecke = boegen.empty() ? FPDF_LINEJOIN_MITER : FPDF_LINEJOIN_ROUND});
}

}  // namespace

Objekte textObjekte(Schrift& schrift, const Anmerkung& a) { return textObjekte(schrift, gesetzterText(a)); }

Objekte textObjekte(Schrift& schrift, const std::vector<SatzZeile>& zeilen) {
  Objekte objekte;
  for (const SatzZeile& z : zeilen) {
    Schrift::Zeile zeile = schrift.zeile(z.gemalt(), z.format, z.groesse);
    // `enger` scales only the direction of writing, so a line is squeezed in its width and keeps
    // its height. It depends on the width just measured, hence the order.
    const auto [anfang, enger] = z.lage(zeile.breite);
    transformieren(zeile.objekte, {float(z.achsen.x.x * enger), float(z.achsen.x.y * enger), float(-z.achsen.y.x),
                                   float(-z.achsen.y.y), float(anfang.x), float(anfang.y)});
    fuellen(zeile.objekte, z.farbe);
    anfuegen(objekte, std::move(zeile.objekte));
    // The strokes come in page coordinates already and are therefore not transformed like the
    // glyphs.
    for (const Linienzug& strich : z.striche(zeile.breite))
      objekte.push_back(bemalt(pfad({strich}), {.linie = z.farbe, .breite = z.strichBreite()}));
  }
  return objekte;
}

AnmerkungsGriff textSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  objekteAnhaengen(schrift.dokument, annotation.get(), textObjekte(schrift, a));
  textSetzen(annotation.get(), "Contents", a.text);
  return annotation;
}

AnmerkungsGriff legendeSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  const Farbe farbe = mitDeckkraft(a.farbe, a.deckkraft);
  Objekte objekte;
  // The leader goes in first, so that the box covers whatever part of it runs underneath.
  leitlinie(a, farbe, objekte);
  objekte.push_back(kasten(a, farbe));
  anfuegen(objekte, textObjekte(schrift, a));
  // The list is moved away here; nothing may use it or its objects afterwards.
  objekteAnhaengen(schrift.dokument, annotation.get(), std::move(objekte), a.umriss());
  textSetzen(annotation.get(), "Contents", a.text);
  return annotation;
}

}  // namespace ostrel
