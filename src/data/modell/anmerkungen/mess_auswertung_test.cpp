/*
 * Checks that shapes turn into measurements and back, which scale holds at a point, what a move
 * does to that scale, and how values are summed and written. The cases build annotations in memory
 * and compare what the functions return, without a file or a page. Expected lengths and areas are
 * set in metres and turned into points on paper through the scale of 50 that `neu` gives its
 * annotations.
 */
#include "data/modell/anmerkungen/mess_auswertung.h"

#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

// Text, fill and scale are set on purpose, so that a conversion that drops or keeps them shows in
// the result.
AnmerkungPtr neu(AnmerkungsArt art, std::vector<PdfPunkt> punkte) {
  return neueAnmerkung(
      {.art = art, .punkte = std::move(punkte), .breite = 1, .text = "t", .massstab = 50, .gefuellt = true});
}

TEST(MessUmwandlung, Angebote) {
  using enum MessZiel;
  // Both paths end where they begin. `zu4` has three different corners and so a perimeter to
  // measure, `zu3` goes out and back and has none.
  const std::vector<PdfPunkt> zu4{{0, 0}, {9, 0}, {9, 9}, {0, 0}}, zu3{{0, 0}, {9, 0}, {0, 0}};
  EXPECT_EQ(messUmwandlungen(*neu(linie, zu3)), (std::vector{strecke}));
  EXPECT_EQ(messUmwandlungen(*neu(streckenzug, zu4)), (std::vector{linienzug, umfang}));
  EXPECT_EQ(messUmwandlungen(*neu(streckenzug, zu3)), (std::vector{linienzug}));
  EXPECT_TRUE(messUmwandlungen(*neu(notiz, {{0, 0}})).empty());
}

TEST(MessUmwandlung, Formen) {
  const AnmerkungPtr f = messungUmwandeln(*neu(rechteck, {{0, 0}, {20, 10}}), MessZiel::flaeche, 200);
  // The two opposite corners of the rectangle are written out as four, clockwise from the upper
  // left.
  EXPECT_EQ(f->punkte, (std::vector<PdfPunkt>{{0, 10}, {20, 10}, {20, 0}, {0, 0}}));
  EXPECT_EQ(f->massstab, 200);
  EXPECT_TRUE(!f->gefuellt && f->text.empty());
  EXPECT_EQ(messungUmwandeln(*f, MessZiel::umfang, 7)->massstab, 200);  // a measurement keeps its scale
  EXPECT_EQ(messungUmwandeln(*neu(flaeche, f->punkte), MessZiel::ohne, 1)->art, vieleck);
  EXPECT_TRUE(messungUmwandeln(*neu(flaeche, f->punkte), MessZiel::ohne, 1)->gefuellt);
  // The point half a unit beside the line goes, while {2, 0} stays although it lies straight
  // between its neighbours.
  EXPECT_EQ(messungUmwandeln(*neu(freihand, {{0, 0}, {1, 0.5}, {2, 0}, {3, 0}}), MessZiel::linienzug, 1)->punkte,
            (std::vector<PdfPunkt>{{0, 0}, {2, 0}, {3, 0}}));
  EXPECT_FALSE(messungUmwandeln(*f, MessZiel::strecke, 1));
}

TEST(MessUmwandlung, WhatWasSaidAboutAShapeStays) {
  const AnmerkungPtr weg =
      neueAnmerkung({.art = streckenzug, .punkte = {{0, 0}, {9, 0}, {9, 9}}, .text = "Weg Ost", .druckbar = false});
  // The words of the shape move to the comment, as `text` would take the place of the measured
  // value; `MessZiel::ohne` brings them back to `text`.
  const AnmerkungPtr gemessen = messungUmwandeln(*weg, MessZiel::linienzug, 100);
  EXPECT_EQ(gemessen->messKommentar, "Weg Ost");
  EXPECT_FALSE(gemessen->messwertFrei()) << "its value is measured";
  EXPECT_FALSE(gemessen->druckbar) << "as before";
  EXPECT_EQ(messungUmwandeln(*gemessen, MessZiel::umfang, 100)->messKommentar, "Weg Ost");
  EXPECT_EQ(messungUmwandeln(*gemessen, MessZiel::ohne, 100)->text, "Weg Ost");
  EXPECT_EQ(alsVieleck(*gemessen)->text, "Weg Ost");
}

TEST(Messbereich, KleinsterUmDenPunkt) {
  const std::vector<Messbereich> b{
      {10, PdfRechteck{0, 0, 100, 100}}, {20, {}}, {30, PdfRechteck{0, 0, 50, 50}}, {40, {}}};
  // The corner of the smaller area counts as inside, and 50 x 50 wins over 100 x 100.
  EXPECT_EQ(messbereichBei(b, {50, 50})->massstab, 30);
  EXPECT_EQ(messbereichBei(b, {60, 60})->massstab, 10);
  EXPECT_EQ(messbereichBei(b, {60, 100.0001})->massstab, 10) << "the edge, rounded";
  EXPECT_EQ(messbereichBei(b, {200, 60})->massstab, 40);  // the last one holds, as in the file
  EXPECT_FALSE(messbereichBei({b[0]}, {200, 60}));
}

TEST(Messbereich, WhatWasMeasuredWithTheScaleOfItsPlaceTakesTheNewOne) {
  const AnmerkungPtr a = neueAnmerkung({.art = messung, .punkte = {{0, 0}, {10, 0}}, .massstab = 100});
  // The measurement stays where it is; only the scales differ, `dort` for the place it leaves and
  // `hier` for the one it comes to.
  const auto danach = [&](double dort, double hier) {
    return umgemessen(*a, a, {{.massstab = dort}}, {{.massstab = hier}})->massstab;
  };
  EXPECT_EQ(danach(100, 20), 20);
  EXPECT_EQ(danach(50, 20), 100) << "it had a scale of its own";
  EXPECT_EQ(danach(100, 99.9999999), 100) << "the same, rounded in a file";
  const std::vector<Messbereich> plan{{100, PdfRechteck{0, 0, 50, 50}}, {20, PdfRechteck{80, 0, 130, 50}}};
  const AnmerkungPtr dazwischen = umgemessen(*a, a->verschoben(60, 0), plan, plan);
  EXPECT_EQ(dazwischen->massstab, 100) << "no scale holds between two drawings";
  // It now spans 90 to 100, inside the second drawing. The gap it left had no scale to compare
  // with, so its 100 gives way to 20.
  EXPECT_EQ(umgemessen(*dazwischen, dazwischen->verschoben(30, 0), plan, plan)->massstab, 20);
  const AnmerkungPtr ecke = neu(winkel, {{10, 0}, {0, 0}, {0, 10}});
  EXPECT_EQ(umgemessen(*ecke, ecke, {}, {{.massstab = 20}}), ecke) << "an angle has none";
}

// An outline that crosses itself encloses what is filled.
TEST(MessAuswertung, Flaechen) {
  // One metre at 1:50 is 20 mm on paper, here in points.
  const double meter = 1000.0 / 50 / MM_JE_PUNKT;
  const auto qm = [&](std::vector<PdfPunkt> ecken) {
    for (PdfPunkt& p : ecken) p = p * meter;
    return neu(flaeche, ecken)->flaecheQm();
  };
  EXPECT_NEAR(qm({{0, 0}, {4, 0}, {4, 3}, {2, 3}, {2, 2}, {0, 2}}), 10, 1e-9);
  // Two triangles of 1 m² that run in opposite directions: a signed sum would cancel them to 0.
  EXPECT_NEAR(qm({{0, 0}, {2, 2}, {2, 0}, {0, 2}}), 2, 1e-9);
  // 3 x 4 on one side of the crossing and 1 x 1 on the other, which a signed sum would subtract.
  EXPECT_NEAR(qm({{0, 0}, {4, 0}, {4, 4}, {1, 4}, {1, -1}, {0, -1}}), 13, 1e-9);
}

TEST(MessAuswertung, Summen) {
  const double meter = 1000.0 / 50 / MM_JE_PUNKT;  // on paper, in points
  // Lengths come first although the angle leads the input. The measurement with one point and the
  // plain line count for nothing, and the three points of `zaehlen` give a sum of 3.
  const auto s = messAuswertung({neu(winkel, {{10, 0}, {0, 0}, {0, 10}}), neu(messung, {{0, 0}, {2 * meter, 0}}),
                                 neu(polylinie, {{0, 0}, {0, 4 * meter}}), neu(messung, {{0, 0}}),
                                 neu(linie, {{0, 0}, {1, 1}}), neu(zaehlen, {{0, 0}, {1, 1}, {2, 2}})});
  ASSERT_EQ(s.size(), 3u);
  EXPECT_EQ(s[0].groesse + s[0].einheit, "Längem");
  EXPECT_EQ(s[0].anzahl, 2);
  EXPECT_NEAR(s[0].summe, 6, 1e-9);
  EXPECT_NEAR(s[0].mittel, 3, 1e-9);
  EXPECT_NEAR(s[0].min, 2, 1e-9);
  EXPECT_NEAR(s[0].max, 4, 1e-9);
  EXPECT_NEAR(s[1].summe, 90, 1e-9);
  EXPECT_EQ(s[2].summe, 3);
}

TEST(Messung, WorteUmDenMesswertBehaltenIhn) {
  Sprache::einstellen("de");
  const auto strecke = [](double bis, std::string text) {
    return neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{0, 0}, {bis, 0}}, .text = std::move(text)});
  };
  // 72 points are 25.4 mm, so the value goes from 2,54 m to 5,08 m. In "12,54 m" the same digits
  // are the tail of another number, and "ca. 3 m" does not hold the value, so both stay.
  const std::pair<const char*, const char*> faelle[] = {
      {"Zaun 2,54 m neu", "Zaun 5,08 m neu"}, {"12,54 m", "12,54 m"}, {"ca. 3 m", "ca. 3 m"}, {"", ""}};
  for (const auto& [vorher, nachher] : faelle)
    EXPECT_EQ(mitNeuemWert(*strecke(72, vorher), strecke(144, vorher))->text, nachher);
}

}  // namespace
}  // namespace ostrel
