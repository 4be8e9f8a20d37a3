// Places pages of another PDF on pages, in front of their content or behind it.
#include <algorithm>
#include <map>

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

struct Box {
  PdfPunkt ecke{};
  double breite = 0, hoehe = 0;
};

Box seitenbox(FPDF_PAGE seite) {
  FS_RECTF r;
  if (!FPDF_GetPageBoundingBox(seite, &r)) return {{}, FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite)};
  return {{std::min(r.left, r.right), std::min(r.bottom, r.top)},
          std::fabs(double(r.right) - r.left),
          std::fabs(double(r.top) - r.bottom)};
}

}  // namespace

void ueberlagern(InhaltLauf& lauf, const Ueberlagerung& u) {
  DokumentGriff quelle;
  try {
    quelle = dokumentOeffnen(u.pdf);
  } catch (const PdfException&) {
    throw ZustandFehler(tr("Überlagerungs-PDF ungültig"));
  }
  std::map<int, XObjektGriff> vorlagen;  // the file needs each only once, however many pages it lies on
  for (const auto& [ziel, woher] : u.seiten) {
    if (woher < 0 || woher >= FPDF_GetPageCount(quelle.get()) || ziel < 0 || ziel >= lauf.seitenzahl()) continue;
    const SeitenGriff unten(FPDF_LoadPage(lauf.dokument(), ziel)), oben(FPDF_LoadPage(quelle.get(), woher));
    if (!unten || !oben) continue;
    const Box box = seitenbox(unten.get());
    const double breite = FPDF_GetPageWidthF(oben.get()), hoehe = FPDF_GetPageHeightF(oben.get());
    const double s = u.einpassen ? std::min(box.breite / std::max(breite, 1.0), box.hoehe / std::max(hoehe, 1.0)) : 1;
    lauf.auflegen(ziel, u.vorne ? InhaltLauf::ZUOBERST : InhaltLauf::ZUUNTERST, [&](FPDF_PAGE blatt) {
      XObjektGriff& vorlage = vorlagen[woher];
      if (!vorlage) vorlage.reset(FPDF_NewXObjectFromPage(lauf.blaetter(), quelle.get(), woher));
      ObjektGriff objekt(vorlage ? FPDF_NewFormObjectFromXObject(vorlage.get()) : nullptr);
      if (!objekt) throw ZustandFehler(tr("Überlagerungs-PDF ungültig"));
      FPDFPageObj_Transform(objekt.get(), s, 0, 0, s, box.ecke.x + (box.breite - breite * s) / 2,
                            box.ecke.y + (box.hoehe - hoehe * s) / 2);
      FPDFPage_InsertObject(blatt, objekt.release());
    });
  }
}

}  // namespace ostrel
