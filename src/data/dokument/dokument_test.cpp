// The editable document: opening, page edits, undo, what is unsaved, and what a saved file holds.
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/seiteninhalt/schriften/test_schriften.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Checks the editable document by changing small generated PDFs and comparing its pages, history
// and unsaved state, or what a saved copy holds. A typical path leads from textSeiten, testPdf or
// pdfAusObjekten through geoeffnet to a chain of edits, then to speichern and back through
// geoeffnet, or through PdfDatei where raw objects matter. abwarten waits for the asynchronous
// calls. Page positions in calls count from 0, while the page texts count from 1. Object numbers
// in the PDF snippets follow from the position in the list, so inserting an object shifts those
// after it.
TEST(Dokument, SeitenOrdnen) {
  const auto b = geoeffnet(textSeiten(5));
  EXPECT_FALSE(b->ungespeichert());
  b->verschieben(0, 99);
  EXPECT_EQ(seitenTexte(*b), "Seite 2|Seite 3|Seite 4|Seite 5|Seite 1");
  // Positions 0, 2 and 3 hold Seite 2, 4 and 5; these pages change places in reverse, and Seite 3
  // at position 1 stays.
  b->umkehren(SeitenWahl{0, 2, 3});
  EXPECT_EQ(seitenTexte(*b), "Seite 5|Seite 3|Seite 4|Seite 2|Seite 1");
  // Each copy stands right behind its original, and the result names the copies' places in the new
  // order: 5, 5, 3, 4, 4, 2, 1 gives 1 and 4.
  EXPECT_EQ(b->duplizieren({0, 2}), (SeitenWahl{1, 4}));
  b->loeschen({0, 1, 2, 3});
  EXPECT_EQ(seitenTexte(*b), "Seite 4|Seite 2|Seite 1");
  // A document keeps at least one page, and a new order must name each page once. The refused
  // calls leave no step, so four undos reach the opened state.
  EXPECT_THROW(b->loeschen({0, 1, 2}), ZustandFehler);
  EXPECT_THROW(b->umordnen({0, 0, 1}), ZustandFehler);
  for (int i = 0; i < 4; ++i) b->rueckgaengig();
  EXPECT_EQ(seitenTexte(*b), "Seite 1|Seite 2|Seite 3|Seite 4|Seite 5");
  EXPECT_FALSE(b->ungespeichert());
  EXPECT_FALSE(b->kannRueckgaengig());
}

TEST(Dokument, GruppeIstEinSchrittUndMisslingtGanz) {
  const auto b = geoeffnet(textSeiten(2));
  b->schrittSofort([&] {
    b->anmerkungHinzufuegen(0, testRechteck());
    b->anmerkungHinzufuegen(1, testRechteck());
  });
  b->rueckgaengig();
  EXPECT_FALSE(b->kannRueckgaengig());
  EXPECT_TRUE(b->eintraege()[0]->anmerkungen.empty());
  const SeitenStand vorher = b->stand();
  // The rectangle goes in first and the deletion of every page then fails, so the group must take
  // back an edit that had already succeeded. The redo from the undo above survives too.
  EXPECT_THROW(b->schrittSofort([&] {
    b->anmerkungHinzufuegen(0, testRechteck());
    b->loeschen({0, 1});
  }),
               ZustandFehler);
  EXPECT_EQ(b->stand(), vorher);
  EXPECT_TRUE(b->kannWiederholen());
}

TEST(Dokument, EigeneAenderungenUeberlebenEineMisslungeneGruppe) {
  const auto b = geoeffnet(textSeiten(2));
  const AnmerkungPtr notiz = testRechteck();
  // The group's resizing is taken back, page 0 is 612 wide again, but the annotation added after
  // the wait stays and forms a step of its own: one undo empties the history.
  EXPECT_THROW(abwarten(b->schritt([&]() -> Aufgabe<> {
                 co_await b->seitenNormalisieren(500, 700);
                 b->anmerkungHinzufuegen(1, notiz);  // as the user does it while the group waits
                 throw ZustandFehler("voll");
               })),
               ZustandFehler);
  EXPECT_EQ(b->seiten()[0]->width(), 612);
  EXPECT_EQ(b->eintraege()[1]->anmerkungen, std::vector{notiz});
  b->rueckgaengig();
  EXPECT_FALSE(b->kannRueckgaengig());
}

TEST(Dokument, FuenfzigSchritteAuchNachMisslungenen) {
  const auto b = geoeffnet(textSeiten(2));
  // One more than the history holds, so the oldest step falls out. The failed group below must
  // neither add a step nor push out another.
  for (int i = 0; i < 51; ++i) b->drehen({0});
  EXPECT_THROW(b->schrittSofort([&] {
    b->drehen({1});
    b->loeschen({0, 1});
  }),
               ZustandFehler);
  int schritte = 0;
  for (; b->kannRueckgaengig(); ++schritte) b->rueckgaengig();
  EXPECT_EQ(schritte, 50);
  EXPECT_TRUE(b->ungespeichert());  // the first state is gone
}

TEST(Dokument, WasWaehrendDesSpeichernsGeschiehtBleibtUngespeichert) {
  const auto b = geoeffnet(textSeiten(2));
  b->drehen({0});
  // Stands for the moment a save begins. Only this state is marked as saved later, so the bookmark
  // set in between still counts as unsaved.
  const auto stand = b->speicherstand();
  b->lesezeichenSetzen({{.titel = "Neu"}});
  b->alsGespeichertMerken(stand);
  EXPECT_TRUE(b->ungespeichert());
  b->alsGespeichertMerken();
  EXPECT_FALSE(b->ungespeichert());
  // The entry is written straight into metadaten, yet ungespeichert must see the difference, and
  // see it vanish when the entry is erased.
  b->metadaten["Title"] = "A";
  EXPECT_TRUE(b->ungespeichert());
  b->metadaten.erase("Title");
  EXPECT_FALSE(b->ungespeichert());
  b->signaturenLoeschen();
  EXPECT_TRUE(b->ungespeichert());
}

// Another program saves within the same second, as many bytes as before.
TEST(Dokument, MerktDassEinAnderesProgrammGespeichertHat) {
  const std::string pfad = testing::TempDir() + "fremd_" + std::to_string(getpid()) + ".pdf";
  const Bytes pdf = textSeiten(1);
  dateiSicherErsetzen(pfad, pdf);
  const auto b = abwarten(PdfBearbeitung::oeffnen(pdf, "fremd.pdf", pfad));
  abwarten(b->dateiMerken());
  EXPECT_EQ(abwarten(b->dateilage()), Dateilage::unveraendert);
  const auto zeit = std::filesystem::last_write_time(pfad);
  const std::string uhr = pfad + ".uhr";
  // Two writes within one tick of the clock get the same time. Writing a second file until its
  // time differs makes sure that the next write to pfad gets a new one.
  do dateiSicherErsetzen(uhr, pdf);
  while (std::filesystem::last_write_time(uhr) == zeit);  // the file system's clock ticks some hundred times a second
  std::remove(uhr.c_str());
  dateiSicherErsetzen(pfad, textSeiten(1, "Saite"));  // once: a second time it could get its old number again
  EXPECT_EQ(abwarten(b->dateilage()), Dateilage::veraendert);
  abwarten(b->dateiMerken());
  EXPECT_EQ(abwarten(b->dateilage()), Dateilage::unveraendert);
  std::remove(pfad.c_str());
  EXPECT_EQ(abwarten(b->dateilage()), Dateilage::weg);
}

// A page tree that names no pages counts as an empty one. It cannot become its own branch.
TEST(Dokument, BeschaedigterSeitenbaumNimmtSeitenAuf) {
  // The replacement has the same length, so the offsets in the cross-reference table stay right
  // and only the page tree is damaged.
  const auto b = geoeffnet(Bytes(ersetzt(textSeiten(1).text(), "/Kids", "/Kidz")));
  ASSERT_EQ(b->seitenzahl(), 1);
  abwarten(b->leereSeitenEinfuegen(0));
  b->duplizieren({0});
  EXPECT_EQ(geoeffnet(abwarten(b->speichern()))->seitenzahl(), 3);
}

// A sign that only the page's font can draw, as web pages and old typesetters have them, stays: nothing is said of it.
TEST(Dokument, ZeichenDerSeiteBehaltenIhreSchrift) {
  // The page's own font maps code 2 to U+E123, from the private use area, where no standard
  // meaning exists. The font is object 6 and its ToUnicode table object 7, as the single page
  // takes 4 and 5.
  const Bytes pdf =
      testPdf({{"BT /F2 12 Tf 40 200 Td (\\001\\002\\001) Tj ET",
                "/MediaBox [0 0 300 300] /Resources << /Font << /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 1 /LastChar 2 /Widths "
               "[556 556] /Encoding << /Type /Encoding /Differences [1 /a /b] >> /ToUnicode 7 0 R >>",
               strom("begincmap 1 begincodespacerange <00> <FF> endcodespacerange 2 beginbfchar <01> <0061> "
                     "<02> <E123> endbfchar endcmap")});
  const auto b = geoeffnet(pdf);
  abwarten(b->textAendern(0, {.rechteck = {40, 195, 62, 212}, .alt = "a\uE123a", .neu = "a\uE123aa"}));
  std::vector<std::string> hinweise;
  abwarten(b->speichern([&](const std::string& h) { hinweise.push_back(h); }));
  EXPECT_EQ(hinweise, std::vector<std::string>());
}

TEST(Dokument, SpeichernUndWiederOeffnen) {
  const auto b = geoeffnet(textSeiten(3));
  b->umkehren();
  b->anmerkungHinzufuegen(0, testRechteck());
  b->metadaten["Title"] = "Prüfung";
  b->lesezeichenSetzen({{.titel = "Anfang", .ziel = {b->seiten()[0]->document(), b->seiten()[0]->pageNumber()}}});
  // Small Roman numbers for positions 0 and 1, starting at 1: the first page is i, the second ii.
  b->beschriftungenSetzen(0, 1, NummernStil::roemischKlein, "", 1);
  std::vector<std::string> hinweise;
  const Bytes pdf = abwarten(b->speichern([&](const std::string& h) { hinweise.push_back(h); }));
  EXPECT_EQ(hinweise, std::vector<std::string>());
  const auto c = geoeffnet(pdf);
  EXPECT_EQ(seitenTexte(*c), "Seite 3|Seite 2|Seite 1");
  ASSERT_EQ(c->eintraege()[0]->anmerkungen.size(), 1u);
  EXPECT_EQ(c->eintraege()[0]->anmerkungen[0]->punkte, testRechteck()->punkte);
  EXPECT_EQ(c->metadaten["Title"], "Prüfung");
  EXPECT_EQ(abwarten(c->lesezeichen()).at(0).titel, "Anfang");
  EXPECT_EQ(c->beschriftungVon(1), "ii");
}

TEST(Dokument, XfaBleibtBisEinFeldAusgefuelltWird) {
  const auto b = geoeffnet(testPdf(
      {{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /Rect [10 10 200 30] /DA (/Helv 12 Tf 0 g) >>", "(<xdp/>)"},
      "/AcroForm << /Fields [6 0 R] /XFA 7 0 R >>"));
  b->anmerkungHinzufuegen(0, testRechteck());
  const auto hatXfa = [&] {
    const PdfDatei datei(abwarten(b->speichern()));
    return datei.dict(datei.katalog()["/AcroForm"]).hat("/XFA");
  };
  EXPECT_TRUE(hatXfa());
  b->feldWerteSetzen({{"Name", "Ada"}});
  EXPECT_FALSE(hatXfa());  // programs that know it would show the old value
}

TEST(Dokument, WasOhneFormularUndGepacktWarBleibtEs) {
  std::vector<std::string> skripte;
  // Only objects 6 and 7 are named in the catalogue's tree, so two scripts are found; the other
  // 498 just add objects to the file.
  for (int i = 0; i < 500; ++i) skripte.push_back("<< /S /JavaScript /JS (Sprung " + std::to_string(i) + ") >>");
  const Bytes lose = testPdf({{""}}, skripte, "/Names << /JavaScript << /Names [(a) 6 0 R (b) 7 0 R] >> >>");
  const auto b = geoeffnet(PdfRoh(lose).schreiben({.objektstroeme = true}));
  b->anmerkungHinzufuegen(0, testRechteck());
  const Bytes pdf = abwarten(b->speichern());
  // A save of a file with a cross-reference stream must use one as well, while the unpacked file
  // below keeps its plain table.
  EXPECT_TRUE(PdfDatei(pdf).mitStromTabelle());
  EXPECT_EQ(geoeffnet(pdf)->skripte(), b->skripte());
  EXPECT_EQ(b->skripte().size(), 2u);
  EXPECT_FALSE(PdfDatei(abwarten(geoeffnet(lose)->speichern())).mitStromTabelle());
}

TEST(Dokument, SchutzBleibt) {
  const auto b = geoeffnet(textSeiten(1));
  b->schutzSetzen(SchutzAngaben{.eigner = "besitzer", .oeffnen = "geheim", .rechte = {.drucken = false}});
  Bytes pdf = abwarten(b->speichern());
  EXPECT_THROW(geoeffnet(pdf), PdfPasswordException);
  // c is opened with the password for opening, not the owner's; saving it again must keep both
  // passwords valid.
  const auto frage = []() -> Aufgabe<std::optional<std::string>> { co_return "geheim"; };
  const auto c = abwarten(PdfBearbeitung::oeffnen(pdf, "geschützt.pdf", {}, frage));
  EXPECT_FALSE(c->rechte().drucken);
  pdf = abwarten(c->speichern());
  EXPECT_THROW(geoeffnet(pdf), PdfPasswordException);
  const PdfDatei datei(pdf, "besitzer");  // the owner's password, which this session never saw
  EXPECT_TRUE(datei.schutz()->alsEigner);
}

TEST(Schutz, LangeKennwoerterOeffnenIhreDatei) {
  // PDF's AES-256 scheme uses at most 127 bytes of a password in UTF-8. Both are longer, 174 and
  // 157 bytes, and the second counts more bytes than characters because of its umlauts.
  for (const std::string& kennwort :
       {std::string(174, 'a'), std::string("Übermäßig lange Wörter ") + std::string(130, 'b')}) {
    const auto b = geoeffnet(textSeiten(1));
    b->schutzSetzen(SchutzAngaben{.oeffnen = kennwort});
    const auto frage = [&]() -> Aufgabe<std::optional<std::string>> { co_return kennwort; };
    const auto neu = abwarten(PdfBearbeitung::oeffnen(abwarten(b->speichern()), "a.pdf", {}, frage));
    EXPECT_EQ(seitenTexte(*neu), "Seite 1");
  }
}

TEST(Schutz, DieDateiFragtNachDemKennwortBisSieOhneGespeichertIst) {
  const auto b = geoeffnet(textSeiten(1));
  b->schutzSetzen(SchutzAngaben{.oeffnen = "geheim"});
  const auto frage = []() -> Aufgabe<std::optional<std::string>> { co_return "geheim"; };
  const auto c = abwarten(PdfBearbeitung::oeffnen(abwarten(b->speichern()), "a.pdf", {}, frage));
  c->alsGespeichertMerken();
  EXPECT_TRUE(c->verschluesselt());
  // verschluesselt answers for the file on the disk, not for the planned protection, so taking the
  // protection off shows only once the state is marked as saved.
  c->schutzSetzen({});
  EXPECT_TRUE(c->verschluesselt()) << "on the disk it still is";
  c->alsGespeichertMerken();
  EXPECT_FALSE(c->verschluesselt());
}

TEST(Schutz, WerDasBerechtigungsKennwortKenntDarfAlles) {
  const auto b = geoeffnet(textSeiten(1));
  b->schutzSetzen(SchutzAngaben{.eigner = "chef", .oeffnen = "geheim", .rechte = {.aendern = false}});
  const auto frage = []() -> Aufgabe<std::optional<std::string>> { co_return "geheim"; };
  const auto neu = abwarten(PdfBearbeitung::oeffnen(abwarten(b->speichern()), "a.pdf", {}, frage));
  EXPECT_FALSE(neu->rechte().aendern);
  // The password for opening grants nothing more; the owner's lifts all limits, so the rights
  // equal a default PdfRechte.
  EXPECT_FALSE(neu->freischalten("geheim"));
  EXPECT_TRUE(neu->freischalten("chef"));
  EXPECT_EQ(neu->rechte(), PdfRechte());
}

// Their password is asked for when they are opened: until then all else is plain.
TEST(Dokument, NurVerschluesselteAnhaengeBleibenEs) {
  const auto schutz = std::make_shared<PdfSchutz>(*PdfSchutz::neu("besitzer", "geheim", {}));
  // Streams and strings pass through /Identity unchanged, and /EFF alone names the real cipher for
  // embedded files. The two fields set below must agree with these entries, or the written content
  // would not match its own dictionary.
  for (const char* k : {"/StmF", "/StrF"}) schutz->encrypt.setzen(k, PdfWert::name("/Identity"));
  schutz->encrypt.setzen("/EFF", PdfWert::name("/StdCF"));
  schutz->stroeme = schutz->ketten = PdfSchutz::Verfahren::keins;
  const Bytes datei = PdfRoh(testPdf({{"BT /F1 24 Tf 72 700 Td (Seite) Tj ET"}},
                                     {"<< /Type /Filespec /F (a.txt) /EF << /F 7 0 R >> >>",
                                      strom("Vertraulich", "/Type /EmbeddedFile")},
                                     "/Names << /EmbeddedFiles << /Names [(a.txt) 6 0 R] >> >>"))
                          .schreiben({.schutz = schutz});
  EXPECT_EQ(datei.text().find("Vertraulich"), std::string_view::npos);
  const auto b = geoeffnet(datei);
  EXPECT_FALSE(b->schutz());
  EXPECT_TRUE(b->unspeicherbares().empty());
  b->anmerkungHinzufuegen(0, testRechteck());
  b->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{"b.txt", Bytes(std::string("Offen"))}));
  const Bytes pdf = abwarten(b->speichern());
  // The save only appends, so the encrypted attachment stays as it was, although this session has
  // no password for it.
  EXPECT_TRUE(pdf.text().starts_with(datei.text()));
  const PdfDatei verschlossen(pdf), offen(pdf, "geheim");
  const auto inhalt = [](const PdfDatei& d, int stelle) {
    const PdfWert angabe = d.dict(eingebetteteDateien(d).at(size_t(stelle)).second);
    const auto daten = d.stromDaten(d.dict(angabe["/EF"])["/F"]);
    return daten ? std::string(daten->text()) : "?";
  };
  // Without the password the old attachment cannot be read and gives "?"; the new one is plain and
  // reads the same both ways.
  EXPECT_EQ(inhalt(verschlossen, 0) + inhalt(offen, 0), "?Vertraulich");
  EXPECT_EQ(inhalt(verschlossen, 1) + inhalt(offen, 1), "OffenOffen");
  // With a new password the old attachment could not be carried over, as its content is unreadable
  // here, so it is reported.
  b->schutzSetzen(SchutzAngaben{.oeffnen = "neu"});
  EXPECT_EQ(b->unspeicherbares(), std::vector<std::string>{"Anhänge"});
}

// The page tree stands in the catalogue itself, where nothing can be changed in it: the pages go into a new file, and
// what the document says goes along.
TEST(Dokument, WasSichNichtFortschreibenLaesstWirdNeuGeschrieben) {
  // Objects are numbered from 1 in the order of the list: catalogue 1, page 2, signature field 3,
  // its value 4, outline 5 and 6, attachment 7 and 8, info 9.
  const auto b = geoeffnet(pdfAusObjekten(
      {"<< /Type /Catalog /Pages << /Type /Pages /Count 1 /Kids [2 0 R] >> /Outlines 5 0 R /Names << /EmbeddedFiles << "
       "/Names [(a) 7 0 R] >> >> /AcroForm << /SigFlags 3 /Fields [3 0 R] >> >>",
       "<< /Type /Page /MediaBox [0 0 99 99] /Annots [3 0 R] >>",
       "<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V 4 0 R >>",
       "<< /Type /Sig /Name (Ada) /Contents <00> /ByteRange [0 1 2 3] >>",
       "<< /Type /Outlines /First 6 0 R /Last 6 0 R /Count 1 >>",
       "<< /Title (Zeichen) /Parent 5 0 R /Dest [2 0 R /Fit] >>",
       "<< /Type /Filespec /F (a) /Desc (Notiz) /EF << /F 8 0 R >> >>", strom("Anhang", "/Type /EmbeddedFile"),
       "<< /Title (Titel) >>"},
      "/Info 9 0 R"));
  // A signature covers certain bytes of the file, so it cannot outlive a file written anew and is
  // named before the save. The reopened result has nothing left to warn about.
  EXPECT_EQ(b->unspeicherbares(), std::vector<std::string>{"Signaturen"});
  b->drehen({0});
  const auto c = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(c->metadaten["Title"], "Titel");
  EXPECT_EQ(abwarten(c->lesezeichen()).at(0).titel, "Zeichen");
  ASSERT_EQ(c->anhaenge().size(), 1u);
  EXPECT_EQ(c->anhaenge()[0]->beschreibung + "|" + std::string(c->anhaenge()[0]->daten.text()), "Notiz|Anhang");
  EXPECT_TRUE(c->unspeicherbares().empty());
}

TEST(Dokument, KommentareBehaltenIhrErstelldatum) {
  const auto b = geoeffnet(textSeiten(1));
  const AnmerkungPtr a = testRechteck();
  b->anmerkungHinzufuegen(0, a);
  EXPECT_FALSE(b->zeitenVon(*a).first);
  abwarten(b->speichern());
  const auto [erstellt, geaendert] = b->zeitenVon(*a);
  ASSERT_TRUE(erstellt && geaendert);
  const AnmerkungPtr neu = a->verschoben(10, 10);
  b->anmerkungErsetzen(0, a, neu);
  // The moved copy takes over the creation time from the one it replaces and has no time of change
  // until the next save.
  EXPECT_EQ(b->zeitenVon(*neu).first, erstellt);
  EXPECT_FALSE(b->zeitenVon(*neu).second);
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  const auto c = geoeffnet(abwarten(b->speichern()));
  // The expected value goes the same way through text as the one in the file, which may hold less
  // than the clock gives.
  EXPECT_EQ(c->eintraege()[0]->anmerkungen.at(0)->erstellt, isoLesen(isoText(*erstellt)));
  EXPECT_GT(*c->eintraege()[0]->anmerkungen[0]->geaendert, *geaendert);
}

TEST(Dokument, DieEigenschaftenSagenWerZuletztGespeichertHat) {
  const auto b = geoeffnet(pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] /MediaBox [0 0 99 99] >>",
       "<< /Type /Page /Parent 2 0 R >>", "<< /Producer (Andere) /ModDate (D:20200101000000Z) >>"},
      "/Info 4 0 R"));
  EXPECT_EQ(b->angaben()["Producer"], "Andere");
  b->drehen({0});
  abwarten(b->speichern());
  b->alsGespeichertMerken();
  EXPECT_EQ(b->angaben()["Producer"], "Ostrel PDF");
  EXPECT_NE(b->angaben()["ModDate"], "D:20200101000000Z");
  EXPECT_FALSE(b->ungespeichert());
}

TEST(Dokument, EinfuegenTrenntFormulareUndHaeltQuellen) {
  // Both forms call their field Name. Fields of one name share one value in a PDF form, so
  // inserting must rename one for Ada and Bob to survive.
  const auto formular = [](const std::string& wert) {
    return testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                   {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (" + wert +
                    ") /Rect [10 10 200 30] /P 4 0 R /DA (/Helv 12 Tf 0 g) >>"},
                   "/AcroForm << /Fields [6 0 R] /DA (/Helv 12 Tf 0 g) >>");
  };
  const auto b = geoeffnet(formular("Ada"));
  abwarten(b->einfuegen(formular("Bob"), "zwei.pdf"));
  ASSERT_EQ(b->alleFelder().size(), 2u);
  const auto c = geoeffnet(abwarten(b->speichern()));
  ASSERT_EQ(c->alleFelder().size(), 2u);
  EXPECT_EQ(c->alleFelder()[0].second->wert, "Ada");
  EXPECT_EQ(c->alleFelder()[1].second->wert, "Bob");
  EXPECT_NE(c->alleFelder()[0].second->name, c->alleFelder()[1].second->name);
  // The inserted file stays held as long as a redo could bring its pages back. New edits cut off
  // the redo, and after them one source is left.
  b->rueckgaengig();
  EXPECT_EQ(b->quellen().size(), 2u);  // redo needs it
  b->drehen({0});
  b->drehen({0});
  b->drehen({0});
  EXPECT_EQ(b->quellen().size(), 1u);
}

TEST(Dokument, FlacheKopienBehaltenLinksUndBringenSchriftenMit) {
  const MitStandardschriften schriften;
  const auto b = geoeffnet(
      testPdf({{"BT /F1 24 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /Rect [10 10 200 30] /F 4 /DA (/Helv 12 Tf 0 g) >>",
               "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /A << /S /URI /URI (https://example.org) >> >>"},
              "/AcroForm << /Fields [6 0 R] /DA (/Helv 12 Tf 0 g) /DR << /Font << /Helv 3 0 R >> >> >>"));
  b->feldWerteSetzen({{"Name", "Ada"}});
  const auto haken = neuesFeld({.name = "Ja",
                                .typ = FeldTyp::kontrollkaestchen,
                                .rechteck = {10, 40, 30, 60},
                                .wert = "Ja",
                                .exportwert = "Ja"});
  b->feldHinzufuegen(0, haken);
  b->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{.name = "daten.csv", .daten = Bytes("a;b")}));
  const PdfAErgebnis archiv = abwarten(b->speichernAlsPdfA());
  ASSERT_EQ(archiv.hinweise.size(), 1u);
  EXPECT_NE(archiv.hinweise[0].find("daten.csv"), std::string::npos) << archiv.hinweise[0];
  // Both kinds of copy must meet the same checks: the link is the only annotation left, the
  // field's value is drawn into the page and the form is gone.
  for (const Bytes& pdf : {abwarten(b->speichernAbgeflacht()), archiv.pdf}) {
    const PdfDatei datei(pdf);
    const PdfWert annotationen = datei.array(datei.seiten().at(0).dict["/Annots"]);
    ASSERT_EQ(annotationen.size(), 1u);
    EXPECT_EQ(datei.wert(datei.dict(annotationen[0])["/A"], "/URI").bytes(), "https://example.org");
    EXPECT_NE(seitenTexte(*geoeffnet(pdf)).find("Ada"), std::string::npos);
    EXPECT_FALSE(datei.katalog().hat("/AcroForm"));
  }
  const PdfDatei datei(archiv.pdf);
  for (const int n : datei.mitSchluessel("/BaseFont")) EXPECT_TRUE(datei.objekt(n).hat("/FontDescriptor")) << n;
}

// The data behind a page, and what hangs on it behind a paper clip.
TEST(Dokument, KopienNennenDieDateienDieIhnenFehlen) {
  const MitStandardschriften schriften;
  const auto b = geoeffnet(testPdf(
      {{"", "/AF [6 0 R] /Annots [8 0 R]"}},
      {"<< /Type /Filespec /AFRelationship /Data /UF (messwerte.csv) /EF << /F 7 0 R >> >>",
       "<< /Type /EmbeddedFile /Length 3 >>\nstream\na;b\nendstream",
       "<< /Type /Annot /Subtype /FileAttachment /Rect [9 9 29 29] /FS << /F (fremd.txt) /EF << /F 7 0 R >> >> >>"}));
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::anhang, .punkte = {{90, 90}}, .text = "eigen.txt", .datei = Bytes("x")}));
  const PdfAErgebnis archiv = abwarten(b->speichernAlsPdfA());
  const std::string hinweise = verbunden(archiv.hinweise, " ");
  // The names come in alphabetical order, from the clip added here, the clip in the file and the
  // page's data.
  EXPECT_NE(hinweise.find("eigen.txt, fremd.txt, messwerte.csv"), std::string::npos) << hinweise;
  EXPECT_TRUE(PdfDatei(archiv.pdf).mitSchluessel("/EF").empty());

  std::string flach;  // keeps what belongs to the page
  abwarten(b->speichernAbgeflacht({.hinweis = [&](const std::string& h) { flach += h; }}));
  EXPECT_NE(flach.find(": eigen.txt, fremd.txt"), std::string::npos) << flach;
}

TEST(Seitenauswahl, Eingaben) {
  // The input counts from 1 and the result from 0; semicolons and blanks are allowed.
  EXPECT_EQ(bereichLesen("1-3; 5", 10), (SeitenWahl{0, 1, 2, 4}));
  EXPECT_EQ(bereichLesen(" UNGERADE ", 5), (SeitenWahl{0, 2, 4}));
  // Refused are a reversed range, page 0, a range without a proper end, an input without entries,
  // a page past the tenth and a number too large for an int.
  for (const char* falsch : {"2-1", "0", "4-x", ";;", "11", "99999999999"})
    EXPECT_THROW(bereichLesen(falsch, 10), FormatFehler);
  // Labels are compared without regard to case and outer blanks. "5" is no label, so it counts as
  // a page number and gives index 4.
  EXPECT_EQ(seiteZuEingabe(" iv ", {"i", "ii", "iii", "IV", std::nullopt}), 3);
  EXPECT_EQ(seiteZuEingabe("5", {"i", "ii", "iii", "IV", std::nullopt}), 4);
}

}  // namespace
}  // namespace ostrel
