// Affine transforms as PDF files write them: x' = a·x + c·y + e, y' = b·x + d·y + f.
#pragma once
#include <cmath>
#include <optional>

#include "grund/geometrie.h"

namespace ostrel {

struct PdfMatrix {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  static PdfMatrix verschiebung(double x, double y) { return {1, 0, 0, 1, x, y}; }

  PdfPunkt punkt(PdfPunkt p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
  PdfPunkt punkt(double x, double y) const { return punkt(PdfPunkt{x, y}); }
  // The bounding rectangle of the mapped corners.
  PdfRechteck rahmen(const PdfRechteck& r) const {
    return PdfRechteck::ausPunkten(
        {punkt(r.links, r.unten), punkt(r.rechts, r.unten), punkt(r.rechts, r.oben), punkt(r.links, r.oben)});
  }

  // First this one, then `m`.
  PdfMatrix dann(const PdfMatrix& m) const {
    return {a * m.a + b * m.c, a * m.b + b * m.d,       c * m.a + d * m.c,
            c * m.b + d * m.d, e * m.a + f * m.c + m.e, e * m.b + f * m.d + m.f};
  }
  double determinante() const { return a * d - b * c; }
  // Nothing when the matrix folds the plane to a line or point.
  std::optional<PdfMatrix> umkehrung() const {
    const double det = determinante();
    if (!(std::fabs(det) >= 1e-12)) return std::nullopt;
    return PdfMatrix{d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det};
  }

  bool operator==(const PdfMatrix&) const = default;
};

}  // namespace ostrel
