#include "data/seiteninhalt/seiten/seitenbild.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"

namespace ostrel {

namespace {

struct Lage {
  PdfRechteck box{};          // what the picture covers
  int breite = 1, hoehe = 1;  // pixels
};

Lage lageFuer(FPDF_PAGE seite, double dpi) {
  constexpr double meiste = 40'000'000;
  FS_RECTF r;
  Lage l;
  l.box = FPDF_GetPageBoundingBox(seite, &r) ? pdfRechteck(r)
                                             : PdfRechteck{0, 0, FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite)};
  double s = dpi / 72;
  if (const double pixel = l.box.flaeche() * s * s; pixel > meiste) s *= std::sqrt(meiste / pixel);
  // A strip a mile long has few pixels, and still more in a row than a picture can have.
  const auto laenge = [s](double punkte) { return int(std::clamp(std::round(punkte * s), 1.0, 65'000.0)); };
  l.breite = laenge(l.box.breite());
  l.hoehe = laenge(l.box.hoehe());
  return l;
}

// RGB, the page upright whatever its rotation is; empty when there is no memory for it.
Bildpunkte gemalt(FPDF_PAGE seite, const Lage& l) {
  const BildGriff bild(FPDFBitmap_Create(l.breite, l.hoehe, 0));
  if (!bild) return {};
  FPDFBitmap_FillRect(bild.get(), 0, 0, l.breite, l.hoehe, 0xFFFFFFFF);
  FPDF_RenderPageBitmap(bild.get(), seite, 0, 0, l.breite, l.hoehe, (4 - FPDFPage_GetRotation(seite)) % 4, 0);
  Bildpunkte aus = leeresBild(l.breite, l.hoehe, 3);
  const size_t schritt = size_t(FPDFBitmap_GetStride(bild.get()));
  for (int y = 0; y < l.hoehe; ++y) {
    const auto* quelle = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get())) + size_t(y) * schritt;
    uint8_t* ziel = aus.zeile(y);
    for (int x = 0; x < l.breite; ++x, quelle += 4) {
      *ziel++ = quelle[2];
      *ziel++ = quelle[1];
      *ziel++ = quelle[0];
    }
  }
  return aus;
}

void schwaerzen(Bildpunkte& bild, const Lage& l, const PdfRechteck& f) {
  const double kx = l.breite / l.box.breite(), ky = l.hoehe / l.box.hoehe();
  const auto grenze = [](double wert, int ende) { return int(std::clamp(wert, 0.0, double(ende))); };
  // A pixel more on every side: smoothing spreads the content that far.
  const int x0 = grenze(std::floor((f.links - l.box.links) * kx) - 1, l.breite),
            x1 = grenze(std::ceil((f.rechts - l.box.links) * kx) + 1, l.breite);
  const int y0 = grenze(std::floor((l.box.oben - f.oben) * ky) - 1, l.hoehe),
            y1 = grenze(std::ceil((l.box.oben - f.unten) * ky) + 1, l.hoehe);
  for (int y = y0; y < y1 && x0 < x1; ++y) std::fill(bild.zeile(y) + x0 * 3, bild.zeile(y) + x1 * 3, uint8_t(0));
}

}  // namespace

bool alsBildSetzen(InhaltLauf& lauf, int index, double dpi, const std::vector<PdfRechteck>& schwarz) {
  const Inhaltsseite s = lauf.seite(index);
  if (!s.griff || s.nummer == 0) return false;
  const Lage l = lageFuer(s.griff.get(), dpi);
  Bildpunkte punkte = gemalt(s.griff.get(), l);
  if (punkte.pixel.empty()) return false;
  for (const PdfRechteck& f : schwarz) schwaerzen(punkte, l, f);

  PdfWert dict = PdfWert::aus(
      "<< /Type /XObject /Subtype /Image /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode >>");
  dict.setzen("/Width", l.breite);
  dict.setzen("/Height", l.hoehe);
  PdfRoh& roh = lauf.roh();
  const int bild =
      roh.neu(PdfWert::strom(std::move(dict), jpegSchreiben(punkte.pixel.data(), l.breite, l.hoehe, 3, 88)));
  const PdfMatrix matrix{l.box.breite(), 0, 0, l.box.hoehe(), l.box.links, l.box.unten};
  seiteninhaltSetzen(roh, s.nummer, "q " + inhaltMatrix(matrix) + " /Seite Do Q",
                     PdfWert::aus("<< /XObject << /Seite " + std::to_string(bild) + " 0 R >> >>"));
  return true;
}

int seitenAlsBild(InhaltLauf& lauf, int dpi) {
  int anzahl = 0;
  for (int i = 0; i < lauf.seitenzahl(); ++i) anzahl += alsBildSetzen(lauf, i, dpi);
  return anzahl;
}

}  // namespace ostrel
