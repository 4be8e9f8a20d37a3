/*
 * Tests exchange lines of text on a one-page PDF and read the result back with pdftotext. zeile()
 * looks a line up as the page has it and turns its rectangle and untrimmed text into a change;
 * geaendert() applies a list of such changes to page 0.
 */
#include "data/pdfium/seiten_inhalt.h"
#include "data/pdfium/seitentexte_lesen.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/text.h"

namespace ostrel {
namespace {

InhaltErgebnis geaendert(const Bytes& pdf, std::vector<TextAenderung> aenderungen) {
  return abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, std::move(aenderungen)}}}));
}

std::vector<TextZeile> zeilen(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return abwarten(textZeilenLesen(dokument->pages()[0]));
}

// The change that replaces the line with this text.
TextAenderung zeile(const Bytes& pdf, const std::string& alt, const std::string& neu) {
  for (const TextZeile& z : zeilen(pdf))
    if (getrimmt(z.text) == alt) return {.rechteck = z.rechteck, .alt = z.text, .neu = neu};
  ADD_FAILURE() << alt << " is not on the page";
  return {};
}

std::string text(const Bytes& pdf) { return ausgabe("pdftotext -layout {} -", pdf); }

// "Ihre Rechnung " and "ist bezahlt." are painted apart but form one line. "Vielen Dank!" shares
// their text object, so changing it must leave them as they are.
const std::string BRIEF =
    "BT /F1 12 Tf 40 250 Td (Sehr geehrte Frau Meier,) Tj ET "
    "0.1 0.9 0.8 0 k BT /F1 12 Tf 40 200 Td (Ihre Rechnung ) Tj (ist bezahlt.) Tj 0 -15 Td (Vielen Dank!) Tj ET";

TEST(TexteAendern, Schriften) {
  const Bytes pdf = testPdf({{BRIEF, "/MediaBox [0 0 300 300]"}});
  for (const std::string neu : {"Schöne Grüße – 5 €", "İstanbul’da ğüşıöç", "Ελληνικά γράμματα", "Русский текст"}) {
    SCOPED_TRACE(neu);
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Vielen Dank!", neu)});
    // The message is built only when the check fails, so hinweise[0] is not touched while the list
    // is empty.
    EXPECT_TRUE(e.hinweise.empty()) << e.hinweise[0];
    ausgabe("qpdf --check {}", e.pdf);
    EXPECT_NE(text(e.pdf).find(neu), std::string::npos) << text(e.pdf);
    EXPECT_EQ(text(e.pdf).find("Vielen"), std::string::npos);
    EXPECT_NE(text(e.pdf).find("Ihre Rechnung ist bezahlt."), std::string::npos);
  }
}

TEST(TexteAendern, NacheinanderUndNichtGefunden) {
  const Bytes pdf = testPdf({{BRIEF, "/MediaBox [0 0 300 300]"}});
  // zweite keeps the rectangle of erste but looks for the text that erste leaves there, so it is
  // found only if changes take effect in list order. fremde matches nothing and must give the
  // single hint.
  TextAenderung erste = zeile(pdf, "Vielen Dank!", "Besten Dank!"), zweite = erste, fremde = erste;
  zweite.alt = "Besten Dank!";
  zweite.neu = "Herzlichen Dank!";
  fremde.alt = fremde.neu = "gibt es nicht";
  const InhaltErgebnis e = geaendert(pdf, {erste, fremde, zweite, zeile(pdf, "Sehr geehrte Frau Meier,", "")});
  EXPECT_NE(text(e.pdf).find("Herzlichen Dank!"), std::string::npos) << text(e.pdf);
  EXPECT_EQ(text(e.pdf).find("Meier"), std::string::npos);
  ASSERT_EQ(e.hinweise.size(), 1U);
  EXPECT_NE(e.hinweise[0].find("gibt es nicht"), std::string::npos);
}

}  // namespace
}  // namespace ostrel
