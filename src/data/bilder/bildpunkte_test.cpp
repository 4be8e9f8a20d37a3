/*
 * Checks scaling, turning and blurring on tiny pictures of one channel whose results can be worked
 * out by hand.
 */
#include "data/bilder/bildpunkte.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

Bildpunkte grau(int breite, int hoehe, std::vector<uint8_t> pixel) { return {breite, hoehe, 1, std::move(pixel)}; }

TEST(Bildpunkte, GroesseUndDrehung) {
  const Bildpunkte b = grau(3, 2, {0, 60, 120, 180, 240, 60});
  EXPECT_EQ(gemittelt(b, 1, 1).pixel, (std::vector<uint8_t>{110}));
  // Each new column covers one and a half old ones: (0 + 60 / 2) / 1.5 is 20 and (60 / 2 + 120) /
  // 1.5 is 100.
  EXPECT_EQ(gemittelt(b, 2, 2).pixel, (std::vector<uint8_t>{20, 100, 200, 120}));
  EXPECT_EQ(gemittelt(b, 3, 2).pixel, b.pixel);
  EXPECT_EQ(vergroebert(b, 6, 1).pixel, (std::vector<uint8_t>{0, 0, 60, 60, 120, 120}));
  EXPECT_EQ(gedreht(b, 1).pixel, (std::vector<uint8_t>{180, 0, 240, 60, 60, 120}));
  EXPECT_EQ(gedreht(gedreht(b, 1), 3).pixel, b.pixel);
  EXPECT_EQ(gedreht(b, 2).pixel, (std::vector<uint8_t>{60, 240, 180, 120, 60, 0}));
}

TEST(Bildpunkte, Weichzeichnen) {
  Bildpunkte b = leeresBild(41, 41, 1);
  b.zeile(20)[20] = 255;
  EXPECT_EQ(weichgezeichnet(grau(4, 1, {9, 9, 9, 9}), 4).pixel, (std::vector<uint8_t>{9, 9, 9, 9}));
  // With a line across the whole width, only the blur between rows changes anything. Radius 8
  // reaches 4 rows in each of three passes, 12 in all, so row 0 stays black.
  for (int x = 0; x < 41; ++x) b.zeile(20)[x] = 255;
  const Bildpunkte weich = weichgezeichnet(b, 8);
  EXPECT_LT(weich.zeile(20)[20], 60);
  EXPECT_GT(weich.zeile(24)[20], 10);
  EXPECT_EQ(weich.zeile(16)[20], weich.zeile(24)[20]);
  EXPECT_EQ(weich.zeile(0)[20], 0);
}

}  // namespace
}  // namespace ostrel
