#include "data/bilder/bild_laden.h"

#include "data/bilder/bild_sicher.h"
#include "data/bilder/farbprofil.h"
#include "data/bilder/jpeg.h"
#include "grund/fehler.h"
#include "grund/jpeg_kopf.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int LAENGSTE = 2400;

// As files get it: photos would grow to many times their size if each pixel were kept as it is.
Bytes jpegVon(const Bytes& datei) {
  const auto kopf = jpegKopf(datei.text());
  if (kopf && kopf->lage == 1 && !Farbprofil::von(datei.text())) return datei;
  if (!istFotoformat(datei.text())) return {};
  const auto ganz = bildSicherDekodieren(datei);
  return ganz ? fotoSchreiben(*ganz).value_or(Bytes()) : Bytes();
}

}  // namespace

std::shared_ptr<const BildDaten> bildDaten(const Bytes& datei) {
  auto bild = bildSicherDekodieren(datei, {.laengste = LAENGSTE});
  if (!bild) throw FormatFehler(tr("Bild ließ sich nicht lesen"));
  return std::make_shared<const BildDaten>(BildDaten{
      .pixel = Bytes(std::move(bild->pixel)), .breite = bild->breite, .hoehe = bild->hoehe, .jpeg = jpegVon(datei)});
}

Aufgabe<std::shared_ptr<const BildDaten>> bildLaden(Bytes datei) {
  return imHintergrund([datei = std::move(datei)] { return bildDaten(datei); });
}

}  // namespace ostrel
