#include "data/scan/nachbearbeiten.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/bilder/seite_gerade.h"
#include "data/satz/satz.h"
#include "grund/abbild.h"

namespace ostrel {
namespace {

// Grey or RGB. Printers' colours are none that a scanner sends.
std::optional<Bildpunkte> gelesen(const Bytes& jpeg) {
  auto bild = jpegLesen(jpeg);
  return bild && bild->kanaele != 4 ? std::move(bild) : std::nullopt;
}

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

Bytes seiteGerade(const Bytes& jpeg) {
  const auto bild = gelesen(jpeg);
  // A picture that is shown turned would lose the note about it.
  if (!bild || satz::bildmasse(jpeg) != std::pair(bild->breite, bild->hoehe)) return jpeg;
  std::vector<uint8_t> bgra(size_t(bild->breite) * size_t(bild->hoehe) * 4, 255);
  const int k = bild->kanaele;
  for (size_t i = 0; i < bgra.size() / 4; ++i)
    for (int farbe = 0; farbe < 3; ++farbe)
      bgra[i * 4 + size_t(farbe)] = bild->pixel[i * size_t(k) + size_t(k == 1 ? 0 : 2 - farbe)];
  return seiteGeradeRechnen(bgra, bild->breite, bild->hoehe).jpeg.value_or(jpeg);
}

}  // namespace

std::vector<ScanBild> beidseitigMischen(const std::vector<ScanBild>& vorderseiten, std::vector<ScanBild> rueckseiten) {
  std::ranges::reverse(rueckseiten);
  std::vector<ScanBild> aus;
  for (size_t i = 0; i < std::max(vorderseiten.size(), rueckseiten.size()); ++i) {
    if (i < vorderseiten.size()) aus.push_back(vorderseiten[i]);
    if (i < rueckseiten.size()) aus.push_back(rueckseiten[i]);
  }
  return aus;
}

Aufgabe<ScanNachbearbeitung> scansNachbearbeiten(std::vector<ScanBild> seiten, bool gerade, bool leer) {
  ScanNachbearbeitung aus;
  for (ScanBild& seite : seiten) {
    if (leer && co_await imHintergrund([daten = seite.daten] { return leereSeite(daten); })) {
      ++aus.entfernt;
      continue;
    }
    if (gerade) {
      const Bytes neu = co_await imHintergrund([daten = seite.daten] { return seiteGerade(daten); });
      seite.daten = co_await DateiAbbild::auslagern(neu, 0);
    }
    aus.seiten.push_back(seite);
  }
  co_return aus;
}

// Writing is many short strokes side by side, however little of the page it covers. Punched holes and dust are few.
bool leereSeite(const Bytes& jpeg) {
  constexpr int BREIT = 1000, STRICH = 12, STRICHE = 70;  // a line of text is still sharp
  auto bild = gelesen(jpeg);
  if (!bild) return false;
  if (bild->breite > BREIT)
    bild = gemittelt(*bild, BREIT, std::max(1, int(std::lround(double(BREIT) * bild->hoehe / bild->breite))));
  const Bildpunkte grund = untergrund(*bild);
  const int rx = int(std::lround(0.04 * bild->breite)), ry = int(std::lround(0.04 * bild->hoehe));
  int64_t marken = 0, punkte = 0;
  int striche = 0;
  for (int y = ry; y < bild->hoehe - ry; ++y) {
    int lang = 0;  // of the mark that we are in
    for (int x = rx; x < bild->breite - rx; ++x, ++punkte) {
      const bool marke = hebtSichAb(*bild, grund, x, y);
      striche += !marke && lang > 0 && lang <= STRICH;
      lang = marke ? lang + 1 : 0;
      marken += marke;
    }
  }
  return punkte > 0 && striche < STRICHE && double(marken) / double(punkte) < 0.004;
}

}  // namespace ostrel
