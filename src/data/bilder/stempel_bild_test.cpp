/*
 * Puts one dark pixel on a white page and checks the size and transparency of the stamp cut from
 * it.
 */
#include "data/bilder/stempel_bild.h"

#include <gtest/gtest.h>

#include "data/bilder/bild_sicher.h"

using namespace ostrel;

TEST(StempelBild, IsCutToWhatStandsOnThePaper) {
  Bildpunkte blatt = leeresBild(1000, 800, 4);
  std::fill(blatt.pixel.begin(), blatt.pixel.end(), uint8_t(255));
  EXPECT_FALSE(stempelAusPixeln(blatt));
  std::fill_n(blatt.zeile(100) + 400, 3, uint8_t(240));  // still paper
  // Three bytes are the colour of the pixel at 50, 50. With 5 pixels of margin the cut runs from
  // 45 to 55, which is 11 each way.
  std::fill_n(blatt.zeile(50) + 200, 3, uint8_t(0));
  const auto bild = bildSicherDekodieren(*stempelAusPixeln(blatt));
  ASSERT_TRUE(bild);
  EXPECT_EQ(bild->breite, 11);
  EXPECT_EQ(bild->hoehe, 11);
  EXPECT_EQ(bild->zeile(5)[5 * 4 + 3], 255);
  EXPECT_EQ(bild->zeile(0)[3], 0);
  EXPECT_EQ(bildSicherDekodieren(*stempelAusPixeln(blatt, false))->zeile(0)[3], 255);
  EXPECT_FALSE(stempelPngAusBild(Bytes(std::string("kein Bild"))));
}
