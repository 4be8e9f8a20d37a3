#include "data/pdfium/formular_schreiben.h"

#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdfium/anmerkungen_lesen.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Fields of all kinds on one page whose visible box does not begin at the origin. Objects start at 6.
Bytes formular() {
  const std::string aussehen = " /AP << /N << /An 20 0 R /Off 20 0 R >> >>";
  const auto feld = [](const std::string& eintraege, int y, int breite = 200) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /P 4 0 R /DA (/Helv 12 Tf 0 g) /Rect [120 " + std::to_string(y) +
           ' ' + std::to_string(120 + breite) + ' ' + std::to_string(y + 20) + "] " + eintraege + " >>";
  };
  return testPdf(
      {{"",
        "/MediaBox [0 0 600 800] /CropBox [100 50 500 750] /Annots [7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 14 0 R "
        "15 0 R 16 0 R]"}},
      {"<< /T (Person) /Kids [7 0 R 8 0 R] >>", feld("/FT /Tx /T (Name) /Parent 6 0 R /TU (Ihr Name) /MaxLen 30", 700),
       feld("/FT /Tx /T (Notiz) /Parent 6 0 R /Ff 4096 /V (alt)", 670),
       feld("/FT /Ch /Ff 393216 /T (Land) /Opt [[(DE) (Deutschland)] [(AT) (Austria)]] /V (DE)", 640),
       feld("/FT /Ch /T (Liste) /Opt [(eins) (zwei) (drei)] /V (eins)", 610),
       feld("/FT /Btn /T (Haken) /AS /Off" + aussehen, 580, 20),
       feld("/FT /Ch /Ff 131072 /T (Fest) /Opt [(rot) (blau)] /V (rot)", 550),
       "<< /FT /Btn /Ff 49152 /T (Wahl) /V /0 /Opt [(Gr\\366\\337e eins) (zwei)] /Kids [14 0 R 15 0 R] >>",
       feld("/Parent 13 0 R /AS /0 /AP << /N << /0 20 0 R /Off 20 0 R >> >>", 520, 20),
       feld("/Parent 13 0 R /AS /Off /AP << /N << /1 20 0 R /Off 20 0 R >> >>", 490, 20),
       feld(
           "/FT /Tx /T (Betrag) /Q 2 /AA << /F << /S /JavaScript /JS (AFNumber_Format\\(2, 2, 0, 0, \"\", true\\);) >> "
           ">>",
           460),
       "null", "null", "null", strom("", "/Type /XObject /Subtype /Form /BBox [0 0 20 20]")},
      "/AcroForm << /Fields [6 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R 16 0 R] /DR << /Font << /Helv 3 0 R >> >> >>");
}

std::vector<FormFeldPtr> felder(const Bytes& pdf) {
  return abwarten(anmerkungenEinlesen(abwarten(PdfDocument::openData(pdf)))).felder[0];
}

Bytes ausgefuellt(const Bytes& pdf, FeldWerte werte) {
  const auto roh = std::make_shared<PdfRoh>(pdf);
  abwarten(formularAusfuellen(roh, std::move(werte)));
  return roh->nachtragen();
}

FormFeldPtr feld(const Bytes& pdf, const std::string& name) {
  for (const FormFeldPtr& f : felder(pdf))
    if (f->name == name) return f;
  ADD_FAILURE() << name;
  return neuesFeld({});
}

TEST(Formular, Lesen) {
  const std::vector<FormFeldPtr> alle = felder(formular());
  ASSERT_EQ(alle.size(), 9u);
  const FormFeld &name = *alle[0], &land = *alle[2], &eins = *alle[6], &zwei = *alle[7], &betrag = *alle[8];
  EXPECT_EQ(name.name, "Person.Name");
  EXPECT_EQ(name.rechteck, (PdfRechteck{20, 650, 220, 670}));
  EXPECT_EQ(name.hinweis, "Ihr Name");
  EXPECT_EQ(name.maxLaenge, 30);
  EXPECT_EQ(name.schriftgroesse, 12);
  EXPECT_FALSE(name.neu || name.geaendert() || name.bewegt());
  EXPECT_TRUE(alle[1]->mehrzeilig);
  EXPECT_EQ(land.typ, FeldTyp::menue);
  EXPECT_EQ(land.wert, "DE");
  EXPECT_EQ(land.auswahlText(land.wert), "Deutschland");
  EXPECT_EQ(alle[4]->wert, "Off");
  EXPECT_EQ(eins.typ, FeldTyp::optionsfeld);
  EXPECT_TRUE(eins.an());
  EXPECT_EQ(eins.exportwert, "Größe eins");
  EXPECT_FALSE(zwei.an());
  EXPECT_EQ(zwei.wert, "Größe eins");  // that of the group
  EXPECT_EQ(betrag.nachkomma, 2);
  EXPECT_EQ(betrag.ausrichtung, 2);
}

TEST(Formular, KreuzMitMehrerenZustaenden) {
  const std::vector<FormFeldPtr> alle = felder(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                                                       {"<< /Type /Annot /Subtype /Widget /FT /Btn /T (Ja) /V /ja /AS "
                                                        "/ja /Rect [10 10 20 20] /AP << /N << /0 7 0 R /Off 7 "
                                                        "0 R /ja 7 0 R >> >> >>",
                                                        strom("", "/Type /XObject /Subtype /Form /BBox [0 0 10 10]")},
                                                       "/AcroForm << /Fields [6 0 R] >>"));
  ASSERT_EQ(alle.size(), 1u);
  EXPECT_TRUE(alle[0]->an());
  EXPECT_EQ(alle[0]->exportwert, "ja");
}

TEST(Formular, AusgefuelltesStehtInDerDateiUndAufDerSeite) {
  const Bytes alt = formular();
  const auto roh = std::make_shared<PdfRoh>(alt);
  acroFormSchreiben(*roh, {.schalterWerte = {{"Haken", "An"}, {"Wahl", "zwei"}}, .bestand = true});
  abwarten(formularAusfuellen(roh, {{"Person.Name", "Şahin – 5 €"},
                                    {"Person.Notiz", "eins\nzwei"},
                                    {"Land", "Österreich"},
                                    {"Liste", "drei"},
                                    {"Fest", "grün"},
                                    {"Fehlt", "x"}}));
  const Bytes neu = roh->nachtragen();
  EXPECT_EQ(feld(neu, "Person.Name")->wert, "Şahin – 5 €");
  EXPECT_EQ(feld(neu, "Person.Notiz")->wert, "eins\nzwei");
  EXPECT_EQ(feld(neu, "Land")->wert, "Österreich");
  EXPECT_EQ(feld(neu, "Liste")->wert, "drei");
  EXPECT_TRUE(feld(neu, "Haken")->an());
  EXPECT_EQ(feld(neu, "Fest")->wert, "grün");
  EXPECT_EQ(feld(neu, "Wahl")->wert, "zwei");
  ausgabe("qpdf --check {}", neu);
  const std::string text = ausgabe("pdftotext -layout {} -", neu);
  for (const char* t : {"Şahin – 5 €", "eins", "zwei", "Österreich", "drei", "grün"})
    EXPECT_NE(text.find(t), std::string::npos) << t << "\n" << text;

  EXPECT_EQ(ausgefuellt(alt, {}).data(), alt.data());
}

TEST(Formular, DieErsteZeileHatPlatzFuerUmlaute) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 200 100] /Annots [6 0 R]"}},
                            {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Ff 4096 /T (a) /Rect [20 20 180 80] "
                             "/DA (/F1 20 Tf 0 g) >>"},
                            "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
  const auto hoehe = [&](const std::string& wert) {
    const Bild b = gemalt(ausgefuellt(pdf, {{"a", wert}})).at(0);
    int oben = b.hoehe, unten = 0;
    for (int y = 0; y < b.hoehe; ++y)
      for (int x = 0; x < b.breite; ++x)
        if (b.pixel(x, y)[0] < 128) oben = std::min(oben, y), unten = y;
    return double(unten - oben) / b.hoehe * 100;
  };
  EXPECT_NEAR(hoehe("A"), 14, 1.5);
  EXPECT_NEAR(hoehe("Ä"), 18, 1.5);
}

TEST(Formular, ListenZeigenWasGewaehltIstMenuesKeinenPfeil) {
  std::string eintraege;
  for (int i = 0; i < 30; ++i) eintraege += "(Ort " + std::to_string(i) + ") ";
  const Bytes pdf = testPdf(
      {{"", "/MediaBox [0 0 200 200] /Annots [6 0 R 7 0 R]"}},
      {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Ch /T (a) /Rect [20 100 180 180] /Opt [" + eintraege + "] >>",
       "<< /Type /Annot /Subtype /Widget /F 4 /FT /Ch /Ff 131072 /T (b) /Rect [20 20 180 60] /Opt [[(22) (Wien)]] >>"},
      "/AcroForm << /Fields [6 0 R 7 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>");
  const Bytes neu = ausgefuellt(pdf, {{"a", "Ort 25"}, {"b", "22"}});
  const std::string text = ausgabe("pdftotext {} -", neu);
  EXPECT_NE(text.find("Ort 25"), std::string::npos);
  EXPECT_NE(text.find("Wien"), std::string::npos);
  EXPECT_EQ(feld(neu, "b")->typ, FeldTyp::menue);
  const Bild b = gemalt(neu).at(0);
  EXPECT_EQ(b.pixel(b.breite * 86 / 100, b.hoehe * 80 / 100)[0], 255);
}

TEST(Formular, FordertNachDemAusfuellenKeineNeuenBilder) {
  const std::string rest = " /Type /Annot /Subtype /Widget /F 4 /DA (/F1 12 Tf 0 g)";
  const auto fertig = [&](const std::string& knopf, const std::string& signiert) {
    const Bytes pdf = testPdf(
        {{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
        {"<< /FT /Tx /T (a) /Rect [10 10 100 30]" + rest + " >>",
         "<< /FT /Tx /T (b) /V (schon da) /Rect [10 40 100 60] /AP << /N 10 0 R >>" + rest + " >>",
         "<< /FT /Tx /T (c) /V (7) /Rect [10 70 100 90] /AP << /N 10 0 R >> /AA << /F << /S /JavaScript /JS "
         "(AFNumber_Format\\(2, 2, 0, 0, \"\", true\\);) >> >>" +
             rest + " >>",
         "<< /FT /Btn /Ff 65536 /T (d) /Rect [10 100 100 120] " + knopf + rest + " >>",
         strom("/Tx BMC BT /F1 12 Tf 2 5 Td (alt) Tj ET EMC",
               "/Type /XObject /Subtype /Form /BBox [0 0 90 20] /Resources << /Font << /F1 3 0 R >> >>")},
        "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R 9 0 R] /NeedAppearances true /DR << /Font << /F1 3 0 R >> >> " +
            signiert + " >>");
    const auto roh = std::make_shared<PdfRoh>(pdf);
    abwarten(feldbilderErgaenzen(roh));
    abwarten(formularAusfuellen(roh, {{"a", "neu"}}));
    const Bytes neu = roh->nachtragen();
    const PdfDatei datei(neu);
    return std::pair(datei.dict(datei.katalog()["/AcroForm"]).hat("/NeedAppearances"), ausgabe("pdftotext {} -", neu));
  };
  const auto [verlangt, text] = fertig("/AP << /N 10 0 R >>", "");
  EXPECT_FALSE(verlangt);
  EXPECT_NE(text.find("neu"), std::string::npos);
  EXPECT_NE(text.find("schon da"), std::string::npos) << "the old picture showed something else";
  EXPECT_NE(text.find("7,00"), std::string::npos) << "in the format that the form asks for";
  EXPECT_FALSE(fertig("", "/SigFlags 3").first) << "nobody has signed it";
}

// Fields that merely get their picture keep what the file says, however it says it.
TEST(Formular, NeueBilderAendernKeineWerte) {
  const std::string rest = " /Type /Annot /Subtype /Widget /F 4 /DA (/F1 12 Tf 0 g) /Rect ";
  const Bytes pdf = testPdf(
      {{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R 9 0 R 10 0 R]"}},
      {"<< /FT /Tx /T (a)" + rest + "[10 10 100 30] >>", "<< /FT /Tx /T (b) /V (eins)" + rest + "[10 40 100 60] >>",
       "<< /FT /Tx /T (b) /V (zwei)" + rest + "[10 70 100 90] >>",
       "<< /FT /Ch /Ff 131072 /T (c) /V (x1) /Opt [[(x1) (Ja)] [(x2) (Ja)]]" + rest + "[10 100 100 120] >>",
       "<< /Parent 11 0 R" + rest + "[110 100 200 120] >>",
       "<< /FT /Tx /T (d) /V (reich\\rlich) /RV (<b>reich</b>) /Kids [10 0 R] >>"},
      "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R 9 0 R 11 0 R] /NeedAppearances true /DR << /Font << /F1 3 0 R >> >> >>");
  const auto roh = std::make_shared<PdfRoh>(pdf);
  abwarten(feldbilderErgaenzen(roh));
  abwarten(formularAusfuellen(roh, {{"a", "neu"}}));
  const PdfDatei alt(pdf), neu(roh->nachtragen());
  EXPECT_EQ(neu.objekt(6)["/V"].text(), "neu");
  EXPECT_TRUE(neu.objekt(9).hat("/AP"));
  for (int i = 7; i <= 11; ++i)
    for (const char* k : {"/V", "/RV"}) EXPECT_EQ(neu.objekt(i)[k], alt.objekt(i)[k]) << i;
}

// Word processors call a ticked box "Yes", whatever its picture is called.
TEST(Formular, ABoxThatAsksToBeDrawnIsTickedAsItSays) {
  const std::string bild = strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]");
  for (const std::string zustand : {"Yes", "Off"}) {
    const auto roh = std::make_shared<PdfRoh>(
        testPdf({{"", "/Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (a) /Rect [10 10 24 24] /DV /Yes /V /" + zustand +
                     " /AS /" + zustand + " /AP << /N << /ja 7 0 R /Off 7 0 R >> >> >>",
                 bild},
                "/AcroForm << /Fields [6 0 R] /NeedAppearances true >>"));
    abwarten(feldbilderErgaenzen(roh));
    const FormFeldPtr kasten = feld(roh->nachtragen(), "a");
    EXPECT_EQ(kasten->an(), zustand == "Yes");
    EXPECT_FALSE(kasten->geaendert());
  }
}

// Some programs draw it within the text.
TEST(Formular, FieldsKeepTheirFrameWhenTheirTextChanges) {
  const auto roh = std::make_shared<PdfRoh>(
      testPdf({{"", "/Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /Rect [10 10 99 24] /DA (/F1 10 Tf 0 g) /V (alt) "
               "/MK << /BC [1 0 0] >> /AP << /N 7 0 R >> >>",
               strom("/Tx BMC q 1 0 0 RG 0 0 89 14 re s BT /F1 10 Tf (alt) Tj ET Q EMC",
                     "/Type /XObject /Subtype /Form /BBox [0 0 89 14]")},
              "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>"));
  abwarten(formularAusfuellen(roh, {{"a", "neu"}}));
  const std::string bild(roh->stromDaten(roh->dict(roh->objekt(6)["/AP"])["/N"])->text());
  EXPECT_NE(bild.find("1 0 0 RG"), std::string::npos) << bild;
}

// Some programs write a correction into the place where it was typed, and leave the field's value.
TEST(Formular, CorrectionsInOnePlaceAreTheFieldsValue) {
  const auto platz = [](const std::string& wert, int bild) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /Parent 6 0 R /Rect [10 10 99 24] /AP << /N " + std::to_string(bild) +
           " 0 R >> " + wert + " >>";
  };
  const auto bild = [](const std::string& text) {
    return strom("/Tx BMC BT /F1 10 Tf (" + text + ") Tj ET EMC",
                 "/Type /XObject /Subtype /Form /BBox [0 0 89 14] /Resources << /Font << /F1 3 0 R >> >>");
  };
  const std::tuple<std::string, std::string, std::string, std::string> faelle[] = {
      {"/V (neu)", "neu", "", "neu"}, {"/V (neu)", "neu", "/V (neu)", "neu"},
      {"/V (neu)", "alt", "", "alt"},  // the other way round: another program has set the field since
      {"/V (neu)", "lt", "", "alt"},   // and lost a letter
      {"/V ()", "", "", ""},          {"/V (neu)", "neu", "/V (noch neuer)", "neu"}};
  for (const auto& [hier, gezeigt, dort, soll] : faelle) {
    SCOPED_TRACE(hier + gezeigt + dort);
    const Bytes pdf = testPdf({{"", "/Annots [7 0 R 8 0 R]"}},
                              {"<< /FT /Tx /T (a) /V (alt) /DA (/F1 10 Tf 0 g) /Kids [7 0 R 8 0 R] >>", platz(hier, 9),
                               platz(dort, dort.empty() ? 10 : 9), bild(gezeigt), bild("alt")},
                              "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
    const auto gelesen = felder(pdf);
    EXPECT_EQ(gelesen[0]->wert, soll);
    if (dort != "/V (noch neuer)") {
      EXPECT_EQ(gelesen[1]->wert, soll);
    }
    EXPECT_TRUE(gelesen[0]->geaendert()) << "values of single places go";
    const Bytes gespeichert = ausgefuellt(pdf, {{"a", soll}});
    EXPECT_EQ(PdfRoh(gespeichert).objekt(6)["/V"].text(), soll);
    EXPECT_FALSE(felder(gespeichert)[1]->geaendert());
  }
}

// Who takes back a consent on one page has taken it back, though another program has left the tick on the next.
TEST(Formular, ABoxIsOffWhenItsFieldSaysSo) {
  const auto kasten = [](const std::string& zustand) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /Parent 6 0 R /Rect [10 10 24 24] /AS /" + zustand +
           " /AP << /N << /On 9 0 R /Off 9 0 R >> >> >>";
  };
  const std::tuple<const char*, const char*, const char*, bool> faelle[] = {{"/Off", "Off", "On", false},
                                                                            {"/Off", "On", "On", true},
                                                                            {"/On", "Off", "On", true},
                                                                            {"/Off", "Off", "Off", false}};
  for (const auto& [wert, hier, dort, an] : faelle) {
    const auto gelesen =
        felder(testPdf({{"", "/Annots [7 0 R 8 0 R]"}},
                       {std::string("<< /FT /Btn /T (a) /Kids [7 0 R 8 0 R] /V ") + wert + " >>", kasten(hier),
                        kasten(dort), strom("0 0 5 5 re f", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                       "/AcroForm << /Fields [6 0 R] >>"));
    EXPECT_TRUE(gelesen[0]->an() == an && gelesen[1]->an() == an) << wert << hier << dort;
  }
}

// Some programs draw "Łukasz" as "ukasz".
TEST(Formular, LettersThatAPictureLacksAreDrawn) {
  for (const auto& [wert, kodierung, fehlt] :
       {std::tuple{"<FEFF01410075>", "/WinAnsiEncoding", true},
        {"<FEFF01410075>", "/Identity-H /Subtype /Type0", false},
        {"<FEFF01410075>", "<< /Differences [1 /Lslash] >> /Subtype /Type1", true},
        {"(Anna)", "/WinAnsiEncoding", true},
        {"(u)", "/WinAnsiEncoding", false}}) {
    const auto roh = std::make_shared<PdfRoh>(testPdf(
        {{"", "/Annots [6 0 R]"}},
        {std::string(
             "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /Rect [10 10 99 24] /DA (/F1 10 Tf 0 g) /V ") +
             wert + " /AP << /N 7 0 R >> >>",
         strom(std::string("/Tx BMC BT /F1 10 Tf ") + (fehlt || wert == std::string("(u)") ? "(u)" : "<00010002>") +
                   " Tj ET EMC",
               std::string("/Type /XObject /Subtype /Form /BBox [0 0 89 14] "
                           "/Resources << /Font << /F1 << /Encoding ") +
                   kodierung + " >> >> >>")},
        "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>"));
    EXPECT_EQ(feldbilderFehlen(*roh), fehlt) << wert << kodierung;
    abwarten(feldbilderErgaenzen(roh));
    EXPECT_EQ(roh->geaendert(), fehlt) << wert << kodierung;
    EXPECT_FALSE(feldbilderFehlen(*roh));
  }
}

// Some typesetters make a field of each button, and all say which one is on.
TEST(Formular, ButtonsWithFieldsOfTheirOwnAgree) {
  const auto knopf = [](const std::string& zustand, const std::string& jetzt) {
    return "<< /Type /Annot /Subtype /Widget /FT /Btn /Ff 49152 /T (a) /V /x /Rect [10 10 24 24] /AP << /N << /" +
           zustand + " 9 0 R >> >> " + jetzt + " >>";
  };
  for (const auto& [ein, aus] : {std::pair{"", ""}, {"/AS /x", "/AS /Off"}}) {
    const auto gelesen = felder(testPdf({{"", "/Annots [6 0 R 7 0 R 8 0 R]"}},
                                        {knopf("x", ein), knopf("y", aus), knopf("z", aus),
                                         strom("0 0 5 5 re f", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                                        "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] >>"));
    EXPECT_TRUE(gelesen[0]->an());
    for (const FormFeldPtr& f : gelesen) EXPECT_FALSE(f->geaendert()) << f->exportwert << aus;
  }
}

TEST(Formular, NamesOfStatesInOtherBytesAreTheSame) {
  for (const char* jetzt : {"/#DCberweisung", "/Off"}) {
    const auto roh = std::make_shared<PdfRoh>(testPdf(
        {{"", "/Annots [7 0 R 8 0 R]"}},
        {"<< /FT /Btn /Ff 49152 /T (a) /V /#DCberweisung /Kids [7 0 R 8 0 R] >>",
         std::string("<< /Type /Annot /Subtype /Widget /Parent 6 0 R /Rect [10 10 24 24] /AS ") + jetzt +
             " /AP << /N << /#C3#9Cberweisung 9 0 R /Off 9 0 R >> >> >>",
         "<< /Type /Annot /Subtype /Widget /Parent 6 0 R /Rect [30 10 44 24] /AS /Off /AP << /N << /Bar 9 0 R /Off "
         "9 0 R >> >> >>",
         strom("0 0 5 5 re f", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
        "/AcroForm << /Fields [6 0 R] >>"));
    EXPECT_TRUE(feldbilderFehlen(*roh));
    abwarten(feldbilderErgaenzen(roh));
    EXPECT_FALSE(feldbilderFehlen(*roh));
    const auto gelesen = felder(roh->nachtragen());
    EXPECT_TRUE(gelesen[0]->an()) << jetzt;
    EXPECT_EQ(gelesen[0]->exportwert, "Überweisung");
    EXPECT_FALSE(gelesen[0]->geaendert() || gelesen[1]->an());
  }
}

// Scripts write values and forget the pictures: the value counts. What others have drawn in their own way stays.
TEST(Formular, PicturesOfOtherValuesAreDrawnAnew) {
  const auto format = [](const std::string& js) { return " /AA << /F << /S /JavaScript /JS (" + js + ") >> >>"; };
  const std::string zahl = format("AFNumber_Format\\(2, 2, 0, 0, \"\", true\\);"),
                    datum = format("AFDate_FormatEx\\(\"dd.mm.yyyy\"\\);"), eigenes = format("meins\\(\\);"),
                    menue = " /FT /Ch /Ff 131072 /Opt [[(01) (Nord)] [(02) (Ost)]]";
  const std::tuple<std::string, std::string, std::string, bool> faelle[] = {
      {"(Anna)", "Anna", "", false},
      {"(Anna)", "Berta", "", true},
      {"()", "Berta", "", true},  // emptied
      {"(12,5)", "125", "", true},
      {"(21)", "12", "", true},
      {"(1234.50)", "1.234,50", zahl, false},
      {"(1234.50)", "1234.50", zahl, false},
      {"(-5)", "5,00", zahl, true},
      {"(1.2.2027)", "01.02.2027", datum, false},
      {"(01.02.2027)", "02.01.2027", datum, true},
      {"()", "02.01.2027", datum, true},
      {"(7)", "sieben", eigenes, false},  // a script of the form draws it
      {"(01)", "Nord", menue, false},
      {"(01)", "01", menue, true},
      {"(02)", "Nord", menue, true}};
  for (const auto& [wert, gezeigt, rest, anders] : faelle) {
    const std::string art = rest == menue ? "" : " /FT /Tx";
    const PdfRoh roh(
        testPdf({{"", "/Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /F 4 /T (a) /Rect [10 10 99 24] /DA (/F1 10 Tf 0 g) /V " + wert +
                     art + rest + " /AP << /N 7 0 R >> >>",
                 strom("/Tx BMC BT /F1 10 Tf (" + gezeigt + ") Tj ET EMC",
                       "/Type /XObject /Subtype /Form /BBox [0 0 89 14] /Resources << /Font << /F1 3 0 R >> >>")},
                "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>"));
    EXPECT_EQ(feldbilderFehlen(roh), anders) << wert << " " << gezeigt << rest;
  }
}

// Set aside within a text, the font of single letters leads PDFium back to where the text began.
TEST(Formular, LettersDoNotLieOnEachOther) {
  for (const auto& [text, fehlt] : {std::pair{"q BT /F1 10 Tf (A) Tj q /F2 10 Tf (y) Tj Q (e) Tj ET Q", true},
                                    {"q BT /F1 10 Tf (Aye) Tj ET Q BT ET", false}})
    for (const char* signatur : {"", " 8 0 R"}) {
      const auto roh = std::make_shared<PdfRoh>(testPdf(
          {{"", "/Annots [6 0 R]"}},
          {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /Rect [10 10 99 24] /V (Aye) /AP << /N 7 0 R >> >>",
           strom(std::string("/Tx BMC ") + text + " EMC",
                 "/Type /XObject /Subtype /Form /BBox [0 0 89 14] /Resources << "
                 "/Font << /F1 3 0 R /F2 3 0 R >> >>"),
           "<< /FT /Sig /T (s) /V << /Type /Sig >> >>"},
          std::string("/AcroForm << /Fields [6 0 R") + signatur + "] >>"));
      const auto ohneBild = [&] {
        return wertOhneBild(*roh, roh->objekt(6), *neuesFeld({.name = "a", .wert = "Aye"}));
      };
      EXPECT_EQ(feldbilderFehlen(*roh), fehlt) << text;
      EXPECT_EQ(ohneBild(), fehlt) << text;
      abwarten(feldbilderErgaenzen(roh, {.auchSignierte = true}));
      EXPECT_FALSE(ohneBild());
      const PdfWert bild = roh->wert(roh->dict(roh->objekt(6)["/AP"]), "/N");
      if (fehlt) {
        EXPECT_EQ(roh->stromDaten(bild)->text(),
                  "/Tx BMC q BT /F1 10 Tf (A) Tj  /F2 10 Tf (y) Tj /F1 10 Tf (e) Tj ET Q EMC");
      }
    }
}

// Typed in a program without formats, "12.500" is no twelve and a half.
TEST(Formular, ThePageTellsWhatAnAmountMeans) {
  for (const auto& [gezeigt, wert] : {std::pair{"12.500", "12500"}, {"12,50", "12,500"}}) {
    const Bytes pdf = testPdf(
        {{"", "/Annots [6 0 R]"}},
        {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /Rect [10 10 99 24] /V (12.500) /AP << /N 7 0 R >> "
         "/AA << /F << /S /JavaScript /JS (AFNumber_Format\\(2, 2, 0, 0, \"\", true\\);) >> >> >>",
         strom(std::string("/Tx BMC BT /F1 10 Tf (") + gezeigt + ") Tj ET EMC",
               "/Type /XObject /Subtype /Form /BBox [0 0 89 14] /Resources << /Font << /F1 3 0 R >> >>")},
        "/AcroForm << /Fields [6 0 R] >>");
    EXPECT_EQ(feld(pdf, "a")->wert, wert);
    EXPECT_EQ(feld(pdf, "a")->geaendert(), std::string_view(wert) == "12500") << "others add it up, too";
  }
}

TEST(Formular, ValuesBelowThePictureOfAnEmptyFieldAreDrawn) {
  for (const auto& [wert, rest, fehlt] :
       {std::tuple{"(Anna)", "", true},
        {"()", "", false},
        {"( )", "", false},
        {"(1.5)", "/AA << /F << /S /JavaScript /JS (AFNumber_Format\\(2, 2\\);) >> >>", true},
        {"(0)", "/AA << /F << /S /JavaScript /JS (event.value = '') >> >>", false}}) {
    const PdfRoh roh(
        testPdf({{"", "/Annots [6 0 R]"}},
                {std::string("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (a) /Rect [10 10 99 24] /V ") + wert +
                     " /AP << /N 7 0 R >> " + rest + " >>",
                 strom("0 0 89 14 re s /Tx BMC EMC", "/Type /XObject /Subtype /Form /BBox [0 0 89 14]")},
                "/AcroForm << /Fields [6 0 R] >>"));
    EXPECT_EQ(feldbilderFehlen(roh), fehlt) << wert;
  }
}

// Scripts that fill in forms write the value to all buttons of a choice.
TEST(Formular, OfAChoiceTheButtonIsOnThatHasItsValue) {
  const auto knopf = [](const std::string& zustand) {
    return "<< /Type /Annot /Subtype /Widget /F 4 /Parent 8 0 R /Rect [10 10 24 24] /AS /zwei /AP << /N << /" +
           zustand + " 9 0 R /Off 9 0 R >> >> >>";
  };
  const auto roh = std::make_shared<PdfRoh>(
      testPdf({{"", "/Annots [6 0 R 7 0 R]"}},
              {knopf("eins"), knopf("zwei"), "<< /FT /Btn /Ff 49152 /T (a) /V /zwei /Kids [6 0 R 7 0 R] >>",
               strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
              "/AcroForm << /Fields [8 0 R] /NeedAppearances true >>"));
  abwarten(feldbilderErgaenzen(roh));
  EXPECT_EQ(roh->objekt(6)["/AS"].name() + roh->objekt(7)["/AS"].name() + roh->objekt(8)["/V"].name(),
            "/Off/zwei/zwei");
}

// Nothing but its picture says what the box looks like.
TEST(Formular, AFrameThatOnlyThePictureHasIsKept) {
  const auto bild = [](const std::string& merkmale) {
    const auto roh = std::make_shared<PdfRoh>(
        testPdf({{"", "/Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (a) /Rect [10 10 24 24] /V /Off /AS /Off /MK << " +
                     merkmale + " >> /AP << /N << /ja 7 0 R /Off 7 0 R >> >> >>",
                 strom("1 1 12 12 re S", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                "/AcroForm << /Fields [6 0 R] /NeedAppearances true >>"));
    abwarten(feldbilderErgaenzen(roh));
    return std::string(roh->stromDaten(roh->dict(roh->dict(roh->objekt(6)["/AP"])["/N"])["/Off"])->text());
  };
  EXPECT_EQ(bild("/CA (4)"), "1 1 12 12 re S");
  EXPECT_NE(bild("/CA (4) /BC [1 0 0]"), "1 1 12 12 re S");
}

// Its frame may be a part of the picture alone.
TEST(Formular, AResizedBoxKeepsItsPictureAndItsProportions) {
  const std::string bild = strom("0 0 14 14 re S", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]");
  const auto roh = std::make_shared<PdfRoh>(testPdf({{"", "/Annots [6 0 R]"}},
                                                    {"<< /Type /Annot /Subtype /Widget /F 4 /FT /Btn /T (a) /V /Off "
                                                     "/AS /Off /AP << /N << /ja 7 0 R /Off 7 0 R >> >> >>",
                                                     bild},
                                                    "/AcroForm << /Fields [6 0 R] >>"));
  for (const auto& [ort, kasten] : {std::pair{"[10 10 52 24]", "[-14 0 28 14]"},
                                    {"[10 10 24 52]", "[0 -14 14 28]"},
                                    {"[0 0 9 9]", "[0 0 14 14]"}}) {
    roh->setzen(6, "/Rect", PdfWert::aus(ort));
    abwarten(formularAusfuellen(roh, {{"a", "Off"}}));
    const PdfWert bilder = roh->dict(roh->dict(roh->objekt(6)["/AP"])["/N"]);
    for (const char* zustand : {"/ja", "/Off"}) {
      const PdfWert strom = roh->aufloesen(bilder[zustand]);
      EXPECT_EQ(roh->stromDaten(strom)->text(), "0 0 14 14 re S") << zustand;
      EXPECT_EQ(strom.stromDict()["/BBox"], PdfWert::aus(kasten)) << zustand << ort;
    }
  }
}

// PDFium leaves a field as it is when it gets the value that it has: its old picture would be stretched.
TEST(Formular, GleicherWertWirdNeuGesetzt) {
  const std::string bild = strom("/Tx BMC BT /F1 12 Tf 2 5 Td (alt) Tj ET EMC",
                                 "/Type /XObject /Subtype /Form "
                                 "/BBox [0 0 30 20] /Resources << /Font << /F1 3 0 R >> >>");
  const std::string rest = " /Type /Annot /Subtype /Widget /F 4 /DA (/F1 12 Tf 0 g) /AP << /N 8 0 R >> >>";
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R]"}},
                            {"<< /FT /Tx /T (a) /V (alt) /Rect [0 0 300 100]" + rest,
                             "<< /FT /Ch /Ff 131072 /T (b) /Opt [(alt)] /V (alt) /Rect [0 100 300 200]" + rest, bild},
                            "/AcroForm << /Fields [6 0 R 7 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
  const auto dunkel = [](const Bytes& datei) {
    int anzahl = 0;
    const Bild b = gemalt(datei).at(0);
    for (int y = 0; y < b.hoehe; ++y)
      for (int x = 0; x < 250; ++x) anzahl += b.pixel(x, y)[0] < 128;
    return anzahl;
  };
  EXPECT_GT(dunkel(pdf), 2000);
  const Bytes neu = ausgefuellt(pdf, {{"a", "alt"}, {"b", "alt"}});
  EXPECT_LT(dunkel(neu), 400);
  EXPECT_EQ(feld(neu, "a")->wert + feld(neu, "b")->wert, "altalt");
}

TEST(Formular, TextInGedrehtenFeldern) {
  for (const int drehung : {90, 270}) {
    const Bytes pdf = testPdf(
        {{"", "/MediaBox [0 0 200 200] /Annots [6 0 R]"}},
        {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (a) /F 4 /Rect [90 10 110 190] /DA (/F1 12 Tf 0 g) /MK << /R " +
         std::to_string(drehung) + " >> >>"},
        "/AcroForm << /Fields [6 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
    const Bild b = gemalt(ausgefuellt(pdf, {{"a", "Ağrı Dağı"}})).at(0);
    int anzahl = 0;
    for (int y = 0; y < b.hoehe; ++y)
      for (int x = 90; x < 110; ++x) anzahl += b.pixel(x, y)[0] < 128;
    EXPECT_GT(anzahl, 60) << drehung;
  }
}

// Three places of one field, each with its size, colour and turn; two of them have a value of their own.
TEST(Formular, EveryPlaceShowsTheValueInItsOwnWay) {
  const auto ort = [](const char* rechteck, const char* rest) {
    return std::string("<< /Type /Annot /Subtype /Widget /F 4 /Parent 9 0 R /Rect ") + rechteck + rest + " >>";
  };
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 300 200] /Annots [6 0 R 7 0 R 8 0 R]"}},
                            {ort("[10 10 150 30]", " /DA (/F1 9 Tf 0 g) /V (Anna)"),
                             ort("[10 100 290 140]", " /DA (/F1 24 Tf 1 0 0 rg) /V (Anna)"),
                             ort("[270 10 290 90]", " /DA (/F1 9 Tf 0 g) /MK << /R 90 >>"),
                             "<< /FT /Tx /T (a) /V (Anna) /Kids [6 0 R 7 0 R 8 0 R] >>"},
                            "/AcroForm << /Fields [9 0 R] /DR << /Font << /F1 3 0 R >> >> >>");
  const auto zahl = [](const std::string& text, const std::string& wort) {
    int n = 0;
    for (size_t i = 0; (i = text.find(wort, i)) != std::string::npos; ++i) ++n;
    return n;
  };
  for (const char* name : {"Zofia Łukasik", "Anna\u00A0Meier", "Haus 12 3."}) {  // one glyph for "fi" tells nothing
    const Bytes neu = ausgefuellt(pdf, {{"a", name}});
    const std::string text = verbunden(woerter(ausgabe("pdftotext -raw {} -", neu)), " ");
    EXPECT_EQ(zahl(text, ersetzt(name, "\u00A0", " ")), 3) << text;
    const PdfDatei datei(neu);
    for (const int n : {6, 7, 8}) EXPECT_FALSE(datei.objekt(n).hat("/V"));
    EXPECT_EQ(datei.objekt(9)["/V"].text(), name);
  }
  const Bytes leer = ausgefuellt(ausgefuellt(pdf, {{"a", "Anna Meier"}}), {{"a", ""}});
  EXPECT_EQ(getrimmt(ausgabe("pdftotext {} -", leer)), "");
}

// As the save does it: the pages go into a new document, which has no fields above the widgets.
TEST(Formular, GeloeschtesVerschobenesUndNeuesInEinemNeuenDokument) {
  const Bytes alt = formular();
  const auto quelle = abwarten(PdfDocument::openData(alt));
  const auto gelesen = abwarten(anmerkungenEinlesen(quelle)).felder[0];
  const auto neu = abwarten(PdfDocument::createNew());
  neu->setPages(quelle->pages());
  abwarten(neu->assemble());
  const FormFeldPtr datum = neuesFeld({.name = "Datum", .typ = FeldTyp::datum, .rechteck = {20, 100, 120, 120}});
  abwarten(formularVorbereiten(neu, {{0, {{feldMarke(0, 9), datum}}}}, {{0, {gelesen[0], gelesen[6]}}},
                               {{0, {gelesen[1]->verschoben(5, -300)}}}));
  PdfRoh roh(abwarten(neu->encodePdf()));
  acroFormSchreiben(roh, {.neueFelder = {{feldMarke(0, 9), datum}},
                          .seiten = {SeitenHerkunft{0, 1}},
                          .quellen = {{0, std::make_shared<const PdfDatei>(alt)}}});
  const Bytes fertig = roh.schreiben();
  ausgabe("qpdf --check {}", fertig);
  std::vector<std::string> namen;
  for (const FormFeldPtr& f : felder(fertig)) namen.push_back(f->name);
  EXPECT_EQ(namen,
            (std::vector<std::string>{"Person.Notiz", "Land", "Liste", "Haken", "Fest", "Wahl", "Betrag", "Datum"}));
  EXPECT_EQ(feld(fertig, "Person.Notiz")->rechteck, (PdfRechteck{25, 320, 225, 340}));
  EXPECT_EQ(feld(fertig, "Datum")->rechteck, datum->rechteck);
  EXPECT_EQ(feld(fertig, "Wahl")->exportwert, "zwei");
}

}  // namespace
}  // namespace ostrel
