// Search and replace, marks on selected text, page objects and fonts, in a real window.
#include "widgets/text/ersetzen_befehle.h"

#include <array>

#include "grund/muster.h"
#include "grund/text.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/text/objekte_bearbeiten.h"
#include "widgets/text/rechner.h"
#include "widgets/text/schriften_befehle.h"
#include "widgets/text/text_auswahl.h"
#include "widgets/text/text_bearbeiten.h"

using namespace ostrel;
using Art = AnmerkungsArt;

namespace {

// The search bar above the pages, as the editor has it.
class MitSuchleiste : public ZustandMit<EditorPtr> {
  // The layers of every part are collected anew with each build and handed to the viewer, so what
  // a part contributes lies over the pages here too. The bar takes its place above the viewer in
  // the same column. When it is open the pages therefore start lower, which
  // TheWayBackLeadsPastTheHits has to allow for.
  Knoten bauen() override {
    const EditorPtr& e = ein();
    BetrachterArt b{.steuerung = e->betrachter, .seiten = e->anzeige->seiten(), .aussehen = e->anzeige->aussehen()};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    b.suche = e->suche;
    return Spalte({e->platz(EditorPlatz::suchleiste), Betrachter(std::move(b)).als("betrachter").hoch()}).voll();
  }
};

// Fixture with two pages in which "Meister" stands four times: twice in the first line, once at
// the start of the third, once on page 2. The first page also divides "Vor-" / "stand" at a line
// end and puts "Gross" and "Meister" on two lines; the second has two rectangles with equal
// frames. The counts and places expected in the tests come from this text, so changing it changes
// them.
struct TextBefehle : AufSeiten {
  std::shared_ptr<EditorSuche> suche;

  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<EditorSuche>(e),        std::make_shared<AnmerkungsTeil>(e),
            std::make_shared<TextBearbeiter>(e),     std::make_shared<ErsetzenBefehle>(e),
            std::make_shared<TextAuswahlBefehle>(e), std::make_shared<ObjektBefehle>(e),
            std::make_shared<SchriftenBefehle>(e),   std::make_shared<Rechner>(e)};
  }
  Knoten fenster() override { return teil<MitSuchleiste>(e); }
  void SetUp() override {
    AufSeiten::SetUp();
    oeffnen(testPdf(
        {{"BT /F1 12 Tf 60 500 Td 15 TL (Herr Meister, lieber Herr Meister, dies ist ein Brief an den Vor-) Tj T* "
          "(stand und an alle, die es lesen wollen, auch an Frau Gross) Tj T* (Meister im Haus.) Tj ET",
          "/MediaBox [0 0 450 610]"},
         {"1 0 0 rg 100 300 80 40 re f 0 0 1 rg 100 300 80 40 re f BT /F1 12 Tf 60 500 Td (Meister) Tj ET",
          "/MediaBox [0 0 450 610]"}}));
    // The search belongs to the editor of the document that is open. A test that opens another
    // document has to fetch it again, or it would go on asking the old one.
    suche = e->teil<EditorSuche>();
  }
  void TearDown() override {
    // Let go before the base class takes the editor down, so that the fixture doesn't keep this
    // part alive beyond it.
    suche.reset();
    AufSeiten::TearDown();
  }
  // Puts both terms in and starts the search, then waits until the hits belong to this term.
  // Without the wait a command that follows could work on the hits of the term before.
  void suchen(const std::string& was, const std::string& ersatz) {
    suche->mitErsetzenZeigen();
    suche->text.setzen(was);
    suche->ersatz.setzen(ersatz);
    suche->suchen();
    t->warteBis([&] { return suche->aktuell(); });
    t->ruhe();
  }
  // Gives a command and waits until the editor is idle and the display has written its pages,
  // since seitentext reads from those. The ASSERT leaves this helper alone, not the test that
  // called it. A command that stops at a question doesn't suit it, as the test has to answer in
  // between.
  void befehl(const char* id) {
    ASSERT_TRUE(e->befehlen(id)) << id;
    t->warteBis([&] { return !e->beschaeftigt() && !e->anzeige->schreibt(); });
    scharf();
  }
  // Joins the words with one blank each, so a line break on the page reads like a blank. A test
  // can thus look for a phrase that runs over two lines.
  std::string seitentext(size_t i = 0) {
    std::string text = zuUtf8(abwarten(e->anzeige->seiten()[i]->loadText())->fullText);
    return verbunden(woerter(text), " ");
  }
  // Goes on one character after each find, so overlapping finds count too: "aa" is in "aaa" twice.
  static int anzahl(const std::string& text, const std::string& wort) {
    int n = 0;
    for (size_t i = text.find(wort); i != std::string::npos; i = text.find(wort, i + 1)) ++n;
    return n;
  }
};

}  // namespace

TEST_F(TextBefehle, TheWayBackLeadsPastTheHits) {
  ASSERT_FALSE(e->ansichtDavor());
  const double vorher = e->betrachter.sichtbar().y;
  suche->suchenNach("Meister");
  t->warteBis([&] { return suche->aktuell(); });
  // From the first hit, three steps forward lead to the fourth, the one on page 2.
  for (int i = 0; i < 3; ++i) suche->springen(false);  // to the next page
  t->ruhe();
  ASSERT_GT(e->betrachter.sichtbar().y, vorher + 50);
  // One step back is enough although the search moved the view several times: the jumps between
  // hits leave no stops of their own.
  e->ansichtVerlaufGehen(-1);
  t->ruhe();
  suche->schliessen();  // the bar has moved nothing, but lay above the pages
  t->ruhe();
  EXPECT_NEAR(e->betrachter.sichtbar().y, vorher, 1);
  EXPECT_FALSE(e->ansichtDavor());
}

// Seven places: four in the page text, one each in the note, the field and the bookmark. The
// address of the link is the eighth, which stays and is named in the message.
TEST_F(TextBefehle, AllAtOnceInTextCommentsFieldsAndBookmarks) {
  const auto notiz = [](Art art, const char* text) {
    return neueAnmerkung({.art = art, .punkte = {{50, 50}, {90, 80}}, .text = text});
  };
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(0, notiz(Art::notiz, "Meister fragen"));
    e->bearbeitung->anmerkungHinzufuegen(0, notiz(Art::link, "https://Meister.example"));
    e->bearbeitung->feldHinzufuegen(0, neuesFeld({.name = "Name", .rechteck = {60, 100, 200, 120}, .wert = "Meister"}));
    e->bearbeitung->lesezeichenSetzen({{.titel = "An Meister"}});
  });
  suchen("Meister", "Schmidt");
  befehl("ersetzen_alle");
  EXPECT_EQ(t->text("meldung_text"), "Alle 7 Stellen ersetzt. Derselbe Text steht noch in: Linkadressen (Seite 1)");
  EXPECT_EQ(anzahl(seitentext(0) + seitentext(1), "Meister"), 0) << seitentext(0);
  EXPECT_EQ(anzahl(seitentext(0) + seitentext(1), "Schmidt"), 4);
  EXPECT_EQ(da()[0]->text, "Schmidt fragen");
  EXPECT_EQ(da()[1]->text, "https://Meister.example") << "where a link leads is no text";
  EXPECT_EQ(e->eintrag(0)->felder[0]->wert, "Schmidt");
  EXPECT_EQ(abwarten(e->bearbeitung->lesezeichen())[0].titel, "An Schmidt");
  EXPECT_EQ(Einstellungen::instanz().suchVerlauf.at(0), "Meister");
  // A single step back restores the note and the field and leaves no changed text on the page, so
  // the replacement has to be one step across all these kinds.
  e->rueckgaengig();
  EXPECT_EQ(da()[0]->text, "Meister fragen");
  EXPECT_EQ(e->eintrag(0)->felder[0]->wert, "Meister");
  EXPECT_TRUE(e->eintrag(0)->texte.empty());
}

TEST_F(TextBefehle, CommentsOfOtherProgramsToo) {
  // In a document of one page the added objects are numbered from 6, which is why /Annots points
  // to 6, 7 and 8. The first comment can be changed, the second carries the lock bit (132 is 128 +
  // 4), the third lacks the term.
  oeffnen(
      testPdf({{"BT /F1 12 Tf 60 500 Td (Herr Meister) Tj ET", "/MediaBox [0 0 450 610] /Annots [6 0 R 7 0 R 8 0 R]"}},
              {"<< /Type /Annot /Subtype /Text /F 4 /Rect [100 300 120 320] /Contents (Meister fragen) >>",
               "<< /Type /Annot /Subtype /Text /F 132 /Rect [100 200 120 220] /Contents (Meister weiss es) >>",
               "<< /Type /Annot /Subtype /Text /F 4 /Rect [100 100 120 120] /Contents (Frist) >>"}));
  suche = e->teil<EditorSuche>();
  e->bearbeitung->metadaten["Title"] = "Brief an Meister";
  suchen("Meister", "Schmidt");
  befehl("ersetzen_alle");
  // Two places are replaced, the page text and the open comment. The locked comment counts as
  // still legible on page 1, while the title is listed by where it stands, as it is on no page.
  EXPECT_EQ(t->text("meldung_text"),
            "Alle 2 Stellen ersetzt. Derselbe Text ist noch zu lesen: Seite 1. Derselbe Text steht noch in: "
            "Dokumenteigenschaften");
  const auto text = [&](size_t i) { return e->eintrag(0)->fremde.at(i)->text; };
  EXPECT_EQ(text(0), "Schmidt fragen");
  EXPECT_EQ(text(1), "Meister weiss es") << "it is locked, and that is told";
  EXPECT_EQ(anzahl(seitentext(), "Schmidt"), 1);
  e->rueckgaengig();
  EXPECT_EQ(text(0), "Meister fragen") << "all of it is one step";
  EXPECT_TRUE(e->eintrag(0)->texte.empty());
}

// The term stands in the page text and in the /Alt of a figure. The first is replaced, the second
// stays, and the message has to say so.
TEST_F(TextBefehle, DescriptionsOfPicturesAreTold) {
  oeffnen(testPdf({{"BT /F1 12 Tf 60 500 Td (Haus Meister) Tj ET", "/MediaBox [0 0 450 610] /StructParents 0"}},
                  {"<< /Type /StructTreeRoot /K 7 0 R >>",
                   "<< /Type /StructElem /S /Figure /P 6 0 R /Pg 4 0 R /K 0 /Alt (Kommode von Meister) >>"},
                  "/MarkInfo << /Marked true >> /StructTreeRoot 6 0 R"));
  suche = e->teil<EditorSuche>();
  suchen("Meister", "Schmidt");
  befehl("ersetzen_alle");
  EXPECT_EQ(t->text("meldung_text"), "1 Stelle ersetzt. Derselbe Text steht noch in: Bildbeschreibungen und Namen");
}

// The link lies over the words that change (its /Rect spans 496 to 514, the text sits at 500), and
// its address contains them. The address goes along and keeps its "mailto:". In
// AllAtOnceInTextCommentsFieldsAndBookmarks the link lies far below the words, and its address
// stays.
TEST_F(TextBefehle, LinksFollowTheirWordsAtOnce) {
  oeffnen(testPdf(
      {{"BT /F1 12 Tf 60 500 Td (ada@a.example) Tj ET", "/MediaBox [0 0 450 610] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Link /Rect [58 496 150 514] /A << /S /URI /URI (mailto:ada@a.example) >> >>"}));
  suche = e->teil<EditorSuche>();
  suchen("ada@a.example", "bo@b.example");
  befehl("ersetzen_alle");
  EXPECT_EQ(abwarten(e->anzeige->seiten()[0]->loadLinks(false)).at(0).url, "mailto:bo@b.example");
}

// A box that grew over the text below it, and a line that left the page: nobody was told.
TEST_F(TextBefehle, TypedTextsThatGetTooLongAreAskedAbout) {
  // One typed text, what replaces "Ada" in it, and whether the result has room. Where platz is
  // false the editor has to ask.
  struct Fall {
    AnmerkungsDaten text;
    std::string neu;
    bool platz;
  };
  const std::string lang = "Frau Oberstudienrätin Schmidt-Lindemann";
  // In order: grows down into the page text at 500; is as short as before; has free space down to
  // the note at 201; covers more of that note; would leave the page at the bottom; starts near the
  // right edge without a box and wraps.
  const Fall faelle[] = {
      {{.art = Art::textkasten, .punkte = {{60, 550}, {160, 530}}, .text = "Ada"}, lang, false},
      {{.art = Art::textkasten, .punkte = {{60, 550}, {160, 530}}, .text = "Ada"}, "Eva", true},
      {{.art = Art::textkasten, .punkte = {{60, 300}, {160, 280}}, .text = "Ada"}, lang, true},
      {{.art = Art::textkasten, .punkte = {{60, 220}, {160, 200}}, .text = "Ada"}, lang, false},  // touched it before
      {{.art = Art::textkasten, .punkte = {{60, 30}, {160, 10}}, .text = "Ada"}, lang, false},
      {{.art = Art::text, .punkte = {{330, 300}}, .text = "Ada"}, lang, true},  // goes on below
  };
  for (const Fall& f : faelle) {
    SCOPED_TRACE(f.text.punkte[0].y);
    const auto darunter = neueAnmerkung({.art = Art::text, .punkte = {{60, 201}}, .text = "Foto: Eva"});
    // Both annotations are set anew for each case, so a case that ended without a step back leaves
    // nothing behind for the next. The text under test comes first, which da()[0] relies on.
    e->aendern([&] { e->bearbeitung->anmerkungenAendern(0, {neueAnmerkung(f.text), darunter}); });
    suchen("Ada", f.neu);
    ASSERT_TRUE(e->befehlen("ersetzen_alle"));
    t->warteBis([&] { return da()[0]->text != "Ada"; });
    // The new text is already in place when the question comes. Either the question or the message
    // ends the wait, and the next line checks that it was the right one.
    t->warteBis([&] { return t->da("text_so_lassen") || t->da("=1 Stelle ersetzt"); });
    EXPECT_EQ(t->da("text_so_lassen"), !f.platz);
    EXPECT_LT(da()[0]->umriss().rechts, 450);
    if (f.platz) continue;
    // Declining at the question takes the replacement back, so the text reads "Ada" again.
    t->tippe("=Rückgängig");
    t->warteBis([&] { return da()[0]->text == "Ada"; });
  }
  // The same for a box that is in the file itself: it stands at 500 to 520, and the page text at
  // 480 is in the way when it grows.
  oeffnen(
      testPdf({{"BT /F1 12 Tf 60 480 Td (Herr Meister) Tj ET", "/MediaBox [0 0 450 610] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /FreeText /F 4 /Rect [60 500 160 520] /DA (/Helv 12 Tf) /Contents (Ada) >>"}));
  suche = e->teil<EditorSuche>();
  suchen("Ada", lang);
  ASSERT_TRUE(e->befehlen("ersetzen_alle"));
  EXPECT_TRUE(t->warteBis([&] { return t->da("text_so_lassen"); })) << "a box of another program";
  t->tippe("text_so_lassen");
  t->warteBis([&] { return t->da("=1 Stelle ersetzt"); });
}

// The field on page 2 is read-only, so the four hits in the text are replaced, the field keeps its
// value, and its page is named.
TEST_F(TextBefehle, FieldsThatKeepTheirTextAreTold) {
  e->aendern([&] {
    e->bearbeitung->feldHinzufuegen(
        1, neuesFeld({.name = "Wer", .rechteck = {60, 100, 200, 120}, .wert = "Meister", .nurLesen = true}));
  });
  suchen("Meister", "Schmidt");
  befehl("ersetzen_alle");
  EXPECT_EQ(t->text("meldung_text"), "Alle 4 Stellen ersetzt. Derselbe Text ist noch zu lesen: Seite 2");
}

// The first field holds "1000" but is searched as it is displayed, "1.000,00". Its new value is
// kept without the thousands separator, as "2500,50". The raw value "10003" begins with "1000" as
// well and must stay, since it is displayed as another amount.
TEST_F(TextBefehle, AmountsInFieldsAsTheyAreRead) {
  e->aendern([&] {
    for (const char* wert : {"1000", "10003"})
      e->bearbeitung->feldHinzufuegen(
          0, neuesFeld({.name = wert, .rechteck = {60, 100, 200, 120}, .wert = wert, .nachkomma = 2, .trenner = 2}));
  });
  suchen("1.000,00", "2.500,50");
  befehl("ersetzen_alle");
  EXPECT_EQ(e->eintrag(0)->felder[0]->wert, "2500,50");
  EXPECT_EQ(e->eintrag(0)->felder[1]->wert, "10003");
}

// "An-" in the last line of a page and "dresen" in the first of the next were left behind, and nobody was told.
TEST_F(TextBefehle, ANameThatThePageDividesIsTold) {
  oeffnen(
      testPdf({{"BT /F1 12 Tf 60 500 Td 15 TL (Herr Andresen wohnt hier, und das Haus geh\\366rt Wilhelm An-) Tj ET",
                "/MediaBox [0 0 450 610]"},
               {"BT /F1 12 Tf 60 500 Td (dresen seit 2019.) Tj ET", "/MediaBox [0 0 450 610]"}}));
  suche = e->teil<EditorSuche>();
  suchen("Andresen", "Petersen");
  befehl("ersetzen_alle");
  // The whole name in the first line is replaced. The one divided between the pages is counted
  // separately, as a place that needs editing by hand.
  EXPECT_EQ(t->text("meldung_text"), "Alle 1 Stellen ersetzt, 1 nur mit \"Text im PDF bearbeiten\" zu ändern");
}

// A telephone number or a quantity in the column before was taken for the beginning of the amount.
TEST_F(TextBefehle, AmountsBesideOtherNumbersAreCounted) {
  std::string zeilen;
  const std::array<const char*, 4> davor{"Igel", "0176 55501234", "12", "0341 555 123"};
  // Four lines, 16 apart from 500 down, with the amount in a column at x = 300 (60 + 100 + 140).
  // What stands before it in the middle column differs: a word, a telephone number, a quantity and
  // groups of digits.
  for (size_t i = 0; i < davor.size(); ++i)
    zeilen += " BT /F1 10 Tf 60 " + std::to_string(500 - 16 * int(i)) + " Td (Anna Weber) Tj 100 0 Td (" + davor[i] +
              ") Tj 140 0 Td (185,00) Tj ET";
  oeffnen(
      testPdf({{zeilen + " BT /F1 10 Tf 60 400 Td (Summe 1.185,00 und 1 185,00) Tj ET", "/MediaBox [0 0 450 610]"}}));
  suche = e->teil<EditorSuche>();
  suchen("185,00", "190,00");
  // One hit for each of the four lines. In "1.185,00" and "1 185,00" the term is the end of a
  // larger amount and must not count.
  EXPECT_EQ(e->suche->treffer().size(), davor.size());
  befehl("ersetzen_einzeln");
  t->warteBis([&] { return suche->aktuell(); });
  EXPECT_EQ(e->suche->treffer().size(), davor.size() - 1);
}

// A blank that the term and the replacement share at the same end is dropped from the replacement,
// so " Brief " with " Zettel " gives "Zettel". If the term has none, the replacement keeps its
// own.
TEST_F(TextBefehle, BlanksAroundTheTermStayOne) {
  suchen(" Brief ", " Zettel ");
  EXPECT_EQ(suche->ersatztext(), "Zettel");
  suchen("Brief", "Zettel ");
  EXPECT_EQ(suche->ersatztext(), "Zettel ");
  suchen("Brief ", " ");
  EXPECT_EQ(suche->ersatztext(), "");
}

TEST_F(TextBefehle, TheHitThatIsShownAndNoOther) {
  suchen("Meister", "Meier");
  suche->springen(false);  // the second one of the first line
  befehl("ersetzen_einzeln");
  EXPECT_NE(seitentext().find("Herr Meister, lieber Herr Meier,"), std::string::npos) << seitentext();
  t->warteBis([&] { return suche->aktuell(); });
  // Index 1 was the replaced hit. The list is now one shorter, so the same index means the
  // "Meister" in the third line.
  EXPECT_EQ(e->suche->aktuell(), 1) << "goes on with the next one";

  // "Vorstand" is found across the hyphen at the line end, and the hyphen goes with it: no "Vor-"
  // remains before "Verein".
  suchen("Vorstand", "Verein");  // goes on in the second line
  ASSERT_EQ(e->suche->treffer().size(), 1u);
  befehl("ersetzen_einzeln");
  EXPECT_NE(seitentext().find("Brief an den Verein und an alle"), std::string::npos) << seitentext();
  suchen("Gross Meister", "Klein");
  befehl("ersetzen_alle");
  EXPECT_NE(seitentext().find("auch an Frau Klein im Haus."), std::string::npos) << seitentext();
}

TEST_F(TextBefehle, SelectedTextIsMarked) {
  // The first line has 65 characters, so position 90 lies in the second and the selection covers
  // parts of both.
  e->betrachter.auswaehlen(0, 5, 0, 90);
  t->ruhe();
  befehl("auswahl_unterstreichen");
  ASSERT_EQ(da().size(), 1u);
  // Each marked line contributes two points.
  EXPECT_EQ(da()[0]->punkte.size(), 4u) << "two lines";
  EXPECT_FALSE(e->betrachter.auswahlDa());

  e->befehlen("begriffe");
  t->ruhe();
  t->tippe("begriffe_text");
  // Semicolon and comma both separate the terms, and case makes no difference. "MEISTER" repeats
  // the first term and adds nothing: four times "Meister" and once "Haus" make five places.
  t->schreibe("meister; Haus, MEISTER");
  t->tippe("begriffe_ok");
  t->warteBis([&] { return !e->beschaeftigt(); });
  EXPECT_TRUE(t->da("=5 Stelle(n) auf 2 Seite(n) hervorgehoben"));
}

// The sum of amounts at the right edge does not reach beyond the page, and covers none of them.
TEST_F(TextBefehle, TheCalculatorsBoxStaysOnThePage) {
  for (const bool gedreht : {false, true}) {
    oeffnen(testPdf({{"BT /F1 12 Tf 400 500 Td 15 TL (12,50) Tj T* (30,00) Tj ET BT /F1 12 Tf 60 300 Td (7) Tj ET",
                      std::string("/MediaBox [0 0 450 610]") + (gedreht ? " /Rotate 180" : "")}}));
    // The first frame holds the two amounts at the right edge, the second the "7" at the left. The
    // coordinates are those of the page, so the same frames serve the turned page.
    for (const PdfRechteck& zahlen : {PdfRechteck{395, 480, 445, 515}, PdfRechteck{55, 295, 75, 315}}) {
      ebene->haken.rechnen(0, zahlen);
      t->warteBis([&] { return t->da("rechner_einfuegen"); });
      t->tippe("rechner_einfuegen");
      t->ruhe();
      const PdfRechteck kasten = da().back()->umriss();
      bild("rechner");
      EXPECT_TRUE(kasten.links >= 0 && kasten.rechts <= 450 && kasten.unten >= 0 && kasten.oben <= 610);
      // True when the box lies wholly below, above, right or left of the amounts; touching edges
      // are allowed.
      EXPECT_TRUE(kasten.oben <= zahlen.unten || kasten.unten >= zahlen.oben || kasten.links >= zahlen.rechts ||
                  kasten.rechts <= zahlen.links);
    }
  }
}

// Below the debits the closing balance stands, at the right edge: the box hid it, and exports lacked it.
TEST_F(TextBefehle, TheCalculatorsBoxHidesNoOtherAmount) {
  oeffnen(
      testPdf({{"BT /F1 12 Tf 300 500 Td 15 TL (12,50) Tj T* (30,00) Tj ET BT /F1 12 Tf 60 470 Td (Kontostand) Tj "
                "330 0 Td (1.580,51) Tj ET",
                "/MediaBox [0 0 450 610]"}}));
  ebene->haken.rechnen(0, {295, 480, 340, 515});
  t->warteBis([&] { return t->da("rechner_einfuegen"); });
  t->tippe("rechner_einfuegen");
  t->ruhe();
  // The rectangle is where the closing balance is printed: 60 + 330 gives x = 390, on the line at
  // 470.
  EXPECT_FALSE(da().back()->umriss().schneidet({390, 468, 440, 480})) << textForm(da().back()->umriss());
}

TEST_F(TextBefehle, ObjectsOfThePageAreChanged) {
  zeigen(1);
  const auto objekte = [&] { return abwarten(e->bearbeitung->objekteLesen(1)); };
  e->befehlen("objekte");
  t->ruhe();
  // The frame encloses both rectangles (100 to 180, 300 to 340) but not the text at 500, so two of
  // the three objects are chosen.
  ziehe({80, 280}, {200, 360});
  t->warteBis([&] { return t->da("objekt_verschieben"); });
  EXPECT_TRUE(t->da("=2 Objekt(e) gewählt (Grafik)")) << "equal frames stay two";
  bild("objekte");
  t->tippe("objekt_groesser");
  t->warteBis([&] { return !e->beschaeftigt() && t->da("=2 Objekt(e) gewählt (Grafik)"); });
  // Scaled by 1.25 about the middle (140, 320): 80 by 40 becomes 100 by 50, hence 90 to 190 and
  // 295 to 345.
  EXPECT_TRUE(objekte()[0].rahmen.ungefaehr({90, 295, 190, 345}, 1));
  t->tippe("objekt_loeschen");
  t->warteBis([&] { return !e->beschaeftigt() && t->da("=2 Objekt(e) gelöscht"); });
  // The text object is what remains, and with the end of the command the frames are gone from the
  // layer.
  EXPECT_EQ(objekte().size(), 1u);
  EXPECT_TRUE(st->objektRahmen.empty());
}

TEST_F(TextBefehle, FontsAreListedAndReplaced) {
  e->befehlen("schriften");
  t->warteBis([&] { return t->da("schriften_einbetten"); });
  bild("schriften");
  // Nothing is chosen yet, so there is nothing to confirm. Choosing to embed makes the button
  // active.
  EXPECT_FALSE(t->aktiv("schriften_ok"));
  t->tippe("schriften_einbetten");
  EXPECT_TRUE(t->aktiv("schriften_ok"));
  t->tippe("schriften_ok");
  t->warteBis([&] { return !e->beschaeftigt(); });
  EXPECT_TRUE(t->da("~Textobjekte neu gesetzt"));
}
