/*
 * Turns an annotation into the operators of a PDF content stream. The operators go one by one to a
 * callback, and the text form is built on that same path by a callback which writes them out.
 * State comes first, that is opacity, fill colour and dash pattern, then the shape with its own
 * pen; a border of arcs takes the place of the usual shape. Beside this stand short marks that put
 * line ends, corners and style into text, and a test whether a text marking needs a picture of its
 * own.
 */
#include "data/pdfium/erscheinungsbild.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string_view>

#include "data/modell/anmerkungen/notiz_symbole.h"
#include "data/pdfium/arbeit.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr double KREIS = 0.5523;  // a quarter circle's control points, as a part of the radius

// An empty list gives an empty text, which the text form below takes as "no operands".
std::string zahlen(const std::vector<double>& werte) {
  std::string aus;
  for (const double wert : werte) aus += (aus.empty() ? "" : " ") + zahlText(wert, 2);
  return aus;
}

// The alpha is dropped, since colour operators cannot carry it; it is handled by alphaVon and the
// "gs" state.
std::vector<double> rgb(Farbe farbe) {
  const Kanaele k = kanaele(farbe);
  return {k.rot / 255.0, k.gruen / 255.0, k.blau / 255.0};
}

// Draws with operators.
class Strom {
 public:
  // Only a reference is kept, so the callback must outlive this object.
  explicit Strom(const Zeichenbefehl& ziel) : _ziel(ziel) {}

  void operator()(std::string_view befehl, std::initializer_list<double> werte = {}) {
    // The numbers live only as long as this call; a callback that needs them later must copy them.
    _ziel(befehl, {werte.begin(), werte.size()});
  }
  void punkt(std::string_view befehl, PdfPunkt p) { (*this)(befehl, {p.x, p.y}); }
  void kurve(PdfPunkt a, PdfPunkt b, PdfPunkt c) { (*this)("c", {a.x, a.y, b.x, b.y, c.x, c.y}); }
  void linienfarbe(Farbe farbe) { _ziel("RG", rgb(farbe)); }
  void flaechenfarbe(Farbe farbe) { _ziel("rg", rgb(farbe)); }
  // An empty pattern switches back to a solid line.
  void muster(const std::vector<double>& m) { _ziel("d", m); }
  // Line width, cap and join.
  void stift(double breite, int kappe, int ecke) {
    (*this)("w", {breite});
    (*this)("J", {double(kappe)});
    (*this)("j", {double(ecke)});
  }

  // Only builds the path; the caller has to close and paint it.
  void zug(const std::vector<PdfPunkt>& punkte) {
    for (size_t i = 0; i < punkte.size(); ++i) punkt(i == 0 ? "m" : "l", punkte[i]);
  }
  void strich(const std::vector<PdfPunkt>& punkte) {
    if (punkte.empty()) return;
    zug(punkte);
    if (punkte.size() == 1) punkt("l", punkte[0] + PdfPunkt{0.01, 0});  // a dot: its round caps show
    (*this)("S");
  }
  void figur(const Figur& f, std::string_view geschlossen) {
    // An open figure is stroked whatever operator was asked for; only a closed one takes the given
    // one.
    if (!f.geschlossen) return strich(f.punkte);
    zug(f.punkte);
    (*this)("h");
    (*this)(geschlossen);
  }
  void boegen(const std::vector<Bogen>& alle) {
    // The list must not be empty. The first point of the later arcs is not used, so each arc has
    // to begin where the one before it ends.
    punkt("m", alle.front()[0]);
    for (const Bogen& b : alle) kurve(b[1], b[2], b[3]);
    (*this)("h");
  }

  void abgerundet(const PdfRechteck& f, double radius) {
    // The radius is held to half the shorter side: a box of 100 by 20 with radius 30 gets 10. If
    // nothing above zero is left, a plain rectangle is drawn.
    const double r = std::min({radius, f.breite() / 2, f.hoehe() / 2});
    if (!(r > 0)) return (*this)("re", {f.links, f.unten, f.breite(), f.hoehe()});
    // The distance from the box's corner to a control point: for r = 10 it is 4.477, which leaves
    // 5.523 to the end of the arc.
    const double k = (1 - KREIS) * r;
    punkt("m", {f.links + r, f.unten});
    punkt("l", {f.rechts - r, f.unten});
    kurve({f.rechts - k, f.unten}, {f.rechts, f.unten + k}, {f.rechts, f.unten + r});
    punkt("l", {f.rechts, f.oben - r});
    kurve({f.rechts, f.oben - k}, {f.rechts - k, f.oben}, {f.rechts - r, f.oben});
    punkt("l", {f.links + r, f.oben});
    kurve({f.links + k, f.oben}, {f.links, f.oben - k}, {f.links, f.oben - r});
    punkt("l", {f.links, f.unten + r});
    kurve({f.links, f.unten + k}, {f.links + k, f.unten}, {f.links + r, f.unten});
    (*this)("h");
  }

  // Four quarter curves, counterclockwise from the rightmost point. With rx = 50 the control
  // points stand 27.6 beside the axis.
  void ellipse(const PdfRechteck& f) {
    const PdfPunkt m = f.mitte();
    const double rx = f.breite() / 2, ry = f.hoehe() / 2, kx = KREIS * rx, ky = KREIS * ry;
    punkt("m", {m.x + rx, m.y});
    kurve({m.x + rx, m.y + ky}, {m.x + kx, m.y + ry}, {m.x, m.y + ry});
    kurve({m.x - kx, m.y + ry}, {m.x - rx, m.y + ky}, {m.x - rx, m.y});
    kurve({m.x - rx, m.y - ky}, {m.x - kx, m.y - ry}, {m.x, m.y - ry});
    kurve({m.x + kx, m.y - ry}, {m.x + rx, m.y - ky}, {m.x + rx, m.y});
  }

 private:
  const Zeichenbefehl& _ziel;
};

std::vector<double> musterVon(const Anmerkung& a) {
  std::vector<double> muster = a.musterZumZeichnen();
  // A pattern of fewer than two numbers counts as none, so callers need only ask whether it is
  // empty.
  if (muster.size() < 2) muster.clear();
  return muster;
}

void linien(Strom& s, const Anmerkung& a, bool gestrichelt) {
  s.linienfarbe(a.farbe);
  s.stift(a.breite, 1, 1);
  if (a.art == AnmerkungsArt::unterschrift) {
    // The strokes are painted one by one, so that no line joins them; a signature has no line
    // ends.
    for (const Linienzug& strich : a.pdfStriche()) s.strich(strich);
    return;
  }
  // The line is stroked before the ends change pattern and join, as those hold for all that is
  // painted afterwards.
  s.strich(a.punkte);
  const std::vector<Figur> enden = a.linienendenFormen();
  if (enden.empty()) return;
  if (gestrichelt) s.muster({});  // the ends are solid
  s.flaechenfarbe(a.flaechenFarbe());
  // Mitred joins keep the tips of the ends sharp, where the line itself has round ones.
  s("j", {0});
  for (const Figur& ende : enden) s.figur(ende, "B");
}

void vieleck(Strom& s, const Anmerkung& a, bool gefuellt) {
  // Two points give an open line without filling; closing and filling begin with the third.
  if (a.punkte.size() < 2) return;
  s.linienfarbe(a.farbe);
  s.stift(a.breite, 0, 1);
  s.zug(a.punkte);
  if (a.punkte.size() > 2) s("h");
  s(gefuellt && a.punkte.size() > 2 ? "B" : "S");
}

// Icons stand in a square of 20 points whose upper left corner is the annotation's first point.
PdfPunkt symbolEcke(const Anmerkung& a) { return a.punkte.empty() ? PdfPunkt{0, -20} : a.punkte[0] - PdfPunkt{0, 20}; }

// From the unit square, y down, into a square at `ecke`.
std::vector<Figur> platziert(std::vector<Figur> formen, PdfPunkt ecke, double seite) {
  // The y axis is turned over: with `ecke` at 100, 680 and a side of 20, the point 0.25, 0.1 lands
  // at 105, 698. So `ecke` is the lower left corner.
  for (Figur& f : formen)
    for (PdfPunkt& p : f.punkte) p = ecke + PdfPunkt{p.x, 1 - p.y} * seite;
  return formen;
}

void notiz(Strom& s, const Anmerkung& a) {
  s.flaechenfarbe(a.farbe);
  s.linienfarbe(symbolRand(a.farbe));
  s.stift(1.2, 1, 1);
  for (const Figur& f : platziert(symbolFormen(a.symbol), symbolEcke(a), 20)) s.figur(f, "B");
}

void symbolRahmen(Strom& s, PdfPunkt e) {
  s("rg", {1, 1, 0.85});
  s("RG", {0.35, 0.35, 0.35});
  s("w", {0.8});
  // Half a point inside the square, so that the border, 0.4 to each side of its line, stays within
  // the 20 points.
  s("re", {e.x + 0.5, e.y + 0.5, 19, 19});
  s("B");
}

void anhang(Strom& s, const Anmerkung& a) {
  const PdfPunkt e = symbolEcke(a);
  symbolRahmen(s, e);
  s.flaechenfarbe(a.farbe);
  s.linienfarbe(a.farbe);
  s.stift(1.3, 1, 1);
  // Other symbols are filled shapes in a square of 16, centred in the frame by a margin of 2. The
  // paper clip is a single stroked line and is drawn below.
  if (a.anhangSymbol != AnhangSymbol::bueroklammer) {
    for (const Figur& f : platziert(anhangSymbolFormen(a.anhangSymbol), e + PdfPunkt{2, 2}, 16)) s.figur(f, "f");
    return;
  }
  const auto bei = [&](double x, double y) { return e + PdfPunkt{x, y}; };
  s.punkt("m", bei(12, 5));
  s.punkt("l", bei(12, 15.6));
  s.kurve(bei(10, 17.6), bei(6.4, 17.6), bei(6.4, 15));
  s.punkt("l", bei(6.4, 6));
  s.kurve(bei(6.4, 3.6), bei(9.6, 3.6), bei(9.6, 6));
  s.punkt("l", bei(9.6, 13));
  s("S");
}

void lautsprecher(Strom& s, const Anmerkung& a) {
  const PdfPunkt e = symbolEcke(a);
  const auto bei = [&](double x, double y) { return e + PdfPunkt{x, y}; };
  symbolRahmen(s, e);
  s.flaechenfarbe(a.farbe);
  // The body is closed and filled by itself; the two sound waves after it are open curves and only
  // stroked.
  s.zug({bei(3.6, 7.6), bei(6.4, 7.6), bei(10.4, 4), bei(10.4, 16), bei(6.4, 12.4), bei(3.6, 12.4)});
  s("h");
  s("f");
  s.linienfarbe(a.farbe);
  s("w", {1.1});
  s("J", {1});
  s.punkt("m", bei(12.4, 7.6));
  s.kurve(bei(13.6, 8.8), bei(13.6, 11.2), bei(12.4, 12.4));
  s("S");
  s.punkt("m", bei(14, 5.6));
  s.kurve(bei(16.4, 8), bei(16.4, 12), bei(14, 14.4));
  s("S");
}

void hervorhebung(Strom& s, const Anmerkung& a) {
  s.flaechenfarbe(a.farbe);
  const bool rand = a.hatBereichsRand();
  if (rand) {
    // Relies on hatBereichsRand being true only when a border colour is set.
    s.linienfarbe(*a.randfarbe);
    s.stift(a.breite, 0, 0);
    // The border's pattern is set here, before the rectangles, and holds for all of them.
    if (const std::vector<double> muster = musterVon(a); !muster.empty()) s.muster(muster);
  }
  for (const PdfRechteck& r : a.markierungsRechtecke()) {
    s.abgerundet(r, a.eckenradius);
    s(rand ? "B" : "f");
  }
}

void textlinien(Strom& s, const Anmerkung& a) {
  s.linienfarbe(a.farbe);
  s("J", {0});
  s("j", {1});
  const bool unten = a.art == AnmerkungsArt::unterstreichen;
  for (const PdfRechteck& r : a.markierungsRechtecke()) {
    // After an odd number of quarter turns the text runs upright, so the rectangle's width is the
    // height of the text.
    const double dicke = a.markierLinienDicke(r), hoehe = a.drehung & 1 ? r.breite() : r.hoehe();
    const auto ende = [&](double anteil) {
      // The line is moved from the rectangle's edge by its own thickness for an underline,
      // otherwise by 0.45 of the text's height: 9 points at a height of 20.
      return sichtPunkt(rahmenPunkt(r, a.drehung, anteil, 1), a.drehung, 0, unten ? -dicke : -0.45 * hoehe);
    };
    s("w", {dicke});
    // Only an underline can be wavy; the others run straight from one end to the other.
    s.strich(unten && a.gewellt ? a.wellenLinie(r) : Linienzug{ende(0), ende(1)});
  }
}

// Expects fill colour and dash pattern to be set already, and adds line colour, pen, path and
// painting. The two flags tell what was set.
void zeichnen(Strom& s, const Anmerkung& a, bool gefuellt, bool gestrichelt) {
  const char* malen = gefuellt ? "B" : "S";
  switch (a.art) {
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::streckenzug:
    case AnmerkungsArt::unterschrift:
      return linien(s, a, gestrichelt);
    case AnmerkungsArt::rechteck:
      s.linienfarbe(a.farbe);
      s.stift(a.breite, 0, 0);
      s.abgerundet(a.rahmen(), a.eckenradius);
      return s(malen);
    case AnmerkungsArt::ellipse:
      s.linienfarbe(a.farbe);
      s("w", {a.breite});
      s.ellipse(a.rahmen());
      return s(malen);
    case AnmerkungsArt::wolke:
      // Without arcs there is nothing to paint, and the path needs at least one.
      if (const std::vector<Bogen> boegen = a.wolkenBoegen(); !boegen.empty()) {
        s.linienfarbe(a.farbe);
        s.stift(a.breite, 1, 1);
        s.boegen(boegen);
        s("S");
      }
      return;
    case AnmerkungsArt::vieleck:
      return vieleck(s, a, gefuellt);
    case AnmerkungsArt::notiz:
      return notiz(s, a);
    case AnmerkungsArt::anhang:
      return anhang(s, a);
    case AnmerkungsArt::ton:
      return lautsprecher(s, a);
    case AnmerkungsArt::einfuegen: {
      const auto zeichen = a.einfuegeZeichen();
      s.linienfarbe(a.farbe);
      // Half the annotation's width, but at least 0.9: a width of 1 gives 0.9, one of 4 gives 2.
      s.stift(std::max(0.9, a.breite / 2), 1, 1);
      return s.strich({zeichen.begin(), zeichen.end()});
    }
    case AnmerkungsArt::hervorheben:
      return hervorhebung(s, a);
    case AnmerkungsArt::unterstreichen:
    case AnmerkungsArt::durchstreichen:
    case AnmerkungsArt::ersetzen:
      return textlinien(s, a);
    default:
      return;  // made of page objects
  }
}

}  // namespace

// The separate opacity is worked in only for kinds that have one; for others the colour's own
// alpha counts.
uint8_t alphaVon(const Anmerkung& a) {
  return uint8_t(kanaele(hatDeckkraft(a.art) ? mitDeckkraft(a.farbe, a.deckkraft) : a.farbe).alpha);
}

std::string erscheinungsbild(const Anmerkung& a) {
  // The pair q and Q keeps colours, pen and pattern from reaching what is drawn after it.
  std::string text = "q";
  erscheinungsbild(a, [&text](std::string_view befehl, std::span<const double> werte) {
    const std::string zahlenText = zahlen({werte.begin(), werte.end()});
    text += ' ';
    // The engine provides this state for opacity, the pass for blend modes completes it.
    if (befehl == "gs") {
      // The name of the state is no number, so it cannot come through the callback and is added
      // here.
      text += "/GS ";
    } else if (befehl == "d") {
      // Asked before the test for operands, because an empty pattern must still be written, as "[]
      // 0 d".
      text += '[' + zahlenText + "] 0 ";
    } else if (!zahlenText.empty()) {
      text += zahlenText + ' ';
    }
    text += befehl;
  });
  return text + " Q";
}

void erscheinungsbild(const Anmerkung& a, const Zeichenbefehl& ziel) {
  Strom s(ziel);
  // Multiplying needs the state even when the colour is opaque.
  if (alphaVon(a) < 255 || (hatMischmodus(a.art) && a.mischmodus == Mischmodus::multiplizieren)) s("gs");
  const bool gefuellt = fuellbar(a.art) && a.gefuellt;
  // Colour and pattern have to come before the path, since a content stream allows no such
  // operators between building a path and painting it.
  if (gefuellt) s.flaechenfarbe(a.flaechenFarbe());
  const std::vector<double> muster = a.musterfaehig() ? musterVon(a) : std::vector<double>();
  if (!muster.empty()) s.muster(muster);
  // Arcs along the border replace the plain shape, so zeichnen is not called for them.
  if (const std::vector<Bogen> boegen = a.randBoegen(); !boegen.empty()) {
    s.linienfarbe(a.farbe);
    s.stift(a.breite, 1, 1);
    s.boegen(boegen);
    s(gefuellt ? "B" : "S");
  } else {
    zeichnen(s, a, gefuellt, !muster.empty());
  }
}

// Tells whether a marking differs from what its kind alone describes. A highlight does not if it
// multiplies and has no area, border or round corners; a line does not with factor 1, unturned,
// straight and on text at least 2 points high.
bool eigenesMarkierungsBild(const Anmerkung& a) {
  if (a.art == AnmerkungsArt::hervorheben)
    return a.mischmodus != Mischmodus::multiplizieren || a.bereich || a.hatBereichsRand() || a.eckenradius > 0;
  const PdfRechteck r = a.rahmen();
  const bool flach = std::min(r.breite(), r.hoehe()) < 2;  // other programs measure the line by the height of the text
  return hatLinienFaktor(a.art) && (a.linienFaktor != 1 || a.drehung != 0 || a.bereich || flach ||
                                    (a.art == AnmerkungsArt::unterstreichen && a.gewellt));
}

// Text for polygons, polylines, lines and arrows; none for other kinds. A polygon of three corners
// gives "P=" and six numbers.
std::optional<std::string> linienMarke(const Anmerkung& a) {
  if (a.art == AnmerkungsArt::vieleck && a.punkte.size() >= 3) {
    std::vector<double> ecken;
    for (const PdfPunkt& p : a.punkte) ecken.insert(ecken.end(), {p.x, p.y});
    return "P=" + zahlen(ecken);
  }
  const bool zug = a.art == AnmerkungsArt::streckenzug;
  const bool linie = a.art == AnmerkungsArt::linie || a.art == AnmerkungsArt::pfeil;
  // A polyline needs two points or more, a line or an arrow exactly two; otherwise there is no
  // mark.
  if (!(zug && a.punkte.size() >= 2) && !(linie && a.punkte.size() == 2)) return {};
  std::vector<double> werte;
  for (const PdfPunkt& p : a.punkte) werte.insert(werte.end(), {p.x, p.y});
  const Linienende anfang = a.linienAnfang(), ende = a.linienEnde();
  std::string marke = (zug ? "V=" : "L=") + zahlen(werte);
  ((marke += ";A=") += pdfVon(anfang)) += ";E=";
  marke += pdfVon(ende);
  // The fill colour is added only if at least one end is a closed shape, as open ends are not
  // filled.
  if (geschlossen(anfang) || geschlossen(ende)) marke += ";IC=" + zahlen(rgb(a.flaechenFarbe()));
  return marke;
}

// The width is written only together with a pattern or a cloudy border; with neither there is no
// mark.
std::optional<std::string> stilMarke(const Anmerkung& a) {
  const std::vector<double> muster = a.musterfaehig() ? musterVon(a) : std::vector<double>();
  const bool wolkig = a.wolkenfaehig() && a.wolkig > 0;
  if (muster.empty() && !wolkig) return {};
  std::string marke = "W=" + zahlText(a.breite, 2);
  if (!muster.empty()) marke += ";D=" + zahlen(muster);
  // Held to 2 at most: a value of 3 is written as "C=2".
  if (wolkig) marke += ";C=" + std::to_string(std::min(a.wolkig, 2));
  return marke;
}

}  // namespace ostrel
