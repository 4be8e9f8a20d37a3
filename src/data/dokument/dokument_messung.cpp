// What people wait for in a document of 1,000 pages: saving it, undoing a step, and seeing a changed page.
#include "data/dokument/test_dokument.h"
#include "engine/griffe.h"
#include "grund/messung.h"

namespace ostrel {
namespace {

constexpr int SEITEN = 1000, JE_SEITE = 5;

Bytes bericht() {
  std::vector<Testseite> seiten;
  for (int i = 0; i < SEITEN; ++i) {
    std::string inhalt = "BT /F1 10 Tf 14 TL 50 780 Td";
    for (int z = 0; z < 50; ++z)
      inhalt += " (Zeile " + std::to_string(z) + " auf Seite " + std::to_string(i) + ", so lang wie in einem Bericht.) '";
    seiten.push_back({inhalt + " ET"});
  }
  return testPdf(seiten);
}

std::shared_ptr<PdfBearbeitung> kommentierter() {
  const auto b = geoeffnet(bericht());
  std::map<int, std::vector<AnmerkungPtr>> neue;
  for (int i = 0; i < SEITEN; ++i)
    for (int k = 0; k < JE_SEITE; ++k) {
      const double y = 700.0 - 30 * k;
      neue[i].push_back(neueAnmerkung({.art = k % 2 ? AnmerkungsArt::hervorheben : AnmerkungsArt::notiz,
                                       .punkte = {{50, y + 12}, {250, y}},
                                       .farbe = 0xFFFFD600,
                                       .text = "Kommentar " + std::to_string(k)}));
    }
  b->anmerkungenHinzufuegen(neue);
  return b;
}

MESSUNG(dokument_speichern) {
  const auto b = kommentierter();
  const Bytes datei = abwarten(b->speichern());
  messung::melden("saved file", double(datei.size()) / 1e6, "MB");
  messung::vergleichen(
      "save 1000 pages with 5000 annotations against PDFium's reading and FPDF_SaveAsCopy",
      [&] { abwarten(b->speichern()); },
      [&] {
        abwarten(BackgroundWorker::compute([&] {
          const DokumentGriff dokument = dokumentOeffnen(datei);
          return dokumentBytes(dokument.get());
        }));
      },
      2, 5);
}

MESSUNG(dokument_rueckgaengig) {
  const auto b = kommentierter();
  b->anmerkungHinzufuegen(500, testRechteck());
  constexpr int MAL = 1000;
  const double ms = messung::dauer([&] {
    for (int i = 0; i < MAL; ++i) {
      b->rueckgaengig();
      b->wiederholen();
    }
  });
  messung::melden("undo and redo in 1000 pages", ms / MAL * 1000, "µs");
  messung::melden("an edit in 1000 pages", messung::dauer([&] {
                                             for (int i = 0; i < MAL; ++i) b->anmerkungHinzufuegen(500, testRechteck());
                                           }) / MAL * 1000,
                  "µs");
}

// The viewer gets pages with changed content written anew; all others come out of the opened file.
MESSUNG(dokument_anzeige) {
  const auto b = kommentierter();
  b->seitenTextHinzufuegen(500, {.position = {100, 100}, .text = "Neu"});
  const auto eine = std::make_shared<const SeitenListe>(SeitenListe{b->eintraege()[500]});
  const auto neu = [&](const SeitenStand& seiten) {
    return messung::dauer([&] { abwarten(PdfDocument::openData(abwarten(b->fuerAnzeige(seiten)))); });
  };
  neu(eine);
  messung::melden("one changed page of 1000 for the viewer", neu(eine), "ms");
  messung::melden("all 1000 pages for the viewer", neu(b->stand()), "ms");
}

}  // namespace
}  // namespace ostrel
