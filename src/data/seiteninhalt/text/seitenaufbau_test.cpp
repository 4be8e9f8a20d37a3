// Small pages as letters, invoices and articles have them: what belongs together, and what a longer text does to it.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "data/modell/text/schrift_breiten.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "data/seiteninhalt/text/nebenspalten.h"
#include "data/seiteninhalt/text/reihenweiss.h"
#include "data/seiteninhalt/text/seitenspalten.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "grund/datei.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Tests that write small PDF pages as raw content streams, read them back as text objects, change
// one text and check what belongs together and what has moved. The usual path is: seite() or
// testPdf() builds the bytes, texte() and alle() show how lines were grouped, mit() or
// nacheinander() writes a change, and ort() tells where a line stands before and after it.
// Coordinates are PDF points from the bottom left, so whatever goes down gets a smaller unten. A
// Satz becomes one text object in 10 pt, so a test decides on places only and the grouping is what
// is tested. The constants BRIEF and RECHNUNG are shared and never changed; a test that needs a
// variant copies them.
struct Satz {
  int x, y;  // where it begins
  // Goes as it is into a PDF string literal. Letters beyond ASCII are written as octal escapes, so
  // "\\344" is read back as "ä", and a parenthesis without a partner needs a backslash, as in
  // "a\\)".
  std::string text;
};

// davor is written first, so its shapes lie below the sentences and its graphics state still holds
// for them. That is why callers that set a colour usually end with "0 g": otherwise the sentences
// would be painted in it, too.
Bytes seite(const std::vector<Satz>& saetze, const std::string& davor = "") {
  std::string inhalt = davor;
  // BT resets the text matrix, so x and y of a sentence count from the origin of the page and not
  // from the sentence before. Only a "cm" in davor can turn or move them all.
  for (const Satz& s : saetze)
    inhalt += " BT /F1 10 Tf " + std::to_string(s.x) + " " + std::to_string(s.y) + " Td (" + s.text + ") Tj ET";
  // The MediaBox makes the page 400 points wide and high. Tests rely on this when they count
  // pixels from the top as 400 - y or compare a right edge with the paper.
  return testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
}

// Reads the first page only, which is enough as these pages are built one at a time. The document
// is kept in a local until its page has been read.
std::vector<TextObjektInfo> texte(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return abwarten(textObjekteLesen(dokument->pages()[0]));
}

// Joins the texts in the order in which they are read, with "|" between two of them. An
// expectation such as "|Winter|" therefore says that this text is whole and alone, while words
// without a bar between them belong to one text.
std::string alle(const Bytes& pdf) {
  std::vector<std::string> aus;
  for (const TextObjektInfo& t : texte(pdf)) aus.push_back(getrimmt(t.bearbeitungsText()));
  return verbunden(aus, "|");
}

// Stands for a user who opens a text, replaces some words and saves. It takes the first text that
// contains alt, so a word that occurs in several texts changes only in the one that is read first.
InhaltErgebnis mit(const Bytes& pdf, const std::string& alt, const std::string& neu) {
  for (const TextObjektInfo& t : texte(pdf)) {
    // Names the text by the lines, the frame and the words with which it was read. The writer gets
    // the old words along with the new ones and so knows what it has to replace.
    TextAenderung a{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = t.bearbeitungsText()};
    if (a.alt.find(alt) == a.alt.npos) continue;
    // Only a paragraph that is set in the middle, at the right or justified passes its alignment
    // on. Single lines and left-aligned text leave the field at its default.
    if (t.absatz && t.ausrichtung != TextAusrichtung::links) a.ausrichtung = t.ausrichtung;
    // ersetzt() puts in the new words wherever the old ones occur within this text, not only at
    // the first place. A search word that stands twice in one paragraph grows it twice.
    a.neu = ersetzt(a.alt, alt, neu);
    // Key 0 is the first page, and its list holds this one change. The result has the new file in
    // pdf and what the user is told in hinweise, and tests check both.
    return abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
  }
  // ADD_FAILURE records the failure and goes on, so the unchanged page is returned: the checks
  // that follow still have a file to read.
  ADD_FAILURE() << alt << " is not on the page";
  return {pdf};
}

// One change after the other, as a session writes them: all at once, from the page as it was.
Bytes nacheinander(const Bytes& pdf, const std::vector<std::pair<std::string, std::string>>& schritte) {
  // Collects the changes of the session in their order. Inside this function the name hides the
  // function alle().
  std::vector<TextAenderung> alle;
  Bytes aus = pdf;
  for (const auto& [alt, neu] : schritte) {
    // Looks the words up on the page as the steps so far have left it. A later step can therefore
    // name words that an earlier one wrote, and its frame and old text are those of this page in
    // between.
    for (const TextObjektInfo& t : texte(aus)) {
      TextAenderung a{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = t.bearbeitungsText()};
      if (a.alt.find(alt) == a.alt.npos) continue;
      if (t.absatz && t.ausrichtung != TextAusrichtung::links) a.ausrichtung = t.ausrichtung;
      a.neu = ersetzt(a.alt, alt, neu);
      alle.push_back(a);
      // One change per step, as in mit(): the first text that contains the words is taken. A step
      // whose words stand nowhere adds nothing to the list.
      break;
    }
    // Written from the untouched pdf with the whole list so far. After three steps the page has
    // been built once from three changes and not rewritten three times, which is what sets this
    // apart from calling mit() on its own result.
    aus = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, alle}}})).pdf;
  }
  return aus;
}

// A sheet whose cells stand at the foot of their rows. The first lines of row 1007 are at 337.9,
// which is 12.1 below the row at 350 and 11.7 above their own second lines at 326.2. Only these
// 0.4 points tell to which row they belong.
Bytes tabellenblatt() {
  std::string inhalt;
  // Heights here have fractions, which Satz with its whole numbers cannot hold, so the content is
  // put together by hand in the same form as in seite().
  for (const auto& [x, y, text] : std::vector<std::tuple<int, double, const char*>>{{50, 350, "1000"},
                                                                                    {90, 350, "Schlauch"},
                                                                                    {200, 350, "20 Meter"},
                                                                                    {330, 350, "32,50"},
                                                                                    {50, 326.2, "1007"},
                                                                                    {90, 337.9, "M\\344her Modell"},
                                                                                    {90, 326.2, "Komfort"},
                                                                                    {200, 337.9, "mit Fangkorb"},
                                                                                    {200, 326.2, "und Griff"},
                                                                                    {330, 326.2, "38,40"},
                                                                                    {50, 313.4, "1014"},
                                                                                    {90, 313.4, "Astschere"},
                                                                                    {200, 313.4, "bis 3 cm"},
                                                                                    {330, 313.4, "35,90"},
                                                                                    {50, 300.6, "1021"},
                                                                                    {90, 300.6, "Schubkarre"},
                                                                                    {200, 300.6, "Luftreifen"},
                                                                                    {330, 300.6, "33,80"}})
    inhalt += " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET";
  return testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
}

// Where the line with this text stands.
PdfRechteck ort(const Bytes& pdf, const std::string& text) {
  // The rectangle is that of the whole line that contains the text. Its links is where the line
  // begins, even if the word that was looked for stands at its end, and several tests use this to
  // ask where a new line starts.
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0])))
    if (z.text.find(text) != z.text.npos) return z.rechteck;
  // Records the failure and returns a default rectangle, so comparisons that follow will most
  // likely fail as well. The first message is the one to read.
  ADD_FAILURE() << text << " is not on the page";
  return {};
}

// The address lines and those of the paragraph are all 12 points apart, so distance cannot tell
// that the first three stand alone. Gaps of 36, 20 and 24 points part the address, the paragraph,
// the greeting and the name.
const std::vector<Satz> BRIEF{{50, 360, "Frau Meier"},
                              {50, 348, "Ahornweg 12"},
                              {50, 336, "80331 Berlin"},
                              {50, 300, "vielen Dank f\\374r Ihre Anfrage und das freundliche"},
                              {50, 288, "Gespr\\344ch am vergangenen Dienstag in Ihrem Haus. Wir"},
                              {50, 276, "melden uns bald bei Ihnen."},
                              {50, 256, "Mit freundlichen Gr\\374\\337en"},
                              {50, 232, "Johannes Holzmann"}};

// Five rows of three cells, 16 points apart. The amounts end at nearly the same place: "389,00"
// begins at 307 and is 30.6 wide, "12,90" begins at 312 and is 25 wide, so both end between 337
// and 338. Tests on right-aligned columns use that.
const std::vector<Satz> RECHNUNG{
    {50, 360, "Posten"},       {200, 360, "Menge"},     {318, 360, "Preis"},        {50, 344, "Schrank mit T\\374ren"},
    {200, 344, "6 St\\374ck"}, {307, 344, "389,00"},    {50, 328, "Arbeitsplatte"}, {200, 328, "1 St\\374ck"},
    {307, 328, "780,00"},      {50, 312, "Griffe"},     {200, 312, "9 St\\374ck"},  {312, 312, "12,90"},
    {50, 296, "Montage"},      {200, 296, "2 Stunden"}, {312, 296, "58,00"}};

// Words stretched to this width by jumps between them, as drawing programs write justified text.
std::string gestreckt(int x, int y, double breite, const std::vector<std::string>& worte) {
  // Starts with the full width and takes off each word, so that what remains is the white of the
  // line. It is shared out evenly over the gaps, which is why at least two words are needed: with
  // one there would be a division by zero.
  double luecke = breite;
  for (const std::string& wort : worte) luecke -= 10 * standardTextBreite(wort, false, "helvetica");
  luecke /= double(worte.size() - 1);
  std::string aus;
  // Numbers in a TJ array are thousandths of the font size and move to the left when positive. At
  // 10 pt one point is 100 units, so a gap of 36.6 points is written as -3660.
  for (const std::string& wort : worte) aus += (aus.empty() ? "(" : std::to_string(-100 * luecke) + " (") + wort + ") ";
  return " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td [" + aus + "] TJ ET";
}

// Its number was read as a blank before the comma, and each change of the paragraph wrote one there.
TEST(Seitenaufbau, FussnotenStehenVorDemKomma) {
  // The 3 is set in 6 pt and raised by 4 points with Ts. The comma follows in a string of its own
  // with no blank before it, so a blank in the text that is read could only come from the number.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 350 Td (Sie fuhren nach Gotland) Tj /F1 6 Tf 4 Ts (3) Tj /F1 10 Tf 0 Ts "
                "(, nach Livland und bis nach) Tj 0 -12 Td (Nowgorod, wo sie Speicher hatten.) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  // Both searches end at the same place only if the comma follows the word directly. With a blank
  // for the number the text would read "Gotland ,", the first search would find nothing and the
  // two would differ.
  EXPECT_EQ(alle(pdf).find("Gotland,"), alle(pdf).find("Gotland")) << alle(pdf);
  const Bytes neu = mit(pdf, "Gotland", "Bergen").pdf;
  const auto dokument = abwarten(PdfDocument::openData(neu));
  // Looks at all characters of the new file and not at the text that is edited. There the raised
  // number has to stand behind the new word and before the comma, though the user never saw it
  // while typing.
  EXPECT_NE(zuUtf8(abwarten(dokument->pages()[0]->loadText())->fullText).find("Bergen3, nach"), std::string::npos);
}

// They stood in the middle of a name that got longer: "Pröll³mann".
TEST(Seitenaufbau, FussnotenStehenHinterDemGanzenWort) {
  // The number can be followed by a comma or by a blank. In the second case nothing but white
  // parts it from the next word.
  for (const std::string danach : {", nach", " nach"}) {
    const Bytes pdf =
        testPdf({{"BT /F1 10 Tf 50 350 Td (Es reisten Anna Ahrens) Tj /F1 6 Tf 4 Ts (3) Tj /F1 10 Tf 0 Ts (" + danach +
                      " Livland und bis nach) Tj 0 -12 Td (Nowgorod, wo sie Speicher hatten.) Tj ET",
                  "/MediaBox [0 0 400 400]"}});
    // One name grows as a single word, the other one has a hyphen in it. A number that was put
    // back behind a count of letters or behind the first part of the word would end up inside
    // "Ahrens-Petersen".
    for (const std::string neu : {"Ahrensburg", "Ahrens-Petersen"}) {
      const auto dokument = abwarten(PdfDocument::openData(mit(pdf, "Ahrens", neu).pdf));
      const std::string text = zuUtf8(abwarten(dokument->pages()[0]->loadText())->fullText);
      EXPECT_NE(text.find(neu + "3" + danach), std::string::npos) << text;
    }
  }
}

// It went with the first word.
TEST(Seitenaufbau, DieNummerDerFussnoteBleibtVorIhr) {
  // The 7 is 6 pt high and begins at 50. It is about 3.3 wide, so it ends just before the words at
  // 53.6, and its baseline is 3.6 above theirs: it is close enough to be taken for a part of the
  // first word.
  const Bytes pdf = testPdf({{"BT /F1 6 Tf 50 33.6 Td (7) Tj ET BT /F1 8 Tf 53.6 30 Td (Beschluss vom 4. Mai) Tj ET",
                              "/MediaBox [0 0 400 400]"}});
  // The three words are longer, shorter and in Cyrillic. The last one needs letters that the Latin
  // font of the page does not have, so it has to be written in another font and still leave the
  // number alone.
  for (const std::string neu : {"Entscheidung", "Antrag", "Решение"}) {
    const Bytes danach = mit(pdf, "Beschluss", neu).pdf;
    // The number may not move at all, and the new first word has to begin where the old one did.
    // So the number was neither dragged along nor replaced.
    EXPECT_NEAR(ort(danach, "7").links, ort(pdf, "7").links, 0.1) << alle(danach);
    EXPECT_NEAR(ort(danach, neu + " vom").links, ort(pdf, "Beschluss").links, 0.5) << alle(danach);
  }
}

// Its last word stood in the middle of the paragraph.
TEST(Seitenaufbau, DieBildunterschriftBleibtNebenDemAbsatz) {
  const std::string daneben = "wer bei uns mitfahren will, ruft bis";
  // The caption begins 8 points behind the end of the middle line. That is hardly more than the
  // white between two words of a stretched line, which makes it look like the rest of that line.
  const double links = 40 + 10 * standardTextBreite(daneben, false, "helvetica") + 8;
  // The middle line is at 338, so the caption stands once 2 points below and once 2 points above
  // it. Neither case is exactly level, and both are near enough to be confused with it.
  for (const int y : {336, 340}) {
    const Bytes pdf = seite(
        {{40, 350, "Am Sonntag geht es an den See, und"},
         {40, 338, daneben},
         {40, 326, "zum Freitag an und sagt, wie viele Kinder er mitbringt und ob er ein Rad braucht."}},
        "BT /F1 8 Tf " + std::to_string(links) + " " + std::to_string(y) + " Td (Turnen im Mai, Foto: Rieger) Tj ET");
    const Bytes neu = mit(pdf, "Mai", "September").pdf;
    // Looks where the line with the last word of the caption begins. Had the word gone into the
    // paragraph, its line would begin at 40 and not beside the paragraph.
    EXPECT_GT(ort(neu, "Rieger").links, links - 1) << y;
    // Allows for one line of 12 points. The paragraph did not change, so it must not be pushed
    // away by more than that.
    EXPECT_NEAR(ort(neu, "Freitag").unten, ort(pdf, "Freitag").unten, 12) << y;
  }
}

// Typing a break behind the page number of an entry makes a new line below it. That line has to
// begin at the left margin of 50 and not below the number, while the number itself keeps its right
// end.
TEST(Seitenaufbau, UnterEinemEintragStehtDerNaechste) {
  const Bytes pdf = seite({{50, 350, "Anmerkungen ........................................ 192"},
                           {50, 338, "Register ................................................ 209"}});
  const Bytes neu = mit(pdf, "209", "209\nDank").pdf;
  EXPECT_NEAR(ort(neu, "209").rechts, ort(pdf, "209").rechts, 1);
  EXPECT_NEAR(ort(neu, "Dank").links, 50, 1);
}

// In contents that TeX has set, the dots stand apart, but not the letters of the words before them.
TEST(Seitenaufbau, WoerterVorFuehrungspunkten) {
  // The jump of 3.33 points between the words is somewhat more than a blank, and the dots follow
  // each other at 5 points. In the file both look alike: a string, then a jump.
  std::string inhalt = "BT /F1 10 Tf 50 350 Td [(Ein) -333 (Brief) -253";
  for (int i = 0; i < 25; ++i) inhalt += " (.) -500";
  // The page number comes last in the same array behind a jump of its own. Longer words must
  // therefore be paid for by the dots, or the number would move.
  const Bytes pdf = testPdf({{inhalt + " -860 (5)] TJ ET", "/MediaBox [0 0 400 400]"}});
  EXPECT_TRUE(alle(pdf).starts_with("Ein Brief")) << alle(pdf);
  const InhaltErgebnis neu = mit(pdf, "Brief", "langer Brief");
  // No hint means that the words found room. The check below asks for a dot right behind the new
  // words: some of them have to be left.
  EXPECT_TRUE(neu.hinweise.empty());
  EXPECT_TRUE(alle(neu.pdf).starts_with("Ein langer Brief .")) << alle(neu.pdf);
  EXPECT_NEAR(ort(neu.pdf, "5").rechts, ort(pdf, "5").rechts, 1);
}

// TeX lowers the mark that opens a quotation, which is an object of its own: it goes with its words, at the beginning
// of a paragraph, too.
TEST(Seitenaufbau, TiefeAnfuehrungszeichen) {
  // Goes down by 5.9, shows the mark and comes back up 3.4 further to the right, where the words
  // begin. The font has the high form of the mark here, and only its low place makes it an opening
  // one.
  const std::string auf = " 0 -5.9 Td (\\224) Tj 3.4 5.9 Td ";
  // The jumps add up so that the second line starts at the margin again: 40 + 3.4 + 181.5 + 3.4 -
  // 188.3 = 40. Whoever changes one of these numbers has to change the jump back as well.
  const Bytes pdf = testPdf(
      {{"BT /F1 10 Tf 40 200 Td" + auf + "(Sie kommen heute recht sp\\344t\\223, sagte er.) Tj 181.5 0 Td" + auf +
            "(Oder) Tj -188.3 -12 Td (fr\\374h.\\223 Dann ging er wieder an seine Arbeit im Lager) Tj 0 -12 Td "
            "(und sah nicht mehr auf.) Tj ET",
        "/MediaBox [0 0 280 300]"}});
  // An assertion, as the checks below look at one text. If the low marks were lines of their own,
  // the paragraph would fall apart here already.
  ASSERT_EQ(texte(pdf).size(), 1U) << alle(pdf);
  // The lowered mark is expected to be read as "„". Its place decides, because the same code on
  // the normal height would be a closing mark.
  EXPECT_TRUE(alle(pdf).starts_with("„Sie kommen heute")) << alle(pdf);
  EXPECT_NE(alle(pdf).find("sagte er. „Oder früh.“ Dann"), std::string::npos) << alle(pdf);
  const Bytes neu = mit(pdf, "heute", "heute wieder").pdf;
  EXPECT_NE(alle(neu).find("„Sie kommen heute wieder recht spät“, sagte er. „Oder früh.“"), std::string::npos)
      << alle(neu);
}

// The heading stood beside the text, and the table went down alone.
TEST(Seitenaufbau, EineTabelleGehtNichtOhneIhreUeberschrift) {
  // Two lines of text stand on the right at 360 and 348, the heading in bold on the left at 322.
  // The heading is not below the text in its own column, which is why it could be left behind.
  std::string inhalt =
      "BT /F1 10 Tf 200 360 Td 12 TL (Trainer und Spieler danken allen) Tj T* (Helfern am Grill.) Tj ET "
      "BT /F2 12 Tf 50 322 Td (Tabelle) Tj ET 0.5 w ";
  // Three rules across and three down make a table of two rows between 310 and 278. Its columns
  // meet at 200, so the right one lies below the text that grows.
  for (const int y : {310, 294, 278}) inhalt += "50 " + std::to_string(y) + " m 350 " + std::to_string(y) + " l S ";
  for (const int x : {50, 200, 350}) inhalt += std::to_string(x) + " 310 m " + std::to_string(x) + " 278 l S ";
  for (const auto& [y, name] : {std::pair(298, "Neudorf"), {282, "Harsum"}})
    inhalt += "BT /F1 10 Tf 54 " + std::to_string(y) + " Td (" + name + ") Tj 150 0 Td (12) Tj ET ";
  // The bold font is the first object that is passed along, and those are numbered from 6 in a
  // file of one page. Hence "/F2 6 0 R" in the resources.
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  // Five lines for one word make the text four lines longer. From 348 they would reach down to
  // 300, which is inside of the table that begins at 310, so the table has to give way.
  const Bytes neu = mit(pdf, "Grill.", "Grill und\nbeim Kuchen,\nbeim Aufbau,\nbeim Abbau\nund an der Kasse.").pdf;
  // Positive when the text went down. The two checks after it ask first whether the table moved at
  // all and then whether the heading moved as far.
  const auto weg = [&](const char* text) { return ort(pdf, text).unten - ort(neu, text).unten; };
  EXPECT_GT(weg("Neudorf"), 10);
  EXPECT_NEAR(weg("Tabelle"), weg("Neudorf"), 0.5);
}

// The longest entries of an index had no room for the next name either, and ran into each other when a word grew.
TEST(Seitenaufbau, EintraegeEinesRegistersSindEigeneTexte) {
  // Entries begin at 50 and go on at 61. All lines are 12 points apart, so nothing but this indent
  // tells where one entry ends and the next begins.
  const Bytes pdf = seite({{50, 360, "Carstens, Otto 9, 11, 73, 76,"},
                           {61, 348, "116 f., 119 f."},
                           {50, 336, "Ingwersen, Claus 241 f., 276 f."},
                           {50, 324, "Jessen, Claus 158, 215, 249 f."},
                           {50, 312, "Jessen, Hinrich 182, 264"},
                           {50, 300, "Lorenzen, Hinrich 149, 185,"},
                           {61, 288, "187 f."},
                           {50, 276, "Matthiesen, Hinrich 81, 274,"},
                           {61, 264, "280"}});
  // Lines that begin at 61 are joined to the one above them, those at 50 start a text. "Jessen,
  // Claus" and "Jessen, Hinrich" stay apart, although nothing but a full stop ends the first one.
  EXPECT_EQ(alle(pdf),
            "Carstens, Otto 9, 11, 73, 76, 116 f., 119 f.|Ingwersen, Claus 241 f., 276 f.|Jessen, Claus 158, 215, 249 "
            "f.|Jessen, Hinrich 182, 264|Lorenzen, Hinrich 149, 185, 187 f.|Matthiesen, Hinrich 81, 274, 280");
  // The entry had one line and now needs more. The line that holds "249" has to begin at 61 like
  // the second lines of its neighbours, which the entry itself gave no example of.
  EXPECT_NEAR(
      ort(mit(pdf, "Jessen, Claus", "Jessen, Claus, Kapit\u00E4n und Reeder aus Husum, seit 1871 in Hamburg").pdf,
          "249")
          .links,
      61, 2);
}

// Its lines are short beside those of the text above, but their words are divided.
TEST(Seitenaufbau, EintraegeEinesGlossarsOeffnenSichGanz) {
  // The lines of the first paragraph are much longer than those of the glossary. Measured by them
  // each entry would seem to have ended early, as if its writer had broken the line on purpose.
  const Bytes pdf = seite({{50, 360, "Die Zelle ist die kleinste Einheit des Lebens, sagt das Lehrbuch"},
                           {50, 348, "der siebten Klasse, und alle Lebewesen bestehen aus Zellen."},
                           {50, 320, "Chloroplast Blattgr\\374nkorn mit Fotosyn-"},
                           {61, 308, "these"},
                           {50, 296, "Einzeller Lebewesen aus einer Zelle be-"},
                           {61, 284, "stehend"},
                           {50, 272, "Gewebe Verband von Zellen"}});
  // The hyphens at the ends are gone where the words are put together: "Fotosyn-" and "these"
  // become "Fotosynthese". The text is cut at the first entry, so the paragraph above does not
  // matter here.
  EXPECT_EQ(
      alle(pdf).substr(alle(pdf).find("Chloroplast")),
      "Chloroplast Blattgrünkorn mit Fotosynthese|Einzeller Lebewesen aus einer Zelle bestehend|Gewebe Verband von "
      "Zellen");
}

// Two columns of an index have eight lines each at exactly the same heights, from 360 down to 276,
// as the rows of a table would. An entry that grows on the left must still move only what is below
// it on the left.
TEST(Seitenaufbau, DieSpaltenEinesRegistersSindKeineTabelle) {
  std::vector<Satz> saetze;
  // A blank at the beginning marks a line that goes on with the entry above. The loop below turns
  // it into an indent and takes the blank away.
  const std::array<std::vector<const char*>, 2> spalten{
      {{"Ahlers, Emil 23 f., 247, 280", "Carstens, Otto 9, 11, 73, 76,", " 116 f., 119 f.", "Ebsen, Claus 38, 99, 103,",
        " 255 f.", "Gosch, Johann 49, 85", "Lorenzen, Hinrich 149, 185,", " 187 f."},
       {"Matthiesen, Hinrich 81, 274,", " 280", "Nissen, Marta 23, 90 f.", "Oldsen, Anna 221",
        "Paulsen, Otto 67, 218 f.,", " 289 f.", "Rickmers, Otto 175, 297", "Zander, Johann 226, 308"}}};
  for (int s = 0; s < 2; ++s)
    for (int i = 0; i < 8; ++i) {
      const std::string text = spalten.at(size_t(s))[size_t(i)];
      // Used as a number as well: true adds 11 points to the indent and skips one character, false
      // does neither.
      const bool weiter = text[0] == ' ';
      saetze.push_back({50 + 170 * s + 11 * weiter, 360 - 12 * i, text.substr(weiter)});
    }
  // Changes the very first entry, so everything below it in its column has to go down by at least
  // a line.
  const Bytes pdf = seite(saetze), neu = mit(pdf, "Ahlers, Emil", "Ahlers-Brodersen, Emil (Kapit\u00E4n)").pdf;
  EXPECT_LT(ort(neu, "Gosch").unten, ort(pdf, "Gosch").unten - 5);
  // "Paulsen" stands at the same height as a line on the left that has moved. It stays, which it
  // would not do as a cell of the same row.
  EXPECT_NEAR(ort(neu, "Paulsen").unten, ort(pdf, "Paulsen").unten, 0.1);
}

// Their gaps are wide, and by chance some stand below each other.
TEST(Seitenaufbau, SchmalerBlocksatzIstKeineTabelle) {
  // All full lines are stretched to 170 points. "Kommen 12 Personen," has only about 96.7 points
  // of letters, so its two gaps are some 36.6 wide each, more than many tables have between their
  // columns.
  const Bytes pdf = seite(
      {}, gestreckt(50, 300, 170, {"Romane,", "Krimis,", "Kinderlieder", "und"}) +
              gestreckt(50, 288, 170, {"Spiele", "ab", "1", "Euro", "das", "Pfund.", "Der"}) +
              gestreckt(50, 276, 170, {"Verein", "verkauft", "Kaffee", "und"}) +
              " BT /F1 10 Tf 50 264 Td (Kuchen.) Tj ET" +
              gestreckt(50, 240, 170, {"Der", "Saal", "hat", "Platz", "im", "Keller", "am", "Tor."}) +
              gestreckt(50, 228, 170, {"Kommen", "12", "Personen,"}) + " BT /F1 10 Tf 50 216 Td (reicht er.) Tj ET");
  // Two paragraphs are expected, each in one piece. A gap that was taken for the edge of a column
  // would put a bar into one of the two sentences that are looked for.
  const std::string text = alle(pdf);
  EXPECT_NE(text.find("Romane, Krimis, Kinderlieder und Spiele ab 1 Euro das Pfund. Der Verein verkauft Kaffee und "
                      "Kuchen."),
            text.npos)
      << text;
  EXPECT_NE(text.find("am Tor. Kommen 12 Personen, reicht er."), text.npos) << text;
}

// Justified as browsers write it, each letter by itself.
Bytes buchstabenweise(const std::vector<std::string>& zeilen, double breite) {
  // Writes one string for each letter with a matrix of its own, so the file has no words and no
  // lines, only places. An empty entry writes nothing and leaves a gap of one line.
  std::string inhalt = "BT /F1 10 Tf";
  int y = 300;
  for (const std::string& zeile : zeilen) {
    // Counts the blanks of this line, which share what is left of the width. All lines are
    // stretched, also the last one of a paragraph, so the caller has to choose lines that are
    // nearly full.
    const auto luecken = std::ranges::count(zeile, ' ');
    double x = 40;
    for (const char c : zeile) {
      inhalt += " 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + c + ") Tj";
      x += 10 * standardTextBreite(std::string(1, c), false, "helvetica");
      // A blank takes its own width and its share of the rest. A line without blanks never gets
      // here, so there is no division by zero, and it simply stays shorter than the width.
      if (c == ' ') x += (breite - 10 * standardTextBreite(zeile, false, "helvetica")) / double(luecken);
    }
    y -= 12;
  }
  return testPdf({{inhalt + " ET", "/MediaBox [0 0 400 400]"}});
}

// The last word of a line was a column of its own, and stayed where it was when a longer name pushed the words before
// it into the next line: behind a telephone number, and where others end far behind what stands before them.
TEST(Seitenaufbau, LetzteWorteImBlocksatzSindKeineSpalte) {
  // The telephone number in the second line ends with a wide gap before "E-Mail", and the empty
  // line parts the second paragraph. That one gives more lines to compare the gaps with.
  const std::string nummer = alle(buchstabenweise(
      {"21 Uhr. Auskunft gibt Jana Peters,", "Telefon 0456 78123, E-Mail", "jana.peters@eintracht-", "halden.example.",
       "", "Unsere E-Jugend hat beim Turnier", "in Dornfeld den dritten Platz", "erreicht. Sechs Spiele, vier Siege,",
       "ein Unentschieden und nur eine", "Niederlage: So gut waren die"},
      155));
  EXPECT_NE(nummer.find("gibt Jana Peters, Telefon 0456 78123, E-Mail jana.peters@eintracht-"), nummer.npos) << nummer;
  // At 112 points the last words of the lines often stand far behind those before them. "22" is
  // such a word: the sentence has to run on through it into the next line.
  const std::string ende = alle(buchstabenweise(
      {"Bitte kommt am Oktober", "fuhr Jana Peters mit 22", "Kindern nach", "Wiesental. Der", "Vorstand dankt allen"},
      112));
  EXPECT_NE(ende.find("Oktober fuhr Jana Peters mit 22"), ende.npos) << ende;
  // Here dates with blanks of their own stand in the narrow lines, and one paragraph begins twice
  // with the same words. The numbers "21. 12." and "6. 1." must not be read as cells.
  const std::string tage =
      alle(buchstabenweise({"Das Vereinsheim bleibt", "vom 21. 12. bis 6. 1.", "geschlossen. Jana Peters",
                            "warf 8 Tore, davon 3 vom", "Punkt. Die Halle ist offen", "", "Das Vereinsheim bleibt",
                            "vom 21. 12. bis 6. 1.", "geschlossen. Im Jahr 2025"},
                           116));
  EXPECT_NE(tage.find("bleibt vom 21. 12. bis 6. 1. geschlossen. Jana"), tage.npos) << tage;
}

// Cells of a roster stand as close as words, and centred ones agree at neither end. But the file writes the blanks of
// its texts and has none between two of them, where it is white in all rows; what is too long ends at the edge of its
// cell.
TEST(Seitenaufbau, EngeDienstplaeneHaltenIhreZellen) {
  // The first row has the days, the others the shifts. "F" and "S1" are much narrower than "Mo
  // Di", and all are centred, so in no column do the left or the right ends line up.
  const std::vector<std::vector<std::string>> reihen{{"Mo", "Di", "Mi", "Do", "Fr"},
                                                     {"Mo Di", "Spät", "Mo Di", "Mo Di", "F"},
                                                     {"S1", "Mo Di", "Mo Di", "Nachts", "Mo Di"},
                                                     {"Mo Di", "Mo Di", "Spät", "Mo Di", "Mo Di"},
                                                     {"F", "Nachts", "Nachts", "Mo Di", "S1"}};
  std::string inhalt, erwartet;
  for (size_t i = 0; i < reihen.size(); ++i)
    for (size_t k = 0; k < reihen[i].size(); ++k) {
      // "Mo Di" is 26.1 wide in a cell of 28, so two of them side by side leave 1.9 points, less
      // than the 2.8 of a blank. The distance alone would make words of them.
      constexpr double BREITE = 28;
      const std::string& text = reihen[i][k];
      const double weit = 10 * standardTextBreite(text, false, "helvetica"), links = 50 + BREITE * double(k);
      const std::string rahmen = std::to_string(links) + " 20 " + std::to_string(BREITE) + " 300 re W n ";
      // Only what is wider than 27 is clipped at its cell, as "Nachts" with 31.1 points. For the
      // rest there is no path around the text that could give the cells away.
      inhalt += "q " + (weit > BREITE - 1 ? rahmen : "") + "BT /F1 10 Tf " +
                std::to_string(links + (BREITE - weit) / 2) + " " + std::to_string(300 - 12 * i) + " Td (" + text +
                ") Tj ET Q ";
      // Each entry is a cell of its own, so the expected reading is simply all of them in the
      // order in which they were written.
      erwartet += (erwartet.empty() ? "" : "|") + text;
    }
  // The widths were measured with the real letter, and only then is it replaced by the escape that
  // the page needs. The other way round the escape would be measured as four characters.
  const Bytes pdf = testPdf({{ersetzt(inhalt, "ä", "\\344"), "/MediaBox [0 0 400 400]"}});
  EXPECT_EQ(alle(pdf), erwartet);
  // Wider than its cell, as others of the column: nothing goes down for it.
  const Bytes neu = mit(pdf, "Spät", "Mo Do").pdf;
  // "Mo Do" takes 29.5 points in a cell of 28 and still stays in its line, because "Nachts" in the
  // same column also runs over. Only the first "Spät" changes, since mit() takes the first text
  // that has it.
  EXPECT_TRUE(alle(neu).starts_with("Mo|Di|Mi|Do|Fr|Mo Di|Mo Do|Mo Di|")) << alle(neu);
  EXPECT_NEAR(ort(neu, "S1").unten, ort(pdf, "S1").unten, 0.1);
}

// Programs that print once more end a text anywhere, also in a word. Below a table the white of that may come there.
TEST(Seitenaufbau, WortUnterEinerTabelleBleibtGanz) {
  // Gives the place where a text that starts at 50 ends. The second part of a line begins exactly
  // there, so no white shows that there are two strings.
  const auto ende = [](const char* text) { return 50 + 10 * standardTextBreite(text, false, "helvetica"); };
  const auto zeile = [&](int y, const char* anfang, const std::string& rest) {
    return "BT /F1 10 Tf 50 " + std::to_string(y) + " Td (" + anfang + ") Tj ET BT /F1 10 Tf " +
           std::to_string(ende(anfang)) + " " + std::to_string(y) + " Td (" + rest + ") Tj ET ";
  };
  // Ends in the middle of "Rechnung". Its width also decides where the second column of the table
  // stands, see the loop below.
  const char* anfang = "Ihr Konto steht oben. Fragen zur Rechn";
  std::vector<Satz> saetze;
  // Seven rows from 260 up to 332. The amounts begin 15 points behind the place where the word is
  // cut, so that place lies in the white between the two columns, which is what could tear it.
  for (int y = 260; y < 340; y += 12) {
    saetze.push_back({50, y, "Heu und Stroh"});
    saetze.push_back({int(ende(anfang)) + 15, y, "12,50"});
  }
  // The two lines of the paragraph are at 228 and 216, a little below the lowest row at 260. Each
  // consists of two strings that meet inside of a word or before one.
  const std::string text =
      alle(seite(saetze, zeile(228, "Bitte zahlen Sie den ganzen Betrag in d", "en zwei Wochen danach.") +
                             zeile(216, anfang, "ung beantworten wir gern.")));
  EXPECT_NE(text.find("Betrag in den zwei Wochen danach. Ihr Konto steht oben. Fragen zur Rechnung beantworten"),
            text.npos)
      << text;
}

// … or have jumps instead of blanks in some lines, which were parted like the cells above them.
TEST(Seitenaufbau, DasWeissEinerTabelleEndetVorDemAbsatzDarunter) {
  // Tests the record of white on its own, without a page: rows are added with their left and right
  // ends, then it is asked whether a gap lies between columns at a certain height.
  Reihenweiss weiss;
  // The comma operator adds both cells of a row in one step, 50 to 100 and 150 to 200. So the
  // white from 100 to 150 repeats in all seven rows.
  for (int y = 260; y < 340; y += 12) weiss.dazu(y, 10, 50, 100), weiss.dazu(y, 10, 150, 200);
  // A line from 50 to 300 closes that white at 216. The height 228 lies between it and the last
  // row at 260, which is where the next check asks.
  weiss.dazu(216, 10, 50, 300);
  EXPECT_TRUE(weiss.zwischenSpalten(284, 10, 110, 114)) << "in the table";
  EXPECT_FALSE(weiss.zwischenSpalten(228, 10, 110, 114)) << "in the first line below it";
}

// Exactly on a baseline of the article, and with it as wide as the lines below: a longer word of one moved the other.
TEST(Seitenaufbau, UnterschriftNebenDemArtikel) {
  // The picture of one pixel is stretched to 150 by 60 points from 50 to 200 and from 252 to 312.
  // The caption stands below it at 240.
  std::string inhalt = "q 150 0 0 60 50 252 cm BI /W 1 /H 1 /BPC 8 /CS /G ID \x80 EI Q";
  // Spreads what is left of the width over the blanks with Tw, as justified text does. The text
  // needs at least one blank, or the division has nothing to divide by.
  const auto zeile = [&](int x, int y, double breite, const std::string& text) {
    const double frei = breite - 10 * standardTextBreite(text, false, "helvetica");
    inhalt += " BT /F1 10 Tf " + std::to_string(frei / double(std::ranges::count(text, ' '))) + " Tw " +
              std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET";
  };
  // Six lines go from 300 down to 240, so the last one shares its baseline with the caption. It
  // ends at 212 + 138 = 350, just like the wide lines that follow from 50 over 300 points.
  int y = 300;
  for (const char* text : {"Der Verein hat am Samstag", "sein Fest gefeiert, und viele", "kamen in den Garten, wo es",
                           "Musik gab und viel Kuchen", "von allen Nachbarn und aus", "dem Dorf, bis es dunkel war"})
    zeile(212, std::exchange(y, y - 12), 138, text);
  // These two lines run below the caption and the narrow column alike. Together the caption and
  // the sixth line look like one more line of the same width.
  zeile(50, 228, 300, "und die letzten Leute nach Hause gingen, wie es jedes Jahr ist,");
  zeile(50, 216, 300, "wenn die Kapelle aus dem anderen Dorf noch lange Musik macht,");
  // The bars at both ends let the search find the caption also if it is read first or last.
  const std::string text = "|" + alle(seite({{50, 240, "Die Kapelle spielt auf"}}, inhalt)) + "|";
  EXPECT_NE(text.find("|Die Kapelle spielt auf|"), std::string::npos) << text;
}

// Office programs write a blank and a jump between the words of such a line.
TEST(Seitenaufbau, WeiteLeerzeichenTeilenKeineZeile) {
  // Writes a blank as a string and then a jump. With 653 units the gap is 2.8 + 6.5 = 9.3 points
  // wide, and it is different in each line as the line has to reach the same end.
  const auto zeile = [](int y, int sprung, const std::vector<std::string>& worte) {
    std::string aus;
    for (const std::string& wort : worte)
      aus += (aus.empty() ? "(" : "( ) " + std::to_string(-sprung) + " (") + wort + ") ";
    return " BT /F1 10 Tf 50 " + std::to_string(y) + " Td [" + aus + "] TJ ET";
  };
  // All four lines belong to one sentence. The numbers "3" and "17" stand alone between wide gaps,
  // which is how the cells of a table would look.
  EXPECT_EQ(alle(seite({}, zeile(300, 653, {"Die", "erste", "Mannschaft", "hat", "3", "Tore"}) +
                               zeile(288, 572, {"erzielt.", "Der", "Trainer", "lobte", "die", "17"}) +
                               zeile(276, 611, {"Spieler", "und", "dankte", "allen", "Helfern"}) +
                               " BT /F1 10 Tf 50 264 Td (am Platz.) Tj ET")),
            "Die erste Mannschaft hat 3 Tore erzielt. Der Trainer lobte die 17 Spieler und dankte allen Helfern am "
            "Platz.");
}

// The edge of a cell cuts the first digit, and printing once more writes that by itself.
TEST(Seitenaufbau, AngeschnitteneZahlenBleibenGanz) {
  std::string inhalt;
  // Seven rows, of which the first and the fourth have three digits before the comma. What is
  // written here are the parts that remain without the first digit.
  const std::vector<std::string> zahlen{"46,0", "46,5", "66,5", "29,0", "77,0", "61,0", "88,5"};
  for (size_t i = 0; i < zahlen.size(); ++i) {
    const std::string y = std::to_string(300 - 12 * i);
    // The other cells of a row are one text with jumps of 12 and 9 points, so the row has both
    // kinds of gaps: inside of a string array and between text objects.
    inhalt += " BT /F1 10 Tf 50 " + y + " Td [(Otto K) -1200 (Do Fr) -900 (Mo Di)] TJ ET";
    // The "1" begins at 164.44, which is 170 less the 5.56 points of a digit at 10 pt. It touches
    // the rest of its number, so "146,0" has to be read as one cell.
    if (i == 0 || i == 3) inhalt += " BT /F1 10 Tf 164.44 " + y + " Td (1) Tj ET";
    inhalt += " BT /F1 10 Tf 170 " + y + " Td (" + zahlen[i] + ") Tj ET";
  }
  const std::string text = alle(seite({}, inhalt));
  EXPECT_NE(text.find("|146,0|"), text.npos) << text;
  EXPECT_NE(text.find("|129,0|"), text.npos) << text;
}

// In novels a paragraph of one line is indented like the others: what it gets more begins at the margin.
TEST(Seitenaufbau, EineZeileMitEinzugGehtAmRandWeiter) {
  // The two short paragraphs come first in the file although they stand at the bottom. First lines
  // begin at 62 and are 238 wide, the others begin at 50 and are 250 wide, so all full lines end
  // at 300.
  const Bytes pdf = seite(
      {},
      " BT /F1 10 Tf 50 228 Td (bald nach.) Tj ET BT /F1 10 Tf 62 216 Td (Erz\344hlen Sie mir alles.) Tj ET" +
          gestreckt(62, 300, 238, {"Sie", "antwortete", "nicht.", "Auf", "dem", "Tisch", "lag", "ein", "Brief"}) +
          gestreckt(50, 288, 250, {"von", "gestern,", "und", "darunter", "stand", "klein", "der", "Name", "einer"}) +
          gestreckt(50, 276, 250, {"Frau,", "die", "sie", "nicht", "kannte.", "Es", "war", "still", "im", "Haus."}) +
          gestreckt(62, 264, 238, {"Der", "Bruder", "stand", "auf", "und", "ging", "zum", "Ofen,", "obwohl"}) +
          gestreckt(50, 252, 250, {"es", "warm", "genug", "war.", "Ein", "Wagen", "fuhr", "vorbei,", "und", "man"}) +
          gestreckt(50, 240, 250, {"sah", "ihm", "durch", "das", "Fenster", "nach.", "Dann", "kam", "noch", "einer"}));
  // The speech has one line only, so it has no second line that would show where the margin is.
  // That can only be learned from the paragraphs above.
  const Bytes neu = mit(pdf, "mir alles.", "mir alles, was Sie von ihm wissen, auch das, was niemand glaubt.").pdf;
  EXPECT_NEAR(ort(neu, "Erzählen").links, 62, 1.5);
  EXPECT_NEAR(ort(neu, "glaubt.").links, 50, 1.5);
  // The new line has to be broken at the edge that the justified lines have, 300, and not at the
  // edge of the page.
  EXPECT_LT(ort(neu, "Erzählen").rechts, 301);
}

// What a position of an estimate gets more begins below its words, not below its number.
TEST(Seitenaufbau, PositionenGehenInIhrerSpalteWeiter) {
  // A rectangle without height is stroked as a line. It runs from 48 to 535 and closes the table
  // at the top.
  std::string inhalt = "48 610 487 0 re S ";
  // Also writes empty strings, for rows without a number or a price. Such a text has no letters
  // but is still in the file.
  const auto dazu = [&](int x, int y, const std::string& text) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET ";
  };
  // Seven rows of 14 points go from 600 down to 516. After the loop y is 502, and the rules and
  // the closing paragraph are placed from there.
  int y = 600;
  for (const auto& [nummer, text, preis] : std::vector<std::tuple<const char*, const char*, const char*>>{
           {"1", "Sto\\337f\\344nger vorn, grundiert", "214,90"},
           {"2", "Kotfl\\374gel links aus- und einbauen, Spaltma\\337e", "176,40"},
           {"", "einstellen", ""},
           {"3", "Scheinwerfer links H7", "146,35"},
           {"", "Netto", "537,65"},
           {"", "Umsatzsteuer 19 %", "102,15"},
           {"", "Gesamtbetrag", "639,80"}}) {
    dazu(50, y, nummer);
    dazu(84, y, text);
    dazu(495, y, preis);
    y -= 14;
  }
  // The rules begin at the top line and end 10 points above the next free row. They part the
  // number from the words at 82, which is what tells that the words have a column of their own.
  for (const int x : {48, 82, 300, 535})
    inhalt += std::to_string(x) + " 610 m " + std::to_string(x) + " " + std::to_string(y + 10) + " l S ";
  dazu(50, y - 20, "Dieser Kostenvoranschlag ist vier Wochen g\\374ltig. Teilepreise k\\366nnen sich \\344ndern.");
  dazu(50, y - 34, "Versteckte Sch\\344den, die erst nach der Demontage sichtbar werden, sind nicht enthalten");
  dazu(50, y - 48, "und werden gesondert angeboten.");
  // The third position gets so many words that one line is not enough. The last of them, the one
  // that is looked for, can only be in a new line.
  const Bytes neu = mit(testPdf({{inhalt, "/MediaBox [0 0 595 842]"}}), "H7",
                        "H7 inkl. Leuchtmittel und Einstellung nach Vorschrift des Herstellers")
                        .pdf;
  // The new line has to begin at 84 like the words of the position. The number column begins at
  // 50, and the closing paragraph does, too.
  EXPECT_NEAR(ort(neu, "Herstellers").links, 84, 1.5);
}

// On a poster the date is no part of the line below it, however close their left ends are.
TEST(Seitenaufbau, GrosseZeilenInDerMitteSindEinzelne) {
  std::string inhalt;
  // At 24 pt half a line is 12 times its width in ems, so each line has its middle at 200. The
  // first two begin at about 104 and 96, only 8 points apart at this size.
  for (const auto& [y, text] : std::vector<std::pair<int, std::string>>{
           {300, "Samstag, 13. Juni"}, {257, "ab 14 Uhr am Turm"}, {214, "Eintritt frei"}})
    inhalt += " BT /F1 24 Tf " + std::to_string(200 - 12 * standardTextBreite(text, false, "helvetica")) + " " +
              std::to_string(y) + " Td (" + text + ") Tj ET";
  EXPECT_EQ(alle(seite({}, inhalt)), "Samstag, 13. Juni|ab 14 Uhr am Turm|Eintritt frei");
}

// Beside a drawing they are set narrower, which the file tells of pictures alone.
TEST(Seitenaufbau, BlocksatzNebenEinerZeichnungBleibtEinAbsatz) {
  // Splits the sentence into words and stretches them to the given width, so a paragraph can be
  // written line by line.
  const auto zeile = [](int y, double breite, const char* text) { return gestreckt(50, y, breite, woerter(text)); };
  // The last line of a paragraph is not stretched. Given its own natural width, gestreckt() leaves
  // just an ordinary blank between its words.
  const auto letzte = [&](int y, const char* text) {
    return zeile(y, 10 * standardTextBreite(text, false, "helvetica"), text);
  };
  // The first paragraph is 270 wide, the second 200. It ends at 250 because a triangle stands from
  // 265 to 305 beside it, and that is drawn as a path and not as a picture.
  const std::string text = alle(seite({}, zeile(384, 270, "Das Magnificat in D von Jan Zelenka entstand im") +
                                              zeile(372, 270, "Winter in Dresden. Zwei Trompeten und Pauken") +
                                              zeile(360, 270, "rahmen den ersten Chor nach der alten Handschrift") +
                                              letzte(348, "ein, die Fehler sind berichtigt.") +
                                              zeile(326, 200, "Benjamin Britten schrieb den Hymnus an") +
                                              zeile(314, 200, "Maria mit sechzehn Jahren im Zimmer seines") +
                                              zeile(302, 200, "Internats; ein Chor antwortet auf Latein.") +
                                              zeile(290, 200, "Bitte achten Sie auf die Stille vor dem") +
                                              zeile(278, 200, "Schluss des Konzerts und schalten Sie") +
                                              letzte(266, "Ihre Telefone aus.") + " 265 270 m 305 270 l 285 320 l f"));
  EXPECT_NE(
      text.find("Hymnus an Maria mit sechzehn Jahren im Zimmer seines Internats; ein Chor antwortet auf Latein. "
                "Bitte achten Sie auf die Stille vor dem Schluss des Konzerts und schalten Sie Ihre Telefone aus."),
      text.npos)
      << text;
}

// The first line of an entry reaches out to the left, and its mark stands beside the last one.
TEST(Seitenaufbau, BuecherlistenHabenHaengendeEintraege) {
  // First lines begin at 50, second lines at 70, and the marks at 285 stand level with the last
  // line of their entry. The long first lines run over the place above the marks.
  const std::vector<Satz> liste{{50, 300, "Feld, Karl: G\\344rten am Hang. Planen, bauen und pflegen, mit"},
                                {70, 288, "Verzeichnis der H\\344ndler. Stuttgart"},
                                {285, 288, "Xb 3"},
                                {50, 272, "Berg, Lars: Eis. Krimi"},
                                {285, 272, "BER"},
                                {50, 256, "Abel, Samira: Die B\\344ckerin. Roman. Aus dem Arabischen von"},
                                {70, 244, "Leila Haddad. Berlin"},
                                {285, 244, "ABE"}};
  // Each second line has to join the one above it, and the mark must not come between them. The
  // bar behind "Stuttgart" says that the entry ends before its mark.
  const std::string text = alle(seite(liste));
  EXPECT_NE(text.find("Planen, bauen und pflegen, mit Verzeichnis der Händler. Stuttgart|"), text.npos) << text;
  EXPECT_NE(text.find("Arabischen von Leila Haddad. Berlin|"), text.npos) << text;
  // The entry needs more lines, and the last of them grows past the place of the mark. Both have
  // to find room.
  const Bytes neu = mit(seite(liste), "Stuttgart", "Mit achtzig farbigen Tafeln. Stuttgart und Wien, im Jahr 2025").pdf;
  // Checks that no other line lies on the mark. The mark's rectangle is made smaller by one point
  // first, so lines that only touch it do not count.
  for (const TextZeile& z : abwarten(textZeilenLesen(abwarten(PdfDocument::openData(neu))->pages()[0])))
    if (z.text != "Xb 3") EXPECT_FALSE(z.rechteck.schneidet(ort(neu, "Xb 3").erweitert(-1))) << z.text;
}

// Price tags: the number and the size below a name are one line, however long that gets.
TEST(Seitenaufbau, EtikettenBehaltenIhreZeilen) {
  // Each tag has a name in 11 pt, a number and a size in 7 pt on one line, and a price in 20 pt.
  std::string inhalt;
  const auto wort = [&](int groesse, int x, int y, const std::string& text) {
    inhalt += " BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
              text + ") Tj ET";
  };
  // Two rows of three tags. The tag in the middle of the upper row has another name, so that mit()
  // can find it.
  for (const int y : {360, 280})
    for (const int x : {20, 145, 270}) {
      wort(11, x, y, x == 145 && y == 360 ? "Lakritze" : "Kamillentee");
      // The number is made from the place: 7000 + 145 + 360 = 7505 belongs to the tag that is
      // changed. The checks below search for it.
      wort(7, x, y - 11, "PZN " + std::to_string(7000 + x + y));
      wort(7, x + 85, y - 11, "17 St.");
      wort(20, x + 40, y - 31, "3,15");
    }
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
  const Bytes neu = mit(pdf, "Lakritze", "Lakritze und Weingummi sauer").pdf;
  const PdfRechteck nummer = ort(neu, "PZN 7505");
  // The name now takes two lines, so the number below it has to go down by more than 5 points.
  EXPECT_LT(nummer.unten, ort(pdf, "PZN 7505").unten - 5);
  const auto dokument = abwarten(PdfDocument::openData(neu));
  const auto zeilen = abwarten(textZeilenLesen(dokument->pages()[0]));
  // Exactly one size has to be level with the number that moved. With none it would have been left
  // behind, and with more the neighbours would have gone down as well, which have their own names
  // and need no room.
  EXPECT_EQ(std::ranges::count_if(zeilen,
                                  [&](const TextZeile& z) {
                                    return z.text == "17 St." && std::fabs(z.rechteck.mitte().y - nummer.mitte().y) < 1;
                                  }),
            1);
}

// Colour parts texts that their distance would join: the red date stands 12 points above a black
// line, just as far as the two black lines are apart. The date comes first in the file, too.
TEST(Seitenaufbau, AndereFarbeAndererText) {
  const std::string text = alle(seite({{50, 288, "Lesung mit Jana"}, {50, 276, "im gro\\337en Saal des Hauses"}},
                                      "1 0 0 rg BT /F1 10 Tf 50 300 Td (Dienstag, 2. Juni) Tj ET 0 g"));
  EXPECT_TRUE(text.starts_with("Dienstag, 2. Juni|")) << text;
  // Who hands out a test takes the solutions away, and keeps the questions.
  for (const std::string frage : {"Wie viele Stufen hat der Brand?", "So viele Stufen hat der Brand:"}) {
    // The solution stands right below its question in red. The first question ends with a question
    // mark, the second with a colon, behind which a text usually goes on.
    const std::string loesung = alle(seite({{50, 300, frage}}, "1 0 0 rg BT /F1 10 Tf 50 288 Td (vier) Tj ET 0 g"));
    // The bar behind the question says that it ends there. Only then can the red word be deleted
    // without touching it.
    EXPECT_NE(loesung.find(frage + "|"), std::string::npos) << loesung;
  }
}

// Two lines stand beside a large first letter, on the baseline of the second one, or a little above that.
TEST(Seitenaufbau, NebenEinerInitiale) {
  // 338 is the baseline of the second line, 341 is 3 points above it. At 34 pt the "L" ends at
  // about 59, and the two lines beside it begin at 66.
  for (const int y : {338, 341}) {
    const Bytes pdf = seite({{66, 350, "iebe Gemeinde, das Fest im Pfarrgarten beginnt am"},
                             {66, 338, "Sonntag um zehn, und der Chor singt zur Messe. Die"},
                             {40, 326, "Kinder treffen sich danach mit ihren Eltern am Brunnen,"},
                             {40, 314, "wo es Kuchen gibt."}},
                            "BT /F1 34 Tf 40 " + std::to_string(y) + " Td (L) Tj ET");
    const Bytes neu = mit(pdf, "das Fest", "das gro\u00DFe Fest").pdf;
    // After the change the second line must still begin to the right of the large letter. Lines
    // that have to be broken anew could otherwise start at 40, where the third one does.
    EXPECT_GT(ort(neu, "Sonntag").links, 65) << y;
    // The first word is read without its large letter, "iebe Gemeinde", as that is a text of its
    // own. The lines beside it and those below stay one sentence.
    EXPECT_NE(alle(neu).find("iebe Gemeinde, das gro\u00DFe Fest im Pfarrgarten beginnt am Sonntag um zehn, und der"),
              std::string::npos)
        << alle(neu);
  }
}

// Where people sign, between the greeting and the name or above the blank lines of a contract, stays as much white.
TEST(Seitenaufbau, PlatzFuerDieUnterschriftBleibt) {
  // Both cases begin with this sentence, and the change that makes it longer pushes down what is
  // below.
  const Satz absatz{50, 340, "Ihr Angebot haben wir gestern erhalten und in Ruhe gelesen."};
  // Each case names a text above the place to sign and one below it. "Mieter" is not found in
  // "Vermieterin", as there the letter is a small one, so the search finds the right one.
  const std::tuple<std::vector<Satz>, const char*, const char*> faelle[] = {
      {{absatz, {50, 324, "Mit freundlichen Gr\\374\\337en"}, {50, 284, "Henning Sommer"}, {50, 272, "Rechtsanwalt"}},
       "freundlichen",
       "Henning"},
      {{absatz,
        {50, 324, "Celle, den 4. Mai"},
        {200, 324, "Peine, den 5. Mai"},
        {50, 284, "____________________"},
        {200, 284, "____________________"},
        {50, 262, "Vermieterin"},
        {200, 262, "Mieter"}},
       "Peine",
       "Mieter"}};
  for (const auto& [saetze, oben, unten] : faelle) {
    const Bytes pdf = seite(saetze);
    const Bytes neu = mit(pdf, "gestern", "gestern am späten Nachmittag mit der Post und noch einmal als Fax").pdf;
    // Makes sure that the text above the white did move. Otherwise the next check would hold on a
    // page where nothing happened.
    EXPECT_GT(ort(pdf, oben).unten - ort(neu, oben).unten, 5) << oben;
    // Measures from the text above to the one below. Between 324 and 284 there are 40 points of
    // white, far more than elsewhere, and all of it has to stay.
    const auto weiss = [&](const Bytes& p) { return ort(p, oben).unten - ort(p, unten).unten; };
    EXPECT_NEAR(weiss(neu), weiss(pdf), 0.1) << oben;
  }
}

// In a programme the films stand in coloured boxes, lower than the time beside them.
TEST(Seitenaufbau, ZeitenGehenMitIhrerReihe) {
  // Two rows of boxes, 310 to 350 and 254 to 294. The times stand 5 points higher than the titles
  // in the boxes, so they are not exactly on one line with anything.
  const Bytes pdf = seite({{40, 341, "18.00"},
                           {96, 336, "Mohn"},
                           {96, 322, "Elena, 93 Minuten"},
                           {246, 336, "Tage"},
                           {246, 322, "Tom, 76 Minuten"},
                           {40, 285, "20.15"},
                           {96, 280, "Salz"},
                           {96, 266, "Agnes, 98 Minuten"},
                           {246, 280, "Izmir"},
                           {246, 266, "Selma, 90 Minuten"}},
                          ".9 g 90 310 140 40 re f 240 310 140 40 re f 90 254 140 40 re f 240 254 140 40 re f 0 g");
  // The text in the right box of the first row gets a second line or more. Its box grows, and the
  // second row has to give way.
  const Bytes neu =
      mit(pdf, "Tom, 76 Minuten", "Tom, 76 Minuten, danach ein langes Gespr\u00e4ch mit ihm in der Bar").pdf;
  const auto weg = [&](const char* text) { return ort(pdf, text).unten - ort(neu, text).unten; };
  EXPECT_GT(weg("Salz"), 5);
  // The time has no box of its own. It has to go down as far as the title beside it, although
  // their heights differ by 5 points.
  EXPECT_NEAR(weg("20.15"), weg("Salz"), 0.1);
  // The time of the first row stays, because the row grows downwards and its beginning does not
  // move.
  EXPECT_NEAR(weg("18.00"), 0, 0.1);
}

// The letters of a heading reach out of the bar on which they stand: white on white they would be gone.
TEST(Seitenaufbau, UeberschriftenBleibenAufIhremBalken) {
  // The black bar goes from 326 to 339 and carries the word "Samstag" in white. The texts at 340
  // and 315 stand above and below it in the same column.
  const Bytes pdf = seite({{40, 340, "Salzfrau mit Regie"},
                           {40, 300, "Nordwind"},
                           {200, 340, "Izmir"},
                           {200, 315, "Kurzfilme"},
                           {200, 303, "Matinee"}},
                          "0 g 200 326 150 13 re f 1 g BT /F1 12 Tf 200 329 Td (Samstag) Tj ET 0 g");
  // Grows a text in the other column, whose words would run on towards the right one. What has to
  // give way there is decided by rows.
  const Bytes neu = mit(pdf, "Regie", "Regie und anschlie\u00dfendem Gespr\u00e4ch mit allen").pdf;
  const auto weg = [&](const char* text) { return ort(pdf, text).unten - ort(neu, text).unten; };
  EXPECT_GT(weg("Kurzfilme"), 5);
  // The heading has to move exactly as far as the films below it. One that stayed while they went
  // down would no longer stand above its own list.
  EXPECT_NEAR(weg("Samstag"), weg("Kurzfilme"), 0.1);
}

// Who adds an entry to a list types its sign as well.
TEST(Seitenaufbau, NeueEintraegeStehenUnterDenAnderen) {
  // The signs stand at 50 and the words at 64, as two texts in each row. The last line is no entry
  // and begins at 50, too.
  const Bytes pdf = seite({{50, 300, "-"}, {64, 300, "Brot"}, {50, 286, "-"}, {64, 286, "Milch"}, {50, 240, "Ende"}});
  // The user types the sign as part of the new line. It has to be put where the other signs are
  // and not in front of the words at 64.
  const InhaltErgebnis neu = mit(pdf, "Brot", "Brot\n- Eier und Butter");
  EXPECT_TRUE(neu.hinweise.empty());
  EXPECT_NEAR(ort(neu.pdf, "Eier").links, 50, 1);  // with its sign
  // "Eier und Butter" is about 67 points wide. Ending near 132 it therefore begins at 64 like the
  // other entries, though the file has sign and words in one line.
  EXPECT_NEAR(ort(neu.pdf, "Eier").rechts, 64 + 68, 3);
}

// Where columns end further down the page is nothing to them.
TEST(Seitenaufbau, AnschriftenBrauchenKeineZelle) {
  // The name stands in the first column of a page whose lower part has labels at 50 and values at
  // 110. Those values are at least 44 points below the address.
  const Bytes pdf = seite({{50, 360, "Frau"},
                           {50, 348, "Eva Kurz"},
                           {50, 336, "Amselweg 1"},
                           {50, 324, "04229 Leipzig"},
                           {50, 280, "Nummer:"},
                           {110, 280, "2027-003"},
                           {50, 268, "Datum:"},
                           {110, 268, "4. Januar"},
                           {50, 256, "Termin:"},
                           {110, 256, "28. Februar"},
                           {50, 244, "Kasse:"},
                           {110, 244, "privat"}});
  // "Katharina Richter" is about 77 points wide and ends near 127, beyond 110 where the values
  // begin. More than 70 in one line says that it was not broken there.
  EXPECT_GT(ort(mit(pdf, "Eva Kurz", "Katharina Richter").pdf, "Katharina Richter").breite(), 70);
}

// The width of the page has ended the first line, not its writer.
TEST(Seitenaufbau, ZweiLangeZeilenLaufenWeiter) {
  // The first line is almost as long as the page allows and ends with a full stop and one more
  // word. The second begins with a capital, so neither is a clear sign that the sentence goes on.
  const Bytes pdf = seite({{50, 360, "Liebe Kunden, diese Woche haben wir viel Obst im Angebot. Schauen"},
                           {50, 348, "Sie vorbei!"},
                           {50, 300, "Der Laden ist am Montag geschlossen."}});
  const Bytes neu = mit(pdf, "viel Obst", "viel Obst und Brot").pdf;
  // The word that no longer fits goes down and has to stand on one line with "Sie vorbei!". If the
  // first line were a text of its own, a new line would have been made between them.
  EXPECT_NEAR(ort(neu, "Schauen").unten, ort(neu, "Sie vorbei!").unten, 0.1);
}

// Reads pages without changing them. The lines of the letter's address stay single, those of its
// paragraph join, and the order of the expected texts is that of reading.
TEST(Seitenaufbau, WasZusammengehoert) {
  EXPECT_EQ(alle(seite(BRIEF)),
            "Frau Meier|Ahornweg 12|80331 Berlin|vielen Dank für Ihre Anfrage und das freundliche Gespräch am "
            "vergangenen Dienstag in Ihrem Haus. Wir melden uns bald bei Ihnen.|Mit freundlichen Grüßen|Johannes "
            "Holzmann");
  // Every entry of the invoice stays a text of its own, so there have to be as many texts as
  // entries. A count is enough here, as joining any two of them would lower it.
  EXPECT_EQ(texte(seite(RECHNUNG)).size(), RECHNUNG.size());
  // Neighbouring columns are no line, and the sign of a list is not part of its entry.
  EXPECT_EQ(alle(seite({{50, 300, "Die kleine Werkstatt hat schon"},
                        {50, 288, "viele Besitzer gesehen und"},
                        {50, 276, "steht nun leer, doch bald"},
                        {50, 264, "zieht jemand ein."},
                        {205, 300, "Im Herbst will die Kammer"},
                        {205, 288, "einen Lehrgang anbieten, bei"},
                        {205, 276, "dem junge Leute lernen, wie"},
                        {205, 264, "man Uhren baut."}})),
            "Die kleine Werkstatt hat schon viele Besitzer gesehen und steht nun leer, doch bald zieht jemand ein.|Im "
            "Herbst will die Kammer einen Lehrgang anbieten, bei dem junge Leute lernen, wie man Uhren baut.");
  // The signs at 50 are texts of their own, and the entry of two lines is one text although its
  // second line stands between the two signs.
  EXPECT_EQ(alle(seite({{50, 300, "\\267"},
                        {64, 300, "Der erste Eintrag der Liste, der so lang ist, dass er in eine"},
                        {64, 288, "zweite Zeile reicht"},
                        {50, 276, "\\267"},
                        {64, 276, "Der zweite"}})),
            "·|Der erste Eintrag der Liste, der so lang ist, dass er in eine zweite Zeile reicht|·|Der zweite");
}

// A contract with its translation: no line of a clause is a row for itself.
TEST(Seitenaufbau, KlauselnNebenIhrerUebersetzung) {
  // Reads a contract from the test files. Each clause is searched with a bar on both sides, so it
  // fails when a line is left out as well as when something of the other language is joined to it.
  const std::string text = alle(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/zweisprachig.pdf"));
  for (const char* klausel :
       {"|Der Mieter zahlt vor dem Einzug eine Kaution von 500,00 Euro. Sie wird nicht verzinst und spätestens acht "
        "Wochen nach dem Auszug zurückgezahlt.|",
        "|The tenancy begins on 1 October 2026 and ends on 30 September 2027 without notice being required.|",
        "|Before moving in, the tenant pays a deposit of 500.00 euros. It bears no interest and is returned within "
        "eight weeks of moving out.|"})
    EXPECT_NE(text.find(klausel), std::string::npos) << klausel << "\n" << text;
}

// What was deducted begins with a dash and ends with its currency, as names begin and end with letters.
TEST(Seitenaufbau, AbzuegeBleibenBeiIhremPosten) {
  // Amounts with a minus begin at 333, those without at 330, so that all of them end near 369.
  // They stand far from their words, and only the height ties them together.
  const Bytes pdf = seite({{50, 360, "Abrechnung vom 30. September 2026"},
                           {50, 336, "Gezahlte Kaution"},
                           {330, 336, "500,00 \\200"},
                           {50, 322, "Reinigung"},
                           {333, 322, "-35,00 \\200"},
                           {50, 308, "Schl\\374ssel nachgemacht"},
                           {333, 308, "-45,00 \\200"},
                           {50, 294, "Nachzahlung Strom"},
                           {333, 294, "-12,80 \\200"},
                           {50, 280, "Auszahlung:"},
                           {330, 280, "407,20 \\200"}});
  // Makes the fourth line too long for one row, so everything below has to go down with its
  // amount.
  const Bytes neu = mit(pdf, "nachgemacht", "nachgemacht, Zylinder der Wohnung und des Briefkastens ausgetauscht").pdf;
  EXPECT_LT(ort(neu, "Nachzahlung").oben, ort(pdf, "Nachzahlung").oben - 5);
  // Compares the difference in height between the words and their amount before and after. Written
  // this way it does not matter how far the row has moved.
  EXPECT_NEAR(ort(neu, "Nachzahlung").unten - ort(neu, "-12,80").unten,
              ort(pdf, "Nachzahlung").unten - ort(pdf, "-12,80").unten, 0.1);
}

// On a floor plan "4.13" is no price that ends where the one below it does.
TEST(Seitenaufbau, RaumnummernBleibenInDerMitte) {
  // Each room is a frame 99.5 wide. "4.13" is about 19.5 wide and begins at 60, so its middle is
  // at 69.7 and that of the frame at 69.75. The numbers below each other agree at both ends by
  // chance.
  const Bytes pdf = seite({{60, 300, "4.13"}, {160, 300, "4.14"}, {60, 200, "4.03"}, {160, 200, "4.04"}},
                          "20 260 99.5 90 re S 120 260 99.5 90 re S 20 160 99.5 90 re S 120 160 99.5 90 re S ");
  const Bytes neu = mit(pdf, "4.13", "4.13 WG-K\u00fcche").pdf;
  // A column of prices would keep its right end, and the longer name would grow to the left alone.
  // Here the middle has to stay.
  EXPECT_NEAR(ort(neu, "4.13").mitte().x, ort(pdf, "4.13").mitte().x, 0.5);
  // The number and the new words are one line: "4.13" alone is not even 20 points wide.
  EXPECT_GT(ort(neu, "4.13").breite(), 50);
}

// A longer word in an address stays in its line, and a longer paragraph takes a second one for its
// own words only. In both cases the rest of the letter moves by whole lines or not at all.
TEST(Seitenaufbau, EinBriefBleibtEinBrief) {
  const Bytes pdf = seite(BRIEF);
  // The town becomes longer and still has room to the right, so neither the line itself nor the
  // greeting below may move. For the greeting even the whole rectangle has to be equal.
  const Bytes adresse = mit(pdf, "Berlin", "Frankfurt am Main").pdf;
  EXPECT_NEAR(ort(adresse, "80331 Frankfurt am Main").unten, ort(pdf, "80331").unten, 0.2);
  EXPECT_EQ(ort(adresse, "Mit freund"), ort(pdf, "Mit freund"));
  // The paragraph grows by one line of 12 points, and the greeting goes down by exactly that.
  const Bytes laenger = mit(pdf, "Dienstag", "Dienstag, der uns sehr gefallen hat, bei Kaffee und Kuchen").pdf;
  EXPECT_NEAR(ort(laenger, "Mit freund").unten, ort(pdf, "Mit freund").unten - 12, 0.1);
  // The lines are broken near the edge that the paragraph had, not at the edge of the paper at
  // 400.
  EXPECT_LT(ort(laenger, "Dienstag").rechts, 360);
}

// Lines of an address often end without a full stop or go on with a small letter, like "An die
// Eltern von" or "z. Hd.". They read like half a sentence but are lines of their own.
TEST(Seitenaufbau, AdressenSindKeineHalbenSaetze) {
  EXPECT_EQ(
      alle(seite({{50, 340, "Am Kanal 5, 24106 Kiel"}, {50, 328, "anna@post.example"}, {50, 316, "0431 5550199"}})),
      "Am Kanal 5, 24106 Kiel|anna@post.example|0431 5550199");
  EXPECT_EQ(alle(seite({{50, 340, "Verein der Freunde alter Uhren"},
                        {50, 328, "z. Hd. Herrn Josef Lehner"},
                        {50, 316, "Bahnhofstra\\337e 28"},
                        {50, 304, "94315 Straubing"}})),
            "Verein der Freunde alter Uhren|z. Hd. Herrn Josef Lehner|Bahnhofstraße 28|94315 Straubing");
  // Seven addresses of four lines each. Some begin with a line that asks for a next one, others
  // have a second or third line that begins with small letters, such as "c/o" and "ul.".
  for (const std::vector<std::string>& zeilen : std::vector<std::vector<std::string>>{
           {"An die Eltern von", "Mia Sophie Weber", "Gartenweg 3 b", "04277 Leipzig"},
           {"An die Eltern von", "Emir Demir", "Lange Gasse 12 a", "04277 Leipzig"},
           {"Familie Anna und", "Karl Weber", "Gartenweg 3 b", "04277 Leipzig"},
           {"An die Eltern von", "Karl von der Heide", "Am Park 3", "04277 Leipzig"},
           {"Kita am Park", "z. H. Frau Weber", "Gartenweg 3 b", "04277 Leipzig"},
           {"Anna Weber", "c/o Karl Meier", "Gartenweg 3 b", "04277 Leipzig"},
           {"Jan Nowak", "ul. Dluga 17", "70-100 Szczecin", "Polen"}}) {
    std::vector<Satz> saetze;
    // The number of lines so far gives the height: the first stands at 340, the next at 328, and
    // so on.
    for (const std::string& z : zeilen) saetze.push_back({50, 340 - 12 * int(saetze.size()), z});
    EXPECT_EQ(alle(seite(saetze)), verbunden(zeilen, "|"));
  }
}

// "Die" ends at 65 and "Konfirmanden" begins at 114, a gap of 49 points. The second line ends at
// about 176 like the first one, so it is a stretched line of two words and not two cells.
TEST(Seitenaufbau, ZweiWorteImBlocksatzSindEineZeile) {
  EXPECT_EQ(alle(seite({{50, 340, "Die Eltern der Konfirmanden"},
                        {50, 328, "Die"},
                        {114, 328, "Konfirmanden"},  // ends below the line above
                        {50, 316, "kommen heute."}})),
            "Die Eltern der Konfirmanden Die Konfirmanden kommen heute.");
}

// A heading of two words that fills its column, as one text and word by word. Headings of a table have white below.
TEST(Seitenaufbau, EineEinzigeWeiteLueckeImBlocksatz) {
  // The heading has 14 pt and two lines, of which the first one is handed in, as it is written in
  // two ways below.
  const auto kopf = [](const std::string& text) {
    return " BT /F1 14 Tf 50 340 Td " + text + " ET BT /F1 14 Tf 50 324 Td (gespendet) Tj ET";
  };
  // The column is as wide as the first line of the text below the heading. zweites is where
  // "Trikots" has to begin so that it ends at the edge of that column.
  const double breite = 10 * standardTextBreite("Die Eltern haben der ersten Mannschaft", false, "helvetica"),
               zweites = breite - 14 * standardTextBreite("Trikots", false, "helvetica");
  // What is left of that way once "Neue" and its blank have been shown. A jump in a TJ array
  // counts from the end of the last string, while Td counts from the beginning of the line.
  const double sprung = zweites - 14 * standardTextBreite("Neue ", false, "helvetica");
  const std::vector<Satz> darunter{{50, 308, "Die Eltern haben der ersten Mannschaft"}, {50, 296, "Hemden geschenkt."}};
  // The same picture written twice. The jump is given in thousandths of 14 pt, which is why it is
  // multiplied by 1000 and divided by 14, and the second form uses the distance from the beginning
  // of the line.
  for (const std::string& neue : {"[(Neue ) " + std::to_string(-1000 * sprung / 14) + " (Trikots)] TJ",
                                  "(Neue ) Tj " + std::to_string(zweites) + " 0 Td (Trikots) Tj"}) {
    const Bytes pdf = seite(darunter, kopf(neue));
    EXPECT_TRUE(alle(pdf).starts_with("Neue Trikots gespendet|")) << alle(pdf);
    // Changes a word below the heading. Writing the page again must not tear the heading apart
    // when it is read the next time.
    const std::string danach = alle(mit(pdf, "Hemden", "Hosen").pdf);
    EXPECT_TRUE(danach.starts_with("Neue Trikots gespendet|")) << danach;
  }
  // The counterpart: "Ware" and "Preis" stand as far apart below a line of the same width, but the
  // row below them leaves the same white. So they are the heads of two columns.
  EXPECT_EQ(alle(seite({{50, 340, "Alle Posten dieses Monats im \334berblick"},
                        {50, 326, "Ware"},
                        {196, 326, "Preis"},
                        {50, 312, "Kaffee"},
                        {194, 312, "12,50"}})),
            "Alle Posten dieses Monats im Überblick|Ware|Preis|Kaffee|12,50");
}

// Headings stand closer above their text than its lines to each other, as in expert opinions and theses.
TEST(Seitenaufbau, AnderthalbfacherZeilenabstand) {
  // Within a paragraph the lines are 18 points apart, but the headings stand only 17 above their
  // text. The first two lines, 14 apart, show that lines of another part of the page may be
  // closer.
  EXPECT_EQ(
      alle(seite({{50, 380, "Bericht und Auftrag"},
                  {50, 366, "vom dritten November"},
                  {50, 330, "Auftrag"},
                  {50, 313, "Die Gemeinde beauftragte das B\\374ro am dritten November, die"},
                  {50, 295, "Standsicherheit der Mauer zu beurteilen. Anlass waren Risse,"},
                  {50, 277, "die nach dem Frost aufgefallen waren."},
                  {50, 240, "Befund"},
                  {50, 223, "An drei Stellen ist der M\\366rtel tief ausgewaschen. Die gr\\366\\337te"},
                  {50, 205, "Schiefstellung ist gering."}})),
      "Bericht und Auftrag vom dritten November|Auftrag|Die Gemeinde beauftragte das Büro am dritten November, die "
      "Standsicherheit der Mauer zu beurteilen. Anlass waren Risse, die nach dem Frost aufgefallen waren.|Befund|"
      "An drei Stellen ist der Mörtel tief ausgewaschen. Die größte Schiefstellung ist gering.");
}

// The rows of an invoice stay rows: an amount grows to the left, a long name gets a second line in
// its own column, and all rows below go down as one.
TEST(Seitenaufbau, TabellenBehaltenIhreZeilen) {
  const Bytes pdf = seite(RECHNUNG);
  const Bytes preis = mit(pdf, "389,00", "1.389,00").pdf;  // figures end at their edge
  // The amount becomes longer by a dot and a digit. Its right end stays, so it has to begin
  // further to the left.
  EXPECT_NEAR(ort(preis, "1.389,00").rechts, ort(pdf, "389,00").rechts, 0.5);
  EXPECT_EQ(ort(preis, "780,00"), ort(pdf, "780,00"));
  // The new words do not fit before 200, where the next column begins. They have to be broken
  // there, though the page has white further to the right.
  const Bytes hoeher = mit(pdf, "Schrank mit", "Schrank aus Eichenholz und Glas mit gedämpften").pdf;
  EXPECT_LT(ort(hoeher, "Schrank").rechts, 200);
  const double weg = ort(pdf, "Arbeitsplatte").unten - ort(hoeher, "Arbeitsplatte").unten;
  EXPECT_GT(weg, 8);
  // One cell from each column and each of the rows below. All of them have to go down as far as
  // "Arbeitsplatte", or the rows would be torn.
  for (const std::string zelle : {"1 St", "780,00", "Griffe", "12,90", "2 Stunden"})
    EXPECT_NEAR(ort(pdf, zelle).unten - ort(hoeher, zelle).unten, weg, 0.1) << zelle;
  // The amount beside the name that grew does not move. It stays on the first line of its row.
  EXPECT_EQ(ort(hoeher, "6 St"), ort(pdf, "6 St"));
}

// As far apart as single lines above it, the first line of a paragraph belongs to the closer ones below.
TEST(Seitenaufbau, DieErsteZeileGehoertZuIhremAbsatz) {
  // The first three lines are 20 points apart, those of the paragraph 13. The third one is as far
  // from the salutation as that is from the line above it, but belongs to the closer lines below.
  EXPECT_EQ(alle(seite({{50, 360, "Ihr Darlehen Nummer 6001"},
                        {50, 340, "Sehr geehrte Frau Beispiel,"},
                        {50, 320, "der Zinssatz wird zum ersten April von zwei Prozent auf"},
                        {50, 307, "drei Prozent angepasst, und die Rate steigt damit um zehn"},
                        {50, 294, "Euro."}})),
            "Ihr Darlehen Nummer 6001|Sehr geehrte Frau Beispiel,|der Zinssatz wird zum ersten April von zwei Prozent "
            "auf drei Prozent angepasst, und die Rate steigt damit um zehn Euro.");
}

// A whole row can be one text: the longer cell gets a second line, and no other moves sideways.
TEST(Seitenaufbau, ZeilenAusEinemText) {
  // Each row is one array whose jumps are the white between the cells. The rows are 16 points
  // apart, and Td goes down from the beginning of the row.
  std::string zeilen = "BT /F1 10 Tf 50 360 Td";
  for (const std::string z : {"(Artikel) -6500 (Menge) -4000 (Preis)", "(Schrauben verzinkt) -2000 (100) -5000 (4,50)",
                              "(D\\374bel lang) -5200 (20) -5500 (3,10)", "(Winkel) -6500 (8) -6000 (12,00)"})
    zeilen += " [" + z + "] TJ 0 -16 Td";
  const Bytes pdf = testPdf({{zeilen + " ET", "/MediaBox [0 0 400 400]"}});
  // Asks pdftotext and not the code under test where a word begins. It finds the word between its
  // tags, goes back to the last xMin before it and skips the six characters of the name, the
  // equals sign and the quote. Without the word the result is -1.
  const auto bei = [](const Bytes& p, const std::string& wort) {
    const std::string alles = ausgabe("pdftotext -bbox {} -", p);
    const size_t ende = alles.find(">" + wort + "<"), anfang = alles.rfind("xMin", ende);
    return ende == alles.npos ? -1 : std::stod(alles.substr(anfang + 6));
  };
  // The first name is a little longer, the second needs two lines, the third is shorter. In none
  // of these cases may the numbers behind it move sideways.
  for (const std::string neu : {"Schrauben verzinkt fest", "Lange Schrauben aus Edelstahl, rostfrei", "Nagel"}) {
    const Bytes danach = mit(pdf, "Schrauben verzinkt", neu).pdf;
    for (const std::string wort : {"100", "4,50", "20", "12,00"})
      EXPECT_NEAR(bei(danach, wort), bei(pdf, wort), 0.1) << neu << ", " << wort;
  }
  for (const TextObjektInfo& t : texte(pdf)) {  // larger letters move none either
    // Only the size changes and the words stay. A name in 12 pt takes more room, which must come
    // out of the white behind it.
    const TextAenderung a{.rechteck = t.rahmen, .alt = t.text, .neu = t.text, .groesse = 12};
    const Bytes danach = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}})).pdf;
    // The word that was made larger is left out, as its own beginning may move. All others are
    // measured.
    for (const std::string wort : {"Menge", "Preis", "100", "4,50", "20", "8", "12,00"})
      if (wort != t.text) EXPECT_NEAR(bei(danach, wort), bei(pdf, wort), 0.5) << t.text << ", " << wort;
  }
}

// In a catalogue each product has its own picture or frame: the one beside it stays as it is. A price keeps its right
// end.
TEST(Seitenaufbau, AngeboteSindKeineZeilen) {
  // Once the products have pictures above them, once frames around them. Both say that what is
  // below each other belongs together and not what is beside each other.
  const std::string bilder = "0.5 0.6 0.8 rg 40 340 140 50 re f 200 340 140 50 re f 1 g 0 g ",
                    rahmen = "0.5 w 36 270 150 64 re S 196 270 150 64 re S ";
  for (const std::string& grafik : {bilder, rahmen}) {
    // One text object writes across both products, going 160 points to the right and back again.
    // Neither the order in the file nor the text objects show which lines belong to which product.
    const Bytes pdf = testPdf(
        {{grafik + "BT /F1 12 Tf 40 322 Td (Stichs\344ge) Tj 160 0 Td (Leiter) Tj /F1 8 Tf -160 -11 Td "
                   "(Mit Pendelhub in vier Stufen und) Tj 160 0 Td (Aus Aluminium, belastbar bis) Tj -160 -9 Td "
                   "(Licht.) Tj 160 0 Td (150 kg.) Tj /F1 14 Tf -160 -16 Td 97 0 Td (64,50) Tj 160 0 Td (89,00) Tj ET",
          "/MediaBox [0 0 400 400]"}});
    const Bytes neu = mit(pdf, "Stichs\u00E4ge", "Stichs\u00E4ge mit Koffer und Zubeh\u00F6r").pdf;
    // The other product stands at the same heights. In a table its cells would go down along with
    // the first one.
    for (const std::string wort : {"Leiter", "89,00"})
      EXPECT_NEAR(ort(neu, wort).unten, ort(pdf, wort).unten, 0.1) << wort;
    // Its own price goes down by a line, as the name above it now has two.
    EXPECT_LT(ort(neu, "64,50").unten, ort(pdf, "64,50").unten - 5);
  }
}

// Texts may be wider than the pictures above them. The next row moves as one, and prices keep their right end.
TEST(Seitenaufbau, DieReihenEinesKatalogs) {
  // The pictures begin at 60 and 220, but the texts at 40 and 200. So the texts stick out by 20
  // points to the left of what they belong to.
  std::string inhalt = "0.5 0.6 0.8 rg";
  for (const int y : {330, 220})
    for (const int x : {60, 220}) inhalt += " " + std::to_string(x) + " " + std::to_string(y) + " 80 50 re f";
  // The list hides the function texte() in this test. The prices stand near the right end of each
  // product, at different heights, because one text has a line more than the other.
  const std::vector<Satz> texte{{40, 318, "Salbei"},
                                {200, 318, "Lavendel"},
                                {40, 306, "Gew\\374rz und Bienenweide"},
                                {200, 306, "H\\344ngend, bl\\374ht von Mai"},
                                {200, 294, "bis zum Frost"},
                                {147, 294, "2,80"},
                                {302, 280, "13,90"},
                                {40, 208, "Thymian"},
                                {200, 208, "Rosmarin"},
                                {40, 196, "F\\374r Steing\\344rten"},
                                {200, 196, "Winterhart"},
                                {141, 180, "12,60"},
                                {307, 180, "4,20"}};
  const Bytes pdf = seite(texte, inhalt + " 0 g");
  // The words below the first picture need several lines more, so the second row of the catalogue
  // has to make room.
  const Bytes neu =
      mit(pdf, "Bienenweide", "Bienenweide, zwei kleine oder drei gro\u00DFe Pflanzen in einem Topf aus gebranntem Ton")
          .pdf;
  // The text of the neighbour in the same row does not move, as it has its own product above it.
  EXPECT_NEAR(ort(neu, "bis zum Frost").unten, ort(pdf, "bis zum Frost").unten, 0.1);
  const double weg = ort(pdf, "Thymian").unten - ort(neu, "Thymian").unten;
  EXPECT_GT(weg, 5);
  // The second product of the next row has no need to move for its own column. It still goes down
  // as far as the first one, because the row moves as one.
  EXPECT_NEAR(ort(neu, "Rosmarin").unten, ort(pdf, "Rosmarin").unten - weg, 0.1);
  // A price with a currency behind it is longer at both ends. Its right end stays where the old
  // one was.
  EXPECT_NEAR(ort(mit(pdf, "12,60", "112,60 EUR").pdf, "112,60").rechts, ort(pdf, "12,60").rechts, 0.6);
}

// Lines beside a picture are set narrower, and those below it are wide again. Text that grows
// beside the picture has to be broken before it.
TEST(Seitenaufbau, TextNebenEinemBild) {
  // The picture covers 206 to 296 and 263 to 313. The four upper lines, from 300 down to 264,
  // stand beside it.
  const std::string bild = "q 90 0 0 50 206 263 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q";
  const Bytes pdf = seite({{50, 300, "Der Verein sammelt seit dem"},
                           {50, 288, "Sommer f\\374r das undichte Dach"},
                           {50, 276, "der Sakristei, und bald wird"},
                           {50, 264, "die Summe erreicht sein, wenn"},
                           {50, 252, "alle noch einmal in ihre Taschen greifen und etwas"},
                           {50, 240, "davon abgeben, was sie am Ende des Monats gar nicht"},
                           {50, 228, "mehr brauchen."}},
                          bild);
  // The sentence is read as two texts, cut where the width changes between "wenn" and "alle". So
  // each has one width for its lines.
  EXPECT_EQ(alle(pdf),
            "Der Verein sammelt seit dem Sommer für das undichte Dach der Sakristei, und bald wird die Summe erreicht "
            "sein, wenn|alle noch einmal in ihre Taschen greifen und etwas davon abgeben, was sie am Ende des Monats "
            "gar nicht mehr brauchen.");
  const Bytes neu = mit(pdf, "Verein", "Verein zur Erhaltung der Kirche").pdf;
  // All lines of the changed text have to end before 206, where the picture begins, also the new
  // one.
  for (const std::string wort : {"Verein", "Kirche", "Sakristei"}) EXPECT_LT(ort(neu, wort).rechts, 206) << wort;
}

// Newsletters cut photos to size. What is cut off reaches behind the title, and behind the words above and below them.
TEST(Seitenaufbau, AbgeschnittenesVomFotoHaeltNichtsAuf) {
  // The clip shows 230 to 320, but the picture itself goes from 196 to 351. By its full size it
  // would lie behind the title at 350 and the line at 215.
  const Bytes pdf = seite({{50, 350, "Schulbote"}, {50, 330, "Termine und Mensa"}, {50, 215, "Schulfest"}},
                          "q 50 230 150 90 re W n 150 0 0 155 50 196 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q");
  // The title gets two more lines, so the photo and the texts below have to go down. The hidden
  // parts of the photo must not hold them.
  const Bytes neu = mit(pdf, "Schulbote", "Schulbote\nf\u00FCr Eltern\nund Freunde").pdf;
  const double weg = ort(pdf, "Termine").unten - ort(neu, "Termine").unten;
  EXPECT_GT(weg, 5);
  // The line below the photo goes as far as the line above it, so the photo between them has kept
  // its distance to both.
  EXPECT_NEAR(ort(pdf, "Schulfest").unten - ort(neu, "Schulfest").unten, weg, 0.1);
}

// A page full of lines with a last one at 33 that has no page number in it. It is 21 points below
// the text, where the lines are 12 apart, and has to be known as a footer by its place.
TEST(Seitenaufbau, FusszeileOhneSeitenzahl) {
  std::vector<Satz> texte{{50, 33, "Pfarrbrief im Advent"}};
  // Pairs of lines from 378 down to 54 leave no gap between them that could take a new line. The
  // room has to be found without the footer.
  for (int y = 54; y < 380; y += 24) {
    texte.push_back({50, y + 12, "Der Verein dankt allen, die am Fest geholfen"});
    texte.push_back({50, y, "haben, und freut sich auf das n\\344chste Jahr am"});
  }
  const Bytes pdf = seite(texte);
  const Bytes neu = mit(pdf, "Der Verein", "Der Verein und die ganze Gemeinde mit ihrem Rat").pdf;
  // The footer may not move at all, although a text right above it gets longer.
  EXPECT_NEAR(ort(neu, "Pfarrbrief").unten, ort(pdf, "Pfarrbrief").unten, 0.1);
}

// Hymns and poems keep their lines, whatever begins with a small letter there.
TEST(Seitenaufbau, VerseSindZeilen) {
  // The lines of the hymn and those of the sentence below are all 12 points apart. In the hymn two
  // lines begin with small letters, as the lines of a sentence do.
  const Bytes pdf = seite({{50, 360, "Alles, was dich preisen kann,"},
                           {50, 348, "Cherubim und Seraphinen,"},
                           {50, 336, "stimmen dir ein Loblied an,"},
                           {50, 324, "alle Engel, die dir dienen."},
                           {50, 290, "Noch will das alte unsre Herzen qu\\344len, noch"},
                           {50, 278, "dr\\374ckt uns alle sehr die Last der schweren Tage,"},
                           {50, 266, "die wir gemeinsam in dem Haus verbringen."}});
  // The four lines of the hymn stay single. The three below it, which fill their width, are read
  // as one sentence.
  EXPECT_EQ(alle(pdf),
            "Alles, was dich preisen kann,|Cherubim und Seraphinen,|stimmen dir ein Loblied an,|alle Engel, die dir "
            "dienen.|Noch will das alte unsre Herzen quälen, noch drückt uns alle sehr die Last der schweren Tage, die "
            "wir gemeinsam in dem Haus verbringen.");
  const Bytes neu = mit(pdf, "Cherubim", "Cherubim, Erzengel").pdf;
  // The changed line gets longer, and the next one still begins at 50 as a line of its own.
  EXPECT_NEAR(ort(neu, "stimmen").links, 50, 1);
}

// So do the short speeches of a play in verse, though two lines alone could be a sentence that went on below.
TEST(Seitenaufbau, KurzeRedenInVersen) {
  const std::string gelesen = alle(seite({{110, 360, "Der Hund des M\\374llers bellt in jeder Nacht"},
                                          {110, 348, "und niemand fragt ihn, was er dort gesehen."},
                                          {110, 330, "Ihr Herrn, er l\\374gt, ich sah ihn gestern Abend"},
                                          {110, 318, "mit einem Hut, der nicht der seine war,"},
                                          {110, 306, "am Zaun entlang, und in der linken Hand"},
                                          {110, 294, "trug er den Krug, als w\\344r es eine Krone,"},
                                          {110, 282, "und sang dabei, so falsch, dass selbst der Hund"},
                                          {110, 270, "des M\\374llers sich verkroch und leise heulte."}}));
  // Seven bars stand between eight texts: each line of the two speeches is one. The count is
  // enough, as any two lines that were joined would take a bar away.
  EXPECT_EQ(std::ranges::count(gelesen, '|'), 7) << gelesen;
}

// Plays and records count their lines in the margin, close to the longest ones: no words of theirs.
TEST(Seitenaufbau, ZeilennummernSindKeineWorte) {
  const std::string rede = "In Bremen, in Verlegenheit: such dir eins aus, es stimmt";
  // Sets the speech alone on a page first to measure where it ends. The number is then put 12
  // points behind it, so close that it could be the next word of the line.
  const int rand = int(ort(seite({{100, 340, rede}}), rede).rechts) + 12;
  // Names stand at 50, speeches at 100 and the numbers at the margin. The speech of Konrad has a
  // second line at 328, right below the numbered one.
  std::vector<Satz> saetze{{50, 360, "MARTHE"},  {100, 360, "Wo warst du?"}, {50, 340, "KONRAD"},
                           {100, 340, rede},     {rand, 340, "15"},          {100, 328, "alles drei."},
                           {50, 308, "MARTHE"},  {100, 308, "Huste."},       {50, 288, "KONRAD"},
                           {100, 288, "Danke."}, {50, 268, "MARTHE"},        {100, 268, "Setz dich."},
                           {rand, 268, "20"}};
  // The first round has two numbers below each other, the second only one: pop_back takes the last
  // entry, "20", away. Without a second one there is no column that would give it away.
  for (const bool allein : {false, true}) {
    if (allein) saetze.pop_back();
    const Bytes pdf = seite(saetze), neu = mit(pdf, "In Bremen", "Ach, Mutter, in Bremen").pdf;
    EXPECT_NE(alle(pdf).find("es stimmt alles drei."), std::string::npos) << alle(pdf);
    EXPECT_NE(alle(neu).find("es stimmt alles drei."), std::string::npos) << alle(neu);
    // The number stays in the margin also when the line beside it is broken anew.
    EXPECT_NEAR(ort(neu, "15").links, rand, 2);
  }
}

// Names in smaller letters begin as high as what they say, not on its baseline: they stay beside it.
TEST(Seitenaufbau, KleineNamenBleibenBeiIhrerRede) {
  // The speeches that share a verse begin further and further to the right, at 110, 150 and 195.
  // So the texts of this column have no common left edge.
  std::vector<Satz> reden{{110, 360, "Nun sage mir, was ist dir widerfahren,"},
                          {110, 348, "dass du so blass und ohne Schuhe stehst?"},
                          {110, 332, "Ich fiel."},
                          {150, 316, "Du fielst?"},
                          {195, 300, "Ich fiel. So fiel ich, ja."},
                          {110, 284, "Und wo, wenn ich dich fragen darf, gefallen?"}};
  std::string namen;
  // The names have 7 pt and stand 3 points above the baseline of their speech. The first of each
  // pair is the height of that speech.
  for (const auto& [y, name] : {std::pair(360, "Licht"), {332, "Adam"}, {316, "Ruprecht"}, {300, "Veit"}, {284, "Eve"}})
    namen += " BT /F1 7 Tf 50 " + std::to_string(y + 3) + " Td (" + name + ") Tj ET";
  const Bytes pdf = seite(reden, namen);
  const Bytes neu = mit(pdf, "Nun sage mir", "Ach, nun sage mir doch endlich ganz genau, mein Lieber").pdf;
  // The changed speech has to take one more line, so that there is something for the names to
  // follow.
  EXPECT_LT(ort(neu, "Du fielst").unten, ort(pdf, "Du fielst").unten - 5);
  // The name and the speech keep their difference in height. It is compared with the one before
  // the change, so the 3 points between them do not matter.
  for (const auto& [name, rede] :
       {std::pair("Adam", "Ich fiel."), {"Ruprecht", "Du fielst"}, {"Veit", "So fiel"}, {"Eve", "Und wo"}})
    EXPECT_NEAR(ort(neu, name).unten - ort(neu, rede).unten, ort(pdf, name).unten - ort(pdf, rede).unten, 0.5) << name;
}

// An order of events: names can begin as lists do, and some entries have nothing beside them.
TEST(Seitenaufbau, ProgrammMitNamen) {
  // "J. S." looks like the letters that count the entries of a list. "Gebet und Segen" has no cell
  // beside it, so its row can only be known by the rows around it.
  const Bytes pdf = seite({{50, 360, "Vorspiel"},
                           {150, 360, "J. S. Bach: Ich ruf zu dir, Herr Jesu Christ, BWV 639"},
                           {50, 343, "Begr\\374\\337ung"},
                           {150, 343, "Ulrike Staudinger"},
                           {50, 326, "Lied"},
                           {150, 326, "Befiehl du deine Wege"},
                           {50, 309, "Gebet und Segen"},
                           {50, 292, "Orgelnachspiel"},
                           {150, 292, "Largo"}});
  EXPECT_EQ(alle(pdf),
            "Vorspiel|J. S. Bach: Ich ruf zu dir, Herr Jesu Christ, BWV 639|Begrüßung|Ulrike Staudinger|Lied|Befiehl "
            "du deine Wege|Gebet und Segen|Orgelnachspiel|Largo");
  // The entry without a neighbour grows into a second line. The last row has to go down with both
  // of its cells.
  const Bytes neu = mit(pdf, "Gebet und Segen", "Gebet, Segen und gemeinsames Vaterunser").pdf;
  EXPECT_NEAR(ort(neu, "Orgelnach").unten, ort(neu, "Largo").unten, 3);
}

// Where both columns have cells of several lines, they look like running text.
TEST(Seitenaufbau, ProgrammMitLangenEintraegen) {
  // In the right column one cell has three lines, in both columns cells go on below themselves.
  // The lines of a cell are 12 points apart, the rows 17.
  const Bytes pdf = seite({{50, 360, "Vorspiel"},
                           {150, 360, "J. S. Bach: Ich ruf zu dir, Herr"},
                           {50, 343, "Lesung"},
                           {150, 343, "Psalm 23, gelesen von der lieben"},
                           {150, 331, "Enkelin Marie aus Kaufering und"},
                           {150, 319, "ihrem Bruder"},
                           {50, 302, "Ansprache"},
                           {150, 302, "Pfarrerin Ulrike Staudinger"},
                           {50, 285, "Lied mit Orgel"},
                           {150, 285, "So nimm denn meine lieben"},
                           {50, 273, "und allen"},
                           {150, 273, "H\\344nde"},
                           {50, 256, "Nachruf"},
                           {150, 256, "Kirchenchor St. Georg"}});
  // A word in the middle of the cell of three lines grows. The next rows have to stay together on
  // both sides, which would not happen if each column were taken for running text.
  const Bytes neu = mit(pdf, "Enkelin", "Enkelin und Patentochter").pdf;
  EXPECT_NEAR(ort(neu, "Ansprache").unten, ort(neu, "Pfarrerin").unten, 3);
  EXPECT_NEAR(ort(neu, "Nachruf").unten, ort(neu, "Kirchenchor").unten, 3);
}

// Rules between columns alone make no rows.
TEST(Seitenaufbau, NurSpaltenHabenLinien) {
  std::vector<Satz> liste;
  for (int i = 0; i < 5; ++i) {
    const std::string nummer = std::to_string(i + 1);
    // The rows are 17 points apart. The cells of row 2 are "Sorte 2", "22" and "42", so each of
    // them can be found by its own text.
    liste.insert(
        liste.end(),
        {{50, 340 - 17 * i, "Sorte " + nummer}, {180, 340 - 17 * i, "2" + nummer}, {260, 340 - 17 * i, "4" + nummer}});
  }
  // Lines at the top and at the bottom and four from top to bottom, but none between the rows.
  // What belongs to one row can only be told by the heights of its texts.
  const Bytes pdf = seite(liste,
                          "0.5 w 40 352 m 320 352 l S 40 262 m 320 262 l S 40 262 m 40 352 l S 170 262 m 170 352 l S "
                          "250 262 m 250 352 l S 320 262 m 320 352 l S");
  const Bytes neu = mit(pdf, "Sorte 1", "Sorte 1 mit Sonderetikett zum Weinfest").pdf;
  // For each row from the second on both numbers have to be level with their name. The first row
  // is left out, as its name now has two lines.
  for (const char* nummer : {"2", "3", "4", "5"})
    for (const char* text : {"2", "4"})
      EXPECT_NEAR(ort(neu, std::string(text) + nummer).unten, ort(neu, std::string("Sorte ") + nummer).unten, 3);
}

// Past the end of its first line, the last row of a table looks down on the second one.
TEST(Seitenaufbau, AbsatzUnterEinerTabelle) {
  // The last row stands 20 points above the paragraph. Its price at 330 lies to the right of where
  // the first line of the paragraph ends, so that the second line is the next thing below it.
  const Bytes pdf = seite({{50, 360, "Saft"},
                           {330, 360, "11,20"},
                           {50, 346, "Wasser"},
                           {330, 346, "6,40"},
                           {50, 326, "Geliefert wird ab zehn K\\344sten, und zwar immer am"},
                           {50, 314, "Donnerstag, in den Ferien auch am Freitag, wenn bis Dienstag"},
                           {50, 302, "bestellt ist."}});
  // Only the passage from the first line to the second is checked. A price that belonged to the
  // second line would part it from the first.
  EXPECT_NE(alle(pdf).find("immer am Donnerstag, in den Ferien"), std::string::npos) << alle(pdf);
}

// A name below the text that it signs stays at the right.
TEST(Seitenaufbau, UnterschriftAmRechtenRand) {
  // The name begins at 151 and ends at about 213. It does not share its left edge with the text,
  // which begins at 50.
  const Bytes pdf = seite({{50, 360, "Herzlichen Dank sagen wir allen, die"},
                           {50, 348, "sich in der Trauer mit uns verbunden"},
                           {50, 336, "haben, und allen, die uns halfen, als"},
                           {50, 324, "die Tage lang waren."},
                           {151, 290, "Familie Huber"}});
  const Bytes neu = mit(pdf, "Huber", "Adelheid Huber").pdf;
  // A second name is put before the first one. The line has to grow to the left so that it still
  // ends where it did.
  EXPECT_NEAR(ort(neu, "Huber").rechts, ort(pdf, "Huber").rechts, 1);
}

// The white beside large letters hides that they stand in the middle.
TEST(Seitenaufbau, GrosseUeberschriftInDerMitte) {
  // At 80 pt "FEST" is 204.5 wide and begins at 98, so its middle is at 200. Of the 400 points of
  // the page it leaves less than 100 on each side, about as much as a margin.
  const Bytes pdf =
      testPdf({{"BT /F1 80 Tf 98 300 Td (FEST) Tj /F1 12 Tf 67 -40 Td (im Stadtpark) Tj 8 -20 Td "
                "(von 8 bis 16) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  // One letter more is 53 points at this size. With the middle at 200 it has to go out half to the
  // left and half to the right.
  EXPECT_NEAR(ort(mit(pdf, "FEST", "FESTE").pdf, "FESTE").mitte().x, 200, 3);
}

// Whatever words its lines begin with, justified text is one: its gaps differ.
TEST(Seitenaufbau, BlocksatzAusGanzenSaetzen) {
  // All three lines begin with a capital and look like three remarks. Only Tw tells more: 1.35 in
  // the first line, 0.33 in the second and 0 in the last one, as in justified text.
  EXPECT_EQ(
      alle(testPdf({{"BT /F1 10 Tf 50 300 Td 1.35 Tw (Steiler Aufstieg zum Turm auf 612 m.) Tj 0 -12 Td "
                     "0.33 Tw (Bei klarem Wetter reicht der Blick weit.) Tj 0 -12 Td 0 Tw (Montags Ruhetag.) Tj ET",
                     "/MediaBox [0 0 400 400]"}})),
      "Steiler Aufstieg zum Turm auf 612 m. Bei klarem Wetter reicht der Blick weit. Montags Ruhetag.");
}

// Two lines are enough to tell it.
TEST(Seitenaufbau, BlocksatzAusZweiZeilen) {
  // Inside this test the lambda hides the function of the same name. It changes only the word
  // spacing of the first line; the second has none.
  const auto seite = [](const std::string& luecke) {
    return testPdf(
        {{"BT /F1 10 Tf 50 300 Td " + luecke + " Tw (zwischen Frau Winter und Herrn Sommer wird dieser) Tj 0 " +
              "-12 Td 0 Tw (gute Vertrag geschlossen.) Tj ET",
          "/MediaBox [0 0 400 400]"}});
  };
  // With 1.4 points more in each blank the first line is stretched and the last one is not, which
  // is justified text. Without it the same words are aligned at the left.
  EXPECT_EQ(texte(seite("1.4")).at(0).ausrichtung, TextAusrichtung::block);
  EXPECT_EQ(texte(seite("0")).at(0).ausrichtung, TextAusrichtung::links);
}

// Long entries of a price list that begin with small letters: each keeps its number and its price.
TEST(Seitenaufbau, PostenSindKeinFliesstext) {
  // The numbers and the descriptions are written column by column. The descriptions are as long as
  // lines of a paragraph, begin with small letters and have commas, so they read like one.
  std::vector<Satz> saetze{{40, 300, "V-100"},
                           {40, 288, "V-101"},
                           {40, 276, "V-102"},
                           {40, 264, "V-103"},
                           {80, 300, "ball valve, brass, full bore, with lever handle, for water"},
                           {80, 288, "check valve, spring loaded, with steel disc and soft seal"},
                           {80, 276, "gate valve, cast iron, flanged, with a hand wheel of zinc"},
                           {80, 264, "strainer, bronze, with a removable basket of steel mesh"}};
  // Both rounds use the same list: the prices are added to it in the second one. The first round
  // shows that the numbers alone are enough.
  for (const bool mitPreisen : {false, true}) {
    if (mitPreisen)
      for (const Satz& preis : {Satz{345, 300, "17.50"}, {345, 288, "20.50"}, {345, 276, "23.50"}, {345, 264, "26.50"}})
        saetze.push_back(preis);
    const Bytes pdf = seite(saetze);
    const Bytes neu = mit(pdf, "lever handle", "lever or butterfly handle in red, blue or black").pdf;
    // Names the number and the price of each row below the one that grows. All three have to go
    // down together.
    for (const auto& [wort, nummer, preis] : {std::array{"check valve", "V-101", "20.50"},
                                              {"gate valve", "V-102", "23.50"},
                                              {"strainer", "V-103", "26.50"}}) {
      EXPECT_LT(ort(neu, wort).oben, ort(pdf, wort).oben - 5);
      EXPECT_NEAR(ort(neu, nummer).oben, ort(neu, wort).oben, 2) << wort;
      if (mitPreisen) EXPECT_NEAR(ort(neu, preis).oben, ort(neu, wort).oben, 2) << wort;
    }
  }
}

// Letters that are set apart are one word.
TEST(Seitenaufbau, GesperrteWorte) {
  // 4 Tc puts 4 points of white behind each letter. At 30 pt that is about half of a blank, and it
  // must not be read as one.
  const Bytes pdf = testPdf({{"BT /F1 30 Tf 4 Tc 60 300 Td (URKUNDE) Tj ET", "/MediaBox [0 0 400 400]"}});
  EXPECT_EQ(alle(pdf), "URKUNDE");
  // The new word is longer and set apart in the same way. It must be read as one word again.
  const Bytes neu = mit(pdf, "URKUNDE", "DANKSAGUNG").pdf;
  EXPECT_EQ(alle(neu), "DANKSAGUNG");
}

// The footer gets longer than a line, and there is white below it at 40. The second line may go
// down there, so nothing has to be reported.
TEST(Seitenaufbau, LaengereFusszeileHatPlatz) {
  const Bytes pdf = seite({{50, 300, "Guten Tag"}, {50, 40, "Stadtwerke Lindenau, Amtsgericht Lindenau, HRB 1234"}});
  const InhaltErgebnis neu = mit(pdf, "Stadtwerke", "Energie- und Wasserversorgung");
  EXPECT_TRUE(neu.hinweise.empty());
  EXPECT_LT(ort(neu.pdf, "1234").unten, 35);
}

// The tick boxes of a form have a font of their own and stand in gaps of its lines: these are no cells.
TEST(Seitenaufbau, KaestchenZwischenWorten) {
  // The first text leaves a jump of 10 points behind "ja", from about 98 to 108, and the "X"
  // begins at 99 inside of it. The "O" stands just behind "nein".
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 300 Td [(Erlaubt: ja ) -1000 (nein )] TJ ET BT /F1 10 Tf 99 300 Td [(X) "
                "-2300 (O)] TJ ET",
                "/MediaBox [0 0 400 400]"}});
  // An assertion, because the change below only makes sense if words and boxes are read as one
  // line.
  ASSERT_EQ(alle(pdf), "Erlaubt: ja X nein O");
  // The words before the first box grow. Both boxes have to keep their places between the words,
  // "X" behind "ja" and "O" behind "nein".
  EXPECT_EQ(alle(mit(pdf, "Erlaubt", "Schwimmen ist erlaubt").pdf), "Schwimmen ist erlaubt: ja X nein O");
}

// A list beside running text is no table: what grows there does not tear its paragraphs.
TEST(Seitenaufbau, ZutatenNebenDemRezept) {
  // Both columns have five lines at the same heights, 12 points apart. The left one is a list of
  // short entries, the right one a paragraph.
  const Bytes pdf = seite({{40, 300, "500 g Mehl"},
                           {40, 288, "250 g Butter"},
                           {40, 276, "200 g Zucker"},
                           {40, 264, "4 Eier"},
                           {40, 252, "Zimt"},
                           {150, 300, "Butter und Zucker lange schaumig r\\374hren und"},
                           {150, 288, "die Eier einzeln dazugeben. Dann das Mehl mit"},
                           {150, 276, "dem Backpulver mischen, unterheben und den"},
                           {150, 264, "ganzen Teig d\\374nn auf ein gefettetes Blech"},
                           {150, 252, "streichen."}});
  const Bytes neu = mit(pdf, "Mehl", "Mehl, gesiebt, und mehr").pdf;
  // The list goes down below the entry that got longer, as its lines are entries.
  EXPECT_LT(ort(neu, "250 g").unten, ort(pdf, "250 g").unten - 5);
  // The paragraph beside it does not move, neither at its beginning nor in the middle nor at its
  // end. In a table the lines beside the moved entries would.
  for (const std::string wort : {"Butter und", "die Eier", "streichen"})
    EXPECT_NEAR(ort(neu, wort).unten, ort(pdf, wort).unten, 0.1) << wort;
}

// Names that go on below themselves make no running text of their column: each stays beside its address.
TEST(Seitenaufbau, LangeNamenInDerAdressliste) {
  // Five names that repeat, so that the list is long without being the same in each row.
  const std::array<std::string, 5> namen{"Lehmann", "Kowalski", "Brandtner", "Freytag", "Lindemann"};
  std::vector<Satz> liste;
  int y = 380;
  // Writes a row and goes down by 12. y belongs to the test, so the second line of a long name can
  // be written at the height that comes next.
  const auto zeile = [&](const std::string& name, int nummer) {
    liste.insert(liste.end(), {{20, y, name}, {120, y, "Weg " + std::to_string(nummer)}, {200, y, "Neustadt"}});
    y -= 12;
  };
  zeile("Schneider", 10);
  // Of 22 rows those with i = 3, 10 and 17 have a name of two lines. They have nothing beside the
  // second line, so the column has more lines than its neighbours.
  for (int i = 0; i < 22; ++i) {
    if (i % 7 == 3) {
      zeile("Schneider, vier", 30 + i);
      liste.push_back({20, y, "kleine Kinder"});
      y -= 12;
    } else {
      zeile(namen[size_t(i) % namen.size()], 30 + i);
    }
  }
  const Bytes pdf = seite(liste);
  // "Schneider" in the first row now takes more than one line, just like the long names further
  // below.
  const Bytes neu = mit(pdf, "Schneider", "Schneider, vier kleine Kinder und noch drei weitere").pdf;
  EXPECT_LT(ort(neu, "Lehmann").unten, ort(pdf, "Lehmann").unten - 5);
  // The first row of the loop is "Lehmann" with "Weg 30". After the move both have to be at one
  // height again.
  EXPECT_NEAR(ort(neu, "Lehmann").mitte().y, ort(neu, "Weg 30").mitte().y, 2);
}

// Prices that grew reach into the white beside the names on their left: the next one is still a cell of its own.
TEST(Seitenaufbau, PreisNebenLangemNamen) {
  // The third name reaches almost up to the prices at 169. A price that gets longer to the left
  // could come to stand right behind it.
  const std::array<std::string, 6> namen{"Vogt",          "Neustadt",     "Lehmann-Oster \\326zdemir und",
                                         "Freitag Suppe", "klein hinten", "Lager"};
  std::vector<Satz> liste;
  // Six rows of 18 points: the prices run from 911,95 to 916,95, each with an amount of its own
  // beside it.
  for (int i = 0; i < 6; ++i)
    liste.insert(liste.end(), {{30, 300 - 18 * i, namen[size_t(i)]},
                               {169, 300 - 18 * i, std::to_string(911 + i) + ",95 \\200"},
                               {217, 300 - 18 * i, std::to_string(1588 + i) + ",31"}});
  std::vector<std::pair<std::string, std::string>> schritte;
  // From the last row upwards, each price gets a long word between the number and its currency.
  // Each step is looked up on a page that the steps before have already changed.
  for (const std::string preis : {"916,95 ", "915,95 ", "914,95 "})
    schritte.emplace_back(preis, preis + "Ersatzteilgruppe ");
  const Bytes neu = nacheinander(seite(liste), schritte);
  // The row of the long name was not changed itself. Its price has to stay a cell of its own,
  // although three prices below it are much wider now.
  EXPECT_NE(alle(neu).find("|Lehmann-Oster \303\226zdemir und|913,95 \342\202\254|"), std::string::npos) << alle(neu);
}

// Rows of a price list can stand far apart: amounts beside each other are cells without a neighbour above and below.
TEST(Seitenaufbau, BetraegeInFernenReihen) {
  // The rows are 45 and 55 points apart, so none of the numbers has a close neighbour above or
  // below. Those beside each other are only about 11 points apart.
  const Bytes pdf = seite({{40, 300, "40"},
                           {63, 300, "168,40"},
                           {105, 300, "6736,00"},
                           {152, 300, "R30"},
                           {46, 255, "4"},
                           {63, 255, "103,79"},
                           {111, 255, "415,16"},
                           {152, 255, "R25"},
                           {40, 200, "1.2"},
                           {63, 200, "Lieferung und Montage"}});
  // The amounts stay single cells. In the last row the number and the words behind it are one
  // text, and the gap of about 9 points between them is read as three blanks.
  EXPECT_EQ(alle(pdf), "40|168,40|6736,00|R30|4|103,79|415,16|R25|1.2   Lieferung und Montage");
}

// Numbered dishes with prices are entries each, whatever their numbers look like.
TEST(Seitenaufbau, NummerierteGerichte) {
  // Three of the four dishes have a number, the third has none. All rows are 12 points apart, so
  // that one could be taken for the rest of the dish above it.
  const Bytes pdf = seite({{40, 300, "8. Linsen"},
                           {200, 300, "6,50"},
                           {40, 288, "9. Forelle"},
                           {200, 288, "8,50"},
                           {40, 276, "Spargel mit Schinken"},
                           {200, 276, "7,50"},
                           {40, 264, "10. Eis"},
                           {200, 264, "3,50"}});
  EXPECT_EQ(alle(pdf), "8. Linsen|6,50|9. Forelle|8,50|Spargel mit Schinken|7,50|10. Eis|3,50");
}

// The raised signs behind a dish need their room before the price, too.
TEST(Seitenaufbau, ZeichenVorDemPreis) {
  // The signs have 6 pt and are raised by 4 points. They begin at 115, about one point behind the
  // dish, and belong to it though they are a text of their own.
  const Bytes pdf = seite({{40, 300, "Suppe mit Wurst"}, {160, 300, "7,90"}}, "BT /F1 6 Tf 115 304 Td (a,c,i) Tj ET");
  // Adds 5 to 19 letters of 2.2 points each, so the dish grows by 11 to 42 points in small steps.
  // Somewhere between them the signs no longer fit before the price at 160.
  for (int i = 5; i < 20; ++i) {
    const Bytes neu = mit(pdf, "Suppe", "Suppe" + std::string(size_t(i), 'i')).pdf;
    const PdfRechteck zeichen = ort(neu, "a,c,i"), preis = ort(neu, "7,90");
    // Either the signs end at least 2 points before the price, or the dish has been broken and
    // they are below it. They may never lie on the price.
    EXPECT_TRUE(zeichen.rechts < preis.links - 2 || zeichen.oben < preis.unten) << i;
  }
}

// A heading in the middle has nothing right below it: what begins on the left goes down with it.
TEST(Seitenaufbau, UeberschriftInDerMitteDerKarte) {
  // "Weine" stands at 100 with white below it on the left: the next line begins at 40. It is the
  // heading for what follows.
  const Bytes pdf = seite({{40, 350, "Lachs"},
                           {190, 350, "12,80"},
                           {40, 338, "auf Reibekuchen, mit Dillschmand"},
                           {100, 308, "Weine"},
                           {40, 290, "Riesling"},
                           {190, 290, "6,50"},
                           {40, 278, "Weingut Sonnenhof, trocken, ein Glas"}});
  // The first dish gets a second line, which has to push down the remark below it and then
  // everything else.
  const Bytes neu = mit(pdf, "Lachs", "Lachs aus Norwegen, mit Honig gebeizt").pdf;
  const double weg = ort(pdf, "Weine").unten - ort(neu, "Weine").unten;
  EXPECT_GT(weg, 5);
  // The dish, its price and the remark below the heading all go down as far as the heading itself.
  for (const std::string wort : {"Riesling", "6,50", "Weingut"})
    EXPECT_NEAR(ort(pdf, wort).unten - ort(neu, wort).unten, weg, 0.1) << wort;
}

// Some programs write each word by itself. Numbers and signs below each other are part of their words there.
TEST(Seitenaufbau, WortFuerWort) {
  std::vector<Satz> liste;
  for (int i = 0; i < 5; ++i) {
    const int y = 300 - 12 * i;
    // "Rohr", "Typ" and the number are three texts that stand as far apart as words do. The
    // numbers are exactly below each other, like a column.
    liste.insert(liste.end(), {{40, y, "Rohr"}, {65, y, "Typ"}, {85, y, std::to_string(15 + i)}});
    liste.insert(liste.end(), {{200, y, std::to_string(12 + i) + ",50"}, {228, y, "\\200"}});
  }
  // The first 43 bytes are two whole rows: the sign for the euro takes three bytes in UTF-8. Name
  // and number are one text, price and currency another.
  EXPECT_EQ(alle(seite(liste)).substr(0, 43), "Rohr Typ 15|12,50 €|Rohr Typ 16|13,50 €");
}

// Short headings above wide numbers stand closer to each other than cells do, also where the row is one text.
TEST(Seitenaufbau, KoepfeUeberZahlen) {
  std::string zahlen;
  // The numbers are 25 points wide and 46 apart, so the white between them is 21 points.
  for (int i = 0; i < 4; ++i)
    for (const int x : {130, 176, 222})
      zahlen += " 1 0 0 1 " + std::to_string(x) + " " + std::to_string(328 - 12 * i) + " Tm (12,50) Tj";
  // The headings are put in at 120 and 340, above the first row of numbers at 328. Only the way
  // they are written changes between the two pages.
  const auto pdf = [&](const std::string& koepfe) {
    return testPdf({{"BT /F1 10 Tf 1 0 0 1 120 340 Tm " + koepfe + zahlen + " ET", "/MediaBox [0 0 400 400]"}});
  };
  // The headings leave only about 9 and 10 points between them, and each has a blank at its end.
  // Once they are moved with Td, once with jumps in one array.
  for (const std::string koepfe :
       {"(Lager ) Tj 37 0 Td (Einkauf ) Tj 46 0 Td (Verkauf) Tj", "[(Lager ) -800 (Einkauf ) -1100 (Verkauf)] TJ"})
    EXPECT_TRUE(alle(pdf(koepfe)).starts_with("Lager|Einkauf|Verkauf|")) << alle(pdf(koepfe));
}

// In a spreadsheet they stand as close as words.
TEST(Seitenaufbau, ZahlenSindZellen) {
  std::vector<Satz> saetze;
  for (int i = 0; i < 4; ++i) {
    const int y = 300 - 13 * i;
    // "1000" ends at 86.2 and the name begins at 89, which leaves 2.8 points, as much as a blank.
    // Between the number at 194 and the amount at 208 it is hardly more.
    saetze.push_back({64, y, "100" + std::to_string(i)});
    saetze.push_back({89, y, std::vector<std::string>{"Stuhl", "Schreibtisch", "Aktenschrank", "Lampe"}[size_t(i)]});
    saetze.push_back({194, y, "2" + std::to_string(i)});
    saetze.push_back({208, y, "51" + std::to_string(i) + ",20"});
  }
  const Bytes pdf = seite(saetze);
  // Still each is a cell of its own, as the same edges come back in all four rows.
  EXPECT_TRUE(alle(pdf).starts_with("1000|Stuhl|20|510,20|1001|Schreibtisch|21")) << alle(pdf);
  // A shorter amount has room, so there is nothing to report.
  EXPECT_TRUE(mit(pdf, "511,20", "9,90").hinweise.empty());
  // A number that has no room runs over its neighbour: the user must know.
  EXPECT_EQ(mit(pdf, "21", "21.000.000").hinweise.size(), 1U);
  // A cell of two lines among them.
  for (Satz& z : saetze)
    if (z.y < 270) z.y -= 13;
  // The loop above has moved the last row from 261 down to 248. The free height now holds the
  // second line of the cabinet, which stands in the row at 274 above it.
  saetze.push_back({89, 261, "mit Glas"});
  // Each number still has to end with a bar, so it is not joined to the name 3 points behind it,
  // also in the row with two lines and in the one after it.
  for (const char* nummer : {"1000|", "1001|", "1002|", "1003|"})
    EXPECT_NE(alle(seite(saetze)).find(nummer), std::string::npos) << alle(seite(saetze));
}

// Words in the margin stand on one line with something in the text. When that goes down they have
// to go along, and further below a wide gap takes up the move.
TEST(Seitenaufbau, WorteAmRandGehenMit) {
  const Bytes pdf = seite({{90, 300, "Ein Absatz, der gleich l\\344nger wird und dann das, was"},
                           {90, 288, "unter ihm steht, nach unten schiebt."},
                           {30, 268, "Auszug"},
                           {90, 268, "Feld"},
                           {90, 248, "Dieses Feld fasst zusammen, was in der Arbeit steht."},
                           {30, 200, "Nachtrag"},
                           {90, 200, "Liste"}});
  const Bytes laenger = mit(pdf, "gleich", "gleich um mindestens eine ganze Zeile").pdf;
  // One line of 12 points: the paragraph needs one more, and the row below it goes down by that.
  EXPECT_NEAR(ort(laenger, "Feld").unten, ort(pdf, "Feld").unten - 12, 0.1);
  // The word in the margin has nothing above it that grew. It moves only because it shares its
  // line with "Feld".
  EXPECT_NEAR(ort(laenger, "Auszug").unten, ort(pdf, "Auszug").unten - 12, 0.1);
  EXPECT_EQ(ort(laenger, "Nachtrag"), ort(pdf, "Nachtrag"));  // the gap above is wide enough
}

// The heading on the left does not come to stand beside the end of the job above it, nor a note beside the total.
TEST(Seitenaufbau, WasFolgtBleibtDarunter) {
  // A long end that is used for all pages of this test. It forces at least one more line wherever
  // it is added; the two octal bytes are an "ä" in UTF-8.
  const std::string laenger = " im Netz und in vielen anderen St\303\244dten der ganzen Region";
  // The left column has only the years, the right one several lines for each. The heading
  // "Ausbildung" stands on the left between two jobs and has nothing beside it.
  const Bytes lebenslauf = seite({{50, 360, "2019 - heute"},
                                  {150, 360, "Projektleiterin in Bonn"},
                                  {150, 348, "Planung von Neubauten"},
                                  {150, 336, "Aufsicht und Abnahme"},
                                  {50, 318, "2014 - 2019"},
                                  {150, 318, "Ingenieurin in K\\366ln"},
                                  {150, 306, "Entwurf von Leitungen"},
                                  {50, 293, "Ausbildung"},
                                  {50, 280, "2009 - 2014"},
                                  {150, 280, "Studium in Aachen"}});
  Bytes neu = mit(lebenslauf, "Neubauten", "Neubauten" + laenger).pdf;
  // The last line of the job above has to stay above the heading, with 2 points of tolerance for
  // letters that reach out of their line.
  EXPECT_GT(ort(neu, "Leitungen").unten, ort(neu, "Ausbildung").oben - 2);
  // The heading in turn has to stay above the row that it opens.
  EXPECT_GT(ort(neu, "Ausbildung").unten, ort(neu, "Studium").oben - 2);
  // A list in the margin has lines of its own, though one of them begins beside one of the text.
  std::vector<Satz> mitRand{{50, 372, "Kontakt"},    {50, 360, "Telefon"},
                            {50, 348, "Sprachen"},   {50, 336, "Deutsch"},
                            {50, 324, "Englisch"},   {50, 312, "Polnisch"},
                            {50, 300, "Hobbys"},     {50, 288, "Schach"},
                            {150, 366, "Seit 2019"}, {150, 353, "Leiterin der Planung"}};
  // These lines are 13 points apart and those of the list in the margin 12. Their heights agree
  // only by chance.
  for (int i = 0; i < 5; ++i) mitRand.push_back({150, 339 - 13 * i, "Aufgabe Nummer " + std::to_string(i)});
  neu = mit(seite(mitRand), "Planung", "Planung" + laenger).pdf;
  // "Deutsch" was at 336 and "Schach" at 288. The 48 points between them stay, so the list was not
  // stretched to follow the lines of the text.
  EXPECT_NEAR(ort(neu, "Deutsch").unten - ort(neu, "Schach").unten, 48, 3);
  // The totals begin at 230, where no column of the rows above begins, and the note below them at
  // 50. By its column alone the note has nothing to do with the totals.
  const Bytes rechnung = seite({{50, 360, "1"},
                                {80, 360, "Beratung"},
                                {300, 360, "95,00"},
                                {50, 346, "2"},
                                {80, 346, "Anfahrt"},
                                {300, 346, "35,00"},
                                {230, 332, "Zwischensumme 130,00"},
                                {230, 318, "Gesamtbetrag 130,00"},
                                {50, 304, "Bitte beachten Sie die R\\374ckseite"}});
  neu = mit(rechnung, "Beratung", "Beratung vor Ort mit allen Beteiligten" + laenger).pdf;
  // When the rows grow, the note has to stay below the last total and may not stand beside it.
  EXPECT_GT(ort(neu, "Gesamtbetrag").unten, ort(neu, "beachten").oben - 2);
  // Here the labels of the totals stand in the middle column at 200, and the greeting at 50 is
  // below the first column, which ends higher up.
  const Bytes summe = seite({{50, 360, "Beratung"},
                             {200, 360, "2"},
                             {300, 360, "95,00"},
                             {50, 346, "Anfahrt"},
                             {200, 346, "1"},
                             {300, 346, "35,00"},
                             {200, 332, "netto"},
                             {297, 332, "130,00"},
                             {200, 318, "brutto"},
                             {297, 318, "154,70"},
                             {50, 300, "Mit freundlichen Gr\\374\\337en"}});
  neu = mit(summe, "130,00", "130,00 Euro vor Steuern und anderen Abgaben").pdf;
  // It is a cell at the right that grows this time. The totals go down, and the greeting may not
  // stand level with the last of them.
  EXPECT_GT(ort(neu, "brutto").unten, ort(neu, "Mit freund").oben - 2);
}

// The dots of a contents entry give way also when the new title has a letter that the font of the
// page does not have and that must be written in another one.
TEST(Seitenaufbau, PunkteWeichenAuchFremdenBuchstaben) {
  const std::string punkte(40, '.');
  const Bytes pdf = seite({{50, 360, "Einleitung" + punkte + "3"}, {50, 346, "Aufbau" + punkte + "5"}});
  const Bytes neu = mit(pdf, "Einleitung", "Vorwort von \u0141ukasz").pdf;
  const PdfRechteck eintrag = ort(neu, "Vorwort");
  // The right end, where the number stands, stays within a point. The title can therefore only
  // have grown at the cost of the dots.
  EXPECT_NEAR(eintrag.rechts, ort(pdf, "Einleitung").rechts, 1);
  EXPECT_NEAR(ort(neu, "Aufbau").oben, ort(pdf, "Aufbau").oben, 0.1) << "it stays one line";
}

// A menu whose dishes and prices change every week.
TEST(Seitenaufbau, PunkteWeichenNameUndPreis) {
  const std::string punkte(40, '.');
  const Bytes pdf = seite({{50, 360, "Suppe" + punkte + "8,50 Euro"}, {50, 346, "Salat" + punkte + "9,20 Euro"}});
  // Each change is made to the result of the one before. Small errors of the dots would add up
  // over the weeks, and the check always compares with the first page.
  Bytes neu = pdf;
  // Remembers what the menu says at the moment, as the next change has to search for these words.
  std::string gericht = "Suppe", preis = "8,50";
  for (const auto& [name, betrag] : {std::pair("Kleine Fischsuppe", "12,50"),
                                     {"Lachs", "12,80"},
                                     {"Pilzragout", "7,00"},
                                     {"Eis", "14,90"},
                                     {"Scholle nach Art", "8,00"},
                                     {"Zander", "9,10"}}) {
    neu = mit(neu, gericht, name).pdf;
    neu = mit(neu, preis, betrag).pdf;
    gericht = name;
    preis = betrag;
    // Longer and shorter names come in turn, so dots have to be taken away and put back again. The
    // right end may be off by no more than 0.3 points after all of it.
    EXPECT_NEAR(ort(neu, gericht).rechts, ort(pdf, "Suppe").rechts, 0.3) << gericht;
    // Reads the price with another program. Price and currency have to be together there, with a
    // blank and without dots between them.
    EXPECT_NE(ausgabe("pdftotext {} -", neu).find(preis + " Euro"), std::string::npos);
  }
  EXPECT_EQ(ort(neu, "Salat"), ort(pdf, "Salat"));
}

// Each round leaves as much white above it as the next one needs to find it; on a full page its words tell.
TEST(Seitenaufbau, DieSeitenzahlBleibtStehen) {
  // With 80 there is much white between the last line and the page number at 18, with 30 only the
  // 12 points that the lines have among themselves.
  for (const int unten : {80, 30}) {
    std::vector<Satz> saetze{{180, 18, "Seite 1"}};
    // Twenty-five lines of 12 points fill the page down to the chosen height. Each ends without a
    // full stop and has the same words.
    for (int y = unten + 24 * 12; y >= unten; y -= 12)
      saetze.push_back({50, y, "Diese Zeile steht f\\374r sich allein auf der Seite, Nummer"});
    Bytes pdf = seite(saetze);
    const PdfRechteck zahl = ort(pdf, "Seite 1");
    // The lines get longer, shorter and longer again, and each round works on the file of the one
    // before.
    for (const std::string neu :
         {"Diese lange und breite Zeile samt allem, was dazu", "Jede", "Diese noch viel laengere"})
      pdf = mit(pdf, "Zeile", neu).pdf;
    EXPECT_NEAR(ort(pdf, "Seite 1").unten, zahl.unten, 0.1) << unten;
  }
}

// "Alle ersetzen" goes from the bottom up: with the lower text changed, both lines look like one paragraph.
TEST(Seitenaufbau, ZweiTexteWachsenNacheinander) {
  // Two texts in one block, one below the other. The first ends with an abbreviation, and the
  // number that belongs to it begins the next line.
  const std::string
      oben = "Kundennummer 0815 4711 \\267 Rechnungsnr. 0024-000123 \\267 Steuernummer 143/815/08150 \\267 USt-IdNr.",
      mitte =
          "DE123456789 \\267 Steuer-ID 12 345 678 901 \\267 RV-Nr. 65 170839 J 003 \\267 Kfz B-AB 1234 \\267 PLZ "
          "01099 Dresden \\267 04109";
  // The lines are 12 points apart in one text object on a page 612 wide. The third line has only
  // one word.
  const Bytes pdf = testPdf({{"BT /F1 10 Tf 12 TL 57 804 Td (" + oben + ") Tj T* (" + mitte + ") Tj T* (Leipzig) Tj ET",
                              "/MediaBox [0 0 612 842]"}});
  std::vector<TextAenderung> beide;
  for (const TextObjektInfo& t : texte(pdf)) {
    TextAenderung a{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = t.bearbeitungsText()};
    // The word occurs in both texts, so both get longer, and each needs room that the other one
    // has.
    a.neu = ersetzt(a.alt, "Steuer", "Steuer samt allem Zubeh\u00F6r und mehr");
    // Puts each change before those already there, so the lower text comes first in the list. The
    // writer then meets the upper one when the lower has already changed.
    beide.insert(beide.begin(), std::move(a));
  }
  // Reading has to find two texts, or there would not be two changes whose order could matter.
  ASSERT_EQ(beide.size(), 2U);
  const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, beide}}})).pdf;
  // The end of the first text has to stay above the beginning of the second, with 3 points of
  // tolerance, so neither is written over the other.
  EXPECT_GT(ort(neu, "USt-IdNr.").unten, ort(neu, "DE123456789").oben - 3);
}

// The sentence below the answer in its gap is one text: its end would be hidden.
TEST(Seitenaufbau, AntwortenVerdeckenNichtsStill) {
  // The answer stands 2 points above the line that is typed into the sentence, as a text of its
  // own. The words behind the gap leave it only that much room.
  const Bytes pdf = seite(
      {{50, 340, "Die Hauptstadt von Frankreich hei\\337t __________ und liegt an der Seine."}, {215, 342, "Paris"}});
  // Both answers fit into the gap, so the user is told nothing.
  EXPECT_TRUE(mit(pdf, "Paris", "Lyon").hinweise.empty());
  EXPECT_TRUE(mit(pdf, "Paris", "Parigi").hinweise.empty());
  // This one is longer than the gap and would cover what follows. It is written, but with exactly
  // one hint.
  EXPECT_EQ(mit(pdf, "Paris", "Paris oder Versailles").hinweise.size(), 1U);
}

// They have marks of their own, which say what they stand for.
TEST(Seitenaufbau, VerbundeneBuchstabenBleibenInIhremWort) {
  // The two letters stand between marks with a text of their own, as programs write a ligature.
  // The word "effektvoll" is therefore in three pieces in each line.
  const std::string wort = "e) Tj /Span <</ActualText (ff)>> BDC (ff) Tj EMC (ektvoll ";
  std::string inhalt = "BT /F1 10 Tf 12 TL 50 340 Td";
  for (int i = 0; i < 4; ++i)
    inhalt += " (Dieser Absatz Nummer " + std::to_string(i) + " geht " + wort + "weiter bis zum Rand) Tj T*";
  const Bytes pdf = testPdf({{inhalt + " (und endet.) Tj ET", "/MediaBox [0 0 400 400]"}});
  // The longer words move the breaks of the whole paragraph, so the marked pieces are written anew
  // at other places.
  const std::string neu =
      ausgabe("pdftotext -raw {} -", mit(pdf, "Nummer 0", "der neuen Zeitung mit der Nummer 0").pdf);
  size_t ganze = 0;
  // Counts how often the word is read whole. There were four lines with it, so it must be found
  // four times, no matter where the lines are broken now.
  for (size_t i = neu.find("effektvoll"); i != neu.npos; i = neu.find("effektvoll", i + 1)) ++ganze;
  EXPECT_EQ(ganze, 4U) << neu;
}

// Without a character map only their names say what they stand for. PDFium tells their codes.
TEST(Seitenaufbau, VerbundeneBuchstabenOhneTafel) {
  // 256 times "500 ": ersetzt() replaces each "x", so all codes of the font get the same width.
  const std::string breiten = ersetzt(std::string(256, 'x'), "x", "500 ");
  // Code 1 has the name "f_f" in the Differences, and the font has no ToUnicode map. "Ho\001mann"
  // has to be read from that name alone.
  const Bytes pdf = testPdf(
      {{"BT /F2 10 Tf 50 340 Td (Ho\001mann) Tj ET", "/MediaBox [0 0 400 400] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Eigene /Encoding << /Differences [1 /f_f] >> /FirstChar 0 /LastChar "
       "255 /Widths [" +
           breiten + "] /FontDescriptor 7 0 R >>",
       "<< /Type /FontDescriptor /FontName /Eigene /Flags 32 >>"});
  EXPECT_EQ(alle(pdf), "Hoffmann");
  // The new name has one "f" less. The ligature has to go, as it cannot be cut in half.
  EXPECT_EQ(alle(mit(pdf, "Hoffmann", "Hofmann").pdf), "Hofmann");
  // The words stay the same and only become bold. The text is written anew, and the ligature must
  // not be lost on the way.
  TextAenderung fett{.rechteck = ort(pdf, "Ho"), .alt = "Hoffmann", .neu = "Hoffmann"};
  fett.fett = true;
  EXPECT_EQ(alle(abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {fett}}}})).pdf), "Hoffmann");
}

// Ghostscript writes maps in which "ff" reads "昀昀".
TEST(Seitenaufbau, VertauschteLigaturen) {
  // The map gives code 1 the value <66006600>. That is twice the letter "f" with its two bytes
  // exchanged, while the codes from 20 to 7E are mapped as usual.
  const std::string
      karte = "1 beginbfrange <20> <7E> <0020> endbfrange 2 beginbfchar <01> <66006600> <02> <6600CF00> endbfchar",
      breiten = ersetzt(std::string(256, 'x'), "x", "500 ");
  // The three objects behind the page are the font, its descriptor and the map, numbers 6, 7 and
  // 8. The length of the map has to be the number of its bytes, so it is taken from the string.
  const Bytes pdf = testPdf(
      {{"BT /F2 10 Tf 50 340 Td (Ho\001mann O\002ce) Tj ET",
        "/MediaBox [0 0 400 400] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /TrueType /BaseFont /Eigene /Encoding /WinAnsiEncoding /FirstChar 0 /LastChar 255 "
       "/Widths [" +
           breiten + "] /FontDescriptor 7 0 R /ToUnicode 8 0 R >>",
       "<< /Type /FontDescriptor /FontName /Eigene /Flags 32 >>",
       "<< /Length " + std::to_string(karte.size()) + " >>\nstream\n" + karte + "\nendstream"});
  // Both codes have to be read as the letters they show: code 1 as "ff" and code 2 as "ffi".
  EXPECT_EQ(alle(pdf), "Hoffmann Office");
  // Writes more behind the name. The word "Office", whose ligature was not touched, has to be read
  // as before.
  const Bytes neu = mit(pdf, "Hoffmann", "Hoffmann und Ott").pdf;
  EXPECT_EQ(alle(neu), "Hoffmann und Ott Office");
}

// New words in front of a label push the label itself into a second line, as its column ends at
// 130. The rows below have to make room for that.
TEST(Seitenaufbau, NeueZeileVorDerAlten) {
  const Bytes pdf = seite({{50, 340, "Kundennummer:"},
                           {130, 340, "4711"},
                           {50, 328, "Datum:"},
                           {130, 328, "12. Mai"},
                           {50, 316, "Betreff:"},
                           {130, 316, "Heizung"},
                           {50, 304, "Telefon:"},
                           {130, 304, "0221 1234"}});
  const Bytes neu = mit(pdf, "Kundennummer", "samt allem anderen Kundennummer").pdf;
  // The new words stand above the old one, by at least 5 points.
  EXPECT_GT(ort(neu, "samt").unten, ort(neu, "Kundennummer").unten + 5);
  // The next row begins below the label that went down, not beside it.
  EXPECT_LT(ort(neu, "Datum").oben, ort(neu, "Kundennummer").unten + 3);
}

// As wide as the gaps inside of its parts are those between them.
TEST(Seitenaufbau, GedehnteZeilen) {
  // The blanks in the second text are 2.78 + 19.22 = 22 points wide. "Schneider" ends at 95 and
  // the text begins at 117, which is the same 22 points, so it is one stretched line.
  const Bytes pdf = seite({{50, 340, "Schneider"}}, "BT /F1 10 Tf 19.22 Tw 117 340 Td (und S\\366hne Pumpen) Tj ET");
  // Splitting into words and joining them again takes out repeated blanks. How many blanks stand
  // for a wide gap does not matter here.
  EXPECT_EQ(verbunden(woerter(alle(pdf)), " "), "Schneider und S\u00F6hne Pumpen");
  // The same places without the stretched blanks: now the gap is much wider than those between the
  // words and parts two texts.
  EXPECT_EQ(alle(seite({{50, 340, "Schneider"}, {117, 340, "und S\\366hne Pumpen"}})),
            "Schneider|und S\u00F6hne Pumpen");
}

// At both ends, where all have as many digits: they grow as amounts do, but not those at the page's left edge.
TEST(Seitenaufbau, PreiseEndenUntereinander) {
  // All prices have five digits, so they agree at the left and at the right end. The heading "Mai"
  // begins at 254 and ends with them at about 270, which speaks for the right end.
  const Bytes pdf = seite({{50, 340, "Zimmer"},
                           {254, 340, "Mai"},
                           {50, 328, "klein"},
                           {240, 328, "489,00"},
                           {50, 316, "mit Balkon"},
                           {240, 316, "549,00"},
                           {50, 304, "im Turm"},
                           {240, 304, "949,00"}});
  EXPECT_NEAR(ort(mit(pdf, "949,00", "1.049,00").pdf, "1.049,00").rechts, ort(pdf, "949,00").rechts, 0.5);
  // Times at the left edge of the page agree at both ends as well. Here the left one has to stay
  // when "Uhr" is added.
  const Bytes links = seite({{50, 340, "18.30"}, {50, 328, "19.30"}, {130, 328, "Konzert"}, {130, 340, "Einlass"}});
  EXPECT_NEAR(ort(mit(links, "19.30", "19.30 Uhr").pdf, "19.30 Uhr").links, ort(links, "19.30").links, 0.5);
}

// The colour behind a heading is hardly higher than it, and those beside it stay as high. Where it is hardly wider
// than its words either, it is no mark on them.
TEST(Seitenaufbau, FarbigeKoepfeWachsenMit) {
  // With 70 the colour goes on far behind the word, with 54 it ends about 3 points behind it, like
  // a mark on the words.
  for (const int breit : {70, 54}) {
    // The bars go from 336 to 349. The white fill is set last, so it is the colour in which the
    // words are written.
    const Bytes pdf = seite({{52, 340, "Zimmer"}, {152, 340, "September"}, {50, 322, "klein"}, {150, 322, "489,00"}},
                            "0.1 0.3 0.6 rg 50 336 100 13 re f 150 336 " + std::to_string(breit) + " 13 re f 1 g ");
    const Bytes neu = mit(pdf, "September", "September im Hotel").pdf;
    // The heading has two lines now: "Hotel" stands below "September".
    EXPECT_LT(ort(neu, "Hotel").oben, ort(neu, "September").unten + 4);
    // Compares the colour at 328, below the old bars, with that at 338 inside of them. It is
    // measured in both bars, since the one beside the longer heading has to get as high.
    for (const int x : {140, 148 + breit}) EXPECT_EQ(farbeBei(neu, x, 328), farbeBei(pdf, x, 338)) << x;
  }
}

// A risk in its colour, in a row between rules that grows: the colour fills its cell.
TEST(Seitenaufbau, FarbigeFelderFuellenIhreZelle) {
  // The coloured field fills the first cell from 336 to 350, and the rules are drawn as thin
  // rectangles. So fields and rules are the same kind of shape and differ only in size.
  std::string linien = "0.6 0.8 0.4 rg 50 336 50 14 re f 0 g ";
  for (const int y : {350, 336, 322}) linien += "50 " + std::to_string(y) + " 180 0.5 re f ";
  for (const int x : {50, 100, 230}) linien += std::to_string(x) + " 322 0.5 28 re f ";
  // Two rows of 14 points with a number and a task each. The first number stands on the coloured
  // field.
  const Bytes pdf = seite({{70, 340, "12"}, {104, 340, "Leitern warten"}, {70, 326, "8"}, {104, 326, "Lager"}}, linien);
  const Bytes neu = mit(pdf, "Leitern warten", "Leitern warten, Plaketten an ihnen erneuern").pdf;
  // The second row has to go below 326, its old baseline: the first one has grown.
  EXPECT_LT(ort(neu, "Lager").oben, 326);
  // At 329 there was the second row before. Now the colour of the first cell has to be there.
  EXPECT_EQ(farbeBei(neu, 60, 329), farbeBei(pdf, 60, 343));
}

// A justified line can end in the box beside it, with a blank.
TEST(Seitenaufbau, FremdeLeereInEinemKasten) {
  // The blank at 150 and 343 belongs to the line on the left, yet it stands where the box begins,
  // 3 points above its words.
  const Bytes pdf = seite({{50, 343, "Fahrr\\344der stehen im"}, {150, 343, " "}, {150, 340, "ab 489 Euro"}});
  // A longer price has to stay on its own line and may not go up or down to that of the blank.
  EXPECT_NEAR(ort(mit(pdf, "489", "1.049").pdf, "1.049").unten, ort(pdf, "489").unten, 0.5);
  EXPECT_NEAR(ort(mit(pdf, "ab 489 Euro", "nur 99 Euro").pdf, "nur").unten, ort(pdf, "489").unten, 0.5);
}

// What grows beside a column of running text does not part it from its heading.
TEST(Seitenaufbau, UeberschriftenBehaltenIhrenText) {
  // On the right a title and a heading stand above a paragraph, with 11 and 12 points between
  // them. On the left two lines belong to something else.
  const Bytes pdf = seite({{50, 340, "Streichelzoo"},
                           {50, 325, "Turm mit Blick"},
                           {220, 340, "Hunde"},
                           {220, 329, "Wege"},
                           {220, 317, "Alle Wege sind mit dem Rollstuhl"},
                           {220, 305, "befahrbar, nur nicht der zum hohen"},
                           {220, 293, "Turm am See und der durch den"},
                           {220, 281, "alten Wald."}});
  // The left text gets several lines more and reaches down beside the paragraph on the right.
  const Bytes neu = mit(pdf, "Blick", "einem Blick, der weit \u00FCber das ganze Tal bis zu den Bergen reicht").pdf;
  EXPECT_LT(ort(neu, "Bergen").unten, ort(pdf, "Blick").unten - 10);
  // Nothing on the right moves. If only the paragraph had gone down, its heading would have stayed
  // alone above it.
  EXPECT_NEAR(ort(neu, "Alle Wege").unten, ort(pdf, "Alle Wege").unten, 0.1);
}

// Nothing stands below them that would tell where their columns end.
TEST(Seitenaufbau, KoepfeNebeneinander) {
  // The gaps are about 11 and 12 points wide, more than between words, but there is no second row
  // to confirm that these are columns.
  EXPECT_EQ(alle(seite({{50, 340, "Abflughafen"}, {114, 340, "Ankunft"}, {160, 340, "Tag der Reise"}})),
            "Abflughafen|Ankunft|Tag der Reise");
  // Puts a text into marked content as a heading cell. The number says which cell it belongs to,
  // and texts with the same number share one.
  const auto markiert = [](const std::string& text, int x, int nummer) {
    return "/TH << /MCID " + std::to_string(nummer) + " >> BDC BT /F1 10 Tf " + std::to_string(x) + " 340 Td (" + text +
           ") Tj ET EMC ";
  };
  // One line below the headings fills the white between them, so the lines below say nothing about
  // columns.
  const Satz darunter{50, 328, "Was darunter steht, reicht in jede Luecke"};
  // Two numbers, two cells. The gap is only 5.6 points, and the tags alone part the words.
  EXPECT_EQ(alle(seite({darunter}, markiert("Summe", 50, 0) + markiert("Anteil", 90, 1))),
            "Summe|Anteil|" + darunter.text);
  // With the same number for both they are one text, and the gap is read as two blanks.
  EXPECT_EQ(alle(seite({darunter}, markiert("Summe", 50, 0) + markiert("Anteil", 90, 0))),
            "Summe  Anteil|" + darunter.text);
  // Close ones, in the middle of their columns.
  EXPECT_EQ(alle(seite({{52, 340, "Haupt"}, {84, 340, "Nacht"}, {60, 328, "en"}, {93, 328, "te"}})),
            "Haupt|Nacht|en|te");
}

// Text processors write the hyphen at a line's end as a text of its own; on turned pages PDFium tells it in another
// way.
TEST(Seitenaufbau, DasZeichenHinterDemBetrag) {
  // In the second break the amount ends one line and its sign begins the next. It still belongs to
  // the sentence, and the full stop behind it does, too.
  EXPECT_EQ(alle(seite({{50, 300, "Wir empfehlen f\\374r das Glas Honig 6,50 \\200, f\\374r"},
                        {50, 288, "das kleine Glas 3,80 \\200. Das Pfand betr\\344gt 0,50"},
                        {50, 276, "\\200."}})),
            "Wir empfehlen für das Glas Honig 6,50 €, für das kleine Glas 3,80 €. Das Pfand beträgt 0,50 €.");
}

// The hyphen at the end of a line is a text object of its own. It has to join its word, and then
// go away when the two halves are put together.
TEST(Seitenaufbau, GetrennteWoerter) {
  // The second round turns the whole page by 90 degrees: the matrix sends a point (x, y) to (400 -
  // y, x). The lines then run upwards.
  for (const std::string davor : {"", "0 1 -1 0 400 0 cm"})
    EXPECT_EQ(alle(seite({{50, 340, "Der Kuchen und das Fleisch vom Grill wird ge"},
                          {246, 340, "-"},
                          {50, 328, "grillt und dann in der Sonne mit allen ge"},
                          {226, 328, "-"},
                          {50, 316, "gessen."}},
                         davor)),
              "Der Kuchen und das Fleisch vom Grill wird gegrillt und dann in der Sonne mit allen gegessen.")
        << davor;
}

// A text processor writes a protected blank as a text of its own, which PDFium tells as a common one.
TEST(Seitenaufbau, GeschuetzteLeerzeichen) {
  // The protected blank at 132 and the words at 135 are texts of their own. What is read there
  // looks like any other blank, at which a line may be broken.
  const std::string preis = "Der Preis ist 12,50";
  const Bytes pdf = seite({{50, 340, preis}, {132, 340, "\\240"}, {135, 340, "\\200 im Laden und am Stand"}});
  // The added words get longer with n, from 2 to 58 and from 21 to 49 letters. So the break comes
  // at other places, and at some of them right before the sign.
  for (size_t n = 1; n < 30; n += 2) {
    const Bytes neu = mit(pdf, "Preis", "Preis " + std::string(2 * n, 'i') + " " + std::string(n + 20, 'n')).pdf;
    const auto dokument = abwarten(PdfDocument::openData(neu));
    // No line may begin with the sign for the euro, as the protected blank holds it to its amount.
    for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0])))
      EXPECT_FALSE(getrimmt(z.text).starts_with("€")) << n;
  }
}

// The last line of a page can be nearly as long as the others, and stand in the middle by chance.
TEST(Seitenaufbau, LangeZeilenSindNichtZentriert) {
  // Five full lines and a short last one, with a list below them, so that the page has text that
  // clearly begins at 50.
  std::string inhalt = "BT /F1 10 Tf 12 TL 50 360 Td";
  for (int i = 0; i < 5; ++i)
    inhalt += " (Der Motor zeigt eine rote Lampe an, wenn es ihm zu warm wird, und ruht) Tj T*";
  inhalt += " (danach.) Tj ET";
  // The list is indented to 68, with a dot and the words 14 points behind it.
  for (const int y : {280, 266, 252})
    inhalt += " BT /F1 10 Tf 68 " + std::to_string(y) + " Td (\\267) Tj 14 0 Td (Die Pumpe braucht Luft) Tj ET";
  const std::string lang = "Hinweis: Die Pumpe wird vor jeder Wartung vom Netz getrennt, siehe";
  // Measures the last line on a page of its own first. The page is then made exactly 100 points
  // wider, so the line has 50 on both sides and its middle is that of the page.
  const double breite = ort(seite({{50, 100, lang}}), "Hinweis").breite();
  inhalt += " BT /F1 10 Tf 50 234 Td (" + lang + ") Tj ET";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 " + std::to_string(100 + breite) + " 400]"}});
  const Bytes neu = mit(pdf, "jeder Wartung", "jeder noch so kleinen Wartung").pdf;
  // The beginning of the line stays at the margin, and the new second line begins there, too.
  // Centred lines would both have moved.
  EXPECT_NEAR(ort(neu, "Hinweis").links, ort(pdf, "Hinweis").links, 0.2);
  EXPECT_NEAR(ort(neu, "siehe").links, ort(pdf, "Hinweis").links, 1.5);
}

// Browsers set cells in the middle of their rows: none of the times is level with its day. They stayed where they were,
// beside other days.
TEST(Seitenaufbau, ZellenInDerMitteIhrerReihe) {
  const std::vector<std::string> tage{"Montag", "Dienstag", "Mittwoch", "Freitag"};
  std::vector<Satz> plan;
  for (size_t i = 0; i < tage.size(); ++i) {
    // The rows are 30 points apart. In the second column two lines stand 6 points above and below
    // the height of the day, so none of them is level with it.
    const int y = 340 - 30 * int(i);
    const std::string nummer = std::to_string(i + 1);
    plan.insert(plan.end(), {{50, y, tage[i]},
                             {120, y + 6, "Stunde " + nummer},
                             {120, y - 6, "bis Pause " + nummer},
                             {200, y, "Thema " + nummer}});
  }
  const Bytes pdf = seite(plan);
  // The last cell of the first row gets four lines, which reach into the second row.
  const Bytes neu = mit(pdf, "Thema 1", "Thema 1\nund noch\neines, das\nlange dauert").pdf;
  const auto weg = [&](const std::string& text) { return ort(pdf, text).unten - ort(neu, text).unten; };
  // The row that grew stays where it is, with all of its cells.
  for (const char* text : {"Montag", "Stunde 1", "bis Pause 1"}) EXPECT_NEAR(weg(text), 0, 0.1) << text;
  EXPECT_GT(weg("Dienstag"), 10);
  // In every other row the three texts have to go down as far as their day. Each is compared with
  // its own day, so also a row that moved differently would be found.
  for (size_t i = 1; i < tage.size(); ++i)
    for (const char* text : {"Stunde ", "bis Pause ", "Thema "})
      EXPECT_NEAR(weg(text + std::to_string(i + 1)), weg(tage[i]), 0.1) << text << i + 1;
}

// Spreadsheets leave hardly any room between rows, and number each beside the last line of its text.
TEST(Seitenaufbau, CellsAtTheBottomOfTheirRows) {
  // Each entry is a cell with one or two lines. The second line is the one beside which the number
  // and the price stand.
  const std::vector<std::vector<std::string>> artikel{
      {"Lenker Trekking", "2,0 x 47"},  {"Speiche E-Bike"}, {"Kassette Sport 28"},
      {"Ritzel Trekking", "2,0 x 47"},  {"Felge Sport 28"}, {"Schaltzug", "Standardteil"},
      {"Speiche Trekking", "2,0 x 47"}, {"Felge Kinder 20"}};
  std::string inhalt;
  double y = 380;
  const auto text = [&](double x, const std::string& t) {
    inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  for (size_t i = 0; i < artikel.size(); ++i) {
    y -= artikel[i].size() > 1 ? 12.1 : 12.8;
    for (size_t k = 0; k < artikel[i].size(); ++k) {
      if (k > 0) y -= 11.7;
      text(100, artikel[i][k]);
    }
    // Written after the lines of the cell, when y is that of the last one. The number and the
    // price therefore stand at the foot of the row.
    text(50, "300" + std::to_string(i));
    text(190, "8" + std::to_string(i) + ",50");
  }
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
  // "Standardteil" is the second line of one cell, and "Speiche Trekking" is the first of the
  // next. They are 12.1 points apart, and no text may contain both.
  for (const TextObjektInfo& t : texte(pdf)) {
    const std::string hier = t.bearbeitungsText();
    EXPECT_FALSE(hier.find("Standard") != hier.npos && hier.find("Speiche") != hier.npos) << alle(pdf);
  }
}

// One cell of three lines and one of two, in a table without space between its rows: each row goes down as a whole.
TEST(Seitenaufbau, HoheZellenInEngenReihen) {
  // "Dienstag" stands level with the second of three lines, "Mittwoch" between two lines at 292
  // and 280. So the cells are in the middle of their rows.
  std::vector<Satz> liste{{50, 340, "Montag"},      {120, 340, "Halle"},     {200, 340, "Turnen"},
                          {50, 316, "Dienstag"},    {120, 316, "Platz"},     {200, 328, "Fu\337ball mit"},
                          {200, 316, "allen, die"}, {200, 304, "wollen"},    {50, 286, "Mittwoch"},
                          {120, 286, "Bad"},        {200, 292, "Schwimmen"}, {200, 280, "f\374r Kinder"}};
  // The first name needs a second line, while its row had only one.
  const Bytes pdf = seite(liste), neu = mit(pdf, "Montag", "Montag und an Feiertagen").pdf;
  const auto weg = [&](const std::string& text) { return ort(pdf, text).unten - ort(neu, text).unten; };
  EXPECT_GT(weg("Dienstag"), 8);
  // Compares everything below with "Dienstag". Lines that stand above or below the height of their
  // day belong to its row all the same.
  for (const char* text : {"Platz", "ball mit", "allen", "wollen", "Mittwoch", "Bad", "Schwimmen", "Kinder"})
    EXPECT_NEAR(weg(text), weg("Dienstag"), 0.1) << text;
}

// A frame around the whole of it is no cell.
TEST(Seitenaufbau, TabelleInEinemRahmen) {
  std::vector<Satz> liste;
  // Five rows of 14 points with a place, a name and a number. The last digit is that of the row,
  // so each cell can be found.
  for (int i = 0; i < 5; ++i) {
    const std::string nummer = std::to_string(i + 1);
    liste.insert(liste.end(), {{50, 340 - 14 * i, "Ort " + nummer},
                               {130, 340 - 14 * i, "Leitung " + nummer},
                               {260, 340 - 14 * i, "0431 471" + nummer}});
  }
  // One frame surrounds the whole table from 40 to 360, and a narrow one stands beside it. Neither
  // of them says anything about rows.
  const Bytes pdf = seite(liste, "0.5 w 40 200 320 160 re S 370 200 20 160 re S");
  const Bytes neu = mit(pdf, "Ort 1", "Ort 1 mit Nebenstelle und Lager").pdf;
  // The longer name in the first row pushes the second one down by at least 8 points.
  EXPECT_GT(ort(pdf, "Ort 2").unten - ort(neu, "Ort 2").unten, 8);
  // Both cells of each row have to be level with their place. A frame that was taken for one cell
  // would have let each column go its own way.
  for (const char* nummer : {"2", "3", "4", "5"})
    for (const char* text : {"Leitung ", "0431 471"})
      EXPECT_NEAR(ort(neu, std::string(text) + nummer).unten, ort(neu, std::string("Ort ") + nummer).unten, 3);
}

// A longer name takes the room of its own label. The others stay as they are.
TEST(Seitenaufbau, AdressenAufEtiketten) {
  std::vector<Satz> bogen;
  const std::vector<std::string> namen{"Anna Weber", "Karl Otto", "Eva Brandt", "Paul Kunz", "Ida Lorenz", "Max Vogt"};
  for (int i = 0; i < 6; ++i) {
    // Two labels in a row and three rows: i % 2 gives the column, i / 2 the row without its
    // fraction. The labels are 180 and 90 points apart.
    const int x = 30 + i % 2 * 180, y = 360 - i / 2 * 90;
    bogen.insert(bogen.end(), {{x, y, namen[size_t(i)]},
                               {x, y - 12, "Ahornweg " + std::to_string(i + 1)},
                               {x, y - 24, "8033" + std::to_string(i) + " Neustadt"}});
  }
  const Bytes pdf = seite(bogen), neu = mit(pdf, "Anna Weber", "Anna Weber-Hohenfels und ihre Familie im Haus").pdf;
  // Within the label that was changed the street goes down, as the name needs two lines.
  EXPECT_LT(ort(neu, "Ahornweg 1").unten, ort(pdf, "Ahornweg 1").unten - 8);
  // The labels beside and below it stay. There is enough white between them for the longer one.
  for (const char* text : {"Karl", "Ahornweg 2", "80331", "Eva", "Ahornweg 3"})
    EXPECT_NEAR(ort(neu, text).unten, ort(pdf, text).unten, 0.1) << text;
}

// Between labels side by side there is no room for the next word: streets went on behind the names.
TEST(Seitenaufbau, StrassenAufSchmalenEtiketten) {
  std::vector<Satz> bogen;
  // In these addresses the second line can be read as going on with the first one, "An die Eltern
  // von". The streets and towns must still be lines of their own.
  const std::vector<std::array<std::string, 3>> adressen{{"Mia Sophie Weber", "Gartenweg 3 b", "04277 Leipzig"},
                                                         {"Emir Demir", "Lange Gasse 12 a", "04103 Leipzig"},
                                                         {"Linh Nguyen", "Park 1", "04416 Markkleeberg"},
                                                         {"Karl von der Heide", "Am Kanal 5", "04179 Leipzig"}};
  for (int i = 0; i < 4; ++i) {
    // The labels are only 110 points apart here, so the next word would often not fit behind a
    // name. That is no sign that the line was full.
    const int x = 30 + i % 2 * 110, y = 360 - i / 2 * 60;
    // The name for the town hides the function ort() inside this loop.
    const auto& [name, strasse, ort] = adressen[size_t(i)];
    bogen.insert(bogen.end(), {{x, y, "An die Eltern von"}, {x, y - 12, name}, {x, y - 24, strasse}, {x, y - 36, ort}});
  }
  // Bars at both ends let the first and the last text be searched like all others.
  const std::string da = "|" + alle(seite(bogen)) + "|";
  // Only the streets and the towns are checked. Whether the name joins the line above it is left
  // open.
  for (const auto& [name, strasse, ort] : adressen)
    for (const std::string& zeile : {strasse, ort})
      EXPECT_NE(da.find("|" + zeile + "|"), da.npos) << zeile << " in " << da;
}

// The last line of a page without a number gives way as long as there is room.
TEST(Seitenaufbau, DerSchlusssatzIstKeineFusszeile) {
  // The last sentence stands at 38, 28 points below the lowest entry at 66. That is where footers
  // are, but it ends with a full stop and belongs to the text.
  std::vector<Satz> saetze{{50, 38, "Wir freuen uns auf Sie."}};
  for (int y = 66; y < 390; y += 12) saetze.push_back({50, y, "Eintrag Nummer " + std::to_string(y)});
  const Bytes pdf = seite(saetze);
  // Changes the lowest entry, so the second line comes right above the sentence.
  const InhaltErgebnis neu =
      mit(pdf, "Nummer 66", "Nummer 66 mit allem, was noch dazugeh\u00F6rt und nun in einer zweiten Zeile steht");
  EXPECT_TRUE(neu.hinweise.empty());
  // The sentence has gone below the new line, which takes its old room.
  EXPECT_LT(ort(neu.pdf, "Wir freuen").oben, ort(neu.pdf, "steht").unten + 3);
}

// The first half of a double name lay on the next cell, though single ones of its length were broken.
TEST(Seitenaufbau, DoppelnamenInSchmalenZellen) {
  const Bytes pdf = seite({{50, 340, "Clarke"}, {120, 340, "Labor"}, {50, 310, "Beck"}, {120, 310, "Saal"}});
  // The first name is one long word, the second has a hyphen at which it can be broken. Its first
  // half alone is still wider than the cell.
  for (const std::string name : {"Oberhofermannsberger", "Oberhofermannsberger-Beck"})
    for (const TextObjektInfo& t : texte(mit(pdf, "Clarke", name).pdf))
      if (t.rahmen.links < 100) EXPECT_LT(t.rahmen.rechts, 120) << t.bearbeitungsText();
}

// Below an address and text, what names the things beside it was taken for the lines of a label: these stayed, and the
// fee stood beside the teacher.
TEST(Seitenaufbau, AngabenImBrief) {
  // The address, the date, the course and the paragraph follow each other in steps of 12 points
  // without any gap, like the lines of one label.
  std::vector<Satz> brief{{50, 392, "Frau"},
                          {50, 380, "Annemarie Huber"},
                          {50, 368, "Gartenweg 11"},
                          {50, 356, "94333 Geiselberg"},
                          {50, 344, "2. Februar 2027"},
                          {50, 332, "Kurs S201"},
                          {50, 320, "vielen Dank f\\374r Ihre Anmeldung. Wir haben einen Platz"},
                          {50, 308, "f\\374r Sie reserviert und freuen uns, Sie in unserem Haus zu"},
                          {50, 296, "begr\\374\\337en. Der Kurs beginnt, wenn sich acht Personen"},
                          {50, 284, "anmelden."}};
  // Labels and what they say. The labels begin at 50 like the letter above, the values at 140.
  const std::vector<std::pair<std::string, std::string>> angaben{{"Beginn:", "Dienstag, 23. Februar 2027"},
                                                                 {"Dauer:", "10 Abende bis zum 11. Mai"},
                                                                 {"Ort:", "Lindenhaus, Raum 7"},
                                                                 {"Leitung:", "Maria Rossi"},
                                                                 {"Betrag:", "84,00 EUR am 9. Februar"},
                                                                 {"Mitbringen:", "Lehrbuch, Schreibzeug"}};
  int y = 264;
  for (const auto& [was, angabe] : angaben) {
    brief.insert(brief.end(), {{50, y, was}, {140, y, angabe}});
    y -= 13;
  }
  // The second value needs another line, so the four rows below it have to go down.
  const Bytes pdf = seite(brief),
              neu = mit(pdf, "11. Mai", "11. Mai, in den Ferien ist kein Unterricht, auch nicht am Karfreitag").pdf;
  EXPECT_LT(ort(neu, "Ort:").unten, ort(pdf, "Ort:").unten - 8);
  // Each label has to be level with its value. The first 8 characters are enough to find the line
  // of the value, also of the one that was broken.
  for (const auto& [was, angabe] : angaben)
    EXPECT_NEAR(ort(neu, was).oben, ort(neu, angabe.substr(0, 8)).oben, 1.5) << was;
}

// The fee of a course stands beside what the next column says by chance: a longer title moved half of that, too, and
// tore its sentences apart.
TEST(Seitenaufbau, ProgrammInSpalten) {
  // Builds two columns of five courses. The second is moved down by versatz, so the rows can be
  // made to agree or not.
  const auto programm = [](int versatz) {
    std::vector<Satz> aus;
    for (const int x : {30, 215})
      for (int kurs = 0; kurs < 5; ++kurs) {
        // The number comes from the column and the course: 30 to 34 on the left and 215 to 219 on
        // the right. Each title, room and fee has its own.
        const std::string nummer = std::to_string(x + kurs);
        // A course takes 72 points, of which its five lines use 48. The gap below it is twice as
        // high as a line.
        const int y = 380 - 72 * kurs - (x > 30 ? versatz : 0);
        aus.insert(aus.end(), {{x, y, "Kurs " + nummer},
                               {x, y - 12, "Raum " + nummer},
                               {x + 133, y - 12, nummer + ",50"},
                               {x, y - 24, "In diesem Kurs lernen Sie alles,"},
                               {x, y - 36, "was man heute wissen sollte, und"},
                               {x, y - 48, "noch etwas mehr."}});
      }
    return seite(aus);
  };
  const std::string laenger = "Kurs 31 für alle, die am Tag arbeiten und abends lernen";
  const Bytes pdf = programm(24), neu = mit(pdf, "Kurs 31", laenger).pdf;
  EXPECT_LT(ort(neu, "Raum 31").unten, ort(pdf, "Raum 31").unten - 8);
  // The fee stands 133 points to the right of the room on the same line and has to follow it.
  EXPECT_NEAR(ort(neu, "31,50").oben, ort(neu, "Raum 31").oben, 1);
  // With 24 points between the columns nothing on the right may move, neither the titles nor the
  // fees. They are compared as whole rectangles.
  for (const std::string wort : {"Kurs 216", "Raum 216", "216,50", "Raum 217", "218,50"})
    EXPECT_EQ(ort(neu, wort), ort(pdf, wort)) << wort;
  // What begins together stays so: it may be a table.
  const Bytes tabelle = programm(0), danach = mit(tabelle, "Kurs 31", laenger).pdf;
  // With no difference the courses stand in rows. "Kurs 217" then has to stay level with "Kurs
  // 32", though only the left side has grown.
  EXPECT_NEAR(ort(danach, "Kurs 217").unten, ort(danach, "Kurs 32").unten, 0.5);
}

// Short days below running text were taken for lines of it that were broken before the next column.
TEST(Seitenaufbau, TermineUnterFliesstext) {
  // Four long lines, and below them at the same left edge five short days. Measured by the long
  // lines the days seem to have been broken early.
  std::vector<Satz> plan{{50, 380, "Der Kurs richtet sich an alle, die am Tag arbeiten und abends"},
                         {50, 368, "lernen wollen. Wer einmal fehlt, kann den Abend nachholen, und"},
                         {50, 356, "zwar im Monat darauf. Das kostet nichts, wenn man vorher fragt"},
                         {50, 344, "oder schreibt."}};
  for (int i = 1; i < 6; ++i) {
    const std::string nummer = std::to_string(i);
    plan.insert(plan.end(), {{50, 332 - 12 * i, "Mo " + nummer + ".3."}, {130, 332 - 12 * i, "Thema " + nummer}});
  }
  const Bytes pdf = seite(plan), neu = mit(pdf, "Mo 1.3.", "Mo 29.12.").pdf;
  // The longer day still fits before the next column at 130 and stays beside its subject.
  EXPECT_NEAR(ort(neu, "29.12.").unten, ort(neu, "Thema 1").unten, 3);
  // No new line was needed, so the second day stays where it was.
  EXPECT_NEAR(ort(neu, "Mo 2.3.").unten, ort(pdf, "Mo 2.3.").unten, 0.1);
}

// In an entry with dots these give way, also before an amount that has a dot of its own.
TEST(Seitenaufbau, PunkteVorBetraegen) {
  // Sixty dots are about 167 points wide, enough to make room for the longer amount.
  const std::string punkte(60, '.');
  // In the second entry one more dot stands right before the amount, where it could be read as a
  // part of the number.
  const Bytes pdf =
      seite({{50, 340, "Grundbetrag" + punkte + "350,00 EUR"}, {50, 328, "Fahrstunde" + punkte + ".62,00 EUR"}});
  const Bytes neu = mit(pdf, "350,00", "1.395,00").pdf;
  // The tolerance of 3 points is about the width of one dot, as the dots can only give way one by
  // one.
  EXPECT_NEAR(ort(neu, "Grundbetrag").rechts, ort(pdf, "Grundbetrag").rechts, 3);
  // The amount stays on the line of its entry and is not put below it.
  EXPECT_NEAR(ort(neu, "1.395,00 EUR").unten, ort(pdf, "Grundbetrag").unten, 1);
}

// In a menu a dash says that there is no small portion: the price beside it is no entry of a list, which the one below
// would go on with.
TEST(Seitenaufbau, StricheInLeerenZellen) {
  // The dash stands at 264 in a column of prices that begin at 245 or 250. At the beginning of a
  // line it would be the sign of a list.
  EXPECT_EQ(alle(seite({{50, 350, "Suppe"},
                        {250, 350, "6,90"},
                        {300, 350, "8,90"},
                        {50, 336, "Linsen"},
                        {264, 336, "-"},
                        {295, 336, "11,50"},
                        {50, 322, "Sp\\344tzle"},
                        {245, 322, "10,80"},
                        {295, 322, "13,90"},
                        {50, 308, "Jause"},
                        {245, 308, "12,50"},
                        {295, 308, "16,00"}})),
            "Suppe|6,90|8,90|Linsen|-|11,50|Spätzle|10,80|13,90|Jause|12,50|16,00");
}

// Also in the first column, where a list would have them, and written out: "k. A." is no letter that counts entries.
TEST(Seitenaufbau, WasNichtAngegebenIst) {
  // Here the dash is in the first column, exactly where the sign of an entry would be. "ja" and
  // "nein" above and below it show that it is an answer.
  EXPECT_EQ(alle(seite({{50, 350, "ja"},
                        {80, 350, "807,00"},
                        {150, 350, "Anfrage"},
                        {50, 336, "-"},
                        {80, 336, "313,50"},
                        {150, 336, "Winter"},
                        {50, 322, "nein"},
                        {80, 322, "169,20"},
                        {150, 322, "Kratzer"}})),
            "ja|807,00|Anfrage|-|313,50|Winter|nein|169,20|Kratzer");
  // "k. A." stands further to the left than the numbers of its column and begins like an entry
  // that is counted with letters.
  EXPECT_EQ(alle(seite({{50, 350, "Schlauch"},
                        {150, 350, "10 min"},
                        {240, 350, "40"},
                        {50, 336, "Garn"},
                        {150, 336, "9 min"},
                        {225, 336, "k. A."},
                        {50, 322, "Saum"},
                        {150, 322, "7 min"},
                        {240, 322, "12"},
                        {50, 308, "Futter"},
                        {150, 308, "5 min"},
                        {225, 308, "k. A."},
                        {50, 294, "Knopf"},
                        {150, 294, "5 min"},
                        {245, 294, "3"}})),
            "Schlauch|10 min|40|Garn|9 min|k. A.|Saum|7 min|12|Futter|5 min|k. A.|Knopf|5 min|3");
}

// Dates above each other are no running text, nor do the remarks beside them run on beside it.
TEST(Seitenaufbau, BemerkungenNebenDaten) {
  // The rows are 18 to 20 points apart and each has a number, a date and a remark. Some dates have
  // no year and some remarks are only a dash, so the columns are uneven.
  EXPECT_EQ(
      alle(seite({{10, 380, "Liste Januar"},
                  {10, 358, "Stand Januar 2027, bitte pr\\374fen."},
                  {13, 332, "Nr."},
                  {53, 332, "Datum"},
                  {154, 332, "Bemerkung"},
                  {13, 314, "1."},
                  {53, 314, "15.11."},
                  {154, 314, "auf Anfrage"},
                  {13, 294, "2."},
                  {53, 294, "14.03.2027"},
                  {154, 294, "nur mit Anmeldung"},
                  {13, 274, "3."},
                  {53, 274, "05.04.2027"},
                  {154, 274, "\\227"},
                  {13, 255, "4."},
                  {53, 255, "28.06."},
                  {154, 255, "zwei Betten, ein Kinderbett"},
                  {13, 235, "5."},
                  {53, 235, "24.11."},
                  {154, 235, "nach Vereinbarung"},
                  {13, 216, "6."},
                  {53, 216, "21.06."},
                  {154, 216, "\\227"},
                  {13, 196, "7."},
                  {53, 196, "13.05.2027"},
                  {154, 196, "noch offen"},
                  {13, 176, "8."},
                  {53, 176, "10.04.2027"},
                  {154, 176, "auf Anfrage"},
                  {13, 158, "9."},
                  {53, 158, "23.05."},
                  {154, 158, "\\227"},
                  {13, 138, "10."},
                  {53, 138, "21.03.2027"},
                  {154, 138, "nach Vereinbarung"},
                  {13, 119, "11."},
                  {53, 119, "24.03."},
                  {154, 119, "mit Futter"},
                  {13, 99, "12."},
                  {53, 99, "26.08.2027"},
                  {154, 99, "nur mit Anmeldung"},
                  {13, 79, "13."},
                  {53, 79, "14.08.2027"},
                  {154, 79, "\\227"},
                  {10, 60, "R\\374ckfragen an das B\\374ro."}})),
      "Liste Januar|Stand Januar 2027, bitte prüfen.|Nr.|Datum|Bemerkung|1.|15.11.|auf Anfrage|2.|14.03.2027|nur mit "
      "Anmeldung|3.|05.04.2027|—|4.|28.06.|zwei Betten, ein Kinderbett|5.|24.11.|nach "
      "Vereinbarung|6.|21.06.|—|7.|13.05.2027|noch offen|8.|10.04.2027|auf Anfrage|9.|23.05.|—|10.|21.03.2027|nach "
      "Vereinbarung|11.|24.03.|mit Futter|12.|26.08.2027|nur mit Anmeldung|13.|14.08.2027|—|Rückfragen an das Büro.");
}

// They do not make its column one whose lines tell nothing of rows.
// Nothing but the order of the file tells these from sentences that go on below.
TEST(Seitenaufbau, ZweiReihenSindNieEinText) {
  std::vector<Satz> saetze;
  int y = 380;
  // The remarks read like a text: "Tausch mit Otto und" seems to go on with "hat den Schlüssel".
  // No line between them and no wider gap says otherwise.
  for (const auto& [name, bemerkung] : {std::pair("Weber", "Tausch mit Otto und"),
                                        {"Witte", "hat den Schl\\374ssel"},
                                        {"Vogt", "wird nachgereicht"},
                                        {"Kurz", "nur mit Anmeldung"},
                                        {"Lang", "k. A."},
                                        {"Hahn", "zahlt bar"}}) {
    // Each row is written whole, the name and then its remark, before the next one begins. A
    // paragraph would have been written in one go.
    saetze.push_back({50, y, name});
    saetze.push_back({120, y, bemerkung});
    y -= 12;
  }
  EXPECT_EQ(
      alle(seite(saetze)),
      "Weber|Tausch mit Otto und|Witte|hat den Schlüssel|Vogt|wird nachgereicht|Kurz|nur mit Anmeldung|Lang|k. A.|"
      "Hahn|zahlt bar");
}

// Word processors write the blank at which they break a line, and none at the end of a text.
// Nothing else stands in their rows, and no line of the page was ever broken.
TEST(Seitenaufbau, EintraegeUntereinanderSindKeinText) {
  // Pages with entries that have no blank at the end of a line, each with its expected reading.
  // The third is the counterpart: a sentence whose second line begins with a small letter has to
  // stay one text.
  const std::vector<std::pair<std::vector<Satz>, std::string>> faelle{
      {{{50, 350, "Anna Schulz"}, {180, 335, "kommt sp\\344ter"}, {180, 320, "mit Kind"}, {180, 305, "zahlt bar"}},
       "Anna Schulz|kommt später|mit Kind|zahlt bar"},
      {{{50, 350, "Abholung"}, {50, 335, "bezahlt"}, {50, 300, "noch offen"}}, "Abholung|bezahlt|noch offen"},
      {{{50, 350, "Bitte bringen Sie Ihre"}, {50, 338, "eigenen Becher mit."}},
       "Bitte bringen Sie Ihre eigenen Becher mit."},
      {{{50, 350, "Ott, Ida"},
        {180, 350, "0341 55512"},
        {50, 337, "Witte, Karl"},
        {180, 337, "0341 55513"},
        {50, 324, "Kurz, Eva"},
        {180, 324, "0341 55514"},
        {50, 311, "Hoffmann, Maximilian"},
        {50, 298, "Neubauer, Eva"},
        {50, 285, "Vogt, Paul"},
        {180, 285, "0341 55515"}},
       "Ott, Ida|0341 55512|Witte, Karl|0341 55513|Kurz, Eva|0341 55514|Hoffmann, Maximilian|Neubauer, Eva|Vogt, "
       "Paul|0341 55515"},
      {{{50, 350, "Samstag, 3. Juli"},
        {50, 336, "9.00 Uhr"},
        {130, 336, "Flohmarkt"},
        {50, 322, "Sonntag, 4. Juli"},
        {50, 308, "11.00 Uhr"},
        {130, 308, "Konzert"},
        {50, 294, "Montag, 5. Juli"},
        {50, 280, "20.00 Uhr"},
        {130, 280, "Lesung"}},
       "Samstag, 3. Juli|9.00 Uhr|Flohmarkt|Sonntag, 4. Juli|11.00 Uhr|Konzert|Montag, 5. Juli|20.00 Uhr|Lesung"}};
  // The first line that differs tells which page it is, as the whole reading is compared.
  for (const auto& [saetze, soll] : faelle) EXPECT_EQ(alle(seite(saetze)), soll);
}

// Reports in typewriter letters part their columns by blanks: a credit does not become a debit when a word beside it
// changes.
TEST(Seitenaufbau, BetraegeHinterGetipptenLeerzeichenBleibenInIhrerSpalte) {
  // Thirty blanks are about 83 points wide. The words before them have different lengths, so the
  // amounts stand at different places in each row.
  const std::string weit(30, ' ');
  const Bytes pdf = seite({{30, 350, "01.06. Kasse" + weit + "6.571,15"},
                           {30, 338, "02.06. Bank" + weit + "1.377,58"},
                           {30, 326, "03.06. Porto und Versand" + weit + "12,90"}});
  // The second text is the row with the bank. Its right end is the right end of the amount.
  const auto ende = [](const Bytes& b) { return texte(b).at(1).rahmen.rechts; };
  // The words and the amount each get longer once and shorter once. The end stays within half a
  // point, so the blanks between them have to make up for the difference.
  for (const auto& [alt, neu] :
       {std::pair("Bank", "Bank Volksbank"), {"Bank", "B"}, {"1.377,58", "21.377,58"}, {"1.377,58", "7,58"}})
    EXPECT_NEAR(ende(mit(pdf, alt, neu).pdf), ende(pdf), .5) << neu;
}

// Printed to PDF once more, a row ends its texts anywhere: who corrected "-9.2" kept the sign unseen.
TEST(Seitenaufbau, DasVorzeichenGehoertZurZahl) {
  // One text object writes all cells with a matrix for each, so the order of the file is that of
  // the rows.
  std::string inhalt = "BT /F1 10 Tf";
  int y = 350;
  for (const char* wert : {"5.3", "-9.2", "7.5", "4.1", "6.6", "-3.4"}) {
    const std::string hoehe = " " + std::to_string(y) + " Tm (";
    inhalt += " 1 0 0 1 40" + hoehe + "Probe vom Markt) Tj 1 0 0 1 240" + hoehe + "ohne Befund) Tj";
    // The sign is written by itself at 196.67, which is its width of 3.33 points before the number
    // at 200. So it touches the digits.
    if (*wert == '-') inhalt += " 1 0 0 1 196.67" + hoehe + "-) Tj";
    // Where there is a sign, the pointer is moved by one, so that only the digits are written
    // here.
    inhalt += " 1 0 0 1 200" + hoehe + (wert + (*wert == '-')) + ") Tj";
    y -= 14;
  }
  const std::string da = alle(testPdf({{inhalt + " ET", "/MediaBox [0 0 400 400]"}}));
  // Numbers with and without a sign have to be whole cells. The bars make sure that the sign is
  // not left in a cell of its own.
  for (const char* wert : {"|5.3|", "|-9.2|", "|-3.4|"}) EXPECT_NE(da.find(wert), da.npos) << wert << " in " << da;
}

// A month of measured values, whose rows end below each other: one that is corrected moves no other.
TEST(Seitenaufbau, GetippteZahlenreihenBleibenStehen) {
  // The rows are typed with blanks, and those with one digit at the front begin at 46 and not at
  // 40. So the numbers end below each other.
  const Bytes pdf = seite({{46, 350, "8   12  47   30   5"},
                           {46, 338, "9   14  52   31   7"},
                           {40, 326, "10   15  41   38   8"},
                           {40, 314, "11   13  44   39   9"}});
  // Looks at the third row, the only one with "38" and "41".
  const auto rahmen = [](const Bytes& b) { return texte(b).at(2).rahmen; };
  // A digit more, a sign in front, a digit less. Two blanks are as wide as a digit in this font,
  // so the row can be kept at its length.
  for (const auto& [alt, neu] : {std::pair("38", "138"), {"38", "-38"}, {"41", "4"}, {"15", "1"}}) {
    const PdfRechteck vorher = rahmen(pdf), danach = rahmen(mit(pdf, alt, neu).pdf);
    // Neither end of the row moves, so the numbers before and behind the changed one can still
    // stand below their own.
    EXPECT_NEAR(danach.links, vorher.links, .5) << neu;
    EXPECT_NEAR(danach.rechts, vorher.rechts, .5) << neu;
  }
}

// In a roster some rows have a remark and some do not, and some remarks stand between two rows. A
// remark has to follow the name that is on its line.
TEST(Seitenaufbau, BemerkungenBleibenAuchInFastLeerenSpaltenBeiIhremNamen) {
  const Bytes pdf = seite({{30, 370, "Dienstplan im Juli"},
                           {30, 345, "Emil Balkon"},
                           {30, 333, "Lena Kurz"},
                           {150, 333, "kommt sp\\344ter"},
                           {30, 321, "Karl Ott"},
                           {150, 321, "mit Kind"},
                           {270, 309, "Fahrer"},
                           {30, 297, "Eva Witte"},
                           {150, 285, "zahlt bar"},
                           {30, 273, "Paul Vogt"},
                           {150, 261, "ohne Auto"}});
  const Bytes danach = mit(pdf, "Lena Kurz", "Lena Kurz mit ihrer Schwester aus Halle").pdf;
  // Maps each text to its lower edge. The texts on this page are all different, so none of them
  // hides another.
  std::map<std::string, double> orte;
  for (const TextObjektInfo& t : texte(danach)) orte[getrimmt(t.bearbeitungsText())] = t.rahmen.unten;
  EXPECT_LT(orte.at("Karl Ott"), 320);
  // "Karl Ott" and his remark were both at 321. After the row above has grown they have to be
  // level again.
  EXPECT_NEAR(orte.at("Karl Ott"), orte.at("mit Kind"), 2);
}

// The panels of a leaflet: what grows in one moves nothing in the others, though many lines stand side by side.
TEST(Seitenaufbau, TafelnEinesFaltblattsSchiebenEinanderNicht) {
  std::string inhalt;
  int tag = 0, y = 0;
  // Writes a line and goes down by 10. All panels use the same steps, so many of their lines are
  // level with those beside them.
  const auto zeile = [&](int groesse, int x, const std::string& text) {
    inhalt += " BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
              text + ") Tj ET";
    y -= 10;
  };
  // Each panel begins at 370 again, while the days are counted on through all of them: 1 to 3, 4
  // to 6 and 7 to 9.
  for (const int x : {30, 160, 290}) {
    y = 370;
    for (const char* was : {"Markt", "Lesung", "Konzert"}) {
      zeile(6, x, std::to_string(++tag) + ". Juli, 17 Uhr");
      zeile(9, x, was + (" " + std::to_string(tag)));
      zeile(6, x, "Eintritt frei, Kinder in Begleitung.");
      // The days 1, 5 and 9 have a line more. It is the first in one panel, the second in the next
      // and the last in the third, so the entries drift apart from each other.
      if (tag % 4 == 1) zeile(6, x, "Mit Anmeldung.");
      y -= 2;
    }
  }
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
  // Collects only the texts of the second and the third panel. The same sentence stands there
  // several times, so the heights of equal texts in one panel are added up.
  const auto orte = [](const Bytes& b) {
    std::map<std::string, double> aus;
    for (const TextObjektInfo& t : texte(b))
      if (t.rahmen.links > 150) aus[t.bearbeitungsText() + std::to_string(int(t.rahmen.links / 100))] += t.rahmen.unten;
    return aus;
  };
  // A longer title in the first panel makes everything below it go down.
  const auto davor = orte(pdf), danach = orte(mit(pdf, "Markt 1", "Markt mit Trachtenkapelle und Wein").pdf);
  // The same number of different texts before and after. Otherwise at() below would throw for one
  // that is gone.
  ASSERT_EQ(davor.size(), danach.size());
  for (const auto& [text, hoehe] : davor) EXPECT_NEAR(danach.at(text), hoehe, .1) << text;
}

// Short articles and lists on one grid often begin side by side, and photos leave white in each column. The file has
// one column after the other.
TEST(Seitenaufbau, SpaltenEinesVereinsblattsSchiebenEinanderNicht) {
  using Spalte = std::vector<int>;  // the lines of each text; 1: an entry of a list, below zero: a photo
  // Builds a page from a list of numbers for each column. The first text of the left column is
  // always "Beitrag 380", the one that is changed.
  const auto blatt = [](const std::vector<Spalte>& spalten) {
    std::vector<Satz> aus;
    for (int s = 0; s < int(spalten.size()); ++s) {
      const int x = 30 + 180 * s;
      int y = 380;
      for (const int zeilen : spalten[size_t(s)]) {
        // The height and the column make the number, so each article and each entry has a name of
        // its own.
        const std::string nummer = std::to_string(100 * s + y);
        if (zeilen == 1) aus.insert(aus.end(), {{x, y, "\\225"}, {x + 12, y, "Termin " + nummer}});
        // Only numbers above 1 write lines: the first has the title, the last is short, and the
        // ones between are full.
        for (int i = 0; zeilen > 1 && i < zeilen; ++i)
          aus.push_back({x, y - 12 * i,
                         i == 0           ? "Beitrag " + nummer + " aus dem Verein, der"
                         : i + 1 < zeilen ? "am Abend im gro\\337en Saal tagt und"
                                          : "sich freut."});
        // An entry goes down by one line, an article by all of its lines. For a photo nothing is
        // drawn, only as much white is left as the number says.
        y -= 12 * std::abs(zeilen);
      }
    }
    return seite(aus);
  };
  // Keeps only lines that begin to the right of 200, which is the second column at 210. Equal
  // lines are summed up, so a single one that moved would change the sum.
  const auto rechts = [](const Bytes& pdf) {
    std::map<std::string, double> aus;
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0])))
      if (z.rechteck.links > 200) aus[z.text] += z.rechteck.unten;
    return aus;
  };
  // Two sheets. In the first all entries are in short lists, in the second a photo leaves 72
  // points of white on the left and 60 on the right.
  for (const std::vector<Spalte>& spalten :
       {std::vector<Spalte>{{2, 5, 1, 1, 1, 1, 1, 4, 1, 4, 4, 4}, {2, 3, 1, 1, 4, 5, 1, 1, 1, 1, 1, 5, 1, 1}},
        {{2, 1, 5, 4, -6, 5, 4, 1}, {2, 1, 1, 1, 3, 3, -5, 1, 1, 1, 1, 4, 1, 1, 1, 2}}}) {
    const Bytes pdf = blatt(spalten);
    // Makes sure that there is something to compare. Two empty maps would be equal, too.
    EXPECT_GT(rechts(pdf).size(), 10);
    // An exact comparison: not a single line of the second column may move or change its words.
    EXPECT_EQ(rechts(pdf), rechts(mit(pdf, "Beitrag 380", "Beitrag mit vielen Bildern und Berichten 380").pdf));
  }
}

// On a full page the paragraph above it came down to the heading's own line, since its last word does not reach there.
TEST(Seitenaufbau, UnterKurzenZeilenBleibtDieUeberschriftAllein) {
  // A line as wide as the page allows. It fills the page below, so there is no white that could
  // take the longer paragraph.
  const std::string voll = "Der Mieter zahlt die Miete an jedem dritten Werktag eines Monats im";
  std::vector<Satz> saetze{{30, 380, "Der Vermieter \\374bergibt die Wohnung am ersten Tag des Monats, und"},
                           {30, 368, "der Mieter pr\\374ft alle R\\344ume sowie den Keller am selben Tag."},
                           {30, 352, voll},
                           {30, 340, "Voraus."},
                           {170, 322, "5. Schl\\374ssel"}};
  // Lines of 12 points go on down to 10, the end of the page.
  for (int y = 310; y > 8; y -= 12) saetze.push_back({30, y, voll});
  // The second line of the first paragraph no longer fits, so the last word of the next clause
  // goes down towards the heading.
  const Bytes pdf = seite(saetze), neu = mit(pdf, "alle Räume", "alle Räume und alle Geräte der Küche und").pdf;
  EXPECT_LT(ort(neu, "Voraus.").unten, ort(pdf, "Voraus.").unten - 5);
  // "Voraus." ends far to the left of where the heading begins at 170, so the two would not touch
  // on one line. They still have to stay at least 9 points apart.
  EXPECT_GT(ort(neu, "Voraus.").unten, ort(neu, "Schlüssel").unten + 9);
}

// Lines that a photo covered at their ends took the new words behind it, too.
TEST(Seitenaufbau, NeueZeilenEndenVorDemFotoAufDemText) {
  // The photo is written behind the text and so lies on it. It covers 290 to 370 and 318 to 358.
  std::string inhalt;
  // Six full lines from 380 to 320. Their ends reach below the photo, which is how they stand in
  // the file.
  for (int y = 380; y > 310; y -= 12)
    inhalt += " BT /F1 10 Tf 30 " + std::to_string(y) +
              " Td (Der Mieter zahlt die Miete an jedem dritten Werktag des Monats im) Tj ET";
  inhalt += " BT /F1 10 Tf 30 308 Td (Voraus.) Tj ET q 80 0 0 40 290 318 cm BI /W 1 /H 1 /BPC 8 /CS /G ID a EI Q";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
  const Bytes neu = mit(pdf, "Voraus", "Voraus und").pdf;
  EXPECT_EQ(ort(neu, "Der Mieter zahlt"), ort(pdf, "Der Mieter zahlt"));  // what did not change stays
  // Now the first line changes and all of them are broken anew.
  const auto dokument = abwarten(PdfDocument::openData(
      mit(pdf, "Der Mieter zahlt die Miete", "Der Mieter oder sein gesetzlicher Vertreter zahlt die Miete").pdf));
  // Lines whose middle lies at the height of the photo have to end before 290, so that none of the
  // new words is hidden behind it.
  for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0])))
    if (z.rechteck.mitte().y < 358 && z.rechteck.mitte().y > 318) EXPECT_LT(z.rechteck.rechts, 290) << z.text;
}

// Clauses in two columns, each behind its number; and a curriculum whose side bar was written behind its text.
TEST(Seitenaufbau, NummernUndRandleistenSindSpaltenDerSeite) {
  // Makes one change and compares all lines that begin between two places, before and after.
  // Callers name the column that must not notice the change.
  const auto davorUndDanach = [](const Bytes& pdf, const std::string& alt, const std::string& neu, double links,
                                 double rechts) {
    const auto orte = [&](const Bytes& b) {
      std::map<std::string, double> aus;
      const auto dokument = abwarten(PdfDocument::openData(b));
      for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0])))
        if (z.rechteck.links > links && z.rechteck.links < rechts) aus[z.text] = z.rechteck.unten;
      return aus;
    };
    const auto davor = orte(pdf), danach = orte(mit(pdf, alt, neu).pdf);
    // More than five lines have to be found there, so that the comparison below says something.
    EXPECT_GT(davor.size(), 5);
    EXPECT_EQ(davor, danach);
  };
  std::vector<Satz> klauseln;
  for (const int x : {30, 210})
    for (int i = 0; i < 8; ++i) {
      // From the third clause on the right column stands one point lower. The rows look level but
      // are not exactly so.
      const int y = 370 - 30 * i - (x > 100 && i > 1 ? 1 : 0);
      // The number, the first line and the second line are three texts. The numbers make a narrow
      // column of their own beside each of the two.
      klauseln.push_back({x, y, std::to_string(i + 1) + "."});
      klauseln.push_back({x + 17, y, "Der Kunde zahlt die Rate " + std::to_string(x + i)});
      klauseln.push_back({x + 17, y - 11, "sp\\344testens am Ersten."});
    }
  // The change is on the left in "Rate 31". The lines that begin from 200 to 400 are those of the
  // right column.
  davorUndDanach(seite(klauseln), "Rate 31", "Rate 31 ohne jeden Abzug und ohne Mahnung", 200, 400);
  std::vector<Satz> lebenslauf;
  for (int i = 0; i < 9; ++i) {
    lebenslauf.push_back({150, 370 - 31 * i, "Verk\\344uferin im Laden " + std::to_string(i)});
    lebenslauf.push_back({330, 370 - 31 * i, std::to_string(2010 + i)});
    lebenslauf.push_back({150, 359 - 31 * i, "Kasse, Lager und Bestellungen der Filiale"});
  }
  // The side bar is written last, though it stands on the left. Its lines are 17 points apart,
  // those of the jobs 31 from one to the next.
  for (int i = 0; i < 10; ++i) lebenslauf.push_back({30, 364 - 17 * i, "Kenntnis " + std::to_string(i)});
  davorUndDanach(seite(lebenslauf), "Laden 2", "Laden 2 am Markt und in der Vorstadt von Halle an der Saale", 10, 100);
  // A manuscript: its lines are counted in the margins.
  std::string aufsatz;
  // Counts all lines of the manuscript through both columns.
  int zeile = 10;
  // Writes a line and its number in 5 pt, at 57 for the left column and at 540 for the right one.
  // The numbers have the same baseline as their line.
  const auto schreiben = [&](double x, double y, const std::string& text) {
    const auto satz = [&](int groesse, double links, const std::string& t) {
      aufsatz += " BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(links) + " " + std::to_string(y) +
                 " Td (" + t + ") Tj ET";
    };
    satz(10, x, text);
    satz(5, x < 300 ? 57 : 540, std::to_string(zeile));
    ++zeile;
  };
  // The left column has 47 lines and goes far down, the text on the right only 8. Every ninth line
  // on the left ends a paragraph.
  for (int i = 0; i < 47; ++i)
    schreiben(72, 700 - 12 * i,
              i % 9 == 8 ? "der Bucht " + std::to_string(i) + "."
                         : "wir messen den Schlick im Watt vor der Insel " + std::to_string(i));
  for (int i = 0; i < 8; ++i)
    schreiben(304, 700 - 12 * i,
              i == 7 ? "der Bucht." : "und messen den Schlick im Watt vor der Insel " + std::to_string(i));
  double y = 580;
  // Three entries of two lines each stand below the text on the right. Their numbers are at 311
  // and their words at 324, so they have an indent that the text does not have.
  for (int i = 1; i < 4; ++i, y -= 18) {
    aufsatz += " BT /F1 10 Tf 311 " + std::to_string(y) + " Td (" + std::to_string(i) + ".) Tj ET";
    schreiben(324, y, "Abel, K. und Ott, D. \\(201" + std::to_string(i) + "\\). Schlick und");
    schreiben(324, y -= 12, "Wellen. Husumer Hefte 12, 33.");
  }
  // An entry on the right grows, and the left column is compared: its lines begin between 70 and
  // 300.
  davorUndDanach(testPdf({{aufsatz, "/MediaBox [0 0 612 792]"}}), "2012",
                 "2012, zweite Auflage mit Karten und Tafeln, Husum", 70, 300);
}

// Labels stand close before their values, and one of them is written in one piece with its value.
TEST(Seitenaufbau, EineAngabeInEinemTextReichtUeberDieSpalten) {
  // The first and the third line on the right are one text each, reaching over both the labels at
  // 200 and the values at 275. The address on the left is 6 points lower than these rows.
  const Bytes pdf = seite({{200, 380, "Versicherungsnr. HR 4711"},
                           {200, 368, "Kundennummer"},
                           {275, 368, "88 120 334"},
                           {30, 362, "Frau"},
                           {200, 356, "Bearbeitet von Frau Ott"},
                           {30, 350, "Katharina Lindemann"},
                           {200, 344, "Durchwahl"},
                           {275, 344, "040 5550"},
                           {30, 338, "Rosenweg 7"},
                           {200, 332, "Datum"},
                           {235, 332, "14. Mai"},
                           {30, 326, "21335 Halle"}});
  // The longer name still has room in its line, so the row below it must stay exactly where it
  // was.
  EXPECT_EQ(ort(mit(pdf, "Ott", "Ottersberg").pdf, "Durchwahl"), ort(pdf, "Durchwahl"));
}

// What an insurance does not cover, each behind its cross: the tags of the file tell which entry that is.
TEST(Seitenaufbau, KreuzeGehenMitIhrenEintraegen) {
  // Uses a file from the test folder, as its tags are what this test is about.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/merkblatt_writer.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  InhaltAuftrag auftrag;
  for (const TextObjektInfo& t : texte(pdf))
    if (const std::string alt = t.bearbeitungsText(); alt.starts_with("Haustiere"))
      auftrag.texte[0] = {{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = alt, .neu = alt + " und alle Nutztiere"}};
  // Has to come after the change is in the order and before it is written. mit() does not call it,
  // which is why the order is put together by hand here.
  abwarten(strukturenLesen(auftrag, dokument->pages()));
  const Bytes danach = abwarten(seitenInhaltSchreiben(pdf, auftrag)).pdf;
  std::vector<double> kreuze;
  // Collects the heights of all crosses in the order of the lines.
  for (const TextZeile& z : abwarten(textZeilenLesen(abwarten(PdfDocument::openData(danach))->pages()[0])))
    if (getrimmt(z.text) == "✗") kreuze.push_back(z.rechteck.mitte().y);
  // All four have to be there. The last one is then compared with its own entry.
  ASSERT_EQ(kreuze.size(), 4);
  EXPECT_NEAR(kreuze.back(), ort(danach, "Mietern").mitte().y, 3);
}

// A tick says something of its own where lines part it from the remark beside it, or where others stand in its row.
TEST(Seitenaufbau, EineGeloeschteBemerkungLaesstDieZelleDaneben) {
  // Two columns with a dash or a star and a remark behind them. The remark is only 20 points
  // behind the second mark, like an entry behind its sign.
  const std::vector<Satz> protokoll{{50, 360, "Flur"},      {130, 360, "-"}, {160, 360, "*"}, {180, 360, "Parkett"},
                                    {50, 344, "K\\374che"}, {130, 344, "*"}, {160, 344, "-"}, {180, 344, "Herd fehlt"}};
  const std::string gitter =
      "45 338 200 32 re S 45 354 m 245 354 l S 120 338 m 120 370 l S 150 338 m 150 370 l S 175 338 m 175 370 l S";
  // Once with a grid, once without. Without it only the other mark in the row tells that the star
  // is a cell.
  for (const std::string& linien : {gitter, std::string()})
    EXPECT_EQ(alle(mit(seite(protokoll, linien), "Herd fehlt", "").pdf), "Flur|-|*|Parkett|K\u00fcche|*|-") << linien;
  // The counterpart: a single star before each text is the sign of a list. When the words are
  // deleted the sign has to go as well.
  const std::vector<Satz> liste{{50, 360, "*"}, {62, 360, "Parkett"}, {50, 344, "*"}, {62, 344, "Herd fehlt"}};
  EXPECT_EQ(alle(mit(seite(liste), "Herd fehlt", "").pdf), "*|Parkett");
}

// Ticks come from a font of signs, in which the character "4" shows a tick. What they say depends
// on whether there is a task before them.
TEST(Seitenaufbau, HakenHinterWortenBleibenOhneIhreBemerkung) {
  // The ticks and the remarks are always the same, only the tasks on the left differ.
  const auto putzplan = [](const std::string& aufgaben) {
    return testPdf(
        {{"BT /F2 10 Tf 150 360 Td (4) Tj 0 -16 Td (4) Tj ET BT /F1 10 Tf 180 360 Td (Eimer defekt) Tj 0 -16 Td "
          "(Besen fehlt) Tj ET " +
              aufgaben,
          "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
        {"<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"});
  };
  // With the tasks a tick says that one is done. It stays when the remark behind it is deleted.
  const Bytes tabelle = putzplan("BT /F1 10 Tf 50 360 Td (Flur gewischt) Tj 0 -16 Td (Hof gekehrt) Tj ET");
  EXPECT_EQ(alle(mit(tabelle, "Besen fehlt", "").pdf), "Flur gewischt|✔|Eimer defekt|Hof gekehrt|✔");
  // Without them the tick is the sign of the remark and goes with it.
  EXPECT_EQ(alle(mit(putzplan(""), "Besen fehlt", "").pdf), "✔|Eimer defekt");
}

// A blank at the end of a text says that its line was broken there: "Lena " goes on with "Zimmer".
// Lines without one end their text, even if the next is as close.
TEST(Seitenaufbau, WoEineZeileGebrochenIstStehtEinLeerzeichen) {
  EXPECT_EQ(alle(seite({{50, 380, "Lena "},
                        {50, 368, "Zimmer"},
                        {50, 356, "Karl Witte"},
                        {50, 344, "Ida Vogt"},
                        {50, 332, "Otto "},
                        {50, 320, "Breitenbach"},
                        {50, 308, "zahlt bar"},
                        {50, 296, "im Sommer "},
                        {50, 284, "verreist"}})),
            "Lena Zimmer|Karl Witte|Ida Vogt|Otto Breitenbach|zahlt bar|im Sommer verreist");
}

// A line so full that its blank has no room goes on below, though the title over all columns is longer.
TEST(Seitenaufbau, VolleZeilenUnterEinemBreitenTitel) {
  // Most lines of the two columns end with a blank, but "künftig als" does not, as it is full. The
  // title above is wider than a column and must not be taken as the measure for it.
  EXPECT_EQ(
      alle(seite({{50, 380, "Zeitung des Betriebsrats, Ausgabe im M\\344rz 2027"},
                  {50, 356, "Die Schicht endet um halb zehn. "},
                  {50, 344, "Eine Stunde davon wird k\\374nftig als"},
                  {50, 332, "Pause bezahlt."},
                  {225, 356, "Am Samstag fahren wir nach "},
                  {225, 344, "Ulm. Der Bus startet um acht "},
                  {225, 332, "Uhr am Tor. Die Kosten der "},
                  {225, 320, "Fahrt zahlt der Betrieb."}})),
      "Zeitung des Betriebsrats, Ausgabe im März 2027|"
      "Die Schicht endet um halb zehn. Eine Stunde davon wird künftig als Pause bezahlt.|"
      "Am Samstag fahren wir nach Ulm. Der Bus startet um acht Uhr am Tor. Die Kosten der Fahrt zahlt der Betrieb.");
}

// People type blanks, too.
TEST(Seitenaufbau, LeerzeichenHinterBeschriftungen) {
  // Labels with a blank behind the colon are not joined to the next one, but a sentence that ends
  // with a comma and a blank goes on.
  EXPECT_EQ(alle(seite({{50, 380, "Name: "},
                        {50, 368, "Ort: "},
                        {50, 356, "Tel: "},
                        {50, 344, "Fax: "},
                        {50, 300, "Wir melden uns, "},
                        {50, 288, "sobald es geht."}})),
            "Name:|Ort:|Tel:|Fax:|Wir melden uns, sobald es geht.");
  // The same label three times, twice with a number beside it. The first has none, and its blank
  // must not join it to the label below.
  EXPECT_EQ(
      alle(seite(
          {{50, 380, "Tel "}, {50, 368, "Tel "}, {150, 368, "0341 2233"}, {50, 356, "Tel "}, {150, 356, "0341 4455"}})),
      "Tel|Tel|0341 2233|Tel|0341 4455");
}

// Cairo writes whole rows as one text: between words there is a blank, between cells only white.
TEST(Seitenaufbau, EngeZellenInEinemText) {
  // The jump of 400 units is 4 points, little more than the blank of 2.8 inside of "1,50 EUR".
  // There is no blank in the file where the cells meet.
  std::string inhalt = "BT /F1 10 Tf 50 350 Td";
  for (const char* bemerkung : {"auf Anfrage", "im Laden", "mit Rahmen", "Neu"})
    inhalt += std::string(" [(Karte)-4000(1,50 EUR)-400(") + bemerkung + ")] TJ 0 -20 Td";
  // The text is cut at the jumps and not at the blanks: "auf Anfrage" and "1,50 EUR" stay whole.
  EXPECT_EQ(alle(testPdf({{inhalt + " ET", "/MediaBox [0 0 400 400]"}})),
            "Karte|1,50 EUR|auf Anfrage|Karte|1,50 EUR|im Laden|Karte|1,50 EUR|mit Rahmen|Karte|1,50 EUR|Neu");
}

// Printed once more, a text can end where a column below begins: a word was torn when its line changed.
TEST(Seitenaufbau, DerRestEinesWortesIstKeineZelle) {
  // The two halves of one word. They are written in one text object, one right behind the other.
  const std::string vorn = "dann kann die Kanzlei die Fristen nicht gew", hinten = "ahren. Sie weist darauf hin.";
  const double breite = 10 * standardTextBreite(vorn, false, "helvetica");
  // A whole number, as Satz needs one. The second column of the table below begins exactly here.
  const int mitte = int(50 + breite);
  std::vector<Satz> saetze{{50, 350, "Die Mandantin bringt die Unterlagen. Kommen sie sehr viel spaeter an,"}};
  for (const int y : {300, 288, 276}) {
    saetze.push_back({50, y, "Sie bewahrt alles gut auf und"});
    saetze.push_back({mitte, y, "beide Seiten sagen es"});
  }
  // Begins so far to the left that the first half ends at the same whole number. The break inside
  // of the word is then exactly above the edge of the column.
  const std::string satz =
      " BT /F1 10 Tf " + std::to_string(mitte - breite) + " 338 Td (" + vorn + ") Tj (" + hinten + ") Tj ET";
  // The two halves have to be found without anything between them.
  EXPECT_NE(alle(seite(saetze, satz)).find(vorn + hinten), std::string::npos) << alle(seite(saetze, satz));
}

// A browser writes the number of an entry into its first line: the wide gaps of the next one were those between cells,
// and new words were printed on its own.
TEST(Seitenaufbau, GestreckteZeilenUnterEinerNummer) {
  // Stretches a line from x to 350, one text object for each word and its blank. It needs at least
  // two words, as the white is divided by the number of gaps.
  const auto zeile = [](int x, int y, const std::vector<std::string>& worte) {
    double breite = 0;
    for (const std::string& w : worte) breite += 10 * standardTextBreite(w, false, "helvetica");
    // A line of few words gets huge gaps: "Schneeraeumung und" has one of more than 190 points.
    const double luecke = (350 - x - breite) / double(worte.size() - 1);
    std::string aus;
    double links = x;
    for (const std::string& w : worte) {
      aus += " BT /F1 10 Tf " + std::to_string(links) + " " + std::to_string(y) + " Td (" + w + " ) Tj ET";
      links += 10 * standardTextBreite(w, false, "helvetica") + luecke;
    }
    return aus;
  };
  // The number stands at 50 and its entry at 62. The first line is full of words, the second and
  // the third have wide gaps.
  const Bytes pdf =
      testPdf({{" BT /F1 10 Tf 50 350 Td (1. ) Tj ET" +
                    zeile(62, 350, {"Der", "Mieter", "zahlt", "die", "Miete", "und", "auch", "alle", "Kosten", "der"}) +
                    zeile(62, 338, {"Gartenpflege", "einschliesslich", "Baumschnitt,"}) +
                    zeile(62, 326, {"Schneeraeumung", "und"}) + " BT /F1 10 Tf 62 314 Td (Hausreinigung.) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  // The number and all four lines are one text. A gap taken for the edge of a cell would make more
  // of them.
  EXPECT_EQ(texte(pdf).size(), 1u) << alle(pdf);
}

// "a)" and "b)" stand where the entries of an agenda begin: what follows them is no column that ends these.
TEST(Seitenaufbau, TagesordnungMitUnterpunkten) {
  std::string inhalt = "BT /F1 10 Tf ";
  // Starts one step above the first line, as each call goes down before it writes.
  double y = 700;
  // Goes down by 12.5 and writes a sign and its words. Signs at 57 have their words at 85, those
  // at 85 have them at 107, so the signs of the lower level stand where the words of the upper one
  // begin.
  const auto zeile = [&](double x, const std::string& zeichen, const std::string& text) {
    const std::string hoch = std::to_string(y -= 12.5);
    inhalt += "1 0 0 1 " + std::to_string(x) + " " + hoch + " Tm (" + zeichen + ") Tj 1 0 0 1 " +
              std::to_string(x + (x > 60 ? 22 : 28)) + " " + hoch + " Tm (" + text + ") Tj ";
  };
  // Calls are joined by commas to keep the agenda readable. Its first points have no parts, the
  // third and the fifth have some.
  zeile(57, "1.", "Begr\\374\\337ung und Feststellung"), zeile(57, "2.", "Protokoll vom 12. M\\344rz 2026");
  zeile(57, "3.", "Berichte"), zeile(85, "a\\)", "des Vorsitzenden"), zeile(85, "b\\)", "des Kassenwarts");
  zeile(85, "c\\)", "der Kassenpr\\374fer"), zeile(57, "4.", "Entlastung des Vorstands"), zeile(57, "5.", "Wahlen");
  zeile(85, "a\\)", "Kassenwart"), zeile(85, "b\\)", "ein Pr\\374fer"), zeile(57, "6.", "Antr\\344ge");
  zeile(57, "7.", "Verschiedenes");
  const InhaltErgebnis neu = mit(testPdf({{inhalt + "ET", "/MediaBox [0 0 595 842]"}}), "Entlastung des Vorstands",
                                 "Entlastung des gesamten Vorstands auf Antrag der Versammlung");
  // The longer entry still has to be one line. The words behind "a)" begin at 107 in other rows,
  // but that is no edge for this one.
  for (const TextObjektInfo& t : texte(neu.pdf))
    if (t.bearbeitungsText().starts_with("Entlastung")) EXPECT_EQ(t.grundlinien.size(), 1u);
}

// Two titles of a certificate that end at one place by chance are centred all the same.
TEST(Seitenaufbau, UrkundeMitZweiTiteln) {
  std::string inhalt = "BT ";
  // Each line has its own size and its own beginning, given with a fraction so that the middles
  // are close to each other.
  const auto zeile = [&](int groesse, double links, int y, const std::string& text) {
    inhalt += "/F1 " + std::to_string(groesse) + " Tf 1 0 0 1 " + std::to_string(links) + " " + std::to_string(y) +
              " Tm (" + text + ") Tj ";
  };
  // At 36 and 38 pt the two titles end at about 415.5 and 416.3. That looks like a common right
  // edge, but all lines have their middle near that of the page.
  zeile(36, 189.4, 680, "Ehrenurkunde");
  zeile(14, 180, 620, "Der Verein der Gartenfreunde ernennt");
  zeile(26, 193.1, 570, "Hans Christiansen");
  zeile(38, 184, 500, "Ehrenmitglied");
  zeile(14, 241.3, 440, "Hans Christiansen");
  zeile(12, 261.7, 400, "Ehrenmitglied");
  // All six lines have to be read as centred, not only the two titles.
  for (const TextObjektInfo& t : texte(testPdf({{inhalt + "ET", "/MediaBox [0 0 595 842]"}})))
    EXPECT_EQ(t.ausrichtung, TextAusrichtung::zentriert) << t.bearbeitungsText();
}

// Where a whole page is written line by line, its order tells nothing.
TEST(Seitenaufbau, ZeilenweiseGeschriebeneSpalten) {
  // Both columns have five lines without a full stop at the end of a line. The last line on the
  // left is shorter than the others.
  const std::array<const char*, 5> links{"Am Samstag kamen viele Leute, die", "den neuen Platz sehen wollten, und",
                                         "blieben bis in den Abend hinein,", "weil es warm war, die Musik gut,",
                                         "das Essen auch."},
      rechts{"Die Kasse meldet einen Gewinn, der", "noch geteilt werden muss, bevor im",
             "Herbst das neue Dach kommt, wie es", "alle in der Versammlung, auch die", "Jugend, beschlossen haben."};
  std::vector<Satz> saetze;
  std::string eins, zwei;
  // Writes left and right in turn and puts the expected text of each column together at the same
  // time. The order of the file would mix the two.
  for (size_t i = 0; i < links.size(); ++i) {
    saetze.push_back({30, 380 - 12 * int(i), links[i]});
    saetze.push_back({220, 380 - 12 * int(i), rechts[i]});
    eins += (i ? " " : "") + std::string(links[i]);
    zwei += (i ? " " : "") + std::string(rechts[i]);
  }
  EXPECT_EQ(alle(seite(saetze)), eins + "|" + zwei);
}

// A dash stands for an empty cell in the second or in the third column. It must not join the words
// beside it, as a dash between words would.
TEST(Seitenaufbau, StricheZwischenWorten) {
  EXPECT_EQ(alle(seite({{10, 350, "Zeitraum"},
                        {150, 350, "Bewirtschaftung"},
                        {330, 350, "Winterraum"},
                        {10, 334, "10. Juni bis 3. Oktober"},
                        {150, 334, "t\\344glich"},
                        {330, 334, "\\226"},
                        {10, 318, "4. Oktober bis Weihnachten"},
                        {150, 318, "\\226"},
                        {330, 318, "offen"},
                        {10, 302, "Weihnachten bis Dreik\\366nig"},
                        {150, 302, "nur nach Anmeldung beim H\\374ttenwirt"},
                        {330, 302, "offen"},
                        {10, 286, "danach"},
                        {150, 286, "\\226"},
                        {330, 286, "offen, Schl\\374ssel"}})),
            "Zeitraum|Bewirtschaftung|Winterraum|10. Juni bis 3. Oktober|täglich|–|4. Oktober bis Weihnachten|–|offen|"
            "Weihnachten bis Dreikönig|nur nach Anmeldung beim Hüttenwirt|offen|danach|–|offen, Schlüssel");
}

// Who writes the slip below a letter anew would take the line to cut along with it.
TEST(Seitenaufbau, SchnittlinienSindKeineTrennstriche) {
  // The line to cut along is written once with blanks between the dashes and once without. Above
  // it a real hyphen divides "Freitag", which is to be put together again.
  for (const char* linie : {"- - - - - - - - - - - - - - - -", "--------------------------------"})
    EXPECT_EQ(alle(seite({{50, 380, "Bitte geben Sie den "},
                          {50, 367, "Zettel unten bis Frei-"},
                          {50, 354, "tag ab."},
                          {50, 331, "Ute Hansen"},
                          {50, 308, linie},
                          {50, 285, "Lina Ahrens, Klasse 5a"}})),
              "Bitte geben Sie den Zettel unten bis Freitag ab.|Ute Hansen|" + std::string(linie) +
                  "|Lina Ahrens, Klasse 5a");
}

// Those of a newspaper stand between rules: a longer text ran across the next column.
TEST(Seitenaufbau, SmallAdsBetweenRules) {
  // The rules are thin rectangles. Those on the right stand 14 points lower than those on the
  // left, so the advertisements are not in rows.
  std::string rules;
  for (const int x : {40, 200})
    for (const int y : {340, 312, 284, 256})
      rules += " " + std::to_string(x) + " " + std::to_string(y - (x > 40 ? 14 : 0)) + " 150 0.5 re f";
  const Bytes pdf = seite({{40, 325, "Suche Garage bis 60 Euro"},
                           {40, 297, "Kinderbett aus Buche, 45 Euro"},
                           {40, 269, "Klavierunterricht am Abend"},
                           {200, 311, "Winterreifen, 6 mm, 80 Euro"},
                           {200, 283, "Kater entlaufen, Finderlohn"},
                           {200, 255, "Gartenhilfe gesucht"}},
                          rules);
  // The new words are much longer than the column and have to be broken.
  const Bytes neu = mit(pdf, "45 Euro", "mit Matratze und Himmel, nur an Selbstabholer, 65 Euro").pdf;
  // The rules end at 190 and the next column begins at 200. Both the first and the last line have
  // to stay before that, so what ends an advertisement is its rule and not the page.
  EXPECT_LT(ort(neu, "Kinderbett").rechts, 192) << alle(neu);
  EXPECT_LT(ort(neu, "65 Euro").rechts, 192) << alle(neu);
}

// Two advertisements side by side: the gap between them is hardly wider than a blank, but each line begins there anew.
TEST(Seitenaufbau, AnzeigenNebeneinander) {
  // The left texts almost reach the right ones at 251. The heads "Biete" and "Suche" and the two
  // lines below all begin at the same places.
  const std::string texte = alle(seite({{10, 350, "Biete"},
                                        {251, 350, "Suche"},
                                        {10, 336, "M\\374nzschrank, Nussbaum, 24 Schuber, nur Abholung."},
                                        {251, 336, "5 Mark 1876 A, besser als"},
                                        {10, 324, "Dazu gebe ich zwei Lupen und das Buch von Sch\\366n."},
                                        {251, 324, "sehr gut erhalten."}}));
  // Neither line of the left advertisement may go on with what stands beside it on the right.
  EXPECT_EQ(texte.find("Abholung. 5 Mark"), texte.npos) << texte;
  EXPECT_EQ(texte.find("Schön. sehr"), texte.npos) << texte;
}

// What was typed beside the rows of a table and then flattened: it stood beside the wrong ones once a cell got longer.
TEST(Seitenaufbau, FlattenedValuesStayBesideTheirRows) {
  // Three rows of a table, 13 points apart. The rest of the values lies in annotations and not in
  // this content.
  std::string inhalt;
  for (const Satz& s : std::vector<Satz>{{50, 350, "Strom"},
                                         {120, 350, "EMH 3321"},
                                         {220, 350, "24.871"},
                                         {50, 337, "Gas"},
                                         {120, 337, "HT 4420"},
                                         {220, 337, "8.104"},
                                         {50, 324, "Wasser"},
                                         {120, 324, "KW 5512"},
                                         {220, 324, "412"}})
    inhalt += " BT /F1 10 Tf " + std::to_string(s.x) + " " + std::to_string(s.y) + " Td (" + s.text + ") Tj ET";
  // A value as a form of its own, 40 by 12 points, as the appearance of an annotation.
  const auto wert = [](const std::string& zahl) {
    return strom("BT /F1 10 Tf 0 2 Td (" + zahl + ") Tj ET",
                 "/Type /XObject /Subtype /Form /BBox [0 0 40 12] /Resources << /Font << /F1 3 0 R >> >>");
  };
  // The two stamps stand beside the second and the third row. Their appearances are the objects 8
  // and 9 behind them.
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400] /Annots [6 0 R 7 0 R]"}},
                            {"<< /Type /Annot /Subtype /Stamp /F 4 /Rect [300 335 340 347] /AP << /N 8 0 R >> >>",
                             "<< /Type /Annot /Subtype /Stamp /F 4 /Rect [300 322 340 334] /AP << /N 9 0 R >> >>",
                             wert("8110"), wert("413")});
  // Reads the place from the characters of the page, because these values lie in forms and not in
  // the page's own text. It takes the first letter of the text it finds.
  const auto hoehe = [](const Bytes& seite, const std::u16string& text) {
    const auto dokument = abwarten(PdfDocument::openData(seite));
    const auto gelesen = abwarten(dokument->pages()[0]->loadText());
    const size_t hier = gelesen->fullText.find(text);
    EXPECT_NE(hier, std::u16string::npos);
    return hier == std::u16string::npos ? 0 : gelesen->charRects[hier].unten;
  };
  // First the stamps are made a part of the page, then the first row gets longer. So the change
  // has to deal with forms that stand beside the rows.
  const Bytes neu =
      mit(abwarten(flachUndPruefen(pdf)).daten, "EMH 3321", "EMH 3321 im Keller links neben der Treppe").pdf;
  EXPECT_LT(hoehe(neu, u"Gas"), 330);
  // Each value is level with its row again, 8110 with the second and 413 with the third.
  EXPECT_NEAR(hoehe(neu, u"8110"), hoehe(neu, u"HT 4420"), 1);
  EXPECT_NEAR(hoehe(neu, u"413"), hoehe(neu, u"KW 5512"), 1);
  // Other programs leave them in one form, which cannot go along: that is told.
  const Bytes zusammen = testPdf({{inhalt + " /FFT0 Do",
                                   "/MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R >> /XObject << /FFT0 6 0 "
                                   "R >> >>"}},
                                 {strom("q 1 0 0 1 300 335 cm /A Do Q q 1 0 0 1 300 322 cm /B Do Q",
                                        "/Type /XObject /Subtype /Form /BBox [0 0 400 400] /Resources << /XObject << "
                                        "/A 7 0 R /B 8 0 R >> >>"),
                                  wert("8110"), wert("413")});
  // Here one form holds both values, and rows that move apart would need it in two places. The
  // user gets a hint.
  EXPECT_FALSE(mit(zusammen, "EMH 3321", "EMH 3321 im Keller links neben der Treppe").hinweise.empty());
  // When the new words are as long as the old ones no row moves, and there is nothing to tell.
  EXPECT_TRUE(mit(zusammen, "EMH 3321", "EMH 3322").hinweise.empty());
}

// Signatures in a list without rules: pictures, or lines where it was printed once more; and pictures before names.
TEST(Seitenaufbau, SignaturesStayBesideTheirNames) {
  // A picture behind the names, a drawn line behind the names and a picture before them. The
  // number is where the signature begins.
  for (const auto& [bild, links] : {std::pair{true, 280}, {false, 280}, {true, 15}}) {
    const std::string anfang = std::to_string(links);
    std::string liste;
    // Each signature has its own basic colour, which makes it possible to see later whose it is.
    for (const auto& [y, name, farbe] :
         {std::tuple{350, "Ada Lovelace", "1 0 0"}, {332, "Karl Ott", "0 1 0"}, {314, "Mira Kaya", "0 0 1"}}) {
      const std::string hoehe = std::to_string(y);
      liste += "BT 0 g /F1 10 Tf 50 " + hoehe + " Td (" + name + ") Tj 130 0 Td (Raum 1) Tj ET q " + farbe + " rg " +
               farbe + " RG ";
      // The picture is a mask that is painted in the current fill colour, the drawn line uses the
      // stroke colour. Both are set to the same one above.
      liste += bild ? "30 0 0 12 " + anfang + " " + hoehe + " cm BI /W 1 /H 1 /IM true /BPC 1 ID \x01 EI Q "
                    : "3 w 1 0 0 1 " + anfang + " " + hoehe + " cm 0 0 m 20 12 l 40 2 l 60 9 l S Q ";
    }
    // The first name needs a second line, so the other two rows and their signatures have to go
    // down.
    const Bytes neu = mit(testPdf({{liste, "/MediaBox [0 0 400 400]"}}), "Ada Lovelace",
                          "Ada Lovelace, geborene Byron, aus Surrey in England")
                          .pdf;
    // Paints the page, as signatures are no text that could be asked for its place.
    const Bild seite = gemalt(neu).at(0);
    for (const auto& [name, kanal] : {std::pair{"Karl", 1}, {"Mira", 2}}) {
      const double y = ort(neu, name).mitte().y;
      // Both rows have really moved, or the search below would find the signature at its old
      // place.
      EXPECT_LT(y, name[0] == 'K' ? 330 : 312);
      bool daneben = false;
      // Looks at the pixels 5 above and below the middle of the name. Rows of the picture count
      // from the top, hence 400 - y.
      for (int zeile = int(400 - y) - 5; zeile < int(400 - y) + 5; ++zeile)
        for (int x = links; x < links + 30; ++x) {
          const auto* p = seite.pixel(x, zeile);
          // The own colour has to be strong and the sum small. White is strong in all three and
          // adds up to 765, so it does not count.
          daneben = daneben || (p[kanal] > 200 && p[0] + p[1] + p[2] < 400);
        }
      EXPECT_TRUE(daneben) << name << " " << bild << " " << links;
    }
  }
}

// A word in italics makes the first line higher than the others.
TEST(Seitenaufbau, HoehereZeilenImSatz) {
  // The first two lines of the paragraph are 17 points apart, the next two 14. The greeting and
  // the salutation are 22 away, so the 17 still belong to the paragraph.
  EXPECT_EQ(alle(seite({{50, 350, "Liebe Frau Boysen,"},
                        {50, 328, "zu Kapitel 3 habe ich noch einige Fragen. Es geht um das Wort quai, das Frau"},
                        {50, 311, "Boysen sowohl Kai als auch Bahnsteig bedeutet. Ich schlage Ihnen vor, an"},
                        {50, 297, "der ersten Stelle Kai zu schreiben."},
                        {50, 275, "Viele Gr\\374\\337e"}})),
            "Liebe Frau Boysen,|zu Kapitel 3 habe ich noch einige Fragen. Es geht um das Wort quai, das Frau Boysen "
            "sowohl Kai als auch Bahnsteig bedeutet. Ich schlage Ihnen vor, an der ersten Stelle Kai zu schreiben.|"
            "Viele Grüße");
}

// Three lines with a common middle at 200. When one gets longer it has to grow to both sides.
TEST(Seitenaufbau, ZentriertesBleibtZentriert) {
  std::vector<Satz> karte{{0, 300, "Gasthof zur Linde"}, {0, 280, "Vorspeisen"}, {0, 260, "Suppe mit Kernen"}};
  // A page on which all lines begin at 0 only serves to measure how wide they are.
  const Bytes links = seite(karte);
  // Half of the width to the left of 200, rounded to a whole number. So the middles agree to about
  // half a point and not exactly.
  for (Satz& s : karte) s.x = int(std::lround(200 - ort(links, s.text).breite() / 2));
  const Bytes pdf = seite(karte), laenger = mit(pdf, "Kernen", "Kernen und Brot").pdf;
  EXPECT_NEAR(ort(laenger, "Suppe").mitte().x, ort(pdf, "Suppe").mitte().x, 1);
}

// On a slide, also when it needs two lines.
TEST(Seitenaufbau, MittigesImKastenBleibtMittig) {
  // The white that the box leaves on each side of the words.
  constexpr double WEISS = 17;
  for (const auto& [text, alt, neu] : {std::tuple("Plus 12 %", "12", "12,5"),
                                       std::tuple("Bestes Quartal seit 2019", "Bestes", "Das mit Abstand beste")}) {
    // Draws a box of any size, while the text always begins at 80. So the box can be fitted to the
    // words afterwards.
    const auto folie = [&](double links, double breite) {
      return testPdf({{"0 0.5 0.8 rg " + std::to_string(links) + " 300 " + std::to_string(breite) +
                           " 113 re f 1 g BT /F1 26 Tf 80 348 Td (" + text + ") Tj ET",
                       "/MediaBox [0 0 960 540]"}});
    };
    // Measures the words in a wide box first. The second box is then exactly 17 points wider on
    // both sides, which puts the text in its middle.
    const PdfRechteck r = ort(folie(10, 600), text);
    const std::vector<TextObjektInfo> danach = texte(mit(folie(r.links - WEISS, r.breite() + 2 * WEISS), alt, neu).pdf);
    ASSERT_EQ(danach.size(), 1u);
    const std::vector<Grundlinie>& g = danach[0].grundlinien;
    // The box leaves no room for longer words, so both texts need a second line.
    ASSERT_EQ(g.size(), 2u) << text;
    constexpr double LEERZEICHEN = 8;  // at the end of the first line
    // The beginning and the end of a line added up are twice its middle. These sums may differ by
    // twice the width of a blank that the first line can have at its end.
    EXPECT_NEAR(g[0].anfang.x + g[0].ende.x, g[1].anfang.x + g[1].ende.x, 2 * LEERZEICHEN) << text;
    // Lines that both began at the left would have equal beginnings. These must differ, so that
    // the check above is not met by chance.
    EXPECT_GT(std::fabs(g[0].anfang.x - g[1].anfang.x), LEERZEICHEN) << text;
  }
}

// Entries of a slide without signs: a little more room than between the lines of one tells them apart.
TEST(Seitenaufbau, EintraegeMitWenigAbstand) {
  // The first Td sets the start, and the pairs below go down from there. The shape on the right
  // has nothing to do with the text.
  std::string inhalt = "0 0.5 0.8 rg 581 300 156 113 re f 0 g BT /F1 24 Tf 42.5 437.3 Td";
  // New entries are 33.3 points below the last line, the second line of an entry 27.6. The
  // difference of 5.7 at 24 pt is all there is.
  for (const auto& [tiefer, text] : {std::pair("33.3", "Umsatz gestiegen auf 4,2 Millionen Euro"),
                                     {"33.3", "Neue Filiale in Graz seit Februar"},
                                     {"33.3", "Onlinehandel steigt um 18 Prozent"},
                                     {"27.6", "verglichen mit dem Vorjahr"},
                                     {"33.3", "Weniger Retouren dank besserer neuer"},
                                     {"27.6", "Fotos"}})
    inhalt += std::string(" 0 -") + tiefer + " Td (" + text + ") Tj";
  EXPECT_EQ(
      alle(testPdf({{inhalt + " ET", "/MediaBox [0 0 960 540]"}})),
      "Umsatz gestiegen auf 4,2 Millionen Euro|Neue Filiale in Graz seit Februar|Onlinehandel steigt um 18 Prozent "
      "verglichen mit dem Vorjahr|Weniger Retouren dank besserer neuer Fotos");
}

// Who writes another telephone number beside a photo does not write over the mail address below it.
TEST(Seitenaufbau, NetzadressenSindEigeneZeilen) {
  // A dark shape 130 points wide lies behind all texts, so the lines seem to be full at its edge.
  const std::string rahmen = "0.2 g 0 0 130 400 re f ";
  // Each case has its lines and how they should be read.
  const struct {
    std::vector<Satz> zeilen;
    const char* texte;
  } faelle[] = {
      {{{10, 300, "0711 5550177"}, {10, 288, "elif.yildirim@post.example"}}, "0711 5550177|elif.yildirim@post.example"},
      {{{10, 300, "Marktplatz 7, 99084 Erfurt"}, {10, 288, "www.boehme-steuern.example"}},
       "Marktplatz 7, 99084 Erfurt|www.boehme-steuern.example"},
      {{{10, 300, "555014 / hartwig@post.example"}, {10, 288, "geboren am 2. Juni 1988"}},
       "555014 / hartwig@post.example|geboren am 2. Juni 1988"},
      {{{10, 300, "elif.yildirim-schneider@"}, {10, 288, "handwerkskammer.example"}},
       "elif.yildirim-schneider@ handwerkskammer.example"},
      {{{10, 300, "Schreiben Sie bitte an"}, {10, 288, "elif.yildirim@post.example"}},
       "Schreiben Sie bitte an elif.yildirim@post.example"}};
  // The first three are two texts each. In the last two the line asks for more, with an "@" at its
  // end or with words that lead to the address, and both lines are one text.
  for (const auto& f : faelle) EXPECT_EQ(alle(seite(f.zeilen, rahmen)), f.texte);
}

// A lease with numbered clauses reads like a spreadsheet; its bold amounts stay in their sentences.
TEST(Seitenaufbau, FetterBetragImSatz) {
  // Each piece has its own horizontal scale with Tz, and the amount its own font as well. The
  // third line consists of three pieces that follow each other at 79.5, 248.5 and 289.4.
  const std::string inhalt =
      "BT /F1 9.5 Tf 108.4 Tz 79.5 333.5 Td (\\(2\\)) Tj ET "
      "BT /F1 9.5 Tf 107.8 Tz 102.2 333.5 Td (Die Gesamtmiete ist monatlich im Voraus, sp\\344testens am dritten "
      "Werktag eines Monats, auf das Konto der ) Tj ET "
      "BT /F1 9.5 Tf 108.4 Tz 79.5 308.9 Td (\\(3\\)) Tj ET "
      "BT /F1 9.5 Tf 105.3 Tz 102.2 308.9 Td (F\\374r die Rechtzeitigkeit der Zahlung kommt es auf den Eingang des "
      "Geldes an. Aus mehrfach versp\\344teter ) Tj ET "
      "BT /F1 9.5 Tf 92.1 Tz 102.2 297.3 Td (Mietzahlung kann die Vermieterin das Recht zur K\\374ndigung herleiten.) "
      "Tj ET "
      "BT /F1 9.5 Tf 92.2 Tz 79.5 253.2 Td (Der Mieter leistet eine Kaution in H\\366he von ) Tj ET "
      "BT /F2 9.5 Tf 88.6 Tz 248.5 253.2 Td (2.235,00 \\200) Tj ET "
      "BT /F1 9.5 Tf 90.0 Tz 289.4 253.2 Td (. Sie kann in drei gleichen Raten gezahlt werden; die erste ) Tj ET "
      "BT /F1 9.5 Tf 108.4 Tz 79.5 196.1 Td (\\(1\\)) Tj ET "
      "BT /F1 9.5 Tf 101.0 Tz 102.2 196.1 Td (Der Mieter tr\\344gt die Kosten kleiner Instandhaltungen an "
      "Gegenst\\344nden, die seinem h\\344ufigen Zugriff ) Tj ET ";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  // The bold amount and the words before it are one text. With the numbered clauses above they
  // could pass for a row of cells.
  EXPECT_NE(alle(pdf).find("eine Kaution in H\u00f6he von 2.235,00 \u20ac"), std::string::npos) << alle(pdf);
}

// The table that a numbered clause announces is no part of it.
TEST(Seitenaufbau, TabelleUnterNummerierterKlausel) {
  // The sentence ends with a colon and is as far from the first row as the rows are from each
  // other. It is read alone, and each row has two cells.
  EXPECT_EQ(alle(seite({{50, 350, "\\(1\\) Die Miete setzt sich monatlich wie folgt zusammen:"},
                        {50, 335, "Grundmiete"},
                        {300, 335, "745,00 Euro"},
                        {50, 320, "Heizung"},
                        {300, 320, "95,00 Euro"}})),
            "(1) Die Miete setzt sich monatlich wie folgt zusammen:|Grundmiete|745,00 Euro|Heizung|95,00 Euro");
}

// A clause of one line that gets a second one stands like the clauses around it.
TEST(Seitenaufbau, ZweiteZeileImAbstandDerAnderen) {
  // The clauses are 34 points apart. Only the first has two lines, 20 points from each other,
  // which is the measure for the others.
  const Bytes pdf = seite({{50, 350, "Der Mieter zahlt die Miete am ersten Tag des Monats und hat"},
                           {50, 330, "dabei den Namen anzugeben."},
                           {50, 296, "Das Halten von Hunden ist erlaubt."},
                           {50, 262, "Der Hof ist sauber zu halten."}});
  const InhaltErgebnis neu =
      mit(pdf, "Hunden ist", "Hunden, Katzen, Hamstern und anderen kleinen Tieren ist in der Wohnung");
  for (const TextObjektInfo& t : texte(neu.pdf))
    if (t.bearbeitungsText().starts_with("Das Halten")) {
      ASSERT_EQ(t.grundlinien.size(), 2u);
      // The new line is 20 points below the first one. At 10 pt something closer would be usual,
      // but the clause above shows what is usual on this page.
      EXPECT_NEAR(t.grundlinien[0].anfang.y - t.grundlinien[1].anfang.y, 20, 0.1);
    }
}

// Whatever moved for a longer text comes back with the old words, in any order, also when the file was saved and opened
// in between; what a shorter text left free is its own.
TEST(Seitenaufbau, MitDenAltenWortenIstAllesWieZuerst) {
  // Rules across at the heights of the rows and three from top to bottom, so that the table below
  // has one variant with a full grid.
  std::string gitter = "0.5 w 45 290 m 45 375 l S 350 290 m 350 375 l S 195 290 m 195 375 l S ";
  for (const int y : {290, 306, 322, 338, 354, 375}) {
    const std::string hoehe = std::to_string(y);
    gitter += "45 " + hoehe + " m 350 " + hoehe + " l S ";
  }
  // Four labels with three lines each. The numbers made from their places tell them apart.
  std::vector<Satz> schild;
  for (const int x : {50, 210})
    for (const int y : {350, 250}) {
      const std::string nummer = std::to_string(x + y);
      schild.insert(schild.end(),
                    {{x, y, "Anna Holz " + nummer}, {x, y - 12, "Seeweg " + nummer}, {x, y - 24, "04277 Leipzig"}});
    }
  // Two names get longer and one gets much shorter. The short one leaves room that other rows must
  // not take.
  const std::vector<std::pair<std::string, std::string>> posten{
      {"Schrank mit T\u00fcren", "Schrank mit T\u00fcren aus Eiche und Glas samt Aufbau"},
      {"Arbeitsplatte", "Arbeitsplatte mit Kante, wie besprochen"},
      {"Griffe", "G"}};
  // The same invoice is used plain, in a grid and in a frame, and the labels have no table at all.
  const struct {
    const char* was;
    Bytes pdf;
    std::vector<std::pair<std::string, std::string>> worte;
  } faelle[] = {{"table", seite(RECHNUNG), posten},
                {"table with rules", seite(RECHNUNG, gitter), posten},
                {"table in a frame", seite(RECHNUNG, "0.5 w 45 288 305 86 re S "), posten},
                {"labels", seite(schild), {{"Anna Holz 400", "Anna Holz 400, geborene Freifrau von Weiden"}}}};
  for (const auto& [was, pdf, worte] : faelle) {
    SCOPED_TRACE(was);
    // The painted page as it was. All results are compared with this picture and not with the
    // places of the texts, so rules and shapes count as well.
    const Bild vorher = gemalt(pdf).at(0);
    // Counts the pixels that differ in one direction or the other. The outermost ones are left
    // out.
    const auto wieZuerst = [&](const Bytes& neu) {
      const Bild b = gemalt(neu).at(0);
      int andere = 0;
      for (int y = 1; y + 1 < b.hoehe; ++y)
        for (int x = 1; x + 1 < b.breite; ++x) andere += anders(vorher, b, x, y) || anders(b, vorher, x, y);
      return andere;
    };
    Bytes jetzt = pdf;
    std::vector<std::pair<std::string, std::string>> schritte = worte;
    // The old words come back in the order in which they were replaced, not backwards. That also
    // puts "Schrank mit Türen" back before "G" is looked for, and no "Glas" stands in the way any
    // more.
    for (const auto& [alt, neu] : worte) schritte.emplace_back(neu, alt);
    // Each step reads and writes a whole file. What has to come back must therefore be known from
    // the file itself.
    for (const auto& [alt, neu] : schritte) jetzt = mit(jetzt, alt, neu).pdf;
    EXPECT_LT(wieZuerst(jetzt), 5) << "saved in between";
    // The same steps in one session: all changes are applied to the first page at once. At most
    // four pixels may be different in either way.
    EXPECT_LT(wieZuerst(nacheinander(pdf, schritte)), 5) << "in one session";
  }
}

// Spreadsheets draw the rule of a row right below its words, so close that letters reach over it.
TEST(Seitenaufbau, NeueZeilenBleibenUeberDerLinieIhrerReihe) {
  // The rules are 2 points below the baselines, for instance at 342 below 344. Letters that go
  // below the line touch them.
  std::string linien = "0.5 w 45 290 m 45 375 l S 350 290 m 350 375 l S ";
  for (const int y : {374, 358, 342, 326, 310, 294})
    linien += "45 " + std::to_string(y) + " m 350 " + std::to_string(y) + " l S ";
  std::vector<Satz> mitKreuz = RECHNUNG;
  mitKreuz.push_back({270, 341, "x"});  // added by hand, it reaches over the rule
  // The second list has a cross that was added by hand and lies across the rule of the row that
  // grows.
  for (const std::vector<Satz>& saetze : {RECHNUNG, mitKreuz}) {
    const Bytes neu =
        mit(seite(saetze, linien), "Schrank mit T\u00fcren", "Schrank mit T\u00fcren aus Eiche und Glas samt Aufbau")
            .pdf;
    const Bild b = gemalt(neu).at(0);
    // Looks at x = 290, where no column has letters. Something dark there can only be the rule.
    const auto linie = [&](double y) { return b.pixel(290, b.hoehe - 1 - int(y))[0] < 200; };  // between two columns
    bool da = false;
    // Goes up from the top of the next row to the bottom of the last new line. A rule has to be
    // somewhere between them.
    for (double y = ort(neu, "Arbeitsplatte").oben; y < ort(neu, "Aufbau").unten + 1; ++y) da = da || linie(y);
    EXPECT_TRUE(da) << saetze.size();
  }
}

// Some programs draw the sides of each row anew: they are hardly higher than its line.
TEST(Seitenaufbau, LinienNebenEinerZeileWachsenMit) {
  // Each row has its own four pieces of line, 16 points high. If only the rows below moved there
  // would be a gap in each line beside the row that grew.
  std::string linien;
  for (int i = 0; i < 4; ++i)
    for (const int x : {45, 190, 295, 350})
      linien += std::to_string(x) + " " + std::to_string(355 - 16 * i) + " 0.5 16 re f ";
  // Five rules across close the rows at the top and at the bottom.
  for (int i = 0; i < 5; ++i) linien += "45 " + std::to_string(371 - 16 * i) + " 305 0.5 re f ";
  const Bytes neu =
      mit(seite(RECHNUNG, linien), "Schrank mit T\u00fcren", "Schrank mit T\u00fcren aus Eiche und Glas samt Aufbau")
          .pdf;
  const Bild b = gemalt(neu).at(0);
  // From the lower edge of the row below up to the heading, so the row that grew lies in between.
  const int unten = int(ort(neu, "Arbeitsplatte").unten), oben = int(ort(neu, "Posten").oben);
  // Each pixel of the way has to be dark. A line of half a point can fall on one column of pixels
  // or the next, so the darker one of two counts.
  for (const int x : {45, 190, 295})
    for (int y = unten; y < oben; ++y)
      EXPECT_LT(std::min(b.pixel(x, b.hoehe - 1 - y)[0], b.pixel(x + 1, b.hoehe - 1 - y)[0]), 230) << x << " " << y;
}

// It already reaches as far down as texts do, and would go on through the page number.
TEST(Seitenaufbau, DieLinieZwischenDenSpaltenEndetUeberDerSeitenzahl) {
  // The text in this file gets one more line, while the rule between its columns already reaches
  // as far down as the text.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/spaltenlinie.pdf"),
              neu = mit(pdf, "07999 1234", "07999 1234\nAltglas: immer").pdf;
  const Bild b = gemalt(neu).at(0);
  // The rule is still there at 70, so it was not simply taken away.
  EXPECT_LT(b.pixel(297, b.hoehe - 1 - 70)[0], 250);
  // At the height of the page number there has to be white all the way. A rule that was stretched
  // with the text would be seen here.
  for (int y = 25; y < 46; ++y) EXPECT_GT(b.pixel(297, b.hoehe - 1 - y)[0], 250) << y;
}

// A price as long as its cell stands right before the rule, which is no word of it.
TEST(Seitenaufbau, DieLinieNebenDemBetragBleibt) {
  std::string linien;
  // A line at 343 stands about 5 points behind the amounts, which end near 338. It is as high as a
  // letter "l" might be beside them.
  for (int i = 0; i < 4; ++i) linien += "343 " + std::to_string(355 - 16 * i) + " 0.5 15 re f ";
  const Bytes pdf = seite(RECHNUNG, linien), neu = mit(pdf, "389,00", "39,00").pdf;
  // The shorter amount still ends where the longer one did.
  EXPECT_NEAR(ort(neu, "39,00").rechts, ort(pdf, "389,00").rechts, 0.5);
  const auto linie = [](const Bytes& datei) {
    const Bild b = gemalt(datei).at(0);
    return b.pixel(343, b.hoehe - 1 - 346)[0];
  };
  // The same pixel before and after, in the row of the amount: the line has neither gone nor
  // moved.
  EXPECT_EQ(linie(neu), linie(pdf));
}

// Offers side by side, each in a frame: when one grows, so do the others, and what stands below goes down.
TEST(Seitenaufbau, RahmenNebeneinanderBleibenGleichHoch) {
  // Three coloured frames from 270 to 340, 10 points from each other, and a heading below them at
  // 250.
  std::string rahmen = "1 0.9 0.5 rg 40 270 100 70 re f 150 270 100 70 re f 260 270 100 70 re f 0 g";
  std::vector<Satz> saetze{{45, 250, "R\\344ume"}};
  for (const int x : {45, 155, 265}) {
    saetze.push_back({x, 325, "Halber Tag"});
    saetze.push_back({x, 305, "Raum bis 13 Uhr"});
    saetze.push_back({x, 285, "Mittagessen"});
  }
  // Entry 5 is the second line of the frame in the middle, as the heading is entry 0 and each
  // frame has three. It gets words of its own so that only this one is changed.
  saetze[5].text = "Raum bis 18 Uhr";
  const Bytes pdf = seite(saetze, rahmen),
              neu = mit(pdf, "bis 18 Uhr", "bis 18 Uhr mit Terrasse, Garten und Blick auf den See").pdf;
  const Bild b = gemalt(neu).at(0);
  // Goes down from the height 300 until the blue is strong, which is where the colour of the frame
  // ends. The colour has half of it, white has all.
  const auto ende = [&](int x) {
    int y = b.hoehe - 1 - 300;
    while (y < b.hoehe && b.pixel(x, y)[2] < 200) ++y;
    return y;
  };
  // Measured near the right edge of each frame, where no words are. The frame in the middle has
  // grown by more than 10 points.
  EXPECT_GT(ende(245), b.hoehe - 270 + 10);
  // The frames on both sides have to end at exactly the same height, although their own words did
  // not change.
  EXPECT_EQ(ende(135), ende(245));
  EXPECT_EQ(ende(355), ende(245));
  // The heading has to be below the lower edge of the frames. That edge is counted from the top,
  // so it is turned round for the comparison.
  EXPECT_LT(ort(neu, "R\u00e4ume").oben, b.hoehe - ende(135));
}

// A price list from a spreadsheet: below each season stands when it is, as its writer broke the line.
TEST(Seitenaufbau, KoepfeMitEigenenZeilen) {
  // Each season has its dates 11 points below it, and the first row of prices follows after 12.
  // The distances do not tell whether the dates belong to the head or to the rows.
  std::vector<Satz> saetze{{50, 340, "Zimmer"}};
  const std::array<const char*, 3> koepfe{"Winter", "Sommer", "Herbst"},
      zeiten{"8.1. bis 26.3.", "26.6. bis 12.9.", "13.9. bis 1.11."};
  for (int i = 0; i < 3; ++i) {
    saetze.push_back({180 + 70 * i, 340, koepfe[size_t(i)]});
    saetze.push_back({180 + 70 * i, 329, zeiten[size_t(i)]});
  }
  int y = 317;
  for (const char* zimmer : {"Einzelzimmer", "Doppelzimmer", "Familienzimmer bis vier", "Suite"}) {
    saetze.push_back({50, y, zimmer});
    // The prices begin 20 points to the right of the heads. They are made from the height, so each
    // is different.
    for (int i = 0; i < 3; ++i) saetze.push_back({200 + 70 * i, y, std::to_string(72 + y / 3 + i) + ",00"});
    y -= 12;
  }
  const std::string text = alle(seite(saetze));
  // The season and its dates are two texts, because their writer broke the line. Joined they would
  // be broken somewhere else after a change.
  EXPECT_NE(text.find("|Winter|"), std::string::npos) << text;
  EXPECT_NE(text.find("|8.1. bis 26.3.|"), std::string::npos) << text;
}

// Browsers draw them as shapes.
TEST(Seitenaufbau, GemaltePunkteVorEintraegen) {
  std::string punkte;
  // Squares of 3 points, 3 above the baseline of their entry. They stand to the left of the words,
  // where a sign would be.
  for (const int y : {303, 291, 279}) punkte += "55 " + std::to_string(y) + " 3 3 re f ";
  const Bytes pdf =
      seite({{64, 300, "Raum bis 13 Uhr"}, {64, 288, "eine Kaffeepause"}, {64, 276, "Mittagessen"}}, punkte);
  // The dots are shapes and not text, so the reading shows the entries only.
  EXPECT_EQ(alle(pdf), "Raum bis 13 Uhr|eine Kaffeepause|Mittagessen");
  const Bytes neu =
      mit(pdf, "13 Uhr", "13 Uhr, auf Wunsch mit der Terrasse am See, die bis zu vierzig Personen Platz bietet").pdf;
  const Bild b = gemalt(neu).at(0);
  // Looks for something dark beside the middle of each entry after it went down. The dots have to
  // be there.
  for (const char* eintrag : {"eine Kaffeepause", "Mittagessen"})
    EXPECT_LT(b.pixel(56, b.hoehe - 1 - int(ort(neu, eintrag).mitte().y + 2))[0], 100) << eintrag;
  const Bytes kurz = mit(pdf, "eine Kaffeepause", "").pdf;
  // An entry that is deleted leaves no gap, the next one comes up to its place.
  EXPECT_NEAR(ort(kurz, "Mittagessen").mitte().y, ort(pdf, "eine Kaffeepause").mitte().y, 1) << "a gap in the list";
  const Bild ohne = gemalt(kurz).at(0);
  // The dot at 292 belongs to the entry that moved up. Of the three dots two have to be left.
  EXPECT_LT(ohne.pixel(56, ohne.hoehe - 1 - 292)[0], 100);
  // Where the last dot was there must be white now, as there is no entry beside it any more.
  EXPECT_GT(ohne.pixel(56, ohne.hoehe - 1 - 280)[0], 200) << "a dot without an entry";
  const Bytes lang = mit(pdf, "Mittagessen", "Mittagessen\nAbreise").pdf;
  const Bild neuer = gemalt(lang).at(0);
  // A new entry gets a dot at its own height, 12 points below the last one.
  EXPECT_LT(neuer.pixel(56, neuer.hoehe - 1 - 268)[0], 100) << "an entry without a dot";
}

// German nouns have capitals: one that begins a line begins no entry where a sentence has begun before it.
TEST(Seitenaufbau, SaetzeGehenVorHauptwoerternWeiter) {
  // The first line ends with "Die", and the next one begins with a noun. A capital at the
  // beginning of a line must not be taken for a new entry here.
  const Bytes pdf = seite({{40, 300, "Die Miete ist am ersten Werktag eines jeden Monats zu zahlen. Die"},
                           {40, 288, "Kaution wird in drei Raten gezahlt, die erste bei Einzug."}});
  ASSERT_EQ(texte(pdf).size(), 1U) << alle(pdf);
  // After the change the page is read anew, and the sentence has to be one paragraph of two lines
  // as before.
  const std::vector<TextObjektInfo> neu = texte(mit(pdf, "Miete", "gesamte Miete").pdf);
  ASSERT_TRUE(neu[0].absatz);
  EXPECT_EQ(neu[0].absatz->size(), 2U);
}

// Spreadsheets draw only the rules below their rows, and letters reach down to them.
TEST(Seitenaufbau, DieLinieUnterDerReiheGehtMit) {
  std::vector<Satz> liste;
  std::string linien;
  for (int i = 0; i < 4; ++i) {
    // The rules are 2 points below the baseline of each row. There is none above the first one.
    const int y = 300 - 14 * i;
    liste.insert(liste.end(), {{40, y, "Name " + std::to_string(i)}, {110, y, "Gartenweg"}, {180, y, "bezahlt"}});
    linien += "38 " + std::to_string(y - 2) + " m 260 " + std::to_string(y - 2) + " l S ";
  }
  const Bytes pdf = seite(liste, "0.5 w " + linien);
  // The second row gets a new line below it, just where its rule was.
  const Bytes neu = mit(pdf, "Name 1", "Name 1 und sein Bruder Otto").pdf;
  // The search for the rule is limited to the room between the last line of the grown row and the
  // top of the next one.
  const double unten = ort(neu, "Otto").unten, naechste = ort(neu, "Name 2").oben;
  const Bild b = gemalt(neu).at(0);
  int dunkle = 0;  // rules between the new line and the next row
  // At x = 250 the rules are there but no letters, as the last column ends before that.
  for (int y = int(naechste) - 3; y <= int(unten) + 3; ++y) dunkle += b.pixel(250, b.hoehe - 1 - y)[0] < 230;
  EXPECT_GT(dunkle, 0) << naechste << " " << unten;
}

// Whoever types a line below an entry adds one: its sign is that of the others, its number the next.
TEST(Seitenaufbau, NeueEintraegeHabenIhrZeichen) {
  // Two lists: one with stars as texts of their own, one whose numbers are written together with
  // the words.
  const std::vector<Satz> liste{{50, 300, "*"},
                                {62, 300, "Zelt"},
                                {50, 286, "*"},
                                {62, 286, "Regenjacke"},
                                {50, 260, "1. Anreise"},
                                {50, 246, "2. Aufbau"},
                                {50, 232, "3. Abendessen"}};
  // Makes one change on a new copy of the page and reads the result. Inside this test the name
  // hides the function texte().
  const auto texte = [&](const char* wort, const char* neu) { return alle(mit(seite(liste), wort, neu).pdf); };
  // The new line gets a star of its own, as the entry above it has one.
  EXPECT_EQ(texte("Regenjacke", "Regenjacke\nHut"), "*|Zelt|*|Regenjacke|*|Hut|1. Anreise|2. Aufbau|3. Abendessen");
  // In the numbered list the number goes on with 4.
  EXPECT_EQ(texte("Abendessen", "Abendessen\nNachtruhe"),
            "*|Zelt|*|Regenjacke|1. Anreise|2. Aufbau|3. Abendessen|4. Nachtruhe");
  // Whoever types a sign has chosen another kind of entry. No number is put in front of that.
  EXPECT_EQ(texte("Abendessen", "Abendessen\n- am Feuer"),
            "*|Zelt|*|Regenjacke|1. Anreise|2. Aufbau|3. Abendessen|- am Feuer");
  // "13." and "14." are days and no numbers of a list, so the line below them gets none.
  EXPECT_EQ(
      alle(mit(seite({{50, 300, "13. Juli Anreise"}, {50, 286, "14. Juli Fest"}}), "Fest", "Fest\nabends Tanz").pdf),
      "13. Juli Anreise|14. Juli Fest|abends Tanz");
  // A line that begins with a small letter goes on with what is above. It gets no number, and the
  // entry below keeps its 3.
  EXPECT_EQ(texte("Aufbau", "Aufbau\nder Zelte"), "*|Zelt|*|Regenjacke|1. Anreise|2. Aufbau|der Zelte|3. Abendessen");
  const auto amAnfang = [](const char* oben, const char* wort, const char* neu) {  // of a page, below its header
    return alle(mit(seite({{50, 360, "Handbuch"}, {50, 300, oben}, {50, 270, "Wartung"}}), wort, neu).pdf);
  };
  // A single numbered entry at the beginning of a page is enough: with a sentence behind it the
  // next number is 13.
  EXPECT_EQ(amAnfang("12. Deckel schrauben.", "schrauben.", "schrauben.\nSpannung"),
            "Handbuch|12. Deckel schrauben.|13. Spannung|Wartung");
  // A date at the same place is no entry. The rest of its line, the year, goes down with the new
  // word.
  EXPECT_EQ(amAnfang("14. Oktober 2026", "Oktober", "Oktober\nMontag"), "Handbuch|14. Oktober|Montag 2026|Wartung");
}

// Below the name of a newspaper a new month was set in the middle, because the middle of another line was there, too.
TEST(Seitenaufbau, DatumUnterDemTitelBleibtLinks) {
  // The date begins at 50 like the title. The middle of the line at 42.23 is close to that of the
  // date, and the last line begins at 36, so no other line shares the left edge.
  const Bytes pdf =
      testPdf({{"BT /F1 22 Tf 50 340 Td (Dorfblatt Altenhain) Tj ET BT /F1 10 Tf 50 322 Td "
                "(Juni 2026, Ausgabe 6) Tj ET BT /F1 10 Tf 42.23 300 Td (Die Arbeiten dauern wohl) Tj ET "
                "BT /F1 10 Tf 36 270 Td (Umleitung) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  // The longer month may only grow to the right. Its beginning stays at 50 within one point.
  EXPECT_NEAR(ort(mit(pdf, "Juni", "September").pdf, "September").links, ort(pdf, "Juni").links, 1);
}

// Scores of as many digits agree at both ends. A longer one ran across the rule behind its cell.
TEST(Seitenaufbau, ErgebnisseStehenRechtsInIhrerZelle) {
  // The heads begin 3 points behind the rules. The scores do not, they begin at 251 in a cell from
  // 200 to 290.
  std::vector<Satz> saetze{{53, 304, "Verein"}, {203, 304, "Tore"}, {293, 304, "Punkte"}};
  std::string linien = "0.5 w";
  for (int i = 0; i < 5; ++i)
    linien += " 50 " + std::to_string(314 - 14 * i) + " m 370 " + std::to_string(314 - 14 * i) + " l S";
  // Four lines from top to bottom make the cells. The one at 290 is right behind the scores.
  for (const int x : {50, 200, 290, 370})
    linien += " " + std::to_string(x) + " 314 m " + std::to_string(x) + " 258 l S";
  int y = 290;
  // All have three digits on both sides of the colon, so both of their ends line up. What tells
  // the right end is that it is close to the rule.
  for (const char* const tore : {"171:139", "165:142", "133:151"}) {
    saetze.push_back({53, y, "Brunntal"});
    saetze.push_back({251, y, tore});
    saetze.push_back({353, y, "8:4"});
    y -= 14;
  }
  const Bytes pdf = seite(saetze, linien);
  // The longer score has to end before the rule at 290, where the old one did, and grow to the
  // left.
  EXPECT_NEAR(ort(mit(pdf, "133:151", "1.133:1.151").pdf, "1.151").rechts, 286, 1);
}

// The footer was broken like a cell of the first column above it.
TEST(Seitenaufbau, FusszeileUnterEinerTabelleIstKeineZelle) {
  // The first footer stands directly below the table, the second far below it with a sentence
  // between them. The first column ends at 108 or at 128.
  for (const auto& [unten, links, spalte] :
       {std::tuple(200, 50, 108), {40, 53, 128}}) {  // right below it, or below other text
    std::vector<Satz> saetze{{links, unten, "Stand Juli 2026"}, {330, unten, "Seite 1"}};
    if (unten < 100) saetze.push_back({links, 190, "Bestellen Sie im Laden oder im Netz, auch am Samstag."});
    std::string linien = "0.5 w";
    for (const int x : {50, spalte, 290, 370}) {
      // The name for the place hides the function ort() inside this loop.
      const std::string ort = " " + std::to_string(x);
      linien += ort + " 334 m" + ort + " 222 l S";
    }
    // Eight rows from 324 down to 226 fill the table. Their first column begins at 53, where the
    // footer begins in the second case.
    for (int y = 324; y > 222; y -= 14) {
      saetze.push_back({53, y, "40010"});
      saetze.push_back({spalte + 3, y, y % 4 == 0 ? "Kugelhahn" : "Muffe"});
      saetze.push_back({330, y, "31,50"});
      linien += " 50 " + std::to_string(y - 4) + " m 370 " + std::to_string(y - 4) + " l S";
    }
    // "Stand Dezember 2026" is about 100 points wide and does not fit into the first column.
    const Bytes neu = mit(seite(saetze, linien), "Juli", "Dezember").pdf;
    // The year still has to be on one line with the first word: the edge of the column is of no
    // meaning below the table.
    EXPECT_NEAR(ort(neu, "2026").unten, ort(neu, "Stand").unten, 1) << unten;
  }
}

// Cells end their lines with blanks, and the lines beside a picture do not: each of them opened alone.
TEST(Seitenaufbau, NebenBildernFehlenLeereAmZeilenende) {
  // The first and the last paragraph have blanks at the ends of their lines, the one in the middle
  // has none. Its lines are also shorter than those of the last one.
  const Bytes pdf = seite({{30, 380, "Leeren Sie den Korb. Warten Sie danach "},
                           {30, 368, "ein wenig, bevor Sie ihn wieder "},
                           {30, 356, "einsetzen."},
                           {30, 320, "Der Tank sitzt hinten am Korb und fasst 1,8"},
                           {30, 308, "Liter. Der Deckel liegt oben. Geben Sie nie"},
                           {30, 296, "gemahlenen Kaffee hinein, er verstopft das"},
                           {30, 284, "Mahlwerk."},
                           {30, 250, "Entkalken Sie das Werk alle drei Monate, bei hartem Wasser "},
                           {30, 238, "jeden Monat."}});
  // Each paragraph opens as one text. The blanks in the others must not make single lines of the
  // one without.
  EXPECT_EQ(
      alle(pdf),
      "Leeren Sie den Korb. Warten Sie danach ein wenig, bevor Sie ihn wieder einsetzen.|Der Tank sitzt hinten am "
      "Korb und fasst 1,8 Liter. Der Deckel liegt oben. Geben Sie nie gemahlenen Kaffee hinein, er verstopft das "
      "Mahlwerk.|Entkalken Sie das Werk alle drei Monate, bei hartem Wasser jeden Monat.");
}

// A remark typed below an entry was left behind when one above them went.
TEST(Seitenaufbau, BemerkungenGehenMitIhremEintrag) {
  // "Ohne Druck beginnen." has no star. It stands at 62 like the words of the entries and belongs
  // to the one above it.
  const std::vector<Satz> liste{{50, 300, "*"},
                                {62, 300, "Strom abschalten."},
                                {50, 286, "*"},
                                {62, 286, "Deckel abnehmen."},
                                {50, 272, "*"},
                                {62, 272, "Ventil lockern."},
                                {62, 258, "Ohne Druck beginnen."},
                                {50, 244, "*"},
                                {62, 244, "Deckel schrauben."}};
  const Bytes pdf = seite(liste), kurz = mit(pdf, "Deckel abnehmen.", "").pdf;
  // The entry that was deleted took 14 points. The entry below it, its remark and the last entry
  // all have to come up by that.
  for (const char* wort : {"Ventil", "Ohne", "schrauben"})
    EXPECT_NEAR(ort(kurz, wort).mitte().y, ort(pdf, wort).mitte().y + 14, 1) << wort;
}

// In the middle of a numbered list the others count on, unless the page speaks of one of them.
TEST(Seitenaufbau, UnterEinemNeuenEintragZaehltDieListeWeiter) {
  // A list with its numbers as texts of their own, with a part "a)" in it, and further below a
  // second list whose numbers are written with the words.
  std::vector<Satz> liste{{50, 300, "1."},     {70, 300, "Anreise"},    {50, 286, "2."},      {70, 286, "Aufbau"},
                          {70, 272, "a\\)"},   {90, 272, "Zelte"},      {50, 258, "3."},      {70, 258, "Abendessen"},
                          {50, 244, "4."},     {70, 244, "Nachtruhe"},  {50, 210, "1. Brot"}, {50, 196, "2. Butter"},
                          {50, 182, "3. Tee"}, {50, 160, "Bis morgen!"}};
  const auto texte = [&](const char* wort, const char* neu) { return alle(mit(seite(liste), wort, neu).pdf); };
  // The reading of the first list as it stays when only the second one is changed.
  const std::string oben = "1.|Anreise|2.|Aufbau|a)    Zelte|3.|Abendessen|4.|Nachtruhe|";
  // Two new entries at once get 2 and 3, and all below count on from there. The part "a)" belongs
  // to another level and keeps its letter.
  EXPECT_EQ(texte("Anreise", "Anreise\nBegrüßung\nPause"),
            "1.|Anreise|2.    Begrüßung|3.    Pause|4.|Aufbau|a)    Zelte|5.|Abendessen|6.|Nachtruhe|1. Brot|2. "
            "Butter|3. Tee|Bis "
            "morgen!");
  // In the second list the number is inside of the text, and the last entry changes from 3 to 4.
  EXPECT_EQ(texte("Butter", "Butter\nKäse"), oben + "1. Brot|2. Butter|3. Käse|4. Tee|Bis morgen!");
  EXPECT_EQ(texte("Brot", "Brot\nKäse"), oben + "1. Brot|2. Käse|3. Butter|4. Tee|Bis morgen!");
  // Words with a colon in the line say something about the entry above. They get no number, and
  // the list does not count on.
  EXPECT_EQ(texte("Butter", "Butter\nErledigt: ja"), oben + "1. Brot|2. Butter|Erledigt: ja|3. Tee|Bis morgen!");
  const Bytes laenger = mit(seite(liste), "Abendessen", "Abendessen\nPause").pdf;
  EXPECT_NE(alle(laenger).find("3.|Abendessen|4.    Pause|5.|Nachtruhe"), std::string::npos) << alle(laenger);
  // Deleting the new entry again brings back the page as it was, with all numbers.
  EXPECT_EQ(alle(mit(laenger, "4.    Pause", "").pdf), alle(seite(liste)));
  // Now a sentence on the page speaks of point 3. Were the entries counted anew it would mean
  // another one.
  liste.push_back({50, 130, "Wir kochen selbst, siehe Punkt 3."});
  // So the new line gets no number and the third entry keeps its own.
  EXPECT_EQ(texte("Butter", "Butter\nKäse"),
            oben + "1. Brot|2. Butter|Käse|3. Tee|Bis morgen!|Wir kochen selbst, siehe Punkt 3.");
}

// Browsers draw the boxes to tick: they stayed where they were, each beside another answer.
TEST(Seitenaufbau, GezeichneteKaestchenGehenMitIhrerAntwort) {
  // The boxes are filled squares of 10 points, two beside the first row and one beside each of the
  // two answers below.
  const Bytes pdf = testPdf(
      {{"BT /F1 11 Tf 80 300 Td 12 TL (Wiederholung) Tj 0 -24 Td (Ich bin krank.) Tj T* (Ich bin beurlaubt.) Tj ET "
        "BT /F1 11 Tf 200 300 Td (Klausur) Tj ET 0 .6 0 rg 63 298 10 10 re f 183 298 10 10 re f "
        "63 274 10 10 re f 63 262 10 10 re f",
        "/MediaBox [0 0 400 400]"}});
  const Bytes neu = mit(pdf, "Wiederholung", "Wiederholung der Klausur vom Sommer").pdf;
  // How far the answers went down. The boxes are then searched at the same distance.
  const double weg = ort(pdf, "krank").unten - ort(neu, "krank").unten;
  ASSERT_GT(weg, 5);
  const Bild b = gemalt(neu).at(0);
  EXPECT_GT(b.pixel(68, b.hoehe - 279)[0], 200);  // above the first one now
  // 267 is the middle of the lower box, which goes from 262 to 272. After the move the colour has
  // to be there.
  EXPECT_LT(b.pixel(68, b.hoehe - int(267 - weg))[0], 100);
}

// A longer label stood on the blank in the next cell.
TEST(Seitenaufbau, GetippteSchreiblinienBeginnenHinterIhrerBeschriftung) {
  // Both blanks begin at 110 but have different lengths. The label that gets longer is on the line
  // of the long one.
  const Bytes pdf =
      seite({{50, 300, "Name:"}, {110, 300, "____________________"}, {50, 280, "Ort:"}, {110, 280, "____"}});
  const Bytes neu = mit(pdf, "Name:", "Vor- und Nachname:").pdf;
  // The blank has to begin behind the label that now reaches into its cell.
  EXPECT_GT(ort(neu, "____").links, ort(neu, "Nachname").rechts);
  // Its right end stays, so it got shorter at the front and was not moved.
  EXPECT_NEAR(ort(neu, "____________________").rechts, ort(pdf, "____________________").rechts, 1);
}

// The next line of an entry that had one began at the edge of the page, or below its number.
TEST(Seitenaufbau, EintraegeGehenUnterIhrenWortenWeiter) {
  // The first and the third entry have a second line at 61, the one between them has only one
  // line. The paragraph above begins at 40.
  const Bytes pdf = seite({{40, 330, "Die Parteien vereinbaren heute vor dem Notar das Folgende:"},
                           {50, 306, "1. Der Kaufpreis ist binnen zehn Tagen nach Zugang einer"},
                           {61, 294, "Mitteilung des Notars zu zahlen."},
                           {50, 276, "2. Mehrere Erwerber haften gemeinsam."},
                           {50, 258, "3. Besitz und Nutzungen gehen mit der Zahlung auf den neuen"},
                           {61, 246, "Eigentum\344mer \374ber."}});
  const Bytes neu = mit(pdf, "gemeinsam", "gemeinsam und bevollmaechtigen sich bis auf Widerruf gegenseitig").pdf;
  // Read anew from the changed file, so the indent has to be in the file itself.
  const std::vector<TextObjektInfo> t = texte(neu);
  const auto eintrag = std::ranges::find_if(t, [](const TextObjektInfo& i) { return i.text.starts_with("2."); });
  // One text with two lines is needed before the second can be measured. The assertion also keeps
  // the access below within its range.
  ASSERT_TRUE(eintrag != t.end() && eintrag->absatz && eintrag->absatz->size() == 2U) << alle(neu);
  // 61 is where the neighbours go on. 50 would be below the number and 40 at the edge of the text.
  EXPECT_NEAR(eintrag->absatz->at(1).rechteck.links, 61, 2);
}

// What is typed below a numbered heading is its text, also below the last one.
TEST(Seitenaufbau, UnterUeberschriftenStehtText) {
  // The headings have 14 pt and a number, and their text stands 16 points below them in 10 pt.
  const Bytes pdf =
      testPdf({{"BT /F1 14 Tf 50 300 Td (4. Kosten) Tj /F1 10 Tf 0 -16 Td (Der Mieter zahlt.) Tj /F1 14 Tf "
                "0 -30 Td (5. Haftung) Tj /F1 10 Tf 0 -16 Td (Der Mieter haftet.) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  // The new line below the last heading gets no "6.", because below the other heading there is
  // text and no entry.
  EXPECT_EQ(alle(mit(pdf, "Haftung", "Haftung\nNeues").pdf),
            "4. Kosten|Der Mieter zahlt.|5. Haftung|Neues|Der Mieter haftet.");
}

// The last line of an entry can open by itself, below a line that was full.
TEST(Seitenaufbau, NeueEintraegeHabenIhrZeichenAuchUnterVollenZeilen) {
  // The entry has a full line, then one that is joined to it and one that opens by itself. Only
  // the first of the three has a star beside it.
  std::vector<Satz> saetze{{50, 300, "*"},
                           {62, 300, "Zelt mit Plane und "},
                           {62, 288, "Heringen sowie Hammer"},
                           {62, 276, "Regenjacke"},
                           {50, 250, "Wir treffen uns am Bahnhof "},
                           {50, 238, "und fahren mit dem Zug und "},
                           {50, 226, "bis an den See, wo der Wirt "},
                           {50, 214, "auf uns wartet."}};
  // A second column whose lines all end with a blank, so on this page a blank at the end says that
  // a line was broken.
  for (int y = 300; y > 200; y -= 12) saetze.push_back({195, y, "Im Lager gibt es Tee und Brot "});
  const Bytes pdf = seite(saetze);
  // The condition of the test: the last line of the entry has to be a text of its own before the
  // change.
  ASSERT_NE(alle(pdf).find("|Regenjacke|"), std::string::npos);
  // The new line still gets a star, although the line above it has none.
  EXPECT_NE(alle(mit(pdf, "Regenjacke", "Regenjacke\nHut").pdf).find("|Regenjacke|*|Hut|"), std::string::npos);
}

// Two lines that are as long by chance: their gaps tell that nobody has stretched them.
TEST(Seitenaufbau, GleichLangeZeilenSindKeinBlocksatz) {
  // Both lines have the same words in another order, so they are exactly as long. Nothing was
  // stretched, all blanks have their normal width.
  const std::vector<TextObjektInfo> t = texte(seite({{50, 300, "der Mieter und die Nachbarn sowie der Hausmeister"},
                                                     {50, 288, "der Hausmeister sowie die Nachbarn und der Mieter"},
                                                     {50, 276, "treffen sich an jedem Montag."}}));
  ASSERT_EQ(t.size(), 1);
  // Two equal right ends would speak for justified text, the equal gaps speak against it.
  EXPECT_EQ(t[0].ausrichtung, TextAusrichtung::links);
}

// The last of three columns is short and begins in the middle of a list.
TEST(Seitenaufbau, DieLetzteSpalteIstKurz) {
  // Calls seitenspalten() directly with lines that are made up, without a file.
  std::vector<Satzzeile> zeilen;
  // The number ort holds both the column and the line: 100 times the column plus the line. It
  // comes back in the check at the end.
  const auto dazu = [&](double x, double y, double breit, int ort) {
    zeilen.push_back({{x, y - 2, x + breit, y + 8}, y, 10, ort % 3 != 0, true, ort});
  };
  // Two columns of 30 lines and a third of 7. The columns stand 5 and 3 points lower than the
  // first one, so no lines are level.
  for (int i = 0; i < 30; ++i)
    for (int s = 0; s < 3; ++s)
      if (s < 2)
        dazu(30 + 130 * s, 700 - 12 * i - 5 * s, i % 4 == 3 ? 60 : 118, 100 * s + i);
      else if (i < 7)
        dazu(i == 3 ? 290 : 302, 700 - 12 * i - 3, 70, 200 + i);
  const std::vector<int> spalten = seitenspalten(zeilen, {});
  // Dividing by 100 gives the column from which a line was made. All of its lines have to be found
  // in it, also the one that begins at 290 and not at 302.
  for (size_t i = 0; i < zeilen.size(); ++i) EXPECT_EQ(spalten[i], zeilen[i].ort / 100) << i;
}

// Below the columns of a newsletter is a slip to fill in: its fields stand on the right, their labels on the left.
TEST(Seitenaufbau, UnterDenSpaltenGehoertZusammenWasNebeneinanderSteht) {
  // Two lines stand for whole columns, with boxes from 40 to 280 and from 310 to 550, both between
  // 300 and 700.
  std::vector<Seitenaufbau::Zeile> zeilen(2);
  zeilen[0].box = {40, 300, 280, 700};
  zeilen[1].box = {310, 300, 550, 700};
  for (int i = 0; i < 2; ++i) zeilen[size_t(i)].seitenspalte = i;
  const Nebenspalten spalten(zeilen);
  const PdfRechteck seite{0, 0, 590, 800};
  // At 400 both places lie beside the columns, so they belong to different ones.
  EXPECT_TRUE(spalten.verschieden({40, 400, 200, 410}, {320, 395, 380, 415}));
  // At 200 they are below the lower end of both columns. What is side by side there belongs
  // together.
  EXPECT_FALSE(spalten.verschieden({40, 200, 200, 210}, {320, 195, 380, 215}));
  // The room beside the left column ends at 295, the middle between 280 and 310. Below the columns
  // it goes on to the edge of the page.
  EXPECT_EQ(spalten.daneben({40, 400, 200, 410}, seite).rechts, 295);
  EXPECT_EQ(spalten.daneben({40, 200, 200, 210}, seite).rechts, 590);
}

// A wedding's menu, and a programme that names the place below each event.
TEST(Seitenaufbau, EigeneZeilenBleibenEigene) {
  // Each line is centred by itself, and two of them begin with a small "oder:". They are the
  // choices of a menu and no sentence.
  EXPECT_EQ(alle(seite({{100, 340, "Rosa gebratener Kalbsr\\374cken mit Gratin"},
                        {122, 328, "oder: Saibling aus dem See mit Reis"},
                        {142, 316, "oder: Risotto mit Steinpilzen"}})),
            "Rosa gebratener Kalbsrücken mit Gratin|oder: Saibling aus dem See mit Reis|oder: Risotto mit Steinpilzen");
  // The place is set in italics below the event, at the same left edge and one line lower. The
  // page is only 220 wide, so the first line is nearly full.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 340 Td (Eva Dorn liest Kindern Gedichte vor.) Tj /F2 10 Tf 0 -12 Td "
                "(Stadtb\\374cherei) Tj ET",
                "/MediaBox [0 0 220 400] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Oblique /Encoding /WinAnsiEncoding >>"});
  EXPECT_EQ(alle(pdf), "Eva Dorn liest Kindern Gedichte vor.|Stadtbücherei");
}

// The old and the new wording of a statute: a full line on the left ends right before the other column.
TEST(Seitenaufbau, FassungenNebeneinander) {
  // Both versions have the same headings and the same beginning of the clauses. Only the third
  // line differs, and there the left column is full.
  const std::vector<std::string> links{
      "\\247 3 Mitglieder",      "(1) Mitglied kann jede", "werden, die das 16. Lebensjahr", "hat.", "\\247 4 Beitrag",
      "(1) Der Beitrag ist bis", "M\\344rz zu zahlen."},
      rechts{"\\247 3 Mitglieder", "(1) Mitglied kann jede", "juristische Person werden,",
             "die zahlt.",         "\\247 4 Beitrag",        "(1) Der Beitrag ist bis",
             "Mai zu zahlen."};
  const std::vector<int> hoehen{340, 314, 302, 290, 264, 238, 226};
  // The left and the right line are written in turn. "Lebensjahr" ends at about 189.5 and the
  // other column begins at 197, so there are only 7.5 points between them.
  std::vector<Satz> saetze;
  for (size_t i = 0; i < hoehen.size(); ++i) {
    saetze.push_back({50, hoehen[i], links[i]});
    saetze.push_back({197, hoehen[i], rechts[i]});
  }
  const std::string texte = alle(seite(saetze));
  // Searches for the words that would follow each other if the gap were taken for a blank.
  EXPECT_EQ(texte.find("Lebensjahr juristische"), std::string::npos) << texte;
}

// The lines of an address can look like those of a paragraph. A shorter one leaves the next where it is.
TEST(Seitenaufbau, NachEinemKurzenWortRuecktKeineZeileNach) {
  // Works on a copy of the letter, so that the other tests still have the whole one.
  std::vector<Satz> saetze = BRIEF;
  saetze[0].text = "Firma";
  saetze[1].text = "Ahornholz GmbH";
  // A line on the right between the first and the second line of the address, level with neither
  // of them.
  saetze.push_back({260, 354, "Zeichen: 12"});
  const Bytes pdf = seite(saetze), neu = mit(pdf, "Firma", "Fa.").pdf;
  // The shorter word leaves room behind it. The next line must not be drawn up into it and has to
  // stay exactly where it was.
  EXPECT_EQ(ort(neu, "Ahornholz"), ort(pdf, "Ahornholz"));
}

// A full page draws its lines closer as far as they can be read, and says when that is not enough.
TEST(Seitenaufbau, VolleSeite) {
  std::vector<Satz> saetze{{50, 380, "Die erste Zeile eines Absatzes auf einer Seite, die"},
                           {50, 368, "ganz voll ist."}};
  // Entries of 14 points fill the page down to 12. There is almost no white left, but the distance
  // between the lines can be made smaller.
  for (int y = 348; y > 10; y -= 14) saetze.push_back({50, y, "Eintrag " + std::to_string(y)});
  const Bytes pdf = seite(saetze);
  // The smallest distance between the middles of two lines that follow each other, after sorting
  // them by height. It also checks that the lowest line is still on the page.
  const auto kleinster = [](const Bytes& p) {
    const auto dokument = abwarten(PdfDocument::openData(p));
    std::vector<double> y;
    for (const TextZeile& z : abwarten(textZeilenLesen(dokument->pages()[0]))) y.push_back(z.rechteck.mitte().y);
    std::ranges::sort(y);
    double aus = 1e9;
    for (size_t i = 1; i < y.size(); ++i) aus = std::min(aus, y[i] - y[i - 1]);
    EXPECT_GT(y[0], 0);
    return aus;
  };
  const std::string satz = " und immer noch etwas mehr Text bekommt, als sie fassen kann";
  // One more sentence can be gained by drawing the lines closer, without any hint.
  const InhaltErgebnis wenig = mit(pdf, "voll", "voll" + satz);
  EXPECT_TRUE(wenig.hinweise.empty());
  // Lines of 10 pt stay at least 8 points apart, so they can still be read.
  EXPECT_GT(kleinster(wenig.pdf), 8);
  // So many sentences do not fit, however close the lines are drawn.
  const InhaltErgebnis viel = mit(pdf, "voll", "voll" + satz + satz + satz + satz + satz + satz + satz + satz + satz);
  ASSERT_EQ(viel.hinweise.size(), 1U);
  // The hint has to name the reason, not just any problem.
  EXPECT_NE(viel.hinweise[0].find("no room"), std::string::npos) << viel.hinweise[0];
}

// Above a table with narrow cells, too.
TEST(Seitenaufbau, AngabenSindEigeneTexte) {
  // The first three lines are labels with a value, 12 points apart, followed by a table with a
  // narrow first column. The first 50 bytes are exactly these three texts.
  EXPECT_EQ(alle(seite({{50, 372, "Name: K. B."},
                        {50, 360, "Frei ab: 1. Juni 2026"},
                        {50, 348, "Satz: 95,00 Euro"},
                        {50, 320, "seit 03/2025"},
                        {170, 320, "Lagersteuerung"},
                        {50, 304, "01/2024 bis 02/2025"},
                        {170, 304, "Zollschnittstelle"},
                        {50, 288, "06/2022 bis 12/2023"},
                        {170, 288, "Tourenplanung"}}))
                .substr(0, 50),
            "Name: K. B.|Frei ab: 1. Juni 2026|Satz: 95,00 Euro");
}

// Spreadsheets set cells at the foot of their rows: the first line of a name stands in the row above as much as in its
// own. A little more white tells.
TEST(Seitenaufbau, ZellenAmFussIhrerZeile) {
  // Both cells of two lines have to be joined, "Mäher Modell Komfort" and "mit Fangkorb und
  // Griff", instead of leaving their first lines to the row above.
  const Bytes pdf = tabellenblatt();
  EXPECT_EQ(
      alle(pdf),
      "1000|Schlauch|20 Meter|32,50|M\303\244her Modell Komfort|mit Fangkorb und Griff|1007|38,40|1014|Astschere|bis "
      "3 cm|35,90|1021|Schubkarre|Luftreifen|33,80");
}

// An offer: its lines stand further apart than those of the cells above, and the greeting further than its lines.
TEST(Seitenaufbau, AbsaetzeUnterEinerTabelleBleibenGanz) {
  // The heads of four columns, and below them rows whose second line is only in the column of the
  // work.
  std::vector<Satz> angebot{{50, 396, "Pos."}, {90, 396, "Leistung"}, {250, 396, "Menge"}, {330, 396, "Betrag"}};
  int y = 384;
  for (const auto& [nummer, oben, unten] :
       std::vector<std::array<const char*, 3>>{{"01.01", "Untergrund mit Hochdruck", "reinigen"},
                                               {"01.02", "Fenster abkleben", ""},
                                               {"01.03", "Risse bis 2 mm mit Gewebe", "armieren"},
                                               {"01.04", "Sockel streichen", ""}}) {
    angebot.insert(angebot.end(), {{50, y, nummer}, {90, y, oben}, {250, y, "97,27"}, {330, y, "423,12"}});
    // A cell with a second line goes on 11 points below the first. The next row follows 12 points
    // below the last line, hardly further away.
    if (*unten) angebot.push_back({90, y -= 11, unten});
    y -= 12;
  }
  for (const char* summe : {"Summe netto", "Mehrwertsteuer", "Angebotssumme"})
    angebot.insert(angebot.end(), {{90, y, summe}, {330, y, "5451,85"}}), y -= 12;
  // The lines of the paragraph are 14 points apart, more than any in the table, and the greeting
  // is 20 below. The second line ends with a number and a full stop in the middle of it.
  angebot.insert(angebot.end(), {{50, 250, "Das Angebot gilt bis Ende Mai. Der Beginn ist bei 8 Grad,"},
                                 {50, 236, "voraussichtlich in der Woche 14. Ein Teil wird nach dem Stellen"},
                                 {50, 222, "des Ger\\374sts f\\344llig."},
                                 {50, 202, "Mit freundlichen Gr\\374\\337en"}});
  const std::string texte = alle(seite(angebot));
  // The three lines have to be one text that ends before the greeting, which the bar at the end
  // says.
  EXPECT_NE(texte.find("8 Grad, voraussichtlich in der Woche 14. Ein Teil wird nach dem Stellen des Gerüsts fällig.|"),
            texte.npos)
      << texte;
}

// Below a table a letter can have one more sentence before its greeting.
TEST(Seitenaufbau, GruesseUnterEinemSatzSindEigeneTexte) {
  // The letter begins with a paragraph whose lines are 14 points apart and goes on with three rows
  // of a table.
  std::vector<Satz> brief{{50, 380, "Zum Tod Ihrer Mutter sprechen wir Ihnen unser Beileid aus. Das Gericht"},
                          {50, 366, "hat uns den Erbschein gesandt; danach sind Sie Miterbin."}};
  for (const int y : {340, 328, 316})
    brief.insert(brief.end(), {{50, y, "Girokonto"}, {200, y, "480,55"}, {300, y, "120,14"}});
  // Between the table and the end there is one sentence of a single line, 20 points above the
  // greeting. So no second line shows how far apart its lines would be.
  brief.insert(brief.end(), {{50, 280, "Bei Fragen erreichen Sie Frau Ott in der Abteilung am Markt 12 in Ulm."},
                             {50, 260, "Mit freundlichen Gr\\374\\337en"}});
  EXPECT_TRUE(alle(seite(brief)).ends_with("Markt 12 in Ulm.|Mit freundlichen Grüßen")) << alle(seite(brief));
}

// Printed once more, a word can end as a text of its own, right where a table below has white between its columns.
TEST(Seitenaufbau, EndenVonWoerternUeberSpaltenBleibenBeiIhnen) {
  // In the table there is white before the last column, which begins at 330. The end of the
  // sentence above falls into it.
  std::vector<Satz> tabelle;
  for (const int y : {330, 318, 306, 294})
    tabelle.insert(tabelle.end(), {{50, y, "Stimmung am Klavier"}, {190, y, "15 von 20"}, {330, y, "2574,00"}});
  // The last letters of "Abzug" are a text object of their own and begin right where the first
  // part ends.
  const std::string satz =
      "BT /F1 10 Tf 50 360 Td (Rechnung im Juni, zahlbar binnen 14 Tagen ohne Abzu) Tj ET"
      " BT /F1 10 Tf 296.80 360 Td (g.) Tj ET";
  EXPECT_TRUE(alle(seite(tabelle, satz)).starts_with("Rechnung im Juni, zahlbar binnen 14 Tagen ohne Abzug.|"))
      << alle(seite(tabelle, satz));
}

// A form to be filled in by hand.
TEST(Seitenaufbau, LinienZumAusfuellenBeendenIhrenText) {
  // A line of underscores ends its text, although the next label is only 19 points below and the
  // sentence further down has long lines.
  EXPECT_EQ(alle(seite({{50, 360, "Name, Vorname: __________________________________"},
                        {50, 341, "Geburtsdatum: ______________________________"},
                        {50, 322, "Anschrift: ______________________________"},
                        {50, 280, "Ich bevollm\\344chtige die oben genannte Person, mich gegen\\374ber der Bank"},
                        {50, 266, "Angelegenheiten zu vertreten, die den Nachlass betreffen."}}))
                .substr(0, 50),
            "Name, Vorname: __________________________________|");
}

// A shorter remark would stand beside the price above.
TEST(Seitenaufbau, GekuerzteZellenBleibenAmFussIhrerZeile) {
  // The remark of the second row has two lines, at 337.2 and 325.2, and its row is at 325.2. The
  // first of them is only 12.8 below the row above.
  std::string inhalt;
  for (const auto& [x, y, text] :
       std::vector<std::tuple<int, double, const char*>>{{50, 350, "Abzug klein"},
                                                         {150, 350, "matt"},
                                                         {330, 350, "0,50"},
                                                         {50, 325.2, "Abzug mittel"},
                                                         {330, 325.2, "8,90"},
                                                         {50, 312.4, "Leinwand"},
                                                         {150, 312.4, "auf Rahmen"},
                                                         {330, 312.4, "41,00"},
                                                         {150, 337.2, "auf Papier, Lieferzeit "},
                                                         {150, 325.2, "zwei Wochen"}})
    inhalt += " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
  const Bytes kurz = mit(pdf, "auf Papier, Lieferzeit zwei Wochen", "auf Papier").pdf;
  // With one line left the remark has to be at the foot of its row, where its second line was. At
  // the height of its first line it would seem to belong to the row above.
  EXPECT_NEAR(ort(kurz, "auf Papier").unten, ort(pdf, "zwei Wochen").unten, 3);
  EXPECT_EQ(ort(kurz, "Leinwand"), ort(pdf, "Leinwand"));
  const Bytes lang = mit(kurz, "auf Papier", "auf Papier, Lieferzeit zwei Wochen").pdf;
  // With the old words back the first line is where it was before, so the cell grows upwards
  // again.
  EXPECT_NEAR(ort(lang, "auf Papier").oben, ort(pdf, "auf Papier").oben, 1);
  // The row below is not touched by either of the two changes.
  EXPECT_EQ(ort(lang, "Leinwand"), ort(pdf, "Leinwand"));
}

// At the top of their rows, in the middle or at the foot, and some as close to the next cell as their lines are.
TEST(Seitenaufbau, ZellenSoNahWieZeilen) {
  constexpr double ZEILE = 11.6;
  // Three cells in each row, of which only the last has more than one line. Some of its lines end
  // with a comma, as if they went on in the next cell.
  const std::vector<std::array<std::vector<std::string>, 3>> reihen{
      {{{"Max Weber"}, {"Ahornweg 12"}, {"Grobe Feile, feine", "Raspel"}}},
      {{{"Eva Kurz"}, {"Birkenweg 3"}, {"Neue Lampen, alte", "Schirme"}}},
      {{{"Ida Lang"}, {"Buchenweg 7"}, {"Kisten"}}},
      {{{"Otto Klein"}, {"Eichenweg 9"}, {"Kleine Regale, hohe", "Schr\\344nke, tiefe", "Truhen"}}},
      {{{"Rosa Hahn"}, {"Erlenweg 5"}, {"Stoffe"}}}};
  // 0 puts the shorter cells at the top of their row, 0.5 in the middle and 1 at the foot.
  for (const double lage : {0.0, 0.5, 1.0}) {
    std::string inhalt;
    std::vector<std::string> zellen;
    double oben = 350;
    for (const auto& reihe : reihen) {
      // The taller the cell, the less white the row has: 1.2 points for one line, 0.5 for two and
      // 0.1 for three. So the tallest is followed by the next at nearly the distance of its own
      // lines.
      const double hoch = double(reihe[2].size()) * ZEILE + std::array{1.2, 0.5, 0.1}[reihe[2].size() - 1];
      for (size_t s = 0; s < reihe.size(); ++s) {
        // The white that a cell leaves in its row, times the chosen share, goes above it.
        double y = oben - (hoch - double(reihe[s].size()) * ZEILE) * lage;
        for (const std::string& zeile : reihe[s]) {
          inhalt +=
              "BT /F1 10 Tf " + std::to_string(50 + 110 * s) + " " + std::to_string(y) + " Td (" + zeile + ") Tj ET ";
          y -= ZEILE;
        }
        // Keeps the cell as one text, its lines joined by blanks and the escapes turned into the
        // real letter, as it has to be read.
        zellen.push_back(ersetzt(verbunden(reihe[s], " "), "\\344", "ä"));
      }
      oben -= hoch;
    }
    const std::string offen = "|" + alle(testPdf({{inhalt, "/MediaBox [0 0 400 400]"}})) + "|";
    // All cells are searched with bars on both sides, so neither a lost line nor one of the next
    // row goes unnoticed.
    for (const std::string& zelle : zellen)
      EXPECT_NE(offen.find("|" + zelle + "|"), offen.npos) << lage << ": " << zelle << " in " << offen;
  }
}

// The price stands behind a tab in the last line, wherever that ends.
TEST(Seitenaufbau, PreisHinterDerLetztenZeile) {
  // The prices stand at 242, level with the last line of their text, which is the shortest one.
  // The lines above run over this place.
  const Bytes pdf = seite({{50, 350, "Gedichte aus der Vorstadt, mit einem Nachwort"},
                           {50, 338, "des Verlegers, einem Verzeichnis aller Namen und"},
                           {50, 326, "mit acht farbigen Tafeln, sonst wie die polnische"},
                           {50, 314, "Ausgabe."},
                           {242, 314, "12,00"},
                           {50, 294, "Wanderungen am See, mit Karten und Zeichnungen,"},
                           {50, 282, "durchgesehen und um zwei Wege erweitert, dazu eine"},
                           {50, 270, "dritte Karte."},
                           {242, 270, "14,80"}});
  const std::string ganz =
      "Gedichte aus der Vorstadt, mit einem Nachwort des Verlegers, einem Verzeichnis aller Namen und mit acht "
      "farbigen "
      "Tafeln, sonst wie die polnische Ausgabe.";
  // The bar is taken along, hence one character more. It shows that the price does not belong to
  // the last word.
  EXPECT_EQ(alle(pdf).substr(0, ganz.size() + 1), ganz + "|");
  // Rounded to whole points, so the heights can be compared exactly. -1 stands for a word that is
  // in no text.
  const auto hoehe = [](const Bytes& hier, const std::string& wort) {
    for (const TextObjektInfo& t : texte(hier))
      if (t.bearbeitungsText().find(wort) != std::string::npos) return std::round(t.rahmen.unten);
    return -1.0;
  };
  const double preis = hoehe(pdf, "12,00"), naechster = hoehe(pdf, "14,80");
  // The last line gets so long that one more is needed.
  const Bytes laenger = mit(pdf, "Ausgabe.", "Ausgabe mit einem Brief des Malers an seine Frau in Krakau.").pdf;
  // The price goes down with the last line by 12 points, and so does the next price below.
  EXPECT_EQ(hoehe(laenger, "12,00"), preis - 12);
  EXPECT_EQ(hoehe(laenger, "14,80"), naechster - 12);
  // When the words are taken away again the price goes back up to where it was.
  EXPECT_EQ(hoehe(mit(laenger, " mit einem Brief des Malers an seine Frau in Krakau", "").pdf, "12,00"), preis);
}

// Four points from the amounts to what is said of them.
TEST(Seitenaufbau, ZellenSoNahWieWoerter) {
  // "4,50 €" ends at about 199.8 and the remark begins at 204. One row has no remark at all and
  // another says "bezahlt" instead of an amount.
  EXPECT_EQ(alle(seite({{50, 350, "Weber, Anna"},
                        {172, 350, "4,50 \\200"},
                        {204, 350, "kommt morgen"},
                        {50, 334, "Kurz, Eva"},
                        {168, 334, "bezahlt"},
                        {204, 334, "in bar"},
                        {50, 318, "Lang, Ida"},
                        {172, 318, "3,20 \\200"},
                        {50, 302, "Klein, Otto"},
                        {172, 302, "6,00 \\200"},
                        {204, 302, "fehlt noch"},
                        {50, 286, "Hahn, Rosa"},
                        {172, 286, "4,50 \\200"},
                        {204, 286, "per Brief"}})),
            "Weber, Anna|4,50 €|kommt morgen|Kurz, Eva|bezahlt|in bar|Lang, Ida|3,20 €|Klein, Otto|6,00 €|fehlt noch|"
            "Hahn, Rosa|4,50 €|per Brief");
}

// Centred captions are broken where their pictures end, however much white there is beside them.
TEST(Seitenaufbau, UnterschriftenSindSoBreitWieIhrBild) {
  // The title stands far above and is shorter than the captions. The page has white beside the
  // second picture up to 400.
  std::string bilder;
  std::vector<Satz> worte{{10, 380, "Vereinsblatt"}};
  const std::vector<std::vector<std::string>> texte{{"Die Mannschaft vor dem ersten", "Spiel am Weg"},
                                                    {"Unsere Kassenwartin Renate", "mit dem Scheck"}};
  for (size_t i = 0; i < texte.size(); ++i) {
    // Each picture is 150 wide, and the second begins 170 to the right of the first.
    constexpr int BREITE = 150;
    const int links = 40 + 170 * int(i);
    bilder += "0.6 0.7 0.8 rg " + std::to_string(links) + " 220 " + std::to_string(BREITE) + " 70 re f 0 g ";
    for (size_t k = 0; k < texte[i].size(); ++k) {
      // Puts the line into the middle below its picture, rounded to a whole number.
      const double weit = 10 * standardTextBreite(texte[i][k], false, "helvetica");
      worte.push_back({int(std::lround(links + (BREITE - weit) / 2)), 208 - 11 * int(k), texte[i][k]});
    }
  }
  // Each caption is one text of two lines, although its first line is shorter than the page would
  // allow.
  EXPECT_EQ(alle(seite(worte, bilder)),
            "Vereinsblatt|Die Mannschaft vor dem ersten Spiel am Weg|Unsere Kassenwartin Renate mit dem Scheck");
}

// The edges of two cells cut a letter and a digit that would lie on each other. Printing once more writes each by
// itself.
TEST(Seitenaufbau, AngeschnitteneNamenBleibenGanz) {
  const auto weit = [](const std::string& t) { return 10 * standardTextBreite(t, false, "helvetica"); };
  // The edge of the cell cuts the last 1.3 points of the name. The digit of the next cell begins
  // 3.6 before that edge, so the letter and the digit would lie on each other.
  const double rand = 50 + weit("Karl Weber") - 1.3, ziffer = rand - 3.6;
  std::string inhalt;
  // Writes a text and clips it when a left edge is given. The clip is 12 points high from 3 below
  // the baseline, which is one row.
  const auto text = [&](double x, int y, const std::string& t, double von = 0, double bis = 400) {
    const std::string rahmen = std::to_string(von) + " " + std::to_string(y - 3) + " " + std::to_string(bis - von);
    inhalt += "q " + (von > 0 ? rahmen + " 12 re W n " : "") + "BT /F1 10 Tf " + std::to_string(x) + " " +
              std::to_string(y) + " Td (" + t + ") Tj ET Q ";
  };
  for (int i = 0; i < 8; ++i) {
    const int y = 300 - 12 * i;
    // Only the fourth row has the long name. The others have short ones and show where the columns
    // are.
    const bool eng = i == 3;
    text(50, y, eng ? "Karl Webe" : "Otto K");
    // The "r" and the "8" are written by themselves, each clipped to the part that is visible in
    // its own cell.
    if (eng) text(50 + weit("Karl Webe"), y, "r", 50 + weit("Karl Webe") - 0.3, rand);
    if (eng) text(ziffer, y, "8", rand + 0.1, ziffer + weit("8"));
    text(eng ? ziffer + weit("8") : rand + 4, y, eng ? "487" : "128");
    text(rand + 60, y, "ab 3. 3.");
  }
  const std::string alles = alle(testPdf({{inhalt, "/MediaBox [0 0 400 400]"}}));
  // The letter belongs to the name and the digit to the number behind it. Their order on the page
  // is the other way round where they overlap.
  EXPECT_NE(alles.find("|Karl Weber|8487|"), alles.npos) << alles;
}

// ---------------------------------------------------------------- what the file says

// Each group of lines is one "P". This line is bold.
Bytes getaggt(const std::vector<std::vector<Satz>>& absaetze, const std::string& fett = "") {
  std::string inhalt, eltern, kinder;
  // The first three places are kept for the root, the parent tree and the document, the objects 6,
  // 7 and 8. They are filled in at the end, when all paragraphs are known.
  std::vector<std::string> tags{"", "", ""};
  for (const std::vector<Satz>& absatz : absaetze) {
    // The number of the object that will be added below: the first paragraph is 6 + 3 = 9.
    const std::string nummer = std::to_string(6 + tags.size()) + " 0 R ";
    std::string marken;
    for (const Satz& s : absatz) {
      // Counts the references written so far, which is the number of marks already given. So the
      // marks run from 0 through the whole page and not anew in each paragraph.
      const std::string marke = std::to_string(std::ranges::count(eltern, 'R'));
      inhalt += "/P <</MCID " + marke + ">> BDC BT " + (s.text == fett ? "/F2" : "/F1") + " 10 Tf " +
                std::to_string(s.x) + " " + std::to_string(s.y) + " Td (" + s.text + ") Tj ET EMC ";
      // The parent tree needs one entry for each mark, in the order of the numbers, so a paragraph
      // of three lines is named three times.
      eltern += nummer;
      marken += marke + " ";
    }
    kinder += nummer;
    // The paragraph lists its marks and points back to the document and the page.
    tags.push_back("<< /Type /StructElem /S /P /P 8 0 R /Pg 4 0 R /K [" + marken + "] >>");
  }
  tags[0] = "<< /Type /StructTreeRoot /K 8 0 R /ParentTree 7 0 R >>";
  tags[1] = "<< /Nums [0 [" + eltern + "]] >>";
  tags[2] = "<< /Type /StructElem /S /Document /P 6 0 R /K [" + kinder + "] >>";
  // The bold font comes last, because the numbers of the objects before it are fixed by then. With
  // it added its own number is 5 + tags.size().
  tags.push_back("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold >>");
  return testPdf({{inhalt, "/MediaBox [0 0 400 400] /StructParents 0 /Resources << /Font << /F1 3 0 R /F2 " +
                               std::to_string(5 + tags.size()) + " 0 R >> >>"}},
                 tags, "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>");
}

// Who leads a service stands at the right edge, close behind a long text: it is another one all the same, though the
// file has the whole row as one paragraph.
TEST(Seitenaufbau, NamenAmRechtenRandSindEigeneTexte) {
  constexpr int RECHTS = 260;
  const std::string langer = "Gottesdienst unter freiem Himmel";
  // The long title ends 6 to 7 points before the name at the right edge, while the other two are
  // short and leave much white.
  const int links = RECHTS - 7 - int(10 * standardTextBreite(langer, false, "helvetica"));
  const std::string text = alle(getaggt({{{50, 300, "Taufe"}, {RECHTS, 300, "Seeger"}},
                                         {{links, 285, langer + " "}, {RECHTS, 285, "Seeger"}},
                                         {{50, 270, "Andacht"}, {RECHTS, 270, "Seeger"}}}));
  // The bar stands behind the title: its name is another text, though both are tagged as one
  // paragraph.
  EXPECT_NE(text.find(langer + "|"), text.npos) << text;
}

// Browsers write each letter by itself where a font moves them closer: some stand below the words of a stretched line
// by chance, and part nothing.
TEST(Seitenaufbau, EinzelneLetternSindKeineSpalten) {
  // Writes each letter at a multiple of 6 points and leaves out the blanks. A letter before a
  // blank takes it along, as the string then has two characters.
  const auto zeile = [](int y, const std::string& text) {
    std::vector<Satz> aus;
    for (size_t i = 0; i < text.size(); ++i)
      if (text[i] != ' ') aus.push_back({50 + 6 * int(i), y, text.substr(i, text[i + 1] == ' ' ? 2 : 1)});
    return aus;
  };
  // Two blanks between the words of the first line make gaps like those of a stretched line. The
  // second line has other gaps, so some of its letters stand below white and some do not.
  std::vector<Satz> absatz = zeile(350, "nnnn  nnn  nnnn  nnnnn  nnnn  nnnnnn  nnnn  nnnnnn");
  std::ranges::move(zeile(338, "nnnnnnnnn nnn."), std::back_inserter(absatz));
  const std::string lang(46, 'n');
  // Paragraphs of 46 letters stand above and below, which tell how wide the column is.
  const std::string text =
      alle(getaggt({zeile(390, lang), zeile(378, lang), absatz, zeile(310, lang), zeile(298, lang)}));
  // Both lines are one text with single blanks, whatever white there is between the words.
  EXPECT_NE(text.find("|nnnn nnn nnnn nnnnn nnnn nnnnnn nnnn nnnnnn nnnnnnnnn nnn.|"), text.npos) << text;
  // In a narrow column the last word of each line seemed to be one of its own.
  EXPECT_EQ(alle(getaggt({{{50, 350, "nnnnnn "},
                           {98, 350, "nnnnn "},
                           {140, 350, "nnn"},
                           {50, 338, "nnnnnnn "},
                           {103, 338, "nnnn "},
                           {140, 338, "nnn"},
                           {50, 326, "nnnnn "},
                           {92, 326, "nnnnnn "},
                           {140, 326, "nnn"},
                           {50, 314, "nnnn nnn."}}})),
            "nnnnnn nnnnn nnn nnnnnnn nnnn nnn nnnnn nnnnnn nnn nnnn nnn.");
}

// A record's head: what stands behind tabs in the second line of a paragraph is no end of the full line above it.
TEST(Seitenaufbau, AngabenHinterTabulatorenSindEigeneTexte) {
  // The first line is long, the second has three pieces that begin at 50, 170 and 280. The file
  // has all of this in one paragraph.
  EXPECT_EQ(alle(getaggt({{{50, 360, "DR II 1187/26 Stadtwerke Heide ./. Jan Brandt, Trift 3, 29223 Celle"},
                           {50, 348, "Beginn: 10.05 Uhr"},
                           {170, 348, "Ende: 10.50 Uhr"},
                           {280, 348, "Datum: 19.11.2026"}}})),
            "DR II 1187/26 Stadtwerke Heide ./. Jan Brandt, Trift 3, 29223 Celle|Beginn: 10.05 Uhr|Ende: 10.50 Uhr|"
            "Datum: 19.11.2026");
}

// Browsers write each letter by itself. Words that end where the amounts of a table above them do stay in their
// sentence.
TEST(Seitenaufbau, WoerterUnterBetraegenBleibenImSatz) {
  const std::string satz = "Wir liefern gern am Samstag, wenn der Weg zum Garten frei ist.";
  // The amounts end once below the third word and once at the end of the sentence. In both cases
  // the same sentence stands below the table.
  for (const std::string bis : {"Wir liefern gern", "Wir liefern gern am Samstag, wenn der Weg zum Garten frei ist."}) {
    std::string inhalt;
    // Writes letter by letter and gives back where the text ends. Blanks are 1.2 points wider than
    // in the font, so the places do not agree with the words of the font.
    const auto buchstaben = [&](double x, int y, const std::string& text) {
      constexpr double LEER = 1.2;  // more than this font has for a blank
      for (const char c : text) {
        inhalt += " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + c + ") Tj ET";
        x += 10 * standardTextBreite(std::string(1, c), false, "helvetica") + (c == ' ' ? LEER : 0);
      }
      return x;
    };
    // This run only measures how far the words reach with the wider blanks. What it wrote is
    // thrown away in the next line.
    const double ende = buchstaben(20, 500, bis);  // out of sight
    inhalt.clear();
    int y = 340;
    for (const std::string betrag : {"24,00", "107,50", "8,90"})
      buchstaben(ende - 10 * standardTextBreite(betrag, false, "helvetica"), y -= 14, betrag);
    // If the amounts are far to the right, there is room for names on the left. Otherwise only
    // numbers fit. Both are written from the last row upwards.
    if (ende > 100)
      for (const char* ware : {"Rose", "Ahorn", "Eibe"}) buchstaben(20, std::exchange(y, y + 14), ware);
    else
      for (const char* nummer : {"3", "2", "1"}) buchstaben(20, std::exchange(y, y + 14), nummer);
    buchstaben(20, 280, satz);
    const std::string text = alle(seite({}, inhalt));
    // The sentence has to be whole and with single blanks, also where it passes below the amounts.
    EXPECT_NE(text.find(satz), text.npos) << text;
  }
}

// The tags of a file say which lines are one paragraph. That helps where the places say nothing,
// but an address that is tagged as one paragraph still has its own lines.
TEST(Seitenaufbau, TagsSagenWasZusammengehoert) {
  const std::vector<Satz> anschrift{{50, 360, "Firma Holz"}, {50, 348, "Ahornweg 12"}, {50, 336, "80331 Berlin"}},
      satz{{50, 300, "Regale aus Eiche oder Buche, mit T\\374ren und ohne"},
           {50, 288, "Schrauben, Winkel und Griffe liegen jedem Paket bei"},
           {50, 276, "Montage auf Wunsch"}},
      kurz{{50, 260, "Kiefer hell gebeizt"}, {50, 248, "Zwei T\\374ren"}};
  // The two lines at the end have the same distance as those of a paragraph, but two tags, so they
  // are two texts. The address has one tag and stays three.
  EXPECT_EQ(alle(getaggt({anschrift, satz, {kurz[0]}, {kurz[1]}})),
            "Firma Holz|Ahornweg 12|80331 Berlin|Regale aus Eiche oder Buche, mit Türen und ohne Schrauben, Winkel und "
            "Griffe liegen jedem Paket bei Montage auf Wunsch|Kiefer hell gebeizt|Zwei Türen");
  // Labels stand in sentences, too.
  const std::vector<Satz> impressum{{50, 200, "Herausgeber: SV Holz e. V., Am Sportplatz 1, Leipzig. Vorsitz: Anna"},
                                    {50, 188, "Muster. Redaktion: Emil Beispiel. Redaktionsschluss: 20. Juli."}},
      daten{{50, 150, "Ort: Leipzig"}, {50, 138, "Beginn: 14 Uhr"}};
  // The first paragraph has labels with colons inside of its sentences and stays whole. The second
  // consists of nothing but labels and is read line by line.
  EXPECT_EQ(alle(getaggt({impressum, daten})),
            "Herausgeber: SV Holz e. V., Am Sportplatz 1, Leipzig. Vorsitz: Anna Muster. Redaktion: Emil Beispiel. "
            "Redaktionsschluss: 20. Juli.|Ort: Leipzig|Beginn: 14 Uhr");
  // Lines above that reach over both columns do not tell how wide these are.
  const std::vector<Satz> titel{{50, 240, "Die Musikschule am Markt gibt bekannt, was sich im neuen Jahr alles"}},
      links{{50, 210, "F\\374r Fragen wenden Sie sich bitte"}, {50, 198, "an das Sekretariat."}},
      rechts{{230, 210, "In den Ferien f\\344llt der"}, {230, 198, "Unterricht aus."}},
      adresse{{50, 170, "Praxis Dr. Marlene Holz"}, {50, 158, "Am Markt 5"}};
  // The long title reaches over both columns. The name and the street at the end are shorter than
  // it, but that does not make them a broken sentence or a full line.
  EXPECT_EQ(
      alle(getaggt({titel, links, rechts, adresse})),
      "Die Musikschule am Markt gibt bekannt, was sich im neuen Jahr alles|Für Fragen wenden Sie sich bitte an das "
      "Sekretariat.|In den Ferien fällt der Unterricht aus.|Praxis Dr. Marlene Holz|Am Markt 5");
  // One mark for a whole page says nothing.
  std::vector<Satz> seite = BRIEF;
  // With all lines under one tag the reading has to be the same as without any tags. The function
  // is named in full, as the variable hides it here.
  EXPECT_EQ(alle(getaggt({seite})), alle(::ostrel::seite(seite)));
}

// In a justified column of three words a line there are gaps as wide as columns, and words that cannot be stretched.
TEST(Seitenaufbau, SchmaleSpaltenVerlierenKeineWoerter) {
  constexpr double BREITE = 100;
  // The lines as they are printed. Two of them are a single long word, and the others have two to
  // four.
  const std::vector<std::string> zeilen{"Der Verein hat am",     "Samstag seine",      "Jahreshauptversammlung",
                                        "im Gasthaus zur Linde", "gehalten. Die",      "Kassenwartin",
                                        "berichtete von",        "gestiegenen",        "Spenden und einer",
                                        "neuen Liste, mit der",  "auch sie zufrieden", "gewesen ist."};
  const auto weit = [](const std::string& t) { return 10 * standardTextBreite(t, false, "helvetica"); };
  std::vector<Satz> worte;
  std::string ganz, getrennt;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const std::vector<std::string> hier = woerter(zeilen[i]);
    // Single words and the last line are not stretched, they keep the normal blank.
    const bool voll = hier.size() > 1 && i + 1 < zeilen.size();
    const double luecke = voll ? (BREITE - weit(verbunden(hier, ""))) / double(hier.size() - 1) : weit(" ");
    double x = 50;
    const int y = 360 - 12 * int(i);
    for (const std::string& wort : hier) {
      // The blank is a text of its own and stands where the gap begins. The gap itself is often
      // many times as wide as the blank.
      if (x > 50) worte.push_back({int(std::lround(x - luecke)), y, " "});
      worte.push_back({int(std::lround(x)), y, wort});
      x += weit(wort) + luecke;
    }
    ganz += (i > 0 ? " " : "") + zeilen[i];
  }
  // All words are one paragraph, and the text far to the right is another. The long words must not
  // be lost or parted from the lines around them.
  EXPECT_EQ(alle(getaggt({worte, {{200, 360, "Vorstand"}}})), ganz + "|Vorstand");
}

// A longer name came up beside the number of its table.
TEST(Seitenaufbau, UeberschriftenInZellenSindEigeneTexte) {
  // The name of the table and the people at it are one paragraph in the file. What parts the
  // second one is its bold font.
  const std::string text =
      alle(getaggt({{{50, 360, "Tisch 4"}, {50, 348, "Krystyna Wiesner"}},
                    {{50, 320, "Tisch 5"}, {50, 308, "Karl-Heinz Voss"}, {50, 296, "Renate Voss"}}},
                   "Tisch 5"));
  EXPECT_NE(text.find("|Tisch 5|"), text.npos) << text;
}

// A change alters the places by which the rest of the page would be read.
TEST(Seitenaufbau, NachJederAenderungGehoertDasselbeZusammen) {
  // A programme on the left and a paragraph on the right, whose lines are 12 points apart while
  // the rows are 16 apart.
  const std::vector<Satz> programm{{50, 360, "9 Uhr"},
                                   {110, 360, "Anmeldung im Foyer"},
                                   {50, 344, "10 Uhr"},
                                   {110, 344, "Begr\\374\\337ung und Vorstellung"},
                                   {50, 328, "11 Uhr"},
                                   {110, 328, "Rundgang"},
                                   {50, 312, "12 Uhr"},
                                   {110, 312, "Mittagessen"},
                                   {250, 360, "Wir freuen uns auf"},
                                   {250, 348, "viele G\344ste und bitten"},
                                   {250, 336, "um Anmeldung bis zum"},
                                   {250, 324, "Ende des Monats."}};
  const Bytes pdf = seite(programm);
  const std::string lang = "Rundgang durch die Werkstatt mit allen Meistern und Lehrlingen des Hauses";
  // Three changes in one session, each found on the page that the ones before have left.
  const Bytes neu = nacheinander(pdf, {{"Rundgang", lang},
                                       {"Mittagessen", "Mittagessen mit Suppe und Nachtisch, auch vegan"},
                                       {"Foyer", "gro\303\237en Foyer des alten Hauses"}});
  // What should be read is the first reading with the new words in place of the old ones, nothing
  // joined and nothing parted.
  std::string soll = ersetzt(alle(pdf), "Rundgang", lang);
  soll = ersetzt(ersetzt(soll, "Mittagessen", "Mittagessen mit Suppe und Nachtisch, auch vegan"), "Foyer",
                 "gro\303\237en Foyer des alten Hauses");
  std::vector<std::string> vorher = geteilt(soll, "|"), nachher = geteilt(alle(neu), "|");
  // Sorted, because rows that moved can be read in another order beside the paragraph. Only the
  // texts themselves are compared.
  std::ranges::sort(vorher);
  std::ranges::sort(nachher);
  EXPECT_EQ(nachher, vorher);
}

// Telephones that their cells broke, at the bottom of tight rows: half of one and half of the next are no text.
TEST(Seitenaufbau, ZwischenZweiReihenBeginntDieNaechste) {
  std::string inhalt;
  const auto zelle = [&](double x, double y, const std::string& text) {
    inhalt += " BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET";
  };
  const std::array<const char*, 8> namen{"Anna", "Fritz", "Nils", "Petra", "Tabea", "Ulrike", "Xenia", "Yusuf"};
  for (size_t i = 0; i < namen.size(); ++i) {
    // The rows are 23.8 points apart. Every third name has a remark in the last column.
    const double y = 340 - 23.8 * double(i);
    zelle(30, y, namen[i]);
    zelle(90, y, i % 2 ? "Sopran 1" : "Bass");
    zelle(150, y, "0" + std::to_string(i + 1) + ".05.1958");
    zelle(220, y, "234567" + std::to_string(i));
    if (i % 3 == 0) zelle(290, y, "vegetarisch");
  }
  // The first half of each number stands 11.8 above the second, and 12 below the second half of
  // the row above. It is written last, so the order of the file does not help.
  for (size_t i = 0; i < namen.size(); ++i) zelle(220, 340 - 23.8 * double(i) + 11.8, "0171");
  const std::string text = alle(testPdf({{inhalt, "/MediaBox [0 0 400 400]"}}));
  // The second half of a row must not be joined to the first half of the next one, which is below
  // it by only 0.2 points more than its own lines are apart.
  for (size_t i = 0; i + 1 < namen.size(); ++i)
    EXPECT_EQ(text.find("234567" + std::to_string(i) + " 0171"), std::string::npos) << text;
}

// Browsers set small capitals letter by letter, each with a mark that says what it stands for. The notes on how a page
// was read must not hide these words.
TEST(Seitenaufbau, ErsatztexteBleibenLesbar) {
  // The first letter is a real capital, the others are written as capitals but marked as small
  // ones. They follow each other at 7 points.
  std::string inhalt = "BT /F1 10 Tf 50 340 Td (K) Tj 7 0 Td";
  for (const char* c : {"a", "t", "j", "a"})
    inhalt += std::string(" /Span <</ActualText (") + c + ")>> BDC (" + gross(c) + ") Tj EMC 7 0 Td";
  const Bytes pdf = testPdf({{inhalt + " ET BT /F1 10 Tf 50 300 Td (Anderes) Tj ET", "/MediaBox [0 0 400 400]"}});
  // Another text of the page is changed. The word in capitals has to be read just as before the
  // change.
  EXPECT_EQ(alle(mit(pdf, "Anderes", "Neues").pdf), ersetzt(alle(pdf), "Anderes", "Neues"));
  // Another program has to find the same words as well. So the notes in the file do not hide the
  // marks of these letters from it.
  EXPECT_EQ(ausgabe("pdftotext {} -", mit(pdf, "Anderes", "Neues").pdf),
            ersetzt(ausgabe("pdftotext {} -", pdf), "Anderes", "Neues"));
}

// Behind "Enter" another text begins.
TEST(Seitenaufbau, NeueAbsaetzeSindEigeneTexte) {
  // The break is typed in the middle of the last line of the paragraph. What follows it has to be
  // a text of its own when the page is read again.
  const Bytes neu = mit(seite(BRIEF), "Haus. Wir", "Haus.\nWir").pdf;
  EXPECT_NE(alle(neu).find("Ihrem Haus.|Wir melden uns bald bei Ihnen.|Mit"), std::string::npos) << alle(neu);
}

struct Wort {  // with its size and its middle, its left or its right end
  double x, y, groesse;
  std::string text;
  // The part of the width that lies to the left of x: 0 when x is the left end, 0.5 for the middle
  // and 1 for the right end.
  double anteil = 0;
};

// Like seite(), but with a size for each text and places with fractions. x is moved back by the
// chosen part of the width, so amounts can be given by their right end.
Bytes gesetzt(const std::vector<Wort>& worte) {
  std::string inhalt;
  for (const Wort& w : worte) {
    const double x = w.x - w.anteil * w.groesse * standardTextBreite(w.text, false, "helvetica");
    inhalt += " BT /F1 " + std::to_string(w.groesse) + " Tf " + std::to_string(x) + " " + std::to_string(w.y) +
              " Td (" + w.text + ") Tj ET";
  }
  return testPdf({{inhalt, "/MediaBox [0 0 400 400]"}});
}

// Each has its own text and price: one that grows moves its price, and the next row only when it needs the room.
TEST(Seitenaufbau, WarenNebeneinanderBildenKeineZeilen) {
  std::vector<Wort> worte;
  // Writes a product: the name, its text 11 points a line, and the price 14 below the last line
  // with its right end at x + 100. The prices therefore stand at different heights.
  const auto ware = [&](double x, double y, const std::string& name, const std::vector<std::string>& text,
                        const std::string& preis) {
    worte.push_back({x, y, 12, name});
    for (const std::string& zeile : text) worte.push_back({x, y -= 11, 9, zeile});
    worte.push_back({x + 100, y - 14, 12, preis, 1});
  };
  ware(30, 350, "Lampe", {"aus Messing"}, "49,00");
  ware(150, 350, "Tisch", {"Eiche, massiv, mit zwei", "Schubladen und einer", "Platte aus Glas"}, "310,00");
  ware(270, 350, "Stuhl", {"Buche, stapelbar, mit", "Polster"}, "85,50");
  ware(30, 260, "Regal", {"vier B\\366den"}, "120,00");
  ware(150, 260, "Bett", {"140 x 200"}, "410,00");
  ware(270, 260, "Uhr", {"mit Pendel"}, "64,00");
  const Bytes pdf = gesetzt(worte);
  // The text of three lines is one text, although names and prices stand beside it on both sides.
  EXPECT_NE(alle(pdf).find("|Eiche, massiv, mit zwei Schubladen und einer Platte aus Glas|"), std::string::npos)
      << alle(pdf);
  const Bytes neu = mit(pdf, "Messing", "Messing, f\u00FCr drinnen und drau\u00DFen").pdf;
  // The text grew by one line of 11 points, and its own price went down by the same.
  EXPECT_NEAR(ort(neu, "49,00").oben, ort(pdf, "49,00").oben - 11, 1);
  // The neighbours in the row stay, and so does the product below, as there was enough white
  // before it.
  for (const std::string bleibt : {"Schubladen", "Polster", "310,00", "85,50", "Regal"})
    EXPECT_EQ(ort(neu, bleibt), ort(pdf, bleibt)) << bleibt;
}

// Some programs write the dots and the price as texts of their own.
TEST(Seitenaufbau, PreisBleibtHinterSeinenPunktenAmRand) {
  std::vector<Wort> worte;
  double y = 360;
  for (const std::string name : {"Deutsch", "Englisch am Abend", "Spanisch", "Polnisch"}) {
    const double ende = 30 + 10 * standardTextBreite(name, false, "helvetica");
    worte.push_back({30, y, 10, name});
    // As many dots as fit between the name and 326, at 2.78 points each. So the dots of all rows
    // end near the same place.
    worte.push_back({ende, y, 10, std::string(size_t((326 - ende) / 2.78), '.')});
    worte.push_back({360, y, 10, "295,00", 1});
    y -= 12;
  }
  const Bytes pdf = gesetzt(worte);
  const Bytes neu =
      mit(pdf, "am Abend", "am Abend und am Wochenende, f\u00FCr alle, die tags\u00FCber in Schichten arbeiten").pdf;
  // The last word of the name is now on one line with the dots and the price, and ort() gives the
  // rectangle of that whole line.
  const PdfRechteck preis = ort(neu, "arbeiten");
  EXPECT_NEAR(preis.rechts, 360, 1) << alle(neu);
  // One line below the first one of its entry, with the price still at 360.
  EXPECT_NEAR(preis.oben, ort(pdf, "Englisch").oben - 12, 1);
  // There are still dots behind the new words, which shows that the dots have gone down along with
  // the price.
  EXPECT_NE(alle(neu).find("arbeiten ...."), std::string::npos) << alle(neu);
}

// The letters of a script reach over their edges: the name on a certificate is a little beside the middle.
TEST(Seitenaufbau, NameImSchwungBleibtInDerMitte) {
  // All lines have their middle at 200, only the name has it at 203. At 30 pt that is little, but
  // it is neither centred exactly nor aligned at an edge.
  const Bytes pdf = gesetzt({{200, 350, 24, "Zertifikat", 0.5},
                             {200, 310, 10, "Hiermit bescheinigen wir, dass", 0.5},
                             {203, 260, 30, "Eva Sommer", 0.5},
                             {200, 220, 10, "geboren in Riga", 0.5},
                             {200, 200, 10, "den Kurs mit Erfolg besucht hat.", 0.5}});
  // A shorter and a longer name both have to keep the middle of the old one. It may not be drawn
  // to 200 either.
  for (const std::string name : {"Li Wu", "Anna Maria Berger"})
    EXPECT_NEAR(ort(mit(pdf, "Eva Sommer", name).pdf, name).mitte().x, 203, 2) << name;
}

// Remarks below each other can read like one text.
TEST(Seitenaufbau, BemerkungenZwischenZweiZellenSindZellen) {
  // The remarks in the middle column are nearly as wide as it is and only 10.4 points apart.
  // Without the two cells beside them they would be read as a paragraph.
  std::vector<Wort> worte;
  double y = 360;
  for (const auto& [kurs, bemerkung, raum] : std::vector<std::tuple<std::string, std::string, std::string>>{
           {"Kurs", "Bemerkung", "Raum"},
           {"Deutsch", "bitte Ausweis und Buch mitbringen", "12"},
           {"Polnisch", "Einstufungstest nur am Mittwoch", "203"},
           {"Englisch", "Beginn erst Mitte September", "7"},
           {"Spanisch", "Anmeldung im B\\374ro, Zimmer", "110"},
           {"Ungarisch", "mit Kochabend im Dezember", "14"}}) {
    worte.push_back({30, y, 9, kurs});
    worte.push_back({115, y, 9, bemerkung});
    worte.push_back({286, y, 9, raum, 1});
    y -= 10.4;
  }
  const Bytes pdf = gesetzt(worte);
  const Bytes neu = mit(pdf, "Ausweis und Buch", "Ausweis, Stifte und Buch").pdf;
  // The remark in the first row needs a second line, so the rows below go down.
  EXPECT_LT(ort(neu, "Beginn").oben, ort(pdf, "Beginn").oben - 5);
  for (const auto& [kurs, bemerkung] : {std::pair("Polnisch", "Einstufung"), {"Englisch", "Beginn"}})
    EXPECT_NEAR(ort(neu, kurs).oben, ort(neu, bemerkung).oben, 0.5) << kurs;
}

// The numbers end at one place and the longest remark comes up to 3 points before its own. The
// number must not become the last word of that remark.
TEST(Seitenaufbau, ZahlenAmRandGehoerenZuKeinerBemerkung) {
  std::vector<Wort> worte;
  double y = 360;
  for (const auto& [bemerkung, raum] :
       std::vector<std::pair<std::string, std::string>>{{"Buch im Kurs", "12"},
                                                        {"ohne Test", "7"},
                                                        {"nur mit Zeugnis oder Test im B\\374ro", "203"},
                                                        {"", "110"},
                                                        {"online", "9"}}) {
    // The height is part of the name, so that no two rows are the same.
    worte.push_back({50, y, 10, "Kurs " + std::to_string(int(y))});
    if (!bemerkung.empty()) worte.push_back({115, y, 10, bemerkung});
    // The right end of the numbers is computed from the longest remark: its width, that of "203"
    // and 3 points more. Shorter remarks leave much more white.
    worte.push_back({115 + 10 * standardTextBreite("nur mit Zeugnis oder Test im B\u00FCro203", false, "helvetica") + 3,
                     y, 10, raum, 1});
    y -= 14;
  }
  // Remark and number have to be two cells also in the tightest row.
  EXPECT_NE(alle(gesetzt(worte)).find("|nur mit Zeugnis oder Test im B\u00FCro|203|"), std::string::npos)
      << alle(gesetzt(worte));
}

// So do those of an italic "f".
TEST(Seitenaufbau, EngeBuchstabenSindNichtAufeinanderGedruckt) {
  // -0.9 Tc draws the letters closer together, so that their boxes overlap a little.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf -0.9 Tc 50 300 Td (Kirsche, etwas Vanille) Tj ET", "/MediaBox [0 0 400 400]"}});
  const TextObjektInfo t = texte(pdf).at(0);
  // Adds words at the end of the line, where there is plenty of room.
  const TextAenderung a{.rechteck = t.rahmen, .alt = t.text, .neu = t.text + ", viel Pfiff und Lilien"};
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  // Only asks where the text would go and does not write anything. The overlapping letters of one
  // line must not be reported as words without room.
  EXPECT_FALSE(abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0).ohnePlatz);
}

// Below it all is full, but its own lines stand far apart.
TEST(Seitenaufbau, WoNichtsWeichenKannRueckenDieZeilenZusammen) {
  std::vector<Satz> saetze;
  int oben = 380;
  // Five lines at a distance of 19 points, from 380 down to 304.
  for (const char* zeile :
       {"Der Mieter zahlt die Miete bis zum dritten Werktag des Monats und",
        "kommt f\\374r alle Kosten auf, die seine Freunde verursachen, auch wenn",
        "ihn daran keine Schuld trifft, und h\\344lt die Wohnung in sauberem und",
        "gutem Zustand, der dem bei seinem Einzug entspricht, bis der Vertrag", "nach seinem Willen endet."})
    saetze.push_back({40, std::exchange(oben, oben - 19), zeile});
  // Lines of 10 points from 283 down to 13 fill the rest of the page. They stand too close to be
  // drawn together any further.
  for (int y = 283; y > 9; y -= 10) saetze.push_back({40, y, "Posten " + std::to_string(y) + " bleibt stehen"});
  const Bytes pdf = seite(saetze);
  const TextObjektInfo t = texte(pdf).at(0);
  TextAenderung a{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = t.bearbeitungsText()};
  // All five lines have to be one paragraph, as their distance is what has to give the room.
  ASSERT_EQ(t.absatz->size(), 5U) << alle(pdf);
  a.neu = ersetzt(a.alt, "Willen endet", "Willen und mit einer Frist von drei Monaten zum Ende eines Quartals endet");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const Textumzug umzug = abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0);
  // The question is asked before anything is written. The answer also says how the text finds its
  // room, and that is not the usual way.
  EXPECT_FALSE(umzug.ohnePlatz);
  EXPECT_NE(umzug.platz, Textplatz::ueblich);
  a.platz = umzug.platz;  // as it is saved
  // Written with that answer, so the file has to look as it was foretold, and without a hint.
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(ort(e.pdf, "Posten 283"), ort(pdf, "Posten 283"));
  // The last line has to end above the full part of the page, with 3 points of tolerance.
  EXPECT_GT(ort(e.pdf, "endet").unten, ort(pdf, "Posten 283").oben - 3);
}

// A slide: above the footer the next entry has no room to go down, and half of the new line would lie on it.
TEST(Seitenaufbau, EineHalbVerdeckteZeileWirdGemeldet) {
  // Reads a slide from the test files. The entry is searched by how it begins.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/folie_writer.pdf");
  const auto alleTexte = texte(pdf);
  const auto t = std::ranges::find_if(alleTexte, [](const TextObjektInfo& i) { return i.text.starts_with("Liefer"); });
  ASSERT_NE(t, alleTexte.end()) << alle(pdf);
  // One word more in front makes the entry longer than its line.
  const TextAenderung a{.zeilen = t->absatz, .rechteck = t->rahmen, .alt = t->text, .neu = "Lange " + t->text};
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  // The new line would lie on the footer with its lower half. That counts as no room, even if a
  // part of it could still be read.
  EXPECT_TRUE(abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0).ohnePlatz);
}

// Also where the page is read as titles beside their dots.
TEST(Seitenaufbau, PunkteImInhaltsverzeichnisWeichen) {
  // Reads a page of contents from the test files and takes the entry that begins with this word.
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/verzeichnis_writer.pdf");
  const auto alleTexte = texte(pdf);
  const auto t = std::ranges::find_if(alleTexte, [](const TextObjektInfo& i) { return i.text.starts_with("Termine"); });
  ASSERT_NE(t, alleTexte.end()) << alle(pdf);
  const TextAenderung a{.zeilen = t->absatz, .rechteck = t->rahmen, .alt = t->text, .neu = "Alle " + t->text};
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  // The longer title has room, because the dots behind it can give way.
  EXPECT_FALSE(abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0).ohnePlatz) << t->text;
  const std::string neu = alle(abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}})).pdf);
  // Counts all full stops on the page. With the longer title there have to be fewer, so dots were
  // really taken away.
  EXPECT_LT(std::ranges::count(neu, '.'), std::ranges::count(alle(pdf), '.')) << neu;
}

// Browsers write each letter of justified lines by itself.
TEST(Seitenaufbau, BuchstabenAufDemKopfBleibenWoerter) {
  const std::string satz = "Am Samstag, dem 13. Juni 2026, feiern wir ab 14 Uhr.";
  // Once upright and once turned by 180 degrees with /Rotate. The content is the same in both,
  // only the page is shown on its head.
  for (const std::string drehung : {"0", "180"}) {
    std::string inhalt;
    double x = 50;
    for (const char c : satz) {
      // Each letter is a text object that begins where the last one ends, also the blanks.
      inhalt += "BT /F1 11 Tf " + std::to_string(x) + " 300 Td (" + c + ") Tj ET ";
      x += 11 * standardTextBreite(std::string(1, c), false, "helvetica");
    }
    EXPECT_EQ(alle(testPdf({{inhalt, "/MediaBox [0 0 400 400] /Rotate " + drehung}})), satz) << drehung;
  }
}

// The matrix turns the text by 90 degrees, so it is read from the bottom to the top and x is its
// baseline.
std::string gedreht(int x, int y, const std::string& text) {
  return " BT /F1 10 Tf 0 1 -1 0 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + text + ") Tj ET";
}

// A filled circle of four curves. The distance of the control points is 55 hundredths of the
// radius in whole numbers, close to the usual value for a circle.
std::string kreis(int x, int y, int r) {
  const auto p = [](int a, int b) { return " " + std::to_string(a) + " " + std::to_string(b); };
  const int k = r * 55 / 100;
  return p(x + r, y) + " m" + p(x + r, y + k) + p(x + k, y + r) + p(x, y + r) + " c" + p(x - k, y + r) +
         p(x - r, y + k) + p(x - r, y) + " c" + p(x - r, y - k) + p(x - k, y - r) + p(x, y - r) + " c" +
         p(x + k, y - r) + p(x + r, y - k) + p(x + r, y) + " c f";
}

// The marks of a class below the names of their subjects, which stand on their side.
TEST(Seitenaufbau, KoepfeAufDerSeiteBleibenUeberIhrenNoten) {
  std::string linien = "0.5 w";
  // Five narrow columns of 20 points behind one of 120 would be too narrow for the subjects, so
  // these are written upwards.
  for (const int x : {40, 160, 180, 200, 220, 240})
    linien += " " + std::to_string(x) + " 250 m " + std::to_string(x) + " 360 l S";
  // Three rows: the heads from 280 to 360 and two rows of 15 points below them.
  for (const int y : {250, 265, 280, 360})
    linien += " 40 " + std::to_string(y) + " m 240 " + std::to_string(y) + " l S";
  int x = 174;
  // The subjects begin at 284, just above the rule, with their baselines 20 points apart.
  // std::exchange gives the current place and moves on to the next.
  for (const char* fach : {"Deutsch", "Mathematik", "Englisch", "Sport"})
    linien += gedreht(std::exchange(x, x + 20), 284, fach);
  std::vector<Satz> saetze{{40, 368, "Stand nach der Konferenz"}, {44, 284, "Name"}};
  for (const int y : {269, 254}) {
    saetze.push_back({44, y, "Kind " + std::to_string(y)});
    // The marks stand near the middle of their columns, below the baseline of the subject.
    for (int i = 0; i < 4; ++i) saetze.push_back({167 + 20 * i, y, std::to_string(1 + i)});
  }
  const Bytes pdf = seite(saetze, linien);
  // A second line for the text above the table, which therefore has to go down.
  const Bytes tiefer = mit(pdf, "Konferenz", "Konferenz\nund der R\u00fcckmeldung").pdf;
  const auto weg = [&](const char* text) { return ort(pdf, text).unten - ort(tiefer, text).unten; };
  EXPECT_GT(weg("Kind 269"), 5);
  // The turned words have to go down as far as the rows. They are no lines like the others and
  // could easily stay behind.
  for (const char* fach : {"Deutsch", "Mathematik", "Sport"}) EXPECT_NEAR(weg(fach), weg("Kind 269"), 0.1) << fach;
  // Browsers wrap them up: as pictures in the cells.
  const Bytes bilder = seite(saetze, linien + " q 10 0 0 30 165 284 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \001 EI Q");
  const Bild b = gemalt(mit(bilder, "Konferenz", "Konferenz\nund\nder\nR\u00fcckmeldung").pdf).at(0);
  // Before the change the picture was dark at this place near its upper end.
  EXPECT_LT(gemalt(bilder).at(0).pixel(170, b.hoehe - 312)[0], 50);
  // Afterwards there is white, so the picture went down with its cell.
  EXPECT_GT(b.pixel(170, b.hoehe - 312)[0], 200);

  // The turned text would run out of its cell at the top. It cannot be broken like others, so
  // there is one hint and the other heads stay.
  const InhaltErgebnis laenger = mit(pdf, "Mathematik", "Mathematik und alle Naturwissenschaften");
  EXPECT_EQ(laenger.hinweise.size(), 1U);
  for (const char* fach : {"Deutsch", "Englisch", "Sport"}) EXPECT_EQ(ort(laenger.pdf, fach), ort(pdf, fach)) << fach;
}

// White words are lost without the colour below them.
TEST(Seitenaufbau, WorteBleibenAufIhremStoerer) {
  const std::vector<Satz> saetze{{40, 340, "Frische Milch"}, {40, 328, "aus dem Tal"}};
  // The circle has a radius of 40 around 100 and 260. The words on it are white and turned by
  // about 15 degrees.
  const std::string schraeg = "0.7 0 0 rg" + kreis(100, 260, 40) +
                              " 1 g BT /F1 10 Tf 0.97 0.26 -0.26 0.97 75 255 Tm"
                              " (Neu im Glas) Tj ET 0 g";
  // Four more lines on the text above push down what is below it.
  const Bytes pdf = seite(saetze, schraeg), neu = mit(pdf, "Tal", "Tal\nund\nvon\nder\nAlm").pdf;
  const double weg = ort(pdf, "Neu im").unten - ort(neu, "Neu im").unten;
  EXPECT_GT(weg, 10);
  const Bild b = gemalt(neu).at(0);
  // Looks near the lower edge of the circle where it should be now. Green is 0 in its red, while
  // on white paper it would be 255.
  EXPECT_EQ(b.pixel(100, b.hoehe - 260 + 35 + int(weg))[1], 0) << "the badge has not moved as far";

  // Browsers write each letter and each blank for itself.
  std::string buchstaben = "BT /F1 10 Tf";
  double oben = 200;
  for (const char c : std::string("Stuhl am Tor")) {
    // Each letter is turned by itself and stands above the one before, so the file has twelve
    // texts, two of them blanks.
    buchstaben += " 0 1 -1 0 60 " + std::to_string(oben) + " Tm (" + c + ") Tj";
    oben += 10 * standardTextBreite(std::string(1, c), false, "helvetica");
  }
  const Bytes einzeln = seite(saetze, buchstaben + " ET");
  // After the change the words have to be read in order and with their blanks. If only some of the
  // letters had moved they would be torn.
  EXPECT_NE(alle(mit(einzeln, "Tal", "Tal\nund\nvon\nder\nAlm\nund\nvon\nweiter\nher").pdf).find("Stuhl am Tor"),
            std::string::npos);

  // A watermark stays, also when none of its letters lies below the middle of a line.
  std::string entwurf = "0.8 g BT /F1 60 Tf";
  oben = 0;
  for (const char c : std::string("ENTWURF")) {
    // The letters climb from the lower left to the upper right, each with the same turned matrix.
    entwurf +=
        " 0.7 0.7 -0.7 0.7 " + std::to_string(60 + oben) + " " + std::to_string(60 + oben) + " Tm (" + c + ") Tj";
    // 60 pt times 0.7 is 42: that is how far a letter goes to the right and also upwards.
    oben += 42 * standardTextBreite(std::string(1, c), false, "helvetica");
  }
  const Bytes zeichen = seite({{40, 340, "Frische Milch"}, {40, 200, "Joghurt im Glas, Quark und alle Arten K\\344se"}},
                              entwurf + " ET 0 g"),
              darunter = mit(zeichen, "Milch", "Milch\nund\nvon\nder\nAlm\nund\nvon\nweiter\nher\nund\nnoch\nmehr").pdf;
  // The line below the text has really gone down, through the place where the watermark lies.
  EXPECT_LT(ort(darunter, "Joghurt").oben, ort(zeichen, "Joghurt").oben);
  // The watermark belongs to the page and not to its lines, so all of it stays exactly where it
  // was.
  EXPECT_EQ(ort(darunter, "ENTWURF"), ort(zeichen, "ENTWURF"));
  EXPECT_TRUE(mit(zeichen, "ENTWURF", "ENTWURF 2").hinweise.empty());

  // One that begins beside the text stays, and so do its words.
  const Bytes hoch =
      seite({{40, 340, "Frische Milch aus dem Tal"}},
            "0.7 0 0 rg" + kreis(175, 305, 45) + " 1 g BT /F1 10 Tf 140 290 Td (Eintritt frei) Tj ET 0 g");
  // The circle goes from 260 to 350 and so begins beside the first line, not below it.
  const Bytes danach = mit(hoch, "Tal", "Tal\nund\nvon\nder\nAlm").pdf;
  // The words on it have to stay with it. They stand below the height of the text, and alone they
  // would have gone down.
  EXPECT_EQ(ort(danach, "Eintritt"), ort(hoch, "Eintritt"));
}

// On posters the white beside a price is what it leaves over, no margin.
TEST(Seitenaufbau, GrossePreiseBleibenInDerMitte) {
  // Begins half of the width to the left of the given middle, in the given size.
  const auto mittig = [](double mitte, int y, int em, const std::string& text) {
    const double x = mitte - standardTextBreite(text, false, "helvetica") * em / 2;
    return " BT /F1 " + std::to_string(em) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text +
           ") Tj ET";
  };
  // Two frames of 170 by 150, filled and stroked, from 20 to 190 and from 210 to 380.
  std::string inhalt = "3 w 1 1 0.8 rg 20 200 170 150 re B 210 200 170 150 re B 0 g";
  for (const double mitte : {105.0, 295.0})
    inhalt += mittig(mitte, 315, 20, mitte < 200 ? "Bergk\\344se" : "Ziege") + mittig(mitte, 295, 10, "100 g") +
              mittig(mitte, 225, 50, mitte < 200 ? "2,99" : "4,65");
  const Bytes pdf = seite({}, inhalt);
  const PdfRechteck neu = ort(mit(pdf, "2,99", "12,99").pdf, "12,99");
  EXPECT_NEAR(neu.mitte().x, 105, 3);
  const Bild b = gemalt(mit(pdf, "Ziege", "Ziege aus\ndem Tal").pdf).at(0);  // both frames get longer
  for (const int x : {40, 230}) EXPECT_LT(b.pixel(x, b.hoehe - 200 + 10)[2], 230) << x;
}

// A price list of a spreadsheet gets one more article, cell by cell: both rows stay rows.
TEST(Seitenaufbau, EinNeuerEintragIstEineReihe) {
  const Bytes pdf = tabellenblatt();
  const Bytes neu = nacheinander(pdf, {{"Astschere", "Astschere\nBaumsäge"},
                                       {"1014", "1014\n1015"},
                                       {"35,90", "35,90\n24,50"},
                                       {"bis 3 cm", "bis 3 cm\nmit Griff"}});
  const double alte = ort(neu, "1014").unten, neue = ort(neu, "1015").unten;
  EXPECT_NEAR(alte, ort(pdf, "1014").unten, 1);
  EXPECT_LT(neue, alte - 9);
  EXPECT_LT(ort(neu, "1021").oben, neue);
  for (const char* text : {"Astschere", "35,90", "bis 3 cm"}) EXPECT_NEAR(ort(neu, text).unten, alte, 2.5) << text;
  for (const char* text : {"Baumsäge", "24,50", "mit Griff"}) EXPECT_NEAR(ort(neu, text).unten, neue, 2.5) << text;
}

// The panels of a leaflet: what grows in one moves nothing in another.
TEST(Seitenaufbau, FlugblaetterHabenSpalten) {
  std::string inhalt = " .5 g 20 230 60 60 re f 0 g";
  const auto wort = [&](int x, double y, const std::string& text) {
    inhalt += " BT /F1 8 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET";
  };
  const auto absatz = [&](int x, double y, const std::vector<std::string>& zeilen) {
    for (const std::string& z : zeilen) wort(x, std::exchange(y, y - 10), z);
  };
  absatz(20, 330, {"Das Museum zeigt, wie man", "fr\374her gewebt hat. Kinder", "bekommen ein Spiel."});
  absatz(20, 220, {"Der Webstuhl", "Ein Besuch dauert hier eine", "Stunde. Im Hof gibt es", "Kaffee und Kuchen."});
  double y = 333;
  for (const char* text :
       {"Eintritt", "Erwachsene", "Familien", "Kinder", "Gruppen", "Schulen", "Vereine", "G\344ste"}) {
    wort(140, y -= 11, text);
    wort(222, y, std::to_string(int(y) % 7 + 2) + ",00");
  }
  absatz(260, 331,
         {"Sie finden uns zwei Minuten", "vom Bahnhof entfernt in der", "Gasse 7. Parken kann man", "am Anger."});
  absatz(260, 271, {"Telefon 99887", "Leitung: Hilde Sommer", "Montag ist geschlossen."});
  const Bytes pdf = seite({}, inhalt);
  const Bytes neu = mit(pdf, "ein Spiel.",
                        "ein Spiel. Neu sind die K\u00fcche im Keller und ein Webstuhl, an dem jeder "
                        "weben darf.")
                        .pdf;
  EXPECT_LT(ort(neu, "Der Webstuhl").oben, ort(pdf, "Der Webstuhl").oben - 9);
  for (const char* text : {"Familien", "Gruppen", "Vereine", "Telefon", "Leitung"})
    EXPECT_NEAR(ort(neu, text).unten, ort(pdf, text).unten, .1) << text;
}

// Each price stands on the right below its product, wherever the words of that end: it goes where they go.
TEST(Seitenaufbau, PreiseGehenMitIhrerWare) {
  std::string inhalt;
  const auto wort = [&](int groesse, double x, int y, const std::string& text) {
    inhalt += " BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
              text + ") Tj ET";
  };
  int nummer = 100;
  for (const int y : {330, 210})
    for (const int x : {20, 145, 270}) {
      const std::string preis = std::to_string(++nummer) + ",50";
      inhalt += " .5 g " + std::to_string(x) + " " + std::to_string(y + 12) + " 70 50 re f 0 g";
      wort(11, x, y, "Ware " + std::to_string(nummer));
      wort(8, x, y - 11, x == 270 ? "kurz und gut" : "aus Holz, sehr fest und gut");
      wort(8, x, y - 20, "Art. " + std::to_string(2000 + nummer));
      wort(11, x + 108 - 11 * standardTextBreite(preis, false, "helvetica"), y - 34, preis);
    }
  const Bytes pdf = seite({}, inhalt);
  const Bytes neu = mit(pdf, "kurz und gut",
                        "kurz und gut, auch in Blau und Gelb, mit Griff und Deckel, f\u00fcr "
                        "drinnen und drau\u00dfen, mit Haken")
                        .pdf;
  const double tiefer = ort(pdf, "Ware 106").unten - ort(neu, "Ware 106").unten;
  EXPECT_GT(tiefer, 5);
  for (const char* preis : {"104,50", "105,50", "106,50"})
    EXPECT_NEAR(ort(pdf, preis).unten - ort(neu, preis).unten, tiefer, .1) << preis;
}

std::string rechtsBei(double x, int y, const std::string& text) {
  return " BT /F1 10 Tf " + std::to_string(x - 10 * standardTextBreite(text, false, "helvetica")) + " " +
         std::to_string(y) + " Td (" + text + ") Tj ET";
}

// "6545 x" opened as one text: who wrote something else for the mark lost the weight.
TEST(Seitenaufbau, MarkenDichtHinterZahlenSindZellen) {
  std::string inhalt;
  std::vector<Satz> saetze;
  for (int i = 0; i < 18; ++i) {
    const int y = 380 - 13 * i;
    saetze.push_back({60, y, "Lindner"});
    inhalt += rechtsBei(200, y, std::to_string(423 + i * i * 31));
    if (i % 5 == 1) saetze.push_back({202, y, "x"});
  }
  const std::string text = alle(seite(saetze, inhalt));
  EXPECT_EQ(text.find(" x"), text.npos) << text;
}

// Between empty cells all numbers had one digit: a longer one ran over the edge of its cell.
TEST(Seitenaufbau, EinzelneZiffernWachsenWieIhreSpalte) {
  std::string inhalt = rechtsBei(330, 380, "Fehler");
  std::vector<Satz> saetze;
  for (int i = 0; i < 20; ++i) {
    const int y = 366 - 14 * i;
    saetze.push_back({60, y, "Ziegler"});
    if (i == 2) inhalt += rechtsBei(330, y, "10");
    if (i > 10 && i < 17) inhalt += rechtsBei(330, y, std::to_string(i - 8));
  }
  EXPECT_NEAR(ort(mit(seite(saetze, inhalt), "6", "116").pdf, "116").rechts, 330, 1.5);

  // An invoice: where a "1" ends, there is no ink.
  inhalt = rechtsBei(330, 380, "Anzahl"), saetze.clear();
  for (const int i : {0, 1, 2, 3, 4}) {
    saetze.push_back({60, 366 - 14 * i, "Pension"});
    inhalt += rechtsBei(330, 366 - 14 * i, i == 3 ? "8" : "1");
  }
  EXPECT_NEAR(ort(mit(seite(saetze, inhalt), "8", "10").pdf, "10").rechts, 330, 1.5);
}

TEST(Seitenaufbau, NachEinemDoppelpunktGehtDerSatzWeiter) {
  const std::string text =
      alle(seite({{40, 340, "Bemerkungen: Teilnahme an der Sch\\374lerfirma und am Sanit\\344tsdienst. Tage:"},
                  {40, 328, "4, davon unentschuldigt: 0."},
                  {40, 290, "Kassel, den 2. Juli 2027"}}));
  EXPECT_NE(text.find("Tage: 4, davon"), std::string::npos) << text;
}

// The last job grew, and the years of the next one stood beside it.
TEST(Seitenaufbau, JahreBleibenBeiIhrerStelle) {
  std::string inhalt;
  for (const auto& [x, y, fett, text] : std::vector<std::tuple<int, int, std::string, std::string>>{
           {60, 740, "", "Lebenslauf"},
           {60, 705, "Pers\\366nliche Daten", ""},
           {62, 688, "", "Name: "},
           {178, 688, "", "Torsten Wieczorek"},
           {62, 671, "", "Anschrift: "},
           {178, 671, "", "Bergstra\\337e 19, 01069 Dresden"},
           {62, 654, "", "Telefon: "},
           {178, 654, "", "0351 5550143"},
           {62, 637, "", "Geboren: "},
           {178, 637, "", "27. Februar 1983 in G\\366rlitz"},
           {62, 620, "", "Familienstand: "},
           {178, 620, "", "verheiratet, zwei Kinder"},
           {60, 595, "Berufst\\344tigkeit", ""},
           {62, 576, "", "07/2015 \\226 heute "},
           {178, 576, "Schichtleiter", ", S\\344chsische Glaswerke GmbH, Dresden"},
           {178, 562, "", "Leitung einer Schicht mit 22 Mitarbeitern, Planung der Wartung und "},
           {178, 549, "", "Einweisung neuer Kollegen an den Schmelz\\366fen"},
           {62, 532, "", "10/2009 \\226 06/2015 "},
           {178, 532, "Anlagenf\\374hrer", ", S\\344chsische Glaswerke GmbH, Dresden"},
           {62, 515, "", "02/2007 \\226 09/2009 "},
           {178, 515, "Industriemechaniker", ", Maschinenbau Lausitz KG, Bautzen"},
           {178, 501, "", "Montage von F\\366rderanlagen, auch im Ausland \\(Polen, Tschechien\\)"},
           {62, 484, "", "09/2006 \\226 01/2007 "},
           {178, 484, "", "Arbeit suchend"}})
    inhalt += " BT " + std::to_string(x) + " " + std::to_string(y) + " Td /F2 11 Tf (" + fett + ") Tj /F1 11 Tf (" +
              text + ") Tj ET";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  const Bytes neu =
      mit(pdf, "den Schmelz\u00f6fen", "den Schmelz\u00f6fen und Mitarbeit am neuen Schichtplan, seit 2020").pdf;
  EXPECT_GT(ort(pdf, "Anlagenf").unten - ort(neu, "Anlagenf").unten, 10);
  for (const auto& [jahre, stelle] : {std::pair("07/2015", "Schichtleiter"), std::pair("10/2009", "Anlagenf"),
                                      std::pair("02/2007", "Industrie"), std::pair("09/2006", "Arbeit")})
    EXPECT_NEAR(ort(neu, jahre).unten, ort(neu, stelle).unten, 3) << jahre;
}

// "Husum, den ____" became "Tönning, den", and its line stood below.
TEST(Seitenaufbau, DieLinieFuerDasDatumBleibtHinterDemOrt) {
  const Bytes pdf = seite({{40, 372, "Diese Vollmacht gilt auch nach dem Tod der Vollmachtgeberin. Sie ist"},
                           {40, 360, "nur wirksam, solange die Vertrauensperson die Urschrift besitzt und sie"},
                           {40, 348, "bei jedem Gesch\\344ft vorlegen kann."},
                           {40, 300, "Husum, den ____________"},
                           {200, 300, "____________________"},
                           {40, 260, "Flensburg, den __________"},
                           {200, 260, "____________________"}});
  EXPECT_NE(alle(mit(pdf, "Husum", "T\u00f6nning").pdf).find("T\u00f6nning, den ____"), std::string::npos);
  EXPECT_GT(ort(mit(pdf, "Husum", "T\u00f6nning").pdf, "nning").rechts, ort(pdf, "Husum").rechts);
}

// Spacing alone makes it wide: its page was read for ever.
TEST(Seitenaufbau, TextOhneGroesseHaeltNichtAuf) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 50 380 Td (Oben) Tj ET BT /F1 0 Tf 5 Tc 50 300 Td (Nichts) Tj ET "
                "BT /F1 10 Tf 0 Tc 50 200 Td (Unten) Tj ET",
                "/MediaBox [0 0 400 400]"}});
  EXPECT_GT(ort(pdf, "Oben").unten, ort(pdf, "Unten").oben);
}

// The last sentence of a page goes on in the next one, not in the footnote below it.
TEST(Seitenaufbau, FussnotenGehoerenZuKeinemSatz) {
  const std::string text =
      alle(seite({{40, 100, "Die Befragung zeigt, dass viele ihre Texte am Bildschirm lesen als auf"},
                  {40, 80, "1Vgl. M\\374ller 2019, S. 11."}},
                 "40 92.5 90 0.5 re f"));
  EXPECT_NE(text.find("auf|1Vgl."), std::string::npos) << text;
}

}  // namespace
}  // namespace ostrel
