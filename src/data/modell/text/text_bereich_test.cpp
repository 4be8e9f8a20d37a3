/*
 * Checks the ranges for raised and lowered text, from sorting to switching, and then how a
 * paragraph's lines are joined, its blanks restored from gaps and its alignment recognised.
 */
#include "data/modell/text/text_bereich.h"

#include <gtest/gtest.h>

#include "data/modell/text/absatz.h"

namespace ostrel {
namespace {

constexpr TextLage H = TextLage::hoch, T = TextLage::tief;

TEST(TextBereiche, Ordnen) {
  EXPECT_EQ(bereicheOrdnen({{2, 6, H}, {0, 3, H}}, 9), (TextBereiche{{0, 6, H}}));
  EXPECT_EQ(bereicheOrdnen({{0, 6, H}, {2, 4, T}}, 9), (TextBereiche{{0, 2, H}, {2, 4, T}}));
  EXPECT_EQ(bereicheOrdnen({{1, 3, H}, {1, 4, T}}, 9), (TextBereiche{{1, 4, T}}));
  // {-5,2} is cut to {0,2} and joins {2,3}; {7,7} is cut to an empty range and goes.
  EXPECT_EQ(bereicheOrdnen({{-5, 2, H}, {2, 3, H}, {5, 99, T}, {7, 7, H}}, 6), (TextBereiche{{0, 3, H}, {5, 6, T}}));
}

TEST(TextBereiche, MarkenHinUndZurueck) {
  // The emoji takes two UTF-16 units, which puts the second "2" at 7.
  const std::string text = "m2 😀 H2O";
  const TextBereiche bereiche{{1, 2, H}, {7, 8, T}};
  const std::string markiert = mitMarken(text, bereiche);
  EXPECT_EQ(markiert, "m\uE0002\uE002 😀 H\uE0012\uE002O");
  EXPECT_EQ(markenLesen(markiert), std::pair(text, bereiche));
  EXPECT_EQ(mitMarken(text, {}), text);
}

TEST(TextBereiche, FolgenDemText) {
  struct Fall {
    const char *alt, *neu;
    TextBereich vorher;
    TextBereiche nachher;
  };
  // Text typed inside a range widens it; typed at its start or end it stays outside. What replaces
  // the tail of a range is not raised either. Among equal letters the last one counts as deleted.
  const Fall faelle[] = {
      {"abcdef", "abcXdef", {1, 5, H}, {{1, 6, H}}}, {"abc", "abcd", {0, 3, H}, {{0, 3, H}}},
      {"abc", "Xabc", {0, 3, H}, {{1, 4, H}}},       {"abcdef", "af", {2, 4, H}, {}},
      {"abcdef", "abXef", {0, 3, H}, {{0, 2, H}}},   {"aaa", "aa", {0, 3, H}, {{0, 2, H}}},
  };
  for (const Fall& f : faelle) EXPECT_EQ(bereicheNachziehen(f.alt, f.neu, {f.vorher}), f.nachher) << f.alt << f.neu;
}

TEST(TextBereiche, Umschalten) {
  EXPECT_EQ(lageUmschalten({{0, 6, H}}, 2, 4, H, 9), (TextBereiche{{0, 2, H}, {4, 6, H}}));
  EXPECT_EQ(lageUmschalten({{0, 3, T}}, 2, 5, H, 9), (TextBereiche{{0, 2, T}, {2, 5, H}}));
  EXPECT_EQ(lageUmschalten({{0, 3, T}}, 2, 2, H, 9), (TextBereiche{{0, 3, T}}));
}

TEST(Absatz, Verbinden) {
  EXPECT_EQ(absatzVerbinden({"Zusam-", "", "menarbeit "}), "Zusammenarbeit");
  // A hyphen before a capital belongs to the word and stays.
  EXPECT_EQ(absatzVerbinden({"Nord-", "Süd"}), "Nord-Süd");
  EXPECT_EQ(absatzVerbinden({"groß\u00AD", "ößer\x02", "er"}), "großößerer");
  EXPECT_EQ(absatzVerbinden({"a", "b"}), "a b");
}

TEST(Absatz, Leerzeichen) {
  // The characters come out of reading order, b before a; `luecke` is the gap between a's right
  // edge and b's left one.
  const auto gesetzt = [](double luecke) {
    return std::vector<TextZeichen>{{'b', 10, 10 + luecke, 20 + luecke}, {' ', 10, 10, 12}, {'a', 10, 0, 10}};
  };
  EXPECT_EQ(leerzeichenAusAbstaenden(" a b ", gesetzt(3 * 2.78)), "a   b");
  // However wide the gap, no more than 12 blanks come of it.
  EXPECT_EQ(leerzeichenAusAbstaenden("a b", gesetzt(1000)), "a" + std::string(12, ' ') + "b");
  EXPECT_EQ(leerzeichenAusAbstaenden("a b", gesetzt(3)), "a b");
  EXPECT_EQ(leerzeichenAusAbstaenden("a b", gesetzt(6), true), "a b") << "typewriters have wide blanks";
  // Without a blank in the text there is none to widen; the next two texts do not match the
  // characters and stay as they are.
  EXPECT_EQ(leerzeichenAusAbstaenden("ab", gesetzt(1000)), "ab");
  EXPECT_EQ(leerzeichenAusAbstaenden("a  c", gesetzt(1000)), "a  c");
  EXPECT_EQ(leerzeichenAusAbstaenden("a b c", gesetzt(1000)), "a b c");
}

TEST(Absatz, Ausrichtung) {
  // Only left and right edges vary; the heights are the same for each line.
  const auto erkannt = [](std::vector<std::pair<double, double>> kanten) {
    std::vector<PdfRechteck> zeilen;
    for (const auto& [l, r] : kanten) zeilen.push_back({l, 0, r, 10});
    return ausrichtungErkennen(zeilen);
  };
  // The first line may be indented and the last one short; 100 and 100.5 count as the same edge.
  EXPECT_EQ(erkannt({{10, 100}, {0, 100.5}, {0, 40}}), TextAusrichtung::block);
  EXPECT_EQ(erkannt({{0, 100}, {0, 100}}), TextAusrichtung::links);
  EXPECT_EQ(erkannt({{20, 100}, {0, 100}}), TextAusrichtung::rechts);
  EXPECT_EQ(erkannt({{20, 80}, {0, 100}}), TextAusrichtung::zentriert);
  EXPECT_EQ(erkannt({{20, 100}, {0, 100}, {70, 97}}), TextAusrichtung::rechts) << "a blank ends the paragraph";
  // Neither the edges nor the middles, 45 and 50, agree, which leaves left.
  EXPECT_EQ(erkannt({{20, 70}, {0, 100}}), TextAusrichtung::links);
}

}  // namespace
}  // namespace ostrel
