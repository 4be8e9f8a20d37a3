/*
 * Pins down how dates are read strictly by a pattern, written by it, and rewritten from loosely
 * typed input. The strict tests go through datumLesen and datumSchreiben, the tolerant ones
 * through datumWie and mitJahr, which return text they cannot place unchanged. The active language
 * is shared by the whole process and decides some results, so a test that leaves German switches
 * back at its end; several tests rely on that and set no language themselves.
 */
#include "l10n/datum.h"

#include <gtest/gtest.h>

#include "l10n/sprache.h"

namespace ostrel {
namespace {

using namespace std::chrono;

// Each text is read, and the date is then written by the same pattern. The two texts differ where
// reading is more lenient: spaces around it, missing zeros, a month name in another language, "AM"
// in capitals. A pattern without a day yields 1 January 2000.
TEST(Datum, IsReadAndWrittenByItsPattern) {
  Sprache::einstellen("de");
  const struct {
    const char *muster, *text;
    Datum datum;
    const char* geschrieben;
  } faelle[] = {
      {"dd.mm.yyyy", " 1.2.2025 ", {2025y / 2 / 1}, "01.02.2025"},
      {"m/d/yy", "3/4/25", {2025y / 3 / 4}, "3/4/25"},
      {"yyyy-mm-dd", "1954-12-31", {1954y / 12 / 31}, "1954-12-31"},
      {"m/d/yyyy HH:MM", "1/3/2027 9:05", {2027y / 1 / 3, 9h + 5min}, "1/3/2027 09:05"},
      {"dd-mmm-yy", "03-Mar-27", {2027y / 3 / 3}, "03-März-27"},
      {"mmmm d, yyyy", "Ocak 3, 2027", {2027y / 1 / 3}, "January 3, 2027"},
      {"d. mmmm yyyy", "3. Mai 2027", {2027y / 5 / 3}, "3. Mai 2027"},
      {"ddmmyyyy", "28022027", {2027y / 2 / 28}, "28022027"},
      {"HH:MM:ss", "14:30:55", {2000y / 1 / 1, 14h + 30min + 55s}, "14:30:55"},
      {"h:MM tt", "2:30 pm", {2000y / 1 / 1, 14h + 30min}, "2:30 pm"},
      {"h:MM tt", "12:00 AM", {2000y / 1 / 1}, "12:00 am"},
  };
  for (const auto& f : faelle) {
    EXPECT_EQ(datumLesen(f.text, f.muster), f.datum) << f.text;
    EXPECT_EQ(datumSchreiben(f.datum, f.muster), f.geschrieben);
  }
}

// The default pattern wants four digits for the year and nothing after it, so "01.02.25" and
// "1.2.2025." both fail.
TEST(Datum, DaysThatThereAreNotAreRefused) {
  for (const char* text :
       {"", "31.02.2025", "00.13.2025", "01.02.25", "2025-02-01", "1.2.2025.", "a.2.2025", "-1.2.2025"})
    EXPECT_FALSE(datumLesen(text)) << text;
  // Separators have to match the pattern, and hours its clock: 14 is no hour with "tt", and 24 is
  // none of "HH".
  EXPECT_FALSE(datumLesen("03.04.2025", "mm/dd/yyyy"));
  EXPECT_FALSE(datumLesen("14:30 pm", "h:MM tt"));
  EXPECT_FALSE(datumLesen("24:00", "HH:MM"));
}

TEST(Datum, AsPeopleTypeThem) {
  EXPECT_EQ(datumWie("mm/dd/yyyy", "2/8/27"), "02/08/2027");
  EXPECT_EQ(datumWie("m/d/yy", "2/8/2027"), "2/8/27");
  EXPECT_EQ(datumWie("m/d/yyyy HH:MM", "2/8/2027"), "2/8/2027 00:00");
  EXPECT_EQ(datumWie("m/d/yyyy HH:MM", "8.2.2027 9:30"), "2/8/2027 09:30");
  EXPECT_EQ(datumWie("", "1.2.27"), "01.02.2027");
  EXPECT_EQ(datumWie("", "31.2.2027"), "31.2.2027");
  EXPECT_EQ(datumWie("", "01021980"), "01.02.1980");
  // No latest day is given here, yet "80" becomes 1980, while "27" above becomes 2027.
  EXPECT_EQ(datumWie("", "010280"), "01.02.1980");
  // Taken as day, month and year these digits would be 20.12.1211, a day that exists, but the text
  // has to stay as typed.
  EXPECT_EQ(datumWie("", "20121211"), "20121211");
  Sprache::einstellen("fr");
  EXPECT_EQ(datumWie("", "3/4/2027"), "03.04.2027");
  Sprache::einstellen("en");
  EXPECT_EQ(datumWie("", "3/4/2027"), "3/4/2027") << "which of the two days?";
  // 31 can only be the day, so the order is clear even in English, where "3/4/2027" stays
  // untouched.
  for (const char* silvester : {"12/31/2026", "31/12/2026", "12/31/26"})
    EXPECT_EQ(datumWie("", silvester), "31.12.2026") << silvester;
  EXPECT_EQ(datumWie("mmm d, yyyy", "4/4/2027"), "Apr 4, 2027");
  // The form's own order settles "1/2/27": month first gives January 2, day first in the next line
  // gives 1 February.
  EXPECT_EQ(datumWie("mmm d, yyyy", "1/2/27"), "Jan 2, 2027");
  EXPECT_EQ(datumWie("d mmm yyyy", "1/2/27"), "1 Feb 2027");
  Sprache::einstellen("de");
}

TEST(Datum, YearsOfTwoDigitsLieBehindUsOrCloseAhead) {
  const Datum heute{std::chrono::year(2027) / 1 / 2};
  // `sonst` is the result with the limit for general dates, `geboren` with the one for birthdays.
  // "31.12.36" lies within ten years of `heute` and becomes 2036, but as a birthday 1936. Four
  // typed digits are kept, and "yy" hides the century.
  for (const auto& [muster, getippt, sonst, geboren] : {std::tuple{"dd.mm.yyyy", "3.4.48", "03.04.1948", "03.04.1948"},
                                                        {"dd.mm.yyyy", "030448", "03.04.1948", "03.04.1948"},
                                                        {"mm/dd/yyyy", "4/3/48", "04/03/1948", "04/03/1948"},
                                                        {"dd.mm.yyyy", "31.12.36", "31.12.2036", "31.12.1936"},
                                                        {"dd.mm.yyyy", "1.1.27", "01.01.2027", "01.01.2027"},
                                                        {"dd.mm.yyyy", "3.4.2048", "03.04.2048", "03.04.2048"},
                                                        {"dd.mm.yy", "3.4.48", "03.04.48", "03.04.48"}}) {
    EXPECT_EQ(datumWie(muster, getippt, spaetesterTag(heute)), sonst);
    EXPECT_EQ(datumWie(muster, getippt, spaetesterTag(heute, true)), geboren);
  }
}

TEST(Datum, DaysOfThisYear) {
  const Datum heute{std::chrono::year(2027) / 1 / 2};
  // 2027 is no leap year, so "29.2." is no day of it and stays; so do a text that has a year and
  // one with a slash.
  for (const auto& [getippt, soll] : {std::pair{"3.2.", "03.02.2027"},
                                      {"24.12", "24.12.2027"},
                                      {"29.2.", "29.2."},
                                      {"3.2.26", "3.2.26"},
                                      {"3/2", "3/2"},
                                      {"", ""}})
    EXPECT_EQ(mitJahr(getippt, heute), soll);
}

TEST(Datum, NobodyMisreadsAnEnglishDay) {
  const Zeitpunkt zeit = *isoLesen("2026-03-07T14:05:09");
  Sprache::einstellen("en");
  EXPECT_EQ(datumText(zeit), "2026-03-07");
  Sprache::einstellen("de");
  EXPECT_EQ(datumText(zeit), "07.03.2026");
}

}  // namespace
}  // namespace ostrel
