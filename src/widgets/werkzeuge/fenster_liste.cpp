// The controller's part that keeps the open note windows.
#include <algorithm>
#include <unordered_map>

#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {

// An annotation has at most one window. Opening it again keeps the window and its number and
// merely sets or clears the focus.
void AnmerkungsSteuerung::fensterOeffnen(const AnmerkungAufSeite& a, bool auswaehlen, bool fokus) {
  auto it =
      std::find_if(fenster.begin(), fenster.end(), [&](const OffenesFenster& f) { return f.anmerkung == a.anmerkung; });
  // Appending with a rising number keeps the list sorted by `nr`, which the binary search in
  // fensterAnmerkung depends on.
  if (it == fenster.end()) it = fenster.insert(fenster.end(), {a.seite, a.anmerkung, _naechsteFensterNr++});
  fensterFokus = fokus ? std::optional(it->nr) : std::nullopt;
  if (!auswaehlen) return melden();
  werkzeugWeg(Modus::auswahl);
  imWerkzeugAuswaehlen(a);
}

void AnmerkungsSteuerung::mehrereFensterOeffnen(const std::vector<AnmerkungAufSeite>& liste) {
  std::set<AnmerkungPtr> offen;
  for (const OffenesFenster& f : fenster) offen.insert(f.anmerkung);
  // The set also catches repeats within `liste`: with `b` open, a list of a, a, b adds a single
  // window.
  for (const AnmerkungAufSeite& a : liste)
    if (offen.insert(a.anmerkung).second) fenster.push_back({a.seite, a.anmerkung, _naechsteFensterNr++});
  fensterFokus.reset();
  melden();
}

void AnmerkungsSteuerung::fensterSchliessen(const AnmerkungPtr& a) {
  // Listeners are told only if a window was really removed.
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
  // Finds the first number not below `nr`. With the numbers 1, 4, 7 and a search for 5 it stops at
  // 7, and the comparison below turns that into null.
  const auto it =
      std::lower_bound(fenster.begin(), fenster.end(), nr, [](const OffenesFenster& f, int n) { return f.nr < n; });
  return it != fenster.end() && it->nr == nr ? it->anmerkung : nullptr;
}

bool AnmerkungsSteuerung::fensterOffenFuer(const AnmerkungPtr& a) const {
  return std::any_of(fenster.begin(), fenster.end(), [&](const OffenesFenster& f) { return f.anmerkung == a; });
}

bool AnmerkungsSteuerung::hatFenster(const Anmerkung& a) {
  return a.art != AnmerkungsArt::link && a.art != AnmerkungsArt::schwaerzung;
}

// A window follows its own annotation: one that is still there, perhaps on another page now, or the one that took its
// place in a list that otherwise stayed the same.
void AnmerkungsSteuerung::fensterAbgleichen(const SeitenAnmerkungen& vorher, const SeitenAnmerkungen& nachher) {
  if (fenster.empty()) return;
  struct Ort {
    size_t seite, stelle;
  };
  using Orte = std::unordered_map<const Anmerkung*, Ort>;
  // A page whose list is the same object before and after has not changed. Such pages are left out
  // of the maps, which saves walking through them.
  const auto gleich = [&](size_t i) { return i < vorher.size() && i < nachher.size() && vorher[i] == nachher[i]; };
  const auto orte = [&](const SeitenAnmerkungen& seiten) {
    Orte aus;
    // try_emplace keeps the first place if an annotation turns up more than once.
    for (size_t i = 0; i < seiten.size(); ++i)
      for (size_t k = 0; !gleich(i) && k < seiten[i]->size(); ++k) aus.try_emplace((*seiten[i])[k].get(), Ort{i, k});
    return aus;
  };
  const Orte frueher = orte(vorher), jetzt = orte(nachher);

  const auto folgen = [&](OffenesFenster& f) {
    const auto seite = size_t(f.seite);
    // Must come before the lookups: annotations of an unchanged page are missing from both maps
    // and would look deleted.
    if (gleich(seite)) return true;
    if (const auto da = jetzt.find(f.anmerkung.get()); da != jetzt.end()) {
      const auto hier = [&](const std::vector<AnmerkungPtr>& l) {
        return std::find(l.begin(), l.end(), f.anmerkung) != l.end();
      };
      // The map knows one place per annotation. If it is also on the window's present page, the
      // window stays there instead of jumping to the other one.
      if (da->second.seite != seite && (seite >= nachher.size() || !hier(*nachher[seite])))
        f.seite = int(da->second.seite);
      return true;
    }
    const auto alt = frueher.find(f.anmerkung.get());
    // A successor needs the same page and the same length, otherwise the index proves nothing. The
    // order of the tests matters: finding the page in `frueher` shows that it exists in `vorher`,
    // and the size test guards the access to `nachher`.
    if (alt == frueher.end() || alt->second.seite != seite || seite >= nachher.size() ||
        vorher[seite]->size() != nachher[seite]->size())
      return false;
    // One that was there before, here or on a page that moved up, is another annotation and no change of this one.
    const AnmerkungPtr& neu = (*nachher[seite])[alt->second.stelle];
    // A different kind in the same place is a different annotation too.
    if (neu->art != f.anmerkung->art || frueher.contains(neu.get())) return false;
    f.anmerkung = neu;
    return true;
  };
  // Removal keeps the order of the remaining windows, so their numbers still ascend.
  std::erase_if(fenster, [&](OffenesFenster& f) { return !folgen(f); });
}

}  // namespace ostrel
