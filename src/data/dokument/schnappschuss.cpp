#include "data/dokument/schnappschuss.h"

#include <algorithm>
#include <cmath>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/pdfium/bildpunkte_aus.h"

namespace ostrel {

Aufgabe<std::optional<Bildpunkte>> bereichRendern(PdfPagePtr seite, PdfRechteck r, BereichOptionen o) {
  constexpr double meiste = 25'000'000, laengste = 30'000;  // pixels; in all, and in one direction
  const Seitenmasse m = ungedrehteGroesse(*seite);
  double s = o.dpi / 72;
  if (const double pixel = r.flaeche() * s * s; pixel > meiste) s *= std::sqrt(meiste / pixel);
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

Bildpunkte ueberdecken(const Bildpunkte& bild, bool verpixeln, double breite, double hoehe) {
  constexpr double block = 6;  // points
  if (verpixeln) {
    const auto bloecke = [](double laenge) { return std::max(1, int(std::lround(laenge / block))); };
    return vergroebert(gemittelt(bild, bloecke(breite), bloecke(hoehe)), bild.breite, bild.hoehe);
  }
  const int radius = std::max(4, int(std::lround(0.35 * std::min(bild.breite, bild.hoehe))));
  return weichgezeichnet(weichgezeichnet(bild, radius), radius);
}

}  // namespace ostrel
