/*
 * Checks hit testing and the shape changes with small figures whose results can be worked out by
 * hand. `neu` builds an annotation from its kind and points, and `gleich` compares point lists
 * with a small tolerance. Where a change must not apply, the tests compare pointers, because the
 * same object has to come back.
 */
#include "data/modell/anmerkungen/anmerkung_formen.h"

#include <gtest/gtest.h>

#include "data/modell/anmerkungen/treffer.h"

namespace ostrel {

namespace {

using Punkte = std::vector<PdfPunkt>;
using enum AnmerkungsArt;

// The default width of 2 means that paint reaches 1 point to each side, which the expected
// distances below take off.
AnmerkungPtr neu(AnmerkungsArt art, Punkte punkte, double breite = 2) {
  return neueAnmerkung({.art = art, .punkte = std::move(punkte), .breite = breite});
}

void gleich(const Punkte& a, const Punkte& b) {
  // A failed size check leaves only this helper, before the loop could read past the shorter list;
  // the test itself goes on.
  ASSERT_EQ(a.size(), b.size());
  for (size_t i = 0; i < a.size(); ++i) EXPECT_LT(abstand(a[i], b[i]), 1e-9) << i << textForm(a[i]) << textForm(b[i]);
}

TEST(Treffer, JeArt) {
  const Punkte dreieck{{0, 0}, {100, 0}, {50, 80}};
  struct Fall {
    AnmerkungPtr a;
    PdfPunkt p;
    double abstand;  // from what is painted
  };
  const auto gefuellt = [](auto& k) { k.gefuellt = true; };
  // A freehand dot hit 7 points away is 6 from its paint. The empty inside of a rectangle answers
  // `IM_LEEREN`, while an area measurement counts as filled without the flag. A count mark of
  // width 1 still reaches 6 points, one of width 4 reaches 12. Highlights are pairs of corners,
  // and the gap between two of them is no hit.
  const Fall faelle[] = {
      {neu(freihand, {{0, 0}}), {7, 0}, 6},
      {neu(linie, {{0, 0}, {100, 0}}), {55, 0.9}, 0},
      {neu(linie, {{0, 0}, {100, 0}}), {50, 20}, 19},
      {neu(rechteck, {{0, 100}, {100, 0}}), {50, 50}, IM_LEEREN},
      {neu(rechteck, {{0, 100}, {100, 0}})->kopie(gefuellt), {50, 50}, 0},
      {neu(rechteck, {{0, 100}, {100, 0}}), {50, 99.5}, 0},
      {neu(rechteck, {{0, 100}, {100, 0}}), {50, 111}, 10},
      {neu(vieleck, {{0, 0}, {100, 0}, {100, 100}, {0, 100}}), {50, 21}, 20},
      {neu(vieleck, dreieck), {25, 40}, 0},
      {neu(vieleck, dreieck)->kopie(gefuellt), {50, 30}, 0},
      {neu(flaeche, dreieck), {50, 30}, 0},
      {neu(streckenzug, {{0, 0}, {100, 0}, {100, 100}}), {0, 21}, 20},  // not closed
      {neu(zaehlen, {{0, 0}}, 1), {6, 0}, 0},
      {neu(zaehlen, {{200, 0}}, 4), {187, 0}, 1},
      {neu(hervorheben, {{0, 20}, {50, 10}, {0, 200}, {50, 190}}), {25, 100}, 80},
      {neu(hervorheben, {{0, 20}, {50, 10}, {0, 200}, {50, 190}}), {25, 195}, 0},
  };
  for (size_t i = 0; i < std::size(faelle); ++i)
    EXPECT_NEAR(abstandZu(*faelle[i].a, faelle[i].p), faelle[i].abstand, 1e-9) << i;
  // Without points there is nothing to hit, so the distance is huge.
  EXPECT_GT(abstandZu(*neu(freihand, {}), {0, 0}), 1e9);
}

// The line that stands there, not the next one, though their boxes overlap.
TEST(Treffer, TypedLinesEndWithTheirLetters) {
  const AnmerkungPtr a = neu(text, {{0, 100}})->kopie([](auto& k) { k.text = "Meier GmbH"; });
  // The text hangs down from y = 100: 8 points below is still on the letters, 14 points below is
  // past them.
  EXPECT_EQ(abstandZu(*a, {10, 92}), 0);
  EXPECT_GT(abstandZu(*a, {10, 86}), 0);
}

TEST(Treffer, WhatHoldsThePointComesFirstThenTheNearest) {
  // Stands in for a page of annotations: each number is the distance of one, and later ones lie on
  // top.
  const auto bei = [](std::vector<double> weiten, double reichweite) {
    return unterZeiger(weiten.size(), reichweite, [&](size_t i) { return weiten[i]; });
  };
  // Two hold the point, and the upper one wins.
  EXPECT_EQ(bei({0, 0, 1}, 4), 1);
  EXPECT_EQ(bei({2, 1, 3}, 4), 1);
  EXPECT_EQ(bei({3, 3}, 4), 1);  // the upper one
  // An empty frame gives way to something painted, whether that lies above it or below.
  EXPECT_EQ(bei({IM_LEEREN, 0}, 4), 1);
  EXPECT_EQ(bei({0, IM_LEEREN}, 4), 0) << "what is painted inside an empty frame";
  // A distance of 5 is out of a reach of 4.
  EXPECT_EQ(bei({5}, 4), std::nullopt);
  EXPECT_EQ(bei({IM_LEEREN}, 0), std::nullopt);
}

TEST(Treffer, BeschriftungEinerMessung) {
  // The offset puts the label 80 points across from the line, far enough to need a leader line.
  const AnmerkungPtr a = neu(messung, {{0, 0}, {200, 0}})->kopie([](auto& k) { k.beschriftungVersatz = {0, 80}; });
  const MessBeschriftung lage = a->messLage();
  EXPECT_EQ(abstandZu(*a, lage.mitte), 0);
  EXPECT_EQ(abstandZurBeschriftung(*a, lage.mitte), 0);
  ASSERT_GT(lage.bezugslinie.size(), 1u);
  // The leader line can be hit as well, here in its middle.
  EXPECT_EQ(abstandZu(*a, (lage.bezugslinie[0] + lage.bezugslinie[1]) * 0.5), 0);
  EXPECT_GT(abstandZu(*a, lage.mitte + PdfPunkt{0, 60}), 10);
}

TEST(Formen, Rahmen) {
  const Punkte r{{0, 40}, {100, 0}};
  // Corner 3 is the bottom right one, so the top left stays and 100 by 40 grows to 120 by 50.
  gleich(eckeGezogen(*neu(rechteck, r), 3, false, false, 20, -10)->punkte, {{0, 40}, {120, -10}});
  // The square takes the longer side, 120, so the bottom goes to 40 - 120 = -80.
  gleich(eckeGezogen(*neu(rechteck, r), 3, true, false, 20, -10)->punkte, {{0, 40}, {120, -80}});
  gleich(eckeGezogen(*neu(rechteck, r), 3, false, true, 100, 0)->punkte, {{0, 40}, {200, -40}});
  // A picture ignores the wish for a square and doubles both sides.
  gleich(eckeGezogen(*neu(bild, r), 0, true, false, -100, 0)->punkte, {{-100, 80}, {100, 0}});
  // Pulled far past the opposite corner, the frame stops at 4 by 4.
  gleich(eckeGezogen(*neu(rechteck, r), 3, false, false, -500, 500)->punkte, {{0, 40}, {4, 36}});
  // The factor is 2, and the pen width grows from 2 to 4.
  EXPECT_EQ(eckeGezogen(*neu(unterschrift, r), 3, false, false, 100, 0)->breite, 4);
  gleich(skaliert(*neu(rechteck, r), 0.5)->punkte, {{25, 30}, {75, 10}});
  gleich(rahmenUm({0, 0}, 40, 20, 1), {{-10, 20}, {10, -20}});
  const AnmerkungPtr pfeilchen = neu(pfeil, r);
  gleich(gespiegelt(*pfeilchen)->punkte, {{100, 0}, {0, 40}});
}

TEST(Formen, Textkasten) {
  const AnmerkungPtr a = neueAnmerkung({.art = textkasten, .punkte = {{0, 200}, {100, 100}}, .text = "x"});
  // The smallest box at size 12 is 33.6 by 24, and the left edge holds still.
  gleich(kastenEckeGezogen(*a, 1, -300, 0)->punkte, {{0, 200}, {33.6, 100}});
  gleich(kastenEckeGezogen(*a, 0, 0, -300)->punkte, {{0, 124}, {100, 100}});
  gleich(kastenEckeGezogen(*a, 3, 10, 20)->punkte, {{10, 200}, {100, 120}});
  // The same box stored from its other two corners; corner 2 must still mean bottom right.
  const AnmerkungPtr andersherum = a->mitPunkten({{0, 100}, {100, 200}});
  gleich(kastenEckeGezogen(*andersherum, 2, 10, -20)->punkte, {{0, 200}, {110, 80}});
  // On the turned page the smallest box is 24 by 33.6, hence 200 - 33.6 = 166.4.
  const AnmerkungPtr quer = a->kopie([](auto& k) { k.drehung = 1; });
  gleich(kastenEckeGezogen(*quer, 2, -300, 300)->punkte, {{0, 200}, {24, 166.4}});

  const PdfRechteck passend = anTextAngepasst(*a)->rahmen();
  // "x" is narrower than the minimum: 24 + 9.6 for the margins + 1 to spare.
  EXPECT_NEAR(passend.breite(), 34.6, 1e-9);
  EXPECT_NEAR(passend.hoehe(), 24, 1e-9);
}

TEST(Formen, Legende) {
  const AnmerkungPtr a = neueAnmerkung({.art = legende, .punkte = {{100, 200}, {0, 0}}, .text = "Text"});
  const AnmerkungPtr fest = alsFesteLegende(*a);
  ASSERT_TRUE(fest->legendeFest());
  EXPECT_EQ(alsFesteLegende(*fest), fest);
  gleich(
      kastenVerschoben(*fest, 5, 5)->punkte,
      {fest->punkte[0] + PdfPunkt{5, 5}, {0, 0}, fest->punkte[2] + PdfPunkt{5, 5}, fest->punkte[3] + PdfPunkt{5, 5}});
  // Moving the tip does not fix the box, so there are still two points.
  gleich(spitzeVerschoben(*a, 5, 5)->punkte, {{100, 200}, {5, 5}});
  const AnmerkungPtr geknickt = knickVerschoben(*a, 9, 9);
  gleich({geknickt->punkte[2]}, {fest->punkte[2] + PdfPunkt{9, 9}});
  // Straightening the arm undoes the moved knee.
  gleich(armAusgerichtet(*geknickt)->punkte, fest->punkte);
  EXPECT_TRUE(kastenEckeGezogen(*a, 2, 50, -50)->legendeFest());
}

TEST(Formen, Eckpunkte) {
  const Punkte dreieck{{0, 0}, {100, 0}, {50, 80}};
  // The nearest edge is the closing one, from the last vertex to the first, so the new vertex
  // comes last.
  gleich(mitPunktBei(*neu(vieleck, dreieck), {20, 50})->punkte,
         {{0, 0}, {100, 0}, {50, 80}, {2500.0 / 89, 4000.0 / 89}});
  gleich(mitPunktBei(*neu(polylinie, dreieck), {40, -5})->punkte, {{0, 0}, {40, 0}, {100, 0}, {50, 80}});
  // An angle lives from exactly its three points and takes no more.
  EXPECT_EQ(mitPunktBei(*neu(winkel, dreieck), {40, 0})->punkte, dreieck);

  const AnmerkungPtr zu = neu(streckenzug, {{0, 0}, {100, 0}, {50, 80}, {0, 0}});
  gleich(eckpunktGezogen(*zu, 0, {-10, 5}, false)->punkte, {{-10, 5}, {100, 0}, {50, 80}, {-10, 5}});
  // The first vertex snaps against its neighbour, in a closed shape against the one before it.
  gleich({eckpunktGezogen(*neu(polylinie, dreieck), 0, {0, 1}, true)->punkte[0].y == 0 ? PdfPunkt{1, 1} : PdfPunkt{}},
         {{1, 1}});
  // The polygon snaps against (50, 80), so the vertex does not land on the x axis as in the open
  // line.
  EXPECT_NE(eckpunktGezogen(*neu(vieleck, dreieck), 0, {0, 1}, true)->punkte[0].y, 0);
  // Four points end at index 3.
  EXPECT_EQ(eckpunktGezogen(*zu, 4, {1, 1}, false), zu);

  gleich(streckenEndeGezogen(*neu(linie, {{0, 0}, {10, 0}}), 0, {20, 0.5}, false)->punkte, {{20, 0.5}, {10, 0}});
  EXPECT_EQ(streckenEndeGezogen(*zu, 0, {1, 1}, false), zu);
}

TEST(Formen, Messbeschriftung) {
  const AnmerkungPtr a = neu(messung, {{0, 0}, {200, 0}});
  const AnmerkungPtr weg = beschriftungVerschoben(*a, 30, 50);
  ASSERT_TRUE(weg->beschriftungVersatz);
  EXPECT_LT(abstand(weg->messLage().mitte, a->messLage().mitte + PdfPunkt{30, 50}), 0.01);
  // Back at its standard place the label loses its offset altogether.
  EXPECT_FALSE(beschriftungVerschoben(*weg, -30, -50)->beschriftungVersatz);

  const AnmerkungPtr f = neu(flaeche, {{0, 0}, {100, 0}, {50, 80}});
  EXPECT_EQ(beschriftungVerschoben(*f, 20, 5)->beschriftungVersatz, (PdfPunkt{20, 5}));
  // A move of less than 3 points is within the snap, and nothing has changed.
  EXPECT_EQ(beschriftungVerschoben(*f, 2, 2), f);
}

}  // namespace
}  // namespace ostrel
