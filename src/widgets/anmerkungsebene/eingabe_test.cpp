// Typing, erasing, drawing by clicks and filling in forms on the pages of a real window.
#include <cairo.h>

#include <cstdlib>
#include <fstream>
#include <set>

#include "grund/text.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"

#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/anmerkungsebene/felder.h"
#include "widgets/anmerkungsebene/lineal_griffe.h"
#include "widgets/anmerkungsebene/notizfenster.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"

using namespace ostrel;
using Art = AnmerkungsArt;

// ---------------------------------------------------------------- writing

struct Schreiben : AufSeiten {};

// Typing turns a tab into four blanks and drops the blanks at the end of the text: "Zweite\tZeile
// " is stored as "Zweite    Zeile". The size check after the last tap also shows that this tap
// left no empty second text behind.
TEST_F(Schreiben, TextBoxesAndCalloutsStandWhereTheyWereTyped) {
  st->waehlen(Art::text);
  tippe({60, 500});
  ASSERT_TRUE(t->fokus("text_auf_seite"));
  t->schreibe("Guten Tag");
  t->taste("Enter");
  t->schreibe("Zweite\tZeile  ");
  bild("text");
  tippe({300, 100});  // only ends typing, unless more is typed there
  EXPECT_FALSE(t->da("schreibleiste"));
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->text, "Guten Tag\nZweite    Zeile");
  EXPECT_EQ(da()[0]->autor, "Ada");

  st->waehlen(Art::textkasten);
  // The drag gives a box 200 wide and 20 high. The width has to stay as drawn, while the height
  // must grow beyond 40 because the sentence wraps into several lines.
  ziehe({60, 400}, {260, 380});
  t->schreibe("Ein Kasten, der mit seinem Text nach unten wächst, ganz von allein und ohne Zutun");
  bild("kasten");
  t->taste("Escape");  // keeps what was typed
  ASSERT_EQ(da().size(), 2u);
  EXPECT_NEAR(da()[1]->kastenRechteck().breite(), 200, 1);
  EXPECT_GT(da()[1]->kastenRechteck().hoehe(), 40);

  for (const int index : {0, 2}) {  // the second one is turned
    zeigen(index);
    st->waehlen(Art::legende);
    tippe({100, 200});
    t->schreibe("Hier");
    bild("legende" + std::to_string(index));
    t->taste("Escape");
    const Anmerkung& a = *da().back();
    // The box is compared in screen coordinates, not page coordinates. On the turned page a text
    // that reads upright is tall in page space, so only the converted rectangle can show that it
    // is much wider than high on both pages.
    const Rechteck r = zuBildschirm(a.kastenRechteck(), *e->betrachter.seitenAnsicht(index));
    EXPECT_EQ(a.punkte[1], (PdfPunkt{a.punkte[1].x, a.punkte[1].y}));
    EXPECT_NEAR(abstand(a.punkte[1], {100, 200}), 0, 1);
    EXPECT_GT(r.b, 4 * r.h) << "page " << index;
  }
  while (e->bearbeitung->kannRueckgaengig()) e->rueckgaengig();
  // Undoing until nothing is left must empty the page again, which fails if an editor wrote
  // something without a step for it.
  EXPECT_TRUE(e->eintrag(0)->anmerkungen.empty());
}

TEST_F(Schreiben, WhatWasTypedIsNeverLost) {
  // Each text goes 40 points below the one before, counted by what da() returns: 450 with nothing
  // there, 410 with one annotation. A tap on the same spot would open the existing text instead of
  // starting a new one.
  const auto tippen = [&](const std::string& text) {
    zeigen(0);
    st->waehlen(Art::text);
    tippe({60, 450.0 - 40 * double(da().size())});
    t->schreibe(text);
  };
  // A page without annotations yields an empty string, so a text that was not taken over shows up
  // as a plain mismatch and back() is not called on an empty list.
  const auto letzter = [&] {
    return e->eintrag(0)->anmerkungen.empty() ? "" : e->eintrag(0)->anmerkungen.back()->text;
  };
  tippen("gerollt");
  // Four ways to lose the field follow: the page leaves the view, another tool is chosen, the text
  // is taken over by a direct call, and Escape comes while the editor is busy. In each the text
  // must arrive in the document without further keys.
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  EXPECT_EQ(letzter(), "gerollt");
  tippen("Werkzeug");
  st->waehlen(Art::rechteck);
  t->ruhe();
  EXPECT_EQ(letzter(), "Werkzeug");
  tippen("gespeichert");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeUebernehmen());
  EXPECT_EQ(letzter(), "gespeichert");
  tippen("beschäftigt");
  // The job given to the editor waits for this signal, so the editor stays busy until setzen is
  // called. Escape in between cannot write to the document and has to leave the field open with
  // its text.
  Signal<int> fertig;
  bool gut = false;
  // Editor and signal are parameters, not captures: the closure is a temporary that is gone after
  // this statement, while parameters are kept in the coroutine's frame. `gut` refers to the test's
  // local variable, which is still there because the test waits for it below.
  starten([](EditorPtr e, Signal<int> s, bool& gut) -> Aufgabe<> {
    gut = co_await e->ausfuehren([s]() -> Aufgabe<> { co_await s; });
  }(e, fertig, gut));
  t->taste("Escape");
  EXPECT_TRUE(t->da("text_auf_seite"));  // the document is not free
  fertig.setzen(0);
  t->warteBis([&] { return gut; });
  // No further key is pressed after the job has ended. The Escape from before has to complete by
  // itself once the editor is free, and moving the clock on gives it the chance.
  t->zeitVor(100);
  EXPECT_EQ(letzter(), "beschäftigt");
  tippen("gewandert");
  // A page is inserted in front while the field is open, so the page typed on moves from index 0
  // to 1. The text must follow its page: index 0 stays empty and index 1 gets it.
  abwarten(e->aendernMit([&] { return e->bearbeitung->einfuegen(testPdf({{""}}), "davor.pdf", 0); }));
  t->taste("Escape");
  EXPECT_TRUE(e->eintrag(0)->anmerkungen.empty());
  EXPECT_EQ(e->eintrag(1)->anmerkungen.back()->text, "gewandert");
  // Removing the inserted page makes the page that was typed on the first one again, which the
  // last step relies on. There, a text of nothing but blanks must leave no annotation.
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  const size_t vorher = da().size();
  tippen("   ");
  t->taste("Escape");
  EXPECT_EQ(da().size(), vorher);
}

TEST_F(Schreiben, PaperFormsAreFilledInClickByClick) {
  st->waehlen(Art::text);
  // A tap here ends the text before and starts the next one at once, so three taps and three words
  // make three texts without Escape or choosing the tool again. Only the first field shows its bar
  // before anything is typed.
  for (const auto& [y, text] : {std::pair{400.0, "Müller"}, {350.0, "Köln"}, {300.0, "12,50"}}) {
    tippe({60, y});
    EXPECT_EQ(t->da("schreibleiste"), y == 400) << "it comes with the first letter";
    t->schreibe(text);
    EXPECT_TRUE(t->da("schreibleiste"));
  }
  tippe({60, 250});
  bild("papierformular");
  ASSERT_EQ(da().size(), 3u);
  EXPECT_EQ(da()[1]->text, "Köln");
  // The text is centred on the height that was tapped: a tap at 350 gives a text whose middle is
  // within one point of 350.
  EXPECT_NEAR(da()[1]->textRechteck().mitte().y, 350, 1);
  // The field at 250 is open but empty, so it has nothing of its own to take back and the keys
  // reach the document: three texts become two, and redo brings the third one back. Escape then
  // closes the empty field without adding a fourth.
  t->taste("Strg+Z");
  EXPECT_EQ(da().size(), 2u) << "nothing was typed here yet: the last text goes";
  t->taste("Strg+Y");
  EXPECT_EQ(da().size(), 3u);
  t->taste("Escape");
  EXPECT_EQ(da().size(), 3u);
}

// Lines so close that a click falls into the text above it: no key goes nowhere.
TEST_F(Schreiben, WhatIsTypedAfterAClickOnATextGoesIntoIt) {
  for (const Art art : {Art::textkasten, Art::text}) {
    st->waehlen(art);
    tippe({60, 400});
    // The tap at {63, 397} opens no field yet, only the letters after it do. They go in where the
    // tap fell, at the front of the word: "Ober" and "Meier" give "OberMeier". The count of one
    // shows that no second text was begun.
    t->schreibe("Meier");
    t->taste("Escape");
    tippe({63, 397});
    EXPECT_FALSE(t->da("text_auf_seite"));
    t->schreibe("Ober");
    t->taste("Escape");
    ASSERT_EQ(da().size(), 1u);
    EXPECT_EQ(da()[0]->text, "OberMeier") << nameVon(art);
    tippe({63, 397});
    // Keys that move the cursor or select have to open the text as well, not just letters. The End
    // key puts the cursor behind the last letter, so "hof" is appended, and Strg+A makes "Weber"
    // replace the whole text.
    t->taste("Ende");
    t->schreibe("hof");
    t->taste("Escape");
    EXPECT_EQ(da()[0]->text, "OberMeierhof") << nameVon(art);
    tippe({63, 397});
    t->taste("Strg+A");
    t->schreibe("Weber");
    t->taste("Escape");
    EXPECT_EQ(da()[0]->text, "Weber") << nameVon(art);
    // Four steps are taken back: writing the text and the three changes to it. The next kind then
    // starts on an empty page, as its check for one annotation needs.
    e->rueckgaengig();
    e->rueckgaengig();
    e->rueckgaengig();
    e->rueckgaengig();
  }
}

TEST_F(Schreiben, WhoLooksSomethingUpGoesOnTyping) {
  st->waehlen(Art::text);
  tippe({60, 400});
  t->schreibe("Rechnung");
  // Scrolling away closes the field and stores "Rechnung". The letters typed on the other page
  // open the same text again and continue it, so there is one annotation with both parts and not
  // two.
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  EXPECT_FALSE(t->da("text_auf_seite"));
  t->schreibe(" 4711");
  EXPECT_TRUE(t->da("text_auf_seite"));
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->anmerkungen.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->anmerkungen[0]->text, "Rechnung 4711");

  tippe({60, 300});
  // A finished text loses the blanks at its end, but this one is only interrupted. Its blank has
  // to come back with the next letters, or the result would be "Farbeinnen".
  t->schreibe("Farbe ");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  t->schreibe("innen");
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->anmerkungen.size(), 2u);
  EXPECT_EQ(e->eintrag(0)->anmerkungen[1]->text, "Farbe innen") << "the blank was typed before the look";

  // Text that becomes part of the page is kept in seitenTexte instead of the annotations, so going
  // on there has to find the earlier piece in another list.
  st->modusSetzen(Modus::textHinzufuegen);
  tippe({60, 200});
  t->schreibe("Stand ");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  t->schreibe("Januar");
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->seitenTexte.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->seitenTexte[0].text, "Stand Januar");
}

TEST_F(Schreiben, TextsInNarrowLinesEachStandInTheirOwn) {
  // The distances are close to the height of a line. Text boxes stand at x 60 and plain texts at
  // 200, and the finished rows start at 250 instead of 450, so the four groups of five do not get
  // in each other's way.
  for (const auto& [art, abstand] : {std::pair{Art::textkasten, 18.0}, {Art::text, 12.8}}) {
    for (const bool beendet : {false, true}) {  // the one before is open, or not any more
      st->waehlen(art);
      const size_t vorher = da().size();
      const double oben = beendet ? 250 : 450;
      for (int i = 0; i < 5; ++i) {
        tippe({art == Art::text ? 200.0 : 60.0, oben - abstand * i});
        t->schreibe("Zeile " + std::to_string(i));
        // With `beendet` the text is closed and the tool chosen afresh before the next tap.
        // Without it the next tap has to do both, end the open text and start a new one 18 or 12.8
        // points below, instead of placing the cursor in the text above.
        if (beendet) t->taste("Escape"), st->waehlen(art);
      }
      t->taste("Escape");
      ASSERT_EQ(da().size(), vorher + 5) << nameVon(art) << beendet;
      for (size_t i = 0; i < 5; ++i) EXPECT_EQ(da()[vorher + i]->text, "Zeile " + std::to_string(i));
    }
  }
}

TEST_F(Schreiben, LongLinesStayOnThePage) {
  st->waehlen(Art::text);
  tippe({300, 500});
  const std::string satz = "Nüsse, Milch, Eier und außerdem alles, was Sesam enthält";
  t->schreibe(satz);
  bild("text_am_rand");
  t->taste("Escape");
  ASSERT_EQ(da().size(), 1u);
  const std::string text = da()[0]->text;
  // Turning the line breaks back into blanks has to give the sentence exactly, so a break may only
  // take the place of a blank and not split a word. The next check makes sure that there was a
  // break at all.
  EXPECT_EQ(ersetzt(text, "\n", " "), satz) << "nothing is lost";
  EXPECT_NE(text, satz);
  EXPECT_LT(da()[0]->textRechteck().rechts, e->betrachter.seite(0)->width());
}

// Texts hung half a line too low: in lists nobody could tell to which row they belonged.
TEST_F(Schreiben, ATapMeansTheLineThatWasTapped) {
  // The size is set after the tap, with the field already open. The text must then stand on its
  // line for the size it ends up with, not for the one it was opened with.
  const auto schreiben = [&](double y, double groesse) {
    tippe({250, y});
    st->schriftSetzen({}, groesse);
    t->schreibe("17,50");
    t->taste("Escape");
  };
  for (const auto& [index, zeile] : {std::pair(0, 560.0), {1, 480.0}}) {  // the second one is cropped
    zeigen(index);
    st->waehlen(Art::text);
    for (const auto& [y, groesse] : {std::pair(zeile + 1, 12.0), {zeile - 10, 18.0}}) {
      schreiben(y, groesse);
      // The anchor lies 0.9 of the size above the baseline. A tap at 561 with size 12 means the
      // line at 560, so the anchor is at 570.8. A tap at 550 with size 18 means the line at 542,
      // so it is at 558.2.
      EXPECT_NEAR(da().back()->punkte[0].y - 0.9 * groesse, y > zeile ? zeile : zeile - 18, 0.2) << index;
      EXPECT_NEAR(da().back()->punkte[0].x, 250, 1);
    }
    st->modusSetzen(Modus::textHinzufuegen);
    schreiben(zeile - 12, 9);
    ASSERT_EQ(e->eintrag(index)->seitenTexte.size(), 1u);
    // Page texts measure from their baseline with 0.8 of the size instead. On the first page the
    // tap at 548 belongs to the line at 542, so size 9 gives a position of 549.2.
    EXPECT_NEAR(e->eintrag(index)->seitenTexte[0].position.y - 0.8 * 9, zeile - 18, 0.2);
  }
}

// A row typed with Tab was one text, which Excel had in one cell.
TEST_F(Schreiben, TabGoesOnInTheNextCellOfATable) {
  // The table has three columns, 80 wide and starting at 60, 140 and 220, and two rows, 20 high
  // and starting at 440 and 460. The first column already holds printed words, so only the four
  // cells to the right of it are free.
  std::string tabelle = "BT /F1 10 Tf 64 465 Td (Kaffee) Tj 0 -20 Td (Milch) Tj ET";
  for (const int y : {440, 460})
    for (const int x : {60, 140, 220}) tabelle += " " + std::to_string(x) + " " + std::to_string(y) + " 80 20 re S";
  oeffnen(testPdf({{tabelle, "/MediaBox [0 0 450 610]"}}));
  const auto fuellen = [&] {
    // The lines of the page are read in the background. Without this wait the tap could come
    // before the table is known, and Tab would insert blanks as it does on plain paper.
    t->warteBis([&] { return ebene->zeilenDa(0); });
    tippe({150, 470});
    for (const char* wert : {"3", "neu", "5"}) {
      t->schreibe(wert);
      t->taste("Tab");
    }
    t->taste("Escape");
  };
  st->waehlen(Art::text);
  fuellen();
  ASSERT_EQ(da().size(), 3u) << "an empty cell leaves nothing";
  // From the middle column Tab goes to the right one, then to the next row, where it passes the
  // printed "Milch" and stops in the middle column. Places reached by Tab start 4 points inside
  // their cell, 224 and 144, while the first text stays at the 150 that was tapped.
  for (const auto& [i, x, y] : {std::tuple(0, 150, 470), {1, 224, 470}, {2, 144, 450}}) {
    const PdfPunkt p = da()[size_t(i)]->punkte[0];
    EXPECT_NEAR(p.x, x, 2) << i;
    EXPECT_NEAR(p.y, y + 7, 4) << i;
  }
  // The tap falls into the "3", which becomes "30". Tab then enters a cell that is filled already:
  // the cursor goes to the end of its text, so " da" continues "neu" and does not replace it or
  // start a second text.
  tippe({152, 470});
  t->taste("Ende");
  t->schreibe("0");
  t->taste("Tab");
  t->schreibe(" da");
  t->taste("Escape");
  ASSERT_EQ(da().size(), 3u);
  EXPECT_EQ(da()[0]->text, "30");
  EXPECT_EQ(da()[1]->text, "neu da") << "what stands there goes on";
  tippe({60, 300});
  t->schreibe("a");
  t->taste("Tab");
  t->schreibe("b");
  t->taste("Escape");
  EXPECT_EQ(da().back()->text, "a    b") << "no table";
}

// The mouse still rests there: what it could place next must not lie over what was just typed.
TEST_F(Schreiben, NothingCoversWhatWasTyped) {
  st->waehlen(Art::text);
  tippe({60, 300});
  t->schreibe("Anlage");
  t->taste("Escape");
  const Punkt hier = ort({60, 300});
  // Returns the raw bytes of 40 rows of 60 pixels each, starting at the tapped point and centred
  // on it in height. Rows are found by the surface's stride, since cairo may make them longer than
  // the picture is wide.
  const auto getippt = [&] {  // the pixels around it
    const std::string pfad = testing::TempDir() + "getippt.png";
    // The first painting only makes the view request its sharp pictures. The file is written again
    // once they are there, otherwise the two samples could differ by sharpness alone.
    t->bild(pfad);  // painting asks for pictures
    scharf();
    t->bild(pfad);
    cairo_surface_t* bild = cairo_image_surface_create_from_png(pfad.c_str());
    std::string aus;
    for (int y = int(hier.y) - 20; y < int(hier.y) + 20; ++y)
      aus.append(reinterpret_cast<const char*>(cairo_image_surface_get_data(bild)) +
                     y * cairo_image_surface_get_stride(bild) + int(hier.x) * 4,
                 size_t(60) * 4);
    cairo_surface_destroy(bild);
    return aus;
  };
  const std::string danach = getippt();
  // The pointer leaves the layer without anything else changing. If a preview of the next text lay
  // over "Anlage", it would vanish now and the pixels would differ.
  ebene->verlassen();
  EXPECT_TRUE(danach == getippt());
}

// The bar with the formats lay over the cell beside and above: "4,50" and "0,00" became one amount.
TEST_F(Schreiben, TheNextCellIsFree) {
  st->waehlen(Art::text);
  // The second cell lies 60 to the right of the first and only 6 higher, the third 14 above that.
  // A bar standing above the open text could cover them, and the taps would then reach the bar
  // instead of the page.
  const std::pair<PdfPunkt, const char*> cells[] = {{{60, 500}, "4,50"}, {{120, 506}, "0,00"}, {{120, 520}, "1,00"}};
  for (const auto& [cell, text] : cells) {
    tippe(cell);
    t->schreibe(text);
  }
  t->taste("Escape");
  ASSERT_EQ(da().size(), 3u);
  for (size_t i = 0; i < 3; ++i) EXPECT_EQ(da()[i]->text, cells[i].second);
}

// A new word came to stand on the one that was to be corrected.
TEST_F(Schreiben, TheFootOfAWordInACellIsThatWord) {
  // Three cells, each 100 by 24: two side by side from 480 to 504 and one below the left one, from
  // 456 to 480. The taps at 492 and 468 hit the middle of the left cells.
  oeffnen(testPdf({{"50 480 100 24 re 150 480 100 24 re 50 456 100 24 re S", "/MediaBox [0 0 400 600]"}}));
  scharf();
  st->waehlen(Art::text);
  tippe({60, 492});
  t->schreibe("Keramik");
  t->taste("Escape");
  ASSERT_EQ(da().size(), 1u);
  // The tap is one point above the lower edge of the word's rectangle, still inside the same cell.
  // It must open that word, so that Strg+A and typing replace it and the count stays at one.
  tippe({70, da()[0]->textRechteck().unten + 1});
  t->taste("Strg+A");
  t->schreibe("Knochen");
  t->taste("Escape");
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->text, "Knochen");
  // The cell below touches the first one but is empty. A tap there has to begin a text of its own,
  // so being generous about the foot of a word must end at the line between the cells.
  tippe({60, 468});
  t->schreibe("Silex");
  t->taste("Escape");
  EXPECT_EQ(da().size(), 2u);
}

TEST_F(Schreiben, ExistingTextIsEditedInPlace) {
  st->waehlen(Art::text);
  tippe({60, 500});
  t->schreibe("alt");
  t->taste("Escape");
  // Annotations are replaced by changed copies, so the pointer kept here identifies the state
  // before the edit. The comparison after the undo asks for this very object, not just for equal
  // text.
  const AnmerkungPtr vorher = da()[0];
  st->modusSetzen(Modus::hand);
  doppelt({65, 495});
  ASSERT_TRUE(t->fokus("text_auf_seite"));
  t->tippe("schreib_fett");
  t->tippe("schreib_groesser");
  t->tippe("schreib_groesse");  // no button: a label between them
  EXPECT_TRUE(t->fokus("text_auf_seite"));
  // Button 3 opens the context menu, which takes the focus out of the text. Typing must survive
  // that: the field is still there after the menu entry was chosen, and the italic style goes to
  // the open text.
  t->tippe("text_auf_seite", 3);  // the menu takes the focus only for a moment
  t->tippe("kontext_kursiv");
  ASSERT_TRUE(t->da("text_auf_seite"));
  t->taste("Strg+A");
  t->schreibe("neu");
  t->taste("Escape");
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->text, "neu");
  EXPECT_TRUE(da()[0]->format.fett && da()[0]->format.kursiv);
  EXPECT_EQ(da()[0]->schriftgroesse, 13);
  // The edit has put a new object in place of the old one. The selection has to point to the new
  // one, or later commands would work on an annotation that is no longer in the document.
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]);

  doppelt({65, 495});
  t->taste("Strg+A");
  // Emptying a text that existed before the field was opened keeps it as it was. This differs from
  // a text that was begun in the same field and only stored by a save in between, which goes away
  // when emptied.
  t->taste("Entf");
  t->taste("Escape");
  EXPECT_EQ(da()[0]->text, "neu");
  // One undo is enough: size, bold, italic and the new words were stored as a single step, and the
  // emptied field after it added none.
  e->rueckgaengig();
  EXPECT_EQ(da()[0], vorher);
  // A locked annotation takes the place of the text. The same double click that opened the field
  // before must not do so now.
  const AnmerkungPtr gesperrt = vorher->kopie([](AnmerkungsDaten& k) { k.gesperrt = true; });
  ebene->aendern(0, vorher, gesperrt);
  st->modusSetzen(Modus::hand);
  doppelt({65, 495});
  EXPECT_FALSE(t->da("text_auf_seite"));
}

TEST_F(Schreiben, TextBecomesPartOfThePage) {
  st->modusSetzen(Modus::textHinzufuegen);
  tippe({60, 300});
  EXPECT_FALSE(t->da("schreib_unterstrichen"));
  t->schreibe("fest in der Seite");
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->seitenTexte.size(), 1u);
  const std::string pdf = testing::TempDir() + "seitentext.pdf";
  // The stream is a temporary, so the file is closed at the end of this statement and is complete
  // when the programs below read it.
  std::ofstream(pdf, std::ios::binary) << abwarten(e->bearbeitung->speichern()).text();
  // This needs qpdf and pdftotext on the machine. The result is 0 only if the file passes the
  // check and grep finds the words in the extracted text, so the text must really be text in the
  // page and not a picture.
  EXPECT_EQ(
      std::system(
          ("qpdf --check " + pdf + " >/dev/null && pdftotext " + pdf + " - | grep -q 'fest in der Seite'").c_str()),
      0);
  // The page itself is turned now. A text typed on it gets a turn of its own, so that it reads
  // upright for the one who typed it.
  e->aendern([&] { e->bearbeitung->drehen({0}); });
  tippe({200, 300});
  t->schreibe("aufrecht");
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->seitenTexte.size(), 2u);
  EXPECT_EQ(e->eintrag(0)->seitenTexte[1].drehung, 1);
}

// ---------------------------------------------------------------- clicks

// Labels of a turned group are typed upright, and lie again as they did.
TEST_F(Schreiben, TextsOnTheirSideStaySo) {
  for (const Art art : {Art::text, Art::textkasten}) {
    // Both kinds start out turned by one step. The box is 30 wide and 100 high, so its text runs
    // along the long side, and the points for the double clicks below lie on the word "Zug".
    const AnmerkungPtr liegt = neueAnmerkung(
        {.art = art,
         .punkte = art == Art::text ? std::vector<PdfPunkt>{{200, 300}} : std::vector<PdfPunkt>{{300, 400}, {330, 300}},
         .text = "Zug 1",
         .drehung = 1});
    ASSERT_TRUE(ebene->hinzufuegen(0, liegt));
    // The state of the document is noted before the field is opened. Turning the text upright for
    // typing and laying it back must not count as a change when nothing was typed.
    const auto stand = e->bearbeitung->stand();
    st->modusSetzen(Modus::hand);
    const PdfPunkt wort = liegt->art == Art::text ? PdfPunkt{207, 306} : PdfPunkt{311, 312};
    doppelt(wort);
    ASSERT_TRUE(t->da("text_auf_seite"));
    t->taste("Escape");
    EXPECT_EQ(e->bearbeitung->stand(), stand) << "nothing was typed";
    doppelt(wort);
    // The double click selected "Zug", which "Kran" replaces. The save in between stores this, and
    // "bahn" continues at the cursor, so the end is "Kranbahn 1" with the turn and the points as
    // they were.
    t->schreibe("Kran");
    abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
    t->schreibe("bahn");
    t->taste("Escape");
    EXPECT_EQ(da().back()->text, "Kranbahn 1") << "the word that was hit";
    EXPECT_EQ(da().back()->drehung, 1);
    EXPECT_EQ(da().back()->punkte, liegt->punkte);
  }
}

TEST_F(Schreiben, ATurnedViewTurnsNoTexts) {
  const AnmerkungPtr text =
      neueAnmerkung({.art = Art::textkasten, .punkte = {{200, 330}, {300, 300}}, .text = "Kasten"});
  ASSERT_TRUE(ebene->hinzufuegen(0, text));
  // Turning the view concerns only the display. In each of the three turned views the edited text
  // must keep its turn of 0 and its points, unlike a text typed on a page that is turned itself.
  for (const int ansicht : {1, 2, 3}) {
    e->neu([&] { e->ansicht.drehung = ansicht; });
    t->ruhe();
    zeigen(0);
    const auto stand = e->bearbeitung->stand();
    st->modusSetzen(Modus::hand);
    doppelt({215, 320});
    ASSERT_TRUE(t->da("text_auf_seite"));
    t->taste("Escape");
    EXPECT_EQ(e->bearbeitung->stand(), stand) << ansicht;
    doppelt({215, 320});
    t->schreibe("Kran");
    t->taste("Escape");
    EXPECT_EQ(da().back()->text, "Kran");
    EXPECT_EQ(da().back()->drehung, 0);
    EXPECT_EQ(da().back()->punkte, text->punkte);
    // Takes "Kran" back to "Kasten", so that the next view starts with the same annotation and its
    // comparison with the points is worth something.
    e->rueckgaengig();
  }
}

// Each editor: typed, taken by a save, typed on. Both halves are in the document, once.
TEST_F(Schreiben, SavingLeavesTheCursorWhereItIs) {
  const auto speichern = [&] { abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten()); };
  const auto stand = [&] { return e->bearbeitung->stand(); };
  for (const Art art : {Art::text, Art::textkasten, Art::legende}) {
    const size_t vorher = da().size();
    st->waehlen(art);
    // The number of annotations so far spaces the three kinds: the taps are at 500, 400 and 300.
    tippe({60, 500.0 - 100 * double(vorher)});
    t->schreibe("Erster Satz.");
    speichern();
    ASSERT_EQ(da().size(), vorher + 1);
    EXPECT_EQ(da().back()->text, "Erster Satz.");
    // A second save right after the first must not change the state of the document, or each save
    // would add a step to undo and mark the document as changed.
    const auto gespeichert = stand();
    speichern();
    EXPECT_EQ(stand(), gespeichert) << "nothing was typed since";
    t->schreibe(" Zweiter.");
    t->taste("Escape");
    ASSERT_EQ(da().size(), vorher + 1);
    EXPECT_EQ(da().back()->text, "Erster Satz. Zweiter.");
  }
  st->waehlen(Art::text);
  tippe({60, 100});
  t->schreibe("weg");
  speichern();
  // The save has put "weg" into the document, although it was begun in this field. Emptying it
  // removes that annotation again, which leaves the three from the loop.
  for (const char* taste : {"Strg+A", "Entf", "Escape"}) t->taste(taste);
  EXPECT_EQ(da().size(), 3u) << "what a save took and was deleted then";

  st->modusSetzen(Modus::textHinzufuegen);
  tippe({60, 60});
  t->schreibe("Im");
  // The save writes "Im" into the page's texts while the field stays open. What is typed after it
  // has to replace that entry, not add a second one.
  speichern();
  t->schreibe(" Blatt");
  t->taste("Escape");
  ASSERT_EQ(e->eintrag(0)->seitenTexte.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->seitenTexte[0].text, "Im Blatt");
}

TEST_F(Schreiben, TheSecondClickSelectsTheWordThere) {
  st->waehlen(Art::text);
  tippe({60, 500});
  t->schreibe("Der alte Mann");
  t->taste("Escape");
  st->modusSetzen(Modus::auswahl);
  const PdfRechteck r = da()[0]->textRechteck();
  // In a line of 13 letters "alte" covers about 31 to 62 percent of the width, so 45 percent lies
  // inside it. Only this word is selected, and the ones around it stay.
  doppelt({r.links + 0.45 * r.breite(), r.mitte().y});
  t->schreibe("junge");
  t->taste("Escape");
  EXPECT_EQ(da()[0]->text, "Der junge Mann");
}

// The first of the two clicks also ends typing in the text before.
TEST_F(Schreiben, DoubleClicksGoFromTextToText) {
  st->waehlen(Art::text);
  for (const double y : {500.0, 450.0, 400.0}) {
    tippe({60, y});
    t->schreibe("Alt");
  }
  t->taste("Escape");
  st->modusSetzen(Modus::auswahl);
  for (size_t i = 0; i < 3; ++i) {
    // From the second round on the field of the text before is still open. Its closing uses up the
    // first click, yet the two clicks must still count as a double click on the next text and
    // select its only word.
    doppelt(da()[i]->textRechteck().mitte());
    t->schreibe("Neu " + std::to_string(i));
  }
  t->taste("Escape");
  for (size_t i = 0; i < 3; ++i) EXPECT_EQ(da()[i]->text, "Neu " + std::to_string(i));
}

struct Klicks : AufSeiten {};

TEST_F(Klicks, DrawLinesPolygonsAndMeasurements) {
  // A line needs two clicks. The pointer moves in between, as it does with a mouse, so the second
  // corner follows it before it is fixed.
  st->waehlen(Art::linie);
  tippe({50, 500});
  schwebe({150, 480});
  tippe({150, 480});
  st->waehlen(Art::flaeche);
  for (const PdfPunkt p : {PdfPunkt{50, 400}, {200, 400}, {200, 300}}) tippe(p);
  schwebe({100, 300});
  bild("flaeche");
  // A click on the first corner closes the area. It adds no corner, so four clicks give three
  // points. The cloud below closes the same way, while the angle is done with its third click.
  tippe({50, 400});
  st->waehlen(Art::winkel);
  for (const PdfPunkt p : {PdfPunkt{250, 400}, {250, 300}, {350, 300}}) tippe(p);
  st->waehlen(Art::wolke);
  for (const PdfPunkt p : {PdfPunkt{250, 250}, {400, 250}, {400, 150}, {250, 250}}) tippe(p);
  st->waehlen(Art::zaehlen);
  // The third click hits the mark set by the second one and adds none, so the count has two
  // points.
  for (const PdfPunkt p : {PdfPunkt{200, 60}, {250, 60}, {250, 60}}) tippe(p);  // below the message that says how
  ASSERT_EQ(da().size(), 5u);
  const std::pair<Art, size_t> soll[] = {
      {Art::linie, 2}, {Art::flaeche, 3}, {Art::winkel, 3}, {Art::vieleck, 3}, {Art::zaehlen, 2}};
  for (size_t i = 0; i < 5; ++i) {
    EXPECT_EQ(da()[i]->art, soll[i].first);
    EXPECT_EQ(da()[i]->punkte.size(), soll[i].second);
  }
  // There is no separate kind for a cloud in the document: it is stored as a polygon with this
  // flag, which is why the list above expects a polygon there.
  EXPECT_EQ(da()[3]->wolkig, 1);
  st->waehlen(Art::streckenzug);
  tippe({50, 100});
  // With Shift the new corner snaps to a straight direction. From {50, 100} the pointer at {150,
  // 105} is almost level, so the corner gets the height of the first one.
  tippe({150, 105}, mod::umschalt);
  tippe({150, 105}, mod::umschalt);
  EXPECT_NEAR(da().back()->punkte[1].y, da().back()->punkte[0].y, 1e-6);
}

TEST_F(Klicks, DrawingsOutlastPansAndMenusButNotEscape) {
  st->waehlen(Art::streckenzug);
  tippe({50, 400});
  tippe({200, 400});
  // Holding the hand lets one move the pages for a moment. Neither this nor the context menu may
  // end the drawing, and Escape closes only the menu. The third click then adds to the same draft,
  // and the document is still empty.
  st->handHalten();
  t->ruhe();
  st->handLoslassen();
  t->tippeBei(ort({300, 300}), 3);
  t->taste("Escape");  // the menu
  t->ruhe();
  tippe({200, 300});
  EXPECT_TRUE(da().empty());
  EXPECT_EQ(ebene->entwurf(0)->punkte.size(), 3u);
  st->waehlen(Art::vieleck);  // a polyline can stand as it is …
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->punkte.size(), 3u);
  tippe({50, 200});
  tippe({200, 200});
  st->modusSetzen(Modus::hand);  // … two corners of a polygon cannot
  EXPECT_EQ(da().size(), 1u);
  st->waehlen(Art::linie);
  tippe({50, 100});
  // Cancelling throws the half drawn line away but leaves its tool chosen, so that the next click
  // can start a new one.
  EXPECT_TRUE(e->geste(Geste::abbrechen));
  EXPECT_FALSE(ebene->offen());
  EXPECT_TRUE(st->zeichnet(Art::linie));
  st->waehlen(Art::zaehlen);
  tippe({50, 250});
  tippe({90, 250});
  EXPECT_TRUE(e->geste(Geste::abbrechen));
  ASSERT_EQ(da().size(), 2u) << "counted marks stay";
  EXPECT_EQ(da()[1]->punkte.size(), 2u);
  st->waehlen(Art::zaehlen);
  tippe({50, 200});
  // The page leaves the view with one mark set. The count goes into the document at once, but it
  // is not finished: a later click still adds to it.
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  ASSERT_EQ(da().size(), 3u) << "nothing is lost out of sight …";
  // The first step back only brings the page into view again. The mark is still there, as da()[2]
  // shows, so nothing disappears without being seen.
  EXPECT_TRUE(e->geste(Geste::zurueck));
  t->ruhe();
  EXPECT_TRUE(e->imBlick(0, da()[2]->umriss())) << "… or taken back there";
  tippe({90, 200});
  ebene->abschliessen();
  ASSERT_EQ(da().size(), 3u) << "the count goes on";
  EXPECT_EQ(da()[2]->punkte.size(), 2u);
}

TEST_F(Klicks, UndoTakesBackWhatWasDoneLast) {
  st->waehlen(Art::flaeche);
  tippe({50, 400});
  tippe({200, 400});
  tippe({200, 300});
  const auto festhalten = [&] { abwarten(e->gewiss<AnmerkungsTeil>()->eingabeFesthalten()); };
  festhalten();
  // A save stores the draft, then the document gets a change that is newer than the last corner.
  // The gesture therefore answers false, and the caller has to undo in the document.
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(2, neueAnmerkung({.art = Art::notiz, .punkte = {{9, 9}}})); });
  festhalten();
  EXPECT_FALSE(e->geste(Geste::zurueck)) << "the document's turn";
  // With the note gone, the last corner is the newest thing again. The gesture now takes it from
  // the draft and answers true.
  e->rueckgaengig();
  EXPECT_TRUE(e->geste(Geste::zurueck));
  EXPECT_EQ(ebene->entwurf(0)->punkte.size(), 3u) << "two corners, and the pointer";
  // Cropping changes the page under the draft. The layer learns of it through geaendert and gives
  // the draft up instead of leaving its corners in the wrong places.
  abwarten(e->bearbeitung->zuschneiden({0}, {{0, {20, 20, 300, 400}}}));
  ebene->geaendert();
  EXPECT_FALSE(ebene->offen()) << "its corners would lie elsewhere";
}

TEST_F(Klicks, MeasuredValuesCanBeTyped) {
  st->waehlen(Art::messung);
  ziehe({50, 250}, {200, 250});
  // Selects, double clicks on the measured value and tells whether its field has the focus. It
  // reads the place anew at each call, since the annotation may have been replaced in between.
  const auto oeffnen = [&] {
    st->modusSetzen(Modus::auswahl);
    doppelt(da()[0]->messLage().mitte);
    return t->fokus("messwert_auf_seite");
  };
  ASSERT_TRUE(oeffnen());
  t->schreibe("12 m");
  t->taste("Enter");
  EXPECT_EQ(da()[0]->messText(), "12 m");
  ASSERT_TRUE(oeffnen());
  // Typing exactly what was measured is the way back from a typed value: the own text becomes
  // empty, so the annotation shows its measurement again.
  t->schreibe(da()[0]->messTextGemessen());
  t->taste("Escape");
  EXPECT_EQ(da()[0]->text, "");
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]);
}

TEST_F(Klicks, TextIsTypedIntoMeasuredRoomsAndStamps) {
  const std::vector kasten{PdfPunkt{50, 400}, {250, 400}, {250, 200}, {50, 200}};
  for (const Art art : {Art::flaeche, Art::stempel}) {
    e->aendern([&] {
      // The new list takes the place of the page's annotations. In the second round the text from
      // the first one is gone, and the count of two holds for the stamp as well.
      e->bearbeitung->anmerkungenAendern(
          0, {neueAnmerkung({.art = art,
                             .punkte = art == Art::stempel ? std::vector{kasten[0], kasten[2]} : kasten,
                             .text = art == Art::stempel ? "EINGANG" : ""})});
    });
    st->waehlen(Art::text);
    // The point lies inside the area or the stamp but away from its own text. Typing there begins
    // a text of its own instead of changing what lies below it.
    tippe({80, 220});
    t->schreibe("2x weiß");
    t->taste("Escape");
    ASSERT_EQ(da().size(), 2u) << nameVon(art);
    EXPECT_EQ(da()[1]->text, "2x weiß");
    if (art != Art::flaeche) continue;
    // A click on the value of an area adds to it: the typed word is set behind the measurement
    // with a blank and does not replace it.
    tippe(da()[0]->messLage().mitte);
    t->schreibe("Bad");
    t->taste("Enter");
    EXPECT_EQ(da()[0]->messText(), da()[0]->messTextGemessen() + " Bad");
    // The text now comes before the area in the list. A click on the word must still find it,
    // although the area covers the same place and comes later.
    e->aendern([&] { e->bearbeitung->anmerkungenAendern(0, {da()[1], da()[0]}); });  // written first, then measured
    tippe({83, 219});
    t->taste("Ende");
    t->schreibe("er");
    t->taste("Escape");
    ASSERT_EQ(da().size(), 2u);
    EXPECT_EQ(da()[0]->text, "2x weißer");
  }
}

TEST_F(Klicks, TheEraserCutsStrokesAndRemovesTheRest) {
  st->waehlen(Art::freihand);
  ziehe({50, 400}, {400, 400});
  ziehe({50, 350}, {400, 350});
  st->waehlen(Art::rechteck);
  ziehe({50, 300}, {150, 250});
  ziehe({250, 300}, {350, 250});
  // Locks the second line and the second rectangle. The eraser has to leave both untouched, and
  // the unlocked one of each pair shows what it does otherwise.
  const auto sperren = [&](size_t i) {
    ebene->aendern(0, da()[i], da()[i]->kopie([](AnmerkungsDaten& k) { k.gesperrt = true; }));
  };
  sperren(1);
  sperren(3);
  const auto vorher = da();
  st->modusSetzen(Modus::radierer);
  // The path runs down at x 200. It crosses both lines but passes between the rectangles, which
  // end at 150 and begin at 250. The unlocked line falls into two pieces, so four annotations
  // become five, and the locked one moves from index 1 to 2.
  ziehe({200, 420}, {200, 200});
  ASSERT_EQ(da().size(), 5u);
  EXPECT_EQ(da()[2], vorher[1]);
  // The whole stroke of the eraser is one step, and undoing it restores the same objects in the
  // same order.
  e->rueckgaengig();
  EXPECT_EQ(da(), vorher);
  // Both clicks hit the corner of a rectangle. The unlocked one is removed as a whole, the locked
  // one stays.
  tippe({50, 300});
  tippe({250, 300});
  EXPECT_EQ(da(), (std::vector<AnmerkungPtr>{vorher[0], vorher[1], vorher[3]}));
}

// ---------------------------------------------------------------- corrections

struct Korrektur : AufSeiten {
  void SetUp() override {
    AufSeiten::SetUp();
    st->korrekturUmschalten();
  }
  void markiere() {
    ziehe({125, 565}, {220, 565});
    // The marking needs the letters of the page, which are read in the background. Keys pressed
    // before it is there would not find anything to correct.
    t->warteBis([&] { return st->korrekturAuswahl.has_value(); });
  }
};

TEST_F(Korrektur, ADoubleClickMarksTheWord) {
  schwebe({150, 565});
  t->warteBis([&] { return ebene->zeichenDa(0) != nullptr; });
  // The steps of half a point cover the letters and the gaps between them, sixteen places in all,
  // and the same word must be found at each.
  for (double x = 146; x < 154; x += 0.5) {  // between two letters, too
    // Without the pause two double clicks in a row would be four quick clicks at nearly the same
    // place, and the second pair might not count as a new one.
    t->zeitVor(2000);
    doppelt({x, 565});
    ASSERT_TRUE(st->korrekturAuswahl) << x;
    EXPECT_EQ(st->korrekturAuswahl->text, "Erste");
  }
  // The first key opens the field and must not get lost in doing so: it counts as the letter "n",
  // and the next two complete "neu".
  t->taste("N");
  t->schreibe("eu");
  t->taste("Enter");
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->text, "neu");
}

TEST_F(Korrektur, ByKeyboardAsOnPaper) {
  markiere();
  t->taste("N");
  t->schreibe("eu");
  bild("ersetzen");
  t->taste("Escape");  // discards, the text stays marked
  EXPECT_TRUE(da().empty());
  ASSERT_TRUE(st->korrekturAuswahl);
  t->taste("N");
  t->schreibe("eu");
  t->taste("Enter");
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->art, Art::ersetzen);
  EXPECT_EQ(da()[0]->text, "neu");
  EXPECT_FALSE(st->korrekturAuswahl);

  // The correction has used up the marking, so the line is marked again before each further
  // command.
  markiere();
  // The line break at the end of what was copied is dropped, so a line taken from an editor gives
  // a replacement without an empty second line.
  Ablagebrett::textSetzen("aus der Ablage\n");
  t->taste("Strg+V");
  // Pasting reads the clipboard asynchronously, so the annotation appears some time after the key.
  t->warteBis([&] { return da().size() == 2; });
  EXPECT_EQ(da()[1]->text, "aus der Ablage");

  markiere();
  t->taste("Entf");
  EXPECT_EQ(da().back()->art, Art::durchstreichen);

  // Two changes that put another page at the index of the marked one: the order of the pages is
  // reversed, or the page is replaced. Afterwards the marking would lie on letters that are not
  // there, so it has to go.
  const std::function<Aufgabe<>()> andereSeite[] = {
      [&]() -> Aufgabe<> {
        e->bearbeitung->umkehren();
        co_return;
      },
      [&]() -> Aufgabe<> { co_await e->bearbeitung->seitenErsetzen(0, 1, testPdf({{""}}), "neu.pdf", 0, 1); }};
  for (const auto& aenderung : andereSeite) {
    markiere();
    abwarten(e->aendernMit(aenderung));
    EXPECT_FALSE(st->korrekturAuswahl) << "another page is there now";
    // The undo brings the marked page back, so the next round can mark the same words.
    e->rueckgaengig();
    t->ruhe();
  }

  // Without a marking the Insert key works at the pointer. The place is moved from 122 to the
  // nearest edge of a letter, near 120, so that the word goes between two letters and not into
  // one.
  schwebe({122, 545});
  t->warteBis([&] { return ebene->zeichenDa(0) != nullptr; });
  t->taste("Einfg");
  t->schreibe("und");
  t->taste("Enter");
  EXPECT_EQ(da().back()->art, Art::einfuegen);
  EXPECT_NEAR(da().back()->punkte[0].x, 120, 1.5);  // the edge of the nearest letter
  EXPECT_EQ(da().back()->text, "und");

  const size_t vorher = da().size();
  // Here the click fixes the place. The pointer is moved far away before the first letter, and the
  // insertion must still stand at the click.
  tippe({122, 565});  // who clicks between two words and types inserts there, wherever the pointer is by then
  schwebe({300, 300});
  t->taste("O");
  t->schreibe("der");
  t->taste("Enter");
  ASSERT_EQ(da().size(), vorher + 1);
  EXPECT_EQ(da().back()->art, Art::einfuegen);
  EXPECT_NEAR(da().back()->punkte[0].x, 120, 1.5);
  EXPECT_EQ(da().back()->text, "oder");
}

// A blank before the word scrolls on, or holds the hand: for a moment, or until the next letter is down.
TEST_F(Korrektur, WordsBeginWithABlank) {
  for (const bool schnell : {false, true}) {
    // The two rounds use different places, so the second insertion does not fall on the first one
    // and the count goes from one to two.
    tippe({schnell ? 150.0 : 180.0, 565});
    t->taste("Leertaste");
    // The space bar holds the hand while it is down. In the slow round it is let go before the
    // letter, in the fast one the letter comes while it is still held. Both have to give " und"
    // and must leave the correction mode as it was.
    st->handHalten();
    if (!schnell) st->handLoslassen();
    t->taste("U");
    st->handLoslassen();
    t->schreibe("nd");
    t->taste("Enter");
    ASSERT_EQ(da().size(), schnell ? 2u : 1u);
    EXPECT_EQ(da().back()->text, " und") << schnell;
    EXPECT_TRUE(st->korrigiert());
  }
}

// ---------------------------------------------------------------- form fields

struct Formular : AufSeiten {
  void feld(int blatt, std::string name, PdfRechteck r, const std::function<void(FeldDaten&)>& f = nullptr) {
    // A text field is the default. The function passed in may change anything before the field is
    // created from the data.
    FeldDaten d{.name = std::move(name), .typ = FeldTyp::text, .rechteck = r};
    if (f) f(d);
    e->bearbeitung->feldHinzufuegen(blatt, neuesFeld(d));
  }
  // Returns the value of the first field with this name, which is enough for radio buttons that
  // share one. The question mark tells a missing field from an empty one.
  std::string wert(const std::string& name) {
    for (const auto& [blatt, f] : e->bearbeitung->alleFelder())
      if (f->name == name) return f->wert;
    return "?";
  }
  // Tab goes through name, kennwort, text and zahl and then on to "hinten" on the third page. The
  // read-only field, the barcode and the hidden field lie between them to show that they are
  // passed by. Many tests below depend on this order.
  void SetUp() override {
    AufSeiten::SetUp();
    e->aendern([&] {
      feld(0, "name", {50, 480, 200, 500});
      // Marked as a password and as having several lines. The password wins: Enter ends the field
      // instead of starting a new line.
      feld(0, "kennwort", {50, 440, 200, 460}, [](FeldDaten& d) { d.kennwort = d.mehrzeilig = true; });
      feld(0, "fest", {50, 420, 200, 435}, [](FeldDaten& d) { d.nurLesen = true; });
      feld(0, "text", {50, 360, 200, 410}, [](FeldDaten& d) { d.mehrzeilig = true; });
      feld(0, "zahl", {250, 360, 300, 380}, [](FeldDaten& d) {
        d.nachkomma = 2;
        d.maximum = 100;
      });
      feld(0, "code", {250, 400, 340, 490}, [](FeldDaten& d) { d.typ = FeldTyp::barcode; });
      feld(2, "hinten", {50, 400, 200, 420});
      feld(0, "versteckt", {50, 465, 200, 478}, [](FeldDaten& d) { d.sichtbarkeit = 1; });
    });
    t->ruhe();
  }
};

TEST_F(Formular, UndoStaysInItsField) {
  tippe({100, 490});
  t->schreibe("Ada");
  t->zeitVor(2000);  // a step of its own
  t->taste("Strg+A");
  t->taste("Entf");
  t->taste("Tab");
  // The field for the password is open and untouched. Its undo must not reach back to the steps of
  // the field before, or "Ada" would appear here and be stored by Enter.
  t->taste("Strg+Z");
  t->taste("Enter");
  EXPECT_EQ(wert("kennwort"), "");
}

TEST_F(Formular, TakesWhatIsTypedWhereOneClicked) {
  e->aendern([&] {
    feld(0, "datum", {250, 320, 340, 340}, [](FeldDaten& d) { d.typ = FeldTyp::datum; });
    e->bearbeitung->feldWerteSetzen({{"name", "Anna Musterfrau"}});
  });
  st->modusSetzen(Modus::formular);
  // The click is at the left edge, so the cursor stands before the first letter. After the save
  // "Y" goes behind "X", which shows that storing the value did not move the cursor.
  tippe({52, 490});
  t->schreibe("X");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
  EXPECT_EQ(wert("name"), "XAnna Musterfrau");
  t->schreibe("Y");
  t->taste("Enter");
  EXPECT_EQ(wert("name"), "XYAnna Musterfrau");

  tippe({300, 330});
  EXPECT_TRUE(t->da("feld_kalender"));
  // A year of two digits is completed, and the value is stored with four. The calendar then opens
  // in the month of this value, so a click on 7 gives 07.12.2026.
  t->schreibe("24.12.26");
  t->taste("Enter");
  EXPECT_EQ(wert("datum"), "24.12.2026");
  tippe({300, 330});
  t->tippe("tag_7");
  EXPECT_EQ(wert("datum"), "07.12.2026");
  EXPECT_FALSE(t->da("feld_kalender"));
  tippe({300, 330});
  t->taste("Strg+A");
  // This day does not exist. The value stays as it was and the field stays open, so the next
  // Strg+A works in it without another click.
  t->schreibe("31.2.2027");
  t->taste("Enter");
  EXPECT_EQ(wert("datum"), "07.12.2026") << "no other day is made of it";
  t->taste("Strg+A");
  t->schreibe("28.2.2027");
  t->taste("Enter");
  EXPECT_EQ(wert("datum"), "28.02.2027");
}

TEST_F(Formular, WhatAFieldRefusesStaysToBeCorrected) {
  const auto felder = ebene->teil<FelderTeil>();
  // Eight ways to leave a field, from a click elsewhere to scrolling its page away and back. None
  // of them may store an entry that the field refuses, and none may lose it.
  const std::function<void()> wege[] = {
      [&] {
        tippe({20, 20});
      },
      [&] {
        tippe({100, 490});
      },  // another field
      [&] { t->taste("Tab"); },
      [&] { t->taste("Escape"); },
      [&] { st->modusSetzen(Modus::zeichnen); },
      [&] { abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten()); },
      [&] { abwarten(e->teil<AnmerkungsTeil>()->eingabeUebernehmen()); },
      [&] {
        for (const int blatt : {2, 0}) {
          e->betrachter.gehZuRechteck(blatt, {50, 400, 200, 420}, SeitenLage::mitte, 0);
          t->ruhe();
        }
      },
  };
  for (const auto& weg : wege) {
    st->modusSetzen(Modus::formular);
    tippe({270, 370});
    // The field allows no more than 100, so 500 is refused. Taking one digit off later makes it
    // 50, which is stored with two decimals as "50,00". That works only if the refused letters are
    // still in the field.
    t->schreibe("500");
    weg();
    t->ruhe();
    EXPECT_EQ(wert("zahl"), "");
    ASSERT_TRUE(felder->abgelehntes()) << &weg - wege;
    st->modusSetzen(Modus::formular);
    t->ruhe();
    ASSERT_TRUE(t->da("feld_eingabe"));
    // Some of the ways leave the cursor in the field and others do not. It is clicked only when
    // needed, since a click could move the cursor away from the end.
    if (!t->fokus("feld_eingabe")) t->tippe("feld_eingabe");
    t->taste("Rück");
    t->taste("Enter");
    EXPECT_EQ(wert("zahl"), "50,00") << &weg - wege;
    EXPECT_FALSE(felder->abgelehntes());
    // Empties the field for the next round, which expects to start without a value.
    e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"zahl", ""}}); });
    t->ruhe();
  }
}

// Who types without looking goes on in the next field, and finds the refused entry where it was typed.
TEST_F(Formular, WordsBehindARefusedEntryGoIntoTheNextField) {
  tippe({270, 370});
  // The letters behind the number make the entry invalid, but Tab moves on all the same. "Wien"
  // lands in the next field, the one on the third page, and the message names the field that
  // refused.
  t->schreibe("72 ans\tWien\n");
  EXPECT_TRUE(t->da("~zahl: Bitte eine Zahl eingeben"));
  EXPECT_EQ(wert("zahl"), "");
  EXPECT_EQ(e->eintrag(2)->felder.at(0)->wert, "Wien");
  zeigen(0);
  bild("abgelehnt");
  tippe({270, 370});
  // The refused entry is open again. A save has to leave it where it is: neither the wrong text
  // nor a part of it may become the value.
  abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
  EXPECT_EQ(wert("zahl"), "");
  t->taste("Strg+A");
  t->schreibe("72\n");
  EXPECT_EQ(wert("zahl"), "72,00");
  EXPECT_FALSE(t->da("~zahl: Bitte eine Zahl eingeben"));
  EXPECT_FALSE(ebene->teil<FelderTeil>()->abgelehntes());
}

// One word too many for the form: it replaced what stood in the first field.
TEST_F(Formular, WordsBehindTheLastFieldReplaceNothing) {
  tippe({100, 490});
  t->schreibe("Ada\n");
  zeigen(2);
  tippe({100, 410});
  // "hinten" is the last field. What follows its Tab has no place to go and must not start over at
  // the first field, which is filled in.
  t->schreibe("Ende\tzu\tviel");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
  EXPECT_EQ(wert("name"), "Ada");
  EXPECT_EQ(e->eintrag(2)->felder.at(0)->wert, "Ende");
}

// As at a till: each line ends with Enter.
TEST_F(Formular, WordsBehindEnterGoIntoTheNextEmptyField) {
  // This field is created last but lies above the others. The order follows the place on the page,
  // so "name" is the next one after it.
  e->aendern([&] { feld(0, "ort", {250, 500, 340, 520}); });
  tippe({295, 510});
  t->schreibe("Wien\nAda Lovelace\n");
  EXPECT_EQ(wert("ort"), "Wien");
  EXPECT_EQ(wert("name"), "Ada Lovelace");

  // The click is to the right of "Wien" and puts the cursor behind it, so "er Neustadt" continues
  // the word. Enter moves on only into an empty field: "name" is filled, so "Anna" is written
  // nowhere and a message says so.
  tippe({295, 510});
  t->schreibe("er Neustadt\nAnna\n");  // the next one is filled in already
  EXPECT_TRUE(t->da("=Kein Feld ist offen: weiter mit Tab"));
  // Tab, unlike Enter, enters a filled field and selects what is in it, so "Eva" replaces the
  // value.
  t->schreibe("\t");
  t->schreibe("Eva\n");
  EXPECT_EQ(wert("ort"), "Wiener Neustadt");
  EXPECT_EQ(wert("name"), "Eva") << "Tab goes on from the last entry";
}

TEST_F(Formular, TheSelectionToolLeavesFieldsToTheHand) {
  st->modusSetzen(Modus::auswahl);
  // The fields open in the selection mode, too. Typing with Tab and a click into another field
  // work there as in the reading mode.
  tippe({100, 490});
  t->schreibe("Ada\tgeheim");
  tippe({60, 400});
  t->schreibe("Text");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
  EXPECT_EQ(wert("name") + wert("kennwort") + wert("text"), "AdageheimText");
}

// Tab led to the first field, and the next letters replaced it.
TEST_F(Formular, ShortcutsLeaveThePlaceWhereItWas) {
  tippe({100, 490});
  t->schreibe("Ada\n");
  // Zooming and turning pages by key come between the Enter and the next Tab. The place in the
  // form must outlast them, so Tab leads to the field behind "name".
  t->taste("Strg+2");
  t->taste("BildAb");
  t->schreibe("\tgeheim\n");
  EXPECT_EQ(wert("name") + wert("kennwort"), "Adageheim");
}

TEST_F(Formular, EntriesThatReadAlikeKeepTheirCodes) {
  e->aendern([&] {
    // Two menus that differ in whether words of one's own are allowed. The first two entries read
    // the same and differ only by their codes, so a lookup by text would find the first one.
    for (const bool eigene : {true, false})
      feld(0, eigene ? "ort" : "amt", {50, eigene ? 300.0 : 250.0, 200, eigene ? 320.0 : 270.0}, [&](FeldDaten& d) {
        d.typ = FeldTyp::menue;
        d.eigeneWorte = eigene;
        d.optionen = {"Neustadt", "Neustadt", "Ulm"};
        d.codes = {"01", "02", "03"};
      });
  });
  tippe({100, 310});
  t->tippe("option_1");
  EXPECT_EQ(wert("ort"), "02");
  // Opening the field and leaving it changes nothing. The value must not be found again through
  // the shown word, which would turn "02" into "01".
  tippe({100, 310});
  t->taste("Tab");
  EXPECT_EQ(wert("ort"), "02");
  // The other menu is empty, so the first Down key chooses "01" and the second one "02".
  t->taste("Unten");
  t->taste("Unten");
  t->taste("Tab");
  EXPECT_EQ(wert("amt"), "02");
}

// What one types next must not land in the field behind a menu.
TEST_F(Formular, TabStopsAtMenusAndLists) {
  e->aendern([&] {
    feld(0, "land", {50, 300, 200, 320}, [](FeldDaten& d) {
      d.typ = FeldTyp::menue;
      d.optionen = {"Deutschland", "Österreich", "Schweiz"};
      // With codes the value is the code, so "öst" is stored as "A". The list below has none and
      // stores the word itself. Small letters find entries that begin with a capital, umlauts
      // included.
      d.codes = {"D", "A", "CH"};
      d.wert = "D";
    });
    feld(0, "sprache", {50, 240, 200, 290}, [](FeldDaten& d) {
      d.typ = FeldTyp::liste;
      d.optionen = {"Deutsch", "Französisch"};
    });
    feld(0, "ort", {50, 210, 200, 230});
  });
  tippe({270, 370});
  t->schreibe("7\töst\tfr\tWien\n");
  EXPECT_EQ(wert("land"), "A");
  EXPECT_EQ(wert("sprache"), "Französisch");
  EXPECT_EQ(wert("ort"), "Wien");
  tippe({100, 220});
  // Going back stops at the list first and then at the menu. There one Down key moves from Austria
  // to the entry after it, and Tab stores its code.
  t->taste("Umschalt+Tab");
  t->taste("Umschalt+Tab");
  t->taste("Unten");
  t->taste("Tab");
  EXPECT_EQ(wert("land"), "CH");
  // No entry begins like this and the list takes no words of its own, so its value stays.
  t->schreibe("Polnisch\t");
  EXPECT_EQ(wert("sprache"), "Französisch") << "a message says why";
}

TEST_F(Formular, TabPassesTotalsBy) {
  e->aendern([&] {
    feld(0, "menge", {50, 300, 100, 320});
    feld(0, "preis", {110, 300, 160, 320});
    // This total is the product of the two fields before it. Tab goes from the price straight to
    // the next line, since a value typed here would be overwritten by the calculation.
    feld(0, "betrag", {170, 300, 220, 320}, [](FeldDaten& d) { d.berechnung = Berechnung{"PRD", {"menge", "preis"}}; });
    feld(0, "menge2", {50, 270, 100, 290});
  });
  tippe({75, 310});
  t->schreibe("2\t10\t3\n");
  EXPECT_EQ(wert("betrag"), "20");
  EXPECT_EQ(wert("menge2"), "3");
  // A click on the total opens nothing to type in, but it still sets the place from which Tab goes
  // on.
  tippe({195, 310});
  t->taste("Tab");
  t->schreibe("4\n");
  EXPECT_EQ(wert("menge2"), "4");
}

TEST_F(Formular, TheUndoButtonTakesAWordLikeTheKey) {
  tippe({100, 490});
  for (const char* wort : {"Ada", " Lovelace"}) {
    // The pause makes the next word a step of its own. One undo therefore takes " Lovelace" and
    // leaves "Ada".
    t->schreibe(wort);
    t->zeitVor(2000);
  }
  EXPECT_TRUE(e->geste(Geste::zurueck));
  abwarten(e->teil<AnmerkungsTeil>()->eingabeFesthalten());
  EXPECT_EQ(wert("name"), "Ada");
  t->schreibe("!");
  // Four times is more than what was typed here. The field answers for the gesture even when it is
  // empty, so that the button does not suddenly undo something elsewhere in the document.
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(e->geste(Geste::zurueck)) << "no drawing instead";
  t->taste("Enter");
  EXPECT_EQ(wert("name"), "");
}

TEST_F(Formular, WhatNoPaperShowsIsSaid) {
  e->aendern([&] {
    feld(0, "kurz", {50, 300, 200, 340}, [](FeldDaten& d) {
      // At size 12 a height of 40 has room for about three lines. The first round fills two of
      // them, the second one adds ten more, and only then must the message appear.
      d.mehrzeilig = true;
      d.schriftgroesse = 12;
    });
  });
  for (const bool zuLang : {false, true}) {
    tippe({100, 320});
    t->schreibe(zuLang ? "\n3\n4\n5\n6\n7\n8\n9\n10\n11\n12" : "eins\nzwei");
    t->taste("Escape");
    EXPECT_EQ(t->da("~Sein Ende wird nicht gedruckt"), zuLang);
  }
  for (const bool gerundet : {false, true}) {
    tippe({270, 370});
    t->taste("Strg+A");
    // The field has two decimals. 22,128 loses a digit and becomes 22,13, which is said. 22,5 only
    // gets a zero added, so there is no message.
    t->schreibe(gerundet ? "22,128\n" : "22,5\n");
    EXPECT_EQ(t->da("=zahl: Das Formular rundet auf 22,13"), gerundet);
  }
}

TEST_F(Formular, TabReplacesAnEntryButNotAWholeText) {
  tippe({100, 385});
  t->schreibe("Eine lange Aussage.");
  t->taste("Escape");
  tippe({100, 490});
  t->schreibe("Ada");
  // Tab goes by way of the password to the field with several lines. There the cursor is put at
  // the end, so the words are added, while in a field of one line the old entry is selected and
  // replaced.
  t->taste("Tab");
  t->taste("Tab");
  t->schreibe(" Ende.");
  t->taste("Umschalt+Tab");
  t->taste("Umschalt+Tab");
  t->schreibe("Eva");
  t->taste("Escape");
  EXPECT_EQ(wert("text"), "Eine lange Aussage. Ende.");
  EXPECT_EQ(wert("name"), "Eva");
  EXPECT_FALSE(t->da("~Was schon im Feld stand")) << "one has just written it";
}

// Tab, too, means the field that one was in: not the first one, whose entry the next letters would replace.
TEST_F(Formular, TabGoesOnAfterLookingSomethingUp) {
  tippe({100, 490});
  t->schreibe("Ada");
  t->taste("Tab");
  t->schreibe("geheim");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  // The field with the password was closed because its page left the view. Tab starts from it and
  // leads to "text", although another page is shown.
  t->taste("Tab");
  t->schreibe("Notiz");
  t->taste("Escape");
  EXPECT_EQ(wert("name"), "Ada");
  EXPECT_EQ(wert("text"), "Notiz");
  // What a field refuses waits there, wherever one looks.
  tippe({275, 370});
  // The second character is the letter O and not a zero, so the field refuses the entry.
  t->schreibe("1O");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  // The first Backspace only brings the field back and takes nothing away. The second one, which
  // one can see, removes the letter, and with "2" the entry is 12. Had both counted, only the 2
  // would be left.
  t->taste("Rück");
  t->ruhe();
  EXPECT_TRUE(t->fokus("feld_eingabe"));
  t->taste("Rück");
  t->schreibe("2");
  t->taste("Enter");
  EXPECT_EQ(wert("zahl"), "12,00");
}

TEST_F(Formular, TypingGoesOnAfterLookingSomethingUp) {
  tippe({100, 490});
  t->schreibe("Ada");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  EXPECT_EQ(wert("name"), "Ada");
  t->schreibe("m");
  t->taste("Enter");
  EXPECT_EQ(wert("name"), "Adam");
  // The click is close to the right edge, behind the text, so what follows is added at the end.
  tippe({198, 490});
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  t->schreibe(" B");  // the space bar has turned a page, but it was meant
  t->taste("Enter");
  EXPECT_EQ(wert("name"), "Adam B");
  tippe({198, 490});
  // The field is in view this time, so both keys count: they remove "B" and the blank, and the
  // name is "Adam" again.
  for (int i = 0; i < 2; ++i) t->taste("Rück");
  t->taste("Enter");
  tippe({198, 490});
  t->schreibe(" M");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeUebernehmen());  // as before another document is shown
  t->schreibe("eier");
  t->taste("Enter");
  EXPECT_EQ(wert("name"), "Adam Meier");
}

TEST_F(Formular, TypingBringsTheFieldBackIntoView) {
  const PdfRechteck ort = e->eintrag(0)->felder.at(0)->rechteck;
  tippe(ort.mitte());
  // The page stays in view but its corner fills the window, so the field is not closed and yet
  // cannot be seen. The first letter must scroll to it.
  e->betrachter.zoomen(5, {}, 0);
  e->betrachter.gehZuRechteck(0, {0, 0, 9, 9}, SeitenLage::mitte, 0);
  t->ruhe();
  ASSERT_FALSE(e->betrachter.imBlick(0, ort));
  t->schreibe("x");
  EXPECT_TRUE(e->betrachter.imBlick(0, ort));
}

TEST_F(Formular, TabStopsAtWhatIsPressed) {
  // Stands in for what happens when a box or button is pressed: the value changes between "Off"
  // and the field's own. Pressing twice therefore restores the old state, which matters for the
  // checks below.
  ebene->haken.feld = [this](int, FormFeldPtr f) -> Aufgabe<> {
    e->aendern([&] { e->bearbeitung->feldWerteSetzen({{f->name, f->an() ? "Off" : f->exportwert}}); });
    co_return;
  };
  e->aendern([&] {
    feld(0, "agb", {50, 300, 64, 314}, [](FeldDaten& d) { d.typ = FeldTyp::kontrollkaestchen; });
    for (const double x : {50, 100})
      feld(0, "anrede", {x, 270, x + 14, 284}, [&](FeldDaten& d) {
        d.typ = FeldTyp::optionsfeld;
        d.exportwert = x < 60 ? "Frau" : "Herr";
      });
    feld(0, "ort", {50, 210, 200, 230});
  });
  tippe({270, 370});
  t->schreibe("7");
  // The first Tab reaches the box, which the space bar ticks. The next one enters the group, where
  // the space bar chooses the first button and the arrow key the second. The group is one stop, so
  // the last Tab leaves it for the text field.
  for (const char* taste : {"Tab", "Leertaste", "Tab", "Leertaste", "Rechts", "Tab"}) t->taste(taste);
  t->schreibe("Wien");
  EXPECT_EQ(wert("agb"), "Ja");
  EXPECT_EQ(wert("anrede"), "Herr");
  t->taste("Umschalt+Tab");
  EXPECT_EQ(wert("ort"), "Wien");
  // Going back into a group leads to the chosen button, not to the first or last one by rule. The
  // text field was added last, so the second "anrede" is the field before it.
  EXPECT_EQ(t->zugang("feld_halt_" + std::to_string(ebene->felder(0).size() - 2)).name, "anrede Herr");
  const std::string anrede = wert("anrede");
  for (const char* worte : {"Wien 12", "\n"}) {  // one by one: pressed twice it would be as before
    t->schreibe(worte);
    EXPECT_EQ(wert("anrede"), anrede) << "blanks and Enter press nothing there";
  }
  EXPECT_TRUE(t->da("=Hier wird nichts geschrieben: anrede"));
  // Escape gives the focus from the button back to the pages, where the keys for reading work
  // again.
  t->taste("Escape");
  EXPECT_TRUE(e->betrachter.hatFokus());
  // A click with the mouse sets the place as well: from the box two steps lead past the group into
  // "ort", where the entry is replaced.
  tippe({57, 307});  // ticked with the mouse
  for (const char* taste : {"Tab", "Tab"}) t->taste(taste);
  t->schreibe("Graz");
  t->taste("Enter");
  EXPECT_EQ(wert("ort"), "Graz") << "what was typed went into the first field of the page";
}

TEST_F(Formular, BlanksGiveWayToLettersInCells) {
  e->aendern([&] {
    feld(0, "iban", {50, 300, 400, 320}, [](FeldDaten& d) {
      d.kamm = true;
      // The number has 22 characters and five blanks between them. If blanks took cells, the last
      // five characters would not fit. Pasting and typing go different ways into the field and
      // must agree.
      d.maxLaenge = 22;
    });
  });
  st->modusSetzen(Modus::formular);
  for (const bool kopiert : {true, false}) {
    tippe({60, 310});
    t->taste("Strg+A");
    const std::string iban = "DE12 3456 7890 1234 5678 90";
    if (kopiert) {
      Ablagebrett::textSetzen(iban);
      t->taste("Strg+V");
    } else {
      t->schreibe(iban);
    }
    t->taste("Enter");
    EXPECT_EQ(wert("iban"), "DE12345678901234567890");
  }
}

// Three cells of a column are no 1,250,300.
TEST_F(Formular, PastedCellsAreNotOneNumber) {
  e->aendern([&] { feld(0, "menge", {50, 300, 400, 320}, [](FeldDaten& d) { d.nachkomma = 0; }); });
  st->modusSetzen(Modus::formular);
  // Breaks and tabs between numbers mean several cells, so nothing is stored: joined they would
  // read 1250300 or 1250. A blank may group digits, and a line break at the very end belongs to
  // copying, so the last one is the number 1250.
  for (const auto& [kopiert, soll] : {std::pair{"1\n250\n300\n", ""}, {"1\t250", ""}, {"1 250\r\n", "1250"}}) {
    tippe({60, 310});
    // The refused entry of the round before still stands in the field and has to be replaced, not
    // added to.
    t->taste("Strg+A");
    Ablagebrett::textSetzen(kopiert);
    t->taste("Strg+V");
    t->taste("Enter");
    EXPECT_EQ(wert("menge"), soll) << kopiert;
  }
}

TEST_F(Formular, GoesOnAfterEnterAndUndo) {
  tippe({100, 490});
  t->schreibe("Ada");
  t->taste("Enter");
  EXPECT_FALSE(t->da("feld_eingabe"));
  // Enter has closed the field, but its place is remembered, so Tab opens the one behind it.
  t->taste("Tab");
  ASSERT_TRUE(t->fokus("feld_eingabe"));
  t->taste("Umschalt+Tab");
  // The field is open without anything typed, so the undo goes on to the document and empties the
  // value. The open field must show this, or "Eva" would be added to a text that no longer exists.
  t->taste("Strg+Z");  // nothing was typed here since
  EXPECT_EQ(wert("name"), "");
  t->schreibe("Eva");  // what the field shows is what it has
  t->taste("Escape");
  EXPECT_EQ(wert("name"), "Eva");
  // After Escape the form is left: Tab belongs to the window again, while after Enter it goes on
  // to the next field.
  t->taste("Tab");  // to the other controls
  EXPECT_FALSE(t->da("feld_eingabe"));
}

TEST_F(Formular, ItsPageMayGoAfterEnter) {
  tippe({260, 370});
  t->taste("Tab");
  t->schreibe("Ada");
  t->taste("Enter");
  ASSERT_EQ(wert("hinten"), "Ada");
  // The page with the last used field is deleted. The place remembered for Tab then refers to a
  // field that is gone, and Tab must not open it.
  e->aendern([&] { e->bearbeitung->loeschen({1, 2}); });
  t->taste("Tab");
  EXPECT_FALSE(t->da("feld_eingabe"));
}

TEST_F(Formular, TakesEveryKeyOfFastTypists) {
  tippe({100, 490});
  // The text arrives without time between the letters. Fields are opened and stored on the way,
  // and the letters that come before the next one has the focus have to wait for it. In "text"
  // Enter makes a new line, in the others it ends the entry.
  t->schreibe("Ada\tgeheim\tEins\nZwei\t7\tweiter\n");  // in one go
  EXPECT_EQ(wert("name"), "Ada");
  EXPECT_EQ(wert("kennwort"), "geheim");
  EXPECT_EQ(wert("text"), "Eins\nZwei");
  EXPECT_EQ(wert("zahl"), "7,00");
  EXPECT_EQ(wert("hinten"), "weiter");
}

TEST_F(Formular, IsFilledInWithPointerAndTab) {
  tippe({100, 490});  // in the reading mode
  ASSERT_TRUE(t->fokus("feld_eingabe"));
  t->schreibe("Ada");
  t->taste("Tab");
  EXPECT_EQ(wert("name"), "Ada");
  t->schreibe("geheim");
  t->taste("Enter");  // a password has one line
  EXPECT_EQ(wert("kennwort"), "geheim");
  EXPECT_FALSE(t->da("feld_eingabe"));
  bild("formular");

  st->bereichSetzen(Bereich::formular);
  t->ruhe();
  tippe({100, 471});  // hidden
  EXPECT_FALSE(t->da("feld_eingabe"));
  tippe({100, 390});
  t->schreibe("Eins");
  t->taste("Enter");
  t->schreibe("Zwei");
  tippe({270, 370});  // straight on to the next one
  ASSERT_TRUE(t->fokus("feld_eingabe"));
  EXPECT_EQ(wert("text"), "Eins\nZwei");
  t->schreibe("500");
  // The first Escape tries to store 500 and leaves the field open because it is too large. The
  // second one gives up: the field closes and the value stays empty.
  t->taste("Escape");  // too large, as a message says
  t->taste("Escape");
  EXPECT_FALSE(t->da("feld_eingabe"));
  EXPECT_EQ(wert("zahl"), "");
  tippe({270, 370});
  t->schreibe("5");
  t->taste("Tab");
  ASSERT_TRUE(t->fokus("feld_eingabe"));  // on the page after the next one
  t->schreibe("weiter");
  // Tab had crossed to the third page. Going back stores what was typed there and returns over the
  // page in between, which has no fields.
  t->taste("Umschalt+Tab");
  EXPECT_EQ(wert("hinten"), "weiter");
  EXPECT_EQ(wert("zahl"), "5,00");
  EXPECT_TRUE(t->fokus("feld_eingabe"));
  t->schreibe("6");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeUebernehmen());
  EXPECT_EQ(wert("zahl"), "6,00");
}

TEST_F(Formular, FieldsAreDrawnMovedAndResized) {
  std::optional<PdfRechteck> neu;
  // Takes the place of creating the field and only notes the rectangle, so that the test sees what
  // was drawn.
  ebene->haken.feldAnlegen = [&](int, FeldTyp, PdfRechteck r) -> Aufgabe<> {
    neu = r;
    co_return;
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  ziehe({250, 200}, {350, 230});
  ASSERT_TRUE(neu);
  EXPECT_NEAR(neu->breite(), 100, 1.5);
  // A copy of the list, not a reference: moving puts new objects into the page, and the old
  // rectangles are needed for comparison.
  const auto alt = e->eintrag(0)->felder;
  st->feldAuswahlUmschalten(alt[0]);
  st->feldAuswahlUmschalten(alt[1]);
  // The drag starts inside the first of two selected fields and moves both by 20 to the right and
  // 20 up. The selection must point to the new objects afterwards, or a second drag would move
  // fields that are gone.
  ziehe({100, 490}, {120, 510});
  const auto& felder = e->eintrag(0)->felder;
  for (const size_t i : {0u, 1u}) {
    EXPECT_NEAR(felder[i]->rechteck.links, 70, 1.5);
    EXPECT_NEAR(felder[i]->rechteck.oben - alt[i]->rechteck.oben, 20, 1.5);
    EXPECT_EQ(st->feldAuswahl[i], felder[i]);
  }
  // The drag starts at the lower right corner of "text", so it resizes instead of moving: the
  // right edge goes to 260 and the upper one stays exactly at 410.
  ziehe({200, 360}, {260, 340});
  EXPECT_NEAR(e->eintrag(0)->felder[3]->rechteck.rechts, 260, 1.5);
  EXPECT_NEAR(e->eintrag(0)->felder[3]->rechteck.oben, 410, 1e-9);
}

// ---------------------------------------------------------------- where something goes

struct PlatzWaehlen : AufSeiten {
  using Ergebnis = std::shared_ptr<std::optional<std::optional<PlatzAufSeite>>>;
  // The outer optional is empty while the question is still open, the inner one when it ended
  // without a place. The result is shared, so the coroutine can write to it after this function
  // has returned.
  Ergebnis frage() {
    auto aus = std::make_shared<std::optional<std::optional<PlatzAufSeite>>>();
    starten([](EditorPtr e, Ergebnis aus) -> Aufgabe<> { *aus = co_await platzAufziehen(e, "Wohin?"); }(e, aus));
    t->ruhe();
    return aus;
  }
};

TEST_F(PlatzWaehlen, IsDrawnOrTapped) {
  const auto gezogen = frage();
  EXPECT_TRUE(t->da("~Wohin?"));
  ziehe({250, 200}, {350, 230});
  ASSERT_TRUE(*gezogen && **gezogen);
  EXPECT_TRUE((**gezogen)->rahmen.ungefaehr({250, 200, 350, 230}, 1.5));
  EXPECT_FALSE((**gezogen)->tipp);
  EXPECT_EQ((**gezogen)->kennung, e->eintrag(0)->kennung);
  EXPECT_EQ(st->modus, Modus::hand);

  const auto getippt = frage();
  tippe({400, 20});
  ASSERT_TRUE(*getippt && **getippt);
  EXPECT_NEAR((**getippt)->tipp->x, 400, 1);
  // The frame for a tap is 180 by 40. Around x 400 it would reach from 310 to 490, so it is moved
  // left until it ends at the edge at 450. In height it fits exactly, from 0 to 40.
  EXPECT_TRUE((**getippt)->rahmen.ungefaehr({270, 0, 450, 40}, 0.01)) << "on the page";
}

TEST_F(PlatzWaehlen, EndsWithoutAnAnswerWhenSomethingElseBegins) {
  // The two are asked in this order. The second question has to end the first one, since only one
  // can wait for the next drag on the page.
  const auto erste = frage(), zweite = frage();
  EXPECT_TRUE(*erste && !**erste) << "another place was asked for";
  EXPECT_FALSE(*zweite);
  e->geste(Geste::abbrechen);
  t->ruhe();
  EXPECT_TRUE(*zweite && !**zweite);
  const auto dritte = frage();
  // Choosing a tool answers the question with nothing, and the end of the question must not set
  // the mode back: the tool stays chosen.
  st->waehlen(Art::rechteck);
  t->ruhe();
  EXPECT_TRUE(*dritte && !**dritte);
  EXPECT_TRUE(st->zeichnet(Art::rechteck));
}

// ---------------------------------------------------------------- note windows

struct Notizfenster : AufSeiten {
  void SetUp() override {
    AufSeiten::SetUp();
    st->waehlen(Art::notiz);
    tippe({100, 500});
    t->ruhe();
  }
};

TEST_F(Notizfenster, TakesOverWhatIsTypedAndFollowsItsAnnotation) {
  ASSERT_TRUE(t->fokus("kf_text"));
  t->schreibe("Bitte prüfen");
  bild("notiz");
  abwarten(e->teil<AnmerkungsTeil>()->eingabeUebernehmen());
  EXPECT_EQ(da()[0]->text, "Bitte prüfen");
  // Storing the text has replaced the annotation. The window has to follow to the new object, or
  // the next letters would go into one that is no longer in the document.
  EXPECT_EQ(st->fenster[0].anmerkung, da()[0]);
  // The undo empties the note while its window is open. The window shows this, and clicking
  // elsewhere must not write the text it held before.
  e->rueckgaengig();
  EXPECT_EQ(t->text("kf_text"), "");
  tippe({300, 100});  // leaving it untouched does not bring the text back
  EXPECT_EQ(da()[0]->text, "");

  t->tippe("kf_text");
  t->schreibe("weg");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  EXPECT_EQ(da()[0]->text, "weg");
  zeigen(0);
  EXPECT_EQ(t->text("kf_text"), "weg");

  t->tippe("kf_antworten");
  t->schreibe("Erledigt");
  t->tippe("kf_senden");
  ASSERT_EQ(da()[0]->antworten.size(), 1u);
  EXPECT_EQ(da()[0]->antworten[0].autor, "Ada");
  EXPECT_FALSE(t->da("kf_antwort"));
  t->tippe("kf_antworten");
  t->schreibe("Noch etwas");
  // Closing the window with a reply half written stores it as if the button for sending had been
  // pressed. The field for the reply was open again for this second one.
  t->tippe("kf_schliessen");  // sends it, too
  ASSERT_EQ(da()[0]->antworten.size(), 2u);
  EXPECT_EQ(da()[0]->antworten[1].text, "Noch etwas");
  EXPECT_FALSE(t->da("kommentarfenster"));
  st->fensterOeffnen({da()[0], 0}, true, true);
  t->ruhe();
  t->tippe("kf_markiert");
  EXPECT_TRUE(da()[0]->markiert);

  const Rechteck vorher = t->ort("kommentarfenster");
  // Dragging the head stores a place with the annotation, and the window moves by as much as the
  // pointer.
  t->ziehe("kf_kopf", 40, 60);
  ASSERT_TRUE(da()[0]->popupLage);
  EXPECT_NEAR(t->ort("kommentarfenster").x, vorher.x + 40, 1.5);
  EXPECT_NEAR(t->ort("kommentarfenster").y, vorher.y + 60, 1.5);
  const Rechteck jetzt = t->ort("kommentarfenster");
  e->betrachter.zoomen(1.5 * e->betrachter.skala(), {}, 0);
  t->ruhe();
  const Rechteck gross = t->ort("kommentarfenster");
  // Rolling down by 30 moves the window up by 30. Its place is tied to the page, not to the view,
  // also after zooming.
  e->betrachter.rollen(0, 30);
  t->ruhe();
  EXPECT_NEAR(t->ort("kommentarfenster").y, gross.y - 30, 1.5) << "it goes with the page";
  EXPECT_NE(gross.y, jetzt.y);
  t->tippe("kf_schliessen");
  EXPECT_TRUE(st->fenster.empty());
}

TEST_F(Notizfenster, TypingGoesOnAfterLookingSomethingUp) {
  t->schreibe("Bitte");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  // Enter counts as typing here: it opens the text again and adds a line break. The blank at the
  // end of the next piece has to survive the second look as well.
  t->taste("Enter");
  EXPECT_TRUE(t->fokus("kf_text"));
  t->schreibe("prüfen und ");
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  t->schreibe("melden");
  t->tippe("kf_antworten");
  t->schreibe("Er");
  // The reply is closed in the middle of a word. The next letters must return to it and not to the
  // text of the note, which was open before.
  e->betrachter.gehZuSeite(2, SeitenLage::oben, 0);
  t->ruhe();
  t->schreibe("ledigt");
  t->tippe("kf_schliessen");
  EXPECT_EQ(da()[0]->text, "Bitte\nprüfen und melden");
  ASSERT_EQ(da()[0]->antworten.size(), 1u);
  EXPECT_EQ(da()[0]->antworten[0].text, "Erledigt");
}

// On a large page, or a close look at one, its edge is far away.
TEST_F(Notizfenster, OpensWhereOneSeesIt) {
  t->tippe("kf_schliessen");
  st->waehlen(Art::rechteck);
  ziehe({100, 300}, {130, 330});
  // At this zoom only the surroundings of the small rectangle are visible. The window has to open
  // there, since a place at the edge of the page would be outside the view.
  e->betrachter.zoomen(5, {}, 0);
  e->betrachter.gehZuRechteck(0, da()[1]->umriss(), SeitenLage::mitte, 0);
  t->ruhe();
  st->fensterOeffnen({da()[1], 0}, true, true);
  t->ruhe();
  EXPECT_TRUE(t->fokus("kf_text"));
  t->tippe("kf_text");  // throws when it is outside
}

// Only windows that can be seen and used cost anything.
TEST_F(AufSeiten, ThousandsOfNoteWindowsOpenAtOnce) {
  std::vector<AnmerkungPtr> notizen;
  std::vector<AnmerkungAufSeite> liste;
  for (int i = 0; i < 5000; ++i) {
    // The notes form a grid of 50 columns, 8 points apart, and 100 rows, 5 points apart, so their
    // windows overlap many times over.
    notizen.push_back(neueAnmerkung({.art = Art::notiz, .punkte = {{10.0 + i % 50 * 8, 600.0 - i / 50 * 5}}}));
    liste.push_back({notizen.back(), 0});
  }
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, notizen}}); });
  st->mehrereFensterOeffnen(liste);
  t->ruhe();
  // Lists the windows that really exist at the moment. Covered ones and those out of view are not
  // built, so out of 5000 there are fewer than 150.
  const auto gezeigt = [&] {
    std::set<std::string> aus;
    for (const std::string& k : t->schluessel())
      if (k.starts_with("kommentarfenster_lage_")) aus.insert(k);
    return aus;
  };
  const auto oben = gezeigt();
  EXPECT_GT(oben.size(), 5u);
  EXPECT_LT(oben.size(), 150u);
  EXPECT_TRUE(oben.contains("kommentarfenster_lage_4999"));
  // The window opened last lies on top and is therefore shown. Closing it must take it out, and
  // the rest have to stay usable.
  st->fensterSchliessenNr(4999);
  t->ruhe();
  EXPECT_FALSE(gezeigt().contains("kommentarfenster_lage_4999"));
  e->betrachter.zoomen(8, {}, 0);
  e->betrachter.gehZuRechteck(0, {10, 580, 60, 600}, SeitenLage::mitte, 0);
  t->ruhe();
  const auto links = gezeigt();
  // At this zoom the view holds only a part of the page. Rolling sideways brings other windows in,
  // so the set has to be worked out again when the pages move.
  e->betrachter.rollen(2200, 0);
  t->ruhe();
  EXPECT_FALSE(gezeigt().empty());
  EXPECT_NE(gezeigt(), links) << "others came into view";
}

// ---------------------------------------------------------------- rulers

struct Lineale : AufSeiten {
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<LinealTeil>(e)};
  }
  // Guide lines are kept under the page's own id, not under its index, so they stay with it when
  // pages move. Asking for a page without lines adds an empty entry.
  const std::vector<Hilfslinie>& linien() { return e->ansicht.hilfslinien[e->eintrag(0)->kennung]; }
};

TEST_F(Lineale, GiveMoveAndTakeGuideLines) {
  e->neu([&] { e->ansicht.raster = true; });
  t->ruhe();
  const auto s = *e->betrachter.seitenAnsicht(0);
  const Punkt ecke = ort({0, 610});
  // Pixels per millimetre: a point is 1/72 inch and an inch has 25.4 mm, times the scale of the
  // page on the screen.
  const double mm = s.faktor * 72 / 25.4;
  const auto punkt = [&](double x, double y) { return Punkt{ecke.x + x, ecke.y + y}; };
  // The drag starts 8 pixels below the upper edge, on the ruler there, and pulls a horizontal line
  // out of it. The line stands where it is let go, measured from the top: 50 mm.
  t->zieheVon(punkt(200, 8), punkt(220, 50 * mm));
  ASSERT_EQ(linien().size(), 1u);
  EXPECT_TRUE(linien()[0].waagrecht);
  EXPECT_NEAR(linien()[0].mm, 50, 0.3);
  // Starting 3 pixels beside the line still takes hold of it. It is moved to 80 mm, and no second
  // one appears.
  t->zieheVon(punkt(8, 50 * mm + 3), punkt(30, 80 * mm));
  ASSERT_EQ(linien().size(), 1u);
  EXPECT_NEAR(linien()[0].mm, 80, 0.3);
  bild("lineal");
  // Dropping a line on the ruler removes it. The check below accepts both an empty entry for the
  // page and none at all.
  t->zieheVon(punkt(8, 80 * mm), punkt(30, 10));
  EXPECT_TRUE(e->ansicht.hilfslinien.empty() || linien().empty());

  const int64_t seite = e->eintrag(0)->kennung;
  // The button stays down, so the page can be moved to another index in the middle of the drag.
  // The line must go to the page it was pulled over, not to the one that is at index 0 by then.
  t->zieheVon(punkt(200, 8), punkt(220, 50 * mm), false);
  e->aendern([&] { e->bearbeitung->verschieben(0, 2); });
  t->loslassen();
  EXPECT_EQ(e->ansicht.hilfslinien[seite].size(), 1u) << "it stays with its page";
  t->zieheVon(punkt(200, 8), punkt(220, 50 * mm), false);
  // This time the page under the pointer is deleted before the button is let go. The line has no
  // page any more and is dropped, so the only entry is that of the page before.
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  t->loslassen();
  EXPECT_EQ(e->ansicht.hilfslinien.size(), 1u);
}
