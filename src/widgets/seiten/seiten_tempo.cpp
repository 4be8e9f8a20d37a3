// Long documents in the page sorter, and pages that come twice.
#include <time.h>

#include <algorithm>

#include "data/bilder/jpeg.h"
#include "data/dokument/test_dokument.h"
#include "engine/zeichner.h"
#include "grund/tempo.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_raster.h"

namespace ostrel {
namespace {

using tempo::melden;

// CPU time of the calling thread in milliseconds unless another clock is given; time spent waiting
// does not count. 2 s and 500,000,000 ns give 2000 + 500 = 2500.
double rechenzeit(clockid_t uhr = CLOCK_THREAD_CPUTIME_ID) {
  timespec t;
  clock_gettime(uhr, &t);
  return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

class Sortierer : public ZustandMit<EditorPtr> {
  Knoten bauen() override { return ein()->platz(EditorPlatz::seitenraster).voll(); }
};

// A page of grey noise, as from a scanner.
std::string scan(int nr) {
  std::vector<uint8_t> pixel(1240 * 1754);
  // The seed depends on nr, so different pages get different noise, and the same noise in every
  // run. Unsigned arithmetic simply wraps on overflow.
  uint32_t zufall = uint32_t(nr) * 2654435761u + 1;
  for (uint8_t& p : pixel) {
    zufall = zufall * 1664525 + 1013904223;
    // The shift leaves the top five bits, 0 to 31, so the grey runs from 200 to 231 and fits into
    // a byte.
    p = uint8_t(200 + (zufall >> 27));
  }
  return std::string(jpegSchreiben(pixel.data(), 1240, 1754, 1, 60).text());
}

}  // namespace

TEMPO(seiten_sortieren) {
  constexpr int SEITEN = 3000;
  const auto e = std::make_shared<EditorKontext>(geoeffnet(textSeiten(SEITEN)), nullptr);
  e->ansicht.modus = EditorModus::seiten;
  e->beginnen(
      {std::make_shared<SeitenBefehle>(e), std::make_shared<SeitenRasterTeil>(e), std::make_shared<AnmerkungsTeil>(e)},
      [] { allesNeuBauen(); });
  {
    // The driver lives in a block of its own, so it is gone before enden() closes the editor it
    // shows.
    Treiber t([&] { return teil<Sortierer>(e); }, 1200, 900);
    t.ruhe();
    std::vector<double> zuege, rollen;
    const Rechteck r = t.ort("seite_0");
    Zeiger z{.fenster = {r.x + 20, r.y + 20}, .taste = 1};
    t.zeiger(0, z);
    for (int i = 0; i < 100; ++i) {
      // The remainders scatter the pointer over x 100 to 1099 and y 100 to 799, inside the window
      // of 1200 by 900. For i = 11, 1067 % 1000 puts x at 167.
      z.fenster = {100 + i * 97 % 1000 * 1.0, 100 + i * 61 % 700 * 1.0};
      const double anfang = rechenzeit();
      t.zeiger(1, z);
      zuege.push_back(rechenzeit() - anfang);
    }
    t.taste("Escape");
    t.zeiger(2, z);
    for (int i = 0; i < 60; ++i) {
      const double anfang = rechenzeit();
      t.rad("seitenkacheln", 0, 120);
      rollen.push_back(rechenzeit() - anfang);
    }
    std::ranges::sort(zuege);
    std::ranges::sort(rollen);
    // After sorting, index 95 of 100 has four slower moves above it; index 30 of 60 is the upper
    // of the two middle values.
    melden("a move while a page is dragged over 3,000 tiles, 95th percentile (goal: 16)", zuege[95], "ms");
    melden("scrolling by half a row, with all new tiles, median", rollen[30], "ms");
    std::vector<double> umkehren;
    for (int i = 0; i < 5; ++i)
      umkehren.push_back(tempo::dauer([&] {
        e->aendern([&] { e->bearbeitung->umkehren(); });
        bildJetzt();
      }));
    std::ranges::sort(umkehren);
    melden("3,000 pages reversed and shown, median (goal: 50)", umkehren[2], "ms");
  }
  e->enden();
}

TEMPO(seiten_doppelte) {
  // Each image serves 300 / 30 = 10 pages, which is why 30 groups are expected.
  constexpr int SEITEN = 300, VERSCHIEDENE = 30;
  std::vector<std::string> bilder;
  std::vector<Testseite> seiten;
  for (int i = 0; i < VERSCHIEDENE; ++i)
    bilder.push_back(strom(scan(i),
                           "/Type /XObject /Subtype /Image /Width 1240 /Height 1754 /BitsPerComponent 8 "
                           "/ColorSpace /DeviceGray /Filter /DCTDecode"));
  // The images are numbered after the pages, which take two objects each: with 300 pages they
  // begin at 4 + 600 = 604, and the 31st page uses 604 again.
  for (int i = 0; i < SEITEN; ++i)
    seiten.push_back({"595 0 0 842 0 0 cm /B Do", "/MediaBox [0 0 595 842] /Resources << /XObject << /B " +
                                                      std::to_string(4 + 2 * SEITEN + i % VERSCHIEDENE) +
                                                      " 0 R >> >>"});
  const auto b = geoeffnet(testPdf(seiten, bilder));
  size_t gruppen = 0;
  const auto zeichner = [] {
    double summe = 0;
    for (const int id : Zeichner::prozesse()) {
      clockid_t uhr;
      if (clock_getcpuclockid(id, &uhr) == 0) summe += rechenzeit(uhr);
    }
    return summe;
  };
  const double vorher = zeichner();
  const double dauer = tempo::dauer([&] { gruppen = abwarten(b->doppelteSeitenFinden()).size(); });
  melden("duplicates among 300 scans", dauer, "ms");
  // CPU time divided by elapsed time: 3000 ms within 1000 ms would mean three processors busy on
  // average.
  melden("  processors busy with drawing", (zeichner() - vorher) / dauer, "");
  melden("  groups found (30)", double(gruppen), "");
}

}  // namespace ostrel
