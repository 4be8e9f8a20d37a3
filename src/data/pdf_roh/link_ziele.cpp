// Links of the opened documents lead to the pages that show their targets now.
#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/seiten_karte.h"

namespace ostrel {

namespace {

bool vonOstrel(const PdfWert& annotation) {
  return std::ranges::any_of(annotation.eintraege(), [](const auto& e) { return e.first.starts_with("/Ostrel"); });
}

// The destination of a link; null when it does something else than going to a place in its document.
PdfWert zielVon(const PdfObjekte& roh, const PdfWert& link) {
  if (link.hat("/Dest")) return roh.aufloesen(link["/Dest"]);
  const PdfWert aktion = roh.dict(link["/A"]);
  return roh.aufloesen(aktion["/S"]).istName("/GoTo") ? roh.wert(aktion, "/D") : PdfWert();
}

// The named destinations of an opened document.
class Namen {
 public:
  explicit Namen(const PdfObjekte& quelle) : _quelle(quelle) {
    const PdfWert katalog = quelle.katalog();
    std::unordered_set<int> gesehen;
    std::vector<PdfWert> offen{quelle.dict(katalog["/Names"])["/Dests"]};
    while (!offen.empty()) {
      const PdfWert knoten = std::move(offen.back());
      offen.pop_back();
      if (knoten.istVerweis() && !gesehen.insert(knoten.verweis()).second) continue;
      const PdfWert d = quelle.dict(knoten), namen = quelle.array(d["/Names"]), kinder = quelle.array(d["/Kids"]);
      for (size_t i = 0; i + 1 < namen.size(); i += 2) {
        const PdfWert name = quelle.aufloesen(namen[i]);
        if (name.istZeichenkette()) _ziele.try_emplace(name.bytes(), namen[i + 1]);
      }
      offen.insert(offen.end(), kinder.liste().rbegin(), kinder.liste().rend());
    }
    const PdfWert alte = quelle.dict(katalog["/Dests"]);
    for (const auto& [name, ziel] : alte.eintraege()) _ziele.try_emplace(name.substr(1), ziel);
  }

  PdfWert ziel(const std::string& name) const {
    const auto z = _ziele.find(name);
    return z == _ziele.end() ? PdfWert() : _quelle.aufloesen(z->second);
  }

 private:
  const PdfObjekte& _quelle;
  std::unordered_map<std::string, PdfWert> _ziele;
};

struct Link {
  Ort ort;
  int seite;                  // the target's page object in the source
  std::vector<PdfWert> rest;  // how it shows there
};

class Quelle {
 public:
  Quelle(const PdfDatei& datei, const SeitenKarte& karte) : datei(datei), karte(karte) {}

  std::vector<Link> links(int seite) {
    std::vector<Link> links;
    const PdfWert annotationen = datei.array(datei.objekt(seite)["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = datei.dict(a);
      // The editor's own links know their pages themselves.
      if (!datei.aufloesen(link["/Subtype"]).istName("/Link") || vonOstrel(link)) continue;
      const std::optional<Ort> ort = ortVon(datei, link);
      const PdfWert ziel = ausgeschrieben(zielVon(datei, link));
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
  PdfWert ausgeschrieben(PdfWert ziel) {
    if (ziel.istName() || ziel.istZeichenkette()) {
      if (!namen) namen.emplace(datei);
      ziel = namen->ziel(ziel.istName() ? ziel.name().substr(1) : ziel.bytes());
    }
    return ziel.istDict() ? datei.wert(ziel, "/D") : ziel;
  }

  // Some files count the pages instead of naming them.
  int seitenobjekt(const PdfWert& wert) const {
    const std::optional<int64_t> index = wert.ganz();
    if (!index) return wert.verweis();
    return *index >= 0 && *index < static_cast<int64_t>(karte.dort.size()) ? karte.dort[static_cast<size_t>(*index)]
                                                                           : 0;
  }

  std::optional<Namen> namen;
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
    PdfWert ziel = zielVon(roh, link);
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
