/*
 * Runs the sound device against real GStreamer pipelines, with a generated tone and a sink without
 * hardware in place of microphone and loudspeaker.
 */
#include "data/plattform/ton_geraet.h"

#include <gtest/gtest.h>

using namespace ostrel;

namespace {

// Source and sink are global, so each test puts the old values back for the next one.
struct TonTest : testing::Test {
  const std::string quelle = tonQuelle, senke = tonSenke;
  TonGeraet geraet;
  ~TonTest() override { tonQuelle = quelle, tonSenke = senke; }
};

}  // namespace

TEST_F(TonTest, RecordsATestToneAndPlaysItToTheEnd) {
  tonQuelle = "audiotestsrc is-live=true wave=square volume=0.5";
  // With sync=true the sink keeps to the clock; otherwise the playback could be over before spielt
  // is first asked.
  tonSenke = "fakesink sync=true";
  EXPECT_FALSE(abwarten(geraet.beenden()));
  abwarten(geraet.aufnehmen());
  // A square wave at half volume peaks at 20 · log10(0.5), about −6 dB.
  EXPECT_TRUE(Schleife::instanz().laufenBis([&] { return geraet.pegel() > -8 && geraet.pegel() < -4; }, 5000));
  const auto wav = abwarten(geraet.beenden());
  ASSERT_TRUE(wav);
  const auto ton = wavLesen(*wav);
  ASSERT_TRUE(ton);
  EXPECT_EQ(std::tuple(ton->bits, ton->kanaele, ton->rate), std::tuple(16, 1, 16000u));
  EXPECT_GT(tonDauer(*ton), std::chrono::milliseconds(100));
  abwarten(geraet.abspielen(*wav));
  EXPECT_TRUE(geraet.spielt());
  EXPECT_TRUE(Schleife::instanz().laufenBis([&] { return !geraet.spielt(); }, 10000));
}

TEST_F(TonTest, TellsWhatIsMissing) {
  tonQuelle = "gibtesnicht";
  EXPECT_THROW(abwarten(geraet.aufnehmen()), TonFehlt);
  // The element exists but its file does not, so this is the general failure rather than TonFehlt.
  tonQuelle = "filesrc location=/gibt/es/nicht";
  EXPECT_THROW(abwarten(geraet.aufnehmen()), ZustandFehler);
  tonSenke = "fakesink";
  EXPECT_THROW(abwarten(geraet.abspielen(Bytes(std::string("kein Ton")))), ZustandFehler);
}
