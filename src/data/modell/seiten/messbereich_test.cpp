/*
 * Checks that scale and rectangle change together, that an area for the whole page ignores a
 * shift, and how units are looked up.
 */
#include <gtest/gtest.h>

#include "data/modell/seiten/messbereich.h"

namespace ostrel {
namespace {

TEST(Messbereich, FollowsItsPage) {
  const Messbereich m{.massstab = 100, .bereich = PdfRechteck{10, 20, 30, 40}, .name = "Plan"};
  // Left is 10 * 0.5 + 10 = 15, top 40 * 0.5 + 20 = 40.
  EXPECT_EQ(m.transformiert(0.5, 10, 20), (Messbereich{200, PdfRechteck{15, 30, 25, 40}, "Plan"}));
  EXPECT_EQ(Messbereich{}.verschoben(5, 5), Messbereich{});
  EXPECT_EQ(meterJeEinheit(" CM "), 0.01);
  EXPECT_EQ(meterJeEinheit("Fuß"), std::nullopt);
}

}  // namespace
}  // namespace ostrel
