/*
 * Drives a field by keys, typed text and clicks through a Treiber and checks what comes of it. The
 * fixture gives the field two lines with set places and focuses it before each test. Results are
 * read from `text`, from the lines that `griff` reports, and in one test from ATK. Tests that need
 * another look change `art` and then call allesNeuBauen(), because the builder copies `art` into
 * the field. Selections and line ends count bytes, so "ü" is two; ATK counts characters.
 */
#include "oberflaeche/schreibfeld.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/treiber.h"

using namespace ostrel;

namespace {

const std::string TEXT = "Der schnelle braune Fuchs springt über den faulen Hund.";

struct Feldprobe : testing::Test {
  TextSteuerung text{TEXT};
  FokusGriff fokus;
  std::shared_ptr<SchreibGriff> griff = std::make_shared<SchreibGriff>();
  SchreibfeldArt art;
  // Declared last and therefore destroyed first, while `art`, which the builder reads through
  // `this`, still exists.
  std::optional<Treiber> t;

  void SetUp() override {
    art = {.steuerung = text, .fokus = fokus, .griff = griff, .schrift = "Liberation Sans 16px"};
    art.vorlage = TEXT;
    art.zeilen = {{0, 25, 10, 20, 170}, {26, 55, 10, 39.4, 190}};
    art.rechts = 220, art.links = 10, art.abstand = 19.4, art.unten = 6, art.breite = 220, art.hoehe = 45;
    t.emplace(
        [this] {
          return Schichten({Spalte({}).voll(), Schreibfeld(art).als("feld").platz({.links = 5, .oben = 5})});
        },
        400, 300);
    fokus.nehmen();
    t->ruhe();
  }
};

}  // namespace

TEST_F(Feldprobe, KeepsLinesThatNobodyTouched) {
  auto zeilen = griff->zeilen();
  ASSERT_EQ(zeilen.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_EQ(zeilen[i].grundlinie, art.zeilen[i].grundlinie);
    EXPECT_NEAR(zeilen[i].weite, art.zeilen[i].weite, 0.2);
  }
  text.auswaehlen(TEXT.size(), TEXT.size());
  t->schreibe(" Und noch viel mehr Text dazu.");
  zeilen = griff->zeilen();
  ASSERT_GT(zeilen.size(), 2u);
  EXPECT_EQ(zeilen[0].weite, griff->zeilen()[0].weite);
  EXPECT_EQ(zeilen[1].von, 26u);
  // 39.4 + 19.4: the new line follows the kept ones at `abstand`.
  EXPECT_NEAR(zeilen[2].grundlinie, 58.8, 0.01);
  // A longer first line pushes words down, and the last line comes after them.
  text.auswaehlen(4, 4);
  t->schreibe("ganz ungeheuer ");
  EXPECT_EQ(griff->zeilen()[0].von, 0u);
  // The 15 bytes typed before it would move the start of the second line from 26 to 41; below 40,
  // words of the first line have come down.
  EXPECT_LT(griff->zeilen()[1].von, 40u);
  if (const char* ordner = std::getenv("BILDER")) t->bild(std::string(ordner) + "/schreibfeld.png");
}

TEST_F(Feldprobe, IsWrittenInWithKeys) {
  // Keys are pressed in order, then `schreibt` is typed where they left the cursor or over what
  // they selected. In the third case Strg+Rechts stops behind "Der", at byte 3, so Entf takes the
  // blank and "-" stands in its place.
  const struct {
    std::vector<std::string> tasten;
    std::string schreibt, soll;
  } faelle[] = {
      {{"Strg+Pos1"}, "Nun: ", "Nun: " + TEXT},
      {{"Strg+Ende", "Rück"}, "!", TEXT.substr(0, TEXT.size() - 1) + "!"},
      {{"Strg+Pos1", "Strg+Rechts", "Entf"}, "-", "Der-" + TEXT.substr(4)},
      {{"Strg+Pos1", "Unten", "Umschalt+Ende", "Entf"}, "x", TEXT.substr(0, 26) + "x"},
      {{"Strg+A"}, "Ä\nß", "Ä\nß"},
      {{"Strg+Pos1", "Umschalt+Strg+Rechts", "Strg+X", "Strg+Ende", "Strg+V"}, "", TEXT.substr(3) + "Der"},
      {{"Strg+Ende", "Strg+Rück", "Strg+Z"}, "", TEXT},
  };
  for (const auto& f : faelle) {
    text.setzen("");
    text.setzen(TEXT);
    t->ruhe();
    for (const std::string& taste : f.tasten) t->taste(taste);
    t->schreibe(f.schreibt);
    EXPECT_EQ(text.text(), f.soll) << f.tasten.back();
  }
}

TEST_F(Feldprobe, HidesTheOldTextBehindAShorterOne) {
  text.setzen("Kurz");
  t->ruhe();
  // `hoehe` is a least height: one short line still keeps the 45 pixels that covered the two old
  // ones.
  EXPECT_EQ(t->ort("feld").h, 45);
}

TEST_F(Feldprobe, IsUsedWithThePointer) {
  const Rechteck r = t->ort("feld");
  t->doppelTippeBei({r.x + 50, r.y + 16});
  EXPECT_EQ(text.auswahl(), (std::pair<size_t, size_t>{4, 12}));
  t->schreibe("rote");
  EXPECT_EQ(text.text().substr(0, 15), "Der rote braune");
  t->tippeBei({r.x + 50, r.y + 16}, 3);
  t->tippe("kontext_rueckgaengig");
  // One undo takes back both the typing and the loss of the selected word.
  EXPECT_EQ(text.text(), TEXT);
}

TEST_F(Feldprobe, IsReadByScreenReaders) {
  EXPECT_EQ(t->zugang("feld").rolle, "text");
  AtkObject* atk = gtk_widget_get_accessible(gtk_window_get_focus(GTK_WINDOW(gtkFenster())));
  ASSERT_TRUE(ATK_IS_TEXT(atk));
  std::string gemeldet;
  g_signal_connect(atk, "text-insert",
                   G_CALLBACK(+[](AtkObject*, gint, gint, const char* neu, std::string* ziel) { *ziel += neu; }),
                   &gemeldet);
  t->taste("Strg+Ende");
  t->schreibe(" Ja");
  EXPECT_EQ(gemeldet, " Ja");
  EXPECT_EQ(atk_text_get_caret_offset(ATK_TEXT(atk)), atk_text_get_character_count(ATK_TEXT(atk)));
  gint von = 0, bis = 0;
  gchar* wort = atk_text_get_string_at_offset(ATK_TEXT(atk), 5, ATK_TEXT_GRANULARITY_WORD, &von, &bis);
  EXPECT_STREQ(wort, "schnelle");
  g_free(wort);
}

TEST_F(Feldprobe, ArabicRunsFromTheRight) {
  art.vonRechts = art.beginntRechts = true;
  allesNeuBauen();
  text.setzen("");
  t->ruhe();
  t->schreibe("مرحبا");
  const auto zeilen = griff->zeilen();
  ASSERT_EQ(zeilen.size(), 1u);
  EXPECT_GT(zeilen[0].links, 100);
  t->taste("Links");  // it is at the end already: nothing lies further left
  t->taste("Rechts");
  // Each of these letters takes two bytes, so one step back from the end is 10 - 2 = 8.
  EXPECT_EQ(text.auswahl().second, text.text().size() - 2);
  t->taste("Ende");
  t->schreibe("\nمرحبا");
  t->taste("Oben");  // the cursor stands at the left end, and there it goes up
  EXPECT_EQ(text.auswahl().second, 10u);
}

// Of "03-1234567" behind a Hebrew word, at the left end of the line, only the last digit was seen.
TEST_F(Feldprobe, NumbersInHebrewLinesBeginInTheField) {
  const std::string zeile = "טלפון 03-1234567";
  art.jedeFuerSich = true;
  art.vorlage = zeile;
  art.zeilen = {{.bis = zeile.size(), .links = 10, .grundlinie = 20}};
  text.setzen(zeile);
  allesNeuBauen();
  t->ruhe();
  // The digits run left to right and stand at the left of the line, which has to begin at the
  // given 10 pixels.
  EXPECT_NEAR(griff->zeilen().at(0).links, 10, 0.5);
}
