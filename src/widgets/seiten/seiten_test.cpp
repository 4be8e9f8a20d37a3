// The page sorter and the page commands, on small documents in a real window.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "data/dokument/test_dokument.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_raster.h"
#include "widgets/seiten/seiten_suche.h"
#include "widgets/seiten/seiten_umbau.h"

using namespace ostrel;

namespace {

class Sortierer : public ZustandMit<EditorPtr> {
  Knoten bauen() override {
    return Spalte({ein()->platz(EditorPlatz::seitenraster).hoch(), ein()->platz(EditorPlatz::seitenrasterLeiste)})
        .voll();
  }
};

// Each test opens a document with oeffnen(), works on it through the driver and the page commands,
// and compares order, marks and messages. A second oeffnen() in the same test replaces e, so that
// test has to keep the first editor and end it itself; TearDown ends the last one.
struct Seiten : testing::Test {
  EditorPtr e;
  std::optional<Treiber> t;
  std::shared_ptr<SeitenBefehle> b;

  void SetUp() override {
    // Messages are compared word for word, so the language has to be fixed.
    Sprache::einstellen("de");
    Einstellungen::instanz().vorschauStufe = 2;
  }
  void oeffnen(const Bytes& pdf) {
    e = std::make_shared<EditorKontext>(geoeffnet(pdf, "Akte.pdf"), nullptr);
    e->ansicht.modus = EditorModus::seiten;
    e->beginnen(
        {std::make_shared<SeitenBefehle>(e), std::make_shared<SeitenSuche>(e), std::make_shared<SeitenUmbau>(e),
         std::make_shared<SeitenRasterTeil>(e), std::make_shared<AnmerkungsTeil>(e), std::make_shared<FeldEntwurf>(e)},
        [] { allesNeuBauen(); });
    b = e->teil<SeitenBefehle>();
    // beginnen() has to come first: the sorter built here asks the editor for the places that its
    // parts fill.
    t.emplace([this] { return teil<Sortierer>(e); }, 900, 700);
    t->ruhe();
  }
  void TearDown() override {
    // The driver goes first, since its window still shows the editor. e is null if the test never
    // got to oeffnen().
    t.reset();
    b.reset();
    if (e) e->enden();
    e.reset();
  }
  // The pages by their numbers at the beginning: "1 2 3".
  std::string folge() const {
    // The number belongs to the page in its source, not to its place, so after a move the string
    // shows the new order, and a copied page appears twice with the same number.
    std::string aus;
    for (const SeitenEintragPtr& s : e->bearbeitung->eintraege())
      aus += (aus.empty() ? "" : " ") + std::to_string(s->seite->pageNumber());
    return aus;
  }
  void markiere(SeitenWahl wahl) {
    // The set holds indexes from 0: markiere({1}) marks the second page.
    e->neu([&] { e->seitenWaehlen(wahl); });
    t->ruhe();
  }
  std::string meldung() { return t->text("meldung_text"); }
  void bild(const std::string& name) {
    if (const char* ordner = std::getenv("BILDER")) t->bild(std::string(ordner) + "/" + name + ".png");
  }
};

}  // namespace

TEST_F(Seiten, ADraggedPageLandsWhereItWasShown) {
  oeffnen(textSeiten(9));
  // Page 2 is marked but page 1 gets dragged: a drag that starts on an unmarked page moves that
  // page alone, and the mark is gone afterwards.
  markiere({1});
  const auto mitte = [&](int i) {
    const Rechteck r = t->ort("seite_" + std::to_string(i));
    return Punkt{r.x + r.b / 2, r.y + r.h / 2};
  };
  // With false the button stays down, so the insertion line can be looked at before loslassen()
  // drops the page.
  t->zieheVon(mitte(0), mitte(3), false);
  EXPECT_TRUE(t->da("einfuegestrich"));
  EXPECT_GT(t->ort("einfuegestrich").x, mitte(3).x) << "it comes behind the page whose place it takes";
  bild("ziehen");
  t->loslassen();
  EXPECT_EQ(folge(), "2 3 4 1 5 6 7 8 9");
  EXPECT_TRUE(e->ansicht.gewaehlteSeiten.empty());
  // Backwards the page takes the place it is dropped on as well, index 0, which restores the
  // order.
  t->zieheVon(mitte(3), mitte(0));
  EXPECT_EQ(folge(), "1 2 3 4 5 6 7 8 9");
  t->zieheVon(mitte(2), mitte(2));
  EXPECT_FALSE(t->da("einfuegestrich"));
  // Between two pages, on either side of the middle: it comes exactly there, from both directions.
  for (const double neben : {-9.0, -3.0}) {
    const auto vor = [&](int i) { return Punkt{t->ort("seite_" + std::to_string(i)).x + neben, mitte(i).y}; };
    // Dropped in front of index 3, page 1 ends at index 2, because taking it out moves the pages
    // behind it up by one.
    t->zieheVon(mitte(0), vor(3));
    EXPECT_EQ(folge(), "2 3 1 4 5 6 7 8 9");
    t->zieheVon(mitte(2), vor(1));
    EXPECT_EQ(folge(), "2 1 3 4 5 6 7 8 9");
    t->zieheVon(mitte(1), vor(2));
    EXPECT_EQ(folge(), "2 1 3 4 5 6 7 8 9") << "it stays beside itself";
    // Turns "2 1 3" back into "1 2 3", so that both rounds of the loop start alike.
    t->zieheVon(mitte(1), mitte(0));
  }
  // The empty place behind the last one, beside it and below it.
  const Punkt letzte = mitte(8);
  t->zieheVon(mitte(0), {letzte.x + t->ort("seite_8").b + 40, letzte.y});
  EXPECT_EQ(folge(), "2 3 4 5 6 7 8 9 1");
  // Below the last row the column makes no difference: although x is that of the first tile, the
  // line stands behind the last page.
  t->zieheVon(mitte(0), {mitte(0).x, t->ort("seite_8").y + t->ort("seite_8").h + 60}, false);
  EXPECT_GT(t->ort("einfuegestrich").x, letzte.x);
  t->loslassen();
  EXPECT_EQ(folge(), "3 4 5 6 7 8 9 1 2");
  bild("raster");
  // The other marked pages come along, in their order.
  markiere({0, 2, 7});
  // The marks are on pages 3, 5 and 1. Without these, 4 6 7 8 9 2 remain; the drop lands on 7, so
  // the three go in behind it.
  t->zieheVon(mitte(2), mitte(4));
  EXPECT_EQ(folge(), "4 6 7 3 5 1 8 9 2");
  // The three pages moved as one step, so one undo brings all of them back.
  e->rueckgaengig();
  EXPECT_EQ(folge(), "3 4 5 6 7 8 9 1 2");
}

TEST_F(Seiten, FingersDragAfterALongPressAndScrollBefore) {
  oeffnen(textSeiten(40));
  const Rechteck r = t->ort("seite_1"), ziel = t->ort("seite_3");
  Zeiger z{.fenster = {r.x + 40, r.y + 90}, .taste = 1, .geraet = Geraet::finger};
  t->zeiger(0, z);
  // Time passes with the finger at rest, which turns the touch into a drag; the floating picture
  // shows it before the finger moves.
  t->zeitVor(600);
  EXPECT_TRUE(t->da("schwebebild"));
  z.fenster = {ziel.x + 40, ziel.y + 90};
  t->zeiger(1, z);
  t->zeiger(2, z);
  EXPECT_TRUE(folge().starts_with("1 3 4 2 5")) << folge();
  t->zeiger(0, z);
  // This time the finger moves at once, without a long press: that scrolls, so nothing floats and
  // the order stays.
  z.fenster.y -= 60;
  t->zeiger(1, z);
  EXPECT_FALSE(t->da("schwebebild"));
  t->zeiger(2, z);
  EXPECT_TRUE(folge().starts_with("1 3 4 2 5")) << folge();
}

TEST_F(Seiten, MarksSteerTheBar) {
  oeffnen(textSeiten(5));
  EXPECT_FALSE(t->aktiv("loeschen"));
  t->tippe("seite_0");
  t->tippe("seite_2");
  EXPECT_EQ(t->text("seiten_anzahl"), "2 markiert");
  t->tippe("rechts_drehen");
  EXPECT_EQ(e->eintrag(2)->seite->rotation(), PdfPageRotation::clockwise90);
  t->tippe("seiten_mehr");
  bild("menue");
  EXPECT_TRUE(t->aktiv("tauschen"));
  // With two marks, at index 0 and 2, swapping puts pages 3 and 1 there. Both are still marked, so
  // the deletion that follows leaves 2 4 5.
  t->tippe("tauschen");
  EXPECT_EQ(folge(), "3 2 1 4 5");
  t->tippe("loeschen");
  EXPECT_EQ(folge(), "2 4 5");
  EXPECT_EQ(meldung(), "2 Seite(n) gelöscht");
  t->tippe("meldung_aktion");
  EXPECT_EQ(folge(), "3 2 1 4 5");
  t->tippe("alle_markieren");
  t->tippe("loeschen");
  EXPECT_EQ(meldung(), "Mindestens eine Seite muss bleiben");
  // When all pages are marked, the same button clears the marks and the bar shows its hint again.
  t->tippe("alle_markieren");
  EXPECT_EQ(t->text("seiten_anzahl"), "Antippen markiert, lange drücken verschiebt");
  // An empty set makes both commands return without a word. The proof is that the older message is
  // still the one shown.
  for (const auto& befehl : {std::function([&] { b->loeschen({}); }), std::function([&] { b->duplizieren({}); })}) {
    befehl();
    EXPECT_EQ(meldung(), "Mindestens eine Seite muss bleiben") << "nothing marked, nothing said";
  }
}

TEST_F(Seiten, MarksStayOnTheirPages) {
  oeffnen(textSeiten(6));
  starten(b->leereSeite(0));
  t->ruhe();
  ASSERT_EQ(e->bearbeitung->seitenzahl(), 7);
  markiere({2, 5});  // "Seite 2" and "Seite 5"
  e->rueckgaengig();
  EXPECT_EQ(e->gewaehlteSeiten(), (SeitenWahl{1, 4}));
  // Reversing six pages sends index i to 5 - i. The marks at 1 and 4 change places, so the set
  // looks the same although page 5 now stands at index 1.
  b->umkehren({});
  EXPECT_EQ(e->gewaehlteSeiten(), (SeitenWahl{1, 4}));
  // Deletes page 5 at index 1; the marked page 2 moves up from index 4 to 3.
  e->aendern([&] { e->bearbeitung->loeschen({1}); });
  EXPECT_EQ(e->gewaehlteSeiten(), SeitenWahl{3}) << "a page that is gone has no mark";
  t->ruhe();
  t->tippe("loeschen");
  EXPECT_EQ(folge(), "6 4 3 1");

  // Marked while a long change is at work.
  const Signal<int> weiter;
  // The lambda captures nothing and takes both values as parameters: those are kept in the
  // coroutine, while captures would be gone with the temporary lambda at the end of this
  // statement.
  starten([](EditorPtr e, Signal<int> weiter) -> Aufgabe<> {
    co_await e->aendernMit([&]() -> Aufgabe<> {
      co_await weiter;
      co_await e->bearbeitung->leereSeitenEinfuegen(0);
    });
  }(e, weiter));
  // The mark is set at index 2 while the change still waits. The blank page then goes in before
  // it, and the mark has to move on to 3.
  t->tippe("seite_2");
  weiter.setzen(0);
  t->warteBis([&] { return !e->beschaeftigt(); });
  EXPECT_EQ(e->gewaehlteSeiten(), SeitenWahl{3});
}

TEST_F(Seiten, KeysScrollTheSorter) {
  oeffnen(textSeiten(60));
  const auto da = [&](int i) { return t->da("seite_" + std::to_string(i)); };
  t->taste("Ende");
  // Tiles out of view are not built, so with 60 pages da() tells how far the sorter has scrolled.
  EXPECT_TRUE(da(59) && !da(0));
  t->taste("BildAuf");
  EXPECT_FALSE(da(59));
  t->taste("Pos1");
  EXPECT_TRUE(da(0));
}

TEST_F(Seiten, UndoMeansTheLastChangeEvenWhenItIsStillOnItsWay) {
  oeffnen(textSeiten(4));
  // Starts a deletion that waits for the signal before it touches the pages.
  const auto loeschtGleich = [this](Signal<int> weiter) {
    starten(e->aendernGleich([this, weiter]() -> Aufgabe<> {
      co_await weiter;
      e->bearbeitung->loeschen({0});
    }));
  };
  const Signal<int> weiter, nochmal;
  b->umkehren({});
  loeschtGleich(weiter);
  // Undo is asked for while the deletion is still waiting. It has to take back the deletion and
  // not the reversal, so the result is 4 3 2 1, neither 3 2 1 nor 1 2 3 4.
  e->rueckgaengig();
  weiter.setzen(0);
  t->ruhe();
  EXPECT_EQ(folge(), "4 3 2 1");
  // This undo belongs to the reversal. Once another change has started it does nothing, so page 4
  // stays deleted and 3 2 1 remains.
  const auto knopf = e->rueckgaengigFuerLetzten();  // of a message about the new order
  loeschtGleich(nochmal);
  knopf();
  nochmal.setzen(0);
  t->ruhe();
  EXPECT_EQ(folge(), "3 2 1");
}

TEST_F(Seiten, ABackgroundGoesWhereItIsMeantTo) {
  oeffnen(textSeiten(3));
  // One digit for each page, the number of its additions: "011" means that the first page has
  // none.
  const auto hintergruende = [&] {
    std::string aus;
    for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) aus += std::to_string(s->zusaetze.size());
    return aus;
  };
  const auto entfernen = [&](const char* seiten) {
    ASSERT_TRUE(e->befehlen("hintergrund"));
    t->ruhe();
    t->tippe("hintergrund_seiten");
    t->tippe(seiten);
    t->tippe("hintergrund_entfernen");
  };
  e->aendern([&] { e->bearbeitung->hintergrundSetzen(0xFFFFF8E1); });
  entfernen("=Aktuelle Seite (1)");
  EXPECT_EQ(hintergruende(), "011");
  EXPECT_EQ(meldung(), "Hintergrund entfernt");
  entfernen("=Aktuelle Seite (1)");
  EXPECT_EQ(meldung(), "Kein Hintergrund zum Entfernen da");
  // In the sorter the marked page counts as the current one: a mark at index 1 makes the dialog
  // offer page 2.
  e->ansicht.modus = EditorModus::seiten;
  markiere({1});
  entfernen("=Aktuelle Seite (2)");
  EXPECT_EQ(hintergruende(), "001");
  entfernen("=Alle Seiten");
  EXPECT_EQ(hintergruende(), "000");
}

TEST_F(Seiten, DeletedCommentsOfOthersCountNoMore) {
  // Extra objects are numbered after two for each page, so with one page the first is 4 + 2 = 6,
  // the annotation that /Annots refers to.
  oeffnen(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Square /Rect [10 10 50 50] /Contents (fremd) >>"}));
  const auto suche = e->teil<SeitenSuche>();
  starten(suche->nachInhaltMarkieren("anmerkungen"));
  t->ruhe();
  EXPECT_EQ(meldung(), "1 Seite(n) markiert");
  // The comment comes from the file and was not added in the editor. Its deletion has to reach
  // both counts, that of the search and that in the page properties.
  e->aendern([&] { e->bearbeitung->kommentareLoeschen(true); });
  starten(suche->nachInhaltMarkieren("anmerkungen"));
  t->ruhe();
  EXPECT_EQ(meldung(), "Keine passenden Seiten");
  starten(b->eigenschaften(0));
  t->ruhe();
  EXPECT_TRUE(t->da("=Anmerkungen: 0"));
}

TEST_F(Seiten, UndoOfAMessageTakesBackThatChangeOnly) {
  oeffnen(textSeiten(4));
  markiere({0});
  t->tippe("loeschen");
  b->umkehren({});
  t->ruhe();
  EXPECT_EQ(folge(), "4 3 2");
  b->loeschen({0});
  t->ruhe();
  EXPECT_TRUE(t->da("meldung_aktion"));
  // After the rotation the deletion is no longer the last change, so the button of its message has
  // to disappear.
  e->aendern([&] { e->bearbeitung->drehen({0}); });
  t->ruhe();
  EXPECT_FALSE(t->da("meldung_aktion"));
  // Leaves page 2 alone; the button of this new message brings back 3 2.
  b->loeschen({0});
  t->tippe("meldung_aktion");
  EXPECT_EQ(folge(), "3 2");
}

TEST_F(Seiten, ACutPageComesBackWithItsBookmarkAndLinks) {
  oeffnen(textSeiten(4));
  // A target holds the document and the page number there, so it names the page itself, wherever
  // it comes to stand.
  const auto ziel = [&](int i) {
    return SeitenZiel{e->eintrag(i)->seite->document(), e->eintrag(i)->seite->pageNumber()};
  };
  e->bearbeitung->lesezeichenSetzen({{.titel = "Teil 1", .ziel = ziel(0)},
                                     {.titel = "Blatt 2", .tiefe = 1, .ziel = ziel(1)},
                                     {.titel = "Teil 2", .ziel = ziel(2)}});
  // The link names page 4 by its place, counted from 1. Once page 2 has been cut and put in at the
  // end, page 4 is the third, hence "seite:3" further down.
  const AnmerkungPtr link = neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{0, 0}, {9, 9}}, .text = "seite:4"});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(1, link); });
  starten(b->inAblage({1}, true));
  t->ruhe();
  EXPECT_EQ(folge(), "1 3 4");
  EXPECT_EQ(meldung(), "1 Seite(n) ausgeschnitten");
  starten(b->ausAblage(2));
  t->ruhe();
  EXPECT_EQ(folge(), "1 3 4 2");
  EXPECT_EQ(e->eintrag(3)->anmerkungen.at(0)->text, "seite:3");
  const Inhalt inhalt = abwarten(e->inhalt());
  ASSERT_EQ(inhalt.eintraege.size(), 3u);
  EXPECT_EQ(inhalt.eintraege[1].titel, "Blatt 2");
  EXPECT_EQ(inhalt.eintraege[1].seite, 3);
  EXPECT_EQ(inhalt.eintraege[1].tiefe, 1);
  // The bookmark came back with the first insertion. The copy brings no second one, so there are
  // still three entries.
  starten(b->ausAblage(0));  // a second time: a copy
  t->ruhe();
  EXPECT_EQ(folge(), "1 2 3 4 2");
  EXPECT_EQ(abwarten(e->inhalt()).eintraege.size(), 3u);
}

// Whoever quits is asked about pages that are nowhere, also when they were put in and taken back.
TEST_F(Seiten, ACutPageIsMissedUntilADocumentHasIt) {
  oeffnen(textSeiten(3));
  e->bearbeitung->alsGespeichertMerken();
  starten(b->inAblage({1}, true));
  t->ruhe();
  EXPECT_EQ(SeitenBefehle::heimatlose(), 0) << "the file still has it";
  // Saved without page 2, the file no longer holds it and no document does, so it counts as
  // homeless.
  e->bearbeitung->alsGespeichertMerken();
  EXPECT_EQ(SeitenBefehle::heimatlose(), 1);
  starten(b->ausAblage(0));
  t->ruhe();
  EXPECT_EQ(SeitenBefehle::heimatlose(), 0);
  e->bearbeitung->rueckgaengig();
  EXPECT_EQ(SeitenBefehle::heimatlose(), 1);
}

TEST_F(Seiten, ACommandFindsItsPageAgain) {
  oeffnen(textSeiten(4));
  starten(b->umbenennen(2));
  t->ruhe();
  // The page moves from index 2 to 0 while the dialog is open. The label has to follow it, and the
  // message has to name its new place.
  e->aendern([&] { e->bearbeitung->verschieben(2, 0); });
  t->schreibe("Anhang");
  t->tippe("text_ok");
  EXPECT_EQ(e->eintrag(0)->beschriftung, "Anhang");
  EXPECT_EQ(meldung(), "Seite 1 heißt jetzt „Anhang“");
  starten(b->umbenennen(0));
  t->ruhe();
  // Now the page disappears while the dialog is open: confirming must end in the message instead
  // of naming another page.
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  t->tippe("text_ok");
  EXPECT_EQ(meldung(), "Die Seiten wurden währenddessen geändert");
}

// What lies below the marks is still there: whoever gets the pages must not find it.
TEST_F(Seiten, PagesLeaveOnlyAfterTheQuestionAboutMarksForRedaction) {
  oeffnen(textSeiten(2));
  const AnmerkungPtr marke =
      neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 690}, {400, 730}}});  // over all of the text
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(0, marke); });
  // The process number keeps test runs that overlap from sharing the file.
  const std::string datei = testing::TempDir() + "auszug_" + std::to_string(getpid()) + ".pdf";
  // Each command comes with the buttons to press before it asks about the marks.
  const std::pair<const char*, std::vector<const char*>> befehle[] = {
      {"seiten_extrahieren", {}}, {"pdfa", {}}, {"pro_blatt", {"blatt_ok"}}};
  for (const auto& [befehl, davor] : befehle) {
    SCOPED_TRACE(befehl);
    ASSERT_TRUE(e->befehlen(befehl));
    t->ruhe();
    for (const char* knopf : davor) t->tippe(knopf);
    EXPECT_TRUE(t->da("=Schwärzen und exportieren"));
    t->tippe("abbrechen");
    // Cancelling must not leave the editor busy for the next command of the loop.
    EXPECT_FALSE(e->beschaeftigt());
  }
  t->dateiAntwort({datei});
  starten(b->extrahieren({0}));
  t->ruhe();
  t->tippe("schwaerzen_speichern");
  ASSERT_TRUE(t->warteBis([&] { return dateiDa(datei) && !e->beschaeftigt(); }));
  EXPECT_EQ(seitenTexte(*geoeffnet(dateiLesen(datei))), "");
  std::filesystem::remove(datei);

  // Other documents get the mark together with the page.
  e->rueckgaengig();
  ASSERT_EQ(vorgemerkteSchwaerzungen(e->bearbeitung->eintraege()).size(), 1u);
  starten(b->inAblage({0, 1}, false));
  ASSERT_TRUE(t->warteBis([&] { return !SeitenBefehle::ablageLeer(); }));
  // oeffnen() puts a new editor into e, so quelle keeps the first one until its enden() at the
  // end.
  const auto quelle = e;
  oeffnen(textSeiten(1, "Blatt"));
  starten(b->ausAblage(0));
  ASSERT_TRUE(t->warteBis([&] { return e->bearbeitung->seitenzahl() == 3; }));
  t->ruhe();
  const auto marken = vorgemerkteSchwaerzungen(e->bearbeitung->eintraege());
  ASSERT_TRUE(marken.size() == 1 && marken.contains(1));
  EXPECT_EQ(marken.at(1)[0]->punkte, marke->punkte);
  quelle->enden();
}

// There it would count a stranger of that name, or nothing.
TEST_F(Seiten, TotalsOfCopiedPagesGoOnCountingOnlyInTheirDocument) {
  const auto zahl = [](const char* name, double y, const char* wert, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name, .rechteck = {10, y, 110, y + 20}, .wert = wert, .berechnung = rechnung});
  };
  const auto quelle = geoeffnet(textSeiten(2));
  // The sum on the second page counts a field on the first, so its calculation reaches beyond the
  // page that gets copied.
  quelle->felderHinzufuegen({{0, {zahl("a", 10, "2")}}, {1, {zahl("Summe", 40, "2", Berechnung{"SUM", {"a"}})}}});
  oeffnen(abwarten(quelle->speichern()));
  // Uses b and e by reference, so the same helper serves the first editor and the one opened
  // later. The page goes in behind index 0, hence the look at index 1.
  const auto kopie = [&](int seiten) {
    starten(b->ausAblage(0));
    EXPECT_TRUE(t->warteBis([&] { return e->bearbeitung->seitenzahl() == seiten; }));
    t->ruhe();
    return e->eintrag(1)->felder.at(0);
  };
  starten(b->inAblage({1}, false));
  ASSERT_TRUE(t->warteBis([&] { return !SeitenBefehle::ablageLeer() && !e->beschaeftigt(); }));
  EXPECT_TRUE(kopie(3)->berechnung);
  const auto hier = e;
  oeffnen(textSeiten(1));
  // In the other document the calculation is dropped while the value 2 stays.
  EXPECT_FALSE(kopie(2)->berechnung);
  EXPECT_EQ(e->eintrag(1)->felder.at(0)->wert, "2");
  hier->enden();
}

// The office has a new version of the print, and fifty fields drawn on the old one.
TEST_F(Seiten, ANewPrintComesBelowTheFieldsOfAForm) {
  const auto feld = [](const char* name, double y, const char* wert, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name, .rechteck = {10, y, 110, y + 20}, .wert = wert, .berechnung = rechnung});
  };
  const auto quelle = geoeffnet(textSeiten(2));
  quelle->felderHinzufuegen({{0, {feld("Netto", 10, "2"), feld("Name", 70, "Ayşe")}},
                             {1, {feld("Summe", 40, "2", Berechnung{"SUM", {"Netto"}})}}});
  oeffnen(abwarten(quelle->speichern()));
  const std::string neu = testing::TempDir() + "neu.pdf";
  dateiSicherErsetzen(neu, textSeiten(1, "Neu"));
  t->dateiAntwort({neu});
  meldungenVon(e->bearbeitung.get());
  starten(b->ersetzen({0}));
  ASSERT_TRUE(t->warteBis([&] { return t->da("ersetzen_ok"); }));
  t->tippe("ersetzen_ok");
  ASSERT_TRUE(t->warteBis([&] { return t->da("meldung_aktion"); }));
  EXPECT_EQ(meldung(), "Seiten 1 bis 1 durch 1 Seite(n) aus neu.pdf ersetzt. Ihre Formularfelder entfallen damit (2).");
  t->tippe("meldung_aktion");
  meldungenVon(nullptr);
  // The check goes through a saved and reopened file, so it covers what is written and not just
  // what the editor holds.
  const auto b2 = geoeffnet(abwarten(e->bearbeitung->speichern()));
  EXPECT_EQ(b2->eintraege()[0]->felder.size(), 2U);
  // Setting Netto has to recalculate Summe on the second page, which shows that the fields put
  // back are still the ones its SUM refers to.
  b2->feldWerteSetzen({{"Netto", "5"}});
  EXPECT_EQ(b2->eintraege()[1]->felder.at(0)->wert, "5");
}

// Behind front matter in Roman numbers, page "2" is not the second one.
TEST_F(Seiten, TheRangeDialogNamesPagesThatHaveOtherNumbers) {
  oeffnen(textSeiten(5));
  e->aendern([&] {
    // The labels become i, ii, 1, 2, 3. The input "2-3" counts places, so it hits ii and 1, and
    // the summary names both together with their places.
    e->bearbeitung->beschriftungenSetzen(0, 1, NummernStil::roemischKlein, "");
    e->bearbeitung->beschriftungenSetzen(2, 4, NummernStil::dezimal, "");
  });
  starten(b->bereich(BereichsAktion::loeschen, 4));
  t->ruhe();
  t->tippe("bereich_eingabe");
  t->schreibe("2-3");
  EXPECT_EQ(t->text("bereich_summe"), "Betrifft 2 Seite(n): ii (2), 1 (3)");
}

TEST_F(Seiten, TheRangeDialogCountsAndRefuses) {
  oeffnen(textSeiten(5));
  starten(b->bereich(BereichsAktion::loeschen, 1));
  t->ruhe();
  EXPECT_EQ(t->text("bereich_summe"), "Betrifft 1 Seite(n)");
  t->tippe("bereich_alle");
  EXPECT_EQ(t->text("bereich_summe"), "Mindestens eine Seite muss bleiben");
  EXPECT_FALSE(t->aktiv("bereich_ok"));
  t->tippe("bereich_eingabe");
  // There is no page 9 among five, and one wrong part blocks the whole input.
  t->schreibe("2-3; 9");
  EXPECT_FALSE(t->aktiv("bereich_ok"));
  bild("bereich");
  // Takes away the 9. With 5 in its place the input reads "2-3; 5", three pages, and 1 and 4
  // remain.
  t->taste("Rück");
  t->schreibe("5");
  EXPECT_EQ(t->text("bereich_summe"), "Betrifft 3 Seite(n)");
  t->tippe("bereich_ok");
  EXPECT_EQ(folge(), "1 4");
}
