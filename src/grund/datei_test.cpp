// Saving must never lose a file: every step of the replacement is made to fail, and the process is killed in the
// middle.
#include "grund/datei.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

#include "grund/text.h"
#include "grund/zeit.h"

using namespace ostrel;
namespace fs = std::filesystem;

namespace {

// Gives each test a folder of its own. `pfad` and `schreiben` take names inside it, while `lesen`
// and `rechte` take whole paths.
struct Datei : testing::Test {
  fs::path ordner;
  void SetUp() override {
    // mkdtemp writes the chosen name over the X's, so this has to be a writable array.
    char muster[] = "/tmp/datei_test.XXXXXX";
    ordner = mkdtemp(muster);
  }
  void TearDown() override {
    // The hook is global and refers to locals of the test that set it; left in place, it would be
    // called by the next test.
    dateiStoerung = nullptr;
    fs::remove_all(ordner);
  }
  std::string pfad(const std::string& name) const { return (ordner / name).string(); }
  std::string schreiben(const std::string& name, const std::string& text, mode_t rechte = 0644) const {
    // The temporary stream closes at the end of this statement, so the text is written before a
    // mode such as 0444 is set.
    std::ofstream(pfad(name)) << text;
    chmod(pfad(name).c_str(), rechte);
    return pfad(name);
  }
  static std::string lesen(const std::string& p) { return std::string(dateiLesen(p).text()); }
  static unsigned rechte(const std::string& p) { return unsigned(fs::status(p).permissions()); }
  // Counts hidden entries and temporary files too, which is how the tests notice leftovers.
  size_t anzahl() const { return size_t(std::distance(fs::directory_iterator(ordner), {})); }
};

TEST_F(Datei, EveryFailingStepKeepsTheOldFileAndLeavesNothingBehind) {
  const std::string ziel = schreiben("a.pdf", "alt", 0600);
  // The last name in each list is the step that finally ends the save. A failing "umbenennen"
  // alone only leads to the detour over the set-aside copy, so a step of that detour has to fail
  // as well. After "einsetzen" the way back still works and restores the old file.
  const std::vector<std::vector<std::string_view>> faelle = {
      {"schreiben"}, {"rechte"}, {"sichern"}, {"umbenennen", "beiseite"}, {"umbenennen", "einsetzen"}};
  for (const auto& schritte : faelle) {
    dateiStoerung = [&](std::string_view s) {
      return std::find(schritte.begin(), schritte.end(), s) == schritte.end() ? 0 : ENOSPC;
    };
    try {
      dateiSicherErsetzen(ziel, Bytes(std::string("neu")));
      FAIL() << schritte.back();
    } catch (const DateiFehler& f) {
      EXPECT_EQ(f.nummer, ENOSPC);
    }
    EXPECT_EQ(lesen(ziel), "alt") << schritte.back();
    EXPECT_EQ(anzahl(), 1u) << schritte.back();
  }
}

// Sticks are pulled out as soon as the window says that the files are there.
TEST_F(Datei, NamesAreOnTheDiskWhenAFileIsDone) {
  std::string letzter;
  // Answers 0, so nothing fails; it only remembers the latest step. "ordner" must come last
  // because flushing the folder before the rename would not cover the new name.
  dateiStoerung = [&](std::string_view s) { return letzter = s, 0; };
  dateiSicherErsetzen(pfad("a.pdf"), Bytes(std::string("a")));
  // Emptied here so that the second check cannot pass on what the first save left.
  EXPECT_EQ(std::exchange(letzter, ""), "ordner");
  neueDatei(ordner.string(), "b.pdf", Bytes(std::string("b")));
  EXPECT_EQ(letzter, "ordner");
}

TEST_F(Datei, WhereRenamingOverAFileFailsTheOldOneStepsAside) {
  const std::string ziel = schreiben("a.pdf", "alt");
  dateiStoerung = [](std::string_view s) { return s == "umbenennen" ? EPERM : 0; };
  dateiSicherErsetzen(ziel, Bytes(std::string("neu")));
  EXPECT_EQ(lesen(ziel), "neu");
  EXPECT_EQ(anzahl(), 1u);

  // Not even the way back works: both versions are still there.
  dateiStoerung = [](std::string_view s) { return s == "umbenennen" || s == "einsetzen" || s == "zurueck" ? EIO : 0; };
  EXPECT_THROW(dateiSicherErsetzen(ziel, Bytes(std::string("dritte"))), DateiFehler);
  EXPECT_EQ(lesen(ziel + ".ostrel-alt"), "neu");
  // These are the set-aside "neu" and the temporary file with "dritte"; the target itself is gone.
  EXPECT_EQ(anzahl(), 2u);
  // Only the folder of the given path counts, so the file need not exist. The temporary file is
  // spared because its target is missing while a set-aside copy exists.
  speicherResteEntfernen(ordner.string() + "/anderes.pdf");
  EXPECT_EQ(anzahl(), 2u) << "the new version, too";

  // A later save must not take the set-aside copy for rubbish.
  dateiStoerung = [](std::string_view s) { return s == "umbenennen" ? EIO : 0; };
  // With no target there is nothing to set aside, so the failed rename is final. Only the
  // temporary file of this save is removed.
  EXPECT_THROW(dateiSicherErsetzen(ziel, Bytes(std::string("vierte"))), DateiFehler);
  EXPECT_EQ(lesen(ziel + ".ostrel-alt"), "neu");
}

TEST_F(Datei, KeepsModeAndLinks) {
  const std::string echt = schreiben("echt.pdf", "alt", 0640);
  fs::create_directory(ordner / "links");
  fs::create_symlink("../echt.pdf", ordner / "links/a.pdf");
  fs::create_symlink("a.pdf", ordner / "links/b.pdf");
  // Each relative link is resolved from its own folder: links/b.pdf leads to links/a.pdf, and that
  // to links/../echt.pdf.
  dateiSicherErsetzen(pfad("links/b.pdf"), Bytes(std::string("neu")));
  EXPECT_EQ(lesen(echt), "neu");
  EXPECT_EQ(rechte(echt), 0640u);
  EXPECT_TRUE(fs::is_symlink(ordner / "links/a.pdf"));
  EXPECT_TRUE(fs::is_symlink(ordner / "links/b.pdf"));
  EXPECT_TRUE(selbeDatei(echt, pfad("links/b.pdf")));
  EXPECT_FALSE(selbeDatei(echt, pfad("ECHT.pdf")));
}

TEST_F(Datei, ReadOnlyFilesStayAndLeftoversGo) {
  const std::string ziel = schreiben("a.pdf", "alt", 0444);
  // Refused because no write bit is set, which holds even for an administrator whom the system
  // would let write.
  EXPECT_THROW(dateiSicherErsetzen(ziel, Bytes(std::string("neu"))), DateiFehler);
  EXPECT_EQ(lesen(ziel), "alt");

  // Nobody holds a lock on this file, and that is what marks it as left over.
  const auto rest = [&] { schreiben("b.pdf.1x2y.ostrel-tmp", "half written by a process that was killed"); };
  rest();
  speicherResteEntfernen(ziel);
  EXPECT_EQ(anzahl(), 1u);
  rest();
  dateiStoerung = [&](std::string_view s) {  // another save meanwhile takes nothing away that is still needed
    if (s != "umbenennen") return 0;
    dateiStoerung = nullptr;
    dateiSicherErsetzen(pfad("c.pdf"), Bytes(std::string("c")));
    speicherResteEntfernen(ziel);
    return 0;
  };
  dateiSicherErsetzen(pfad("d.pdf"), Bytes(std::string("d")));
  EXPECT_EQ(lesen(pfad("d.pdf")), "d");
  // These are a.pdf, c.pdf and d.pdf. The leftover went when the save of d.pdf began, while the
  // temporary file of d.pdf outlived the inner save because it was still locked. Such a lock
  // belongs to the open file, so it also works between two saves in one process.
  EXPECT_EQ(anzahl(), 3u);
}

TEST_F(Datei, NewFilesLongNamesAndFolders) {
  // 251 + 4 = 255 characters, the longest name Linux allows, so the name of the temporary file has
  // to be cut to fit its ending.
  const std::string lang = pfad(std::string(251, 'x') + ".pdf");
  dateiSicherErsetzen(lang, Bytes(std::string("neu")));
  EXPECT_EQ(lesen(lang), "neu");
  EXPECT_THROW(dateiSicherErsetzen(ordner.string(), Bytes(std::string("neu"))), DateiFehler);
  EXPECT_THROW(dateiSicherErsetzen(pfad("fehlt/a.pdf"), Bytes(std::string("neu"))), DateiFehler);
  EXPECT_EQ(neueDatei(ordner, "x.png", {}), pfad("x.png"));
  EXPECT_EQ(neueDatei(ordner, "x.png", {}), pfad("x (2).png"));
  // A dot at the very start begins no ending, so the number goes behind the whole name and not
  // before it.
  EXPECT_EQ(neueDatei(ordner, ".versteckt", {}), pfad(".versteckt"));
  EXPECT_EQ(neueDatei(ordner, ".versteckt", {}), pfad(".versteckt (2)"));
  for (const char* schritt : {"schreiben", "sichern"}) {
    bool zuFrueh = false;
    dateiStoerung = [&](std::string_view s) {
      // Looks at every step whether the final name is already visible; it may appear only once the
      // content is whole.
      zuFrueh |= dateiDa(pfad("y.png"));
      return s == schritt ? ENOSPC : 0;
    };
    EXPECT_THROW(neueDatei(ordner, "y.png", Bytes(std::string("halb"))), DateiFehler);
    EXPECT_FALSE(zuFrueh);
    // The long name, two x.png and two .versteckt: the failed attempts added neither a placeholder
    // nor a temporary file.
    EXPECT_EQ(anzahl(), 5u);
  }
}

TEST_F(Datei, AKilledProcessLeavesAWholeFile) {
  const std::string ziel = schreiben("a.pdf", std::string(300000, 'a'));
  for (int lauf = 0; lauf < 25; ++lauf) {
    const pid_t kind = fork();
    if (kind == 0) {
      // The child saves without end and never returns into the test. Each version consists of one
      // repeated letter, so a mixture of two would show.
      for (char c = 'b';; c = c == 'z' ? 'b' : char(c + 1)) dateiSicherErsetzen(ziel, Bytes(std::string(300000, c)));
    }
    // The wait grows from 2 ms to 18.8 ms over the 25 rounds, so that the kill hits different
    // points of a save.
    usleep(2000 + lauf * 700);
    kill(kind, SIGKILL);
    // Only once the child is gone can nothing change the file between the kill and the check.
    waitpid(kind, nullptr, 0);
    const std::string inhalt = lesen(ziel);
    ASSERT_EQ(inhalt.size(), 300000u);
    ASSERT_EQ(inhalt.find_first_not_of(inhalt[0]), std::string::npos);
  }
}

TEST_F(Datei, WaitsForRunningSaves) {
  EXPECT_FALSE(SpeicherVorgaenge::aktiv());
  // With no save running this has to return at once instead of waiting for one.
  abwarten(SpeicherVorgaenge::abwarten());
  starten(dateiUeberschreiben(pfad("a.pdf"), Bytes(std::string("neu"))));
  // The save must be listed as soon as it is started, or the wait below would find nothing and the
  // file could be read too early.
  EXPECT_TRUE(SpeicherVorgaenge::aktiv());
  abwarten(SpeicherVorgaenge::abwarten());
  EXPECT_EQ(lesen(pfad("a.pdf")), "neu");
  EXPECT_THROW(abwarten(dateiUeberschreiben(pfad("fehlt/a.pdf"), {})), DateiFehler);
  // A save that fails has to leave the list as well, or whoever waits for it would wait for ever.
  EXPECT_FALSE(SpeicherVorgaenge::aktiv());
}

TEST(Zeit, TextsReadBack) {
  // Three and six decimals both come back as written, also for a time before 1970.
  for (const char* text : {"2026-03-07T14:05:09.123", "2026-03-07T14:05:09.123456", "1969-12-31T23:00:00.500"}) {
    const auto zeit = isoLesen(text);
    ASSERT_TRUE(zeit) << text;
    EXPECT_EQ(isoText(*zeit), text);
  }
  // 15:05:09 at one hour ahead is 14:05:09 in UTC; a space may stand in place of the T.
  EXPECT_EQ(isoLesen("2026-03-07T14:05:09Z"), isoLesen("2026-03-07 15:05:09+01:00"));
  // Refused are an empty text, a year alone, month 13, hour 25, a trailing letter and a year too
  // far off.
  for (const char* text : {"", "2026", "2026-13-01", "2026-03-07T25:00", "2026-03-07T14:05:09x", "9999-01-01"})
    EXPECT_FALSE(isoLesen(text)) << text;
}

}  // namespace
