/*
 * Builds two small PDF files as text, each with two pages and two layers, and brings the pages of
 * one into the other. It then checks which layer objects the new pages name and that a layer
 * unknown to the target joins its list.
 */
#include "data/pdf_roh/seiten/seiten_einfuegen.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/dokument/pdf_ebenen.h"

namespace ostrel {
namespace {

// `objekte` has to bring the pages 3 and 4, which the page tree names; `gruppen` and `aus` are
// lists of references.
PdfDatei datei(const std::string& gruppen, const std::string& aus, const std::string& objekte) {
  return PdfDatei("%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [" + gruppen +
                  "] /D << /OFF [" + aus +
                  "] >> >> >> endobj\n2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >>" + " endobj\n" + objekte +
                  "trailer << /Root 1 0 R >>\n");
}
std::string seite(const std::string& nummer, const std::string& ebene) {
  return nummer + " 0 obj << /Type /Page /Parent 2 0 R /Resources << /Properties << /X " + ebene +
         " 0 R >> >> >> endobj\n";
}

// Two layers share a name: the hidden one of the new file is the hidden one here.
TEST(SeitenEinfuegen, SeitenFindenIhreEbenenWieder) {
  PdfRoh roh(datei("7 0 R 8 0 R", "8 0 R",
                   seite("3", "7") + seite("4", "8") +
                       "7 0 obj << /Type /OCG /Name (Plan) >> endobj\n8 0 obj << /Type /OCG /Name (Plan) >> endobj\n")
                 .bytes());
  // Layer 5 is hidden and called Plan, so it has to become 8, not the visible 7. Nothing matches
  // 6, so it comes third.
  const PdfDatei neu = datei("5 0 R 6 0 R", "5 0 R 6 0 R",
                             seite("3", "5") + seite("4", "6") +
                                 "5 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
                                 "6 0 obj << /Type /OCG /Name (Fremd) >> endobj\n");
  const int a = roh.neu(), b = roh.neu();
  seitenEinfuegen(roh, neu, {{.nummer = a}, {.nummer = b}});
  EXPECT_EQ(roh.objekt(a)["/Resources"]["/Properties"]["/X"].verweis(), 8);
  const PdfWert gruppen = roh.dict(roh.katalog()["/OCProperties"])["/OCGs"];
  ASSERT_EQ(gruppen.size(), 3u);
  EXPECT_EQ(roh.dict(gruppen[2])["/Name"].text(), "Fremd");
  EXPECT_EQ(roh.objekt(b)["/Resources"]["/Properties"]["/X"].verweis(), gruppen[2].verweis());
}

}  // namespace
}  // namespace ostrel
