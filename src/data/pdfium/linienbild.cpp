/*
 * Reads a line, polyline or polygon annotation into the program's own annotation model, lets that
 * draw itself, and stores the drawing as a form XObject. linieAus() does the reading and gives
 * null for whatever cannot be drawn, in which case the document stays untouched. Otherwise the
 * form is added first, since the annotation's /AP needs its number, and the changed annotation is
 * written back at the end.
 */
#include "data/pdfium/linienbild.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdfium/erscheinungsbild.h"

namespace ostrel {

namespace {

// Takes the numbers in pairs and drops a last one without partner: 1 2 3 4 5 gives (1, 2) and (3,
// 4).
std::vector<PdfPunkt> punkte(const std::vector<double>& zahlen) {
  std::vector<PdfPunkt> aus;
  for (size_t i = 0; i + 1 < zahlen.size(); i += 2) aus.push_back({zahlen[i], zahlen[i + 1]});
  return aus;
}

// Null when it is none that can be drawn.
AnmerkungPtr linieAus(const PdfObjekte& roh, const PdfWert& a) {
  const PdfWert art = roh.wert(a, "/Subtype"), stil = roh.dict(a["/BS"]);
  const bool linie = art.istName("/Line"), zug = art.istName("/PolyLine");
  if (!linie && !zug && !art.istName("/Polygon")) return nullptr;
  AnmerkungsDaten d{.art = linie ? AnmerkungsArt::linie : zug ? AnmerkungsArt::streckenzug : AnmerkungsArt::vieleck};
  d.punkte = punkte(zahlenAus(roh, a[linie ? "/L" : "/Vertices"]));
  if (d.punkte.size() < 2) return nullptr;
  const std::vector<double> rahmen = zahlenAus(roh, a["/Border"]);
  // /W of the border style goes before the third number of /Border, and without both the width is
  // 1. So [0 0 2] alone gives 2, and a negative width becomes 0.
  d.breite = std::max(0.0, roh.zahl(stil["/W"]).value_or(rahmen.size() > 2 ? rahmen[2] : 1));
  d.farbe = farbeLesen(roh, roh.array(a["/C"]).liste()).value_or(0xFF000000);
  d.fuellfarbe = farbeLesen(roh, roh.array(a["/IC"]).liste());
  d.gefuellt = d.fuellfarbe.has_value();
  d.deckkraft = std::clamp(roh.zahl(a["/CA"]).value_or(1), 0.0, 1.0);
  if (roh.wert(stil, "/S").istName("/D")) {
    d.strichmuster = zahlenAus(roh, stil["/D"]);
    // A dashed style without a pattern gets dashes of 3. A single number counts for dash and gap
    // alike, so 3 becomes 3 3.
    if (d.strichmuster.empty()) d.strichmuster = {3};
    if (d.strichmuster.size() == 1) d.strichmuster.push_back(d.strichmuster[0]);
  }
  const PdfWert enden = roh.array(a["/LE"]);
  const auto ende = [&](int i) {
    // The name comes with its slash, which is cut off. An empty one is passed on as it is, because
    // substr(1) would throw on it.
    const std::string& name = roh.aufloesen(enden[i]).name();
    return linienendeAusPdf(name.empty() ? name : name.substr(1));
  };
  d.anfang = ende(0);
  d.ende = ende(1);
  return neueAnmerkung(std::move(d));
}

}  // namespace

void linienbildSchreiben(PdfRoh& roh, int annotation) {
  PdfWert a = roh.objekt(annotation);
  const AnmerkungPtr linie = a.hat("/AP") ? nullptr : linieAus(roh, a);
  if (!linie) return;
  const PdfRechteck r = linie->umriss();
  // The same rectangle serves as /BBox and /Rect, so the drawing lands on the page unscaled and in
  // page coordinates.
  const PdfWert rechteck = PdfWert::liste({r.links, r.unten, r.rechts, r.oben});
  PdfWert bild = PdfWert::aus("<< /Type /XObject /Subtype /Form >>");
  bild.setzen("/BBox", rechteck);
  bild.setzen("/Resources",
              PdfWert::dict(
                  {{"/ExtGState",
                    PdfWert::dict({{"/GS", PdfWert::dict({{"/CA", linie->deckkraft}, {"/ca", linie->deckkraft}})}})}}));
  const int nummer = roh.neu(PdfWert::strom(std::move(bild), Bytes(erscheinungsbild(*linie))));
  a.setzen("/Rect", rechteck);
  a.setzen("/AP", PdfWert::dict({{"/N", PdfWert::verweis(nummer)}}));
  roh.setzen(annotation, std::move(a));
}

}  // namespace ostrel
