#include "data/pdf_roh/uebernahme/seitenteile.h"

#include <algorithm>
#include <cmath>

namespace ostrel {

Zielort zielort(const std::vector<PdfWert>& angaben) {
  const auto zahl = [&](size_t i) { return i < angaben.size() ? angaben[i].zahl() : std::nullopt; };
  const std::string art = angaben.empty() ? "" : angaben[0].name();
  if (art == "/XYZ") return {zahl(1), zahl(2)};
  if (art == "/FitR") return {zahl(1), zahl(4)};
  if (art == "/FitH" || art == "/FitBH") return {{}, zahl(1)};
  if (art == "/FitV" || art == "/FitBV") return {zahl(1), {}};
  return {};
}

size_t flaecheBei(const std::vector<PdfRechteck>& flaechen, const Zielort& ort) {
  constexpr double ZEILE = 10;  // what people are led to stands below the height that is named, and right of the edge
  const auto abstand = [&](const PdfRechteck& r) {
    const double x = ort.links ? *ort.links + 1 : r.links, y = ort.oben ? *ort.oben - ZEILE : r.oben;
    return std::hypot(x - std::clamp(x, r.links, r.rechts), y - std::clamp(y, r.unten, r.oben));
  };
  return size_t(std::ranges::min_element(flaechen, {}, abstand) - flaechen.begin());
}

int64_t Seitenteile::bei(int64_t kennung, const Zielort& ort) const {
  const auto hier = nachSeite.find(kennung);
  if (hier == nachSeite.end()) return kennung;
  std::vector<PdfRechteck> flaechen;
  for (const Seitenteil& t : hier->second) flaechen.push_back(t.flaeche);
  return hier->second[flaecheBei(flaechen, ort)].kennung;
}

}  // namespace ostrel
