/*
 * Carries annotations along when the text under them has moved, working on the raw PDF objects of
 * one page. The frame and marked lines of an annotation are read relative to the page origin, sent
 * through the moves one after the other, and written back in the file's own coordinates when they
 * differ. Lost links are only reported, as places in /Annots; annotationenUmziehen removes them
 * and keeps the former /Rect under ALTER_ORT, which stays until alteOrteVergessen is called.
 */
#include "data/pdfium/annotationen_umziehen.h"

#include <algorithm>
#include <map>

#include "data/modell/anmerkungen/mitgehen.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/uebernahme/seiten_karte.h"
#include "data/pdfium/fremde_anmerkung.h"
#include "data/pdfium/rohe_seite.h"
#include "engine/pdfium.h"

namespace ostrel {

namespace {

// Every second number moves up; lists in the list are lines of their own.
PdfWert verschoben(const PdfRoh& roh, const PdfWert& punkte, PdfPunkt weg) {
  // With a way of (5, -3), [10 20 30 40] becomes [15 17 35 37]. An inner list starts counting at x
  // again, as the strokes in /InkList need.
  std::vector<PdfWert> aus = roh.array(punkte).liste();
  for (size_t i = 0; i < aus.size(); ++i) {
    // Resolved to look at it; a list that was a reference is replaced by a shifted copy, so other
    // users of that object keep theirs.
    const PdfWert w = roh.aufloesen(aus[i]);
    if (w.istListe())
      aus[i] = verschoben(roh, w, weg);
    else if (w.istZahl())
      aus[i] = *w.zahl() + (i % 2 ? weg.y : weg.x);
  }
  return PdfWert::liste(std::move(aus));
}

PdfWert alsListe(const PdfRechteck& r) { return PdfWert::liste({r.links, r.unten, r.rechts, r.oben}); }

// How far all of it has gone, when it kept its shape.
std::optional<PdfPunkt> gemeinsamerWeg(const Annotationslage& alt, const Annotationslage& neu) {
  // Both positions are relative to the same origin, so their difference holds in the file's
  // coordinates too.
  const PdfPunkt weg{neu.rahmen.links - alt.rahmen.links, neu.rahmen.unten - alt.rahmen.unten};
  const auto mit = [&](const PdfRechteck& a, const PdfRechteck& n) {
    return a.verschoben(weg.x, weg.y).ungefaehr(n, 0.1);
  };
  // A different number of lines also means that the shape changed, as when a marked line now
  // breaks into two.
  const bool ja = mit(alt.rahmen, neu.rahmen) && std::ranges::equal(alt.zeilen, neu.zeilen, mit);
  return ja ? std::optional(weg) : std::nullopt;
}

void schreiben(const PdfRoh& roh, PdfWert& a, const Annotationslage& alt, const Annotationslage& neu,
               PdfPunkt ursprung) {
  if (const auto weg = gemeinsamerWeg(alt, neu)) {  // its picture goes with its frame
    for (const char* k : {"/Rect", "/QuadPoints", "/L", "/Vertices", "/InkList", "/CL", "/Path"})
      if (a.hat(k)) a.setzen(k, verschoben(roh, a[k], *weg));
    return;
  }
  // From here on the shape is new, so the numbers come from the model's coordinates and need the
  // page origin added back.
  a.setzen("/Rect", alsListe(neu.rahmen.verschoben(ursprung.x, ursprung.y)));
  std::vector<PdfWert> ecken;
  for (const PdfRechteck& z : neu.zeilen) {
    const PdfRechteck r = z.verschoben(ursprung.x, ursprung.y);
    // Upper left, upper right, lower left, lower right: a line from (0, 0) to (10, 5) gives 0 5 10
    // 5 0 0 10 0.
    for (const double zahl : {r.links, r.oben, r.rechts, r.oben, r.links, r.unten, r.rechts, r.unten})
      ecken.emplace_back(zahl);
  }
  if (ecken.empty())
    a.entfernen("/QuadPoints");
  else
    a.setzen("/QuadPoints", PdfWert::liste(std::move(ecken)));
  a.entfernen("/AP");  // viewers draw it anew
}

// False: the address is gone.
bool adresseAendern(PdfRoh& roh, int nummer, PdfWert& a, const PdfRechteck& ort, const Textumzug& u) {
  PdfWert aktion = roh.dict(a["/A"]);
  const PdfWert alt = roh.aufloesen(aktion["/URI"]);
  if (!alt.istZeichenkette()) return true;
  const std::string neu = zielNach(alt.bytes(), {ort}, u);
  if (neu == alt.bytes()) return true;
  if (neu.empty()) return false;
  aktion.setzen("/URI", PdfWert::bytes(neu));
  a.setzen("/A", std::move(aktion));
  // Written at once, because the caller skips its own writing when the frame stays where it was.
  roh.setzen(nummer, a);
  return true;
}

}  // namespace

std::set<int> umgezogeneAnnotationen(PdfRoh& roh, int seite, const std::vector<Textumzug>& umzuege,
                                     const std::set<int>& ausser, bool mitFeldern) {
  std::set<int> weg;
  PdfWert dict = roh.objekt(seite);
  // Only this copy gets the inherited boxes, for finding the origin; the page object is left
  // alone.
  for (const char* k : {"/MediaBox", "/CropBox"}) dict.setzen(k, roh.geerbt(dict, k));
  const PdfPunkt ursprung = seitenUrsprung(roh, dict);
  const std::vector<PdfWert> alle = roh.array(dict["/Annots"]).liste();
  for (size_t i = 0; i < alle.size(); ++i) {
    const int nummer = alle[i].verweis();
    PdfWert a = roh.dict(alle[i]);
    const int typ = subtypVon(roh.wert(a, "/Subtype"));
    const bool bleibt = typ == FPDF_ANNOT_POPUP || (typ == FPDF_ANNOT_WIDGET && !mitFeldern);
    // Without an object number there is nothing to write the change to.
    if (nummer == 0 || ausser.contains(int(i)) || bleibt) continue;
    const Annotationslage alt{rechteckLesen(roh, a, ursprung), markierteZeilen(roh, a, ursprung)};
    std::optional<Annotationslage> neu = alt;
    // Each move starts from where the one before left the annotation, and the first that loses it
    // ends the loop.
    for (auto u = umzuege.begin(); neu && u != umzuege.end(); ++u) {
      const bool fuehrtWohin = typ != FPDF_ANNOT_LINK || adresseAendern(roh, nummer, a, neu->rahmen, *u);
      neu = fuehrtWohin ? umgezogen(*neu, typ, *u) : std::nullopt;
    }
    if (!neu && typ == FPDF_ANNOT_LINK) weg.insert(int(i));  // comments are removed by whoever knows their answers
    if (!neu || *neu == alt) continue;
    schreiben(roh, a, alt, *neu, ursprung);
    roh.setzen(nummer, std::move(a));
  }
  return weg;
}

void annotationenUmziehen(PdfRoh& roh, int seite, const std::vector<Textumzug>& umzuege, bool mitFeldern) {
  annotationenIndirekt(roh, seite);
  const PdfWert alle = roh.array(roh.objekt(seite)["/Annots"]);
  std::map<int, PdfWert> orte;
  // Taken before anything moves, to compare with afterwards.
  for (const PdfWert& a : alle.liste()) orte[a.verweis()] = roh.wert(roh.dict(a), "/Rect");
  annotationenEntfernen(roh, seite, umgezogeneAnnotationen(roh, seite, umzuege, {}, mitFeldern));
  for (const auto& [nummer, ort] : orte)
    if (nummer && roh.dict(PdfWert::verweis(nummer)).hat("/Rect") && roh.wert(roh.objekt(nummer), "/Rect") != ort)
      roh.setzen(nummer, ALTER_ORT, ort);
}

void alteOrteVergessen(PdfRoh& roh) {
  for (const int n : roh.mitSchluessel(ALTER_ORT)) {
    PdfWert a = roh.objekt(n);
    a.entfernen(ALTER_ORT);
    roh.setzen(n, std::move(a));
  }
}

}  // namespace ostrel
