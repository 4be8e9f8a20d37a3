/*
 * Checks the stamp keys and the list rules on plain values, without saving settings. Short made-up
 * keys such as "a" or "alt" will do for the lists, since those functions only compare strings.
 */
#include "data/plattform/stempel_listen.h"

#include <gtest/gtest.h>

using namespace ostrel;

TEST(StempelListen, Schluessel) {
  EXPECT_EQ(textStempelSchluessel("ENTWURF", 0xFF1565C0), "T|ENTWURF|FF1565C0");
  EXPECT_EQ(textStempelAus("T|ENTWURF|ff1565c0")->farbe, 0xFF1565C0);
  // In turn: no text, four parts, a colour that is not hexadecimal, no colour, and a picture
  // stamp.
  for (const char* kein : {"T||FF1565C0", "T|A|B|C", "T|A|XYZ", "T|A|", "B|Logo"})
    EXPECT_FALSE(textStempelAus(kein)) << kein;
  EXPECT_TRUE(istStandardStempel("T|ENTWURF|FF1565C0"));
  // The word is a standard one, but its colour is not, so the stamp counts as the user's own.
  EXPECT_FALSE(istStandardStempel("T|ENTWURF|FFC62828"));
  EXPECT_EQ(stempelZusatz(*isoLesen("2025-03-05T12:00:00Z"), "  Ada "), "05.03.2025 · Ada");
  EXPECT_EQ(stempelZusatz(*isoLesen("2025-03-05T12:00:00Z"), "  "), "05.03.2025");
}

TEST(StempelListen, MerkenUndVergessen) {
  StempelListe viele;
  for (int i = 0; i < 25; ++i) viele.push_back(std::to_string(i));
  EXPECT_EQ(verlaufMit({"a", "b", "c"}, "c"), (StempelListe{"c", "a", "b"}));
  EXPECT_EQ(verlaufMit(viele, "x").size(), 15u);
  // With 25 favourites the list is full, so adding "x" pushes out "0" and "1" comes first.
  EXPECT_EQ(favoritUmgeschaltet(viele, "x").front(), "1");
  EXPECT_EQ(favoritUmgeschaltet({"a", "b"}, "a"), StempelListe{"b"});
  const StempelSammlungen s{{"eins", {"a"}}, {"zwei", {"b"}}};
  EXPECT_EQ(sammlungUmschalten(s, "eins", "c"), (StempelSammlungen{{"zwei", {"b"}}, {"eins", {"a", "c"}}}));
  EXPECT_EQ(sammlungUmschalten(s, "eins", "a"), (StempelSammlungen{{"zwei", {"b"}}}));

  Einstellungen e;
  // "neu" is already a favourite, so the renaming has to merge two entries into one, at the place
  // of "alt".
  e.stempelFavoriten = {"alt", "neu", "x"};
  e.stempelZuletzt = {"x", "alt"};
  e.stempelSammlungen = {{"eins", {"alt"}}, {"zwei", {"x"}}};
  e.stempelGroessen = {{"alt", {1, 2}}};
  e.stempelSchriften = {{"alt", "Times"}};
  stempelSchluesselErsetzen(e, "alt", "neu");
  EXPECT_EQ(e.stempelFavoriten, (StempelListe{"neu", "x"}));
  EXPECT_EQ(e.stempelZuletzt, (StempelListe{"x", "neu"}));
  EXPECT_EQ(e.stempelSchriften.at("neu"), "Times");
  stempelSchluesselErsetzen(e, "neu", std::nullopt);
  // "eins" held nothing but the deleted stamp and disappears with it.
  EXPECT_EQ(e.stempelSammlungen, (StempelSammlungen{{"zwei", {"x"}}}));
  EXPECT_TRUE(e.stempelGroessen.empty() && e.stempelSchriften.empty());
}
