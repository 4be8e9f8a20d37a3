/*
 * Settles which page indices a command works on and finds those pages again after a wait. The
 * choice starts from the marked pages and can fall back to the current one. GemerkteSeiten trades
 * the indices for page ids, which jetzt() turns back into indices.
 */
#include "widgets/seiten/seiten_wahl.h"

#include <unordered_map>

#include "l10n/sprache.h"

namespace ostrel {

namespace {

// In the split view that of the half where people are.
int aktuelleSeite(const EditorKontext& e) {
  // An index beyond the end of this document does not count; the editor's own page is then taken,
  // as without focus.
  const std::optional<int> dort = e.zweiter.hatFokus() ? e.zweiter.aktuelleSeite() : std::nullopt;
  return dort && *dort < e.bearbeitung->seitenzahl() ? *dort : e.seitenIndex();
}

}  // namespace

SeitenWahl markierteSeiten(const EditorKontext& e) {
  return e.ansicht.modus == EditorModus::seiten ? e.gewaehlteSeiten() : SeitenWahl();
}

SeitenWahl gemeinteSeiten(const EditorKontext& e) {
  SeitenWahl markierte = markierteSeiten(e);
  if (markierte.empty() && e.bearbeitung->seitenzahl() > 0) markierte.insert(aktuelleSeite(e));
  return markierte;
}

std::optional<int> einfuegeSeite(const EditorKontext& e) {
  if (e.ansicht.modus == EditorModus::lesen) return aktuelleSeite(e);
  return letzteMarkierte(e);
}

std::optional<int> letzteMarkierte(const EditorKontext& e) {
  const SeitenWahl markierte = e.gewaehlteSeiten();
  // The highest index, not the page that was marked last.
  return markierte.empty() ? std::nullopt : std::optional(*markierte.rbegin());
}

GemerkteSeiten::GemerkteSeiten(EditorPtr e, const SeitenWahl& seiten) : _e(std::move(e)) {
  // Indices outside the document are dropped silently, so fewer pages may be remembered than were
  // passed.
  for (const int i : seiten)
    if (i >= 0 && i < _e->bearbeitung->seitenzahl()) _kennungen.push_back(_e->eintrag(i)->kennung);
}

std::optional<SeitenWahl> GemerkteSeiten::jetzt() const {
  if (!_e->gezeigt()) return std::nullopt;
  std::unordered_map<int64_t, int> orte;
  for (int i = 0; i < _e->bearbeitung->seitenzahl(); ++i) orte.emplace(_e->eintrag(i)->kennung, i);
  SeitenWahl wahl;
  // One missing page gives up the whole choice, so no command runs on a part of it.
  for (const int64_t k : _kennungen) {
    const auto ort = orte.find(k);
    if (ort == orte.end()) {
      _e->meldung(tr("Die Seiten wurden währenddessen geändert"));
      return std::nullopt;
    }
    wahl.insert(ort->second);
  }
  return wahl;
}

}  // namespace ostrel
