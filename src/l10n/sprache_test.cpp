#include "l10n/sprache.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "l10n/tafel.h"

using namespace ostrel;

namespace {

TEST(Sprache, FollowsTheChoiceThenTheSystemThenEnglish) {
  struct Fall {
    const char *gewaehlt, *system, *aktiv;
  };
  for (const Fall f : {Fall{"pt", "fr_FR.UTF-8", "pt"},
                       {"", "fr_FR.UTF-8", "fr"},
                       {"", "nl_NL", "en"},
                       {"xx", "tr", "tr"},
                       {"", "C", "en"}}) {
    setenv("LC_ALL", f.system, 1);
    Sprache::einstellen(f.gewaehlt);
    EXPECT_EQ(Sprache::aktiv(), f.aktiv) << f.gewaehlt << " " << f.system;
  }
}

TEST(Sprache, TranslatesAndFillsPlacesOnce) {
  ASSERT_GT(textAnzahl, 0u);
  Sprache::einstellen("de");
  EXPECT_EQ(tr("{0} gibt es nicht mehr", {"{1}.pdf"}), "{1}.pdf gibt es nicht mehr");
  EXPECT_EQ(tr("{0} offen"), "{0} offen");
  EXPECT_EQ(zahlText(2, 2.5), "2,50");
  EXPECT_EQ(tr("Einfügen##Werkzeuge"), "Einfügen");
  Sprache::einstellen("en");
  EXPECT_EQ(tr("Abbrechen"), "Cancel");
  EXPECT_EQ(tr("Einfügen"), "Paste");
  EXPECT_EQ(tr("Einfügen##Werkzeuge"), "Insert");
  EXPECT_EQ(tr("{0} gibt es nicht mehr", {"a.pdf"}), "a.pdf no longer exists");
  EXPECT_EQ(tr("gibt es in keiner Tafel"), "gibt es in keiner Tafel");
  EXPECT_EQ(zahlText(2, 2.5), "2.50");
  Sprache::einstellen("tr");
  EXPECT_EQ(tr("Abbrechen"), "İptal");
}

}  // namespace
