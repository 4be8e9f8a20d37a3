// Pictures that the engine has drawn, as plain pixels.
#pragma once
#include "data/bilder/bildpunkte.h"
#include "engine/seite.h"

namespace ostrel {

inline Bildpunkte bildpunkteAus(const PdfImage& bild, int kanaele = 3) {  // 3: RGB, 4: RGBA without transparency
  Bildpunkte aus = leeresBild(bild.width, bild.height, kanaele);
  const uint8_t* quelle = bild.pixels.get();
  for (size_t i = 0; i < aus.pixel.size(); i += size_t(kanaele), quelle += 4) {
    aus.pixel[i] = quelle[2];
    aus.pixel[i + 1] = quelle[1];
    aus.pixel[i + 2] = quelle[0];
    if (kanaele == 4) aus.pixel[i + 3] = 255;
  }
  return aus;
}

}  // namespace ostrel
