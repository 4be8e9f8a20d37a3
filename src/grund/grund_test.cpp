// Numbers, texts and tasks: what every layer above takes for granted.
#include <gtest/gtest.h>
#include <future>

#include <clocale>
#include <cmath>
#include <future>
#include <thread>

#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/kamm.h"
#include "grund/text.h"
#include "grund/wort.h"
#include "grund/zahl.h"

using namespace ostrel;

TEST(Zahl, schreibtUndRundet) {
  // A German locale has a decimal comma, so a conversion that followed the locale would fail
  // below. When it is not installed, the call changes nothing; otherwise it stays set for the
  // tests that run later in this process.
  std::setlocale(LC_ALL, "de_DE.UTF-8");
  EXPECT_EQ(zahlText(0.1), "0.1");
  EXPECT_EQ(zahlText(1e21), "1000000000000000000000");
  EXPECT_EQ(zahlText(-0.0), "0");
  EXPECT_EQ(zahlText(NAN), "0");
  // The double nearest to 1.005 lies just below it, so rounding its binary value would give "1";
  // expected is the rounding of the decimal digits. The same holds for 2.675 further down.
  EXPECT_EQ(zahlText(1.005, 2), "1.01");
  EXPECT_EQ(zahlText(-0.004, 2), "0");
  EXPECT_EQ(zahlText(99.999, 2), "100");
  // Halves go away from zero, here to 3 and below to -1, not to the even neighbour.
  EXPECT_EQ(festText(2.5, 0), "3");
  EXPECT_EQ(festText(-2.5, 2), "-2.50");
  EXPECT_EQ(gerundet(-0.5), -1);
  EXPECT_EQ(gerundet(2.675, 2), 2.68);
}

TEST(Zahl, liestNurGanzeEndlicheZahlen) {
  EXPECT_EQ(zahlLesen("+1.5"), 1.5);
  EXPECT_EQ(zahlLesen("-.5"), -0.5);
  // The whole text has to be a number: blanks, a comma or letters behind it are refused, and so is
  // what overflows a double.
  for (const char* schlecht : {"", "1,5", "nan", "inf", " 1", "1x", "+-1", "1e999"})
    EXPECT_FALSE(zahlLesen(schlecht)) << schlecht;
  EXPECT_EQ(ganzLesen("-12"), -12);
  // More than 64 bits can hold: nothing is returned, rather than the nearest limit.
  EXPECT_FALSE(ganzLesen("99999999999999999999"));
}

TEST(Text, zaehltInUtf16) {
  // In UTF-8 these take 1, 4 and 2 bytes, in UTF-16 1, 2 and 1 units. So byte 5, where the ü
  // begins, is unit 3.
  const std::string t = "a😀ü";
  EXPECT_EQ(utf16Laenge(t), 4u);
  EXPECT_EQ(utf16Teil(t, 1, 3), "😀");
  EXPECT_EQ(utf16Teil(t, 2, 4), "😀ü");  // inside a pair counts as its start
  EXPECT_EQ(utf16BeiByte(t, 5), 3u);
  EXPECT_EQ(zuUtf8(zuUtf16(t)), t);
  // Half a surrogate pair has no UTF-8 form and becomes U+FFFD.
  EXPECT_EQ(zuUtf8(std::u16string(1, char16_t(0xD800))), "\xEF\xBF\xBD");
}

TEST(Text, fuelltPlaetzeInEinemDurchgang) {
  // The inserted "{1}" is not filled again, and "{2}", for which there is no value, stays as it
  // stands.
  EXPECT_EQ(gefuellt("{1} und {0}, {2}", {"{1}", "b"}), "b und {1}, {2}");
  EXPECT_EQ(getrimmt(" \u00a0 a b\n"), "a b");
  EXPECT_EQ(klein("İI", "tr"), "iı");
  EXPECT_EQ(base64Lesen(base64("fünf!")), "fünf!");
  EXPECT_FALSE(base64Lesen("a*=="));
}

TEST(JsonText, behaeltReihenfolgeUndArtDerZahl) {
  // The real 2.0 must not come back as 2, nor the keys sorted.
  EXPECT_EQ(jsonText(*jsonLesen(R"({"b":2.0,"a":2})")), R"({"b":2.0,"a":2})");
  EXPECT_FALSE(jsonLesen("{"));
  EXPECT_FALSE(jsonLesen(std::string(100000, '[')));
}

TEST(Aufgabe, liefertErgebnisUndFehlerAufDiesemFaden) {
  const auto hier = std::this_thread::get_id();
  // The thread id comes as a parameter because a coroutine copies its parameters into its frame; a
  // capture would live only as long as the lambda object.
  const int n = abwarten([](std::thread::id faden) -> Aufgabe<int> {
    const int a = co_await imHintergrund([] { return 40; });
    EXPECT_EQ(std::this_thread::get_id(), faden);
    co_return a + 2;
  }(hier));
  EXPECT_EQ(n, 42);
  // The exception is thrown by the background work and must arrive at whoever waits for it.
  EXPECT_THROW(abwarten(imHintergrund([]() -> int { throw std::runtime_error("nein"); })), std::runtime_error);
}

TEST(Aufgabe, sperreLaesstEineNachDerAnderenDurch) {
  Sperre sperre;
  std::string folge;
  auto arbeit = [](Sperre* s, std::string* f, char c) -> Aufgabe<> {
    const auto wache = co_await s->nehmen();
    *f += c;
    // The lock is held across this wait, which lets the others run. Without it the letters could
    // mix, as in "abcabc".
    co_await warte(5);
    *f += c;
  };
  starten(arbeit(&sperre, &folge, 'a'));
  starten(arbeit(&sperre, &folge, 'b'));
  // The last in the queue is awaited, so a and b are done with the local lock and string before
  // these go out of scope.
  abwarten(arbeit(&sperre, &folge, 'c'));
  EXPECT_EQ(folge, "aabbcc");
  EXPECT_FALSE(sperre.belegt());
}

TEST(Schleife, einAndererFadenVertrittSieBisSieUebernimmt) {
  auto& s = Schleife::instanz();
  std::promise<std::thread::id> vertreten;
  std::thread vertreter(
      [&] { s.vertreten([&] { s.spaeter([&] { vertreten.set_value(std::this_thread::get_id()); }); }); });
  // Waits until the callback has run on the other thread. The id is compared before `join`, after
  // which a std::thread has none.
  EXPECT_EQ(vertreten.get_future().get(), vertreter.get_id());
  s.uebernehmen();
  std::thread::id danach;
  s.spaeter([&] { danach = std::this_thread::get_id(); });
  EXPECT_TRUE(s.laufenBis([&] { return danach == std::this_thread::get_id(); }));
  vertreter.join();
}

TEST(Schleife, kuenstlicheUhrGehtInDerReihenfolge) {
  auto& s = Schleife::instanz();
  s.kuenstlicheUhrSetzen(true);
  std::string folge;
  s.in(20, [&] { folge += 'b'; });
  s.in(10, [&] {
    folge += 'a';
    // Timed from the moment of its caller: a runs at 10, so x is due at 15, before b at 20, though
    // it is only added while `zeitVor` is under way.
    s.in(5, [&] { folge += 'x'; });
  });
  s.weg(s.in(12, [&] { folge += '!'; }));
  s.zeitVor(30);
  EXPECT_EQ(folge, "axb");
  // The loop is one shared instance, so later tests would be left with a clock that stands still.
  s.kuenstlicheUhrSetzen(false);
}

// Whoever works for a tab that was closed ends there; a real failure is told.
TEST(Aufgabe, abgebrochenesEndetOhneMeldung) {
  std::vector<std::string> gemeldet;
  Schleife::instanz().unbehandelt = [&](const std::string&, const std::string& s) { gemeldet.push_back(s); };
  starten([]() -> Aufgabe<> {
    throw Abgebrochen();
    // Never reached, but it makes the lambda a coroutine. Without it the exception would leave the
    // call itself instead of ending in the task.
    co_return;
  }());
  starten([]() -> Aufgabe<> {
    throw std::runtime_error("kaputt");
    co_return;
  }());
  // The handler refers to the local `gemeldet` and must not outlive it.
  Schleife::instanz().unbehandelt = nullptr;
  EXPECT_EQ(gemeldet, std::vector<std::string>{"kaputt"});
}

TEST(Kamm, WhatPeopleGroupFitsIntoItsCells) {
  const struct {
    const char* text;
    size_t zellen;
    const char* soll;
  } faelle[] = {{"DE89 3704 0044 0532 0130 00", 22, "DE89370400440532013000"},
                {"12 34", 5, "12 34"},
                {"01.02.1980", 8, "01021980"},
                {"1.12.1980", 8, "01121980"},
                {"1.2.1980", 8, "01021980"},
                {"01/02/80", 6, "010280"},
                {"1234.5", 5, "1234.5"},
                {"Müller", 5, "Müller"}};
  // Among the cases, "1.2.1980" has just 8 characters and still loses its points, while "1234.5"
  // and "Müller" are no days and stay too long.
  for (const auto& f : faelle) EXPECT_EQ(fuerZellen(f.text, f.zellen), f.soll);
}

TEST(Wortgrenzen, OfTheWordAtThePlace) {
  struct Fall {
    std::string text;
    size_t byte;
    std::optional<std::pair<size_t, size_t>> soll;
  };
  // Places and results are byte offsets: the Ü takes two, so "Über" ends at 5, and a place right
  // at the end still belongs to the word. Points and commas inside a number stay with it, those
  // behind it do not. One underscore joins, a row of them separates.
  for (const Fall& f : std::vector<Fall>{{"Über (den) Rand", 0, {{0, 5}}},
                                         {"Über (den) Rand", 5, {{0, 5}}},
                                         {"Über (den) Rand", 6, {}},
                                         {"Über (den) Rand", 10, {{7, 10}}},
                                         {"von 1.250,00, am", 6, {{4, 12}}},
                                         {"am 3.5. oder", 4, {{3, 6}}},
                                         {"um 16:08, am", 4, {{3, 8}}},
                                         {"06-5551234، 7", 4, {{0, 10}}},
                                         {"am 12/24/2026 um", 7, {{3, 13}}},
                                         {"Ende.Neu", 2, {{0, 4}}},
                                         {"☐Wir kommen", 4, {{3, 6}}},
                                         {"Name____ein_fach", 2, {{0, 4}}},
                                         {"ein_fach", 2, {{0, 8}}},
                                         {"»Sie sind spät«, sagte", 3, {{2, 5}}},
                                         {"»Sie sind spät«, sagte", 12, {{11, 16}}},
                                         {"Warte…", 2, {{0, 5}}}})
    EXPECT_EQ(wortGrenzen(f.text, f.byte), f.soll) << f.text << " " << f.byte;
}
