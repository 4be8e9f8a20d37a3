/*
 * Feeds made-up pages to the code that reads text from PDFs and compares the result with what a
 * person would read or copy. Characters with boxes go straight to seitentextAufbauen; small PDFs
 * from testPdf pass through PdfDocument and loadText first, and table tests take
 * loadStructuredText and mitTabulatoren, which puts tabs between cells. Tests of mixed direction
 * lay a line out with vonLinksNachRechts and let zeileLesen read it back. The tests share no
 * state, as they build their own input. Coordinates are points that fit the glyph widths, so a
 * changed text, size or place can turn a case into another.
 */
#include <gtest/gtest.h>

#include <unicode/uchar.h>

#include <fstream>

#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/tabellenraster.h"
#include "engine/test_pdf.h"
#include "engine/von_rechts.h"
#include "engine/zellentext.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using R = PdfTextDirection;

// Characters 10 wide and 20 high in a row, line below line; ' ' has a box of its own, '_' is a generated one.
PdfPageRawText zeilen(std::u16string text) {
  // Keeps one box per UTF-16 unit, in the order of the text. The first line lies between y 100 and
  // 120, the next between 70 and 90, so 10 points stay free between lines.
  PdfPageRawText roh;
  double x = 0, y = 100;
  for (char16_t& c : text) {
    // Has to be decided before the underscore is turned into a blank further down, as c refers
    // into text itself: afterwards a generated blank could not be told from a real one, which has
    // a box with an area.
    const bool ohne = c == u'_' || c == u'\r' || c == u'\n';
    roh.charRects.push_back(ohne ? PdfRechteck{x, y, x, y} : PdfRechteck{x, y, x + 10, y + 20});
    // Characters without an area advance as well, so "ab__cd" leaves 20 points between the b,
    // which ends at 20, and the c, which begins at 40.
    x += 10;
    if (c == u'\n') x = 0, y -= 30;
    if (c == u'_') c = u' ';
  }
  // The loop has changed text in place, underscores to blanks, so it may be moved only after the
  // last character.
  roh.fullText = std::move(text);
  return roh;
}

// Characters below one another, a line break after each but, if wanted, the last.
PdfPageRawText spalte(const std::u16string& text, bool letzter) {
  // Boxes are 18 high in steps of 20 and share the same x from 0 to 10, so nothing but the place
  // tells that this is one column. The text has a break behind each character, as if they were
  // lines of their own.
  PdfPageRawText roh;
  double y = 100;
  for (size_t i = 0; i < text.size(); ++i, y -= 20) {
    roh.fullText += text[i];
    roh.charRects.push_back({0, y, 10, y + 18});
    // Leaves the loop between the character and its break, so that without letzter the text ends
    // in a character: three characters then give five units, otherwise six.
    if (i + 1 == text.size() && !letzter) break;
    roh.fullText += u'\n';
    // The break gets an empty box, or boxes and characters would no longer have the same count and
    // indexes would drift apart.
    roh.charRects.push_back({});
  }
  return roh;
}

// Builds the text and checks on the way what holds for whatever input a test gives: one box per
// UTF-16 unit, and fragments that follow one another from 0 to the end of the text without a gap
// or an overlap. The checks are EXPECT and not ASSERT, because a failed ASSERT returns without a
// value, which GoogleTest allows only in functions returning void.
std::shared_ptr<const PdfPageText> gebaut(const PdfPageRawText& roh) {
  const auto text = seitentextAufbauen(roh, 7);
  EXPECT_EQ(text->charRects.size(), text->fullText.size());
  int ende = 0;
  for (const auto& f : text->fragments) {
    EXPECT_EQ(f.index, ende);
    ende = f.end();
  }
  EXPECT_EQ(ende, int(text->fullText.size()));
  return text;
}

// Blanks at both ends vanish and several in a row become one, while "\r\n" becomes "\n". Breaks
// are treated differently by place: those before the first character go, an empty line between two
// texts stays as "\n\n", and so does the break at the end.
TEST(Seitentext, LeerraumUndUmbruecheWerdenEinfach) {
  const struct {
    const char16_t *roh, *text;
  } faelle[] = {
      {u"", u""},         {u"ab  cd", u"ab cd"}, {u"ab\r\ncd", u"ab\ncd"}, {u"\n\nab\n\ncd\n", u"ab\n\ncd\n"},
      {u"  ab  ", u"ab"},
  };
  for (const auto& f : faelle) EXPECT_EQ(gebaut(zeilen(f.roh))->fullText, f.text);
}

TEST(Seitentext, WoerterSindFragmenteSoHochWieIhreZeile) {
  PdfPageRawText roh = zeilen(u"ab__cd");
  // One letter made 10 points higher raises the whole line: it now reaches from 100 to 130, and
  // the checks below expect that height at other characters, too.
  roh.charRects[0].oben = 130;
  const auto text = gebaut(roh);
  // The two generated blanks become one, so the text is "ab cd" with the fragments "ab", the blank
  // and "cd". Index 4 below is therefore the d, not the c, and index 2 is the blank.
  ASSERT_EQ(text->fragments.size(), 3u);
  EXPECT_EQ(text->fragments[2].direction, R::ltr);
  // The blank begins at 20, where the b ends, and gets 30 / 4 = 7.5 points of width, not the 20
  // points that are really free before the c.
  EXPECT_EQ(text->charRects[4].oben, 130);
  EXPECT_EQ(text->charRects[2], (PdfRechteck{20, 100, 27.5, 130}));  // a quarter of the line's height
}

// A break is moved behind the column it interrupts. With a break after the last character the
// three become one line that ends in it; without one the last character does not join, and the
// result is two characters, a break and the third. The last case shows that this is judged by the
// places: "a", "b" and "c" have the wider boxes of zeilen and steps of 30, and are joined all the
// same.
TEST(Seitentext, SpaltenAusEinzelnenZeichenWerdenZeilen) {
  EXPECT_EQ(gebaut(spalte(u"縦書き", true))->fullText, u"縦書き\n");
  EXPECT_EQ(gebaut(spalte(u"縦書き", false))->fullText, u"縦書\nき");
  EXPECT_EQ(gebaut(spalte(u"縦書き", true))->fragments[0].direction, R::vrtl);
  EXPECT_EQ(gebaut(zeilen(u"a\nb\nc\n"))->fullText, u"abc\n");
}

TEST(Seitentext, EineZeileDieAbknicktWirdGeteilt) {
  // Four letters run from x 0 to 40 at y 100. The three that follow stay at the x of the d and go
  // down by 25 each, to 75, 50 and 25, with no line break in the text. Only the boxes tell that
  // the direction changes, and the one line has to become two fragments.
  PdfPageRawText roh = zeilen(u"abcd");
  for (int i = 1; i < 4; ++i) {
    roh.fullText += u'x';
    roh.charRects.push_back({30, 100 - 25.0 * i, 40, 120 - 25.0 * i});
  }
  const auto text = gebaut(roh);
  ASSERT_EQ(text->fragments.size(), 2u);
  EXPECT_EQ(text->fragments[0].direction, R::ltr);
  EXPECT_EQ(text->fragments[1].direction, R::vrtl);
}

TEST(Seitentext, StellenUndBereiche) {
  const auto text = gebaut(zeilen(u"abcde fghi"));  // fragments (0, 5), (5, 1), (6, 4)
  // The position behind the last character, 10, belongs to no fragment but is still valid as an
  // end: it gives the number of fragments, 3. Further out, and below zero, the answer is -1.
  const int erwartet[][2] = {{0, 0}, {4, 0}, {5, 1}, {6, 2}, {9, 2}, {10, 3}, {11, -1}, {-1, -1}};
  for (const auto& [stelle, fragment] : erwartet) EXPECT_EQ(text->getFragmentIndexForTextIndex(stelle), fragment);

  // The end is exclusive: 3 to 8 takes "de", the blank and "fg". Places within fragments count
  // from the start of the fragment, so the first part starts at 3 in "abcde" and the last ends at
  // 8 - 6 = 2 in "fghi".
  const PdfPageTextRange bereich{text, 3, 8};
  EXPECT_EQ(bereich.text(), u"de fg");
  const auto teile = bereich.enumerateFragmentBoundingRects();
  ASSERT_EQ(teile.size(), 3u);
  EXPECT_EQ(teile[0].startInFragment, 3);
  EXPECT_EQ(teile[2].endInFragment, 2);
}

TEST(Seitentext, SucheTrifftDieStellenDesUrspruenglichenTexts) {
  // In lower case a dotted capital İ becomes two characters, so places in a lowered copy run ahead
  // by one for each of them, here by two before the first match. Comparing the text of the match
  // shows that its place was carried back. "STRASSE" is no match, since ß is not taken for "ss".
  const auto text = gebaut(zeilen(u"İİ Straße STRASSE straße"));
  const auto treffer = text->allMatches(u"straße", true);
  ASSERT_EQ(treffer.size(), 2u);
  EXPECT_EQ(treffer[0].text(), u"Straße");
  EXPECT_EQ(text->allMatches(u"straße", false).size(), 1u);
  EXPECT_EQ(text->allMatches(u"", true).size(), 0u);
  // Matches are found with regard to case here: the one small "s" of the text begins the last
  // word. At the other places the pattern matches nothing and would otherwise add a result of
  // length zero.
  EXPECT_EQ(text->allMatches(Muster("s*")).size(), 1u);  // empty matches do not count
}

// The way from a PDF to the finished text, used wherever lines and not cells are tested. It reads
// the first page alone, and passes the raw text through seitentextAufbauen, so line breaks arrive
// as "\n" and not as the "\r\n" that loadText gives.
std::u16string gelesen(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return seitentextAufbauen(*abwarten(dokument->pages()[0]->loadText()), 1)->fullText;
}

TEST(Seitentext, AkzenteDieFuerSichStehenGehoerenZuIhremBuchstaben) {
  // Numbers in a TJ array are thousandths of the font size, and positive ones move back. At size
  // 12 the 390 goes 4.68 points to the left, so "ollen" begins under the dieresis that was painted
  // before it. In the second line the accent is raised by 4 points instead. The acute in "geht´s"
  // has its own room between two letters and has to stay a character.
  const std::string zeile = "BT /F1 12 Tf 72 600 Td [(M) -60 (\\250) 390 (ollen)] TJ ET ",
                    gross = "BT /F1 12 Tf 72 500 Td 4 Ts (\\250) Tj 0 Ts [450 (Apfel) -300 (geht\\264s)] TJ ET ";
  EXPECT_EQ(gelesen(testPdf({{zeile}})), u"Möllen");
  EXPECT_EQ(gelesen(testPdf({{gross}})), u"Äpfel geht´s");
  const std::string liegend = "/MediaBox [0 0 612 792] /Rotate 90";
  EXPECT_TRUE(gelesen(testPdf({{gross, liegend}})).starts_with(u"Äpfel geht´s"));
  // PDFium tells each accent later, between two blanks, as TeX moves them up and down.
  EXPECT_EQ(gelesen(testPdf({{"BT /F1 10 Tf 72 600 Td (M) Tj 9.43 -0.4 Td (\\250) Tj -1.1 0.4 Td (uller f) Tj "
                              "25.55 -0.4 Td (\\250) Tj -1.1 0.4 Td (uhren) Tj ET"}})),
            u"Müller führen");
  // None of the letters in the line above gets what stands over the "x".
  const std::string formel =
      "BT /F1 12 Tf 72 600 Td [(cel) -100 (\\140) 440 (a)] TJ 0 -12 Td [(\\210) 340 (xxx)] TJ ET ";
  // The circumflex stands over the first "x" of the lower line, 12 points below "cel". It must not
  // climb to a letter above it, and as there is no single character for an x with it, the sign
  // itself has to be found in the text. The grave of the upper line still joins its "a".
  const std::u16string text = gelesen(testPdf({{formel}}));
  EXPECT_TRUE(text.starts_with(u"celà") && text.find(u'ˆ') != text.npos) << zuUtf8(text);
  // Nor a quotation mark that begins below one, however the page lies.
  for (const std::string matrix : {"1 0 0 1 0 0", "0 1 -1 0 200 0", "-1 0 0 -1 200 200", "0 -1 1 0 0 200"}) {
    // The four matrices turn the content by quarter turns and shift it back onto the page of 200
    // by 200. The opening quote begins 24.5 points right of "mainly" and 9 below it, so it starts
    // beneath that word's last letters, near enough to be mistaken for an accent in a check that
    // knows only the page's own axes.
    const std::u16string zwei = gelesen(testPdf(
        {{matrix + " cm BT /F1 10 Tf 20 100 Td (mainly) Tj 24.5 -9 Td (\\140all') Tj ET", "/MediaBox [0 0 200 200]"}}));
    EXPECT_TRUE(zwei.starts_with(u"mainly") && zwei.ends_with(u"`all'")) << matrix << zuUtf8(zwei);
  }
}

// TeX lowers the closing mark for it. PDFium takes what follows for another line.
TEST(Seitentext, TiefeAnfuehrungszeichen) {
  // One closing mark, \224, is painted 5.9 points below the line and read as „, and the next Td
  // goes up again by the same 5.9. The same code at the normal height, behind "So", stays ”, so
  // the change hangs on the place and not on the code.
  const std::string zeile =
      "BT /F1 10 Tf 40 200 Td (Das sind) Tj 42 -5.9 Td (\\224) Tj 3.4 5.9 Td (neue\\223 Regeln, sagt er: \\223So\\224) "
      "Tj ET "
      "BT /F1 10 Tf 40 180 Td (und geht) Tj ET";
  // The one line break expected is that before "und geht", 20 points lower. A blank appears before
  // the low mark, where the file has none, and none behind it.
  EXPECT_EQ(gelesen(testPdf({{zeile}})), u"Das sind „neue“ Regeln, sagt er: “So”\nund geht");
}

// TeX has no blanks, and sets the dots up to a page number far apart.
TEST(Seitentext, WoerterVorFuehrungspunkten) {
  std::string zeile = "BT /F1 10 Tf 40 200 Td [(2.1) -1022 (Ein) -333 (Brief) -253";
  // Each dot is followed by 5 points of white at size 10, more than the 3.33 between "Ein" and
  // "Brief", which do get a blank. So the dots cannot be judged by the width of the gap alone.
  // Before the 5 the last -500 and -860 add up to 13.6 points, and there a blank is due.
  for (int i = 0; i < 25; ++i) zeile += " (.) -500";
  const std::u16string text = gelesen(testPdf({{zeile + " -860 (5)] TJ ET"}}));
  EXPECT_TRUE(text.starts_with(u"2.1 Ein Brief.....") && text.ends_with(u"... 5")) << zuUtf8(text);
}

TEST(Seitentext, GedrehteZeilenVonObenNachUnten) {
  const std::string text = " cm BT /F1 12 Tf 50 150 Td (Erste Zeile) Tj 0 -15 Td (Zweite) Tj 0 -15 Td (Dritte) Tj ET";
  // Pairs of a matrix for the content and an entry for the page. In the third one the two cancel
  // out and the page is seen upright; in the others the lines run up, down or on their head. The
  // reading order has to follow the direction of the letters, as sorting by height on the page
  // would mix up the lines.
  const std::pair<std::string, std::string> faelle[] = {
      {"1 0 0 1 0 0", "/Rotate 90"}, {"1 0 0 1 0 0", "/Rotate 270"}, {"0 1 -1 0 200 0", "/Rotate 90"},
      {"0 1 -1 0 200 0", ""},        {"0 -1 1 0 0 200", ""},         {"-1 0 0 -1 200 200", ""}};
  for (const auto& [matrix, drehung] : faelle)
    EXPECT_EQ(gelesen(testPdf({{matrix + text, "/MediaBox [0 0 200 200] " + drehung}})), u"Erste Zeile\nZweite\nDritte")
        << matrix << drehung;
}

TEST(Seitentext, ZeilenAufDemKopfBehaltenIhreFolge) {
  // The first line comes in three pieces that cut "Widgets" after its W. The steps 66 and 40 are
  // taken back by -106, so "Second" begins at x 50 again, 15 points lower.
  const std::string stuecke =
      "BT /F1 12 Tf 50 150 Td (Report on W) Tj 66 0 Td (idgets) Tj 40 0 Td ( and more) Tj -106 -15 Td (Second) Tj ET";
  // The page itself is turned by 180 degrees. With the first matrix the text therefore stands on
  // its head, with the second it is upright to the reader; neither the order of the pieces nor
  // that of the lines may change.
  for (const std::string matrix : {"1 0 0 1 0 0 cm ", "-1 0 0 -1 300 200 cm "})
    EXPECT_EQ(gelesen(testPdf({{matrix + stuecke, "/MediaBox [0 0 300 200] /Rotate 180"}})),
              u"Report on Widgets and more\nSecond")
        << matrix;
}

// Some programs write the letters as they stand from left to right, others place each by itself.
TEST(Seitentext, VonRechtsNachLinks) {
  // The font paints Latin letters, and this map gives them Hebrew meanings: A to D spell שלום, E,
  // C and F spell טוב. Objects handed to testPdf as its second argument are referred to from 6 on:
  // the font is 6 and its map is 7.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 6 beginbfchar <41> <05E9> <42> <05DC> <43> <05D5> "
      "<44> <05DD> <45> <05D8> <46> <05D1> endbfchar endcmap";
  // The first stream paints the line as it looks, from the left, so it is stored backwards. The
  // second starts at the right and steps back: 1333 thousandths at size 20 are 26.66 points, twice
  // the width of an A, so the next letter ends where the last one began. Both have to give the
  // same words.
  for (const std::string zeile : {"50 50 Td (FCE DCBA) Tj",
                                  "180 50 Td [(A) 1333 (B) 1333 (C) 1333 (D) 1111 ( ) 900 (E) "
                                  "1333 (C) 1333 (F)] TJ"})
    EXPECT_EQ(gelesen(testPdf(
                  {{"BT /F2 20 Tf " + zeile + " ET", "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
                  {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)})),
              u"שלום טוב")
        << zeile;
}

// Vowel points without a width stand before their letter, where it begins.
// Programs that keep accents apart draw them back over their letter, with no room of their own.
TEST(Seitentext, RingeUeberDemBuchstabenDavor) {
  // Builds the encoding and the glyph procedures side by side: code 1 is the ring, 32 the blank,
  // and the letters a to z share the one drawing in object 7. Which letter is meant comes from the
  // ToUnicode map alone.
  std::string namen = "1 /uni030A 32 /space", zeichnungen = "/uni030A 8 0 R /space 10 0 R";
  for (char c = 'a'; c <= 'z'; ++c) {
    namen += " " + std::to_string(int(c)) + " /" + c;
    zeichnungen += std::string(" /") + c + " 7 0 R";
  }
  // Code 1 has width 0 and is drawn from -400 to -200, thus centred at -300, the middle of a
  // letter 600 wide that was painted before it. The widths cover codes 1 to 122: the 0 and 121
  // times 600, made by replacing each x of a string of that length. The \001 is a real byte in the
  // stream, unlike "\\250", which PDFium decodes.
  EXPECT_EQ(
      gelesen(testPdf(
          {{"BT /F2 12 Tf 50 100 Td (ha\001kan va\001xjo) Tj ET",
            "/MediaBox [0 0 300 200] /Resources << /Font << /F2 6 0 R >> >>"}},
          {"<< /Type /Font /Subtype /Type3 /FontBBox [-600 0 600 900] /FontMatrix [.001 0 0 .001 0 0] "
           "/FirstChar 1 /LastChar 122 /Widths [0 " +
               ersetzt(std::string(121, 'x'), "x", "600 ") + "] /Encoding << /Differences [" + namen +
               "] >> /CharProcs << " + zeichnungen + " >> /ToUnicode 9 0 R >>",
           strom("600 0 50 0 550 500 d1 50 0 500 500 re f"), strom("0 0 -400 600 -200 800 d1 -400 600 200 200 re f"),
           strom("1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <01> <030A> "
                 "endbfchar 1 beginbfrange <20> <7A> <0020> endbfrange"),
           strom("600 0 0 0 0 0 d1")})),
      u"håkan våxjo");
}

TEST(Seitentext, PunkteGehoerenZuIhremBuchstaben) {
  // The letter C means a point here, U+05C1, and has width 0 in the font. "DBCA" is the line as
  // painted from the left, so the point comes before its letter in the file but has to follow it
  // in the text.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 4 beginbfchar <41> <05E9> <42> <05DC> <43> <05C1> "
      "<44> <05DD> endbfchar endcmap";
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"BT /F2 20 Tf 50 50 Td (DBCA) Tj ET", "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 65 /LastChar 68 /Widths [600 600 0 600] "
       "/ToUnicode 7 0 R >>",
       strom(karte)})));
  const auto roh = abwarten(dokument->pages()[0]->loadText());
  EXPECT_EQ(roh->fullText, u"ש\u05C1לם");
  // The text begins at 50 and its letters are 12 points wide. A point without a width must still
  // get a box near its letter: one at the page's origin would fail the first check, one stretched
  // over the line the second.
  for (const PdfRechteck& r : roh->charRects) {
    EXPECT_GT(r.links, 49);
    EXPECT_LT(r.breite(), 20);
  }
  // A point that begins over the next letter, but is drawn below its own.
  const std::string resh = ersetzt(ersetzt(karte, "<43> <05C1>", "<43> <05B8>"), "<41> <05E9>", "<69> <05E8>");
  // The resh starts at 62, the point at 60.5 and the lamed covers 50 to 62. By its origin the
  // point thus lies over the lamed, but it has to be read behind the resh. The widths cover codes
  // 65 to 105: four given ones and 37 filled up with 600.
  EXPECT_EQ(gelesen(testPdf({{"BT /F2 20 Tf 62 50 Td (i) Tj -1.5 0 Td (C) Tj -10.5 0 Td (B) Tj ET",
                              "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 65 /LastChar 105 /Widths "
                             "[600 600 0 600 " +
                                 ersetzt(std::string(37, 'x'), "x", "600 ") + "] /ToUnicode 7 0 R >>",
                             strom(resh)})),
            u"ר\u05B8ל");
}

// Pairs of them open and close; those of "a)" and "12)" belong to no pair.
TEST(Seitentext, VerkehrteKlammern) {
  // Pairs of a text as it is laid out and the text that should be read. Unequal ones have brackets
  // to be turned; equal ones, such as "f(x)" or "a)", guard against turning too many.
  for (const auto& [text, richtig] : std::vector<std::pair<std::u16string, std::u16string>>{
           {u"אמא )שרה( כהן", u"אמא (שרה) כהן"},
           {u"a) שלום b) טוב", u"a) שלום b) טוב"},
           {u"א( שלום ב( טוב", u"א) שלום ב) טוב"},
           {u"1) אמא )שרה( כהן", u"1) אמא (שרה) כהן"},
           {u"(נולד 5) טוב", u"(נולד 5) טוב"},
           {u"המחיר 5 )כולל", u"המחיר 5 (כולל"},
           {u"17% מעמ(. שלום", u"17% מעמ). שלום"},
           {u"f(x) שלום", u"f(x) שלום"},
           {u"לוי), und David (שרה), hier Omar (", u"לוי), und David (שרה), hier Omar ("}}) {
    std::u16string sichtbar;
    // Puts the characters in the order in which they stand from left to right, each with its own
    // code. Brackets are not mirrored here, so zeileLesen gets the line as from a file that stores
    // them by their picture.
    for (const size_t i : vonLinksNachRechts(text, linkslaeufig(text))) sichtbar += text[i];
    EXPECT_EQ(zeileLesen(sichtbar).text, richtig);
  }
}

// A label before a name, a sentence that is quoted: most words run to the left, and the line to the right all the same.
TEST(Seitentext, ZitateInZeilenVonLinks) {
  // The flag is the direction in which the line is laid out, and at the same time what
  // gemaltVonRechts has to find out from the painted characters alone. "Auf hebräisch:" counts as
  // a line from the left though Hebrew words prevail, while "Berlin, רבקה בת יצחק" begins with a
  // Latin word and runs from the right.
  for (const auto& [text, vonRechts] :
       std::vector<std::pair<std::u16string, bool>>{{u"Name: רבקה בת יצחק", false},
                                                    {u"Auf hebräisch: שלום לכולם, יצחק ורבקה.", false},
                                                    {u"Der Vater, יצחק בן דוד הלוי", false},
                                                    {u"Kinder: (2) יצחק לוי, רבקה לוי", false},
                                                    {u"רבקה בת יצחק, Berlin", true},
                                                    {u"Berlin, רבקה בת יצחק", true},
                                                    {u"גרה ברחוב הרצל 14 בעיר Ulm.", true}}) {
    std::u16string sichtbar;
    for (const size_t i : vonLinksNachRechts(text, vonRechts)) sichtbar += text[i];
    EXPECT_EQ(gemaltVonRechts(sichtbar), vonRechts) << zuUtf8(text);
    // The direction is handed over here, so that a wrong guess shows up in the check above and not
    // as a scrambled text as well.
    EXPECT_EQ(zuUtf8(zeileLesen(sichtbar, vonRechts).text), zuUtf8(text));
  }
}

// Some files call the brackets around Latin words by each other's names.
TEST(Seitentext, KlammernUmFremdeWorte) {
  // The two lines differ in the codes of the brackets around "Mitte" and nowhere else; those
  // around the Hebrew name are the same. Reading has to decide pair by pair, since turning all
  // brackets of a line, or none, would spoil one of the two.
  for (const std::u16string zeile :
       {u"םידלי 3 םע Berlin )Mitte(-ב הרג )ןהכ הרש( אמא", u"םידלי 3 םע Berlin (Mitte)-ב הרג )ןהכ הרש( אמא"})
    EXPECT_EQ(zeileLesen(zeile).text, u"אמא (שרה כהן) גרה ב-Berlin (Mitte) עם 3 ילדים");
}

// What is painted is read as it was typed, whether a file names its brackets by their picture or by their meaning.
TEST(Seitentext, WieGetipptSoGelesen) {
  // Each line of the file is text as typed. It is laid out twice and must come back unchanged both
  // times, so adding a case takes no more than a line in the file. The macro has to be a string
  // literal, as the path is joined to it at compile time.
  std::ifstream datei(OSTREL_QUELLEN "/tests/dateien/text/zwei_richtungen.txt");
  int anzahl = 0;
  for (std::string zeile; std::getline(datei, zeile); ++anzahl) {
    const std::u16string text = zuUtf16(zeile);
    const std::vector<bool> links = nachLinks(text, linkslaeufig(text));
    std::u16string gemalt, genannt;
    for (const size_t i : vonLinksNachRechts(text, linkslaeufig(text))) {
      // A bracket in a stretch that runs to the left is shown as its mirror image. This string
      // holds the picture's code, the other one below the typed code; other characters are their
      // own mirror and do not differ.
      gemalt += links[i] ? char16_t(u_charMirror(text[i])) : text[i];
      genannt += text[i];
    }
    EXPECT_EQ(zuUtf8(zeileLesen(gemalt).text), zeile);
    EXPECT_EQ(zuUtf8(zeileLesen(genannt).text), zeile);
  }
  // If the file cannot be opened, the loop runs zero times and none of its checks fails. This
  // count makes that visible.
  EXPECT_GT(anzahl, 50);
}

// Each word by itself, its letters in the order in which they are read: GTK prints so.
TEST(Seitentext, VonRechtsWortFuerWort) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 6 beginbfchar <41> <05E9> <42> <05DC> <43> <05D5> "
      "<44> <05DD> <45> <05D8> <46> <05D1> endbfchar endcmap";
  // Three text objects from right to left on the page: the first word starts at 180 and steps back
  // letter by letter, the number stands at 108 and the second word starts at 86. The digits are
  // written from left to right within their own object. There is no blank in the file; both
  // expected ones come from the gaps.
  const std::string zeile =
      "BT /F2 20 Tf 180 50 Td [(A) 1333 (B) 1333 (C) 1333 (D)] TJ ET BT /F1 20 Tf 108 50 Td (15) Tj ET "
      "BT /F2 20 Tf 86 50 Td [(E) 1333 (C) 1333 (F)] TJ ET";
  for (const char* drehung : {"0", "90", "180"})
    EXPECT_EQ(
        gelesen(testPdf({{zeile, std::string("/MediaBox [0 0 200 200] /Rotate ") + drehung +
                                     " /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                        {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)})),
        u"שלום 15 טוב")
        << drehung;
}

// People see a number as they dial it. By the rules its groups would be read from the right.
TEST(Seitentext, RufnummernZwischenWortenVonRechts) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 6 beginbfchar <41> <05E9> <42> <05DC> <43> <05D5> "
      "<44> <05DD> <45> <05D8> <46> <05D1> endbfchar endcmap";
  // The number is one string painted from the left, to the left of the word. Read strictly by the
  // bidirectional rules it would come out as "0123 555 3 +972"; the expected text keeps the groups
  // in the order on the page, but behind the word, which stands further right.
  EXPECT_EQ(gelesen(testPdf({{"BT /F2 20 Tf 280 50 Td [(A) 1333 (B) 1333 (C) 1333 (D)] TJ ET "
                              "BT /F1 20 Tf 60 50 Td (+972 3 555 0123) Tj ET",
                              "/MediaBox [0 0 300 200] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)})),
            u"שלום +972 3 555 0123");
}

// Both columns are written line by line; the rows of a table look alike, but stay rows.
TEST(Seitentext, SpaltenZeileFuerZeile) {
  // Writes six lines, and in each the left part at 40 and then the right one at 300, so the order
  // in the file is the same for columns and for tables. The number at the end of every part shows
  // which line it came from.
  const auto seite = [](const std::string& links, const std::string& rechts) {
    std::string inhalt;
    for (int i = 0; i < 6; ++i)
      for (const auto& [x, t] : {std::pair(40, links), {300, rechts}})
        inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(700 - 12 * i) + " Td (" + t + " " +
                  std::to_string(i) + ") Tj ET ";
    return gelesen(testPdf({{inhalt}}));
  };
  const std::u16string satz = seite("und linke Spalten gehen weiter", "nach der rechten geht es weiter");
  EXPECT_TRUE(satz.starts_with(u"und linke Spalten gehen weiter 0\nund linke Spalten gehen weiter 1\n"))
      << zuUtf8(satz);
  EXPECT_TRUE(satz.ends_with(u"weiter 4\nnach der rechten geht es weiter 5"));
  EXPECT_TRUE(seite("Schrauben aus Stahl, verzinkt", "Lieferbar in zwei Wochen ab Lager")
                  .starts_with(u"Schrauben aus Stahl, verzinkt 0 Lieferbar in zwei Wochen ab Lager 0\n"));
}

// As the engine alone reads them, signs above a letter stand in lines of their own.
TEST(Seitentext, ThaiZeichenUeberIhremBuchstaben) {
  // The letter B means a vowel sign here, which the stream raises by 14 points at size 12, more
  // than the height of the letters. It is written between two consonants and has to be read right
  // behind the first, not as a line above.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <41> <0E15> <42> <0E31> <43> <0E07> "
      "endbfchar endcmap";
  const auto d = abwarten(PdfDocument::openData(
      testPdf({{"BT /F2 12 Tf 50 100 Td (CA) Tj 14 Ts (B) Tj 0 Ts (C) Tj 0 -40 Td (A) Tj ET",
                "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier /ToUnicode 7 0 R >>", strom(karte)})));
  // Calls seitentextLesen directly on a page of PDFium, within the callback that is given the
  // document's handle. This is the raw stage before seitentextAufbauen, which is why the expected
  // break is still "\r\n".
  const auto text = abwarten(d->useNativeDocumentHandle([](FPDF_DOCUMENT datei) {
    const SeitenGriff seite(FPDF_LoadPage(datei, 0));
    return seitentextLesen(seite.get(), {});
  }));
  EXPECT_EQ(text.fullText, u"งตัง\r\nต");
  EXPECT_EQ(text.charRects.size(), text.fullText.size());
}

// Letters by their places, whatever the order in the file, and by what their fonts say.
TEST(Seitentext, ZeilenAusBuchstaben) {
  // Puts the given font first among the extra objects, so that it becomes object 6, the one /F2
  // refers to; what a caller adds follows from 7 on. The list is taken by value because it is
  // changed here.
  const auto mitSchrift = [](const std::string& inhalt, const std::string& schrift,
                             std::vector<std::string> mehr = {}) {
    mehr.insert(mehr.begin(), schrift);
    return gelesen(
        testPdf({{inhalt, "/MediaBox [0 0 600 200] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}}, mehr));
  };
  const std::string courier = "<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>";
  // The letters of a second font come last, over gaps that were left for them.
  EXPECT_EQ(mitSchrift("BT /F1 10 Tf 50 100 Td [(Frau) -878 (ukasz) -878 (aniel)] TJ 1 0 0 1 73.34 100 Tm "
                       "/F2 10 Tf [(L) -2890 (D)] TJ ET",
                       courier),
            u"Frau Lukasz Daniel");
  // Word spacing of -2.53 takes away nearly all of the 2.78 points a blank has at size 10. The
  // 0.25 points left are no gap to the eye, so the stored blank is dropped. The next case moves
  // the full stop and the comma back by 1.5 points, and the blanks behind them have to survive.
  EXPECT_EQ(mitSchrift("BT /F1 10 Tf 50 100 Td -2.53 Tw (hier mit) Tj ET", courier), u"hiermit");
  EXPECT_EQ(gelesen(testPdf({{"BT /F1 10 Tf 50 100 Td [(Objekt-Nr) 150 (. 27 ab hier) 150 (, ja)] TJ ET"}})),
            u"Objekt-Nr. 27 ab hier, ja");
  // With 6 points between all letters a gap is not yet a blank; the one between the words is wider
  // still. The case below spaces a single name by 2.6 points in a line that is otherwise set
  // normally, so one measure for the whole line would split the name.
  EXPECT_EQ(mitSchrift("BT /F1 12 Tf 6 Tc 50 100 Td (KATHARINA OTT) Tj ET", courier), u"KATHARINA OTT");
  EXPECT_EQ(mitSchrift("BT /F1 12 Tf 50 100 Td (Der Zeuge ) Tj 2.6 Tc (Wojcik) Tj 0 Tc (, als er kam) Tj ET", courier),
            u"Der Zeuge Wojcik, als er kam");
  // A raised small 2 behind a name stays a plain digit and sticks to the word. Behind a number it
  // would become a superscript character, as FussnotenAnZahlen expects.
  EXPECT_EQ(
      mitSchrift("BT /F1 12 Tf 50 100 Td (Nach Meier) Tj /F1 7 Tf 5 Ts (2) Tj 0 Ts /F1 12 Tf ( war er) Tj ET", courier),
      u"Nach Meier2 war er");
  // The word is painted twice, the second time one point to the right and one down, as for a
  // shadow, and counts once. The case below has a negative font size, which turns the letters by
  // 180 degrees and lets them run to the left, as the negative steps between the words do.
  EXPECT_EQ(mitSchrift("BT /F1 30 Tf 50 100 Td (guest) Tj 1 0 0 1 51 99 Tm (guest) Tj ET", courier), u"guest");
  EXPECT_EQ(mitSchrift("BT /F1 -12 Tf 300 100 Td (Anna) Tj -36 0 Td (Maria) Tj -42 0 Td (Ott) Tj ET", courier),
            u"Anna Maria Ott");
  // 256 widths of 500, one for each code from 0 on. The fonts that use them are not embedded, so
  // the meaning of a code has to come from the encoding: the glyph name f_f stands for two
  // letters, and in the second font the bytes 344 and 351 are ä and é although the font is flagged
  // as symbolic.
  const std::string widths =
      " /FirstChar 0 /LastChar 255 /Widths [" + ersetzt(std::string(256, 'x'), "x", "500 ") + "]";
  EXPECT_EQ(mitSchrift("BT /F2 12 Tf 50 100 Td (Ho\001mann) Tj ET",
                       "<< /Type /Font /Subtype /Type1 /BaseFont /Eigene /Encoding << /Differences [1 /f_f] >>" +
                           widths + " /FontDescriptor 7 0 R >>",
                       {"<< /Type /FontDescriptor /FontName /Eigene /Flags 32 >>"}),
            u"Hoffmann");
  EXPECT_EQ(mitSchrift("BT /F2 12 Tf 50 100 Td (B\344r caf\351) Tj ET",
                       "<< /Type /Font /Subtype /TrueType /BaseFont /Eigene /Encoding /WinAnsiEncoding" + widths +
                           " /FontDescriptor 7 0 R >>",
                       {"<< /Type /FontDescriptor /FontName /Eigene /Flags 4 >>"}),
            u"Bär café");
  // Banks draw their letters in fonts of any scale.
  EXPECT_EQ(mitSchrift("BT /F2 58 Tf 50 100 Td (Witte Wille) Tj ET",
                       "<< /Type /Font /Subtype /Type3 /FontBBox [0 -10 50 50] /FontMatrix [0.0042 0 0 0.0042 0 0] "
                       "/FirstChar 32 /LastChar 116 /Widths [" +
                           ersetzt(std::string(85, 'x'), "x", "12 ") +
                           "] /Encoding << /Differences [32 /space 87 /W 101 /e 105 /i 108 /l 116 /t] >> "
                           "/CharProcs << /space 8 0 R /W 7 0 R /e 7 0 R /i 7 0 R /l 7 0 R /t 7 0 R >> >>",
                       {strom("12 0 0 0 10 35 d1 1 0 8 35 re f"), strom("12 0 0 0 0 0 d1")}),
            u"Witte Wille");
}

// Where a word stands decides what its redaction removes.
TEST(Seitentext, BuchstabenMitErsatztextStehenWoManSieSieht) {
  // The same words in one string, in four strings, and over two lines. The place of a letter under
  // a replacement text must not depend on how the file cuts its strings.
  for (const std::string zeigen : {"(illil ill Quast WMWM) Tj", "(illil ) Tj (ill ) Tj (Quast) Tj ( WMWM) Tj",
                                   "(illil ill) Tj 0 -20 Td ( Quast WMWM) Tj"}) {
    // Hides the function of the same name within the loop, since the raw characters with their
    // boxes are needed here and not the finished text. It returns a copy, as the document ends
    // with the call.
    const auto gelesen = [&](const std::string& davor, const std::string& danach) {
      const auto dokument =
          abwarten(PdfDocument::openData(testPdf({{davor + "BT /F1 12 Tf 50 100 Td " + zeigen + " ET" + danach}})));
      return *abwarten(dokument->pages()[0]->loadText());
    };
    // The same page once without and once with an /ActualText that says the same words. The boxes
    // without it are the measure for those with it.
    const auto ohne = gelesen("", ""), mit = gelesen("/Span << /ActualText (illil ill Quast WMWM) >> BDC ", " EMC");
    // Looked up in each text by itself: blanks and breaks may differ between the two, so "Quast"
    // need not stand at the same index.
    const size_t a = ohne.fullText.find(u"Quast"), b = mit.fullText.find(u"Quast");
    ASSERT_TRUE(a != ohne.fullText.npos && b != mit.fullText.npos) << zeigen;
    for (size_t i = 0; i < 5; ++i) {
      EXPECT_NEAR(ohne.charRects[a + i].links, mit.charRects[b + i].links, 1.5) << zeigen << i;
      EXPECT_NEAR(ohne.charRects[a + i].unten, mit.charRects[b + i].unten, 3) << zeigen << i;
    }
  }
}

// The mark says more or less than there are glyphs: the word still lies where its glyphs are.
TEST(Seitentext, ErsatztextVonAndererLaenge) {
  // Pairs of the strings shown and the replacement text for them, as hexadecimal UTF-16 that
  // begins with the byte order mark. In the first the glyphs are more than the characters, an L
  // and a stroke for one letter; in the next two they are fewer. Dividing the width evenly among
  // the characters would shift "Quast" in these.
  const std::pair<std::string, std::string> faelle[] = {
      {"(Herr L) Tj (/) Tj (ukasz wohnt bei Quast in Ulm) Tj",
       "FEFF"
       "0048006500720072002001410075006B00610073007A002000"
       "77006F0068006E0074002000620065006900200051007500610073007400200069006E00200055006C006D"},           // Łukasz
      {"(Dr. Quast, Ulm) Tj", "FEFF0044006F006B0074006F0072002000510075006100730074002C00200055006C006D"},  // Doktor
      {"(Quast, Ulm) Tj", "FEFF00440072002E002000510075006100730074002C00200055006C006D"},  // "Dr." has no glyph
      {"[(il) -400 (Quast) -400 (Ulm)] TJ", "FEFF0069006C00200051007500610073007400200055006C006D"},  // gaps for blanks
  };
  for (const auto& [zeigen, gesagt] : faelle) {
    const auto lesen = [&](const std::string& davor, const std::string& danach) {
      const auto dokument =
          abwarten(PdfDocument::openData(testPdf({{davor + "BT /F1 12 Tf 50 100 Td " + zeigen + " ET" + danach}})));
      return *abwarten(dokument->pages()[0]->loadText());
    };
    const auto ohne = lesen("", ""), mit = lesen("/Span << /ActualText <" + gesagt + "> >> BDC ", " EMC");
    const size_t a = ohne.fullText.find(u"Quast"), b = mit.fullText.find(u"Quast");
    ASSERT_TRUE(a != ohne.fullText.npos && b != mit.fullText.npos) << zeigen << zuUtf8(mit.fullText);
    // Both edges are compared here, within 1.5 points at size 12. A box that begins rightly but is
    // stretched by the different length would pass with the left edge alone.
    for (size_t i = 0; i < 5; ++i) {
      EXPECT_NEAR(ohne.charRects[a + i].links, mit.charRects[b + i].links, 1.5) << zeigen << i;
      EXPECT_NEAR(ohne.charRects[a + i].rechts, mit.charRects[b + i].rechts, 1.5) << zeigen << i;
    }
  }
  // One glyph stands for thirteen characters, and none of them may be lost although there are not
  // enough glyphs to place them.
  const auto mehr = abwarten(PdfDocument::openData(
      testPdf({{"/Span << /ActualText (Punkt A bis E) >> BDC BT /F1 12 Tf 50 100 Td (A) Tj ET EMC"}})));
  EXPECT_EQ(abwarten(mehr->pages()[0]->loadText())->fullText, u"Punkt A bis E");
  // The word is marked as "Sicherheit" without a hyphen but painted with one over two lines. The
  // raw text has the character U+0002 at the break, as PDFium puts it for a hyphen at the end of a
  // line. In the literal the escape ends before the h, which is no hexadecimal digit.
  const auto geteilt = abwarten(PdfDocument::openData(testPdf(
      {{"/Span << /ActualText (Sicherheit) >> BDC BT /F1 12 Tf 50 100 Td (Sicher-) Tj 0 -14 Td (heit) Tj ET EMC"}})));
  EXPECT_EQ(abwarten(geteilt->pages()[0]->loadText())->fullText, u"Sicher\x02heit");
  // A font that says nothing: "Hoffmann Quast" in 13 glyphs. Whatever they are, the word is covered wholly.
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"/Span << /ActualText (Hoffmann Quast) >> BDC BT /F2 10 Tf 50 50 Td "
        "<0001000200030004000500060007000800090001000200030004> Tj ET EMC",
        "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type0 /BaseFont /Eigene /Encoding /Identity-H /DescendantFonts [7 0 R] >>",
       "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Eigene /DW 600 /FontDescriptor 8 0 R /CIDSystemInfo << "
       "/Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>",
       "<< /Type /FontDescriptor /FontName /Eigene /Flags 4 >>"})));
  const auto roh = *abwarten(dokument->pages()[0]->loadText());
  const size_t ort = roh.fullText.find(u"Quast");
  ASSERT_NE(ort, roh.fullText.npos) << zuUtf8(roh.fullText);
  // Joins the boxes of the five letters, since with too few glyphs a single letter may have no
  // exact place, while the word as a whole still has one.
  PdfRechteck kasten = roh.charRects[ort];
  for (size_t i = 1; i < 5; ++i) kasten = kasten.vereint(roh.charRects[ort + i]);
  // Glyphs are 600 wide, thus 6 points at size 10. With one glyph for "ff" the word "Quast" takes
  // the last five of 13, from 50 + 8 * 6 = 98 to 50 + 13 * 6 = 128, and has to be covered up to a
  // tenth of a point. The last check limits the excess: the box may begin up to two glyphs early,
  // at 86, but no further left.
  EXPECT_LE(kasten.links, 50 + 8 * 6 + 0.1);
  EXPECT_GE(kasten.rechts, 50 + 13 * 6 - 0.1);
  EXPECT_GT(kasten.links, 50 + 6 * 6 - 0.1);
}

// What text recognition has found lies over the letters of a scan, whose tops and tails nobody may read either.
TEST(Seitentext, ErkannterTextIstSoHochWieSeineZeile) {
  // "3 Tr" is the invisible mode in which recognised text is laid over a scan. The box looked at
  // is that of the u, which by itself reaches about 5 points up from the baseline at 100. It has
  // to cover 98 to 109 at least, room for tails and tall letters.
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{"BT 3 Tr /F1 10 Tf 50 100 Td (Quast) Tj ET"}})));
  const PdfRechteck u = abwarten(dokument->pages()[0]->loadText())->charRects[1];
  EXPECT_LE(u.unten, 98);
  EXPECT_GE(u.oben, 109);
}

// Others fit the word alone into its place; the blank behind it reaches into the next word.
TEST(Seitentext, ErkannteWoerterBleibenGetrennt) {
  // The letters are stretched to 140 percent by Tz, and each Tm sets the place anew, so the width
  // of one word does not push the next. The blanks are part of the strings, and the expected text
  // has one between words and none at the end.
  EXPECT_EQ(gelesen(testPdf({{"BT 3 Tr /F1 10 Tf 140 Tz 1 0 0 1 50 100 Tm (Frau ) Tj 1 0 0 1 83 100 Tm (Ott ) Tj "
                              "1 0 0 1 107 100 Tm (kam ) Tj ET"}})),
            u"Frau Ott kam");
}

// Each letter in the middle of its box: beside an "I" there is more white than between some words.
TEST(Seitentext, GescannteListenHabenReihen) {
  // Writes whole columns one after another, nine lines each, 120 points apart; "#" becomes the
  // number of the line. With schief every further column lies lower by that many points. With quer
  // the content is turned by a quarter and /Rotate turns it back, so the reader sees the same
  // page.
  const auto spalten = [](const std::vector<std::string>& zellen, double schief = 0, bool quer = false) {
    std::string inhalt = "BT 3 Tr /F1 9 Tf";
    for (size_t s = 0; s < zellen.size(); ++s)
      for (int i = 0; i < 9; ++i)
        inhalt += " 1 0 0 1 " + std::to_string(50 + 120 * s) + " " + std::to_string(700 - 12 * i - schief * double(s)) +
                  " Tm (" + ersetzt(zellen[s], "#", std::to_string(i)) + ") Tj";
    return gelesen(testPdf({{(quer ? "0 1 -1 0 800 0 cm " : "") + inhalt + " ET", quer ? "/Rotate 90" : ""}}));
  };
  // Numbers and names side by side are read across although the file has them column by column.
  // With 2.5 points of slant the third column lies 5 lower than the first, still less than half of
  // the 12 points from line to line, and the rows must hold.
  EXPECT_TRUE(spalten({"10#", "Ott, Anna", "Gera"}, 0, true).starts_with(u"100 Ott, Anna Gera\n101"));
  EXPECT_TRUE(spalten({"10#", "Ott, Anna", "Gera"}, 2.5).starts_with(u"100 Ott, Anna Gera\n101 Ott, Anna Gera\n102"));
  // Four columns of the same kind, a name and a number, are read downwards one by one, in contrast
  // to the lists above. The case after it has running text beside numbers and goes across again.
  EXPECT_TRUE(spalten({"Ott #", "Ulm 4", "Wolf 7", "Zorn 9"}).starts_with(u"Ott 0\nOtt 1\n"));  // a directory
  EXPECT_TRUE(spalten({"1# und so ging es weiter", "und so ging es weiter", "bis es dann zu Ende war"})
                  .starts_with(u"10 und so ging es weiter\n11"));
}

TEST(Seitentext, BuchstabenInKaestchen) {
  std::string inhalt;
  const std::string name = "BREIT LINA";
  for (size_t i = 0; i < name.size(); ++i) {
    const double breit = name[i] == 'I'   ? 2.8
                         : name[i] == 'L' ? 5.6
                         : name[i] == 'T' ? 6.1
                         : name[i] == 'N' ? 7.2
                                          : 6.7;
    // A blank paints nothing but still uses up a box. From T to L there are thus 16 - 3.05 - 2.8 =
    // 10.15 points, and only this gap parts the two names.
    if (name[i] != ' ')
      inhalt += "BT /F1 10 Tf " + std::to_string(50 + 8 * double(i) - breit / 2) + " 100 Td (" + name[i] + ") Tj ET ";
  }
  EXPECT_EQ(gelesen(testPdf({{inhalt}})), u"BREIT LINA");
}

TEST(Seitentext, ZentrierteKoepfeHabenSpalten) {
  // The Td steps add up, so the columns begin at 60, 160, 227 and 287 in the heading, but at 50,
  // 155, 222 and 292 in the row below and at 50, 160, 227 and 292 in the last. No column has one
  // left edge in all rows, and the cells still have to share their columns.
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 10 Tf 60 700 Td (Wert) Tj 100 0 Td (leer) Tj 67 0 Td (satt) Tj 60 0 Td (p) Tj ET "
                "BT /F1 10 Tf 50 686 Td (Spiegel) Tj 105 0 Td (4,11 mg) Tj 67 0 Td (7,03 mg) Tj 70 0 Td (0,01) Tj ET "
                "BT /F1 10 Tf 50 672 Td (Zeit) Tj 110 0 Td (2,2 h) Tj 67 0 Td (2,5 h) Tj 65 0 Td (0,31) Tj ET"}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Wert\tleer\tsatt\tp\nSpiegel\t4,11 mg\t7,03 mg\t0,01\nZeit\t2,2 h\t2,5 h\t0,31");
}

// An amount ends where the next cell begins, without a blank between them.
TEST(Seitentext, EngeZellenHabenSpalten) {
  std::string inhalt, soll;
  for (int i = 0; i < 4; ++i) {
    // The fourth amount is negative. Its minus sign is 3.33 points wide, and so is the shift from
    // 200 to 196.67 below: the amounts end at the same place in all rows, at 227.8, less than 5
    // points before the next cell at 232.5.
    const std::string y = " " + std::to_string(700 - 14 * i) + " Td (",
                      betrag = (i == 3 ? "-" : "") + std::to_string(i);
    inhalt += "BT /F1 10 Tf 50" + y + "Kosten der Wartung) Tj ET BT /F1 10 Tf " + (i == 3 ? "196.67" : "200") + y +
              betrag + ",50 \\200) Tj ET BT /F1 10 Tf 232.5" + y + "nach Personen) Tj ET BT /F1 10 Tf 400" + y +
              "17) Tj ET ";
    soll += "Kosten der Wartung\t" + betrag + ",50 €\tnach Personen\t17" + (i == 3 ? "" : "\n");
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
}

// Items are written word by word, all else with blanks: as a column each word would push the amounts beside it.
TEST(Seitentext, EinzelneWorteSindKeineSpalten) {
  std::string inhalt = "BT /F1 10 Tf 50 730 Td (Rechnung Nr. 17 vom 9. April) Tj ET ",
              soll = "Rechnung Nr. 17 vom 9. April";
  int y = 714;
  const auto zeile = [&](const std::vector<std::string>& zellen) {
    constexpr std::array ORTE{50, 85, 360, 400, 500};
    y -= 16;
    for (size_t i = 0; i < zellen.size(); ++i) {
      // The heading is written at y 698, all items below 690. So only the second cell of the items
      // is cut into words, with 278 thousandths between them, which is the width of a blank. In
      // the other cells the blanks are characters.
      const std::string worte =
          i == 1 && y < 690 ? "[(" + ersetzt(zellen[i], " ", ")-278(") + ")] TJ" : "(" + zellen[i] + ") Tj";
      inhalt += "BT /F1 10 Tf " + std::to_string(ORTE.at(i)) + " " + std::to_string(y) + " Td " + worte + " ET ";
    }
    // Expected text and page grow together, so a row added below needs no second list. The cells
    // are joined with tabs and without regard to their widths.
    soll += "\n" + verbunden(zellen, "\t");
  };
  zeile({"Pos.", "Bezeichnung", "Menge", "Preis in Euro", "Gesamt"});
  zeile({"1", "Pumpe Stratos 30/1-8 geliefert und eingebaut", "1", "849,50", "849,50"});
  zeile({"2", "Ventile DN 25, Messing", "6", "18,45", "110,70"});
  zeile({"3", "Schale nach GEG, 22 mm, je laufender Meter", "14", "12,90", "180,60"});
  zeile({"4", "Reinigung und hydraulischer Abgleich der Anlage", "9", "68,00", "612,00"});
  zeile({"5", "An- und Abfahrt", "3", "39,50", "118,50"});
  // The closing sentence runs below the table across several of its columns. It has to be a line
  // of its own, without tabs where the columns begin.
  inhalt +=
      "BT /F1 10 Tf 50 580 Td (Zahlbar ohne Abzug bis zum Ende des Monats auf das Konto bei der Bank im Ort) Tj ET";
  soll += "\nZahlbar ohne Abzug bis zum Ende des Monats auf das Konto bei der Bank im Ort";
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
}

// Each cell stands below its heading, also behind empty ones, in totals, and where nobody writes both: debit and
// credit.
TEST(Seitentext, LeereZellenBehaltenIhreSpalte) {
  using Reihe = std::vector<std::string>;
  const auto tabelle = [](const std::vector<Reihe>& reihen) {
    // Texts in the first two columns begin at these places, amounts in the last two end at them,
    // so the x of an amount has to be worked out from its width.
    constexpr std::array ORTE{50, 120, 260, 320};  // the last two: where amounts end
    std::string inhalt, soll;
    for (size_t r = 0; r < reihen.size(); ++r) {
      size_t leere = 0;
      for (size_t i = 0; i < reihen[r].size(); ++i) {
        const std::string& text = reihen[r][i];
        // Tabs are counted and written only before the next filled cell. {"", "", "1.970,10",
        // "12,50"} therefore gives two tabs, the first amount, one tab and the second; empty cells
        // at the end of a row leave no tab.
        if (i > 0) ++leere;
        if (text.empty()) continue;
        soll += std::string(leere, '\t') + text;
        leere = 0;
        double x = ORTE.at(i);
        // At size 10 a digit takes 5.56 points, a comma or full stop 2.78. "850,00" is 5 * 5.56 +
        // 2.78 = 30.58 wide and so begins at 229.42 to end at 260.
        if (i > 1)
          for (const char c : text) x -= c >= '0' && c <= '9' ? 5.56 : 2.78;
        inhalt +=
            "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(700 - 12 * r) + " Td (" + text + ") Tj ET ";
      }
      soll += r + 1 < reihen.size() ? "\n" : "";
    }
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
  };
  tabelle({{"01.03.2026", "Miete Laden", "850,00", ""},
           {"02.03.2026", "Pfand", "", "12,50"},
           {"03.03.2026", "Strom und Gas", "1.120,10", ""},
           {"", "", "1.970,10", "12,50"}});
  tabelle({{"01.03.2026", "Miete Laden", "850,00", ""},
           {"02.03.2026", "", "", "12,50"},
           {"03.03.2026", "Strom und Gas", "20,10", ""}});
  tabelle({{"0012", "Halle", "850,00", "7,10"},
           {"0013", "Ulm", "", "8,20"},
           {"0014", "Hof", "5,00", "9,30"},
           {"Summe", "", "855,00", "24,60"}});
}

// Behind an amount a dash is its sign, unless it begins where remarks do: "629,00" became a debt.
TEST(Seitentext, StricheHinterBetraegen) {
  // Rows of a name, an amount that ends at 200, and something that may stand 5.5 points behind it,
  // at 205.5. The place of the dash is the same in all tables below; what the other rows have
  // there decides what it means.
  const auto kopiert = [](const std::vector<std::array<std::string, 3>>& reihen) {
    std::string inhalt;
    const auto dazu = [&](double x, size_t reihe, const std::string& text) {
      inhalt +=
          "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(700 - 12 * reihe) + " Td (" + text + ") Tj ET ";
    };
    for (size_t r = 0; r < reihen.size(); ++r) {
      double x = 200;  // where amounts end
      for (const char c : reihen[r][1]) x -= c >= '0' && c <= '9' ? 5.56 : 2.78;
      dazu(50, r, reihen[r][0]);
      dazu(x, r, reihen[r][1]);
      if (!reihen[r][2].empty()) dazu(205.5, r, reihen[r][2]);
    }
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  EXPECT_EQ(kopiert({{"Miete Laden", "629,00", "-"},
                     {"Strom und Gas", "392,95", "auf Anfrage"},
                     {"Porto", "589,20", "am Freitag"},
                     {"Wasser", "893,95", "-"}}),
            "Miete Laden\t629,00\t-\nStrom und Gas\t392,95\tauf Anfrage\nPorto\t589,20\tam Freitag\nWasser\t893,95\t-");
  // No row has words behind its amount here, so the dash is the sign and moves to the front. In
  // the next table a "+" stands at the same place: such marks rate a measured value, and stay
  // behind it with a blank.
  EXPECT_EQ(kopiert({{"Miete Laden", "629,00", "-"}, {"Pfand", "392,95", ""}, {"Wasser", "893,95", "-"}}),
            "Miete Laden\t-629,00\nPfand\t392,95\nWasser\t-893,95");
  EXPECT_EQ(kopiert({{"Haemoglobin", "11,9", "-"}, {"Leukozyten", "11,8", "+"}, {"Kalium", "3,9", ""}}),
            "Haemoglobin\t11,9 -\nLeukozyten\t11,8 +\nKalium\t3,9")
      << "too low, and not less than nothing";
}

// Pasted a column further left, a lesson would be on another day.
TEST(Seitentext, LeereZellenUnterWorten) {
  // The headings begin 30 points further right than the cells below them, so an empty cell cannot
  // be placed by comparing its row with the left edges of the headings alone.
  const auto kopiert = [](const std::vector<std::vector<std::string>>& reihen) {
    std::string inhalt;
    for (size_t r = 0; r < reihen.size(); ++r)
      for (size_t i = 0; i < reihen[r].size(); ++i)
        if (!reihen[r][i].empty())
          inhalt += "BT /F1 10 Tf " + std::to_string(50 + 110 * i + (r == 0 ? 30 : 0)) + " " +
                    std::to_string(700 - 20 * r) + " Td (" + reihen[r][i] + ") Tj ET ";
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  std::vector<std::vector<std::string>> plan{
      {"Zeit", "Montag", "Dienstag", "Mittwoch"},       {"14:00", "Jonas Kern", "Mila Schmidt", "Emil Lehmann"},
      {"14:45", "", "Oskar Moritz", "Greta Sand"},      {"15:00", "Karl Kern", "", "Paul Lehmann"},
      {"15:45", "Ida Vogt", "Nele Sand", "Anton Kern"}, {"16:00", "", "", "Till Vogt"}};
  // Reads plan anew at each call. The second comparison therefore expects the entry that is
  // changed in between, without a second table to keep in step.
  const auto soll = [&] {
    std::vector<std::string> zeilen;
    for (const auto& reihe : plan) zeilen.push_back(verbunden(reihe, "\t"));
    return verbunden(zeilen, "\n");
  };
  EXPECT_EQ(kopiert(plan), soll());
  // The same timetable with a number in one cell: an entry that ends in digits must not change how
  // the empty cells of the other rows are counted.
  plan[4][1] = "Ida Vogt 12";
  EXPECT_EQ(kopiert(plan), soll());
}

// Text processors write cell by cell, and browsers centre the amount beside the lines of its text.
TEST(Seitentext, TheLastRowOfASmallTableIsWhole) {
  std::string inhalt;
  // Each entry is the inside of a text object, place and string up to the closing bracket, in the
  // order a word processor writes them. The price of the last item lies at 654, halfway between
  // the two lines of its text at 660 and 648, and the closing words 28 points below the text must
  // not be drawn into the row.
  for (const char* zelle : {"50 700 Td (Arbeit", "300 700 Td (Zeit", "400 700 Td (Preis", "50 680 Td (Kette wechseln",
                            "300 680 Td (0,5 h", "403 680 Td (29,90", "50 660 Td (Bremsen vorn und hinten ersetzen und",
                            "50 648 Td (danach Probefahrt", "403 654 Td (89,00", "50 620 Td (Bis bald."})
    inhalt += std::string("BT /F1 10 Tf ") + zelle + ") Tj ET ";
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Arbeit\tZeit\tPreis\nKette wechseln\t0,5 h\t29,90\n"
            "Bremsen vorn und hinten ersetzen und danach Probefahrt\t\t89,00\nBis bald.");
}

// Dots stand as evenly as the letters of a typewriter, whose words are found in another way.
TEST(Seitentext, WorteVorLeitpunkten) {
  // The second number is how many dots fit between the name and the price at 480. "Farn" ends at
  // 70.56, and 147 dots of 2.78 points reach to 479.2.
  const std::vector<std::pair<std::string, size_t>> preise{
      {"Rose rot, 60 cm", 129}, {"Rose rosa, 40 cm", 126},  {"Strauchrose", 135},         {"Ranunkel", 139},
      {"Anemone", 139},         {"Hyazinthe im Topf", 125}, {"Schleierkraut, Bund", 123}, {"Farn", 147},
      {"klein", 147},           {"Lieferung im Ort", 128}};
  std::string inhalt;
  int y = 700;
  for (const auto& [name, anzahl] : preise) {
    // y is lowered inside the initialiser, once per row; the name and the price then share the
    // same height.
    const std::string punkte(anzahl, '.'), hoehe = std::to_string(y -= 16);
    inhalt += "BT /F1 10 Tf 50 " + hoehe + " Td (" + name + ") Tj (" + punkte + ") Tj ET BT /F1 10 Tf 480 " + hoehe +
              " Td (2,90) Tj ET ";
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  const std::string kopiert = zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  // Neither the price nor the number of dots is checked, only that the dots follow the name
  // directly and that no blank has been put into the name or lost from it.
  for (const auto& [name, _] : preise) EXPECT_NE(kopiert.find(name + "..."), std::string::npos) << kopiert;
}

// As the text layout of many programs writes texts that have their accents apart.
TEST(Seitentext, ErsatztextMitAkzenten) {
  // The mark says u and a combining dieresis, two characters, for a single glyph. The finished
  // text has the one letter, so that a search for the typed word finds it.
  EXPECT_EQ(gelesen(testPdf({{"BT /F1 12 Tf 50 100 Td (M) Tj /Span << /ActualText <FEFF00750308> >> BDC (\\374) Tj EMC "
                              "(ller) Tj ET"}})),
            u"Müller");
}

// TeX's older fonts have the stroke where others have their blank, and lay it over the letter.
TEST(Seitentext, StrichDurchDasL) {
  // One width for each of the codes 32 to 122.
  std::string breiten;
  for (int c = ' '; c <= 'z'; ++c) breiten += "600 ";
  // Code 32 is drawn as a hyphen by /Differences, while the map calls it a blank. Behind "Pawe"
  // the 600 takes back exactly its width, so the "l" lands on the stroke and both become ł. The
  // -600 elsewhere are gaps as wide as a letter, and these are the real blanks. If the map were
  // believed, the name would be cut in two.
  EXPECT_EQ(
      gelesen(testPdf({{"BT /F2 10 Tf 50 700 Td [(Herr) -600 (Pawe ) 600 (l) -600 (kommt)] TJ ET",
                        "/MediaBox [0 0 612 792] /Resources << /Font << /F2 6 0 R >> >>"}},
                      {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier /FirstChar 32 /LastChar 122 /Widths [" +
                           breiten + "] /Encoding << /Type /Encoding /Differences [32 /hyphen] >> /ToUnicode 7 0 R >>",
                       strom("begincmap 1 begincodespacerange <00> <FF> endcodespacerange 2 beginbfrange <20> <20> "
                             "<0020> <41> <7A> <0041> endbfrange endcmap")})),
      u"Herr Paweł kommt");
}

// Else each would be another number.
TEST(Seitentext, FussnotenAnZahlen) {
  // Raised digits become superscript characters where they follow a number, so that "2009" with
  // note 12 is not read as 200912. Behind "m" and "Werk" they stay plain digits. In the next case
  // a raised minus sign changes along with its digits, while the hyphen in "20-30" on the line is
  // left alone.
  EXPECT_EQ(
      gelesen(testPdf({{"BT /F1 10 Tf 50 700 Td (seit 2009) Tj /F1 6 Tf 3.5 Ts (12) Tj /F1 10 Tf 0 Ts ( auf 38 m) Tj "
                        "/F1 6 Tf 3.5 Ts (2) Tj /F1 10 Tf 0 Ts ( im Werk) Tj /F1 6 Tf 3.5 Ts (3) Tj ET"}})),
      u"seit 2009¹² auf 38 m2 im Werk3");
  EXPECT_EQ(gelesen(testPdf({{"BT /F1 10 Tf 50 700 Td (e = 1,602 * 10) Tj /F1 6 Tf 3.5 Ts (-19) Tj /F1 10 Tf 0 Ts ( C, "
                              "20-30 Volt) Tj ET"}})),
            u"e = 1,602 * 10⁻¹⁹ C, 20-30 Volt");
  // Text recognition makes words as large as their letters are, and lays them a little higher.
  EXPECT_EQ(gelesen(testPdf({{"BT 3 Tr /F1 14 Tf 50 700 Td (geb.: ) Tj /F1 10 Tf 2.5 Ts (3.11.1908) Tj ET"}})),
            u"geb.: 3.11.1908");
}

// As spreadsheets read them: what they take for a text is missing in their sums.
TEST(Seitentext, KopierteBetraegeLassenSichSummieren) {
  std::string inhalt;
  int y = 700;
  // Each entry closes its first string and opens the second; the loop adds the outer brackets. The
  // entry with the footnote has to be the last one, because the rise set by Ts outlives the text
  // object and would lift the lines written after it.
  for (const char* zeile : {"Miete) Tj 150 0 Td (1'250.00", "Pfand) Tj 150 0 Td (12.50-", "Bonus) Tj 150 0 Td (5.50+",
                            "Stahl) Tj 150 0 Td (12'000", "Tee) Tj 150 0 Td (7.00) Tj /F1 6 Tf 3.5 Ts (3"})
    inhalt += "BT /F1 10 Tf 50 " + std::to_string(y -= 12) + " Td (" + zeile + ") Tj ET ";
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  // Apostrophes between thousands go, a minus sign behind the amount moves to the front, a plus
  // sign is dropped, and the raised note 3 vanishes, since "7.00³" would be no number to a
  // spreadsheet.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Miete\t1250.00\nPfand\t-12.50\nBonus\t5.50\nStahl\t12000\nTee\t7.00");
}

TEST(Seitentext, KopierteBetraegeMitWaehrung) {
  const auto kopiert = [](const std::array<const char*, 3>& betraege) {
    std::string inhalt;
    int y = 700;
    for (const char* betrag : betraege)
      inhalt += "BT /F1 10 Tf 50 " + std::to_string(y -= 12) + " Td (Miete) Tj 150 0 Td (" + betrag + ") Tj ET ";
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  // EUR becomes the sign €, and in "12,50- EUR" the minus moves to the front past nothing but
  // digits. A dash instead of cents, as in "1.250,-" or "12,--", is written out as two zeros and
  // is no minus sign, unlike the one before the 7.
  EXPECT_EQ(kopiert({"1.250,00 EUR", "12,50- EUR", "7,00 EUR"}), "Miete\t1.250,00 €\nMiete\t-12,50 €\nMiete\t7,00 €");
  EXPECT_EQ(kopiert({"1.250,- EUR", "12,--", "-7,-"}), "Miete\t1.250,00 €\nMiete\t12,00\nMiete\t-7,00");
  // \226 is the longer dash, which has to become a plain minus sign. An octal escape takes at most
  // three digits, so "\226412" is the dash and 412. Below, S marks a debit and turns negative,
  // also without a blank before it; H marks a credit and just goes.
  EXPECT_EQ(kopiert({"\226412", "250", "\22610"}), "Miete\t-412\nMiete\t250\nMiete\t-10");
  EXPECT_EQ(kopiert({"1.250,00 S", "12,50 H", "7,00S"}), "Miete\t-1.250,00\nMiete\t12,50\nMiete\t-7,00");
  // With a blank behind it the pound sign becomes a cell of its own after the amount, and the row
  // without one keeps an empty cell there, seen as the tab at its end. Written directly at the
  // number it stays attached, and when it follows the amount it stays in the cell, as CHF does.
  EXPECT_EQ(kopiert({"\243 250,00", "12,50", "\243 262,50"}), "Miete\t250,00\t£\nMiete\t12,50\t\nMiete\t262,50\t£");
  EXPECT_EQ(kopiert({"\243250.00", "\24312.50", "\243262.50"}), "Miete\t£250.00\nMiete\t£12.50\nMiete\t£262.50");
  EXPECT_EQ(kopiert({"250,00 \243", "12,50 EUR", "7,00 CHF"}), "Miete\t250,00 £\nMiete\t12,50 €\nMiete\t7,00 CHF");
}

// What a narrow cell breaks is one value; a dash above a sum, or where there was room, says "nothing".
TEST(Seitentext, GeteilteWerteInSchmalenZellen) {
  // Rows 12 points apart with amounts that end at 250; an empty text means that the amount may be
  // the rest of the one above. Dashes are 3.33 points wide here and have their own case in the
  // sum.
  const auto kopiert = [](const std::vector<std::pair<const char*, const char*>>& zeilen) {
    std::string inhalt;
    int y = 700;
    for (const auto& [text, betrag] : zeilen) {
      double x = 250;
      for (const char* c = betrag; *c; ++c) x -= *c >= '0' && *c <= '9' ? 5.56 : *c == '-' ? 3.33 : 2.78;
      const std::string ort = " " + std::to_string(y -= 12) + " Td (";
      inhalt +=
          "BT /F1 10 Tf 50" + ort + text + ") Tj ET BT /F1 10 Tf " + std::to_string(x) + ort + betrag + ") Tj ET ";
    }
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  // The widest amounts take 25.02 points. "-59,50" would need 28.35, so the dash above it is a
  // sign that was broken off. "-9,50" would need 22.79 and had room: that dash says "nothing", and
  // the 9,50 stays in a row without a name.
  EXPECT_EQ(
      kopiert({{"Miete", "20,00"}, {"Strom", "-"}, {"", "59,50"}, {"Gas", "30,00"}, {"Summe", "-"}, {"", "9,50"}}),
      "Miete\t20,00\nStrom\t-59,50\nGas\t30,00\nSumme\t-\n\t9,50");
  EXPECT_EQ(kopiert({{"Miete", "20,00"}, {"Gas", "39,50"}, {"Strom", "-"}, {"", "59,50"}}),
            "Miete\t20,00\nGas\t39,50\nStrom\t-\n\t59,50");
  // Here "120,00" shows that the column is at least 30.58 points wide. "-59,50" would have fitted,
  // so the same dash as in the first case is not joined to the number below it.
  EXPECT_EQ(kopiert({{"Miete", "120,00"}, {"Strom", "-"}, {"", "59,50"}, {"Gas", "30,00"}}),
            "Miete\t120,00\nStrom\t-\n\t59,50\nGas\t30,00");
  // A single digit left over on the next line belongs to the decimals above it, and its row
  // disappears.
  EXPECT_EQ(kopiert({{"Miete", "1.120,0"}, {"", "0"}, {"Strom", "59,50"}, {"Gas", "30,00"}}),
            "Miete\t1.120,00\nStrom\t59,50\nGas\t30,00");
  // At the bottom of its cell, with its sign, and where French amounts break.
  EXPECT_EQ(kopiert({{"Miete", "1.120,00"}, {"Gas", "30,00"}, {"", "1.343.265,2"}, {"Summe", "2-"}}),
            "Miete\t1.120,00\nGas\t30,00\nSumme\t-1.343.265,22");
  // The gap between thousands is dropped in the first row. In the last one the break lies at such
  // a gap, so the two pieces are joined without anything between them.
  EXPECT_EQ(kopiert({{"Miete", "1 120,00"}, {"Gas", "30,00"}, {"Summe", "343"}, {"", "265,22"}}),
            "Miete\t1120,00\nGas\t30,00\nSumme\t343265,22");
}

// The same as text processors write it: cell by cell, so that the next one begins above the rest of a value.
TEST(Seitentext, GeteilteWerteNebeneinander) {
  std::string inhalt;
  int y = 700;
  // rechts is a copy and moves left by the width of the text; what comes out is the start of a
  // text that ends where the caller said.
  const auto zelle = [&](double rechts, int tiefer, const std::string& text) {
    for (const char c : text) rechts -= c >= '0' && c <= '9' ? 5.56 : c == '-' ? 3.33 : 2.78;
    inhalt += "BT /F1 10 Tf " + std::to_string(rechts) + " " + std::to_string(y - tiefer) + " Td (" + text + ") Tj ET ";
  };
  const auto reihe = [&](const char* name, const std::vector<std::string>& betraege) {
    if (*name) inhalt += "BT /F1 10 Tf 50 " + std::to_string(y) + " Td (" + name + ") Tj ET ";
    bool geteilt = false;
    for (size_t i = 0; i < betraege.size(); ++i) {
      const double rechts = 180 + 34 * double(i);
      // An amount with a sign and three digits before the comma, such as "-112,00", has seven
      // characters and does not fit. It is written as a dash and, 12 points lower, the rest,
      // before the next amount of the row is written. "120,00" has six and stays whole.
      const bool lang = betraege[i].size() > 6;
      zelle(rechts, 0, lang ? "-" : betraege[i]);
      if (lang) zelle(rechts, 12, betraege[i].substr(1));
      geteilt |= lang;
    }
    // Rows with a broken amount are 26 points high, others 14, so the second line of one row never
    // shares its height with the next row.
    y -= geteilt ? 26 : 14;
  };
  // Dashes that stand for nothing are mixed in beside broken ones in the same columns. They have
  // to stay cells of their own, and the row of totals without a name still begins with an empty
  // cell.
  reihe("Miete", {"120,00", "150,00", "-"});
  reihe("Strom", {"-112,00", "-", "-100,50"});
  reihe("Gas", {"-", "130,00", "-"});
  reihe("", {"-192,00", "280,00", "300,50"});
  reihe("Summe", {"-193,00", "-280,10", "301,50"});
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Miete\t120,00\t150,00\t-\nStrom\t-112,00\t-\t-100,50\nGas\t-\t130,00\t-\n"
            "\t-192,00\t280,00\t300,50\nSumme\t-193,00\t-280,10\t301,50");
}

// Text processors write cell by cell: the second line of a text comes before the amounts beside its first one.
TEST(Seitentext, UmbrocheneTexteStehenBeiIhrenBetraegen) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Values stand at the top of their rows here. The second line of a text is written before the
  // amounts, so in the order of the file it comes between the cells of the first line. The middle
  // row has one line only, which shows that the joining is not done by a fixed count.
  for (int i = 0, y = 700; i < 3; ++i, y -= 30) {
    zelle(50, y, "01.03.");
    zelle(100, y, "Miete des Ladens");
    if (i != 1) zelle(100, y - 12, "und des Lagers");
    zelle(250, y, "850,00");
    zelle(320, y, "1.240,10");
  }
  // Four lines at y + 18, + 6, - 6 and - 18 around values at y: no line of the text shares its
  // height with them. Rows are 50 points apart, which leaves 14 points between the last line of
  // one text and the first of the next, little more than the 12 within.
  for (int i = 0, y = 600; i < 3; ++i, y -= 50) {  // centred
    zelle(50, y, "01.04.");
    for (int z = 0; z < 4; ++z) zelle(100, y + 18 - 12 * z, z == 0 ? "Miete" : "und noch mehr");
    zelle(250, y, "850,00");
    zelle(320, y, "1.240,10");
  }
  for (int i = 0, y = 440; i < 2; ++i, y -= 40) {  // one of three lines stands beside the values
    zelle(50, y, "01.05.");
    for (int z = 0; z < 3; ++z) zelle(100, y + 12 - 12 * z, z == 0 ? "Miete" : "und noch mehr");
    zelle(250, y, "850,00");
    zelle(320, y, "1.240,10");
  }
  // The last line of the text is level with the values, so the first one, 12 points higher, is met
  // before the row's own cells and must not become a row by itself.
  for (int i = 0, y = 350; i < 2; ++i, y -= 30) {  // at the bottom
    zelle(50, y, "01.06.");
    zelle(100, y + 12, "Miete");
    zelle(100, y, "und noch mehr");
    zelle(250, y, "850,00");
    zelle(320, y, "1.240,10");
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  const std::string unten = "\n01.06.\tMiete und noch mehr\t850,00\t1.240,10";
  const std::string drei = "\n01.05.\tMiete und noch mehr und noch mehr\t850,00\t1.240,10";
  const std::string hoch = "\n01.04.\tMiete und noch mehr und noch mehr und noch mehr\t850,00\t1.240,10";
  const std::string lang = "01.03.\tMiete des Ladens und des Lagers\t850,00\t1.240,10";
  const auto text = abwarten(dokument->pages()[0]->loadStructuredText());
  // Copying from position 2 must give the whole copy without its first two characters. Cells are
  // found for the page and not for the selection, so a partial copy does not lay them out anew.
  // The comparison works because "01" is taken over unchanged.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*text, {.von = 2})), zuUtf8(mitTabulatoren(*text)).substr(2));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*text)), lang + "\n01.03.\tMiete des Ladens\t850,00\t1.240,10\n" + lang + hoch +
                                               hoch + hoch + drei + drei + unten + unten);
}

// A "1" begins further right than the "2" below it: its text of several lines belongs to its row all the same.
TEST(Seitentext, UmbruchInDerErstenReihe) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const char* text) {
    inhalt += "BT /F1 14 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Only the first row has three lines of text, at y + 16, y and y - 16; the others have the
  // middle one, level with their values. Rows are 48 points apart at font size 14.
  for (int i = 0, y = 700; i < 4; ++i, y -= 48) {
    zelle(50, y, std::to_string(i + 1).c_str());
    for (int z = 0; z < 3; ++z)
      if (i == 0 || z == 1) zelle(100, y + 16 - 16 * z, "Farbe");
    zelle(250, y, "850,00");
    zelle(340, y, "1.240,10");
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  const std::string werte = "\t850,00\t1.240,10";
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "1\tFarbe Farbe Farbe" + werte + "\n2\tFarbe" + werte + "\n3\tFarbe" + werte + "\n4\tFarbe" + werte);
}

// A cell over two rows stands in the middle of them.
TEST(Seitentext, ZellenUeberMehrereReihen) {
  std::string inhalt;
  const auto zelle = [&](int x, double y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // The two rows of a shop lie 12.8 points apart, and its name 6.4 below the first: 693.6 between
  // 700 and 687.2. It is equally near to both and is written first, so it becomes a line of its
  // own above them and is not given to one of the two people.
  double y = 700;
  for (const char* laden : {"Bahnhof", "Nord"}) {
    zelle(50, y - 6.4, laden);
    for (const char* name : {"Ada", "Ben"}) {
      zelle(110, y, name);
      zelle(200, y, "F");
      zelle(230, y, "-");
      zelle(280, y, "524,25");
      y -= 12.8;
    }
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Bahnhof\nAda\tF\t-\t524,25\nBen\tF\t-\t524,25\nNord\nAda\tF\t-\t524,25\nBen\tF\t-\t524,25");
}

// Words begin at the left of a column, and its amounts end at its right.
TEST(Seitentext, WorteZwischenBetraegen) {
  std::string inhalt, soll = "Kind\tOffen\tNotiz";
  // The middle column is placed by the caller: its words begin at 200, its amounts at 252.76,
  // where "4,50" with 19.46 points ends at 272.22. That is not even 4 points before the notes at
  // 276, yet 50 points away from where the words begin, and all of them belong below "Offen".
  const auto reihe = [&](int y, double x, const std::vector<std::string>& zellen) {
    const double orte[] = {50, x, 276};
    for (size_t i = 0; i < zellen.size(); ++i)
      inhalt += "BT /F1 10 Tf " + std::to_string(orte[i]) + " " + std::to_string(y) + " Td (" + zellen[i] + ") Tj ET ";
  };
  reihe(700, 200, {"Kind", "Offen", "Notiz"});
  // Three times the same three rows, for y 686, 644 and 602. The repetition lets the edges of the
  // columns recur.
  for (int y = 686; y > 560; y -= 42) {
    reihe(y, 200, {"Ada Kern", "bezahlt"});
    reihe(y - 14, 252.76, {"Ben Vogt", "4,50", "kommt morgen"});
    reihe(y - 28, 252.76, {"Can Kara", "7,25"});
    soll += "\nAda Kern\tbezahlt\nBen Vogt\t4,50\tkommt morgen\nCan Kara\t7,25";
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
}

// Spreadsheets write all cells of one line first, and those of several behind them, into the gaps of their rows.
TEST(Seitentext, SpaeteZellenStehenInIhrenReihen) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  zelle(50, 730, "Nummer");
  zelle(100, 730, "Name");
  zelle(240, 730, "Menge");
  zelle(330, 730, "Betrag");
  // The first pass writes the rows with a hole in the second column, except that at 670, which has
  // its short text in place. The second pass fills the holes with two lines, at y + 12 and at y.
  for (int y = 700; y > 600; y -= 30) {
    zelle(50, y, "0815");
    if (y == 670) zelle(100, y, "Rohr");
    zelle(250, y, "5");
    zelle(320, y, "1.240,10");
  }
  for (int y = 700; y > 600; y -= 30) {
    if (y == 670) continue;
    zelle(100, y + 12, "Kabelbinder 200 x 4,8");
    zelle(100, y, "schwarz");
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  // The late text is expected where it stands on the page, between the number and the quantity,
  // and its two lines as one cell. In the file it comes behind the last amount.
  const std::string zwei = "0815\tKabelbinder 200 x 4,8 schwarz\t5\t1.240,10";
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Nummer\tName\tMenge\tBetrag\n" + zwei + "\n0815\tRohr\t5\t1.240,10\n" + zwei + "\n" + zwei);
}

// Long remarks begin above their row, also below a row with a remark. Headings stand as far away as rows.
TEST(Seitentext, LangeZellenBeginnenUeberIhrerReihe) {
  std::string inhalt;
  const auto zelle = [&](int x, double y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  double y = 700;
  // Without a long remark a row goes 12.8 points down. With one the first line of the remark goes
  // there, 0.2 higher, and the row itself a further 10.2 down. So that line lies 12.6 below the
  // row before and 10.4 above its own, a small difference that has to decide where it belongs.
  const auto reihe = [&](const char* zeit, const char* kunde, const char* lang, const char* notiz) {
    if (*lang) zelle(200, (y -= 12.8) + 0.2, lang);
    y -= *lang ? 10.2 : 12.8;
    zelle(50, y, zeit);
    zelle(100, y, kunde);
    if (*notiz) zelle(200, y, notiz);
    zelle(400, y, "41,00");
  };
  reihe("8:00", "Horst", "", "");
  reihe("8:10", "Anne", "Schluessel bei der Nachbarin im", "zweiten Stock");
  reihe("8:20", "Fritz", "Termin nur nach Anruf, Mieter", "arbeitet nachts");
  reihe("8:30", "Gisela", "", "Hund");
  // Sits exactly as far below its neighbour as a row does. It has no time and no amount, so it is
  // expected as a line with an empty first cell and must not be taken for the start of the remark
  // below.
  zelle(100, y -= 12.8, "Nachmittag");
  reihe("13:00", "Karl", "", "Leiter");
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "8:00\tHorst\t\t41,00\n8:10\tAnne\tSchluessel bei der Nachbarin im zweiten Stock\t41,00\n"
            "8:20\tFritz\tTermin nur nach Anruf, Mieter arbeitet nachts\t41,00\n8:30\tGisela\tHund\t41,00\n"
            "\tNachmittag\n13:00\tKarl\tLeiter\t41,00");
}

// Several of them in a row: the lines above the first one go there, too, also below the headings.
TEST(Seitentext, SpaeteZellenNebeneinander) {
  // The first row with late cells is either right below the headings, where the line above it
  // could be taken for a second line of these, or one row further down.
  for (const int erste : {0, 1}) {
    std::string inhalt, soll = "Nr.\tName\tNotiz\tOffen";
    const auto zelle = [&](int x, int y, const std::string& text) {
      inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
    };
    zelle(50, 742, "Nr.");
    zelle(100, 742, "Name");
    zelle(200, 742, "Notiz");
    zelle(320, 742, "Offen");
    for (int i = 0; i < 6; ++i) {
      // Row 4 and the one chosen by the loop get neither name nor note in the first pass, and
      // their cells are written after all rows, each with both of its lines. The rows between have
      // a name but no note, hence two tabs in a row in the expected text.
      const bool lang = i == erste || i == 4;
      zelle(50, 716 - 26 * i, "00" + std::to_string(i));
      if (!lang) zelle(100, 716 - 26 * i, "Inge Ott");
      zelle(310, 716 - 26 * i, "1.240,10");
      soll += "\n00" + std::to_string(i) + (lang ? "\tvon der Heide\tRaten bis Mai\t" : "\tInge Ott\t\t") + "1.240,10";
    }
    for (const int i : {erste, 4}) {
      zelle(100, 728 - 26 * i, "von der");
      zelle(100, 716 - 26 * i, "Heide");
      zelle(200, 728 - 26 * i, "Raten");
      zelle(200, 716 - 26 * i, "bis Mai");
    }
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    const auto text = abwarten(dokument->pages()[0]->loadStructuredText());
    EXPECT_EQ(zuUtf8(mitTabulatoren(*text)), soll);
    // A single row, dragged from its number to its amount.
    const size_t von = text->fullText.find(u"004"), bis = text->fullText.find(u"1.240,10", von) + 8;
    // The selection covers the row in the finished text from its number to its amount, with the
    // late cells in between, and gives the same tabs as the whole page does. Three characters
    // alone give just the number, without a tab.
    EXPECT_EQ(zuUtf8(mitTabulatoren(*text, {.von = von, .bis = bis})), "004\tvon der Heide\tRaten bis Mai\t1.240,10");
    EXPECT_EQ(zuUtf8(mitTabulatoren(*text, {.von = von, .bis = von + 3})), "004");
  }
}

// The same where cells are centred, in the first column, and for amounts that are written late: totals, too.
TEST(Seitentext, SpaeteZellenAmRand) {
  std::string inhalt, soll = "Name\tNr.\tMenge\tBetrag";
  const auto zelle = [&](int x, int y, const std::string& text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  zelle(50, 730, "Name");
  zelle(200, 730, "Nr.");
  zelle(250, 730, "Menge");
  zelle(320, 730, "Betrag");
  for (int i = 0; i < 5; ++i) {
    if (i % 2 == 1) zelle(50, 700 - 30 * i, "Rohr");
    zelle(200, 700 - 30 * i, "081" + std::to_string(i));
    zelle(250, 700 - 30 * i, "5");
    if (i != 3) zelle(320, 700 - 30 * i, "240,10");
    soll += std::string(i % 2 == 1 ? "\nRohr" : "\nKabelbinder schwarz") + "\t081" + std::to_string(i) + "\t5\t240,10";
  }
  zelle(50, 550, "Summe");
  for (int i = 0; i < 5; i += 2) {
    zelle(50, 706 - 30 * i, "Kabelbinder");
    zelle(50, 694 - 30 * i, "schwarz");
  }
  zelle(320, 610, "240,10");
  zelle(320, 550, "960,40");
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  const auto text = abwarten(dokument->pages()[0]->loadStructuredText());
  EXPECT_EQ(zuUtf8(mitTabulatoren(*text)), soll + "\nSumme\t\t\t960,40");
  // Dragged over the rows, from the first heading to the last amount that is written with them.
  const size_t letzter = text->fullText.find(u"0814");
  // The end is taken at the break behind the row "0814". Names and the amount that were written
  // after the total must be part of this selection, since they belong to the rows that were
  // dragged over, while the total itself is not.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*text, {.bis = text->fullText.find(u'\n', letzter)})), soll);
}

// Banks write their statements column by column, all amounts behind all texts, or each cell with all its lines.
TEST(Seitentext, WasNebeneinanderStehtWirdEineReihe) {
  // A cell with its place and text. The columns below are lists of them, so that the same page can
  // be written in different orders.
  struct Zelle {
    int x, y;
    const char* text;
  };
  // The second line "Laden und Lager" is 12 points below its row, and so is the booking of 04.03.
  // below that of 03.03. The distance therefore does not tell a further line from a new row; the
  // date does. Without one, the line stays a row with an empty first cell.
  const std::vector<std::vector<Zelle>> spalten{
      {{50, 700, "Datum"},
       {50, 670, "01.03.2026"},
       {50, 640, "03.03.2026"},
       {50, 628, "04.03.2026"},
       {50, 598, "9.3.2026"}},
      {{130, 700, "Text"},
       {130, 670, "Miete"},
       {130, 658, "Laden und Lager"},
       {130, 640, "Strom"},
       {130, 628, "Abschlag"},
       {130, 598, "Erstattung"}},
      {{300, 700, "Soll"}, {300, 670, "850,00"}, {300, 640, "389,00"}, {300, 628, "112,10"}},
      {{370, 700, "Haben"}, {370, 598, "240,10"}},
      {{440, 700, "Kl."}, {440, 670, "1"}, {440, 640, "2"}, {440, 628, "2"}, {440, 598, "1"}}};
  const auto kopiert = [](const std::vector<Zelle>& zellen) {
    // Tm replaces the place set by Td, turned by a quarter, so this text runs up at the left edge.
    // It crosses the heights of several rows and must not join any of them: it is expected first
    // and alone.
    std::string inhalt = "BT /F1 10 Tf 20 500 Td 0 1 -1 0 20 500 Tm (Formular 4711) Tj ET ";  // up the margin
    for (const Zelle& z : zellen)
      inhalt += "BT /F1 10 Tf " + std::to_string(z.x) + " " + std::to_string(z.y) + " Td (" + z.text + ") Tj ET ";
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  const std::string soll =
      "Formular 4711\nDatum\tText\tSoll\tHaben\tKl.\n01.03.2026\tMiete\t850,00\t\t1\n\tLaden und Lager\n"
      "03.03.2026\tStrom\t389,00\t\t2\n04.03.2026\tAbschlag\t112,10\t\t2\n9.3.2026\tErstattung\t\t240,10\t1";
  std::vector<Zelle> nacheinander, textZuerst;
  for (const auto& spalte : spalten) nacheinander.insert(nacheinander.end(), spalte.begin(), spalte.end());
  // Writes the texts first, then dates, classes, debits and credits. The result has to be the same
  // as for columns from left to right, because it depends on the places and not on the order in
  // the file.
  for (const size_t i : {1, 0, 4, 2, 3}) textZuerst.insert(textZuerst.end(), spalten[i].begin(), spalten[i].end());
  EXPECT_EQ(kopiert(nacheinander), soll);
  EXPECT_EQ(kopiert(textZuerst), soll);
  // Two days above one another, and all lines of a cell before the next one.
  EXPECT_EQ(
      kopiert({{50, 700, "01.03.2026"},
               {50, 688, "02.03.2026"},
               {150, 700, "Miete"},
               {150, 688, "Laden"},
               {300, 700, "850,00"},
               {50, 660, "03.03.2026"},
               {50, 648, "03.03.2026"},
               {150, 660, "Strom"},
               {150, 648, "Abschlag"},
               {300, 660, "389,00"}}),
      "Formular 4711\n01.03.2026\tMiete\t850,00\n02.03.2026\tLaden\n03.03.2026\tStrom\t389,00\n03.03.2026\tAbschlag");
  // A timetable: the hour is the only value.
  EXPECT_EQ(kopiert({{50, 730, "Stunde"},
                     {150, 730, "Mo"},
                     {250, 730, "Di"},
                     {350, 730, "Mi"},
                     {50, 700, "1"},
                     {50, 688, "7:45"},
                     {150, 700, "Mathe"},
                     {150, 688, "R 104"},
                     {350, 700, "Ethik"},
                     {50, 660, "2"},
                     {50, 648, "8:35"},
                     {250, 660, "Kunst"},
                     {250, 648, "Aula"},
                     {350, 660, "Sport"}}),
            "Formular 4711\nStunde\tMo\tDi\tMi\n1\tMathe\t\tEthik\n7:45\tR 104\n2\t\tKunst\tSport\n8:35\t\tAula");
}

// A row's cells begin at its top, end at its bottom or stand in its middle; the file has them row by row or column by
// column.
TEST(Seitentext, GanzeZellenWoImmerIhreZeilenStehen) {
  // A row of the table: the lines of its first cell, and three values of one line each.
  struct Posten {
    std::vector<std::string> art;
    std::string tag, betrag, einheit;
  };
  const std::vector<Posten> liste{{{"Wasser und", "Abwasser"}, "03.01.2026", "10,500", "m\263"},
                                  {{"Strom"}, "04.01.2026", "4,100", "m\263"},
                                  {{"Hauswart mit", "Garten und", "Winterdienst"}, "05.01.2026", "120,000", "Std."},
                                  {{"Haftpflicht"}, "09.01.2026", "33,200", "Std."}};
  // The values stand level with the first line at 0, in the middle at 0.5 and level with the last
  // line at 1. For "Hauswart mit" with three lines, 24 points from first to last, that is 0, 12 or
  // 24 points below the top.
  for (const double lage : {0.0, 0.5, 1.0})
    for (const bool spaltenweise : {false, true}) {
      // Either four streams, one per column, that are joined at the end, or a single one that gets
      // the cells in the order in which they are written, row by row.
      std::vector<std::string> spalten(spaltenweise ? 4 : 1);
      const auto zelle = [&](size_t spalte, int x, double y, const std::string& text) {
        spalten[spaltenweise ? spalte : 0] +=
            "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
      };
      zelle(0, 50, 720, "Art"), zelle(1, 150, 720, "Tag"), zelle(2, 250, 720, "Menge"), zelle(3, 300, 720, "Einheit");
      double oben = 700;
      for (const Posten& p : liste) {
        const double tiefer = 12 * double(p.art.size() - 1);
        for (size_t i = 0; i < p.art.size(); ++i) zelle(0, 50, oben - 12 * double(i), p.art[i]);
        zelle(1, 150, oben - lage * tiefer, p.tag);
        zelle(2, 250, oben - lage * tiefer, p.betrag);
        zelle(3, 300, oben - lage * tiefer, p.einheit);
        // The next row begins 18 points below the last line, against 12 between the lines of a
        // cell. This difference is what the position of the values cannot hide.
        oben -= tiefer + 18;
      }
      std::string inhalt;
      for (const std::string& s : spalten) inhalt += s;
      const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
      EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
                "Art\tTag\tMenge\tEinheit\nWasser und Abwasser\t03.01.2026\t10,500\tm³\nStrom\t04.01.2026\t4,100\tm³\n"
                "Hauswart mit Garten und Winterdienst\t05.01.2026\t120,000\tStd.\n"
                "Haftpflicht\t09.01.2026\t33,200\tStd.")
          << lage << (spaltenweise ? ", column by column" : "");
    }
}

// Justified lines stretch the blanks of their texts; behind those of a whole row there are amounts.
TEST(Seitentext, GedehnteLeerzeichenTrennenKeineZellen) {
  std::string inhalt;
  // Word spacing persists beyond the text object, so it is set each time, also to 0. With 30 the
  // blank in "Jana Ott-" becomes 32.78 points wide and is still a blank. With 60 the one in "Miete
  // 850,00" lies between two columns, though it is part of a single string.
  const auto text = [&](int x, int y, const std::string& was, int gedehnt = 0) {
    inhalt += "BT /F1 10 Tf " + std::to_string(gedehnt) + " Tw " + std::to_string(x) + " " + std::to_string(y) +
              " Td (" + was + ") Tj ET ";
  };
  for (int i = 0; i < 3; ++i) {
    const int y = 700 - 30 * i;
    text(50, y, "0" + std::to_string(i + 1) + ".02.2026");
    text(120, y, "Jana Ott-", 30);
    text(120, y - 12, "Breitenbacher");
    text(230, y, "Miete 85" + std::to_string(i) + ",00", 60);
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  // The name is joined at its hyphen, which stays because it belongs to the double name.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "01.02.2026\tJana Ott-Breitenbacher\tMiete\t850,00\n02.02.2026\tJana Ott-Breitenbacher\tMiete\t851,00\n"
            "03.02.2026\tJana Ott-Breitenbacher\tMiete\t852,00");
}

// A bank's purposes name days, times and parts of the sum: none of them is the booking's amount, which keeps its sign.
// Programs write them as one text, word by word, or all letters with the same step.
TEST(Seitentext, BetraegeImVerwendungszweck) {
  const std::vector<std::string> zwecke{"01.10. - 31.12. 877,13", "12.11 17.42", "Rechnung 3381 212,40 311,50"};
  for (const std::string art : {"text", "words", "step"}) {
    std::string inhalt;
    int y = 700;
    const auto text = [&](int x, const std::string& was) {
      // Amounts, at x 400, are left in one piece; only the texts to the left are cut into words.
      // In the third way the font is Courier, where the steps between letters, digits and blanks
      // are the same and widths give no hint of a word.
      const std::string worte =
          art == "words" && x < 400 ? "[(" + ersetzt(was, " ", ")-278(") + ")] TJ" : "(" + was + ") Tj";
      inhalt += "BT /" + std::string(art == "step" ? "F2" : "F1") + " 10 Tf " + std::to_string(x) + " " +
                std::to_string(y) + " Td " + worte + " ET ";
    };
    for (const std::string& zweck : zwecke) {
      text(50, "12.11.2026");
      text(120, "Lastschrift der Bank");
      text(400, "- 1.523,90");
      for (const std::string& zeile : {std::string("Hof Ost in Kempten"), zweck}) {
        y -= 12;
        text(120, zeile);
      }
      y -= 16;
    }
    const auto dokument = abwarten(PdfDocument::openData(
        testPdf({{inhalt, "/MediaBox [0 0 600 800] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>"})));
    const std::string kopiert = zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
    for (const std::string& zweck : zwecke) EXPECT_NE(kopiert.find(zweck), kopiert.npos) << art << "\n" << kopiert;
    // Cutting at the amount gives one part more than there are amounts. So it occurs once per
    // booking, as a cell of its own, with the sign that was set apart by a blank now joined to it.
    // An amount taken out of a purpose would spoil the count or the line before.
    EXPECT_EQ(geteilt(kopiert, "\t-1.523,90").size(), zwecke.size() + 1) << art << "\n" << kopiert;
  }
}

// Two tables of a price list share their columns, and the texts of the lower one reach across those of the upper one.
TEST(Seitentext, KoepfeUeberLangenTexten) {
  std::string inhalt;
  // The places are the left edges 40, 80, 174, 389 and 522 of both tables together. The texts at
  // 80 run far beyond 174, where the upper table has its second column, and must not be cut there.
  // Round brackets within a PDF string need a backslash, which is not part of the text.
  const auto reihe = [&](int y, const std::vector<std::pair<int, std::string>>& zellen) {
    for (const auto& [x, was] : zellen)
      inhalt += "BT /F1 8.5 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + was + ") Tj ET ";
  };
  reihe(589, {{40, "1.5 eHybrid"}, {174, "110 \\(150\\)"}});
  reihe(563, {{40, "2.0 TSI 4x4"}, {174, "140 \\(190\\)"}, {522, "34.450,00"}});
  reihe(495, {{40, "Code"}, {80, "Ausstattung"}});
  reihe(479, {{40, "PHA"}, {80, "Kupplung, schwenkbar, elektrisch entriegelt"}, {389, "890,00"}});
  reihe(465, {{40, "PW2"}, {80, "Winterpaket: Sitzheizung vorn, Lenkradheizung"}, {389, "620,00"}});
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  // Five columns in all, so rows of the upper table skip the one at 80 and rows of the lower one
  // that at 174, which gives the double tabs.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "1.5 eHybrid\t\t110 (150)\n2.0 TSI 4x4\t\t140 (190)\t\t34.450,00\nCode\tAusstattung\n"
            "PHA\tKupplung, schwenkbar, elektrisch entriegelt\t\t890,00\n"
            "PW2\tWinterpaket: Sitzheizung vorn, Lenkradheizung\t\t620,00");
}

// Text recognition reads columns one by one, and lays each of their lines level.
TEST(Seitentext, ReihenEinesSchiefenScans) {
  for (const double neigung : {-0.012, 0.0, 0.016}) {
    std::string spalten[3], soll;
    const auto text = [&](int spalte, double x, double y, const std::string& was) {
      // Lifts a cell as a whole by the slope at its middle, taking 2.5 points as half the width of
      // a character. With 0.016 the date rises by 1.2 points and the amount by 8.24, so a row
      // drifts apart by 7 of the 12 points to the next one. Comparing heights alone would join the
      // wrong cells.
      spalten[spalte] += "1 0 0 1 " + std::to_string(x) + " " +
                         std::to_string(y + neigung * (x + 2.5 * double(was.size()))) + " Tm (" + was + " ) Tj ";
    };
    for (int i = 0; i < 6; ++i) {
      const std::string nr = std::to_string(i + 1);
      const double y = 700 - 12 * i;
      text(0, 60, y, "0" + nr + ".11.");
      text(1, 120, y, "Gutschrift Ada Lovelace");
      text(2, 500, y, "1" + nr + "8,30");
      soll += (i > 0 ? "\n0" : "0") + nr + ".11.\tGutschrift Ada Lovelace\t1" + nr + "8,30";
    }
    const auto dokument = abwarten(
        PdfDocument::openData(testPdf({{"BT 3 Tr /F1 10 Tf " + spalten[0] + spalten[1] + spalten[2] + "ET"}})));
    EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll) << neigung;
  }
}

// What a redaction took out of a cell moves no amount into another column or row.
TEST(Seitentext, ZellenMitLoechern) {
  std::string inhalt;
  const auto text = [&](int x, int y, const std::string& was) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + was + ") Tj ET ";
  };
  // Parts of a name have their own x and a distance below the row; a negative one lies above it.
  // Row 3 has lost its middle line: what is left stands 12 points above and below the values and
  // none level with them. Row 4 has two lines around the middle, 6 points off.
  const auto reihe = [&](int y, const std::string& nummer, const std::vector<std::tuple<int, int, std::string>>& name) {
    text(50, y, "WE " + nummer);
    for (const auto& [x, tiefer, teil] : name) text(x, y - tiefer, teil);
    text(320, y, "85" + nummer + ",00");
    text(390, y, "-1" + nummer + ",50");
  };
  reihe(700, "1", {{120, 0, "Familie Breitenbacher-Schulz"}});
  // Of the second half of the name a dash is left, 100 points behind the rest. It must not open a
  // column between names and amounts that the other rows do not have.
  reihe(670, "2", {{120, 0, "Dr. von der"}, {220, 0, "-"}});
  reihe(630, "3", {{120, -12, "Katharina"}, {120, 12, "Ott"}});
  reihe(590, "4", {{120, -6, "Anna"}, {120, 6, "Schulz"}});
  reihe(560, "5", {{120, 0, "Familie Breitenbacher-Schulz"}});
  reihe(530, "6", {{120, 0, "Familie Breitenbacher-Schulz"}});
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "WE 1\tFamilie Breitenbacher-Schulz\t851,00\t-11,50\nWE 2\tDr. von der -\t852,00\t-12,50\n"
            "WE 3\tKatharina Ott\t853,00\t-13,50\nWE 4\tAnna Schulz\t854,00\t-14,50\n"
            "WE 5\tFamilie Breitenbacher-Schulz\t855,00\t-15,50\nWE 6\tFamilie Breitenbacher-Schulz\t856,00\t-16,50");
}

// The first row had one column more than the others: their amounts stood below other headings.
TEST(Seitentext, HinterEinemBalkenGehtDieZelleWeiter) {
  // Read as binary, since a PDF holds bytes that must not be translated as line ends.
  std::ifstream datei(OSTREL_QUELLEN "/tests/dateien/text/geschwaerzte_zelle.pdf", std::ios::binary);
  const auto dokument = abwarten(PdfDocument::openData(std::string(std::istreambuf_iterator<char>(datei), {})));
  const std::string text = zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  // The break right behind the third amount shows that the row ends there, and the start of the
  // next row is part of the search so that a cell moved across would be noticed.
  EXPECT_NE(text.find("Blumenschmuck\t3.120,50\t592,89\t3.713,39\n2\t15.03.2024\t0154\t"), std::string::npos) << text;
}

// The label on the bar of a redaction is written last, and belongs where the name was.
TEST(Seitentext, InitialenAufBalkenStehenInIhrerZeile) {
  // The initials are written last, at 7 points and one point above the baselines 700 and 685, in
  // the gaps between x 50 and 130. They have to be read between the words around them, each in its
  // own line, neither at the end of the text nor as raised notes.
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"BT /F1 12 Tf 50 700 Td (Frau) Tj 80 0 Td (-Huber wohnt hier) Tj -80 -15 Td (neben) Tj 80 0 Td (und ) Tj "
        "0 -15 Td (allein) Tj ET BT /F1 7 Tf 1 0 0 1 100 701 Tm (K.) Tj 1 0 0 1 100 686 Tm (L.) Tj ET"}})));
  EXPECT_EQ(zuUtf8(abwarten(dokument->pages()[0]->loadStructuredText())->fullText),
            "Frau K. -Huber wohnt hier\nneben L. und\nallein");
}

// Spreadsheets write cells of several lines behind all others, also when there is only one.
TEST(Seitentext, EineSpaeteZelle) {
  std::string inhalt;
  const auto text = [&](int x, int y, const std::string& was) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + was + ") Tj ET ";
  };
  // The amounts are made from the height, so the expected text tells which row each came from. The
  // second row lacks its room. Below it 24 points are free instead of 12, and there the second
  // line of the late cell, at 676, finds its place.
  const std::array<std::pair<int, const char*>, 4> reihen{{{700, "Bad"}, {688, ""}, {664, "Flur"}, {652, "Diele"}}};
  for (const auto& [y, raum] : reihen) {
    text(50, y, "Heizung");
    if (*raum) text(120, y, raum);
    text(220, y, std::to_string(y) + ",50");
    text(290, y, "1" + std::to_string(y) + ",25");
  }
  text(120, 688, "Zimmer links");
  text(120, 676, "vom Fenster");
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Heizung\tBad\t700,50\t1700,25\nHeizung\tZimmer links vom Fenster\t688,50\t1688,25\n"
            "Heizung\tFlur\t664,50\t1664,25\nHeizung\tDiele\t652,50\t1652,25");
}

// Most columns of a vote are nearly empty; its totals end at the right of theirs. On the next page it has no headings.
TEST(Seitentext, KreuzeStehenUnterIhremKopf) {
  std::string inhalt;
  int y = 700;
  const auto zelle = [&](double x, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Writes four rows, going down from wherever y stands, so it can follow the headings or begin a
  // page. No row has a cross below "Nein".
  const auto stimmen = [&] {
    for (const auto& [name, kreuz, bemerkung] :
         {std::tuple("Ott", 160, ""), {"Breitenbacher", 160, "Zeugin"}, {"Voss", 245, "befangen"}, {"Lina", 160, ""}}) {
      y -= 13;
      zelle(50, name);
      zelle(kreuz, "x");
      if (*bemerkung) zelle(290, bemerkung);
    }
  };
  const auto kopiert = [&] {
    // Takes the page's content and leaves it empty in one step, so that the next call of stimmen
    // begins a new page.
    const auto dokument = abwarten(PdfDocument::openData(testPdf({{std::exchange(inhalt, {})}})));
    return zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText())));
  };
  zelle(50, "Mitglied"), zelle(160, "Ja"), zelle(200, "Nein"), zelle(245, "Enth."), zelle(290, "Bemerkung");
  stimmen();
  y -= 13;
  // A digit takes 5.56 points, so the totals end at 194.56, 239.56 and 284.56, about 5 points
  // before the next heading begins. They are nearer to that heading than to their own, which
  // starts at 160, 200 or 245.
  zelle(50, "Summe"), zelle(189, "3"), zelle(234, "0"), zelle(279, "1");
  EXPECT_EQ(kopiert(),
            "Mitglied\tJa\tNein\tEnth.\tBemerkung\nOtt\tx\nBreitenbacher\tx\t\t\tZeugin\n"
            "Voss\t\t\tx\tbefangen\nLina\tx\nSumme\t3\t0\t1");
  stimmen();
  // Without headings an unused column cannot be known, so one tab less is expected between the
  // crosses and the remarks than on the page before.
  EXPECT_EQ(kopiert(), "Ott\tx\nBreitenbacher\tx\t\tZeugin\nVoss\t\tx\tbefangen\nLina\tx");
}

// A long row stands nearly as high as a short one above it.
TEST(Seitentext, TabellenAufSchiefenScans) {
  constexpr double NEIGUNG = 0.016;
  std::string inhalt, soll;
  // Each text is turned by the slope and also raised by it, 0.016 times its x. A remark at 300
  // thus begins 4 points higher than the cell at 50 and climbs further along its length, towards
  // the short row 13 points above. Only odd rows have one.
  for (int i = 0; i < 8; ++i) {
    const std::string n = std::to_string(i), bemerkung = i % 2 ? "nach Plan 2026 im Werk 12 gebaut, Halle " + n : "";
    for (const auto& [x, text] : {std::pair(50, "Halle " + n), {150, n + "50,00"}, {300, bemerkung}})
      if (!text.empty())
        inhalt += "BT /F1 10 Tf 1 " + std::to_string(NEIGUNG) + " " + std::to_string(-NEIGUNG) + " 1 " +
                  std::to_string(x) + " " + std::to_string(700 - 13 * i + NEIGUNG * x) + " Tm (" + text + ") Tj ET ";
    soll += (i > 0 ? "\nHalle " : "Halle ") + n + "\t" + n + "50,00" + (i % 2 ? "\t" : "") + bemerkung;
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
}

TEST(Seitentext, BindestricheInUmbrochenenZellen) {
  std::string inhalt;
  const auto zelle = [&](int x, int y, const char* text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Two words broken after a hyphen, with different results: "Vereinba-" loses it, the address
  // keeps it. The word "nord-kai" also stands unbroken within the page. The cell in between has
  // one line and nothing to join.
  const std::array<std::array<const char*, 2>, 3> texte{
      {{"Vereinba-", "rung mit nord-kai"}, {"Lager", ""}, {"ott@nord-", "kai.example"}}};
  int y = 700;
  for (const auto& [erste, zweite] : texte) {
    zelle(50, y, erste);
    if (*zweite) zelle(50, y - 12, zweite);
    zelle(250, y, "850,00");
    zelle(320, y, "1.240,10");
    y -= 30;
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "Vereinbarung mit nord-kai\t850,00\t1.240,10\nLager\t850,00\t1.240,10\n"
            "ott@nord-kai.example\t850,00\t1.240,10");
}

// French and Polish text processors leave a gap there, which runs down through all rows: 1 250,50 was 250,50.
TEST(Seitentext, BetraegeMitLueckenSindEineZelle) {
  std::string inhalt, soll;
  int y = 700;
  const auto zelle = [&](double x, const std::string& text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // The thousands end at 366.64 and the rest begins at 369.42, which leaves 2.78 points, one
  // blank, at the same place in all rows. That looks like the white between two columns. The third
  // row has no thousands, so its cell begins further right than the others.
  for (const auto& [tausender, rest] : {std::pair("1", "250,50"), {"2", "340,00"}, {"", "980,10"}, {"4", "100,00"}}) {
    zelle(50, "Kosten der Wartung");
    // Has two full stops and only two digits at the end, so it must come out with its dots, unlike
    // an amount that may be rewritten.
    zelle(200, "177.418.83");  // no amount
    if (*tausender) zelle(361.08, tausender);
    zelle(369.42, rest);
    soll += std::string(soll.empty() ? "" : "\n") + "Kosten der Wartung\t177.418.83\t" + tausender + rest;
    y -= 14;
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))), soll);
}

// The usual room between the cells of spreadsheets, where texts and amounts fill theirs.
TEST(Seitentext, ZellenAusTabellenkalkulationen) {
  std::string inhalt;
  for (int i = 0; i < 4; ++i) {
    // "877.09" is 30.58 points wide and ends at 80.58; the text begins at 82.3. The 1.72 points
    // between them are less than a blank of this size, yet they part two cells because they recur
    // in each row.
    const std::string y = " " + std::to_string(700 - 12 * i) + " Td (";
    inhalt +=
        "BT /F1 10 Tf 50" + y + "877." + std::to_string(i) + "9) Tj ET BT /F1 10 Tf 82.3" + y + "Miete Laden) Tj ET ";
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{inhalt}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "877.09\tMiete Laden\n877.19\tMiete Laden\n877.29\tMiete Laden\n877.39\tMiete Laden");
}

// Printed once more, rows are one text with gaps between their cells. Blanks of its own elsewhere tell that a wider gap
// is none.
TEST(Seitentext, ValuesWithoutABlankBetweenThem) {
  // Td steps count from the start of the line, not from the end of the text, so each row begins at
  // x 50 again, 14 points lower.
  std::string page = "BT /F1 10 Tf 50 700 Td ";
  // The gap between the two values is 4.5 points, not twice a blank. That it parts cells has to be
  // learned from the real blanks in the names of the same rows.
  for (const char* row : {"(001 Kiel) -3000 (53.521) -450 (30,4)", "(002 Plau) -3000 (35.172) -450 (16,9)",
                          "(003 Kehl) -3000 (44.614) -450 (38,9)", "(004 Hamm) -3000 (72.860) -450 (12,2)"})
    page += "[" + std::string(row) + "] TJ 0 -14 Td ";
  const auto d = abwarten(PdfDocument::openData(testPdf({{page + "ET"}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(d->pages()[0]->loadStructuredText()))),
            "001 Kiel\t53.521\t30,4\n002 Plau\t35.172\t16,9\n003 Kehl\t44.614\t38,9\n004 Hamm\t72.860\t12,2");
  abwarten(d->dispose());
}

// Tight tables leave no more than a blank between two columns, but that in all rows. Crosses and letters in a seating
// plan are no word with spaced letters.
TEST(Seitentext, WhiteThatRunsDownBetweenValues) {
  const auto read = [](const std::vector<std::string>& rows) {
    std::string page = "BT /F1 10 Tf 50 700 Td ";
    for (const std::string& row : rows) page += "[" + row + "] TJ 0 -14 Td ";
    const auto d = abwarten(PdfDocument::openData(testPdf({{page + "ET"}})));
    return zuUtf8(mitTabulatoren(*abwarten(d->pages()[0]->loadStructuredText())));
  };
  // In the heading 2.5 points lie between the columns, less than the 2.78 of a blank, and "Std.
  // dev." has a real blank inside. The rows below have 4.2 points. The heading can be cut at the
  // right place only with their help.
  EXPECT_EQ(read({"(Std. dev.) -250 (Gini)", "(4,673.50) -420 (0.324)", "(5,685.18) -420 (0.485)",
                  "(8,251.79) -420 (0.009)", "(6,654.11) -420 (0.082)", "(7,664.31) -420 (0.328)"}),
            "Std. dev.\tGini\n4,673.50\t0.324\n5,685.18\t0.485\n8,251.79\t0.009\n6,654.11\t0.082\n7,664.31\t0.328");
  // A digit is 5.56 wide and followed by 6.44, which makes steps of 12 points, the same as in the
  // plan below.
  std::vector<std::string> rows{
      "(Reihe) -600 (1) -644 (2) -644 (3) -644 (4) -644 (5) -644 (6) -644 (7) -644 (8) -644 (9)"};
  std::string table = "Reihe\t1\t2\t3\t4\t5\t6\t7\t8\t9";
  for (const char* seats : {"xxRxxxxRx", "xRRRxxxRR", "RxxxxRxxx", "xxxRRxxxx", "xxxxxxxxx"}) {
    rows.emplace_back("(A) -2337 ");
    table += "\nA";
    for (const char* seat = seats; *seat; ++seat) {  // 12 points from one to the next
      // An x is 5 points wide and an R 7.22, so they need different gaps to come to the same step
      // of 12. Evenly spaced single letters look like a word with wide spacing, and each has to
      // stay a cell.
      rows.back() += "(" + std::string(1, *seat) + ") " + (*seat == 'x' ? "-700 " : "-478 ");
      table += "\t" + std::string(1, *seat);
    }
  }
  EXPECT_EQ(read(rows), table);
}

// Ghostscript writes "10,0" and "28" as two texts, in many rows at the same place.
TEST(Seitentext, NumbersInPiecesStayWhole) {
  std::string page;
  // "10,0" is 19.46 points wide, so it ends exactly at 119.46, where "28" begins. The six equal
  // rows make this a line at which two columns could be supposed to meet.
  for (int row = 0; row < 6; ++row)
    page += "BT /F1 10 Tf 1 0 0 1 50 " + std::to_string(700 - 14 * row) +
            " Tm (9,978) Tj ET BT /F1 10 Tf 1 0 0 1 100 " + std::to_string(700 - 14 * row) +
            " Tm (10,0) Tj ET BT /F1 10 Tf 1 0 0 1 119.46 " + std::to_string(700 - 14 * row) + " Tm (28) Tj ET ";
  const std::u16string text = gelesen(testPdf({{page}}));
  EXPECT_EQ(text.find(u"10,0 28"), text.npos) << zuUtf8(text);
  EXPECT_NE(text.find(u"10,028"), text.npos) << zuUtf8(text);
}

// The numbers of a row whose texts take two lines stand alone on one; a postcode in boxes is one number.
TEST(Seitentext, DigitsAloneOnALine) {
  // Gaps of 8.6 to 10.8 points in the first line and 9 in the second are nearly the same, so the
  // width cannot decide. The first has uneven gaps and a number of three digits and stays four
  // values; the second has single digits in even steps and becomes one.
  EXPECT_EQ(gelesen(testPdf({{"BT /F1 10 Tf 50 700 Td [(4) -917 (5) -860 (9) -1082 (180)] TJ "
                              "0 -40 Td [(0) -900 (4) -900 (1) -900 (0) -900 (9)] TJ ET"}})),
            u"4 5 9 180\n04109");
}

// Cairo clips transparent texts to their ink, each piece of a kerned word by itself: "V ertrag".
TEST(Seitentext, ClippedToItsInkIsNoCell) {
  // The V ends at 106.67 and "ertrag" begins at 106.2, drawn together by kerning. Their clips, 100
  // to 107 and 106 to 133, are different boxes, but such tight ones are no frames of cells, and no
  // blank may come between the parts.
  const auto d = abwarten(
      PdfDocument::openData(testPdf({{"q 100 699 7 9 re W n BT /F1 10 Tf 100 700 Td (V) Tj ET Q "
                                      "q 106 697 27 11 re W n BT /F1 10 Tf 106.2 700 Td (ertrag ) Tj ET Q"}})));
  EXPECT_EQ(zuUtf8(abwarten(d->pages()[0]->loadText())->fullText), "Vertrag");
  abwarten(d->dispose());
}

// Columns without white between them: the rows in which a number is shorter tell where they meet. A long number that
// stands in the last column alone is one.
TEST(Seitentext, NumbersOfTouchingColumns) {
  const auto read = [](const std::vector<std::vector<std::string>>& rows, bool asOne) {
    // The right edges are 17 points apart and three digits take 16.68, so 0.32 points are left
    // between two full numbers. Rows with shorter ones leave 5.56 points more for each missing
    // digit.
    constexpr double DIGIT = 5.56, COLUMNS[] = {150, 167, 184};  // right edges, of Helvetica
    std::string page;
    for (size_t r = 0; r < rows.size(); ++r) {
      page += "BT /F1 10 Tf 50 " + std::to_string(700 - 14 * int(r)) + " Td (Punkt) Tj ";
      double from = 50, end = 0;
      std::string line;
      for (size_t c = 0; c < rows[r].size(); ++c) {
        const double x = COLUMNS[c] - DIGIT * double(rows[r][c].size());
        if (rows[r][c].empty()) continue;
        // As one text, a number follows the last by a TJ step. At size 10 a point is 100
        // thousandths, and a negative step moves right, hence end minus x. Otherwise each number
        // gets its own TJ after a Td, which counts from the start of the one before; from
        // remembers that. Empty cells are skipped and leave end as it was.
        if (asOne && !line.empty())
          line += " " + std::to_string((end - x) * 100) + " ";
        else
          line += (line.empty() ? "" : "] TJ ") + std::to_string(x - from) + " 0 Td [", from = x;
        line += "(" + rows[r][c] + ")";
        end = COLUMNS[c];
      }
      page += line + "] TJ ET ";
    }
    const auto d = abwarten(PdfDocument::openData(testPdf({{page}})));
    const std::string text = zuUtf8(mitTabulatoren(*abwarten(d->pages()[0]->loadStructuredText())));
    abwarten(d->dispose());
    return text;
  };
  // The last row has one number in the third column. With 33.36 points it begins at 150.64 and
  // lies over the whole second column, but as nothing stands beside it, it must not be cut where
  // the others are.
  for (const bool asOne : {false, true})
    EXPECT_EQ(read({{"326", "329", "12"},
                    {"13", "26", "118"},
                    {"311", "18", "281"},
                    {"281", "282", "97"},
                    {"95", "31", "304"},
                    {"400", "51", "33"},
                    {"", "", "123456"}},
                   asOne),
              "Punkt\t326\t329\t12\nPunkt\t13\t26\t118\nPunkt\t311\t18\t281\nPunkt\t281\t282\t97\n"
              "Punkt\t95\t31\t304\nPunkt\t400\t51\t33\nPunkt\t\t\t123456")
        << asOne;
}

// Where all rows nearly touch, a little white at one place is more than there is within numbers; thousands have some,
// too.
TEST(Seitentext, WhiteWithinNumbersPartsColumns) {
  // The first number ends at 150 in all rows and the second follows after white thousandths, so
  // the gap runs straight down the page. The raw text is compared, with "\r\n" between the lines.
  const auto read = [](const std::vector<std::pair<std::string, std::string>>& rows, int white) {
    std::string page;
    for (size_t r = 0; r < rows.size(); ++r)
      page += "BT /F1 10 Tf " + std::to_string(150 - 5.56 * double(rows[r].first.size())) + " " +
              std::to_string(700 - 14 * int(r)) + " Td [(" + rows[r].first + ") -" + std::to_string(white) + " (" +
              rows[r].second + ")] TJ ET ";
    const auto d = abwarten(PdfDocument::openData(testPdf({{page}})));
    const std::string text = zuUtf8(abwarten(d->pages()[0]->loadText())->fullText);
    abwarten(d->dispose());
    return text;
  };
  // Just 0.4 points of white part the numbers here: "18" and "28,00" cannot be one, as two digits
  // make no group of thousands. Below, three digits follow and the gap has 1.2 points, yet it is
  // read as the one between thousands, and the pieces are joined.
  EXPECT_EQ(read({{"18", "28,00"}, {"6", "30,00"}, {"10", "38,00"}, {"5", "34,50"}}, 40),
            "18 28,00\r\n6 30,00\r\n10 38,00\r\n5 34,50");
  EXPECT_EQ(read({{"18", "280,00"}, {"6", "300,00"}, {"10", "380,00"}, {"5", "345,00"}}, 120),
            "18280,00\r\n6300,00\r\n10380,00\r\n5345,00");
}

// A cell that is too narrow has a frame, and the next one begins right behind it.
TEST(Seitentext, ZuSchmaleZellenEndenAnIhremRahmen) {
  // "re W n" clips to a rectangle without painting it, and that is the frame of the first cell, 50
  // to 138. The second cell begins half a point behind it. The two last texts share one frame, and
  // "Strom" ends at 277.67, where "preis" begins, so these are one word.
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{"q 50 90 88 20 re W n BT /F1 10 Tf 51 99 Td (DE893704004405) Tj ET Q "
                "BT /F1 10 Tf 138.5 99 Td (0341 5551234) Tj ET "
                "q 250 90 300 20 re W n BT /F1 10 Tf 251 99 Td (Strom) Tj ET Q q 250 90 300 20 re W n "
                "BT /F1 10 Tf 277.7 99 Td (preis) Tj ET Q"}})));
  EXPECT_EQ(zuUtf8(abwarten(dokument->pages()[0]->loadStructuredText())->fullText),
            "DE893704004405 0341 5551234 Strompreis");
}

// PDFium takes such codes for Korean.
TEST(Seitentext, KyrillischInUtf8) {
  // The codes are two bytes long and hold the UTF-8 form of each letter: D0 9F is U+041F, П. Taken
  // as a character by itself, D09F lies among the Korean syllables. The font has no map that would
  // say so, and the bytes alone have to tell.
  EXPECT_EQ(gelesen(testPdf(
                {{"BT /F2 10 Tf 50 50 Td <D09FD180D0B8D0B2D0B5D182> Tj ET",
                  "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
                {"<< /Type /Font /Subtype /Type0 /BaseFont /Eigene /Encoding /Identity-H /DescendantFonts [7 0 R] >>",
                 "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Eigene /DW 600 /FontDescriptor 8 0 R /CIDSystemInfo "
                 "<< /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>",
                 "<< /Type /FontDescriptor /FontName /Eigene /Flags 4 >>"})),
            u"Привет");
}

// A flattened form: without them nobody can tell what was ticked.
TEST(Seitentext, AusgefuellteKreuzeStehenInIhrerZeile) {
  std::ifstream datei(OSTREL_QUELLEN "/tests/dateien/text/kreuze_writer.pdf", std::ios::binary);
  const std::u16string text = gelesen(Bytes(std::string(std::istreambuf_iterator<char>(datei), {})));
  // The lines are searched with the breaks around them, so a tick that is read as a line of its
  // own, or one at the wrong end, makes the check fail. Choices without a tick have nothing before
  // them.
  for (const std::u16string_view zeile : {u"\nIch beantrage: Auslandssemester X Abschlussarbeit Promotion\n",
                                          u"\nAnlagen: ✔ Zeugnis ✔ Gutachten Lebenslauf\n"})
    EXPECT_NE(text.find(zeile), text.npos) << zuUtf8(text);
}

// Lists and questionnaires of office programs: pasted elsewhere, each sign was the same empty box.
TEST(Seitentext, ZeichenAusSymbolschriften) {
  // The map leads to codes of the private use area, as symbol fonts have them, which mean nothing
  // outside their font. They have to become common characters with the same picture: a bullet, a
  // ticked box and an empty one.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <41> <F0B7> <42> <F0FE> <43> <F0A8> "
      "endbfchar endcmap";
  const auto dokument = abwarten(PdfDocument::openData(
      testPdf({{"BT /F2 10 Tf 50 150 Td (A) Tj /F1 10 Tf 18 0 Td (Erster Punkt der Liste) Tj ET "
                "BT /F2 10 Tf 50 130 Td (B) Tj /F1 10 Tf 12 0 Td (ja) Tj /F2 10 Tf 20 0 Td (C) Tj /F1 10 Tf 12 0 Td "
                "(nein) Tj ET",
                "/MediaBox [0 0 200 200] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)})));
  // The text begins 18 points behind the bullet, and yet a blank is expected, not a tab: a sign
  // before a text makes no column.
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "• Erster Punkt der Liste\n☑ ja □ nein");
}

TEST(Seitentext, BeideHaelftenEinesZeichensHabenSeinenKasten) {
  // The A means a character beyond 16 bits, which UTF-16 stores as two halves. The B is not in the
  // map and is read by its own code.
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <41> <D83DDE00> endbfchar endcmap";
  const Bytes pdf =
      testPdf({{"BT /F2 20 Tf 50 50 Td (AB) Tj ET", "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>", strom(karte)});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto roh = abwarten(dokument->pages()[0]->loadText());
  EXPECT_EQ(roh->fullText, u"😀B");
  ASSERT_EQ(roh->charRects.size(), 3u);
  // The text has three units for two glyphs. Both halves need the box of the whole sign, so that
  // boxes stay in step with the text and a selection or a redaction that starts at the second half
  // still finds an area.
  EXPECT_EQ(roh->charRects[0], roh->charRects[1]);
  EXPECT_FALSE(roh->charRects[1].leer());
}

}  // namespace
}  // namespace ostrel
