// The files of open documents, while other programs replace them or take them away, and the questions about documents:
// who asks shows its tab and names it.
#include "app/offene_dateien.h"

#include "app/datei_dialoge.h"
#include "screens/anwendung_test.h"
#include "screens/editor.h"
#include "widgets/kern/editor_kontext.h"

using namespace ostrel;
namespace fs = std::filesystem;

namespace {

// The numbers 0, 1 and 2 show up in the traces of failing tests.
enum class Lage { wieGespeichert, ersetzt, weg };

struct OffeneDateien : Anwendung {
  // `a.pdf` with two pages is open, then this happens to the file: another program's has five.
  std::string oeffnenUnd(Lage lage, bool geaendert) {
    // Tabs left by the pass before are marked as saved and removed, so that each pass begins with
    // one tab.
    while (!a.dokumente.empty()) {
      a.dokumente[0]->bearbeitung->alsGespeichertMerken();
      a.entfernen(a.dokumente[0]);
      t->ruhe();
    }
    const std::string pfad = datei("a.pdf", 2);
    oeffnen(pfad);
    if (geaendert) {
      // Deletes the second page, so an edited document has one page. With two in the untouched
      // file and five in the foreign one, a page count tells which version a test is looking at.
      vordererEditor()->aendern([&] { a.dokumente[0]->bearbeitung->loeschen({1}); });
      t->ruhe();
    }
    // Happens after the edit, so the tab still holds what it read before.
    if (lage == Lage::ersetzt) datei("a.pdf", 5);
    if (lage == Lage::weg) fs::remove(pfad);
    return pfad;
  }
  int seiten(const Bytes& pdf) const { return abwarten(PdfBearbeitung::oeffnen(pdf, "x.pdf"))->seitenzahl(); }
  void tabBefehl(const char* id, size_t i = 0) {
    t->tippe("tab_" + std::to_string(a.dokumente[i]->id), 3);
    t->tippe(id);
    t->ruhe();
  }
  // Asks whether the app may end, without waiting here: the questions have to be answered by the
  // test while the task runs.
  void schliessen() {
    antwort.reset();
    ostrel::starten(
        [](std::optional<bool>& antwort) -> Aufgabe<> { antwort = co_await OstrelApp::darfEnden(); }(antwort));
    t->ruhe();
  }
  // Empty as long as a question is still open.
  std::optional<bool> antwort;
};

TEST_F(OffeneDateien, AreWhatTheirTabsShow) {
  starten();
  for (const Lage lage : {Lage::wieGespeichert, Lage::ersetzt, Lage::weg})
    for (const bool geaendert : {false, true}) {
      SCOPED_TRACE(std::to_string(int(lage)) + (geaendert ? " changed" : ""));
      const std::string pfad = oeffnenUnd(lage, geaendert);
      // Five is never right here: what the tab shows counts, not what another program wrote.
      const int gezeigt = geaendert ? 1 : 2;
      // Asked by path, and still answered from the tab, even when the file is gone.
      EXPECT_EQ(seiten(abwarten(dateiInhaltLesen(pfad)).daten), gezeigt) << "merged, inserted, compared …";
      EXPECT_EQ(seiten(abwarten(jetzigeDatei(a.dokumente[0]->bearbeitung))), gezeigt) << "signed";
      EXPECT_NE(seiten(abwarten(gespeicherteDatei(a.dokumente[0]->bearbeitung))), 5) << "its signatures checked";
      tabBefehl("kontext_tab_duplizieren");
      ASSERT_EQ(a.dokumente.size(), 2u);
      EXPECT_EQ(a.dokumente[1]->bearbeitung->seitenzahl(), gezeigt);
      // An untouched document whose file was replaced or removed also gives an unsaved copy,
      // because its two pages are in no file any more.
      EXPECT_EQ(a.dokumente[1]->bearbeitung->ungespeichert(), geaendert || lage != Lage::wieGespeichert)
          << "what is in no file is asked about";
    }
}

TEST_F(OffeneDateien, AreSavedBeforeTheyGoElsewhere) {
  starten();
  fs::create_directory(ordner / "neu");
  for (const bool bewegt : {false, true})
    for (const bool geaendert : {false, true}) {
      SCOPED_TRACE(bewegt ? "moved" : "copied");
      const std::string alt = oeffnenUnd(Lage::wieGespeichert, geaendert);
      const std::string pfad = bewegt ? (ordner / "neu" / "a.pdf").string() : alt;
      if (bewegt) {
        // The pass before has left its file there.
        fs::remove(pfad);
        // Queued before the command, which asks for the folder at once.
        t->dateiAntwort({(ordner / "neu").string()});
      }
      tabBefehl(bewegt ? "kontext_tab_verschieben" : "kontext_tab_datei_kopieren");
      // Only a document with changes brings up the question.
      ASSERT_EQ(t->da("ungespeichert_speichern"), geaendert);
      if (geaendert) t->tippe("ungespeichert_speichern");
      t->ruhe();
      EXPECT_TRUE(t->da(bewegt ? "~Verschoben nach" : "=Datei in die Zwischenablage kopiert"));
      // One page in the file proves that the edit was saved before the file was moved or copied.
      EXPECT_EQ(seiten(dateiLesen(pfad)), geaendert ? 1 : 2);
      // Otherwise the next pass could find this message and take it for its own.
      t->zeitVor(20'000);  // the message goes
    }
}

TEST_F(OffeneDateien, AskBeforeTheyReplaceWhatOthersPutThere) {
  starten();
  for (const bool umbenannt : {false, true})
    for (const Lage lage : {Lage::wieGespeichert, Lage::ersetzt, Lage::weg}) {
      // A file that is gone cannot be renamed.
      if (umbenannt && lage == Lage::weg) continue;
      SCOPED_TRACE(std::to_string(int(lage)) + (umbenannt ? " renamed" : ""));
      fs::remove(ordner / "neu.pdf");
      // Always with a change, so that there is something to save.
      oeffnenUnd(lage, true);
      if (umbenannt) {
        tabBefehl("kontext_tab_umbenennen");
        t->taste("Strg+A");
        t->schreibe("neu");
        t->taste("Enter");
        t->ruhe();
        EXPECT_EQ(namen(), "neu.pdf ");
        // The new name takes the place of the old one in the list, rather than joining it.
        EXPECT_EQ(Einstellungen::instanz().zuletzt, std::vector<std::string>{(ordner / "neu.pdf").string()});
      }
      t->taste("Strg+S");
      t->ruhe();
      // Holds after renaming too: the new name must not make the app forget that the content is
      // foreign.
      EXPECT_EQ(t->da("=Datei ersetzen?"), lage == Lage::ersetzt);
      EXPECT_EQ(t->da("=Datei nicht mehr da"), lage == Lage::weg);
      // Cancelling has to leave the changes unsaved; the untouched file is written without any
      // question.
      if (lage != Lage::wieGespeichert) t->tippe("abbrechen");
      EXPECT_EQ(a.ungespeichert(), lage != Lage::wieGespeichert);
    }
}

TEST_F(OffeneDateien, ShowTheNewPagesWhenTheyAreOpenedAgain) {
  starten();
  // Without changes of its own the tab is replaced by the five pages, and there is still just one
  // tab.
  oeffnen(oeffnenUnd(Lage::ersetzt, false));
  ASSERT_EQ(namen(), "a.pdf ");
  EXPECT_EQ(a.dokumente[0]->bearbeitung->seitenzahl(), 5);
  // With changes the tab keeps its single page, and a message says why.
  oeffnen(oeffnenUnd(Lage::ersetzt, true));
  ASSERT_EQ(namen(), "a.pdf ");
  EXPECT_EQ(a.dokumente[0]->bearbeitung->seitenzahl(), 1);
  EXPECT_TRUE(t->da("~ungespeicherten Änderungen"));
}

TEST_F(OffeneDateien, StayWhenTheFileIsHalfWritten) {
  starten();
  const std::string pfad = oeffnenUnd(Lage::wieGespeichert, false);
  // Opening the stream empties the file, so just the header is left; the temporary is closed at
  // the end of the line.
  std::ofstream(pfad) << "%PDF-1.4";
  oeffnen(pfad);
  // The new version could not be read, so the old tab must still be there.
  EXPECT_EQ(a.dokumente.at(0)->bearbeitung->seitenzahl(), 2);
  EXPECT_TRUE(t->da("~PDF konnte nicht geöffnet werden")) << t->text("meldung");
}

TEST_F(OffeneDateien, AreNotReplacedByExportsOfTheirOwnOrOfOthers) {
  starten();
  const std::string eigene = datei("a.pdf", 2), andere = datei("b.pdf", 2), frei = (ordner / "frei.pdf").string();
  oeffnen(andere);
  oeffnen(eigene);
  // Both targets are open in tabs, one in front and one behind.
  for (const std::string& ziel : {eigene, andere}) {
    t->dateiAntwort({ziel});
    // A value that is no result: only a call that has ended with nothing makes the check below
    // pass, not one that still hangs.
    std::optional<std::string> pfad = "?";
    ostrel::starten([](std::optional<std::string>& pfad) -> Aufgabe<> {
      pfad = co_await pdfSpeichern(Bytes("kein PDF"), "Auszug.pdf");
    }(pfad));
    t->ruhe();
    t->tippe("=Ersetzen");
    t->ruhe();
    EXPECT_FALSE(pfad) << ziel;
    // The bytes offered are just eight, so a larger file shows that the PDF was not overwritten,
    // although replacing it was confirmed.
    EXPECT_GT(fs::file_size(ziel), 100u);
  }
  // The counter-check: the same bytes go to a path that no tab has open.
  t->dateiAntwort({frei});
  EXPECT_EQ(abwarten(pdfSpeichern(Bytes("kein PDF"), "Auszug.pdf")), frei);
}

// What asks, and what its dialog shows.
TEST_F(OffeneDateien, QuestionsShowTheirDocumentAndCancellingEndsTheRound) {
  // `vorher` brings the first document into the state that makes saving ask, and `titel` is the
  // heading expected then.
  struct Fall {
    const char* was;
    std::function<void(PdfBearbeitung&)> vorher;
    const char* titel;
  };
  const std::vector<Fall> faelle{
      {"required field",
       [](PdfBearbeitung& b) {
         b.feldHinzufuegen(0, neuesFeld({.name = "Ort", .rechteck = {10, 10, 100, 30}, .pflicht = true}));
       },
       "=Pflichtfelder leer"},
      {"marks",
       [](PdfBearbeitung& b) {
         b.anmerkungHinzufuegen(0,
                                neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{100, 100}, {200, 200}}}));
       },
       "=Schwärzungen vorgemerkt"},
      {"replaced", [&](PdfBearbeitung& b) { b.metadaten["Title"] = "neu", datei("a.pdf", 5); }, "=Datei ersetzen?"},
      {"gone", [&](PdfBearbeitung& b) { b.metadaten["Title"] = "neu", fs::remove(*b.pfad); }, "=Datei nicht mehr da"},
      {"read-only",
       [](PdfBearbeitung& b) { b.metadaten["Title"] = "neu", fs::permissions(*b.pfad, fs::perms::owner_read); },
       "=Datei ist schreibgeschützt"}};
  for (const Fall& f : faelle) {
    SCOPED_TRACE(f.was);
    // The app of the case before ends first, then its files go, so no tab or file carries over.
    t.reset();
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) fs::remove(ordner / name);
    starten();
    // `b.pdf` is opened last and is in front, so the question about `a.pdf` has to fetch its tab.
    for (const char* name : {"a.pdf", "c.pdf", "b.pdf"}) oeffnen(datei(name, 2));
    const std::string davor(dateiLesen((ordner / "c.pdf").string()).text());
    f.vorher(*a.dokumente[0]->bearbeitung);
    // The second tab is `c.pdf`. It has changes too and would be next, which is how the test sees
    // whether cancelling ends the round.
    aendern(1);
    schliessen();
    t->tippe("ungespeichert_speichern");
    ASSERT_TRUE(t->warteBis([&] { return t->da(f.titel); }));
    EXPECT_EQ(a.aktiverTab()->bearbeitung->name, "a.pdf");
    EXPECT_TRUE(t->da("~a.pdf")) << "its name";
    t->tippe("abbrechen");
    ASSERT_TRUE(t->warteBis([&] { return antwort.has_value(); })) << "no further question";
    EXPECT_FALSE(*antwort);
    // The file is the same as before, so nothing was saved after the cancelling.
    EXPECT_EQ(dateiLesen((ordner / "c.pdf").string()).text(), davor);
  }
}

TEST_F(OffeneDateien, NewDocumentsAreShownWhileTheirNameIsAsked) {
  starten();
  for (const char* name : {"rot.pdf", "blau.pdf"}) {
    // One page and two pages, to tell later which document went into which file.
    oeffnen(datei(name, a.dokumente.empty() ? 1 : 2));
    // Without a path it is like a new document, and saving must ask for a name.
    a.dokumente.back()->bearbeitung->pfad.reset();
    aendern(a.dokumente.size() - 1);
  }
  // The answers are used in order: the first tab becomes `eins.pdf`, the second `zwei.pdf`.
  t->dateiAntwort({(ordner / "eins.pdf").string()});
  t->dateiAntwort({(ordner / "zwei.pdf").string()});
  std::vector<int> vorn;
  // Notes which tab is in front at each change, since at the end it can no longer be seen. The
  // subscription has to live until the check.
  const Abo abo = a.hoeren([&] { vorn.push_back(a.aktiv); });
  schliessen();
  t->tippe("ungespeichert_speichern");
  ASSERT_TRUE(t->warteBis([&] { return antwort.has_value(); }));
  EXPECT_TRUE(*antwort);
  EXPECT_EQ(seiten(dateiLesen((ordner / "eins.pdf").string())), 1);
  EXPECT_EQ(seiten(dateiLesen((ordner / "zwei.pdf").string())), 2);
  EXPECT_NE(std::ranges::find(vorn, 0), vorn.end()) << "the first was brought to the front";
}

TEST_F(OffeneDateien, MessagesWithAButtonBelongToTheirTab) {
  starten();
  for (const char* name : {"a.pdf", "b.pdf"}) oeffnen(datei(name, 3));
  const EditorPtr b = vordererEditor();
  b->aendern([&] { b->bearbeitung->loeschen({0}); });
  // Two of three pages are left, and the button can bring the third back.
  b->meldung("Gelöscht", {.rueckgaengig = b->rueckgaengigFuerLetzten()});
  t->ruhe();
  EXPECT_TRUE(t->da("meldung_aktion"));
  t->taste("Strg+Tab");
  EXPECT_FALSE(t->da("meldung_aktion"));
  // The document is behind now, so its message needs the name in front.
  b->meldung("Gespeichert");
  t->ruhe();
  EXPECT_TRUE(t->da("=b.pdf: Gespeichert")) << "told at once, with its name";
  t->taste("Strg+Tab");
  t->tippe("meldung_aktion");
  // The button came back with its tab, although another message was shown in between, and it still
  // undoes the deletion.
  EXPECT_EQ(b->bearbeitung->seitenzahl(), 3);
}

}  // namespace
