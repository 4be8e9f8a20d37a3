/*
 * Tests tools that work on an open document: splitting and highlighting search terms, dividing a
 * file's size among its contents, and turning a text selection into line rectangles or a web
 * search. The pages come from raw content streams given to testPdf(), and tasks are run to their
 * end with abwarten().
 */
#include <gtest/gtest.h>

#include "data/dokument/auswahl_zeilen.h"
#include "data/dokument/begriffe.h"
#include "data/dokument/platzbedarf.h"
#include "data/dokument/test_dokument.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The words that are highlighted on a page with this text.
std::string gefunden(const std::string& text, const std::vector<std::string>& begriffe, bool ganzesWort) {
  // The text goes unescaped into a PDF string, so it must not contain a backslash or an unbalanced
  // round bracket.
  const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 700 Td (" + text + ") Tj ET"}}));
  std::string aus;
  for (const auto& [seite, neue] : abwarten(begriffeHervorheben(b->seiten(), begriffe, "", 0, ganzesWort)))
    for (const AnmerkungPtr& a : neue) aus += a->text + "|";
  return aus;
}

TEST(Werkzeuge, BegriffeFinden) {
  // Doubles are found regardless of case, even for "ü", and the first spelling stays. Blanks
  // inside a term do not split it.
  EXPECT_EQ(begriffeAus("Müller; müller,Meier\r\n\n MEIER \t Ab und zu"),
            (std::vector<std::string>{"Müller", "Meier", "Ab und zu"}));
  // A comma between digits separates 2023 from 2024 but leaves the amount 1.108,50 whole.
  EXPECT_EQ(begriffeAus("1.108,50, 2023,2024"), (std::vector<std::string>{"1.108,50", "2023", "2024"}));
  EXPECT_EQ(gefunden("Baum Bauer", {"Bau", "Baum"}, true), "Baum|");
  // "Baum" is marked once, by the longer term, although "Bau" fits there too. The second hit comes
  // from "Bauer".
  EXPECT_EQ(gefunden("Baum Bauer", {"Bau", "Baum"}, false), "Baum|Bau|");
  // Terms are taken literally, so "[A+B]" is no pattern, and the empty term finds nothing.
  EXPECT_EQ(gefunden("OEL oel Oele 5$ [a+b]", {"oel", "5$", "[A+B]", ""}, true), "OEL|oel|5$|[a+b]|");
  EXPECT_EQ(gefunden("Text", {}, false), "");
}

TEST(Werkzeuge, BegriffeHervorheben) {
  const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 700 Td (Konto und Vertrag) Tj 0 -20 Td (konto) Tj ET"},
                                    {""},
                                    {"BT /F1 12 Tf 50 700 Td (Kontonummer) Tj ET"}}));
  // "Kontonummer" is no whole-word hit, so only the first page has an entry, with one mark for
  // each of its two lines.
  const auto neue = abwarten(begriffeHervorheben(b->seiten(), {"konto"}, "Ada", 0xFFFFD600, true));
  ASSERT_EQ(neue.size(), 1U);
  ASSERT_EQ(neue.at(0).size(), 2U);
  const Anmerkung& a = *neue.at(0)[0];
  EXPECT_EQ(a.text + a.autor, "KontoAda");
  ASSERT_EQ(a.punkte.size(), 2U);
  // The word starts at x = 50, and its five letters at 12 points end before 90. The first point is
  // the upper one, as y grows upwards.
  EXPECT_NEAR(a.punkte[0].x, 50, 2);
  EXPECT_GT(a.punkte[0].y, a.punkte[1].y);
  EXPECT_LT(a.punkte[1].x, 90);
}

TEST(Werkzeuge, Platzbedarf) {
  // With one page the additional objects are numbered from 6, so 7 0 R is the annotation, second
  // in the list.
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 50 700 Td (Text) Tj ET", "/MediaBox [0 0 9 9] /Annots [7 0 R]"}},
                            {"<< /Type /XObject /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace "
                             "/DeviceGray /Length 1 >>\nstream\nx\nendstream",
                             "<< /Type /Annot /Subtype /Text /Rect [0 0 9 9] >>", "<< /Title (Kapitel) >>",
                             "<< /Type /Filespec /F (a) >>", "<< /Type /Metadata /Subtype /XML >>"});
  int64_t summe = 0;
  for (const auto& [was, bytes] : abwarten(platzbedarfImHintergrund(pdf))) {
    summe += bytes;
    EXPECT_GT(bytes, 20) << was;
  }
  // The parts must add up to the file size, so no byte is missed or counted twice.
  EXPECT_EQ(summe, int64_t(pdf.size()));
  // Nothing here is a complete object, so all 15 bytes fall to the last entry.
  EXPECT_EQ(platzbedarf(Bytes(std::string("1 0 obj 2 0 obj"))).back(),
            (std::pair<std::string, int64_t>("Sonstiges", 15)));

  // The values sit at the limits between units: 1536 / 1024 = 1.5 is rounded up to 2 KB, and one
  // byte below 1 MB still reads 1024 KB.
  const std::pair<int64_t, const char*> faelle[] = {{0, "0 Bytes"},     {1023, "1023 Bytes"}, {1024, "1 KB"},
                                                    {1536, "2 KB"},     {1048575, "1024 KB"}, {1048576, "1,0 MB"},
                                                    {2726298, "2,6 MB"}};
  // The decimal comma depends on the language, so it is set before the comparison.
  Sprache::einstellen("de");
  for (const auto& [bytes, text] : faelle) EXPECT_EQ(groesseText(bytes), text);
}

TEST(Werkzeuge, Textauswahl) {
  // One rectangle for each character; "c" lies 20 lower and so begins a second line.
  const SeitenZeichen z{u"ab c", {{0, 50, 5, 60}, {5, 50, 10, 60}, {10, 50, 15, 60}, {0, 30, 5, 40}}};
  // Limits outside the text are cut to it. "a" and "b" merge into one rectangle, which ends at 10
  // because the blank at the end of the line is not included.
  EXPECT_EQ(auswahlZeilen(z, -3, 99), (std::vector<PdfRechteck>{{0, 50, 10, 60}, {0, 30, 5, 40}}));
  EXPECT_TRUE(auswahlZeilen(z, 2, 3).empty());
  const std::string adresse = websucheAdresse(" Öl  &\nGas ");
  EXPECT_TRUE(adresse.starts_with("https://"));
  // Outer blanks are dropped, each run of white space becomes one plus sign, and "Ö" is written as
  // its two UTF-8 bytes.
  EXPECT_TRUE(adresse.ends_with("?q=%C3%96l+%26+Gas")) << adresse;
  // Letters beyond the 200th make no difference to the address.
  EXPECT_EQ(websucheAdresse(std::string(300, 'a')), websucheAdresse(std::string(200, 'a')));
}

}  // namespace
}  // namespace ostrel
