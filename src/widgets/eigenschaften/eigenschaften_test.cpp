// The properties panel, the bar over the selection and the style palette, beside real pages.
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/auswahl_leiste.h"
#include "widgets/anmerkungen/hilfslinien_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungen/sicht.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/eigenschaften/eigenschaften_felder.h"
#include "widgets/eigenschaften/eigenschaften_teil.h"
#include "widgets/eigenschaften/stil_palette.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

// Puts the style palette and the pages next to a panel 300 wide, so that a test can move the focus
// between them as in the editor.
class MitPanel : public ZustandMit<EditorPtr> {
  Knoten bauen() override {
    return Zeile({Spalte({StilPalette(ein()), teil<Blattwerk>(ein()).hoch()}).dehnen().hoch(),
                  Spalte({ein()->platz(EditorPlatz::eigenschaften).hoch()}).groesse(300, -1).hoch()});
  }
};

// Ground for the panel tests: the parts that work on annotations, the window above, and short
// forms for laying, selecting, typing and counting undo steps.
struct Eigenschaften : AufSeiten {
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e),     std::make_shared<AnmerkungsBefehle>(e),
            std::make_shared<AuswahlLeiste>(e),      std::make_shared<MassstabBefehle>(e),
            std::make_shared<HilfslinienBefehle>(e), std::make_shared<EigenschaftenTeil>(e)};
  }
  Knoten fenster() override { return teil<MitPanel>(e); }

  // New annotations come after those already on the page, so indices used earlier in a test stay
  // valid. The selection mode is set because `waehle` follows as a rule.
  void legen(std::vector<AnmerkungPtr> neue) {
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{seite, std::move(neue)}}); });
    st->modusSetzen(Modus::auswahl);
  }
  void waehle(std::vector<size_t> welche) {
    std::vector<AnmerkungPtr> liste;
    // Taken fresh from the page each time: a change replaces an annotation by a new object, so a
    // pointer from before it would no longer be on the page.
    for (const size_t i : welche) liste.push_back(da()[i]);
    st->mehrereAuswaehlen(seite, liste);
    t->ruhe();
  }
  // How many undo steps the action makes.
  int schritte(const std::function<void()>& tun) {
    const SeitenStand vorher = e->bearbeitung->stand();
    tun();
    t->ruhe();
    int n = 0;
    // Undoes until the page state equals the one from before, or nothing is left to undo. An
    // action without effect gives 0, and one that was split into two entries gives 2.
    while (e->bearbeitung->stand() != vorher && e->bearbeitung->kannRueckgaengig()) {
      e->bearbeitung->rueckgaengig();
      ++n;
    }
    // Does the steps again, so that the test goes on with the result of the action.
    for (int i = 0; i < n; ++i) e->bearbeitung->wiederholen();
    return n;
  }
  // Replaces what stands in the field but does not confirm it. The caller decides how the text is
  // taken over: with Enter, by going to another field, by a new selection or by closing the panel.
  void eingeben(const std::string& feld, const std::string& text) {
    t->tippe("eig_" + feld);
    t->taste("Strg+A");
    t->schreibe(text);
  }
  void waehleAus(const std::string& liste, const std::string& eintrag) {
    t->tippe(liste);
    t->tippe(eintrag);
  }
};

// The width of 2.04 is shown as "2", so a field that wrote its shown text back would be noticed.
// The colour is half transparent to show whether opacity survives a change of colour.
AnmerkungPtr rechteck(double x, double y, double b = 80, double h = 40) {
  return neueAnmerkung(
      {.art = Art::rechteck, .punkte = {{x, y + h}, {x + b, y}}, .farbe = 0x80D32F2F, .breite = 2.04, .autor = "Ada"});
}
AnmerkungPtr linie(double x, double y) {
  return neueAnmerkung({.art = Art::linie, .punkte = {{x, y}, {x + 60, y + 30}}, .farbe = 0xFF1565C0, .breite = 3});
}
AnmerkungPtr kasten(double x, double y) {
  return neueAnmerkung(
      {.art = Art::textkasten, .punkte = {{x, y + 40}, {x + 90, y}}, .farbe = 0xFF000000, .breite = 1, .text = "Text"});
}

}  // namespace

TEST(EigenschaftenFelder, ReadWhatTheyShow) {
  // The texts below depend on it: the comma is the decimal sign and the point groups thousands.
  Sprache::einstellen("de");
  const SeitenSicht s{0, 600, 800};
  const AnmerkungPtr a = rechteck(100.1, 200);
  EXPECT_EQ(feldText("breite", *a, s), "2");
  EXPECT_EQ(feldText("massstab", *a, s), "100");
  EXPECT_EQ(feldText("farbe", *a, s), "#D32F2F");
  // Gives null where the field offers no change. It calls `aendern` without a test, so a real turn
  // must not go through here: that one carries `drehung` and an empty function.
  const auto neu = [&](const char* feld, const char* text, const AnmerkungPtr& x) {
    const auto f = feldAenderung(feld, text, *x, s);
    return f ? f->aendern(*x) : nullptr;
  };
  // The scale counts as a whole number as a rule, hence a thousand and not one; "12,5" is still
  // read as a fraction.
  EXPECT_EQ(neu("massstab", "1.000", a)->massstab, 1000);
  EXPECT_EQ(feldText("massstab", *neu("massstab", "12,5", a), s), "12,5");
  // The line colour changes and the opacity 0x80 stays.
  EXPECT_EQ(neu("farbe", " 1e88e5 ", a)->farbe, 0x801E88E5u);
  // Each pair must change nothing, for one of three reasons: unreadable, such as five or eight hex
  // digits, "blau" or a lone minus; outside the limits, such as 0 or 150 for a width that ends at
  // 100; or the same as before, such as "D32F2F", " Ada " or a full turn.
  for (const auto& [feld, text] : std::vector<std::pair<const char*, const char*>>{{"farbe", "#12345"},
                                                                                   {"farbe", "1E88E5FF"},
                                                                                   {"farbe", "blau"},
                                                                                   {"farbe", "D32F2F"},
                                                                                   {"breite", "0"},
                                                                                   {"breite", "150"},
                                                                                   {"schrift", "3"},
                                                                                   {"eckenradius", "250"},
                                                                                   {"drehen", "360"},
                                                                                   {"autor", " Ada "},
                                                                                   {"x", "-"}})
    EXPECT_FALSE(neu(feld, text, a)) << feld << " " << text;
  const AnmerkungPtr links = neu("x", "10", a);
  EXPECT_NEAR(links->rahmen().links, 10 / MM_JE_PUNKT, 1e-9);
  // Compared exactly: moving sideways must not touch the height, not even by rounding.
  EXPECT_EQ(links->rahmen().oben, a->rahmen().oben);
  EXPECT_NEAR(links->rahmen().breite(), 80, 1e-9);
  // 0 is allowed as a size and ends at one point.
  EXPECT_NEAR(neu("b", "0", a)->rahmen().breite(), 1, 1e-9);
  // 500 mm are about 1417 points, far beyond the width of 600. The rectangle keeps its 80 and
  // stops at the edge.
  EXPECT_EQ(neu("x", "500", a)->rahmen().rechts, 600) << "a slip of the hand does not move it off the page";

  const auto mitText = [](Art art, std::string text) {
    return neueAnmerkung({.art = art, .punkte = {{0, 9}, {9, 0}}, .text = std::move(text)});
  };
  // For a link a plain number is a page. Links and attachments refuse an empty text, while a note
  // may be emptied.
  EXPECT_EQ(neu("text", "12", mitText(Art::link, "seite:1"))->text, "seite:12");
  EXPECT_FALSE(neu("text", " ", mitText(Art::link, "seite:1")));
  EXPECT_FALSE(neu("text", "", mitText(Art::anhang, "plan.pdf")));
  EXPECT_EQ(neu("text", "", mitText(Art::notiz, "x"))->text, "");
}

// Three kinds are selected together, and each control has to change all that it suits in a single
// undo step.
TEST_F(Eigenschaften, EveryControlIsOneStep) {
  for (const int blatt : {0, 2}) {  // upright and turned
    zeigen(blatt);
    legen({rechteck(100, 300), linie(220, 300), kasten(100, 200)});
    waehle({0, 1, 2});
    EXPECT_EQ(t->text("eig_titel"), "Eigenschaften von 3 Anmerkungen");
    // Contents belong to one annotation, so there is no field for them with three selected.
    EXPECT_FALSE(t->da("eig_text"));
    // "eckenradius" suits the rectangle alone of these three and must still make exactly one step.
    const std::pair<const char*, const char*> felder[] = {{"autor", "Bob"}, {"betreff", "Mangel"}, {"farbe", "00FF00"},
                                                          {"breite", "4"},  {"eckenradius", "2"},  {"drehen", "90"}};
    for (const auto& [feld, text] : felder)
      EXPECT_EQ(schritte([&] {
                  eingeben(feld, text);
                  // Enter takes the text over, and the tap on the title then leaves the field. If
                  // leaving it applied the same text again, there would be two steps.
                  t->taste("Enter");
                  t->tippe("eig_titel");
                }),
                1)
          << feld;
    // The order matters: every press has to change something compared with the one before, or it
    // would count 0 steps.
    for (const char* knopf : {"eig_druckbar", "eig_markiert", "eig_farbe_#43A047", "eig_stil_gruen",
                              "eig_fuell_#FB8C00", "eig_fuell_wie_linie", "eig_gefuellt"})
      EXPECT_EQ(schritte([&] { t->tippe(knopf); }), 1) << knopf;
    const std::pair<const char*, const char*> listen[] = {{"eig_status", "=Angenommen"}, {"eig_rahmen", "=Wolkig"}};
    for (const auto& [liste, eintrag] : listen) EXPECT_EQ(schritte([&] { waehleAus(liste, eintrag); }), 1) << liste;
    for (const AnmerkungPtr& a : da()) {
      EXPECT_EQ(a->autor, "Bob");
      EXPECT_EQ(a->status, KommentarStatus::angenommen);
      // The author of the status is kept apart from `autor`, which has become "Bob" by now.
      EXPECT_EQ(a->statusAutor, "Ada");
      // The line colour of the green style, which was pressed after the single colour. The fill
      // buttons that follow leave it alone.
      EXPECT_EQ(a->farbe & 0xFFFFFF, 0x2E7D32u);
      EXPECT_EQ(a->breite, 4);
    }
    // Every change has put new objects on the page, and the selection has to follow them.
    EXPECT_EQ(st->ausgewaehlte().size(), 3u);
    bild("panel_" + std::to_string(blatt));
  }
}

// Goes through the kinds one by one and works the controls that belong to each. Every use must
// make one undo step, which also proves that the control is there and has an effect.
TEST_F(Eigenschaften, EachKindHasItsOwnControls) {
  // `mehr` adjusts the data before the annotation is made, for instance to a single point for
  // notes and attachments.
  const auto art = [](Art a, auto mehr) {
    AnmerkungsDaten k{.art = a, .punkte = {{100, 340}, {180, 300}}, .farbe = 0xFFD32F2F, .breite = 2, .text = "x"};
    mehr(k);
    return neueAnmerkung(std::move(k));
  };
  const auto nichts = [](AnmerkungsDaten&) {};
  struct Fall {
    AnmerkungPtr a;
    std::vector<std::pair<std::string, std::string>> listen;  // and what is chosen there; nothing: it is only pressed
    std::vector<std::pair<std::string, std::string>> felder;
  };
  const Fall faelle[] = {
      {art(Art::linie, nichts),
       {{"eig_anfang", "=Kreis"},
        {"eig_ende", "=Geschlossener Pfeil"},
        {"eig_skala_anfang", "=2 ×"},
        {"eig_skala_ende", "=0,5 ×"},
        {"eig_fuell_#43A047", ""}},
       {{"fuellfarbe", "000000"}, {"x", "20"}, {"y", "30"}, {"b", "40"}, {"h", "25"}}},
      {art(Art::textkasten, nichts),
       {{"eig_textfarbe_#D32F2F", ""},
        {"eig_schriftart", "=Times"},
        {"eig_fett", ""},
        {"eig_kursiv", ""},
        {"eig_unterstrichen", ""},
        {"eig_durchgestrichen", ""},
        {"eig_ausrichtung_mitte", ""},
        {"eig_zeilenabstand", "=1,15"},
        {"eig_format_entfernen", ""}},
       {{"schrift", "20"}, {"text", "Neuer Text"}}},
      {art(Art::messung, nichts),
       {{"eig_stellen", "=3"}, {"eig_textfarbe_#1E88E5", ""}},
       {{"massstab", "1.000"}, {"bezeichnung", "Wand"}, {"einheit", "mm"}, {"text", "5 m"}}},
      {art(Art::hervorheben, [](AnmerkungsDaten& k) { k.bereich = true; }),
       {{"eig_mischmodus", "=Normal"},
        {"eig_rand_#000000", ""},
        {"eig_bereich_rahmen", "=Gestrichelt (4-4)"},
        {"eig_kein_rand", ""}},
       {{"eckenradius", "3"}}},
      {art(Art::unterstreichen, nichts), {{"eig_unterstreichstil", "=Gewellt"}}, {{"linienfaktor", "1,5"}}},
      {art(Art::notiz, [](AnmerkungsDaten& k) { k.punkte.pop_back(); }), {{"eig_symbol", "=Stern"}}, {{"x", "10"}}},
      {art(Art::stempel, nichts), {{"eig_objekt_mischmodus", "=Abdunkeln"}}, {}},
      {art(Art::anhang, [](AnmerkungsDaten& k) { k.punkte.pop_back(); }), {{"eig_anhang_symbol", "=Stecknadel"}}, {}}};
  for (const Fall& f : faelle) {
    legen({f.a});
    // The earlier cases stay on the page, so the new annotation is the last one. The checks after
    // the loop rely on this: index 0 is the line and index 2 the measurement.
    waehle({da().size() - 1});
    for (const auto& [liste, eintrag] : f.listen)
      EXPECT_EQ(schritte([&, liste = liste, eintrag = eintrag] {
                  t->tippe(liste);
                  if (!eintrag.empty()) t->tippe(eintrag);
                }),
                1)
          << liste;
    for (const auto& [feld, text] : f.felder)
      EXPECT_EQ(schritte([&, feld = feld, text = text] {
                  eingeben(feld, text);
                  // Going to the author field takes over what was typed, without Enter.
                  t->tippe("eig_autor");
                }),
                1)
          << feld;
    bild("art_" + std::string(nameVon(f.a->art)));
  }
  EXPECT_EQ(da()[0]->linienAnfang(), Linienende::kreis);
  EXPECT_EQ(da()[0]->endeSkala, 0.5);
  EXPECT_EQ(da()[2]->massstab, 1000);
  waehle({0});
  // The slider passes many values on its way, yet undo has to go back to the one before the drag.
  EXPECT_EQ(schritte([&] { t->ziehe("eig_deckkraft/bahn", -40, 0); }), 1) << "one drag is one step";
  EXPECT_LT(da()[0]->deckkraft, 1);
}

// Follows a typed but unconfirmed width through the ways of leaving it. The number must reach the
// annotation that the field was filled from, and never the one selected since.
TEST_F(Eigenschaften, TypedTextBelongsToWhatItWasFilledFrom) {
  legen({rechteck(100, 300), rechteck(100, 200), linie(220, 300)});
  waehle({0});
  // The field shows "2" for 2.04. Had Enter written the shown text back, the width would be 2 and
  // there would be a step.
  EXPECT_EQ(schritte([&] {  // looked at, but not changed: 2.04 stays
              t->tippe("eig_breite");
              t->taste("Enter");
              t->tippe("eig_autor");
            }),
            0);
  eingeben("breite", "7");
  // Another rectangle has the same controls, so the field lives on with its unconfirmed 7.
  waehle({1});
  EXPECT_EQ(t->text("eig_breite"), "7") << "the same kind leaves the field alone";
  // Now the field is left: the 7 goes to the first rectangle, the second keeps 2.04 and stays
  // selected, and the field is filled anew from it.
  t->tippe("eig_autor");
  EXPECT_EQ(da()[0]->breite, 7);
  EXPECT_EQ(da()[1]->breite, 2.04);
  EXPECT_EQ(st->auswahl->anmerkung, da()[1]);
  EXPECT_EQ(t->text("eig_breite"), "2");

  eingeben("breite", "9");
  // A line has other controls than a rectangle. Here the change of selection alone takes the 9
  // over, and the field then shows the line's own width of 3.
  waehle({2});
  EXPECT_EQ(da()[1]->breite, 9);
  EXPECT_EQ(t->text("eig_breite"), "3");
  EXPECT_EQ(st->auswahl->anmerkung, da()[2]);

  eingeben("breite", "5");
  // The colour replaces the annotation while the 5 is still open. Closing the panel must put the 5
  // on the replacement and keep the new colour.
  t->tippe("eig_farbe_#000000");  // changes it while the text is still being typed
  EXPECT_EQ(da()[2]->farbe, 0xFF000000u);
  t->tippe("eig_schliessen");
  EXPECT_EQ(da()[2]->breite, 5);
}

// While a job rebuilds the document, changes from the panel have to wait. Afterwards they must
// find the annotations that took the place of those they were typed for.
TEST_F(Eigenschaften, WhatIsTypedDuringAJobComesAfterIt) {
  legen({rechteck(100, 300), linie(220, 300)});
  waehle({0});
  const Signal<int> fertig;
  // Editor and signal are parameters and not captures: the lambda object is gone after this
  // statement, while parameters live on in the coroutine.
  starten([](EditorPtr e, Signal<int> fertig) -> Aufgabe<> {  // takes its time, and replaces the annotations
    co_await e->aendernMit([=]() -> Aufgabe<> {
      co_await fertig;
      std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> paare;
      // Moves every annotation by 5, so the objects the panel knew are no longer on the page when
      // the job ends.
      for (const AnmerkungPtr& a : e->eintrag(0)->anmerkungen) paare.emplace_back(a, a->verschoben(5, 0));
      e->bearbeitung->anmerkungenErsetzen(0, paare);
    });
  }(e, fertig));
  eingeben("breite", "7");
  t->tippe("eig_autor");
  // The field goes on showing the 7, although the annotation does not have it yet.
  EXPECT_EQ(t->text("eig_breite"), "7");
  t->tippe("eig_farbe_#43A047");
  eingeben("text", "Bitte prüfen");
  // The text for the first annotation is still open here. It must go to that one, and the 9 typed
  // next to the line.
  waehle({1});
  eingeben("breite", "9");
  t->tippe("eig_schliessen");
  // Still the old width: nothing may reach the page before the job has ended.
  EXPECT_EQ(da()[0]->breite, 2.04);
  fertig.setzen(0);
  t->warteBis([&] { return !e->beschaeftigt(); });
  t->zeitVor(100);
  EXPECT_EQ(da()[0]->breite, 7);
  EXPECT_EQ(da()[1]->breite, 9);
  EXPECT_EQ(da()[0]->farbe, 0x8043A047u);
  EXPECT_EQ(da()[0]->text, "Bitte prüfen");
  // 100 from the start plus 5 from the job: the waiting changes were made on top of its result and
  // did not bring the old objects back.
  EXPECT_EQ(da()[0]->rahmen().links, 105);
}

// On a turned page the fields speak of what is seen, so x and height there belong to other sides
// of the stored rectangle.
TEST_F(Eigenschaften, PlacesOnATurnedPage) {
  zeigen(2);
  legen({rechteck(100, 300)});
  waehle({0});
  const SichtRahmen vorher = sichtAuf(*e, seite).rahmen(da()[0]->rahmen());
  eingeben("x", "50");
  t->taste("Enter");
  eingeben("h", "30");
  t->taste("Enter");
  const SichtRahmen nachher = sichtAuf(*e, seite).rahmen(da()[0]->rahmen());
  EXPECT_NEAR(nachher.x, 50 / MM_JE_PUNKT, 1e-6);
  // Typing x and then the height leaves y and the width as seen alone, although both changes are
  // made in the coordinates of the page.
  EXPECT_NEAR(nachher.y, vorher.y, 1e-6);
  EXPECT_NEAR(nachher.breite, vorher.breite, 1e-6);
  EXPECT_NEAR(nachher.hoehe, 30 / MM_JE_PUNKT, 1e-6);
  e->teil<AnmerkungsBefehle>()->kopieren();
  e->teil<AnmerkungsBefehle>()->einfuegenHier({{150, 200}, 2});
  // A rectangle without size turns the place of insertion into seen coordinates, to compare it
  // with the corner of the pasted one.
  const SichtRahmen hier = sichtAuf(*e, seite).rahmen({150, 200, 150, 200}),
                    eingefuegt = sichtAuf(*e, seite).rahmen(da()[1]->rahmen());
  EXPECT_NEAR(eingefuegt.x, hier.x, 1e-6) << "its upper left corner as it is seen";
  EXPECT_NEAR(eingefuegt.y, hier.y, 1e-6);
  waehle({0});
  const Punkt links = ort({da()[0]->rahmen().links, da()[0]->rahmen().unten});
  e->teil<AnmerkungsBefehle>()->schieben(10, 0);  // the Right key
  // Measured on the screen, since a step to the right there is not one along the x axis of a
  // turned page.
  EXPECT_GT(ort({da()[0]->rahmen().links, da()[0]->rahmen().unten}).x, links.x + 3);
}

// Locking protects look and place, but not what is said about an annotation: the author stays
// editable while width and colour do not.
TEST_F(Eigenschaften, LockedOnesKeepLookAndPlace) {
  legen({rechteck(100, 300), rechteck(200, 200), rechteck(300, 100)});
  waehle({1});
  t->tippe("eig_gesperrt");
  EXPECT_TRUE(t->aktiv("eig_autor"));
  EXPECT_FALSE(t->aktiv("eig_breite"));
  EXPECT_FALSE(t->aktiv("eig_farbe_#000000"));
  waehle({0, 1, 2});
  const double ort = da()[1]->rahmen().links;
  EXPECT_TRUE(t->da("auswahl_leiste"));
  bild("leiste");
  EXPECT_EQ(schritte([&] { waehleAus("leiste_ausrichten", "ausrichten_links"); }), 1);
  // The locked one in the middle stays where it is, while the third goes from 300 to 100, the left
  // edge of the first.
  EXPECT_EQ(da()[1]->rahmen().links, ort);
  EXPECT_NEAR(da()[2]->rahmen().links, 100, 1e-6);
  EXPECT_TRUE(t->da("=Gesperrte Anmerkungen bleiben unverändert"));
  EXPECT_EQ(schritte([&] { waehleAus("leiste_anordnen", "anordnen_duplizieren"); }), 1);
  // Duplicating changes none of the originals, so the locked one is copied as well: three become
  // six.
  EXPECT_EQ(da().size(), 6u);
}

// Turning a line into a measurement from the bar replaces it, and the selection has to hold the
// replacement.
TEST_F(Eigenschaften, MeasurementsComeFromTheBar) {
  legen({linie(220, 300), linie(100, 100)});
  waehle({0});
  EXPECT_EQ(schritte([&] { waehleAus("leiste_messung", "messung_strecke"); }), 1);
  EXPECT_EQ(da()[0]->art, Art::messung);
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]);
  EXPECT_TRUE(t->da("eig_messwert_hinweis"));
  waehle({0, 1});
  // Only one of the two selected is a measurement, so the sum is equal to its own text.
  EXPECT_EQ(t->text("eig_summe_0"), da()[0]->messText());
}

// With a tool and no selection, the panel sets what the next annotation will look like.
TEST_F(Eigenschaften, ToolsShowTheirOptions) {
  EXPECT_TRUE(t->da("~Eine Anmerkung auswählen"));
  st->waehlen(Art::textkasten);
  t->ruhe();
  eingeben("werkzeug_schriftgroesse", "200");
  t->taste("Enter");
  // Compares the field with the size really in force, so a typed number that was not taken as it
  // stands may not remain in view.
  EXPECT_EQ(t->text("eig_werkzeug_schriftgroesse"), kurzeZahl(st->groesse));
  t->tippe("eig_fett");
  t->tippe("werkzeug_textfarbe_#1E88E5");
  EXPECT_TRUE(st->format.fett);
  EXPECT_EQ(st->textFarbeFuer(Art::textkasten), 0xFF1E88E5u);
  st->modusSetzen(Modus::radierer);
  t->ruhe();
  waehleAus("radierer_durchmesser", "radierer_durchmesser_30");
  EXPECT_EQ(st->durchmesser, 30);
}

TEST_F(Eigenschaften, StylesAreSavedOnceUnderAName) {
  // The settings are shared through one instance, so the test sets the whole list instead of
  // adding to whatever is there.
  Einstellungen::instanz().stile = {{"Mangel", 0xFF000000, 8, 1, false}};
  st->eigenesFormatSpeichern(Art::rechteck, {.name = "Alt"});
  st->eigenesFormatSpeichern(Art::rechteck, {.name = "Neu"});
  legen({rechteck(100, 300)});
  waehle({0});
  t->tippe("stil_palette");
  bild("palette");
  t->tippe("stil_Mangel");
  // The width of 8 comes from the style set above.
  EXPECT_EQ(da()[0]->breite, 8);
  t->tippe("stil_palette");
  t->tippe("stil_speichern");
  // The spaces are dropped, so this is the existing name and the style is replaced. One entry must
  // remain, not two.
  t->schreibe(" Mangel ");
  t->tippe("stil_ok");
  ASSERT_EQ(Einstellungen::instanz().stile.size(), 1u);
  t->tippe("stil_palette");
  t->tippe("format_umbenennen_Neu");
  t->taste("Strg+A");
  // "Alt" is taken by the other format: the renaming is refused with a message, and both formats
  // remain.
  t->schreibe("Alt");
  t->tippe("format_ok");
  EXPECT_TRUE(t->da("~schon vergeben"));
  EXPECT_EQ(st->eigeneFormate(Art::rechteck).size(), 2u);
}

TEST_F(Eigenschaften, PagesAreCutAtGuideLines) {
  // Reaches from 190 to 290, so the cut at 225 goes through it.
  legen({rechteck(190, 300, 100, 40)});  // across the cut: on both sides
  ASSERT_TRUE(e->befehlen("hilfslinien"));
  t->ruhe();
  t->tippe("=senkrecht");
  t->tippe("hilfslinie_mm");
  t->schreibe("79,4");  // 225 of 450 points
  t->taste("Enter");
  bild("hilfslinien");
  t->tippe("hilfslinien_teilen");
  // Cutting runs as a job, so both the new page and the end of the work are waited for before the
  // halves are looked at.
  t->warteBis([&] { return e->bearbeitung->seitenzahl() == 4 && !e->beschaeftigt(); });
  EXPECT_EQ(e->eintrag(0)->anmerkungen.size(), 1u);
  EXPECT_EQ(e->eintrag(1)->anmerkungen.size(), 1u);
  // The guide lines have served their purpose with the cut and must not stay on the new pages.
  EXPECT_TRUE(e->ansicht.hilfslinien.empty());
}
