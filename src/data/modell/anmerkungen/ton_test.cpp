/*
 * Feeds the reader with files put together byte by byte, and the writer's output back to the
 * reader. The helpers build the header, so that a case varies just the format, the channels, the
 * bits and the chunks that follow.
 */
#include "data/modell/anmerkungen/ton.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

std::string zahl(uint64_t wert, int bytes) {
  std::string aus;
  for (; bytes > 0; --bytes, wert >>= 8) aus += char(wert);
  return aus;
}

// An unknown chunk of three bytes and its padding stand before "fmt ", so each of these files also
// checks that the reader skips chunks and keeps to even offsets.
std::string wav(uint32_t format, uint32_t kanaele, uint32_t bits, const std::string& rest) {
  return "RIFF" + zahl(0, 4) + "WAVEodd " + zahl(3, 4) + "abc" + zahl(0, 1) + "fmt " + zahl(16, 4) + zahl(format, 2) +
         zahl(kanaele, 2) + zahl(44100, 4) + zahl(0, 6) + zahl(bits, 2) + rest;
}

TEST(Wav, Lesen) {
  const std::string daten(1001, 'x');
  EXPECT_EQ(wavLesen(wav(1, 2, 16, "data" + zahl(1001, 4) + daten))->proben.size(), 1000u);
  // A length of 0, or one beyond the end as in the next case, means the rest of the file.
  EXPECT_EQ(wavLesen(wav(1, 1, 8, "data" + zahl(0, 4) + daten))->proben.size(), 1001u);  // never finished
  EXPECT_EQ(wavLesen(wav(1, 1, 8, "data" + zahl(0xFFFFFFFF, 4) + daten))->proben.size(), 1001u);
  EXPECT_FALSE(wavLesen(wav(3, 1, 16, "data" + zahl(4, 4) + "abcd")));
  EXPECT_FALSE(wavLesen(wav(1, 1, 24, "data" + zahl(4, 4) + "abcd")));
  EXPECT_FALSE(wavLesen(wav(1, 0, 16, "data" + zahl(4, 4) + "abcd")));
  EXPECT_FALSE(wavLesen(wav(1, 1, 16, "")));
  EXPECT_FALSE(wavLesen(Bytes()));
  // One byte more than the limit.
  EXPECT_FALSE(wavLesen(wav(1, 1, 8, "data" + zahl(0, 4) + std::string(TON_GRENZE + 1, 'x'))));
}

TEST(Wav, ErweitertesFormat) {
  // The real format, 1, lies at offset 2 + 2 + 4 + 6 + 2 + 8 = 24 of the 40 bytes.
  const std::string kopf = "fmt " + zahl(40, 4) + zahl(0xFFFE, 2) + zahl(1, 2) + zahl(8000, 4) + zahl(0, 6) +
                           zahl(16, 2) + zahl(0, 8) + zahl(1, 2) + zahl(0, 14);
  EXPECT_EQ(wavLesen("RIFF" + zahl(0, 4) + "WAVE" + kopf + "data" + zahl(2, 4) + "ab")->rate, 8000u);
}

TEST(Wav, SchreibenUndDauer) {
  const Bytes datei = wavSchreiben({.bits = 16, .kanaele = 1, .rate = 44100, .proben = std::string(88200, 'x')});
  EXPECT_EQ(datei.size(), 88244u);
  EXPECT_EQ(wavDauer(datei), std::chrono::seconds(1));
  EXPECT_FALSE(wavDauer(std::string("RIFF")));
  EXPECT_EQ(dauerText(std::chrono::milliseconds(1999)), "0:01");
  EXPECT_EQ(dauerText(std::chrono::seconds(65)), "1:05");
  EXPECT_EQ(dauerText(std::chrono::hours(1)), "60:00");
}

}  // namespace
}  // namespace ostrel
