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
  const PdfPoint p{10, 20};
  for (int eigene = 0; eigene < 4; ++eigene) {
    const auto s = seite(100, 200, PdfPageRotation(eigene));
    for (int n = -1; n <= 5; ++n) EXPECT_EQ(p.rotate(n, *s).rotateReverse(n, *s), p);
  }
  const auto quer = seite(792, 612, PdfPageRotation::clockwise90);
  EXPECT_EQ((PdfPoint{0, 0}.rotate(1, *quer)), (PdfPoint{0, 612}));
  EXPECT_EQ((PdfRect{10, 50, 30, 20}.rotate(2, *seite(100, 200, PdfPageRotation::none))), (PdfRect{70, 180, 90, 150}));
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
  const PdfRect r{0, 10, 10, 0};
  EXPECT_TRUE(r.containsPoint({10, 10}));
  EXPECT_FALSE(r.containsPoint({nan, 5}));
  EXPECT_EQ(r.distanceSquaredTo({-3, 14}), 25);
  const PdfRect alle[] = {{5, 9, 20, 1}, {nan, nan, nan, nan}, r};
  EXPECT_EQ(boundingRect(alle), (PdfRect{0, 10, 20, 0}));
  EXPECT_THROW(boundingRect({}), ZustandFehler);
  EXPECT_EQ(text(PdfRect{1, 2.5, 3, 0}), "PdfRect(left: 1.0, top: 2.5, right: 3.0, bottom: 0.0)");
}

}  // namespace
}  // namespace ostrel
