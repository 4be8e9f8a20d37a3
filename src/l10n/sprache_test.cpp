/*
 * Checks the choice of language, the lookup with its plural forms, and the readable texts of
 * lesbar.h that build on it. The expected texts come from the real translation table, so a changed
 * translation can fail a test here. Each test sets the language before it compares, since the
 * choice outlasts the test that made it.
 */
#include "l10n/sprache.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "grund/papier.h"
#include "l10n/lesbar.h"
#include "l10n/tafel.h"

using namespace ostrel;

namespace {

TEST(Sprache, FollowsTheChoiceThenTheSystemThenEnglish) {
  struct Fall {
    const char *gewaehlt, *system, *aktiv;
  };
  // "xx" is no known code and falls back to the system like an empty choice; Dutch and "C" have no
  // translations and end in English.
  for (const Fall f : {Fall{"pt", "fr_FR.UTF-8", "pt"},
                       {"", "fr_FR.UTF-8", "fr"},
                       {"", "nl_NL", "en"},
                       {"xx", "tr", "tr"},
                       {"", "C", "en"}}) {
    // LC_ALL is read before the other variables, so the machine's own LANG has no influence.
    setenv("LC_ALL", f.system, 1);
    Sprache::einstellen(f.gewaehlt);
    EXPECT_EQ(Sprache::aktiv(), f.aktiv) << f.gewaehlt << " " << f.system;
  }
}

TEST(Sprache, TranslatesAndFillsPlacesOnce) {
  ASSERT_GT(textAnzahl, 0u);
  Sprache::einstellen("de");
  // The value itself contains "{1}", which must not be taken for a place to fill.
  EXPECT_EQ(tr("{0} gibt es nicht mehr", {"{1}.pdf"}), "{1}.pdf gibt es nicht mehr");
  EXPECT_EQ(tr("{0} offen"), "{0} offen");
  EXPECT_EQ(zahlText(2, 2.5), "2,50");
  EXPECT_EQ(tr("Einfügen##Werkzeuge"), "Einfügen");
  Sprache::einstellen("en");
  EXPECT_EQ(tr("Abbrechen"), "Cancel");
  // One German word has two English ones; the key with "##" leads to the second, and the suffix is
  // not shown.
  EXPECT_EQ(tr("Einfügen"), "Paste");
  EXPECT_EQ(tr("Einfügen##Werkzeuge"), "Insert");
  EXPECT_EQ(tr("{0} gibt es nicht mehr", {"a.pdf"}), "a.pdf no longer exists");
  EXPECT_EQ(tr("gibt es in keiner Tafel"), "gibt es in keiner Tafel");
  EXPECT_EQ(zahlText(2, 2.5), "2.50");
  Sprache::einstellen("tr");
  EXPECT_EQ(tr("Abbrechen"), "İptal");
}

TEST(Sprache, PluralFormsFollowTheNumberAndTheLanguage) {
  struct Fall {
    const char *sprache, *anzahl, *text;
  };
  // German shows its key as it stands. French counts 0 as singular, Turkish has the same text for
  // 1 and 3, and values that are no whole number get the last form.
  for (const Fall f : {Fall{"de", "1", "1 Seite(n) gelöscht"},
                       {"en", "1", "1 page deleted"},
                       {"en", "0", "0 pages deleted"},
                       {"en", "21", "21 pages deleted"},
                       {"fr", "0", "0 page supprimée"},
                       {"fr", "2", "2 pages supprimées"},
                       {"tr", "1", "1 sayfa silindi"},
                       {"tr", "3", "3 sayfa silindi"},
                       {"en", "1.5", "1.5 pages deleted"},
                       {"en", "", " pages deleted"}}) {
    Sprache::einstellen(f.sprache);
    EXPECT_EQ(tr("{0} Seite(n) gelöscht", {f.anzahl}), f.text) << f.sprache;
  }
  Sprache::einstellen("en");
  EXPECT_EQ(tr("{0} Seite(n) gelöscht"), "{0} pages deleted");
  // The first value alone chooses a plural form, so the second number brings its own text, already
  // translated.
  EXPECT_EQ(tr("{0} Bereich(e) auf {1} geschwärzt", {"2", tr("{0} Seite(n)", {"1"})}), "2 areas on 1 page redacted");
}

TEST(Lesbar, SizesLengthsAndNames) {
  Sprache::einstellen("de");
  EXPECT_EQ(groesseText(512) + groesseText(512, "B") + groesseText(512, ""), "512 Bytes512 B1 KB");
  // One byte less than a megabyte is still counted in kilobytes and rounds up to 1024.
  EXPECT_EQ(groesseText(1048575) + groesseText(1572864), "1024 KB1,5 MB");
  EXPECT_EQ(mmText(A4.punkte().first) + " " + mmText(A4.breite * PUNKTE_JE_MM / 2, 1), "210 105,0");
  EXPECT_EQ(seitenNummern({0, 1, 2, 6, 8, 9}), "1–3, 7, 9, 10");
  EXPECT_EQ(ohnePdf("Bericht.PDF") + ohnePdf("a.pdf.txt") + ohnePdf(""), "Berichta.pdf.txt");
  Sprache::einstellen("en");
  EXPECT_EQ(groesseText(1572864), "1.5 MB");
}

}  // namespace
