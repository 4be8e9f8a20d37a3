// What form fields show in saved files.
#include <gtest/gtest.h>

#include <algorithm>

#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_datei.h"

namespace ostrel {
namespace {

FormFeldPtr feld(const PdfBearbeitung& b, const std::string& name) {
  for (const FormFeldPtr& f : b.eintraege()[0]->felder)
    if (f->name == name) return f;
  ADD_FAILURE() << name;
  return neuesFeld({});
}

PdfWert aussehen(const PdfDatei& datei, const std::string& name) {
  for (const PdfWert& a : datei.array(datei.seiten()[0].dict["/Annots"]).liste())
    if (datei.feldname(datei.dict(a)) == name) return datei.dict(datei.dict(a)["/AP"])["/N"];
  ADD_FAILURE() << name;
  return {};
}

std::string inhalt(const PdfDatei& datei, const std::string& name) {
  const auto daten = datei.stromDaten(datei.aufloesen(aussehen(datei, name)), 1 << 20);
  return daten ? std::string(daten->text()) : std::string();
}

TEST(FelderSpeichern, Bilder) {
  const auto b = geoeffnet(textSeiten(1));
  const auto wahl = neuesFeld({.name = "Wahl",
                               .typ = FeldTyp::kontrollkaestchen,
                               .rechteck = {10, 10, 30, 30},
                               .wert = "Männlich",
                               .exportwert = "Männlich"});
  const auto code =
      neuesFeld({.name = "Code", .typ = FeldTyp::barcode, .rechteck = {10, 50, 110, 150}, .aktion = "Hallo"});
  const auto text = neuesFeld({.name = "Text",
                               .typ = FeldTyp::text,
                               .rechteck = {10, 200, 110, 220},
                               .wert = "Ada",
                               .rahmenfarbe = 0xFF0000,
                               .rahmenbreite = 0.75});
  b->felderHinzufuegen({{0, {wahl, code, text}}});
  const Bytes pdf = abwarten(b->speichern());
  const auto c = geoeffnet(pdf);
  EXPECT_EQ(feld(*c, "Wahl")->exportwert, "Männlich");
  EXPECT_TRUE(feld(*c, "Wahl")->an());
  const PdfDatei datei(pdf);
  const PdfWert bild =
      datei.dict(datei.dict(datei.aufloesen(aussehen(datei, "Code")).stromDict()["/Resources"])["/XObject"]);
  EXPECT_TRUE(datei.aufloesen(bild["/Bild"]).stromDict()["/ColorSpace"].istName("/DeviceGray"));
  EXPECT_NE(inhalt(datei, "Text").find("1 0 0"), std::string::npos) << inhalt(datei, "Text");  // the border
  EXPECT_NE(inhalt(datei, "Text").find("Ada"), std::string::npos);
  EXPECT_NE(inhalt(datei, "Text").find(" 12 Tf"), std::string::npos) << inhalt(datei, "Text");  // as on the screen

  // A password must not stay readable in its old picture.
  c->feldErsetzen(0, feld(*c, "Text"), feld(*c, "Text")->kopie([](FeldDaten& f) { f.kennwort = f.umgebaut = true; }));
  const PdfDatei danach(abwarten(c->speichern()));
  EXPECT_EQ(inhalt(danach, "Text").find("Ada"), std::string::npos) << inhalt(danach, "Text");
}

// Other programs calculate only what the form lists, and show what stands there.
TEST(FelderSpeichern, NeueBerechnungen) {
  const auto zahl = [](const char* name, double y, const char* wert) {
    return neuesFeld({.name = name, .rechteck = {10, y, 110, y + 20}, .wert = wert});
  };
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {zahl("a", 10, "2"), zahl("b", 40, "3,5")}}});
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->feldHinzufuegen(
      0, neuesFeld({.name = "Summe", .rechteck = {10, 70, 110, 90}, .berechnung = Berechnung{"SUM", {"a", "b"}}}));
  EXPECT_EQ(feld(*c, "Summe")->wert, "5,5");
  const PdfDatei datei(abwarten(c->speichern()));
  const PdfWert folge = datei.array(datei.dict(datei.katalog()["/AcroForm"])["/CO"]);
  ASSERT_EQ(folge.size(), 1u);
  EXPECT_EQ(datei.feldname(datei.dict(folge[0])), "Summe");
  EXPECT_EQ(datei.dict(folge[0])["/V"].text(), "5,5");
}

}  // namespace
}  // namespace ostrel
