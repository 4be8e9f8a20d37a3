// Files that harm a program which trusts them, and processes that end: everything else goes on.
#include "engine/zeichner.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/dokument.h"
#include "engine/test_boese.h"

namespace ostrel {
namespace {

std::optional<PdfImage> gemalt(const PdfPagePtr& seite, bool ohneGrenze = false) {
  return abwarten(seite->render({.fullWidth = 300, .fullHeight = 400, .ohneGrenze = ohneGrenze}));
}

// The limit is a static value shared by all tests. The destructor puts 10'000 back, so a test may
// overwrite it without cleaning up.
class Zeichnerei : public testing::Test {
 protected:
  Zeichnerei() { Zeichner::rechnenHoechstens = 300; }
  ~Zeichnerei() override { Zeichner::rechnenHoechstens = 10'000; }
};

TEST_F(Zeichnerei, BoeseDateienHaltenNichtsAuf) {
  for (const auto& [was, daten] : boeseDateien()) {
    SCOPED_TRACE(was);
    // `bild` starts as true, so only a drawing without a result or the handler below can make it
    // false.
    bool fertig = false, bild = true;
    // The lambda captures nothing because its closure is gone after this statement, while the
    // coroutine may still run and keeps its parameters. The pointers stay valid because the loop
    // below ends only once `fertig` is set.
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
    double laengste = 0;  // that other work of PDFium had to wait
    while (!fertig) {
      laengste = std::max(laengste, msFuer([] { abwarten(BackgroundWorker::compute([] {})); }));
      Schleife::instanz().laufenBis([&] { return fertig; }, 20);
    }
    EXPECT_LT(laengste, 500);
    EXPECT_FALSE(bild);
  }
}

TEST_F(Zeichnerei, SchwereSeitenGehenOhneGrenze) {
  std::string viele;
  for (int i = 0; i < 30'000; ++i) viele += "0 0 m 100 400 200 0 300 " + std::to_string(i % 400) + " c S ";
  const auto d = abwarten(
      PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 9 9]"}, {viele, "/MediaBox [0 0 300 400]"}}), {}, true));
  Zeichner::rechnenHoechstens = 10;  // opening draws, too
  // Page and limit are the same in both calls, so the second one shows that the page is merely
  // slow.
  EXPECT_FALSE(gemalt(d->pages()[1]));
  EXPECT_TRUE(gemalt(d->pages()[1], true));
}

TEST_F(Zeichnerei, WerDieProzesseBeendetSchadetKeinerSeite) {
  std::vector<Testseite> seiten(40, {"0 0 1 rg 0 0 300 400 re f", "/MediaBox [0 0 300 400]"});
  const auto d = abwarten(PdfDocument::openData(testPdf(seiten)));
  int fertig = 0, gut = 0;
  for (const auto& s : d->pages())
    starten([](PdfPagePtr s, int* fertig, int* gut) -> Aufgabe<> {
      // `fertig` also counts pages that come back without a picture; `gut` does not.
      const auto bild = co_await s->render({.fullWidth = 900, .fullHeight = 1200});
      *gut += bild && bild->pixels[0] == 255;
      ++*fertig;
    }(s, &fertig, &gut));
  for (int i = 0; i < 12; ++i) {
    // The list is asked for anew in each round, so processes started since the last one are hit as
    // well.
    for (const int id : Zeichner::prozesse()) kill(id, SIGKILL);
    Schleife::instanz().laufenBis([&] { return fertig == 40; }, 60);
  }
  Schleife::instanz().laufenBis([&] { return fertig == 40; }, 30000);
  EXPECT_EQ(gut, 40);
}

// Libraries fork, too, and their processes hold all that the program had open.
TEST_F(Zeichnerei, WerVomProgrammAbstammtHaeltNichtsAuf) {
  // The fixture does not reset this value, so the last line of the test has to.
  Zeichner::leerlauf = 50;
  const auto d = abwarten(PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 300 400]"}})));
  EXPECT_TRUE(gemalt(d->pages()[0]));
  // The child gets copies of all open descriptors, so what the parent closes later stays open
  // there; hence the fork comes after the first picture. The alarm ends the child if the test
  // never gets to kill it.
  const pid_t abkomme = fork();
  if (abkomme == 0) {
    alarm(30);
    pause();
  }
  const size_t prozesse = Zeichner::prozesse().size();
  Schleife::instanz().laufenBis([&] { return Zeichner::prozesse().size() < prozesse; }, 20000);  // the one that drew
  EXPECT_TRUE(gemalt(d->pages()[0]));
  EXPECT_EQ(waitpid(abkomme, nullptr, WNOHANG), 0);  // nobody had to wait for its end
  kill(abkomme, SIGKILL);
  waitpid(abkomme, nullptr, 0);
  Zeichner::leerlauf = 10'000;
}

TEST_F(Zeichnerei, AbgesagtesEndetBald) {
  // This is above the 5000 waited below, so an end in time comes from the cancelling and not from
  // this limit.
  Zeichner::rechnenHoechstens = 10'000;
  const auto d = abwarten(PdfDocument::openData(boeseDateien().back().second));
  PdfPageRenderCancellationToken abbruch;
  bool fertig = false;
  starten([](PdfPagePtr s, PdfPageRenderCancellationToken t, bool* fertig) -> Aufgabe<> {
    co_await s->render({.fullWidth = 300, .fullHeight = 400, .cancellationToken = t});
    *fertig = true;
  }(d->pages()[0], abbruch, &fertig));
  // The condition never holds, so the loop runs its full 100 and the drawing can begin before it
  // is cancelled.
  Schleife::instanz().laufenBis([] { return false; }, 100);
  abbruch.cancel();
  Schleife::instanz().laufenBis([&] { return fertig; }, 5000);
  EXPECT_TRUE(fertig);                              // by itself the page would take longer
  EXPECT_TRUE(abwarten(d->pages()[0]->harmlos()));  // that says nothing about the page
}

}  // namespace
}  // namespace ostrel
