/*
 * Tells whether an object is hidden: by a layer's mark that is still open around it, or, for forms
 * and pictures, by their own /OC entry. Answers for marks are kept for each stream and operator
 * text, since many objects can share one mark.
 */
#include "data/seiteninhalt/lauf/ebenenmarken.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {

bool Ebenenmarken::versteckt(const Inhaltsstrom& strom, const Malobjekt& o) {
  if (std::ranges::any_of(o.offen, [&](const Malobjekt::Marke& m) { return m.ebene && versteckt(strom, m); }))
    return true;
  const bool alsObjekt = o.art == Malart::formular || o.art == Malart::bild;
  return alsObjekt && !_sicht.sichtbar(_roh.dict(o.objekt)["/OC"]);
}

bool Ebenenmarken::versteckt(const Inhaltsstrom& strom, const Malobjekt::Marke& m) {
  auto& hier = _bekannt[&strom];
  const std::string_view befehl = strom.text(m.ort);
  if (const auto ort = hier.find(befehl); ort != hier.end()) return ort->second;
  PdfBefehl b;
  // An operator that cannot be parsed, or whose last operand is no name, hides nothing.
  const bool gelesen = PdfParser(befehl).befehl(b) && !b.werte.empty() && b.werte.back().istName();
  return hier[std::string(befehl)] =
             gelesen && !_sicht.sichtbar(ressource(_roh, strom, "/Properties", b.werte.back().name()));
}

}  // namespace ostrel
