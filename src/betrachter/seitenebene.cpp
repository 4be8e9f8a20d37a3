#include "betrachter/seitenebene.h"

#include <cairo.h>

#include <cmath>

namespace ostrel {

Punkt SeitenAnsicht::zuBild(PdfPoint punkt) const {
  const PdfPoint p = punkt.rotate(int(seite->rotation()), *seite);
  return {p.x * faktor, (seite->height() - p.y) * faktor};
}

PdfPoint SeitenAnsicht::zuPdf(Punkt ort) const {
  return PdfPoint{ort.x / faktor, seite->height() - ort.y / faktor}.rotateReverse(int(seite->rotation()), *seite);
}

Rechteck SeitenAnsicht::zuBild(const PdfRect& r) const {
  const Punkt a = zuBild(PdfPoint{r.left, r.top}), b = zuBild(PdfPoint{r.right, r.bottom});
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
}

PdfRect SeitenAnsicht::zuPdf(const Rechteck& r) const {
  const PdfPoint a = zuPdf(Punkt{r.x, r.y}), b = zuPdf(Punkt{r.x + r.b, r.y + r.h});
  return {std::min(a.x, b.x), std::max(a.y, b.y), std::max(a.x, b.x), std::min(a.y, b.y)};
}

void SeitenAnsicht::inPdf(cairo_t* c) const {
  const Punkt o = zuBild(PdfPoint{0, 0}), x = zuBild(PdfPoint{1, 0}), y = zuBild(PdfPoint{0, 1});
  cairo_matrix_t m;
  cairo_matrix_init(&m, x.x - o.x, x.y - o.y, y.x - o.x, y.y - o.y, o.x, o.y);
  cairo_transform(c, &m);
}

}  // namespace ostrel
