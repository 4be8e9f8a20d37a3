// Measurements: lines, areas and counts with their labels.
#include <algorithm>

#include "data/pdfium/schreiber.h"

namespace ostrel {
namespace {

// Collects every line that is stroked with the measurement's own colour and width, so that they
// make one path. Empty ones are left out, except those in the list it starts with, whose first
// entry the caller checks.
std::vector<Linienzug> linien(const Anmerkung& a, const MessBeschriftung& lage) {
  std::vector<Linienzug> alle = a.art == AnmerkungsArt::messung ? a.messStreckeTeile(lage) : a.messLinien();
  const auto dazu = [&](const Linienzug& linie) {
    if (!linie.empty()) alle.push_back(linie);
  };
  if (a.art == AnmerkungsArt::messung)
    for (const Linienzug& ende : a.messEnden()) dazu(ende);
  dazu(a.winkelBogen());
  // The leader line is drawn only if it has two points and there is a label for it to lead to.
  if (lage.bezugslinie.size() > 1 && !a.messText().empty()) dazu(lage.bezugslinie);
  return alle;
}

// The white rim has the opacity of the disc and a sixth of its radius as width, but at least 0.5:
// radius 12 gives 2, radius 2 gives 0.5.
void scheiben(const Anmerkung& a, Objekte& objekte) {
  const double r = a.markenRadius();
  const Malweise scheibe{
      .flaeche = a.farbe, .linie = (a.farbe & 0xFF000000) | 0xFFFFFF, .breite = std::max(0.5, r / 6)};
  for (const PdfPunkt& p : a.punkte) objekte.push_back(bemalt(kreisPfad(p, r), scheibe));
}

}  // namespace

// Later objects cover earlier ones, so the order counts: area, lines, line endings, discs, then
// the label's box and its text on top.
AnmerkungsGriff messungSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  const MessBeschriftung lage = a.messLage();
  Objekte objekte;
  // An area needs three points to enclose anything. Its fill has alpha 46 of 255, about 18
  // percent, whatever the opacity of the line.
  if (a.art == AnmerkungsArt::flaeche && a.punkte.size() > 2)
    objekte.push_back(bemalt(pfad({a.punkte}, true), {.flaeche = (a.farbe & 0xFFFFFF) | 46u << 24}));
  if (const std::vector<Linienzug> alle = linien(a, lage); !alle.empty() && !alle[0].empty())
    objekte.push_back(bemalt(pfad(alle), {.linie = a.farbe, .breite = a.breite, .ecke = FPDF_LINEJOIN_ROUND}));
  for (const Figur& ende : a.linienendenFormen()) {
    Malweise stift{.linie = a.farbe, .breite = a.breite};
    if (ende.geschlossen) stift.flaeche = (a.flaechenFarbe() & 0xFFFFFF) | (a.farbe & 0xFF000000);
    objekte.push_back(bemalt(pfad({ende.punkte}, ende.geschlossen), stift));
  }
  if (a.art == AnmerkungsArt::zaehlen) scheiben(a, objekte);
  if (!a.messText().empty()) {  // readable over the drawing
    const auto ecken = lage.ecken();
    // White with alpha 0xCC, which is 80 percent, so the drawing still shows faintly behind the
    // label.
    objekte.push_back(bemalt(pfad({{ecken.begin(), ecken.end()}}, true), {.flaeche = 0xCCFFFFFF}));
  }
  anfuegen(objekte, textObjekte(schrift, a));
  objekteAnhaengen(schrift.dokument, annotation.get(), std::move(objekte), a.umriss());
  textSetzen(annotation.get(), "Contents", a.messInhalt());
  return annotation;
}

}  // namespace ostrel
