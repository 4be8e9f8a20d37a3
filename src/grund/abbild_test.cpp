#include "grund/abbild.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "grund/datei.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

namespace fs = std::filesystem;

class Abbild : public testing::Test {
 protected:
  Abbild() { ordner = mkdtemp(vorlage); }
  ~Abbild() override { fs::remove_all(ordner); }
  std::string datei(const std::string& inhalt) {
    std::ofstream(ordner / "a.pdf", std::ios::binary) << inhalt;
    return ordner / "a.pdf";
  }
  char vorlage[32] = "/tmp/ostrel_abbildXXXXXX";
  fs::path ordner;
};

TEST_F(Abbild, NurGrosseDateien) {
  EXPECT_EQ(DateiAbbild::abGroesse(), 8388608u);
  EXPECT_FALSE(DateiAbbild::istAbbild(abwarten(DateiAbbild::lesen(datei(std::string(8388607, 'x'))))));
  EXPECT_TRUE(DateiAbbild::istAbbild(abwarten(DateiAbbild::lesen(datei(std::string(8388608, 'x'))))));
  EXPECT_THROW(abwarten(DateiAbbild::lesen(ordner / "fehlt.pdf")), DateiFehler);
  ASSERT_EQ(mkfifo((ordner / "rohr.pdf").c_str(), 0600), 0);
  EXPECT_THROW(abwarten(DateiAbbild::lesen(ordner / "rohr.pdf")), DateiFehler);  // nobody writes into it
}

TEST_F(Abbild, DasOriginalDarfVerschwinden) {
  const std::string inhalt(9 << 20, 'x'), pfad = datei(inhalt);
  const Bytes daten = abwarten(DateiAbbild::lesen(pfad));
  ASSERT_TRUE(DateiAbbild::istAbbild(daten));
  fs::resize_file(pfad, 0);
  EXPECT_TRUE(daten.text() == inhalt);
}

TEST_F(Abbild, AuslagernBehaeltDenInhalt) {
  const Bytes klein(std::string("abc")), gross(std::string(9 << 20, 'y'));
  EXPECT_EQ(abwarten(DateiAbbild::auslagern(klein)).data(), klein.data());
  const Bytes bild = abwarten(DateiAbbild::auslagern(gross));
  EXPECT_TRUE(DateiAbbild::istAbbild(bild));
  EXPECT_EQ(bild, gross);
  EXPECT_EQ(abwarten(DateiAbbild::auslagern(bild)).data(), bild.data());
}

TEST_F(Abbild, VerlaengertOhneKopie) {
  const std::string inhalt = std::string(9 << 20, 'x') + "Rest";
  const Bytes bild = abwarten(DateiAbbild::lesen(datei(inhalt)));
  const size_t vorn = DateiAbbild::ganzeSeiten(bild);
  ASSERT_EQ(vorn, size_t{9 << 20});
  for (const size_t dazu : {size_t{10}, DateiAbbild::abGroesse() + 7}) {
    const std::string ende = "Rest" + std::string(dazu, 'y');
    const Bytes lang = DateiAbbild::verlaengert(bild, abwarten(DateiAbbild::auslagern(Bytes(ende))));
    EXPECT_TRUE(lang.text() == inhalt.substr(0, vorn) + ende);
    EXPECT_EQ(DateiAbbild::ganzeSeiten(lang), 0u);
    EXPECT_EQ(abwarten(DateiAbbild::auslagern(lang)), lang);
  }
  EXPECT_EQ(DateiAbbild::ganzeSeiten(Bytes(inhalt)), 0u);

  // Changes in the old part reach the written file, too, and not the image.
  const Bytes geflickt = DateiAbbild::verlaengert(bild, Bytes(std::string("Ende")), {{5, "abc"}, {vorn - 1, "de"}});
  std::string soll = inhalt.substr(0, vorn) + "Ende";
  soll.replace(5, 3, "abc").replace(vorn - 1, 2, "de");
  EXPECT_TRUE(geflickt.text() == soll);
  const std::string ziel = ordner / "geflickt";
  abwarten(dateiUeberschreiben(ziel, geflickt));
  EXPECT_TRUE(dateiLesen(ziel).text() == soll);
  EXPECT_TRUE(bild.text() == inhalt);
}

TEST_F(Abbild, StueckweiseGeschriebenes) {
  const auto stueck = [](int i) { return std::string(1'000'003, char('a' + i)); };
  const auto schreiben = [&](int stuecke) {
    AbbildSchreiber s;
    for (int i = 0; i < stuecke; ++i) s.anfuegen(stueck(i));
    return s.fertig();
  };
  const auto stimmt = [&](const Bytes& daten, int stuecke) {
    std::string alles;
    for (int i = 0; i < stuecke; ++i) alles += stueck(i);
    return daten.text() == alles;
  };
  EXPECT_TRUE(AbbildSchreiber().fertig().empty());
  const Bytes klein = schreiben(3), gross = schreiben(20);
  EXPECT_TRUE(stimmt(klein, 3) && !DateiAbbild::istAbbild(klein));
  EXPECT_TRUE(stimmt(gross, 20) && DateiAbbild::istAbbild(gross));

  // The disk is full half way: it goes on in memory.
  rlimit alt;
  getrlimit(RLIMIT_FSIZE, &alt);
  const rlimit wenig{12'500'000, alt.rlim_max};
  const auto vorher = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &wenig);
  const Bytes ohnePlatz = schreiben(20);
  setrlimit(RLIMIT_FSIZE, &alt);
  std::signal(SIGXFSZ, vorher);
  EXPECT_TRUE(stimmt(ohnePlatz, 20) && !DateiAbbild::istAbbild(ohnePlatz));
}

}  // namespace
}  // namespace ostrel
