// Measuring areas and bookmark styles, read from and written to small files.
#include "data/pdf_roh/dokument/pdf_messbereiche.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/dokument/pdf_lesezeichen_stile.h"

namespace ostrel {
namespace {

// Objects with the numbers 1, 2 …; the first is the catalog.
Bytes datei(const std::vector<std::string>& objekte) {
  // No cross-reference table is written, so reading depends on the objects being found by their
  // headers.
  std::string pdf = "%PDF-1.7\n";
  for (size_t i = 0; i < objekte.size(); ++i) pdf += std::to_string(i + 1) + " 0 obj " + objekte[i] + " endobj\n";
  return pdf + "trailer << /Root 1 0 R >>\n";
}

std::string fenster(const std::string& box, const std::string& einheit, const std::string& faktor,
                    const std::string& weiter = "") {
  return "<< /Type /Viewport /BBox [" + box + "] " + weiter + " /Measure << /X [<< /U (" + einheit + ") /C " + faktor +
         " >>] >> >>";
}

// The box stands at the parent, so it has to be inherited, and it starts at 100, so coordinates
// that were not shifted show up as wrong.
Bytes mitFenstern(const std::string& fenster) {
  return datei({"<< /Type /Catalog /Pages 2 0 R >>",
                "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [100 100 300 300] >>",
                "<< /Type /Page /Parent 2 0 R /VP [" + fenster + "] >>"});
}

TEST(PdfMessbereiche, ReadsWhatItUnderstands) {
  // Unit and factor would be understood here; the subtype alone makes it a map to be passed over.
  const std::string karte = "<< /BBox [0 0 9 9] /Measure << /Subtype /GEO /X [<< /U (m) /C 1 >>] >> >>";
  // Four viewports, of which two count: the map and the unknown unit fall out. 0.0352777778 m and
  // 3.52777778 cm per point are both 1:100.
  const PdfDatei d(mitFenstern(fenster("110 120 150 160", "m", "0.0352777778", "/Name (Plan)") + karte +
                               fenster("100 100 300 297", "cm", "3.52777778") + fenster("0 0 9 9", "Meilchen", "1")));
  const auto bereiche = messbereicheAus(d)[0];
  ASSERT_EQ(bereiche.size(), 2u);
  EXPECT_NEAR(bereiche[0].massstab, 100, 1e-6);
  EXPECT_EQ(bereiche[0].bereich, (PdfRechteck{10, 20, 50, 60}));
  EXPECT_EQ(bereiche[0].name, "Plan");
  EXPECT_NEAR(bereiche[1].massstab, 100, 1e-6);
  // It is 197 of 200 points high, which is close enough to the page to lose its rectangle.
  EXPECT_FALSE(bereiche[1].bereich);
}

TEST(PdfMessbereiche, WritesStandardViewportsAndKeepsForeignOnes) {
  const std::string karte = "<< /BBox [0 0 9 9] /Measure << /Subtype /GEO >> >>";
  PdfRoh roh(mitFenstern(karte + fenster("110 120 150 160", "m", "0.0352777778")));
  const Messbereiche gelesen = messbereicheAus(roh);
  messbereicheSchreiben(roh, gelesen);
  // The viewport in the file lacks entries that a new one would have, so only a comparison by
  // meaning leaves it alone.
  EXPECT_FALSE(roh.geaendert()) << "the same areas change nothing";

  // The old plan is not in the list and has to go; page 7 does not exist and is passed over. That
  // leaves the new whole page, the map and the new area, in this order.
  messbereicheSchreiben(roh, {{0, {{100, PdfRechteck{10, 20, 110, 220}, ""}, {50.5, {}, "Detail"}}}, {7, {}}});
  const PdfDatei neu(roh.nachtragen());
  const PdfWert vp = neu.objekt(3)["/VP"];
  ASSERT_EQ(vp.size(), 3u);
  EXPECT_EQ(vp[1], PdfWert::aus(karte)) << "the whole page comes first, or it would hide the map";
  EXPECT_EQ(
      pdfWertText(vp[2]),
      pdfWertText(PdfWert::aus("<< /Type /Viewport /BBox [110 120 210 320] /Measure << /Type /Measure /Subtype /RL "
                               "/R (1:100) /X [<< /Type /NumberFormat /U (m) /C 0.0352777778 /D 100 >>] "
                               "/D [<< /Type /NumberFormat /U (m) /C 1 /D 100 >>] "
                               "/A [<< /Type /NumberFormat /U (sq m) /C 1 /D 100 >>] >> >>")));
  const auto wieder = messbereicheAus(neu).at(0);
  // The factor is stored with ten decimals, so the scale comes back only nearly the same.
  EXPECT_NEAR(wieder[0].massstab, 50.5, 1e-5);
  EXPECT_EQ(wieder[0].name, "Detail");
  EXPECT_FALSE(wieder[0].bereich);

  PdfRoh leer(roh.nachtragen());
  messbereicheSchreiben(leer, {{0, {}}});
  // The empty list takes both scaled areas away, and the map is what remains.
  EXPECT_EQ(leer.objekt(3)["/VP"].size(), 1u);
}

// Two plans on a sheet that was cut to the right one: what is as large as the page, but beside it, says nothing.
TEST(PdfMessbereiche, OnlyWhatCoversThePageIsForThePage) {
  // The first viewport is 199 by 200 points, nearly the size of the page, but ends at 99 where the
  // page begins at 100.
  const PdfDatei d(
      mitFenstern(fenster("-100 100 99 300", "m", "0.176388889") + fenster("100 100 300 300", "m", "0.0352777778")));
  const auto bereiche = messbereicheAus(d)[0];
  ASSERT_EQ(bereiche.size(), 1u);
  EXPECT_NEAR(bereiche[0].massstab, 100, 1e-6);
}

TEST(PdfLesezeichenStile, ReadsTheTreeOnceAndInOrder) {
  // Object 5 leads back to 3, which must not be reported again. Its title is a number and counts
  // as none.
  const PdfDatei d(datei({
      "<< /Type /Catalog /Outlines 2 0 R >>",
      "<< /First 3 0 R >>",
      "<< /Title ( Eins ) /C [1 0.5 -2] /F 3 /Count -1 /First 4 0 R /Next 5 0 R >>",
      "<< /Title (Kind) /C [0 0 0] /F 2.9 >>",
      "<< /Title 7 /Next 3 0 R >>",
  }));
  // 0.5 becomes 0x80 and -2 is clamped to 0. The child is black, which reads as no colour, and its
  // 2.9 keeps only the bit for bold.
  const std::vector<LesezeichenStil> soll{
      {.farbe = 0xFFFF8000, .fett = true, .kursiv = true, .offen = false, .titel = "Eins"},
      {.fett = true, .titel = "Kind"},
      {}};
  std::vector<LesezeichenStil> stile;
  gliederungDurchlaufen(d, [&](const PdfWert& eintrag, int, int) { stile.push_back(lesezeichenStil(d, eintrag)); });
  EXPECT_EQ(stile, soll);
}

}  // namespace
}  // namespace ostrel
