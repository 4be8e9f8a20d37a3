/*
 * Paints synthetic sheets and checks what zeigtCode answers for them. Each test starts from the
 * pale sheet of blatt, has malen draw dark rectangles on it and asks zeigtCode: pictures with
 * codes must be found in all four quarter turns, ruled lines and dashes must not.
 */
#include "data/bilder/codesuche.h"

#include <gtest/gtest.h>

#include "data/bilder/barcode_bild.h"

using namespace ostrel;

namespace {

Bildpunkte blatt() {
  Bildpunkte b = leeresBild(800, 600, 3);
  std::ranges::fill(b.pixel, uint8_t(250));
  return b;
}
// Both edges are rounded, not the width, so bars that touch in the input touch in the pixels too:
// a bar from 300.4 that is 2.6 wide fills columns 300 to 302, and one that begins at 303.0 goes on
// at 303.
void malen(Bildpunkte& b, double x, double y, const std::vector<Balken>& balken) {
  for (const Balken& k : balken)
    for (int py = int(std::lround(y + k.y)); py < int(std::lround(y + k.y + k.h)); ++py)
      for (int px = int(std::lround(x + k.x)); px < int(std::lround(x + k.x + k.b)); ++px)
        std::fill_n(b.zeile(py) + ptrdiff_t(px) * 3, 3, uint8_t(20));
}

}  // namespace

TEST(Codesuche, FindsCodesHoweverTheyAreTurned) {
  const auto erwarten = [](const Bildpunkte& b, const std::string& was) {
    for (int viertel = 0; viertel < 4; ++viertel) EXPECT_TRUE(zeigtCode(gedreht(b, viertel))) << was << viertel;
  };
  for (const char* art : {"qr", "dataMatrix", "code128"})
    for (const double breite : {150.0, 290.0}) {
      Bildpunkte b = blatt();
      malen(b, 300.4, 200.7, codeBalken("Ada Lovelace", art, breite * (art[0] == 'c' ? 2.2 : 1), breite));
      erwarten(b, art + std::to_string(breite));
    }
  // Of a PDF417 code: the start, and words of eight runs that differ from row to row.
  Bildpunkte b = blatt();
  for (int reihe = 0; reihe < 6; ++reihe) {
    std::vector<Balken> balken;
    double x = 0;
    for (const std::string_view wort : {"81111113", reihe % 2 ? "51111125" : "31111136", "41111144", "21231512"})
      for (size_t i = 0; i < wort.size(); ++i) {
        // A digit is the width of a run in units of 2.6 pixels, so "8" gives 20.8. Runs at even
        // places are bars, those at odd places are gaps that only move x on.
        const double breit = 2.6 * (wort[i] - '0');
        if (i % 2 == 0) balken.push_back({x, 0, breit, 8});
        x += breit;
      }
    malen(b, 100, 100 + 8 * reihe, balken);
  }
  erwarten(b, "PDF417");
}

TEST(Codesuche, TablesAndDashedFramesAreNone) {
  Bildpunkte b = blatt();
  std::vector<Balken> linien;
  // The horizontal lines are 362 long because the last vertical one starts at 12 * 30 = 360 and is
  // 2 wide: the grid closes flush at its right side.
  for (int i = 0; i <= 12; ++i) {
    linien.push_back({i * 30.0, 0, 2, 300});
    linien.push_back({0, i * 25.0, 362, 2});
    for (int k = 0; k < 40; ++k) linien.push_back({400 + k * 6.0, i * 25.0, 3, 3});
  }
  malen(b, 50, 50, linien);
  EXPECT_FALSE(zeigtCode(b));
  EXPECT_FALSE(zeigtCode(blatt()));
}
