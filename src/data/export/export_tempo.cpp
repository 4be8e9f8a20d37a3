// A report for other programs: text must take little more than reading it, pictures all cores.
#include <thread>

#include "data/export/powerpoint_export.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/dokument.h"
#include "engine/test_pdf.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

// `'` first moves down by the leading of 14 and then shows its text, so the 50 lines run from 766
// down to 80 and stay on the page.
Bytes bericht(int seiten) {
  std::vector<Testseite> aus;
  for (int i = 0; i < seiten; ++i) {
    std::string text = "BT /F1 10 Tf 14 TL 50 780 Td";
    for (int z = 0; z < 50; ++z)
      text += " (Zeile " + std::to_string(z) + ", so lang wie in einem echten Bericht, " + std::to_string(i) + ") '";
    aus.push_back({text + " ET"});
  }
  return testPdf(aus);
}

}  // namespace

TEMPO(word) {
  const Bytes pdf = bericht(200);
  tempo::vergleichen(
      "200 pages to Word against reading their lines", [&] { abwarten(pdfAlsWord(pdf, "x")); },
      [&] {
        // The bytes are opened anew inside the measured part, so that this side pays for reading
        // the document too, as the export must, which gets nothing but bytes.
        const auto dokument = abwarten(PdfDocument::openData(pdf));
        for (const PdfPagePtr& seite : dokument->pages()) abwarten(textZeilenLesen(seite));
      },
      2, 3);
}

TEMPO(folien) {
  const Bytes pdf = bericht(40);
  tempo::vergleichen(
      "40 slides against drawing and encoding one page after another", [&] { abwarten(pdfAlsPowerPoint(pdf, "x")); },
      [&] {
        const auto dokument = abwarten(PdfDocument::openData(pdf));
        for (int i = 0; i < 40; ++i) {
          // One page for each call, awaited before the next begins, so no two pages overlap. The
          // callback drops the picture.
          abwarten(seitenZeichnen(dokument, {.seiten = {i}}, {}, [](SeitenBild) -> Aufgabe<> { co_return; }));
        }
      },
      1, 3);
}

}  // namespace ostrel
