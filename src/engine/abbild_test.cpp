/*
 * Tests at which size a file's bytes move into an image, and that the image keeps its content
 * whatever happens to the original. Each test works in a fresh temporary directory.
 */
#include "engine/abbild.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "engine/dokument.h"
#include "engine/test_pdf.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

namespace fs = std::filesystem;

class Abbild : public testing::Test {
 protected:
  // mkdtemp writes the final name into `vorlage`, which therefore has to be a writable array.
  Abbild() { ordner = mkdtemp(vorlage); }
  ~Abbild() override { fs::remove_all(ordner); }
  std::string datei(const std::string& inhalt) {
    // The unnamed stream closes at the end of this statement, so the content is written before the
    // path is returned.
    std::ofstream(ordner / "a.pdf", std::ios::binary) << inhalt;
    return ordner / "a.pdf";
  }
  char vorlage[32] = "/tmp/ostrel_abbildXXXXXX";
  fs::path ordner;
};

TEST_F(Abbild, NurGrosseDateien) {
  // Holds only while OSTREL_ABBILD_AB does not set another limit.
  EXPECT_EQ(DateiAbbild::abGroesse(), 8388608u);
  EXPECT_FALSE(DateiAbbild::istAbbild(abwarten(DateiAbbild::lesen(datei(std::string(8388607, 'x'))))));
  EXPECT_TRUE(DateiAbbild::istAbbild(abwarten(DateiAbbild::lesen(datei(std::string(8388608, 'x'))))));
  EXPECT_THROW(abwarten(DateiAbbild::lesen(ordner / "fehlt.pdf")), DateiFehler);
}

TEST_F(Abbild, DasOriginalDarfVerschwinden) {
  // The blanks follow a % and so belong to a comment: they lift the file above 8 MiB but draw
  // nothing.
  const Testseite seite{"BT /F1 12 Tf (bleibt) Tj ET %" + std::string(9 << 20, ' ')};
  const std::string pfad = datei(std::string(testPdf({seite}).text()));
  const Bytes daten = abwarten(DateiAbbild::lesen(pfad));
  ASSERT_TRUE(DateiAbbild::istAbbild(daten));
  fs::resize_file(pfad, 0);
  const auto dokument = abwarten(PdfDocument::openData(daten));
  EXPECT_EQ(abwarten(dokument->pages()[0]->loadText())->fullText, u"bleibt");
}

TEST_F(Abbild, AuslagernBehaeltDenInhalt) {
  const Bytes klein(std::string("abc")), gross(std::string(9 << 20, 'y'));
  // The same address shows that nothing was copied.
  EXPECT_EQ(abwarten(DateiAbbild::auslagern(klein)).data(), klein.data());
  const Bytes bild = abwarten(DateiAbbild::auslagern(gross));
  EXPECT_TRUE(DateiAbbild::istAbbild(bild));
  EXPECT_EQ(bild, gross);
  EXPECT_EQ(abwarten(DateiAbbild::auslagern(bild)).data(), bild.data());
}

}  // namespace
}  // namespace ostrel
