/*
 * Checks how pasted text becomes rows of equal length, by separators, blank lines and quotes.
 */
#include <gtest/gtest.h>

#include "data/modell/text/zellen_aus_text.h"

namespace ostrel {
namespace {

TEST(Tabelle, CellsFromPastedText) {
  using Zeilen = std::vector<std::vector<std::string>>;
  // The tab in the second line keeps "d;e" one cell, and the line with only a blank is dropped.
  EXPECT_EQ(zellenAusText("a;b\r\nc\td;e\r\n \r\n"), (Zeilen{{"a", "b"}, {"c", "d;e"}}));
  EXPECT_EQ(zellenAusText("a;b\nc;;e;"), (Zeilen{{"a", "b", "", ""}, {"c", "", "e", ""}}));
  EXPECT_TRUE(zellenAusText("\n \n").empty());
  EXPECT_EQ(zellenAusText("\"zwei\nZeilen\"\t\"5\"\" Rohr\"\n\"x\ty\"\tz"),
            (Zeilen{{"zwei\nZeilen", "5\" Rohr"}, {"x\ty", "z"}}));
  EXPECT_EQ(zellenAusText("5\" Rohr\tA\n\"Zitat\" so\tB\n\"offen"),
            (Zeilen{{"5\" Rohr", "A"}, {"\"Zitat\" so", "B"}, {"\"offen", ""}}));
}

}  // namespace
}  // namespace ostrel
