// The whole application in a real window: opening, tabs and their files, sessions, keys, quitting.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "app/arbeitsbereich.h"
#include "data/bilder/png.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/treiber.h"
#include "screens/anwendung_test.h"
#include "screens/arbeitsbereich_seite.h"
#include "screens/editor.h"
#include "screens/ostrel_app.h"
#include "screens/startseite.h"
#include "screens/zusammenfuehren_sammler.h"
#include "widgets/kern/editor_kontext.h"

using namespace ostrel;
namespace fs = std::filesystem;

namespace {

// Unusable arguments are skipped until one opens, and they are named together in one message.
// b.pdf comes after the first success: it is neither opened nor reported, and it stays out of the
// recent files.
TEST_F(Anwendung, TheFirstUsableArgumentOpens) {
  std::ofstream(ordner / "x.txt") << "x";
  starten({(ordner / "x.txt").string(), (ordner / "fehlt.pdf").string(), datei("a.pdf"), datei("b.pdf")});
  EXPECT_EQ(namen(), "a.pdf ");
  EXPECT_TRUE(t->da("=Nicht zu öffnen: x.txt, fehlt.pdf"));
  EXPECT_EQ(Einstellungen::instanz().zuletzt, std::vector<std::string>{datei("a.pdf")});
  EXPECT_FALSE(t->da("tabs_liste"));
  t->taste("Strg+W");
  EXPECT_TRUE(t->da("pdf_oeffnen"));
  EXPECT_FALSE(t->da("sitzung_wiederherstellen"));
}

// Space and Enter press whatever button has the focus. If the focus stayed outside the pages after
// opening, one of them could bring up the start page, so startSichtbar has to stay false.
TEST_F(Anwendung, KeysGoToThePagesOfWhatWasOpened) {
  starten({datei("a.pdf", 5)});
  EXPECT_TRUE(t->warteBis([&] { return a.aktiverTab() && t->da("betrachter"); }));
  t->ruhe();
  for (const char* taste : {"Leer", "Enter"}) {
    t->taste(taste);
    EXPECT_FALSE(a.startSichtbar) << taste;
  }
}

TEST_F(Anwendung, MergingAsksForPasswordsAndKeepsItsList) {
  const std::string zu = (ordner / "zu.pdf").string();
  ASSERT_EQ(std::system(("qpdf --encrypt geheim geheim 256 -- " + datei("offen.pdf") + " " + zu).c_str()) & 0xFF, 0);
  starten();
  // The answer for the file dialog has to be ready before the tap that opens the dialog.
  t->dateiAntwort({datei("a.pdf"), zu});
  t->tippe("pdfs_zusammenfuehren");
  t->tippe("jetzt_zusammenfuehren");
  EXPECT_TRUE(t->warteBis([&] { return t->da("passwort_eingabe"); }));
  EXPECT_TRUE(t->da("~zu.pdf"));
  // Cancelling the password question leads back to the list with its files intact. The second
  // attempt asks again, so the cancelled question is not remembered as an answer.
  t->taste("Escape");
  EXPECT_TRUE(t->warteBis([&] { return t->da("jetzt_zusammenfuehren"); }));
  t->tippe("jetzt_zusammenfuehren");
  EXPECT_TRUE(t->warteBis([&] { return t->da("passwort_eingabe"); }));
  t->schreibe("geheim");
  t->taste("Enter");
  EXPECT_TRUE(t->warteBis([&] { return t->da("=Trotzdem ausgeben"); })) << "the result has no password";
  t->tippe("=Trotzdem ausgeben");
  EXPECT_TRUE(t->warteBis([&] { return namen() == "Zusammengeführt.pdf "; })) << namen();
}

// Bad files drop out at two stages. The folder and the missing file are refused while collecting,
// so the button counts a.pdf, kaputt.pdf and c.pdf as 3. The damaged one is noticed only on
// merging and named then, which leaves 2 + 1 = 3 pages.
TEST_F(Anwendung, OneUnreadableFileDoesNotStopTheOthers) {
  std::ofstream(ordner / "kaputt.pdf") << "kein PDF";
  fs::create_directory(ordner / "ordner.pdf");
  const std::string kaputt = (ordner / "kaputt.pdf").string();
  starten({"--zusammenfuehren", datei("a.pdf", 2), (ordner / "ordner.pdf").string(), (ordner / "weg.pdf").string(),
           kaputt, datei("c.pdf")});
  t->zeitVor(1500);
  EXPECT_EQ(t->text("jetzt_zusammenfuehren"), "3 PDFs zusammenführen");
  EXPECT_TRUE(t->da("~weg.pdf"));
  EXPECT_TRUE(t->da("~ordner.pdf"));
  t->tippe("jetzt_zusammenfuehren");
  EXPECT_TRUE(t->warteBis([&] { return namen() == "Zusammengeführt.pdf "; })) << namen();
  EXPECT_TRUE(t->da("=Nicht zu öffnen: kaputt.pdf"));
  EXPECT_EQ(a.aktiverTab()->bearbeitung->seitenzahl(), 3);
}

TEST_F(Anwendung, OneUnreadablePictureDoesNotStopTheOthers) {
  std::ofstream(ordner / "beleg.png") << pngSchreiben(leeresBild(8, 4, 4)).text();
  std::ofstream(ordner / "kaputt.jpg") << "kein Bild";
  starten();
  // The unreadable picture comes first, so the good one gets into the document only if the work
  // goes on after a failure.
  t->dateiAntwort({(ordner / "kaputt.jpg").string(), (ordner / "beleg.png").string()});
  t->tippe("pdf_aus_bildern");
  EXPECT_TRUE(t->warteBis([&] { return namen() == "Bilder.pdf "; })) << namen();
  EXPECT_EQ(a.aktiverTab()->bearbeitung->seitenzahl(), 1);
  EXPECT_TRUE(t->da("=Nicht lesbar und deshalb nicht im PDF: kaputt.jpg"));
}

// Needs a file system that tells case apart, since Plan.pdf and plan.pdf must be two files. The
// link resolves to the first of them, so opening it brings tab 0 to the front instead of adding a
// third.
TEST_F(Anwendung, OneFileIsOneTabAndCaseTellsFilesApart) {
  starten();
  oeffnen(datei("Plan.pdf"));
  oeffnen(datei("plan.pdf"));
  fs::create_symlink(ordner / "Plan.pdf", ordner / "Verweis.pdf");
  oeffnen((ordner / "Verweis.pdf").string());
  EXPECT_EQ(namen(), "Plan.pdf plan.pdf ");
  EXPECT_EQ(a.aktiv, 0);
}

TEST_F(Anwendung, ALockedFileAsksUntilTheRightPassword) {
  const std::string offen = datei("offen.pdf"), zu = (ordner / "zu.pdf").string();
  // qpdf takes the user password first, then the owner password. With --warning-exit-0 mere
  // warnings also end with 0, so the whole status can be compared.
  ASSERT_EQ(std::system(
                ("qpdf --warning-exit-0 --encrypt geheim eigner 256 -- " + offen + " " + zu + " 2>/dev/null").c_str()),
            0);
  starten();
  oeffnen(zu);
  // The first round has an empty word: nothing was tried yet, so no error may show, and "x" is
  // typed. The second round expects the error about "x" and types "falsch". After two refusals the
  // dialog must still accept the right password.
  for (const char* falsch : {"", "falsch"}) {
    EXPECT_EQ(t->da("=Kennwort falsch"), *falsch != 0);
    bild("kennwort");
    t->tippe("passwort_eingabe");
    t->schreibe(*falsch ? falsch : "x");
    t->tippe("passwort_ok");
  }
  t->tippe("passwort_eingabe");
  t->schreibe("geheim");
  t->taste("Enter");
  EXPECT_EQ(namen(), "zu.pdf ");
  t->taste("Strg+W");
  // Closing the tab forgets the password, so the same file asks again. Giving up at that question
  // reports the wrong password and opens no tab.
  oeffnen(zu);
  t->tippe("abbrechen");
  EXPECT_EQ(t->text("meldung"), "PDF konnte nicht geöffnet werden: Das Kennwort ist falsch.");
  EXPECT_EQ(namen(), "");

  // The old window has to go before starten() builds the next one with the file as its argument.
  t.reset();
  starten({zu});  // read before there was a window that could ask
  t->tippe("passwort_eingabe");
  t->schreibe("geheim");
  t->taste("Enter");
  EXPECT_EQ(namen(), "zu.pdf ");
}

TEST_F(Anwendung, DamagedAndMissingFilesAreTold) {
  std::ofstream(ordner / "kaputt.pdf") << "kein PDF";
  starten();
  oeffnen((ordner / "kaputt.pdf").string());
  EXPECT_EQ(t->text("meldung"), "PDF konnte nicht geöffnet werden: Die Datei ist beschädigt oder kein gültiges PDF.");
  fs::remove(ordner / "kaputt.pdf");
  // A file that could not be opened still entered the recent list. Tapping it after its deletion
  // reports the loss and removes the entry.
  t->tippe("zuletzt_0");
  EXPECT_EQ(t->text("meldung"), (ordner / "kaputt.pdf").string() + " gibt es nicht mehr");
  EXPECT_FALSE(t->da("zuletzt_0"));
  EXPECT_TRUE(t->da("fehlerprotokoll"));
}

TEST_F(Anwendung, ASessionReturnsWithoutItsMissingFiles) {
  Einstellungen::instanz().sitzung = {datei("a.pdf"), (ordner / "weg.pdf").string(), datei("b.pdf")};
  starten();
  t->tippe("sitzung_wiederherstellen");
  EXPECT_EQ(namen(), "a.pdf b.pdf ");
  EXPECT_EQ(t->text("meldung"), "Nicht zu öffnen: weg.pdf");
  t->tippe("zur_startseite");
  bild("start_ueber_tabs");
  // Closing all tabs keeps them as the last session. It now counts 2 PDFs, because weg.pdf fell
  // out when the old session was restored.
  t->tippe("alle_schliessen");
  EXPECT_EQ(namen(), "");
  EXPECT_TRUE(t->da("=Letzte Sitzung wiederherstellen (2 PDFs)"));
}

// Files before the switch are left out: x.pdf is neither merged nor opened. b9.pdf is given twice
// but counted once, hence 2 PDFs.
TEST_F(Anwendung, TheMergeSwitchSortsAndMergesOnce) {
  starten({datei("x.pdf"), "--zusammenfuehren", datei("b10.pdf", 2), datei("b9.pdf", 3), datei("b9.pdf", 3)});
  EXPECT_FALSE(t->da("jetzt_zusammenfuehren"));
  // The list appears with a delay, so it is absent right after the start and present once this
  // time has passed.
  t->zeitVor(1500);
  EXPECT_EQ(t->text("jetzt_zusammenfuehren"), "2 PDFs zusammenführen");
  // Numbers in names sort by value: b9 stands above b10, although it was passed later and '1'
  // sorts before '9' as a character.
  EXPECT_LT(t->ort("=b9.pdf").y, t->ort("=b10.pdf").y);
  // One file is left, and merging needs at least two, so the button is inactive until c.pdf joins.
  // The result then has the 2 pages of b10.pdf and 1 of c.pdf, and no path until it is saved.
  t->tippe("entfernen_0");
  EXPECT_FALSE(t->aktiv("jetzt_zusammenfuehren"));
  bild("zusammenfuehren");
  t->dateiAntwort({datei("c.pdf")});
  t->tippe("weitere_pdfs");
  t->tippe("jetzt_zusammenfuehren");
  EXPECT_EQ(namen(), "Zusammengeführt.pdf ");
  EXPECT_EQ(a.dokumente.at(0)->bearbeitung->seitenzahl(), 3);
  EXPECT_FALSE(a.dokumente[0]->bearbeitung->pfad);
}

TEST_F(Anwendung, ClosingAsksOnceAboutWhatIsUnsaved) {
  starten();
  for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) oeffnen(datei(name));
  aendern(0);
  aendern(1);
  EXPECT_TRUE(t->da("=a *"));
  // Button 3 opens the tab's menu; button 2, used further down, closes the tab.
  t->tippe("tab_" + std::to_string(a.dokumente[2]->id), 3);
  t->tippe("kontext_tab_weitere");
  bild("tab_menue");
  // Closing the others from c.pdf concerns a.pdf and b.pdf, both changed. They share one question,
  // and Escape there must close neither of them.
  t->tippe("kontext_tab_andere");
  EXPECT_TRUE(t->da("=2 Dokumente wurden geändert und noch nicht gespeichert."));
  t->taste("Escape");
  EXPECT_EQ(namen(), "a.pdf b.pdf c.pdf ");
  t->tippe("tab_" + std::to_string(a.dokumente[0]->id), 2);
  EXPECT_TRUE(t->da("=a.pdf wurde geändert und noch nicht gespeichert."));
  t->taste("Tab");
  t->taste("Enter");
  EXPECT_EQ(namen(), "a.pdf b.pdf c.pdf ") << "the first step of the keys away from saving loses nothing";
  t->tippe("tab_" + std::to_string(a.dokumente[0]->id), 2);
  t->tippe("verwerfen");
  EXPECT_EQ(namen(), "b.pdf c.pdf ");
  // A tab closed by discarding can be reopened from its file. It is added at the end, not at its
  // former place.
  t->taste("Strg+Umschalt+T");
  EXPECT_EQ(namen(), "b.pdf c.pdf a.pdf ");
}

TEST_F(Anwendung, MarksForRedactionAreNotLostWithoutAWord) {
  starten();
  oeffnen(datei("a.pdf"));
  a.dokumente[0]->bearbeitung->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{100, 100}, {200, 200}}}));
  // Saving without redacting needs a second consent. The first round refuses it, and the check of
  // namen() at the top of the second round proves that the tab survived; the second round agrees
  // and the tab closes.
  for (const char* antwort : {"abbrechen", "bestaetigen_ok"}) {
    ASSERT_EQ(namen(), "a.pdf ");
    t->tippe("tab_" + std::to_string(a.dokumente[0]->id), 2);
    t->tippe("ungespeichert_speichern");
    ASSERT_TRUE(t->warteBis([&] { return t->da("ohne_schwaerzen"); }));
    t->tippe("ohne_schwaerzen");
    ASSERT_TRUE(t->warteBis([&] { return t->da("=Vorgemerkte Schwärzungen verwerfen?"); }));
    t->tippe(antwort);
  }
  EXPECT_EQ(namen(), "");
}

TEST_F(Anwendung, QuittingSavesAllOrStays) {
  starten();
  for (const char* name : {"a.pdf", "b.pdf"}) oeffnen(datei(name));
  // With nothing changed the answer is yes at once, without a question.
  EXPECT_TRUE(abwarten(OstrelApp::darfEnden()));
  aendern(0);
  aendern(1);
  const auto fragen = [&](const char* knopf) {
    std::optional<bool> antwort;
    // Qualified, because the fixture's own starten() hides the free function of the same name
    // here.
    ostrel::starten(
        [](std::optional<bool>& antwort) -> Aufgabe<> { antwort = co_await OstrelApp::darfEnden(); }(antwort));
    t->ruhe();
    EXPECT_TRUE(t->da("=Nicht gespeichert:\n• a.pdf\n• b.pdf"));
    bild("beenden");
    t->tippe(knopf);
    // If the tap did not settle the question there is no value, and that counts as a refusal to
    // quit.
    return antwort.value_or(false);
  };
  // The order matters. darfEnden() merely answers and closes nothing, so after cancelling and
  // after discarding both files are still changed and are listed again. Saving comes last because
  // it clears that state.
  EXPECT_FALSE(fragen("abbrechen"));
  EXPECT_TRUE(fragen("beenden_verwerfen"));
  EXPECT_TRUE(fragen("ungespeichert_speichern"));
  EXPECT_FALSE(a.ungespeichert());
  EXPECT_EQ(std::system(("qpdf --check " + (ordner / "a.pdf").string() + " >/dev/null 2>&1").c_str()), 0);
}

TEST_F(Anwendung, QuittingWaitsForASave) {
  starten();
  oeffnen(datei("a.pdf"));
  // Copies of the signal share one state: setting this one further down wakes the coroutine that
  // waits on its own copy.
  const Signal<int> geschrieben;
  ostrel::starten([](EditorPtr e, Signal<int> geschrieben) -> Aufgabe<> {
    // This lambda is a coroutine and reads its captures after being suspended. It is therefore a
    // named variable in the outer coroutine's frame, which lives until ausfuehren() has finished.
    const auto schreiben = [=]() -> Aufgabe<> { co_await geschrieben; };
    co_await e->ausfuehren([&] { return SpeicherVorgaenge::beobachten(schreiben()); }, true);
  }(vordererEditor(), geschrieben));
  std::optional<bool> antwort;
  ostrel::starten(
      [](std::optional<bool>& antwort) -> Aufgabe<> { antwort = co_await OstrelApp::darfEnden(); }(antwort));
  // A save in progress is not work to be given up: quitting neither asks nor answers but waits.
  // The answer comes once the signal has let the save finish.
  t->zeitVor(5000);
  EXPECT_FALSE(t->da("bestaetigen_ok")) << "nothing would be lost";
  EXPECT_FALSE(antwort);
  geschrieben.setzen(0);
  t->zeitVor(1000);
  EXPECT_EQ(antwort, true);
}

TEST_F(Anwendung, QuittingAsksAboutWorkAndEndsIt) {
  starten();
  oeffnen(datei("a.pdf"));
  bool aufgeraeumt = false;
  ostrel::starten([](EditorPtr e, bool& aufgeraeumt) -> Aufgabe<> {
    co_await e->ausfuehren(
        [&]() -> Aufgabe<> {
          const auto schritt = e->schritte();
          // The loop has no end of its own and stops when Abgebrochen is thrown inside it. The
          // exception is passed on after the note, so that ausfuehren() also learns of the
          // cancellation.
          try {
            for (int i = 1;; ++i) {
              schritt(i, 1000);
              co_await warte(100);
            }
          } catch (const Abgebrochen&) {
            aufgeraeumt = true;
            throw;
          }
        },
        true);
  }(vordererEditor(), aufgeraeumt));
  // Lives outside fragen, because after agreeing to end the work the coroutine may still wait at
  // the next question and write its answer later.
  std::optional<bool> antwort;
  const auto fragen = [&](const char* knopf) {
    antwort.reset();
    ostrel::starten(
        [](std::optional<bool>& antwort) -> Aufgabe<> { antwort = co_await OstrelApp::darfEnden(); }(antwort));
    t->zeitVor(2000);
    EXPECT_TRUE(t->da("~a.pdf\nBeim Beenden"));
    bild("beenden_arbeit");
    t->tippe(knopf);
    t->zeitVor(1000);
  };
  fragen("abbrechen");
  EXPECT_EQ(antwort, false);
  aendern(0);
  fragen("bestaetigen_ok");
  t->tippe("abbrechen");  // at the question that follows, about unsaved changes
  EXPECT_EQ(antwort, false);
  // Agreeing to end the work does not cancel it yet. The question about unsaved changes follows,
  // and a refusal there leaves the work running. It is ended only after both are answered with
  // yes.
  EXPECT_FALSE(aufgeraeumt);
  fragen("bestaetigen_ok");
  t->tippe("beenden_verwerfen");
  t->zeitVor(1000);
  EXPECT_EQ(antwort, true);
  EXPECT_TRUE(aufgeraeumt);
}

TEST_F(Anwendung, RenamingKeepsTheTabAndRefusesBadNames) {
  starten();
  oeffnen(datei("alt.pdf"));
  datei("besetzt.pdf");
  const auto umbenennen = [&](const std::string& name) {
    // A refused name leaves the dialog open, so the menu is used only when the input field is
    // gone. Strg+A then makes the new name replace what is in the field.
    if (!t->da("tab_neuer_name")) {
      t->tippe("tab_" + std::to_string(a.dokumente[0]->id), 3);
      t->tippe("kontext_tab_umbenennen");
    }
    t->taste("Strg+A");
    t->schreibe(name);
    t->taste("Enter");
  };
  umbenennen("a:b");
  EXPECT_TRUE(t->da("=Der Name enthält unerlaubte Zeichen wie / : * ? < > |"));
  bild("umbenennen");
  umbenennen("besetzt");
  EXPECT_EQ(t->text("meldung"), "Umbenennen nicht möglich: Ziel existiert bereits");
  bild("fehlermeldung");
  // The name is typed without an ending, and .pdf is kept. The stored session has to follow the
  // new path, or restoring it would look for alt.pdf.
  umbenennen("neu");
  EXPECT_EQ(namen(), "neu.pdf ");
  EXPECT_TRUE(fs::exists(ordner / "neu.pdf"));
  EXPECT_EQ(Einstellungen::instanz().sitzung, std::vector<std::string>{(ordner / "neu.pdf").string()});
}

TEST_F(Anwendung, FilesMoveAreCopiedAndGoToTheTrash) {
  starten();
  const std::string alt = datei("a.pdf", 2);
  oeffnen(alt);
  const auto befehl = [&](const char* id) {
    t->tippe("tab_" + std::to_string(a.dokumente[0]->id), 3);
    t->tippe(id);
  };
  fs::create_directory(ordner / "neu");
  t->dateiAntwort({(ordner / "neu").string()});
  befehl("kontext_tab_verschieben");
  EXPECT_EQ(t->text("meldung"), "Verschoben nach " + (ordner / "neu").string());
  EXPECT_FALSE(fs::exists(alt));

  befehl("kontext_tab_duplizieren");
  EXPECT_EQ(namen(), "a.pdf a.pdf ");
  // The duplicate has both pages but no path, so it is independent of the file that is put in the
  // trash next.
  EXPECT_FALSE(a.dokumente.at(1)->bearbeitung->pfad);
  EXPECT_EQ(a.dokumente[1]->bearbeitung->seitenzahl(), 2);

  befehl("kontext_tab_papierkorb");
  t->tippe("bestaetigen_ok");
  EXPECT_EQ(t->text("meldung"), "a.pdf liegt im Papierkorb");
  EXPECT_FALSE(fs::exists(ordner / "neu/a.pdf"));
  // Just the tab of the trashed file closes; the duplicate remains. The path is not noted among
  // the closed ones, since reopening it would find no file.
  EXPECT_EQ(a.dokumente.size(), 1u);
  EXPECT_TRUE(a.geschlossenePfade.empty());
}

TEST_F(Anwendung, ManyTabsScrollAndKeepTheActiveOneInSight) {
  starten();
  for (int i = 0; i < 9; ++i) oeffnen(datei("Ein recht langer Name " + std::to_string(i) + ".pdf"));
  // A tab counts as visible only when both of its edges lie inside the strip, with one unit of
  // tolerance for rounding.
  const auto sichtbar = [&](size_t i) {
    const Rechteck leiste = t->ort("tab_leiste"), tab = t->ort("tab_" + std::to_string(a.dokumente[i]->id));
    return tab.x >= leiste.x - 1 && tab.x + tab.b <= leiste.x + leiste.b + 1;
  };
  EXPECT_TRUE(t->da("tabs_links"));
  EXPECT_TRUE(sichtbar(8));
  // Stepping on from the last tab, number 8, wraps round to 0, and the strip has to scroll all the
  // way back with it.
  t->taste("Strg+Tab");
  EXPECT_EQ(a.aktiv, 0);
  EXPECT_TRUE(sichtbar(0));
  EXPECT_FALSE(sichtbar(8));
  // Far more than the strip can scroll, so it must stop at its end with the last tab in view.
  t->rad("tab_leiste", 0, 5000);
  EXPECT_TRUE(sichtbar(8));
  t->tippe("tabs_liste");
  t->tippe("=Ein recht langer Name 4");
  EXPECT_EQ(a.aktiv, 4);
}

TEST(Tastenbefehle, ReachTheEditor) {
  // Records the calls as text: a command by its id, a gesture by its number, a shift as "dx,dy".
  // The callbacks return true, which reports the key as used.
  std::string rufe;
  EditorAktionen e;
  e.befehlen = [&](std::string_view id) { return rufe += id, true; };
  e.geste = [&](Geste g) { return rufe += std::to_string(int(g)), true; };
  e.schieben = [&](double dx, double dy) {
    return rufe += std::to_string(int(dx)) + "," + std::to_string(int(dy)), true;
  };
  struct Fall {
    Taste taste;
    bool imText;
    const char* ruf;
  };
  using namespace mod;
  // An empty last field means that the key must be refused and call nothing. While text is being
  // typed, arrows, Strg+Z and Strg+V stay with the field, but Strg+S still saves. Code 47 appears
  // with 'm' and with 's' and gives two commands, so the typed character decides. '&' has no
  // command of its own, so its place, code 10, counts as the 1 key.
  const Fall faelle[] = {
      {{.wert = '8', .mods = strg}, false, "kommentare_zeigen"},
      {{.wert = '(', .mods = strg | umschalt, .code = 17}, false, "kommentare_verbergen"},
      {{.wert = 'e', .mods = strg}, false, "exklusiv"},
      {{.wert = 'e', .mods = strg | umschalt}, false, "seiten_extrahieren"},
      {{.wert = 'c', .mods = strg | umschalt}, false, "kalibrieren"},
      {{.wert = taste::rechts, .mods = umschalt}, false, "10,0"},
      {{.wert = taste::oben}, false, "0,1"},
      {{.wert = taste::oben}, true, ""},
      {{.wert = 'z', .mods = strg}, false, "rueckgaengig"},
      {{.wert = 'z', .mods = strg}, true, ""},
      {{.wert = '1', .mods = strg}, false, "zoom_echt"},
      {{.wert = 'v', .mods = strg}, false, "2"},
      {{.wert = 'v', .mods = strg}, true, ""},
      {{.wert = 's', .mods = strg}, true, "speichern"},
      // What a key types comes before its place: French, Dvorak.
      {{.wert = 'm', .mods = strg, .code = 47}, false, "kommentarliste"},
      {{.wert = 's', .mods = strg, .code = 47}, false, "speichern"},
      {{.wert = '-', .mods = strg, .code = 48}, false, "zoom_kleiner"},
      {{.wert = '&', .mods = strg, .code = 10}, false, "zoom_echt"},
      {{.wert = '1', .mods = strg | umschalt, .code = 10}, false, "zoom_echt"},
      {{.wert = 'q', .mods = strg}, false, ""},
  };
  for (const Fall& f : faelle) {
    rufe.clear();
    EXPECT_EQ(editorTaste(f.taste, e, f.imText), *f.ruf != 0) << f.ruf;
    EXPECT_EQ(rufe, f.ruf);
  }
}

// Case is ignored and runs of digits compare by value, so 2 comes before 10. At equal value fewer
// leading zeros come first: x1 before x01. The long numbers exceed 64 bits and differ in the last
// digit, so converting them to integers would not do. A space sorts before a dot, which puts
// "bericht 2.pdf" ahead of "bericht.pdf".
TEST(Sammler, SortsAsPeopleExpect) {
  EXPECT_LT(natuerlichVergleichen("seite2.pdf", "Seite10.pdf"), 0);
  EXPECT_LT(natuerlichVergleichen("x1.pdf", "x01.pdf"), 0);
  EXPECT_LT(natuerlichVergleichen("a99999999999999999999998", "a99999999999999999999999"), 0);
  EXPECT_LT(natuerlichVergleichen("bericht 2.pdf", "bericht.pdf"), 0);
  EXPECT_EQ(natuerlichVergleichen("A000", "a000"), 0);
}

}  // namespace
