/*
 * Finds the box around all pixels that are not paper, widens it by a margin, and writes that part
 * as PNG, with its paper made transparent if wanted. Picture files skip the cutting: they are
 * decoded and written again.
 */
#include "data/bilder/stempel_bild.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/bild_sicher.h"
#include "data/bilder/png.h"

namespace ostrel {
namespace {

bool papier(const uint8_t* p) { return p[3] < 16 || (p[0] >= 235 && p[1] >= 235 && p[2] >= 235); }

}  // namespace

std::optional<Bytes> stempelAusPixeln(const Bildpunkte& bild, bool durchsichtig) {
  int links = bild.breite, oben = bild.hoehe, rechts = -1, unten = -1;
  for (int y = 0; y < bild.hoehe; ++y) {
    const uint8_t* p = bild.zeile(y);
    for (int x = 0; x < bild.breite; ++x, p += 4) {
      if (papier(p)) continue;
      links = std::min(links, x), rechts = std::max(rechts, x);
      // Rows come in rising order, so the last one with ink is the lowest.
      oben = std::min(oben, y), unten = y;
    }
  }
  if (rechts < 0) return std::nullopt;
  // Half a percent of the longer side, at least 2: 5 pixels for a page of 1000 by 800.
  const int rand = std::max(2, int(std::lround(0.005 * std::max(bild.breite, bild.hoehe))));
  links = std::max(0, links - rand), oben = std::max(0, oben - rand);
  rechts = std::min(bild.breite - 1, rechts + rand), unten = std::min(bild.hoehe - 1, unten + rand);
  Bildpunkte aus = ausschnitt(bild, links, oben, rechts - links + 1, unten - oben + 1);
  // Only alpha changes, also for white areas enclosed by the drawing.
  if (durchsichtig)
    for (size_t i = 0; i < aus.pixel.size(); i += 4)
      if (papier(&aus.pixel[i])) aus.pixel[i + 3] = 0;
  return pngSchreiben(aus);
}

std::optional<Bytes> stempelPngAusBild(const Bytes& datei) {
  constexpr int LAENGSTE = 1200;
  const auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
  return bild ? std::optional(pngSchreiben(*bild)) : std::nullopt;
}

}  // namespace ostrel
