// Pages of scanned text that are turned straight: users wait for this, page after page.
#include <cstring>

#include "data/bilder/jpeg.h"
#include "data/bilder/seite_gerade.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

TEMPO(seite_gerade) {
  constexpr int breite = 2480, hoehe = 3508;  // A4 at 300 dpi
  std::vector<uint8_t> pixel(size_t(breite) * hoehe * 4, 255);
  for (int y = 300; y < 3200; ++y)
    for (int x = 200; x < 2200; ++x)
      if ((y + x / 30) % 60 < 20 && x % 23 < 9) std::memset(&pixel[(size_t(y) * breite + size_t(x)) * 4], 0, 3);
  tempo::vergleichen(
      "straighten an A4 page of 300 dpi against writing it as JPEG", [&] { seiteGeradeRechnen(pixel, breite, hoehe); },
      [&] { jpegSchreiben(pixel.data(), breite, hoehe, 4); }, 10);
}

}  // namespace
}  // namespace ostrel
