// What people wait for in a document of 1,000 pages: saving it, undoing a step, and seeing a changed page; and the
// memory that a save takes.
#include <malloc.h>
#include <stdlib.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "data/dokument/test_dokument.h"
#include "engine/griffe.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/messung.h"

namespace ostrel {
namespace {

// Measures saving, undo and redo, edits and the viewer's copy on a generated document of 1000 text
// pages, and the memory bound while a scanned file is opened and saved. The timed cases start from
// kommentierter, which opens the bytes of bericht and adds five annotations to each page. The
// memory case writes scan to a temporary folder, notes what is bound before opening, and lets
// spitzeMb sample gebundenMb on a second thread during the save. abwarten waits for asynchronous
// results, so a measured time covers the whole operation.
constexpr int SEITEN = 1000, JE_SEITE = 5;

Bytes bericht() {
  std::vector<Testseite> seiten;
  for (int i = 0; i < SEITEN; ++i) {
    std::string inhalt = "BT /F1 10 Tf 14 TL 50 780 Td";
    for (int z = 0; z < 50; ++z)
      inhalt +=
          " (Zeile " + std::to_string(z) + " auf Seite " + std::to_string(i) + ", so lang wie in einem Bericht.) '";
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
  // Saved once outside the measurement: these bytes give the size and are the input of the PDFium
  // side.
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
  // ms is the total of 1000 rounds in milliseconds: 50 ms give 50 / 1000 * 1000 = 50 µs for one
  // undo together with its redo.
  messung::melden("undo and redo in 1000 pages", ms / MAL * 1000, "µs");
  messung::melden("an edit in 1000 pages",
                  messung::dauer([&] {
                    // The page gains an annotation in each round, from six at the start to 1006 at
                    // the end, so the figure is an average over a growing list.
                    for (int i = 0; i < MAL; ++i) b->anmerkungHinzufuegen(500, testRechteck());
                  }) / MAL *
                      1000,
                  "µs");
}

// Memory that the system cannot take back: the heap, private copies of mapped pages and shared memory. Pages that only
// show a file's content do not count: the system drops them when it needs the room.
double gebundenMb() {
  std::ifstream datei("/proc/self/status");
  double kib = 0;
  // strtod skips the blanks after the label and stops before the unit, so "RssAnon:   2000 kB"
  // adds 2000. If the file cannot be read, the sum stays 0.
  for (std::string zeile; std::getline(datei, zeile);)
    for (const char* art : {"RssAnon:", "RssShmem:", "VmSwap:"})
      if (zeile.starts_with(art)) kib += strtod(zeile.c_str() + std::string_view(art).size(), nullptr);
  return kib * 1024 / 1e6;
}

double spitzeMb(const std::function<void()>& f) {
  std::atomic<bool> fertig = false;
  double spitze = 0;
  std::thread waechter([&] {
    while (!fertig) {
      spitze = std::max(spitze, gebundenMb());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  });
  f();
  fertig = true;
  waechter.join();
  return spitze;
}

// Scanned pages, each a picture of 3 MB.
std::string scan(int seiten) {
  std::mt19937_64 zufall(1);
  std::vector<std::string> bilder;
  std::vector<Testseite> blaetter;
  for (int i = 0; i < seiten; ++i) {
    std::string bild(3'000'000, '\0');
    // 3,000,000 divides by 8, so the last copy ends exactly at the end of the string.
    for (size_t k = 0; k < bild.size(); k += 8) {
      const uint64_t z = zufall();
      std::memcpy(&bild[k], &z, 8);
    }
    bilder.push_back(strom(bild,
                           "/Type /XObject /Subtype /Image /Width 2480 /Height 3508 /BitsPerComponent 8 "
                           "/ColorSpace /DeviceGray /Filter /DCTDecode"));
    blaetter.push_back({"q 595 0 0 842 0 0 cm /B Do Q", "/MediaBox [0 0 595 842] /Resources << /XObject << /B " +
                                                            std::to_string(4 + 2 * seiten + i) + " 0 R >> >>"});
  }
  return std::string(testPdf(blaetter, bilder).text());
}

// As the application does it: from a file, into a file.
MESSUNG(dokument_speicher_beim_speichern) {
  // mkdtemp writes the folder's name over the six X, so this must be a writable array.
  char ordner[] = "/var/tmp/ostrel_messungXXXXXX";
  if (!mkdtemp(ordner)) return;
  const std::string pfad = std::string(ordner) + "/scan.pdf";
  std::ofstream(pfad, std::ios::binary) << scan(60);
  const double groesse = double(std::filesystem::file_size(pfad)) / 1e6;
  // Building the scan leaves freed heap behind; unless it goes back to the system, it counts in
  // vorher and makes the differences below too small.
  malloc_trim(0);
  const double vorher = gebundenMb();
  const auto b = abwarten(PdfBearbeitung::oeffnen(abwarten(DateiAbbild::lesen(pfad)), "scan.pdf", pfad));
  for (int i = 0; i < b->seitenzahl(); ++i) b->anmerkungHinzufuegen(i, testRechteck());
  messung::melden("a 180 MB file open: memory that only it needs, by its size", (gebundenMb() - vorher) / groesse, "");
  for (const char* wie : {"the first save of it (at most 3)", "the second save (at most 3)"}) {
    const double spitze = spitzeMb([&] { abwarten(dateiUeberschreiben(pfad, abwarten(b->speichern()))); });
    messung::melden(wie, (spitze - vorher) / groesse, "");
  }
  std::filesystem::remove_all(ordner);
}

// The viewer gets pages with changed content written anew; all others come out of the opened file.
MESSUNG(dokument_anzeige) {
  const auto b = kommentierter();
  b->seitenTextHinzufuegen(500, {.position = {100, 100}, .text = "Neu"});
  const auto eine = std::make_shared<const SeitenListe>(SeitenListe{b->eintraege()[500]});
  const auto neu = [&](const SeitenStand& seiten) {
    return messung::dauer([&] { abwarten(PdfDocument::openData(abwarten(b->fuerAnzeige(seiten)))); });
  };
  // The first run is not reported, so work done only once does not count in the second.
  neu(eine);
  messung::melden("one changed page of 1000 for the viewer", neu(eine), "ms");
  messung::melden("all 1000 pages for the viewer", neu(b->stand()), "ms");
}

}  // namespace
}  // namespace ostrel
