// Bookmark trees, display filters, tool presets, tables and stamp texts.
#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anzeige_filter.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/anmerkungen/werkzeug_vorgaben.h"
#include "data/modell/lesezeichen/lesezeichen_baum.h"
#include "data/modell/seiten/seiten_text.h"

namespace ostrel {
namespace {

using Baum = std::vector<std::pair<int, char>>;
constexpr auto TIEFE = [](const std::pair<int, char>& e) { return e.first; };

TEST(LesezeichenBaum, Loeschen) {
  const Baum baum{{0, 'a'}, {1, 'b'}, {2, 'c'}, {0, 'd'}};
  EXPECT_EQ(teilbaumEnde(baum, 0, TIEFE), 3u);
  EXPECT_EQ(teilbaumEnde(baum, 3, TIEFE), 4u);
  EXPECT_EQ(mitUnterpunktenLoeschen(baum, 1, TIEFE), (Baum{{0, 'a'}, {0, 'd'}}));
  EXPECT_EQ(nurUnterpunkteLoeschen(baum, 0, TIEFE), (Baum{{0, 'a'}, {0, 'd'}}));
  const auto mitTiefe = [](auto e, int tiefe) { return std::pair(tiefe, e.second); };
  EXPECT_EQ(ohneUnterpunkteLoeschen(baum, 0, TIEFE, mitTiefe), (Baum{{0, 'b'}, {1, 'c'}, {0, 'd'}}));
}

TEST(LesezeichenBaum, Sortieren) {
  const auto kleiner = [](const auto& a, const auto& b) { return a.second < b.second; };
  EXPECT_EQ(geschwisterSortieren(Baum{{1, 'z'}, {0, 'b'}, {2, 'y'}, {1, 'x'}, {2, 'c'}, {0, 'a'}}, TIEFE, kleiner),
            (Baum{{0, 'a'}, {0, 'b'}, {1, 'x'}, {2, 'c'}, {2, 'y'}, {1, 'z'}}));
  const Baum gleich{{0, 'a'}, {1, 'a'}, {0, 'a'}, {2, 'a'}};
  EXPECT_EQ(geschwisterSortieren(gleich, TIEFE, kleiner), gleich);
  Baum treppe;  // as deep as the list is long
  for (int i = 0; i < 100'000; ++i) treppe.emplace_back(i, 'a');
  EXPECT_EQ(geschwisterSortieren(treppe, TIEFE, kleiner), treppe);
}

TEST(LesezeichenAblage, NurFuerIhrDokument) {
  auto eins = std::make_shared<int>(), zwei = std::make_shared<int>();
  LesezeichenAblage& ablage = LesezeichenAblage::instanz();
  ablage.setzen({{.titel = "x"}}, eins);
  EXPECT_EQ(ablage.fuer(eins).size(), 1u);
  EXPECT_TRUE(ablage.fuer(zwei).empty());
  eins.reset();
  EXPECT_TRUE(ablage.fuer(nullptr).empty());
  EXPECT_FALSE(ablage.leer());
}

TEST(AnzeigeFilter, Verbergen) {
  const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::notiz, .autor = " Anna ", .ebene = "Plan"});
  const AnzeigeFilter alles;
  EXPECT_TRUE(alles.zeigt(*a));
  EXPECT_FALSE(alles.aktiv());
  EXPECT_FALSE(alles.mitAutor("Anna", false).zeigt(*a));
  EXPECT_EQ(alles.mitAutor("Anna", false).mitAutor(" Anna", true), alles);
  EXPECT_FALSE(alles.mitArt(AnmerkungsArt::notiz, false).zeigt(*a));
  EXPECT_FALSE(alles.mitStatus(KommentarStatus::keiner, false).zeigt(*a));
  EXPECT_FALSE((AnzeigeFilter{.unmarkierteVerbergen = true}.zeigt(*a)));
  const auto versteckt = [](const std::string& ebene) { return ebene != "Plan"; };
  EXPECT_FALSE(alles.sichtbar(*a, versteckt));
  EXPECT_TRUE((AnzeigeFilter{.ausAusgeblendetenEbenen = true}.sichtbar(*a, versteckt)));
}

TEST(WerkzeugVorgaben, JeArt) {
  EXPECT_EQ(formatVorgaben(AnmerkungsArt::linie, 3).size(), 7u);
  EXPECT_TRUE(formatVorgaben(AnmerkungsArt::notiz, 3).empty());
  const auto kasten = formatVorgaben(AnmerkungsArt::textkasten, 3);
  ASSERT_EQ(kasten.size(), 14u);
  EXPECT_EQ(kasten[7], (WerkzeugFormat{.name = "Rote Wolke",
                                       .farbe = 0xFFD32F2F,
                                       .breite = 3,
                                       .gefuellt = true,
                                       .fuellfarbe = 0xFFDA4E4E,
                                       .textfarbe = 0xFF000000,
                                       .wolkig = 2}));
  EXPECT_EQ(formatVorgaben(AnmerkungsArt::messung, 3)[13].anfang, Linienende::geschlossenerPfeilUmgedreht);
}

TEST(Tabelle, AlsSeitenTexte) {
  const TabellenVorlage vorlage{.zeilen = {{"Kopf", " ", "x"}, {"Lange Zeile mit Worten", "", "Donaudampfschiff"}},
                                .kopfzeile = true};
  const auto texte = tabelleAlsSeitenTexte({0, 0, 150, 40}, vorlage);
  ASSERT_EQ(texte.size(), 5u);
  EXPECT_EQ(texte[0].linien.size(), 7u);
  EXPECT_EQ(texte[0].rechtecke[0].first, (PdfRechteck{0, 20, 150, 40}));
  EXPECT_EQ(texte[1].schrift, "Helvetica-Bold");
  EXPECT_EQ(texte[3].text, "Lange\nZeile mit\nWorten");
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

TEST(Stempel, Makros) {
  std::tm t{};
  t.tm_year = 126, t.tm_mon = 2, t.tm_mday = 7, t.tm_hour = 9, t.tm_min = 5, t.tm_isdst = -1;
  const Zeitpunkt zeit = std::chrono::system_clock::from_time_t(std::mktime(&t));
  const auto ersetzt = [&](const char* text, const char* datei) {
    return stempelMakrosErsetzen(text, " {seite} ", datei, 3, zeit);
  };
  EXPECT_EQ(ersetzt("{DATUM} {uhrzeit} {Autor} {datei} {seite}", "Bericht.PDF"), "07.03.2026 09:05 {seite} Bericht 3");
  EXPECT_EQ(ersetzt("{zeit} {datei} {", "b.pdf.bak"), "{zeit} b.pdf.bak {");
  EXPECT_EQ(anmerkungsZeit(zeit), "07.03.2026 09:05");
}

}  // namespace
}  // namespace ostrel
