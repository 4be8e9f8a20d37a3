// Forms designed, filled in and exchanged in a real window, and what the saved files hold.
#include <cairo.h>

#include <cmath>
#include <filesystem>

#include "data/export/mail_senden.h"
#include "data/modell/formular/formular_daten.h"
#include "data/modell/formular/formular_rechnen.h"
#include "grund/datei.h"
#include "grund/json.h"
#include "grund/text.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/formular/barcode_dialog.h"
#include "widgets/formular/feld_dialog.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/formular/formular_austausch.h"
#include "widgets/formular/formular_befehle.h"
#include "widgets/formular/formular_erkennung.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/kern/handschrift.h"

namespace ostrel {
namespace {

// What the tests share: a window with the five parts that forms need, a folder for files, and
// short ways to draw fields, use their menus and open what was saved. The names e, t, st and seite
// come from the base.
struct Formulare : AufSeiten {
  // The process id keeps test programs that run side by side out of each other's files. Within one
  // process the path is the same for each test, which is why TearDown removes the folder.
  const std::string ordner = testing::TempDir() + "formulare_" + std::to_string(getpid());

  // The folder is made here, before the parts, so that a test can write into it from its first
  // line on.
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    std::filesystem::create_directories(ordner);
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<FeldEntwurf>(e), std::make_shared<FormularBefehle>(e),
            std::make_shared<FormularErkennung>(e), std::make_shared<FormularAustausch>(e)};
  }
  // The base goes first, then the files. Both hooks are global, and a test's lambda may hold
  // references to its own variables, as the one for mails does with gesendet. Left in place, it
  // would be called after these are gone.
  void TearDown() override {
    AufSeiten::TearDown();
    std::filesystem::remove_all(ordner);
    mailProgramm = nullptr;
    handschriftWaehlen = nullptr;
  }

  // Ask anew after a step that changes fields. Where a field is replaced by a changed copy, a
  // pointer kept from before goes on showing the old values.
  const std::vector<FormFeldPtr>& felder(int index = 0) const { return e->eintrag(index)->felder; }
  // Each name is followed by a space, the last one too, so the expected texts end with one.
  std::string namen(int index = 0) const {
    std::string aus;
    for (const FormFeldPtr& f : felder(index)) aus += f->name + " ";
    return aus;
  }
  void dazu(std::vector<FormFeldPtr> neue, int index = 0) {
    // One call of aendern for the whole list, so that the fields come, and are undone, together.
    e->aendern([&] { e->bearbeitung->felderHinzufuegen({{index, neue}}); });
    t->ruhe();
  }
  // For a look at it in other programs.
  static void zeigbar(const std::string& datei) {
    // Does nothing unless BILDER names a place. Copying without options throws when the file is
    // there already, so the folder has to be emptied before the next run.
    if (const char* ablage = std::getenv("BILDER")) std::filesystem::copy(datei, ablage);
  }
  Bytes gespeichert() const { return abwarten(e->bearbeitung->speichern()); }
  // Goes through the bytes of a saved file. What is expected afterwards was therefore written and
  // read back, and the fields count as fields of the file, for which some rules differ from those
  // for new ones.
  void neuOeffnen() { oeffnen(gespeichert()); }
  void fertig() {
    // ASSERT leaves this method alone and not the test that called it. After a timeout the test
    // goes on, and its own expectations fail as well.
    ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
    t->ruhe();
  }
  void zeichne(FeldTyp typ, PdfPunkt a, PdfPunkt b) {
    // Switched only when another type is set, so that drawing several fields of one type does not
    // put the tool away in between.
    if (st->feldTyp != typ) st->feldWerkzeugUmschalten(typ);
    ziehe(a, b);
    t->ruhe();
  }
  // Chooses in the field's context menu, as its row would.
  void menue(const FormFeldPtr& feld, const std::string& id, const std::string& unter = {}) {
    const PdfPunkt p = feld->rechteck.mitte();
    // The menu is asked for at the middle of the field on the page in seite. A field of another
    // page needs a direct call with its own page, as the test that cuts Betrag5 does.
    const auto alle = e->teil<FeldEntwurf>()->menue(SeitenStelle{seite, {p.x, p.y}});
    ASSERT_TRUE(alle);
    for (const KontextEintrag& k : *alle) {
      // An id that the menu lacks runs nothing and fails nothing here. It shows in what the test
      // expects next.
      if (k.id != id) continue;
      EXPECT_TRUE(k.aktiv) << id;
      // With a sub-entry given, the entry's own action is left out and just the one below it runs.
      if (unter.empty()) k.aktion();
      for (const KontextEintrag& u : k.unter)
        if (u.id == unter) u.aktion();
    }
    t->ruhe();
  }
};

// A button 14 points wide and high that is not chosen yet. Buttons with one name form one choice,
// and wert becomes the answer that this button stands for.
FormFeldPtr knopf(const std::string& name, const std::string& wert, double y) {
  return neuesFeld(
      {.name = name, .typ = FeldTyp::optionsfeld, .rechteck = {40, y, 54, y + 14}, .wert = "Off", .exportwert = wert});
}
// y is the lower edge, as coordinates in a PDF grow upwards. The field is 18 high, so one made
// with y = 500 has its middle at 509, and that is why the tests tap at {100, 509}.
FormFeldPtr textfeld(const std::string& name, double y, const std::string& wert = {}) {
  return neuesFeld({.name = name, .rechteck = {40, y, 200, y + 18}, .wert = wert});
}

}  // namespace

// Entries are chosen by typing how they begin. A list takes just its own entries, while the menu
// with eigeneWorte keeps other words too, also through a saved file.
TEST_F(Formulare, MenusAreTypedInto) {
  dazu({neuesFeld({.name = "Sprache",
                   .typ = FeldTyp::liste,
                   .rechteck = {50, 500, 200, 520},
                   .optionen = {"Deutsch", "Polnisch", "Türkisch"}}),
        neuesFeld({.name = "Frei",
                   .typ = FeldTyp::menue,
                   .rechteck = {50, 450, 200, 470},
                   .optionen = {"eins", "zwei"},
                   .eigeneWorte = true})});
  neuOeffnen();
  ASSERT_TRUE(felder()[1]->eigeneWorte);
  st->modusSetzen(Modus::formular);
  const auto wert = [&](int feld) { return felder()[size_t(feld)]->wert; };
  tippe({100, 510});
  t->schreibe("P");
  // Tab takes the entry that "P" begins and opens the next field in one go. The Escape below
  // closes that one without a value.
  t->taste("Tab");
  EXPECT_EQ(wert(0), "Polnisch");
  EXPECT_TRUE(t->fokus("feld_eingabe")) << "typing goes on in the next field";
  t->taste("Escape");
  tippe({100, 510});
  t->schreibe("T");
  t->taste("Enter");
  EXPECT_EQ(wert(0), "Türkisch");
  tippe({100, 510});
  // None of Deutsch, Polnisch and Türkisch begins with x. Enter therefore leaves the input open,
  // and after Escape the earlier choice still stands.
  t->schreibe("x");
  t->taste("Enter");
  EXPECT_TRUE(t->da("eintrag_text")) << "no entry begins so";
  t->taste("Escape");
  EXPECT_EQ(wert(0), "Türkisch");
  tippe({100, 460});
  t->schreibe("frei getippt");
  t->taste("Enter");
  EXPECT_EQ(wert(1), "frei getippt");
  neuOeffnen();
  EXPECT_EQ(wert(1), "frei getippt");
  st->modusSetzen(Modus::formular);
  tippe({100, 460});
  // The rows are numbered from 0, so option_1 is the second entry, "zwei".
  t->tippe("option_1");
  EXPECT_EQ(wert(1), "zwei");
}

TEST_F(Formulare, EveryKindIsDrawnAndStaysAsItWasInTheFile) {
  using enum FeldTyp;
  // The button of a choice is there twice on purpose: the second one has to join the group of the
  // first under the same name and get the next answer, Option2.
  const FeldTyp arten[] = {text,  kontrollkaestchen, optionsfeld,   optionsfeld, liste,  menue,
                           datum, unterschrift,      schaltflaeche, bild,        barcode};
  double y = 590;
  for (const FeldTyp typ : arten) {
    // Each field is 30 high and the next begins 45 lower, which leaves 15 between them. The eleven
    // fields start at 590 and the last one at 590 - 10 * 45 = 140, still on the page.
    zeichne(typ, {230, y}, {400, y - 30});
    if (typ == text) {
      // A text after = is looked for as it is shown, other names are those of parts of the window.
      // A field that is just being made offers no deleting.
      EXPECT_TRUE(t->da("=Textfeld anlegen"));
      EXPECT_FALSE(t->da("feld_loeschen"));
      // Needs this->, because using enum has brought the field type bild into this scope, where it
      // hides the method of that name.
      this->bild("feld_anlegen");
    }
    t->tippe("feld_ok");
    y -= 45;
  }
  EXPECT_EQ(namen(),
            "Textfeld1 Kontrollkästchen1 Optionsgruppe1 Optionsgruppe1 Liste1 Menü1 Datum1 Unterschrift1 "
            "Schaltfläche1 Bildfeld1 Barcode1 ");
  EXPECT_EQ(felder()[3]->exportwert, "Option2");
  this->bild("alle_felder");

  const std::string datei = ordner + "/f.pdf";
  dateiSicherErsetzen(datei, gespeichert());
  // qpdf has to be installed. It ends with 0 only when it finds neither errors nor warnings in the
  // file.
  EXPECT_EQ(std::system(("qpdf --check " + datei + " > /dev/null").c_str()), 0);
  zeigbar(datei);
  neuOeffnen();
  ASSERT_EQ(felder().size(), std::size(arten));
  // Compares the kinds after reading the file again. Several of them are told apart there by flags
  // or additions alone, so one could come back as another.
  for (size_t i = 0; i < std::size(arten); ++i) EXPECT_EQ(felder()[i]->typ, arten[i]) << felder()[i]->name;
  EXPECT_EQ(felder()[4]->optionen, (std::vector<std::string>{"Option 1", "Option 2"}));
}

TEST_F(Formulare, UntouchedPropertiesKeepTheirExactValues) {
  FeldDaten f{.name = "Ort", .typ = FeldTyp::menue, .rechteck = {40, 500, 200, 518}};
  // Entries that lines of text cannot show as they are: blanks around a letter, an empty one, and
  // one with a line break inside. They have to survive although the dialog lets the user edit the
  // entries as lines.
  f.optionen = {" A ", "", "B\nC", "D"};
  f.rahmenbreite = 1.5;
  dazu({neuesFeld(f), neuesFeld({.name = "Zahl", .rechteck = {40, 450, 200, 468}, .minimum = 1.23456})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  tippe({100, 509});
  t->ruhe();
  t->tippe("feld_optionen");
  t->taste("Strg+Ende");
  // Typed behind the last entry with blanks around it. The new entry is trimmed to "E", while " A
  // ", which nobody touched, keeps its blanks.
  t->schreibe("\n  E  ");
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[0]->optionen, (std::vector<std::string>{" A ", "", "B\nC", "D", "E"}));
  EXPECT_EQ(felder()[0]->rahmenbreite, 1.5);
  tippe({100, 459});
  t->ruhe();
  t->tippe("feld_maximum");
  t->schreibe("1.234,5");
  // Typed the German way, so the point groups thousands and the comma starts the decimals: 1234.5.
  // The smallest value beside it has more digits than most people would type, and must not be
  // rounded by closing the dialog.
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[1]->minimum, 1.23456);
  EXPECT_EQ(felder()[1]->maximum, 1234.5);
  // A percentage is stored as a share and typed as a percentage: 20 becomes 0.2. The minimum of
  // 0.07 must not make that trip, since 0.07 * 100 is 7.000000000000001 in floating point.
  dazu({neuesFeld(
      {.name = "Rabatt", .rechteck = {40, 400, 200, 418}, .formatArt = "prozent", .nachkomma = 0, .minimum = 0.07})});
  tippe({100, 409});
  t->ruhe();
  t->tippe("feld_maximum");
  t->schreibe("20");
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[2]->minimum, 0.07);
  EXPECT_EQ(felder()[2]->maximum, 0.2) << "of the share";
}

TEST_F(Formulare, FieldsOfTheFileGoAsGroupsInOneStep) {
  dazu({knopf("Wahl", "A", 500), knopf("Wahl", "B", 470), textfeld("person.name", 400)});
  dazu({knopf("Wahl", "C", 500)}, 1);
  neuOeffnen();
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Cutting one button of Wahl takes the whole choice, also the button on the second page. One
  // undo has to bring back the three buttons and so four fields in all.
  menue(felder()[0], "ausschneiden");
  EXPECT_EQ(namen(), "person.name ");
  EXPECT_EQ(namen(1), "");
  e->rueckgaengig();
  EXPECT_EQ(felder().size() + felder(1).size(), 4u);
  e->wiederholen();
  // The whole choice is pasted on the page that is shown, so the button of the second page now
  // stands here too, and the three are selected.
  e->geste(Geste::einfuegen);
  EXPECT_EQ(namen(), "person.name Wahl Wahl Wahl ");
  EXPECT_EQ(st->feldAuswahl.size(), 3u);

  const auto umbenannt = [&](const std::string& name) {
    tippe({100, 409});
    t->ruhe();
    t->tippe("feld_name");
    t->taste("Strg+A");
    t->schreibe(name);
    t->tippe("feld_ok");
    return felder()[0]->name;
  };
  // The file holds person and name as parts of a name, joined by a dot. Another first part is
  // refused and so is an empty last one. Only a new last part is taken.
  EXPECT_EQ(umbenannt("kunde.name"), "person.name");
  EXPECT_EQ(umbenannt("person."), "person.name");
  EXPECT_EQ(umbenannt("person.vorname"), "person.vorname");
}

TEST_F(Formulare, FieldsOfTheFileMoveToAnotherPageAsTheyAre) {
  dazu({neuesFeld({.name = "Gehalt", .rechteck = {40, 500, 200, 520}, .nachkomma = 2, .minimum = 10})});
  neuOeffnen();
  // Set after opening, so that a field which came from the file carries a newer value when it is
  // moved. Both the value and the rest of the field must arrive.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Gehalt", "4000,00"}}); });
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Zoomed out until both pages are in the window. fensterPunkt gives an optional that is read
  // without asking, so both points have to be in sight.
  e->betrachter.zoomen(0.3, {}, 0);
  t->ruhe();
  t->zieheVon(*e->betrachter.fensterPunkt({0, {120, 510}}), *e->betrachter.fensterPunkt({1, {120, 300}}));
  t->ruhe();
  neuOeffnen();
  EXPECT_TRUE(felder().empty());
  ASSERT_EQ(felder(1).size(), 1u);
  // Name and shown value are compared as one text, which tells at once which of them was lost.
  EXPECT_EQ(felder(1)[0]->name + gezeigterWert(*felder(1)[0]), "Gehalt4000,00");
  EXPECT_EQ(felder(1)[0]->minimum, 10);
}

TEST_F(Formulare, FieldsOfTheFileTakeNewEntriesCaptionsAndActions) {
  dazu({neuesFeld({.name = "Land", .typ = FeldTyp::liste, .rechteck = {40, 480, 200, 540}, .optionen = {"A", "B"}}),
        neuesFeld({.name = "Los",
                   .typ = FeldTyp::schaltflaeche,
                   .rechteck = {40, 430, 150, 454},
                   .beschriftung = "Los",
                   .aktion = "drucken"}),
        neuesFeld({.name = "Yaz",
                   .typ = FeldTyp::schaltflaeche,
                   .rechteck = {240, 430, 350, 454},
                   .beschriftung = "Yazdır: Şiş",
                   .aktion = "drucken"}),
        neuesFeld({.name = "Kent",
                   .typ = FeldTyp::liste,
                   .rechteck = {240, 480, 400, 540},
                   .wert = "Iğdır",
                   .optionen = {"İzmir", "Iğdır"}}),
        knopf("Wahl", "x", 400), knopf("Wahl", "y", 370)});
  // Turns the first button on before saving. Its answer is renamed below while it is chosen, and
  // it has to stay chosen under the new word.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Wahl", "x"}}); });
  neuOeffnen();
  st->feldWerkzeugUmschalten(FeldTyp::text);
  const auto aendern = [&](PdfPunkt wo, const char* feld, const char* text) {
    tippe(wo);
    t->ruhe();
    t->tippe(feld);
    t->taste("Strg+A");
    t->schreibe(text);
    this->bild(feld);
    t->tippe("feld_ok");
  };
  // A and B become B and a new entry. The old first entry is gone, which is more than adding
  // something at the end.
  aendern({100, 510}, "feld_optionen", "B\nNeuer Eintrag");
  aendern({100, 440}, "feld_beschriftung", "Weiter");
  // Taps the middle of the 14 point button at 40, 400. Its neighbour in the same choice keeps its
  // answer, y.
  aendern({47, 407}, "feld_export", "ja");
  tippe({100, 440});
  t->ruhe();
  t->tippe("feld_aktion");
  // Choosing this action brings up a line for the address. Both are stored in one text, the kind
  // of action before the colon and its target behind it.
  t->tippe("=Webseite öffnen");
  t->tippe("feld_url");
  t->taste("Strg+A");
  t->schreibe("https://example.org");
  t->tippe("feld_ok");
  this->bild("geaenderte_felder");
  const std::string datei = ordner + "/geaendert.pdf";
  dateiSicherErsetzen(datei, gespeichert());
  EXPECT_EQ(std::system(("qpdf --check " + datei + " > /dev/null").c_str()), 0);
  zeigbar(datei);
  neuOeffnen();
  EXPECT_EQ(felder()[0]->optionen, (std::vector<std::string>{"B", "Neuer Eintrag"}));
  EXPECT_EQ(felder()[2]->beschriftung, "Weiter");
  EXPECT_EQ(felder()[2]->aktion, "url:https://example.org");
  EXPECT_EQ(felder()[4]->exportwert, "ja");
  EXPECT_TRUE(felder()[4]->an());
  EXPECT_EQ(felder()[5]->exportwert, "y");
}

// What belongs to one place of a field, or to one button of a choice, is not that of the others.
TEST_F(Formulare, PlacesKeepTheirOwnWhenTheFieldChanges) {
  // The objects listed below are numbered from 6 on: 6 is the choice with its buttons 7 and 8, 9
  // is the text field with its places 10 and 11, and 12 is an empty drawing that both buttons use.
  const std::string platz = "<< /Type /Annot /Subtype /Widget /F 4 ", bild = " /AP << /N << /";
  oeffnen(testPdf({{"", "/MediaBox [0 0 450 610] /Annots [7 0 R 8 0 R 10 0 R 11 0 R]"}},
                  {"<< /FT /Btn /Ff 49152 /T (Zahlung) /V /Off /DV /bar /Kids [7 0 R 8 0 R] >>",
                   platz + "/Parent 6 0 R /Rect [40 500 54 514] /AS /Off" + bild + "bar 12 0 R /Off 12 0 R >> >> >>",
                   platz + "/Parent 6 0 R /Rect [80 500 94 514] /AS /Off" + bild + "karte 12 0 R /Off 12 0 R >> >> >>",
                   "<< /FT /Tx /T (Name) /Kids [10 0 R 11 0 R] >>", platz + "/Parent 9 0 R /Rect [40 400 200 418] >>",
                   platz + "/Parent 9 0 R /Q 2 /Rect [40 300 200 318] >>",
                   strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                  "/AcroForm << /Fields [6 0 R 9 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>"));
  ASSERT_EQ(felder().size(), 4u);
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Taps the second button and the second place of the text field. Being required belongs to the
  // field, so the change has to reach the places that were not tapped.
  for (const PdfPunkt p : {PdfPunkt{87, 507}, PdfPunkt{100, 309}}) {
    tippe(p);
    t->tippe("feld_pflicht");
    t->tippe("feld_ok");
  }
  neuOeffnen();
  for (const FormFeldPtr& f : felder()) EXPECT_TRUE(f->pflicht) << f->name;
  // The preset /bar of the choice shows as the preset of the button that means bar, not of the one
  // for karte. In the same way /Q 2 stands at the second place alone, and must not spread to the
  // first.
  EXPECT_EQ(felder()[0]->standardwert, "bar");
  EXPECT_EQ(felder()[1]->standardwert, "");
  EXPECT_EQ(felder()[2]->ausrichtung, 0);
  EXPECT_EQ(felder()[3]->ausrichtung, 2);
}

TEST_F(Formulare, CopiesStopAtTheEdgeAndAlignmentIsOneStep) {
  // Name lies 50 above the lower edge and its copies go downwards, so the page ends before the
  // five that were asked for are placed.
  dazu({textfeld("Name", 50), textfeld("Ort", 300)});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  menue(felder()[0], "kopien");
  t->taste("Enter");
  EXPECT_EQ(namen(), "Name Ort Name1 Name2 ") << "two of five fit";
  EXPECT_TRUE(t->da("=2 Felder angelegt"));
  const SeitenStand vorher = e->bearbeitung->stand();
  // Makes Ort the second selected field. The menu is opened on Name, and that one gives the edge
  // that Ort is moved to.
  st->feldAuswahlUmschalten(felder()[1]);
  menue(felder()[0], "ausrichten", "ausrichten_oben");
  EXPECT_EQ(felder()[1]->rechteck.oben, felder()[0]->rechteck.oben);
  // Compares pointers. Moving made a new object of the field, and the selection has to hold this
  // one and not the one from before.
  EXPECT_EQ(st->feldAuswahl.front(), felder()[1]);
  e->rueckgaengig();
  EXPECT_EQ(e->bearbeitung->stand(), vorher);
}

// New fields are called "Textfeld1", "Textfeld2" …: what has such a name and stands above the amounts is none of them.
TEST_F(Formulare, AlignedOrBesideACopyFieldsAreNoNewAmounts) {
  // schief is how far the first field stands from the column of the amounts, and nachkomma its
  // number format. It differs from the amounts in the format in the first case, and in the second
  // merely by not being counted.
  struct Fall {
    const char* was;
    double schief;
    std::optional<int> nachkomma;
  };
  for (const Fall& f : {Fall{"a post code", 20, {}}, {"last year's amount, left out", 1, 2}}) {
    oeffnen(testPdf({{"", "/MediaBox [0 0 450 610]"}}));
    const auto betrag = [&](const char* name, double y, std::optional<int> nachkomma) {
      return textfeld(name, y, "7")->kopie([&](FeldDaten& d) { d.nachkomma = nachkomma; });
    };
    dazu({betrag("Textfeld1", 500, f.nachkomma)->verschoben(f.schief, 0), betrag("Textfeld2", 475, 2),
          betrag("Textfeld3", 450, 2), betrag("Summe", 400, 2)->kopie([](FeldDaten& d) {
            d.berechnung = Berechnung{"SUM", {"Textfeld2", "Textfeld3"}};
          })});
    neuOeffnen();
    st->feldWerkzeugUmschalten(FeldTyp::text);
    // The order of selecting differs from the order on the page. The menu is opened on the second
    // field, so the left edge of that one counts.
    for (const size_t i : {1, 2, 0}) st->feldAuswahlUmschalten(felder()[i]);
    menue(felder()[1], "ausrichten", "ausrichten_links");
    EXPECT_EQ(felder()[0]->rechteck.links, felder()[1]->rechteck.links) << f.was;
    // Now the first field stands exactly above the amounts and has a name like theirs. The total
    // must still leave it out, since it is no new field.
    EXPECT_EQ(felder()[3]->berechnung->felder, (std::vector<std::string>{"Textfeld2", "Textfeld3"})) << f.was;
    // The copy of a counted amount is a new one below it and is counted. Its name is that of its
    // model with a number behind it: Textfeld3 gives Textfeld31.
    menue(felder()[2], "duplizieren");
    EXPECT_EQ(felder()[3]->berechnung->felder, (std::vector<std::string>{"Textfeld2", "Textfeld3", "Textfeld31"}))
        << f.was;
  }
}

TEST_F(Formulare, ProtectedDocumentsAreNotRedesigned) {
  dazu({textfeld("Name", 500)});
  // The rights allow filling in but no changes to the document. They hold after opening the saved
  // file again.
  e->bearbeitung->schutzSetzen(
      SchutzAngaben{.eigner = "x", .rechte = {.aendern = false, .kommentieren = false, .ausfuellen = true}});
  neuOeffnen();
  ASSERT_FALSE(e->bearbeitung->rechte().aendern);
  zeichne(FeldTyp::text, {40, 400}, {200, 380});
  EXPECT_FALSE(t->da("feld_ok"));
  EXPECT_TRUE(t->da("=Das PDF erlaubt keine Änderungen"));
  // Selected directly, so that the gesture for deleting has something that it could take away.
  st->feldAuswahlUmschalten(felder()[0]);
  e->geste(Geste::loeschen);
  // The search for fields stops before it begins, as erkennen asks for the right to make changes
  // first. The count below must still be 1.
  e->befehlen("formular_erkennen");
  fertig();
  EXPECT_EQ(felder().size(), 1u);
  const std::string werte = ordner + "/werte.xfdf";
  // Importing values counts as filling in and is allowed here, other than the three tries above.
  dateiSicherErsetzen(werte, Bytes(xfdfSchreiben({{"Name", "Ada"}}, "x.pdf")));
  t->dateiAntwort({werte});
  e->befehlen("formular_importieren");
  EXPECT_TRUE(t->warteBis([&] { return felder()[0]->wert == "Ada"; })) << "but filled in";
}

TEST_F(Formulare, DaysOfAnotherCountrysFormStayTheSameDay) {
  const auto datum = [](const char* name, double y, const char* muster) {
    return neuesFeld({.name = name, .typ = FeldTyp::datum, .rechteck = {40, y, 200, y + 20}, .formatArt = muster});
  };
  // One field of each order of day and month. Both get the same text in each round, so a date must
  // be understood by how it is written and then be shown as each field wants it.
  dazu({datum("hier", 500, "dd.mm.yyyy"), datum("dort", 450, "mm/dd/yyyy")});
  const std::string werte = ordner + "/werte.xfdf";
  const struct {
    const char *fremd, *hier, *dort;
  } faelle[] = {{"01.02.2027", "01.02.2027", "02/01/2027"},
                {"2027-05-06", "06.05.2027", "05/06/2027"},
                {"02/13/2027", "13.02.2027", "02/13/2027"},
                {"05/05/2027", "05.05.2027", "05/05/2027"},
                {"03/04/2027", "03/04/2027", "03/04/2027"}};  // two days: it stays as it was written
  for (const auto& f : faelle) {
    dateiSicherErsetzen(werte, Bytes(xfdfSchreiben({{"hier", f.fremd}, {"dort", f.fremd}}, "x.pdf")));
    t->dateiAntwort({werte});
    e->befehlen("formular_importieren");
    EXPECT_TRUE(t->warteBis([&] { return felder()[0]->wert == f.hier && felder()[1]->wert == f.dort; })) << f.fremd;
  }
}

// "1" ticked a box only in the saved file, and "verheiratet" was gone, though all were said to be there.
TEST_F(Formulare, AnswersOfLastYearsFormAreTakenOrNamed) {
  // The fields are by index: 0 and 1 the buttons ledig and verh, 2 the box that means Ja, and 3
  // the name. Of the three values imported, the answer of the choice fits neither button.
  dazu({knopf("Stand", "ledig", 500), knopf("Stand", "verh", 480),
        neuesFeld({.name = "Kinder",
                   .typ = FeldTyp::kontrollkaestchen,
                   .rechteck = {40, 450, 54, 464},
                   .wert = "Off",
                   .exportwert = "Ja"}),
        textfeld("Name", 400)});
  const std::string werte = ordner + "/werte.xfdf";
  dateiSicherErsetzen(werte,
                      Bytes(xfdfSchreiben({{"Stand", "verheiratet"}, {"Kinder", "1"}, {"Name", "Ada"}}, "alt.pdf")));
  t->dateiAntwort({werte});
  e->befehlen("formular_importieren");
  // The name is waited for because it certainly arrives, so the import is through by then and the
  // other fields can be looked at.
  EXPECT_TRUE(t->warteBis([&] { return felder()[3]->wert == "Ada"; }));
  EXPECT_TRUE(felder()[2]->an());
  EXPECT_EQ(felder()[0]->wert, "Off");
  // A ~ in front looks for a part of a longer text.
  EXPECT_TRUE(t->da("~passt nicht ganz ins Formular: Stand „verheiratet“"));
  EXPECT_TRUE(t->da("~2 von 3"));
  // Now an answer is there before the import. As the new one does not fit, the choice ends without
  // an answer: ledig would be read as belonging to the imported person.
  e->bearbeitung->feldWerteSetzen({{"Stand", "ledig"}, {"Name", ""}});
  t->dateiAntwort({werte});
  e->befehlen("formular_importieren");
  EXPECT_TRUE(t->warteBis([&] { return felder()[3]->wert == "Ada"; }));
  EXPECT_EQ(felder()[0]->wert, "Off") << "so was somebody else";
}

TEST_F(Formulare, ImportedPricesThatTheFormSaysOtherwiseAreNamed) {
  // The price is also the field's preset, so the form itself says 189,00. The same amount with a
  // point is no difference, but 179.00 is and has to be named.
  dazu({neuesFeld({.name = "Preis",
                   .rechteck = {40, 500, 200, 520},
                   .wert = "189,00",
                   .standardwert = "189,00",
                   .nachkomma = 2}),
        textfeld("Name", 450)});
  const std::string werte = ordner + "/werte.xfdf";
  for (const auto& [preis, genannt] : {std::pair{"189.00", false}, {"179.00", true}}) {
    // The text field Name gets the same text as the price and takes anything. It shows that the
    // import has run, whatever became of the price.
    dateiSicherErsetzen(werte, Bytes(xfdfSchreiben({{"Preis", preis}, {"Name", preis}}, "alt.pdf")));
    t->dateiAntwort({werte});
    e->befehlen("formular_importieren");
    EXPECT_TRUE(t->warteBis([&, p = preis] { return felder()[1]->wert == p; }));
    EXPECT_EQ(t->da("~passt nicht ganz ins Formular: Preis „179.00“"), genannt);
  }
}

// Some programs leave out what is empty: the next child got the allergies of the last one.
TEST_F(Formulare, WhatImportedDataLeaveAsItWasIsNamed) {
  dazu({textfeld("Name", 500), textfeld("Allergien", 450), textfeld("Arzt", 400)});
  const std::string werte = ordner + "/werte.xfdf";
  // Imports a set of values and waits for its name to appear. The set must therefore hold a Name,
  // as the result of finden is read without asking.
  const auto einlesen = [&](const FeldWerte& daten) {
    dateiSicherErsetzen(werte, Bytes(xfdfSchreiben(daten, "kind.pdf")));
    t->dateiAntwort({werte});
    e->befehlen("formular_importieren");
    EXPECT_TRUE(t->warteBis([&] { return felder()[0]->wert == *daten.finden("Name"); }));
  };
  einlesen({{"Name", "Ada"}, {"Allergien", "Soja"}});
  EXPECT_FALSE(t->da("~Steht noch von vorher da"));
  // This set lacks Allergien, so Soja of the child before stays in the field and is named. Arzt is
  // missing as well, but it is empty and there is nothing to tell.
  einlesen({{"Name", "Berta"}});
  EXPECT_TRUE(t->da("~Steht noch von vorher da, nicht in diesen Daten: Allergien „Soja“"));
}

// Where the old form had no formats, people wrote "1.250": it became 1,25 €.
TEST_F(Formulare, AmountsOfAFormWithoutFormatsStayThousands) {
  dazu({neuesFeld({.name = "Honorar", .rechteck = {40, 500, 200, 520}, .nachkomma = 2})});
  const std::string werte = ordner + "/werte.xfdf";
  // Read with a decimal point it would be 1,25. Three digits behind the point mean thousands here,
  // and as the text can be read in two ways it is named as well.
  dateiSicherErsetzen(werte, Bytes(xfdfSchreiben({{"Honorar", "1.250"}}, "alt.pdf")));
  t->dateiAntwort({werte});
  e->befehlen("formular_importieren");
  EXPECT_TRUE(t->warteBis([&] { return gezeigterWert(*felder()[0]) == "1250,00"; }));
  EXPECT_TRUE(t->da("~passt nicht ganz ins Formular: Honorar „1.250“"));
}

// Scripts of a form are not run. A total that came with last year's values went out with them, and nobody was told.
TEST_F(Formulare, ImportedTotalsOfScriptsAreNamedWithTheNextEntry) {
  // Written by hand and without a table of objects, so opening it also needs the file's structure
  // to be rebuilt. Einheiten is closed for typing by /Ff 1, and a script computes it as 0.6 times
  // Kuehe.
  oeffnen(Bytes(std::string(R"(%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/DA(/Helv 0 Tf 0 g)>>>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[4 0 R 5 0 R]>> endobj
4 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 4/T(Kuehe)/Rect[40 500 200 520]>> endobj
5 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 4/Ff 1/T(Einheiten)/Rect[40 450 200 470]
/AA<</C<</S/JavaScript/JS(event.value = this.getField\("Kuehe"\).value * 0.6;)>>>>>> endobj
trailer <</Root 1 0 R>>)")));
  const std::string werte = ordner + "/werte.xfdf";
  dateiSicherErsetzen(werte, Bytes(xfdfSchreiben({{"Kuehe", "10"}, {"Einheiten", "6"}}, "alt.pdf")));
  t->dateiAntwort({werte});
  e->befehlen("formular_importieren");
  ASSERT_TRUE(t->warteBis([&] { return felder()[1]->wert == "6"; }));
  t->ruhe();
  // Both values come from one form and fit each other: 10 * 0.6 = 6.
  EXPECT_FALSE(t->da("~rechnet ein Skript")) << "they belong together";
  // The script would now give 12, but the field still shows 6. From this change on the total is
  // old and has to be named.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Kuehe", "20"}}); });
  t->ruhe();
  EXPECT_TRUE(t->da("~rechnet ein Skript des Formulars: Einheiten"));
  st->modusSetzen(Modus::formular);
  // Though the field is closed for typing, it opens here, as the script that would have filled it
  // is not run.
  tippe({100, 460});
  t->taste("Strg+A");
  t->schreibe("12");
  t->taste("Enter");
  EXPECT_EQ(felder()[1]->wert, "12") << "closed, but who else could correct it?";
}

// Scripts and actions that show fields are not run: the question would stay without an answer.
TEST_F(Formulare, FieldsThatAnAnswerAsksForAreOffered) {
  // The same wish in two forms: an action that switches hiding off, and a script that makes the
  // field visible. The doubled backslashes leave \( and \) in the file, which keep the brackets
  // inside the text of the script.
  for (const char* aktion :
       {"/S/Hide/H false/T(Anzahl)", "/S/JavaScript/JS(getField\\('Anzahl'\\).display = display.visible;)"}) {
    oeffnen(Bytes(std::string(R"(%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/DA(/Helv 0 Tf 0 g)>>>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[4 0 R 5 0 R]>> endobj
4 0 obj <</Type/Annot/Subtype/Widget/FT/Btn/F 4/T(Kinder)/Rect[40 500 54 514]/AA<</U<<)") +
                  aktion + R"(>>>>>> endobj
5 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 2/T(Anzahl)/Rect[40 450 200 470]>> endobj
trailer <</Root 1 0 R>>)"));
    meldungenVon(e->bearbeitung.get());
    st->modusSetzen(Modus::formular);
    tippe({47, 507});
    t->ruhe();
    // The field Anzahl starts hidden by /F 2. Ticking the box has to bring up an offer that names
    // it, whichever form the action has.
    ASSERT_TRUE(t->da("~weitere Felder zeigen: Anzahl")) << aktion;
    t->tippe("=Einblenden");
    t->ruhe();
    neuOeffnen();
    // Read back from the saved file, so showing the field was more than a matter of the window.
    EXPECT_EQ(felder()[1]->sichtbarkeit, 0);
    EXPECT_TRUE(felder()[0]->an());
  }
}

// The cells of a table share their corners, and nobody meets them exactly.
TEST_F(Formulare, CellsAreDrawnBesideEachOther) {
  // Misses of up to 1.5 points to either side, taken in turn. Seven of them and two per point make
  // the pattern shift from corner to corner.
  const double daneben[] = {0, 1.5, -1, 0.5, -1.5, 1, -0.5};
  int n = 0;
  // Inside braces x is worked out before y. Which of the two corners in one call of zeichne comes
  // first is open, but each stays within 1.5 points in any case.
  const auto etwa = [&](double x, double y) { return PdfPunkt{x + daneben[n++ % 7], y + daneben[n++ % 7]}; };
  for (int i = 0; i < 12; ++i) {
    const double x = 40 + 60 * (i % 4), y = 500 - 18 * double(i / 4);
    // Each cell is 60 by 18 and starts about where a neighbour ends. Drawing from there must make
    // a new field and not take hold of the one before.
    zeichne(FeldTyp::text, etwa(x, y), etwa(x + 60, y - 18));
    t->taste("Enter");
  }
  ASSERT_EQ(felder().size(), 12u);
  // For i = 5 the cell is in column 1 and row 1: from 100 to 160 and from 464 to 482. The
  // tolerance of 2.1 leaves a little room beyond the misses of 1.5.
  for (int i = 0; i < 12; ++i)
    EXPECT_TRUE(felder()[size_t(i)]->rechteck.ungefaehr(
        {40 + 60.0 * (i % 4), 482 - 18.0 * (i / 4), 100 + 60.0 * (i % 4), 500 - 18.0 * (i / 4)}, 2.1))
        << i;
  const PdfRechteck letztes = felder()[11]->rechteck;
  // Starts one point inside the lower right corner of the last field and goes 30 right and 20
  // down. Here the corner is meant, as this field has just been made, and the field grows by that
  // much.
  ziehe({letztes.rechts - 1, letztes.unten + 1}, {letztes.rechts + 29, letztes.unten - 19});
  EXPECT_TRUE(
      felder()[11]->rechteck.ungefaehr({letztes.links, letztes.unten - 20, letztes.rechts + 30, letztes.oben}, 1))
      << "larger";
}

TEST_F(Formulare, BoxesAreTappedOneBelowTheOther) {
  st->feldWerkzeugUmschalten(FeldTyp::kontrollkaestchen);
  // Taken from the preset and not written as a number, so that the boxes still touch when the
  // preset changes.
  const double hoehe = vorgabeGroesse(FeldTyp::kontrollkaestchen).hoehe;
  for (int i = 0; i < 6; ++i) {
    // Each tap is exactly one box height below the last, on the edge of what is there already. It
    // has to make a new box and not select the one above.
    tippe({60, 500 - hoehe * i});
    t->ruhe();
    t->taste("Enter");
  }
  EXPECT_EQ(felder().size(), 6u);
}

TEST_F(Formulare, NewMenusHoldWhatIsTyped) {
  zeichne(FeldTyp::menue, {40, 400}, {200, 380});
  t->tippe("feld_optionen");
  // A new menu has sample entries, which the first typing replaces. After going to another line of
  // the dialog and back, 5b must be added to 5a and not replace it.
  t->schreibe("5a");
  t->tippe("feld_hinweis");
  t->tippe("feld_optionen");
  t->taste("Strg+Ende");
  t->schreibe("\n5b");
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[0]->optionen, (std::vector<std::string>{"5a", "5b"}));
}

// The total goes on with the price that is read.
TEST_F(Formulare, CountedMenusStandForTheirPrices) {
  zeichne(FeldTyp::menue, {40, 400}, {200, 380});
  const auto eintraege = [&](const char* text) {
    t->tippe("feld_optionen");
    t->taste("Strg+A");
    t->schreibe(text);
    t->tippe("feld_ok");
  };
  // The menu is an ordinary one so far. Its entries get codes when the total below counts it, and
  // these are the prices without currency and with a point: 4.90 and 9.90.
  eintraege("Post 4,90 €\nBote 9,90 €");
  zeichne(FeldTyp::text, {40, 350}, {200, 330});
  t->tippe("feld_rechnen");
  t->tippe("=Summe");
  t->tippe("rechnen_quelle_" + felder()[0]->name);
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[0]->codes, (std::vector<std::string>{"4.90", "9.90"}));
  // Drawing the total has left the tool for text fields on. The one for menus is taken up again to
  // open the menu's dialog.
  st->feldWerkzeugUmschalten(FeldTyp::menue);
  tippe({120, 390});
  t->ruhe();
  // One price has changed and one entry is new. The codes have to be made from the new texts: had
  // 4.90 stayed, the menu would show 5.90 and count something else.
  eintraege("Post 5,90 €\nBote 9,90 €\nSpedition 45 €");
  EXPECT_EQ(felder()[0]->codes, (std::vector<std::string>{"5.90", "9.90", "45"}));
}

TEST_F(Formulare, CalculationsFollowTheirFields) {
  dazu({textfeld("a", 500, "2"), textfeld("b", 450, "3")});
  // Draws a field, chooses how it calculates, and first tries to close the dialog without a
  // source, which is refused. Then the source is tapped, and b as well when it was a.
  const auto rechne = [&](double y, const char* art, const char* quelle) {
    zeichne(FeldTyp::text, {40, y}, {200, y - 20});
    t->tippe("feld_rechnen");
    t->tippe(art);
    t->tippe("feld_ok");
    EXPECT_TRUE(t->da("feld_ok")) << "a total of what?";
    t->tippe(quelle);
    if (quelle == std::string("rechnen_quelle_a")) t->tippe("rechnen_quelle_b");
    bild("berechnen");
    t->tippe("feld_ok");
  };
  // The totals build on each other: Textfeld1 = a + b = 5, Textfeld2 takes Textfeld1 and gives 5,
  // and Textfeld3 takes b and gives 3. With a = 4 the first two have to become 7, in this order.
  rechne(400, "=Summe", "rechnen_quelle_a");
  rechne(350, "=Produkt", "rechnen_quelle_Textfeld1");
  rechne(300, "=Summe", "rechnen_quelle_b");
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"a", "4"}}); });
  EXPECT_EQ(felder()[2]->wert, "7");
  EXPECT_EQ(felder()[3]->wert, "7");
  // The name b is in use by another field. If the sum took it over, it would count b twice, so the
  // sources are checked after the second, free name.
  for (const char* name : {"b", "Anzahl"}) {  // the first one by mistake
    tippe({100, 509});
    t->ruhe();
    t->tippe("feld_name");
    t->taste("Strg+A");
    t->schreibe(name);
    t->taste("Enter");
  }
  EXPECT_EQ(felder()[2]->berechnung->felder, (std::vector<std::string>{"Anzahl", "b"}));
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Anzahl", "4"}}); });
  e->befehlen("formular_rechenfolge");
  t->ruhe();
  bild("rechenfolge");
  // Drags Textfeld1 below the others. It ends behind Textfeld3, but Textfeld2 is moved on behind
  // it, since it needs its result.
  t->ziehe("rechen_Textfeld1", 0, 150);
  t->tippe("rechenfolge_ok");
  EXPECT_EQ(e->bearbeitung->rechenfolge(), (std::vector<std::string>{"Textfeld3", "Textfeld1", "Textfeld2"}))
      << "the second one needs the first";
  // Turns the sum into a product: 4 * 3 = 12. Textfeld2 has to follow at once, without a value
  // being typed.
  tippe({100, 390});
  t->ruhe();
  t->tippe("feld_rechnen");
  t->tippe("=Produkt");
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[2]->wert, "12");
  EXPECT_EQ(felder()[3]->wert, "12") << "it follows what it needs";
}

// The form went out with last year's price, and the new one came only after a reset.
TEST_F(Formulare, ANewPresetShowsWhereNobodyHasFilledIn) {
  dazu({textfeld("Preis", 500), textfeld("Ort", 450, "Halle")});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The first two rounds are for the empty Preis: 189 appears in it, and 199 replaces that, as it
  // is still nothing but the old preset. Ort holds a word of its own, which the preset leaves
  // alone.
  for (const auto& [y, vorgabe] : {std::pair{509, "189"}, {509, "199"}, {459, "Leipzig"}}) {
    tippe({100, double(y)});
    t->ruhe();
    t->tippe("feld_standardwert");
    t->taste("Strg+A");
    t->schreibe(vorgabe);
    t->tippe("feld_ok");
    t->ruhe();
  }
  EXPECT_EQ(felder()[0]->wert, "199");
  EXPECT_EQ(felder()[1]->wert, "Halle");
}

// Also in fields that were found on the page. The next numbers have those of the first, until others are chosen.
TEST_F(Formulare, NumbersHaveTheMarksOfTheWindowsLanguage) {
  dazu({textfeld("price", 500, "2,000"), textfeld("preis", 450, "2.000")});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The same thousand in both spellings: 1,000 in an English window and 1.000 in a German one. The
  // values already in the fields are read the same way when a number format is chosen.
  for (const auto& [sprache, format, vorgabe, y] : {std::tuple{"en", "=Number with 2 decimal places", "1,000", 509},
                                                    {"de", "=Zahl mit 2 Nachkommastellen", "1.000", 459}}) {
    // German comes last on purpose, as the language is set for the whole program and the texts
    // that other tests look for are German.
    Sprache::einstellen(sprache);
    tippe({100, double(y)});
    t->ruhe();
    t->tippe("feld_zahlformat");
    t->tippe(format);
    EXPECT_EQ(t->text("feld_trenner/feld"), "1234.50") << sprache;
    // Only the second field is asked for other marks. Until then it offers those of the first
    // field, although the window is German by now.
    if (y < 500) {
      t->tippe("feld_trenner");
      t->tippe("=1234,50");
    }
    t->tippe("feld_standardwert");
    t->schreibe(vorgabe);
    t->tippe("feld_ok");
  }
  EXPECT_EQ(felder()[0]->standardwert + " " + felder()[0]->wert, "1000.00 2000.00");
  EXPECT_EQ(felder()[1]->standardwert + " " + felder()[1]->wert, "1000,00 2000,00");
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"price", "1234.50"}, {"preis", "1234,50"}}); });
  EXPECT_EQ(gezeigterWert(*felder()[0]), "1234.50");
  EXPECT_EQ(gezeigterWert(*felder()[1]), "1234,50");
  // New marks rewrite what is in the field: the preset 1000,00 becomes 1000.00 and the value
  // 1234,50 becomes 1234.50. The amounts stay the same.
  tippe({100, 459});
  t->ruhe();
  t->tippe("feld_trenner");
  t->tippe("=1,234.50");
  t->tippe("feld_ok");
  EXPECT_EQ(felder()[1]->standardwert + " " + felder()[1]->wert, "1000.00 1234.50");
}

// What the model has besides, such as checks that only the file knows, comes along with the copy of a copy.
TEST_F(Formulare, CopiesKeepTheirModelInItsDocumentOnly) {
  dazu({textfeld("Betrag", 500)});
  const Bytes pdf = gespeichert();
  oeffnen(pdf);
  // Selects one field, runs the gestures on it and gives the model of the last field. After a
  // paste that is the new copy.
  const auto kopiert = [&](size_t nr, std::initializer_list<Geste> gesten) {
    st->feldAuswahlLeeren();
    st->feldAuswahlUmschalten(felder()[nr]);
    for (const Geste geste : gesten) e->teil<FeldEntwurf>()->geste(geste);
    t->ruhe();
    return felder().back()->vorlage;
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  EXPECT_EQ(kopiert(0, {Geste::kopieren, Geste::einfuegen}), "Betrag");
  EXPECT_EQ(kopiert(1, {Geste::ausschneiden, Geste::einfuegen}), "Betrag");
  // Copies without pasting, which leaves the copy of this document in the store for the document
  // opened next.
  EXPECT_EQ(kopiert(1, {Geste::kopieren}), "Betrag");
  oeffnen(pdf);
  // A second field, so that index 1 can be selected below. The field Betrag is in this document
  // too, but it is not the one that was copied from.
  dazu({textfeld("neu", 400)});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  EXPECT_EQ(kopiert(1, {Geste::einfuegen}), "") << "another field has this name here";
}

TEST_F(Formulare, TotalsThatComeAloneNameWhatTheyCountHere) {
  // Menge is counted by a total that is copied without it. Pasted elsewhere, the name would point
  // to whatever field is called so there.
  dazu({textfeld("Menge", 500), textfeld("Summe", 400)->kopie([](FeldDaten& f) {
          f.berechnung = Berechnung{"SUM", {"Menge"}};
        })});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  const auto eingefuegt = [&] {
    e->teil<FeldEntwurf>()->geste(Geste::einfuegen);
    t->ruhe();
    return t->da("~Rechnet hier mit Feldern, die schon da waren: Menge");
  };
  // With the document given as the place of origin, pasting into it is an ordinary copy and
  // nothing is told. Without it the fields count as coming from elsewhere, and the total says what
  // it counts here.
  FeldAblage::instanz().setzen({felder()[1]}, false, e->bearbeitung);
  EXPECT_FALSE(eingefuegt());
  FeldAblage::instanz().setzen({felder()[1]});
  EXPECT_TRUE(eingefuegt());
}

// A line of an order is copied, pasted and dragged to where it belongs.
TEST_F(Formulare, TotalsCountCopiesWhereTheyArePutDown) {
  // One cell, 50 wide and 16 high, with x and y at its lower left. Without sources it is a field
  // to type into, otherwise it calculates from them.
  const auto zelle = [](const char* name, double x, double y, const char* wert, const char* art = "",
                        std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .wert = wert,
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{art, quellen})});
  };
  dazu({zelle("Menge", 40, 500, "2"), zelle("Gesamt", 100, 500, "2", "SUM", {"Menge"}), zelle("Menge1", 40, 480, "3"),
        zelle("Gesamt1", 100, 480, "3", "SUM", {"Menge1"}), zelle("Netto", 100, 400, "5", "SUM", {"Gesamt", "Gesamt1"}),
        zelle("Brutto", 100, 370, "5", "SUM", {"Netto"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  st->feldAuswahlUmschalten(felder()[2]);
  st->feldAuswahlUmschalten(felder()[3]);
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  ASSERT_EQ(felder().size(), 8u);
  // A pasted line lies 12 to the right and 12 below its model, which is no line of the table yet.
  // Netto counts two as before.
  EXPECT_EQ(felder()[4]->berechnung->felder.size(), 2u);
  const PdfPunkt mitte = felder()[6]->rechteck.mitte();
  // Moves the copy from 52, 468 to 40, 460, exactly one line below the second. Here it becomes
  // part of the table.
  ziehe(mitte, mitte + PdfPunkt{-12, -8});
  EXPECT_EQ(felder()[4]->berechnung->felder, (std::vector<std::string>{"Gesamt", "Gesamt1", "Gesamt11"}));
  // The new line has 4, so Netto is 2 + 3 + 4 = 9, and Brutto takes that over.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Menge11", "4"}}); });
  EXPECT_EQ(felder()[5]->wert, "9");
}

// Lines are moved on to make room for another one, and the total of a copied table is dragged a bit.
TEST_F(Formulare, CopiedLinesKeepTheirOwnFieldsWhenTheyMoveOn) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  dazu({zelle("Menge", 40, 500), zelle("Gesamt", 100, 500, {"Menge"}), zelle("Summe", 100, 420, {"Gesamt"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  const auto zaehlt = [&](std::string_view name) { return feld(name)->berechnung->felder; };
  using Namen = std::vector<std::string>;
  const auto waehlen = [&](const Namen& namen) {
    st->feldAuswahlLeeren();
    for (const std::string& name : namen) st->feldAuswahlUmschalten(feld(name));
  };
  const auto kopieren = [&](const Namen& namen) {
    waehlen(namen);
    for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
    t->ruhe();
  };
  // Drags a field so that its lower left corner comes to lie at ecke. Whatever else is selected
  // moves along, and so a pasted line is moved by one of its fields.
  const auto verlegen = [&](std::string_view name, PdfPunkt ecke) {
    const PdfRechteck r = feld(name)->rechteck;
    ziehe(r.mitte(), r.mitte() + ecke - PdfPunkt{r.links, r.unten});
  };
  kopieren({"Menge", "Gesamt"});
  // The lines are 20 apart, so after 500 the next place is 480. At 460 a line is missing in
  // between and Summe waits.
  verlegen("Menge1", {40, 460});
  EXPECT_EQ(zaehlt("Summe"), Namen{"Gesamt"}) << "not yet: a line is missing";
  kopieren({"Menge", "Gesamt"});
  verlegen("Menge2", {40, 480});
  // The second copy closes the gap and both are counted. They stand in the order of the page, so
  // Gesamt2 at 480 comes before Gesamt1 at 460.
  EXPECT_EQ(zaehlt("Summe"), (Namen{"Gesamt", "Gesamt2", "Gesamt1"}));
  e->rueckgaengig();
  EXPECT_EQ(zaehlt("Summe"), Namen{"Gesamt"});
  waehlen({"Menge2", "Gesamt2"});
  verlegen("Menge2", {40, 480});
  EXPECT_EQ(zaehlt("Summe"), (Namen{"Gesamt", "Gesamt2", "Gesamt1"})) << "undone and done again";
  waehlen({"Menge1", "Gesamt1", "Menge2", "Gesamt2"});
  // Both copied lines go down by 20, one onto the place that the other leaves. Each total still
  // has to take the amount from its own line.
  verlegen("Menge1", {40, 440});
  EXPECT_EQ(zaehlt("Gesamt1"), Namen{"Menge1"});
  EXPECT_EQ(zaehlt("Gesamt2"), Namen{"Menge2"});
  // This time the sum is copied too. It counts the one line that came with it, not the three of
  // the table above.
  kopieren({"Menge", "Gesamt", "Summe"});
  verlegen("Menge3", {40, 380});
  EXPECT_EQ(zaehlt("Summe1"), Namen{"Gesamt3"}) << "without the lines that were left behind";
  st->feldAuswahlLeeren();
  verlegen("Summe1", {100, 280});
  EXPECT_EQ(zaehlt("Summe1"), Namen{"Gesamt3"});
}

// Next week the gap is filled, and the lines behind it had come from one that was left out.
TEST_F(Formulare, LinesBeyondAGapAreCountedWhenItIsFilled) {
  const auto zelle = [](const char* name, double x, double y, const char* art = "",
                        std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{art, quellen})});
  };
  dazu({zelle("Menge", 40, 500), zelle("Gesamt", 100, 500, "PRD", {"Menge"}),
        zelle("Netto", 100, 400, "SUM", {"Gesamt"}), zelle("Satz", 40, 384),
        zelle("Steuer", 100, 384, "PRD", {"Netto", "Satz"}), zelle("Brutto", 100, 368, "SUM", {"Netto", "Steuer"})});
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  // Copies a line and puts it down with its upper left corner at the given point. A cell is 16
  // high, so y stays the lower edge, as in zelle.
  const auto kopieren = [&](const std::vector<const char*>& namen, double y) {
    st->feldAuswahlLeeren();
    for (const char* name : namen) st->feldAuswahlUmschalten(feld(name));
    e->teil<FeldEntwurf>()->geste(Geste::kopieren);
    e->teil<FeldEntwurf>()->einfuegen(seite, PdfPunkt{40, y + 16});
    t->ruhe();
  };
  using Namen = std::vector<std::string>;
  meldungenVon(e->bearbeitung.get());
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The first line is at 500 and this one at 460, so the place at 480 is empty. Netto does not
  // count it and an offer says so.
  kopieren({"Menge", "Gesamt"}, 460);
  EXPECT_TRUE(t->da("~Zählt die neuen Felder nicht: Netto"));
  neuOeffnen();
  meldungenVon(e->bearbeitung.get());
  st->feldWerkzeugUmschalten(FeldTyp::text);
  for (const char* name : {"Menge", "Gesamt"}) st->feldAuswahlUmschalten(feld(name));
  // Drags the first line down to 480, where it meets the uncounted one at 460. That must bring the
  // offer again, also after opening the file.
  ziehe({125, 508}, {125, 488});
  EXPECT_TRUE(t->da("~Zählt die neuen Felder nicht: Netto")) << "a counted line comes to one that is not";
  e->rueckgaengig();
  meldungenSchliessen(tr("Mitzählen"));
  kopieren({"Menge1", "Gesamt1"}, 440);
  EXPECT_TRUE(t->da("~Zählt die neuen Felder nicht: Netto"));
  EXPECT_EQ(feld("Netto")->berechnung->felder, Namen{"Gesamt"});
  // Fills the place at 480, after which the lines from 500 to 440 have no gap. Netto takes in the
  // new one and the two that had waited, in the order of the page.
  kopieren({"Menge1", "Gesamt1"}, 480);
  EXPECT_EQ(feld("Netto")->berechnung->felder, (Namen{"Gesamt", "Gesamt12", "Gesamt1", "Gesamt11"}));
  // The copied line goes twice onto the next page, at 500 and 480. One tap on the offer has to
  // take in both, and four lines become six.
  for (const double y : {516, 496}) e->teil<FeldEntwurf>()->einfuegen(1, PdfPunkt{40, y});
  t->ruhe();
  t->tippe("=Mitzählen");
  EXPECT_EQ(feld("Netto")->berechnung->felder.size(), 6u) << "both lines of the next page";
  // Brutto adds a net sum and its tax. These are no lines of a table, so nothing new may be added
  // to it.
  EXPECT_EQ(feld("Brutto")->berechnung->felder, (Namen{"Netto", "Steuer"}));
}

// A cash book. All lines had gone on from the first amount.
TEST_F(Formulare, BalancesGoOnFromTheLineAbove) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // A balance is the one above plus the amount in its own line, and the first goes on from Anfang.
  // A copied line therefore keeps neither source: both have to be replaced.
  dazu({zelle("Anfang", 100, 520), zelle("Betrag", 40, 500), zelle("Saldo", 100, 500, {"Anfang", "Betrag"})});
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  const auto waehlen = [&](const std::vector<const char*>& namen) {
    st->feldAuswahlLeeren();
    for (const char* name : namen) st->feldAuswahlUmschalten(feld(name));
  };
  // Writes each calculation as name<sources, in the order of the fields and not of the lines, so a
  // line that is moved keeps its place in this text.
  const auto davor = [&] {
    std::string aus;
    for (const FormFeldPtr& f : felder())
      if (f->berechnung) aus += f->name + "<" + verbunden(f->berechnung->felder, "+") + " ";
    return aus;
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  waehlen({"Betrag", "Saldo"});
  e->teil<FeldEntwurf>()->geste(Geste::kopieren);
  for (const double y : {496, 476}) e->teil<FeldEntwurf>()->einfuegen(seite, PdfPunkt{40, y});
  EXPECT_EQ(davor(), "Saldo<Anfang+Betrag Saldo1<Saldo+Betrag1 Saldo2<Saldo1+Betrag2 ");
  waehlen({"Betrag1", "Saldo1"});
  // Moves the line at 480 by 40 down, below the one at 460. Saldo2 now follows Saldo directly, and
  // Saldo1 goes on from Saldo2.
  ziehe({65, 488}, {65, 448});
  EXPECT_EQ(davor(), "Saldo<Anfang+Betrag Saldo1<Saldo2+Betrag1 Saldo2<Saldo+Betrag2 ") << "in another order";
  waehlen({"Betrag2", "Saldo2"});
  // Deletes the line in between. Saldo1 has to go on from Saldo, as it would otherwise lose the
  // balance before it.
  e->teil<FeldEntwurf>()->geste(Geste::loeschen);
  EXPECT_EQ(davor(), "Saldo<Anfang+Betrag Saldo1<Saldo+Betrag1 ");
  // The balance is copied first, when its line has no amount yet. It gets its sources when the
  // copy of the amount comes to stand there.
  menue(feld("Saldo1"), "duplizieren");
  menue(feld("Betrag1"), "duplizieren");
  EXPECT_EQ(davor(), "Saldo<Anfang+Betrag Saldo1<Saldo+Betrag1 Saldo11<Saldo1+Betrag11 ") << "one by one";
  for (const char* name : {"Saldo11", "Saldo111", "Betrag11", "Betrag111"}) menue(feld(name), "duplizieren");
  EXPECT_EQ(davor(),
            "Saldo<Anfang+Betrag Saldo1<Saldo+Betrag1 Saldo11<Saldo1+Betrag11 Saldo111<Saldo11+Betrag111 "
            "Saldo1111<Saldo111+Betrag1111 ")
      << "copies of what was empty itself";
  // Leaves a balance without its amount and saves the file. That it waits has to be kept in the
  // file, as the amount is copied after opening it again.
  menue(feld("Saldo1111"), "duplizieren");
  neuOeffnen();  // next week
  st->feldWerkzeugUmschalten(FeldTyp::text);
  menue(feld("Betrag1111"), "duplizieren");
  ASSERT_TRUE(feld("Saldo11111")->berechnung);
  EXPECT_EQ(feld("Saldo11111")->berechnung->felder, (std::vector<std::string>{"Saldo1111", "Betrag11111"}));
}

// On a turned page the fields of a line lie above each other in the file.
TEST_F(Formulare, LinesOfTurnedPagesAreThoseThatOneSees) {
  // Both pages are turned, because the line is first made on one and then pasted on the other.
  e->aendern([&] { e->bearbeitung->drehen({0, 1}, DrehRichtung::rechts); });
  // x and y are as one sees them and are exchanged for the file. The fields of one seen line share
  // their place across the sheet there and follow each other upwards.
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {y, x, y + 16, x + 50},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"PRD", quellen})});
  };
  dazu({zelle("Menge", 40, 60), zelle("Preis", 100, 60), zelle("Gesamt", 160, 60, {"Menge", "Preis"}),
        zelle("Menge1", 40, 90), zelle("Preis1", 100, 90), zelle("Gesamt1", 160, 90, {"Menge1", "Preis1"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  st->feldAuswahlUmschalten(felder()[2]);
  e->teil<FeldEntwurf>()->geste(Geste::kopieren);
  // On a page turned to the right, the lower left corner in the file is the upper left one that is
  // seen. {60, 160} is thus the corner where the total stands in its own line.
  e->teil<FeldEntwurf>()->einfuegen(1, PdfPunkt{60, 160});
  ASSERT_EQ(felder(1).size(), 1u);
  EXPECT_FALSE(felder(1)[0]->berechnung) << "nothing stands there: it had multiplied the first page's";
  dazu({zelle("Menge3", 40, 60), zelle("Preis3", 100, 60)}, 1);
  // Pasted from the same copy at the same place. Now an amount and a price stand in the line, and
  // the total takes these instead of those on the first page.
  e->teil<FeldEntwurf>()->einfuegen(1, PdfPunkt{60, 160});
  ASSERT_TRUE(felder(1).back()->berechnung);
  EXPECT_EQ(felder(1).back()->berechnung->felder, (std::vector<std::string>{"Menge3", "Preis3"}));
}

// Pasted, the copies lie between the lines of the first book, and took their balances with them.
TEST_F(Formulare, ACashBookThatIsCopiedWholeLeavesTheFirstOneAlone) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // Line two goes on from line one: T is S plus B. When both are copied, T1 must take S1 from the
  // copy, although S stands close by as well.
  dazu({zelle("A", 40, 520), zelle("S", 100, 520, {"A"}), zelle("B", 40, 500), zelle("T", 100, 500, {"S", "B"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  for (const FormFeldPtr& f : std::vector<FormFeldPtr>(felder())) st->feldAuswahlUmschalten(f);
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  // The copies lie 12 right of and 12 below their models, so the copy of A has its middle at 77,
  // 516. It is dragged to 40, 430 with the other three, clear of the first book.
  ziehe({77, 516}, {65, 438});
  std::string aus;
  for (const FormFeldPtr& f : felder())
    if (f->berechnung) aus += f->name + "<" + verbunden(f->berechnung->felder, "+") + " ";
  EXPECT_EQ(aus, "S<A T<S+B S1<A1 T1<S1+B1 ");
}

// A field like the last amount, for a deposit that stands elsewhere.
TEST_F(Formulare, CopiesThatLeaveTheirColumnAreCountedNoMore) {
  const auto zelle = [](const char* name, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {100, y, 150, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  dazu({zelle("Betrag", 500), zelle("Betrag1", 480), zelle("Summe", 400, {"Betrag", "Betrag1"})});
  meldungenVon(e->bearbeitung.get());
  const std::vector<std::string> beide{"Betrag", "Betrag1"}, alle{"Betrag", "Betrag1", "Betrag11"};
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The copy is put below Betrag1 and counted at once. By index it is field 3, behind the sum.
  menue(felder()[1], "duplizieren");
  ASSERT_EQ(felder().size(), 4u);
  EXPECT_EQ(felder()[2]->berechnung->felder, alle);
  const auto verlegen = [&](PdfPunkt ziel) { ziehe(felder()[3]->rechteck.mitte(), ziel); };
  // The middle of the column is 125. At 135 the copy is 10 aside and still below the others, at
  // 250 it has clearly left them.
  verlegen({135, 440});
  EXPECT_EQ(felder()[2]->berechnung->felder, alle) << "still below";
  verlegen({250, 440});
  EXPECT_EQ(felder()[2]->berechnung->felder, beide);
  t->ruhe();
  // Being left out is a guess about what the user wants, so the same fields are offered and one
  // tap counts the copy again.
  t->tippe("=Mitzählen");
  EXPECT_EQ(felder()[2]->berechnung->felder, alle);
}

// Stock is moved from one list to the other: no grand total has it twice.
TEST_F(Formulare, LinesAreCountedByTheTableThatTheyWereMovedTo) {
  // Cells without sources hold 1, so a total shows how many lines it counts.
  const auto zelle = [](const char* name, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {100, y, 150, y + 16},
                      .wert = quellen.empty() ? "1" : "",
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // Three lines in A, two in B and two in C on the next page. Ende adds the three totals, and its
  // 7 must stay the same however lines are moved.
  dazu({zelle("a1", 700), zelle("a2", 682), zelle("a3", 664), zelle("A", 620, {"a1", "a2", "a3"}), zelle("b1", 560),
        zelle("b2", 542), zelle("B", 480, {"b1", "b2"}), zelle("Ende", 400, {"A", "B", "C"})});
  dazu({zelle("c1", 500), zelle("c2", 482), zelle("C", 400, {"c1", "c2"})}, 1);
  meldungenVon(e->bearbeitung.get());
  const auto summen = [&] {
    std::string aus;
    for (const auto& [seite, f] : e->bearbeitung->alleFelder())
      if (f->berechnung) aus += f->name + " " + f->wert + " ";
    return aus;
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Cuts the fields and puts them down with the lower edge at y. The places used, 464 below c2 and
  // 524 below b2, are each 18 below the last line there.
  const auto umziehen = [&](std::vector<const char*> namen, int nach, double y) {
    st->feldAuswahlLeeren();
    for (const char* name : namen) st->feldAuswahlUmschalten(*std::ranges::find(felder(), name, &FormFeld::name));
    menue(st->feldAuswahl.front(), "ausschneiden");
    e->teil<FeldEntwurf>()->einfuegen(nach, PdfPunkt{100, y + 16});
    t->ruhe();
  };
  umziehen({"a1"}, 1, 464);
  ASSERT_TRUE(t->da("=Zählt die neuen Felder nicht: C"));
  t->tippe("=Mitzählen");
  // The line has changed from A to C, so A falls to 2 and C rises to 3. Were it counted in both,
  // Ende would show 8.
  EXPECT_EQ(summen(), "A 2 B 2 Ende 7 C 3 ");
  // This time both tables are on one page and the line still lies below A's other lines. A keeps
  // it until the offer of B is taken, and then gives it up.
  umziehen({"a2"}, 0, 524);
  EXPECT_EQ(summen(), "A 2 B 2 Ende 7 C 3 ") << "it may be one table with two totals";
  ASSERT_TRUE(t->da("=Zählt die neuen Felder nicht: B"));
  t->tippe("=Mitzählen");
  EXPECT_EQ(summen(), "A 1 B 3 Ende 7 C 3 ");
}

// Pasted by a key, a line lies beside its place first: when it was put there, the totals of both pages had it.
TEST_F(Formulare, LinesOfAnotherPageLeaveItsTotalWhenTheyArePutInTheirPlace) {
  const auto zelle = [](const char* name, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {100, y, 150, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  dazu({zelle("Betrag1", 500), zelle("Betrag2", 482), zelle("Summe", 400, {"Betrag1", "Betrag2"})});
  dazu({zelle("Betrag3", 500), zelle("Betrag4", 482), zelle("Betrag5", 464),
        zelle("Gesamt", 400, {"Betrag3", "Betrag4", "Betrag5"})},
       1);
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Asked for directly with page 1, because the short way menue uses the page that is shown.
  const auto eintraege = e->teil<FeldEntwurf>()->menue(SeitenStelle{1, {125, 472}});
  ASSERT_TRUE(eintraege);
  for (const KontextEintrag& k : *eintraege)
    if (k.id == "ausschneiden") k.aktion();
  // Without a point the field is put beside its place, as a paste by key does it. It joins the
  // column of this page only by the drag below.
  e->teil<FeldEntwurf>()->einfuegen(0);
  t->ruhe();
  ASSERT_EQ(felder().size(), 4u);
  // Betrag5 comes to lie at 464, one step of 18 below Betrag2. Summe takes it in, and Gesamt on
  // the other page has to let it go.
  ziehe(felder()[3]->rechteck.mitte(), {125, 472});
  using Namen = std::vector<std::string>;
  EXPECT_EQ(felder()[2]->berechnung->felder, (Namen{"Betrag1", "Betrag2", "Betrag5"}));
  EXPECT_EQ(felder(1)[2]->berechnung->felder, (Namen{"Betrag3", "Betrag4"}));
}

// Counted where it was pasted, a copied line is dragged on to the next table.
TEST_F(Formulare, CopiedLinesLeaveTheTotalOfTheFirstTable) {
  const auto zelle = [](const char* name, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {100, y, 150, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  dazu({zelle("a1", 500), zelle("a2", 483), zelle("A", 440, {"a1", "a2"}), zelle("b1", 400), zelle("b2", 383),
        zelle("B", 330, {"b1", "b2"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  menue(felder()[1], "kopieren");
  // The lines are 17 apart. With its top at 482 the copy stands at 466, the next place below a2,
  // and A counts it.
  e->teil<FeldEntwurf>()->einfuegen(0, PdfPunkt{100, 482});
  t->ruhe();
  using Namen = std::vector<std::string>;
  ASSERT_EQ(felder()[2]->berechnung->felder, (Namen{"a1", "a2", "a21"}));
  // Down by 100 to 366, which is the next place below b2. The total of the first table drops the
  // line and the second takes it in.
  ziehe({125, 474}, {125, 374});
  EXPECT_EQ(felder()[2]->berechnung->felder, (Namen{"a1", "a2"}));
  EXPECT_EQ(felder()[5]->berechnung->felder, (Namen{"b1", "b2", "a21"}));
}

// Pasted, the copy lies beside its model first, and still multiplies the first line.
TEST_F(Formulare, CopiedProductsMultiplyTheLineWhereTheyArePutDown) {
  const auto zelle = [](const char* name, double x, double y, const char* wert) {
    return neuesFeld({.name = name, .rechteck = {x, y, x + 50, y + 16}, .wert = wert});
  };
  // Three lines with products that differ: 10, 21 and 36. Satz is 1 and serves all lines. Skonto
  // is 9 and lies right below it, so taking it by mistake would show in the result.
  dazu({zelle("Menge", 40, 500, "2"), zelle("Preis", 100, 500, "5"), zelle("Menge1", 40, 470, "3"),
        zelle("Preis1", 100, 470, "7"), zelle("Menge2", 40, 440, "4"), zelle("Preis2", 100, 440, "9"),
        zelle("Satz", 220, 400, "1"), zelle("Skonto", 220, 384, "9"),
        zelle("Gesamt", 160, 500, "10")->kopie([](FeldDaten& f) {
          f.berechnung = Berechnung{"PRD", {"Menge", "Preis", "Satz"}};
        })});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  st->feldAuswahlUmschalten(felder()[8]);
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  const auto kopie = [&] { return felder().back(); };
  // Drags the copy by its middle. The lines have theirs at 478 and 448, and the targets 476 and
  // 449 are a little off, as a hand would be.
  const auto verlegen = [&](double y, double x = 185) {
    const PdfPunkt mitte = kopie()->rechteck.mitte();
    ziehe(mitte, {x, y});
  };
  verlegen(476);
  EXPECT_EQ(st->feldAuswahl, std::vector<FormFeldPtr>{kopie()});
  EXPECT_EQ(kopie()->wert, "21");
  verlegen(449);
  EXPECT_EQ(kopie()->wert, "36");
  // Undoing the drag has to bring back the sources of the line before along with the place.
  e->rueckgaengig();
  EXPECT_EQ(kopie()->wert, "21");
  verlegen(449);
  EXPECT_EQ(kopie()->wert, "36");
  // No fields stand at this height. The product keeps the line that it had, as it would otherwise
  // be left without sources.
  verlegen(300);
  EXPECT_EQ(kopie()->wert, "36") << "nothing stands there";
  // Beside its model in the first line the sources are Menge and Preis again: 2 * 5 * 1 = 10.
  verlegen(508, 245);
  EXPECT_EQ(kopie()->wert, "10") << "back in the first line, beside its model";
}

// Its total had counted the first line twice.
TEST_F(Formulare, AmountsThatAreCopiedAloneWaitForTheFieldsOfTheirLine) {
  const auto zelle = [](const char* name, double x, double y, const char* art = "",
                        std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{art, quellen})});
  };
  dazu({zelle("Menge", 40, 500), zelle("Preis", 100, 500), zelle("Gesamt", 160, 500, "PRD", {"Menge", "Preis"}),
        zelle("Summe", 160, 400, "SUM", {"Gesamt"})});
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  // The value of the copy, a blank, and the sum. " 10" means that the copy is empty and the sum
  // counts just the first line.
  const auto werte = [&] { return feld("Gesamt1")->wert + " " + feld("Summe")->wert; };
  const auto fuellen = [&](FeldWerte neue) { e->aendern([&] { e->bearbeitung->feldWerteSetzen(neue); }); };
  const auto kopieren = [&](std::string_view name) {
    st->feldAuswahlLeeren();
    st->feldAuswahlUmschalten(feld(name));
    for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
    t->ruhe();
  };
  fuellen({{"Menge", "2"}, {"Preis", "5"}});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The copy stands in a line without an amount or a price. With the sources of its model it would
  // show 10 too, and the sum 20.
  menue(feld("Gesamt"), "duplizieren");
  EXPECT_EQ(werte(), " 10");
  abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern());
  EXPECT_TRUE(t->da("~Rechnet nicht, in der Zeile fehlen Felder dafür: Gesamt1"));
  // The two fields are drawn into the empty line and have names of their own, so the copy has to
  // find them by their place.
  for (const double x : {40, 100}) {  // drawn, not copied
    zeichne(FeldTyp::text, {x, 496}, {x + 50, 480});
    t->tippe("feld_ok");
    t->ruhe();
  }
  // 3 * 7 = 21 in the new line, and with the 10 of the first the sum is 31.
  fuellen({{"Textfeld1", "3"}, {"Textfeld2", "7"}});
  EXPECT_EQ(werte(), "21 31");
  // Four steps: the copy, the two drawn fields and the values. The four fields from the start
  // remain.
  for (int i = 0; i < 4; ++i) e->rueckgaengig();
  EXPECT_EQ(felder().size(), 4u);
  kopieren("Gesamt");
  const PdfPunkt mitte = feld("Gesamt1")->rechteck.mitte();
  ziehe(mitte, {185, 488});
  EXPECT_EQ(werte(), " 10");
  for (const char* name : {"Menge", "Preis"}) {
    kopieren(name);
    const std::string kopie = name + std::string("1");
    ziehe(feld(kopie)->rechteck.mitte(), {feld(name)->rechteck.mitte().x, 488});
    // Looks in between, when the amount is in the line and the price is still missing. The product
    // then takes a field of another line, and saving has to tell that.
    if (name != std::string("Menge")) continue;
    abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern());
    EXPECT_TRUE(t->da("~Rechnet mit einem Feld einer anderen Zeile oder Spalte: Gesamt1"));
  }
  fuellen({{"Menge1", "3"}, {"Preis1", "7"}});
  EXPECT_EQ(werte(), "21 31");
  // Copied once more and saved while it waits. After opening, the copies of Menge1 and Preis1 fall
  // into its line: 2 * 50 = 100, and the sum is 10 + 21 + 100 = 131.
  menue(feld("Gesamt1"), "duplizieren");
  neuOeffnen();  // next week
  st->feldWerkzeugUmschalten(FeldTyp::text);
  for (const char* name : {"Menge1", "Preis1"}) menue(feld(name), "duplizieren");
  neuOeffnen();
  fuellen({{"Menge11", "2"}, {"Preis11", "50"}});
  EXPECT_EQ(feld("Summe")->wert, "131");
}

// The grand total had counted the other column's missing cell twice.
TEST_F(Formulare, TotalsThatAreCopiedAloneCountTheCellsOfTheirColumn) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // Columns of two cells with totals below, and Alle adds the totals. Mi has one cell and no
  // total, and further right there is nothing yet.
  dazu({zelle("Mo", 40, 500), zelle("Mo1", 40, 480), zelle("Di", 100, 500), zelle("Di1", 100, 480),
        zelle("Mi", 160, 500), zelle("SumMo", 40, 440, {"Mo", "Mo1"}), zelle("SumDi", 100, 440, {"Di", "Di1"}),
        zelle("Alle", 300, 440, {"SumMo", "SumDi"})});
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  const auto kopieren = [&](const char* name, PdfPunkt ecke) {
    st->feldAuswahlLeeren();
    st->feldAuswahlUmschalten(feld(name));
    e->teil<FeldEntwurf>()->geste(Geste::kopieren);
    e->teil<FeldEntwurf>()->einfuegen(seite, ecke);
    t->ruhe();
  };
  const auto zaehlt = [&](const char* name) {
    return feld(name)->berechnung ? verbunden(feld(name)->berechnung->felder, "+") : "";
  };
  const auto zeichnen = [&](double x, double y) {
    zeichne(FeldTyp::text, {x, y + 16}, {x + 50, y});
    t->tippe("feld_ok");
    t->ruhe();
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Put below Mi, the copy counts the one cell that this column has. Alle takes the new total in,
  // as it stands beside the others.
  kopieren("SumDi", {160, 456});
  EXPECT_EQ(zaehlt("SumDi1"), "Mi");
  EXPECT_EQ(zaehlt("Alle"), "SumMo+SumDi+SumDi1");
  zeichnen(160, 480);
  EXPECT_EQ(zaehlt("SumDi1"), "Mi+Textfeld1");
  // At 220 there are no cells, so the copy calculates nothing at first. A cell drawn above it
  // becomes its first source.
  kopieren("SumDi", {220, 456});
  EXPECT_EQ(zaehlt("SumDi2"), "") << "no cells yet";
  zeichnen(220, 480);
  EXPECT_EQ(zaehlt("SumDi2"), "Textfeld2");
  neuOeffnen();  // next week
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // Saved and opened in between, the total still takes in a cell that is copied into its column.
  // Those of Di and Mi keep what they had.
  kopieren("Di", {220, 516});
  EXPECT_EQ(zaehlt("SumDi2"), "Textfeld2+Di2");
  EXPECT_EQ(zaehlt("SumDi") + " " + zaehlt("SumDi1"), "Di+Di1 Mi+Textfeld1");
  // A cell of Di is put down below Mo1. The place decides and not where the copy came from, so
  // SumMo counts it.
  kopieren("Di", {40, 476});
  EXPECT_EQ(zaehlt("SumMo") + " " + zaehlt("SumDi"), "Mo+Mo1+Di3 Di+Di1") << "the column where it was put down";
  st->feldAuswahlLeeren();
  // Three cells, where the column of the model has two. The copied total has to go by what stands
  // above it and not by the number of its model's sources.
  for (const double y : {500, 480, 460}) zeichnen(350, y);
  kopieren("SumDi", {350, 456});
  EXPECT_EQ(zaehlt("SumDi3"), "Textfeld3+Textfeld4+Textfeld5") << "a longer column";
  st->feldAuswahlLeeren();
  // Drags that cell from 40 to 100, below Di1. One total loses it and the other gains it in the
  // same step.
  ziehe({65, 468}, {125, 468});
  EXPECT_EQ(zaehlt("SumMo") + " " + zaehlt("SumDi"), "Mo+Mo1 Di+Di1+Di3") << "moved to the next column";
  kopieren("SumMo", {400, 456});
  // The model's column begins at 500, this one at 460. The total still finds its cell.
  zeichnen(400, 460);
  EXPECT_EQ(zaehlt("SumMo1"), "Textfeld6") << "a column that begins in another line";
}

// Pasted, the line lay over the next one, and the total there went on counting it.
TEST_F(Formulare, LinesAreNotCountedWhereTheyArePasted) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  dazu({zelle("Mo", 40, 500), zelle("Di", 100, 500), zelle("Woche", 300, 500, {"Mo", "Di"}), zelle("Mo1", 40, 480),
        zelle("Di1", 100, 480), zelle("Woche1", 300, 480, {"Mo1", "Di1"})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  for (const size_t i : {0, 1, 2}) st->feldAuswahlUmschalten(felder()[i]);
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  // Takes the copied line on to 440, where there is room. Woche1 must not have kept cells that
  // merely passed over its line.
  ziehe({77, 496}, {65, 448});
  ASSERT_EQ(felder().size(), 9u);
  EXPECT_EQ(felder()[5]->berechnung->felder, (std::vector<std::string>{"Mo1", "Di1"}));
  EXPECT_EQ(felder()[8]->berechnung->felder, (std::vector<std::string>{"Mo2", "Di2"}));
  // What is offered there holds for there.
  meldungenVon(e->bearbeitung.get());
  st->feldAuswahlLeeren();
  st->feldAuswahlUmschalten(felder()[1]);
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  EXPECT_TRUE(t->da("~Zählt die neuen Felder nicht: Woche"));
  // The single copy goes to 160, 440, into the copied line. The offer for Woche was about the
  // place where it was pasted and has to go with it.
  ziehe({137, 496}, {185, 448});
  t->ruhe();
  EXPECT_FALSE(t->da("~Zählt die neuen Felder nicht: Woche"));
  EXPECT_EQ(felder()[8]->berechnung->felder, (std::vector<std::string>{"Mo2", "Di2", "Di3"}));
  // Nor do they fill the line of an amount that waits for its fields.
  dazu({zelle("Menge", 40, 380), zelle("Preis", 100, 380), zelle("Gesamt", 300, 380, {"Menge", "Preis"})});
  const auto feld = [&](std::string_view name) { return *std::ranges::find(felder(), name, &FormFeld::name); };
  // The place below is empty, so Gesamt1 waits for an amount and a price. The whole line is then
  // pasted across that place and dragged on, and must not be taken for what is missing.
  menue(feld("Gesamt"), "duplizieren");
  EXPECT_FALSE(feld("Gesamt1")->berechnung);
  st->feldAuswahlLeeren();
  for (const char* name : {"Menge", "Preis", "Gesamt"}) st->feldAuswahlUmschalten(feld(name));
  for (const Geste geste : {Geste::kopieren, Geste::einfuegen}) e->teil<FeldEntwurf>()->geste(geste);
  t->ruhe();
  ziehe({77, 376}, {65, 308});
  EXPECT_FALSE(feld("Gesamt1")->berechnung);
  EXPECT_EQ(feld("Gesamt2")->berechnung->felder, (std::vector<std::string>{"Menge1", "Preis1"}));
}

// Made in other ways than by copies, or last week.
TEST_F(Formulare, TotalsThatDifferFromTheirNeighboursAreNamedWhenTheFormIsSaved) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // Two totals are off: SumDi lacks Di1, and SumMi has Di1 of the column beside it instead of Mi1.
  // SumMo shows what the others should look like.
  dazu({zelle("Mo", 40, 500), zelle("Mo1", 40, 480), zelle("Di", 100, 500), zelle("Di1", 100, 480),
        zelle("Mi", 160, 500), zelle("Mi1", 160, 480), zelle("SumMo", 40, 440, {"Mo", "Mo1"}),
        zelle("SumDi", 100, 440, {"Di"}), zelle("SumMi", 160, 440, {"Mi", "Di1"})});
  meldungenVon(e->bearbeitung.get());
  neuOeffnen();
  meldungenVon(e->bearbeitung.get());
  const auto fremde = [&] { return t->da("~Rechnet mit einem Feld einer anderen Zeile oder Spalte: SumMi"); };
  abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern());
  t->ruhe();
  EXPECT_FALSE(fremde()) << "somebody who only fills it in";
  // Adding a field of whatever kind makes this a document that is being designed. From then on
  // saving compares the totals with their neighbours.
  dazu({textfeld("Name", 560)});
  abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern());
  t->ruhe();
  EXPECT_TRUE(fremde());
  // The offer completes SumDi, which just lacked a cell.
  t->tippe("=Mitzählen");
  EXPECT_EQ(felder()[7]->berechnung->felder, (std::vector<std::string>{"Di", "Di1"}));
}

// The total of its row took the column's cells in, and nobody said that the grand total lacks the column.
TEST_F(Formulare, WhatIsLeftOutIsToldBesideWhatIsCounted) {
  const auto zelle = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // Four cells in a row with a total at the right, but totals below the first two alone. That
  // makes one copied column fit one sum and not the other.
  dazu({zelle("Mo", 40, 500), zelle("Di", 100, 500), zelle("Mi", 160, 500), zelle("Do", 220, 500),
        zelle("SumMo", 40, 440, {"Mo"}), zelle("SumDi", 100, 440, {"Di"}),
        zelle("Woche", 460, 500, {"Mo", "Di", "Mi", "Do"}), zelle("Alle", 460, 440, {"SumMo", "SumDi"})});
  meldungenVon(e->bearbeitung.get());
  st->feldWerkzeugUmschalten(FeldTyp::text);
  for (const size_t i : {1, 5}) st->feldAuswahlUmschalten(felder()[i]);
  e->teil<FeldEntwurf>()->geste(Geste::kopieren);
  // At 280 the cell stands right after Do, so Woche goes on with it. The total below it is
  // separated from SumDi by two empty columns, and Alle merely offers to count it.
  e->teil<FeldEntwurf>()->einfuegen(seite, PdfPunkt{280, 516});
  t->ruhe();
  EXPECT_TRUE(t->da("~Zählt jetzt auch die neuen Felder: Woche"));
  EXPECT_TRUE(t->da("~Zählt die neuen Felder nicht: Alle"));
  t->tippe("=Mitzählen");
  const std::vector<std::string> mit{"SumMo", "SumDi", "SumDi1"};
  EXPECT_EQ(felder()[7]->berechnung->felder, mit);
  // The table goes on on the next page: first with its totals, next week with one more line.
  const auto kopieren = [&](std::initializer_list<const char*> namen, PdfPunkt ecke) {
    st->feldAuswahlLeeren();
    for (const char* name : namen) st->feldAuswahlUmschalten(*std::ranges::find(felder(), name, &FormFeld::name));
    e->teil<FeldEntwurf>()->geste(Geste::kopieren);
    e->teil<FeldEntwurf>()->einfuegen(1, ecke);
    t->ruhe();
  };
  // Five fields go onto the next page and three more are added after opening, eight in all. Each
  // total there has two sources: the weeks Mo and Di of their line, the columns their two lines.
  kopieren({"Mo", "Di", "SumMo", "SumDi", "Woche"}, {40, 516});
  neuOeffnen();
  st->feldWerkzeugUmschalten(FeldTyp::text);
  kopieren({"Mo", "Di", "Woche"}, {40, 496});
  const auto& dort = e->eintrag(1)->felder;
  ASSERT_EQ(dort.size(), 8u);
  for (const FormFeldPtr& f : dort)
    if (f->berechnung) EXPECT_EQ(f->berechnung->felder.size(), 2u) << f->name;
}

// Other programs multiply no "12,90" unless its field is told that it is counted.
TEST_F(Formulare, CopiedProductsCountTypedCommasInOtherPrograms) {
  const auto zelle = [](const char* name, double x, double y) {
    return neuesFeld({.name = name, .rechteck = {x, y, x + 50, y + 16}});
  };
  dazu({zelle("Preis", 40, 500), zelle("Preis1", 40, 480), zelle("Gesamt", 160, 500)->kopie([](FeldDaten& f) {
          f.nachkomma = 2;
          f.trenner = 3;
          f.berechnung = Berechnung{"PRD", {"Preis"}};
        })});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The copy lands in the line of Preis1 and multiplies that. Nothing had counted Preis1 before,
  // so this change has to mark it as a number with a comma.
  menue(felder()[2], "duplizieren");
  ASSERT_EQ(felder().size(), 4u);
  EXPECT_EQ(felder()[3]->berechnung->felder, std::vector<std::string>{"Preis1"});
  EXPECT_TRUE(felder()[1]->kommazahl);
}

TEST_F(Formulare, TotalsGoOnWithoutDeletedFields) {
  const auto rechnet = [](const char* name, double y, const char* art, std::vector<std::string> quellen) {
    return textfeld(name, y)->kopie([&](FeldDaten& f) { f.berechnung = Berechnung{art, std::move(quellen)}; });
  };
  dazu({textfeld("a", 500), textfeld("b", 470), textfeld("Satz", 440), rechnet("Netto", 410, "SUM", {"a", "b"}),
        rechnet("Steuer", 380, "PRD", {"Netto", "Satz"}), rechnet("Brutto", 350, "SUM", {"Netto", "Steuer"})});
  // Netto is 100 + 50 = 150, Steuer 150 * 2 = 300 and Brutto 450. From here on fields are taken
  // away.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"a", "100"}, {"b", "50"}, {"Satz", "2"}}); });
  const auto werte = [&] {
    std::string aus;
    for (const FormFeldPtr& f : felder()) aus += f->name + "=" + f->wert + " ";
    return aus;
  };
  st->feldWerkzeugUmschalten(FeldTyp::text);
  menue(felder()[1], "ausschneiden");
  EXPECT_EQ(felder()[2]->berechnung->felder.size(), 2u) << "it may come back";
  // Saving settles it: b is struck from the sources. Netto is 100, and the totals that follow from
  // it become 200 and 300.
  abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern());
  EXPECT_EQ(werte(), "a=100 Satz=2 Netto=100 Steuer=200 Brutto=300 ");
  EXPECT_EQ(felder()[2]->berechnung->felder, std::vector<std::string>{"a"});
  menue(felder()[1], "loeschen");
  // A product without one of its factors would show a wrong amount, so Steuer is emptied and
  // calculates no more. Brutto goes on with Netto alone.
  EXPECT_EQ(werte(), "a=100 Netto=100 Steuer= Brutto=100 ");
  EXPECT_FALSE(felder()[2]->berechnung);
  // One undo has to bring back the field, the calculation of Steuer and the values.
  e->bearbeitung->rueckgaengig();
  EXPECT_EQ(werte(), "a=100 Satz=2 Netto=100 Steuer=200 Brutto=300 ");
}

TEST_F(Formulare, SumsSayWhatTheyLeaveOut) {
  dazu({textfeld("Stunden", 500, "8"), neuesFeld({.name = "Summe",
                                                  .rechteck = {40, 400, 200, 418},
                                                  .wert = "8",
                                                  .berechnung = Berechnung{"SUM", {"Stunden"}}})});
  // 7:45 is a time and no number. The sum leaves it out, and the message names the field and what
  // was typed there.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Stunden", "7:45"}}); });
  EXPECT_TRUE(t->da("=Keine Zahl, deshalb nicht mitgerechnet: Stunden „7:45“"));
}

TEST_F(Formulare, TotalsAreOfferedTheLinesOfCopiedPages) {
  dazu({neuesFeld(
      {.name = "Summe", .rechteck = {40, 400, 200, 418}, .wert = "2", .berechnung = Berechnung{"SUM", {"b"}}})});
  dazu({textfeld("b", 500, "2")}, 1);
  neuOeffnen();
  meldungenVon(e->bearbeitung.get());
  // Takes the second page out as a document of its own and inserts it again, so its field b is
  // there twice and the new one needs another name.
  const Bytes zweite = abwarten(e->bearbeitung->extrahieren({1}));
  abwarten(e->aendernMit([&] { return e->bearbeitung->einfuegen(zweite, "Blatt.pdf"); }));
  t->ruhe();
  ASSERT_TRUE(t->da("=Zählt die neuen Felder nicht: Summe"));
  t->tippe("=Mitzählen");
  // Both lines hold 2, so taking the offer makes the sum 4.
  EXPECT_EQ(felder()[0]->wert, "4");
}

// Somebody takes the second sheet of an order away.
TEST_F(Formulare, TotalsGoOnWithoutDeletedPages) {
  dazu({neuesFeld({.name = "Summe",
                   .rechteck = {40, 400, 200, 418},
                   .wert = "3",
                   .berechnung = Berechnung{"SUM", {"a", "b"}}}),
        textfeld("a", 500, "1")});
  dazu({textfeld("b", 500, "2")}, 1);
  e->aendern([&] { e->bearbeitung->loeschen({1}); });
  EXPECT_EQ(felder()[0]->wert, "1");
  // The value is worked out anew at once, but the name b stays among the sources until saving, so
  // that undoing the deletion would find it there.
  EXPECT_EQ(felder()[0]->berechnung->felder.size(), 2u) << "the page may come back";
  EXPECT_TRUE(t->da("=Ohne die gelöschten Felder neu berechnet: Summe"));
  EXPECT_TRUE(abwarten(e->teil<FeldEntwurf>()->vorDemSpeichern()));
  EXPECT_EQ(felder()[0]->berechnung->felder, std::vector<std::string>{"a"});
}

// ---------------------------------------------------------------- filling in

TEST_F(Formulare, BarcodesNameTheFieldThatDoesNotFit) {
  const FormFeldPtr code =
      neuesFeld({.name = "Code", .typ = FeldTyp::barcode, .rechteck = {300, 400, 390, 490}, .beschriftung = "code128"});
  // Code 128 holds Koeln, so saving is allowed to go on. With Köln the content no longer fits, and
  // the obstacle has to name the field that causes it.
  dazu({textfeld("Ort", 500, "Koeln"), code});
  EXPECT_TRUE(abwarten(e->teil<FormularBefehle>()->vorDemSpeichern()));
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Ort", "Köln"}}); });
  EXPECT_NE(barcodeHindernis(felder(), *code).find("„Ort“"), std::string::npos);
  st->modusSetzen(Modus::formular);
  tippe({345, 445});
  t->ruhe();
  t->tippe("barcode_ok");
  // The dialog stays open while the chosen kind cannot hold the values. QR can, and with it the
  // dialog closes.
  EXPECT_TRUE(t->da("barcode_ok")) << "refused";
  bild("barcode");
  t->tippe("=QR");
  t->tippe("barcode_ok");
  EXPECT_EQ(felder()[1]->beschriftung, "qr");
}

TEST_F(Formulare, TheButtonThatIsClickedIsOnWhateverItIsWorth) {
  std::vector<FormFeldPtr> knoepfe;
  // The first two buttons are both worth 0, so the value alone cannot say which of them was
  // clicked. What differs is zustand: /0, /1 and /2.
  for (int i = 0; i < 3; ++i)
    knoepfe.push_back(neuesFeld({.name = "Frage",
                                 .typ = FeldTyp::optionsfeld,
                                 .rechteck = {40, 400.0 - 30 * i, 56, 416.0 - 30 * i},
                                 .wert = "Off",
                                 .exportwert = i == 2 ? "2" : "0",
                                 .zustand = "/" + std::to_string(i)}));
  dazu(knoepfe);
  st->modusSetzen(Modus::hand);
  for (size_t i = 0; i < 3; ++i) {
    tippe({48, 408.0 - 30 * double(i)});
    t->ruhe();
    // After each click exactly the clicked button is on, also when its twin has the same value.
    for (size_t k = 0; k < 3; ++k) EXPECT_EQ(felder()[k]->an(), k == i) << i << k;
  }
}

// A week later the question gets another answer, worth as much as one that it has.
TEST_F(Formulare, NewButtonsJoinAChoiceOfTheFile) {
  for (const char* wert : {"Rot", "0"}) {
    SCOPED_TRACE(wert);
    std::vector<FormFeldPtr> knoepfe;
    for (int i = 0; i < 2; ++i)
      knoepfe.push_back(neuesFeld({.name = std::string("Frage") + wert,
                                   .typ = FeldTyp::optionsfeld,
                                   .rechteck = {40, 400.0 - 30 * i, 56, 416.0 - 30 * i},
                                   .wert = "Off",
                                   .exportwert = i == 0 ? wert : "Blau"}));
    // Removes the fields of the round before and adds the new choice in one change. Each round has
    // a name of its own as well.
    e->aendern([&] {
      e->bearbeitung->felderEntfernen(felder());
      e->bearbeitung->felderHinzufuegen({{0, knoepfe}});
    });
    neuOeffnen();
    st->feldWerkzeugUmschalten(FeldTyp::optionsfeld);
    tippe({40, 340});
    t->ruhe();
    // The name is typed right away, as the dialog opens with its line ready. An existing name
    // makes the new button join that choice.
    t->schreibe(std::string("Frage") + wert);
    t->tippe("feld_export");
    t->taste("Strg+A");
    t->schreibe(wert);
    t->tippe("feld_ok");
    st->modusSetzen(Modus::hand);
    const auto an = [&] {
      std::string aus;
      for (const FormFeldPtr& f : felder())
        if (f->name == std::string("Frage") + wert) aus += f->exportwert + (f->an() ? "x " : " ");
      return aus;
    };
    const std::string w = wert;
    // Taps near the upper left corner of the new button. It is worth as much as the first one, yet
    // just the new one may be on, before and after saving.
    tippe({45, 335});
    t->ruhe();
    EXPECT_EQ(an(), w + " Blau " + w + "x ");
    neuOeffnen();
    EXPECT_EQ(an(), w + " Blau " + w + "x ");
    tippe({48, 408});
    t->ruhe();
    EXPECT_EQ(an(), w + "x Blau " + w + " ");
  }
}

// What was offered belongs to a choice of its own, and is taken in this one: two answers would read alike.
TEST_F(Formulare, ButtonsGivenToAChoiceKeepTheirAnswersApart) {
  e->aendern([&] {
    e->bearbeitung->felderEntfernen(felder());
    e->bearbeitung->felderHinzufuegen({{0,
                                        {neuesFeld({.name = "Frage",
                                                    .typ = FeldTyp::optionsfeld,
                                                    .rechteck = {40, 400, 54, 414},
                                                    .wert = "Off",
                                                    .exportwert = "Option1"})}}});
  });
  double y = 340;
  // Two ways into the same choice: the name is given while the button is made, or the button first
  // starts a choice of its own and is renamed.
  for (const bool spaeter : {false, true}) {  // named at once, and afterwards
    neuOeffnen();
    st->feldWerkzeugUmschalten(FeldTyp::optionsfeld);
    tippe({40, y});
    t->ruhe();
    t->schreibe(spaeter ? "Andere" : "Frage");
    t->tippe("feld_ok");
    if (spaeter) {
      tippe({47, y - 7});
      t->ruhe();
      t->tippe("feld_name");
      t->taste("Strg+A");
      t->schreibe("Frage");
      t->tippe("feld_ok");
    }
    y -= 40;
  }
  neuOeffnen();
  std::string werte;
  for (const FormFeldPtr& f : felder()) werte += f->name + " " + f->exportwert + ", ";
  // Option1 is taken, so the buttons that join have to get the next free answers, although Option1
  // was right for a choice of their own.
  EXPECT_EQ(werte, "Frage Option1, Frage Option2, Frage Option3, ");
}

TEST_F(Formulare, NoNewNameIsAPartOfAnother) {
  dazu({textfeld("Std", 500)});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  tippe({40, 340});
  t->ruhe();
  const auto nennen = [&](const char* name) {
    t->tippe("feld_name");
    t->taste("Strg+A");
    t->schreibe(name);
    t->tippe("feld_ok");
    t->ruhe();
  };
  // The dot divides names into parts, so this would make Std, which is a field, the parent of
  // another field. The dialog stays open and asks again.
  nennen("Std. Meister");
  EXPECT_TRUE(t->da("feld_ok"));  // asks again
  nennen("Meister");
  tippe({60, 330});
  t->ruhe();
  // The same by renaming a field that is there already. It has to keep the name Meister.
  nennen("Std.2");
  EXPECT_EQ(std::ranges::count(felder(), "Meister", &FormFeld::name), 1);
}

TEST_F(Formulare, MenusAndDatesAreChosenWithTheArrowKeys) {
  dazu({neuesFeld({.name = "Land",
                   .typ = FeldTyp::menue,
                   .rechteck = {40, 400, 160, 420},
                   .wert = "B",
                   .optionen = {"A", "B", "C"}}),
        neuesFeld({.name = "Tag", .typ = FeldTyp::datum, .rechteck = {200, 400, 380, 420}, .wert = "10.03.2025"})});
  st->modusSetzen(Modus::hand);
  const auto waehle = [&](PdfPunkt wo, std::initializer_list<const char*> tasten) {
    tippe(wo);
    t->ruhe();
    for (const char* taste : tasten) t->taste(taste);
    t->ruhe();
  };
  // The arrows start from the current entry: from B one down is C, and from C two up is A.
  waehle({100, 410}, {"Unten", "Enter"});
  EXPECT_EQ(felder()[0]->wert, "C");
  waehle({100, 410}, {"Hoch", "Hoch", "Enter"});
  EXPECT_EQ(felder()[0]->wert, "A");
  // Down goes a week on and right a day: from the 10th to the 17th and then the 18th.
  waehle({290, 410}, {"Unten", "Rechts", "Enter"});
  EXPECT_EQ(felder()[1]->wert, "18.03.2025");
  waehle({290, 410}, {});
  t->tippe("leeren");
  EXPECT_EQ(felder()[1]->wert, "");
  dazu({neuesFeld({.name = "Date",
                   .typ = FeldTyp::datum,
                   .rechteck = {200, 300, 380, 320},
                   .wert = "03/31/2025",
                   .formatArt = "mm/dd/yyyy"})});
  // The date is read and written in the order of its own field, month first: one day before 03/31
  // is 03/30.
  waehle({290, 310}, {"Links", "Enter"});
  EXPECT_EQ(felder()[2]->wert, "03/30/2025") << "as its file wants it";
}

TEST_F(Formulare, TheHandFillsInPicturesAndSignatures) {
  dazu({neuesFeld({.name = "Bild", .typ = FeldTyp::bild, .rechteck = {40, 400, 160, 490}}),
        neuesFeld({.name = "U", .typ = FeldTyp::unterschrift, .rechteck = {200, 400, 380, 440}})});
  // Takes the place of the dialog in which one signs. The ratio says that the signature is twice
  // as wide as it is high.
  handschriftWaehlen = []() -> Aufgabe<std::optional<Unterschrift>> {
    co_return Unterschrift{.striche = {{{0, 0}, {1, 1}}}, .verhaeltnis = 2};
  };
  st->modusSetzen(Modus::hand);
  // Prepares the answer to the file dialog that the tap on the picture field will open. There is
  // no such file, so reading it fails.
  t->dateiAntwort({ordner + "/fehlt.png"});
  tippe({100, 450});
  ASSERT_TRUE(t->warteBis([&] { return t->da("~Fehler: "); })) << "a picture that cannot be read is told";
  bild("bild_fehlt");
  tippe({290, 420});
  ASSERT_TRUE(t->warteBis([&] { return da().size() == 1; }));
  t->ruhe();
  // The field is signed by now. A second tap has to select the signature and not put another one
  // on top.
  tippe({290, 420});
  t->ruhe();
  EXPECT_EQ(da().size(), 1u);
  EXPECT_TRUE(st->auswahl) << "a signature that is there is selected";
}

TEST_F(Formulare, SignaturesLieInTheirField) {
  dazu({neuesFeld({.name = "U", .typ = FeldTyp::unterschrift, .rechteck = {100, 300, 280, 340}})}, 2);
  handschriftWaehlen = []() -> Aufgabe<std::optional<Unterschrift>> {
    co_return Unterschrift{.striche = {{{0, 0}, {1, 1}}}, .verhaeltnis = 2};
  };
  zeigen(2);
  st->modusSetzen(Modus::formular);
  tippe({190, 320});
  ASSERT_TRUE(t->warteBis([&] { return da().size() == 1; }));
  const PdfRechteck r = PdfRechteck::ausPunkten(da()[0]->punkte);
  // The field is 180 by 40 and the signature twice as wide as high. Turned, its width runs along
  // the 40, and with one point left free on each side that gives 38. Its height is then 19.
  EXPECT_NEAR(r.hoehe(), 38, 0.01) << "on a turned page its width runs along the field's height";
  EXPECT_NEAR(r.breite(), 19, 0.01);
  EXPECT_NEAR(r.mitte().x, 190, 0.01);
}

// ---------------------------------------------------------------- exchange

TEST_F(Formulare, ValuesLeaveWithoutPasswordsAndComeBack) {
  // There are no fields at this point, so resetting must not ask whether it should.
  e->befehlen("formular_zuruecksetzen");
  t->ruhe();
  EXPECT_FALSE(t->da("=Zurücksetzen"));  // there is nothing to ask
  dazu({textfeld("Ort", 500, "Köln"),
        neuesFeld({.name = "Geheim", .rechteck = {40, 450, 200, 468}, .wert = "xyz", .kennwort = true})});
  const std::string datei = ordner + "/blaetter.xfdf";
  t->dateiAntwort({datei});
  st->modusSetzen(Modus::formular);
  tippe({100, 509});
  t->schreibe(" am Rhein");
  // The words were typed but not confirmed. The command has to put them into the field first, or
  // the file would lack them.
  e->befehlen("formular_exportieren");  // buttons leave the field open
  fertig();
  // The password field is missing from what was written, though it has a value.
  EXPECT_EQ(xfdfLesen(dateiLesen(datei).text()), (FeldWerte{{"Ort", "Köln am Rhein"}}));
  std::string gesendet;
  // Stands in for the mail program. It reads the attachment and then deletes its folder, as the
  // file must not be needed once the program has it.
  mailProgramm = [&](std::vector<std::string> pfade, std::string) -> Aufgabe<MailErgebnis> {
    gesendet = dateiLesen(pfade.at(0)).text();
    std::filesystem::remove_all(std::filesystem::path(pfade[0]).parent_path());
    co_return MailErgebnis::geoeffnet;
  };
  e->befehlen("formular_mail");
  fertig();
  EXPECT_NE(gesendet.find("Köln"), std::string::npos);
  EXPECT_EQ(gesendet.find("xyz"), std::string::npos);

  tippe({100, 509});
  t->schreibe("!");
  e->befehlen("formular_zuruecksetzen");
  t->ruhe();
  t->tippe("=Zurücksetzen");
  EXPECT_EQ(felder()[0]->wert, "");
  t->dateiAntwort({datei});
  e->befehlen("formular_importieren");
  // The file was written before the "!" was typed, so the import brings back the text without it.
  ASSERT_TRUE(t->warteBis([&] { return felder()[0]->wert == "Köln am Rhein"; }));
}

// Some programs write each button of a choice as a field of its own, all of one name.
TEST_F(Formulare, TheChosenButtonLeavesWithItsForm) {
  // Hides the helper of this name above, since this one writes the button as it stands in a file.
  // All three say /V /b, and just the state in /AS tells which is on.
  const auto knopf = [](const std::string& wert, int x, const std::string& jetzt) {
    return "<< /Type /Annot /Subtype /Widget /FT /Btn /Ff 49152 /T (Kurs) /V /b /AS /" + jetzt + " /Rect [" +
           std::to_string(x) + " 500 " + std::to_string(x + 14) + " 514] /AP << /N << /" + wert +
           " 9 0 R /Off 9 0 R >> >> >>";
  };
  oeffnen(testPdf({{"", "/MediaBox [0 0 450 610] /Annots [6 0 R 7 0 R 8 0 R]"}},
                  {knopf("a", 40, "Off"), knopf("b", 80, "b"), knopf("c", 120, "Off"),
                   strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                  "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] >>"));
  const std::string datei = ordner + "/kurs.xfdf";
  t->dateiAntwort({datei});
  e->befehlen("formular_exportieren");
  fertig();
  // Buttons that are off come before and after the chosen one, and none of them may replace its
  // answer b with Off.
  EXPECT_EQ(xfdfLesen(dateiLesen(datei).text()), (FeldWerte{{"Kurs", "b"}}));
}

// One field with two boxes, of which the first is on and means "A".
Bytes zweiKaestchen(const char* zweites, const char* jetzt) {
  // Writes one box at height y with its answer and its present state. Both boxes belong to object
  // 8, the field itself, which is required (/Ff 2) and has the value A.
  const auto kaestchen = [](const char* wert, int y, const char* jetzt) {
    const std::string ort = std::to_string(y), oben = std::to_string(y + 14);
    return "<< /Type /Annot /Subtype /Widget /Rect [40 " + ort + " 54 " + oben + "] /Parent 8 0 R /AS /" + jetzt +
           " /AP << /N << /" + wert + " 9 0 R /Off 9 0 R >> >> >>";
  };
  return testPdf({{"", "/MediaBox [0 0 450 610] /Annots [6 0 R 7 0 R]"}},
                 {kaestchen("A", 500, "A"), kaestchen(zweites, 470, jetzt),
                  "<< /FT /Btn /Ff 2 /T (Wahl) /V /A /Kids [6 0 R 7 0 R] >>",
                  strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                 "/AcroForm << /Fields [8 0 R] >>");
}

TEST_F(Formulare, BoxesThatMeanTheSameChangeTogether) {
  // Both boxes mean A and are on, so a new answer given to one has to reach the other. Off is the
  // name a file uses for boxes that are not ticked, so as an answer it is changed to off.
  for (const auto& [getippt, wert] : {std::pair{"ja", "ja"}, {"Off", "off"}}) {
    oeffnen(zweiKaestchen("A", "A"));
    st->feldWerkzeugUmschalten(FeldTyp::text);
    tippe({47, 507});
    t->ruhe();
    t->tippe("feld_export");
    t->taste("Strg+A");
    t->schreibe(getippt);
    t->tippe("feld_ok");
    neuOeffnen();
    for (const FormFeldPtr& f : felder()) {
      EXPECT_EQ(f->exportwert, wert);
      EXPECT_TRUE(f->an());
    }
  }
}

TEST_F(Formulare, BoxesOfOneFieldShareItsValue) {
  oeffnen(zweiKaestchen("B", "Off"));
  ASSERT_EQ(felder().size(), 2u);
  EXPECT_TRUE(felder()[0]->an());
  EXPECT_FALSE(felder()[1]->an());
  // The second box is off, but the field has its answer from the first one. It must not be
  // reported as a required field left empty.
  EXPECT_FALSE(felder()[1]->pflichtLeer());
  const std::string datei = ordner + "/wahl.xfdf";
  t->dateiAntwort({datei});
  e->befehlen("formular_exportieren");
  fertig();
  EXPECT_EQ(xfdfLesen(dateiLesen(datei).text()), (FeldWerte{{"Wahl", "A"}}));
}

TEST_F(Formulare, OtherChoicesReplaceNoWords) {
  oeffnen(zweiKaestchen("Buche", "Off"));
  for (const char* wahl : {"Buche", "Off"}) {
    e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Wahl", wahl}}); });
    // Choosing something else replaces a choice and no typed words, so there is nothing to point
    // out.
    EXPECT_EQ(abwarten(ueberschriebenesHinweis(e, e->bearbeitung->eintraege())), "");
  }
}

TEST_F(Formulare, EveryRowOfATableBecomesAFile) {
  dazu({textfeld("Ort", 500)});
  std::string csv = "Ort;Dateiname\n";
  // The second column gives a name for the file, and only row 3 has one there.
  for (int i = 0; i < 12; ++i) csv += "Ort " + std::to_string(i) + (i == 3 ? ";Brief\n" : ";\n");
  dateiSicherErsetzen(ordner + "/w.csv", Bytes(csv));
  std::filesystem::create_directories(ordner + "/aus");
  // The answers are used in the order of the questions: first for the table, then for the folder.
  t->dateiAntwort({ordner + "/w.csv"});
  t->dateiAntwort({ordner + "/aus"});
  e->befehlen("formular_csv");
  fertig();
  EXPECT_TRUE(dateiDa(ordner + "/aus/Brief.pdf"));
  // Files without a name are numbered by row from 1, so the last row, Ort 11, is in number 12.
  // Brief takes the place of number 4, which leaves twelve files.
  const auto b = abwarten(PdfBearbeitung::oeffnen(dateiLesen(ordner + "/aus/blaetter_12.pdf"), "x.pdf"));
  EXPECT_EQ(b->alleFelder().at(0).second->wert, "Ort 11");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(ordner + "/aus"), {}), 12);
}

TEST_F(Formulare, WhatAFilledInFormWouldLeaveInTheNextOnesIsTold) {
  dazu({textfeld("Kunde", 500), textfeld("Mangel", 450),
        neuesFeld({.name = "Unterschrift", .typ = FeldTyp::unterschrift, .rechteck = {40, 100, 200, 140}})});
  e->aendern([&] {
    e->bearbeitung->feldWerteSetzen({{"Mangel", "Fuge"}});
    // One signature lies in the signature field, the other at x = 300 where no field is. The
    // second can thus be named by its page alone.
    for (const double x : {50, 300})  // in its field, and on a printed line
      e->bearbeitung->anmerkungHinzufuegen(
          0, neueAnmerkung({.art = AnmerkungsArt::unterschrift, .punkte = {{x, 105}, {x + 100, 135}}}));
  });
  dateiSicherErsetzen(ordner + "/w.csv", Bytes("Kunde\nMeier\n"));
  std::filesystem::create_directories(ordner + "/aus");
  const auto befuellen = [&] {
    t->dateiAntwort({ordner + "/w.csv"});
    t->dateiAntwort({ordner + "/aus"});
    e->befehlen("formular_csv");
    t->ruhe();
  };
  befuellen();
  fertig();
  // Kunde comes from the table and is still empty, so this is a template and nothing is asked.
  EXPECT_FALSE(t->da("dialog")) << "a template, signed for all";
  // Now somebody has filled in Kunde as well, and the sheet looks like a finished one. The
  // question names what the table does not replace: Mangel and both signatures, but not Kunde.
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Kunde", "Schulz"}}); });
  befuellen();
  EXPECT_TRUE(t->da("~Steht danach in allen Formularen: Mangel „Fuge“, Unterschrift, Unterschrift auf Seite 1"));
  t->tippe("abbrechen");
  e->befehlen("formular_zuruecksetzen");
  t->ruhe();
  t->tippe("=Zurücksetzen");
  // Resetting empties the fields, but the signatures stay on the page, and that has to be told.
  EXPECT_TRUE(t->da("~Noch unterschrieben: Seite 1"));
}

TEST_F(Formulare, FillingFromATableCanBeCancelled) {
  dazu({textfeld("Ort", 500)});
  std::string csv = "Ort\n";
  for (int i = 0; i < 300; ++i) csv += "Ort " + std::to_string(i) + "\n";
  dateiSicherErsetzen(ordner + "/w.csv", Bytes(csv));
  const std::string ziel = ordner + "/aus";
  std::filesystem::create_directories(ziel);
  const auto dateien = [&] { return std::distance(std::filesystem::directory_iterator(ziel), {}); };
  t->dateiAntwort({ordner + "/w.csv"});
  t->dateiAntwort({ziel});
  e->befehlen("formular_csv");
  // Cancels as soon as more than two files are there. The second half is not reached before that,
  // and is tried again until the gesture is taken.
  ASSERT_TRUE(t->warteBis([&] { return dateien() > 2 && e->geste(Geste::abbrechen); }));
  fertig();
  EXPECT_LT(dateien(), 300);
  EXPECT_EQ(t->text("meldung_text"), "Abgebrochen. " + std::to_string(dateien()) + " Formulare gespeichert: " + ziel);
  // Cancelling must leave whole files behind: each one in the folder can be opened and has its
  // field.
  for (const auto& datei : std::filesystem::directory_iterator(ziel))
    EXPECT_EQ(abwarten(PdfBearbeitung::oeffnen(dateiLesen(datei.path()), "x.pdf"))->alleFelder().size(), 1u);
}

// Other programs name a menu's choice by its code. One that reads like another keeps its own.
TEST_F(Formulare, ImportedCodesShowTheirChoices) {
  oeffnen(testPdf({{"", "/MediaBox [0 0 450 610] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Ch /Ff 131072 /T (Ort) /Rect [40 500 200 520] "
                   "/Opt [[(1) (Graz)] [(22) (Wien)] [(3) (Neustadt)] [(4) (Neustadt)]] >>"},
                  "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>"));
  struct Fall {
    const char *eingabe, *code, *text;
  };
  for (const Fall& f :
       {Fall{"22", "22", "Wien"}, {"Graz", "1", "Graz"}, {"4", "4", "Neustadt"}, {"3", "3", "Neustadt"}}) {
    // A value may be a code or a text. Graz is found by its text and becomes 1. Two entries are
    // called Neustadt, so the code has to stay as it was given.
    e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Ort", f.eingabe}}); });
    EXPECT_EQ(felder()[0]->wert, f.code);
    EXPECT_EQ(felder()[0]->auswahlText(f.code), f.text);
  }
  const std::string datei = ordner + "/wahl.pdf";
  dateiSicherErsetzen(datei, gespeichert());
  // The last round has set 3, so this is what the file must hold. qpdf writes u: before a text in
  // its JSON. Putting the rounds in another order would change what is expected here.
  EXPECT_EQ(std::system(("qpdf --json=2 --json-key=qpdf '" + datei + "' | grep -q '\"/V\": \"u:3\"'").c_str()), 0);
}

// Where the first field has dark letters on the screen. The window and the file may have different fonts.
PdfRechteck tinte(Formulare& f, const std::string& name) {
  // Moves the pointer out of the way, so that nothing under it is drawn in another colour.
  f.t->schwebeBei({2, 2});
  f.scharf();
  f.bild(name);
  const std::string png = f.ordner + "/feld.png";
  f.t->bild(png);
  const std::shared_ptr<cairo_surface_t> bild(cairo_image_surface_create_from_png(png.c_str()), cairo_surface_destroy);
  const PdfRechteck feld = f.felder()[0]->rechteck;
  // Two opposite corners in window pixels. On a turned page either may be the upper or the left
  // one, so the loops take the smaller and the larger value.
  const Punkt a = f.ort({feld.links, feld.oben}), b = f.ort({feld.rechts, feld.unten});
  // Starts inside out, so that the first dark pixel sets all four sides. Without one it stays so
  // and its width is negative, which the test with the small box relies on. In the result y grows
  // downwards, as in the window.
  PdfRechteck aus{1e9, 1e9, 0, 0};
  for (int y = int(std::min(a.y, b.y)) + 2; y < int(std::max(a.y, b.y)) - 2; ++y) {
    const unsigned char* zeile =
        cairo_image_surface_get_data(bild.get()) + y * cairo_image_surface_get_stride(bild.get());
    // Stays two pixels away from the edge, so that the frame of the field is not taken for
    // letters.
    for (int x = int(std::min(a.x, b.x)) + 2; x < int(std::max(a.x, b.x)) - 2; ++x)
      if (zeile[4 * x] < 110 && zeile[4 * x + 2] < 110)
        aus = {std::min<double>(aus.links, x), std::min<double>(aus.unten, y), std::max<double>(aus.rechts, x),
               std::max<double>(aus.oben, y)};
  }
  return aus;
}

Bytes mitFeld(const std::string& feld, const std::string& blatt = "") {
  // A page with one field, object 6, whose other entries come from the test. blatt adds to the
  // page itself, for instance a rotation.
  return testPdf({{"", "/MediaBox [0 0 450 610] /Annots [6 0 R]" + blatt}},
                 {"<< /Type /Annot /Subtype /Widget /F 4 /T (Ort) " + feld + " >>"},
                 "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>");
}

TEST_F(Formulare, TurnedFieldsShowTheirTextAsTheSavedFileDoes) {
  for (const char* blatt : {"", " /Rotate 90"}) {
    for (const int grad : {90, 180, 270}) {
      // Turned by 90 or 270 the text runs up or down, so the field has to be tall. For 180 it is a
      // wide one.
      const char* ort = grad == 180 ? "/Rect [100 300 300 320]" : "/Rect [100 300 120 500]";
      oeffnen(mitFeld("/FT /Tx /MK << /R " + std::to_string(grad) + " >> " + ort, blatt));
      const std::string name = "gedreht_" + std::to_string(grad) + (*blatt ? "_quer_" : "_");
      tippe(felder()[0]->rechteck.mitte());
      t->ruhe();
      t->schreibe("Hinterhaus");
      // The same word is measured three times: while it is typed, as the window paints it, and as
      // the saved file shows it. The middle of the typed text is compared, since the input may use
      // another font.
      const PdfRechteck getippt = tinte(*this, name + "getippt");
      t->taste("Enter");
      const PdfRechteck gemalt = tinte(*this, name + "gemalt");
      neuOeffnen();
      EXPECT_EQ(felder()[0]->wert, "Hinterhaus");
      const PdfRechteck danach = tinte(*this, name + "danach");
      EXPECT_GT(std::max(danach.breite(), danach.hoehe()), 30) << name;
      EXPECT_TRUE(gemalt.ungefaehr(danach, 14)) << name;
      EXPECT_NEAR(getippt.mitte().x, danach.mitte().x, 10) << name;
      EXPECT_NEAR(getippt.mitte().y, danach.mitte().y, 10) << name;
    }
  }
}

// A price of 12,50 goes out as 13 when its field shows whole numbers: that is seen at once.
TEST_F(Formulare, AValueIsShownInItsNewFormatAsTheSavedFileDoes) {
  // Replaces the field by a changed copy marked as rebuilt, in one step, and so skips the dialog.
  const auto umbauen = [&](const auto& wie) {
    e->aendern([&] {
      e->bearbeitung->feldErsetzen(0, felder()[0], felder()[0]->kopie([&](FeldDaten& f) {
        wie(f);
        f.umgebaut = true;
      }));
    });
  };
  oeffnen(mitFeld("/FT /Tx /Rect [100 300 300 320]"));
  umbauen([](FeldDaten& f) { f.nachkomma = 2, f.trenner = 3, f.wert = "1234,50"; });
  neuOeffnen();
  const PdfRechteck vorher = tinte(*this, "format_vorher");
  umbauen([](FeldDaten& f) { f.nachkomma = 0; });
  const PdfRechteck ganz = tinte(*this, "format_ganz");
  // Without ",50" at the end the text must be clearly narrower at once, before the file is saved.
  EXPECT_LT(ganz.breite(), vorher.breite() * 0.8);
  umbauen([](FeldDaten& f) { f.ausrichtung = 2; });
  const PdfRechteck rechts = tinte(*this, "format_rechts");
  // Aligned to the right, the text begins beyond where it ended before. That holds because the
  // field is 200 wide and the number short.
  EXPECT_GT(rechts.links, ganz.rechts);
  neuOeffnen();
  EXPECT_TRUE(rechts.ungefaehr(tinte(*this, "format_danach"), 6));
}

TEST_F(Formulare, NewFieldsTurnWithTheirPage) {
  dazu({textfeld("Ort", 500, "Hinterhaus")});
  // The text was put in before the page was turned. It has to turn along and stand upright in the
  // window.
  e->aendern([&] { e->bearbeitung->drehen({0}, DrehRichtung::rechts); });
  const PdfRechteck gemalt = tinte(*this, "neu_gedreht_gemalt");
  neuOeffnen();
  const PdfRechteck danach = tinte(*this, "neu_gedreht_danach");
  for (const PdfRechteck& r : {gemalt, danach}) {  // the view has another zoom
    // Checked against fixed limits and not against each other, as opening the file again changes
    // the zoom and with it the size in pixels.
    EXPECT_GT(r.hoehe(), 50);
    EXPECT_LT(r.breite(), 20);
  }
}

TEST_F(Formulare, ListsKeepTheirEntriesInSightWhenOneIsChosen) {
  oeffnen(mitFeld("/FT /Ch /Rect [100 300 200 400] /Opt [(Graz) (Linz) (Wien)]"));
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Ort", "Linz"}}); });
  const PdfRechteck gemalt = tinte(*this, "liste_gemalt");
  neuOeffnen();
  const PdfRechteck danach = tinte(*this, "liste_danach");
  // One line of text would be much lower than 30 pixels. The height shows that the other entries
  // are still drawn beside the chosen one.
  EXPECT_GT(danach.hoehe(), 30);
  EXPECT_TRUE(gemalt.ungefaehr(danach, 8));
}

// Office programs draw the frame of a small box into the page: it is most of what one sees beside the tick.
TEST_F(Formulare, SmallBoxesWithoutTheirTickAreEmpty) {
  // The drawing of the tick. The name hides the helper strom in this test, so both drawings are
  // written out below, with the length taken from this text.
  const std::string strom = "q BT 0 0 0 rg /ZaDb 6.44 Tf 1.58 1.77 Td (8) Tj ET Q";
  oeffnen(testPdf({{"0.8 w 100 300 8 8 re S", "/MediaBox [0 0 450 610] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (Ort) /V /on /AS /on /Rect [100 300 108 308] "
                   "/MK << /CA (8) >> /AP << /N << /Off 7 0 R /on 8 0 R >> >> >>",
                   "<< /Type /XObject /Subtype /Form /BBox [0 0 8 8] /Length 0 >>\nstream\n\nendstream",
                   "<< /Type /XObject /Subtype /Form /BBox [0 0 8 8] /Resources << /Font << /ZaDb << /Type /Font "
                   "/Subtype /Type1 /BaseFont /ZapfDingbats >> >> >> /Length " +
                       std::to_string(strom.size()) + " >>\nstream\n" + strom + "\nendstream"},
                  "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>"));
  // At some zoom levels the printed frame may fall just inside the area that is measured. The test
  // takes the widest dark area over all of them, so one bad level is enough to fail.
  const std::vector<double> stufen{0.9, 0.96, 1, 1.2, 1.5};
  const auto groesster = [&](const char* name) {
    double breite = 0;
    for (const double zoom : stufen) {
      e->betrachter.zoomen(zoom, {}, 0);
      breite = std::max(breite, tinte(*this, name).breite());
    }
    return breite;
  };
  EXPECT_GT(groesster("kaestchen_an"), 0);
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Ort", "Off"}}); });
  EXPECT_FALSE(felder()[0]->an());
  // Without dark pixels the measured width is negative and the maximum stays at its start, 0.
  EXPECT_LE(groesster("kaestchen_aus"), 0);
}

// Real files, when OSTREL_PDFS names a folder of them: another program reads what was filled in.
TEST_F(Formulare, RealFormsHoldWhatIsFilledIn) {
  const char* quelle = std::getenv("OSTREL_PDFS");
  if (!quelle) GTEST_SKIP() << "OSTREL_PDFS is not set";
  int geprueft = 0;
  for (const auto& datei : std::filesystem::directory_iterator(quelle)) {
    if (datei.path().extension() != ".pdf") continue;
    std::shared_ptr<PdfBearbeitung> b;
    try {
      b = abwarten(PdfBearbeitung::oeffnen(dateiLesen(datei.path()), "f.pdf"));
    } catch (const std::exception&) {
      continue;  // damaged, or with a password
    }
    FeldWerte neue;
    for (const auto& [i, f] : b->alleFelder()) {
      // Takes fields that accept this text as it is: those with a limited length might cut it, and
      // calculated ones would replace it. The Ä shows whether letters beyond ASCII arrive.
      if (f->typ == FeldTyp::text && !f->nurLesen && f->maxLaenge == 0 && !f->berechnung) neue.setzen(f->name, "Äb 1");
      // Turns each box around, so that the new value differs from the one in the file.
      if (f->typ == FeldTyp::kontrollkaestchen && !f->nurLesen) neue.setzen(f->name, f->an() ? "Off" : f->exportwert);
    }
    // Files with nothing to fill in, or whose rights do not allow it, are passed over.
    if (neue.empty() || !b->rechte().kommentieren) continue;
    b->feldWerteSetzen(neue);
    const std::string ziel = ordner + "/" + datei.path().filename().string(), json = ziel + ".json";
    dateiSicherErsetzen(ziel, abwarten(b->speichern()));
    (void)std::system(("qpdf --json=2 --json-key=acroform '" + ziel + "' > '" + json + "' 2> /dev/null").c_str());
    const auto gelesen = jsonLesen(dateiLesen(json).text());
    ASSERT_TRUE(gelesen) << ziel;
    for (const Json& feld : (*gelesen)["acroform"]["fields"]) {
      const std::string* wert = neue.finden(feld["fullname"].get<std::string>());
      // Fields that were not filled in are not compared.
      if (!wert) continue;
      const std::string da = feld["value"].is_string() ? feld["value"].get<std::string>() : "";
      // qpdf marks texts with u: and names with a slash, so a text field must read "u:Äb 1" and a
      // box "/Off" or a slash with its answer.
      EXPECT_EQ(da, (feld["fieldtype"] == "/Tx" ? "u:" : "/") + *wert) << ziel << " " << feld["fullname"];
      ++geprueft;
    }
    zeigbar(ziel);
  }
  // A folder without a usable form would otherwise pass without having compared anything.
  EXPECT_GT(geprueft, 0);
}

// ---------------------------------------------------------------- paper forms

TEST_F(Formulare, CopiesStandInPrintedRows) {
  std::string tabelle;
  // Five printed rows, each 27 high, with lower edges at 500, 473, 446, 419 and 392.
  for (int i = 0; i < 5; ++i) tabelle += "60 " + std::to_string(500 - 27 * i) + " 120 27 re S ";
  oeffnen(testPdf({{tabelle, "/MediaBox [0 0 450 610]"}}));
  dazu({neuesFeld({.name = "Preis", .rechteck = {62, 502, 178, 525}, .neu = true})});
  st->feldWerkzeugUmschalten(FeldTyp::text);
  // The field is 23 high and lies 2 inside its row. Each copy has to go by the printed rows and
  // not by the field's own height: after two steps it stands at 502 - 54 = 448.
  for (const size_t i : {0, 1}) menue(felder()[i], "duplizieren");
  ASSERT_EQ(felder().size(), 3u);
  EXPECT_NEAR(felder()[2]->rechteck.unten, 502 - 2 * 27, 0.5);
}

TEST_F(Formulare, PaperFormsAreRecognisedOnce) {
  // Four captions with a line to write on and four boxes of 11 points, so at least eight places.
  // That is more than the two boxes which recognising by itself asks for.
  const auto blatt = [] {
    std::string c;
    for (int i = 0; i < 4; ++i) {
      const std::string y = std::to_string(500 - 40 * i);
      c += "BT /F1 11 Tf 60 " + y + " Td (Angabe " + std::to_string(i) + ":) Tj ET 150 " + y + " m 380 " + y + " l S ";
      c += "60 " + std::to_string(300 - 30 * i) + " 11 11 re S ";
    }
    return testPdf({{c, "/MediaBox [0 0 450 610]"}});
  };
  Einstellungen::instanz().formularErkennenBeimOeffnen = true;
  oeffnen(blatt());
  e->teil<FormularErkennung>()->bereit();
  ASSERT_TRUE(t->warteBis([&] { return !felder().empty(); }));
  // The setting belongs to the whole program and is switched off again, so that documents opened
  // later are not searched.
  Einstellungen::instanz().formularErkennenBeimOeffnen = false;
  t->ruhe();
  // The fields were added without the user asking, so closing the document must not ask about
  // unsaved changes.
  EXPECT_FALSE(e->bearbeitung->ungespeichert());
  EXPECT_EQ(st->modus, Modus::formular);
  bild("erkannt");
  const size_t anzahl = felder().size();
  EXPECT_GE(anzahl, 8u);
  // The second search meets fields that cover the same places and proposes nothing new.
  e->befehlen("formular_erkennen");
  fertig();
  EXPECT_EQ(felder().size(), anzahl) << "what is there is not found again";
  oeffnen(blatt());
  Einstellungen::instanz().formularErkennenBeimOeffnen = true;
  e->teil<FormularErkennung>()->bereit();
  // May be switched off right after the call, because bereit reads the setting before it starts
  // the search.
  Einstellungen::instanz().formularErkennenBeimOeffnen = false;
  ASSERT_TRUE(t->warteBis([&] { return !felder().empty(); }));
  t->ruhe();
  t->tippe("=Rückgängig");
  EXPECT_TRUE(felder().empty());
  // The document counted as saved before the undo and has to count so afterwards.
  EXPECT_FALSE(e->bearbeitung->ungespeichert());
}

}  // namespace ostrel
