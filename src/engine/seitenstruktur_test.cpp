#include "engine/seitenstruktur.h"

#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/pdfium_griffe.h"
#include "engine/test_pdf.h"

namespace ostrel {

namespace {

// Each text object with where the file says that it stands: "paragraph/table.row.column".
std::vector<std::string> gelesen(const Bytes& datei) {
  const DokumentGriff dokument = dokumentOeffnen(datei);
  const SeitenGriff seite(FPDF_LoadPage(dokument.get(), 0));
  const Seitenstruktur struktur(seite.get());
  std::map<int, int> namen;  // paragraphs in the order in which they come
  std::vector<std::string> alle;
  for (int i = 0; i < FPDFPage_CountObjects(seite.get()); ++i) {
    const FPDF_PAGEOBJECT objekt = FPDFPage_GetObject(seite.get(), i);
    const Seitenstruktur::Ort* ort = struktur.von(objekt);
    if (!ort || !ort->benannt) {
      alle.emplace_back("-");
      continue;
    }
    const int absatz = namen.emplace(ort->absatz, int(namen.size())).first->second;
    alle.push_back(std::to_string(absatz) +
                   (ort->tabelle < 0 ? "" : "/" + std::to_string(ort->reihe) + "." + std::to_string(ort->spalte)));
  }
  return alle;
}

std::vector<std::string> orte(const Bytes& datei) {
  return abwarten(BackgroundWorker::compute([&] { return gelesen(datei); }));
}

std::string markiert(int texte) {
  std::string inhalt;
  for (int i = 0; i < texte; ++i)
    inhalt += "/P << /MCID " + std::to_string(i) + " >> BDC BT /F1 12 Tf 50 " + std::to_string(700 - 14 * i) +
              " Td (Text) Tj ET EMC ";
  return inhalt + "BT /F1 12 Tf 50 50 Td (ohne) Tj ET";
}

std::string element(const std::string& art, int eltern, const std::string& kinder) {
  return "<< /Type /StructElem /S /" + art + " /P " + std::to_string(eltern) + " 0 R /Pg 4 0 R /K [" + kinder + "] >>";
}

}  // namespace

// A span belongs to its paragraph, the sign of a list to its entry; cells know their row and column, also behind an
// empty one; what has no mark has no place.
TEST(Seitenstruktur, AbsaetzeUndZellenStehenInDerDatei) {
  const std::vector<std::string> baum{
      "<< /Type /StructTreeRoot /K 7 0 R /ParentTree << /Nums [0 [8 0 R 9 0 R 14 0 R 16 0 R 17 0 R]] >> >>",
      element("Document", 6, "8 0 R 10 0 R 15 0 R"),
      element("P", 7, "0 9 0 R"),
      element("Span", 8, "1"),
      element("Table", 7, "11 0 R"),
      element("TR", 10, "5 12 0 R 13 0 R"),  // the first one is the colour of the row
      element("TD", 11, ""),
      element("TD", 11, "14 0 R"),
      element("P", 13, "2"),
      element("LI", 7, "16 0 R 17 0 R"),
      element("Lbl", 15, "3"),
      element("LBody", 15, "4")};
  const Testseite seite{markiert(5), "/MediaBox [0 0 612 792] /StructParents 0"};
  EXPECT_EQ(orte(testPdf({seite}, baum, "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>")),
            (std::vector<std::string>{"0", "0", "1/0.1", "2", "2", "-"}));
  EXPECT_EQ(orte(testPdf({seite})), std::vector<std::string>(6, "-"));
}

// Browsers mark each word of a table or an address alike: that says nothing of paragraphs.
TEST(Seitenstruktur, GruppenSindKeineAbsaetze) {
  const std::vector<std::string> baum{"<< /Type /StructTreeRoot /K 7 0 R /ParentTree << /Nums [0 [8 0 R 9 0 R]] >> >>",
                                      element("Document", 6, "8 0 R 9 0 R"), element("NonStruct", 7, "0"),
                                      element("Div", 7, "1")};
  const Testseite seite{markiert(2), "/MediaBox [0 0 612 792] /StructParents 0"};
  EXPECT_EQ(orte(testPdf({seite}, baum, "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>")),
            std::vector<std::string>(3, "-"));
}

}  // namespace ostrel
