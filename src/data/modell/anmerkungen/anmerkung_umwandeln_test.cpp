/*
 * Checks the conversions between kinds of annotation, the passing on of a look, and the keys that
 * stand for frames. Small shapes from `neu` and `kette` go through one or two conversions, and
 * points, text, colour or replies are compared afterwards. The limits on the number of pieces are
 * tested on both sides. A conversion that does not apply is expected to give null or an empty
 * list.
 */
#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_aussehen.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

// Filled and with a text for every kind, so that the tests can see which conversions drop the
// fill.
AnmerkungPtr neu(AnmerkungsArt art, std::vector<PdfPunkt> punkte) {
  return neueAnmerkung(
      {.art = art, .punkte = std::move(punkte), .farbe = 0xFF00FF00, .breite = 3, .text = "t", .gefuellt = true});
}
// A zigzag in which no two points are equal, so nothing is taken for a closing point.
std::vector<PdfPunkt> kette(int n) {
  std::vector<PdfPunkt> aus;
  for (int i = 0; i < n; ++i) aus.push_back({double(i), double(i % 2)});
  return aus;
}

TEST(AnmerkungUmwandeln, Formen) {
  const AnmerkungPtr r = neu(rechteck, {{100, 0}, {0, 50}});  // stored the other way round
  EXPECT_EQ(alsVieleck(*r)->punkte, (std::vector<PdfPunkt>{{0, 50}, {100, 50}, {100, 0}, {0, 0}}));
  EXPECT_TRUE(alsVieleck(*r)->gefuellt);
  EXPECT_EQ(alsVieleck(*r)->text, "t");
  EXPECT_EQ(alsLinien(*r).size(), 4u);
  EXPECT_FALSE(alsLinien(*r)[0]->gefuellt);
  // 32 corners and the first one again.
  EXPECT_EQ(alsStreckenzug(*neu(ellipse, {{0, 50}, {100, 0}}))->punkte.size(), 33u);
  EXPECT_TRUE(alsLinien(*neu(ellipse, {{0, 50}, {100, 0}})).empty());
  EXPECT_EQ(alsStreckenzug(*neu(pfeil, {{0, 0}, {9, 9}}))->ende, Linienende::offenerPfeil);
  EXPECT_FALSE(alsStreckenzug(*neu(linie, {{0, 0}})));
  // Twelve corners are the most that a closed shape may have, and the closing edge makes twelve
  // lines of them.
  EXPECT_EQ(alsLinien(*neu(vieleck, kette(12))).size(), 12u);
  EXPECT_TRUE(alsLinien(*neu(vieleck, kette(13))).empty());
  // An open line has one edge fewer than points, so 51 points just reach the limit of 50.
  EXPECT_EQ(alsLinien(*neu(streckenzug, kette(51))).size(), 50u);
  EXPECT_TRUE(alsLinien(*neu(streckenzug, kette(52))).empty());
  // Without the repeated first point only two corners remain, too few for a polygon.
  EXPECT_FALSE(alsVieleck(*neu(streckenzug, {{0, 0}, {1, 1}, {0, 0}})));
  EXPECT_EQ(alsVieleck(*neu(umfang, kette(3))), nullptr);
  EXPECT_EQ(alsVieleck(*neu(polylinie, kette(3)))->text, "t") << "a value typed by hand is somebody's word";
}

TEST(AnmerkungUmwandeln, Bereiche) {
  const AnmerkungPtr r = neu(rechteck, {{0, 50}, {100, 0}});
  EXPECT_EQ(alsLink(*r, " seite:2 ")->text, "seite:2");
  EXPECT_FALSE(alsLink(*r, "  "));
  EXPECT_FALSE(alsRechteck(*r));
  EXPECT_EQ(alsRechteck(*alsLink(*r, "seite:2"))->farbe, 0xFF1565C0);
  EXPECT_EQ(alsSchwaerzung(*r)->art, schwaerzung);
  // Only a rectangle can become a redaction, so the second call gives null.
  EXPECT_FALSE(alsSchwaerzung(*alsSchwaerzung(*r)));
}

TEST(AnmerkungUmwandeln, FormatUebertragen) {
  // This style comes from a line: it has neither a fill colour nor a font.
  const AnmerkungsStil s = stilVon(*neu(linie, {{0, 0}, {9, 9}}));
  const AnmerkungPtr kasten = neu(textkasten, {{0, 0}})->kopie([](auto& k) {
    k.fuellfarbe = 1;
    k.format.fett = true;
  });
  // A missing fill colour is passed on too and clears the one of the box, whereas a missing font
  // leaves the bold format alone.
  EXPECT_FALSE(mitStil(*kasten, s)->fuellfarbe);
  EXPECT_TRUE(mitStil(*kasten, s)->format.fett);
  // Compares pointers: with no font in the style the very same annotation comes back.
  EXPECT_EQ(mitTextformat(*kasten, s), kasten);
  const AnmerkungPtr marke = neu(hervorheben, {{0, 9}, {9, 0}})->kopie([](auto& k) { k.breite = 1; });
  // Marks keep their width of 1 although the style has 3, but they do take the colour.
  EXPECT_EQ(mitAussehen(*marke, s)->breite, 1);
  EXPECT_EQ(mitAussehen(*marke, s)->farbe, 0xFF00FF00);
  EXPECT_EQ(gespiegelt(*neu(linie, {{0, 0}, {9, 5}}), true)->punkte, (std::vector<PdfPunkt>{{9, 0}, {0, 5}}));
}

TEST(AnmerkungUmwandeln, WhatPeopleSaidStays) {
  const AnmerkungPtr r = neu(rechteck, {{0, 50}, {100, 0}})->kopie([](AnmerkungsDaten& k) {
    k.autor = "Ada";
    k.antworten = {{"Bob", "ja", {}}};
    k.status = KommentarStatus::angenommen;
  });
  for (const AnmerkungPtr& a : {alsVieleck(*r), alsStreckenzug(*r), alsSchwaerzung(*r), alsLink(*r, "seite:2"),
                                alsRechteck(*alsSchwaerzung(*r)), alsLinien(*r)[0]}) {
    EXPECT_EQ(a->autor, "Ada");
    EXPECT_EQ(a->antworten.size(), 1u);
    EXPECT_EQ(a->status, KommentarStatus::angenommen);
  }
  // The replies stay with the first of the lines only.
  EXPECT_TRUE(alsLinien(*r)[1]->antworten.empty());
}

TEST(AnmerkungUmwandeln, FramesByTheirKeys) {
  // The texts depend on the language: the entry below shows 2,5 with a comma, while the key keeps
  // its point.
  Sprache::einstellen("de");
  const AnmerkungPtr a = neu(rechteck, {{0, 9}, {9, 0}})->kopie([](AnmerkungsDaten& k) { k.strichmuster = {5, 2.5}; });
  EXPECT_EQ(rahmenWert(*a), "D:5.0 2.5");
  EXPECT_EQ(rahmenAuswahl(*a).back().text, "Gestrichelt (5-2,5)");
  EXPECT_EQ(rahmenAuswahl(*a).size(), 10u);
  const AnmerkungPtr wolkig = mitRahmen(*a, "C2");
  EXPECT_EQ(rahmenWert(*wolkig), "C2");
  // Choosing a cloud leaves the dash pattern stored; choosing "S" removes both.
  EXPECT_EQ(wolkig->strichmuster, a->strichmuster);
  EXPECT_TRUE(mitRahmen(*wolkig, "S")->strichmuster.empty());
  EXPECT_EQ(mitRahmen(*wolkig, "S")->wolkig, 0);
  EXPECT_EQ(mitRahmen(*wolkig, "D:4.0 3.0")->strichmuster, (std::vector<double>{4, 3}));
  EXPECT_EQ(rahmenAuswahl(*neu(linie, {{0, 0}, {9, 9}})).size(), 7u);
}

}  // namespace
}  // namespace ostrel
