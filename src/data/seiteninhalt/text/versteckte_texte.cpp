/*
 * Finds page objects that nobody can see, and answers them as a set or takes them off the loaded
 * page. Layers are judged on the parsed file, whose objects are paired with PDFium's by their
 * position in the page or form. Place is judged on PDFium's bounds, carried through the matrices
 * of nested forms. `verstecktes` always does the layers first; `daneben` then adds to the same
 * `Versteck` and passes over what is already in it. `abgeschnitten` stands apart and only asks
 * whether something reaches over the visible edge.
 */
#include "data/seiteninhalt/text/versteckte_texte.h"

#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/ebenenmarken.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

struct Ebenendatei {
  std::shared_ptr<const PdfDatei> datei;
  // `sicht` and `seiten` are made from `datei`, so it has to stay declared before them and must
  // not be null.
  Ebenensicht sicht{*datei};
  std::vector<PdfSeite> seiten = datei->seiten();
};

// The document's own file when it hides layers. For the worker, which asks for many pages of one document.
std::shared_ptr<const Ebenendatei> dateiMitVerstecktem(const PdfDocumentUse& nutzung) {
  // Held weakly, so that remembering the last document does not keep it alive. A null `aus` is
  // remembered as an answer, too: a document that hides nothing is not looked through again for
  // each page.
  static std::weak_ptr<NativeDocument> zuletzt;
  static std::shared_ptr<const Ebenendatei> aus;
  if (zuletzt.lock() == nutzung.native) return aus;
  zuletzt = nutzung.native;
  aus = nullptr;
  const auto datei = nutzung.native->umgebaut ? nullptr : dateiVon(nutzung, nullptr);
  if (datei && !Ebenensicht(*datei).alles()) aus = std::make_shared<const Ebenendatei>(Ebenendatei{datei});
  return aus;
}

// Collects the objects that nobody sees, also those inside forms.
struct Versteck {
  // Holds everything inside a hidden form as well, while `oberste` names the form alone: its
  // contents leave the page together with it.
  std::unordered_set<FPDF_PAGEOBJECT> objekte{};
  std::vector<std::pair<FPDF_PAGEOBJECT, FPDF_PAGEOBJECT>> oberste{};  // with the forms that they are in

  void aufEbenen(FPDF_PAGE seite, const Inhaltsstrom& strom, Ebenenmarken marken) {
    const int anzahl = FPDFPage_CountObjects(seite);
    // With different counts the positions would pair the wrong objects, so nothing is marked at
    // all.
    if (int(strom.objekte.size()) != anzahl) return;
    for (int i = 0; i < anzahl; ++i)
      suchen(nullptr, FPDFPage_GetObject(seite, i), strom, strom.objekte[size_t(i)], marken);
  }

  // What lies wholly beside the visible page, as after cropping.
  void daneben(FPDF_PAGE seite) {
    FS_RECTF r;
    if (!FPDF_GetPageBoundingBox(seite, &r)) return;
    for (int i = 0, anzahl = FPDFPage_CountObjects(seite); i < anzahl; ++i)
      danebenSuchen(nullptr, FPDFPage_GetObject(seite, i), {}, pdfRechteck(r), 0);
  }

 private:
  void suchen(FPDF_PAGEOBJECT form, FPDF_PAGEOBJECT objekt, const Inhaltsstrom& strom, const Malobjekt& o,
              Ebenenmarken& marken) {
    if (marken.versteckt(strom, o)) {
      oberste.emplace_back(form, objekt);
      return dazu(objekt);
    }
    if (!o.kinder || FPDFPageObj_GetType(objekt) != FPDF_PAGEOBJ_FORM) return;
    const int anzahl = FPDFFormObj_CountObjects(objekt);
    // The same check for a single form: when it fails, only the contents of this form are passed
    // over.
    if (int(o.kinder->objekte.size()) != anzahl) return;
    for (int i = 0; i < anzahl; ++i)
      suchen(objekt, FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), *o.kinder,
             o.kinder->objekte[size_t(i)], marken);
  }

  void danebenSuchen(FPDF_PAGEOBJECT form, FPDF_PAGEOBJECT o, const PdfMatrix& zurSeite, const PdfRechteck& sichtbar,
                     int tiefe) {
    constexpr int tiefste = 30;
    FS_RECTF r;
    // What its layer already hides must not enter `oberste` a second time, or it would be removed
    // twice.
    if (tiefe > tiefste || objekte.contains(o) || !FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top))
      return;
    const PdfRechteck hier = zurSeite.rahmen(pdfRechteck(r));
    // Touching the edge still counts as visible: with the right edge at 600, an object that begins
    // at 600 stays and one that begins at 600.5 is hidden.
    if (hier.rechts < sichtbar.links || hier.links > sichtbar.rechts || hier.oben < sichtbar.unten ||
        hier.unten > sichtbar.oben) {
      oberste.emplace_back(form, o);
      return dazu(o);
    }
    if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_FORM) return;
    // The form's own matrix comes first, then those of the forms around it; the other way round,
    // nested contents would be judged in the wrong place.
    const PdfMatrix innen = matrixVon(o).dann(zurSeite);
    for (int i = 0, anzahl = FPDFFormObj_CountObjects(o); i < anzahl; ++i)
      danebenSuchen(o, FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), innen, sichtbar, tiefe + 1);
  }

  void dazu(FPDF_PAGEOBJECT objekt) {
    objekte.insert(objekt);
    if (FPDFPageObj_GetType(objekt) != FPDF_PAGEOBJ_FORM) return;
    for (int i = 0, anzahl = FPDFFormObj_CountObjects(objekt); i < anzahl; ++i)
      dazu(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)));
  }
};

bool ragtHinaus(FPDF_PAGEOBJECT o, const PdfMatrix& zurSeite, const PdfRechteck& sichtbar, const PdfRechteck& blatt,
                int tiefe) {
  constexpr int tiefste = 30;
  constexpr double knapp = 2;  // points
  const int art = FPDFPageObj_GetType(o);
  if (art == FPDF_PAGEOBJ_TEXT || art == FPDF_PAGEOBJ_IMAGE) {
    FS_RECTF r;
    if (!FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top)) return false;
    // What lies beyond the sheet itself cannot be shown again, so only the part on it counts.
    const PdfRechteck hier = gemeinsam(zurSeite.rahmen(pdfRechteck(r)), blatt);
    if (hier.leer()) return false;
    // The letter through which the edge goes tells no more beyond it; a line cut lengthwise does.
    const bool angeschnitten = art == FPDF_PAGEOBJ_TEXT && hier.schneidet(sichtbar),
               liegt = hier.breite() >= hier.hoehe();
    const double quer = angeschnitten && liegt ? std::max(knapp, hier.hoehe()) : knapp,
                 hoch = angeschnitten && !liegt ? std::max(knapp, hier.breite()) : knapp;
    return hier.links < sichtbar.links - quer || hier.rechts > sichtbar.rechts + quer ||
           hier.unten < sichtbar.unten - hoch || hier.oben > sichtbar.oben + hoch;
  }
  // Paths and other drawings answer false, even when they reach over the edge.
  if (art != FPDF_PAGEOBJ_FORM || tiefe > tiefste) return false;
  const PdfMatrix innen = matrixVon(o).dann(zurSeite);
  for (int i = 0, anzahl = FPDFFormObj_CountObjects(o); i < anzahl; ++i)
    if (ragtHinaus(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), innen, sichtbar, blatt, tiefe + 1))
      return true;
  return false;
}

Versteck verstecktes(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  Versteck aus;
  if (const auto ebenen = dateiMitVerstecktem(nutzung); ebenen && size_t(index) < ebenen->seiten.size()) {
    InhaltSchriften schriften(standardbreiten);
    const auto strom = seiteninhaltLesen(*ebenen->datei, ebenen->seiten[size_t(index)].dict, schriften);
    aus.aufEbenen(seite, *strom, {*ebenen->datei, ebenen->sicht});
  }
  return aus;
}

}  // namespace

std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfObjekte& roh, const Ebenensicht& sicht,
                                                      const Inhaltsstrom& strom) {
  Versteck versteck;
  if (!sicht.alles()) versteck.aufEbenen(seite, strom, {roh, sicht});
  // A member of a local is copied by a plain return, hence the move.
  return std::move(versteck.objekte);
}

std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  return verstecktes(seite, nutzung, index).objekte;
}

std::unordered_set<FPDF_PAGEOBJECT> ungesehene(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  Versteck aus = verstecktes(seite, nutzung, index);
  aus.daneben(seite);
  return std::move(aus.objekte);
}

bool abgeschnitten(FPDF_PAGE seite, const PdfRechteck& blatt) {
  FS_RECTF r;
  if (!FPDF_GetPageBoundingBox(seite, &r)) return false;
  for (int i = 0, anzahl = FPDFPage_CountObjects(seite); i < anzahl; ++i)
    if (ragtHinaus(FPDFPage_GetObject(seite, i), {}, pdfRechteck(r), blatt, 0)) return true;
  return false;
}

void ungeseheneEntfernen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  Versteck weg = verstecktes(seite, nutzung, index);
  weg.daneben(seite);
  // PDFium gives a removed object to the caller, so `ObjektGriff` takes it over, and only after
  // the removal succeeded; otherwise the page or form still owns it.
  for (const auto& [form, objekt] : weg.oberste)
    if (form ? FPDFFormObj_RemoveObject(form, objekt) : FPDFPage_RemoveObject(seite, objekt)) ObjektGriff weg(objekt);
}

}  // namespace ostrel
