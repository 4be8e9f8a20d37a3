// New colours for whole pages, as Poppler sees them.
#include <algorithm>

#include "data/bilder/jpeg.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"

namespace ostrel {
namespace {

// Each channel grows by 6 a column and lies 7 above the one before it. With four channels the
// largest sum is 39 * 6 + 3 * 7 = 255, so up to there no byte wraps round and the JPEG gets an
// even slope in each row.
std::string foto(int kanaele) {
  std::vector<uint8_t> p(size_t(40 * 40 * kanaele));
  for (size_t i = 0; i < p.size(); ++i) p[i] = uint8_t(i / size_t(kanaele) % 40 * 6 + i % size_t(kanaele) * 7);
  return std::string(jpegSchreiben(p.data(), 40, 40, kanaele, 95).text());
}

// Everything that has a colour, each in its own square of 40 points.
Bytes buntes(bool netzDazu) {
  // Shared by the three picture objects, so each of their streams has to yield 1600 pixels: 4800
  // bytes in RGB, 1600 where a byte is a number in the palette.
  const std::string bild = " /Type /XObject /Subtype /Image /Width 40 /Height 40 /BitsPerComponent 8 ";
  std::string flate;
  // Red rises to the right from 0 to 234 and blue falls by 4 a row from 200 to 44. No two pixels
  // are alike, so a mix-up of rows, columns or channels changes the picture.
  for (int i = 0; i < 1600; ++i) flate += {char(i % 40 * 6), char(90), char(200 - i / 40 * 4)};
  std::string palette;
  // Four bands of ten rows with the numbers 0 to 3, one for each colour that the /Indexed space
  // lists.
  for (int i = 0; i < 1600; ++i) palette += char(i / 400);
  const std::string verlauf = "/Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0.5 1] /N 1 >>";
  std::string netz;  // three corners: flag, x, y, red, green, blue
  // Six bytes a corner. Flag 0 begins a new triangle. /Decode turns a coordinate byte of 255 into
  // 40 points and a colour byte of 255 into 1.
  for (const auto& [x, y, r, g, b] : {std::tuple{0, 0, 255, 0, 0}, {255, 0, 0, 255, 0}, {0, 255, 0, 0, 255}})
    netz += {char(0), char(x), char(y), char(r), char(g), char(b)};
  // Objects are referred to by their place in this list, the catalogue being 1: one put in between
  // shifts all numbers behind it. The mesh is object 11 in both cases; `netzDazu` decides whether
  // the page paints it.
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> "
       "/ColorSpace << /Sonder [/Separation /Gold /DeviceRGB << /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [0.8 0.6 "
       "0] /N 1 >>] /Muster [/Pattern /DeviceRGB] >> /XObject << /Foto 6 0 R /Flate 7 0 R /Palette 8 0 R /Fm 9 0 R >> "
       "/Shading << /Quer << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [10 0 50 0] " +
           verlauf +
           " >> /Netz 11 0 R >> /Pattern << /Punkte 10 0 R /Einfarbig 12 0 R /Verlauf << /PatternType 2 /Shading << "
           "/ShadingType 2 /ColorSpace /DeviceRGB /Coords [10 0 50 0] " +
           verlauf + " >> >> >> >> >>",
       strom(std::string() +
             "0.1 0.8 0.2 0 k 10 10 40 40 re f 0 0 1 RG 8 w 64 14 32 32 re S /Sonder cs 1 scn 110 10 40 40 re f "
             "q 160 10 40 40 re W n 1 0 0 1 150 0 cm /Quer sh Q BT 1 0.4 0 rg /F1 50 Tf 205 12 Td (B) Tj ET "
             "q 40 0 0 40 10 60 cm /Foto Do Q q 40 0 0 40 60 60 cm /Flate Do Q q 40 0 0 40 110 60 cm /Palette Do Q "
             "q 1 0 0 1 160 60 cm /Fm Do Q "
             "/Pattern cs /Punkte scn 10 110 40 40 re f /Muster cs 0.2 0.9 0.1 /Einfarbig scn 60 110 40 40 re f "
             "/Pattern cs /Verlauf scn 10 160 40 40 re f "
             "q 40 0 0 40 110 110 cm BI /W 2 /H 2 /CS /RGB /BPC 8 ID \xFF\x20\x20\x20\xFF\x20\x20\x20\xFF\xF0\xF0\x20 "
             "EI Q" +
             std::string(netzDazu ? " q 1 0 0 1 110 160 cm /Netz sh Q" : "")),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       strom(foto(3), bild + "/ColorSpace /DeviceRGB /Filter /DCTDecode"),
       strom(flate, bild + "/ColorSpace /DeviceRGB"),
       strom(palette, bild + "/ColorSpace [/Indexed /DeviceRGB 3 <FF0000 00FF00 2020FF FFFFFF>]"),
       strom("0 1 1 0 k 0 0 40 20 re f 0.3 0.6 0.9 rg 0 20 40 20 re f",
             "/Type /XObject /Subtype /Form /BBox [0 0 40 40]"),
       strom("0.9 0.1 0.5 rg 1 1 6 6 re f",
             "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 8 8] /XStep 8 /YStep 8 /Resources << >>"),
       strom(netz,
             "/ShadingType 4 /ColorSpace /DeviceRGB /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 "
             "/Decode [0 40 0 40 0 1 0 1 0 1]"),
       strom("1 1 6 6 re f",
             "/PatternType 1 /PaintType 2 /TilingType 1 /BBox [0 0 8 8] /XStep 8 /YStep 8 /Resources << >>")});
}

// Packs numbers of any width up to 32 bits behind one another, highest bit first, as mesh data
// wants them. {5, 3} and {1, 2} give 101 and 01, filled up with zeros to 10101000, which is 0xA8.
std::string bits(const std::vector<std::pair<unsigned, int>>& werte) {
  std::string aus;
  int frei = 0;
  for (const auto& [wert, anzahl] : werte)
    for (int i = anzahl - 1; i >= 0; --i) {
      // A byte is begun when a bit needs it, so a sum that divides by 8 leaves no empty byte at
      // the end.
      if (frei == 0) {
        aus += '\0';
        frei = 8;
      }
      --frei;
      if (wert >> i & 1) aus.back() |= char(1 << frei);
    }
  return aus;
}

// Shadings of all kinds, in 6 squares of 40 points, and colours of other spaces in the row above.
Bytes verlaeufe() {
  // Coordinates of 12 bits run to 4095, which /Decode spreads over 40 points. Colour parts have 4
  // bits, so 15 is full and 8 is about 0.53. `farben` needs one range for each part of `raum`, or
  // a single one for the parameter where `mehr` brings a function.
  const auto netz = [](int art, const std::string& raum, const std::string& farben, const std::string& mehr = "") {
    return "/ShadingType " + std::to_string(art) + " /ColorSpace " + raum +
           " /BitsPerCoordinate 12 /BitsPerComponent 4 /Decode [0 40 0 40 " + farben + "] " + mehr;
  };
  // Flag 0 at each corner makes two triangles of their own, which meet along the edge from the
  // lower right to the upper left.
  std::vector<std::pair<unsigned, int>> ecken;  // one CMYK triangle after the other, with padding behind each corner
  for (const auto& [x, y, c] : {std::tuple{0U, 0U, 0xF000U},
                                {4095U, 0U, 0x0F00U},
                                {0U, 4095U, 0x00F0U},
                                {4095U, 0U, 0x0F00U},
                                {0U, 4095U, 0x00F0U},
                                {4095U, 4095U, 0x0008U}})
    ecken.insert(ecken.end(), {{0, 8}, {x, 12}, {y, 12}, {c, 16}});
  std::vector<std::pair<unsigned, int>> gitter;  // 3 columns, 2 rows; a part each of a spot colour
  // A corner has 12 + 12 + 4 bits, and four zeros fill it up to 32, as the next one must begin on
  // a whole byte. The columns lie at 0, 2047 and 4094, and the colour part climbs from 0 to 15 in
  // steps of 3.
  for (unsigned i = 0; i < 6; ++i)
    gitter.insert(gitter.end(), {{i % 3 * 2047, 12}, {i / 3 * 4095, 12}, {i * 3, 4}, {0, 4}});
  const auto flicken = [](bool innen) {
    // Flag 0: a patch that borrows no edge. The points go up the left side, along the top, down
    // the right and back along the bottom, then come the four inner ones. 1365 is 4095 / 3, which
    // makes an even grid. The product of the remainders is 0 on the border: type 6 keeps those 12,
    // while (1, 2) gives 2 and is left to type 7 with its 16.
    std::vector<std::pair<unsigned, int>> aus{{0, 8}};
    for (const auto& [x, y] : {std::pair{0, 0},
                               {0, 1},
                               {0, 2},
                               {0, 3},
                               {1, 3},
                               {2, 3},
                               {3, 3},
                               {3, 2},
                               {3, 1},
                               {3, 0},
                               {2, 0},
                               {1, 0},
                               {1, 1},
                               {1, 2},
                               {2, 2},
                               {2, 1}})
      if (innen || (x % 3) * (y % 3) == 0) aus.insert(aus.end(), {{unsigned(x) * 1365, 12}, {unsigned(y) * 1365, 12}});
    // Red, green, blue and yellow, 3 x 4 bits each. With 12 points the patch takes 8 + 24 * 12 + 4
    // * 12 = 344 bits, with 16 it takes 440: whole bytes both times.
    for (const unsigned farbe : {0xF00U, 0x0F0U, 0x00FU, 0xFF0U}) aus.push_back({farbe, 12});
    return bits(aus);
  };
  const std::string gold =
      "[/Separation /Gold /DeviceCMYK << /FunctionType 2 /Domain [0 1] /C0 [0 0 0 0] /C1 [0 0.3 0.9 0.2] /N 1 >>]";
  const std::string bunt = "/Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0.5 1] /N 1 >>";
  // Objects 5 to 9 are the shadings A to E, 10 is the function of F and 11 the pattern without a
  // colour of its own. F makes 40 by 40 points of a domain of 2 by 1. Pattern M paints shading D
  // again, 50 points higher. The last square sets no tint after "/Gold cs", so it has the initial
  // one, which is 1.
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 100] /Contents 4 0 R /Resources << /Shading << /A 5 0 R /B 6 0 "
       "R "
       "/C 7 0 R /D 8 0 R /E 9 0 R /F << /ShadingType 1 /ColorSpace /DeviceRGB /Domain [0 2 0 1] /Matrix [20 0 0 40 0 "
       "0] "
       "/Function 10 0 R >> >> /Pattern << /M << /PatternType 2 /Matrix [1 0 0 1 0 50] /Shading 8 0 R >> /P 11 0 R >> "
       "/ColorSpace << /Gold " +
           gold +
           " /Lab [/Lab << /WhitePoint [0.95 1 1.09] /Range [-100 100 -100 100] >>] /Liste [/Indexed /DeviceRGB 2 "
           "<FF000000FF002040FF>] /MitGold [/Pattern " +
           gold + "] >> >> >>",
       strom(
           "/A sh 1 0 0 1 50 0 cm /B sh 1 0 0 1 50 0 cm /C sh 1 0 0 1 50 0 cm /D sh 1 0 0 1 50 0 cm /E sh "
           "1 0 0 1 50 0 cm /F sh 1 0 0 1 -250 0 cm /Pattern cs /M scn 0 50 40 40 re f /Gold cs 0.8 scn "
           "50 50 40 40 re f /Lab cs 60 70 -50 sc 100 50 40 40 re f /Liste cs 2 sc 150 50 40 40 re f /MitGold cs 1 /P "
           "scn 200 50 40 40 re f /Gold cs 250 50 40 40 re f"),
       strom(bits(ecken), netz(4, "/DeviceCMYK", "0 1 0 1 0 1 0 1", "/BitsPerFlag 8")),
       strom(bits(gitter), netz(5, gold, "0 1", "/VerticesPerRow 3")),
       strom(flicken(false), netz(6, "/DeviceRGB", "0 1 0 1 0 1", "/BitsPerFlag 8")),
       strom(flicken(true), netz(7, "/DeviceRGB", "0 1 0 1 0 1", "/BitsPerFlag 8")),
       strom(bits(gitter), netz(5, "/DeviceRGB", "0 1", "/VerticesPerRow 3 " + bunt)),
       strom("{ exch 2 div exch 2 copy mul }", "/FunctionType 4 /Domain [0 2 0 1] /Range [0 1 0 1 0 1]"),
       strom("1 1 6 6 re f",
             "/PatternType 1 /PaintType 2 /TilingType 1 /BBox [0 0 8 8] /XStep 8 /YStep 8 /Resources << >>")});
}

// Pixels whose colour is not what `farbe` says, by more than programs differ about CMYK.
int falsche(const Bytes& vorher, const Bytes& nachher, const std::function<uint32_t(int, int, int)>& farbe) {
  // The old page is the measure: its pixels go through `farbe`, and the new page must show the
  // result in the same place. The loops run over the size of the old one, so both have to be
  // equally large. Further pages are not compared.
  const Bild alt = gemalt(vorher).at(0), neu = gemalt(nachher).at(0);
  int anzahl = 0;
  for (int y = 0; y < alt.hoehe; ++y)
    for (int x = 0; x < alt.breite; ++x) {
      const unsigned char *a = alt.pixel(x, y), *b = neu.pixel(x, y);
      const uint32_t soll = farbe(a[0], a[1], a[2]);
      int weg = 0;
      // The channel that is farthest off decides. Where 0x808080 is expected, 0x808099 differs by
      // 25 and still passes, 0x80809A counts as wrong.
      for (const int k : {0, 1, 2}) weg = std::max(weg, std::abs(int(soll >> (16 - 8 * k) & 255) - b[k]));
      anzahl += weg > 25;
    }
  return anzahl;
}

TEST(Umfaerben, GrauMitDenRichtigenToenen) {
  for (const bool netz : {false, true}) {
    SCOPED_TRACE(netz);
    const Bytes pdf = buntes(netz);
    const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.graustufen = true}));
    ausgabe("qpdf --check {}", e.pdf);
    // These are /Foto, /Flate and /Palette. The picture that stands in the page content itself is
    // not part of this count.
    EXPECT_EQ(e.farben.bilder, 3);
    EXPECT_EQ(e.farben.uebersprungen, 0);
    // The factor 0x010101 puts the grey value into all three channels: 0x5A becomes 0x5A5A5A.
    EXPECT_LT(falsche(pdf, e.pdf, [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101U; }), 60);
    const Bild neu = gemalt(e.pdf).at(0);
    // The comparison above lets small differences through. This one is exact, so a single pixel
    // with a hint of colour fails.
    for (size_t i = 0; i < neu.rgb.size(); i += 3)
      ASSERT_TRUE(neu.rgb[i] == neu.rgb[i + 1] && neu.rgb[i] == neu.rgb[i + 2]);
  }
}

// PDFium shows the black ink of printed text as a dark brown; for a black-and-white printer it is solid black.
TEST(Umfaerben, SchwarzeDruckfarbeBleibtSchwarz) {
  // Full black from x 50 to 150 and half black from 150 to 250, so that the points asked for below
  // lie in the middle of each square.
  const Bytes pdf =
      testPdf({{"0 0 0 1 k 50 50 100 100 re f 0 0 0 0.5 k 150 50 100 100 re f", "/MediaBox [0 0 300 300]"}});
  const Bytes grau = abwarten(seitenInhaltSchreiben(pdf, {.graustufen = true})).pdf;
  EXPECT_EQ(farbeBei(grau, 100, 100), "000000");
  // Half the ink leaves half the light: 127.5 is rounded up to 128, which is 80 in each channel.
  EXPECT_EQ(farbeBei(grau, 200, 100), "808080");
  const Einfaerbung blau{.text = 0x102040};
  EXPECT_EQ(farbeBei(abwarten(seitenInhaltSchreiben(pdf, {.einfaerben = blau})).pdf, 100, 100), "102040");
}

// Other programs draw them from their pictures or, where there are none, from their entries.
TEST(Umfaerben, AnmerkungenAndererProgrammeUndFelderWerdenGrau) {
  // The added objects begin at 6. The stamp has a picture (9), the square just its entries /C and
  // /IC, and the field has both a picture (10) and colours in /DA and /MK.
  const Bytes pdf = testPdf(
      {{"", "/MediaBox [0 0 300 300] /Annots [6 0 R 7 0 R 8 0 R]"}},
      {"<< /Type /Annot /Subtype /Stamp /Rect [10 10 90 90] /F 4 /C [1 0 0] /AP << /N 9 0 R >> >>",
       "<< /Type /Annot /Subtype /Square /Rect [110 10 190 90] /F 4 /C [0 0 1] /IC [0 1 0] >>",
       "<< /Type /Annot /Subtype /Widget /FT /Tx /T (A) /V (Ada) /Rect [10 110 190 190] /F 4 /DA (/F1 30 Tf 1 0 0 rg) "
       "/MK << /BG [1 1 0] >> /AP << /N 10 0 R >> >>",
       strom("0 0.5 1 rg 0 0 80 80 re f", "/Type /XObject /Subtype /Form /BBox [0 0 80 80]"),
       strom("1 1 0 rg 0 0 180 80 re f BT 1 0 0 rg /F1 30 Tf 9 9 Td (Ada) Tj ET",
             "/Type /XObject /Subtype /Form /BBox [0 0 180 80] /Resources << /Font << /F1 3 0 R >> >>")},
      "/AcroForm << /Fields [8 0 R] /DA (/F1 12 Tf 0 g) >>");
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.graustufen = true}));
  const Bild bild = gemalt(e.pdf).at(0);
  int bunte = 0, gemalte = 0;
  for (int y = 0; y < bild.hoehe; ++y)
    for (int x = 0; x < bild.breite; ++x) {
      const uint8_t* p = bild.pixel(x, y);
      bunte += p[0] != p[1] || p[1] != p[2];
      // An empty page would have no colours either, so what is painted is counted, too. The three
      // rectangles cover 6400 + 6400 + 14400 = 27200 square points.
      gemalte += p[0] < 250;
    }
  EXPECT_EQ(bunte, 0);
  EXPECT_GT(gemalte, 20'000);
  // The streams are unpacked so that one can search them. The page may look grey while an entry
  // still holds its old colour: "1 0 0 rg" stands in the /DA of the field as well as in its
  // picture.
  const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
  for (const char* farbe : {"1 0 0 rg", "0 0.5 1 rg", "/C [ 1 0 0 ]"}) EXPECT_EQ(klar.find(farbe), klar.npos) << farbe;
}

TEST(Umfaerben, AlleVerlaeufeUndFarbraeume) {
  const Bytes pdf = verlaeufe();
  const Einfaerbung farben{.text = 0xFF800000, .hintergrund = 0xFFFFFFFF, .bilder = true};
  const auto grau = [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101U; };
  const auto soll = [&](int r, int g, int b) { return farben.farbeFuer(r, g, b); };
  for (const Bytes& neu : {abwarten(seitenInhaltSchreiben(pdf, {.graustufen = true})).pdf,
                           abwarten(seitenInhaltSchreiben(pdf, {.einfaerben = farben})).pdf}) {
    ausgabe("qpdf --check {}", neu);
    // The loop does not know which result it holds, so a pixel tells: in the grey one red and
    // green are equal. The rule to compare with follows from that.
    const bool rot = gemalt(neu).at(0).pixel(60, 20)[0] != gemalt(neu).at(0).pixel(60, 20)[1];
    EXPECT_LT(rot ? falsche(pdf, neu, soll) : falsche(pdf, neu, grau), 100);
  }
}

TEST(Umfaerben, HellAufDunkel) {
  const Bytes pdf = buntes(false);
  const Einfaerbung farben{.text = 0xFFFFE0A0, .hintergrund = 0xFF102040, .bilder = true};
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.einfaerben = farben}));
  EXPECT_EQ(e.farben.bilder, 3);
  // The paper is laid under it later.
  const auto soll = [&](int r, int g, int b) {
    // This takes each white pixel for paper, also the white band of 40 by 10 points in the palette
    // picture. Those 400 may therefore be among the differences allowed below.
    return r == 255 && g == 255 && b == 255 ? 0xFFFFFF : farben.farbeFuer(r, g, b);
  };
  EXPECT_LT(falsche(pdf, e.pdf, soll), 1400);  // smoothed edges against the paper
}

// 8 x 4 pixels, the left half transparent: in RGB, and in grey.
const char* const RGB_MIT_DECKUNG =
    "0000000c6a5020200d0a870a00000014667479706a703220000000006a7032200000002d6a703268000000166968647200000004000000"
    "080004070700000000000f636f6c7201000000000010000001086a703263ff4fff51003200000000000800000004000000000000000000"
    "0000080000000400000000000000000004070101070101070101070101ff52000c00000001010004040001ff5c00044040ff6400250001"
    "43726561746564206279204f70656e4a5045472076657273696f6e20322e352e30ff90000a00000000008d0001ff93cfb474063097635a"
    "c77c03dc3c42e4f4d69894257464182cfef48bc4756ec9afcfb458141545c3842b2aeb55a7f52fc36af10478be09a1e03fdf8118138c46"
    "b72cf01145a0565b026e484d3b98fe1e798b374a728ade5baf8bcbcbb5955557df80e81150420d6062b910782f20181053da51e6c3f361"
    "f9b0fcd87e6c3f361fffd9";
const char* const GRAU_MIT_DECKUNG =
    "0000000c6a5020200d0a870a00000014667479706a703220000000006a7032200000002d6a703268000000166968647200000004000000"
    "080002070700000000000f636f6c7201000000000011000000bd6a703263ff4fff51002c00000000000800000004000000000000000000"
    "0000080000000400000000000000000002070101070101ff52000c00000001000004040001ff5c00044040ff6400250001437265617465"
    "64206279204f70656e4a5045472076657273696f6e20322e352e30ff90000a0000000000480001ff93df80b8116690f3461a1e6be42f14"
    "157fedb90b13676d9797994adf80e81150420d6062b910782f20181053da51e6c3f361f9b0fcd87e6c3f361fffd9";

// The picture is stretched from 8 x 4 pixels to 80 x 40 points over a red page. Its transparent
// half ends at x 40, so x 20 shows the ground and x 60 the picture. With /SMaskInData 1 the
// transparency lies in the JPEG 2000 data itself and has to survive when the colours change.
TEST(Umfaerben, Jpeg2000BleibtDurchsichtig) {
  for (const char* bild : {RGB_MIT_DECKUNG, GRAU_MIT_DECKUNG}) {
    const Bytes pdf = pdfAusObjekten(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 80 40] /Contents 4 0 R /Resources << /XObject << /B 5 0 R >> >> "
         ">>",
         strom("1 0 0 rg 0 0 80 40 re f 80 0 0 40 0 0 cm /B Do"),
         strom(
             std::string(bild) + ">",
             "/Type /XObject /Subtype /Image /Width 8 /Height 4 /SMaskInData 1 /Filter [/ASCIIHexDecode /JPXDecode]")});
    const Einfaerbung farben{.text = 0xFF0000FF, .hintergrund = 0xFFFFFF00, .bilder = true};
    const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, {.einfaerben = farben})).pdf;
    ausgabe("qpdf --check {}", neu);
    const Bild b = gemalt(neu).at(0);
    // What the red ground turns into. Shifted by 16 it is compared with one channel, so nothing
    // may stand in the byte above the red.
    const uint32_t grund = farben.farbeFuer(255, 0, 0);
    EXPECT_EQ(b.pixel(20, 20)[0], grund >> 16);
    EXPECT_EQ(b.pixel(20, 20)[2], grund & 255);
    EXPECT_NE(b.pixel(60, 20)[0], grund >> 16);

    // The blackened strip from x 50 to 60 lies in the opaque half. The other half must stay
    // transparent all the same and show the untouched red of the page, 255 and 0.
    const Bytes geschwaerzt = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{50, 0, 60, 40}}}}})).pdf;
    ausgabe("qpdf --check {}", geschwaerzt);
    EXPECT_EQ(gemalt(geschwaerzt).at(0).pixel(20, 20)[0], 255);
    EXPECT_EQ(gemalt(geschwaerzt).at(0).pixel(20, 20)[2], 0);
  }
}

}  // namespace
}  // namespace ostrel
