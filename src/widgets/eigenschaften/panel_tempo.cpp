/*
 * Measures how long the properties panel takes to follow a new selection, from the call that
 * selects to the next frame. It sets up an editor on a one-page test PDF with 500 annotations,
 * opens a window with viewer and panel, and runs the loop by hand until the page is sharp. Then
 * the same measurement runs with different steps through the list. The window has to be gone
 * before the editor is ended.
 */
#include <algorithm>

#include "engine/test_pdf.h"
#include "grund/tempo.h"
#include "oberflaeche/bausteine.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/bilduhr.h"
#include "widgets/eigenschaften/eigenschaften_teil.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

// The smallest window that shows the panel: the viewer with the layers of all parts, and beside it
// the place where the editor's parts put their properties.
class MitPanel : public ZustandMit<EditorPtr> {
  Knoten bauen() override {
    const EditorPtr& e = ein();
    BetrachterArt b{.steuerung = e->betrachter, .seiten = e->anzeige->seiten()};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    return Zeile({Betrachter(std::move(b)).als("betrachter").dehnen().hoch(),
                  Spalte({e->platz(EditorPlatz::eigenschaften).hoch()}).groesse(300, -1).hoch()});
  }
};

}  // namespace

// Another annotation is selected, on a page with 500 of them: the panel shows it with the next frame.
TEMPO(eigenschaften_folgen) {
  constexpr AnmerkungsArt arten[] = {AnmerkungsArt::rechteck, AnmerkungsArt::linie, AnmerkungsArt::textkasten,
                                     AnmerkungsArt::messung};
  std::vector<AnmerkungPtr> viele;
  for (int i = 0; i < 500; ++i) {
    // Scatters the annotations within the page of 595 by 842: x stays below 570 and y below 790,
    // so even with the 24 and 12 added below they do not reach the edge.
    const double x = 10 + i * 37 % 560, y = 10 + i * 53 % 780;
    viele.push_back(neueAnmerkung(
        {.art = arten[i % 4], .punkte = {{x, y + 12}, {x + 24, y}}, .farbe = 0xFFD32F2F, .breite = 1, .text = "x"}));
  }
  const Bytes pdf = testPdf({{"BT /F1 10 Tf 50 700 Td (Plan) Tj ET", "/MediaBox [0 0 595 842]"}});
  const auto e = std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(pdf, "plan.pdf")), nullptr);
  const auto ebene = std::make_shared<AnmerkungsTeil>(e);
  e->beginnen({ebene, std::make_shared<AnmerkungsBefehle>(e), std::make_shared<EigenschaftenTeil>(e)},
              [] { allesNeuBauen(); });
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, viele}}); });
  Fenster::oeffnen({.titel = "Messung", .breite = 1200, .hoehe = 900, .inhalt = [&] { return teil<MitPanel>(e); }});
  auto& schleife = Schleife::instanz();
  schleife.laufenBis([&] { return e->betrachter.bereit() && e->betrachter.scharf(); }, 20000);
  ebene->steuerung->modusSetzen(Modus::auswahl);
  // The condition is never met, so the loop runs for its full limit and the change of mode has
  // settled before timing starts.
  schleife.laufenBis([] { return false; }, 300);

  const Bilduhr bild;
  // Kinds repeat every four entries, so schritt picks the case: 4 stays with one kind (0, 4, 8), 5
  // moves to the next kind each round (0, 5, 10).
  const auto messen = [&](const char* was, int schritt, int runden = 20, bool vonNichts = false) {
    std::vector<double> alle;
    for (int i = 0; i < runden; ++i) {
      if (vonNichts) {
        // Clearing the selection gets its own frame before the clock starts, so its cost is not
        // counted.
        ebene->steuerung->imWerkzeugAuswaehlen({});
        bild.naechstes();
      }
      const double anfang = rechenzeit();
      ebene->steuerung->imWerkzeugAuswaehlen({{e->eintrag(0)->anmerkungen[size_t(i * schritt)], 0}});
      const double arbeit = rechenzeit() - anfang;
      alle.push_back(arbeit + bild.naechstes());
    }
    std::sort(alle.begin(), alle.end());
    // The median, so a single slow frame does not distort the result; of 20 values it is the
    // eleventh.
    tempo::melden(was, alle[alle.size() / 2], "ms");
  };
  // Has to come first: four rounds with step 1 show each kind once, and after that none is new to
  // the panel any more.
  messen("the panel shows a kind for the first time", 1, 4);
  messen("the panel follows to another one of the same kind (goal: 16)", 4);
  messen("the same, to another kind (goal: 16)", 5);
  messen("the same, when nothing was selected (goal: 16)", 4, 20, true);
  Fenster::schliessen();
  // Closing takes effect while the loop runs, so it is kept going until the window is really gone.
  schleife.laufenBis([] { return !Fenster::offen(); }, 5000);
  e->enden();
}

}  // namespace ostrel
