/*
 * Checks that changes to a file's page tree keep its pages intact. The tests build small files,
 * change them through PdfRoh, and compare the page numbers and entries found afterwards. One
 * reorders, drops and adds pages in a tree with two branches, one rebuilds a tree that lists a
 * page twice, and one makes sure that objects a change does not concern stay as they were.
 */
#include "data/pdf_roh/datei/seitenbaum.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

// Pages 5 and 6 in one branch, 7 and 8 in another that is turned.
PdfBau zweiAeste() {
  // The branches pass on different things: 5 and 6 get a /CropBox 50 wide, 7 and 8 a turn by 90
  // degrees, and all four the root's /MediaBox 200 wide. A page that changes its branch without
  // taking these along therefore shows.
  const auto seite = [](int ast) { return "<< /Type /Page /Parent " + std::to_string(ast) + " 0 R >>"; };
  return PdfBau().abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                             "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 4 /MediaBox [0 0 200 100] >>",
                             "<< /Type /Pages /Parent 2 0 R /Kids [5 0 R 6 0 R] /Count 2 /CropBox [0 0 50 50] >>",
                             "<< /Type /Pages /Parent 2 0 R /Kids [7 0 R 8 0 R] /Count 2 /Rotate 90 >>", seite(3),
                             seite(3), seite(4), seite(4)});
}

TEST(Seitenbaum, SeitenBehaltenIhrErbe) {
  // Page 9 is the object that neu() adds behind the eight of the file.
  const std::vector<int> faelle[] = {{8, 7, 6, 5}, {5, 7, 8, 6}, {7}, {6, 5, 9, 7, 8}, {9}, {9, 5, 8}, {5, 6, 7, 8}};
  for (const std::vector<int>& folge : faelle) {
    SCOPED_TRACE(testing::PrintToString(folge));
    PdfRoh roh(zweiAeste().bytes());
    roh.neu(PdfWert::aus("<< /Type /Page /MediaBox [0 0 10 10] >>"));
    seitenfolgeSetzen(roh, folge);
    const PdfDatei neu(roh.schreiben());
    sauber(neu.bytes());
    const std::vector<PdfSeite> seiten = neu.seiten();
    ASSERT_EQ(seiten.size(), folge.size());
    EXPECT_EQ(neu.dict(neu.katalog()["/Pages"])["/Count"].ganz(), int64_t(folge.size()));
    for (size_t i = 0; i < seiten.size(); ++i) {
      const PdfSeite& s = seiten[i];
      EXPECT_EQ(s.nummer, folge[i]);
      // Page 9 must show its own width of 10: below branch 3 it would otherwise inherit the
      // /CropBox and show 50.
      const int breite = s.nummer == 9 ? 10 : s.nummer < 7 ? 50 : 200;
      const PdfWert& box = s.dict.hat("/CropBox") ? s.dict["/CropBox"] : s.dict["/MediaBox"];
      EXPECT_EQ(box[2].zahl(0), breite);
      EXPECT_EQ(s.dict["/Rotate"].ganz(0), s.nummer == 7 || s.nummer == 8 ? 90 : 0);
    }
  }
}

// Scripts that add a page twice write such files: other programs show both.
TEST(Seitenbaum, EineSeiteKannMehrmalsKommen) {
  PdfRoh roh(PdfBau()
                 .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                             "<< /Type /Pages /Kids [3 0 R 3 0 R 4 0 R 2 0 R] /Count 3 /MediaBox [0 0 9 9] >>",
                             "<< /Type /Page /Parent 2 0 R >>", "<< /Type /Page /Parent 2 0 R /Rotate 90 >>"})
                 .bytes());
  // The fourth kid is the root itself and must neither add pages nor lead the reader round in
  // circles.
  EXPECT_EQ(roh.seitenNummern(), (std::vector<int>{3, 3, 4}));
  seitenbaumErneuern(roh);
  const std::vector<int> seiten = roh.seitenNummern();
  ASSERT_EQ(seiten.size(), 3u);
  EXPECT_TRUE(seitenEindeutig(seiten));
  // The second entry is now an object with its own number but the same content as 3.
  EXPECT_EQ(roh.objekt(seiten[1]), roh.objekt(3));
}

TEST(Seitenbaum, WasBleibtWirdNichtAngeruehrt) {
  PdfRoh roh(zweiAeste().bytes());
  // Page 7 leaves branch 4, so the counts there and in the root change. Neither of the two is
  // compared.
  seitenfolgeSetzen(roh, {5, 6, 8});
  for (const int n : {3, 5, 6, 8}) EXPECT_EQ(roh.objekt(n), roh.datei().objekt(n)) << n;
}

}  // namespace
}  // namespace ostrel
