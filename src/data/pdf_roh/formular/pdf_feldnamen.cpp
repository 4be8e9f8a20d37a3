#include "data/pdf_roh/formular/pdf_feldnamen.h"

#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Field names stand in scripts as quoted strings, whole or followed by the names below them.
std::string umbenannt(std::string skript, const std::map<std::string, std::string>& namen) {
  for (const auto& [alt, neu] : namen)
    for (const char* anfang : {"\"", "'"})
      for (const char* ende : {"\"", "'", "."}) skript = ersetzt(skript, anfang + alt + ende, anfang + neu + ende);
  return skript;
}

void skriptAnpassen(PdfRoh& roh, PdfWert& aktion, const std::map<std::string, std::string>& namen) {
  dortAendern(roh, aktion, [&](PdfWert& a) {
    const PdfWert js = roh.wert(a, "/JS");
    if (js.istZeichenkette()) {
      a.setzen("/JS", PdfWert::text(umbenannt(js.text(), namen)));
    } else if (const auto daten = roh.stromDaten(js)) {
      a.setzen("/JS", PdfWert::text(umbenannt(
                          istUtf8(daten->text()) ? std::string(daten->text()) : pdfBytesText(daten->text()), namen)));
    }
  });
}

}  // namespace

void feldnamenFreimachen(PdfRoh& roh, const std::set<std::string>& vergeben) {
  std::set<std::string> besetzt;  // first parts of full names
  for (const std::string& name : vergeben) besetzt.insert(name.substr(0, name.find('.')));
  const PdfWert felder = roh.array(roh.dict(roh.katalog()["/AcroForm"])["/Fields"]);
  std::set<std::string> eigene;
  for (const PdfWert& f : felder.liste()) eigene.insert(roh.wert(f, "/T").text());

  std::map<std::string, std::string> namen;
  for (const PdfWert& f : felder.liste()) {
    const std::string alt = roh.wert(f, "/T").text();
    if (!f.istVerweis() || !besetzt.contains(alt)) continue;
    if (!namen.contains(alt)) {
      std::string neu;
      for (int n = 2; neu.empty() || besetzt.contains(neu) || eigene.contains(neu); ++n)
        neu = alt + "_" + std::to_string(n);
      besetzt.insert(neu);
      namen[alt] = neu;
    }
    roh.setzen(f.verweis(), "/T", PdfWert::text(namen[alt]));
  }
  if (namen.empty()) return;
  for (const int n : roh.mitSchluessel("/JS")) {
    PdfWert objekt = roh.objekt(n);
    if (objekt.hat("/JS")) {
      skriptAnpassen(roh, objekt, namen);
    } else if (PdfWert aktionen = roh.dict(objekt["/AA"]); objekt["/AA"].istDict()) {
      for (const char* art : {"/C", "/F", "/K", "/V"}) {
        if (!aktionen[art].istDict()) continue;
        PdfWert aktion = aktionen[art];
        skriptAnpassen(roh, aktion, namen);
        aktionen.setzen(art, aktion);
      }
      objekt.setzen("/AA", aktionen);
    }
    roh.setzen(n, std::move(objekt));
  }
}

}  // namespace ostrel
