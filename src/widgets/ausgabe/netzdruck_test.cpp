// The print dialog in a real window, with a small printer on loopback.
#include "widgets/ausgabe/netzdruck_dialog.h"

#include <gtest/gtest.h>

#include "data/druck/test_drucker.h"
#include "data/netz/nachbarn.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"

using namespace ostrel;

namespace {

// Holds the small printer, the driver of the window and what the dialog returned.
struct NetzDruck : testing::Test {
  TestDrucker geraet;
  std::optional<Treiber> t;
  std::optional<NetzDruckAuftrag> auftrag;
  bool zu = false;

  void SetUp() override {
    Sprache::einstellen("de");
    // With no network addresses of its own, the search has no neighbours to ask, so printers of
    // the real network stay out of the test.
    netzAdressen = [] { return std::vector<std::string>(); };
    dienstZiel = {"127.0.0.1", 9};  // nobody there
    t.emplace([] { return Text("Seite"); });
  }
  void zeigen() {
    // zu tells a dialog that was closed without a job from one that is still open, as auftrag is
    // empty in both cases.
    zu = false;
    starten([](NetzDruck* ich) -> Aufgabe<> {
      ich->auftrag = co_await netzDruckDialog(1, 5);
      ich->zu = true;
    }(this));
    t->ruhe();
  }
  void adresse(const std::string& text) {
    t->tippe("netzdruck_ip");
    t->schreibe(text);
    t->taste("Enter");
  }
};

TEST_F(NetzDruck, DruckerPerAdresseUndSeiten) {
  zeigen();
  EXPECT_FALSE(t->aktiv("netzdruck_starten"));
  adresse("127.0.0.1:" + std::to_string(geraet.server.port));
  ASSERT_TRUE(t->warteBis([&] { return t->aktiv("netzdruck_starten"); }));
  EXPECT_TRUE(t->da("=Büro drucker"));
  EXPECT_TRUE(t->da("=127.0.0.1 · druckt PDF direkt"));

  adresse("keine Adresse");  // says so, and leaves the chosen printer alone
  EXPECT_TRUE(t->da("=Ungültige Adresse: keine Adresse"));
  EXPECT_TRUE(t->aktiv("netzdruck_starten"));

  // Going into the field chooses the range by itself, so the 9 is checked against the five pages
  // at once.
  t->tippe("netzdruck_bereich");
  t->schreibe("9");
  EXPECT_TRUE(t->da("=Seiten gibt es nur von 1 bis 5"));
  EXPECT_FALSE(t->aktiv("netzdruck_starten"));
  t->taste("Strg+A");
  t->schreibe("3, 1-2");
  t->tippe("netzdruck_kopien");
  t->taste("Strg+A");
  t->schreibe("5000");
  t->tippe("netzdruck_grau");
  // 5000 copies are refused and the dialog stays. The next keys are typed without a tap, so the
  // copies field must have the focus.
  t->tippe("netzdruck_starten");
  EXPECT_EQ(t->text("netzdruck_kopien/hilfe"), "Der Wert darf höchstens 999 sein");
  t->taste("Strg+A");
  t->schreibe("999");
  t->tippe("netzdruck_starten");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  ASSERT_TRUE(auftrag);
  // Pages count from 0 and keep the order typed: "3, 1-2".
  EXPECT_EQ(auftrag->seiten, (std::vector{2, 0, 1}));
  EXPECT_EQ(auftrag->kopien, 999);
  EXPECT_TRUE(auftrag->grau);

  zeigen();  // the printer is known now, and nobody has to wait for it
  EXPECT_TRUE(t->aktiv("netzdruck_starten"));
  // Tapping the known printer asks it again, and the new formats replace the remembered ones.
  geraet.formate = {"image/pwg-raster"};
  t->tippe("netzdrucker_0");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=127.0.0.1 · kein passendes Format"); }));
  EXPECT_FALSE(t->aktiv("netzdruck_starten"));
  t->taste("Escape");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  EXPECT_FALSE(auftrag);
}

}  // namespace
