/*
 * Builds every icon from point lists. Small helpers make arcs, circles and the star, and two
 * wrappers turn a list into a Figur, either as an area or as a line. The two lookup functions
 * combine these for the symbol asked for and return the figures by value, so nothing is shared
 * between calls. All coordinates are fractions of the icon's square, and since y grows downwards,
 * a smaller y lies higher.
 */
#include "data/modell/anmerkungen/notiz_symbole.h"

#include <numbers>

namespace ostrel {
namespace {

using std::numbers::pi;
using Punkte = std::vector<PdfPunkt>;

// Gives stuecke + 1 points, both ends included. Because y grows downwards, rising angles run
// clockwise on the page: 0 is right, pi / 2 is below, pi is left, 3 * pi / 2 is above.
Punkte bogen(PdfPunkt m, double r, double von, double bis, int stuecke = 10) {
  Punkte aus;
  for (int i = 0; i <= stuecke; ++i) {
    const double w = von + i * (bis - von) / stuecke;
    aus.push_back(m + r * PdfPunkt{std::cos(w), std::sin(w)});
  }
  return aus;
}

// The point at 2 * pi falls on the one at 0, so it is dropped and n distinct corners remain.
Punkte kreis(PdfPunkt m, double r, int n = 20) {
  Punkte aus = bogen(m, r, 0, 2 * pi, n);
  aus.pop_back();
  return aus;
}

Punkte mit(Punkte punkte, const Punkte& weitere) {
  punkte.insert(punkte.end(), weitere.begin(), weitere.end());
  return punkte;
}

// Ten corners 36 degrees apart, by turns on the outer radius 0.46 and the inner 0.19. The first
// points straight up, to (0.5, 0.07).
Punkte stern() {
  Punkte aus;
  for (int i = 0; i < 10; ++i) {
    const double w = i * pi / 5 - pi / 2, r = i % 2 ? 0.19 : 0.46;
    aus.push_back(PdfPunkt{0.5, 0.53} + r * PdfPunkt{std::cos(w), std::sin(w)});
  }
  return aus;
}

// The flag tells an area from a line. A line is not closed by itself: a ring drawn as one must
// name its first point again.
Figur flaeche(Punkte p) { return {true, std::move(p)}; }
Figur linie(Punkte p) { return {false, std::move(p)}; }

}  // namespace

std::vector<Figur> symbolFormen(NotizSymbol symbol) {
  switch (symbol) {
    case NotizSymbol::kommentar:
      return {flaeche({{.08, .1}, {.92, .1}, {.92, .68}, {.45, .68}, {.22, .9}, {.26, .68}, {.08, .68}}),
              linie({{.2, .26}, {.8, .26}}), linie({{.2, .4}, {.8, .4}}), linie({{.2, .54}, {.6, .54}})};
    case NotizSymbol::notiz:
      return {flaeche({{.15, .05}, {.68, .05}, {.85, .22}, {.85, .95}, {.15, .95}}),
              linie({{.68, .05}, {.68, .22}, {.85, .22}}), linie({{.27, .4}, {.73, .4}}),
              linie({{.27, .55}, {.73, .55}}), linie({{.27, .7}, {.6, .7}})};
    case NotizSymbol::hilfe:
      // The hook starts at the left of its circle, runs over the top and ends at the lower right
      // near (.55, .50); the added point leads it down to the middle, above the dot.
      return {flaeche(kreis({.5, .5}, .44)), linie(mit(bogen({.5, .36}, .15, pi, 2.4 * pi), {{.5, .6}})),
              flaeche(kreis({.5, .76}, .035, 8))};
    case NotizSymbol::schluessel:
      return {flaeche(kreis({.3, .3}, .2)), flaeche(kreis({.27, .27}, .06, 10)),
              flaeche({{.4, .37}, {.47, .3}, {.92, .75}, {.82, .85}, {.75, .78}, {.68, .85}, {.6, .77}, {.67, .7}})};
    case NotizSymbol::absatz:
      // The half circle runs from (.42, .55) over the left side to (.42, .11), since .33 ± .22
      // gives these heights. The added points must fit them if the radius or centre changes.
      return {flaeche(mit(bogen({.42, .33}, .22, pi / 2, 3 * pi / 2), {{.82, .11}, {.82, .2}, {.42, .55}})),
              flaeche({{.5, .11}, {.6, .11}, {.6, .92}, {.5, .92}}),
              flaeche({{.72, .11}, {.82, .11}, {.82, .92}, {.72, .92}})};
    case NotizSymbol::neuerAbsatz:
      return {flaeche({{.5, .05}, {.95, .55}, {.05, .55}}), linie({{.2, .95}, {.2, .65}, {.42, .95}, {.42, .65}}),
              linie({{.58, .95}, {.58, .65}, {.75, .65}, {.8, .72}, {.75, .8}, {.58, .8}})};
    case NotizSymbol::einfuegen:
      return {flaeche({{.5, .12}, {.92, .88}, {.72, .88}, {.5, .46}, {.28, .88}, {.08, .88}})};
    case NotizSymbol::haken:
      return {flaeche({{.08, .52}, {.22, .38}, {.4, .58}, {.8, .12}, {.94, .25}, {.4, .88}})};
    case NotizSymbol::kreis:
      return {flaeche(kreis({.5, .5}, .42, 24))};
    case NotizSymbol::kreuz:
      return {flaeche({{.2, .08},
                       {.5, .38},
                       {.8, .08},
                       {.92, .2},
                       {.62, .5},
                       {.92, .8},
                       {.8, .92},
                       {.5, .62},
                       {.2, .92},
                       {.08, .8},
                       {.38, .5},
                       {.08, .2}})};
    case NotizSymbol::fadenkreuz:
      // The ring starts at .5 + .3 = .8, so (.8, .5) closes it.
      return {linie(mit(kreis({.5, .5}, .3, 24), {{.8, .5}})), linie({{.5, .04}, {.5, .96}}),
              linie({{.04, .5}, {.96, .5}})};
    case NotizSymbol::zeigerRechts:
      return {flaeche({{.12, .12}, {.92, .5}, {.12, .88}, {.3, .5}})};
    case NotizSymbol::pfeilRechts:
      return {flaeche({{.06, .38}, {.55, .38}, {.55, .14}, {.95, .5}, {.55, .86}, {.55, .62}, {.06, .62}})};
    case NotizSymbol::pfeilOben:
      return {flaeche({{.38, .94}, {.38, .45}, {.14, .45}, {.5, .05}, {.86, .45}, {.62, .45}, {.62, .94}})};
    case NotizSymbol::pfeilLinksOben:
      return {flaeche({{.08, .08}, {.62, .12}, {.46, .28}, {.92, .74}, {.74, .92}, {.28, .46}, {.12, .62}})};
    case NotizSymbol::stern:
      return {flaeche(stern())};
  }
  return {};
}

std::vector<Figur> anhangSymbolFormen(AnhangSymbol symbol) {
  switch (symbol) {
    case AnhangSymbol::bueroklammer:
      return {};
    case AnhangSymbol::stecknadel:
      return {flaeche(kreis({.62, .36}, .2, 14)), linie({{.5, .52}, {.2, .86}})};
    case AnhangSymbol::diagramm:
      return {linie({{.12, .1}, {.12, .88}, {.9, .88}}), flaeche({{.24, .88}, {.24, .6}, {.38, .6}, {.38, .88}}),
              flaeche({{.46, .88}, {.46, .4}, {.6, .4}, {.6, .88}}),
              flaeche({{.68, .88}, {.68, .22}, {.82, .22}, {.82, .88}})};
    case AnhangSymbol::etikett:
      return {flaeche({{.08, .3}, {.6, .3}, {.92, .5}, {.6, .7}, {.08, .7}}), flaeche(kreis({.62, .5}, .05, 8))};
  }
  return {};
}

Farbe symbolRand(Farbe farbe) {
  Farbe rand = 0xFF000000;
  // Darkens each of the three lower bytes to 45 percent and leaves the top byte at 0xFF, whatever
  // the input had there: 0xFFFFC800 becomes 0xFF735A00, as 255 gives 115 and 200 gives 90.
  for (const int stelle : {0, 8, 16}) rand |= Farbe(std::lround((farbe >> stelle & 255) * 0.45)) << stelle;
  return rand;
}

}  // namespace ostrel
