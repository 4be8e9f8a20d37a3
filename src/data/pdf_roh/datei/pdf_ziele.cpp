/*
 * Finds where a link leads and resolves named destinations. pdfZielVon() takes /Dest, or else /D
 * of a /GoTo action, and its result can go to PdfZiele::ausgeschrieben(), which looks names up in
 * a map filled on first use.
 */
#include "data/pdf_roh/datei/pdf_ziele.h"

#include <utility>

#include "data/pdf_roh/datei/pdf_sammeln.h"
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

// The name tree is read first and try_emplace() keeps what is there, so it wins over the /Dests
// dictionary of the catalog. Names there lose their slash: /Kap1 and (Kap1) share one entry.
void PdfZiele::namenLesen() {
  const PdfWert katalog = _roh.katalog();
  for (const auto& [schluessel, ziel] : baumEintraege(_roh, _roh.dict(katalog["/Names"])["/Dests"], "/Names")) {
    const PdfWert name = _roh.aufloesen(schluessel);
    if (name.istZeichenkette()) _namen.try_emplace(name.bytes(), ziel);
  }
  const PdfWert alte = _roh.dict(katalog["/Dests"]);
  for (const auto& [name, ziel] : alte.eintraege()) _namen.try_emplace(name.substr(1), ziel);
}

}  // namespace ostrel
