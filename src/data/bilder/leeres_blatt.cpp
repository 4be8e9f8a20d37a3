#include "data/bilder/leeres_blatt.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace ostrel {
namespace {

constexpr int FELD = 125;  // pixels: wider than letters, narrower than the shadow of a fold

// The commonest tone around each place, one pixel for each field.
Bildpunkte untergrund(const Bildpunkte& bild) {
  Bildpunkte aus = leeresBild((bild.breite + FELD - 1) / FELD, (bild.hoehe + FELD - 1) / FELD, bild.kanaele);
  std::vector<uint8_t> werte;
  for (int fy = 0; fy < aus.hoehe; ++fy)
    for (int fx = 0; fx < aus.breite; ++fx)
      for (int k = 0; k < bild.kanaele; ++k) {
        werte.clear();
        for (int y = fy * FELD; y < std::min(bild.hoehe, (fy + 1) * FELD); ++y)
          for (int x = fx * FELD; x < std::min(bild.breite, (fx + 1) * FELD); ++x)
            werte.push_back(bild.zeile(y)[x * bild.kanaele + k]);
        const auto mitte = werte.begin() + std::ptrdiff_t(werte.size() / 2);
        std::ranges::nth_element(werte, mitte);
        aus.zeile(fy)[fx * bild.kanaele + k] = *mitte;
      }
  return aus;
}

// Clearly lighter or darker, or of another colour. What shines through from the other side is fainter.
bool hebtSichAb(const Bildpunkte& bild, const Bildpunkte& grund, int x, int y) {
  constexpr int DEUTLICH = 32;
  const uint8_t *p = bild.zeile(y) + x * bild.kanaele, *g = grund.zeile(y / FELD) + x / FELD * bild.kanaele;
  for (int k = 0; k < bild.kanaele; ++k)
    if (std::abs(p[k] - g[k]) > DEUTLICH) return true;
  return false;
}

constexpr int BREIT = 1000;           // pixels: a line of text is still sharp
constexpr int STRICH = 12, NAH = 18;  // a stroke is no longer, and its neighbour no farther
constexpr int ZELLE = 40;             // holds a few letters
constexpr int WORT = 10, STRICHE = 70;

// Strokes that have a neighbour in their row, counted by place. Dust and the rims of holes lie alone.
class Schriftdichte {
 public:
  Schriftdichte(int breite, int hoehe)
      : _spalten(breite / ZELLE + 2), _paare(size_t(_spalten) * size_t(hoehe / ZELLE + 2)) {}

  void paar(int x, int y) { ++_paare[size_t(y / ZELLE) * size_t(_spalten) + size_t(x / ZELLE)]; }

  // An entry may lie across four cells.
  int dichteste() const {
    int aus = 0;
    for (size_t i = 0; i + size_t(_spalten) + 1 < _paare.size(); ++i)
      aus = std::max(aus, _paare[i] + _paare[i + 1] + _paare[i + size_t(_spalten)] + _paare[i + size_t(_spalten) + 1]);
    return aus;
  }

 private:
  const int _spalten;
  std::vector<int> _paare;
};

}  // namespace

bool leeresBlatt(const Bildpunkte& ganz) {
  const Bildpunkte bild =
      ganz.breite > BREIT
          ? gemittelt(ganz, BREIT, std::max(1, int(std::lround(double(BREIT) * ganz.hoehe / ganz.breite))))
          : ganz;
  const Bildpunkte grund = untergrund(bild);
  const int rand = int(std::lround(0.01 * bild.breite));  // the edge of the sheet
  Schriftdichte dichte(bild.breite, bild.hoehe);
  int64_t marken = 0, punkte = 0;
  int striche = 0;
  for (int y = rand; y < bild.hoehe - rand; ++y) {
    int lang = 0;  // of the mark that we are in
    int davor = -BREIT;
    bool amRand = true;  // shadows begin there
    for (int x = rand; x < bild.breite - rand; ++x, ++punkte) {
      if (hebtSichAb(bild, grund, x, y)) {
        ++lang;
        marken += !amRand;
        continue;
      }
      if (lang > 0 && lang <= STRICH && !amRand) {
        ++striche;
        if (x - lang - davor <= NAH) dichte.paar(x, y);
        davor = x;
      }
      lang = 0;
      amRand = false;
    }
  }
  return punkte > 0 && striche < STRICHE && dichte.dichteste() < WORT && double(marken) / double(punkte) < 0.004;
}

}  // namespace ostrel
