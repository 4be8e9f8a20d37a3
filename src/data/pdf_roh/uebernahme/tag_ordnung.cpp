/*
 * Reports pages that have content but no tags, gathers several topmost tags under one document
 * tag, and brings tags into the order of the pages. For the order, page object numbers become
 * places, now and before, and a tag gets the range of places that its content covers. A tag with a
 * place now but none before counts as newly come. Tags that were there are sorted only if they
 * followed the pages before; the new ones are then fitted in between, from the root downwards.
 * Changes go straight into /K and /P of the objects, while ranges stay as they were first
 * measured.
 */
#include "data/pdf_roh/uebernahme/tag_ordnung.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_sammeln.h"

namespace ostrel {

// A parent tree key counts only if its array has an entry that is not null: `tag_struktur.cpp`
// writes null for dropped elements, so an array may hold nothing else.
std::vector<int> seitenOhneTags(const PdfObjekte& roh) {
  std::unordered_set<int64_t> mitTags;
  const PdfWert wurzel = roh.dict(roh.katalog()["/StructTreeRoot"]);
  for (const auto& [nummer, tags] : baumEintraege(roh, wurzel["/ParentTree"], "/Nums"))
    if (const auto n = roh.aufloesen(nummer).ganz();
        n && std::ranges::any_of(roh.array(tags).liste(), [](const auto& t) { return !t.istNull(); }))
      mitTags.insert(*n);
  std::vector<int> aus;
  const std::vector<int> seiten = roh.seitenNummern();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const PdfWert seite = roh.objekt(seiten[i]);
    const PdfWert inhalt = roh.aufloesen(seite["/Contents"]);
    // Missing contents and an empty array make a page empty; a stream of length zero does not.
    const bool leer = inhalt.istNull() || (inhalt.istListe() && inhalt.size() == 0);
    if (!leer && !mitTags.contains(roh.wert(seite, "/StructParents").ganz(-1))) aus.push_back(int(i));
  }
  return aus;
}

namespace {

// /K may be missing, a single item or an array, perhaps behind a reference; all come out as one
// list. A reference to something other than an array is itself the only child.
std::vector<PdfWert> tagKinder(const PdfObjekte& roh, const PdfWert& k) {
  const PdfWert liste = roh.array(k);
  if (liste.istListe()) return liste.liste();
  return k.istNull() ? std::vector<PdfWert>() : std::vector{k};
}

struct Spanne {  // of places among the pages
  // Both ends belong to the range: a tag on the third page alone has 2 and 2.
  int von, bis;
};

class Ordner {
 public:
  // A page that has come in is only in `_neu`, a removed one only in `_alt`; `spannen` tells them
  // apart by that.
  Ordner(PdfRoh& roh, const std::vector<int>& vorher) : _roh(roh) {
    const std::vector<int> jetzt = roh.seitenNummern();
    for (size_t i = 0; i < jetzt.size(); ++i) _neu.emplace(jetzt[i], int(i));
    for (size_t i = 0; i < vorher.size(); ++i) _alt.emplace(vorher[i], int(i));
  }

  void ordnen(int element, int tiefe) {
    // With the root at 0, levels 0 to 3 are ordered. `einordnen` may push a tag down only where
    // this method follows, so both depend on this limit.
    constexpr int tiefste = 3;
    const PdfWert k = _roh.objekt(element)["/K"];
    std::vector<PdfWert> kinder = tagKinder(_roh, k);
    std::vector<Kind> liste;
    for (PdfWert& kind : kinder) {
      const int n = kind.verweis();
      if (n == 0) return;  // there is content between the tags: the order is its own
      const Spannen s = spannen(n, 0, 0);
      liste.push_back({{s}, std::move(kind)});
    }
    // The list is taken apart below; this copy shows at the end whether /K has to be written at
    // all.
    const std::vector<Kind> unveraendert = liste;
    std::vector<Kind> neue;  // all of their pages have come in
    for (auto i = liste.begin(); i != liste.end();)
      if (i->jetzt && !i->vorher) {
        neue.push_back(std::move(*i));
        i = liste.erase(i);
      } else {
        ++i;
      }
    // After a replacement `i` stays, so the first part is examined next and may be taken apart
    // too. This ends because `aufgeloest` opens a tag only once.
    for (size_t i = 0; i < neue.size();) {
      const std::vector<Kind> teile =
          umgibtAndere(neue[i], liste, neue) ? aufgeloest(neue[i], element) : std::vector<Kind>();
      if (teile.empty()) {
        ++i;
        continue;
      }
      neue.erase(neue.begin() + long(i));
      neue.insert(neue.begin() + long(i), teile.begin(), teile.end());
    }
    // Only tags with a place then and now can show whether the old order followed the pages.
    // Earlier starts of 0, 3, 1 did not, so the list is left unsorted.
    std::vector<Kind*> mitSeite;
    for (Kind& kind : liste)
      if (kind.jetzt && kind.vorher) mitSeite.push_back(&kind);
    if (std::ranges::is_sorted(mitSeite, {}, [](const Kind* c) { return c->vorher->von; })) sortieren(liste);
    for (Kind& kind : neue) einordnen(liste, std::move(kind), tiefe < tiefste);
    const auto gleich = [](const Kind& a, const Kind& b) { return a.wert == b.wert; };
    if (!std::ranges::equal(liste, unveraendert, gleich)) {
      std::vector<PdfWert> werte;
      for (const Kind& kind : liste) werte.push_back(kind.wert);
      _roh.setzen(element, "/K", PdfWert::liste(std::move(werte)));
    }
    // Has to come after all insertions, so that a group is read together with the tags just pushed
    // into it.
    for (const Kind& kind : liste)
      if (tiefe < tiefste && gruppiert(kind.wert.verweis())) ordnen(kind.wert.verweis(), tiefe + 1);
  }

 private:
  struct Spannen {
    std::optional<Spanne> jetzt, vorher;
  };
  struct Kind : Spannen {
    PdfWert wert;
  };
  using Orte = std::unordered_map<int, int>;

  // What is on no page stays behind the tag before it.
  static void sortieren(std::vector<Kind>& liste) {
    // Starts of 5, none, 2 give the places 5, 5, 2, sorted 2, 5, 5. The sort must be stable, or
    // the tag without a page could slip in front of its predecessor. Tags before the first one
    // with a page get -1 and stay in front.
    std::vector<std::pair<int, Kind>> plaetze;
    int platz = -1;
    for (Kind& kind : liste) {
      if (kind.jetzt) platz = kind.jetzt->von;
      plaetze.emplace_back(platz, std::move(kind));
    }
    std::ranges::stable_sort(plaetze, {}, [](const auto& p) { return p.first; });
    for (size_t i = 0; i < liste.size(); ++i) liste[i] = std::move(plaetze[i].second);
  }

  // Goes by /S as it stands: a name that /RoleMap maps to one of these does not count.
  bool gruppiert(int element) const {
    const PdfWert art = _roh.objekt(element)["/S"];
    return std::ranges::any_of(std::initializer_list<const char*>{"/Document", "/Part", "/Art", "/Sect", "/Div"},
                               [&](const char* a) { return art.istName(a); });
  }

  // Pages that came in together, but stand apart now.
  bool umgibtAndere(const Kind& gruppe, const std::vector<Kind>& liste, const std::vector<Kind>& neue) const {
    // For a group on places 2 to 6, a tag beginning at 4 counts, one at 2 or 6 does not. The group
    // is in `neue` itself but cannot match its own start.
    const auto mitten = [&](const Kind& c) {
      return c.jetzt && c.jetzt->von > gruppe.jetzt->von && c.jetzt->von < gruppe.jetzt->bis;
    };
    return gruppiert(gruppe.wert.verweis()) &&
           (std::ranges::any_of(liste, mitten) || std::ranges::any_of(neue, mitten));
  }

  // What such a tag holds, to stand in its place; nothing when that is more than tags.
  std::vector<Kind> aufgeloest(const Kind& gruppe, int eltern) {
    if (!_aufgeloest.insert(gruppe.wert.verweis()).second) return {};  // some trees go round in circles
    const PdfWert d = _roh.objekt(gruppe.wert.verweis());
    const std::vector<PdfWert> kinder = tagKinder(_roh, d["/K"]);
    // Checked for all children before the first is changed, so a refusal leaves the objects as
    // they were.
    if (!std::ranges::all_of(kinder,
                             [&](const PdfWert& k) { return k.istVerweis() && _roh.objekt(k.verweis()).hat("/S"); }))
      return {};
    std::vector<Kind> aus;
    for (const PdfWert& k : kinder) {
      // The group drops out of the child's line of parents, so language and page that came from it
      // must be written into the child, unless it has its own.
      PdfWert kind = _roh.objekt(k.verweis());
      for (const char* geerbt : {"/Lang", "/Pg"})
        if (d.hat(geerbt) && !kind.hat(geerbt)) kind.setzen(geerbt, d[geerbt]);
      kind.setzen("/P", PdfWert::verweis(eltern));
      _roh.setzen(k.verweis(), std::move(kind));
      Spannen s = spannen(k.verweis(), 0, 0);
      // `umgibtAndere` and `einordnen` read `jetzt` without asking, so each part needs one.
      if (!s.jetzt) s.jetzt = aus.empty() ? Spanne{gruppe.jetzt->von, gruppe.jetzt->von} : aus.back().jetzt;
      aus.push_back({{s}, k});
    }
    return aus;
  }

  // In front of the first tag that begins behind it; into the one that goes on behind it.
  void einordnen(std::vector<Kind>& liste, Kind neu, bool hinein) {
    // Strictly later, so new tags with equal starts keep their order among themselves.
    auto ort = std::ranges::find_if(liste, [&](const Kind& c) { return c.jetzt && c.jetzt->von > neu.jetzt->von; });
    const auto davor =
        std::find_if(std::make_reverse_iterator(ort), liste.rend(), [](const Kind& c) { return bool(c.jetzt); });
    const int n = davor == liste.rend() ? 0 : davor->wert.verweis();
    // A group on places 0 to 4 takes in a tag that begins at 2. One on 0 to 2 does not: the tag
    // then stands behind it.
    if (hinein && n != 0 && davor->jetzt->bis > neu.jetzt->von && gruppiert(n)) {
      std::vector<PdfWert> kinder = tagKinder(_roh, _roh.objekt(n)["/K"]);
      kinder.push_back(neu.wert);  // `ordnen` comes there next
      _roh.setzen(n, "/K", PdfWert::liste(std::move(kinder)));
      _roh.setzen(neu.wert.verweis(), "/P", PdfWert::verweis(n));
      return;
    }
    liste.insert(ort, std::move(neu));
  }

  // `seite`: where the content of the tag above it is.
  Spannen spannen(int element, int seite, int tiefe) {
    constexpr int tiefste = 100;
    // `aufgeloest` passes page 0 and relies on this: the range was already found while the group
    // above was measured, with the page handed down from there.
    if (const auto bekannt = _spannen.find(element); bekannt != _spannen.end()) return bekannt->second;
    Spannen aus;
    const auto weiter = [](std::optional<Spanne>& s, const std::optional<Spanne>& um) {
      if (um) s = s ? Spanne{std::min(s->von, um->von), std::max(s->bis, um->bis)} : *um;
    };
    const auto ort = [](const Orte& orte, int s) {
      const auto o = orte.find(s);
      return o == orte.end() ? std::nullopt : std::optional(Spanne{o->second, o->second});
    };
    const PdfWert d = _roh.objekt(element);
    if (const int hier = d["/Pg"].verweis()) seite = hier;
    _spannen[element] = {};  // some trees go round in circles
    const std::vector<PdfWert> kinder = tagKinder(_roh, d["/K"]);
    // Only its own /Pg counts here, not a page handed down.
    if (kinder.empty())  // a picture that is only described
      if (const int hier = d["/Pg"].verweis()) aus = {ort(_neu, hier), ort(_alt, hier)};
    for (const PdfWert& k : kinder) {
      const PdfWert kind = k.istGanz() ? PdfWert() : _roh.dict(k);
      const int dort = kind["/Pg"].verweis();
      const Spannen s = k.istVerweis() && kind.hat("/S") && tiefe < tiefste
                            ? spannen(k.verweis(), seite, tiefe + 1)
                            : Spannen{ort(_neu, dort ? dort : seite), ort(_alt, dort ? dort : seite)};
      weiter(aus.jetzt, s.jetzt);
      weiter(aus.vorher, s.vorher);
    }
    return _spannen[element] = aus;
  }

  PdfRoh& _roh;
  Orte _neu, _alt;
  std::unordered_map<int, Spannen> _spannen;
  std::unordered_set<int> _aufgeloest;
};

}  // namespace

// From Document A, Document B and a paragraph, A remains on top; its own children come first, then
// B as a part, then the paragraph. Nothing changes with fewer than two topmost tags, or if one is
// not a reference.
void unterEinDokument(PdfRoh& roh, int wurzel) {
  const std::vector<PdfWert> oberste = tagKinder(roh, roh.objekt(wurzel)["/K"]);
  const auto istDokument = [&](const PdfWert& k) { return roh.objekt(k.verweis())["/S"].istName("/Document"); };
  const auto istTag = [](const PdfWert& k) { return k.istVerweis(); };
  if (oberste.size() < 2 || !std::ranges::all_of(oberste, istTag) || !istDokument(oberste[0])) return;
  const PdfWert& dokument = oberste[0];
  std::vector<PdfWert> kinder = tagKinder(roh, roh.objekt(dokument.verweis())["/K"]);
  for (auto k = oberste.begin() + 1; k != oberste.end(); ++k) {
    if (istDokument(*k)) roh.setzen(k->verweis(), "/S", PdfWert::name("/Part"));
    roh.setzen(k->verweis(), "/P", dokument);
    kinder.push_back(*k);
  }
  roh.setzen(dokument.verweis(), "/K", PdfWert::liste(std::move(kinder)));
  roh.setzen(wurzel, "/K", dokument);
}

// Removing pages alone changes no order: 10, 11, 12 before and 10, 12 now are left alone. `Ordner`
// still gets the full `vorher`, so a tag keeps its earlier place even where that page is gone.
void tagsOrdnen(PdfRoh& roh, const std::vector<int>& vorher) {
  const PdfWert wurzel = roh.katalog()["/StructTreeRoot"];
  if (!wurzel.istVerweis() || roh.dict(wurzel).istNull()) return;
  const std::vector<int> jetzt = roh.seitenNummern();
  std::vector<int> geblieben = vorher;
  const std::unordered_set<int> da(jetzt.begin(), jetzt.end());
  std::erase_if(geblieben, [&](int n) { return !da.contains(n); });
  if (geblieben != jetzt) Ordner(roh, vorher).ordnen(wurzel.verweis(), 0);
}

}  // namespace ostrel
