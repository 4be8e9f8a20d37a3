/*
 * Checks labels in both directions with tables of cases: number to text, and texts to ranges. The
 * range cases also pin down which of several readings wins.
 */
#include "data/modell/seiten/seitenbeschriftung.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

using enum NummernStil;

TEST(Seitenbeschriftung, NummerText) {
  struct Fall {
    NummernStil stil;
    int n;
    const char* text;
  };
  // 53 is 2 * 26 + 1, so the first letter stands three times. The last case is too large for
  // letters and falls back to digits.
  const Fall faelle[] = {
      {dezimal, 12, "12"},
      {roemischKlein, 1994, "mcmxciv"},
      {roemischGross, 4, "IV"},
      {roemischKlein, 0, ""},
      {buchstabeGross, 26, "Z"},
      {buchstabeGross, 53, "AAA"},
      {buchstabeKlein, 28, "bb"},
      {keiner, 5, ""},
      {buchstabeKlein, 2'000'000'000, "2000000000"},
  };
  for (const Fall& f : faelle) EXPECT_EQ(nummerText(f.stil, f.n), f.text);
}

TEST(Seitenbeschriftung, Bereiche) {
  struct Fall {
    Beschriftungen texte;
    std::vector<LabelBereich> bereiche;
  };
  // An expected range lists first number, prefix, start index and style. "iiii" is no valid Roman
  // numeral and so the letter i four times, 3 * 26 + 9 = 87; "äx" stays whole because its x
  // follows a letter.
  const Fall faelle[] = {
      {{"i", "ii", "iii", "iv", "1", "2"}, {{1, "", 0, roemischKlein}, {1, "", 4, dezimal}}},
      {{"1", {}, "3"}, {}},
      {{{}, {}}, {}},
      {{"3", "4"}, {{3, "", 0, dezimal}}},
      {{"A-1", "A-2", "B-1"}, {{1, "A-", 0, dezimal}, {1, "B-", 2, dezimal}}},
      {{"Cover", "1", "Cover"}, {{1, "Cover", 0, keiner}, {1, "", 1, dezimal}, {1, "Cover", 2, keiner}}},
      {{"007", "0"}, {{1, "007", 0, keiner}, {1, "0", 1, keiner}}},
      {{"IV"}, {{4, "", 0, roemischGross}}},
      {{"Iv"}, {{1, "Iv", 0, keiner}}},
      {{"iiii"}, {{87, "", 0, buchstabeKlein}}},
      {{"Anhang BB"}, {{28, "Anhang ", 0, buchstabeGross}}},
      {{"Ab"}, {{1, "Ab", 0, keiner}}},
      {{"äx"}, {{1, "äx", 0, keiner}}},
      {{"y", "z", "aa"}, {{25, "", 0, buchstabeKlein}}},
  };
  // With the first label as the message, a failing case can be found.
  for (const Fall& f : faelle) EXPECT_EQ(bereicheAus(f.texte), f.bereiche) << f.texte[0].value_or("-");
}

// What a file says because every page needs a label goes on counting like the pages of other files.
TEST(Seitenbeschriftung, SeitenzahlenSindKeine) {
  EXPECT_EQ(ohneSeitenzahlen({"1", "2", "A-1", "4"}), (Beschriftungen{{}, {}, "A-1", {}}));
  // The "1" does not match the third page, so the "2" stays too, although it fits its own.
  EXPECT_EQ(ohneSeitenzahlen({"i", "2", "1"}), (Beschriftungen{"i", "2", "1"}));
}

TEST(Seitenbeschriftung, FuerSeiten) {
  EXPECT_EQ(beschriftungenFuer(2, 4, roemischKlein, "V-", 3), (Beschriftungen{"V-iii", "V-iv", "V-v"}));
  EXPECT_EQ(beschriftungenFuer(0, 1, keiner, "", 1), (Beschriftungen{{}, {}}));
  EXPECT_EQ(beschriftungenFuer(0, 1, keiner, "X", 1), (Beschriftungen{"X", "X"}));
}

}  // namespace
}  // namespace ostrel
