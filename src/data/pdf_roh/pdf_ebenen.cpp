/*
 * Reads and writes the optional content groups of a PDF as a list of named layers. Group objects
 * are found by scanning the file, while the catalog's /OCProperties says which of them are listed
 * and which are hidden. `ebenenZuordnen` has to run before `ebenenSchreiben`, which lists only
 * groups that already exist and builds /OCProperties anew. `ebenenAendern` instead edits the entry
 * that the file has: `Ebenenliste` works on copies and puts them back at the end, if anything
 * changed. Group names are trimmed, and an empty one counts as "Ebene".
 */
#include "data/pdf_roh/pdf_ebenen.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "grund/text.h"

namespace ostrel {
namespace {

std::string ebenenName(const PdfWert& name) {
  std::string text = getrimmt(name.text());
  return text.empty() ? "Ebene" : text;
}

std::set<int> nummern(const PdfWert& verweise) {
  std::set<int> aus;
  for (const PdfWert& v : verweise.liste()) aus.insert(v.verweis());
  return aus;
}

// All groups of the file with their names, also those that came along with pages.
std::vector<std::pair<int, std::string>> gruppen(const PdfRoh& roh) {
  std::vector<std::pair<int, std::string>> aus;
  for (const int n : roh.mitSchluessel("/Name")) {
    const PdfWert gruppe = roh.objekt(n);
    // Other objects may carry a /Name as well, so the type decides.
    if (roh.wert(gruppe, "/Type").istName("/OCG")) aus.emplace_back(n, ebenenName(roh.wert(gruppe, "/Name")));
  }
  return aus;
}

}  // namespace

Ebenen ebenenAus(const PdfObjekte& roh) {
  const PdfWert alle = roh.dict(roh.katalog()["/OCProperties"]);
  const PdfWert vorgabe = roh.dict(alle["/D"]);
  const bool sonstAus = vorgabe["/BaseState"].istName("/OFF");
  // Only the list that contradicts the base state matters: /ON if groups are off by default,
  // otherwise /OFF.
  const std::set<int> ausnahmen = nummern(roh.array(vorgabe[sonstAus ? "/ON" : "/OFF"]));

  Ebenen ebenen;
  std::unordered_map<std::string, size_t> orte;
  for (const PdfWert& verweis : roh.array(alle["/OCGs"]).liste()) {
    const PdfWert name = roh.wert(verweis, "/Name");
    if (!name.istZeichenkette()) continue;
    const bool ausnahme = verweis.istVerweis() && ausnahmen.contains(verweis.verweis());
    // With the default on, a group in /OFF gives true == false, hidden; with the default off, one
    // in /ON gives true == true, visible.
    const bool sichtbar = ausnahme == sonstAus;
    const std::string text = ebenenName(name);
    // The size before the push is the index that a new layer is about to get.
    const auto [ort, neu] = orte.try_emplace(text, ebenen.size());
    if (neu)
      ebenen.push_back({text, sichtbar});
    else
      ebenen[ort->second].sichtbar |= sichtbar;  // groups that share a name are one layer
  }
  return ebenen;
}

void ebenenZuordnen(PdfRoh& roh, const std::vector<std::string>& namen) {
  std::map<std::string, int> nachName;
  // Where groups share a name, the first one found takes the annotations.
  for (const auto& [nummer, name] : gruppen(roh)) nachName.try_emplace(name, nummer);
  const auto gruppe = [&](const std::string& name) {
    const auto [ort, neu] = nachName.try_emplace(name, 0);
    if (neu) ort->second = roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/OCG")}, {"/Name", PdfWert::text(name)}}));
    return ort->second;
  };
  // Listed names come first, so that their groups are made in list order, also for layers without
  // annotations.
  for (const std::string& name : namen)
    if (const std::string text = getrimmt(name); !text.empty()) gruppe(text);
  for (const int n : roh.mitSchluessel("/OstrelEbene")) {
    const std::string name = getrimmt(roh.wert(roh.objekt(n), "/OstrelEbene").text());
    if (!name.empty()) roh.setzen(n, "/OC", PdfWert::verweis(gruppe(name)));
  }
}

void ebenenSchreiben(PdfRoh& roh, const Ebenen& ebenen) {
  if (ebenen.empty()) return;
  std::set<std::string> versteckt;
  for (const Ebene& e : ebenen)
    if (!e.sichtbar) versteckt.insert(e.name);
  PdfWert alle = PdfWert::liste({}), aus = PdfWert::liste({});
  for (const auto& [nummer, name] : gruppen(roh)) {
    alle.anfuegen(PdfWert::verweis(nummer));
    // Groups that `ebenen` does not mention are listed too and stay visible.
    if (versteckt.contains(name)) aus.anfuegen(PdfWert::verweis(nummer));
  }
  if (alle.size() == 0) return;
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
    for (const PdfWert& g : _gruppen) _nachName[ebenenName(roh.wert(g, "/Name"))].push_back(g.verweis());
    _sonstAus = _vorgabe["/BaseState"].istName("/OFF");
  }

  bool hat(const std::string& name) const { return _nachName.contains(name); }

  void dazu(int gruppe, const std::string& name) {
    // A group that is listed already keeps its place and its visibility.
    if (std::ranges::find(_gruppen, PdfWert::verweis(gruppe)) != _gruppen.end()) return;
    _gruppen.push_back(PdfWert::verweis(gruppe));
    _nachName[name].push_back(gruppe);
    PdfWert folge = _roh.array(_vorgabe["/Order"]);
    folge.anfuegen(PdfWert::verweis(gruppe));
    _vorgabe.setzen("/Order", std::move(folge));
    _geaendert = true;
  }

  int gruppe(const std::string& name) {
    if (!hat(name))
      dazu(_roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/OCG")}, {"/Name", PdfWert::text(name)}})), name);
    // `dazu` has filled the entry by now, so front() has an element.
    return _nachName[name].front();
  }

  // Applies to all groups of that name. Their references are first taken out of the exception
  // list, then put back only if the wish contradicts the base state: to hide with the default on,
  // false == false appends them to /OFF.
  void sichtbarSetzen(const std::string& name, bool sichtbar) {
    const char* ausnahmen = _sonstAus ? "/ON" : "/OFF";
    std::vector<PdfWert> liste = _roh.array(_vorgabe[ausnahmen]).liste();
    for (const int n : _nachName[name]) std::erase(liste, PdfWert::verweis(n));
    if (sichtbar == _sonstAus)
      for (const int n : _nachName[name]) liste.push_back(PdfWert::verweis(n));
    if (liste == _roh.array(_vorgabe[ausnahmen]).liste()) return;
    _vorgabe.setzen(ausnahmen, PdfWert::liste(std::move(liste)));
    _geaendert = true;
  }

  // Moves the members out, so it has to be the last call on this object.
  void schreiben() {
    if (!_geaendert) return;
    _alle.setzen("/OCGs", PdfWert::liste(std::move(_gruppen)));
    _alle.setzen("/D", std::move(_vorgabe));
    _roh.katalogSetzen("/OCProperties", std::move(_alle));
  }

 private:
  PdfRoh& _roh;
  PdfWert _alle, _vorgabe;
  std::vector<PdfWert> _gruppen;
  std::map<std::string, std::vector<int>> _nachName;
  bool _sonstAus = false, _geaendert = false;
};

}  // namespace

void ebenenAendern(PdfRoh& roh, const Ebenen& alt, const Ebenen& neu) {
  Ebenenliste liste(roh);
  const auto da = [](const Ebenen& ebenen, const std::string& name) {
    const auto e = std::ranges::find(ebenen, name, &Ebene::name);
    return e == ebenen.end() ? nullptr : &*e;
  };
  roh.nurNeues = true;
  const std::vector<std::pair<int, std::string>> mitgebracht = gruppen(roh);
  // These join before the annotations are looked at, so that a layer of the same name uses the
  // group that came along instead of getting another.
  for (const auto& [nummer, name] : mitgebracht) liste.dazu(nummer, name);
  for (const int n : roh.mitSchluessel("/OstrelEbene")) {
    const std::string name = getrimmt(roh.wert(roh.objekt(n), "/OstrelEbene").text());
    if (!name.empty()) roh.setzen(n, "/OC", PdfWert::verweis(liste.gruppe(name)));
  }
  for (const Ebene& e : neu) {
    const Ebene* vorher = da(alt, e.name);
    if (!vorher) liste.gruppe(e.name);
    // `vorher` can be null only where this is true, so the comparison below never follows a null
    // pointer.
    const bool dazugekommen =
        !vorher || std::ranges::find(mitgebracht, e.name, [](const auto& g) { return g.second; }) != mitgebracht.end();
    // A layer known from `alt` that brought no groups is touched only if its visibility differs;
    // otherwise the file's own setting stands.
    if (dazugekommen ? !e.sichtbar : vorher->sichtbar != e.sichtbar) liste.sichtbarSetzen(e.name, e.sichtbar);
  }
  liste.schreiben();
}

}  // namespace ostrel
