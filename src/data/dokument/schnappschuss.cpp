/*
 * Draws a part of a page as a picture, and covers a picture with random tones from its own range.
 * bereichRendern caps the scale before it asks the engine, draws the page unturned and turns the
 * result last. In ueberdecken, mosaik averages the picture to one pixel per block and replaces
 * these by chance; the blocks are then enlarged to the old size and, unless `verpixeln` is set,
 * blurred.
 */
#include "data/dokument/schnappschuss.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/pdfium/bildpunkte_aus.h"

namespace ostrel {

Aufgabe<std::optional<Bildpunkte>> bereichRendern(PdfPagePtr seite, PdfRechteck r, BereichOptionen o) {
  constexpr double meiste = 25'000'000, laengste = 30'000;  // pixels; in all, and in one direction
  const Seitenmasse m = ungedrehteGroesse(*seite);
  double s = o.dpi / 72;
  // 3000 by 3000 points at 200 dpi would take 69.4 million pixels; the root of 25 / 69.4 is 0.6,
  // so both sides shrink to 5000 pixels.
  if (const double pixel = r.flaeche() * s * s; pixel > meiste) s *= std::sqrt(meiste / pixel);
  // A long thin strip can pass the check of the area, so its longer side has a limit, too; 1.0
  // keeps an empty area from dividing by zero.
  s = std::min(s, laengste / std::max({r.breite(), r.hoehe(), 1.0}));
  const auto bild = co_await seite->render({.fullWidth = m.breite * s,
                                            .fullHeight = m.hoehe * s,
                                            .x = int(std::lround(r.links * s)),
                                            .y = int(std::lround((m.hoehe - r.oben) * s)),
                                            .width = std::max(1, int(std::lround(r.breite() * s))),
                                            .height = std::max(1, int(std::lround(r.hoehe() * s))),
                                            .rotationOverride = PdfPageRotation::none});
  if (!bild) co_return std::nullopt;
  Bildpunkte aus = bildpunkteAus(*bild, 4);
  co_return o.aufrecht && seite->rotation() != PdfPageRotation::none ? gedreht(aus, int(seite->rotation()))
                                                                     : std::move(aus);
}

namespace {

// Blocks of chance between the darkest and the brightest tone of the real ones. The real ones would tell what stood
// there: whoever knows the font need only try which text gives the same. For that reason the tones are rough, too.
Bildpunkte mosaik(const Bildpunkte& bild, int breite, int hoehe) {
  constexpr int stufe = 32;
  Bildpunkte aus = gemittelt(bild, breite, hoehe);
  std::random_device zufall;
  std::vector<uint32_t> anteile(aus.pixel.size() / size_t(aus.kanaele));
  for (uint32_t& a : anteile) a = zufall() % 256;
  // The channels have ranges of their own, but a block has one share for all of them, so its
  // channels move together between dark and bright.
  for (size_t k = 0; k < size_t(aus.kanaele); ++k) {
    int dunkel = 255, hell = 0;
    for (size_t i = k; i < aus.pixel.size(); i += size_t(aus.kanaele)) {
      dunkel = std::min<int>(dunkel, aus.pixel[i]);
      hell = std::max<int>(hell, aus.pixel[i]);
    }
    // Rounds to the nearest multiple of 32: 40 becomes 32, 200 becomes 192, and 250 would become
    // 256, which no longer fits into a byte.
    const auto grob = [](int ton) { return std::min((ton + stufe / 2) / stufe * stufe, 255); };
    for (size_t i = 0; i < anteile.size(); ++i)
      aus.pixel[i * size_t(aus.kanaele) + k] =
          uint8_t(grob(dunkel) + (grob(hell) - grob(dunkel)) * int(anteile[i]) / 255);
  }
  return aus;
}

}  // namespace

Bildpunkte ueberdecken(const Bildpunkte& bild, bool verpixeln, double breite, double hoehe) {
  constexpr double block = 6;  // points
  const auto bloecke = [](double laenge) { return std::max(1, int(std::lround(laenge / block))); };
  const Bildpunkte grob = vergroebert(mosaik(bild, bloecke(breite), bloecke(hoehe)), bild.breite, bild.hoehe);
  if (verpixeln) return grob;
  const int radius = std::max(4, int(std::lround(0.35 * std::min(bild.breite, bild.hoehe))));
  return weichgezeichnet(grob, radius);
}

}  // namespace ostrel
