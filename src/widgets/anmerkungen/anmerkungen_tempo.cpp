/*
 * Measures how quickly the annotation layer answers when one page holds thousands of annotations:
 * drawing, scrolling, selecting, moving and hit testing. Each measurement builds an Editor, which
 * opens a one-page PDF made in memory and fills that page. Two of them open a window on
 * Seitenflaeche, wait until the page is sharp, and then count the next frame along with the work
 * that caused it. The results go to melden; the goals stand in the labels only, and nothing here
 * fails when one is missed.
 */
#include <algorithm>

#include "engine/test_pdf.h"
#include "grund/tempo.h"
#include "oberflaeche/fenster.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/bilduhr.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

using tempo::melden;

// Shapes, strokes and highlights all over a page.
std::vector<AnmerkungPtr> viele(int anzahl) {
  constexpr AnmerkungsArt arten[] = {AnmerkungsArt::rechteck, AnmerkungsArt::ellipse,     AnmerkungsArt::pfeil,
                                     AnmerkungsArt::freihand, AnmerkungsArt::hervorheben, AnmerkungsArt::wolke};
  std::vector<AnmerkungPtr> aus;
  for (int i = 0; i < anzahl; ++i) {
    // Neither stride shares a factor with its modulus, so a place comes up again only after 21,840
    // annotations. For i = 20, 740 % 560 gives x = 190 and 1060 % 780 gives y = 290. With 24 by 12
    // added, the farthest corner is 593, 801, still on the page of 595 by 842.
    const double x = 10 + i * 37 % 560, y = 10 + i * 53 % 780;
    std::vector<PdfPunkt> punkte{{x, y}, {x + 24, y + 12}};
    const AnmerkungsArt art = arten[i % 6];
    // One in six is a freehand stroke and gets 42 points instead of two.
    if (art == AnmerkungsArt::freihand)
      for (int k = 0; k < 40; ++k) punkte.push_back({x + k * 0.6, y + k * 7 % 12});
    aus.push_back(neueAnmerkung({.art = art, .punkte = std::move(punkte), .farbe = 0xFFD32F2F, .breite = 1}));
  }
  return aus;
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
TEMPO(anmerkungen_zeichnen) {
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
  // Makes a pointer event from a point on the page. Its place in the view is worked out from the
  // page view of that moment, so page 0 must be on show.
  const auto zeiger = [&](double x, double y) {
    SeitenZeiger z;
    z.seite = *b.seitenAnsicht(0);
    z.punkt = {x, y};
    z.ort = z.seite.zuBild(z.punkt);
    return z;
  };
  const Bilduhr bild;
  std::vector<double> alle;
  // The layer gets the calls in the order of a drag: press, start, 60 moves, and abbruch at the
  // end. The last point is 522, 758, so the whole stroke lies on the page.
  ebene.druck(zeiger(50, 50));
  ebene.ziehAnfang(zeiger(50, 50));
  for (int i = 0; i < 60; ++i) {
    const double anfang = rechenzeit();
    ebene.ziehen(zeiger(50 + 8 * i, 50 + 12 * i));
    const double bewegung = rechenzeit() - anfang;
    alle.push_back(bewegung + bild.naechstes());
  }
  ebene.abbruch();
  std::vector<double> rollen;
  b.zoomen(1.5 * b.skala(), {}, 0);
  schleife.laufenBis([&] { return b.scharf(); }, 20000);
  for (int i = 0; i < 30; ++i) {
    // Steps of 40 and -40 take turns, 15 of each, so the scrolling adds up to nothing.
    b.rollen(0, i % 2 ? -40 : 40);
    rollen.push_back(bild.naechstes());
  }
  std::sort(alle.begin(), alle.end());
  // Of 60 sorted values, index 30 is the upper of the two in the middle, and index 57 leaves two
  // above it.
  melden("a move while drawing over 2,000 annotations, median", alle[30], "ms");
  melden("the same, the first one, which paints them all", alle.back(), "ms");
  melden("the same, 95th percentile (goal: 8)", alle[57], "ms");
  std::sort(rollen.begin(), rollen.end());
  melden("a frame while the page scrolls with them, median", rollen[15], "ms");
  // The window's content refers to the local editor, so the loop goes on until the window has
  // closed, before the function returns.
  Fenster::schliessen();
  schleife.laufenBis([] { return !Fenster::offen(); }, 5000);
}

// Thousands on one page: what a user does with them answers at once.
TEMPO(anmerkungen_viele) {
  constexpr int anzahl = 5000;
  Editor editor(anzahl);
  const auto befehle = std::make_shared<AnmerkungsBefehle>(editor.e);
  // The Editor began with the annotation part alone. It ends and begins again here so that the
  // commands are one of its parts, too.
  editor.e->enden();
  editor.e->beginnen({editor.teil, befehle}, [] { allesNeuBauen(); });
  Fenster::oeffnen({.titel = "Messung", .breite = 1200, .hoehe = 900, .inhalt = [&] {
                      return ostrel::teil<Seitenflaeche>({editor.e});
                    }});
  auto& schleife = Schleife::instanz();
  const BetrachterSteuerung& b = editor.e->betrachter;
  schleife.laufenBis([&] { return b.bereit() && b.scharf(); }, 20000);
  // The condition never holds, so the loop runs for the full 300 and what is left over from
  // opening stays out of the first figure.
  schleife.laufenBis([] { return false; }, 300);
  const Bilduhr bild;
  // Runs the action five times and reports the middle value, so that a single slow run does not
  // show. An action must bear repeating: the moves add up, while undo and redo end where they
  // began.
  const auto messen = [&](const char* was, const std::function<void()>& f) {
    std::vector<double> alle;
    for (int i = 0; i < 5; ++i) {
      const double anfang = rechenzeit();
      f();
      const double arbeit = rechenzeit() - anfang;
      alle.push_back(arbeit + bild.naechstes());
    }
    std::sort(alle.begin(), alle.end());
    melden(was, alle[2], "ms");
  };
  AnmerkungsSteuerung& st = *editor.teil->steuerung;
  // Reads the list of the page at each use, so that a selection made after a move takes what lies
  // there now.
  const auto da = [&]() -> const std::vector<AnmerkungPtr>& { return editor.e->eintrag(0)->anmerkungen; };
  st.modusSetzen(Modus::auswahl);
  messen("selecting one of 5,000", [&] { st.imWerkzeugAuswaehlen({{da()[anzahl / 2], 0}}); });
  messen("moving it", [&] { befehle->schieben(1, 0); });
  messen("taking that back and doing it again", [&] {
    editor.e->rueckgaengig();
    editor.e->wiederholen();
  });
  messen("selecting all 5,000", [&] { st.mehrereAuswaehlen(0, da()); });
  messen("moving them all", [&] { befehle->schieben(1, 0); });
  Fenster::schliessen();
  schleife.laufenBis([] { return !Fenster::offen(); }, 5000);
}

TEMPO(anmerkungen_treffen) {
  Editor editor(10000);
  const AnmerkungsEbene& ebene = *editor.teil->ebene;
  // One call before the clock starts keeps work that only the first search does out of the figure.
  ebene.treffer(0, {1, 1});  // the outlines are known from painting
  int getroffen = 0;
  const double dauer = tempo::dauer([&] {
    // The remainders spread the places over the page and keep them on it: i = 100 asks at 110.5,
    // 374.5.
    for (int i = 0; i < 1000; ++i) getroffen += ebene.treffer(0, {i * 13 % 595 + 0.5, i * 29 % 842 + 0.5}) != nullptr;
  });
  melden("finding the annotation below the pointer among 10,000 (goal: 1)", dauer / 1000, "ms");
  melden("  of 1,000 places had one", getroffen, "");
}

}  // namespace ostrel
