/*
 * Checks reading amounts from plain text and from the characters of a page, and writing numbers
 * and sums. Plain text goes through betraegeIm and zahlenAus; the page tests build a SeitenZeichen
 * by hand, with one rectangle per UTF-16 unit, and let a dragged area choose. The language set
 * with Sprache::einstellen outlasts the call and steers the reading and writing after it, so it
 * has to be set before them.
 */
#include "data/modell/text/summen.h"

#include <gtest/gtest.h>

#include "grund/betrag_faelle.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// "12.500" is 12.5 beside 0.125 but 12500 beside 0,125: a neighbour that can mean only one thing
// decides. Alone, "1.234" follows German and is 1234. More than four decimals still show as 4.
TEST(Summen, ReadsAmountsAmongWords) {
  Sprache::einstellen("de");
  const struct {
    std::string text;
    std::vector<double> werte;
    int stellen;
  } faelle[] = {
      {"Preis 1.234,50 € und 99", {1234.5, 99}, 2},
      {"1.234", {1234}, 0},
      {"1,234", {1.234}, 3},
      {"0.125 und 12.500", {0.125, 12.5}, 3},
      {"0,125 und 12.500", {0.125, 12500}, 3},
      {"am 12.03.2024 um 9:05, Tel. 0221-123, A4", {}, 0},
      {"1'250.75 −5 -5", {1250.75, -5, -5}, 2},
      {"1,2,3", {}, 0},
      {"1, 2, 3", {1, 2, 3}, 0},
      {"3.14159", {3.14159}, 4},
      {"5 - 3", {5, 3}, 0},
      {"- 12,50 Porto", {12.5}, 2},
      {"2 Flaschen zu 12,5kg (netto 10 000,00)", {2, 12.5, 10000}, 2},
      {"Zimmer 3 100 Gäste", {3, 100}, 0},
      {"2,400.00 CR 3,200.00", {-2400, 3200}, 2},
      {"3½ Punkte, 1½l, 2 ¼ und ½", {3.5, 1.5, 2.25, 0.5}, 2},
      {"2,400.00 CR 3,200.00 DR", {2400, -3200}, 2},
  };
  for (const auto& f : faelle) {
    const Zahlen z = zahlenAus(betraegeIm(f.text));
    EXPECT_EQ(z.werte, f.werte) << f.text;
    EXPECT_EQ(z.stellen, f.stellen) << f.text;
  }
  // Cases without a value are skipped; the others must give exactly one amount.
  for (const BetragFall& f : betragFaelle())
    if (f.wert) {
      const auto z = betraegeIm(f.text);
      EXPECT_TRUE(z.size() == 1 && z[0].wert == *f.wert) << f.text;
    }
  // In English the comma groups thousands: 12400 + 2115 + 985 = 15500.
  Sprache::einstellen("en");
  EXPECT_EQ(zahlenAus(betraegeIm("12,400\n2,115\n985")).summe(), 15500);
}

TEST(Summen, WritesThemInTheActiveLanguage) {
  Sprache::einstellen("de");
  EXPECT_EQ(rechnerZahl(2, 1234567.891), "1.234.567,89");
  EXPECT_EQ(rechnerZahl(2, -0.5), "-0,50");
  EXPECT_EQ(rechnerZahl(0, 999), "999");
  // 0.125 is exact in binary, so this is a true tie, and it has to go up.
  EXPECT_EQ(rechnerZahl(2, 0.125), "0,13");
  EXPECT_EQ(rechnerErgebnis({2, {1.5, 2}}), "Summe: 3,50 (2 Werte)");
  Sprache::einstellen("en");
  EXPECT_EQ(rechnerZahl(2, 1234567.891), "1,234,567.89");
  Sprache::einstellen("de");
}

std::vector<Betrag> im(const SeitenZeichen& z, const PdfRechteck& bereich) {
  return betraegeImBereich(betraegeAuf(z, bereich), bereich);
}

TEST(Summen, AnAmountCountsWholeOrNotAtAll) {
  Sprache::einstellen("de");
  SeitenZeichen z;
  // The line break gets an empty rectangle, so that text and rectangles keep the same indices.
  const auto dazu = [&](std::u16string_view text, double x, double y) {
    for (const char16_t c : text) {
      z.text += c;
      z.rechtecke.push_back({x, y, x + 5, y + 8});
      x += 5;
    }
    z.text += u'\n';
    z.rechtecke.push_back({});
  };
  dazu(u"12", 0, 20);
  dazu(u"250,00", 40, 20);
  dazu(u"10 000,00", 40, 0);
  // The area cuts off the first digits, at 40 to 45, but holds the middles at 55 and 62.5.
  EXPECT_EQ(zahlenAus(im(z, {48, -5, 200, 40})).werte, (std::vector<double>{250, 10000}));
  // Here the first digits lie inside and the middles do not, so only the 12 counts.
  EXPECT_EQ(zahlenAus(im(z, {0, -5, 45, 40})).werte, std::vector<double>{12});
}

// People drag from the first number of a column to its last one, and press anywhere on them.
TEST(Summen, TheNumbersWhereADragBeginsAndEndsCount) {
  SeitenZeichen z;
  const auto dazu = [&](std::u16string_view text, double rechts, double y) {
    double x = rechts - 5 * double(text.size());
    for (const char16_t c : text) {
      z.text += c;
      z.rechtecke.push_back(c == u' ' ? PdfRechteck() : PdfRechteck{x, y, x + 5, y + 8});
      x += 5;
    }
    z.text += u'\n';
    z.rechtecke.push_back({});
  };
  dazu(u"1. WF", 100, 60);
  for (const double rechts : {60, 100})
    dazu(u"38", rechts, 45), dazu(u"9", rechts, 30), dazu(u"1250", rechts, 20), dazu(u"17", rechts, 5);
  const std::vector<double> spalte{38, 9, 1250, 17};
  const auto werte = [&](const PdfRechteck& bereich) { return zahlenAus(im(z, bereich)).werte; };
  // The strip from 91 to 91.5 passes left of the 9, which spans 95 to 100, and still the whole
  // column counts.
  for (const double x : {91, 94, 97}) EXPECT_EQ(werte({x, 6, x + 0.5, 52}), spalte) << "straight down at " << x;
  // Reaches 1 point into the first number and 3 into the last, short of both middles.
  EXPECT_EQ(werte({92, 10, 98, 46}), spalte) << "from the foot of the first one to the head of the last one";
  EXPECT_EQ(werte({78, 3, 102, 62}), spalte) << "around them, a little too high";
  EXPECT_EQ(werte({58, 3, 102, 55}), spalte) << "the edge of the column beside it";
  // Begins on the left 38 and ends on the right one, outside both middles.
  EXPECT_EQ(werte({57, 47, 97, 50}), (std::vector<double>{38, 38})) << "along a row";
}

TEST(Summen, ReadsTextThatLiesOnItsSide) {
  for (const int drehung : {0, 1, 2, 3}) {
    const PdfPunkt ecke{200, 200};
    SeitenZeichen z{u"12,50\n1999", {}};
    // Five characters, a break and four digits: ten rectangles, the break's lying in the first
    // line.
    for (int i = 0; i < 10; ++i) {
      const bool erste = i < 6;
      z.rechtecke.push_back(
          sichtRechteck(sichtPunkt(ecke, drehung, erste ? 6 * i : 6 * (i - 6), erste ? 0 : 15), drehung, 6, 10));
    }
    const PdfRechteck alles = sichtRechteck(ecke, drehung, 40, 30);
    EXPECT_EQ(zahlenAus(im(z, alles)).werte, (std::vector<double>{12.5, 1999})) << drehung;
  }
}

}  // namespace
}  // namespace ostrel
