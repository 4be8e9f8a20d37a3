#include <gtest/gtest.h>

#include "data/modell/text/text_aenderung.h"
#include "grund/text.h"

namespace ostrel {
namespace {

TEST(TextMarken, PartsAndLines) {
  const std::string hoch = "\uE000", tief = "\uE001", ende = "\uE002";
  EXPECT_EQ(markenTeile("m" + hoch + "2" + ende),
            (std::vector<TextTeil>{{TextLage::normal, "m"}, {TextLage::hoch, "2"}}));
  EXPECT_TRUE(markenTeile("").empty());
  EXPECT_EQ(ohneMarken("H" + tief + "2" + ende + "O \uE003"), "H2O \uE003");
  const auto zeilen = markenJeZeile({{"a" + tief + "b", false}, {"c" + ende + "d", true}, {"e", true}});
  EXPECT_EQ(zeilen, (std::vector<ZeileMitEnde>{
                        {"a" + tief + "b" + ende, false}, {tief + "c" + ende + "d", true}, {"e", true}}));
}

// One unit a character; words break after 3 and 6 characters.
std::string umbrochen(std::string_view text, double breite, std::optional<double> erste = {}, bool trennen = false) {
  const Trennstellen stellen = [](std::string_view wort) {
    std::vector<Trennstelle> aus;
    for (const int i : {3, 6})
      if (i < int(utf16Laenge(wort))) aus.push_back({i, wort.find('-') == std::string_view::npos});
    return aus;
  };
  const auto messen = [](std::string_view t) { return double(utf16Laenge(t)); };
  std::string aus;
  for (const auto& [zeile, ende] : umbrechenMitEnde(text, messen, erste, trennen ? stellen : Trennstellen(), breite))
    aus += zeile + (ende ? "|" : "/");
  return aus;
}

TEST(Umbruch, Lines) {
  EXPECT_EQ(umbrochen("", 10), "|");
  EXPECT_EQ(umbrochen("   ", 10), "|");
  EXPECT_EQ(umbrochen("a\n\nb", 10), "a||b|");
  EXPECT_EQ(umbrochen("aa bb cc", 5), "aa bb/cc|");
  EXPECT_EQ(umbrochen("aa bb cc", 5, 2), "aa/bb cc|");
  EXPECT_EQ(umbrochen("aa  bb", 10), "aa  bb|");
  EXPECT_EQ(umbrochen("a vielzulang b", 5), "a/vielzulang/b|");
  EXPECT_EQ(umbrochen("vielzulang", 5), "vielzulang|");
  EXPECT_EQ(umbrochen("x äöüäöüäöü", 9, {}, true), "x äöüäöü-/äöü|");
  EXPECT_EQ(umbrochen("x äöüäöüäöü", 8, {}, true), "x äöü-/äöüäöü|");
  EXPECT_EQ(umbrochen("ab-cdefgh", 4, {}, true), "ab-/cde-/fgh|");
  EXPECT_EQ(umbrochen("abcdefgh", 1, {}, true), "abcdefgh|");
}

TEST(Umbruch, JustifiedWordsAndFonts) {
  EXPECT_EQ(blocksatzPositionen({10, 20, 30}, 0, 100), (std::vector<double>{0, 30, 70}));
  EXPECT_TRUE(winAnsiReicht("Käufer „A“ zahlt 5 €"));
  EXPECT_FALSE(winAnsiReicht("a → b"));
  EXPECT_FALSE(winAnsiReicht("\uE000"));
}

TEST(TextAenderung, WhatCountsAsFormat) {
  EXPECT_FALSE((TextAenderung{.groesse = 12, .farbe = 1}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.fett = false}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.einzugLinks = NAN}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.neu = "m\uE0002"}.mitFormat()));
  EXPECT_FALSE((TextAenderung{.unterstrichen = true}.schriftGeaendert()));
}

}  // namespace
}  // namespace ostrel
