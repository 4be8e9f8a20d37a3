/*
 * Copies values from one PDF into another, together with the objects they refer to. Translating a
 * value gives each reference a number in the target and puts its object on a list; kopie works
 * through that list until nothing is open. The numbers are remembered, so an object is copied
 * once, even over several calls.
 */
#include "data/pdf_roh/datei/pdf_uebertrag.h"

namespace ostrel {

namespace {

// Pages, tags, annotations and form fields hang together with all the rest of their file.
bool gehoertZumAufbau(const PdfWert& objekt) {
  for (const char* typ : {"/Page", "/Pages", "/Catalog", "/StructTreeRoot", "/Annot"}) {
    if (objekt["/Type"].istName(typ)) return true;
  }
  // By their values: the letters of a font may bear the same names as these keys.
  const bool strukturelement = objekt["/S"].istName() && objekt["/P"].istVerweis();
  return strukturelement || objekt["/FT"].istName() || objekt["/Subtype"].istName("/Widget");
}

}  // namespace

int PdfUebertrag::hier(int dort) const {
  const auto n = _nummern.find(dort);
  return n == _nummern.end() ? 0 : n->second;
}

PdfWert PdfUebertrag::kopie(const PdfWert& wert) {
  PdfWert aus = uebersetzt(wert);
  while (!_offen.empty()) {
    const int dort = _offen.back();
    _offen.pop_back();
    _ziel.setzen(hier(dort), uebersetzt(_quelle.objekt(dort)));
  }
  return aus;
}

int PdfUebertrag::nummerFuer(int dort) {
  // Entered before the object is looked at: a refused one stays at 0 and is not read again. An
  // accepted one has its number before its content is translated, so circles of references end.
  const auto [n, neu] = _nummern.try_emplace(dort, 0);
  if (!neu) return n->second;
  const PdfWert objekt = _quelle.objekt(dort);
  if (objekt.istNull() || gehoertZumAufbau(objekt)) return 0;
  _offen.push_back(dort);
  return n->second = _ziel.neu();
}

PdfWert PdfUebertrag::uebersetzt(const PdfWert& wert) {
  if (wert.istVerweis()) {
    const int n = nummerFuer(wert.verweis());
    return n == 0 ? PdfWert() : PdfWert::verweis(n);
  }
  if (wert.istListe()) {
    std::vector<PdfWert> liste;
    liste.reserve(wert.size());
    // A refused reference becomes null here and keeps its place, since the position in a list can
    // matter. In a dictionary the entry is left out.
    for (const PdfWert& w : wert.liste()) liste.push_back(uebersetzt(w));
    return PdfWert::liste(std::move(liste));
  }
  if (wert.istDict()) {
    std::vector<PdfWert::Eintrag> eintraege;
    eintraege.reserve(wert.size());
    for (const auto& [schluessel, w] : wert.eintraege()) {
      PdfWert neu = uebersetzt(w);
      if (!neu.istNull()) eintraege.emplace_back(schluessel, std::move(neu));
    }
    return PdfWert::dict(std::move(eintraege));
  }
  PdfWert aus = wert;
  if (wert.istStrom()) {
    aus.entfernen("/Length");  // often a reference; the writer knows it
    const PdfWert dict = aus.stromDict();
    for (const auto& [schluessel, w] : dict.eintraege()) aus.setzen(schluessel, uebersetzt(w));
  }
  return aus;
}

}  // namespace ostrel
