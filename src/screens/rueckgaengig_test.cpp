// Undo takes back what was done last, whether it was done on the pages or beside them.
#include "data/pdfium/anhang.h"
#include "screens/anwendung_test.h"
#include "screens/editor.h"
#include "widgets/kern/editor_kontext.h"

using namespace ostrel;

namespace {

// Runs the whole application with a two-page document and works on its front editor.
struct Rueckgaengig : Anwendung {
  EditorPtr e;
  void SetUp() override {
    Anwendung::SetUp();
    starten();
    oeffnen(datei("a.pdf", 2));
    e = vordererEditor();
  }
  void TearDown() override {
    // Leaves nothing unsaved behind and lets go of the editor before the application is taken
    // down.
    e->bearbeitung->alsGespeichertMerken();
    e.reset();
    Anwendung::TearDown();
  }
  // Draws a rectangle on the first page; `x` only shifts it. Going through aendern makes it a step
  // that can be undone.
  void zeichnen(double x) {
    e->aendern([&] {
      e->bearbeitung->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{x, 100}, {x + 50, 200}}}));
    });
  }
  size_t gezeichnet() const { return e->eintrag(0)->anmerkungen.size(); }
  static AnhangPtr anhang() { return std::make_shared<const Anhang>(Anhang{.name = "Akte.txt", .daten = Bytes("x")}); }
};

TEST_F(Rueckgaengig, EachChangeBesideThePagesInItsTurn) {
  // Each case is a name for the trace and one change that is not a drawing on a page.
  const std::pair<const char*, std::function<void(PdfBearbeitung&)>> faelle[] = {
      {"bookmarks", [](auto& b) { b.lesezeichenSetzen({{.titel = "Neu"}}); }},
      {"attachment", [](auto& b) { b.anhangHinzufuegen(anhang()); }},
      {"title", [](auto& b) { b.metadaten["Title"] = "Neu"; }},
      {"layer", [](auto& b) { b.ebeneAnlegen("Neu"); }},
      {"language", [](auto& b) { b.lesehilfeSetzen("fr", true); }},
      {"field names", [](auto& b) { b.felderBeschriftenAn(); }},
      {"protection", [](auto& b) { b.schutzSetzen(SchutzAngaben{.oeffnen = "geheim"}); }},
      {"signatures", [](auto& b) { b.signaturenLoeschen(); }},
      {"order of fields", [](auto& b) { b.tabReihenfolgeSetzen("R"); }},
      {"transition", [](auto& b) { b.seitenuebergangSetzen({.stil = "Push"}); }}};
  // The file before any change; at the end of each case saving must give the same bytes again.
  const Bytes original = abwarten(e->bearbeitung->speichern());
  // The cases share one document, so each has to take back all it did before the next one begins.
  for (const auto& [was, aendern] : faelle) {
    SCOPED_TRACE(was);
    zeichnen(10);
    // The steps are drawing, change, drawing. `davor` lies before the change and `danach` right
    // after it, so the first undo must reach `danach` and the second `davor`.
    const auto davor = e->bearbeitung->speicherstand();
    e->aendern([&] { aendern(*e->bearbeitung); });
    const auto danach = e->bearbeitung->speicherstand();
    zeichnen(100);
    t->taste("Strg+Z");
    EXPECT_EQ(e->bearbeitung->speicherstand(), danach) << "the last drawing alone";
    t->taste("Strg+Z");
    EXPECT_EQ(e->bearbeitung->speicherstand(), davor);
    t->taste("Strg+Y");
    EXPECT_EQ(e->bearbeitung->speicherstand(), danach);
    // Takes back the redone change and then the first drawing, which leaves the document as it was
    // opened.
    t->taste("Strg+Z");
    t->taste("Strg+Z");
    EXPECT_FALSE(e->bearbeitung->ungespeichert());
    EXPECT_EQ(abwarten(e->bearbeitung->speichern()), original);
  }
}

TEST_F(Rueckgaengig, BringsBackAllThatWasCleaned) {
  // One thing of each kind to clean: a drawing, an attachment, a bookmark and a title.
  zeichnen(10);
  e->aendern([&] {
    e->bearbeitung->anhangHinzufuegen(anhang());
    e->bearbeitung->lesezeichenSetzen({{.titel = "Neu"}});
    e->bearbeitung->metadaten["Title"] = "Neu";
  });
  const auto davor = e->bearbeitung->speicherstand();
  abwarten(e->aendernMit(
      [&]() -> Aufgabe<> { co_await e->bearbeitung->bereinigen({.kommentare = true, .lesezeichen = true}); }));
  // The message carries the action that is tapped below, which undoes the cleaning.
  e->meldung("Entfernt");
  t->ruhe();
  // Sizes cannot be negative, so a sum of 0 means that each of them is 0.
  EXPECT_EQ(gezeichnet() + e->bearbeitung->anhaenge().size() + e->bearbeitung->metadaten.size(), 0u);
  t->tippe("meldung_aktion");
  EXPECT_EQ(e->bearbeitung->speicherstand(), davor);
  // Looks at the contents as well, not only at the state that the document reports.
  EXPECT_EQ(e->bearbeitung->anhaenge().size(), 1u);
  EXPECT_EQ(abwarten(e->bearbeitung->lesezeichen()).size(), 1u);
  EXPECT_EQ(gezeichnet(), 1u);
}

// Another change, a wrong key, a saved state in between: nothing older goes unseen.
TEST_F(Rueckgaengig, AStateThatWasTakenBackIsNotTheSavedOne) {
  // Saved after one step, then back to none, then one step again: a mere count of steps would take
  // B for the saved state.
  e->aendern([&] { e->bearbeitung->ebeneAnlegen("A"); });
  e->bearbeitung->alsGespeichertMerken();
  t->taste("Strg+Z");
  EXPECT_TRUE(e->bearbeitung->ungespeichert());
  e->aendern([&] { e->bearbeitung->ebeneAnlegen("B"); });
  EXPECT_TRUE(e->bearbeitung->ungespeichert()) << "the file has A";
}

}  // namespace
