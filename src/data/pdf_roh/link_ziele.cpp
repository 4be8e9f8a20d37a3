// Links of the opened documents lead to the pages that show their targets now.
#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/pdf_ziele.h"
#include "data/pdf_roh/seiten_karte.h"

namespace ostrel {

namespace {

bool vonOstrel(const PdfWert& annotation) {
  return std::ranges::any_of(annotation.eintraege(), [](const auto& e) { return e.first.starts_with("/Ostrel"); });
}

struct Link {
  Ort ort;
  int seite;                  // the target's page object in the source
  std::vector<PdfWert> rest;  // how it shows there
};

class Quelle {
 public:
  Quelle(const PdfDatei& datei, const SeitenKarte& karte) : datei(datei), karte(karte), ziele(datei) {}

  std::vector<Link> links(int seite) {
    std::vector<Link> links;
    const PdfWert annotationen = datei.array(datei.objekt(seite)["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = datei.dict(a);
      // The editor's own links know their pages themselves.
      if (!datei.aufloesen(link["/Subtype"]).istName("/Link") || vonOstrel(link)) continue;
      const std::optional<Ort> ort = ortVon(datei, link);
      const PdfWert ziel = ziele.ausgeschrieben(pdfZielVon(datei, link));
      const int zielSeite = seitenobjekt(ziel[0]);
      if (!ort || zielSeite == 0) continue;
      Link l{*ort, zielSeite, {}};
      for (size_t i = 1; i < ziel.size(); ++i) l.rest.push_back(datei.aufloesen(ziel[i]));
      links.push_back(std::move(l));
    }
    return links;
  }

  const PdfDatei& datei;
  const SeitenKarte& karte;

 private:
  // Some files count the pages instead of naming them.
  int seitenobjekt(const PdfWert& wert) const {
    const std::optional<int64_t> index = wert.ganz();
    if (!index) return wert.verweis();
    return *index >= 0 && *index < static_cast<int64_t>(karte.dort.size()) ? karte.dort[static_cast<size_t>(*index)]
                                                                           : 0;
  }

  PdfZiele ziele;
};

}  // namespace

void linkZieleUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  const std::vector<int> nummern = roh.seitenNummern();
  const std::map<int, SeitenKarte> karten = seitenKarten(nummern, seiten, quellen);
  const std::unordered_set<int> gueltig(nummern.begin(), nummern.end());
  std::map<int, Quelle> gelesen;
  for (const auto& [nummer, karte] : karten) gelesen.try_emplace(nummer, *quellen.at(nummer), karte);

  const auto fuehrtHin = [&](const PdfWert& link) {
    const PdfWert aktion = roh.dict(link["/A"]);
    if (!link.hat("/Dest") && !aktion.istNull() && !aktion["/S"].istName("/GoTo")) return true;  // somewhere else
    PdfWert ziel = pdfZielVon(roh, link);
    if (ziel.istDict()) ziel = roh.wert(ziel, "/D");
    return gueltig.contains(ziel[0].verweis());
  };

  for (size_t i = 0; i < seiten.size(); ++i) {
    if (!seiten[i] || !gelesen.contains(seiten[i]->quelle)) continue;
    Quelle& quelle = gelesen.at(seiten[i]->quelle);
    const int seite = seiten[i]->seite;
    if (seite < 1 || seite > static_cast<int>(quelle.karte.dort.size())) continue;
    const std::vector<Link> links = quelle.links(quelle.karte.dort[seite - 1]);
    if (links.empty()) continue;

    std::vector<std::pair<int, Ort>> neue;
    const PdfWert annotationen = roh.array(roh.objekt(nummern[i])["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = roh.dict(a);
      const std::optional<Ort> ort = ortVon(roh, link);
      if (a.istVerweis() && ort && link["/Subtype"].istName("/Link")) neue.emplace_back(a.verweis(), *ort);
    }
    for (const Link& link : links) {
      const auto da = std::ranges::find_if(neue, [&](const auto& n) { return gleicherOrt(n.second, link.ort); });
      if (da == neue.end()) continue;
      const int nummer = da->first;
      neue.erase(da);
      PdfWert neu = roh.objekt(nummer);
      const auto zielSeite = quelle.karte.hier.find(link.seite);
      if (vonOstrel(neu) || fuehrtHin(neu) || zielSeite == quelle.karte.hier.end()) continue;
      std::vector<PdfWert> ziel = link.rest;
      ziel.insert(ziel.begin(), PdfWert::verweis(zielSeite->second));
      PdfWert aktion = roh.dict(neu["/A"]);
      if (aktion["/S"].istName("/GoTo")) {
        aktion.setzen("/D", PdfWert::liste(std::move(ziel)));
        neu.setzen("/A", std::move(aktion));
      } else {
        neu.entfernen("/A");
        neu.setzen("/Dest", PdfWert::liste(std::move(ziel)));
      }
      roh.setzen(nummer, std::move(neu));
    }
  }
}

}  // namespace ostrel
