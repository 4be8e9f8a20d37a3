/*
 * Draws pages whose skew, ink and paper are known and checks what the page functions make of them.
 * For the skew, level lines are turned by a known angle and the opposite angle is expected back,
 * also with dark edges and on sideways sheets. The modes of `pixelAufbereiten` are compared with
 * levels that follow from their thresholds, and the last page goes through `seiteAufbereiten` into
 * black and white bits.
 */
#include "data/bilder/seite_gerade.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "data/bilder/jpeg.h"

namespace ostrel {
namespace {

// Black lines on white, as pixels of four bytes, descending to the right by `winkel`.
std::vector<uint8_t> zeilen(int breite, int hoehe, double winkel) {
  Bildpunkte b{breite, hoehe, 1, std::vector<uint8_t>(size_t(breite) * size_t(hoehe), 255)};
  for (int y = hoehe / 8; y < hoehe * 7 / 8; ++y)
    if (y % 40 < 12)
      for (int x = breite / 8; x < breite * 7 / 8; ++x) b.zeile(y)[x] = 0;
  b = geradeDrehen(b, winkel);
  std::vector<uint8_t> aus;
  for (const uint8_t v : b.pixel) aus.insert(aus.end(), {v, v, v, 255});
  return aus;
}

TEST(SeiteGerade, SchraegeSeitenWerdenGerade) {
  // The second size is wider than the 1200 pixels of the probe, so its angle is measured on a
  // reduced copy.
  for (const auto& [breite, hoehe] : {std::pair(800, 1100), std::pair(1654, 1170)}) {
    for (const double winkel : {-4.5, -0.4, 0.0, 3.0}) {
      SCOPED_TRACE(winkel);
      const GeradesBild g = seiteGeradeRechnen(zeilen(breite, hoehe, winkel), breite, hoehe);
      EXPECT_NEAR(g.winkel, -winkel, 0.15);
      // A page less than 0.15 degrees off gets no new picture. Of these angles that is 0.0 alone:
      // -0.4 stays above the limit even if the estimate is 0.15 out.
      ASSERT_EQ(g.jpeg.has_value(), std::abs(winkel) > 0.15);
      if (!g.jpeg) continue;
      const auto bild = jpegLesen(*g.jpeg);
      ASSERT_TRUE(bild);
      EXPECT_EQ(std::pair(bild->breite, bild->hoehe), std::pair(breite, hoehe));
      EXPECT_GT(bild->pixel[0], 250);  // the corners are white
      EXPECT_GT(bild->pixel.back(), 250);
      // Rows are white or black again, but for the edges of the lines.
      int gemischt = 0;
      for (int y = hoehe / 4; y < hoehe * 3 / 4; ++y) {
        const auto dunkel = [&](int x) { return bild->zeile(y)[x * 3] < 128; };
        gemischt += dunkel(breite / 4) != dunkel(breite * 3 / 4);
      }
      EXPECT_LT(gemischt, hoehe / 40);
    }
  }
  const std::vector<uint8_t> leer(400 * 400 * 4, 255);
  EXPECT_EQ(seiteGeradeRechnen(leer, 400, 400).winkel, 0);
}

// A drawing has few lines, and beside the paper the scanner shows its dark lid.
TEST(SeiteGerade, DunklerRandIstKeineZeile) {
  constexpr int B = 1200, H = 850;
  Bildpunkte b{B, H, 1, std::vector<uint8_t>(size_t(B) * H, 230)};
  for (const int y : {200, 420, 600})
    for (int x = 150; x < 1000; ++x) b.zeile(y)[x] = b.zeile(y + 1)[x] = 40;
  b = geradeDrehen(b, 1.4);
  for (int y = 0; y < H; ++y)
    for (int x = 0; x < B; ++x) {
      // At the left edge `u` is about -14.7, so the lid covers the top 15 rows there; at the right
      // edge it covers the bottom ones instead.
      const double t = 1.4 * std::numbers::pi / 180, u = (x - B / 2) * t;  // about as the corners lie
      if (y < -u || y > H - u) b.zeile(y)[x] = 60;
    }
  const double winkel = schraeglageSchaetzen(b.pixel, B, H);
  EXPECT_NEAR(std::fabs(winkel), 1.4, 0.2);
}

TEST(SeiteGerade, SeitlichEingezogeneBlaetter) {
  for (const double winkel : {-3.0, 0.0, 1.2}) {
    // A quarter turn leaves the skew as it was. The estimate has to come from the direction in
    // which the dark points lie more densely in rows.
    const Bildpunkte blatt = gedreht({800, 1100, 4, zeilen(800, 1100, winkel)}, 1);
    EXPECT_NEAR(seiteGeradeRechnen(blatt.pixel, blatt.breite, blatt.hoehe).winkel, -winkel, 0.15);
  }
}

TEST(SeiteGerade, WinzigeBilder) {
  // A side of 1 is copied as it is, and 2 by 2 is the smallest picture that is mixed. At 90
  // degrees much of a long, narrow picture comes from outside the old one and has to be filled
  // with white.
  for (const auto& [breite, hoehe] : {std::pair(1, 1), {1, 900}, {900, 1}, {2, 2}, {3, 700}})
    for (const double winkel : {-5.0, 0.2, 90.0})
      EXPECT_EQ(geradeDrehen({breite, hoehe, 4, std::vector<uint8_t>(size_t(breite * hoehe) * 4, 255)}, winkel).pixel,
                std::vector<uint8_t>(size_t(breite * hoehe) * 4, 255));
}

TEST(SeiteGerade, Aufbereiten) {
  const auto nach = [](std::vector<uint8_t> pixel, const char* modus) {
    pixelAufbereiten(pixel, modus);
    return pixel;
  };
  using V = std::vector<uint8_t>;
  // Alpha stays, and so does the fifth byte, which is no whole pixel.
  EXPECT_EQ(nach({10, 20, 30, 7, 9}, "umkehren"), (V{245, 235, 225, 7, 9}));
  EXPECT_EQ(nach({0, 0, 255, 7, 9}, "grau"), (V{76, 76, 76, 7, 9}));
  EXPECT_EQ(nach({50, 50, 50, 1, 200, 200, 200, 1}, "sw"), (V{0, 0, 0, 1, 255, 255, 255, 1}));
  // With one level there is nothing to split, so the threshold lies 40 from the mean, towards the
  // middle: 160 here, which leaves 200 white, and 140 for the next, which makes 100 black.
  EXPECT_EQ(nach({200, 200, 200, 1}, "sw"), (V{255, 255, 255, 1}));  // one level alone
  EXPECT_EQ(nach({100, 100, 100, 1}, "sw"), (V{0, 0, 0, 1}));
  EXPECT_EQ(nach({240, 240, 240, 1, 248, 248, 248, 1}, "sw"), (V{255, 255, 255, 1, 255, 255, 255, 1}));  // bare paper
  V blatt;  // a note in pencil on a back page
  // The best split falls within the grain, whose halves are only about 10 apart, so the threshold
  // becomes the mean less 40, about 195. The five pixels of 150 lie below it.
  for (int i = 0; i < 5000; ++i) blatt.insert(blatt.end(), 4, uint8_t(i % 1000 == 0 ? 150 : 226 + i % 20));
  const V notiz = nach(blatt, "sw");
  EXPECT_EQ(std::ranges::count(notiz, 0), 5 * 3);
  V seite, soll;
  // The 5 % level is 60 and the 70 % level 180, so 140 becomes (140 - 60) * 255 / 120 = 170.
  for (const auto& [mal, alt, neu] : {std::tuple(10, 60, 0), {50, 140, 170}, {40, 180, 255}})
    for (int i = 0; i < mal; ++i) {
      seite.insert(seite.end(), 4, uint8_t(alt));
      soll.insert(soll.end(), {uint8_t(neu), uint8_t(neu), uint8_t(neu), uint8_t(alt)});
    }
  EXPECT_EQ(nach(seite, "kontrast"), soll);
  V wenig;  // a few letters on grainy paper
  // Letters are 2 % of the pixels, so the 5 % level is 211, in the paper. Taken as black it would
  // blacken the palest grain; the level of half the ink, 60, is used instead, and 210 becomes 225.
  for (int i = 0; i < 1000; ++i) wenig.insert(wenig.end(), 4, uint8_t(i % 50 == 0 ? 60 : 210 + i % 30));
  const V lesbar = nach(wenig, "kontrast");
  for (size_t i = 0; i < lesbar.size(); i += 4) EXPECT_TRUE(wenig[i] == 60 ? lesbar[i] < 10 : lesbar[i] > 220);
  V chamois;  // yellowed paper is white then, not yellow
  for (int i = 0; i < 100; ++i) {
    // The paper's brightness is 224. Each channel is scaled to that first, blue by 224 / 190, so
    // that all three end at 255.
    const V punkt = i < 20 ? V{30, 30, 30, 255} : V{190, 225, 235, 255};
    chamois.insert(chamois.end(), punkt.begin(), punkt.end());
  }
  const V geweisst = nach(chamois, "kontrast");
  for (size_t i = 0; i < geweisst.size(); i += 4)
    for (size_t k = 0; k < 3; ++k) EXPECT_TRUE(i < 80 ? geweisst[i + k] < 10 : geweisst[i + k] == 255) << i;
  // The two levels are 15 apart, and a range has to be wider than that to be stretched.
  const V flau{100, 100, 100, 0, 115, 115, 115, 0};
  EXPECT_EQ(nach(flau, "kontrast"), flau);
}

// A witness has signed in pencil on a page full of print; the head of a table is as grey as that.
TEST(SeiteGerade, BleistiftBleibtSchwarzweiss) {
  constexpr int B = 1800, H = 400;
  std::vector<uint8_t> seite(size_t(B) * H * 4, 245);
  const auto kasten = [&](int links, int oben, int breite, int hoehe, uint8_t wert) {
    for (int y = oben; y < oben + hoehe; ++y)
      for (int x = links; x < links + breite; ++x) std::fill_n(seite.begin() + (y * B + x) * 4, 4, wert);
  };
  for (int y = 20; y < 180; y += 20) kasten(100, y, 1600, 8, 20);
  kasten(100, 200, 400, 60, 175);
  kasten(110, 220, 200, 8, 20);
  for (int x = 900; x < 1100; x += 20) kasten(x, 300, 4, 30, 175);
  // The threshold for the whole page falls at the print's 20, so pencil and table head, both 175,
  // would turn white. Only the pencil strokes are thin enough to be kept as pale writing.
  const GeradesBild neu = seiteAufbereiten(seite, B, H, "sw");
  ASSERT_TRUE(neu.jpeg && neu.zweifarbig);
  const auto schwarz = [&](int x, int y) { return !(neu.jpeg->data()[size_t(y * (B / 8) + x / 8)] & (128 >> x % 8)); };
  for (int x = 900; x < 1100; x += 20) EXPECT_TRUE(schwarz(x + 1, 310) && !schwarz(x + 10, 310)) << x;
  EXPECT_TRUE(schwarz(200, 224));
  for (const int x : {101, 300, 498}) EXPECT_FALSE(schwarz(x, 201) || schwarz(x, 240) || schwarz(x, 258)) << x;
}

}  // namespace
}  // namespace ostrel
