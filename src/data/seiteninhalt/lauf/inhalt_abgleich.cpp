/*
 * Walks the objects read from a content stream and PDFium's objects of the same page side by side,
 * and stops at the first difference, which it reports as text. Number and kind must agree before
 * places are compared, and forms are entered recursively. Two small helpers look up a character's
 * width and read an object's matrix.
 */
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"

#include <algorithm>
#include <cmath>

namespace ostrel {

namespace {

constexpr double GENAU = 0.5;  // points: PDFium counts in floats, and widths in whole numbers

class Vergleich {
 public:
  std::string grund{};

  void seite(const Inhaltsstrom& strom, FPDF_PAGE s) {
    alle(strom, std::max(0, FPDFPage_CountObjects(s)), [s](int i) { return FPDFPage_GetObject(s, i); });
  }

 private:
  void merken(double weg, const char* was) {
    // The first reason stays. Written with a negation so that NaN, too, counts as a difference.
    if (grund.empty() && !(weg <= GENAU)) grund = was;
  }

  template <class F>
  void alle(const Inhaltsstrom& strom, int anzahl, F&& objekt) {
    // Objects are paired by index alone: one too many or too few would shift all pairs after it.
    if (anzahl != int(strom.objekte.size())) {
      grund = "Anzahl " + std::to_string(anzahl) + " statt " + std::to_string(strom.objekte.size());
      return;
    }
    for (int i = 0; i < anzahl && grund.empty(); ++i) {
      const Malobjekt& o = strom.objekte[size_t(i)];
      const FPDF_PAGEOBJECT p = objekt(i);
      // Malart is compared as a number, so its values must stay those of PDFium's object types.
      if (FPDFPageObj_GetType(p) != int(o.art)) {
        grund = "Art " + std::to_string(FPDFPageObj_GetType(p)) + " statt " + o.befehl.name;
        return;
      }
      vergleichen(o, p);
    }
  }

  void vergleichen(const Malobjekt& o, FPDF_PAGEOBJECT p) {
    const PdfMatrix m = matrixVon(p);
    switch (o.art) {
      case Malart::text:
        return text(o, m);
      case Malart::pfad:
        return pfad(o, m, p);
      case Malart::bild:
        return merken(abweichung(o.matrix, m), "Bild");
      case Malart::verlauf:  // PDFium measures meshes; nothing of them is taken from here
        return;
      case Malart::formular:
        merken(abweichung(o.matrix, m), "Formular");
        alle(*o.kinder, std::max(0, FPDFFormObj_CountObjects(p)),
             [p](int i) { return FPDFFormObj_GetObject(p, static_cast<unsigned long>(i)); });
    }
  }

  void text(const Malobjekt& o, const PdfMatrix& m) {
    const double drehung = std::max({std::fabs(m.a - o.matrix.a), std::fabs(m.b - o.matrix.b),
                                     std::fabs(m.c - o.matrix.c), std::fabs(m.d - o.matrix.d)});
    // Errors in the matrix grow with the font size: 0.01 is 0.12 points at size 12 and passes, but
    // 0.6 at size 60 and does not.
    merken(drehung * std::fabs(o.grad), "Textmatrix");
    merken(abstand({m.e, m.f}, {o.matrix.e, o.matrix.f}), "Textort");
  }

  void pfad(const Malobjekt& o, const PdfMatrix& m, FPDF_PAGEOBJECT p) {
    const int anzahl = FPDFPath_CountSegments(p);
    if (anzahl != int(o.punkte.size())) {
      grund = "Pfadpunkte " + std::to_string(anzahl) + " statt " + std::to_string(o.punkte.size());
      return;
    }
    // Beginning, middle and end tell whether it is the same path.
    for (const int i : {0, anzahl / 2, anzahl - 1}) {
      float x = 0, y = 0;
      // Seven points are checked at 0, 3 and 6. An empty path gives 0, 0 and -1, and none of them
      // reaches `punkte`.
      if (i < 0 || !FPDFPathSegment_GetPoint(FPDFPath_GetPathSegment(p, i), &x, &y)) continue;
      const PfadPunkt& q = o.punkte[size_t(i)];
      // Compared after both matrices, as the two sides may divide a place differently between
      // matrix and point.
      merken(abstand(m.punkt(x, y), o.matrix.punkt(q.x, q.y)), "Pfad");
    }
  }

  static double abweichung(const PdfMatrix& a, const PdfMatrix& b) {
    double d = 0;
    // The corners of the unit square, into which PDF paints a picture: the farthest shift counts.
    for (const PdfPunkt p : {PdfPunkt{0, 0}, PdfPunkt{1, 0}, PdfPunkt{0, 1}, PdfPunkt{1, 1}})
      d = std::max(d, abstand(a.punkt(p), b.punkt(p)));
    return d;
  }
};

}  // namespace

std::string unterschied(const Inhaltsstrom& strom, FPDF_PAGE seite) {
  Vergleich v;
  v.seite(strom, seite);
  return v.grund;
}

double standardbreite(const std::string& grundname, unsigned code) {
  return standardbreiten(grundname, "/WinAnsiEncoding")[code & 255];
}

PdfMatrix matrixVon(FPDF_PAGEOBJECT objekt) {
  FS_MATRIX m;
  if (!FPDFPageObj_GetMatrix(objekt, &m)) return {};
  return {m.a, m.b, m.c, m.d, m.e, m.f};
}

}  // namespace ostrel
