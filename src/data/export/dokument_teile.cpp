/*
 * Cuts a document into titled parts by page count, by typed ranges or by top-level bookmarks, and
 * finds the source file of each page in a bundle. The three cutters return lists of zero-based
 * page indices built by one half-open helper, while titles made from numbers count from 1. Nothing
 * here keeps state between calls.
 */
#include "data/export/dokument_teile.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>

#include "data/dokument/seiten_links.h"
#include "data/modell/seiten/druck_seiten.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

std::vector<int> bereich(int von, int bis) {  // `bis` is excluded
  std::vector<int> aus;
  for (int i = von; i < bis; ++i) aus.push_back(i);
  return aus;
}

std::string spanne(int erste, int letzte) { return tr("S{0}-{1}", {std::to_string(erste), std::to_string(letzte)}); }

}  // namespace

std::vector<DokumentTeil> teileNachSeiten(int seitenzahl, int jeTeil) {
  // With a step of 0 or less the loop below would never end.
  jeTeil = std::max(jeTeil, 1);
  std::vector<DokumentTeil> aus;
  for (int von = 0; von < seitenzahl; von += jeTeil) {
    const int bis = std::min(seitenzahl - von, jeTeil) + von;
    // Five pages by two give {0,1}, {2,3} and {4}; the last is titled "S5", as `bis` equals the
    // one-based number of its only page.
    aus.push_back({bereich(von, bis), bis - von == 1 ? "S" + std::to_string(bis) : spanne(von + 1, bis)});
  }
  return aus;
}

std::vector<DokumentTeil> teileNachBereichen(std::string_view text, int seitenzahl) {
  std::vector<DokumentTeil> aus;
  for (const SeitenSpanne& s : seitenSpannenLesen(text, seitenzahl, trSpaeter("Ungültiger Bereich: {0}"),
                                                  trSpaeter("Seiten außerhalb 1 bis {0}: {1}")))
    aus.push_back({bereich(s.von - 1, s.bis), spanne(s.von, s.bis)});
  return aus;
}

std::vector<DokumentTeil> teileNachLesezeichen(const std::vector<Lesezeichen>& lesezeichen, const SeitenListe& seiten) {
  const SeitenOrte orte(seiten);
  std::map<int, std::string> anfaenge;
  const Lesezeichen* oberstes = nullptr;  // a heading without a page begins where what is below it does
  for (const Zeichenort& z : zeichenOrte(lesezeichen, orte, {})) {
    if (const Lesezeichen& l = lesezeichen[z.stelle]; l.tiefe == 0) oberstes = &l;
    // The exchange clears the pending heading, so deeper bookmarks start no part. When two
    // headings share a page, the first keeps it.
    if (z.seite && oberstes) anfaenge.try_emplace(*z.seite, std::exchange(oberstes, nullptr)->titel);
  }
  if (anfaenge.empty()) return {};
  // Pages before the first heading get their own part; a heading on page 0 stays. Added only after
  // the empty check, or a document without usable bookmarks would yield one part.
  anfaenge.try_emplace(0, tr("Anfang"));
  std::vector<DokumentTeil> aus;
  for (auto i = anfaenge.begin(); i != anfaenge.end(); ++i) {
    const auto danach = std::next(i);
    aus.push_back({bereich(i->first, danach == anfaenge.end() ? int(seiten.size()) : danach->first), i->second});
  }
  return aus;
}

std::vector<const PdfDocument*> herkunft(const PdfBearbeitung& b) {
  std::map<int64_t, const PdfDocument*> dateien;  // of the pages' oldest versions
  for (const auto& quelle : b.quellen())
    for (const PdfPagePtr& seite : quelle->pages()) dateien.try_emplace(b.seitenKennung(*seite), quelle.get());
  std::vector<const PdfDocument*> aus;
  for (const SeitenEintragPtr& e : b.eintraege()) {
    const auto ort = dateien.find(e->kennung);
    // One entry per page in bundle order; the pointers own nothing.
    aus.push_back(ort == dateien.end() ? nullptr : ort->second);
  }
  return aus;
}

}  // namespace ostrel
