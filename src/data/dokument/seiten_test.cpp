// Cropping, duplicates and the page clipboard, as the page commands use them.
#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"

using namespace ostrel;

namespace {

std::string seitenBox(const PdfBearbeitung& b, int seite) {
  const PdfPage& s = *b.eintraege()[size_t(seite)]->seite;
  return std::to_string(std::lround(s.width())) + " x " + std::to_string(std::lround(s.height()));
}

}  // namespace

// The first page is 842 x 595 as shown, and 28.35 off its visible left side leaves 813.65, rounded
// to 814. On the second page the margins add up to 850 of 612 points, so it keeps its size.
TEST(Seitenschnitt, MarginsAreThoseOfThePageAsShown) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 595 842] /Rotate 90"}, {"", "/MediaBox [0 0 612 792]"}}));
  EXPECT_EQ(abwarten(b->zuschneiden({0}, {}, Raender{.links = 28.35})), 1);
  EXPECT_EQ(seitenBox(*b, 0), "814 x 595");
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_NE(pdf.text().find("/CropBox"), std::string::npos);
  EXPECT_EQ(abwarten(b->zuschneiden({1}, {}, Raender{.links = 425, .rechts = 425})), 0) << "nothing would be left";
  EXPECT_EQ(seitenBox(*b, 1), "612 x 792");
}

// The first word stands at height 700, the second at 700 - 600 = 100, and only the latter is
// within the area from 50 to 150. The text is read from the saved file, so a word that was merely
// hidden by the crop would still show up.
TEST(Seitenschnitt, ACutOutAreaHoldsNothingOfTheRest) {
  const auto b = geoeffnet(testPdf({{"BT /F1 20 Tf 50 700 Td (GEHEIM) Tj 0 -600 Td (offen) Tj ET"}}));
  abwarten(b->zuschneiden({0}, {{0, {0, 50, 300, 150}}}, {}, true));
  const auto neu = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(getrimmt(seitenTexte(*neu)), "offen");
}

// Pages 0, 2, 3 and 4 share their content, but the annotation on 3 and the added text on 4 set
// these apart. A dot of 2 x 2 points is enough to make 1 and 5 a group of their own.
TEST(Doppelte, OnlyPagesThatAreReallyTheSame) {
  const std::string text = "BT /F1 24 Tf 72 700 Td (Seite) Tj ET ", punkt = "0 g 300 300 2 2 re f ";
  const auto b = geoeffnet(testPdf({{text}, {text + punkt}, {text}, {text}, {text}, {text + punkt}}));
  b->anmerkungHinzufuegen(3, testRechteck());
  b->zusatzSetzen({.text = "Entwurf"}, SeitenWahl{4});
  EXPECT_EQ(abwarten(b->doppelteSeitenFinden()), (std::vector<std::vector<int>>{{0, 2}, {1, 5}}));
}

// Deleting the first page empties the link and moves its own page to index 1. The turn in between
// is one more edit that the remembered target has to survive before the page returns as the third.
TEST(SeitenAblage, LinksFindenIhreSeiteWieder) {
  const auto b = geoeffnet(textSeiten(3));
  b->anmerkungHinzufuegen(
      2, neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{300, 100}, {350, 130}}, .text = "seite:1"}));
  const auto ziel = [&](int seite) { return b->eintraege()[size_t(seite)]->anmerkungen.at(0)->text; };
  const SeitenAusschnitt a = b->ausschnitt({0});
  const Bytes daten = abwarten(b->extrahieren({0}));
  b->loeschen({0});
  EXPECT_EQ(ziel(1), "");
  b->drehen({0});
  abwarten(b->ausschnittEinfuegen(a, daten, 2));
  EXPECT_EQ(ziel(1), "seite:3");
}
