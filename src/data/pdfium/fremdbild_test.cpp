/*
 * Tests the appearances drawn for annotations that bring none, in two ways. Some tests build a
 * one-page file, run fremdbilderErgaenzen on its raw objects and look at the operators, the flags
 * or whether anything changed. The others open the file as a document, read its annotations with
 * anmerkungenEinlesen, render the page and probe its pixels. Page and picture both measure 200 by
 * 200, so one unit is one pixel.
 */
#include "data/pdfium/fremdbild.h"

#include <gtest/gtest.h>

#include "data/pdfium/anmerkungen_lesen.h"
#include "data/pdfium/test_schreiben.h"
#include "engine/seite.h"

namespace ostrel {
namespace {

// The annotation lands in object 6, the number that /Annots names and that the tests look up
// again. /F 4 stands in front, so a case with an /F of its own gives the key twice and relies on
// the later one being read.
Bytes seiteMit(const std::string& annotation) {
  return testPdf({{"", "/MediaBox [0 0 200 200] /Annots [6 0 R]"}}, {"<< /Type /Annot /F 4 " + annotation + " >>"});
}

TEST(Fremdbild, ZeichnetWasDieDateiSagt) {
  // Each case pairs the entries of an annotation with pieces that its content must hold. For the
  // square, /RD takes 10 off each side of 100, leaving 80; half of the line width 2 comes off each
  // side again, hence 11 11 78 78. With /LL 20 the line moves from y 10 to y 30, and a leader
  // joins the two heights. The squiggly line is so wide that one straight stroke is expected
  // instead of waves.
  const std::pair<std::string, std::vector<std::string>> faelle[] = {
      {"/Subtype /Line /Rect [0 0 100 20] /L [10 10 90 10] /C [1 0 0] /BS << /W 4 /S /D /D [6 3] >> /LE [/None "
       "/Square]",
       {"1 0 0 RG 4 w [6 3 ] 0 d", "10 10 m 90 10 l S", "[] 0 d", " s "}},
      {"/Subtype /Line /Rect [0 0 100 20] /L [10 10 90 10] /IC [0 1 0] /LE [/Circle /None]", {"0 1 0 rg", " b "}},
      {"/Subtype /Line /Rect [0 0 100 40] /L [10 10 90 10] /LL 20 /Cap true /CO [0 0] /Contents (3 m)",
       {"10 10 m 10 30", "10 30 m", "(3 m) Tj"}},
      {"/Subtype /Polygon /Rect [0 0 100 100] /Vertices [10 10 90 10 50 90] /BE << /S /C /I 1 >>", {" c "}},
      {"/Subtype /Square /Rect [0 0 100 100] /RD [10 10 10 10] /BS << /W 2 >>", {"11 11 78 78 re"}},
      {"/Subtype /FreeText /Rect [10 10 90 90] /DA (0 0 1 rg /Helv 10 Tf) /Contents (Eine lange Zeile bricht um)",
       {"0 0 1 rg", "(Eine lange Zeile) Tj", "(bricht um) Tj"}},
      {"/Subtype /FreeText /Rect [10 10 190 90] /DS (font: bold 20pt Arial;color:#ff0000) /DA () /Contents (Fett)",
       {"1 0 0 rg", "20 Tf"}},
      {"/Subtype /FreeText /Rect [10 10 190 90] /DA (/Helv 12 Tf) /Contents <FEFF041C04380440>",
       {"/U0 12 Tf", "] TJ"}},  // Мир, in a font that goes along
      {"/Subtype /Stamp /Rect [10 10 190 60] /Name /NotApproved", {"(NOT APPROVED) Tj"}},
      {"/Subtype /Squiggly /Rect [0 0 100000000 20] /C [1 0 0]", {"1 0 0 RG", "0 1 m 100000000 1 l S"}},
  };
  for (const auto& [annotation, erwartet] : faelle) {
    SCOPED_TRACE(annotation);
    PdfRoh roh(seiteMit(annotation));
    fremdbilderErgaenzen(roh);
    const auto inhalt = roh.stromDaten(roh.dict(roh.objekt(6)["/AP"])["/N"]);
    ASSERT_TRUE(inhalt);
    // Each piece is searched for on its own, so their order in the content is not tested.
    for (const std::string& teil : erwartet)
      EXPECT_NE(inhalt->text().find(teil), std::string_view::npos) << teil << "\n" << inhalt->text();
  }
}

// The words of a long line stand beside each other.
TEST(Fremdbild, SetztAndereSchriftenInDieBreite) {
  const auto dokument = abwarten(PdfDocument::openData(
      seiteMit("/Subtype /FreeText /Rect [0 0 200 40] /DA (/Helv 12 Tf) /Contents "
               "<FEFF0141014101410141002001410141014101410020014101410141014100200141014101410141>")));
  abwarten(anmerkungenEinlesen(dokument));
  const auto bild = abwarten(dokument->pages()[0]->render(
      {.fullWidth = 200, .fullHeight = 200, .annotationRenderingMode = PdfAnnotationRenderingMode::annotation}));
  ASSERT_TRUE(bild);
  const auto tinte = [&](int von, int bis) {
    int n = 0;
    // The box is 40 high at the foot of the page, which makes rows 160 to 199 of the picture;
    // three rows at either edge are left out.
    for (int y = 163; y < 197; ++y)
      for (int x = von; x < bis; ++x) n += bild->pixels[size_t(y) * bild->stride() + size_t(x) * 4] < 128;
    return n;
  };
  // Letters lying on top of each other would leave the strips further right without ink.
  for (const int x : {10, 50, 80}) EXPECT_GT(tinte(x, x + 30), 20) << x;
}

// What nobody sees, and what the engine draws well, stays as it is: such a file is not copied to be drawn.
TEST(Fremdbild, LaesstAnderesInRuhe) {
  // An empty /AP already counts as an appearance, and /F 30 already holds the hidden bit 2, so
  // neither case leaves anything to change. Coordinates of 9999999999 must lead to no drawing at
  // all.
  for (const char* annotation : {"/Subtype /Square /Rect [0 0 100 100]", "/Subtype /Text /F 2 /Rect [0 0 20 20]",
                                 "/Subtype /Text /IRT 6 0 R /F 30 /Rect [0 0 20 20]",
                                 "/Subtype /Line /AP << >> /L [0 0 9 9]", "/Subtype /Line /Rect [0 0 9 9]",
                                 "/Subtype /Polygon /Rect [0 0 9 9] /Vertices [0 0 9999999999 0 0 9] /BE << /S /C >>",
                                 "/Subtype /FreeText /Rect [0 0 9999999999 9] /Contents (a) /DA (/Helv 1 Tf)"}) {
    PdfRoh roh(seiteMit(annotation));
    fremdbilderErgaenzen(roh);
    EXPECT_FALSE(roh.geaendert()) << annotation;
  }
}

// They would lie on the text as notes of their own.
TEST(Fremdbild, AntwortenSindNichtZuSehen) {
  // 28 is 4 + 8 + 16; hiding adds the bit 2 and gives 30. The annotation answers itself here,
  // which is enough to make it an answer.
  PdfRoh roh(seiteMit("/Subtype /Text /IRT 6 0 R /F 28 /Rect [0 0 20 20]"));
  fremdbilderErgaenzen(roh);
  const PdfWert a = roh.dict(roh.array(roh.seiten()[0].dict["/Annots"])[0]);
  EXPECT_EQ(a["/F"].ganz(0), 30);
}

TEST(Fremdbild, StehtAufDemBildschirm) {
  // A line at y 100 with width 20 covers rows 90 to 110. Rows 92 and 108 lie just inside, 85 and
  // 115 clearly outside, so smoothed edges do not matter.
  const auto dokument = abwarten(PdfDocument::openData(
      seiteMit("/Subtype /Line /Rect [0 90 200 110] /L [0 100 200 100] /C [1 0 0] /BS << /W 20 >>")));
  abwarten(anmerkungenEinlesen(dokument));
  const auto bild = abwarten(dokument->pages()[0]->render(
      {.fullWidth = 200, .fullHeight = 200, .annotationRenderingMode = PdfAnnotationRenderingMode::annotation}));
  ASSERT_TRUE(bild);
  const auto rot = [&](int y) { return bild->pixels[size_t(y * 200 + 100) * 4] < 50; };  // by its blue
  EXPECT_TRUE(rot(92) && rot(108));
  EXPECT_FALSE(rot(85) || rot(115));
}

// A value without a picture stands there as in flattened copies: PDFium would fill the field with it.
TEST(Fremdbild, ValuesOfFieldsAreSeenAsTheyAreTyped) {
  const auto dokument = abwarten(PdfDocument::openData(testPdf(
      {{"", "/MediaBox [0 0 200 200] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /V (XX) /DA (/Helv 0 Tf 0 g) /Rect [0 0 200 100] >>"},
      "/AcroForm << /Fields [6 0 R] /DR << /Font << /Helv 3 0 R >> >> >>")));
  abwarten(anmerkungenEinlesen(dokument));
  const auto bild = abwarten(
      dokument->pages()[0]->render({.fullWidth = 200,
                                    .fullHeight = 200,
                                    .annotationRenderingMode = PdfAnnotationRenderingMode::annotationAndForms}));
  ASSERT_TRUE(bild);
  int links = 0, rechts = 0;
  // The field fills the lower half of the page, rows 100 to 199. Size 0 in /DA lets the viewer
  // choose the size; at the size of typed text both letters fit into the first 30 columns, while
  // letters fitted to the field would reach beyond.
  for (int y = 100; y < 200; ++y)
    for (int x = 0; x < 200; ++x)
      (x < 30 ? links : rechts) += bild->pixels[size_t(y) * bild->stride() + size_t(x) * 4] < 128;
  EXPECT_GT(links, 10);
  EXPECT_EQ(rechts, 0);
}

}  // namespace
}  // namespace ostrel
