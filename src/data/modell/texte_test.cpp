// Text changes, page additions, bookmarks, measuring areas and pasted tables.
#include <gtest/gtest.h>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/seiten/messbereich.h"
#include "data/modell/seiten/seiten_zusatz.h"
#include "data/modell/text/tabelle.h"
#include "data/modell/text/text_aenderung.h"
#include "grund/json.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "grund/zeit.h"

namespace ostrel {
namespace {

using Texte = std::vector<std::string>;

TEST(TextMarken, PartsAndLines) {
  const std::string hoch = "\uE000", tief = "\uE001", ende = "\uE002";
  EXPECT_EQ(markenTeile("m" + hoch + "2" + ende),
            (std::vector<TextTeil>{{TextLage::normal, "m"}, {TextLage::hoch, "2"}}));
  EXPECT_TRUE(markenTeile("").empty());
  EXPECT_EQ(ohneMarken("H" + tief + "2" + ende + "O \uE003"), "H2O \uE003");
  // What is still set low at the end of the first line is closed there and opened again in the
  // second; the flags of the lines stay.
  const auto zeilen = markenJeZeile({{"a" + tief + "b", false}, {"c" + ende + "d", true}, {"e", true}});
  EXPECT_EQ(zeilen, (std::vector<ZeileMitEnde>{
                        {"a" + tief + "b" + ende, false}, {tief + "c" + ende + "d", true}, {"e", true}}));
}

// One unit a character; words break after 3 and 6 characters.
std::string umbrochen(std::string_view text, double breite, std::optional<double> erste = {}, bool trennen = false) {
  const Trennstellen stellen = [](std::string_view wort) {
    std::vector<Trennstelle> aus;
    for (const int i : {3, 6})
      if (i < int(utf16Laenge(wort))) aus.push_back({i, wort.find('-') == std::string_view::npos});
    return aus;
  };
  const auto messen = [](std::string_view t) { return double(utf16Laenge(t)); };
  std::string aus;
  // "|" stands for a line that ends a paragraph, "/" for one that was broken.
  for (const auto& [zeile, ende] : umbrechenMitEnde(text, messen, erste, trennen ? stellen : Trennstellen(), breite))
    aus += zeile + (ende ? "|" : "/");
  return aus;
}

TEST(Umbruch, Lines) {
  EXPECT_EQ(umbrochen("", 10), "|");
  EXPECT_EQ(umbrochen("   ", 10), "|");
  EXPECT_EQ(umbrochen("a\n\nb", 10), "a||b|");
  EXPECT_EQ(umbrochen("aa bb cc", 5), "aa bb/cc|");
  EXPECT_EQ(umbrochen("aa bb cc", 5, 2), "aa/bb cc|");
  EXPECT_EQ(umbrochen("aa  bb", 10), "aa  bb|");
  // Without places to divide it, a word wider than the line stands whole on its own.
  EXPECT_EQ(umbrochen("a vielzulang b", 5), "a/vielzulang/b|");
  EXPECT_EQ(umbrochen("vielzulang", 5), "vielzulang|");
  // Two units for "x ", six letters and the added hyphen make exactly 9; at a width of 8 only
  // three letters fit. Umlauts take two bytes but count as one unit.
  EXPECT_EQ(umbrochen("x äöüäöüäöü", 9, {}, true), "x äöüäöü-/äöü|");
  EXPECT_EQ(umbrochen("x äöüäöüäöü", 8, {}, true), "x äöü-/äöüäöü|");
  // The first break uses the word's own hyphen; the rest has none, so "cde" gets one.
  EXPECT_EQ(umbrochen("ab-cdefgh", 4, {}, true), "ab-/cde-/fgh|");
  EXPECT_EQ(umbrochen("abcdefgh", 1, {}, true), "abcdefgh|");
}

TEST(Umbruch, JustifiedWordsAndFonts) {
  // The widths add up to 60; the other 40 go to two gaps of 20: 10 + 20 = 30, then 30 + 20 + 20 =
  // 70.
  EXPECT_EQ(blocksatzPositionen({10, 20, 30}, 0, 100), (std::vector<double>{0, 30, 70}));
  EXPECT_TRUE(winAnsiReicht("Käufer „A“ zahlt 5 €"));
  EXPECT_FALSE(winAnsiReicht("a → b"));
  EXPECT_FALSE(winAnsiReicht("\uE000"));
}

TEST(TextAenderung, WhatCountsAsFormat) {
  EXPECT_FALSE((TextAenderung{.groesse = 12, .farbe = 1}.mitFormat()));
  // A value that is set counts even when it is false or NAN, and so does a mark inside the new
  // text.
  EXPECT_TRUE((TextAenderung{.fett = false}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.einzugLinks = NAN}.mitFormat()));
  EXPECT_TRUE((TextAenderung{.neu = "m\uE0002"}.mitFormat()));
  EXPECT_FALSE((TextAenderung{.unterstrichen = true}.schriftGeaendert()));
}

TEST(SeitenZusatz, FillsItsPlacesOnce) {
  const SeitenZusatz z{.text = "{seite}/{seiten} {Seite} {datei} {nr} {datum}", .startnummer = 100, .stellen = 6};
  // Page 3 counted from 100 is 102, filled up to six digits. Unknown places stay, and the "{nr}"
  // that comes with the file name is not filled again.
  EXPECT_EQ(z.fuerSeite("{nr}.pdf", 3, 10), "3/10 {Seite} {nr}.pdf 000102 " + datumText(jetzt()));
}

TEST(SeitenZusatz, Places) {
  const auto platz = [](SeitenZusatz z, int drehung, double breite) {
    const ZusatzPlatz p = zusatzPlatz(z, drehung, 595, 842, breite);
    return std::vector<double>{p.winkel, gerundet(p.x), gerundet(p.y)};
  };
  EXPECT_EQ(platz({.lage = ZusatzLage::untenRechts}, 0, 50), (std::vector<double>{0, 517, 28}));
  EXPECT_EQ(platz({.lage = ZusatzLage::obenLinks}, 0, 50), (std::vector<double>{0, 28, 807}));
  // On a page turned by 90 degrees the lower left corner one sees is the lower right one of the
  // page: 595 - 28 = 567.
  EXPECT_EQ(platz({.lage = ZusatzLage::untenLinks}, 1, 50), (std::vector<double>{90, 567, 28}));
  // Turned by 180 degrees the text runs to the left and begins right of the middle: 297.5 + 47.5 =
  // 345.
  EXPECT_EQ(platz({.lage = ZusatzLage::mitte, .groesse = 20}, 2, 95), (std::vector<double>{180, 345, 428}));
}

TEST(SeitenZusatz, BackgroundFitsThePage) {
  using Matrix = std::array<double, 6>;
  // The box is 600 by 800, so the picture shrinks to 600 by 300 and is centred: 7 + (800 - 300) /
  // 2 = 257.
  EXPECT_EQ(hintergrundMatrix(1000, 500, 0, {5, 7, 605, 807}), (Matrix{600, 0, 0, 300, 5, 257}));
  EXPECT_EQ(hintergrundMatrix(1000, 500, 1, {0, 0, 600, 1000}), (Matrix{0, 1000, -500, 0, 550, 0}));
  EXPECT_EQ(SeitenZusatz{}.toJson().size(), 8u);
}

TEST(Lesezeichen, LevelsFormATree) {
  std::vector<Lesezeichen> liste;
  for (const int tiefe : {2, 3, 0, 5, -1}) liste.push_back({.tiefe = tiefe});
  std::vector<int> tiefen;
  for (const Lesezeichen& l : tiefenGlaetten(liste)) tiefen.push_back(l.tiefe);
  // A level is at most one deeper than the one before it and not under 0: 2 becomes 0, 3 becomes
  // 1, 5 becomes 1.
  EXPECT_EQ(tiefen, (std::vector<int>{0, 1, 0, 1, 0}));
}

TEST(Lesezeichen, ReplacedPagesStayTargets) {
  const Lesezeichen l = Lesezeichen{.ziel = {nullptr, 3}}.mitErsatz({nullptr, 7});
  EXPECT_TRUE(l.zeigtAuf({nullptr, 3}) && l.zeigtAuf({nullptr, 7}));
  // A new target drops the replacement, too.
  EXPECT_FALSE(l.mitZiel({nullptr, 4}).zeigtAuf({nullptr, 7}));
}

TEST(Lesezeichen, StylesFindTheirTitles) {
  const auto zugeordnet = [](const Texte& titel, const Texte& stile) {
    std::vector<LesezeichenStil> s;
    for (const std::string& t : stile) s.push_back({.titel = t});
    std::string aus;
    for (const auto& stil : stileZuordnen(titel, s)) aus += stil ? stil->titel : "-";
    return aus;
  };
  EXPECT_EQ(zugeordnet({"A", " B ", "C"}, {"A", "X", "C"}), "A-C");
  // The search goes on behind the last match: after "B" no style is left for "A".
  EXPECT_EQ(zugeordnet({"B", "A"}, {"A", "B"}), "B-");
}

TEST(Messbereich, FollowsItsPage) {
  const Messbereich m{.massstab = 100, .bereich = PdfRechteck{10, 20, 30, 40}, .name = "Plan"};
  // Coordinates are halved and then moved, 10 * 0.5 + 10 = 15; at half the size the scale doubles
  // from 100 to 200.
  EXPECT_EQ(m.transformiert(0.5, 10, 20), (Messbereich{200, PdfRechteck{15, 30, 25, 40}, "Plan"}));
  EXPECT_EQ(Messbereich{}.verschoben(5, 5), Messbereich{});
  EXPECT_EQ(meterJeEinheit(" CM "), 0.01);
  EXPECT_EQ(meterJeEinheit("Fuß"), std::nullopt);
}

TEST(Tabelle, CellsFromPastedText) {
  using Zeilen = std::vector<Texte>;
  EXPECT_EQ(zellenAusText("a;b\r\nc\td;e\r\n \r\n"), (Zeilen{{"a", "b"}, {"c", "d;e"}}));
  EXPECT_EQ(zellenAusText("a;b\nc;;e;"), (Zeilen{{"a", "b", "", ""}, {"c", "", "e", ""}}));
  EXPECT_TRUE(zellenAusText("\n \n").empty());
  EXPECT_EQ(zellenAusText("\"zwei\nZeilen\"\t\"5\"\" Rohr\"\n\"x\ty\"\tz"),
            (Zeilen{{"zwei\nZeilen", "5\" Rohr"}, {"x\ty", "z"}}));
  // Quotes that do not enclose a whole cell stay as typed, as does one that is never closed.
  EXPECT_EQ(zellenAusText("5\" Rohr\tA\n\"Zitat\" so\tB\n\"offen"),
            (Zeilen{{"5\" Rohr", "A"}, {"\"Zitat\" so", "B"}, {"\"offen", ""}}));
}

}  // namespace
}  // namespace ostrel
