// Line ends, cloud borders, text markup, signatures, and the outline that encloses all that an annotation draws.
#include <algorithm>
#include <numbers>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {
namespace {

using std::numbers::pi;

constexpr double HOECHSTENS_BOEGEN = 100'000;  // of one cloud, whatever a file says

// The number of pieces, within these limits even for values that are no number.
int anzahl(double wert, int von, int bis) {
  // The negated comparison is also true for NaN, which therefore ends at `von` and never reaches
  // the conversion.
  if (!(wert > von)) return von;
  // The upper limit is tested before the conversion, because turning a double beyond the range of
  // int into one is undefined. Between the limits the fraction is cut off.
  return wert >= bis ? bis : int(wert);
}

// Length of one arc for a line width: width 1 gives 9, and below a width of 2/3 the floor of 8
// takes over.
double wolkenBogen(double breite) { return std::max(8.0, 3 * breite + 6); }

}  // namespace

Linienende Anmerkung::linienAnfang() const {
  return endenWaehlbar() ? anfang.value_or(Linienende::keine) : Linienende::keine;
}

// An unset end is not the same as an unset start: arrows and callouts then get an open arrowhead.
// A stored value wins, so an arrow with `keine` stored has no head.
Linienende Anmerkung::linienEnde() const {
  if (!endeWaehlbar()) return Linienende::keine;
  const bool mitPfeil = art == AnmerkungsArt::pfeil || art == AnmerkungsArt::legende;
  return ende.value_or(mitPfeil ? Linienende::offenerPfeil : Linienende::keine);
}

// Width 3 gives 12, and with a scale of 1.5 it gives 18. A scale that is zero, negative or NaN
// counts as 1.
double Anmerkung::endGroesse(bool amAnfang) const {
  const double skala = amAnfang ? anfangSkala : endeSkala;
  return std::max(8.0, 4 * breite) * (skala > 0 ? skala : 1);
}

// Builds the shape around `p` in two directions: `d` runs from the neighbour through `p` and out
// of the line, `n` stands at right angles to it. `x` is the size that all proportions refer to.
// The result is empty or holds one figure, so callers can simply append it.
std::vector<Figur> linienendeForm(Linienende stil, PdfPunkt p, PdfPunkt nachbar, double x) {
  const double laenge = abstand(p, nachbar);
  // Points that coincide give no direction, and the next line divides by this length. Written as a
  // negation, the test also turns away NaN.
  if (stil == Linienende::keine || !(laenge >= 1e-9)) return {};
  const PdfPunkt d = (p - nachbar) * (1 / laenge);  // out of the line
  const PdfPunkt n = nachLinks(d);
  // Each barb is `x` long and opens pi/7, about 26 degrees, from the line: for x = 10 it goes 9.0
  // along the line and 4.3 to the side.
  const PdfPunkt zurueck = x * std::cos(pi / 7) * d, seite = x * std::sin(pi / 7) * n;
  // Half a side: the square is 0.6 `x` wide, as wide as the circle with its radius of 0.3 `x`.
  const PdfPunkt qd = 0.3 * x * d, qn = 0.3 * x * n;
  const PdfPunkt ed = 0.36 * x * d, en = 0.36 * x * n;
  const PdfPunkt kd = 0.48 * x * d, kn = 0.48 * x * n;
  Figur figur{geschlossen(stil), {}};
  switch (stil) {
    case Linienende::keine:
      break;
    case Linienende::quadrat:
      figur.punkte = {p - qd - qn, p + qd - qn, p + qd + qn, p - qd + qn};
      break;
    case Linienende::kreis:
      for (int i = 0; i < 20; ++i)
        figur.punkte.push_back(p + 0.3 * x * PdfPunkt{std::cos(2 * pi * i / 20), std::sin(2 * pi * i / 20)});
      break;
    case Linienende::diamant:
      figur.punkte = {p - ed, p - en, p + ed, p + en};
      break;
    case Linienende::offenerPfeil:
    case Linienende::geschlossenerPfeil:
      // The tip stands in the middle so that an open figure runs barb, tip, barb. The open and the
      // closed head share these points and differ only in the flag set from `geschlossen(stil)`.
      figur.punkte = {p - zurueck + seite, p, p - zurueck - seite};
      break;
    case Linienende::querstrich:
      figur.punkte = {p + kn, p - kn};
      break;
    case Linienende::offenerPfeilUmgedreht:
    case Linienende::geschlossenerPfeilUmgedreht:
      // The barbs lie beyond `p` here, outside the line, while the tip stays on its end.
      figur.punkte = {p + zurueck + seite, p, p + zurueck - seite};
      break;
    case Linienende::schraegstrich: {
      // The crossbar turned by 30 degrees. As the squares of cosine and sine add up to 1, it keeps
      // the half length of 0.48 `x`.
      const PdfPunkt schraeg = std::cos(pi / 6) * kn - std::sin(pi / 6) * kd;
      figur.punkte = {p + schraeg, p - schraeg};
      break;
    }
  }
  return {std::move(figur)};
}

std::vector<Figur> Anmerkung::linienendenFormen() const {
  if (!endenWaehlbar() || punkte.size() < 2) return {};
  // The ends sit on the line from `messStrecke`, not on the stored points. The lines below index
  // its first two and last two points, so it must hold at least two whenever `punkte` does.
  const Linienzug linie = messStrecke();
  std::vector<Figur> aus = linienendeForm(linienAnfang(), linie[0], linie[1], endGroesse(true));
  // The neighbour is the last point but one, so this head points out of the line just as the one
  // at the start does.
  for (Figur& figur : linienendeForm(linienEnde(), linie.back(), linie[linie.size() - 2], endGroesse(false)))
    aus.push_back(std::move(figur));
  return aus;
}

bool Anmerkung::hatStreckenEnden() const {
  const bool strecke = art == AnmerkungsArt::linie || art == AnmerkungsArt::pfeil || art == AnmerkungsArt::messung;
  return !gesperrt && strecke && punkte.size() == 2;
}

bool Anmerkung::hatEckpunkte() const { return !gesperrt && eckpunkteZiehbar(art) && punkte.size() > 1; }

std::vector<double> Anmerkung::musterZumZeichnen() const {
  // Without a visible length a dash pattern has no end; negative ones are refused by every painter.
  double summe = 0;
  for (const double laenge : strichmuster) {
    // The negated test refuses NaN together with negative lengths; one bad entry discards the
    // whole pattern.
    if (!(laenge >= 0)) return {};
    summe += laenge;
  }
  // An empty result stands for a solid line. {5, 2.5} adds up to 7.5 and passes, while {0, 0} and
  // a sum that overflows to infinity do not.
  return summe >= 0.05 && std::isfinite(summe) ? strichmuster : std::vector<double>();
}

// Splits each edge of the closed polygon into arcs of equal length, as near to `bogenLaenge` as a
// whole number of them allows. An arc is its start, two points pushed outwards, and its end. Fewer
// than three corners give none.
std::vector<Bogen> wolkenBoegenUm(const std::vector<PdfPunkt>& vieleck, double bogenLaenge) {
  const size_t n = vieleck.size();
  if (n < 3) return {};
  double flaeche = 0, umfang = 0;
  for (size_t i = 0; i < n; ++i) {
    const PdfPunkt a = vieleck[i], b = vieleck[(i + 1) % n];
    // Adds up twice the signed area, positive when the corners run counterclockwise with y
    // upwards. A square of side 10 gives 200 that way round and -200 the other.
    flaeche += a.x * b.y - b.x * a.y;
    umfang += abstand(a, b);
  }
  // The sign makes the arcs bulge outwards whichever way the corners run: outside is to the right
  // of the edges when they go counterclockwise, to the left otherwise.
  const double aussen = flaeche >= 0 ? 0.55 : -0.55;
  // A huge outline gets longer arcs instead of more: a circumference of 1,000,000 raises the
  // length to at least 10.
  const double laenge = std::max(bogenLaenge, umfang / HOECHSTENS_BOEGEN);
  std::vector<Bogen> boegen;
  for (size_t i = 0; i < n; ++i) {
    const PdfPunkt a = vieleck[i], kante = vieleck[(i + 1) % n] - a;
    const double h = ostrel::laenge(kante);
    // Leaves out edges with no usable length, such as the closing one when the last corner repeats
    // the first. Infinite and NaN lengths must not get to the division into pieces.
    if (!(h >= 0.5) || !std::isfinite(h)) continue;
    // Rounding makes the arcs end exactly at the corner: an edge of 100 with arcs of 9 gets 11
    // pieces of about 9.09. A short edge still gets one.
    const int stuecke = anzahl(std::round(h / laenge), 1, 10'000);
    const PdfPunkt schritt = kante * (1.0 / stuecke);
    const PdfPunkt bauch = -aussen * nachLinks(schritt);
    for (int k = 0; k < stuecke; ++k) {
      // Both ends are reckoned from the corner, not from the arc before, so rounding errors do not
      // add up along a long edge.
      const PdfPunkt von = a + k * schritt, bis = a + (k + 1) * schritt;
      boegen.push_back({von, von + bauch, bis + bauch, bis});
    }
  }
  return boegen;
}

// The corners of the area that a border runs around, without repeating the first. Empty means that
// there is no such area, which also leaves `randBoegen` without arcs.
std::vector<PdfPunkt> Anmerkung::flaechenKontur() const {
  if (punkte.empty()) return {};
  switch (art) {
    case AnmerkungsArt::rechteck:
      return rahmen().eckpunkte();
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      return kastenRechteck().eckpunkte();
    case AnmerkungsArt::vieleck:
      return punkte.size() > 2 ? punkte : std::vector<PdfPunkt>();
    // An ellipse is replaced by 32 corners, running counterclockwise from its rightmost point.
    case AnmerkungsArt::ellipse: {
      const PdfRechteck r = rahmen();
      std::vector<PdfPunkt> aus;
      for (int i = 0; i < 32; ++i) {
        const double w = i * 2 * pi / 32;
        aus.push_back(r.mitte() + PdfPunkt{r.breite() / 2 * std::cos(w), r.hoehe() / 2 * std::sin(w)});
      }
      return aus;
    }
    default:
      return {};
  }
}

// The border as a cloud, empty where the plain one is to be drawn. From a `wolkig` of 2 the arcs
// are 1.8 times as long: 16.2 instead of 9 for a width of 1.
std::vector<Bogen> Anmerkung::randBoegen() const {
  if (wolkig <= 0 || !wolkenfaehig()) return {};
  return wolkenBoegenUm(flaechenKontur(), wolkenBogen(breite) * (wolkig >= 2 ? 1.8 : 1));
}

// Unlike `randBoegen`, this asks neither for `wolkig` nor for the kind, and it runs around the
// frame, not the contour.
std::vector<Bogen> Anmerkung::wolkenBoegen() const {
  return punkte.empty() ? std::vector<Bogen>() : wolkenBoegenUm(rahmen().eckpunkte(), wolkenBogen(breite));
}

std::vector<PdfRechteck> Anmerkung::markierungsRechtecke() const {
  std::vector<PdfRechteck> aus;
  // Two points in a row are opposite corners of one rectangle. A single point left at the end is
  // ignored: five points give two rectangles.
  for (size_t i = 0; i + 1 < punkte.size(); i += 2) aus.push_back(PdfRechteck::ausPunkten(punkte[i], punkte[i + 1]));
  return aus;
}

// Marks on text that lies on its side (`drehung`) are drawn as one reads it.
double Anmerkung::markierLinienDicke(const PdfRechteck& r) const {
  // An odd `drehung` swaps the sides, so the height of the line of text is taken. A height of 28
  // gives 2, and anything up to 14 gives 1, before `linienFaktor` is applied.
  return std::max(1.0, (drehung & 1 ? r.breite() : r.hoehe()) / 14) * (hatLinienFaktor(art) ? linienFaktor : 1);
}

Linienzug Anmerkung::wellenLinie(const PdfRechteck& r) const {
  // These are the length and height of the line of text as read; the local `breite` hides the
  // member of that name, which is a line width.
  const double breite = drehung & 1 ? r.hoehe() : r.breite(), hoehe = drehung & 1 ? r.breite() : r.hoehe();
  const double hub = std::max(1.0, hoehe / 12) + markierLinienDicke(r) / 2;
  // A height of 12 makes steps of about 1.5, so a length of 100 gets 67 pieces. The limits keep a
  // wave even on tiny marks and bound the number of points on long, low ones.
  const int stuecke = anzahl(std::ceil(breite / std::max(1.5, hoehe / 8)), 2, 4000);
  const PdfPunkt anfang = rahmenPunkt(r, drehung, 0, 1);
  Linienzug aus;
  // The points alternate between 0.5 and 1.5 `hub` above the lower edge, so the wave stays off
  // that edge.
  for (int i = 0; i <= stuecke; ++i)
    aus.push_back(sichtPunkt(anfang, drehung, i * breite / stuecke, (i % 2 ? -1.5 : -0.5) * hub));
  return aus;
}

// Left foot, tip and right foot of the caret, turned with the text. A font size of 20 gives a =
// 18: the feet lie 9 to each side and 7.2 below the point, the tip 8.1 above it.
std::array<PdfPunkt, 3> Anmerkung::einfuegeZeichen() const {
  const double a = std::max(8.0, 0.9 * schriftgroesse);
  const PdfPunkt p = ersterPunkt();
  const auto ecke = [&](double rechts, double runter) { return sichtPunkt(p, drehung, rechts, runter); };
  return {{ecke(-a / 2, 0.4 * a), ecke(0, -0.45 * a), ecke(a / 2, 0.4 * a)}};
}

AnmerkungPtr Anmerkung::ersatzZeichen() const {
  const std::vector<PdfRechteck> rechtecke = markierungsRechtecke();
  if (rechtecke.empty()) return nullptr;
  const PdfRechteck& r = rechtecke.back();
  const double hoehe = drehung & 1 ? r.breite() : r.hoehe();
  // The caret goes to the end of the last marked line, four fifths of the way down. Its font size
  // follows the height of that line: 20 gives 16.
  return neueAnmerkung({.art = AnmerkungsArt::einfuegen,
                        .punkte = {rahmenPunkt(r, drehung, 1, 0.8)},
                        .farbe = farbe,
                        .breite = breite,
                        .text = text,
                        .schriftgroesse = std::max(6.0, 0.8 * hoehe),
                        .drehung = drehung,
                        .autor = autor});
}

// Strokes are stored as fractions of the frame in reading direction. Mapping them here, on a copy,
// makes them follow when the frame changes.
std::vector<Linienzug> Anmerkung::pdfStriche() const {
  const PdfRechteck r = rahmen();
  std::vector<Linienzug> aus = striche;
  for (Linienzug& strich : aus)
    for (PdfPunkt& p : strich) p = rahmenPunkt(r, drehung, p.x, p.y);
  return aus;
}

PdfRechteck Anmerkung::umriss() const {
  // Half of the line width lies outside the points; the 1 is a margin on top.
  const double f = breite / 2 + 1;
  PdfRechteck r = rahmen();
  const auto mit = [&](const std::vector<Linienzug>& linien) {
    for (const Linienzug& linie : linien) r = r.vereint(linie);
  };
  const auto mitEnden = [&] {
    for (const Figur& figur : linienendenFormen()) r = r.vereint(figur.punkte);
  };
  const auto mitBeschriftung = [&] {
    const MessBeschriftung lage = messLage();
    r = r.vereint(lage.rechteck()).vereint(lage.bezugslinie);
  };

  // A cloudy border replaces the plain one, so the frame is dropped and the outline grows from the
  // points of the arcs alone. They go around the box only, which is why the arrow of a callout is
  // added afterwards.
  if (const std::vector<Bogen> boegen = randBoegen(); !boegen.empty()) {
    r = PdfRechteck::ausPunkten({});
    for (const Bogen& bogen : boegen)
      for (const PdfPunkt& p : bogen) r = r.vereint(p);
    mit(legendenPfeil());
    return r.erweitert(f);
  }

  switch (art) {
    case AnmerkungsArt::hervorheben:
      return hatBereichsRand() ? r.erweitert(breite / 2 + 0.5) : r;
    case AnmerkungsArt::bild:
    case AnmerkungsArt::stempel:
      return r;
    case AnmerkungsArt::unterstreichen:
    case AnmerkungsArt::durchstreichen: {
      const bool flach = std::min(r.breite(), r.hoehe()) < 2;  // drawn where there is no text, as on scans
      // A plain line of normal thickness stays within the marked rectangle, so nothing has to be
      // added.
      if (!gewellt && !(linienFaktor > 1) && !flach) return r;
      const std::vector<PdfRechteck> rechtecke = markierungsRechtecke();
      // With no rectangle to measure, a thickness of 1 still gives a flat mark some extent.
      double dicke = rechtecke.empty() ? 1 : 0;
      for (const PdfRechteck& zeile : rechtecke) dicke = std::max(dicke, markierLinienDicke(zeile));
      return r.erweitert(dicke);
    }
    case AnmerkungsArt::text:
      return textRechteck();
    case AnmerkungsArt::messung:
      r = r.vereint(messStrecke());
      mit(messEnden());
      mitBeschriftung();
      return r.erweitert(f);
    case AnmerkungsArt::unterschrift:
      return r.erweitert(f);
    case AnmerkungsArt::flaeche:
    case AnmerkungsArt::umfang:
    case AnmerkungsArt::winkel:
    case AnmerkungsArt::polylinie:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
      mitEnden();
      r = r.vereint(winkelBogen());
      if (!messText().empty()) mitBeschriftung();
      return r.erweitert(f);
    case AnmerkungsArt::zaehlen:
      mitBeschriftung();
      return r.erweitert(markenRadius() + f);
    case AnmerkungsArt::wolke:
      // The arcs reach beyond the frame: a width of 1 adds 9 * 0.45 + 1.5 = 5.55 on each side.
      return r.erweitert(wolkenBogen(breite) * 0.45 + f);
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      // Starts again from the box instead of the frame, then adds the arrow, which may lead far
      // away from it.
      r = kastenRechteck();
      mit(legendenPfeil());
      return r.erweitert(f);
    case AnmerkungsArt::einfuegen: {
      const auto zeichen = einfuegeZeichen();
      return PdfRechteck::ausPunkten({zeichen.begin(), zeichen.end()}).erweitert(1);
    }
    case AnmerkungsArt::ersetzen:
      return r.erweitert(1);
    case AnmerkungsArt::notiz:
    case AnmerkungsArt::anhang:
    case AnmerkungsArt::ton: {
      const PdfPunkt p = ersterPunkt();
      // The symbol has a fixed size of 20 by 20, with the point at its upper left corner, whatever
      // the rotation or line width.
      return {p.x, p.y - 20, p.x + 20, p.y};
    }
    default:
      mitEnden();
      return r.erweitert(f);
  }
}

}  // namespace ostrel
