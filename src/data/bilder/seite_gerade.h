// Pages as pictures: how far they are skewed, turned straight, and made easier to read. All of it is pure work for
// background tasks. Pixels have four bytes (blue, green, red, alpha), in rows from the top without padding; positive
// angles turn clockwise, in degrees.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

struct GeradesBild {
  std::optional<Bytes> jpeg{};  // none: nothing to change
  double winkel = 0;            // that it was, or would have to be, turned by
  bool zweifarbig = false;      // `jpeg` has a bit for each pixel instead, in rows of whole bytes; 1 is white
};

GeradesBild seiteGeradeRechnen(std::span<const uint8_t> pixel, int breite, int hoehe);
// The angle that makes the lines of a page level; 0 when there is too little on it. `grau`: one byte a pixel.
double schraeglageSchaetzen(std::span<const uint8_t> grau, int breite, int hoehe);
// About its centre, in its old size, with white corners.
Bildpunkte geradeDrehen(const Bildpunkte& bild, double winkel);

// `modus`: "umkehren", "grau", "sw" (black and white); anything else stretches the contrast.
GeradesBild seiteAufbereiten(std::span<uint8_t> pixel, int breite, int hoehe, std::string_view modus);
void pixelAufbereiten(std::span<uint8_t> pixel, std::string_view modus);

}  // namespace ostrel
