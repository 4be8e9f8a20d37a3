// The page turned so that a text's lines run to the right, whatever its direction.
#pragma once
#include <cmath>
#include <numbers>

#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

struct Zeilensystem {
  PdfMatrix hin{}, zurueck{};

  explicit Zeilensystem(const PdfMatrix& text) {
    const double laenge = std::hypot(text.a, text.b);
    if (!(laenge > 0)) return;
    const double c = text.a / laenge, s = text.b / laenge;
    hin = {c, -s, s, c, 0, 0};
    zurueck = {c, s, -s, c, 0, 0};
  }

  // In which a piece has its `kasten` and `lage`.
  static Zeilensystem von(const Textstueck& s) {
    if (s.richtung == 0) return Zeilensystem(PdfMatrix());
    const double winkel = s.richtung * std::numbers::pi / 720;
    return Zeilensystem({std::cos(winkel), std::sin(winkel), 0, 0, 0, 0});
  }

  PdfRechteck rahmen(const Textstueck& s) const {
    if (s.richtung == 0 && s.matrix.b == 0 && hin.a == 1) return s.kasten;
    FS_QUADPOINTSF q;
    if (!FPDFPageObj_GetRotatedBounds(s.objekt, &q)) return hin.rahmen(s.grenzen);
    return PdfRechteck::ausPunkten(
        {hin.punkt(q.x1, q.y1), hin.punkt(q.x2, q.y2), hin.punkt(q.x3, q.y3), hin.punkt(q.x4, q.y4)});
  }
  PdfRechteck rahmen(const Textstuecke& zeile) const {
    PdfRechteck r = rahmen(zeile.front());
    for (const Textstueck& s : zeile) r = r.vereint(rahmen(s));
    return r;
  }
};

}  // namespace ostrel
