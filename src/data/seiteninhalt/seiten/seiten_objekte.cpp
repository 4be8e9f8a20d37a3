#include "data/seiteninhalt/seiten/seiten_objekte.h"

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/versteckte_texte.h"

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
    aus.push_back({i, rahmen.verschoben(-ursprung.x, -ursprung.y), FPDFPageObj_GetType(o)});
  }
  return aus;
}

class Liniensammler {
 public:
  explicit Liniensammler(PdfPunkt ursprung) : _ursprung(ursprung) {}

  void sammeln(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen, int tiefe = 0) {
    constexpr int TIEFE = 40;
    const PdfMatrix matrix = matrixVon(objekt).dann(aussen);
    const int typ = FPDFPageObj_GetType(objekt);
    if (typ == FPDF_PAGEOBJ_PATH) return pfad(objekt, matrix);
    if (typ != FPDF_PAGEOBJ_FORM || tiefe > TIEFE) return;
    for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n && !voll(); ++i)
      sammeln(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), matrix, tiefe + 1);
  }
  bool voll() const { return linien.size() >= 200'000; }

  Linien linien{};

 private:
  void pfad(FPDF_PAGEOBJECT objekt, const PdfMatrix& matrix) {
    PdfPunkt davor, anfang;
    bool offen = false;  // there is a point to draw from
    for (int j = 0, n = FPDFPath_CountSegments(objekt); j < n && !voll(); ++j) {
      int typ = FPDFPathSegment_GetType(FPDFPath_GetPathSegment(objekt, j));
      const bool kurve = typ == FPDF_SEGMENT_BEZIERTO && j + 2 < n;
      if (kurve) j += 2;
      const FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(objekt, j);
      float x = 0, y = 0;
      FPDFPathSegment_GetPoint(segment, &x, &y);
      const PdfPunkt punkt = matrix.punkt(x, y) - _ursprung;
      if (typ == FPDF_SEGMENT_MOVETO || !offen)
        anfang = punkt;
      else if (typ != FPDF_SEGMENT_BEZIERTO || kurve)
        linien.emplace_back(davor, punkt);
      if (offen && FPDFPathSegment_GetClose(segment) && (kurve || punkt != anfang)) linien.emplace_back(punkt, anfang);
      davor = punkt;
      offen = true;
    }
  }

  const PdfPunkt _ursprung;
};

}  // namespace

Aufgabe<std::vector<SeitenObjekt>> seitenObjekteLesen(PdfPagePtr seite) {
  co_return co_await aufSeiteMitDokument(std::move(seite), objekte);
}

Aufgabe<Linien> seitenLinienLesen(PdfPagePtr seite) {
  co_return co_await aufSeite(std::move(seite), [](FPDF_PAGE s) {
    Liniensammler sammler(seitenUrsprung(s));
    for (int i = 0, n = FPDFPage_CountObjects(s); i < n && !sammler.voll(); ++i)
      sammler.sammeln(FPDFPage_GetObject(s, i), {});
    return std::move(sammler.linien);
  });
}

}  // namespace ostrel
