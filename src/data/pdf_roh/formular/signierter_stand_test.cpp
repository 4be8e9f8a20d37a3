/*
 * Checks that zeichnetDasselbe notices changes behind a page whose own content stream stays the
 * same. The page draws the form /X, which shows a price in the font /F. Each case appends one
 * change to the same file and compares the result with the state before.
 */
#include "data/pdf_roh/formular/signierter_stand.h"

#include <functional>
#include <string>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

// A price may stand in a form, or a font may draw another one: the page's own content then stays as it was.
TEST(SignierterStand, WasDieSeitenZeichnen) {
  // Object numbers, which follow the order of the objects below.
  constexpr int SEITE = 3, FORM = 5, SCHRIFT = 6;
  const Bytes vorher =
      PdfBau()
          .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] "
                      "/Resources << /XObject << /X 5 0 R >> >> >>",
                      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>", "<< /Length 5 >>\nstream\n/X Do\nendstream",
                      "<< /Type /XObject /Subtype /Form /BBox [0 0 90 20] /Resources << /Font << /F 6 0 R >> >> "
                      "/Length 28 >>\nstream\nBT /F 12 Tf (100 Euro) Tj ET\nendstream",
                      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"})
          .bytes();
  const PdfDatei damals(vorher);
  const auto mit = [&](int objekt, const char* schluessel, PdfWert wert) {
    PdfRoh roh(vorher);
    roh.setzen(objekt, schluessel, std::move(wert));
    return zeichnetDasselbe(damals, PdfDatei(roh.nachtragen()));
  };
  const auto mitText = [&](const std::string& text) {
    PdfRoh roh(vorher);
    roh.setzen(FORM, PdfWert::strom(damals.objekt(FORM).stromDict(), Bytes(text)));
    return zeichnetDasselbe(damals, PdfDatei(roh.nachtragen()));
  };
  // The new copy lies elsewhere in the file, so its data are really compared.
  EXPECT_TRUE(mitText("BT /F 12 Tf (100 Euro) Tj ET"));  // written once more
  EXPECT_FALSE(mitText("BT /F 12 Tf (900 Euro) Tj ET"));
  // The page had no /Rotate, which equals 0.
  EXPECT_TRUE(mit(SEITE, "/Rotate", 0));
  // The same area as the /MediaBox that the page inherits, which was its visible part before.
  EXPECT_TRUE(mit(SEITE, "/CropBox", PdfWert::aus("[0 0 300.0 400.0]")));
  EXPECT_FALSE(mit(SEITE, "/CropBox", PdfWert::aus("[0 0 300 200]")));
  EXPECT_FALSE(mit(FORM, "/BBox", PdfWert::aus("[0 0 20 20]")));
  // Reached through the resources of the page and then those of the form.
  EXPECT_FALSE(mit(SCHRIFT, "/BaseFont", PdfWert::name("/Symbol")));
}

}  // namespace
}  // namespace ostrel
