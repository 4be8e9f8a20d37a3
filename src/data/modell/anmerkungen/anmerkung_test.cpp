/*
 * Checks how annotations are measured, laid out, outlined and judged, mostly by building one and
 * comparing a derived value with a number worked out by hand. `neu` makes the annotation, and its
 * second form applies a change through `kopie`, which hands back an annotation and leaves the
 * first as it was. Coordinates are PDF points with y upwards, 72 to the inch; the expected values
 * rest on the defaults of scale 100 and font size 12 where a test sets nothing else.
 */
#include "data/modell/anmerkungen/anmerkung.h"

#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/modell/anmerkungen/notiz_symbole.h"
#include "data/modell/anmerkungen/treffer.h"
#include "data/modell/anmerkungen/urteile.h"
#include "data/modell/text/schrift_breiten.h"
#include "l10n/sprache.h"

namespace ostrel {

// GoogleTest finds these by the namespace of their argument, so they must stay outside the unnamed
// namespace below. They make failures show coordinates.
void PrintTo(const PdfPunkt& p, std::ostream* aus) { *aus << textForm(p); }
void PrintTo(const PdfRechteck& r, std::ostream* aus) { *aus << textForm(r); }

namespace {

using enum AnmerkungsArt;

AnmerkungPtr neu(AnmerkungsArt art, std::vector<PdfPunkt> punkte, double breite = 1) {
  return neueAnmerkung({.art = art, .punkte = std::move(punkte), .farbe = 0xFF000000, .breite = breite});
}
// The constraint keeps a plain number as third argument with the overload above, where it is the
// line width.
template <std::invocable<AnmerkungsDaten&> F>
AnmerkungPtr neu(AnmerkungsArt art, std::vector<PdfPunkt> punkte, F aendern) {
  return neu(art, std::move(punkte))->kopie(aendern);
}

void erwartet(const std::vector<PdfPunkt>& ist, const std::vector<PdfPunkt>& soll, double genau = 0.01) {
  // The sizes must agree before the loop indexes both lists. ASSERT leaves only this helper, not
  // the test that called it.
  ASSERT_EQ(ist.size(), soll.size());
  for (size_t i = 0; i < soll.size(); ++i) EXPECT_LT(abstand(ist[i], soll[i]), genau) << i << ": " << textForm(ist[i]);
}

TEST(Geometrie, Rectangles) {
  const PdfRechteck leer = PdfRechteck::ausPunkten({}), r{10, 20, 30, 40};
  // The rectangle of no points is neutral in a union, so bounds can be gathered starting from it.
  EXPECT_EQ(leer.vereint(r), r);
  // NaN has to come through: a plain minimum could drop it, depending on the order of the points.
  EXPECT_TRUE(std::isnan(PdfRechteck::ausPunkten({{1, 2}, {NAN, 3}, {4, 5}}).links));
  EXPECT_FALSE(r.enthaelt({NAN, 30}));
  // Touching in a single corner, here (30, 40), counts as meeting.
  EXPECT_TRUE(r.schneidet({30, 40, 50, 50}));
  EXPECT_EQ(textForm(PdfRechteck{0, 1.5, 1e21, -2}), "PdfRechteck(0.0, 1.5, 1e+21, -2.0)");
  // Turns below 0 and above 3 have to work as well. The frame is 20 by 20, so width and height
  // need no swapping at odd turns.
  for (int drehung = -4; drehung < 8; ++drehung) {
    const PdfPunkt ecke = rahmenPunkt(r, drehung, 0, 0), mitte = rahmenPunkt(r, drehung, .5, .5);
    EXPECT_EQ(mitte, r.mitte());
    EXPECT_EQ(sichtRechteck(ecke, drehung, 20, 20), r) << drehung;
  }
}

TEST(Anmerkung, AChangeThatChangesNothingIsTheSameObject) {
  const AnmerkungPtr a = neu(linie, {{0, 0}, {5, 5}});
  // Identity is what counts here: the pointers are compared, not the contents, so a caller can see
  // from the pointer that nothing changed.
  EXPECT_EQ(a->kopie([](auto&) {}), a);
  EXPECT_EQ(a->verschoben(0, 0), a);
  EXPECT_NE(a->verschoben(1, 0), a);
  EXPECT_EQ(a->verschoben(1, 0)->punkte[1], (PdfPunkt{6, 5}));
}

TEST(Anmerkung, ScalingKeepsRealMeasures) {
  const AnmerkungPtr a = neu(messung, {{0, 0}, {72, 0}}, [](auto& k) {
    k.beschriftungVersatz = {4, 2};
    k.popupLage = {10, 10};
    k.strichmuster = {4, 2};
  });
  const AnmerkungPtr halb = a->transformiert(0.5, 10, 20);
  // The drawn line is half as long, so the scale has to double from 100 to 200 for the real length
  // to stay.
  EXPECT_NEAR(halb->messLaengeMeter(), a->messLaengeMeter(), 1e-12);
  // A position is scaled and moved: 10 * 0.5 + 10 = 15 and 10 * 0.5 + 20 = 25. The label's offset
  // and the dashes are lengths, and are only scaled.
  EXPECT_EQ(halb->popupLage, (PdfPunkt{15, 25}));
  EXPECT_EQ(halb->beschriftungVersatz, (PdfPunkt{2, 1}));
  EXPECT_EQ(halb->strichmuster, (std::vector<double>{2, 1}));
  // A factor of 0 must not reach the scale, which would be divided by it.
  EXPECT_EQ(a->transformiert(0, 3, 4)->massstab, 100);
}

TEST(Anmerkung, RemovesTheNearestVertex) {
  const std::vector<PdfPunkt> vier{{0, 0}, {100, 0}, {100, 100}, {0, 100}};
  // The point is exactly 8 away from the corner (100, 0), which is still within reach; 8.01 is
  // not.
  EXPECT_EQ(neu(flaeche, vier)->ohnePunktBei({108, 0})->punkte, (std::vector<PdfPunkt>{vier[0], vier[2], vier[3]}));
  EXPECT_EQ(neu(flaeche, vier)->ohnePunktBei({108.01, 0}), nullptr);
  // An area needs three points, so none can be taken from a triangle. An angle refuses even when
  // it has four.
  EXPECT_EQ(neu(flaeche, {vier[0], vier[1], vier[2]})->ohnePunktBei({0, 0}), nullptr);
  EXPECT_EQ(neu(winkel, vier)->ohnePunktBei({0, 0}), nullptr);
}

TEST(Messung, Labels) {
  // The decimal comma and words such as "Anzahl" depend on the language, so it is set before any
  // label is made.
  Sprache::einstellen("de");
  const std::vector<PdfPunkt> quadrat{{0, 0}, {72, 0}, {72, 72}, {0, 72}};
  const auto mit = [](auto f) { return [f](AnmerkungsDaten& k) { f(k); }; };
  // 72 points are 2.54 cm on paper and 2.54 m at scale 100, so the square has 2.54 * 2.54 = 6.45
  // m². A perimeter closes the square with four sides, while a polyline counts three, 7.62 m. With
  // only two points the perimeter is the one stretch, not there and back.
  const std::pair<AnmerkungPtr, const char*> faelle[] = {
      {neu(messung, {{0, 0}, {72, 0}}), "2,54 m"},
      {neu(flaeche, quadrat), "6,45 m²"},
      {neu(umfang, quadrat), "U: 10,16 m"},
      {neu(umfang, {{0, 0}, {72, 0}}), "U: 2,54 m"},
      {neu(polylinie, quadrat), "L: 7,62 m"},
      {neu(winkel, {{72, 0}, {0, 0}, {0, 72}}), "90,0°"},
      {neu(winkel, {{-72, 1}, {0, 0}, {-72, -1}}), "1,6°"},
      {neu(zaehlen, quadrat), "Anzahl 4"},
      {neu(zaehlen, quadrat, mit([](auto& k) { k.text = "Stützen"; })), "Stützen: 4"},
      {neu(messung, {{0, 0}, {72, 0}}, mit([](auto& k) { k.text = " ca. 3 m "; })), "ca. 3 m"},
      {neu(messung, {{0, 0}, {72, 0}}, mit([](auto& k) {
             k.messBezeichnung = "Breite";
             k.messEinheit = "mm";
             // Seven places are asked for and four are shown.
             k.messStellen = 7;
           })),
       "Breite: 2540,0000 mm"},
      {neu(flaeche, quadrat, mit([](auto& k) { k.messEinheit = "cm"; })), "64516,00 cm²"},
      {neu(flaeche, quadrat, mit([](auto& k) { k.messEinheit = "sq ft"; })), "69,44 sq ft"},
      {neu(flaeche, quadrat, mit([](auto& k) { k.messEinheit = "a"; })), "0,065 a"},
      {neu(flaeche, quadrat, mit([](auto& k) { k.messEinheit = "Fliesen"; })), "6,45 Fliesen"},
      {neu(messung, {{0, 0}, {72, 0}}, mit([](auto& k) { k.massstab = 1; })), "0,025 m"},    // never "0,00 m"
      {neu(messung, {{0, 0}, {1200, 0}}, mit([](auto& k) { k.massstab = 1; })), "0,423 m"},  // a seam on its pattern
      {neu(messung, {{0, 0}, {1200, 0}}, mit([](auto& k) { k.massstab = 1, k.messEinheit = "cm"; })), "42,33 cm"},
      {neu(messung, {{0, 0}, {1200, 0}}, mit([](auto& k) { k.massstab = 5; })), "2,12 m"},
      {neu(messung, {{0, 0}, {72, 0}}, mit([](auto& k) { k.messEinheit = "ha"; })), "2,54 m"},
      {neu(winkel, {{72, 0}, {0, 0}, {0, 72}}, mit([](auto& k) { k.messEinheit = "mm"; })), "90,0°"},
      {neu(winkel, {{72, 0}, {0, 0}, {0, 72}}, mit([](auto& k) { k.messEinheit = "gon"; })), "100,0 gon"},
      {neu(messung, {}), ""},
      {neu(flaeche, {{0, 0}, {1, 1}}), ""},
      {neu(vieleck, quadrat), ""},
  };
  for (const auto& [a, text] : faelle) EXPECT_EQ(a->messText(), text);
  // In Helvetica the characters of "2,54 m" add up to 3.057 of the font size, which makes 27.5 at
  // size 9.
  EXPECT_NEAR(faelle[0].first->messTextBreite(), 27.5, 0.05);
}

TEST(Messung, DistanceLabelStandsInTheLineOrBesideIt) {
  const AnmerkungPtr lang = neu(messung, {{0, 0}, {300, 0}});
  const MessBeschriftung innen = lang->messLage();
  // On 300 points there is room for the label within the line, which is then drawn in two pieces
  // around it.
  EXPECT_TRUE(innen.geteilt);
  EXPECT_EQ(innen.mitte, (PdfPunkt{150, 0}));
  EXPECT_EQ(lang->messStreckeTeile(innen).size(), 2u);

  // 30 points read "1,06 m", which is about 27.5 wide and leaves next to nothing of the line on
  // either side. So the label moves off it.
  const MessBeschriftung daneben = neu(messung, {{0, 0}, {30, 0}})->messLage();
  EXPECT_FALSE(daneben.geteilt);
  EXPECT_NEAR(daneben.mitte.y, 0.5 + 3 + 5.4, 1e-9);

  // Downwards the text turns round, so that it never stands on its head.
  EXPECT_EQ(neu(messung, {{0, 300}, {0, 0}})->messLage().achseX, (PdfPunkt{0, 1}));

  const auto gezogen = [&](PdfPunkt v) {
    return lang->kopie([&](auto& k) { k.beschriftungVersatz = v; })->messLage().bezugslinie.size();
  };
  // The size is the number of points in the leader: three with a bend, two when it runs straight,
  // and none while the label is still close to its line.
  EXPECT_EQ(gezogen({100, 30}), 3u);
  EXPECT_EQ(gezogen({5, 30}), 2u);
  EXPECT_EQ(gezogen({5, 5}), 0u);
}

TEST(Messung, DimensionLineStandsBesideTheMeasuredPoints) {
  const AnmerkungPtr a = neu(messung, {{0, 0}, {100, 0}}, [](auto& k) {
    k.leitlinie = 15;
    k.ende = Linienende::querstrich;
  });
  // The line is drawn 15 above the measured points, and the extension lines start at the points
  // and run 3 past it.
  EXPECT_EQ(a->messStrecke(), (Linienzug{{0, 15}, {100, 15}}));
  EXPECT_EQ(a->messEnden()[0], (Linienzug{{0, 0}, {0, 18}}));
  EXPECT_NEAR(a->linienendenFormen()[0].punkte[0].y, 15 + 0.48 * 8, 1e-9);
  // The text is taken from the points, so moving the line away leaves the length unchanged.
  EXPECT_EQ(a->messText(), neu(messung, a->punkte)->messText());
}

TEST(Messung, AngleArcTakesTheSmallerWay) {
  // The arms lie on both sides of the negative x axis, where atan2 jumps from pi to -pi. A plain
  // difference of the two angles would lead the arc almost all the way round.
  const Linienzug bogen = neu(winkel, {{-20, 1}, {0, 0}, {-20, -1}})->winkelBogen();
  ASSERT_EQ(bogen.size(), 17u);
  // Point 8 of 17 is the middle of the arc, and lies straight to the left at 0.4 of the arm's
  // length.
  EXPECT_NEAR(bogen[8].x, -0.4 * std::hypot(20, 1), 1e-9);
}

TEST(Linienenden, StylesAndSizes) {
  const AnmerkungPtr p = neu(pfeil, {{0, 0}, {10, 0}}, 3);
  EXPECT_EQ(p->linienAnfang(), Linienende::keine);
  EXPECT_EQ(p->linienEnde(), Linienende::offenerPfeil);
  EXPECT_EQ(p->endGroesse(false), 12);
  EXPECT_EQ(p->linienendenFormen().size(), 1u);
  // A rectangle has no line ends, so one that was stored with it is ignored.
  const AnmerkungPtr kasten = neu(rechteck, {{0, 0}, {10, 0}}, [](auto& k) { k.anfang = Linienende::kreis; });
  EXPECT_EQ(kasten->linienAnfang(), Linienende::keine);
  // The line arrives from the left and the arrow is reversed, so its legs run on to the right of
  // the tip. Each is 10 long: the root of 9.01² + 4.34².
  const auto form = linienendeForm(Linienende::geschlossenerPfeilUmgedreht, {0, 0}, {-5, 0}, 10);
  EXPECT_TRUE(form[0].geschlossen);
  erwartet(form[0].punkte, {{9.01, 4.34}, {0, 0}, {9.01, -4.34}});
  // Two equal points give no direction to turn the shape by.
  EXPECT_TRUE(linienendeForm(Linienende::kreis, {1, 1}, {1, 1}, 10).empty());
}

TEST(Textbreite, StandardFonts) {
  EXPECT_DOUBLE_EQ(standardTextBreite("Hi", false, "helvetica"), 0.944);
  // Bold is the regular width times 1.06, here 0.944 * 1.06, whereas Courier stays at 0.6 for each
  // letter.
  EXPECT_DOUBLE_EQ(standardTextBreite("Hi", true, "helvetica"), 1.00064);
  EXPECT_DOUBLE_EQ(standardTextBreite("Hi", false, "times"), 1.0);
  EXPECT_DOUBLE_EQ(standardTextBreite("Hi", true, "courier"), 1.2);
  EXPECT_DOUBLE_EQ(standardTextBreite("Ä€", false, "helvetica"), 0.667 + 0.556);
  // The emoji and the Chinese sign count 1 each, and the blank 0.25.
  EXPECT_DOUBLE_EQ(standardTextBreite("😀 京", false, "times"), 2.25);
}

TEST(Kasten, GrowsWithItsText) {
  const auto kasten = [](auto f) { return neu(textkasten, {{100, 100}}, f)->kastenRechteck(); };
  // An empty box still has one line: 1.2 * 12 = 14.4 and a margin of 4.8 above and below make 24.
  // It hangs from its point, so the upper edge stays at 100.
  EXPECT_TRUE(kasten([](auto&) {}).ungefaehr({100, 76, 122.8, 100}, 1e-9));
  EXPECT_TRUE(kasten([](auto& k) { k.drehung = 1; }).ungefaehr({100, 100, 124, 122.8}, 1e-9));
  EXPECT_NEAR(kasten([](auto& k) {
                k.text = "Fünfe";
                k.schriftgroesse = 10;
                k.format.fett = true;
              }).breite(),
              10 * standardTextBreite("Fünfe", true, "helvetica") + 8, 1e-9);
  // Text without letters keeps a width of 6.6, so its rectangle never collapses.
  EXPECT_TRUE(neu(text, {{0, 0}})->textRechteck().ungefaehr({0, -14.4, 6.6, 0}, 1e-9));
}

// Files may hold any text in any size: measuring a line anew for each word takes minutes.
TEST(Kasten, LongLinesAreBrokenQuickly) {
  std::string text;
  for (int i = 0; i < 50'000; ++i) text += "wort ";
  size_t gemessen = 0;
  // Each byte is one wide, and the bytes measured are added up. That sum shows the effort without
  // a clock, which would depend on the machine.
  const auto messen = [&](std::string_view t) {
    gemessen += t.size();
    return double(t.size());
  };
  EXPECT_EQ(textUmbrechen(text, messen, 200'000).size(), 2u);
  EXPECT_LT(gemessen, 3 * text.size());
  // The blanks at which a line breaks belong to neither line.
  EXPECT_EQ(textUmbrechen("ab cd  ef", messen, 5), (std::vector<std::string>{"ab cd", "ef"}));
  // Each sign is three long here. No line begins with the full stop.
  EXPECT_EQ(textUmbrechen("ab 北京市。大学", messen, 9), (std::vector<std::string>{"ab 北京", "市。大", "学"}));
}

TEST(Kasten, WideLettersCanBeTouchedToTheEnd) {
  const AnmerkungPtr a = neu(text, {{100, 100}}, [](auto& k) { k.text = "ii\nWWMMWWMM"; });
  EXPECT_NEAR(a->textRechteck().breite(), 12 * a->format.textBreite("WWMMWWMM"), 1e-9);
  // The second line is 85.3 wide, so a point 84 to the right is still on its letters. A width
  // estimated from the number of characters could end before it.
  EXPECT_EQ(abstandZu(*a, {100 + 12 * 7.0, 80}), 0);
}

// Its sentences have no blanks, and break all the same.
TEST(Kasten, ChineseStaysInTheBoxThatWasDrawn) {
  // The margins take 9.6 of the 60, which leaves 50.4: four signs of 12 fit, a fifth does not.
  const AnmerkungPtr a = neu(textkasten, {{0, 100}, {60, 20}}, [](auto& k) { k.text = "北京市朝阳区北京大学"; });
  EXPECT_EQ(a->kastenRechteck(), (PdfRechteck{0, 20, 60, 100}));
  EXPECT_EQ(a->kastenZeilen(), (std::vector<std::string>{"北京市朝", "阳区北京", "大学"}));
}

TEST(Kasten, AFixedBoxIsNeverTooSmallForItsText) {
  const AnmerkungPtr a = neu(textkasten, {{0, 100}, {40, 60}}, [](auto& k) { k.text = "eins zwei Donaudampf"; });
  // The drawn room of 30.4 would not even hold "eins zwei", at 49.3. The longest word widens the
  // box first, to a room of 68.7, and the lines are broken after that.
  EXPECT_EQ(a->kastenZeilen(), (std::vector<std::string>{"eins zwei", "Donaudampf"}));
  EXPECT_NEAR(a->kastenRechteck().breite(), a->format.textBreite("Donaudampf") * 12 + 9.6, 1e-9);
  EXPECT_EQ(a->kastenRechteck().oben, 100);
}

TEST(Legende, LeaderFromTheBoxToTheTip) {
  // A fixed box of 100 by 50 at the origin.
  const auto mit = [](PdfPunkt spitze, PdfPunkt knick) {
    // The first and last points are the box, the second is the tip and the third the bend.
    return neu(legende, {{0, 50}, spitze, knick, {100, 0}})->legendenPfeil();
  };
  EXPECT_EQ(Anmerkung::standardKnick({0, 0, 100, 50}, {200, 25}), (PdfPunkt{114, 25}));
  // The bend stands 14 outside the box, but at most halfway to the tip: at a distance of 10 it is
  // 5.
  EXPECT_EQ(Anmerkung::standardKnick({0, 0, 100, 50}, {110, 25}), (PdfPunkt{105, 25}));
  EXPECT_EQ(mit({200, 25}, {114, 25})[0], (Linienzug{{100, 25}, {114, 25}, {200, 25}}));
  EXPECT_EQ(mit({50, 200}, {50, 70})[0], (Linienzug{{50, 50}, {50, 70}, {50, 200}}));
  // A bend inside the box is left out, and a tip inside it leaves no leader at all.
  EXPECT_EQ(mit({200, 25}, {50, 25})[0], (Linienzug{{100, 25}, {200, 25}}));
  EXPECT_TRUE(mit({50, 25}, {114, 25}).empty());
}

// "לוי), Sohn des Abraham" alone would read from the right.
TEST(Kasten, BrokenLinesReadAsTheirParagraph) {
  const AnmerkungPtr a = neu(textkasten, {{0, 0}, {150, -100}}, [](auto& k) {
    k.text = "Name des Mannes: Josef (יוסף לוי), Sohn des Abraham\nשם האב: Abraham Levi, Berlin, Haifa 12";
  });
  const std::vector<SatzZeile> zeilen = gesetzterText(*a);
  ASSERT_GE(zeilen.size(), 4U);
  // Expected for the lines of the first paragraph. It turns to 1 at the line that opens the Hebrew
  // one and stays so to the end.
  int marken = 0, richtung = -1;
  for (const SatzZeile& z : zeilen) {
    if (z.text.starts_with("שם")) richtung = 1;
    EXPECT_EQ(z.richtung, richtung) << z.text;
    marken += z.gemalt() != z.text;
  }
  // The marks show that some lines, read alone, would have taken the wrong direction.
  EXPECT_GE(marken, 2);
}

TEST(Wolke, ArcsBulgeOutwardsAndStayFew) {
  const AnmerkungPtr a = neu(rechteck, {{0, 0}, {100, 20}}, [](auto& k) { k.wolkig = 1; });
  // Each side of 100 has 11 arcs and each side of 20 has 2, and the rectangle has both twice.
  EXPECT_EQ(a->randBoegen().size(), 2u * (11 + 2));
  EXPECT_NEAR(a->randBoegen()[0][1].y, -5, 1e-9);
  EXPECT_EQ(a->kopie([](auto& k) { k.wolkig = 2; })->randBoegen().size(), 2u * (6 + 1));
  // Outwards must not depend on the order of the points: these run clockwise, and the arcs of the
  // left edge still have to lie at negative x.
  const std::vector<PdfPunkt> imUhrzeigersinn{{0, 0}, {0, 90}, {90, 90}, {90, 0}};
  EXPECT_LT(wolkenBoegenUm(imUhrzeigersinn, 9)[0][1].x, 0);

  std::vector<PdfPunkt> zacken;  // what a hostile file could ask for
  // The edges add up to about 4e9, so arcs of a constant size would fill the memory. Their number
  // has to be limited instead.
  for (int i = 0; i < 2000; ++i) zacken.push_back({i % 2 ? 1e6 : -1e6, double(i)});
  EXPECT_LT(wolkenBoegenUm(zacken, 8).size(), 110'000u);
}

TEST(Markierung, LinesAndMarks) {
  const AnmerkungPtr a = neu(unterstreichen, {{0, 12}, {30, 0}, {5, 5}});
  // Two points make one rectangle, and the single one left over is ignored.
  EXPECT_EQ(a->markierungsRechtecke(), (std::vector<PdfRechteck>{{0, 0, 30, 12}}));
  EXPECT_EQ(a->markierLinienDicke({0, 0, 30, 28}), 2);
  EXPECT_EQ(a->wellenLinie({0, 0, 30, 12}).size(), 21u);
  // An infinite width must end the loop too, with the number of points limited.
  EXPECT_EQ(a->wellenLinie({0, 0, INFINITY, NAN}).size(), 4001u);
  EXPECT_EQ(neu(ersetzen, {})->ersatzZeichen(), nullptr);
  const AnmerkungPtr zeichen = neu(ersetzen, {{0, 10}, {30, 0}})->ersatzZeichen();
  // The sign for the insertion stands at the right end of the marked text.
  EXPECT_EQ(zeichen->punkte[0], (PdfPunkt{30, 2}));
  EXPECT_EQ(zeichen->schriftgroesse, 8);
}

TEST(Umriss, OfEveryKind) {
  // A stroked shape reaches half its line width plus 1 beyond its points: at width 4 that is 3. An
  // image draws no border, so its width adds nothing.
  const std::pair<AnmerkungPtr, PdfRechteck> faelle[] = {
      {neu(notiz, {{50, 700}}), {50, 680, 70, 700}},
      {neu(unterstreichen, {{0, 12}, {30, 0}}), {0, 0, 30, 12}},
      {neu(unterstreichen, {{0, 28}, {30, 0}}, [](auto& k) { k.gewellt = true; }), {-2, -2, 32, 30}},
      {neu(rechteck, {{0, 12}, {30, 0}}, 4), {-3, -3, 33, 15}},
      {neu(bild, {{0, 12}, {30, 0}}, 4), {0, 0, 30, 12}},
      {neu(einfuegen, {{10, 10}}), {10 - 5.4 - 1, 10 - 4.32 - 1, 10 + 5.4 + 1, 10 + 4.86 + 1}},
      {neu(wolke, {{0, 0}, {30, 30}}), {-5.55, -5.55, 35.55, 35.55}},
      {neu(legende, {{0, 50}, {50, 25}, {0, 0}, {100, 0}}), {-1.5, -1.5, 101.5, 51.5}},
  };
  for (const auto& [a, soll] : faelle)
    EXPECT_TRUE(a->umriss().ungefaehr(soll, 1e-9)) << nameVon(a->art) << " " << textForm(a->umriss());

  // Nothing fails without points, and a label belongs to the outline.
  for (const AnmerkungsArt art : alle<AnmerkungsArt>()) {
    const AnmerkungPtr leer = neu(art, {});
    leer->umriss();
    leer->kastenZeilen();
    leer->messLage();
    leer->messEnden();
    leer->messStreckeTeile(leer->messLage());
    leer->legendenKnick();
  }
  const AnmerkungPtr m = neu(messung, {{0, 0}, {300, 0}}, [](auto& k) { k.beschriftungVersatz = {0, 200}; });
  // The label's centre is at 200, and its upper half reaches past 205.
  EXPECT_GT(m->umriss().oben, 205);
}

TEST(Muster, OnlyDashesThatCanBeDrawn) {
  const auto muster = [](std::vector<double> m) {
    return neu(linie, {}, [&](auto& k) { k.strichmuster = m; })->musterZumZeichnen().size();
  };
  // An empty result means no dashes. A gap of 0 is allowed next to a real dash, but a pattern
  // needs a length above a tiny sum, and no negative or NaN entries.
  EXPECT_EQ(muster({3, 2}), 2u);
  EXPECT_EQ(muster({3, 0}), 2u);
  EXPECT_EQ(muster({0, 0}), 0u);
  EXPECT_EQ(muster({3, -1}), 0u);
  EXPECT_EQ(muster({1e-9, 1e-9}), 0u);
  EXPECT_EQ(muster({NAN}), 0u);
}

TEST(Unterschrift, StrokesFollowTheRotationOfTheFrame) {
  const AnmerkungPtr a = neu(unterschrift, {{0, 50}, {100, 0}}, [](auto& k) { k.striche = {{{0, 0}, {1, 0.5}}}; });
  // Strokes are fractions of the frame with y downwards: (1, 0.5) is the right edge at half
  // height, (100, 25). After a quarter turn the strokes run upwards from the lower left corner.
  EXPECT_EQ(a->pdfStriche()[0], (Linienzug{{0, 50}, {100, 25}}));
  EXPECT_EQ(a->kopie([](auto& k) { k.drehung = 1; })->pdfStriche()[0], (Linienzug{{0, 0}, {50, 50}}));
}

TEST(Symbole, Icons) {
  for (const NotizSymbol s : alle<NotizSymbol>()) {
    ASSERT_FALSE(symbolFormen(s).empty());
    // Icons are drawn in a unit square and scaled later, so a point outside would leave the icon's
    // frame.
    for (const Figur& f : symbolFormen(s))
      for (const PdfPunkt& p : f.punkte) EXPECT_TRUE((PdfRechteck{0, 0, 1, 1}.enthaelt(p))) << nameVon(s);
  }
  erwartet({symbolFormen(NotizSymbol::kreis)[0].punkte[6]}, {{0.5, 0.92}});
  const auto frage = symbolFormen(NotizSymbol::hilfe)[1].punkte;
  erwartet({frage[0], frage[10], frage[11]}, {{0.35, 0.36}, {0.546, 0.503}, {0.5, 0.6}});
  // The rim is opaque, with each channel at 45 percent: 255 becomes 115, which is 0x73.
  EXPECT_EQ(symbolRand(0x80FFFFFF), 0xFF737373);
  EXPECT_EQ(symbolRand(0xFFD32F2F), 0xFF5F1515);
}

// The wave lies below the line as it is read, the mark for insertions behind it.
TEST(Anmerkung, CorrectionsOfTurnedText) {
  constexpr PdfPunkt ANFANG{100, 300};  // the upper left corner of the text as it is read
  for (const int drehung : {0, 1, 2, 3}) {
    SCOPED_TRACE(drehung);
    const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::ersetzen, .drehung = drehung});
    const PdfRechteck r = sichtRechteck(ANFANG, drehung, 50, 12);
    const SichtAchsen achsen = sichtAchsen(drehung);
    for (const PdfPunkt& p : a->wellenLinie(r)) EXPECT_GT(skalar(p - ANFANG, achsen.y), 9);
    const auto ecken = r.ecken();
    const AnmerkungPtr zeichen = a->mitPunkten({ecken.begin(), ecken.end()})->ersatzZeichen();
    EXPECT_NEAR(skalar(zeichen->punkte[0] - ANFANG, achsen.x), 50, 1e-9);
  }
}

TEST(Urteile, DasLetzteGiltUndDieDerAnderenBleiben) {
  const Zeitpunkt frueh = *isoLesen("2024-03-05T09:07"), spaeter = *isoLesen("2024-03-05T10:07");
  AnmerkungsDaten k{.autor = "Ada"};
  beurteilen(k, {KommentarStatus::angenommen, "Bo", spaeter});
  beurteilen(k, {KommentarStatus::abgelehnt, "Ada", frueh});  // Bo's clock is ahead
  // Ada judged after Bo, but with an earlier time. Her judgement is dated past his, or his would
  // still count as the latest.
  EXPECT_GT(*k.statusZeit, spaeter);
  beurteilen(k, {KommentarStatus::erledigt, "Ada", frueh});
  EXPECT_EQ(k.status, KommentarStatus::erledigt);
  // Ada's second judgement replaces her own first one, so only Bo's is kept beside it.
  ASSERT_EQ(k.fruehereUrteile.size(), 1u);
  EXPECT_EQ(k.fruehereUrteile[0].autor, "Bo");
}

}  // namespace
}  // namespace ostrel
