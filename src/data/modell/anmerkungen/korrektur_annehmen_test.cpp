// Correction marks that are carried out.
#include <gtest/gtest.h>

#include "data/modell/anmerkungen/korrektur_annehmen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Lines of a text in which each character is 10 wide and high.
struct Absatz {
  std::vector<TextZeile> zeilen;
  SeitenZeichen zeichen;
  // With vonRechts the first character stands rightmost, while the order in zeichen stays that of
  // the text. The first line lies at y 100 to 110 and the next one 15 lower, so the rectangles in
  // the tests can be read off the text.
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
    // "-" stands for a correction that was not carried out.
    return neu ? neu->neu : "-";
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
  // The mark sits at y 102, inside the line, so x alone decides. 400 is more than one line height
  // to the right of "weit weg", which ends at 80.
  for (const auto& f : faelle)
    EXPECT_EQ(Absatz({f.zeile}).mit(AnmerkungsArt::einfuegen, {{f.x, 102}}, f.text), f.neu) << f.zeile;
  Absatz ligatur({"Trepunkt hier"});  // nobody knows the letters of its "ff"
  // The page lacks this control character and the comparison skips it, so the line still matches.
  // Eight centres left of 85 then lead to place 9 in the longer text.
  ligatur.zeilen[0].text = "Tre\x1dpunkt hier";
  EXPECT_EQ(ligatur.mit(AnmerkungsArt::einfuegen, {{85, 102}}, "ist"), "Tre\x1dpunkt ist hier");
  // The leeway above a line is 0.3 of its height: 113 still hits, 114 misses.
  EXPECT_EQ(Absatz({"ab"}).mit(AnmerkungsArt::einfuegen, {{10, 113}}, "x"), "axb");
  EXPECT_EQ(Absatz({"ab"}).mit(AnmerkungsArt::einfuegen, {{10, 114}}, "x"), "-");
  EXPECT_EQ(Absatz({"שלום"}, true).mit(AnmerkungsArt::einfuegen, {{-3, 102}}, "רב"), "שלום רב");
}

TEST(Korrektur, EqualWordsAreTheNewOnesWhereTheMarkStands) {
  // The new word and its blank make 4 characters, put in at 0 before the old word or at 3 behind
  // it.
  for (const auto& [x, neue] : {std::pair(-3.0, Texteingabe{0, 0, 4}), std::pair(31.0, Texteingabe{3, 3, 4})}) {
    const Absatz a({"nur hier"});
    const auto neu = korrekturAnwenden(
        *neueAnmerkung({.art = AnmerkungsArt::einfuegen, .punkte = {{x, 102}}, .text = "nur"}), a.zeichen, a.zeilen);
    ASSERT_TRUE(neu);
    EXPECT_EQ(neu->neu, "nur nur hier");
    EXPECT_EQ(neu->eingaben, Texteingaben{neue});
  }
}

TEST(Korrektur, Replacements) {
  const auto art = AnmerkungsArt::ersetzen;
  const Absatz tuer({"die alte Tür"});
  EXPECT_EQ(tuer.mit(art, {{40, 110}, {80, 100}}, "neue"), "die neue Tür");
  EXPECT_EQ(tuer.mit(art, {{40, 110}, {80, 100}}, ""), "die Tür");
  EXPECT_EQ(tuer.mit(art, {{50, 110}, {70, 100}}, "ns"), "die anse Tür") << "inside a word";
  const Absatz zwei({"eine alte grüne", "Tür ist hier"});
  EXPECT_EQ(zwei.mit(art, {{50, 110}, {90, 100}, {100, 110}, {150, 100}}, "rote"), "eine rote Tür ist hier");
  // The new word goes to the first line; "Tür" is deleted from the second together with the blank
  // behind it.
  EXPECT_EQ(zwei.mit(art, {{100, 110}, {150, 100}, {0, 95}, {30, 85}}, "Wand"), "eine alte Wand ist hier");
  EXPECT_EQ(zwei.mit(art, {{50, 110}, {90, 100}, {0, 40}, {30, 30}}, "rote"), "-") << "as a whole or not at all";
}

// The Hebrew name runs to the left: what stands side by side is not always read so.
TEST(Korrektur, BothDirectionsInALine) {
  Absatz zeile({"Herr דוד כהן da"});
  for (size_t i = 5; i < 12; ++i) {
    // Indexes 5 to 11 are mirrored onto x 50 to 120, so index 5 has the rightmost box. "Herr" ends
    // at 40 and "da" begins at 130.
    const double x = 10.0 * double(16 - i);
    zeile.zeichen.rechtecke[i] = {x, 100, x + 10, 110};
  }
  EXPECT_EQ(zeile.mit(AnmerkungsArt::einfuegen, {{41, 102}}, "Dr."), "Herr Dr. דוד כהן da");
  EXPECT_EQ(zeile.mit(AnmerkungsArt::einfuegen, {{50, 102}}, "לוי"), "Herr דוד כהן לוי da");
  EXPECT_EQ(zeile.mit(AnmerkungsArt::ersetzen, {{50, 110}, {80, 100}}, "לוי"), "Herr דוד לוי da");
  // The rectangle covers "Herr" and the Hebrew word that is read last but stands next to it. That
  // makes two ranges, of which the second is deleted.
  EXPECT_EQ(zeile.mit(AnmerkungsArt::ersetzen, {{0, 110}, {80, 100}}, "Frau"), "Frau דוד da");
}

}  // namespace
}  // namespace ostrel
