/*
 * Checks that a file without CMYK comes back as it was, and that one with `k` gets an ICC profile
 * whose table holds plausible colours.
 */
#include "data/seiteninhalt/farben/druckfarben.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/test_hilfen.h"
#include "engine/test_pdf.h"

namespace ostrel {
namespace {

TEST(Druckfarben, BekommenEinProfil) {
  const std::string box = "/MediaBox [0 0 20 20] ";
  const Bytes ohne = testPdf({{"1 0 0 rg 0 0 20 20 re f", box}});
  EXPECT_EQ(abwarten(druckfarbenFestlegen(ohne)).data(), ohne.data());

  const Bytes pdf = abwarten(druckfarbenFestlegen(testPdf({{"1 0 0 0 k 0 0 20 20 re f", box}})));
  sauber(pdf);
  const PdfDatei datei(pdf);
  const PdfWert raum =
      datei.array(datei.dict(datei.dict(datei.seiten()[0].dict["/Resources"])["/ColorSpace"])["/DefaultCMYK"]);
  ASSERT_TRUE(raum[0].istName("/ICCBased"));
  const std::string profil(datei.stromDaten(raum[1])->text());
  // Bytes 12 to 23 of an ICC header name the device class, the colour space and the connection
  // space.
  EXPECT_EQ(profil.substr(12, 12), "scnrCMYKLab ");

  // Cyan, as the profile has it: more blue than red, whatever the engine makes of it exactly.
  const size_t tafel = profil.find("mft1") + 48 + 4 * 256;
  // Three bytes an entry, the last ink changing fastest: full cyan is entry 8 * 729 = 5832. In the
  // third byte 128 is neutral and lower is bluer.
  const auto lab = [&](size_t c, size_t m, size_t y, size_t k) {
    return reinterpret_cast<const uint8_t*>(profil.data()) + tafel + 3 * (((c * 9 + m) * 9 + y) * 9 + k);
  };
  EXPECT_GE(lab(0, 0, 0, 0)[0], 253);  // paper
  EXPECT_LE(lab(8, 8, 8, 8)[0], 10);
  EXPECT_LT(lab(8, 0, 0, 0)[2], 110);  // blue
  EXPECT_GT(lab(0, 0, 8, 0)[2], 200);  // yellow
}

}  // namespace
}  // namespace ostrel
