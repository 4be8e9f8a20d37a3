#include "data/pdf_roh/formular/pdf_feldnamen.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>
#include <utility>

#include "data/pdf_roh/formular/pdf_skripte.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Namen = std::map<std::string, std::string>;  // of all fields: as they were, and as they are now

// Some programs write a name with points into one field. What stands before the first one is what counts.
std::string anfang(const std::string& name) { return name.substr(0, name.find('.')); }

// That of the field, or of the nearest one above it that is known.
std::optional<std::string> neuerName(const std::string& name, const Namen& namen) {
  for (size_t ende = name.size(); ende != std::string::npos && ende > 0; ende = name.rfind('.', ende - 1))
    if (const auto neu = namen.find(name.substr(0, ende)); neu != namen.end()) return neu->second + name.substr(ende);
  return {};
}

// Sums may name their fields in one string, with commas between them.
std::optional<std::string> neueNamen(const std::string& text, const Namen& namen) {
  if (auto neu = neuerName(text, namen)) return neu;
  std::vector<std::string> teile = geteilt(text, ",");
  for (std::string& teil : teile) {
    const std::string name = getrimmt(teil);
    const auto neu = teile.size() > 1 ? neuerName(name, namen) : std::nullopt;
    if (!neu) return {};
    teil.replace(teil.find(name), name.size(), *neu);
  }
  return verbunden(teile, ",");
}

// Field names stand in scripts as quoted strings, whole or followed by the names below them.
std::string umbenannt(const std::string& skript, const Namen& namen) {
  std::string aus;
  size_t fertig = 0;
  for (size_t i = 0; (i = skript.find_first_of("\"'", i)) != std::string::npos; ++i) {
    const size_t ende = skript.find(skript[i], i + 1);
    if (ende == std::string::npos) continue;
    const auto neu = neueNamen(skript.substr(i + 1, ende - i - 1), namen);
    if (!neu) continue;
    aus += skript.substr(fertig, i + 1 - fertig) + *neu;
    fertig = i = ende;
  }
  return aus + skript.substr(fertig);
}

// In all actions within the value; what is an object of its own comes by itself. Whether anything changed.
bool anpassen(const PdfRoh& roh, PdfWert& wert, const Namen& namen, int tiefe = 8) {
  if (tiefe == 0) return false;
  bool anders = false;
  if (wert.istListe()) {
    for (PdfWert& teil : wert.listeAendern()) anders = anpassen(roh, teil, namen, tiefe - 1) || anders;
    return anders;
  }
  if (!wert.istDict()) return false;
  if (const auto skript = skriptText(roh, wert)) {
    std::string neu = umbenannt(*skript, namen);
    anders = neu != *skript;
    if (anders) wert.setzen("/JS", PdfWert::text(std::move(neu)));
  }
  for (auto [schluessel, teil] : PdfWert(wert).eintraege()) {
    if (!anpassen(roh, teil, namen, tiefe - 1)) continue;
    wert.setzen(schluessel, std::move(teil));
    anders = true;
  }
  return anders;
}

constexpr const char* MARKE = "/OstrelBarcode";

// Barcodes list the fields that they hold, one a line below their kind.
void codeUmbenennen(PdfRoh& roh, int code, const Namen& namen) {
  std::vector<std::string> zeilen = geteilt(roh.wert(roh.objekt(code), MARKE).text(), "\n");
  for (size_t i = 1; i < zeilen.size(); ++i) zeilen[i] = neuerName(zeilen[i], namen).value_or(zeilen[i]);
  roh.setzen(code, MARKE, PdfWert::text(verbunden(zeilen, "\n")));
}

void codesUmbenennen(PdfRoh& roh, const Namen& namen) {
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  const std::vector<int> codes = roh.mitSchluessel(MARKE);
  roh.nurNeues = nurNeues;
  for (const int n : codes) codeUmbenennen(roh, n, namen);
}

std::string nameVon(const PdfObjekte& roh, int feld) { return roh.wert(roh.objekt(feld), "/T").text(); }

// Gives those of the fields whose names are taken free ones, which are not in `eigene` either.
Namen freimachen(PdfRoh& roh, const std::vector<int>& felder, std::set<std::string> besetzt,
                 const std::set<std::string>& eigene) {
  Namen namen;
  for (const int f : felder) {
    const std::string ganz = nameVon(roh, f), alt = anfang(ganz);
    if (alt.empty() || (!besetzt.contains(alt) && !namen.contains(alt))) continue;
    if (!namen.contains(alt)) {
      std::string neu;
      for (int n = 2; neu.empty() || besetzt.contains(neu) || eigene.contains(neu); ++n)
        neu = alt + "_" + std::to_string(n);
      besetzt.insert(neu);
      namen[alt] = neu;
    }
    roh.setzen(f, "/T", PdfWert::text(namen[alt] + ganz.substr(alt.size())));
  }
  return namen;
}

// ---------------------------------------------------------------- forms that others have put together

// The field, those below it, and the objects that hold their actions.
void feldobjekte(const PdfObjekte& roh, int feld, std::set<int>& aus) {
  if (feld == 0 || !aus.insert(feld).second) return;
  const PdfWert f = roh.objekt(feld);
  aus.insert(f["/AA"].verweis());
  for (const auto& [_, aktion] : roh.dict(f["/AA"]).eintraege()) aus.insert(aktion.verweis());
  for (const PdfWert& kind : roh.array(f["/Kids"]).liste()) feldobjekte(roh, kind.verweis(), aus);
}

// In these fields alone.
void mitEigenenNamen(PdfRoh& roh, const std::vector<int>& felder, const Namen& namen) {
  std::set<int> objekte;
  for (const int f : felder) feldobjekte(roh, f, objekte);
  objekte.erase(0);
  for (const int n : objekte) {
    if (PdfWert objekt = roh.objekt(n); anpassen(roh, objekt, namen)) roh.setzen(n, std::move(objekt));
    if (roh.objekt(n).hat(MARKE)) codeUmbenennen(roh, n, namen);
  }
}

int oberstes(const PdfObjekte& roh, int feld) {
  constexpr int laengsteKette = 256;
  for (int i = 0; i < laengsteKette; ++i) {
    const int eltern = roh.objekt(feld)["/Parent"].verweis();
    if (eltern == 0 || roh.objekt(eltern).istNull()) break;
    feld = eltern;
  }
  return feld;
}

// The topmost fields of each form: where a page has names that an earlier one had, the next begins.
std::vector<std::vector<int>> formulareVon(const PdfObjekte& roh) {
  std::vector<std::vector<int>> aus(1);
  std::set<std::string> namen;
  std::unordered_set<int> gesehen;
  for (const int seite : roh.seitenNummern()) {
    std::vector<int> neue;
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste())
      if (a.verweis() != 0 && roh.wert(a, "/Subtype").istName("/Widget"))
        if (const int n = oberstes(roh, a.verweis()); gesehen.insert(n).second) neue.push_back(n);
    if (std::ranges::any_of(neue, [&](int n) { return namen.contains(nameVon(roh, n)); })) {
      aus.emplace_back();
      namen.clear();
    }
    for (const int n : neue) {
      aus.back().push_back(n);
      if (const std::string name = nameVon(roh, n); !name.empty()) namen.insert(name);
    }
  }
  return aus;
}

// Whether somebody else has filled in one of them: a field says something else than the one of its name.
bool verschiedene(const PdfObjekte& roh, const std::vector<std::vector<int>>& formulare) {
  std::map<std::string, std::string> werte;
  for (const std::vector<int>& felder : formulare)
    for (const int n : felder) {
      const PdfWert feld = roh.objekt(n), art = roh.wert(feld, "/FT");
      const std::string wert = getrimmt(roh.wert(feld, "/V").text());
      if (wert.empty() || (!art.istName("/Tx") && !art.istName("/Ch"))) continue;
      if (werte.try_emplace(nameVon(roh, n), wert).first->second != wert) return true;
    }
  return false;
}

void gleichnamigeTrennen(PdfRoh& roh) {
  const std::vector<std::vector<int>> formulare = formulareVon(roh);
  if (formulare.size() < 2 || !verschiedene(roh, formulare)) return;
  std::set<std::string> alle, besetzt;
  for (const std::vector<int>& felder : formulare)
    for (const int n : felder) alle.insert(anfang(nameVon(roh, n)));
  for (const std::vector<int>& felder : formulare) {
    if (const Namen namen = freimachen(roh, felder, besetzt, alle); !namen.empty())
      mitEigenenNamen(roh, felder, namen);
    for (const int n : felder) besetzt.insert(anfang(nameVon(roh, n)));
    alle.insert(besetzt.begin(), besetzt.end());
  }
}

// "Summe+1" and "1.Summe" are copies of "Summe" that still count the fields of the first form.
void umbenannteRechnenLassen(PdfRoh& roh) {
  const std::vector<int> felder = oberfelder(roh);
  std::set<std::string> alle;
  for (const int n : felder) alle.insert(nameVon(roh, n));
  std::map<std::string, std::pair<std::vector<int>, Namen>> kopien;  // by what their names have more
  const auto zahl = [](const std::string& text) {
    return !text.empty() && text.find_first_not_of("0123456789") == std::string::npos;
  };
  for (const int n : felder) {
    const std::string name = nameVon(roh, n);
    const size_t plus = name.rfind('+');
    if (plus != std::string::npos && zahl(name.substr(plus + 1)) && alle.contains(name.substr(0, plus))) {
      auto& [hier, namen] = kopien[name.substr(plus)];
      hier.push_back(n);
      namen[name.substr(0, plus)] = name;
    }
    if (!zahl(name)) continue;
    Namen namen;
    const std::vector<PdfWert> kinder = roh.array(roh.objekt(n)["/Kids"]).liste();
    for (const PdfWert& k : kinder)
      if (const std::string kind = roh.wert(k, "/T").text(); alle.contains(kind)) namen[kind] = name + "." + kind;
    if (!namen.empty() && namen.size() == kinder.size()) kopien[name + "."] = {{n}, std::move(namen)};
  }
  for (const auto& [_, kopie] : kopien) mitEigenenNamen(roh, kopie.first, kopie.second);
}

}  // namespace

std::vector<int> oberfelder(const PdfObjekte& roh) {
  std::vector<int> aus;
  std::unordered_set<int> gesehen;
  const auto dazu = [&](int n) {
    if (n != 0 && gesehen.insert(n).second) aus.push_back(n);
  };
  for (const PdfWert& f : roh.array(roh.dict(roh.katalog()["/AcroForm"])["/Fields"]).liste()) dazu(f.verweis());
  constexpr int laengsteKette = 256;
  for (const int seite : roh.seitenNummern()) {
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) {
      if (!roh.wert(a, "/Subtype").istName("/Widget")) continue;
      int n = a.verweis();
      for (int i = 0; i < laengsteKette && !gesehen.contains(n); ++i) {
        const int eltern = roh.objekt(n)["/Parent"].verweis();
        if (eltern == 0 || roh.objekt(eltern).istNull()) break;
        n = eltern;
      }
      dazu(n);
    }
  }
  return aus;
}

void feldnamenFreimachen(PdfRoh& roh, const std::set<std::string>& vergeben) {
  std::set<std::string> besetzt;
  for (const std::string& name : vergeben) besetzt.insert(anfang(name));
  const std::vector<int> felder = oberfelder(roh);
  std::set<std::string> eigene;
  for (const int f : felder) eigene.insert(anfang(nameVon(roh, f)));

  Namen namen = freimachen(roh, felder, besetzt, eigene);
  if (namen.empty()) return;
  for (const std::string& name : eigene)
    if (!name.empty()) namen.try_emplace(name, name);
  skripteUmbenennen(roh, namen);
  codesUmbenennen(roh, namen);
}

void formulareTrennen(PdfRoh& roh) {
  if (roh.dict(roh.katalog()["/AcroForm"]).istNull()) return;
  gleichnamigeTrennen(roh);
  umbenannteRechnenLassen(roh);
}

void skripteUmbenennen(PdfRoh& roh, const Namen& namen) {
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  const std::vector<int> mitSkript = roh.mitSchluessel("/JS");
  roh.nurNeues = nurNeues;
  for (const int n : mitSkript)
    if (PdfWert objekt = roh.objekt(n); anpassen(roh, objekt, namen)) roh.setzen(n, std::move(objekt));
}

}  // namespace ostrel
