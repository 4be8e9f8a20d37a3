/*
 * Computes new pictures from rows of interleaved bytes and leaves the source as it was. Scaling by
 * means first works out which old columns and rows each new one covers, then adds up rows before
 * columns. The blur runs a sliding mean over rows and columns of a copy, one channel at a time.
 * The other functions find a source pixel for each target pixel, or copy pieces of rows. Sizes are
 * taken as given, so callers must pass ones that fit the picture.
 */
#include "data/bilder/bildpunkte.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace ostrel {

namespace {

// Mean over a row or column of `anzahl` pixels that lie `schritt` bytes apart; beyond its ends the last pixel goes on.
void mitteln(uint8_t* pixel, int anzahl, size_t schritt, int weite, std::vector<uint8_t>& alt) {
  // The result overwrites the pixels while later means still need the old values, hence this copy.
  // The caller lends the buffer so that it is not allocated anew for each row.
  alt.resize(size_t(anzahl));
  for (int i = 0; i < anzahl; ++i) alt[size_t(i)] = pixel[size_t(i) * schritt];
  const auto bei = [&](int i) { return int(alt[size_t(std::clamp(i, 0, anzahl - 1))]); };
  const int breite = 2 * weite + 1;
  int64_t summe = 0;
  for (int i = -weite; i <= weite; ++i) summe += bei(i);
  for (int i = 0; i < anzahl; ++i) {
    pixel[size_t(i) * schritt] = uint8_t((summe + breite / 2) / breite);
    // The window moves on by one pixel, so each mean costs the same at any width. With weite 1,
    // the values 0, 0, 30 become 0, 10, 20, as the last 30 counts again beyond the end.
    summe += bei(i + weite + 1) - bei(i - weite);
  }
}

// Which old pixels a new one covers, and how much of the first and last.
struct Anteil {
  // The range runs from von up to, but not including, bis.
  int von = 0, bis = 0;
  double erster = 1, letzter = 1;
  float gewicht(int i) const { return float(i == von ? erster : i == bis - 1 ? letzter : 1); }
};
// From 3 pixels to 2, the first new one covers pixel 0 fully and half of pixel 1, the second the
// other half and pixel 2. The weights of each new pixel add up to alt / neu.
std::vector<Anteil> anteile(int alt, int neu) {
  std::vector<Anteil> aus;
  for (int i = 0; i < neu; ++i) {
    const double von = double(i) * alt / neu, bis = double(i + 1) * alt / neu;
    // The small deduction keeps a rounding error just above a whole number from adding one more
    // pixel.
    Anteil a{int(von), std::min(alt, int(std::ceil(bis - 1e-9)))};
    a.bis = std::max(a.bis, a.von + 1);
    a.erster = std::min(bis, a.von + 1.0) - von;
    // When enlarging, a new pixel may lie within a single old one: then first and last are the
    // same, and its weight is the part covered.
    a.letzter = a.bis - a.von > 1 ? bis - (a.bis - 1) : a.erster;
    aus.push_back(a);
  }
  return aus;
}

}  // namespace

Bildpunkte leeresBild(int breite, int hoehe, int kanaele) {
  return {breite, hoehe, kanaele, std::vector<uint8_t>(size_t(breite) * size_t(hoehe) * size_t(kanaele))};
}

// The rectangle must lie within the picture, as the rows are copied without clipping.
Bildpunkte ausschnitt(const Bildpunkte& bild, int links, int oben, int breite, int hoehe) {
  Bildpunkte aus = leeresBild(breite, hoehe, bild.kanaele);
  for (int y = 0; y < hoehe; ++y)
    std::copy_n(bild.zeile(oben + y) + links * bild.kanaele, breite * bild.kanaele, aus.zeile(y));
  return aus;
}

Bildpunkte gemittelt(const Bildpunkte& bild, int breite, int hoehe) {
  Bildpunkte aus = leeresBild(breite, hoehe, bild.kanaele);
  const std::vector<Anteil> spalten = anteile(bild.breite, breite), zeilen = anteile(bild.hoehe, hoehe);
  // Old pixels to a new one, which is also the sum of all weights in both directions; dividing by
  // it turns the sums into means.
  const float flaeche = float(double(bild.breite) / breite * bild.hoehe / hoehe);
  const size_t k = size_t(bild.kanaele);
  std::vector<float> zeile(size_t(bild.breite) * k);  // the old rows that the new one covers, added up
  for (int y = 0; y < hoehe; ++y) {
    const Anteil& z = zeilen[size_t(y)];
    std::ranges::fill(zeile, 0.0F);
    for (int j = z.von; j < z.bis; ++j) {
      const float gewicht = z.gewicht(j);
      const uint8_t* quelle = bild.zeile(j);
      for (size_t i = 0; i < zeile.size(); ++i) zeile[i] += gewicht * float(quelle[i]);
    }
    uint8_t* ziel = aus.zeile(y);
    for (const Anteil& s : spalten) {
      for (size_t c = 0; c < k; ++c) {
        float summe = 0;
        for (int i = s.von; i < s.bis; ++i) summe += s.gewicht(i) * zeile[size_t(i) * k + c];
        *ziel++ = uint8_t(std::clamp(summe / flaeche + 0.5F, 0.0F, 255.0F));
      }
    }
  }
  return aus;
}

Bildpunkte vergroebert(const Bildpunkte& bild, int breite, int hoehe) {
  Bildpunkte aus = leeresBild(breite, hoehe, bild.kanaele);
  const size_t k = size_t(bild.kanaele);
  for (int y = 0; y < hoehe; ++y) {
    // Rounded down, so the index stays below the old height; the 64 bits keep the product from
    // overflowing.
    const uint8_t* quelle = bild.zeile(int(int64_t(y) * bild.hoehe / hoehe));
    for (int x = 0; x < breite; ++x)
      std::memcpy(aus.zeile(y) + size_t(x) * k, quelle + size_t(int64_t(x) * bild.breite / breite) * k, k);
  }
  return aus;
}

Bildpunkte gedreht(const Bildpunkte& bild, int viertel) {
  // Brings any number of turns to 0 to 3; -1 becomes 3.
  viertel &= 3;
  const int b = bild.breite, h = bild.hoehe;
  Bildpunkte aus = leeresBild(viertel % 2 ? h : b, viertel % 2 ? b : h, bild.kanaele);
  const size_t k = size_t(bild.kanaele);
  for (int y = 0; y < aus.hoehe; ++y) {
    for (int x = 0; x < aus.breite; ++x) {
      // Looks up where each target pixel comes from. After one turn the upper left one is the old
      // lower left one: x = 0, y = 0 reads column 0, row h - 1.
      const int qx = viertel == 0 ? x : viertel == 1 ? y : viertel == 2 ? b - 1 - x : b - 1 - y;
      const int qy = viertel == 0 ? y : viertel == 1 ? h - 1 - x : viertel == 2 ? h - 1 - y : x;
      std::memcpy(aus.zeile(y) + size_t(x) * k, bild.zeile(qy) + size_t(qx) * k, k);
    }
  }
  return aus;
}

// Three plain means one after the other come close to a Gaussian, at a cost that does not grow with the radius.
Bildpunkte weichgezeichnet(const Bildpunkte& bild, int radius) {
  Bildpunkte aus = bild;
  // An empty row would leave the clamping in mitteln without a valid range.
  if (aus.pixel.empty() || radius < 1) return aus;
  const double sigma = radius / 2.0;
  // Three means of width w have a variance of (w * w - 1) / 4 together; solved for sigma this
  // gives w, and weite is half of w - 1. Radius 8 means sigma 4, w about 8.06 and weite 4, so a
  // window of 9 pixels.
  const int weite = std::max(1, int(std::lround((std::sqrt(4 * sigma * sigma + 1) - 1) / 2)));
  const size_t k = size_t(bild.kanaele), reihe = size_t(bild.breite) * k;
  std::vector<uint8_t> alt;
  for (int lauf = 0; lauf < 3; ++lauf) {
    for (int y = 0; y < aus.hoehe; ++y)
      for (size_t c = 0; c < k; ++c) mitteln(aus.zeile(y) + c, aus.breite, k, weite, alt);
    // x counts bytes, not pixels, so this covers every channel of every column.
    for (size_t x = 0; x < reihe; ++x) mitteln(aus.pixel.data() + x, aus.hoehe, reihe, weite, alt);
  }
  return aus;
}

}  // namespace ostrel
