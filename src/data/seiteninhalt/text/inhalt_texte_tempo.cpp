/*
 * Times changing one word on a generated page of 5000 text objects against opening the same PDF
 * with PDFium and loading its text, each waited for.
 */
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/arbeiter.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/test_pdf.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

// A full page: every word is an object of its own.
Bytes volleSeite(int woerter) {
  std::string t = "BT /F1 4 Tf ";
  // Fifty words to a row: word 4999 lands at x 559, y 87, still on the page. Texts repeat after
  // 1000 words.
  for (int i = 0; i < woerter; ++i)
    t += "1 0 0 1 " + std::to_string(20 + i % 50 * 11) + " " + std::to_string(780 - i / 50 * 7) + " Tm (w" +
         std::to_string(i % 1000) + ") Tj ";
  return testPdf({{t + "ET", "/MediaBox [0 0 595 842]"}});
}

TEMPO(wort_aendern) {
  const Bytes pdf = volleSeite(5000);
  // "w0" also stands at words 1000, 2000 and so on; the rectangle singles out the first, at 20,
  // 780.
  TextAenderung a{.rechteck = {22, 779, 26, 784}, .alt = "w0", .neu = "w7"};
  tempo::vergleichen(
      "changing a word on a page of 5000 objects against reading the page",
      [&] {
        (void)abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
      },
      [&] {
        abwarten(BackgroundWorker::compute([&] {
          // Declared in this order, the handles close in reverse: text, page, document.
          const DokumentGriff dokument = dokumentOeffnen(pdf);
          const SeitenGriff seite(FPDF_LoadPage(dokument.get(), 0));
          const TextseitenGriff text(FPDFText_LoadPage(seite.get()));
          return FPDFText_CountChars(text.get());
        }));
      },
      2);
}

}  // namespace
}  // namespace ostrel
