/*
 * Works out which sheet shows a place once a page was divided or resized, and shifts destinations
 * accordingly. zielort and zielVerlegen read and change the coordinates by the axis letters that
 * achsen gives for the destination's kind. Seitenteile::bei hands a place to flaecheBei, which
 * picks the nearest area.
 */
#include "data/pdf_roh/uebernahme/seitenteile.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace ostrel {

namespace {

// Of the numbers behind the destination's kind.
std::string_view achsen(const std::vector<PdfWert>& angaben) {
  const std::string art = angaben.empty() ? "" : angaben[0].name();
  if (art == "/XYZ") return "xy";
  if (art == "/FitR") return "xyxy";
  if (art == "/FitH" || art == "/FitBH") return "y";
  if (art == "/FitV" || art == "/FitBV") return "x";
  return "";
}

}  // namespace

Zielort zielort(const std::vector<PdfWert>& angaben) {
  Zielort aus;
  const std::string_view a = achsen(angaben);
  for (size_t i = 0; i < a.size() && i + 1 < angaben.size(); ++i) {
    if (a[i] == 'y') aus.oben = angaben[i + 1].zahl();  // the last one is the upper one
    // Only the first x: in /FitR the second one is the right edge.
    if (a[i] == 'x' && i == 0) aus.links = angaben[i + 1].zahl();
  }
  return aus;
}

void zielVerlegen(std::vector<PdfWert>& angaben, const Verlegung& v) {
  const std::string_view a = achsen(angaben);
  // A null stays, as it tells the viewer to keep its present value; so does the zoom of /XYZ,
  // which has no letter.
  for (size_t i = 0; i < a.size() && i + 1 < angaben.size(); ++i)
    if (const auto zahl = angaben[i + 1].zahl()) angaben[i + 1] = a[i] == 'x' ? v.x(*zahl) : v.y(*zahl);
}

size_t flaecheBei(const std::vector<PdfRechteck>& flaechen, const Zielort& ort) {
  constexpr double ZEILE = 10;  // what people are led to stands below the height that is named, and right of the edge
  const auto abstand = [&](const PdfRechteck& r) {
    // A height of 400 is looked for at 390, so that of two areas that meet at 400 the lower one
    // wins. A coordinate that is not given takes the area's own edge and adds no distance; without
    // both, the first area is the answer.
    const double x = ort.links ? *ort.links + 1 : r.links, y = ort.oben ? *ort.oben - ZEILE : r.oben;
    return std::hypot(x - std::clamp(x, r.links, r.rechts), y - std::clamp(y, r.unten, r.oben));
  };
  return size_t(std::ranges::min_element(flaechen, {}, abstand) - flaechen.begin());
}

Seitenteil Seitenteile::bei(int64_t kennung, const Zielort& ort) const {
  const auto hier = nachSeite.find(kennung);
  if (hier == nachSeite.end()) return {.kennung = kennung};
  std::vector<PdfRechteck> flaechen;
  for (const Seitenteil& t : hier->second) flaechen.push_back(t.flaeche);
  return hier->second[flaecheBei(flaechen, ort)];
}

}  // namespace ostrel
