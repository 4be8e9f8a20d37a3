/*
 * Renders the chosen pages of a document, encodes them as PNG or JPEG and hands them to `fertig`
 * in the order asked for. Each call of `zeichnen` picks a scale, awaits the rendering, encodes in
 * the background and puts the result into `wartend`; a call that finds the next one there hands
 * over all that are ready. The resolution really reached goes to the encoder and to the receiver.
 */
#include "data/export/seiten_bilder.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <thread>

#include "data/bilder/jpeg.h"
#include "data/bilder/png.h"
#include "data/pdfium/bildpunkte_aus.h"
#include "engine/dokument.h"
#include "engine/seite.h"
#include "engine/seiteneinheit.h"
#include "grund/nebeneinander.h"

namespace ostrel {
namespace {

// Blue, green, red and alpha; alpha is left out.
Bytes bildKodieren(const PdfImage& bild, BildFormat format, int jpegGuete, int dpi) {
  if (format == BildFormat::png) return pngSchreiben(bildpunkteAus(bild), dpi);
  return jpegAusBgra(
      bild.width, bild.height, [&](int y) { return bild.pixels.get() + size_t(y) * bild.stride(); }, jpegGuete, dpi);
}

}  // namespace

std::string endungVon(BildFormat format) { return format == BildFormat::png ? "png" : "jpg"; }

std::string bildName(const std::string& basis, int seite, int seitenzahl, BildFormat format) {
  std::string nummer = std::to_string(seite + 1);
  const size_t stellen = std::max<size_t>(2, std::to_string(seitenzahl).size());
  if (nummer.size() < stellen) nummer.insert(0, stellen - nummer.size(), '0');
  return basis + "_S" + nummer + "." + endungVon(format);
}

Aufgabe<> seitenZeichnen(std::shared_ptr<PdfDocument> dokument, BildAuftrag auftrag, SeitenFortschritt fortschritt,
                         std::function<Aufgabe<>(SeitenBild)> fertig) {
  constexpr double LAENGSTES = 65'500;  // pixels that a JPEG file holds in a row
  const int anzahl = int(auftrag.seiten.size());
  // Pictures come in any order and leave in theirs; those that wait are few, for nobody runs far ahead.
  std::map<int, SeitenBild> wartend;
  int naechstes = 0, begonnen = 0;
  bool gibtAb = false;
  const auto zeichnen = [&](int i) -> Aufgabe<> {
    if (fortschritt) fortschritt(++begonnen, anzahl);
    const PdfPagePtr seite = dokument->pages().at(size_t(auftrag.seiten[size_t(i)]));
    const double punkte = std::max(seite->width() * seite->height(), 1.0);
    const double einheit = punkteJeEinheit(seite);
    // The smallest scale wins, for PNG too. At `einheit` 1 and 600 dpi a page of 13100 x 100
    // points asks for 8.33, its area allows 6.77 and its length 5: that makes 65500 x 500 pixels
    // and a `dpi` of 360.
    const double s = std::min({auftrag.dpi / 72 * einheit, std::sqrt(auftrag.meistePunkte / punkte),
                               LAENGSTES / std::max(seite->width(), seite->height())});
    // `dpi` divides `einheit` out again: with 2 and 150 wanted, s is 4.17 and `dpi` is 150.
    SeitenBild b{.seite = auftrag.seiten[size_t(i)],
                 .breite = std::max(int(std::round(seite->width() * s)), 1),
                 .hoehe = std::max(int(std::round(seite->height() * s)), 1),
                 .dpi = int(std::lround(72 * s / einheit))};
    const std::optional<PdfImage> bild = co_await seite->render(
        {.fullWidth = double(b.breite), .fullHeight = double(b.hoehe), .priority = PdfPageRenderPriority::normal});
    if (bild) {
      // Works on copies, of `dpi` too, as `b` is what the result is written to.
      b.daten = co_await imHintergrund([bild, format = auftrag.format, guete = auftrag.guete, dpi = b.dpi] {
        return bildKodieren(*bild, format, guete, dpi);
      });
    }
    // Empty pictures are entered as well; otherwise delivery would stop at the gap.
    wartend.emplace(i, std::move(b));
    while (!gibtAb && wartend.contains(naechstes)) {
      // Stays set across the `co_await`, so that no other call can overtake this one while
      // `fertig` is suspended.
      gibtAb = true;
      SeitenBild jetzt = std::move(wartend.extract(naechstes++).mapped());
      co_await fertig(std::move(jetzt));
      gibtAb = false;
    }
  };
  // `hardware_concurrency` may answer 0 when the number is unknown; the limit is then 2.
  co_await nebeneinander(anzahl, int(std::max(2u, std::thread::hardware_concurrency())), zeichnen);
}

}  // namespace ostrel
