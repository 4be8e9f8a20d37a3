/*
 * Converts between page space, where y runs upwards, and layer space in pixels from the upper left
 * corner, with the page's rotation and scale taken in.
 */
#include "betrachter/seitenebene.h"

#include <cairo.h>

#include <cmath>

namespace ostrel {

Punkt SeitenAnsicht::zuBild(PdfPunkt punkt) const {
  const PdfPunkt p = rotate(punkt, int(seite->rotation()), *seite);
  return {p.x * faktor, (seite->height() - p.y) * faktor};
}

PdfPunkt SeitenAnsicht::zuPdf(Punkt ort) const {
  return rotateReverse({ort.x / faktor, seite->height() - ort.y / faktor}, int(seite->rotation()), *seite);
}

Rechteck SeitenAnsicht::zuBild(const PdfRechteck& r) const {
  // Turning can swap the corners, so the result is ordered anew.
  const Punkt a = zuBild(PdfPunkt{r.links, r.oben}), b = zuBild(PdfPunkt{r.rechts, r.unten});
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
}

PdfRechteck SeitenAnsicht::zuPdf(const Rechteck& r) const {
  const PdfPunkt a = zuPdf(Punkt{r.x, r.y}), b = zuPdf(Punkt{r.x + r.b, r.y + r.h});
  return PdfRechteck::ausPunkten(a, b);
}

void SeitenAnsicht::inPdf(cairo_t* c) const {
  // The images of the origin and of one step along each axis give the matrix, turn and flip
  // included.
  const Punkt o = zuBild(PdfPunkt{0, 0}), x = zuBild(PdfPunkt{1, 0}), y = zuBild(PdfPunkt{0, 1});
  cairo_matrix_t m;
  cairo_matrix_init(&m, x.x - o.x, x.y - o.y, y.x - o.x, y.y - o.y, o.x, o.y);
  cairo_transform(c, &m);
}

}  // namespace ostrel
