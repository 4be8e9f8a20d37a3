/*
 * Measures what the annotation layer costs with thousands of annotations on one page: painting
 * while a line is drawn, painting while the page scrolls, and finding the annotation below the
 * pointer. Both measurements set up an editor on a small test document and fill its page in a
 * single change. The painting one needs a real window: it hands pointer positions straight to the
 * layer, lets the main loop run until a frame is done, and takes the time between two signals of
 * the frame clock. The search runs without a window.
 */
#include <gtk/gtk.h>
#include <time.h>

#include <algorithm>
#include <chrono>

#include "engine/test_pdf.h"
#include "grund/messung.h"
#include "oberflaeche/fenster.h"
#include "widgets/anzeige_dokument.h"
#include "widgets/ebene.h"

namespace ostrel {
namespace {

using messung::melden;

// Shapes, strokes and highlights all over a page.
std::vector<AnmerkungPtr> viele(int anzahl) {
  constexpr AnmerkungsArt arten[] = {AnmerkungsArt::rechteck, AnmerkungsArt::ellipse,     AnmerkungsArt::pfeil,
                                     AnmerkungsArt::freihand, AnmerkungsArt::hervorheben, AnmerkungsArt::wolke};
  std::vector<AnmerkungPtr> aus;
  for (int i = 0; i < anzahl; ++i) {
    // Spreads the corners over the page in a fixed pattern, so that runs can be compared: number
    // 16 gets x = 10 + 592 % 560 = 42 and y = 10 + 848 % 780 = 78. A corner comes back only after
    // 21,840 annotations. The largest values, 569 and 789, leave room for the 24 by 12 of a shape
    // on a page of 595 by 842.
    const double x = 10 + i * 37 % 560, y = 10 + i * 53 % 780;
    std::vector<PdfPunkt> punkte{{x, y}, {x + 24, y + 12}};
    // The 6 is the length of arten and has to change with it.
    const AnmerkungsArt art = arten[i % 6];
    if (art == AnmerkungsArt::freihand)
      for (int k = 0; k < 40; ++k) punkte.push_back({x + k * 0.6, y + k * 7 % 12});
    aus.push_back(neueAnmerkung({.art = art, .punkte = std::move(punkte), .farbe = 0xFFD32F2F, .breite = 1}));
  }
  return aus;
}

double rechenzeit() {  // of this thread: what a busy machine takes away does not count
  timespec t;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
  return static_cast<double>(t.tv_sec) * 1e3 + static_cast<double>(t.tv_nsec) / 1e6;
}

struct Eingaben {
  EditorPtr editor;
};
class Seitenflaeche : public ZustandMit<Eingaben> {
  Knoten bauen() override {
    const EditorPtr& e = ein().editor;
    BetrachterArt b{.steuerung = e->betrachter, .seiten = e->anzeige->seiten()};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    return Betrachter(std::move(b)).als("betrachter").voll();
  }
};

struct Editor {
  EditorPtr e;
  std::shared_ptr<AnmerkungsTeil> teil;

  explicit Editor(int anmerkungen) {
    const Bytes pdf = testPdf({{"BT /F1 10 Tf 50 700 Td (Plan) Tj ET", "/MediaBox [0 0 595 842]"}});
    e = std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(pdf, "plan.pdf")), nullptr);
    teil = std::make_shared<AnmerkungsTeil>(e);
    e->beginnen({teil}, [] { allesNeuBauen(); });
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, viele(anmerkungen)}}); });
  }
  ~Editor() { e->enden(); }
};

}  // namespace

// While a line is drawn over a full page, each move paints again what changed.
MESSUNG(anmerkungen_zeichnen) {
  Editor editor(2000);
  Fenster::oeffnen({.titel = "Messung", .breite = 1200, .hoehe = 900, .inhalt = [&] {
                      return ostrel::teil<Seitenflaeche>({editor.e});
                    }});
  auto& schleife = Schleife::instanz();
  const BetrachterSteuerung& b = editor.e->betrachter;
  schleife.laufenBis([&] { return b.bereit() && b.scharf(); }, 20000);
  b.gehZuSeite(0, SeitenLage::ganz, 0);
  schleife.laufenBis([&] { return b.scharf(); }, 20000);

  AnmerkungsEbene& ebene = *editor.teil->ebene;
  editor.teil->steuerung->waehlen(AnmerkungsArt::freihand);
  // Asks for the page's view with each call, as the place in the window depends on zoom and scroll
  // position. The page must be on display: the result is dereferenced unchecked.
  const auto zeiger = [&](double x, double y) {
    SeitenZeiger z;
    z.seite = *b.seitenAnsicht(0);
    z.punkt = {x, y};
    z.ort = z.seite.zuBild(z.punkt);
    return z;
  };
  GdkFrameClock* uhr = gtk_widget_get_frame_clock(Fenster::widget());
  struct Bild {
    double anfang = 0, dauer = 0;
    int zahl = 0;
  } bild;
  const auto vor = +[](GdkFrameClock*, Bild* m) { m->anfang = rechenzeit(); };
  // Runs after the other handlers of after-paint, being connected with connect_after, so their
  // work counts as part of the frame. The plus turns the lambda into a plain function pointer,
  // which G_CALLBACK can cast.
  const auto nach = +[](GdkFrameClock*, Bild* m) { m->dauer = rechenzeit() - m->anfang, ++m->zahl; };
  const gulong griffe[] = {g_signal_connect(uhr, "before-paint", G_CALLBACK(vor), &bild),
                           g_signal_connect_after(uhr, "after-paint", G_CALLBACK(nach), &bild)};
  std::vector<double> alle;
  ebene.druck(zeiger(50, 50));
  ebene.ziehAnfang(zeiger(50, 50));
  for (int i = 0; i < 60; ++i) {
    const double anfang = rechenzeit();
    ebene.ziehen(zeiger(50 + 8 * i, 50 + 12 * i));
    const double bewegung = rechenzeit() - anfang;
    const int vorher = bild.zahl;
    // Frames are painted only while the loop runs. Waiting for the counter to rise gives each move
    // a frame of its own; otherwise several moves could share one.
    schleife.laufenBis([&] { return bild.zahl > vorher; }, 1000);
    alle.push_back(bewegung + bild.dauer);
  }
  ebene.abbruch();
  std::vector<double> rollen;
  // Shown whole, the page has nothing to scroll; enlarged by half, it has. The steps of 40 go to
  // and fro, so the view stays near one place however many there are.
  b.zoomen(1.5 * b.skala(), {}, 0);
  schleife.laufenBis([&] { return b.scharf(); }, 20000);
  for (int i = 0; i < 30; ++i) {
    b.rollen(0, i % 2 ? -40 : 40);
    const int vorher = bild.zahl;
    schleife.laufenBis([&] { return bild.zahl > vorher; }, 1000);
    rollen.push_back(bild.dauer);
  }
  for (const gulong g : griffe) g_signal_handler_disconnect(uhr, g);
  // The places read below fit sixty moves: once sorted, 30 is the middle and 57 is 95 percent of
  // 60. The thirty scroll steps have their middle at 15. Whoever changes a loop's count has to
  // change these too.
  std::sort(alle.begin(), alle.end());
  melden("a move while drawing over 2,000 annotations, median", alle[30], "ms");
  melden("the same, the first one, which paints them all", alle.back(), "ms");
  melden("the same, 95th percentile (goal: 8)", alle[57], "ms");
  std::sort(rollen.begin(), rollen.end());
  melden("a frame while the page scrolls with them, median", rollen[15], "ms");
  Fenster::schliessen();
  // The window's content refers to the local editor, so the window must be gone before this
  // function returns.
  schleife.laufenBis([] { return !Fenster::offen(); }, 5000);
}

MESSUNG(anmerkungen_treffen) {
  Editor editor(10000);
  const AnmerkungsEbene& ebene = *editor.teil->ebene;
  ebene.treffer(0, {1, 1});  // the outlines are known from painting
  int getroffen = 0;
  const double dauer = messung::dauer([&] {
    // The steps of 13 and 29 scatter the places over the whole page. Adding up the hits shows that
    // the search found something, and was not fast merely because it met nothing.
    for (int i = 0; i < 1000; ++i) getroffen += ebene.treffer(0, {i * 13 % 595 + 0.5, i * 29 % 842 + 0.5}) != nullptr;
  });
  melden("finding the annotation below the pointer among 10,000 (goal: 1)", dauer / 1000, "ms");
  melden("  of 1,000 places had one", getroffen, "");
}

}  // namespace ostrel
