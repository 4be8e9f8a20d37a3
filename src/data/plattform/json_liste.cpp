/*
 * Reads and rewrites JSON arrays in the data folder, reading afresh before each change.
 */
#include "data/plattform/json_liste.h"

#include "data/plattform/datei_sperre.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/json.h"

namespace ostrel {
namespace {

constexpr size_t GROESSTE_DATEI = 256 << 20;

}  // namespace

Json jsonListeLesen(const std::string& name) {
  const std::string pfad = datenOrdner() + "/" + name;
  if (!dateiDa(pfad)) return Json::array();
  auto liste = jsonLesen(dateiLesen(pfad, GROESSTE_DATEI).text());
  // Damaged means unparsable or no array; once set aside, the next read finds no file.
  if (liste && liste->is_array()) return std::move(*liste);
  ostrelProtokoll("Liste beschädigt (" + pfad + ")");
  beiseitelegen(pfad);
  return Json::array();
}

void jsonListeAendern(const std::string& name, const std::function<bool(Json& liste)>& aendern) {
  ordnerAnlegen(datenOrdner());
  const std::string pfad = datenOrdner() + "/" + name;
  // Taken before the read and held until the function returns, so that no change of another window
  // falls between reading and writing.
  const DateiSperre sperre(pfad);
  Json liste = jsonListeLesen(name);
  if (aendern(liste)) jsonPrivatSchreiben(name, liste);
}

void jsonPrivatSchreiben(const std::string& name, const Json& form) {
  const Bytes inhalt(jsonText(form));
  const std::string ordner = datenOrdner(), pfad = ordner + "/" + name;
  ordnerAnlegen(ordner);
  // The cast to void gives both branches one type.
  dateiDa(pfad) ? dateiSicherErsetzen(pfad, inhalt) : void(neueDatei(ordner, name, inhalt));
}

}  // namespace ostrel
