#include "data/pdf_roh/datei/pdf_ziele.h"

#include <unordered_set>
#include <utility>

#include "data/pdf_roh/datei/pdf_stuecke.h"

namespace ostrel {

namespace {

PdfWert zielDerAktion(const PdfObjekte& roh, const PdfWert& aktion) {
  return roh.wert(aktion, "/S").istName("/GoTo") ? roh.wert(aktion, "/D") : PdfWert();
}

}  // namespace

PdfWert pdfZielVon(const PdfObjekte& roh, const PdfWert& link) {
  return link.hat("/Dest") ? roh.aufloesen(link["/Dest"]) : zielDerAktion(roh, link["/A"]);
}

PdfWert pdfZielVon(const PdfObjekte& roh, const PdfStuecke& link) {
  return link["/Dest"].empty() ? zielDerAktion(roh, roh.wert(link, "/A")) : roh.wert(link, "/Dest");
}

PdfWert PdfZiele::ausgeschrieben(PdfWert ziel) {
  if (ziel.istName() || ziel.istZeichenkette()) {
    if (!std::exchange(_gelesen, true)) namenLesen();
    const auto z = _namen.find(ziel.istName() ? ziel.name().substr(1) : ziel.bytes());
    ziel = z == _namen.end() ? PdfWert() : (z->second = _roh.aufloesen(z->second));  // others may lead there too
  }
  return ziel.istDict() ? _roh.wert(ziel, "/D") : ziel;
}

void PdfZiele::namenLesen() {
  const PdfWert katalog = _roh.katalog();
  std::unordered_set<int> gesehen;
  std::vector<PdfWert> offen{_roh.dict(katalog["/Names"])["/Dests"]};
  while (!offen.empty()) {
    const PdfWert knoten = std::move(offen.back());
    offen.pop_back();
    if (knoten.istVerweis() && !gesehen.insert(knoten.verweis()).second) continue;
    const PdfWert d = _roh.dict(knoten), namen = _roh.array(d["/Names"]), kinder = _roh.array(d["/Kids"]);
    for (size_t i = 0; i + 1 < namen.size(); i += 2) {
      const PdfWert name = _roh.aufloesen(namen[i]);
      if (name.istZeichenkette()) _namen.try_emplace(name.bytes(), namen[i + 1]);
    }
    offen.insert(offen.end(), kinder.liste().rbegin(), kinder.liste().rend());
  }
  const PdfWert alte = _roh.dict(katalog["/Dests"]);
  for (const auto& [name, ziel] : alte.eintraege()) _namen.try_emplace(name.substr(1), ziel);
}

}  // namespace ostrel
