// Comments of other programs that the file has in front of own ones.
#include <algorithm>

#include "data/dokument/bearbeitung_innen.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/fremdbild.h"

namespace ostrel {

// Where the page's own annotations lie in the file that it comes from; -1: they are newer.
std::vector<int> PdfBearbeitung::Innen::eigeneOrte(const SeitenEintrag& e) const {
  std::vector<int> aus(e.anmerkungen.size(), -1);
  const auto quelle = quellDaten.find(e.seite->document());
  if (quelle == quellDaten.end()) return aus;
  const size_t k = size_t(e.seite->pageNumber() - 1);
  const auto stellen = quelle->second.eigeneStellen.find(int(k));
  if (stellen == quelle->second.eigeneStellen.end()) return aus;
  const std::vector<AnmerkungPtr>& gelesen = quelle->second.geladen.at(k)->anmerkungen;
  for (size_t i = 0; i < aus.size(); ++i) {
    const AnmerkungPtr &hier = e.anmerkungen[i], erste = vorfahr(hier);
    const auto selbst = [&](const AnmerkungPtr& a) {
      return vorfahr(a) == erste || (!a->name.empty() && a->name == hier->name);
    };
    const size_t j = size_t(std::ranges::find_if(gelesen, selbst) - gelesen.begin());
    if (j < stellen->second.eigene.size()) aus[i] = stellen->second.eigene[j].front();
  }
  return aus;
}

std::vector<int> PdfBearbeitung::fremdesDavor(int seite) const {
  const SeitenEintrag& e = *eintraege().at(size_t(seite));
  std::vector<int> aus;
  const auto quelle = _i->quellDaten.find(e.seite->document());
  if (e.fremde.empty() || quelle == _i->quellDaten.end() || !quelle->second.datei) return aus;
  const std::vector<int> orte = _i->eigeneOrte(e);
  for (size_t i = 0; i < orte.size(); ++i) {
    if (orte[i] < 0 || e.fremde.back()->stelle < orte[i]) continue;
    const PdfRechteck umriss = e.anmerkungen[i]->umriss();
    for (const FremdeAnmerkungPtr& f : e.fremde)
      if (!f->entfernt && f->stelle > orte[i] && f->rechteck.schneidet(umriss)) aus.push_back(f->stelle);
  }
  std::ranges::sort(aus);
  aus.erase(std::ranges::unique(aus).begin(), aus.end());
  return aus;
}

Aufgabe<std::shared_ptr<PdfDocument>> PdfBearbeitung::nurFremdes(int seite, std::vector<int> stellen) const {
  const PdfPagePtr blatt = eintraege().at(size_t(seite))->seite;
  const auto datei = _i->quellDaten.at(blatt->document()).datei;
  const size_t k = size_t(blatt->pageNumber() - 1);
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
