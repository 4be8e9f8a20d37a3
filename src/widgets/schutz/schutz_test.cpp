// Redaction, clean-up and passwords as a person does them; other programs judge the saved files.
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "app/arbeitsbereich.h"
#include "betrachter/textsuche.h"
#include "data/bilder/barcode_bild.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/export/mail_senden.h"
#include "data/export/office_paket.h"
#include "data/export/seiten_texte.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/datei.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/ausgabe/export_befehle.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/fruehere_texte.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/kern/officetext.h"
#include "widgets/schutz/pruef_befehle.h"
#include "widgets/schutz/schwaerz_befehle.h"
#include "widgets/schutz/stapel_dialog.h"

namespace ostrel {
namespace {

// The tests look for exactly this spelling, blanks included, in texts and in raw files.
constexpr const char *IBAN_1 = "DE89 3704 0044 0532 0130 00", *IBAN_2 = "DE02 1203 0000 0000 2020 51",
                     *KARTE = "4111 1111 1111 1111";

// Two accounts and a card in the page's own text, the same again inside of a form object, and a photo.
Bytes kontoauszug() {
  const auto zeilen = [](int y) {
    return "BT /F1 12 Tf 72 " + std::to_string(y) + " Td 20 TL (Von " + IBAN_1 + " an " + IBAN_2 + ") Tj T* (Karte " +
           KARTE + " Nachbar) Tj ET";
  };
  return testPdf({{zeilen(700) + " /Form Do q 200 0 0 50 100 100 cm /Foto Do Q",
                   "/MediaBox [0 0 612 792] /Resources << /Font << /F1 3 0 R >> /XObject << "
                   "/Form 6 0 R /Foto 9 0 R >> >>"}},
                 {strom(zeilen(400),
                        "/Type /XObject /Subtype /Form /BBox [0 0 612 792] /Resources << /Font << /F1 3 0 "
                        "R >> >>"),
                  "<< /Type /Outlines /First 8 0 R /Last 8 0 R /Count 1 >>",
                  std::string("<< /Title (Konto ") + IBAN_1 + ") /Parent 7 0 R /Dest [4 0 R /Fit] >>",
                  strom("GEHEIMESFOTO",
                        "/Type /XObject /Subtype /Image /Width 12 /Height 1 /ColorSpace /DeviceGray "
                        "/BitsPerComponent 8")},
                 "/Outlines 7 0 R");
}

// Runs a command line tool and returns all that it prints. Error output is merged in, so a failed
// expectation also shows what the tool complained about.
std::string ausgabe(const std::string& befehl) {
  FILE* rohr = popen((befehl + " 2>&1").c_str(), "r");
  std::string aus;
  char stueck[4096];
  while (const size_t n = fread(stueck, 1, sizeof stueck, rohr)) aus.append(stueck, n);
  pclose(rohr);
  return aus;
}

// An editor with the parts that redact, check, save and export, and a folder of its own for the
// files. The helpers press the same commands and buttons as a user and wait until the editor has
// come to rest.
struct Schutz : AufSeiten {
  // The process id keeps test runs at the same time out of each other's folder.
  const std::string ordner = testing::TempDir() + "schutz_" + std::to_string(getpid()), datei = ordner + "/neu.pdf";

  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    std::filesystem::create_directories(ordner);
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<SpeicherBefehle>(e),
            std::make_shared<ExportBefehle>(e),  std::make_shared<SchwaerzBefehle>(e),
            std::make_shared<PruefBefehle>(e),   std::make_shared<FruehereTexte>(e)};
  }
  // The editor goes first, then the folder that its files lie in. mailProgramm is shared by all
  // tests and has to be given back, since one of them replaces it.
  void TearDown() override {
    AufSeiten::TearDown();
    std::filesystem::remove_all(ordner);
    mailProgramm = nullptr;
  }
  // Being no longer busy is not enough: the window has to settle as well before its texts can be
  // read.
  void fertig() {
    ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
    t->ruhe();
  }
  void befehl(const char* id) {
    ASSERT_TRUE(e->befehlen(id)) << id;
    fertig();
  }
  void speichern() {
    // The answer is laid ready before the command, which asks for the file while it runs.
    t->dateiAntwort({datei});
    e->befehlen("speichern_unter");
    fertig();
    ASSERT_TRUE(dateiDa(datei)) << t->text("meldung_text");
  }
  // Marks what the patterns find and starts to save. Saving first asks about marks that are not
  // applied yet, applies them, and then asks about repetitions elsewhere. The question is left
  // open here, for the tests answer it differently.
  void bisZurFrageNachResten() {
    befehl("muster_schwaerzen");
    t->tippe("muster_ok");
    fertig();
    ASSERT_TRUE(e->befehlen("speichern_unter"));
    ASSERT_TRUE(t->warteBis([&] { return t->da("schwaerzen_speichern"); }));
    t->tippe("schwaerzen_speichern");
    ASSERT_TRUE(t->warteBis([&] { return t->da("reste_trotzdem"); }));
  }
  // Counts the marks on the first page only.
  size_t marken() const {
    return size_t(std::ranges::count(e->eintrag(0)->anmerkungen, AnmerkungsArt::schwaerzung, &Anmerkung::art));
  }
};

TEST(Officetext, ReadsWhatAttachedFilesSay) {
  // Builds a small Word package around one paragraph. The second argument adds another part to it;
  // the markup inside of that would read "Huber" if it were taken for text.
  const auto word = [](const std::string& absatz, const std::string& weiteres = "") {
    OfficePaket p;
    p.beziehungen("_rels/.rels", {{"r1", "officeDocument", "word/document.xml"}});
    p.xml("word/document.xml", "<w:document xmlns:w=\"w\"><w:p w:rsidR=\"03414711\">" + absatz + "</w:p></w:document>");
    if (!weiteres.empty()) {
      p.beziehungen("word/_rels/document.xml.rels", {{"r1", "image", weiteres}});
      p.dazu(weiteres, std::string("<w:t>Huber</w:t>"));
    }
    return p.packen();
  };
  // The name is divided into two runs with different formatting and must still come out as one
  // word. The digits in the paragraph's attribute must not turn up in the text.
  const Anhangstext geteilt = officetext(word("<w:r><w:t>Karl Ober</w:t></w:r><w:r><w:b/><w:t>huber</w:t></w:r>"));
  EXPECT_TRUE(geteilt.ganz);
  EXPECT_NE(geteilt.text.find("Karl Oberhuber\n"), std::string::npos) << geteilt.text;
  EXPECT_EQ(geteilt.text.find("0341"), std::string::npos) << "a mark of the version is no telephone";
  // A picture cannot be read, so the package is no longer reported as read completely.
  EXPECT_FALSE(officetext(word("<w:r><w:t>Foto</w:t></w:r>", "bild.png")).ganz);
  // Two letters are the start of a package, but not one: this must throw instead of passing as an
  // empty text.
  EXPECT_ANY_THROW(officetext(std::string("PK")));
}

TEST(Decke, SignsGoWithTheirAmounts) {
  const auto b =
      abwarten(PdfBearbeitung::oeffnen(testPdf({{"BT /F1 12 Tf 50 700 Td (Rabatt 15  % bar) Tj ET",
                                                 "/MediaBox [0 0 600 800] /Resources << /Font << /F1 3 0 R >> >>"}}),
                                       "a.pdf"));
  // White and filled, so it hides what lies under it from x 90 to 122. The percent sign is set off
  // from its number by two blanks and must still vanish with it, while the word behind stays.
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::rechteck,
                                            .punkte = {{90, 715}, {122, 695}},
                                            .farbe = 0xFFFFFFFF,
                                            .breite = 1,
                                            .gefuellt = true}));
  const std::string text = abwarten(seitenTexte(abwarten(fuerTextExport(b)))).at(0);
  EXPECT_EQ(text.find('%'), std::string::npos) << text;
  EXPECT_NE(text.find("bar"), std::string::npos) << text;
}

}  // namespace

TEST_F(Schutz, TheSameTextElsewhereIsTold) {
  const auto blatt = [](const std::string& text) { return Testseite{"BT /F1 12 Tf 72 700 Td (" + text + ") Tj ET"}; };
  std::string code;
  // Draws the QR code as rectangles in the page's content. Bars are measured downwards, PDF
  // upwards, so y is subtracted from 400 and the height made negative. The height is the only
  // negative number, which is why it is the one followed by the operator: a bar 0, 0, 4, 4 becomes
  // "300 400 4 -4 re", apart from the decimals.
  for (const Balken& k : codeBalken("Fritz", "qr", 120, 120))
    for (const double zahl : {300 + k.x, 400 - k.y, k.b, -k.h})
      code += std::to_string(zahl) + (zahl < 0 ? " re " : " ");
  Testseite mitCode = blatt("Fritz");
  mitCode.inhalt += " " + code + "f";
  oeffnen(testPdf({blatt("Quastenberg"), blatt("Konto"), blatt("Anlage zu QUASTENBERG"), mitCode}));
  // Redacts the line on one page and returns what the user is told about other places.
  const auto schwaerzen = [&](int seite, double rechts) {
    e->aendern([&] {
      e->bearbeitung->anmerkungHinzufuegen(
          seite, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 690}, {rechts, 715}}}));
    });
    befehl("schwaerzen");
    t->tippe("schwaerzen_ok");
    fertig();
    return t->text("meldung_text");
  };
  // Page 3 has the same name in capitals, which has to be found regardless of case.
  EXPECT_TRUE(schwaerzen(0, 200).ends_with(": Seite 3"));
  // The first page was redacted already, so nothing is left to tell about.
  EXPECT_TRUE(schwaerzen(2, 300).ends_with("geschwärzt"));
  // The name stands in no other text now. The picture of a code is reported as a possibility only.
  EXPECT_TRUE(schwaerzen(3, 300).ends_with("QR- oder Barcode kann den Text noch enthalten: Seite 4"));
}

// One area covers a heading and its text: the bookmark and the table of contents tell the heading.
TEST_F(Schutz, HeadingsOfRedactedPassagesAreLookedForElsewhere) {
  // The first page is the table of contents, the second has the passage. With two pages the extra
  // objects start at 8, and object 6 is the second page, where the bookmark leads.
  const std::string titel = "4. Angebot an die Gegenseite ab Mai";
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (" + titel + "  2) Tj ET"},
                   {"BT /F1 12 Tf 72 700 Td 15 TL (" + titel + ") Tj T* (Wir sind mit weniger zufrieden.) Tj ET"}},
                  {"<< /Type /Outlines /First 9 0 R /Last 9 0 R /Count 1 >>",
                   "<< /Title (" + titel + ") /Parent 8 0 R /Dest [6 0 R /Fit] >>"},
                  "/Outlines 8 0 R"));
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        1, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 670}, {400, 715}}}));
  });
  befehl("schwaerzen");
  t->tippe("schwaerzen_ok");
  ASSERT_TRUE(t->warteBis([&] { return t->da("bereinigen_ok"); }));
  EXPECT_TRUE(t->text("meldung_text").ends_with("noch zu lesen: Seite 1")) << t->text("meldung_text");
  EXPECT_TRUE(t->text("bereinigen_hinweis").ends_with("Lesezeichen „" + titel + "“"));
  // Page index 0 alone leaves the bookmark behind, and with it the heading; page index 1 is where
  // it leads.
  for (const int seite : {0, 1})  // only one of them takes the bookmark along
    EXPECT_EQ(abwarten(geschwaerztesGehtMit(e, {seite})).empty(), seite == 0) << seite;
  t->tippe("bereinigen_ok");
  fertig();
  speichern();
  // qpdf puts "u:" before text strings in its JSON. The heading that still stands on the first
  // page lies in a content stream and is not counted, so the 0 is about the bookmark.
  EXPECT_EQ(ausgabe("qpdf --json " + datei + " | grep -c 'u:" + titel + "'"), "0\n");
}

// Who closes the clean-up at once is told again with the file that goes out.
TEST_F(Schutz, SavesAndMailsTellWhereRedactedTextIsLeft) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Quastenberg) Tj ET"}}));
  e->aendern([&] {
    // The title is the only other place that has the name.
    e->bearbeitung->metadaten["Title"] = "Akte Quastenberg";
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 690}, {200, 715}}}));
  });
  befehl("schwaerzen");
  t->tippe("schwaerzen_ok");
  ASSERT_TRUE(t->warteBis([&] { return t->da("bereinigen_ok"); }));
  // The clean-up is closed without cleaning, so the title keeps the name and both ways out have to
  // warn.
  t->tippe("abbrechen");
  fertig();
  // Stands in for the mail program and reports success, so nothing is opened on the machine that
  // runs the tests.
  mailProgramm = [](auto&&...) -> Aufgabe<MailErgebnis> { co_return MailErgebnis::geoeffnet; };
  for (const bool mail : {true, false}) {
    mail ? befehl("mail") : speichern();
    EXPECT_TRUE(t->text("meldung_text").ends_with("Geschwärzter Text steht noch in: Dokumenteigenschaften"))
        << t->text("meldung_text");
  }
  ASSERT_TRUE(e->befehlen("bereinigen"));
  ASSERT_TRUE(t->warteBis([&] { return t->da("bereinigen_ok"); }));
  t->tippe("bereinigen_ok");
  fertig();
  // After the clean-up the message must end with the file name: no warning is left over.
  befehl("speichern");
  EXPECT_EQ(t->text("meldung_text"), "Gespeichert: neu.pdf");
}

// Each name is hyphenated at the end of a line, and its second half also occurs as a word of its
// own nearby.
TEST_F(Schutz, SyllablesOfRedactedNamesAreNoNames) {
  struct Fall {
    std::string name, zeile, naechste;
  };
  for (const Fall& f : std::initializer_list<Fall>{{"Breitenbach", "Frau Breiten-", "bach geht an den bach"},
                                                   {"Hohenwaldeck", "Frau Hohen-", "waldeck wohnt Hohen Waldeck 3"},
                                                   {"Meier-Schulz", "Frau Meier-", "Schulz kennt Herrn Schulz"}}) {
    oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td 16 TL (" + f.zeile + ") Tj T* (" + f.naechste + ") Tj ET"}}));
    befehl("muster_schwaerzen");
    t->tippe("muster_begriff");
    t->schreibe(f.name);
    t->tippe("muster_ok");
    fertig();
    // One mark for each half of the divided name. The separate "bach" or "Schulz" gets none.
    EXPECT_EQ(marken(), 2u) << f.name;
    befehl("schwaerzen");
    t->tippe("schwaerzen_ok");
    fertig();
    // The halves must not be looked for by themselves: a remark about "bach" still being readable
    // would be wrong.
    EXPECT_TRUE(t->text("meldung_text").ends_with("geschwärzt")) << t->text("meldung_text");
  }
}

// A misspelled name stays readable, however many numbers were found.
// The last digits of a telephone stand in many numbers.
TEST_F(Schutz, TheRestOfABrokenNumberIsNoSecret) {
  // The telephone number goes on in the next line with 1234, and these digits also begin
  // 12345678950.
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td 16 TL (Kennung 12345678950, Telefon +49 176 5550) Tj T* (1234.) Tj ET"}}));
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  ASSERT_EQ(marken(), 2u);
  befehl("schwaerzen");
  t->tippe("schwaerzen_ok");
  fertig();
  // Compared as a whole, because a remark about the remaining 1234 would come behind this
  // sentence.
  EXPECT_EQ(t->text("meldung_text"), "2 Bereich(e) auf 1 Seite(n) geschwärzt");
}

TEST_F(Schutz, HitsOfPatternsAreNoneOfTheTerm) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td 16 TL (Frau Breitenbach, Tel. 0341 5550123) Tj ET"}}));
  // True when the message says that the typed term was not found, whatever the patterns have found
  // besides.
  const auto gemeldet = [&](const char* begriff) {
    befehl("muster_schwaerzen");
    t->tippe("muster_begriff");
    t->schreibe(begriff);
    t->tippe("muster_ok");
    fertig();
    return t->text("meldung_text").find("Keine Treffer") != std::string::npos;
  };
  // The telephone number gives a hit, but that must not hide that the name itself has none.
  EXPECT_TRUE(gemeldet("Quastenberg"));
  EXPECT_FALSE(gemeldet("Breitenbach"));
  e->bearbeitung->metadaten["Title"] = "Akte Quastenberg";
  // Now the name stands in the title only. That is no hit on a page, and yet "nothing found" would
  // be wrong, so the place is named instead.
  EXPECT_FALSE(gemeldet("Quastenberg"));
  EXPECT_NE(t->text("meldung_text").find("aber in: Dokumenteigenschaften"), std::string::npos);
  befehl("bereinigen");
  EXPECT_NE(t->text("bereinigen_hinweis").find("Dokumenteigenschaften"), std::string::npos);
  t->tippe("abbrechen");
  fertig();
}

// Another program has replaced a name, and saved that behind the old file.
TEST_F(Schutz, EarlierStatesAreNotSearchedAndThatIsTold) {
  const auto gemeldet = [&] {
    befehl("muster_schwaerzen");
    t->tippe("muster_begriff");
    t->schreibe("Quastenberg");
    t->tippe("muster_ok");
    fertig();
    return t->text("meldung_text");
  };
  // Used as the earlier state. The other document shows the same page without that past, and for
  // it the plain message has to come.
  const Bytes alt = testPdf({{"BT /F1 12 Tf 72 700 Td (Frau Quastenberg) Tj ET"}});
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Frau Q.) Tj ET"}}));
  EXPECT_EQ(gemeldet(), "Keine Treffer gefunden");
  PdfRoh neu(alt);
  // Object 5 is the content of the first page. nachtragen puts the new content behind the old
  // bytes, so the page no longer shows the name while the file still has it.
  neu.setzen(5, PdfWert::strom(PdfWert::dict(), Bytes("BT /F1 12 Tf 72 700 Td (Frau Q.) Tj ET")));
  oeffnen(neu.nachtragen());
  EXPECT_NE(gemeldet().find("Frühere Stände"), std::string::npos);
}

TEST_F(Schutz, PatternsAreRedactedForGood) {
  oeffnen(kontoauszug());
  befehl("schwaerzen");
  EXPECT_NE(t->text("meldung_text").find("Nichts vorgemerkt"), std::string::npos);
  befehl("muster_schwaerzen");
  bild("muster");
  // Cards are not chosen at first, so they have to be switched on, and again when the dialog is
  // opened anew further down.
  t->tippe("muster_kreditkarte");
  t->tippe("muster_ok");
  fertig();
  // Two accounts and a card, on the page and in the form: 3 times 2.
  EXPECT_EQ(marken(), 6u) << t->text("meldung_text");
  e->rueckgaengig();
  EXPECT_EQ(marken(), 0u) << "one step";
  e->wiederholen();
  befehl("muster_schwaerzen");
  t->tippe("muster_kreditkarte");
  t->tippe("muster_ok");
  fertig();
  EXPECT_EQ(marken(), 6u) << "not marked twice";
  e->aendern([&] {
    // The photo fills 100 to 300 across and 100 to 150 upwards; the area is 5 points larger on
    // each side and covers it completely.
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{95, 155}, {305, 95}}}));
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{20, 20}}, .text = std::string("Konto ") + IBAN_1}));
  });

  befehl("schwaerzen");
  bild("schwaerzen");
  t->tippe("schwaerzen_ok");
  fertig();
  EXPECT_EQ(marken(), 0u);
  // The bookmark and a note repeat an account: the clean-up says so, and has chosen them.
  ASSERT_TRUE(t->da("bereinigen_ok"));
  EXPECT_NE(t->text("bereinigen_hinweis").find(IBAN_1), std::string::npos);
  EXPECT_NE(t->text("bereinigen_hinweis").find("Kommentare (Seite 1)"), std::string::npos);
  bild("bereinigen");
  t->tippe("bereinigen_ok");
  fertig();
  speichern();
  bild("geschwaerzt");

  // pdftotext tells what can be read on the page. qpdf unpacks streams and object streams, so a
  // plain search in the raw text also reaches bookmarks, comments and the form.
  const std::string text = ausgabe("pdftotext -layout '" + datei + "' -"),
                    roh = ausgabe("qpdf --qdf --object-streams=disable '" + datei + "' -");
  for (const char* weg : {IBAN_1, IBAN_2, KARTE}) {
    EXPECT_EQ(text.find(weg), std::string::npos) << text;
    EXPECT_EQ(roh.find(weg), std::string::npos);
  }
  // Not even one group of the account may be left over.
  EXPECT_EQ(text.find("3704"), std::string::npos);
  EXPECT_EQ(roh.find("GEHEIM"), std::string::npos) << "the photo's samples";
  // First and last place differ, so the word beside the card has survived both on the page and in
  // the form.
  EXPECT_NE(text.find("Nachbar"), text.rfind("Nachbar")) << text;
  EXPECT_NE(text.find("Von"), std::string::npos);
}

TEST_F(Schutz, ACleanUpThatWasPutOffKnowsWhatWasRedacted) {
  oeffnen(kontoauszug());
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  befehl("schwaerzen");
  t->tippe("schwaerzen_ok");
  fertig();
  // Reads the hint, if there is one, and closes the clean-up without cleaning. Each call leaves
  // everything as it was for the next.
  const auto hinweis = [&] {
    const std::string aus = t->da("bereinigen_hinweis") ? t->text("bereinigen_hinweis") : "";
    t->tippe("abbrechen");
    fertig();
    return aus;
  };
  // Applying the marks opens the clean-up by itself, and its hint names the account in the
  // bookmark.
  EXPECT_NE(hinweis().find(IBAN_1), std::string::npos);
  befehl("bereinigen");
  EXPECT_NE(hinweis().find(IBAN_1), std::string::npos) << "again";
  // Takes the redaction back. What was redacted has to follow undo and redo, or the hint would
  // speak of a text that is readable on the page anyway.
  e->rueckgaengig();
  befehl("bereinigen");
  EXPECT_EQ(hinweis(), "") << "it stands on the page again";
  e->wiederholen();
  befehl("bereinigen");
  EXPECT_NE(hinweis().find(IBAN_1), std::string::npos);
}

// The pages call her by her office; the address behind that has her name.
TEST_F(Schutz, WhatStandsOnlyBesideThePagesIsFoundAndCleaned) {
  const std::string seite = "/MediaBox [0 0 612 792] /Annots [<< /Type /Annot /Subtype /Link /Rect [72 690 200 715] ";
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Die Leitung) Tj ET",
                    seite + "/A << /S /URI /URI (mailto:quastenberg@example.org) >> >>]"}}));
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  // The page has no hit at all, so the message is the one place where the user learns of the
  // address.
  EXPECT_NE(t->text("meldung_text").find("Linkadressen (Seite 1)"), std::string::npos) << t->text("meldung_text");
  befehl("bereinigen");
  // Already chosen although nothing was redacted on a page: finding it beside the pages is enough.
  EXPECT_TRUE(t->gewaehlt("bereinigen_geschwaerztes"));
  t->tippe("bereinigen_ok");
  fertig();
  speichern();
  // Compared as a whole: a clean file is saved without any further remark.
  EXPECT_EQ(t->text("meldung_text"), "Gespeichert: neu.pdf");
  EXPECT_EQ(ausgabe("qpdf --qdf '" + datei + "' -").find("quastenberg"), std::string::npos);
}

TEST_F(Schutz, SavingAsksAboutWhatStillRepeatsRedactedText) {
  oeffnen(kontoauszug());
  bisZurFrageNachResten();
  bild("reste");
  t->tippe("reste_bereinigen");
  ASSERT_TRUE(t->warteBis([&] { return t->da("bereinigen_ok"); }));
  // Laid ready before the clean-up is confirmed, since saving goes on from there and asks for the
  // file without a second command.
  t->dateiAntwort({datei});
  t->tippe("bereinigen_ok");
  EXPECT_TRUE(t->warteBis([&] { return dateiDa(datei); })) << "it goes on";
  fertig();
  EXPECT_EQ(ausgabe("qpdf --qdf '" + datei + "' -").find(IBAN_1), std::string::npos);
}

TEST_F(Schutz, SavingAsksAboutDescriptionsToo) {
  const std::string mail = "ada@example.org", zeile = "BT /F1 12 Tf 72 700 Td (An " + mail + ") Tj ET";
  // The second page shows only "Zwei", but the description of its content repeats the address that
  // is redacted on the first.
  oeffnen(testPdf({{zeile}, {"/Span << /Alt (Foto: " + mail + ") >> BDC BT /F1 12 Tf 72 700 Td (Zwei) Tj ET EMC"}}));
  bisZurFrageNachResten();
  // Escape gives up saving altogether, so there must be no file afterwards.
  t->taste("Escape");
  fertig();
  EXPECT_FALSE(dateiDa(datei));
}

// Notes that are merely hidden go out with a file that is saved for others.
TEST_F(Schutz, SavingACopyTellsWhatTheWindowHides) {
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{100, 100}}, .text = "intern"}));
  });
  speichern();
  // The number of comments is told even though the file is the user's own first copy.
  EXPECT_EQ(t->text("meldung_text"), "Gespeichert: neu.pdf. Texte in 1 Kommentar(en) sind dabei") << "as in bundles";
  t->dateiAntwort({ordner + "/gegner.pdf"});
  befehl("speichern_unter");
  EXPECT_EQ(t->text("meldung_text"), "Gespeichert: gegner.pdf. Texte in 1 Kommentar(en) sind dabei");
  // Hiding comments changes the view, not the document, hence neu instead of aendern. They go out
  // with the file all the same, and the message has to say so.
  e->neu([&] { e->ansicht.kommentareAus = true; });
  t->dateiAntwort({ordner + "/amt.pdf"});
  befehl("speichern_unter");
  EXPECT_NE(t->text("meldung_text").find("Wer die Datei bekommt, sieht, was ausgeblendet ist."), std::string::npos)
      << t->text("meldung_text");
}

// A form is filled in for the next person as soon as that of the first is saved.
TEST_F(Schutz, CommentsThatNameTheOneBeforeAreTold) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Name:) Tj ET"}}));
  // The name is typed as a text on the page, not into a field. The note names the same person in
  // other words.
  const AnmerkungPtr name =
      neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{120, 710}}, .breite = 2, .text = "Yilmaz, Deniz"});
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(0, name);
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{300, 500}}, .text = "Frau Yilmaz war nervös"}));
  });
  const auto meldungNach = [&](const char* ziel) {
    t->dateiAntwort({ordner + ziel});
    befehl("speichern_unter");
    return t->text("meldung_text");
  };
  // The form still belongs to the person that the note is about, so there is nothing to tell.
  EXPECT_EQ(meldungNach("/yilmaz.pdf").find("zu lesen"), std::string::npos);
  // Fetched from the page instead of using the one added above, because the replacement names the
  // annotation that stands there now.
  const AnmerkungPtr alt = e->eintrag(0)->anmerkungen[0];
  e->aendern([&] {
    e->bearbeitung->anmerkungenErsetzen(0, {{alt, alt->kopie([](AnmerkungsDaten& k) { k.text = "Krause, Tim"; })}});
  });
  // The text now names somebody else, and the note still names the person before.
  EXPECT_TRUE(meldungNach("/krause.pdf").ends_with("noch zu lesen in: Kommentare (Seite 1)"));
}

// One area covers a whole letterhead: the name in it still is one.
TEST_F(Schutz, NamesAboveAnAddressAreLookedForElsewhere) {
  // The lines stand at 700, 685 and 670, all inside the area from 660 to 715. The name comes once
  // more 200 points below the last, at 470, and stays readable there.
  oeffnen(
      testPdf({{"BT /F1 12 Tf 72 700 Td 15 TL (Familie von Thalhausen) Tj T* (Gut Rodeneck 3, 37081 Himmelsthur) Tj "
                "T* (Tel. 0551 5550171) Tj 0 -200 Td (Familie von Thalhausen) Tj ET"}}));
  // The author's name is given in a shortened form, with only the surname in common.
  e->bearbeitung->metadaten["Author"] = "C. v. Thalhausen";
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 660}, {400, 715}}}));
  });
  ASSERT_TRUE(e->befehlen("speichern_unter"));
  ASSERT_TRUE(t->warteBis([&] { return t->da("schwaerzen_speichern"); }));
  t->tippe("schwaerzen_speichern");
  EXPECT_TRUE(t->warteBis([&] { return t->da("reste_trotzdem"); }));
  EXPECT_TRUE(t->text("meldung_text").ends_with("noch zu lesen: Seite 1")) << t->text("meldung_text");
  // Leaves the question without saving, so the editor is at rest when the test ends.
  t->taste("Escape");
  fertig();
}

// What they show stands neither on the page nor in their value.
TEST_F(Schutz, PicturesOfSignaturesAreSearched) {
  // The signature's field has no text of its own; the address stands in its appearance, object 7,
  // and is divided into two pieces there.
  oeffnen(
      testPdf({{"BT /F1 12 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (s) /F 4 /P 4 0 R /Rect [100 100 300 140] /AP << /N 7 0 R "
               ">> /V << /Type /Sig /Filter /X /Contents <00> /ByteRange [0 1 2 3] >> >>",
               strom("BT /F1 12 Tf 5 20 Td (Signiert von: ada@) Tj (example.org) Tj ET",
                     "/Type /XObject /Subtype /Form /BBox [0 0 200 40] /Resources << /Font << /F1 3 0 R >> >>")},
              "/AcroForm << /Fields [6 0 R] /SigFlags 3 >>"));
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  const std::vector<PdfRechteck> flaechen = schwaerzFlaechen(*e->eintrag(0));
  ASSERT_EQ(flaechen.size(), 1u);
  // The whole field is covered and not just the address, as it is one picture.
  EXPECT_TRUE(flaechen[0].ungefaehr({100, 100, 300, 140}, 1));
}

TEST_F(Schutz, PatternsAreFoundInAllThatFieldsSay) {
  const std::string mail = "ada@example.org";
  e->aendern([&] {
    // The address is once a value, once one of the choices and once the label of a button. The
    // field with nothing but "Ada" must stay out, which makes 3 of 4.
    e->bearbeitung->felderHinzufuegen(
        {{0,
          {neuesFeld({.name = "wert", .rechteck = {100, 100, 300, 120}, .wert = mail}),
           neuesFeld(
               {.name = "liste", .typ = FeldTyp::liste, .rechteck = {100, 130, 300, 150}, .optionen = {"a", mail}}),
           neuesFeld({.name = "knopf",
                      .typ = FeldTyp::schaltflaeche,
                      .rechteck = {100, 160, 300, 180},
                      .beschriftung = "An " + mail}),
           neuesFeld({.name = "ohne", .rechteck = {100, 190, 300, 210}, .wert = "Ada"})}}});
  });
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  EXPECT_EQ(marken(), 3u) << t->text("meldung_text");
}

// What a closed menu offers and a reset would bring back is no part of the page: the clean-up takes it.
TEST_F(Schutz, FieldsThatDoNotShowANameStay) {
  const auto feld = [](const std::string& angaben) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /DA (/Helv 10 Tf 0 g) " + angaben + " >>";
  };
  oeffnen(
      testPdf({{"BT /F1 12 Tf 72 700 Td (Frau Quastenberg) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R]"}},
              {feld("/FT /Ch /Ff 131072 /T (wer) /V (Fritz) /Opt [(Fritz) (Frau Quastenberg)] /Rect [72 500 200 520]"),
               feld("/FT /Tx /T (an) /V (Meier) /DV (Quastenberg) /Rect [72 450 200 470]")},
              "/AcroForm << /Fields [6 0 R 7 0 R] >>"));
  befehl("muster_schwaerzen");
  t->tippe("muster_begriff");
  t->schreibe("Quastenberg");
  t->tippe("muster_ok");
  fertig();
  // Only the line on the page is marked. Marking the fields would remove values that are nobody's
  // secret.
  EXPECT_EQ(marken(), 1u);
  EXPECT_NE(t->text("meldung_text").find("Formularfeldern"), std::string::npos) << t->text("meldung_text");
  befehl("schwaerzen");
  t->tippe("schwaerzen_ok");
  fertig();
  // The clean-up has already chosen these texts because they repeat what was redacted.
  EXPECT_TRUE(t->gewaehlt("bereinigen_feldtext_0"));
  bild("feldtexte");
  t->tippe("bereinigen_ok");
  fertig();
  speichern();
  const std::string roh = ausgabe("qpdf --qdf --object-streams=disable '" + datei + "' -");
  EXPECT_EQ(roh.find("Quastenberg"), std::string::npos);
  // The values that the fields show have to survive the clean-up of what they merely offered.
  for (const char* bleibt : {"/V (Fritz)", "/V (Meier)"}) EXPECT_NE(roh.find(bleibt), std::string::npos) << bleibt;
}

TEST_F(Schutz, TheSavedFormSaysWhoseWordsItKeeps) {
  oeffnen(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (an) /V (Ada) /DV (Ada) /Rect [72 450 200 470] >>"},
                  "/AcroForm << /Fields [6 0 R] >>"));
  // The first save gives the document its file, so that the plain save below can write without
  // asking.
  speichern();
  const auto gesagt = [&] {
    befehl("speichern");
    return t->text("meldung_text").find("„Ada“") != std::string::npos;
  };
  // The field still shows "Ada" itself, so its default tells nothing new.
  EXPECT_FALSE(gesagt());
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"an", "Eva"}}); });
  // The value is "Eva" now, but a reset of the form would bring "Ada" back.
  EXPECT_TRUE(gesagt());
  EXPECT_FALSE(gesagt()) << "once is enough";
}

TEST_F(Schutz, OtherAccentsAreToldFromFieldsToo) {
  e->aendern([&] {
    e->bearbeitung->felderHinzufuegen({{0,
                                        {neuesFeld({.name = "a", .rechteck = {100, 100, 300, 120}, .wert = "João"}),
                                         neuesFeld({.name = "b", .rechteck = {100, 130, 300, 150}, .wert = "Joao"})}}});
  });
  befehl("muster_schwaerzen");
  t->tippe("muster_begriff");
  t->schreibe("João");
  t->tippe("muster_ok");
  fertig();
  // Only the spelling with the accent is marked; the one without may be another person, so it is
  // told and left to the user.
  EXPECT_EQ(marken(), 1u);
  // The first letter is left off, so that the search fits at the start of a sentence and within
  // it.
  EXPECT_NE(t->text("meldung_text").find("hnlich geschrieben"), std::string::npos) << t->text("meldung_text");
}

// Asked of its tab, the file would be the very same document.
TEST_F(Schutz, ADocumentIsComparedWithItsOwnFileAsItWasSaved) {
  speichern();
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  // Registers the document as an open tab, for only then could the comparison pick the changed
  // document instead of the file.
  a.dokumente = {std::make_shared<const OffenesDokument>(OffenesDokument{1, e->bearbeitung, {}})};
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        1, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{100, 300}}, .text = "Nachtrag"}));
  });
  t->dateiAntwort({datei});
  befehl("vergleichen");
  // The annotation went to page index 1, so the difference is on the second page. Compared with
  // itself, the document would show none.
  EXPECT_NE(t->text("meldung_text").find("Seite 2"), std::string::npos) << t->text("meldung_text");
  // The workspace outlives the test and must not keep this document for the next one.
  a.dokumente.clear();
}

TEST_F(Schutz, CleanedLinksAreToldNoMore) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Frau Quastenberg) Tj ET", "/MediaBox [0 0 612 792] /Annots [8 0 R]"},
                   {"BT /F1 12 Tf 72 700 Td (Zwei) Tj ET"}},
                  {"<< /Type /Annot /Subtype /Link /Rect [72 600 200 620] /A << /S /URI /URI "
                   "(https://example.org/quastenberg) >> >>"}));
  const std::vector<std::string> texte{"Quastenberg"};
  // No selection means all pages, so both ask about the page with the link. The selection of the
  // second page alone, below, must not mention it.
  for (const SeitenWahl& nur : {SeitenWahl{}, SeitenWahl{0}})
    EXPECT_EQ(abwarten(wiederholungen(e, texte, true, nur)).orte, std::vector<std::string>{"Linkadressen (Seite 1)"});
  EXPECT_TRUE(abwarten(wiederholungen(e, texte, true, {1})).orte.empty()) << "of the page that goes elsewhere";
  // Cleans for this one term. The link must be silent about it afterwards, but not about every
  // other term, as the last check shows.
  ASSERT_TRUE(abwarten(e->aendernMit(
      [&]() -> Aufgabe<> { co_await e->bearbeitung->bereinigen({.geschwaerzt = texte, .ausNamen = true}); })));
  EXPECT_TRUE(abwarten(wiederholungen(e, texte)).orte.empty());
  EXPECT_FALSE(abwarten(wiederholungen(e, {"example"})).orte.empty()) << "what was redacted later";
}

TEST_F(Schutz, AttachedFilesAreRead) {
  // The same letter in three ways: the byte FC in an old Windows text, the reference 252 in XML,
  // and octal 374 in a PDF. In the PDF a black box lies over the name, and its text is still there
  // to be read.
  const std::pair<const char*, Bytes> dateien[] = {
      {"notiz.txt", Bytes("Frau M\xFCller ruft an")},  // as old Windows programs write it
      {"rechnung.xml", Bytes("<?xml version=\"1.0\"?><r><Name>M&#252;ller</Name></r>")},
      {"anlage.pdf", testPdf({{"BT /F1 12 Tf 72 700 Td (Familie M\\374ller) Tj ET 60 690 200 20 re f"}})},
      {"liste.csv", Bytes("Stuhl;4")},
      {"kaputt.pdf", Bytes("%PDF-1.7 nichts")},
      {"foto.jpg", Bytes("\xFF\xD8")}};
  e->aendern([&] {
    for (const auto& [name, daten] : dateien)
      e->bearbeitung->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{name, daten}));
  });
  const Wiederholungen w = abwarten(wiederholungen(e, {"Müller"}));
  // The list of chairs was read and has no such name, so it is in neither list. The damaged PDF
  // and the photo could not be read, and that must be told rather than passed over.
  EXPECT_EQ(w.orte, (std::vector<std::string>{"Anhang „notiz.txt“", "Anhang „rechnung.xml“", "Anhang „anlage.pdf“"}));
  EXPECT_EQ(w.ungelesen, (std::vector<std::string>{"kaputt.pdf", "foto.jpg"}));
}

TEST_F(Schutz, TheTimeOfAFileIsNoRedactedNumber) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Konto 1203) Tj ET"}}));
  // The date happens to contain 1203: day 12, hour 03. That is chance and must not be reported,
  // while the same digits in the title are.
  e->bearbeitung->metadaten = {{"CreationDate", "D:20270112031500Z"}};
  EXPECT_TRUE(abwarten(wiederholungen(e, {"1203"})).orte.empty());
  e->bearbeitung->metadaten["Title"] = "Akte 1203";
  EXPECT_EQ(abwarten(wiederholungen(e, {"1203"})).orte, std::vector<std::string>{"Dokumenteigenschaften"});
}

TEST_F(Schutz, OtherSpellingsAreThoseOfTheTypedName) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Ada Lovelace, angemeldet als ada.lovelace) Tj ET"},
                   {"BT /F1 12 Tf 72 700 Td (Guten Tag Frau Lovelace) Tj ET"}}));
  e->suche = std::make_shared<TextSuche>(e->betrachter);
  e->suche->starten("Ada Lovelace");
  ASSERT_TRUE(t->warteBis([&] { return !e->suche->laeuft() && e->suche->treffer().size() == 2; }));
  befehl("treffer_schwaerzen");
  // The second page has the surname alone. That is less than what was searched for, so it is told
  // with its page.
  EXPECT_NE(t->text("meldung_text").find("vorgemerkt: Seite 2"), std::string::npos) << t->text("meldung_text");
}

TEST_F(Schutz, HitsInTheNameOfSomebodyElseAreTold) {
  // "Johanna Huber" contains "anna Huber", so the search, which looks at letters and not at words,
  // has two hits.
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Anna Huber und Johanna Huber) Tj ET"}}));
  e->suche = std::make_shared<TextSuche>(e->betrachter);
  e->suche->starten("Anna Huber");
  ASSERT_TRUE(t->warteBis([&] { return !e->suche->laeuft() && e->suche->treffer().size() == 2; }));
  befehl("treffer_schwaerzen");
  // Only the hit that is a name by itself is marked. The one inside of another name is left out,
  // and the message says where.
  EXPECT_EQ(marken(), 1u);
  EXPECT_NE(t->text("meldung_text").find("nicht vorgemerkt: Seite 1"), std::string::npos) << t->text("meldung_text");
}

// "h.mueller@…" is marked as an address: nobody has to look for it.
TEST_F(Schutz, WhatIsMarkedIsNoOtherSpelling) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Frau M\\374ller, h.mueller@example.org) Tj 0 -50 Td (MUELLER) Tj ET"}}));
  const auto gesagt = [&] {
    befehl("muster_schwaerzen");
    t->tippe("muster_begriff");
    t->schreibe("Müller");
    t->tippe("muster_ok");
    fertig();
    return t->text("meldung_text").find("hnlich geschrieben") != std::string::npos;
  };
  // The address is marked as a pattern; what is left over is "MUELLER" at the bottom.
  EXPECT_TRUE(gesagt());
  e->aendern([&] {  // by hand
    // That line stands at 700 less 50, which is 650, inside the area from 640 to 665. An area
    // drawn by hand has to count just as one from the search.
    const auto flaeche = neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{60, 640}, {200, 665}}});
    e->bearbeitung->anmerkungenHinzufuegen({{0, {flaeche}}});
  });
  EXPECT_FALSE(gesagt()) << t->text("meldung_text");
}

TEST_F(Schutz, WhatFormsDivideIntoFieldsIsOne) {
  // Each field is 90 wide and the next begins 100 further on, so neighbours stand side by side as
  // parts of one entry.
  const auto feld = [](const char* name, double x, double y, const char* wert) {
    return neuesFeld({.name = name, .rechteck = {x, y, x + 90, y + 20}, .wert = wert});
  };
  e->aendern([&] {
    e->bearbeitung->felderHinzufuegen(
        {{0,
          {feld("Vorname", 100, 200, "Ada"), feld("Name", 200, 200, "Lovelace"), feld("Vorwahl", 100, 150, "0341"),
           feld("Nummer", 200, 150, "5550123"), feld("PLZ", 100, 100, "04103"), feld("Rate", 100, 50, "1250000"),
           feld("Spendernummer", 300, 250, "048207"), feld("Blutgruppe", 400, 250, "0-")}}});
  });
  befehl("muster_schwaerzen");
  t->tippe("muster_begriff");
  t->schreibe("Ada Lovelace");
  t->tippe("muster_ok");
  fertig();
  // First name and surname together are the typed name, area code and number a telephone number.
  // The other four hold digits that only look like one and must stay.
  EXPECT_EQ(marken(), 4u) << t->text("meldung_text");
  EXPECT_EQ(t->text("meldung_text").find("hnlich geschrieben"), std::string::npos) << t->text("meldung_text");
}

TEST_F(Schutz, AccountsAndDatesInBoxesOfFormsAreFound) {
  // Stands on the line of the first account, but at a distance from it. It has the same digits as
  // one of the account's groups and must not be marked.
  std::vector<FormFeldPtr> felder{neuesFeld({.name = "Menge", .rechteck = {50, 200, 80, 220}, .wert = "3704"})};
  const auto reihe = [&](double y, double breite, const std::vector<std::string>& werte) {
    for (size_t i = 0; i < werte.size(); ++i) {
      // Boxes are 2 points apart: with a width of 14 they begin at 120, 136, 152 and so on.
      const double x = 120 + double(i) * (breite + 2);
      felder.push_back(
          neuesFeld({.name = std::to_string(felder.size()), .rechteck = {x, y, x + breite, y + 20}, .wert = werte[i]}));
    }
  };
  reihe(200, 40, {"DE89", "3704", "0044", "0532", "0130", "00"});
  std::vector<std::string> ziffern;
  for (const char z : std::string("DE02120300000000202051")) ziffern.emplace_back(1, z);
  reihe(150, 14, ziffern);
  // The country code is missing here, as on forms that have it printed already.
  reihe(250, 40, {"89", "3704", "0044", "0532", "0130", "00"});
  reihe(300, 40, {"04", "05", "1948"});
  e->aendern([&] { e->bearbeitung->felderHinzufuegen({{0, felder}}); });
  befehl("muster_schwaerzen");
  // Dates have to be switched on by hand.
  t->tippe("muster_datum");
  t->tippe("muster_ok");
  fertig();
  // Six boxes for each of the accounts in groups, three for the date, and 22 for the account with
  // one character to a box: 37 of the 38 fields.
  EXPECT_EQ(marken(), 15 + ziffern.size()) << t->text("meldung_text");
  EXPECT_EQ(t->text("meldung_text").find("hnlich geschrieben"), std::string::npos) << t->text("meldung_text");

  // The check digits are swapped, 98 for 89. It is no valid account, so it is not marked, but the
  // likeness has to be told.
  felder = {neuesFeld({.name = "Konto", .rechteck = {50, 100, 300, 120}, .wert = "DE98 3704 0044 0532 0130 00"})};
  e->aendern([&] { e->bearbeitung->felderHinzufuegen({{0, felder}}); });
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  EXPECT_NE(t->text("meldung_text").find("hnlich geschrieben"), std::string::npos) << t->text("meldung_text");
}

// Stamps that name who approved a document have no text but their picture's.
TEST_F(Schutz, PatternsAreFoundInStampsOfOtherPrograms) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R]"}},
                  {"<< /Type /Annot /Subtype /Stamp /Rect [72 500 272 530] /AP << /N 8 0 R >> >>",
                   "<< /Type /Annot /Subtype /Stamp /F 4 /Rect [72 400 272 430] /AP << /N 9 0 R >> >>",
                   strom("BT /F1 12 Tf 5 10 Td (von ada@example.org) Tj ET",
                         "/Type /XObject /Subtype /Form /BBox [0 0 200 30] /Resources << /Font << /F1 3 0 R >> >>"),
                   strom("BT /F1 12 Tf 5 10 Td (Genehmigt) Tj ET",
                         "/Type /XObject /Subtype /Form /BBox [0 0 200 30] /Resources << /Font << /F1 3 0 R >> >>")}));
  befehl("muster_schwaerzen");
  t->tippe("muster_ok");
  fertig();
  // Only the stamp with the address is marked; the one that says "Genehmigt" stays.
  EXPECT_EQ(marken(), 1u) << t->text("meldung_text");
}

// What a colleague has marked with another program is applied, too.
TEST_F(Schutz, AreasMarkedByOtherProgramsAreApplied) {
  oeffnen(testPdf({{"BT /F1 12 Tf 72 700 Td (Herr Quast wohnt hier) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Redact /F 4 /Rect [100 696 132 712] >>"}));
  // The first round cancels and must leave the mark in place, so that the second finds it again
  // and applies it.
  for (const char* antwort : {"abbrechen", "schwaerzen_ok"}) {
    befehl("schwaerzen");
    EXPECT_EQ(marken(), 1u) << antwort;
    t->tippe(antwort);
    fertig();
  }
  EXPECT_EQ(marken(), 0u);
  // The annotation from the other program has to go too, or the saved file would still ask for a
  // redaction that is done.
  EXPECT_TRUE(e->eintrag(0)->fremde.empty());
  // Read from the page itself: the name must be gone from its text and not just covered.
  const auto text = abwarten(e->bearbeitung->seiten()[0]->loadText());
  EXPECT_EQ(text->fullText.find(u"Quast"), std::u16string::npos);
}

TEST_F(Schutz, HitsAreOneStepWithFieldsAndTextBoxes) {
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{100, 300}}, .text = "eine Zeile"}));
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{100, 200}}, .text = "noch eine Zeile"}));
    e->bearbeitung->feldHinzufuegen(
        0, neuesFeld(
               {.name = "f", .rechteck = {100, 100, 300, 120}, .wert = "In Zeile drei steht, was alle lesen sollen"}));
  });
  // Without a search there are no hits, and the command is refused.
  EXPECT_FALSE(e->befehlen("treffer_schwaerzen"));
  e->suche = std::make_shared<TextSuche>(e->betrachter);
  e->suche->starten("zeile");
  ASSERT_TRUE(t->warteBis([&] { return !e->suche->laeuft() && e->suche->treffer().size() == 6; }));
  befehl("treffer_schwaerzen");
  // The note's hit is not marked, because a note is no area of the page. The message names its
  // page instead.
  EXPECT_EQ(marken(), 4u) << "two lines, the text box and the field";
  EXPECT_NE(t->text("meldung_text").find("Kommentare enthalten Treffer: Seite 1"), std::string::npos)
      << t->text("meldung_text");
  // A field is taken whole even if only one word in it is a hit, and the user is to know that
  // beforehand.
  EXPECT_EQ(mitgehendesHinweis(*e), "Als Ganzes vorgemerkt: Formularfeld „f“ (Seite 1)");
  e->rueckgaengig();
  EXPECT_EQ(marken(), 0u);
}

// The second of four files is no PDF. The run must get past it and finish those behind.
TEST_F(Schutz, ManyFilesBecomeGreyCopies) {
  constexpr int ANZAHL = 4;
  const std::string ziel = ordner + "/neu", rot = "1 0 0 rg 100 100 200 200 re f";
  std::filesystem::create_directories(ziel);
  std::vector<std::string> pfade;
  for (int i = 0; i < ANZAHL; ++i) {
    pfade.push_back(ordner + "/a" + std::to_string(i) + ".pdf");
    dateiSicherErsetzen(pfade.back(), i == 1 ? Bytes("kein PDF") : testPdf({{rot}}));
  }
  // The questions for files are answered in turn: first which ones to process, later the folder
  // for the results.
  t->dateiAntwort(pfade);
  starten(stapelStarten());
  t->ruhe();
  EXPECT_TRUE(t->da("stapel_wasserzeichen"));
  bild("stapel");
  t->dateiAntwort({ziel});
  t->tippe("stapel_graustufen");
  ASSERT_TRUE(t->warteBis([&] { return t->da("=Stapelverarbeitung fertig"); }, 300000));
  bild("stapel_fertig");
  // The original is unchanged byte for byte.
  EXPECT_EQ(dateiLesen(pfade[0]).text(), testPdf({{rot}}).text());
  EXPECT_FALSE(dateiDa(ziel + "/a1_grau.pdf"));
  // Taken from the last file, which comes after the broken one. The rectangle must still be drawn
  // as such, only no longer in red; a page turned into a picture would fail here.
  const std::string roh = ausgabe("qpdf --qdf '" + ziel + "/a" + std::to_string(ANZAHL - 1) + "_grau.pdf' -");
  EXPECT_NE(roh.find("200 200 re"), std::string::npos) << roh;
  EXPECT_EQ(roh.find("1 0 0 rg"), std::string::npos);
}

TEST_F(Schutz, Password) {
  befehl("kennwort");
  t->tippe("kennwort_ok");
  EXPECT_TRUE(t->da("=Bitte ein Kennwort eingeben"));
  // Selects everything first, so that the new text replaces the old instead of being added to it.
  const auto schreibe = [&](const char* feld, const char* text) {
    t->tippe(feld);
    t->taste("Strg+A");
    t->schreibe(text);
  };
  schreibe("kennwort_1", "geheim");
  schreibe("kennwort_2", "gehei");
  t->tippe("kennwort_ok");
  EXPECT_TRUE(t->da("=Die Kennwörter sind verschieden"));
  bild("kennwort");
  schreibe("kennwort_2", "geheim");
  // The same as the opening password: then everybody who can open the file would have all rights,
  // so the dialog has to stay.
  schreibe("kennwort_eigner", "geheim");
  t->tippe("kennwort_ok");
  EXPECT_TRUE(t->da("kennwort_ok")) << "equal ones protect no rights";
  schreibe("kennwort_eigner", "chefin");
  // Takes away the right to print. Copying is left allowed, so the output of qpdf must show one of
  // each.
  t->tippe("recht_drucken");
  t->tippe("kennwort_ok");
  t->ruhe();
  speichern();
  const std::string art = ausgabe("qpdf --show-encryption --password=geheim '" + datei + "'");
  // This is the name that qpdf gives to encryption with AES-256.
  EXPECT_NE(art.find("AESv3"), std::string::npos) << art;
  EXPECT_NE(art.find("print high resolution: not allowed"), std::string::npos) << art;
  EXPECT_NE(art.find("extract for any purpose: allowed"), std::string::npos) << art;

  // Opened with the owner's password, it is confirmed as it was.
  const auto b = abwarten(PdfBearbeitung::oeffnen(dateiLesen(datei), "neu.pdf", {},
                                                  []() -> Aufgabe<std::optional<std::string>> { co_return "chefin"; }));
  EXPECT_EQ(b->schutz()->eigner, "chefin");
  // The owner's password opens the file without revealing the other one, so that is empty here.
  EXPECT_EQ(b->schutz()->oeffnen, "");
  // The limits stay on record for others, while whoever opened the file as its owner is not bound
  // by them.
  EXPECT_FALSE(b->schutz()->rechte.drucken);
  EXPECT_TRUE(b->rechte().drucken);
  const auto vorher = e->bearbeitung->speicherstand();
  befehl("kennwort");
  t->tippe("kennwort_ok");
  t->ruhe();
  EXPECT_FALSE(t->da("kennwort_ok"));
  // Confirming without a change must not count as one, or the document would ask to be saved.
  EXPECT_EQ(e->bearbeitung->speicherstand(), vorher);
  befehl("kennwort");
  t->tippe("kennwort_entfernen");
  t->ruhe();
  EXPECT_FALSE(e->bearbeitung->schutz());
}

TEST_F(Schutz, AccessibilityIsMendedOnceAndWritten) {
  befehl("barriere");
  bild("barriere");
  EXPECT_TRUE(t->da("barriere_sprache"));
  t->tippe("barriere_beheben");
  t->ruhe();
  // Enter accepts each suggestion as it stands.
  for (int fragen = 0; fragen < 2; ++fragen) {  // for the title, then for the language
    t->taste("Enter");
    t->ruhe();
  }
  EXPECT_NE(t->text("meldung_text").find("Behoben"), std::string::npos) << t->text("meldung_text");
  // The second check reads what the next save would write. The mended points pass already, with
  // the remark that they are still waiting, and nothing is left to mend.
  befehl("barriere");
  EXPECT_TRUE(t->da("=Wird beim Speichern eingetragen"));
  EXPECT_FALSE(t->da("barriere_beheben"));
  t->tippe("schliessen");
  speichern();
  // The suggested language has arrived in the saved file, as another program sees it.
  EXPECT_NE(ausgabe("qpdf --qdf --object-streams=disable '" + datei + "' -").find("/Lang (de-DE)"), std::string::npos);
}

}  // namespace ostrel
