/*
 * Builds small PDF files as text, lets acroFormSchreiben or a neighbouring function work on them,
 * and compares the objects that come out by their numbers. Annotations are numbered from 10 in the
 * order in which a test gives them, and objects from 20 on are the fields, actions or values
 * around them. An order names fields by their full old names, so the /T entries in the text and
 * the keys of the maps have to agree. Some references lead to objects that the text does not have,
 * where a test only asks whether the reference itself was kept.
 */
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/pdf_felder.h"

namespace ostrel {
namespace {

// One page with these annotations as the objects 10, 11 … `weitere`: fields above them.
PdfRoh mit(const std::vector<std::string>& annotationen, const std::string& weitere = "",
           const std::string& katalog = "") {
  // There is no cross-reference table in this text, so PdfRoh has to find the objects by their
  // "obj" lines. The annotations all hang on the one page, object 3.
  std::string text = "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R " + katalog + " >> endobj\n", liste;
  for (size_t i = 0; i < annotationen.size(); ++i) {
    const std::string n = std::to_string(10 + i);
    // The entries of the test come after the /Rect of 20 by 20. A test that gives a second /Rect
    // relies on the later one, as NeueFelderAufGedrehtenSeiten does.
    text += n + " 0 obj << /Type /Annot /Rect [10 10 30 30] " + annotationen[i] + " >> endobj\n";
    liste += n + " 0 R ";
  }
  return PdfRoh(Bytes(text + "2 0 obj << /Type /Pages /Kids [3 0 R] >> endobj\n3 0 obj << /Type /Page /Annots [" +
                      liste + "] >> endobj\n" + weitere + "trailer << /Root 1 0 R >>\n"));
}

std::string widget(const std::string& eintraege) { return "/Subtype /Widget /OstrelWidget (1) " + eintraege; }
// A button with the states /Off and `an`. Both pictures are object 40, which the files here do not
// contain: what counts are the names of the states.
std::string knopf(const std::string& an, const std::string& mehr = "") {
  return widget("/AP << /N << /Off 40 0 R /" + an + " 40 0 R >> >> " + mehr);
}

FormFeldPtr gelesen(FeldDaten daten) { return gelesenesFeld(std::move(daten)); }

// Full names of the widgets that can be reached from /Fields by way of /Kids, level by level. What
// no list holds is missing here, and what two lists hold comes twice.
std::vector<std::string> felder(const PdfRoh& roh) {
  std::vector<std::string> namen;
  std::vector<std::pair<PdfWert, std::string>> offen;
  const PdfWert form = roh.dict(roh.katalog()["/AcroForm"]);
  for (const PdfWert& f : form["/Fields"].liste()) offen.emplace_back(f, "");
  // Goes by index, as `offen` grows on the way.
  for (size_t i = 0; i < offen.size(); ++i) {
    const PdfWert f = roh.dict(offen[i].first);
    const std::string name = offen[i].second + f["/T"].text();
    // Groups have no /Subtype and are passed over. A widget that was parted from its field has no
    // /T of its own and would end in a dot, like "Ort.".
    if (f.hat("/Subtype")) namen.push_back(name);
    const PdfWert kinder = roh.array(f["/Kids"]);
    for (const PdfWert& k : kinder.liste()) offen.emplace_back(k, name + ".");
  }
  return namen;
}

TEST(AcroForm, SchalterNachZustandOderExportwert) {
  const std::string gruppe = "20 0 obj << /FT /Btn /T (Wahl) /Ff 49152 /Kids [10 0 R 11 0 R] >> endobj\n";
  const std::string kaesten = "20 0 obj << /FT /Btn /T (Wahl) /Kids [10 0 R 11 0 R] >> endobj\n";
  struct Fall {
    const std::string& feld;
    const char *wert, *erster, *zweiter, *ganz;
  };
  // A value that no radio button knows turns the group off. With check boxes "Ja" turns on each
  // one in its own state, and /V ends up as that of the second, /B, while "B" turns on only the
  // box that has this state.
  const Fall faelle[] = {
      {gruppe, "B", "/Off", "/B", "/B"},        {gruppe, "Nein", "/Off", "/Off", "/Off"},
      {kaesten, "B", "/Off", "/B", "/B"},       {kaesten, "Ja", "/Gr\xC3\xBCn", "/B", "/B"},
      {kaesten, "Off", "/Off", "/Off", "/Off"}, {gruppe, "Grün", "/Gr\xC3\xBCn", "/Off", "/Gr\xC3\xBCn"},
  };
  for (const Fall& fall : faelle) {
    // #C3#BC in a PDF name are the two UTF-8 bytes of ü, so the expected names are compared as
    // bytes.
    PdfRoh roh = mit({knopf("Gr#C3#BCn", "/Parent 20 0 R"), knopf("B", "/Parent 20 0 R")}, fall.feld);
    AcroFormAuftrag auftrag;
    auftrag.schalterWerte = {{"Wahl", fall.wert}};
    acroFormSchreiben(roh, auftrag);
    EXPECT_EQ(roh.objekt(10)["/AS"].name(), fall.erster) << fall.wert;
    EXPECT_EQ(roh.objekt(11)["/AS"].name(), fall.zweiter) << fall.wert;
    EXPECT_EQ(roh.objekt(20)["/V"].name(), fall.ganz) << fall.wert;
  }
}

// Each button or box is a field of its own: one is on, and whichever a program asks, it is told the choice.
TEST(AcroForm, GleichnamigeKnoepfeHabenEinenWert) {
  for (const std::string art : {"/Ff 49152", "/Ff 0"}) {
    for (const std::string wahl : {"A", "B", "C", "Off"}) {
      const std::string feld = "/FT /Btn /T (Wahl) /V /A " + art;
      // Three objects with one /T out of the same file: gleicheVerbinden leaves them three fields,
      // so each has a /V of its own that must follow the choice.
      PdfRoh roh = mit({knopf("A", feld), knopf("B", feld), knopf("C", feld)});
      AcroFormAuftrag auftrag;
      auftrag.schalterWerte = {{"Wahl", wahl}};
      acroFormSchreiben(roh, auftrag);
      for (const int n : {10, 11, 12}) {
        // The state of the button itself: 10 gives /A, 11 gives /B, 12 gives /C.
        const std::string eigener = "/" + std::string(1, char('A' + n - 10));
        EXPECT_EQ(roh.objekt(n)["/V"].name(), "/" + wahl) << art << n;
        EXPECT_EQ(roh.objekt(n)["/AS"].name(), eigener == "/" + wahl ? eigener : "/Off") << art << n;
      }
    }
  }
}

// The widget has no /AP that could tell the name of its state, so the value gives the name, and a
// picture for it has to be made.
TEST(AcroForm, KaestchenOhneBildLaesstSichAnschalten) {
  PdfRoh roh = mit({widget("/FT /Btn /T (a)")});
  AcroFormAuftrag auftrag;
  auftrag.schalterWerte = {{"a", "Yes"}};
  acroFormSchreiben(roh, auftrag);
  EXPECT_EQ(roh.objekt(10)["/AS"].name(), "/Yes");
  EXPECT_TRUE(roh.objekt(10)["/AP"]["/N"].hat("/Yes"));
}

// The file says more than the FormFeld that was read from it, like /DV, /Eigenes and the flag
// 4096. Only what differs between `alt` and `neu` may reach the file, or the rest would be lost.
TEST(AcroForm, UmbauAendertNurWasAndersIst) {
  const FormFeldPtr alt = gelesen({.name = "a", .maxLaenge = 5, .minimum = 1, .schriftgroesse = 9});
  const FormFeldPtr neu = alt->kopie([](FeldDaten& f) {
    f.pflicht = f.kamm = true;
    f.sichtbarkeit = 1;
    f.maxLaenge = 0;
    f.hinweis = " Tipp ";
    f.minimum.reset();
    f.berechnung = Berechnung{"SUM", {"x"}};
  });
  // The actions are an object of their own, 21. The changes have to arrive there, as the field
  // only refers to it.
  PdfRoh roh = mit({widget("/FT /Tx /T (a) /F 28 /Ff 4096 /MaxLen 5 /DV (d) /AA 21 0 R /Eigenes (x)")},
                   "21 0 obj << /V << /S /JavaScript /JS (alt) >> /K << /S /JavaScript /JS (bleibt) >> >> endobj\n");
  AcroFormAuftrag auftrag;
  auftrag.umgebauteFelder = {{"a", {neu}}};
  acroFormSchreiben(roh, auftrag);
  const PdfWert feld = roh.objekt(10), aktionen = roh.objekt(21);
  // 28 + 2: the new visibility adds one flag, and those that were set stay.
  EXPECT_EQ(feld["/F"].ganz(), 30);
  // 4096 was in the file and stays, although `alt` knows nothing of it. 2 comes from `pflicht` and
  // 1 << 24 from `kamm`.
  EXPECT_EQ(feld["/Ff"].ganz(), 4096 + 2 + (1 << 24));
  EXPECT_FALSE(feld.hat("/MaxLen"));
  EXPECT_EQ(feld["/DV"].text(), "d");
  // The blanks around the hint are dropped.
  EXPECT_EQ(feld["/TU"].text(), "Tipp");
  EXPECT_EQ(feld["/Eigenes"].text(), "x");
  // /V checked the limit that is gone now. /K beside it has nothing to do with the change and
  // stays.
  EXPECT_FALSE(aktionen.hat("/V"));
  EXPECT_EQ(aktionen["/K"]["/JS"].text(), "bleibt");
  EXPECT_EQ(aktionen["/C"]["/JS"].text(), "AFSimple_Calculate(\"SUM\", new Array(\"x\"));");
}

// In /Opt a pair holds the value that the file keeps and the text that people see. FormFeld has
// the texts alone, so the values must be found again when the list changes.
TEST(AcroForm, EintraegeBehaltenIhreWerte) {
  const FormFeldPtr alt = gelesen({.name = "Land", .typ = FeldTyp::liste, .optionen = {"Deutschland", "Polen"}});
  const auto mit = [&](std::vector<std::string> optionen) {
    // The lambda has the same name as the helper, which is therefore called with its namespace.
    PdfRoh roh =
        ostrel::mit({widget("/FT /Ch /T (Land) /V (PL) /I [1] /Opt [[(DE) (Deutschland)] [(PL) (Polen)]] "
                            "/MK << /BG [1 1 0] >> /AA << /K 9 0 R >>")});
    AcroFormAuftrag auftrag;
    auftrag.umgebauteFelder = {{"Land", {alt->kopie([&](FeldDaten& f) {
                                  f.optionen = optionen;
                                  f.umgebaut = true;
                                })}}};
    acroFormSchreiben(roh, auftrag);
    return roh;
  };
  const PdfRoh mehr = mit({"Polen", "Österreich", "Deutschland"});
  const PdfWert feld = mehr.objekt(10);
  // "Polen" moved from the second place to the first and is found by its text, so it still stands
  // for PL. A new entry like "Österreich" is plain text without a pair.
  EXPECT_EQ(feld["/Opt"][0], PdfWert::aus("[(PL) (Polen)]"));
  EXPECT_EQ(feld["/Opt"][1].text(), "Österreich");
  EXPECT_EQ(feld["/V"].text(), "PL");
  // /I lists chosen places. [1] was "Polen", but that is now at 0, so the entry has to go. /V
  // still tells the choice.
  EXPECT_FALSE(feld.hat("/I"));
  EXPECT_TRUE(feld["/AA"].hat("/K"));
  // No old entry has this text, but the one at the same place was only renamed: it keeps its value
  // PL.
  EXPECT_EQ(mit({"Deutschland", "Republik Polen"}).objekt(10)["/Opt"][1], PdfWert::aus("[(PL) (Republik Polen)]"));
  // New entries that are percentages get a number as their value: 19 % becomes 0.19, and 7,5 %
  // with its decimal comma 0.075.
  EXPECT_EQ(mit({"Polen", "19 %", "7,5 %"}).objekt(10)["/Opt"],
            PdfWert::aus("[[(PL) (Polen)] [(0.19) (19 %)] [(0.075) (7,5 %)]]"))
      << "others multiply by what the file keeps";
}

// The first run changes the caption of a button and the export value of one radio button, the
// second run what the button does. Each must leave the rest of the dictionary alone.
TEST(AcroForm, KnoepfeDerDatei) {
  PdfRoh roh = mit({widget("/FT /Btn /Ff 65536 /T (Weg) /MK << /CA (Alt) /BG [0 1 0] /R 90 >> /DA (/HeBo 9 Tf 1 g) "
                           "/A << /S /JavaScript /JS (x) /Next 30 0 R >> /AA << /E 31 0 R >>"),
                    knopf("A", "/AS /A /Parent 20 0 R"), knopf("A", "/AS /Off /Parent 20 0 R")},
                   "20 0 obj << /FT /Btn /Ff 49152 /T (Wahl) /V /A /Kids [11 0 R 12 0 R] >> endobj\n");
  const FormFeldPtr weg = gelesen({.name = "Weg", .typ = FeldTyp::schaltflaeche, .beschriftung = "Alt"});
  const FormFeldPtr wahl = gelesen({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "A", .exportwert = "A"});
  const auto umgebaut = [](const FormFeldPtr& f, std::string beschriftung, std::string aktion, std::string exportwert) {
    return f->kopie([&](FeldDaten& d) {
      d.beschriftung = beschriftung;
      d.aktion = aktion;
      d.exportwert = exportwert;
      d.umgebaut = true;
    });
  };
  AcroFormAuftrag auftrag;
  // For "Wahl" the list has an entry for each widget in page order: the first is the changed copy
  // for 11, the second, for 12, is as it was read.
  auftrag.umgebauteFelder = {{"Weg", {umgebaut(weg, "Drucken", "", "Ja")}},
                             {"Wahl", {umgebaut(wahl, "", "", "Grün"), wahl}}};
  acroFormSchreiben(roh, auftrag);
  PdfWert knopf = roh.objekt(10);
  EXPECT_EQ(knopf["/A"]["/S"].name(), "/JavaScript") << "what it does was not touched";
  EXPECT_EQ(knopf["/MK"]["/CA"].text(), "Drucken");
  EXPECT_EQ(knopf["/MK"]["/BG"], PdfWert::aus("[0 1 0]"));
  const PdfWert bild = roh.aufloesen(knopf["/AP"]["/N"]).stromDict();
  // /R 90 turns the picture within its 20 by 20 rectangle. The 20 in the matrix moves it back
  // inside after the turn.
  EXPECT_EQ(bild["/Matrix"], PdfWert::aus("[0 1 -1 0 20 0]"));
  const std::string text(roh.stromDaten(knopf["/AP"]["/N"])->text());
  // The new picture takes its background from /BG and its font from the /DA of the field, where
  // /HeBo becomes Helvetica-Bold below.
  EXPECT_NE(text.find("0 1 0 rg"), std::string::npos) << text;
  EXPECT_NE(text.find("(Drucken) Tj"), std::string::npos) << text;
  EXPECT_EQ(roh.dict(bild["/Resources"]["/Font"]["/Schrift"])["/BaseFont"].name(), "/Helvetica-Bold");
  // Only the button that was changed stands for something else, and it stays on.
  EXPECT_EQ(roh.objekt(11)["/AS"].name(), "/Gr\xC3\xBCn");
  // Both buttons had the state /A. Only 11 gets a new one; 12 keeps its own, and /V follows 11
  // because that one was on.
  EXPECT_TRUE(roh.objekt(11)["/AP"]["/N"].hat("/Gr\xC3\xBCn"));
  EXPECT_TRUE(roh.objekt(12)["/AP"]["/N"].hat("/A"));
  EXPECT_EQ(roh.objekt(20)["/V"].name(), "/Gr\xC3\xBCn");

  // Works on the same file once more, now with the caption as it was read and another action.
  auftrag.umgebauteFelder = {{"Weg", {umgebaut(weg, "Alt", "drucken", "Ja")}}};
  acroFormSchreiben(roh, auftrag);
  knopf = roh.objekt(10);
  EXPECT_EQ(knopf["/A"]["/N"].name(), "/Print");
  // The new action takes the place of the script, but what is chained behind it by /Next still
  // runs, and so do the actions in /AA.
  EXPECT_EQ(knopf["/A"]["/Next"].verweis(), 30);
  EXPECT_EQ(knopf["/AA"]["/E"].verweis(), 31);
}

TEST(AcroForm, ButtonsOfOtherPrograms) {
  // The file can be empty, since the actions stand directly in the dictionary of the button.
  const PdfRoh roh = mit({});
  // Printing is recognised both as a named action and as a script that calls print, even where
  // that hangs on /U in /AA. A reset counts as one where it names no fields, and a link keeps its
  // target behind "url:".
  for (const auto& [eintrag, art] : {std::pair{"/A << /S /Named /N /Print >>", "drucken"},
                                     {"/AA << /U << /S /JavaScript /JS (this.print\\(true\\);) >> >>", "drucken"},
                                     {"/A << /S /ResetForm >>", "zuruecksetzen"},
                                     {"/A << /S /ResetForm /Fields [(Name)] >>", ""},
                                     {"/A << /S /JavaScript /JS (x = 1; print\\(\\);) >>", ""},
                                     {"/A << /S /URI /URI (https://amt.example/) >>", "url:https://amt.example/"},
                                     {"/A << /S /SubmitForm /F (https://amt.example/) >>", ""},
                                     {"", ""}})
    EXPECT_EQ(knopfartLesen(roh, PdfWert::aus("<< " + std::string(eintrag) + " >>")), art) << eintrag;
}

// States named by the places of their export values follow these; other names stay.
TEST(AcroForm, ExportwerteOhneEinenKnopf) {
  // Takes the first of three buttons out of the group. a, b and c are the states of the buttons,
  // of which the third is on, and v is the value of the group. The result joins the states of the
  // two that are left, then /AS of the last one and /V of the field.
  const auto ohneErsten = [](const std::string& a, const std::string& b, const std::string& c, const std::string& v) {
    PdfRoh roh = mit({knopf(a, "/Parent 20 0 R /AS /Off"), knopf(b, "/Parent 20 0 R /AS /Off"),
                      knopf(c, "/Parent 20 0 R /AS /" + c)},
                     "20 0 obj << /FT /Btn /Ff 49152 /T (Wahl) /V /" + v +
                         " /Opt [(A) (B) (C)] /Kids [10 0 R 11 0 R 12 0 R] >> endobj\n",
                     "/AcroForm << /Fields [20 0 R] >>");
    // Called directly, without acroFormSchreiben, so the file needs an /AcroForm that lists the
    // field.
    felderOhneWidgets(roh, {10});
    EXPECT_EQ(roh.objekt(20)["/Opt"], PdfWert::aus("[(B) (C)]"));
    return zustandAn(roh, roh.objekt(11)).name() + zustandAn(roh, roh.objekt(12)).name() +
           roh.objekt(12)["/AS"].name() + roh.objekt(20)["/V"].name();
  };
  // The states 0, 1, 2 are places in /Opt. With (A) gone, 1 and 2 become 0 and 1, and /AS and /V
  // move from 2 to 1 with them.
  EXPECT_EQ(ohneErsten("0", "1", "2", "2"), "/0/1/1/1");
  // Here /V named the button that was taken out, so nothing is left to choose and it becomes /Off.
  // It must not go over to the button that is called 0 now.
  EXPECT_EQ(ohneErsten("0", "1", "2", "0"), "/0/1/1/Off");
  // 1, 2, 3 are numbers as well, but not the places, which count from 0. They stay.
  EXPECT_EQ(ohneErsten("1", "2", "3", "3"), "/2/3/3/3");
  EXPECT_EQ(ohneErsten("x", "y", "z", "z"), "/y/z/z/z");
}

// The field may list the values of its first buttons alone.
TEST(AcroForm, ExportwerteInKurzenListen) {
  // The second button has no entry in /Opt, so its export value is its state, "1". When it becomes
  // "B", the list has to grow by one place, and (A) must keep the first.
  PdfRoh roh = mit({knopf("0", "/Parent 20 0 R"), knopf("1", "/Parent 20 0 R")},
                   "20 0 obj << /FT /Btn /Ff 49152 /T (Wahl) /Opt [(A)] /Kids [10 0 R 11 0 R] >> endobj\n");
  const FormFeldPtr a = gelesen({.name = "Wahl", .typ = FeldTyp::optionsfeld, .exportwert = "A"});
  const FormFeldPtr b = gelesen({.name = "Wahl", .typ = FeldTyp::optionsfeld, .exportwert = "1"});
  AcroFormAuftrag auftrag;
  auftrag.umgebauteFelder = {{"Wahl", {a, b->kopie([](FeldDaten& f) {
                                         f.exportwert = "B";
                                         f.umgebaut = true;
                                       })}}};
  acroFormSchreiben(roh, auftrag);
  EXPECT_EQ(roh.objekt(20)["/Opt"], PdfWert::aus("[(A) (B)]"));
}

// Field 10 has neither /FT nor /DA but inherits both from "Adresse". Whatever its new name, it
// must still have them afterwards, and "Land" must not move.
TEST(AcroForm, NamenWandernMitIhrenTeilen) {
  struct Fall {
    const char* neu;
    std::vector<std::string> felder;
  };
  // In turn: the group stays, the field goes to the top, a group "Person" is made for it, and
  // twice no group can be had.
  const Fall faelle[] = {
      {"Adresse.Stadt", {"Adresse.Stadt", "Adresse.Land"}},
      {"Stadt", {"Stadt", "Adresse.Land"}},
      {"Person.Ort", {"Person.Ort", "Adresse.Land"}},
      {"Adresse.Land.Ort", {"Adresse.Land.Ort", "Adresse.Land"}},  // a field cannot hold others: the name in one piece
      {"Adresse.", {"Adresse.", "Adresse.Land"}},                  // nor has a part no name
  };
  for (const Fall& fall : faelle) {
    PdfRoh roh = mit({widget("/T (Ort) /Parent 20 0 R"), widget("/FT /Tx /T (Land) /Parent 20 0 R")},
                     "20 0 obj << /T (Adresse) /FT /Tx /DA (/F 9 Tf) /Kids [10 0 R 11 0 R] >> endobj\n");
    AcroFormAuftrag auftrag;
    const FormFeldPtr alt = gelesen({.name = "Adresse.Ort"});
    auftrag.umgebauteFelder = {{"Adresse.Ort", {alt->kopie([&](FeldDaten& f) { f.name = fall.neu; })}}};
    acroFormSchreiben(roh, auftrag);
    std::vector<std::string> namen = felder(roh);
    // Exactly once: zero would mean that the field fell out of the tree, two that its old parent
    // still lists it.
    for (const std::string& name : fall.felder) EXPECT_EQ(std::ranges::count(namen, name), 1) << fall.neu << name;
    EXPECT_EQ(roh.geerbt(roh.objekt(10), "/FT").name(), "/Tx");
    EXPECT_EQ(roh.geerbt(roh.objekt(10), "/DA").bytes(), "/F 9 Tf");
  }
}

// 10 to 13 are placeholders, and 14 is a button that is already there. The key in /OstrelFeld
// leads to the new field; "fehlt" is in no entry, and 13 stays a placeholder with its mark.
TEST(AcroForm, NeueFelder) {
  PdfRoh roh =
      mit({"/Subtype /Square /OstrelFeld (f0x0)", "/Subtype /Square /OstrelFeld (f0x1)",
           "/Subtype /Square /OstrelFeld (f0x2)", "/Subtype /Square /OstrelFeld (fehlt)", knopf("A", "/Parent 20 0 R")},
          "20 0 obj << /FT /Btn /T (Wahl) /Ff 49152 /V /A /Kids [14 0 R] >> endobj\n",
          "/AcroForm << /Fields [] /DA (/Eigene 8 Tf) /DR << /Font << /Eigene 40 0 R /Helv 41 0 R >> >> >>");
  AcroFormAuftrag auftrag;
  auftrag.neueFelder = {
      {"f0x0", neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "B", .exportwert = "B"})},
      {"f0x1", neuesFeld({.name = "Neu", .mehrzeilig = true, .pflicht = true, .kamm = true, .ausrichtung = 3})},
      {"f0x2", neuesFeld({.name = "Kreuz", .typ = FeldTyp::kontrollkaestchen, .wert = "", .exportwert = ""})}};
  acroFormSchreiben(roh, auftrag);
  // The new button joins the choice that is there.
  EXPECT_EQ(roh.objekt(20)["/Kids"], PdfWert::aus("[14 0 R 10 0 R]"));
  // /V was /A: the button that was added brings the value with it.
  EXPECT_TRUE(roh.objekt(20)["/V"].istName("/B"));
  // 4096 + 2, for several lines and for a required field. 1 << 24 for the comb is not set here,
  // although `kamm` is on.
  EXPECT_EQ(roh.objekt(11)["/Ff"].ganz(), 4098);
  // /Q has only 0 to 2, so the alignment 3 is written as 2.
  EXPECT_EQ(roh.objekt(11)["/Q"].ganz(), 2);
  EXPECT_TRUE(roh.objekt(12)["/AP"]["/N"].hat("/Ja"));
  EXPECT_TRUE(roh.objekt(13).hat("/OstrelFeld"));
  const PdfWert form = roh.katalog()["/AcroForm"];
  // /Fields was empty in the file and is built from the widgets: the group 20 stands for its two
  // buttons, the others for themselves.
  EXPECT_EQ(form["/Fields"], PdfWert::aus("[20 0 R 11 0 R 12 0 R]"));
  EXPECT_EQ(form["/DA"].bytes(), "/Eigene 8 Tf");
  // The file has a font called /Helv, and its own one stays.
  EXPECT_EQ(form["/DR"]["/Font"]["/Helv"].verweis(), 41);
  // The two fonts of the file and three that were added.
  EXPECT_EQ(form["/DR"]["/Font"].size(), 5u);
}

// On a page that is shown turned, new fields stand upright.
TEST(AcroForm, NeueFelderAufGedrehtenSeiten) {
  // This /Rect is 20 wide and 100 high. With the page turned by 90 degrees people see a field that
  // is 100 wide and 20 high.
  PdfRoh roh = mit({"/Subtype /Square /OstrelFeld (f0x0) /Rect [10 10 30 110]"});
  roh.setzen(3, "/Rotate", 90);
  AcroFormAuftrag auftrag;
  auftrag.neueFelder = {{"f0x0", neuesFeld({.name = "Neu"})}};
  acroFormSchreiben(roh, auftrag);
  const PdfWert feld = roh.objekt(10), bild = roh.aufloesen(feld["/AP"]["/N"]).stromDict();
  EXPECT_EQ(feld["/MK"]["/R"].ganz(), 90);
  EXPECT_EQ(bild["/BBox"], PdfWert::aus("[0 0 100 20]"));
  // Takes a point (x, y) of the picture to (20 - y, x): the corner (100, 20) comes to (0, 100), so
  // the 100 by 20 picture fills the upright rectangle.
  EXPECT_EQ(bild["/Matrix"], PdfWert::aus("[0 1 -1 0 20 0]"));
}

// Values are found by the full name, so the image below the group goes by "Kopf.Logo". "jpeg" is
// no real picture: its size is given beside it, and the bytes only have to arrive unchanged.
TEST(AcroForm, BildUndBarcode) {
  PdfRoh roh = mit({widget("/FT /Btn /T (Logo) /OstrelBildfeld (1) /Parent 20 0 R"),
                    widget("/FT /Btn /T (Code) /OstrelBarcode (qr)")},
                   "20 0 obj << /T (Kopf) /Kids [10 0 R] >> endobj\n");
  AcroFormAuftrag auftrag;
  auftrag.bildWerte = {{"Kopf.Logo", bildfeldWert(std::string("jpeg"), 200, 100)}, {"Code", ""}};
  auftrag.barcodeMarken = {{"Code", "qr\nName"}};
  acroFormSchreiben(roh, auftrag);
  const PdfWert bild = roh.dict(roh.objekt(10)["/AP"]["/N"]);
  // 200 by 100 fits into 20 by 20 as 20 by 10, and (20 - 10) / 2 = 5 puts it in the middle.
  EXPECT_EQ(roh.stromDaten(bild)->text(), "q 20 0 0 10 0 5 cm /Bild Do Q");
  EXPECT_EQ(roh.dict(bild["/Resources"]["/XObject"]["/Bild"]).stromAnsicht()->daten.text(), "jpeg");
  EXPECT_EQ(roh.objekt(11)["/OstrelBarcode"].text(), "qr\nName");
}

// Two signature fields share the value 20: one is a single object with its widget, the other
// stands above its widget as 22. The text field 12 only mentions /ByteRange within a string and
// must stay whole. 13 is a picture of a signature.
TEST(AcroForm, SignaturenVerschwinden) {
  PdfRoh roh = mit({widget("/FT /Sig /T (s) /V 20 0 R /AP << /N 21 0 R >>"), widget("/Parent 22 0 R"),
                    widget("/FT /Tx /T (t) /V (bleibt) /Contents (/ByteRange [0 1 2 3])"),
                    "/Subtype /Stamp /OstrelSignaturbild (s) /Contents (auch hier)"},
                   "20 0 obj << /Type /Sig /ByteRange [0 1 2 3] >> endobj\n"
                   "22 0 obj << /FT /Sig /T (z) /V 20 0 R /Kids [11 0 R] >> endobj\n",
                   "/Perms << /DocMDP 20 0 R >>");
  AcroFormAuftrag auftrag;
  auftrag.ohneSignaturen = true;
  acroFormSchreiben(roh, auftrag);
  // acroFormSchreiben empties the fields and drops /Perms; the dictionary 20 and the picture are
  // left for this call, which comes after it.
  signaturResteTilgen(roh);
  EXPECT_FALSE(roh.objekt(10).hat("/V"));
  EXPECT_FALSE(roh.objekt(22).hat("/V"));
  EXPECT_EQ(roh.objekt(12)["/V"].text(), "bleibt");
  EXPECT_FALSE(roh.katalog().hat("/Perms"));
  EXPECT_TRUE(roh.mitSchluessel("/ByteRange").empty());
  // The four numbers are still there, but under a key by which the dictionary no longer counts as
  // a signature.
  EXPECT_EQ(roh.objekt(20)["/OstrelAlt"].size(), 4u);
  EXPECT_EQ(roh.objekt(12)["/Contents"].text(), "/ByteRange [0 1 2 3]");
  // Written as a whole, the file leaves out the old signature and the text of its picture.
  const std::string neu(roh.schreiben().text());
  EXPECT_EQ(neu.find("/Type /Sig"), std::string::npos);
  EXPECT_EQ(neu.find("auch hier"), std::string::npos);
}

TEST(FeldBilder, Zeichnen) {
  // Brackets get a backslash, and ä, € and – become their WinAnsi codes in octal. Ω has no place
  // in that encoding and turns into a question mark.
  EXPECT_EQ(winAnsiText("a(b)ä€–Ω"), "(a\\(b\\)\\344\\200\\226?)");
  // 0x33, 0x66 and 0xCC are 51, 102 and 204 of 255. The leading FF does not show in the result.
  EXPECT_EQ(pdfFarbe(0xFF3366CC), "0.2 0.4 0.8");
  // Four curves around (10, 10). The control points lie 5.25 from the middle, about 0.5523 times
  // the radius 9.5, which is the usual factor for a quarter circle.
  EXPECT_EQ(pdfKreis(10, 10, 9.5),
            "19.5 10 m 19.5 15.25 15.25 19.5 10 19.5 c 4.75 19.5 0.5 15.25 0.5 10 c 0.5 4.75 4.75 0.5 10 0.5 c "
            "15.25 0.5 19.5 4.75 19.5 10 c h");
  const FormFeldPtr feld = neuesFeld({.beschriftung = "",
                                      .schriftgroesse = 12,
                                      .rahmenfarbe = 0xFF0000FF,
                                      .rahmenbreite = 1,
                                      .rahmenart = "gestrichelt"});
  // A line is drawn half to each side of its path. With a width of 1 the frame moves in by 0.5,
  // which leaves 99 by 19 of 100 by 20 and keeps the line inside the field.
  EXPECT_EQ((FeldBilder{*feld, 100, 20}.rahmen()), "0 0 1 RG 1 w [3] 0 d 0.5 0.5 99 19 re S");
  EXPECT_NE((FeldBilder{*feld, 100, 30}.schaltflaeche().find("44 10.8 Td (OK) Tj")), std::string::npos);
}

}  // namespace
}  // namespace ostrel
