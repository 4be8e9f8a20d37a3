/*
 * Carries tags and link targets from the source documents into a newly built one and gives the
 * helpers that match old with new. seitenKarten pairs page objects by source, while ortVon and
 * Anmerkungsorte find an annotation again by its kind and rectangle. ausQuellenUebernehmen runs
 * the two passes, tags before links, each behind a mark to which the document returns when the
 * pass throws PdfFormatFehler.
 */
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/uebernahme/seiten_karte.h"
#include "l10n/sprache.h"

namespace ostrel {

std::map<int, SeitenKarte> seitenKarten(const std::vector<int>& nummern, const SeitenHerkuenfte& seiten,
                                        const PdfQuellen& quellen) {
  if (nummern.size() != seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  std::map<int, SeitenKarte> karten;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto quelle = seiten[i] ? quellen.find(seiten[i]->quelle) : quellen.end();
    if (quelle == quellen.end()) continue;
    const auto [karte, neu] = karten.try_emplace(quelle->first);
    if (neu) karte->second.dort = quelle->second->seitenNummern();
    const std::vector<int>& dort = karte->second.dort;
    const int seite = seiten[i]->seite;
    if (seite >= 1 && seite <= int(dort.size())) karte->second.hier.try_emplace(dort[seite - 1], nummern[i]);
  }
  return karten;
}

std::optional<Ort> ortVon(const PdfObjekte& roh, const PdfWert& r) {
  if (r.size() != 4) return {};
  Ort ort{};
  for (size_t i = 0; i < 4; ++i) {
    const std::optional<double> zahl = roh.zahl(r[i]);
    if (!zahl) return {};
    ort[i] = *zahl;
  }
  // Corners may come in any order: [200 50 100 80] becomes 100, 50, 200, 80.
  return Ort{std::min(ort[0], ort[2]), std::min(ort[1], ort[3]), std::max(ort[0], ort[2]), std::max(ort[1], ort[3])};
}

Anmerkungsorte::Anmerkungsorte(const PdfObjekte& roh, int seite) {
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  PdfStuecke annotation;
  for (const PdfWert& a : liste.liste()) {
    if (!a.istVerweis()) continue;
    roh.stuecke(a, annotation);
    // A moved annotation is looked for where it stood in its source, so the noted place goes
    // before /Rect.
    const PdfWert alter = roh.wert(annotation, ALTER_ORT);
    if (const std::optional<Ort> ort = ortVon(roh, alter.istNull() ? roh.wert(annotation, "/Rect") : alter))
      _alle.push_back({*ort, int(_alle.size()), a.verweis(), roh.wert(annotation, "/Subtype").name()});
  }
  // The binary search in nehmen relies on this order; stelle keeps the order of /Annots, which
  // sorting loses.
  std::ranges::sort(_alle, {}, [](const Anmerkung& a) { return a.ort[1]; });
}

int Anmerkungsorte::nehmen(std::string_view art, const Ort& ort) {
  constexpr double rundung = 1;
  const auto nah = [&](const Ort& b) {
    for (size_t i = 0; i < 4; ++i) {
      if (!(std::abs(ort[i] - b[i]) <= rundung)) return false;
    }
    return true;
  };
  const auto unten = [](const Anmerkung& a) { return a.ort[1]; };
  Anmerkung* erste = nullptr;
  // Only annotations whose lower edge is within 1 of the wanted one come into question: 99 to 101
  // for 100. Of those that fit, the first in /Annots is taken, and its number set to 0 so that it
  // is not found twice.
  for (auto a = std::ranges::lower_bound(_alle, ort[1] - rundung, {}, unten);
       a != _alle.end() && a->ort[1] <= ort[1] + rundung; ++a) {
    if (a->nummer != 0 && a->art == art && (!erste || a->stelle < erste->stelle) && nah(a->ort)) erste = &*a;
  }
  return erste ? std::exchange(erste->nummer, 0) : 0;
}

std::vector<std::string> ausQuellenUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen,
                                               const std::set<int>& ohneTags, const SeitenKennungen& kennungen,
                                               std::vector<int64_t>* platzhalter) {
  std::vector<std::string> fehler;
  const auto versuchen = [&](std::string_view was, const auto& schritt) {
    const size_t marke = roh.marke();
    try {
      schritt();
    } catch (const PdfFormatFehler&) {
      roh.zurueck(marke);
      fehler.push_back(tr("Beim Speichern nicht übernommen: {0}", {tr(was)}));
    }
  };
  versuchen(trSpaeter("Tags"), [&] {
    SeitenHerkuenfte mitTags = seiten;
    // Without a source, the page counts as one that has no tags to bring.
    for (const int i : ohneTags) {
      if (i >= 0 && i < int(mitTags.size())) mitTags[i].reset();
    }
    tagStrukturUebernehmen(roh, mitTags, quellen);
  });
  versuchen(trSpaeter("Ziele von Links"), [&] {
    // Collected aside: when the pass fails, its empty pages are gone again and the caller's list
    // stays as it was.
    std::vector<int64_t> angefuegt;
    linkZieleUebernehmen(roh, seiten, quellen, kennungen, platzhalter ? &angefuegt : nullptr);
    if (platzhalter) *platzhalter = std::move(angefuegt);
  });
  return fehler;
}

}  // namespace ostrel
