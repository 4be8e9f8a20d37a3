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

}  // namespace ostrel
