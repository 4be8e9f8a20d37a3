/*
 * Checks two list operations on small hand-made annotations: restacking a selection, and fitting
 * points from one page size to another. Both tests read plain values back, so a failure shows the
 * order or position directly.
 */
#include "data/modell/anmerkung_anordnen.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

// The single letter becomes the annotation's text, so a restacked list can be read back as a word
// such as "ADBC".
AnmerkungPtr punkt(char name, PdfPunkt p = {}) {
  return neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {p}, .text = std::string(1, name)});
}

TEST(Anordnen, StacksOneStepOrAllTheWay) {
  const std::vector<AnmerkungPtr> liste{punkt('A'), punkt('B'), punkt('C'), punkt('D')};
  const struct {
    const char* gewaehlt;
    Stapel wohin;
    const char* soll;
  } faelle[] = {{"BC", Stapel::nachVorn, "ADBC"},     {"BC", Stapel::nachHinten, "BCAD"},
                {"BC", Stapel::vordergrund, "ADBC"},  {"BC", Stapel::hintergrund, "BCAD"},
                {"BD", Stapel::nachVorn, "ACBD"},     {"BD", Stapel::nachHinten, "BADC"},
                {"CD", Stapel::nachVorn, "ABCD"},     {"D", Stapel::nachVorn, "ABCD"},
                {"AB", Stapel::nachHinten, "ABCD"},   {"", Stapel::vordergrund, "ABCD"}};
  // The end of the list is the front. "BD" forward gives "ACBD": D is already in front and stays,
  // while B passes C. An empty selection changes nothing.
  for (const auto& f : faelle) {
    std::vector<AnmerkungPtr> gewaehlt;
    // The letter doubles as an index into liste, so a case may name only A to D.
    for (const char* g = f.gewaehlt; *g; ++g) gewaehlt.push_back(liste[static_cast<size_t>(*g - 'A')]);
    std::string ist;
    for (const AnmerkungPtr& a : umstapeln(liste, gewaehlt, f.wohin)) ist += a->text;
    EXPECT_EQ(ist, f.soll) << f.gewaehlt << " " << static_cast<int>(f.wohin);
  }
}

TEST(Anordnen, KeepsTheDistanceToTheNearerEdgesOfAnotherPage) {
  const BlattGroesse quelle{200, 300}, groesser{300, 400};
  const auto ort = [&](PdfPunkt p, BlattGroesse ziel) { return sammelAnpassen({punkt('A', p)}, ziel, quelle)[0]->punkte[0]; };
  // 150 of 200 lies 50 from the right, so on a width of 300 it lands at 250; likewise 250 of 300
  // becomes 350.
  EXPECT_EQ(ort({150, 250}, groesser), (PdfPunkt{250, 350}));
  EXPECT_EQ(ort({50, 50}, groesser), (PdfPunkt{50, 50}));
  EXPECT_EQ(ort({50, 250}, groesser), (PdfPunkt{50, 350}));
  // Page sizes that differ by only 0.4 count as equal, so the point must not shift at all.
  EXPECT_EQ(ort({150, 250}, {200.4, 299.6}), (PdfPunkt{150, 250}));
}

}  // namespace
}  // namespace ostrel
