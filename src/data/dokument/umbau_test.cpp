// Pages that move or are written anew: links, marks and labels follow, and edits made meanwhile are kept.
#include <gtest/gtest.h>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// For each page its links' targets, from 1; 0 leads nowhere.
std::string links(const Bytes& pdf) {
  // The object numbers come in page order, so a target's position in this list is its page number.
  // Targets follow one another without a separator, which stays readable for fewer than ten pages,
  // and a bar ends each page: "32||" is a page with two links, then one with none.
  const PdfDatei datei(pdf);
  const std::vector<int> seiten = datei.seitenNummern();
  PdfZiele ziele(datei);
  std::string aus;
  for (const int seite : seiten) {
    const PdfWert annotationen = datei.array(datei.objekt(seite)["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = datei.dict(a);
      if (!link["/Subtype"].istName("/Link")) continue;
      // A target may stand in the link's /Dest, in its action, or be just a name. The written-out
      // form is an array whose entry 0 refers to the page, so the three kinds can be compared in
      // the same way.
      const PdfWert ziel = ziele.ausgeschrieben(pdfZielVon(datei, link));
      // Object numbers are compared, so a link that still refers to a page object outside the page
      // tree is not found and counts as 0.
      const auto ort = std::ranges::find(seiten, ziel[0].verweis());
      aus += ort == seiten.end() ? "0" : std::to_string(ort - seiten.begin() + 1);
    }
    aus += "|";
  }
  return aus;
}

// Page 1 leads to 3 and 2, page 2 nowhere, page 3 to 1, page 4 to 3.
Bytes verlinkt() {
  const auto seite = [](const std::string& text, const std::string& annots) {
    return Testseite{"BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET", "/MediaBox [0 0 612 792] /Annots [" + annots + "]"};
  };
  // Pages take every second object number from 4: page 1 is 4, page 2 is 6, page 3 is 8, page 4 is
  // 10. The extra objects therefore start at 12, and the references in /Annots and /Dest rely on
  // that. With a page more or less they would have to be renumbered. The four links cover a direct
  // target, a named one and an action.
  return testPdf({seite("A", "12 0 R 13 0 R"), seite("B", ""), seite("C", "14 0 R"), seite("D", "15 0 R")},
                 {"<< /Type /Annot /Subtype /Link /Rect [10 10 50 20] /Dest [8 0 R /Fit] >>",
                  "<< /Type /Annot /Subtype /Link /Rect [10 30 50 40] /Dest (zwei) >>",
                  "<< /Type /Annot /Subtype /Link /Rect [10 10 50 20] /A << /S /GoTo /D [4 0 R /XYZ 0 700 0] >> >>",
                  "<< /Type /Annot /Subtype /Link /Rect [10 10 50 20] /Dest [8 0 R /Fit] >>"},
                 "/Names << /Dests << /Names [(zwei) [6 0 R /Fit]] >> >>");
}

// The target is kept as text, "seite:" and a page number from 1, while the page indices passed to
// the editing methods start at 0. Tests read this text to see whether it was adjusted.
AnmerkungPtr linkZu(int seite) {
  return neueAnmerkung(
      {.art = AnmerkungsArt::link, .punkte = {{100, 120}, {200, 100}}, .text = "seite:" + std::to_string(seite)});
}

// Cropping or resizing replaces a page with a newly written one. Page 3 is the target of pages 1
// and 4 and itself leads to 1, so writing it anew tests both directions at once; page 1 then
// follows as a separate step.
TEST(Umbau, LinksFindenNeuGeschriebeneSeiten) {
  const auto b = geoeffnet(verlinkt());
  EXPECT_EQ(links(abwarten(b->speichern())), "32||1|3|");
  abwarten(b->zuschneiden({2}, {{2, {0, 0, 300, 750}}}));
  EXPECT_EQ(links(abwarten(b->speichern())), "32||1|3|");
  abwarten(b->zuschneiden({0}, {{0, {0, 0, 300, 750}}}));
  abwarten(b->groesseAendern({2}, 0, 0, true, 600, 600));  // a second time
  // The order becomes B, C, D, A. C leads to A, now 4; D to C, now 2; A to C and B, now 2 and 1.
  // That gives "|4|2|21|".
  b->verschieben(0, 3);
  EXPECT_EQ(links(abwarten(b->speichern())), "|4|2|21|");
  // C, D, A remain. A's second link has lost its page and yields 0, while its first still finds C
  // at 1.
  b->loeschen({0});  // "B"
  EXPECT_EQ(links(abwarten(b->speichern())), "3|1|10|");
  // Three steps go back: the deletion, the move and the second resizing. The two crops stay, so
  // the links must also hold for pages that are still in their rewritten form.
  for (int i = 0; i < 3; ++i) b->rueckgaengig();
  EXPECT_EQ(links(abwarten(b->speichern())), "32||1|3|");
  EXPECT_EQ(seitenTexte(*b), "A|B|C|D");
}

TEST(Umbau, LesezeichenBleibenAnIhrerStelle) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 300 400]"}}));
  // The height is measured from the bottom of the page. Cropping away the lowest 100 turns 200
  // into 100, and enlarging 300 x 300 to 600 x 600 doubles that to 200 again. Undoing must walk
  // the same values backwards.
  b->lesezeichenSetzen({{.titel = "Hier", .ziel = {b->seiten()[0]->document(), 1}, .oben = 200}});
  const auto oben = [&] { return abwarten(b->inhalt()).eintraege.at(0).oben.value_or(-1); };
  abwarten(b->zuschneiden({0}, {{0, {0, 100, 300, 400}}}));
  EXPECT_DOUBLE_EQ(oben(), 100);
  abwarten(b->groesseAendern({0}, 0, 0, true, 600, 600));
  EXPECT_DOUBLE_EQ(oben(), 200);
  const PdfRoh roh(abwarten(b->speichern()));
  // The saved destination is an array of page, /XYZ, left, top and zoom, so index 3 is the top. It
  // must agree with what inhalt() reports before saving.
  EXPECT_EQ(roh.wert(roh.dict(roh.katalog()["/Outlines"])["/First"], "/Dest")[3].zahl(0), 200);
  b->rueckgaengig();
  EXPECT_DOUBLE_EQ(oben(), 100);
  b->rueckgaengig();
  EXPECT_DOUBLE_EQ(oben(), 200);
}

// A unit of a plotter's sheet is longer than a point.
TEST(Umbau, RaenderWerdenAufDemPapierGemessen) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 400 500] /UserUnit 2"}, {"", "/MediaBox [0 0 400 500]"}}));
  // The margin is given in points on paper. On page 1 a unit is two points, so 100 points take 50
  // units from 400 and leave 350; on page 2 they take 100 and leave 300.
  abwarten(b->zuschneiden({0, 1}, {}, Raender{.links = 100}));
  EXPECT_NEAR(b->seiten()[0]->width(), 350, 0.1);
  EXPECT_NEAR(b->seiten()[1]->width(), 300, 0.1);
}

// What keeps its size is as large on paper as before.
TEST(Umbau, InhaltBehaeltSeineGroesseAufDemPapier) {
  const auto b = geoeffnet(testPdf({{"0 g 0 0 100 100 re f", "/MediaBox [0 0 400 500] /UserUnit 2"}}));
  // The fourth argument is false, so the content is not fitted to the new size. The square is 100
  // units of two points, 200 points on paper, and must reach to 200 on the new page, where a unit
  // is one point.
  abwarten(b->groesseAendern({0}, 0, 0, false, 1000, 1200));
  EXPECT_NEAR(b->seiten()[0]->width(), 1000, 0.1);
  const auto rahmen = abwarten(inhaltsRahmen(b->seiten()[0], 0));
  ASSERT_TRUE(rahmen);
  EXPECT_NEAR(rahmen->rechts, 200, 2);
}

TEST(Umbau, EigeneLinksFolgenIhrerSeite) {
  const auto b = geoeffnet(textSeiten(4));
  const auto ziel = [&](int seite) { return b->eintraege()[size_t(seite)]->anmerkungen.at(0)->text; };
  b->anmerkungHinzufuegen(0, linkZu(3));
  // Page 3 moves to the front, giving 3, 1, 2, 4. The link sits on page 1, now at index 1, and its
  // text must change from "seite:3" to "seite:1" although its own page was not edited.
  b->verschieben(2, 0);
  EXPECT_EQ(ziel(1), "seite:1");
  b->duplizieren({1});
  EXPECT_EQ(ziel(2), "seite:1");
  // A blank page in front shifts the target to 2. With the copy of page 1 there are now six pages,
  // and both the original and the copy must lead to the same page.
  abwarten(b->leereSeitenEinfuegen(-1));
  EXPECT_EQ(ziel(2), "seite:2");
  EXPECT_EQ(links(abwarten(b->speichern())), "||2|2|||");
  // The extract holds the target page and the copied page with the link, so the link leads to page
  // 1 of the extract rather than to page 2.
  EXPECT_EQ(links(abwarten(b->extrahieren({1, 3}))), "|1|");

  // Links of another file count its own pages.
  const auto c = geoeffnet(textSeiten(2));
  c->anmerkungHinzufuegen(0, linkZu(2));
  // The two pages go in at index 1, so their link to their own page 2 becomes 3. The older link's
  // target is pushed from 2 to 4 by the same insertion, and the two must not be mixed up.
  abwarten(b->einfuegen(abwarten(c->speichern()), "zwei.pdf", 1));
  EXPECT_EQ(ziel(1), "seite:3");
  EXPECT_EQ(ziel(4), "seite:4");

  // The target itself goes. The annotation stays on its page with an empty text, and undoing
  // restores the number it had before.
  b->loeschen({3});
  EXPECT_EQ(ziel(3), "");
  b->rueckgaengig();
  EXPECT_EQ(ziel(4), "seite:4");
}

// Starts the work, lets `waehrend` edit the document before it is done, and waits for both.
template <class T>
void gleichzeitig(Aufgabe<T> arbeit, const std::function<void()>& waehrend) {
  // The lambda captures nothing and takes its values as parameters, because a coroutine keeps its
  // parameters in its own frame but not the captures of a temporary lambda. `waehrend` may stay a
  // reference: abwarten does not return before the coroutine has ended.
  abwarten([](Aufgabe<T> arbeit, const std::function<void()>& waehrend) -> Aufgabe<> {
    const Signal<std::exception_ptr> fertig;
    // The work runs as a task of its own, so that the outer coroutine gets control back at the
    // first point where the work has to wait. The signal is handed over by value; setting the copy
    // wakes the one who waits for the original.
    starten([](Aufgabe<T> arbeit, Signal<std::exception_ptr> fertig) -> Aufgabe<> {
      std::exception_ptr fehler;
      try {
        (void)co_await arbeit;
      } catch (...) {
        // The exception is carried over to the outer coroutine, since nobody awaits the started
        // task. Without this a failure would not reach the test.
        fehler = std::current_exception();
      }
      fertig.setzen(fehler);
    }(std::move(arbeit), fertig));
    // This must come after starten: the edits are meant to meet work that has already taken up its
    // pages.
    waehrend();
    // An empty pointer means success. Otherwise the error is thrown here, where abwarten passes it
    // on, so that EXPECT_THROW around the whole call can see it.
    if (const std::exception_ptr fehler = co_await fertig) std::rethrow_exception(fehler);
  }(std::move(arbeit), waehrend));
}

TEST(Umbau, BearbeitungenWaehrendDesSchreibensBleiben) {
  const auto b = geoeffnet(textSeiten(4));
  b->anmerkungHinzufuegen(1, testRechteck());
  // Pages 2 and 3 are being cropped while page 3 is deleted, page 2 gets another annotation and
  // the order is reversed. The finished crop must find page 2 where it now stands and must not
  // bring page 3 back.
  gleichzeitig(b->zuschneiden({1, 2}, {{1, {50, 50, 350, 750}}, {2, {0, 0, 200, 750}}}), [&] {
    b->anmerkungHinzufuegen(1, testRechteck({150, 300, 250, 400}));
    b->loeschen({0, 2});  // 2 and 4 remain
    b->umkehren();
  });
  EXPECT_EQ(seitenTexte(*b), "Seite 4|Seite 2");
  EXPECT_EQ(b->seiten()[1]->width(), 300);
  ASSERT_EQ(b->eintraege()[1]->anmerkungen.size(), 2u);
  // Both annotations are shifted by the crop's corner at (50, 50), the one from before the work
  // and the one added meanwhile: {150, 300, 250, 400} becomes {100, 250, 200, 350}.
  EXPECT_EQ(b->eintraege()[1]->anmerkungen[0]->rahmen(), (PdfRechteck{50, 50, 150, 150}));
  EXPECT_EQ(b->eintraege()[1]->anmerkungen[1]->rahmen(), (PdfRechteck{100, 250, 200, 350}));

  const SeitenStand vorher = b->stand();
  // The page to be replaced disappears during the work, so there is no place for the result and
  // the call fails. The deletion itself stands. One undo then leads back to `vorher`, which shows
  // that the failed replacement left no step of its own.
  EXPECT_THROW(gleichzeitig(b->seitenErsetzen(0, 1, textSeiten(1, "Neu"), "neu.pdf", 0, 1), [&] { b->loeschen({0}); }),
               ZustandFehler);
  EXPECT_EQ(seitenTexte(*b), "Seite 2");
  b->rueckgaengig();
  EXPECT_EQ(b->stand(), vorher);

  // Sources of pages that are being written stay open.
  abwarten(b->einfuegen(textSeiten(1, "Fremd"), "fremd.pdf"));
  Bytes pdf;
  // The document pointer is copied into the coroutine, while `pdf` is a reference to the variable
  // above, which outlives the wait and receives the file.
  gleichzeitig([](auto b, Bytes& pdf) -> Aufgabe<> { pdf = co_await b->speichern(); }(b, pdf),
               [&] {
                 // Undoing takes the foreign page out, and the edits that follow leave no redo
                 // that would need it. Four turns add up to a full one, so the page looks as
                 // before. The save must still contain "Fremd 1", as it was when saving began.
                 b->rueckgaengig();
                 for (int i = 0; i < 4; ++i) b->drehen({0});
               });
  EXPECT_EQ(seitenTexte(*geoeffnet(pdf)), "Seite 4|Seite 2|Fremd 1");
  b->drehen({0});
  b->drehen({0});
  EXPECT_EQ(b->quellen().size(), 2u);  // the file, and the cropped pages
}

// Page numbers that are drawn for good must be those of the document, and so must numbers in messages.
TEST(Umbau, SeitenzahlenBleiben) {
  const auto b = geoeffnet(textSeiten(4));
  std::vector<std::string> hinweise;
  b->beiHinweisen = [&](std::vector<std::string> h) { hinweise = std::move(h); };
  // With start number 100 and six digits, page 1 gets "1/4 000100" and page 2 "2/4 000101". After
  // the swap below the numbers belong to the positions, so the same texts are expected although
  // other pages carry them.
  b->zusatzSetzen({.text = "{seite}/{seiten} {nr}", .lage = ZusatzLage::untenMitte, .startnummer = 100, .stellen = 6});
  abwarten(b->zuschneiden({1, 2}, {{1, {0, 0, 500, 750}}, {2, {0, 0, 500, 750}}}));
  b->tauschen(0, 3);  // the numbers go on counting
  const std::string gespeichert = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  for (const char* zahl : {"1/4 000100", "2/4 000101", "3/4 000102"})
    EXPECT_NE(gespeichert.find(zahl), std::string::npos) << gespeichert;
  b->tauschen(0, 3);
  // The text "Fehlt" is not on the page, so one message comes back. It must name page 4, the
  // position in the document counted from 1, for index 3.
  hinweise = abwarten(b->textAendern(3, {.rechteck = {0, 0, 9, 9}, .alt = "Fehlt", .neu = "Neu"})).hinweise;
  ASSERT_EQ(hinweise.size(), 1u);
  EXPECT_NE(hinweise[0].find("4"), std::string::npos) << hinweise[0];
}

TEST(Umbau, SeitenZaehlenImAuszug) {
  const auto b = geoeffnet(textSeiten(2));
  abwarten(b->einfuegen(textSeiten(2, "Fremd"), "fremd.pdf"));
  b->zusatzSetzen({.text = "{seite}/{seiten}", .lage = ZusatzLage::untenMitte});
  // The extract has two pages, taken from two different sources, yet they keep the numbers of the
  // whole: indices 1 and 3 read "2/4" and "4/4".
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->extrahieren({1, 3}))));
  EXPECT_NE(texte.find("2/4"), std::string::npos) << texte;
  EXPECT_NE(texte.find("4/4"), std::string::npos) << texte;
}

// Scans are prepared and names redacted after a bundle was numbered.
TEST(Umbau, SeitenzahlenWartenAuchAufBildernUndNebenSchwaerzungen) {
  const auto b = geoeffnet(textSeiten(4));
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  // This turns page 2 into a picture. Its number must stay out of the picture, or it could no
  // longer change when a page is deleted.
  abwarten(b->geradeRichten({1}, {}, "umkehren"));
  const auto schwaerzen = [&](int seite, double y) {
    b->anmerkungHinzufuegen(seite,
                            neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{20, y + 8}, {560, y}}}));
  };
  // On page 3 the bar lies in the middle of the sheet, away from the number; on page 4 it covers
  // the number at the bottom. The first number must go on counting, the second must be gone for
  // good.
  schwaerzen(2, 400);
  schwaerzen(3, 28);
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  // Pages 2, 3 and 4 remain and become 1, 2 and 3 of 3. The last number was blacked out, so "3 von
  // 3" may not appear, and no page may still say "von 4".
  b->loeschen({0});
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  for (const char* zahl : {"1 von 3", "2 von 3"}) EXPECT_NE(texte.find(zahl), std::string::npos) << texte;
  EXPECT_EQ(texte.find("von 4"), std::string::npos) << texte;
  EXPECT_EQ(texte.find("3 von 3"), std::string::npos) << "it was redacted";
}

// Another header has pushed it a line further in.
TEST(Umbau, GeschwaerzteKopfzeilenWartenNicht) {
  const auto gestern = geoeffnet(textSeiten(1));
  gestern->zusatzSetzen({.text = "Akte 7"});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  b->zusatzSetzen({.text = "Quastenberg"});
  // "Akte 7" already stands at the bottom, so the new line is set further in, at the height of
  // this bar. The redaction has to be compared with the place where the line is really drawn, not
  // with the one it would have on an empty page.
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{200, 52}, {400, 40}}}));
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  EXPECT_NE(texte.find("Akte 7"), std::string::npos) << texte;
  // Half the word is searched for, so that a remainder left beside the bar is noticed too.
  EXPECT_EQ(texte.find("Quasten"), std::string::npos) << texte;
}

// Numbers that were saved yesterday would be part of the picture, and today's would lie on them.
TEST(Umbau, GespeicherteZahlenWerdenNichtTeilDesBildes) {
  const auto gestern = geoeffnet(textSeiten(2));
  gestern->zusatzSetzen({.text = "Beleg {seite} von {seiten}", .groesse = 14, .farbe = 0xFFC62828});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  abwarten(b->geradeRichten({0, 1}, {}, "umkehren"));
  const auto texte = [&] { return seitenTexte(*geoeffnet(abwarten(b->speichern()))); };
  // The comparison is exact: the pages' own text is gone into the picture, and the numbers alone
  // are still text, once on each page.
  EXPECT_EQ(texte(), "Beleg 1 von 2|Beleg 2 von 2");
  const SeitenZusatz& zahl = b->eintraege()[0]->zusaetze.at(0);
  // The lifted number takes part in the inversion: C6 becomes 39 and 28 becomes D7, so 0xFFC62828
  // turns into 0xFF39D7D7, with alpha left as it is.
  EXPECT_EQ(std::pair(zahl.groesse, zahl.farbe), std::pair(14.0, 0xFF39D7D7)) << "black would be black on black";
  b->loeschen({0});
  // Numbers taken from a saved file are not counted anew when a page goes. They change when a new
  // header is set, as the next step does.
  EXPECT_EQ(texte(), "Beleg 2 von 2");
  b->zusatzSetzen({.text = "Blatt {seite}"});
  EXPECT_EQ(texte(), "Blatt 1");

  // Two at one place, one of them of today: both stay.
  const auto c = geoeffnet(abwarten(gestern->speichern()));
  c->zusatzSetzen({.text = "Jahr {seite}"});
  abwarten(c->geradeRichten({0, 1}, {}, "grau"));
  const Bytes beide = abwarten(c->speichern());
  EXPECT_EQ(seitenTexte(*geoeffnet(beide)), "Beleg 1 von 2\r\nJahr 1|Beleg 2 von 2\r\nJahr 2");
  const auto d = geoeffnet(beide);
  abwarten(d->geradeRichten({0, 1}, {}, "grau"));
  // The saved file holds both lines as page content. Straightening has to recognise the two at one
  // place and lift out both, not just the first.
  EXPECT_EQ(d->eintraege()[0]->zusaetze.size(), 2u);

  // New numbers wait already: the old ones stay away.
  const auto neu = geoeffnet(abwarten(gestern->speichern()));
  neu->loeschen({0});
  neu->zusatzSetzen({.text = "Beleg {seite} von {seiten}"});
  abwarten(neu->geradeRichten({0}, {}, "grau"));
  // The old number on the remaining page is "Beleg 2 von 2". It had already given way to the
  // waiting one, so turning the page into a picture must neither draw it in nor lift it out as a
  // second number.
  EXPECT_EQ(seitenTexte(*geoeffnet(abwarten(neu->speichern()))), "Beleg 1 von 1");
}

// Numbers of another day are recognised by their corner: there they stay when pages are cropped or enlarged.
TEST(Umbau, ZahlenWeichenAuchAufBeschnittenenUndGroesserenSeiten) {
  const auto gestern = geoeffnet(textSeiten(3));
  gestern->zusatzSetzen({.text = "{seite} von {seiten}", .lage = ZusatzLage::obenRechts});
  gestern->zusatzSetzen({.text = "{seite} von {seiten}", .lage = ZusatzLage::untenMitte});
  gestern->zusatzSetzen({.text = "Akte 7", .lage = ZusatzLage::untenLinks});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  // Cropping and enlarging move the old numbers away from where they would be looked for on a page
  // of that size. The page at index 1 is not scaled but placed in the middle of a larger sheet.
  abwarten(b->zuschneiden({0}, {{0, {10, 12, 560, 780}}}));
  abwarten(b->groesseAendern({1}, 0.5, 0.5, false, 842, 1191));
  b->loeschen({2});
  b->zusatzSetzen({.text = "{seite} von {seiten}", .lage = ZusatzLage::untenMitte});
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  for (const char* neu : {"1 von 2", "2 von 2"}) EXPECT_NE(texte.find(neu), std::string::npos) << texte;
  for (const char* oben : {"1 von 3", "2 von 3"}) {  // the other corner was not asked for
    EXPECT_NE(texte.find(oben), std::string::npos) << texte;
    // First and last occurrence being the same means the text stands there once. The check before
    // it is needed, because both searches also agree when nothing is found.
    EXPECT_EQ(texte.find(oben), texte.rfind(oben)) << texte;
  }
  EXPECT_NE(texte.find("Akte 7"), std::string::npos) << texte;
}

// In journals, left and right pages have different headers. Where a page is taken out, all later ones change sides.
TEST(Umbau, SeitenNehmenKeineKopfzeileMitAufDieAndereSeite) {
  struct Fall {
    const char* rechts;
    ZusatzLage lage;
    const char* links;
    ZusatzLage dort;
  };
  for (const Fall& f : {Fall{"ZDS {nr}", ZusatzLage::obenRechts, "{nr} ZDS", ZusatzLage::obenLinks},
                        Fall{"Siele {nr}", ZusatzLage::untenMitte, "Meier {nr}", ZusatzLage::untenMitte}}) {
    const auto setzen = [&](const std::shared_ptr<PdfBearbeitung>& b) {
      SeitenWahl rechte, linke;
      // Index 0 is page 1, a right-hand page, so odd indices are the left ones. The sides are
      // worked out from the current positions, which is why this has to run after the deletion.
      for (int i = 0; i < b->seitenzahl(); ++i) (i % 2 ? linke : rechte).insert(i);
      b->zusatzSetzen({.text = f.rechts, .lage = f.lage, .startnummer = 433}, rechte);
      b->zusatzSetzen({.text = f.links, .lage = f.dort, .startnummer = 433}, linke);
    };
    const auto ergebnis = [&](const std::shared_ptr<PdfBearbeitung>& b) {
      b->loeschen({1});
      setzen(b);
      return seitenTexte(*geoeffnet(abwarten(b->speichern())));
    };
    // The pages without earlier headers give the pattern. The same steps must lead to the same
    // text when the headers are still waiting and when they come from a saved file, even though
    // former left pages now carry the right-hand header.
    const std::string richtig = ergebnis(geoeffnet(textSeiten(6)));
    const auto heute = geoeffnet(textSeiten(6));
    setzen(heute);
    const auto gestern = geoeffnet(abwarten(heute->speichern()));
    EXPECT_EQ(ergebnis(heute), richtig);
    EXPECT_EQ(ergebnis(gestern), richtig);
    const auto scans = geoeffnet(abwarten(heute->speichern()));
    abwarten(scans->geradeRichten({0, 1, 2, 3, 4}, {}, "grau"));  // with their numbers
    const std::string gescannt = ergebnis(scans);
    // The page that had 436 has moved forward and is due another number. Had its old one survived
    // beside the new ones, 436 would be found at two places.
    EXPECT_EQ(gescannt.find("436"), gescannt.rfind("436")) << gescannt;
  }
}

// What a file has said is not to change with the next one.
TEST(Umbau, GespeicherteZahlenBleiben) {
  const auto b = geoeffnet(textSeiten(3));
  const auto texte = [&] { return seitenTexte(*geoeffnet(abwarten(b->speichern()))); };
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  b->loeschen({0});
  EXPECT_NE(texte().find("1 von 2"), std::string::npos) << texte();
  // Up to here the numbers follow the pages, so the deletion above gave "1 von 2". From now on
  // they count as said: after the next deletion the remaining page still reads "2 von 2", until a
  // header is set again.
  b->alsGespeichertMerken();
  b->loeschen({0});
  EXPECT_NE(texte().find("2 von 2"), std::string::npos) << texte();
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  EXPECT_NE(texte().find("1 von 1"), std::string::npos) << texte();
}

// They had given way to numbers that another header replaces after the save, or that are corrected.
TEST(Umbau, ZahlenVonGesternKommenNichtWieder) {
  const auto gestern = geoeffnet(textSeiten(3));
  gestern->zusatzSetzen({.text = "{seite} von {seiten}"});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  const auto texte = [&] { return seitenTexte(*geoeffnet(abwarten(b->speichern()))); };
  b->loeschen({0});
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  EXPECT_EQ(texte().find("von 3"), std::string::npos) << texte();
  b->alsGespeichertMerken();
  // Two headers in a row, because the second replaces the first, which had replaced the numbers.
  // At neither step may the numbers show through, be it those saved last or the older ones still
  // in the opened file.
  for (const char* kunde : {"Kunde Meier", "Kunde Schulz"}) {
    b->zusatzSetzen({.text = kunde});
    EXPECT_NE(texte().find(kunde), std::string::npos) << texte();
    EXPECT_EQ(texte().find(" von "), std::string::npos) << texte();
  }
  // This returns to the numbers "1 von 2". The rectangle in the corner does not cover them; the
  // line is recognised by its old wording. Correcting it must keep the older number below it
  // hidden as well.
  for (int i = 0; i < 2; ++i) b->rueckgaengig();
  abwarten(b->textAendern(0, {.rechteck = {0, 0, 9, 9}, .alt = "1 von 2", .neu = "Blatt 1 von 2"}));
  EXPECT_NE(texte().find("Blatt 1 von 2"), std::string::npos) << texte();
  EXPECT_EQ(texte().find("von 3"), std::string::npos) << texte();
  // The correction and the setting of numbers go back, but not the deletion. The first remaining
  // page is the second of the opened file and shows that file's own "2 von 3" again.
  for (int i = 0; i < 2; ++i) b->rueckgaengig();
  EXPECT_NE(texte().find("2 von 3"), std::string::npos) << "as it was opened";
}

// Its words are corrected after pages have gone: the numbers were none of that.
TEST(Umbau, KorrigierteKopfzeilenZaehlenWeiter) {
  const auto b = geoeffnet(textSeiten(3));
  b->zusatzSetzen({.text = "Seite {seite} von {seiten}, Juni"});
  abwarten(b->speichern());
  b->alsGespeichertMerken();
  b->loeschen({0});
  // The numbers are equal in the old and the new wording, so just the month changes and the
  // placeholders stay. The line then counts the remaining pages: "Seite 2 von 2, Juli".
  abwarten(b->textAendern(1, {.rechteck = {0, 0, 9, 9}, .alt = "Seite 3 von 3, Juni", .neu = "Seite 3 von 3, Juli"}));
  // Here a number itself was changed, from 2 to 7. It is taken literally, together with its "von
  // 3", and does not count on.
  abwarten(b->textAendern(0, {.rechteck = {0, 0, 9, 9}, .alt = "Seite 2 von 3, Juni", .neu = "Seite 7 von 3, Juni"}));
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  EXPECT_NE(texte.find("Seite 2 von 2, Juli"), std::string::npos) << texte;
  EXPECT_NE(texte.find("Seite 7 von 3, Juni"), std::string::npos) << "typed by hand: " << texte;
}

TEST(Umbau, EntfernteKopfzeilenHolenKeineVonGesternZurueck) {
  const auto gestern = geoeffnet(textSeiten(2));
  gestern->zusatzSetzen({.text = "{seite} von {seiten}"});
  gestern->zusatzSetzen({.text = "Akte 7", .lage = ZusatzLage::obenLinks});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  const auto texte = [&] { return seitenTexte(*geoeffnet(abwarten(b->speichern()))); };
  b->loeschen({0});
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  EXPECT_NE(texte().find("1 von 1"), std::string::npos) << texte();
  b->alsGespeichertMerken();
  // Removing today's numbers must not uncover the ones they had replaced. "Akte 7" belongs to the
  // opened file and was not replaced, so it stays.
  b->zusaetzeEntfernen(false);
  EXPECT_EQ(texte().find(" von "), std::string::npos) << texte();
  EXPECT_NE(texte().find("Akte 7"), std::string::npos) << texte();
  b->rueckgaengig();
  EXPECT_NE(texte().find("1 von 1"), std::string::npos) << texte();
}

TEST(Umbau, GraueUndGeschwaerzteSeitenBekommenNeueZahlenAnStelleDerAlten) {
  const auto b = geoeffnet(textSeiten(3));
  const auto texte = [&] { return seitenTexte(*geoeffnet(abwarten(b->speichern()))); };
  b->zusatzSetzen({.text = "Seite {seite} von {seiten}", .farbe = 0xFFFF0000});
  abwarten(b->inGraustufen({}, false));
  const uint32_t farbe = b->eintraege()[0]->zusaetze.at(0).farbe;
  // The shift and mask pick out red and blue. The header was pure red, so they are equal here once
  // the waiting header has been turned grey along with the page.
  EXPECT_EQ(farbe >> 16 & 255, farbe & 255) << "grey";
  b->loeschen({0});
  EXPECT_NE(texte().find("Seite 1 von 2"), std::string::npos) << texte();
  for (int i = 0; i < 2; ++i)  // close to the line, not on it
    b->anmerkungHinzufuegen(i, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{20, 60}, {90, 50}}}));
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  EXPECT_NE(texte().find("Seite 1 von 2"), std::string::npos) << texte();
  // After grey conversion and redaction the number must still be replaceable. If it had become
  // part of the page, " von " would remain beside the new text.
  b->zusatzSetzen({.text = "Blatt {seite}"});
  EXPECT_NE(texte().find("Blatt 2"), std::string::npos) << texte();
  EXPECT_EQ(texte().find(" von "), std::string::npos) << texte();
}

TEST(Umbau, WasserzeichenLiegenNichtAufeinander) {
  const auto gestern = geoeffnet(textSeiten(1));
  gestern->zusatzSetzen({.text = "ENTWURF", .lage = ZusatzLage::mitte, .groesse = 72, .winkel = 45});
  gestern->zusatzSetzen({.text = "Akte 7"});
  const auto b = geoeffnet(abwarten(gestern->speichern()));
  // Size and wording differ from the old watermark, but both stand slanted in the middle of the
  // page. The new one therefore takes the old one's place, while the line at the edge is left
  // alone.
  b->zusatzSetzen({.text = "VERKAUFT", .lage = ZusatzLage::mitte, .groesse = 60, .winkel = 45});
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  for (const char* da : {"VERKAUFT", "Akte 7"}) EXPECT_NE(texte.find(da), std::string::npos) << texte;
  EXPECT_EQ(texte.find("ENTWURF"), std::string::npos) << texte;
}

TEST(Umbau, LangeKopfzeilenLiegenNichtAufeinander) {
  const auto b = geoeffnet(textSeiten(1));
  b->zusatzSetzen({.text = "Konzernabschluss 2026, Kranich Logistik GmbH & Co. KG", .lage = ZusatzLage::obenLinks});
  b->zusatzSetzen({.text = "Entwurf vom 12. Mai 2027", .lage = ZusatzLage::obenMitte});
  b->zusatzSetzen({.text = "Blatt {seite}", .lage = ZusatzLage::obenRechts});
  const auto gespeichert = geoeffnet(abwarten(b->speichern()));
  const auto text = abwarten(gespeichert->seiten()[0]->loadText());
  // There is a rectangle for each character of the full text, so the position of a word's first
  // letter gives its height. If the word is missing, at() throws and the test fails instead of
  // reading elsewhere.
  const auto hoehe = [&](std::u16string_view wort) { return text->charRects.at(text->fullText.find(wort)).mitte().y; };
  // Heights grow upwards. The long text on the left reaches into the middle, so the middle one
  // moves a line down, while left and right do not touch and share one line.
  EXPECT_GT(hoehe(u"Konzern"), hoehe(u"Entwurf") + 8);
  EXPECT_NEAR(hoehe(u"Konzern"), hoehe(u"Blatt"), 2) << "it has room there";
}

TEST(Umbau, ErsetzteSeitenBleibenNummeriert) {
  const auto b = geoeffnet(textSeiten(3));
  // Each call replaces the middle page again before it saves, so this is more than a query and
  // adds an undo step.
  const auto text = [&] {
    abwarten(b->seitenErsetzen(1, 1, textSeiten(1, "Neu"), "neu.pdf", 0, 1));
    return seitenTexte(*geoeffnet(abwarten(b->speichern())));
  };
  b->zusatzSetzen({.text = "{seite} von {seiten}"});
  EXPECT_NE(text().find("2 von 3"), std::string::npos);
  // One page gives way to two, so the document has four pages and the second new one must be
  // numbered "3 von 4".
  abwarten(b->seitenErsetzen(1, 1, textSeiten(2, "Neu"), "neu.pdf", 0, 2));
  EXPECT_NE(seitenTexte(*geoeffnet(abwarten(b->speichern()))).find("3 von 4"), std::string::npos);
  b->rueckgaengig();
  b->alsGespeichertMerken();
  b->loeschen({2});
  EXPECT_NE(text().find("2 von 3"), std::string::npos);  // as the file has said it
  const Bytes auszug = abwarten(b->extrahieren({1}));
  // The extract already contains the number as text on its page. Put back in place of the same
  // page, it must not get the waiting number on top.
  abwarten(b->seitenErsetzen(1, 1, auszug, "verbessert.pdf", 0, 1));
  const std::string danach = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  EXPECT_EQ(danach.find("2 von 3"), danach.rfind("2 von 3")) << "it has its number already";
}

TEST(Umbau, KopfzeilenLassenSichVerbessern) {
  const auto b = geoeffnet(textSeiten(2));
  b->zusatzSetzen({.text = "Entwurf {seite} von {seiten}", .lage = ZusatzLage::obenMitte});
  const auto aendern = [&](int seite, const std::string& alt, const std::string& neu) {
    return abwarten(b->textAendern(seite, {.rechteck = {0, 0, 9, 9}, .alt = alt, .neu = neu})).hinweise;
  };
  EXPECT_TRUE(aendern(0, "Entwurf 1 von 2", "Vertrag 1 von 2").empty());
  EXPECT_TRUE(aendern(0, "Vertrag 1 von 2", "Vertrag 1 von 2, neu").empty());
  EXPECT_TRUE(aendern(1, "Entwurf 2 von 2", "Entwurf 7 von 2").empty());
  // After the swap the first page is second. Its corrected words kept their placeholders and now
  // say "Vertrag 2 von 2, neu"; the 7 on the other page was typed and stays 7.
  b->tauschen(0, 1);
  const std::string texte = seitenTexte(*geoeffnet(abwarten(b->speichern())));
  EXPECT_NE(texte.find("Vertrag 2 von 2, neu"), std::string::npos) << texte;
  EXPECT_NE(texte.find("Entwurf 7 von 2"), std::string::npos) << texte;
}

// What programs book stands in an attached file. It does not change with the pages' text, nor go along with pages.
TEST(Umbau, EineERechnungBleibtWoUndWieSieIst) {
  const std::string xmp =
      "<x:xmpmeta xmlns:x='a' xmlns:rdf='b' xmlns:fx='c'><rdf:RDF><rdf:Description fx:Version='1.0'>"
      "<fx:DocumentFileName>factur-x.xml</fx:DocumentFileName></rdf:Description></rdf:RDF></x:xmpmeta>";
  const std::string anhang = "/Names << /EmbeddedFiles << /Names [(factur-x.xml) 6 0 R] >> >>";
  // The two runs differ in the catalog's /Metadata entry alone. Without it the same attached file
  // is an ordinary attachment, and no message is expected.
  for (const bool rechnung : {true, false}) {
    const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 700 Td (Preis 12,90) Tj ET"}},
                                     {"<< /Type /Filespec /F (factur-x.xml) /EF << /F 7 0 R >> >>",
                                      strom("<Rechnung/>", "/Type /EmbeddedFile"), strom(xmp, "/Type /Metadata")},
                                     anhang + (rechnung ? " /Metadata 8 0 R" : "")));
    const auto aendern = [&](const std::string& alt, const std::string& neu) {
      return abwarten(b->textAendern(0, {.rechteck = {45, 690, 130, 715}, .alt = alt, .neu = neu})).hinweise.size();
    };
    // The first change of text on an invoice is reported once, as the attached data still has the
    // old price. The second change is made without another message.
    EXPECT_EQ(aendern("Preis 12,90", "Preis 13,50"), rechnung ? 1u : 0u);
    EXPECT_EQ(aendern("Preis 13,50", "Preis 13,60"), 0u);
    int hinweise = 0;
    // The attachment stays behind in both cases, but leaving it out is worth a message just for
    // the invoice.
    const auto auszug = geoeffnet(abwarten(b->extrahieren({0}, false, [&](const std::string&) { ++hinweise; })));
    EXPECT_TRUE(auszug->anhaenge().empty());
    EXPECT_EQ(hinweise, rechnung ? 1 : 0);
  }
}

TEST(Umbau, ObjekteEinerGeaendertenSeite) {
  const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 700 Td (Kurz) Tj ET 1 0 0 rg 50 600 40 40 re f"}}));
  abwarten(b->textAendern(0, {.rechteck = {45, 690, 120, 715}, .alt = "Kurz", .neu = "Ein viel laengerer Text"}));
  const std::vector<SeitenObjekt> objekte = abwarten(b->objekteLesen(0));
  // Type 1 is text and type 2 a drawn shape here. A width above 80 shows that the objects are read
  // from the corrected page, since the short word would be far narrower.
  const auto breiter = std::ranges::find_if(objekte, [](const SeitenObjekt& o) { return o.typ == 1; });
  ASSERT_NE(breiter, objekte.end());
  EXPECT_GT(breiter->rahmen.breite(), 80);
  const auto kasten = std::ranges::find(objekte, 2, &SeitenObjekt::typ);
  ASSERT_NE(kasten, objekte.end());
  abwarten(b->objekteAendern(0, {{.index = kasten->index, .loeschen = true}}));
  EXPECT_EQ(std::ranges::count(abwarten(b->objekteLesen(0)), 2, &SeitenObjekt::typ), 0);
  EXPECT_NE(seitenTexte(*b).find("Ein viel laengerer Text"), std::string::npos);
  // The text correction and the deletion of the square were two calls, yet a single undo takes
  // back both.
  b->rueckgaengig();
  EXPECT_EQ(seitenTexte(*b), "Kurz") << "one step";
}

TEST(Umbau, ErkannterTextGehtMitSeinemBild) {
  const std::string bild = " BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q ";
  // Each picture is one grey pixel stretched to 200 x 100, the first from y 600 and the second
  // from y 400. The text is invisible (3 Tr), as under a scan: "Weg" at 650 lies on the first
  // picture, "Bleibt" at 450 on the second.
  const auto b = geoeffnet(testPdf({{"q 200 0 0 100 50 600 cm" + bild + "q 200 0 0 100 50 400 cm" + bild +
                                     "BT /F1 12 Tf 50 650 Td 3 Tr (Weg) Tj 0 -200 Td (Bleibt) Tj ET"}}));
  const auto bilder = [&] {
    std::vector<SeitenObjekt> aus = abwarten(b->objekteLesen(0));
    std::erase_if(aus, [](const SeitenObjekt& o) { return o.typ != 3; });
    return aus;
  };
  ASSERT_EQ(bilder().size(), 2u);
  abwarten(b->objekteAendern(0, {{.index = bilder()[0].index, .loeschen = true}}));
  EXPECT_EQ(seitenTexte(*b), "Bleibt");
  // The list is read again, because deleting shifts the indices; entry 0 is now the lower picture.
  // Its text moves along from (50, 450) to (80, 550).
  abwarten(b->objekteAendern(0, {{.index = bilder()[0].index, .dx = 30, .dy = 100}}));
  const auto text = abwarten(b->seiten()[0]->loadText());
  EXPECT_NEAR(text->charRects.at(0).links, 80, 2);
  EXPECT_NEAR(text->charRects.at(0).unten, 550, 5);
}

// Links and bookmarks lead to the sheet that shows their place: in the window's own words, and in the saved file.
TEST(Umbau, ZieleInGeteiltenSeiten) {
  const auto ziel = [](int x, int y) {
    return "/Dest [6 0 R /XYZ " + std::to_string(x) + " " + std::to_string(y) + " 0] >>";
  };
  const auto link = [&](int unten, int x, int y) {
    return "<< /Type /Annot /Subtype /Link /Rect [10 " + std::to_string(unten) + " 50 " + std::to_string(unten + 20) +
           "] " + ziel(x, y);
  };
  // Two pages take the numbers 4 to 7, so the extra objects start at 8: four links for page 1, one
  // for page 2, the outline as 13 and its entries as 14 and 15. All of them lead to page 2, object
  // 6, and differ in the place on it.
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 600 800] /Annots [8 0 R 9 0 R 10 0 R 11 0 R]"},
                             {"", "/MediaBox [0 0 600 800] /Annots [12 0 R]"}},
                            {link(100, 30, 700), link(200, 330, 700), link(300, 30, 300), link(400, 330, 405),
                             link(500, 330, 300), "<< /Type /Outlines /First 14 0 R /Last 15 0 R >>",
                             "<< /Title (links) /Parent 13 0 R /Next 15 0 R " + ziel(30, 700),
                             "<< /Title (rechts) /Parent 13 0 R /Prev 14 0 R " + ziel(330, 700)},
                            "/Outlines 13 0 R");
  const auto zeichen = [](PdfBearbeitung& b) {
    std::string aus;
    for (const InhaltsEintrag& e : abwarten(b.inhalt()).eintraege) aus += std::to_string(e.seite + 1);
    return aus;
  };
  const auto b = geoeffnet(pdf);
  const auto stimmt = [&](const std::string& erwartet, const std::string& erwarteteZeichen) {
    EXPECT_EQ(zeichen(*b), erwarteteZeichen);
    const Bytes datei = abwarten(b->speichern());
    EXPECT_EQ(links(datei), erwartet);
    EXPECT_EQ(zeichen(*geoeffnet(datei)), erwarteteZeichen);
  };
  // Page 2 is cut in the middle at x 300. Targets at x 30 are on the left half, now page 2, and
  // those at 330 on the right, now page 3. Page 2's own link lies at the left edge and stays on
  // that half.
  abwarten(b->seitenAufteilen({1}));
  stimmt("2323|3||", "23");
  abwarten(b->zuschneiden({0}, {{0, {0, 0, 600, 790}}}));  // written anew: its links are found again
  stimmt("2323|3||", "23");
  // Both halves are now cut at y 400 into pages 2 to 5: left top, left bottom, right top, right
  // bottom. The target at 405 lies just above the cut, but a reader would show what is below it,
  // so it leads to the lower sheet, page 5.
  abwarten(b->seitenAufteilen({1, 2}, {.spalten = 1, .zeilen = 2}));
  stimmt("2435|5||||", "24");
  abwarten(b->seitenNormalisieren(595, 842, true));
  stimmt("2435|5||||", "24");
  // The upper right sheet moves to the front, so 4 becomes 1, 2 becomes 3 and 3 becomes 4, while 5
  // keeps its place: "2435" turns into "3145".
  b->verschieben(3, 0);
  stimmt("|3145|5|||", "31");
  while (b->kannRueckgaengig()) b->rueckgaengig();
  stimmt("2222|2|", "22");

  const auto buendel = geoeffnet(testPdf({{""}}));
  abwarten(buendel->einfuegen(pdf, "plan.pdf"));
  const auto spaeter = geoeffnet(abwarten(buendel->speichern()));
  // The plan's second page is the third of the bundle. It is split after saving and reopening, so
  // the bookmarks can be told apart only if their x positions were written to the file.
  abwarten(spaeter->seitenAufteilen({2}));
  EXPECT_EQ(zeichen(*spaeter), "34") << "a bundle keeps the place that bookmarks lead to";
}

// Readers warn of destinations without a page.
TEST(Umbau, LinksZuFehlendenSeitenSagenNichts) {
  const Bytes pdf =
      testPdf({{"", "/Annots [8 0 R 9 0 R]"}, {""}},
              {"<< /Type /Annot /Subtype /Link /Rect [10 10 50 20] /Dest [6 0 R /Fit] >>",
               "<< /Type /Annot /Subtype /Link /Rect [10 30 50 40] /A << /S /GoTo /D [6 0 R /Fit] >> >>"});
  // One word comes out for each link that is still there, so "nein nein " means that both
  // annotations stayed and lost just their targets.
  const auto ziele = [](const Bytes& datei, size_t seite) {
    const PdfDatei d(datei);
    std::string aus;
    for (const PdfWert& a : d.array(d.objekt(d.seitenNummern().at(seite))["/Annots"]).liste())
      aus += d.dict(a).hat("/Dest") || d.dict(a).hat("/A") ? "ja " : "nein ";
    return aus;
  };
  const auto b = geoeffnet(pdf);
  EXPECT_EQ(ziele(abwarten(b->speichern()), 0), "ja ja ");
  const auto anderswo = geoeffnet(textSeiten(1));
  // Page 1 is extracted without the page its links lead to. In the other document that old object
  // number could belong to something else, so the links must arrive without a target.
  abwarten(anderswo->einfuegen(abwarten(b->extrahieren({0})), "auszug.pdf"));
  EXPECT_EQ(ziele(abwarten(anderswo->speichern()), 1), "nein nein ");
  b->loeschen({1});
  EXPECT_EQ(ziele(abwarten(b->speichern()), 0), "nein nein ");
}

// Whatever was written anew first: the page with the link or the one that it leads to.
TEST(Umbau, LinksTreffenIhreStelleAufSeitenAndererGroesse) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 600 800] /Annots [8 0 R]"}, {"", "/MediaBox [0 0 600 800]"}},
                            {"<< /Type /Annot /Subtype /Link /Rect [10 10 50 20] /Dest [6 0 R /XYZ 30 700 0] >>"});
  const auto stelle = [](const Bytes& datei) {
    const PdfDatei d(datei);
    const PdfWert link = d.dict(d.array(d.objekt(d.seitenNummern()[0])["/Annots"])[0]);
    const PdfWert ziel = PdfZiele(d).ausgeschrieben(pdfZielVon(d, link));
    return PdfPunkt{ziel[2].zahl(0), ziel[3].zahl(0)};
  };
  const auto b = geoeffnet(pdf);
  // Both helpers name sizes in terms of the page as it was opened, not as it is now: doppelt(4)
  // after doppelt(2) gives 2400 x 3200, and the place (30, 700) becomes (120, 2800).
  const auto zuschnitt = [&](double rand) { abwarten(b->zuschneiden({0}, {{0, {rand, rand, 500, 700}}})); };
  const auto doppelt = [&](double n) { abwarten(b->groesseAendern({1}, 0, 0, true, 600 * n, 800 * n)); };
  zuschnitt(5);
  doppelt(2);
  EXPECT_EQ(stelle(abwarten(b->speichern())), (PdfPunkt{60, 1400}));
  zuschnitt(10);
  EXPECT_EQ(stelle(abwarten(b->speichern())), (PdfPunkt{60, 1400}));
  doppelt(4);
  EXPECT_EQ(stelle(abwarten(b->speichern())), (PdfPunkt{120, 2800}));
  // The page with the link and its target are written in one step. The place depends on the target
  // page's scale alone, so at 600 x 800 it is (30, 700) again.
  abwarten(b->groesseAendern({0, 1}, 0, 0, true, 600, 800));  // both at once
  EXPECT_EQ(stelle(abwarten(b->speichern())), (PdfPunkt{30, 700}));
  while (b->kannRueckgaengig()) b->rueckgaengig();
  doppelt(2);
  EXPECT_EQ(stelle(abwarten(b->speichern())), (PdfPunkt{60, 1400}));
}

// What other programs measure with, and where they find places on a map.
TEST(Umbau, MasseUndKartenGeltenAufSeitenAndererGroesse) {
  const auto b = geoeffnet(
      testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R] /VP [8 0 R]"}},
              {"<< /Type /Annot /Subtype /Line /Rect [10 10 110 20] /L [10 15 110 15] /Measure 7 0 R >>",
               "<< /Type /Measure /R (1 cm = 1 m) /X [<< /U (m) /C 0.04 >>] /D [<< /U (m) /C 1 >>] >>",
               "<< /Type /Viewport /BBox [100 200 300 400] /Measure << /Subtype /GEO /LPTS [0 0 1 1] >> >>"}));
  // The sizes refer to the original page, so the last round returns to it and shows that repeated
  // scaling adds no error. On a page twice as large a unit stands for half the length: 0.04
  // becomes 0.02.
  for (const double n : {2.0, 4.0, 1.0}) {
    abwarten(b->groesseAendern({0}, 0, 0, true, 600 * n, 800 * n));
    const PdfDatei d(abwarten(b->speichern()));
    const PdfWert seite = d.objekt(d.seitenNummern()[0]);
    const PdfWert mass = d.dict(d.dict(d.array(seite["/Annots"])[0])["/Measure"]);
    EXPECT_NEAR(d.dict(d.array(mass["/X"])[0])["/C"].zahl(0), 0.04 / n, 1e-9);
    EXPECT_EQ(d.dict(d.array(mass["/D"])[0])["/C"].zahl(0), 1) << "metres in a metre";
    const PdfWert karte = d.array(d.dict(d.array(seite["/VP"])[0])["/BBox"]);
    // The map's frame is scaled with the page: its left edge 100 and top edge 400 become 200 and
    // 800 at double size.
    EXPECT_EQ((PdfPunkt{karte[0].zahl(0), karte[3].zahl(0)}), (PdfPunkt{100 * n, 400 * n}));
  }
}

TEST(Umbau, WasUeberEinenSchnittReichtStehtAufBeidenSeiten) {
  // One cut given as a share of the width, and the default division. The rectangle runs from 280
  // to 340 and the middle of the page is at 306, so both halves show a part of it.
  for (const Aufteilung& a : {Aufteilung{.xAnteile = {0.5}}, Aufteilung{}}) {
    const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792]"}}));
    b->anmerkungHinzufuegen(0, testRechteck({280, 100, 340, 200}));
    abwarten(b->seitenAufteilen({0}, a));
    for (const int seite : {0, 1}) EXPECT_EQ(b->eintraege()[size_t(seite)]->anmerkungen.size(), 1u) << seite;
  }
}

TEST(Umbau, AufgeteilteSeiten) {
  // The text moves add up: "Links" starts at 72, "Rechts" at 372 and "Wasserfall" at 292, 100
  // lower. The cut is at 306, inside the W, which therefore has to appear on both sheets.
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 24 Tf 72 700 Td (Links) Tj 300 0 Td (Rechts) Tj -80 -100 Td (Wasserfall) Tj ET",
        "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Eins) /V (L) /Rect [10 10 320 30] /DA (/Helv 12 Tf 0 g) >>",
       "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Zwei) /V (R) /Rect [400 10 600 30] /DA (/Helv 12 Tf 0 g) >>"},
      "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/Helv 12 Tf 0 g) >>"));
  b->beschriftungenSetzen(0, 0, NummernStil::keiner, "Doppelseite");
  b->anmerkungHinzufuegen(0, testRechteck({280, 100, 340, 200}));  // across the cut
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{400, 650}, {450, 600}}}));
  abwarten(b->seitenAufteilen({0}));
  ASSERT_EQ(b->seitenzahl(), 2);
  // What lies outside is removed; a letter across the cut stays on both sides.
  std::string text = ersetzt(ersetzt(seitenTexte(*b), "\n", ""), "\r", "");
  EXPECT_TRUE(text.starts_with("LinksW|")) << text;
  EXPECT_EQ(ersetzt(ersetzt(text, "|", ""), "Rechts", ""), "LinksWWasserfall");
  const SeitenEintrag &links = *b->eintraege()[0], &rechts = *b->eintraege()[1];
  EXPECT_EQ(links.anmerkungen.size(), 1u);
  ASSERT_EQ(rechts.anmerkungen.size(), 2u);
  // The right sheet starts at the cut, so 306 is subtracted from x: 280 to 340 becomes -26 to 34.
  // The part left of the sheet is kept rather than clipped.
  EXPECT_EQ(rechts.anmerkungen[0]->rahmen(), (PdfRechteck{-26, 100, 34, 200}));
  EXPECT_EQ(rechts.anmerkungen[1]->art, AnmerkungsArt::schwaerzung);
  EXPECT_EQ(rechts.anmerkungen[1]->rahmen(), (PdfRechteck{94, 600, 144, 650}));
  // The first field crosses the cut, from 10 to 320, but unlike the drawn rectangle it is not
  // doubled. It goes to the side where most of it lies.
  ASSERT_EQ(links.felder.size(), 1u);
  ASSERT_EQ(rechts.felder.size(), 1u);
  EXPECT_EQ(links.felder[0]->wert, "L");
  EXPECT_EQ(rechts.felder[0]->wert, "R");
  // The page label goes to the first sheet; repeated on the second, it would name two pages alike.
  EXPECT_EQ(links.beschriftung, "Doppelseite");
  EXPECT_FALSE(rechts.beschriftung);
  b->rueckgaengig();
  EXPECT_EQ(b->seitenzahl(), 1);
  EXPECT_EQ(b->eintraege()[0]->felder.size(), 2u);
}

// Fields with widgets on several pages, and groups of fields, stay one when a page is written anew.
TEST(Umbau, FelderUeberMehrereSeiten) {
  const auto widget = [](const std::string& eintraege, int y) {
    return "<< /Type /Annot /Subtype /Widget /DA (/Helv 12 Tf 0 g) /Rect [10 " + std::to_string(y) + " 200 " +
           std::to_string(y + 20) + "] " + eintraege + " >>";
  };
  // Objects 8 and 9 are two widgets of the field "Name", object 10. Objects 12 and 13 are fields
  // of their own in the group "Ort", object 11. Each pair is spread over both pages, so rewriting
  // page 2 tears at both.
  const auto b = geoeffnet(testPdf(
      {{"", "/MediaBox [0 0 612 792] /Annots [8 0 R 12 0 R]"}, {"", "/MediaBox [0 0 612 792] /Annots [9 0 R 13 0 R]"}},
      {widget("/Parent 10 0 R", 10), widget("/Parent 10 0 R", 10),
       "<< /FT /Tx /T (Name) /V (Ada) /Kids [8 0 R 9 0 R] >>", "<< /T (Ort) /Kids [12 0 R 13 0 R] >>",
       widget("/Parent 11 0 R /FT /Tx /T (Strasse)", 40), widget("/Parent 11 0 R /FT /Tx /T (Stadt)", 40)},
      "/AcroForm << /Fields [10 0 R 11 0 R] /DA (/Helv 12 Tf 0 g) >>"));
  abwarten(b->zuschneiden({1}, {{1, {0, 0, 300, 750}}}));
  b->feldWerteSetzen({{"Name", "Grace"}, {"Ort.Stadt", "Ulm"}});
  const Bytes pdf = abwarten(b->speichern());
  const PdfDatei datei(pdf);
  EXPECT_EQ(datei.array(datei.dict(datei.katalog()["/AcroForm"])["/Fields"]).size(), 2u);
  std::string felder;
  const auto c = geoeffnet(pdf);
  // The list has one entry for each widget in page order, so "Name" appears twice with the same
  // value. Had the rewritten page kept a copy of the field, its value would still be "Ada".
  for (const auto& [seite, feld] : c->alleFelder()) felder += feld->name + "=" + feld->wert + "|";
  EXPECT_EQ(felder, "Name=Grace|Ort.Strasse=|Name=Grace|Ort.Stadt=Ulm|");
}

std::string ebenen(const Bytes& pdf) {
  std::string aus;
  for (const Ebenengruppe& g : ebenengruppen(PdfDatei(pdf))) aus += g.name + (g.sichtbar ? "+" : "-");
  return aus;
}

// Page 1 shows a layer, page 2 a hidden one of the same name.
TEST(Umbau, EbenenGleichenNamensBleibenVerschieden) {
  const auto seite = [](const std::string& text, const std::string& ebene) {
    return Testseite{
        "/OC /E BDC BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET EMC",
        "/MediaBox [0 0 612 792] /Resources << /Font << /F1 3 0 R >> /Properties << /E " + ebene + " 0 R >> >>"};
  };
  const auto b = geoeffnet(testPdf({seite("A", "8"), seite("B", "9")},
                                   {"<< /Type /OCG /Name (Plan) >>", "<< /Type /OCG /Name (Plan) >>"},
                                   "/OCProperties << /OCGs [8 0 R 9 0 R] /D << /OFF [9 0 R] >> >>"));
  EXPECT_EQ(ebenen(abwarten(b->auszug({1}))), "Plan-");  // the other one's page stayed behind
  // Page 2 is asked for twice, but its layer is listed once. The two layers share a name and must
  // not be merged, or hiding one would hide the other's content.
  EXPECT_EQ(ebenen(abwarten(b->auszug({1, 0, 1}))), "Plan+Plan-");
  EXPECT_EQ(ebenen(abwarten(b->fuerAnzeige(b->stand()))), "Plan+Plan-");
  abwarten(b->zuschneiden({1}, {{1, {0, 0, 300, 750}}}));  // written anew
  b->duplizieren({1});
  EXPECT_EQ(ebenen(abwarten(b->speichern())), "Plan+Plan-");
  // Setting by name reaches both layers. The display version lists the name three times here, and
  // the rewritten page's layer must be hidden there as well.
  b->ebeneSetzen("Plan", false);
  EXPECT_EQ(ebenen(abwarten(b->speichern())), "Plan-Plan-");
  EXPECT_EQ(ebenen(abwarten(b->fuerAnzeige(b->stand()))), "Plan-Plan-Plan-");
}

// Pages that were written anew are written once more, with texts that wait: buttons keep the field above them.
TEST(Umbau, KnopfgruppenBleibenZusammen) {
  const std::string box = "/MediaBox [0 0 612 792] ";
  // The buttons have no name of their own, just a reference to object 12, which carries type and
  // name. Copying a page without that object would leave widgets that belong to no field.
  const auto knopf = [](const std::string& zustand, int y) {
    return "<< /Type /Annot /Subtype /Widget /Parent 12 0 R /F 4 /Rect [10 " + std::to_string(y) + " 30 " +
           std::to_string(y + 20) + "] /AS /Off /AP << /N << /" + zustand + " 13 0 R /Off 13 0 R >> >> >>";
  };
  const auto b = geoeffnet(
      testPdf({{"", box}, {"", box + "/Annots [10 0 R 11 0 R]"}, {"", box}},
              {knopf("Eins", 10), knopf("Zwei", 40), "<< /FT /Btn /Ff 49152 /T (Wahl) /V /Off /Kids [10 0 R 11 0 R] >>",
               strom("", "/Type /XObject /Subtype /Form /BBox [0 0 20 20]")},
              "/AcroForm << /Fields [12 0 R] >>"));
  ASSERT_EQ(b->alleFelder().size(), 2u);
  abwarten(b->seitenNormalisieren(500, 700));
  // The text waits on a page that has been written anew already, so the extract and the display
  // version have to write it another time. Both buttons must survive that.
  b->seitenTextHinzufuegen(1, {.position = {50, 50}, .text = "Neu"});
  EXPECT_EQ(geoeffnet(abwarten(b->auszug({1})))->alleFelder().size(), 2u);
  const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));  // where buttons without a field are not drawn
  EXPECT_EQ(gezeigt->alleFelder().size(), 2u);
  // The name comes from the field above the buttons, so it shows that the reference to it still
  // leads somewhere.
  for (const auto& [seite, feld] : gezeigt->alleFelder()) EXPECT_EQ(feld->name, "Wahl");
  abwarten(b->zuschneiden({1}, {{1, {0, 0, 400, 400}}}));
  EXPECT_EQ(b->alleFelder().size(), 2u);
}

}  // namespace
}  // namespace ostrel
