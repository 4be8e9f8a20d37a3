/*
 * Times opening, measuring and drawing through PdfDocument, mostly by handing `vergleichen` two
 * closures: the engine's own way and a yardstick, such as the same work done directly by PDFium on
 * the worker. The documents are generated by `berichtsseite` and `bericht`, so the load does not
 * depend on files lying about. `abwarten` holds the caller until an asynchronous job has ended,
 * which is why closures may capture buffers and documents on the stack by reference. Figures that
 * are no comparison, such as memory or pauses of the main loop, go to `melden`.
 */
#include <stdlib.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

#include "engine/dokument.h"
#include "engine/malen.h"
#include "engine/pdfium_griffe.h"
#include "engine/test_pdf.h"
#include "grund/abbild.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

using tempo::dauer;
using tempo::melden;
using tempo::vergleichen;

// A page full of text and lines, of the weight of an ordinary letter or report.
Testseite berichtsseite(int nummer) {
  // TL sets the line spacing that T* moves down by: 60 lines from 780 in steps of 12 end at 780 -
  // 59 * 12 = 72, still on the page.
  std::string inhalt = "BT /F1 10 Tf 12 TL 50 780 Td ";
  for (int zeile = 0; zeile < 60; ++zeile)
    inhalt += "(Zeile " + std::to_string(zeile) + " der Seite " + std::to_string(nummer) +
              ", so lang, wie Zeilen in einem Bericht eben sind, mit Zahlen wie 4711.) Tj T* ";
  inhalt += "ET 0.5 w ";
  // Rules across the page every 7 units, from y = 60 to 60 + 99 * 7 = 753, so they run through the
  // text.
  for (int i = 0; i < 100; ++i)
    inhalt += "50 " + std::to_string(60 + i * 7) + " m 545 " + std::to_string(60 + i * 7) + " l S ";
  return {inhalt, "/MediaBox [0 0 595 842]"};
}

Bytes bericht(int seiten) {
  std::vector<Testseite> alle;
  for (int i = 0; i < seiten; ++i) alle.push_back(berichtsseite(i + 1));
  return testPdf(alle);
}

// Reads word by word until the label is met; the word behind it is the number. Answers 0 when the
// label does not occur.
size_t speicherSeiten(const char* art) {  // "RssAnon:" and the like, in KiB
  std::ifstream datei("/proc/self/status");
  for (std::string wort; datei >> wort;)
    if (wort == art) {
      datei >> wort;
      return strtoul(wort.c_str(), nullptr, 10);
    }
  return 0;
}

// The part to draw is as large as the whole page image, so the page is drawn uncut, on opaque
// white, with annotations and form fields.
Malauftrag auftragFuer(int seite, int breit, int hoch) {
  return {.index = seite,
          .breite = breit,
          .hoehe = hoch,
          .ganzBreit = breit,
          .ganzHoch = hoch,
          .hintergrund = 0xFFFFFFFF,
          .anmerkungen = true,
          .felder = true};
}

TEMPO(engine_zeichnen) {
  constexpr int BREIT = 1190, HOCH = 1684;
  const Bytes daten = bericht(1);
  const auto dokument = abwarten(PdfDocument::openData(daten));
  // Widened to size_t before multiplying: 1190 * 1684 * 4 = 8,015,840 bytes. PDFium draws straight
  // into this buffer, so it has to outlive the bitmap handle.
  std::vector<uint8_t> allein(size_t(BREIT) * HOCH * 4);
  const auto plain = [&] {
    abwarten(BackgroundWorker::compute([&] {
      const DokumentGriff d = dokumentOeffnen(daten);
      const FormularGriff formular(d.get());
      const SeitenGriff seite(FPDF_LoadPage(d.get(), 0));
      const BildGriff bild(FPDFBitmap_CreateEx(BREIT, HOCH, FPDFBitmap_BGRx, allein.data(), BREIT * 4));
      // The page is loaded anew in each round, as a renderer must that holds no pages. Opening the
      // document and its form environment is paid once for the ten.
      for (int i = 0; i < 10; ++i) {
        const SeitenGriff s(FPDF_LoadPage(d.get(), 0));
        FPDFBitmap_FillRect(bild.get(), 0, 0, BREIT, HOCH, 0xFFFFFFFF);
        FPDF_RenderPageBitmap(bild.get(), s.get(), 0, 0, BREIT, HOCH, 0, FPDF_ANNOT);
        FPDF_FFLDraw(formular.get(), bild.get(), s.get(), 0, 0, BREIT, HOCH, 0, 0);
      }
    }));
  };
  // Kept outside the closure so that the last picture is still there for the comparison of pixels.
  std::optional<PdfImage> bild;
  const auto wir = [&] {
    for (int i = 0; i < 10; ++i)
      bild = abwarten(dokument->pages()[0]->render({.fullWidth = BREIT, .fullHeight = HOCH}));
  };
  vergleichen("ten renders of a page by a process against plain PDFium", wir, plain, 1.4);
  // Needs both closures to have run. The lengths agree because both sides draw 1190 by 1684 pixels
  // of four bytes without padding between rows.
  melden("the same pixels", std::memcmp(bild->pixels.get(), allein.data(), allein.size()) == 0, "");
  dokument->seitenHalten = true;
  vergleichen("the same with the page held open", wir, plain, 1.4);
}

// What the program's own PDFium would do: open, measure the first page, draw it.
void hierOeffnenUndZeichnen(const Bytes& daten, int breit, int hoch) {
  abwarten(BackgroundWorker::compute([&] {
    const DokumentGriff d = dokumentOeffnen(daten);
    const FormularGriff formular(d.get());
    // A temporary: the page is loaded and closed again within this statement. That is the cost of
    // measuring, before `malen` draws from the document by page index.
    SeitenGriff(FPDF_LoadPage(d.get(), 0));
    std::vector<uint8_t> bild(size_t(breit) * hoch * 4);
    malen(d.get(), formular.get(), auftragFuer(0, breit, hoch), bild.data());
  }));
}

TEMPO(engine_erste_seite) {
  for (const int seiten : {1, 3000}) {
    const Bytes daten = DateiAbbild::geteilt(bericht(seiten));  // as files are read
    vergleichen(
        "the first of " + std::to_string(seiten) + " pages, checked and drawn by a process, against this one",
        [&] {
          // Progressive loading, so that only the first page is measured before it is drawn;
          // otherwise 3000 pages would be measured as well.
          const auto d = abwarten(PdfDocument::openData(daten, {}, true));
          abwarten(d->pages()[0]->render({.fullWidth = 1190, .fullHeight = 1684}));
        },
        [&] { hierOeffnenUndZeichnen(daten, 1190, 1684); }, 1.5);
  }
}

TEMPO(engine_geaenderte_seite) {
  const Bytes daten = bericht(1);
  vergleichen(
      "a changed page, drawn by a process, against this one",
      [&] {
        const auto d = abwarten(PdfDocument::openOwn(daten));
        abwarten(d->pages()[0]->render({.fullWidth = 1190, .fullHeight = 1684}));
      },
      [&] { hierOeffnenUndZeichnen(daten, 1190, 1684); }, 1.2);
}

TEMPO(engine_vorschauen) {
  const auto dokument = abwarten(PdfDocument::openData(bericht(300)));
  const auto alle = [&] {
    int offen = 300;
    for (const PdfPagePtr& s : dokument->pages())
      starten([](PdfPagePtr s, int* offen) -> Aufgabe<> {
        co_await s->render({.fullWidth = 200, .fullHeight = 283, .priority = PdfPageRenderPriority::low});
        --*offen;
      }(s, &offen));
    Schleife::instanz().laufenBis([&] { return offen == 0; }, 60000);
  };
  vergleichen(
      "300 thumbnails by several processes against this one", alle,
      [&] {
        // The captured use keeps the document open for the whole job. All 300 pictures go one
        // after another into the same buffer of 200 * 283 * 4 bytes.
        abwarten(BackgroundWorker::compute([nutzung = dokument->use()] {
          std::vector<uint8_t> bild(200 * 283 * 4);
          for (int i = 0; i < 300; ++i)
            malen(nutzung->document(), nutzung->form(), auftragFuer(i, 200, 283), bild.data());
        }));
      },
      0.4);
}

TEMPO(engine_oeffnen_3000_seiten) {
  const Bytes daten = bericht(3000);
  const auto erste = [&](bool alle) {
    const auto dokument = abwarten(PdfDocument::openData(daten, {}, true));
    if (alle) abwarten(dokument->loadPagesProgressively());
    abwarten(dokument->pages()[0]->render({.fullWidth = 595, .fullHeight = 842}));
    // Closing is part of the measured time, and nothing of this document is left open for the next
    // run.
    abwarten(dokument->dispose());
  };
  vergleichen(
      "first page on screen against all pages measured", [&] { erste(false); }, [&] { erste(true); }, 0.15, 2);
}

TEMPO(engine_schleife_bleibt_frei) {
  const auto dokument = abwarten(PdfDocument::openData(bericht(200)));
  double laengste = 0, zuletzt = Schleife::instanz().jetzt();
  bool fertig = false;
  // Puts itself back into the main loop every millisecond and remembers the longest gap between
  // two turns. Whatever blocks the loop shows up as a gap far above one.
  std::function<void()> takt = [&] {
    laengste = std::max(laengste, Schleife::instanz().jetzt() - zuletzt);
    zuletzt = Schleife::instanz().jetzt();
    if (!fertig) Schleife::instanz().in(1, takt);
  };
  takt();
  const double ms = dauer([&] {
    for (const auto& seite : dokument->pages()) abwarten(seite->render({.fullWidth = 1190, .fullHeight = 1684}));
  });
  fertig = true;
  // Lets the turn that is still scheduled run out. It sees `fertig` and schedules no more; without
  // this it would come later and use locals that are gone.
  Schleife::instanz().laufenBis([&] { return false; }, 5);
  melden("rendering 200 pages", ms, "ms");
  melden("longest pause of the main loop meanwhile", laengste, "ms");
}

TEMPO(engine_500_mb) {
  char pfad[] = "/tmp/ostrel_messungXXXXXX";
  const int fd = mkstemp(pfad);
  // One ordinary page and a stream of 500 << 20 = 524,288,000 bytes that the page does not refer
  // to: the file is huge, but drawing needs little of it.
  const std::string gross(testPdf({berichtsseite(1)}, {strom(std::string(500 << 20, 'x'))}).text());
  // The stream is a temporary, so the file is flushed and closed at the end of this statement,
  // before anything reads it.
  std::ofstream(pfad, std::ios::binary) << gross;
  close(fd);
  // Taken after the file's content has been built, so that `gross` is not counted as the
  // document's. RssAnon leaves out pages mapped from files.
  const size_t vorher = speicherSeiten("RssAnon:");
  // Outlives the closure, so that the document is still open when the memory is read below.
  std::shared_ptr<PdfDocument> dokument;
  const auto oeffnen = [&] {
    dokument = abwarten(PdfDocument::openData(abwarten(DateiAbbild::lesen(pfad)), {}, true));
    abwarten(dokument->pages()[0]->render({.fullWidth = 595, .fullHeight = 842}));
  };
  vergleichen(
      "opening a 500 MB file against reading it whole", oeffnen,
      [&] {
        std::ifstream datei(pfad, std::ios::binary);
        std::string alles(gross.size(), '\0');
        datei.read(alles.data(), static_cast<std::streamsize>(alles.size()));
      },
      0, 3);
  // Converted to double before subtracting: should the memory have shrunk, the answer is negative
  // instead of wrapping round.
  melden("heap that it takes", (double(speicherSeiten("RssAnon:")) - double(vorher)) / 1024, "MB");
  unlink(pfad);
}

}  // namespace
}  // namespace ostrel
