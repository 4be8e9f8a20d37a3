/*
 * Checks how marked text splits into parts and lines, which characters an ordinary font can show,
 * and which changes count as format.
 */
#include <gtest/gtest.h>

#include "data/modell/text/text_aenderung.h"

namespace ostrel {
namespace {

TEST(TextMarken, PartsAndLines) {
  const std::string hoch = "\uE000", tief = "\uE001", ende = "\uE002";
  EXPECT_EQ(markenTeile("m" + hoch + "2" + ende),
            (std::vector<TextTeil>{{TextLage::normal, "m"}, {TextLage::hoch, "2"}}));
  EXPECT_TRUE(markenTeile("").empty());
  EXPECT_EQ(ohneMarken("H" + tief + "2" + ende + "O \uE003"), "H2O \uE003");
  // A mark still open at the end of a line is closed there and opened again in the next, so each
  // line can stand alone.
  const auto zeilen = markenJeZeile({{"a" + tief + "b", false}, {"c" + ende + "d", true}, {"e", true}});
  EXPECT_EQ(zeilen, (std::vector<ZeileMitEnde>{
                        {"a" + tief + "b" + ende, false}, {tief + "c" + ende + "d", true}, {"e", true}}));
}

TEST(TextAenderung, OrdinaryFonts) {
  EXPECT_TRUE(winAnsiReicht("Käufer „A“ zahlt 5 €"));
  EXPECT_FALSE(winAnsiReicht("a → b"));
  EXPECT_FALSE(winAnsiReicht("\uE000"));
}

TEST(TextAenderung, WhatCountsAsFormat) {
  EXPECT_FALSE((TextAenderung{.groesse = 12, .farbe = 1}.mitFormat()));
  // An optional that holds false is still set: taking bold away is a change.
  EXPECT_TRUE((TextAenderung{.fett = false}.mitFormat()));
  // NaN differs from 0, so it counts as an indent.
  EXPECT_TRUE((TextAenderung{.einzugLinks = NAN}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.neu = "m\uE0002"}.mitFormat()));
  EXPECT_FALSE((TextAenderung{.unterstrichen = true}.schriftGeaendert()));
}

}  // namespace
}  // namespace ostrel
