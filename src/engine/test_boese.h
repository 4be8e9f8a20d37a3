// Small files that harm a program which trusts them, and what tells whether they do.
#pragma once
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <utility>
#include <vector>

#include "engine/test_pdf.h"

namespace ostrel {

// Milliseconds that all threads of the program have waited for a processor, because others had them.
inline double gedraenge() {
  double ns = 0;
  for (const auto& faden : std::filesystem::directory_iterator("/proc/self/task")) {
    double gerechnet = 0, gewartet = 0;
    std::ifstream(faden.path() / "schedstat") >> gerechnet >> gewartet;
    ns += gewartet;
  }
  return ns / 1e6;
}

// How long something takes, in milliseconds, on a busy machine as on an idle one.
template <class F>
double msFuer(F&& f) {
  const double vorher = gedraenge();
  const auto anfang = std::chrono::steady_clock::now();
  f();
  const std::chrono::duration<double, std::milli> dauer = std::chrono::steady_clock::now() - anfang;
  return dauer.count() - std::max(0.0, gedraenge() - vorher);
}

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

// Three letters that stand for a thousand each.
inline Bytes textflut() {
  std::string viel;
  for (int i = 0; i < 1000; ++i) viel += "0061";
  return testPdf(
      {{"BT /F2 20 Tf 50 50 Td (aaa) Tj ET", "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 7 0 R >>",
       strom("begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <61> <" + viel +
             "> endbfchar endcmap")});
}

}  // namespace ostrel
