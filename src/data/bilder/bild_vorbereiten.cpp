/*
 * Decodes a picture at a reduced size, lays it on white and writes the result as JPEG, passing on
 * a failed decoding as nothing.
 */
#include "data/bilder/bild_vorbereiten.h"

#include "data/bilder/bild_sicher.h"
#include "data/bilder/jpeg.h"

namespace ostrel {

std::optional<VorbereitetesBild> bildVorbereiten(const Bytes& datei) {
  constexpr int LAENGSTE = 3000, QUALITAET = 85;
  auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
  if (!bild) return std::nullopt;
  // JPEG keeps no opacity, so each colour is mixed with white by its share: black at opacity 128
  // becomes 127.
  for (size_t i = 0; i + 3 < bild->pixel.size(); i += 4) {
    const int deckung = bild->pixel[i + 3];
    for (size_t k = i; k < i + 3; ++k)
      bild->pixel[k] = uint8_t((bild->pixel[k] * deckung + 255 * (255 - deckung)) / 255);
  }
  return VorbereitetesBild{jpegSchreiben(bild->pixel.data(), bild->breite, bild->hoehe, 4, QUALITAET), bild->breite,
                           bild->hoehe};
}

}  // namespace ostrel
