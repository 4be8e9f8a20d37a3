/*
 * Checks the eraser on a straight stroke, where the cuts can be worked out by hand, and smoothing
 * on a line, on written shapes and on a small circle. The written shapes come from geschrieben,
 * whose trembling is computed, not random, so each run sees the same points.
 */
#include "data/modell/anmerkungen/striche.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/treffer.h"

namespace ostrel {
namespace {

const Linienzug GERADE{{0, 0}, {100, 0}};

TEST(Radieren, Stuecke) {
  const auto mitte = strichRadieren(GERADE, {50, 0}, 5);
  ASSERT_EQ(mitte->size(), 2u);
  EXPECT_EQ((*mitte)[0].front(), GERADE.front());
  EXPECT_NEAR((*mitte)[0].back().x, 45, 1e-9);
  EXPECT_NEAR((*mitte)[1].front().x, 55, 1e-9);
  EXPECT_EQ((*mitte)[1].back(), GERADE.back());
  // A circle around the start leaves one piece that begins at its edge. The cases below tell a
  // miss, which gives no value, from a stroke erased whole, which gives an empty list.
  EXPECT_EQ(strichRadieren(GERADE, {0, 0}, 5), (std::vector<Linienzug>{{{5, 0}, {100, 0}}}));
  EXPECT_FALSE(strichRadieren(GERADE, {50, 6}, 5));
  EXPECT_FALSE(strichRadieren({{50, 6}}, {50, 0}, 5));
  EXPECT_TRUE(strichRadieren({{50, 4}}, {50, 0}, 5)->empty());
  EXPECT_TRUE(strichRadieren({{0, 0}, {5.4, 0}}, {0, 0}, 5)->empty());  // a crumb of 0.4 points
}

TEST(Radieren, EntlangEinesWegs) {
  const AnmerkungPtr strich = neueAnmerkung(
      {.art = AnmerkungsArt::freihand, .punkte = GERADE, .breite = 4, .antworten = {{"A", "Antwort", {}}}});
  const AnmerkungPtr fest = strich->kopie([](auto& k) { k.gesperrt = true; });
  const AnmerkungPtr gerade = strich->kopie([](auto& k) { k.art = AnmerkungsArt::linie; });
  const AnmerkungPtr fern = strich->verschoben(0, 200);
  // The way crosses the stroke at x = 50. Only `strich` may change: the others are locked, 200
  // points away, or of a kind that is not freehand.
  const Radiert radiert = entlangRadieren({fest, fern, strich, gerade}, {50, 100}, {50, -100}, 10);
  ASSERT_EQ(radiert.size(), 1u);
  EXPECT_EQ(radiert[0].first, strich);
  ASSERT_EQ(radiert[0].second.size(), 2u);
  EXPECT_EQ(radiert[0].second[0]->antworten.size(), 1u);
  EXPECT_TRUE(radiert[0].second[1]->antworten.empty());
  // The reach is 5 + 2 = 7, so 6.9 still touches.
  EXPECT_EQ(entlangRadieren({strich}, {50, 6.9}, {50, 6.9}, 10).size(), 1u);  // half the line width counts
  EXPECT_TRUE(entlangRadieren({strich}, {-50, 0}, {150, 0}, 10)[0].second.empty());
}

TEST(Glaetten, Stufen) {
  Linienzug viele;
  // 51 points on one line, of which smoothing needs only the ends.
  for (int i = 0; i <= 50; ++i) viele.push_back({i * 2.0, 0});
  EXPECT_EQ(strichGlaetten(viele, Glaettung::aus), viele);
  const Linienzug glatt = strichGlaetten(viele, Glaettung::normal);
  EXPECT_EQ(glatt.size(), 2u);
  EXPECT_EQ(glatt.front(), viele.front());
  EXPECT_EQ(glatt.back(), viele.back());
  EXPECT_EQ(glaettungAusName(""), Glaettung::normal);
}

// A pen's way along these corners: points every half point, trembling.
Linienzug geschrieben(const Linienzug& ecken) {
  Linienzug aus{ecken.front()};
  for (size_t i = 1; i < ecken.size(); ++i) {
    const int n = int(abstand(ecken[i - 1], ecken[i]) * 2);
    for (int k = 1; k <= n; ++k) {
      // Runs through fixed offsets from -0.2 to 0.2: with 2 points so far 14 % 5 - 2 = 2 gives
      // 0.2, with 3 it gives -0.1. The corners themselves stay exact.
      const double zittern = k < n ? (int(aus.size()) * 7 % 5 - 2) * 0.1 : 0;
      aus.push_back(ecken[i - 1] + (ecken[i] - ecken[i - 1]) * (double(k) / n) + PdfPunkt{zittern, -zittern});
    }
  }
  return aus;
}

TEST(Glaetten, LettersStayWhatTheyAre) {
  const Linienzug z{{0, 12}, {9, 12}, {0, 0}, {9, 0}}, m{{0, 0}, {2, 12}, {6, 4}, {10, 12}, {12, 0}},
      haken{{0, 4}, {3, 0}, {10, 12}}, kasten{{0, 0}, {60, 0}, {60, 40}, {0, 40}, {0, 0}};
  for (const Glaettung g : {Glaettung::normal, Glaettung::stark}) {
    for (const Linienzug& form : {z, m, haken, kasten}) {
      const Linienzug roh = geschrieben(form), glatt = strichGlaetten(roh, g);
      EXPECT_LT(glatt.size(), roh.size() / 2);
      // A little more than the 0.5 and 1.5 points that smoothing may move a point.
      const double erlaubt = g == Glaettung::normal ? 0.8 : 2;
      for (const PdfPunkt& ecke : form) {
        double weite = 99;
        // Measures to the segments, as the corner itself need not be among the points that remain.
        for (size_t i = 1; i < glatt.size(); ++i)
          weite = std::min(weite, abstandZuStrecke(ecke, glatt[i - 1], glatt[i]));
        EXPECT_LT(weite, erlaubt) << textForm(ecke);
      }
    }
  }
  Linienzug kreis;  // a small o
  // 60 steps of 0.1047 make about one full turn, so a circle that shrinks or bulges by more than
  // 0.35 is noticed.
  for (int i = 0; i <= 60; ++i) kreis.push_back({2.5 * std::cos(i * 0.1047), 2.5 * std::sin(i * 0.1047)});
  for (const PdfPunkt& p : strichGlaetten(kreis, Glaettung::normal)) EXPECT_NEAR(laenge(p), 2.5, 0.35);
}

}  // namespace
}  // namespace ostrel
