#include "data/pdf_roh/dokument/pdf_seitenuebergang.h"

namespace ostrel {

std::optional<Seitenuebergang> seitenuebergangLesen(const PdfObjekte& roh) {
  const std::vector<PdfSeite> seiten = roh.seiten();
  if (seiten.empty()) return std::nullopt;
  const PdfWert trans = roh.dict(seiten[0].dict["/Trans"]);
  const std::string& stil = roh.wert(trans, "/S").name();
  if (stil.size() < 2 || stil == "/R") return std::nullopt;
  return Seitenuebergang{stil.substr(1), roh.zahl(trans["/D"]).value_or(1)};
}

void seitenuebergangSchreiben(PdfRoh& roh, const Seitenuebergang& uebergang) {
  const bool keiner = uebergang.stil.empty() || uebergang.stil == "R";
  for (const int n : roh.seitenNummern()) {
    PdfWert seite = roh.objekt(n);
    if (keiner) {
      seite.entfernen("/Trans");
    } else {
      seite.setzen("/Trans", PdfWert::dict({{"/Type", PdfWert::name("/Trans")},
                                            {"/S", PdfWert::name("/" + uebergang.stil)},
                                            {"/D", uebergang.dauer}}));
    }
    roh.setzen(n, std::move(seite));
  }
}

}  // namespace ostrel
