#include "data/export/pdf_vergleich.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "data/bilder/png.h"
#include "data/satz/satz.h"
#include "grund/fehler.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr double LANGE_SEITE = 2400;  // pixels

bool tinte(const uint8_t* bgra) { return (bgra[0] * 29 + bgra[1] * 150 + bgra[2] * 77) >> 8 < 200; }

Aufgabe<PdfImage> gezeichnet(PdfPagePtr seite, int breite, int hoehe, int nummer) {
  const auto bild = co_await seite->render(
      {.fullWidth = double(breite), .fullHeight = double(hoehe), .priority = PdfPageRenderPriority::normal});
  if (!bild) throw ZustandFehler(tr("Seite {0} nicht gerendert", {std::to_string(nummer)}));
  co_return *bild;
}

satz::Zeichnung vergleichsBlatt(double breite, double hoehe, Bytes png, std::string text) {
  return {breite, hoehe, [=](satz::Stift& stift) {
            stift.bild(png, 0, 0, breite, hoehe);
            const satz::Absatz zeile{.teile = {{.text = text}}, .groesse = 8};
            const double rand = 4, b = std::max(breite - 2 * rand, 1.0);
            cairo_set_source_rgba(stift.cr, 1, 1, 1, 0.85);
            cairo_rectangle(stift.cr, 0, 0, breite, stift.texthoehe(zeile, b) + 2 * rand);
            cairo_fill(stift.cr);
            stift.text(zeile, rand, rand, b);
          }};
}

satz::Blatt ohneRand(double breite, double hoehe) { return {breite, hoehe, 0, 0, 0, 0}; }

struct PixelUnterschied : SeitenUnterschied {
  Bildpunkte bild{};  // RGB: grey where both have ink, red only the old, blue only the new one
};

// Of two pictures of the same size.
PixelUnterschied pixelVergleichen(const PdfImage& alt, const PdfImage& neu) {
  static constexpr std::array<std::array<uint8_t, 3>, 4> FARBEN{
      {{255, 255, 255}, {220, 30, 30}, {20, 90, 230}, {150, 150, 150}}};
  PixelUnterschied aus;
  aus.bild = leeresBild(alt.width, alt.height, 3);
  std::array<int64_t, 4> anzahl{};
  const size_t punkte = std::min(alt.size(), neu.size()) / 4;
  for (size_t i = 0; i < punkte; ++i) {
    const size_t art = size_t(tinte(&alt.pixels[i * 4])) + 2 * size_t(tinte(&neu.pixels[i * 4]));
    ++anzahl[art];
    std::ranges::copy(FARBEN[art], aus.bild.pixel.begin() + std::ptrdiff_t(i * 3));
  }
  aus.entfernt = anzahl[1];
  aus.hinzu = anzahl[2];
  const int64_t alle = anzahl[1] + anzahl[2] + anzahl[3];
  aus.anteil = alle ? double(aus.entfernt + aus.hinzu) / double(alle) : 0;
  return aus;
}

Aufgabe<PdfVergleich> vergleichen(std::shared_ptr<PdfDocument> alt, std::shared_ptr<PdfDocument> neu,
                                  std::string nameAlt, std::string nameNeu, std::function<void(int, int)> fortschritt) {
  PdfVergleich aus{.seitenAlt = int(alt->pages().size()), .seitenNeu = int(neu->pages().size())};
  satz::Dokument d{.titel = tr("Vergleich {0} / {1}", {nameAlt, nameNeu})};
  const int anzahl = std::min(aus.seitenAlt, aus.seitenNeu);
  for (int i = 0; i < anzahl; ++i) {
    if (fortschritt) fortschritt(i + 1, anzahl);
    const PdfPagePtr seite = alt->pages()[size_t(i)];
    const double k = LANGE_SEITE / std::max({seite->width(), seite->height(), 1.0});
    const int breite = std::max(1, int(std::round(seite->width() * k))),
              hoehe = std::max(1, int(std::round(seite->height() * k)));
    PdfImage links = co_await gezeichnet(seite, breite, hoehe, i + 1);
    PdfImage rechts = co_await gezeichnet(neu->pages()[size_t(i)], breite, hoehe, i + 1);
    struct Fertig {
      SeitenUnterschied unterschied;
      Bytes png;
    };
    Fertig f = co_await imHintergrund([links = std::move(links), rechts = std::move(rechts)] {
      const PixelUnterschied u = pixelVergleichen(links, rechts);
      return Fertig{u, pngSchreiben(u.bild)};
    });
    f.unterschied.seite = i + 1;
    aus.unterschiede.push_back(f.unterschied);
    const std::string text =
        tr("Seite {0}: rot = nur {1}, blau = nur {2} ({3} geändert)",
           {std::to_string(i + 1), nameAlt, nameNeu, tr("{0} %", {zahlText(2, f.unterschied.anteil * 100)})});
    d.inhalt.push_back(satz::Umbruch{ohneRand(seite->width(), seite->height())});
    d.inhalt.push_back(vergleichsBlatt(seite->width(), seite->height(), std::move(f.png), text));
  }
  if (anzahl == 0) d.inhalt.push_back(satz::Absatz{.teile = {{.text = tr("Keine Seiten zum Vergleichen")}}});
  aus.pdf = co_await imHintergrund([d = std::move(d)] { return satz::pdf(d); });
  co_return aus;
}

}  // namespace

Aufgabe<PdfVergleich> pdfsVergleichen(VergleichsSeite alt, VergleichsSeite neu,
                                      std::function<void(int, int)> fortschritt) {
  const auto links = co_await PdfDocument::openData(alt.pdf, alt.kennwort);
  std::shared_ptr<PdfDocument> rechts;
  std::exception_ptr fehler;
  PdfVergleich aus;
  try {
    rechts = co_await PdfDocument::openData(neu.pdf, neu.kennwort);
    aus = co_await vergleichen(links, rechts, alt.name, neu.name, std::move(fortschritt));
  } catch (...) {
    fehler = std::current_exception();
  }
  co_await links->dispose();
  if (rechts) co_await rechts->dispose();
  if (fehler) std::rethrow_exception(fehler);
  co_return aus;
}

}  // namespace ostrel
