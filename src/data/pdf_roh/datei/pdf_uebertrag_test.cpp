#include "data/pdf_roh/datei/pdf_uebertrag.h"

#include <gtest/gtest.h>

namespace ostrel {

// The glyphs of a font can have the names of the keys by which tags and fields are known.
TEST(PdfUebertrag, GlyphenSindKeineTags) {
  const PdfDatei quelle(
      Bytes(std::string("%PDF-1.7\n1 0 obj << /Type /Catalog >> endobj\n"
                        "2 0 obj << /Type /Font /Subtype /Type3 /CharProcs 3 0 R /StructParent 5 0 R >> endobj\n"
                        "3 0 obj << /S 4 0 R /P 4 0 R /FT 4 0 R >> endobj\n4 0 obj (Glyphe) endobj\n"
                        "5 0 obj << /S /P /P 6 0 R >> endobj\n6 0 obj << /Type /StructTreeRoot >> endobj\n"
                        "trailer << /Root 1 0 R >>\n")));
  PdfRoh ziel(Bytes(std::string("%PDF-1.7\n1 0 obj << /Type /Catalog >> endobj\ntrailer << /Root 1 0 R >>\n")));
  const PdfWert schrift = ziel.dict(PdfUebertrag(ziel, quelle).kopie(PdfWert::verweis(2)));
  EXPECT_EQ(ziel.wert(ziel.dict(schrift["/CharProcs"]), "/S").text(), "Glyphe");
  EXPECT_FALSE(schrift.hat("/StructParent")) << "a tag of the other file";
}

}  // namespace ostrel
