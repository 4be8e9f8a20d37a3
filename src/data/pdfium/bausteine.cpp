// Paths and appearances that several writers use.
#include <algorithm>

#include "data/pdfium/erscheinungsbild.h"
#include "data/pdfium/schreiber.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Four thirds of (√2 − 1), the usual value for one Bézier curve per quarter.
constexpr double KREIS = 0.5523;  // a quarter circle's control points, as a part of the radius

FS_POINTF kurz(PdfPunkt p) { return {float(p.x), float(p.y)}; }

ObjektGriff anfang(PdfPunkt punkt) {
  const FS_POINTF p = kurz(punkt);
  return ObjektGriff(FPDFPageObj_CreateNewPath(p.x, p.y));
}

// The curve starts at the path's current point, so only two control points and the end are given.
void bogen(FPDF_PAGEOBJECT pfad, PdfPunkt a, PdfPunkt b, PdfPunkt ende) {
  const FS_POINTF p = kurz(a), q = kurz(b), r = kurz(ende);
  FPDFPath_BezierTo(pfad, p.x, p.y, q.x, q.y, r.x, r.y);
}

// Many objects as one group, by way of a page that exists only meanwhile: PDFium writes the whole appearance anew for
// each object that is added to it.
Objekte gebuendelt(FPDF_DOCUMENT dokument, Objekte objekte, const PdfRechteck& r) {
  const auto x = float(r.links), y = float(r.unten);
  // The temporary page begins at (0, 0) and is as large as the frame; the objects move there, and
  // the finished group moves back by the same distance.
  transformieren(objekte, {1, 0, 0, 1, -x, -y});
  // At the very end, so that no other page changes its index.
  const int index = FPDF_GetPageCount(dokument);
  {
    const SeitenGriff blatt(FPDFPage_New(dokument, index, r.breite(), r.hoehe()));
    for (ObjektGriff& o : objekte) FPDFPage_InsertObject(blatt.get(), o.release());
    // The objects have to be in the page's content stream before the page can be taken over as a
    // form. The block then closes the page first.
    FPDFPage_GenerateContent(blatt.get());
  }
  const XObjektGriff inhalt(FPDF_NewXObjectFromPage(dokument, dokument, index));
  // Deleted before the result is checked, so the extra page is gone even when this throws.
  FPDFPage_Delete(dokument, index);
  Objekte aus;
  aus.emplace_back(FPDF_NewFormObjectFromXObject(inhalt.get()));
  if (!aus[0]) throw ZustandFehler(tr("Anmerkung ließ sich nicht ins PDF übernehmen"));
  transformieren(aus, {1, 0, 0, 1, x, y});
  return aus;
}

}  // namespace

void farbeSetzen(FPDF_ANNOTATION annotation, Farbe farbe, int typ) {
  const Kanaele k = kanaele(farbe);
  FPDFAnnot_SetColor(annotation, typ, k.rot, k.gruen, k.blau, k.alpha);
}

void erscheinungsbildSetzen(FPDF_ANNOTATION annotation, const Anmerkung& a) {
  FPDFAnnot_SetAP(annotation, FPDF_ANNOT_APPEARANCEMODE_NORMAL, zuUtf16(erscheinungsbild(a)).c_str());
}

void objekteAnhaengen(FPDF_DOCUMENT dokument, FPDF_ANNOTATION annotation, Objekte objekte,
                      const std::optional<PdfRechteck>& rahmen) {
  // A given frame is used as it is; otherwise the frame grows around the bounds of the objects.
  PdfRechteck r = rahmen.value_or(PdfRechteck::ausPunkten({}));
  for (const ObjektGriff& o : objekte) {
    float links = 0, unten = 0, rechts = 0, oben = 0;
    if (!rahmen && FPDFPageObj_GetBounds(o.get(), &links, &unten, &rechts, &oben))
      r = r.vereint({links, unten, rechts, oben});
  }
  // Written as a negation so that NaN is caught too. Without usable bounds a unit square stands
  // in.
  if (!(r.links <= r.rechts)) r = {0, 0, 1, 1};
  r = r.erweitert(1);
  rechteckSetzen(annotation, r);
  // 51 objects go in as one group, 50 are still added one by one.
  if (objekte.size() > 50) objekte = gebuendelt(dokument, std::move(objekte), r);
  // Ownership passes to the annotation only on success; a refused object is freed by its handle.
  for (ObjektGriff& o : objekte)
    if (FPDFAnnot_AppendObject(annotation, o.get())) (void)o.release();
}

void anfuegen(Objekte& ziel, Objekte dazu) {
  for (ObjektGriff& o : dazu) ziel.push_back(std::move(o));
}

ObjektGriff bemalt(ObjektGriff pfad, const Malweise& m) {
  if (m.flaeche) {
    const Kanaele k = kanaele(*m.flaeche);
    FPDFPageObj_SetFillColor(pfad.get(), k.rot, k.gruen, k.blau, k.alpha);
  }
  if (m.linie) {
    const Kanaele k = kanaele(*m.linie);
    FPDFPageObj_SetStrokeColor(pfad.get(), k.rot, k.gruen, k.blau, k.alpha);
    FPDFPageObj_SetStrokeWidth(pfad.get(), float(m.breite));
    FPDFPageObj_SetLineJoin(pfad.get(), m.ecke);
  }
  // This decides what is painted: a colour that is missing in the Malweise switches its part off.
  FPDFPath_SetDrawMode(pfad.get(), m.flaeche ? FPDF_FILLMODE_WINDING : FPDF_FILLMODE_NONE, m.linie.has_value());
  return pfad;
}

ObjektGriff pfad(const std::vector<Linienzug>& linien, bool geschlossen) {
  ObjektGriff aus;
  for (const Linienzug& linie : linien) {
    // Empty lines are skipped; the others become separate subpaths of a single object, so they
    // share one colour and width.
    if (linie.empty()) continue;
    const FS_POINTF start = kurz(linie[0]);
    if (aus) {
      FPDFPath_MoveTo(aus.get(), start.x, start.y);
    } else {
      aus = anfang(linie[0]);
    }
    for (size_t i = 1; i < linie.size(); ++i) {
      const FS_POINTF p = kurz(linie[i]);
      FPDFPath_LineTo(aus.get(), p.x, p.y);
    }
    if (geschlossen) FPDFPath_Close(aus.get());
  }
  // With nothing to draw the result is a bare path at the origin, so callers need not test for
  // null.
  return aus ? std::move(aus) : anfang({});
}

ObjektGriff kurvenPfad(const std::vector<Bogen>& boegen) {
  // There must be at least one curve. The start points of later ones are ignored, as each
  // continues where the last ended.
  ObjektGriff aus = anfang(boegen.front()[0]);
  for (const Bogen& b : boegen) bogen(aus.get(), b[1], b[2], b[3]);
  FPDFPath_Close(aus.get());
  return aus;
}

ObjektGriff rahmenPfad(const PdfRechteck& f, double radius) {
  // The radius is cut to half the shorter side: a frame of 10 by 4 with radius 3 gets r = 2. k is
  // the distance of the control points from the corner, here about 0.9.
  const double r = std::max(0.0, std::min({radius, f.breite() / 2, f.hoehe() / 2})), k = (1 - KREIS) * r;
  ObjektGriff aus = anfang({f.links + r, f.unten});
  const auto ecke = [&](PdfPunkt von, PdfPunkt a, PdfPunkt b, PdfPunkt bis) {
    const FS_POINTF p = kurz(von);
    FPDFPath_LineTo(aus.get(), p.x, p.y);
    // At radius 0 the lines alone already meet in the corners.
    if (r > 0) bogen(aus.get(), a, b, bis);
  };
  ecke({f.rechts - r, f.unten}, {f.rechts - k, f.unten}, {f.rechts, f.unten + k}, {f.rechts, f.unten + r});
  ecke({f.rechts, f.oben - r}, {f.rechts, f.oben - k}, {f.rechts - k, f.oben}, {f.rechts - r, f.oben});
  ecke({f.links + r, f.oben}, {f.links + k, f.oben}, {f.links, f.oben - k}, {f.links, f.oben - r});
  ecke({f.links, f.unten + r}, {f.links, f.unten + k}, {f.links + k, f.unten}, {f.links + r, f.unten});
  FPDFPath_Close(aus.get());
  return aus;
}

ObjektGriff kreisPfad(PdfPunkt m, double r) {
  // Measured from the axis, not from the corner as in rahmenPfad: radius 10 gives the first
  // quarter the control points (10, 5.523) and (5.523, 10).
  const double k = KREIS * r;
  const auto bei = [&](double x, double y) { return m + PdfPunkt{x, y}; };
  ObjektGriff aus = anfang(bei(r, 0));
  bogen(aus.get(), bei(r, k), bei(k, r), bei(0, r));
  bogen(aus.get(), bei(-k, r), bei(-r, k), bei(-r, 0));
  bogen(aus.get(), bei(-r, -k), bei(-k, -r), bei(0, -r));
  bogen(aus.get(), bei(k, -r), bei(r, -k), bei(r, 0));
  FPDFPath_Close(aus.get());
  return aus;
}

}  // namespace ostrel
