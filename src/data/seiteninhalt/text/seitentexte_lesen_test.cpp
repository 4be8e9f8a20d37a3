#include "data/seiteninhalt/text/seitentexte_lesen.h"

#include <gtest/gtest.h>

#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "data/seiteninhalt/text/ueberschriften.h"
#include "engine/dokument.h"
#include "engine/test_boese.h"
#include "engine/test_pdf.h"
#include "grund/text.h"

namespace ostrel {
namespace {

const std::string ABSATZ =
    "BT /F1 10 Tf 50 250 Td (Die erste Zeile eines Absatzes, der) Tj 0 -12 Td (drei Zeilen hat und am Ende noch) Tj "
    "0 -12 Td (kurz wird.) Tj 0 -30 Td (Ein ) Tj (anderer) Tj 80 0 Td (Tabelle) Tj ET "
    "BT 3 Tr /F1 10 Tf 50 100 Td (unsichtbar) Tj ET";

TEST(SeitentexteLesen, Zeilen) {
  const auto dokument =
      abwarten(PdfDocument::openData(testPdf({{ABSATZ, "/MediaBox [0 0 400 400] /CropBox [10 10 390 390]"}})));
  const auto zeilen = abwarten(textZeilenLesen(dokument->pages()[0]));
  ASSERT_EQ(zeilen.size(), 5U);
  EXPECT_EQ(zeilen[3].text, "Ein anderer ");
  EXPECT_NEAR(zeilen[3].rechteck.links, 41, 1);
  EXPECT_EQ(zeilen[4].text, "Tabelle");
}

// Who adds to a text clicks behind its last word.
TEST(SeitentexteLesen, NebenDerZeile) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{ABSATZ, "/MediaBox [0 0 400 400]"}})));
  const auto bei = [&](double x, double y, bool auch) {
    const auto info = abwarten(textObjektBei(dokument->pages()[0], {x, y}, auch));
    return info ? info->text : "";
  };
  EXPECT_EQ(bei(150, 229, false), "");
  EXPECT_EQ(bei(150, 229, true), "kurz wird.");
  EXPECT_EQ(bei(44, 253, true), "Die erste Zeile eines Absatzes, der");
  EXPECT_EQ(bei(300, 229, true), "");
  EXPECT_EQ(bei(170, 199, true), "Tabelle");
  EXPECT_EQ(bei(100, 150, true), "");
}

// A cell whose next line is a text of its own.
TEST(SeitentexteLesen, StrichAmEnde) {
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 10 Tf 50 250 Td (Frau Kathari-) Tj 0 -40 Td (na) Tj ET", "/MediaBox [0 0 400 400]"}})));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, 253}));
  ASSERT_TRUE(info);
  EXPECT_EQ(info->text, "Frau Kathari-");
}

// Recognised text is not always invisible by its mode: the picture of the scan can lie on top of it.
TEST(SeitentexteLesen, UnterEinemScan) {
  const std::string text = "BT /F1 20 Tf 50 250 Td (Erkannt) Tj ET ";
  const auto bild = [](const char* art, const char* punkt) {
    return std::string("q 400 0 0 400 0 0 cm BI /W 1 /H 1 ") + art + " ID " + punkt + " EI Q ";
  };
  const std::string scan = bild("/CS /G /BPC 8", "z"), loch = bild("/IM true /D [1 0]", "z");
  for (const auto& [inhalt, zeilen] :
       {std::pair(text + scan, 0U), {scan + text, 1U}, {text + loch, 1U}, {"/G gs " + text, 0U}}) {
    const auto dokument = abwarten(PdfDocument::openData(testPdf(
        {{inhalt, "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R >> /ExtGState << /G << /ca 0 >> >> >>"}})));
    EXPECT_EQ(abwarten(textZeilenLesen(dokument->pages()[0])).size(), zeilen) << inhalt;
  }
}

// Some files have letters as large as a country, or nowhere: the other lines are found all the same.
TEST(SeitentexteLesen, KaputteMatrizen) {
  const auto zeilen = [](const std::string& davor, int mal) {
    std::string inhalt = "BT /F1 10 Tf 50 700 Td (Da) Tj ET ";
    for (int i = 0; i < mal; ++i) inhalt += davor + " cm ";
    for (int i = 0; i < 50; ++i) inhalt += "BT /F1 10 Tf " + std::to_string(i) + " 0 Td (Ab) Tj ET ";
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return abwarten(textZeilenLesen(dokument->pages()[0]), 20'000).size();
  };
  EXPECT_GT(zeilen("100000000 0 0 100000000 0 0", 1), 1U);
  EXPECT_EQ(zeilen("1000000000 0 0 1000000000 0 0", 5), 1U);
}

// A few letters that stand for a flood of text would fill the memory.
TEST(SeitentexteLesen, ZuVielText) {
  const auto dokument = abwarten(PdfDocument::openData(textflut()));
  EXPECT_FALSE(abwarten(textObjektBei(dokument->pages()[0], {55, 55})));
  EXPECT_TRUE(abwarten(ueberschriftenErkennen(dokument)).empty());
}

// More room between two entries than between the lines of one.
TEST(SeitentexteLesen, ListenMitAbstand) {
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 10 Tf 50 250 Td (Der erste Punkt ist ungefaehr so lang) Tj 0 -16 Td (Der zweite hat noch mehr "
                "Worte und) Tj 0 -12 Td (eine zweite Zeile, die ihn beendet.) Tj 0 -16 Td (Der dritte Punkt der Liste "
                "ist auch lang) Tj ET",
                "/MediaBox [0 0 400 400]"}})));
  for (const auto& [y, zeilen] : {std::pair(253, 0U), {237, 2U}, {225, 2U}, {209, 0U}}) {
    const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, double(y)}));
    ASSERT_TRUE(info);
    EXPECT_EQ(info->absatz ? info->absatz->size() : 0, zeilen) << info->bearbeitungsText();
  }
}

TEST(SeitentexteLesen, InhaltsverzeichnisIstKeinAbsatz) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"BT /F1 10 Tf 50 250 Td (Einleitung . . . . . . . . . 3) Tj 0 -12 Td (Ergebnisse . . . . . . . . 14) Tj ET",
        "/MediaBox [0 0 400 400]"}})));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, 253}));
  ASSERT_TRUE(info);
  EXPECT_FALSE(info->absatz);
}

// A tap never opens text that nobody sees: that of a hidden layer, or of a rule that is not met.
TEST(SeitentexteLesen, VersteckteEbenen) {
  const auto text = [](const char* marke, int y, const char* worte) {
    return std::string("/OC /") + marke + " BDC BT /F1 10 Tf 50 " + std::to_string(y) + " Td (" + worte +
           ") Tj ET EMC ";
  };
  const Bytes pdf = testPdf(
      {{text("An", 250, "Gezeigt") + text("Aus", 250, "Versteckt") + text("Nur", 200, "Nicht beide") +
            text("Nicht", 150, "Ohne die zweite") + "BT /F1 10 Tf 50 100 Td [(Schrauben) -5000 (100)] TJ ET",
        "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R >> /Properties << /An 6 0 R /Aus 7 0 R /Nur << /Type "
        "/OCMD /OCGs [6 0 R 7 0 R] /P /AllOn >> /Nicht << /Type /OCMD /VE [/And 6 0 R [/Not 7 0 R]] >> >> >>"}},
      {"<< /Type /OCG /Name (Eins) >>", "<< /Type /OCG /Name (Zwei) >>"},
      "/OCProperties << /OCGs [6 0 R 7 0 R] /D << /OFF [7 0 R] >> >>");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  std::vector<std::string> zeilen;
  for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0]))) zeilen.push_back(getrimmt(z.text));
  EXPECT_EQ(zeilen, (std::vector<std::string>{"Gezeigt", "Ohne die zweite", "Schrauben", "100"}));
  EXPECT_FALSE(abwarten(textObjektBei(dokument->pages()[0], {60, 203})));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, 253}));
  ASSERT_TRUE(info);
  EXPECT_EQ(info->text, "Gezeigt");
}

TEST(SeitentexteLesen, GemischteFormate) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 250 Td (Die Frist ist ) Tj /F2 10 Tf (nun) Tj /F1 10 Tf ( abgelaufen) Tj ET",
                "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, 253}));
  ASSERT_TRUE(info);
  EXPECT_EQ(info->text, "Die Frist ist nun abgelaufen");
}

// Lines are lines whichever way the text is turned, also on pages that /Rotate sets upright again.
TEST(SeitentexteLesen, Gedreht) {
  for (const std::string matrix :
       {"0 1 -1 0 400 0", "0 -1 1 0 0 400", "-1 0 0 -1 400 400", "0.6 0.8 -0.8 0.6 150 -50"}) {
    SCOPED_TRACE(matrix);
    const auto dokument =
        abwarten(PdfDocument::openData(testPdf({{matrix + " cm " + ABSATZ, "/MediaBox [0 0 400 400]"}})));
    const auto zeilen = abwarten(textZeilenLesen(dokument->pages()[0]));
    ASSERT_EQ(zeilen.size(), 5U);
    EXPECT_EQ(zeilen[1].text, "drei Zeilen hat und am Ende noch");
    EXPECT_EQ(getrimmt(zeilen[3].text), "Ein anderer");
    const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen[1].rechteck.mitte()));
    ASSERT_TRUE(info && info->absatz);
    EXPECT_EQ(info->absatz->size(), 3U);
  }
}

TEST(SeitentexteLesen, ObjektBei) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{ABSATZ, "/MediaBox [0 0 400 400]"}})));
  const auto bei = [&](double x, double y) { return abwarten(textObjektBei(dokument->pages()[0], {x, y})); };
  for (const double y : {253, 241, 229}) {
    const auto info = bei(60, y);
    ASSERT_TRUE(info && info->absatz);
    EXPECT_EQ(info->absatz->size(), 3U);
    EXPECT_EQ(info->absatzText, "Die erste Zeile eines Absatzes, der drei Zeilen hat und am Ende noch kurz wird.");
    EXPECT_EQ(info->schrift, "Helvetica");
    EXPECT_NEAR(info->groesse, 10, 0.01);
  }
  const auto einzeln = bei(70, 199);
  ASSERT_TRUE(einzeln);
  EXPECT_FALSE(einzeln->absatz);
  EXPECT_EQ(getrimmt(einzeln->text), "Ein anderer");
  EXPECT_FALSE(bei(60, 103));
  EXPECT_FALSE(bei(300, 300));
}

// Paragraphs with room between them: whichever line is tapped, it is the paragraph around it.
TEST(SeitentexteLesen, AbsaetzeMitAbstand) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 250 Td (Die erste Zeile eines Absatzes, der) Tj 0 -12 Td (zwei hat.) Tj "
                "0 -20 Td (Der folgende Absatz beginnt hier und) Tj 0 -12 Td (geht in einer zweiten Zeile "
                "weiter und) Tj 0 -12 Td (endet dann.) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  for (const auto& [y, zeilen] : {std::pair(253, 2), {241, 2}, {221, 3}, {209, 3}, {197, 3}}) {
    const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, double(y)}));
    ASSERT_TRUE(info && info->absatz) << y;
    EXPECT_EQ(info->absatz->size(), size_t(zeilen)) << y;
  }
}

// Small signs have white beside them, and a gap in one object can hold another.
TEST(SeitentexteLesen, Luecken) {
  const auto texte = [](const std::string& inhalt) {
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt, "/MediaBox [0 0 400 400]"}})));
    std::string aus;
    for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0]))) aus += getrimmt(z.text) + "|";
    return aus;
  };
  EXPECT_EQ(texte("BT /F1 10 Tf 50 250 Td (either --) Tj (, or) Tj ET"), "either --, or|");
  EXPECT_EQ(texte("BT /F1 10 Tf 50 250 Td (either) Tj 30 0 Td (or) Tj ET"), "either or|");
  EXPECT_EQ(texte("BT /F1 10 Tf 50 250 Td [( ) -4000 (854.9) -700 (839.3)] TJ 12 0 Td (851.5) Tj ET"),
            "851.5 854.9 839.3|");
  // A full cell ends close to the next one, and a bar in a formula is no side of a cell.
  const std::string zellen = "BT /F1 10 Tf 50 250 Td (putzen, auch) Tj 61 0 Td (24) Tj ET ";
  EXPECT_EQ(texte(zellen + "45 246 64 14 re 109 246 30 14 re S"), "putzen, auch|24|");
  EXPECT_EQ(texte(zellen + "109 247 m 109 260 l S"), "putzen, auch 24|");
}

// Rows of a table are no running text, nor are lines between which another one stands.
TEST(SeitentexteLesen, KeinAbsatz) {
  for (const std::string inhalt :
       {"BT /F1 10 Tf 50 250 Td [(Posten) -3000 (12,50)] TJ 0 -12 Td [(Summe.) -3000 (19,00)] TJ ET",
        "BT /F1 10 Tf 50 250 Td (Raucher: nein) Tj 0 -20 Td (Alkohol: nein) Tj /F1 8 Tf 0 10 Td (Lebensstil) Tj ET"}) {
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt, "/MediaBox [0 0 400 400]"}})));
    const auto info = abwarten(textObjektBei(dokument->pages()[0], {60, 253}));
    ASSERT_TRUE(info);
    EXPECT_FALSE(info->absatz) << info->bearbeitungsText();
  }
}

TEST(SeitentexteLesen, SchriftFuerAenderung) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{ABSATZ, "/MediaBox [0 0 400 400]"}})));
  const PdfPagePtr seite = dokument->pages()[0];
  const auto info = abwarten(textObjektBei(seite, {70, 199}));
  const auto mit = [&](const std::string& neu) {
    return abwarten(schriftFuerAenderung(seite, {.rechteck = info->rahmen, .alt = info->text, .neu = neu}));
  };
  EXPECT_EQ(mit("Größe"), "Helvetica");
  EXPECT_NE(mit("Привет").find("Sans"), std::string::npos) << mit("Привет");
  EXPECT_EQ(abwarten(schriftFuerAenderung(seite, {.rechteck = info->rahmen, .alt = "anderes", .neu = "x"})), "");
}

// Files hold parts of fonts: the whole one of the system is no other font.
TEST(SeitentexteLesen, GanzeSchriftIstKeinErsatz) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"BT /F1 10 Tf 50 250 Td (Name) Tj ET", "/MediaBox [0 0 400 400] /Resources << /Font << /F1 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /TrueType /BaseFont /ABCDEF+DejaVuSans /Encoding /WinAnsiEncoding >>"})));
  const PdfPagePtr seite = dokument->pages()[0];
  const auto info = abwarten(textObjektBei(seite, {55, 253}));
  ASSERT_TRUE(info);
  TextAenderung a{.rechteck = info->rahmen, .alt = info->text, .neu = "Имя\nи"};
  EXPECT_EQ(abwarten(schriftFuerAenderung(seite, a)), "DejaVuSans");
  a.neu = "שלום";
  EXPECT_EQ(abwarten(schriftFuerAenderung(seite, a)), "DejaVuSans");
  a.neu = "Nom";
  a.schrift = "times";
  EXPECT_EQ(abwarten(schriftFuerAenderung(seite, a)), "Times-Roman");
}

TEST(SeitentexteLesen, SchriftStil) {
  const SchriftStil arial("ABCDEF+Arial-BoldMT");
  EXPECT_EQ(arial.name, "Arial-BoldMT");
  EXPECT_EQ(arial.familie, "arial");
  EXPECT_EQ(arial.standardschrift(), "Helvetica-Bold");
  EXPECT_EQ(SchriftStil("TimesNewRomanPSMT").standardschrift(), "Times-Roman");
  EXPECT_EQ(SchriftStil("CourierNewPSMT").standardschrift(), "Courier");
  EXPECT_EQ(SchriftStil("ABCDEF+CMBX12").standardschrift(), "Times-Bold");
  EXPECT_EQ(SchriftStil("CMTI10").standardschrift(), "Times-Italic");
  EXPECT_EQ(SchriftStil("ABCDEF+CMR10", 4, 744).standardschrift(), "Times-Roman");  // as Ghostscript tells its stems
  EXPECT_EQ(SchriftStil("X", 0x40, 700).standardschrift(), "Helvetica-BoldOblique");
  EXPECT_EQ(SchriftStil("AAAAAA+NotoSans-Italic", 0x44, 1204).standardschrift(), "Helvetica-Oblique");  // by a browser
  EXPECT_EQ(SchriftStil("AAAAAA+NotoSans-Regular", 4, 900).standardschrift(), "Helvetica");
  EXPECT_EQ(zielSchriftName("times", arial), "Times-Bold");
  EXPECT_EQ(zielSchriftName("eigene", SchriftStil("Verdana,Italic")), "Verdana-Italic");
  EXPECT_TRUE(SchriftStil("DejaVuSans-Bold").systemschrift()->ends_with("DejaVuSans-Bold.ttf"));
  EXPECT_TRUE(SchriftStil("DejaVuSansCondensed-Bold").systemschrift()->ends_with("DejaVuSansCondensed-Bold.ttf"));
  EXPECT_FALSE(SchriftStil("../../etc/passwd").systemschrift());
}

TEST(Ueberschriften, Erkannt) {
  // Sizes come from the text matrix in some files; standard bold fonts say so in their names alone.
  std::vector<Testseite> seiten;
  for (int i = 1; i <= 5; ++i) {
    std::string t = "BT /F1 14 Tf 50 380 Td (Bericht 2026) Tj ET BT /F1 1 Tf 14 0 0 14 50 350 Tm (Kapitel " +
                    std::string(size_t(i), 'A') + ") Tj ET BT /F2 10 Tf 50 330 Td (" + std::to_string(i) +
                    ".1 Abschnitt) Tj 0 -20 Td (Nur fett) Tj ET BT /F1 10 Tf 50 290 Td ";
    for (int z = 0; z < 10; ++z) t += "(Dies ist gewoehnlicher Text in der Zeile) Tj 0 -12 Td ";
    seiten.push_back({t + "ET", "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R /F2 14 0 R >> >>"});
  }
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf(seiten, {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"})));
  const auto gefunden = abwarten(ueberschriftenErkennen(dokument));
  ASSERT_EQ(gefunden.size(), 10U);
  EXPECT_EQ(gefunden[2].titel, "Kapitel AA");
  EXPECT_EQ(gefunden[2].tiefe, 0);
  EXPECT_EQ(gefunden[2].seite, 2);
  EXPECT_NEAR(*gefunden[2].oben, 360, 1);
  EXPECT_EQ(gefunden[3].titel, "2.1 Abschnitt");
  EXPECT_EQ(gefunden[3].tiefe, 1);
}

// Column by column when the file has them so; a title that is drawn last comes first all the same.
TEST(Ueberschriften, InLesefolge) {
  const auto folge = [](const std::vector<std::string>& orte) {
    std::string t;
    for (size_t i = 0; i < orte.size(); ++i) t += "BT /F1 16 Tf " + orte[i] + " Td (Teil " + char('A' + i) + ") Tj ET ";
    t += "BT /F1 10 Tf 50 100 Td ";
    for (int z = 0; z < 5; ++z) t += "(Dies ist gewoehnlicher Text in der Zeile) Tj 0 -12 Td ";
    std::string aus;
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{t + "ET"}})));
    for (const Ueberschrift& u : abwarten(ueberschriftenErkennen(dokument))) aus += u.titel.back();
    return aus;
  };
  EXPECT_EQ(folge({"150 600", "50 500", "50 300", "300 520", "300 200"}), "ABCDE");
  EXPECT_EQ(folge({"50 500", "50 300", "50 600"}), "CAB");
}

}  // namespace
}  // namespace ostrel
