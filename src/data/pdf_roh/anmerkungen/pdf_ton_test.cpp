/*
 * Checks the sound conversion in two ways. Hand-written stream dictionaries go straight into
 * ausPdfTon, and a two-page file goes through writing, saving and reading again, where the
 * recordings must come back unchanged and in their places.
 */
#include "data/pdf_roh/anmerkungen/pdf_ton.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

Bytes pdf(const std::string& objekte) { return "%PDF-1.7\n" + objekte + "trailer << /Root 1 0 R >>\n"; }

Bytes wav(int bits, std::string proben) {
  return wavSchreiben({.bits = bits, .kanaele = 1, .rate = 8000, .proben = std::move(proben)});
}

TEST(PdfTon, FremdeFormen) {
  const PdfDatei datei(pdf("1 0 obj << >> endobj\n"));
  // Gives the bits and the samples as one text, such as "8:abc", and an empty text for what is
  // refused.
  const auto lesen = [&](const char* dict, std::string daten) {
    const auto ton = ausPdfTon(datei, PdfWert::aus(dict), daten);
    return ton ? std::to_string(ton->bits) + ":" + std::string(ton->proben.text()) : "";
  };
  // Five bytes hold two whole samples: each pair is swapped and the "e" falls away. The next line
  // has no /E, so the highest bit of 0x81 is turned over as well.
  EXPECT_EQ(lesen("<< /R 8000 /B 16 /E /Signed >>", "abcde"), "16:badc");
  EXPECT_EQ(lesen("<< /R 8000 /B 16 >>", "\x81z"), "16:z\x01");
  // The rate is rounded, not refused, and one channel with 8 bits is assumed.
  EXPECT_EQ(lesen("<< /R 7999.5 >>", "abc"), "8:abc");
  EXPECT_EQ(lesen("<< /R 8000 /E /Signed >>", "\x81"), "8:\x01");
  for (const char* fremd :
       {"<< >>", "<< /R 8000 /B 24 >>", "<< /R 8000 /E /muLaw >>", "<< /R 8000 /C 0 >>", "<< /R -1 >>"})
    EXPECT_EQ(lesen(fremd, "abc"), "") << fremd;
}

TEST(PdfTon, AufnahmenBleibenBeiIhrenNotizen) {
  // The second note has no recording, the fourth annotation belongs to another program.
  PdfRoh roh(
      pdf("1 0 obj << /Pages 2 0 R >> endobj\n"
          "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >> endobj\n"
          "3 0 obj << /Type /Page /Parent 2 0 R >> endobj\n"
          "4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R] >> endobj\n"
          "5 0 obj << /Subtype /Stamp /OstrelTon (t1x0) /OstrelDaten ({\"art\":\"ton\"}) /Contents (Ton) >> endobj\n"
          "6 0 obj << /Subtype /Stamp /OstrelTon (t1x1) /OstrelDaten ({\"art\":\"ton\"}) >> endobj\n"
          "7 0 obj << /Subtype /Stamp /OstrelTon (t1x2) /OstrelDaten ({\"art\":\"ton\"}) >> endobj\n"
          "8 0 obj << /Subtype /Sound /Sound 99 0 R >> endobj\n"
          "9 0 obj << /Subtype /Stamp /OstrelDaten ({\"art\":\"stempel\"}) >> endobj\n"));
  const Bytes eins = wav(16, "abcd"), drei = wav(8, "xyz");
  // "kein WAV" cannot be parsed, so object 6 stays a placeholder and must still take up the second
  // place when reading.
  tonAnnotationenSchreiben(roh, {{"t1x0", eins}, {"t1x1", std::string("kein WAV")}, {"t1x2", drei}});

  const PdfDatei neu(roh.nachtragen());
  const PdfWert notiz = neu.objekt(5);
  EXPECT_TRUE(notiz["/Subtype"].istName("/Sound") && notiz["/Name"].istName("/Speaker") && !notiz.hat("/OstrelTon"));
  EXPECT_EQ(notiz["/Contents"].text(), "Ton");
  EXPECT_TRUE(neu.wert(notiz["/Sound"], "/E").istName("/Signed"));
  const SeitenToene toene = ostrelToeneLesen(neu);
  // The first page has no sound notes and therefore no entry; the only key is 1.
  ASSERT_EQ(toene.size(), 1u);
  // The foreign /Sound and the stamp with another "art" leave no gap. Comparing whole WAV files
  // shows that swapping and compressing are undone exactly.
  EXPECT_EQ(toene.at(1), (std::vector<std::optional<Bytes>>{eins, {}, drei}));
}

}  // namespace
}  // namespace ostrel
