#include "data/modell/text/summen.h"

#include <gtest/gtest.h>

#include "l10n/sprache.h"

namespace ostrel {
namespace {

TEST(Summen, ReadsNumbersAsTheyArePrinted) {
  const struct {
    std::string text;
    std::vector<double> werte;
    int stellen;
  } faelle[] = {
      {"Preis 1.234,50 € und 99", {1234.5, 99}, 2},
      {"1.234", {1234}, 0},
      {"1,234", {1.234}, 3},
      {"0.125 und 12.500", {0.125, 12500}, 3},
      {"1,234,567", {1234567}, 0},
      {"12.03.2024", {}, 0},
      {"1'250.75 −5 -5", {1250.75, -5, -5}, 2},
      {"-1,2,3", {-1, 2, 3}, 0},
      {"0221-123", {221, -123}, 0},
      {"3.14159", {3.14159}, 4},
  };
  for (const auto& f : faelle) {
    const Zahlen z = zahlenAusText(f.text);
    EXPECT_EQ(z.werte, f.werte) << f.text;
    EXPECT_EQ(z.stellen, f.stellen) << f.text;
  }
}

TEST(Summen, WritesThemInTheActiveLanguage) {
  Sprache::einstellen("de");
  EXPECT_EQ(rechnerZahl(2, 1234567.891), "1.234.567,89");
  EXPECT_EQ(rechnerZahl(2, -0.5), "-0,50");
  EXPECT_EQ(rechnerZahl(0, 999), "999");
  EXPECT_EQ(rechnerZahl(2, 0.125), "0,13");
  EXPECT_EQ(rechnerErgebnis({2, {1.5, 2}}), "Summe: 3,50 (2 Werte)");
  Sprache::einstellen("en");
  EXPECT_EQ(rechnerZahl(2, 1234567.891), "1,234,567.89");
  Sprache::einstellen("de");
}

TEST(Summen, WordsOfAnAreaStandApart) {
  const auto kasten = [](double x, double y) { return PdfRechteck{x, y, x + 5, y + 10}; };
  const SeitenZeichen z{u"12345", {kasten(0, 20), kasten(5, 20), kasten(40, 20), kasten(0, 0), kasten(200, 0)}};
  EXPECT_EQ(textImBereich(z, {0, 0, 100, 30}), "12 3 4");
}

TEST(Summen, ReadsTextThatLiesOnItsSide) {
  for (const int drehung : {0, 1, 2, 3}) {
    const PdfPunkt ecke{200, 200};
    SeitenZeichen z{u"12,50\n1999", {}};
    for (int i = 0; i < 10; ++i) {
      const bool erste = i < 6;
      z.rechtecke.push_back(
          sichtRechteck(sichtPunkt(ecke, drehung, erste ? 6 * i : 6 * (i - 6), erste ? 0 : 15), drehung, 6, 10));
    }
    const PdfRechteck alles = sichtRechteck(ecke, drehung, 40, 30);
    EXPECT_EQ(textImBereich(z, alles), "12,50 1999") << drehung;
  }
}

}  // namespace
}  // namespace ostrel
