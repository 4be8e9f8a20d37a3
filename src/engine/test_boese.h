// Small files that harm a program which trusts them.
#pragma once
#include <utility>
#include <vector>

#include "engine/test_pdf.h"

namespace ostrel {

// What PDFium does with these: it eats all memory, ends by endless recursion, goes round in circles, draws for minutes.
inline std::vector<std::pair<const char*, Bytes>> boeseDateien() {
  const Testseite text{"BT /F1 12 Tf 20 20 Td (A) Tj ET"};
  return {
      {"a form that draws itself",
       testPdf({{"/X Do", "/MediaBox [0 0 300 400] /Resources << /XObject << /X 6 0 R >> >>"}},
               {strom("/X Do /X Do",
                      "/Type /XObject /Subtype /Form /BBox [0 0 9 9] "
                      "/Resources << /XObject << /X 6 0 R >> >>")})},
      {"page labels that name themselves", testPdf({text}, {"<< /Kids [6 0 R] >>"}, "/PageLabels 6 0 R")},
      {"a page tree that is its own parent",
       pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                       "<< /Type /Page /Parent 4 0 R >>", "<< /Parent 4 0 R /Kids [3 0 R] >>"})},
      {"a very fine pattern", testPdf({{"/Pattern cs /P scn 0 0 300 400 re f",
                                        "/MediaBox [0 0 300 400] /Resources << /Pattern << /P 6 0 R >> >>"}},
                                      {strom("0 0 1 1 re f",
                                             "/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 1 1] "
                                             "/XStep 0.00001 /YStep 0.00001 /Resources << >>")})},
  };
}

}  // namespace ostrel
