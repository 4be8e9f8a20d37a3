#include "data/seiteninhalt/text/versteckte_texte.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

struct Ebenendatei {
  std::shared_ptr<const PdfDatei> datei;
  Ebenensicht sicht{*datei};
  std::vector<PdfSeite> seiten = datei->seiten();
};

// The document's own file when it hides layers. For the worker, which asks for many pages of one document.
std::shared_ptr<const Ebenendatei> dateiMitVerstecktem(const PdfDocumentUse& nutzung) {
  static std::weak_ptr<NativeDocument> zuletzt;
  static std::shared_ptr<const Ebenendatei> aus;
  if (zuletzt.lock() == nutzung.native) return aus;
  zuletzt = nutzung.native;
  aus = nullptr;
  const auto datei = nutzung.native->umgebaut ? nullptr : dateiVon(nutzung, nullptr);
  if (datei && !Ebenensicht(*datei).alles()) aus = std::make_shared<const Ebenendatei>(Ebenendatei{datei});
  return aus;
}

// Collects the objects in hidden layers, also those inside forms.
struct Versteck {
  const PdfObjekte& roh;
  const Ebenensicht& sicht;
  std::unordered_set<FPDF_PAGEOBJECT> objekte{};
  std::vector<std::pair<FPDF_PAGEOBJECT, FPDF_PAGEOBJECT>> oberste{};                 // with the forms that they are in
  std::map<const Inhaltsstrom*, std::map<std::string, bool, std::less<>>> bekannt{};  // by operator

  void suchen(FPDF_PAGE seite, const Inhaltsstrom& strom) {
    const int anzahl = FPDFPage_CountObjects(seite);
    if (int(strom.objekte.size()) != anzahl) return;
    for (int i = 0; i < anzahl; ++i) suchen(nullptr, FPDFPage_GetObject(seite, i), strom, strom.objekte[size_t(i)]);
  }

 private:
  void suchen(FPDF_PAGEOBJECT form, FPDF_PAGEOBJECT objekt, const Inhaltsstrom& strom, const Malobjekt& o) {
    if (versteckt(strom, o)) {
      oberste.emplace_back(form, objekt);
      return dazu(objekt);
    }
    if (!o.kinder || FPDFPageObj_GetType(objekt) != FPDF_PAGEOBJ_FORM) return;
    const int anzahl = FPDFFormObj_CountObjects(objekt);
    if (int(o.kinder->objekte.size()) != anzahl) return;
    for (int i = 0; i < anzahl; ++i)
      suchen(objekt, FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), *o.kinder,
             o.kinder->objekte[size_t(i)]);
  }

  void dazu(FPDF_PAGEOBJECT objekt) {
    objekte.insert(objekt);
    if (FPDFPageObj_GetType(objekt) != FPDF_PAGEOBJ_FORM) return;
    for (int i = 0, anzahl = FPDFFormObj_CountObjects(objekt); i < anzahl; ++i)
      dazu(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)));
  }

  bool versteckt(const Inhaltsstrom& strom, const Malobjekt& o) {
    if (std::ranges::any_of(o.offen, [&](const Malobjekt::Marke& m) { return m.ebene && versteckt(strom, m); }))
      return true;
    return o.art == Malart::formular && !sicht.sichtbar(roh.dict(o.objekt)["/OC"]);
  }

  bool versteckt(const Inhaltsstrom& strom, const Malobjekt::Marke& m) {
    auto& hier = bekannt[&strom];
    const std::string_view befehl = strom.text(m.ort);
    if (const auto ort = hier.find(befehl); ort != hier.end()) return ort->second;
    PdfBefehl b;
    const bool gelesen = PdfParser(befehl).befehl(b) && !b.werte.empty() && b.werte.back().istName();
    return hier[std::string(befehl)] =
               gelesen && !sicht.sichtbar(ressource(roh, strom, "/Properties", b.werte.back().name()));
  }
};

// Hands f the objects that the document hides on this page, when there are any.
template <class F>
void mitVersteck(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index, F f) {
  const auto ebenen = dateiMitVerstecktem(nutzung);
  if (!ebenen || size_t(index) >= ebenen->seiten.size()) return;
  InhaltSchriften schriften(standardbreiten);
  const auto strom = seiteninhaltLesen(*ebenen->datei, ebenen->seiten[size_t(index)].dict, schriften);
  Versteck versteck{*ebenen->datei, ebenen->sicht};
  versteck.suchen(seite, *strom);
  f(std::move(versteck));
}

}  // namespace

std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfObjekte& roh, const Ebenensicht& sicht,
                                                      const Inhaltsstrom& strom) {
  Versteck versteck{roh, sicht};
  if (!sicht.alles()) versteck.suchen(seite, strom);
  return std::move(versteck.objekte);
}

std::unordered_set<FPDF_PAGEOBJECT> versteckteObjekte(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  std::unordered_set<FPDF_PAGEOBJECT> aus;
  mitVersteck(seite, nutzung, index, [&](Versteck v) { aus = std::move(v.objekte); });
  return aus;
}

void verstecktesEntfernen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  mitVersteck(seite, nutzung, index, [&](const Versteck& v) {
    for (const auto& [form, objekt] : v.oberste)
      if (form ? FPDFFormObj_RemoveObject(form, objekt) : FPDFPage_RemoveObject(seite, objekt)) ObjektGriff weg(objekt);
  });
}

}  // namespace ostrel
