/*
 * Checks the bookmark tools with small inputs whose results can be followed by hand: page order,
 * layout of the contents sheets, export and import, title changes, repeats and removal. Each test
 * builds its own rows or tree.
 */
#include "data/modell/lesezeichen/lesezeichen_aufraeumen.h"

#include <gtest/gtest.h>

#include "data/modell/lesezeichen/inhaltsseiten.h"

using namespace ostrel;

using Zeilen = std::vector<LesezeichenZeile>;

TEST(LesezeichenWerkzeuge, PagesFollowTheirBookmarks) {
  const auto folge = [](std::vector<int> starts) { return seitenNachLesezeichen(starts, 10); };
  // Page 0 stands before the first start and stays in front; 6 brings 6 to 9, 1 brings 1 and 2, 3
  // brings 3 to 5. The second 1 and the 12 add nothing.
  EXPECT_EQ(folge({6, 1, 3, 1, 12}), (std::vector{0, 6, 7, 8, 9, 1, 2, 3, 4, 5}));
  EXPECT_EQ(folge({-1, 10}), (std::vector{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}));
}

TEST(LesezeichenWerkzeuge, ContentsPagesHoldFortyAndThenFortyTwo) {
  // The last line that fits on sheet 0 starts at 95.6 + 39 · 17.05 = 760.55 and ends at 777.6,
  // above the limit of 785.89.
  const Verzeichnis v = verzeichnisSetzen(Zeilen(83, {9, 5, " a\n b "}), 841.89);
  EXPECT_EQ(v.blaetter, 3);
  EXPECT_EQ(v.eintraege[39].blatt, 0);
  EXPECT_EQ(v.eintraege[40].blatt, 1);
  EXPECT_EQ(v.eintraege[40].y, 56);
  EXPECT_EQ(v.eintraege[81].blatt, 1);
  EXPECT_EQ(v.eintraege[82].blatt, 2);
  // Level 9 is indented like level 6: 6 · 14 + 56.
  EXPECT_EQ(v.eintraege[0].x, 140);
  EXPECT_EQ(v.eintraege[0].titel, "a b");
  EXPECT_EQ(verzeichnisSetzen(Zeilen(3, {0, 1, "x"}), 60).blaetter, 4) << "a page too low for anything";
}

TEST(LesezeichenWerkzeuge, ExportsLeadToTheFile) {
  const Zeilen zeilen{{0, 1, "Äpfel & <neu>"}, {2, {}, "ohne\t\nSeite"}};
  const std::string html = lesezeichenAlsHtml(zeilen, "Plan #2: was?.pdf", "Plan");
  EXPECT_NE(html.find("<li><a href=\"Plan%20%232%3A%20was%3F.pdf#page=1\">Äpfel &amp; &lt;neu&gt;</a>"),
            std::string::npos)
      << html;
  EXPECT_NE(html.find("<ul>\n<ul>\n<li>ohne"), std::string::npos);
  EXPECT_EQ(lesezeichenAlsText(zeilen), "Äpfel & <neu>\t1\n\t\tohne Seite\n");
}

TEST(LesezeichenWerkzeuge, ReadsContentsAsPeopleTypeThem) {
  // Four spaces mean level 2, but the first line can only be 0. Details has no number and takes
  // over the 5; 250 and 2024 are cut to 100.
  EXPECT_EQ(
      lesezeichenAusText("    Einleitung ........ 3\r\n\tGrundlagen 5\n\n\t\t\tDetails\nAnhang … 250\nStand 2024", 100),
      (Zeilen{{0, 3, "Einleitung"}, {1, 5, "Grundlagen"}, {2, 5, "Details"}, {0, 100, "Anhang"}, {0, 100, "Stand"}}));
}

TEST(LesezeichenWerkzeuge, TitlesChangeLiterally) {
  EXPECT_EQ(titelAendern("Teil (1) und (1)", {.suchen = "(1)", .ersetzen = "$0"}), "Teil $0 und $0");
  EXPECT_EQ(titelAendern("ÄPFEL", {.davor = "1 ", .suchen = "ä", .ersetzen = "A"}), "1 APFEL");
  EXPECT_EQ(titelAendern("weg", {.suchen = "WEG", .ersetzen = " "}), "weg") << "never blank";
  EXPECT_EQ(titelAendern("weg", {.suchen = "WEG", .grossKlein = true, .schreibweise = "gross"}), "WEG");
  EXPECT_EQ(lesezeichenDuplikate(
                {{0, 1, "Einleitung"}, {0, 1, " einleitung "}, {0, 2, "Einleitung"}, {0, {}, "x"}, {0, {}, "X"}}),
            (std::map<size_t, size_t>{{1, 0}, {4, 3}}));
}

TEST(LesezeichenWerkzeuge, WhatLiesBelowARemovedOneStays) {
  std::vector<Lesezeichen> baum;
  for (const auto& [titel, tiefe] : std::vector<std::pair<const char*, int>>{
           {"A", 0}, {"a1", 1}, {"B", 0}, {"A", 0}, {"a1", 1}, {"x", 2}, {"a2", 1}, {"weg", 0}, {"w1", 1}, {"w2", 2}})
    baum.push_back({.titel = titel, .tiefe = tiefe});
  std::string aus;
  // Item 4 goes although its parent 3 does too; its child x ends up under item 1.
  for (const Lesezeichen& l : lesezeichenEntfernen(baum, {{3, 0}, {4, 1}, {7, {}}}))
    aus += std::string(size_t(l.tiefe), '.') + l.titel + " ";
  EXPECT_EQ(aus, "A .a1 ..x .a2 B w1 .w2 ");
}
