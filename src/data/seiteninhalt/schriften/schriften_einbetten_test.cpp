/*
 * Builds tiny PDFs in memory, has the engine's worker change their fonts, and checks the result.
 * In the first two tests a table of font dictionaries and texts goes through one helper, which
 * embeds on the worker and hands back the font object, and on request the written file. The first
 * test looks at that object alone, while the others also let pdffonts and pdftotext read the
 * written bytes, so a second reader confirms what the codes mean.
 */
#include "data/seiteninhalt/schriften/schriften_einbetten.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/test_hilfen.h"
#include "data/pdfium/schrift.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/schriften/test_schriften.h"
#include "engine/arbeiter.h"
#include "grund/datei.h"

namespace ostrel {
namespace {

// The font of a page that shows `text` in it, after embedding.
PdfWert eingebettet(const std::string& schrift, const std::string& text, Bytes* datei = nullptr) {
  // The text lands unescaped in a PDF string, so `\\344` in a table reaches the PDF as the octal
  // escape `\344`, one byte. A lone parenthesis would end the string early.
  const std::string inhalt = "BT /F1 24 Tf 20 40 Td (" + text + ") Tj ET";
  // The entries refer to each other by position: the fifth is the font, which the page names as `5
  // 0 R` and the end of this function fetches.
  PdfRoh roh(PdfBau()
                 .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                             "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 100] >>",
                             "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>",
                             "<< /Length " + std::to_string(inhalt.size()) + " >>\nstream\n" + inhalt + "\nendstream",
                             "<< /Type /Font " + schrift + " >>"})
                 .bytes());
  // The job holds `roh` by reference, so it has to be finished before the file is written or the
  // font read.
  abwarten(BackgroundWorker::compute([&] { schriftenEinbetten(roh); }));
  if (datei) *datei = roh.nachtragen();
  return roh.objekt(5);
}

bool hatDaten(const PdfWert& schrift) { return schrift.hat("/FontDescriptor"); }

TEST(SchriftenEinbetten, NurWasGleichBreitIst) {
  const MitStandardschriften schriften;
  // With `Widths [667 700]` code 65 (A) is 667 wide and code 66 (B) 700: "AB" fails on the B, "A"
  // alone passes. A width of 683.6 passes like 684, so fractions are tolerated. `Differences [65
  // /Euro /gibtesnicht]` makes A the Euro and B a glyph name that no font knows.
  const struct {
    const char *schrift, *text;
    bool passt;
  } faelle[] = {
      {"/Subtype /Type1 /BaseFont /Helvetica", "Hallo", true},
      {"/Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding", "\\344\\200", true},
      {"/Subtype /TrueType /BaseFont /Arial /FirstChar 65 /LastChar 66 /Widths [667 667]", "AB", true},
      {"/Subtype /TrueType /BaseFont /Arial /FirstChar 65 /LastChar 66 /Widths [667 700]", "AB", false},
      {"/Subtype /TrueType /BaseFont /Arial /FirstChar 65 /LastChar 66 /Widths [667 700]", "A", true},  // B is not used
      {"/Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [65 /Euro /gibtesnicht] >>", "A", true},
      {"/Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [65 /Euro /gibtesnicht] >>", "B", false},
      {"/Subtype /Type1 /BaseFont /Verdana /FirstChar 65 /LastChar 65 /Widths [684]", "A", true},
      {"/Subtype /Type1 /BaseFont /Verdana /FirstChar 65 /LastChar 65 /Widths [683.6]", "A", true},
      {"/Subtype /Type1 /BaseFont /Wingdings /FontDescriptor << /Flags 4 >>", "A", false},
  };
  for (const auto& f : faelle) {
    const PdfWert schrift = eingebettet(f.schrift, f.text);
    // The Wingdings case brings a descriptor written directly into its dictionary, so mere
    // presence proves nothing; one added by embedding is a reference.
    EXPECT_EQ(schrift["/FontDescriptor"].istVerweis(), f.passt) << f.schrift << " " << f.text;
  }
}

// Other programs read what the letters are: the codes must mean the same as before.
TEST(SchriftenEinbetten, AndereLesenDasselbe) {
  const MitStandardschriften schriften;
  // Differences count up from their number: 65, 66 and 67 become the three Cyrillic letters, so
  // "ABC" must read "Тжб". The tab has to come out as a blank, the return at the end as nothing.
  const struct {
    const char *schrift, *text, *lesbar;
  } faelle[] = {
      {"/Subtype /Type1 /BaseFont /Symbol", "abS\\242", "αβΣ′"},
      {"/Subtype /Type1 /BaseFont /ZapfDingbats", "4l\\244", "✔●❤"},
      {"/Subtype /Type1 /BaseFont /Times-Roman", "it's \\256", "it’s fi"},  // the standard encoding
      {"/Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding", "Summe\\t12\\r", "Summe 12"},
      {"/Subtype /TrueType /BaseFont /Arial /Encoding /WinAnsiEncoding /FirstChar 65 /LastChar 66 /Widths [667 667]",
       "ABBA\\tABBA", "ABBA ABBA"},
      {"/Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [65 /afii10036 /uni0436 /afii10066] >>", "ABC",
       "Тжб"},
  };
  for (const auto& f : faelle) {
    SCOPED_TRACE(f.schrift);
    Bytes datei;
    const PdfWert schrift = eingebettet(f.schrift, f.text, &datei);
    // Stops the whole test, as the tools' answers would say nothing about embedding without a
    // descriptor.
    ASSERT_TRUE(hatDaten(schrift));
    sauber(datei);
    EXPECT_NE(werkzeug("pdffonts FILE", datei).find("yes"), std::string::npos);
    const std::string text = werkzeug("pdftotext -enc UTF-8 FILE -", datei);
    // Only the first line counts, since pdftotext adds a line break and a form feed.
    EXPECT_EQ(text.substr(0, text.find('\n')), f.lesbar);
  }
}

// What is typed into a text in such a font, and its own one lacks.
TEST(SchriftenEinbetten, OpentypeInGeaendertenTexten) {
  const Bytes otf = dateiLesen("/usr/share/fonts/opentype/urw-base35/C059-Roman.otf");
  const Bytes pdf = PdfBau()
                        .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                                    "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 100] >>",
                                    "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << >> >>",
                                    "<< /Length 4 >>\nstream\nq Q \nendstream"})
                        .bytes();
  const Bytes neu = abwarten(BackgroundWorker::compute([&] {
    std::vector<std::string> hinweise;
    InhaltLauf lauf(pdf, hinweise);
    lauf.auflegen(0, 0, [&](FPDF_PAGE blatt) {
      Schrift schrift(lauf.blaetter(), otf, U"Żółw");
      // The page takes ownership of each inserted object, hence the release.
      for (ObjektGriff& o : schrift.zeile("Żółw", {}, 12).objekte) FPDFPage_InsertObject(blatt, o.release());
    });
    return lauf.fertig();
  }));
  sauber(neu);
  EXPECT_NE(werkzeug("pdffonts FILE", neu).find("CID Type 0C (OT)"), std::string::npos);
  // Lengths are in UTF-8 bytes: 7 for these four letters.
  EXPECT_EQ(werkzeug("pdftotext -enc UTF-8 FILE -", neu).substr(0, std::string("Żółw").size()), "Żółw");
}

}  // namespace
}  // namespace ostrel
