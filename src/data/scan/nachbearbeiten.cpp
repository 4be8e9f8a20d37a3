#include "data/scan/nachbearbeiten.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/bilder/leeres_blatt.h"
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
    const bool ist = leer && co_await imHintergrund([daten = seite.daten] { return leereSeite(daten); });
    aus.leer.push_back(ist);
    if (gerade && !ist) {
      const Bytes neu = co_await imHintergrund([daten = seite.daten] { return seiteGerade(daten); });
      seite.daten = co_await DateiAbbild::auslagern(neu, 0);
    }
    aus.seiten.push_back(seite);
  }
  co_return aus;
}

bool leereSeite(const Bytes& jpeg) {
  const auto bild = gelesen(jpeg);
  return bild && ohneSchrift(*bild);
}

}  // namespace ostrel
