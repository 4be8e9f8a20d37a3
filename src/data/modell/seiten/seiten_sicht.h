// Left, top, right and down as a user means them: on the page as it is shown, however it is turned.
#pragma once
#include <algorithm>

#include "grund/geometrie.h"

namespace ostrel {

struct SichtRahmen {  // points from the shown page's upper left corner
  double x = 0, y = 0, breite = 0, hoehe = 0;
  bool operator==(const SichtRahmen&) const = default;
};

struct SeitenSicht {
  int drehung = 0;                   // quarter turns, clockwise
  double breite = 595, hoehe = 842;  // of the page before it is turned

  PdfPunkt versatz(double rechts, double runter) const {  // as a displacement in page space
    const SichtAchsen a = sichtAchsen(drehung);
    return a.x * rechts + a.y * runter;
  }

  SichtRahmen rahmen(const PdfRechteck& r) const {
    const PdfPunkt ecke = vonEcke({r.links, r.unten}), gegenueber = vonEcke({r.rechts, r.oben});
    return {std::min(ecke.x, gegenueber.x), std::min(ecke.y, gegenueber.y), std::fabs(ecke.x - gegenueber.x),
            std::fabs(ecke.y - gegenueber.y)};
  }
  PdfRechteck rechteck(const SichtRahmen& r) const {
    return PdfRechteck::ausPunkten(ecke() + versatz(r.x, r.y), ecke() + versatz(r.x + r.breite, r.y + r.hoehe));
  }

  // The way by which a frame comes to lie on the page. What is larger than the page begins at its upper left corner.
  PdfPunkt wegAufSeite(const PdfRechteck& r) const {
    const SichtRahmen f = rahmen(r);
    const auto weg = [](double ort, double laenge, double platz) {
      return std::max(-ort, std::min(0.0, platz - ort - laenge));
    };
    return versatz(weg(f.x, f.breite, drehung & 1 ? hoehe : breite), weg(f.y, f.hoehe, drehung & 1 ? breite : hoehe));
  }

  SichtRahmen ganz() const { return rahmen({0, 0, breite, hoehe}); }

  bool operator==(const SeitenSicht&) const = default;

 private:
  PdfPunkt ecke() const {  // the shown page's upper left corner, in page space
    const SichtAchsen a = sichtAchsen(drehung);
    return {a.x.x + a.y.x > 0 ? 0 : breite, a.x.y + a.y.y > 0 ? 0 : hoehe};
  }
  PdfPunkt vonEcke(PdfPunkt p) const {
    const SichtAchsen a = sichtAchsen(drehung);
    return {skalar(p - ecke(), a.x), skalar(p - ecke(), a.y)};
  }
};

// The same place on another page, as one sees both: as large, as far from the nearest corner, and on the page.
inline PdfRechteck gleicherPlatz(const PdfRechteck& r, const SeitenSicht& von, const SeitenSicht& nach) {
  SichtRahmen f = von.rahmen(r);
  const SichtRahmen hier = von.ganz(), dort = nach.ganz();
  if (f.x + f.breite / 2 > hier.breite / 2) f.x += dort.breite - hier.breite;
  if (f.y + f.hoehe / 2 > hier.hoehe / 2) f.y += dort.hoehe - hier.hoehe;
  const PdfRechteck neu = nach.rechteck(f);
  const PdfPunkt weg = nach.wegAufSeite(neu);
  return neu.verschoben(weg.x, weg.y);
}

}  // namespace ostrel
