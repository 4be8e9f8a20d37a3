// Places pages of another PDF on pages, in front of their content or behind it.
#include <algorithm>
#include <map>

#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

PdfRechteck seitenbox(FPDF_PAGE seite) {
  FS_RECTF r;
  return FPDF_GetPageBoundingBox(seite, &r) ? pdfRechteck(r)
                                            : PdfRechteck{0, 0, FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite)};
}

// In the middle of the page, and upright as one sees it, however it is turned in the file.
FS_MATRIX lage(FPDF_PAGE unten, FPDF_PAGE oben, const Ueberlagerung& u) {
  const PdfRechteck box = seitenbox(unten);
  const double breite = FPDF_GetPageWidthF(oben), hoehe = FPDF_GetPageHeightF(oben);
  // Quarter turns from 0 to 3, which also serve as the index into the tables below. Without
  // `aufrecht` the rotation of the page is ignored.
  const int viertel = u.aufrecht ? FPDFPage_GetRotation(unten) & 3 : 0;
  const double quer = viertel % 2 ? box.hoehe() : box.breite(), hoch = viertel % 2 ? box.breite() : box.hoehe();
  // The tighter side decides: 300 x 400 on 600 x 600 gives min(2, 1.5) = 1.5. Smaller pages are
  // thus enlarged as well.
  const double s = u.einpassen ? std::min(quer / std::max(breite, 1.0), hoch / std::max(hoehe, 1.0)) : 1;
  constexpr int cosinus[] = {1, 0, -1, 0}, sinus[] = {0, 1, 0, -1};
  const double c = s * cosinus[viertel], d = s * sinus[viertel];
  const PdfPunkt mitte = box.mitte();
  // The last two numbers bring the middle of the upper page onto the middle of the box. With one
  // quarter turn and s = 1, c is 0 and d is 1, so x becomes mitte.x + hoehe / 2 - y, which is
  // mitte.x at half the height.
  return {float(c),
          float(d),
          float(-d),
          float(c),
          float(mitte.x - (c * breite - d * hoehe) / 2),
          float(mitte.y - (d * breite + c * hoehe) / 2)};
}

}  // namespace

void ueberlagern(InhaltLauf& lauf, const Ueberlagerung& u) {
  // Declared before `vorlagen`, so it is closed after the templates made from it are released.
  DokumentGriff quelle;
  try {
    quelle = dokumentOeffnen(u.pdf);
  } catch (const PdfException&) {
    throw ZustandFehler(tr("Überlagerungs-PDF ungültig"));
  }
  std::map<int, XObjektGriff> vorlagen;  // the file needs each only once, however many pages it lies on
  for (const auto& [ziel, woher] : u.seiten) {
    // Pairs that name a page outside either document are passed over without an error.
    if (woher < 0 || woher >= FPDF_GetPageCount(quelle.get()) || ziel < 0 || ziel >= lauf.seitenzahl()) continue;
    const SeitenGriff unten(FPDF_LoadPage(lauf.dokument(), ziel)), oben(FPDF_LoadPage(quelle.get(), woher));
    if (!unten || !oben) continue;
    const FS_MATRIX m = lage(unten.get(), oben.get(), u);
    lauf.auflegen(ziel, u.vorne ? InhaltLauf::ZUOBERST : InhaltLauf::ZUUNTERST, [&](FPDF_PAGE blatt) {
      XObjektGriff& vorlage = vorlagen[woher];
      if (!vorlage) vorlage.reset(FPDF_NewXObjectFromPage(lauf.blaetter(), quelle.get(), woher));
      ObjektGriff objekt(vorlage ? FPDF_NewFormObjectFromXObject(vorlage.get()) : nullptr);
      if (!objekt) throw ZustandFehler(tr("Überlagerungs-PDF ungültig"));
      FPDFPageObj_Transform(objekt.get(), m.a, m.b, m.c, m.d, m.e, m.f);
      // From here on the sheet owns the object. Until then the handle frees it if something
      // throws.
      FPDFPage_InsertObject(blatt, objekt.release());
    });
  }
}

}  // namespace ostrel
