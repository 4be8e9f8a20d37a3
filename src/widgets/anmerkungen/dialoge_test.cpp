// The small dialogs and menus around the pages: exact sizes, scales, snapping, the context menu.
#include <gtest/gtest.h>

#include <optional>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungen/masse_dialog.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"
#include "widgets/werkzeuge/fang_menue.h"
#include "widgets/werkzeuge/massstab_vorlagen.h"

using namespace ostrel;

namespace {

// Runs the dialogs in a Treiber whose content is only the snapping menu; the dialogs and the
// context menu open over it.
struct EbenenDialoge : testing::Test {
  std::shared_ptr<AnmerkungsSteuerung> st = std::make_shared<AnmerkungsSteuerung>();
  std::optional<Treiber> t;
  void SetUp() override {
    // The tests compare German texts and decimal commas, so the language is set before anything is
    // built.
    Sprache::einstellen("de");
    t.emplace([this] { return Zeile({FangMenue(st)}).oben(); }, 700, 600);
  }
  void bild(const std::string& name) {
    // Pictures are written only if BILDER names a folder; otherwise this does nothing.
    if (const char* ordner = std::getenv("BILDER")) t->bild(std::string(ordner) + "/" + name + ".png");
  }
  // What the dialog answers; empty while it is open.
  template <class T>
  std::shared_ptr<std::optional<T>> warten(Aufgabe<T> aufgabe) {
    auto antwort = std::make_shared<std::optional<T>>();
    // The task and the place for its answer are parameters, not captures: a coroutine keeps its
    // parameters, while the captures of this temporary lambda would be gone after the first wait.
    starten([](Aufgabe<T> a, std::shared_ptr<std::optional<T>> wohin) -> Aufgabe<> { *wohin = co_await a; }(
                                                                          std::move(aufgabe), antwort));
    t->ruhe();
    return antwort;
  }
};

std::vector<int> nenner(std::string_view suche) {
  std::vector<int> aus;
  for (const MassstabVorlage& v : massstabVorlagenFiltern(suche)) aus.push_back(v.nenner);
  return aus;
}

}  // namespace

TEST_F(EbenenDialoge, SizesStayExactWhereNobodyTyped) {
  const ObjektMasse jetzt{.x = -3.217, .y = 100.123, .breite = 200, .hoehe = 50};
  auto antwort = warten(masseDialog(jetzt));
  // The dialog shows millimetres: -3.217 / 72 * 25.4 is about -1.13, shown as -1,1.
  EXPECT_EQ(t->text("masse_x"), "-1,1");
  t->tippe("masse_ok");
  ASSERT_TRUE(*antwort);
  // The outer optional says that the dialog has closed, the inner one whether it has new sizes.
  EXPECT_FALSE(**antwort);  // nothing was changed

  antwort = warten(masseDialog(jetzt));
  t->tippe("masse_breite");
  t->schreibe("100");
  // The height follows in proportion: 200 to 50 is 4 to 1, so a width of 100 gives 25.
  EXPECT_EQ(t->text("masse_hoehe"), "25,0");
  bild("masse");
  t->schreibe("x");
  t->tippe("masse_ok");
  EXPECT_EQ(t->text("masse_breite/hilfe"), "Bitte eine Zahl eingeben");
  t->taste("Rück");
  t->taste("Enter");
  ASSERT_TRUE(*antwort && **antwort);
  // Equal to the last digit: had the position been read back from the field, -1,1 mm would have
  // become about -3.118.
  EXPECT_EQ((**antwort)->x, jetzt.x);
  EXPECT_EQ((**antwort)->y, jetzt.y);
  // 100 mm / 25.4 * 72 is 283.4646, and a quarter of that is 70.8661.
  EXPECT_NEAR((**antwort)->breite, 283.4646, 1e-3);
  EXPECT_NEAR((**antwort)->hoehe, 70.8661, 1e-3);
}

TEST_F(EbenenDialoge, ScalesAreFoundByNumberAndName) {
  using Liste = std::vector<int>;
  EXPECT_EQ(nenner("").size(), 16u);
  // A bare number finds the scales that begin with it, while "1 : 500" below finds 500 but not
  // 5000.
  EXPECT_EQ(nenner("5"), (Liste{5, 50, 500, 5000}));
  EXPECT_EQ(nenner("1 : 500"), (Liste{500}));
  EXPECT_EQ(nenner("plan").size(), 7u);
  EXPECT_EQ(nenner("333"), Liste());
  EXPECT_EQ(eigenerMassstab("1:333,5"), 333.5);
  EXPECT_FALSE(eigenerMassstab("1:"));
  EXPECT_FALSE(eigenerMassstab("0"));

  auto antwort = warten(massstabVorlageWaehlen(100));
  EXPECT_TRUE(t->gewaehlt("massstab_vorlage_100"));
  bild("massstab");
  // A scale of 1:0 is refused, so Enter leaves the dialog open and the answer empty.
  t->schreibe("1:0");
  t->taste("Enter");
  EXPECT_FALSE(*antwort);
  // Typing goes on where it stopped: the field now reads 1:001, which counts as 1.
  t->schreibe("01");
  t->tippe("massstab_eigener");
  ASSERT_TRUE(*antwort);
  EXPECT_EQ(**antwort, 1);
}

TEST_F(EbenenDialoge, SnappingIsChosenOneByOne) {
  t->tippe("fang_menue");
  EXPECT_FALSE(t->aktiv("fang_gitter"));
  bild("fang");
  t->tippe("fang_an");
  EXPECT_TRUE(st->fangen.an);
  t->tippe("fang_menue");
  t->tippe("fang_gitter");
  t->tippe("fang_menue");
  t->tippe("fang_schwelle:hoch");
  // The options are compared as a whole with fresh ones in which three are set, so a tap that
  // changed another one as well would show.
  FangOptionen soll;
  soll.an = true;
  soll.gitter = false;
  soll.schwelle = FangSchwelle::hoch;
  EXPECT_EQ(st->fangen, soll);
}

TEST_F(EbenenDialoge, SubmenusUnfoldInPlace) {
  std::string getan;
  const auto eintrag = [&](std::string id) {
    return KontextEintrag{.id = id, .symbol = "kopieren", .text = id, .aktion = [&getan, id] { getan = id; }};
  };
  KontextEintrag mehr{.id = "mehr", .symbol = "ebenen", .text = "Anordnen"};
  mehr.unter = {eintrag("vorn"), {}, eintrag("hinten")};
  // Its submenu holds nothing but a separator, so the entry cannot be chosen.
  KontextEintrag leer{.id = "leer", .text = "Leer", .unter = {{}}};
  KontextEintrag an = eintrag("an");
  an.haken = true;
  an.kuerzel = "Strg+A";
  // Opened close to the lower right corner of the 700 by 600 window, so the menu has to unfold to
  // the left and upwards.
  starten(kontextmenueZeigen({680, 590}, {{}, eintrag("eins"), {}, {}, mehr, leer, an, {}}, "Anmerkung"));
  t->ruhe();
  EXPECT_FALSE(t->da("kontext_vorn"));
  EXPECT_FALSE(t->aktiv("kontext_leer"));
  t->tippe("kontext_mehr");
  bild("kontext");
  EXPECT_TRUE(getan.empty());
  const Rechteck r = t->ort("kontext_an");
  EXPECT_LT(r.x + r.b, 680);
  EXPECT_LT(r.y + r.h, 590);
  // The keys skip separators: "eins", "mehr", and then "vorn" in the unfolded submenu.
  t->taste("Unten");
  t->taste("Unten");
  t->taste("Unten");
  t->taste("Enter");
  EXPECT_EQ(getan, "vorn");
  EXPECT_FALSE(t->da("kontext_mehr"));
  EXPECT_EQ(mitKuerzel("Absatz …", "H"), "Absatz … (Strg+H)");
}
