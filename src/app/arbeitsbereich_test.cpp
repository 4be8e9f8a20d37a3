// The workspace model alone: no window, documents without pages.
#include "app/arbeitsbereich.h"

#include <gtest/gtest.h>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/einstellungen.h"

using namespace ostrel;

namespace {

// Each test has its own model, so tab ids start at 0 again, but the settings are the one shared
// instance.
struct ArbeitsbereichTest : testing::Test {
  Arbeitsbereich a;
  Tab oeffnen(const std::string& pfad) {
    GeladenesDokument d{{}, std::make_shared<PdfBearbeitung>()};
    if (!pfad.empty()) d.bearbeitung->pfad = pfad;
    d.bearbeitung->name = pfad.substr(pfad.rfind('/') + 1);
    a.hinzufuegen(d);
    return a.dokumente.back();
  }
  void TearDown() override { abwarten(Einstellungen::instanz().geschrieben()); }
  static std::vector<std::string> sitzung() { return Einstellungen::instanz().sitzung; }
};
using Pfade = std::vector<std::string>;

// Counts on the default limit of 3, so OSTREL_WACH must not be set to another value.
TEST_F(ArbeitsbereichTest, TheLastUsedTabsStayAwake) {
  const Tab t0 = oeffnen("/0"), t1 = oeffnen("/1"), t2 = oeffnen("/2");
  EXPECT_EQ(a.zuletztBenutzt, (std::vector<int>{0, 1, 2}));
  EXPECT_TRUE(a.wach(t0));
  const Tab t3 = oeffnen("/3");
  EXPECT_FALSE(a.wach(t0));
  // The order is now 1, 2, 3, 0: tab 0 is the latest and tab 1 falls to distance 4.
  a.waehlen(0);
  EXPECT_TRUE(a.wach(t0));
  EXPECT_FALSE(a.wach(t1));
  a.speicherMangel();
  EXPECT_FALSE(a.wach(t3));
  EXPECT_TRUE(a.wach(t0));
  // 99 is clamped to index 3, which gives the order 0, 3.
  a.waehlen(99);
  EXPECT_TRUE(a.wach(t3) && a.wach(t0));
}

TEST_F(ArbeitsbereichTest, ClosingAndMovingKeepTheRightTabActive) {
  const Tab ta = oeffnen("/a"), tb = oeffnen("/b"), tc = oeffnen("/c");
  a.verschieben(2, 0);
  EXPECT_EQ(a.aktiverTab(), tc);
  EXPECT_EQ(sitzung(), (Pfade{"/c", "/a", "/b"}));
  // The list becomes a, c, b with c at index 1, so removing a must bring `aktiv` down to 0.
  a.verschieben(1, 0);
  EXPECT_EQ(a.aktiverTab(), tc);
  a.entfernen(ta);
  EXPECT_EQ(a.aktiverTab(), tc);
  EXPECT_EQ(a.aktiv, 0);
  a.entfernen(tc);
  EXPECT_EQ(a.aktiverTab(), tb);
  a.entfernen(tc);  // not open any more: nothing happens
  EXPECT_EQ(a.geschlossenePfade, (Pfade{"/a", "/c"}));
  a.entfernen(tb);
  EXPECT_EQ(sitzung(), Pfade{});
  // Uses 21 different paths, one more than the list holds, then closes /0 to /3 a second time. The
  // last round has i = 24, and 24 % 21 = 3.
  for (int i = 0; i < 25; ++i) a.entfernen(oeffnen("/" + std::to_string(i % 21)));
  EXPECT_EQ(a.geschlossenePfade.size(), 20u);
  EXPECT_EQ(a.geschlossenePfade.back(), "/3");
}

TEST_F(ArbeitsbereichTest, ClosingThePageKeepsTheSession) {
  oeffnen("/a");
  // A document without a path cannot be restored and is missing from the expected session.
  const Tab ohne = oeffnen("");
  const Tab tb = oeffnen("/b");
  a.pfadGeaendert(tb, "/x/neu.pdf");
  EXPECT_EQ(tb->bearbeitung->name, "neu.pdf");
  a.seiteGeschlossen();
  // The list is empty by now, so this must not store it over the session.
  a.geaendert();  // a closing editor's last word
  EXPECT_EQ(sitzung(), (Pfade{"/a", "/x/neu.pdf"}));
}

TEST_F(ArbeitsbereichTest, SavingAllRunsTheEditorsInOrderAndTellsWhetherAllAreSaved) {
  const Tab ta = oeffnen("/a"), tb = oeffnen("/b");
  std::string ablauf;
  for (const Tab& t : {ta, tb}) {
    t->bearbeitung->metadaten["Title"] = "neu";
    a.aktionen[t->id].speichern = [&ablauf, t]() -> Aufgabe<bool> {
      co_await warte(1);
      ablauf += *t->bearbeitung->pfad;
      t->bearbeitung->alsGespeichertMerken();
      co_return true;
    };
  }
  EXPECT_TRUE(a.ungespeichert());
  EXPECT_TRUE(abwarten(a.alleSpeichern({tb, ta})));
  EXPECT_EQ(ablauf, "/b/a");
  // Clearing the metadata departs from the state saved above, so both documents are unsaved again.
  ta->bearbeitung->metadaten.clear();
  a.aktionen[ta->id].speichern = []() -> Aufgabe<bool> { co_return false; };  // given up
  tb->bearbeitung->metadaten.clear();
  ablauf.clear();
  // The callback of `tb` would still append "/b", so an empty `ablauf` proves that it was not
  // reached.
  EXPECT_FALSE(abwarten(a.alleSpeichern({ta, tb})));
  EXPECT_EQ(ablauf, "") << "it ends the round";
}

}  // namespace
