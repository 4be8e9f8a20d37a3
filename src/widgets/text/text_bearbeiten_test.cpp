// Changing the text of pages in a real window: by tapping, typing, dragging its frame, and through corrections.
#include "widgets/text/text_bearbeiten.h"

#include <cairo.h>

#include <filesystem>
#include <fstream>

#include "grund/datei.h"
#include "grund/text.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/schreibfeld.h"
#include "widgets/anmerkungsebene/ebene_test.h"

using namespace ostrel;

namespace {

// Each test drives a real window through `t` by widget names, on a document it opened itself. The
// usual path is: tap, wait for the frame or the field, type, end with Escape, call fertig(), then
// read. Results are read in two places: the changes recorded for page 0 in e->eintrag(0)->texte,
// and the words of the displayed page from seitentext(). Positions are PDF points, so y grows
// upward from the bottom of the page.
struct TextAufSeiten : AufSeiten {
  std::shared_ptr<TextBearbeiter> texte;

  // One page of 450 by 610 points. The paragraph has its baselines at 500, 485 and 470 (15 TL is
  // the step of each T*), the heading stands at 400 in 18 point, and both begin at x = 60. The
  // taps of the tests depend on these numbers: y = 405 hits the heading, 490 the second line, 474
  // the third.
  static Bytes absaetze() {
    return testPdf(
        {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
          "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden.) Tj ET "
          "BT /F1 18 Tf 60 400 Td (Rechnung Nr. 2023) Tj ET",
          "/MediaBox [0 0 450 610]"}});
  }
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<TextBearbeiter>(e)};
  }
  void SetUp() override {
    AufSeiten::SetUp();
    neu(absaetze());
  }
  // Can be called again within a test to go on with another document. The editor part is fetched
  // after each opening, so `texte` belongs to the document that is open now, and text mode is set
  // anew because the taps need it.
  void neu(const Bytes& pdf) {
    oeffnen(pdf);
    texte = e->teil<TextBearbeiter>();
    st->modusSetzen(Modus::textBearbeiten);
    t->ruhe();
  }
  // The fixture shares ownership of the part, so it lets go before the base takes down what the
  // part works with.
  void TearDown() override {
    texte.reset();
    AufSeiten::TearDown();
  }
  // A double tap opens the field at once and selects the word it hit: what a test types next
  // replaces that word unless it moves the cursor first.
  void schreibenBei(PdfPunkt p) {
    doppelt(p);
    t->warteBis([&] { return t->da("text_auf_seite_bearbeiten"); });
    t->ruhe();
  }
  // Has to come before the page is read. The order matters: first the preview must be gone and the
  // display done writing, then abgeschlossen() takes in whatever is still pending, and only then
  // is the page awaited in its final sharpness.
  void fertig() {
    t->warteBis([&] { return !t->da("text_seite_vorschau") && !e->anzeige->schreibt(); });
    abwarten(texte->abgeschlossen());
    scharf();
  }
  // Reads the page that the display shows, not the list of recorded changes, so it also proves
  // that a change has arrived there. Lines come separated by \r\n.
  std::string seitentext() { return zuUtf8(abwarten(e->anzeige->seiten()[0]->loadText())->fullText); }
};

}  // namespace

TEST_F(TextAufSeiten, AWordIsTypedAnewInItsPlace) {
  const PdfPagePtr& seite = e->eintrag(0)->seite;
  const SeitenZiel hier{seite->document(), seite->pageNumber()};
  // Both bookmarks lead to the same page, but just the first has exactly the heading as its title.
  // The second merely contains it and must keep its words when the heading changes.
  e->bearbeitung->lesezeichenSetzen(
      {{.titel = "Rechnung Nr. 2023", .ziel = hier}, {.titel = "Zu Rechnung Nr. 2023", .ziel = hier}});
  const auto titel = [&] {
    const auto liste = abwarten(e->bearbeitung->lesezeichen());
    return liste[0].titel + ", " + liste[1].titel;
  };
  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  EXPECT_TRUE(t->da("textblock_schreiben"));
  bild("text_block");
  // The first tap selected the text and showed its frame. This one, 50 points further along the
  // same heading, opens it for writing.
  tippe({150, 405});
  t->warteBis([&] { return t->da("text_auf_seite_bearbeiten"); });
  t->ruhe();
  ASSERT_TRUE(t->fokus("text_auf_seite_bearbeiten"));
  t->taste("Strg+Ende");
  t->taste("Rück");
  t->schreibe("4");
  bild("text_offen");
  t->taste("Escape");
  fertig();
  bild("text_danach");
  EXPECT_NE(seitentext().find("Rechnung Nr. 2024"), std::string::npos) << seitentext();
  EXPECT_EQ(seitentext().find("2023"), std::string::npos);
  EXPECT_EQ(titel(), "Rechnung Nr. 2024, Zu Rechnung Nr. 2023") << "a bookmark follows its heading";
  // One step back must undo the words and the bookmark title together; two steps would leave a
  // title that no heading matches.
  e->rueckgaengig();
  scharf();
  EXPECT_EQ(e->eintrag(0)->texte.size(), 0u);
  EXPECT_EQ(titel(), "Rechnung Nr. 2023, Zu Rechnung Nr. 2023");
}

TEST_F(TextAufSeiten, ThePageHearsWhereWordsWereTyped) {
  schreibenBei({120, 405});
  t->taste("Strg+Pos1");
  t->schreibe("Rechnung und ");
  t->zeitVor(2000);
  t->taste("Entf");
  t->zeitVor(2000);
  // Takes back the deletion but not the words typed before it: the first entry expected below
  // still counts all of them.
  t->taste("Strg+Z");  // the next word is as old as before
  t->taste("Strg+Ende");
  t->taste("Rück");
  t->schreibe("4 ");
  t->taste("Escape");
  fertig();
  ASSERT_EQ(e->eintrag(0)->texte.size(), 1u);
  // Each entry gives the start and end in the old text and the number of letters typed there.
  // "Rechnung und " is 13 letters put in at 0. The 3 of 2023 is letter 16 of the old text, so 16
  // to 17 gave way to the 4. The space typed after it at the end of the text is not counted, and
  // the deletion that was undone leaves no entry.
  EXPECT_EQ(e->eintrag(0)->texte[0].eingaben, (Texteingaben{{0, 0, 13}, {16, 17, 1}}));
}

TEST_F(TextAufSeiten, WhatIsUndoneAtOnceIsNoLongerShown) {
  schreibenBei({120, 405});
  t->schreibe("Mahnung");
  const auto feld = ebene->teil<SeitentextTeil>();
  // True while the field part still builds something over page 0, as it does between the end of
  // typing and the arrival of the rewritten page.
  const auto verdeckt = [&] { return !feld->bauen(*e->betrachter.seitenAnsicht(0)).empty(); };
  feld->abbrechen();
  abwarten(e->angekommen());
  EXPECT_TRUE(verdeckt());  // the page has yet to be written
  // The step back comes before the page was rewritten. The cover has to go at once, else it would
  // go on showing the word that was just undone.
  e->rueckgaengig();
  EXPECT_FALSE(verdeckt());
  fertig();
  EXPECT_NE(seitentext().find("Rechnung Nr. 2023"), std::string::npos) << seitentext();
}

TEST_F(TextAufSeiten, OneClickAndTypingWritesThere) {
  tippe({146, 405});  // before the number
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  // Typed while there is just a frame and no field. The letter opens the field and must not get
  // lost on the way: together with the next one, typed into the open field, it has to give "xy" in
  // one piece.
  t->schreibe("x");
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->schreibe("y");
  t->taste("Escape");
  fertig();
  EXPECT_NE(seitentext().find("xy"), std::string::npos) << seitentext();
  EXPECT_NE(seitentext().find("2023"), std::string::npos) << seitentext();

  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  // The gesture has to be claimed, and it opens the field instead of removing the selected text.
  // Removing the whole text is left to the button of the frame, which the end of this test uses.
  EXPECT_TRUE(e->geste(Geste::loeschen)) << "a letter is meant, not the text";
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->taste("Escape");
  EXPECT_NE(seitentext().find("Rechnung"), std::string::npos) << seitentext();
  // Lets a second pass, so that the next tap counts as a first one and not as the second half of a
  // double tap.
  t->zeitVor(1000);
  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  t->taste("Rück");
  EXPECT_TRUE(t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); })) << "so is the other one";
  t->taste("Escape");
  t->zeitVor(1000);
  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  t->tippe("textblock_loeschen");
  t->warteBis([&] { return !t->da("rahmen_mitte"); });
  fertig();
  EXPECT_EQ(seitentext().find("Rechnung"), std::string::npos) << seitentext();
}

// Its buttons reach over the edge of the page there.
TEST_F(TextAufSeiten, AmountsAtTheRightEdgeHaveAllTheirButtons) {
  // The second Td counts from the start of the line, so the amount begins at 60 + 345 = 405, close
  // to the right edge at 450.
  neu(testPdf({{"BT /F1 12 Tf 60 400 Td (Summe) Tj 345 0 Td (12,50) Tj ET", "/MediaBox [0 0 450 610]"}}));
  tippe({420, 404});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  t->tippe("textblock_loeschen");
  t->warteBis([&] { return !t->da("rahmen_mitte"); });
  fertig();
  EXPECT_EQ(seitentext().find("12,50"), std::string::npos) << seitentext();
}

// The open text hid it, and took what was meant for it.
TEST_F(TextAufSeiten, TheNextCellCanBeClicked) {
  // Two cells just 32 points apart, at 60 and 92: a field that is open over the first one easily
  // reaches the second.
  neu(testPdf({{"BT /F1 9 Tf 60 400 Td (19,90) Tj 32 0 Td (17,91) Tj ET", "/MediaBox [0 0 450 610]"}}));
  schreibenBei({70, 403});
  t->taste("Strg+A");
  t->schreibe("21,50");
  // This tap has two tasks: it ends the writing in the first cell and opens the second. The field
  // must then hold the neighbour's own text.
  doppelt({102, 403});
  ASSERT_TRUE(t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); }));
  EXPECT_EQ(t->text("text_auf_seite_bearbeiten"), "17,91");
}

// The change before is still being written: "62,65,0000" stood there.
TEST_F(TextAufSeiten, WhoSelectsAllBeforeTheTextOpensReplacesIt) {
  neu(testPdf(
      {{"BT /F1 9 Tf 60 400 Td (Sonderfahrt bei Nacht) Tj 200 40 Td (62,00) Tj ET", "/MediaBox [0 0 450 610]"}}));
  schreibenBei({70, 403});
  t->taste("Strg+A");
  t->schreibe("Fahrt");
  // No waiting here, on purpose: the keys that follow arrive before the second field is open. They
  // have to be kept in their order, the selecting included. Without it, "65,00" lands behind the
  // comma of "62,00", and that gives "62,65,0000".
  doppelt({270, 443});
  t->taste("Strg+A");
  t->schreibe("65,00");
  ASSERT_TRUE(t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); }));
  t->ruhe();
  EXPECT_EQ(t->text("text_auf_seite_bearbeiten"), "65,00");
  t->taste("Escape");
  fertig();
  t->zeitVor(1000);
  tippe({270, 443});  // once: the text is only selected
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  t->taste("Strg+A");
  t->schreibe("70,00");
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->ruhe();
  EXPECT_EQ(t->text("text_auf_seite_bearbeiten"), "70,00");
}

// The text below makes room a little later than one types.
TEST_F(TextAufSeiten, TheClickThatEndsTypingMeansWhatItHit) {
  // Below the paragraph stand five lines of their own, 22 points apart, with baselines at 448,
  // 426, 404, 382 and 360. The paragraph will grow and push them down.
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
                "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden.) Tj ET "
                "BT /F1 12 Tf 60 448 Td (Ort: Berlin) Tj 0 -22 Td (Zeit: abends) Tj 0 -22 Td (Preis: 12 Euro) Tj "
                "0 -22 Td (Gast: Anna) Tj 0 -22 Td (Essen: Suppe) Tj ET",
                "/MediaBox [0 0 450 610]"}});
  // In the first round the tap comes before the lines below have moved, so y = 364 hits "Essen" at
  // 360. In the second they have moved: four more lines of 15 points take "Preis" from 404 to 344,
  // and y = 349 hits it there.
  for (const bool gleich : {true, false}) {
    neu(pdf);
    schreibenBei({120, 503});
    t->taste("Strg+Ende");
    for (int i = 0; i < 3; ++i)
      t->schreibe(" Und dann kommt noch ein langer Satz dazu, der eine weitere Zeile braucht.");
    if (!gleich) {
      // Presses at the same point again and again while time goes on. Once gemeint() answers with
      // another point than the one pressed, the shift is on show and is being reckoned back to
      // where the words stand in the page.
      t->warteBis([&] {
        t->zeitVor(100);
        SeitenZeiger z;
        z.seite = *e->betrachter.seitenAnsicht(0);
        z.punkt = {75, 349};
        ebene->teil<SeitentextTeil>()->druck(z);
        return ebene->teil<SeitentextTeil>()->gemeint() != z.punkt;
      });
    }
    doppelt({75, gleich ? 364.0 : 349.0});
    ASSERT_TRUE(t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); }));
    EXPECT_EQ(getrimmt(t->text("text_auf_seite_bearbeiten")), gleich ? "Essen: Suppe" : "Preis: 12 Euro");
    t->taste("Escape");
    fertig();
  }
}

TEST_F(TextAufSeiten, TwoClicksInAParagraphSelectNoWord) {
  tippe({100, 490});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  // Follows the first tap quickly, but 100 points away: the two must not count as a double tap,
  // whose selected word would be replaced by the X.
  tippe({200, 490});
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->schreibe("X");
  t->taste("Tab");
  t->schreibe("Y");
  t->taste("Escape");
  fertig();
  // Without the two typed letters, the words of the line must be there as before. They are looked
  // for one by one because the tab stands somewhere among them. The sizes compared next prove that
  // something was typed at all.
  const std::string text = ersetzt(ersetzt(seitentext(), "X", ""), "Y", "");
  EXPECT_NE(text.size(), seitentext().size());
  for (const char* wort : {"mehrere", "Zeilen,", "die", "bis", "rechten"})
    EXPECT_NE(text.find(wort), std::string::npos) << wort << ": " << text;
}

// The first click shows a frame, the next one is for the cursor: only a double click selects the word.
TEST_F(TextAufSeiten, ASecondClickInTheSamePlaceSelectsNoWord) {
  tippe({100, 490});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  // Just 50 ms more than a double click may take, so the second click in the same place counts as
  // a single one.
  t->zeitVor(Fenster::doppelklickMs(500) + 50);
  tippe({100, 490});
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->schreibe("X");
  t->taste("Escape");
  fertig();
  EXPECT_NE(ersetzt(seitentext(), "X", "").find("mehrere Zeilen, die bis"), std::string::npos) << seitentext();
}

TEST_F(TextAufSeiten, SavingLeavesTheCursorWhereItIs) {
  // Does what a save does to every part: what has been typed so far is recorded, while the field
  // stays open and keeps its cursor.
  const auto speichern = [&] {
    for (const auto& teil : e->teile()) abwarten(teil->eingabeFesthalten());
  };
  schreibenBei({100, 405});
  t->taste("Strg+Ende");
  t->schreibe("4");
  speichern();
  ASSERT_EQ(e->eintrag(0)->texte.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->texte[0].neu, "Rechnung Nr. 20234");
  ASSERT_TRUE(t->fokus("text_auf_seite_bearbeiten"));
  t->schreibe("5");
  t->taste("Escape");
  fertig();
  // Still one entry: what was typed after the save takes the place of what the save recorded and
  // is not stacked on it.
  ASSERT_EQ(e->eintrag(0)->texte.size(), 1u);
  EXPECT_NE(seitentext().find("Rechnung Nr. 202345"), std::string::npos) << seitentext();
  // Another change meanwhile: what stands there is changed once more.
  schreibenBei({100, 405});
  t->taste("Strg+Ende");
  t->schreibe("6");
  speichern();
  // Now the document is no longer as the save left it. The 7 typed afterwards has to be added to
  // the text that stands there, and the other change must survive.
  e->aendern([&] { e->bearbeitung->seitenTextHinzufuegen(0, {.position = {50, 50}, .text = "Dazu"}); });
  t->schreibe("7");
  t->taste("Escape");
  fertig();
  // The rest may reach the page a little later than fertig() returns, so the text itself is
  // awaited.
  t->warteBis([&] { return seitentext().find("Rechnung Nr. 20234567") != std::string::npos; });
  EXPECT_NE(seitentext().find("Rechnung Nr. 20234567"), std::string::npos) << seitentext();
  // … or removed.
  schreibenBei({100, 405});
  t->taste("Strg+Ende");
  t->schreibe("8");
  speichern();
  e->aendern([&] { e->bearbeitung->seitenTextHinzufuegen(0, {.position = {50, 80}, .text = "Noch mehr"}); });
  t->taste("Strg+A");
  t->taste("Entf");
  t->taste("Escape");
  t->warteBis([&] { return seitentext().find("Rechnung") == std::string::npos; });
  EXPECT_EQ(seitentext().find("Rechnung"), std::string::npos) << seitentext();
}

// Deleted, saved and brought back in the open field, while something else of the document was changed.
TEST_F(TextAufSeiten, WhatASaveFoundDeletedComesBack) {
  const auto speichern = [&] {
    for (const auto& teil : e->teile()) abwarten(teil->eingabeFesthalten());
  };
  // The second round saves once more after the text was brought back, so that a save has to
  // withdraw the recorded deletion and not the end of writing.
  for (const bool nochmal : {false, true}) {
    SCOPED_TRACE(nochmal);
    neu(absaetze());
    schreibenBei({100, 405});
    t->taste("Strg+A");
    t->taste("Entf");
    speichern();
    ASSERT_EQ(e->eintrag(0)->texte.size(), 1u);
    // Comes after the recorded deletion, so that deletion is no longer the latest change. It still
    // has to vanish without taking "Dazu" with it.
    e->aendern([&] { e->bearbeitung->seitenTextHinzufuegen(0, {.position = {50, 50}, .text = "Dazu"}); });
    t->taste("Strg+Z");
    if (nochmal) speichern();
    t->taste("Escape");
    fertig();
    EXPECT_TRUE(e->eintrag(0)->texte.empty());
    EXPECT_NE(seitentext().find("Rechnung Nr. 2023"), std::string::npos) << seitentext();
    EXPECT_NE(seitentext().find("Dazu"), std::string::npos) << seitentext();
  }
}

// The street stays a line of its own above the new one: that is no failure.
TEST_F(TextAufSeiten, AnAddressGetsALongerLine) {
  neu(testPdf({{"BT /F1 12 Tf 60 500 Td 14 TL (Anna Meier) Tj T* (Hauptstr. 12) Tj T* (70173 Stuttgart) Tj ET",
                "/MediaBox [0 0 450 610]"}}));
  schreibenBei({90, 490});
  t->taste("Ende");
  t->taste("Enter");
  t->schreibe("Hinterhaus");
  t->taste("Escape");
  // Waits for either message, the one of success or the one of failure, so that a wrong one shows
  // up at once and not after a long wait.
  t->warteBis([&] { return t->da("~Text geändert") || t->da("~schreiben"); });
  EXPECT_TRUE(t->da("~Text geändert"));
  fertig();
  EXPECT_NE(seitentext().find("Hauptstr. 12\r\nHinterhaus\r\n70173"), std::string::npos) << seitentext();
}

// One typed unseen, beyond both edges of the paper.
TEST_F(TextAufSeiten, ACentredLineBreaksOnThePaperWhileItGrows) {
  neu(
      testPdf({{"BT /F1 18 Tf 147.2 560 Td (Konzert im Advent) Tj ET "
                "BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
                "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden.) Tj ET",
                "/MediaBox [0 0 450 610]"}}));
  schreibenBei({200, 565});
  t->taste("Ende");
  t->schreibe(" mit Werken von Schütz, Bach und Händel in der Stadtkirche");
  // Both rectangles are in window units. A field narrower than the paper and higher than one line
  // means that the heading was broken while it was being typed.
  const Rechteck feld = t->ort("text_seite"), papier = e->betrachter.seitenAnsicht(0)->rechteck;
  EXPECT_GT(feld.h, 40) << "two lines";
  EXPECT_LT(feld.b, papier.b);
  t->taste("Escape");
  fertig();
}

TEST_F(TextAufSeiten, TypingBringsTheTextBackIntoView) {
  schreibenBei({100, 405});
  e->betrachter.zoomen(5, {}, 0);
  e->betrachter.gehZuRechteck(0, {0, 0, 9, 9}, SeitenLage::mitte, 0);
  t->ruhe();
  // Makes sure that the heading has really left the view; otherwise the test would pass without
  // any scrolling.
  ASSERT_FALSE(e->betrachter.imBlick(0, {60, 400, 200, 415}));
  t->schreibe("x");
  t->warteBis([&] { return e->betrachter.imBlick(0, {60, 400, 200, 415}); });
  EXPECT_TRUE(e->betrachter.imBlick(0, {60, 400, 200, 415}));
}

// One click and the key: before, it led to the end of the document, and what was typed then nowhere.
TEST_F(TextAufSeiten, HomeAndEndMeanTheLineThatWasClicked) {
  const std::string seite = "/MediaBox [0 0 450 610]";
  neu(testPdf({{"BT /F1 12 Tf 60 500 Td (Rechnung) Tj 0 -60 Td (Datum) Tj 0 -60 Td (Betrag) Tj ET", seite},
               {"", seite},
               {"", seite}}));
  // Each y lies 4 points above a baseline (500, 440, 380). The key is pressed while the text is
  // merely selected, so it has to open the field and put the cursor at that end of the clicked
  // line. "Pos1" puts "Heutiges " before "Datum", "Ende" puts " 12" behind "Rechnung".
  for (const auto& [y, taste, text] :
       {std::tuple{504, "Ende", " 12"}, {444, "Pos1", "Heutiges "}, {384, "Strg+Ende", " in Euro"}}) {
    tippe({75, double(y)});
    t->warteBis([&] { return t->da("textblock_schreiben"); });
    t->taste(taste);
    t->schreibe(text);
    t->taste("Escape");
    fertig();
  }
  EXPECT_NE(seitentext().find("Rechnung 12"), std::string::npos) << seitentext();
  EXPECT_NE(seitentext().find("Heutiges Datum"), std::string::npos) << seitentext();
  EXPECT_NE(seitentext().find("Betrag in Euro"), std::string::npos) << seitentext();
  tippe({75, 504});
  t->warteBis([&] { return t->da("textblock_schreiben"); });
  // The selected text is now out of view, two pages away. A letter must still lead back to it and
  // open it.
  e->betrachter.gehZuSeite(2, SeitenLage::ganz, 0);
  t->ruhe();
  t->schreibe("x");
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  EXPECT_TRUE(t->da("text_auf_seite_bearbeiten"));
  t->taste("Escape");
  fertig();
}

TEST_F(TextAufSeiten, TypingGoesOnAfterLookingSomethingUp) {
  const std::string zeilen =
      "BT /F1 12 Tf 60 500 Td 14 TL (Anna Meier) Tj T* (Hauptstr. 12) Tj T* (70173 Stuttgart) Tj ET";
  neu(testPdf({{zeilen, "/MediaBox [0 0 450 610]"}, {"", "/MediaBox [0 0 450 610]"}, {"", "/MediaBox [0 0 450 610]"}}));
  schreibenBei({90, 490});
  t->taste("Ende");
  t->schreibe("\nHinterhaus, ");
  e->betrachter.gehZuSeite(2, SeitenLage::ganz, 0);
  t->warteBis([&] { return !t->da("text_auf_seite_bearbeiten"); });
  t->ruhe();
  // No field is open any more. The letters have to lead back to the first page and go on behind
  // "Hinterhaus, ", where the cursor was.
  t->schreibe("links");
  t->warteBis([&] { return t->fokus("text_auf_seite_bearbeiten"); });
  t->schreibe(" oben");
  t->taste("Escape");
  fertig();
  EXPECT_NE(seitentext().find("12\r\nHinterhaus, links oben\r\n70173"), std::string::npos) << seitentext();
  // Leaving the page had already made the first half part of the document. The second half must
  // replace that change, or two steps would be needed here.
  e->rueckgaengig();
  EXPECT_TRUE(e->eintrag(0)->texte.empty()) << "one text, one step";
}

// The open field hides nothing: whoever writes two more lines sees the town below them, as it will be saved.
TEST_F(TextAufSeiten, WhatStandsBelowMakesRoomWhileOneTypes) {
  neu(testPdf({{"BT /F1 12 Tf 60 500 Td 14 TL (Anna Meier) Tj T* (Hauptstr. 12) Tj T* (70173 Stuttgart) Tj ET",
                "/MediaBox [0 0 450 610]"}}));
  // The layer is painted alone on white, without the page itself, so the dark pixels found are
  // those with which it redraws moved text. The strip goes from x = 60 to 140 and 8 points up from
  // the baseline. One byte of each four-byte pixel is enough for black on white, and rows are
  // stepped by the stride since cairo may pad them.
  const auto tinte = [&](double grundlinie) {  // dark pixels of this line, as the layer paints over the page
    const auto s = *e->betrachter.seitenAnsicht(0);
    cairo_surface_t* bild = cairo_image_surface_create(CAIRO_FORMAT_RGB24, int(s.rechteck.b), int(s.rechteck.h));
    cairo_t* c = cairo_create(bild);
    cairo_set_source_rgb(c, 1, 1, 1);
    cairo_paint(c);
    ebene->malen(c, s);
    cairo_destroy(c);
    const Rechteck r = s.zuBild(PdfRechteck{60, grundlinie, 140, grundlinie + 8});
    int dunkle = 0;
    for (int y = int(r.y); y < int(r.y + r.h); ++y)
      for (int x = int(r.x); x < int(r.x + r.b); ++x)
        dunkle += cairo_image_surface_get_data(bild)[y * cairo_image_surface_get_stride(bild) + 4 * x] < 128;
    cairo_surface_destroy(bild);
    return dunkle;
  };
  schreibenBei({90, 490});
  t->taste("Ende");
  t->schreibe("\nHinterhaus\nBei Schmidt");
  t->zeitVor(300);
  // The lines are 14 points apart, so two new ones move the town from 472 to 472 - 28 = 444.
  t->warteBis([&] { return tinte(444) > 0; });
  EXPECT_GT(tinte(444), 50);
  EXPECT_EQ(tinte(472), 0) << "where it stood";
  for (int i = 0; i < 5; ++i) t->taste("Strg+Z");
  t->zeitVor(300);
  t->warteBis([&] { return tinte(444) == 0; });
  EXPECT_EQ(tinte(444), 0) << "it comes back with the lines that are taken back";
  t->taste("Escape");
}

// What the issue of everyone's trust is: opening the editor moves nothing.
TEST_F(TextAufSeiten, TheOpenEditorLiesExactlyOverTheLines) {
  schreibenBei({100, 490});
  const auto info = *abwarten(textObjektBei(e->anzeige->seiten()[0], {100, 490}));
  ASSERT_EQ(info.grundlinien.size(), 3u);
  const auto s = *e->betrachter.seitenAnsicht(0);
  // The second of three baselines: 500 less one line step of 15.
  EXPECT_NEAR(info.grundlinien[1].anfang.y, 485, 0.01);
  EXPECT_NEAR(info.grundlinien[1].anfang.x, 60, 0.5);
  bild("text_absatz");
  t->taste("Escape");
  fertig();
  EXPECT_TRUE(e->eintrag(0)->texte.empty()) << "nothing was changed";
}

TEST_F(TextAufSeiten, AParagraphGrowsAndKeepsItsOtherLines) {
  schreibenBei({100, 474});
  t->taste("Strg+Ende");
  t->schreibe(" Und hier kommt noch ein ganzer Satz dazu, der weiter geht als eine Zeile.");
  bild("text_laenger");
  t->taste("Strg+Enter");
  fertig();
  bild("text_laenger_danach");
  const std::string text = seitentext();
  EXPECT_NE(text.find("weiter geht"), std::string::npos) << text;
  // The last words of the old paragraph must stand there once. A second place would mean that the
  // old line stayed while the new one was written.
  EXPECT_EQ(text.find("umbrochen werden"), text.rfind("umbrochen werden"));
}

// Where the text lies on its side, the field stands upright beside it.
TEST_F(TextAufSeiten, TheWordUnderThePointerIsMeantOnTurnedPages) {
  for (const char* drehung : {"90", "180", "270"}) {
    SCOPED_TRACE(drehung);
    neu(
        testPdf({{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
                  "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden.) Tj ET",
                  std::string("/MediaBox [0 0 450 610] /Rotate ") + drehung}}));
    // Hits "rechten" in the second line. The point is given in the page's own coordinates, so it
    // stays the same for each rotation, and the double tap has to select that very word.
    schreibenBei({238, 489});
    const Rechteck feld = t->ort("text_auf_seite_bearbeiten"), seite = t->ort("ebene_0");
    EXPECT_GE(feld.x, seite.x);
    EXPECT_LE(feld.x + feld.b, seite.x + seite.b + 1);
    t->schreibe("linken");
    t->taste("Escape");
    fertig();
    EXPECT_NE(seitentext().find("bis zum linken Rand"), std::string::npos) << seitentext();
  }
}

TEST_F(TextAufSeiten, WhatHasNoRoomStaysOnlyIfTheUserWantsItSo) {
  // 38 lines, 15 points apart, fill the page from 590 down to 590 - 37 * 15 = 35, so nothing below
  // can make room.
  std::string zeilen = "BT /F1 12 Tf 60 590 Td 15 TL (Erster Absatz) Tj";
  for (int i = 2; i <= 38; ++i)
    zeilen += " T* (Zeile " + std::to_string(i) + " von achtunddreissig, voll bis zum Rand) Tj";
  for (const bool lassen : {true, false}) {
    neu(testPdf({{zeilen + " ET", "/MediaBox [0 0 300 610]"}}));
    schreibenBei({100, 442});
    t->taste("Strg+Ende");
    for (int i = 0; i < 30; ++i) t->schreibe(" Und noch ein langer Satz, der keinen Platz mehr hat.");
    t->taste("Escape");
    t->warteBis([&] { return t->da("text_so_lassen"); });
    bild("ohne_platz");
    t->tippe(lassen ? "text_so_lassen" : "=Rückgängig");
    fertig();
    // Kept, the change stays recorded even though it does not fit. Otherwise it is taken back as a
    // whole, and the user is told.
    EXPECT_EQ(e->eintrag(0)->texte.size(), lassen ? 1u : 0u);
    if (!lassen) EXPECT_TRUE(t->warteBis([&] { return t->da("~Zurückgenommen"); })) << t->text("meldung_text");
  }
}

TEST_F(TextAufSeiten, EndsWithoutLosingAnything) {
  schreibenBei({100, 405});
  t->schreibe("Quittung");                // in place of the word that the double click selected
  abwarten(texte->eingabeUebernehmen());  // as before saving
  EXPECT_EQ(e->eintrag(0)->texte.size(), 1u);
  fertig();
  schreibenBei({100, 405});
  t->taste("Strg+A");
  t->schreibe("weg");
  // Cancelling drops what was typed, so the count stays at one. The tap beside the text further
  // down ends the writing as well, but keeps the change.
  t->tippe("text_seite_abbrechen");
  fertig();
  EXPECT_EQ(e->eintrag(0)->texte.size(), 1u) << "given up";
  schreibenBei({100, 405});
  // The name of the button carries the colour as a decimal number: 4292030255 is 0xFFD32F2F. With
  // no letter typed, this gives a change whose old and new words are the same.
  t->tippe("text_seite_farbe_4292030255");  // red
  tippe({300, 100});                        // beside it
  fertig();
  ASSERT_EQ(e->eintrag(0)->texte.size(), 2u);
  EXPECT_EQ(e->eintrag(0)->texte[1].farbe, 0xFFD32F2F);
  EXPECT_EQ(e->eintrag(0)->texte[1].neu, e->eintrag(0)->texte[1].alt);
}

TEST_F(TextAufSeiten, WhatWasDeletedIsGone) {
  for (const bool gespeichert : {false, true}) {
    neu(testPdf({{"BT /F1 12 Tf 60 500 Td 14 TL (Anna Meier) Tj T* (Hauptstr. 12) Tj T* (70173 Stuttgart) Tj ET",
                  "/MediaBox [0 0 450 610]"}}));
    schreibenBei({90, 490});
    t->taste("Strg+A");
    t->taste("Entf");
    if (gespeichert) {
      for (const auto& teil : e->teile()) abwarten(teil->eingabeFesthalten());
      EXPECT_EQ(e->eintrag(0)->texte.size(), 1u) << "the window shows that it is gone";
    }
    t->taste("Escape");
    fertig();
    EXPECT_EQ(seitentext().find("Hauptstr"), std::string::npos) << seitentext();
    for (const char* da : {"Anna Meier", "70173 Stuttgart"})
      EXPECT_NE(seitentext().find(da), std::string::npos) << seitentext();
  }
}

TEST_F(TextAufSeiten, TheFrameMovesStretchesAndRemovesText) {
  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  const double k = e->betrachter.seitenAnsicht(0)->faktor;
  // The factor turns page points into window units. Downward in the window is less y in the page,
  // so the text goes from (60, 400) to (90, 380).
  t->ziehe("rahmen_mitte", 30 * k, 20 * k);
  t->warteBis([&] { return t->da("rahmen_mitte") && !e->beschaeftigt(); });
  scharf();
  auto info = abwarten(textObjektBei(e->anzeige->seiten()[0], {130, 385}));
  ASSERT_TRUE(info);
  EXPECT_NEAR(info->grundlinien[0].anfang.x, 90, 1.5);
  EXPECT_NEAR(info->grundlinien[0].anfang.y, 380, 1.5);
  t->ziehe("rahmen_r", -5000, 0);  // it stops at the other side
  t->warteBis([&] { return !e->beschaeftigt(); });
  scharf();
  // Moving and stretching are a step each, so two steps bring the text back to its first place.
  e->rueckgaengig();
  e->rueckgaengig();
  scharf();
  EXPECT_TRUE(abwarten(textObjektBei(e->anzeige->seiten()[0], {100, 405})));
}

// What was struck out must not count again somewhere else; the rule of the page below stays.
TEST_F(TextAufSeiten, StrikeOutsGoWithTheFrame) {
  // The first bar, 1 point high at 403.5, runs through "740 Euro"; the second, at 380, is a rule
  // across the page below the text.
  neu(testPdf({{"BT /F1 12 Tf 60 400 Td (740 Euro 780 Euro) Tj ET 60 403.5 48 1 re f 40 380 300 1 re f",
                "/MediaBox [0 0 450 610]"}}));
  tippe({100, 405});
  t->warteBis([&] { return t->da("rahmen_mitte"); });
  const double k = e->betrachter.seitenAnsicht(0)->faktor;
  t->ziehe("rahmen_mitte", 30 * k, 100 * k);
  t->warteBis([&] { return t->da("rahmen_mitte") && !e->beschaeftigt(); });
  std::vector<double> hoehen;
  for (const SeitenObjekt& o : abwarten(e->bearbeitung->objekteLesen(0)))
    if (o.typ == 2) hoehen.push_back(o.rahmen.mitte().y);
  std::ranges::sort(hoehen);
  ASSERT_EQ(hoehen.size(), 2u);
  // The bar's middle was at 404 and went down 100 points with the text. The rule keeps its middle
  // at 380.5.
  EXPECT_NEAR(hoehen[0], 304, 1.5);
  EXPECT_NEAR(hoehen[1], 380.5, 0.1);
}

TEST_F(TextAufSeiten, CorrectionsAreCarriedOut) {
  const auto marke =
      neueAnmerkung({.art = AnmerkungsArt::ersetzen, .punkte = {{60, 414}, {139, 398}}, .text = "Quittung"});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, marke); });
  abwarten(texte->korrekturAnnehmen(0, marke));
  fertig();
  EXPECT_NE(seitentext().find("Quittung Nr. 2023"), std::string::npos) << seitentext();
  // Accepting a correction also removes its mark. The step back below has to return the mark and
  // the old word together.
  EXPECT_TRUE(da().empty());
  e->rueckgaengig();
  EXPECT_EQ(da().size(), 1u);
  EXPECT_TRUE(e->eintrag(0)->texte.empty());

  // The mark stands 1.5 points left of where the text begins, and its own text has no space. The
  // space before "Rechnung" has to be added when it is carried out.
  const auto vorn = neueAnmerkung({.art = AnmerkungsArt::einfuegen, .punkte = {{58.5, 400}}, .text = "Unsere"});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, vorn); });
  scharf();
  abwarten(texte->korrekturAnnehmen(0, vorn));
  fertig();
  EXPECT_NE(seitentext().find("Unsere "), std::string::npos) << "before the first word: " << seitentext();
}

// The handles of its frame lie on a short text.
TEST_F(TextAufSeiten, ASecondTapOpensAShortTextEverywhere) {
  // Near the beginning, the middle and the end of the heading, where handles of the frame may lie
  // above the letters. The second tap in the same place must open the text and not be taken by a
  // handle.
  for (const double x : {62.0, 137.0, 212.0}) {
    SCOPED_TRACE(x);
    tippe({x, 406});
    t->warteBis([&] { return t->da("rahmen_mitte"); });
    t->ruhe();
    tippe({x, 406});
    t->warteBis([&] { return t->da("text_auf_seite_bearbeiten"); });
    EXPECT_TRUE(t->da("text_auf_seite_bearbeiten"));
    tippe({300, 100});  // beside all text: it only ends the writing
    t->ruhe();
    EXPECT_FALSE(t->da("text_auf_seite_bearbeiten"));
    EXPECT_FALSE(t->da("~kein bearbeitbarer Text"));
  }
  // The same place as the tap that ended the writing, but now nothing is open: this time the user
  // is told that there is no text to edit.
  tippe({300, 100});
  t->warteBis([&] { return t->da("~kein bearbeitbarer Text"); });
  EXPECT_TRUE(t->da("~kein bearbeitbarer Text"));
}

TEST_F(TextAufSeiten, TextInObjectsIsNotCalledAScan) {
  // The page itself has no text, it just draws the form object that holds it. The references 6 and
  // 3 must match the numbers that testPdf gives to the extra object and to the font.
  neu(testPdf({{"/Fm0 Do", "/MediaBox [0 0 450 610] /Resources << /XObject << /Fm0 6 0 R >> >>"}},
              {strom("BT /F1 18 Tf 60 400 Td (Im Objekt) Tj ET",
                     "/Type /XObject /Subtype /Form /BBox [0 0 450 610] /Resources << /Font << /F1 3 0 R >> >>")}));
  tippe({100, 406});
  t->warteBis([&] { return t->da("~eingebetteten Objekt"); });
  EXPECT_TRUE(t->da("~eingebetteten Objekt")) << t->text("meldung_text");
}

TEST_F(TextAufSeiten, EveryScriptIsWritten) {
  for (const std::string neu : {"Ελλάδα", "Привет", "Ağaç", "مرحبا", "שלום"}) {
    // The loop variable has the same name as the method and hides it, hence this->.
    this->neu(absaetze());
    schreibenBei({100, 405});
    t->schreibe(neu);
    bild("schrift_" + neu);
    t->taste("Escape");
    fertig();
    EXPECT_NE(seitentext().find(neu), std::string::npos) << neu << ": " << seitentext();
    EXPECT_EQ(seitentext().find("Rechnung"), std::string::npos);
  }
}

TEST_F(TextAufSeiten, WhatNoFontHasIsNotCalledDone) {
  schreibenBei({100, 405});
  t->schreibe("𓀀𓁐");
  t->taste("Escape");
  fertig();
  // When the new letters cannot be written, the user must be told so, and the old text has to
  // remain on the page.
  EXPECT_TRUE(t->da("~der alte Text blieb stehen"));
  EXPECT_NE(seitentext().find("Rechnung"), std::string::npos);
}

TEST_F(TextAufSeiten, TheDialogGoesOnWithWhatWasTyped) {
  schreibenBei({100, 405});
  t->schreibe("Quittung");
  t->tippe("text_seite_fett");
  t->tippe("text_seite_mehr");
  ASSERT_TRUE(t->da("text_neu"));
  EXPECT_EQ(t->text("text_neu"), "Quittung Nr. 2023");
  EXPECT_TRUE(t->gewaehlt("text_schnitt_fett"));
  bild("text_dialog");
  t->tippe("abbrechen");
  t->ruhe();
  // Cancelling the dialog leads back into the field with what was typed, not to the text of the
  // page.
  ASSERT_TRUE(t->fokus("text_auf_seite_bearbeiten")) << "back where it was being written";
  EXPECT_EQ(t->text("text_auf_seite_bearbeiten"), "Quittung Nr. 2023");
  t->tippe("text_seite_mehr");
  t->tippe("text_ok");
  fertig();
  // Words and weight, begun in the field and confirmed in the dialog, end up in one single change.
  ASSERT_EQ(e->eintrag(0)->texte.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->texte[0].fett, true);
  EXPECT_EQ(e->eintrag(0)->texte[0].neu, "Quittung Nr. 2023");
}
