/*
 * Pins down how written amounts are read, first alone and then with the help of their
 * surroundings. Single texts run through a shared list of cases, and an amount that can be read in
 * two ways is settled by another one beside it. The two table functions take rows of cell texts,
 * which may differ in length, and answer a set of (row, column) pairs counted from 0.
 */
#include "grund/betrag.h"

#include <gtest/gtest.h>

#include "grund/betrag_faelle.h"

namespace ostrel {
namespace {

TEST(Betrag, IsReadAsItIsWritten) {
  for (const BetragFall& f : betragFaelle()) {
    const auto b = betragLesen(f.text);
    // A text that cannot be read must appear in the cases without a value, so both sides are
    // compared as optionals.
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
  // The open "1,250" is passed with one other amount, and ',' is what comes back when that one
  // settles nothing, as with "7".
  const auto aus = [&](const char* text) { return dezimalzeichenAus({offen, *betragLesen(text)}, ','); };
  EXPECT_EQ(aus("12.50"), '.');
  // Two commas can only group digits, which leaves the point for decimals.
  EXPECT_EQ(aus("1,960,466"), '.');
  EXPECT_EQ(aus("7"), ',');
  EXPECT_EQ(aus("3,400"), ',') << "two open ones do not decide each other";
}

// A haemoglobin of "11,9 -" became -11.9.
TEST(Betrag, BehindTheValuesOfALaboratorySignsAreRemarks) {
  using Zellen = std::set<std::pair<size_t, size_t>>;
  // Kalium in row 3 is missing from the answer because its "3,9" carries no remark.
  EXPECT_EQ(bewerteteZahlen({{"Untersuchung", "Ergebnis"},
                             {"Hämoglobin", "11,9 -", "12,0 - 16,0"},
                             {"TSH", "0,08 -"},
                             {"Kalium", "3,9"},
                             {"Ferritin", "9 -"},
                             {"CRP", "34,20H"}}),
            (Zellen{{1, 1}, {2, 1}, {4, 1}, {5, 1}}));
  EXPECT_EQ(bewerteteZahlen({{"Kalium", "3,4-", "3,6–5,0"}, {"Kreatinin", "0,7", "0,50–0,90"}}), (Zellen{{0, 1}}));
  EXPECT_EQ(bewerteteZahlen({{"Troponin", "(14,2)", "<14"}, {"INR", "1,0", ""}}), (Zellen{{0, 1}}));
  EXPECT_EQ(bewerteteZahlen({{"Kreatinin", "0,71", "0,50 -", "0,90"}, {"Rest", "9,10 -", "2,00"}}), (Zellen{{0, 2}}));
  EXPECT_EQ(bewerteteZahlen({{"Sales", "851.5"}, {"Loss", "(34.2)"}}), Zellen());
  EXPECT_EQ(bewerteteZahlen({{"Kabel", "12,5-", "2024-0117"}, {"Draht", "3,5", "2024-0118"}}), Zellen());
  EXPECT_EQ(bewerteteZahlen({{"Zinssatz", "3,5"}, {"Text", "Umsatz"}, {"Miete", "850,00 -"}, {"Lohn", "1.200,00 +"}}),
            Zellen());
  EXPECT_EQ(bewerteteZahlen({{"Saldo", "1.234,50 S"}, {"Porto", "850,-"}, {"Menge", "1.250 kg"}}), Zellen());
}

// A revenue of "(79.880,12)" became a loss.
TEST(Betrag, LastYearStandsInBrackets) {
  using Zellen = std::set<std::pair<size_t, size_t>>;
  // The "(12,00)" in row 3 is not reported: its column is headed "März 2024" without brackets.
  EXPECT_EQ(eingeklammerteZahlen({{"", "März 2024", "(Vorjahr)"},
                                  {"Umsatz", "84.212,40", "(79.880,12)"},
                                  {"Miete", "-3.100,00", "-(3.100,00)"},
                                  {"Summe", "(12,00)", "(76.780,12)"}}),
            (Zellen{{1, 2}, {2, 2}, {3, 2}}));
  EXPECT_EQ(eingeklammerteZahlen({{"2024", "2023"}, {"1,200.00", "(900.00)"}, {"(300.00)", "(75.00)"}}), Zellen());
  EXPECT_EQ(eingeklammerteZahlen({{"", "Vorjahr"}, {"Umsatz", "900,00"}, {"Verlust", "(75,00)"}}), Zellen());
  EXPECT_EQ(eingeklammerteZahlen({{"", "(Vorjahr)"}, {"Umsatz", "(79,00)"}, {"Zins", "–"}, {"Miete", "(50,00)"}}),
            (Zellen{{1, 1}, {3, 1}}));
  // Without a heading, it is enough here that one column is bracketed throughout and the other
  // nowhere.
  EXPECT_EQ(eingeklammerteZahlen({{"12,50", "(11,30)"}, {"7,00", "(8,20)"}}), (Zellen{{0, 1}, {1, 1}}));
}

}  // namespace
}  // namespace ostrel
