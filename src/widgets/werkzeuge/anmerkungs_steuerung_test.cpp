/*
 * These tests drive the annotation controller directly, by calling its methods and reading its
 * public state afterwards. They cover tool widths, the temporarily held hand, pen input, named
 * presets, adopted styles and the list of open windows. A fresh controller is built per test, so
 * nothing carries over between them, but inside a test the steps build on one another and their
 * order matters. Annotations are told apart by pointer, and a changed annotation is therefore a
 * new object standing in for the old one.
 */
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

#include <gtest/gtest.h>

#include "grund/schleife.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

// Two calls with the same kind have equal content but must be separate objects, since the tests
// below compare pointers.
AnmerkungPtr eine(Art art = Art::rechteck) { return neueAnmerkung({.art = art, .punkte = {{0, 0}, {10, 10}}}); }

}  // namespace

TEST(AnmerkungsSteuerung, MarkerHasAWidthOfItsOwn) {
  AnmerkungsSteuerung s;
  s.waehlen(Art::marker);
  EXPECT_EQ(s.breite, 12);
  // Set while the marker is the tool, so 20 belongs to the marker and the line still starts at 2
  // afterwards.
  s.stil({.breite = 20});
  s.waehlen(Art::linie);
  EXPECT_EQ(s.breite, 2);
  s.stil({.breite = 5});
  // Leaving drawing altogether must lose neither width: the marker comes back with 20 and the line
  // with 5.
  s.modusSetzen(Modus::hand);
  s.waehlen(Art::marker);
  EXPECT_EQ(s.breite, 20);
  s.waehlen(Art::linie);
  EXPECT_EQ(s.breite, 5) << "from the tool's preset";
}

TEST(AnmerkungsSteuerung, HeldHandGivesEverythingBack) {
  AnmerkungsSteuerung s;
  // A false result tells the caller that nothing was put aside, so there is nothing to give back
  // later.
  EXPECT_FALSE(s.handHalten()) << "it is the hand already";
  s.waehlen(Art::linie);
  const AnmerkungPtr a = eine(), neu = eine();
  s.imWerkzeugAuswaehlen({{a, 3}});
  EXPECT_TRUE(s.handHalten());
  EXPECT_EQ(s.modus, Modus::hand);
  EXPECT_FALSE(s.auswahl);
  // The selection is put aside at this moment, and the replacement must reach it there too.
  // Otherwise letting go would select the outdated object.
  s.nachziehen(a, neu);  // changed meanwhile
  s.handLoslassen();
  EXPECT_TRUE(s.zeichnet(Art::linie));
  EXPECT_EQ(s.auswahl->anmerkung, neu);
  s.handHalten();
  // Choosing a mode while the hand is held cancels the return to the line tool.
  s.modusSetzen(Modus::radierer);
  s.handLoslassen();
  EXPECT_EQ(s.modus, Modus::radierer) << "what was chosen meanwhile stays";
}

TEST(AnmerkungsSteuerung, OnceAPenHasWrittenFingersDrawNoMore) {
  AnmerkungsSteuerung s;
  s.stiftAufgesetzt();
  EXPECT_TRUE(s.nurStift());
  // An explicit choice outranks the automatic switch: the first pen contact turned pen-only on,
  // the second one must not do so again.
  s.nurStiftSetzen(false);
  s.stiftAufgesetzt();
  EXPECT_FALSE(s.nurStift()) << "the user's choice counts";
}

TEST(AnmerkungsSteuerung, PresetsHaveDifferentNames) {
  AnmerkungsSteuerung s;
  s.eigenesFormatSpeichern(Art::linie, {.name = "dünn", .breite = 1});
  s.eigenesFormatSpeichern(Art::linie, {.name = "dick", .breite = 8});
  // Saving under a taken name removes the old entry and appends the new one. The order becomes
  // "dick", "dünn", which is why index 1 holds the width 0.5.
  s.eigenesFormatSpeichern(Art::linie, {.name = "dünn", .breite = 0.5});
  ASSERT_EQ(s.eigeneFormate(Art::linie).size(), 2u);
  EXPECT_EQ(s.eigeneFormate(Art::linie)[1]->breite, 0.5);
  EXPECT_FALSE(s.eigenesFormatUmbenennen(Art::linie, "dünn", "dick"));
  EXPECT_TRUE(s.eigenesFormatUmbenennen(Art::linie, "dünn", "fein"));
  // Renaming keeps the position, unlike saving again.
  EXPECT_EQ(s.eigeneFormate(Art::linie)[1]->name, "fein");
  EXPECT_TRUE(s.eigeneFormate(Art::pfeil).empty());
}

TEST(AnmerkungsSteuerung, StyleOfAnAnnotationBecomesTheDefault) {
  AnmerkungsSteuerung s;
  const AnmerkungPtr vorbild = neueAnmerkung({.art = Art::textkasten,
                                              .punkte = {{0, 0}},
                                              .farbe = 0xFF112233,
                                              .breite = 3,
                                              .schriftgroesse = 20,
                                              .gefuellt = true,
                                              .textfarbe = 0xFF445566,
                                              .wolkig = 1});
  s.stilUebernehmen(*vorbild);
  const AnmerkungPtr neu = s.mitStandard(neueAnmerkung({.art = Art::textkasten, .punkte = {{0, 0}}}));
  EXPECT_EQ(neu->farbe, 0xFF112233);
  EXPECT_EQ(neu->textfarbe, 0xFF445566);
  EXPECT_EQ(neu->schriftgroesse, 20);
  EXPECT_EQ(neu->wolkig, 1);
  EXPECT_EQ(s.textFarbeFuer(Art::textkasten), 0xFF445566);
  // No style was adopted for this kind, so its text falls back to opaque black and not to the
  // frame colour 0xFF112233 that was just taken over.
  EXPECT_EQ(s.textFarbeFuer(Art::legende), 0xFF000000);
  // The corner radius has no current value in the controller. It travels solely in the stored
  // format of the kind, as does the scale of the arrow's end below.
  s.stilUebernehmen(*neueAnmerkung({.art = Art::rechteck, .punkte = {{0, 0}}, .eckenradius = 12}));
  EXPECT_EQ(s.mitFormat(neueAnmerkung({.art = Art::rechteck, .punkte = {{0, 0}}}))->eckenradius, 12);
  s.stilUebernehmen(*neueAnmerkung({.art = Art::pfeil, .punkte = {{0, 0}}, .endeSkala = 3}));
  EXPECT_EQ(s.mitFormat(neueAnmerkung({.art = Art::pfeil, .punkte = {{0, 0}}}))->endeSkala, 3);
  for (const Art art : {Art::messung, Art::flaeche}) {
    // Unit and decimals are remembered per kind, so both kinds of measurement have to be adopted
    // separately.
    s.stilUebernehmen(*neueAnmerkung({.art = art, .punkte = {{0, 0}}, .messStellen = 1, .messEinheit = "mm"}));
    const AnmerkungPtr naechste = s.mitFormat(neueAnmerkung({.art = art, .punkte = {{0, 0}}}));
    EXPECT_EQ(std::pair(naechste->messEinheit, naechste->messStellen), std::pair(std::string("mm"), 1));
  }
}

// A stored style without a colour for texts leaves them as they are, not in the colour of their frame.
TEST(AnmerkungsSteuerung, TextKeepsItsColour) {
  AnmerkungsSteuerung s;
  s.stilUebernehmen(
      *neueAnmerkung({.art = Art::textkasten, .punkte = {{0, 0}}, .farbe = 0xFFFF0000, .gefuellt = true}));
  // The adopted box is red and names no text colour, so the black given here has to survive the
  // format being applied.
  const AnmerkungPtr neu =
      s.mitFormat(neueAnmerkung({.art = Art::textkasten, .punkte = {{0, 0}}, .textfarbe = 0xFF000000}));
  EXPECT_EQ(neu->schriftFarbe(), 0xFF000000);
}

// A window never shows another annotation than its own.
TEST(AnmerkungsSteuerung, WindowsFollowTheirAnnotations) {
  AnmerkungsSteuerung s;
  const AnmerkungPtr a = eine(Art::notiz), b = eine(Art::notiz), c = eine(), geaendert = eine(Art::notiz);
  s.fensterOeffnen({a, 0}, false);
  s.fensterOeffnen({b, 0}, false);
  // Opening a second time finds the existing window, hence two windows and not three.
  s.fensterOeffnen({a, 0}, false);
  ASSERT_EQ(s.fenster.size(), 2u);
  const int nr = s.fenster[0].nr;
  using Seiten = std::vector<std::vector<AnmerkungPtr>>;
  // The lists are passed as pointers, and equal pointers mean an unchanged page. Both sides are
  // separate vectors here, so no page is skipped and the full comparison runs.
  const auto abgleichen = [&](const Seiten& vorher, const Seiten& nachher) {
    AnmerkungsSteuerung::SeitenAnmerkungen v, n;
    for (const auto& seite : vorher) v.push_back(&seite);
    for (const auto& seite : nachher) n.push_back(&seite);
    s.fensterAbgleichen(v, n);
  };
  // The list keeps its length and a new note stands at index 0, where `a` was. That counts as a
  // change of `a`, and its window goes along under the same number.
  abgleichen({{a, b, c}, {}}, {{geaendert, b, c}, {}});
  EXPECT_EQ(s.fensterAnmerkung(nr), geaendert);
  abgleichen({{geaendert, b, c}, {}}, {{}, {geaendert, b, c}});  // the pages changed places
  EXPECT_EQ(s.fenster[0].seite, 1);
  // The page shrinks from three entries to two, so no successor is looked for and the window
  // closes.
  abgleichen({{}, {geaendert, b, c}}, {{}, {b, c}});
  EXPECT_EQ(s.fensterAnmerkung(nr), nullptr);
  abgleichen({{}, {b, c}}, {{}, {c, eine(Art::notiz)}});  // one gone, one new: no change of b
  EXPECT_TRUE(s.fenster.empty());
  s.fensterOeffnen({a, 0}, false);
  // Page 0 has one note before and after, of the same kind. What keeps the window from passing to
  // `b` is that `b` already existed in the earlier lists.
  abgleichen({{a}, {b}}, {{b}});  // its page was deleted, and the next one moved up
  EXPECT_TRUE(s.fenster.empty());
}
