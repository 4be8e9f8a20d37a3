// Comments of other programs that the file has in front of own ones.
#include <algorithm>

#include "data/dokument/bearbeitung_innen.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/fremdbild.h"

namespace ostrel {

std::vector<int> PdfBearbeitung::fremdesDavor(int seite) const {
  const SeitenEintrag& e = *eintraege().at(size_t(seite));
  std::vector<int> aus;
  if (_i->quellen.empty() || e.fremde.empty() || e.seite->document() != _i->quellen.front()) return aus;
  const Innen::Quelle& quelle = _i->quellDaten.at(_i->quellen.front());
  const int k = e.seite->pageNumber() - 1;
  const auto stellen = quelle.eigeneStellen.find(k);
  if (!quelle.datei || stellen == quelle.eigeneStellen.end()) return aus;
  const std::vector<AnmerkungPtr>& gelesen = quelle.geladen.at(size_t(k))->anmerkungen;
  for (const AnmerkungPtr& a : e.anmerkungen) {
    const size_t j = size_t(std::ranges::find(gelesen, _i->vorfahr(a)) - gelesen.begin());
    if (j >= stellen->second.eigene.size() || e.fremde.back()->stelle < stellen->second.eigene[j].front()) continue;
    const PdfRechteck umriss = a->umriss();
    for (const FremdeAnmerkungPtr& f : e.fremde)
      if (!f->entfernt && f->stelle > stellen->second.eigene[j].front() && f->rechteck.schneidet(umriss))
        aus.push_back(f->stelle);
  }
  std::ranges::sort(aus);
  aus.erase(std::ranges::unique(aus).begin(), aus.end());
  return aus;
}

Aufgabe<std::shared_ptr<PdfDocument>> PdfBearbeitung::nurFremdes(int seite, std::vector<int> stellen) const {
  const auto datei = _i->quellDaten.at(_i->quellen.front()).datei;
  const size_t k = size_t(eintraege().at(size_t(seite))->seite->pageNumber() - 1);
  const Bytes pdf = co_await imHintergrund([=] {
    PdfRoh roh(datei);
    PdfWert blatt = datei->seiten().at(k).dict;
    const PdfWert alle = datei->array(blatt["/Annots"]);
    std::vector<PdfWert> davor;
    for (const int i : stellen) davor.push_back(alle[size_t(i)]);
    for (const char* weg : {"/Contents", "/Resources", "/StructParents", "/B"}) blatt.entfernen(weg);
    blatt.setzen("/Annots", PdfWert::liste(std::move(davor)));
    const int baum = roh.neu();
    blatt.setzen("/Parent", PdfWert::verweis(baum));
    const PdfWert nummer = PdfWert::verweis(roh.neu(std::move(blatt)));
    roh.setzen(baum,
               PdfWert::dict({{"/Type", PdfWert::name("/Pages")}, {"/Kids", PdfWert::liste({nummer})}, {"/Count", 1}}));
    const PdfWert katalog = roh.katalog();
    for (const auto& [schluessel, wert] : katalog.eintraege())
      if (schluessel != "/Type" && schluessel != "/OCProperties") roh.katalogSetzen(schluessel, {});
    roh.katalogSetzen("/Pages", PdfWert::verweis(baum));
    fremdbilderErgaenzen(roh);
    return roh.schreiben();
  });
  co_return co_await PdfDocument::openOwn(pdf);
}

}  // namespace ostrel
