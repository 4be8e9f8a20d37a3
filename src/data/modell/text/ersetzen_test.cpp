// Search and replace, and correction marks that are carried out.
#include "data/modell/text/ersetzen.h"

#include <gtest/gtest.h>

#include "data/modell/anmerkungen/korrektur_annehmen.h"
#include "data/modell/text/silbentrennung.h"
#include "data/modell/text/such_muster.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

Muster muster(const std::string& begriff, ErsetzenOptionen o = {}) {
  return Muster(suchMusterText(begriff, o), {.ohneGrossKlein = !o.grossKlein});
}

TEST(Ersetzen, AllMatchesOrOne) {
  const struct {
    std::string begriff, text, neu;
    ErsetzenOptionen optionen;
    int stellen;
  } faelle[] = {
      {"Test", "(Test), Test-Fall, Tests, 1Test, Test", "(X), X-Fall, Tests, 1Test, X", {.ganzesWort = true}, 3},
      {"cafe", "Café CAFÉ cafe", "X X X", {.diakritikIgnorieren = true}, 3},
      {"Cafe", "Café café", "X café", {.grossKlein = true, .diakritikIgnorieren = true}, 1},
      {"a+b (c)", "a+b (c) aab c", "X aab c", {}, 1},
      {"fehlt", "Text", "Text", {}, 0},
  };
  for (const auto& f : faelle) {
    const Ersetzung neu = allesErsetzen(f.text, muster(f.begriff, f.optionen), "X");
    EXPECT_EQ(neu.text, f.neu) << f.begriff;
    EXPECT_EQ(neu.stellen, f.stellen) << f.begriff;
  }
  EXPECT_EQ(allesErsetzen("ab", muster("a"), "$1\\&").text, "$1\\&b");
  EXPECT_EQ(einenErsetzen("äa a", muster("a"), "b", 1), "äa b");
  EXPECT_FALSE(einenErsetzen("a a", muster("a"), "b", 2));
}

TEST(Ersetzen, FindsTheVeryMatchThatWasChosen) {
  const std::vector<TextZeile> zeilen{{{0, 100, 200, 110}, "eins zwei eins"}, {{0, 80, 200, 90}, "eins"}};
  const PdfRechteck a{0, 100, 30, 110}, b{80, 100, 110, 110}, c{0, 80, 30, 90};
  EXPECT_EQ(trefferZeile(zeilen, b, {c, b, a}, muster("eins"))->nummer, 1);
  EXPECT_EQ(trefferZeile(zeilen, c, {c, b, a}, muster("eins"))->zeile, zeilen[1]);
  EXPECT_FALSE(trefferZeile(zeilen, b, {c, b}, muster("eins"))) << "which of the two matches it is cannot be told";
  EXPECT_FALSE(trefferZeile(zeilen, {300, 0, 310, 10}, {a}, muster("eins")));
  const PdfRechteck erster{170, 100, 200, 110}, zweiter{0, 100, 30, 110};
  const std::vector<TextZeile> arabisch{{{0, 100, 200, 110}, "واحد اثنان واحد"}};
  EXPECT_EQ(trefferZeile(arabisch, zweiter, {erster, zweiter}, muster("واحد"))->nummer, 1);
}

TEST(Ersetzen, FindsItOnTurnedPages) {
  for (const int drehung : {0, 1, 2, 3}) {
    const auto ort = [&](double x, double b) {
      return sichtRechteck(sichtPunkt({300, 300}, drehung, x, 0), drehung, b, 10);
    };
    const std::vector<TextZeile> zeile{{ort(0, 110), "eins zwei eins"}};
    EXPECT_EQ(trefferZeile(zeile, ort(0, 30), {ort(80, 30), ort(0, 30)}, muster("eins"), drehung)->nummer, 0)
        << drehung;
    EXPECT_EQ(trefferZeile(zeile, ort(80, 30), {ort(80, 30), ort(0, 30)}, muster("eins"), drehung)->nummer, 1)
        << drehung;
  }
}

TEST(Ersetzen, RemembersTerms) {
  std::vector<std::string> liste{"a", "b"};
  for (int i = 0; i < 9; ++i) liste = begriffeMit(liste, std::to_string(i));
  liste = begriffeMit(liste, " a ");
  EXPECT_EQ(liste.size(), 10u);
  EXPECT_EQ(liste[0], "a");
  EXPECT_EQ(begriffeMit(liste, "  "), liste);
}

// Lines of a text in which each character is 10 wide and high.
struct Absatz {
  std::vector<TextZeile> zeilen;
  SeitenZeichen zeichen;
  explicit Absatz(const std::vector<std::string>& texte, bool vonRechts = false) {
    double y = 100;
    for (const std::string& t : texte) {
      const std::u16string text = zuUtf16(t);
      for (size_t i = 0; i < text.size(); ++i) {
        zeichen.text += text[i];
        const double x = 10.0 * double(vonRechts ? text.size() - 1 - i : i);
        zeichen.rechtecke.push_back({x, y, x + 10, y + 10});
      }
      zeilen.push_back({{0, y, 10.0 * double(text.size()), y + 10}, t});
      y -= 15;
    }
  }
  std::string mit(AnmerkungsArt art, std::vector<PdfPunkt> punkte, std::string text) const {
    const auto neu = korrekturAnwenden(
        *neueAnmerkung({.art = art, .punkte = std::move(punkte), .text = std::move(text)}), zeichen, zeilen);
    return neu ? neu->second : "-";
  }
};

TEST(Korrektur, Insertions) {
  const struct {
    std::string zeile;
    double x;
    std::string text, neu;
  } faelle[] = {
      {"Das Haus ist", 80, ",", "Das Haus, ist"},
      {"das Haus", 35, "neue", "das neue Haus"},
      {"Haus", -3, "Das", "Das Haus"},
      {"Das Has", 60, "u", "Das Haus"},
      {"Ende", 41, "gut", "Ende gut"},
      {"weit weg", 400, "x", "-"},
  };
  for (const auto& f : faelle)
    EXPECT_EQ(Absatz({f.zeile}).mit(AnmerkungsArt::einfuegen, {{f.x, 102}}, f.text), f.neu) << f.zeile;
  EXPECT_EQ(Absatz({"ab"}).mit(AnmerkungsArt::einfuegen, {{10, 113}}, "x"), "axb");
  EXPECT_EQ(Absatz({"ab"}).mit(AnmerkungsArt::einfuegen, {{10, 114}}, "x"), "-");
  EXPECT_EQ(Absatz({"שלום"}, true).mit(AnmerkungsArt::einfuegen, {{-3, 102}}, "רב"), "שלום רב");
}

TEST(Korrektur, Replacements) {
  const auto art = AnmerkungsArt::ersetzen;
  const Absatz tuer({"die alte Tür"});
  EXPECT_EQ(tuer.mit(art, {{40, 110}, {80, 100}}, "neue"), "die neue Tür");
  EXPECT_EQ(tuer.mit(art, {{40, 110}, {80, 100}}, ""), "die Tür");
  EXPECT_EQ(tuer.mit(art, {{50, 110}, {70, 100}}, "ns"), "die anse Tür") << "inside a word";
  const Absatz zwei({"eine alte grüne", "Tür ist hier"});
  EXPECT_EQ(zwei.mit(art, {{50, 110}, {90, 100}, {100, 110}, {150, 100}}, "rote"), "eine rote Tür ist hier");
  EXPECT_EQ(zwei.mit(art, {{100, 110}, {150, 100}, {0, 95}, {30, 85}}, "Wand"), "eine alte Wand ist hier");
  EXPECT_EQ(zwei.mit(art, {{50, 110}, {90, 100}, {0, 40}, {30, 30}}, "rote"), "-") << "as a whole or not at all";
}

TEST(Silben, OnlyGermanTextIsBrokenByGermanPatterns) {
  EXPECT_TRUE(deutscherText("de-AT", "knowledge"));
  EXPECT_FALSE(deutscherText("en", "Der Mann und die Frau"));
  EXPECT_TRUE(deutscherText("", "Der Bericht ist nicht vollständig."));
  EXPECT_FALSE(deutscherText("", "The knowledge of the world is not complete."));
}

}  // namespace
}  // namespace ostrel
