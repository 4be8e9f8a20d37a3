// The editor of one document in a real window: what its viewer shows follows every edit, and nothing gets lost on the
// way.
#include "screens/editor.h"

#include <gtest/gtest.h>

#include <random>

#include "app/arbeitsbereich.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/treiber.h"
#include "screens/arbeitsbereich_seite.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/leisten/hauptmenue.h"
#include "widgets/text/editor_suche.h"

using namespace ostrel;

namespace {

// Pages with the texts "Blatt 1", "Blatt 2" …; the first one links to the last.
std::string blaetter(int anzahl) {
  // Each page takes two object numbers: page i has its content in 2i+2 and itself in 2i+3, so page
  // 1 is made of 4 and 5. Numbers 1 to 3 belong to the catalog, the page tree and the font. A new
  // shared object must stay clear of this scheme.
  std::string kinder, pdf =
                          "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                          "3 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n";
  for (int i = 1; i <= anzahl; ++i) {
    const std::string text = "BT /F 24 Tf 40 300 Td (Blatt " + std::to_string(i) + ") Tj ET",
                      inhalt = std::to_string(2 * i + 2), seite = std::to_string(2 * i + 3);
    pdf += inhalt + " 0 obj<</Length " + std::to_string(text.size()) + ">>stream\n" + text + "\nendstream endobj\n";
    pdf += seite + " 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Resources<</Font<</F 3 0 R>>>>/Contents " +
           inhalt + " 0 R";
    // The link covers the line of text on page 1. Its target is the object number of the last
    // page: for three pages 2 * 3 + 3 = 9. With a single page that is 5, the page itself.
    if (i == 1)
      pdf += "/Annots[<</Type/Annot/Subtype/Link/Rect[40 290 200 330]/Dest[" + std::to_string(2 * anzahl + 3) +
             " 0 R/Fit]>>]";
    pdf += ">>endobj\n";
    kinder += seite + " 0 R ";
  }
  // The page tree comes last because its list of kids is complete only after the loop. A PDF may
  // hold its objects in any order. No table of offsets is written, so whoever reads this has to
  // find the objects by going through the file.
  pdf += "2 0 obj<</Type/Pages/Count " + std::to_string(anzahl) + "/Kids[" + kinder + "]>>endobj\n";
  return pdf + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

// The workspace is a singleton that outlives the single test, while the window is made anew for
// each one. What a test opens must therefore be gone from the workspace at its end, or the next
// test would begin with foreign tabs.
struct Editor : testing::Test {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  std::optional<Treiber> t;

  // The tests compare messages word for word, so the language is set to German before the window
  // is built. Closing the page is replaced by a callback that does nothing.
  void SetUp() override {
    Einstellungen::instanz().sprache = "de";
    Sprache::einstellen("de");
    a.seiteSchliessen = [] {};
    t.emplace([] { return teil<ArbeitsbereichSeite>(); });
  }
  void TearDown() override {
    // The loop runs over a copy of the list, since removing a tab changes the list itself. The
    // window settles before it is destroyed, so that it still sees the tabs go.
    for (const Tab& tab : std::vector(a.dokumente)) a.entfernen(tab);
    t->ruhe();
    t.reset();
  }
  // Opens a new document in a tab of its own and returns only when its viewer is ready, so a test
  // can scroll, zoom and press keys at once. It relies on the new tab coming to the front.
  EditorPtr oeffnen(int seiten) {
    const Bytes pdf(blaetter(seiten));
    a.hinzufuegen({pdf, abwarten(PdfBearbeitung::oeffnen(pdf, "blaetter.pdf"))});
    t->ruhe();
    t->warteBis([] { return vordererEditor() && vordererEditor()->betrachter.bereit(); });
    return vordererEditor();
  }
  // Reads from the page that is displayed, not from the edited document: this is how the tests
  // notice a viewer that lags behind. The page index counts from 0.
  std::string text(const EditorPtr& e, int seite) {
    const auto roh = abwarten(e->anzeige->seiten().at(size_t(seite))->loadText());
    return getrimmt(zuUtf8(roh->fullText));
  }
};

}  // namespace

TEST_F(Editor, ShowsMovedAndDeletedPagesAtOnce) {
  const EditorPtr e = oeffnen(3);
  // Moving the first of three pages to index 2 gives the order 2, 3, 1. The link now sits on the
  // last page and its target, "Blatt 3", is at index 1, which is page number 2, since numbers in
  // links count from 1. Deleting index 1 then removes just that target. Two edits need two steps
  // back.
  const auto vorher = e->anzeige->seiten();
  e->aendern([&] { e->bearbeitung->verschieben(0, 2); });
  EXPECT_FALSE(e->anzeige->schreibt());
  EXPECT_EQ(text(e, 0), "Blatt 2");
  EXPECT_EQ(text(e, 2), "Blatt 1");
  const auto links = abwarten(e->anzeige->seiten()[2]->loadLinks());
  ASSERT_EQ(links.size(), 1u);
  EXPECT_EQ(links[0].dest->pageNumber, 2) << "the link follows its target";
  e->aendern([&] { e->bearbeitung->loeschen({1}); });
  EXPECT_FALSE(abwarten(e->anzeige->seiten()[1]->loadLinks()).at(0).dest) << "a target that is gone";
  e->rueckgaengig();
  e->rueckgaengig();
  EXPECT_EQ(e->anzeige->seiten(), vorher) << "the very same pages: nothing is drawn anew";
  EXPECT_FALSE(e->bearbeitung->ungespeichert());
}

TEST_F(Editor, LinksLeadToAndFromPagesWrittenAnew) {
  const EditorPtr e = oeffnen(3);
  // Cropping makes the display write a page anew. A link must survive this at both ends, so the
  // target is replaced first and the page that holds the link second. The order of the pages
  // stays, so the number remains 3 each time.
  for (const int seite : {2, 0}) {  // the target, then the page with the link
    EXPECT_TRUE(abwarten(e->aendernMit([&]() -> Aufgabe<> {
      co_await e->bearbeitung->zuschneiden({seite}, {{seite, {0, 0, 280, 380}}});
    })));
    const auto links = abwarten(e->anzeige->seiten()[0]->loadLinks());
    ASSERT_EQ(links.size(), 1u);
    ASSERT_TRUE(links[0].dest);
    EXPECT_EQ(links[0].dest->pageNumber, 3);
  }
}

TEST_F(Editor, WritesOnlyWhatIsNew) {
  const EditorPtr e = oeffnen(3);
  const auto vorher = e->anzeige->seiten();
  // Text added to a page has to be written into a new page, which takes a while. Until then the
  // display keeps the old pages and schreibt() tells that work is going on.
  e->aendern([&] { e->bearbeitung->seitenTextHinzufuegen(1, {.position = {40, 200}, .text = "Nachtrag"}); });
  EXPECT_TRUE(e->anzeige->schreibt());
  EXPECT_EQ(e->anzeige->seiten(), vorher) << "the old look stays until the new one is there";
  abwarten(e->anzeige->abwarten());
  EXPECT_NE(text(e, 1).find("Nachtrag"), std::string::npos);
  EXPECT_EQ(e->anzeige->seiten()[0], vorher[0]);
  // Going back and forth must find both versions again without writing. Any round that started a
  // new write would fail at once, and the many rounds show that neither version is dropped after a
  // while.
  for (int i = 0; i < 300; ++i) {
    e->rueckgaengig();
    ASSERT_EQ(e->anzeige->seiten(), vorher);
    e->wiederholen();
    ASSERT_NE(e->anzeige->seiten(), vorher);
    ASSERT_FALSE(e->anzeige->schreibt()) << "what was written once is there again";
  }
  // A rotation needs no writing, it is shown at once. The page is 300 wide and 400 high, so a
  // quarter turn makes the width 400.
  e->aendern([&] { e->bearbeitung->drehen({1}); });
  EXPECT_FALSE(e->anzeige->schreibt());
  EXPECT_EQ(e->anzeige->seiten()[1]->width(), 400);
}

// Our annotations belong to the layers: the page below them shows everything else.
TEST_F(Editor, LeavesOwnAnnotationsToTheLayers) {
  const EditorPtr e = oeffnen(2);
  AnmerkungsDaten d;
  d.art = AnmerkungsArt::linie;
  d.punkte = {{50, 150}, {250, 150}};
  d.farbe = 0xFFFF0000;
  d.breite = 20;
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, std::make_shared<const Anmerkung>(d)); });
  EXPECT_FALSE(e->anzeige->schreibt()) << "nothing below the layers has changed";
  // Saving and opening again tests the other direction: the line is now part of the file, yet it
  // has to come back as one annotation of the entry and must not be drawn with the page as well.
  const Bytes pdf = abwarten(e->bearbeitung->speichern());
  a.hinzufuegen({pdf, abwarten(PdfBearbeitung::oeffnen(pdf, "mit.pdf"))});
  t->ruhe();
  const EditorPtr mit = vordererEditor();
  ASSERT_EQ(mit->eintrag(0)->anmerkungen.size(), 1u);
  EXPECT_FALSE(mit->anzeige->schreibt());
  // The picture has one pixel per point. The line lies 150 above the bottom edge, which is row 400
  // - 150 = 250 from the top, and column 150 is its middle. With a width of 20 it would cover this
  // pixel for certain if the page drew it; the bare page is white there.
  const auto bild = abwarten(mit->anzeige->seiten()[0]->render({.fullWidth = 300, .fullHeight = 400}));
  EXPECT_EQ(bild->pixels[250 * bild->stride() + 150 * 4], 255) << "drawn twice";
}

TEST_F(Editor, TellsTheViewerWhichPageIsAnotherOne) {
  const EditorPtr e = oeffnen(3);
  // blaetter() tells which page is which, seiten() how each one looks at the moment. Cropping
  // changes only the look, so the identities stay. Replacing the page at index 1 gives that one a
  // new identity and leaves its neighbours alone; undo brings the former one back.
  const auto vorher = e->anzeige->blaetter();
  abwarten(e->aendernMit([&]() -> Aufgabe<> { co_await e->bearbeitung->zuschneiden({0}, {{0, {0, 0, 280, 380}}}); }));
  EXPECT_EQ(e->anzeige->blaetter(), vorher) << "written anew, it is the same";
  abwarten(e->aendernMit(
      [&]() -> Aufgabe<> { co_await e->bearbeitung->seitenErsetzen(1, 1, Bytes(blaetter(1)), "neu.pdf", 0, 1); }));
  const auto jetzt = e->anzeige->blaetter();
  EXPECT_NE(jetzt[1], vorher[1]);
  EXPECT_EQ(std::pair(jetzt[0], jetzt[2]), std::pair(vorher[0], vorher[2]));
  e->rueckgaengig();
  EXPECT_EQ(e->anzeige->blaetter(), vorher);
}

TEST_F(Editor, ComesBackFromThePageSorterToTheSamePage) {
  const EditorPtr e = oeffnen(9);
  // Index 5 is "Blatt 6". In the sorter, deleting indexes 0 and 2 leaves 2, 4, 5, 6, 7, 8, 9, and
  // moving the first one to the end gives 4, 5, 6, 7, 8, 9, 2. "Blatt 6" is now at index 2, so a
  // viewer that remembered only the number would come back to the wrong page.
  e->betrachter.gehZuSeite(5, SeitenLage::oben, 0);
  t->tippe("modus_wechseln");
  e->aendern([&] { e->bearbeitung->loeschen({0, 2}); });
  e->aendern([&] { e->bearbeitung->verschieben(0, 6); });
  t->tippe("modus_wechseln");
  t->warteBis([&] { return e->betrachter.bereit(); });
  EXPECT_EQ(text(e, e->betrachter.aktuelleSeite().value()), "Blatt 6");
}

TEST_F(Editor, KeysChangeOnlyWhatIsInView) {
  const EditorPtr e = oeffnen(9);
  const AnmerkungPtr kasten = neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{50, 150}, {250, 250}}});
  const AnmerkungPtr marke = neueAnmerkung({.art = AnmerkungsArt::hervorheben, .punkte = {{50, 300}, {250, 320}}});
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, {kasten, marke}}}); });
  const auto& st = *e->gewiss<AnmerkungsTeil>()->steuerung;
  const auto stand = [&] { return e->bearbeitung->stand(); };
  // Both annotations lie on page index 0 while the view is at index 6. The loop variable hides the
  // workspace, which is also called a here.
  for (const AnmerkungPtr& a : {marke, kasten}) {
    e->gewiss<AnmerkungsTeil>()->steuerung->modusSetzen(Modus::auswahl);
    e->gewiss<AnmerkungsTeil>()->steuerung->imWerkzeugAuswaehlen({{a, 0}});
    e->betrachter.gehZuSeite(6, SeitenLage::standard, 0);
    t->ruhe();
    const auto vorher = stand();
    const double oben = e->betrachter.ansicht().y;
    t->taste("Unten");
    t->zeitVor(300);
    EXPECT_EQ(stand(), vorher);
    EXPECT_LT(e->betrachter.ansicht().y, oben) << "the pages scroll";
    // With the selected annotation out of sight, the first press of a key that would remove it
    // only scrolls there. The view therefore goes back to index 6 before each key, or the second
    // one would find the annotation in view and delete it.
    for (const char* taste : {"Strg+X", "Entf"}) {
      e->betrachter.gehZuSeite(6, SeitenLage::standard, 0);
      t->taste(taste);
      t->zeitVor(300);
      EXPECT_EQ(stand(), vorher) << taste;
      EXPECT_TRUE(e->imBlick(0, a->umriss())) << "it is shown first";
    }
    // Now the annotation is in view and keys act on it. The arrow moves the rectangle and changes
    // the document, while the highlight stays where it is: the state is unchanged exactly when the
    // mark is the one selected.
    t->taste("Links");
    EXPECT_EQ(stand() == vorher, a == marke) << "marks stay on their text";
    t->taste("Entf");
    EXPECT_NE(stand(), vorher);
    EXPECT_FALSE(st.auswahl);
  }
}

TEST_F(Editor, TakesBackOnlyTheLatestChange) {
  const EditorPtr e = oeffnen(3);
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  // The function returned here belongs to the first deletion. Called after the second one it does
  // nothing, so one page is left and not two. Once an ordinary undo has taken the second deletion
  // back, the first is the latest again and the same function restores all three pages.
  const auto zurueck = e->rueckgaengigFuerLetzten();
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  zurueck();
  EXPECT_EQ(e->bearbeitung->seitenzahl(), 1);
  e->rueckgaengig();
  zurueck();
  EXPECT_EQ(e->bearbeitung->seitenzahl(), 3);
}

TEST_F(Editor, SearchFollowsThePages) {
  const EditorPtr e = oeffnen(3);
  e->teil<EditorSuche>()->suchenNach("Blatt 3");
  t->warteBis([&] { return e->suche->treffer().size() == 1 && !e->suche->laeuft(); });
  EXPECT_EQ(e->suche->treffer().at(0).pageText->pageNumber, 3);
  // Without the first page, "Blatt 3" is on page 2. The search has to run again by itself; the
  // test waits for the new page number because the old hit may still be listed for a moment.
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  t->warteBis([&] { return e->suche->treffer().size() == 1 && e->suche->treffer()[0].pageText->pageNumber == 2; });
  EXPECT_EQ(t->text("suchtreffer"), "1 / 1");
}

// The button leaves the focus where something is being typed.
TEST_F(Editor, UndoBeginsWithWhatIsBeingTyped) {
  const EditorPtr e = oeffnen(1);
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{50, 50}, {90, 90}}, .farbe = 0xFFCC0000}));
  });
  e->kommentarlisteUmschalten();
  t->ruhe();
  // Adding the rectangle is a step of its own in the history. Undo during typing must take the
  // text first: if it went straight to the document, the whole annotation would vanish.
  t->tippe("karten_text_0_0");
  t->schreibe("Wichtig");
  t->tippe("rueckgaengig");
  t->ruhe();
  ASSERT_EQ(e->eintrag(0)->anmerkungen.size(), 1u) << "only the text went";
  EXPECT_EQ(e->eintrag(0)->anmerkungen[0]->text, "");
  EXPECT_EQ(t->text("karten_text_0_0"), "");
  t->tippe("wiederholen");
  t->ruhe();
  EXPECT_EQ(e->eintrag(0)->anmerkungen.at(0)->text, "Wichtig");
}

TEST_F(Editor, FailedWorkIsToldAndLeavesTheEditorFree) {
  const EditorPtr e = oeffnen(1);
  EXPECT_FALSE(abwarten(e->ausfuehren([]() -> Aufgabe<> {
    // The detour through the background makes the work fail after it has been suspended, not in
    // its first synchronous stretch. The error then has to pass through ausfuehren, which answers
    // false, shows the message and ends the busy state.
    co_await imHintergrund([] {});
    throw ZustandFehler("geht nicht");
  })));
  t->ruhe();
  EXPECT_FALSE(e->beschaeftigt());
  EXPECT_EQ(t->text("meldung_text"), "Fehler: geht nicht");
}

TEST_F(Editor, WhatCannotBeDoneDuringLongWorkIsTold) {
  const EditorPtr e = oeffnen(2);
  const Signal<int> fertig;
  // The coroutine gets the editor and the signal as parameters, not as captures. The lambda is
  // gone at the end of this statement while the coroutine still waits, and only parameters are
  // kept in its frame.
  starten([](EditorPtr e, Signal<int> fertig) -> Aufgabe<> {
    co_await e->ausfuehren([fertig]() -> Aufgabe<> { co_await fertig; });
  }(e, fertig));
  t->taste("Strg+Umschalt+D");
  EXPECT_EQ(t->text("meldung_text"), "Bitte warten, bis die laufende Bearbeitung fertig ist");
  EXPECT_EQ(e->bearbeitung->seitenzahl(), 2);
  fertig.setzen(0);
  t->ruhe();
  t->taste("Strg+Umschalt+D");
  EXPECT_EQ(e->bearbeitung->seitenzahl(), 1);
}

TEST_F(Editor, KeysForToolsAndComments) {
  const EditorPtr e = oeffnen(1);
  AnmerkungsSteuerung& st = *e->teil<AnmerkungsTeil>()->steuerung;
  t->taste("Strg+E");
  EXPECT_FALSE(t->da("meldung")) << "the hand is no tool to draw with";
  st.waehlen(AnmerkungsArt::linie);
  t->taste("Strg+E");
  EXPECT_EQ(t->text("meldung"), "Exklusiver Modus an");
  t->taste("Strg+E");
  EXPECT_EQ(t->text("meldung"), "Exklusiver Modus aus");
  // The space key is pressed here and released two lines below. The hand lasts only as long as the
  // key is held, then the line tool is back.
  t->taste("Leertaste", true);
  EXPECT_EQ(st.modus, Modus::hand);
  t->taste("Leertaste", false);
  EXPECT_TRUE(st.zeichnet(AnmerkungsArt::linie));

  // Two filters are set beforehand. Showing all comments again has to clear the one that hides
  // marked comments, but must leave the choice about hidden layers as it was.
  st.anzeigeSetzen({.markierteVerbergen = true, .ausAusgeblendetenEbenen = true});
  t->taste("Strg+Umschalt+8");
  EXPECT_TRUE(e->ansicht.kommentareAus);
  t->taste("Strg+8");
  EXPECT_FALSE(e->ansicht.kommentareAus);
  EXPECT_EQ(st.anzeige, AnzeigeFilter{.ausAusgeblendetenEbenen = true}) << "all comments show again";
}

TEST_F(Editor, SleepingTabsComeBackWhereTheyWere) {
  const EditorPtr erster = oeffnen(30);
  erster->betrachter.gehZuSeite(20, SeitenLage::oben, 0);
  erster->betrachter.zoomen(2.5, {}, 0);
  const Ansicht ansicht = erster->betrachter.ansicht();
  // Together with the first tab this makes one more than the limit, so the oldest one is put to
  // sleep. Its viewer is no longer ready, and choosing the tab again has to restore page, zoom and
  // position.
  for (int i = 0; i < Arbeitsbereich::wachGrenze(); ++i) oeffnen(1);
  EXPECT_FALSE(erster->betrachter.bereit());
  a.waehlen(0);
  t->warteBis([&] { return erster->betrachter.bereit(); });
  EXPECT_EQ(erster->seitenIndex(), 20);
  EXPECT_NEAR(erster->betrachter.skala(), ansicht.skala, 1e-6);
  EXPECT_NEAR(erster->betrachter.ansicht().y, ansicht.y, 2);
}

// Whatever the order of edits, undo, zoom and tabs: the viewer always shows the document as it is.
TEST_F(Editor, SurvivesAnyOrderOfUse) {
  oeffnen(4);
  oeffnen(7);
  // The fixed seed makes every run take the same path, so a failure can be repeated. The remainder
  // is used because the results of the library's distributions may differ between implementations.
  std::mt19937 zufall(7);
  const auto wahl = [&](int n) { return int(zufall() % unsigned(n)); };
  for (int i = 0; i < 500; ++i) {
    const EditorPtr e = vordererEditor();
    PdfBearbeitung& b = *e->bearbeitung;
    // Of nine equally likely cases two go back and one goes forward, so the history is used a lot
    // between the edits. At least one page is always kept, and wahl is never asked to choose from
    // nothing.
    switch (wahl(9)) {
      case 0:
      case 1:
        e->rueckgaengig();
        break;
      case 2:
        e->wiederholen();
        break;
      case 3:
        e->zoom(wahl(3) - 1);
        break;
      case 4:
        a.waehlen(wahl(2));
        break;
      case 5:
        e->aendern([&] { b.drehen({wahl(b.seitenzahl())}); });
        break;
      case 6:
        e->aendern([&] { b.duplizieren({wahl(b.seitenzahl())}); });
        break;
      case 7:
        if (b.seitenzahl() > 1) e->aendern([&] { b.loeschen({wahl(b.seitenzahl())}); });
        break;
      default:
        e->aendern([&] {
          const int seite = wahl(b.seitenzahl());
          // Each further text on a page goes 14 points away from the one before, at 20, 34, 48 and
          // so on, so that they do not lie on top of each other.
          const double y = 20 + 14.0 * double(e->eintrag(seite)->seitenTexte.size());
          b.seitenTextHinzufuegen(seite, {.position = {20, y}, .text = "x"});
        });
    }
    // Only every fifth step lets the window settle. The others hit a display that may still be
    // writing, yet its number of pages has to be right at once.
    if (i % 5 == 0) t->ruhe();
    ASSERT_EQ(e->anzeige->seiten().size(), size_t(b.seitenzahl()));
  }
  for (int i = 0; i < 2; ++i) {
    a.waehlen(i);
    t->ruhe();
    const EditorPtr e = vordererEditor();
    abwarten(e->anzeige->abwarten());
    for (int s = 0; s < e->bearbeitung->seitenzahl(); ++s) {
      // The entry holds the source page and the list of added texts; the display has to show both.
      // The words "Blatt" and its number contain no x, so counting that letter gives the number of
      // added texts.
      const SeitenEintrag& eintrag = *e->eintrag(s);
      const std::string soll = getrimmt(zuUtf8(abwarten(eintrag.seite->loadText())->fullText));
      const std::string ist = text(e, s);
      EXPECT_EQ(ist.substr(0, soll.size()), soll);
      EXPECT_EQ(std::count(ist.begin(), ist.end(), 'x'), long(eintrag.seitenTexte.size()));
      EXPECT_EQ(e->anzeige->seiten()[size_t(s)]->rotation(), eintrag.seite->rotation());
    }
  }
}

TEST_F(Editor, HasEveryCommandOfTheMainMenuOnce) {
  const EditorPtr e = oeffnen(1);
  // The names are collected instead of checked one by one, so a failure lists all that are missing
  // or double. The command "anzeigen" and empty ids are left out of the check.
  std::string fehlen, doppelt;
  for (const MenueGruppe& g : hauptmenueGruppen())
    for (const std::string_view id : g.befehle)
      if (!id.empty() && id != "anzeigen" && !e->befehl(id)) fehlen += std::string(id) + " ";
  std::set<std::string> alle;
  for (const Befehl& b : e->befehle())
    if (!alle.insert(b.id).second) doppelt += b.id + " ";
  EXPECT_EQ(fehlen, "");
  EXPECT_EQ(doppelt, "");
}
