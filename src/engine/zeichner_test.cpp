// Files that harm a program which trusts them, and processes that end: everything else goes on.
#include "engine/zeichner.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>

#include "engine/dokument.h"
#include "engine/test_boese.h"

namespace ostrel {
namespace {

using Uhr = std::chrono::steady_clock;

int msSeit(Uhr::time_point anfang) {
  return int(std::chrono::duration_cast<std::chrono::milliseconds>(Uhr::now() - anfang).count());
}

std::optional<PdfImage> gemalt(const PdfPagePtr& seite, bool ohneGrenze = false) {
  return abwarten(seite->render({.fullWidth = 300, .fullHeight = 400, .ohneGrenze = ohneGrenze}));
}

class Zeichnerei : public testing::Test {
 protected:
  Zeichnerei() { Zeichner::rechnenHoechstens = 300; }
  ~Zeichnerei() override { Zeichner::rechnenHoechstens = 10'000; }
};

TEST_F(Zeichnerei, BoeseDateienHaltenNichtsAuf) {
  for (const auto& [was, daten] : boeseDateien()) {
    SCOPED_TRACE(was);
    bool fertig = false, bild = true;
    starten([](Bytes daten, bool* fertig, bool* bild) -> Aufgabe<> {
      try {
        const auto d = co_await PdfDocument::openData(daten);
        *bild = (co_await d->pages().at(0)->render({.fullWidth = 300, .fullHeight = 400})).has_value();
        co_await d->pages()[0]->loadText();
      } catch (const PdfException& e) {
        EXPECT_EQ(e.errorCode, FPDF_ERR_FORMAT);
        *bild = false;
      }
      *fertig = true;
    }(daten, &fertig, &bild));
    int laengste = 0;  // that other work of PDFium had to wait
    while (!fertig) {
      const auto anfang = Uhr::now();
      abwarten(BackgroundWorker::compute([] {}));
      laengste = std::max(laengste, msSeit(anfang));
      Schleife::instanz().laufenBis([&] { return fertig; }, 20);
    }
    EXPECT_LT(laengste, 500);
    EXPECT_FALSE(bild);
  }
}

TEST_F(Zeichnerei, SchwereSeitenGehenOhneGrenze) {
  Zeichner::rechnenHoechstens = 10;
  std::string viele;
  for (int i = 0; i < 10'000; ++i) viele += "0 0 m 100 400 200 0 300 " + std::to_string(i % 400) + " c S ";
  const auto d = abwarten(
      PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 9 9]"}, {viele, "/MediaBox [0 0 300 400]"}}), {}, true));
  EXPECT_FALSE(gemalt(d->pages()[1]));
  EXPECT_TRUE(gemalt(d->pages()[1], true));
}

TEST_F(Zeichnerei, WerDieProzesseBeendetSchadetKeinerSeite) {
  std::vector<Testseite> seiten(40, {"0 0 1 rg 0 0 300 400 re f", "/MediaBox [0 0 300 400]"});
  const auto d = abwarten(PdfDocument::openData(testPdf(seiten)));
  int fertig = 0, gut = 0;
  for (const auto& s : d->pages())
    starten([](PdfPagePtr s, int* fertig, int* gut) -> Aufgabe<> {
      const auto bild = co_await s->render({.fullWidth = 900, .fullHeight = 1200});
      *gut += bild && bild->pixels[0] == 255;
      ++*fertig;
    }(s, &fertig, &gut));
  for (int i = 0; i < 12; ++i) {
    for (const int id : Zeichner::prozesse()) kill(id, SIGKILL);
    Schleife::instanz().laufenBis([&] { return fertig == 40; }, 60);
  }
  Schleife::instanz().laufenBis([&] { return fertig == 40; }, 30000);
  EXPECT_EQ(gut, 40);
}

// Libraries fork, too, and their processes hold all that the program had open.
TEST_F(Zeichnerei, WerVomProgrammAbstammtHaeltNichtsAuf) {
  Zeichner::leerlauf = 50;
  const auto d = abwarten(PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 300 400]"}})));
  EXPECT_TRUE(gemalt(d->pages()[0]));
  const pid_t abkomme = fork();
  if (abkomme == 0) {
    alarm(3);
    pause();
  }
  Schleife::instanz().laufenBis([] { return false; }, 300);  // the process has ended
  const auto anfang = Uhr::now();
  EXPECT_TRUE(gemalt(d->pages()[0]));
  EXPECT_LT(msSeit(anfang), 2000);
  kill(abkomme, SIGKILL);
  waitpid(abkomme, nullptr, 0);
  Zeichner::leerlauf = 10'000;
}

TEST_F(Zeichnerei, AbgesagtesEndetBald) {
  Zeichner::rechnenHoechstens = 10'000;
  const auto d = abwarten(PdfDocument::openData(boeseDateien().back().second));
  PdfPageRenderCancellationToken abbruch;
  bool fertig = false;
  starten([](PdfPagePtr s, PdfPageRenderCancellationToken t, bool* fertig) -> Aufgabe<> {
    co_await s->render({.fullWidth = 300, .fullHeight = 400, .cancellationToken = t});
    *fertig = true;
  }(d->pages()[0], abbruch, &fertig));
  Schleife::instanz().laufenBis([] { return false; }, 100);
  const auto anfang = Uhr::now();
  abbruch.cancel();
  Schleife::instanz().laufenBis([&] { return fertig; }, 5000);
  EXPECT_LT(msSeit(anfang), 1000);
  EXPECT_TRUE(abwarten(d->pages()[0]->harmlos()));  // that says nothing about the page
}

}  // namespace
}  // namespace ostrel
