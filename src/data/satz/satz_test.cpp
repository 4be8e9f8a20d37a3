/*
 * Builds small documents in memory, turns them into PDF bytes and reads these back with command
 * line tools such as pdftotext, pdfinfo and qpdf, so most checks see what another program sees.
 * Long texts are made of numbered words: folge writes them and vollzaehlig counts them again after
 * the page breaks. Many counts come from splitting the output at a word, which gives one piece
 * more than the word occurs. The tests share no state and can run in any order.
 */
#include "data/satz/satz.h"
#include "data/bilder/jpeg.h"

#include <gtest/gtest.h>

#include <ctime>

#include "data/pdf_roh/test_hilfen.h"
#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel::satz {
namespace {

Absatz text(const std::string& t) { return {.teile = {{.text = t}}}; }

// The options go before the file name; the dash sends the text to standard output.
std::string lesen(const Bytes& pdf, const std::string& wahl = "") {
  return werkzeug("pdftotext " + wahl + " FILE -", pdf);
}
int seitenzahl(const Bytes& pdf) { return std::stoi(werkzeug("qpdf --show-npages FILE", pdf)); }

// The separator also follows the last word. A space lets the words flow, "\n" gives each its own
// line and so makes a tall paragraph.
std::string folge(int von, int bis, const std::string& trenner) {
  std::string aus;
  for (int i = von; i <= bis; ++i) aus += "wort" + std::to_string(i) + trenner;
  return aus;
}

// All of "wort1" to "wortN", each once and in order.
void vollzaehlig(const std::string& gelesen, int n) {
  // Words that do not start with "wort", such as table headers, are passed over. If wort2 of 3 is
  // lost, wort3 is compared with wort2, and the count ends at 3 instead of 4.
  int naechstes = 1;
  for (const std::string& w : woerter(gelesen)) {
    if (w.starts_with("wort")) EXPECT_EQ(w, "wort" + std::to_string(naechstes++));
  }
  EXPECT_EQ(naechstes, n + 1);
}

// A picture of 2 × 1 pixels, red and blue.
std::string bild() {
  return *base64Lesen(
      "iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4zwAE/wEHAAH/4iOeWQAAAABJRU5ErkJggg==");
}

TEST(Satz, TexteJederSchriftSindEingebettetUndLesbar) {
  const Bytes datei = pdf({.titel = "Prüfung (1) „Ω“",
                           .thema = "Thema",
                           .stichwoerter = "",
                           .inhalt = {text("Straße, Ελληνικά, Русский, Türkçe İı"), text("ქართული Հայերեն Українська"),
                                      text("\x01Steuer\x7Fzeichen \xFF bleibt")}});
  sauber(datei);
  const std::string gelesen = lesen(datei);
  // The last word is whole only if both control characters vanish without leaving a gap.
  for (const char* wort : {"Straße, Ελληνικά, Русский, Türkçe İı", "ქართული Հայերեն Українська", "Steuerzeichen"}) {
    EXPECT_NE(gelesen.find(wort), std::string::npos) << wort << " in " << gelesen;
  }
  // tail skips the two lines of the table head. grep -c prints its count even when nothing
  // matches, hence the "0\n".
  EXPECT_EQ(werkzeug("pdffonts FILE | tail -n +3 | grep -c ' no  *yes'", datei), "0\n");
  const std::string angaben = werkzeug("pdfinfo FILE", datei);
  for (const char* zeile : {"Producer:        Ostrel PDF\n", "Creator:         Ostrel PDF\n", "Prüfung (1) „Ω“"}) {
    EXPECT_NE(angaben.find(zeile), std::string::npos) << angaben;
  }
}

TEST(Satz, LangeAbsaetzeUndTabellenzeilenGehenWeiter) {
  const Bytes absatz = pdf({.inhalt = {text(folge(1, 3000, " "))}});
  EXPECT_GT(seitenzahl(absatz), 3);
  vollzaehlig(lesen(absatz), 3000);

  Tabelle tabelle{.kopfzeilen = 1, .linie = 0.5, .rand = 4};
  // The three rows below it hold words 1 to 500, 501 to 1000 and 1001 to 1500, one to a line, so
  // each has to be cut across pages.
  tabelle.zeilen.push_back({{text("Kopf")}, {text("Text")}});
  for (int i = 0; i < 3; ++i)
    tabelle.zeilen.push_back({{text("links")}, {text(folge(i * 500 + 1, i * 500 + 500, "\n"))}});
  const Bytes lang = pdf({.inhalt = {tabelle}});
  sauber(lang);
  const std::string gelesen = lesen(lang, "-layout");
  vollzaehlig(gelesen, 1500);
  // The header row has to appear exactly as often as there are pages.
  EXPECT_EQ(int(geteilt(gelesen, "Kopf").size()) - 1, seitenzahl(lang));
}

TEST(Satz, EndloseWorte) {
  std::string wort;
  for (int i = 0; i < 100000; ++i) wort += i % 3 ? "b" : "ä";
  const std::clock_t beginn = std::clock();
  const Bytes datei = pdf({.inhalt = {text(wort)}});
  // Processor time, in whole seconds: 7.9 counts as 7 and passes.
  EXPECT_LT((std::clock() - beginn) / CLOCKS_PER_SEC, 8);  // half a second, or a quarter of a minute
  std::string gelesen;
  // Line ends, page ends and the hyphens set at the breaks are taken out, which must give back the
  // one long word.
  for (const std::string& zeile : woerter(ersetzt(lesen(datei), "\f", " "))) gelesen += ersetzt(zeile, "\u2010", "");
  // Not EXPECT_EQ, which would print both huge strings on failure.
  EXPECT_TRUE(gelesen == wort);
}

TEST(Satz, UeberschriftenStehenNieAllein) {
  for (int zeilen = 30; zeilen < 60; ++zeilen) {  // somewhere among them the page ends below the heading
    const Bytes datei = pdf(
        {.inhalt = {text(folge(1, zeilen, "\n")), Absatz{.teile = {{.text = "Titel"}}, .tiefe = 1}, text("Danach")}});
    const std::string gelesen = lesen(datei);
    const size_t titel = gelesen.find("Titel");
    // pdftotext ends each page with a form feed. If the next one after the heading is also the
    // next one after "Danach", both stand on the same page.
    EXPECT_EQ(gelesen.find('\f', titel), gelesen.find('\f', gelesen.find("Danach"))) << zeilen;
  }
}

TEST(Satz, SeitenzahlenFormateUndVerweise) {
  Dokument d{.inhalt = {Absatz{.teile = {{.text = "Netz", .ziel = "https://beispiel.de/a(b)?x='ä'"}}},
                        Absatz{.teile = {{.text = "Ende", .ziel = "#ende"}, {.text = "nirgends", .ziel = "#fehlt"}}},
                        Umbruch{.blatt = Blatt{300, 200, 10, 10, 10, 10}},
                        Absatz{.teile = {{.text = "Schluss (2)"}}, .tiefe = 1, .anker = "ende"}}};
  d.fuss = [](int seite, int seiten) -> std::vector<Block> {
    return {text(std::to_string(seite) + "/" + std::to_string(seiten))};
  };
  const Bytes datei = pdf(d);
  sauber(datei);
  EXPECT_NE(lesen(datei).find("1/2"), std::string::npos);
  EXPECT_NE(lesen(datei).find("2/2"), std::string::npos);
  EXPECT_NE(werkzeug("pdfinfo -f 2 -l 2 FILE", datei).find("300 x 200"), std::string::npos);
  const std::string inhalt = werkzeug("qpdf --qdf --object-streams=disable FILE -", datei);
  EXPECT_NE(inhalt.find("/URI (https://beispiel.de/a%28b%29?x=%27%C3%A4%27)"), std::string::npos);
  // Three pieces mean two links: the address and "#ende". The one to the missing anchor gets none.
  EXPECT_EQ(geteilt(inhalt, "/Subtype /Link").size(), 3u);
  EXPECT_NE(werkzeug("qpdf --json --json-key=outlines FILE", datei).find("Schluss (2)"), std::string::npos);
}

TEST(Satz, Bilder) {
  EXPECT_EQ(bildmasse(bild()), std::pair(2, 1));
  EXPECT_EQ(bildmasse(Bytes(std::string("kein Bild"))), std::nullopt);
  EXPECT_THROW(pdf({.inhalt = {Absatz{.teile = {{.bild = Bild{Bytes(std::string("kein Bild"))}}}}}}), FormatFehler);
  // Taller than the page: made smaller. The same picture twice stands in the file once.
  const Absatz gross{.teile = {{.bild = Bild{bild(), 400, 5000}}}};
  const Bytes datei = pdf({.inhalt = {gross, gross}});
  sauber(datei);
  const std::string liste = werkzeug("pdfimages -list FILE", datei);
  // Four line ends make five pieces: two lines of table head and one for each of two pictures.
  EXPECT_EQ(geteilt(liste, "\n").size(), 5u) << liste;
}

// A photo that was cut off: other programs would show less of it than this one, or nothing.
TEST(Satz, AbgeschnittenePhotosStehenGanzInDerDatei) {
  const std::string ganz(jpegSchreiben(leeresBild(64, 64, 4).pixel.data(), 64, 64, 4).text());
  // The second round drops the last two bytes, the end marker FF D9.
  for (const bool ab : {false, true}) {
    const Bytes jpeg(ganz.substr(0, ganz.size() - (ab ? 2 : 0)));
    const Bytes datei = pdf({.inhalt = {Absatz{.teile = {{.bild = Bild{jpeg, 40, 40}}}}}});
    // The whole photo must stand in the file byte for byte, the cut one must not. The end marker
    // has to be found in both cases.
    EXPECT_EQ(datei.text().find(jpeg.text()) == std::string_view::npos, ab);
    EXPECT_NE(datei.text().find("\xFF\xD9"), std::string_view::npos);
  }
}

}  // namespace
}  // namespace ostrel::satz
