/*
 * Removes, renumbers or writes out the named places of a PDF. Ziele loads both stores of names,
 * the caller changes the pairs in memory, and schreiben puts them back as a whole. Links are
 * handled apart from that: zieleAendern walks the objects and hands each place to a callback,
 * which answers with a new value or with nothing to keep the old one. Renaming must do both with
 * the same map, or links would ask for names that are gone.
 */
#include "data/pdf_roh/dokument/pdf_zielnamen.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/datei/pdf_ziele.h"

namespace ostrel {

namespace {

using Namen = std::unordered_map<std::string, std::string>;  // old and new ones

// Old files have a dictionary of names, newer ones a tree of strings. Both can be there.
struct Ziele {
  std::vector<std::pair<PdfWert, PdfWert>> baum;
  std::vector<PdfWert::Eintrag> alte;

  explicit Ziele(const PdfObjekte& roh)
      : baum(baumEintraege(roh, roh.dict(roh.katalog()["/Names"])["/Dests"], "/Names")),
        alte(roh.dict(roh.katalog()["/Dests"]).eintraege()) {}

  // The tree comes back as a single node with its pairs in the order of `baum`, so a caller that
  // changes names must keep them sorted. An empty store gets null, which in a PDF means the same
  // as no entry.
  void schreiben(PdfRoh& roh) const {
    std::vector<PdfWert> liste;
    for (const auto& [name, ziel] : baum) liste.insert(liste.end(), {name, ziel});
    if (PdfWert namen = roh.katalog()["/Names"]; roh.dict(namen).hat("/Dests")) {
      dortAendern(roh, namen, [&](PdfWert& n) {
        n.setzen("/Dests", liste.empty() ? PdfWert() : PdfWert::dict({{"/Names", PdfWert::liste(liste)}}));
      });
      roh.katalogSetzen("/Names", std::move(namen));
    }
    roh.katalogSetzen("/Dests", alte.empty() ? PdfWert() : PdfWert::dict(alte));
  }
};

bool istNummer(std::string_view name) {
  return std::ranges::all_of(name, [](char c) { return c >= '0' && c <= '9'; });
}

// At least six digits, so that 000009 stands before 000010, where a plain 10 would come before 9.
std::string nummer(size_t n) {  // the names of a tree are sorted as texts
  const std::string ziffern = std::to_string(n);
  return std::string(ziffern.size() < 6 ? 6 - ziffern.size() : 0, '0') + ziffern;
}

// What a place becomes; nothing when it stays as it is.
using Zielwechsel = std::function<std::optional<PdfWert>(const PdfWert& ziel)>;

// Where links, bookmarks and actions name a place. Answers whether one changed.
bool zieleAendern(PdfWert& wert, const Zielwechsel& wechsel, int tiefe = 0) {
  constexpr int tiefste = 30;
  if (tiefe > tiefste) return false;
  bool da = false;
  if (wert.istListe()) {
    for (size_t i = 0; i < wert.size(); ++i)
      if (PdfWert teil = wert[i]; zieleAendern(teil, wechsel, tiefe + 1)) {
        wert.listeAendern()[i] = std::move(teil);
        da = true;
      }
    return da;
  }
  if (!wert.istDict() && !wert.istStrom()) return false;
  // Walks a copy of the entries, as setzen changes the dictionary on the way.
  for (const auto& [schluessel, alt] : std::vector(wert.eintraege())) {
    std::optional<PdfWert> neu;
    // /D is a place in this file when /S /GoTo stands beside it. With /GoToR it lies in another
    // file, and elsewhere it can be a dash pattern.
    if (schluessel == "/Dest" || (schluessel == "/D" && wert["/S"].istName("/GoTo"))) neu = wechsel(alt);
    // Goes inside only where the callback left the value alone, so a place just written is not
    // changed again.
    if (PdfWert darin = alt; !neu && zieleAendern(darin, wechsel, tiefe + 1)) neu = std::move(darin);
    if (!neu) continue;
    wert.setzen(schluessel, std::move(*neu));
    da = true;
  }
  return da;
}

void zieleAendern(PdfRoh& roh, const Zielwechsel& wechsel) {
  std::set<int> stellen;
  for (const char* k : {"/Dest", "/D"})
    for (const int n : roh.mitSchluessel(k)) stellen.insert(n);
  for (const int n : stellen)
    if (PdfWert objekt = roh.objekt(n); zieleAendern(objekt, wechsel)) roh.setzen(n, std::move(objekt));
}

// The place with its page as an object, if it counts it.
std::optional<PdfWert> mitSeite(PdfWert ziel, const std::vector<int>& seiten) {
  // With [3 /Fit] the fourth page of `seiten` takes the place of the 3, and /Fit stays. A place
  // that already names its page as an object, or a number outside the list, gives nothing.
  const std::optional<int64_t> n = ziel.istListe() ? ziel[0].ganz() : std::nullopt;
  if (!n || *n < 0 || *n >= std::ssize(seiten)) return std::nullopt;
  ziel.listeAendern()[0] = PdfWert::verweis(seiten[size_t(*n)]);
  return ziel;
}

}  // namespace

void zielnamenTilgen(PdfRoh& roh, const std::unordered_set<int>& seiten) {
  const auto verloren = [&](const auto& eintrag) {
    const PdfWert dort = roh.aufloesen(eintrag.second);
    return seiten.contains(roh.array(dort.istDict() ? dort["/D"] : dort)[0].verweis());
  };
  Ziele ziele(roh);
  // The plus cleans both stores; with || the second would be skipped once the first had lost a
  // name.
  if (std::erase_if(ziele.baum, verloren) + std::erase_if(ziele.alte, verloren) > 0) ziele.schreiben(roh);
}

bool zielnamenSagenEtwas(const PdfObjekte& roh) {
  const Ziele ziele(roh);
  return !std::ranges::all_of(ziele.baum, [&](const auto& z) { return istNummer(roh.aufloesen(z.first).bytes()); }) ||
         !std::ranges::all_of(ziele.alte, [](const auto& z) { return istNummer(std::string_view(z.first).substr(1)); });
}

void zielnamenErsetzen(PdfRoh& roh) {
  if (!zielnamenSagenEtwas(roh)) return;
  Ziele ziele(roh);
  Namen namen;
  // The size is read before the insertion, so the first name gets 000001. Tree names are numbered
  // first and in their order, which keeps them sorted. A name that is in both stores gets one
  // number.
  const auto neu = [&](const std::string& alt) {
    return namen.try_emplace(alt, nummer(namen.size() + 1)).first->second;
  };
  for (auto& [name, ziel] : ziele.baum) name = PdfWert::bytes(neu(roh.aufloesen(name).bytes()));
  for (auto& [name, ziel] : ziele.alte) name = "/" + neu(name.substr(1));
  ziele.schreiben(roh);
  zieleAendern(roh, [&](const PdfWert& alt) -> std::optional<PdfWert> {
    const auto name = namen.find(alt.istName() ? alt.name().substr(1) : alt.bytes());
    if (name == namen.end()) return std::nullopt;
    // Names look in the old dictionary and strings in the tree, so each must stay of its kind.
    return alt.istName() ? PdfWert::name("/" + name->second) : PdfWert::bytes(name->second);
  });
}

void zielnamenAufloesen(PdfRoh& roh, bool fremdeBleiben) {
  const std::vector<int> seiten = roh.seitenNummern();
  const std::unordered_set<int> da(seiten.begin(), seiten.end());
  PdfZiele ziele(roh);
  zieleAendern(roh, [&](const PdfWert& wert) -> std::optional<PdfWert> {
    const PdfWert alt = roh.aufloesen(wert);
    if (!alt.istName() && !alt.istZeichenkette()) return mitSeite(alt, seiten);
    PdfWert ziel = ziele.ausgeschrieben(alt);
    if (auto gezaehlt = mitSeite(ziel, seiten)) ziel = std::move(*gezaehlt);
    if (da.contains(ziel[0].verweis())) return ziel;
    // Nothing leaves the link as it was; null takes its place away.
    return fremdeBleiben ? std::nullopt : std::optional(PdfWert());
  });
}

void seitenzahlenAufloesen(PdfRoh& roh) {
  const std::vector<int> seiten = roh.seitenNummern();
  zieleAendern(roh, [&](const PdfWert& wert) { return mitSeite(roh.aufloesen(wert), seiten); });
  Ziele ziele(roh);
  bool anders = false;
  // A place may be a dictionary around the list. Then /D alone changes and its other entries stay.
  const auto nennen = [&](PdfWert& wert) {
    PdfWert ziel = roh.aufloesen(wert);
    auto neu = mitSeite(ziel.istDict() ? roh.aufloesen(ziel["/D"]) : ziel, seiten);
    if (!neu) return;
    if (ziel.istDict()) ziel.setzen("/D", std::move(*neu));
    wert = ziel.istDict() ? std::move(ziel) : std::move(*neu);
    anders = true;
  };
  for (auto& [name, ziel] : ziele.baum) nennen(ziel);
  for (auto& [name, ziel] : ziele.alte) nennen(ziel);
  if (anders) ziele.schreiben(roh);
}

}  // namespace ostrel
