#include "data/pdf_roh/formular/pdf_feldnamen.h"

#include <map>
#include <optional>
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

// Barcodes list the fields that they hold, one a line below their kind.
void codesUmbenennen(PdfRoh& roh, const Namen& namen) {
  constexpr const char* MARKE = "/OstrelBarcode";
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  const std::vector<int> codes = roh.mitSchluessel(MARKE);
  roh.nurNeues = nurNeues;
  for (const int n : codes) {
    std::vector<std::string> zeilen = geteilt(roh.wert(roh.objekt(n), MARKE).text(), "\n");
    for (size_t i = 1; i < zeilen.size(); ++i) zeilen[i] = neuerName(zeilen[i], namen).value_or(zeilen[i]);
    roh.setzen(n, MARKE, PdfWert::text(verbunden(zeilen, "\n")));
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
  for (const int f : felder) eigene.insert(anfang(roh.wert(roh.objekt(f), "/T").text()));

  Namen namen;
  for (const int f : felder) {
    const std::string ganz = roh.wert(roh.objekt(f), "/T").text(), alt = anfang(ganz);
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
  if (namen.empty()) return;
  for (const std::string& name : eigene)
    if (!name.empty()) namen.try_emplace(name, name);
  skripteUmbenennen(roh, namen);
  codesUmbenennen(roh, namen);
}

void skripteUmbenennen(PdfRoh& roh, const Namen& namen) {
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  const std::vector<int> mitSkript = roh.mitSchluessel("/JS");
  roh.nurNeues = nurNeues;
  for (const int n : mitSkript)
    if (PdfWert objekt = roh.objekt(n); anpassen(roh, objekt, namen)) roh.setzen(n, std::move(objekt));
}

}  // namespace ostrel
