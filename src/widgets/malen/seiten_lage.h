// Between page space, where annotations live, and a page as it lies on the screen.
#pragma once
#include <algorithm>
#include <cmath>
#include <vector>

#include "betrachter/seitenebene.h"

namespace ostrel {

inline Punkt zuBildschirm(PdfPunkt p, const SeitenAnsicht& s) { return s.zuBild(p); }
inline PdfPunkt zuPdf(Punkt ort, const SeitenAnsicht& s) { return s.zuPdf(ort); }
inline Rechteck zuBildschirm(const PdfRechteck& r, const SeitenAnsicht& s) {
  const Punkt a = zuBildschirm(PdfPunkt{r.links, r.oben}, s), b = zuBildschirm(PdfPunkt{r.rechts, r.unten}, s);
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::fabs(a.x - b.x), std::fabs(a.y - b.y)};
}
inline int drehung(const SeitenAnsicht& s) { return int(s.seite->rotation()); }
inline double inPunkten(const SeitenAnsicht& s, double pixel) { return pixel / s.faktor; }  // of this many pixels

// Marked lines as the points of their annotation: two corners for each.
inline std::vector<PdfPunkt> alsPunkte(const std::vector<PdfRechteck>& zeilen) {
  std::vector<PdfPunkt> aus;
  for (const PdfRechteck& r : zeilen)
    for (const PdfPunkt& p : r.ecken()) aus.push_back(p);
  return aus;
}

// The page's box as annotations see it: unrotated, from (0, 0).
inline PdfRechteck seitenKasten(const SeitenAnsicht& s) {
  const bool quer = drehung(s) % 2;
  return {0, 0, quer ? s.seite->height() : s.seite->width(), quer ? s.seite->width() : s.seite->height()};
}

}  // namespace ostrel
