/*
 * Keeps links and bookmarks on their pages while the list of pages changes. A link carries a page
 * number as text, so linksNachziehen looks up the kennung behind that number in the old list and
 * writes the place this page has in the new one. For bookmarks, SeitenOrte indexes a list by
 * source document and page number, and zeichenOrte uses it to decide which bookmarks remain and
 * where they lead.
 */
#include "data/dokument/seiten_links.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <unordered_set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/anmerkungen/mitgehen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr std::string_view SEITE = "seite:";

bool gleicheFolge(const SeitenListe& a, const SeitenListe& b) {
  return std::ranges::equal(a, b, [](const auto& x, const auto& y) { return x->kennung == y->kennung; });
}

}  // namespace

// The whole rest must be a number: "seite:12" gives 12, while "seite:12x", "seite:" and a number
// too large for int give none. Zero and negative numbers come through, so callers check the range.
std::optional<int> seitenNummer(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::link) return std::nullopt;
  const std::string ziel = getrimmt(a.text);
  if (!ziel.starts_with(SEITE)) return std::nullopt;
  int n = 0;
  const auto [ende, fehler] = std::from_chars(ziel.data() + SEITE.size(), ziel.data() + ziel.size(), n);
  return fehler == std::errc() && ende == ziel.data() + ziel.size() ? std::optional(n) : std::nullopt;
}

void linksNachziehen(SeitenListe& liste, const SeitenListe& vorher, FehlendeSeiten& fehlende,
                     const SeitenListe& ausDatei) {
  // Edited entries keep their kennung, so an edit that leaves the order alone ends here.
  if (ausDatei.empty() && gleicheFolge(liste, vorher)) return;
  std::erase_if(fehlende, [](const auto& f) { return f.first.expired(); });
  std::unordered_map<int64_t, int> nummern;
  for (size_t i = 0; i < liste.size(); ++i) nummern.emplace(liste[i]->kennung, int(i) + 1);
  const std::unordered_set<SeitenEintragPtr> neue(ausDatei.begin(), ausDatei.end());
  for (SeitenEintragPtr& e : liste) {
    const SeitenListe& gezaehlt = neue.contains(e) ? ausDatei : vorher;
    const auto zielseite = [&](const AnmerkungPtr& a) -> int64_t {  // 0: it leads to none
      // A link emptied earlier no longer names a page in its text, so what `fehlende` remembers
      // comes first.
      if (const auto f = fehlende.find(a); f != fehlende.end()) return f->second;
      const int n = seitenNummer(*a).value_or(0);
      return n < 1 || size_t(n) > gezaehlt.size() ? 0 : gezaehlt[size_t(n - 1)]->kennung;
    };
    // No value means that the annotation stays as it is, an empty string that its page is gone. If
    // "seite:1" meant a page that is now third, the result is "seite:3".
    const auto neuesZiel = [&](const AnmerkungPtr& a) -> std::optional<std::string> {
      const int64_t seite = zielseite(a);
      const auto ort = nummern.find(seite);
      std::string ziel = ort == nummern.end() ? "" : std::string(SEITE) + std::to_string(ort->second);
      return seite == 0 || ziel == a->text ? std::nullopt : std::optional(std::move(ziel));
    };
    if (std::ranges::none_of(e->anmerkungen, [&](const auto& a) { return neuesZiel(a).has_value(); })) continue;
    e = e->mit([&](SeitenDaten& d) {
      for (AnmerkungPtr& a : d.anmerkungen) {
        const auto ziel = neuesZiel(a);
        if (!ziel) continue;
        // Read before `a` is replaced: the copy has the new text and is not in `fehlende` yet, so
        // its old target could no longer be found.
        const int64_t seite = zielseite(a);
        a = a->kopie([&](AnmerkungsDaten& k) { k.text = *ziel; });
        if (ziel->empty()) fehlende[a] = seite;
      }
    });
  }
}

std::unordered_map<int64_t, int> linkOrte(const PdfBearbeitung& b, const SeitenListe& seiten) {
  std::unordered_map<int64_t, int> orte;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const int64_t kennung = b.seitenKennung(*seiten[i]->seite);
    const auto [ort, neu] = orte.try_emplace(kennung, int(i));
    // The page itself takes over from a copy found before it: with a copy at 0 and the original at
    // 3, the result is 3.
    if (!neu && seiten[i]->kennung == kennung) ort->second = int(i);
  }
  return orte;
}

SeitenOrte::SeitenOrte(const SeitenListe& seiten) : _seiten(seiten) {
  for (size_t i = 0; i < seiten.size(); ++i)
    _orte.try_emplace({seiten[i]->seite->document().get(), seiten[i]->seite->pageNumber()}, int(i));
}

std::optional<int> SeitenOrte::ort(const SeitenZiel& ziel) const {
  const auto o = ziel.dokument ? _orte.find({ziel.dokument.get(), ziel.seite}) : _orte.end();
  return o == _orte.end() ? std::nullopt : std::optional(o->second);
}

// The smallest index wins: a main target at 5 with substitutes at 2 and 8 gives 2.
std::optional<int> SeitenOrte::ort(const Lesezeichen& l) const {
  std::optional<int> erster = ort(l.ziel);
  for (const SeitenZiel& z : l.ersatzZiele)
    if (const auto o = ort(z); o && (!erster || *o < *erster)) erster = o;
  return erster;
}

std::optional<double> SeitenOrte::oben(const Lesezeichen& l) const {
  const std::optional<int> seite = ort(l);
  if (!l.oben || !seite) return l.oben;
  if (ort(l.ziel) == seite) return hoeheNach(*l.oben, umzuege(*seite));
  // One is found, since `seite` came from `l.ziel` or from one of these. A height of 700 with
  // faktor 0.5 and dy 20 becomes 370 before the moves on that page are applied.
  const auto z = std::ranges::find_if(l.ersatzZiele, [&](const Ersatzziel& e) { return ort(e) == seite; });
  return hoeheNach(*l.oben * z->faktor + z->dy, umzuege(*seite));
}

// Works like `oben`, but the moves on the page are not applied here.
std::optional<double> SeitenOrte::links(const Lesezeichen& l) const {
  const std::optional<int> seite = ort(l);
  if (!l.links || !seite || ort(l.ziel) == seite) return l.links;
  const auto z = std::ranges::find_if(l.ersatzZiele, [&](const Ersatzziel& e) { return ort(e) == seite; });
  return *l.links * z->faktor + z->dx;
}

std::optional<double> SeitenOrte::inDatei(int seite, std::optional<double> oben) const {
  return oben ? std::optional(hoeheVor(*oben, umzuege(seite))) : oben;
}

std::vector<Zeichenort> zeichenOrte(const std::vector<Lesezeichen>& liste, const SeitenOrte& orte,
                                    const std::function<bool(const Lesezeichen&)>& ohneSeite) {
  std::vector<Zeichenort> aus;
  std::vector<Zeichenort> darunter;  // what stays, and has nothing above it yet: the next one is the last
  // Going backwards settles what lies below a bookmark before the bookmark itself. Take A at depth
  // 0 and B at depth 1, both without their pages, then C at depth 1 on page index 4: C stays, B
  // has nothing below it and goes, and A takes C off the stack and leads to 4.
  for (size_t i = liste.size(); i-- > 0;) {
    const Lesezeichen& l = liste[i];
    std::optional<Zeichenort> erstes;
    for (; !darunter.empty() && liste[darunter.back().stelle].tiefe > l.tiefe; darunter.pop_back())
      if (!erstes) erstes = darunter.back();
    Zeichenort hier{i, orte.ort(l), orte.oben(l), orte.links(l)};
    if (!hier.seite && !erstes && (l.hatSeite() || !ohneSeite || !ohneSeite(l))) continue;
    // `erstes` is set here, because a bookmark with a lost page and nothing below it was skipped
    // above.
    if (!hier.seite && l.hatSeite()) hier = {i, erstes->seite, erstes->oben, erstes->links};
    darunter.push_back(hier);
    aus.push_back(hier);
  }
  std::ranges::reverse(aus);
  return aus;
}

}  // namespace ostrel
