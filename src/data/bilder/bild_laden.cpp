#include "data/bilder/bild_laden.h"

#include "data/bilder/bild_sicher.h"
#include "grund/fehler.h"
#include "grund/jpeg_kopf.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int LAENGSTE = 2400;

}  // namespace

std::shared_ptr<const BildDaten> bildDaten(const Bytes& datei) {
  auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
  if (!bild) throw FormatFehler(tr("Bild ließ sich nicht lesen"));
  const auto jpeg = jpegKopf(datei.text());
  return std::make_shared<const BildDaten>(BildDaten{.pixel = Bytes(std::move(bild->pixel)),
                                                     .breite = bild->breite,
                                                     .hoehe = bild->hoehe,
                                                     .jpeg = jpeg && jpeg->lage == 1 ? datei : Bytes()});
}

Aufgabe<std::shared_ptr<const BildDaten>> bildLaden(Bytes datei) {
  return imHintergrund([datei = std::move(datei)] { return bildDaten(datei); });
}

}  // namespace ostrel
