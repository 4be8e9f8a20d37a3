// The tool bar and the commands behind it, on two pages in a real window.
#include <gtest/gtest.h>

#include <filesystem>

#include "data/dokument/ablage.h"
#include "data/plattform/einstellungen.h"
#include "engine/test_pdf.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/leisten/werkzeugleiste.h"

using namespace ostrel;

namespace {

using enum AnmerkungsArt;

struct Eingaben {
  EditorPtr editor;
};
// Builds just the tool bar slot above the viewer. The viewer gets the layers of every editor part,
// in the order in which the parts were handed to beginnen().
class Blattwerk : public ZustandMit<Eingaben> {
  Knoten bauen() override {
    const EditorPtr& e = ein().editor;
    BetrachterArt b{.steuerung = e->betrachter, .seiten = e->anzeige->seiten(), .aussehen = e->anzeige->aussehen()};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    return Spalte({e->platz(EditorPlatz::werkzeugleiste), Betrachter(std::move(b)).als("betrachter").hoch()}).voll();
  }
};

// Opens a generated document of two pages, page 0 with 400 x 500 points and page 1 with 500 x 600,
// in a window of 1100 x 800. The numbers in the tests rely on these sizes and on page 0 being in
// view at the start.
struct Befehle : testing::Test {
  EditorPtr e;
  std::optional<Treiber> t;
  std::shared_ptr<AnmerkungsSteuerung> st;
  std::shared_ptr<AnmerkungsBefehle> b;

  void SetUp() override {
    // Comes first, because the tests compare German messages and labels.
    Sprache::einstellen("de");
    const Bytes pdf = testPdf({{"", "/MediaBox [0 0 400 500]"}, {"", "/MediaBox [0 0 500 600]"}});
    e = std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(pdf, "Plan.PDF")), nullptr);
    // The parts have to be running before the window is created: Blattwerk asks them for their
    // layers and for the tool bar as soon as it builds.
    e->beginnen({std::make_shared<AnmerkungsTeil>(e), std::make_shared<AnmerkungsBefehle>(e),
                 std::make_shared<MassstabBefehle>(e), std::make_shared<SpeicherBefehle>(e),
                 std::make_shared<WerkzeugleistenTeil>(e)},
                [] { allesNeuBauen(); });
    st = e->teil<AnmerkungsTeil>()->steuerung;
    b = e->teil<AnmerkungsBefehle>();
    t.emplace([this] { return teil<Blattwerk>({e}); }, 1100, 800);
    t->warteBis([&] { return e->betrachter.bereit(); });
    e->betrachter.gehZuSeite(0, SeitenLage::ganz, 0);
    t->ruhe();
  }
  // Starts a save without waiting for it, so that a test can answer the questions it asks. The
  // part is passed as a parameter and not captured: the coroutine then owns its copy, while a
  // capture would be gone with the temporary lambda at the end of this line.
  void sichernBeginnen() {
    starten([](auto speicher) -> Aufgabe<> { co_await speicher->speichern(); }(e->teil<SpeicherBefehle>()));
  }
  // The window goes first, since its widgets still use the editor; only then are the parts ended
  // and the editor released.
  void TearDown() override {
    t.reset();
    e->enden();
    e.reset();
  }

  // Reads the list as it is now. A change puts a new object in the place of the old one, so a
  // pointer kept from neu() goes on showing the values from before, and tests fetch da()[i] again
  // after each command.
  const std::vector<AnmerkungPtr>& da(int seite = 0) const { return e->eintrag(seite)->anmerkungen; }
  // Adds to page 0 an annotation spanning 50 points to the right of p and 30 down; y grows
  // upwards, so {50, 400} gives the corners (50, 400) and (100, 370), with its middle at (75,
  // 385).
  AnmerkungPtr neu(AnmerkungsArt art, PdfPunkt p, bool gesperrt = false) {
    const AnmerkungPtr a =
        neueAnmerkung({.art = art, .punkte = {p, {p.x + 50, p.y - 30}}, .breite = 2, .gesperrt = gesperrt});
    e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, a); });
    return a;
  }
  void waehle(std::vector<AnmerkungPtr> liste) {
    st->modusSetzen(Modus::auswahl);
    st->mehrereAuswaehlen(0, std::move(liste));
    t->ruhe();
  }
  // How many undo steps this takes.
  int schritte(const std::function<void()>& f) {
    const SeitenStand vorher = e->bearbeitung->stand();
    f();
    const SeitenStand nachher = e->bearbeitung->stand();
    // Undoes until the earlier state is back and counts, at most 50 times, so that a state that
    // never returns cannot hang the test. The same number of redos then has to lead to the later
    // state, and the test goes on as if nothing had been undone. If f changed nothing, the result
    // is 0.
    int n = 0;
    while (e->bearbeitung->stand() != vorher && n < 50) e->bearbeitung->rueckgaengig(), ++n;
    for (int i = 0; i < n; ++i) e->bearbeitung->wiederholen();
    EXPECT_EQ(e->bearbeitung->stand(), nachher);
    return n;
  }
};

}  // namespace

TEST_F(Befehle, LockedAnnotationsStayAsTheyAre) {
  const AnmerkungPtr frei = neu(rechteck, {50, 400}), fest = neu(rechteck, {150, 400}, true);
  const auto rot = [](const Anmerkung& a) { return a.kopie([](auto& k) { k.farbe = 0xFFFF0000; }); };
  waehle({frei, fest});
  // Two are selected and one of them is locked: the other still changes, in a single undo step.
  EXPECT_EQ(schritte([&] { b->gruppeAendern(0, st->ausgewaehlte(), rot); }), 1);
  EXPECT_EQ(t->text("meldung_text"), "Gesperrte Anmerkungen bleiben unverändert");
  EXPECT_EQ(da()[0]->farbe, 0xFFFF0000);
  // Compares pointers: the locked one is the very same object, not merely an equal copy.
  EXPECT_EQ(da()[1], fest);
  EXPECT_EQ(st->ausgewaehlte(), da());
  // With the last argument true, locked ones are changed as well.
  b->gruppeAendern(0, st->ausgewaehlte(), rot, true);
  EXPECT_EQ(da()[1]->farbe, 0xFFFF0000);

  // Fetched anew, because the forced change has replaced the object in fest. Deleting a locked one
  // alone takes no step and keeps it selected.
  waehle({da()[1]});
  EXPECT_EQ(schritte([&] { t->tippe("auswahl_loeschen"); }), 0);
  EXPECT_TRUE(st->auswahl);
  waehle(da());
  EXPECT_EQ(schritte([&] { t->tippe("auswahl_loeschen"); }), 1);
  EXPECT_EQ(da().size(), 1u);
  EXPECT_FALSE(st->auswahl);
}

TEST_F(Befehle, CutTellsWhatWentAndPasteStepsAside) {
  const AnmerkungPtr a = neu(rechteck, {50, 400}), fest = neu(rechteck, {150, 400}, true);
  waehle({a});
  ASSERT_TRUE(b->kopieren());
  // Each paste of the same copy lands 12 points further right and down: (62, 388), (74, 376), (86,
  // 364).
  for (const double weg : {12, 24, 36}) {
    EXPECT_EQ(schritte([&] { b->einfuegen(); }), 1);
    EXPECT_EQ(da().back()->punkte[0], (PdfPunkt{50 + weg, 400 - weg}));
    EXPECT_EQ(st->ausgewaehlte(), std::vector{da().back()});
  }
  waehle({a, fest});
  // Cutting puts both on the clipboard but takes only the unlocked one off the page, so the
  // message counts one.
  b->kopieren(true);
  EXPECT_EQ(t->text("meldung_text"), "1 Anmerkung(en) ausgeschnitten");
  // The first paste after a cut goes back to the old place, without the 12 points, as nothing is
  // left there to cover.
  b->einfuegen();
  EXPECT_EQ(st->auswahl->anmerkung->punkte, a->punkte);
  // The group is placed with its upper left corner on the given point, here on the second page.
  // Both copies arrive, the locked one included.
  b->einfuegenHier({{10, 490}, 1});
  ASSERT_EQ(da(1).size(), 2u);
  EXPECT_EQ(da(1)[0]->punkte[0], (PdfPunkt{10, 490}));
}

TEST_F(Befehle, CopiesLieAboveEachOtherLikeTheOriginals) {
  const AnmerkungPtr unten = neu(rechteck, {50, 400}), oben = neu(ellipse, {50, 400}, true);
  // Selected from top to bottom on purpose: the order of the selection must not become the order
  // of the copies.
  waehle({oben, unten});
  b->kopieren();
  b->einfuegen();
  b->duplizieren(0, {oben, unten});
  ASSERT_EQ(da().size(), 6u);
  // The originals are 0 and 1, the pasted pair 2 and 3, the duplicated pair 4 and 5. In each pair
  // the rectangle has to stay below the ellipse.
  for (const size_t i : {2, 4}) EXPECT_EQ(std::pair(da()[i]->art, da()[i + 1]->art), std::pair(rechteck, ellipse)) << i;
}

TEST_F(Befehle, ASymbolTurnsAsOne) {
  const AnmerkungPtr oben = neu(rechteck, {100, 400}), unten = neu(rechteck, {100, 300});
  const auto mitte = [&](size_t i) { return da()[i]->rahmen().mitte(); };
  // The middles are (125, 385) and (125, 285), so the pair turns around (125, 335). A quarter turn
  // takes them to (175, 335) and (75, 335).
  const PdfPunkt erste = mitte(0), zweite = mitte(1), um = (erste + zweite) * 0.5;
  b->drehen(0, {oben, unten}, 90);
  EXPECT_NEAR(abstand(mitte(0), um + PdfPunkt{50, 0}), 0, 0.01) << "what was above is on the right";
  EXPECT_NEAR(abstand(mitte(1), um - PdfPunkt{50, 0}), 0, 0.01);
  b->drehen(0, da(), -90);
  // Turned back and then mirrored from top to bottom, the two have swapped places: each middle is
  // where the other one was at the start.
  b->spiegeln(0, da(), false);
  EXPECT_NEAR(abstand(mitte(0), zweite), 0, 0.01);
  EXPECT_NEAR(abstand(mitte(1), erste), 0, 0.01);
}

TEST_F(Befehle, WhatHasNoRoomOnThePageTurnsBackToItsPlace) {
  // Together they are about 130 points wide and 470 high. After a quarter turn they would need
  // some 470 points across a page that is 400 wide, and the lower one would end up left of the
  // page.
  const AnmerkungPtr oben = neu(rechteck, {100, 490}), unten = neu(rechteck, {20, 50});
  waehle({oben, unten});
  b->drehen(0, st->ausgewaehlte(), 90);
  EXPECT_NE(t->text("meldung_text").find("größer als die Seite"), std::string::npos);
  // The middles have to be on the page, so that everything can still be reached.
  for (const AnmerkungPtr& a : da()) EXPECT_TRUE(PdfRechteck(0, 0, 400, 500).enthaelt(a->rahmen().mitte()));
  // The selection has followed the replaced objects. Turning back has to restore the exact places,
  // although the first turn had to move things to keep them on the page.
  b->drehen(0, st->ausgewaehlte(), -90);
  EXPECT_TRUE(da()[0]->rahmen().ungefaehr(oben->rahmen(), 0.01)) << textForm(da()[0]->rahmen());
  EXPECT_TRUE(da()[1]->rahmen().ungefaehr(unten->rahmen(), 0.01)) << textForm(da()[1]->rahmen());
}

TEST_F(Befehle, AHeldArrowKeyIsOneStep) {
  const AnmerkungPtr davor = neu(linie, {200, 200}), a = neu(rechteck, {50, 400});
  waehle({a});
  const auto halten = [&](double dx, int n) {
    for (int i = 0; i < n; ++i) EXPECT_TRUE(b->schieben(dx, 0));
    t->taste("F12");  // any fresh key ends it
  };
  // Nine moves without another key between them are merged into one step: 50 + 9 = 59.
  EXPECT_EQ(schritte([&] { halten(1, 9); }), 1);
  EXPECT_EQ(da()[1]->punkte[0], (PdfPunkt{59, 400}));
  // The key at the end of halten() separates the runs, so these remain two steps even though they
  // cancel out.
  EXPECT_EQ(schritte([&] { halten(10, 3), halten(-10, 3); }), 2);
  // Here no key comes between. The run ends where it began and must leave no step at all, and
  // dropping it must not take back the step before it.
  EXPECT_EQ(schritte([&] {
              for (const double dx : {5., 5., -5., -5.}) b->schieben(dx, 0);
            }),
            0);
  EXPECT_EQ(da()[0], davor) << "nothing else was taken back";
  // For a locked one schieben() still returns true, as halten() checks, but it adds no step.
  waehle({neu(rechteck, {100, 300}, true)});
  EXPECT_EQ(schritte([&] { halten(1, 4); }), 0);
  EXPECT_EQ(da().size(), 3u);
}

TEST_F(Befehle, DuplicatesStacksAndReplacesInPlace) {
  neu(rechteck, {50, 400}), neu(ellipse, {60, 400}, true), neu(linie, {70, 400});
  // A copy of the list, because the commands below change the one on the page.
  const auto liste = da();
  EXPECT_EQ(schritte([&] { b->duplizieren(0, {liste[0], liste[1]}); }), 1);
  EXPECT_EQ(st->ausgewaehlte(), (std::vector{da()[3], da()[4]}));
  // The copy of a locked annotation is unlocked.
  EXPECT_FALSE(da()[4]->gesperrt);
  // The last in the list lies on top; moving it forward changes nothing and takes no step.
  EXPECT_EQ(schritte([&] { b->umstapeln(0, {da()[4]}, Stapel::nachVorn); }), 0);
  // The order goes from rectangle, ellipse, line and the two copies to ellipse, line, the two
  // copies, rectangle.
  EXPECT_EQ(schritte([&] { b->umstapeln(0, {liste[0]}, Stapel::vordergrund); }), 1);
  EXPECT_EQ(da().back(), liste[0]);
  const std::vector neue{liste[2]->verschoben(1, 0), liste[2]->verschoben(2, 0)};
  // The line is now at index 1. Its replacements take over that place in the stack, at 1 and 2,
  // instead of going to the top.
  EXPECT_EQ(schritte([&] { b->ersetzenDurch(0, liste[2], neue); }), 1);
  EXPECT_EQ(da()[1], neue[0]);
  EXPECT_EQ(da()[2], neue[1]);
}

TEST_F(Befehle, AllSelectedShapesBecomeMeasurements) {
  waehle({neu(rechteck, {50, 400}), neu(rechteck, {150, 400}, true), neu(linie, {50, 300}), neu(rechteck, {250, 400})});
  // One step for both free rectangles. The locked rectangle and the line stay what they are, and
  // the stacking order and the selection are kept.
  EXPECT_EQ(schritte([&] { e->teil<MassstabBefehle>()->umwandeln(MessZiel::flaeche); }), 1);
  std::vector<AnmerkungsArt> arten;
  for (const AnmerkungPtr& a : da()) arten.push_back(a->art);
  EXPECT_EQ(arten, (std::vector{flaeche, rechteck, linie, flaeche}));
  EXPECT_EQ(st->ausgewaehlte(), da());
}

TEST_F(Befehle, UndoShowsWhatItTakesBack) {
  neu(rechteck, {50, 400});
  e->betrachter.gehZuSeite(1, SeitenLage::ganz, 0);
  t->ruhe();
  // Without this the last check could pass although the view never moved.
  ASSERT_EQ(e->seitenIndex(), 1);
  // The change was made on page 0 while page 1 is in view, so undo has to bring page 0 back; time
  // must pass before the view gets there.
  e->rueckgaengig();
  t->zeitVor(400);
  t->ruhe();
  EXPECT_EQ(e->seitenIndex(), 0) << "nobody would know that it is gone";
}

TEST_F(Befehle, RepeatsOnNamedPages) {
  waehle({neu(rechteck, {50, 400}), neu(ellipse, {150, 400})});
  // Page 7 does not exist in a document of two, page 1 is the one the selection is already on, and
  // "alle" leaves one other page.
  for (const auto& [eingabe, meldung] : {std::pair{"7", "Seitenangabe nicht lesbar: 7"},
                                         {"1", "Auf 0 weitere Seite(n) gesetzt"},
                                         {"alle", "Auf 1 weitere Seite(n) gesetzt"}}) {
    t->tippe("auswahl_wiederholen");
    // Marks what the field already holds, so that typing replaces it.
    t->taste("Strg+A");
    t->schreibe(eingabe);
    t->tippe("text_ok");
    EXPECT_EQ(t->text("meldung_text"), meldung);
  }
  // Only the last round put anything on the second page, hence two and not more.
  EXPECT_EQ(da(1).size(), 2u) << "all that is selected";
}

TEST_F(Befehle, WhatIsHiddenIsNotSelected) {
  e->bearbeitung->ebeneAnlegen("Pläne");
  const AnmerkungPtr frei = neu(rechteck, {50, 400});
  AnmerkungPtr a = neu(hervorheben, {150, 400});
  const auto aufEbene = [](const Anmerkung& x) { return x.kopie([](auto& k) { k.ebene = "Pläne"; }); };
  waehle({a, frei});
  b->gruppeAendern(0, {a}, aufEbene);
  // The change put a copy with the new layer in the place of the old object.
  a = da()[1];
  waehle({a, frei});
  // Hiding the layer drops only what lies on it from the selection; the other annotation stays
  // selected.
  e->aendern([&] { e->bearbeitung->ebeneSetzen("Pläne", false); });
  EXPECT_EQ(st->ausgewaehlte(), std::vector{frei});
  b->gruppeAendern(0, {frei}, aufEbene);  // onto the hidden layer
  EXPECT_FALSE(st->auswahl);
  e->aendern([&] { e->bearbeitung->ebeneSetzen("Pläne", true); });
  waehle(da());
  // The kinds given here are the ones to hide, so the highlight leaves the selection and the
  // rectangle stays.
  st->anzeigeSetzen({.arten = {hervorheben}});
  EXPECT_EQ(st->ausgewaehlte(), std::vector{da()[0]});
  // Hiding takes nothing off the page.
  EXPECT_EQ(da().size(), 2u);
}

TEST_F(Befehle, LockedOnesKeepTheirColour) {
  const AnmerkungPtr fest = neu(rechteck, {150, 400}, true);
  waehle({fest});
  // The style controls obey the lock, too: same object as before, and the user is told why nothing
  // happened.
  b->stil({.farbe = 0xFF1565C0});
  EXPECT_EQ(da()[0], fest);
  EXPECT_EQ(t->text("meldung_text"), "Gesperrte Anmerkungen bleiben unverändert");
}

TEST_F(Befehle, ToolBarFollowsAndSetsTheTools) {
  // With no drawing tool chosen the bar has no controls for style or snapping.
  EXPECT_FALSE(t->da("deckkraft"));
  EXPECT_FALSE(t->da("einrasten"));
  t->tippe("gruppe_zeichnen");
  t->tippe("werkzeug_ellipse");
  EXPECT_TRUE(st->zeichnet(ellipse));
  t->tippe("fuellung");
  t->tippe("farbwahl");
  t->tippe("farbe_Blau");
  t->tippe("deckkraft");
  t->tippe("deckkraft_60");
  EXPECT_EQ(t->text("deckkraft"), "60");
  // Turns a place on page 0 into window coordinates for the mouse. There is a result to
  // dereference because SetUp has brought page 0 into view.
  const Punkt p = *e->betrachter.fensterPunkt({0, {100, 300}});
  t->zieheVon(p, {p.x + 100, p.y + 80});
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->farbe, 0xFF1565C0);
  EXPECT_TRUE(da()[0]->gefuellt);
  EXPECT_EQ(da()[0]->deckkraft, 0.6);
  // What was drawn is selected: the style controls mean it, too.
  EXPECT_EQ(schritte([&] { t->tippe("fuellung"); }), 1);
  EXPECT_FALSE(da()[0]->gefuellt);

  t->tippe("gruppe_zeichnen_start");
  EXPECT_EQ(st->modus, Modus::hand) << "the active tool leads back to the hand";
  t->tippe("gruppe_zeichnen_start");
  EXPECT_TRUE(st->zeichnet(ellipse)) << "the group remembers its last tool";
  // The marking group has a palette of its own. Escape closes it again before the next button is
  // tapped.
  t->tippe("gruppe_markieren_start");
  t->tippe("farbwahl");
  EXPECT_TRUE(t->da("farbe_Pink"));
  t->taste("Escape");
  t->tippe("gruppe_messen");
  t->tippe("werkzeug_zaehlen");
  EXPECT_TRUE(t->da("massstab"));
  // Counting uses the scale control, but it has nothing to snap to.
  EXPECT_FALSE(t->da("einrasten"));
  t->tippe("bereich_formular");
  EXPECT_EQ(st->modus, Modus::formular);
  EXPECT_FALSE(t->da("gruppe_zeichnen"));
  t->tippe("bereich_kommentieren");
  // Coming back from the form area leads to the hand, not to the tool used before.
  EXPECT_EQ(st->modus, Modus::hand);
}

TEST_F(Befehle, ScaleIsKeptWithThePage) {
  t->tippe("gruppe_messen_start");
  EXPECT_EQ(t->text("massstab"), "1:100");
  t->tippe("massstab");
  t->tippe("massstab_eingeben");
  t->taste("Strg+A");
  // The decimal comma belongs to the German language chosen in SetUp.
  t->schreibe("250,5");
  t->tippe("zahl_ok");
  EXPECT_EQ(t->text("massstab"), "1:250,5");
  // The new scale is stored as a measuring range of page 0 alone.
  ASSERT_EQ(e->eintrag(0)->messbereiche.size(), 1u);
  EXPECT_TRUE(e->eintrag(1)->messbereiche.empty());
}

TEST_F(Befehle, OlderMeasurementsTakeANewScaleWhenAsked) {
  t->tippe("gruppe_messen_start");
  meldungenVon(e->bearbeitung.get());
  // 100 equals the scale of the page at this time, so the first measurement counts as following
  // it.
  for (const double massstab : {100.0, 20.0})  // the second has a scale of its own
    e->teil<AnmerkungsTeil>()->ebene->hinzufuegen(
        0, neueAnmerkung({.art = messung, .punkte = {{50, 300}, {150, 300}}, .massstab = massstab}));
  const auto massstaebe = [&] { return std::pair(da()[0]->massstab, da()[1]->massstab); };
  t->tippe("massstab");
  t->tippe("massstab_eingeben");
  t->taste("Strg+A");
  t->schreibe("50");
  t->tippe("zahl_ok");
  // Changing the scale of the page to 50 touches no measurement by itself. The message offers to
  // update the one that still has the old scale and leaves out the one with 20.
  EXPECT_EQ(massstaebe(), std::pair(100.0, 20.0));
  EXPECT_EQ(t->text("meldung_text"), "1 Messung(en) haben noch den alten Maßstab");
  e->aendern([&] { e->bearbeitung->rueckgaengig(); });
  EXPECT_FALSE(t->da("meldung_aktion")) << "they have the scale of the page again";
  e->aendern([&] { e->bearbeitung->wiederholen(); });
  t->tippe("meldung_aktion");
  EXPECT_EQ(massstaebe(), std::pair(50.0, 20.0));
  // The update is an undo step of its own, apart from the change of the page's scale.
  e->bearbeitung->rueckgaengig();
  EXPECT_EQ(massstaebe(), std::pair(100.0, 20.0));
  st->modusSetzen(Modus::auswahl);
  st->imWerkzeugAuswaehlen({{da()[1], 0}});
  t->ruhe();
  EXPECT_EQ(t->text("massstab"), "1:20") << "that of the chosen measurement";
}

TEST_F(Befehle, EditsDuringASaveStayUnsaved) {
  // The process id in the name keeps test runs at the same time from writing to the same file.
  const std::string pfad = testing::TempDir() + "befehle_" + std::to_string(getpid()) + ".pdf";
  e->bearbeitung->pfad = pfad;
  neu(rechteck, {50, 400});
  const auto speicher = e->teil<SpeicherBefehle>();
  bool fertig = false;
  // This coroutine uses the captures of the lambda while it runs, so sichern has to stay alive
  // until fertig is set; the waits below see to that.
  const auto sichern = [&]() -> Aufgabe<> {
    co_await speicher->speichern();
    fertig = true;
  };
  starten(sichern());
  // Waits for the moment when the save has begun but not ended, so that the edit below falls into
  // the middle of it.
  t->warteBis([&] { return e->beschaeftigt(); });
  ASSERT_FALSE(fertig);
  EXPECT_TRUE(
      e->teil<AnmerkungsTeil>()->ebene->hinzufuegen(0, neueAnmerkung({.art = linie, .punkte = {{1, 1}, {9, 9}}})));
  t->warteBis([&] { return fertig; });
  // The save that just ended covers only the state it began with, so the document has to count as
  // changed.
  EXPECT_TRUE(e->bearbeitung->ungespeichert());
  EXPECT_EQ(t->text("meldung_text"), "Gespeichert: Plan.PDF");
  const auto wieder = abwarten(PdfBearbeitung::oeffnen(dateiLesen(pfad), "x.pdf"));
  // The rectangle is in the file, the line added meanwhile is not.
  EXPECT_EQ(wieder->eintraege()[0]->anmerkungen.size(), 1u);
  fertig = false;
  starten(sichern());
  t->warteBis([&] { return fertig; });
  EXPECT_FALSE(e->bearbeitung->ungespeichert());
  // Comes from the name given on opening, "Plan.PDF" without its ending, and not from the path
  // saved to.
  EXPECT_EQ(e->basisName(), "Plan");
}

TEST_F(Befehle, AsksBeforeItReplacesWhatAnotherProgramWrote) {
  const std::string pfad = testing::TempDir() + "fremd_" + std::to_string(getpid()) + ".pdf";
  e->bearbeitung->pfad = pfad;
  const auto speichern = [&] {
    neu(rechteck, {50, 400});
    sichernBeginnen();
  };
  const auto gespeichert = [&] { return !e->bearbeitung->ungespeichert(); };
  speichern();
  t->warteBis(gespeichert);
  // Changes the file behind the editor's back, so the next save has to ask first.
  dateiSicherErsetzen(pfad, Bytes(std::string("von anderen")));
  speichern();
  t->ruhe();
  t->tippe("abbrechen");
  // Cancelling leaves the other program's content in place and the document unsaved.
  EXPECT_EQ(dateiLesen(pfad).text(), "von anderen");
  EXPECT_FALSE(gespeichert());
  sichernBeginnen();
  t->ruhe();
  t->tippe("bestaetigen_ok");
  t->warteBis(gespeichert);
  speichern();
  t->warteBis(gespeichert);  // the file is ours again
}

TEST_F(Befehle, SelectingLeavesThePageWhereItIs) {
  const AnmerkungPtr a = neu(textkasten, {50, 400});
  for (const char* sprache : {"de", "fr"}) {
    SCOPED_TRACE(sprache);
    Sprache::einstellen(sprache);
    // Labels are translated while building, so a new language needs a rebuild.
    allesNeuBauen();
    t->ruhe();
    const double vorher = t->ort("betrachter").y;
    waehle({a});
    EXPECT_TRUE(t->da("auswahl_loeschen"));
    // The bar gains buttons for the selection but must not grow in height, or the page would jump
    // under the pointer. It makes room by leaving out titles.
    EXPECT_EQ(t->ort("betrachter").y, vorher);
    st->modusSetzen(Modus::hand);
    t->ruhe();
    EXPECT_TRUE(t->da("=" + tr("Markieren"))) << "titles come back";
  }
  Sprache::einstellen("de");
}

TEST_F(Befehle, ReadOnlyFilesAreNotReplaced) {
  const std::string pfad = testing::TempDir() + "nur_lesen_" + std::to_string(getpid()) + ".pdf";
  dateiSicherErsetzen(pfad, Bytes(std::string("alt")));
  // Leaves only the right to read, so that saving has to offer another name instead.
  std::filesystem::permissions(pfad, std::filesystem::perms::owner_read);
  e->bearbeitung->pfad = pfad;
  neu(rechteck, {50, 400});
  sichernBeginnen();
  t->ruhe();
  EXPECT_TRUE(t->da("anderer_name"));
  t->tippe("abbrechen");
  EXPECT_EQ(dateiLesen(pfad).text(), "alt");
  EXPECT_TRUE(e->bearbeitung->ungespeichert());
}

TEST_F(Befehle, AsksAboutMarkedRedactionsBeforeSaving) {
  e->bearbeitung->pfad = testing::TempDir() + "schwarz_" + std::to_string(getpid()) + ".pdf";
  neu(schwaerzung, {50, 400});
  sichernBeginnen();
  t->ruhe();
  t->tippe("abbrechen");
  EXPECT_TRUE(e->bearbeitung->ungespeichert());
  sichernBeginnen();
  t->ruhe();
  // Saves without carrying out the redaction. From then on the marks are all that counts as
  // unsaved, as they are not written to the file.
  t->tippe("ohne_schwaerzen");
  ASSERT_TRUE(t->warteBis([&] { return e->bearbeitung->nurSchwaerzungenOffen(); })) << "no file holds the mark";
  sichernBeginnen();
  t->ruhe();
  t->tippe("schwaerzen_speichern");
  t->warteBis([&] { return !e->bearbeitung->ungespeichert(); });
  // Once carried out, the mark is gone from the page.
  EXPECT_TRUE(da().empty());
}
