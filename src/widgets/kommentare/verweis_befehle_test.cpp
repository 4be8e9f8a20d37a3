// Taps on links, comments of other programs and form fields, as someone who reads a document does them.
#include "widgets/kommentare/verweis_befehle.h"

#include "ui/link_oeffnen.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/formular/formular_befehle.h"
#include "widgets/kommentare/kommentar_befehle.h"

namespace ostrel {
namespace {

// VerweisBefehle fetches AnmerkungsTeil when it starts, and the tests reach the comments through
// KommentarBefehle, so these parts have to be present together.
struct Verweise : AufSeiten {
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<KommentarBefehle>(e),
            std::make_shared<VerweisBefehle>(e), std::make_shared<FormularBefehle>(e)};
  }
  void link(const std::string& ziel) {
    const AnmerkungPtr a =
        neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{100, 300}, {200, 250}}, .text = ziel});
    e->aendern([&] { e->bearbeitung->anmerkungenAendern(0, {a}); });
    t->ruhe();
  }
  std::string wert(size_t feld) const { return e->eintrag(0)->felder.at(feld)->wert; }
};

}  // namespace

// Relies on a document with at least three but fewer than nine pages. Going back restores page
// index 0, where the next link is placed and tapped.
TEST_F(Verweise, OurLinksLeadToTheirPageAndBack) {
  link("seite:3");
  tippe({150, 270});
  t->zeitVor(500);
  EXPECT_EQ(e->seitenIndex(), 2);
  // Following a link must not select it as well.
  EXPECT_FALSE(st->auswahl);
  e->ansichtVerlaufGehen(-1);
  t->zeitVor(500);
  EXPECT_EQ(e->seitenIndex(), 0);

  link("seite:9");
  tippe({150, 270});
  t->zeitVor(500);
  EXPECT_EQ(e->seitenIndex(), 0) << "there is no such page";

  link("");
  tippe({150, 270});
  EXPECT_TRUE(t->da("=Die Seite, zu der dieser Link führte, ist nicht mehr im Dokument")) << "it was deleted";
}

TEST_F(Verweise, AddressesOpenOnlyAfterAQuestion) {
  link("https://example.org/a?b=c");
  tippe({150, 270});
  EXPECT_TRUE(t->da("=https://example.org/a?b=c"));
  t->tippe("link_oeffnen");
  EXPECT_FALSE(t->da("link_oeffnen"));
  link("file:///etc/passwd");
  tippe({150, 270});
  // A file address is refused before any question comes up.
  EXPECT_FALSE(t->da("link_oeffnen"));
  // Refused are other schemes, addresses with no scheme, the empty text, a bare path and a leading
  // space. The last check shows that the case of the scheme doesn't matter.
  for (const char* uri : {"javascript:alert(1)", "ftp://x", "example.org", "", "/bin/sh", " https://x"})
    EXPECT_FALSE(adresseErlaubt(uri)) << uri;
  EXPECT_TRUE(adresseErlaubt("MailTo:a@b.org"));
}

TEST_F(Verweise, NotesOfOthersTellTheirTextAndOpenOnTheSecondClick) {
  // The four extra objects are numbered 6 to 9, in the order of /Annots. The strike-out refers to
  // the caret, object 8, as its group, so both form one replacement.
  oeffnen(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
                  {"<< /Type /Annot /Subtype /Text /Rect [100 600 100 620] /T (Eva) /Contents (Bitte kürzen) >>",
                   "<< /Type /Annot /Subtype /Square /Rect [50 500 500 700] /Contents (Rahmen) >>",
                   "<< /Type /Annot /Subtype /Caret /Rect [190 400 200 410] /NM (neu) /Contents (mit Frist) >>",
                   "<< /Type /Annot /Subtype /StrikeOut /Rect [100 400 190 410] /IRT 8 0 R /RT /Group >>"}));
  // The point lies on the struck-out words, yet the text shown comes from the caret.
  schwebe({150, 405});
  EXPECT_TRUE(t->da("=mit Frist")) << "what replaces the struck-out words";
  // The note's rectangle has no width and the pointer is 10 points to its right, so the note has
  // to be found beyond its rectangle. The frame around it covers the same point and must not win.
  schwebe({110, 610});
  EXPECT_TRUE(t->da("anmerkung_hinweis"));
  EXPECT_TRUE(t->da("~Eva"));
  tippe({110, 610});
  EXPECT_FALSE(t->da("=Kommentar ändern"));
  // Time passes so that the single tap isn't taken together with the double one that follows.
  t->zeitVor(1000);
  doppelt({110, 610});
  EXPECT_TRUE(t->da("=Kommentar ändern"));
  t->taste("Escape");
  t->zeitVor(1000);
  schwebe({300, 610});
  EXPECT_FALSE(t->da("anmerkung_hinweis")) << "a frame does not get in the way of reading";

  // Who judges a comment is seldom who wrote it.
  const auto notiz = [&] { return e->eintrag(0)->fremde.at(0); };
  e->teil<KommentarBefehle>()->statusSetzen({.seite = 0, .fremde = notiz()}, KommentarStatus::abgelehnt);
  EXPECT_EQ(notiz()->status, KommentarStatus::abgelehnt);
  EXPECT_EQ(notiz()->statusAutor, "Ada");

  // A replacement goes as a whole.
  const auto weg = [&] {
    return std::ranges::count_if(e->eintrag(0)->fremde, [](const FremdeAnmerkungPtr& f) { return f->entfernt; });
  };
  // Index 2 is the caret; the strike-out has to go with it, which makes two. One undo brings both
  // back.
  e->teil<KommentarBefehle>()->loeschen({.seite = 0, .fremde = e->eintrag(0)->fremde.at(2)});
  EXPECT_EQ(weg(), 2);
  e->rueckgaengig();
  EXPECT_EQ(weg(), 0);
}

// Each field reaches from y - 20 to y, so a tap 10 below y hits its middle: 490 for the check box
// at 500. All start with "Off", also the menu and the date.
TEST_F(Verweise, FieldsAreFilledByTaps) {
  const auto feld = [](FeldTyp typ, double y, std::string name, std::string an = "Ja") {
    return neuesFeld({.name = std::move(name),
                      .typ = typ,
                      .rechteck = {100, y - 20, 160, y},
                      .wert = "Off",
                      .exportwert = std::move(an),
                      .optionen = {"rot", "grün"}});
  };
  e->aendern([&] {
    e->bearbeitung->felderHinzufuegen(
        {{0,
          {feld(FeldTyp::kontrollkaestchen, 500, "k"), feld(FeldTyp::optionsfeld, 450, "o", "a"),
           feld(FeldTyp::optionsfeld, 400, "o", "b"), feld(FeldTyp::menue, 350, "m"),
           feld(FeldTyp::datum, 300, "d")}}});
  });
  t->ruhe();
  tippe({130, 490});
  EXPECT_EQ(wert(0), "Ja");
  tippe({130, 490});
  EXPECT_EQ(wert(0), "Off");
  tippe({130, 440});
  tippe({130, 390});
  // A second tap leaves an option on, unlike the check box above. Both fields named "o" share the
  // value "b", but the first has the export value "a" and so isn't on.
  tippe({130, 390});
  EXPECT_EQ(wert(1), "b");
  EXPECT_EQ(wert(2), "b");
  EXPECT_FALSE(e->eintrag(0)->felder[1]->an());
  tippe({130, 340});
  // Options count from 0, so option_1 is the second one, "grün".
  t->tippe("option_1");
  EXPECT_EQ(wert(3), "grün");
  tippe({130, 290});
  t->tippe("tag_7");
  // Only the day is compared; month and year are left open.
  EXPECT_EQ(wert(4).substr(0, 3), "07.");
  e->rueckgaengig();
  EXPECT_EQ(wert(4), "Off");
}

}  // namespace ostrel
