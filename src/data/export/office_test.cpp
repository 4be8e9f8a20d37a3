/*
 * Tests the exports to text, Word, Excel and PowerPoint, together with the copies for mail and the
 * reading of UDF files. Most cases write a small PDF by hand, put typed words, strokes or field
 * values on it, flatten it with `fuerTextExport` and then search the plain text or the XML parts
 * of the package. Others feed lines with their rectangles straight into the layout functions.
 * `abwarten` runs each coroutine to its end. Language and `mailProgramm` are global, so a test
 * that depends on them sets them itself. Some cases read files below `OSTREL_QUELLEN`.
 */
#include <gio/gio.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "data/dokument/test_dokument.h"
#include "data/export/absaetze_lesen.h"
#include "data/export/dokument_teile.h"
#include "data/export/excel_export.h"
#include "data/export/getipptes.h"
#include "data/export/mail_senden.h"
#include "data/export/office_paket.h"
#include "data/export/powerpoint_export.h"
#include "data/export/seiten_bilder.h"
#include "data/export/seiten_texte.h"
#include "data/export/textkopie.h"
#include "data/export/udf.h"
#include "data/modell/text/schrift_breiten.h"
#include "data/modell/text/trennstriche.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/betrag_faelle.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The place is given by the left and the top edge, and the rectangle is built as left, bottom,
// right, top: "Titel" at 50, 700 with height 20 becomes 50, 680, 250, 700. The width is 200
// whatever the text says. Where the right end of a line or the gap to the next cell matters, a
// test has to pass the width itself.
TextZeile zeile(std::string text, double links, double oben, double hoehe = 10, double breite = 200) {
  return {{links, oben - hoehe, links + breite, oben}, std::move(text)};
}

// Reads one part of a package as text. The limit is 1 << 24, that is 16,777,216 bytes, and `muss`
// is set: a part that the export has not written ends the test with a `FormatFehler`, not with an
// empty string in which some later search would find nothing.
std::string teil(const Bytes& paket, const std::string& name) {
  return std::string(zipLesen(paket, name, 1 << 24, true).text());
}

// The cells of a sheet, however they look.
std::string zellenVon(const Bytes& mappe) {
  std::string aus = teil(mappe, "xl/worksheets/sheet1.xml");
  // Cuts each ` s="..."` from its blank to the closing quote; `ort + 4` is the first character of
  // the value. The next search starts at the same place again, because the rest of the text has
  // moved up to it. Tests that use this can ask for `<c r="B2"><v>92.5` without knowing the number
  // of the cell's style.
  for (size_t ort = aus.find(" s=\""); ort != aus.npos; ort = aus.find(" s=\"", ort))
    aus.erase(ort, aus.find('"', ort + 4) + 1 - ort);
  return aus;
}

// Whatever these tests are about, a sheet says what its page says.
Aufgabe<Bytes> gepruefteMappe(Bytes pdf) {
  // `excelblaetter` answers the sheets with the doubts that the check against the page has raised,
  // and each of them fails the calling test without stopping it. The row is told counted from one,
  // as spreadsheets count. Only then the workbook itself is made, from the same bytes, so a test
  // gets its data even when there were doubts.
  for (const Excelblatt& blatt : co_await excelblaetter(pdf))
    for (const Abweichung& a : blatt.zweifel)
      ADD_FAILURE() << blatt.name << ", row " << a.reihe + 1 << ", doubt " << int(a.art) << ": " << a.worte;
  co_return co_await pdfAlsExcel(pdf);
}

// A JPEG file cannot hold more than 65,500 pixels in a row.
TEST(SeitenBilder, LangeStreifenWerdenKleiner) {
  // The page is 28,800 points wide. At the wished 300 dpi that would be 28800 / 72 * 300 = 120,000
  // pixels in a row, far over the limit. The picture fits from about 163 dpi downwards, so the
  // drawing has to lower the resolution and to say so in `dpi`. The picture must not be empty
  // either.
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 28800 9]"}})));
  SeitenBild bild;
  const auto fertig = [&](SeitenBild b) -> Aufgabe<> {
    bild = std::move(b);
    co_return;
  };
  abwarten(seitenZeichnen(dokument, {.seiten = {0}, .dpi = 300}, {}, fertig));
  EXPECT_FALSE(bild.daten.empty());
  EXPECT_LT(bild.dpi, 300);
}

// Lines follow each other at a distance of 12, and "Neu" comes 34 below "Süd", so it begins a
// paragraph. "Titel" is 20 high where the others are 10, which makes it a heading. The hyphens are
// resolved in a second step, for the second paragraph alone: "Ver-" and "arbeitung" become one
// word, while "Nord-" and "Süd" keep their hyphen.
TEST(WordExport, AbsaetzeUndUeberschriften) {
  std::vector<WordAbsatz> a =
      absaetzeBilden({zeile("Titel", 50, 700, 20), zeile("Die Ver-", 50, 660), zeile("arbeitung läuft", 50, 648),
                      zeile("Nord-", 50, 636), zeile("Süd", 50, 624), zeile("Neu", 50, 590)});
  stricheAufloesen({&a.at(1).text}, true);
  EXPECT_EQ(a, (std::vector<WordAbsatz>{{"Titel", true}, {"Die Verarbeitung läuft Nord-Süd"}, {"Neu"}}));
}

// The file alternates between the columns, left line, right line, and the reading order has to
// undo this. The heading is 500 wide and lies over both columns, so it keeps index 0. The eight
// lines on the left must then take the places 1 to 8, and those on the right 9 to 16.
TEST(WordExport, SpaltenFolgenAufeinander) {
  std::vector<TextZeile> seite{zeile("Eine Überschrift über beide Spalten hinweg", 50, 760, 10, 500)};
  std::string soll = "Eine Überschrift über beide Spalten hinweg";
  for (int i = 0; i < 8; ++i) {
    seite.push_back(zeile("links steht Zeile Nummer " + std::to_string(i), 50, 700 - i * 12));
    seite.push_back(zeile("rechts steht Zeile Nummer " + std::to_string(i), 300, 700 - i * 12));
  }
  const std::vector<TextZeile> folge = inLesefolge(seite);
  for (size_t i = 0; i < 8; ++i) {
    EXPECT_EQ(folge[i + 1].text, "links steht Zeile Nummer " + std::to_string(i));
    EXPECT_EQ(folge[i + 9].text, "rechts steht Zeile Nummer " + std::to_string(i));
  }
  // A narrow column beside the text: short lines, which the file has first.
  std::vector<TextZeile> mitRand;
  for (int i = 0; i < 6; ++i) mitRand.push_back(zeile("Punkt " + std::to_string(i), 50, 703 - i * 17, 10, 60));
  for (int i = 0; i < 8; ++i)
    mitRand.push_back(zeile("rechts steht Zeile Nummer " + std::to_string(i), 300, 700 - i * 12));
  EXPECT_EQ(inLesefolge(mitRand), mitRand);
  // Cells are read row by row.
  std::vector<TextZeile> tabelle;
  // This has the same geometry as the two columns above, eight lines at 50 and eight at 300. The
  // difference is in what they say: short names and amounts instead of running text. So the entry
  // after "Artikel 0" has to be its price, "0,50 €", and not "Artikel 1".
  for (int i = 0; i < 8; ++i) {
    tabelle.push_back(zeile("Artikel " + std::to_string(i), 50, 700 - i * 12));
    tabelle.push_back(zeile(std::to_string(i) + ",50 €", 300, 700 - i * 12));
  }
  EXPECT_EQ(inLesefolge(tabelle)[1].text, "0,50 €");
}

// A paper: its title page changes between the columns, and a table heads the right one.
TEST(WordExport, TabelleUeberEinerSpalte) {
  // The two authors stand side by side at the top. Below them the left column has 20 lines from
  // 700 down to 472. On the right, nine values in three rows of three, at 698, 684 and 670, come
  // before the text, which begins at 640. The table is therefore level with the left column but
  // belongs to the right one.
  std::vector<TextZeile> seite{zeile("Ada Muster", 100, 760, 10, 60), zeile("Ben Muster", 400, 760, 10, 60)};
  for (int i = 0; i < 20; ++i)
    seite.push_back(zeile("links steht die lange Zeile Nummer " + std::to_string(i), 50, 700 - i * 12));
  for (int i = 0; i < 9; ++i)
    seite.push_back(zeile("Wert " + std::to_string(i), 320 + i % 3 * 60, 698 - i / 3 * 14, 10, 30));
  for (int i = 0; i < 12; ++i)
    seite.push_back(zeile("rechts steht die lange Zeile Nummer " + std::to_string(i), 300, 640 - i * 13));
  const std::vector<TextZeile> folge = inLesefolge(seite);
  // Answers the index of the first line that begins with these words, or the size of the list when
  // there is none. The order that is checked: the last line of the left column, then the table
  // from "Wert 0" to "Wert 8", then the text on the right.
  const auto ort = [&](const std::string& anfang) {
    return std::ranges::find_if(folge, [&](const TextZeile& z) { return z.text.starts_with(anfang); }) - folge.begin();
  };
  EXPECT_GT(ort("Wert 0"), ort("links steht die lange Zeile Nummer 19"));
  EXPECT_GT(ort("rechts"), ort("Wert 8"));
}

TEST(WordExport, EinAbsatzBeginntMitEinemEinzug) {
  // All lines of the first three follow at a distance of 12, so only the indent tells the
  // paragraphs apart. The second line begins at 65 instead of 50 and opens a new one, and the
  // third, back at 50, continues it. After "1." the same indent means the opposite: a line at 65
  // hangs under the text of the list's entry and belongs to it.
  const std::vector<WordAbsatz> a = absaetzeBilden({zeile("Ein Satz füllt diese Zeile ganz und gar.", 50, 700, 10, 300),
                                                    zeile("Der nächste ist eingerückt und geht", 65, 688, 10, 285),
                                                    zeile("unten weiter.", 50, 676, 10, 300),
                                                    zeile("1. Ein Punkt einer Liste hat Sätze.", 50, 640, 10, 300),
                                                    zeile("Sie stehen unter dem ersten.", 65, 628, 10, 285)});
  const std::vector<WordAbsatz> soll{{"Ein Satz füllt diese Zeile ganz und gar."},
                                     {"Der nächste ist eingerückt und geht unten weiter."},
                                     {"1. Ein Punkt einer Liste hat Sätze. Sie stehen unter dem ersten."}};
  EXPECT_EQ(a, soll);
}

TEST(WordExport, TabellenBeginnenMitIhrerErstenZeile) {
  // From the heading to the last row the lines are 12 apart, so distance alone would make one
  // paragraph of everything. The sentence is 400 wide and ends with a colon, and the words of
  // "Klasse Vorher Nachher" stand with gaps of 12 between them. Each row has to become a paragraph
  // of its own. "2.1" and its title, also 12 apart, stay together.
  const std::vector<WordAbsatz> a = absaetzeBilden(
      {zeile("2.1", 50, 740, 10, 14), zeile("Ergebnisse der Klassen", 76, 740, 10, 110),
       zeile("Die folgende Tabelle nennt alle Werte, die gemessen wurden:", 50, 728, 10, 400),
       zeile("Klasse", 60, 716, 10, 30), zeile("Vorher", 102, 716, 10, 30), zeile("Nachher", 144, 716, 10, 36),
       zeile("7a", 60, 704, 10, 10), zeile("12,4", 112, 704, 10, 20), zeile("18,9", 160, 704, 10, 20)});
  const std::vector<WordAbsatz> soll{{"2.1 Ergebnisse der Klassen"},
                                     {"Die folgende Tabelle nennt alle Werte, die gemessen wurden:"},
                                     {"Klasse Vorher Nachher"},
                                     {"7a 12,4 18,9"}};
  EXPECT_EQ(a, soll);
}

TEST(WordExport, SpeisekartenUndNummernBehaltenIhreZeilen) {
  // The lines of the menu are centred: 270 to 330, 250 to 350, 150 to 450 and 255 to 345 all have
  // their middle at 300. Short dishes below each other must stay separate lines. Only the last one
  // is joined to the line before it, which was full and breaks off in the middle of the sentence.
  const std::vector<WordAbsatz> karte{
      {"Vorspeisen"}, {"Suppe mit Kernen"}, {"Rinderbraten in Rotwein mit Klößen, dazu ein kleiner gemischter Salat"}};
  EXPECT_EQ(absaetzeBilden({zeile("Vorspeisen", 270, 740, 10, 60), zeile("Suppe mit Kernen", 250, 728, 10, 100),
                            zeile("Rinderbraten in Rotwein mit Klößen, dazu ein kleiner", 150, 716, 10, 300),
                            zeile("gemischter Salat", 255, 704, 10, 90)}),
            karte);
  // The numbers end at 58 and their words begin at 62, as separate texts on one height. Each
  // number has to be joined with the words to its right, and the next number has to begin a new
  // paragraph although it follows at a distance of 12.
  const std::vector<WordAbsatz> liste{{"1. Begrüßung"}, {"2. Bericht"}};
  EXPECT_EQ(absaetzeBilden({zeile("1.", 50, 660, 10, 8), zeile("Begrüßung", 62, 660, 10, 60),
                            zeile("2.", 50, 648, 10, 8), zeile("Bericht", 62, 648, 10, 40)}),
            liste);
}

// A footnote's mark stands behind its word, the number of a sentence before it.
TEST(WordExport, HochgestellteZahlenBleibenAnIhremOrt) {
  // In the array of TJ, -800 at a size of 10 leaves a gap of 8 points, and the small sign lies in
  // it, 4 points above the baseline. The file has it behind the whole line, so its place must be
  // found from its position. The 7 belongs to "Karten" and follows without a blank. The 2 begins
  // the next sentence and therefore stands before "Er hat".
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 72 700 Td [(Karten) -800 (sind alt und)] TJ ET BT /F1 6 Tf 102 704 Td (7) Tj ET "
                "BT /F1 10 Tf 72 600 Td [(Ende.) -800 (Er hat)] TJ ET BT /F1 6 Tf 104.5 604 Td (2) Tj ET"}});
  const std::string text = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
  EXPECT_NE(text.find(">Karten7 sind alt und<"), std::string::npos) << text;
  EXPECT_NE(text.find(">Ende. 2Er hat<"), std::string::npos) << text;
  // Most programs end an object there.
  const Bytes geteilt =
      testPdf({{"BT /F1 10 Tf 72 700 Td (sagt der Mieter) Tj /F1 6 Tf 67 4 Td (1) Tj /F1 10 Tf 3.4 -4 Td ( in seinem "
                "Bericht.) Tj ET"}});
  // Here the small digit is written in the same text object, between the two halves of the
  // sentence. The step up by 4 and down by 4 again must break neither the line nor the word:
  // "Mieter1 in seinem Bericht." is read on, with the blank that the second half brings along.
  const std::string danach = teil(abwarten(pdfAlsWord(geteilt, "x")).daten, "word/document.xml");
  EXPECT_NE(danach.find(">sagt der Mieter1 in seinem Bericht.<"), std::string::npos) << danach;
}

// "3" is a text of its own at 500 and belongs to "1 Anfang" as its page number. Entries with
// leader dots end at their number, while the sentence below them is joined over two lines. "2.
// zwei am" is followed by "12. Mai", which looks like an entry of the list: since it does not
// continue the count after 2, it is the rest of the sentence.
TEST(WordExport, VerzeichnisseTabellenUndListenBehaltenIhreZeilen) {
  const std::vector<WordAbsatz> a = absaetzeBilden(
      {zeile("1 Anfang", 50, 700), zeile("3", 500, 700, 10, 5), zeile("1.1 Zweck . . . . . . 3", 50, 688),
       zeile("1.2 Ziel ........... xiv", 50, 676), zeile("Ein Satz, der", 50, 664), zeile("weitergeht", 50, 652),
       zeile("aus", 50, 620, 10, 20), zeile("Preis", 300, 620, 10, 20), zeile("ein", 50, 608, 10, 20),
       zeile("2,50", 300, 608, 10, 20), zeile("1. eins", 50, 580), zeile("2. zwei am", 50, 568),
       zeile("12. Mai", 50, 556), zeile("• Punkt", 50, 544)});
  const std::vector<WordAbsatz> soll{{"1 Anfang 3"},
                                     {"1.1 Zweck . . . . . . 3"},
                                     {"1.2 Ziel ........... xiv"},
                                     {"Ein Satz, der weitergeht"},
                                     {"aus Preis"},
                                     {"ein 2,50"},
                                     {"1. eins"},
                                     {"2. zwei am 12. Mai"},
                                     {"• Punkt"}};
  EXPECT_EQ(a, soll);
}

// The lines of the address are 90 and 70 wide and stay apart. In the letter, "beantworten; wir" is
// just as short, but it continues a line of 400 and runs on into the next one, so it must not end
// the paragraph. Behind the row of the sum, the sentence follows at the usual distance of 12 and
// still has to begin a paragraph.
TEST(WordExport, AnschriftenUndTabellenEnden) {
  const std::vector<WordAbsatz> a = absaetzeBilden(
      {zeile("Müller & Söhne GmbH", 50, 700, 10, 90), zeile("Königstraße 12", 50, 688, 10, 70),
       zeile("70173 Stuttgart", 50, 676, 10, 70), zeile("vielen Dank für Ihre Anfrage, die wir gern", 50, 640, 10, 400),
       zeile("beantworten; wir", 50, 628, 10, 90), zeile("schreiben bald.", 50, 616, 10, 60),
       zeile("Netto", 50, 580, 10, 40), zeile("4,00", 300, 580, 10, 20), zeile("Summe", 50, 568, 10, 40),
       zeile("5,00", 300, 568, 10, 20), zeile("Bitte überweisen Sie den Betrag bald.", 50, 556, 10, 300)});
  const std::vector<WordAbsatz> soll{{"Müller & Söhne GmbH"},
                                     {"Königstraße 12"},
                                     {"70173 Stuttgart"},
                                     {"vielen Dank für Ihre Anfrage, die wir gern beantworten; wir schreiben bald."},
                                     {"Netto 4,00"},
                                     {"Summe 5,00"},
                                     {"Bitte überweisen Sie den Betrag bald."}};
  EXPECT_EQ(a, soll);
}

// Turns the body of a Word file into plain lines: one for each paragraph, with a tab where the
// export has set one. The export writes such a tab as a text of one blank, a `<w:tab/>` and the
// next text; this whole sequence is replaced by one tab character before anything is cut, else a
// stray blank would remain.
std::string absaetzeText(const Bytes& word) {
  std::string aus;
  const std::string anfang = "<w:t xml:space=\"preserve\">",
                    inhalt =
                        ersetzt(teil(word, "word/document.xml"), "</w:t>" + anfang + " </w:t><w:tab/>" + anfang, "\t");
  for (const std::string& absatz : geteilt(inhalt, "</w:p>")) {
    // Cut at the opening tag, a piece begins with the words of a text. What comes before the first
    // one has no `</w:t>` and is left out. Entities are not resolved, so a test that looks for "&"
    // has to search for "&amp;".
    for (const std::string& lauf : geteilt(absatz, "<w:t xml:space=\"preserve\">"))
      if (const size_t ende = lauf.find("</w:t>"); ende != std::string::npos) aus += lauf.substr(0, ende);
    aus += "\n";
  }
  return aus;
}

// Columns of running text below a table that spans the page, and a date beside a letter's lines.
TEST(WordExport, SpaltenUnterEinerTabelle) {
  // Four columns of values at 50, 180, 310 and 440 reach over the page, and from 660 downwards
  // there are two columns of text at 50 and 310. The file writes these line by line, left and
  // right in turn. The second column of the text begins exactly where the third one of the table
  // does, which must not make the text a part of the table.
  std::string inhalt;
  const auto text = [&](double x, double y, const std::string& t) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) text(50 + c * 130, 750 - r * 14, "Wert " + std::to_string(10 * r + c));
  std::string links = "links", rechts = "rechts";
  for (int i = 0; i < 12; ++i) {
    const std::string n = std::to_string(i);
    text(50, 660 - i * 12, "links geht der Satz nun in Zeile " + n + (i % 3 ? " fort" : " weiter"));
    text(310, 660 - i * 12, "rechts geht ein Satz nun in Zeile " + n + (i % 3 ? " fort" : " weiter"));
  }
  const std::string word = absaetzeText(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten);
  EXPECT_NE(word.find("Wert 10\tWert 11\tWert 12\tWert 13\n"), std::string::npos) << word;
  EXPECT_NE(word.find("in Zeile 1 fort links geht"), std::string::npos) << word;
  EXPECT_LT(word.find("links geht der Satz nun in Zeile 11"), word.find("rechts geht ein Satz nun in Zeile 0")) << word;
}

// A programme: the heading of the right column stood above the left one.
TEST(WordExport, HeadingsSideBySideBelongToTheirColumns) {
  std::string page;
  const auto text = [&](double x, double y, const std::string& t) {
    page += "BT /F1 11 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  text(50, 700, "Akt 1"), text(310, 700, "Akt 2");
  for (int i = 0; i < 6; ++i) {
    text(50, 681 - i * 13, "links geht der Satz nun in Zeile " + std::to_string(i) + " weiter");
    text(310, 681 - i * 13, "rechts geht ein Satz nun in Zeile " + std::to_string(i) + " fort");
  }
  const std::string word = absaetzeText(abwarten(pdfAlsWord(testPdf({{page}}), "x")).daten);
  EXPECT_LT(word.find("Zeile 5 weiter"), word.find("Akt 2")) << word;
  EXPECT_LT(word.find("Akt 2"), word.find("rechts")) << word;
}

// A newsletter: the last words of a column stand alone at the top of the next one, and came before the first article.
TEST(WordExport, ColumnsAreReadAsThePageIs) {
  std::string page;
  const auto text = [&](int size, double x, double y, const std::string& t) {
    page += "BT /F1 " + std::to_string(size) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t +
            ") Tj ET ";
  };
  text(16, 220, 750, "Gemeindeblatt");
  text(11, 50, 700, "Feuerwehr");
  for (int i = 0; i < 12; ++i)
    text(10, 50, 681 - i * 12, "hier geht der Satz nun in Zeile " + std::to_string(i) + " und");
  text(10, 310, 700, "endet erst hier.");
  const std::string word = absaetzeText(abwarten(pdfAlsWord(testPdf({{page}}), "x")).daten);
  EXPECT_LT(word.find("Zeile 11"), word.find("endet erst")) << word;
}

// An index of names: the pages of one must not come to stand beside another, and the last entry of a column, lower than
// all others, is none of what follows.
TEST(WordExport, RegisterInSpalten) {
  // `soll` collects the texts in the order in which they are written, which is the order in which
  // people read the index. Three columns have ten entries of two lines each: the name at some
  // height, its further pages 10 points lower.
  std::string inhalt, soll;
  const auto text = [&](double x, double y, const std::string& t) {
    inhalt += "BT /F1 8 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
    soll += t + " ";
  };
  for (int c = 0; c < 3; ++c) {
    double y = 750;
    for (int i = 0; i < 10; ++i) {
      text(50 + c * 170, y, "Ott, Anna " + std::to_string(10 * c + i) + " born 3.4.1850, 12,");
      text(50 + c * 170, y - 10, std::to_string(20 + i) + ", 148, 203");
      y -= 24;
    }
    // After ten entries of 24 points, `y` is 750 - 240 = 510. The last lines of the other columns
    // are at 524, so this entry lies alone below all else, in the middle column. It must be read
    // at the end of that column and before the third one begins.
    if (c == 1) text(50 + c * 170, y, "Zander, Karl 7, 95");
  }
  std::string word = absaetzeText(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten);
  std::ranges::replace(word, '\n', ' ');
  // Paragraphs and tabs are thrown away and the words are compared as one long string. How the
  // entries are cut into lines is thus left open, but no word may be lost, doubled or moved.
  EXPECT_EQ(verbunden(woerter(word), " ") + " ", soll);
}

// A paper: the abstract stands across the page, right above the left column, and a table beside the running text.
TEST(WordExport, TabelleNebenLaufendemText) {
  // The abstract reaches over both columns and ends with a short line at 716. From 690 downwards
  // the left column has 20 lines, 50 to 230. At 260 stand five rows of a table, at the same
  // heights as the text on the left, and below them the text of the right column goes on to the
  // foot.
  std::string inhalt;
  const auto text = [&](double x, double y, const std::string& t) {
    inhalt += "BT /F1 9 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  const std::string halbe = "the uptake of nitrogen fell when moisture was";  // 180 wide
  for (int i = 0; i < 4; ++i) text(50, 760 - 11 * i, halbe + " low and rose again as soon as the roots had water near");
  text(50, 716, "them once more.");
  for (int i = 0; i < 20; ++i) text(50, 690 - 11 * i, i < 19 ? halbe : "left ends.");
  for (int i = 0; i < 5; ++i) {
    text(260, 690 - 11 * i, "Plot " + std::to_string(i));
    text(350, 690 - 11 * i, std::to_string(12 + i) + ".50");
    text(410, 690 - 11 * i, "0.0" + std::to_string(i + 1));
  }
  for (int i = 5; i < 20; ++i) text(260, 690 - 11 * i, i < 19 ? halbe : "right ends.");
  const Bytes pdf = testPdf({{inhalt}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const std::vector<WordAbsatz> absaetze = abwarten(sichtbareZeilen(dokument->pages()[0])).absaetze;
  // Four paragraphs are expected: the abstract, the left column as a whole, the table with its
  // five rows, and the rest of the right column. Were the table's rows read together with the
  // lines beside them, the left column would fall into pieces and the number would be higher.
  ASSERT_EQ(absaetze.size(), 4u);
  EXPECT_TRUE(absaetze[1].text.ends_with("left ends.")) << absaetze[1].text;
  EXPECT_EQ(absaetze[2].tabelle.size(), 5u);
  EXPECT_TRUE(absaetze[3].text.ends_with("right ends.")) << absaetze[3].text;
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // The sheet keeps the lines of the page: five of the abstract and 20 of the left column come
  // first, so the table begins in row 26. There "12.50" is the number 12.5 and "0.01" stays 0.01,
  // both in cells of their own beside "Plot 0".
  const std::string reihe = std::to_string(5 + 20 + 1);  // below the abstract and the left column
  for (const std::string& zelle :
       {"<c r=\"A" + reihe + "\" t=\"inlineStr\"><is><t xml:space=\"preserve\">Plot 0<",
        "<c r=\"B" + reihe + "\" s=\"5\"><v>12.5<", "<c r=\"C" + reihe + "\" s=\"5\"><v>0.01<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// The end of the last note in the left column stood behind the right one.
TEST(WordExport, FussnotenEinerSpalteBleibenGanz) {
  std::string inhalt;
  const auto text = [&](double x, double y, int groesse, const std::string& t) {
    inhalt += "BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t +
              ") Tj ET ";
  };
  const std::string halbe = "the uptake of nitrogen fell when moisture was";
  // The left column has 30 lines and the right one 12. Below the left one are two notes in a size
  // of 8: their numbers stand at 50 and their words at 61. The second note goes on in a line of
  // its own at 281, without a number.
  for (int i = 0; i < 30; ++i) text(50, 690 - 11 * i, 9, i < 29 ? halbe : "left ends.");
  text(50, 300, 8, "1");
  text(61, 300, 8, "City archive, box 4.");
  text(50, 290.5, 8, "2");
  text(61, 290.5, 8, "The data may be asked for at the library, which");
  text(61, 281, 8, "keeps a copy.");
  for (int i = 0; i < 12; ++i) text(260, 690 - 11 * i, 9, i < 11 ? halbe : "right ends.");
  const std::string alles = absaetzeText(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten);
  // The last line of the note lies far below the end of the right column. It still belongs to the
  // left one, so it has to be told before "right ends.". Sorting by height would bring it last.
  EXPECT_LT(alles.find("keeps a copy."), alles.find("right ends.")) << alles;
}

// A contract in two languages was told line by line, half in one and half in the other.
TEST(WordExport, KlauselnNebenIhrerUebersetzung) {
  // The page has the German text and its English translation side by side. Each clause must be
  // joined over its lines within its own language and stand as one paragraph, the translation
  // after the original: number 5 is the German clause on the term of the lease, number 7 the
  // English one. The count of 20 shows that no clause fell apart.
  const auto dokument =
      abwarten(PdfDocument::openData(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/zweisprachig.pdf")));
  const std::vector<WordAbsatz> absaetze = abwarten(sichtbareZeilen(dokument->pages()[0])).absaetze;
  std::string alle;
  for (const WordAbsatz& a : absaetze) alle += a.text + "\n";
  ASSERT_EQ(absaetze.size(), 20U) << alle;
  EXPECT_EQ(absaetze[5].text,
            "Das Mietverhältnis beginnt am 1. Oktober 2026 und endet am 30. September 2027, ohne dass es einer "
            "Kündigung bedarf.");
  EXPECT_EQ(absaetze[7].text,
            "The tenancy begins on 1 October 2026 and ends on 30 September 2027 without notice being required.");
}

// Only its column tells a debit from a credit.
TEST(WordExport, SollUndHaben) {
  // The rows are 26 apart, at 700, 674, 648 and 622. An amount stands at 300 or at 400, and empty
  // strings are not written, so nothing in the file says that a cell is empty: it has to be
  // concluded from the place of the others.
  std::string inhalt;
  int y = 700;
  for (const auto& [text, soll, haben] : {std::tuple("Zweck", "Soll", "Haben"),
                                          {"Miete und", "850,00", ""},
                                          {"Gehalt", "", "2.400,00"},
                                          {"Strom und", "92,50", ""}}) {
    for (const auto& [x, t] : {std::pair(72, text), {300, soll}, {400, haben}})
      if (*t) inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
    y -= 26;
  }
  // These second lines are written behind the whole table. "Garage" at 663 lies 11 below "Miete
  // und" at 674, and "Wasser" at 611 lies 11 below "Strom und" at 622: both belong into the cell
  // above them. "Bis bald!" at 571 is 51 points lower than the last row and no longer part of the
  // table.
  inhalt += "BT /F1 10 Tf 72 663 Td (Garage) Tj 0 -52 Td (Wasser) Tj 0 -40 Td (Bis bald!) Tj ET";
  std::string zellen;
  for (const std::string& t :
       geteilt(teil(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten, "word/document.xml"), "<")) {
    // Cut at "<", a piece that begins with "w:t " carries the words behind its ">". The end of a
    // cell becomes "|" and that of a row a line break. So an empty cell shows as two bars in a
    // row, and "Bis bald!" without a bar is a plain paragraph.
    if (t.starts_with("w:t ")) zellen += t.substr(t.find('>') + 1);
    if (t.starts_with("/w:tc>")) zellen += "|";
    if (t.starts_with("/w:tr>")) zellen += "\n";
  }
  EXPECT_EQ(zellen,
            "Zweck|Soll|Haben|\nMiete und Garage|850,00||\nGehalt||2.400,00|\nStrom und Wasser|92,50||\nBis bald!");
}

// Only its column tells a No from an abstention.
TEST(WordExport, Abstimmung) {
  // Four columns, 90 points apart from 72 on, with rows 14 apart. A member has one cross, and the
  // other cells are not written at all. "Breitenbacher" is the longest name and must not shift its
  // row.
  std::string inhalt, zellen;
  const std::vector<std::vector<const char*>> reihen{{"Mitglied", "Ja", "Nein", "Enth."},
                                                     {"Ott", "x", "", ""},
                                                     {"Voss", "", "", "x"},
                                                     {"Breitenbacher", "x", "", ""},
                                                     {"Summe", "2", "0", "1"}};
  for (size_t r = 0; r < reihen.size(); ++r)
    for (size_t i = 0; i < reihen[r].size(); ++i)
      if (*reihen[r][i])
        inhalt += "BT /F1 10 Tf " + std::to_string(72 + 90 * i) + " " + std::to_string(700 - 14 * r) + " Td (" +
                  reihen[r][i] + ") Tj ET ";
  for (const std::string& t :
       geteilt(teil(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten, "word/document.xml"), "<")) {
    if (t.starts_with("w:t ")) zellen += t.substr(t.find('>') + 1);
    if (t.starts_with("/w:tc>")) zellen += "|";
    if (t.starts_with("/w:tr>")) zellen += "\n";
  }
  // In the row of "Voss" three bars stand before the x: the cells for yes and no are empty and the
  // cross is below "Enth.". The row of "Ott" keeps its empty cells behind the cross as well. The
  // sum is a row like the others, since its numbers stand in the same columns.
  EXPECT_EQ(zellen, "Mitglied|Ja|Nein|Enth.|\nOtt|x|||\nVoss|||x|\nBreitenbacher|x|||\nSumme|2|0|1|\n");
}

// Boxes beside a list come after it; years beside the entries of a curriculum stay with these.
TEST(WordExport, NebenEinerListe) {
  // The list has five entries 20 points apart, from 700 to 620; \267 is the bullet in its own text
  // at 60, and the words begin at 80. Bullet and words have to be joined before anything beside
  // them is looked at.
  std::string liste;
  const auto text = [](double x, double y, const std::string& t) {
    return "BT /F1 14 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  for (int i = 0; i < 5; ++i)
    liste += text(60, 700 - 20 * i, "\267") + text(80, 700 - 20 * i, "Eintrag Nummer " + std::to_string(i));
  const auto word = [&](double erste) {
    const std::string daneben = text(400, erste, "Plus 12 %") + text(400, erste - 60, "Ziel erreicht");
    return absaetzeText(abwarten(pdfAlsWord(testPdf({{liste + daneben}}), "x")).daten);
  };
  // At 691 the text on the right stands between the first two entries, at 700 exactly on the line
  // of the first. In the first case it is a box of its own and comes after the whole list. In the
  // second it belongs to its entry, so "Plus" must come before "Nummer 1".
  const std::string kaesten = word(691), jahre = word(700);
  EXPECT_GT(kaesten.find("Plus"), kaesten.find("Nummer 4")) << kaesten;
  EXPECT_LT(jahre.find("Plus"), jahre.find("Nummer 1")) << jahre;
}

// Slides: what people praised must not come to stand below "Zu verbessern", nor the second line of a box behind others.
TEST(WordExport, ListenUndKaestenNebeneinander) {
  // The two expected pieces are searched as a whole, with their line breaks. So the order within
  // each list counts, that each entry is a line, and that the second list begins directly behind
  // the first. "92 %" right after the last entry shows where the box beside them has to come.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/folien_boxen.pdf");
  const std::string word = absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten);
  for (const char* soll : {"Gut gelungen\n• Übungen aus dem Alltag\n• Kleine Gruppen\n• Gutes Essen\n"
                           "Zu verbessern\n• Mehr Zeit für Fragen\n• Unterlagen vorab senden\n92 %",
                           "Anlass nennen\nBeobachtung schildern\nWirkung erklären\nWunsch äußern\n"})
    EXPECT_NE(word.find(soll), std::string::npos) << word;
}

// Word gets the paper and the language of the document, and is told what runs to the left.
TEST(WordExport, PapierSpracheUndSchreibrichtung) {
  // Page sizes are points in the PDF and twentieths of a point in Word: 792 * 20 = 15840 and 612 *
  // 20 = 12240. The first page is wider than high and must carry "landscape", the second one not.
  // The two sections have to come in the order of the pages.
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 72 500 Td (This is the lease of the house) Tj ET", "/MediaBox [0 0 792 612]"},
               {"BT /F1 12 Tf 72 500 Td (and that is the end of it) Tj ET", "/MediaBox [0 0 612 792]"}});
  const OfficeDatei word = abwarten(pdfAlsWord(pdf, "x"));
  const std::string text = teil(word.daten, "word/document.xml");
  EXPECT_LT(text.find("w:w=\"15840\" w:h=\"12240\" w:orient=\"landscape\""), text.find("w:w=\"12240\" w:h=\"15840\""));
  // The sentences of both pages are English. The styles of the file must therefore not name German
  // as the language, else Word would mark each word as a mistake.
  EXPECT_EQ(teil(word.daten, "word/styles.xml").find("de-DE"), std::string::npos);
}

// An address, a gap of one empty line, and two entries before which a square of 4 by 4 points is
// painted at 58. The squares are drawings and not letters. The lines are 14 apart and short, and
// each has to stay on its own; the empty text in the middle must add no words.
TEST(WordExport, AnschriftenUndGemaltePunkte) {
  const std::vector<std::string> zeilen{"14 Mill Lane",         "Bristol BS1 4QA",      "james@example.org", "",
                                        "Beginn: Oktober 2025", "Breite: 3,8 Kilometer"};
  std::string inhalt, soll;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const std::string y = std::to_string(700 - 14 * i);
    inhalt += "BT /F1 11 Tf 70 " + y + " Td (" + zeilen[i] + ") Tj ET " + (i > 3 ? "58 " + y + " 4 4 re f " : "");
    soll += zeilen[i].empty() ? "" : zeilen[i] + "\n";
  }
  // Only the beginning is compared, since the helper ends with further line breaks behind the last
  // paragraph. The painted squares must not show up as characters in front of "Beginn" and
  // "Breite" here, because `soll` has the words alone.
  EXPECT_TRUE(absaetzeText(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten).starts_with(soll));
}

// Two short lines below one another, 14 points apart, each ending with an amount. They look like a
// sentence that runs on, in particular as the second begins with a small letter. A line break has
// to remain between them, so that each amount stays with its label.
TEST(WordExport, SummenUntereinander) {
  const Bytes pdf = testPdf(
      {{"BT /F1 11 Tf 300 700 Td (Zwischensumme: 831,50 EUR) Tj 0 -14 Td (zzgl. 19 % MwSt.: 157,99 EUR) Tj ET"}});
  EXPECT_TRUE(absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten).starts_with("Zwischensumme: 831,50 EUR\nzzgl. "));
}

// The line is written in three pieces, and a bar of 52 by 0.7 points lies across the middle one,
// from 94 to 146 and 4 points above the baseline. The run with "500 EUR" has to be struck out. The
// new price behind it must not be, although the bar ends close before it.
TEST(WordExport, DurchgestrichenesBleibtEs) {
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 72 700 Td (Nur ) Tj (500 EUR) Tj ( 400 EUR) Tj ET 94 704 52 0.7 re f"}});
  const std::string text = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
  EXPECT_NE(text.find("<w:strike/></w:rPr><w:t xml:space=\"preserve\">500 EUR</w:t>"), std::string::npos) << text;
  EXPECT_EQ(text.find("<w:strike/></w:rPr><w:t xml:space=\"preserve\"> 400"), std::string::npos) << text;
}

// The frame runs from 72 to 472 and from 640 to 720, cut at 272 and at 680 into four cells.
// "Frist: zwei Wochen" stands in both upper cells, once written in two pieces and once in one. The
// right cell below has two prices, 49,90 at 666 and 39,90 at 652.
TEST(WordExport, DurchgestrichenesInZellen) {
  const std::string rahmen = "72 640 400 80 re S 272 640 m 272 720 l S 72 680 m 472 680 l S ",
                    worte =
                        "BT /F1 10 Tf 80 700 Td (Frist: ) Tj (zwei Wochen) Tj 200 0 Td (Frist: zwei Wochen) Tj "
                        "-200 -34 Td (Preis) Tj 200 0 Td (49,90) Tj 0 -14 Td (39,90) Tj ET ";
  // Answers the words that are struck out, with a bar behind each run. `strich` is set by the tag
  // `w:strike/>` and stays on until the end of the run, so texts of later runs do not count. In
  // passing it checks that the export has no doubts about the page.
  const auto gestrichenes = [&](const std::string& striche) {
    const OfficeDatei word = abwarten(pdfAlsWord(testPdf({{rahmen + worte + striche}}), "x"));
    EXPECT_EQ(word.zweifel, "");
    std::string aus;
    bool strich = false;
    for (const std::string& t : geteilt(teil(word.daten, "word/document.xml"), "<")) {
      strich = (strich || t == "w:strike/>") && t != "/w:r>";
      if (strich && t.starts_with("w:t ")) aus += t.substr(t.find('>') + 1) + "|";
    }
    return aus;
  };
  // The first bar lies from 105 to 165 at 703, over "zwei Wochen" in the left cell, and the second
  // from 280 to 305 at 669, over the upper price. The same words in the other cell and the lower
  // price must stay as they are. Nor may the cells' rules, which are strokes too, be taken for
  // such a line.
  EXPECT_EQ(gestrichenes("105 703 60 0.6 re f 280 669 25 0.6 re f"), "zwei Wochen|49,90|");
  EXPECT_EQ(gestrichenes(""), "");
  // Sheets and text files have no such line.
  const Bytes pdf = testPdf({{rahmen + worte}, {rahmen + worte + "105 703 60 0.6 re f"}});
  std::string excel, text;
  abwarten(pdfAlsExcel(pdf, {}, &excel));
  abwarten(seitenTexte(pdf, &text));
  // The bar is on the second page only, and the hint takes page indexes from zero, so {1} is
  // expected from both ways out. That the first page has the same words without a bar shows that
  // the hint follows the drawing.
  EXPECT_EQ(excel, gestrichenesHinweis({1}));
  EXPECT_EQ(text, gestrichenesHinweis({1}));
  // A hint that is there already is not added once more. The comparison goes by whole sentences:
  // "Seite 1" is contained in "Seite 12" as a piece of text, but it is another sentence and has to
  // be appended.
  EXPECT_EQ(verbundeneSaetze("Eins. Zwei", "Zwei"), "Eins. Zwei");
  EXPECT_EQ(verbundeneSaetze("Seite 12", "Seite 1"), "Seite 12. Seite 1");
}

TEST(WordExport, PunkteEinesGesetzes) {
  // Four lines at the same distance of 14: the opening words of a paragraph, the points a) and b),
  // and the rest of b). Each letter has to begin a new paragraph. The last line starts with a
  // capital, as a new one might, but "am" before it leaves the sentence open.
  const std::string text =
      teil(abwarten(pdfAlsWord(testPdf({{"BT /F1 11 Tf 14 TL 72 700 Td (\\(1\\) Wer nicht zahlt, der muss,) Tj T* "
                                         "(a\\) wenn er kann, oder) Tj T* (b\\) wenn er will, am) Tj T* "
                                         "(Montag zahlen.) Tj ET"}}),
                               "x"))
               .daten,
           "word/document.xml");
  EXPECT_NE(text.find(">a) wenn er kann, oder<"), std::string::npos) << text.substr(text.find("<w:body>"));
  EXPECT_NE(text.find(">b) wenn er will, am Montag zahlen.<"), std::string::npos);
}

// Names that only the page's own reading tells rightly.
TEST(WordExport, NamenInEigenwilligenSchriften) {
  // Fonts with 256 equal widths of 500, for codes 0 to 255. `eigene` points to the descriptor as
  // object 7, the one right behind the font, which is object 6 and is called F2 on the page.
  const std::string breiten =
      " /FirstChar 0 /LastChar 255 /Widths [" + ersetzt(std::string(256, 'x'), "x", "500 ") + "]";
  const std::string eigene = " /FontDescriptor 7 0 R >>";
  // Each case has the page's content, the extra objects and the name expected. In the first, code
  // 1 is a glyph named "f_f" and must become two letters. The second has a TrueType font that is
  // flagged as symbolic although its encoding is WinAnsi. The third draws its letters by Type 3
  // procedures with narrow widths. In the last two, wide letter spacing must not tear words, even
  // where one word is written in four pieces.
  const std::tuple<std::string, std::vector<std::string>, std::string> faelle[] = {
      {"BT /F2 12 Tf 50 100 Td (Ho\001mann) Tj ET",
       {"<< /Type /Font /Subtype /Type1 /BaseFont /Eigene /Encoding << /Differences [1 /f_f] >>" + breiten + eigene,
        "<< /Type /FontDescriptor /FontName /Eigene /Flags 32 >>"},
       "Hoffmann"},
      {"BT /F2 12 Tf 50 100 Td (B\344r caf\351) Tj ET",
       {"<< /Type /Font /Subtype /TrueType /BaseFont /Eigene /Encoding /WinAnsiEncoding" + breiten + eigene,
        "<< /Type /FontDescriptor /FontName /Eigene /Flags 4 >>"},
       "Bär café"},
      {"BT /F2 58 Tf 50 100 Td (Witte Wille) Tj ET",
       {"<< /Type /Font /Subtype /Type3 /FontBBox [0 -10 50 50] /FontMatrix [0.0042 0 0 0.0042 0 0] "
        "/FirstChar 32 /LastChar 116 /Widths [" +
            ersetzt(std::string(85, 'x'), "x", "12 ") +
            "] /Encoding << /Differences [32 /space 87 /W 101 /e 105 /i 108 /l 116 /t] >> "
            "/CharProcs << /space 8 0 R /W 7 0 R /e 7 0 R /i 7 0 R /l 7 0 R /t 7 0 R >> >>",
        strom("12 0 0 0 10 35 d1 1 0 8 35 re f"), strom("12 0 0 0 0 0 d1")},
       "Witte Wille"},
      {"BT /F2 12 Tf 6 Tc 50 100 Td (KATHARINA OTT) Tj ET",
       {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier >>"},
       "KATHARINA OTT"},
      {"BT /F2 18 Tf 4 Tc 50 100 Td (WAH) Tj ET BT /F2 18 Tf 4 Tc 104 100 Td (LVOR) Tj ET "
       "BT /F2 18 Tf 4 Tc 169 100 Td (SCH) Tj ET BT /F2 18 Tf 4 Tc 219 100 Td (LAG) Tj ET",
       {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"},
       "WAHLVORSCHLAG"},
  };
  for (const auto& [inhalt, objekte, soll] : faelle) {
    const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400] /Resources << /Font << /F2 6 0 R >> >>"}}, objekte);
    const std::string text = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
    // The name is searched between ">" and "<", so it has to be the whole text of a run. A letter
    // in a separate run, or a blank in "WAHLVORSCHLAG", makes the search fail.
    EXPECT_NE(text.find(">" + soll + "<"), std::string::npos) << soll << "\n" << text.substr(text.find("<w:body>"));
  }
}

// What was written on the lines of a paper form stands behind its label, once.
TEST(WordExport, AusgefuelltesStehtBeiSeinerLinie) {
  // The values are set in a size of 9, two points above the baseline of the labels, and lie on the
  // underscores. The second line has two labels, each with its own value, so it is not enough to
  // hang everything behind the line.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 700 Td (Name: ____________________) Tj ET BT /F1 10 Tf 50 670 Td (Telefon: "
                "____________________ Ort: ____________________) Tj ET BT /F1 9 Tf 90 702 Td (Ada) Tj ET "
                "BT /F1 9 Tf 100 672 Td (0171 2345678) Tj ET BT /F1 9 Tf 240 672 Td (Bautzen) Tj ET"}});
  const std::string word = absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten);
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  for (const char* wert : {"Ada", "0171 2345678", "Bautzen"}) {
    EXPECT_NE(word.find(wert), std::string::npos) << word;
    // First and last place are the same only if the value is there exactly once. This catches an
    // export that puts the word on its line and leaves it standing among the other texts as well.
    // Word and Excel are read separately and have to agree.
    EXPECT_EQ(word.find(wert), word.rfind(wert)) << word;
    EXPECT_NE(blatt.find(wert), std::string::npos) << blatt;
    EXPECT_EQ(blatt.find(wert), blatt.rfind(wert)) << blatt;
  }
  EXPECT_LT(word.find("Name:"), word.find("Ada")) << word;
  EXPECT_LT(word.find("Telefon:"), word.find("0171")) << word;
  EXPECT_LT(word.find("0171"), word.find("Ort:")) << word;
  EXPECT_LT(word.find("Ort:"), word.find("Bautzen")) << word;
}

// A sheet that is shown turned: its text runs upwards. A note at the side runs across it.
TEST(WordExport, TextQuerZumBlatt) {
  // The matrix 0 1 -1 0 turns the text by 90 degrees: it runs upwards, and the next line is
  // further to the right, at 100, 114 and 180. The first two are 14 apart and make one paragraph.
  // "Pos" and "Preis" share the line at 180. The note is written level, across all of them.
  const Bytes pdf = testPdf(
      {{"BT /F1 12 Tf 0 1 -1 0 100 50 Tm (Das ist der erste Absatz) Tj ET BT /F1 12 Tf 0 1 -1 0 114 50 Tm (und er geht "
        "weiter.) Tj ET BT /F1 12 Tf 0 1 -1 0 180 50 Tm (Pos) Tj ET BT /F1 12 Tf 0 1 -1 0 180 300 Tm (Preis) Tj ET "
        "BT /F1 12 Tf 20 90 Td (Randnotiz) Tj ET"}});
  const std::string text = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
  // The paragraph, then the row, then the note: the direction in which most of the page is written
  // leads, and what runs across it comes after. In the sheet the turned text has to arrive too, so
  // "Preis" is looked for there.
  const size_t absatz = text.find("Das ist der erste Absatz und er geht weiter.<"), notiz = text.find("Randnotiz<");
  EXPECT_LT(absatz, text.find("Pos<"));
  EXPECT_LT(text.find("Pos<"), notiz);
  EXPECT_NE(notiz, std::string::npos) << text;
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  EXPECT_NE(blatt.find("Preis"), std::string::npos);
}

TEST(WordExport, SeitenOhneTextSindBilder) {
  // The first page has text, the second only a red square. "&" and "<" have to be escaped in the
  // body, and "&" also in the title of the document's properties. The second page becomes a
  // picture, named by its relationship, and its file begins with FF D8, the mark of a JPEG.
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 72 700 Td (Hallo & <Welt>) Tj ET"}, {"1 0 0 rg 100 100 200 200 re f"}});
  const OfficeDatei word = abwarten(pdfAlsWord(pdf, "A & B"));
  EXPECT_TRUE(word.ohneBild.empty());
  const std::string text = teil(word.daten, "word/document.xml");
  EXPECT_NE(text.find("Hallo &amp; &lt;Welt&gt;"), std::string::npos);
  EXPECT_NE(text.find("r:embed=\"rIdBild1\""), std::string::npos);
  EXPECT_TRUE(teil(word.daten, "word/media/bild1.jpg").starts_with("\xFF\xD8"));
  EXPECT_NE(teil(word.daten, "docProps/core.xml").find("A &amp; B"), std::string::npos);

  // Slides are pictures of the pages here. Their ids in the presentation go on by one, with 257
  // for the second one, and each points to its relationship. The picture of page 2 must be there
  // and hold data.
  const OfficeDatei folien = abwarten(pdfAlsPowerPoint(pdf, "x"));
  EXPECT_NE(teil(folien.daten, "ppt/presentation.xml").find("id=\"257\" r:id=\"rIdFolie2\""), std::string::npos);
  EXPECT_FALSE(teil(folien.daten, "ppt/media/seite2.jpg").empty());
}

// A picture of the whole page, in two strips. Text recognition has left its words below it, and somebody has typed a
// comment onto it.
Bytes scan(const std::string& erkannt, const std::string& getippt) {
  // A grey picture of one pixel, written into the content itself and stretched by the matrix
  // before it. The strips cover 10 to 410 and 410 to 780, both from 10 to 590 across. Text mode 3
  // paints nothing, so the recognised words can be read but not seen; mode 0 makes the typed ones
  // visible again. Both arguments come behind the font, so they have to begin with a position.
  const std::string bild = " cm BI /W 1 /H 1 /CS /G /BPC 8 ID \xE0 EI Q ";
  return testPdf({{"q 580 0 0 400 10 10" + bild + "q 580 0 0 370 10 410" + bild + "BT 3 Tr /F1 10 Tf " + erkannt +
                   " ET BT 0 Tr /F1 12 Tf " + getippt + " ET"}});
}

TEST(WordExport, ScansBehaltenIhrBild) {
  // The recognised lines are 12 apart, so the first two are one paragraph, and "Gruss" 60 lower is
  // the next. `ort` moves on from find to find, which checks the order as well: first the page's
  // picture, then its words, and last the comment that was typed at the foot.
  const Bytes pdf =
      scan("72 700 Td (Erkannte Zeile) Tj 0 -12 Td (geht weiter.) Tj 0 -60 Td (Gruss) Tj", "300 50 Td (Notiz dazu) Tj");
  const OfficeDatei word = abwarten(pdfAlsWord(pdf, "x"));
  EXPECT_FALSE(teil(word.daten, "word/media/bild1.jpg").empty());
  const std::string text = teil(word.daten, "word/document.xml");
  size_t ort = 0;
  for (const char* stueck : {"rIdBild1", ">Erkannte Zeile geht weiter.<", ">Gruss<", ">Notiz dazu<"}) {
    ort = text.find(stueck, ort);
    EXPECT_NE(ort, std::string::npos) << stueck << "\n" << text;
  }
}

// Letterheads and merged pages are forms; a scan has its words below its picture, in sizes that are guessed. Both are
// laid out as if they stood on the page.
TEST(WordExport, AbsaetzeInFormenUndScans) {
  // %1 and %2 stand where a change of the font can be put in. Left empty, all lines have the size
  // 10; for a scan they alternate between 11 and 9, as guessed sizes do. The sentence has to be
  // joined over such a change, and the two lines of the address, 24 below, must stay apart in both
  // cases.
  const std::string text =
      "BT /F1 10 Tf 72 700 Td (Die Mehrheit der Mitglieder will im Juli ein Fest und) Tj %1 0 -12 Td (alle wollen beim "
      "Aufbau helfen, sagt der Vorstand.) Tj %2 0 -24 Td (14 Mill Lane) Tj %1 0 -12 Td (Bristol BS1 4QA) Tj ET";
  const auto mit = [&](const char* erste, const char* zweite) {
    return ersetzt(ersetzt(text, "%1", erste), "%2", zweite);
  };
  const std::string soll =
      "Die Mehrheit der Mitglieder will im Juli ein Fest und alle wollen beim Aufbau helfen, sagt der Vorstand.\n"
      "14 Mill Lane\nBristol BS1 4QA\n";
  const std::string form = mit("", "");
  // The whole text is in a form that the page draws once, shrunk to nine tenths and moved by 20.
  // Sizes and distances on the page are therefore 0.9 times those in the form, and the paragraphs
  // have to come out as if they were written directly.
  const Bytes inForm = testPdf(
      {{"q 0.9 0 0 0.9 20 20 cm /X Do Q", "/MediaBox [0 0 600 800] /Resources << /XObject << /X 6 0 R >> >>"}},
      {strom(form, "/Type /XObject /Subtype /Form /BBox [0 0 600 800] /Resources << /Font << /F1 3 0 R >> >>")});
  EXPECT_TRUE(absaetzeText(abwarten(pdfAlsWord(inForm, "x")).daten).starts_with(soll))
      << absaetzeText(abwarten(pdfAlsWord(inForm, "x")).daten);
  const std::string bild = "q 580 0 0 780 10 10 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \xE0 EI Q ";
  // Two kinds of scan: in the first the words are invisible above the picture, in the second they
  // are painted normally and the picture is laid over them afterwards. The picture may bring an
  // empty paragraph of its own, so the words are searched and not expected at the very beginning.
  for (const std::string& scan : {bild + "3 Tr " + mit("/F1 11 Tf", "/F1 9 Tf"), form + " " + bild}) {
    const std::string word =
        absaetzeText(abwarten(pdfAlsWord(testPdf({{scan, "/MediaBox [0 0 600 800]"}}), "x")).daten);
    EXPECT_NE(word.find(soll), std::string::npos) << word;
  }
}

// Minutes in columns: justified lines with wide gaps, and a scan that lies askew.
TEST(WordExport, WorteBleibenInIhrerFolge) {
  const auto text = [](const std::string& name) {
    // Reads a sample file, exports it to Word and joins the paragraphs by blanks. Where a
    // paragraph ends is left open in this way; the words and their order are what is checked.
    const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/" + name);
    return ersetzt(absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten), "\n", " ");
  };
  const auto wieOft = [](const std::string& text, std::string_view was) {
    int aus = 0;
    // The search goes on one character behind the last hit. A sentence counts only if it is whole:
    // one word from the column beside it in its middle, and the number falls short of the 3 or 2
    // expected.
    for (size_t i = text.find(was); i != text.npos; i = text.find(was, i + 1)) ++aus;
    return aus;
  };
  EXPECT_EQ(wieOft(text("blocksatz.pdf"), "keine Märchenstunde, das ist die Haushaltsrechnung."), 3);
  EXPECT_EQ(wieOft(text("scan_schief.pdf"), "obwohl die Fahrgastzahlen zwischen 2004 und 2008 um 23 Prozent"), 2);
}

// What a curriculum has in its side bar, and a letter beside the address, stands on lines of its own.
TEST(WordExport, WasDanebenStehtKommtDanach) {
  std::string inhalt;
  // Collects lines at one left edge with a fixed distance, and may be called several times before
  // `word` makes the page. That one takes the content by `std::exchange`, so the next part of the
  // test starts with an empty page.
  const auto zeilen = [&](int x, double y, double abstand, const std::vector<std::string>& texte) {
    for (const std::string& t : texte) {
      inhalt += " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET";
      y -= abstand;
    }
  };
  const auto word = [&] {
    return absaetzeText(abwarten(pdfAlsWord(testPdf({{std::exchange(inhalt, "")}}), "x")).daten);
  };
  const std::vector<std::string> leiste{"Marek Dabrowski", "Techniker", "Kontakt",  "Ring 115 a", "65185 Mainz",
                                        "Telefon 0611 55", "Sprachen",  "Polnisch", "Deutsch",    "Englisch"},
      haupt{"Profil",
            "Techniker mit elf Jahren Erfahrung in der Wartung von Anlagen und Aufzügen,",
            "der gern Verantwortung für Auszubildende übernimmt und sauber dokumentiert.",
            "Berufserfahrung",
            "Leiter der Instandhaltung, Mainz",
            "Planung der Wartung für 46 Anlagen und Einkauf von Ersatzteilen,",
            "dazu der Bereitschaftsdienst.",
            "Servicetechniker, Frankfurt",
            "Ausbildung",
            "Technikerschule, Wetzlar"};
  zeilen(60, 700, 15, leiste);
  zeilen(200, 703, 13, haupt);
  const std::string lebenslauf = word();
  EXPECT_LT(lebenslauf.find("Englisch"), lebenslauf.find("Profil")) << lebenslauf;
  // Now both have the same distance and the same first height, so each line of the bar has one of
  // the text exactly beside it. The ten pairs must still not be read as rows.
  zeilen(60, 700, 13, leiste);  // on the lines of the text beside it, like the rows of a table
  zeilen(200, 700, 13, haupt);
  const std::string buendig = word();
  EXPECT_LT(buendig.find("Englisch"), buendig.find("Profil")) << buendig;

  zeilen(60, 700, 13, {"Herrn", "Manfred Behrens", "Dorfstr. 17", "24214 Gettorf"});
  zeilen(330, 700, 10.5, {"Ihr Zeichen:", "Unser Zeichen:", "Telefon:", "Datum:"});
  zeilen(420, 700, 10.5, {"MB-204", "wa-0311", "0431 555 0114", "12. Januar 2027"});
  zeilen(60, 600, 13, {"Sehr geehrter Herr Behrens,"});
  const std::string brief = word();
  EXPECT_NE(brief.find("Herrn\nManfred Behrens\nDorfstr. 17\n24214 Gettorf\n"), std::string::npos) << brief;
}

// The longest cell of the last row has a line that no other one has: it stood behind the table.
TEST(WordExport, DieLetzteZeileEinerZelleBleibtInIhrerTabelle) {
  // Five lines, 12 apart, for three columns. The third line has a text in each column; the two
  // below it leave the first empty, and the last has words only in the middle one. An empty string
  // is not written, so "eigenen Archiv" stands alone on its height.
  const std::vector<std::array<const char*, 3>> reihen{{"Basis", "Plus", "Premium"},
                                                       {"eine Runde", "drei Runden", "ohne Grenze"},
                                                       {"nur PDF", "PDF und Word", "alle Formate"},
                                                       {"", "Fotos aus dem", "Fotos und Texte"},
                                                       {"", "eigenen Archiv", ""}};
  std::string inhalt;
  for (size_t r = 0; r < reihen.size(); ++r)
    for (size_t s = 0; s < 3; ++s)
      if (*reihen[r][s])
        inhalt += " BT /F1 10 Tf " + std::to_string(80 + 140 * s) + " " + std::to_string(700 - 12 * r) + " Td (" +
                  reihen[r][s] + ") Tj ET";
  const std::string xml = teil(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten, "word/document.xml");
  // The words have to come before the table's end tag. Were the last line taken for a paragraph
  // behind the table, it would stand after it.
  EXPECT_LT(xml.find("eigenen Archiv"), xml.find("</w:tbl>")) << xml;
}

TEST(WordExport, FehlendeFotosWerdenGemeldet) {
  // A page with one sentence and a square picture whose side is given in points. The same number
  // is used for both scales of the matrix.
  const auto mitFoto = [](int seite) {
    const std::string groesse = std::to_string(seite);
    return testPdf({{"BT /F1 12 Tf 72 700 Td (Der Text zum Foto) Tj ET q " + groesse + " 0 0 " + groesse +
                     " 72 300 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \xE0 EI Q"}});
  };
  // Word gets the text of such a page, and the picture does not come along. A side of 250 points
  // is a photo, which the user has to be told about by `ohneFotos`; 40 points are too small to be
  // worth a hint.
  EXPECT_TRUE(abwarten(pdfAlsWord(mitFoto(250), "x")).ohneFotos);
  EXPECT_FALSE(abwarten(pdfAlsWord(mitFoto(40), "x")).ohneFotos);  // a logo
}

TEST(ExcelExport, ScansNachIhremErkanntenText) {
  // The recognised words stand in two columns 200 points apart and in two rows, and "bezahlt" is
  // typed far below. "92,50" has to arrive as the number 92.5 in B2, and the typed word in the
  // same sheet.
  const Bytes pdf = scan("72 700 Td (Miete) Tj 200 0 Td (850,00) Tj -200 -14 Td (Strom) Tj 200 0 Td (92,50) Tj",
                         "72 50 Td (bezahlt) Tj");
  const std::string blatt = zellenVon(abwarten(gepruefteMappe(pdf)));
  for (const char* zelle :
       {"<c r=\"A1\" t=\"inlineStr\"><is><t xml:space=\"preserve\">Miete<", "<c r=\"B2\"><v>92.5</v></c>", ">bezahlt<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
  // A scan without any recognised or typed word gives nothing that could be put into cells. The
  // export has to say so by a `ZustandFehler` and not answer an empty workbook.
  EXPECT_THROW(abwarten(gepruefteMappe(scan("", ""))), ZustandFehler);
}

// Across the sheet, a row ends as high as the next one begins: each film got the takings of another. Some programs
// write the line askew, some each word level and a little higher than the one before.
TEST(ExcelExport, RowsOfScansThatLieAskew) {
  // The slopes are chosen against the distance of the rows. From 50 to 520 a slope of 0.025 makes
  // 0.025 * 470 = 11.75 points, and the rows are 12 apart: the amount at the right end of one row
  // stands nearly as high as the title of its neighbour.
  constexpr int REIHEN = 8;
  for (const auto& [neigung, wortweise] :
       {std::pair(-0.025, false), {-0.012, true}, {0.012, false}, {0.025, true}, {-0.025, true}}) {
    const auto zeile = [&](int x, int y, const std::string& text) {
      std::string aus;
      // With `wortweise` the matrix is level and only the starting height of each word follows the
      // slope; otherwise the whole text is one piece on a tilted baseline. `x` moves on by 5
      // points for each letter and the blank, a rough width that is enough to keep the words
      // apart.
      const double steigt = wortweise ? 0 : neigung;
      for (const std::string& t : wortweise ? geteilt(text, " ") : std::vector{text}) {
        aus += "1 " + std::to_string(steigt) + " " + std::to_string(-steigt) + " 1 " + std::to_string(x) + " " +
               std::to_string(y + neigung * x) + " Tm (" + t + " ) Tj ";
        x += 5 * int(t.size() + 1);
      }
      return aus;
    };
    std::string erkannt = zeile(50, 600, "Bitte zahlen Sie den Betrag von 1.284,00 Euro bis zum Ende des Monats");
    for (int i = 0; i < REIHEN; ++i)
      erkannt += zeile(50, 500 - 12 * i, "Der Film am Meer " + std::string(1, char('A' + i))) +
                 zeile(300, 500 - 12 * i, std::to_string(10 + i)) +
                 zeile(520, 500 - 12 * i, std::to_string(100 + i) + ",50");
    const std::string blatt = teil(abwarten(gepruefteMappe(scan(erkannt, ""))), "xl/worksheets/sheet1.xml");
    // The long sentence stands 100 points above the table and runs across its columns. It has to
    // stay one cell, although it has an amount in it and its words may lie at different heights.
    EXPECT_NE(blatt.find(">Bitte zahlen Sie den Betrag von 1.284,00 Euro bis zum Ende des Monats<"), blatt.npos)
        << blatt;
    for (int i = 0; i < REIHEN; ++i) {
      const size_t film = blatt.find("Meer " + std::string(1, char('A' + i)));
      ASSERT_NE(film, blatt.npos) << neigung << blatt;
      // From the film's letter to the end of its row: in there must be the film's own two numbers.
      // For film C, `i` is 2, and they are 12 and 102.5. Both names and numbers differ in each
      // row, so a shift by a single row is found.
      const std::string reihe = blatt.substr(film, blatt.find("</row>", film) - film);
      EXPECT_NE(reihe.find("<v>" + std::to_string(10 + i) + "</v>"), reihe.npos) << neigung << reihe;
      EXPECT_NE(reihe.find("<v>" + std::to_string(100 + i) + ".5</v>"), reihe.npos) << neigung << reihe;
    }
  }
}

// The second page draws itself twice, without end. The rest is exported, and the program lives.
TEST(WordExport, EineBoeseSeite) {
  // The hint is compared word by word, so the language has to be set first. The page in the middle
  // draws the form X, and X draws itself twice: each level doubles the work, and there is no last
  // one. On the page there is also a comment, which cannot be flattened into it.
  Sprache::einstellen("de");
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 72 700 Td (Vorher) Tj ET"},
               {"/X Do",
                "/MediaBox [0 0 300 400] /Resources << /XObject << /X 10 0 R >> >> /Annots [<< /Type /Annot /Subtype "
                "/FreeText /Rect [9 9 99 99] /Contents (Kommentar) >>]"},
               {"BT /F1 12 Tf 72 700 Td (Nachher) Tj ET"}},
              {strom("/X Do /X Do",
                     "/Type /XObject /Subtype /Form /BBox [0 0 300 400] /Resources << /XObject << /X 10 0 R >> >>")});
  std::string hinweis;
  const Bytes flach = abwarten(fuerTextExport(geoeffnet(pdf), &hinweis));
  // The page is named as people count, from one. Its neighbours are exported with their text, and
  // `ohneBild` lists the page for which no picture could be made either. That the test ends at all
  // is a part of what it checks.
  EXPECT_EQ(hinweis, "Ohne Kommentare und Formularwerte: Seite 2");
  const OfficeDatei word = abwarten(pdfAlsWord(flach, "x"));
  const std::string text = teil(word.daten, "word/document.xml");
  EXPECT_NE(text.find("Vorher"), std::string::npos);
  EXPECT_NE(text.find("Nachher"), std::string::npos);
  EXPECT_EQ(word.ohneBild, std::vector<int>{2});
}

// Guests fill in forms with programs that work out no totals. Theirs must not change on the way into a table.
TEST(TextExport, FormsSayWhatTheyShow) {
  // A widget of 12 by 12 points at height 700, with what the case needs in `eintraege`. Six pages'
  // worth of numbers is not needed here: the first extra object is 6, so the fields are 7, 8, 9
  // and 11 and their appearances 10 and 12.
  const auto feld = [](const std::string& eintraege, int x) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /DA (/F1 10 Tf 0 g) /Rect [" + std::to_string(x) + " 700 " +
           std::to_string(x + 12) + " 712] " + eintraege + " >>";
  };
  const std::string bild = " /AP << /N << /Bahn 10 0 R /Off 10 0 R >> >>";
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 66 702 Td (Bahn) Tj ET", "/MediaBox [0 0 600 800] /Annots [7 0 R 8 0 R 9 0 R 11 0 R]"}},
              {"null", feld("/FT /Btn /Ff 49152 /T (Anreise) /V /Bahn /AS /Bahn" + bild, 50),
               feld("/FT /Tx /T (Menge) /V (3)", 150),
               feld("/FT /Tx /T (Summe) /V (1) /AA << /C << /S /JavaScript /JS (AFSimple_Calculate\\(\"SUM\", "
                    "\"Menge\"\\);) >> >>",
                    250),
               strom("0 0 5 5 re f", "/Type /XObject /Subtype /Form /BBox [0 0 12 12]"),
               feld("/FT /Ch /T (Sprache) /Opt [(Polnisch) (Deutsch)] /AP << /N 12 0 R >>", 350),  // nothing was chosen
               strom("BT /F1 10 Tf 2 2 Td (Polnisch) Tj ET",
                     "/Type /XObject /Subtype /Form /BBox [0 0 90 12] /Resources << /Font << /F1 3 0 R >> >>")},
              "/AcroForm << /Fields [7 0 R 8 0 R 9 0 R 11 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
  const auto dokument = geoeffnet(pdf);
  // Makes sure that the file is the case meant: the third field has a calculation that adds up
  // "Menge". Without this, an unrecognised script would let the test pass for the wrong reason.
  ASSERT_TRUE(dokument->alleFelder()[2].second->berechnung);
  std::string text = abwarten(seitenTexte(abwarten(fuerTextExport(dokument)))).at(0);
  std::erase(text, ' ');
  // "Menge" holds 3 and "Summe" was saved with 1. The export tells 1, as the page shows, and does
  // not calculate anew. The choice field draws "Polnisch" but has no value, so it is left out.
  // Blanks are removed first, because the widths between the fields do not matter here.
  EXPECT_EQ(text, "☒Bahn31");
}

// As people get it; what word processors leave room with does not count.
std::string exportierterText(const std::shared_ptr<PdfBearbeitung>& dokument) {
  // Exports the first page the whole way: flattened, read, trimmed. Non-breaking blanks become
  // plain ones, and runs of blanks are shortened. One pass makes two of four blanks, so it is
  // repeated until no pair is left.
  std::string aus = ersetzt(getrimmt(abwarten(seitenTexte(abwarten(fuerTextExport(dokument)))).at(0)), "\u00A0", " ");
  while (aus.find("  ") != aus.npos) aus = ersetzt(aus, "  ", " ");
  return aus;
}

// With the typewriter, on this baseline.
void tippen(const std::shared_ptr<PdfBearbeitung>& dokument, double x, double y, const std::string& text,
            double groesse = 10) {
  // An annotation hangs from its upper edge, while tests think in baselines: 0.75 of the size is
  // added. At a size of 10 a baseline of 700 gives the point 707.5. The text always goes to the
  // first page.
  dokument->anmerkungHinzufuegen(
      0,
      neueAnmerkung(
          {.art = AnmerkungsArt::text, .punkte = {{x, y + 0.75 * groesse}}, .text = text, .schriftgroesse = groesse}));
}

// A word processor left room for the boxes with blanks, and the ticks stand in it: all of that is read once.
TEST(TextExport, TicksStandBeforeTheirAnswers) {
  // The file has its boxes as plain gaps in the line, and the marks stand in these. Each mark must
  // come before the answer on its right, and an answer without one keeps its place in the line:
  // "Auslandssemester" and "Lebenslauf" were not chosen.
  const auto dokument = geoeffnet(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/kreuze_writer.pdf"));
  const std::string text = exportierterText(dokument);
  for (const char* zeile :
       {"Ich beantrage: Auslandssemester X Abschlussarbeit Promotion\n", "Anlagen: ✔ Zeugnis ✔ Gutachten Lebenslauf\n"})
    EXPECT_NE(text.find(zeile), std::string::npos) << text;
  const std::string word = absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten);
  // In the Word file the same three answers are looked for one by one, since its tabs and runs of
  // blanks may differ from the plain text.
  for (const char* teil : {"X Abschlussarbeit", "✔ Zeugnis", "✔ Gutachten"})
    EXPECT_NE(word.find(teil), std::string::npos) << word;
}

TEST(TextExport, LargeFieldsBelowTheirLabels) {
  // "Bemerkung" stands at 150, 700 above a field of several lines that reaches from 640 to 696. On
  // the left are "Name" at 700 and "Ort" at 660, so the field lies beside both labels. Its text
  // belongs to the label above it.
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 56 700 Td (Name) Tj 0 -40 Td (Ort) Tj 94 40 Td (Bemerkung) Tj ET", "/Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 4096 /T (b) /V (bitte\\nanrufen) /Rect [150 640 299 696] "
       "/DA (/Helv 10 Tf 0 g) >>"},
      "/AcroForm << /Fields [6 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const std::string word = absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten);
  // A tab between "Ort" and the first line of the remark would make this the place where somebody
  // lives. Where else the remark goes is left open.
  EXPECT_EQ(word.find("Ort\tbitte"), word.npos) << word;
}

// Forms of many programs draw their crosses: the answers were missing in each copy, or read "ja X nein".
TEST(TextExport, DrawnCrossesAreAnswers) {
  // A check box of which both states are drawn by forms: object 8 has two crossing strokes, object
  // 9 is empty. So the page shows a cross without any letter that could be read, and the state has
  // to come from `/AS` and `/V`.
  const auto kaestchen = [](const std::string& name, const std::string& ort, bool an) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (" + name + ") /Rect [" + ort +
           "] /AP << /N << /Ja 8 0 R /Off 9 0 R >> >> " + (an ? "/V /Ja /AS /Ja >>" : "/V /Off /AS /Off >>");
  };
  const std::string form = "/Type /XObject /Subtype /Form /BBox [0 0 11 11]";
  // The labels begin at 115 and 175, and the second box reaches from 160 to 171. "ja, 2 Zeugen" is
  // long enough to run into that box, so its text and the second tick overlap. Even then the tick
  // belongs to "nein", the word behind the box.
  for (const std::string ja : {"ja", "ja, 2 Zeugen"}) {  // the longer one runs into the next box
    const auto dokument = geoeffnet(testPdf(
        {{"BT /F1 10 Tf 50 700 Td (Unfall) Tj 65 0 Td (" + ja + ") Tj 60 0 Td (nein) Tj ET", "/Annots [6 0 R 7 0 R]"}},
        {kaestchen("ja", "100 698 111 709", false), kaestchen("nein", "160 698 171 709", true),
         strom("1 w 2 2 m 9 9 l 2 9 m 9 2 l S", form), strom("", form)},
        "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 10 Tf 0 g) >>"));
    const Bytes pdf = abwarten(fuerTextExport(dokument));
    // The plain text and the Word file are held against the same line. Both boxes are told, the
    // empty one as well, each before its answer: a reader can see that "ja" was offered and not
    // chosen.
    for (const std::string& text :
         {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)})
      EXPECT_EQ(verbunden(woerter(text), " "), "Unfall ☐ " + ja + " ☒ nein");
  }
}

// The cross stood behind the title, which the file names first.
TEST(TextExport, BoxesStandBeforeTheirAnswersAlsoBesideOtherTexts) {
  const std::string feld = "<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /AP << /N << /Ja 8 0 R /Off 9 0 R >> >> ";
  const std::string form = "/Type /XObject /Subtype /Form /BBox [0 0 11 11]";
  // Title and subtitle stand on the left at 700 and 684, and the two answers at 376 on 702 and
  // 684, so the lines of both sides have nearly the same heights. The boxes reach from 360 to 371,
  // right before the answers. The second one has no `/V`, only the state `/Off`.
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 14 Tf 40 700 Td (Steuer) Tj /F1 8 Tf 0 -16 Td (Vordruck) Tj /F1 9 Tf 336 18 Td (Zusammen) Tj 0 -18 Td "
        "(Einzeln) Tj ET",
        "/Annots [6 0 R 7 0 R]"}},
      {feld + "/T (a) /Rect [360 700 371 711] /V /Ja /AS /Ja >>", feld + "/T (b) /Rect [360 682 371 693] /AS /Off >>",
       strom("1 w 2 2 m 9 9 l 2 9 m 9 2 l S", form), strom("", form)},
      "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const std::string text = exportierterText(dokument);
  // Each box has to stand directly before its word. Read by height and by the order in the file,
  // the title could come between them.
  EXPECT_NE(text.find("☒ Zusammen"), text.npos) << text;
  EXPECT_NE(text.find("☐ Einzeln"), text.npos) << text;
}

// "Mileage (0.30 / EUR)" stands half a line above and below the other headings: dates came behind the next ones, and
// amounts behind the table.
TEST(WordExport, AHeadingOfTwoLinesLeavesFilledInRowsWhole) {
  for (const double oben : {705.6, 700.0}) {  // in the middle of its cell, or at the top
    std::string inhalt = "BT /F1 10 Tf ";
    const auto wort = [&](double x, double y, const char* text) {
      inhalt += "1 0 0 1 " + zahlText(x) + " " + zahlText(y) + " Tm (" + text + ") Tj ";
    };
    for (const auto& [x, text] : {std::pair{50, "Datum"}, {120, "Zweck"}, {260, "Hotel"}, {330, "Summe"}})
      wort(x, 700, text);
    wort(190, oben, "Geld je");
    wort(190, oben - 11.2, "Strecke");
    const auto dokument = geoeffnet(testPdf({{inhalt + "ET"}}));
    // Two equal rows are typed, at 678 and 656, with a value for each of the five columns. The
    // column at 190 is the one whose heading has two lines, so its value is the one in danger.
    for (const int reihe : {1, 2})
      for (const auto& [x, text] :
           {std::pair{50, "3.1."}, {120, "Bahn"}, {190, "3,60"}, {260, "80,00"}, {330, "83,60"}})
        tippen(dokument, x, 700 - 22 * reihe, text);
    const std::string word =
        verbunden(woerter(absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten)), " ");
    // The end of the text has to be both rows, complete and from left to right. The heading before
    // them is not compared, as its two lines may be told in more than one way.
    EXPECT_TRUE(word.ends_with("3.1. Bahn 3,60 80,00 83,60 3.1. Bahn 3,60 80,00 83,60")) << word;
  }
}

// The balance stood below the expenses.
TEST(ExcelExport, HeadingsOfTwoLinesKeepTheirColumns) {
  // Lines are given here by their lower left corner and are 50 wide and 10 high. The printed words
  // are the first argument of `tabelleAusZeilen`, the typed values the second, each with its own
  // rectangle.
  const auto wort = [](const char* text, double x, double y) { return TextZeile{{x, y, x + 50, y + 10}, text}; };
  const auto wert = [&](const char* text, double x, double y) {
    return Getippt{.zeilen = {wort(text, x, y)}, .text = text};
  };
  const ZellenTabelle t = tabelleAusZeilen(
      {wort("Ausgaben", 100, 705.8), wort("Text", 20, 700), wort("Bestand", 180, 700), wort("in Euro", 100, 694.2)},
      {wert("Saal", 20, 670), wert("80,00", 100, 670), wert("20,00", 180, 670), wert("Bank", 20, 650),
       wert("90,00", 180, 650)});
  ASSERT_EQ(t.size(), 3u);
  // "Ausgaben" at 705.8 and "in Euro" at 694.2 belong to one cell, around the 700 of the other
  // headings. In the last row nothing was typed for the expenses: the cell stays empty and 90,00
  // remains below "Bestand". Of that typed cell only the end is compared.
  EXPECT_EQ(t[0], (std::vector<std::string>{"Text", "Ausgaben in Euro", "Bestand"}));
  EXPECT_TRUE(t[2].size() == 3 && t[2][1].empty() && t[2][2].ends_with("90,00"));
}

// Small ones were taken for lowered signs of the line: "Signature" came before "Place, date".
TEST(WordExport, LabelsBelowLinesStayInTheirOrder) {
  // Two lines to sign on at 475, and 10 points below them their labels in a size of 8, at 57 and
  // 312. Small letters right below larger ones look like lowered signs. They have to be read as a
  // line of their own, from left to right.
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 10.5 Tf 57 475 Td (__________________) Tj 255 0 Td (_____________________) Tj "
                          "/F1 8 Tf -255 -10 Td (Ort, Datum) Tj 255 0 Td (Unterschrift) Tj ET"}}));
  const std::string word = absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten);
  EXPECT_LT(word.find("Ort, Datum"), word.find("Unterschrift")) << word;
}

// Office programs write the answers of a choice behind all other text, and forms have whole choices in one cell: the
// crosses stood beside it, or behind another answer.
TEST(TextExport, CrossesOfAChoiceStayAtTheirAnswers) {
  const std::string feld = "<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /AP << /N << /Ja 8 0 R /Off 9 0 R >> >> ";
  const std::string form = "/Type /XObject /Subtype /Form /BBox [0 0 9 9]";
  // The same two boxes for both pages: the first from 108 to 117 and empty, the second from 168 to
  // 177 and ticked. Only the printed words around them change with the argument.
  const auto mit = [&](const std::string& inhalt) {
    return geoeffnet(testPdf(
        {{inhalt, "/Annots [6 0 R 7 0 R]"}},
        {feld + "/T (a) /Rect [108 695 117 704] /AS /Off >>", feld + "/T (b) /Rect [168 695 177 704] /V /Ja /AS /Ja >>",
         strom("1 w 2 2 m 7 7 l 2 7 m 7 2 l S", form), strom("", form)},
        "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  };
  // The words come in the file as labels first and answers last. "Wohnform" and the answers share
  // the height 696, while "Datum" is 40 lower. The answers are told behind the labels here, but
  // each with its box in front.
  EXPECT_EQ(
      exportierterText(mit("BT /F1 10 Tf 58 696 Td (Wohnform) Tj 0 -40 Td (Datum) Tj 62 40 Td (Mieter) Tj 60 0 Td "
                           "(Eigner) Tj ET")),
      "Wohnform\nDatum\n☐ Mieter ☒ Eigner");
  // Now the rows have drawn cells, and "Person", "Frau" and "Mann" are in the first one, from 50
  // to 240. The boxes between the words must not cut it: the whole choice has to be one cell, in
  // Excel as in Word, with the tick at "Mann". "<" at the end makes sure that nothing follows.
  const Bytes pdf = abwarten(fuerTextExport(mit(
      "50 690 190 20 re S 240 690 100 20 re S 50 670 190 20 re S 240 670 100 20 re S BT /F1 10 Tf 58 696 Td (Person) "
      "Tj 62 0 Td (Frau) Tj 60 0 Td (Mann) Tj 64 0 Td (Telefon) Tj -186 -20 Td (Name) Tj 186 0 Td (Ort) Tj ET")));
  for (const std::string& text : {teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml"),
                                  teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml")})
    EXPECT_NE(text.find("Person ☐ Frau ☒ Mann<"), text.npos) << text;
}

// A spreadsheet took "9,876" for not even ten, because all else on the page is German.
TEST(ExcelExport, FieldsWithEnglishNumbersInGermanForms) {
  // The format of these fields asks for no decimals and, by its second 0, for a comma between
  // thousands: the page would show "9,876". On a page whose other words are German, this reads as
  // nine and a fraction.
  Sprache::einstellen("de");
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 50 700 Td (Rente der Person) Tj 0 -30 Td (Anpassung) Tj ET", "/Annots [6 0 R 7 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /V (9876.4) /Rect [250 695 350 711] /AA << /F << /S "
       "/JavaScript /JS (AFNumber_Format\\(0, 0, 0, 0, \"\", true\\);) >> >> >>",
       "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (b) /V (1980) /Rect [250 665 350 681] /AA << /F << /S "
       "/JavaScript /JS (AFNumber_Format\\(0, 0, 0, 0, \"\", true\\);) >> >> >>"},
      "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const std::string text = exportierterText(dokument);
  // The export has to give the digits without a separator, so that no reading of commas can change
  // them. The 1980 in the other field looks like a year and must stay as it is, too.
  for (const char* zahl : {"9876", "1980"}) EXPECT_NE(text.find(zahl), text.npos) << text;
}

// What stands at the top of large fields came into a row above its label: headings are right above the first ones.
TEST(ExcelExport, FieldsOfATableBelongToTheLabelBesideThem) {
  std::string inhalt = "BT /F1 9 Tf 50 706 Td (Artikel) Tj 103 0 Td (Mo) Tj 40 0 Td (Di) Tj ET ", felder;
  std::vector<std::string> objekte;
  for (int i = 0; i < 4; ++i) {
    // Fields 0 and 1 are in the first row and 2 and 3 in the second, at 150 and 190. Each is 20
    // high with its lower edge at 680 or 658, and the label's baseline is 2 points above that
    // edge. The fields may have several lines, so their text hangs at the top, nearer to what
    // stands above than to the label beside it.
    const int unten = 680 - 22 * (i / 2), links = 150 + 40 * (i % 2);
    if (i % 2 == 0)
      inhalt += "BT /F1 9 Tf 50 " + std::to_string(unten + 2) + " Td (" + (i ? "Saft" : "Brot") + ") Tj ET ";
    objekte.push_back("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 4096 /T (f" + std::to_string(i) + ") /V (1" +
                      std::to_string(i) + ") /Rect [" + std::to_string(links) + " " + std::to_string(unten) + " " +
                      std::to_string(links + 38) + " " + std::to_string(unten + 20) + "] /DA (/Helv 9 Tf 0 g) >>");
    felder += std::to_string(6 + i) + " 0 R ";
  }
  const auto dokument = geoeffnet(testPdf({{inhalt, "/Annots [" + felder + "]"}}, objekte,
                                          "/AcroForm << /Fields [" + felder + "] /DA (/Helv 9 Tf 0 g) >>"));
  ZellenTabelle zellen = abwarten(excelblaetter(abwarten(fuerTextExport(dokument)))).at(0).zellen;
  // `marken` takes off the marks that typed values carry in the cells, so that plain strings can
  // be compared. The values are "1" and the field's number: "10" and "11" have to stand beside
  // "Brot", "12" and "13" beside "Saft", with the days as their headings.
  marken(zellen, false);
  EXPECT_EQ(zellen, (ZellenTabelle{{"Artikel", "Mo", "Di"}, {"Brot", "10", "11"}, {"Saft", "12", "13"}}));
}

// Ticks and names stood at the end of the page, in the order of the file.
TEST(TextExport, FormsThatOthersHaveFlattenedHaveTheirAnswersBesideTheLabels) {
  // There are no fields any more: the values are ordinary texts at the end of the file, in a size
  // of 9 and 2 points above the labels' baselines. "Ada" at 682 comes first there, although it
  // belongs to the second line.
  const auto dokument = geoeffnet(
      testPdf({{"BT /F1 10 Tf 50 700 Td (Name: __________ Ort: __________) Tj 0 -20 Td (Kind: __________) Tj 0 -20 Td "
                "(Unterschrift) Tj ET BT /F1 9 Tf 90 682 Td (Ada) Tj 0 20 Td (Jan Meier) Tj 80 0 Td (Halle) Tj ET"}}));
  // Each value is told between its label and the rest of the blank. The first line has two of
  // them, so they have to be put in at two places of one printed text. "Unterschrift" has no value
  // and stays alone.
  EXPECT_EQ(exportierterText(dokument),
            "Name: Jan Meier __________ Ort: Halle __________\nKind: Ada __________\nUnterschrift");
}

// Options and labels below each other read like one sentence, and all answers stood behind it.
TEST(WordExport, AnswersStayBesideTheirLines) {
  // The answers are checked by boxes from 72 to 80, and their words begin at 84. Below them are
  // two labels at 71; only the first has a field, which lies within a drawn cell from 137 to 201.
  const auto feld = [](const std::string& name, const std::string& ort, const std::string& mehr) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /T (" + name + ") /Rect [" + ort + "] " + mehr + " >>";
  };
  const std::string kreuz = "/FT /Btn /AP << /N << /Ja 9 0 R /Off 10 0 R >> >> ";
  const std::string form = "/Type /XObject /Subtype /Form /BBox [0 0 8 8]";
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 11 Tf 84 620 Td (gilt auch nach dem Tod) Tj 0 -23 Td (mit Online-Banking) Tj -13 -33 Td (Limit je Tag) "
        "Tj 0 -23 Td (Bemerkung) Tj ET 137 563 64 20 re S",
        "/MediaBox [0 0 600 800] /Annots [6 0 R 7 0 R 8 0 R]"}},
      {feld("tod", "72 620 80 628", kreuz + "/V /Ja /AS /Ja"),
       feld("netz", "72 597 80 605", kreuz + "/V /Off /AS /Off"),
       feld("limit", "138 564 200 582", "/FT /Tx /V (1.000) /DA (/Helv 8 Tf 0 g)"),
       strom("1 w 2 2 m 6 6 l 2 6 m 6 2 l S", form), strom("", form)},
      "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const std::string word = absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten);
  // Four lines at distances of 23 and 33 that could be read as one sentence. Each has to stay a
  // line with its own answer: the boxes before the words, the limit behind its label with a tab,
  // as it stands in a column of its own.
  EXPECT_EQ(getrimmt(word), "☒ gilt auch nach dem Tod\n☐ mit Online-Banking\nLimit je Tag\t1.000\nBemerkung");
}

// A spreadsheet had nothing of the second page, and 82 for the third one's "8,2": nobody was told.
TEST(ExcelExport, ScansAreTold) {
  const std::string bild = "q 595 0 0 842 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID \x80 EI Q";
  // The first page can be read, the second is a picture that covers it. The hint has to name page
  // 2, and the blank before the digit keeps it from being found as part of a longer number.
  const Bytes pdf = testPdf({{"BT /F1 10 Tf 50 700 Td (Preis 192,00) Tj ET"}, {bild}});
  EXPECT_NE(abwarten(gescanntesHinweis(pdf)).find(" 2"), std::string::npos);
  // Here the picture has recognised words, "CRP 82". They can be exported, but recognition may
  // have lost a comma, so the page is named as well. A page of real text gives an empty hint,
  // which callers can take as nothing to say.
  EXPECT_NE(abwarten(gescanntesHinweis(testPdf({{bild + " BT 3 Tr /F1 10 Tf 50 700 Td (CRP 82) Tj ET"}}))).find(" 1"),
            std::string::npos);
  EXPECT_EQ(abwarten(gescanntesHinweis(testPdf({{"BT /F1 10 Tf 50 700 Td (Preis 192,00) Tj ET"}}))), "");
}

// "Summe" stood there without its amount.
TEST(ExcelExport, FontsThatDoNotTellTheirLettersAreTold) {
  std::string zahlen;
  // 30 times the same code of four hexadecimal digits. The font maps codes to glyphs by identity
  // and has no table that would name the letters, so the page shows signs of which nobody can tell
  // the text.
  for (int i = 0; i < 30; ++i) zahlen += "0017";
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 50 700 Td (Summe) Tj /F2 10 Tf 90 0 Td <" + zahlen + "> Tj ET",
        "/MediaBox [0 0 600 800] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type0 /BaseFont /AAAAAA+Werk /Encoding /Identity-H /DescendantFonts [7 0 R] >>",
       "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /AAAAAA+Werk /CIDToGIDMap /Identity "
       "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>"}));
  std::string hinweis;
  abwarten(fuerTextExport(dokument, &hinweis));
  // The word "Summe" can be read and its amount cannot. The export must not pass this over: the
  // hint has to name the page.
  EXPECT_NE(hinweis.find("Seite 1"), std::string::npos) << hinweis;
}

// The words no longer hold, and the copy would say them all the same.
TEST(TextExport, StruckOutWordsAreTold) {
  const auto dokument = geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td (Preis 192,00) Tj ET"}}));
  std::string hinweis;
  // Three times the same variable: first the page is plain and the hint is empty, then a
  // strike-out annotation lies over the amount, from 80 to 120. The hint then has to speak of it.
  abwarten(fuerTextExport(dokument, &hinweis));
  EXPECT_EQ(hinweis, "");
  dokument->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::durchstreichen, .punkte = {{80, 698}, {120, 710}}}));
  abwarten(fuerTextExport(dokument, &hinweis));
  EXPECT_NE(hinweis.find("Durchgestrichenes"), hinweis.npos) << hinweis;
  // Without comments the annotation is not flattened into the copy, so there is nothing to tell.
  // That the string is empty afterwards also shows that the function sets it anew and does not add
  // to what a caller passes in.
  abwarten(fuerTextExport(dokument, &hinweis, {.ohneKommentare = true}));
  EXPECT_EQ(hinweis, "");
}

// Fields of office programs stand half a line higher than their labels: each name was told below the label before.
TEST(TextExport, RaisedFieldsStandBehindTheirLabels) {
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 11 Tf 50 700 Td (Kind 1:) Tj 0 -30 Td (Kind 2:) Tj 150 0 Td (Jahrgang:) Tj ET",
                          "/MediaBox [0 0 600 800]"}}));
  // The labels are at 700 and 670, the names 7 points above them at 707 and 677. The rows are 30
  // apart, so each name is still nearer to its own label. The second row has two labels with a
  // value each, and these must alternate.
  tippen(dokument, 100, 707, "Ada");
  tippen(dokument, 100, 677, "Berta");
  tippen(dokument, 260, 677, "2016");
  EXPECT_EQ(exportierterText(dokument), "Kind 1: Ada\nKind 2: Berta Jahrgang: 2016");
}

// "[ ] yes X [ ] no" would say yes. All ways out tell the same.
TEST(TextExport, TicksOnPrintedBoxesCrossThem) {
  // In ZapfDingbats the letter "q" is a printed box, ❑. The boxes stand at 50 and 82, the words at
  // 62 and 94. This is the order when the file writes all words first; the other content changes
  // the font between box and word.
  const std::string worte = "/F1 10 Tf 62 700 Td (ja) Tj 32 0 Td (nein) Tj ";
  for (const bool danach : {false, true}) {  // office programs write the boxes behind all words
    const std::string inhalt = danach ? "BT " + worte + "ET BT /F2 10 Tf 50 700 Td (q) Tj 32 0 Td (q) Tj ET"
                                      : "BT /F2 10 Tf 50 700 Td (q) Tj /F1 10 Tf 12 0 Td (ja) Tj /F2 10 Tf 20 0 Td "
                                        "(q) Tj /F1 10 Tf 12 0 Td (nein) Tj ET";
    // This page needs a second font and is therefore built from its own objects: catalogue, pages,
    // page, content and the two fonts, numbered in this order from 1.
    const auto dokument = geoeffnet(pdfAusObjekten(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 600 800] /Contents 4 0 R /Resources << /Font << /F1 5 0 R /F2 6 "
         "0 R >> >> >>",
         strom(inhalt), "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
         "<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"}));
    tippen(dokument, 83, 700, "X");
    // The typed X at 83 lies on the second box. Instead of both signs one crossed box is told, and
    // the first one stays the sign that is printed. Word and Excel must have the same pairs,
    // whichever order the file has.
    EXPECT_EQ(exportierterText(dokument), "❑ ja ☒ nein");
    const Bytes pdf = abwarten(fuerTextExport(dokument));
    const std::string word = absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten),
                      excel = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
    for (const char* antwort : {"❑ ja", "☒ nein"}) {
      EXPECT_NE(word.find(antwort), word.npos) << word;
      EXPECT_NE(excel.find(antwort), excel.npos) << excel;
    }
  }
}

// At the end of the line the cross would be another answer.
TEST(TextExport, CrossesStandOnTheirPrintedBox) {
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 50 700 Td (Kastriert: o ja o nein Geimpft: o ja o nein) Tj ET", "/MediaBox [0 0 600 800]"}}));
  // The "boxes" are the letter "o" within one printed text. The cross, in a size of 12 at 94, lies
  // near the first "o" behind "Kastriert:". It cannot replace a letter, so it is put into the line
  // right before that one, and the other three choices stay as printed.
  tippen(dokument, 94, 699, "X", 12);
  EXPECT_EQ(exportierterText(dokument), "Kastriert: X o ja o nein Geimpft: o ja o nein");
}

// Values stand a little higher than their labels, and below them a table has columns of its own.
TEST(TextExport, LabelsOfFormsStayBeforeTheirValues) {
  std::string inhalt;
  const auto wort = [&](int x, int y, const char* text, int groesse = 10) {
    inhalt += " BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
              text + ") Tj ET";
  };
  // Four rows have two labels, at 40 and at 375, and one row at 632 has four labels with short
  // gaps. Below that follows the table at 588 with columns at 43, 263, 343 and 453. None of these
  // agree with the labels above them, except by chance.
  for (const auto& [y, label] : {std::pair{752, "Mieter"}, {730, "Ort"}, {708, "Nummer"}, {686, "IBAN"}})
    wort(40, y, label), wort(375, y, "Fahrzeug");
  for (const auto& [x, label] : {std::pair{40, "Abholung am"}, {240, "um"}, {340, "Zurueck am"}, {495, "um"}})
    wort(x, 632, label);
  for (const auto& [x, label] : {std::pair{43, "Leistung"}, {263, "Anzahl"}, {343, "Einzelpreis"}, {453, "Betrag"}})
    wort(x, 588, label);
  for (const int y : {568, 548, 528}) wort(43, y, "Miete je Tag");
  const auto dokument = geoeffnet(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}));
  const auto wert = [&](int x, int y, const char* text) { tippen(dokument, x, y, text); };
  // All values stand one or two points higher than their printed row. "9" at 264 is close to the
  // column "Anzahl" at 263, and "9:15" at 514 close to the amounts at 518: columns of the table
  // must not draw them away.
  for (const int y : {754, 732, 710, 688}) wert(143, y, "12 Leipzig"), wert(443, y, "L-NR 12");
  wert(143, 634, "10.5.27"), wert(264, 634, "9"), wert(418, 634, "11.5.27"), wert(514, 634, "9:15");
  for (const int y : {569, 549, 529}) wert(264, y, "1"), wert(344, y, "49,00"), wert(518, y, "49,00");
  const std::string text = exportierterText(dokument);
  // The row with four labels is the hard one. Each value has to follow its own label, and "um" is
  // there twice, so a wrong order would exchange the hours of the two days.
  EXPECT_NE(text.find("Abholung am 10.5.27 um 9 Zurueck am 11.5.27 um 9:15"), std::string::npos) << text;
}

// Some programs set their fields half a line above the labels: values got a line of their own, apart from these.
TEST(TextExport, FieldsStandAboveTheirLabels) {
  const auto dokument = geoeffnet(
      testPdf({{"BT /F1 10 Tf 57 560 Td (Anreise) Tj 0 -44 Td (Platz Nr.) Tj 78 0 Td (Kennzeichen) Tj -78 -53 Td "
                "(Erwachsene) Tj 94 0 Td (Kinder) Tj ET",
                "/MediaBox [0 0 600 800]"}}));
  // "Anreise" is at 560 and its date at 545, so this value is 15 lower. The others are 6.2 above
  // their labels: 522.2 to 516 and 469.2 to 463. The same page thus has values below and above the
  // labels.
  tippen(dokument, 62, 545, "7.7.26"), tippen(dokument, 101, 522.2, "23"), tippen(dokument, 195, 522.2, "ZS 44");
  tippen(dokument, 116, 469.2, "2"), tippen(dokument, 185, 469.2, "1");
  // The date becomes a line of its own. For the raised ones, a distance of 6.2 is still the same
  // row, with label and value in turn. Two lines of values before two lines of labels would be the
  // wrong reading.
  EXPECT_EQ(exportierterText(dokument), "Anreise\n7.7.26\nPlatz Nr. 23 Kennzeichen ZS 44\nErwachsene 2 Kinder 1");
}

// Each answer was told before its label: the second one looked like that of the first.
TEST(TextExport, LargeFieldsWithTheirLabelsAtTheFoot) {
  const auto feld = [](const std::string& name, const std::string& wert, const std::string& ort) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 4096 /T (" + name + ") /V (" + wert + ") /Rect [" + ort +
           "] /DA (/Helv 10 Tf 0 g) >>";
  };
  // The labels are at 700, 646 and 592, and each field reaches from just below that height to 47
  // points above it. Fields of several lines fill from the top. So "Nuss" stands near 693, next to
  // "Name" at 700 and far above its own label "Allergien".
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 10 Tf 56 700 Td (Name) Tj 0 -54 Td (Allergien) Tj 0 -54 Td (Medikamente) Tj ET",
                          "/Annots [6 0 R 7 0 R 8 0 R]"}},
                        {feld("a", "Ada", "125 700 299 718"), feld("b", "Nuss\\nPollen", "125 645 299 693"),
                         feld("c", "keine", "125 591 299 639")},
                        "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  // Both ways out are compared as words in a row: label, value, label, value. The two lines "Nuss"
  // and "Pollen" have to stay together behind their label, though one of them is level with almost
  // nothing.
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  for (const std::string& text : {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)})
    EXPECT_EQ(verbunden(woerter(text), " "), "Name Ada Allergien Nuss Pollen Medikamente keine");
}

// A list of keys: how many there are stood below their number, in a row without a name.
TEST(TextExport, TallFieldsOfARowStayTogether) {
  const auto feld = [](const std::string& name, const std::string& wert, const std::string& ort) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (" + name + ") /V (" + wert + ") /Rect [" + ort +
           "] /DA (/Helv 12 Tf 0 g) >>";
  };
  // The headings stand at 587, "Tor" at 553 and "Keller" at 519. The fields reach from 531 to 563,
  // so their middle, 547, is somewhat below the label. Both have the same height and belong to one
  // row.
  const auto dokument = geoeffnet(
      testPdf({{"BT /F1 10 Tf 59 587 Td (Ort) Tj 63 0 Td (Nummer) Tj 46 0 Td (Anzahl) Tj -109 -34 Td (Tor) Tj 0 -34 Td "
                "(Keller) Tj ET",
                "/Annots [6 0 R 7 0 R]"}},
              {feld("a", "4711", "121 531 164 563"), feld("b", "3", "166 531 202 563")},
              "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const std::string text = exportierterText(dokument);
  // Number and count have to follow "Tor" on one line. "Keller" has no values, and none may be
  // moved to it from the row above.
  EXPECT_NE(text.find("Tor 4711 3"), text.npos) << text;
}

// Day, month and year have boxes of their own: they read "0 3", and two of them stood beside the title in Word.
TEST(TextExport, DatesInBoxesStayTogether) {
  // The flag 16777216 makes a comb: the field is divided into as many boxes as `MaxLen` says, here
  // as many as the value has characters. In 40 points for "03" the digits stand 20 apart, and in
  // 220 points for eleven digits as well.
  const auto kamm = [](const std::string& name, const std::string& wert, const std::string& ort) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 16777216 /MaxLen " + std::to_string(wert.size()) +
           " /T (" + name + ") /V (" + wert + ") /Rect [" + ort + "] /DA (/Helv 10 Tf 0 g) >>";
  };
  const auto dokument = geoeffnet(
      testPdf({{"BT /F1 13 Tf 40 800 Td (Antrag auf Wohnungsbaupraemie 2026) Tj /F1 8 Tf 420 0 Td (Vordruck 12) Tj "
                "-420 -50 Td (Steuernummer) Tj 260 0 Td (Geburtsdatum) Tj ET",
                "/MediaBox [0 0 595 842] /Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
              {kamm("n", "12345678901", "40 730 260 745"), kamm("t", "03", "300 730 340 745"),
               kamm("m", "11", "345 730 385 745"), kamm("j", "1985", "390 730 470 745")},
              "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R 9 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  const auto absaetze = abwarten(abwarten(Textkopie::oeffnen(pdf)).zeilen(0)).absaetze;
  // Read as Word would get it: the title and the form's number are one line with a tab. None of
  // the boxes from 50 points lower may be drawn into it.
  ASSERT_FALSE(absaetze.empty());
  EXPECT_EQ(absaetze[0].text, "Antrag auf Wohnungsbaupraemie 2026\tVordruck 12");
  const std::string text = verbunden(woerter(abwarten(seitenTexte(pdf)).at(0)), " ");
  // Each comb is one word again: the tax number, the day, the month, the year. They follow the
  // label "Geburtsdatum", since both labels share one line and all values the next. Blanks between
  // digits would show here as "0 3".
  EXPECT_NE(text.find("Geburtsdatum 12345678901 03 11 1985"), text.npos) << text;
}

// Headings in the middle of their columns, values at the left: these came below the heading before, or a label behind.
TEST(Getipptes, ValuesStandBelowTheirHeadingsAndBehindTheirLabels) {
  const auto mit = [](const ZellenTabelle& tabelle, const std::vector<std::vector<double>>& links,
                      const std::vector<std::pair<PdfPunkt, std::string>>& werte) {
    constexpr double BUCHSTABE = 5, HOCH = 10;
    std::vector<std::vector<PdfRechteck>> orte;
    for (size_t r = 0; r < tabelle.size(); ++r) {
      orte.emplace_back();
      for (size_t c = 0; c < tabelle[r].size(); ++c) {
        const double x = links[r][c], y = 700 - 30.0 * double(r);
        orte.back().push_back({x, y, x + BUCHSTABE * double(tabelle[r][c].size()), y + HOCH});
      }
    }
    GetippteTexte getippt;
    for (const auto& [p, wert] : werte)
      getippt.push_back(
          {.zeilen = {{{p.x, p.y, p.x + BUCHSTABE * double(wert.size()), p.y + HOCH}, wert}}, .text = wert});
    ZellenTabelle aus = mitGetipptem(tabelle, orte, getippt);
    marken(aus, false);
    return aus;
  };
  // The headings are centred in their columns and the values begin further left: "ab" lies from
  // 190 to 200, "14:12" from 161 to 186, behind "Fahrzeug", which ends at 116. No value overlaps
  // its heading. Each has to go to the one at its right and not to the one before, and "14:15" in
  // the last row to the same column as "14:12".
  EXPECT_EQ(mit({{"Fahrzeug", "ab", "an", "km"}, {"LF 10"}, {"MTW"}}, {{76, 190, 284, 475}, {58}, {58}},
                {{{161, 670}, "14:12"}, {{254, 670}, "14:19"}, {{460, 670}, "12"}, {{161, 640}, "14:15"}}),
            (ZellenTabelle{{"Fahrzeug", "ab", "an", "km"}, {"LF 10", "14:12", "14:19", "12"}, {"MTW", "14:15"}}));
  // One person has no wage, and the other one no rent: their columns are told by all that stands there.
  EXPECT_EQ(mit({{"Miete"}, {"Lohn"}}, {{50}, {50}}, {{{100, 700}, "980"}, {{200, 700}, "120"}, {{205, 670}, "50"}}),
            (ZellenTabelle{{"Miete", "980", "120"}, {"Lohn", "", "50"}}));
  // The title has 58 letters and so reaches from 40 to 330, right over "1. Person" at 221. It must
  // not define a column. "0,00" at 398 stands alone in its row; 2.010,00 at 378 in the row above
  // tells that this is the second person, so the cell before it stays empty.
  EXPECT_EQ(mit({{"Antrag auf ein Darlehen der Bausparkasse fuer Haus und Hof", "", "", "Blatt 2"},
                 {"", "1. Person", "2. Person"},
                 {"Lohn"},
                 {"Rente"}},
                {{40, 0, 0, 500}, {0, 221, 330}, {40}, {40}},
                {{{261, 640}, "2.845,60"}, {{378, 640}, "2.010,00"}, {{398, 610}, "0,00"}}),
            (ZellenTabelle{{"Antrag auf ein Darlehen der Bausparkasse fuer Haus und Hof", "", "", "Blatt 2"},
                           {"", "1. Person", "2. Person"},
                           {"Lohn", "2.845,60", "2.010,00"},
                           {"Rente", "", "0,00"}}));
  // Two labels in one line, and below them a long sentence that passes under both. "Becker" goes
  // behind "Name:" and "Emma" behind "Vorname:", each in a new column. The sentence has nothing to
  // its right there, so its row gets an empty cell before "Euro".
  EXPECT_EQ(mit({{"Name:", "Vorname:"}, {"Ich zahle den Beitrag fuer diesen Kurs von", "Euro"}}, {{57, 250}, {57, 300}},
                {{{100, 700}, "Becker"}, {{295, 700}, "Emma"}}),
            (ZellenTabelle{{"Name:", "Becker", "Vorname:", "Emma"},
                           {"Ich zahle den Beitrag fuer diesen Kurs von", "", "Euro"}}));
}

// The title reaches over the headings of the columns, of which one begins with a number: the pension of the second
// person stood below the first one.
TEST(ExcelExport, FormsKeepTheirColumnsBelowATitle) {
  const auto dokument = geoeffnet(testPdf(
      {{"BT /F1 13 Tf 40 800 Td (Bausparkasse Nordheide - Antrag auf ein Bauspardarlehen) Tj /F1 9 Tf 460 0 Td (Blatt "
        "2) "
        "Tj -280 -55 Td (1. Person) Tj 110 0 Td (2. Person) Tj 110 0 Td (zusammen) Tj -400 -21 Td (Lohn) Tj 0 -24 Td "
        "(Rente) Tj 0 -24 Td (Miete) Tj ET",
        "/MediaBox [0 0 595 842]"}}));
  // The headings begin at 220, 330 and 440, at a height of 745. The amounts are right-aligned:
  // 2.845,60 at 261 and 250,00 at 269 belong to the first person, 2.010,00 at 371 and 800,00 at
  // 390 to the second. In the rows for pension and rent one person has nothing.
  for (const auto& [x, y, text] :
       {std::tuple{261, 724, "2.845,60"}, {371, 724, "2.010,00"}, {390, 700, "800,00"}, {269, 676, "250,00"}})
    tippen(dokument, x, y, text);
  const std::string blatt =
      teil(abwarten(gepruefteMappe(abwarten(fuerTextExport(dokument)))), "xl/worksheets/sheet1.xml");
  // Finds the text, goes back to the last `r="` before it and answers the letter behind. One
  // letter is enough, as the table has few columns. Texts are searched with their brackets, so
  // ">250<" does not match a longer number.
  const auto spalte = [&](const std::string& zelle) {  // of what holds this
    const size_t ort = blatt.rfind("r=\"", blatt.find(zelle));
    return ort < blatt.size() ? blatt.substr(ort + 3, 1) : "";
  };
  // The cells hold plain numbers, 2845.6 and not "2.845,60". What counts is that heading and
  // amounts share a letter. Which one it is stays open, because the title may take columns of its
  // own.
  EXPECT_EQ(spalte(">1. Person<"), spalte(">2845.6<")) << blatt;
  EXPECT_EQ(spalte(">1. Person<"), spalte(">250<"));
  EXPECT_EQ(spalte(">2. Person<"), spalte(">2010<"));
  EXPECT_EQ(spalte(">2. Person<"), spalte(">800<"));
}

// Headings stand at the left of their fields, and numbers at the right, close before the next heading: the price of a
// lamp was claimed.
TEST(ExcelExport, NumbersStayInTheColumnOfTheirField) {
  const auto feld = [](const std::string& name, const std::string& wert, const std::string& ort) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Q 2 /T (" + name + ") /V (" + wert + ") /Rect [" + ort +
           "] /DA (/Helv 10 Tf 0 g) >>";
  };
  // With `/Q 2` the values stand at the right of their fields. "99,00" ends near 454, and the
  // heading "Forderung" begins at 457, while its own heading "Neupreis" is at 357, at the other
  // end of the field.
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 7 Tf 42 700 Td (Gegenstand) Tj 315 0 Td (Neupreis) Tj 100 0 Td (Forderung) Tj ET",
                          "/MediaBox [0 0 595 842] /Annots [6 0 R 7 0 R 8 0 R]"}},
                        {feld("s", "Lampe", "41 677 254 693"), feld("n", "99,00", "356 677 454 693"),
                         feld("f", "80,50", "456 659 554 675")},
                        "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const auto absaetze = abwarten(abwarten(Textkopie::oeffnen(abwarten(fuerTextExport(dokument)))).zeilen(0)).absaetze;
  ASSERT_EQ(absaetze.size(), 1u);
  // The two amounts are in rows of their own, since their fields lie 18 points apart. The price
  // stays below "Neupreis", and the second row ends there: missing cells at the end are not filled
  // up. The claim has two empty cells before it.
  EXPECT_EQ(absaetze[0].tabelle,
            (ZellenTabelle{{"Gegenstand", "Neupreis", "Forderung"}, {"Lampe", "99,00"}, {"", "", "80,50"}}));
}

// Each box has its label at the top: what is filled in alone stood below the table, and nobody knew for what.
TEST(ExcelExport, OneAnswerInARowOfBoxesStaysInItsOwn) {
  std::string inhalt;
  // Three boxes in two rows, 28 points high, with borders at 40, 170, 240 and 555. Each has its
  // label in small letters 20 above its lower edge, so both rows show the same three words.
  for (const auto& [x, breit, name] : {std::tuple{40, 130, "Tag"}, {170, 70, "Uhrzeit"}, {240, 315, "Schadenort"}})
    for (const int y : {700, 672})
      inhalt += std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(breit) + " 28 re S BT /F1 6.5 Tf " +
                std::to_string(x + 2) + " " + std::to_string(y + 20) + " Td (" + name + ") Tj ET ";
  const auto dokument = geoeffnet(
      testPdf({{inhalt, "/MediaBox [0 0 595 842] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (o) /V (Keller) /Rect [241 673 554 691] /DA (/Helv 10 "
               "Tf 0 g) >>"},
              "/AcroForm << /Fields [6 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const auto absaetze = abwarten(abwarten(Textkopie::oeffnen(abwarten(fuerTextExport(dokument)))).zeilen(0)).absaetze;
  ASSERT_EQ(absaetze.size(), 1u);
  ASSERT_EQ(absaetze[0].tabelle.size(), 3u);
  // The page has two rows of labels, and the one answer lies in the lower right box, below the
  // label. That makes three rows, the last one with two empty cells, so that "Keller" is found
  // below "Schadenort" and not in the first column.
  EXPECT_EQ(absaetze[0].tabelle[2], (std::vector<std::string>{"", "", "Keller"}));
}

// A word processor's order form, of whose table only the headings are printed: what was filled in stood below others.
TEST(WordExport, FilledInRowsBelongToTheTable) {
  const auto dokument = geoeffnet(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/auftrag_writer.pdf"));
  // The names of the fields are those in the file: a letter for the column and a number for the
  // row. Only two rows are filled in, the others stay empty.
  dokument->feldWerteSetzen({{"l0", "Zylinder 35/40 getauscht"},
                             {"m0", "2"},
                             {"b0", "129,80"},
                             {"l1", "Anfahrt"},
                             {"m1", "1"},
                             {"b1", "25,00"},
                             {"name", "Haddad"},
                             {"ort", "Mainz"}});
  const Textkopie kopie = abwarten(Textkopie::oeffnen(abwarten(fuerTextExport(dokument))));
  const std::vector<WordAbsatz> absaetze = abwarten(kopie.zeilen(0)).absaetze;
  ASSERT_EQ(absaetze.size(), 2u);
  // The printed headings and the typed rows are one table, and name and place below it a line of
  // their own with tabs. More than two paragraphs would mean that a row had fallen out of the
  // table, or that empty fields had left something behind.
  EXPECT_EQ(absaetze[0].tabelle, (ZellenTabelle{{"Leistung", "Menge", "Betrag"},
                                                {"Zylinder 35/40 getauscht", "2", "129,80"},
                                                {"Anfahrt", "1", "25,00"}}));
  EXPECT_EQ(absaetze[1].text, "Name\tHaddad\tOrt\tMainz");
}

// A report whose table has rules, and rows still to be filled in: hours stood below "Note", the name behind "Klasse".
TEST(WordExport, ValuesStandInTheRuledCellsOfAForm) {
  const auto dokument = geoeffnet(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/zeugnis_writer.pdf"));
  // Four of the fields are filled, so most cells of the ruled table stay empty. "Fachtheorie" gets
  // a mark and hours, "Englisch" only a mark.
  dokument->feldWerteSetzen({{"Vorname und Name", "Ines Haddad"},
                             {"Englisch", "3"},
                             {"Fachtheorie", "2"},
                             {"Fachtheorie Fehlstunden", "12"}});
  const Textkopie kopie = abwarten(Textkopie::oeffnen(abwarten(fuerTextExport(dokument))));
  std::string text;
  ZellenTabelle tabelle;
  // The texts of all paragraphs are collected in one string, while `tabelle` keeps the last table
  // found. The name has to stand behind its blank, directly before the next line "geboren am".
  for (const WordAbsatz& a : abwarten(kopie.zeilen(0)).absaetze) {
    text += a.text + "\n";
    if (!a.tabelle.empty()) tabelle = a.tabelle;
  }
  EXPECT_NE(text.find("Vorname und Name: ______________________________________________ Ines Haddad\ngeboren am"),
            std::string::npos)
      << text;
  // Seven rows with the heading, including those that are still free. The cells are told by the
  // rules: "12" goes to the third column although the page has no other number there. A row ends
  // with its last filled cell.
  ASSERT_EQ(tabelle.size(), 7u);
  EXPECT_EQ(tabelle[0], (std::vector<std::string>{"Fach", "Note", "Fehlstunden"}));
  EXPECT_EQ(tabelle[2], (std::vector<std::string>{"Englisch", "3"}));
  EXPECT_EQ(tabelle[5], (std::vector<std::string>{"Fachtheorie", "2", "12"}));
}

// One typed line, and the columns were read across, without the table that the file has tagged.
TEST(TextExport, TypedWordsLeaveColumnsAndTablesAsTheyAre) {
  const auto dokument = geoeffnet(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/spalten_und_tabelle.pdf"));
  const auto text = [&] { return abwarten(seitenTexte(abwarten(fuerTextExport(dokument)))).at(0); };
  // The text before the change is the measure: columns are read one after the other, and the table
  // follows its title.
  const std::string ohne = text();
  EXPECT_LT(ohne.find("Vorjahres stehen.\nMilben\nDie Windel"), ohne.find("Termine\nDatum Uhrzeit")) << ohne;
  dokument->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{60, 300}}, .text = "Neu: Hoffest"}));
  const std::string mit = text();
  EXPECT_NE(mit.find("\nNeu: Hoffest"), mit.npos) << mit;
  // The new line is taken out again, and the rest has to be the same to the letter. One typed note
  // must not make the export read the page in another way than before.
  EXPECT_EQ(ersetzt(mit, "\nNeu: Hoffest", ""), ohne);
}

// Word processors print only the labels of a table to fill in: the answers stood behind it, or above.
TEST(WordExport, AnswersStayInTaggedTablesOfLabels) {
  const auto zelle = [](int reihe, int marke) {
    // A table cell of the structure tree: its row, the page, which is object 4, and the number of
    // the marked content that it holds. An empty cell has no content, `/K []`.
    return "<< /S /TD /P " + std::to_string(reihe) + " 0 R /Pg 4 0 R /K " + std::to_string(marke) + " >>";
  };
  const std::string leer = " /K [] >>";
  const auto dokument = geoeffnet(testPdf(
      {{"/TD << /MCID 0 >> BDC BT /F1 10 Tf 50 700 Td (Name:) Tj ET EMC /TD << /MCID 1 >> BDC BT /F1 10 Tf 50 684 Td "
        "(Klasse:) Tj ET EMC /P << /MCID 2 >> BDC BT /F1 10 Tf 50 640 Td (Danke) Tj ET EMC",
        "/MediaBox [0 0 600 800] /StructParents 0"}},
      {"<< /Type /StructTreeRoot /K [7 0 R 14 0 R] /ParentTree << /Nums [0 [10 0 R 12 0 R 14 0 R]] >> >>",
       "<< /S /Table /P 6 0 R /K [8 0 R 9 0 R] >>", "<< /S /TR /P 7 0 R /K [10 0 R 11 0 R] >>",
       "<< /S /TR /P 7 0 R /K [12 0 R 13 0 R] >>", zelle(8, 0), "<< /S /TD /P 8 0 R" + leer, zelle(9, 1),
       "<< /S /TD /P 9 0 R" + leer, "<< /S /P /P 6 0 R /Pg 4 0 R /K 2 >>"},
      "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>"));
  // The values are typed at 320, far to the right of the labels at 50 and without any mark. The
  // tagged table has two rows with a label and an empty cell each: those have to take the values.
  tippen(dokument, 320, 700, "Ada");
  tippen(dokument, 320, 684, "5a");
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  const std::string word = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
  // A chain of comparisons checks the order: label, value, label, value, and then the paragraph
  // behind the table. In Excel, the first value has to come before the second label as well.
  EXPECT_LT(word.find("Name:"), word.find("Ada"));
  EXPECT_LT(word.find("Ada"), word.find("Klasse:"));
  EXPECT_LT(word.find("Klasse:"), word.find("5a"));
  EXPECT_LT(word.find("5a"), word.find("Danke"));
  const std::string excel = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  EXPECT_LT(excel.find("Ada"), excel.find("Klasse:")) << excel;
}

// "[ ] [x] yearly half-yearly monthly [ ]" says that it is paid yearly.
TEST(ExcelExport, BoxesStayBesideTheirAnswersInTaggedCells) {
  const std::string feld = "<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /AP << /N << /Ja 15 0 R /Off 16 0 R >> >> ",
                    form = "/Type /XObject /Subtype /Form /BBox [0 0 9 9]";
  // The boxes begin at 150, 215 and 295, the words at 162, 227 and 307, so each box is close
  // before its word and not far behind the one before. The three words are one marked piece in one
  // cell, and the tags do not know the boxes.
  const auto dokument = geoeffnet(testPdf(
      {{"/TD << /MCID 0 >> BDC BT /F1 10 Tf 50 700 Td (Zahlweise) Tj ET EMC /TD << /MCID 1 >> BDC BT /F1 10 Tf 162 700 "
        "Td (jaehrlich) Tj 65 0 Td (halbjaehrlich) Tj 80 0 Td (monatlich) Tj ET EMC",
        "/MediaBox [0 0 600 800] /StructParents 0 /Annots [12 0 R 13 0 R 14 0 R]"}},
      {"<< /Type /StructTreeRoot /K [7 0 R] /ParentTree << /Nums [0 [9 0 R 10 0 R]] >> >>",
       "<< /S /Table /P 6 0 R /K [8 0 R 11 0 R] >>", "<< /S /TR /P 7 0 R /K [9 0 R 10 0 R] >>",
       "<< /S /TD /P 8 0 R /Pg 4 0 R /K 0 >>", "<< /S /TD /P 8 0 R /Pg 4 0 R /K 1 >>", "<< /S /TR /P 7 0 R /K [] >>",
       feld + "/T (a) /Rect [150 699 159 708] /V /Off /AS /Off >>",
       feld + "/T (b) /Rect [215 699 224 708] /V /Ja /AS /Ja >>",
       feld + "/T (c) /Rect [295 699 304 708] /V /Off /AS /Off >>", strom("1 w 2 2 m 7 7 l 2 7 m 7 2 l S", form),
       strom("", form)},
      "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >> /AcroForm << /Fields [12 0 R 13 0 R 14 0 R] >>"));
  // The whole answer is searched as one string, with empty and ticked boxes in their places. The
  // cell therefore has to be put together from the words and the boxes by position, and must not
  // be cut at them.
  const std::string antwort = "☐ jaehrlich ☒ halbjaehrlich ☐ monatlich";
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  const std::string excel = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  EXPECT_NE(excel.find(antwort), excel.npos) << excel;
  const std::string word = absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten);
  EXPECT_NE(word.find(antwort), word.npos) << word;
}

// A list in which no cell has two words: "1 Adler" stood below the names, and the hours below the results.
TEST(ExcelExport, NumbersStayApartFromTheNamesBehindThem) {
  std::string inhalt = "BT /F1 9 Tf 44 740 Td (Nr) Tj 31 0 Td (Name) Tj 85 0 Td (Std) Tj 40 0 Td (Theorie) Tj ET";
  const std::array<const char*, 8> namen{"Adler", "Berg", "Conrad", "Dorn", "Ernst", "Falk", "Gross", "Haas"};
  // The numbers begin at 67.7 and the names at 74.7, so a digit and its name nearly touch. The
  // heading "Nr" stands at 44, far to the left of its numbers. The hours are at 188, close to
  // "offen" at 200, which is missing in the rows 0, 3 and 6.
  for (size_t i = 0; i < namen.size(); ++i) {
    const std::string y = std::to_string(728 - 13 * i);
    inhalt += " BT /F1 9 Tf 67.7 " + y + " Td (" + std::to_string(i + 1) + ") Tj ET BT /F1 9 Tf 74.7 " + y + " Td (" +
              namen.at(i) + ") Tj ET BT /F1 9 Tf 188 " + y + " Td (" + std::to_string(11 + 3 * i) + ") Tj ET";
    if (i % 3 > 0) inhalt += " BT /F1 9 Tf 200 " + y + " Td (offen) Tj ET";
  }
  const std::string excel =
      teil(abwarten(gepruefteMappe(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}))), "xl/worksheets/sheet1.xml");
  // Each text has to be the whole content of a cell: "1 Adler" or "14 offen" in one cell would not
  // match. 11 and 14 are the hours of the first two rows, one without and one with a word behind
  // it.
  for (const char* zelle : {">Adler<", ">Haas<", ">offen<", ">11<", ">14<"})
    EXPECT_NE(excel.find(zelle), excel.npos) << zelle << excel;
}

// Word processors set dots to write on: "07.05.2007 | Geburtsdatum: | 0341 555 16 40" told another birthday.
TEST(ExcelExport, AnswersOnDotsStandBehindTheirLabels) {
  // 44 dots make the line to write on. The two answers are typed 2 points above the printed
  // baseline, and the third line has its amount printed behind the dots.
  const std::string punkte(44, '.');
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td (Geboren:" + punkte + ") Tj 240 0 Td (Telefon:" + punkte +
                              ") Tj -240 -30 Td (Grundbetrag" + punkte + "350,00 EUR) Tj ET",
                          "/MediaBox [0 0 600 800]"}}));
  tippen(dokument, 110, 702, "07.05.2007");
  tippen(dokument, 350, 702, "0341 555 16 40");
  const std::string excel =
      teil(abwarten(gepruefteMappe(abwarten(fuerTextExport(dokument)))), "xl/worksheets/sheet1.xml");
  // The expected order is label, label, number, with the date between the first two.
  // ">Grundbetrag<" shows that the dots between a text and its amount are dropped and both get
  // cells of their own.
  const size_t geboren = excel.find("Geboren:"), telefon = excel.find("Telefon:"), nummer = excel.find("0341 555");
  EXPECT_LT(geboren, telefon);
  EXPECT_LT(telefon, nummer) << excel;
  EXPECT_NE(nummer, excel.npos);
  EXPECT_NE(excel.find(">Grundbetrag<"), excel.npos) << excel;
}

// The heading stands at the foot of its cell and the first row at its top: Excel had "Lager A 70", and no sum counted
// it.
TEST(ExcelExport, TheFirstRowIsNoPartOfItsHeading) {
  std::string inhalt =
      "BT /F1 9 Tf 44 739 Td (Nummer) Tj 60 0 Td (Ware) Tj 80 0 Td (Lager A) Tj 60 0 Td (Lager B) Tj ET";
  // The headings are at 739, the first row at 728, just 11 lower, while the rows are 13 apart. So
  // the first row is nearer to the headings than to the second row and looks like their second
  // line.
  for (int i = 0; i < 8; ++i) {
    const std::string y = std::to_string(728 - 13 * i);
    inhalt += " BT /F1 9 Tf 44 " + y + " Td (65217" + std::to_string(i) + ") Tj 60 0 Td (Kies) Tj ET BT /F1 9 Tf 210 " +
              y + " Td (" + std::to_string(70 + i) + ") Tj 60 0 Td (" + std::to_string(18 + i) + ") Tj ET";
  }
  const std::string excel =
      teil(abwarten(gepruefteMappe(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}))), "xl/worksheets/sheet1.xml");
  // "Lager A" begins at 184 and its numbers at 210, which fits a centred or right-aligned column.
  // Heading and number have to be cells of their own: 70 and 18 are the values of the first row.
  for (const char* zelle : {">Lager A<", ">Lager B<", ">70<", ">18<"})
    EXPECT_NE(excel.find(zelle), excel.npos) << zelle;
}

// Spreadsheets write the cells of several lines behind all others: "1 Lena und Pia ev.", and below it "geb. Brandt".
TEST(TextExport, RowsOfRuledTablesAreToldCellByCell) {
  // Two rows of three cells, each 40 high. The number and the last column are written first, the
  // two-line names afterwards. The names' first line has the same height as the rest of the row,
  // 696 or 656, and the second is 12 lower.
  std::string inhalt =
      "0.5 w 40 670 40 40 re S 80 670 140 40 re S 220 670 60 40 re S 40 630 40 40 re S 80 630 140 40 re S "
      "220 630 60 40 re S BT /F1 10 Tf 44 696 Td (1) Tj 180 0 Td (ev.) Tj ET BT /F1 10 Tf 44 656 Td (2) "
      "Tj 180 0 Td (kath.) Tj ET";
  for (const auto& [y, eltern, geborene] :
       {std::tuple{"696", "Lena und Pia", "geb. Brandt"}, {"656", "Noah und Maja", "geb. Wagner"}})
    inhalt += std::string(" BT /F1 10 Tf 84 ") + y + " Td (" + eltern + ") Tj 0 -12 Td (" + geborene + ") Tj ET";
  // The text has to be told cell by cell: both lines of the name come before the last cell,
  // although "ev." is level with the first one. A line read across would tear the name apart.
  EXPECT_EQ(exportierterText(geoeffnet(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}))),
            "1 Lena und Pia geb. Brandt ev.\n2 Noah und Maja geb. Wagner kath.");
}

// The number was torn after its third digit, and the next label stood in the gap.
TEST(TextExport, NumbersInBoxesStayWhole) {
  std::string inhalt =
      "BT /F1 7 Tf 40 775 Td (Betriebsnummer) Tj 0 -40 Td (Name) Tj ET BT /F1 13 Tf 40 800 Td (Anlage Tierbestand "
      "2025) Tj ET";
  // Below the long number there is a table with its numbers at 248. Its column lies in the middle
  // of the digits above and must not cut them.
  for (const auto& [y, tiere] : {std::pair{690, "Milchkuehe"}, {666, "Rinder 6-24 Monate"}, {642, "Mutterschafe"}})
    inhalt += " BT /F1 8 Tf 40 " + std::to_string(y) + " Td (" + tiere + ") Tj 208 0 Td (64) Tj ET";
  const auto dokument = geoeffnet(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}));
  double x = 47;
  // 15 digits, 17.3 points apart from 47 on, as if written into boxes, each one a typed text of
  // its own. `std::exchange` gives the place of the digit and moves `x` to the next.
  for (const char ziffer : std::string_view("276031234567890"))
    tippen(dokument, std::exchange(x, x + 17.3), 760, {ziffer}, 9);
  tippen(dokument, 42, 720, "Huettmann-Weiss", 9);
  const std::string text = exportierterText(dokument);
  // The digits stay in one line, with a blank between them, as each is a separate text. The label
  // "Name" follows in the next line. Its baseline is 735, between the digits at 760 and the typed
  // name at 720.
  EXPECT_NE(text.find("2 7 6 0 3 1 2 3 4 5 6 7 8 9 0\nName"), std::string::npos) << text;
}

TEST(WordExport, OhneVersteckteEbenen) {
  // Layer E is switched off in the catalogue. Four texts use it in three ways: marked content on
  // the page, with a form drawn inside it; a form that carries the layer itself; and marked
  // content within a visible form. "Gezeigt" lies at the same place as the hidden text, so only
  // the layer tells them apart.
  const std::string form =
      "/Type /XObject /Subtype /Form /BBox [0 0 600 800] "
      "/Resources << /Font << /F1 3 0 R >> /Properties << /E 6 0 R >> >> ";
  const Bytes pdf = testPdf(
      {{"/OC /E BDC BT /F1 12 Tf 50 700 Td (Versteckt) Tj ET /A Do EMC BT /F1 12 Tf 50 700 Td (Gezeigt) Tj ET /B Do /C "
        "Do",
        "/Resources << /Font << /F1 3 0 R >> /Properties << /E 6 0 R >> /XObject << /A 7 0 R /B 8 0 R /C 9 0 R >> >>"}},
      {"<< /Type /OCG /Name (E) >>", strom("BT /F1 12 Tf 50 600 Td (Versteckt A) Tj ET", form),
       strom("BT /F1 12 Tf 50 500 Td (Versteckt B) Tj ET", form + "/OC 6 0 R"),
       strom("BT /F1 12 Tf 50 400 Td (Briefkopf) Tj ET /OC /E BDC BT /F1 12 Tf 50 300 Td (Versteckt C) Tj ET EMC",
             form)},
      "/OCProperties << /OCGs [6 0 R] /D << /OFF [6 0 R] >> >>");
  const Bytes flach = abwarten(fuerTextExport(geoeffnet(pdf)));
  // Both exports must leave out each of the hidden texts, which all begin with "Versteckt". The
  // visible first line of form C has to remain, so a form may not be dropped as a whole because a
  // part of it is hidden.
  for (const std::string& text :
       {teil(abwarten(pdfAlsWord(flach, "x")).daten, "word/document.xml"), abwarten(seitenTexte(flach)).at(0)}) {
    for (const char* da : {"Gezeigt", "Briefkopf"}) EXPECT_NE(text.find(da), std::string::npos) << da;
    EXPECT_EQ(text.find("Versteckt"), std::string::npos) << text;
  }
}

// A free hour on Tuesday moved the lessons of the other days.
TEST(WordExport, StundenplaeneBehaltenIhreFreienStunden) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  int x = 50;
  for (const char* tag : {"Stunde", "Montag", "Dienstag", "Mittwoch"}) zelle(std::exchange(x, x + 100), 700, tag);
  for (int stunde = 1; stunde < 5; ++stunde) {
    const int y = 700 - 30 * stunde;
    zelle(50, y, std::to_string(stunde).c_str()), zelle(50, y - 12, "R 104");
    zelle(150, y, "Mathe"), zelle(150, y - 12, "Kn");
    if (stunde != 2) zelle(250, y, "Musik"), zelle(250, y - 12, "Vi");
    zelle(350, y, "Sport"), zelle(350, y - 12, "Ad");
  }
  const std::string word = teil(abwarten(pdfAlsWord(testPdf({{inhalt}}), "x")).daten, "word/document.xml");
  // ">Kn<" is found in the first hour, so the next row is the second one. Cut at the opening tag
  // of a cell, a row of four cells gives five pieces. "Musik" must not be in it, neither from the
  // row above nor from the one below.
  const size_t reihe = word.find("<w:tr>", word.find(">Kn<"));
  ASSERT_NE(reihe, word.npos) << word;
  const std::string frei = word.substr(reihe, word.find("</w:tr>", reihe) - reihe);
  EXPECT_EQ(geteilt(frei, "<w:tc>").size(), 5) << frei;
  EXPECT_EQ(frei.find("Musik"), frei.npos) << frei;
}

// Forms have their number up the margin.
TEST(SeitenAusgabe, WerteStehenBeiIhrenFeldernNebenSenkrechtemText) {
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td (Name) Tj 0 -30 Td (Beruf) Tj ET BT 0 1 -1 0 20 300 Tm /F1 7 Tf "
                          "(Formular 12) Tj ET"}}));
  // The two values hang from 714 and 682, beside the labels at 700 and 670. The turned text at 20
  // runs up from 300, in the margin. It is told last, in a line of its own, and does not keep the
  // others from being read as rows.
  for (const auto& [y, wert] : {std::pair{714.0, "Ada"}, {682.0, "Arzt"}})
    dokument->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{172, y}}, .text = wert}));
  EXPECT_EQ(abwarten(seitenTexte(abwarten(fuerTextExport(dokument)))).at(0), "Name Ada\nBeruf Arzt\nFormular 12");
}

// Column by column in the file.
TEST(SeitenAusgabe, BetraegeStehenBeiIhrenTexten) {
  // Labels and amounts are separate columns in the file. The labels stand at 700, 685, 670 and
  // 655, the amounts at 700, 670 and 655. "Laden" has none, so counting off both lists would give
  // it the amount of "Strom": only the height tells.
  std::string inhalt = "BT /F1 12 Tf 15 TL 72 700 Td (Miete) Tj T* (Laden) Tj T* (Strom) Tj T* (Porto) Tj ET ";
  inhalt += "BT /F1 12 Tf 200 700 Td (850,00) Tj 0 -30 Td (389,00) Tj 0 -15 Td (4,50) Tj ET";
  EXPECT_EQ(abwarten(seitenTexte(testPdf({{inhalt}}))).at(0), "Miete 850,00\nLaden\nStrom 389,00\nPorto 4,50");
}

TEST(WordExport, MitKennwortGeschuetzt) {
  const auto dokument = geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td (Geheimes) Tj ET"}}));
  // The document gets a password for opening. What `fuerTextExport` answers is read by
  // `seitenTexte`, which is not given any password, so the copy must not ask for one.
  dokument->schutzSetzen(SchutzAngaben{.oeffnen = "geheim"});
  EXPECT_NE(abwarten(seitenTexte(abwarten(fuerTextExport(dokument)))).at(0).find("Geheimes"), std::string::npos);
}

TEST(ExcelExport, BetraegeBehaltenIhreWaehrung) {
  // The amounts keep their currency as a style, and the cell holds the bare number: 1.249,50 € is
  // 1249.5 with style 2, -50 EUR is -50 with style 3. The lonely "€" is no amount and may stay a
  // text.
  const Bytes mappe = xlsxErzeugen({{"A", {{"Tisch", "1.249,50 €", "-50 EUR", "12,5 €", "€"}}}});
  const std::string blatt = teil(mappe, "xl/worksheets/sheet1.xml");
  EXPECT_NE(blatt.find("<c r=\"B1\" s=\"2\"><v>1249.5</v></c><c r=\"C1\" s=\"3\"><v>-50</v></c>"), std::string::npos);
  EXPECT_NE(blatt.find("<v>12.5</v>"), std::string::npos);
  EXPECT_NE(blatt.find("<col min=\"2\" max=\"2\" width=\"12\""), std::string::npos);
  EXPECT_NE(teil(mappe, "xl/styles.xml").find("formatCode=\"#,##0.00\\ &quot;€&quot;\""), std::string::npos);
  // Column names have no zero: after Z comes AA, and after ZZ comes AAA. The indexes 0, 25, 26,
  // 701 and 702 are the places where the length changes, and their names A, Z, AA, ZZ and AAA are
  // compared in one string.
  EXPECT_EQ(spaltenName(0) + spaltenName(25) + spaltenName(26) + spaltenName(701) + spaltenName(702), "AZAAZZAAA");
}

TEST(ExcelExport, ZuNiedrigeWerteSindNichtNegativ) {
  // Behind a laboratory value a minus with a blank says "too low". The cell stays the text "11,9
  // -", because -11.9 would be another value. The plain 3,9 in the same column becomes a number
  // all the same.
  const Bytes mappe = xlsxErzeugen({{"A", {{"Hämoglobin", "11,9 -"}, {"Kalium", "3,9"}}}});
  const std::string blatt = teil(mappe, "xl/worksheets/sheet1.xml");
  EXPECT_NE(blatt.find(">11,9 -</t>"), std::string::npos);
  EXPECT_NE(blatt.find("<v>3.9</v>"), std::string::npos);
}

// "(34,2)" is a psalm, or a place in a poem; among values, it is less than nothing.
TEST(ExcelExport, VerweiseSindNichtNegativ) {
  const std::set<std::pair<size_t, size_t>> keine;
  // Answers the places, row and column from zero, of bracketed texts that refer to something.
  // "(34,2)" beside "Psalm" and "(12)" beside "Lied" do, and "(1.234,50)" beside "Kosten" does
  // not: it is an amount below zero. In the next two tables the brackets stand among values and
  // none is found.
  EXPECT_EQ(verweisZellen({{"Psalm", "(34,2)"}, {"Lied", "(12)"}, {"Kosten", "(1.234,50)"}}),
            (std::set<std::pair<size_t, size_t>>{{0, 1}, {1, 1}}));
  EXPECT_EQ(verweisZellen({{"Januar", "3,5"}, {"Februar", "(1,2)"}, {"März", "(4,0)"}}), keine);
  EXPECT_EQ(verweisZellen({{"Sales", "120"}, {"Loss", "(87)"}}), keine);
  // Uncertain values and standard errors are no debts.
  const std::set<std::pair<size_t, size_t>> zweite{{1, 1}};
  // A legend that explains the brackets, and the label "SE" for standard errors, have the same
  // effect as a word like "Psalm": the bracketed cell in the second row is no negative number.
  EXPECT_EQ(verweisZellen({{"15 bis 19", "63,9"}, {"20 bis 24", "(2,7)"}, {"( ) Aussagewert eingeschränkt"}}), zweite);
  EXPECT_EQ(verweisZellen({{"Alter", "-0,35"}, {"SE", "(0,12)"}}), zweite);
  // The same rule seen in the finished sheet: verse and count stay texts with their brackets, even
  // though the last cell of the column is a normal amount.
  const std::string blatt = teil(xlsxErzeugen({{"A", {{"Psalm", "(34,2)"}, {"Anzahl", "(3)"}, {"Porto", "12,50"}}}}),
                                 "xl/worksheets/sheet1.xml");
  EXPECT_NE(blatt.find(">(34,2)</t>"), std::string::npos);
  EXPECT_NE(blatt.find(">(3)</t>"), std::string::npos);
}

// Each as the page shows it, and as a number that can be added up.
TEST(ExcelExport, ZahlenWieDasDokumentSieSchreibt) {
  // How a document writes its numbers: the decimal sign, gaps between thousands, whether DR and CR
  // tell the sign, and whether brackets do. `unklar` has none of this set, which stands for a
  // document that does not give it away.
  const Zahlschrift deutsch{.dezimal = ','}, englisch{.dezimal = '.'}, franzoesisch{.dezimal = ',', .luecken = true};
  const Zahlschrift mitSoll{.dezimal = '.', .soll = true}, klammern{.dezimal = '.', .klammern = true}, unklar;
  const std::string vorzeichen = "|#,##0.00\"+\";#,##0.00\"-\"", sollHaben = "|#,##0.00\\ \"H\";#,##0.00\\ \"S\"";
  const struct {
    Zahlschrift schrift;
    std::string text, soll;
  } faelle[] = {{deutsch, "1.234", "1234|"},
                {deutsch, "1.234,5", "1234.5|"},
                {deutsch, "-0,5", "-0.5|"},
                {deutsch, "1.234,56-", "-1234.56" + vorzeichen},
                {deutsch, "12,50+", "12.5" + vorzeichen},
                {deutsch, "+12,50", "12.5|\"+\"#,##0.00;-#,##0.00"},
                {deutsch, "1.234,56 S", "-1234.56" + sollHaben},
                {deutsch, "0,05 H", "0.05" + sollHaben},
                {deutsch, "−3,20", "-3.2|"},
                {deutsch, "–850,00 €", "-850|#,##0.00\\ \"€\""},
                {deutsch, "€ 1.250,00", "1250|\"€\"\\ #,##0.00"},
                {deutsch, "1.250,50 TL", "1250.5|#,##0.00\\ \"TL\""},
                {deutsch, "1'250", "1250|"},
                {deutsch, "1.204,250 kg", "1204.25|#,##0.000\\ \"kg\""},
                {deutsch, "1.000 St", "1000|#,##0\\ \"St\""},
                {englisch, "12.5m", "12.5|#,##0.0\"m\""},
                {deutsch, "4006381333931", "4006381333931|0"},
                {deutsch, "19 %", "0.19|#,##0\\ %"},
                {deutsch, "7,7%", "0.077|#,##0.0%"},
                {englisch, "7.25%", "0.0725|#,##0.00%"},
                {unklar, "-7.5 %", "-0.075|#,##0.0\\ %"},
                {deutsch, "12 345,60", "12345.6|"},
                {deutsch, "123456789012345", "123456789012345|0"},
                {deutsch, "03.12.2026", "46359|dd\\.mm\\.yyyy"},
                {deutsch, "1.3.1900", "61|d\\.m\\.yyyy"},
                {franzoesisch, "12 345", "12345|"},
                {franzoesisch, "12 345,60 €", "12345.6|#,##0.00\\ \"€\""},
                {englisch, "1,056", "1056|"},
                {englisch, "1,960,466", "1960466|"},
                {englisch, "(1,056.20)", "-1056.2|#,##0.00;(#,##0.00)"},
                {englisch, "($3,201)", "-3201|\"$\"#,##0;(\"$\"#,##0)"},
                {englisch, "$1,056.20", "1056.2|\"$\"#,##0.00"},
                {englisch, "2,400.00 CR", "-2400|#,##0.00;#,##0.00\\ \"CR\""},
                {mitSoll, "2,400.00 CR", "2400|#,##0.00\\ \"CR\";#,##0.00\\ \"DR\""},
                {mitSoll, "2,400.00 DR", "-2400|#,##0.00\\ \"CR\";#,##0.00\\ \"DR\""},
                {klammern, "(87)", "-87|#,##0;(#,##0)"},
                {unklar, "1.250,00", "1250|"}};
  for (const auto& [schrift, text, soll] : faelle) {
    // Without a value the comparison is made with an empty string, so a case that is refused shows
    // up as a difference with its text and does not end the test. Dates are counted in days:
    // 03.12.2026 is 46359. 1.3.1900 is 61, since spreadsheets count a 29 February 1900.
    const auto w = zellwert(text, schrift);
    EXPECT_EQ(w ? w->zahl + "|" + w->format : "", soll) << text;
  }
  for (const char* text : {"007", "0123", "1 234", "12 345", "3 S", "12.50", "12.50 kg", "DN 25 m", "31.02.2026",
                           "01.02.03", "1234567890123456", "+3", "(1)", "5-", "zzgl. 19 %"})
    EXPECT_FALSE(zellwert(text, deutsch)) << text;
  // With an unknown decimal sign "1,250" may be 1250 or 1.25, so no number is made of it. The
  // German list before it refuses numbers with leading zeros, dates that do not exist, marks such
  // as "5-" and numbers of 16 digits, of which a spreadsheet keeps 15.
  EXPECT_FALSE(zellwert("1,250", unklar));
  EXPECT_EQ(zellwert("3½", unklar), (Zellwert{"3.5", "[=3.5]\"3½\";# ?/?"}));
  EXPECT_FALSE(zellwert("8511 10 00", franzoesisch));  // a tariff number
  for (const BetragFall& f : betragFaelle())
    if (const auto w = zellwert(f.text, deutsch); w && !istDatum(f.text)) {
      // The shared list of amounts is a second witness: for each text that becomes a cell,
      // `betragLesen` has to come to the same value. Percentages are stored as fractions, hence
      // the division by 100. Dates are left out, as their cells hold days.
      const Betrag b = betragLesen(f.text)->mit(',');
      EXPECT_DOUBLE_EQ(*zahlLesen(w->zahl), b.wert / (b.einheit == "%" ? 100 : 1)) << f.text;
    }

  const std::pair<ZellenTabelle, char> tabellen[] = {
      {{{"1.1", "Preis", "1,056", "936.08"}}, '.'},
      {{{"Vis", "1 056", "12 936,08"}}, ','},
      {{{"2.10", "Ziele"}, {"01.12.26", "936,08"}}, ','},
      {{{"Montag", "08.00", "16.30"}, {"Dienstag", "10.15", "16.30"}}, 0},
      {{{"Montag", "8.45", "1.200,00"}, {"Dienstag", "10.15", "98,50"}, {"Mittwoch", "9.00", "11.30"}}, ','},
      {{{"Datum", "Uhrzeit", "Was"}, {"So, 17.05.", "15.00", "Derby"}, {"Do, 21.05.", "19.30", "Sitzung"}}, 0},
      {{{"Datum", "Anstoß", "Heim"}, {"01.08.2027", "15.00", "TSV"}, {"04.08.2027", "11.00", "FC"}}, 0},
      {{{"Sales", "12,345"}, {"Loss", "(31,874)"}}, '.'},
      {{{"Berlin", "12.345"}, {"Bonn", "1.250"}}, ','},
      {{{"Ablesung der Uhren"}, {"Bad", "628,520 m³", "44,279 m³"}}, ','},
      {{{"Zähler", "628,520", "44,279"}}, ','},
      {{{"Bad", "31.12.2025", "628,520", "44,279"}}, ','},
      {{{"List of sales", "Müller", "12,345", "31,874"}}, '.'},
      {{{"Rohr", "1,250"}, {"Draht", "0,125"}}, ','},
      {{{"Assets", "1,960,466", "1,250"}}, '.'},
      {{{"Sales", "851.5", "1,582.7"}}, '.'},
      {{{"Holz", "12.500 kg", "0.750 kg"}}, '.'},
      {{{"Ziele", "2.1", "2.2"}}, 0}};
  // Expected is the decimal sign that a whole table gives away, or 0 for none. "1,056" alone could
  // be either, but 936.08 beside it settles that the dot is decimal. Times such as 08.00 and
  // headings such as 2.1 must not decide. In a mixed table the amount does: "8.45" beside
  // "1.200,00" gives the comma.
  for (const auto& [tabelle, soll] : tabellen) EXPECT_EQ(zahlschrift(tabelle).dezimal, soll) << tabelle[0][0];
  // Asks whether dates with two digits for the year are in use. "30.12.26" has a day beyond 12 and
  // is one. "01.02.11" and "01.02.01" beside building parts may be numbers of items. A single date
  // of birth or one at the foot of a letter is not enough, while a full date as the table's
  // heading helps.
  EXPECT_TRUE(hatKurzeDaten({{"30.12.26", "Miete"}, {"02.01.27", "Strom"}}));
  EXPECT_FALSE(hatKurzeDaten({{"01.02.11", "Fenster"}, {"01.02.01", "Türen"}}));
  EXPECT_FALSE(hatKurzeDaten({{"geb. am:", "7.3.88"}}));
  EXPECT_FALSE(hatKurzeDaten({{"Musterau, den 12. Februar 1952"}, {"Kirchhoff", "24.12.21"}}));
  EXPECT_TRUE(hatKurzeDaten({{"Stand 12.02.2024"}, {"24.12.23", "1850,00"}}));
  EXPECT_EQ(zellwert("03.12.26", deutsch, true), (Zellwert{"46359", "dd\\.mm\\.yy"}));
  // Where no day is beyond 12, nobody knows whether this is March or December.
  EXPECT_EQ(zahlschrift({{"12/03/2026"}, {"12/31/2026"}}).monat, 1);
  EXPECT_EQ(zahlschrift({{"12/03/2026"}, {"31/12/2026"}}).monat, 2);
  EXPECT_EQ(zahlschrift({{"12/03/2026"}}).monat, 0);
  EXPECT_EQ(zellwert("12/03/2026", {.monat = 1}), (Zellwert{"46359", "mm\\/dd\\/yyyy"}));
  EXPECT_EQ(zellwert("3/12/2026", {.monat = 2}), (Zellwert{"46359", "d\\/mm\\/yyyy"}));
  EXPECT_FALSE(zellwert("12/03/2026", {}));
  // The second sheet has nothing but "2,112", which could be read in both ways. The first one has
  // 936.08, so the dot is decimal, and this must hold for the whole workbook: the cell becomes
  // 2112.
  const Bytes mappe = xlsxErzeugen({{"A", {{"Item", "1,056", "936.08"}}}, {"B", {{"Total", "2,112"}}}});
  EXPECT_NE(teil(mappe, "xl/worksheets/sheet2.xml").find("<v>2112</v>"), std::string::npos);
}

// A sum left them out. Marks at school, ranges and telephone numbers stay what they are.
TEST(ExcelExport, TheColumnTellsTheSignOfWholeNumbers) {
  // Puts the texts below each other in the second column and answers the cells that the column has
  // made numbers, as "text=number" with a blank behind each. Cells that need no help from the
  // column, such as "-3", are not in the answer.
  const auto zellen = [](const std::vector<std::string>& spalte) {
    ZellenTabelle tabelle;
    for (const std::string& t : spalte) tabelle.push_back({"x", t});
    std::string aus;
    for (const auto& [ort, wert] : ganzeMitVorzeichen(tabelle)) aus += spalte[ort.first] + "=" + wert.zahl + " ";
    return aus;
  };
  // With "-3" and "10" around it, "+8" is a difference and becomes 8. "412-" follows the amount
  // "1.250,00-" and becomes -412. Marks at school, "2-" and "3+", have no such neighbour, and
  // "+49" stands below "Telefon". These columns answer nothing.
  EXPECT_EQ(zellen({"Abweichung", "-3", "+8", "10", "+2"}), "+8=8 +2=2 ");
  EXPECT_EQ(zellen({"Saldo", "1.250,00-", "412-", "80"}), "412-=-412 ");
  EXPECT_EQ(zellen({"Note", "2-", "1", "3+"}), "");
  EXPECT_EQ(zellen({"Telefon", "+49", "Vorwahl", "341"}), "");
}

// A dash says "nothing" where other rows have amounts, and is a sign elsewhere; dates and names are no totals.
TEST(ExcelExport, ZeichenNebenBetraegen) {
  const auto reihe = [](double oben, std::vector<TextZeile> zellen) {
    // The lines are written with height 0 at 0, and this puts them all on the row's height, 10
    // high. So the cases below give only left edge and width, which are what matters within a row.
    for (TextZeile& z : zellen) z.rechteck = {z.rechteck.links, oben - 10, z.rechteck.rechts, oben};
    return zellen;
  };
  std::vector<TextZeile> alle;
  for (auto& r :
       {reihe(700, {zeile("Miete", 50, 0, 0, 30), zeile("850,00", 200, 0, 0, 30), zeile("-", 236, 0, 0, 4)}),
        reihe(688, {zeile("Gutschrift", 50, 0, 0, 50), zeile("20,00", 205, 0, 0, 25), zeile("15,00", 232, 0, 0, 25)}),
        reihe(676, {zeile("Summe 1.059,65", 150, 0, 0, 97), zeile("€", 250, 0, 0, 7)}),
        reihe(664, {zeile("Stand 3. Juni 2025", 150, 0, 0, 80)})})
    alle.insert(alle.end(), r.begin(), r.end());
  const ZellenTabelle t = tabelleAusZeilen(alle);
  ASSERT_EQ(t.size(), 4u);
  // The dash at 236 stands where the second row has 15,00, in a column of its own: there it means
  // that nothing is due. It must not be hung behind 850,00 as a sign.
  EXPECT_EQ(t[0], (std::vector<std::string>{"Miete", "850,00", "-"}));
  // "Summe 1.059,65" is one text, cut before the amount, and the "€" behind it is joined to the
  // number. "Stand 3. Juni 2025" also ends with digits but is a date, so it stays whole.
  EXPECT_EQ(t[2].back(), "1.059,65 €");
  EXPECT_EQ(t[3].back(), "Stand 3. Juni 2025");
}

// "5 477 127,82" is one number, also where the file writes each group and each blank by itself.
TEST(ExcelExport, LeerzeichenInZahlen) {
  std::string inhalt;
  int y = 700;
  // Each group of digits and each blank is a separate text operator on one line. The five numbers
  // have the same build, so the gaps stand below one another and look like borders between
  // columns.
  for (const char* zahl : {"(5) Tj ( ) Tj (477) Tj ( ) Tj (127,82)", "(3) Tj ( ) Tj (343) Tj ( ) Tj (422,42)",
                           "(9) Tj ( ) Tj (064) Tj ( ) Tj (808,94)", "(1) Tj ( ) Tj (224) Tj ( ) Tj (617,50)",
                           "(2) Tj ( ) Tj (068) Tj ( ) Tj (290,72)"})
    inhalt += "BT /F1 10 Tf 72 " + std::to_string(y) + " Td (Ventes) Tj 200 0 Td " + zahl + " Tj ET\n", y -= 14;
  const std::string blatt = zellenVon(abwarten(gepruefteMappe(testPdf({{inhalt}}))));
  // Three of the five are checked, all in column B: 5 477 127,82 has to be stored as 5477127.82.
  // If the groups were cells, the number would be spread over B, C and D.
  for (const char* zelle : {"<c r=\"B1\"><v>5477127.82<", "<c r=\"B3\"><v>9064808.94<", "<c r=\"B5\"><v>2068290.72<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// The widest amount of a column comes as close as two blanks.
TEST(ExcelExport, SpaltenAusLeerzeichen) {
  // In Courier each character is 0.6 of the size wide, 6 points here, so the columns are made by
  // blanks alone. In the third line the amount begins two blanks behind the quantity, a gap of 12
  // points. In the others it is wider.
  const Bytes pdf =
      testPdf({{"BT /C 10 Tf 72 700 Td 12 TL (Umsatz      3    9.136,99) Tj T* (Lager       4       28,80) Tj T* "
                "(Personal    7  -91.686,31) Tj T* (Zinsen     10       -7,34) Tj ET",
                "/MediaBox [0 0 600 800] /Resources << /Font << /C << /Type /Font /Subtype /Type1 "
                "/BaseFont /Courier >> >> >>"}});
  const std::string blatt = zellenVon(abwarten(gepruefteMappe(pdf)));
  // The quantity 7 and the amount -91686.31 must be two cells in the very row where they come
  // closest. Its minus belongs to the amount and is not lost in the gap.
  for (const char* zelle : {"<c r=\"C1\"><v>9136.99<", "<c r=\"B3\"><v>7<", "<c r=\"C3\"><v>-91686.31<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

TEST(ExcelExport, MittigeUeberschriften) {
  // The headings are centred and the entries not: "Pos" lies from 65 to 80, its numbers from 50 to
  // 55, so they do not even touch. The amounts are aligned at the right, at 250. Each still has to
  // find its heading.
  const ZellenTabelle t = tabelleAusZeilen(
      {zeile("Pos", 65, 700, 10, 15), zeile("Datum", 110, 700, 10, 25), zeile("Netto", 210, 700, 10, 25),
       zeile("1", 50, 680, 10, 5), zeile("03.01.2027", 95, 680, 10, 50), zeile("850,00", 220, 680, 10, 30),
       zeile("2", 50, 660, 10, 5), zeile("04.01.2027", 95, 660, 10, 50), zeile("20,00", 225, 660, 10, 25)});
  EXPECT_EQ(t, (ZellenTabelle{{"Pos", "Datum", "Netto"}, {"1", "03.01.2027", "850,00"}, {"2", "04.01.2027", "20,00"}}));
  // A list above the table reaches across its columns.
  EXPECT_EQ(
      tabelleAusZeilen(
          {zeile("1.", 75, 760, 10, 9), zeile("Antrag bis Freitag stellen", 93, 760, 10, 260),
           zeile("Bezirk", 96, 700, 10, 34), zeile("Lokal", 229, 700, 10, 30), zeile("Plätze", 360, 700, 10, 31),
           zeile("Nord", 58, 683, 10, 25), zeile("Schule am Ring", 171, 683, 10, 77), zeile("120", 320, 683, 10, 18),
           zeile("Süd", 58, 666, 10, 19), zeile("Rathaus", 171, 666, 10, 39), zeile("85", 320, 666, 10, 12)}),
      (ZellenTabelle{{"1. Antrag bis Freitag stellen"},
                     {"Bezirk", "Lokal", "Plätze"},
                     {"Nord", "Schule am Ring", "120"},
                     {"Süd", "Rathaus", "85"}}));
}

// Cells of several lines, centred as those beside them.
TEST(ExcelExport, UmbrocheneZellen) {
  const auto reihe = [](double oben, const std::string& beleg, const std::string& tag, const std::string& betrag) {
    return std::vector{zeile("ER\x02", 50, oben, 10, 20),   zeile("Bewirtung im Gasthaus, 4 ", 150, oben, 10, 110),
                       zeile(tag, 90, oben - 6, 10, 40),    zeile(betrag, 300, oben - 6, 10, 30),
                       zeile(beleg, 50, oben - 12, 10, 20), zeile("Personen", 150, oben - 12, 10, 40)};
  };
  std::vector<TextZeile> alle = reihe(700, "001", "3.1.2027", "559,25");
  std::ranges::copy(reihe(674, "002", "4.1.2027", "20,00"), std::back_inserter(alle));
  EXPECT_EQ(tabelleAusZeilen(alle),
            (ZellenTabelle{{"ER-001", "3.1.2027", "Bewirtung im Gasthaus, 4 Personen", "559,25"},
                           {"ER-002", "4.1.2027", "Bewirtung im Gasthaus, 4 Personen", "20,00"}}));
  // A row of another build is added: three lines of text, the number and the amount level with the
  // middle one. "Summe" follows 24 below the last line. The result has four rows, with an empty
  // cell for the missing date, and the sum does not become a fourth line of the table top.
  const std::vector<TextZeile> hoch{zeile("Tisch", 150, 648, 10, 30), zeile("aus Eiche", 150, 636, 10, 50),
                                    zeile("003", 50, 636, 10, 20),    zeile("80,00", 300, 636, 10, 30),
                                    zeile("geölt", 150, 624, 10, 30), zeile("Summe", 150, 600, 10, 30)};
  std::ranges::copy(hoch, std::back_inserter(alle));
  const ZellenTabelle t = tabelleAusZeilen(alle);
  ASSERT_EQ(t.size(), 4u);
  EXPECT_EQ(t[2], (std::vector<std::string>{"003", "", "Tisch aus Eiche geölt", "80,00"}));
}

// Of a cell's two lines a redaction has taken one: the other one still stands half a line beside the amount.
TEST(ExcelExport, HalbGeschwaerzteZellen) {
  std::vector<TextZeile> alle;
  const auto reihe = [&](double mitte, const char* tag, const char* oben, const char* unten, const char* betrag) {
    if (*oben) alle.push_back(zeile(oben, 120, mitte + 5, 9, 90));
    alle.push_back(zeile(tag, 50, mitte, 9, 45));
    alle.push_back(zeile(betrag, 300, mitte, 9, 30));
    if (*unten) alle.push_back(zeile(unten, 120, mitte - 5, 9, 110));
  };
  reihe(700, "01.03.2026", "Praxis am Markt", "Sitzung", "-96,50");
  reihe(673, "02.03.2026", "", "Miete April", "-780,00");
  reihe(646, "03.03.2026", "Stadtwerke", "Strom", "-64,00");
  reihe(619, "04.03.2026", "Unterhalt", "", "912,00");
  reihe(592, "05.03.2026", "Markthalle", "Karte", "-43,17");
  // The rows are 27 apart, so half a line up or down is still far from the next row. "Miete April"
  // and "Unterhalt" have to join their dates and amounts, and must not become rows of their own.
  EXPECT_EQ(tabelleAusZeilen(alle), (ZellenTabelle{{"01.03.2026", "Praxis am Markt Sitzung", "-96,50"},
                                                   {"02.03.2026", "Miete April", "-780,00"},
                                                   {"03.03.2026", "Stadtwerke Strom", "-64,00"},
                                                   {"04.03.2026", "Unterhalt", "912,00"},
                                                   {"05.03.2026", "Markthalle Karte", "-43,17"}}));
}

// A cell of the first row has a line above its numbers and one below them, too.
TEST(ExcelExport, UmbrocheneZellenDerErstenReihe) {
  const auto reihe = [](double oben, const std::string& name, const std::string& punkte) {
    return std::vector{zeile(name, 50, oben, 10, 60), zeile("WG", 250, oben, 10, 15), zeile(punkte, 350, oben, 10, 25)};
  };
  std::vector<TextZeile> alle{
      zeile("Name", 50, 722, 10, 25),         zeile("Telefon", 150, 722, 10, 35),    zeile("Wunsch", 250, 722, 10, 35),
      zeile("Punkte", 350, 722, 10, 30),      zeile("0176 55 12", 150, 706, 10, 50), zeile("344", 150, 694, 10, 20),
      zeile("0341 221100", 150, 678, 10, 55), zeile("0152 33 44", 150, 662, 10, 50), zeile("556", 150, 650, 10, 20)};
  for (const auto& r : {reihe(700, "Müller", "1.045"), reihe(678, "Mueller", "980"), reihe(656, "Linh", "975")})
    alle.insert(alle.end(), r.begin(), r.end());
  // The upper telephone line at 706 is nearer to the heading at 722 than a usual row would be. It
  // has to go into the first row and not to the heading. The second number, with a single line,
  // shows that both builds may alternate.
  EXPECT_EQ(tabelleAusZeilen(alle), (ZellenTabelle{{"Name", "Telefon", "Wunsch", "Punkte"},
                                                   {"Müller", "0176 55 12 344", "WG", "1.045"},
                                                   {"Mueller", "0341 221100", "WG", "980"},
                                                   {"Linh", "0152 33 44 556", "WG", "975"}}));
}

// The next lines of cells follow closer than the next row; other texts behind the table stay alone.
TEST(ExcelExport, UmbrocheneZellenObenbuendig) {
  // Here the first lines of all cells are level, and further lines follow 12 below, where the next
  // row is 18 away. "Auf-" and "nahme" are joined without the hyphen.
  const ZellenTabelle t = tabelleAusZeilen(
      {zeile("1", 50, 700, 10, 5), zeile("Beratung und Auf-", 80, 700, 10, 90), zeile("850,00", 300, 700, 10, 30),
       zeile("nahme", 80, 688, 10, 30), zeile("2", 50, 670, 10, 5), zeile("Anfahrt", 80, 670, 10, 40),
       zeile("20,00", 305, 670, 10, 25), zeile("3", 50, 652, 10, 5), zeile("Ventil", 80, 652, 10, 30),
       zeile("7,00", 310, 652, 10, 20), zeile("Mit freundlichen Grüßen", 48, 640, 10, 120)});
  // The greeting follows 12 below the last row, the distance of a second line. It begins at 48,
  // left of each column, and is 120 wide, so it is a row of its own and not the end of "Ventil".
  EXPECT_EQ(t, (ZellenTabelle{{"1", "Beratung und Aufnahme", "850,00"},
                              {"2", "Anfahrt", "20,00"},
                              {"3", "Ventil", "7,00"},
                              {"Mit freundlichen Grüßen"}}));
}

// Spreadsheets: the last lines of all cells stand at the bottom. Their rows may be higher than needed.
TEST(ExcelExport, UmbrocheneZellenUntenbuendig) {
  // Number, last line of the name and quantity stand at the bottom of the row, so the other lines
  // of a name are above it. The first ware has three lines, at 717, 707 and 697, and its number is
  // at 697.
  const auto reihe = [](double oben, const std::string& nummer, const std::string& ware, const std::string& stueck) {
    return std::vector{zeile(nummer, 50, oben, 10, 25), zeile(ware, 100, oben, 10, 60),
                       zeile(stueck, 200, oben, 10, 15)};
  };
  std::vector<TextZeile> alle{zeile("Nummer", 50, 740, 10, 30),         zeile("Ware", 100, 740, 10, 25),
                              zeile("Stück je", 180, 740, 10, 35),      zeile("Karton", 185, 730, 10, 30),
                              zeile("Schraube M8 x", 100, 717, 10, 62), zeile("40 verzinkt", 100, 707, 10, 50)};
  for (const auto& r : {reihe(697, "4006381", "mit Mutter", "100"), reihe(672, "0815123", "Leim", "6")})
    alle.insert(alle.end(), r.begin(), r.end());
  // This line is 13 below "Leim", just as a next row would be, and 10 above "Stulpe". It belongs
  // downwards. The row before it is 25 high for a single line, so a large gap alone does not say
  // that something is missing.
  alle.push_back(zeile("Handschuhe mit", 100, 659, 10, 65));
  for (const auto& r : {reihe(649, "4006399", "Stulpe", "24"), reihe(636, "4006400", "Eimer", "2")})
    alle.insert(alle.end(), r.begin(), r.end());
  // Five rows with the heading, whose last cell has two lines as well. The names have to be
  // complete and in the right rows: "Schraube M8 x 40 verzinkt mit Mutter" is put together from
  // three lines.
  EXPECT_EQ(tabelleAusZeilen(alle), (ZellenTabelle{{"Nummer", "Ware", "Stück je Karton"},
                                                   {"4006381", "Schraube M8 x 40 verzinkt mit Mutter", "100"},
                                                   {"0815123", "Leim", "6"},
                                                   {"4006399", "Handschuhe mit Stulpe", "24"},
                                                   {"4006400", "Eimer", "2"}}));
}

TEST(ExcelExport, NummernEinerSpalteSindAlleText) {
  const ZellenTabelle t{{"Kunde", "0815"}, {"Menge", "Artikel"}, {"12", "4711"},    {"5", "0815"},    {"7", "5512-B"},
                        {"", ""},          {"24", "100234"},     {"Preis", "Jahr"}, {"1,50", "2026"}, {"3", "2025"}};
  // In the column below "Artikel" one entry is "5512-B" and shows that these are names and not
  // amounts. So 4711 and 100234 in the same column must stay texts, across the empty row as well.
  // With the new heading "Jahr" the rule ends: 2026 and 2025 are not in the answer.
  EXPECT_EQ(kennungsZellen(t), (std::set<std::pair<size_t, size_t>>{{2, 1}, {6, 1}}));
  // "1000-1500" is a range and does not turn its neighbours into article numbers. "4711-20", below
  // "4711", does: it repeats that number with an addition.
  EXPECT_TRUE(kennungsZellen({{"1200"}, {"1000-1500"}, {"900"}}).empty());
  EXPECT_EQ(kennungsZellen({{"4711"}, {"4711-20"}}).size(), 1u);
}

// Room 1.10 is not room 1.1.
TEST(ExcelExport, RaumnummernSindKeineBetraege) {
  const ZellenTabelle t{{"Stoff", "Charge", "Raum", "Bestand", "Preis"},
                        {"Ethanol", "00417", "1.10", "2,5 l", "3.50"},
                        {"Aceton", "1.10", "Tresor", "10 l", "4.20"},
                        {"Toluol", "A-0093", "2.10", "5 l", "12.00"},
                        {"Wasser", "1.20", "2", "5 l", "1.10"},
                        {"", "", "Summe", "", ""},
                        {"", "", "20.80", "", ""}};
  // The headings "Charge" and "Raum" say that what stands below them are names. Of "1.10", "2.10"
  // and "1.20" the zero must not get lost. "Tresor" is a text anyway and is not listed. "Summe" in
  // the column ends the list, so 20.80 below it is an amount again, as are the prices.
  EXPECT_EQ(kennungsZellen(t), (std::set<std::pair<size_t, size_t>>{{1, 1}, {1, 2}, {2, 1}, {3, 2}, {4, 1}, {4, 2}}));
  // The English "Charge" is the price of a service, and the whole table around it is English.
  // 12.50 and 8.00 stay amounts. Counting numbers below "Pos." need no protection either.
  EXPECT_TRUE(kennungsZellen({{"Service", "Charge"}, {"Cleaning", "12.50"}, {"Parking", "8.00"}}).empty());
  EXPECT_TRUE(kennungsZellen({{"Pos."}, {"1"}, {"2"}}).empty());
  // The numbers of the rooms have dots, the amounts a comma. Only the latter may say how the
  // document writes decimals, else "2,5 l" would be read wrongly.
  EXPECT_EQ(
      zahlschrift({{"Stoff", "Raum", "Bestand"}, {"Ethanol", "1.14", "2,5 l"}, {"Aceton", "2.14", "1 l"}}).dezimal,
      ',');
  // In the sheet, the room is the text "1.10" and the price beside it the number 936.5. Both have
  // a dot and two digits behind it, so the difference comes from the heading.
  const std::string blatt =
      teil(xlsxErzeugen({{"A", {{"Was", "Raum", "Preis"}, {"Tisch", "1.10", "936.50"}}}}), "xl/worksheets/sheet1.xml");
  EXPECT_NE(blatt.find(">1.10</t>"), std::string::npos) << blatt;
  EXPECT_NE(blatt.find("<v>936.5</v>"), std::string::npos) << blatt;
}

// "850,00-" in a cell that is too narrow; a row of its own says "nothing" with its dash.
TEST(ExcelExport, VorzeichenInDerNaechstenZeile) {
  // Texts that end at 400, whatever their width: the column of the amounts is aligned at the
  // right.
  const auto rechts = [](std::string text, double oben, double breite) {
    return zeile(std::move(text), 400 - breite, oben, 10, breite);
  };
  const ZellenTabelle t =
      tabelleAusZeilen({rechts("850,00", 700, 30), zeile("Miete", 50, 694, 10, 30), rechts("-", 688, 4),
                        zeile("Strom", 50, 670, 10, 30), rechts("20,00", 670, 25), zeile("Gas", 50, 658, 10, 20),
                        rechts("-", 658, 4), rechts("15,00", 640, 25), rechts("-", 628, 4)});
  // "850,00" at 700 and "-" at 688 lie around the label at 694 and make "850,00-". The dash beside
  // "Gas" is on the label's own height and the only thing there, so it stays a dash. The last pair
  // has no label at all, and its dash at 12 below is again the sign of 15,00.
  EXPECT_EQ(t, (ZellenTabelle{{"Miete", "850,00-"}, {"Strom", "20,00"}, {"Gas", "-"}, {"", "15,00-"}}));
}

// Values that are too wide for their cells are read as a whole: else a sign, a digit or thousands are lost.
TEST(ExcelExport, GeteilteWerte) {
  const std::pair<std::pair<const char*, const char*>, const char*> werte[] = {{{"-", "59.269,57"}, "-59.269,57"},
                                                                               {{"107.856,0", "0"}, "107.856,00"},
                                                                               {{"139", "233,32"}, "139 233,32"},
                                                                               {{"-180,6", "%"}, "-180,6 %"},
                                                                               {{"01.05.202", "6"}, "01.05.2026"}};
  // In each case the two pieces are put 6 above and 6 below the label "Strom". The rows before and
  // after have their amounts in the same column at the normal height and show where it is. So both
  // pieces are in one cell, and the question is how to join them.
  for (const auto& [teile, ganz] : werte)
    EXPECT_EQ(tabelleAusZeilen({zeile("Miete", 50, 720, 10, 30), zeile("12,00", 370, 720, 10, 30),
                                zeile(teile.first, 370, 700, 10, 30), zeile("Strom", 50, 694, 10, 30),
                                zeile(teile.second, 370, 688, 10, 30), zeile("Gas", 50, 668, 10, 30),
                                zeile("13,00", 370, 668, 10, 30)}),
              (ZellenTabelle{{"Miete", "12,00"}, {"Strom", ganz}, {"Gas", "13,00"}}));
}

TEST(ExcelExport, AbgeschnitteneTexte) {
  const auto rechts = [](std::string text, double oben, double breite) {
    return zeile(std::move(text), 400 - breite, oben, 10, breite);
  };
  // The middle row is one text of 320 points that was cut where the amount begins. The minus
  // between "Lie" and "850,00" could be a hyphen. As the row needs an amount in the last column,
  // it is the sign of the number: "-850,00".
  const ZellenTabelle t =
      tabelleAusZeilen({zeile("1200", 50, 700, 10, 20), zeile("Bank", 80, 700, 10, 30), rechts("1.250,00", 700, 40),
                        zeile("1400", 50, 688, 10, 20), rechts("Forderungen aus Lie-850,00", 688, 320),
                        zeile("1600", 50, 676, 10, 20), zeile("Miete", 80, 676, 10, 30), rechts("-20,00", 676, 30)});
  EXPECT_EQ(t.at(1), (std::vector<std::string>{"1400", "Forderungen aus Lie", "-850,00"}));
}

// After a result was shortened to "ja", the hours 11 and 21 stood in its column: they end with a narrow digit.
TEST(ExcelExport, NarrowColumnsStayApart) {
  ZellenTabelle soll;
  std::vector<TextZeile> zeilen;
  double y = 700;
  // Each row gives the left and right edge of the hours and the left edge of the result. The
  // widest hours end at 545.7 and the leftmost result begins at 547.8, so the free strip between
  // the columns is about 2 points wide. "11", "21" and "1" end earlier, at 544.0.
  for (const auto& [stunden, links, rechts, theorie, anfang] : {std::tuple{"19", 536.8, 545.5, "offen", 548.3},
                                                                {"4", 541.2, 545.7, "offen", 548.3},
                                                                {"11", 536.8, 544.0, "15.01.2027", 548.9},
                                                                {"21", 536.2, 544.0, "ja", 547.8},
                                                                {"1", 541.9, 544.0, "offen", 548.3},
                                                                {"7", 541.4, 545.7, "offen", 548.3}}) {
    zeilen.push_back({{395, y, 457, y + 7}, "Meier"});
    zeilen.push_back({{links, y, rechts, y + 7}, stunden});
    zeilen.push_back({{anfang, y, anfang + 20, y + 7}, theorie});
    soll.push_back({"Meier", stunden, theorie});
    y -= 13;
  }
  // The rows have different gaps: from 2.6 points for "4" to 4.9 for "11". All of them have to be
  // cut at the same place, so the result is the table as it was given.
  EXPECT_EQ(tabelleAusZeilen(zeilen), soll);
}

TEST(ExcelExport, ZellenNachIhrerLage) {
  // The tops of "Pos" and "Preis" differ by one point and are one row all the same. "1" begins 2
  // points to the right of its heading, "2,50" 3 points. "allein" at 300 gets an empty cell before
  // it.
  const ZellenTabelle t = tabelleAusZeilen({zeile("Pos", 50, 700), zeile("Preis", 300, 701), zeile("1", 52, 680),
                                            zeile("2,50", 303, 680), zeile("allein", 300, 660)});
  EXPECT_EQ(t, (ZellenTabelle{{"Pos", "Preis"}, {"1", "2,50"}, {"", "allein"}}));
  // Dots and lines for writing are dropped, but three dots at the end of a text are a part of it.
  // The underscores below "Preis" leave nothing, so that row ends with "2".
  EXPECT_EQ(tabelleAusZeilen({zeile("Pos", 50, 700), zeile("Preis", 300, 701), zeile("Und so weiter ...", 52, 680),
                              zeile(".......... 2,50", 303, 680), zeile("2", 52, 660), zeile("________", 303, 660)}),
            (ZellenTabelle{{"Pos", "Preis"}, {"Und so weiter ...", "2,50"}, {"2"}}));
  // TeX sets the dots apart.
  EXPECT_EQ(tabelleAusZeilen({zeile("Schuber . . . . . . . .12,00", 50, 700, 10, 300),
                              zeile("Halbleder . . . . . . 146,00", 50, 688, 10, 300)}),
            (ZellenTabelle{{"Schuber", "12,00"}, {"Halbleder", "146,00"}}));
  // Dots around an amount go and the comma in it stays, while the two dots of "1..5" between
  // digits are a range. In the next case an amount is freed from the underscores on both sides.
  EXPECT_EQ(tabelleAusZeilen({zeile("..100,25..", 50, 700), zeile("Los 1..5", 300, 700)}),
            (ZellenTabelle{{"100,25", "Los 1..5"}}));
  EXPECT_EQ(tabelleAusZeilen({zeile("Summe: _12,50__________", 50, 700)}), (ZellenTabelle{{"Summe: 12,50"}}));
  // Numbers stand at the right of their column, headings in its middle.
  EXPECT_EQ(tabelleAusZeilen({zeile("Ware", 80, 700, 10, 30), zeile("Preis", 300, 700, 10, 30),
                              zeile("Farbe", 50, 688, 10, 90), zeile("1.250,00", 290, 688, 10, 50),
                              zeile("Holz", 50, 676, 10, 40), zeile("5,00", 315, 676, 10, 25),
                              zeile("Summe 1.255,00", 250, 664, 10, 90), zeile("seit 2020", 290, 652, 10, 50),
                              zeile("Ein langer Satz über die ganze Breite der Tabelle", 50, 636, 10, 400)}),
            (ZellenTabelle{{"Ware", "Preis"},
                           {"Farbe", "1.250,00"},
                           {"Holz", "5,00"},
                           {"Summe", "1.255,00"},
                           {"", "seit 2020"},
                           {"Ein langer Satz über die ganze Breite der Tabelle"}}));
  // A sheet's name must not hold a slash, and capitals make no difference between names. "A/B"
  // therefore comes so close to "a b" that the second one gets a number. The first sheet also
  // shows that "2,50" is stored as 2.5.
  const Bytes datei = xlsxErzeugen({{"A/B", t}, {"a b", {}}});
  EXPECT_NE(zellenVon(datei).find("<c r=\"B2\"><v>2.5</v></c>"), std::string::npos);
  EXPECT_NE(teil(datei, "xl/workbook.xml").find("name=\"a b (2)\""), std::string::npos);
}

// The same words below one another are no columns, and a sign belongs to its amount.
TEST(ExcelExport, GleicheWorteUndEinzelneZeichen) {
  std::string inhalt;
  // Five rows with the same words, and "AG" 36 points behind the beginning of "Telefon". As the
  // gap is at the same place in each row, it could be taken for the border of a column. The amount
  // and its "S" are separate texts in the same way.
  for (int i = 0; i < 5; ++i) {
    const std::string y = std::to_string(700 - 14 * i);
    inhalt += "BT /F1 10 Tf 72 " + y + " Td (Telefon) Tj ET BT /F1 10 Tf 108.2 " + y +
              " Td (AG) Tj ET BT /F1 10 Tf 300 " + y + " Td (1" + std::to_string(i) + ",50) Tj ET BT /F1 10 Tf 328 " +
              y + " Td (S) Tj ET ";
  }
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // Name and addition are one cell with a blank. The "S" for the debit side makes its amount
  // negative: the row with `i` = 4 gives -14.5. It must not be put into a column of its own, where
  // nobody would add it up.
  for (const char* zelle : {">Telefon AG<", "<v>-14.5</v>"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// Spreadsheets: headings at the left of wide columns, dates and numbers at the right. Amounts in turn in two columns
// stay there.
TEST(ExcelExport, UeberschriftenBreiterSpalten) {
  // "Tag" lies from 50 to 65 and its dates from 90 to 140, "Soll" from 150 to 165 and its amount
  // from 200 to 240. So no value is below its heading. Each stands between its own heading and the
  // next one, and that decides. The two amounts are in different rows and columns.
  const ZellenTabelle t = tabelleAusZeilen({zeile("Tag", 50, 700, 10, 15), zeile("Soll", 150, 700, 10, 15),
                                            zeile("Haben", 250, 700, 10, 30), zeile("03.12.2026", 90, 688, 10, 50),
                                            zeile("1.250,00", 200, 688, 10, 40), zeile("04.12.2026", 90, 676, 10, 50),
                                            zeile("5,00", 320, 676, 10, 20)});
  EXPECT_EQ(t, (ZellenTabelle{{"Tag", "Soll", "Haben"}, {"03.12.2026", "1.250,00"}, {"04.12.2026", "", "5,00"}}));
}

// An amount that is wider than its heading reaches as far to the left as the columns of another table on the page.
TEST(ExcelExport, AmountsWiderThanTheirHeading) {
  // The amount of the first table reaches from 173 to 239, its heading from 199 to 237. Further
  // down, the second column ends at 136 + 39 = 175, so the amount lies over that column by 2
  // points.
  const ZellenTabelle t = tabelleAusZeilen({zeile("Jahr", 68, 700, 10, 40), zeile("Messbetrag", 199, 700, 10, 38),
                                            zeile("2025", 68, 688, 10, 22), zeile("3.412,00 EUR", 173, 688, 10, 66),
                                            zeile("Betrag", 68, 600, 10, 32), zeile("3.241,00", 136, 600, 10, 39),
                                            zeile("3.242,60", 198, 600, 10, 39), zeile("Rest", 68, 588, 10, 32),
                                            zeile("2.000,00", 136, 588, 10, 39), zeile("1.000,00", 198, 588, 10, 39)});
  // It has to go to the column where most of it is, below "Messbetrag". The column of the other
  // table remains as an empty cell in the first two rows, since all tables of a page share their
  // columns.
  EXPECT_EQ(t[0], (std::vector<std::string>{"Jahr", "", "Messbetrag"}));
  EXPECT_EQ(t[1], (std::vector<std::string>{"2025", "", "3.412,00 EUR"}));
}

// Where browsers print narrow columns, a heading runs into the next one.
TEST(ExcelExport, UeberschriftenUeberEngenSpalten) {
  const std::vector<std::vector<std::string>> reihen{{"Nr.", "Name", "Bisheriger Wohnort", "Land"},
                                                     {"101", "Ott", "Gera", "Reuss"},
                                                     {"102", "Wolf", "Brody", "Galizien"},
                                                     {"103", "Kowalska", "Lodz", "Polen"}};
  // The columns begin at 50, 90, 200 and 280. "Bisheriger Wohnort" in the size 10 is wider than
  // the 80 points it has, so it touches "Land" or lies over it. In the rows below, all cells are
  // short.
  constexpr std::array<int, 4> ORTE{50, 90, 200, 280};
  std::string inhalt;
  for (size_t i = 0; i < reihen.size(); ++i)
    for (size_t s = 0; s < ORTE.size(); ++s)
      inhalt += "BT /F1 10 Tf " + std::to_string(ORTE.at(s)) + " " + std::to_string(700 - 18 * i) + " Td (" +
                reihen[i][s] + ") Tj ET ";
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  for (const char* zelle : {">Bisheriger Wohnort<", ">Land<", ">Galizien<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
  // Four columns and no fifth: the long heading is one cell and "Land" the next. A cell in E would
  // mean that the heading was cut at its blank or that "Land" had been moved on.
  EXPECT_EQ(blatt.find("<c r=\"E"), std::string::npos) << blatt;
}

// Redacted sentences have gaps above a table: no word of them is lost, and none comes twice.
TEST(ExcelExport, SaetzeMitLueckenUeberTabellen) {
  std::string inhalt;
  const auto text = [&](double x, double y, const std::string& t) {
    inhalt += "BT /F1 9 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  // Sentences from which names were taken out: the pieces on one height begin at odd places, such
  // as 57, 276 and 474. One of them is a single comma. Their edges have nothing to do with the
  // columns of the table that follows at 502.
  text(57, 576, "Werkstatt Ott. Anwesend waren der Halter");
  text(118, 564, ", dessen Ehefrau Sabine");
  text(346, 564, "und der Meister Ott. Herr");
  text(57, 552,
       "Grundstueck Eisenbahnweg 77 gefahren. Die Zeugin, die auf der anderen Seite der Strasse stand und wartet");
  text(57, 540, "\\(erreichbar unter");
  text(276, 540, ", mobil");
  text(474, 540, ",");
  text(138, 528, "\\) sagt dies; ihre Bankverbindung ist bekannt.");
  text(57, 516, "Kosten: unbekannt.");
  const std::vector<std::vector<std::string>> reihen{{"Pos.", "Arbeit", "AW", "Satz", "Betrag"},
                                                     {"1", "Stossstange ersetzen", "14", "12,80", "179,20"},
                                                     {"2", "Lack", "22", "12,80", "281,60"},
                                                     {"3", "Licht", "40", "14,10", "564,00"}};
  constexpr std::array<double, 5> ORTE{59, 95, 416, 446, 490};
  for (size_t i = 0; i < reihen.size(); ++i)
    for (size_t s = 0; s < ORTE.size(); ++s) text(ORTE.at(s), 502 - 14 * double(i), reihen[i][s]);
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // Each of these words has to be found once and not a second time. Both mistakes are possible
  // when pieces of a sentence are divided among columns: a word falls between two of them, or two
  // of them claim it.
  for (const char* wort : {"erreichbar", "mobil", "Sabine", "Meister", "sagt dies"}) {
    const size_t ort = blatt.find(wort);
    EXPECT_NE(ort, std::string::npos) << wort << "\n" << blatt;
    EXPECT_EQ(blatt.find(wort, ort + 1), std::string::npos) << wort << "\n" << blatt;
  }
}

TEST(ExcelExport, MehrereTabellenUntereinander) {
  std::vector<TextZeile> alle;
  ZellenTabelle soll;
  for (int t = 0; t < 3; ++t) {
    // Three equal tables, 100 points apart, with rows 12 apart. Their headings "Preis" lie from
    // 200 to 220, and the amounts end at 300 without touching them. Each table has to be read in
    // the same way, so the result is three times the same rows without anything between them.
    const double y = 700 - 100 * t;
    alle.insert(alle.end(), {zeile("Artikel", 50, y, 10, 30), zeile("Preis", 200, y, 10, 20),
                             zeile("Holz", 50, y - 12, 10, 30), zeile("1.250,00", 260, y - 12, 10, 40),
                             zeile("Leim", 50, y - 24, 10, 30), zeile("5,00", 280, y - 24, 10, 20)});
    soll.insert(soll.end(), {{"Artikel", "Preis"}, {"Holz", "1.250,00"}, {"Leim", "5,00"}});
  }
  EXPECT_EQ(tabelleAusZeilen(alle), soll);
}

// The widest text of a column ends where a blank could be.
TEST(ExcelExport, VolleSpalten) {
  // The second column begins 75 points to the right of the first. "Handschuh" fills most of this,
  // so the gap behind it is not wider than one between words. The other two rows show that there
  // is a column, and "gelb" must be a cell of its own.
  std::string inhalt = "BT /F1 12 Tf 72 740 Td ";
  for (const char* zeile :
       {"(Hut) Tj 75 0 Td (rot) Tj", "(Rad) Tj 75 0 Td (blau) Tj", "(Handschuh) Tj 75 0 Td (gelb) Tj"})
    inhalt += std::string(zeile) + " -75 -14 Td ";
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt + "ET"}}))), "xl/worksheets/sheet1.xml");
  for (const char* zelle : {">Handschuh<", ">gelb<"}) EXPECT_NE(blatt.find(zelle), std::string::npos) << blatt;
}

// A page whose font has these widths everywhere: digits 0.556, blanks and marks 0.278 of its size.
Bytes mitBreiten(const std::string& inhalt) {
  std::string breiten;
  // One width for each code from 32 to 128: 278 up to "/", 556 from "0" on. A text's width can be
  // worked out by hand in this way: "1000" at a size of 10 is 4 * 5.56 = 22.24 points, and a blank
  // is 2.78.
  for (int z = ' '; z <= 128; ++z) breiten += z < '0' ? "278 " : "556 ";
  return testPdf({{inhalt, "/MediaBox [0 0 612 792] /Resources << /Font << /F1 6 0 R >> >>"}},
                 {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding /FirstChar 32 "
                  "/LastChar 128 /Widths [" +
                  breiten + "] >>"});
}

// Narrow tables: numbers at the right of their cells, texts at the left of the next ones.
TEST(ExcelExport, EngeSpalten) {
  std::string inhalt;
  const auto text = [&](double x, int reihe, const std::string& t) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(700 - 14 * reihe) + " Td (" + t + ") Tj ET ";
  };
  for (int i = 0; i < 5; ++i) {
    // The number ends at 72 + 22.24 = 94.24 and the ware begins at 96, so the gap is 1.76, less
    // than a blank. The price with its euro sign ends at 338.92, and "Personen" begins at 342,
    // with 3.08 between them.
    text(72, i, "100" + std::to_string(i));  // 22.24 wide
    text(96, i, "Ware " + std::string(size_t(i + 1), 'x'));
    const bool breit = i == 2;  // its amount ends like the others, and begins close to the quantity
    text(172.2, i, "7");
    // The long amount of row 3 begins at 189.44, where the quantity 7 has ended at 177.76. In the
    // other rows the gap there is about 31 points.
    text(breit ? 189.44 : 208.88, i, breit ? "1.250,00" : "50,00");
    text(300, i, "20" + std::to_string(i) + ",50 \\200");  // 38.92 wide
    text(342, i, "Personen");
  }
  const std::string blatt = zellenVon(abwarten(gepruefteMappe(mitBreiten(inhalt))));
  // Numbers on the left, texts and amounts have to be split in spite of the small gaps. Row 3 is
  // checked by its cells: C3 is 7 and D3 is 1250, and in row 4 the shorter amount is in D as well.
  for (const char* zelle : {"\"A5\"><v>1004<", ">Ware xxxxx<", "\"C3\"><v>7<", "\"D3\"><v>1250<", "\"D4\"><v>50<",
                            "<v>204.5<", ">Personen<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// Printed to a file once more, each row is one text, and its cells nearly touch.
TEST(ExcelExport, RowsOfOneTextKeepTheirNumbers) {
  // A row is a single array: -2000 leaves 20 points between the date and the hours, -185 only 1.85
  // between the hours and the words. That is less than a blank in this font, which has 2.78. The
  // words are long in three rows and short in one.
  std::string inhalt;
  for (int i = 0; i < 4; ++i)
    inhalt += "BT /F1 10 Tf 50 " + std::to_string(700 - 14 * i) + " Td [(0" + std::to_string(i + 1) +
              ".03.2026) -2000 (" + std::to_string(6 + i) + ",00) -185 (" +
              (i == 1 ? "Urlaub" : "Dienstreise nach Halle") + ")] TJ ET ";
  const std::string blatt = teil(abwarten(gepruefteMappe(mitBreiten(inhalt))), "xl/worksheets/sheet1.xml");
  // The hours 6 to 9 have to be numbers in cells of their own. "6,00 Dienstreise" read as one text
  // would leave a sum with nothing to add.
  for (const char* zelle : {"<v>6<", "<v>7<", "<v>8<", "<v>9<", ">Dienstreise nach Halle<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// Rows and cells of a changed page are told by the marks that it has: the copy for exports keeps them, also beside
// notes.
TEST(TextExport, ChangedPagesAreReadAsBefore) {
  const auto b =
      geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td (Miete 900 Euro) Tj ET BT /F1 12 Tf 72 600 Td (Ort) Tj ET"}}));
  // A sentence of the page is replaced by a longer one within the given rectangle. This changes
  // the page's content, and `hatAufbaumarken` asks whether the copy still has the marks that tell
  // its rows and cells.
  abwarten(b->textAendern(0, {.rechteck = {72, 690, 260, 720}, .alt = "Miete 900 Euro", .neu = "Miete 1200 Euro"}));
  EXPECT_TRUE(hatAufbaumarken(PdfRoh(abwarten(fuerTextExport(b)))));
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{300, 500}}, .text = "ok", .schriftgroesse = 12}));
  // The second time a note lies on the page, so the copy has to be flattened. The marks must
  // survive this as well.
  EXPECT_TRUE(hatAufbaumarken(PdfRoh(abwarten(fuerTextExport(b)))));
}

// Notes on free places of a page with a table: beside amounts, between rows, over two of them.
TEST(TextExport, WhatIsTypedOnAPageChangesNothingThatItSays) {
  std::string inhalt = "BT /F1 10 Tf 58 740 Td (Liste der Gruppen) Tj ET ";
  int y = 713;
  for (const char* zeile : {"29.05.) Tj 70 0 Td (Schule) Tj 170 0 Td (30) Tj 80 0 Td (90,00",
                            "30.05.) Tj 70 0 Td (Verein) Tj 170 0 Td (18) Tj 80 0 Td (54,00",
                            "31.05.) Tj 70 0 Td (Familie) Tj 170 0 Td (12) Tj 80 0 Td (36,00"})
    inhalt += "BT /F1 9 Tf 58 " + std::to_string(y -= 13) + " Td (" + zeile + ") Tj ET ";
  const auto dokument = geoeffnet(mitBreiten(inhalt));
  const auto werte = [](const Bytes& excel) {  // amounts and texts, without their places
    std::vector<std::string> aus;
    // Cut at the beginning of each cell, a piece has either a `<v>` or a text. `find` answers the
    // largest possible number when there is nothing, so the smaller of the two is the right one.
    // Empty cells have neither and are left out.
    for (const std::string& t : geteilt(teil(excel, "xl/worksheets/sheet1.xml"), "<c r=")) {
      const size_t von = std::min(t.find("<v>"), t.find("\">", t.find("<t ")));
      if (von != t.npos) aus.push_back(t.substr(von, t.find("</", von) - von));
    }
    return aus;
  };
  const auto alle = [&] {
    const Bytes pdf = abwarten(fuerTextExport(dokument));
    return std::tuple(abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten),
                      werte(abwarten(gepruefteMappe(pdf))));
  };
  // What all three ways out say without a note is the measure for the rest of the test.
  const auto [text, word, excel] = alle();
  for (const auto& [x, hoehe] :
       {std::pair{405.0, 712.0}, {300.0, 708.0}, {180.0, 700.0}, {20.0, 690.0}, {333.0, 715.0}})
    for (const std::string notiz : {"ok", "77,25", "4"}) {
      dokument->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, hoehe}}, .text = notiz, .schriftgroesse = 12}));
      // Five places and three notes make fifteen rounds: a word, an amount that looks like the
      // others, and a single digit. The note is taken back right after reading, so each round
      // starts from the same document.
      auto [textMit, wordMit, excelMit] = alle();
      dokument->rueckgaengig();
      const std::string ort = notiz + " " + std::to_string(x) + " " + std::to_string(hoehe);
      const auto worte = [&](const std::string& t) {
        std::vector<std::string> aus = woerter(t);
        std::ranges::sort(aus);
        return aus;
      };
      // The words are sorted before they are compared, so the note may stand anywhere, but no word
      // may be lost, cut or joined with it. The sheet must have exactly one filled cell more, and
      // each former value once: an amount that had swallowed the note would be missing.
      EXPECT_EQ(worte(textMit), worte(text + " " + notiz)) << ort;
      EXPECT_EQ(worte(wordMit), worte(word + " " + notiz)) << ort;
      EXPECT_EQ(excelMit.size(), excel.size() + 1) << ort;
      for (const std::string& wert : excel) EXPECT_EQ(std::ranges::count(excelMit, wert), 1) << wert << " " << ort;
    }
}

// Forms on paper: what was typed on a line is no part of the line, and stands there once.
TEST(TextExport, AFieldWithBoxesHoldsOneWord) {
  const auto gelesen = [](const std::u16string& text, double kasten) {
    PdfPageRawText t;
    for (const char16_t c : text) {
      // Puts characters on a line. Digits and blanks alternate, so a digit has an even index, and
      // half of it counts the boxes: with 50 points for each, the digits are at 100, 150, 200. A
      // digit is 6 wide, and a blank gets a rectangle without any extent.
      const double x = 100 + kasten * double(t.fullText.size()) / 2;
      t.fullText += c;
      t.charRects.push_back(c == u' ' ? PdfRechteck{x, 0, x, 0} : PdfRechteck{x, 0, x + 6, 10});
    }
    return getippteTexte({{t}}).at(0).text;
  };
  // At a distance of 50 the gaps are 44 points wide. Nobody types like this, so these are boxes of
  // one field, and the blanks between its digits go. At 9 the gap is 3, as wide as a normal blank,
  // and it stays.
  EXPECT_EQ(gelesen(u"3 6 0 4 1", 50), "36041");
  EXPECT_EQ(gelesen(u"1 2 3", 9), "1 2 3") << "typed so";
}

TEST(ExcelExport, GetipptesAufLinien) {
  // One printed text has two labels with their lines and five blanks between them. The answers are
  // set in a size of 12 just above the same baseline. In the second row a "1" is typed on the
  // short line behind "von", while the printed words have a "1" as well.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 56 700 Td (Name: ________________     Datum: ________________) Tj ET "
                "BT /F1 12 Tf 100 700.2 Td (Emil) Tj ET BT /F1 12 Tf 235 700.2 Td (4.1.27) Tj ET "
                "BT /F1 10 Tf 56 680 Td (Kind 1 von ____ ) Tj 130 0 Td (Klasse: ____) Tj ET BT /F1 12 Tf 115 680 Td "
                "(1) Tj ET"}});
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml"),
                    word = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
  // The date is compared as each format has it: 4.1.27 is day 46391 in the sheet and remains a
  // text in Word. Every word has to be there once: a label that is found twice would show that the
  // line was told again with its answer.
  for (const auto& [text, datum] : {std::pair(blatt, "<v>46391<"), std::pair(word, "4.1.27")})
    for (const std::string wort : {"Name:", "Emil", "Datum:", datum, "Kind 1", "Klasse:"}) {
      const size_t ort = text.find(wort);
      EXPECT_NE(ort, text.npos) << wort << "\n" << text;
      EXPECT_EQ(text.find(wort, ort + 1), text.npos) << wort << "\n" << text;
    }
}

// Medical papers have shares and spreads behind their numbers: 42.1 percent became -42.1 in a column of its own.
TEST(ExcelExport, SharesBehindTheirNumbers) {
  std::string page;
  double y = 700;
  for (const auto& row :
       std::vector<std::array<const char*, 4>>{{"Variable", "Control", "Early", "p"},
                                               {"Age, years", "71.4 \261 9.8", "70.9 \261 10.2", "0.62"},
                                               {"Female, n", "88 (42.1)", "91 (43.3)", "0.81"},
                                               {"LVEF, %", "37.2", "36.8", "0.55"},
                                               {"Diabetes, n", "71 (34.0)", "66 (31.4)", "0.58"}}) {
    for (size_t i = 0; i < row.size(); ++i) {
      // \261 is the plus-minus sign. The first column begins at 60; the others end at 210, 280 and
      // 350, since the width of each text is taken off its right edge. So "88 (42.1)" and "71.4 ±
      // 9.8" are wider than the plain numbers but end with them.
      const double width = 10 * standardTextBreite(row[i], false, "helvetica");
      page += "BT /F1 10 Tf " + std::to_string(i == 0 ? 60 : 140 + 70 * double(i) - width) + " " + std::to_string(y) +
              " Td (" + row[i] + ") Tj ET ";
    }
    y -= 14;
  }
  const std::string sheet = teil(abwarten(gepruefteMappe(testPdf({{page}}))), "xl/worksheets/sheet1.xml");
  // Number and share stay one text in one cell. The last check looks for any negative number in
  // the whole sheet: brackets mean "below zero" in accounts, and here none of them may be read so.
  for (const char* text : {"88 (42.1)", "66 (31.4)", "<v>37.2</v>"}) EXPECT_NE(sheet.find(text), sheet.npos) << sheet;
  EXPECT_EQ(sheet.find("<v>-"), sheet.npos) << sheet;
}

// Who fills in a list taps on its rows: what is typed then hangs half a line lower, between two of them.
TEST(TextExport, TypedBesideTheRowThatWasTapped) {
  for (const double tapped : {3.5, 5.0, 8.0, 11.0, 12.5}) {  // above the baseline
    // Four rows, 14 points apart, each a text object of its own through `0 0 Td T*`. The height
    // that was tapped runs from 3.5 to 12.5 above the baseline, which covers nearly a whole row.
    std::string page = "BT /F1 10 Tf 14 TL 60 700 Td ";
    for (const char* row : {"Albers, Mia", "Brandt, Jonas", "Celik, Ayla", "Dorn, Lena"})
      page += "(" + std::string(row) + ") Tj 0 0 Td T* ";
    const auto document = geoeffnet(testPdf({{page + "ET"}}));
    const auto typed = [&](double x, double row, const char* text) {
      document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                                       .punkte = {{x, 700 - 14 * row + tapped}},
                                                       .text = text,
                                                       .schriftgroesse = 12}));
    };
    typed(250, 1, "12,50"), typed(330, 1, "bar"), typed(250, 2, "7,00"), typed(250, 3, "9,20");
    // Row 4 is skipped and "Summe" is typed in row 5, so below the printed list there is a row
    // made only of typed texts. The label at 60 and the amount at 250 have to find each other
    // there.
    typed(60, 5, "Summe"), typed(250, 5, "28,70");
    const Bytes pdf = abwarten(fuerTextExport(document));
    // The same lines are expected for each height. At 3.5 a text of size 12 hangs well below its
    // own row and overlaps the next, so the row is decided by the point that was tapped. "12,50"
    // and "bar" share a row and stay in the order from left to right.
    EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0),
              "Albers, Mia\nBrandt, Jonas 12,50 bar\nCelik, Ayla 7,00\nDorn, Lena 9,20\nSumme 28,70")
        << tapped;
    const std::string sheet = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
    const size_t row = sheet.find("<row r=\"2\">");
    // In the sheet, 12.5 has to stand before the end of the second row, which is that of Jonas
    // Brandt.
    EXPECT_LT(sheet.find("<v>12.5</v>", row), sheet.find("</row>", row)) << tapped << sheet;
  }
}

// The total of a form, to the right of its short lines: it stood below the address, the last line that reached so far.
TEST(TextExport, TypedFarBelowALongLine) {
  std::string page = "BT /F1 10 Tf 60 700 Td (Please fill in this form and send it back to us within two weeks.) Tj ";
  // The long sentence is at 700, and the four short lines follow 40 apart, at 660, 620, 580 and
  // 540. At 300 there is nothing below the sentence, so for the typed amount the nearest print
  // above it in its column is far away.
  for (const char* line : {"1. Owner", "2. First dog", "3. Second dog", "4. Payment"})
    page += "0 -40 Td (" + std::string(line) + ") Tj ";
  const auto document = geoeffnet(testPdf({{page + "ET"}}));
  tippen(document, 300, 600, "144,00");  // between the second and the third one
  const Bytes pdf = abwarten(fuerTextExport(document));
  for (const std::string& text :
       {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)}) {
    // The amount at 600 lies half way between "First dog" and "Second dog". It has to be told
    // between them, in the plain text as in Word. By height it belongs there; by what reaches
    // above it, it would follow the sentence.
    EXPECT_LT(text.find("First"), text.find("144,00")) << text;
    EXPECT_LT(text.find("144,00"), text.find("Second")) << text;
  }
}

// The total of a roster stands below its rules. Read without them, the hours were in no column with their heading.
TEST(TextExport, TotalBelowDrawnCells) {
  std::string page;
  const auto text = [&](double x, int y, const std::string& words) {
    page += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET ";
  };
  const std::array<std::array<const char*, 4>, 4> rows{
      {{"Name", "Mo", "Di", "Std."}, {"Ahrens", "S", "F", "45"}, {"Celik", "U", "S", "58"}, {"Gall", "F", "M", "78"}}};
  for (int row = 0; row < 4; ++row)
    for (int i = 0; i < 4; ++i) {
      // The first column is 80 wide from 50 on, the others 50 from 130, 180 and 230 on. The rows
      // are 16 high, and the lowest begins at 652. The hours begin at 266.9, far to the right of
      // their heading at 232.
      const int x = i == 0 ? 50 : 80 + 50 * i, y = 700 - 16 * row;
      page += std::to_string(x) + " " + std::to_string(y) + (i == 0 ? " 80" : " 50") + " 16 re S ";
      text(i == 3 && row > 0 ? 266.9 : x + 2, y + 4, rows[size_t(row)][size_t(i)]);
    }
  // Both lines below the table are outside of all drawn cells, at 640 and 626, and their numbers
  // of three digits begin at 261.3.
  text(52, 640, "Summe"), text(261.3, 640, "181"), text(52, 626, "Soll"), text(261.3, 626, "190");
  const std::string sheet = teil(abwarten(gepruefteMappe(testPdf({{page}}))), "xl/worksheets/sheet1.xml");
  for (const auto& [cell, words] :
       {std::pair("D1", "Std."), {"D2", "45"}, {"D4", "78"}, {"D5", "181"}, {"D6", "190"}}) {
    // Looks up the cell by its name and asks that the words come before its end tag. D5 and D6 are
    // the two totals. They have to continue the column "Std." although no rule leads to them.
    const size_t from = sheet.find("<c r=\"" + std::string(cell) + "\"");
    EXPECT_LT(sheet.find(words, from), sheet.find("</c>", from)) << cell << " " << words << "\n" << sheet;
  }
}

// High cells have room below the words of their row; in the last row, what was typed there stood behind the table.
TEST(TextExport, TypedIntoDrawnCells) {
  std::string page;
  for (const int x : {50, 150, 250})
    for (const int y : {680, 620, 560})
      page += std::to_string(x) + " " + std::to_string(y) + " 100 " + (y == 680 ? "20" : "60") + " re S ";
  const auto text = [&](int x, int y, const std::string& words) {
    page += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET ";
  };
  text(54, 686, "Ort"), text(154, 686, "Pause"), text(254, 686, "Bus");
  text(54, 668, "Schulhof"), text(254, 668, "frei"), text(54, 608, "Mensa");
  const auto document = geoeffnet(testPdf({{page}}));
  const auto typed = [&](double x, double y, const char* words) {
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = words, .schriftgroesse = 12}));
  };
  // The heights are the upper edges of the texts. "Reimers" at 645 and "ab Mai" at 655 are in the
  // row from 620 to 680; "Otto" at 585 and "Celik" at 600 are in the one below, from 560 to 620.
  typed(156, 645, "Reimers"), typed(154, 585, "Otto"), typed(256, 600, "Celik"), typed(256, 655, "ab Mai");
  const Bytes pdf = abwarten(fuerTextExport(document));
  const std::string sheet = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // "ab Mai" comes below "frei" in the same drawn cell and gets a row of its own in the sheet, row
  // 3. "Mensa" and its two names are then row 4. Each text has to keep its column, also in the
  // last row, where nothing is printed below.
  for (const auto& [cell, words] : {std::pair("B2", "Reimers"), {"C3", "ab Mai"}, {"B4", "Otto"}, {"C4", "Celik"}}) {
    const size_t from = sheet.find("<c r=\"" + std::string(cell) + "\"");
    EXPECT_LT(sheet.find(words, from), sheet.find("</c>", from)) << cell << " " << words << "\n" << sheet;
  }
  // In the plain text a drawn row is one line, told cell by cell: "frei ab Mai" stays together as
  // the content of one cell.
  EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0), "Ort Pause Bus\nSchulhof Reimers frei ab Mai\nMensa Otto Celik");
}

// Lists that a spreadsheet has fitted to the page have rows lower than what people type: it stood one row too high.
TEST(TextExport, TypedLargerThanTheRowsOfATable) {
  std::string page;
  // Five rows of 9 points with words in a size of 7. The lists may have fewer than three texts;
  // the rest of such a row are null pointers and are not written.
  for (const int x : {50, 150, 250})
    for (int row = 0; row < 5; ++row) page += std::to_string(x) + " " + std::to_string(700 - 9 * row) + " 100 9 re S ";
  const std::array<std::array<const char*, 3>, 5> words{
      {{"Name", "Ort", "Hinweis"}, {"Berg", "Basis"}, {"Groll", "Set"}, {"Haddad", "Hotel"}, {"Popp", "Licht"}}};
  for (size_t row = 0; row < words.size(); ++row)
    for (size_t i = 0; i < 3; ++i)
      if (words[row][i])
        page += "BT /F1 7 Tf " + std::to_string(52 + 100 * i) + " " + std::to_string(703 - 9 * int(row)) + " Td (" +
                words[row][i] + ") Tj ET ";
  const auto document = geoeffnet(testPdf({{page}}));
  const auto typed = [&](int row, const char* text) {
    constexpr double ABOVE = 10.3;  // the line of the words beside it, as a tap places it
    // For row 1 the upper edge is 703 - 9 + 10.3 = 704.3. The cell of that row reaches only from
    // 691 to 700, so the point already lies in the heading's cell. The baseline of the typed text
    // is what agrees with its row.
    document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                                     .punkte = {{253, 703 - 9 * row + ABOVE}},
                                                     .text = text,
                                                     .schriftgroesse = 12}));
  };
  typed(1, "Urlaub"), typed(2, "krank"), typed(4, "spaeter");
  const std::string sheet =
      teil(abwarten(gepruefteMappe(abwarten(fuerTextExport(document)))), "xl/worksheets/sheet1.xml");
  // C2, C3 and C5 are the rows of Berg, Groll and Popp. C4 has nothing typed in it. A reading by
  // the upper edge would move all three texts up by one row, and the first one into the heading.
  for (const auto& [cell, text] : {std::pair("C2", "Urlaub"), {"C3", "krank"}, {"C5", "spaeter"}}) {
    const size_t from = sheet.find("<c r=\"" + std::string(cell) + "\"");
    EXPECT_LT(sheet.find(text, from), sheet.find("</c>", from)) << cell << " " << text << "\n" << sheet;
  }
}

// Printed once more, a check list has the boxes of each row behind its words: "ja nein ☒ ☐".
TEST(ExcelExport, BoxesWrittenBehindTheirAnswers) {
  // In this file each row has its words first and the boxes behind them. Every box has to be put
  // before its own answer, and both ways of ticking occur, so that a fixed order of the signs
  // cannot pass.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/checkliste_cairo.pdf");
  const std::string sheet = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  for (const char* answer : {"☒ ja ☐ nein", "☐ ja ☒ nein"}) EXPECT_NE(sheet.find(answer), sheet.npos) << sheet;
}

// No font of this computer may have the letters of a name: people see boxes, but other formats need no font here. Where
// one has them, it draws some letters as one, and signs before those that they follow.
TEST(TextExport, LettersThatNoFontHas) {
  const std::string page = "BT /F1 10 Tf 50 700 Td (Name:) Tj 0 -30 Td (Ort:) Tj 0 -30 Td (Amt:) Tj ET";
  // An Ethiopic, a Khmer and an Indian name. Khmer and Devanagari are drawn with joined letters
  // and with vowel signs that stand to the left of the consonant they follow. Reading the drawn
  // signs would therefore change their order: the text has to come from what was typed.
  const std::string name = "\u12A0\u1260\u1260 \u1270\u1235\u134B", place = "\u179F\u17D2\u179A\u17B8";
  const std::string woman = "\u0915\u093F\u0930\u0923 \u0936\u0930\u094D\u092E\u093E";
  const auto typed = geoeffnet(testPdf({{page}}));
  typed->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{90, 710}}, .text = name, .schriftgroesse = 12}));
  // The three ways to put text on a page are used: an annotation behind "Name:", a field behind
  // "Ort:" and text in the page itself behind "Amt:". The last one mixes both scripts with Latin
  // letters and brackets.
  typed->feldHinzufuegen(0, neuesFeld({.name = "Ort",
                                       .typ = FeldTyp::text,
                                       .rechteck = {90, 664, 300, 684},
                                       .wert = "Haus " + place,
                                       .schriftgroesse = 10}));
  typed->seitenTextHinzufuegen(0, {.position = {90, 648}, .text = "A " + name + " B " + woman + " (2)", .groesse = 10});
  // The same document is read twice, as it is in memory and again after saving and opening. The
  // names must not depend on something that only the running program knows. No hint is expected,
  // since nothing is lost, whatever fonts there are.
  for (const auto& document : {typed, geoeffnet(abwarten(typed->speichern()))}) {
    std::string hint;
    const Bytes pdf = abwarten(fuerTextExport(document, &hint));
    EXPECT_EQ(hint, "");
    EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0),
              "Name: " + name + "\nOrt: Haus " + place + "\nAmt: A " + name + " B " + woman + " (2)");
  }
}

// Answers stand below the small labels of their boxes, and crosses before the words beside them: names and dates were
// told beside the boxes to tick, and nobody could tell what was ticked. Enough boxes are a table.
TEST(TextExport, BoxesWithLabelsBesideBoxesToTick) {
  // Builds the page with one or two rows of small boxes and answers the plain text and what Word
  // gets. In the latter, rows of tables are written with "|" between their cells, other paragraphs
  // as they are.
  const auto read = [](bool table) {
    std::string page;
    const auto box = [&](int x, int y, int width, int height) {
      for (const int n : {x, y, width, height}) page += std::to_string(n) + " ";
      page += "re S ";
    };
    const auto text = [&](int size, int x, int y, const std::string& words) {
      page += "BT /F1 " + std::to_string(size) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
              words + ") Tj ET ";
    };
    box(40, 650, 260, 60), text(6, 43, 702, "Name, Anschrift");
    // The loop runs for 626 alone when `table` is not set, since 602 is not above 620. Otherwise
    // the limit is 600 and there is a second row at 602. Each row has three boxes, 87, 100 and 73
    // wide, together as wide as the one above them.
    for (int y = 626; y > (table ? 600 : 620); y -= 24) {
      box(40, y, 87, 24), box(127, y, 100, 24), box(227, y, 73, 24);
      text(6, 43, y + 16, "Kasse"), text(6, 130, y + 16, "Nummer"), text(6, 230, y + 16, "Datum");
    }
    // Four boxes of 9 points, 19 apart, at 690, 671, 652 and 633, each with its answer at 334.
    // Their heights fall between those of the large boxes on the left.
    int y = 690;
    for (const char* answer : {"erstmals", "erneut", "beide Ohren", "Tinnitus"})
      box(320, y, 9, 9), text(10, 334, y + 1, answer), y -= 19;
    const auto document = geoeffnet(testPdf({{page}}));
    const auto typed = [&](double x, double at, const char* words) {
      document->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, at}}, .text = words, .schriftgroesse = 12}));
    };
    typed(45, 698, "Ada Reimers"), typed(45, 682, "Weg 4"), typed(130, 639, "A12"), typed(230, 639, "07.01.27");
    // The crosses hang from 700 and 662 and so cover the boxes at 690 and 652: "erstmals" and
    // "beide Ohren".
    typed(320, 700, "X"), typed(320, 662, "X");
    const Bytes pdf = abwarten(fuerTextExport(document));
    std::string word;
    for (const WordAbsatz& a : abwarten(abwarten(Textkopie::oeffnen(pdf)).zeilen(0)).absaetze) {
      for (const std::vector<std::string>& row : a.tabelle) word += verbunden(row, "|") + "\n";
      if (a.tabelle.empty()) word += a.text + "\n";
    }
    return std::pair(abwarten(seitenTexte(pdf)).at(0), word);
  };
  const std::string ticked = "☒ erstmals\n☐ erneut\n☒ beide Ohren\n☐ Tinnitus";
  // With few boxes the labels and answers are plain lines, and Word may set the ticks between
  // them, as they stand by height. What has to hold is that each tick is with its own word and
  // each value behind its label.
  EXPECT_EQ(read(false),
            std::pair("Name, Anschrift Ada Reimers\nWeg 4\nKasse Nummer A12 Datum 07.01.27\n" + ticked,
                      std::string("Name, Anschrift Ada Reimers Weg 4\n☒ erstmals\n☐ erneut\n☒ beide Ohren\n"
                                  "Kasse\tNummer A12\tDatum 07.01.27\n☐ Tinnitus\n")));
  // With a second row of boxes it is a table: the labels are one row and the answers the next,
  // below their labels, with an empty cell for "Kasse". The list with the ticks then comes after
  // the whole table.
  EXPECT_EQ(read(true), std::pair("Name, Anschrift Ada Reimers\nWeg 4\nKasse Nummer A12 Datum 07.01.27\n"
                                  "Kasse Nummer Datum\n" +
                                      ticked,
                                  "Name, Anschrift\nAda Reimers\nWeg 4\nKasse|Nummer|Datum\n|A12|07.01.27\n"
                                  "Kasse|Nummer|Datum\n" +
                                      ticked + "\n"));
}

// Who typed a cross and a remark in one go has ticked the box all the same.
TEST(TextExport, WordsBehindACrossInItsBox) {
  std::string page;
  // Two parts, each with two boxes at 200 and 240 and without words behind them. The boxes are 11
  // points wide and the rows 20 apart.
  for (const auto& [y, part] : {std::pair{600, "Bremsen"}, {580, "Reifen"}}) {
    for (const int x : {200, 240}) page += std::to_string(x) + " " + std::to_string(y) + " 11 11 re S ";
    page += "BT /F1 10 Tf 50 " + std::to_string(y + 2) + " Td (" + part + ") Tj ET ";
  }
  const auto document = geoeffnet(testPdf({{page}}));
  // "x  Rost" begins at 241, on the second box of the brakes, and goes on to the right of it. The
  // x becomes the tick of that box and the rest a word behind it. For the tyres the first box is
  // ticked, so the places of the two signs differ in the result.
  for (const auto& [x, y, text] : {std::tuple{241, 611, "x  Rost"}, {201, 591, "x"}})
    document->anmerkungHinzufuegen(
        0, neueAnmerkung(
               {.art = AnmerkungsArt::text, .punkte = {{double(x), double(y)}}, .text = text, .schriftgroesse = 12}));
  EXPECT_EQ(abwarten(seitenTexte(abwarten(fuerTextExport(document)))).at(0), "Bremsen ☐ ☒ Rost\nReifen ☒ ☐");
}

// Below the small labels in the boxes of a form, all that was typed is one row.
TEST(TextExport, TypedBelowLabelsInBoxes) {
  const auto document =
      geoeffnet(testPdf({{"50 600 100 40 re S 150 600 100 40 re S 250 600 100 40 re S 50 560 100 40 re S 150 560 100 "
                          "40 re S 250 560 100 40 "
                          "re S BT /F1 6 Tf 53 632 Td (Kennzeichen) Tj 100 0 Td (Fahrer) Tj 100 0 Td (Wert) Tj -200 "
                          "-40 Td (Ort) Tj 100 0 Td "
                          "(Telefon) Tj 100 0 Td (Datum) Tj ET"}}));
  // The three values hang from 619, 619.4 and 618.7, as nobody taps at exactly the same height.
  // They are in the upper row of boxes, 600 to 640, below the labels at 632. The labels of the
  // next row are at 592.
  for (const auto& [x, y, text] :
       {std::tuple(60.0, 619.0, "HB-TK 447"), {160.0, 619.4, "J. Wessels"}, {260.0, 618.7, "1250,00"}})
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = text, .schriftgroesse = 12}));
  const std::vector<Excelblatt> sheets = abwarten(excelblaetter(abwarten(fuerTextExport(document))));
  ZellenTabelle cells = sheets.at(0).zellen;
  marken(cells, false);
  // The small differences make no rows: all three values are one row between the two rows of
  // labels. The marks of typed values are taken off before the comparison.
  EXPECT_EQ(cells, (ZellenTabelle{{"Kennzeichen", "Fahrer", "Wert"},
                                  {"HB-TK 447", "J. Wessels", "1250,00"},
                                  {"Ort", "Telefon", "Datum"}}));
}

// A spreadsheet's headings are read apart from its rows: a note among these moves both.
TEST(TextExport, HeadingsStayAboveTheirNumbersBesideANote) {
  const Bytes pdf = dateiLesen(std::string(OSTREL_QUELLEN) + "/tests/dateien/text/haushalt.pdf");
  // The note looks like an amount of the table and is put at three places, among the rows and
  // further up among the headings. The document is opened anew each time, so that there is one
  // note on it at most.
  for (const auto& [x, y] : {std::pair(87.0, 583.7), {410.0, 631.5}, {314.0, 790.5}}) {
    const auto document = geoeffnet(pdf);
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = "28,63", .schriftgroesse = 10}));
    const std::vector<Excelblatt> sheets = abwarten(excelblaetter(abwarten(fuerTextExport(document))));
    const ZellenTabelle& cells = sheets.at(0).zellen;
    // Answers the index of the column in which a cell has exactly these words, or -1. The check
    // compares heading and amount: both have to be in the same column, whichever that is. A shift
    // of the headings alone or of the rows alone would be found.
    const auto column = [&](const std::string& words) {
      for (const std::vector<std::string>& row : cells)
        if (const auto cell = std::ranges::find(row, words); cell != row.end()) return cell - row.begin();
      return std::ptrdiff_t(-1);
    };
    EXPECT_EQ(column("Ansatz 2026"), column("13.800,00")) << y;
    EXPECT_EQ(column("Abweichung"), column("400,00")) << y;
    // The check against the page must come to the same result: it raises no doubt about the sheet.
    EXPECT_TRUE(sheets[0].zweifel.empty()) << y;
  }
}

// A prescription has its answers close beside the grid with the names.
TEST(TextExport, CrossesBesideAGridStayWithTheirAnswers) {
  std::string page;
  // The first eight boxes make the grid for the names, 260 points wide, and the last six are small
  // squares at 319 with an answer each. Between the grid, which ends at 300, and the squares there
  // are only 19 points.
  for (const char* box : {"40 776 260 27", "40 706 260 70", "40 682 88 24", "128 682 99 24", "227 682 73 24",
                          "40 658 88 24", "128 658 99 24", "227 658 73 24", "319 742 9 9", "319 725 9 9", "319 708 9 9",
                          "319 691 9 9", "319 675 9 9", "319 658 9 9"})
    page += std::string(box) + " re S ";
  const auto text = [&](int size, int x, int y, const std::string& words) {
    page += "BT /F1 " + std::to_string(size) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words +
            ") Tj ET ";
  };
  text(6, 43, 794, "Krankenkasse"), text(6, 43, 769, "Name"), text(6, 240, 769, "geb. am"), text(6, 43, 699, "Kennung");
  text(6, 130, 699, "Nummer"), text(6, 229, 699, "Status"), text(6, 43, 675, "Praxis"), text(6, 130, 675, "Arzt");
  text(6, 229, 675, "Datum"), text(10, 334, 743, "Erstverordnung"), text(10, 334, 726, "Folgeverordnung");
  text(10, 334, 709, "Beide Ohren"), text(10, 334, 692, "rechts"), text(10, 334, 676, "links"),
      text(10, 334, 659, "Ger");
  const auto document = geoeffnet(testPdf({{page}}));
  // The last two entries are crosses: hanging from 752 and 718, they cover the squares at 742 and
  // 708. The others are answers below the small labels of the grid, at heights that differ from
  // those of the squares.
  for (const auto& [x, y, words] : {std::tuple(45.0, 759.0, "Elfriede"),
                                    {240.0, 759.0, "03.05.41"},
                                    {45.0, 740.0, "Hafenstr. 40"},
                                    {130.0, 695.0, "A123456789"},
                                    {230.0, 670.0, "07.01.27"},
                                    {320.0, 752.0, "X"},
                                    {320.0, 718.0, "X"}})
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = words, .schriftgroesse = 11}));
  const std::vector<Excelblatt> sheets = abwarten(excelblaetter(abwarten(fuerTextExport(document))));
  ZellenTabelle cells = sheets.at(0).zellen;
  marken(cells, false);
  std::string all;
  for (const std::vector<std::string>& row : cells) all += verbunden(row, "|") + "\n";
  // Square and answer are two neighbouring cells, and nothing may follow them in their row. The
  // date has to be below "Datum", with the cells before it empty, so the rows of the grid do not
  // take part in those of the list.
  for (const char* right : {"☒|Erstverordnung\n", "☒|Beide Ohren\n", "Praxis||Arzt|Datum\n|||07.01.27\n"})
    EXPECT_NE(all.find(right), std::string::npos) << right << all;
  for (const Abweichung& a : sheets[0].zweifel) ADD_FAILURE() << a.reihe << " " << a.worte;
}

// The price came behind the "€" of the product on the left.
TEST(TextExport, TypedBeforeTheSignOfItsCell) {
  std::string page;
  // The boxes begin at 40, 140, 200 and 300 and are 100, 60, 100 and 60 wide in turn, so they
  // touch without a gap: ware, price, ware, price. The condition picks the two for the wares.
  for (const int x : {40, 140, 200, 300})
    page += std::to_string(x) + " 600 " + (x % 200 == 40 || x == 200 ? "100" : "60") + " 20 re S ";
  for (const auto& [x, words] : {std::pair{44, "Brot"}, {184, "EUR"}, {204, "Hack"}, {344, "EUR"}})
    page += "BT /F1 8 Tf " + std::to_string(x) + " 606 Td (" + words + ") Tj ET ";
  const auto document = geoeffnet(testPdf({{page}}));
  // "EUR" is printed at the right of the cells for the prices, at 184 and 344, and the amounts are
  // typed at their left, at 145 and 305. In the line each price comes behind its ware and before
  // the sign of its own cell.
  for (const auto& [x, text] : {std::pair{145.0, "3,95"}, {305.0, "7,50"}})
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, 616}}, .text = text, .schriftgroesse = 10}));
  EXPECT_EQ(abwarten(seitenTexte(abwarten(fuerTextExport(document)))).at(0), "Brot 3,95 EUR Hack 7,50 EUR");
}

// A joined cell in the middle of two rows reaches into both.
TEST(TextExport, TypedBesideJoinedCells) {
  // The first cell is 56 high and spans two rows of 28 points, from 620 to 648 and from 648 to
  // 676. Its two lines, at 650 and 638, lie around the border between them.
  std::string page = "50 620 60 56 re S ";
  for (const int x : {110, 170, 230})
    page += std::to_string(x) + " 620 60 28 re " + std::to_string(x) + " 648 60 28 re S ";
  for (const int x : {50, 110, 170, 230}) page += std::to_string(x) + " 676 60 20 re S ";
  const auto text = [&](int x, int y, const std::string& words) {
    page += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET ";
  };
  text(54, 682, "Tag"), text(114, 682, "Gruppe"), text(174, 682, "Dienst"), text(234, 682, "Kosten");
  text(54, 650, "Dienstag,"), text(54, 638, "Feiertag"), text(114, 658, "Igel"), text(174, 658, "offen");
  text(234, 658, "12,50"), text(114, 630, "Wolf"), text(174, 636, "Frau"), text(174, 625, "Kowal");
  const auto document = geoeffnet(testPdf({{page}}));
  // The amount hangs from 647, right below that border, so it belongs to the lower row, with
  // "Wolf" and "Frau Kowal". The row above has 12,50 printed in the same column.
  document->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{234, 647}}, .text = "99,75", .schriftgroesse = 12}));
  const std::vector<Excelblatt> sheets = abwarten(excelblaetter(abwarten(fuerTextExport(document))));
  ZellenTabelle cells = sheets.at(0).zellen;
  marken(cells, false);
  // The joined cell is told in the first of its rows and is empty in the second. Its lower line is
  // level with the second row and must not be drawn into it. "Frau" and "Kowal" are two lines of
  // one cell.
  EXPECT_EQ(cells, (ZellenTabelle{{"Tag", "Gruppe", "Dienst", "Kosten"},
                                  {"Dienstag, Feiertag", "Igel", "offen", "12,50"},
                                  {"", "Wolf", "Frau Kowal", "99,75"}}));
  EXPECT_TRUE(sheets[0].zweifel.empty());
}

// Crosses below "yes" and "no" say nothing without their columns, and reasons nothing without their rows.
TEST(WordExport, TypedColumnsStayColumns) {
  // Puts the typed texts on the page and answers the tables that Word would get. Paragraphs
  // without a table are left out, so a wrong reading as running text shows up as a missing table.
  const auto read = [](const std::string& page, const std::vector<std::tuple<double, double, const char*>>& typed) {
    const auto document = geoeffnet(testPdf({{page}}));
    for (const auto& [x, y, text] : typed)
      document->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = text, .schriftgroesse = 12}));
    std::vector<ZellenTabelle> tables;
    for (const WordAbsatz& a :
         abwarten(abwarten(Textkopie::oeffnen(abwarten(fuerTextExport(document)))).zeilen(0)).absaetze)
      if (!a.tabelle.empty()) tables.push_back(a.tabelle);
    return tables;
  };
  // The answers have their columns at 260, 320 and 380, the questions are 20 apart from 680 on.
  // The crosses hang 10, 8 and 11 above the baselines of their rows. Each has to be below the
  // right word, with empty cells before it, and cells behind it are not filled up.
  EXPECT_EQ(
      read("BT /F1 10 Tf 60 700 Td (Das Kind) Tj 200 0 Td (immer) Tj 60 0 Td (oft) Tj 60 0 Td (nie) Tj -320 -20 Td "
           "(arbeitet gern) Tj 0 -20 Td (hilft anderen) Tj 0 -20 Td (hat alles dabei) Tj ET",
           {{325, 690, "x"}, {265, 668, "x"}, {386, 651, "x"}}),
      (std::vector<ZellenTabelle>{{{"Das Kind", "immer", "oft", "nie"},
                                   {"arbeitet gern", "", "x"},
                                   {"hilft anderen", "x"},
                                   {"hat alles dabei", "", "", "x"}}}));
  // Here nothing but a sentence is printed, and the table is typed as a whole: three columns at
  // 70, 150 and 260, with heights that differ by a point or two. It must become a table of two
  // rows, without the sentence above it.
  EXPECT_EQ(read("BT /F1 10 Tf 60 700 Td (Liebe Eltern, das fehlte im Januar:) Tj ET", {{70, 640, "1.2."},
                                                                                        {150, 641, "Albers"},
                                                                                        {260, 639, "krank"},
                                                                                        {70, 620, "2.2."},
                                                                                        {150, 620, "Celik"},
                                                                                        {260, 621, "Arzt"}}),
            (std::vector<ZellenTabelle>{{{"1.2.", "Albers", "krank"}, {"2.2.", "Celik", "Arzt"}}}));
}

// Nothing is printed in a seating plan: where the names were typed in their cells tells nothing of rows and columns.
TEST(ExcelExport, SeatingPlan) {
  // The plan is tested with a printed word below the grid and without any print at all. In the
  // second case there is no text on the page but the typed names.
  for (const std::string below : {"BT /F1 10 Tf 190 520 Td (Tafel) Tj ET ", ""}) {
    std::string page = below;
    for (const int x : {50, 150, 250})
      for (const int y : {660, 600, 540}) page += std::to_string(x) + " " + std::to_string(y) + " 100 60 re S ";
    const auto document = geoeffnet(testPdf({{page}}));
    // The names are scattered within their cells of 100 by 60 points: "Mia" begins at 90, "Lena"
    // at 55, both in the first column. "Zofia" hangs 35 above the lower edge of her cell, "Finn"
    // close below the upper one. Two of the nine cells stay free.
    for (const auto& [x, y, text] : {std::tuple(90, 715, "Mia"),
                                     {155, 690, "Emre"},
                                     {290, 700, "Paul"},
                                     {55, 650, "Lena"},
                                     {200, 625, "Zofia"},
                                     {52, 565, "Ben"},
                                     {255, 595, "Finn"}})
      document->anmerkungHinzufuegen(
          0, neueAnmerkung(
                 {.art = AnmerkungsArt::text, .punkte = {{double(x), double(y)}}, .text = text, .schriftgroesse = 12}));
    const std::string sheet =
        teil(abwarten(gepruefteMappe(abwarten(fuerTextExport(document)))), "xl/worksheets/sheet1.xml");
    for (const auto& [cell, name] : {std::pair("A1", "Mia"),
                                     {"B1", "Emre"},
                                     {"C1", "Paul"},
                                     {"A2", "Lena"},
                                     {"B2", "Zofia"},
                                     {"A3", "Ben"},
                                     {"C3", "Finn"}}) {
      // Only the drawn cells can say that "Finn" is in C3 and "Ben" in A3, as their heights differ
      // by 30 points. The free cell between them must not make "Finn" move to B3.
      const size_t from = sheet.find("<c r=\"" + std::string(cell) + "\"");
      EXPECT_LT(sheet.find(name, from), sheet.find("</c>", from)) << cell << " " << name << "\n" << sheet;
    }
  }
}

// On dots, answers stood before their labels, and behind those of the next ones: "Name: | Mia | Vorname:".
TEST(ExcelExport, AnswersOnDottedLinesFollowTheirLabels) {
  const auto document = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 56 700 Td (Name:...............................) Tj 180 0 Td (Vorname:...................."
        "....) Tj -180 -20 Td (Klasse ...............................) Tj 180 0 Td (Ort:.....................) Tj "
        "ET"}}));
  // The answers hang from different heights, 3 to 10 above the printed baseline, and lie on the
  // dots. In the second row "Klasse" has no colon, only a blank before its dots.
  for (const auto& [x, y, text] :
       {std::tuple(95, 710, "Albers"), {285, 703, "Mia"}, {95, 690, "4b"}, {270, 684, "Husum"}})
    document->anmerkungHinzufuegen(
        0, neueAnmerkung(
               {.art = AnmerkungsArt::text, .punkte = {{double(x), double(y)}}, .text = text, .schriftgroesse = 12}));
  const std::string sheet =
      teil(abwarten(gepruefteMappe(abwarten(fuerTextExport(document)))), "xl/worksheets/sheet1.xml");
  size_t from = 0;
  for (const char* words : {"Name:", "Albers", "Vorname:", "Mia", "Klasse", "4b", "Ort:", "Husum"}) {
    // The search goes on from the last hit, so the eight cells have to come in this order: label,
    // answer, label, answer. The brackets around each word show that the dots are gone and that no
    // cell holds two of them.
    const size_t here = sheet.find(">" + std::string(words) + "<", from);
    ASSERT_NE(here, sheet.npos) << words << "\n" << sheet;
    from = here;
  }
}

// "Paket X Palette Express" does not tell which one was ticked, and a stroke of the pen said nothing at all.
TEST(TextExport, DrawnBoxesThatWereTickedReadSo) {
  const auto strich = [](std::vector<PdfPunkt> punkte) {
    return neueAnmerkung({.art = AnmerkungsArt::freihand, .punkte = std::move(punkte), .breite = 1});
  };
  // Three ways to mark the box in the middle: a typed X, two strokes that cross, and one stroke
  // with a bend as a tick. All lie around 209 to 224 and 697 to 714, on the box at 210, and reach
  // a little beyond its edges.
  const std::vector<AnmerkungPtr> text{
      neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{211, 709.5}}, .text = "X", .schriftgroesse = 12})},
      kreuz{strich({{209, 697}, {215, 703}, {221, 709}}), strich({{209, 709}, {215, 703}, {221, 697}})},
      haken{strich({{211, 705}, {215, 700}, {224, 714}})};
  const auto kasten = [](const std::string& form) {
    std::string aus;
    // The same shape is drawn three times, moved by the matrix to 120, 210 and 300. Each is saved
    // and restored, so the moves do not add up.
    for (const char* x : {"120", "210", "300"}) aus += std::string(" q 1 0 0 1 ") + x + " 698 cm " + form + " Q";
    return aus;
  };
  // Three ways to draw a box of 10 points: a stroked rectangle, four single lines, and two nested
  // rectangles that are filled by the even-odd rule, so that only a frame of 0.6 remains. With the
  // three marks this makes nine combinations.
  for (const std::string form : {"0 0 10 10 re S", "0 0 m 10 0 l S 0 10 m 10 10 l S 0 0 m 0 10 l S 10 0 m 10 10 l S",
                                 "0 0 10 10 re .6 .6 8.8 8.8 re f*"})
    for (const auto& ticked : {text, kreuz, haken}) {
      const auto document =
          geoeffnet(testPdf({{"BT /F1 10 Tf 56 700 Td (Versandart:) Tj 79 0 Td (Paket) Tj 90 0 Td "
                              "(Palette) Tj 90 0 Td (Express) Tj ET" +
                              kasten(form)}}));
      for (const AnmerkungPtr& a : ticked) document->anmerkungHinzufuegen(0, a);
      const Bytes pdf = abwarten(fuerTextExport(document));
      for (const std::string& t :
           {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)})
        EXPECT_EQ(verbunden(woerter(t), " "), "Versandart: ☐ Paket ☒ Palette ☐ Express") << form;
    }
}

// All answers stood at the end of the line, as if the last label had them all.
TEST(WordExport, AnswersStandOnTheirBlanks) {
  for (const std::string linie : {"..............................", "______________"}) {
    const auto document = geoeffnet(
        testPdf({{"BT /F1 10 Tf 56 700 Td (Name: " + linie + " Vorname: " + linie + " Alter: " + linie + ") Tj ET"}}));
    // One printed text has three labels and three blanks. The answers are set at 100, 240 and 370,
    // each above a different blank, all on the same height. The same is done with dots and with
    // underscores.
    for (const auto& [x, text] : {std::pair(100, "Albers"), {240, "Mia"}, {370, "7"}})
      document->anmerkungHinzufuegen(
          0, neueAnmerkung(
                 {.art = AnmerkungsArt::text, .punkte = {{double(x), 710.8}}, .text = text, .schriftgroesse = 12}));
    const std::string text = absaetzeText(abwarten(pdfAlsWord(abwarten(fuerTextExport(document)), "x")).daten);
    // Each answer comes behind the blank on which it lies and before the next label. The blanks
    // are kept in Word as they are printed, and the printed text therefore has to be cut at three
    // places.
    EXPECT_EQ(verbunden(woerter(text), " "),
              "Name: " + linie + " Albers Vorname: " + linie + " Mia Alter: " + linie + " 7");
  }
}

// Fields that lie on drawn boxes tell themselves whether they are ticked.
TEST(TextExport, FreeFieldsOnDrawnBoxesStayFree) {
  // Both states of the box use the same empty appearance, object 8, so a field draws nothing,
  // ticked or not. On the page there are only the drawn squares.
  const auto feld = [](const std::string& name, int x, const std::string& wert) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (" + name + ") /V /" + wert + " /AS /" + wert +
           " /Rect [" + std::to_string(x) + " 698 " + std::to_string(x + 10) +
           " 708] /AP << /N << /Ja 8 0 R /Off 8 0 R >> >> >>";
  };
  const auto document = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 135 700 Td (Paket) Tj 90 0 Td (Palette) Tj ET 120 698 10 10 re S 210 698 10 10 "
        "re S",
        "/Annots [6 0 R 7 0 R]"}},
      {feld("a", 120, "Off"), feld("b", 210, "Ja"), strom("", "/Type /XObject /Subtype /Form /BBox [0 0 10 10]")},
      "/AcroForm << /Fields [6 0 R 7 0 R] >>"));
  // The drawn boxes lie exactly below the fields. The field decides: "Off" is an empty box and
  // "Ja" a ticked one. Neither box may be told twice, once as a drawing and once as a field.
  EXPECT_EQ(verbunden(woerter(abwarten(seitenTexte(abwarten(fuerTextExport(document)))).at(0)), " "),
            "☐ Paket ☒ Palette");
}

// Texts of earlier versions hang from the tapped point: a nurse's temperatures stood in the rows below theirs.
TEST(TextExport, TextsInTightTablesBelongToTheTappedRow) {
  constexpr double REIHE = 14.9;
  std::string inhalt = "BT /F1 9 Tf 52 704 Td 14.9 TL (06:00) Tj T* (14:00) Tj T* (22:00) Tj ET 0.5 w ";
  // Four rules, 14.9 apart from 715 on, make three rows; the last rule is at 715 - 44.7 = 670.3,
  // where the vertical ones end. The printed times stand at 704 and below, in a size of 9.
  for (int i = 0; i < 4; ++i) {
    const std::string y = std::to_string(715 - REIHE * i);
    inhalt += "50 " + y + " m 250 " + y + " l S ";
  }
  for (const char* x : {"50", "150", "250"}) inhalt += std::string(x) + " 670.3 m " + x + " 715 l S ";
  for (const bool haengend : {true, false}) {
    const auto document = geoeffnet(testPdf({{inhalt}}));
    for (int i = 0; i < 3; ++i) {
      // In the first round the text hangs from the middle of its row, one point lower, exactly
      // there, or one higher. With a size of 12 most of it then lies in the row below. In the
      // second round it is placed by its baseline, 10.8 below its upper edge, and fits into the
      // row.
      const double mitte = 707.5 - REIHE * i, oben = haengend ? mitte + i - 1 : 704 - REIHE * i + 10.8;
      document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                                       .punkte = {{160, oben}},
                                                       .text = "37," + std::to_string(i),
                                                       .schriftgroesse = 12}));
    }
    // Both ways of placing have to give the same reading: each temperature behind the time of the
    // row in which it was put. The numbers end with the row's index, so a shift is seen at once.
    EXPECT_EQ(verbunden(woerter(abwarten(seitenTexte(abwarten(fuerTextExport(document)))).at(0)), " "),
              "06:00 37,0 14:00 37,1 22:00 37,2")
        << haengend;
  }
}

// Whom a patient goes to next was told by a cross of its own, in a line below or in another cell.
TEST(TextExport, BracketsAreBoxesToTick) {
  // The boxes are brackets with blanks in the middle of one long text. The line above it, at 717,
  // has blanks for numbers and is only 17 points away.
  const auto document = geoeffnet(testPdf(
      {{"BT /F1 11 Tf 56 700 Td (Weiterbehandlung durch: [   ] Hausarzt   [   ] Facharzt   [   ] Reha) Tj 0 17 Td "
        "(Schmerzskala \\(0 bis 10\\): ____   Blutdruck: ____ / ____ mmHg   Puls: ____) Tj ET"}}));
  const auto text = [&](double x, double y, const char* inhalt) {
    document->anmerkungHinzufuegen(
        0,
        neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y + 10.8}}, .text = inhalt, .schriftgroesse = 12}));
  };
  // The x on 259 lies within the second pair of brackets. "3" and "76" are typed on the first and
  // the last blank of the upper line, and the blanks for the blood pressure stay empty.
  text(259, 700, "x");
  text(175, 717, "3");
  text(390, 717, "76");
  const Bytes pdf = abwarten(fuerTextExport(document));
  const std::string word = absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten),
                    sheet = teil(abwarten(pdfAlsExcel(pdf)), "xl/worksheets/sheet1.xml");
  for (const std::string& aus : {abwarten(seitenTexte(pdf)).at(0), word, sheet}) {
    std::string ohneLeere = aus;
    std::erase(ohneLeere, ' ');
    // Blanks are removed first, since the empty brackets may keep more or fewer of them. The x has
    // to be inside the brackets before "Facharzt". This holds for the text, Word and Excel alike,
    // and the other two pairs remain empty.
    EXPECT_NE(ohneLeere.find("[]Hausarzt[x]Facharzt[]Reha"), aus.npos) << aus;
  }
  // "3" comes behind the first blank and before the next label. The two blanks with the stroke
  // between them are untouched, and "76" follows the last one.
  EXPECT_NE(verbunden(woerter(word), " ").find("10): ____ 3 Blutdruck: ____ / ____ mmHg Puls: ____ 76"), word.npos)
      << word;
}

// The same in the page's own text: "4" reached as far as the amounts below it, over the next digits.
TEST(ExcelExport, DigitsOfThePageKeepTheirOrder) {
  std::string inhalt = "BT ";
  const auto text = [&](double x, double y, int groesse, const std::string& worte) {
    inhalt += "/F1 " + std::to_string(groesse) + " Tf 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) +
              " Tm (" + worte + ") Tj ";
  };
  // The labels of the form stand in small letters, in columns that differ from row to row: 55,
  // 215, 375 or 55, 295. Below the digits there are two more columns, at 50 and at 300.
  for (const auto& [x, y, worte] : {std::tuple(55, 758, "Familienname"),
                                    {295, 758, "Vorname"},
                                    {55, 723, "Geburtsdatum"},
                                    {215, 723, "Geburtsort"},
                                    {375, 723, "Staat"},
                                    {55, 688, "Strasse, Hausnummer"},
                                    {395, 688, "PLZ"},
                                    {55, 653, "Wohnort"},
                                    {55, 585, "Steuer-ID"},
                                    {50, 331, "Datum, Sachbearbeiter/in"},
                                    {300, 331, "Betrag in EUR"}})
    text(x, y, 7, worte);
  for (const auto& [x, worte] : {std::pair(55, "Zweck:"), {108, "Rente"}, {213, "Schule"}, {318, "Fahrerlaubnis"}})
    text(x, 612, 9, worte);
  const std::string nummer = "47036892816";
  // Eleven digits, 26 points apart from 58 on, each placed as a text of its own in the size 12.
  // The last one is at 318, over the beginning of "9,00" at 305. So their places overlap with
  // those of other columns.
  for (size_t i = 0; i < nummer.size(); ++i) text(58 + 26 * double(i), 569, 12, nummer.substr(i, 1));
  text(55, 343, 12, "06.05.2027, Petersen");
  text(305, 343, 12, "9,00");
  const std::string sheet = teil(abwarten(pdfAlsExcel(abwarten(fuerTextExport(geoeffnet(testPdf({{inhalt + "ET"}})))))),
                                 "xl/worksheets/sheet1.xml");
  std::string gelesen;
  // Takes the first character of each number in the sheet. The digits have one each, and the
  // amount 9,00 adds its 9 at the end. The string is therefore equal to the number plus "9" only
  // if no digit has been moved, lost or joined with another one.
  for (size_t von = sheet.find("<v>"); von != sheet.npos; von = sheet.find("<v>", von + 1))
    gelesen += sheet.at(von + 3);
  EXPECT_EQ(gelesen, nummer + "9") << sheet;
}

// "Name: Vorname: | Mia" tells nobody whose name that is.
TEST(ExcelExport, AnswersInThePageStandBehindTheirLabels) {
  for (const std::string linie : {"..............................", "________________"}) {
    // Nothing is typed here: the name is a text of the page itself, set in a size of 12 behind the
    // form's own text. It lies at 240, on the blank of the second label.
    const Bytes pdf = abwarten(fuerTextExport(geoeffnet(
        testPdf({{"BT /F1 10 Tf 56 700 Td (Name: " + linie + " Vorname: " + linie + ") Tj 0 -20 Td (Ort: " + linie +
                  " Alter: " + linie + ") Tj ET BT /F1 12 Tf 240 700 Td (Mia) Tj ET"}}))));
    const std::string sheet = teil(abwarten(pdfAlsExcel(pdf)), "xl/worksheets/sheet1.xml");
    const size_t name = sheet.find(">Name:<"), vorname = sheet.find(">Vorname:<"), mia = sheet.find(">Mia<");
    // The cells have to come as "Name:", "Vorname:", "Mia", so the answer is not given to the
    // first label. In Word the blank is kept and the name follows it. Both are checked with dots
    // and with underscores.
    EXPECT_TRUE(name < vorname && vorname < mia && mia != sheet.npos) << sheet;
    EXPECT_NE(absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten).find("Vorname: " + linie + " Mia"), sheet.npos);
  }
}

// Typed as one text, from blank to blank: the second name belonged to the first line.
TEST(TextExport, EachLineThatWasTypedStandsOnItsBlank) {
  const auto document =
      geoeffnet(testPdf({{"BT /F1 10 Tf 22 TL 56 700 Td (1. ____________________ Telefon: ________) Tj "
                          "T* (2. ____________________ Telefon: ________) Tj ET"}}));
  // One annotation with two lines. A line of size 12 is 14.4 high, and the factor 22 / 14.4 makes
  // the distance 22, which is that of the two printed lines. So "Fatma" lies on the first blank
  // and "Hans" on the second.
  document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                                   .punkte = {{80, 710.8}},
                                                   .text = "Fatma\nHans",
                                                   .schriftgroesse = 12,
                                                   .format = {.zeilenabstand = 22 / 14.4}}));
  const Bytes pdf = abwarten(fuerTextExport(document));
  for (const std::string& text : {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)})
    EXPECT_EQ(verbunden(woerter(text), " "),
              "1. ____________________ Fatma Telefon: ________ 2. ____________________ Hans Telefon: ________");
}

// A tax number in white boxes: its digits changed places where they stand below other columns.
TEST(ExcelExport, DigitsInBoxesKeepTheirOrder) {
  std::string inhalt =
      "BT /F1 7 Tf 55 758 Td (Familienname) Tj 240 0 Td (Vorname) Tj -240 -35 Td (Geburtsdatum) Tj "
      "160 0 Td (Geburtsort) Tj 160 0 Td (Staat) Tj -320 -111 Td /F1 9 Tf (Zweck:) Tj 53 0 Td (Rente) Tj "
      "105 0 Td (Schule) Tj 105 0 Td (Fahrerlaubnis) Tj ET";
  const auto document = geoeffnet(testPdf({{inhalt}}));
  const std::string nummer = "47036892816";
  // The digits are typed 16 points apart from 58 to 218, hanging from 580. Above them are words
  // whose columns begin at 55, 108, 213 and 318. The digits at 58, 106 and 218 are close to some
  // of these edges and the others are not.
  for (size_t i = 0; i < nummer.size(); ++i)
    document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                                     .punkte = {{58.0 + 16 * double(i), 580}},
                                                     .text = nummer.substr(i, 1),
                                                     .schriftgroesse = 12}));
  const std::string sheet = teil(abwarten(pdfAlsExcel(abwarten(fuerTextExport(document)))), "xl/worksheets/sheet1.xml");
  std::string gelesen;
  for (size_t von = sheet.find("<v>"); von != sheet.npos; von = sheet.find("<v>", von + 1))
    gelesen += sheet.at(von + 3);
  // All numbers of the sheet come from the digits, so the string has to be the tax number itself.
  // A digit that was sorted into the column of a word above it would stand at the wrong place.
  EXPECT_EQ(gelesen, nummer) << sheet;
}

// Two lines to write on behind one label: the second one stood above the first, below what is printed over it.
TEST(TextExport, TheNextLineOfAnAnswerFollowsIt) {
  const auto feld = [](const std::string& name, const std::string& wert, const std::string& ort) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (" + name + ") /V (" + wert + ") /Rect [" + ort +
           "] /DA (/Helv 10 Tf 0 g) >>";
  };
  // The label "Befund:" is at 200 and "Termin:" at 156. The three fields have their lower edges at
  // 197, 175 and 153, so the middle one has no label on its height. It lies half way between the
  // two.
  const auto dokument =
      geoeffnet(testPdf({{"BT /F1 10 Tf 60 241 Td (Druckstelle) Tj 120 0 Td (Ulkus) Tj 120 0 Td (Hornhaut) Tj ET "
                          "BT /F1 10 Tf 60 200 Td (Befund:) Tj 0 -44 Td (Termin:) Tj ET",
                          "/Annots [6 0 R 7 0 R 8 0 R]"}},
                        {feld("a", "Druck rechts", "150 197 400 211"),
                         feld("b", "trocken, ohne Geruch", "150 175 400 189"), feld("c", "Montag", "150 153 400 167")},
                        "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /DA (/Helv 10 Tf 0 g) >>"));
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  for (const std::string& text : {abwarten(seitenTexte(pdf)).at(0), absaetzeText(abwarten(pdfAlsWord(pdf, "x")).daten)})
    EXPECT_EQ(verbunden(woerter(text), " "),
              "Druckstelle Ulkus Hornhaut Befund: Druck rechts trocken, ohne Geruch Termin: Montag");
}

// Close beside an amount, it leaves it one: sums would lack a text.
TEST(ExcelExport, GetipptesNebenBetraegen) {
  std::string inhalt;
  int y = 713;
  for (const char* zeile : {"Schule) Tj 170 0 Td (30) Tj 80 0 Td (90,00", "Verein) Tj 170 0 Td (18) Tj 80 0 Td (54,00",
                            "Familie) Tj 170 0 Td (12) Tj 80 0 Td (36,00"})
    inhalt += "BT /F1 9 Tf 58 " + std::to_string(y -= 13) + " Td (" + zeile + ") Tj ET ";  // ends at 330.5
  // The amounts end at 330.5 and "ok" begins at 334, a gap of 3.5. It is larger than the print, 12
  // to 9, and stands one point below the row at 687.
  const Bytes pdf = mitBreiten(inhalt + "BT /F1 12 Tf 334 686 Td (ok) Tj ET");
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // All three amounts have to be numbers. "54,00 ok" in one cell would be a text, and a sum over
  // the column would come out too low.
  for (const char* zelle : {"<v>90<", "<v>54<", "<v>36<", ">ok<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << "\n" << blatt;
}

// A list that was pasted into a text is none where its lines run on.
TEST(WordExport, GetippteListenBehaltenIhreZeilen) {
  const auto dokument = geoeffnet(testPdf({{"BT /F1 10 Tf 60 700 Td (Bestellung) Tj ET"}}));
  // One annotation with three lines, each a medicine with its doses. The first is long and ends
  // with words, so it looks as if it ran on into the next.
  dokument->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::text,
                        .punkte = {{60, 500}},
                        .text = "Ramipril 5 mg 1-0-1-0 bei Bedarf\nMetoprolol 1-0-0-0\nApixaban 1-0-1-0",
                        .schriftgroesse = 12}));
  const std::string word =
      teil(abwarten(pdfAlsWord(abwarten(fuerTextExport(dokument)), "x")).daten, "word/document.xml");
  // The second and the third line have to be texts of their own from beginning to end. Joined to
  // one paragraph they would mix up the doses of different medicines.
  for (const char* anfang : {">Metoprolol 1-0-0-0<", ">Apixaban 1-0-1-0<"})
    EXPECT_NE(word.find(anfang), word.npos) << anfang << "\n" << word;
}

// In a calendar it stands below the day, beside the second lines of other cells.
TEST(WordExport, GetipptesImKalender) {
  std::string inhalt;
  const auto text = [&](int x, int y, const std::string& t) {
    inhalt += "BT /F1 9 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  // 28 days in four weeks, 69 points wide and 40 high. Each fifth day has a word behind its number
  // and a time 11 points below it, so most cells have one line and some have two.
  for (int tag = 1; tag <= 28; ++tag) {
    const int x = 58 + 69 * ((tag - 1) % 7), y = 700 - 40 * ((tag - 1) / 7);
    text(x, y, std::to_string(tag) + (tag % 5 == 0 ? " Probe" : ""));
    if (tag % 5 == 0) text(x, y - 11, "18:00");
  }
  // The three places lie near the second lines: for the week at 660 these are at 649, and the
  // notes at 648 and 646; for the week at 620 they are at 609, and the note at 608. So the note
  // could be taken for one more cell in that line.
  for (const char* ort : {"216 648", "350 646", "290 608"}) {
    const Bytes pdf = mitBreiten(inhalt + "BT /F1 12 Tf " + ort + " Td (Nachtrag) Tj ET");
    const std::string word = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
    // The entries of the days have to stay whole: "15 Probe" with its number and not torn by the
    // note. Where the note itself goes is left open; it only has to be there.
    for (const char* wort : {"15 Probe", "20 Probe", "18:00", "Nachtrag"})
      EXPECT_NE(word.find(wort), word.npos) << ort << " " << wort << "\n" << word;
  }
}

// A note beside the last rows, in larger letters and half a line lower, joins none of them.
TEST(WordExport, GetipptesNebenTabellen) {
  std::string inhalt;
  int y = 713;
  for (const char* zeile : {"29.05.) Tj 70 0 Td (Schule) Tj 170 0 Td (30) Tj 80 0 Td (90,00",
                            "30.05.) Tj 70 0 Td (Verein) Tj 170 0 Td (18) Tj 80 0 Td (54,00",
                            "Summe) Tj 70 0 Td (alle) Tj 170 0 Td (48) Tj 80 0 Td (1559,85",
                            "Treffpunkt ist das Tor am Kehrwieder, nicht der Bahnhof am Markt."})
    inhalt += "BT /F1 9 Tf 58 " + std::to_string(y -= 13) + " Td (" + zeile + ") Tj ET ";
  // The rows are at 700, 687 and 674, and a sentence follows at 661. The note at 672 lies between
  // the word and the number of the last row, the one at 668 to the right of the table, between
  // that row and the sentence.
  for (const char* ort : {"180 672", "440 668"}) {
    const Bytes pdf = testPdf({{inhalt + "BT /F1 12 Tf " + ort + " Td (Nachtrag) Tj ET"}});
    const std::string text = teil(abwarten(pdfAlsWord(pdf, "x")).daten, "word/document.xml");
    // All words of the two rows and the beginning of the sentence are searched one by one,
    // together with the note. None may be cut or joined in a way that changes an amount such as
    // "1559,85".
    for (const std::string wort :
         {"30.05.", "Verein", "54,00", "Summe", "48", "1559,85", "Treffpunkt ist das", "Nachtrag"})
      EXPECT_NE(text.find(wort), text.npos) << wort << "\n" << text;
  }
}

TEST(ExcelExport, FussnotenSindKeineZiffern) {
  std::string inhalt;
  int y = 700;
  for (const char* zeile :
       {"Radwege) Tj 150 0 Td (7) Tj /F1 6 Tf 3.5 Ts (5", "Schiene) Tj 150 0 Td (12) Tj /F1 6 Tf 3.5 Ts (",
        "Wege) Tj 150 0 Td (8) Tj /F1 6 Tf 3.5 Ts ("})
    inhalt += "BT /F1 10 Tf 0 Ts 72 " + std::to_string(y -= 14) + " Td (" + zeile + ") Tj ET ";
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // The cell has to be the number 7. The sign of the note must neither become a digit of it nor
  // turn the cell into a text.
  EXPECT_NE(blatt.find("<v>7<"), std::string::npos) << blatt;
}

// TeX sets umlauts as two signs, those of capitals apart; rows of its tables are one object.
TEST(ExcelExport, UmlauteAusZweiZeichen) {
  std::string inhalt = "BT /F1 10 Tf 72 700 Td ";
  // \250 is the diaeresis as a sign of its own. For the small letters it is set before the vowel
  // and moved over it by the numbers in the array. For the "O" it is placed by a step of 2.3 and
  // 2.5 points first, in a text before the word. -9000 leaves 90 points to the next column.
  for (int i = 0; i < 3; ++i)
    inhalt +=
        "[(Ger) -111 (\\250) 444 (at) -9000 (St) -111 (\\250) 444 (uck)] TJ 0 -14 Td "
        "2.3 2.5 Td (\\250) Tj -2.3 -2.5 Td [(Ol) -9500 (Preis)] TJ 0 -14 Td ";
  const Bytes pdf = testPdf({{inhalt + "ET"}});
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // Each word has to be a whole cell, with sign and vowel put together to one letter. No diaeresis
  // may remain alone anywhere in the sheet, which the last check looks for.
  for (const std::string wort : {"Gerät", "Stück", "Öl", "Preis"})
    EXPECT_NE(blatt.find(">" + wort + "<"), std::string::npos) << wort << blatt;
  EXPECT_EQ(blatt.find("¨"), std::string::npos);
}

// TeX writes gaps, whoever changed a word there blanks: a stretched line is one text all the same, also behind the
// number of its entry and with a thin blank, as before "%".
TEST(ExcelExport, GestreckteZeileOhneLeerzeichen) {
  for (const bool eintrag : {false, true}) {
    std::string inhalt = "BT /F1 10 Tf 72 700 Td ";
    // Three rows of goods with a price 200 points further on make a table. Below them follows a
    // line of ten words without any blank, only gaps of 4.5 points, or 2.5 before "bei" in the
    // second round.
    for (const std::string ware : {"Band in Leder", "Band in Leinen", "Band mit Schnitt"})
      inhalt += "[(" + ware + ") -20000 (18,50)] TJ 0 -14 Td ";
    inhalt += eintrag ? "[(1.) -550 (Alle)" : "[(Alle)";
    std::string text = eintrag ? "1. Alle" : "Alle";
    for (const std::string wort : {"Preise", "gelten", "netto", "und", "nur", "bei", "Abnahme", "ganzer", "Kartons"}) {
      inhalt += (eintrag && wort == "bei" ? " -250 (" : " -450 (") + wort + ")";
      text += " " + wort;
    }
    const std::string blatt =
        teil(abwarten(gepruefteMappe(testPdf({{inhalt + "] TJ ET"}}))), "xl/worksheets/sheet1.xml");
    // The line passes over both columns of the table and must not be cut by them. Each gap becomes
    // a blank, the thin one as well, and the number "1." in front, 5.5 points away, belongs to the
    // same text.
    EXPECT_NE(blatt.find(">" + text + "<"), std::string::npos) << blatt;
  }
}

// Reports write the plain cells of a row as one text, and its bold ones behind them.
TEST(ExcelExport, FetteZellenHinterIhrerReihe) {
  // The first row writes three cells as one array and leaves a gap of 220 points behind "Tier:".
  // "Bruno" comes afterwards as its own text at 148, in the middle of this gap. The second row has
  // all its cells in one array.
  const Bytes pdf = testPdf(
      {{"BT /F1 10 Tf 58 758 Td [(Tier:) -22000 (Offen:) -6300 (12,50)] TJ ET BT /F1 10 Tf 148 758 Td (Bruno) Tj ET "
        "BT /F1 10 Tf 58 743 Td [(Name:) -5900 (Ada) -10500 (Summe:) -5500 (17,00)] TJ ET"}});
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // The four texts of the first row have to be four cells. The gap belongs to no word, so the
  // later text can be put into it without touching its neighbours.
  for (const std::string zelle : {">Tier:<", ">Bruno<", ">Offen:<", "<v>12.5</v>"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << blatt;
}

// Spreadsheets write names of several lines behind all others: their row stays one, with all its amounts.
TEST(ExcelExport, UmbrocheneNamenHinterAllenZellen) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const std::string& text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Six rows, 26 apart. Two of them, with `i` 1 and 4, lack the name when the rows are written.
  // Their names follow at the end in two lines: the lower one level with its row, the upper 12
  // above it, near the middle to the row before.
  for (int i = 0; i < 6; ++i) {
    zelle(50, 716 - 26 * i, "A" + std::to_string(i));
    if (i != 1 && i != 4) zelle(100, 716 - 26 * i, "Inge Ott");
    zelle(310, 716 - 26 * i, "1.240,1" + std::to_string(i));
    zelle(390, 716 - 26 * i, "127,1" + std::to_string(i));
  }
  for (const int i : {1, 4}) {
    zelle(100, 728 - 26 * i, "von der");
    zelle(100, 716 - 26 * i, "Heide");
  }
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // The rows are numbered from one, so row 2 is `i` = 1 and `nr[0] - '1'` gives this index. The
  // amounts end with it, which ties each to its row.
  for (const std::string nr : {"2", "5"}) {
    const size_t von = blatt.find("<row r=\"" + nr + "\">");
    const std::string reihe = blatt.substr(von, blatt.find("</row>", von) - von), i = std::to_string(nr[0] - '1');
    // Number, full name and both amounts have to be in the same row. "von der" as a row of its
    // own, or a row that is cut at its name, would be found here.
    for (const std::string& text :
         {">A" + i + "<", std::string(">von der Heide<"), "<v>1240.1" + i + "<", "<v>127.1" + i + "<"})
      EXPECT_NE(reihe.find(text), std::string::npos) << text << " in " << blatt;
  }
}

// Words begin at the left of a column, and its amounts end at its right.
TEST(ExcelExport, WorteZwischenBetraegen) {
  std::string inhalt;
  const auto zelle = [&](double x, int y, const std::string& text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  int y = 700;
  const auto reihe = [&](const std::string& name, const std::string& offen, const std::string& notiz) {
    // Writes a row. An amount of four characters begins at 252.76 so that it ends at 272.22, and
    // other texts begin at 200. The note at 276 is thus less than 4 points behind an amount but
    // far behind a word.
    zelle(50, y, name);
    zelle(offen.size() == 4 ? 252.76 : 200, y, offen);  // ends at 272.22
    if (!notiz.empty()) zelle(276, y, notiz);
    y -= 14;
  };
  reihe("Kind", "Offen", "Notiz");
  for (int i = 0; i < 3; ++i) {
    reihe("Ada Kern", "bezahlt", "");
    reihe("Ben Vogt", "4,50", "kommt morgen");
    reihe("Can Kara", "7,25", "");
  }
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // "Offen" is the heading of B, "bezahlt" a word in it and 4.5 an amount in it. "kommt morgen"
  // occurs in the rows with amounts only and has to be a cell of its own, despite the small gap.
  for (const std::string zelle :
       {"r=\"B1\" t=\"inlineStr\"><is><t xml:space=\"preserve\">Offen<", ">bezahlt<", ">kommt morgen<"})
    EXPECT_NE(blatt.find(zelle), std::string::npos) << zelle << blatt;
  EXPECT_NE(blatt.find("<v>4.5</v>"), std::string::npos) << blatt;
}

TEST(ExcelExport, UeberschriftenAufDerSeite) {
  std::string inhalt = "BT /F1 10 Tf 50 740 Td (Name) Tj ET BT /F1 10 Tf 300 740 Td (Lohn) Tj ET ";
  int x = 133;
  for (const char* tag : {"Dienstag", "Mittwoch", "Donnerstag"})
    inhalt += "BT /F1 10 Tf 0 1 -1 0 " + std::to_string(x += 30) + " 717 Tm (" + tag + ") Tj ET ";
  for (const int y : {700, 687, 674})
    for (const auto& [ort, text] : {std::pair(50, "Ada"), {155, "F"}, {185, "S"}, {215, "U"}, {300, "412,50"}})
      inhalt += "BT /F1 10 Tf " + std::to_string(ort) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // Answers the name of the cell that holds this text, such as "B1": 4 characters behind the
  // beginning of ` r="` there are two, one for the column and one for the row. This is enough for
  // a sheet of this size.
  const auto zelle = [&](const std::string& text) {
    const size_t ort = blatt.find(">" + text + "<");
    return ort == std::string::npos ? "" : blatt.substr(blatt.rfind(" r=\"", ort) + 4, 2);
  };
  for (const auto& [tag, dienst] : {std::pair("Dienstag", "F"), {"Mittwoch", "S"}, {"Donnerstag", "U"}}) {
    // Each day has to be in the column of its shift, and in the same row as "Name". The first
    // character is compared for the one, the second for the other.
    EXPECT_EQ(zelle(tag)[0], zelle(dienst)[0]) << tag << blatt;
    EXPECT_EQ(zelle(tag)[1], zelle("Name")[1]) << tag << blatt;
  }
}

TEST(SeitenAusgabe, WerteStehenBeiIhrenFeldern) {
  const Bytes pdf = testPdf(
      {{"BT /F1 12 Tf 72 700 Td (Name:) Tj 0 -30 Td (Kilometer:) Tj 100 30 Td (Ada) Tj 0 -30 Td (1.250) Tj ET"}});
  // The file has both labels first and then both values, at 172 on 700 and 670. They are brought
  // together by their height, and "1.250" keeps its dot, as this is plain text and no number.
  EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0), "Name: Ada\nKilometer: 1.250");
}

// Each field stands some points above its label, and the file has all labels before all values.
TEST(SeitenAusgabe, ValuesBelongToTheRowOfTheirLabelHoweverHighTheyStand) {
  std::string labels = "BT /F1 14 Tf 50 740 Td (Aufnahme) Tj ET ", felder;
  std::vector<std::string> objekte;
  int nummer = 6;
  // Two blocks of three labels, at 50 and 310, with the same three heights. Each field begins 100
  // points to the right of its label and reaches from 1 below the baseline to 17 above it, so the
  // value stands in the middle of this, some points higher.
  for (const auto& [x, y, label, wert] : {std::tuple{50, 700, "Name", "Meier"},
                                          {50, 674, "Ort", "Uelzen"},
                                          {50, 648, "Beruf", "Tischler"},
                                          {310, 700, "Telefon", "0581 4711"},
                                          {310, 674, "Kasse", "Nord"},
                                          {310, 648, "Nummer", "A123456789"}}) {
    const auto zahl = [](int n) { return std::to_string(n) + " "; };
    labels += "BT /F1 10 Tf " + zahl(x) + zahl(y) + "Td (" + label + ") Tj ET ";
    objekte.push_back("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /DA (/F1 10 Tf 0 g) /T (" + std::string(label) +
                      ") /V (" + wert + ") /Rect [" + zahl(x + 100) + zahl(y - 1) + zahl(x + 240) + zahl(y + 17) +
                      "] >>");
    felder += zahl(nummer++) + "0 R ";
  }
  const auto dokument = geoeffnet(testPdf({{labels, "/MediaBox [0 0 600 800] /Annots [" + felder + "]"}}, objekte,
                                          "/AcroForm << /Fields [" + felder + "] /DR << /Font << /F1 3 0 R >> >> >>"));
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0),
            "Aufnahme\nName Meier\nOrt Uelzen\nBeruf Tischler\nTelefon 0581 4711\nKasse Nord\nNummer A123456789");
  const std::string blatt = teil(abwarten(gepruefteMappe(pdf)), "xl/worksheets/sheet1.xml");
  // In the sheet the value has to come before the end of its label's row. One pair of each block
  // is checked.
  for (const auto& [wort, wert] : {std::pair{">Name<", ">Meier<"}, {">Kasse<", ">Nord<"}}) {
    const size_t ort = blatt.find(wort);
    ASSERT_NE(ort, blatt.npos) << blatt;
    EXPECT_LT(blatt.find(wert, ort), blatt.find("</row>", ort)) << blatt;
  }
}

// Values stand on ruled lines, and those below one another look like columns: each line is cut there.
TEST(SeitenAusgabe, WhatStandsOnARuledLineIsToldOnce) {
  std::string linien, felder;
  std::vector<std::string> objekte;
  int nummer = 6;
  // Three rows with two labels and two ruled lines each, written as one text. Above each line lies
  // a field, at 110 and at 330, and these are at the same place in all rows. So they look like two
  // columns through the middle of the text.
  for (const auto& [y, links, wert, rechts, wert2] : {std::tuple{700, "Leitung", "Hanna Weber", "Telefon", "0581 4711"},
                                                      {672, "Anschrift", "Lindenweg 5 a", "Wohnort", "25421 Pinneberg"},
                                                      {644, "Vertretung", "Jonas Krug", "Telefon", "0581 23456"}}) {
    const std::string hoehe = std::to_string(y);
    linien += "BT /F1 11 Tf 50 " + hoehe + " Td (" + links + ": _____________________________ " + rechts +
              ": ________________) Tj ET ";
    for (const auto& [x, text] : {std::pair{"110 ", wert}, std::pair{"330 ", wert2}}) {
      objekte.push_back("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /DA (/F1 10 Tf 0 g) /T (F" +
                        std::to_string(nummer) + ") /V (" + text + ") /Rect [" + x + hoehe + " " +
                        std::to_string(std::stoi(x) + 90) + " " + std::to_string(y + 13) + "] >>");
      felder += std::to_string(nummer++) + " 0 R ";
    }
  }
  const auto dokument = geoeffnet(testPdf({{linien, "/MediaBox [0 0 600 800] /Annots [" + felder + "]"}}, objekte,
                                          "/AcroForm << /Fields [" + felder + "] /DR << /Font << /F1 3 0 R >> >> >>"));
  const Bytes pdf = abwarten(fuerTextExport(dokument));
  const std::string text = abwarten(seitenTexte(pdf)).at(0);
  for (const char* wert :
       {"Hanna Weber", "0581 4711", "Lindenweg 5 a", "25421 Pinneberg", "Jonas Krug", "0581 23456"}) {
    // Each of the six values has to be there once. It could be told at the cut and again with the
    // rest of its line, or be lost between both pieces of the text.
    const size_t ort = text.find(wert);
    EXPECT_NE(ort, text.npos) << text;
    EXPECT_EQ(text.find(wert, ort + 1), text.npos) << text;
  }
}

TEST(SeitenAusgabe, TexteUndTeile) {
  Sprache::einstellen("de");
  // \2 marks a hyphen at which a word may have been broken. Before a small letter it disappears,
  // "Verarbeitung". Before a capital it is a real hyphen, "Nord-Süd", and behind a digit it stays
  // as well.
  EXPECT_EQ(ohneTrennmarken(u"Ver\2arbeitung Nord\2Süd 2\2 3"), "Verarbeitung Nord-Süd 2- 3");
  // Page indexes count from zero and names from one: index 6 is page 7. With 120 pages the number
  // gets three digits, so the files sort in the order of the pages.
  EXPECT_EQ(bildName("Plan", 6, 120, BildFormat::jpeg), "Plan_S007.jpg");
  // Ten pages in parts of three leave a single page for the last one, and its name is then "S10"
  // without a range. Parts that the user has named by ranges keep both ends, also for one page:
  // "S5-5". Blanks around the signs do not matter.
  EXPECT_EQ(teileNachSeiten(10, 3).back(), (DokumentTeil{{9}, "S10"}));
  EXPECT_EQ(teileNachBereichen("1-3; 5 ,7 - 9", 10)[1], (DokumentTeil{{4}, "S5-5"}));
  // Refused are a range that runs backwards, page 0, letters, an empty text and a number that fits
  // into no integer. Each has to end in the same `FormatFehler`, also the last one, which must not
  // overflow on the way.
  for (const char* falsch : {"3-1", "0", "2-x", " ", "99999999999999999999"}) {
    EXPECT_THROW(teileNachBereichen(falsch, 10), FormatFehler) << falsch;
  }
}

TEST(Mail, NamenUndKopien) {
  // "bericht.PDF" loses its ending and meets "Bericht.pdf", as capitals do not count, and becomes
  // number 2. The third name finds both taken and becomes number 3. An empty name is replaced by
  // "Teil", and of "Plan.v2" the dot is no ending to be cut.
  EXPECT_EQ(anhangNamen({"Bericht", "bericht.PDF", "Bericht.pdf", "", "Plan.v2"}),
            (std::vector<std::string>{"Bericht.pdf", "bericht (2).pdf", "Bericht (3).pdf", "Teil.pdf", "Plan.v2.pdf"}));
  std::vector<std::string> gesendet;
  // The hook keeps the paths instead of opening a message. It refers to the local `gesendet`, so
  // it has to be cleared before the test ends, which the last line does.
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = pfade;
    co_return MailErgebnis::geoeffnet;
  };
  abwarten(pdfsPerMailSenden({{Bytes(std::string("a")), "Müller, Hans"}}, "x"));
  ASSERT_EQ(gesendet.size(), 1u);
  // The comma in the name stays: only the way over xdg-email replaces it, and the hook stands in
  // front of that. The folder must be open to its owner alone. It was made for this one message,
  // so it can be removed as a whole.
  EXPECT_TRUE(gesendet[0].ends_with("/Müller, Hans.pdf"));
  const auto rechte = std::filesystem::status(std::filesystem::path(gesendet[0]).parent_path()).permissions();
  EXPECT_EQ(rechte, std::filesystem::perms::owner_all);
  std::filesystem::remove_all(std::filesystem::path(gesendet[0]).parent_path());
  mailProgramm = nullptr;
}

Bytes udf(const std::string& xml) {
  // A UDF file is a ZIP archive, so the class for Office packages can build one. It gets the
  // content and the properties; the code in these has a blank on both sides, which the reader has
  // to take off.
  OfficePaket paket;
  paket.dazu("content.xml", xml);
  paket.dazu("documentproperties.xml", std::string("<p><entry key='uyapdogrulamakodu'> K1 </entry></p>"));
  return paket.packen();
}

TEST(Udf, TexteTabellenUndTabulatoren) {
  EXPECT_TRUE(istUdf("/a/Karar.UDF"));
  std::string viele;
  // 80 rows with one cell each, which point to the first five characters of the text. The table is
  // higher than a page.
  for (int i = 0; i < 80; ++i)
    viele += "<row><cell><paragraph><content startOffset='0' length='5'/></paragraph></cell></row>";
  const std::string xml =
      "<template><content><![CDATA[Başlık\n  ile\tson &]]></content><properties><pageFormat "
      "leftMargin='50'/></properties>"
      "<styles><style name='hvl-default' size='14'/></styles><elements>"
      "<paragraph Alignment='1'><content startOffset='0' length='6' bold='true'/></paragraph>"
      "<paragraph><content startOffset='9' length='9'/><image imageData='AAAA'/>"
      "<image imageData='iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjd'/></paragraph>"
      "<table border='borderCell'>" +
      viele + "</table></elements></template>";
  // Paragraphs do not hold their words but point into one long text by offset and length. "Başlık"
  // is 0 to 6, and from 9 on come nine characters with a tab in them. They are counted in
  // characters, not in bytes: "ş" and "ı" take two bytes each. The size 14 comes from the default
  // style.
  const UdfDokument d = udfLesen(udf(xml));
  const auto& erster = std::get<UdfAbsatz>(d.rumpf[0]);
  EXPECT_EQ(std::get<UdfLauf>(erster.teile[0]).text, "Başlık");
  EXPECT_EQ(std::get<UdfLauf>(erster.teile[0]).groesse, 14);
  // The words before the tab, the tab, those behind it, and the two pictures make five parts.
  // Broken pictures are kept here and must not stop the PDF from being made.
  EXPECT_EQ(std::get<UdfAbsatz>(d.rumpf[1]).teile.size(), 5u);  // both pictures; neither has pixels
  EXPECT_EQ(d.pruefcode, "K1");
  const Bytes pdf = udfZuPdf(udf(xml), "Karar");
  ausgabe("qpdf --check {}", pdf);
  const std::string text = ausgabe("pdftotext -layout {} -", pdf);
  EXPECT_NE(text.find("son &"), std::string::npos) << text;
  // "Başlı" stands once in the heading and once in each of the 80 rows, 81 times in all, so
  // cutting the text at it gives 82 pieces. A row lost at the end of a page would change this
  // number. `qpdf` has checked the file's structure before.
  EXPECT_EQ(geteilt(text, "Başlı").size(), 82u);
  const std::string punkt = "<paragraph Numbered='true' NumberType='NUMBER_TYPE_NUMBER_DOT' ListId='1' ListLevel='";
  const std::string liste =
      "<template><content>abc</content><elements>" + punkt + "1'><content startOffset='0' length='1'/></paragraph>" +
      punkt + "2'><content startOffset='1' length='1'/></paragraph><page-break/>" + punkt +
      "1'><content startOffset='2' length='1'/></paragraph><paragraph Bulleted='true'><content startOffset='0' "
      "length='1'/></paragraph></elements></template>";
  // Level 2 counts for itself and begins with 1. Back on level 1 the count goes on with 2,
  // although a page break lies between. The last paragraph has a bullet and no number.
  EXPECT_EQ(verbunden(woerter(ausgabe("pdftotext {} -", udfZuPdf(udf(liste), "x"))), " "), "1. a 1. b 2. c • a");
  // The first is no archive at all, only two letters, and the second an archive whose content is
  // no complete XML. Both have to end in a `FormatFehler`.
  for (const Bytes& falsch : {Bytes(std::string("PK")), udf("<a>")}) EXPECT_THROW(udfLesen(falsch), FormatFehler);
}

// A spreadsheet writes one letter more than its cell shows, or two narrow ones: they stand behind the beginning of the
// next cell.
TEST(ExcelExport, AbgeschnitteneTexteBleibenInIhrerZelle) {
  std::string inhalt;
  int y = 700;
  for (const char* text : {"Strom gelief", "Rechnung Oliv", "Kaffee Wass", "vom frisch Mi", "Miete vom O"}) {
    // The clip ends at 49 + 58.5 = 107.5, and the date begins at 108. The text at 50 is written
    // longer than this, as a spreadsheet does, so its last letters are there in the file, behind
    // the beginning of the date, but cannot be seen in full.
    inhalt += "q 49 60 58.5 700 re W n BT /F1 10 Tf 50 " + std::to_string(y) + " Td (" + text +
              ") Tj ET Q BT /F1 10 Tf 108 " + std::to_string(y) + " Td (02.07.2026) Tj ET BT /F1 10 Tf 180 " +
              std::to_string(y) + " Td (" + std::to_string(y) + ",50) Tj ET ";
    y -= 13;
  }
  const std::string blatt = teil(abwarten(gepruefteMappe(testPdf({{inhalt}}))), "xl/worksheets/sheet1.xml");
  // The text keeps all its letters and its cell is directly followed by B2. The date in B is a
  // whole one in all five rows: 46205 is 02.07.2026, and cutting at it gives six pieces.
  EXPECT_NE(blatt.find(">Rechnung Oliv</t></is></c><c r=\"B2\""), std::string::npos) << blatt;
  EXPECT_EQ(geteilt(blatt, "<v>46205</v>").size(), 6u) << blatt;
}

// The blank before a redacted name ends its line, but no cell of a spreadsheet: the table below it stays as it was.
TEST(ExcelExport, SchwaerzungUeberEinerTabelle) {
  std::string tabelle = "BT /F1 10 Tf 50 748 Td (Rosenweg 7) Tj 0 -12 Td (21335 Kiel) Tj ET ";
  for (int i = 0; i < 4; ++i) {
    // Four equal rows, 26 apart. The first cell has two lines, and the second row's text is one
    // array in which the amount ends with a blank before a gap of 25 points. So a blank at the end
    // of a text occurs in the table as well.
    const auto text = [&](int x, int y, const std::string& worte) {
      tabelle += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y - 26 * i) + " Td [" + worte + "] TJ ET ";
    };
    text(50, 680, "(Regal aus)"), text(50, 668, "(Holz)");
    text(150, 680, "(84,5" + std::to_string(i) + " )-2500(Anteil)");
    text(300, 680, "(7,50)"), text(360, 680, "(12,50)");
  }
  for (const char* name : {"BT /F1 10 Tf 50 760 Td (Frau Anna Witte) Tj ET ",
                           "BT /F1 10 Tf 50 760 Td (Frau Anna Witte ) Tj ET 126 758 30 10 re f "}) {
    // The page is read twice, once with the full name and once with the name cut off by a black
    // bar from 126 to 156 and a blank at its end. The last row, with `i` = 3, has to be the same
    // five cells in both.
    const std::vector<Excelblatt> blaetter = abwarten(excelblaetter(testPdf({{name + tabelle}})));
    EXPECT_EQ(blaetter[0].zellen.back(),
              (std::vector<std::string>{"Regal aus Holz", "84,53", "Anteil", "7,50", "12,50"}))
        << name;
  }
}

// Files that were printed once more name the letters of an "fl" with their bytes turned round.
TEST(ExcelExport, LigaturenNachErneutemDruck) {
  // The map names the letters of the font's codes. All stand for themselves, except 2A, the "*":
  // its letters are given as 66 00 6C 00, which is "fl" with the two bytes of each character
  // exchanged. Read as they stand they would be two signs of another script.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 2 beginbfrange <20> <29> <0020> <2B> <7E> <002B> "
      "endbfrange 1 beginbfrange <2A> <2A> <66006C00> endbfrange endcmap";
  std::string inhalt;
  for (int i = 0; i < 4; ++i)
    inhalt += "BT /F2 10 Tf 50 " + std::to_string(700 - 14 * i) +
              " Td [(207)-2500(Pinsel, *ach)-9000(15,00)-2600(13,50)] TJ ET ";
  const std::string blatt =
      teil(abwarten(gepruefteMappe(
               testPdf({{inhalt, "/MediaBox [0 0 612 792] /Resources << /Font << /F2 6 0 R >> >>"}},
                       {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)}))),
           "xl/worksheets/sheet1.xml");
  // "*ach" has to become "flach", in each of the four rows, so cutting at the cell gives five
  // pieces.
  EXPECT_EQ(geteilt(blatt, ">Pinsel, flach<").size(), 5u) << blatt;
}

// Who gets a wrong sheet is told, and only then.
TEST(ExcelExport, Gegenprobe) {
  std::string inhalt;
  const std::vector<std::array<std::string, 3>> namen{{"Anna Schulz", "3", "12,50"},
                                                      {"Karl Weber", "4", "7,00"},
                                                      {"Eva Witte", "5", "108,25"},
                                                      {"Otto Vogt", "6", "7,00"}};
  for (size_t r = 0; r < namen.size(); ++r)
    for (size_t c = 0; c < 3; ++c)
      inhalt += "BT /F1 10 Tf " + std::to_string(50 + 100 * c) + " " + std::to_string(700 - 14 * r) + " Td (" +
                namen[r][c] + ") Tj ET ";
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  const PdfPageRawText seite = *abwarten(dokument->pages()[0]->loadText());
  // The correct table is the names as they were written. It must pass without a doubt, and
  // `zeileFuerZeile`, the plain reading of the page, has to come to the same cells.
  ZellenTabelle richtig;
  for (const auto& n : namen) richtig.push_back({n.begin(), n.end()});
  EXPECT_TRUE(gegenprobe(seite, richtig).empty());
  EXPECT_EQ(zeileFuerZeile(seite), richtig);
  // Changes a copy of the correct table and answers the kind of the first doubt, or nothing if
  // there is none. So each case below starts from the same cells.
  const auto falsch = [&](auto&& aendern) {
    ZellenTabelle t = richtig;
    aendern(t);
    const std::vector<Abweichung> a = gegenprobe(seite, t);
    return a.empty() ? std::optional<Zweifel>() : a.front().art;
  };
  // Two amounts or two names exchanged are a doubt about the row. An amount that moved one column
  // on is a doubt about the heading, a lost one "fehlt". A changed or doubled text is "zuViel",
  // and two amounts in one cell are a doubt about the cell.
  EXPECT_EQ(falsch([](auto& t) { std::swap(t[0][2], t[1][2]); }), Zweifel::reihe);
  EXPECT_EQ(falsch([](auto& t) { std::swap(t[1][0], t[2][0]); }), Zweifel::reihe);
  EXPECT_EQ(falsch([](auto& t) { t[2] = {"Eva Witte", "5", "", "108,25"}; }), Zweifel::ueberschrift);
  EXPECT_EQ(falsch([](auto& t) { t[3][2] = ""; }), Zweifel::fehlt);
  EXPECT_EQ(falsch([](auto& t) { t[3][2] = "17,00"; }), Zweifel::zuViel);
  EXPECT_EQ(falsch([](auto& t) { t[3][0] += " Otto"; }), Zweifel::zuViel);
  EXPECT_EQ(falsch([](auto& t) { t[0][2] += " " + t[1][2], t[1][2] = ""; }), Zweifel::zelle);
  // The same words in other rows and pieces say the same.
  EXPECT_EQ(falsch([](auto& t) { std::swap(t[1][2], t[3][2]); }), std::nullopt);
  // Compares a text of the page with the number in a cell. Where the text can be read in two ways,
  // both are accepted: "1,250" is 1250 or 1.25, but not 12.5. A lost digit, a lost sign or a wrong
  // one is not. "12,–" is a way to write 12.
  for (const auto& [text, value, same] : {std::tuple{"-1.250,50 €", "-1250.5", true},
                                          {"3 150,00", "150", false},
                                          {"1.250,50", "12505", false},
                                          {"1,250", "1250", true},
                                          {"1,250", "1.25", true},
                                          {"1,250", "12.5", false},
                                          {"412,00-", "-412", true},
                                          {"412,00-", "412", false},
                                          {"(2,7)", "-2.7", true},
                                          {"2,7", "-2.7", false},
                                          {"12,–", "12", true}})
    EXPECT_EQ(gleicherWert(text, {value}), same) << text << " " << value;
  EXPECT_TRUE(gleicherWert("7,5 %", {"0.075", "#,##0.0\\ %"}));
  // For dates the format counts as well: 46296 is 1.10.2026, so the text "10.1.2026" with day and
  // month exchanged does not fit. "3½" is 3.5, and "05 Jan 2026" is day 46027.
  for (const auto& [text, value, format, same] : {std::tuple{"1.10.2026", "46296", "d\\.mm\\.yyyy", true},
                                                  {"10.1.2026", "46296", "dd\\.m\\.yyyy", false},
                                                  {"05 Jan 2026", "46027", "[$-409]dd\\ mmm\\ yyyy", true},
                                                  {"3½", "3.5", "# ?/?", true},
                                                  {"⅒", "0.1", "# ?/?", false}})
    EXPECT_EQ(gleicherWert(text, {value, format}), same) << text;
}

// Columns that touch make one number of two, and headings that moved on stand above the wrong column.
TEST(ExcelExport, GegenprobeVonSpalten) {
  // Writes cells at the given left edges, rows 14 apart, and answers the raw text of the page. The
  // same helper makes all pages of this test, and tables and pages can be made to differ on
  // purpose.
  const auto seite = [](const ZellenTabelle& zellen, const std::vector<double>& orte) {
    std::string inhalt;
    for (size_t r = 0; r < zellen.size(); ++r)
      for (size_t c = 0; c < zellen[r].size(); ++c)
        inhalt += "BT /F1 10 Tf " + std::to_string(orte[c]) + " " + std::to_string(700 - 14 * int(r)) + " Td (" +
                  zellen[r][c] + ") Tj ET ";
    return *abwarten(abwarten(PdfDocument::openData(testPdf({{inhalt}})))->pages()[0]->loadText());
  };
  const ZellenTabelle messwerte{
      {"Punkt A", "326", "329"}, {"Punkt B", "132", "126"}, {"Punkt C", "311", "318"}, {"Punkt D", "281", "282"}};
  // The second and the third column begin 18 points apart, which three digits nearly fill. The
  // correct table passes. With "326" and "329" joined to one number there must be exactly one
  // doubt, and it is about the cell.
  const PdfPageRawText eng = seite(messwerte, {50, 150, 168});
  EXPECT_TRUE(gegenprobe(eng, messwerte).empty());
  ZellenTabelle falsch = messwerte;
  falsch[0] = {"Punkt A", "", "326329"};
  ASSERT_EQ(gegenprobe(eng, falsch).size(), 1u);
  EXPECT_EQ(gegenprobe(eng, falsch)[0].art, Zweifel::zelle);

  // A value that is wider than its column stands close to the next one: both are flush with others.
  const ZellenTabelle wind{{"1", "9,1", "15,3"}, {"2", "0,9", "934,3"}, {"3", "9,3", "16,5"}, {"4", "8,0", "29,1"}};
  const PdfPageRawText wetter = seite(wind, {50, 150, 168});
  falsch = wind;
  falsch[1] = {"2", "0,9 934,3"};
  const std::vector<Abweichung> zwei = gegenprobe(wetter, falsch);
  ASSERT_EQ(zwei.size(), 1u);
  // "0,9 934,3" in one cell raises a doubt that carries enough to mend it: `zellenVerteilen`
  // divides the row, index 1, again, and the table is then equal to the correct one.
  EXPECT_TRUE(zellenVerteilen(falsch, 1, zwei[0]));
  EXPECT_EQ(falsch, wind);

  // Where all rows touch, their headings or their commas tell.
  const auto zellenfehler = [&](const std::string& kopf, const std::vector<std::string>& zahlen) {
    // Builds a table whose rows have a place and one number each, with the heading "Ist" for a
    // third column that stays empty but for "fehlt". It answers how many doubts about cells there
    // are when page and table agree.
    ZellenTabelle t{{"Ort", kopf, "Ist"}};
    for (const std::string& z : zahlen) t.push_back({"Kiel", z});
    t.insert(t.begin() + 2, {"Plau", "", "fehlt"});
    const auto aus = gegenprobe(seite(t, {50, 150, 175}), t);
    return std::ranges::count(aus, Zweifel::zelle, &Abweichung::art);
  };
  // With two headings, three numbers of eight digits are probably two of four: three doubts.
  // Numbers of four digits are none. Without the heading the commas tell: "32,632,9" cannot be one
  // number, while "3,250,00" and a list such as "1,2,3,4" can be meant so.
  EXPECT_EQ(zellenfehler("Soll", {"32623291", "41138702", "52841025"}), 3);
  EXPECT_EQ(zellenfehler("Soll", {"3262", "4113", "5284"}), 0);
  EXPECT_EQ(zellenfehler("", {"32,632,9", "41,18,7", "5,2102,8"}), 3);
  EXPECT_EQ(zellenfehler("", {"1,2,3,4", "12,13", "3,250,00"}), 0);

  const ZellenTabelle liste{{"Pos.", "Bauteil", "Holz", "Kante"},
                            {"   1", "Blende", "Eiche", "lang"},
                            {"   2", "Boden", "Buche", "kurz"},
                            {"   3", "Sockel", "Ahorn", "lang"}};
  const PdfPageRawText weit = seite(liste, {50, 100, 200, 300});
  EXPECT_TRUE(gegenprobe(weit, liste).empty());
  falsch = liste;
  // The headings have moved on by one, so "Pos." stands above the parts and two of them share the
  // last cell. The words are all there, and the rows below are correct. The first doubt has to be
  // about the heading.
  falsch[0] = {"", "Pos.", "Bauteil", "Holz Kante"};
  ASSERT_FALSE(gegenprobe(weit, falsch).empty());
  EXPECT_EQ(gegenprobe(weit, falsch)[0].art, Zweifel::ueberschrift);
}

// In a line of text, nobody could tell what was ticked: the cells before it may be empty.
TEST(WordExport, CrossesKeepTheirColumns) {
  const auto text = [](double x, int reihe, const std::string& worte) {
    return "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(700 - 14 * reihe) + " Td (" + worte + ") Tj ET ";
  };
  std::string inhalt;
  const std::vector<std::string> koepfe{"Teil", "Kratzer", "Delle", "Bruch"};
  // The headings stand at 50, 130, 210 and 290. A cross is put at 60 plus 80 for each column, so
  // 10 to the right of the heading's beginning. 0 means that nothing is ticked.
  for (size_t c = 0; c < 4; ++c) inhalt += text(50 + 80 * double(c), 0, koepfe[c]);
  const std::vector<std::pair<std::string, int>> teile{{"Dach", 0}, {"Felge", 3}, {"Haube", 0}, {"Spiegel", 1}};
  for (size_t r = 0; r < teile.size(); ++r) {
    inhalt += text(50, int(r) + 1, teile[r].first);
    if (teile[r].second > 0) inhalt += text(60 + 80 * teile[r].second, int(r) + 1, "X");
  }
  Textkopie kopie = abwarten(Textkopie::oeffnen(testPdf({{inhalt}})));
  const PdfPageRawText seite = abwarten(kopie.gesehenes(0));
  // Held against the page, a plain text with single blanks lacks something: "Felge X" does not say
  // which column is meant. So the check has to notice that the empty cells are gone.
  EXPECT_TRUE(fehltEtwas(seite, "Teil Kratzer Delle Bruch\nDach\nFelge X\nHaube\nSpiegel X"));  // text files have none
  ZellenTabelle tabelle;
  for (const WordAbsatz& a : abwarten(wordseite(kopie, 0)).absaetze)
    tabelle.insert(tabelle.end(), a.tabelle.begin(), a.tabelle.end());
  abwarten(kopie.schliessen());
  // "Felge" keeps two empty cells before its cross, which is below "Bruch". "Spiegel" has it
  // directly behind the name, and nothing is filled up after it. The headings have to be a row of
  // the same table, else the places would mean nothing.
  EXPECT_NE(std::ranges::find(tabelle, std::vector<std::string>{"Felge", "", "", "X"}), tabelle.end());
  EXPECT_NE(std::ranges::find(tabelle, std::vector<std::string>{"Spiegel", "X"}), tabelle.end());
  EXPECT_NE(std::ranges::find(tabelle, koepfe), tabelle.end());
}

}  // namespace
// A browser that takes "mailto:" opens no message.
TEST(Mail, WithoutAMailProgramNothingIsReportedAsOpened) {
  // On a computer with a mail program the test would open a message, so it is skipped there. The
  // application has to be given back before.
  if (GAppInfo* programm = g_app_info_get_default_for_uri_scheme("mailto")) {
    g_object_unref(programm);
    GTEST_SKIP() << "there is one here";
  }
  const std::string ordner = testing::TempDir() + "browser", pfad = std::getenv("PATH");
  std::filesystem::create_directories(ordner);
  // A script without commands ends at once and reports success, as the helper does when it has
  // only opened a browser. Its folder is put in front of the path, so it would be found first.
  std::ofstream(ordner + "/xdg-email") << "#!/bin/sh\n";
  std::filesystem::permissions(ordner + "/xdg-email", std::filesystem::perms::owner_all);
  setenv("PATH", (ordner + ":" + pfad).c_str(), 1);
  // The exception shows that the success of such a helper is not believed when there is no program
  // for mail. The old path is set again afterwards, because it holds for the whole process.
  EXPECT_THROW(abwarten(dateienPerMailSenden({{Bytes(std::string("a")), "a.pdf"}}, "x")), ZustandFehler);
  setenv("PATH", pfad.c_str(), 1);
}

// A letter whose address and reference block were written behind it, as text boxes are.
TEST(WordExport, TextBoxesOfALetterComeWhereTheyStand) {
  std::string page;
  const auto text = [&](int x, int y, const std::string& words) {
    page += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET ";
  };
  // The file has the letter first: the greeting at 600, four lines of text, a small table from 500
  // on and the closing lines from 430 on. The address, from 740, and the block on the right, from
  // 752, are written at the end.
  text(50, 600, "Sehr geehrte Frau Wolf,");
  for (int i = 0; i < 4; ++i)
    text(50, 576 - 12 * i,
         "wir danken Ihnen sehr herzlich und bitten Sie um Antwort in der Woche " + std::to_string(i));
  for (int r = 0; r < 3; ++r)
    text(60, 500 - 14 * r, "Teil " + std::to_string(r)), text(260, 500 - 14 * r, "1" + std::to_string(r) + ",50");
  for (int i = 0; i < 3; ++i)
    text(50, 430 - 12 * i,
         "Am Ende sagen wir noch einmal, worum es uns bei dieser Sache ging, Punkt " + std::to_string(i));
  const char* lines[] = {"Frau", "Ada Wolf", "Rosenweg 7", "21335 Kiel"};
  for (int i = 0; i < 4; ++i) text(50, 740 - 12 * i, lines[i]);
  for (int i = 0; i < 6; ++i) text(380, 752 - 9 * i, "Zeichen " + std::to_string(i));
  const std::string word = absaetzeText(abwarten(pdfAlsWord(testPdf({{page}}), "x")).daten);
  size_t before = 0;
  for (const char* next :
       {"Frau\n", "Ada Wolf", "21335 Kiel", "Zeichen 0", "Zeichen 5", "Sehr geehrte", "Teil 0", "Teil 2", "Am Ende"}) {
    // Each text must not come before the one that was found last. The address is read first and as
    // a whole, then the block, and then the letter from the greeting to the end, with the rows of
    // the table between its paragraphs.
    EXPECT_LE(before, word.find(next)) << next << "\n" << word;
    before = word.find(next);
  }
}

// A cross that was typed beside the middle of its box.
TEST(TextExport, ACrossTicksTheBoxThatItCovers) {
  // The second pair of brackets begins at 160. The cross begins 2 points before it, 1 behind it or
  // 4 behind it, so its middle is on the left bracket, in the gap or near the right one. Each time
  // the second box has to be ticked, and the first stays empty.
  for (const double x : {158.0, 161.0, 164.0}) {
    const auto document = geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td ([ ] Stute) Tj 110 0 Td ([ ] Wallach) Tj ET"}}));
    document->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, 709}}, .text = "X", .schriftgroesse = 10}));
    EXPECT_EQ(getrimmt(abwarten(seitenTexte(abwarten(fuerTextExport(document)))).at(0)), "[ ] Stute [x] Wallach") << x;
  }
}

// A line with blanks of white: the numbers typed on them stood side by side before it.
TEST(TextExport, NumbersStandOnTheGapsOfTheirLine) {
  const auto typed = [](double x, const char* words) {
    // A typed text with one digit, 6 points wide and 10 high, on the height of the line.
    return Getippt{.zeilen = {{{x, 680, x + 6, 690}, words}}, .text = words};
  };
  const ZellenTabelle line{{"Haus:  Bund, Keller:  Bund"}};
  // The printed line has 26 characters on 130 points, about 5 for each. The first double blank
  // then lies near 75 and the second near 150. The digits are given in the wrong order, "3" at 140
  // first, and have to find their gaps by position.
  EXPECT_EQ(mitGetipptem(line, {{{50, 680, 180, 690}}}, {typed(140, "3"), typed(76, "2")}),
            (ZellenTabelle{{"Haus: 2 Bund, Keller: 3 Bund"}}));
}

// A cross drawn with the pen, in two strokes.
TEST(TextExport, StrokesOnAPrintedBoxTickIt) {
  const auto document = geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td ([  ] Stute) Tj 110 0 Td ([  ] Wallach) Tj ET"}}));
  // The two strokes are separate annotations, from 160 to 170 and crossing each other, at the
  // brackets before "Wallach". Together they are one cross. The first box, 110 points to the left,
  // has nothing on it.
  for (const auto& [a, b] : {std::pair(PdfPunkt{160, 698}, PdfPunkt{170, 709}), {{160, 709}, {170, 698}}})
    document->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::linie, .punkte = {a, b}}));
  const Bytes pdf = abwarten(fuerTextExport(document));
  // The strokes have no letters, so the x in the brackets has to be made from the drawing. The
  // last check makes sure that only the box below them is ticked.
  EXPECT_NE(abwarten(seitenTexte(pdf)).at(0).find("[x] Wallach"), std::string::npos)
      << abwarten(seitenTexte(pdf)).at(0);
  EXPECT_EQ(abwarten(seitenTexte(pdf)).at(0).find("[x] Stute"), std::string::npos);
}

// A text is compared with its page: no word is lost or doubled, and no sentence, amount or paragraph goes elsewhere.
TEST(WordExport, TextsAreHeldAgainstTheirPage) {
  std::string page;
  const auto text = [&](int x, int y, const std::string& words) {
    page += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET ";
  };
  // Two columns of two lines each, at 50 and 310 on the same heights, below them two rows with a
  // label and an amount, and a closing sentence. This has one example each of what can go wrong:
  // columns, pairs and the order of paragraphs.
  text(50, 760, "Sehr geehrte Frau Wolf, wir danken Ihnen sehr"),
      text(50, 748, "herzlich, auch im Namen aller Nachbarn.");
  text(310, 760, "Rechts steht noch ein anderer Text, der weiter"), text(310, 748, "geht und dann endet.");
  text(50, 700, "Miete"), text(300, 700, "500,00"), text(50, 686, "Strom"), text(300, 686, "61,20");
  text(50, 640, "Bitte zahlen Sie bald.");
  const auto document = abwarten(PdfDocument::openData(testPdf({{page}})));
  const PdfPageRawText seite = *abwarten(document->pages()[0]->loadText());
  const std::string links = "Sehr geehrte Frau Wolf, wir danken Ihnen sehr herzlich, auch im Namen aller Nachbarn.",
                    rechts = "Rechts steht noch ein anderer Text, der weiter geht und dann endet.",
                    ende = "Bitte zahlen Sie bald.";
  const ZellenTabelle summen{{"Miete", "500,00"}, {"Strom", "61,20"}};
  // Three ways to tell the page that are all right: with a table, with tabs instead of it, and
  // with the right column before the left, as nothing on the page says which of the two comes
  // first.
  const std::vector<std::vector<Folgeteil>> richtige{{links, rechts, summen, ende},
                                                     {links, rechts, "Miete\t500,00", "Strom\t61,20", ende},
                                                     {rechts, links, summen, ende}};
  for (const auto& t : richtige)
    for (const Abweichung& a : gegenprobe(seite, t)) ADD_FAILURE() << &t - richtige.data() << " " << a.worte;
  const std::vector<std::vector<Folgeteil>> falsche{
      {links, rechts, summen},
      {links, rechts, summen, ende, ende},
      {links, rechts, ZellenTabelle{{"Miete", "61,20"}, {"Strom", "500,00"}}, ende},
      {links, rechts, "Miete\t61,20", "Strom\t500,00", ende},
      {ende, links, rechts, summen},
      {"Sehr geehrte Frau Wolf, wir danken Ihnen sehr", "Rechts steht noch ein anderer Text, der weiter",
       "herzlich, auch im Namen aller Nachbarn.", "geht und dann endet.", summen, ende}};
  for (const auto& t : falsche) EXPECT_FALSE(gegenprobe(seite, t).empty()) << &t - falsche.data();
}

}  // namespace ostrel
