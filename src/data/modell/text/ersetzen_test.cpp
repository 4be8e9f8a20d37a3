/*
 * Tests search and replace from outside: tables of term, text and expected result, first for plain
 * text and then with signs among the words. Further cases cover addresses, the way from a hit on
 * the page to the number of its match, also on turned pages and in Arabic, and the list of recent
 * terms. The terms for searching come from gesucht.
 */
#include <gtest/gtest.h>

#include "data/modell/text/ersetzen.h"
#include "grund/suchbegriff.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Sets zumErsetzen whatever options a case brings, so that the cases run under the rules for
// replacing.
Suchbegriff gesucht(const std::string& begriff, Suchart art = {}) {
  art.zumErsetzen = true;
  return Suchbegriff(zuUtf16(begriff), art);
}

TEST(Ersetzen, AllMatchesOrOne) {
  const struct {
    std::string begriff, text, neu;
    Suchart optionen;
    int stellen;
  } faelle[] = {
      {"Test", "(Test), Test-Fall, Tests, 1Test, Test", "(X), X-Fall, Tests, 1Test, X", {.ganzesWort = true}, 3},
      {"cafe", "Café CAFÉ cafe", "X X X", {.diakritikIgnorieren = true}, 3},
      {"Cafe", "Café café", "X café", {.grossKlein = true, .diakritikIgnorieren = true}, 1},
      {"ibrahim", "İbrahim IBRAHIM", "X X", {}, 2},
      {"IŞIK", "Işık ışık", "X X", {}, 2},
      {"kız", "kiz kız KIZ", "kiz X X", {}, 2},  // "kiz" is another word
      {"a+b (c)", "a+b (c) aab c", "X aab c", {}, 1},
      {"fehlt", "Text", "Text", {}, 0},
      {"Yıldırım", "Yıldırım, YILDIRIM und Yildirim", "X, X und Yildirim", {}, 2},
      {"Yıldırım", "Yıldırım, YILDIRIM und Yildirim", "X, X und X", {.diakritikIgnorieren = true}, 3},
      {"Yıldırım", "Yıldırım, YILDIRIM", "X, YILDIRIM", {.grossKlein = true}, 1},
      {"D'Amico", "D’Amico, D'Amico", "X, X", {}, 2},
      // No part of another number: the price would be a false one.
      {"50,00", "50,00 150,00 1.250,00 1 250,00", "X 150,00 1.250,00 1 250,00", {}, 1},
      {"250,00", "250,00; 1.250,00; 1 250,00; 1250,00", "X; 1.250,00; 1 250,00; 1250,00", {}, 1},
      {"555 0123", "0341 555 0123", "0341 X", {}, 1},
      {"5 Stück", "15 Stück und 5 Stück", "15 Stück und X", {}, 1},
      {"Seite 1", "Seite 12, Seite 1.", "Seite 12, X.", {}, 1},
      {"1", "1.250 und 12.1.24 und 1.", "1.250 und 12.X.24 und X.", {}, 2},
      {"2024", "12.03.2024, 2024/25, 2024,17 EUR", "12.03.X, X/25, 2024,17 EUR", {}, 2},
      // Signs alone mean themselves.
      {"-", "a-b – c", "aXb – c", {}, 1},
      {"\"", "„Treu“ \"x\"", "„Treu“ XxX", {}, 2},
      {"...", "… und ...", "… und X", {}, 1},
      {"€", "5 € und 5 EUR", "5 X und 5 EUR", {}, 1},
      {"f", "ﬁn f", "ﬁn X", {}, 1},
      {"Maß", "Maß, MASS, Mass", "X, X, Mass", {}, 2},
      {"10-20", "10–20 Stück", "X Stück", {}, 1},
  };
  // Text and count are both checked: a replacement may leave the expected text and still report a
  // wrong number.
  for (const auto& f : faelle) {
    const Ersetzung neu = allesErsetzen(f.text, gesucht(f.begriff, f.optionen), "X");
    EXPECT_EQ(neu.text, f.neu) << f.begriff;
    EXPECT_EQ(neu.stellen, f.stellen) << f.begriff;
  }
  // Characters that mean something in patterns arrive as typed.
  EXPECT_EQ(allesErsetzen("ab", gesucht("a"), "$1\\&").text, "$1\\&b");
  // The "ä" is no match, so number 1 is the last letter. Were it counted, the "a" right behind it
  // would change instead.
  EXPECT_EQ(einenErsetzen("äa a", gesucht("a"), "b", 1), "äa b");
  // One blank on either side: the narrow protected one goes over into the new price.
  EXPECT_EQ(allesErsetzen("70,00\u202F€ je", gesucht("70,00 €"), "75,00 €").text, "75,00\u202F€ je");
  // One blank against two: they cannot be paired, and the replacement keeps its plain ones.
  EXPECT_EQ(einenErsetzen("6,90\u00A0€", gesucht("6,90 €"), "ab 7 €", 0), "ab 7 €");
  EXPECT_FALSE(einenErsetzen("a a", gesucht("a"), "b", 2));
  // Neither a hyphen nor a digit makes a longer word, so "Hubert" alone is reported.
  EXPECT_EQ(allesErsetzen("Huber, Hubert, Huber-Maier, 3Huber", gesucht("Huber"), "X").inWoertern,
            std::vector<std::string>{"Hubert"});
}

// The raised 2 of "m²" is no part of its line's text, and stays where it is.
TEST(Ersetzen, NamesInAddressesStay) {
  const std::string text = "Pfarrer Weber, weber@st-martin.example, www.weber.example/juni";
  EXPECT_EQ(allesErsetzen(text, gesucht("Weber"), "Weber-Lang").text,
            "Pfarrer Weber-Lang, weber@st-martin.example, www.weber.example/juni");
  // The capital would spoil the address. With this sole match refused, the count is 0.
  EXPECT_EQ(allesErsetzen(text, gesucht("Juni"), "Juli").stellen, 0);
  // Small letters without blanks are welcome in an address.
  EXPECT_EQ(allesErsetzen(text, gesucht("/juni"), "/juli").stellen, 1);
  EXPECT_EQ(allesErsetzen(text, gesucht("weber@"), "lang@").stellen, 1);
  // A dot at the end of the word has nothing behind it, so this is no address and the capital may
  // come.
  EXPECT_EQ(allesErsetzen("im juni.", gesucht("Juni"), "Juli").text, "im Juli.");
  EXPECT_EQ(allesErsetzen("offen, d.h. frei", gesucht("d.h."), "das heißt").text, "offen, das heißt frei");
}

TEST(Ersetzen, AroundRaisedSigns) {
  const std::string text = "ab 120 m je Raum, 5 m hoch";
  // Place 8 is right behind "ab 120 m", so the search sees "ab 120 m2 je Raum". The expected texts
  // are without the sign, since it is no part of the line's text.
  const std::vector<Textzeichen> zeichen{{8, "2"}};
  const struct {
    std::string begriff, ersatz, neu;
    int stellen;
  } faelle[] = {
      {"120 m²", "135 m²", "ab 135 m je Raum, 5 m hoch", 1},
      {"120 m2", "1.350 m2", "ab 1.350 m je Raum, 5 m hoch", 1},
      {"m² je Raum", "m² je Flur", "ab 120 m je Flur, 5 m hoch", 1},
      {"120 m²", "120 qm", text, 0},
      {"m2", "", text, 0},
      {"m", "km", "ab 120 km je Raukm, 5 km hoch", 3},
      {"120", "90", "ab 90 m je Raum, 5 m hoch", 1},
  };
  // "120 qm" and the empty replacement have no place for the raised 2 and are refused; "m" to "km"
  // leaves it outside the match and works three times.
  for (const auto& f : faelle) {
    const Ersetzung neu = allesErsetzen(text, zeichen, gesucht(f.begriff), f.ersatz);
    EXPECT_EQ(neu.text, f.neu) << f.begriff;
    EXPECT_EQ(neu.stellen, f.stellen) << f.begriff;
  }
  // The sign turns into raised digits behind the year, so "2009" is still found as a whole number.
  EXPECT_EQ(allesErsetzen("seit 2009 dort", {{9, "12"}}, gesucht("2009"), "2010").text, "seit 2010 dort");
  // The signs of a menu tell its allergens. They are texts themselves.
  EXPECT_EQ(allesErsetzen("Linseneintopf", {{13, "a,c"}}, gesucht("a,c"), "a,c,l").stellen, 0);
  // Both end in "m²", so the sign lies in the shared end and stays, although the replacement is
  // longer.
  EXPECT_EQ(einenErsetzen(text, zeichen, gesucht("m²"), "cm²", 0), "ab 120 cm je Raum, 5 m hoch");
  EXPECT_EQ(trefferZahl(text, zeichen, gesucht("m²")), 1);
}

TEST(Ersetzen, FindsTheVeryMatchThatWasChosen) {
  // Hits a and b lie on the upper line and c on the lower one. They are passed as c, b, a, so the
  // right number 1 for b comes from sorting by place.
  const std::vector<TextZeile> zeilen{{{0, 100, 200, 110}, "eins zwei eins"}, {{0, 80, 200, 90}, "eins"}};
  const PdfRechteck a{0, 100, 30, 110}, b{80, 100, 110, 110}, c{0, 80, 30, 90};
  EXPECT_EQ(trefferZeile(zeilen, b, {c, b, a}, gesucht("eins"))->nummer, 1);
  EXPECT_EQ(trefferZeile(zeilen, c, {c, b, a}, gesucht("eins"))->zeile, zeilen[1]);
  // The line has two matches, but only one hit is known there.
  EXPECT_FALSE(trefferZeile(zeilen, b, {c, b}, gesucht("eins"))) << "which of the two matches it is cannot be told";
  EXPECT_FALSE(trefferZeile(zeilen, {300, 0, 310, 10}, {a}, gesucht("eins")));
  // The first word stands at the right, at 170, and the second at 0. Sorting by place would give
  // the second one number 0.
  const PdfRechteck erster{170, 100, 200, 110}, zweiter{0, 100, 30, 110};
  const std::vector<TextZeile> arabisch{{{0, 100, 200, 110}, "واحد اثنان واحد"}};
  EXPECT_EQ(trefferZeile(arabisch, zweiter, {erster, zweiter}, gesucht("واحد"))->nummer, 1);
}

TEST(Ersetzen, FindsItOnTurnedPages) {
  // Each turn places the same line with its words at 0 and 80. The hits come in the wrong order,
  // so the answers hold only if places are compared in the reading direction.
  for (const int drehung : {0, 1, 2, 3}) {
    const auto ort = [&](double x, double b) {
      return sichtRechteck(sichtPunkt({300, 300}, drehung, x, 0), drehung, b, 10);
    };
    const std::vector<TextZeile> zeile{{ort(0, 110), "eins zwei eins"}};
    EXPECT_EQ(trefferZeile(zeile, ort(0, 30), {ort(80, 30), ort(0, 30)}, gesucht("eins"), drehung)->nummer, 0)
        << drehung;
    EXPECT_EQ(trefferZeile(zeile, ort(80, 30), {ort(80, 30), ort(0, 30)}, gesucht("eins"), drehung)->nummer, 1)
        << drehung;
  }
}

TEST(Ersetzen, RemembersTerms) {
  std::vector<std::string> liste{"a", "b"};
  // Nine new terms before "a" and "b" make eleven; the limit of ten drops "b".
  for (int i = 0; i < 9; ++i) liste = begriffeMit(liste, std::to_string(i));
  // Trimmed, it equals the "a" at the end, which moves to the front; the size stays ten.
  liste = begriffeMit(liste, " a ");
  EXPECT_EQ(liste.size(), 10u);
  EXPECT_EQ(liste[0], "a");
  // A term of mere blanks changes nothing.
  EXPECT_EQ(begriffeMit(liste, "  "), liste);
}

}  // namespace
}  // namespace ostrel
