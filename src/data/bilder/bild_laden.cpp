#include "data/bilder/bild_laden.h"

#include "data/bilder/bild_sicher.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int LAENGSTE = 2400;

struct AmEnde {};  // a number beyond the data

struct Leser {
  const Bytes& daten;
  bool klein = false;  // little-endian

  size_t zahl(size_t ort, int bytes) const {
    if (ort > daten.size() || daten.size() - ort < size_t(bytes)) throw AmEnde();
    size_t wert = 0;
    for (int i = 0; i < bytes; ++i) {
      const size_t b = daten[ort + size_t(klein ? bytes - 1 - i : i)];
      wert = wert << 8 | b;
    }
    return wert;
  }
};

int ausrichtung(const Bytes& jpeg) {
  Leser l{jpeg};
  for (size_t p = 2;; p += 2 + l.zahl(p + 2, 2)) {
    while (l.zahl(p, 2) == 0xFFFF) ++p;  // padding
    const size_t marke = l.zahl(p, 2);
    if (marke >> 8 != 0xFF || marke == 0xFFDA || marke == 0xFFD9) return 1;
    if (marke != 0xFFE1 || l.zahl(p + 4, 4) != 0x45786966) continue;  // "Exif"
    const size_t tiff = p + 10;
    l.klein = l.zahl(tiff, 1) == 'I';
    const size_t verzeichnis = tiff + l.zahl(tiff + 4, 4);
    for (size_t i = 0, n = l.zahl(verzeichnis, 2); i < n; ++i) {
      const size_t eintrag = verzeichnis + 2 + 12 * i;
      if (l.zahl(eintrag, 2) != 0x0112) continue;
      const size_t wert = l.zahl(eintrag + 8, 2);
      return wert >= 1 && wert <= 8 ? int(wert) : 1;
    }
    return 1;
  }
}

}  // namespace

bool istJpeg(const Bytes& datei) {
  return datei.size() > 3 && datei[0] == 0xFF && datei[1] == 0xD8 && datei[2] == 0xFF;
}

int exifAusrichtung(const Bytes& jpeg) {
  try {
    return ausrichtung(jpeg);
  } catch (const AmEnde&) {
    return 1;
  }
}

std::shared_ptr<const BildDaten> bildDaten(const Bytes& datei) {
  auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
  if (!bild) throw FormatFehler(tr("Bild ließ sich nicht lesen"));
  const bool aufrecht = istJpeg(datei) && exifAusrichtung(datei) == 1;
  return std::make_shared<const BildDaten>(BildDaten{.pixel = Bytes(std::move(bild->pixel)),
                                                     .breite = bild->breite,
                                                     .hoehe = bild->hoehe,
                                                     .jpeg = aufrecht ? datei : Bytes()});
}

Aufgabe<std::shared_ptr<const BildDaten>> bildLaden(Bytes datei) {
  return imHintergrund([datei = std::move(datei)] { return bildDaten(datei); });
}

}  // namespace ostrel
