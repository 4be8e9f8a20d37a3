/*
 * Builds small pictures in memory, sends them through loading, the cutting out of signatures and
 * the painting of codes, and compares sizes and single pixels. The expected sizes follow from what
 * was painted plus the margins, so a change of a margin or limit in the code has to be followed
 * here.
 */
#include "data/bilder/bild_laden.h"

#include <gtest/gtest.h>

#include <cmath>

#include "data/bilder/barcode_bild.h"
#include "data/bilder/bild_sicher.h"
#include "data/bilder/jpeg.h"
#include "data/bilder/png.h"
#include "data/bilder/unterschrift_bild.h"
#include "grund/fehler.h"
#include "grund/jpeg_kopf.h"

using namespace ostrel;

namespace {

Bildpunkte blatt(int breite, int hoehe, int kanaele, uint8_t wert) {
  Bildpunkte b = leeresBild(breite, hoehe, kanaele);
  std::ranges::fill(b.pixel, wert);
  return b;
}

// With an EXIF block that names this orientation, in either byte order.
Bytes mitAusrichtung(const Bytes& jpeg, char wert, bool klein) {
  using namespace std::string_literals;
  // The value has two bytes, the low one first in the "II" order and last in "MM". The literals
  // need their `s`, or they would end at the first zero byte.
  const std::string zwei = klein ? ""s + wert + '\0' : "\0"s + wert;
  const std::string exif = klein ? "II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0"s + zwei + "\0\0\0\0\0\0"s
                                 : "MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01"s + zwei + "\0\0\0\0\0\0"s;
  // The length counts its own two bytes and the six of "Exif", so 26 + 8 = 34. Its high byte is
  // the fixed zero in front, which is enough below 256.
  const std::string marke = "\xFF\xE1\0"s + char(exif.size() + 8) + "Exif\0\0"s + exif;
  return Bytes(std::string(jpeg.text().substr(0, 2)) + marke + std::string(jpeg.text().substr(2)));
}

}  // namespace

TEST(BildLaden, UprightJpegsKeepTheirBytes) {
  const Bildpunkte grau = blatt(3000, 1000, 3, 90);
  const Bytes jpeg = jpegSchreiben(grau.pixel.data(), 3000, 1000, 3);
  const auto bild = abwarten(bildLaden(jpeg));
  // The longer side goes from 3000 to 2400, the other by the same factor from 1000 to 800.
  EXPECT_EQ(std::tuple(bild->breite, bild->hoehe), std::tuple(2400, 800));
  EXPECT_EQ(bild->jpeg, jpeg);
  for (const bool klein : {false, true}) {
    // Orientation 6 is a quarter turn, so width and height change places in both results.
    const Bytes gedreht = mitAusrichtung(jpeg, 6, klein);
    EXPECT_EQ(jpegKopf(gedreht.text())->lage, 6);
    const auto aufrecht = bildDaten(gedreht);
    EXPECT_EQ(std::tuple(aufrecht->breite, aufrecht->hoehe), std::tuple(800, 2400));
    const auto ganz = jpegKopf(aufrecht->jpeg.text());  // all its points, upright
    ASSERT_TRUE(ganz);
    EXPECT_EQ(std::tuple(ganz->breite, ganz->hoehe, ganz->lage), std::tuple(1000, 3000, 1));
  }
  // Cuts within the marker, within its length, right before the EXIF data and inside them.
  for (size_t ende : {3u, 5u, 12u, 25u}) EXPECT_FALSE(jpegKopf(mitAusrichtung(jpeg, 6, true).teil(0, ende).text()));
  EXPECT_TRUE(bildDaten(pngSchreiben(grau))->jpeg.empty());
  // The first bytes say JPEG, so this also covers a file that is recognised but cannot be decoded.
  EXPECT_THROW(bildDaten(Bytes(std::string("\xFF\xD8\xFF und sonst nichts"))), FormatFehler);
}

// Pure green of Adobe RGB is greener than any of sRGB: what lies between the two keeps its look, not its numbers.
TEST(BildLaden, ColoursOfAProfileAreKept) {
  // Numbers in a colour profile have their highest byte first.
  const auto vier = [](uint32_t n) {
    return std::string{char(n >> 24), char(n >> 16 & 255), char(n >> 8 & 255), char(n & 255)};
  };
  // Fixed point with 16 bits behind the point: 0.5 is stored as 32768.
  const auto fest = [&](double x) { return vier(uint32_t(int32_t(std::lround(x * 65536)))); };
  const double farben[3][3] = {{0.60974, 0.31111, 0.01947}, {0.20528, 0.62567, 0.06087}, {0.14919, 0.06322, 0.74457}};
  // The data begin at 204: 128 bytes of header, 4 for the number of entries and 6 entries of 12
  // bytes.
  std::string profil(128, '\0'), tafel = vier(6), daten;
  profil.replace(16, 8, "RGB XYZ ");
  for (int i = 0; i < 3; ++i) {
    const std::string name(1, "rgb"[i]);
    tafel += name + "XYZ" + vier(uint32_t(204 + daten.size())) + vier(20);
    daten += "XYZ " + vier(0) + fest(farben[i][0]) + fest(farben[i][1]) + fest(farben[i][2]);
    tafel += name + "TRC" + vier(uint32_t(204 + daten.size())) + vier(14);
    // A curve with one value is a gamma in 256ths: 0x0233 is 563, about 2.2. The two zeros fill
    // the 14 bytes up to 16, so that the next entry starts at a multiple of four.
    daten += "curv" + vier(0) + vier(1) + std::string("\x02\x33\0\0", 4);
  }
  profil += tafel + daten;
  Bildpunkte gruen = blatt(16, 16, 3, 60);
  for (size_t i = 1; i < gruen.pixel.size(); i += 3) gruen.pixel[i] = 180;
  std::string datei(jpegSchreiben(gruen.pixel.data(), 16, 16, 3).text());
  // The two ones say that this is part 1 of 1. The length of 14 keeps the zero byte in the name.
  const std::string inhalt = std::string("ICC_PROFILE\0\x01\x01", 14) + profil;
  const size_t laenge = inhalt.size() + 2;
  datei.insert(2, std::string("\xFF\xE2") + char(laenge >> 8) + char(laenge & 255) + inhalt);
  const auto bild = bildDaten(Bytes(datei));
  EXPECT_LT(bild->pixel[0], 10);  // the same green needs no red in sRGB
  EXPECT_NEAR(bild->pixel[1], 181, 4);
  // A JPEG with a profile is written anew, even when it is upright.
  EXPECT_NE(bild->jpeg, Bytes(datei));
}

TEST(UnterschriftBild, InkComesWithoutThePaper) {
  // Paper that is grey, in a shadow that deepens to the right, with one dark stroke.
  Bildpunkte foto = blatt(800, 400, 4, 255);
  const auto setzen = [&](int x, int y, double wert) { std::fill_n(foto.zeile(y) + x * 4, 3, uint8_t(wert)); };
  for (int y = 0; y < 400; ++y)
    for (int x = 0; x < 800; ++x)
      setzen(x, y, (200 - x * 0.1) * (y >= 190 && y < 200 && x >= 100 && x < 700 ? 0.2 : 1));
  const auto u = abwarten(unterschriftAusBild(pngSchreiben(foto)));
  ASSERT_TRUE(u);
  const auto bild = unterschriftBild(*u);
  // The stroke is 600 by 10. 3 % of 600 are 18, and with 2 more there are 20 pixels on each side.
  EXPECT_EQ(std::tuple(bild->breite, bild->hoehe), std::tuple(640, 50));  // 3 % and 2 pixels around the stroke
  const auto deckung = [&](int x, int y) { return bild->pixel[size_t(y * bild->breite + x) * 4 + 3]; };
  EXPECT_EQ(deckung(2, 2), 0);
  EXPECT_EQ(deckung(637, 47), 0);
  EXPECT_EQ(deckung(25, 25), 255);
  // This end of the stroke lies in the deepest shadow, where the paper has fallen to about 130,
  // and must still be fully covered.
  EXPECT_EQ(deckung(615, 25), 255);
  // On white, a pen of half the strength stays half.
  Bildpunkte weiss = blatt(100, 100, 4, 255);
  // One pixel, at 50 across. With its margin of 2 it is found at (2, 2) of the result.
  std::fill_n(weiss.zeile(50) + 200, 3, uint8_t(172));
  const auto blass = unterschriftBild(*abwarten(unterschriftAusBild(pngSchreiben(weiss))));
  EXPECT_NEAR(blass->pixel[size_t(2 * blass->breite + 2) * 4 + 3], 129, 1);
  EXPECT_FALSE(abwarten(unterschriftAusBild(pngSchreiben(blatt(300, 300, 3, 120)))));
  EXPECT_FALSE(abwarten(unterschriftAusBild(Bytes(std::string("kein Bild")))));
}

TEST(UnterschriftBild, TheTableStaysBehind) {
  Bildpunkte foto = blatt(600, 400, 4, 255);
  for (int y = 0; y < 400; ++y)
    for (int x = 0; x < 600; ++x) {
      const bool papier = x >= 100 && x < 500 && y >= 80 && y < 320, strich = y >= 200 && y < 206 && x >= 200 && x < 400;
      std::fill_n(foto.zeile(y) + x * 4, 3, uint8_t(strich ? 30 : papier ? 240 : 90));
    }
  const auto u = unterschriftBild(*abwarten(unterschriftAusBild(pngSchreiben(foto))));
  // The stroke alone counts, 200 by 6 with 8 pixels around it; the edge between paper and table
  // must not widen it.
  EXPECT_EQ(std::tuple(u->breite, u->hoehe), std::tuple(216, 22));
  // A scan that is cut off in the middle of a stroke keeps it.
  Bildpunkte scan = blatt(300, 200, 4, 255);
  for (int y = 90; y < 96; ++y) std::fill_n(scan.zeile(y), 4 * 200, uint8_t(30));
  // The fill above also set the alpha bytes to 30; the stroke has to be opaque again.
  for (int y = 90; y < 96; ++y)
    for (int x = 0; x < 200; ++x) scan.zeile(y)[x * 4 + 3] = 255;
  EXPECT_GT(unterschriftBild(*abwarten(unterschriftAusBild(pngSchreiben(scan))))->breite, 190);
}

TEST(CodeAlsPng, SizesAndWhatCannotBeEncoded) {
  const auto groesse = [](CodeArt art, int wunsch) {
    const auto b = bildSicherDekodieren(codeAlsPng("Text", art, wunsch).value());
    return std::pair(b->breite, b->hoehe);
  };
  // 600 and 48 pixels of quiet zone on each side. The bar code below has 24 on each side, around
  // 480 by 160.
  EXPECT_EQ(groesse(CodeArt::qr, 600), std::pair(696, 696));
  EXPECT_EQ(groesse(CodeArt::code128, 480), std::pair(528, 208));
  const Bytes lang = codeAlsPng("Ostrel 0123456789 abcdefghijklmnopqrstuvw", CodeArt::code128).value();
  // Code 128 takes 11 modules for most characters, and each must stay 3 pixels wide, so this text
  // outgrows the default of 600.
  EXPECT_GT(bildSicherDekodieren(lang)->breite, 3 * 11 * 40);
  EXPECT_FALSE(codeAlsPng("Größe", CodeArt::code128));
}
