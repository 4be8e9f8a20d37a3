// The simple controls, used as a person would use them.
#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <filesystem>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// Shows one control and keeps what it reports, as a screen would.
template <class T>
struct Probe {
  T wert;
  std::vector<T> gemeldet;
  // Called at each build with the probe itself, so the control gets the current wert and can
  // report through setzen().
  std::function<Knoten(Probe&)> bau;
  // Weak, because the state holds the probe: two strong pointers would keep each other alive. It
  // also lets setzen() work when no state is left.
  std::weak_ptr<Zustand> zustand;
  void setzen(T neu) {
    // Stored before the rebuild, since bau reads it to make the control anew.
    wert = neu;
    gemeldet.push_back(neu);
    if (const auto z = zustand.lock()) z->neuBauen();
  }
};

template <class T>
class ProbeZustand : public ZustandMit<std::shared_ptr<Probe<T>>> {
  // Registers this state with the probe, so that setzen() can have it rebuilt.
  void start() override { this->ein()->zustand = this->weak_from_this(); }
  Knoten bauen() override { return Spalte({this->ein()->bau(*this->ein())}).rand(20).voll(); }
};

template <class T>
std::shared_ptr<Probe<T>> probe(T wert, std::function<Knoten(Probe<T>&)> bau) {
  auto p = std::make_shared<Probe<T>>();
  p->wert = wert;
  p->bau = std::move(bau);
  return p;
}

TEST(Symbole, LassenSichAlleMalenUndStimmenMitDenDateienUeberein) {
  std::vector<std::string> dateien;
  // A directory is listed in no fixed order, hence the sorting below. symbolNamen() has to be
  // sorted as well, and its names carry no file extension.
  for (const auto& d : std::filesystem::directory_iterator(OSTREL_QUELLEN "/assets/symbole"))
    dateien.push_back(d.path().stem());
  std::sort(dateien.begin(), dateien.end());
  EXPECT_EQ(symbolNamen(), dateien);
}

TEST(FarbName, FolgtFarbtonUndHelligkeit) {
  Sprache::einstellen("de");
  // The cases include edges: 0x00ffffff is white although its alpha is 0, 0xffff003f has a hue of
  // about 345 degrees and is still red, and 0xffff4000 with about 15 degrees is already orange.
  const std::pair<uint32_t, const char*> faelle[] = {
      {0xffd32f2f, "Rot"},  {0xffffeb3b, "Gelb"},    {0xffffffff, "Weiß"},         {0x00ffffff, "Weiß"},
      {0xff808080, "Grau"}, {0xff000000, "Schwarz"}, {0xff0d1a4d, "Dunkel: Blau"}, {0xffff4000, "Orange"},
      {0xffff003f, "Rot"},  {0xffff00ff, "Pink"},    {0xff8000ff, "Violett"},      {0xff00c8ff, "Türkis"}};
  for (const auto& [farbe, name] : faelle) EXPECT_EQ(farbName(farbe), name) << std::hex << farbe;
}

TEST(Haken, MachtAusTeilweiseAn) {
  auto p = probe<int>(2, [](Probe<int>& p) {
    return Haken({.text = "Alle",
                  .an = p.wert == 2 ? std::nullopt : std::optional(p.wert == 1),
                  .bei = [&p](bool an) { p.setzen(an); }})
        .als("haken");
  });
  Treiber t([p] { return teil<ProbeZustand<int>>(p); });
  t.tippe("haken");
  t.tippe("haken");
  // The first tap turns partly on into on, the second goes from there to off.
  EXPECT_EQ(p->gemeldet, (std::vector{1, 0}));
}

TEST(Text, OhneLeerzeichenBleibtSchnell) {
  std::string lang;
  // Steps of 7 through 26 letters reach all of them and never give a space, so this is one word of
  // 10,000 letters.
  for (int i = 0; i < 10'000; ++i) lang += char('a' + i * 7 % 26);
  // Processor time, so that waiting for other programs does not count against the limit.
  const std::clock_t beginn = std::clock();
  Treiber t([=] { return Spalte({Text(lang, {.umbruch = true}).groesse(250, -1), Text(lang)}); });
  t.bild("/dev/null");
  EXPECT_LT((std::clock() - beginn) / CLOCKS_PER_SEC, 4);
}

TEST(Auswahl, LaesstSichMitMausUndTastenBedienen) {
  auto p = probe<std::string>("b", [](Probe<std::string>& p) {
    return Auswahl({.werte = {{.wert = "a", .text = "Anfang"},
                              {.wert = "b", .text = "Mitte"},
                              {.wert = "x", .text = "Nie", .aktiv = false},
                              {.wert = "e", .text = "Ende"}},
                    .wert = p.wert,
                    .beschriftung = "Lage",
                    .bei = [&p](std::string w) { p.setzen(w); }})
        .als("lage");
  });
  Treiber t([p] { return teil<ProbeZustand<std::string>>(p); });
  t.tippe("lage/feld");
  t.tippe("a");
  EXPECT_EQ(p->wert, "a");
  t.tippe("lage/feld");
  // The list opens at "a": the first key goes to "b", the second passes over "x" and lands on "e".
  for (const char* taste : {"Unten", "Unten", "Enter"}) t.taste(taste);  // skips the disabled row
  EXPECT_EQ(p->wert, "e");
  t.tippe("lage/feld");
  // Typing looks for the text of a row, not its value: "mi" finds "Mitte", whose value is "b",
  // without regard to capitals.
  t.schreibe("mi");
  t.taste("Enter");
  EXPECT_EQ(p->wert, "b");
  t.tippe("lage/feld");
  // Moving the mark reports nothing by itself. The three reports are a, e and b from above.
  t.taste("Oben");
  t.taste("Escape");
  EXPECT_EQ(p->gemeldet.size(), 3u) << "Escape changes nothing";
  EXPECT_FALSE(t.da("auswahl_liste"));
}

TEST(Zahlfeld, BegrenztRundetUndVergisstUnsinn) {
  auto p = probe<double>(5, [](Probe<double>& p) {
    return Zahlfeld({.wert = p.wert,
                     .bei = [&p](std::optional<double> w) { p.setzen(w.value()); },
                     .min = 0,
                     .max = 10,
                     .schritt = 0.5,
                     .nachkomma = 1})
        .als("zahl");
  });
  Treiber t([p] { return teil<ProbeZustand<double>>(p); });
  const auto tippen = [&](const char* text) {
    t.tippe("zahl/feld");
    t.taste("Strg+A");
    t.schreibe(text);
    t.taste("Enter");
  };
  tippen("7,25");
  // Typed numbers are rounded to the one decimal place and not to the step, as 7.3 is no multiple
  // of 0.5.
  EXPECT_DOUBLE_EQ(p->wert, 7.3);
  tippen("0.125");  // no grouping
  EXPECT_DOUBLE_EQ(p->wert, 0.1);
  // Here the point does group, as a comma follows: 1234.5 is then cut to the maximum.
  tippen("1.234,5");
  EXPECT_DOUBLE_EQ(p->wert, 10);
  // Moves away from 10 first, so that the 99 after it is a real change and gets reported.
  tippen("2");
  tippen("99");
  EXPECT_DOUBLE_EQ(p->wert, 10);
  tippen("viel");
  // Text that is no number is dropped and the last value comes back, written with its one decimal
  // place.
  EXPECT_EQ(t.text("zahl/feld"), "10,0");
  // These are 7.3, 0.1, 10, 2 and 10; "viel" reported nothing.
  EXPECT_EQ(p->gemeldet.size(), 5u);
  t.taste("Unten");
  EXPECT_DOUBLE_EQ(p->wert, 9.5);
  t.tippe("zahl/weniger");
  EXPECT_DOUBLE_EQ(p->wert, 9);
}

TEST(Zahlfeld, SagtImDialogWasNichtStimmt) {
  Sprache::einstellen("de");
  const ZahlSteuerung mm(10.123), anzahl(1);
  Treiber t([&] {
    return Spalte({Zahlfeld({.steuerung = mm, .min = -50, .max = 50, .nachkomma = 1, .einheit = "mm"}).als("mm"),
                   Zahlfeld({.steuerung = anzahl, .min = 1, .max = 99}).als("anzahl")});
  });
  // Without Enter, since the controller has to know the value while it is being typed. The field
  // is emptied by a key of its own because one of the cases below writes an empty text and would
  // otherwise leave the old one standing.
  const auto tippen = [&](const char* feld, const char* text) {
    t.tippe(std::string(feld) + "/feld");
    for (const char* taste : {"Strg+A", "Rück"}) t.taste(taste);
    t.schreibe(text);
  };
  EXPECT_EQ(t.text("mm/feld"), "10,1");
  EXPECT_EQ(mm.wert(), 10.123) << "a text that was not touched stands for the exact number";
  tippen("mm", "20.125");
  // Read through the controller, a typed number keeps its places: nachkomma limits what is shown
  // for 10.123, not what was entered here.
  EXPECT_EQ(mm.wert(), 20.125);
  tippen("mm", "2,5 cm");
  // The field's own unit may follow the number, as the next case shows, but another one is refused
  // and not converted.
  EXPECT_EQ(mm.wert(), std::nullopt);
  tippen("mm", "12,5 mm");
  EXPECT_EQ(mm.wert(), 12.5);
  EXPECT_TRUE(zahlenGueltig({mm, anzahl}));
  // Each text fails for a different reason or in a different way. "1.000" is answered with the
  // upper limit, so its point is read as grouping and the number is 1000.
  const std::pair<const char*, const char*> falsche[] = {{"2x", "Bitte eine Zahl eingeben"},
                                                         {"", "Bitte eine Zahl eingeben"},
                                                         {"2,5", "Bitte eine ganze Zahl eingeben"},
                                                         {"0", "Der Wert muss mindestens 1 sein"},
                                                         {"1.000", "Der Wert darf höchstens 99 sein"}};
  for (const auto& [text, fehler] : falsche) {
    tippen("anzahl", text);
    EXPECT_EQ(anzahl.wert(), std::nullopt) << text;
    EXPECT_FALSE(t.da("anzahl/hilfe")) << "nothing is said while one types";
    // Takes the focus to the other field, so that the last check of the loop proves that
    // zahlenGueltig() brought it back to the wrong one.
    t.tippe("mm/feld");
    EXPECT_FALSE(zahlenGueltig({mm, anzahl})) << text;
    // The hint appears with a rebuild, which has to be finished before its text can be read.
    t.ruhe();
    EXPECT_EQ(t.text("anzahl/hilfe"), fehler);
    EXPECT_TRUE(anzahl.fokus().hat());
  }
  // The field still holds "1.000" from the last case. One step down gives 99 and not 999, and the
  // hint goes away with it.
  t.taste("Unten");
  EXPECT_EQ(anzahl.wert(), 99) << "steps lead back to what is allowed";
  EXPECT_FALSE(t.da("anzahl/hilfe"));
}

TEST(Schieber, MeldetDasEndeDesZugsEinmal) {
  // Shared, because the function that builds the slider is kept in the probe and copies it into
  // each beiEnde.
  auto enden = std::make_shared<std::vector<double>>();
  auto p = probe<double>(0, [enden](Probe<double>& p) {
    return Schieber({.wert = p.wert,
                     .min = 0,
                     .max = 1,
                     .schritt = 0.1,
                     .bei = [&p](double w) { p.setzen(w); },
                     .beiEnde = [enden](double w) { enden->push_back(w); }})
        .als("schieber")
        .groesse(216, -1)
        .links();
  });
  Treiber t([p] { return teil<ProbeZustand<double>>(p); });
  // A width of 216 leaves 216 - 2 * 8 = 200 pixels of travel. The middle at 108 is 0.5, and 60
  // further on (168 - 8) / 200 gives 0.8.
  t.ziehe("schieber", 60, 0);  // from the middle
  EXPECT_DOUBLE_EQ(p->wert, 0.8);
  EXPECT_EQ(*enden, std::vector{0.8});
  // The values on the way are reported too, at least 0.5 on pressing and 0.8 later, while the end
  // came just once.
  EXPECT_GT(p->gemeldet.size(), 1u);
}

TEST(Segmente, GehenMitPfeiltastenWeiter) {
  auto p = probe<std::string>("a", [](Probe<std::string>& p) {
    return Segmente({.werte = {{.wert = "a", .text = "A"}, {.wert = "b", .text = "B"}},
                     .wert = p.wert,
                     .bei = [&p](std::string w) { p.setzen(w); }})
        .als("segmente");
  });
  Treiber t([p] { return teil<ProbeZustand<std::string>>(p); });
  // One Tab reaches the segments as a whole; the arrows then move between them.
  t.taste("Tab");
  EXPECT_TRUE(t.fokus("segmente"));
  t.taste("Rechts");
  EXPECT_EQ(p->wert, "b");
  t.taste("Rechts");
  EXPECT_EQ(p->gemeldet.size(), 1u) << "there is nothing behind the last one";
  t.tippe("a");
  EXPECT_TRUE(t.gewaehlt("a"));
}

TEST(KennwortFeld, BehaeltDenTextBeimZeigen) {
  Sprache::einstellen("de");
  // Lives outside the built controls, so the text outlasts the rebuild that shows it.
  TextSteuerung text("geheim");
  std::string abgeschickt;
  Treiber t([&] {
    return KennwortFeld({.eingabe = text,
                         .beschriftung = "Kennwort",
                         .autofokus = true,
                         .beiAbschicken = [&](std::string s) { abgeschickt = s; }})
        .als("kennwort");
  });
  EXPECT_EQ(t.text("kennwort/feld"), "") << "hidden text is told to nobody";
  t.tippe("kennwort_zeigen");
  EXPECT_EQ(t.text("kennwort/feld"), "geheim");
  t.tippe("kennwort/feld");
  t.taste("Enter");
  EXPECT_EQ(abgeschickt, "geheim");
}

TEST(Eingabe, BehaeltDenFokusWennEinFehlerErscheint) {
  const auto p = probe<std::string>("", [](Probe<std::string>& p) {
    return Eingabe({.fehler = p.wert.empty() ? "" : "falsch", .beiAenderung = [&p](std::string t) { p.setzen(t); }})
        .als("feld");
  });
  Treiber t([=] { return teil<ProbeZustand<std::string>>(p); });
  t.tippe("feld");
  // The first letter makes the probe report an error, so the field is built again with a line
  // below it. The next letters are typed without another tap and arrive only if focus and caret
  // have stayed.
  t.schreibe("a");
  EXPECT_TRUE(t.da("=falsch"));
  t.schreibe("bc");
  EXPECT_EQ(p->wert, "abc");
}

TEST(FarbPunkt, OhneAktionIstGesperrt) {
  int getippt = 0;
  Treiber t([&] {
    return Zeile({FarbPunkt({.farbe = 0xffd32f2f}).als("tot"),
                  FarbPunkt({.farbe = 0xff1565c0, .ausgewaehlt = true, .beiTippen = [&] { getippt++; }}).als("lebt")},
                 10);
  });
  EXPECT_FALSE(t.aktiv("tot"));
  EXPECT_TRUE(t.gewaehlt("lebt"));
  // Without beiTippen there is nothing to call, so the count below comes from the second point
  // alone.
  t.tippe("tot");
  t.tippe("lebt");
  EXPECT_EQ(getippt, 1);
}

TEST(DialogRahmen, EnterDruecktDenGefuelltenKnopf) {
  std::optional<bool> antwort;
  Treiber t([] { return Abstand(); });
  // The result is passed as a parameter and not captured: the lambda is gone after this statement,
  // while its coroutine still waits for the dialog. The reference stays valid because antwort
  // lives until the end of the test.
  starten([](std::optional<bool>& a) -> Aufgabe<> {
    a = co_await dialogZeigen<bool>([](Ausgang<bool> aus) {
      return DialogRahmen(
          {.titel = "Frage",
           .inhalt = Eingabe({.anfangsFokus = true}).als("text"),
           .knoepfe = {Knopf({.text = "Nein", .bei = [aus] { aus(false); }}).als("nein"),
                       Knopf({.text = "Ja", .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt}).als("ja")}});
    });
  }(antwort));
  t.ruhe();
  // The focus is in the text field, so the Enter below does not simply press a focused button.
  EXPECT_TRUE(t.fokus("text/feld"));
  t.taste("Enter");
  EXPECT_EQ(antwort, true);
}

// Whoever opened it with a key goes on with the keys.
TEST(DialogRahmen, OhneFeldBeginnenDieTastenBeimGefuelltenKnopf) {
  // Opens a new dialog for each case and tells how it went: "ja" or "nein" for a button, "zu" when
  // it closed without an answer, and "offen" when the keys did not close it.
  const auto antwortAuf = [](std::vector<const char*> tasten, KnopfStil stil) {
    std::optional<std::string> antwort;
    Treiber t([] { return Abstand(); });
    starten([](std::optional<std::string>& a, KnopfStil stil) -> Aufgabe<> {
      a = (co_await dialogZeigen<std::string>([stil](Ausgang<std::string> aus) {
            return DialogRahmen(
                {.titel = "Frage",
                 .inhalt = Text("Ja oder nein?"),
                 .knoepfe = {Knopf({.text = "Nein", .bei = [aus] { aus("nein"); }}).als("nein"),
                             Knopf({.text = "Ja", .bei = [aus] { aus("ja"); }, .stil = stil}).als("ja")}});
          })).value_or("zu");
    }(antwort, stil));
    t.ruhe();
    for (const char* taste : tasten) t.taste(taste);
    t.ruhe();
    return antwort.value_or("offen");
  };
  EXPECT_EQ(antwortAuf({"Enter"}, KnopfStil::gefuellt), "ja");
  EXPECT_EQ(antwortAuf({"Leertaste"}, KnopfStil::gefuellt), "ja");
  EXPECT_EQ(antwortAuf({"Escape"}, KnopfStil::gefuellt), "zu");
  // The keys begin at "Ja", the last button, so Tab goes round to the first one.
  EXPECT_EQ(antwortAuf({"Tab", "Enter"}, KnopfStil::gefuellt), "nein");
  // With a dangerous button no key press is prepared: Enter does nothing until Tab has chosen a
  // button, the first Tab "Nein" and the second "Ja".
  EXPECT_EQ(antwortAuf({"Enter"}, KnopfStil::gefahr), "offen");
  EXPECT_EQ(antwortAuf({"Tab", "Tab", "Enter"}, KnopfStil::gefahr), "ja");
}

}  // namespace
}  // namespace ostrel
