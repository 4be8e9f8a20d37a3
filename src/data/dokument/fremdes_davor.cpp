// Comments of other programs that the file has in front of own ones.
#include <algorithm>
#include <climits>
#include <unordered_map>

#include "data/dokument/bearbeitung_innen.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/fremdbild.h"

namespace ostrel {

// Where each own annotation of a page stood when it was read; INT_MAX: nowhere.
std::vector<int> PdfBearbeitung::Innen::fruehereStellen(const SeitenEintrag& e) const {
  std::vector<int> aus(e.anmerkungen.size(), INT_MAX);
  const auto quelle = quellDaten.find(e.seite->document());
  if (quelle == quellDaten.end()) return aus;
  const int k = e.seite->pageNumber() - 1;
  const auto stellen = quelle->second.eigeneStellen.find(k);
  if (stellen == quelle->second.eigeneStellen.end() || size_t(k) >= quelle->second.geladen.size()) return aus;
  const std::vector<AnmerkungPtr>& gelesen = quelle->second.geladen[size_t(k)]->anmerkungen;
  std::unordered_map<AnmerkungPtr, int> orte;  // plans have thousands
  for (size_t j = 0; j < std::min(gelesen.size(), stellen->second.eigene.size()); ++j)
    orte.try_emplace(gelesen[j], stellen->second.eigene[j].front());
  for (size_t i = 0; i < aus.size(); ++i)
    if (const auto ort = orte.find(vorfahr(e.anmerkungen[i])); ort != orte.end()) aus[i] = ort->second;
  return aus;
}

std::vector<int> PdfBearbeitung::Innen::eigeneDarunter(const SeitenEintrag& e) const {
  std::vector<int> aus;
  const std::vector<int> stellen = fruehereStellen(e);
  for (const FremdeAnmerkungPtr& f : e.fremde) {
    int anzahl = 0, hier = 0;
    for (size_t i = 0; i < stellen.size(); ++i) {
      if (e.anmerkungen[i]->art == AnmerkungsArt::schwaerzung) continue;  // it is not written
      ++hier;
      if (stellen[i] < f->stelle) anzahl = hier;
    }
    aus.push_back(anzahl);
  }
  return aus;
}

std::vector<int> PdfBearbeitung::fremdesDavor(int seite) const {
  const SeitenEintrag& e = *eintraege().at(size_t(seite));
  std::vector<int> aus;
  if (e.fremde.empty()) return aus;
  const auto quelle = _i->quellDaten.find(e.seite->document());
  if (quelle == _i->quellDaten.end() || !quelle->second.datei) return aus;
  const std::vector<int> stellen = _i->fruehereStellen(e);
  for (size_t i = 0; i < stellen.size(); ++i) {
    if (e.fremde.back()->stelle < stellen[i]) continue;
    const PdfRechteck umriss = e.anmerkungen[i]->umriss();
    for (const FremdeAnmerkungPtr& f : e.fremde)
      if (!f->entfernt && f->stelle > stellen[i] && f->rechteck.schneidet(umriss)) aus.push_back(f->stelle);
  }
  std::ranges::sort(aus);
  aus.erase(std::ranges::unique(aus).begin(), aus.end());
  return aus;
}

Aufgabe<std::shared_ptr<PdfDocument>> PdfBearbeitung::nurFremdes(int seite, std::vector<int> stellen) const {
  const auto datei = _i->quellDaten.at(eintraege().at(size_t(seite))->seite->document()).datei;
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
