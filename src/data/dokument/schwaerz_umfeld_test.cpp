// What redaction takes along besides the page's content, and what it leaves: the saved files are searched.
#include "data/dokument/schwaerz_umfeld.h"

#include <gtest/gtest.h>

#include "data/dokument/schnappschuss.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "grund/datei.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Stores two opposite corners, from which schwaerzFlaechen makes the rectangle again.
AnmerkungPtr flaeche(const PdfRechteck& r) {
  return neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{r.links, r.oben}, {r.rechts, r.unten}}});
}

// Marks an area on the first page and applies it at once. Waiting matters: the tests save or undo
// right afterwards.
void schwaerzen(PdfBearbeitung& b, const PdfRechteck& r) {
  b.anmerkungHinzufuegen(0, flaeche(r));
  abwarten(b.schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
}

// Name and value go unescaped into PDF strings, so they must not hold single parentheses or
// backslashes. `rect` is left, bottom, right, top.
std::string feld(const std::string& name, const std::string& wert, const std::string& rect) {
  return "<< /Type /Annot /Subtype /Widget /FT /Tx /T (" + name + ") /V (" + wert + ") /Rect [" + rect +
         "] /DA (/Helv 10 Tf 0 g) >>";
}

// Three fields below each other, with hardly any room between them.
Bytes bogen() {
  // The fields are objects 6, 7 and 8, the first ones behind the single page. The gaps between
  // them are 2 points high, such as 139 to 141.
  return testPdf({{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R]"}},
                 {feld("Geburt", "12.03.1971", "50 141 250 159"), feld("Anschrift", "Lindenweg 5", "50 121 250 139"),
                  feld("Telefon", "089 4711", "50 101 250 119")},
                 "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] >>");
}

// Two buttons of one group, the first is chosen. `verteilt`: each on a page of its own.
Bytes gruppe(bool verteilt = false) {
  const int n = verteilt ? 8 : 6;  // the first object behind the pages
  // Counted from the first object behind the pages: 0 is the group, 1 and 2 are its buttons, 3 is
  // the picture they share.
  const auto verweis = [n](int i) { return std::to_string(n + i) + " 0 R"; };
  // `an` is the current state. Both states point to the same picture, so the buttons differ in
  // names and place alone.
  const auto knopf = [&](const std::string& name, const std::string& x, const std::string& an) {
    return "<< /Type /Annot /Subtype /Widget /Parent " + verweis(0) + " /Rect [" + x + "] /AS /" + an +
           " /AP << /N << /" + name + " " + verweis(3) + " /Off " + verweis(3) + " >> >> >>";
  };
  const auto seite = [](const std::string& knoepfe) {
    return Testseite{"", "/MediaBox [0 0 300 200] /Annots [" + knoepfe + "]"};
  };
  // The chosen state is named in three places: /V of the group, /AS of the first button and the
  // key in its /N. A file that has forgotten it may hold none of them.
  const std::vector<std::string> objekte{
      "<< /FT /Btn /Ff 49152 /T (Status) /V /HIVpositiv /Kids [" + verweis(1) + " " + verweis(2) + "] >>",
      knopf("HIVpositiv", "50 100 62 112", "HIVpositiv"), knopf("gesund", "150 100 162 112", "Off"),
      strom("0 0 12 12 re S", "/Type /XObject /Subtype /Form /BBox [0 0 12 12]")};
  const std::string formular = "/AcroForm << /Fields [" + verweis(0) + "] >>";
  if (verteilt) return testPdf({seite(verweis(1)), seite(verweis(2))}, objekte, formular);
  return testPdf({seite(verweis(1) + " " + verweis(2))}, objekte, formular);
}

}  // namespace

// Each area touches the frame, so the answer comes from the later steps of feldGetroffen. Only the
// case marked as all of it is settled by covering the frame.
TEST(SchwaerzUmfeld, AFieldGoesWhenItsTextIsCovered) {
  const auto f = [](int drehung, const std::string& wert) {
    // On a page with an odd turn the frame is upright, 20 by 200, so that the field lies across
    // for the reader.
    const PdfRechteck hochkant{100, 50, 120, 250}, quer{50, 100, 250, 120};
    return neuesFeld({.name = "f", .rechteck = drehung % 2 ? hochkant : quer, .wert = wert, .schriftgroesse = 10});
  };
  struct Fall {
    int drehung;  // of the page
    std::string wert;
    PdfRechteck flaeche;
    bool weg;
  };
  // The frame reaches from 100 to 120 in height. An area up to 102 enters it but misses the box of
  // the line; one up to 108 reaches that box. At three quarter turns the text begins at the upper
  // end, so 240 to 260 hits it and 60 to 150 does not.
  for (const Fall& fall : std::initializer_list<Fall>{
           {0, "Ada", {40, 80, 260, 102}, false},   // its lower edge
           {0, "Ada", {40, 118, 260, 140}, false},  // its upper edge
           {0, "Ada", {150, 90, 240, 130}, false},  // beside the text
           {0, "Ada", {40, 90, 56, 130}, true},     // the first letter
           {0, "Ada", {40, 80, 260, 108}, true},    // the feet of the letters
           {0, "", {100, 90, 240, 130}, false},     // nothing to hide
           {0, "", {40, 90, 260, 130}, true},       // all of it
           {1, "Ada", {90, 40, 130, 56}, true},     // upright on the turned page: the text begins below
           {1, "Ada", {90, 150, 130, 240}, false},
           {3, "Ada", {90, 240, 130, 260}, true},
           {3, "Ada", {90, 60, 130, 150}, false}})
    EXPECT_EQ(feldGetroffen(*f(fall.drehung, fall.wert), fall.drehung, {fall.flaeche}), fall.weg)
        << fall.drehung << fall.wert << textForm(fall.flaeche);
}

// The area from 119 to 142 covers the middle field, reaches one point into the upper one, which
// begins at 141, and meets the lower one just at its edge. Both neighbours must keep their values
// in the saved file.
TEST(SchwaerzUmfeld, NeighboursOfARedactedFieldStay) {
  const auto b = geoeffnet(bogen());
  schwaerzen(*b, {45, 119, 255, 142});
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Lindenweg"));
  const auto c = geoeffnet(pdf);
  ASSERT_EQ(c->alleFelder().size(), 2u);
  EXPECT_EQ(c->alleFelder()[0].second->wert + c->alleFelder()[1].second->wert, "12.03.1971089 4711");
}

// Redacting the chosen button must clear its name from the group too, although the other button
// stays.
TEST(SchwaerzUmfeld, AGroupForgetsTheChosenButton) {
  const auto b = geoeffnet(gruppe());
  schwaerzen(*b, {40, 90, 70, 120});
  EXPECT_FALSE(enthaelt(abwarten(b->speichern()), "HIVpositiv"));
  // Undo must bring back the choice and not just the button.
  b->rueckgaengig();
  EXPECT_TRUE(b->alleFelder().at(0).second->an());

  // The other way round: when the button that is not chosen goes, the choice must survive saving
  // and reopening.
  const auto anderer = geoeffnet(gruppe());
  schwaerzen(*anderer, {140, 90, 170, 120});
  EXPECT_TRUE(geoeffnet(abwarten(anderer->speichern()))->alleFelder().at(0).second->an());

  // Removing the button without any redaction has to forget the name just the same.
  const auto geloescht = geoeffnet(gruppe());
  geloescht->felderEntfernen({geloescht->alleFelder().at(0).second});
  EXPECT_FALSE(enthaelt(abwarten(geloescht->speichern()), "HIVpositiv"));
}

// The other button stands on a page without any area: it changes in the same step.
TEST(SchwaerzUmfeld, AGroupOnSeveralPagesIsOneStep) {
  const auto b = geoeffnet(gruppe(true));
  b->anmerkungHinzufuegen(0, flaeche({40, 90, 70, 120}));
  // Taken after the mark was set, so that one undo must lead back to the page with its mark, and
  // to the group with both buttons.
  const SeitenStand vorher = b->stand();
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  EXPECT_FALSE(enthaelt(abwarten(b->speichern()), "HIVpositiv"));
  b->rueckgaengig();
  EXPECT_EQ(b->stand(), vorher);
  // Redo takes the redacted button away again, and one of the two remains.
  b->wiederholen();
  EXPECT_EQ(b->alleFelder().size(), 1u);
}

TEST(SchwaerzUmfeld, NamesWhatGoesAsAWhole) {
  // The expected names below are German, and tr depends on the language that is set.
  Sprache::einstellen("de");
  const auto b = geoeffnet(bogen());
  b->anmerkungHinzufuegen(
      0, neueAnmerkung(
             {.art = AnmerkungsArt::text, .punkte = {{50, 60}}, .text = "Der Zeuge hat am fünften Mai alles gesehen"}));
  // Ends at 139, below the first field, which begins at 141; the two other fields and the typed
  // text are hit. Its right edge at 80 cuts through their texts, so none gets the mark for wholly
  // covered.
  b->anmerkungHinzufuegen(0, flaeche({45, 40, 80, 139}));
  std::string namen;
  for (const Mitgehendes& m : mitgehendes(*b->eintraege()[0])) namen += m.name + (m.ganzVerdeckt ? "!" : "") + "|";
  // The text is longer than 30 units. Its first 29 end with the space behind "Mai", and the
  // ellipsis makes it 30.
  EXPECT_EQ(namen, "Formularfeld „Anschrift“|Formularfeld „Telefon“|Schreibmaschine „Der Zeuge hat am fünften Mai …“|");
}

TEST(SchwaerzUmfeld, TheCleanUpTakesOnlyWhatTellsTheText) {
  const auto b = geoeffnet(bogen());
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{9, 9}}, .text = "zu Lindenweg"}));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{9, 30}}, .text = "bleibt"}));
  b->lesezeichenSetzen({{.titel = "Akte Lindenweg 5"}, {.titel = "Anlagen"}});
  // Finds the note and the bookmark. The field with the word on the page is left alone, though
  // fields are included.
  const auto weg = abwarten(b->bereinigen(
      {.geschwaerzt = {"Lindenweg"}, .ausKommentaren = true, .ausLesezeichen = true, .ausFeldern = true}));
  EXPECT_EQ(weg.geschwaerztes, 2) << "the field shows it: people can see that";
  // The second run asks for what can be seen, and the one place left is that field.
  EXPECT_EQ(abwarten(b->bereinigen({.geschwaerzt = {"Lindenweg"}, .ausSichtbarem = true})).geschwaerztes, 1);
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Lindenweg"));
  for (const char* bleibt : {"bleibt", "089 4711", "Anlagen"}) EXPECT_TRUE(enthaelt(pdf, bleibt)) << bleibt;
  // Just the word is replaced; the rest of the title stays.
  EXPECT_EQ(abwarten(geoeffnet(pdf)->lesezeichen()).at(0).titel, "Akte ▮▮▮ 5");
}

// Field names are searched without regard to case, and the fields keep their values under the new
// names.
TEST(SchwaerzUmfeld, NamesOfFieldsTellNothing) {
  const auto feld = [](const std::string& name, const std::string& wert, int unten) {
    return "<< /Type /Annot /Subtype /Widget /FT /Tx /T (" + name + ") /V (" + wert + ") /Rect [9 " +
           std::to_string(unten) + " 99 " + std::to_string(unten + 20) + "] >>";
  };
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R]"}},
                                   {feld("Lindenweg", "7", 9), feld("LINDENWEG", "8", 39), feld("Ort", "9", 69)},
                                   "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] >>"));
  EXPECT_EQ(abwarten(b->bereinigen({.geschwaerzt = {"Lindenweg"}, .ausFeldern = true})).geschwaerztes, 2);
  const Bytes pdf = abwarten(b->speichern());
  for (const char* weg : {"Lindenweg", "LINDENWEG"}) EXPECT_FALSE(enthaelt(pdf, weg));
  std::map<std::string, std::string> werte;
  for (const auto& [seite, f] : geoeffnet(pdf)->alleFelder()) werte[f->name] = f->wert;
  // Both names would become the same, so one gets a number: two fields with one name would count
  // as a single field in a PDF. The values tell which is which.
  EXPECT_EQ(werte, (std::map<std::string, std::string>{{"Ort", "9"}, {"▮▮▮", "8"}, {"▮▮▮2", "7"}}));
}

// Somebody has written over the total, or another program never worked it out.
TEST(SchwaerzUmfeld, TotalsStayWhenTheirFieldsGetOtherNames) {
  const auto feld = [](const std::string& name, const std::string& wert, int unten, const std::string& mehr = "") {
    return "<< /Type /Annot /Subtype /Widget /FT /Tx /T (" + name + ") /V (" + wert + ") /Rect [9 " +
           std::to_string(unten) + " 99 " + std::to_string(unten + 20) + "] " + mehr + ">>";
  };
  // The script of the total names both fields, and /CO puts object 8, the total, on the list of
  // what is calculated. Its value of 20 differs from 7 + 8 on purpose.
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R]"}},
                                   {feld("Huber Mai", "7", 9), feld("Huber Juni", "8", 39),
                                    feld("Summe", "20", 69,
                                         "/AA << /C << /S /JavaScript /JS (AFSimple_Calculate(\"SUM\", new "
                                         "Array(\"Huber Mai\", \"Huber Juni\"));) >> >> ")},
                                   "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /CO [8 0 R] >>"));
  abwarten(b->bereinigen({.geschwaerzt = {"Huber"}, .ausFeldern = true}));
  std::map<std::string, std::string> werte;
  for (const auto& [seite, f] : geoeffnet(abwarten(b->speichern()))->alleFelder()) werte[f->name] = f->wert;
  // A total worked out anew would be 15. That 20 is still there shows that the renaming set off no
  // calculation.
  EXPECT_EQ(werte, (std::map<std::string, std::string>{{"▮▮▮ Juni", "8"}, {"▮▮▮ Mai", "7"}, {"Summe", "20"}}));
}

TEST(SchwaerzUmfeld, FilesBehindAPaperClipAreAttachments) {
  // The annotation is object 6, its file specification 7 and the content 8. All three belong to
  // the attachment, and the file name must vanish along with the content.
  const auto b = geoeffnet(testPdf(
      {{"", "/MediaBox [0 0 300 200] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /FileAttachment /Rect [9 9 29 29] /FS 7 0 R >>",
       "<< /Type /Filespec /F (gehalt.csv) /EF << /F 8 0 R >> >>", strom("Gehalt 4z7k", "/Type /EmbeddedFile")}));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{99, 99}}, .text = "bleibt"}));
  EXPECT_EQ(abwarten(b->entfernbares()).anhaenge, 1);
  // Attachments go even with no option set, while the note stays.
  EXPECT_EQ(abwarten(b->bereinigen({})).anhaenge, 1);
  EXPECT_TRUE(b->anhaenge().empty());
  EXPECT_EQ(abwarten(b->entfernbares()).anhaenge, 0);
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "4z7k") || enthaelt(pdf, "gehalt"));
  EXPECT_TRUE(enthaelt(pdf, "bleibt"));
  b->rueckgaengig();
  // The paper clip counts as a comment again, next to the note.
  EXPECT_EQ(b->eintraege()[0]->kommentare(), 2);
  const SeitenStand vorher = b->stand();
  // Takes comments and attachments together; a single undo must restore both.
  abwarten(b->bereinigen({.kommentare = true}));
  b->rueckgaengig();
  EXPECT_EQ(b->stand(), vorher) << "one step";
}

// The order in which a font has its letters tells what stood first. All others must still be read and drawn.
TEST(SchwaerzUmfeld, FontsForgetWhatStoodFirst) {
  const std::string zwei = "Müller zahlt den Zins.|Seite zwei: Weiß ist größer als Öl.";
  for (const auto& [name, rest] : std::initializer_list<std::pair<std::string, std::string>>{
           {"buchstabenfolge.pdf", zwei},
           {"buchstabenfolge_type1.pdf", zwei},
           {"buchstabenfolge_latein.pdf", "Müller zahlt den Zins."},
           {"buchstabenfolge_cff.pdf", "Łukasz Świętojańska Gdańsk łącznie\r\nMüller zahlt den Zins."}}) {
    // The form lists the fonts as well, so they can be reached in two ways. A copy that is cleaned
    // only for the page would leave the old one in the file.
    PdfRoh datei(dateiLesen(std::string(OSTREL_QUELLEN "/tests/dateien/text/") + name));
    std::string schriften;  // some programs offer those of their text to the form, too
    for (const int n : datei.mitSchluessel("/ToUnicode"))
      schriften += "/F" + std::to_string(n) + " " + std::to_string(n) + " 0 R ";
    datei.katalogSetzen("/AcroForm", PdfWert::aus("<< /Fields [] /DR << /Font << " + schriften + ">> >> >>"));
    const auto b = geoeffnet(datei.schreiben());
    const auto text = *abwarten(b->seiten()[0]->loadText());
    ASSERT_TRUE(text.fullText.starts_with(u"Żółkiewski")) << name;
    PdfRechteck wort = text.charRects[0];
    // The name has ten letters, so their boxes together make the area to redact.
    for (size_t i = 1; i < 10; ++i) wort = wort.vereint(text.charRects[i]);
    const auto gemalt = [&](const PdfBearbeitung& d) {
      const PdfPagePtr letzte = d.seiten().back();
      // Paints the last page from its bottom to 4 points below the height of the name, so that the
      // black area stays out of the comparison.
      return abwarten(bereichRendern(letzte, {0, 0, letzte->width(), wort.unten - 4}, {.dpi = 72}))->pixel;
    };
    const auto vorher = gemalt(*b);
    schwaerzen(*b, wort);
    // Both ways of saving write fonts, so both results have to pass.
    for (const Bytes& kopie : {abwarten(b->speichern()), abwarten(b->speichernAbgeflacht({}))}) {
      // The first letter of the name, as its code in the character map and as its glyph name.
      for (const char* weg : {"<017B>", "Zdotaccent"}) EXPECT_FALSE(enthaelt(kopie, weg)) << name << weg;
      const PdfDatei neu(kopie);
      for (const int n : neu.mitSchluessel("/ToUnicode")) {
        const std::string karte(neu.stromDaten(neu.objekt(n)["/ToUnicode"])->text());
        // The map is read and written again; if the result is found in the original text, the
        // entries already stood in the order that cmapSchreiben gives them.
        EXPECT_NE(karte.find(cmapSchreiben(cmapLesen(karte))), std::string::npos) << name << ": codes in their order";
      }
      const auto danach = geoeffnet(kopie);
      EXPECT_EQ(seitenTexte(*danach), rest) << name;
      // Text and pixels are checked separately: a font may still be read properly and yet draw
      // wrong letters, or the reverse.
      EXPECT_EQ(gemalt(*danach), vorher) << name;
    }
  }
}

// So it does of a name that was replaced. Whoever corrects a text goes on writing with all letters.
TEST(SchwaerzUmfeld, FontsForgetWhatWasReplaced) {
  for (const char* name :
       {"buchstabenfolge.pdf", "buchstabenfolge_type1.pdf", "buchstabenfolge_latein.pdf", "buchstabenfolge_cff.pdf"}) {
    const Bytes original = dateiLesen(std::string(OSTREL_QUELLEN "/tests/dateien/text/") + name);
    const auto b = geoeffnet(original);
    const auto text = *abwarten(b->seiten()[0]->loadText());
    PdfRechteck wort = text.charRects[0];
    for (size_t i = 1; i < 10; ++i) wort = wort.vereint(text.charRects[i]);
    const auto gemalt = [&](const PdfBearbeitung& d) {
      return abwarten(bereichRendern(d.seiten()[0], {0, 0, 500, wort.unten - 4}, {.dpi = 72}))->pixel;
    };
    // Replaces the name by a shorter one in the same place, with no redaction involved.
    abwarten(b->textAendern(0, {.rechteck = wort, .alt = "Żółkiewski", .neu = "Kaiser"}));
    const Bytes pdf = abwarten(b->speichern());
    const PdfDatei neu(pdf);
    bool bleibt = false;
    for (const int n : neu.mitSchluessel("/ToUnicode")) {
      const std::string karte(neu.stromDaten(neu.objekt(n)["/ToUnicode"])->text());
      std::vector<std::string> folge;
      for (const auto& [code, zeichen] : cmapLesen(karte)) folge.push_back(zeichen);
      // If the letters rise in the order of the map, their places no longer show which of them was
      // used first.
      EXPECT_TRUE(std::ranges::is_sorted(folge)) << name;
      bleibt = bleibt || karte.find("<017B>") != karte.npos;
    }
    const bool eigeneSchrift = std::string_view(name) == "buchstabenfolge_latein.pdf";  // had no other letters
    // The first letter of the old name must be gone from this one font and still be offered by the
    // others.
    EXPECT_NE(bleibt, eigeneSchrift) << name;
    const auto danach = geoeffnet(pdf);
    EXPECT_TRUE(seitenTexte(*danach).starts_with("Kaiser")) << name << seitenTexte(*danach);
    // What stands below the changed line must look as it did in the original.
    EXPECT_EQ(gemalt(*danach), gemalt(*geoeffnet(original))) << name;
  }
}

// A letter of a Type 3 font may draw a whole word.
TEST(SchwaerzUmfeld, LettersOfPagesThatAreGone) {
  // Behind two pages the objects begin at 8: the font, then the drawings 9 and 10. Code 65, the A
  // of the first page, draws object 9, and 66, the B of the second, draws object 10. `/auch` is a
  // second name for drawing 9 that no code uses.
  const std::string schrift =
      "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 9 9] /FontMatrix [0.1 0 0 0.1 0 0] /FirstChar 65 /LastChar 66 "
      "/Widths [50 50] /Encoding << /Differences [65 /eins /zwei] >> /CharProcs << /eins 9 0 R /auch 9 0 R /zwei 10 0 "
      "R >> "
      "/Resources << /Font << /F1 3 0 R >> >> >>";
  const std::string mitSchrift = "/MediaBox [0 0 300 200] /Resources << /Font << /T 8 0 R >> >>";
  const auto b = geoeffnet(testPdf(
      {{"BT /T 9 Tf 9 9 Td (A) Tj ET", mitSchrift}, {"BT /T 9 Tf 9 9 Td (B) Tj ET", mitSchrift}},
      {schrift, strom("50 0 d0 BT /F1 9 Tf (Bleibendes) Tj ET"), strom("50 0 d0 BT /F1 9 Tf (Verratenes) Tj ET")}));
  // Pages count from 0, so the second one goes. With it goes the last use of B, and its drawing
  // must not be saved.
  b->loeschen({1});
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_TRUE(enthaelt(pdf, "Bleibendes"));
  EXPECT_FALSE(enthaelt(pdf, "Verratenes"));
}

// In any text of the file that people wrote, wherever it stands.
TEST(SchwaerzUmfeld, TheCleanUpFindsEveryText) {
  // The word stands in six places: the path of the link, the title of the article, the author of
  // the note, the print profile and two labels in the order of layers.
  const auto b = geoeffnet(testPdf(
      {{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 9 0 R]"}},
      {"<< /Type /Annot /Subtype /Link /Rect [9 9 29 29] /A << /S /Launch /F << /F (/home/Lindenweg/x.pdf) >> >> >>",
       "<< /I << /Title (Artikel Lindenweg) >> /F 8 0 R >>", "<< /Type /Bead /T 7 0 R /R [0 0 9 9] >>",
       "<< /Type /Annot /Subtype /Text /Rect [49 9 69 29] /T (Ada Lindenweg) /Contents (stimmt) >>",
       "<< /Type /OCG /Name (Masse) >>"},
      "/Threads [7 0 R] /OutputIntents [<< /Type /OutputIntent /S /GTS_PDFX /Info (Druck Lindenweg) >>] "
      "/OCProperties << /OCGs [10 0 R] /D << /Order [(Lindenweg) [(Haus Lindenweg) 10 0 R]] >> >>"));
  // Counts 4 for those six places, so it is not a count of single occurrences.
  EXPECT_EQ(abwarten(b->entfernbares({"Lindenweg"})).geschwaerztes, 4);
  abwarten(b->bereinigen({.geschwaerzt = {"Lindenweg"}}));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Lindenweg"));
  // Other values in the same objects must survive: the clean-up changes texts, not the entries
  // around them.
  EXPECT_TRUE(enthaelt(pdf, "GTS_PDFX") && enthaelt(pdf, "stimmt"));
}

// Signing programs list what a signature shows among the resources of the form as well.
TEST(SchwaerzUmfeld, PicturesOfSignaturesStayNowhere) {
  // Object 6, the picture, is used by the signature field and again under /FRM in the resources of
  // the form. As long as either reference is left, the word stays in the file.
  const Bytes pdf = testPdf(
      {{"", "/MediaBox [0 0 612 792] /Annots [7 0 R]"}},
      {strom("BT /F1 12 Tf 2 5 Td (Wolkenstein) Tj ET",
             "/Type /XObject /Subtype /Form /BBox [0 0 99 20] /Resources << /Font << /F1 3 0 R >> >>"),
       "<< /Type /Annot /Subtype /Widget /FT /Sig /T (s) /F 4 /Rect [50 50 149 70] /AP << /N 6 0 R >> /V << /Type /Sig "
       "/Filter /Adobe.PPKLite /ByteRange [0 1 2 3] /Contents <00> >> >>"},
      "/AcroForm << /Fields [7 0 R] /SigFlags 3 /DR << /Font << /F1 3 0 R >> /XObject << /FRM 6 0 R >> >> >>");
  const auto verraet = [](PdfBearbeitung& b) { return enthaelt(abwarten(b.speichern()), "Wolkenstein"); };
  const auto geloescht = geoeffnet(pdf), geschwaerzt = geoeffnet(pdf);
  // Shows that plain saving keeps the word; without this the two checks below could pass for the
  // wrong reason.
  EXPECT_TRUE(verraet(*geloescht));
  geloescht->signaturenLoeschen();
  EXPECT_FALSE(verraet(*geloescht));
  // The area holds the whole frame of the signature, 50 to 149 by 50 to 70, and must have the same
  // effect as deleting it.
  schwaerzen(*geschwaerzt, {40, 40, 160, 80});
  EXPECT_FALSE(verraet(*geschwaerzt));
}

}  // namespace ostrel
