/*
 * Tests the break places with a handful of patterns, and the judgement whether a text is German.
 * `getrennt` writes the places as text, with "-" after those that need a hyphen added.
 */
#include "data/modell/text/silbentrennung.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

std::string getrennt(const Silbentrennung& s, const std::string& wort) {
  std::string aus;
  for (const Trennstelle& t : s.stellenImText(wort)) aus += std::to_string(t.stelle) + (t.strich ? "- " : " ");
  return aus;
}

TEST(Silbentrennung, Muster) {
  const Silbentrennung s("% comment\r\n1mu\r\nt1t\r\n.ki2n1d\n2nd.\n1b\nf1g\n");
  EXPECT_EQ(getrennt(s, "Mutter"), "3- ");
  EXPECT_EQ(getrennt(s, "(Mutter),"), "4- ");
  // The hyphens stand at 6, 11 and 18: places 7 and 12 follow the first two, and 15 is 12 + 3.
  // "Kind" gets none, as its one possible place has an even 2.
  EXPECT_EQ(getrennt(s, "Mutter-Kind-Mutter-"), "3- 7 12 15- ");
  EXPECT_EQ(getrennt(s, "Fußgänger"), "");
  EXPECT_EQ(getrennt(s, "Aufgabe"), "3- 5- ");
  EXPECT_EQ(getrennt(s, "ab"), "");
  EXPECT_EQ(getrennt(s, "Mutt3er"), "");
  EXPECT_EQ(getrennt(s, "Muttør"), "");
}

TEST(Silbentrennung, OnlyGermanTextIsBrokenByGermanPatterns) {
  EXPECT_TRUE(deutscherText("de-AT", "knowledge"));
  EXPECT_FALSE(deutscherText("en", "knowledge"));
  EXPECT_TRUE(deutscherText("en-US", "Der Mann und die Frau")) << "what programs write into every file";
  EXPECT_TRUE(deutscherText("", "Donaudampfschifffahrtsgesellschaft"));
  EXPECT_TRUE(deutscherText("", "Der Bericht ist nicht vollständig."));
  EXPECT_FALSE(deutscherText("", "The knowledge of the world is not complete."));
}

}  // namespace
}  // namespace ostrel
