// What a saved file has of the opened one.
#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/test_schreiben.h"

namespace ostrel {
namespace {

// Three pages (4, 6, 8) in two branches' worth of inheritance, and from 10 on one of everything that belongs to them.
Bytes alles() {
  // The page text is drawn in 24 point at (72, 700), and rest goes into the page dictionary as it
  // stands. That is how a page gets its /Annots and /StructParents.
  const auto seite = [](const std::string& text, const std::string& rest) {
    return Testseite{"BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET", rest};
  };
  // The objects after the pages are numbered in the order of the list: 10 is the text field, 11
  // the note, 12 the link, 13 and 14 the tags, 15 to 17 the bookmarks. The references between them
  // are written by hand, so another page or an object put in between shifts the numbers and all
  // references behind it must be changed too.
  return testPdf(
      {seite("Eins", "/Annots [10 0 R] /StructParents 0"), seite("Zwei", "/Annots [11 0 R 12 0 R]"), seite("Drei", "")},
      {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Erstes) /V (geheim1) /Rect [10 10 200 30] /P 4 0 R "
       "/DA (/Helv 12 Tf 0 g) >>",
       "<< /Type /Annot /Subtype /Text /Contents (fremd2) /Rect [20 30 40 50] >>",
       "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /Dest (ziel) >>",
       "<< /Type /StructTreeRoot /K 14 0 R /ParentTree << /Nums [0 [14 0 R]] >> >>",
       "<< /Type /StructElem /S /P /P 13 0 R /Pg 4 0 R /K 0 /ActualText (tag1) >>",
       "<< /Type /Outlines /First 16 0 R /Last 17 0 R /Count 2 >>",
       "<< /Title (A) /Parent 15 0 R /Next 17 0 R /Dest [4 0 R /FitH 700] >>",
       "<< /Title (B) /Parent 15 0 R /Prev 16 0 R /Dest [8 0 R /XYZ 0 500 2] >>"},
      "/AcroForm << /Fields [10 0 R] /DA (/Helv 12 Tf 0 g) /XFA (geheim1) >> /StructTreeRoot 13 0 R /Outlines 15 0 R "
      "/PageLayout /TwoPageRight /OpenAction [8 0 R /Fit] /Names << /Dests << /Names [(ort1) [4 0 R /Fit] "
      "(ziel) [8 0 R /FitV 10]] >> >> "
      "/OutputIntents [<< /S /GTS_PDFX >>] /PieceInfo << /X << /Private 1 >> >>",
      "/MediaBox [0 0 600 800] /Rotate 90");
}

// Every test starts with its own freshly opened copy of the same file. The order of the members
// counts: b is opened from original, which therefore has to be built first.
struct Fortschreiben : testing::Test {
  const Bytes original = alles();
  std::shared_ptr<PdfBearbeitung> b = geoeffnet(original);

  Bytes gespeichert() { return abwarten(b->speichern()); }
  // True when the saved file begins with the opened one, byte for byte, so that changes can only
  // stand behind it. It compares with original even after a test has opened another file in b.
  bool angehaengt(const Bytes& pdf) const { return pdf.text().starts_with(original.text()); }
};

// With nothing changed, saving gives the opened bytes back and does not write an equivalent file.
TEST_F(Fortschreiben, OhneAenderungDieselbenBytes) { EXPECT_EQ(gespeichert().text(), original.text()); }

TEST_F(Fortschreiben, WasNurDazukommtWirdAngehaengt) {
  // The functions reach b through the fixture when they are called, not when the table is built.
  // So the loop can put a newly opened document into b before each case, and no case sees the
  // changes of the one before.
  const std::pair<const char*, std::function<void()>> faelle[] = {
      {"Kommentar", [&] { b->anmerkungHinzufuegen(1, testRechteck()); }},
      {"Drehung", [&] { b->drehen({0}); }},
      {"Reihenfolge", [&] { b->umkehren(); }},
      {"Seitentext",
       [&] {
         b->seitenTextHinzufuegen(0, {.position = {100, 100}, .text = "Dazu"});
       }},
      {"Seiten", [&] { abwarten(b->einfuegen(textSeiten(1), "mehr.pdf", 1)); }},
      {"Kopie", [&] { b->duplizieren({0}); }},
      {"Kopie davor", [&] { b->duplizieren({0}), b->tauschen(0, 1); }},
      {"Anhang",
       [&] {
         b->anhangHinzufuegen(std::make_shared<const Anhang>(Anhang{"a.txt", Bytes("Inhalt")}));
       }},
      {"Titel", [&] { b->metadaten["Title"] = "Titel"; }},
      {"Lesezeichen", [&] {
         // The list is set as a whole, so the two bookmarks of the file are read first and the new
         // one goes behind them. The checks below need that order: they expect (A) first and (B)
         // next to it.
         auto liste = abwarten(b->lesezeichen());
         liste.push_back({.titel = "C", .ziel = {b->seiten()[1]->document(), 2}});
         b->lesezeichenSetzen(liste);
       }}};
  for (const auto& [was, aendern] : faelle) {
    SCOPED_TRACE(was);
    b = geoeffnet(original);
    aendern();
    // Taken from the changed document before it is saved, so that the reopened file can be held
    // against it.
    const std::string soll = seitenTexte(*b);
    const Bytes pdf = gespeichert();
    EXPECT_TRUE(angehaengt(pdf));
    EXPECT_GT(pdf.size(), original.size());
    // Compares the first page's word, as each of the three has four letters: "Eins|Zwei|Drei"
    // gives "Eins", and after umkehren() it is "Drei". What follows is left out of the comparison.
    EXPECT_EQ(seitenTexte(*geoeffnet(pdf)).substr(0, 4), soll.substr(0, 4));
    const PdfDatei datei(pdf);
    const PdfWert katalog = datei.katalog();
    // None of the cases is about these entries, so each of them has to come through the save.
    for (const char* k : {"/PageLayout", "/OpenAction", "/Names", "/OutputIntents", "/PieceInfo", "/StructTreeRoot"})
      EXPECT_TRUE(katalog.hat(k)) << k;
    // Goes from the first bookmark to the second and compares its target as written. The position
    // 500 and the zoom 2 must survive, also in the case that sets the bookmarks, and the target
    // stays object 8 even where the order of the pages has changed.
    const PdfWert a = datei.dict(datei.dict(katalog["/Outlines"])["/First"]), ziel = datei.dict(a["/Next"])["/Dest"];
    EXPECT_EQ(pdfWertText(ziel), "[8 0 R /XYZ 0 500 2]");
  }
}

// Saves twice in a row, reopening in between. The comment from the first save is read back as one
// of our own, but as nobody touched it the second save leaves its bytes alone and adds the new one
// behind them.
TEST_F(Fortschreiben, EigeneUnberuehrteKommentareBleibenStehen) {
  b->anmerkungHinzufuegen(0, testRechteck());
  const Bytes einmal = gespeichert();
  const auto c = geoeffnet(einmal);
  c->anmerkungHinzufuegen(0, testRechteck({10, 10, 50, 50}));
  const Bytes zweimal = abwarten(c->speichern());
  EXPECT_TRUE(zweimal.text().starts_with(einmal.text()));
  const auto d = geoeffnet(zweimal);
  // Two entries mean that the first comment was neither lost nor written a second time. The next
  // line takes the first one out, and what remains must have the points of the second.
  ASSERT_EQ(d->eintraege()[0]->anmerkungen.size(), 2u);
  d->anmerkungEntfernen(0, d->eintraege()[0]->anmerkungen[0]);
  const auto rest = geoeffnet(abwarten(d->speichern()))->eintraege()[0]->anmerkungen;
  ASSERT_EQ(rest.size(), 1u);
  EXPECT_EQ(rest[0]->punkte, testRechteck({10, 10, 50, 50})->punkte);
}

TEST_F(Fortschreiben, WasEntferntWurdeIstNichtMehrInDerDatei) {
  // The last column names what has to go with each change. Page 1 is object 4, and the field, the
  // tag, bookmark (A) and the named target ort1 all point to it, so deleting that page has to take
  // their texts along and not just the word on the page.
  const std::tuple<const char*, std::function<void()>, std::vector<const char*>> faelle[] = {
      {"Seite", [&] { b->loeschen({0}); }, {"Eins", "geheim1", "tag1", "(A)", "ort1"}},
      {"Kommentar", [&] { b->kommentareLoeschen(true); }, {"fremd2"}},
      {"Feld", [&] { b->felderEntfernen({b->eintraege()[0]->felder[0]}); }, {"geheim1"}}};
  for (const auto& [was, aendern, weg] : faelle) {
    SCOPED_TRACE(was);
    b = geoeffnet(original);
    aendern();
    const Bytes pdf = gespeichert();
    for (const char* text : weg) EXPECT_FALSE(enthaelt(pdf, text)) << text;
    // The removal must not go too far either: the last page and the private data in the catalog
    // belong to none of the three cases.
    EXPECT_TRUE(enthaelt(pdf, "Drei"));
    EXPECT_TRUE(PdfDatei(pdf).katalog().hat("/PieceInfo"));
  }
}

// Without writing the whole file anew: the rest of it stands where it stood.
TEST_F(Fortschreiben, ErsetzterTextIstInDerDateiNichtMehrLesbar) {
  // Each case replaces one text of the opened file, named in the last column. That text stood in
  // the original bytes, so the saved file cannot simply begin with them as it does for pure
  // additions: the old place itself has to change.
  const std::tuple<const char*, std::function<void()>, const char*> faelle[] = {
      {"Feld ausgefüllt",
       [&] {
         b->feldWerteSetzen({{"Erstes", "Neu"}});
       },
       "geheim1"},
      {"Feld geleert",
       [&] {
         b->feldWerteSetzen({{"Erstes", ""}});
       },
       "geheim1"},
      {"Formular zurückgesetzt", [&] { b->formularZuruecksetzen(); }, "geheim1"},
      {"Kommentar umgeschrieben",
       [&] {
         // The note is found again by the pointer that eintraege() gave out, so f is both the one
         // to replace and the source of the copy. Just the text differs in the copy.
         const FremdeAnmerkungPtr f = b->eintraege()[1]->fremde.at(0);
         b->fremdeErsetzen(1, f, f->kopie({.text = "neu"}));
       },
       "fremd2"},
      {"Lesezeichen umbenannt",
       [&] {
         auto liste = abwarten(b->lesezeichen());
         liste.at(0).titel = "Neu";
         b->lesezeichenSetzen(liste);
       },
       "(A)"}};
  for (const bool gepackt : {false, true}) {
    // The same cases run on a plain file and on one whose objects are packed into object streams.
    // There the old text shares a stream with other objects and has no place of its own that could
    // be overwritten.
    const Bytes vorher = gepackt ? PdfRoh(original).schreiben({.objektstroeme = true}) : original;
    for (const auto& [was, aendern, weg] : faelle) {
      SCOPED_TRACE(std::string(was) + (gepackt ? ", gepackt" : ""));
      b = geoeffnet(vorher);
      aendern();
      const Bytes pdf = gespeichert();
      // An independent reader has to accept the result, because bytes in the middle of the file
      // have changed and not just its end.
      ausgabe("qpdf --check {}", pdf);
      EXPECT_GT(pdf.size(), vorher.size());
      // qpdf unpacks the streams and keeps objects that nothing refers to, so an orphaned old
      // object would show up here. It reads the current state of the file, though, which is why
      // the raw bytes are searched as well: they also hold what a later update has replaced.
      const std::string alles = ausgabe("qpdf --qdf --preserve-unreferenced --object-streams=disable {} -", pdf);
      EXPECT_EQ(alles.find(weg), std::string::npos);
      EXPECT_EQ(pdf.text().find(weg), std::string_view::npos);
      // In a packed file the old text need not be readable in the raw bytes even when it is still
      // there. So the data of the old stream that holds object 10 is looked for as a whole: if it
      // is gone, nobody can unpack it again.
      if (gepackt) {
        const PdfDatei alt(vorher);
        const PdfWert strom = alt.objekt(alt.gepackt(10).first);
        EXPECT_EQ(pdf.text().find(strom.stromAnsicht()->daten.text()), std::string_view::npos);
      }
      EXPECT_EQ(seitenTexte(*geoeffnet(pdf)), "Eins|Zwei|Drei");
      // The neighbours of the replaced text are still needed, in the packed file too, where they
      // may have shared its stream.
      for (const char* bleibt : {"/Names", "/OutputIntents", "/StructTreeRoot"})
        EXPECT_TRUE(PdfDatei(pdf).katalog().hat(bleibt)) << bleibt;
    }
  }
}

// A field that was moved stands in the file twice: with one place and the same value each time.
TEST_F(Fortschreiben, ErsetzterTextStehtAuchInAelterenStaendenNichtMehr) {
  const FormFeldPtr feld = b->eintraege()[0]->felder[0];
  // The field is changed through a copy, and feldErsetzen() gets both the old and the new one. The
  // value is untouched, so this first save may append and leaves "geheim1" in the old part of the
  // file.
  auto bewegt = std::make_shared<FormFeld>(*feld);
  bewegt->rechteck = feld->rechteck.verschoben(10, 10);
  b->feldErsetzen(0, feld, bewegt);
  const Bytes zwischendurch = gespeichert();
  ASSERT_TRUE(angehaengt(zwischendurch));
  // Now the field gets a new value, and the text has to go from the opened bytes and from the
  // update behind them. Erasing just the current object would leave the older one readable.
  b = geoeffnet(zwischendurch);
  b->feldWerteSetzen({{"Erstes", "Neu"}});
  EXPECT_FALSE(enthaelt(gespeichert(), "geheim1"));
  EXPECT_EQ(gespeichert().text().find("geheim1"), std::string_view::npos);
}

// The form gets its pictures when it is opened, and the file its table: the first one must not keep the old answer.
TEST_F(Fortschreiben, ErsetzterTextStehtAuchInReparierterDateiNichtMehr) {
  // A file without a cross-reference table: its objects have to be found by searching. The field
  // also has no appearance, and /NeedAppearances asks for one, so the document differs from its
  // bytes before anybody edits it.
  b = geoeffnet(Bytes(std::string(
      "%PDF-1.6\n1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 0 Tf 0 g)/NeedAppearances "
      "true>>>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
      "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>> endobj\n"
      "4 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 4/T(Name)/V(geheim1)/Rect[9 9 200 30]>> endobj\n"
      "trailer <</Root 1 0 R>>")));
  b->feldWerteSetzen({{"Name", "Neu"}});
  const Bytes pdf = gespeichert();
  EXPECT_EQ(pdf.text().find("geheim1"), std::string_view::npos);
  // That the old value is gone would also be true of a damaged file, so the new one is read back
  // after reopening.
  EXPECT_EQ(geoeffnet(pdf)->eintraege()[0]->felder.at(0)->wert, "Neu");
}

// Each copy of a file names whom it is for.
TEST_F(Fortschreiben, ErsetzteWasserzeichenSindNichtMehrLesbar) {
  // Sets the watermark for one name and saves. The same settings are used for both names, so the
  // two files differ in the text alone.
  const auto fuer = [&](const char* name) {
    b->zusatzSetzen({.text = name, .lage = ZusatzLage::mitte, .groesse = 60, .farbe = 0x40000000, .winkel = 45});
    return gespeichert();
  };
  const Bytes erste = fuer("Altmann");
  EXPECT_TRUE(angehaengt(erste));
  // First makes sure that the name can be found in the first file at all, as drawn text may not
  // stand there in plain letters. Without this the search further down would prove nothing.
  ASSERT_TRUE(enthaelt(erste, "Altmann") || seitenTexte(*geoeffnet(erste)).find("Altmann") != std::string::npos);
  // Reopened, so that the first watermark comes out of the file like one from an earlier session
  // and is not just replaced in memory.
  b = geoeffnet(erste);
  const Bytes zweite = fuer("Brehmer");
  // Goes through the streams by object number and not by page, so a stream that no page uses any
  // more is looked at too. One that cannot be unpacked counts as empty.
  for (const int n : PdfDatei(zweite).nummern())
    if (const PdfWert w = PdfDatei(zweite).objekt(n); w.istStrom())
      EXPECT_EQ(PdfDatei(zweite).stromDaten(w).value_or(Bytes()).text().find("416C746D616E6E"), std::string_view::npos);
  // The second file must hold a single state. An update behind the first file would let a reader
  // go back to the old name.
  EXPECT_FALSE(PdfDatei(zweite).mehrereStaende());
}

TEST_F(Fortschreiben, GeloeschteAntwortenSindNichtMehrLesbar) {
  // Replaces the whole list of replies on the note of page 2. A reply that is to stay must
  // therefore be handed in again.
  const auto antworten = [&](std::vector<Antwort> liste) {
    const FremdeAnmerkungPtr f = b->eintraege()[1]->fremde.at(0);
    b->fremdeErsetzen(1, f, f->kopie({.eigeneAntworten = std::move(liste)}));
  };
  antworten({{"Ada", "Unsinn", jetzt()}, {"Ada", "Stimmt", jetzt()}});
  b = geoeffnet(gespeichert());
  // Keeps the second reply as it was read back from the file, so it runs through a save and a
  // reopening before the other one is dropped.
  antworten({b->eintraege()[1]->fremde.at(0)->eigeneAntworten.at(1)});
  const Bytes pdf = gespeichert();
  EXPECT_EQ(pdf.text().find("Unsinn"), std::string_view::npos);
  EXPECT_NE(pdf.text().find("Stimmt"), std::string_view::npos);
  ausgabe("qpdf --check {}", pdf);
}

// Replacing a note's text normally erases the old text from the file. Here the file is signed, and
// the signature counts for more: the signed bytes stay as they are, "fremd2" among them, and the
// new text comes behind.
TEST_F(Fortschreiben, WasSigniertIstBleibtStehen) {
  const std::string anfang = "/ByteRange [0 900 1100 ";
  Bytes signiert =
      testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R 7 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V << /Type /Sig /Name "
               "(Ada) /Contents <00> " +
                   anfang + "90000] >> >>",
               "<< /Type /Annot /Subtype /Text /Contents (fremd2) /Rect [20 30 40 50] >>"},
              "/AcroForm << /Fields [6 0 R] /SigFlags 3 >>");
  b = geoeffnet(signiert);
  const FremdeAnmerkungPtr f = b->eintraege()[0]->fremde.at(0);
  b->fremdeErsetzen(0, f, f->kopie({.text = "neu"}));
  EXPECT_TRUE(gespeichert().text().starts_with(signiert.text()));
}

// Each of them goes to somebody else.
TEST_F(Fortschreiben, DateienAusCsvHabenNichtsVomGeoeffnetenFormular) {
  // One file for each row, in the order of the rows: two rows give two files, and the second has
  // "Cy". Both are filled from the same open form, whose own value "geheim1" must be in neither.
  const auto dateien = abwarten(b->formulareAusCsv({{{"Erstes", "Bo"}}, {{"Erstes", "Cy"}}}, "Brief"));
  ASSERT_EQ(dateien.size(), 2u);
  for (const DateiQuelle& d : dateien) EXPECT_EQ(d.daten.text().find("geheim1"), std::string_view::npos);
  EXPECT_EQ(geoeffnet(dateien[1].daten)->alleFelder().at(0).second->wert, "Cy");
}

TEST_F(Fortschreiben, TagsSagenDenNeuenText) {
  // With one page the further objects start at 6: the tag root, the paragraph's tag 7, the
  // picture's tag 8 and the link 9. The changed words stand in the page, in the middle of the
  // tag's longer text and in the description of the link.
  b = geoeffnet(
      testPdf({{"/P << /MCID 0 >> BDC BT /F1 24 Tf 72 700 Td (Miete 900 Euro) Tj ET EMC",
                "/MediaBox [0 0 612 792] /StructParents 0 /Annots [9 0 R]"}},
              {"<< /Type /StructTreeRoot /K [7 0 R 8 0 R] /ParentTree << /Nums [0 [7 0 R]] >> >>",
               "<< /Type /StructElem /S /P /P 6 0 R /Pg 4 0 R /K 0 /ActualText (Die Miete 900 Euro im Monat) >>",
               "<< /Type /StructElem /S /Figure /P 6 0 R /Pg 4 0 R /Alt (Ein Haus) >>",
               "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /Contents (Miete 900 Euro) /Dest [4 0 R /Fit] >>"},
              "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>"));
  abwarten(b->textAendern(0, {.rechteck = {72, 690, 260, 720}, .alt = "Miete 900 Euro", .neu = "Miete 800 Euro"}));
  // Saves anew at each call and looks for the old words in the whole file, which covers the link's
  // /Contents as well. What it returns shows that the tag keeps the words around the changed ones
  // and that the picture's description stays.
  const auto tags = [&] {
    const PdfDatei datei(gespeichert());
    EXPECT_FALSE(enthaelt(datei.bytes(), "Miete 900"));
    return datei.objekt(7)["/ActualText"].text() + "|" + datei.objekt(8)["/Alt"].text();
  };
  EXPECT_EQ(tags(), "Die Miete 800 Euro im Monat|Ein Haus");
  abwarten(b->seitenNormalisieren(500, 700));  // the change is part of the page then
  EXPECT_EQ(tags(), "Die Miete 800 Euro im Monat|Ein Haus");
}

// Links to a page that was exchanged lead to the new one, which says what it shows itself.
TEST_F(Fortschreiben, ErsetzteSeitenBleibenZieleMitEigenenTags) {
  // With two pages the further objects start at 8: the tag root, the tag 9 for the second page and
  // the link 10 to it. The link belongs to a page only when the caller lists it, so the
  // replacement file brings none of its own.
  const auto getaggt = [](const std::string& text, const std::string& link) {
    return testPdf({{"", "/MediaBox [0 0 612 792]" + link},
                    {"/P << /MCID 0 >> BDC BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET EMC",
                     "/MediaBox [0 0 612 792] /StructParents 0"}},
                   {"<< /Type /StructTreeRoot /K [9 0 R] /ParentTree << /Nums [0 [9 0 R]] >> >>",
                    "<< /Type /StructElem /S /P /P 8 0 R /Pg 6 0 R /K 0 /ActualText (Tag " + text + ") >>",
                    "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /Dest [6 0 R /Fit] >>"},
                   "/StructTreeRoot 8 0 R /MarkInfo << /Marked true >>");
  };
  b = geoeffnet(getaggt("Alt", " /Annots [10 0 R]"));
  // Our own link to page 2, beside the one from the file. They are stored in different ways, as
  // text and as a target object, and both have to follow the page.
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{50, 50}, {90, 90}}, .text = "seite:2"}));
  b->beschriftungenSetzen(1, 1, NummernStil::keiner, "B");
  // The second page is exchanged and then moved to the front. So the links, now on the second
  // page, must lead to page 1, and the label "B" must have moved along.
  EXPECT_EQ(abwarten(b->seitenErsetzen(1, 1, getaggt("Neu", ""), "neu.pdf", 1, 1)), 1);
  b->verschieben(1, 0);
  // Runs twice because the last line of the loop crops the new page. The second round must find
  // the same targets, labels and tags after that.
  for (int i = 0; i < 2; ++i) {
    const Bytes pdf = gespeichert();
    const auto c = geoeffnet(pdf);
    EXPECT_EQ(c->beschriftungVon(0), "B");
    const auto links = abwarten(c->seiten()[1]->loadLinks(false));
    ASSERT_EQ(links.size(), 1u);
    EXPECT_EQ(links[0].dest.value_or(PdfDest()).pageNumber, 1);
    EXPECT_EQ(c->eintraege()[1]->anmerkungen.at(0)->text, "seite:1");
    const PdfDatei datei(pdf);
    const PdfWert wurzel = datei.dict(datei.katalog()["/StructTreeRoot"]);
    const PdfWert element = datei.dict(datei.array(wurzel["/K"])[0]);
    EXPECT_EQ(element["/ActualText"].text(), "Tag Neu");
    // The tag came from another file with page numbers of its own. It must name the number that
    // the page has in this one.
    EXPECT_EQ(element["/Pg"].verweis(), datei.seitenNummern()[0]);
    EXPECT_FALSE(enthaelt(pdf, "Tag Alt"));
    // The page's /StructParents is the key under which its tags are looked up. Two entries in
    // /Nums are one key with its value, so the exchanged page has left nothing behind, and the key
    // must be the one the new page uses.
    const auto nummer = datei.seiten()[0].dict["/StructParents"].ganz();
    const PdfWert nummern = datei.array(datei.dict(wurzel["/ParentTree"])["/Nums"]);
    ASSERT_TRUE(nummer && nummern.size() == 2);
    EXPECT_EQ(nummern[0].ganz(), nummer);
    abwarten(b->zuschneiden({0}, {{0, {0, 0, 500, 750}}}));  // written anew, it is still another page
  }
}

TEST_F(Fortschreiben, EingefuegteKopienBehaltenIhreFelder) {
  // The cut-out and the extracted bytes describe the same page and go in together, at position 3
  // behind the last page.
  const SeitenAusschnitt a = b->ausschnitt({0});
  const Bytes daten = abwarten(b->extrahieren({0}));
  abwarten(b->ausschnittEinfuegen(a, daten, 3));
  ASSERT_EQ(b->alleFelder().size(), 2u);
  // Sets the value by name. The copied field needs a name of its own for this: with a shared one
  // both would become "Kopie", and the first must keep "geheim1".
  b->feldWerteSetzen({{b->alleFelder()[1].second->name, "Kopie"}});
  const auto c = geoeffnet(gespeichert());
  ASSERT_EQ(c->alleFelder().size(), 2u);
  EXPECT_EQ(c->alleFelder()[0].second->wert, "geheim1");
  EXPECT_EQ(c->alleFelder()[1].second->wert, "Kopie");
  // Still (A) and (B): the copied page does not bring its bookmark a second time.
  EXPECT_EQ(abwarten(c->lesezeichen()).size(), 2u);
}

TEST_F(Fortschreiben, LesezeichenAusEingefuegtenDateienErsetzenKeine) {
  // The inserted file is the opened one with one letter changed. The length stays the same, so the
  // offsets in its table still fit, and its bookmarks have the same object numbers as ours.
  // Deleting (A), the first of four, must not hit (X), which is number 16 in the other file.
  abwarten(b->einfuegen(Bytes(ersetzt(std::string(original.text()), "(A)", "(X)")), "mehr.pdf"));
  auto liste = abwarten(b->lesezeichen());
  ASSERT_EQ(liste.size(), 4u);
  liste.erase(liste.begin());
  b->lesezeichenSetzen(liste);
  const Bytes pdf = gespeichert();
  EXPECT_EQ(pdf.text().find("(A)"), std::string_view::npos);
  EXPECT_TRUE(enthaelt(pdf, "(X)"));
}

TEST_F(Fortschreiben, AuszuegeSindWederZertifiziertNochSammlungen) {
  // Signature, certification and attachment all hang on the first page or the catalog, and the
  // second page alone is taken out. The signer's name and the attached data must not come along
  // with it.
  b = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 800] /Annots [8 0 R]"}, {""}},
                        {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V 9 0 R >>",
                         "<< /Type /Sig /Name (Ada) /Contents <00> >>",
                         "<< /Type /Filespec /F (a) /EF << /F 11 0 R >> >>", strom("Anhang")},
                        "/AcroForm << /Fields [8 0 R] /SigFlags 3 >> /Perms << /DocMDP 9 0 R >> /Collection << >> "
                        "/Names << /EmbeddedFiles << /Names [(a) 10 0 R] >> >>"));
  const Bytes pdf = abwarten(b->extrahieren({1}));
  for (const char* k : {"/Perms", "/Collection"}) EXPECT_FALSE(PdfDatei(pdf).katalog().hat(k)) << k;
  for (const char* text : {"Ada", "Anhang"}) EXPECT_FALSE(enthaelt(pdf, text)) << text;
}

// The signature of another file is none here, but people go on seeing that the page was signed.
TEST_F(Fortschreiben, BilderVonSignaturenGehenMitIhrerSeite) {
  const Bytes signiert = testPdf(
      {{"", "/MediaBox [0 0 600 800] /Annots [8 0 R]"}, {""}},
      {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [9 9 90 40] /F 4 /V 9 0 R /AP << /N 10 0 R >> >>",
       "<< /Type /Sig /Name (Ada) /Contents <00> >>",
       strom("0 0 50 20 re f", "/Type /XObject /Subtype /Form /BBox [0 0 81 31]")},
      "/AcroForm << /Fields [8 0 R] /SigFlags 3 >>");
  // The signature field has become a plain stamp: it still has its picture as a stream, while the
  // form lists no field and the name in the signature is gone.
  const auto pruefen = [](const Bytes& pdf, size_t seite) {
    const PdfDatei datei(pdf);
    const PdfWert bild = datei.dict(datei.array(datei.seiten().at(seite).dict["/Annots"])[0]);
    EXPECT_TRUE(bild["/Subtype"].istName("/Stamp"));
    EXPECT_TRUE(datei.aufloesen(datei.dict(bild["/AP"])["/N"]).istStrom());
    EXPECT_EQ(datei.array(datei.dict(datei.katalog()["/AcroForm"])["/Fields"]).size(), 0u);
    EXPECT_FALSE(enthaelt(pdf, "Ada"));
  };
  b = geoeffnet(signiert);
  // Both ways out of the signed file are tried. In the extract the page is the first one, and put
  // behind a page of text it is the second.
  pruefen(abwarten(b->extrahieren({0})), 0);
  b = geoeffnet(textSeiten(1));
  abwarten(b->einfuegen(signiert, "signiert.pdf"));
  pruefen(gespeichert(), 1);
}

// The branch above the pages lists what all of them show.
TEST_F(Fortschreiben, AuszuegeHabenNichtsVonAnderenSeiten) {
  const std::string bild =
      "/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8";
  // Both pages inherit one resource list with the pictures /A and /B, but each draws just one of
  // them. Taking the list over whole would carry the first page's picture into an extract of the
  // second.
  b = geoeffnet(pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>",
                                "<< /Type /Pages /Count 2 /Kids [3 0 R 4 0 R] /MediaBox [0 0 99 99] "
                                "/Resources << /XObject << /A 7 0 R /B 8 0 R >> >> >>",
                                "<< /Type /Page /Parent 2 0 R /Contents 5 0 R >>",
                                "<< /Type /Page /Parent 2 0 R /Contents 6 0 R >>", strom("/A Do"), strom("/B Do"),
                                strom("x", bild + " /Name /Geheim"), strom("y", bild + " /Name /Offen")}));
  const Bytes pdf = abwarten(b->extrahieren({1}));
  EXPECT_FALSE(enthaelt(pdf, "Geheim"));
  EXPECT_TRUE(enthaelt(pdf, "Offen"));
}

TEST_F(Fortschreiben, AuszuegeHabenKeineVorlagenseiten) {
  b = geoeffnet(testPdf({{""}, {""}},
                        {"<< /Type /Template /MediaBox [0 0 99 99] /Contents 9 0 R >>", strom("% Vorlage"),
                         "<< /Names [(Vorrat) 8 0 R] >>", "<< /Programm << /Private (Notiz) >> >>"},
                        "/Names << /Templates 10 0 R >> /PieceInfo 11 0 R"));
  // An ordinary save keeps the template, which also shows that the search can find it. Its absence
  // from the extract below therefore means something.
  EXPECT_TRUE(enthaelt(gespeichert(), "Vorlage"));
  const Bytes pdf = abwarten(b->extrahieren({1}));
  for (const char* text : {"Vorlage", "Vorrat", "Notiz"}) EXPECT_FALSE(enthaelt(pdf, text)) << text;
}

// Another program has replaced the text by an update: its old bytes do not go into the next file.
TEST_F(Fortschreiben, NoEarlierStatesOfOtherProgramsStay) {
  const auto inhalt = [](const char* text) { return strom(std::string("BT /F1 9 Tf (") + text + ") Tj ET"); };
  const Bytes alt = testPdf({{"", "/MediaBox [0 0 99 99] /Contents 6 0 R"}}, {inhalt("Lizenz")});
  PdfRoh update(alt);
  // Puts new content under the number 6 and appends it, so the file shows "offen" while "Lizenz"
  // is still in its first part. The check on the beginning makes sure of that before the document
  // is opened.
  update.setzen(6, PdfWert::strom(PdfWert::dict(), Bytes("BT /F1 9 Tf (offen) Tj ET")));
  const Bytes pdf = update.nachtragen();
  ASSERT_TRUE(pdf.text().starts_with(alt.text()));
  b = geoeffnet(pdf);
  b->anmerkungHinzufuegen(0, testRechteck({9, 9, 50, 50}));
  const Bytes neu = gespeichert();
  EXPECT_EQ(neu.text().find("Lizenz"), std::string_view::npos);
  // The first save has left a file without the old state, so a further comment is appended to it
  // as usual.
  b = geoeffnet(neu);
  b->anmerkungHinzufuegen(0, testRechteck({50, 50, 90, 90}));
  EXPECT_TRUE(gespeichert().text().starts_with(neu.text())) << "of our own there is nothing to hide";
}

// Drawing programs keep all that was ever on a page beside it.
TEST_F(Fortschreiben, PrivateCopiesGoWithTheContentThatWasTakenOut) {
  // Builds the page anew for each case and tells whether the note in its private data is still in
  // the result. The b in here is a document of its own and hides that of the fixture.
  const auto nach = [](const std::function<Bytes(PdfBearbeitung&)>& tat) {
    const auto b = geoeffnet(testPdf({{"BT /F1 24 Tf 72 700 Td (Herr Wien) Tj ET 50 50 99 99 re f",
                                       "/MediaBox [0 0 612 792] /PieceInfo << /Programm << /Private 6 0 R >> >>"}},
                                     {strom("Notiz")}));
    return tat(*b).text().find("Notiz") != std::string_view::npos;
  };
  const auto speichern = [](PdfBearbeitung& b) { return abwarten(b.speichern()); };
  EXPECT_TRUE(nach([&](auto& b) {
    b.anmerkungHinzufuegen(0, testRechteck());
    return speichern(b);
  }));
  EXPECT_FALSE(nach([&](auto& b) {
    // Index 1 is the rectangle behind the text, so drawn content is removed here. A comment leaves
    // the page's content alone and the private data may stay, while removing, rewriting or
    // extracting has to drop it.
    abwarten(b.objekteAendern(0, {{.index = 1, .loeschen = true}}));
    return speichern(b);
  }));
  EXPECT_FALSE(nach([&](auto& b) {
    abwarten(b.textAendern(0, {.rechteck = {72, 690, 190, 720}, .alt = "Herr Wien", .neu = "Frau Graz"}));
    return speichern(b);
  }));
  EXPECT_FALSE(nach([](auto& b) { return abwarten(b.extrahieren({0})); }));
}

TEST_F(Fortschreiben, DieZertifizierungGehtMitIhrerSeite) {
  const auto ohneSeite = [&](int i) {
    b = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 800] /Annots [8 0 R]"}, {""}},
                          {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V 9 0 R >>",
                           "<< /Type /Sig /Name (Ada) /Contents <00> >>"},
                          "/AcroForm << /Fields [8 0 R] /SigFlags 3 >> /Perms << /DocMDP 9 0 R >>"));
    b->loeschen({i});
    return zertifizierung(PdfDatei(gespeichert()));
  };
  // The signature stands on the first page. Without the second the certification stays, at level
  // 2, which the PDF standard assumes when the signature names none. Without the first there is
  // none left.
  EXPECT_EQ(ohneSeite(1), 2);
  EXPECT_EQ(ohneSeite(0), std::nullopt);
}

// A form that its maker has unlocked for simple readers: filled in it stays so, changed it would be refused.
TEST_F(Fortschreiben, NutzungsrechteGeltenNurDemUnveraenderten) {
  const Bytes formular = testPdf(
      {{"", "/MediaBox [0 0 600 800] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Text) /Rect [9 9 99 29] >>", "<< /Type /Sig /Contents <00> >>"},
      "/AcroForm << /Fields [6 0 R] >> /Perms << /UR3 7 0 R >>");
  b = geoeffnet(formular);
  b->feldWerteSetzen({{"Text", "Neu"}});
  EXPECT_TRUE(PdfDatei(gespeichert()).katalog().hat("/Perms"));
  // Comes on top of the filled field, in the same open document. Filling alone keeps the usage
  // rights, and the added page text makes the save drop them.
  b->seitenTextHinzufuegen(0, {.position = {100, 100}, .text = "Dazu"});
  EXPECT_FALSE(PdfDatei(gespeichert()).katalog().hat("/Perms"));
}

TEST_F(Fortschreiben, NenntDieSignaturenDieUngueltigWerden) {
  b = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 800] /Annots [8 0 R 9 0 R]"}, {""}},
                        {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V << /Type /Sig "
                         "/Name (Ada) /Contents <00> >> >>",
                         "<< /Type /Annot /Subtype /Text /Contents (fremd) /Rect [20 30 40 50] >>"},
                        "/AcroForm << /Fields [8 0 R] /SigFlags 3 >>"));
  const std::vector<std::string> ada{"Ada"};
  // Nothing has been changed yet: the conversion itself costs the signature, and the notes that
  // come with the result have to name the signer.
  EXPECT_TRUE(std::ranges::any_of(abwarten(b->speichernAlsPdfA()).hinweise, [](const std::string& h) {
    return h.find("Ada") != std::string::npos;
  })) << "an archived copy is not signed any more";
  b->anmerkungHinzufuegen(0, testRechteck());
  // A measured page keeps its scale, but no signature breaks for it.
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{10, 10}, {90, 10}}, .breite = 1, .massstab = 50}));
  b->massstabSetzen(0, 50);
  EXPECT_TRUE(b->gebrocheneSignaturen().empty());
  const Bytes gemessen = gespeichert();
  // The scale is not written into the page's /VP, as that would change the signed page. After
  // reopening it still holds at (300, 300), away from the measured line.
  EXPECT_FALSE(PdfDatei(gemessen).seiten().at(0).dict.hat("/VP"));
  EXPECT_EQ(geoeffnet(gemessen)->eintraege()[0]->massstabBei({300, 300}), 50);
  b->seitenTextHinzufuegen(0, {.position = {100, 100}, .text = "zuzüglich 5.000 EUR Honorar"});
  EXPECT_EQ(b->gebrocheneSignaturen(), ada);
  // The answer follows the current state and is not remembered: undoing the change makes the
  // signature whole again.
  b->rueckgaengig();
  EXPECT_TRUE(b->gebrocheneSignaturen().empty());
  b->umkehren();
  EXPECT_EQ(b->gebrocheneSignaturen(), ada);
  b->rueckgaengig();
  b->kommentareLoeschen(true);
  EXPECT_EQ(b->gebrocheneSignaturen(), ada);
  // From here on the comparison is with the saved file. It lacks the comments, so its signature is
  // broken already and reversing the pages breaks nothing more.
  b->alsGespeichertMerken();
  b->umkehren();
  EXPECT_TRUE(b->gebrocheneSignaturen().empty()) << "the saved file has broken it already";
  b->rueckgaengig();
  // The second undo brings the comments back, and with them a state that the signature allows.
  // Once that is marked as saved, reversing the pages counts as a break again.
  b->rueckgaengig();
  EXPECT_TRUE(b->gebrocheneSignaturen().empty());
  b->alsGespeichertMerken();
  b->umkehren();
  EXPECT_EQ(b->gebrocheneSignaturen(), ada);
}

TEST_F(Fortschreiben, EinBuendelBuergtFuerKeinenSeinerTeile) {
  const Bytes signiert =
      testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V << /Type /Sig /Name (Ada) "
               "/Contents <00> >> >>"});  // its form does not list it
  // The file has no form at all, so the signature has to be found through the page's annotation.
  // Otherwise the checks on the merged file would pass without any signature having been there.
  EXPECT_EQ(signaturNamen(PdfDatei(signiert)), std::vector<std::string>{"Ada"});
  const auto beide = abwarten(PdfBearbeitung::zusammenfuehren({{signiert, "a.pdf"}, {original, "b.pdf"}}, "beide.pdf"));
  EXPECT_TRUE(beide->gebrocheneSignaturen().empty());
  EXPECT_TRUE(signaturNamen(PdfDatei(abwarten(beide->speichern()))).empty());
}

TEST_F(Fortschreiben, ZertifizierteErlaubenNurWasSieSagen) {
  // Opens a file certified at the given level, makes the change and returns true when the
  // signature still holds. The level goes in as text right behind "/P ", so "2" gives /P 2.
  const auto zertifiziert = [&](const char* erlaubt, const std::function<void()>& aendern) {
    const std::string transform = "/Reference [<< /TransformMethod /DocMDP /TransformParams << /P ";
    b = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R 7 0 R]"}},
                          {"<< /Type /Annot /Subtype /Widget /FT /Sig /T (Feld) /Rect [0 0 0 0] /V 8 0 R >>",
                           "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Text) /Rect [9 9 99 29] >>",
                           "<< /Type /Sig /Name (Ada) /Contents <00> " + transform + erlaubt + " >> >>] >>"},
                          "/AcroForm << /Fields [6 0 R 7 0 R] /SigFlags 3 >> /Perms << /DocMDP 8 0 R >>"));
    aendern();
    return b->gebrocheneSignaturen().empty();
  };
  const auto ausfuellen = [&] { b->feldWerteSetzen({{"Text", "Neu"}}); };
  const auto kommentieren = [&] { b->anmerkungHinzufuegen(0, testRechteck()); };
  const auto betiteln = [&] { b->metadaten["Title"] = "Neu"; };
  for (const char* erlaubt : {"1", "2", "3"}) EXPECT_TRUE(zertifiziert(erlaubt, [] {}));
  EXPECT_FALSE(zertifiziert("1", ausfuellen));
  // Filling in and moving are different things: even level 3, which lets comments through, does
  // not allow a field to change its place.
  EXPECT_FALSE(zertifiziert("3", [&] {
    const FormFeldPtr text = b->eintraege()[0]->felder.back();
    b->feldErsetzen(0, text, text->verschoben(0, 50));
  })) << "beside another label";
  EXPECT_TRUE(zertifiziert("2", ausfuellen));
  EXPECT_FALSE(zertifiziert("2", kommentieren));
  EXPECT_TRUE(zertifiziert("3", kommentieren));
  // Level 3 is not a licence for the rest of the document: the title and the reading language
  // break it too.
  EXPECT_FALSE(zertifiziert("3", betiteln));
  EXPECT_FALSE(zertifiziert("3", [&] { b->lesehilfeSetzen("fr", {}); }));
}

TEST_F(Fortschreiben, KopienEinerSeiteHabenIhreEigenenKommentare) {
  b = geoeffnet(textSeiten(3));
  b->anmerkungHinzufuegen(0, testRechteck());
  const Bytes eine = gespeichert();
  // Either each page has a list of its own with the same annotation in it, or all three point to
  // one list object. In both, writing a change straight into the shared object would change the
  // other pages as well.
  for (const bool eineListe : {false, true}) {  // other programs copy pages so
    PdfRoh roh(eine);
    const std::vector<int> seiten = roh.seitenNummern();
    const PdfWert liste = roh.array(roh.objekt(seiten[0])["/Annots"]);
    const PdfWert alle = eineListe ? PdfWert::verweis(roh.neu(liste)) : liste;
    for (const int n : seiten) roh.setzen(n, "/Annots", alle);
    b = geoeffnet(roh.schreiben());
    // Reads from whatever document b holds at the moment, so it serves before the save and after
    // reopening alike.
    const auto da = [&](int seite) { return b->eintraege()[size_t(seite)]->anmerkungen; };
    const PdfRechteck vorher = da(2).at(0)->rahmen();
    // Page 1 moves its copy, page 2 drops it and page 3 is left alone. After reopening each must
    // show its own result, with the third at the place noted beforehand.
    b->anmerkungenErsetzen(0, {{da(0)[0], da(0)[0]->verschoben(30, 0)}});
    b->anmerkungenEntfernen(1, da(1));
    b = geoeffnet(gespeichert());
    EXPECT_EQ(da(0).at(0)->rahmen(), vorher.verschoben(30, 0));
    EXPECT_TRUE(da(1).empty());
    EXPECT_EQ(da(2).at(0)->rahmen(), vorher);
  }
}

TEST_F(Fortschreiben, LinksUndLesezeichenFolgenDenSeiten) {
  b->umkehren();
  abwarten(b->seitenNormalisieren(500, 700));  // all pages are written anew
  const PdfDatei datei(gespeichert());
  const std::vector<int> seiten = datei.seitenNummern();
  // The order is reversed, but the pages keep their numbers although their content was rewritten.
  // References from elsewhere in the file thus still meet the right page.
  EXPECT_EQ(seiten, (std::vector<int>{8, 6, 4}));
  const PdfWert link = datei.dict(datei.array(datei.objekt(6)["/Annots"])[1]);
  // The link names its target (ziel), which is looked up in the catalog's names and must still
  // give page object 8.
  EXPECT_EQ(PdfZiele(datei).ausgeschrieben(pdfZielVon(datei, link))[0].verweis(), 8);
  const auto c = geoeffnet(datei.bytes());
  EXPECT_EQ(c->alleFelder().size(), 1u);
  // Bookmark (A) leads to object 4, once the first page and now the last, so its page number,
  // counted from 1, is 3.
  EXPECT_EQ(abwarten(c->lesezeichen()).at(0).ziel.seite, 3);
}

}  // namespace
}  // namespace ostrel
