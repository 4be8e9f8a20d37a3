/*
 * Measures the speed of content changes on generated files. Small changes to a page of 5,000 text
 * pieces are set against merely reading that page, so the result depends less on the machine.
 * Turning 200 photos grey is timed by the clock and by processor time, and the quotient of both
 * tells how many cores were busy.
 */
#include <sys/resource.h>

#include <thread>

#include "data/bilder/jpeg.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "engine/arbeiter.h"
#include "engine/test_pdf.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

TEMPO(ein_wort_auf_einer_vollen_seite) {
  std::string inhalt = "BT /F1 6 Tf 1 0 0 1 20 800 Tm ";
  for (int i = 0; i < 5000; ++i)
    inhalt += "(Wort" + std::to_string(i) + ") Tj " + (i % 20 == 19 ? "-520 -3 Td " : "26 0 Td ");
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 595 842]"}});
  const auto lesen = [&] {
    abwarten(BackgroundWorker::compute([&] {
      std::vector<std::string> hinweise;
      InhaltLauf lauf(pdf, hinweise);
      const Inhaltsseite seite = lauf.seite(0);
      const TextseitenGriff text(FPDFText_LoadPage(seite.griff.get()));
      // Counting the objects and characters makes PDFium parse the page and its text, and
      // returning the sum keeps that work in use.
      return seite.anzahl() + FPDFText_CountChars(text.get());
    }));
  };
  tempo::vergleichen(
      "delete one of 5,000 objects / read them",
      [&] {
        abwarten(seitenInhaltSchreiben(pdf, {.objekte = {{0, {{.index = 2500, .loeschen = true}}}}}));
      },
      lesen, 2);
  TextAenderung wort{.rechteck = {149, 423, 175, 431}, .alt = "Wort2505", .neu = "neues"};
  tempo::vergleichen(
      "change one of 5,000 words / read them",
      [&] {
        abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {wort}}}}));
      },
      lesen, 2);
}

double rechenzeit() {  // of all cores, in milliseconds
  rusage r;
  // RUSAGE_SELF adds up the user time of all threads of the process, so the value can grow faster
  // than the clock.
  getrusage(RUSAGE_SELF, &r);
  return double(r.ru_utime.tv_sec) * 1000 + double(r.ru_utime.tv_usec) / 1000;
}

TEMPO(graustufen_auf_allen_kernen) {
  constexpr int SEITEN = 200, KANTE = 1000;
  std::vector<uint8_t> punkte(size_t(KANTE) * KANTE * 3);
  uint32_t zufall = 1;
  // Noise from a fixed start, the same in each run. The shift keeps the top 6 of 32 bits, hence
  // values from 0 to 63.
  for (uint8_t& p : punkte) p = uint8_t((zufall = zufall * 1664525 + 1013904223) >> 26);
  const std::string foto(jpegSchreiben(punkte.data(), KANTE, KANTE, 3, 80).text());
  std::vector<Testseite> seiten;
  std::vector<std::string> bilder;
  for (int i = 0; i < SEITEN; ++i) {
    // Has to match the numbers that testPdf gives to the additional objects: 404 for the first
    // picture, 603 for the last.
    const std::string nummer = std::to_string(4 + 2 * SEITEN + i);
    seiten.push_back({"q 500 0 0 500 0 0 cm /B Do Q",
                      "/MediaBox [0 0 595 842] /Resources << /XObject << /B " + nummer + " 0 R >> >>"});
    // The same bytes, but an object of its own for each page.
    bilder.push_back(strom(foto,
                           "/Subtype /Image /Width 1000 /Height 1000 /BitsPerComponent 8 /ColorSpace /DeviceRGB "
                           "/Filter /DCTDecode"));
  }
  const Bytes pdf = testPdf(seiten, bilder);
  const double vorher = rechenzeit();
  const double dauer = tempo::dauer([&] { abwarten(seitenInhaltSchreiben(pdf, {.graustufen = true})); });
  tempo::melden("greyscale of 200 photos", dauer, "ms");
  tempo::melden("cores at work, of " + std::to_string(std::thread::hardware_concurrency()),
                (rechenzeit() - vorher) / dauer, "");
}

}  // namespace
}  // namespace ostrel
