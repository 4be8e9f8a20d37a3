/*
 * Cuts a signature out of a photo or scan: the picture keeps its colours, and its alpha becomes
 * the measure of ink. In the background the file is decoded, Papier estimates the paper's
 * brightness around each pixel, freigestellt turns darkness against it into alpha, tischEntfernen
 * clears large patches at the edge, and the rest is cropped and written as PNG. Measuring the
 * paper has to come first, since it reads the alpha that the next step overwrites. For showing,
 * that PNG is decoded again.
 */
#include "data/bilder/unterschrift_bild.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "data/bilder/bild_laden.h"
#include "data/bilder/bild_sicher.h"
#include "data/bilder/png.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

constexpr int LAENGSTE = 1600;
constexpr int KACHEL = 48;                // pixels: paper is as bright as the bright parts of such a square
constexpr double HELL = 215, TINTE = 85;  // on white paper: no ink from `HELL` on, all ink `TINTE` below

double helligkeit(const uint8_t* p) { return 0.299 * p[0] + 0.587 * p[1] + 0.114 * p[2]; }

// How bright the paper is in each part of the picture: photos have shadows, and paper is not always white.
class Papier {
 public:
  // Rounded up, so a remainder gets a narrower square of its own: 100 pixels make (100 + 47) / 48
  // = 3 columns, the last 4 pixels wide.
  explicit Papier(const Bildpunkte& bild)
      : _spalten((bild.breite + KACHEL - 1) / KACHEL), _zeilen((bild.hoehe + KACHEL - 1) / KACHEL) {
    std::vector<double> roh;
    for (int z = 0; z < _zeilen; ++z)
      for (int s = 0; s < _spalten; ++s) roh.push_back(gemessen(bild, s * KACHEL, z * KACHEL));
    const double hellste = *std::ranges::max_element(roh);
    for (int z = 0; z < _zeilen; ++z)
      for (int s = 0; s < _spalten; ++s) {
        // A square takes the brightest value among itself and its neighbours, so one filled by a
        // thick stroke still counts as paper. The floor of 1 below keeps the later division from
        // meeting zero.
        double wert = hellste * DUNKELSTES;  // a dark blot is ink, not paper
        for (int i = std::max(0, z - 1); i <= std::min(_zeilen - 1, z + 1); ++i)
          for (int j = std::max(0, s - 1); j <= std::min(_spalten - 1, s + 1); ++j)
            wert = std::max(wert, roh[size_t(i * _spalten + j)]);
        _wert.push_back(std::max(wert, 1.0));
      }
  }

  double bei(int x, int y) const {  // between the squares' centres it changes evenly
    // In squares, counted from the centre of the first one: pixel 47 gives 0.49, about half of
    // each neighbour. Clamping holds the outer half squares at the value of the edge.
    const double s = std::clamp((x + 0.5) / KACHEL - 0.5, 0.0, _spalten - 1.0);
    const double z = std::clamp((y + 0.5) / KACHEL - 0.5, 0.0, _zeilen - 1.0);
    const int s0 = int(s), z0 = int(z);
    const auto wert = [&](int i, int j) {
      return _wert[size_t(std::min(j, _zeilen - 1) * _spalten + std::min(i, _spalten - 1))];
    };
    const double oben = std::lerp(wert(s0, z0), wert(s0 + 1, z0), s - s0);
    return std::lerp(oben, std::lerp(wert(s0, z0 + 1), wert(s0 + 1, z0 + 1), s - s0), z - z0);
  }

 private:
  static constexpr double DUNKELSTES = 0.5;  // of the brightest part

  // The level that the brightest tenth of the square reaches: of 2304 pixels the 231st brightest
  // decides, so a few glints do not. Transparent pixels count as white.
  static double gemessen(const Bildpunkte& bild, int links, int oben) {
    std::array<int, 256> anzahl{};
    int alle = 0;
    for (int y = oben; y < std::min(oben + KACHEL, bild.hoehe); ++y)
      for (int x = links; x < std::min(links + KACHEL, bild.breite); ++x, ++alle) {
        const uint8_t* p = bild.zeile(y) + x * 4;
        ++anzahl[size_t(std::lround(std::lerp(255.0, helligkeit(p), p[3] / 255.0)))];
      }
    int heller = 0, wert = 255;
    for (; wert > 0 && (heller += anzahl[size_t(wert)]) * 10 < alle; --wert) {
    }
    return wert;
  }

  int _spalten, _zeilen;
  std::vector<double> _wert;
};

constexpr int SICHTBAR = 40;

// What lies along the edge of a photo is the table below the paper. A stroke of the pen only touches it.
void tischEntfernen(Bildpunkte& bild) {
  constexpr double TISCH = 0.08;  // of the whole edge
  const int b = bild.breite, h = bild.hoehe;
  std::vector<bool> gesehen(size_t(b) * size_t(h));
  std::vector<int> fleck;
  const auto dazu = [&](int x, int y) {
    const size_t i = size_t(y) * size_t(b) + size_t(x);
    // Marked when queued, so a pixel enters the list once and the fill ends. The marks outlive a
    // call, so a patch is not walked again from its next edge pixel.
    if (gesehen[i] || bild.zeile(y)[x * 4 + 3] <= SICHTBAR / 2) return;
    gesehen[i] = true;
    fleck.push_back(int(i));
  };
  const auto pruefen = [&](int x, int y) {
    fleck.clear();
    dazu(x, y);
    int amRand = 0;
    for (size_t n = 0; n < fleck.size(); ++n) {
      const int i = fleck[n] % b, j = fleck[n] / b;
      amRand += i == 0 || j == 0 || i == b - 1 || j == h - 1;
      for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
        if (i + dx >= 0 && i + dx < b && j + dy >= 0 && j + dy < h) dazu(i + dx, j + dy);
    }
    // With 1600 by 1200 pixels a patch is cleared from more than 0.08 * 5600 = 448 pixels at the
    // edge.
    if (amRand > TISCH * 2 * (b + h))
      for (const int i : fleck) bild.zeile(i / b)[i % b * 4 + 3] = 0;
  };
  for (int x = 0; x < b; ++x) pruefen(x, 0), pruefen(x, h - 1);
  for (int y = 0; y < h; ++y) pruefen(0, y), pruefen(b - 1, y);
}

std::optional<Unterschrift> freigestellt(Bildpunkte bild) {
  const Papier papier(bild);
  int links = bild.breite, oben = bild.hoehe, rechts = -1, unten = -1;
  for (int y = 0; y < bild.hoehe; ++y) {
    uint8_t* p = bild.zeile(y);
    for (int x = 0; x < bild.breite; ++x, p += 4) {
      const double hell = helligkeit(p) * 255 / papier.bei(x, y);
      // On paper of 200, a pixel of 160 becomes 204 and gets 11 / 85 of full alpha, 33, too faint
      // for the crop; one of 100 becomes 127.5 and is full ink. Multiplying keeps transparent what
      // was so before.
      p[3] = uint8_t(std::lround(std::clamp((HELL - hell) / TINTE, 0.0, 1.0) * p[3]));
    }
  }
  tischEntfernen(bild);
  for (int y = 0; y < bild.hoehe; ++y)
    for (int x = 0; x < bild.breite; ++x) {
      if (bild.zeile(y)[x * 4 + 3] <= SICHTBAR) continue;
      links = std::min(links, x), rechts = std::max(rechts, x);
      oben = std::min(oben, y), unten = y;
    }
  if (rechts < 0) return std::nullopt;
  const int rand = int(std::lround(0.03 * std::max(rechts - links, unten - oben))) + 2;
  links = std::max(0, links - rand), oben = std::max(0, oben - rand);
  rechts = std::min(bild.breite - 1, rechts + rand), unten = std::min(bild.hoehe - 1, unten + rand);
  const Bildpunkte aus = ausschnitt(bild, links, oben, rechts - links + 1, unten - oben + 1);
  return Unterschrift{.verhaeltnis = double(aus.breite) / aus.hoehe, .png = pngSchreiben(aus)};
}

}  // namespace

Aufgabe<std::optional<Unterschrift>> unterschriftAusBild(Bytes datei) {
  return imHintergrund([datei = std::move(datei)]() -> std::optional<Unterschrift> {
    auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
    return bild ? freigestellt(std::move(*bild)) : std::nullopt;
  });
}

// A PNG that cannot be decoded gives null like a drawn signature, so callers have one case to
// handle.
std::shared_ptr<const BildDaten> unterschriftBild(const Unterschrift& u) {
  try {
    return u.png ? bildDaten(*u.png) : nullptr;
  } catch (const FormatFehler&) {
    return nullptr;
  }
}

}  // namespace ostrel
