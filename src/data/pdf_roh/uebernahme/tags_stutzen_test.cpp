#include "data/pdf_roh/uebernahme/tags_stutzen.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {

// Pages go with their tags. A file without any must not go on saying that it has some.
TEST(TagsStutzen, TagsGehenMitDenSeiten) {
  const auto danach = [](const std::unordered_set<int>& weg) {
    PdfRoh roh(PdfBau()
                   .abschnitt({"<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 5 0 R /MarkInfo << /Marked true >> >>",
                               "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >>", "<< /Type /Page /Parent 2 0 R >>",
                               "<< /Type /Page /Parent 2 0 R >>", "<< /Type /StructTreeRoot /K [6 0 R] >>",
                               "<< /S /P /P 5 0 R /Pg 3 0 R /K [0 1] >>"})
                   .bytes());
    tagsStutzen(roh, weg);
    return std::pair(roh.katalog().hat("/StructTreeRoot"), roh.katalog().hat("/MarkInfo"));
  };
  EXPECT_EQ(danach({4}), std::pair(true, true));
  EXPECT_EQ(danach({3}), std::pair(false, false));
}

TEST(TagsStutzen, DerElternbaumVergisstWasWegIst) {
  PdfRoh roh(PdfBau()
                 .abschnitt({"<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 5 0 R >>",
                             "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >>", "<< /Type /Page /Parent 2 0 R >>",
                             "<< /Type /Page /Parent 2 0 R >>",
                             "<< /Type /StructTreeRoot /K [6 0 R 7 0 R] /ParentTree << /Nums [0 [6 0 R] 1 [7 0 R] 2 7 "
                             "0 R] >> >>",
                             "<< /S /P /P 5 0 R /Pg 3 0 R /K 0 >>", "<< /S /P /P 5 0 R /Pg 4 0 R /K 0 >>"})
                 .bytes());
  tagsStutzen(roh, {4});
  EXPECT_EQ(roh.objekt(5)["/ParentTree"]["/Nums"], PdfWert::aus("[0 [6 0 R]]"));
}

}  // namespace ostrel
