// The page for scanning in a real window, with a small scanner on loopback.
#include <gtest/gtest.h>

#include "app/arbeitsbereich.h"
#include "data/bilder/jpeg.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/netz/nachbarn.h"
#include "data/plattform/einstellungen.h"
#include "data/scan/test_scanner.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"
#include "screens/ostrel_app.h"
#include "screens/scan_seite.h"
#include "screens/startseite.h"

using namespace ostrel;

namespace {

// Each page has a width of its own.
Bytes seite(int nummer, bool leer = false) {
  // The width carries the page number: page 3 is 103 pixels wide. folge() takes the 100 off again,
  // so a page stays recognisable after JPEG coding and reordering.
  const int b = 100 + nummer, h = 141;
  std::vector<uint8_t> pixel(size_t(b * h), 255);
  // The black bar fills columns 20 to 79 of rows 30 to 59. With leer the loop is skipped and the
  // page stays white, which is what the removal of blank pages looks for.
  for (int y = 30; !leer && y < 60; ++y) std::fill_n(pixel.begin() + y * b + 20, 60, uint8_t(0));
  return jpegSchreiben(pixel.data(), b, h, 1);
}

struct ScanFenster : testing::Test {
  TestScanner geraet;
  std::optional<Treiber> t;
  std::optional<std::vector<ScanBild>> ergebnis;
  bool zu = false;
  // Looked up when the page hands over its scans, not when it opens, so a test can set or clear it
  // while the page is showing.
  std::function<void(const std::vector<ScanBild>&)> verwenden;

  void SetUp() override {
    Sprache::einstellen("de");
    netzAdressen = [] { return std::vector<std::string>(); };
    dienstZiel = {"127.0.0.1", 9};  // nobody there
    EsclKlient::pauseMs = 0;
    // The dpi is a word where a number belongs. The source beside it must still be taken over,
    // which the first test checks with scan_quelle_einzug.
    Einstellungen::instanz().scanVorgaben = R"({"quelle":"einzug","dpi":"kaputt"})";
    t.emplace([] { return Text("Start"); });
    // The lambda takes this as a parameter because a coroutine copies its parameters into its
    // frame. A capture would live in the temporary closure, which is gone after this statement
    // while the page is still open.
    starten([](ScanFenster* ich) -> Aufgabe<> {
      ich->ergebnis = co_await scanSeiteZeigen([ich](std::vector<ScanBild> seiten) -> Aufgabe<> {
        if (ich->verwenden) ich->verwenden(seiten);
        co_return;
      });
      ich->zu = true;
    }(this));
    t->ruhe();
  }
  // A failed ASSERT leaves just this helper; the calling test goes on.
  void verbinden() {
    t->tippe("scanner_ip");
    t->schreibe(geraet.server.adresse(""));
    t->tippe("verbinden");
    ASSERT_TRUE(t->warteBis([&] { return t->da("scan_starten"); }));
  }
  // Scanner answers need real waiting, while pauses in the page need artificial time, so the loop
  // alternates between both for up to 200 rounds.
  bool fertigGescannt() {
    for (int i = 0; i < 200; ++i) {
      if (t->warteBis([&] { return t->aktiv("scan_fertig"); }, 50)) return true;
      t->zeitVor(1);  // the scanner is busy, and time is artificial here
    }
    return false;
  }
  // Widths 101 and 103 give "13". This needs a finished page, since ergebnis is dereferenced, and
  // page numbers of one digit to stay unambiguous.
  std::string folge() {
    std::string aus;
    for (const ScanBild& b : *ergebnis) aus += std::to_string(jpegLesen(b.daten)->breite - 100);
    return aus;
  }
};

TEST_F(ScanFenster, EinzugMitStoerungUndRueckseiten) {
  EXPECT_FALSE(t->aktiv("scan_fertig"));
  verbinden();
  EXPECT_TRUE(t->gewaehlt("scan_quelle_einzug"));
  EXPECT_TRUE(t->da("=Papier liegt im Einzug"));
  EXPECT_FALSE(t->da("scan_ocr"));
  t->tippe("scan_leer");
  geraet.blatt(seite(1));
  // The 503 must be asked again without a word to the user, whereas the 500 at the end stops the
  // scan and is reported. Pages 1 and 3 remain, as 2 is blank.
  geraet.antworten.push_back({.status = 503});
  geraet.blatt(seite(2, true));
  geraet.blatt(seite(3));
  geraet.antworten.push_back({.status = 500});
  t->tippe("scan_starten");
  ASSERT_TRUE(fertigGescannt());
  EXPECT_TRUE(t->da("=2 Seite(n) gescannt"));
  EXPECT_TRUE(t->da("=Scan fehlgeschlagen (500)\n1 leere Seite(n) entfernt"));

  t->tippe("scanner_0");  // once more, with the backs from the turned stack
  ASSERT_TRUE(t->warteBis([&] { return t->da("scan_starten"); }));
  t->tippe("scan_leer");
  t->tippe("scan_manuell");
  geraet.blatt(seite(4));
  geraet.blatt(seite(6));
  t->tippe("scan_starten");
  ASSERT_TRUE(t->warteBis([&] { return t->da("scan_rueckseiten"); }));
  // The turned stack delivers its last back first. Fronts 4, 6 and backs 7, 5 therefore interleave
  // to 4567, behind the 1 and 3 of the first run.
  geraet.blatt(seite(7));
  geraet.blatt(seite(5));
  t->tippe("scan_rueckseiten_start");
  ASSERT_TRUE(fertigGescannt());

  t->tippe("zurueck");  // pages are not given up without a question
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Scannen beenden?"); }));
  t->taste("Escape");
  EXPECT_FALSE(zu);
  t->tippe("scan_fertig");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  EXPECT_EQ(folge(), "134567");
}

// One page comes as rubbish: the others become the document, and it is named. What cannot be used keeps the page open.
TEST_F(ScanFenster, EineUnlesbareSeite) {
  verbinden();
  geraet.blatt(seite(1));
  geraet.antworten.push_back({.koerper = "<html>busy</html>"});
  geraet.blatt(seite(3));
  t->tippe("scan_starten");
  ASSERT_TRUE(fertigGescannt());
  EXPECT_TRUE(t->da("=2 Seite(n) gescannt"));
  EXPECT_TRUE(t->da("=Seite 2 ließ sich nicht lesen und fehlt. Bitte noch einmal scannen."));
  // The error's text is appended to the page's own message. The scans must survive the failure, as
  // the second attempt below still delivers "13".
  verwenden = [](const std::vector<ScanBild>&) { throw ZustandFehler("kein Platz"); };
  t->tippe("scan_fertig");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=PDF konnte nicht erstellt werden: kein Platz"); }));
  EXPECT_FALSE(zu);

  // Starts as true so that the wait below can succeed only through the answer. The coroutine holds
  // a reference to it, so the test has to wait for that answer before it returns.
  bool ende = true;
  starten([](bool& ende) -> Aufgabe<> { ende = co_await OstrelApp::darfEnden(); }(ende));  // the window's own button
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Scannen beenden?"); }));
  t->taste("Escape");
  ASSERT_TRUE(t->warteBis([&] { return !ende; }));

  verwenden = {};
  t->tippe("scan_fertig");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  EXPECT_EQ(folge(), "13");
}

// The sheets exist nowhere else: what goes from the page comes back, and what came only by half is named.
TEST_F(ScanFenster, WasWegwarKommtZurueck) {
  verbinden();
  t->tippe("scan_leer");
  geraet.danach = "ScannerAdfJam";
  geraet.blatt(seite(1));
  geraet.blatt(seite(2, true));
  // Without its last 40 bytes the JPEG is incomplete but still decodes, so the page is kept. The
  // jam message counts three sheets, while this one is called "Seite 2" because the blank sheet
  // before it was taken out.
  geraet.antworten.push_back({.koerper = std::string(seite(3).text().substr(0, seite(3).text().size() - 40))});
  t->tippe("scan_starten");
  ASSERT_TRUE(fertigGescannt());
  EXPECT_TRUE(t->da("=2 Seite(n) gescannt"));
  EXPECT_TRUE(
      t->da("=Papierstau nach Seite 3\nSeite 2 kam nur zum Teil an. Bitte noch einmal scannen.\n"
            "1 leere Seite(n) entfernt"));
  t->zeitVor(60'000);
  EXPECT_TRUE(t->da("~Papierstau")) << "who scans stands at the scanner";

  t->tippe("blatt_1/seite_entfernen");
  EXPECT_TRUE(t->da("=1 Seite(n) gescannt"));
  t->tippe("blatt_3/seite_entfernen");  // the second half of a double click
  EXPECT_TRUE(t->da("=1 Seite(n) gescannt"));
  // Two undos raise the count from 1 to 2 to 3: the sheet removed by hand and the blank one
  // removed automatically share one history, and both return to their old places, as "123" shows.
  t->taste("Strg+Z");
  EXPECT_TRUE(t->da("=2 Seite(n) gescannt"));
  t->taste("Strg+Z");
  EXPECT_TRUE(t->da("=3 Seite(n) gescannt"));
  t->tippe("scan_fertig");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  EXPECT_EQ(folge(), "123");
}

TEST_F(ScanFenster, AbgelehntesDuplex) {
  verbinden();
  t->tippe("scan_quelle_duplex");
  // Sheets 1 and 3 count as fronts despite the 404 between them. The page then asks for the turned
  // stack although scan_manuell was not tapped, and backs 4, 2 complete the order to 1234.
  geraet.blatt(seite(1));
  geraet.antworten.push_back({.status = 404});
  geraet.blatt(seite(3));
  t->tippe("scan_starten");
  ASSERT_TRUE(t->warteBis([&] { return t->da("scan_rueckseiten"); }));
  geraet.blatt(seite(4));
  geraet.blatt(seite(2));
  t->tippe("scan_rueckseiten_start");
  ASSERT_TRUE(fertigGescannt());
  t->tippe("scan_fertig");
  ASSERT_TRUE(t->warteBis([&] { return zu; }));
  EXPECT_EQ(folge(), "1234");
}

// From the start page to a new document: A4 as the paper was, and unsaved.
TEST(Scannen, NeuesDokument) {
  Sprache::einstellen("de");
  netzAdressen = [] { return std::vector<std::string>(); };
  dienstZiel = {"127.0.0.1", 9};
  Einstellungen::instanz().scanVorgaben = R"({"gerade":true,"leer":true})";
  TestScanner geraet;
  std::vector<uint8_t> pixel(2480 * 3508, 255);
  // Dashed bars, 18 rows thick in every 90, stand in for lines of text. They drop 35 rows per 1000
  // columns, and 0.035 is the tangent of 2 degrees. The ink also keeps the page from counting as
  // blank.
  for (int y = 300; y < 3200; ++y)
    for (int x = 300; x < 2200; ++x)
      if ((y - x * 35 / 1000 + 2000) % 90 < 18 && x % 30 < 20) pixel[size_t(y * 2480 + x)] = 0;  // 2 degrees
  geraet.blatt(jpegSchreiben(pixel.data(), 2480, 3508, 1));

  Arbeitsbereich& a = Arbeitsbereich::instanz();
  OstrelApp::vorbereiten();
  Treiber t([] { return Startseite({}); });
  t.tippe("scannen");
  t.tippe("scanner_ip");
  t.schreibe(geraet.server.adresse(""));
  t.tippe("verbinden");
  ASSERT_TRUE(t.warteBis([&] { return t.da("scan_starten"); }));
  t.tippe("scan_starten");
  ASSERT_TRUE(t.warteBis([&] { return t.aktiv("scan_fertig"); }));
  t.tippe("scan_fertig");
  ASSERT_TRUE(t.warteBis([&] { return a.dokumente.size() == 1; }));
  t.ruhe();
  // A copy, because entfernen() below takes the entry out of dokumente and a reference into it
  // would not survive.
  const Tab tab = a.dokumente[0];
  EXPECT_TRUE(tab->bearbeitung->ungespeichert());
  EXPECT_TRUE(tab->bearbeitung->name.starts_with("Scan 20"));
  // At 300 dots per inch, 2480 pixels are 2480 / 300 * 72 = 595.2 points and 3508 are 841.9. The
  // slant of the picture must not change the paper size.
  EXPECT_NEAR(tab->bearbeitung->seiten()[0]->width(), 595.2, 0.1);
  EXPECT_NEAR(tab->bearbeitung->seiten()[0]->height(), 841.9, 0.1);
  // The workspace is a single instance shared by the process, so the document would otherwise
  // still be open in later tests.
  a.entfernen(tab);
  t.ruhe();
}

}  // namespace
