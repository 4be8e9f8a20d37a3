// The document on its way to other programs, with the questions that come before.
#include "widgets/ausgabe/export_befehle.h"

#include <filesystem>

#include "app/arbeitsbereich.h"
#include "data/export/mail_senden.h"
#include "data/export/office_paket.h"
#include "grund/datei.h"
#include "widgets/anmerkungsebene/ebene_test.h"

namespace ostrel {
namespace {

// Gives a test one document with the annotation, save and export parts, plus a folder of its own.
// A test lays down the answer of the file dialog, sends a command, answers the questions by
// tapping, waits with fertig() and then looks at the files or the message.
struct Exporte : AufSeiten {
  // The process number is in the name so that test processes running side by side do not delete
  // each other's files.
  const std::string ordner = testing::TempDir() + "exporte_" + std::to_string(getpid());

  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    std::filesystem::create_directories(ordner);
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<SpeicherBefehle>(e),
            std::make_shared<ExportBefehle>(e)};
  }
  // mailProgramm is global and holds lambdas that refer to locals of a test. Left set, it would
  // let a later test write into variables that are gone.
  void TearDown() override {
    AufSeiten::TearDown();
    std::filesystem::remove_all(ordner);
    mailProgramm = nullptr;
  }
  // The ASSERT ends this helper and not the test that called it, so a test goes on after a timeout
  // here and fails once more at its own checks.
  void fertig() {
    ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
    t->ruhe();
  }
};

}  // namespace

TEST_F(Exporte, OfficeAndText) {
  // The value is set in the open document and not saved, so finding it in an export further down
  // proves that the edited state was written and not the file as it was opened.
  e->aendern([&] {
    e->bearbeitung->feldHinzufuegen(
        0, neuesFeld({.name = "f", .typ = FeldTyp::text, .rechteck = {100, 100, 300, 120}, .wert = "Ausgefüllt"}));
  });
  const std::pair<const char*, const char*> arten[] = {
      {"word", "docx"}, {"excel", "xlsx"}, {"powerpoint", "pptx"}, {"text_export", "txt"}};
  for (const auto& [befehl, endung] : arten) {
    const std::string datei = ordner + "/b." + endung;
    // The answer has to be there before the command runs, because the command asks for its file on
    // the way.
    t->dateiAntwort({datei});
    ASSERT_TRUE(e->befehlen(befehl)) << befehl;
    fertig();
    EXPECT_TRUE(dateiDa(datei)) << befehl << ": " << t->text("meldung_text");
  }
  // Each page of the text starts with a line of its own and a blank line, and the value of the
  // field is in the text as well.
  EXPECT_TRUE(std::string(dateiLesen(ordner + "/b.txt").text()).starts_with("--- Seite 1 ---\n\nErste Zeile"));
  EXPECT_NE(dateiLesen(ordner + "/b.txt").text().find("Ausgefüllt"), std::string_view::npos);
  // A docx is a ZIP archive with its body text in word/document.xml, so the value is looked for in
  // that entry.
  const Bytes word = zipLesen(dateiLesen(ordner + "/b.docx"), "word/document.xml", 1 << 20, true);
  EXPECT_NE(word.text().find("Ausgefüllt"), std::string_view::npos);
}

TEST_F(Exporte, MarksForRedactionAskFirst) {
  // The mark spans 190 by 40 units over text of page 1 that pages 2 and 3 repeat, which brings up
  // the second question below.
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{110, 580}, {300, 540}}}));
  });
  std::vector<std::string> gesendet;
  // Notes the paths and reports success without opening anything. An empty list therefore means
  // that no mail was begun.
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = pfade;
    co_return MailErgebnis::geoeffnet;
  };
  // First round: giving up at the question must leave nothing sent.
  e->befehlen("mail");
  t->ruhe();
  EXPECT_TRUE(t->da("=Schwärzen und senden"));
  t->tippe("abbrechen");
  EXPECT_TRUE(gesendet.empty());
  // Second round: the redaction is agreed to, but the same words remain on two other pages, so a
  // further question has to hold the mail back until it is answered.
  e->befehlen("mail");
  t->ruhe();
  t->tippe("schwaerzen_speichern");
  ASSERT_TRUE(t->warteBis([&] { return t->da("~Derselbe Text ist noch zu lesen: Seite 2, 3"); }));
  EXPECT_TRUE(gesendet.empty()) << "nobody can take a mail back";
  t->tippe("reste_trotzdem");
  ASSERT_TRUE(t->warteBis([&] { return !gesendet.empty(); }));
  EXPECT_TRUE(gesendet[0].ends_with("/blaetter.pdf"));
  fertig();
  // The mark is gone from the open document too, so this answer carries out the redaction there
  // and not just in the mailed file.
  EXPECT_TRUE(e->eintrag(0)->anmerkungen.empty());
  // The mailed file has a folder of its own, and TearDown clears no other than ordner.
  std::filesystem::remove_all(std::filesystem::path(gesendet[0]).parent_path());
}

TEST_F(Exporte, CommentsBecomePartOfACopy) {
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{100, 300}}, .text = "Eingebrannt"}));
  });
  const std::string datei = ordner + "/flach.pdf";
  t->dateiAntwort({datei});
  ASSERT_TRUE(e->befehlen("abflachen"));
  t->ruhe();
  t->tippe("abflachen_ok");
  fertig();
  // The written file is opened afresh: its count of comments is 0 because the text now belongs to
  // the page, while the open document still counts 1.
  const auto flach = abwarten(PdfBearbeitung::oeffnen(dateiLesen(datei), "flach.pdf"));
  EXPECT_EQ(flach->eintraege()[0]->kommentare(), 0);
  EXPECT_EQ(e->eintrag(0)->kommentare(), 1) << "the document itself stays as it is";
}

TEST_F(Exporte, CopiesForOthersNameTheFilesInThem) {
  e->aendern([&] {
    // The attachment shows on no page, so the message is the place where people learn that it goes
    // along.
    e->bearbeitung->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{"loesung.txt", Bytes("42")}));
  });
  t->dateiAntwort({ordner + "/flach.pdf"});
  ASSERT_TRUE(e->befehlen("abflachen"));
  t->ruhe();
  t->tippe("abflachen_ok");
  fertig();
  EXPECT_TRUE(t->da("~Dateianhänge sind dabei: loesung.txt"));
  std::string gesendet;
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = pfade.at(0);
    co_return MailErgebnis::geoeffnet;
  };
  // A note's text is not printed on the page either. From here on the message has to count the
  // comment as well as name the attachment.
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{100, 300}}, .text = "Bis 31.000"}));
  });
  e->befehlen("mail");
  // The order is fixed: first where it went, then the number of comments, then the attachments on
  // a line of their own.
  EXPECT_TRUE(t->warteBis([&] {
    return t->da("~Mailprogramm. Texte in 1 Kommentar(en) sind dabei\nDateianhänge sind dabei: loesung.txt");
  })) << t->text("meldung_text");
  std::filesystem::remove_all(std::filesystem::path(gesendet).parent_path());

  // Parts go into a folder, so the dialog is answered with one and the message names it in place
  // of a file.
  t->dateiAntwort({ordner});
  e->befehlen("teilen");
  t->ruhe();
  t->tippe("teilen_ok");
  EXPECT_TRUE(t->warteBis([&] { return t->da("~" + ordner + ". Texte in 1 Kommentar(en) sind dabei"); }))
      << t->text("meldung_text");
}

TEST_F(Exporte, CommentsThatAreSwitchedOffAreAskedAbout) {
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{100, 300}}, .text = "Intern"}));
  });
  // Here true means hidden, as the question about hidden comments below shows.
  e->kommentareSetzen(true);
  for (const bool mit : {false, true}) {
    const std::string datei = ordner + (mit ? "/mit.txt" : "/ohne.txt");
    t->dateiAntwort({datei});
    ASSERT_TRUE(e->befehlen("text_export"));
    ASSERT_TRUE(t->warteBis([&] { return t->da("=Kommentare sind ausgeblendet"); }));
    t->tippe(mit ? "sicht_mit" : "sicht_ohne");
    fertig();
    // Comparing with mit checks both ways: the text must be missing from ohne.txt and present in
    // mit.txt.
    EXPECT_EQ(dateiLesen(datei).text().find("Intern") != std::string_view::npos, mit);
  }
  std::vector<std::string> gesendet;  // a document that is sent keeps them
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = pfade;
    co_return MailErgebnis::geoeffnet;
  };
  e->befehlen("mail");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Kommentare sind ausgeblendet"); }));
  t->tippe("abbrechen");
  EXPECT_TRUE(gesendet.empty());
  e->befehlen("mail");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Kommentare sind ausgeblendet"); }));
  t->tippe("=Trotzdem senden");
  ASSERT_TRUE(t->warteBis([&] { return !gesendet.empty(); }));
  fertig();
  std::filesystem::remove_all(std::filesystem::path(gesendet[0]).parent_path());
}

// The other documents are in tabs that nobody looks at.
TEST_F(Exporte, AllThatGoOutTogetherAreLookedAt) {
  // The fixture looks after e alone, so the second document gets its parts here and is ended by
  // hand at the bottom.
  const auto zweiter =
      std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(blaetter(), "akte.pdf")), nullptr);
  zweiter->beginnen({std::make_shared<AnmerkungsTeil>(zweiter), std::make_shared<SpeicherBefehle>(zweiter),
                     std::make_shared<ExportBefehle>(zweiter)},
                    [] {});
  zweiter->aendern([&] {
    zweiter->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{100, 300}}, .text = "Intern"}));
  });
  // The work area is one for the whole program. It is emptied at the end so that later tests do
  // not find these two documents in it.
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  a.dokumente = {std::make_shared<const OffenesDokument>(OffenesDokument{1, e->bearbeitung, {}}),
                 std::make_shared<const OffenesDokument>(OffenesDokument{2, zweiter->bearbeitung, {}})};
  std::vector<std::string> gesendet;
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = pfade;
    co_return MailErgebnis::geoeffnet;
  };
  // The comments are hidden in the second document while the command comes from the first, so the
  // question must name akte.pdf for people to know which one is meant.
  zweiter->ansicht.kommentareAus = true;
  e->befehlen("mail_alle");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Kommentare sind ausgeblendet"); }));
  EXPECT_TRUE(t->da("=akte.pdf"));
  t->tippe("abbrechen");
  EXPECT_TRUE(gesendet.empty());

  zweiter->ansicht.kommentareAus = false;
  // An opaque black box looks like a redaction but leaves the words below it in the file. The
  // message must say so with the name of the document and the page.
  zweiter->aendern([&] {
    zweiter->bearbeitung->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::rechteck,
                                                                 .punkte = {{110, 580}, {400, 540}},
                                                                 .farbe = 0xFF000000,
                                                                 .gefuellt = true}));
  });
  e->befehlen("mail_alle");
  ASSERT_TRUE(t->warteBis([&] { return gesendet.size() == 2; }));
  fertig();
  EXPECT_TRUE(t->da("~akte.pdf: Seite 1: Was dort überdeckt ist, lässt sich noch lesen")) << t->text("meldung_text");
  std::filesystem::remove_all(std::filesystem::path(gesendet[0]).parent_path());
  a.dokumente.clear();
  zweiter->enden();
}

TEST_F(Exporte, EscapeEndsLongWork) {
  // Three steps of 50 ms each. After 60 ms the second is running; escape comes then, and at 100 ms
  // the count goes to 2 and the third step is where the work ends, so the count does not reach 3.
  int begonnen = 0;
  const auto arbeit = [&]() -> Aufgabe<> {
    const auto schritt = e->schritte();
    for (; begonnen < 3; ++begonnen) {
      schritt(begonnen + 1, 3);
      co_await warte(50);
    }
  };
  // The context and the work are handed over as parameters because a coroutine keeps those in its
  // frame, while captures would go with the temporary lambda.
  starten([](EditorPtr e, std::function<Aufgabe<>()> arbeit) -> Aufgabe<> { co_await e->ausfuehren(arbeit, true); }(
                                                                 e, arbeit));
  t->zeitVor(60);
  EXPECT_EQ(t->text("meldung_text"), "Seite 2 von 3 …");
  EXPECT_TRUE(e->geste(Geste::abbrechen));
  t->zeitVor(60);
  fertig();
  EXPECT_EQ(begonnen, 2);
  EXPECT_EQ(t->text("meldung_text"), "Abgebrochen");
  EXPECT_FALSE(e->geste(Geste::abbrechen)) << "nothing is left to end";
}

// Work on the document itself is in vain then; files are still written, and say when they are there.
TEST_F(Exporte, LongWorkAfterItsTabWasClosed) {
  // The flag goes to ausfuehren as its last argument: with true the work runs through all 3 steps
  // after the tab is closed, with false it ends at 2.
  for (const bool liest : {true, false}) {
    int begonnen = 0;
    // The counter is taken by reference and lives in the loop body, so the coroutine has to be
    // over before the round ends; fertig() waits for that.
    starten([](EditorPtr e, int& begonnen, bool liest) -> Aufgabe<> {
      co_await e->ausfuehren(
          [&]() -> Aufgabe<> {
            auto schritt = e->schritte();
            for (; begonnen < 3; ++begonnen) {
              schritt(begonnen + 1, 3);
              co_await warte(50);
            }
            schritt = nullptr;
            e->meldung("Geschrieben");
          },
          liest);
    }(e, begonnen, liest));
    t->zeitVor(60);
    EXPECT_TRUE(t->da("=Seite 2 von 3 …"));
    // The tab closes in the middle of the second step. Twice 60 ms more make 180 ms, beyond the
    // 150 ms that all three steps need.
    e->enden();
    t->zeitVor(60);
    t->zeitVor(60);
    fertig();
    EXPECT_EQ(begonnen, liest ? 3 : 2);
    EXPECT_FALSE(t->da("~von 3"));
    EXPECT_EQ(t->da("=Geschrieben"), liest);
    // The context was ended above, so the next round needs a newly opened document.
    oeffnen(blaetter());
  }
}

TEST_F(Exporte, PartsAndPicturesGoIntoAFolder) {
  t->dateiAntwort({ordner});
  e->befehlen("bilder");
  t->ruhe();
  t->tippe("bilder_ok");
  fertig();
  EXPECT_TRUE(dateiDa(ordner + "/blaetter_S03.png")) << t->text("meldung_text");
  t->dateiAntwort({ordner});
  e->befehlen("teilen");
  t->ruhe();
  t->tippe("teilen_je");
  // Replaces the number in the field by 2 pages a part. Three pages then give S1-2 and a shorter
  // last part S3.
  t->taste("Strg+A");
  t->schreibe("2");
  t->tippe("teilen_ok");
  fertig();
  EXPECT_TRUE(dateiDa(ordner + "/blaetter_S1-2.pdf")) << t->text("meldung_text");
  EXPECT_TRUE(dateiDa(ordner + "/blaetter_S3.pdf"));
}

}  // namespace ostrel
