// What form fields show in saved files.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "data/dokument/test_dokument.h"
#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/test_schreiben.h"

namespace ostrel {
namespace {

// Looks on the first page only. A missing name fails the test, but a default field comes back, so
// that callers which read through the pointer at once do not crash.
FormFeldPtr feld(const PdfBearbeitung& b, const std::string& name) {
  for (const FormFeldPtr& f : b.eintraege()[0]->felder)
    if (f->name == name) return f;
  ADD_FAILURE() << name;
  return neuesFeld({});
}

// The normal appearance of the first widget with this name on the first page. It may still be a
// reference, so callers resolve it before they read its stream or dictionary.
PdfWert aussehen(const PdfDatei& datei, const std::string& name) {
  for (const PdfWert& a : datei.array(datei.seiten()[0].dict["/Annots"]).liste())
    if (datei.feldname(datei.dict(a)) == name) return datei.dict(datei.dict(a)["/AP"])["/N"];
  ADD_FAILURE() << name;
  return {};
}

// The drawing commands of that appearance, decoded up to 1 MiB. Without stream data the text is
// empty, so a search in it for something expected fails as it should.
std::string inhalt(const PdfDatei& datei, const std::string& name) {
  const auto daten = datei.stromDaten(datei.aufloesen(aussehen(datei, name)), 1 << 20);
  return daten ? std::string(daten->text()) : std::string();
}

// One field of each of three kinds goes through a save. The box has a letter outside ASCII in its
// export value, which must come back unchanged and still match the value, or the box would no
// longer be on.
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
  // The code's appearance draws its picture as an XObject, so the way leads through the resources
  // of the appearance stream to the picture and its colour space.
  const PdfWert bild =
      datei.dict(datei.dict(datei.aufloesen(aussehen(datei, "Code")).stromDict()["/Resources"])["/XObject"]);
  EXPECT_TRUE(datei.aufloesen(bild["/Bild"]).stromDict()["/ColorSpace"].istName("/DeviceGray"));
  // The red 0xFF0000 stands in the drawing commands as the components 1 0 0.
  EXPECT_NE(inhalt(datei, "Text").find("1 0 0"), std::string::npos) << inhalt(datei, "Text");  // the border
  EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("Ada"), std::string::npos);

  // A password must not stay readable in its old picture.
  c->feldErsetzen(0, feld(*c, "Text"), feld(*c, "Text")->kopie([](FeldDaten& f) { f.kennwort = f.umgebaut = true; }));
  EXPECT_EQ(ausgabe("pdftotext {} -", abwarten(c->speichern())).find("Ada"), std::string::npos);
}

// Who empties a form hands it on.
TEST(FelderSpeichern, AnEmptiedFieldKeepsNoOldPicture) {
  // The field is saved without a value first, so that the name is later typed into a field that
  // the file already has.
  auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {neuesFeld({.name = "Name", .rechteck = {10, 200, 110, 220}})}}});
  // The first round saves the empty form, opens it and types the name. The second saves it with
  // the name, opens that and empties the field. So the last save starts from a file in which the
  // name was already drawn.
  for (const char* wert : {"Quastenberg", ""}) {
    b = geoeffnet(abwarten(b->speichern()));
    b->feldWerteSetzen({{"Name", wert}});
  }
  const PdfDatei datei(abwarten(b->speichern()));
  // All objects are searched, not just the field's present appearance, as an old picture could
  // remain under a number that nothing points to any more. Objects without stream data pass.
  for (const int n : datei.nummern()) {
    const auto daten = datei.stromDaten(datei.objekt(n), 1 << 20);
    EXPECT_TRUE(!daten || daten->text().find("5175617374656E") == std::string::npos) << n << daten->text();
  }
  // The appearance itself may stay, but it must no longer draw any picture.
  EXPECT_TRUE(datei.dict(datei.dict(datei.aufloesen(aussehen(datei, "Name")).stromDict()["/Resources"])["/XObject"])
                  .eintraege()
                  .empty());
}

TEST(FelderSpeichern, AnEmptiedFieldKeepsNoPhoto) {
  // Nothing here has to decode the picture: the readable words in it are enough to find it again
  // in the bytes of the file.
  const std::string foto = "\xFF\xD8 the face of the person before \xFF\xD9";
  const auto a = geoeffnet(textSeiten(1));
  a->felderHinzufuegen({{0,
                         {neuesFeld({.name = "Foto",
                                     .typ = FeldTyp::bild,
                                     .rechteck = {10, 100, 110, 220},
                                     .wert = bildfeldWert(Bytes(foto), 10, 10)})}}});
  const Bytes voll = abwarten(a->speichern());
  // Shows that the search can find the photo at all. Without this, its absence at the end would
  // prove nothing.
  EXPECT_TRUE(enthaelt(voll, foto));
  const auto b = geoeffnet(voll);
  // The copy lies 50 units further right and is given the old value expressly, so both fields name
  // the same picture.
  const FormFeldPtr alt = feld(*b, "Foto"),
                    neu = feldKopie(*alt, "Foto", {50, 0})->kopie([&](FeldDaten&f) { f.wert = alt->wert; });
  // Removing and adding form one step. The photo belongs to a field that goes and to one that
  // comes, so clearing up after the first must not take it from the second.
  b->schrittSofort([&] {  // cut, and back elsewhere
    b->felderEntfernen({alt});
    b->feldHinzufuegen(0, neu);
  });
  const Bytes verlegt = abwarten(b->speichern());
  EXPECT_TRUE(enthaelt(verlegt, foto));
  // Finding the bytes is not enough, since they could be left over from the earlier state. Reading
  // the field anew shows that it still leads to them.
  EXPECT_EQ(feld(*geoeffnet(verlegt), "Foto")->wert, alt->wert) << "not only in the old bytes";
  // After the reset no field needs the photo, so the saved file must be free of it as a whole.
  b->formularZuruecksetzen();
  EXPECT_FALSE(enthaelt(abwarten(b->speichern()), foto)) << "nor in an earlier state of the file";
}

TEST(FelderSpeichern, ABoxIsAsThePageShowsIt) {
  // The appearances know the states /ja and /Off, while /V and /AS both say /Yes. No picture
  // belongs to that state, so the box is read as off.
  const auto b =
      geoeffnet(testPdf({{"", "/Annots [6 0 R]"}},
                        {"<< /Type /Annot /Subtype /Widget /FT /Btn /T (Halter) /Rect [10 10 24 24] /V /Yes /AS /Yes "
                         "/AP << /N << /ja 7 0 R /Off 7 0 R >> >> >>",
                         strom("", "/Type /XObject /Subtype /Form /BBox [0 0 14 14]")},
                        "/AcroForm << /Fields [6 0 R] >>"));
  EXPECT_EQ(feld(*b, "Halter")->wert, "Off");
  // Ticked and then cleared, so the value ends where it began although the file still says /Yes.
  // The save must write the state all the same.
  for (const char* wert : {"ja", "Off"}) b->feldWerteSetzen({{"Halter", wert}});
  const PdfDatei datei(abwarten(b->speichern()));
  const PdfWert kaestchen = datei.dict(datei.array(datei.seiten()[0].dict["/Annots"])[0]);
  // /V is the value of the field and /AS the picture that is shown. Both must be corrected, or
  // programs would disagree on whether the box is ticked.
  EXPECT_TRUE(kaestchen["/V"].istName("/Off"));
  EXPECT_TRUE(kaestchen["/AS"].istName("/Off"));
}

// Fields of the same name must become one field with several widgets, also when one of them is
// added only after the file was saved and opened again.
TEST(FelderSpeichern, OneNameIsOneField) {
  const auto kunde = [](double y) { return neuesFeld({.name = "Kunde", .rechteck = {10, y, 110, y + 20}}); };
  const auto b = geoeffnet(textSeiten(2));
  // Two places on two pages are in the file first. The third joins them below, on the second page,
  // and has to find the field that is already there.
  b->felderHinzufuegen({{0, {kunde(10)}}, {1, {kunde(40)}}});
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->feldHinzufuegen(1, kunde(80));
  c->feldWerteSetzen({{"Kunde", "Ada"}});
  const Bytes pdf = abwarten(c->speichern());
  const PdfDatei datei(pdf);
  // The field tree has one root for the name. It holds the value, and the three places hang below
  // it as /Kids.
  const PdfWert felder = datei.array(datei.dict(datei.katalog()["/AcroForm"])["/Fields"]);
  ASSERT_EQ(felder.size(), 1u);
  EXPECT_EQ(datei.array(datei.dict(felder[0])["/Kids"]).size(), 3u);
  EXPECT_EQ(datei.dict(felder[0])["/V"].text(), "Ada");
  const std::string text = ausgabe("pdftotext {} -", pdf);
  // Each inner search starts one character behind the hit before, so the outermost finds something
  // only if the name is shown three times, once for each place.
  EXPECT_NE(text.find("Ada", text.find("Ada", text.find("Ada") + 1) + 1), std::string::npos) << text;
}

// The page in the window has them where they stand now, and nothing where they stood.
TEST(FelderSpeichern, TheViewerFollowsFieldsOfTheFile) {
  const auto b = geoeffnet(textSeiten(1));
  // All three begin at the same spot with their own names as values, and differ only in what
  // happens to them afterwards.
  for (const char* name : {"weg", "dort", "gross"})
    b->feldHinzufuegen(0, neuesFeld({.name = name, .rechteck = {10, 10, 110, 30}, .wert = name}));
  const auto c = geoeffnet(abwarten(b->speichern()));
  // Moves or resizes a field by replacing it with a copy that has another rectangle. The field is
  // looked up anew for each call, as the replacement needs the present one.
  const auto ziehen = [&](const char* name, PdfRechteck r) {
    c->feldErsetzen(0, feld(*c, name), feld(*c, name)->kopie([&](FeldDaten& f) { f.rechteck = r; }));
  };
  c->felderEntfernen({feld(*c, "weg")});
  ziehen("dort", {50, 60, 150, 80});
  ziehen("gross", {10, 100, 300, 130});  // painted above the page
  const auto gezeigt = geoeffnet(abwarten(c->fuerAnzeige(c->stand())));
  // Of three fields, one was removed and one has a new size, which leaves the one that was only
  // moved.
  ASSERT_EQ(gezeigt->alleFelder().size(), 1u);
  EXPECT_EQ(feld(*gezeigt, "dort")->rechteck, (PdfRechteck{50, 60, 150, 80}));
}

// What was typed or stamped there stands in front of them.
TEST(FelderSpeichern, NewFieldsLieBelowTheComments) {
  // The text comment is placed within the rectangle of the fields, so the order of drawing decides
  // whether it can be read.
  const AnmerkungPtr preis =
      neueAnmerkung({.art = AnmerkungsArt::text, .punkte = {{20, 30}}, .text = "12,50", .schriftgroesse = 10});
  const auto b = geoeffnet(textSeiten(1));
  b->anmerkungHinzufuegen(0, preis);
  b->feldHinzufuegen(0, neuesFeld({.name = "a", .rechteck = {10, 10, 110, 40}}));
  // Field a and the comment are in the file before b comes. Simply adding b at the end would put
  // it in front of the comment.
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->feldHinzufuegen(0, neuesFeld({.name = "b", .rechteck = {10, 10, 110, 40}}));
  const PdfDatei datei(abwarten(c->speichern()));
  // Annotations are drawn in the order of /Annots, later ones above earlier ones. The subtypes
  // strung together therefore show the layers from bottom to top.
  std::string arten;
  for (const PdfWert& a : datei.array(datei.seiten()[0].dict["/Annots"]).liste())
    arten += datei.wert(datei.dict(a), "/Subtype").name();
  EXPECT_EQ(arten, "/Widget/Widget/Stamp");
}

// Two answers that are worth nothing are still two answers.
TEST(FelderSpeichern, AChosenButtonIsKnownByItsState) {
  std::vector<FormFeldPtr> knoepfe;
  // The first two buttons share the export value 0. The value therefore names the state: "/1"
  // means the second button alone, where "0" would fit two.
  const char* punkte[] = {"0", "0", "2"};
  for (int i = 0; i < 3; ++i)
    knoepfe.push_back(neuesFeld({.name = "Frage",
                                 .typ = FeldTyp::optionsfeld,
                                 .rechteck = {10, 20.0 * i, 24, 20.0 * i + 14},
                                 .wert = "/1",
                                 .exportwert = punkte[i],
                                 .zustand = "/" + std::to_string(i)}));
  const FormFeldPtr summe = neuesFeld(
      {.name = "Summe", .rechteck = {10, 100, 60, 120}, .wert = "9", .berechnung = Berechnung{"SUM", {"Frage"}}});
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {knoepfe[0], knoepfe[1], knoepfe[2], summe}}});
  // One character for each button or box in the order of the fields, x for on and - for off, so a
  // single comparison also catches a second button that is on by mistake.
  const auto an = [](const PdfBearbeitung& d) {
    std::string aus;
    for (const auto& [seite, f] : d.alleFelder())
      if (f->istAuswahl()) aus += f->an() ? 'x' : '-';
    return aus;
  };
  const auto c = geoeffnet(abwarten(b->speichern()));
  EXPECT_EQ(an(*c), "-x-");
  EXPECT_EQ(feld(*c, "Frage")->exportwert, "0");
  // The third button has the export value 2, so the total becomes 2: the state chooses the button,
  // but its export value is what counts. The 9 from the start must not remain.
  c->feldWerteSetzen({{"Frage", "/2"}});
  EXPECT_EQ(feld(*c, "Summe")->wert, "2");
  EXPECT_EQ(an(*geoeffnet(abwarten(c->speichern()))), "--x");
}

// Numbers from a table must be read with the separators of the fields they go into, since a comma
// can stand for thousands or for decimals.
TEST(FelderSpeichern, TotalsOfATableAreReadAsTheFormWrites) {
  // All three fields share one format with two decimals and the same separator style. Only the
  // total is given a calculation.
  const auto zahl = [](const char* name, double y, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {10, y, 110, y + 20},
                      .nachkomma = 2,
                      .trenner = 0,
                      .berechnung = std::move(rechnung)});
  };
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen(
      {{0, {zahl("Wages", 10), zahl("Tips", 40), zahl("Total", 70, Berechnung{"SUM", {"Wages", "Tips"}})}}});
  // The row has no column for the total, which must be worked out: 12,500 is twelve thousand five
  // hundred here, and with 1,234.50 that makes 13734.50. Taken as a decimal comma, the first would
  // be only 12.5.
  const auto dateien = abwarten(b->formulareAusCsv({{{"Wages", "12,500"}, {"Tips", "1,234.50"}}}, "W"));
  EXPECT_EQ(feld(*geoeffnet(dateien.at(0).daten), "Total")->wert, "13734.50");
  // The value is kept without a separator for thousands, while the page shows it with one.
  EXPECT_NE(ausgabe("pdftotext {} -", dateien[0].daten).find("13,734.50"), std::string::npos);
}

// Other programs calculate only what the form lists, and show what stands there.
TEST(FelderSpeichern, NeueBerechnungen) {
  const auto zahl = [](const char* name, double y, const char* wert) {
    return neuesFeld({.name = name, .rechteck = {10, y, 110, y + 20}, .wert = wert});
  };
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {zahl("a", 10, "2"), zahl("b", 40, "3,5")}}});
  // The two numbers are already fields of the file when the total is added, so the save has to
  // extend an existing form.
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->feldHinzufuegen(
      0, neuesFeld({.name = "Summe", .rechteck = {10, 70, 110, 90}, .berechnung = Berechnung{"SUM", {"a", "b"}}}));
  // Adding the field is enough to work it out, without anything being typed: 2 + 3,5 = 5,5.
  EXPECT_EQ(feld(*c, "Summe")->wert, "5,5");
  const PdfDatei datei(abwarten(c->speichern()));
  // /CO lists the fields that are calculated, in their order. A total missing from it would have
  // the right value now and keep it after the next change elsewhere.
  const PdfWert folge = datei.array(datei.dict(datei.katalog()["/AcroForm"])["/CO"]);
  ASSERT_EQ(folge.size(), 1u);
  EXPECT_EQ(datei.feldname(datei.dict(folge[0])), "Summe");
  EXPECT_EQ(datei.dict(folge[0])["/V"].text(), "5,5");
}

// Other programs run them: without the field they would leave old amounts standing.
// Other programs count "7,5" only when the file has "7.5", also where the field and its entry were there before.
TEST(FelderSpeichern, CountedNumbersAreKeptForAllPrograms) {
  auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0,
                         {neuesFeld({.name = "Stunden", .rechteck = {10, 200, 110, 220}, .wert = "7,5"}),
                          neuesFeld({.name = "Lohn", .rechteck = {10, 160, 110, 180}, .wert = "20,5"})}}});
  // From here on both numbers are fields of the file and written with a comma, which is the case
  // that the save must convert.
  b = geoeffnet(abwarten(b->speichern()));
  const auto betrag = neuesFeld({.name = "Betrag",
                                 .rechteck = {10, 120, 110, 140},
                                 .formatArt = "euro",
                                 .nachkomma = 2,
                                 .berechnung = Berechnung{"PRD", {"Stunden", "Lohn"}}});
  // Both factors are adapted to the total that will use them, each looked up anew and replaced by
  // its adapted copy, before the total itself is added.
  for (const char* name : {"Stunden", "Lohn"}) b->feldErsetzen(0, feld(*b, name), alsSummand(feld(*b, name), *betrag));
  b->felderHinzufuegen({{0, {betrag}}});
  const Bytes pdf = abwarten(b->speichern());
  const std::string daten = ausgabe("pdftk {} dump_data_fields", pdf);
  // The stored values have a point: 7.5 * 20.5 = 153.75. An unconverted factor would show up here
  // with its comma.
  for (const char* wert : {"FieldValue: 7.5\n", "FieldValue: 20.5\n", "FieldValue: 153.75\n"})
    EXPECT_NE(daten.find(wert), std::string::npos) << daten;
  // Only the stored value changes its form. The page goes on showing the comma, and opening the
  // file gives back the number as it was typed.
  EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("20,5"), std::string::npos);
  EXPECT_EQ(feld(*geoeffnet(pdf), "Lohn")->wert, "20,5");
}

// Renaming a field has to reach the scripts that name it, both in the calculation of another field
// and in the action of a button.
TEST(FelderSpeichern, ScriptsFollowRenamedFields) {
  const std::string rest = " /Type /Annot /Subtype /Widget /F 4 /DA (/F1 12 Tf 0 g) /Rect [10 10 100 30] ";
  // The objects given here are numbered from 6, so 7 is the field with the calculation and 9 the
  // action. That action is an object of its own, which must be found through the button's
  // reference.
  const auto b = geoeffnet(
      testPdf({{"", "/Annots [6 0 R 7 0 R 8 0 R]"}},
              {"<< /FT /Tx /T (Netto)" + rest + ">>",
               "<< /FT /Tx /T (Steuer) /AA << /C << /S /JavaScript /JS (getField\\('Netto'\\).value * 0.19) >> >>" +
                   rest + ">>",
               "<< /FT /Btn /Ff 65536 /T (Leer) /A 9 0 R" + rest + ">>",
               "<< /S /JavaScript /JS (this.resetForm\\([\"Netto\", \"Steuer\"]\\);) >>"},
              "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] /DR << /Font << /F1 3 0 R >> >> >>"));
  const FormFeldPtr netto = feld(*b, "Netto");
  // The new name comes with `umgebaut` set, as in the other tests that rename a field of the file.
  b->feldErsetzen(0, netto, netto->kopie([](FeldDaten& f) {
    f.name = "Betrag";
    f.umgebaut = true;
  }));
  const PdfDatei datei(abwarten(b->speichern()));
  // The name stands in single quotes in one script and in double quotes in the other. Both are
  // replaced, and the rest, including the other field's name, stays as it was.
  EXPECT_EQ(datei.dict(datei.dict(datei.objekt(7)["/AA"])["/C"])["/JS"].text(), "getField('Betrag').value * 0.19");
  EXPECT_EQ(datei.objekt(9)["/JS"].text(), "this.resetForm([\"Betrag\", \"Steuer\"]);");
}

// What counts fields of other pages would be 0 elsewhere, or less.
TEST(FelderSpeichern, TotalsOfExtractsKeepWhatTheySay) {
  const auto zahl = [](const char* name, double y, const char* wert, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name, .rechteck = {10, y, 110, y + 20}, .wert = wert, .berechnung = rechnung});
  };
  auto b = geoeffnet(textSeiten(2));
  // "Alle" adds a from the second page and b from the first: 2 + 3 = 5. "Hier" needs only b, so it
  // can go on calculating when the first page stands alone.
  b->felderHinzufuegen({{0,
                         {zahl("b", 10, "3"), zahl("Alle", 40, "5", Berechnung{"SUM", {"a", "b"}}),
                          zahl("Hier", 70, "3", Berechnung{"SUM", {"b"}})}},
                        {1, {zahl("a", 10, "2")}}});
  b = geoeffnet(abwarten(b->speichern()));
  std::string gesagt;
  // The callback receives the message for the user, which must name the total that can no longer
  // be worked out.
  const auto auszug = geoeffnet(abwarten(b->extrahieren({0}, false, [&](std::string h) { gesagt = h; })));
  EXPECT_NE(gesagt.find(": Alle"), std::string::npos) << gesagt;
  // With b at 7, "Hier" follows to 7. "Alle" stays at 5: still calculating, it would count the
  // missing a as nothing and also say 7.
  auszug->feldWerteSetzen({{"b", "7"}});
  EXPECT_EQ(feld(*auszug, "Alle")->wert, "5");
  EXPECT_EQ(feld(*auszug, "Hier")->wert, "7");
  // Only the extract gives up the calculation. The document it was taken from keeps its own.
  EXPECT_TRUE(feld(*b, "Alle")->berechnung);
}

// Whatever one does to a form: its totals say what they should, in the saved file, too.
TEST(FelderSpeichern, TotalsFollowEveryEdit) {
  const auto zelle = [](const char* name, double y, const char* wert, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name, .rechteck = {40, y, 140, y + 18}, .wert = wert, .berechnung = rechnung});
  };
  // One edit and what both totals must say afterwards, with a name that tells in a failure which
  // case it was.
  struct Fall {
    const char* was;
    std::function<void(PdfBearbeitung&)> tun;
    const char *gesamt, *summe;
  };
  // The area spans 30 to 200 across and 495 to 520 in height, and so covers the price at 40 to 140
  // and 500 to 518. Four of the five fields remain.
  const auto schwaerzen = [](PdfBearbeitung& b) {
    b.anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{30, 520}, {200, 495}}, .breite = 1}));
    abwarten(b.schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
    EXPECT_EQ(b.alleFelder().size(), 4u) << "the price is gone";
  };
  // All cases start from 2 * 5 = 10 and 10 + 3 = 13. With a price of 7 they become 14 and 17.
  // Without a price the product is empty and the sum is just the 3 from the second page. Without
  // that page the sum is 10.
  const Fall faelle[] = {
      {"typed",
       [](auto& b) {
         b.feldWerteSetzen({{"Preis", "7"}});
       },
       "14", "17"},
      {"emptied",
       [](auto& b) {
         b.feldWerteSetzen({{"Preis", ""}});
       },
       "", "3"},
      {"page deleted", [](auto& b) { b.loeschen({1}); }, "10", "10"},
      {"page deleted and undone", [](auto& b) { b.loeschen({1}), b.rueckgaengig(); }, "10", "13"},
      {"field deleted", [](auto& b) { b.felderEntfernen({feld(b, "Preis")}); }, "", "3"},
      {"turned", [](auto& b) { b.drehen({0}); }, "10", "13"},
      {"resized", [](auto& b) { abwarten(b.groesseAendern({0}, 0, 0, true, 300, 400)); }, "10", "13"},
      {"redacted", schwaerzen, "10", "13"},  // what others say stays as it was
      {"redacted, then typed",
       [&](auto& b) {
         // The quantity changes after its price has been blacked out. The product can no longer be
         // worked out and keeps its 10, and so the sum stays at 13.
         schwaerzen(b), b.feldWerteSetzen({{"Menge", "4"}});
       },
       "10", "13"},
  };
  for (const Fall& f : faelle) {
    // Each case gets a fresh document, saved and opened once, so the edits meet fields of a file
    // and no case depends on the one before.
    auto b = geoeffnet(textSeiten(2));
    b->felderHinzufuegen({{0,
                           {zelle("Menge", 600, "2"), zelle("Preis", 500, "5"),
                            zelle("Gesamt", 400, "10", Berechnung{"PRD", {"Menge", "Preis"}}),
                            zelle("Summe", 300, "13", Berechnung{"SUM", {"Gesamt", "Fracht"}})}},
                          {1, {zelle("Fracht", 600, "3")}}});
    b = geoeffnet(abwarten(b->speichern()));
    f.tun(*b);
    // The totals are checked in the open document and again after saving and opening, as either
    // could be right without the other.
    for (const auto& c : {b, geoeffnet(abwarten(b->speichern()))}) {
      EXPECT_EQ(feld(*c, "Gesamt")->wert, f.gesamt) << f.was;
      EXPECT_EQ(feld(*c, "Summe")->wert, f.summe) << f.was;
    }
  }
}

// One field in two places, of which one was drawn later; and one that bears the old name of another.
TEST(FelderSpeichern, ANewPlaceTakesTheFieldOver) {
  auto b = geoeffnet(textSeiten(2));
  const PdfRechteck hier{40, 400, 140, 418}, dort{40, 300, 140, 318};
  b->feldHinzufuegen(0, neuesFeld({.name = "Kunde", .rechteck = hier}));
  b->feldWerteSetzen({{"Kunde", "Meier"}});
  // The second place is added without a value after the first was filled in. Opened again, both
  // must show the one value of the field.
  b->feldHinzufuegen(1, neuesFeld({.name = "Kunde", .rechteck = hier}));
  b = geoeffnet(abwarten(b->speichern()));
  for (const auto& [seite, f] : b->alleFelder()) EXPECT_EQ(f->wert, "Meier");

  // Both places take the new name, which frees the old one. A field drawn now under that old name
  // is a different field.
  for (const auto& [seite, f] : b->alleFelder())
    b->feldErsetzen(seite, f, f->kopie([](FeldDaten& d) { d.name = "Patient", d.umgebaut = true; }));
  b->feldHinzufuegen(0, neuesFeld({.name = "Kunde", .rechteck = dort}));
  b->feldWerteSetzen({{"Kunde", "Schulz"}});
  b = geoeffnet(abwarten(b->speichern()));
  std::string alle;
  for (const auto& [seite, f] : b->alleFelder()) alle += f->name + "=" + f->wert + " ";
  // Fields come page by page, and the new one follows the renamed one on the first page. Had the
  // save matched by old names, the new value would have reached the renamed places.
  EXPECT_EQ(alle, "Patient=Meier Kunde=Schulz Patient=Meier ");
}

// The chosen button goes with its page; a page that comes back has the name that was typed meanwhile.
TEST(FelderSpeichern, PagesThatComeAndGoLeaveOneValue) {
  // Both buttons carry the group's value "privat", but only the one with that export value is on.
  // It stands on the second page.
  const auto knopf = [](const char* wert) {
    return neuesFeld({.name = "Kasse",
                      .typ = FeldTyp::optionsfeld,
                      .rechteck = {40, 400, 54, 414},
                      .wert = "privat",
                      .exportwert = wert});
  };
  const auto name = neuesFeld({.name = "Name", .rechteck = {40, 300, 140, 318}, .wert = "Alt"});
  const auto b = geoeffnet(textSeiten(2));
  b->felderHinzufuegen({{0, {knopf("gesetzlich"), name}}, {1, {knopf("privat"), name}}});
  // The cut-out and the bytes of the page are taken before it is deleted, since both are needed to
  // put it back.
  const SeitenAusschnitt weg = b->ausschnitt({1});
  const Bytes daten = abwarten(b->extrahieren({1}));
  b->loeschen({1});
  // No button left on the remaining page has the chosen value, so the group must be off and not
  // point to an answer that is gone.
  EXPECT_EQ(feld(*b, "Kasse")->wert, "Off");
  b->feldWerteSetzen({{"Name", "Neu"}});
  abwarten(b->ausschnittEinfuegen(weg, daten, 1));
  // The returning page brings "Alt" for the name, but the value typed meanwhile wins. The group
  // was off, so the answer of the returning button holds for both pages.
  for (const auto& [seite, f] : b->alleFelder()) EXPECT_EQ(f->wert, f->name == "Name" ? "Neu" : "privat") << seite;
}

// A question may go on over several pages. Who gets one of them must not read the answer of another in the file.
TEST(FelderSpeichern, ExtractsDoNotTellAnswersOfOtherPages) {
  const auto b = geoeffnet(textSeiten(2));
  // Both buttons bear the value "krank" as members of one group, though the button for it is only
  // on the first page. The second page alone must lose that value.
  const auto knopf = [](const char* wert) {
    return neuesFeld({.name = "Befund",
                      .typ = FeldTyp::optionsfeld,
                      .rechteck = {10, 10, 24, 24},
                      .wert = "krank",
                      .exportwert = wert});
  };
  b->felderHinzufuegen({{0, {knopf("krank")}}, {1, {knopf("gesund")}}});
  const auto c = geoeffnet(abwarten(b->speichern()));
  // The first page may still have the answer, which also shows that the search would find it. The
  // second must not.
  for (const auto& [seite, da] : {std::pair{0, true}, {1, false}}) {
    const Bytes teil = abwarten(c->auszug({seite}));
    // Compressed streams and object streams would hide the word from a plain search, so the file
    // is first written out in a readable form.
    EXPECT_EQ(ausgabe("qpdf --qdf --object-streams=disable {} -", teil).find("krank") != std::string::npos, da);
  }
}

// Many programs fill in a form and leave its totals empty. Nobody has filled in one that has only its presets: it may
// be printed for a pen.
TEST(FelderSpeichern, WhatOthersLeaveUndoneIsDoneWhenTheFormIsOpened) {
  // A form whose tax is the net amount times a rate chosen from a list. The rate's value equals
  // its default, so only the net amount tells whether somebody has filled in the form.
  const auto formular = [](const std::string& netto, const std::string& mehr = "") {
    const std::string widget = "<< /Type /Annot /Subtype /Widget /Rect [10 10 90 24] ";
    return testPdf({{"", "/Annots [6 0 R 7 0 R 8 0 R]"}},
                   {widget + "/FT /Tx /T (Netto) /V (" + netto + ") >>",
                    widget + "/FT /Ch /Ff 131072 /T (Satz) /Opt [(7 %) (19 %)] /V (19 %) /DV (19 %) >>",
                    widget + "/FT /Tx /T (Steuer) /AA << /C << /S /JavaScript /JS "
                             "(AFSimple_Calculate(\"PRD\", new Array(\"Netto\", \"Satz\"));) >> >> >>"},
                   "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R] " + mehr + ">>");
  };
  // The rate is preset but nothing was typed, so the tax stays empty and does not become 0.
  EXPECT_EQ(feld(*geoeffnet(formular("")), "Steuer")->wert, "");
  const auto b = geoeffnet(formular("200"));
  // 200 at 19 % gives 38, worked out on opening. The percentage counts as 0.19, though the list
  // goes on showing it as it was written.
  EXPECT_EQ(feld(*b, "Steuer")->wert, "38");
  EXPECT_EQ(gezeigterWert(*feld(*b, "Satz")), "19 %");
  // What is worked out on opening is not a change by the user and must not lead to a question
  // about saving.
  EXPECT_FALSE(b->ungespeichert());
  const PdfDatei datei(abwarten(b->speichern()));
  // The position is that in /Annots: 0 is the net amount, 1 the rate and 2 the tax.
  const auto eintrag = [&](size_t ort, const char* schluessel) {
    return datei.wert(datei.dict(datei.array(datei.seiten()[0].dict["/Annots"])[ort]), schluessel);
  };
  EXPECT_EQ(eintrag(2, "/V").text(), "38");
  EXPECT_EQ(eintrag(1, "/V").text(), "0.19") << "others multiply by this";
  EXPECT_EQ(eintrag(1, "/DV").text(), "0.19");
  // The choices that are not selected are converted as well: the first is now a pair that begins
  // with its number. Otherwise another program would multiply by "7 %" as soon as somebody chose
  // it.
  EXPECT_EQ(datei.aufloesen(eintrag(1, "/Opt")[0])[0].text(), "0.07");
}

// Who puts a field somewhere else by cutting it has not changed what it does. Its script and those of buttons are not
// known here, only in the file.
TEST(FelderSpeichern, CutFieldsComeBackWithTheirScripts) {
  const std::string widget = "<< /Type /Annot /Subtype /Widget /Rect [10 10 90 24] ";
  // The tax script calls a function of the file's own, so it cannot be taken over as a known
  // calculation. The button's action is likewise something that must survive as it is.
  const auto b = geoeffnet(testPdf(
      {{"", "/Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
      {widget + "/FT /Tx /T (Netto) /V (100) >>",
       widget +
           "/FT /Tx /T (Steuer) /V (19) /AA << /C << /S /JavaScript /JS (event.value = 0.19 * netto\\(\\)) >> >> >>",
       widget + "/FT /Tx /T (Summe) /V (119) /AA << /C << /S /JavaScript /JS "
                "(AFSimple_Calculate(\"SUM\", new Array(\"Netto\", \"Steuer\"));) >> >> >>",
       widget + "/FT /Btn /Ff 65536 /T (Senden) /A << /S /URI /URI (mailto:amt@example.org) >> >>"},
      "/AcroForm << /Fields [6 0 R 7 0 R 8 0 R 9 0 R] >>"));
  const std::vector<FormFeldPtr> weg{feld(*b, "Steuer"), feld(*b, "Senden")};
  FeldAblage ablage;
  // The fields go into the clipboard before they are removed, and are fetched with the names of
  // the two fields that stayed behind.
  ablage.setzen(weg, true);
  b->felderEntfernen(weg);
  b->felderHinzufuegen({{0, ablage.holen({"Netto", "Summe"})}});
  // The total names a field that was away for a moment. It must find it again: 100 + 19 = 119.
  EXPECT_EQ(feld(*b, "Summe")->wert, "119");
  const Bytes pdf = abwarten(b->speichern());
  // The script must be tied to the field again in the saved file, and the button's target must be
  // there too.
  EXPECT_TRUE(feld(*geoeffnet(pdf), "Steuer")->fremdeRechnung);
  EXPECT_TRUE(enthaelt(pdf, "mailto:amt@example.org"));
}

// Other programs work out only what this order names: they left the new total empty, or as it was.
TEST(FelderSpeichern, TotalsDrawnAnewKeepTheirPlaceInTheOrder) {
  const auto text = [](const char* name, std::optional<Berechnung> berechnung = {}) {
    return neuesFeld(
        {.name = name, .typ = FeldTyp::text, .rechteck = {10, 10, 90, 24}, .berechnung = std::move(berechnung)});
  };
  const auto b = geoeffnet(textSeiten(1));
  b->felderHinzufuegen({{0, {text("Netto"), text("Summe", Berechnung{"SUM", {"Netto"}})}}});
  // Saving once puts the total into the file's order of calculation, so its removal has to deal
  // with an existing entry.
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->felderEntfernen({feld(*c, "Summe")});
  c->felderHinzufuegen({{0, {text("Summe", Berechnung{"SUM", {"Netto"}})}}});
  const PdfDatei datei(abwarten(c->speichern()));
  const PdfWert folge = datei.array(datei.dict(datei.katalog()["/AcroForm"])["/CO"]);
  // Exactly one entry: the old one must not remain beside the new, and the new one must not be
  // missing.
  ASSERT_EQ(folge.size(), 1U);
  EXPECT_EQ(datei.wert(datei.dict(folge[0]), "/T").text(), "Summe");
}

// Who left one question open got "NaN" from programs that take "Off" for a number.
TEST(FelderSpeichern, TotalsBearFreeBoxes) {
  // Saves a total over one field of the given type and returns the script that other programs will
  // run for it, found through the first entry of the calculation order.
  const auto skript = [](FeldTyp typ) {
    const auto b = geoeffnet(textSeiten(1));
    b->felderHinzufuegen(
        {{0,
          {neuesFeld(
               {.name = "Summe", .typ = FeldTyp::text, .rechteck = {10, 50, 90, 64}, .berechnung = {{"SUM", {"A"}}}}),
           neuesFeld({.name = "A", .typ = typ, .rechteck = {10, 10, 24, 24}, .exportwert = "3"})}}});
    const PdfDatei datei(abwarten(b->speichern()));
    const PdfWert folge = datei.array(datei.dict(datei.katalog()["/AcroForm"])["/CO"]);
    return datei.wert(datei.dict(datei.dict(datei.dict(folge[0])["/AA"])["/C"]), "/JS").text();
  };
  // A text field needs nothing special, so the total keeps the usual built-in call. Buttons and
  // boxes can be "Off", and their script has to test each value before it counts it.
  EXPECT_EQ(skript(FeldTyp::text), "AFSimple_Calculate(\"SUM\", new Array(\"A\"));");
  for (const FeldTyp typ : {FeldTyp::optionsfeld, FeldTyp::kontrollkaestchen})
    EXPECT_NE(skript(typ).find(".test(w[i])"), std::string::npos);
}

// Signers write it into the field and into its place: the window covered it like an outdated value.
TEST(FelderSpeichern, NothingIsDrawnOverASignature) {
  // The signature stands as /V both in the field and in its widget, which are separate objects
  // here. Reading it twice must not look like a value that differs from its picture.
  const auto b =
      geoeffnet(testPdf({{"", "/Annots [7 0 R]"}},
                        {"<< /FT /Sig /T (Kunde) /Kids [7 0 R] /V 8 0 R >>",
                         "<< /Type /Annot /Subtype /Widget /F 4 /Parent 6 0 R /Rect [10 10 90 40] /V 8 0 R >>",
                         "<< /Type /Sig /Filter /Adobe.PPKLite /Contents <00> /ByteRange [0 1 2 3] >>"},
                        "/AcroForm << /Fields [6 0 R] /SigFlags 3 >>"));
  // A field that counts as changed would be drawn anew, over the signature. It is also locked
  // against typing.
  EXPECT_FALSE(feld(*b, "Kunde")->geaendert());
  EXPECT_TRUE(feld(*b, "Kunde")->nurLesen);
}

// Guests fill in a form with programs that know nothing of its codes: at the door these told another name.
TEST(FelderSpeichern, CodesFollowWhatOthersHaveTyped) {
  const auto b = geoeffnet(textSeiten(1));
  // The code has neither a text nor a list of fields, so it holds all the others, here the name.
  b->felderHinzufuegen({{0,
                         {neuesFeld({.name = "Name", .rechteck = {10, 10, 110, 30}, .wert = "Eins"}),
                          neuesFeld({.name = "Code", .typ = FeldTyp::barcode, .rechteck = {10, 50, 110, 150}})}}});
  const auto codeAnders = [](const Bytes& pdf) { return feld(*geoeffnet(pdf), "Code")->geaendert(); };
  const Bytes verschickt = abwarten(b->speichern());
  // Right after the program's own save the picture in the file equals a newly drawn one, so the
  // code is not marked.
  EXPECT_FALSE(codeAnders(verschickt));
  const auto roh = std::make_shared<PdfRoh>(verschickt);
  // The value is filled in on the raw file, without the editor that would draw the code again. The
  // name now says "Zwei" while the code still holds "Eins".
  abwarten(formularAusfuellen(roh, {{"Name", "Zwei"}}));
  const Bytes zurueck = roh->nachtragen();
  EXPECT_TRUE(codeAnders(zurueck));
  // Opening marks the code and saving draws it anew from the present name, so the next opening
  // finds nothing to mark.
  EXPECT_FALSE(codeAnders(abwarten(geoeffnet(zurueck)->speichern())));
}

}  // namespace
}  // namespace ostrel
