/*
 * Measures how far a point lies from what an annotation paints. `weite` chooses the measure by
 * kind: lines go segment by segment, areas by their outline and a test for the inside, labels
 * along their own axes. Half the stroke's width is taken off, so results may be negative until
 * abstandZu cuts them to zero. Infinity stands for "nothing there" and drops out of each std::min.
 */
#include "data/modell/anmerkungen/treffer.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ostrel {
namespace {

constexpr double NIE = std::numeric_limits<double>::infinity();

// A single point has no segment, so the distance to the dot itself is taken. An empty line is
// infinitely far away.
double zumZug(const Linienzug& zug, PdfPunkt p) {
  double d = zug.size() == 1 ? abstand(zug[0], p) : NIE;
  for (size_t i = 1; i < zug.size(); ++i) d = std::min(d, abstandZuStrecke(p, zug[i - 1], zug[i]));
  return d;
}

double zumRechteck(const PdfRechteck& r, PdfPunkt p) { return abstand(p, r.naechster(p)); }

bool hatBeschriftung(const Anmerkung& a) { return istMessung(a.art) && !a.punkte.empty() && !a.messText().empty(); }

// Counts the edges that a ray from p towards larger x crosses: an odd number means inside.
// Starting with the last corner brings in the closing edge.
bool imVieleck(PdfPunkt p, const std::vector<PdfPunkt>& ecken) {
  if (ecken.size() < 3) return false;
  bool innen = false;
  PdfPunkt b = ecken.back();
  for (const PdfPunkt a : ecken) {
    // The ends lie on different sides of p.y here, so b.y - a.y is not zero. A corner exactly at
    // p.y belongs to one side, and a line passing through it is not counted twice.
    if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) innen = !innen;
    b = a;
  }
  return innen;
}

// Outside and on the stroke the outline decides. Deep inside an empty shape the result is
// IM_LEEREN instead of the way to the edge, so it can be grabbed there, yet loses to anything at
// distance 0.
double zurFlaeche(const std::vector<PdfPunkt>& ecken, PdfPunkt p, double strich, bool gefuellt) {
  if (ecken.empty()) return NIE;
  Linienzug rand = ecken;
  rand.push_back(ecken.front());
  const double d = zumZug(rand, p) - strich;
  if (d <= 0 || !imVieleck(p, ecken)) return d;
  return gefuellt ? 0 : IM_LEEREN;
}

// Lines overlap with the next ones: only the letters count.
double zuBuchstaben(const Anmerkung& a, PdfPunkt p) {
  constexpr double oben = 0.15, unten = 0.08;  // above and below them, for each point of the font's size
  const PdfRechteck r = a.textRechteck();
  // `g` is the font size as a share of the box's height, or of its width when it is turned to the
  // side: size 10 in a height of 12 cuts 0.15 * 10 / 12 = 0.125 off the top. The lower bound keeps
  // a flat box from dividing by zero.
  const double hoehe = std::max(1e-6, a.drehung & 1 ? r.breite() : r.hoehe()), g = a.schriftgroesse / hoehe;
  return zumRechteck(
      PdfRechteck::ausPunkten(rahmenPunkt(r, a.drehung, 0, oben * g), rahmenPunkt(r, a.drehung, 1, 1 - unten * g)), p);
}

double zurMessung(const Anmerkung& a, PdfPunkt p) {
  const double strich = a.breite / 2;
  double d = abstandZurBeschriftung(a, p);
  if (a.art == AnmerkungsArt::zaehlen) {
    for (const PdfPunkt q : a.punkte) d = std::min(d, abstand(p, q) - a.markenRadius());
    return d;
  }
  if (hatBeschriftung(a)) d = std::min(d, zumZug(a.messLage().bezugslinie, p) - strich);
  if (a.art == AnmerkungsArt::messung) d = std::min(d, zumZug(a.punkte, p) - strich);
  for (const Linienzug& zug : a.messLinien()) d = std::min(d, zumZug(zug, p) - strich);
  // The inside of a measured area counts as hit, whether it is filled or not.
  return a.art == AnmerkungsArt::flaeche && imVieleck(p, a.punkte) ? 0 : d;
}

double weite(const Anmerkung& a, PdfPunkt p) {
  const double strich = a.breite / 2;
  switch (a.art) {
    case AnmerkungsArt::hervorheben:
    case AnmerkungsArt::unterstreichen:
    case AnmerkungsArt::durchstreichen:
    case AnmerkungsArt::ersetzen: {
      double d = NIE;
      for (const PdfRechteck& r : a.markierungsRechtecke()) d = std::min(d, zumRechteck(r, p));
      return d;
    }
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::streckenzug:
      return zumZug(a.punkte, p) - strich;
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
      return zurFlaeche(a.flaechenKontur(), p, strich, a.gefuellt);
    case AnmerkungsArt::vieleck: {
      Linienzug rand = a.punkte;
      // With two corners the way back would be the same segment again.
      if (rand.size() > 2) rand.push_back(rand.front());
      return a.gefuellt && imVieleck(p, a.punkte) ? 0 : zumZug(rand, p) - strich;
    }
    case AnmerkungsArt::wolke: {
      const PdfRechteck r = a.umriss();
      // Only points well inside the frame, half a stroke and one more point from its edge, count
      // as the empty middle.
      const PdfRechteck innen = a.rahmen().erweitert(-strich - 1);
      return !a.gefuellt && innen.enthaelt(p) ? IM_LEEREN : zumRechteck(r, p);
    }
    case AnmerkungsArt::text:
      return zuBuchstaben(a, p);
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende: {
      double d = zumRechteck(a.kastenRechteck(), p) - strich;
      for (const Linienzug& zug : a.legendenPfeil()) d = std::min(d, zumZug(zug, p) - strich);
      return d;
    }
    default:
      return istMessung(a.art) ? zurMessung(a, p) : zumRechteck(a.umriss(), p);
  }
}

}  // namespace

PdfPunkt naechsterAufStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b) {
  const PdfPunkt d = b - a;
  const double l = skalar(d, d);
  // The share of the way from a to b is held between 0 and 1, so a point beyond an end gets that
  // end. Without a length there is nothing to divide by, and a is the answer.
  return l == 0 ? a : a + std::clamp(skalar(p - a, d) / l, 0.0, 1.0) * d;
}

double abstandZuStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b) { return abstand(p, naechsterAufStrecke(p, a, b)); }

double abstandZu(const Anmerkung& a, PdfPunkt p) { return std::max(0.0, weite(a, p)); }

bool unterDemText(const Anmerkung& a, PdfPunkt p) {
  const bool kasten = a.art == AnmerkungsArt::textkasten;
  if (kasten ? a.textkastenFest() : a.art != AnmerkungsArt::text) return false;
  const double unten = kasten ? 0.67 : 0.27;  // from the last line's foot to the frame, in font sizes
  const PdfPunkt ecke = rahmenPunkt(kasten ? a.kastenRechteck() : a.textRechteck(), a.drehung, 1, 1);
  // Measured along the view's own y axis, so it works on turned pages, too. With size 10 a text
  // begins to be "below" 2.7 points before the corner, a box 6.7; beyond the corner the product is
  // negative and still counts.
  return skalar(ecke - p, sichtAchsen(a.drehung).y) < unten * a.schriftgroesse;
}

double abstandZurBeschriftung(const Anmerkung& a, PdfPunkt p) {
  if (!hatBeschriftung(a)) return NIE;
  const MessBeschriftung lage = a.messLage();
  const PdfPunkt v = p - lage.mitte;
  // Within the label's width or height that part is 0. A point 3 beyond the side and 4 beyond the
  // top is hypot(3, 4) = 5 away.
  return std::hypot(std::max(0.0, std::fabs(skalar(v, lage.achseX)) - lage.breite / 2),
                    std::max(0.0, std::fabs(skalar(v, lage.achseY)) - lage.hoehe / 2));
}

bool endenVerbunden(const Anmerkung& a) {
  return a.art == AnmerkungsArt::streckenzug && a.punkte.size() > 2 && a.punkte.front() == a.punkte.back();
}

}  // namespace ostrel
