/*
 * Prepares a file for joining a document by renaming or resolving what would clash there.
 * beitreten changes the file in place, one kind of name after the other: form defaults are written
 * into the fields themselves, and layers are renamed against the names that the document has.
 */
#include "data/pdf_roh/seiten/beitritt.h"

#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_zielnamen.h"
#include "data/pdf_roh/formular/pdf_feldnamen.h"
#include "data/pdf_roh/uebernahme/tag_namen.h"

namespace ostrel {

namespace {

// What a form says for all of its fields would be lost among those of another one, or spread to them.
void vorgabenEintragen(PdfRoh& roh) {
  PdfWert form = roh.katalog()["/AcroForm"];
  const PdfWert vorgaben = roh.dict(form);
  if (vorgaben.istNull()) return;
  for (const int n : oberfelder(roh)) {
    const PdfWert feld = roh.objekt(n);
    if (!feld.hat("/DA") && vorgaben.hat("/DA")) roh.setzen(n, "/DA", roh.aufloesen(vorgaben["/DA"]));
    // An absent /Q is written as 0, or the field would follow the /Q of the form that it joins.
    if (!feld.hat("/Q")) roh.setzen(n, "/Q", roh.wert(vorgaben, "/Q").ganz(0));
  }
  dortAendern(roh, form, [](PdfWert& f) {
    for (const char* k : {"/DA", "/Q", "/NeedAppearances"}) f.entfernen(k);
  });
  roh.katalogSetzen("/AcroForm", std::move(form));
}

void ebenenTrennen(PdfRoh& roh, const Ebenen& vergeben) {
  std::map<std::string, bool> sichtbar;  // by name: what it means from now on
  for (const Ebene& e : vergeben) sichtbar.emplace(e.name, e.sichtbar);
  const std::vector<Ebenengruppe> gruppen = ebenengruppen(roh);
  std::set<std::string> eigene;
  for (const Ebenengruppe& g : gruppen) eigene.insert(g.name);
  for (const Ebenengruppe& g : gruppen) {
    if (g.nummer == 0 || sichtbar.try_emplace(g.name, g.sichtbar).first->second == g.sichtbar) continue;
    std::string name;
    // If "Plan" is visible in the document and hidden here, this one becomes "Plan (2)". A number
    // is passed over if this file has a layer of that name itself, or if the name already stands
    // for the other visibility.
    for (int n = 2; name.empty(); ++n) {
      std::string versuch = g.name + " (" + std::to_string(n) + ")";
      if (!eigene.contains(versuch) && sichtbar.try_emplace(versuch, g.sichtbar).first->second == g.sichtbar)
        name = std::move(versuch);
    }
    roh.setzen(g.nummer, "/Name", PdfWert::text(name));
  }
}

}  // namespace

void beitreten(PdfRoh& roh, const Vergeben& vergeben) {
  feldnamenFreimachen(roh, vergeben.felder);
  vorgabenEintragen(roh);
  zielnamenAufloesen(roh, vergeben.eigeneSeiten);
  ebenenTrennen(roh, vergeben.ebenen);
  tagsTrennen(roh, vergeben.dateien);
}

}  // namespace ostrel
