// The side bar in a real window, beside the pages of an editor.
#include "widgets/leisten/seitenleiste.h"

#include "data/pdf_roh/test_hilfen.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_karten.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"
#include "widgets/malen/seiten_vorschau.h"

namespace ostrel {
namespace {

class MitLeiste : public ZustandMit<EditorPtr> {
  Knoten bauen() override {
    return Zeile({Spalte({ein()->platz(EditorPlatz::seitenleiste).hoch()}).groesse(280, -1).hoch(),
                  teil<Blattwerk>(ein()).dehnen().hoch()})
        .voll();
  }
};

// The command parts must be registered along with the bar: the tests fetch them with e->teil and
// call them directly.
struct Seitenleiste : AufSeiten {
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<KommentarBefehle>(e),
            std::make_shared<LesezeichenBefehle>(e), std::make_shared<SeitenleistenTeil>(e)};
  }
  Knoten fenster() override { return teil<MitLeiste>(e); }

  // Puts the notes on page 0, each 50 below the one before (y = 500, 450, ...), and opens the
  // comments tab. The keys of the cards end in page and index, so the second note is
  // karten_text_0_1.
  void notizen(std::vector<std::string> texte) {
    std::vector<AnmerkungPtr> neu;
    for (size_t i = 0; i < texte.size(); ++i)
      neu.push_back(neueAnmerkung({.art = AnmerkungsArt::notiz,
                                   .punkte = {{100, 500 - 50.0 * double(i)}},
                                   .farbe = 0xFFFFCC00,
                                   .text = texte[i]}));
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{0, neu}}); });
    t->tippe("leiste_kommentare");
  }
  std::string text(size_t i) const { return e->eintrag(0)->anmerkungen.at(i)->text; }
};

}  // namespace

// Moving the focus to the search field takes the text over, without its trailing blanks. After the
// undo the field is visited again without typing; a second change there would cost the redo, which
// the last check of this part looks for.
TEST_F(Seitenleiste, TypedTextIsTakenOverOnceAndUndoStays) {
  notizen({"eins", "zwei"});
  t->tippe("karten_text_0_0");
  t->taste("Strg+A");
  t->schreibe("neu  ");
  t->tippe("kommentar_suche");
  EXPECT_EQ(text(0), "neu");
  e->rueckgaengig();
  t->ruhe();
  EXPECT_EQ(t->text("karten_text_0_0"), "eins");
  t->tippe("karten_text_0_0");
  t->tippe("kommentar_suche");
  EXPECT_EQ(text(0), "eins") << "leaving the field untouched does not do it again";
  EXPECT_TRUE(e->bearbeitung->kannWiederholen());

  t->tippe("karten_text_0_1");
  t->schreibe("!");
  // The focus is still in the field here, so the text must reach the annotation through the
  // command alone.
  abwarten(e->teil<KommentarBefehle>()->eingabeUebernehmen());
  EXPECT_NE(text(1).find('!'), std::string::npos) << "before saving, too";
}

// The draft is begun at index 1. Removing the first note moves its comment to index 0, and the
// answer has to arrive there, so a draft can't be tied to an index.
TEST_F(Seitenleiste, DraftsBelongToTheirComment) {
  notizen({"eins", "zwei"});
  t->tippe("karten_antwort_knopf_0_1");
  t->schreibe("für zwei");
  e->aendern([&] { e->bearbeitung->anmerkungEntfernen(0, e->eintrag(0)->anmerkungen[0]); });
  t->ruhe();
  abwarten(e->teil<KommentarBefehle>()->eingabeUebernehmen());
  ASSERT_EQ(e->eintrag(0)->anmerkungen.size(), 1u);
  ASSERT_EQ(e->eintrag(0)->anmerkungen[0]->antworten.size(), 1u);
  EXPECT_EQ(e->eintrag(0)->anmerkungen[0]->antworten[0].text, "für zwei");
}

// Opening another tab takes the comment list away while the field still has the focus.
TEST_F(Seitenleiste, ClosingTheBarKeepsWhatWasTyped) {
  notizen({"eins"});
  t->tippe("karten_text_0_0");
  t->taste("Strg+A");
  t->schreibe("getippt");
  t->tippe("leiste_seiten");
  EXPECT_EQ(text(0), "getippt");
}

// The chip first appears once a comment is marked. After the mark is gone nothing would call for
// it any more, but the filter is still set and hides both notes, so the chip must stay to let it
// be undone.
TEST_F(Seitenleiste, FiltersThatAreSetKeepTheirChips) {
  notizen({"eins", "zwei"});
  EXPECT_FALSE(t->da("filter_markiert"));
  t->tippe("karten_markiert_0_0");
  t->tippe("filter_markiert");
  t->tippe("=Mit Häkchen");
  EXPECT_EQ(t->text("kommentar_anzahl"), "1 Eintrag");
  t->tippe("karten_markiert_0_0");
  EXPECT_TRUE(t->da("=Kein Kommentar passt zum Filter."));
  t->tippe("filter_markiert");
  t->tippe("=Mit und ohne Häkchen");
  EXPECT_EQ(t->text("kommentar_anzahl"), "2 Einträge");
  t->tippe("kommentar_suche");
  t->schreibe("drei");
  EXPECT_TRUE(t->da("=Kein Kommentar enthält „drei“."));
}

TEST_F(Seitenleiste, CommentsAreStandardObjectsInTheFile) {
  notizen({"eins"});
  t->tippe("karten_antwort_knopf_0_0");
  t->schreibe("Antwort dazu");
  t->taste("Escape");
  t->tippe("karten_menue_0_0");
  t->tippe("=Status: Angenommen");
  t->tippe("karten_markiert_0_0");
  const std::string json = werkzeug("qpdf --json FILE", abwarten(e->bearbeitung->speichern()));
  // Answers point to their comment with /IRT, and status and check mark are annotations with a
  // state of the models Review and Marked; qpdf puts u: before text strings.
  for (const char* teil : {"\"u:Antwort dazu\"", "\"/IRT\"", "\"u:Accepted\"", "\"u:Review\"", "\"u:Marked\""})
    EXPECT_NE(json.find(teil), std::string::npos) << teil;
}

TEST_F(Seitenleiste, ThousandsOfComments) {
  oeffnen(testPdf(std::vector<Testseite>(250)));
  std::map<int, std::vector<AnmerkungPtr>> neu;
  // Twenty notes a page: number 4999 lands on page 4999 / 20 = 249 at index 4999 % 20 = 19, hence
  // kommentar_249_19 below.
  for (int i = 0; i < 5000; ++i)
    neu[i / 20].push_back(neueAnmerkung(
        {.art = AnmerkungsArt::notiz, .punkte = {{100, 700 - 30.0 * (i % 20)}}, .text = std::to_string(i)}));
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neu); });
  t->tippe("leiste_kommentare");
  EXPECT_EQ(t->text("kommentar_anzahl"), "5000 Einträge");
  // Counted, but without a card: the list does not build all 5000 rows.
  EXPECT_FALSE(t->da("karten_text_9_0"));
  t->tippe("kommentar_ansicht");
  t->tippe("liste_popups_oeffnen");
  EXPECT_EQ(st->fenster.size(), 5000u);
  t->tippe("kommentar_suche");
  t->schreibe("4999");
  t->tippe("kommentar_249_19");
  t->tippe("kommentar_ansicht");
  // The search leaves only 4999 in the list, yet all 5000 windows have to close.
  t->tippe("liste_popups_schliessen");
  EXPECT_TRUE(st->fenster.empty());
}

TEST_F(Seitenleiste, Bookmarks) {
  // Writes the tree in one line, with one > for each level of depth: "A >B C " means that B lies
  // under A.
  const auto titel = [&] {
    std::string aus;
    for (const Lesezeichen& l : abwarten(e->bearbeitung->lesezeichen()))
      aus += std::string(size_t(l.tiefe), '>') + l.titel + " ";
    return aus;
  };
  const auto tun = [&](const char* id, int index) {
    abwarten(e->teil<LesezeichenBefehle>()->ausfuehren(id, {.lesezeichenIndex = index}));
    t->ruhe();
  };
  t->tippe("leiste_inhalt");
  for (const char* name : {"A", "B", "C"}) {
    t->tippe("lesezeichen_neu");
    t->taste("Strg+A");
    t->schreibe(name);
    t->tippe("text_ok");
  }
  EXPECT_EQ(titel(), "A B C ");
  tun("einruecken", 1);
  EXPECT_EQ(titel(), "A >B C ");
  t->tippe("lz_klappen_0");
  EXPECT_FALSE(t->da("inhalt_1"));
  EXPECT_TRUE(t->da("inhalt_2"));
  EXPECT_FALSE(abwarten(e->bearbeitung->lesezeichen())[0].offen) << "stays folded in the file";
  // Cutting A takes B along; pasting at index 0 puts both behind C with their depth kept. Removing
  // A without its subitems, now at index 1, then lifts B to the top level.
  tun("ausschneiden", 0);
  EXPECT_EQ(titel(), "C ");
  tun("einfuegen", 0);
  EXPECT_EQ(titel(), "C A >B ");
  tun("ohne_unterpunkte", 1);
  EXPECT_EQ(titel(), "C B ");
}

TEST_F(Seitenleiste, ThumbnailsTurnPagesAndFollowThem) {
  t->tippe("leiste_rechts_drehen_0");
  EXPECT_EQ(e->anzeige->seiten()[0]->width(), 610);
  e->rueckgaengig();
  zeigen(2);
  EXPECT_TRUE(t->da("leiste_seite_2"));
  EXPECT_TRUE(t->gewaehlt("leiste_seite_2"));
}

TEST_F(Seitenleiste, ThumbnailsOfAnyShapeStaySmall) {
  oeffnen(testPdf({{"", "/MediaBox [0 0 1 14400]"}, {"", "/MediaBox [0 0 14400 1]"}, {"", "/MediaBox [0 0 600 900]"}}));
  const auto& seiten = e->anzeige->seiten();
  // In true proportion the first page would be 200 * 14400 = 2,880,000 high and the second about
  // 0.014, so both need a limit. The third keeps its shape: 200 * 900 / 600 = 300.
  EXPECT_LE(vorschauHoehe(*seiten[0], 200), 500);
  EXPECT_GE(vorschauHoehe(*seiten[1], 200), 10);
  EXPECT_EQ(vorschauHoehe(*seiten[2], 200), 300);
  EXPECT_TRUE(t->warteBis([&] { return t->da("leiste_seite_0"); }));
}

}  // namespace ostrel
