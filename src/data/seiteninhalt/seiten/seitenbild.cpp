/*
 * Draws pages into pictures, covers areas in them, and can put such a picture back as the content
 * of a page. seitenbilder opens the bytes and lets seiteMalen work on several pages side by side;
 * that one chooses the scale, has the page drawn without its rotation, lays the covers over it and
 * packs the pixels. With `nurRest` the picture shows part of the page and carries the rectangle
 * `ort`, from which bildDpi and alsBildSetzen learn its place. Covers and `ort` count from the
 * lower left corner of the visible box, so alsBildSetzen has to add that corner.
 */
#include "data/seiteninhalt/seiten/seitenbild.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdfium/bildpunkte_aus.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"
#include "engine/dokument.h"
#include "engine/seiteneinheit.h"
#include "grund/jpeg_kopf.h"
#include "grund/nebeneinander.h"

namespace ostrel {

namespace {

PdfRechteck sichtbar(FPDF_PAGE seite) {
  FS_RECTF r;
  return FPDF_GetPageBoundingBox(seite, &r) ? pdfRechteck(r)
                                            : PdfRechteck{0, 0, FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite)};
}

// A pixel more on every side: smoothing spreads the content that far. The picture shows `ort`.
void decken(Bildpunkte& bild, const Deckung& d, const PdfRechteck& ort) {
  const double kx = bild.breite / ort.breite(), ky = bild.hoehe / ort.hoehe();
  // Limited while it is still a double, since a cover far outside would not fit into an int. Such
  // a cover ends up with an empty range and paints nothing.
  const auto grenze = [](double wert, int ende) { return int(std::clamp(wert, 0.0, double(ende))); };
  // Points count upwards and pixel rows downwards, hence the distance from the upper edge. At 2
  // pixels a point, a cover from 10.2 to 20.2 lies at 20.4 to 40.4 and paints the columns 19 to
  // 41.
  const double links = (d.flaeche.links - ort.links) * kx, oben = (ort.oben - d.flaeche.oben) * ky;
  const double rechts = (d.flaeche.rechts - ort.links) * kx, unten = (ort.oben - d.flaeche.unten) * ky;
  const int x0 = grenze(std::floor(links) - 1, bild.breite), x1 = grenze(std::ceil(rechts) + 1, bild.breite);
  const int y0 = grenze(std::floor(oben) - 1, bild.hoehe), y1 = grenze(std::ceil(unten) + 1, bild.hoehe);
  // Takes the middle of the pixel. With 10 pixels stretched from 20 to 40, column 25 gives 5.5 /
  // 20 * 10 = 2.75, so pixel 2. The extra pixels around the area repeat the outermost ones.
  const auto stelle = [](double von, double bis, int wo, int anzahl) {  // in the picture that covers the area
    return std::clamp(int((wo + 0.5 - von) / std::max(bis - von, 1e-6) * anzahl), 0, anzahl - 1);
  };
  // A picture whose buffer is too short for its size, at four bytes a pixel, is passed over, and
  // the colour takes its place.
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
        // Red, green and blue from the lower three bytes: 0xFF336699 gives 33, 66, 99. The top
        // byte plays no part.
        for (int i = 0; i < 3; ++i) ziel[i] = uint8_t(d.farbe >> (16 - 8 * i));
      }
    }
  }
}

// What strips along whole edges leave.
PdfRechteck ohneStreifen(PdfRechteck r, const std::vector<Deckung>& deckungen) {
  // Strips are measured against what those before them left, so their order counts. On 600 x 800,
  // a strip over the lowest 50 points lets one from 50 to 800 at the left edge reach the full
  // height; the other way round, that one is not taken for a strip.
  constexpr double SPIEL = 0.1;
  for (const Deckung& d : deckungen) {
    const PdfRechteck& f = d.flaeche;
    const bool hoch = f.unten <= r.unten + SPIEL && f.oben >= r.oben - SPIEL;
    const bool breit = f.links <= r.links + SPIEL && f.rechts >= r.rechts - SPIEL;
    if (hoch && f.links <= r.links + SPIEL) r.links = std::clamp(f.rechts, r.links, r.rechts);
    if (hoch && f.rechts >= r.rechts - SPIEL) r.rechts = std::clamp(f.links, r.links, r.rechts);
    if (breit && f.unten <= r.unten + SPIEL) r.unten = std::clamp(f.oben, r.unten, r.oben);
    if (breit && f.oben >= r.oben - SPIEL) r.oben = std::clamp(f.unten, r.unten, r.oben);
  }
  return r;
}

// RGB, the page upright whatever its rotation is; nothing when it cannot be drawn.
Aufgabe<std::optional<Seitenbild>> seiteMalen(PdfPagePtr seite, double dpi, std::vector<Deckung> deckungen,
                                              bool nurRest, int qualitaet) {
  double breite = seite->width(), hoehe = seite->height();
  // After an odd number of quarter turns width and height are exchanged; this takes it back,
  // because the page is drawn below without its rotation.
  if (int(seite->rotation()) % 2 == 1) std::swap(breite, hoehe);
  const PdfRechteck ganz{0, 0, breite, hoehe}, gewollt = nurRest ? ohneStreifen(ganz, deckungen) : ganz;
  // Measured by the wanted part alone, so a small rest may be drawn as finely as the limit on
  // pixels allows.
  const double k = bildSkala(gewollt.breite(), gewollt.hoehe(), dpi * punkteJeEinheit(seite));
  const int gesamtBreite = std::max(1, int(std::lround(breite * k))),
            gesamtHoehe = std::max(1, int(std::lround(hoehe * k)));
  // Whole pixels make the two directions differ a little, so each gets its own scale for the way
  // from points to pixels and back.
  const double kx = gesamtBreite / breite, ky = gesamtHoehe / hoehe;
  // The start is rounded down and the end up, so that no wanted edge is lost.
  const int x = int(gewollt.links * kx), y = int((hoehe - gewollt.oben) * ky);
  const int spalten = std::clamp(int(std::ceil(gewollt.rechts * kx)) - x, 1, gesamtBreite - x);
  const int zeilen = std::clamp(int(std::ceil((hoehe - gewollt.unten) * ky)) - y, 1, gesamtHoehe - y);
  const auto bild = co_await seite->render({.fullWidth = double(gesamtBreite),
                                            .fullHeight = double(gesamtHoehe),
                                            .x = x,
                                            .y = y,
                                            .width = spalten,
                                            .height = zeilen,
                                            .annotationRenderingMode = PdfAnnotationRenderingMode::none,
                                            .priority = PdfPageRenderPriority::normal,
                                            .rotationOverride = PdfPageRotation::none});
  if (!bild) co_return std::nullopt;
  // Calculated back from whole pixels: what was drawn can be slightly larger than what was wanted,
  // and the picture must later lie exactly there.
  const PdfRechteck ort{x / kx, hoehe - (y + zeilen) / ky, (x + spalten) / kx, hoehe - y / ky};
  co_return co_await imHintergrund([&] {
    Bildpunkte aus = bildpunkteAus(*bild);
    for (Deckung& d : deckungen) {
      // An area 50 points wide and 12 high grows by 1.2. With `nurRest` it stays as it is, since a
      // larger strip would reach into the part that is kept.
      if (!nurRest) d.flaeche = d.flaeche.erweitert(UEBERSTAND * std::min(d.flaeche.breite(), d.flaeche.hoehe()));
      decken(aus, d, ort);
    }
    Bytes daten =
        qualitaet > 0 ? jpegSchreiben(aus.pixel.data(), aus.breite, aus.hoehe, 3, qualitaet) : Bytes(aus.pixel);
    return Seitenbild{aus.breite, aus.hoehe, std::move(daten), nurRest ? std::optional(ort) : std::nullopt};
  });
}

}  // namespace

double bildSkala(double breite, double hoehe, double dpi, double meiste) {
  // 595 x 842 points at 300 dpi stay at 300 / 72 = 4.17, as the pixels would allow 8.9. A strip of
  // 14400 x 10 at 600 dpi would get 8.33, but its long side holds it at 60000 / 14400 = 4.17.
  const double k = std::min(dpi / 72, std::sqrt(meiste / std::max(breite * hoehe, 1.0)));
  return std::min(k, 60'000 / std::max({breite, hoehe, 1.0}));
}

Aufgabe<Seitenbilder> seitenbilder(Bytes pdf, std::map<int, std::vector<Deckung>> seiten, double dpi,
                                   std::function<void(int, int)> fortschritt, bool nurRest, int qualitaet) {
  constexpr int gleichzeitig = 4;  // each picture may have 40 million pixels
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
  co_await imHintergrund([&] { einheitenLesen(PdfRoh(pdf), dokument->pages()); });
  const std::vector<std::pair<int, std::vector<Deckung>>> liste(seiten.begin(), seiten.end());
  Seitenbilder aus;
  co_await nebeneinander(int(liste.size()), gleichzeitig, [&](int i) -> Aufgabe<> {
    // Reported when a page begins, and before its number is checked, so numbers outside the
    // document count too.
    if (fortschritt) fortschritt(i + 1, int(liste.size()));
    const auto& [index, deckungen] = liste[size_t(i)];
    if (index < 0 || size_t(index) >= dokument->pages().size()) co_return;
    auto bild = co_await seiteMalen(dokument->pages()[size_t(index)], dpi, deckungen, nurRest, qualitaet);
    if (bild) aus[index] = std::move(*bild);
  });
  co_await dokument->dispose();
  co_return aus;
}

int bildDpi(InhaltLauf& lauf, int index, const Seitenbild& bild) {
  const double breite = (bild.ort ? *bild.ort : sichtbar(lauf, index).box).breite();
  // 2550 pixels across 612 points are 300 dpi; with a unit of 2 the same page is twice as wide,
  // which makes 150. The lower limit keeps a unit of zero out of the division.
  const double einheit = std::max(1e-3, lauf.roh().zahl(lauf.angaben(index)["/UserUnit"]).value_or(1));
  return breite > 0 ? int(std::lround(bild.breite * 72 / breite / einheit)) : 0;
}

bool alsBildSetzen(InhaltLauf& lauf, int index, const Seitenbild& bild) {
  const Inhaltsseite s = lauf.seite(index);
  // Without a handle or an object number nothing is written, and the answer is false.
  if (!s.griff || s.nummer == 0) return false;
  const PdfRechteck ganz = sichtbar(s.griff.get());
  const PdfRechteck box = bild.ort ? bild.ort->verschoben(ganz.links, ganz.unten) : ganz;
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image >>");
  // The bytes decide: with a JPEG header they go into the file as they are, otherwise they count
  // as plain samples and are deflated. Two-coloured pictures are not asked, they have one bit a
  // pixel.
  const auto jpeg = bild.zweifarbig ? std::nullopt : jpegKopf(bild.jpeg.text());
  const bool grau = bild.zweifarbig || (jpeg && jpeg->kanaele == 1);
  dict.setzen("/ColorSpace", PdfWert::name(grau ? "/DeviceGray" : "/DeviceRGB"));
  dict.setzen("/BitsPerComponent", bild.zweifarbig ? 1 : 8);
  dict.setzen("/Filter", PdfWert::name(jpeg ? "/DCTDecode" : "/FlateDecode"));
  dict.setzen("/Width", bild.breite);
  dict.setzen("/Height", bild.hoehe);
  PdfRoh& roh = lauf.roh();
  const int nummer =
      roh.neu(PdfWert::strom(std::move(dict), jpeg ? bild.jpeg : Bytes(flateSchreiben(bild.jpeg.text(), 4))));
  seiteninhaltSetzen(roh, s.nummer,
                     "q " + inhaltMatrix({box.breite(), 0, 0, box.hoehe(), box.links, box.unten}) + " /Seite Do Q",
                     PdfWert::aus("<< /XObject << /Seite " + std::to_string(nummer) + " 0 R >> >>"));
  // Fetched after the new content is set, so that the page written back below contains it.
  PdfWert seite = roh.objekt(s.nummer);
  bool weniger = false;
  druckboxenAendern(roh, seite, [&](const PdfRechteck& r) {
    const PdfRechteck neu = gemeinsam(r, ganz);
    // Half a point of difference is taken for rounding and does not count as a loss.
    weniger = weniger || !neu.ungefaehr(r, 0.5);
    return neu;
  });
  if (weniger) roh.setzen(s.nummer, std::move(seite));
  return weniger;
}

}  // namespace ostrel
