#include "data/bilder/seite_gerade.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>
#include <vector>

#include "data/bilder/jpeg.h"

namespace ostrel {

namespace {

constexpr int groessteProbe = 1200;  // pixels across that are enough to see the skew
constexpr double groessterWinkel = 5, kleinsterWinkel = 0.15;
constexpr double deutlich = 1.1;

uint8_t helligkeit(const uint8_t* bgra) { return uint8_t((299U * bgra[2] + 587U * bgra[1] + 114U * bgra[0]) / 1000U); }

Bildpunkte grauBild(std::span<const uint8_t> pixel, int breite, int hoehe) {
  Bildpunkte aus = leeresBild(breite, hoehe, 1);
  for (size_t i = 0; i < aus.pixel.size(); ++i) aus.pixel[i] = helligkeit(pixel.data() + i * 4);
  return aus;
}

// Lines of text that run at the angle that is tried fall into few rows, densely.
class Zeilenprofil {
 public:
  Zeilenprofil(std::span<const uint8_t> grau, int breite, int hoehe)
      : _schritt(std::max(1, int(std::ceil(std::sqrt(double(breite) * hoehe / 600'000))))),
        _rand(breite * std::sin(groessterWinkel * std::numbers::pi / 180) + 2),
        _zeilen(size_t(std::ceil(hoehe + 2 * _rand)) + 2) {
    const int weit = std::max(3, breite / 100);
    const auto dunkel = [&](int x, int y) {
      return x < 0 || y < 0 || x >= breite || y >= hoehe || grau[size_t(y) * size_t(breite) + size_t(x)] < 128;
    };
    const auto flaechig = [&](int x, int y) {  // dark pictures are no lines
      return dunkel(x - weit, y) && dunkel(x + weit, y) && dunkel(x, y - weit) && dunkel(x, y + weit);
    };
    for (int x = 0; x < breite; x += _schritt) {
      int von = 0, bis = hoehe;  // nor is what the scanner shows above and below the paper
      while (von < bis && dunkel(x, von)) ++von;
      while (bis > von && dunkel(x, bis - 1)) --bis;
      for (int y = (von + _schritt - 1) / _schritt * _schritt; y < bis; y += _schritt)
        if (dunkel(x, y) && !flaechig(x, y)) _dunkle.push_back({float(x), float(y)});
    }
  }

  size_t dunkle() const { return _dunkle.size(); }

  double vorsprung(double winkel) { return double(guete(winkel)) / double(std::max<int64_t>(1, guete(0))); }

  double dichte(double winkel) {
    return double(guete(winkel)) * double(_zeilen.size()) / (double(_dunkle.size()) * double(_dunkle.size()));
  }

  // The best of `anzahl` angles from `von` on.
  double bester(double von, double schritt, int anzahl) {
    double bester = von;
    int64_t hoechste = -1;
    for (int i = 0; i < anzahl; ++i) {
      const double winkel = von + schritt * i;
      if (const int64_t g = guete(winkel); g > hoechste) {
        hoechste = g;
        bester = winkel;
      }
    }
    return bester;
  }

 private:
  struct Punkt {
    float x, y;
  };

  int64_t guete(double winkel) {
    const double t = winkel * std::numbers::pi / 180;
    const float c = float(std::cos(t) / _schritt), s = float(std::sin(t) / _schritt), d = float(_rand / _schritt);
    std::ranges::fill(_zeilen, 0);
    for (const Punkt& p : _dunkle) {
      const int zeile = int(p.y * c - p.x * s + d);
      if (size_t(zeile) < _zeilen.size()) ++_zeilen[size_t(zeile)];
    }
    int64_t summe = 0;
    for (const int64_t n : _zeilen) summe += n * n;
    return summe;
  }

  const int _schritt;
  const double _rand;
  std::vector<int> _zeilen;
  std::vector<Punkt> _dunkle;
};

struct Neigung {
  double winkel = 0;
  double dichte = 0;  // how far the dark points fall into few rows
};

Neigung neigungDerZeilen(std::span<const uint8_t> grau, int breite, int hoehe) {
  Zeilenprofil profil(grau, breite, hoehe);
  if (profil.dunkle() < 200) return {};
  const double grob = profil.bester(-groessterWinkel, 0.1, 101);
  const double fein = profil.bester(grob - 0.1, 0.02, 11);
  // Drawings and a few scattered words fit some angle by chance, which is no skew.
  const bool schraeg = std::fabs(fein) > 1e-9 && profil.vorsprung(fein) >= deutlich;
  return {schraeg ? -fein : 0, profil.dichte(schraeg ? fein : 0)};
}

// The part of a row, as first and last + 1, where `start + x * schritt` lies within 0 and `ende`.
void einengen(double start, double schritt, double ende, int& von, int& bis) {
  if (schritt == 0) {
    if (start < 0 || start > ende) bis = von;
    return;
  }
  double a = -start / schritt, b = (ende - start) / schritt;
  if (a > b) std::swap(a, b);
  von = std::max(von, int(std::ceil(std::clamp(a, -1e9, 1e9))));
  bis = std::min(bis, int(std::floor(std::clamp(b, -1e9, 1e9))) + 1);
}

// Between the four pixels around a place given in 1/65536 pixels.
template <int K>
void mischen(const uint8_t* oben, size_t zeile, uint32_t fx, uint32_t fy, uint8_t* ziel) {
  const uint32_t x = fx >> 8 & 255, y = fy >> 8 & 255;
  const uint32_t a = (256 - x) * (256 - y), b = x * (256 - y), c = (256 - x) * y, d = x * y;
  const uint8_t* unten = oben + zeile;
  for (int k = 0; k < K; ++k)
    ziel[k] = uint8_t((a * oben[k] + b * oben[k + K] + c * unten[k] + d * unten[k + K] + 32768) >> 16);
}

// A picture of K bytes a pixel as it looks when it is turned about its centre, row by row.
template <int K>
class Gedreht {
 public:
  Gedreht(const uint8_t* bild, int breite, int hoehe, double winkel)
      : _bild(bild),
        _breite(breite),
        _hoehe(hoehe),
        _cos(std::cos(winkel * std::numbers::pi / 180)),
        _sin(std::sin(winkel * std::numbers::pi / 180)) {}

  void zeile(int y, uint8_t* ziel) const {
    const size_t laenge = size_t(_breite) * K;
    if (_breite < 2 || _hoehe < 2) {  // a mere line: there is nothing to mix
      std::copy_n(_bild + size_t(y) * laenge, laenge, ziel);
      return;
    }
    std::fill_n(ziel, laenge, 255);
    const double mx = (_breite - 1) / 2.0, my = (_hoehe - 1) / 2.0;
    // Where the row begins in the old picture.
    const double x0 = mx - mx * _cos + (y - my) * _sin, y0 = my + mx * _sin + (y - my) * _cos;
    int von = 0, bis = _breite;
    einengen(x0, _cos, _breite - 1.001, von, bis);
    einengen(y0, -_sin, _hoehe - 1.001, von, bis);
    constexpr double eins = 65536;
    int64_t fx = std::llround((x0 + von * _cos) * eins), fy = std::llround((y0 - von * _sin) * eins);
    const int64_t dx = std::llround(_cos * eins), dy = std::llround(-_sin * eins);
    ziel += size_t(von) * K;
    for (int x = von; x < bis; ++x, fx += dx, fy += dy, ziel += K) {
      const int64_t qx = std::clamp<int64_t>(fx >> 16, 0, _breite - 2),
                    qy = std::clamp<int64_t>(fy >> 16, 0, _hoehe - 2);
      mischen<K>(_bild + size_t(qy) * laenge + size_t(qx) * K, laenge, uint32_t(fx), uint32_t(fy), ziel);
    }
  }

 private:
  const uint8_t* _bild;
  const int _breite, _hoehe;
  const double _cos, _sin;
};

template <int K>
Bildpunkte gedrehtesBild(const Bildpunkte& bild, double winkel) {
  Bildpunkte aus = leeresBild(bild.breite, bild.hoehe, K);
  const Gedreht<K> gedreht(bild.pixel.data(), bild.breite, bild.hoehe, winkel);
  for (int y = 0; y < bild.hoehe; ++y) gedreht.zeile(y, aus.zeile(y));
  return aus;
}

template <class F>
void jedesPixel(std::span<uint8_t> pixel, F&& f) {
  for (uint8_t *p = pixel.data(), *ende = p + pixel.size() / 4 * 4; p != ende; p += 4) f(p);
}

void faerben(uint8_t* p, uint8_t wert) { p[0] = p[1] = p[2] = wert; }

constexpr int NOTIZ = 40;  // that much darker than its paper a note is, at least

// Paper alone has only its grain and what shines through: a threshold within that would make noise of it. A short note
// hardly counts among so many pixels; it is what stands out from the paper.
int otsuSchwelle(const std::array<int64_t, 256>& histogramm) {
  constexpr double TINTE = 20;  // that much darker than the paper, at least
  double anzahl = 0, summe = 0;
  for (int i = 0; i < 256; ++i) {
    anzahl += double(histogramm[size_t(i)]);
    summe += i * double(histogramm[size_t(i)]);
  }
  int beste = 127;
  double groesster = 0, dunkle = 0, dunkleSumme = 0, unterschied = 0;
  for (int i = 0; i < 256; ++i) {
    dunkle += double(histogramm[size_t(i)]);
    dunkleSumme += i * double(histogramm[size_t(i)]);
    if (dunkle == 0) continue;
    if (dunkle == anzahl) break;
    const double abstand = dunkleSumme / dunkle - (summe - dunkleSumme) / (anzahl - dunkle);
    if (const double wert = dunkle * (anzahl - dunkle) * abstand * abstand; wert > groesster) {
      groesster = wert;
      beste = i;
      unterschied = std::fabs(abstand);
    }
  }
  if (unterschied < TINTE) return int(summe / anzahl + (summe > 127 * anzahl ? -NOTIZ : NOTIZ));
  return beste;
}

// The brightest or the darkest that lies within `weite` of each pixel.
template <class Vergleich>
Bildpunkte ringsum(const Bildpunkte& grau, int weite, Vergleich mehr) {
  Bildpunkte quer = grau;
  const auto dazu = [&](uint8_t& wert, uint8_t anderer) { wert = mehr(anderer, wert) ? anderer : wert; };
  for (int y = 0; y < grau.hoehe; ++y)
    for (int d = 1; d <= weite; ++d)
      for (int x = d; x < grau.breite; ++x) {
        dazu(quer.zeile(y)[x - d], grau.zeile(y)[x]);
        dazu(quer.zeile(y)[x], grau.zeile(y)[x - d]);
      }
  Bildpunkte aus = quer;
  for (int y = 0; y < grau.hoehe; ++y)
    for (int z = std::max(0, y - weite); z <= std::min(grau.hoehe - 1, y + weite); ++z)
      for (int x = 0; x < grau.breite; ++x) dazu(aus.zeile(y)[x], quer.zeile(z)[x]);
  return aus;
}

// Pencil and pale stamps are lighter than the one threshold of a page full of print. They are thin, which grey fields
// are not, stand out from what lies around them, and are no soft edges of darker letters. True for their pixels.
std::vector<bool> blasseSchrift(std::span<const uint8_t> pixel, int breite, int hoehe) {
  constexpr int STRICH = 180;  // as wide as the page has room for so many
  const Bildpunkte grau = grauBild(pixel, breite, hoehe),
                   klein = gemittelt(grau, std::max(1, breite / 2), std::max(1, hoehe / 2));  // without its grain
  const int weite = std::max(1, klein.breite / STRICH);
  const Bildpunkte papier = ringsum(ringsum(klein, weite, std::greater()), weite, std::less()),
                   dunkelstes = ringsum(klein, 1, std::less());
  std::vector<bool> aus(grau.pixel.size());
  for (int y = 0; y < hoehe; ++y)
    for (int x = 0; x < breite; ++x) {
      const int kx = std::min(x / 2, klein.breite - 1), ky = std::min(y / 2, klein.hoehe - 1),
                hell = papier.zeile(ky)[kx] - NOTIZ, ton = klein.zeile(ky)[kx];
      aus[size_t(y) * size_t(breite) + size_t(x)] =
          ton <= hell && grau.zeile(y)[x] <= hell && ton - dunkelstes.zeile(ky)[kx] < NOTIZ;
    }
  return aus;
}

// The level below which this part of all pixels lies.
int stufe(const std::array<int64_t, 256>& histogramm, double anteil) {
  const double ziel = anteil * double(std::accumulate(histogramm.begin(), histogramm.end(), int64_t{0}));
  int64_t summe = 0;
  for (int i = 0; i < 255; ++i)
    if (double(summe += histogramm[size_t(i)]) >= ziel) return i;
  return 255;
}

// The darkest 5 % become black, and everything from the 70 % level up (the paper) white, whatever colour it has.
void kontrastStrecken(std::span<uint8_t> pixel, const std::array<int64_t, 256>& histogramm) {
  constexpr double PAPIER = 0.7;
  int dunkel = stufe(histogramm, 0.05);
  const int hell = stufe(histogramm, PAPIER);
  if (hell - dunkel <= 15) return;
  // Few letters are fewer dark pixels than that: these are the paper's own shades.
  if (const int tinte = otsuSchwelle(histogramm); dunkel > tinte) {
    const int64_t punkte = std::accumulate(histogramm.begin(), histogramm.begin() + tinte + 1, int64_t{0});
    dunkel = std::max(0, std::min(stufe(histogramm, double(punkte) / 2 / double(pixel.size() / 4)), hell - 100));
  }
  std::array<std::array<int64_t, 256>, 3> farben{};
  jedesPixel(pixel, [&](const uint8_t* p) {
    for (size_t k = 0; k < 3; ++k) ++farben[k][p[k]];
  });
  std::array<std::array<uint8_t, 256>, 3> neu{};
  for (size_t k = 0; k < 3; ++k) {
    const double weiss = double(hell) / std::max(1, stufe(farben[k], PAPIER));
    for (int v = 0; v < 256; ++v)
      neu[k][size_t(v)] = uint8_t(std::clamp(std::lround((v * weiss - dunkel) * 255.0 / (hell - dunkel)), 0L, 255L));
  }
  jedesPixel(pixel, [&](uint8_t* p) {
    for (size_t k = 0; k < 3; ++k) p[k] = neu[k][p[k]];
  });
}

}  // namespace

GeradesBild seiteGeradeRechnen(std::span<const uint8_t> pixel, int breite, int hoehe) {
  Bildpunkte probe = grauBild(pixel, breite, hoehe);
  if (breite > groessteProbe)
    probe = gemittelt(probe, groessteProbe, std::max(1, int(std::lround(double(hoehe) * groessteProbe / breite))));
  const double winkel = schraeglageSchaetzen(probe.pixel, probe.breite, probe.hoehe);
  if (std::fabs(winkel) < kleinsterWinkel) return {.winkel = winkel};
  const Gedreht<4> gerade(pixel.data(), breite, hoehe, winkel);
  std::vector<uint8_t> zeile(size_t(breite) * 4);
  return {jpegAusBgra(breite, hoehe,
                      [&](int y) {
                        gerade.zeile(y, zeile.data());
                        return zeile.data();
                      }),
          winkel};
}

double schraeglageSchaetzen(std::span<const uint8_t> grau, int breite, int hoehe) {
  const Neigung laengs = neigungDerZeilen(grau, breite, hoehe);
  // On a sheet that was fed in sideways the lines run down the picture. Upright, edges of columns look like lines
  // there.
  const Bildpunkte gekippt = gedreht({breite, hoehe, 1, {grau.begin(), grau.end()}}, 1);
  const Neigung quer = neigungDerZeilen(gekippt.pixel, gekippt.breite, gekippt.hoehe);
  return (quer.dichte > laengs.dichte ? quer : laengs).winkel;
}

Bildpunkte geradeDrehen(const Bildpunkte& bild, double winkel) {
  const auto drehen = bild.kanaele == 1 ? gedrehtesBild<1> : bild.kanaele == 3 ? gedrehtesBild<3> : gedrehtesBild<4>;
  return drehen(bild, winkel);
}

GeradesBild seiteAufbereiten(std::span<uint8_t> pixel, int breite, int hoehe, std::string_view modus) {
  const std::vector<bool> blass = modus == "sw" ? blasseSchrift(pixel, breite, hoehe) : std::vector<bool>();
  pixelAufbereiten(pixel, modus);
  if (modus == "grau") return {.jpeg = jpegAusFarben(grauBild(pixel, breite, hoehe))};
  if (modus == "sw") {  // a tenth of its size, and sharp
    const size_t zeile = (size_t(breite) + 7) / 8;
    std::string bits(zeile * size_t(hoehe), '\0');
    for (size_t i = 0; i < pixel.size() / 4; ++i)
      if (const size_t x = i % size_t(breite); pixel[4 * i] && !blass[i])
        bits[i / size_t(breite) * zeile + x / 8] |= char(128 >> x % 8);
    return {.jpeg = Bytes(std::move(bits)), .zweifarbig = true};
  }
  return {.jpeg = jpegAusBgra(breite, hoehe, [&](int y) { return pixel.data() + size_t(y) * size_t(breite) * 4; })};
}

void pixelAufbereiten(std::span<uint8_t> pixel, std::string_view modus) {
  if (modus == "umkehren")
    return jedesPixel(pixel, [](uint8_t* p) {
      for (int k = 0; k < 3; ++k) p[k] = uint8_t(255 - p[k]);
    });
  if (modus == "grau") return jedesPixel(pixel, [](uint8_t* p) { faerben(p, helligkeit(p)); });
  std::array<int64_t, 256> histogramm{};
  jedesPixel(pixel, [&](const uint8_t* p) { ++histogramm[helligkeit(p)]; });
  if (modus != "sw") return kontrastStrecken(pixel, histogramm);
  const int schwelle = otsuSchwelle(histogramm);
  jedesPixel(pixel, [&](uint8_t* p) { faerben(p, helligkeit(p) > schwelle ? 255 : 0); });
}

}  // namespace ostrel
