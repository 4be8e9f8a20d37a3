/*
 * Checks that turning and turning back cancel out, that turned pages swap their sides, and that
 * rectangles are joined without regard to NaN. The pages are made from sizes alone, with no
 * document behind them.
 */
#include "engine/werte.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/seite_pdfium.h"

namespace ostrel {
namespace {

std::shared_ptr<const PdfPage> seite(double breit, double hoch, PdfPageRotation drehung) {
  return std::make_shared<PdfPagePdfium>(std::weak_ptr<PdfDocument>(), 1, PdfPagePdfium::Mass{breit, hoch, drehung, {}},
                                         true);
}

TEST(Werte, DrehenUndZurueckdrehen) {
  const PdfPunkt p{10, 20};
  for (int eigene = 0; eigene < 4; ++eigene) {
    const auto s = seite(100, 200, PdfPageRotation(eigene));
    // The counts run below zero and past a full turn, so that the reduction to four cases is
    // tested too.
    for (int n = -1; n <= 5; ++n) EXPECT_EQ(rotateReverse(rotate(p, n, *s), n, *s), p);
  }
  const auto quer = seite(792, 612, PdfPageRotation::clockwise90);
  // The page has an odd turn of its own, so its displayed height of 612 is the unrotated width: y
  // becomes 612 - 0.
  EXPECT_EQ(rotate({0, 0}, 1, *quer), (PdfPunkt{0, 612}));
}

TEST(Werte, GedrehteSeitenWechselnDieSeiten) {
  const auto s = seite(612, 792, PdfPageRotation::none);
  const auto viertel = s->rotatedBy(PdfPageRotation::clockwise90);
  EXPECT_EQ(viertel->width(), 792);
  const auto halb = viertel->rotatedBy(PdfPageRotation::clockwise90);
  EXPECT_EQ(halb->rotation(), PdfPageRotation::clockwise180);
  EXPECT_EQ(halb->width(), 612);
  EXPECT_EQ(std::dynamic_pointer_cast<const PdfPageRotated>(halb)->basePage, s);  // proxies do not pile up
  EXPECT_EQ(s->rotatedTo(PdfPageRotation::none), s);
}

TEST(Werte, Umfassen) {
  const double nan = std::nan("");
  // The NaN stands in the middle: it must neither replace what came before nor block what follows.
  const PdfRechteck alle[] = {{5, 1, 20, 9}, {nan, nan, nan, nan}, {0, 0, 10, 10}};
  EXPECT_EQ(boundingRect(alle), (PdfRechteck{0, 0, 20, 10}));
  EXPECT_THROW(boundingRect({}), ZustandFehler);
}

}  // namespace
}  // namespace ostrel
