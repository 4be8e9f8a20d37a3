// Comments on their way out of a document and back in, with the dialogs that go with it.
#include "widgets/kommentare/kommentar_dateien.h"

#include <filesystem>

#include "grund/datei.h"
#include "ui/link_oeffnen.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/kommentare/anmerkungs_menue.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_dialoge.h"
#include "widgets/kommentare/verweis_befehle.h"

namespace ostrel {
namespace {

// An editor with the parts that comments need. Commands are given by their id, so a test can use
// only those whose part is listed in teile().
struct Kommentare : AufSeiten {
  // The process number keeps test runs side by side out of each other's folder. Tests that write
  // files create it and remove it at their end.
  const std::string ordner = testing::TempDir() + "kommentare_" + std::to_string(getpid());

  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e),   std::make_shared<AnmerkungsBefehle>(e),
            std::make_shared<KommentarBefehle>(e), std::make_shared<KommentarDateien>(e),
            std::make_shared<AnmerkungsMenue>(e),  std::make_shared<VerweisBefehle>(e)};
  }
  // Adds a comment through aendern, as an undoable change, and answers the very pointer that was
  // added, so tests can compare by identity. The second point lies 100 to the right and 40 below:
  // y = 400 gives {100, 400} and {200, 360}.
  AnmerkungPtr neu(int seite, AnmerkungsArt art, double y, bool gesperrt = false) {
    const AnmerkungPtr a = neueAnmerkung({.art = art,
                                          .punkte = {{100, y}, {200, y - 40}},
                                          .farbe = 0xFFCC2200,
                                          .breite = 2,
                                          .text = art == AnmerkungsArt::link ? "seite:1" : "Text",
                                          .autor = "Ada",
                                          .gesperrt = gesperrt});
    e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(seite, a); });
    t->ruhe();
    return a;
  }
};

}  // namespace

TEST_F(Kommentare, JumpsGoRoundAndSkipLinks) {
  neu(0, AnmerkungsArt::link, 500);
  // One on the first page and one on the third: the jumps have to cross a page without comments.
  const AnmerkungPtr a = neu(0, AnmerkungsArt::rechteck, 400), b = neu(2, AnmerkungsArt::notiz, 400);
  e->befehlen("kommentar_vor");
  EXPECT_EQ(st->auswahl->anmerkung, a);
  e->befehlen("kommentar_vor");
  EXPECT_EQ(st->auswahl->anmerkung, b);
  // From the last comment the jump goes round to a, past the link, although that lies higher on
  // the first page.
  e->befehlen("kommentar_vor");
  EXPECT_EQ(st->auswahl->anmerkung, a);
  // The same the other way: from the first one back to the last.
  e->befehlen("kommentar_zurueck");
  EXPECT_EQ(st->auswahl->anmerkung, b);

  // The set names the kinds to hide. With the rectangle gone only b remains, so both jumps must
  // end there, the second one coming from b itself.
  st->anzeigeSetzen({.arten = {AnmerkungsArt::rechteck}});  // hidden ones are passed over
  for (int i = 0; i < 2; ++i) {
    e->befehlen("kommentar_vor");
    ASSERT_TRUE(st->auswahl);
    EXPECT_EQ(st->auswahl->anmerkung, b);
  }
}

// Who decides on them one by one leaves some as they are.
TEST_F(Kommentare, JumpsGoOnBehindOneThatWasDeleted) {
  // From top to bottom on one page, so a, b, c is also the order of the jumps.
  const AnmerkungPtr a = neu(0, AnmerkungsArt::notiz, 500), b = neu(0, AnmerkungsArt::notiz, 400),
                     c = neu(0, AnmerkungsArt::notiz, 300);
  // Answers null if nothing is selected, so the comparison fails instead of the test crashing.
  const auto zu = [&](const char* befehl) {
    e->befehlen(befehl);
    return st->auswahl ? st->auswahl->anmerkung : nullptr;
  };
  EXPECT_EQ(zu("kommentar_vor"), a);
  EXPECT_EQ(zu("kommentar_vor"), b);
  // Takes b away while it is the selected one. The next jump must go on from its place to c, not
  // start again at a.
  e->aendern([&] { e->bearbeitung->anmerkungenAendern(0, {a, c}); });
  t->ruhe();
  EXPECT_EQ(zu("kommentar_vor"), c);
  // With b gone, a is the neighbour before c.
  EXPECT_EQ(zu("kommentar_zurueck"), a);
}

// What is done to one of several selected comments is done to all.
TEST_F(Kommentare, GroupsChangeAsOne) {
  const std::vector<AnmerkungPtr> alle{neu(0, AnmerkungsArt::rechteck, 400), neu(0, AnmerkungsArt::notiz, 300)};
  st->mehrereAuswaehlen(0, alle);
  // The menu is asked for the first comment only; that the second changes too comes from the
  // selection.
  const auto menue = e->teil<AnmerkungsMenue>()->eintraege(0, alle[0], {}, false);
  // The states sit in a submenu, so the entry is looked for one level down and run directly,
  // without showing the menu.
  for (const KontextEintrag& zeile : menue)
    for (const KontextEintrag& unter : zeile.unter)
      if (unter.id == "a_status_erledigt") unter.aktion();
  t->ruhe();
  // Changing the state replaced the annotations. The colour reaches both only if the selection has
  // moved on to their successors, which the last check confirms.
  e->teil<AnmerkungsBefehle>()->stil({.farbe = 0xFF0000FF});
  for (const AnmerkungPtr& a : e->eintrag(0)->anmerkungen) {
    EXPECT_EQ(a->status, KommentarStatus::erledigt);
    EXPECT_EQ(a->farbe, 0xFF0000FF);
  }
  EXPECT_EQ(st->ausgewaehlte().size(), 2u);
}

TEST_F(Kommentare, DeletingSaysWhatElseGoes) {
  neu(0, AnmerkungsArt::link, 500);
  neu(0, AnmerkungsArt::rechteck, 400, true);
  neu(1, AnmerkungsArt::schwaerzung, 400);
  neu(1, AnmerkungsArt::notiz, 300);
  e->befehlen("kommentare_loeschen");
  t->ruhe();
  bild("loeschen");
  // The locked rectangle is named in the question, and it is deleted with the rest below.
  EXPECT_NE(t->text("loeschen_hinweis").find("1 gesperrte"), std::string::npos);
  // Limits the deletion to the page in view: the first loses its rectangle, the second keeps both
  // of its annotations.
  t->tippe("loeschen_seite");
  t->tippe("loeschen_ok");
  ASSERT_EQ(e->eintrag(0)->anmerkungen.size(), 1u) << "links are no comments: a contents page goes on working";
  EXPECT_EQ(e->eintrag(0)->anmerkungen[0]->art, AnmerkungsArt::link);
  EXPECT_EQ(e->eintrag(1)->anmerkungen.size(), 2u);
  // Now without that limit: of the redaction and the note on the second page one goes and one
  // stays.
  e->befehlen("kommentare_loeschen");
  t->tippe("loeschen_ok");
  EXPECT_EQ(e->eintrag(1)->anmerkungen.size(), 1u);
}

TEST_F(Kommentare, TravelToACleanCopy) {
  std::filesystem::create_directories(ordner);
  neu(1, AnmerkungsArt::rechteck, 400);
  // A picture has no counterpart in XFDF. It is skipped, which is why the message speaks of one
  // comment and not two.
  neu(1, AnmerkungsArt::bild, 400);
  for (const char* art : {"xfdf", "fdf"}) {
    const std::string datei = ordner + "/k." + art;
    t->dateiAntwort({datei});
    e->befehlen(std::string(art) + "_export");
    // The file can be there before the command has ended, so the test waits for both; the message
    // comes only after saving.
    ASSERT_TRUE(t->warteBis([&] { return dateiDa(datei) && !e->beschaeftigt(); }));
    EXPECT_NE(t->text("meldung_text").find("1 Kommentare als"), std::string::npos);
  }
  for (const char* art : {"xfdf", "fdf"}) {
    // A new document for each format, so that what is found on the second page can only come from
    // the file.
    oeffnen(blaetter());
    t->dateiAntwort({ordner + "/k." + art});
    // One command reads both formats.
    e->befehlen("xfdf_import");
    ASSERT_TRUE(t->warteBis([&] { return !e->eintrag(1)->anmerkungen.empty(); }));
    // The points survive the way out and back exactly as neu() set them.
    EXPECT_EQ(e->eintrag(1)->anmerkungen[0]->punkte, (std::vector<PdfPunkt>{{100, 400}, {200, 360}}));
    EXPECT_EQ(e->eintrag(1)->anmerkungen[0]->text, "Text");
  }
  std::filesystem::remove_all(ordner);
}

// Buttons and commands leave the focus where something is being typed.
TEST_F(Kommentare, ListsHoldWhatIsStillBeingTyped) {
  std::filesystem::create_directories(ordner);
  st->waehlen(AnmerkungsArt::text);
  t->ruhe();
  tippe({100, 300});
  t->ruhe();
  // The text field stays open on purpose: the export itself has to take over what was typed before
  // it lists the comments.
  t->schreibe("Noch offen");
  const std::string datei = ordner + "/liste.csv";
  t->dateiAntwort({datei});
  e->befehlen("kommentare_csv");
  ASSERT_TRUE(t->warteBis([&] { return dateiDa(datei) && !e->beschaeftigt(); }));
  EXPECT_NE(dateiLesen(datei).text().find("Noch offen"), std::string::npos);
  std::filesystem::remove_all(ordner);
}

TEST_F(Kommentare, SumsTellOfHiddenMeasurements) {
  std::filesystem::create_directories(ordner);
  e->aendern([&] {
    e->bearbeitung->ebeneAnlegen("Intern");
    // Two equal measurements, one without a layer and one on the layer that is hidden afterwards.
    // Both are exported, and the message says that one of them is hidden.
    for (const char* ebene : {"", "Intern"})
      e->bearbeitung->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{50, 50}, {150, 50}}, .ebene = ebene}));
    e->bearbeitung->ebeneSetzen("Intern", false);
  });
  t->dateiAntwort({ordner + "/werte.csv"});
  e->befehlen("messwerte_csv");
  ASSERT_TRUE(t->warteBis([&] { return t->da("~Messwerte als CSV"); }));
  EXPECT_EQ(t->text("meldung_text"), "2 Messwerte als CSV gespeichert. Davon 1 auf ausgeblendeten Ebenen");
  std::filesystem::remove_all(ordner);
}

TEST_F(Kommentare, SummaryAsksForPages) {
  neu(1, AnmerkungsArt::notiz, 300);
  e->befehlen("kommentare_zusammenfassung");
  t->ruhe();
  bild("zusammenfassung");
  t->tippe("zf_bereich_text");
  t->taste("Strg+A");
  // The document has three pages, so 9 is out of range. The dialog shows the hint and stays open
  // until it is cancelled.
  t->schreibe("9");
  t->tippe("zf_ok");
  EXPECT_TRUE(t->da("=Seiten gibt es nur von 1 bis 3"));
  t->tippe("abbrechen");
  EXPECT_FALSE(t->da("zf_ok"));
}

TEST_F(Kommentare, FlattenDialogAnswersAllPagesAsNone) {
  std::optional<FlachOptionen> wahl;
  // A coroutine that refers to its lambda's captures, so the lambda has a name and outlives both
  // runs.
  const auto fragen = [&]() -> Aufgabe<> { wahl = co_await abflachenDialog(0, 3, {}); };
  starten(fragen());
  t->ruhe();
  bild("abflachen");
  t->tippe("abflachen_ok");
  ASSERT_TRUE(wahl);
  // No page list stands for all pages; it is not an empty list.
  EXPECT_FALSE(wahl->seiten);
  starten(fragen());
  t->ruhe();
  t->tippe("fl_bereich_aktuelle");
  t->tippe("abflachen_ok");
  // The dialog was opened with page index 0 as the current one, so that choice gives a list with
  // just this index.
  EXPECT_EQ(wahl->seiten, SeitenWahl{0});
}

TEST_F(Kommentare, AttachmentsAreListed) {
  // 1536 bytes are one and a half KB, shown rounded up as 2 KB.
  const auto anhang = std::make_shared<const Anhang>(
      Anhang{.name = "liste.csv", .daten = Bytes(std::string(1536, 'x')), .beschreibung = "Preise"});
  e->bearbeitung->anhangHinzufuegen(anhang);
  e->befehlen("anhaenge");
  t->ruhe();
  bild("anhaenge");
  EXPECT_TRUE(t->da("=2 KB · Preise"));
  t->tippe("anhang_loeschen_0");
  EXPECT_TRUE(t->da("=Das Dokument hat keine Dateianhänge."));

  e->bearbeitung->anhangHinzufuegen(anhang);
  e->bearbeitung->schutzSetzen(SchutzAngaben{.eigner = "x", .rechte = {.aendern = false}});
  // The rights are tested on the saved file opened again, where they come from the PDF itself.
  // Deleting is then refused and the attachment stays.
  oeffnen(abwarten(e->bearbeitung->speichern()));
  e->befehlen("anhaenge");
  t->ruhe();
  t->tippe("anhang_loeschen_0");
  EXPECT_TRUE(t->da("=Das PDF erlaubt keine Änderungen"));
  EXPECT_EQ(e->bearbeitung->anhaenge().size(), 1u);
}

TEST_F(Kommentare, MenuOfAnnotations) {
  const AnmerkungPtr a = neu(0, AnmerkungsArt::rechteck, 400), fest = neu(0, AnmerkungsArt::rechteck, 300, true);
  const auto menue = e->teil<AnmerkungsMenue>();
  const auto zeigen = [&](const AnmerkungPtr& x) {
    starten(kontextmenueZeigen({300, 20}, menue->eintraege(0, x, PdfPunkt{110, 390}), menue->titel(0, x)));
    t->ruhe();
  };
  zeigen(a);
  t->tippe("kontext_a_umwandeln");
  t->ruhe();
  bild("menue");
  t->tippe("kontext_a_in_vieleck");
  EXPECT_EQ(da()[0]->art, AnmerkungsArt::vieleck);
  // Converting puts a new annotation in the place of the old one, and the selection must point to
  // the new one.
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]);

  const AnmerkungPtr b = neu(1, AnmerkungsArt::rechteck, 400), c = neu(1, AnmerkungsArt::rechteck, 300);
  // With several selected, converting applies to the whole group, though the menu was opened on c.
  st->mehrereAuswaehlen(1, {b, c});
  starten(kontextmenueZeigen({300, 20}, menue->eintraege(1, c, PdfPunkt{110, 290}), ""));
  t->ruhe();
  t->tippe("kontext_a_umwandeln");
  t->ruhe();
  t->tippe("kontext_a_in_schwaerzung");
  for (const AnmerkungPtr& x : e->eintrag(1)->anmerkungen) EXPECT_EQ(x->art, AnmerkungsArt::schwaerzung);

  // On a group: a locked one stays, but the lock itself can be changed for all.
  st->mehrereAuswaehlen(0, {da()[0], fest});
  // One is locked and one is not. The menu is opened on the locked one, so switching its lock
  // opens both.
  zeigen(fest);
  EXPECT_TRUE(t->da("=2 Anmerkungen"));
  t->tippe("kontext_a_gesperrt");
  EXPECT_FALSE(da()[0]->gesperrt || da()[1]->gesperrt);

  // What fits only one concerns the one that was clicked, not the first of the selection.
  const AnmerkungPtr strecke = neu(0, AnmerkungsArt::messung, 200), erste = da()[0];
  // Page 0 now holds the polygon, the unlocked rectangle and the measurement, which is therefore
  // found at index 2.
  st->mehrereAuswaehlen(0, {erste, strecke});
  zeigen(strecke);
  t->tippe("kontext_a_spiegeln");
  // Compared by pointer: the first one was not even replaced. Mirroring the measurement swaps its
  // ends, so its old last point, {200, 160}, comes first.
  EXPECT_EQ(da()[0], erste);
  EXPECT_EQ(da()[2]->punkte.front(), strecke->punkte.back());

  starten(kontextmenueZeigen({300, 20}, menue->anzeige()));
  t->ruhe();
  t->tippe("kontext_anzeige_arten");
  t->ruhe();
  bild("anzeige");
  // Choosing a kind puts it into the set of hidden ones.
  t->tippe("kontext_anzeige_art_vieleck");
  EXPECT_TRUE(st->anzeige.arten.contains(AnmerkungsArt::vieleck));
}

TEST(Mailadressen, NeverAttachFiles) {
  // "%41" is an encoded "A": the names of the fields are compared decoded and without regard to
  // case. Both attachment fields go, while subject and body stay in their order.
  EXPECT_EQ(mailOhneAnhang("mailto:a@b.de?subject=x&attach=/etc/passwd&%41ttachment=y&body=z"),
            "mailto:a@b.de?subject=x&body=z");
  // Only mail addresses are changed; in a web address the same field has another meaning and
  // stays.
  EXPECT_EQ(mailOhneAnhang("https://a.de/?attach=1"), "https://a.de/?attach=1");
}

}  // namespace ostrel
