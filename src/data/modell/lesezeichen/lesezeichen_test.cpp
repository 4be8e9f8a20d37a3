// Bookmarks and their tree.
#include <gtest/gtest.h>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/lesezeichen/lesezeichen_baum.h"

namespace ostrel {
namespace {

using Texte = std::vector<std::string>;

TEST(Lesezeichen, LevelsFormATree) {
  std::vector<Lesezeichen> liste;
  // The first item can only be 0, 3 is cut to one below it, 5 to one below the 0 before it, and -1
  // is raised to 0.
  for (const int tiefe : {2, 3, 0, 5, -1}) liste.push_back({.tiefe = tiefe});
  std::vector<int> tiefen;
  for (const Lesezeichen& l : tiefenGlaetten(liste)) tiefen.push_back(l.tiefe);
  EXPECT_EQ(tiefen, (std::vector<int>{0, 1, 0, 1, 0}));
}

TEST(Lesezeichen, ReplacedPagesStayTargets) {
  // Without a document the targets differ by page number alone.
  const Lesezeichen l = Lesezeichen{.ziel = {nullptr, 3}}.mitErsatz({nullptr, 7});
  EXPECT_TRUE(l.zeigtAuf({nullptr, 3}) && l.zeigtAuf({nullptr, 7}));
  EXPECT_FALSE(l.mitZiel({nullptr, 4}).zeigtAuf({nullptr, 7}));
}

using Baum = std::vector<std::pair<int, char>>;
constexpr auto TIEFE = [](const std::pair<int, char>& e) { return e.first; };

TEST(LesezeichenBaum, Loeschen) {
  const Baum baum{{0, 'a'}, {1, 'b'}, {2, 'c'}, {0, 'd'}};
  EXPECT_EQ(teilbaumEnde(baum, 0, TIEFE), 3u);
  EXPECT_EQ(teilbaumEnde(baum, 3, TIEFE), 4u);
  // c lies below b and goes with it.
  EXPECT_EQ(mitUnterpunktenLoeschen(baum, 1, TIEFE), (Baum{{0, 'a'}, {0, 'd'}}));
  EXPECT_EQ(nurUnterpunkteLoeschen(baum, 0, TIEFE), (Baum{{0, 'a'}, {0, 'd'}}));
  const auto mitTiefe = [](auto e, int tiefe) { return std::pair(tiefe, e.second); };
  EXPECT_EQ(ohneUnterpunkteLoeschen(baum, 0, TIEFE, mitTiefe), (Baum{{0, 'b'}, {1, 'c'}, {0, 'd'}}));
}

TEST(LesezeichenBaum, Sortieren) {
  const auto kleiner = [](const auto& a, const auto& b) { return a.second < b.second; };
  // z comes first on level 1 without a parent, so it counts as a child of the root and is sorted
  // beside b and a. x takes its c along in front of y, and the levels stay as they were.
  EXPECT_EQ(geschwisterSortieren(Baum{{1, 'z'}, {0, 'b'}, {2, 'y'}, {1, 'x'}, {2, 'c'}, {0, 'a'}}, TIEFE, kleiner),
            (Baum{{0, 'a'}, {0, 'b'}, {1, 'x'}, {2, 'c'}, {2, 'y'}, {1, 'z'}}));
  const Baum gleich{{0, 'a'}, {1, 'a'}, {0, 'a'}, {2, 'a'}};
  EXPECT_EQ(geschwisterSortieren(gleich, TIEFE, kleiner), gleich);
  Baum treppe;  // as deep as the list is long
  // The walk keeps its own stack in a vector, so this depth costs no nested calls.
  for (int i = 0; i < 100'000; ++i) treppe.emplace_back(i, 'a');
  EXPECT_EQ(geschwisterSortieren(treppe, TIEFE, kleiner), treppe);
}

TEST(LesezeichenAblage, NurFuerIhrDokument) {
  auto eins = std::make_shared<int>(), zwei = std::make_shared<int>();
  LesezeichenAblage& ablage = LesezeichenAblage::instanz();
  ablage.setzen({{.titel = "x"}}, eins);
  EXPECT_EQ(ablage.fuer(eins).size(), 1u);
  EXPECT_TRUE(ablage.fuer(zwei).empty());
  // The clipboard holds the document weakly, so its pointer is now empty and would equal nullptr;
  // the check for a null argument still answers an empty list.
  eins.reset();
  EXPECT_TRUE(ablage.fuer(nullptr).empty());
  EXPECT_FALSE(ablage.leer());
}

}  // namespace
}  // namespace ostrel
