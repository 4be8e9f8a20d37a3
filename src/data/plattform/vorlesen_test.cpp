/*
 * Drives Vorlesen with a speech service that finishes a sentence only when its signal is set, so
 * the tests decide how far the reading gets. They alternate between an operation, awaited with
 * abwarten, and ruhe, which lets the event loop run until it is idle. Each sentence that begins is
 * added to gesagt with a "|", repeated ones too, so that string shows the order of events.
 */
#include "data/plattform/vorlesen.h"

#include <gtest/gtest.h>

#include "grund/schleife.h"

using namespace ostrel;

namespace {

struct TestSprecher : Sprecher {
  std::string gesagt;
  Signal<int> ende;
  bool stumm = false;
  Aufgabe<> einstellen(std::string, double, double) override {
    if (stumm) throw std::runtime_error("none");
    co_return;
  }
  Aufgabe<> sprechen(std::string text) override {
    gesagt += text + "|";
    // Each sentence gets a fresh signal. The local copy keeps this call waiting on its own one
    // after a later sentence has replaced the member.
    ende = {};
    const Signal<int> dieses = ende;
    co_await dieses;
  }
  Aufgabe<> stoppen() override {
    // Stopping lets the pending sprechen return, which is what the reading loop relies on to
    // notice that it was replaced.
    ende.setzen(0);
    co_return;
  }
};

// The reading loop is started without being awaited, so it has to be given time before anything is
// checked.
void ruhe() {
  Schleife::instanz().laufenBis([] { return Schleife::instanz().ruhig(); });
}

TEST(Vorlesen, ReadsPausesJumpsAndEnds) {
  const auto s = std::make_shared<TestSprecher>();
  const auto v = std::make_shared<Vorlesen>(s);
  int gezeigt = -1;
  v->beiSeite = [&](int seite) { gezeigt = seite; };
  const auto weiter = [&] {
    s->ende.setzen(0);
    ruhe();
  };
  abwarten(v->beginnen({{0, "a"}, {0, "b"}, {1, "c"}}, "de"));
  ruhe();
  weiter();
  EXPECT_EQ(s->gesagt, "a|b|");
  abwarten(v->pauseUmschalten());
  abwarten(v->springen(1));
  ruhe();
  EXPECT_EQ(s->gesagt + std::to_string(gezeigt), "a|b|1");  // turned to, not read yet
  abwarten(v->pauseUmschalten());
  ruhe();
  // "c" is the last piece, so the jump stays on it and starts it again.
  abwarten(v->springen(5));
  ruhe();
  abwarten(v->einstellen(9, {}));
  ruhe();
  EXPECT_EQ(s->gesagt, "a|b|c|c|c|");  // each time from its beginning
  EXPECT_EQ(v->tempo(), 2);
  // Finishing "c" leaves no piece and there is no `mehr`, so the reading ends.
  weiter();
  EXPECT_FALSE(v->laeuft());
}

TEST(Vorlesen, GoesOnWithTheNextPageAndTellsThatThereIsNoService) {
  const auto s = std::make_shared<TestSprecher>();
  const auto v = std::make_shared<Vorlesen>(s);
  int seite = 0;
  // Gives one more page and then nothing, which means the end.
  abwarten(v->beginnen({{0, "a"}}, "de", [&]() -> Aufgabe<std::vector<LeseStueck>> {
    if (++seite > 1) co_return std::vector<LeseStueck>{};
    co_return std::vector<LeseStueck>{{seite, "b"}};
  }));
  for (int i = 0; i < 2; ++i) {
    ruhe();
    s->ende.setzen(0);
  }
  // After "a" and "b" are finished, this run lets the loop receive the empty answer.
  ruhe();
  EXPECT_EQ(s->gesagt, "a|b|");
  EXPECT_FALSE(v->laeuft());
  s->stumm = true;
  // beginnen awaits the service before it starts the loop, so the exception reaches the caller
  // instead of being swallowed in lesen.
  EXPECT_ANY_THROW(abwarten(v->beginnen({{0, "a"}}, "de")));
  EXPECT_FALSE(v->laeuft());
}

TEST(Vorlesen, SplitsPagesIntoSentences) {
  std::string aus;
  // A single line end joins a sentence, an empty line ends one even without a full stop, as after
  // the heading.
  for (const auto& s : leseStuecke(3, "Ein Satz, der\nweitergeht. Noch einer?\n\nÜberschrift\n\nEnde.", "de"))
    aus += s.text + "|";
  EXPECT_EQ(aus, "Ein Satz, der weitergeht.|Noch einer?|Überschrift|Ende.|");
}

}  // namespace
