#include <gtest/gtest.h>

#include "data/modell/seiten/seiten_text.h"

namespace ostrel {
namespace {

TEST(Tabelle, AlsSeitenTexte) {
  const TabellenVorlage vorlage{.zeilen = {{"Kopf", " ", "x"}, {"Lange Zeile mit Worten", "", "Donaudampfschiff"}},
                                .kopfzeile = true};
  const auto texte = tabelleAlsSeitenTexte({0, 0, 150, 40}, vorlage);
  ASSERT_EQ(texte.size(), 5u);
  EXPECT_EQ(texte[0].linien.size(), 7u);
  EXPECT_EQ(texte[0].rechtecke[0].first, (PdfRechteck{0, 20, 150, 40}));
  EXPECT_EQ(texte[1].schrift, "Helvetica-Bold");
  EXPECT_EQ(texte[3].text, "Lange Zeile mit\nWorten");
  EXPECT_EQ(texte[3].position, (PdfPunkt{2.5, 17.5}));
  EXPECT_EQ(texte[4].text, "Donaudampfschiff");
  EXPECT_NEAR(tabelleAlsSeitenTexte({0, 0, 150, 10}, vorlage)[1].groesse, 3.5, 1e-9);
  EXPECT_TRUE(tabelleAlsSeitenTexte({0, 0, 9, 9}, {}).empty());
}

TEST(Tabelle, BleibtAufDerSeiteUndAufrecht) {
  const auto rahmen = [](const std::vector<SeitenText>& texte) {
    std::vector<PdfPunkt> punkte;
    for (const auto& [von, bis] : texte.at(0).linien) punkte.insert(punkte.end(), {von, bis});
    return PdfRechteck::ausPunkten(punkte);
  };
  const TabellenVorlage lang{.zeilen = {{"eins zwei drei vier fünf", "a"}, {"b", "c"}}};
  // Drawn at the lower edge, 60 by 20: the first row needs more and pushes the table up.
  const auto unten = rahmen(tabelleAlsSeitenTexte({0, 0, 60, 20}, lang, 0, PdfRechteck{0, 0, 200, 300}));
  EXPECT_NEAR(unten.unten, 0, 1e-9);
  EXPECT_GT(unten.oben, 25);
  // Shown with a quarter turn, text runs upwards in page space, from the drawn rectangle's lower left corner.
  const auto gedreht = tabelleAlsSeitenTexte({100, 50, 140, 250}, lang, 1, PdfRechteck{0, 0, 200, 300});
  EXPECT_EQ(gedreht[1].drehung, 1);
  EXPECT_EQ(gedreht[1].position, (PdfPunkt{102.5, 52.5}));
  EXPECT_NEAR(rahmen(gedreht).hoehe(), 200, 1e-9);
  // Too much text is set smaller, and refused when even that does not fit.
  const PdfRechteck blatt{0, 0, 200, 300};
  std::string text = "Wort";
  for (int i = 0; i < 6; ++i) text += " " + text;
  TabellenVorlage voll{.zeilen = {{text}, {text}, {text}}};
  const auto klein = tabelleAlsSeitenTexte({0, 100, 100, 300}, voll, 0, blatt);
  ASSERT_EQ(klein.size(), 4u);
  EXPECT_LT(klein[1].groesse, 9);
  EXPECT_GE(rahmen(klein).unten, -0.02);
  voll.zeilen.assign(20, {text});
  EXPECT_TRUE(tabelleAlsSeitenTexte({0, 0, 100, 300}, voll, 0, blatt).empty());
}

}  // namespace
}  // namespace ostrel
