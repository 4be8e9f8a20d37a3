/*
 * Paints short content streams on a small white image and compares the colours of three pixels,
 * and after each painting checks that the cairo context is still free of errors. One test covers
 * ordinary operators, the other numbers and syntax that must not stop later painting.
 */
#include "widgets/malen/inhalt_maler.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include <array>
#include <memory>

namespace ostrel {
namespace {

// With the usual box of 10 units, one unit is 4 pixels, so whole coordinates fall on pixel borders
// and the colours stay unmixed.
constexpr int KANTE = 40;

// The middle, the left edge and a corner of what is painted: "rot", "weiss" …
std::string gemalt(const std::string& inhalt, PdfRechteck kasten = {0, 0, 10, 10}) {
  const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> flaeche(
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, KANTE, KANTE), cairo_surface_destroy);
  const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> c(cairo_create(flaeche.get()), cairo_destroy);
  cairo_set_source_rgb(c.get(), 1, 1, 1);
  cairo_paint(c.get());
  inhaltMalen(c.get(), {0, 0, KANTE, KANTE}, {inhalt, kasten});
  EXPECT_EQ(cairo_status(c.get()), CAIRO_STATUS_SUCCESS) << inhalt;
  cairo_surface_flush(flaeche.get());
  std::string aus;
  for (const auto& [x, y] : {std::pair{KANTE / 2, KANTE / 2}, {1, KANTE / 2}, {1, 1}}) {
    const auto* zeile = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(flaeche.get()) +
                                                          y * cairo_image_surface_get_stride(flaeche.get()));
    // The upper byte of an RGB24 pixel is unused and may hold anything, so it is masked out.
    const uint32_t farbe = zeile[x] & 0xFFFFFF;
    aus += farbe == 0xFF0000 ? "rot " : farbe == 0xFFFFFF ? "weiss " : farbe == 0 ? "schwarz " : "? ";
  }
  return aus;
}

TEST(InhaltMalen, LinesAreasAndSigns) {
  // The frame's line is 2 units wide but lies half outside the clip, which leaves 4 black pixels
  // at the edge.
  EXPECT_EQ(gemalt("1 0 0 rg 2 2 6 6 re f 0 G 2 w 0 0 10 10 re S"), "rot schwarz schwarz ");
  EXPECT_EQ(gemalt("q 0 0 1 rg Q q 2 0 0 2 0 0 cm 0 1 1 0 k 1 1 3 3 re f Q"), "rot weiss weiss ");
  EXPECT_EQ(gemalt("BT 1 0 0 rg /ZaDb 10 Tf 1.2 1.5 Td (n) Tj ET"), "rot weiss weiss ") << "a square";
  // The clip ends at 5 units, which is pixel 20, so the middle pixel is the first one outside it.
  EXPECT_EQ(gemalt("1 0 0 rg 0 0 5 10 re W n 0 0 10 10 re f"), "weiss rot rot ") << "clipped";
}

// What no canvas can take must not end the painting of the page.
TEST(InhaltMalen, HostileNumbers) {
  const std::string danach = " 1 0 0 rg 2 2 6 6 re f";
  for (const char* inhalt :
       {"0 0 0 0 0 0 cm", "0.00000001 0 0 0.00000001 0 0 cm", "99999999999999999999999999999999999999999 w",
        "[0 0] 0 d", "[-1 99999999999999999999] -5 d",
        "BT /ZaDb 0 Tf (4) Tj /ZaDb 9999999 Tf (4) Tj 0 0 0 0 0 0 Tm (4) Tj ET", "Q Q Q ET", "v c l h", "(", "<< /a"})
    gemalt(inhalt + danach);
  // The refused matrix and the surplus Q leave the mapping as it was, so the square lands in its
  // usual place.
  EXPECT_EQ(gemalt("0 0 0 0 0 0 cm Q" + danach), "rot weiss weiss ");
  EXPECT_EQ(gemalt(danach, {0, 0, 0, 10}), "weiss weiss weiss ");
  EXPECT_EQ(gemalt(danach, {0, 0, 1e300, 1e300}), "weiss weiss weiss ");
}

}  // namespace
}  // namespace ostrel
