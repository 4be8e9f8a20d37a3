// Settings, logs and file actions against real files below a fresh XDG_DATA_HOME.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "data/modell/anmerkungen/werkzeug_format.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/json.h"
#include "l10n/sprache.h"

using namespace ostrel;
namespace fs = std::filesystem;

namespace {

// The stream is a temporary: it closes at the end of the statement, so the text is in the file
// before the next line reads it.
void dateiSchreiben(const fs::path& pfad, std::string_view text) { std::ofstream(pfad, std::ios::binary) << text; }
std::string lesen(const fs::path& pfad) { return std::string(dateiLesen(pfad.string()).text()); }

// Each test starts with an empty data folder and no settings file. Windows are played by several
// `Einstellungen` objects over the same file.
struct Plattform : testing::Test {
  fs::path heim = datenOrdner();
  fs::path datei = heim / "einstellungen.json";
  void SetUp() override {
    // Must stand before `remove_all`: a failed ASSERT leaves `SetUp` and skips the test, so a data
    // folder outside /tmp is not emptied.
    ASSERT_NE(heim.string().find("/tmp/"), std::string::npos) << "needs an XDG_DATA_HOME of its own";
    fs::remove_all(heim);
    fs::create_directories(heim);
    // The tests compare messages word for word, in German.
    Sprache::einstellen("de");
  }
  // The hook is global; left set, it would make the writes of later tests fail too.
  void TearDown() override { dateiStoerung = nullptr; }
  // Plays a window that has just started: a new object that knows only what the file holds now.
  static Einstellungen geladen() {
    Einstellungen e;
    e.laden();
    return e;
  }
  Json gespeichert() const { return *jsonLesen(lesen(datei)); }
};

// One file mixes good values with wrong types and ranges. A wrong type falls back to the default
// ("rot" leaves the colour at 0xffd32f2f), a number out of range goes to the nearest limit (9 to
// 5, 1e9 to 200, -3 to 0), and a bad entry drops out of its list alone.
TEST_F(Plattform, SettingsReadBackAndOddValuesLoseOnlyThemselves) {
  dateiSchreiben(datei,
                 R"({"autor":"Eva","farbe":"rot","breite":3,"zuletzt":["a",3],"fangen":{"an":true,"schwelle":"hoch"},
    "tabTitel":3,"mausradTempo":9,"schriftgroesse":1e9,"vorschauStufe":-3,"radiererDurchmesser":500,"stempelFavoriten":["x",1,null],
    "stempelGroessen":{"a":[10,0],"b":[10],"c":[12,8]},"neuesDokument":{"seiten":2},"stempelMitDatum":false,
    "stempelSammlungen":{"z":["1"],"a":[]},
    "eigeneWerkzeugFormate":{"linie":[{"name":"gut"},{"name":"schlecht","breite":"zwei"},{"name":"auch gut"}]},
    "updateGeprueft":"2026-03-07T14:05:09.123","spaeter":1})");
  Einstellungen e = geladen();
  EXPECT_EQ(e.autor, "Eva");
  EXPECT_EQ(e.farbe, 0xffd32f2f);
  EXPECT_EQ(e.breite, 3);
  // The two lists differ: `zuletzt` turns the number 3 into text, while `stempelFavoriten` drops 1
  // and null.
  EXPECT_EQ(e.zuletzt, (std::vector<std::string>{"a", "3"}));
  // `kante` is not in the file and keeps its default, although its neighbours were read.
  EXPECT_TRUE(e.fangen.an && e.fangen.kante && e.fangen.schwelle == FangSchwelle::hoch);
  EXPECT_EQ(e.tabTitel, "datei");
  EXPECT_EQ(e.mausradTempo, 5);
  EXPECT_EQ(e.schriftgroesse, 200);
  EXPECT_EQ(e.vorschauStufe, 0);
  EXPECT_EQ(e.radiererDurchmesser, 200);
  EXPECT_EQ(e.stempelFavoriten, std::vector<std::string>{"x"});
  // [10,0] has no height and [10] lacks the second number, which leaves only [12,8].
  EXPECT_EQ(e.stempelGroessen.size(), 1u);
  EXPECT_EQ(e.neuesDokument, R"({"seiten":2})");
  // "z" stands before "a" in the file and must stay first: the order is kept, not sorted.
  EXPECT_EQ(e.stempelSammlungen[0].first, "z");
  EXPECT_EQ(e.eigeneWerkzeugFormate.at("linie").size(), 2u);

  e.werkzeugFormate["stift"] = std::make_shared<const WerkzeugFormat>(WerkzeugFormat{.name = "fein", .breite = 0.5});
  // The file says false and true is the default. Saving must take the key out, as the check on
  // `contains` shows, not write true.
  e.stempelMitDatum = true;
  e.speichern();
  // Writing happens in the background; without waiting, the next line could still read the old
  // file.
  abwarten(e.geschrieben());
  const Json j = gespeichert();
  EXPECT_EQ(j["spaeter"], 1);  // a newer version's key survives
  EXPECT_FALSE(j.contains("stempelMitDatum"));
  const Einstellungen wieder = geladen();
  EXPECT_EQ(wieder.werkzeugFormate.at("stift")->breite, 0.5);
  EXPECT_EQ(wieder.updateGeprueft, e.updateGeprueft);
  EXPECT_EQ(wieder.neuesDokument, e.neuesDokument);
}

// Both windows load before either saves, so b knows nothing of a's dark display. Its save must
// change only what b itself changed. `geoeffnet` saves by itself, which is why no `speichern`
// follows.
TEST_F(Plattform, TwoWindowsKeepEachOthersSettings) {
  Einstellungen a = geladen(), b = geladen();
  a.darstellung = "dunkel";
  a.geoeffnet("/a.pdf");
  abwarten(a.geschrieben());
  b.sprache = "fr";
  b.geoeffnet("/b.pdf");
  abwarten(b.geschrieben());
  const Einstellungen c = geladen();
  EXPECT_EQ(c.darstellung, "dunkel");
  EXPECT_EQ(c.sprache, "fr");
  EXPECT_EQ(c.zuletzt, (std::vector<std::string>{"/b.pdf", "/a.pdf"}));
}

// Three-way merge against what each window last saw. Both start from alt and weg; a adds Mangel, b
// removes weg and adds Freigabe. Expected are Freigabe, alt and Mangel: weg stays gone although a
// still had it.
TEST_F(Plattform, TwoWindowsMergeTheirListsEntryByEntry) {
  const auto namen = [](const Einstellungen& e) {
    std::string aus;
    for (const KommentarStil& s : e.stile) aus += s.name + " ";
    return aus;
  };
  Einstellungen a = geladen();
  a.stile = {{.name = "alt"}, {.name = "weg"}};
  a.stempelFavoriten = {"x"};
  a.speichern();
  abwarten(a.geschrieben());
  // Loaded here, between a's two saves, so b's starting point is alt, weg and the favourite x.
  Einstellungen b = geladen();
  a.stile = {{.name = "alt", .breite = 5}, {.name = "weg"}, {.name = "Mangel"}};
  a.stempelFavoriten.clear();
  a.speichern();
  abwarten(a.geschrieben());
  b.stile = {{.name = "alt"}, {.name = "Freigabe"}};
  // b still holds x, which a has just removed. As x is no addition of b, only y may reach the
  // file.
  b.stempelFavoriten.push_back("y");
  b.speichern();
  abwarten(b.geschrieben());
  const auto format = [](const char* name) {
    return std::make_shared<const WerkzeugFormat>(WerkzeugFormat{.name = name});
  };
  a.eigeneWerkzeugFormate["rechteck"] = {format("Mangel")};  // the first ones of all
  a.speichern();
  abwarten(a.geschrieben());
  // b has not loaded since a wrote its format under this key; the two lists must join, not replace
  // each other.
  b.eigeneWerkzeugFormate["rechteck"] = {format("Freigabe")};
  b.speichern();
  abwarten(b.geschrieben());
  const Einstellungen c = geladen();
  EXPECT_EQ(namen(c), "Freigabe alt Mangel ");
  EXPECT_EQ(c.stempelFavoriten, std::vector<std::string>{"y"});
  EXPECT_EQ(c.eigeneWerkzeugFormate.at("rechteck").size(), 2u);
}

// The session in the file is shared by all open windows: each one adds and removes only its own
// paths, and a window that starts alone replaces what was left from before.
TEST_F(Plattform, AWindowLeavesTheSessionOfTheOthers) {
  using Pfade = std::vector<std::string>;
  Einstellungen a = geladen();
  a.sitzungMerken({"/a", "/b"});
  abwarten(a.geschrieben());
  Einstellungen morgen = geladen();  // alone: it begins anew
  morgen.sitzungMerken({"/c"});
  abwarten(morgen.geschrieben());
  EXPECT_EQ(geladen().sitzung, Pfade{"/c"});

  // A flock belongs to the open file description, not to the process, so this shared lock can
  // stand for a second window that is open. From here on a new window adds to the session and no
  // longer replaces it.
  const int anderes = open((heim / "fenster.sperre").c_str(), O_RDWR | O_CREAT, 0600);
  ASSERT_EQ(flock(anderes, LOCK_SH), 0);
  Einstellungen rechnung = geladen();
  rechnung.sitzungMerken({"/d"});
  abwarten(rechnung.geschrieben());
  EXPECT_EQ(geladen().sitzung, (Pfade{"/d", "/c"}));
  // An empty list takes back only this window's "/d"; "/c" of the other window stays.
  rechnung.sitzungMerken({});
  abwarten(rechnung.geschrieben());
  EXPECT_EQ(geladen().sitzung, Pfade{"/c"});

  rechnung.sitzungMerken({"/c", "/e"});  // open in both windows, and closed in one
  abwarten(rechnung.geschrieben());
  // "/c" was in this window's last list and is missing now, so it leaves the file, even though
  // `morgen` has it open too.
  rechnung.sitzungMerken({"/e"});
  abwarten(rechnung.geschrieben());
  EXPECT_EQ(geladen().sitzung, Pfade{"/e"});
  // The closing window puts its own "/c" back, which the other one had taken out.
  abwarten(morgen.sitzungHinterlassen());
  EXPECT_EQ(geladen().sitzung, (Pfade{"/c", "/e"}));
  close(anderes);
}

// The text breaks off in the middle of a string. Loading takes the backup instead, and after the
// next save the damaged text must still exist, unchanged and exactly once, under another name.
TEST_F(Plattform, DamagedSettingsAreSetAsideAndTheBackupServes) {
  dateiSchreiben(datei, R"({"autor":"Ev)");
  dateiSchreiben(heim / "einstellungen.json.bak", R"({"autor":"Eva"})");
  Einstellungen e = geladen();
  EXPECT_EQ(e.autor, "Eva");
  e.speichern();
  abwarten(e.geschrieben());
  int beschaedigte = 0;
  for (const auto& eintrag : fs::directory_iterator(heim))
    if (eintrag.path().string().find(".beschaedigt-") != std::string::npos) {
      ++beschaedigte;
      EXPECT_EQ(lesen(eintrag.path()), R"({"autor":"Ev)");
    }
  EXPECT_EQ(beschaedigte, 1);
}

// The second `speichern` brings no new change, yet the session of the first must arrive. A failed
// write may therefore not count as what the file holds.
TEST_F(Plattform, AFailedSaveIsMadeUpForByTheNext) {
  Einstellungen e = geladen();
  // The hook is given the name of a step and answers with an errno; 0 lets the step pass.
  dateiStoerung = [](std::string_view s) { return s == "schreiben" ? ENOSPC : 0; };
  e.sitzungMerken({"/a.pdf"});
  abwarten(e.geschrieben());
  EXPECT_FALSE(fs::exists(datei));
  dateiStoerung = nullptr;
  e.speichern();
  abwarten(e.geschrieben());
  EXPECT_EQ(gespeichert()["sitzung"], Json::array({"/a.pdf"}));
}

TEST_F(Plattform, ErrorLogRollsOver) {
  FehlerProtokoll::einrichten();
  const fs::path log = heim / "fehlerprotokoll.txt", alt = heim / "fehlerprotokoll.alt.txt";
  EXPECT_FALSE(FehlerProtokoll::vorhanden());
  // Exactly the limit, and only more than the limit rolls over. The first entry is therefore still
  // appended here; the second finds the file too large and moves it away.
  dateiSchreiben(log, std::string(524288, 'x'));
  FehlerProtokoll::schreiben("erster", "Zone");
  EXPECT_FALSE(fs::exists(alt));
  FehlerProtokoll::schreiben(std::make_exception_ptr(FormatFehler("kaputt")), "Öffnen");
  EXPECT_TRUE(fs::exists(alt));
  // The search starts after the time stamp, which differs in every run.
  EXPECT_NE(lesen(log).find(" Ostrel 0.70.0 linux [Öffnen]\nFormatFehler: kaputt\n\n"), std::string::npos);
  EXPECT_EQ(FehlerProtokoll::inhalt().size(), lesen(alt).size() + lesen(log).size());
}

TEST_F(Plattform, FailuresInOneSentence) {
  // `auto` keeps the exact type of each exception, on which the choice of the sentence depends.
  const auto text = [](auto f) { return fehlerText(std::make_exception_ptr(f)); };
  EXPECT_EQ(text(PdfPasswordException("x")), "Das Kennwort ist falsch.");
  EXPECT_EQ(text(PdfException("x")), "Die Datei ist beschädigt oder kein gültiges PDF.");
  EXPECT_NE(text(PdfException("x", 5)).find("verschlüsselt"), std::string::npos);
  EXPECT_EQ(text(DateiFehler("x", "/y", EACCES)),
            "Keine Berechtigung für diesen Ort. Die Datei wurde nicht verändert.");
  EXPECT_EQ(text(DateiFehler("x", "/y", EIO)), "Die Datei konnte nicht gelesen oder geschrieben werden.");
  EXPECT_EQ(text(FormatFehler("Kein RTF")), "Kein RTF");
  EXPECT_EQ(text(std::runtime_error(std::string(120, 'a'))), "Unerwarteter Fehler: " + std::string(120, 'a'));
  // 120 units stay whole; 121 are cut to 117 and an ellipsis.
  EXPECT_EQ(text(std::runtime_error(std::string(121, 'a'))), "Unerwarteter Fehler: " + std::string(117, 'a') + "…");
  EXPECT_TRUE(speicherBelegtMb().value_or(0) > 0);
}

// The extension is kept and blanks at the ends go: "Neu" means Neu.pdf, which exists, and "B.txt"
// gives B.txt.pdf.
TEST_F(Plattform, RenamingAndMovingNeverReplaceAFile) {
  const fs::path alt = heim / "Alt.pdf", neu = heim / "Neu.pdf", ordner = heim / "unter";
  dateiSchreiben(alt, "alt");
  dateiSchreiben(neu, "neu");
  fs::create_directory(ordner);
  try {
    abwarten(DateiAktionen::umbenennen(alt, "Neu"));
    FAIL();
  } catch (const DateiFehler& f) {
    EXPECT_EQ(f.meldung, "Ziel existiert bereits");
  }
  EXPECT_EQ(lesen(neu), "neu");
  EXPECT_EQ(abwarten(DateiAktionen::umbenennen(alt, " alt ")), heim / "alt.pdf");
  EXPECT_EQ(abwarten(DateiAktionen::umbenennen(heim / "alt.pdf", "B.txt")), heim / "B.txt.pdf");
  // Moving a file into the folder where it already lies is no collision with itself.
  EXPECT_EQ(abwarten(DateiAktionen::verschieben(neu, heim.string() + "/")), neu.string());
  EXPECT_EQ(abwarten(DateiAktionen::verschieben(neu, ordner)), ordner / "Neu.pdf");
  dateiSchreiben(neu, "zweite");
  EXPECT_THROW(abwarten(DateiAktionen::verschieben(neu, ordner)), DateiFehler);
  EXPECT_EQ(lesen(ordner / "Neu.pdf"), "neu");

  // Another file system, where a plain rename fails.
  struct stat hier, dort;
  // Runs only where /dev/shm exists and is another device than the data folder; elsewhere this
  // part is skipped silently.
  if (stat("/dev/shm", &dort) == 0 && stat(heim.c_str(), &hier) == 0 && hier.st_dev != dort.st_dev) {
    // A writable array, because `mkdtemp` puts the final name in place of the X's.
    char muster[] = "/dev/shm/ostrel_test.XXXXXX";
    const fs::path drueben = mkdtemp(muster);
    EXPECT_EQ(abwarten(DateiAktionen::verschieben(neu, drueben)), drueben / "Neu.pdf");
    EXPECT_EQ(lesen(drueben / "Neu.pdf"), "zweite");
    EXPECT_FALSE(fs::exists(neu));
    fs::remove_all(drueben);
  }
}

TEST_F(Plattform, NamesAndAttachments) {
  EXPECT_EQ(DateiAktionen::namePruefen("  "), NamensFehler::leer);
  EXPECT_EQ(DateiAktionen::namePruefen(".."), NamensFehler::leer);
  EXPECT_EQ(DateiAktionen::namePruefen("a:b"), NamensFehler::zeichen);
  EXPECT_EQ(DateiAktionen::namePruefen("Bericht 2024"), NamensFehler::keiner);
  EXPECT_EQ(DateiAktionen::basisname(".bashrc"), ".bashrc");
  EXPECT_EQ(DateiAktionen::dateiname("a\\b/c.pdf"), "c.pdf");
  // Case and a blank at the end do not help a program through, and a name without a usable
  // extension is refused as well.
  for (const char* name : {"setup.EXE ", "run.sh", "README", ".profile", "a."})
    EXPECT_FALSE(anhangOeffenbar(name)) << name;

  // Separators become underscores, runs of blanks (also U+00A0) become one, and Com1, a device
  // name on Windows, gets a prefix. U+202E reverses the direction of reading and is removed. Long
  // names keep their extension behind 80 characters.
  for (const auto& [name, sicher] : std::vector<std::pair<std::string, std::string>>{
           {"a/b:c.pdf", "a_b_c.pdf"},
           {"  x \xC2\xA0 y . ", "x y"},
           {"", "Teil"},
           {".pdf", ".pdf"},
           {"Com1.txt", "_Com1.txt"},
           {"Rechnung \u202Efdp.exe", "Rechnung fdp.exe"},
           {std::string(200, 'x') + ".docx", std::string(80, 'x') + ".docx"}})
    EXPECT_EQ(sichererDateiname(name), sicher);

  std::string geoeffnet;
  // Both hooks are global and refer to this test's object and local string, so they are reset
  // before the test ends.
  anhangOrdner = [this] { return (heim / "anhaenge").string(); };
  mitStandardProgramm = [&](std::string pfad) -> Aufgabe<bool> {
    geoeffnet = pfad;
    co_return true;
  };
  // Folders in the name are dropped, and a bare ".pdf" gets a name in front, unlike in
  // `sichererDateiname`, which leaves it.
  for (const auto& [name, ziel] : std::vector<std::pair<std::string, std::string>>{
           {"../x/plan.pdf", "plan.pdf"}, {"a<b>.txt", "a_b_.txt"}, {"../x/.pdf", "Anhang.pdf"}}) {
    EXPECT_TRUE(abwarten(anhangMitProgrammOeffnen(name, Bytes(std::string("x")))));
    EXPECT_EQ(geoeffnet, heim / "anhaenge" / ziel);
  }
  anhangOrdner = nullptr;
  mitStandardProgramm = nullptr;
}

}  // namespace
