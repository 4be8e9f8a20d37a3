// Scanning, against a small scanner on loopback.
#include <gtest/gtest.h>

#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/bilder/seite_gerade.h"
#include "data/scan/nachbearbeiten.h"
#include "data/scan/scanner_suche.h"
#include "data/scan/test_scanner.h"
#include "grund/abbild.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// An A4 page at 100 dpi. `text`: lines that descend by so many degrees.
Bytes seite(std::optional<double> text, uint8_t papier = 250, uint8_t tinte = 20) {
  constexpr int b = 827, h = 1169;
  std::vector<uint8_t> pixel(size_t(b) * h, papier);
  for (int y = 100; text && y < h - 100; ++y)
    for (int x = 100; x < b - 100; ++x)
      if (int(y - x * std::tan(*text * M_PI / 180) + 1000) % 30 < 6 && x % 9 < 6)
        pixel[size_t(y) * b + size_t(x)] = tinte;
  return jpegSchreiben(pixel.data(), b, h, 1);
}

struct Scan : testing::Test {
  TestScanner geraet;
  EsclKlient klient;
  void SetUp() override {
    // The tests compare messages word for word, so the language has to be fixed.
    Sprache::einstellen("de");
    // Static, so it also holds for tests that run later in the same process.
    EsclKlient::pauseMs = 1;
  }
  // Asks for the capabilities anew each time, so changes to the device between two scans count.
  // The choice is passed on as it is, without `fuer`.
  ScanErgebnis scannen(ScanWahl wahl) {
    const auto f = abwarten(klient.faehigkeiten(geraet.scanner()));
    return abwarten(klient.scannen(geraet.scanner(), f, wahl));
  }
  // Only a ScanFehler becomes text; another exception passes through and fails the test.
  std::string meldung(ScanWahl wahl) {
    try {
      scannen(wahl);
      return "gelungen";
    } catch (const ScanFehler& e) {
      return e.what();
    }
  }
};
const ScanWahl EINZUG{.quelle = ScanQuelle::einzug};

TEST_F(Scan, FaehigkeitenUndWahl) {
  const auto f = abwarten(klient.faehigkeiten(geraet.scanner()));
  // The device sends the name with blanks around it.
  EXPECT_EQ(f.anzeigeName, "Epson Büro");
  // Sent as 600, 300, 300: they come back sorted and without the double.
  EXPECT_EQ(f.aufloesungenGlas, (std::vector{300, 600}));
  EXPECT_EQ(f.quellen().size(), 3u);
  EXPECT_EQ(f.hoehe(ScanQuelle::einzug), 4200);
  // The feeder knows only 300 dpi. The 600 of the glass would be nearer to 500 but does not count
  // for this source. Turning the stack by hand goes with the one-sided feeder alone.
  const ScanWahl w = ScanWahl{.quelle = ScanQuelle::duplex, .dpi = 500, .manuellBeidseitig = true}.fuer(f);
  EXPECT_EQ(w.dpi, 300);
  EXPECT_FALSE(w.manuellBeidseitig);
  EXPECT_EQ(ScanWahl::ausJson(w.alsJson()), w);

  // Well-formed XML that tells nothing still gives a usable scanner: the glass at 300 dpi. Only
  // broken XML throws.
  const auto leer = ScannerFaehigkeiten::ausXml("<a/>");
  EXPECT_EQ(leer.quellen(), std::vector{ScanQuelle::glas});
  EXPECT_EQ(leer.aufloesungenFuer(ScanQuelle::einzug), std::vector{300});
  EXPECT_THROW(ScannerFaehigkeiten::ausXml("<a>"), ScanFehler);
}

TEST_F(Scan, BeschaedigteWahlIstDieVorgabe) {
  // A word for a number, a number for a yes or no, and the label "Grau" in place of the name
  // "grau" each fall back alone; the intact "gerade" survives beside them.
  EXPECT_EQ(ScanWahl::ausJson(R"({"dpi":"viel","leer":3,"farbe":"Grau","gerade":true})"),
            (ScanWahl{.geradeRichten = true}));
  for (const char* kaputt : {"", "[1]", "{", "7", "null"}) EXPECT_EQ(ScanWahl::ausJson(kaputt), ScanWahl()) << kaputt;
}

TEST_F(Scan, AuftragIstLesbarWasAuchDerScannerSagt) {
  auto f = abwarten(klient.faehigkeiten(geraet.scanner()));
  // Text from the device goes back into the job, so it has to be escaped there.
  f.esclVersion = "2<&";
  f.farbmodi = {"Nur & Grau"};
  // Legal is 14 inches high, 14 * 300 = 4200. Duplex uses the same "Feeder" as the one-sided
  // feeder and differs by the additional element at the end.
  const std::string xml = scanEinstellungen(f, {.quelle = ScanQuelle::duplex, .format = ScanFormat::legal});
  for (const char* teil :
       {"<pwg:Version>2&lt;&amp;</pwg:Version>", "<scan:ColorMode>Nur &amp; Grau</scan:ColorMode>",
        "<pwg:Height>4200</pwg:Height>", "<pwg:InputSource>Feeder</pwg:InputSource>",
        "<scan:YResolution>300</scan:YResolution><scan:Duplex>true</scan:Duplex></scan:ScanSettings>"})
    EXPECT_NE(xml.find(teil), std::string::npos) << teil << "\n" << xml;
  // Without duplex the element is missing altogether rather than false.
  EXPECT_EQ(scanEinstellungen(f, {}).find("Duplex"), std::string::npos);
}

// A feeder with a busy moment, and an error after the second page: nothing that came is lost, and the job is cancelled.
TEST_F(Scan, SeitenBleibenWasAuchGeschieht) {
  // Busy answers before the first page and between two pages are waited out and cost nothing.
  geraet.antworten = {{.status = 503}, {.status = 503}};
  geraet.blatt(seite(0));
  geraet.antworten.push_back({.status = 503});
  geraet.blatt(seite({}));
  geraet.antworten.push_back({.status = 500});
  // With pages in hand the failure comes back in `abbruch` beside them, where a scan without pages
  // throws.
  const ScanErgebnis e = scannen(EINZUG);
  ASSERT_EQ(e.seiten.size(), 2u);
  EXPECT_EQ(e.seiten[1].daten, seite({}));
  EXPECT_TRUE(DateiAbbild::istAbbild(e.seiten[0].daten));
  EXPECT_EQ(e.seiten[0].dpi, 300);
  EXPECT_THROW(std::rethrow_exception(e.abbruch), ScanFehler);
  EXPECT_EQ(geraet.abgebrochen.size(), 1u);

  geraet.blatt(seite(0));
  geraet.blatt(seite(0));
  // The end of the stack is no failure: no `abbruch`, and no cancelled job either, as the last
  // line of this test shows.
  EXPECT_FALSE(scannen(EINZUG).abbruch);
  geraet.blatt(seite(0));
  geraet.blatt(seite(0));
  EXPECT_EQ(scannen({}).seiten.size(), 1u);  // the glass has one
  EXPECT_EQ(geraet.abgebrochen.size(), 1u);
}

TEST_F(Scan, AbsagenDesScanners) {
  EXPECT_EQ(meldung(EINZUG), "Scanner lieferte keine Seite");
  geraet.antworten = {{.status = 500}};
  EXPECT_EQ(meldung(EINZUG), "Scan fehlgeschlagen (500)");
  // The client gives up within 31 busy answers. Were it to ask once more, the empty queue would
  // answer 404 and the message would be another.
  geraet.antworten = std::deque<TestAntwort>(31, {.status = 503});
  EXPECT_EQ(meldung({}), "Scan fehlgeschlagen (503)");
  // The same 409 means a missing sheet for the feeder but a busy device for the glass.
  geraet.auftragsStatus = 409;
  EXPECT_EQ(meldung(EINZUG), "Kein Papier im Einzug");
  EXPECT_EQ(meldung({}), "Scanner ist gerade beschäftigt");
  geraet.auftragsStatus = 400;
  EXPECT_EQ(meldung({}), "Scanauftrag abgelehnt (400)");
  // Jobs would still be refused with 400 here. The other message and the unchanged count show that
  // the empty feeder is noticed before a job is sent.
  geraet.zustand = "ScannerAdfEmpty";
  const size_t vorher = geraet.auftraege.size();
  EXPECT_EQ(meldung(EINZUG), "Kein Papier im Einzug");
  EXPECT_EQ(geraet.auftraege.size(), vorher);
}

TEST_F(Scan, AbgelehntesDuplexBehaeltDasErsteBlatt) {
  geraet.blatt(seite(0));
  // One page arrives where a sheet should give two. The scan counts as refused duplex, and the
  // page is kept.
  const ScanErgebnis e = scannen({.quelle = ScanQuelle::duplex});
  EXPECT_TRUE(e.duplexAbgelehnt);
  EXPECT_EQ(e.seiten.size(), 1u);
}

TEST_F(Scan, WerGehtBrichtAb) {
  geraet.blatt(seite(0));
  geraet.antworten.push_back({.status = 0});
  // From a timer of the loop, since the test itself is held in `scannen` by then. The page that
  // came stays, and the device is told to drop the job.
  Schleife::instanz().in(300, [this] { klient.schliessen(); });
  const ScanErgebnis e = scannen(EINZUG);
  EXPECT_EQ(e.seiten.size(), 1u);
  EXPECT_TRUE(e.abbruch);
  EXPECT_EQ(geraet.abgebrochen.size(), 1u);
}

TEST(ScanNachbearbeiten, LeereWegSchiefeGerade) {
  EXPECT_TRUE(leereSeite(seite({})));
  // Dark paper is blank too: what counts is the difference from the paper, not the brightness.
  EXPECT_TRUE(leereSeite(seite({}, 30)));
  EXPECT_FALSE(leereSeite(seite(0)));
  EXPECT_FALSE(leereSeite(seite(0, 30, 240)));  // light writing on a dark page
  // What cannot be read is not blank, or it would be thrown away.
  EXPECT_FALSE(leereSeite(Bytes("kein Bild")));

  // Rectangles of other tones on an A4 page at 200 dpi. What is left on backs of sheets does not count: what shines
  // through, four punched holes, dust.
  struct Fleck {
    int x, y, b, h;
    std::array<uint8_t, 3> farbe;
  };
  const auto blatt = [](std::array<uint8_t, 3> grund, const std::vector<Fleck>& flecken) {
    constexpr int b = 1654, h = 2339;
    std::vector<uint8_t> pixel(size_t{b} * h * 3);
    // Three bytes per dot, so i % 3 picks the tone.
    for (size_t i = 0; i < pixel.size(); ++i) pixel[i] = grund[i % 3];
    for (const Fleck& f : flecken)
      for (int y = f.y; y < f.y + f.h; ++y)
        for (int x = f.x; x < f.x + f.b; ++x) std::ranges::copy(f.farbe, &pixel[size_t(y * b + x) * 3]);
    return jpegSchreiben(pixel.data(), b, h, 3);
  };
  const auto zeile = [](std::array<uint8_t, 3> farbe, int strich, int zeichen) {  // letters of two strokes
    std::vector<Fleck> aus;
    // Strokes stand four stroke widths apart and are eight high. With `strich` 3 and six letters
    // that is twelve strokes of 3 x 24 dots from 300 to 435.
    for (int i = 0; i < 2 * zeichen; ++i) aus.push_back({300 + i * 4 * strich, 1000, strich, 8 * strich, farbe});
    return aus;
  };
  constexpr std::array<uint8_t, 3> weiss{255, 255, 255}, blau{40, 70, 160}, blass{205, 205, 205}, durch{232, 232, 232};
  EXPECT_FALSE(leereSeite(blatt(weiss, zeile({30, 30, 30}, 3, 6))));  // a word of six letters
  // Pale writing of tone 205 counts, while 232 below does not, even with more letters: between
  // them lies what shines through from the other side.
  EXPECT_FALSE(leereSeite(blatt(weiss, zeile(blass, 3, 40))));
  EXPECT_FALSE(leereSeite(blatt(blau, zeile(weiss, 12, 8))));  // a cover with its title
  EXPECT_TRUE(leereSeite(blatt(blau, {})));
  EXPECT_TRUE(leereSeite(blatt(weiss, zeile(durch, 3, 100))));
  std::vector<Fleck> reste;
  // Four holes down the left margin, then twenty specks along a diagonal.
  for (const int y : {480, 1110, 1740, 2000}) reste.push_back({80, y, 40, 40, {20, 20, 20}});
  for (int i = 0; i < 20; ++i) reste.push_back({200 + i * 60, 300 + i * 77, 3, 3, {60, 60, 60}});
  EXPECT_TRUE(leereSeite(blatt(weiss, reste)));

  // One page at a slant of two degrees, one blank, one straight.
  const auto e = abwarten(scansNachbearbeiten({{seite(2), 100}, {seite({}), 100}, {seite(0), 100}}, true, true));
  EXPECT_EQ(e.entfernt, 1);
  ASSERT_EQ(e.seiten.size(), 2u);
  const auto bild = jpegLesen(e.seiten[0].daten);
  // Straightening keeps the size, so the paper size that follows from the dpi stays right.
  EXPECT_EQ(bild->breite, 827);
  EXPECT_EQ(bild->hoehe, 1169);
  const auto grau = jpegLesen(jpegSchreiben(bild->pixel.data(), bild->breite, bild->hoehe, bild->kanaele));
  std::vector<uint8_t> punkte;
  // The page is grey, so the first channel of each dot is enough.
  for (size_t i = 0; i < grau->pixel.size(); i += size_t(grau->kanaele)) punkte.push_back(grau->pixel[i]);
  EXPECT_LT(std::abs(schraeglageSchaetzen(punkte, bild->breite, bild->hoehe)), 0.15);
  EXPECT_EQ(e.seiten[0].dpi, 100);
  // A page that is straight already comes back byte for byte, not encoded once more.
  EXPECT_EQ(e.seiten[1].daten, seite(0));
}

TEST(ScanNachbearbeiten, RueckseitenVonHinten) {
  const auto stapel = [](std::initializer_list<const char*> namen) {
    std::vector<ScanBild> aus;
    for (const char* n : namen) aus.push_back({Bytes(std::string(n))});
    return aus;
  };
  std::string folge;
  // The turned stack is read from its last sheet, so the last back belongs to the first front: F1
  // takes B2 and F2 takes B1. F3 has no back and stands alone.
  for (const ScanBild& s : beidseitigMischen(stapel({"F1", "F2", "F3"}), stapel({"B1", "B2"}))) folge += s.daten.text();
  EXPECT_EQ(folge, "F1B2F2B1F3");
}

TEST(ScannerSuche, AnsagenAntwortenUndHersteller) {
  // Whatever slashes the device announces, the path begins and ends with one. The service name
  // with "s" leads to https.
  for (const auto& [rs, pfad] :
       std::map<std::string, std::string>{{"/eSCL", "/eSCL/"}, {"eSCL", "/eSCL/"}, {"a/b/", "/a/b/"}})
    EXPECT_EQ(
        scannerAusDienst({.art = "_uscans._tcp.local", .name = "S", .host = "h", .port = 443, .txt = {{"rs", rs}}})
            ->basis.text(),
        "https://h:443" + pfad);
  TestScanner geraet;
  const HttpKlient http({.geraet = true});
  EXPECT_EQ(abwarten(esclPruefen(http, "127.0.0.1", geraet.server.port, 1))->anzeigeName, "Epson Büro");
  // An answer with status 200 that does not speak of capabilities is no scanner.
  geraet.faehigkeiten = "<html/>";
  EXPECT_FALSE(abwarten(esclPruefen(http, "127.0.0.1", geraet.server.port, 1)));

  EXPECT_EQ(herstellerTreiberSeite("HP LaserJet"), herstellerTreiberSeite("Samsung X"));
  EXPECT_FALSE(herstellerTreiberSeite("Der EPSON 3").empty());
  // "hp" stands here inside a word, after a letter.
  EXPECT_EQ(herstellerTreiberSeite("graphp 7"), "");
  EXPECT_EQ(herstellerTreiberSeite("192.168.1.20"), "");
  EXPECT_EQ(NetzScanner::ausAdresse("https://10.0.0.5:9443/scan").basis.text(), "https://10.0.0.5:9443/scan/");
}

}  // namespace
