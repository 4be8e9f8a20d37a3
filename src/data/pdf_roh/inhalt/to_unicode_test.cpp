/*
 * Checks the repair of character maps by the exact text that comes out. Most cases build a small
 * map by hand, send it through cmapReparieren, cmapLesen or cmapVertauschte and compare codes and
 * texts; the last one goes through a whole document. Two cases also repair their own result again
 * and expect nothing, so a repaired map counts as settled.
 */
#include "data/pdf_roh/inhalt/to_unicode.h"

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

const std::string kopf = "begincmap\n1 begincodespacerange\n<00> <FF>\nendcodespacerange\n";

TEST(ToUnicode, WiderspruecheWerdenGeloest) {
  // The range gives 41 the text 0041, the single entry gives it 0391, and the single one must win.
  // From 20 to 7E there are 0x7E - 0x20 + 1 = 95 codes, hence one block of 95.
  const std::string karte =
      kopf + "1 beginbfrange\n<20> <7E> <0020>\nendbfrange\n1 beginbfchar\n<41> <0391>\nendbfchar\nendcmap";
  const std::string neu = cmapReparieren(karte).value();
  EXPECT_TRUE(neu.starts_with(kopf + "95 beginbfchar\n<20> <0020>\n"));
  EXPECT_NE(neu.find("\n<41> <0391>\n<42> <0042>\n"), std::string::npos);
  EXPECT_TRUE(neu.ends_with("<7E> <007E>\nendbfchar\nendcmap"));
  EXPECT_FALSE(cmapReparieren(neu));
}

TEST(ToUnicode, OhneWiderspruchBleibtDieKarte) {
  // In order: two definitions that agree, one definition alone, a range whose ends differ in
  // length, and no entries.
  for (const char* rest :
       {"1 beginbfrange <20> <7E> <0020> endbfrange 1 beginbfchar <41> <0041> endbfchar",
        "1 beginbfchar <41> <0391> endbfchar", "1 beginbfrange <00> <FFFFFFFF> <0020> endbfrange", ""}) {
    EXPECT_FALSE(cmapReparieren(kopf + rest)) << rest;
  }
}

TEST(ToUnicode, ZuLangeBereicheVerdeckenNichts) {
  // The first range runs past the end of its last byte. Counted on from 00FF, it would give 0130
  // the text 0E3C and 0134 the text 0E40; the other entries must win.
  const auto codes = cmapLesen(
      "1 beginbfchar <0134> <0E44> endbfchar 2 beginbfrange <00FF><01FF><0E0B> <0130><0130><0E40> endbfrange");
  EXPECT_EQ(codes.at(std::string("\x01\x30", 2)), "\x0E\x40");
  EXPECT_EQ(codes.at(std::string("\x01\x34", 2)), "\x0E\x44");
}

// As Ghostscript writes "ff", "ffi" and "fi". A Chinese character alone is one.
TEST(ToUnicode, VertauschteLigaturen) {
  // 66006600 is 00660066 with its bytes turned. 6600 alone stays, so three of the four codes count
  // as turned.
  const std::string karte =
      "4 beginbfrange <24><24><66006600> <25><25><6600> <27><27><6600cf00> <2a><2a><66006900> endbfrange";
  EXPECT_EQ(cmapLesen(karte).at("$"), std::string("\0f\0f", 4));
  EXPECT_EQ(cmapLesen(karte).at("%"), std::string("f\0", 2));
  EXPECT_EQ(cmapVertauschte(karte).size(), 3u);
  const std::string neu = cmapReparieren(karte).value();
  EXPECT_NE(neu.find("<24> <00660066>\n<25> <6600>\n<27> <006600660069>\n<2A> <00660069>"), std::string::npos);
  EXPECT_FALSE(cmapReparieren(neu));
}

// Line breaks mean nothing, arrays give each code its own text, and 250 codes make three blocks.
TEST(ToUnicode, NachZeichenNichtNachZeilen) {
  // 0100 to 01F6 are 247 codes, with 0001 to 0003 that makes 250: blocks of 100, 100 and 50. Code
  // 0001 is the contradiction that sets off the repair.
  const std::string neu = cmapReparieren(
                              "1 beginbfrange <0001>\n<0003> [<0041>\n<D83DDE00> <0043>]\n<0100><01F6> <00010100> "
                              "endbfrange\n1 beginbfchar<0001>\n<0042>endbfchar")
                              .value();
  EXPECT_TRUE(neu.starts_with("100 beginbfchar\n<0001> <0042>\n<0002> <D83DDE00>\n<0003> <0043>\n<0100> <00010100>\n"));
  EXPECT_NE(neu.find("\n50 beginbfchar\n"), std::string::npos);
}

TEST(ToUnicode, GeteilteGepackteKarteEinmal) {
  // Both fonts name object 8, a packed stream. It is expected back as plain text, without its
  // filter.
  const std::string karte =
      flateSchreiben("1 beginbfrange <20> <21> <0020> endbfrange 1 beginbfchar <21> <0041> endbfchar");
  PdfBau bau = eineSeite().abschnitt(
      {"<< /Type /Font /ToUnicode 8 0 R >>", "<< /Type /Font /ToUnicode 8 0 R >>",
       "<< /Filter /FlateDecode /Length " + std::to_string(karte.size()) + " >>\nstream\n" + karte + "\nendstream"},
      6);
  PdfRoh roh(bau.bytes());
  toUnicodeReparieren(roh);
  EXPECT_EQ(roh.marke(), 1u);
  const PdfDatei neu(roh.nachtragen());
  EXPECT_EQ(neu.stromDaten(8)->text(), "2 beginbfchar\n<20> <0020>\n<21> <0041>\nendbfchar\n");
  EXPECT_FALSE(neu.objekt(8).hat("/Filter"));
}

}  // namespace
}  // namespace ostrel
