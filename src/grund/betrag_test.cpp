#include "grund/betrag.h"

#include <gtest/gtest.h>

#include "grund/betrag_faelle.h"

namespace ostrel {
namespace {

TEST(Betrag, IsReadAsItIsWritten) {
  for (const BetragFall& f : betragFaelle()) {
    const auto b = betragLesen(f.text);
    EXPECT_EQ(b ? std::optional(b->wert) : std::nullopt, f.wert) << f.text;
    EXPECT_EQ(b ? b->gruppiert : std::nullopt, f.gruppiert) << f.text;
  }
}

TEST(Betrag, OthersTellWhatCanMeanTwoThings) {
  const Betrag offen = *betragLesen("1,250");
  EXPECT_EQ(offen.mit(',').wert, 1.25);
  EXPECT_EQ(offen.mit('.').wert, 1250);
  EXPECT_EQ(offen.mit('.').stellen, 0);
  EXPECT_EQ(betragLesen("1.234,50")->mit('.').wert, 1234.5) << "nothing to decide";
  const auto aus = [&](const char* text) { return dezimalzeichenAus({offen, *betragLesen(text)}, ','); };
  EXPECT_EQ(aus("12.50"), '.');
  EXPECT_EQ(aus("1,960,466"), '.');
  EXPECT_EQ(aus("7"), ',');
  EXPECT_EQ(aus("3,400"), ',') << "two open ones do not decide each other";
}

}  // namespace
}  // namespace ostrel
