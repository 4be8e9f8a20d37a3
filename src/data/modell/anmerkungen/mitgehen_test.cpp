#include "data/modell/anmerkungen/mitgehen.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace ostrel {

namespace {

using enum AnmerkungsArt;

// Words of 40 points, four in a line of 12 points at 700 and 686.
PdfRechteck wort(int zeile, int spalte) {
  const double x = 50 + 45 * spalte, y = 700 - 14 * zeile;
  return {x, y, x + 40, y + 12};
}

// "a b c d / e f" became "a neu b c / d f": c moved on, d went to the next line, e is gone. What stood below moved
// down.
const Textumzug UMZUG{.gruppen = {{{0, 600, 600, 680}, PdfMatrix::verschiebung(0, -14)}},
                      .woerter = {{wort(0, 0), wort(0, 0)},
                                  {wort(0, 1), wort(0, 2)},
                                  {wort(0, 2), wort(0, 3)},
                                  {wort(0, 3), wort(1, 0)},
                                  {wort(1, 0), {}},
                                  {wort(1, 1), wort(1, 1)}}};

PdfRechteck ueber(const PdfRechteck& a, const PdfRechteck& b) { return a.vereint(b); }

AnmerkungPtr neu(AnmerkungsArt art, const std::vector<PdfRechteck>& flaechen) {
  std::vector<PdfPunkt> punkte;
  for (const PdfRechteck& r : flaechen)
    for (const PdfPunkt& p : r.ecken()) punkte.push_back(p);
  return neueAnmerkung({.art = art, .punkte = punkte, .breite = 0});
}

std::vector<PdfRechteck> flaechen(const std::vector<AnmerkungPtr>& alle) {
  std::vector<PdfRechteck> aus;
  for (const AnmerkungPtr& a : alle) std::ranges::move(a->markierungsRechtecke(), std::back_inserter(aus));
  return aus;
}

TEST(Mitgehen, MarksFollowTheirWords) {
  const PdfRechteck unten{50, 640, 200, 652};
  const struct {
    const char* was;
    std::vector<AnmerkungsArt> arten;
    std::vector<PdfRechteck> alt, neu;
  } faelle[] = {
      {"untouched", {hervorheben, link, schwaerzung}, {wort(0, 0)}, {wort(0, 0)}},
      {"moved on", {unterstreichen, link, schwaerzung}, {wort(0, 1)}, {wort(0, 2)}},
      {"without the comma behind it", {hervorheben, schwaerzung}, {{95, 700, 132, 712}}, {{140, 700, 177, 712}}},
      {"a line through it", {schwaerzung}, {{95, 706, 135, 706}}, {{140, 701.2, 180, 710.8}}},
      {"a line through what stayed", {schwaerzung}, {{50, 706, 90, 706}}, {{50, 706, 90, 706}}},
      {"a thin area on it", {hervorheben, schwaerzung}, {{95, 704, 135, 707}}, {{140, 703, 180, 709}}},
      {"with what was written in between",
       {hervorheben, schwaerzung},
       {ueber(wort(0, 0), wort(0, 1))},
       {ueber(wort(0, 0), wort(0, 2))}},
      {"over the end of the line",
       {hervorheben, schwaerzung},
       {ueber(wort(0, 2), wort(0, 3))},
       {wort(0, 3), wort(1, 0)}},
      {"gone", {durchstreichen, link, schwaerzung}, {wort(1, 0)}, {}},
      {"partly gone", {hervorheben, schwaerzung}, {ueber(wort(1, 0), wort(1, 1))}, {wort(1, 1)}},
      {"below", {hervorheben, link, schwaerzung}, {unten}, {unten.verschoben(0, -14)}},
      {"above", {hervorheben, link, schwaerzung}, {unten.verschoben(0, 100)}, {unten.verschoben(0, 100)}},
  };
  for (const auto& f : faelle)
    for (const AnmerkungsArt art : f.arten) {
      SCOPED_TRACE(std::string(f.was) + " " + std::string(nameVon(art)));
      const AnmerkungPtr a = neu(art, f.alt);
      const std::vector<AnmerkungPtr> jetzt = umgezogen(std::vector{a}, UMZUG);
      const std::vector<PdfRechteck> ist = flaechen(jetzt);
      ASSERT_EQ(ist.size(), f.neu.size());
      for (size_t i = 0; i < ist.size(); ++i) EXPECT_TRUE(ist[i].ungefaehr(f.neu[i], 0.01)) << textForm(ist[i]);
      if (f.alt == f.neu) EXPECT_EQ(jetzt, std::vector{a});
    }
}

TEST(Mitgehen, LinksOfAContentsLineKeepThePageNumber) {
  const Textumzug u{.woerter = {{{50, 700, 120, 712}, PdfRechteck{50, 700, 90, 712}}}};
  EXPECT_EQ(linkNach({{50, 700, 400, 712}}, u), (std::vector<PdfRechteck>{{50, 700, 400, 712}}));
  EXPECT_EQ(linkNach({{50, 700, 120, 712}}, u), (std::vector<PdfRechteck>{{50, 700, 90, 712}}));
}

// One area over a paragraph and what stands below it.
TEST(Mitgehen, RedactionsLoseNothing) {
  const PdfRechteck alles{40, 640, 240, 700};  // the second line and the first ones below
  const auto flaechen = ostrel::flaechen(umgezogen(std::vector{neu(schwaerzung, {alles})}, UMZUG));
  const auto gedeckt = [&](const PdfRechteck& r) {
    return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) {
      return f.erweitert(0.1).enthaelt({r.links, r.unten}) && f.erweitert(0.1).enthaelt({r.rechts, r.oben});
    });
  };
  EXPECT_TRUE(gedeckt(wort(1, 1)));
  EXPECT_TRUE(gedeckt(PdfRechteck{50, 640, 200, 680}.verschoben(0, -14)));
  EXPECT_FALSE(gedeckt(wort(0, 0)));
}

// Things in the area of a group that have room where they stand do not move with it, nor does what lies on them.
TEST(Mitgehen, WhatStaysKeepsItsMarks) {
  Textumzug u = UMZUG;
  const PdfRechteck bleibt{50, 610, 200, 622}, halb{50, 604, 200, 640};
  u.bleibt = {bleibt};
  for (const AnmerkungsArt art : {hervorheben, link, schwaerzung})
    EXPECT_EQ(flaechen(umgezogen(std::vector{neu(art, {bleibt})}, u)), std::vector{bleibt}) << nameVon(art);
  EXPECT_EQ(mitgehendUm(bleibt, u), PdfPunkt());
  const auto beides = flaechen(umgezogen(std::vector{neu(schwaerzung, {halb})}, u));
  for (const PdfPunkt p : {PdfPunkt{100, 616}, {100, 630 - 14}, {100, 638 - 14}, {100, 605 - 14}})
    EXPECT_TRUE(std::ranges::any_of(beides, [&](const PdfRechteck& f) { return f.enthaelt(p); })) << p.y;
}

// What is missing is put in where a colleague has said, also when the word before it was corrected first.
TEST(Mitgehen, CaretsStayAtTheirWord) {
  Textumzug u = UMZUG;
  u.woerter[0].neu->rechts += 5;  // "a" became longer
  const struct {
    PdfPunkt alt, neu;
  } faelle[] = {{{91, 704}, {96, 704}},    // behind the longer word
                {{94, 704}, {139, 704}},   // before the next one
                {{115, 704}, {160, 704}},  // inside it
                {{49, 704}, {49, 704}},    // before the first
                {{226, 704}, {91, 690}},   // behind one that went to the next line
                {{91, 690}, {90, 690}},    // behind one that is gone: behind what stood before
                {{60, 650}, {60, 636}}};   // below
  for (const auto& f : faelle)
    for (const double tief : {0, 5}) {  // on the letters, or hanging below them
      const PdfRechteck r{f.alt.x - 3, f.alt.y - 4 - tief, f.alt.x + 3, f.alt.y + 4 - tief};
      EXPECT_LT(laenge(f.alt + einfuegungUm(r, u) - f.neu), 0.01) << f.alt.x << " " << f.alt.y << " " << tief;
    }
}

TEST(Mitgehen, ThingsKeepTheirShape) {
  const PdfRechteck feld{60, 640, 160, 656};
  EXPECT_EQ(mitgehendUm(feld, UMZUG), (PdfPunkt{0, -14}));
  EXPECT_EQ(mitgehendUm(wort(0, 1), UMZUG), (PdfPunkt{45, 0}));
  EXPECT_EQ(mitgehendUm(feld.verschoben(0, 100), UMZUG), PdfPunkt());

  // A field in a gap of the line goes with it, one in a box behind a word that went to the next line stays.
  EXPECT_EQ(mitgehendUm(wort(0, 1).erweitert(2), UMZUG, false), (PdfPunkt{45, 0}));
  EXPECT_EQ(mitgehendUm({80, 698, 150, 714}, UMZUG, false), (PdfPunkt{45, 0}));
  EXPECT_EQ(mitgehendUm({225, 698, 330, 714}, UMZUG, false), PdfPunkt());

  // A photo beside the paragraph stays, though one of its words went to the next line.
  EXPECT_EQ(mitgehendUm({232, 670, 330, 720}, UMZUG, false), PdfPunkt());

  // A frame around moved and unmoved things grows with them.
  const auto rahmen = umgezogen(std::vector{neu(rechteck, {{40, 620, 300, 760}})}, UMZUG);
  EXPECT_EQ(rahmen[0]->rahmen(), (PdfRechteck{40, 606, 300, 760}));
}

// A teacher's arrow to the right answer; what stands beside other text stays.
TEST(Mitgehen, RemarksStayBesideTheirLine) {
  Textumzug u = UMZUG;
  u.gruppen = {{{50, 650, 130, 662}, PdfMatrix::verschiebung(0, -14)}};
  u.daneben = {{{0, 650, 300, 662}, PdfMatrix::verschiebung(0, -14)}};
  const auto weg = [&](PdfPunkt von, PdfPunkt bis) {
    const AnmerkungPtr a = neueAnmerkung({.art = pfeil, .punkte = {von, bis}});
    return umgezogen(std::vector{a}, u)[0]->punkte[0] - von;
  };
  EXPECT_EQ(weg({200, 640}, {134, 656}), (PdfPunkt{0, -14}));
  EXPECT_EQ(weg({200, 656}, {134, 656}), (PdfPunkt{0, -14}));
  EXPECT_EQ(weg({500, 656}, {400, 656}), PdfPunkt());
  EXPECT_EQ(weg({500, 692}, {400, 692}), PdfPunkt()) << "beside the changed text itself";
  EXPECT_EQ(mitgehendUm({200, 648, 260, 664}, u, false), PdfPunkt()) << "fields stand in printed boxes";

  // Typed where one clicks, notes hang a little lower than the line that they speak of.
  u.daneben = {{{0, 670, 300, 682}, PdfMatrix::verschiebung(0, -14)}};
  EXPECT_EQ(mitgehendUm({260, 678, 290, 693}, u), PdfPunkt());
  EXPECT_EQ(mitgehendUm({260, 673, 290, 688}, u), (PdfPunkt{0, -14}));
}

TEST(Mitgehen, TextThatRunsUpwards) {
  const auto gekippt = [](const PdfRechteck& r) { return PdfRechteck{r.unten, r.links, r.oben, r.rechts}; };
  Textumzug hoch = UMZUG;
  hoch.gruppen.clear();
  for (Textumzug::Wort& w : hoch.woerter) {
    w.alt = gekippt(w.alt);
    if (w.neu) w.neu = gekippt(*w.neu);
  }
  EXPECT_EQ(mitWoertern({gekippt(ueber(wort(0, 2), wort(0, 3)))}, hoch),
            (std::vector{gekippt(wort(0, 3)), gekippt(wort(1, 0))}));
}

TEST(Mitgehen, HeightsThereAndBack) {
  const std::vector<Textumzug> zwei{UMZUG, UMZUG};
  for (const auto& [hoehe, neu] : {std::pair{720.0, 720.0}, {650.0, 622.0}}) {
    EXPECT_EQ(hoeheNach(hoehe, zwei), neu);
    EXPECT_EQ(hoeheVor(neu, zwei), hoehe);
  }
}

}  // namespace
}  // namespace ostrel
