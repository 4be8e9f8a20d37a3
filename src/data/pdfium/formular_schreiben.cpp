#include "data/pdfium/formular_schreiben.h"

#include <set>

#include "data/pdfium/arbeit.h"
#include "engine/dokument.h"

namespace ostrel {
namespace {

using NeueFelder = std::vector<std::pair<std::string, FormFeldPtr>>;

struct Vorhandenes {
  int stelle = 0;
  std::string name;  // its own part of the full name; empty for the buttons of a group
  PdfRechteck rechteck;
  bool vergeben = false;
};

std::vector<Vorhandenes> widgetsLesen(FPDF_PAGE seite, PdfPunkt ursprung) {
  std::vector<Vorhandenes> aus;
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (a && FPDFAnnot_GetSubtype(a.get()) == FPDF_ANNOT_WIDGET)
      aus.push_back({i, textLesen(a.get(), "T"), rechteckLesen(a.get(), ursprung)});
  }
  return aus;
}

// The field's widget, by the place and name that it had in its file. Pages come here without the fields above their
// widgets, so only the last part of the name can be compared.
Vorhandenes* finden(std::vector<Vorhandenes>& widgets, const FormFeld& feld) {
  const std::string& name = feld.quellName.empty() ? feld.name : feld.quellName;
  const PdfRechteck ort = feld.quellRechteck.value_or(feld.rechteck);
  Vorhandenes* namenlos = nullptr;
  for (Vorhandenes& w : widgets) {
    if (w.vergeben || !w.rechteck.ungefaehr(ort, 0.5)) continue;
    if (w.name == name || (!w.name.empty() && name.ends_with('.' + w.name))) return &w;
    if (w.name.empty() && !namenlos) namenlos = &w;
  }
  return namenlos;
}

void seiteVorbereiten(FPDF_PAGE seite, const NeueFelder& neue, const std::vector<FormFeldPtr>& entfernt,
                      const std::vector<FormFeldPtr>& verschoben) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const auto hier = [&](const PdfRechteck& r) { return r.verschoben(ursprung.x, ursprung.y); };
  std::vector<Vorhandenes> widgets = widgetsLesen(seite, ursprung);
  std::set<int, std::greater<>> weg;
  for (const FormFeldPtr& feld : entfernt) {
    if (Vorhandenes* w = finden(widgets, *feld)) {
      w->vergeben = true;
      weg.insert(w->stelle);
    }
  }
  for (const FormFeldPtr& feld : verschoben) {
    if (Vorhandenes* w = finden(widgets, *feld)) {
      w->vergeben = true;
      rechteckSetzen(AnmerkungsGriff(FPDFPage_GetAnnot(seite, w->stelle)).get(), hier(feld->rechteck));
    }
  }
  for (const int stelle : weg) FPDFPage_RemoveAnnot(seite, stelle);
  for (const auto& [marke, feld] : neue) {
    const AnmerkungsGriff platzhalter = anlegen(seite, FPDF_ANNOT_SQUARE);
    rechteckSetzen(platzhalter.get(), hier(feld->rechteck));
    textSetzen(platzhalter.get(), "OstrelFeld", marke);
  }
}

}  // namespace

Aufgabe<> formularVorbereiten(std::shared_ptr<PdfDocument> dokument, std::map<int, NeueFelder> neue,
                              SeitenFelder entfernt, SeitenFelder verschoben) {
  std::set<int> seiten;
  for (const auto& [seite, felder] : neue) seiten.insert(seite);
  for (const SeitenFelder* felder : {&entfernt, &verschoben})
    for (const auto& [seite, liste] : *felder) seiten.insert(seite);
  if (seiten.empty()) co_return;
  co_await dokument->useNativeDocumentHandle([=](FPDF_DOCUMENT d) {
    const auto von = [](const auto& felder, int seite) {
      const auto da = felder.find(seite);
      return da == felder.end() ? typename std::decay_t<decltype(felder)>::mapped_type() : da->second;
    };
    for (const int index : seiten) {
      const SeitenGriff seite(FPDF_LoadPage(d, index));
      if (seite) seiteVorbereiten(seite.get(), von(neue, index), von(entfernt, index), von(verschoben, index));
    }
  });
}

}  // namespace ostrel
