// The controller's part that keeps the open note windows.
#include <algorithm>

#include "widgets/ebene_steuerung.h"

namespace ostrel {

void AnmerkungsSteuerung::fensterOeffnen(const AnmerkungAufSeite& a, bool auswaehlen, bool fokus) {
  auto it =
      std::find_if(fenster.begin(), fenster.end(), [&](const OffenesFenster& f) { return f.anmerkung == a.anmerkung; });
  if (it == fenster.end()) it = fenster.insert(fenster.end(), {a.seite, a.anmerkung, _naechsteFensterNr++});
  fensterFokus = fokus ? std::optional(it->nr) : std::nullopt;
  if (!auswaehlen) return melden();
  werkzeugWeg(Modus::auswahl);
  imWerkzeugAuswaehlen(a);
}

void AnmerkungsSteuerung::mehrereFensterOeffnen(const std::vector<AnmerkungAufSeite>& liste) {
  std::set<AnmerkungPtr> offen;
  for (const OffenesFenster& f : fenster) offen.insert(f.anmerkung);
  for (const AnmerkungAufSeite& a : liste)
    if (offen.insert(a.anmerkung).second) fenster.push_back({a.seite, a.anmerkung, _naechsteFensterNr++});
  fensterFokus.reset();
  melden();
}

void AnmerkungsSteuerung::fensterSchliessen(const AnmerkungPtr& a) {
  if (std::erase_if(fenster, [&](const OffenesFenster& f) { return f.anmerkung == a; })) melden();
}

void AnmerkungsSteuerung::fensterSchliessenNr(int nr) {
  if (std::erase_if(fenster, [&](const OffenesFenster& f) { return f.nr == nr; })) melden();
}

void AnmerkungsSteuerung::alleFensterSchliessen() {
  if (fenster.empty()) return;
  fenster.clear();
  melden();
}

AnmerkungPtr AnmerkungsSteuerung::fensterAnmerkung(int nr) const {
  const auto it = std::lower_bound(fenster.begin(), fenster.end(), nr, [](const OffenesFenster& f, int n) { return f.nr < n; });
  return it != fenster.end() && it->nr == nr ? it->anmerkung : nullptr;
}

bool AnmerkungsSteuerung::fensterOffenFuer(const AnmerkungPtr& a) const {
  return std::any_of(fenster.begin(), fenster.end(), [&](const OffenesFenster& f) { return f.anmerkung == a; });
}

// A window follows its own annotation: one that is still there, perhaps on another page now, or the one that took its
// place in a list that otherwise stayed the same.
void AnmerkungsSteuerung::fensterAbgleichen(const SeitenAnmerkungen& vorher, const SeitenAnmerkungen& nachher) {
  const auto folgen = [&](OffenesFenster& f) {
    const auto hat = [&](const std::vector<AnmerkungPtr>& l) {
      return std::find(l.begin(), l.end(), f.anmerkung) != l.end();
    };
    const auto da = std::find_if(nachher.begin(), nachher.end(), hat);
    if (da != nachher.end()) {
      if (f.seite >= static_cast<int>(nachher.size()) || !hat(nachher[static_cast<size_t>(f.seite)]))
        f.seite = static_cast<int>(da - nachher.begin());
      return true;
    }
    const auto seite = static_cast<size_t>(f.seite);
    if (seite >= vorher.size() || seite >= nachher.size()) return false;
    const auto &alt = vorher[seite], &neu = nachher[seite];
    const auto it = std::find(alt.begin(), alt.end(), f.anmerkung);
    if (it == alt.end() || alt.size() != neu.size()) return false;
    const size_t i = static_cast<size_t>(it - alt.begin());
    // One that was there before, here or on a page that moved up, is another annotation and no change of this one.
    const auto schonDa = [&](const std::vector<AnmerkungPtr>& l) { return std::find(l.begin(), l.end(), neu[i]) != l.end(); };
    if (neu[i]->art != f.anmerkung->art || std::any_of(vorher.begin(), vorher.end(), schonDa)) return false;
    f.anmerkung = neu[i];
    return true;
  };
  std::erase_if(fenster, [&](OffenesFenster& f) { return !folgen(f); });
}

}  // namespace ostrel
