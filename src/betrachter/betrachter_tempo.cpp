/*
 * Measures how smoothly the viewer scrolls and how much memory it takes, with documents generated
 * on the spot. A Schau opens the real window and drives it frame by frame, while Bildzeiten
 * listens to the window's frame clock and notes what each frame costs. The window must therefore
 * exist before the timer and outlive it. The results are only reported; nothing here compares them
 * with a limit.
 */
#include <gtk/gtk.h>
#include <stdlib.h>
#include <time.h>

#include <algorithm>
#include <chrono>
#include <fstream>

#include "betrachter/betrachter.h"
#include "engine/test_pdf.h"
#include "grund/tempo.h"
#include "oberflaeche/fenster.h"

namespace ostrel {
namespace {

using tempo::melden;

// A page full of text, as in a report or a book.
Bytes buch(int seiten) {
  std::vector<Testseite> alle;
  for (int s = 0; s < seiten; ++s) {
    // Sixty lines at 12 points each run from y = 780 down to 780 - 59 * 12 = 72, so the page is
    // filled and nothing falls off it.
    std::string inhalt = "BT /F1 10 Tf 12 TL 50 780 Td ";
    for (int zeile = 0; zeile < 60; ++zeile)
      inhalt += "(Zeile " + std::to_string(zeile) + " der Seite " + std::to_string(s + 1) +
                ", so lang, wie Zeilen in einem Bericht eben sind, mit Zahlen wie 4711.) Tj T* ";
    alle.push_back({inhalt + "ET", "/MediaBox [0 0 595 842]"});
  }
  return testPdf(alle);
}

// Every page is one large picture, as scanners make them.
Bytes scan(int seiten) {
  constexpr int breite = 1654, hoehe = 2339;  // A4 at 200 dpi
  std::string punkte(size_t{breite} * hoehe, '\xF4');
  // Scatters dots at uneven distances of 1 to 37 pixels. The pattern is computed, not random, so
  // runs can be compared.
  for (size_t i = 0; i < punkte.size(); i += 1 + i * 7919 % 37) punkte[i] = char(i % 251);
  // The picture is stored once, behind the two objects of each page, and the pages share it: with
  // 100 pages it is object 204. This number depends on how testPdf counts its objects.
  const std::string eintraege =
      "/MediaBox [0 0 595 842] /Resources << /XObject << /Bild " + std::to_string(4 + 2 * seiten) + " 0 R >> >>";
  return testPdf(std::vector<Testseite>(size_t(seiten), {"q 595 0 0 842 0 0 cm /Bild Do Q", eintraege}),
                 {strom(punkte, "/Type /XObject /Subtype /Image /Width " + std::to_string(breite) + " /Height " +
                                    std::to_string(hoehe) + " /ColorSpace /DeviceGray /BitsPerComponent 8")});
}

// Thousands of lines on every page, as in a plan.
Bytes plan(int seiten) {
  std::string linien = "0.3 w ";
  // Multiplying by large numbers and taking the remainder spreads the lines over the page, the
  // same way in each run. The products with LL would overflow an int; 19,999 * 104,729 =
  // 2,094,475,271 just fits, so a higher count needs care there.
  for (int i = 0; i < 20000; ++i)
    linien += std::to_string(i * 7919 % 595) + " " + std::to_string(i * 104729 % 842) + " m " +
              std::to_string(i * 1299709LL % 595) + " " + std::to_string(i * 15485863LL % 842) + " l S ";
  return testPdf(std::vector<Testseite>(size_t(seiten), {linien, "/MediaBox [0 0 595 842]"}));
}

// The steady clock does not jump when the system time is set.
double jetzt() {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double rechenzeit() {  // of this thread: what a busy machine takes away does not count
  timespec t;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
  return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

// The time that each frame of the window takes on the user-interface thread.
struct Bildzeiten {
  // Both lists grow together: elapsed time and computing time of the same frame share an index.
  std::vector<double> alle, gerechnet;
  double anfang = 0, rechenanfang = 0;

  explicit Bildzeiten(GtkWidget* fenster) : _uhr(gtk_widget_get_frame_clock(fenster)) {
    const auto vor = +[](GdkFrameClock*, Bildzeiten* b) { b->anfang = jetzt(), b->rechenanfang = rechenzeit(); };
    const auto nach = +[](GdkFrameClock*, Bildzeiten* b) {
      b->alle.push_back(jetzt() - b->anfang);
      b->gerechnet.push_back(rechenzeit() - b->rechenanfang);
    };
    // The handlers get the address of this object, so it must stay where it is until the
    // destructor disconnects them. Connecting with "after" lets the default handler of after-paint
    // finish first.
    _vor = g_signal_connect(_uhr, "before-paint", G_CALLBACK(vor), this);
    _nach = g_signal_connect_after(_uhr, "after-paint", G_CALLBACK(nach), this);
  }
  ~Bildzeiten() {
    g_signal_handler_disconnect(_uhr, _vor);
    g_signal_handler_disconnect(_uhr, _nach);
  }
  // Takes a copy, because sorting would break the pairing of the two lists. The index is rounded
  // down: of 200 frames, 0.99 gives 0.99 * 199 = 197, the third slowest; without frames the answer
  // is 0.
  static double anteil(std::vector<double> alle, double teil) {
    std::sort(alle.begin(), alle.end());
    return alle.empty() ? 0 : alle[size_t(teil * double(alle.size() - 1))];
  }

 private:
  GdkFrameClock* _uhr;
  gulong _vor, _nach;
};

// Linux gives VmRSS, the memory resident in RAM, in units of 1024 bytes; 0 if the entry is not
// found.
double speicherMiB() {
  std::ifstream datei("/proc/self/status");
  for (std::string wort; datei >> wort;)
    if (wort == "VmRSS:") {
      datei >> wort;
      return strtod(wort.c_str(), nullptr) / 1024;
    }
  return 0;
}

struct Schau {
  BetrachterSteuerung steuerung;

  // The window's content refers to `this`, so a Schau must not move while its window is open.
  explicit Schau(const std::shared_ptr<PdfDocument>& dokument) {
    Fenster::oeffnen({.titel = "Messung", .breite = 1920, .hoehe = 1080, .inhalt = [this, dokument] {
                        return Betrachter({.steuerung = steuerung, .dokument = dokument}).voll();
                      }});
    bis([this] { return steuerung.bereit(); });
  }
  ~Schau() {
    Fenster::schliessen();
    // The condition never holds: the loop simply runs for 50 ms, so that closing can be worked off
    // before the next window opens.
    bis([] { return false; }, 50);
  }
  static void bis(const std::function<bool()>& fertig, int ms = 20000) { Schleife::instanz().laufenBis(fertig, ms); }

  // Through the whole document by so many pixels a frame.
  void durchrollen(double pixel) const {
    // The end is reached when a step no longer changes the view. The first value only has to
    // differ from the position at the start, or the loop would stop before its first step.
    double zuletzt = 1;
    while (steuerung.ansicht().y != zuletzt) {
      zuletzt = steuerung.ansicht().y;
      steuerung.rollen(0, pixel);
      naechstesFrame();
    }
  }
  static void naechstesFrame() {
    GdkFrameClock* uhr = gtk_widget_get_frame_clock(Fenster::widget());
    bool da = false;
    const gulong nr =
        g_signal_connect_after(uhr, "after-paint", G_CALLBACK(+[](GdkFrameClock*, bool* d) { *d = true; }), &da);
    // Asks for a frame even if nothing has changed; otherwise the wait below could last its full
    // second.
    gdk_frame_clock_request_phase(uhr, GDK_FRAME_CLOCK_PHASE_PAINT);
    bis([&] { return da; }, 1000);
    g_signal_handler_disconnect(uhr, nr);
  }
};

void rollen(const std::string& was, const Bytes& pdf) {
  const Schau schau(abwarten(PdfDocument::openData(pdf)));
  for (const double pixel : {40.0, 400.0}) {
    schau.steuerung.gehZuSeite(0, SeitenLage::oben, 0);
    Schau::bis([] { return false; }, 500);  // the window's own first frames
    // Counting starts only after the pause above, and ends before the next round returns to the
    // top.
    Bildzeiten zeiten(Fenster::widget());
    schau.durchrollen(pixel);
    const std::string wie = was + ", " + std::to_string(int(pixel)) + " pixels a frame: ";
    melden(wie + "frames", double(zeiten.alle.size()), "");
    for (const auto& [anteil, teil] : {std::pair{"median", 0.5}, {"99th percentile", 0.99}, {"worst", 1.0}}) {
      melden(wie + anteil, Bildzeiten::anteil(zeiten.alle, teil), "ms");
      melden(std::string(60 - 29, ' ') + "computing time of the thread", Bildzeiten::anteil(zeiten.gerechnet, teil),
             "ms");
    }
  }
}

TEMPO(betrachter_rollen) {
  rollen("100 text pages", buch(100));
  rollen("100 scans", scan(100));
  rollen("100 plans", plan(100));
}

TEMPO(betrachter_speicher) {
  // Taken before the document is built, so the growth includes the PDF's own bytes.
  const double vorher = speicherMiB();
  const Schau schau(abwarten(PdfDocument::openData(buch(3000))));
  melden("3,000 pages open", speicherMiB() - vorher, "MiB");
  schau.durchrollen(900);
  // 512 MiB is the viewer's default limit for page pictures, 536,870,912 bytes.
  melden("scrolled through (at most 512 + 300)", speicherMiB() - vorher, "MiB");
  schau.steuerung.bilderVerwerfen();
  Schau::bis([] { return false; }, 300);
  melden("after giving the pictures back", speicherMiB() - vorher, "MiB");
}

}  // namespace
}  // namespace ostrel
