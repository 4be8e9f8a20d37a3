/*
 * Pins down what the other files rely on in Muster: positions counted in UTF-16 units, its
 * character classes and options, empty matches, an exception for patterns that are broken or run
 * away, and quoting of plain text.
 */
#include "grund/muster.h"

#include <gtest/gtest.h>

#include "grund/text.h"

namespace ostrel {
namespace {

TEST(Muster, PositionenZaehlenUtf16) {
  // The emoji takes two units, 1 and 2, so "b" begins at 3. The optional (x) takes no part and
  // stays empty, yet keeps its place among the groups.
  const auto t = Muster("(b)(x)?(c)").suchen(u"a😀bc");
  ASSERT_TRUE(t);
  EXPECT_EQ(t->von, 3u);
  EXPECT_EQ(t->bis, 5u);
  EXPECT_EQ(t->gruppen[0], (std::pair<size_t, size_t>{3, 4}));
  EXPECT_FALSE(t->gruppen[1]);
  EXPECT_EQ(t->gruppen[2], (std::pair<size_t, size_t>{4, 5}));
}

TEST(Muster, Schreibweise) {
  struct Fall {
    const char *muster, *text;
    bool passt;
    MusterOptionen optionen = {};
  };
  const MusterOptionen egal{.ohneGrossKlein = true};
  const Fall faelle[] = {
      {"^\\d+$", "١٢", false},    // ASCII digits only
      {"^\\s$", "\u00a0", true},  // but every blank
      {"^[a\\s]+$", "a\u2009a", true},
      {"^\\S$", "\u00a0", false},
      {"^[\\s\\S]$", "\n", true},
      {"(?<!\\p{L})über", "hinüber", false},
      {"\\u00fc", "ü", true},
      {"STRAßE ÄÖ", "straße äö", true, egal},
      {"жук", "ЖУК", true, egal},
      {"a.b", "a\nb", false},
      {"a.b", "a\nb", true, {.punktAlles = true}},
      {"^b$", "a\nb\nc", false},
      {"^b$", "a\nb\nc", true, {.mehrzeilig = true}},
      {"a$", "a\n", false},
  };
  for (const Fall& f : faelle) EXPECT_EQ(!Muster(f.muster, f.optionen).teile(f.text).empty(), f.passt) << f.muster;
}

TEST(Muster, AlleMitLeerenTreffern) {
  std::vector<size_t> orte;
  // Empty matches count too: at 0, at 1, then "xx" from 3 to 5, then at the end. None falls on 2,
  // inside the surrogate pair.
  for (const auto& t : Muster("x*").alle(u"a😀xx")) orte.push_back(t.von);
  EXPECT_EQ(orte, (std::vector<size_t>{0, 1, 3, 5}));
  EXPECT_EQ(Muster("a").alle(u"aaaa", 2).size(), 2u);
}

TEST(Muster, BoeseEingaben) {
  EXPECT_THROW(Muster("(a"), MusterFehler);
  EXPECT_THROW(Muster("(a+)+$").suchen(std::u16string(5000, 'a') + u"b"), MusterFehler);
  // Lone surrogates must neither fail nor shift the positions.
  const char16_t kaputt[] = {'a', 0xD800, 'b', 0xDC00};
  EXPECT_EQ(Muster("b").suchen({kaputt, 4})->von, 2u);
}

TEST(Muster, Woertlich) {
  const std::string text = "a.b*(c)[d]{2}\\ ^$|?+ Ü-/#";
  EXPECT_EQ(Muster("^" + Muster::woertlich(text) + "$").teile(text).size(), 1u);
}

}  // namespace
}  // namespace ostrel
