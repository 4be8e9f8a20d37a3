#include "data/seiteninhalt/seiten/seitenbild.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/pdfium/bildpunkte_aus.h"
#include "data/pdfium/rechteck.h"
#include "engine/dokument.h"
#include "grund/nebeneinander.h"

namespace ostrel {

namespace {

PdfRechteck sichtbar(FPDF_PAGE seite) {
  FS_RECTF r;
  return FPDF_GetPageBoundingBox(seite, &r) ? pdfRechteck(r)
                                            : PdfRechteck{0, 0, FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite)};
}

// A pixel more on every side: smoothing spreads the content that far. `breite` and `hoehe` are the page's.
void decken(Bildpunkte& bild, const Deckung& d, double breite, double hoehe) {
  const double kx = bild.breite / breite, ky = bild.hoehe / hoehe;
  const auto grenze = [](double wert, int ende) { return int(std::clamp(wert, 0.0, double(ende))); };
  const double links = d.flaeche.links * kx, oben = (hoehe - d.flaeche.oben) * ky;
  const double rechts = d.flaeche.rechts * kx, unten = (hoehe - d.flaeche.unten) * ky;
  const int x0 = grenze(std::floor(links) - 1, bild.breite), x1 = grenze(std::ceil(rechts) + 1, bild.breite);
  const int y0 = grenze(std::floor(oben) - 1, bild.hoehe), y1 = grenze(std::ceil(unten) + 1, bild.hoehe);
  const auto stelle = [](double von, double bis, int wo, int anzahl) {  // in the picture that covers the area
    return std::clamp(int((wo + 0.5 - von) / std::max(bis - von, 1e-6) * anzahl), 0, anzahl - 1);
  };
  const bool mitBild = d.bild && d.bild->pixel.size() >= size_t(d.bild->breite) * size_t(d.bild->hoehe) * 4 &&
                       d.bild->breite > 0 && d.bild->hoehe > 0;
  for (int y = y0; y < y1; ++y) {
    uint8_t* ziel = bild.zeile(y) + size_t(x0) * 3;
    for (int x = x0; x < x1; ++x, ziel += 3) {
      if (mitBild) {
        const size_t ort = size_t(stelle(oben, unten, y, d.bild->hoehe)) * size_t(d.bild->breite) +
                           size_t(stelle(links, rechts, x, d.bild->breite));
        std::copy_n(d.bild->pixel.data() + ort * 4, 3, ziel);
      } else {
        for (int i = 0; i < 3; ++i) ziel[i] = uint8_t(d.farbe >> (16 - 8 * i));
      }
    }
  }
}

}  // namespace

double bildSkala(double breite, double hoehe, double dpi, double meiste) {
  const double k = std::min(dpi / 72, std::sqrt(meiste / std::max(breite * hoehe, 1.0)));
  return std::min(k, 60'000 / std::max({breite, hoehe, 1.0}));
}

Aufgabe<std::optional<Bildpunkte>> seiteMalen(PdfPagePtr seite, double dpi, bool mitAnmerkungen,
                                              std::vector<Deckung> deckungen) {
  double breite = seite->width(), hoehe = seite->height();
  if (int(seite->rotation()) % 2 == 1) std::swap(breite, hoehe);
  const double k = bildSkala(breite, hoehe, dpi);
  const auto bild =
      co_await seite->render({.fullWidth = std::max(1.0, std::round(breite * k)),
                              .fullHeight = std::max(1.0, std::round(hoehe * k)),
                              .annotationRenderingMode = mitAnmerkungen ? PdfAnnotationRenderingMode::annotationAndForms
                                                                        : PdfAnnotationRenderingMode::none,
                              .priority = PdfPageRenderPriority::normal,
                              .rotationOverride = PdfPageRotation::none});
  if (!bild) co_return std::nullopt;
  co_return co_await imHintergrund([&] {
    Bildpunkte aus = bildpunkteAus(*bild);
    for (const Deckung& d : deckungen) decken(aus, d, breite, hoehe);
    return aus;
  });
}

Aufgabe<Seitenbilder> seitenbilder(Bytes pdf, std::map<int, std::vector<Deckung>> seiten, double dpi,
                                   std::function<void(int, int)> fortschritt) {
  constexpr int gleichzeitig = 4;  // each picture may have 40 million pixels
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(std::move(pdf));
  const std::vector<std::pair<int, std::vector<Deckung>>> liste(seiten.begin(), seiten.end());
  Seitenbilder aus;
  co_await nebeneinander(int(liste.size()), gleichzeitig, [&](int i) -> Aufgabe<> {
    if (fortschritt) fortschritt(i + 1, int(liste.size()));
    const auto& [index, deckungen] = liste[size_t(i)];
    if (index < 0 || size_t(index) >= dokument->pages().size()) co_return;
    const std::optional<Bildpunkte> bild = co_await seiteMalen(dokument->pages()[size_t(index)], dpi, false, deckungen);
    if (!bild) co_return;
    Bytes jpeg =
        co_await imHintergrund([&] { return jpegSchreiben(bild->pixel.data(), bild->breite, bild->hoehe, 3, 88); });
    aus[index] = {bild->breite, bild->hoehe, std::move(jpeg)};
  });
  co_await dokument->dispose();
  co_return aus;
}

void alsBildSetzen(InhaltLauf& lauf, int index, const Seitenbild& bild) {
  const Inhaltsseite s = lauf.seite(index);
  if (!s.griff || s.nummer == 0) return;
  const PdfRechteck box = sichtbar(s.griff.get());
  PdfWert dict = PdfWert::aus(
      "<< /Type /XObject /Subtype /Image /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode >>");
  dict.setzen("/Width", bild.breite);
  dict.setzen("/Height", bild.hoehe);
  PdfRoh& roh = lauf.roh();
  const int nummer = roh.neu(PdfWert::strom(std::move(dict), bild.jpeg));
  seiteninhaltSetzen(roh, s.nummer,
                     "q " + inhaltMatrix({box.breite(), 0, 0, box.hoehe(), box.links, box.unten}) + " /Seite Do Q",
                     PdfWert::aus("<< /XObject << /Seite " + std::to_string(nummer) + " 0 R >> >>"));
}

}  // namespace ostrel
