#include "data/modell/anmerkungen/striche.h"

#include <gtest/gtest.h>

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
  const Radiert radiert = entlangRadieren({fest, fern, strich, gerade}, {50, 100}, {50, -100}, 10);
  ASSERT_EQ(radiert.size(), 1u);
  EXPECT_EQ(radiert[0].first, strich);
  ASSERT_EQ(radiert[0].second.size(), 2u);
  EXPECT_EQ(radiert[0].second[0]->antworten.size(), 1u);
  EXPECT_TRUE(radiert[0].second[1]->antworten.empty());
  EXPECT_EQ(entlangRadieren({strich}, {50, 6.9}, {50, 6.9}, 10).size(), 1u);  // half the line width counts
  EXPECT_TRUE(entlangRadieren({strich}, {-50, 0}, {150, 0}, 10)[0].second.empty());
}

TEST(Glaetten, Stufen) {
  Linienzug viele;
  for (int i = 0; i <= 50; ++i) viele.push_back({i * 2.0, 0});
  EXPECT_EQ(strichGlaetten(viele, Glaettung::aus), viele);
  const Linienzug glatt = strichGlaetten(viele, Glaettung::normal);
  EXPECT_EQ(glatt.size(), 8u);
  EXPECT_EQ(glatt.front(), viele.front());
  EXPECT_EQ(glatt.back(), viele.back());
  EXPECT_EQ(strichGlaetten({{0, 0}, {50, 30}, {100, 0}}, Glaettung::stark).size(), 24u);
  EXPECT_EQ(glaettungAusName(""), Glaettung::normal);
}

}  // namespace
}  // namespace ostrel
