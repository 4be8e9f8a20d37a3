/*
 * Checks which target wins when several are in reach, what each kind of annotation offers for
 * snapping, and how angles and frames are constrained. Most tests build a FangGeometrie and pass
 * it to fangen() with the options in AN. As gleich() changes no point, page and screen coordinates
 * are the same here.
 */
#include "data/modell/anmerkungen/einrasten.h"

#include <gtest/gtest.h>

#include <ctime>

namespace ostrel {
namespace {

const FangOptionen AN{.an = true};

PdfPunkt gleich(PdfPunkt p) { return p; }

TEST(Fangen, Vorrang) {
  // Two lines that cross at (100, 100).
  const FangGeometrie g = fangGeometrie({}, gleich, {{{0, 100}, {200, 100}}, {{100, 0}, {100, 180}}});
  // A grid of 50, an upright guide at x = 10 and a level one at y = 103 compete with the lines.
  const auto bei = [&](PdfPunkt p, FangOptionen o = AN) { return fangen(p, &g, o, 50, {10}, {103}); };
  // The endpoint (0, 100) is 3.6 away and beats both guides, which are in reach too.
  EXPECT_EQ(bei({3, 98})->art, FangArt::endpunkt);
  EXPECT_EQ(bei({97, 97})->ort, (PdfPunkt{100, 100}));
  // The upright line has its middle at (100, 90), 2 away; the crossing is 12 away.
  EXPECT_EQ(bei({100, 88})->art, FangArt::mittelpunkt);
  EXPECT_EQ(bei({60, 95})->art, FangArt::kante);
  EXPECT_EQ(bei({60, 95})->ort, (PdfPunkt{60, 100}));
  EXPECT_EQ(bei({8, 52})->art, FangArt::hilfslinie);  // guide in x, grid in y
  EXPECT_EQ(bei({8, 52})->ort, (PdfPunkt{10, 50}));
  EXPECT_EQ(bei({155, 25})->art, FangArt::gitter);
  // Only x = 150 is near, while the next level grid line is 25 away, so there is no grid crossing
  // to snap to.
  EXPECT_FALSE(bei({155, 25}, {.an = true, .nurGitterSchnitt = true}));
  EXPECT_FALSE(bei({3, 98}, {}));
  EXPECT_FALSE(fangen({11, 11}, nullptr, AN, 10));  // the grid is too fine for the threshold
}

TEST(Fangen, SpaetereArtGewinntBeiGleichemAbstand) {
  FangGeometrie g;
  g.endpunkte = {{0, 0}};
  g.mitten = {{16, 0}};
  // Both points are exactly 8 away, so the order of the kinds decides.
  EXPECT_EQ(fangen({8, 0}, &g, AN)->art, FangArt::mittelpunkt);
  g.zentren = {{8, 8}};
  EXPECT_EQ(fangen({8, 0}, &g, AN)->art, FangArt::zentriert);
  // The endpoint is now slightly more than 8 away and thus just out of reach.
  EXPECT_FALSE(fangen({8, 0.1}, &g, {.an = true, .mittelpunkt = false, .zentriert = false}));
}

TEST(Fangen, GeometrieJeArt) {
  struct Fall {
    AnmerkungsArt art;
    std::vector<PdfPunkt> punkte;
    size_t endpunkte, mitten, zentren, strecken;
  };
  using enum AnmerkungsArt;
  // The repeated last point of the streckenzug counts as an endpoint but adds no segment. The
  // ellipse has its four outermost points and 32 chords without middles, and the legende has four
  // corners plus its tip.
  const Fall faelle[] = {
      {linie, {{0, 0}, {10, 0}}, 2, 1, 0, 1},
      {vieleck, {{0, 0}, {10, 0}, {5, 5}}, 3, 3, 1, 3},
      {streckenzug, {{0, 0}, {10, 0}, {10, 0}}, 3, 1, 0, 1},
      {ellipse, {{0, 0}, {10, 10}}, 4, 0, 1, 32},
      {legende, {{0, 0}, {100, 100}}, 5, 4, 1, 4},
      {bild, {{0, 10}, {10, 0}}, 4, 4, 1, 4},
      {notiz, {{0, 0}}, 0, 0, 0, 0},
  };
  for (const Fall& f : faelle) {
    const FangGeometrie g = fangGeometrie({neueAnmerkung({.art = f.art, .punkte = f.punkte, .breite = 1})}, gleich, {});
    EXPECT_EQ(g.endpunkte.size(), f.endpunkte) << nameVon(f.art);
    EXPECT_EQ(g.mitten.size(), f.mitten) << nameVon(f.art);
    EXPECT_EQ(g.zentren.size(), f.zentren) << nameVon(f.art);
    EXPECT_EQ(g.strecken.size(), f.strecken) << nameVon(f.art);
  }
}

TEST(Fangen, BleibtSchnellImGedraenge) {
  // 10,000 lines, all of them close to the pointer.
  std::vector<Strecke> linien;
  for (int i = 0; i < 10'000; ++i) linien.push_back({{i * 0.001, -500}, {5 - i * 0.0003, 500}});
  const FangGeometrie g = fangGeometrie({}, gleich, linien);
  // Processor time, so that other programs on the machine disturb the measurement less.
  const std::clock_t start = std::clock();
  EXPECT_TRUE(fangen({4, 3}, &g, AN));
  EXPECT_LT(1000 * (std::clock() - start) / CLOCKS_PER_SEC, 200);  // some milliseconds, usually
}

TEST(Einrasten, Winkel) {
  const PdfPunkt p =
      winkelEingerastet({10, 10}, {10 + 100 * std::cos(44 * M_PI / 180), 10 + 100 * std::sin(44 * M_PI / 180)});
  // 44 degrees is rounded to 45, and the length of 100 is kept.
  EXPECT_NEAR(p.x - 10, 100 * std::sqrt(0.5), 1e-9);
  EXPECT_NEAR(p.y - 10, 100 * std::sqrt(0.5), 1e-9);
  // About 95.7 degrees becomes 90, and x has to be exactly 0, without a rounding remainder.
  EXPECT_EQ(winkelEingerastet({0, 0}, {-1, 10}).x, 0);
  EXPECT_EQ(winkelEingerastet({3, 4}, {3, 4}), (PdfPunkt{3, 4}));
}

TEST(Einrasten, Rahmen) {
  EXPECT_EQ(rahmenAufgezogen({0, 0}, {30, -10}, true, false)[1], (PdfPunkt{30, -30}));
  EXPECT_EQ(rahmenAufgezogen({0, 0}, {30, -10}, true, true)[0], (PdfPunkt{-30, 30}));
}

}  // namespace
}  // namespace ostrel
