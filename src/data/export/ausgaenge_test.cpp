// Every way out of the program, with one document that hides something in each place where a document can hide it.
#include <gtest/gtest.h>

#include "data/dokument/nur_sichtbares.h"
#include "data/dokument/test_dokument.h"
#include "data/export/excel_export.h"
#include "data/export/office_paket.h"
#include "data/export/seiten_texte.h"
#include "data/export/word_export.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/schriften/test_schriften.h"
#include "data/seiteninhalt/seiten/blatt.h"

namespace ostrel {
namespace {

using Dokument = std::shared_ptr<PdfBearbeitung>;

// PDF counts y upwards from the bottom of the page, so a larger y stands higher up.
struct Stelle {
  const char* text;
  int y;  // of its baseline, on a page whose visible part is 700 high
};
// Each word is hidden by its own means: above the visible part of the page, in a layer that is
// switched off, or by the hidden flag, and this for page content, notes and fields. The places lie
// at least 50 apart, so that the strips of 24 rows in which `tinte` searches never overlap.
constexpr Stelle GEHEIM[] = {{"Randgeheim", 750}, {"Ebenengeheim", 600}, {"Notizgeheim", 510}, {"Versteckgeheim", 460},
                             {"Feldgeheim", 410}, {"Hiddengeheim", 360}, {"Eigengeheim", 150}};
// These stand in the same kinds of places, but visibly. They guard against a way out that passes
// by simply dropping everything.
constexpr Stelle OFFEN[] = {{"Offen", 650}, {"Łódź", 310}, {"Kommentar", 260}, {"Getippt", 200}};

// The extra objects are numbered from 6: the layer is 6, the annotations are 7 to 12. /OFF
// switches the layer off, and whatever names it with /OC goes with it. The last two notes are
// added only after opening, so they stand in the open document and not in the bytes it was read
// from.
Dokument dokument() {
  // The box reaches from y to y + 30, while the tables above expect the words 10 above its lower
  // edge: /Rect from 500 to 530 belongs to "Notizgeheim" at 510.
  const auto rest = [](const char* art, int y, const std::string& eintraege) {
    return "<< /Type /Annot /Subtype /" + std::string(art) + " /Rect [50 " + std::to_string(y) + " 250 " +
           std::to_string(y + 30) + "] /DA (/F1 12 Tf 0 g) " + eintraege + " >>";
  };
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 50 650 Td (Offen) Tj ET /OC /E BDC BT /F1 12 Tf 50 600 Td (Ebenengeheim) Tj ET EMC "
                "BT /F1 12 Tf 50 750 Td (Randgeheim) Tj ET",
                "/Resources << /Font << /F1 3 0 R >> /Properties << /E 6 0 R >> >> "
                "/Annots [7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R]"}},
              {"<< /Type /OCG /Name (Intern) >>", rest("FreeText", 500, "/F 4 /Contents (Notizgeheim) /OC 6 0 R"),
               rest("FreeText", 450, "/F 2 /Contents (Versteckgeheim)"),
               rest("Widget", 400, "/FT /Tx /F 4 /T (a) /V (Feldgeheim) /OC 6 0 R"),
               rest("Widget", 350, "/FT /Tx /F 2 /T (b) /V (Hiddengeheim)"),
               rest("Widget", 300, "/FT /Tx /T (c) /V <FEFF014100F30064017A>"),
               rest("FreeText", 250, "/F 4 /Contents (Kommentar)")},
              "/OCProperties << /OCGs [6 0 R] /D << /OFF [6 0 R] >> >> "
              "/AcroForm << /Fields [9 0 R 10 0 R 11 0 R] /DR << /Font << /F1 3 0 R >> >> >>",
              "/MediaBox [0 0 600 800] /CropBox [0 0 600 700]");
  const Dokument b = geoeffnet(pdf);
  // The point lies 12, one font size, above the baseline: 212 for "Getippt", which is looked for
  // at 200.
  const auto text = [](const char* was, int y, const char* ebene) {
    return neueAnmerkung({.art = AnmerkungsArt::text,
                          .punkte = {{50, double(y) + 12}},
                          .text = was,
                          .schriftgroesse = 12,
                          .ebene = ebene});
  };
  b->anmerkungHinzufuegen(0, text("Getippt", 200, ""));
  b->anmerkungHinzufuegen(0, text("Eigengeheim", 150, "Intern"));
  return b;
}

// Searches for a dark pixel around the baseline, with one pixel for each unit of the page. Rows
// count from the top: at a height of 700, y = 650 gives unten = 56 and oben = 32, so rows 32 to 55
// are searched. A place above the picture gives no rows and thus false: y = 750 leads to unten =
// -44. Were the page to come out 800 high, the same place would be searched in rows 32 to 55, and
// its word would be found.
bool tinte(const Bild& b, const Stelle& s) {
  const int unten = b.hoehe - s.y + 6, oben = unten - 24;
  for (int y = std::max(0, oben); y < std::min(unten, b.hoehe); ++y)
    for (int x = 45; x < 250; ++x)
      if (b.pixel(x, y)[0] < 128) return true;
  return false;
}

// Looks at the first page only, and expects it to be as large as the visible part of `dokument`,
// since the places are measured from its lower edge.
void bildPruefen(const Bytes& pdf) {
  const Bild b = gemalt(pdf).at(0);
  for (const Stelle& s : GEHEIM) EXPECT_FALSE(tinte(b, s)) << s.text;
  for (const Stelle& s : OFFEN) EXPECT_TRUE(tinte(b, s)) << s.text;
}

void textPruefen(const std::string& text) {
  for (const Stelle& s : GEHEIM) EXPECT_EQ(text.find(s.text), std::string::npos) << text;
  for (const Stelle& s : OFFEN) EXPECT_NE(text.find(s.text), std::string::npos) << text;
}

}  // namespace

// Where a box covers a name, texts have what the box says.
TEST(Ausgaenge, TextsLackWhatBoxesCover) {
  const MitStandardschriften schriften;
  const Dokument b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 650 Td (Herr Wolkenstein zahlt) Tj ET"}}));
  // The box reaches from x = 77 to 146 and lies over the middle word alone: "Herr" begins at 50
  // and ends before it, "zahlt" follows after it. Both must survive, so leaving out the whole line
  // would fail, too.
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::textkasten,
                                            .punkte = {{77, 662}, {146, 647}},
                                            .farbe = 0xFFFFFFFF,
                                            .text = "N. N.",
                                            .schriftgroesse = 9}));
  const std::string text = abwarten(seitenTexte(abwarten(fuerTextExport(b)))).at(0);
  EXPECT_EQ(text.find("Wolken"), std::string::npos) << text;
  for (const char* s : {"Herr", "zahlt", "N. N."}) EXPECT_NE(text.find(s), std::string::npos) << s << " in " << text;
  // The export has to work on a copy: the box is still an annotation of the open document
  // afterwards.
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 1);
}

// When it flattens a note, PDFium also draws the window with its words, as something that nothing leads to.
TEST(Ausgaenge, FlattenedCopiesHoldNoWordsOfNotes) {
  const Dokument b = geoeffnet(testPdf({{"BT /F1 12 Tf 50 650 Td (Offen) Tj ET"}}));
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{50, 500}}, .text = "Schlechte Karten"}));
  const Bytes flach = abwarten(b->speichernAbgeflacht());
  const auto bilder = [](const Bytes& pdf) { return PdfDatei(pdf).mitSchluessel("/BBox"); };
  // Without this, two empty results would be equal below and prove nothing.
  EXPECT_FALSE(bilder(flach).empty());
  // Forms carry a /BBox. If writing the file anew changes nothing about them, flattening has left
  // none behind that the new file would lack.
  EXPECT_EQ(bilder(flach), bilder(PdfRoh(flach).schreiben()));
}

// Where the words cannot be cut out, the page keeps its text, and that is told.
TEST(Ausgaenge, CoveredWordsThatCannotBeCutOutAreTold) {
  // The text is drawn through a soft mask. The mask is white all over, so the words stay fully
  // visible, but the graphics state they depend on is no longer a plain one.
  const Dokument b = geoeffnet(testPdf(
      {{"/G gs BT /F1 12 Tf 50 650 Td (Herr Wolkenstein zahlt) Tj ET",
        "/Resources << /Font << /F1 3 0 R >> /ExtGState << /G << /SMask << /S /Luminosity /G 6 0 R >> >> >> >>"}},
      {strom("1 g 0 0 600 800 re f",
             "/Type /XObject /Subtype /Form /BBox [0 0 600 800] /Group << /S /Transparency /CS /DeviceGray >>")}));
  b->anmerkungHinzufuegen(
      0,
      neueAnmerkung(
          {.art = AnmerkungsArt::rechteck, .punkte = {{77, 662}, {146, 647}}, .farbe = 0xFF000000, .gefuellt = true}));
  std::string hinweis;
  // The notice comes back through the pointer, the text through the result; both are needed here,
  // as the export goes on in spite of the covered word.
  const std::string text = abwarten(seitenTexte(abwarten(fuerTextExport(b, &hinweis)))).at(0);
  EXPECT_NE(text.find("zahlt"), std::string::npos) << text;
  EXPECT_NE(hinweis, "");
}

TEST(Ausgaenge, OnPaperAndInPicturesStandsWhatTheWindowShows) {
  const MitStandardschriften schriften;
  // The lambdas capture nothing, so they fit into plain function pointers, and nothing of theirs
  // can dangle while a coroutine waits. The document comes by value and lives in the frame of the
  // coroutine until the result is there.
  const std::pair<const char*, Aufgabe<Bytes> (*)(Dokument)> wege[] = {
      {"shown", [](Dokument b) -> Aufgabe<Bytes> { co_return co_await b->gezeigt(); }},
      {"one page", [](Dokument b) -> Aufgabe<Bytes> { co_return co_await b->gezeigt({.seiten = {{0}}}); }},
      {"flattened", [](Dokument b) -> Aufgabe<Bytes> { co_return co_await b->speichernAbgeflacht(); }},
      {"PDF/A", [](Dokument b) -> Aufgabe<Bytes> { co_return (co_await b->speichernAlsPdfA()).pdf; }},
      {"pages as pictures", [](Dokument b) -> Aufgabe<Bytes> {
         // This changes the open document itself, which is one reason why each way gets a fresh
         // `dokument()` in the loop below.
         co_await b->seitenAlsBild({0}, 100);
         co_return co_await b->gezeigt();
       }}};
  for (const auto& [name, weg] : wege) {
    SCOPED_TRACE(name);
    const Bytes pdf = abwarten(weg(dokument()));
    bildPruefen(pdf);
    // Not being painted is not enough: these words belong to annotations and fields, and must be
    // gone from the bytes as well.
    for (const char* s : {"Notizgeheim", "Feldgeheim", "Eigengeheim"}) EXPECT_FALSE(enthaelt(pdf, s)) << s;
    // Only flattened and PDF/A files have to lose the layer itself. In the other ways it may still
    // be there, as long as it does not show.
    if (std::string_view(name) != "flattened" && std::string_view(name) != "PDF/A") continue;
    for (const char* s : {"Ebenengeheim", "(Intern)"})
      EXPECT_FALSE(enthaelt(pdf, s)) << s << ": a layer can be switched on again, and its name read";
  }
}

TEST(Ausgaenge, OtherFormatsHoldWhatTheWindowShows) {
  // All three start from the same `fuerTextExport`, so what is hidden has to be gone before the
  // formats part. Word and Excel files are zip archives, of which just the part with the words is
  // read here.
  const std::pair<const char*, Aufgabe<std::string> (*)(Dokument)> wege[] = {
      {"text",
       [](Dokument b) -> Aufgabe<std::string> { co_return (co_await seitenTexte(co_await fuerTextExport(b))).at(0); }},
      {"Word",
       [](Dokument b) -> Aufgabe<std::string> {
         const OfficeDatei word = co_await pdfAlsWord(co_await fuerTextExport(b), "x");
         co_return std::string(zipLesen(word.daten, "word/document.xml", 1 << 24, true).text());
       }},
      {"Excel", [](Dokument b) -> Aufgabe<std::string> {
         const Bytes excel = co_await pdfAlsExcel(co_await fuerTextExport(b));
         co_return std::string(zipLesen(excel, "xl/worksheets/sheet1.xml", 1 << 24, true).text());
       }}};
  for (const auto& [name, weg] : wege) {
    SCOPED_TRACE(name);
    textPruefen(abwarten(weg(dokument())));
  }
}

// Spreadsheets put a frame around each cell and the whole text into it: other formats have no frames.
TEST(Ausgaenge, WhatCellsCutOffIsTold) {
  // The text starts at 52 and is clipped at 50 plus the width. With 80 that is 130, which leaves
  // 78 for 25 characters of size 12, too little; with 280 it is 330, which is ample. So a notice
  // is due for the first width and none for the second.
  for (const char* breite : {"80", "280"}) {
    std::string hinweis;
    abwarten(
        fuerTextExport(geoeffnet(testPdf({{"q 50 300 " + std::string(breite) +
                                           " 20 re W n BT /F1 12 Tf 52 305 Td (Ada Lovelace Schweigegeld) Tj ET Q"}})),
                       &hinweis));
    EXPECT_EQ(hinweis.empty(), std::string_view(breite) == "280") << hinweis;
  }
}

// Sheets and templates have no layers of their own: what is hidden must not come along.
TEST(Ausgaenge, SheetsAndTemplatesLeaveOutWhatIsHidden) {
  // Flattening comes first, as it makes notes and fields part of the page; `nurSichtbares` then
  // has page content to deal with.
  const Bytes seite = abwarten(nurSichtbares(abwarten(dokument()->speichernAbgeflacht({.mitSchutz = false}))));
  // One page on a sheet of 600 by 700, just the visible size, keeps every word in its place, so
  // that `bildPruefen` can measure as usual.
  const Bytes blatt = abwarten(mehrereSeitenProBlatt(seite, 1, 1, 600, 700));
  bildPruefen(blatt);
  const Dokument ziel = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 700]"}}));
  // The template is handed over as saved, with all that is hidden still in it: leaving it out is
  // up to `ueberlagern`.
  abwarten(ziel->ueberlagern(abwarten(dokument()->speichern()), false, {}, true, "erste"));
  const Bytes vorlage = abwarten(ziel->speichern());
  bildPruefen(vorlage);
  for (const Bytes& pdf : {blatt, vorlage})
    for (const char* s : {"Randgeheim", "Ebenengeheim", "Notizgeheim", "Feldgeheim", "Eigengeheim"})
      EXPECT_FALSE(enthaelt(pdf, s)) << s;
}

// The opposite of the tests above: a file that is to be worked on further must not show the hidden
// words, but must not lose them either.
TEST(Ausgaenge, WhatStaysADocumentKeepsAllOfItHidden) {
  const std::pair<const char*, Aufgabe<Bytes> (*)(Dokument)> wege[] = {
      {"saved", [](Dokument b) -> Aufgabe<Bytes> { co_return co_await b->speichern(); }},
      {"extracted", [](Dokument b) -> Aufgabe<Bytes> { co_return co_await b->extrahieren({0}); }},
      {"duplicated",
       [](Dokument b) -> Aufgabe<Bytes> {
         b->duplizieren({0});
         co_return co_await b->speichern();
       }},
      {"inserted", [](Dokument b) -> Aufgabe<Bytes> {
         const auto ziel = co_await PdfBearbeitung::oeffnen(textSeiten(1), "a.pdf");
         co_await ziel->einfuegen(co_await b->speichern(), "b.pdf", 0);
         co_return co_await ziel->speichern();
       }}};
  for (const auto& [name, weg] : wege) {
    SCOPED_TRACE(name);
    const Bytes pdf = abwarten(weg(dokument()));
    for (const Bild& b : gemalt(pdf)) {
      for (const Stelle& s : GEHEIM) EXPECT_FALSE(tinte(b, s)) << s.text;
      // Pages of `dokument` are 700 high, so both pages of the duplicated file are checked; a page
      // of another height ends the loop.
      if (b.hoehe != 700) break;  // the other document's own page
    }
    // "Eigengeheim" is left out because it alone was added through `anmerkungHinzufuegen`; the
    // others stand in the source of the test file and are searched for in the bytes as they are.
    for (const Stelle& s : GEHEIM)
      if (std::string_view(s.text) != "Eigengeheim") EXPECT_TRUE(enthaelt(pdf, s.text)) << s.text;
  }
}

// The open document was not saved since: all ways out begin with what it had.
TEST(Ausgaenge, WhatWasRedactedGoesOutByNoWay) {
  const std::string name = "Wolkenstein", form =
                                              "/Type /XObject /Subtype /Form /BBox [0 0 200 20] /Resources << /Font "
                                              "<< /F1 3 0 R >> >>";
  // The name stands on the page and in its /ActualText, and also where redacting a spot on the
  // page does not reach: the name of the layer, the default value and the pressed appearance of a
  // field, an option of a choice, a link in lower case, the author of a note, a bookmark and the
  // prefix of the page labels. The visible values, "Meier" and "Fritz", are harmless, so that only
  // the hidden ones can give the name away.
  const Dokument b = geoeffnet(testPdf(
      {{"/Span << /ActualText (Frau Wolkenstein) >> BDC BT /F1 12 Tf 50 650 Td (Wolkenstein) Tj ET EMC BT /F1 12 Tf 50 "
        "600 Td (Offen) Tj ET",
        "/MediaBox [0 0 600 800] /Annots [7 0 R 8 0 R 9 0 R 10 0 R] /Resources << /Font << /F1 3 0 R >> >>"}},
      {"<< /Type /OCG /Name (Wolkenstein) >>",
       "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /V (Meier) /DV (Wolkenstein) /Rect [50 500 250 520] /AP "
       "<< /N 13 0 R /D 14 0 R >> >>",
       "<< /Type /Annot /Subtype /Widget /F 4 /FT /Ch /Ff 131072 /T (b) /V (Fritz) /Opt [(Fritz) (Wolkenstein)] /Rect "
       "[50 450 250 470] >>",
       "<< /Type /Annot /Subtype /Link /Rect [50 400 250 420] /A << /S /URI /URI (mailto:wolkenstein@example.org) >> "
       ">>",
       "<< /Type /Annot /Subtype /Text /F 4 /Rect [50 350 70 370] /T (Wolkenstein) /Contents (Frist) >>",
       "<< /Type /Outlines /First 12 0 R /Last 12 0 R /Count 1 >>",
       "<< /Title (Akte Wolkenstein) /Parent 11 0 R /Dest [4 0 R /Fit] >>",
       strom("BT /F1 9 Tf 2 5 Td (Meier) Tj ET", form), strom("BT /F1 9 Tf 2 5 Td (Wolkenstein) Tj ET", form)},
      "/Outlines 11 0 R /OCProperties << /OCGs [6 0 R] /D << >> >> /PageLabels << /Nums [0 << /P (Wolkenstein) >>] >> "
      "/AcroForm << /Fields [7 0 R 8 0 R] >>"));
  b->metadaten["Title"] = name;
  // The area reaches from y = 645 to 665 and takes in the line at 650, while "Offen" at 600 stays
  // outside and can serve as proof that the page survived.
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{45, 645}, {150, 665}}}));
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  // Applying the redaction deals with the marked area; here the name itself is handed over, to be
  // looked for in comments, bookmarks and fields.
  abwarten(b->bereinigen({.geschwaerzt = {name}, .ausKommentaren = true, .ausLesezeichen = true, .ausFeldern = true}));
  const std::pair<const char*, Aufgabe<Bytes> (*)(Dokument)> wege[] = {
      {"saved", [](Dokument d) -> Aufgabe<Bytes> { co_return co_await d->speichern(); }},
      {"extracted", [](Dokument d) -> Aufgabe<Bytes> { co_return co_await d->extrahieren({0}); }},
      {"shown", [](Dokument d) -> Aufgabe<Bytes> { co_return co_await d->gezeigt(); }},
      {"flattened", [](Dokument d) -> Aufgabe<Bytes> { co_return co_await d->speichernAbgeflacht(); }},
      {"PDF/A", [](Dokument d) -> Aufgabe<Bytes> { co_return (co_await d->speichernAlsPdfA()).pdf; }},
      {"a template", [](Dokument d) -> Aufgabe<Bytes> {
         const auto ziel = co_await PdfBearbeitung::oeffnen(textSeiten(1), "a.pdf");
         co_await ziel->ueberlagern(co_await d->speichern(), false, {}, true, "erste");
         co_return co_await ziel->speichern();
       }}};
  // Unlike above, all ways share the one document: what counts is its state after redacting, which
  // exists only in memory.
  for (const auto& [weg, gehen] : wege) {
    const Bytes pdf = abwarten(gehen(b));
    // The search minds upper and lower case, and the link has the name in lower case.
    for (const char* wort : {"Wolkenstein", "wolkenstein"}) EXPECT_FALSE(enthaelt(pdf, wort)) << weg;
    // An empty or broken file would hold no name either; this makes sure that the page is still
    // readable.
    EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("Offen"), std::string::npos) << weg;
  }
  const Bytes text = abwarten(fuerTextExport(b));
  // Each file has only some of the four parts, a Word file none under "xl/" for instance, hence
  // `false` in the call where the tests above pass `true`. Without its first letter the name is
  // found in both spellings.
  for (const Bytes& datei : {abwarten(pdfAlsWord(text, "x")).daten, abwarten(pdfAlsExcel(text))})
    for (const char* teil : {"word/document.xml", "docProps/core.xml", "xl/worksheets/sheet1.xml", "xl/workbook.xml"})
      EXPECT_EQ(zipLesen(datei, teil, 1 << 24, false).text().find("olkenstein"), std::string::npos) << teil;
}

TEST(Ausgaenge, CleaningFindsWhatNobodySees) {
  const Dokument b = dokument();
  // The count does not go by words: several are hidden, on one page, and it is 1.
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 1);
  EXPECT_EQ(abwarten(b->bereinigen({.verborgenes = true})).verborgenes, 1);
  const Bytes pdf = abwarten(b->speichern());
  for (const char* s : {"Ebenengeheim", "Randgeheim", "Notizgeheim", "Eigengeheim"})
    EXPECT_FALSE(enthaelt(pdf, s)) << s;
  const std::string text = ausgabe("pdftotext {} -", abwarten(b->gezeigt()));
  for (const Stelle& s : OFFEN) EXPECT_NE(text.find(s.text), std::string::npos) << text;
  // Looking again must find nothing, otherwise the window would go on offering what has already
  // been removed.
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 0);
}

// Comments that are merely switched off in the window.
TEST(Ausgaenge, CommentsCanBeLeftOut) {
  // Each call builds its own document, so one choice cannot affect the next.
  const auto text = [](Sichtwahl wahl) { return ausgabe("pdftotext {} -", abwarten(dokument()->gezeigt(wahl))); };
  // The first choice drops all comments, those of the file as well as those typed here. The second
  // asks for each one and leaves out those for which the function returns false, here "Getippt".
  const std::string ohne = text({.ohneKommentare = true}),
                    gefiltert = text({.zeigt = [](const Anmerkung&a) { return a.text != "Getippt"; }});
  // With no choice made the word is there; only this gives its absence below a meaning.
  EXPECT_NE(text({}).find("Getippt"), std::string::npos);
  EXPECT_EQ(ohne.find("Getippt"), std::string::npos);
  EXPECT_EQ(ohne.find("Kommentar"), std::string::npos);
  EXPECT_NE(ohne.find("Łódź"), std::string::npos) << "fields are no comments";
  EXPECT_EQ(gefiltert.find("Getippt"), std::string::npos);
}

}  // namespace ostrel
