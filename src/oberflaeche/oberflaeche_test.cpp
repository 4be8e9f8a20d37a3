// The layer itself, used through a real window: reconciling, layers, text, scrolling, gestures.
#include <gtest/gtest.h>

#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/szenario.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// A screen in one function, with a handle to build it anew.
struct Buehne {
  // Runs anew at each build. The tests let it capture their locals by reference: they change a
  // local, call `neu()` and look at the screen. Those locals and this object must therefore be
  // declared before the `Treiber`, so that they outlive the window.
  std::function<Knoten()> bau;
  // Weak, because the state holds this object through `ein()`; a strong pointer back would be a
  // cycle that keeps both alive for good.
  std::weak_ptr<Zustand> zustand;
  // Does nothing before the state has started or after it is gone, so a test may call it without
  // regard to what is shown.
  void neu() const {
    if (const auto z = zustand.lock()) z->neuBauen();
  }
};
class BuehnenZustand : public ZustandMit<std::shared_ptr<Buehne>> {
  // Until this has run, `neu()` has no state to reach.
  void start() override { ein()->zustand = weak_from_this(); }
  Knoten bauen() override { return ein()->bau(); }
};
// `bau` may be left empty when the builder itself needs the returned pointer, as in the `Umordnen`
// test. It must be set before a window builds it: `bauen` calls it unchecked, and an empty
// function throws.
std::shared_ptr<Buehne> buehne(std::function<Knoten()> bau = {}) {
  auto b = std::make_shared<Buehne>();
  b->bau = std::move(bau);
  return b;
}
// The copy of the pointer inside the lambda keeps the stage alive for as long as the window holds
// its content function.
std::function<Knoten()> zeigen(std::shared_ptr<Buehne> b) {
  return [b] { return teil<BuehnenZustand>(b); };
}

// A probe for the life of a state: the label comes from outside through `ein()`, the count from
// the state itself. "b 2" after a rebuild thus shows that the old state was kept, while "b 0"
// would mean a new one.
struct Zaehler : ZustandMit<std::string> {
  // Shared by all tests of the process. `starts` only grows, so a test compares it with a value
  // that it saved before; `lebend` goes back to 0 only when each start has had its `ende`.
  static inline int lebend = 0, starts = 0;
  int n = 0;
  void start() override { ++lebend, ++starts; }
  void ende() override { --lebend; }
  Knoten bauen() override {
    return Knopf({.text = ein() + " " + std::to_string(n), .bei = [this] { neuBauen([&] { ++n; }); }}).als("knopf");
  }
};

// ---------------------------------------------------------------- a whole screen

struct Eintrag {
  int id;
  std::string text;
};

class NotizSeite : public ZustandMit<> {
 public:
  std::vector<Eintrag> eintraege{{1, "Eins"}, {2, "Zwei"}, {3, "Drei"}};
  TextSteuerung neu;
  FokusGriff fokus;
  // The highest number given so far. It is not lowered when a note is deleted, so no key `notiz_…`
  // comes twice. The first added note is `notiz_4`, which the scenario test at the end relies on.
  int letzte = 3;

  void start() override {
    // Typing changes only the text control. Without this rebuild the button "Hinzufügen" would
    // keep the `aktiv` that it got when the field was still empty.
    neu.hoeren([this] { neuBauen(); });
  }
  // The text must be read into the new entry before the field is emptied. The focus is taken back
  // because the button leads here too, and one wants to go on typing after either way.
  void dazu() {
    neuBauen([&] { eintraege.push_back({++letzte, neu.text()}); });
    neu.setzen("");
    fokus.nehmen();
  }
  // Takes the number by value: while the menu and the question are open the list may change, and a
  // reference to an entry could dangle.
  Aufgabe<> menue(int id, Punkt ort) {
    const auto wahl =
        co_await menueZeigen(ort, {{.id = "loeschen", .text = "Löschen"}, {.id = "nichts", .text = "Nichts"}});
    // Empty when the menu was closed without a choice. The page may also have gone during the
    // wait, and then there is nothing left to ask about.
    if (!wahl || !gezeigt()) co_return;
    // The order of the two conditions matters: the question is only asked when "loeschen" was
    // chosen, since `||` stops at the first true one.
    if (*wahl != "loeschen" || !co_await fragen({.titel = "Löschen?", .ja = "Ja", .nein = "Nein"})) co_return;
    // Searches by number, not by position, because positions may have moved during the waits. If
    // the entry is gone already, nothing is erased.
    neuBauen([&] { std::erase_if(eintraege, [&](const Eintrag& e) { return e.id == id; }); });
  }
  Knoten bauen() override {
    return Spalte(
               {Text("Notizen").klasse("titel"),
                Zeile(
                    {Eingabe({.steuerung = neu,
                              .fokus = fokus,
                              .beschriftung = "Neu",
                              .beiEnter = [this](std::string) { dazu(); }})
                         .als("neu")
                         .dehnen(),
                     Knopf({.text = "Hinzufügen", .bei = [this] { dazu(); }}).als("hinzu").aktiv(!neu.text().empty())},
                    8),
                Rollen(Spalte(jedes(eintraege,
                                    [this](const Eintrag& e) {
                                      // The callback copies `e.id`, since `e` points into the
                                      // vector and adding a note may move its contents. It returns
                                      // the coroutine instead of starting it by itself. The key is
                                      // made from the number, so a row keeps its identity when
                                      // rows before it go.
                                      return Kachel({.titel = e.text,
                                                     .zweitTipp =
                                                         [this, id = e.id](Zeiger z) { return menue(id, z.fenster); }})
                                          .als("notiz_" + std::to_string(e.id));
                                    })))
                    .hoch()},
               12)
        .rand(16)
        .voll();
  }
};

TEST(Seite, TippenMenueDialogUndTasten) {
  Treiber t([] { return teil<NotizSeite>(); }, 600, 400);
  EXPECT_FALSE(t.aktiv("hinzu"));
  t.tippe("neu");
  t.schreibe("Grüße");
  EXPECT_TRUE(t.aktiv("hinzu"));
  t.taste("Enter");
  // With `=` in front the name is looked up as shown text, without it as a key.
  EXPECT_TRUE(t.da("=Grüße"));
  EXPECT_TRUE(t.fokus("neu"));
  EXPECT_EQ(t.text("neu"), "");
  EXPECT_FALSE(t.aktiv("hinzu"));
  // Button 3 is the right one and arrives at `zweitTipp`, which opens the menu for this row.
  t.tippe("notiz_2", 3);
  t.tippe("loeschen");
  t.tippe("frage_ja");
  EXPECT_FALSE(t.da("notiz_2"));
  EXPECT_TRUE(t.fokus("neu"));  // given back through two layers
  t.tippe("notiz_3", 3);
  // Down reaches the first row, "Löschen", and Enter opens the question. Escape answers that with
  // false, so the note must still be there.
  t.taste("Runter");
  t.taste("Enter");
  t.taste("Escape");
  EXPECT_FALSE(t.da("dialog"));
  EXPECT_TRUE(t.da("notiz_3"));
}

// ---------------------------------------------------------------- reconciling

// Its list has a button that waits.
class Wartender : public ZustandMit<Signal<int>> {
 public:
  // Counts objects, not `start` and `ende`: the test wants to know whether the state is still in
  // memory after it has left the screen.
  static inline int lebend = 0;
  Wartender() { ++lebend; }
  ~Wartender() override { --lebend; }

 private:
  Knoten bauen() override {
    return Liste({.anzahl = 1, .bauer = [this](int) {
                    return Knopf({.text = "Warten",
                                  .bei = [this]() -> Aufgabe<> {
                                    // Rebuilds while the button's own callback is running, so the
                                    // button is replaced under it. The coroutine reads `this` out
                                    // of its lambda, also after the wait; that lambda must
                                    // therefore live on until the coroutine has ended.
                                    neuBauen();
                                    co_await ein();
                                    // In the test the state has left the screen by now, and only
                                    // one that is still shown is built again.
                                    if (gezeigt()) neuBauen();
                                  }})
                        .als("warten");
                  }});
  }
};

TEST(Abgleich, WasInListenWartetHaeltSeinenZustand) {
  // Copies of a signal share their state: the one handed to `teil` wakes when this one is set.
  const Signal<int> signal;
  bool da = true;
  auto b = buehne([&] { return Schichten({da ? teil<Wartender>(signal) : Abstand()}); });
  Treiber t(zeigen(b));
  b->neu();
  t.ruhe();
  t.tippe("warten");
  // The second press comes while the first one still waits for the signal.
  t.tippe("warten");
  da = false;
  b->neu();
  t.ruhe();
  // Nothing on the screen refers to the state any more; what waits in its button is all that keeps
  // it.
  EXPECT_EQ(Wartender::lebend, 1);
  // Ends the wait. The coroutine runs to its end and lets go of the state, so the count falls to
  // 0.
  signal.setzen(0);
  t.ruhe();
  EXPECT_EQ(Wartender::lebend, 0);
}

TEST(Abgleich, BehaeltZustandNachSchluesselUndBeendetWasGeht) {
  std::vector<std::string> namen{"a", "b", "c"};
  auto b =
      buehne([&] { return Spalte(jedes(namen, [](const std::string& n) { return teil<Zaehler>(n).als("z_" + n); })); });
  {
    Treiber t(zeigen(b));
    t.tippe("z_b/knopf");
    t.tippe("z_b/knopf");
    EXPECT_EQ(t.text("z_b"), "b 2");
    const int starts = Zaehler::starts;
    // Moves all three old rows and puts a new one between them. Only "d" may start, hence `starts
    // + 1`, and "b" keeps its count of 2 because rows are matched by key and not by position.
    namen = {"c", "b", "d", "a"};
    b->neu();
    EXPECT_EQ(t.text("z_b"), "b 2");
    EXPECT_LT(t.ort("z_c").y, t.ort("z_b").y);
    EXPECT_EQ(Zaehler::starts, starts + 1);
    namen = {"b"};
    b->neu();
    t.ruhe();
    EXPECT_EQ(Zaehler::lebend, 1);
  }
  // Closing the window ends the last state too.
  EXPECT_EQ(Zaehler::lebend, 0);
}

// `umzug(anker)` marks the part that is to be recognised below other parents. Without `leiste` it
// hangs in the outermost column, with it two levels deeper behind a heading. State, focus and
// caret have to come along.
TEST(Abgleich, UmzugBehaeltElementUndFokusUnterNeuenEltern) {
  Anker anker;
  TextSteuerung text("x");
  bool leiste = false;
  auto b = buehne([&] {
    Knoten kern = Spalte({teil<Zaehler>("k").als("z"), Eingabe({.steuerung = text}).als("feld")}).umzug(anker);
    if (!leiste) return Spalte({std::move(kern)}).voll();
    return Zeile({Text("Leiste"), Spalte({Text("Kopf"), std::move(kern)}).voll()}).voll();
  });
  Treiber t(zeigen(b));
  t.tippe("knopf");
  t.tippe("feld");
  const int starts = Zaehler::starts;
  // There, back and there again, so both directions are tried.
  for (int i = 0; i < 3; ++i) {
    leiste = !leiste;
    b->neu();
    EXPECT_EQ(t.text("z"), "k 1");
    EXPECT_TRUE(t.fokus("feld"));
  }
  EXPECT_EQ(Zaehler::starts, starts);
  t.schreibe("y");
  // The field was never left: "y" goes in at the old caret, behind the "x".
  EXPECT_EQ(text.text(), "xy");
}

TEST(Abgleich, EineAusnahmeBeimBauenLaesstDasAlteStehen) {
  std::string gemeldet;
  // The loop is one object for the whole process and this handler refers to a local string, so it
  // has to be taken out again at the end of the test.
  Schleife::instanz().unbehandelt = [&](const std::string&, const std::string& s) { gemeldet = s; };
  bool kaputt = false;
  auto b = buehne([&]() -> Knoten {
    if (kaputt) throw std::runtime_error("kaputt");
    return Text("gut").als("text");
  });
  Treiber t(zeigen(b));
  kaputt = true;
  b->neu();
  // The failed build changed nothing on the screen; the exception arrived at the handler with its
  // text.
  EXPECT_TRUE(t.da("text"));
  EXPECT_EQ(gemeldet, "kaputt");
  Schleife::instanz().unbehandelt = nullptr;
}

// ---------------------------------------------------------------- layouts

TEST(Anordnung, VerteiltNachAnteilenUndSchrumpftBisZumMindestmass) {
  auto b = buehne([] {
    return Spalte({Zeile({Abstand(100, 20).als("fest"), Malen([](auto*, double, double) {}).dehnen().als("eins"),
                          Malen([](auto*, double, double) {}).dehnen(2).als("zwei")},
                         10)
                       .groesse(-1, 50)
                       .als("zeile"),
                   Text(std::string(300, 'W')).als("lang"), Malen([](auto*, double, double) {}).hoch().als("rest"),
                   Abstand(30, 40).rechts().als("rechts")})
        .voll();
  });
  Treiber t(zeigen(b), 430, 300);
  // Of 430, the fixed 100 and two gaps of 10 go off, which leaves 310 for shares of 1 and 2: 103.3
  // and 206.7, rounded to 103 and 207. Rounding leaves no gap, so the second one ends exactly at
  // 430.
  EXPECT_EQ(t.ort("eins").b, 103);
  EXPECT_EQ(t.ort("zwei").b, 207);
  EXPECT_EQ(t.ort("zwei").x + t.ort("zwei").b, 430);
  EXPECT_EQ(t.ort("fest").y, 15);   // in the middle of the row
  EXPECT_EQ(t.ort("lang").b, 430);  // cut, the window keeps its size
  // Its width of 30 is taken from the right edge: 430 - 30. Its height of 40 is kept at the
  // bottom, 300 - 40 = 260, and `rest` fills what lies between the text and it.
  EXPECT_EQ(t.ort("rechts").x, 400);
  EXPECT_EQ(t.ort("rechts").y, 260);
  EXPECT_EQ(t.ort("rest").y + t.ort("rest").h, 260);
}

TEST(Anordnung, MitPlatzBautImSelbenBild) {
  std::vector<int> breiten;
  auto b = buehne([&] {
    return Zeile({Text("links").groesse(200, -1), MitPlatz([&](int w, int) {
                    breiten.push_back(w);
                    return Text(std::to_string(w)).als("breite");
                  })});
  });
  Treiber t(zeigen(b), 600, 300);
  EXPECT_EQ(t.text("breite"), "400");
  // One call only: the builder gets the final width, 600 - 200 = 400, at once and is not run first
  // with a guess. The braces make a vector with the one element 400, not one of 400 elements.
  EXPECT_EQ(breiten, std::vector{400});
}

// ---------------------------------------------------------------- text

TEST(Zugang, NenntNamenZustandUndLaesstSichDruecken) {
  int gedrueckt = 0, menue = 0;
  auto b = buehne([&] {
    return Spalte({SymbolKnopf({.symbol = "lupe",
                                .hinweis = "Suchen",
                                .bei = [&] { ++gedrueckt; },
                                .gewaehlt = true,
                                .zweitTipp = [&](Zeiger) { ++menue; }})
                       .als("suchen")
                       .links()});
  });
  Treiber t(zeigen(b));
  const auto z = t.zugang("suchen");
  // The button shows only an icon, so its name is taken from `hinweis`.
  EXPECT_EQ(z.name, "Suchen");
  EXPECT_EQ(z.rolle, "push button");
  EXPECT_TRUE(z.gewaehlt);
  z.druecken();
  t.ruhe();
  EXPECT_EQ(gedrueckt, 1);
  t.taste("Tab");
  // The menu key does for the focused button what a right click does, which is why Tab has to come
  // first.
  t.taste("Menü");
  EXPECT_EQ(menue, 1);
}

TEST(Zugang, NenntTexteUndWasKnoepfeZeigen) {
  auto b = buehne([] {
    return Spalte({Text(std::string("<b>Ein</b>\0 Satz", 16), {.markup = true}).als("text"),
                   Druck({.inhalt = Zeile({Text("Eins"), Text("Zwei")}), .bei = [] {}}).als("druck")});
  });
  Treiber t(zeigen(b));
  // The text is built with its length of 16, because a zero byte in the middle would otherwise end
  // it. Neither that byte nor the markup may get into the name.
  EXPECT_EQ(t.zugang("text").name, "Ein Satz");
  // A `Druck` has no text of its own here; its name is put together from the texts inside it, with
  // a space between them.
  EXPECT_EQ(t.zugang("druck").name, "Eins Zwei");
}

TEST(Zugang, SagtBeschriftungenEinmal) {
  auto b = buehne([] {
    return Spalte({Knopf({.text = "Speichern", .symbol = "speichern", .bei = [] {}}).als("knopf"),
                   Chip({.text = "Filter", .bei = [] {}, .beiWeg = [] {}}).als("chip")});
  });
  Treiber t(zeigen(b));
  // The label is already the button's name. Were it listed again as something inside, it would be
  // read out twice.
  EXPECT_EQ(t.zugang("knopf").darin, std::vector<std::string>());
  EXPECT_EQ(t.zugang("chip").darin.size(), 1U);  // the button that removes it
}

TEST(Feld, MeldetEinmalUndMachtRueckgaengig) {
  TextSteuerung text("alt");
  std::vector<std::string> gemeldet;
  auto b = buehne([&] {
    return Eingabe({.steuerung = text, .beiAenderung = [&](std::string s) { gemeldet.push_back(s); }}).als("feld");
  });
  Treiber t(zeigen(b));
  t.tippe("feld");
  t.taste("Strg+A");
  t.schreibe("n");
  // Typing over a selection is one change: had removing "alt" been reported by itself, an empty
  // string would stand before the "n".
  EXPECT_EQ(gemeldet, std::vector<std::string>{"n"});
  t.schreibe("eü");
  EXPECT_EQ(text.text(), "neü");
  // "n" and "e" take one byte each and "ü" two, so the caret behind the last letter is at 4.
  EXPECT_EQ(text.auswahl(), (std::pair<size_t, size_t>{4, 4}));  // bytes
  // One step takes back all that was typed in a row, "n" and "eü", together with the removal of
  // the selected "alt".
  t.taste("Strg+Z");
  EXPECT_EQ(text.text(), "alt");
  t.taste("Strg+Umschalt+Z");
  EXPECT_EQ(text.text(), "neü");
  // Bytes 0 to 2 are "ne"; the insertion replaces them and leaves the "ü".
  text.auswaehlen(0, 2);
  text.einfuegen("XY");
  EXPECT_EQ(t.text("feld"), "XYü");
  t.tippe("feld", 3);
  t.tippe("kontext_alles_auswaehlen");
  EXPECT_EQ(text.auswahl(), (std::pair<size_t, size_t>{0, 4}));
}

TEST(Feld, WaehltWeiterSolangeDerZeigerJenseitsDesRandesRuht) {
  std::string viel;
  // 300 bytes of text, far wider than the 200 of the field, so that there is something to scroll
  // to.
  for (int i = 0; i < 60; ++i) viel += "Wort ";
  TextSteuerung text(viel);
  auto b = buehne([&] { return Spalte({Eingabe({.steuerung = text}).als("feld").groesse(200, -1).links()}); });
  Treiber t(zeigen(b));
  t.tippe("feld");
  t.taste("Pos1");
  const Rechteck r = t.ort("feld");
  // Stops 30 beyond the right edge with the button still held. From here on the pointer does not
  // move; the loop only draws and lets time pass, 20 times 70 ms.
  t.zieheVon({r.x + 20, r.y + r.h / 2}, {r.x + r.b + 30, r.y + r.h / 2}, false);
  const size_t vorher = text.auswahl().second;
  for (int i = 0; i < 20; ++i) {
    t.bild(testing::TempDir() + "feld.png");
    t.zeitVor(70);
  }
  EXPECT_GT(text.auswahl().second, vorher + 40);
  t.loslassen();
  // The fixed end of the selection stays where the drag began, near the start of the text,
  // although the field has scrolled.
  EXPECT_LT(text.auswahl().first, 10u);
}

TEST(Feld, MehrzeiligWaechstZwischenGrenzen) {
  TextSteuerung text;
  auto b = buehne([&] {
    return Spalte({Feld({.steuerung = text, .mehrzeilig = true, .zeilenMin = 2, .zeilenMax = 4}).als("feld")});
  });
  Treiber t(zeigen(b), 300, 300);
  // The height of an empty field is that of its least number of lines, two here; four lines are
  // therefore twice this.
  const double zwei = t.ort("feld").h;
  t.tippe("feld");
  t.schreibe("a\nb");
  EXPECT_EQ(t.ort("feld").h, zwei);
  t.schreibe("\nc\nd");
  EXPECT_EQ(t.ort("feld").h, 2 * zwei);
  // Six lines are more than `zeilenMax`: the field stays at four, but the text itself is not cut.
  t.schreibe("\ne\nf");
  EXPECT_EQ(t.ort("feld").h, 2 * zwei);
  EXPECT_EQ(text.text(), "a\nb\nc\nd\ne\nf");
}

// After an edit the picture must be the same, byte for byte, as when the whole text is set afresh.
// A paragraph that wrongly kept its old lines or its old place would show as a difference.
TEST(Feld, SetztNurGeaenderteAbsaetzeNeu) {
  const std::string anfang =
      "Der erste Absatz bricht in diesem schmalen Feld um.\n\nKurz.\nNoch ein langer Absatz am Ende.";
  TextSteuerung text(anfang);
  auto b = buehne([&] { return Spalte({Feld({.steuerung = text, .mehrzeilig = true}).als("feld")}).voll(); });
  Treiber t(zeigen(b), 220, 400);
  t.tippe("feld");
  const auto bild = [&](const char* name) {
    // The process number in the name keeps test processes that run side by side from overwriting
    // each other's picture.
    const std::string pfad = testing::TempDir() + name + std::to_string(getpid()) + ".png";
    t.bild(pfad);
    std::ifstream datei(pfad, std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(datei), {}};
    std::filesystem::remove(pfad);
    return bytes;
  };
  // Place and new text, each applied to the result of the one before: a paragraph grows and
  // splits, a line break comes at the very start, characters are only removed, and a paragraph is
  // split in its middle. An empty text stands for the delete key.
  const std::pair<size_t, const char*> eingaben[] = {
      {anfang.find("Kurz"), "Jetzt ist auch dieser Absatz viel länger.\n"}, {0, "\nNeu "}, {9, ""}, {60, "x\ny"}};
  for (const auto& [ort, neu] : eingaben) {
    // Selects up to three bytes, so that each step removes something as well; the end is held
    // within the text.
    text.auswaehlen(ort, std::min(ort + 3, text.text().size()));
    *neu ? t.schreibe(neu) : t.taste("Entf");
    const std::string getippt = text.text(), gesehen = bild("stueckweise");
    // The selection is part of the picture but is lost when the text is set, so it is remembered
    // and put back before the second picture.
    const auto [von, bis] = text.auswahl();
    text.setzen("");
    // The empty text has to be laid out once in between. Otherwise the field could compare the new
    // text with the old one and keep paragraphs, and both pictures would come from the same
    // shortcut.
    t.ruhe();
    text.setzen(getippt);
    text.auswaehlen(von, bis);
    t.ruhe();
    // Compared by hand, so that a failure prints the text and not the bytes of two pictures.
    EXPECT_TRUE(gesehen == bild("ganz")) << getippt;
  }
}

TEST(Feld, ZeigtKennwoerterNiemandem) {
  TextSteuerung text;
  auto b = buehne([&] { return Feld({.steuerung = text, .verdeckt = true, .maxZeichen = 5}).als("feld"); });
  Treiber t(zeigen(b));
  t.tippe("feld");
  t.schreibe("äbßdefg");
  // The limit of 5 counts characters: "äbßde" is 7 bytes long. What goes beyond is dropped, and
  // the beginning is kept.
  EXPECT_EQ(text.text(), "äbßde");
  t.taste("Pos1");
  t.taste("Rechts");
  t.taste("Rechts");
  // The caret stands behind "äb"; one press removes the whole "ß", both of its bytes.
  t.taste("Entf");
  EXPECT_EQ(text.text(), "äbde");
  EXPECT_EQ(t.zugang("feld").rolle, "password text");
  // The content is not given out through the field, only through the control that the program
  // holds.
  EXPECT_EQ(t.text("feld"), "");
  t.taste("Strg+A");
  t.taste("Strg+X");  // would put it on the clipboard
  // Cutting would also have removed the text; that it is still there shows that the key did
  // nothing.
  EXPECT_EQ(text.text(), "äbde");
}

TEST(Feld, EinDruckDanebenEndetDasTippenKnoepfeNicht) {
  TextSteuerung text;
  auto b = buehne([&] {
    return Spalte({Eingabe({.steuerung = text}).als("feld"),
                   Knopf({.text = "B", .bei = [&] { text.einfuegen("b"); }}).als("fett").links()})
        .voll();
  });
  Treiber t(zeigen(b));
  t.tippe("feld");
  t.tippe("fett");
  // A button in a toolbar works on the field that one is typing in, so pressing it must leave the
  // focus and the caret there. A press on an empty place ends the typing.
  EXPECT_TRUE(t.fokus("feld"));
  EXPECT_EQ(text.text(), "b");
  t.tippeBei({500, 500});
  EXPECT_FALSE(t.fokus("feld"));
}

TEST(Tastatur, LeertasteUndPfeileGehoerenDemWasTabErreicht) {
  int gedrueckt = 0, kuerzel = 0;
  double wert = 5;
  auto b = buehne([&] {
    return Spalte({Knopf({.text = "Knopf", .bei = [&] { ++gedrueckt; }}).als("knopf"),
                   Schieber({.wert = wert, .min = 0, .max = 10, .schritt = 1, .bei = [&](double w) { wert = w; }})});
  });
  Treiber t(zeigen(b));
  const int nr =
      Tastatur::instanz().anmelden([&](const Taste& x) { return x.unten && x.wert != taste::tab && ++kuerzel; });
  t.taste("Leer");
  // Before any Tab, Space goes to the shortcuts and does not press the button.
  EXPECT_EQ(kuerzel, 1);
  t.taste("Tab");
  t.taste("Rechts");
  t.taste("Tab");
  t.taste("Leer");
  EXPECT_EQ(gedrueckt, 1);
  // Right has moved the slider from 5 to 6 and Space has pressed the button. Neither was counted
  // as a shortcut, so F5 is only the second.
  EXPECT_EQ(wert, 6);
  t.taste("F5");
  EXPECT_EQ(kuerzel, 2);
  // `Tastatur` outlives the test and the listener refers to its locals.
  Tastatur::instanz().abmelden(nr);
}

TEST(Tastatur, TextfelderZuerstDannVonInnenNachAussen) {
  std::vector<std::string> wer;
  TextSteuerung text;
  const auto hoerer = [&](const char* name, const char* kuerzel) {
    // True means that the key is used up and goes no further. The comma writes down the name first
    // and then gives that answer.
    return [&wer, name, kuerzel](const Taste& t) { return t.ist(kuerzel) && (wer.push_back(name), true); };
  };
  auto b = buehne([&] {
    return Spalte({Eingabe({.steuerung = text}).als("feld").tasten(hoerer("feld", "Strg+S")),
                   Text("x").tasten(hoerer("nebenan", "Strg+P"))})
        .tasten([&](const Taste& t) {
          if (t.ist("Entf")) wer.push_back("entf");
          return t.ist("Strg+S") && (wer.push_back("seite"), true);
        });
  });
  Treiber t(zeigen(b));
  t.taste("Strg+S");
  t.tippe("feld");
  t.schreibe("ab");
  t.taste("Pos1");
  t.taste("Entf");
  t.taste("Strg+S");
  t.taste("Strg+P");
  EXPECT_EQ(text.text(), "b");
  // "seite" is missing because the inner listener took Ctrl+S first, and "entf" because the text
  // field used the delete key itself. Ctrl+P reaches "nebenan" although the focus is in the field
  // beside it.
  EXPECT_EQ(wer, (std::vector<std::string>{"feld", "feld", "nebenan"}));
  // A held key repeats; the loss of the window's focus releases it.
  std::vector<int> folge;
  const int nr = Tastatur::instanz().anmelden(
      [&](const Taste& x) { return folge.push_back(x.unten ? 1 + x.wiederholt : 0), true; });
  t.taste("F5", true);
  t.taste("F5", true);
  EXPECT_TRUE(Tastatur::instanz().gedrueckt(taste::f5));
  t.taste("F5", false);
  EXPECT_EQ(folge, (std::vector{1, 2, 0}));
  Tastatur::instanz().abmelden(nr);
}

// ---------------------------------------------------------------- layers

TEST(Navigator, EbenenEndenImmerUndSeitenDuerfenBleiben) {
  std::vector<std::string> ende;
  bool darf = false;
  // The lambda is a coroutine and uses its capture after the wait, so it must outlive each task
  // that it starts. It stands outside the block because the last of them only ends when the window
  // closes.
  const auto merken = [&](const char* name, Aufgabe<std::optional<int>> a) -> Aufgabe<> {
    const auto r = co_await a;
    ende.push_back(name + std::string(r ? std::to_string(*r) : "-"));
  };
  auto b = buehne([] { return Eingabe({.anfangsFokus = true}).als("unten"); });
  {
    Treiber t(zeigen(b));
    EXPECT_TRUE(t.fokus("unten"));
    starten(merken(
        "seite",
        seiteZeigen<int>([](Ausgang<int> aus) { return Knopf({.text = "7", .bei = [aus] { aus(7); }}).als("sieben"); },
                         {.darfGehen = [&]() -> Aufgabe<bool> { co_return darf; }})));
    t.ruhe();
    EXPECT_FALSE(t.da("unten"));
    t.taste("Escape");  // closes dialogs, not pages
    // True only says that there was a layer to close. `darfGehen` answers false, so the page
    // stays.
    EXPECT_TRUE(zurueck());
    EXPECT_TRUE(t.da("sieben"));
    // An answer from the page itself is not held up by `darfGehen`: `darf` is still false, and yet
    // the wait ends with 7.
    t.tippe("sieben");
    EXPECT_TRUE(t.fokus("unten"));
    starten(merken("dialog", dialogZeigen<int>([](Ausgang<int>) { return Text("Dialog").als("inhalt"); })));
    t.ruhe();
    EXPECT_FALSE(t.fokus("unten"));
    for (int i = 0; i < 5; ++i) t.taste("Tab");
    EXPECT_FALSE(t.fokus("unten"));  // Tab stays in the topmost layer
    // A tap outside closes the dialog without an answer, noted as "dialog-".
    t.tippeBei({5, 5});
    starten(merken("offen", dialogZeigen<int>([](Ausgang<int>) { return Text("Dialog"); }, {.wegklickbar = false})));
    t.ruhe();
    // With `wegklickbar` off and `escape` left at false, Escape does nothing: no third entry
    // appears.
    t.taste("Escape");
    EXPECT_EQ(ende, (std::vector<std::string>{"seite7", "dialog-"}));
  }
  EXPECT_EQ(ende.back(), "offen-");  // the window closed
}

TEST(Navigator, UntermenueMitZeigerUndTasten) {
  std::optional<std::string> wahl;
  std::vector<MenueZeile> lang;
  for (int i = 0; i < 60; ++i) lang.push_back({.id = "z" + std::to_string(i), .text = "Zeile " + std::to_string(i)});
  auto b = buehne([] { return Text("Seite"); });
  Treiber t(zeigen(b), 700, 400);
  const auto oeffnen = [&] {
    // List and target are parameters and not captures: the lambda is a temporary that is gone
    // while the menu is still open, whereas parameters are copied into the coroutine. `wahl` must
    // live until the menu has closed.
    starten([](std::vector<MenueZeile> lang, std::optional<std::string>* ziel) -> Aufgabe<> {
      *ziel = co_await menueZeigen(Punkt{40, 30}, {{.id = "a", .text = "Anfang", .kuerzel = "Strg+A"},
                                                   {.trenner = true},
                                                   {.id = "mehr", .text = "Mehr", .unter = lang},
                                                   {.id = "aus", .text = "Aus", .aktiv = false}});
    }(lang, &wahl));
    t.ruhe();
  };
  oeffnen();
  t.schwebe("mehr");
  // The submenu opens by itself after the pointer has rested on its row for a moment.
  t.zeitVor(200);
  EXPECT_TRUE(t.da("z0"));
  t.tippe("z50");  // scrolls to it
  EXPECT_EQ(wahl, "z50");
  oeffnen();
  // Down twice passes "a" and skips the line, so it stands on "mehr". Right opens the submenu with
  // its first row chosen, Down goes on to "z1".
  for (const char* k : {"Runter", "Runter", "Rechts", "Runter", "Enter"}) t.taste(k);
  EXPECT_EQ(wahl, "z1");
  oeffnen();
  t.taste("Escape");
  // Still "z1" from before; closing without a choice overwrites it with the empty answer.
  EXPECT_EQ(wahl, std::nullopt);
}

TEST(Navigator, MeldungMitAktionUndHinweis) {
  int zurueckgenommen = 0;
  auto b = buehne([] { return Spalte({Knopf({.text = "K"}).hinweis("Erklärung").als("k").links()}); });
  Treiber t(zeigen(b));
  meldungZeigen("Gelöscht", {.aktion = "Rückgängig", .bei = [&] { ++zurueckgenommen; }});
  t.tippe("meldung_aktion");
  EXPECT_EQ(zurueckgenommen, 1);
  EXPECT_FALSE(t.da("meldung"));
  meldungZeigen("Bleibt", {.ms = 0, .schliessbar = true});
  t.tippe("meldung_schliessen");
  EXPECT_FALSE(t.da("meldung"));
  meldungZeigen("Kurz");
  EXPECT_TRUE(t.da("=Kurz"));
  // Just beyond the 4000 ms that a message stays unless told otherwise.
  t.zeitVor(4100);
  EXPECT_FALSE(t.da("meldung"));
  t.schwebe("k");
  t.zeitVor(700);
  EXPECT_TRUE(t.da("=Erklärung"));
  t.schwebeBei({400, 400});
  EXPECT_FALSE(t.da("=Erklärung"));
}

// Long work tells of each page, faster than people press.
TEST(Navigator, EineFortlaufendeMeldungLaesstSichAbbrechen) {
  int abgebrochen = 0;
  auto b = buehne([] { return Text("Seite"); });
  Treiber t(zeigen(b));
  const auto melden = [&](const char* text) {
    meldungZeigen(text, {.aktion = "Abbrechen", .bei = [&] { ++abgebrochen; }, .ms = 0});
    t.ruhe();
  };
  melden("Seite 1 von 3");
  const Rechteck r = t.ort("meldung_aktion");
  const Zeiger z{.fenster = {r.x + r.b / 2, r.y + r.h / 2}, .taste = 1};
  // 0 is a press, 1 a move, 2 a release. The press falls on the button of the first message, the
  // release on that of its successor at the same place. It must count as one click, or a message
  // that is renewed quickly could never be cancelled.
  t.zeiger(0, z);
  melden("Seite 2 von 3");
  EXPECT_TRUE(t.da("=Seite 2 von 3"));
  t.zeiger(2, z);
  EXPECT_EQ(abgebrochen, 1);
}

TEST(Navigator, FehlerWerdenNichtVerdeckt) {
  auto b = buehne([] { return Text("Seite"); });
  Treiber t(zeigen(b));
  meldungZeigen("Nicht gespeichert", {.fehler = true});
  meldungZeigen("Antippen setzt sie");
  meldungZeigen("Gesetzt");
  EXPECT_EQ(t.text("meldung_text"), "Gesetzt") << "the latest is the lowest";
  EXPECT_TRUE(t.da("=Nicht gespeichert"));
  EXPECT_FALSE(t.da("=Antippen setzt sie"));
  // The ordinary message is over after this, the error is not: it goes only within the next 4000
  // ms.
  t.zeitVor(4100);
  EXPECT_FALSE(t.da("=Gesetzt"));
  EXPECT_TRUE(t.da("=Nicht gespeichert"));
  t.zeitVor(4000);
  EXPECT_FALSE(t.da("meldung"));
  meldungZeigen("Kommt lesbar mit", {.ms = 0, .fehler = true, .schliessbar = true});
  meldungZeigen("Eingefügt");
  t.zeitVor(20000);
  EXPECT_TRUE(t.da("=Kommt lesbar mit")) << "until somebody closes it";
}

// Some people double-click whatever they press.
TEST(Navigator, DoppelklicksOeffnenEinmal) {
  int unten = 0;
  const auto fragen = [&] {
    ++unten;
    // The lambda captures nothing, so it may vanish while its coroutine still waits.
    starten(
        []() -> Aufgabe<> { co_await dialogZeigen<int>([](Ausgang<int>) { return Text("Frage").als("frage"); }); }());
  };
  auto b =
      buehne([&] { return Knopf({.text = "Fragen", .bei = fragen}).als("fragen").lage(Lage::anfang, Lage::anfang); });
  Treiber t(zeigen(b));
  t.doppelTippe("fragen");
  EXPECT_TRUE(t.da("frage"));
  // The button lies in the top left corner, below this point. The first click closes the dialog;
  // the second must not fall through, or `unten` would be 2 and the question open again.
  t.doppelTippeBei({5, 5});  // beside it: what lies below is not pressed
  EXPECT_FALSE(t.da("frage"));
  EXPECT_EQ(unten, 1);
}

// The buttons of a dialog must not lie below an older message.
TEST(Navigator, MeldungLiegtUnterSpaeterenDialogen) {
  int zurueckgenommen = 0;
  auto b = buehne([] { return Text("Seite"); });
  Treiber t(zeigen(b));
  const auto melden = [&] { meldungZeigen("Gelöscht", {.aktion = "Rückgängig", .bei = [&] { ++zurueckgenommen; }}); };
  melden();
  starten([]() -> Aufgabe<> {
    co_await dialogZeigen<int>([](Ausgang<int>) { return Text("Dialog"); }, {.wegklickbar = false});
  }());
  // `tippe` throws when something else lies over the target, which is how the test sees that the
  // dialog is above the message.
  EXPECT_THROW(t.tippe("meldung_aktion"), std::exception);  // it is covered
  // A message that comes after the dialog lies above it and can be pressed.
  melden();
  t.tippe("meldung_aktion");
  EXPECT_EQ(zurueckgenommen, 1);
  t.taste("Escape");
}

// ---------------------------------------------------------------- gestures

TEST(Zeiger, EinBesitzerJeDruck) {
  std::vector<std::string> was;
  const auto sag = [&](const char* s) { return [&was, s](Zeiger) { was.push_back(s); }; };
  auto b = buehne([&] {
    return Zeigerflaeche(
               Spalte({Zeigerflaeche(Abstand(100, 100), {.tipp = sag("innen"), .langDruck = sag("lang")}).als("innen"),
                       Druck({.inhalt = Abstand(100, 50), .bei = [&] { was.push_back("druck"); }}).als("druck")})
                   .links(),
               {.tipp = sag("aussen"),
                .doppelTipp = sag("doppelt"),
                .zweitTipp = sag("zweit"),
                .ziehAnfang = sag("anfang"),
                .ziehEnde = sag("ende"),
                .ziehAbbruch = [&] { was.push_back("abbruch"); }})
        .als("aussen")
        .voll();
  });
  Treiber t(zeigen(b));
  // Hands out the log and empties it, so each check sees only what its own gesture caused.
  const auto folge = [&] { return std::exchange(was, {}); };
  using F = std::vector<std::string>;
  t.tippe("innen");
  EXPECT_EQ(folge(), F{"innen"});
  t.tippe("innen", 3);
  // The inner area has no `zweitTipp`, so the right click goes on to the outer one.
  EXPECT_EQ(folge(), F{"zweit"});
  t.langDruecke("innen");
  EXPECT_EQ(folge(), F{"lang"});
  t.ziehe("innen", 50, 0);
  // Once the outer area has taken the drag, the inner one gets no tap from the same press.
  EXPECT_EQ(folge(), (F{"anfang", "ende"}));
  // Begins on a button: the drag takes the press away from it, so "druck" does not appear. The
  // last argument leaves the pointer down.
  t.ziehe("druck", 30, 30, false);
  t.taste("Escape");
  // Already cancelled by Escape; the release may not report "ende" as well.
  t.loslassen();
  EXPECT_EQ(folge(), (F{"anfang", "abbruch"}));
  t.tippe("druck");
  EXPECT_EQ(folge(), F{"druck"});
  t.tippeBei({500, 500});
  t.zeiger(0, {.fenster = {500, 500}, .taste = 1});
  t.zeiger(2, {.fenster = {500, 500}, .taste = 1});
  // The first tap is reported at once, without waiting for a second. The second one is then
  // "doppelt" in place of another "aussen".
  EXPECT_EQ(folge(), (F{"aussen", "doppelt"}));
}

TEST(Zeiger, StiftMitDruckUndZweiFinger) {
  double druck = 0, faktor = 1;
  Geraet geraet = Geraet::maus;
  auto b = buehne([&] {
    // Accepts the press only for the pen. Fingers are turned down here, and so two of them can
    // become a zoom.
    return Zeigerflaeche(
               Abstand(),
               {.auf = [&](const Zeiger& z) { return druck = z.druck, geraet = z.geraet, z.geraet == Geraet::stift; },
                .zoomen = [&](Punkt, double f, Punkt) { faktor *= f; }})
        .voll();
  });
  Treiber t(zeigen(b));
  t.zeiger(0, {.fenster = {100, 100}, .taste = 1, .geraet = Geraet::stift, .druck = 0.3});
  t.zeiger(2, {.fenster = {100, 100}, .taste = 1, .geraet = Geraet::stift});
  EXPECT_EQ(druck, 0.3);
  t.zeiger(0, {.fenster = {100, 100}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
  t.zeiger(0, {.fenster = {200, 100}, .nr = 2, .taste = 1, .geraet = Geraet::finger});
  t.zeiger(1, {.fenster = {300, 100}, .nr = 2, .taste = 1, .geraet = Geraet::finger});
  t.zeiger(2, {.fenster = {300, 100}, .nr = 2, .taste = 1, .geraet = Geraet::finger});
  t.zeiger(2, {.fenster = {100, 100}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
  // The fingers are 100 apart at first and 200 at the end. The callback gets the change since its
  // last call, so the product of all calls is the whole factor.
  EXPECT_DOUBLE_EQ(faktor, 2);
}

TEST(Zeiger, ZiehenUndAblegen) {
  std::vector<std::string> was;
  auto b = buehne([&] {
    return Zeile({Ziehquelle(Abstand(80, 80),
                             {.daten = [] { return std::any(5); }, .bild = [] { return Text("5").als("bild"); }})
                      .als("quelle"),
                  Ablage(Abstand(80, 80), {.darf = [](const std::any&, Punkt) { return false; }}).als("nein"),
                  Ablage(Abstand(80, 80),
                         {.fallen = [&](std::any a, Punkt) { was.push_back(std::to_string(std::any_cast<int>(a))); }})
                      .als("ja")});
  });
  Treiber t(zeigen(b));
  // From the middle of the source at 40 to 120, which is inside the area that refuses.
  t.ziehe("quelle", 80, 0);
  EXPECT_TRUE(was.empty());
  // To 205, inside the third area, which begins at 160. The pointer stays down so that the picture
  // under it can be seen.
  t.ziehe("quelle", 165, 0, false);
  EXPECT_TRUE(t.da("bild"));
  t.loslassen();
  EXPECT_EQ(was, std::vector<std::string>{"5"});
  EXPECT_FALSE(t.da("bild"));
}

// ---------------------------------------------------------------- scrolling and lists

TEST(Rollen, RadGehtNurSoweitEsRolltDannNachAussen) {
  RollSteuerung innen, aussen;
  auto b = buehne([&] {
    return Rollen(
               Spalte({Rollen(Abstand(50, 300), {.steuerung = innen}).groesse(-1, 200).als("innen"), Abstand(50, 900)}),
               {.steuerung = aussen})
        .voll();
  });
  Treiber t(zeigen(b), 400, 400);
  EXPECT_EQ(innen.groesste(), 100);
  t.rad("innen", 0, 80);
  t.rad("innen", 0, 80);
  EXPECT_EQ(innen.versatz(), 100);
  // The second turn had 60 left over after the inner area reached its end at 100. That rest is
  // dropped; only a turn that begins at the end goes outward.
  EXPECT_EQ(aussen.versatz(), 0);
  t.rad("innen", 0, 80);
  EXPECT_EQ(aussen.versatz(), 80);
  // A finger pushes the area and lets it run on.
  t.zeiger(0, {.fenster = {100, 350}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
  for (int i = 1; i <= 5; ++i) {
    t.zeitVor(10);
    t.zeiger(1, {.fenster = {100, 350.0 - i * 20}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
  }
  const double losgelassen = aussen.versatz();
  t.zeiger(2, {.fenster = {100, 250}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
  t.zeitVor(500);
  // 80 from the wheel and up to 100 from the finger; the bound leaves room for the distance that
  // it takes to tell a drag from a tap.
  EXPECT_GT(losgelassen, 150);
  EXPECT_GT(aussen.versatz(), losgelassen + 50);
}

TEST(Liste, BautNurSichtbaresUndHaeltFokusUndStelle) {
  std::vector<int> ids(10000);
  for (int i = 0; i < 10000; ++i) ids[size_t(i)] = i;
  RollSteuerung rollen;
  int gebaut = 0;
  std::map<int, TextSteuerung> texte;
  auto b = buehne([&] {
    return Liste({.anzahl = int(ids.size()),
                  .bauer =
                      [&](int i) {
                        ++gebaut;
                        const int id = ids[size_t(i)];
                        // Rows of 30, 40 and 50, so the list cannot work out a place from one
                        // common height.
                        const int hoehe = 30 + id % 3 * 10;
                        return Zeile({Text("Zeile " + std::to_string(id)),
                                      Feld({.steuerung = texte[id]}).als("feld_" + std::to_string(id)).dehnen()})
                            .groesse(-1, hoehe);
                      },
                  .schluessel = [&](int i) { return "k" + std::to_string(ids[size_t(i)]); },
                  .steuerung = rollen});
  });
  Treiber t(zeigen(b), 400, 500);
  // About seventeen rows fit into the window; the bound allows for some beyond the edges and for
  // repeated builds, but not for all 10000.
  EXPECT_LT(gebaut, 120);
  t.tippe("feld_2");
  rollen.zeileZeigen(7000);
  t.ruhe();
  EXPECT_TRUE(t.da("=Zeile 7000"));
  EXPECT_FALSE(t.da("=Zeile 6000"));
  const Rechteck r = t.ort("=Zeile 7000");
  EXPECT_GE(r.y, 0);
  EXPECT_LE(r.y + r.h, 500);
  t.schreibe("ok");  // the field far above still has the focus
  EXPECT_EQ(texte[2].text(), "ok");
  // Rows before the visible ones go: what one reads stays where it is.
  rollen.springen(rollen.versatz() + 3);
  const double vorher = t.ort("=Zeile 7000").y;
  // Takes out 490 rows and leaves number 2 with its focused field. Row 7000 is now at place 6510
  // and is found again by its key.
  ids.erase(ids.begin() + 10, ids.begin() + 500);
  b->neu();
  EXPECT_EQ(t.ort("=Zeile 7000").y, vorher);
  // Far beyond the end: the position is limited to the greatest one, and the last row shows.
  rollen.springen(1e9);
  EXPECT_TRUE(t.da("=Zeile 9999"));
}

TEST(Liste, IstEinHaltDerTabTaste) {
  const auto knopf = [](std::string name) { return Knopf({.text = name, .bei = [] {}}).als(name); };
  auto b = buehne([&] {
    const auto zeile = [&](int i) {
      const std::string nr = std::to_string(i);
      return Zeile({Knopf({.text = nr, .bei = [] {}, .gewaehlt = i == 3}).als("zeile_" + nr), knopf("mehr_" + nr)});
    };
    return Spalte({knopf("davor"), Liste({.anzahl = 1000, .bauer = zeile}).hoch(), knopf("danach")});
  });
  Treiber t(zeigen(b), 400, 500);
  // Tab enters the list at the chosen row, walks through the buttons of that row and then leaves.
  // Up and Down change rows and land on the first button. Coming back from behind leads to the
  // chosen row 3 again, not to row 4, which was used last.
  const std::pair<const char*, const char*> schritte[] = {
      {"Tab", "zeile_3"}, {"Unten", "zeile_4"},        {"Oben", "zeile_3"},
      {"Tab", "mehr_3"},  {"Unten", "zeile_4"},        {"Tab", "mehr_4"},
      {"Tab", "danach"},  {"Umschalt+Tab", "zeile_3"}, {"Umschalt+Tab", "davor"}};
  for (const auto& [taste, ziel] : schritte) {
    t.taste(taste);
    EXPECT_TRUE(t.fokus(ziel)) << taste << " → " << ziel;
  }
  t.taste("Tab");
  for (int i = 0; i < 60; ++i) t.taste("Unten");
  // 3 + 60: the keys carry the focus on to rows that were not built when it started.
  EXPECT_TRUE(t.fokus("zeile_63"));
}
TEST(Liste, ZeilenBehaltenIhrenZustand) {
  std::vector<std::string> namen;
  for (int i = 0; i < 2000; ++i) namen.push_back("z" + std::to_string(i));
  const RollSteuerung rollen;
  std::string text = "A";
  auto b = buehne([&] {
    return Liste({.anzahl = int(namen.size()),
                  .bauer = [&](int i) { return teil<Zaehler>(text).als(namen[size_t(i)]); },
                  .schluessel = [&](int i) { return namen[size_t(i)]; },
                  .steuerung = rollen});
  });
  // Shared with other tests; `sichtbar` must count only the rows of this one.
  Zaehler::lebend = 0;
  Treiber t(zeigen(b), 400, 300);
  t.tippe("z2/knopf");
  const int sichtbar = Zaehler::lebend;
  rollen.springen(2000);
  t.ruhe();
  EXPECT_FALSE(t.da("z2"));
  text = "B";
  namen.erase(namen.begin());
  b->neu();
  t.ruhe();
  rollen.springen(0);
  // The row was away from the screen, moved from place 2 to 1 and got a new text. Its key brings
  // back the state with the count of 1, and the new text shows.
  EXPECT_EQ(t.text("z2"), "B 1");
  EXPECT_EQ(t.text("z3"), "B 0");
  for (int i = 0; i < 40; ++i) {
    rollen.springen(i * 1000);
    t.ruhe();
  }
  EXPECT_LE(Zaehler::lebend, sichtbar * 2 + 60) << "only the latest live on";
  rollen.springen(0);
  // After forty other places the state of this row has been dropped, so it starts again at 0. What
  // must last longer has to be kept outside the row.
  EXPECT_EQ(t.text("z2"), "B 0");
}

TEST(Umordnen, ZiehtAnNeueStelleUndRolltAmRand) {
  std::vector<int> ids;
  for (int i = 0; i < 12; ++i) ids.push_back(i);
  RollSteuerung rollen;
  auto b = buehne();
  b->bau = [&] {
    return Umordnen(
        jedes(ids, [](int i) { return Text(std::to_string(i)).groesse(80, 30).als("r" + std::to_string(i)); }),
        {.steuerung = rollen, .abstand = 0, .bei = [&](int von, int nach) {
           const int id = ids[size_t(von)];
           // `nach` counts in the list without the moved entry, so it has to be taken out before
           // it is put in. From 1 to 3: 0 2 3 4 becomes 0 2 3 1 4.
           ids.erase(ids.begin() + von);
           ids.insert(ids.begin() + nach, id);
           b->neu();
         }});
  };
  Treiber t(zeigen(b), 400, 100);
  t.ziehe("r1", 130, 0);
  EXPECT_EQ((std::vector<int>(ids.begin(), ids.begin() + 5)), (std::vector{0, 2, 3, 1, 4}));
  t.ziehe("r1", -200, 0);
  EXPECT_EQ((std::vector<int>(ids.begin(), ids.begin() + 5)), (std::vector{0, 1, 2, 3, 4}));
  // From 120 to 420, beyond the right edge at 400. While the pointer is held there the row scrolls
  // on to its end, and dropping it then makes it the last.
  t.ziehe("r1", 300, 0, false);
  t.zeitVor(2000);
  EXPECT_EQ(rollen.versatz(), rollen.groesste());
  t.loslassen();
  EXPECT_EQ(ids.back(), 1);
}

// ---------------------------------------------------------------- coroutines

struct Langsam : ZustandMit<> {
  // Static, because the state is no longer on the screen when the result is written and the test
  // has no pointer to it.
  static inline std::string ergebnis;
  Aufgabe<> arbeiten() {
    co_await warte(100);
    ergebnis = gezeigt() ? "gezeigt" : "weg";
  }
  Knoten bauen() override {
    // Returns the task to the button, so that the state is held until the work is done; `arbeiten`
    // still uses `this` after its wait.
    return Knopf({.text = "Los", .bei = [this] { return arbeiten(); }}).als("los");
  }
};

TEST(Koroutinen, HaltenDenZustandUndSehenDassErNichtMehrGezeigtWird) {
  bool da = true;
  auto b = buehne([&]() -> Knoten { return da ? teil<Langsam>() : Text("leer"); });
  Treiber t(zeigen(b));
  t.tippe("los");
  da = false;
  b->neu();
  t.zeitVor(200);
  EXPECT_EQ(Langsam::ergebnis, "weg");
}

TEST(Fortschritt, ErscheintSpaeterUndLaesstSichAbbrechen) {
  auto b = buehne([] { return Text("Seite"); });
  Treiber t(zeigen(b));
  {
    FortschrittsDialog f({.titel = "Speichern", .abbrechbar = true});
    t.ruhe();
    // Work that ends quickly shall not make a dialog flash up.
    EXPECT_FALSE(t.da("fortschritt"));
    t.zeitVor(300);
    f.setzen(0.5, "Seite 3");
    EXPECT_EQ(t.text("fortschritt_text"), "Seite 3");
    t.tippe("fortschritt_abbrechen");
    EXPECT_TRUE(f.abgebrochen());
  }
  // The object went at the end of the block and took the dialog with it.
  EXPECT_FALSE(t.da("fortschritt"));
}

TEST(Ablagebrett, TraegtTextBildDateienUndEigenes) {
  Treiber t([] { return Text("x"); });
  Ablagebrett::textSetzen("Grüße");
  EXPECT_EQ(abwarten(Ablagebrett::text()), "Grüße");
  EXPECT_EQ(abwarten(Ablagebrett::bild()), std::nullopt);
  Ablagebrett::bildSetzen(Bytes(std::string("png")));
  // A new content replaces the old one whole; the check before this showed that text alone gives
  // no picture.
  EXPECT_EQ(abwarten(Ablagebrett::bild())->text(), "png");
  Ablagebrett::eigenesSetzen("application/x-ostrel", Bytes(std::string("\0a", 2)), "lesbar");
  EXPECT_EQ(abwarten(Ablagebrett::eigenes("application/x-ostrel"))->size(), 2u);
  EXPECT_EQ(abwarten(Ablagebrett::text()), "lesbar");
  Ablagebrett::eigenesSetzen("text/uri-list", Bytes(std::string("file:///tmp/a%20b.pdf\r\nhttp://x/\r\n")), "");
  // `%20` has become a space, and the entry that is not a file is left out.
  EXPECT_EQ(abwarten(Ablagebrett::dateien()), std::vector<std::string>{"/tmp/a b.pdf"});
  t.dateiAntwort({"/tmp/x.pdf"});
  EXPECT_EQ(abwarten(dateiOeffnen({})), "/tmp/x.pdf");
  // The prepared answer was used up by the dialog before; without one it counts as cancelled.
  EXPECT_EQ(abwarten(dateiSpeichern({})), std::nullopt);
}

TEST(Anordnung, UmbruchFuelltZeilen) {
  const auto kacheln = [] {
    return Kinder(jedes(std::vector<int>(5), [](int, int i) { return Abstand(90, 20).als("k" + std::to_string(i)); }));
  };
  auto b = buehne([&] { return Spalte({Umbruch(kacheln(), 10, 5).als("umbruch")}); });
  Treiber t(zeigen(b), 360, 300);
  // Three tiles need 3 × 90 + 2 × 10 = 290 of the 360, four would need 390. Two lines of 20 with 5
  // between them make 45.
  EXPECT_EQ(t.ort("umbruch").h, 45);  // three fit into a line
  EXPECT_EQ(t.ort("umbruch/k3").x, 0);
}

TEST(Szenario, NenntDieZeileDieScheitert) {
  auto b = buehne([] { return teil<NotizSeite>(); });
  // The scenario opens its own window at `starte`, so no `Treiber` does it here.
  const SzenarioHaken haken{
      .starten = [&](auto) { Fenster::oeffnen({.breite = 600, .hoehe = 400, .inhalt = zeigen(b)}); }};
  const std::string gut =
      "starte\ntippe neu\nschreibe \"Milch und Brot\"\ntaste Enter  # adds it\nwarte \"=Milch und Brot\"\nerwarte "
      "notiz_4 Milch\n";
  EXPECT_EQ(szenarioLaufen(gut + "erwarte_nicht notiz_5", "", haken), "");
  EXPECT_EQ(szenarioLaufen("\ntippe fehlt", "", haken).substr(0, 39), "line 2: tippe fehlt\n  not shown: fehlt ");
  // With a question mark in front a step may fail without ending the scenario.
  EXPECT_EQ(szenarioLaufen("?tippe fehlt", "", haken), "");
  Fenster::schliessen();
  // Lets the closing of the window run to its end before the next test.
  Treiber().ruhe();
}

}  // namespace
}  // namespace ostrel
