/*
 * Checks turning, mirroring, scaling, copying and following of annotations on small figures whose
 * results can be worked out by hand, and at the end how text is set into lines. Many tests go
 * there and back again or compare distances before and after, because kinds and corner orders may
 * change on the way. Where pointers are compared, the point is that the very same object comes
 * back, so that no change is recorded for it.
 */
#include "data/modell/anmerkungen/anmerkung_anordnen.h"

#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/modell/anmerkungen/auf_bild.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

// Each one carries a text and a reply, so the tests can see whether a change keeps them or, for a
// copy, drops them.
AnmerkungPtr eine(Art art, std::vector<PdfPunkt> punkte) {
  return neueAnmerkung({.art = art, .punkte = std::move(punkte), .text = "x", .antworten = {{"Ada", "ja", {}}}});
}

}  // namespace

TEST(AnmerkungAnordnen, Turns) {
  const AnmerkungPtr linie = eine(Art::linie, {{0, 0}, {10, 0}});
  // About the centre (5, 0) the start lies at (-5, 0) and goes to (0, 5), hence (5, 5). Exact
  // equality holds because right angles use whole numbers for sine and cosine.
  EXPECT_EQ(gedrehtUmGrad(*linie, 90)->punkte, (std::vector<PdfPunkt>{{5, 5}, {5, -5}})) << "clockwise";
  EXPECT_EQ(gedrehtUmGrad(*linie, -90)->punkte, gedrehtUmGrad(*linie, 270)->punkte);
  // Two full turns leave a remainder of 0, and a note has no shape to turn: both must give back
  // the same object.
  EXPECT_EQ(gedrehtUmGrad(*linie, 720), linie);
  const AnmerkungPtr notiz = eine(Art::notiz, {{0, 0}});
  EXPECT_EQ(gedrehtUmGrad(*notiz, 45), notiz);

  // At 45 degrees two corners no longer describe the rectangle, so it becomes a polygon of four
  // about the same centre (20, 10).
  const AnmerkungPtr schief = gedrehtUmGrad(*eine(Art::rechteck, {{0, 20}, {40, 0}}), 45);
  EXPECT_EQ(schief->art, Art::vieleck);
  EXPECT_EQ(schief->punkte.size(), 4u);
  EXPECT_EQ(schief->antworten.size(), 1u) << "nothing else is lost";
  EXPECT_NEAR(schief->rahmen().mitte().x, 20, 1e-9);
  const AnmerkungPtr wolke = gedrehtUmGrad(*eine(Art::wolke, {{0, 20}, {40, 0}}), 30);
  EXPECT_EQ(wolke->punkte.size(), 4u);
  // The kind is now a polygon, so this value alone still tells that it was a cloud.
  EXPECT_EQ(wolke->wolkig, 1);
}

TEST(AnmerkungAnordnen, SeveralTurnAsOne) {
  const AnmerkungPtr a = eine(Art::linie, {{0, 0}, {10, 0}}), b = eine(Art::linie, {{10, 0}, {10, 30}});
  const AnmerkungPtr fest = a->kopie([](AnmerkungsDaten& k) { k.gesperrt = true; });
  const auto neu = zusammenGedreht({a, b, fest}, 30);
  EXPECT_LT(abstand(neu[0]->punkte[1], neu[1]->punkte[0]), 1e-9) << "what touched touches";
  // The ends form a right triangle. The middle of its long side, (5, 15), is the centre both of
  // the frame and of the smallest circle, so it must stay put even at 30 degrees. The locked copy
  // does not count towards it.
  EXPECT_LT(abstand(gemeinsameMitte({a, b}), (neu[0]->punkte[0] + neu[1]->punkte[1]) * 0.5), 1e-9);
  // Locked ones come back as the same object, in their old position in the list.
  EXPECT_EQ(neu[2], fest);
}

TEST(AnmerkungAnordnen, PicturesTurnWithWhatWasDrawnOnThem) {
  const AnmerkungPtr bild = eine(Art::bild, {{0, 40}, {100, 0}}), riss = eine(Art::linie, {{10, 10}, {20, 10}});
  for (const int viertel : {1, 2, 3}) {
    const auto neu = zusammenGedreht({bild, riss}, 90 * viertel);
    // The corner is asked of the picture's content, not of its frame: a quarter turn changes
    // `drehung`, and another corner of the frame then holds the same spot of the picture.
    const PdfPunkt ecke = bild->inhaltPunkt(0, 0), ecke2 = neu[0]->inhaltPunkt(0, 0);  // of the picture itself
    EXPECT_NEAR(abstand(ecke2, neu[1]->punkte[0]), abstand(ecke, riss->punkte[0]), 1e-9) << viertel;
    EXPECT_NEAR(abstand(ecke2, neu[1]->punkte[1]), abstand(ecke, riss->punkte[1]), 1e-9) << viertel;
  }
}

TEST(AnmerkungAnordnen, PicturesGrowWithWhatWasDrawnOnThem) {
  // The arrow starts above the picture at (10, 60), but its tip is on it, so it belongs to it.
  const AnmerkungPtr bild = eine(Art::bild, {{0, 40}, {100, 0}}), fund = eine(Art::pfeil, {{10, 60}, {20, 10}}),
                     daneben = eine(Art::linie, {{200, 0}, {220, 0}});
  const auto neu = zusammenSkaliert({bild, fund, daneben}, 0.5);
  EXPECT_EQ(neu[0]->rahmen(), (PdfRechteck{25, 10, 75, 30}));
  // About the centre (50, 20) the tip (20, 10) lies at (-30, -10); half of that is (-15, -5),
  // which gives (35, 15).
  EXPECT_EQ(neu[1]->punkte[1], (PdfPunkt{35, 15})) << "still at the same find";
  EXPECT_EQ(neu[2], daneben);
}

// Cupboards with their labels on a plan: who changes his mind finds them where they stood.
TEST(AnmerkungAnordnen, ThereAndBackAgain) {
  const std::vector<AnmerkungPtr> alle{
      eine(Art::rechteck, {{0, 40}, {60, 0}}),
      eine(Art::text, {{55, 60}}),
      eine(Art::textkasten, {{80, 90}, {200, 70}}),
      eine(Art::legende, {{200, 30}, {50, 20}, {190, 20}, {300, 10}}),
      eine(Art::bild, {{-90, 20}, {-50, 0}}),
      eine(Art::pfeil, {{-300, 50}, {-60, 10}}),
      eine(Art::ellipse, {{70, 40}, {100, 0}}),
      eine(Art::linie, {{0, 0}, {0, -150}}),
      eine(Art::vieleck, {{0, 0}, {120, 0}, {120, -30}, {30, -30}, {30, -90}, {0, -90}})};
  // Only the centres are compared, since rectangles and ellipses come back from a slant as
  // polygons.
  const auto gleich = [&](const std::vector<AnmerkungPtr>& neu, double was) {
    for (size_t i = 0; i < alle.size(); ++i)
      EXPECT_LT(abstand(neu[i]->rahmen().mitte(), alle[i]->rahmen().mitte()), 1e-6) << i << " at " << was;
  };
  // The angles cover both ways to find the centre: the frame for 90 and 180, the smallest circle
  // for the others. At -45 texts and pictures already turn by a whole quarter, at 30 and 7.5 not
  // at all.
  for (const double grad : {90.0, 180.0, 30.0, -45.0, 7.5})
    gleich(zusammenGedreht(zusammenGedreht(alle, grad), -grad), grad);
  for (const bool waagrecht : {true, false})
    gleich(zusammenGespiegelt(zusammenGespiegelt(alle, waagrecht), waagrecht), 0);
  EXPECT_EQ(zusammenGedreht(alle, 360), alle) << "nothing to undo";
  // This L-shaped outline has a frame whose centre wanders when it is turned at a slant, so the
  // way back would miss if the frame were used for the centre.
  const AnmerkungPtr platte = alle.back();  // also alone
  EXPECT_LT(abstand(zusammenGedreht(zusammenGedreht({platte}, 30), -30)[0]->punkte[0], platte->punkte[0]), 1e-6);
  EXPECT_TRUE(zusammenGespiegelt({platte}, true)[0]->rahmen().ungefaehr(platte->rahmen(), 1e-9));
}

// A column of labels becomes a row: none covers another, and one reads them from below or from the right.
TEST(AnmerkungAnordnen, TextsTurnWithTheirGroup) {
  const AnmerkungPtr oben = eine(Art::textkasten, {{0, 60}, {90, 40}}),
                     unten = eine(Art::textkasten, {{0, 40}, {90, 20}});
  const std::vector<AnmerkungPtr> spalte{oben, unten, eine(Art::text, {{0, 0}}),
                                         eine(Art::stempel, {{100, 60}, {190, 20}}),
                                         eine(Art::legende, {{200, 60}, {300, 0}, {295, 50}, {290, 40}})};
  for (const int sicht : {0, 1, 2, 3}) {
    std::vector<AnmerkungPtr> alle = spalte;
    for (AnmerkungPtr& a : alle) a = a->kopie([&](AnmerkungsDaten& k) { k.drehung = sicht; });
    // 80 rounds to one quarter, so texts turn as with 90 while their places go around by 80.
    for (const double grad : {90.0, -90.0, 80.0}) {
      const auto neu = zusammenGedreht(alle, grad, sicht), zurueck = zusammenGedreht(neu, -grad, sicht);
      for (size_t i = 0; i < alle.size(); ++i) {
        // Left or right makes no difference to the direction of reading: both end one quarter
        // beyond `sicht`, and the way back returns to it.
        EXPECT_EQ(neu[i]->drehung, (sicht + 1) & 3) << i;
        EXPECT_EQ(zurueck[i]->drehung, sicht) << i;
        EXPECT_TRUE(zurueck[i]->umriss().ungefaehr(alle[i]->umriss(), 1e-6)) << i << " at " << grad;
      }
      // A turned box must not wrap its text anew, or its size would no longer fit the old place.
      EXPECT_EQ(neu[0]->kastenZeilen(), alle[0]->kastenZeilen());
      // The box of the callout goes around its tip, which stands at (300, 0), and so keeps its
      // distance from it.
      EXPECT_NEAR(abstand(neu[4]->kastenRechteck().mitte(), neu[4]->punkte[1]),
                  abstand(alle[4]->kastenRechteck().mitte(), {300, 0}), 1e-9);
    }
    const auto reihe = zusammenGedreht({oben, unten}, 90);
    // The lower box was 20 below the upper one; clockwise (0, -20) becomes (-20, 0), so it now
    // stands 20 to the left.
    EXPECT_TRUE(reihe[1]->rahmen().ungefaehr(reihe[0]->rahmen().verschoben(-20, 0), 1e-9));
    // Two quarters leave the parity as it was and 20 degrees round to none, so texts stay upright
    // in both cases.
    for (const double grad : {180.0, 20.0})
      for (const AnmerkungPtr& a : zusammenGedreht(alle, grad, sicht)) EXPECT_EQ(a->drehung, sicht) << grad;
  }
}

TEST(AnmerkungAnordnen, RowsStayInTheirPlace) {
  const std::vector<AnmerkungPtr> reihe{eine(Art::textkasten, {{0, 60}, {60, 0}}),
                                        eine(Art::rechteck, {{90, 60}, {150, 0}}),
                                        eine(Art::ellipse, {{180, 60}, {240, 0}})};
  // The row reaches from 0 to 240, so its middle is at 120, and both changes let the outer two
  // trade places exactly. With only the centres of the boxes counted, a different mix of sizes
  // could shift the row.
  for (const auto& neu : {zusammenGedreht(reihe, 180), zusammenGespiegelt(reihe, true)}) {
    EXPECT_TRUE(neu[0]->rahmen().ungefaehr(reihe[2]->rahmen(), 1e-9));
    EXPECT_TRUE(neu[2]->rahmen().ungefaehr(reihe[0]->rahmen(), 1e-9));
  }
}

TEST(AnmerkungAnordnen, CountsColoursAndLinksStayOnTheirCupboards) {
  const AnmerkungPtr schrank = eine(Art::rechteck, {{0, 30}, {120, 0}}),
                     klein = eine(Art::rechteck, {{120, 30}, {160, 0}});
  // With `bereich` set the mark may move like a shape; without it a highlight this high would
  // count as lying on text and stay behind.
  const AnmerkungPtr farbe =
      eine(Art::hervorheben, {{0, 30}, {120, 0}})->kopie([](AnmerkungsDaten& k) { k.bereich = true; });
  const std::vector<AnmerkungPtr> alle{schrank, klein, farbe, eine(Art::link, {{0, 30}, {120, 0}}),
                                       eine(Art::zaehlen, {{10, 10}, {110, 10}, {140, 10}})};
  const auto pruefen = [&](const std::vector<AnmerkungPtr>& neu) {
    EXPECT_TRUE(neu[2]->rahmen().ungefaehr(neu[0]->rahmen(), 1e-9));
    EXPECT_TRUE(neu[3]->rahmen().ungefaehr(neu[0]->rahmen(), 1e-9));
    // The first two counts belong to the large cupboard and the third to the small one: i == 2
    // picks index 1, otherwise 0.
    for (const int i : {0, 1, 2}) EXPECT_TRUE(neu[i == 2]->rahmen().enthaelt(neu[4]->punkte[size_t(i)])) << i;
  };
  for (const double grad : {90.0, -90.0, 180.0}) pruefen(zusammenGedreht(alle, grad));
  for (const bool waagrecht : {true, false}) pruefen(zusammenGespiegelt(alle, waagrecht));
}

// Whatever is done to both: a finding shows the same place of the photo. Shapes beside it turn and mirror as ever.
TEST(AnmerkungAnordnen, FindingsStayOnTheirPlaceOfAPhoto) {
  const AnmerkungPtr bild = eine(Art::bild, {{0, 60}, {100, 0}}), daneben = eine(Art::linie, {{200, 0}, {220, 10}});
  const std::vector<AnmerkungPtr> alle{bild, eine(Art::pfeil, {{130, 70}, {10, 10}}),
                                       eine(Art::rechteck, {{70, 20}, {80, 10}}), eine(Art::notiz, {{20, 50}}),
                                       daneben};
  const auto orte = [](const std::vector<AnmerkungPtr>& v) {  // seen from the corner of the picture itself
    std::vector<double> aus;
    // The rectangle is measured by its middle because its corners change when it becomes a
    // polygon; arrow and note by their last point.
    for (size_t i = 1; i < 4; ++i)
      aus.push_back(abstand(v[0]->inhaltPunkt(0, 0), i == 2 ? v[i]->rahmen().mitte() : v[i]->punkte.back()));
    return aus;
  };
  const auto wie = orte(alle);
  // 3 and 44 round to no quarter for the photo, 50 and 90 to one, -100 to one the other way.
  for (const double grad : {3.0, 44.0, 50.0, 90.0, 180.0, -100.0}) {
    const auto neu = zusammenGedreht(alle, grad);
    // The note is left out here: its outline stays upright and only the middle of that follows the
    // photo, so its point may come to lie a little differently. Mirroring turns nothing on the
    // photo, so there it is compared too.
    for (size_t i = 0; i < 2; ++i) EXPECT_NEAR(orte(neu)[i], wie[i], 1e-9) << i << " at " << grad;
    EXPECT_NE(neu[4]->punkte, daneben->punkte);
    // In the reversed list of five the arrow, once at index 1, stands at index 3.
    const auto umgekehrt = zusammenGedreht({alle.rbegin(), alle.rend()}, grad);
    EXPECT_LT(abstand(umgekehrt[3]->punkte[0], neu[1]->punkte[0]), 1e-9) << "in whatever order they were chosen";
  }
  for (const bool waagrecht : {true, false}) {
    const auto neu = zusammenGespiegelt(alle, waagrecht);
    for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(orte(neu)[i], wie[i], 1e-9) << i;
    // Swapping left and right makes the line run from right to left; swapping top and bottom
    // leaves its x order alone.
    EXPECT_EQ(neu[4]->punkte[0].x < neu[4]->punkte[1].x, !waagrecht);
  }
  const std::vector<AnmerkungPtr> nurFoto(alle.begin(), alle.end() - 1);
  // Alone with its findings the photo is its own centre. It does not move, and neither does what
  // lies on it, so the same objects come back.
  EXPECT_EQ(zusammenGespiegelt(nurFoto, true), nurFoto);
  const AnmerkungPtr gross = bild->mitPunkten({{10, 120}, {210, 0}}), riss = mitgewachsen(*alle[2], *bild, *gross);
  // The photo doubles from 100 by 60 to 200 by 120 and starts at x = 10: 70 to 80 becomes 150 to
  // 170, and 10 to 20 becomes 20 to 40.
  EXPECT_EQ(riss->rahmen(), (PdfRechteck{150, 20, 170, 40}));
}

// An ellipse on its slant is a polygon. Who takes that back and goes on with the whole must not leave it behind.
TEST(AnmerkungAnordnen, TurnedShapesAreTheSameWhenThatIsTakenBack) {
  const std::vector<AnmerkungPtr> alle{eine(Art::ellipse, {{0, 40}, {60, 0}}), eine(Art::rechteck, {{80, 40}, {90, 0}}),
                                       eine(Art::linie, {{0, 0}, {50, 9}})};
  const auto schief = zusammenGedreht(alle, 7);
  // Both directions are needed: taking the turn back leads from polygons to the ellipse and
  // rectangle, doing it again leads to the polygons.
  EXPECT_EQ(nachfolger(schief, schief, alle), alle);
  EXPECT_EQ(nachfolger(alle, alle, schief), schief);
  // The lists are equally long, but the third position now holds an object that was already in the
  // earlier list.
  EXPECT_TRUE(nachfolger({alle[2]}, alle, {alle[0], alle[1], alle[1]}).empty()) << "another thing has its place";
}

TEST(AnmerkungAnordnen, MirroredDistancesKeepTheirSide) {
  const AnmerkungPtr unten = neueAnmerkung({.art = Art::messung,
                                            .punkte = {{0, 0}, {100, 0}},
                                            .breite = 1,
                                            .leitlinie = -20,
                                            .beschriftungVersatz = PdfPunkt{10, -15}});
  const AnmerkungPtr neu = gespiegelt(*unten, true);
  // Mirrored, the distance runs from (100, 0) to (0, 0). With the direction reversed, a leader
  // line of 20 lies where -20 lay before.
  EXPECT_EQ(neu->messStrecke()[0], (PdfPunkt{100, -20})) << "it is still below what it measures";
  // The label sat 10 beyond the middle at 50 and now sits 10 before it, so it moves by 20 and
  // keeps its height.
  EXPECT_EQ(neu->messLage().mitte, unten->messLage().mitte - PdfPunkt(20, 0));
  EXPECT_EQ(gespiegelt(*neu, true)->punkte, unten->punkte);
}

TEST(AnmerkungAnordnen, CopiesHaveNoHistory) {
  const AnmerkungPtr a = eine(Art::linie, {{0, 0}, {10, 0}});
  const AnmerkungPtr b = dupliziert(*a, 0);
  // Even without an offset a duplicate is an annotation of its own.
  EXPECT_NE(a, b);
  EXPECT_EQ(b->punkte, a->punkte);
  EXPECT_TRUE(b->antworten.empty());
  EXPECT_EQ(dupliziert(*a)->punkte[0], (PdfPunkt{10, -10}));
}

TEST(AnmerkungSatz, LinesStandWhereTheTextReads) {
  const AnmerkungPtr text =
      neueAnmerkung({.art = Art::text,
                     .punkte = {{100, 100}},
                     .text = "lang lang\nkurz",
                     .schriftgroesse = 10,
                     .drehung = 1,
                     .format = {.unterstrichen = true, .ausrichtung = AbsatzAusrichtung::rechts}});
  const auto zeilen = gesetzterText(*text);
  ASSERT_EQ(zeilen.size(), 2u);
  EXPECT_EQ(zeilen[0].anfang, (PdfPunkt{109, 100})) << "turned, text runs upwards and lines follow to the right";
  // The second line follows 12 further right, 1.2 times the size of 10.
  EXPECT_NEAR(zeilen[1].anfang.x, 121, 1e-9);
  EXPECT_NEAR(zeilen[1].lage(10).anfang.y, 100 + zeilen[1].platz - 10, 1e-9);
  EXPECT_EQ(zeilen[1].striche(10).size(), 1u);

  const AnmerkungPtr stempel = neueAnmerkung({.art = Art::stempel, .punkte = {{0, 50}, {200, 0}}, .text = "OK"});
  const SatzZeile z = gesetzterText(*stempel).at(0);
  // Twice as long as its space means squeezed to half.
  EXPECT_EQ(z.lage(2 * z.platz).enger, 0.5) << "long words are squeezed into the frame";
  const SatzZeile kasten =
      gesetzterText(*neueAnmerkung({.art = Art::textkasten, .punkte = {{0, 50}, {200, 0}}, .text = "a → b"})).at(0);
  EXPECT_EQ(kasten.lage(2 * kasten.platz).enger, 0.5) << "and so are letters of a wider font";
}
