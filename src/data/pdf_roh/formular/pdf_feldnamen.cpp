#include "data/pdf_roh/formular/pdf_feldnamen.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>
#include <utility>

#include "data/modell/formular/formular_skripte.h"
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
void feldobjekte(const PdfObjekte& roh, int feld, std::set<int>& aus, int tiefe = 0) {
  constexpr int TIEFSTE = 100;
  if (feld == 0 || tiefe > TIEFSTE || !aus.insert(feld).second) return;
  const PdfWert f = roh.objekt(feld);
  aus.insert(f["/AA"].verweis());
  for (const auto& [_, aktion] : roh.dict(f["/AA"]).eintraege()) aus.insert(aktion.verweis());
  for (const PdfWert& kind : roh.array(f["/Kids"]).liste()) feldobjekte(roh, kind.verweis(), aus, tiefe + 1);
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

// Some programs call the copies "Summe+1" or "1.Summe".
std::string ohneZusatz(const std::string& name) {
  const auto zahl = [](const std::string& text) {
    return !text.empty() && text.find_first_not_of("0123456789") == std::string::npos;
  };
  const size_t punkt = name.find('.'), plus = name.rfind('+');
  if (punkt != std::string::npos && zahl(name.substr(0, punkt))) return name.substr(punkt + 1);
  return plus != std::string::npos && zahl(name.substr(plus + 1)) ? name.substr(0, plus) : name;
}

struct Einzelformular {
  std::vector<int> felder{};
  Namen namen{};  // of the fields: as their form called them, and as they are called now
};

// Where a page has names that an earlier one had, the next form begins.
std::vector<Einzelformular> einzelformulare(const PdfObjekte& roh) {
  std::vector<Einzelformular> aus(1);
  std::unordered_set<int> gesehen;
  for (const int seite : roh.seitenNummern()) {
    Einzelformular hier;
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) {
      const PdfWert widget = roh.dict(a);
      if (!roh.wert(widget, "/Subtype").istName("/Widget")) continue;
      const int feld = widget.hat("/T") ? a.verweis() : widget["/Parent"].verweis();
      if (feld == 0 || !gesehen.insert(feld).second) continue;
      hier.felder.push_back(feld);
      const std::string name = roh.feldname(widget);
      hier.namen.try_emplace(ohneZusatz(name), name);
    }
    if (std::ranges::any_of(hier.namen, [&](const auto& n) { return aus.back().namen.contains(n.first); }))
      aus.emplace_back();
    aus.back().felder.insert(aus.back().felder.end(), hier.felder.begin(), hier.felder.end());
    aus.back().namen.merge(hier.namen);
  }
  return aus;
}

std::string rechenskript(const PdfObjekte& roh, int feld) {
  return skriptText(roh, roh.wert(roh.dict(roh.objekt(feld)["/AA"]), "/C")).value_or("");
}

// Whether different people have filled them in, or copies still calculate with the very fields of the first one.
bool verschiedene(const PdfObjekte& roh, const std::vector<Einzelformular>& formulare) {
  std::map<std::string, std::string> werte, skripte;
  for (const Einzelformular& f : formulare)
    for (const int n : f.felder) {
      const PdfWert feld = roh.objekt(n), art = roh.geerbt(feld, "/FT");
      const std::string name = roh.feldname(feld), wert = getrimmt(roh.wert(feld, "/V").text());
      if (const std::string skript = rechenskript(roh, n); !skript.empty()) {
        const auto vorbild = skripte.find(ohneZusatz(name));
        if (vorbild != skripte.end() && vorbild->first != name && vorbild->second == skript) return true;
        skripte.try_emplace(name, skript);
      }
      if (wert.empty() || (!art.istName("/Tx") && !art.istName("/Ch"))) continue;
      if (werte.try_emplace(name, wert).first->second != wert) return true;
    }
  return false;
}

// A total whose fields stayed behind says what it said. It would count those of somebody else.
void fremdesNichtZaehlen(PdfRoh& roh, const Einzelformular& formular, const std::set<std::string>& alle) {
  std::set<std::string> eigene;
  for (const auto& [_, name] : formular.namen) eigene.insert(name);
  const auto fremd = [&](const std::string& quelle) { return !eigene.contains(quelle) && alle.contains(quelle); };
  for (const int n : formular.felder) {
    const auto rechnung = berechnungLesen(rechenskript(roh, n));
    if (!rechnung || std::ranges::none_of(rechnung->felder, fremd)) continue;
    PdfWert aktionen = roh.dict(roh.objekt(n)["/AA"]);
    aktionen.entfernen("/C");
    roh.setzen(n, "/AA", std::move(aktionen));
  }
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
  std::vector<Einzelformular> formulare = einzelformulare(roh);
  if (formulare.size() < 2 || !verschiedene(roh, formulare)) return;
  std::set<std::string> oben, besetzt, alle;
  std::unordered_set<int> gesehen;
  for (const int n : oberfelder(roh)) oben.insert(anfang(nameVon(roh, n)));
  for (Einzelformular& f : formulare) {
    std::vector<int> oberste;
    for (const int n : f.felder)
      if (const int o = oberstes(roh, n); gesehen.insert(o).second) oberste.push_back(o);
    const Namen neue = freimachen(roh, oberste, besetzt, oben);
    for (auto& [_, name] : f.namen) {
      name = neuerName(name, neue).value_or(name);
      besetzt.insert(anfang(name));
      oben.insert(anfang(name));
      alle.insert(name);
    }
    mitEigenenNamen(roh, f.felder, f.namen);
  }
  for (const Einzelformular& f : formulare) fremdesNichtZaehlen(roh, f, alle);
}

void skripteUmbenennen(PdfRoh& roh, const Namen& namen) {
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  const std::vector<int> mitSkript = roh.mitSchluessel("/JS");
  roh.nurNeues = nurNeues;
  for (const int n : mitSkript)
    if (PdfWert objekt = roh.objekt(n); anpassen(roh, objekt, namen)) roh.setzen(n, std::move(objekt));
}

}  // namespace ostrel
