/*
 * Runs the detection on small pages written as PDF content streams and compares the proposed
 * fields as short strings. erkannt builds the document in memory, detects on its first page and
 * prints each field with type, name and rounded rectangle. A few tests instead hand made-up
 * traces, lines or sizes straight to felderVorschlagen, linienVerbinden and zellenFinden. Where a
 * test cuts the string or only counts the fields, the rest of the result is left open. No state is
 * shared, so the tests run in any order.
 */
#include "data/seiteninhalt/felder/felder_erkennen.h"

#include <gtest/gtest.h>

#include "data/modell/text/text_format.h"
#include "data/seiteninhalt/felder/feld_erkennung.h"
#include "engine/dokument.h"
#include "engine/test_pdf.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Each field as "type name left bottom right top", in whole points.
std::vector<std::string> erkannt(const std::string& inhalt, const std::string& eintraege = "/MediaBox [0 0 400 400]") {
  // The entries replace the default ones, so a caller that adds /Rotate has to give the MediaBox
  // again.
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt, eintraege}})));
  std::vector<std::string> aus;
  for (const FormFeldPtr& f : abwarten(formularErkennen(dokument->pages()[0]))) {
    // K stands for any type but text, M for text of several lines, T for one line. A comb adds its
    // number of cells, as in "T IBAN /22".
    std::string t = f->typ != FeldTyp::text ? "K " : f->mehrzeilig ? "M " : "T ";
    t += f->name;
    if (f->kamm) t += " /" + std::to_string(f->maxLaenge);
    for (const double x : {f->rechteck.links, f->rechteck.unten, f->rechteck.rechts, f->rechteck.oben})
      t += " " + std::to_string(std::lround(x));
    aus.push_back(t);
  }
  return aus;
}

using Felder = std::vector<std::string>;

TEST(FelderErkennen, LinienUndKaestchen) {
  // A rule to write on, white ones are none; a square with a word beside it, one with a letter in it.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Name:) Tj ET 70 198 m 200 198 l S 1 G 70 150 m 200 150 l S"),
            Felder{"T Name 70 199 200 214"});
  // The second square spans 250 to 260 and has its X starting at 252, inside it. It counts as
  // filled in, so the box before "Ja" is the only field.
  EXPECT_EQ(
      erkannt(
          "30 100 10 10 re S BT /F1 10 Tf 45 101 Td (Ja) Tj ET 250 100 10 10 re S BT /F1 10 Tf 252 102 Td (X) Tj ET"),
      Felder{"K Ja 30 100 40 110"});
  EXPECT_EQ(erkannt("30 100 10 10 re S BT /F1 10 Tf 45 101 Td (Ja) Tj ET 70 100 10 10 re S BT /F1 10 Tf 85 101 Td "
                    "(Nein) Tj ET"),
            (Felder{"K Ja 30 100 40 110", "K Nein 70 100 80 110"}));
  // Typed underscores and typed dots count as lines like drawn ones, so each row gives a field.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Ort: ____________) Tj 0 -40 Td (Ort: ............................) Tj ET")
                .size(),
            2U);
}

// Flattened forms have their ticks as letters or strokes, also on boxes that are letters themselves.
TEST(FelderErkennen, TickedBoxesStayAsTheyAre) {
  const std::string ja = "30 100 10 10 re S BT /F1 10 Tf 45 101 Td (Ja) Tj ET ";
  EXPECT_EQ(erkannt(ja).size(), 1U);
  // Two strokes crossing between 31 and 39 lie within the square of 30 to 40. That is a tick, and
  // a ticked box is not proposed.
  EXPECT_EQ(erkannt(ja + "31 101 m 39 109 l 31 109 m 39 101 l S"), Felder());
  // The traces are filled by hand here, so box and tick are both characters. U+2610 is also what
  // zeichenLesen writes for a box from a symbol font.
  Feldspuren spuren{.breite = 400, .hoehe = 400, .zeichen = {{U'☐', {30, 100, 40, 110}}}};
  EXPECT_EQ(felderVorschlagen(spuren).size(), 1U);
  spuren.zeichen.push_back({U'✔', {31, 101, 39, 109}});
  EXPECT_EQ(felderVorschlagen(spuren).size(), 0U);
}

TEST(FelderErkennen, BracketsAndCirclesAreBoxes) {
  const auto namen = [](const std::string& text) {
    std::string aus;
    // Cutting at the first digit drops the rectangle and leaves type and name. Texts for this
    // helper must not have digits in the names they expect.
    for (const std::string& f : erkannt("BT /F1 10 Tf 30 200 Td (" + text + ") Tj ET"))
      aus += f.substr(0, f.find_first_of("0123456789"));
    return aus;
  };
  // The word with the colon is a question and goes in front of both answers, without its colon.
  EXPECT_EQ(namen("Post: [ ] ja  [ ] nein"), "K Post ja K Post nein ");
  // Round brackets with a blank between them are a box too, while [x] is ticked already and gives
  // nothing. The doubled backslash reaches the PDF as an escaped parenthesis.
  EXPECT_EQ(namen("[x] ja  \\( \\) nein"), "K nein ");
  // Brackets as in program text are no boxes: set right behind a letter, with nothing between
  // them, or with something in them.
  EXPECT_EQ(namen("int a[ ] = f\\(\\) [] [1] \\(a\\)"), "");
  Feldspuren spuren{.breite = 400, .hoehe = 400, .zeichen = {{U'○', {30, 100, 40, 110}}}};
  EXPECT_EQ(felderVorschlagen(spuren).size(), 1U);
  // A filled dot further left and higher up makes the lone circle a point of an inner list, so the
  // count falls to 0. A second circle at the same height as the first turns both into boxes again.
  spuren.zeichen.push_back({U'●', {20, 120, 30, 130}});
  EXPECT_EQ(felderVorschlagen(spuren).size(), 0U) << "a list within a list";
  spuren.zeichen.push_back({U'○', {80, 100, 90, 110}});
  EXPECT_EQ(felderVorschlagen(spuren).size(), 2U) << "side by side";
}

TEST(FelderErkennen, SmallWordsAboveTheRoomOfTheirCell) {
  // Two cells 28 high, each with a 7 point word near its top. The field takes the room below the
  // word, 302 to 319, and not the whole cell up to 328.
  const std::string zelle = "50 300 100 28 re S 150 300 100 28 re S BT /F1 7 Tf 53 320 Td (Vorname) Tj ";
  EXPECT_EQ(erkannt(zelle + "100 0 Td (Ort) Tj ET"), (Felder{"T Vorname 52 302 148 319", "T Ort 152 302 248 319"}));
  // The word at 320 - 12 = 308 fills the room of the second cell. That makes the row one of a
  // table with contents, and the empty first cell is not proposed either.
  EXPECT_EQ(erkannt(zelle + "100 0 Td (Ort) Tj 0 -12 Td (Ulm) Tj ET"), Felder()) << "a row of a table";
  // Two more empty cells right below do not raise the count: it stays at 2.
  EXPECT_EQ(erkannt(zelle + "100 0 Td (Ort) Tj ET 50 272 100 28 re S 150 272 100 28 re S").size(), 2U) << "heads";
  // Words of 9.5 points in cells 30 high are not enough on their own. With a line to fill in
  // elsewhere on the page the same cells count, giving 3 fields; a row of short words on top of
  // them brings it down to 1.
  const std::string gross =
      "50 300 100 30 re S 150 300 100 30 re S BT /F1 9.5 Tf 53 321 Td (Schiff) Tj 100 0 Td (Hafen) Tj ET ";
  const std::string leer = "BT /F1 9 Tf 50 200 Td (Ort: ______________) Tj ET ";
  EXPECT_EQ(erkannt(gross), Felder()) << "a plan";
  EXPECT_EQ(erkannt(leer + gross).size(), 3U);
  EXPECT_EQ(
      erkannt(leer + gross + "50 330 100 14 re S 150 330 100 14 re S BT /F1 9 Tf 53 333 Td (Mo) Tj 100 0 Td (Di) Tj ET")
          .size(),
      1U);
}

TEST(FelderErkennen, Zellen) {
  const std::string tabelle = "50 300 100 20 re S 150 300 100 20 re S 50 200 200 80 re S ";
  // "Datum" names the empty cell to its right, one point inside the borders. "Anschrift" has its
  // room below it in its own cell, from 203 to 265; these 62 points are over the 36 that make a
  // field of several lines.
  EXPECT_EQ(erkannt(tabelle + "BT /F1 10 Tf 55 306 Td (Datum) Tj 0 -40 Td (Anschrift:) Tj ET"),
            (Felder{"T Datum 151 301 249 319", "M Anschrift 52 203 248 265"}));
  EXPECT_TRUE(erkannt("").empty());
  EXPECT_TRUE(zellenFinden({{0, 0, 1, 1}}, {}, 1e7, 0.1).empty());  // a page box of any shape stays affordable
}

TEST(FelderErkennen, CellsForSingleLettersAreOneField) {
  // Draws a label and then squares of 14 points, with x giving the left edge of each. At a step of
  // 14 they touch.
  const auto zellen = [](int anzahl, const auto& x, int y = 200) {
    std::string aus = "BT /F1 10 Tf 30 " + std::to_string(y + 2) + " Td (IBAN) Tj ET ";
    for (int i = 0; i < anzahl; ++i) aus += std::to_string(x(i)) + " " + std::to_string(y) + " 14 14 re S ";
    return aus;
  };
  const auto dicht = [](int i) { return 60 + 14 * i; };
  // 22 touching squares end at 60 + 22 * 14 = 368 and become one comb of 22.
  EXPECT_EQ(erkannt(zellen(22, dicht)), Felder{"T IBAN /22 60 200 368 214"});
  // A gap of 5 after each four squares keeps them one field but no comb. The last one starts at 60
  // + 14 * 21 + 5 * 5 = 379 and ends at 393.
  EXPECT_EQ(erkannt(zellen(22, [](int i) { return 60 + 14 * i + 5 * (i / 4); })), Felder{"T IBAN 60 200 393 214"});
  std::string gerundet = "BT /F1 10 Tf 30 202 Td (IBAN) Tj ET 60 200 m 253.5 200 l 60 214 m 253.5 214 l S ";
  // Twelve uprights bound eleven cells. Their widths vary around 17.5 because the positions are
  // rounded, and the last is 253.5 - 235.4 = 18.1, so the steps must not be compared exactly.
  for (const char* x :
       {"60", "77.6", "95.1", "112.7", "130.2", "147.8", "165.3", "182.9", "200.3", "217.8", "235.4", "253.5"})
    gerundet += std::string(x) + " 200 m " + x + " 214 l S ";
  EXPECT_EQ(erkannt(gerundet), Felder{"T IBAN /11 60 201 254 213"}) << "the last cell is a little wider";
  std::string browser = "BT /F1 10 Tf 57 224 Td (IBAN) Tj ET 57 200 248.25 .75 re f 57 214.25 248.25 .75 re f ";
  // 23 filled strips of 0.75 bound 22 cells of 11.25 points. The loop therefore runs up to and
  // including 22.
  for (int i = 0; i <= 22; ++i) browser += std::to_string(57 + 11.25 * i) + " 200 .75 15 re f ";
  EXPECT_EQ(erkannt(browser).at(0).substr(0, 10), "T IBAN /22") << "cells of 4 mm, each line a narrow box";
  // Three squares in a row are too few for a comb and stay boxes of their own. So do two rows of
  // five right on top of each other, and four squares with gaps of 10 between them.
  EXPECT_EQ(erkannt(zellen(3, dicht)).size(), 3U);
  EXPECT_EQ(erkannt(zellen(5, dicht) + zellen(5, dicht, 214)).size(), 10U) << "a table to tick";
  EXPECT_EQ(erkannt(zellen(4, [](int i) { return 60 + 24 * i; })).size(), 4U);
  // The digits 1 to 5 stand over the five squares, one each at a step of 14. That is a scale to
  // tick and no word to spell, so the five boxes stay apart.
  std::string skala = zellen(5, dicht) + "BT /F1 8 Tf 1 0 0 1 65 216 Tm ";
  for (int i = 1; i <= 5; ++i) skala += "(" + std::to_string(i) + ") Tj 14 0 Td ";
  EXPECT_EQ(erkannt(skala + "ET").size(), 5U);
  // Two rules and six uprights, all in one path, bound five cells of 18 points.
  EXPECT_EQ(
      erkannt("60 200 m 150 200 l 60 218 m 150 218 l S 60 200 m 60 218 l 78 200 m 78 218 l 96 200 m 96 218 l 114 200 "
              "m 114 218 l 132 200 m 132 218 l 150 200 m 150 218 l S BT /F1 10 Tf 30 205 Td (PLZ) Tj ET")
          .back()
          .substr(0, 8),
      "T PLZ /5");
}

TEST(FelderErkennen, NamenEndenAmNaechstenFeld) {
  // The name of the second gap starts behind the first field, so "Inhaber" does not get into it.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Inhaber: ____________ IBAN: ____________) Tj ET").back().substr(0, 7),
            "T IBAN ");
  // Both lines of the label cell make one name for the empty cell beside it.
  EXPECT_EQ(erkannt("20 300 80 30 re S 100 300 100 30 re S BT /F1 9 Tf 22 320 Td (Weg,) Tj 0 -11 Td (Nummer) Tj ET"),
            Felder{"T Weg, Nummer 101 301 199 329"});
  // Of two written cells in front of the empty one the nearer gives the name: "kg", and not the
  // text of the first cell.
  EXPECT_EQ(erkannt("BT /F1 9 Tf 22 320 Td (Liefern nach) Tj 0 -9 Td (Norm) Tj 70 5 Td (kg) Tj ET 20 300 70 30 re S "
                    "90 300 30 30 re S 120 300 80 30 re S"),
            Felder{"T kg 121 301 199 329"});
}

TEST(FelderErkennen, GapsInRunningTextAreCalledByTheirOwnLine) {
  // The words before the gap in its own line are name enough. The line above, ending in "Haus
  // und", adds nothing to them.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Der Mieter wohnt seit Jahren in diesem Haus und) Tj 0 -13 Td "
                    "(zahlt im Monat ____________ Euro; er darf das Haus nicht) Tj 0 -13 Td "
                    "(vermieten und haftet auch fuer alle seine Besucher) Tj ET")
                .back()
                .substr(0, 17),
            "T zahlt im Monat ");
}

TEST(FelderErkennen, LongLabelsKeepWholeWords) {
  // This label has 52 characters, more than a name takes. It is cut at a blank on the side away
  // from the field: before a line its last 34 characters stay, behind a box its first 35.
  const std::string lang = "Der Mieter haftet fuer Schaeden und bezahlt im Monat";
  EXPECT_EQ(erkannt("BT /F1 6 Tf 30 200 Td (" + lang + " ____________) Tj ET").back().substr(0, 40),
            "T fuer Schaeden und bezahlt im Monat 176");
  EXPECT_EQ(erkannt("30 100 10 10 re S BT /F1 6 Tf 45 101 Td (" + lang + ") Tj ET").back().substr(0, 42),
            "K Der Mieter haftet fuer Schaeden und 30 1");
}

TEST(FelderErkennen, LabelsStandBeforeTheBoxesThatEndTheirRow) {
  const std::string zeile = "BT /F1 10 Tf 30 101 Td (Tank voll) Tj 70 0 Td (Reifen) Tj ET 80 100 10 10 re S ";
  // The row starts with a word and ends with a box, so each box belongs to the word before it.
  // Three lines on, "Schaden" behind the last box turns this round: the box at 80 is then called
  // "Reifen" and no longer "Tank voll".
  EXPECT_EQ(erkannt(zeile + "140 100 10 10 re S"), (Felder{"K Tank voll 80 100 90 110", "K Reifen 140 100 150 110"}));
  // A row can mix both: the box at 30 has its word behind it, the one at 112 has question and
  // answer before it.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 45 101 Td (nein) Tj 30 0 Td (Wasser:) Tj 50 0 Td (ja) Tj ET 30 100 10 10 re S "
                    "112 100 10 10 re S"),
            (Felder{"K nein 30 100 40 110", "K Wasser ja 112 100 122 110"}));
  EXPECT_EQ(erkannt(zeile + "140 100 10 10 re S BT /F1 10 Tf 154 101 Td (Schaden) Tj ET"),
            (Felder{"K Reifen 80 100 90 110", "K Schaden 140 100 150 110"}));
}

// Who read "yes" for a box that stands before "no" would believe the opposite.
TEST(FelderErkennen, BoxesAreCalledByTheQuestionBeforeThem) {
  // Turns a sketch of a row into page content, moving x on past each piece. A "|" draws nothing
  // and just leaves 12 points of room; a box is 9 wide and also takes 12, which leaves 3 before
  // its word.
  const auto namen = [](const std::string& zeile) {  // "[]" is a box, "__" a line to write on
    std::string inhalt;
    double x = 20;
    for (const std::string& wort : woerter(zeile)) {
      const std::string ort = std::to_string(int(x));
      if (wort == "[]") inhalt += ort + " 100 9 9 re S ";
      if (wort == "__") inhalt += "BT /F1 10 Tf " + ort + " 101 Td (________) Tj ET ";
      if (wort != "[]" && wort != "__" && wort != "|")
        inhalt += "BT /F1 10 Tf " + ort + " 101 Td (" + wort + ") Tj ET ";
      x += wort == "[]" || wort == "|" ? 12 : wort == "__" ? 48 : 3 + 10 * TextFormat().textBreite(wort);
    }
    std::string aus;
    // Skips the type letter and drops the blank before the first digit, so names in these sketches
    // must have no digits.
    for (const std::string& f : erkannt(inhalt)) aus += f.substr(2, f.find_first_of("0123456789") - 3) + "|";
    return aus;
  };
  // A question reaches over both its answers and ends at the next question, which may have a box
  // without any answer.
  EXPECT_EQ(namen("Schwimmt: [] ja [] nein | Vegan: [] | Zecken: []"), "Schwimmt ja|Schwimmt nein|Vegan|Zecken|");
  // A question mark stays in the name, a colon does not.
  EXPECT_EQ(namen("Schwimmt? [] ja [] nein"), "Schwimmt? ja|Schwimmt? nein|");
  EXPECT_EQ(namen("Schwimmt: [] ja [] nein | Allergie:"), "Schwimmt ja|Schwimmt nein|");
  EXPECT_EQ(namen("Vegan: [] | Allergie: __"), "Vegan|Allergie|");
  // One word can name two fields: the box before it, together with the question, and the line
  // behind it on its own.
  EXPECT_EQ(namen("Anreise: [] Bahn [] Sonstiges: __"), "Anreise Bahn|Anreise Sonstiges|Sonstiges|");
  EXPECT_EQ(namen("Schwimmt: ja [] nein [] | Vegan: ja [] nein []"), "Schwimmt ja|Schwimmt nein|Vegan ja|Vegan nein|");
  // The line to write on uses up the question, so "Kind" is not put before the letters of the
  // boxes that follow.
  EXPECT_EQ(namen("Kind: __ w [] m [] d []"), "Kind|w|m|d|");
  EXPECT_EQ(namen("Plan liegt bei [] | kommt noch [] bis __"), "Plan liegt bei|kommt noch|bis|");
  EXPECT_EQ(namen("Tetanus [] | Masern [] | Datum __"), "Tetanus|Masern|Datum|");
  // Without colon or question mark, "Kasse" is no question and does not get into the names of the
  // boxes.
  EXPECT_EQ(namen("Kasse [] gesetzlich [] privat | Name __"), "gesetzlich|privat|Name|");
  EXPECT_EQ(namen("[] Bahn [] Sonstiges: __"), "Bahn|Sonstiges|Sonstiges|");
  // Both boxes stand behind their words here: the one at 113 follows "nein", the one at 137
  // follows "ja", which starts at 127. The name of the third field is left open.
  Felder medikamente = erkannt(
      "BT /F1 10 Tf 20 101 Td (Medikamente:   nein) Tj 107 0 Td (ja) Tj 19 0 Td (, und zwar ________) Tj ET 113 100 8 "
      "8 re S 137 100 8 8 re S");
  ASSERT_EQ(medikamente.size(), 3u);
  EXPECT_EQ(medikamente[0].substr(0, 7), "K nein ");
  EXPECT_EQ(medikamente[1].substr(0, 5), "K ja ");
}

TEST(FelderErkennen, LinesToSignOnAreCalledByWhatStandsBelowThem) {
  // The closest one stands in the row of the letters, the farthest in a cell of its own.
  for (const std::string abstand : {"11", "9", "18"})
    EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Alle Angaben sind richtig.) Tj 0 -20 Td (________________) Tj 150 0 Td "
                      "(________________) Tj -150 -" +
                      abstand + " Td (Ort, Datum) Tj 155 0 Td (Unterschrift) Tj ET"),
              (Felder{"T Ort, Datum 30 179 119 193", "T Unterschrift 180 179 269 193"}))
        << abstand;
}

// Who read the praise below "What I did not like" would believe the opposite.
TEST(FelderErkennen, AnswersOfSeveralLinesStayWithTheirQuestion) {
  const auto namen = [](const std::string& text) {
    std::string aus;
    // The lines to write on all begin at x = 30, so " 30 " marks the end of the name. Field names
    // that hold this number would be cut short.
    for (const std::string& f : erkannt("BT /F1 10 Tf 20 TL 30 300 Td " + text + " ET"))
      aus += f.substr(2, f.find(" 30 ") - 2) + "|";
    return aus;
  };
  const std::string linie = " T* (________________________________) Tj";
  // Both lines below a question carry its name, the second with a 2. The next question starts anew
  // and must not be taken for a label below the line before it.
  EXPECT_EQ(namen("(Gefallen hat mir) Tj" + linie + linie + " T* (Nicht gefallen hat mir) Tj" + linie + linie +
                  " T* (Vielen Dank) Tj"),
            "Gefallen hat mir|Gefallen hat mir 2|Nicht gefallen hat mir|Nicht gefallen hat mir 2|");
  EXPECT_EQ(namen("(Was war gut?) Tj" + linie + " T* (Was war schlecht?) Tj" + linie),
            "Was war gut?|Was war schlecht?|");
  // Here the words are labels below: each stands 11 points under its line, and the next line
  // follows 20 points after it. The nearer one wins, so "Vorname" names the first line.
  EXPECT_EQ(namen("T*" + linie + " 0 -11 Td (Vorname) Tj" + linie + " 0 -11 Td (Nachname) Tj"), "Vorname|Nachname|");
}

TEST(FelderErkennen, GapsThatBeginALineBelongToTheEndOfTheLastOne) {
  // The gap starts its line, so its name comes from the end of the sentence above, shortened to
  // whole words. "Ankunft", 16 points below, is not used.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 12 TL 30 200 Td (Wir kommen mit der Bahn oder anders, und zwar mit:) Tj T* "
                    "(____________) Tj 0 -16 Td (Ankunft) Tj ET")
                .at(0)
                .substr(0, 41),
            "T mit der Bahn oder anders, und zwar mit ");
  // The large heading 19 points above loses against the small word 11 points below.
  EXPECT_EQ(erkannt("BT /F1 17 Tf 30 200 Td (Bescheinigung) Tj /F1 10 Tf 0 -19 Td (____________________) Tj /F1 8 Tf "
                    "0 -11 Td (Name) Tj ET")
                .at(0)
                .substr(0, 7),
            "T Name ");
}

// The next line begins right below the cells, and its own field reaches into those for single letters.
TEST(FelderErkennen, CellsStandCloseAboveTheNextLine) {
  // The eight cells end at 30 + 8 * 19 = 182 and stand on 203, while the field of the next line
  // reaches up to 205. Both must be found although they overlap by 2 points.
  std::string zellen = "BT /F1 10 Tf 30 226 Td (Nummer) Tj 0 -34 Td (Name des Mitglieds ____________) Tj ET ";
  for (int i = 0; i < 8; ++i) zellen += std::to_string(30 + 19 * i) + " 203 19 17 re S ";
  EXPECT_EQ(erkannt(zellen), (Felder{"T Nummer /8 30 203 182 220", "T Name des Mitglieds 121 191 187 205"}));
  EXPECT_EQ(erkannt("30 202 80 12 re S 110 202 60 12 re S BT /F1 9 Tf 32 205 Td (Summe) Tj 0 -13 Td "
                    "(Unterschrift der Eltern: ____________________) Tj ET")
                .at(0),
            "T Summe 111 203 169 213");
}

TEST(FelderErkennen, FieldsInRunningTextLeaveTheLineAboveFree) {
  const std::vector<std::string> felder =
      erkannt("BT /F1 10 Tf 12 TL 30 200 Td (Geimpft wurde ich zuletzt am) Tj T* (________________) Tj ET");
  ASSERT_EQ(felder.size(), 1u);
  // The last number is the top edge. A field on a typed line reaches 13 points above its baseline
  // elsewhere, as 180 gives 193; from 188 that would be 201, into the line above at 200, so it has
  // to end lower.
  EXPECT_LE(std::stoi(felder[0].substr(felder[0].rfind(' '))), 200) << felder[0];
}

TEST(FelderErkennen, LabelsFarAwayKeepTheirFirstWord) {
  // The label starts 198 points before the empty cell, and 248 points in the second case. The name
  // must still begin with its first word.
  EXPECT_EQ(erkannt("20 300 200 20 re S 220 300 100 20 re S BT /F1 10 Tf 22 306 Td (Versicherung je Tag) Tj ET"),
            Felder{"T Versicherung je Tag 221 301 319 319"});
  EXPECT_EQ(erkannt("20 300 250 20 re S 270 300 100 20 re S BT /F1 10 Tf 22 306 Td (Impfung und Chip) Tj ET"),
            Felder{"T Impfung und Chip 271 301 369 319"});
}

TEST(FelderErkennen, LabelsAboveAreReadWhole) {
  EXPECT_EQ(erkannt("BT /F1 12 Tf 57 631 Td (Allergien, Pflege:) Tj 0 -28 Td (________________) Tj ET",
                    "/MediaBox [0 0 500 800]")
                .at(0)
                .substr(0, 20),
            "T Allergien, Pflege ");
  EXPECT_EQ(erkannt("BT /F1 10 Tf 58 350 Td (Bemerkungen:) Tj ET 60 270 300 58 re S"),
            Felder{"M Bemerkungen 61 271 359 327"});
  // The same place and box as above, but the words have no colon. They are then no label, and the
  // field gets a general name.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 58 350 Td (Das gilt immer) Tj ET 60 270 300 58 re S").at(0).substr(0, 10),
            "M Text fie")
      << "the end of a paragraph";
}

TEST(FelderErkennen, ApostrophesStayInTheirWord) {
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Date d'entree*, code d'ordre: ____________) Tj ET"),
            Felder{"T Date d'entree*, code d'ordre 160 199 227 213"});
}

// The room behind a label became a field of its own, and that of the answer was called "Name 2".
TEST(FelderErkennen, AnswersGoIntoTheEmptyCellBesideTheirLabel) {
  const std::string zeile = "50 200 150 16 re S 200 200 150 16 re S BT /F1 10 Tf 52 204 Td (Name:) Tj ET";
  // The label cell gets no field although it has room behind the word; the empty cell does, one
  // point inside its borders. With a word in the second cell too, as in the next check, each of
  // them counts.
  EXPECT_EQ(erkannt(zeile), Felder{"T Name 201 201 349 215"});
  EXPECT_EQ(erkannt(zeile + " BT /F1 10 Tf 202 204 Td (Ort:) Tj ET").size(), 2U);
}

TEST(FelderErkennen, LabelsKeepTheirBlanks) {
  EXPECT_EQ(erkannt("50 200 200 80 re S BT /F1 10 Tf 55 266 Td (Name des Kunden:) Tj ET").at(0).substr(0, 18),
            "M Name des Kunden ");
  // The dot of an abbreviation is dropped from the name, but the blank behind it stays.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (Tel. privat: ____________) Tj ET").back().substr(0, 12), "T Tel privat");
  // Several blanks in a row part the line into separate texts, so "ID" does not get into the name
  // of the mandate.
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (ID: DE98    Mandat: ____________) Tj ET").back().substr(0, 9),
            "T Mandat ");
}

// The uppermost letter may be a small sign, and no measure for the others.
TEST(FelderErkennen, LabelsWithRaisedSignsAreOneLine) {
  EXPECT_EQ(erkannt("BT /F1 10 Tf 30 200 Td (\"Typ g\" ____________) Tj ET").back().substr(0, 9), "T \"Typ g\"");
}

TEST(FelderErkennen, CellsOfATableAreCalledByRowAndColumn) {
  std::string tabelle;
  const std::string texte[3][3] = {{"Tag", "Beginn", "Ende"}, {"Montag", "", ""}, {"Dienstag", "", ""}};
  for (int zeile = 0; zeile < 3; ++zeile)
    for (int spalte = 0; spalte < 3; ++spalte) {
      const std::string ort = std::to_string(20 + 100 * spalte) + " " + std::to_string(300 - 20 * zeile);
      // Tm sets an absolute place, so each cell's text starts 4 right of and 6 above its own
      // corner, whatever was written before.
      tabelle += ort + " 100 20 re S BT /F1 9 Tf 1 0 0 1 " + ort + " Tm 4 6 Td (" + texte[zeile][spalte] + ") Tj ET ";
    }
  std::string namen;
  for (const std::string& f : erkannt(tabelle)) namen += f.substr(2, f.find_first_of("0123456789") - 2) + "| ";
  // The first free cell of a row has the name of the row alone; the next one adds its column to
  // stay distinct.
  EXPECT_EQ(namen, "Montag | Montag Ende | Dienstag | Dienstag Ende | ");
  EXPECT_EQ(erkannt("20 300 290 20 re S 310 300 80 20 re S BT /F1 9 Tf 24 306 Td (Ort) Tj ET"),
            Felder{"T Ort 311 301 389 319"})
      << "far from its label";
  // A price that both rows share tells them apart no better than a number would. The names have to
  // come from the course at the start of each row.
  for (const char* preis : {"48,00", "48,00 EUR"}) {  // two courses cost the same
    std::string kurse;
    for (const auto& [y, kurs] : {std::pair{300, "Yoga"}, {280, "Judo"}})
      for (const auto& [x, text] : {std::pair{20, kurs}, {120, preis}, {220, ""}}) {
        const std::string ort = std::to_string(x) + " " + std::to_string(y);
        kurse += ort + " 100 20 re S BT /F1 9 Tf 1 0 0 1 " + ort + " Tm 4 6 Td (" + text + ") Tj ET ";
      }
    EXPECT_EQ(erkannt(kurse), (Felder{"T Yoga 221 301 319 319", "T Judo 221 281 319 299"})) << preis;
  }
  std::string eltern = "BT /F1 9 Tf 24 306 Td (Born) Tj 140 0 Td (Works) Tj 90 0 Td (yes) Tj 70 0 Td (yes) Tj ET";
  for (const char* kasten : {"20 300 70 20", "90 300 70 20", "160 300 70 20", "230 300 70 20", "300 300 70 20",
                             "240 306 8 8", "310 306 8 8"})
    eltern += std::string(" ") + kasten + " re S";
  Felder antworten = erkannt(eltern);
  // The empty cells of the table are proposed as text fields as well. Only the boxes are compared
  // here.
  std::erase_if(antworten, [](const std::string& f) { return f[0] != 'K'; });
  // Nothing tells the two "yes" apart yet, so the second name gets a 2. Once the row of headings
  // is added below, "Mother" and "Father" come into the names and the number goes.
  EXPECT_EQ(antworten, (Felder{"K Works yes 240 306 248 314", "K Works yes 2 310 306 318 314"}));
  eltern += " BT /F1 9 Tf 24 326 Td (Parent) Tj 210 0 Td (Mother) Tj 70 0 Td (Father) Tj ET";
  for (const char* kasten : {"20 320 70 20", "90 320 70 20", "160 320 70 20", "230 320 70 20", "300 320 70 20"})
    eltern += std::string(" ") + kasten + " re S";
  antworten = erkannt(eltern);
  std::erase_if(antworten, [](const std::string& f) { return f[0] != 'K'; });
  EXPECT_EQ(antworten, (Felder{"K Born Mother Works yes 240 306 248 314", "K Born Father Works yes 310 306 318 314"}));
  std::string kosten;  // two are shared alike
  const std::string zellen[3][4] = {
      {"Kosten", "Haus", "Umlage", "Anteil"}, {"Wasser", "", "Fl", ""}, {"Strom", "", "Fl", ""}};
  // "Fl" stands in both rows of the third column and must not name the cell behind it, which is
  // called by row and column.
  for (int zeile = 0; zeile < 3; ++zeile)
    for (int spalte = 0; spalte < 4; ++spalte) {
      const std::string ort = std::to_string(20 + 80 * spalte) + " " + std::to_string(300 - 20 * zeile);
      kosten += ort + " 80 20 re S BT /F1 9 Tf 1 0 0 1 " + ort + " Tm 4 6 Td (" + zellen[zeile][spalte] + ") Tj ET ";
    }
  namen.clear();
  for (const std::string& f : erkannt(kosten)) namen += f.substr(2, f.find_first_of("0123456789") - 2) + "| ";
  EXPECT_EQ(namen, "Wasser | Wasser Anteil | Strom | Strom Anteil | ");
  // One heading over three empty cells names all of them, numbered from the second on.
  EXPECT_EQ(
      erkannt(
          "20 320 80 20 re S 20 300 80 20 re S 20 280 80 20 re S 20 260 80 20 re S BT /F1 9 Tf 24 326 Td (%) Tj ET"),
      (Felder{"T % 21 301 99 319", "T % 2 21 281 99 299", "T % 3 21 261 99 279"}));
  std::string zeiten;
  const std::string uhrzeiten[3][3] = {{"", "Mo", "Di"}, {"Morgens", "", ""}, {"Abends", "", ""}};
  for (int zeile = 0; zeile < 3; ++zeile)
    for (int spalte = 0; spalte < 3; ++spalte) {
      const std::string ort = std::to_string(20 + 80 * spalte) + " " + std::to_string(300 - 20 * zeile);
      zeiten += ort + " 80 20 re S BT /F1 9 Tf 1 0 0 1 " + ort + " Tm 4 6 Td (" + uhrzeiten[zeile][spalte] + ") Tj ET ";
    }
  // A 3 by 3 table has four cells to fill in. The fifth empty one, above the row names and left of
  // the column names, is not proposed.
  EXPECT_EQ(erkannt(zeiten).size(), 4u) << "nobody fills in the corner";
  // The question takes two lines, at 318 and 307, while its boxes stand between 311 and 319. Both
  // lines must get into the name, with the word above the box at the end.
  std::string frage =
      "BT /F1 9 Tf 24 318 Td 11 TL (The course) Tj T* (was helpful.) Tj 100 26 Td (yes) Tj 60 0 Td (no) Tj -160 0 Td "
      "(Please) Tj ET";
  for (const char* kasten : {"20 300 100 30", "120 300 60 30", "180 300 60 30", "20 330 100 14", "120 330 60 14",
                             "180 330 60 14", "140 311 8 8", "200 311 8 8"})
    frage += std::string(" ") + kasten + " re S";
  EXPECT_EQ(erkannt(frage)[0].substr(0, 28), "K The course was helpful yes") << "the box is lower than the question";
}

// A line of answers close below a table, whose cells reach into it.
TEST(FelderErkennen, LabelsBelowATableAreReadWhole) {
  EXPECT_EQ(erkannt("100 209 100 20 re S 200 209 100 20 re S BT /F1 10 Tf 20 200 Td "
                    "(Sum: ____________ of these without excuse: ____________) Tj ET")
                .back()
                .substr(0, 26),
            "T of these without excuse ");
}

TEST(FelderErkennen, NounsBehindLinesSayWhatIsCountedThere) {
  const auto namen = [](const std::string& zeile) {
    std::string aus;
    for (const std::string& f : erkannt("BT /F1 10 Tf 20 200 Td (" + zeile + ") Tj ET"))
      aus += f.substr(2, f.find_first_of("0123456789") - 2) + "| ";
    return aus;
  };
  // The words before the first line go in front of each noun that follows a line.
  EXPECT_EQ(namen("Leergut: ______ Kisten ______ Tonnen"), "Leergut Kisten | Leergut Tonnen | ");
  // The "und" between the two and the full stop at the end stay out of the names.
  EXPECT_EQ(namen("Wir sind ______ Erwachsene und ______ Kinder."), "Wir sind Erwachsene | Wir sind Kinder | ");
  // "Uhr" behind the last line is not a thing counted, so the field keeps the word before it.
  EXPECT_EQ(namen("Arbeitszeit: ______ bis ______ Uhr"), "Arbeitszeit | bis | ");
  EXPECT_EQ(namen("zwischen ______ und ______ Uhr"), "zwischen | und | ");
  // This row ends in a line, and "Klasse" names that one instead of saying what the first one
  // counts.
  EXPECT_EQ(namen("Name: ______ Klasse ______"), "Name | Klasse | ");
}

// Who has a total worked out chooses what it counts by these names: all but the first row were called "text field".
TEST(FelderErkennen, BoxesBelowOneAnotherHaveOneHeading) {
  std::string form = "BT /F1 10 Tf 50 350 Td (Zweck) Tj 150 0 Td (Betrag) Tj ET ";
  for (const std::string y : {"325", "303", "281"}) form += "48 " + y + " 140 20 re S 198 " + y + " 100 20 re S ";
  std::string namen;
  // The left edges 49 and 199 lie one point inside the boxes at 48 and 198. A cut that finds
  // nothing gets npos and keeps the whole string, so both can be applied to either column.
  for (const std::string& f : erkannt(form)) namen += f.substr(0, f.find(" 49 ")).substr(0, f.find(" 199 ")) + "|";
  EXPECT_EQ(namen, "T Zweck|T Betrag|T Zweck 2|T Betrag 2|T Zweck 3|T Betrag 3|");
}

TEST(FelderErkennen, GedrehteSeitenWieManSieSieht) {
  const std::string formular = "BT /F1 10 Tf 30 200 Td (Name:) Tj ET 70 198 m 200 198 l S";
  // The content is turned so that it reads upright on the turned page, where the field would be 70
  // 199 200 214. The matrix takes (x, y) to (400 - y, x), so the expected rectangle in the page's
  // own space runs from 400 - 214 = 186 to 201 across and from 70 to 200 upwards.
  EXPECT_EQ(erkannt("0 1 -1 0 400 0 cm " + formular, "/MediaBox [0 0 400 400] /Rotate 90"),
            Felder{"T Name 186 70 201 200"});
  // Here (x, y) goes to (y, 400 - x): 199 to 214 across, and 400 - 200 = 200 to 400 - 70 = 330
  // upwards.
  EXPECT_EQ(erkannt("0 -1 1 0 0 400 cm " + formular, "/MediaBox [0 0 400 400] /Rotate 270"),
            Felder{"T Name 199 200 214 330"});
}

TEST(FelderErkennen, TheCellsOfADateHaveTheirLabelAbove) {
  std::string datum = "BT /F1 8 Tf 72 288 Td (DATE OF BIRTH \\(MM DD YYYY\\)) Tj ET ";
  // Eight squares of 18 at a step of 18 touch and make one field. The parentheses in the label
  // above must not add another.
  for (int i = 0; i < 8; ++i) datum += std::to_string(72 + 18 * i) + " 266 18 18 re S ";
  EXPECT_EQ(erkannt(datum).size(), 1U);
}

// Frames of pictures, figures, dark headings and bands, the underlines of words that were taken out, and dots on which
// somebody has written.
TEST(FelderErkennen, NichtsZumAusfuellen) {
  const std::string rahmen = "50 300 100 60 re S ";
  // The bare frame is a field. This shows that the picture and the diagonal in the first two cases
  // are what rules it out.
  EXPECT_EQ(erkannt(rahmen).size(), 1U);
  // The blue box has a brightness of about 11 and counts as dark. The grey band has 204 and does
  // not, but is 380 wide and only 10 high.
  const Felder faelle{rahmen + "q 98 0 0 58 51 301 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \x80 EI Q",
                      rahmen + "50 300 m 150 360 l S",
                      "0 0 0.4 rg 50 300 100 20 re B",
                      "0.8 g 10 300 380 10 re B",
                      "70 150 m 100 198 l 200 198 l 230 150 l S",
                      "70 198 m 200 198 l S BT /F1 10 Tf 201 200 Td (:) Tj ET",
                      "BT /F1 10 Tf 30 200 Td (............................) Tj 10 2 Td (99,95) Tj ET"};
  for (const std::string& inhalt : faelle) EXPECT_EQ(erkannt(inhalt), Felder()) << inhalt;
}

TEST(FelderErkennen, LinienstueckeWerdenEine) {
  EXPECT_EQ(linienVerbinden({{13, 5, 20, 5}, {0, 5, 10, 6}}, true).size(), 1U);
  EXPECT_EQ(linienVerbinden({{13.5, 5, 20, 5}, {0, 5, 10, 5}}, true).size(), 2U);
  EXPECT_EQ(linienVerbinden({{0, 5, 10, 5}, {0, 7, 10, 7}}, true).size(), 2U);
}

}  // namespace
}  // namespace ostrel
