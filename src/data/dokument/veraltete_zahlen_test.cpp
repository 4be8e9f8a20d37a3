/*
 * Checks when printed page numbers, a contents table and its entries count as out of date after
 * editing. Small PDFs are drawn from raw page content, opened, then rearranged, stamped or saved
 * and reopened, with the verdict asked for between the steps. The steps of a test build on one
 * another: an undo or a new stamp brings a document back to a known state for the next one.
 * Indices of pages count from 0, whereas printed numbers and the `seite:` targets of links count
 * from 1.
 */
#include "data/dokument/veraltete_zahlen.h"

#include <gtest/gtest.h>

#include <utility>

#include "data/dokument/test_dokument.h"

namespace ostrel {
namespace {

// The upper line brings numbers that are no page numbers: 12 and 14 stay the same throughout.
// `davor` ends right against the counted number, so "Blatt 00" gives "Blatt 001 von 12" and, on
// the tenth page, "Blatt 0010 von 12".
Bytes gezaehlt(int seiten, const std::string& davor = "Seite ") {
  std::vector<Testseite> aus;
  for (int i = 1; i <= seiten; ++i)
    aus.push_back({"BT /F1 12 Tf 72 700 Td (Vom 12. Mai, 14 Uhr) Tj ET BT /F1 9 Tf 250 30 Td (" + davor +
                   std::to_string(i) + " von " + std::to_string(seiten) + ") Tj ET"});
  return testPdf(aus);
}

TEST(VeralteteZahlen, SeitenDieAndersLiegenAlsSieZaehlen) {
  const auto veraltet = [](const auto& b) { return abwarten(veralteteZahlen(b)).seitenzahlen; };
  const auto b = geoeffnet(gezaehlt(12, "Blatt 00"));
  EXPECT_FALSE(veraltet(b));
  b->verschieben(2, 9);
  EXPECT_TRUE(veraltet(b));
  b->rueckgaengig();
  EXPECT_FALSE(veraltet(b));
  b->loeschen({4});
  EXPECT_TRUE(veraltet(b));
  // The old "Blatt 006" is still drawn on the fifth page; a stamp that counts the present places
  // outweighs it.
  b->zusatzSetzen({.text = "Blatt {seite}"});
  EXPECT_FALSE(veraltet(b)) << "counted anew";

  const auto ersetzt = geoeffnet(gezaehlt(6));
  abwarten(ersetzt->zuschneiden({2}, {{2, {0, 0, 600, 780}}}));
  EXPECT_FALSE(veraltet(ersetzt)) << "written anew, with its number";
  ersetzt->loeschen({3});
  // One sheet out and one in at the same place leaves six, with the others where their numbers
  // say. The gap at place 4 is the sole trace.
  abwarten(ersetzt->einfuegen(textSeiten(1), "neu.pdf", 3));
  EXPECT_TRUE(veraltet(ersetzt)) << "one without a number between them";

  const auto deckblatt = geoeffnet(gezaehlt(5));
  abwarten(deckblatt->einfuegen(textSeiten(1), "deckblatt.pdf", 0));
  EXPECT_FALSE(veraltet(deckblatt)) << "covers do not count";
  const auto spaeter = geoeffnet(abwarten(deckblatt->speichern()));
  EXPECT_FALSE(veraltet(spaeter));
  spaeter->verschieben(2, 4);
  EXPECT_TRUE(veraltet(spaeter));

  const auto ohneErste = geoeffnet(gezaehlt(12, "Blatt 00"));
  // Behind a cover the numbers lag, 1 in place 2. Here they run ahead, 2 in place 1, so the shift
  // is constant too but means a missing page.
  ohneErste->loeschen({0});
  EXPECT_TRUE(veraltet(ohneErste)) << "begins with 2";
  ohneErste->zusatzSetzen({.text = "{datei} Seite {seite} von {seiten}"});
  EXPECT_FALSE(veraltet(ohneErste));
  ohneErste->alsGespeichertMerken();
  const std::string name = std::exchange(ohneErste->name, "2. Fassung.pdf");
  EXPECT_FALSE(veraltet(ohneErste));
  ohneErste->name = name;
  // The stamp was written for 11 pages and this takes the last of them: 1 to 10 still fit, the
  // total does not.
  ohneErste->loeschen({10});
  EXPECT_TRUE(veraltet(ohneErste)) << "fewer than an earlier save has written";
  const auto ohneLetzte = geoeffnet(gezaehlt(5));
  ohneLetzte->loeschen({4});
  EXPECT_TRUE(veraltet(ohneLetzte)) << "of 5";
  const auto nachgereicht = geoeffnet(gezaehlt(5));
  abwarten(nachgereicht->einfuegen(textSeiten(1), "neu.pdf"));
  EXPECT_TRUE(veraltet(nachgereicht)) << "one more comes behind 5 of 5";
  nachgereicht->zusatzSetzen({.text = "Seite {seite} von {seiten}"});
  EXPECT_FALSE(veraltet(nachgereicht));
  const auto eineVonZweien = geoeffnet(gezaehlt(2));
  eineVonZweien->loeschen({1});
  EXPECT_TRUE(veraltet(eineVonZweien)) << "1 of 2";
  std::vector<Testseite> kleine;
  // The line is 35 points below the top edge of a card 170 high, about a fifth of its height. A
  // margin measured as a small share of the page would miss it.
  for (const char* zahl : {"1", "2", "3", "4"})
    kleine.push_back({"BT /F1 10 Tf 170 135 Td (Karte " + std::string(zahl) + ") Tj ET", "/MediaBox [0 0 250 170]"});
  const auto karten = geoeffnet(testPdf(kleine));
  karten->loeschen({1});
  EXPECT_TRUE(veraltet(karten)) << "headers keep their distance on small pages";
  const auto ohneDeckblatt = geoeffnet(abwarten(deckblatt->speichern()));
  ohneDeckblatt->loeschen({0});
  EXPECT_FALSE(veraltet(ohneDeckblatt));
  const auto gekuerzt = geoeffnet(gezaehlt(6));
  gekuerzt->loeschen({0, 1});
  EXPECT_TRUE(veraltet(gekuerzt)) << "it begins with 3";
  // The file as opened already reads 1 to 4 and 6 to 11, and that gap is accepted. Further cuts
  // must show beside it: at the front (2 comes first), before the gap (3 is followed by 6), behind
  // it (4 by 7) and at the end (10 comes last).
  for (const int weg : {0, 3, 4, 9}) {  // and page 5 was deleted earlier
    const auto frueher = geoeffnet(gezaehlt(11));
    frueher->loeschen({4});
    const auto heute = geoeffnet(abwarten(frueher->speichern()));
    EXPECT_FALSE(veraltet(heute));
    heute->loeschen({weg});
    EXPECT_TRUE(veraltet(heute)) << weg;
  }
  const auto verzeichnis = geoeffnet(gezaehlt(6));
  const double breite = verzeichnis->seiten()[0]->width(), hoehe = verzeichnis->seiten()[0]->height();
  // The link has to cover the line at height 697, since contents pages are known by that.
  // `seite:2` counts the contents sheet, so it leads to the page that prints 1.
  const auto zeile =
      neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{56, 700}, {breite - 56, 685}}, .text = "seite:2"});
  abwarten(verzeichnis->blaetterVoranstellen({{{.position = {56, 697}, .text = "Anfang 2"}}}, {{zeile}}, "Inhalt",
                                             breite, hoehe));
  EXPECT_TRUE(veraltet(verzeichnis)) << "the table calls it page 2, the page itself 1";
  verzeichnis->zusatzSetzen({.text = "Blatt {seite}"});
  EXPECT_FALSE(veraltet(verzeichnis));
  std::string foto;
  // Forty small bars in a row, from x 60 to 372, make a page that has content but no text. It
  // needs an entry, while the blank sheets put in before it need none.
  for (int i = 0; i < 40; ++i) foto += std::to_string(60 + 8 * i) + " 500 4 9 re f ";
  for (const auto& b : {verzeichnis, geoeffnet(abwarten(verzeichnis->speichern()))}) {
    abwarten(b->leereSeitenEinfuegen({}));
    EXPECT_FALSE(abwarten(veralteteZahlen(b)).eintraege);
    abwarten(b->einfuegen(testPdf({{foto}}), "foto.pdf"));
    EXPECT_TRUE(abwarten(veralteteZahlen(b)).eintraege) << "a photographed paper has no text";
    // Without the undo, the photograph would still lack its entry and the next check would pass
    // for the wrong reason.
    b->rueckgaengig();
    abwarten(b->einfuegen(textSeiten(1), "spaet.pdf"));
    EXPECT_TRUE(abwarten(veralteteZahlen(b)).eintraege) << "it has no entry there";
  }
  const auto nachzuegler = geoeffnet(textSeiten(3));
  nachzuegler->zusatzSetzen({.text = "{seite} von {seiten}"}, SeitenWahl{0, 1});
  EXPECT_FALSE(veraltet(nachzuegler)) << "only these were to have numbers";
  nachzuegler->zusatzSetzen({.text = "{seite} von {seiten}"});
  abwarten(nachzuegler->einfuegen(textSeiten(1), "deckblatt.pdf", 0));
  EXPECT_FALSE(veraltet(nachzuegler));
  abwarten(nachzuegler->einfuegen(textSeiten(1), "spaet.pdf"));
  EXPECT_TRUE(veraltet(nachzuegler)) << "the last page has no number";
  nachzuegler->rueckgaengig();
  EXPECT_FALSE(veraltet(nachzuegler));
  abwarten(nachzuegler->einfuegen(textSeiten(1), "spaet.pdf", 2));
  EXPECT_TRUE(veraltet(nachzuegler));
  std::vector<Testseite> groessen;  // and authors' own numbers
  for (int i = 1; i <= 4; ++i)
    groessen.push_back({i % 2 ? "" : "BT /F1 9 Tf 200 30 Td (1) Tj ET",
                        i % 2 ? "/MediaBox [0 0 595 842]" : "/MediaBox [0 0 420 595]"});
  const auto buch = geoeffnet(testPdf(groessen));
  buch->zusatzSetzen({.text = "Seite {seite} von {seiten}"});
  const auto gedruckt = geoeffnet(abwarten(buch->speichern()));
  gedruckt->loeschen({1});
  EXPECT_TRUE(veraltet(gedruckt));
  std::vector<Testseite> tabelle;
  // Thirty rows a page run from height 760 down to 64, so some lie where headers and footers
  // would. Without the second page, 30 is followed by 61, a jump that has nothing to do with
  // pages.
  for (int i = 0; i < 4; ++i) {
    std::string zeilen;
    for (int k = 0; k < 30; ++k)
      zeilen +=
          "BT /F1 9 Tf 30 " + std::to_string(760 - 24 * k) + " Td (" + std::to_string(30 * i + k + 1) + ") Tj ET ";
    tabelle.push_back({zeilen});
  }
  const auto liste = geoeffnet(testPdf(tabelle));
  liste->loeschen({1});
  EXPECT_FALSE(veraltet(liste)) << "these are rows";
  const auto ohne = geoeffnet(textSeiten(9));
  ohne->loeschen({4});
  EXPECT_FALSE(veraltet(ohne));
  // On the third sheet "Blatt 3" is right, and the 3 of the date is no page number. Once the sheet
  // is moved to the sixth place, the stamp still says 3.
  ohne->anmerkungHinzufuegen(2, neueAnmerkung({.art = AnmerkungsArt::stempel,
                                               .punkte = {{90, 90}, {190, 60}},
                                               .text = "Blatt 3 vom 3.4.",
                                               .stempelText = "Blatt {seite} vom 3.4."}));
  EXPECT_FALSE(veraltet(ohne));
  ohne->verschieben(2, 5);
  EXPECT_TRUE(veraltet(ohne)) << "stamped";
}

// A redacted account in the footer makes the number beside it part of its page.
TEST(VeralteteZahlen, NebenEinerSchwaerzung) {
  const auto veraltet = [](const auto& b) { return abwarten(veralteteZahlen(b)).seitenzahlen; };
  const auto b = geoeffnet(textSeiten(3));
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  b->anmerkungHinzufuegen(2, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{20, 60}, {200, 50}}}));
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  EXPECT_FALSE(veraltet(b));
  // The first two numbers are still a stamp and count on, to "2 von 4" and "3 von 4". The last
  // became part of its page with the redaction and goes on saying "3 von 3".
  abwarten(b->einfuegen(textSeiten(1), "deckblatt.pdf", 0));
  EXPECT_TRUE(veraltet(b)) << "3 of 3 behind 3 of 4";
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  EXPECT_FALSE(veraltet(b)) << "counted anew";
}

// Behind a cover, each page says its own number and, elsewhere, one more: the next page's own.
TEST(VeralteteZahlen, NebenEigenenZahlen) {
  const auto veraltet = [](const auto& b) { return abwarten(veralteteZahlen(b)).seitenzahlen; };
  const auto bericht = [](int seiten = 6) {
    std::vector<Testseite> aus;
    for (int i = 1; i <= seiten; ++i)
      aus.push_back({"BT /F1 9 Tf 290 30 Td (- " + std::to_string(i) + " -) Tj ET BT /F1 9 Tf 500 30 Td (Blatt " +
                     std::to_string(i + 1) + ") Tj ET"});
    return geoeffnet(testPdf(aus));
  };
  const auto bewegt = bericht();
  bewegt->verschieben(2, 4);
  EXPECT_TRUE(veraltet(bewegt));
  const auto dazu = bericht();
  // Behind the new sheet, the page marked "- 4 -" stands in place 5, where its "Blatt 5" happens
  // to fit, while the pages in front fit by "- 3 -" and the like. The change shows when one series
  // is followed through.
  abwarten(dazu->einfuegen(textSeiten(1), "neu.pdf", 3));
  EXPECT_TRUE(veraltet(dazu));
  const auto ersetzt = bericht();
  abwarten(ersetzt->seitenErsetzen(2, 1, textSeiten(1), "neu.pdf", 0, 1));
  EXPECT_TRUE(veraltet(ersetzt)) << "the new page has none";
  abwarten(ersetzt->einfuegen(textSeiten(1), "deckblatt.pdf", 0));
  ersetzt->zusatzSetzen({.text = "Blatt {seite} von {seiten}"});
  EXPECT_FALSE(veraltet(ersetzt)) << "counted anew";
  const auto mitGesamtzahl = geoeffnet(gezaehlt(6));
  abwarten(mitGesamtzahl->einfuegen(textSeiten(1), "deckblatt.pdf", 0));
  abwarten(mitGesamtzahl->seitenErsetzen(3, 1, textSeiten(1), "neu.pdf", 0, 1));
  EXPECT_TRUE(veraltet(mitGesamtzahl));
  mitGesamtzahl->zusatzSetzen({.text = "Seite {seite} von {seiten}"});
  EXPECT_FALSE(veraltet(mitGesamtzahl)) << "of 7, where the old page said 6";
  const auto verbessert = bericht();
  abwarten(verbessert->seitenErsetzen(2, 2, abwarten(bericht()->speichern()), "neu.pdf", 2, 2));
  EXPECT_FALSE(veraltet(verbessert));
}

// Tables are turned, and their numbers stand below them as one sees the page, or at its side, as LaTeX sets them.
TEST(VeralteteZahlen, GedrehteTabellen) {
  const auto veraltet = [](const auto& b) { return abwarten(veralteteZahlen(b)).seitenzahlen; };
  // Both are for pages with /Rotate 90. The first is written upwards along the right edge, which
  // turning makes the lower one, so it reads upright. The second stands at the unturned lower edge
  // and ends up sideways at the left.
  for (const char* lage : {"0 1 -1 0 565 400 Tm", "1 0 0 1 290 30 Tm"}) {
    const auto bericht = [&] {
      std::vector<Testseite> seiten;
      for (int i = 1; i <= 5; ++i)
        seiten.push_back({"BT /F1 9 Tf " + std::string(i % 2 ? "1 0 0 1 400 30 Tm" : lage) + " (Seite " +
                              std::to_string(i) + ") Tj ET",
                          i % 2 ? "/MediaBox [0 0 595 842]" : "/MediaBox [0 0 595 842] /Rotate 90"});
      return geoeffnet(testPdf(seiten));
    };
    const auto ohne = bericht();
    ohne->loeschen({1});
    EXPECT_TRUE(veraltet(ohne)) << lage;
    const auto aufrecht = bericht();
    aufrecht->drehen({1}, DrehRichtung::rechts);
    EXPECT_FALSE(veraltet(aufrecht));
    abwarten(aufrecht->einfuegen(textSeiten(1), "neu.pdf", 2));
    EXPECT_TRUE(veraltet(aufrecht)) << lage;
    for (const int i : {1, 2}) {
      const auto ersetzt = bericht();
      const Bytes verbessert = abwarten(ersetzt->extrahieren({i}));
      abwarten(ersetzt->seitenErsetzen(i, 1, verbessert, "verbessert.pdf", 0, 1));
      EXPECT_FALSE(veraltet(ersetzt)) << "it has its number: " << lage << i;
    }
  }
}

// Journals go on counting from one issue to the next, beside the numbers of their authors.
TEST(VeralteteZahlen, VerzeichnisseNennenGedruckteZahlen) {
  // Three essays of two pages: the foot counts 1, 2, 1, 2, 1, 2, and the head counts through from
  // `erste`, behind a 2027 and a 4 that stay the same. 0 leaves the running number out.
  const auto heft = [](int erste) {
    std::vector<Testseite> aus;
    for (int i = 0; i < 6; ++i)
      aus.push_back({"BT /F1 9 Tf 250 30 Td (" + std::to_string(i % 2 + 1) +
                     ") Tj ET BT /F1 9 Tf 400 770 Td (2027, 4 " + (erste ? std::to_string(erste + i) : "") +
                     ") Tj ET"});
    return geoeffnet(testPdf(aus));
  };
  const auto versatz = [](const auto& b, int davor) {
    return abwarten(gedruckterVersatz(b, {{0, {"1. Teil"}}, {2, {}}, {4, {}}}, davor));
  };
  // 433 in place 1 is 432 too high. With three sheets in front that page moves to place 4, and 433
  // - 4 is 429; numbers that begin with 1 fall behind, at 1 - 4 = -3.
  EXPECT_EQ(versatz(heft(433), 0), 432);
  EXPECT_EQ(versatz(heft(433), 3), 429);
  EXPECT_EQ(versatz(heft(1), 3), -3);
  EXPECT_EQ(versatz(heft(0), 3), 0) << "each author counts alone";
  const std::map<int, std::vector<std::string>> kapitel{{0, {"Seite 1"}}, {1, {"Seite 2"}}, {2, {"Seite 3"}}};
  std::vector<Testseite> folien;
  for (const auto& [i, titel] : kapitel) folien.push_back({"BT /F1 20 Tf 72 760 Td (" + titel[0] + ") Tj ET"});
  EXPECT_EQ(abwarten(gedruckterVersatz(geoeffnet(testPdf(folien)), kapitel, 1)), 0) << "numbers of chapters";
  std::vector<Testseite> fussnoten;  // each page has one, which counts on, too
  // Two series rise by one a page: 1 to 5 at height 30, and the notes' 3 to 7 between heights 50
  // and 78. With one sheet in front the first gives 1 - 2 = -1; the second would give 3 - 2 = 1.
  for (int i = 0; i < 5; ++i)
    fussnoten.push_back({"BT /F1 9 Tf 250 30 Td (" + std::to_string(i + 1) + ") Tj ET BT /F1 9 Tf 72 " +
                         std::to_string(50 + 7 * i) + " Td (" + std::to_string(i + 3) + " Vgl. oben) Tj ET"});
  EXPECT_EQ(versatz(geoeffnet(testPdf(fussnoten)), 1), -1);
  const auto wartet = heft(0);
  // A stamp is counted again when sheets come in front: the first page would then say 436 in place
  // 4, so the shift stays 432, not 429 as with printed numbers.
  wartet->zusatzSetzen({.text = "{nr}", .startnummer = 433});
  EXPECT_EQ(versatz(wartet, 3), 432) << "they go on counting";

  const auto b = heft(433);
  const double breite = b->seiten()[0]->width(), hoehe = b->seiten()[0]->height();
  std::vector<SeitenText> texte;
  std::vector<AnmerkungPtr> links;
  for (int i = 0; i < 3; ++i) {
    const double y = 700 - 20 * i;
    texte.push_back({.position = {56, y - 3}, .text = "Aufsatz " + std::to_string(433 + 2 * i)});
    links.push_back(neueAnmerkung({.art = AnmerkungsArt::link,
                                   .punkte = {{56, y}, {breite - 56, y - 20}},
                                   .text = "seite:" + std::to_string(2 + 2 * i)}));
  }
  abwarten(b->blaetterVoranstellen({texte}, {links}, "Inhalt", breite, hoehe));
  const auto veraltet = [&] {
    const VeralteteZahlen v = abwarten(veralteteZahlen(b));
    return std::pair(v.seitenzahlen, v.verzeichnis);
  };
  EXPECT_EQ(veraltet(), std::pair(false, false));
  abwarten(b->seitenNormalisieren(842, 1191, true));
  EXPECT_EQ(verzeichnisSeiten(b->eintraege()), std::set<int>{0}) << "enlarged";
  EXPECT_EQ(veraltet(), std::pair(false, false));
  b->verschieben(6, 3);
  EXPECT_EQ(veraltet(), std::pair(true, false)) << "it names what is printed";
  // Counting from 432 on the contents sheet gives 433 to 438 in the present order. The page
  // printed as 435 is now fifth and says 436, which the table's "Aufsatz 435" no longer matches.
  b->zusatzSetzen({.text = "{nr}", .startnummer = 432});
  EXPECT_EQ(veraltet(), std::pair(false, true)) << "the pages are counted anew";
}

}  // namespace
}  // namespace ostrel
