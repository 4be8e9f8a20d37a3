// Pictures as plain pixels: scaled, turned and blurred.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace ostrel {

struct Bildpunkte {
  int breite = 0, hoehe = 0;
  int kanaele = 4;  // bytes a pixel; rows from the top without padding
  std::vector<uint8_t> pixel{};

  uint8_t* zeile(int y) { return pixel.data() + size_t(y) * size_t(breite) * size_t(kanaele); }
  const uint8_t* zeile(int y) const { return pixel.data() + size_t(y) * size_t(breite) * size_t(kanaele); }
};

Bildpunkte leeresBild(int breite, int hoehe, int kanaele);  // all 0
Bildpunkte ausschnitt(const Bildpunkte& bild, int links, int oben, int breite, int hoehe);
Bildpunkte gemittelt(const Bildpunkte& bild, int breite, int hoehe);    // each pixel the mean of what it covers
Bildpunkte vergroebert(const Bildpunkte& bild, int breite, int hoehe);  // each pixel the nearest one
Bildpunkte gedreht(const Bildpunkte& bild, int viertel);                // quarter turns clockwise
Bildpunkte weichgezeichnet(const Bildpunkte& bild, int radius);         // like a Gaussian blur

}  // namespace ostrel
