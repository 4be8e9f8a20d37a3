#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/dateitabellen.h"
#include "engine/dokument.h"
#include "engine/tabellenraster.h"
#include "engine/test_pdf.h"
#include "grund/text.h"

namespace ostrel {

namespace {

std::string zelle(double links, double unten, double rechts, double oben) {
  return std::to_string(links) + " " + std::to_string(unten) + " " + std::to_string(rechts - links) + " " +
         std::to_string(oben - unten) + " re S ";
}

std::string text(double x, double y, const std::string& worte) {
  return "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + worte + ") Tj ET ";
}

std::shared_ptr<const PdfPageText> gelesen(const std::string& inhalt) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  return abwarten(dokument->pages()[0]->loadStructuredText());
}

std::string kopiert(const std::string& inhalt) { return zuUtf8(mitTabulatoren(*gelesen(inhalt))); }

// Three columns and three rows, the highest from 700 to 720.
std::string gitter() {
  std::string aus;
  for (const double x : {50, 150, 250})
    for (const double y : {700, 660, 620}) aus += zelle(x, y, x + 100, y == 700 ? 720 : y + 40);
  return aus + text(55, 705, "Tag") + text(155, 705, "Dienst") + text(255, 705, "Kosten");
}

}  // namespace

// However they are broken, and wherever in their cells they stand.
TEST(Linientabellen, ZellenHabenMehrereZeilen) {
  EXPECT_EQ(kopiert(gitter() + text(55, 676, "Montag") + text(155, 682, "Ersatz: Salome") +
                    text(155, 670, "Mbeki oder Renate") + text(255, 676, "12,50") + text(55, 636, "Dienstag") +
                    text(255, 642, "1.234,5") + text(255, 630, "0")),
            "Tag\tDienst\tKosten\nMontag\tErsatz: Salome Mbeki oder Renate\t12,50\nDienstag\t\t1.234,50");
  // The last line stands with the others of its row.
  EXPECT_EQ(kopiert(gitter() + text(55, 665, "Montag") + text(155, 665, "Mbeki") + text(255, 665, "12,50") +
                    text(55, 625, "Dienstag") + text(255, 625, "7,00") + text(155, 677, "Salome")),
            "Tag\tDienst\tKosten\nMontag\tSalome Mbeki\t12,50\nDienstag\t\t7,00");
}

// Printed to a file once more, a row is one text, and its cells stand as close as words: but no blank parts them.
TEST(Linientabellen, ZellenInEinemText) {
  EXPECT_EQ(kopiert(gitter() + "BT /F1 10 Tf 117.4 676 Td [(316.54) -400 (ja) -8800 (Ott)] TJ ET " +
                    "BT /F1 10 Tf 117.4 636 Td [(384.86) -400 (offen) -7500 (Celik)] TJ ET " +
                    text(50, 590, "Stand vom 2. Januar")),
            "Tag\tDienst\tKosten\n316.54\tja\tOtt\n384.86\toffen\tCelik\nStand vom 2. Januar");
  // Nor is there room for one where an amount ends at its rule.
  EXPECT_EQ(kopiert(gitter() + "BT /F1 10 Tf 129.5 676 Td [(7,50) -185 (Urlaub) -7470 (Ott)] TJ ET " +
                    "BT /F1 10 Tf 129.5 636 Td [(8,25) -185 (krank) -7900 (Celik)] TJ ET " +
                    text(50, 590, "Stand vom 2. Januar")),
            "Tag\tDienst\tKosten\n7,50\tUrlaub\tOtt\n8,25\tkrank\tCelik\nStand vom 2. Januar");
}

// The same hours again and again: without rules or blanks, the white between them and the remarks looked like that
// between words.
TEST(Linientabellen, RemarksRightBehindHours) {
  std::string inhalt = text(50, 700, "Tag") + text(125, 700, "Dauer") + text(157.5, 700, "Notiz"),
              soll = "Tag\tDauer\tNotiz";
  for (int i = 1; i < 10; ++i) {
    const std::string tag = "0" + std::to_string(i) + ".03.2026", was = i % 3 == 0   ? ""
                                                                        : i % 2 == 0 ? "Urlaub"
                                                                                     : "krank";
    inhalt += text(50, 700 - 14 * i, tag) + text(136.2, 700 - 14 * i, "8,00");
    if (!was.empty()) inhalt += text(157.5, 700 - 14 * i, was);
    soll += "\n" + tag + "\t8,00" + (was.empty() ? "" : "\t" + was);
  }
  EXPECT_EQ(kopiert(inhalt), soll);
}

// Changed texts are set in the room that they had, which may be narrower than their cell: nobody ended their lines.
TEST(Linientabellen, GeaenderteZellenSindEinAbsatz) {
  const auto zelle = [](const std::string& marke) {
    const auto t = gelesen(gitter() + text(55, 676, "Montag") + marke + text(155, 682, "Mbeki") +
                           text(155, 670, "Renate") + (marke.empty() ? "" : "EMC ") + text(255, 676, "12,50") +
                           text(55, 636, "Dienstag") + text(255, 636, "7,00"));
    return zuUtf8(dateitabellen(*t, [](size_t) { return true; }).at(0).reihen.at(1).at(1));
  };
  EXPECT_EQ(zelle(""), "Mbeki\nRenate");
  EXPECT_EQ(zelle("/OstrelText5B450 BMC "), "Mbeki Renate");
}

TEST(Linientabellen, HinterStrichenStehtKeinLeerzeichen) {
  EXPECT_EQ(kopiert(gitter() + text(55, 682, "Frau Annalena Ott-") + text(55, 670, "Schulz") +
                    text(155, 682, "Kompressen, 8-") + text(155, 670, "fach, steril") + text(255, 676, "12,50") +
                    text(55, 642, "Inseln der Nord-") + text(55, 630, "und Ostsee") +
                    text(155, 642, "Aufnahmen 1905-") + text(155, 630, "1910") + text(255, 636, "7,00")),
            "Tag\tDienst\tKosten\nFrau Annalena Ott-Schulz\tKompressen, 8-fach, steril\t12,50\n"
            "Inseln der Nord- und Ostsee\tAufnahmen 1905-1910\t7,00");
}

// A register of names in several scripts: each cell reads its own way, and the row keeps its order.
TEST(Linientabellen, ZellenInMehrerenSchriften) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <41> <05E9> <42> <05DC> <43> <05D5> "
      "endbfchar endcmap";
  const auto hebraeisch = [](double x, double y) { return ersetzt(text(x, y, "CBA"), "/F1", "/F2"); };
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{gitter() + text(55, 676, "Ott, Rebekka") + text(155, 676, "1911") + text(255, 676, "Ulm") +
                    hebraeisch(55, 636) + text(155, 636, "1909") + hebraeisch(255, 636) + text(275.6, 636, ", Helene"),
                "/MediaBox [0 0 600 800] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Tag\tDienst\tKosten\nOtt, Rebekka\t1911\tUlm\nשלו\t1909\tשלו, Helene");
}

// The file has the broken name behind the amounts of its row.
TEST(Linientabellen, AuswahlBisZumLetztenBetrag) {
  const auto t = gelesen(gitter() + text(55, 676, "Montag") + text(255, 676, "12,50") + text(155, 682, "Salome") +
                         text(155, 670, "Mbeki") + text(55, 636, "Dienstag") + text(255, 636, "7,00") +
                         text(155, 642, "Renate") + text(155, 630, "Ott"));
  const auto kopie = [&](std::u16string_view von, std::u16string_view bis) {
    return zuUtf8(mitTabulatoren(*t, {.von = t->fullText.find(von), .bis = t->fullText.find(bis) + bis.size()}));
  };
  EXPECT_EQ(kopie(u"Montag", u"7,00"), "Montag\tSalome Mbeki\t12,50\nDienstag\tRenate Ott\t7,00");
  EXPECT_EQ(kopie(u"Dienstag", u"7,00"), "Dienstag\tRenate Ott\t7,00");
  EXPECT_EQ(kopie(u"Salome", u"7,00"), "\tSalome Mbeki\t12,50\nDienstag\tRenate Ott\t7,00");
  EXPECT_EQ(kopie(u"Montag", u"Montag"), "Montag");
}

// A form has heads, and rows that are still empty behind their first cell.
TEST(Linientabellen, VordruckOhneWerte) {
  EXPECT_EQ(kopiert(gitter() + text(55, 676, "Montag") + text(55, 636, "Dienstag")),
            "Tag\tDienst\tKosten\nMontag\nDienstag");
  EXPECT_TRUE(gelesen(gitter() + text(55, 676, "Montag"))->zellen.empty());
}

// The last row of a list often stands alone on a page; a row of boxes with a label above each value is none.
TEST(Linientabellen, EineReiheAllein) {
  const std::string kaesten =
      zelle(50, 660, 150, 700) + zelle(150, 660, 250, 700) + zelle(250, 660, 310, 700) + zelle(310, 660, 370, 700);
  EXPECT_EQ(kopiert(kaesten + text(55, 676, "Brodersen, Ilse") + text(255, 676, "43679") + text(315, 676, "12,50") +
                    text(155, 682, "Suederweg 63,") + text(155, 670, "25840 Tating")),
            "Brodersen, Ilse\tSuederweg 63, 25840 Tating\t43679\t12,50");
  std::string felder = kaesten;
  for (const int x : {55, 155, 255, 315}) felder += text(x, 690, "Datum") + text(x, 670, "12.1.");
  EXPECT_TRUE(gelesen(felder)->zellen.empty());
}

// A cell without a rule through it covers several rows or columns.
TEST(Linientabellen, ZellenUeberMehrereReihen) {
  EXPECT_EQ(kopiert(zelle(50, 620, 150, 700) + zelle(150, 660, 250, 700) + zelle(250, 660, 350, 700) +
                    zelle(150, 620, 350, 660) + zelle(50, 580, 250, 620) + zelle(250, 580, 350, 620) +
                    text(55, 656, "Montag") + text(155, 676, "Ott") + text(255, 676, "5,00") + text(155, 636, "frei") +
                    text(55, 596, "Summe") + text(255, 596, "5,00")),
            "Montag\tOtt\t5,00\n\tfrei\nSumme\t\t5,00");
}

// Striped tables may have the rules between their columns in every other row alone. A sentence across them stays whole.
TEST(Linientabellen, SpaltenlinienInJederZweitenReihe) {
  EXPECT_EQ(kopiert(gitter() + zelle(50, 580, 350, 620) + zelle(50, 540, 350, 580) + text(55, 676, "1") +
                    text(155, 676, "Saite") + text(255, 676, "12,50") + text(55, 636, "2") + text(155, 636, "Filz") +
                    text(255, 636, "7,00") + text(55, 606, "3") + text(155, 606, "Grosser") + text(155, 594, "Hammer") +
                    text(255, 606, "130,00") + text(55, 556, "Zahlbar sofort und ohne jeden Abzug auf unser Konto")),
            "Tag\tDienst\tKosten\n1\tSaite\t12,50\n2\tFilz\t7,00\n3\tGrosser Hammer\t130,00\n"
            "Zahlbar sofort und ohne jeden Abzug auf unser Konto");
}

// Others have none between the rows of their first column. An address beside several rows stays one cell.
TEST(Linientabellen, ErsteSpalteOhneLinien) {
  std::string namen = zelle(50, 580, 150, 700), adresse = namen;
  int y = 700;
  for (const auto& [hoch, name, zeile, wert] : {std::tuple(20, "Ott", "Kiel", "12,50"),
                                                {40, "Ay", "Ort", "7,00"},
                                                {20, "Igel", "Ulm", "3,10"},
                                                {40, "Mbeki", "Bonn", "9,00"}}) {
    const std::string daneben =
        zelle(150, y - hoch, 250, y) + zelle(250, y - hoch, 350, y) + text(155, y - 12, wert) + text(255, y - 12, "ja");
    namen += daneben + text(55, y - 12, name);
    adresse += daneben + text(55, 688 - 12 * (700 - y) / 30, zeile);
    y -= hoch;
  }
  EXPECT_EQ(kopiert(namen), "Ott\t12,50\tja\nAy\t7,00\tja\nIgel\t3,10\tja\nMbeki\t9,00\tja");
  EXPECT_EQ(kopiert(adresse), "Kiel Ort Ulm Bonn\t12,50\tja\n\t7,00\tja\n\t3,10\tja\n\t9,00\tja");
}

// Thin areas, the frames of cells that stand apart, and bands behind rows are rules, too.
TEST(Linientabellen, LinienAusFlaechen) {
  std::string striche, rahmen, baender;
  for (const int x : {50, 150, 250}) striche += std::to_string(x) + " 620 0.7 80 re f ";
  for (const int y : {620, 660, 700}) striche += "50 " + std::to_string(y) + " 200 0.7 re f ";
  for (const int x : {50, 151})
    for (const int y : {620, 661}) rahmen += zelle(x, y, x + 99, y + 39);
  for (const int x : {50, 150, 250}) baender += std::to_string(x) + " 620 m " + std::to_string(x) + " 700 l S ";
  baender += "0.9 g 50 660 200 40 re f 1 g 50 620 200 40 re f 0 g 50 620 m 250 620 l S 50 700 m 250 700 l S ";
  const std::string texte = text(55, 684, "Vera und") + text(55, 672, "Hermann-Josef") + text(155, 678, "Igel") +
                            text(55, 636, "Ott") + text(155, 642, "Wald und Wiese") + text(155, 630, "Nordstadt");
  for (const std::string& linien : {striche, rahmen, baender})
    EXPECT_EQ(kopiert(linien + texte), "Vera und Hermann-Josef\tIgel\nOtt\tWald und Wiese Nordstadt") << linien;
}

// A shaded cell in which nothing stands is no bar of a redaction: the cells above and below it became one.
TEST(Linientabellen, LeereGetoenteZellen) {
  std::string inhalt;
  for (const int x : {50, 150, 250}) inhalt += "0.9 g " + std::to_string(x) + " 664 100 18 re f 0 g ";
  for (const int x : {50, 150, 250, 350}) inhalt += std::to_string(x) + " 646 m " + std::to_string(x) + " 700 l S ";
  inhalt += "50 646 m 350 646 l S 50 700 m 350 700 l S ";
  EXPECT_EQ(
      kopiert(inhalt + text(55, 686, "Ott") + text(155, 686, "Sport") + text(255, 686, "12,50") + text(55, 668, "Ay") +
              text(255, 668, "7,00") + text(55, 650, "Igel") + text(155, 650, "Musik") + text(255, 650, "9,10")),
      "Ott\tSport\t12,50\nAy\t\t7,00\nIgel\tMusik\t9,10");
}

// Totals below the last rule stand below the amounts.
TEST(Linientabellen, SummenUnterDerTabelle) {
  EXPECT_EQ(kopiert(gitter() + text(55, 676, "Montag") + text(155, 676, "Ott") + text(255, 676, "12,50") +
                    text(55, 636, "Dienstag") + text(155, 636, "Ay") + text(255, 636, "30,00") +
                    text(155, 605, "Summe netto") + text(255, 605, "42,50") + text(55, 580, "Zahlbar sofort")),
            "Tag\tDienst\tKosten\nMontag\tOtt\t12,50\nDienstag\tAy\t30,00\n\tSumme netto\t42,50\nZahlbar sofort");
}

// In lists for crosses, the headings run upwards.
TEST(Linientabellen, UeberschriftenNachOben) {
  std::string inhalt;
  for (int reihe = 0; reihe < 3; ++reihe) {
    const double unten = 660 - 20 * reihe, oben = reihe == 0 ? 750 : unten + 20;
    inhalt += zelle(50, unten, 150, oben) + zelle(150, unten, 175, oben) + zelle(175, unten, 200, oben);
  }
  for (const auto& [x, kopf] : {std::pair{165, "Montag, 4. Januar"}, {190, "Dienstag, 5. Januar"}})
    inhalt += "BT /F1 10 Tf 0 1 -1 0 " + std::to_string(x) + " 663 Tm (" + kopf + ") Tj ET ";
  EXPECT_EQ(kopiert(inhalt + text(55, 645, "Ott") + text(160, 645, "x") + text(55, 625, "Ay") + text(185, 625, "x")),
            "\tMontag, 4. Januar\tDienstag, 5. Januar\nOtt\tx\nAy\t\tx");
}

// The bar has taken the rule above it: the address came into the row above.
TEST(Linientabellen, UnterEinemBalkenFehltDieLinie) {
  std::string inhalt;
  for (const int x : {50, 100, 250, 320}) inhalt += std::to_string(x) + " 640 0.5 60.5 re f ";
  for (const int y : {640, 660, 700}) inhalt += "50 " + std::to_string(y) + " 270 0.5 re f ";
  inhalt += "50 680 52 0.5 re f 200 680 120 0.5 re f 102 668 98 12 re f ";
  EXPECT_EQ(kopiert(inhalt + text(55, 685, "4407") + text(105, 685, "Neustadt 86") + text(255, 685, "12,50") +
                    text(55, 665, "4414") + text(205, 665, "Husum") + text(255, 665, "7,00") + text(55, 645, "4421") +
                    text(105, 645, "Am Deich 5") + text(255, 645, "9,10")),
            "4407\tNeustadt 86\t12,50\n4414\tHusum\t7,00\n4421\tAm Deich 5\t9,10");
  // It has taken the rule beside it: the rest of a name came to the number before it.
  std::string daneben;
  for (const int x : {50, 250, 320}) daneben += std::to_string(x) + " 640 0.5 60.5 re f ";
  for (const int y : {640, 660, 680, 700}) daneben += "50 " + std::to_string(y) + " 270 0.5 re f ";
  daneben += "100 640 0.5 23 re f 100 675 0.5 25.5 re f 100 663 50 12 re f ";
  EXPECT_EQ(kopiert(daneben + text(55, 685, "1106/26") + text(105, 685, "Ott, Anna") + text(255, 685, "12,50") +
                    text(55, 665, "1107/26") + text(152, 665, "-Lena") + text(255, 665, "7,00") +
                    text(55, 645, "1108/26") + text(105, 645, "Ay, Jan") + text(255, 645, "9,10")),
            "1106/26\tOtt, Anna\t12,50\n1107/26\t-Lena\t7,00\n1108/26\tAy, Jan\t9,10");
}

// A bar over the prices of several rows has taken all rules between them: the next price came into the first row.
TEST(Linientabellen, UnterEinemHohenBalkenFehlenLinien) {
  std::string inhalt;
  for (const int x : {50, 100, 250, 320}) inhalt += std::to_string(x) + " 640 0.5 80.5 re f ";
  for (const int y : {640, 720}) inhalt += "50 " + std::to_string(y) + " 270 0.5 re f ";
  for (const int y : {660, 680, 700}) inhalt += "50 " + std::to_string(y) + " 205 0.5 re f ";
  inhalt += "255 657 66 61 re f ";
  EXPECT_EQ(kopiert(inhalt + text(55, 705, "4400") + text(105, 705, "Eibe") + text(55, 685, "4407") +
                    text(105, 685, "Ahorn") + text(55, 665, "4414") + text(105, 665, "Rose") + text(55, 645, "4421") +
                    text(105, 645, "Apfel") + text(265, 645, "9,10")),
            "4400\tEibe\n4407\tAhorn\n4414\tRose\n4421\tApfel\t9,10");
  // The hyphen of a sign is left below it: two rows became one.
  std::string halb;
  for (const int x : {50, 250, 320}) halb += std::to_string(x) + " 640 0.5 60.5 re f ";
  for (const int y : {640, 680, 700}) halb += "50 " + std::to_string(y) + " 270 0.5 re f ";
  halb += "120 640 0.5 8.3 re f 120 672 0.5 28 re f 50 660 52 0.5 re f 160 660 160 0.5 re f 102 648.3 58 23.7 re f ";
  EXPECT_EQ(kopiert(halb + text(55, 685, "7.10.") + text(125, 685, "D-EOPX") + text(255, 685, "0:45") +
                    text(55, 665, "8.10.") + text(165, 665, "LM") + text(255, 665, "1:12") + text(55, 645, "9.10.") +
                    text(133, 645, "-") + text(165, 645, "PX") + text(255, 645, "0:51")),
            "7.10.\tD-EOPX\t0:45\n8.10.\tLM\t1:12\n9.10.\t- PX\t0:51");
}

// Web pages have rules between the rows alone. The piece below each cell tells how wide it is, and where there is one
// rule, the white does. Headings of one line stood beside those of two, one column aside.
TEST(Linientabellen, RulesBetweenRowsAlone) {
  constexpr double SPALTEN[] = {50, 80, 180, 222, 262, 300};
  std::string stuecke, linien,
      texte = text(52, 716, "Nr.") + text(82, 716, "Tuer") + text(183, 716, "Praxis") + text(223, 722, "Haus-") +
              text(223, 711, "meister") + text(265, 722, "Whg.") + text(265, 711, "1");
  for (int i = 0; i < 5; ++i) {
    const std::string y = std::to_string(704 - 26 * i);
    linien += "50 " + y + " 250 0.7 re f ";
    for (size_t s = 0; s + 1 < std::size(SPALTEN); ++s)
      stuecke +=
          std::to_string(SPALTEN[s]) + " " + y + " " + std::to_string(SPALTEN[s + 1] - SPALTEN[s]) + " 0.7 re f ";
    if (i < 4) texte += text(52, 688 - 26 * i, std::to_string(i + 1));
  }
  texte += text(82, 694, "Kellereingang") + text(82, 683, "Hof") + text(195, 688, "X") + text(277, 688, "X") +
           text(82, 662, "Heizung") + text(238, 662, "X") + text(82, 636, "Garage") + text(195, 636, "X") +
           text(238, 636, "X") + text(82, 610, "Dachboden") + text(277, 610, "X") +
           text(50, 580, "Stand vom 2. Januar");
  for (const std::string& gemalt : {stuecke, linien})
    EXPECT_EQ(kopiert(gemalt + texte),
              "Nr.\tTuer\tPraxis\tHausmeister\tWhg. 1\n1\tKellereingang Hof\tX\t\tX\n2\tHeizung\t\tX\n3\tGarage\tX\tX\n"
              "4\tDachboden\t\t\tX\nStand vom 2. Januar");
}

// Rules between columns alone, or after every few rows, do not part these, and a box for each letter is no cell.
TEST(Linientabellen, AndereLinien) {
  EXPECT_EQ(kopiert(zelle(50, 700, 150, 720) + zelle(150, 700, 250, 720) + zelle(50, 600, 150, 700) +
                    zelle(150, 600, 250, 700) + text(55, 705, "Ware") + text(155, 705, "Betrag") +
                    text(55, 684, "Tee") + text(155, 684, "5,00") + text(55, 672, "Milch") + text(155, 672, "6,00")),
            "Ware\tBetrag\nTee\t5,00\nMilch\t6,00");
  std::string geschwaerzt;  // the rules beside the third column went with it
  for (const int y : {700, 680, 660})
    geschwaerzt +=
        zelle(50, y, 100, y + 20) + text(55, y + 5, "Los") + text(105, y + 5, "Uhr") + text(255, y + 5, "900");
  EXPECT_TRUE(gelesen(geschwaerzt + zelle(100, 660, 300, 720))->zellen.empty());
  std::string gruppen;
  for (const int oben : {700, 660})
    for (const int x : {50, 150})
      gruppen += zelle(x, oben - 40, x + 100, oben) + text(x + 5, oben - 16, x == 50 ? "Anna Ott" : "0341 55") +
                 text(x + 5, oben - 30, x == 50 ? "Cem Ay" : "0341 66");
  EXPECT_TRUE(gelesen(gruppen)->zellen.empty());
  std::string kamm;
  for (int i = 0; i < 6; ++i)
    for (const int y : {700, 685})
      kamm += zelle(50 + 15 * i, y, 65 + 15 * i, y + 15) + text(54 + 15 * i, y + 4, std::string(1, char('1' + i)));
  EXPECT_TRUE(gelesen(kamm)->zellen.empty());
}

}  // namespace ostrel
