// New PDF files, judged by the engine that opens them.
#include "data/scan/neue_pdf.h"

#include <gtest/gtest.h>

#include "data/bilder/jpeg.h"
#include "data/dokument/test_dokument.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/text.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// The left half black. `lage`: as a camera notes that it was held.
Bytes bild(int breite, int hoehe, int lage = 1) {
  // One grey byte per dot, row after row.
  std::vector<uint8_t> pixel(size_t(breite * hoehe));
  // The column is i % breite, so in a picture 600 wide the columns 0 to 299 are black and 300 to
  // 599 white. That lets the test below see which way it was turned.
  for (size_t i = 0; i < pixel.size(); ++i) pixel[i] = int(i) % breite < breite / 2 ? 0 : 255;
  std::string datei(jpegSchreiben(pixel.data(), breite, hoehe, 1).text());
  // The explicit lengths keep the zero bytes, at which a plain C string would end.
  const std::string exif = std::string("Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0", 25) + char(lage) +
                           std::string("\0\0\0\0\0\0", 6);
  // The segment goes behind the two bytes that open each JPEG file. Its length counts its own two
  // bytes as well, hence size + 2; at 34 it fits into the lower of the two.
  return datei.insert(2, std::string("\xFF\xE1\0", 3) + char(exif.size() + 2) + exif);
}

TEST(NeuePdf, SeitenSoGrossWieDasPapier) {
  // With a resolution the paper follows from the dots: 2480 * 72 / 300 = 595.2 points. Without one
  // the page is as wide as A4, 595.28, and 1000 x 500 dots make it half as high. The third is
  // stored as 600 x 300 but held sideways, so it becomes 300 x 600 dots, or 72 x 144 points.
  const Bytes pdf = abwarten(bilderZuPdf({{bild(2480, 3508), 300}, {bild(1000, 500), {}}, {bild(600, 300, 6), 300}}));
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto& seiten = dokument->pages();
  ASSERT_EQ(seiten.size(), 3u);
  EXPECT_NEAR(seiten[0]->width(), 595.2, 0.05);
  EXPECT_NEAR(seiten[0]->height(), 841.92, 0.05);
  EXPECT_NEAR(seiten[1]->width(), 595.2756, 0.05);
  EXPECT_NEAR(seiten[1]->height(), 297.6378, 0.05);
  EXPECT_NEAR(seiten[2]->width(), 72, 0.05);  // held sideways
  EXPECT_NEAR(seiten[2]->height(), 144, 0.05);
  // One dot per point, four bytes per dot: row 10 lies in the upper half, row 130 in the lower.
  const auto gedreht = abwarten(seiten[2]->render({.fullWidth = 72, .fullHeight = 144}));
  EXPECT_LT(gedreht->pixels[gedreht->stride() * 10 + 4 * 60], 20);  // its left is up now
  EXPECT_GT(gedreht->pixels[gedreht->stride() * 130 + 4 * 10], 235);
  EXPECT_THROW(abwarten(bilderZuPdf({{Bytes("kein Bild"), 300}})), FormatFehler);
}

// White pages of these sizes, the second one a preview of the first. `lage` is how they are turned.
Bytes tiff(const std::vector<std::pair<int, int>>& seiten, int lage = 1) {
  std::string datei = std::string("II*\0", 4);
  // Lowest byte first, the order that the "II" at the start announces.
  const auto zahl = [&](int wert, int bytes) {
    for (int i = 0; i < bytes; ++i) datei += char(wert >> 8 * i);
  };
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto [breite, hoehe] = seiten[i];
    // The four bytes of the offset written next come before the pixels. For a first page of 80 x
    // 40 the pixels start at 8 and the directory at 3208.
    const int punkte = breite * hoehe, pixel = int(datei.size()) + 4;
    zahl(pixel + punkte, 4);  // the next page stands behind these pixels
    datei.append(size_t(punkte), '\xFF');
    // TIFF wants the entries in ascending order of their first number.
    const std::pair<int, int> eintraege[] = {{254, i == 1}, {256, breite}, {257, hoehe}, {258, 8},
                                             {259, 1},      {262, 1},      {273, pixel}, {274, lage},
                                             {277, 1},      {278, hoehe},  {279, punkte}};
    // The count and eleven entries of twelve bytes end exactly where the next round writes its
    // offset, so that offset is the link from this directory to the next.
    zahl(std::size(eintraege), 2);
    for (const auto& [art, wert] : eintraege) {
      zahl(art, 2);
      zahl(4, 2);
      zahl(1, 4);
      zahl(wert, 4);
    }
  }
  // An offset of zero ends the chain of pages.
  return datei + std::string(4, '\0');
}

TEST(NeuePdf, AlleSeitenEinerTiffDatei) {
  // Three pictures go in and two pages come out, as the preview is left out. Without a resolution
  // both are as wide as A4: 595.28 * 40 / 80 = 297.6 and 595.28 * 80 / 40 = 1190.6.
  const auto dokument = abwarten(PdfDocument::openData(abwarten(bilderZuPdf({{tiff({{80, 40}, {8, 4}, {40, 80}})}}))));
  const auto& seiten = dokument->pages();
  ASSERT_EQ(seiten.size(), 2u);
  EXPECT_NEAR(seiten[0]->height(), 297.6, 0.1);
  EXPECT_NEAR(seiten[1]->height(), 1190.6, 0.1);

  // Turned by `lage`, 80 x 40 becomes 40 x 80.
  const auto gedreht = abwarten(PdfDocument::openData(abwarten(bilderZuPdf({{tiff({{80, 40}}, 6)}}))));
  EXPECT_NEAR(gedreht->pages().at(0)->height(), 1190.6, 0.1);
}

std::string ausText(const std::string& text, bool markdown) {
  return seitenTexte(*geoeffnet(abwarten(textZuPdf(text, markdown, "Titel"))));
}

TEST(NeuePdf, TextMitUndOhneMarkdown) {
  EXPECT_EQ(ausText("# Über\r\nein **fettes** Wort **", false), "# Über\r\nein **fettes** Wort **");
  // A mark without a partner, seven hashes and a hash without a blank behind it all stay as text.
  EXPECT_EQ(ausText("# Über\r\nein **fettes** Wort **\r  * Punkt\n####### sieben\n#ohne", true),
            "Über\r\nein fettes Wort **\r\n• Punkt\r\n####### sieben\r\n#ohne");
  // A dash before a number is an amount and no list item, and asterisks between digits are powers.
  EXPECT_EQ(ausText("# **Titel** hier\n- 12,50 Porto\n2**3 und 5**2", true),
            "Titel hier\r\n- 12,50 Porto\r\n2**3 und 5**2");
  EXPECT_EQ(ausText("\r\n\r\n", true), "");
  // A star before a number does make a list item, unlike a dash.
  for (const char* text : {"# Titel", "- Punkt", "* 5 Eier", "ein **fettes** Wort"})
    EXPECT_TRUE(siehtNachMarkdownAus(text)) << text;
  for (const char* text : {"# 12 Schrauben M4\n- 150,00 EUR\n2**3 und 5**2", "#ohne", "-5"})
    EXPECT_FALSE(siehtNachMarkdownAus(text)) << text;
}

// A statement set with blanks: what stands in one column of the text does so on the page.
TEST(NeuePdf, SpaltenAusLeerzeichen) {
  const Bytes pdf =
      abwarten(textZuPdf("Konto           Soll      Haben\nWilli           10,00\nMomo                      20,00\n"
                         "\fSeite zwei: öffnen, Schifffahrt",
                         false, "x"));
  const std::string text = ausgabe("pdftotext -layout {} -", pdf);
  std::vector<std::string> zeilen = geteilt(text, "\n");
  // In the text "20,00" starts ten columns after "Soll". More than six is asked, since the layout
  // of pdftotext need not keep the exact number of blanks.
  EXPECT_GT(zeilen.at(2).find("20,00"), zeilen.at(0).find("Soll") + 6) << text;
  // The form feed in the text starts a new page, and "ff" and "fff" come back as single letters.
  EXPECT_NE(text.find("\fSeite zwei: öffnen, Schifffahrt"), std::string::npos) << text;
}

TEST(NeuePdf, SehrLangeZeilen) {
  std::string text;
  // All in one line without a break. A word lost or cut in two at a line end would change the
  // count.
  for (int i = 0; i < 60'000; ++i) text += "Wort" + std::to_string(i) + " ";
  const Bytes pdf = abwarten(textZuPdf(text, false, "x"));
  const std::string gelesen = ausgabe("pdftotext {} -", pdf);
  EXPECT_EQ(woerter(gelesen).size(), 60'000u);
}

TEST(NeuePdf, Scanname) {
  // Months count from 0 and years from 1900, so 2 and 124 are March 2024. With -1 mktime itself
  // finds out whether summer time holds.
  std::tm t{.tm_min = 5, .tm_hour = 9, .tm_mday = 7, .tm_mon = 2, .tm_year = 124, .tm_isdst = -1};
  EXPECT_EQ(scanName(std::chrono::system_clock::from_time_t(std::mktime(&t))), "Scan 2024-03-07 09-05.pdf");
}

}  // namespace
