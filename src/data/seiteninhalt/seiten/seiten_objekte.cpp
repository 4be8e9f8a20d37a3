/*
 * Reads a page in two ways: the frames of its top-level objects, and the straight lines of its
 * paths, for which it also goes down into forms. Both results count from the origin that
 * seitenUrsprung gives, and both leave out what is hidden, the first by versteckteObjekte, the
 * second by layer names from the caller. On the way down, the line walk hands on a matrix and a
 * visible rectangle, and a line is cut to that rectangle before it is kept. Both run as jobs that
 * aufSeite or aufSeiteMitDokument give the raw page.
 */
#include "data/seiteninhalt/seiten/seiten_objekte.h"

#include <algorithm>
#include <array>

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using Linien = std::vector<std::pair<PdfPunkt, PdfPunkt>>;

// Only what is shown: nobody means to change what lies on a hidden layer.
std::vector<SeitenObjekt> objekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const auto versteckt = versteckteObjekte(seite, nutzung, index);
  std::vector<SeitenObjekt> aus;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    float links = 0, unten = 0, rechts = 0, oben = 0;
    if (versteckt.contains(o) || !FPDFPageObj_GetBounds(o, &links, &unten, &rechts, &oben)) continue;
    const PdfRechteck rahmen = PdfRechteck::ausPunkten(PdfPunkt{links, unten}, PdfPunkt{rechts, oben});
    // The number is the place among all objects of the page, skipped ones included: if object 0 is
    // hidden, the first entry carries 1. It therefore still finds the object in PDFium.
    aus.push_back({i, rahmen.verschoben(-ursprung.x, -ursprung.y), FPDFPageObj_GetType(o)});
  }
  return aus;
}

// Name of the layer that a mark puts its object on; empty for other marks.
std::string ebeneVon(FPDF_PAGEOBJECTMARK marke) {
  std::array<char16_t, 128> text{};
  unsigned long bytes = 0;
  if (!FPDFPageObjMark_GetName(marke, text.data(), sizeof text, &bytes) || std::u16string_view(text.data()) != u"OC")
    return {};
  // Cleared so that nothing of the mark's name remains behind the value. The two bytes held back
  // keep the last character zero, so the view finds an end.
  text = {};
  if (!FPDFPageObjMark_GetParamStringValue(marke, "Name", text.data(), sizeof text - 2, &bytes)) return {};
  return zuUtf8(std::u16string_view(text.data()));
}

// The part of the line inside the rectangle.
std::optional<std::pair<PdfPunkt, PdfPunkt>> geschnitten(PdfPunkt a, PdfPunkt b, const PdfRechteck& r) {
  // Shares of the way from a to b, narrowed by one edge after the other. From (-10, 5) to (10, 5)
  // in a rectangle from (0, 0) to (20, 10), the left edge gives t = -10 / -20 = 0.5, the others
  // change nothing, and (0, 5) to (10, 5) is left.
  double von = 0, bis = 1;
  const PdfPunkt d = b - a;
  const auto kante = [&](double richtung, double platz) {
    // Parallel to this edge, so it lies inside or outside as a whole. Lines without a length pass
    // through here on all four edges, without a division by zero.
    if (richtung == 0) return platz >= 0;
    const double t = platz / richtung;
    richtung < 0 ? von = std::max(von, t) : bis = std::min(bis, t);
    return von <= bis;
  };
  if (!kante(-d.x, a.x - r.links) || !kante(d.x, r.rechts - a.x) || !kante(-d.y, a.y - r.unten) ||
      !kante(d.y, r.oben - a.y))
    return {};
  // An end that was not cut is returned as it came, not calculated anew, so that lines which meet
  // still meet exactly.
  return std::pair{von > 0 ? a + von * d : a, bis < 1 ? a + bis * d : b};
}

class Liniensammler {
 public:
  Liniensammler(PdfPunkt ursprung, std::vector<std::string> versteckt)
      : _ursprung(ursprung), _versteckt(std::move(versteckt)) {}

  void sammeln(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen, int tiefe = 0, PdfRechteck sicht = UEBERALL) {
    constexpr int TIEFE = 40;
    const int typ = FPDFPageObj_GetType(objekt);
    if ((typ != FPDF_PAGEOBJ_PATH && typ != FPDF_PAGEOBJ_FORM) || tiefe > TIEFE || versteckt(objekt)) return;
    // A clip is given in the coordinates around the object, so it takes `aussen` without the
    // object's own matrix. It has to come before the children, which inherit the smaller
    // rectangle.
    sicht = beschnitten(objekt, aussen, sicht);
    const PdfMatrix matrix = matrixVon(objekt).dann(aussen);
    if (typ == FPDF_PAGEOBJ_PATH) return pfad(objekt, matrix, sicht);
    for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n && !voll(); ++i)
      sammeln(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), matrix, tiefe + 1, sicht);
  }
  // Asked before each segment, which adds three lines at most, so the limit can be passed by two.
  bool voll() const { return linien.size() >= 3'000'000; }  // memory has an end

  Linien linien{};

 private:
  static constexpr PdfRechteck UEBERALL{-1e9, -1e9, 1e9, 1e9};

  bool versteckt(FPDF_PAGEOBJECT objekt) const {
    if (_versteckt.empty()) return false;
    for (int i = 0, n = FPDFPageObj_CountMarks(objekt); i < n; ++i) {
      const std::string ebene = ebeneVon(FPDFPageObj_GetMark(objekt, static_cast<unsigned long>(i)));
      if (!ebene.empty() && std::ranges::find(_versteckt, ebene) != _versteckt.end()) return true;
    }
    return false;
  }

  // By the frames of its clipping paths.
  PdfRechteck beschnitten(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen, PdfRechteck sicht) const {
    // A frame is coarser than its path: in the corners of a round or slanted clip, lines remain.
    // With several paths, what all frames share counts.
    const FPDF_CLIPPATH clip = FPDFPageObj_GetClipPath(objekt);
    for (int i = 0, n = clip ? FPDFClipPath_CountPaths(clip) : 0; i < n; ++i) {
      PdfRechteck rahmen = PdfRechteck::ausPunkten({});
      for (int j = 0, m = FPDFClipPath_CountPathSegments(clip, i); j < m; ++j) {
        float x = 0, y = 0;
        FPDFPathSegment_GetPoint(FPDFClipPath_GetPathSegment(clip, i, j), &x, &y);
        rahmen = rahmen.vereint(aussen.punkt(x, y) - _ursprung);
      }
      sicht = gemeinsam(sicht, rahmen);
    }
    return sicht;
  }

  void linie(PdfPunkt a, PdfPunkt b, const PdfRechteck& sicht) {
    if (const auto l = geschnitten(a, b, sicht)) linien.push_back(*l);
  }

  void pfad(FPDF_PAGEOBJECT objekt, const PdfMatrix& matrix, const PdfRechteck& sicht) {
    PdfPunkt davor, anfang;
    bool offen = false;  // there is a point to draw from
    for (int j = 0, n = FPDFPath_CountSegments(objekt); j < n && !voll(); ++j) {
      int typ = FPDFPathSegment_GetType(FPDFPath_GetPathSegment(objekt, j));
      // PDFium lists a curve as three segments, two control points and the end. The index jumps to
      // the third, which also carries the mark for closing.
      const bool kurve = typ == FPDF_SEGMENT_BEZIERTO && j + 2 < n;
      if (kurve) j += 2;
      const FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(objekt, j);
      float x = 0, y = 0;
      FPDFPathSegment_GetPoint(segment, &x, &y);
      const PdfPunkt punkt = matrix.punkt(x, y) - _ursprung;
      if (typ == FPDF_SEGMENT_MOVETO || !offen) {
        anfang = punkt;
      } else if (kurve) {
        linie(davor, davor, sicht);
        linie(punkt, punkt, sicht);
      } else if (typ != FPDF_SEGMENT_BEZIERTO) {
        linie(davor, punkt, sicht);
      }
      // A straight side that already ends at the start needs no closing line. After a curve it is
      // added even then, without a length.
      if (offen && FPDFPathSegment_GetClose(segment) && (kurve || punkt != anfang)) linie(punkt, anfang, sicht);
      davor = punkt;
      offen = true;
    }
  }

  const PdfPunkt _ursprung;
  const std::vector<std::string> _versteckt;
};

}  // namespace

Aufgabe<std::vector<SeitenObjekt>> seitenObjekteLesen(PdfPagePtr seite) {
  co_return co_await aufSeiteMitDokument(std::move(seite), objekte);
}

Aufgabe<Linien> seitenLinienLesen(PdfPagePtr seite, std::vector<std::string> versteckteEbenen) {
  co_return co_await aufSeite(std::move(seite), [ebenen = std::move(versteckteEbenen)](FPDF_PAGE s) {
    Liniensammler sammler(seitenUrsprung(s), ebenen);
    for (int i = 0, n = FPDFPage_CountObjects(s); i < n && !sammler.voll(); ++i)
      sammler.sammeln(FPDFPage_GetObject(s, i), {});
    return std::move(sammler.linien);
  });
}

}  // namespace ostrel
