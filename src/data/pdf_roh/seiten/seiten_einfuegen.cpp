/*
 * Brings pages of another file into a document, either whole, with annotations, fields, tags and
 * layers, or as bare content in pages that stay. PdfUebertrag relates object numbers of the source
 * to numbers here, and both ways depend on it: whatever is to meet an existing or reserved object
 * must be related to it before anything that refers to it is copied. Einfueger therefore first
 * assigns numbers to everything and copies afterwards. Wiederfinder and ebenenZuordnen add
 * relations to resources and layers that the document already has, so that these are not copied
 * again.
 */
#include "data/pdf_roh/seiten/seiten_einfuegen.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/datei/seitenbaum.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdf_roh/uebernahme/seiten_karte.h"
#include "data/pdf_roh/uebernahme/tag_ordnung.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"

namespace ostrel {

namespace {

// ---------------------------------------------------------------- what the file has already

// Finds the resources of a page again that another program has copied: fonts and pictures need not be there twice.
class Wiederfinder {
 public:
  Wiederfinder(const PdfObjekte& hier, const PdfObjekte& dort, PdfUebertrag& kopien)
      : _hier(hier), _dort(dort), _kopien(kopien) {}

  // Compares entries of the same kind and name and relates those that are equal. It has to run
  // before the resources are copied, since it passes over objects that already have a counterpart.
  void ressourcen(const PdfWert& alte, const PdfWert& neue) {
    for (const char* art : {"/Font", "/XObject", "/ColorSpace", "/ExtGState", "/Pattern", "/Shading", "/Properties"}) {
      const PdfWert da = _hier.dict(alte[art]), dazu = _dort.dict(neue[art]);
      for (const auto& [name, wert] : dazu.eintraege()) {
        const int n = wert.verweis(), alt = da[name].verweis();
        if (n == 0 || alt == 0 || _kopien.hier(n) != 0) continue;
        // Pairs count only if the whole comparison succeeds. Those of a failed one are dropped
        // here, and after success all objects below the entry are related, not just the entry
        // itself.
        _paare.clear();
        if (!gleich(da[name], wert)) continue;
        for (const auto& [dort, hier] : _paare) _kopien.zuordnen(dort, hier);
      }
    }
  }

 private:
  bool gleich(const PdfWert& a, const PdfWert& b) {
    if (a.istVerweis() && b.istVerweis()) {
      // The pair is taken as equal before its contents are compared, which lets circular
      // references end. Met again, an object must have the same partner as before.
      const auto [paar, neu] = _paare.try_emplace(b.verweis(), a.verweis());
      if (!neu) return paar->second == a.verweis();
      // Beyond these limits the objects count as different, which costs a second copy but no wrong
      // match.
      if (_paare.size() > hoechstens || _tiefe > tiefste) return false;
      ++_tiefe;
      const bool g = gleich(_hier.objekt(a.verweis()), _dort.objekt(b.verweis()));
      --_tiefe;
      return g;
    }
    // A value may be written in place in one file and as an object in the other; that alone is no
    // difference.
    if (a.istVerweis() != b.istVerweis()) return gleich(_hier.aufloesen(a), _dort.aufloesen(b));
    // Numbers may have been rounded in writing. At 1000 the tolerance is 0.00102, so 1000.001 is
    // equal and 1000.01 is not; near 0 it is 0.00002.
    if (a.istZahl() && b.istZahl()) return std::abs(a.zahl(0) - b.zahl(0)) <= 2e-5 + 1e-6 * std::abs(a.zahl(0));
    if (a.istStrom() && b.istStrom())
      return a.stromAnsicht()->klar().text() == b.stromAnsicht()->klar().text() && eintraegeGleich(a, b);
    if (a.istDict() && b.istDict()) return eintraegeGleich(a, b);
    if (!a.istListe() || !b.istListe()) return a == b;
    return std::ranges::equal(a.liste(), b.liste(), [&](const auto& x, const auto& y) { return gleich(x, y); });
  }

  // Both sides must have the same keys, which is checked before the values because it needs no
  // descent. /Length is left out, as equal data can be packed to another length.
  bool eintraegeGleich(const PdfWert& a, const PdfWert& b) {
    const auto alleIn = [&](const PdfWert& x, const PdfWert& y) {
      return std::ranges::all_of(x.eintraege(), [&](const auto& e) { return e.first == "/Length" || y.hat(e.first); });
    };
    return alleIn(a, b) && alleIn(b, a) && std::ranges::all_of(a.eintraege(), [&](const auto& e) {
             return e.first == "/Length" || gleich(e.second, b[e.first]);
           });
  }

  static constexpr size_t hoechstens = 2'000;
  static constexpr int tiefste = 50;
  const PdfObjekte& _hier;
  const PdfObjekte& _dort;
  PdfUebertrag& _kopien;
  std::unordered_map<int, int> _paare;
  int _tiefe = 0;
};

// Layers of pages that the file has are those that these show; others go by name, and new ones of one name are one. Of
// several that the file has it is the one that is as visible, if there is one, and one that has not been taken yet.
// `seiten`: page objects there and here.
void ebenenZuordnen(const PdfRoh& roh, const PdfDatei& quelle, PdfUebertrag& kopien,
                    const std::vector<std::pair<int, int>>& seiten) {
  const std::vector<Ebenengruppe> da = ebenengruppen(roh);
  const std::map<int, int> dieselben = gruppenWiederfinden(quelle, roh, seiten);
  std::unordered_set<int> vergeben;
  // Visibility is part of the key, so two new layers of one name stay apart if only one of them is
  // visible.
  std::map<std::pair<std::string, bool>, int> neue;
  for (const auto& [dort, hier] : dieselben) {
    kopien.zuordnen(dort, hier);
    vergeben.insert(hier);
  }
  for (const Ebenengruppe& g : ebenengruppen(quelle)) {
    if (g.nummer == 0 || dieselben.contains(g.nummer)) continue;
    // 0 means no match, a shared name gives 1, the same visibility 2 more and a layer not yet
    // taken 1 more. One that is as visible but taken gets 3 and beats a free one of other
    // visibility with 2.
    const auto guete = [&](const Ebenengruppe& h) {
      return h.nummer == 0 || h.name != g.name ? 0 : 1 + 2 * (h.sichtbar == g.sichtbar) + !vergeben.contains(h.nummer);
    };
    const auto beste = std::ranges::max_element(da, {}, guete);
    // max_element names a layer even if all of them are rated 0, so the rating is checked again.
    if (beste != da.end() && guete(*beste) > 0) {
      kopien.zuordnen(g.nummer, beste->nummer);
      vergeben.insert(beste->nummer);
    } else if (const auto [erste, neu] = neue.try_emplace({g.name, g.sichtbar}); neu) {
      // The first new layer of this name and visibility is copied; later ones are related to that
      // copy.
      erste->second = kopien.kopie(PdfWert::verweis(g.nummer)).verweis();
    } else {
      kopien.zuordnen(g.nummer, erste->second);
    }
  }
}

// ---------------------------------------------------------------- pages

class Einfueger {
 public:
  // _ab is read before any object is added, which makes it the border between old and new numbers.
  Einfueger(PdfRoh& roh, const PdfDatei& quelle, const std::vector<Seitenziel>& ziele)
      : _roh(roh), _quelle(quelle), _ziele(ziele), _seiten(quelle.seiten()), _kopien(roh, quelle), _ab(roh.groesse()) {}

  // Pages, layers, annotations, fields and tags refer to each other in all directions, so all of
  // them get their numbers before the first page is copied. Tags are copied after pages and
  // annotations because tagsKopieren renumbers the keys in what these have written.
  void einfuegen() {
    // Pages and targets are matched by position, so their counts must agree; the check comes
    // before the document is changed.
    if (_seiten.size() != _ziele.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
    std::vector<std::pair<int, int>> ersetzte;
    for (size_t i = 0; i < _seiten.size(); ++i) {
      _kopien.zuordnen(_seiten[i].nummer, _ziele[i].nummer);
      // Only a page that replaces its own older version can show which layers are the same.
      if (_ziele[i].ersetzt && !_ziele[i].fremd) ersetzte.emplace_back(_seiten[i].nummer, _ziele[i].nummer);
    }
    ebenenZuordnen(_roh, _quelle, _kopien, ersetzte);
    for (size_t i = 0; i < _seiten.size(); ++i)
      if (!_ziele[i].gibtEs) annotationenZuordnen(_seiten[i].dict, _ziele[i]);
    for (const int w : _widgets) felderZuordnen(w);
    // Needs _weg complete, which the loop over the annotations above has filled.
    tagsStutzen(_roh, {}, _weg);
    tagsZuordnen();
    for (size_t i = 0; i < _seiten.size(); ++i)
      if (!_ziele[i].gibtEs) seiteKopieren(_seiten[i].dict, _ziele[i]);
    for (const auto& [dort, hier] : _annotationen) annotationKopieren(dort, hier);
    for (const int dort : _felder) feldKopieren(dort);
    formularErgaenzen();
    tagsKopieren();
    ebenenErgaenzen();
  }

 private:
  struct Neu {
    int nummer = 0;
    PdfWert tags;  // of the older version in its place
  };

  // Decides under which number each annotation of the page will be stored. It looks for an older
  // version of the same kind and place, then for one in the same order, and otherwise reserves a
  // new number. Old annotations that nobody has claimed are deleted. Their contents are written
  // later by annotationKopieren, which overwrites the older version under its number.
  void annotationenZuordnen(const PdfWert& seite, const Seitenziel& ziel) {
    std::optional<Anmerkungsorte> alte;
    std::unordered_set<int> uebrige, widgets;
    if (ziel.ersetzt) {
      // Without older versions to compare, as when a foreign page takes the place, every new
      // annotation gets a new number and all old ones go.
      if (!ziel.fremd) alte.emplace(_roh, ziel.nummer);
      const PdfWert liste = _roh.array(_roh.objekt(ziel.nummer)["/Annots"]);
      for (const PdfWert& a : liste.liste()) {
        if (!a.istVerweis()) continue;
        uebrige.insert(a.verweis());
        if (_roh.wert(a, "/Subtype").istName("/Widget")) widgets.insert(a.verweis());
      }
    }
    std::vector<int> ohneVorgaenger;
    const PdfWert liste = _quelle.array(seite["/Annots"]);
    for (const PdfWert& a : liste.liste()) {
      // An annotation that an earlier page has listed too keeps what it was given there.
      if (!a.istVerweis() || _annotationen.contains(a.verweis())) continue;
      const PdfWert dict = _quelle.dict(a);
      const std::optional<Ort> ort = ortVon(_quelle, _quelle.wert(dict, "/Rect"));
      const int alt = alte && ort ? alte->nehmen(_quelle.wert(dict, "/Subtype").name(), *ort) : 0;
      // Claimed ones leave the set; 0 is never in it, so an annotation without a predecessor
      // changes nothing.
      uebrige.erase(alt);
      _annotationen[a.verweis()].nummer = alt;
      if (alt == 0) ohneVorgaenger.push_back(a.verweis());
      if (_quelle.wert(dict, "/Subtype").istName("/Widget")) _widgets.push_back(a.verweis());
    }
    if (alte) nachReihe(ohneVorgaenger, ziel.nummer, uebrige);
    for (const PdfWert& a : liste.liste()) {
      if (!a.istVerweis() || _kopien.hier(a.verweis()) != 0) continue;
      Neu& neu = _annotationen[a.verweis()];
      // The key has to be read now, as the older version will be overwritten. It leads to the tag
      // that the document already has for it.
      if (neu.nummer != 0 && !ziel.ohneTags) neu.tags = _roh.objekt(neu.nummer)["/StructParent"];
      if (neu.nummer == 0) neu.nummer = _roh.neu();
      _kopien.zuordnen(a.verweis(), neu.nummer);
    }
    felderOhneWidgets(_roh, widgets);  // their successors bring fields along
    for (const int n : uebrige) _roh.loeschen(n);
    // Kept for tagsStutzen, which runs once for all pages.
    _weg.merge(uebrige);
  }

  // On a page of another size all fields and links have moved: the same number of them stands in the same order.
  void nachReihe(const std::vector<int>& neue, int seite, std::unordered_set<int>& uebrige) {
    for (const char* art : {"/Widget", "/Link"}) {
      std::vector<int> hier, dort;
      for (const PdfWert& a : _roh.array(_roh.objekt(seite)["/Annots"]).liste())
        if (uebrige.contains(a.verweis()) && _roh.wert(a, "/Subtype").istName(art)) hier.push_back(a.verweis());
      for (const int n : neue)
        if (_quelle.wert(_quelle.objekt(n), "/Subtype").istName(art)) dort.push_back(n);
      // Only equal numbers are paired: three fields left here and three new ones match first to
      // first, while three and four match none at all.
      for (size_t i = 0; hier.size() == dort.size() && i < hier.size(); ++i) {
        _annotationen[dort[i]].nummer = hier[i];
        uebrige.erase(hier[i]);
      }
    }
  }

  // Climbs from a widget to the fields above it and reserves a number for each. It stops at one
  // that already has a number, since its own parents were handled when a sibling came by.
  void felderZuordnen(int widget) {
    constexpr int laengsteKette = 256;
    int n = _quelle.objekt(widget)["/Parent"].verweis();
    for (int i = 0; i < laengsteKette && n != 0 && _kopien.hier(n) == 0; ++i) {
      const PdfWert feld = _quelle.objekt(n);
      // An object with a /Type is not taken for a field that merely groups others, and the climb
      // ends.
      if (feld.istNull() || feld.hat("/Type")) return;
      _kopien.zuordnen(n, _roh.neu());
      _felder.push_back(n);
      n = feld["/Parent"].verweis();
    }
  }

  // Writes the page under the number of its target. The older version is read first, because its
  // resources, parent and tag key are needed after the copy has been made.
  void seiteKopieren(const PdfWert& seite, const Seitenziel& ziel) {
    const PdfWert vorher = ziel.ersetzt ? _roh.objekt(ziel.nummer) : PdfWert();
    if (ziel.ersetzt)
      Wiederfinder(_roh, _quelle, _kopien)
          .ressourcen(_roh.dict(_roh.geerbt(vorher, "/Resources")), _quelle.dict(seite["/Resources"]));
    PdfWert neu = seite;
    // The copy would otherwise follow this reference into the page tree of the source.
    neu.entfernen("/Parent");
    const bool dieselbe = ziel.ersetzt && !ziel.fremd;
    if (dieselbe) neu.entfernen("/AF");  // its files are here already
    neu = _kopien.kopie(neu);
    if (ziel.ersetzt) {
      seiteEinhaengen(_roh, neu, vorher["/Parent"].verweis());
      // The tags here know the page by its old key, so the new version takes it over; with
      // ohneTags the key of the source is dropped and none is set.
      if (dieselbe) neu.setzen("/StructParents", ziel.ohneTags ? PdfWert() : vorher["/StructParents"]);
      if (dieselbe && vorher.hat("/AF")) neu.setzen("/AF", vorher["/AF"]);
    }
    _roh.setzen(ziel.nummer, std::move(neu));
  }

  void annotationKopieren(int dort, const Neu& hier) {
    PdfWert neu = _kopien.kopie(_quelle.objekt(dort));
    if (!hier.tags.istNull()) neu.setzen("/StructParent", hier.tags);
    ohneSignatur(dort, neu);
    // A reference to a page that did not come along is null in the copy, so a link that leads
    // there loses its target.
    zielLoesen(_roh, neu, [](const PdfWert& seite) { return seite.istNull(); });
    _roh.setzen(hier.nummer, std::move(neu));
  }

  void feldKopieren(int dort) {
    PdfWert neu = _kopien.kopie(_quelle.objekt(dort));
    std::vector<PdfWert> kinder = _roh.array(neu["/Kids"]).liste();
    // Children that were not brought along are null after copying and must not stay in the list.
    std::erase_if(kinder, [](const PdfWert& k) { return k.istNull(); });
    neu.setzen("/Kids", PdfWert::liste(std::move(kinder)));
    ohneSignatur(dort, neu);
    _roh.setzen(_kopien.hier(dort), std::move(neu));
  }

  // It was made for another file.
  void ohneSignatur(int dort, PdfWert& feld) const {
    // The kind may be stated by a field further up, so it is looked up along the parents.
    if (_quelle.geerbt(_quelle.objekt(dort), "/FT").istName("/Sig")) feld.entfernen("/V");
  }

  // The fields join those of the file; of the fonts that they rely on, those that it has already win.
  void formularErgaenzen() {
    if (_widgets.empty()) return;
    const PdfWert dort = _quelle.dict(_quelle.katalog()["/AcroForm"]);
    PdfWert form = _roh.dict(_roh.katalog()["/AcroForm"]);
    std::vector<PdfWert> felder = _roh.array(form["/Fields"]).liste();
    const PdfWert neue = _quelle.array(dort["/Fields"]);
    // Only top fields that got a number here are added, that is, those with a widget on one of the
    // pages; the search avoids a second entry.
    for (const PdfWert& f : neue.liste())
      if (const int n = _kopien.hier(f.verweis());
          n != 0 && std::ranges::find(felder, PdfWert::verweis(n)) == felder.end())
        felder.push_back(PdfWert::verweis(n));
    form.setzen("/Fields", PdfWert::liste(std::move(felder)));
    PdfWert vorgaben = _roh.dict(form["/DR"]), schriften = _roh.dict(vorgaben["/Font"]);
    const PdfWert dazu = _quelle.dict(_quelle.dict(dort["/DR"])["/Font"]);
    for (const auto& [name, schrift] : dazu.eintraege())
      if (!schriften.hat(name)) schriften.setzen(name, _kopien.kopie(schrift));
    // Fonts and defaults are written back only if there are some, so the form gets no empty
    // dictionaries.
    if (schriften.size() > 0) vorgaben.setzen("/Font", std::move(schriften));
    if (vorgaben.size() > 0) form.setzen("/DR", std::move(vorgaben));
    _roh.katalogSetzen("/AcroForm", std::move(form));
  }

  void ebenenErgaenzen() {
    std::vector<Ebenengruppe> neue = ebenengruppen(_quelle);
    for (Ebenengruppe& g : neue) g.nummer = _kopien.hier(g.nummer);
    // A layer related to one that the document had has a number below _ab, and one without a
    // counterpart has 0. What remains are the copies, which the document has yet to list.
    std::erase_if(neue, [this](const Ebenengruppe& g) { return g.nummer < _ab; });
    if (!neue.empty()) ebenenDazu(_roh, neue);
  }

  // ---------------------------------------------------------------- tags

  void tagsZuordnen() {
    _tags = _quelle.dict(_quelle.katalog()["/StructTreeRoot"]);
    if (_tags.istNull()) return;
    const PdfWert wurzel = _roh.katalog()["/StructTreeRoot"];
    // The existing root is extended; without one a number is reserved, which stays empty until
    // tagsVerbinden fills it.
    _tagWurzel = !_roh.dict(wurzel).istNull() && wurzel.istVerweis() ? wurzel.verweis() : _roh.neu();
    _kopien.zuordnen(_quelle.katalog()["/StructTreeRoot"].verweis(), _tagWurzel);
    // An explicit stack takes the place of recursion, so a deep tree does not exhaust the call
    // stack.
    std::vector<PdfWert> offen{_tags["/K"]};
    while (!offen.empty()) {
      const PdfWert k = std::move(offen.back());
      offen.pop_back();
      const PdfWert liste = _quelle.array(k);
      if (liste.istListe()) {
        offen.insert(offen.end(), liste.liste().begin(), liste.liste().end());
        continue;
      }
      const int n = k.verweis();
      const PdfWert element = n != 0 && _kopien.hier(n) == 0 ? _quelle.objekt(n) : PdfWert();
      // Content numbers and references to content have no /S and are passed over. So are elements
      // that already have a number, which also ends circles.
      if (!element.hat("/S")) continue;
      _kopien.zuordnen(n, _roh.neu());
      _elemente.push_back(n);
      offen.push_back(element["/K"]);
    }
  }

  void tagsKopieren() {
    // All elements have their numbers by now, so /P and /K of the copies point to each other and
    // not into the source.
    for (const int n : _elemente) _roh.setzen(_kopien.hier(n), _kopien.kopie(_quelle.objekt(n)));
    // -1 stands for a source without tags; keys left in the copies would then mean foreign
    // entries, so they are removed below.
    const int64_t versatz = _tags.istNull() ? -1 : tagsVerbinden();
    // Numbers in the new objects mean entries of their own file's tree.
    std::vector<int> neue;
    for (int n = _ab; n < _roh.groesse(); ++n) neue.push_back(n);
    // Pages that were given a number before the import lie below _ab, but their contents are new.
    // Pages that replaced their own older version are left out, because their keys already belong
    // to this document.
    for (const Seitenziel& z : _ziele)
      if (!z.gibtEs && (!z.ersetzt || z.fremd) && z.nummer < _ab) neue.push_back(z.nummer);
    for (const int n : neue) {
      PdfWert objekt = _roh.objekt(n);
      for (const char* k : {"/StructParents", "/StructParent"})
        if (const auto alt = _roh.aufloesen(objekt[k]).ganz())
          objekt.setzen(k, versatz < 0 ? PdfWert() : PdfWert(*alt + versatz));
      _roh.setzen(n, std::move(objekt));
    }
  }

  // Answers by how much the numbers grow.
  int64_t tagsVerbinden() {
    // Merges the root of the source into the one here: children are appended, parent tree entries
    // shifted, and the other tables completed. The changed root is held in memory and stored near
    // the end.
    PdfWert wurzel = _roh.objekt(_tagWurzel);
    const bool neu = wurzel.istNull();
    if (neu) wurzel = PdfWert::dict({{"/Type", PdfWert::name("/StructTreeRoot")}});
    const auto kinderVon = [](const PdfObjekte& o, const PdfWert& k) {
      const PdfWert liste = o.array(k);
      return liste.istListe() ? liste.liste() : k.istNull() ? std::vector<PdfWert>() : std::vector{k};
    };
    std::vector<PdfWert> kinder = kinderVon(_roh, wurzel["/K"]);
    for (const PdfWert& k : kinderVon(_quelle, _tags["/K"])) kinder.push_back(_kopien.kopie(k));
    wurzel.setzen("/K", PdfWert::liste(std::move(kinder)));

    std::map<int64_t, PdfWert> eltern = elternbaum(_roh, wurzel["/ParentTree"]);
    const int64_t letzte = eltern.empty() ? 0 : eltern.rbegin()->first + 1;
    // With 6 as the last key and 9 as the stored next one, the shift is 9: source keys 0 and 4
    // become 9 and 13, and the next free key is 14.
    const int64_t versatz = std::max(letzte, _roh.wert(wurzel, "/ParentTreeNextKey").ganz(0));
    int64_t naechste = versatz;
    for (const auto& [n, wert] : elternbaum(_quelle, _tags["/ParentTree"])) {
      eltern[n + versatz] = _kopien.kopie(wert);
      // The keys come in ascending order, so the last pass leaves the highest plus one. Without
      // entries it stays at the shift.
      naechste = n + versatz + 1;
    }
    std::vector<PdfWert> nummern;
    for (const auto& [n, wert] : eltern) {
      nummern.push_back(n);
      nummern.push_back(wert);
    }
    // Both trees become one flat list in a new object; the map keeps the keys in the order that a
    // number tree needs.
    wurzel.setzen("/ParentTree",
                  PdfWert::verweis(_roh.neu(PdfWert::dict({{"/Nums", PdfWert::liste(std::move(nummern))}}))));
    wurzel.setzen("/ParentTreeNextKey", naechste);
    kennungenErgaenzen(wurzel);
    PdfWert raeume = _roh.array(wurzel["/Namespaces"]);
    for (const PdfWert& r : _quelle.array(_tags["/Namespaces"]).liste()) raeume.anfuegen(_kopien.kopie(r));
    if (raeume.size() > 0) wurzel.setzen("/Namespaces", std::move(raeume));
    // A name that the document has already keeps its meaning here; the source only adds new ones.
    for (const char* karte : {"/RoleMap", "/ClassMap"}) {
      PdfWert alle = _roh.dict(wurzel[karte]);
      const PdfWert dazu = _quelle.dict(_tags[karte]);
      for (const auto& [name, wert] : dazu.eintraege())
        if (!alle.hat(name)) alle.setzen(name, _kopien.kopie(wert));
      if (alle.size() > 0) wurzel.setzen(karte, std::move(alle));
    }
    _roh.setzen(_tagWurzel, std::move(wurzel));
    // Works on the stored root, so it comes after the root has been written.
    unterEinDokument(_roh, _tagWurzel);
    // The file does not call itself tagged for that: programs would pass over all pages that have no tags.
    if (neu) _roh.katalogSetzen("/StructTreeRoot", PdfWert::verweis(_tagWurzel));
    return versatz;
  }

  // Joins the tables that find tags by their IDs. On a duplicate ID the tag of the document stays.
  // The map keeps the names sorted by bytes, as a name tree needs them.
  void kennungenErgaenzen(PdfWert& wurzel) {
    std::map<std::string, PdfWert> alle;
    for (const auto& [name, tag] : baumEintraege(_roh, wurzel["/IDTree"], "/Names"))
      alle.emplace(_roh.aufloesen(name).bytes(), tag);
    const size_t vorher = alle.size();
    // Tags whose copy is null did not come along and get no entry.
    for (const auto& [name, tag] : baumEintraege(_quelle, _tags["/IDTree"], "/Names"))
      if (const PdfWert neu = _kopien.kopie(tag); !neu.istNull()) alle.emplace(_quelle.aufloesen(name).bytes(), neu);
    // The map can only have grown; the same size means that nothing was added, and the existing
    // tree stays as it is.
    if (alle.size() == vorher) return;
    std::vector<PdfWert> liste;
    for (const auto& [name, tag] : alle) liste.insert(liste.end(), {PdfWert::bytes(name), tag});
    wurzel.setzen("/IDTree", PdfWert::dict({{"/Names", PdfWert::liste(std::move(liste))}}));
  }

  // Reads a number tree into a sorted map. Keys that are no integers are ignored, and of
  // duplicates the first wins.
  static std::map<int64_t, PdfWert> elternbaum(const PdfObjekte& o, const PdfWert& baum) {
    std::map<int64_t, PdfWert> aus;
    for (const auto& [zahl, wert] : baumEintraege(o, baum, "/Nums"))
      if (const auto n = o.aufloesen(zahl).ganz()) aus.try_emplace(*n, wert);
    return aus;
  }

  PdfRoh& _roh;
  const PdfDatei& _quelle;
  const std::vector<Seitenziel>& _ziele;
  const std::vector<PdfSeite> _seiten;
  PdfUebertrag _kopien;
  const int _ab;                     // objects from this number on are new
  std::map<int, Neu> _annotationen;  // by their numbers in the source
  // Numbers in the source, in the order in which they were found: widgets, the fields above them,
  // and structure elements.
  std::vector<int> _widgets, _felder, _elemente;
  std::unordered_set<int> _weg;  // annotations of older versions that these do not have
  PdfWert _tags;
  // The number of the root here, which may be only reserved at first; 0 if the source has no tags.
  int _tagWurzel = 0;
};

}  // namespace

// Checks both ways in which a link can name its target, /Dest and a /GoTo action, and removes each
// one whose page is gone according to weg. The link itself stays. Answers whether something was
// removed.
bool zielLoesen(const PdfObjekte& roh, PdfWert& link, const std::function<bool(const PdfWert& seite)>& weg) {
  if (!roh.wert(link, "/Subtype").istName("/Link")) return false;
  const auto verloren = [&](const PdfWert& ziel) {
    const PdfWert liste = roh.array(ziel);
    // Only a target given as a list names its page directly, as the first item; a named or empty
    // one does not count as lost.
    return liste.size() > 0 && weg(liste[0]);
  };
  const PdfWert aktion = roh.dict(link["/A"]);
  const bool ziel = verloren(link["/Dest"]), sprung = roh.wert(aktion, "/S").istName("/GoTo") && verloren(aktion["/D"]);
  if (ziel) link.entfernen("/Dest");
  if (sprung) link.entfernen("/A");
  return ziel || sprung;
}

void seitenEinfuegen(PdfRoh& roh, const PdfDatei& quelle, const std::vector<Seitenziel>& ziele) {
  Einfueger(roh, quelle, ziele).einfuegen();
}

// Exchanges only /Contents and /Resources; the page keeps its number and all its other entries,
// among them annotations and tag key. One PdfUebertrag serves all pages, so what they share is
// copied once.
void seiteninhaltErsetzen(PdfRoh& roh, const PdfDatei& quelle, const std::vector<int>& seiten) {
  const std::vector<PdfSeite> neue = quelle.seiten();
  // The source may have more pages than are wanted; those at the end are ignored.
  if (neue.size() < seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  PdfUebertrag kopien(roh, quelle);
  std::vector<std::pair<int, int>> ersetzte;
  for (size_t i = 0; i < seiten.size(); ++i) ersetzte.emplace_back(neue[i].nummer, seiten[i]);
  ebenenZuordnen(roh, quelle, kopien, ersetzte);
  Wiederfinder wieder(roh, quelle, kopien);
  for (size_t i = 0; i < seiten.size(); ++i) {
    PdfWert seite = roh.objekt(seiten[i]);
    const PdfWert ressourcen = quelle.dict(neue[i].dict["/Resources"]);
    // Must come before the copies below, which then use the fonts and pictures that are here.
    wieder.ressourcen(roh.dict(roh.geerbt(seite, "/Resources")), ressourcen);
    seite.setzen("/Contents", kopien.kopie(neue[i].dict["/Contents"]));
    seite.setzen("/Resources", kopien.kopie(ressourcen));
    roh.setzen(seiten[i], std::move(seite));
    // Reads the page from the document, so the new content must have been stored before.
    neueTexteTaggen(roh, seiten[i]);
  }
}

}  // namespace ostrel
