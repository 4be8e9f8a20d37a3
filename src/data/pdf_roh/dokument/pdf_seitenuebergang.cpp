/*
 * Reads the transition of one page, or sets or removes it on all pages at once. "R" means none on
 * both sides.
 */
#include "data/pdf_roh/dokument/pdf_seitenuebergang.h"

#include <algorithm>

namespace ostrel {

Seitenuebergang seitenuebergangLesen(const PdfObjekte& roh, const PdfSeite& seite) {
  const PdfWert trans = roh.dict(seite.dict["/Trans"]);
  const std::string& stil = roh.wert(trans, "/S").name();
  // A missing duration counts as 1 second, a negative one as 0.
  return {stil.size() < 2 ? "R" : stil.substr(1), std::max(0.0, roh.zahl(trans["/D"]).value_or(1))};
}

void seitenuebergangSchreiben(PdfRoh& roh, const Seitenuebergang& uebergang) {
  if (uebergang.stil.empty()) return;  // each keeps its own
  const bool keiner = uebergang.stil == "R";
  for (const int n : roh.seitenNummern()) {
    PdfWert seite = roh.objekt(n);
    if (keiner) {
      seite.entfernen("/Trans");
    } else {
      // Replaces the whole dictionary, so directions of the old transition do not stay behind.
      seite.setzen("/Trans", PdfWert::dict({{"/Type", PdfWert::name("/Trans")},
                                            {"/S", PdfWert::name("/" + uebergang.stil)},
                                            {"/D", uebergang.dauer}}));
    }
    roh.setzen(n, std::move(seite));
  }
}

}  // namespace ostrel
