// Edits of what lies on the pages and of the document as a whole: annotations, forms, bookmarks, clean-up.
#include <gtest/gtest.h>

#include "data/dokument/ablage.h"
#include "data/dokument/handschrift.h"
#include "data/dokument/test_dokument.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

// Small PDFs are built in memory, opened as a document, edited through it and then checked, often
// twice: on the live pages and on the pages read back from the saved bytes. The second look
// catches edits that show on screen but do not reach the file. Calls that return a pending result
// go through abwarten; the others have taken effect when they return. Pages count from 0,
// rectangles are left, bottom, right, top, and undo takes back one whole edit at a time.
// Annotations and fields are told apart by pointer, so tests keep the pointers they put in.
AnmerkungPtr eine(AnmerkungsArt art) {
  return neueAnmerkung(
      {.art = art, .punkte = {{72, 724}, {200, 696}}, .farbe = 0xFFFFFF00, .breite = 2, .text = "Notiz"});
}

// Two amounts and their total, which people cannot change; a check box.
Bytes rechnung() {
  // The rectangle is left open after its left edge, 10. Each field closes it with its own bottom,
  // right and top, so the fields stand in one column.
  const std::string widget = "<< /Type /Annot /Subtype /Widget /DA (/Helv 12 Tf 0 g) /Rect [10 ";
  // With one page the extra objects are numbered from 6: the four fields are 6 to 9 and the
  // appearance of the check box is 10. The references in /Annots, /Fields, /CO and /AP depend on
  // this order. Only the first field has a default value (/DV 5), which is what tells a reset from
  // mere emptying.
  return testPdf(
      {{"", "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
      {widget + "10 200 30] /FT /Tx /T (a) /V (1) /DV (5) >>", widget + "40 200 60] /FT /Tx /T (b) /V (2) >>",
       widget + "70 200 90] /FT /Tx /T (summe) /V (3) /Ff 1 /AA << /C << /S /JavaScript /JS "
                "(AFSimple_Calculate(\"SUM\", new Array(\"a\", \"b\"));) >> >> >>",
       widget + "100 24 114] /FT /Btn /T (ja) /V /Ja /AS /Ja /AP << /N << /Ja 10 0 R /Off 10 0 R >> >> >>",
       strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
      "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R 9 0 R] /DA (/Helv 12 Tf 0 g) /CO [8 0 R] >>");
}

std::string werte(const PdfBearbeitung& b) {
  std::string aus;
  // A space follows each field, the last one too, so the expected strings end in one.
  for (const auto& [seite, feld] : b.alleFelder()) aus += feld->name + "=" + feld->wert + " ";
  return aus;
}

TEST(Bearbeitung, AnmerkungenNachIdentitaet) {
  const auto b = geoeffnet(textSeiten(3));
  // Three rectangles with the same content but separate objects. Removing a must leave gleich in
  // place, which a comparison by content would not do.
  const AnmerkungPtr a = testRechteck(), gleich = testRechteck(), c = testRechteck();
  // Page 7 does not exist in a document of three pages. Adding in bulk passes over it, while the
  // call for a single annotation at the end throws for page 3.
  b->anmerkungenHinzufuegen({{0, {a, gleich}}, {7, {c}}});
  b->anmerkungEntfernen(0, a);
  EXPECT_EQ(b->eintraege()[0]->anmerkungen, std::vector{gleich});
  // The pairs are worked through in turn: gleich becomes a, and that a then becomes c. Looking
  // both up in the old list would have stopped at a.
  b->anmerkungenErsetzen(0, {{gleich, a}, {a, c}});
  EXPECT_EQ(b->eintraege()[0]->anmerkungen, std::vector{c});

  const SeitenStand vorher = b->stand();  // nothing to do is no step
  b->anmerkungenErsetzen(0, {{c, c}, {a, gleich}});
  b->anmerkungEntfernen(0, a);
  b->anmerkungenHinzufuegen({{1, {}}});
  abwarten(b->ersetzenAnwenden({}, {}, {{0, {}}}));
  // The page it comes from and pages outside the document are no targets, so nothing is copied and
  // no step is made. In the next call page 2 is named twice and still gets one copy.
  EXPECT_EQ(b->anmerkungWiederholen(0, {c}, {0, -1, 3}), 0);
  EXPECT_EQ(b->stand(), vorher);
  EXPECT_EQ(b->anmerkungWiederholen(0, {c}, {2, 2, 0, -1, 3}), 1);
  EXPECT_THROW(b->anmerkungHinzufuegen(3, a), std::out_of_range);
}

TEST(Bearbeitung, KopienLiegenAufGedrehtenSeitenWieAufIhrerEigenen) {
  // The second page is 792 wide and turned by 90 degrees, so both pages look 612 by 792 on screen.
  // A copy should then appear in the same place on either.
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792]"}, {"", "/MediaBox [0 0 792 612] /Rotate 90"}}));
  const AnmerkungPtr a = eine(AnmerkungsArt::stempel);
  AnmerkungsAblage::setzen({a}, b, 0, false);
  const AnmerkungPtr eingefuegt = AnmerkungsAblage::holen(b, 1).at(0);
  EXPECT_EQ(b->anmerkungWiederholen(0, {a}, {1}), 1);
  for (const AnmerkungPtr& kopie : {eingefuegt, b->eintraege()[1]->anmerkungen.at(0)}) {
    EXPECT_EQ(kopie->drehung, 1);
    // On the turned page x is 792 minus the height seen, and y is the distance seen from the left.
    // The heights 696 to 724 become x 68 to 96, and 72 to 200 across becomes y 72 to 200.
    EXPECT_TRUE(kopie->rahmen().ungefaehr({68, 72, 96, 200}, 1e-6)) << textForm(kopie->rahmen());
  }
}

TEST(Bearbeitung, KommentareLoeschenLaesstSchwaerzungen) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                                   {"<< /Type /Annot /Subtype /Square /Rect [10 10 50 50] /Contents (fremd) >>"}));
  b->anmerkungenHinzufuegen({{0,
                              {eine(AnmerkungsArt::hervorheben), eine(AnmerkungsArt::schwaerzung),
                               eine(AnmerkungsArt::stempel), eine(AnmerkungsArt::link)}}});
  // The three are the highlight, the stamp and the square that came with the file. The redaction
  // and the link are not counted.
  EXPECT_EQ(b->entfernbareKommentare(), 3);  // cleaning takes the same
  // With false the square from the file stays and the two added here go; with true it goes as
  // well. The third call finds nothing and leaves no step, so the single undo below brings back
  // the square.
  EXPECT_EQ(b->kommentareLoeschen(false), 2);
  EXPECT_EQ(b->kommentareLoeschen(true), 1);
  EXPECT_EQ(b->kommentareLoeschen(true), 0);
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 2u) << "links are no comments";
  const auto c = geoeffnet(abwarten(b->speichern()));
  EXPECT_TRUE(c->eintraege()[0]->fremde.empty());
  b->rueckgaengig();
  // A deleted annotation of the file stays in the list and is only marked, which is why it can be
  // looked up again here.
  EXPECT_FALSE(b->eintraege()[0]->fremde[0]->entfernt);
}

TEST(Bearbeitung, SummenWerdenGerechnetUndGeschrieben) {
  const auto b = geoeffnet(rechnung());
  b->feldWerteSetzen({{"a", "40"}});
  // The total follows at once through the calculation order of the form: 40 + 2 = 42, although the
  // field is read-only for people.
  EXPECT_EQ(werte(*b), "a=40 b=2 summe=42 ja=Ja ");
  EXPECT_EQ(werte(*geoeffnet(abwarten(b->speichern()))), "a=40 b=2 summe=42 ja=Ja ");
  b->formularZuruecksetzen();
  // a returns to its default 5, b has none and becomes empty, and the total is worked out again as
  // 5 + 0. The check box goes to Off.
  EXPECT_EQ(werte(*b), "a=5 b= summe=5 ja=Off ");
  EXPECT_EQ(werte(*geoeffnet(abwarten(b->speichern()))), "a=5 b= summe=5 ja=Off ");
}

// What a script of the form has worked out belongs to what was typed; a fixed text does not.
TEST(Bearbeitung, ZuruecksetzenLeertErrechnetes) {
  const auto b = geoeffnet(textSeiten(1));
  // Both fields are read-only, so that alone cannot decide what a reset empties. The mark for a
  // foreign calculation makes the difference.
  b->felderHinzufuegen({{0,
                         {neuesFeld({.name = "Steuer", .wert = "19,00", .nurLesen = true, .fremdeRechnung = true}),
                          neuesFeld({.name = "Amt", .wert = "Bauamt", .nurLesen = true})}}});
  b->formularZuruecksetzen();
  EXPECT_EQ(werte(*b), "Steuer= Amt=Bauamt ");
}

TEST(Bearbeitung, AnEmptiedFormIsNotSigned) {
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {neuesFeld({.typ = FeldTyp::unterschrift, .rechteck = {10, 10, 110, 50}})}}});
  const auto name = [](double x) {
    return neueAnmerkung({.art = AnmerkungsArt::unterschrift, .punkte = {{x, 15}, {x + 80, 45}}});
  };
  const AnmerkungPtr daneben = name(200);
  // The first name spans 20 to 100 across and lies inside the signature field; the other starts at
  // 200, well to the right of it. Only the first goes with the entries.
  b->anmerkungenHinzufuegen({{0, {name(20), daneben}}});
  b->formularZuruecksetzen();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen, std::vector{daneben});
  b->rueckgaengig();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 2u);
}

// Recognised forms have a text field on the line to sign on, and names are higher than it.
TEST(Bearbeitung, SignaturesOnALineGoWithTheEntries) {
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen(
      {{0,
        {neuesFeld({.name = "Datum", .rechteck = {10, 100, 90, 114}}),
         neuesFeld({.name = "Betrag", .rechteck = {300, 200, 400, 214}}),
         neuesFeld({.name = "Bemerkung", .rechteck = {40, 400, 555, 416}}),  // as wide as the letterhead
         neuesFeld({.name = "Unterschrift", .rechteck = {120, 100, 280, 114}})}}});
  const auto schrift = [](AnmerkungsArt art, PdfRechteck r) {
    return neueAnmerkung({.art = art, .punkte = {{r.links, r.unten}, {r.rechts, r.oben}}});
  };
  // The letterhead covers every field on the page, yet it must not count as something put there by
  // hand, or a reset would take it along.
  const AnmerkungPtr briefkopf = schrift(AnmerkungsArt::bild, {0, 0, 595, 842});
  // The name reaches over the date by 10 points, from 80 to 90, but over the signature field by
  // 120, from 120 to 240. It belongs to the latter.
  const AnmerkungPtr name = schrift(AnmerkungsArt::unterschrift, {80, 98, 240, 150});
  b->anmerkungenHinzufuegen({{0, {briefkopf, name, schrift(AnmerkungsArt::bild, {130, 80, 270, 130})}}});
  for (const FormFeldPtr& f : b->eintraege()[0]->felder)  // on the date it only begins
    EXPECT_EQ(vonHand(*b->eintraege()[0], *f), f->name == "Unterschrift") << f->name;
  b->formularZuruecksetzen();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen, std::vector{briefkopf});
}

// The next family's form would go out with the allergies of the last one.
TEST(Bearbeitung, WhatWasTypedOverFieldsGoesWithTheirEntries) {
  const auto b = geoeffnet(textSeiten(1));
  const auto text = [](double x, double y, const char* was) {
    return neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{x, y}}, .text = was, .schriftgroesse = 10});
  };
  b->felderHinzufuegen(
      {{0,
        {neuesFeld({.name = "Allergien", .rechteck = {10, 100, 110, 116}}),
         neuesFeld(
             {.name = "Vegan", .typ = FeldTyp::kontrollkaestchen, .rechteck = {10, 60, 19, 69}, .wert = "Off"})}}});
  // This starts 10 points to the right of the text field, so it is a remark beside it and stays.
  // The X starts 2 points above the top of its small box and still counts as its tick.
  const AnmerkungPtr daneben = text(120, 114, "bitte lesbar");
  b->anmerkungenHinzufuegen({{0, {text(12, 114, "Erdnuss, auch in Spuren, und Soja"), text(11, 71, "X"), daneben}}});
  EXPECT_TRUE(vonHand(*b->eintraege()[0], *b->eintraege()[0]->felder[1]));
  b->formularZuruecksetzen();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen, std::vector{daneben});
}

TEST(Bearbeitung, FelderEntfernen) {
  const auto b = geoeffnet(rechnung());
  const FormFeldPtr neu = neuesFeld({.name = "neu", .rechteck = {300, 10, 400, 30}, .wert = "x"});
  b->feldHinzufuegen(0, neu);
  b->felderEntfernen({neu});
  // The field was never in the file, so there is nothing to remember for saving. That list is for
  // fields the writer has to take out.
  EXPECT_TRUE(b->eintraege()[0]->entfernteFelder.empty());
  b->felderEntfernen({b->alleFelder()[1].second});
  b->feldHinzufuegen(0, neu);
  // With b gone the total is worked out from a alone, 1. The same field object can be added again
  // after its removal.
  EXPECT_EQ(werte(*geoeffnet(abwarten(b->speichern()))), "a=1 summe=1 ja=Ja neu=x ");
}

// Without the button that was on, the others of its group change, too: they still go with it.
TEST(Bearbeitung, GanzeGruppeEntfernen) {
  const auto b = geoeffnet(rechnung());
  for (const char* wert : {"A", "B", "C"})
    b->feldHinzufuegen(0, neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "A", .exportwert = wert}));
  std::vector<FormFeldPtr> knoepfe = b->eintraege()[0]->felder;
  // The buttons are kept in page order, so the first is the one with export value A, which is the
  // value of the group.
  std::erase_if(knoepfe, [](const FormFeldPtr& f) { return f->name != "Wahl"; });
  b->felderEntfernen({knoepfe[0]});
  EXPECT_EQ(werte(*b), "a=1 b=2 summe=3 ja=Ja Wahl=Off Wahl=Off ");
  b->rueckgaengig();
  // The pointers gathered before the first removal are used again after the undo. Taking out the
  // first button must not keep the other two on the list from being found.
  b->felderEntfernen(knoepfe);
  EXPECT_EQ(werte(*b), "a=1 b=2 summe=3 ja=Ja ");
}

TEST(Bearbeitung, FormulareAusTabelle) {
  const auto b = geoeffnet(rechnung());
  const SeitenStand vorher = b->stand();
  // Ten rows, seven of them blank. A blank row still gives a file, named after the given stem and
  // its row, as in Antrag_04.
  std::vector<FeldWerte> zeilen(10);
  zeilen[0] = {{"a", "7"}, {"Dateiname", "Brief"}};
  // The blank in front and the extension are dropped, and the rest clashes with Brief when case is
  // ignored. Hence the name brief (2).pdf.
  zeilen[1] = {{"a", "8"}, {"Dateiname", " brief.PDF"}};
  // The column is found in lower case, too, and characters that do not belong in a file name
  // become underscores. No form value is given, so this copy equals the source.
  zeilen[2] = {{"dateiname", "a/b:c"}};
  std::string schritte, namen;
  const auto dateien = abwarten(b->formulareAusCsv(
      zeilen, "Antrag", [&](int i, int alle) { schritte += std::to_string(i) + "/" + std::to_string(alle) + " "; }));
  for (const DateiQuelle& d : dateien) namen += d.name + " ";
  EXPECT_TRUE(namen.starts_with("Brief.pdf brief (2).pdf a_b_c.pdf Antrag_04.pdf ")) << namen;
  EXPECT_TRUE(schritte.ends_with("9/10 10/10 "));
  EXPECT_EQ(werte(*geoeffnet(dateien[0].daten)), "a=7 b=2 summe=9 ja=Ja ");
  EXPECT_EQ(werte(*geoeffnet(dateien[2].daten)), werte(*b));
  // The copies are filled apart from the open document: its state is the same as before and there
  // is nothing to undo.
  EXPECT_EQ(b->stand(), vorher);
  EXPECT_FALSE(b->kannRueckgaengig());
}

std::string titel(const std::vector<Lesezeichen>& liste) {
  std::string aus;
  // Each level of depth is written as one > before the title.
  for (const Lesezeichen& l : liste) aus += std::string(size_t(l.tiefe), '>') + l.titel + " ";
  return aus;
}

// A heading stays as long as something below it does, and leads there.
TEST(Bearbeitung, LesezeichenBleibenUeberDemWasUebrigIst) {
  const auto b = geoeffnet(textSeiten(5));
  abwarten(b->lesezeichenJedeNteSeite(1, false, "{seite}"));
  auto alle = abwarten(b->lesezeichen());
  for (size_t i = 0; i < 5; ++i) alle[i].tiefe = std::array{0, 1, 2, 2, 1}[i];
  b->lesezeichenSetzen(alle);
  // Pages 3 and 4 are left. The headings 1 and 2 have lost their own pages but stay above 3;
  // bookmark 5 has nothing below it and goes.
  b->loeschen({0, 1, 4});
  const auto neu = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(titel(abwarten(neu->lesezeichen())), "1 >2 >>3 >>4 ");
  for (const auto& d : {b, neu}) {
    std::string seiten;
    for (const InhaltsEintrag& e : abwarten(d->inhalt()).eintraege) seiten += std::to_string(e.seite);
    // The entries 1, 2 and 3 lead to the first page that is left, and 4 to the second.
    EXPECT_EQ(seiten, "0001");
  }
  b->loeschen({0});
  EXPECT_EQ(titel(abwarten(geoeffnet(abwarten(b->speichern()))->lesezeichen())), "1 >2 >>4 ");
}

TEST(Bearbeitung, LesezeichenFolgenInIhrStueckDerSeite) {
  const auto b = geoeffnet(textSeiten(1));
  const SeitenZiel seite{b->seiten()[0]->document(), 1};
  // Both bookmarks lead to the same page and differ only in height. After the cut into two rows,
  // 700 falls into the upper piece and 300 into the lower.
  b->lesezeichenSetzen({{.titel = "oben", .ziel = seite, .oben = 700}, {.titel = "unten", .ziel = seite, .oben = 300}});
  abwarten(b->seitenAufteilen({0}, {.spalten = 1, .zeilen = 2}));
  for (const auto& d : {b, geoeffnet(abwarten(b->speichern()))}) {
    const auto eintraege = abwarten(d->inhalt()).eintraege;
    ASSERT_EQ(eintraege.size(), 2u);
    EXPECT_EQ(eintraege[0].seite, 0);
    EXPECT_EQ(eintraege[1].seite, 1);
  }
}

TEST(Bearbeitung, LesezeichenAusFremdenHervorhebungen) {
  const auto b = geoeffnet(
      testPdf({{"BT /F1 12 Tf 60 500 Td (Frist und Ort) Tj ET", "/MediaBox [0 0 450 610] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Highlight /F 4 /Rect [58 497 87 511] /C [1 1 0] "
               "/QuadPoints [58 511 87 511 58 497 87 497] >>"}));
  // The highlight belongs to the file and was not added here, but it counts. Its title is the word
  // beneath it, not the whole line.
  EXPECT_EQ(abwarten(b->lesezeichenAusMarkierungen()), 1);
  EXPECT_EQ(titel(abwarten(b->lesezeichen())), "Frist ");
}

TEST(Bearbeitung, Lesezeichen) {
  const auto b = geoeffnet(textSeiten(7));
  const auto liste = [&] { return titel(abwarten(b->lesezeichen())); };
  EXPECT_EQ(abwarten(b->lesezeichenJedeNteSeite(3, false, "S{seite}")), 3);
  EXPECT_EQ(liste(), "S1 S4 S7 ");
  EXPECT_THROW(abwarten(b->lesezeichenJedeNteSeite(0, true, "")), ZustandFehler);

  b->anmerkungHinzufuegen(1, eine(AnmerkungsArt::hervorheben));
  EXPECT_EQ(abwarten(b->lesezeichenAusMarkierungen()), 1);
  // No words are taken from under this mark, so the bookmark is named after its page. It is
  // appended, and sorting by page then moves it between S1 and S4.
  EXPECT_EQ(liste(), "S1 S4 S7 Seite 2 ");
  abwarten(b->lesezeichenSortieren(false));
  EXPECT_EQ(liste(), "S1 Seite 2 S4 S7 ");

  auto alle = abwarten(b->lesezeichen());
  auto woerter = alle;
  // Sorting by bytes would put Zoo first and the accented words last. The expected order ignores
  // case and treats Ä and É like A and E.
  for (size_t i = 0; i < 4; ++i) woerter[i].titel = std::array{"Zoo", "Ärger", "apfel", "Étude"}[i];
  b->lesezeichenSetzen(woerter);
  abwarten(b->lesezeichenSortieren(true));
  EXPECT_EQ(liste(), "apfel Ärger Étude Zoo ");
  // Depths are put right on setting: the first entry cannot be below anything, so 2 becomes 0, and
  // none may be more than one level below its predecessor, so 3 after 0 becomes 1.
  for (size_t i = 0; i < 4; ++i) alle[i].tiefe = std::array{2, 0, 3, 1}[i];
  b->lesezeichenSetzen(alle);
  EXPECT_EQ(liste(), "S1 Seite 2 >S4 >S7 ");
  const auto stand = b->staende();
  b->lesezeichenOffenSetzen({{1, false}});
  EXPECT_EQ(b->staende(), stand);  // folding is no change

  // They follow rewritten and replaced pages, and undo.
  const auto seiten = [&] {
    std::string aus;
    for (const InhaltsEintrag& e : abwarten(b->inhalt()).eintraege) aus += std::to_string(e.seite + 1);
    return aus;
  };
  abwarten(b->zuschneiden({3}, {{3, {0, 0, 400, 750}}}));
  EXPECT_EQ(seiten(), "1247");
  // Three pages give way to one: the new file has two pages, and from index 1 on only one is left,
  // although the range goes to 5. The old page 4 is now 2 and page 7 is now 5, while the bookmarks
  // of the replaced pages lead to the new one.
  EXPECT_EQ(abwarten(b->seitenErsetzen(0, 3, textSeiten(2, "Neu"), "neu.pdf", 1, 5)), 1);
  EXPECT_EQ(seiten(), "1125");
  const auto c = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(titel(abwarten(c->lesezeichen())), "S1 Seite 2 >S4 >S7 ");
  // Folding made no step, but it is written to the file.
  EXPECT_FALSE(abwarten(c->lesezeichen())[1].offen);
  b->rueckgaengig();
  b->rueckgaengig();
  EXPECT_EQ(seiten(), "1247");
  // These are the four pages with bookmarks. Once no bookmark has a page left, the contents no
  // longer come from bookmarks.
  b->loeschen({0, 1, 3, 6});
  EXPECT_FALSE(abwarten(b->inhalt()).ausLesezeichen);
}

TEST(Bearbeitung, LesezeichenZuBenanntenSeitenStehenImInhalt) {
  const auto eintrag = [](const char* name) {
    // The entry ends in an open /Next, which the caller completes with the following object or
    // with null.
    return "<< /Title (" + std::string(name) + ") /A << /S /Named /N /" + name + " >> /Next ";
  };
  const auto b = geoeffnet(testPdf({{""}, {""}, {""}},
                                   {"<< /Type /Outlines /First 11 0 R >>", eintrag("LastPage") + "12 0 R >>",
                                    eintrag("PrevPage") + "13 0 R >>", eintrag("Print") + "null >>"},
                                   "/Outlines 10 0 R"));
  std::string aus;
  for (const InhaltsEintrag& e : abwarten(b->inhalt()).eintraege)
    aus += e.titel + " " + std::to_string(e.seite) + " " + std::to_string(e.schritt) + "|";
  // LastPage is settled as page 2. PrevPage depends on where the reader is, so it has no page but
  // a step of -1. Print leads to no page and is left out.
  EXPECT_EQ(aus, "LastPage 2 0|PrevPage -1 -1|");
}

TEST(Bearbeitung, Bereinigen) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                                   {"<< /Type /Annot /Subtype /Text /Rect [10 10 30 30] /Contents (fremd) >>"},
                                   "/Names << /JavaScript << /Names [(eins) << /S /JavaScript /JS (1) >> (zwei) << /S "
                                   "/JavaScript /JS (2) >>] >> >>"));
  using enum AnmerkungsArt;
  b->metadaten = {{"Title", "A"}, {"Author", "B"}};
  b->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{.name = "a.txt", .daten = Bytes("a")}));
  b->anmerkungenHinzufuegen({{0, {eine(hervorheben), eine(hervorheben), eine(unterstreichen), eine(unterschrift)}}});
  abwarten(b->lesezeichenJedeNteSeite(1, true, "S"));
  const auto r = abwarten(b->bereinigen({.kommentare = true, .lesezeichen = true}));
  // The four comments are the two highlights, the underline and the note from the file. The
  // signature counts among the comments of the page but is kept, so one remains in the saved file.
  EXPECT_EQ((std::array{r.anhaenge, r.kommentare, r.lesezeichen, r.metadaten, r.skripte}), (std::array{1, 4, 1, 2, 2}));
  const auto c = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(c->eintraege()[0]->kommentare(), 1);
  EXPECT_TRUE(c->anhaenge().empty() && c->skripte().empty() && !c->metadaten.contains("Author"));
  b->rueckgaengig();
  EXPECT_EQ(b->eintraege()[0]->kommentare(), 5);
  // Undo brings back the comments, but not the metadata.
  EXPECT_TRUE(b->metadaten.empty());
}

// Files say for each page how a presentation comes to it. The dialog shows the first, and sets all at once.
TEST(Bearbeitung, UebergaengeDerDateiBleiben) {
  const auto uebergaenge = [](const Bytes& pdf) {
    const PdfDatei datei(pdf);
    std::string aus;
    for (const PdfSeite& s : datei.seiten()) aus += seitenuebergangLesen(datei, s).stil + " ";
    return aus;
  };
  const Bytes pdf = testPdf({{""}, {"", "/Trans << /S /Wipe /D 2 >>"}, {"", "/Trans << /S /Fly >>"}});
  const auto b = geoeffnet(pdf);
  EXPECT_EQ(b->seitenuebergang(), Seitenuebergang());
  // This is what the dialog already shows, so it is no change. If it were applied, the transitions
  // of the other pages would be overwritten.
  b->seitenuebergangSetzen({});
  EXPECT_FALSE(b->ungespeichert());
  // Turning, turning grey and cropping each touch another page, and the rewritten ones must keep
  // their transitions. A page that names none is read as R.
  b->drehen({0});
  abwarten(b->inGraustufen({{1}}));
  abwarten(b->zuschneiden({2}, {{2, {10, 10, 200, 200}}}));
  EXPECT_EQ(uebergaenge(abwarten(b->speichern())), "R Wipe Fly ");
  EXPECT_EQ(uebergaenge(abwarten(b->extrahieren({1, 2}))), "Wipe Fly ");
  b->seitenuebergangSetzen({"Fade", 1});
  EXPECT_EQ(uebergaenge(abwarten(b->speichern())), "Fade Fade Fade ");
}

// A signature on the field for it is to be seen, whatever becomes of it.
TEST(Bearbeitung, AufFeldernBleibtZuSehenWasAbgeflachtWird) {
  const auto b = geoeffnet(rechnung());
  const PdfRechteck feld = b->eintraege()[0]->felder[0]->rechteck;
  // One rectangle lies exactly on the field a, the other away from all fields. Only the second may
  // become part of the page content, since a field is drawn above that content and would hide the
  // first.
  b->anmerkungenHinzufuegen({{0, {testRechteck(feld), testRechteck({300, 500, 400, 600})}}});
  // The list is evaluated from left to right. The flattened copy has to be made first, as the
  // second entry flattens the annotations in the open document itself.
  for (const Bytes& kopie : {abwarten(b->speichernAbgeflacht({.formularfelder = FlachUmgang::belassen})), [&] {
                               abwarten(b->anmerkungenAbflachen({{0, b->eintraege()[0]->anmerkungen}}));
                               return abwarten(b->speichern());
                             }()}) {
    const auto c = geoeffnet(kopie);
    ASSERT_EQ(c->eintraege()[0]->anmerkungen.size(), 1u);
    EXPECT_TRUE(c->eintraege()[0]->anmerkungen[0]->rahmen().ungefaehr(feld, 1));
    // What stays an annotation is locked, so that it is as fixed as flattened content.
    EXPECT_TRUE(c->eintraege()[0]->anmerkungen[0]->gesperrt);
    EXPECT_EQ(werte(*c), werte(*b));
  }
}

TEST(Bearbeitung, AbgeflachteAusgabe) {
  const auto b = geoeffnet(rechnung());
  b->anmerkungenHinzufuegen(
      {{0, {testRechteck(), testRechteck({300, 300, 400, 400})->kopie([](auto& a) { a.druckbar = false; })}}});
  const auto ausgabe = [&](FlachOptionen o) { return geoeffnet(abwarten(b->speichernAbgeflacht(o))); };
  auto c = ausgabe({});
  EXPECT_EQ(c->eintraege()[0]->kommentare(), 0);
  EXPECT_FALSE(c->hatFormular());
  c = ausgabe({.nichtDruckbare = FlachUmgang::belassen, .formularfelder = FlachUmgang::belassen});
  ASSERT_EQ(c->eintraege()[0]->anmerkungen.size(), 1u);
  EXPECT_EQ(c->eintraege()[0]->anmerkungen[0]->rahmen(), (PdfRechteck{300, 300, 400, 400}));
  EXPECT_EQ(werte(*c), werte(*b));

  // One annotation is on the page, one was never added, and page 4 does not exist. Just the first
  // is flattened and counted; the one not to be printed was not named and stays.
  EXPECT_EQ(abwarten(b->anmerkungenAbflachen({{0, {b->eintraege()[0]->anmerkungen[0], testRechteck()}}, {4, {}}})), 1);
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 1u);
  EXPECT_EQ(werte(*b), "a=1 b=2 summe=3 ja=Ja ");
  b->rueckgaengig();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 2u);
}

}  // namespace
}  // namespace ostrel
