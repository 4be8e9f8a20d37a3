// The pointer acts on what is painted under it: things made one beside the other, at every zoom, and what a press means
// with each tool.
#include <cmath>

#include "data/dokument/ablage.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "widgets/anmerkungsebene/ebene_test.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

// Puts 25 small shapes close together on one large page and checks how many landed where they were
// meant. The cells are fixed in window pixels, so the same hand movements are made at each zoom
// while their size on the page changes. stellen has to come first in a test, as it opens the
// document and sets the zoom that punkt then uses to turn window points into page points.
struct Nebeneinander : AufSeiten {
  static constexpr int SPALTEN = 5, ANZAHL = 25;

  // Opening anew leaves no annotations from the round before, so the counts start at zero.
  void stellen(double zoom) {
    oeffnen(testPdf({{"", "/MediaBox [0 0 1800 1600]"}}));
    e->betrachter.zoomen(zoom, {}, 0);
    scharf();
  }
  // Cells of 32 × 28 pixels, 2 apart; a and b are fractions of one.
  static Punkt ecke(int i, double a, double b) {
    // Cell 7 is in column 2 and row 1: its upper left corner is at 250 + 68 = 318 and 250 + 30 =
    // 280, the opposite one at 350 and 308. The row needs the whole-number division.
    return {250 + 34 * (i % SPALTEN) + 32 * a, 250 + 30 * double(i / SPALTEN) + 28 * b};
  }
  // The window point has to lie on a page, for the result is used without a check.
  PdfPunkt punkt(Punkt fenster) const {
    const auto s = e->betrachter.stelleBei(fenster);
    return {s->punkt.x, s->punkt.y};
  }
  // Counts cells, not annotations: two shapes in one cell count once, and a stray one elsewhere is
  // not noticed. The tests therefore compare the number of annotations as well.
  int inIhrerZelle() const {
    int richtig = 0;
    for (int i = 0; i < ANZAHL; ++i) {
      const PdfRechteck zelle = PdfRechteck::ausPunkten(punkt(ecke(i, 0, 0)), punkt(ecke(i, 1, 1)));
      // A tenth of the width is 3.2 pixels at any zoom, since the cell is converted to page points
      // too.
      richtig += std::ranges::any_of(
          da(), [&](const AnmerkungPtr& a) { return a->rahmen().ungefaehr(zelle, 0.1 * zelle.breite()); });
    }
    return richtig;
  }
  // A click whose pointer slides by five pixels before the button is up.
  void zitternd(Punkt p) {
    // Four to the side and three down make the five pixels. The clock then goes on, so that clicks
    // are apart in time and not only in place.
    t->zieheVon(p, {p.x + 4, p.y + 3});
    t->zeitVor(700);
  }
};

// The next cell begins two pixels beside the shape just drawn. A press there has to start a new
// shape instead of taking hold of the old one.
TEST_F(Nebeneinander, EveryDragMakesSomethingOfItsOwn) {
  for (const double zoom : {0.35, 1.0, 4.0})
    for (const Art art : {Art::linie, Art::pfeil, Art::messung, Art::rechteck, Art::ellipse, Art::wolke}) {
      stellen(zoom);
      st->waehlen(art);
      for (int i = 0; i < ANZAHL; ++i) t->zieheVon(ecke(i, 0, 0), ecke(i, 1, 1));
      EXPECT_EQ(inIhrerZelle(), ANZAHL) << nameVon(art) << " at " << zoom;
      // Together with the count of cells this leaves exactly one annotation for each drag.
      EXPECT_EQ(da().size(), size_t(ANZAHL)) << nameVon(art) << " at " << zoom;
    }
}

// A click that slides a little is still a click. Its slide of 4 pixels is more than the 3.2 that
// inIhrerZelle allows, so a corner has to stand where the button went down, not where it came up.
TEST_F(Nebeneinander, EveryClickCounts) {
  for (const double zoom : {0.35, 4.0}) {
    for (const Art art : {Art::linie, Art::pfeil}) {
      stellen(zoom);
      st->waehlen(art);
      for (int i = 0; i < ANZAHL; ++i) zitternd(ecke(i, 0, 0)), zitternd(ecke(i, 1, 1));
      EXPECT_EQ(inIhrerZelle(), ANZAHL) << nameVon(art) << " at " << zoom;
    }
    for (const Art art : {Art::flaeche, Art::umfang, Art::vieleck, Art::wolke}) {
      stellen(zoom);
      st->waehlen(art);
      // Seven clicks go round an L whose shortest side is 0.2 × 28 = 5.6 pixels, hardly more than
      // the slide. The last click is on the first corner and closes the shape, which leaves six
      // points.
      for (int i = 0; i < ANZAHL; ++i)
        for (const auto& [a, b] :
             {std::pair{0.0, 0.0}, {1.0, 0.0}, {1.0, 1.0}, {0.7, 1.0}, {0.7, 0.8}, {0.0, 0.8}, {0.0, 0.0}})
          zitternd(ecke(i, a, b));
      EXPECT_EQ(da().size(), size_t(ANZAHL)) << nameVon(art) << " at " << zoom;
      for (const AnmerkungPtr& a : da()) EXPECT_EQ(a->punkte.size(), 6u) << nameVon(art) << " at " << zoom;
    }
  }
  stellen(0.35);
  st->waehlen(Art::zaehlen);
  // Marks 7.7 pixels apart are ten points of a single count, which ends when the tool is put away.
  for (int i = 0; i < 10; ++i) zitternd({250 + 7.7 * i, 300});
  st->modusSetzen(Modus::hand);
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->punkte.size(), 10u);
}

TEST_F(Nebeneinander, ShapesAreSelectedAndMovedOneByOne) {
  for (const double zoom : {0.35, 1.0, 4.0}) {
    stellen(zoom);
    std::vector<AnmerkungPtr> alle;
    // The line width of 1 / zoom paints a line of one pixel at each zoom.
    for (int i = 0; i < ANZAHL; ++i)
      alle.push_back(neueAnmerkung(
          {.art = Art::rechteck, .punkte = {punkt(ecke(i, 0, 0)), punkt(ecke(i, 1, 1))}, .breite = 1 / zoom}));
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, alle}}); });
    st->modusSetzen(Modus::auswahl);
    for (int i = 0; i < ANZAHL; ++i) {
      // In the middle of the upper side; the shape above ends two pixels higher. The line that is
      // meant has to win over its neighbour.
      t->tippeBei(ecke(i, 0.5, 0));
      ASSERT_TRUE(st->auswahl);
      EXPECT_EQ(st->auswahl->anmerkung, alle[size_t(i)]) << i << " at " << zoom;
    }
    // A frame begun twenty points beside a corner takes the neighbour along and leaves the selected one alone.
    const auto vorher = da();
    t->zieheVon({ecke(4, 1, 0).x + 20, ecke(4, 1, 0).y - 20}, ecke(4, 0.5, 0.5));
    EXPECT_EQ(da(), vorher);
  }
}

// Players on a tactics board, held by their painted edge: they are moved, never squashed.
TEST_F(Nebeneinander, SmallThingsMoveWithAFingerOrAMouse) {
  // Both devices, four kinds and six places on the edge, one pixel to either side of it. The
  // places are 13 pixels from the nearest corners, which is within the 22 that a finger reaches.
  // That griffBei cuts this to about a quarter of the side, 26 / 4 = 6.5, is what makes these
  // presses move the shape.
  for (const Geraet geraet : {Geraet::maus, Geraet::finger})
    for (const Art art : {Art::ellipse, Art::rechteck, Art::textkasten, Art::vieleck})
      for (const Punkt griff : {Punkt{-1, 13}, {1, 13}, {27, 13}, {13, -1}, {13, 1}, {13, 27}}) {
        stellen(1);
        // The upper left corner of the shape, from which the places of the grip are counted too.
        const Punkt mitte{400, 300};
        const auto stelle = [&](double x, double y) { return punkt({mitte.x + x, mitte.y + y}); };
        std::vector<PdfPunkt> punkte{stelle(0, 0), stelle(26, 26)};
        // A polygon needs its four corners, the other kinds two opposite ones.
        if (art == Art::vieleck) punkte = {stelle(0, 0), stelle(26, 0), stelle(26, 26), stelle(0, 26)};
        const AnmerkungPtr a = neueAnmerkung({.art = art, .punkte = punkte, .breite = 3});
        e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, a); });
        st->modusSetzen(Modus::auswahl);
        st->imWerkzeugAuswaehlen({{a, 0}});
        t->ruhe();
        // Press, two movements and release, each with its distance along the diagonal. The button
        // is named at press and release and is 0 in between.
        for (const auto& [phase, weg] : {std::pair{0, 0}, {1, 30}, {1, 60}, {2, 60}}) {
          Zeiger z;
          z.geraet = geraet;
          z.taste = phase == 1 ? 0 : 1;
          z.fenster = {mitte.x + griff.x + weg, mitte.y + griff.y + weg};
          t->zeiger(phase, z);
        }
        t->ruhe();
        ASSERT_EQ(da().size(), 1u);
        const PdfRechteck vorher = a->rahmen(), r = da()[0]->rahmen();
        const std::string fall = std::string(nameVon(art)) + " at " + std::to_string(int(griff.x)) + ", " +
                                 std::to_string(int(griff.y)) + (geraet == Geraet::finger ? " by finger" : "");
        // Another object means that the drag did something; the unchanged size below means that it
        // moved the shape and did not pull a corner.
        EXPECT_NE(da()[0], a) << fall;
        EXPECT_NEAR(r.breite(), vorher.breite(), 0.01) << fall;
        EXPECT_NEAR(r.hoehe(), vorher.hoehe(), 0.01) << fall;
      }
}

// Findings that are selected with their photo go on showing the same place when its corner is dragged.
TEST_F(Nebeneinander, APhotoGrowsWithItsFindings) {
  stellen(1);
  const auto an = [&](double x, double y) { return punkt({300 + x, 300 + y}); };
  // One pixel will do, for the size on the page comes from the two points.
  const auto pixel = std::make_shared<const BildDaten>(BildDaten{Bytes(std::string(4, char(200))), 1, 1, {}});
  const AnmerkungPtr bild = neueAnmerkung({.art = Art::bild, .punkte = {an(0, 0), an(100, 100)}, .bild = pixel});
  const AnmerkungPtr riss = neueAnmerkung({.art = Art::ellipse, .punkte = {an(40, 40), an(60, 60)}, .breite = 1});
  const AnmerkungPtr fern = neueAnmerkung({.art = Art::ellipse, .punkte = {an(0, 200), an(20, 220)}, .breite = 1});
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, {bild, riss, fern}}}); });
  st->modusSetzen(Modus::auswahl);
  st->mehrereAuswaehlen(0, {bild, riss, fern});
  t->ruhe();
  // The photo is 100 pixels wide, so this takes hold of its lower right corner and pulls it
  // outwards.
  t->zieheVon({400, 400}, {450, 450});
  ASSERT_EQ(da().size(), 3u);
  const PdfRechteck r = da()[0]->rahmen(), neu = da()[1]->rahmen();
  EXPECT_GT(r.breite(), bild->rahmen().breite() * 1.3);
  // The ellipse was 20 of 100 wide and in the middle of the photo. Both have to hold at the new
  // size.
  EXPECT_NEAR(neu.breite(), r.breite() / 5, 0.01);
  EXPECT_LT(abstand(neu.mitte(), r.mitte()), 0.01);
  // The very same object: it was selected, too, but lies 100 pixels below the photo.
  EXPECT_EQ(da()[2], fern);
  e->bearbeitung->rueckgaengig();
  EXPECT_EQ(da(), (std::vector{bild, riss, fern})) << "in one step";
}

// Letters, dots and commas: whatever lies there, the pen writes, and it stays the pen.
TEST_F(Nebeneinander, APenWritesDots) {
  stellen(1);
  for (const Art art : {Art::freihand, Art::marker}) {
    st->waehlen(art);
    const size_t vorher = da().size();
    t->zieheVon({300, 300}, {300, 330});
    t->tippeBei({300, 294});
    t->zieheVon({303, 300}, {304, 302});
    EXPECT_EQ(da().size(), vorher + 3);
    EXPECT_TRUE(st->zeichnet(art));
  }
}

// Another tool ends what was clicked; Escape is there to give up.
TEST_F(Nebeneinander, APenSetsCornersCloseTogether) {
  stellen(1);
  st->waehlen(Art::flaeche);
  const std::vector<Punkt> ecken{{200, 200}, {300, 200}, {308, 208}, {308, 300}, {200, 300}};
  const auto tippen = [&](Punkt p) {
    Zeiger z;
    z.geraet = Geraet::stift;
    z.taste = 1;
    z.fenster = p;
    // A tap of the pen is a press and a release at one place, without a movement between them.
    t->zeiger(0, z);
    t->zeiger(2, z);
    t->zeitVor(700);
  };
  for (const Punkt p : ecken) tippen(p);
  // The corners are a draft until the shape is closed; the document has nothing of it yet.
  EXPECT_TRUE(da().empty());
  tippen({203, 203});  // on the first one
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->punkte.size(), ecken.size());
}

TEST_F(Nebeneinander, AnotherToolKeepsTheArea) {
  stellen(1);
  for (const Art art : {Art::flaeche, Art::umfang, Art::vieleck, Art::wolke}) {
    const size_t vorher = da().size();
    // The order matters, as vorher is read once: the round that is given up adds nothing, the
    // second adds one, and the check with two corners further down counts on that one.
    for (const bool aufgegeben : {true, false}) {
      st->waehlen(art);
      zitternd({400, 300}), zitternd({440, 300}), zitternd({440, 360});
      if (aufgegeben) EXPECT_TRUE(e->geste(Geste::abbrechen));
      st->waehlen(Art::text);
      // !aufgegeben adds 1 when the area was kept and 0 when it was given up.
      EXPECT_EQ(da().size(), vorher + !aufgegeben) << nameVon(art);
      EXPECT_TRUE(st->zeichnet(Art::text));
    }
    st->waehlen(art);
    zitternd({400, 400}), zitternd({440, 400});
    st->modusSetzen(Modus::hand);
    EXPECT_EQ(da().size(), vorher + 1) << "two corners are no area";
  }
}

// A save holds what is there by now, and the next corner still belongs to it.
TEST_F(Nebeneinander, SavingDoesNotEndADrawing) {
  stellen(1);
  for (const Art art : {Art::flaeche, Art::vieleck, Art::zaehlen}) {
    const size_t vorher = da().size();
    const SeitenStand stand = e->bearbeitung->stand();
    st->waehlen(art);
    zitternd({400, 300}), zitternd({440, 300}), zitternd({440, 360});
    // The first round finds three points and adds a fourth, the second finds four and adds the
    // fifth. The document holds one annotation all the while.
    for (int i = 0; i < 2; ++i) {
      abwarten(e->gewiss<AnmerkungsTeil>()->eingabeUebernehmen());
      ASSERT_EQ(da().size(), vorher + 1) << nameVon(art);
      EXPECT_EQ(da().back()->punkte.size(), size_t(3 + i));
      zitternd({400.0 - 60 * i, 360});
    }
    // Ending it adds nothing more, for the draft is in the document already. Just the fifth point
    // is new to it.
    ebene->abschliessen();
    ASSERT_EQ(da().size(), vorher + 1) << nameVon(art);
    EXPECT_EQ(da().back()->punkte.size(), 5u) << nameVon(art);
    while (e->bearbeitung->stand() != stand) e->rueckgaengig();

    st->waehlen(art);
    zitternd({400, 300}), zitternd({440, 300}), zitternd({440, 360});
    abwarten(e->gewiss<AnmerkungsTeil>()->eingabeUebernehmen());
    // Two of three points are left. Taking them over removes an area or a polygon from the
    // document again, while a count of two is still a count.
    EXPECT_TRUE(e->geste(Geste::zurueck));
    abwarten(e->gewiss<AnmerkungsTeil>()->eingabeUebernehmen());
    EXPECT_EQ(da().size(), vorher + (art == Art::zaehlen)) << "two corners are no area";
    zitternd({440, 360});
    abwarten(e->gewiss<AnmerkungsTeil>()->eingabeUebernehmen());
    EXPECT_EQ(da().size(), vorher + 1) << nameVon(art);
    // Three points are there again, so three steps empty the draft.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(e->geste(Geste::zurueck));
    EXPECT_EQ(da().size(), vorher) << "given up, also in the document";
    st->modusSetzen(Modus::hand);
  }
}

// While something is drawn, undo takes back its last point, and the document stays.
TEST_F(Nebeneinander, UndoTakesBackTheLastPoint) {
  stellen(1);
  st->waehlen(Art::rechteck);
  // Something has to be in the document, or an undo that went to it by mistake would not be
  // noticed.
  t->zieheVon({300, 300}, {330, 330});
  const SeitenStand stand = e->bearbeitung->stand();
  for (const Art art : {Art::flaeche, Art::streckenzug, Art::zaehlen, Art::linie, Art::wolke}) {
    st->waehlen(art);
    zitternd({400, 300});
    // With its only point gone the draft is closed, and nothing is open any more.
    EXPECT_TRUE(e->geste(Geste::zurueck)) << nameVon(art);
    EXPECT_FALSE(ebene->offen());
    zitternd({400, 300});
    // A line gets no second point here, because that would finish it and put it into the document.
    if (art != Art::linie) zitternd({440, 300}), zitternd({440, 360});
    EXPECT_TRUE(e->geste(Geste::zurueck));
    // The others get their third point back. The line had just one, and with it the draft went, so
    // there is nothing to bring back.
    EXPECT_EQ(e->geste(Geste::wieder), art != Art::linie);
    EXPECT_EQ(e->bearbeitung->stand(), stand) << nameVon(art);
    while (ebene->offen()) e->geste(Geste::zurueck);
    EXPECT_EQ(e->bearbeitung->stand(), stand) << nameVon(art);
  }
  st->waehlen(Art::rechteck);
  // The button stays down, so the undo meets a drag that is still going on. The release afterwards
  // must not make a rectangle of it.
  t->zieheVon({400, 300}, {430, 330}, false);
  EXPECT_TRUE(e->geste(Geste::zurueck));
  t->loslassen();
  EXPECT_EQ(e->bearbeitung->stand(), stand);
  // False means that nothing here took the gesture, which leaves it to the document.
  EXPECT_FALSE(e->geste(Geste::zurueck)) << "now it is the document's turn";
}

// Bringing back a point must not depend on the earlier corners being in view.
TEST_F(Nebeneinander, ACornerComesBackAlsoWhenTheOnesBeforeAreOutOfSight) {
  stellen(4);  // one corner is in view at a time
  st->waehlen(Art::vieleck);
  zitternd({400, 300}), zitternd({500, 300});
  // Compared with the count before and not with a fixed number, so the test does not depend on
  // what else the draft holds while it is open.
  const size_t ecken = ebene->entwurf(0)->punkte.size();
  const auto rollen = [&](double y) { e->betrachter.rollen(0, y), t->ruhe(); };
  // At zoom 4 the 900 pixels are 225 points, which takes the first two corners out of the window.
  rollen(900), zitternd({500, 300});
  EXPECT_TRUE(e->geste(Geste::zurueck));
  EXPECT_TRUE(e->geste(Geste::wieder));
  EXPECT_EQ(ebene->entwurf(0)->punkte.size(), ecken + 1);
}

// Two pages in view, one below the other.
struct ZweiSeiten : Nebeneinander {
  void SetUp() override {
    Nebeneinander::SetUp();
    // Replaces whatever document the base set up, so its SetUp has to run before this.
    oeffnen(testPdf({{"", "/MediaBox [0 0 400 500]"}, {"", "/MediaBox [0 0 300 400] /Rotate 90"}}));
    e->betrachter.zoomen(0.6, {}, 0);
    scharf();
  }
  // From a page point to the window, the opposite of punkt. The result belongs to the present
  // zoom, rotation and scroll position and has to be asked for again after these change.
  Punkt auf(int index, PdfPunkt p) const { return *e->betrachter.fensterPunkt({index, p}); }
  // Refers to the list of the entry as it is now. An edit may put another entry in its place, so
  // the tests ask again instead of keeping the reference.
  const std::vector<AnmerkungPtr>& von(int index) const { return e->eintrag(index)->anmerkungen; }
};

TEST_F(ZweiSeiten, WhatIsDroppedOnAnotherPageBelongsToIt) {
  // Filled, as the drags hold it by its middle at 130, 180.
  const AnmerkungPtr a =
      neueAnmerkung({.art = Art::rechteck, .punkte = {{100, 200}, {160, 160}}, .breite = 2, .gefuellt = true});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, a); });
  const SeitenStand stand = e->bearbeitung->stand();
  st->modusSetzen(Modus::auswahl);
  // The unturned view comes last, because the drag beside the pages goes on with it.
  for (const int drehung : {1, 2, 0}) {  // of the view
    e->neu([&] { e->ansicht.drehung = drehung; });
    t->ruhe();
    const Punkt ziel = auf(1, {150, 200});
    t->zieheVon(auf(0, {130, 180}), ziel);
    t->ruhe();
    ASSERT_EQ(von(1).size(), 1u);
    EXPECT_TRUE(von(0).empty());
    // Compared in the window: the second page is turned, so equal page coordinates would say
    // little about what one sees.
    const Punkt mitte = auf(1, von(1)[0]->rahmen().mitte());
    EXPECT_NEAR(mitte.x, ziel.x, 2);
    EXPECT_NEAR(mitte.y, ziel.y, 2);
    EXPECT_EQ(st->auswahl->anmerkung, von(1)[0]);
    EXPECT_EQ(st->auswahl->seite, 1);
    // Leaving one page and arriving on the other have to be undone together, or the annotation
    // would be on both or on none.
    e->rueckgaengig();
    EXPECT_EQ(e->bearbeitung->stand(), stand) << "one step";
  }
  // Beside the pages it stays on its own, all of it.
  t->zieheVon(auf(0, {130, 180}), {5, auf(0, {130, 180}).y});
  t->ruhe();
  ASSERT_EQ(von(0).size(), 1u);
  EXPECT_NEAR(von(0)[0]->rahmen().links, 0, 1);
}

TEST_F(ZweiSeiten, DraggingOneOfSeveralTakesAllAlong) {
  std::vector<AnmerkungPtr> alle;
  for (const double x : {60.0, 130.0, 200.0})
    alle.push_back(neueAnmerkung({.art = Art::rechteck, .punkte = {{x, 200}, {x + 50, 160}}, .breite = 2}));
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, alle}}); });
  const SeitenStand stand = e->bearbeitung->stand();
  const auto orte = [&](int index) {
    std::vector<PdfPunkt> aus;
    for (const AnmerkungPtr& a : von(index)) aus.push_back(a->rahmen().mitte());
    return aus;
  };
  st->modusSetzen(Modus::auswahl);
  st->mehrereAuswaehlen(0, {alle[0], alle[1]});
  // In the mode for several, a press on a member of the selection has to move the group instead of
  // taking that member out of it.
  st->mehrfachUmschalten();
  // From 180 to 280, so both centres rise by 100 and stay 70 apart. The third box is not selected
  // and remains the same object.
  t->zieheVon(auf(0, {130, 180}), auf(0, {140, 280}));  // by the second one
  t->ruhe();
  st->mehrfachUmschalten();
  const auto hier = orte(0);
  EXPECT_NEAR(hier[0].y, 280, 2);
  EXPECT_NEAR(hier[1].y, 280, 2);
  EXPECT_NEAR(hier[1].x - hier[0].x, 70, 0.01);
  EXPECT_EQ(von(0)[2], alle[2]);
  EXPECT_EQ(st->ausgewaehlte().size(), 2u);
  e->rueckgaengig();
  EXPECT_EQ(e->bearbeitung->stand(), stand) << "one step";

  st->mehrereAuswaehlen(0, {alle[0], alle[1]});
  t->zieheVon(auf(0, {60, 180}), auf(1, {100, 200}));
  t->ruhe();
  ASSERT_EQ(von(1).size(), 2u);
  EXPECT_EQ(von(0).size(), 1u);
  // The distance and not the difference in x, since the second page is turned.
  EXPECT_NEAR(abstand(orte(1)[0], orte(1)[1]), 70, 0.01);
  EXPECT_EQ(st->ausgewaehlte(), von(1));
  EXPECT_EQ(e->arbeitsSeite(), 1) << "the work goes on there";
  e->rueckgaengig();
  EXPECT_EQ(e->bearbeitung->stand(), stand) << "one step";

  st->mehrereAuswaehlen(0, {alle[0], alle[1]});
  // With Ctrl the originals stay as the same three objects, and the two copies come behind them in
  // the list and are selected.
  t->zieheVon(auf(0, {130, 180}), auf(0, {140, 280}), true, mod::strg);
  t->ruhe();
  ASSERT_EQ(von(0).size(), 5u) << "copies of both";
  EXPECT_EQ(std::vector(von(0).begin(), von(0).begin() + 3), alle);
  EXPECT_NEAR(orte(0)[3].y, 280, 2);
  EXPECT_NEAR(orte(0)[4].x - orte(0)[3].x, 70, 0.01);
  EXPECT_EQ(st->ausgewaehlte().size(), 2u);
  e->rueckgaengig();
  EXPECT_EQ(e->bearbeitung->stand(), stand) << "one step";
}

// The pages are scrolled while the button is held. What is dragged has to stay under the pointer,
// so its place on the page changes although the pointer rests.
TEST_F(ZweiSeiten, WhoRollsThePagesDragsFromWhereItWasPressed) {
  const AnmerkungPtr a = neueAnmerkung({.art = Art::linie, .punkte = {{100, 300}, {160, 300}}, .breite = 2});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, a); });
  st->modusSetzen(Modus::auswahl);
  e->betrachter.zoomen(3, {}, 0);
  e->betrachter.gehZuRechteck(0, {100, 260, 200, 320}, SeitenLage::mitte, 0);
  t->ruhe();
  // At zoom 3, 150 pixels are 50 points. The line goes from 300 to 250 and then to 200, and the 30
  // pixels of the pointer move it by 10 to the right.
  const auto rollen = [&] { e->betrachter.rollen(0, 150), t->ruhe(); };  // 50 points
  const Punkt hier = auf(0, {130, 300});
  t->zeiger(0, {.fenster = hier, .taste = 1});
  rollen();
  t->zeiger(1, {.fenster = {hier.x + 30, hier.y}});
  EXPECT_NEAR(ebene->gezogen(a)->punkte[0].y, 250, 1);
  rollen();
  // Asked after the scrolling and without another movement of the pointer: the preview has to
  // follow by itself.
  EXPECT_NEAR(ebene->gezogen(a)->punkte[0].y, 200, 1) << "what one sees is what stays";
  t->zeiger(2, {.fenster = {hier.x + 30, hier.y}, .taste = 1});
  t->ruhe();
  EXPECT_LT(abstand(von(0)[0]->punkte[0], {110, 200}), 1);
}

// A wheel that turned the page under the pen would put a jump of 60 / 0.6 = 100 points into a
// level stroke. It is tried between two movements and right after the press.
TEST_F(ZweiSeiten, ThePaperLiesStillBelowAPen) {
  st->waehlen(Art::freihand);
  const Punkt hier = auf(0, {130, 300});
  for (const int wann : {1, 0}) {
    t->zeiger(0, {.fenster = hier, .taste = 1, .geraet = Geraet::stift});
    for (int i = 0; i < 3; ++i) {
      if (i == wann) t->rad("betrachter", 0, 60);  // by the palm on the touch pad
      t->zeiger(1, {.fenster = {hier.x + 9 * i + 9, hier.y}, .geraet = Geraet::stift});
    }
    t->zeiger(2, {.fenster = {hier.x + 27, hier.y}, .taste = 1, .geraet = Geraet::stift});
    t->ruhe();
    ASSERT_FALSE(von(0).empty());
    EXPECT_LT(von(0).back()->rahmen().hoehe(), 2) << wann;
  }
}

// Two lines that meet at 160, 140 are turned about their common middle, 130, 170. Turned each
// about its own middle, they would come apart at the corner.
TEST_F(ZweiSeiten, TheGreenHandleTurnsAllThatIsSelected) {
  const auto strich = [](PdfPunkt a, PdfPunkt b) {
    return neueAnmerkung({.art = Art::linie, .punkte = {a, b}, .breite = 2});
  };
  const std::vector alle{strich({100, 140}, {160, 140}), strich({160, 140}, {160, 200})};  // a corner
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, alle}}); });
  const SeitenStand stand = e->bearbeitung->stand();
  st->modusSetzen(Modus::auswahl);
  st->mehrereAuswaehlen(0, alle);
  // The handle is looked for 26 pixels above the outline of both lines, which is widened by 3
  // points.
  const PdfRechteck u = umrissVon(alle).erweitert(3);
  const Punkt mitte = auf(0, {130, 170}), oben = auf(0, {u.mitte().x, u.oben});
  const Punkt griff{oben.x, oben.y - 26};
  // The target is as far to the right of the middle as the handle is above it. The common corner
  // lies 30 right of and 30 below the middle and comes to 30 left and 30 below, which is 100, 140.
  t->zieheVon(griff, {mitte.x + (mitte.y - griff.y), mitte.y});  // a quarter turn clockwise
  t->ruhe();
  ASSERT_EQ(von(0).size(), 2u);
  for (const PdfPunkt p : {von(0)[0]->punkte[1], von(0)[1]->punkte[0]})
    EXPECT_LT(abstand(p, {100, 140}), 2) << "still a corner";
  EXPECT_LT(abstand(von(0)[1]->punkte[1], {160, 140}), 2);
  EXPECT_EQ(st->ausgewaehlte(), von(0));
  e->rueckgaengig();
  EXPECT_EQ(e->bearbeitung->stand(), stand) << "one step";
}

// The press selects at once what it takes hold of. Giving up the drag has to bring back the
// selection from before, be it empty or another annotation.
TEST_F(ZweiSeiten, ADragThatIsGivenUpSelectsNothing) {
  const auto strich = [](double x) {
    return neueAnmerkung({.art = Art::freihand, .punkte = {{x, 200}, {x + 60, 200}}, .breite = 4});
  };
  const std::vector alle{strich(60), strich(200)};
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, alle}}); });
  st->modusSetzen(Modus::auswahl);
  for (const std::vector<AnmerkungPtr>& davor : {std::vector<AnmerkungPtr>(), {alle[0]}}) {
    st->mehrereAuswaehlen(0, davor);
    // The button stays down, so that the abort comes in the middle of the drag.
    t->zieheVon(auf(0, {230, 200}), auf(0, {230, 260}), false);
    EXPECT_EQ(st->ausgewaehlte(), std::vector{alle[1]});
    ebene->abbruch();
    t->loslassen();
    EXPECT_EQ(st->ausgewaehlte(), davor);
    EXPECT_EQ(von(0), alle);
  }
}

// The pointer ends on the second page, but the shape belongs to the one where it began, and its
// lower side stops at 0.
TEST_F(ZweiSeiten, WhatIsDrawnEndsAtTheEdgeOfItsPage) {
  for (const Art art : {Art::rechteck, Art::messung, Art::linie}) {
    st->waehlen(art);
    t->zieheVon(auf(0, {100, 60}), auf(1, {150, 200}));
    t->ruhe();
    ASSERT_FALSE(von(0).empty());
    EXPECT_NEAR(von(0).back()->rahmen().unten, 0, 0.01) << nameVon(art);
  }
}

// A wide photo that is pulled down grows to the side, too, but not over the edge: nothing of it would be printed there.
TEST_F(ZweiSeiten, APhotoGrowsToTheEdgeOfItsPage) {
  const auto pixel = std::make_shared<const BildDaten>(BildDaten{Bytes(std::string(4, char(200))), 1, 1, {}});
  const AnmerkungPtr bild = neueAnmerkung({.art = Art::bild, .punkte = {{20, 160}, {100, 140}}, .bild = pixel});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, bild); });
  st->modusSetzen(Modus::auswahl);
  st->mehrereAuswaehlen(0, {bild});
  t->ruhe();
  t->zieheVon(auf(0, {100, 140}), auf(0, {110, 20}));
  t->ruhe();
  const PdfRechteck r = von(0).at(0)->rahmen();
  EXPECT_NEAR(r.breite(), 4 * r.hoehe(), 0.01);
  EXPECT_GT(r.breite(), 100);
  EXPECT_NEAR(r.rechts, 400, 0.01);
}

// The filter hides rectangles before one is drawn. The new one has to be visible all the same, or
// the drawing would seem to have failed.
TEST_F(ZweiSeiten, WhoDrawsSeesWhatWasDrawn) {
  st->waehlen(Art::rechteck);
  st->anzeigeSetzen(AnzeigeFilter{}.mitArt(Art::rechteck, false));
  t->zieheVon(auf(0, {100, 200}), auf(0, {160, 160}));
  t->ruhe();
  ASSERT_EQ(von(0).size(), 1u);
  EXPECT_TRUE(ebene->gezeigt(0, von(0)[0]));
  EXPECT_EQ(e->arbeitsSeite(), 0);
  // A mere click moves the work to the second page.
  t->tippeBei(auf(1, {20, 20}));
  EXPECT_EQ(e->arbeitsSeite(), 1) << "what is pasted comes to the page that was clicked";
  e->zuSeite(0);
  EXPECT_EQ(e->arbeitsSeite(), 0) << "also in the side bar";
}

// The clicks go back and forth between the pages, and yet each page gathers its own three points
// in one annotation.
TEST_F(ZweiSeiten, EachPageHasItsCount) {
  const auto zaehlen = [&](int index, PdfPunkt p) { t->tippeBei(auf(index, p)), t->zeitVor(700); };
  st->waehlen(Art::zaehlen);
  for (const double x : {60, 100, 140}) zaehlen(0, {x, 300}), zaehlen(1, {x, 200});
  ebene->abschliessen();
  for (const int i : {0, 1}) {
    ASSERT_EQ(von(i).size(), 1u);
    EXPECT_EQ(von(i)[0]->punkte.size(), 3u);
  }
  zaehlen(1, {180, 200});
  // A click after the end begins a new draft instead of going on with the three points.
  EXPECT_EQ(ebene->entwurf(1)->punkte.size(), 1u) << "that one was ended";
  st->farbe = 0xFF0000FF;
  zaehlen(0, {180, 300});
  EXPECT_EQ(ebene->entwurf(0)->punkte.size(), 1u) << "other things are counted now";
}

// Boxes of callouts lie at the very edge, and their lines over it.
TEST_F(ZweiSeiten, AFrameAlongTheEdgeTakesWhatLiesThere) {
  const auto kasten = [](double x, double y) {
    return neueAnmerkung({.art = Art::rechteck, .punkte = {{x, y}, {x + 60, y - 30}}, .breite = 4});
  };
  e->aendern([&] {
    e->bearbeitung->anmerkungenHinzufuegen({{0, {kasten(0, 300), kasten(340, 250), kasten(9, 150)}}});
  });
  st->modusSetzen(Modus::auswahl);
  t->zieheVon(auf(0, {3, 330}), auf(0, {397, 200}));
  EXPECT_EQ(st->ausgewaehlte().size(), 2u);
  t->zieheVon(auf(0, {30, 170}), auf(0, {200, 100}));
  EXPECT_TRUE(st->ausgewaehlte().empty()) << "only some of it";
}

// "L: 13,70 m" that hangs over the edge says "L: 1" on paper.
TEST_F(ZweiSeiten, ValuesStayOnThePage) {
  for (const Art art : {Art::polylinie, Art::messung, Art::zaehlen}) {
    st->waehlen(art);
    if (art == Art::messung) {
      t->zieheVon(auf(0, {396, 200}), auf(0, {396, 215}));
    } else {
      for (const PdfPunkt p : {PdfPunkt{396, 100}, {396, 160}}) t->tippeBei(auf(0, p)), t->zeitVor(700);
      ebene->abschliessen();
    }
    t->ruhe();
    ASSERT_FALSE(von(0).empty());
    const PdfRechteck r = von(0).back()->messLage().rechteck();
    EXPECT_LE(r.rechts, 400) << nameVon(art);
    EXPECT_GT(r.links, 300) << nameVon(art);
  }
}

// A unit of very large sheets is longer than a point.
TEST_F(ZweiSeiten, APageWithItsOwnUnitIsMeasuredOnPaper) {
  oeffnen(testPdf({{"", "/MediaBox [0 0 400 500] /UserUnit 4"}, {"", "/MediaBox [0 0 400 500]"}}));
  e->betrachter.zoomen(0.6, {}, 0);
  scharf();
  st->massstabSetzen(100);
  st->waehlen(Art::messung);
  for (const int i : {0, 1}) t->zieheVon(auf(i, {100, 200}), auf(i, {200, 200}));
  t->ruhe();
  ASSERT_EQ(von(0).size() + von(1).size(), 2u);
  // 100 points times the millimetres of one, times the scale of 100, divided by 1000 for metres:
  // that leaves the division by 10.
  const double meter = 100 * MM_JE_PUNKT / 10;
  EXPECT_NEAR(von(0)[0]->messLaengeMeter(), 4 * meter, 0.05);
  EXPECT_NEAR(von(1)[0]->messLaengeMeter(), meter, 0.02);
  // Read back from the saved file, the length has to take the unit of the page into account again.
  oeffnen(abwarten(e->bearbeitung->speichern()));
  EXPECT_NEAR(von(0)[0]->messLaengeMeter(), 4 * meter, 0.05);
}

// Who turns the view to measure the side of a plan finds no value on its head afterwards.
TEST_F(ZweiSeiten, ValuesMeasuredInATurnedViewAreReadOnThePage) {
  st->waehlen(Art::messung);
  for (const int drehung : {1, 3}) {
    e->neu([&] { e->ansicht.drehung = drehung; });
    t->ruhe();
    t->zieheVon(auf(0, {100, 200.0 + 30 * drehung}), auf(0, {250, 200.0 + 30 * drehung}));
    t->ruhe();
    ASSERT_FALSE(von(0).empty());
    EXPECT_GT(von(0).back()->messLage().achseX.x, 0.9) << drehung;
  }
}

// What a page was measured with holds for it, also in the file.
TEST_F(ZweiSeiten, AMeasuredPageKeepsItsScale) {
  st->massstabSetzen(50);
  st->waehlen(Art::messung);
  t->zieheVon(auf(0, {100, 200}), auf(0, {200, 200}));
  t->ruhe();
  ASSERT_EQ(von(0).size(), 1u);
  EXPECT_EQ(e->eintrag(0)->massstabBei({150, 200}), 50);
  // Kept to show that a comment leaves the measured value as it is, as the two are separate texts.
  const std::string wert = von(0)[0]->messText();
  ebene->kommentarAendern(0, von(0)[0], "Estrich fehlt noch");
  EXPECT_EQ(von(0)[0]->messText(), wert) << "a comment stands beside the value";
  oeffnen(abwarten(e->bearbeitung->speichern()));
  EXPECT_NEAR(e->eintrag(0)->massstabBei({150, 200}).value_or(0), 50, 1e-6);
  EXPECT_EQ(von(0)[0]->messKommentar, "Estrich fehlt noch");
}

// Two X-rays on a sheet, each with its own ruler; two that touch are parts of one.
TEST_F(ZweiSeiten, ASecondPictureHasAScaleOfItsOwn) {
  const auto bild = [](int x, int breite) {
    return "q " + std::to_string(breite) + " 0 0 300 " + std::to_string(x) +
           " 100 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q ";
  };
  for (const bool getrennt : {true, false}) {
    // The first picture begins at 10. With a width of 180 it ends at 190 and leaves a gap of 10
    // before the second; with 190 it ends at 200, where the second begins.
    oeffnen(testPdf({{bild(10, getrennt ? 180 : 190) + bild(200, 190), "/MediaBox [0 0 400 500]"}}));
    e->betrachter.zoomen(0.6, {}, 0);
    scharf();
    // Draws 100 points and enters how many metres they are. The flag has to be set after the tool
    // is chosen and before the drag.
    const auto kalibrieren = [&](double x, const char* meter) {
      st->waehlen(Art::messung);
      st->kalibrieren = true;
      t->zieheVon(auf(0, {x, 200}), auf(0, {x + 100, 200}));
      t->schreibe(meter);
      t->tippe("zahl_ok");
      t->ruhe();
    };
    kalibrieren(50, "1");
    st->waehlen(Art::messung);
    // Leaves a measurement with the wrong scale on the second picture before that one is
    // calibrated; it must not tie the picture to the first scale.
    t->zieheVon(auf(0, {250, 150}), auf(0, {350, 150}));  // with the first one's scale, by mistake
    t->ruhe();
    kalibrieren(250, "2");
    const SeitenEintragPtr hier = e->eintrag(0);
    ASSERT_EQ(von(0).size(), 3u);
    const double links = hier->massstabBei({50, 300}).value_or(0), rechts = hier->massstabBei({250, 300}).value_or(0);
    // The same 100 points are one metre on the left and two on the right, so the scales are as 1
    // to 2. Where the pictures touch, the later calibration holds for both.
    EXPECT_NEAR(links / rechts, getrennt ? 0.5 : 1, 0.02);
  }
}

// Finds are photographed with a ruler each; what was measured out on a photo holds for it, wherever it goes.
TEST_F(ZweiSeiten, APlacedPhotoTakesItsScaleAlong) {
  const auto punkte =
      std::make_shared<const BildDaten>(BildDaten{.pixel = Bytes(std::string(4, "\x7F"[0])), .breite = 1, .hoehe = 1});
  const auto foto = [&](double x) {
    return neueAnmerkung({.art = Art::bild, .punkte = {{x, 300}, {x + 150, 150}}, .bild = punkte});
  };
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, {foto(20), foto(220)}}}); });
  // Each photo is 150 points wide and gets a ruler of 100 points on it. The rulers follow the
  // photos in the list: 2 belongs to the first one and 3 to the second.
  for (const auto& [x, meter] : {std::pair(30.0, "1"), std::pair(230.0, "2")}) {
    st->waehlen(Art::messung);
    st->kalibrieren = true;
    t->zieheVon(auf(0, {x, 200}), auf(0, {x + 100, 200}));
    t->schreibe(meter);
    t->tippe("zahl_ok");
    t->ruhe();
  }
  const auto massstab = [&](PdfPunkt p) { return e->eintrag(0)->massstabBei(p).value_or(0); };
  const double links = massstab({50, 250}), rechts = massstab({250, 250});
  EXPECT_NEAR(rechts / links, 2, 0.04);
  const AnmerkungPtr zweites = von(0)[1];
  st->modusSetzen(Modus::auswahl);
  st->mehrereAuswaehlen(0, {zweites, von(0)[3]});
  st->mehrfachUmschalten();
  // Moves the photo up by 200, so that it reaches from 350 to 500. Its scale is then asked for at
  // 450, where it did not lie before.
  t->zieheVon(auf(0, {300, 170}), auf(0, {300, 370}));  // with its ruler
  t->ruhe();
  st->mehrfachUmschalten();
  EXPECT_NEAR(massstab({250, 450}), rechts, 1e-6);
  EXPECT_NEAR(von(0)[3]->messLaengeMeter(), 2, 0.01);
  e->rueckgaengig();
  EXPECT_NEAR(massstab({250, 250}), rechts, 1e-6);
  // Tells where the two come from, so that aufSeite can carry their scale over to the other page.
  const Herkunftsseite quelle = herkunftVon(*e->bearbeitung, 0);
  // The target gets a different scale first. Without it one could not see whether the photo keeps
  // its own or takes that of the page.
  e->aendern([&] { e->bearbeitung->massstabSetzen(1, 50, false, PdfPunkt{10, 10}); });
  e->aendern([&] {
    e->bearbeitung->anmerkungenHinzufuegen({{1, aufSeite({zweites, von(0)[3]}, quelle, *e->bearbeitung, 1)}});
  });
  EXPECT_NEAR(von(1)[1]->messLaengeMeter(), 2, 0.01) << "on a plan with another scale";
  EXPECT_NEAR(e->eintrag(1)->massstabBei(von(1)[0]->rahmen().mitte()).value_or(0), rechts, 1e-6);
  // At half the size each point on the photo stands for twice the real length, so the scale
  // doubles.
  const AnmerkungPtr klein = skaliert(*zweites, 0.5);
  e->aendern([&] { e->bearbeitung->anmerkungErsetzen(0, zweites, klein); });
  EXPECT_NEAR(massstab(klein->rahmen().mitte()), 2 * rechts, 1e-6);
  e->aendern([&] { e->bearbeitung->anmerkungEntfernen(0, klein); });
  // The 0 comes from value_or: with the photo its scale is gone too, and the place has none.
  EXPECT_EQ(massstab(klein->rahmen().mitte()), 0) << "what lay below it has another one";
}

}  // namespace
