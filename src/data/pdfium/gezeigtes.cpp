/*
 * Prepares a PDF for output by taking out or hiding annotations on layers that are switched off
 * and by filling in what pages and fields lack. `nurGezeigtes` runs the steps in order on one
 * shared `PdfRoh`: removal first, so that no picture is made for something that goes, then
 * pictures of comments, inherited page entries and pictures of fields. `verborgeneVerstecken` is
 * the milder way, which sets a flag and keeps the lists in order.
 */
#include "data/pdfium/gezeigtes.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/fremdbild.h"

namespace ostrel {

bool verborgeneEntfernen(PdfRoh& roh) {
  const Ebenensicht sicht(roh);
  if (sicht.alles()) return false;
  std::map<int, std::set<int>> stellen;  // by page
  std::unordered_set<int> weg;
  for (const int seite : roh.seitenNummern()) {
    const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
    std::set<int> hier;
    for (size_t i = 0; i < liste.size(); ++i)
      if (!sicht.sichtbar(roh.dict(liste[i])["/OC"])) hier.insert(int(i));
    if (hier.empty()) continue;
    // Answers to a hidden comment go with it. The indices stay valid because the lists are not cut
    // before the last loop.
    hier = mitAntworten(roh, seite, std::move(hier));
    // An annotation written directly into the list has no object number that fields or tags could
    // refer to.
    for (const int i : hier)
      if (liste[size_t(i)].istVerweis()) weg.insert(liste[size_t(i)].verweis());
    stellen.emplace(seite, std::move(hier));
  }
  felderOhneWidgets(roh, weg);
  if (!weg.empty()) tagsStutzen(roh, {}, weg);  // they repeat texts
  for (auto& [seite, hier] : stellen) annotationenEntfernen(roh, seite, std::move(hier));
  return !stellen.empty();
}

void verborgeneVerstecken(PdfRoh& roh, const Ebenensicht& sicht) {
  constexpr int versteckt = 2;
  if (sicht.alles()) return;
  for (const int seite : roh.seitenNummern()) {
    const auto annotationen = [&] { return roh.array(roh.objekt(seite)["/Annots"]).liste(); };
    const auto verborgen = [&](const PdfWert& a) { return !sicht.sichtbar(roh.dict(a)["/OC"]); };
    if (std::ranges::none_of(annotationen(), verborgen)) continue;
    // Flags are set by object number, so each entry needs one. The list is read again below
    // because its entries may have become references.
    annotationenIndirekt(roh, seite);
    // The other flags stay: 4 becomes 6.
    for (const PdfWert& a : annotationen())
      if (verborgen(a)) roh.setzen(a.verweis(), "/F", roh.wert(a, "/F").ganz(0) | versteckt);
  }
}

void geerbtesNennen(PdfRoh& roh) {
  for (const PdfSeite& s : roh.seiten()) {
    if (s.nummer == 0) continue;
    PdfWert seite = roh.objekt(s.nummer);
    // `s.dict` also holds what the page inherits, `seite` just its own entries. An entry of its
    // own is not overwritten.
    for (const char* k : {"/MediaBox", "/CropBox", "/Rotate", "/Resources"})
      if (!seite.hat(k) && s.dict.hat(k)) seite.setzen(k, s.dict[k]);
    roh.setzen(s.nummer, std::move(seite));
  }
}

Aufgabe<Bytes> nurGezeigtes(Bytes pdf) {
  const auto roh = co_await imHintergrund([&] { return std::make_shared<PdfRoh>(pdf); });
  const bool verborgenes = co_await imHintergrund([&] {
    const bool aus = verborgeneEntfernen(*roh);
    fremdbilderErgaenzen(*roh);
    geerbtesNennen(*roh);
    return aus;
  });
  co_await feldbilderErgaenzen(roh, {.auchSignierte = true});
  // Appending would keep the old bytes in the file, and with them the removed comments. Without a
  // removal it is enough.
  co_return co_await imHintergrund([&] { return verborgenes ? roh->schreiben() : roh->nachtragen(); });
}

}  // namespace ostrel
