/*
 * Translates between the optional content groups of a PDF, known by object number, and the
 * program's layers, known by name; groups that share a name form one layer. Reading goes through
 * `Ebenensicht`, which works out what is hidden, and `ebenenAus`, which folds groups into layers.
 * Objects marked with /OstrelEbene get a real /OC reference on writing. For a file whose list is
 * written anew, `ebenenZuordnen` has to run before `ebenenSchreiben`, which lists the groups it
 * finds; `ebenenAendern` instead edits the existing list through `Ebenenliste`. Groups that came
 * with copied pages are traced back by comparing page resources.
 */
#include "data/pdf_roh/dokument/pdf_ebenen.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "data/pdf_roh/uebernahme/seiten_karte.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Layers are matched by this form of the name, so "Plan " and "Plan" are the same layer, and
// groups with blank names meet in "Ebene".
std::string ebenenName(const PdfWert& name) {
  std::string text = getrimmt(name.text());
  return text.empty() ? "Ebene" : text;
}

// An element that is no reference enters as 0; whoever uses the set for objects must allow for
// that.
std::set<int> nummern(const PdfWert& verweise) {
  std::set<int> aus;
  for (const PdfWert& v : verweise.liste()) aus.insert(v.verweis());
  return aus;
}

// All groups of the file with their names, also those that came along with pages.
std::vector<std::pair<int, std::string>> gruppen(const PdfRoh& roh) {
  std::vector<std::pair<int, std::string>> aus;
  // Fonts and other objects may have a /Name as well, so the type decides. The catalog's list is
  // not asked, hence groups missing from it are found too.
  for (const int n : roh.mitSchluessel("/Name")) {
    const PdfWert gruppe = roh.objekt(n);
    if (roh.wert(gruppe, "/Type").istName("/OCG")) aus.emplace_back(n, ebenenName(roh.wert(gruppe, "/Name")));
  }
  return aus;
}

// The pointer leads into `ebenen` and lasts as long as that vector stays unchanged; null when no
// layer answers to the name.
const Ebene* ebeneIn(const Ebenen& ebenen, const std::string& name) {
  const auto e = std::ranges::find_if(ebenen, [&](const Ebene& e) { return e.heisst(name); });
  return e == ebenen.end() ? nullptr : &*e;
}

// Many programs ask the group itself first, whatever the list of hidden ones says.
void ansichtSetzen(PdfRoh& roh, int gruppe, bool sichtbar) {
  const char* stand = sichtbar ? "/ON" : "/OFF";
  PdfWert nutzung = roh.wert(roh.objekt(gruppe), "/Usage"), ansicht = roh.dict(nutzung["/View"]);
  // A group that says nothing about its view state gets no such entry: the list of hidden ones is
  // enough for it.
  if (!ansicht.hat("/ViewState") || roh.wert(ansicht, "/ViewState").istName(stand)) return;
  ansicht.setzen("/ViewState", PdfWert::name(stand));
  nutzung.setzen("/View", std::move(ansicht));
  roh.setzen(gruppe, "/Usage", std::move(nutzung));
}

// Finds out which group of the source a copied group was. Copying gives new object numbers but
// keeps resource names, so the resources of both pages are walked side by side and whatever stands
// under the same name is taken as a pair. Both documents must outlive the finder.
class Gruppenfinder {
 public:
  Gruppenfinder(const PdfObjekte& hier, const PdfObjekte& dort) : _hier(hier), _dort(dort) {}

  void seite(int hier, int dort) {
    // Resources may come from a parent in the page tree, on either side.
    ressourcen(_hier.geerbt(_hier.objekt(hier), "/Resources"), _dort.geerbt(_dort.objekt(dort), "/Resources"), 0);
  }

  std::map<int, int> gefunden{};

 private:
  void ressourcen(const PdfWert& neue, const PdfWert& alte, int tiefe) {
    constexpr int tiefste = 20;
    const PdfWert namen = _hier.dict(neue["/Properties"]), alteNamen = _dort.dict(alte["/Properties"]);
    // Content streams name their groups through /Properties. A name that the old page lacks gives
    // null, which `merken` passes over.
    for (const auto& [name, gruppe] : namen.eintraege()) merken(gruppe, alteNamen[name], 0);
    for (const char* art : {"/XObject", "/Pattern"}) {
      const PdfWert da = _hier.dict(neue[art]), dort = _dort.dict(alte[art]);
      for (const auto& [name, objekt] : da.eintraege()) {
        // The order of the tests matters: an object is marked as seen only once its name has a
        // counterpart, so another page can still match it. The mark also ends cycles of forms that
        // contain each other.
        if (tiefe > tiefste || !dort.hat(name) || !_gesehen.insert(objekt.verweis()).second) continue;
        const PdfWert neu = _hier.dict(objekt), alt = _dort.dict(dort[name]);
        // A form or image can belong to a group as a whole, apart from what its content names.
        merken(neu["/OC"], alt["/OC"], 0);
        ressourcen(_hier.dict(neu["/Resources"]), _dort.dict(alt["/Resources"]), tiefe + 1);
      }
    }
  }

  // A group, or what combines several.
  void merken(const PdfWert& neu, const PdfWert& alt, int tiefe) {
    constexpr int tiefste = 10;
    // The resolved values tell the type, but the numbers come from the unresolved ones, as
    // resolving loses the reference.
    const PdfWert n = _hier.aufloesen(neu), a = _dort.aufloesen(alt);
    if (tiefe > tiefste || n.istNull() || a.istNull()) return;
    if (n["/Type"].istName("/OCG") && a["/Type"].istName("/OCG")) {
      // The first match stays when a group turns up again.
      if (neu.istVerweis() && alt.istVerweis()) gefunden.try_emplace(neu.verweis(), alt.verweis());
      return;
    }
    // A membership dictionary names its groups under /OCGs or in the expression /VE. Lists are
    // paired by position: [4 5] beside [14 15] gives 4 to 14 and 5 to 15.
    for (const char* k : {"/OCGs", "/VE"}) merken(n[k], a[k], tiefe + 1);
    for (size_t i = 0; i < n.liste().size() && i < a.liste().size(); ++i) merken(n[i], a[i], tiefe + 1);
  }

  const PdfObjekte& _hier;
  const PdfObjekte& _dort;
  std::set<int> _gesehen;
};

// By the new file's groups: whether those that came with pages are to be seen.
std::map<int, bool> mitgebrachte(const PdfRoh& roh, const Ebenen& ebenen, const SeitenHerkuenfte& seiten,
                                 const PdfQuellen& quellen) {
  // By source: the object numbers of a page here and of the page there that it came from.
  std::map<int, std::vector<std::pair<int, int>>> paare;
  std::vector<int> nummern = seiten.empty() ? std::vector<int>() : roh.seitenNummern();
  if (nummern.size() > seiten.size()) nummern.resize(seiten.size());  // behind them stand places for links
  const std::map<int, SeitenKarte> karten = seitenKarten(nummern, seiten, quellen);
  for (size_t i = 0; i < nummern.size(); ++i) {
    const auto karte = seiten[i] ? karten.find(seiten[i]->quelle) : karten.end();
    // Pages count from 1 in `seite`, from 0 in the list of the source.
    const auto k = size_t(seiten[i] ? seiten[i]->seite - 1 : 0);
    if (karte != karten.end() && k < karte->second.dort.size())
      paare[karte->first].emplace_back(nummern[i], karte->second.dort[k]);
  }
  std::map<int, bool> aus;
  for (const auto& [quelle, hier] : paare) {
    const PdfDatei& datei = *quellen.at(quelle);
    const std::vector<Ebenengruppe> gruppen = ebenengruppen(datei);
    if (gruppen.empty()) continue;
    // Folded by name, unlike `gruppen`, so that a change of the layer can be told from the state
    // of a single group.
    const Ebenen dort = ebenenAus(datei);
    for (const auto& [neue, alte] : gruppenWiederfinden(roh, datei, hier)) {
      const auto g = std::ranges::find(gruppen, alte, &Ebenengruppe::nummer);
      if (g == gruppen.end()) continue;
      const Ebene *vorher = ebeneIn(dort, g->name), *jetzt = ebeneIn(ebenen, g->name);
      // The state of the layer overrides the group's own only if it was changed. If a source has
      // two groups "Plan", one shown and one hidden, the layer counts as visible; left so, the
      // hidden group stays hidden, but once the layer is switched off both are.
      const bool geaendert = vorher && jetzt && vorher->sichtbar != jetzt->sichtbar;
      aus.emplace(neue, geaendert ? jetzt->sichtbar : g->sichtbar);
    }
  }
  return aus;
}

}  // namespace

std::vector<Ebenengruppe> ebenengruppen(const PdfObjekte& roh) {
  const Ebenensicht sicht(roh);
  std::vector<Ebenengruppe> aus;
  // Groups without a name string are left out. One that is listed directly, not by reference, has
  // the number 0.
  for (const PdfWert& verweis : roh.array(roh.dict(roh.katalog()["/OCProperties"])["/OCGs"]).liste())
    if (const PdfWert name = roh.wert(verweis, "/Name"); name.istZeichenkette())
      aus.push_back({verweis.verweis(), ebenenName(name), sicht.sichtbar(verweis.verweis())});
  return aus;
}

std::string ebeneVon(const PdfObjekte& roh, const PdfWert& oc) {
  PdfWert gruppe = roh.dict(oc);
  if (gruppe["/Type"].istName("/OCMD")) {
    // /OCGs may be one group or a list; of a list the first group stands for all. The result is
    // empty if there is no group, while a group without a name gives "Ebene".
    const PdfWert gruppen = roh.aufloesen(gruppe["/OCGs"]);
    gruppe = gruppen.istListe() ? roh.dict(gruppen[0]) : gruppen;
  }
  return gruppe.istDict() && !gruppe.istNull() ? ebenenName(roh.wert(gruppe, "/Name")) : std::string();
}

// Pairs of page objects, new and old, go in; new group numbers with their old ones come out. One
// finder serves all pages, so forms they share are compared once.
std::map<int, int> gruppenWiederfinden(const PdfObjekte& hier, const PdfObjekte& dort,
                                       const std::vector<std::pair<int, int>>& seiten) {
  Gruppenfinder finder(hier, dort);
  for (const auto& [neue, alte] : seiten) finder.seite(neue, alte);
  return std::move(finder.gefunden);
}

Ebenen ebenenAus(const PdfObjekte& roh) {
  Ebenen ebenen;
  // Where each name stands in `ebenen`, which keeps the order in which the names first appear.
  std::unordered_map<std::string, size_t> orte;
  for (const Ebenengruppe& g : ebenengruppen(roh)) {
    const auto [ort, neu] = orte.try_emplace(g.name, ebenen.size());
    if (neu)
      ebenen.push_back({g.name, g.sichtbar});
    else
      ebenen[ort->second].sichtbar |= g.sichtbar;  // groups that share a name are one layer
  }
  // Layers of which one at most is to be shown share a number, counted from 1. A layer named in
  // several such sets ends up with the last.
  int wahl = 0;
  for (const PdfWert& auswahl :
       roh.array(roh.dict(roh.dict(roh.katalog()["/OCProperties"])["/D"])["/RBGroups"]).liste()) {
    ++wahl;
    for (const PdfWert& gruppe : roh.array(auswahl).liste())
      if (const auto ort = orte.find(ebenenName(roh.wert(gruppe, "/Name"))); ort != orte.end())
        ebenen[ort->second].wahl = wahl;
  }
  return ebenen;
}

Ebenensicht::Ebenensicht(const PdfObjekte& roh) : _roh(roh) {
  // The steps run from weakest to strongest: base state, /ON, /OFF, then the group's own view
  // state. With /BaseState /OFF, groups 4, 5 and 6 and /ON [5], 4 and 6 are hidden; if 6 itself
  // says /ON, only 4 remains hidden. A group in both lists is hidden, as /OFF comes later.
  const PdfWert alle = roh.dict(roh.katalog()["/OCProperties"]), vorgabe = roh.dict(alle["/D"]);
  if (vorgabe["/BaseState"].istName("/OFF")) _versteckt = nummern(roh.array(alle["/OCGs"]));
  for (const int n : nummern(roh.array(vorgabe["/ON"]))) _versteckt.erase(n);
  _versteckt.merge(nummern(roh.array(vorgabe["/OFF"])));
  // What a group says of itself wins, as on the screen.
  for (const int n : nummern(roh.array(alle["/OCGs"]))) {
    const PdfWert stand = roh.wert(roh.dict(roh.dict(roh.dict(roh.objekt(n))["/Usage"])["/View"]), "/ViewState");
    if (stand.istName("/OFF")) _versteckt.insert(n);
    if (stand.istName("/ON")) _versteckt.erase(n);
  }
}

Ebenensicht::Ebenensicht(const PdfRoh& roh, const Ebenen& ebenen) : _roh(roh) {
  // Spares the search through the file's objects when nothing is hidden.
  if (std::ranges::all_of(ebenen, &Ebene::sichtbar)) return;
  // Takes the states from the program's layers instead of the file. Groups whose name is not among
  // them stay visible.
  for (const auto& [nummer, name] : gruppen(roh))
    if (const Ebene* e = ebeneIn(ebenen, name); e && !e->sichtbar) _versteckt.insert(nummer);
}

bool Ebenensicht::sichtbar(const PdfWert& oc) const {
  // For a plain group its number decides. A membership dictionary goes on to have its groups
  // evaluated.
  if (oc.istVerweis() && !sichtbar(oc.verweis())) return false;
  const PdfWert dict = _roh.dict(oc);
  if (!dict["/Type"].istName("/OCMD")) return true;
  // The expression takes precedence over /OCGs and /P, which are there for programs that do not
  // know it.
  if (const PdfWert ausdruck = _roh.array(dict["/VE"]); ausdruck.size() > 0) return regel(ausdruck, 0);
  std::vector<PdfWert> gruppen = _roh.array(dict["/OCGs"]).liste();
  // A single group may stand there without a list around it.
  if (gruppen.empty() && dict["/OCGs"].istVerweis()) gruppen = {dict["/OCGs"]};
  if (gruppen.empty()) return true;
  // Of two groups with one hidden, `an` is 1 and `jede` false: /AllOn and /AllOff hide the
  // content, /AnyOff shows it, and so does the default /AnyOn.
  const auto an = std::ranges::count_if(gruppen, [&](const PdfWert& g) { return sichtbar(g); });
  const bool jede = an == std::ssize(gruppen);
  const PdfWert art = _roh.aufloesen(dict["/P"]);
  if (art.istName("/AllOn")) return jede;
  if (art.istName("/AnyOff")) return !jede;
  if (art.istName("/AllOff")) return an == 0;
  return an > 0;
}

// "[/And a [/Not b]]"
bool Ebenensicht::regel(const PdfWert& ausdruck, int tiefe) const {
  constexpr int tiefste = 32;
  const std::vector<PdfWert> teile = _roh.array(ausdruck).liste();
  // What is nested too deeply or lacks operands counts as visible, so that broken expressions hide
  // no content.
  if (tiefe > tiefste || teile.size() < 2) return true;
  // An operand that is a list is an expression again, anything else a group. For the example
  // above, with a shown and b hidden, /Not gives true and the whole is visible.
  const auto an = [&](const PdfWert& t) { return _roh.array(t).size() > 0 ? regel(t, tiefe + 1) : sichtbar(t); };
  if (teile[0].istName("/Not")) return !an(teile[1]);
  if (teile[0].istName("/Or")) return std::any_of(teile.begin() + 1, teile.end(), an);
  // Operators other than /Not and /Or are treated as /And.
  return std::all_of(teile.begin() + 1, teile.end(), an);
}

void ebenenZuordnen(PdfRoh& roh, const std::vector<std::string>& namen) {
  std::map<std::string, int> nachName;
  // Of several groups with one name the first found receives the new content.
  for (const auto& [nummer, name] : gruppen(roh)) nachName.try_emplace(name, nummer);
  const auto gruppe = [&](const std::string& name) {
    // The 0 is a placeholder that the next line replaces with the number of the new object.
    const auto [ort, neu] = nachName.try_emplace(name, 0);
    if (neu) ort->second = roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/OCG")}, {"/Name", PdfWert::text(name)}}));
    return ort->second;
  };
  // Layers without content get their group as well, or they would be missing from the file.
  for (const std::string& name : namen)
    if (const std::string text = getrimmt(name); !text.empty()) gruppe(text);
  for (const int n : roh.mitSchluessel("/OstrelEbene")) {
    const std::string name = getrimmt(roh.wert(roh.objekt(n), "/OstrelEbene").text());
    // Points the marked object at its group; the mark itself is left in place.
    if (!name.empty()) roh.setzen(n, "/OC", PdfWert::verweis(gruppe(name)));
  }
}

void ebenenSchreiben(PdfRoh& roh, const Ebenen& ebenen, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  if (ebenen.empty()) return;
  // Must be known before the old /OCProperties is replaced below, and covers just the groups that
  // came with pages.
  const std::map<int, bool> vonSeiten = mitgebrachte(roh, ebenen, seiten, quellen);
  PdfWert alle = PdfWert::liste({}), aus = PdfWert::liste({});
  for (const auto& [nummer, name] : gruppen(roh)) {
    alle.anfuegen(PdfWert::verweis(nummer));
    const Ebene* ebene = ebeneIn(ebenen, name);
    const auto da = vonSeiten.find(nummer);
    // What came with a page has its own answer. Other groups follow the layer of their name, and
    // those without a layer are shown.
    const bool versteckt = da != vonSeiten.end() ? !da->second : ebene && !ebene->sichtbar;
    if (versteckt) aus.anfuegen(PdfWert::verweis(nummer));
    ansichtSetzen(roh, nummer, !versteckt);
  }
  if (alle.size() == 0) return;
  // Replaces the whole entry: without /BaseState groups count as on, so /OFF alone carries the
  // hidden ones, and /Order shows them as a flat list.
  roh.katalogSetzen("/OCProperties",
                    PdfWert::dict({{"/OCGs", alle}, {"/D", PdfWert::dict({{"/Order", alle}, {"/OFF", aus}})}}));
}

namespace {

// The file's list of layers while it changes.
class Ebenenliste {
 public:
  explicit Ebenenliste(PdfRoh& roh)
      : _roh(roh), _alle(roh.dict(roh.katalog()["/OCProperties"])), _vorgabe(roh.dict(_alle["/D"])) {
    _gruppen = roh.array(_alle["/OCGs"]).liste();
    // Only when the entry is missing altogether; an existing list is taken as it stands, even if
    // it is empty.
    if (_alle.istNull()) _gruppen = ungelistete();
    for (const PdfWert& g : _gruppen) _nachName[ebenenName(roh.wert(g, "/Name"))].push_back(g.verweis());
    _sonstAus = _vorgabe["/BaseState"].istName("/OFF");
  }

  bool hat(const std::string& name) const { return _nachName.contains(name); }

  // Answers whether it was missing.
  bool dazu(int gruppe, const std::string& name) {
    // Group numbers are unique in the list. A new one goes to the end of /OCGs and of /Order,
    // where viewers show it; its visibility is left to `sichtbarSetzen`.
    if (std::ranges::find(_gruppen, PdfWert::verweis(gruppe)) != _gruppen.end()) return false;
    _gruppen.push_back(PdfWert::verweis(gruppe));
    _nachName[name].push_back(gruppe);
    PdfWert folge = _roh.array(_vorgabe["/Order"]);
    folge.anfuegen(PdfWert::verweis(gruppe));
    _vorgabe.setzen("/Order", std::move(folge));
    return _geaendert = true;
  }

  // Makes and lists a group if the name has none yet; of several groups the first one stands for
  // the name.
  int gruppe(const std::string& name) {
    if (!hat(name))
      dazu(_roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/OCG")}, {"/Name", PdfWert::text(name)}})), name);
    return _nachName[name].front();
  }

  void sichtbarSetzen(int gruppe, bool sichtbar) {
    const auto eintragen = [&](const char* schluessel, bool drin) {
      std::vector<PdfWert> liste = _roh.array(_vorgabe[schluessel]).liste();
      // The erasing happens on a copy. If the group was already where it belongs, or absent where
      // it should be, the copy is dropped and nothing counts as changed.
      if ((std::erase(liste, PdfWert::verweis(gruppe)) > 0) == drin) return;
      if (drin) liste.push_back(PdfWert::verweis(gruppe));
      _vorgabe.setzen(schluessel, PdfWert::liste(std::move(liste)));
      _geaendert = true;
    };
    ansichtSetzen(_roh, gruppe, sichtbar);
    eintragen(sichtbar ? "/OFF" : "/ON", false);  // some files list all their layers
    // The group is listed only where it differs from the base state. Hiding it in an ordinary file
    // enters it in /OFF; in one with /BaseState /OFF, showing it enters it in /ON, and hiding it
    // just takes it out of there.
    eintragen(_sonstAus ? "/ON" : "/OFF", sichtbar == _sonstAus);
  }

  void sichtbarSetzen(const std::string& name, bool sichtbar) {
    // Groups that share a name are one layer and switch together.
    for (const int n : _nachName[name]) sichtbarSetzen(n, sichtbar);
  }

  // Has to be the last call, since it moves the collected values out of the object. Without
  // changes the catalog stays untouched.
  void schreiben() {
    if (!_geaendert) return;
    _alle.setzen("/OCGs", PdfWert::liste(std::move(_gruppen)));
    _alle.setzen("/D", std::move(_vorgabe));
    _roh.katalogSetzen("/OCProperties", std::move(_alle));
  }

 private:
  // Some files name no layers, though their pages use some. As soon as there is a list, programs hide what is not in
  // it.
  std::vector<PdfWert> ungelistete() {
    // The search has to cover the whole file here, so the restriction to new objects is lifted and
    // put back afterwards.
    const bool nurNeues = std::exchange(_roh.nurNeues, false);
    std::vector<PdfWert> aus;
    for (const auto& [nummer, name] : gruppen(_roh))
      if (nummer < _roh.datei().groesse()) aus.push_back(PdfWert::verweis(nummer));
    _roh.nurNeues = nurNeues;
    return aus;
  }

  PdfRoh& _roh;
  PdfWert _alle, _vorgabe;
  std::vector<PdfWert> _gruppen;
  std::map<std::string, std::vector<int>> _nachName;
  bool _sonstAus = false, _geaendert = false;
};

}  // namespace

void ebenenAendern(PdfRoh& roh, const Ebenen& alt, const Ebenen& neu) {
  // Built before the search is narrowed to new objects, and before groups from new pages are added
  // to it.
  Ebenenliste liste(roh);
  roh.nurNeues = true;
  std::set<std::string> mitgebracht;
  // Groups that came along with new pages are not in the list yet; their names are kept for the
  // visibility below.
  for (const auto& [nummer, name] : gruppen(roh))
    if (liste.dazu(nummer, name)) mitgebracht.insert(name);
  for (const int n : roh.mitSchluessel("/OstrelEbene")) {
    const std::string name = getrimmt(roh.wert(roh.objekt(n), "/OstrelEbene").text());
    const Ebene* ebene = ebeneIn(neu, name);
    // The group is filed under the layer's own `name`, even if the mark used another one that
    // `heisst` accepts.
    if (!name.empty()) roh.setzen(n, "/OC", PdfWert::verweis(liste.gruppe(ebene ? ebene->name : name)));
  }
  for (const Ebene& e : neu) {
    const Ebene* vorher = ebeneIn(alt, e.name);
    if (!vorher) liste.gruppe(e.name);
    const bool geaendert = vorher ? vorher->sichtbar != e.sichtbar : !e.sichtbar;
    // Unchanged layers are left alone, with one exception: if "Plan" was hidden and stays so, but
    // a new page brought another group "Plan", that group has to be hidden too.
    if (geaendert || (!e.sichtbar && mitgebracht.contains(e.name))) liste.sichtbarSetzen(e.name, e.sichtbar);
  }
  liste.schreiben();
}

namespace {

// All objects to which the pages lead.
std::set<int> vonSeitenErreicht(const PdfObjekte& roh) {
  std::set<int> aus;
  // An explicit stack instead of recursion, as chains of objects can be long. Numbers already in
  // `aus` are not followed again, which ends cycles such as page and parent.
  std::vector<PdfWert> offen;
  const auto dazu = [&](int n) {
    if (n != 0 && aus.insert(n).second) offen.push_back(roh.objekt(n));
  };
  // Starts from the pages and not from the catalog: being listed in /OCProperties is no use of a
  // group.
  for (const int seite : roh.seitenNummern()) dazu(seite);
  while (!offen.empty()) {
    const PdfWert w = std::move(offen.back());
    offen.pop_back();
    if (w.istVerweis()) dazu(w.verweis());
    for (const PdfWert& teil : w.liste()) offen.push_back(teil);
    if (!w.istDict() && !w.istStrom()) continue;
    for (const auto& [schluessel, teil] : w.eintraege())
      if (teil.istVerweis() || teil.istListe() || teil.istDict()) offen.push_back(teil);
  }
  return aus;
}

PdfWert ohneGruppen(const PdfObjekte& roh, PdfWert wert, const std::set<int>& weg, int tiefe = 0) {
  constexpr int tiefste = 30;
  if (tiefe > tiefste) return {};
  // A list behind a reference is taken in directly, to be filtered here. Dictionaries behind
  // references stay references and are not searched.
  if (const PdfWert ziel = wert.istVerweis() ? roh.aufloesen(wert) : PdfWert(); ziel.istListe()) wert = ziel;
  if (wert.istListe()) {
    std::vector<PdfWert> bleibt;
    for (const PdfWert& teil : wert.liste())
      if (!weg.contains(teil.verweis())) bleibt.push_back(ohneGruppen(roh, teil, weg, tiefe + 1));
    return PdfWert::liste(std::move(bleibt));
  }
  if (wert.istDict())
    for (const auto& [schluessel, teil] : std::vector(wert.eintraege()))
      wert.setzen(schluessel, ohneGruppen(roh, teil, weg, tiefe + 1));
  return wert;
}

}  // namespace

void ungenutzteEbenenEntfernen(PdfRoh& roh) {
  PdfWert alle = roh.dict(roh.katalog()["/OCProperties"]);
  if (alle.istNull()) return;
  std::set<int> weg = nummern(roh.array(alle["/OCGs"]));
  weg.erase(0);  // what is no reference
  const size_t vorher = weg.size();
  for (const int n : vonSeitenErreicht(roh)) weg.erase(n);
  if (weg.empty()) return;
  // If no page uses a listed group, the whole entry goes instead of leaving empty lists.
  if (weg.size() == vorher) return roh.katalogSetzen("/OCProperties", {});
  // /D may be an object of its own, which `ohneGruppen` would not enter; resolved and set
  // directly, it is filtered along with the rest.
  alle.setzen("/D", roh.dict(alle["/D"]));
  roh.katalogSetzen("/OCProperties", ohneGruppen(roh, std::move(alle), weg));
}

void ebenenUmbenennen(PdfRoh& roh, const Ebenen& ebenen) {
  if (!umbenannt(ebenen)) return;
  for (const Ebenengruppe& g : ebenengruppen(roh)) {
    const Ebene* e = ebeneIn(ebenen, g.name);
    // A group with the number 0 has no object of its own to write to. Groups that share the old
    // name all get the new title.
    if (g.nummer != 0 && e && e->titel() != g.name) roh.setzen(g.nummer, "/Name", PdfWert::text(e->titel()));
  }
}

void ebenenDazu(PdfRoh& roh, const std::vector<Ebenengruppe>& neue) {
  Ebenenliste liste(roh);
  for (const Ebenengruppe& g : neue)
    if (liste.dazu(g.nummer, g.name)) liste.sichtbarSetzen(g.nummer, g.sichtbar);
  liste.schreiben();
}

}  // namespace ostrel
