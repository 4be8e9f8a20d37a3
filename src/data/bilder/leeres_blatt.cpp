#include "data/bilder/leeres_blatt.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace ostrel {
namespace {

constexpr int HOCH = 1414;  // pixels of the longer side: 120 dpi for A4, where pencil is still to be seen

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

struct Kasten {
  int links = 1 << 30, oben = 1 << 30, rechts = -1, unten = -1, punkte = 0;
  void dazu(int x, int y) {
    links = std::min(links, x), rechts = std::max(rechts, x);
    oben = std::min(oben, y), unten = std::max(unten, y);
    ++punkte;
  }
  int breite() const { return std::max(0, rechts - links + 1); }
  int hoehe() const { return std::max(0, unten - oben + 1); }
};

// Marks with hardly any gap between them: a word, a line of a drawing, a speck.
struct Fleck {
  Kasten ganz{}, innen{};  // `innen`: without what lies in the outer 4 % of the page
  bool amRand = false;     // it reaches the end of the picture
};

class Blatt {
 public:
  explicit Blatt(const Bildpunkte& bild)
      : _b(bild.breite), _h(bild.hoehe), _mm(std::max(_b, _h) / 297.0), _marken(size_t(_b) * size_t(_h)) {
    const Bildpunkte grund = untergrund(bild);
    for (int y = 0; y < _h; ++y)
      for (int x = 0; x < _b; ++x) _marken[ort(x, y)] = hebtSichAb(bild, grund, x, y);
  }

  bool beschrieben() {
    for (int y = 0; y < _h; ++y)
      for (int x = 0; x < _b; ++x)
        if (_marken[ort(x, y)] && istSchrift(fleck(x, y))) return true;
    return false;
  }

 private:
  size_t ort(int x, int y) const { return size_t(y) * size_t(_b) + size_t(x); }

  // Takes it off the page.
  Fleck fleck(int x0, int y0) {
    constexpr int NAH = 4;  // less than 1 mm: the letters of a word
    const int rx = int(std::lround(0.04 * _b)), ry = int(std::lround(0.04 * _h));
    Fleck f;
    std::vector<std::pair<int, int>> offen{{x0, y0}};
    _marken[ort(x0, y0)] = false;
    while (!offen.empty()) {
      const auto [x, y] = offen.back();
      offen.pop_back();
      f.ganz.dazu(x, y);
      if (x >= rx && x < _b - rx && y >= ry && y < _h - ry) f.innen.dazu(x, y);
      f.amRand = f.amRand || x == 0 || y == 0 || x == _b - 1 || y == _h - 1;
      for (int ny = std::max(0, y - NAH); ny <= std::min(_h - 1, y + NAH); ++ny)
        for (int nx = std::max(0, x - NAH); nx <= std::min(_b - 1, x + NAH); ++nx)
          if (_marken[ort(nx, ny)]) {
            _marken[ort(nx, ny)] = false;
            offen.emplace_back(nx, ny);
          }
    }
    return f;
  }

  bool istSchrift(const Fleck& f) const {
    const Kasten& k = f.amRand ? f.innen : f.ganz;  // the scanner's shadow begins at the edge
    const int lang = std::max(k.breite(), k.hoehe()), kurz = std::min(k.breite(), k.hoehe());
    if (lang < 2.5 * _mm) return false;        // dust
    if (f.amRand && kurz < _mm) return false;  // a fold
    const bool obenUnten = k.unten < 0.04 * _h || k.oben >= 0.96 * _h;
    if (f.innen.punkte == 0 && (obenUnten ? k.hoehe() : k.breite()) < _mm) return false;  // the edge of the sheet
    return !istLoch(k);
  }

  // Round or square, filled, and as far from an edge as punches reach.
  bool istLoch(const Kasten& k) const {
    const double b = k.breite(), h = k.hoehe(), lang = std::max(b, h), kurz = std::min(b, h);
    if (lang > 9 * _mm || kurz < 0.7 * lang || k.punkte < 0.6 * b * h) return false;
    const double x = k.links + b / 2, y = k.oben + h / 2;
    return std::min({x, y, _b - x, _h - y}) < 20 * _mm;
  }

  const int _b, _h;
  const double _mm;  // as if the page were A4
  std::vector<uint8_t> _marken;
};

}  // namespace

bool einfarbig(const Bildpunkte& seite) {
  constexpr int GLEICH = 2;
  for (size_t i = 0; i < seite.pixel.size(); ++i)
    if (std::abs(seite.pixel[i] - seite.pixel[i % size_t(seite.kanaele)]) > GLEICH) return false;
  return true;
}

bool ohneSchrift(const Bildpunkte& seite) {
  const int lang = std::max(seite.breite, seite.hoehe);
  if (lang <= HOCH) return !Blatt(seite).beschrieben();
  const auto kleiner = [&](int laenge) { return std::max(1, int(std::lround(double(HOCH) * laenge / lang))); };
  return !Blatt(gemittelt(seite, kleiner(seite.breite), kleiner(seite.hoehe))).beschrieben();
}

}  // namespace ostrel
