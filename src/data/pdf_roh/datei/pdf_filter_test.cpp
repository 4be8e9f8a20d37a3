/*
 * Feeds the PDF filters and the stream decoding of PdfDatei with small handmade inputs and
 * compares the bytes that come back. The cases with damage or a tight limit also check the flags
 * beside the data. Compressed input comes from flateSchreiben, so these cases test writing and
 * reading together.
 */
#include "data/pdf_roh/datei/pdf_filter.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

TEST(PdfFilter, EinfacheFilter) {
  EXPECT_EQ(ascii85Lesen("<~87cUR\nD]i,\"Ebo7~>", 99).daten, "Hello World");
  EXPECT_EQ(ascii85Lesen("z!!~>", 99).daten, std::string(5, '\0'));
  EXPECT_EQ(asciiHexLesen("48 65 6C6c 6F7>xx", 99).daten, "Hellop");
  // Length byte 2 copies three bytes, FE (254) repeats the next one 257 - 254 = 3 times, and 80
  // ends the data before "zz".
  EXPECT_EQ(laufLaengenLesen("\x02"
                             "abc\xFE"
                             "x\x80zz",
                             99)
                .daten,
            "abcxxx");
  EXPECT_EQ(lzwLesen("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", 99).daten, "-----A---B");
}

TEST(PdfFilter, GrenzenUndSchaeden) {
  const std::string lang = flateSchreiben(std::string(1 << 20, 'a'));
  EXPECT_FALSE(flateLesen(lang, 1 << 20).zuLang);
  const PdfGefiltert knapp = flateLesen(lang, (1 << 20) - 1);
  EXPECT_TRUE(knapp.zuLang);
  EXPECT_EQ(knapp.daten.size(), (1u << 20) - 1);
  const PdfGefiltert halb = flateLesen(std::string_view(lang).substr(0, lang.size() / 2), 1 << 20);
  EXPECT_FALSE(halb.ganz);
  EXPECT_GT(halb.daten.size(), 1000u);
  // Wrong checksum, sound data
  std::string summe = flateSchreiben("Hallo");
  summe.back() ^= 1;
  EXPECT_EQ(flateLesen(summe, 99).daten, "Hallo");
  EXPECT_TRUE(flateLesen(summe, 99).ganz);
}

TEST(PdfFilter, Vorhersage) {
  // Four rows of three bytes, each behind its PNG filter type: up, up, left, Paeth. The third row
  // 5 1 1 adds up from the left to 5 6 7.
  std::string png = std::string("\x02\x01\x02\x03", 4) + std::string("\x02\x01\x01\x01", 4) +
                    std::string("\x01\x05\x01\x01", 4) + std::string("\x04\x01\x00\x00", 4);
  ASSERT_TRUE(vorhersageLesen(png, {12, 1, 8, 3}));
  EXPECT_EQ(png, "\1\2\3\2\3\4\5\6\7\6\6\7");
  std::string tiff = "\x01\x02\x03\x01\x01\x01";
  ASSERT_TRUE(vorhersageLesen(tiff, {2, 3, 8, 2}));
  EXPECT_EQ(tiff, "\x01\x02\x03\x02\x03\x04");
  // One row of 64 colours, 16 bits and 2^30 columns would take 2^40 bits.
  EXPECT_FALSE(vorhersageLesen(tiff, {12, 64, 16, 1 << 30}));
}

TEST(PdfFilter, KettenUndBildfilter) {
  const std::string hex =
      "<< /Filter [/ASCIIHexDecode /DCTDecode] /DecodeParms [null << /ColorTransform 0 >>] /Length 8 >>";
  const PdfDatei datei(PdfBau().abschnitt({"<< >>", hex + "\nstream\nFFD8FFD9\nendstream"}).bytes());
  EXPECT_FALSE(datei.stromDaten(2));
  const PdfInhalt bild = datei.dekodiert(PdfVerweis{2}, 1000);
  EXPECT_EQ(bild.bytes.text(), "\xFF\xD8\xFF\xD9");
  EXPECT_EQ(bild.bildfilter, "/DCTDecode");
  EXPECT_EQ(bild.bildparameter["/ColorTransform"].ganz(), 0);
}

}  // namespace
}  // namespace ostrel
