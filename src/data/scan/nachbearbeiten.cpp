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

int helligkeit(const uint8_t* p, int kanaele) {
  return kanaele == 1 ? p[0] : (299 * p[0] + 587 * p[1] + 114 * p[2]) / 1000;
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

bool leereSeite(const Bytes& jpeg) {
  auto bild = gelesen(jpeg);
  if (!bild) return false;
  if (bild->breite > 400)
    bild = gemittelt(*bild, 400, std::max(1, int(std::lround(400.0 * bild->hoehe / bild->breite))));
  const int rx = int(std::lround(0.04 * bild->breite)), ry = int(std::lround(0.04 * bild->hoehe));
  std::vector<int> werte;
  for (int y = ry; y < bild->hoehe - ry; ++y)
    for (int x = rx; x < bild->breite - rx; ++x)
      werte.push_back(helligkeit(bild->zeile(y) + x * bild->kanaele, bild->kanaele));
  if (werte.empty()) return false;
  std::ranges::sort(werte);
  const int papier = werte[werte.size() * 9 / 10];
  const auto unter = [&](int grenze) { return std::ranges::lower_bound(werte, grenze) - werte.begin(); };
  auto schrift = unter(papier - std::max(papier / 3, 60));
  if (papier < 128) schrift += std::ptrdiff_t(werte.size()) - unter(papier + 60);  // light writing on a dark page
  return double(schrift) / double(werte.size()) < 0.002;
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

}  // namespace ostrel
