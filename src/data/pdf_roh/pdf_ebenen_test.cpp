/*
 * Checks the layer functions on small PDFs written as text: reading visibility under both base
 * states, assigning annotations and writing the groups, and leaving a file without layers
 * untouched. The writing test reads its result back through `nachtragen`, so it covers the saved
 * bytes.
 */
#include "data/pdf_roh/pdf_ebenen.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

Bytes pdf(const std::string& objekte) { return "%PDF-1.7\n" + objekte + "trailer << /Root 1 0 R >>\n"; }

// Four groups; two of them share a name, one has none.
std::string gruppen(const std::string& vorgabe) {
  return "1 0 obj << /Type /Catalog /OCProperties 2 0 R >> endobj\n"
         "2 0 obj << /OCGs [3 0 R 4 0 R 5 0 R 6 0 R 7 0 R] /D << " +
         vorgabe +
         " >> >> endobj\n"
         "3 0 obj << /Type /OCG /Name ( Plan ) >> endobj\n"
         "4 0 obj << /Type /OCG /Name <FEFF00DC> >> endobj\n"
         "5 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
         "6 0 obj << /Type /OCG /Name () >> endobj\n"
         "7 0 obj << /Type /OCG /Name /Plan2 >> endobj\n";
}

TEST(PdfEbenen, Lesen) {
  // Group 3 is hidden but 5 is not, so the layer "Plan" they share is visible. Group 7 drops out,
  // because its name is no string.
  EXPECT_EQ(ebenenAus(PdfDatei(pdf(gruppen("/OFF [3 0 R 4 0 R]")))),
            (Ebenen{{"Plan", true}, {"Ü", false}, {"Ebene", true}}));
  EXPECT_EQ(ebenenAus(PdfDatei(pdf(gruppen("/BaseState /OFF /ON [5 0 R]")))),
            (Ebenen{{"Plan", true}, {"Ü", false}, {"Ebene", false}}));
  EXPECT_TRUE(ebenenAus(PdfDatei(pdf("1 0 obj << >> endobj\n"))).empty());
  EXPECT_TRUE(ebenenAus(PdfDatei(std::string("kaputt"))).empty());
}

TEST(PdfEbenen, Schreiben) {
  PdfRoh roh(
      pdf("1 0 obj << /Type /Catalog >> endobj\n"
          "2 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
          "3 0 obj << /Subtype /Square /OC 2 0 R /OstrelEbene ( Notizen ) >> endobj\n"
          "4 0 obj << /Subtype /Square /OstrelEbene (Plan) >> endobj\n"));
  ebenenZuordnen(roh, {"Plan", "Leer "});
  ebenenSchreiben(roh, {{"Plan", false}, {"Notizen", true}, {"Leer", false}});

  const PdfDatei neu(roh.nachtragen());
  // "Leer" precedes "Notizen", as listed names get their groups before those that only annotations
  // mention.
  EXPECT_EQ(ebenenAus(neu), (Ebenen{{"Plan", false}, {"Leer", false}, {"Notizen", true}}));
  // The private key wins over the /OC that object 3 had.
  EXPECT_EQ(neu.wert(neu.objekt(3)["/OC"], "/Name").text(), "Notizen");
  EXPECT_EQ(neu.objekt(4)["/OC"].verweis(), 2);
}

TEST(PdfEbenen, OhneEbenenBleibtDieDatei) {
  PdfRoh roh(pdf("1 0 obj << /Type /Catalog >> endobj\n"));
  ebenenZuordnen(roh, {});
  ebenenSchreiben(roh, {});
  // Even a layer to write must not create an empty /OCProperties.
  ebenenSchreiben(roh, {{"Plan", true}});  // no groups in the file
  EXPECT_FALSE(roh.geaendert());
}

}  // namespace
}  // namespace ostrel
