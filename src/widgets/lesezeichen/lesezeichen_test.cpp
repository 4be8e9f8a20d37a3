// The commands on bookmarks, on a small document in a real window.
#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"
#include "widgets/lesezeichen/lesezeichen_listen.h"

using namespace ostrel;

namespace {

// A test calls oeffnen() first, which builds the editor with its three parts and opens a window on
// it; TearDown() dereferences e, so it relies on that call. Changes go through b or a named
// command, and baum() reads the result back from the document.
struct Lesezeichenbaum : testing::Test {
  EditorPtr e;
  std::optional<Treiber> t;
  std::shared_ptr<LesezeichenBefehle> b;

  void oeffnen(int seiten) { oeffnen(textSeiten(seiten)); }
  void oeffnen(Bytes pdf) {
    Sprache::einstellen("de");
    e = std::make_shared<EditorKontext>(geoeffnet(std::move(pdf), "Akte.pdf"), nullptr);
    e->beginnen({std::make_shared<AnmerkungsTeil>(e), std::make_shared<LesezeichenBefehle>(e),
                 std::make_shared<LesezeichenListen>(e)},
                [] { allesNeuBauen(); });
    b = e->teil<LesezeichenBefehle>();
    t.emplace([] { return Abstand(10, 10); }, 900, 700);
    t->ruhe();
  }
  void TearDown() override {
    // The window and the command object go first, then enden() runs, and e is dropped last because
    // enden() is called through it.
    t.reset();
    b.reset();
    e->enden();
    e.reset();
  }
  Lesezeichen auf(int seite, std::string titel, int tiefe = 0) const {
    // The target names the page by its document and its number there, not by its place in the
    // editor, which shifts when pages are inserted or deleted.
    const PdfPagePtr s = e->eintrag(seite)->seite;
    return {.titel = std::move(titel), .tiefe = tiefe, .ziel = {s->document(), s->pageNumber()}};
  }
  std::string baum() {
    std::string aus;
    // One dot per level, then the title and a blank: "a" at level 1 becomes ".a ". Blanks inside a
    // title stay visible in the result.
    for (const Lesezeichen& l : abwarten(e->bearbeitung->lesezeichen()))
      aus += std::string(size_t(l.tiefe), '.') + l.titel + " ";
    return aus;
  }
  void ausfuehren(const char* id, int index) {
    starten(b->ausfuehren(id, {.lesezeichenIndex = index}));
    t->ruhe();
  }
};

}  // namespace

TEST_F(Lesezeichenbaum, MovesPastItsNeighbourWithAllBelow) {
  oeffnen(3);
  b->setzen({auf(0, "A"), auf(0, "a", 1), auf(1, "B"), auf(1, "b", 1), auf(1, "c", 2), auf(2, "C")});
  // Index 2 is B in the flat list; it takes b and c along and passes A together with a.
  ausfuehren("hoch", 2);
  EXPECT_EQ(baum(), "B .b ..c A .a C ");
  ausfuehren("runter", 0);
  EXPECT_EQ(baum(), "A .a B .b ..c C ");
  ausfuehren("hoch", 1);
  // C is the last one at its level, so it has no neighbour to pass and the tree stays the same.
  ausfuehren("runter", 5);
  EXPECT_EQ(baum(), "A .a B .b ..c C ") << "the first child stays below its parent";
}

TEST_F(Lesezeichenbaum, NewOnesAreSeenAtOnce) {
  oeffnen(2);
  auto a = auf(0, "A"), b1 = auf(0, "b", 1);
  // Both ancestors are folded, so a bookmark added below them would be hidden unless the command
  // unfolds them.
  a.offen = b1.offen = false;
  b->setzen({a, b1, auf(0, "c", 2), auf(1, "D")});
  // The new one follows c, the last bookmark of page 0, and takes its level 2; D belongs to page 1
  // and stays behind it.
  starten(b->neu({.seite = 0}));
  t->ruhe();
  t->schreibe("neu");
  t->taste("Enter");
  EXPECT_EQ(baum(), "A .b ..c ..neu D ");
  const auto alle = abwarten(e->bearbeitung->lesezeichen());
  EXPECT_TRUE(alle[0].offen && alle[1].offen);
}

TEST_F(Lesezeichenbaum, CheckingTakesOnlyThoseOfDeletedPages) {
  oeffnen(4);
  // It has an action and no page target, so the check must not count it as lost.
  Lesezeichen netz{.titel = "Netz", .aktion = "<</S/URI/URI(https://example.org)>>"};
  b->setzen({auf(0, "A"), auf(1, "weg"), auf(2, "kind", 1), netz, auf(3, "D"), auf(3, " d ")});
  e->aendern([&] { e->bearbeitung->loeschen({1}); });
  e->befehlen("lesezeichen_pruefen");
  t->ruhe();
  EXPECT_TRUE(t->da("~• weg"));
  t->tippe("bestaetigen_ok");
  // "kind" loses its parent and moves up to level 0. The double blanks come from the title " d ",
  // which has its own.
  EXPECT_EQ(baum(), "A kind Netz D  d  ");
  // " d " counts as a repetition of "D": same page, and the titles differ in case and outer blanks
  // alone.
  e->befehlen("lesezeichen_duplikate");
  t->ruhe();
  EXPECT_EQ(baum(), "A kind Netz D ");
}

TEST_F(Lesezeichenbaum, HeadingsOfADoublePageKnowTheirHalf) {
  const std::string text = " Td (Ein Satz mit vielen kleinen Worten) Tj ET ";
  // The page is 1200 wide, so the headings at x = 50 and x = 650 lie on either side of the middle
  // at 600.
  oeffnen(
      testPdf({{"BT /F1 20 Tf 50 700 Td (Erstes Blatt) Tj ET BT /F1 20 Tf 650 700 Td (Zweites Blatt) Tj ET "
                "BT /F1 10 Tf 50 600" +
                    text + "BT /F1 10 Tf 650 600" + text,
                "/MediaBox [0 0 1200 800]"}}));
  starten(b->ueberschriftenUebernehmen());
  t->ruhe();
  EXPECT_EQ(baum(), "Erstes Blatt Zweites Blatt ");
  abwarten(e->bearbeitung->seitenAufteilen({0}));
  const Inhalt inhalt = abwarten(e->bearbeitung->inhalt());
  ASSERT_EQ(inhalt.eintraege.size(), 2u);
  EXPECT_EQ(inhalt.eintraege[0].seite, 0);
  // After the split, the bookmark at x = 650 must lead to the right half, now page index 1.
  EXPECT_EQ(inhalt.eintraege[1].seite, 1);
}

// Photos of papers have neither bookmarks nor text.
TEST_F(Lesezeichenbaum, ContentsPagesTellWhichFilesTheyLack) {
  oeffnen(
      testPdf({{"BT /F1 20 Tf 50 700 Td (Antrag) Tj ET "
                "BT /F1 10 Tf 50 600 Td (Ein Satz mit vielen kleinen Worten) Tj ET"}}));
  // 40 small filled bars from x = 60 to 372 look like a row of letters but hold no text.
  std::string foto;
  for (int i = 0; i < 40; ++i) foto += std::to_string(60 + 8 * i) + " 500 4 9 re f ";
  int ort = 0;
  // The blank page lands at index 1 and the drawn one at index 2. One contents page in front makes
  // the latter page 4, and the blank one is not reported.
  for (const std::string& inhalt : {std::string(), foto})
    abwarten(e->aendernMit([&] { return e->bearbeitung->einfuegen(testPdf({{inhalt}}), "dazu.pdf", ++ort); }));
  for (const bool mitLesezeichen : {true, false}) {
    b->setzen(mitLesezeichen ? std::vector{auf(0, "Antrag")} : std::vector<Lesezeichen>());
    e->befehlen("lesezeichen_verzeichnis");
    t->ruhe();
    t->tippe("text_ok");
    t->warteBis([&] { return !e->beschaeftigt(); });
    EXPECT_TRUE(t->da("~fehlen darin, ab Seite: 4")) << mitLesezeichen;
    // Takes the contents page out again, so that the second round starts from the same three
    // pages.
    e->rueckgaengig();
    t->ruhe();
  }
}

TEST_F(Lesezeichenbaum, ContentsPagesNameAndReachTheirPages) {
  oeffnen(60);
  std::vector<Lesezeichen> liste;
  for (int i = 0; i < 60; ++i)
    liste.push_back(auf(i, i == 7 ? std::string(300, 'W') : "Kapitel Ğış " + std::to_string(i + 1), i % 3));
  b->setzen(liste);
  e->befehlen("lesezeichen_verzeichnis");
  t->ruhe();
  t->tippe("text_ok");
  t->warteBis([&] { return !e->beschaeftigt(); });
  ASSERT_EQ(e->bearbeitung->seitenzahl(), 62);
  // The saved bytes are opened again, so links and bookmarks are checked as the file holds them.
  const auto neu = geoeffnet(abwarten(e->bearbeitung->speichern()));
  int links = 0;
  for (int blatt = 0; blatt < 2; ++blatt) {
    const PdfPagePtr seite = neu->eintraege()[size_t(blatt)]->seite;
    const auto text = abwarten(seite->loadText());
    for (const AnmerkungPtr& a : neu->eintraege()[size_t(blatt)]->anmerkungen) {
      if (a->art != AnmerkungsArt::link) continue;
      const PdfRechteck r = a->umriss();
      std::u16string zeile;
      for (size_t i = 0; i < text->fullText.size(); ++i) {
        // A character belongs to the link if its centre lies inside, so that touching edges of
        // neighbouring lines do not count.
        const PdfRechteck& z = text->charRects[i];
        if (r.enthaelt({(z.links + z.rechts) / 2, (z.oben + z.unten) / 2})) zeile += text->fullText[i];
      }
      ++links;
      // Two contents pages stand in front: the first link leads to page 3, the last to page 62.
      const std::string nummer = std::to_string(links + 2), gelesen = getrimmt(zuUtf8(zeile));
      EXPECT_EQ(a->text, "seite:" + nummer);
      EXPECT_TRUE(gelesen.ends_with(nummer)) << gelesen;
      if (links == 8)
        EXPECT_NE(gelesen.find("…"), std::string::npos) << "cut before its number";
      else
        EXPECT_TRUE(gelesen.starts_with("Kapitel Ğış " + std::to_string(links))) << gelesen;
    }
  }
  EXPECT_EQ(links, 60);
  // Zero-based here: the last bookmark moved from 59 to 61.
  EXPECT_EQ(abwarten(neu->inhalt()).eintraege[59].seite, 61);
}
