#include "data/dokument/inhalt_markieren.h"

#include <algorithm>

#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "engine/pdfium.h"

namespace ostrel {
namespace {

constexpr size_t VIELE = 40;         // more groups than this become one
constexpr size_t ZU_VIELE = 5000;    // not worth telling apart
constexpr double GANZE_SEITE = 0.9;  // backgrounds

double schnittflaeche(const PdfRechteck& a, const PdfRechteck& b) {
  const double w = std::min(a.rechts, b.rechts) - std::max(a.links, b.links);
  const double h = std::min(a.oben, b.oben) - std::max(a.unten, b.unten);
  return w > 0 && h > 0 ? w * h : 0;
}

PdfRechteck umAlle(const std::vector<PdfRechteck>& alle) {
  PdfRechteck r = alle.front();
  for (const PdfRechteck& x : alle) r = r.vereint(x);
  return r;
}

// Those that touch become one; from top to bottom.
std::vector<PdfRechteck> rahmenZusammenfassen(std::vector<PdfRechteck> alle) {
  if (alle.size() > ZU_VIELE) return {umAlle(alle)};
  std::vector<PdfRechteck> gruppen;
  for (PdfRechteck r : alle) {
    // It may join several groups, and grow into further ones by that.
    for (size_t i = 0; i < gruppen.size();) {
      if (!gruppen[i].schneidet(r.erweitert(1))) {
        ++i;
        continue;
      }
      r = r.vereint(gruppen[i]);
      gruppen.erase(gruppen.begin() + static_cast<ptrdiff_t>(i));
      i = 0;
    }
    gruppen.push_back(r);
  }
  if (gruppen.size() > VIELE) return {umAlle(gruppen)};
  std::stable_sort(gruppen.begin(), gruppen.end(), [](const auto& a, const auto& b) { return a.oben > b.oben; });
  return gruppen;
}

std::vector<PdfRechteck> inhaltRechtecke(const std::vector<SeitenObjekt>& objekte, const PdfRechteck& bereich,
                                         double seitenFlaeche) {
  std::vector<PdfRechteck> alle, kleine, treffer;
  for (const SeitenObjekt& o : objekte) {
    if (o.typ == 1 || !(o.rahmen.breite() > 0) || !(o.rahmen.hoehe() > 0)) continue;
    alle.push_back(o.rahmen);
    if (o.rahmen.flaeche() >= GANZE_SEITE * seitenFlaeche) continue;
    kleine.push_back(o.rahmen);
    if (schnittflaeche(o.rahmen, bereich) >= o.rahmen.flaeche() / 2) treffer.push_back(o.rahmen);
  }
  if (!treffer.empty()) return rahmenZusammenfassen(std::move(treffer));
  for (const auto* liste : {&kleine, &alle}) {
    const PdfRechteck* bestes = nullptr;
    for (const PdfRechteck& r : *liste)
      if (r.enthaelt(bereich.mitte()) && (!bestes || r.flaeche() < bestes->flaeche())) bestes = &r;
    if (bestes) return {*bestes};
  }
  return {};
}

}  // namespace

Aufgabe<std::vector<PdfRechteck>> markierungAmInhalt(PdfPagePtr seite, PdfRechteck bereich) {
  const auto objekte = co_await seitenObjekteLesen(seite);
  co_return inhaltRechtecke(objekte, bereich, seite->width() * seite->height());
}

Aufgabe<bool> liegtAufBild(PdfPagePtr seite, PdfPunkt ort) {
  const auto objekte = co_await seitenObjekteLesen(seite);
  co_return std::ranges::any_of(
      objekte, [&](const SeitenObjekt& o) { return o.typ == FPDF_PAGEOBJ_IMAGE && o.rahmen.enthaelt(ort); });
}

// Pictures that touch are parts of one, as maps and scans have them; a small one may be the scale bar of the large one.
Aufgabe<std::optional<PdfRechteck>> bildNebenAnderem(PdfPagePtr seite, PdfPunkt a, PdfPunkt b) {
  std::vector<PdfRechteck> bilder;
  for (const SeitenObjekt& o : co_await seitenObjekteLesen(seite))
    if (o.typ == FPDF_PAGEOBJ_IMAGE) bilder.push_back(o.rahmen);
  if (bilder.size() < 2) co_return std::nullopt;
  bilder = rahmenZusammenfassen(std::move(bilder));
  const auto hier = std::ranges::find_if(bilder, [&](const PdfRechteck& r) { return r.enthaelt(a) && r.enthaelt(b); });
  if (hier == bilder.end()) co_return std::nullopt;
  const bool daneben = std::ranges::any_of(bilder, [&](const PdfRechteck& r) {
    return r != *hier && r.flaeche() > hier->flaeche() / 2 && r.flaeche() < hier->flaeche() * 2;
  });
  co_return daneben ? std::optional(*hier) : std::nullopt;
}

}  // namespace ostrel
