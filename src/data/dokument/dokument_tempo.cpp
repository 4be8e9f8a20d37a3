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
#include "engine/pdfium_griffe.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

// Benchmarks a generated document of 1000 pages, plain or with tags, links, bookmarks and form
// fields, for saving, extracting a page, undo, edits and viewing, and a scanned file for the
// memory and time of a save. bericht writes the raw PDF objects with numbers worked out
// beforehand, geoeffnet opens them and kommentierter adds five annotations to each page.
// speichernMessen sets a save against PDFium reading and writing the same bytes. The memory case
// subtracts what was bound before opening from what spitzeMb sees, so its order of steps matters.
constexpr int SEITEN = 1000, JE_SEITE = 5;

// With 20 tags, 3 links and 2 form fields on each page and a bookmark to it, if `reich`.
Bytes bericht(bool reich) {
  // Each page owns 26 consecutive objects: tags at offsets 0 to 19, links at 20 to 22, fields at
  // 23 and 24, its bookmark at 25. The pushes to `weitere` must keep this order, since references
  // are computed from it.
  constexpr int TAGS = 20, LINKS = 3, FELDER = 2, JE = TAGS + LINKS + FELDER + 1;
  const auto verweis = [](int n) { return std::to_string(n) + " 0 R "; };
  // Page i is object 4 + 2 * i, so the further objects start at 2004; the tag root is 2004 + 1000
  // * 26 = 28004 and the outline root 28005.
  const int ab = 4 + 2 * SEITEN, baum = ab + SEITEN * JE, inhalt = baum + 1;
  std::vector<Testseite> seiten;
  std::vector<std::string> weitere;
  std::string felder, tags, eltern;
  for (int i = 0; i < SEITEN; ++i) {
    const int hier = ab + i * JE;
    std::string text = "BT /F1 10 Tf 14 TL 50 780 Td", annots, absaetze;
    for (int z = 0; z < 50; ++z) {
      const std::string zeile =
          " (Zeile " + std::to_string(z) + " auf Seite " + std::to_string(i) + ", so lang wie in einem Bericht.) '";
      // The first 20 of the 50 lines become marked content; the MCID is the number by which the
      // tag's /K finds its line.
      text += reich && z < TAGS ? " /P << /MCID " + std::to_string(z) + " >> BDC" + zeile + " EMC" : zeile;
    }
    seiten.push_back({text + " ET"});
    if (!reich) continue;
    for (int t = 0; t < TAGS; ++t) {
      weitere.push_back("<< /Type /StructElem /S /P /P " + verweis(baum) + "/K " + std::to_string(t) + " /Pg " +
                        verweis(4 + 2 * i) + ">>");
      absaetze += verweis(hier + t);
    }
    tags += absaetze;
    // The key is the page's /StructParents number, and place n in the array holds the tag of MCID
    // n, so absaetze must run in MCID order.
    eltern += std::to_string(i) + " [" + absaetze + "] ";
    for (int l = 0; l < LINKS + FELDER; ++l) {
      const int y = 20 * l;
      const std::string ort = " /Rect [50 " + std::to_string(y) + " 200 " + std::to_string(y + 15) + "] ";
      // Link 0 leads to its own page and the others to the following ones; the remainder turns
      // page index 999 plus 1 into 0.
      const std::string ziel = "/Dest [" + verweis(4 + 2 * ((i + l) % SEITEN)) + "/Fit]";
      const std::string name = std::to_string(i) + "_" + std::to_string(l);
      weitere.push_back(l < LINKS ? "<< /Type /Annot /Subtype /Link /Border [0 0 0]" + ort + ziel + " >>"
                                  : "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Feld" + name + ") /V (Wert " + name +
                                        ") /DA (/F1 10 Tf 0 g) /F 4" + ort + ">>");
      annots += verweis(hier + TAGS + l);
      if (l >= LINKS) felder += verweis(hier + TAGS + l);
    }
    // Neighbouring bookmarks lie 26 objects apart: on page index 1 `hier` is 2030, its own
    // bookmark 2055, the one before hier - 1 = 2029 and the next hier + 51 = 2081. The ends of the
    // chain leave out /Prev or /Next.
    weitere.push_back("<< /Title (Seite " + std::to_string(i) + ") /Parent " + verweis(inhalt) + "/Dest [" +
                      verweis(4 + 2 * i) + "/Fit]" + (i > 0 ? " /Prev " + verweis(hier - 1) : "") +
                      (i + 1 < SEITEN ? " /Next " + verweis(hier + 2 * JE - 1) : "") + ">>");
    seiten.back().eintraege += " /StructParents " + std::to_string(i) + " /Annots [" + annots + "]";
  }
  if (!reich) return testPdf(seiten);
  // The tag root must be pushed before the outline root, as their numbers are baum and baum + 1.
  weitere.push_back("<< /Type /StructTreeRoot /K [" + tags + "] /ParentTree << /Nums [" + eltern + "] >> >>");
  weitere.push_back("<< /Type /Outlines /First " + verweis(ab + JE - 1) + "/Last " + verweis(baum - 1) + "/Count " +
                    std::to_string(SEITEN) + " >>");
  return testPdf(seiten, weitere,
                 "/StructTreeRoot " + verweis(baum) + "/MarkInfo << /Marked true >> /Outlines " + verweis(inhalt) +
                     "/AcroForm << /Fields [" + felder + "] /DR << /Font << /F1 3 0 R >> >> >>");
}

std::shared_ptr<PdfBearbeitung> kommentierter(bool reich = false) {
  const auto b = geoeffnet(bericht(reich));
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

void speichernMessen(const std::string& was, const std::shared_ptr<PdfBearbeitung>& b) {
  const Bytes datei = abwarten(b->speichern());
  tempo::vergleichen(
      was, [&] { abwarten(b->speichern()); },
      [&] {
        abwarten(BackgroundWorker::compute([&] {
          const DokumentGriff dokument = dokumentOeffnen(datei);
          return dokumentBytes(dokument.get());
        }));
      },
      2, 5);
}

TEMPO(dokument_speichern) {
  speichernMessen("save 1000 pages, 5000 comments against PDFium's reading and writing", kommentierter());
  const auto b = kommentierter(true);
  speichernMessen("the same with tags, links, bookmarks and form fields", b);
  // Only the rich document is built with fields; at(0) throws on a page without one.
  const auto& feld = b->eintraege()[7]->felder.at(0);
  b->feldErsetzen(7, feld, feld->kopie([](FeldDaten& d) { d.wert = "Neu"; }));
  speichernMessen("the same with a field filled in", b);
}

TEMPO(dokument_auszug) {
  for (const bool reich : {false, true}) {
    const auto b = geoeffnet(bericht(reich));
    // An unreported first call, so that work done once per document stays out of the figure. In
    // the rich document page index 500 has links to 501 and 502, which are not among the chosen
    // pages.
    abwarten(b->auszug({500}));
    tempo::melden(reich ? "one page out of 1000 with tags, links and fields" : "one page out of 1000",
                  tempo::dauer([&] { abwarten(b->auszug({500})); }), "ms");
  }
}

TEMPO(dokument_rueckgaengig) {
  const auto b = kommentierter();
  b->anmerkungHinzufuegen(500, testRechteck());
  constexpr int MAL = 1000;
  const double ms = tempo::dauer([&] {
    // Each round undoes and redoes the same edit, so the document ends every round as it began and
    // the history does not grow.
    for (int i = 0; i < MAL; ++i) {
      b->rueckgaengig();
      b->wiederholen();
    }
  });
  tempo::melden("undo and redo in 1000 pages", ms / MAL * 1000, "µs");
  tempo::melden("an edit in 1000 pages",
                tempo::dauer([&] {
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
  for (std::string zeile; std::getline(datei, zeile);)
    for (const char* art : {"RssAnon:", "RssShmem:", "VmSwap:"})
      if (zeile.starts_with(art)) kib += strtod(zeile.c_str() + std::string_view(art).size(), nullptr);
  return kib * 1024 / 1e6;
}

double spitzeMb(const std::function<void()>& f) {
  std::atomic<bool> fertig = false;
  double spitze = 0;
  // Only this thread writes spitze, and it is read after join, so it needs no lock. Sampling about
  // once a millisecond can miss a shorter peak.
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
    for (size_t k = 0; k < bild.size(); k += 8) {
      const uint64_t z = zufall();
      std::memcpy(&bild[k], &z, 8);
    }
    bilder.push_back(strom(bild,
                           "/Type /XObject /Subtype /Image /Width 2480 /Height 3508 /BitsPerComponent 8 "
                           "/ColorSpace /DeviceGray /Filter /DCTDecode"));
    // The pictures follow the two objects of each page: with 60 pages the first is object 4 + 120
    // = 124 and the last 183.
    blaetter.push_back({"q 595 0 0 842 0 0 cm /B Do Q", "/MediaBox [0 0 595 842] /Resources << /XObject << /B " +
                                                            std::to_string(4 + 2 * seiten + i) + " 0 R >> >>"});
  }
  return std::string(testPdf(blaetter, bilder).text());
}

// As the application does it: from a file, into a file.
TEMPO(dokument_speicher_beim_speichern) {
  char ordner[] = "/var/tmp/ostrel_messungXXXXXX";
  if (!mkdtemp(ordner)) return;
  const std::string pfad = std::string(ordner) + "/scan.pdf";
  std::ofstream(pfad, std::ios::binary) << scan(60);
  const double groesse = double(std::filesystem::file_size(pfad)) / 1e6;
  malloc_trim(0);
  // Taken before the file is opened, so the ratios of both saves also contain what the open
  // document holds; 3 means 540 MB more than here for 180 MB.
  const double vorher = gebundenMb();
  const auto b = abwarten(PdfBearbeitung::oeffnen(abwarten(DateiAbbild::lesen(pfad)), "scan.pdf", pfad));
  for (int i = 0; i < b->seitenzahl(); ++i) b->anmerkungHinzufuegen(i, testRechteck());
  tempo::melden("a 180 MB file open: memory that only it needs, by its size", (gebundenMb() - vorher) / groesse, "");
  for (const char* wie : {"the first save of it (at most 3)", "the second save (at most 3)"}) {
    const double spitze = spitzeMb([&] { abwarten(dateiUeberschreiben(pfad, abwarten(b->speichern()))); });
    tempo::melden(wie, (spitze - vorher) / groesse, "");
  }
  const auto c = abwarten(PdfBearbeitung::oeffnen(abwarten(DateiAbbild::lesen(pfad)), "scan.pdf", pfad));
  // c comes from the file as the second save left it. Both sides write to kopie.pdf, so its source
  // stays the same through all runs.
  c->anmerkungHinzufuegen(0, testRechteck());
  const Bytes datei = abwarten(DateiAbbild::lesen(pfad));
  const std::string ziel = std::string(ordner) + "/kopie.pdf";
  tempo::vergleichen(
      "one comment in it, saved, against copying the file (at most 2)",
      [&] { abwarten(dateiUeberschreiben(ziel, abwarten(c->speichern()))); },
      [&] { abwarten(dateiUeberschreiben(ziel, datei)); }, 2, 5);
  std::filesystem::remove_all(ordner);
}

// The viewer gets pages with changed content written anew; all others come out of the opened file.
TEMPO(dokument_anzeige) {
  const auto b = kommentierter();
  b->seitenTextHinzufuegen(500, {.position = {100, 100}, .text = "Neu"});
  // Holds the entry as it is after the text was added; taken earlier, it would be the unchanged
  // page.
  const auto eine = std::make_shared<const SeitenListe>(SeitenListe{b->eintraege()[500]});
  const auto neu = [&](const SeitenStand& seiten) {
    return tempo::dauer([&] { abwarten(PdfDocument::openData(abwarten(b->fuerAnzeige(seiten)))); });
  };
  neu(eine);
  tempo::melden("one changed page of 1000 for the viewer", neu(eine), "ms");
  tempo::melden("all 1000 pages for the viewer", neu(b->stand()), "ms");
}

}  // namespace
}  // namespace ostrel
