/*
 * Checks how form fields take in what is typed, what they store, show and hand to other programs,
 * how totals are worked out, and how copying, aligning and importing treat them. Fields come from
 * neuesFeld or gelesenesFeld and are changed through kopie, which returns another pointer, so many
 * checks compare pointers to see that nothing was touched. Calculations do not change the fields
 * but return names with their new texts as FeldWerte. Sprache is state shared by the tests: those
 * that switch to "en" switch back to "de" before they end, and some with German amounts set no
 * language themselves. FeldAblage is one shared instance too, so the order of setzen and holen
 * within a test matters.
 */
#include "data/modell/formular/formular.h"
#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/feld_anordnung.h"

#include <gtest/gtest.h>

#include "data/modell/formular/feld_satz.h"
#include "data/modell/formular/formular_daten.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/formular/formular_skripte.h"
#include "grund/betrag.h"
#include "grund/betrag_faelle.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Leaves type and format at their defaults. With no nachkomma, trenner or formatArt to go by, the
// reading of an amount in such a field rests on its text and the language.
FormFeldPtr textfeld(std::string name, std::string wert) {
  return neuesFeld({.name = std::move(name), .wert = std::move(wert)});
}

// A field read from a file carries the state it had there in quelle; geaendert and bewegt are
// answered against that state, not by a flag that a setter would have to keep up to date.
TEST(FormFeld, MerktWieDieDateiEsHatte) {
  const FormFeldPtr feld = gelesenesFeld({.name = "Ort", .rechteck = {10, 10, 60, 30}, .wert = "Bonn"});
  EXPECT_FALSE(feld->geaendert() || feld->bewegt() || feld->neu);
  // A change that changes nothing must give back the same pointer. Callers can then tell by
  // comparing pointers whether there is anything to keep or to write.
  EXPECT_EQ(feld->kopie([](auto&) {}), feld);
  const FormFeldPtr neu = feld->kopie([](auto& f) { f.wert = "Köln"; });
  EXPECT_TRUE(neu->geaendert());
  EXPECT_EQ(neu->quelle->wert, "Bonn");
  // The remembered state has none of its own. Otherwise further changes would build up a chain of
  // older and older states.
  EXPECT_FALSE(neu->quelle->quelle);
  // Up to 0.01 counts as not moved, 0.0101 as moved. The tolerance keeps tiny differences in
  // coordinates from marking a field as changed.
  EXPECT_FALSE(feld->verschoben(0.01, 0)->bewegt());
  EXPECT_TRUE(feld->verschoben(0.0101, 0)->bewegt());
}

// A required field counts as empty by its type: a check box when it is "Off", a text when it holds
// nothing but blanks. A field that is not required is never reported, however empty.
TEST(FormFeld, PflichtLeer) {
  const auto leer = [](FeldTyp typ, std::string wert, bool pflicht) {
    return neuesFeld({.typ = typ, .wert = std::move(wert), .pflicht = pflicht})->pflichtLeer();
  };
  EXPECT_TRUE(leer(FeldTyp::kontrollkaestchen, "Off", true));
  EXPECT_TRUE(leer(FeldTyp::text, "   ", true));
  EXPECT_FALSE(leer(FeldTyp::text, "", false));
}

// The whole text is compared, so the order of the keys and the writing of numbers are fixed as
// well: the whole coordinate 1 appears as 1.0. Defaults are written out too, such as the
// exportwert "Ja" on a menu that was given none.
TEST(FormFeld, JsonForm) {
  const FormFeldPtr feld = neuesFeld({.name = "a.b",
                                      .typ = FeldTyp::menue,
                                      .rechteck = {1, 2.5, 3, 4},
                                      .optionen = {"x"},
                                      .berechnung = Berechnung{"SUM", {"c"}}});
  EXPECT_EQ(jsonText(feld->toJson()),
            R"({"name":"a.b","typ":"menue","rechteck":[1.0,2.5,3.0,4.0],"wert":"","exportwert":"Ja","optionen":["x"],)"
            R"("mehrzeilig":false,"pflicht":false,"berechnung":{"art":"SUM","felder":["c"]},"schriftgroesse":0.0,)"
            R"("beschriftung":"","aktion":""})");
  // A field without a calculation still has the key, with null as its value. A reader can look it
  // up without asking first whether it exists.
  EXPECT_TRUE(textfeld("", "")->toJson()["berechnung"].is_null());
}

TEST(Bildfeld, HinUndZurueck) {
  // The length 4 has to be given because the third byte is zero; a string built from the literal
  // alone would end before it. The zero byte also shows that the picture is carried as bytes and
  // not as text.
  const Bytes jpeg(std::string("\xff\xd8\0x", 4));
  const auto bild = bildfeldLesen(bildfeldWert(jpeg, 640, 480));
  ASSERT_TRUE(bild);
  EXPECT_EQ(bild->breite, 640);
  EXPECT_EQ(bild->hoehe, 480);
  EXPECT_EQ(bild->jpeg, jpeg);
  // The entries each break the form "jpeg:WIDTHxHEIGHT:DATA" in one way: nothing at all, no size,
  // no data, data in characters that do not belong there, a negative width, a height too large for
  // an integer, a size without its x, another kind of picture. None of them may yield a picture,
  // not even one with a size of zero.
  for (const char* falsch : {"", "jpeg:", "jpeg:1x2:", "jpeg:1x2:***",
                             "jpeg:-1x2:QQ==", "jpeg:1x99999999999999999999:QQ==", "jpeg:12:QQ==", "png:1x2:QQ=="})
    EXPECT_FALSE(bildfeldLesen(falsch)) << falsch;
}

TEST(Barcode, Marke) {
  // An action of blanks counts as no fixed text, and without a beschriftung the kind is "qr", so
  // the mark shrinks to that one word.
  EXPECT_EQ(barcodeMarke(*neuesFeld({.aktion = "  "})), "qr");
  const FormFeldPtr feld = neuesFeld({.optionen = {" a ", "b"}, .beschriftung = "pdf417", .aktion = "Rechnung 17 ü"});
  // Kind, field names and fixed text must survive the way into the mark and back unchanged,
  // including the blanks around " a " and the umlaut.
  EXPECT_EQ(barcodeMarkeLesen(barcodeMarke(*feld)), (BarcodeMarke{"pdf417", {" a ", "b"}, "Rechnung 17 ü"}));
  EXPECT_EQ(barcodeMarkeLesen(""), BarcodeMarke{});
  // The first line is the kind, even when it looks like a content line. The blank line adds no
  // field name, and content that cannot be decoded to a text is dropped instead of being taken
  // over as it stands.
  EXPECT_EQ(barcodeMarkeLesen("#inhalt:QQ==\n\n#inhalt:/w=="), (BarcodeMarke{"#inhalt:QQ==", {}, ""}));  // no UTF-8
}

TEST(Barcode, InhaltOhneKennwoerter) {
  // Two fields share the name "Name", and two buttons share "Wahl", of which the one with
  // exportwert "B" is on. The content has to take one value for a name, not one for each widget.
  const std::vector<FormFeldPtr> felder{
      textfeld("Name", "Anna"),
      textfeld("Name", "zweites Widget"),
      neuesFeld({.name = "PIN", .wert = "1234", .kennwort = true}),
      neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "B", .exportwert = "A"}),
      neuesFeld({.name = "Ja", .typ = FeldTyp::kontrollkaestchen, .wert = "Off"}),
      neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "B", .exportwert = "B"}),
  };
  // Without chosen names the named fields go in, joined by tabs: "Anna", then "B", then an empty
  // text for the box that is "Off". The second "Name" is left out as a repetition and PIN because
  // it is a password.
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({})), "Anna\tB\t");
  // Naming the password field does not bring it in, and "fehlt" has no field. Both vanish without
  // leaving an empty place, so "B" stands alone with no tab beside it.
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({.optionen = {"PIN", "Wahl", "fehlt"}})), "B");
  // A fixed text takes the place of the fields and keeps its blanks.
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({.aktion = " fest "})), " fest ");
}

// Runs the shared cases for reading amounts through a sum with a single source, so that a
// calculation reads a text just as betragLesen does. The pointer from finden is used unchecked: an
// entry for "s" has to be there even when the text is no amount.
TEST(Rechnen, AmountsAreReadAsTheyAreWritten) {
  Sprache::einstellen("de");
  for (const BetragFall& f : betragFaelle()) {
    const FormFeldPtr summe = neuesFeld({.name = "s", .wert = "alt", .berechnung = Berechnung{"SUM", {"a"}}});
    const auto berechnet = betragLesen(*neuBerechnen({textfeld("a", f.text), summe}, {}, {}).finden("s"));
    // A text with a point may have a second reading in which the point separates thousands. The
    // source has no format and the language is German, so that reading is expected where the case
    // offers one.
    const double wert =
        f.gruppiert && std::string(f.text).find('.') != std::string::npos ? *f.gruppiert : f.wert.value_or(0);
    EXPECT_EQ(berechnet.has_value(), f.wert.has_value()) << f.text;
    // A total rounded to two decimals can lie up to 0.005 from the exact value; 0.006 allows for
    // that and a little floating point noise.
    if (berechnet) EXPECT_NEAR(berechnet->wert, wert, 0.006) << f.text;
  }
}

TEST(Rechnen, Summen) {
  Sprache::einstellen("de");
  struct Fall {
    const char *art, *a, *b, *c, *ergebnis;
  };
  // Decimals follow the sources: 2.5 + 1 gives "3.5", 1.234,50 + 10 gives "1244,5". Products round
  // half up to cents: 11 × 0,015 = 0,165 becomes 0,17. A percentage in a product is a share, so
  // 200 × 19 % is 38, and a further factor 0,01 must not divide it a second time; in a sum 60 %
  // and 40 % make 100. Units and words like "ca." are passed over, but "2 x 40" is no number and
  // counts nothing. Empty sources are skipped, so MIN of 2 and -3 is -3.
  const Fall faelle[] = {
      {"SUM", "1.234,50", "10", "", "1244,5"},
      {"SUM", "2.5", "1", "", "3.5"},
      {"SUM", "3", "4", "", "7"},
      {"SUM", "", "x", "", ""},
      {"AVG", "2", "x", "4", "3"},
      {"PRD", "2", "3", "0,5", "3"},
      {"PRD", "11", "0,015", "1", "0,17"},
      {"PRD", "15", "3,7", "0,01", "0,56"},
      {"PRD", "200", "19 %", "1", "38"},
      {"PRD", "200", "19 %", "0,01", "38"},
      {"SUM", "60 %", "40%", "", "100"},
      {"SUM", "12,5 m²", "2 Stück", "3 m2", "17,5"},
      {"PRD", "10 qm", "0,8 W/(m²K)", "2 K", "16"},
      {"SUM", "ca. 12 m²", "rund 3", "~1", "16"},
      {"SUM", "2 x 40", "1", "", "1"},
      {"MIN", "2", "-3", "", "-3"},
      {"MAX", "2", "-3", "", "2"},
  };
  for (const Fall& f : faelle) {
    // The total names itself as its last source and must still come out right. Its old text "alt"
    // differs from all expected results, so a total that was never worked out shows up.
    const std::vector<FormFeldPtr> felder{
        textfeld("a", f.a), textfeld("b", f.b), textfeld("c", f.c),
        neuesFeld({.name = "s", .wert = "alt", .berechnung = Berechnung{f.art, {"a", "b", "c", "s"}}})};
    EXPECT_EQ(*neuBerechnen(felder, {}, {}).finden("s"), f.ergebnis) << f.art << f.a;
  }
  // With "fehlt" not on the form, the sum is still worked out from "a", while the product gets no
  // entry and so keeps its old value.
  for (const char* art : {"SUM", "PRD"}) {
    const FormFeldPtr s = neuesFeld({.name = "s", .wert = "alt", .berechnung = Berechnung{art, {"a", "fehlt"}}});
    const FeldWerte werte = neuBerechnen({textfeld("a", "2"), s}, {}, {});
    EXPECT_EQ(werte.finden("s") != nullptr, art == std::string("SUM")) << "a product without a factor is another one";
  }
  // Multiplies the given text by 3 and returns what a target with the given format makes of it.
  const auto betrag = [](const char* quelle, FeldDaten ziel) {
    ziel.name = "s";
    ziel.wert = "alt";
    ziel.berechnung = Berechnung{"PRD", {"a", "b"}};
    return *neuBerechnen({textfeld("a", quelle), textfeld("b", "3"), neuesFeld(std::move(ziel))}, {}, {}).finden("s");
  };
  EXPECT_EQ(betrag("12,50", {.formatArt = "euro"}), "37,50") << "as typed amounts";
  // The point in "12.5" does not carry over: 12.5 × 3 is written "37,5" with one decimal, as the
  // target asks.
  EXPECT_EQ(betrag("12.5", {.nachkomma = 1}), "37,5") << "its own format decides";
  // 0,3333 × 3 = 0,9999 rounds at the third decimal to 1,000, and the zeros stay because nachkomma
  // fixes their number.
  EXPECT_EQ(betrag("0,3333", {.nachkomma = 3}), "1,000");
  // An empty factor leaves the product empty instead of making it 0,00, which would read like a
  // finished price.
  EXPECT_EQ(betrag("", {.formatArt = "euro"}), "") << "a price is missing yet";
}

TEST(Rechnen, WhatAFieldNeedsComesBeforeIt) {
  const auto rechnet = [](const char* name, const char* art, std::vector<std::string> quellen) {
    return neuesFeld({.name = name, .wert = "0", .berechnung = Berechnung{art, std::move(quellen)}});
  };
  const std::vector<FormFeldPtr> felder{rechnet("brutto", "PRD", {"netto", "satz"}), rechnet("netto", "SUM", {"a"}),
                                        textfeld("a", "5"), textfeld("satz", "2")};
  // The order given is right, reversed or missing, and the outcome is the same: a becomes 10,
  // netto takes it over, brutto is 10 × 2 = 20. If brutto were worked out before netto, it would
  // still rest on the old netto of 0. The change passed in is part of the result.
  for (const std::vector<std::string>& folge : {std::vector<std::string>{"netto", "brutto"}, {"brutto", "netto"}, {}})
    EXPECT_EQ(neuBerechnen(felder, {{"a", "10"}}, folge), (FeldWerte{{"a", "10"}, {"netto", "10"}, {"brutto", "20"}}));
  // x and y need each other, so no order satisfies both. The search for an order must end all the
  // same: the two keep the order they were given, and z, which needs x, comes after them although
  // the list does not name it.
  const std::vector<FormFeldPtr> ring{rechnet("x", "SUM", {"y"}), rechnet("y", "SUM", {"x"}),
                                      rechnet("z", "SUM", {"x"})};
  EXPECT_EQ(rechenreihe(ring, {"y", "x"}), (std::vector<std::string>{"y", "x", "z"}));
}

// An office corrects the quantity in its table, not the totals beside it.
TEST(Rechnen, TotalsFollowTheRowOfATable) {
  const auto rechnet = [](const char* name, const char* art, std::vector<std::string> quellen) {
    return neuesFeld({.name = name, .berechnung = Berechnung{art, std::move(quellen)}});
  };
  // Gesamt is Menge × Preis, Steuer is Gesamt × 2, and Summe adds the two. One corrected quantity
  // therefore has to pass through three fields.
  const std::vector<FormFeldPtr> felder{textfeld("Menge", ""),
                                        textfeld("Preis", ""),
                                        textfeld("Satz", "2"),
                                        rechnet("Gesamt", "PRD", {"Menge", "Preis"}),
                                        rechnet("Steuer", "PRD", {"Gesamt", "Satz"}),
                                        rechnet("Summe", "SUM", {"Gesamt", "Steuer"})};
  // With quantity and price given, 5 × 3 = 15 replaces the stale 6, and 30 and 45 follow, whether
  // or not the row brings the totals between. If an input is missing or empty, the row's own
  // Gesamt of 6 stands and the later totals are built on it: 12 and 18. With Summe alone there is
  // nothing to work from, so its 18 stays.
  const struct {
    FeldWerte zeile;
    std::string gesamt, steuer, summe;
  } faelle[] = {
      {{{"Menge", "5"}, {"Preis", "3"}, {"Gesamt", "6"}, {"Steuer", "12"}, {"Summe", "18"}}, "15", "30", "45"},
      {{{"Menge", "5"}, {"Preis", "3"}, {"Summe", "18"}}, "15", "30", "45"},
      {{{"Gesamt", "6"}, {"Summe", "18"}}, "6", "12", "18"},
      {{{"Menge", ""}, {"Preis", "3"}, {"Gesamt", "6"}, {"Summe", ""}}, "6", "12", "18"},
      {{{"Summe", "18"}}, "", "", "18"},
  };
  for (const auto& f : faelle) {
    const FeldWerte werte = zeileBerechnen(felder, f.zeile, {});
    // A name that is missing in the result reads as an empty text here, so the cases do not tell
    // "not there" from "there but empty".
    const auto wert = [&](const char* name) { return werte.finden(name) ? *werte.finden(name) : std::string(); };
    EXPECT_EQ(wert("Gesamt") + " " + wert("Steuer") + " " + wert("Summe"), f.gesamt + " " + f.steuer + " " + f.summe);
  }
}

// They are not run: who fills in the first one is told of the others.
TEST(Skripte, FillInOtherFields) {
  // Functions are gathered by name from all the scripts of the form; the second script defines
  // none and adds nothing. The function "summe" writes to a field, which a script that merely
  // calls it does not show by itself.
  const Skriptfunktionen funktionen = skriptfunktionen(
      {{"a", "function leer() {}\nfunction summe(x) { this.getField('Summe').value = x; }"}, {"b", "var n = 1;"}});
  // Writing is an assignment, also with +=, or a call of checkThisBox. Reading a value or
  // comparing it with == is not: in the second case g is only compared, so just Preis is named.
  // Fields held in variables have to be followed back to their getField, also where one var
  // declares several. The call of summe counts because mitFunktionen adds the body of that
  // function.
  const std::pair<const char*, std::vector<std::string>> faelle[] = {
      {"this.getField(\"Name2\").value = event.value;", {"Name2"}},
      {"var f = this.getField('Preis'), g = getField(\"Menge\"); f.value=5; if (g.value == 2) app.beep();", {"Preis"}},
      {"getField(\"a.b\").checkThisBox(0, true); getField(\"c\").value += 1", {"a.b", "c"}},
      {"event.value = getField(\"x\").value * 2", {}},
      {"summe(event.value)", {"Summe"}},
      {"leer()", {}},
      {"AFNumber_Keystroke(2, 0, 0, 0, \"\", true);", {}}};
  for (const auto& [skript, felder] : faelle)
    EXPECT_EQ(geschriebeneFelder(mitFunktionen(skript, funktionen)), felder) << skript;
  // A script that may show a field, depending on a condition, counts already, since the condition
  // is not worked out. Setting hidden to true or display to hidden makes nothing visible and names
  // no field.
  for (const auto& [skript, felder] :
       {std::pair<const char*, std::vector<std::string>>{
            "var f = getField('Kinder'); f.display = event.target.value == 'Off' ? display.hidden : display.visible;",
            {"Kinder"}},
        {"this.getField(\"Partner\").hidden = false;", {"Partner"}},
        {"getField('a').hidden = true; getField('b').display = display.hidden;", {}}})
    EXPECT_EQ(eingeblendeteFelder(skript), felder) << skript;
  // The script of Name writes to Name2 and to a field that is not on the form. Name2 is reported
  // when Name is supplied without it, no longer once a value for it comes along, and not at all
  // when just Ort is supplied. "fehlt" is never reported, as there is no field to fill.
  const std::vector<FormFeldPtr> formular{neuesFeld({.name = "Name", .skriptZiele = {"Name2", "fehlt"}}),
                                          textfeld("Name2", ""), textfeld("Ort", "")};
  EXPECT_EQ(ungerechneteFelder(formular, {"Ort"}), std::vector<std::string>());
  EXPECT_EQ(ungerechneteFelder(formular, {"Name"}), std::vector<std::string>{"Name2"});
  EXPECT_EQ(ungerechneteFelder(formular, {"Name", "Name2"}), std::vector<std::string>());
  EXPECT_EQ(csvPruefen({{{"Name", "Anna"}}}, formular).ungerechnet, std::vector<std::string>{"Name2"});
}

TEST(Rechnen, WhatASumCountsGetsItsFormat) {
  // Builds a total over Miete in euros with two decimals, with the kind of calculation left open,
  // because alsSummand treats the sources of a sum differently from those of a product or an
  // average.
  const auto summe = [](const char* art) {
    return FormFeld({.name = "Summe",
                     .formatArt = "euro",
                     .nachkomma = 2,
                     .waehrung = " €",
                     .berechnung = Berechnung{art, {"Miete"}}});
  };
  // The source of a sum takes over the look of its total. The typed 1.045,2 gets its second
  // decimal and the sign but loses the point between thousands, which other programs would read as
  // a decimal point.
  const FormFeldPtr miete = textfeld("Miete", "1.045,2"), neu = alsSummand(miete, summe("SUM"));
  EXPECT_EQ(gezeigterWert(*neu), "1045,20 €");
  // Applying it a second time must change nothing and return the same pointer, otherwise a field
  // would count as changed whenever its total is looked at.
  EXPECT_EQ(alsSummand(neu, summe("SUM")), neu);
  FeldDaten ganzeEuro = summe("SUM");
  ganzeEuro.nachkomma = 0;
  // A total in whole euros must not round its sources away: 99,95 stays as typed, while 100 loses
  // nothing and can take the format.
  for (const auto& [getippt, gezeigt] : {std::pair{"99,95", "99,95"}, {"100", "100 €"}})
    EXPECT_EQ(gezeigterWert(*alsSummand(textfeld("Miete", getippt), FormFeld(ganzeEuro))), gezeigt);
  for (const char* art : {"PRD", "AVG"}) {  // hours, pieces and marks stay as they are typed
    // A limit of 24 makes no difference here: with or without it the source keeps its comma on the
    // page and hands the file "7.5", which other programs can count.
    const FormFeldPtr begrenzt = textfeld("Miete", "7,5")->kopie([](FeldDaten& f) { f.maximum = 24; });
    EXPECT_EQ(dateiWert(*alsSummand(begrenzt, summe(art)), "7,5"), "7.5");
    const FormFeldPtr stunden = alsSummand(textfeld("Miete", "7,5"), summe(art));
    EXPECT_EQ(gezeigterWert(*stunden), "7,5");
    EXPECT_EQ(dateiWert(*stunden, "7,5"), "7.5");
    EXPECT_EQ(dateiWert(*stunden, "1.007,5"), "1007.5");
    // The field still accepts words. Being counted in a product or an average does not turn it
    // into a field for numbers alone.
    EXPECT_EQ(feldWertPruefen(*stunden, "entfällt").meldung, "");
    // Writes the format scripts of the field and reads the "/F" script into empty field data, as
    // happens when the file is opened again. The comma has to be recognised from that script
    // alone.
    FeldDaten gelesen;
    for (const auto& [ereignis, skript] : formatSkripte(*stunden))
      if (ereignis == "/F") formatLesen(skript, gelesen);
    // "7.5" can only be a decimal and gets its comma back. "1.250" could be a thousand or a little
    // more than one, so it stays as it is unless the shown text "1,250" settles that the point is
    // a decimal point.
    EXPECT_EQ(wertAusDatei(FormFeld(gelesen), "7.5"), "7,5");
    EXPECT_EQ(wertAusDatei(FormFeld(gelesen), "1.250"), "1.250") << "typed in a program without scripts";
    EXPECT_EQ(wertAusDatei(FormFeld(gelesen), "1.250", "1,250"), "1,250") << "kilograms";
  }
  // A text without an amount, or a field that the total does not count, comes back as the same
  // pointer.
  for (const FormFeldPtr& f : {textfeld("Miete", "nach Absprache"), textfeld("Strom", "12")})
    EXPECT_EQ(alsSummand(f, summe("SUM")), f);
}

// They know no commas.
TEST(Rechnen, ChoicesStandForNumbersThatOthersCount) {
  Sprache::einstellen("de");
  // An option that is nothing but an amount gets a code with a decimal point and without groups or
  // currency; 19 % becomes the share 0.19. "04103" keeps its leading zero, so it is not rewritten
  // as a number. Where words stand beside the amount or the commas make no number, the code is the
  // text itself.
  for (const auto& [option, code] : {std::pair{"4,90", "4.90"},
                                     {"1.250,00 €", "1250.00"},
                                     {"1.000 €", "1000"},
                                     {"19 %", "0.19"},
                                     {"12", "12"},
                                     {"04103", "04103"},
                                     {"Express 9,90 €", "Express 9,90 €"},
                                     {"1,2,3", "1,2,3"}})
    EXPECT_EQ(optionscode(option), code);
  // Looks for a price inside the option as well. "Express 9,90 €" gives 9.90, but "Menü 2 für
  // 45,50 €" holds two numbers and "Halle 3" a number that nothing marks as a price; both stay
  // whole, so that nothing wrong is added up.
  for (const auto& [option, preis] : {std::pair{"Express 9,90 €", "9.90"},
                                      {"Gruppe: 1.045,00 EUR", "1045.00"},
                                      {"4,90", "4.90"},
                                      {"Menü 2 für 45,50 €", "Menü 2 für 45,50 €"},
                                      {"Halle 3", "Halle 3"},
                                      {"Abholung", "Abholung"}})
    EXPECT_EQ(optionspreis(option), preis);
  const FormFeld summe({.name = "Summe", .nachkomma = 2, .berechnung = Berechnung{"SUM", {"Liefern"}}});
  // Builds a menu in which the second option is chosen, so the lists passed in need at least two
  // entries.
  const auto menue = [&](std::vector<std::string> optionen) {
    return alsSummand(neuesFeld({.name = "Liefern", .typ = FeldTyp::menue, .wert = optionen[1], .optionen = optionen}),
                      summe);
  };
  EXPECT_EQ(menue({"Abholung", "Paket 4,90 €"})->wert, "4.90");
  // Both options would get the code 3.50 and could no longer be told apart when the file is read
  // again. The menu therefore keeps its texts.
  EXPECT_EQ(menue({"Kind 3,50 €", "Schüler 3,50 €"})->wert, "Schüler 3,50 €") << "each is told from the other";
  // The export value and the current value have to change together. If just exportwert became
  // "3.50", the value "3,50" would match no state and the box would appear to be off.
  const FormFeldPtr an =
      neuesFeld({.name = "Liefern", .typ = FeldTyp::kontrollkaestchen, .wert = "3,50", .exportwert = "3,50"});
  EXPECT_EQ(alsSummand(an, summe)->exportwert, "3.50");
  EXPECT_TRUE(alsSummand(an, summe)->an());
}

// Other programs would add up 1.045 where "1.045,20" is typed into a field without a format.
TEST(Rechnen, CountedNumbersGoWithoutTheirGroups) {
  // Miete and Strom are counted by the total, Name is not. Typing the same text into Miete and
  // Name shows that only counted fields are rewritten.
  const auto blatt = [](const char* miete, const char* name) {
    return std::vector<FormFeldPtr>{textfeld("Miete", miete), textfeld("Strom", "12"), textfeld("Name", name),
                                    neuesFeld({.name = "Summe", .berechnung = Berechnung{"SUM", {"Miete", "Strom"}}})};
  };
  // Compares the sheet before and after typing. The result names Miete just when its text had to
  // be rewritten; otherwise the typed text stands in for it, followed by the new total.
  const auto getippt = [&](const char* text) {
    const FeldWerte werte = nachgerechnet(blatt("", ""), blatt(text, text), {});
    EXPECT_EQ(werte.finden("Name"), nullptr) << "no total counts it";
    return (werte.finden("Miete") ? *werte.finden("Miete") : text) + std::string(" ") + *werte.finden("Summe");
  };
  Sprache::einstellen("de");
  // The point separates thousands in German, so 1.045,20 is kept as 1045,20 and the total is
  // 1057,2. "12,5" has no groups and stays as typed.
  EXPECT_EQ(getippt("1.045,20"), "1045,20 1057,2");
  EXPECT_EQ(getippt("1.250"), "1250 1262");
  EXPECT_EQ(getippt("1 250 000"), "1250000 1250012");
  EXPECT_EQ(getippt("12,5"), "12,5 24,5");
  EXPECT_EQ(*zeileBerechnen(blatt("", ""), {{"Miete", "1.045,20"}}, {}).finden("Miete"), "1045,20") << "from a table";
  Sprache::einstellen("en");
  EXPECT_EQ(getippt("1,250.50"), "1250.50 1262.5");
  // In English the same "1.250" is one and a quarter: it stays as typed and the total is 1.25 + 12
  // = 13.25, not 1262 as in German above.
  EXPECT_EQ(getippt("1.250"), "1.250 13.25");
  Sprache::einstellen("de");
}

TEST(Rechnen, TotalsThatOthersHaveLeftBehind) {
  // Gives the value that falscheSummen proposes for the total, or "-" when it has nothing against
  // the stored one.
  const auto falsch = [](const char* gaeste, const char* summe) {
    const FeldWerte werte = falscheSummen(
        {textfeld("Gaeste", gaeste), textfeld("Preis", "45,00"),
         neuesFeld({.name = "s", .wert = summe, .nachkomma = 2, .berechnung = Berechnung{"PRD", {"Gaeste", "Preis"}}})},
        {});
    return werte.finden("s") ? *werte.finden("s") : "-";
  };
  Sprache::einstellen("de");
  // Four guests at 45,00 make 180,00. The stored 45,00 still belongs to one guest, so the right
  // amount is proposed.
  EXPECT_EQ(falsch("4", "45,00"), "180,00");
  // Left alone are a total that is equal but written differently ("180"), an empty one, and 0,00
  // while the number of guests is missing. Such totals are unfinished or fine, not wrong.
  for (const auto& [gaeste, summe] : {std::pair{"4", "180"}, {"4", ""}, {"", "0,00"}, {"", ""}})
    EXPECT_EQ(falsch(gaeste, summe), "-") << gaeste << " " << summe;
  // "NaN" left behind by another program is treated like an empty total. The sum has no format of
  // its own, so it becomes "45,5" without the last zero.
  const FormFeldPtr ohneZahl = neuesFeld({.name = "s", .wert = "NaN", .berechnung = Berechnung{"SUM", {"Preis"}}});
  EXPECT_EQ(leereSummen({textfeld("Preis", "45,50"), ohneZahl}, {}), (FeldWerte{{"s", "45,5"}}));
}

// Net, tax by a formula, and a closed gross sum: many price sheets are like this.
TEST(Rechnen, TotalsCountWhatIsTypedInPlaceOfAScript) {
  Sprache::einstellen("de");
  // MwSt is worked out by a script that is not run here, marked by fremdeRechnung; Brutto adds it
  // to Netto.
  const auto blatt = [](const char* netto, const char* steuer) {
    return std::vector<FormFeldPtr>{
        textfeld("Netto", netto), neuesFeld({.name = "MwSt", .wert = steuer, .fremdeRechnung = true}),
        neuesFeld(
            {.name = "Brutto", .wert = "119", .nurLesen = true, .berechnung = Berechnung{"SUM", {"Netto", "MwSt"}}})};
  };
  // Netto rises to 200 while the tax of 19 still belongs to 100. A gross sum of 219 would mix new
  // and old, so Brutto gets no entry until MwSt changes as well.
  EXPECT_EQ(nachgerechnet(blatt("100", "19"), blatt("200", "19"), {}).finden("Brutto"), nullptr) << "half old";
  const FeldWerte getippt = nachgerechnet(blatt("200", "19"), blatt("200", "38"), {});
  ASSERT_NE(getippt.finden("Brutto"), nullptr);
  // Once 38 is typed in place of the script's result, 200 + 38 = 238 can be trusted to belong
  // together. That Brutto is read-only keeps people from typing there, not the calculation from
  // filling it.
  EXPECT_EQ(*getippt.finden("Brutto"), "238");
}

TEST(Rechnen, TextsThatTotalsCannotCount) {
  Sprache::einstellen("de");
  const FormFeldPtr summe = neuesFeld({.name = "s", .berechnung = Berechnung{"SUM", {"Stunden"}}});
  // Reported are texts that hold digits but cannot be read as one amount, such as "7:45" or "1
  // 1/2", because the total would pass over them silently. "entfällt" and an empty field are meant
  // to count nothing. "von" holds a time too, yet no total counts it, so the size never exceeds
  // one.
  for (const auto& [text, fehlt] : {std::pair{"7,75", false},
                                    {"7,75 Std.", false},
                                    {"", false},
                                    {"entfällt", false},
                                    {"7:45", true},
                                    {"1 1/2", true},
                                    {"2 x 4", true}})
    EXPECT_EQ(ungezaehlteFelder({textfeld("von", "7:30"), textfeld("Stunden", text), summe}).size(), fehlt) << text;
  // The same goes for choices: two numbers in one option cannot be counted, a plain 45.50 can, and
  // "bitte wählen" holds no number at all.
  for (const auto& [wahl, fehlt] :
       {std::pair{"Menü 2 für 45,50 €", 1u}, {"45.50", 0u}, {"bitte wählen", 0u}, {"", 0u}}) {
    EXPECT_EQ(ungezaehlteFelder({neuesFeld({.name = "Stunden", .typ = FeldTyp::menue, .wert = wahl}), summe}).size(),
              fehlt)
        << wahl;
    // knopf is on because its export value equals the chosen one; aus belongs to the same group
    // but is off. Its "9 x" could not be counted either and must not be reported, since it is not
    // the answer given, even though it stands first in the list.
    const FormFeldPtr knopf =
        neuesFeld({.name = "Stunden", .typ = FeldTyp::optionsfeld, .wert = wahl, .exportwert = wahl});
    const FormFeldPtr aus =
        neuesFeld({.name = "Stunden", .typ = FeldTyp::optionsfeld, .wert = wahl, .exportwert = "9 x"});
    EXPECT_EQ(ungezaehlteFelder({aus, knopf, summe}).size(), fehlt) << wahl;
  }
  // The same check applies to the rows of a table: 7,75 passes, and 7:45 is named as a cell that
  // does not fit.
  const std::vector<FormFeldPtr> formular{textfeld("Stunden", ""), summe};
  EXPECT_EQ(csvPruefen({{{"Stunden", "7,75"}}, {{"Stunden", "7:45"}}}, formular).unpassend.size(), 1u);
}

TEST(Rechnen, GroupsScriptsAndChoicesOfOtherPrograms) {
  Sprache::einstellen("de");
  // The stored value is the code 4.90, which belongs to the option "Standard". Codes are written
  // with a decimal point whatever the language says.
  const FormFeldPtr menue = neuesFeld(
      {.name = "Versand", .typ = FeldTyp::menue, .wert = "4.90", .optionen = {"Standard"}, .codes = {"4.90"}});
  const FormFeldPtr summe = neuesFeld(
      {.name = "s", .wert = "175,00", .nachkomma = 2, .berechnung = Berechnung{"SUM", {"Posten", "Versand"}}});
  // "Posten" is the name of a group, not of a field, and stands for Posten.0 and Posten.1: 100 +
  // 75 + 4,90 = 179,90.
  EXPECT_EQ(*neuBerechnen({textfeld("Posten.0", "100"), textfeld("Posten.1", "75"), menue, summe}, {}, {}).finden("s"),
            "179,90");
  // None of the sources is on this form. The total must be missing in the result and not come back
  // as an empty text, which would wipe out the stored 175,00.
  EXPECT_TRUE(neuBerechnen({textfeld("Name", ""), summe}, {{"Name", "Meier"}}, {}).finden("s") == nullptr)
      << "nothing to add up is no reason to empty it";
  const FormFeldPtr steuer = neuesFeld({.name = "Versand", .wert = "19", .fremdeRechnung = true});
  const std::vector<FormFeldPtr> formel{textfeld("Posten.0", "100"), steuer, summe};
  // Posten.0 changes but Versand comes from a script that is not run, so the total is not worked
  // out from a new item and an old Versand.
  EXPECT_EQ(neuBerechnen(formel, {{"Posten.0", "200"}}, {}).finden("s"), nullptr) << "half old, half new";
  EXPECT_EQ(ungerechneteFelder(formel, {}), (std::vector<std::string>{"Versand", "s"}));
  EXPECT_EQ(ungerechneteFelder(formel, {"Versand"}), std::vector<std::string>{"s"});
}

// Answers that come back as form data name the button by its state, without the slash.
TEST(Rechnen, PointsOfImportedAnswers) {
  std::vector<FormFeldPtr> felder{neuesFeld({.name = "Punkte", .berechnung = Berechnung{"SUM", {"Frage"}}})};
  // Three buttons of one group: the middle state is worth 3 points and the others 0. The value 0
  // occurs twice, so the export value alone cannot say which button was chosen.
  for (const char* zustand : {"/0", "/1", "/2"})
    felder.push_back(neuesFeld({.name = "Frage",
                                .typ = FeldTyp::optionsfeld,
                                .wert = "Off",
                                .exportwert = zustand[1] == '1' ? "3" : "0",
                                .zustand = zustand}));
  // "1" is no export value in this group, so it is taken as the state "/1", worth 3; with the
  // slash it means the same. "2" finds the last button, and its 0 points are a real result, not an
  // empty one.
  EXPECT_EQ(*neuBerechnen(felder, {{"Frage", "1"}}, {}).finden("Punkte"), "3");
  EXPECT_EQ(*neuBerechnen(felder, {{"Frage", "/1"}}, {}).finden("Punkte"), "3");
  EXPECT_EQ(*neuBerechnen(felder, {{"Frage", "2"}}, {}).finden("Punkte"), "0");
}

// What the file keeps, what is shown, and what typing begins with.
TEST(Rechnen, TheFieldsFormatDecides) {
  Sprache::einstellen("de");
  // The columns are the text typed, the value stored, the text shown, and the text with which
  // editing begins. With trenner 0 or 1 the value has a decimal point, with 2 or none a comma.
  // Shares are stored as fractions, 7% as 0.07. "12,500" is 12500.00 in the dollar field but 12,50
  // in the euro field. 0,035 is shown rounded as 0,04 € yet stored in full, and brackets around an
  // amount make it negative.
  const struct {
    FeldDaten feld;
    const char *getippt, *wert, *gezeigt, *eingabe;
  } faelle[] = {
      {{.nachkomma = 2, .trenner = 0, .waehrung = "$", .waehrungDavor = true},
       "12,500",
       "12500.00",
       "$12,500.00",
       "12500.00"},
      {{.nachkomma = 2, .trenner = 1}, "1,250.50", "1250.50", "1250.50", "1250.50"},
      {{.formatArt = "euro", .trenner = 2, .waehrung = " €"},
       "1234567,89",
       "1234567,89",
       "1.234.567,89 €",
       "1234567,89"},
      {{.formatArt = "prozent", .nachkomma = 0}, "7%", "0.07", "7%", "7%"},
      {{.formatArt = "prozent", .nachkomma = 1}, "7,5", "0.075", "7,5%", "7,5%"},
      {{.nachkomma = 3}, "1.234", "1234,000", "1234,000", "1234,000"},
      {{.formatArt = "euro", .waehrung = " €"}, "0,035", "0,035", "0,04 €", "0,035"},
      {{.formatArt = "euro", .waehrung = " €"}, "12,500", "12,50", "12,50 €", "12,50"},
      {{.nachkomma = 0}, "12,000", "12", "12", "12"},
      {{.formatArt = "prozent", .nachkomma = 0}, "8,25", "0.0825", "8%", "8,25%"},
      {{.formatArt = "prozent", .nachkomma = 1}, "7,15", "0.0715", "7,2%", "7,15%"},
      {{.formatArt = "uhrzeit", .zeitmuster = "HH:MM:ss"}, "14:30:55", "14:30:55", "14:30:55", "14:30:55"},
      {{.formatArt = "uhrzeit", .zeitmuster = "h:MM tt"}, "2:30 pm", "2:30 pm", "2:30 pm", "2:30 pm"},
      {{.nachkomma = 2}, "(250.00)", "-250,00", "-250,00", "-250,00"},
  };
  for (const auto& f : faelle) {
    const FormFeldPtr feld = neuesFeld(f.feld);
    const FeldPruefung p = feldWertPruefen(*feld, f.getippt);
    EXPECT_EQ(p.wert, f.wert) << f.getippt;
    const FormFeldPtr voll = feld->kopie([&](FeldDaten& d) { d.wert = p.wert; });
    EXPECT_EQ(gezeigterWert(*voll), f.gezeigt);
    EXPECT_EQ(feldEingabe(*voll), f.eingabe);
    // Typing back what editing begins with must give the same value. If editing began with the
    // shown 0,04 €, merely opening and leaving the field would turn 0,035 into 0,04.
    EXPECT_EQ(feldWertPruefen(*feld, feldEingabe(*voll)).wert, f.wert) << "a look into the field changes nothing";
  }
  // In a value from the file the point is a decimal point although trenner 2 would use it for
  // thousands; it is shown and edited with a comma.
  const FormFeldPtr gewicht = neuesFeld({.wert = "1.234", .nachkomma = 3, .trenner = 2});
  EXPECT_EQ(gezeigterWert(*gewicht), "1,234") << "other programs keep a point";
  EXPECT_EQ(feldEingabe(*gewicht), "1,234");
  EXPECT_EQ(dateiWert(*gewicht, "1234,50"), "1234.50") << "they add up nothing with a comma";
  const FormFeldPtr preis = neuesFeld({.nachkomma = 2, .trenner = 2});
  const FormFeldPtr price = neuesFeld({.nachkomma = 2, .trenner = 0});
  const FormFeldPtr strecke = neuesFeld({.nachkomma = 0, .trenner = 3});
  // For a field with two decimals 1,125 is written 1.1250: the fourth digit keeps the three
  // decimals from being taken for a group of thousands on reading. 0,125 needs no such help, as no
  // group follows a leading zero, and neither does a field that has three decimals anyway.
  EXPECT_EQ(dateiWert(*gewicht, "1,125") + " " + dateiWert(*preis, "1,125") + " " + dateiWert(*preis, "0,125"),
            "1.125 1.1250 0.125");
  // The shown text decides what a point or comma in the stored value means. 12.500 shown as
  // 12.500,00 € is 12500, while 1.125 shown as 1,13 was rounded and so is a decimal. Without a
  // shown text the number of decimals decides: the field without any reads 1.180 as 1180, but
  // 1.1800, with four digits, as a decimal.
  for (const auto& [feld, wert, gezeigt, gelesen] : {std::tuple{preis, "12.500", "12.500", "12500"},
                                                     {preis, "12.500", "12.500,00 €", "12500"},
                                                     {preis, "1.125", "1,13", "1,125"},
                                                     {preis, "12.500", "", "12,500"},
                                                     {price, "12,500", "12,500", "12500"},
                                                     {price, "1.125", "1.13", "1.125"},
                                                     {gewicht, "1.500", "1.500", "1,500"},
                                                     {strecke, "1.180", "", "1180"},
                                                     {strecke, "1.180", "1", "1,180"},
                                                     {strecke, "1.1800", "", "1,1800"},
                                                     {preis, "-1.234,5", "-1.234,5", "-1.234,5"}})
    EXPECT_EQ(wertAusDatei(*feld, wert, gezeigt), gelesen) << wert << " " << gezeigt;
}

TEST(Rechnen, FeldWertPruefen) {
  Sprache::einstellen("de");
  struct Fall {
    FeldDaten feld;
    const char *text, *meldung, *wert;
  };
  const std::string uhr = "Bitte eine Uhrzeit eingeben (z. B. 14:30)";
  // Times may be short: "9" is 09:00 and "930" is 09:30, but 24:00 and "7:5" are refused. A
  // refused text comes back unchanged beside its message, so nothing typed is lost. The limit 0.2
  // of the percent field is a fraction: 25 means 0.25 and is too much. "1.250" in a field with two
  // decimals is 1250.00, unless the field already holds such a value, as with 1.125. Blanks pass
  // without a message and stay as they are.
  const Fall faelle[] = {
      {{.formatArt = "uhrzeit"}, "9", "", "09:00"},
      {{.formatArt = "uhrzeit"}, "14.30", "", "14:30"},
      {{.formatArt = "uhrzeit"}, "930", "", "09:30"},
      {{.formatArt = "uhrzeit"}, "2 h 15", "", "02:15"},
      {{.formatArt = "uhrzeit"}, "17 Uhr", "", "17:00"},
      {{.formatArt = "uhrzeit"}, "23 Uhr 15", "", "23:15"},
      {{.formatArt = "uhrzeit"}, "9.30 Uhr", "", "09:30"},
      {{.formatArt = "uhrzeit"}, "24:00", uhr.c_str(), "24:00"},
      {{.formatArt = "uhrzeit"}, "7:5", uhr.c_str(), "7:5"},
      {{.formatArt = "euro"}, "1234.5", "", "1234,50"},
      {{.nachkomma = 0}, "x", "Bitte eine Zahl eingeben", "x"},
      {{.nachkomma = 2}, "7½", "", "7,50"},
      {{.nachkomma = 2, .trenner = 0}, "1.250", "", "1250.00"},  // nobody types three decimals where two show
      {{.nachkomma = 0, .trenner = 0}, "18.432", "", "18432"},
      {{.nachkomma = 2, .trenner = 0}, "1,250", "", "1250.00"},
      {{.wert = "1.125", .nachkomma = 2, .trenner = 0}, "1.125", "", "1.125"},
      {{.nachkomma = 3, .trenner = 0}, "1.250", "", "1.250"},
      {{.nachkomma = 2}, "1,250", "", "1,25"},
      {{.minimum = 0.5}, "0,4", "Der Wert muss mindestens {0} sein", "0,4"},
      {{.maximum = 10}, "11", "Der Wert darf höchstens {0} sein", "11"},
      {{.formatArt = "prozent", .nachkomma = 0, .maximum = 0.2}, "25", "Der Wert darf höchstens {0} sein", "25"},
      {{.maximum = 10}, " 7 ", "", "7"},
      {{}, " x ", "", " x "},
      {{.typ = FeldTyp::datum}, "31.2.2027", "Bitte ein Datum eingeben (z. B. {0})", "31.2.2027"},
      {{.typ = FeldTyp::datum, .formatArt = "ddmmyyyy"}, "28.2.27", "", "28022027"},
      {{.typ = FeldTyp::datum}, " ", "", " "},
      {{.nachkomma = 2}, "  ", "", "  "},
  };
  // The messages are compared with their placeholder {0} still in them; the limit that belongs
  // there is returned apart in werte, so that the sentence can be translated first.
  for (const Fall& f : faelle) {
    const FeldPruefung p = feldWertPruefen(*neuesFeld(f.feld), f.text);
    EXPECT_EQ(p.meldung, f.meldung) << f.text;
    EXPECT_EQ(p.wert, f.wert) << f.text;
  }
  // The limit is written for the reader, with a comma and two decimals, not as the bare 0.5. A
  // whole limit, as in the last check of this test, goes without decimals.
  EXPECT_EQ(feldWertPruefen(*neuesFeld({.minimum = 0.5}), "0").werte[0], "0,50");
  // A field known only to have a comma turns a fraction sign into decimals, 2¼ into 2,25, but
  // leaves "½ Tag" alone because words may stand there too.
  for (const auto& [text, wert] : {std::pair{"2¼", "2,25"}, {"7,5", "7,5"}, {"½ Tag", "½ Tag"}, {"12", "12"}})
    EXPECT_EQ(feldWertPruefen(*neuesFeld({.kommazahl = true}), text).wert, wert);
  Sprache::einstellen("en");
  const FormFeldPtr stueck = neuesFeld({.nachkomma = 0, .trenner = 0});
  // Where no decimals are shown, three digits after a point or a comma are taken as thousands in
  // this field, whichever sign was used.
  for (const char* text : {"1.200", "1,200", "1200"}) EXPECT_EQ(feldWertPruefen(*stueck, text).wert, "1200") << text;
  // Three zeros after the point are the exception: "12.000" is read as twelve with empty decimals,
  // not as twelve thousand.
  EXPECT_EQ(feldWertPruefen(*stueck, "12.000").wert, "12") << "a quantity out of a list";
  Sprache::einstellen("de");
  // The last two digits of the year five years from now, worked out at run time. A fixed number
  // would drift into the past, and then both readings of the century would no longer be put to the
  // test.
  const std::string bald = std::to_string(int(datumVon(jetzt()).tag.year()) + 5).substr(2);
  // A birthday cannot lie ahead, so the short year falls into the last century there and into this
  // one elsewhere. The field is recognised by its name, and words that merely contain "geb", such
  // as "Gebühr", "Ergebnis" and "Gebäude", must not be mistaken for it.
  for (const auto& [name, geburtstag] : {std::pair{"Geburtsdatum", true},
                                         {"P1.geboren", true},
                                         {"geb. am", true},
                                         {"GebDat", true},
                                         {"Date of birth", true},
                                         {"Né(e) le", true},
                                         {"Gebühr ab", false},
                                         {"Ergebnis vom", false},
                                         {"Gebäude fertig", false},
                                         {"Ablauf", false}}) {
    const FormFeldPtr feld = neuesFeld({.name = name, .typ = FeldTyp::datum});
    EXPECT_EQ(feldWertPruefen(*feld, "1.2." + bald).wert, (geburtstag ? "01.02.19" : "01.02.20") + bald) << name;
  }
  EXPECT_EQ(feldWertPruefen(*neuesFeld({.minimum = 10}), "0").werte[0], "10");
}

TEST(Rahmen, Ausrichten) {
  // The number passed on is the index of the frame that the others follow. Aligning keeps their
  // sizes: the first frame, 10 wide, moves to 20..30 to share the left edge of the second.
  // "groesse" keeps the lower left corner and takes over 20 × 20.
  const std::vector<PdfRechteck> r{{0, 0, 10, 10}, {20, 5, 40, 25}, {100, 50, 130, 60}};
  EXPECT_EQ(rahmenAusrichten(r, 1, "links")[0], (PdfRechteck{20, 0, 30, 10}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "oben")[2], (PdfRechteck{100, 15, 130, 25}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "mitte_h")[0], (PdfRechteck{25, 0, 35, 10}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "groesse")[2], (PdfRechteck{100, 50, 120, 70}));
  // Spreading leaves the outer frames in place and makes the gaps equal: from 0 to 130 there are
  // 130 - 60 = 70 free, so 35 on either side of the middle frame, which starts at 45. Upwards, 60
  // - 40 = 20 are free and the gaps are 10.
  EXPECT_EQ(rahmenAusrichten(r, 0, "verteilen_h")[1], (PdfRechteck{45, 5, 65, 25}));
  EXPECT_EQ(rahmenAusrichten(r, 0, "verteilen_v")[1], (PdfRechteck{20, 20, 40, 40}));
  // An unknown way of aligning changes nothing. With two frames there is no middle one to spread,
  // so they stay as they are too.
  EXPECT_EQ(rahmenAusrichten(r, 0, "quer"), r);
  EXPECT_EQ(rahmenAusrichten({r[0], r[1]}, 0, "verteilen_h")[1], r[1]);
}

TEST(Rahmen, LeftIsWhereOneSeesIt) {
  const std::vector<PdfRechteck> r{{0, 0, 10, 10}, {20, 5, 40, 25}};
  for (const int drehung : {0, 1, 2, 3}) {
    // The two axes say where right and down point on the page as it is seen after so many quarter
    // turns. Measuring along them lets one check serve for all four turns.
    const auto [rechts, runter] = sichtAchsen(drehung);
    const auto links = [&, x = rechts](const PdfRechteck& f) {
      // On a turned page the axis may run against the coordinates and make the right edge the
      // smaller one, hence the minimum over two opposite corners.
      return std::min(skalar(PdfPunkt{f.links, f.unten}, x), skalar(PdfPunkt{f.rechts, f.oben}, x));
    };
    const auto neu = rahmenAusrichten(r, 0, "links", drehung);
    // The second field must end at the seen left edge of the first, and its centre may not move
    // along the other axis. Aligning by the raw coordinates would shift it up or down on a quarter
    // turn.
    EXPECT_EQ(links(neu[1]), links(r[0])) << drehung;
    EXPECT_EQ(skalar(neu[1].mitte(), runter), skalar(r[1].mitte(), runter)) << drehung << ": nothing goes up or down";
  }
}

TEST(Rahmen, CopiesStandInTheRowsBesideThem) {
  std::vector<FormFeldPtr> seite;
  // Rows at uneven distances of 23, 31 and 23, so a guess from the height of a field or from the
  // first distance alone does not hit them.
  for (const double y : {200.0, 177.0, 146.0, 123.0}) seite.push_back(neuesFeld({.rechteck = {0, y, 50, y + 20}}));
  const PdfRechteck daneben{100, 201, 150, 219};
  // The distances are counted downwards from the original. The first three copies meet the rows
  // beside it at 23, 54 and 77; below the last row it goes on in steps of 23.
  EXPECT_EQ(zeilenDarunter(daneben, seite, 5), (std::vector<double>{23, 54, 77, 100, 123}));
  EXPECT_EQ(zeilenDarunter({0, 100, 50, 120}, seite, 2), (std::vector<double>{23, 46})) << "as the lines above";
  // With nothing to go by, a step is the height of 20 and a gap of 4. The next check uses the same
  // step, but the first three places are taken by the column itself, so it begins at 96.
  EXPECT_EQ(zeilenDarunter({0, 50, 50, 70}, seite, 2), (std::vector<double>{24, 48})) << "no line above or beside it";
  EXPECT_EQ(zeilenDarunter({0, 200, 50, 220}, seite, 2), (std::vector<double>{96, 120})) << "copied for a second time";
  // Here the rows come as the last argument, apart from the fields of the page. They guide the
  // copies without counting as taken places, though they stand in the same column.
  EXPECT_EQ(zeilenDarunter({1, 201, 49, 219}, {}, 4, 0, seite), (std::vector<double>{23, 54, 77, 100}))
      << "in the printed rows of its own column";
  // Turns the page by a quarter: what was the height y becomes -y on the horizontal axis. The
  // distances must come out as before, 23 and 54, when the turn is passed along.
  for (FormFeldPtr& f : seite)
    f = f->kopie([](FeldDaten& d) { d.rechteck = {-d.rechteck.oben, 0, -d.rechteck.unten, 50}; });
  EXPECT_EQ(zeilenDarunter({-219, 100, -201, 150}, seite, 2, 1), (std::vector<double>{23, 54})) << "on a turned page";
}

TEST(Tabfolge, ZeilenUndSpalten) {
  const auto feld = [](std::string name, double x, double y) {
    return neuesFeld({.name = std::move(name), .rechteck = {x, y, x + 50, y + 20}, .neu = true});
  };
  // The positions in a row differ by a unit or two, as when fields are drawn by hand, and the list
  // is out of order. a and b still have to count as one row and c and d as the other.
  const std::vector<FormFeldPtr> felder{feld("d", 102, 0), feld("b", 100, 102), feld("c", 1, 1), feld("a", 0, 100)};
  const auto namen = [&](bool spalten, int drehung = 0) {
    std::string aus;
    for (const FormFeldPtr& f : tabFolge(felder, spalten, drehung)) aus += f->name;
    return aus;
  };
  EXPECT_EQ(namen(false), "abcd");
  EXPECT_EQ(namen(true), "acbd");
  EXPECT_EQ(namen(false, 1), "cadb") << "the page's left edge is on top";
  EXPECT_EQ(namen(false, 2), "dcba");
  EXPECT_EQ(namen(true, 3), "badc") << "its upper edge is on the left";
  // A staircase in which every field shares a row with its neighbours only.
  std::vector<FormFeldPtr> treppe;
  for (int i = 0; i < 500; ++i) treppe.push_back(feld("", i * 7 % 100, i * 13 % 90));
  // Sharing a row cannot be passed on: the first field may share one with the second and the
  // second with the third, but not the first with the third. A plain sort by such a comparison has
  // no valid order to work with; here all 500 fields must come out again.
  EXPECT_EQ(tabFolge(treppe, false).size(), treppe.size());
}

TEST(Rechnen, TheLanguageDecidesOnlyWhereNothingElseDoes) {
  // "1,250" fits both ways of writing. The total s has no format, so the language decides, 3750 in
  // English and 3,75 in German; t has trenner 0, by which the comma separates thousands.
  const std::vector<FormFeldPtr> felder{
      textfeld("a", "1,250"), textfeld("b", "2,500"),
      neuesFeld({.name = "s", .berechnung = Berechnung{"SUM", {"a", "b"}}}),
      neuesFeld({.name = "t", .nachkomma = 2, .trenner = 0, .berechnung = Berechnung{"SUM", {"a"}}})};
  Sprache::einstellen("en");
  EXPECT_EQ(*neuBerechnen(felder, {}, {}).finden("s"), "3750");
  EXPECT_EQ(*neuBerechnen(felder, {}, {}).finden("t"), "1250.00");
  Sprache::einstellen("de");
  EXPECT_EQ(*neuBerechnen(felder, {}, {}).finden("s"), "3,75");
}

TEST(FormFeld, ChoicesGoByTheirCodes) {
  // Two options read alike and differ in their codes alone, so the value has to be the code.
  // Choosing by the text can only find the first one; a code given directly finds its own and
  // leads back to the text.
  const FormFeldPtr ort =
      neuesFeld({.typ = FeldTyp::menue, .optionen = {"Neustadt", "Neustadt"}, .codes = {"01844", "31535"}});
  EXPECT_EQ(ort->nachWahl(0), "01844");
  EXPECT_EQ(ort->passend("31535"), "31535");
  EXPECT_EQ(ort->passend("Neustadt"), "01844");
  EXPECT_EQ(ort->auswahlText("31535"), "Neustadt");
  const FormFeldPtr sprachen = neuesFeld({.typ = FeldTyp::liste,
                                          .wert = "Deutsch\nPolnisch",
                                          .optionen = {"Deutsch", "Englisch", "Polnisch"},
                                          .mehrfach = true});
  // Choosing an entry of a list with several choices switches it on or off. The result keeps the
  // order of the options, not that of the clicks, and the field itself stays as it was, so the
  // next call again starts with Deutsch and Polnisch.
  EXPECT_EQ(sprachen->nachWahl(1), "Deutsch\nEnglisch\nPolnisch");
  EXPECT_EQ(sprachen->nachWahl(0), "Polnisch");
  // A field with one line turns line breaks into single blanks and drops those at the ends, so
  // that a pasted address stays in one piece.
  EXPECT_EQ(textfeld("a", "")->passend(" Weg 1\r\n01099 Dresden\n"), "Weg 1 01099 Dresden");
}

// Other programs count "-5", not what a word processor makes of it.
TEST(Formular, AmountsHaveAPlainMinus) {
  // A long dash or a typographic minus becomes a plain one just where an amount follows it. Before
  // words, alone, or between numbers as in "7–9" it stays, since it is no sign there.
  for (const auto& [getippt, wert] :
       {std::pair{"−5", "-5"}, {"–2,50 €", "-2,50 €"}, {"− siehe oben", "− siehe oben"}, {"–", "–"}, {"7–9", "7–9"}})
    EXPECT_EQ(neuesFeld({.name = "a"})->passend(getippt), wert);
  // A password may contain that very character, so nothing in it is replaced.
  EXPECT_EQ(neuesFeld({.name = "a", .kennwort = true})->passend("–5"), "–5");
}

TEST(Formular, CellsTakeNumbersWithoutTheirBlanks) {
  // Blanks are dropped just when that makes the text fit: "DE12 3456" has nine characters and fits
  // into eight cells without its blank. "DE12 345" fits already, and the last text would be too
  // long either way, so neither is altered.
  const FormFeldPtr iban = neuesFeld({.name = "IBAN", .kamm = true, .maxLaenge = 8});
  EXPECT_EQ(iban->passend("DE12 3456"), "DE123456");
  EXPECT_EQ(iban->passend("DE12 345"), "DE12 345") << "there is room";
  EXPECT_EQ(iban->passend("DE12 3456 7"), "DE12 3456 7") << "too long anyway";
}

TEST(Formular, CellsShowHebrewAsItIsRead) {
  // Joins the texts of the cells in the order in which they are drawn, which is how a reader sees
  // them from left to right.
  const auto kamm = [](const char* wert) {
    const FormFeldPtr f = gelesenesFeld({.name = "a", .wert = wert, .kamm = true, .maxLaenge = 9});
    std::string aus;
    for (const SatzZeile& z : feldbild(*f, 90, 12).zeilen) aus += z.text;
    return aus;
  };
  // The letters run from right to left and the number after them ends up on the left, with its own
  // digits in the usual order. Text in Latin letters keeps its order and its brackets.
  EXPECT_EQ(kamm("שלום 12"), "12 םולש");
  EXPECT_EQ(kamm("AB (12)"), "AB (12)");
}

TEST(FeldAblage, EinfuegenGibtNeueFelder) {
  FeldAblage& ablage = FeldAblage::instanz();
  ablage.setzen({gelesenesFeld({.name = "Text", .rechteck = {0, 0, 10, 10}, .wert = "x", .standardwert = "vor"}),
                 gelesenesFeld({.name = "Text", .typ = FeldTyp::kontrollkaestchen, .wert = "Ja"})});
  // "Text" and "Text1" are taken, so the first free name is Text2. The check box has the same old
  // name but is another kind of field and must not share the new one, so it gets Text3.
  auto neu = ablage.holen({"Text", "Text1"});
  EXPECT_EQ(neu[0]->name, "Text2");
  EXPECT_EQ(neu[1]->name, "Text3");
  // Pasted fields begin anew: a text with its default value, not the copied "x", and a check box
  // with "Off".
  EXPECT_EQ(neu[0]->wert, "vor");
  EXPECT_EQ(neu[1]->wert, "Off");
  // Nothing may tie the new field to the one in the file. With the old name or state still
  // attached, it could be taken for a change of the original.
  EXPECT_TRUE(neu[0]->neu && neu[0]->quellName.empty() && !neu[0]->quelle && !neu[0]->quellRechteck);
  EXPECT_EQ(neu[0]->rechteck, (PdfRechteck{12, -12, 22, -2}));
  // Repeated pasting moves on by 12 to the right and down, so the copies do not hide one another.
  EXPECT_EQ(ablage.holen({})[0]->rechteck.links, 24);
  // A given point becomes the upper left corner. On a turned page it is the corner that is seen
  // there as the upper left, so the field grows the other way.
  EXPECT_EQ(ablage.holen({}, PdfPunkt{5, 5})[0]->rechteck, (PdfRechteck{5, -5, 15, 5}));
  EXPECT_EQ(ablage.holen({}, PdfPunkt{5, 5}, false, 1)[0]->rechteck, (PdfRechteck{5, 5, 15, 15})) << "a turned page";
  // The two pastes at a point did not count: this is the third without one, at 3 × 12 = 36, and
  // down is upwards in the coordinates of the turned page.
  EXPECT_EQ(ablage.holen({}, {}, false, 1)[0]->rechteck, (PdfRechteck{36, 36, 46, 46}));

  ablage.setzen({gelesenesFeld({.name = "Preis", .rechteck = {0, 0, 10, 10}, .wert = "3", .standardwert = "2"})});
  // Filling the clipboard again starts the counting anew. In another document there is no original
  // to step away from, so the first field lands in its old place and the next one 12 farther on.
  // links also tells the two rounds apart: it is 0 while the name is still free.
  for (const auto& [name, links] : {std::pair{"Preis", 0}, {"Preis1", 12}}) {
    neu = ablage.holen(links ? Feldnamen{"Preis"} : Feldnamen{}, {}, true);
    EXPECT_EQ(neu[0]->name + " " + neu[0]->wert, name + std::string(" 2")) << "in another document";
    EXPECT_EQ(neu[0]->rechteck.links, links);
  }

  // With true as its second argument, setzen keeps name and value for pasting as long as the name
  // is free, also the second time. Once the name is taken, the field is an ordinary copy with a
  // new name and an empty value.
  ablage.setzen({gelesenesFeld({.name = "Kunde", .wert = "Meier"})}, true);
  EXPECT_EQ(ablage.holen({})[0]->name, "Kunde");
  EXPECT_EQ(ablage.holen({})[0]->wert, "Meier");
  EXPECT_EQ(ablage.holen({"Kunde"})[0]->name, "Kunde1");
  EXPECT_EQ(ablage.holen({"Kunde"})[0]->wert, "");
}

TEST(FeldAblage, CopiedTotalsRestOnTheirOwnRow) {
  const auto feld = [](const char* name, double x, double y) {
    return neuesFeld({.name = name, .rechteck = {x, y, x + 50, y + 20}});
  };
  const FormFeldPtr gesamt = feld("Gesamt", 200, 100)->kopie([](FeldDaten& f) {
    f.berechnung = Berechnung{"PRD", {"Menge", "Preis", "Satz"}};
  });
  // Menge and Preis stand in the row of the total, Satz far above it, and Menge2 is already one
  // row of 24 below Menge.
  const std::vector<FormFeldPtr> seite{feld("Menge", 0, 100), feld("Preis", 100, 100), feld("Satz", 0, 500), gesamt,
                                       feld("Menge2", 0, 76)};
  // Originals and copies belong together by their index. Preis2 exists only among the new fields,
  // Menge2 only on the page; both have to be found.
  const std::vector<FormFeldPtr> vorbilder{seite[1], gesamt},
      neue{feldKopie(*seite[1], "Preis2", {0, -24}), feldKopie(*gesamt, "Gesamt2", {0, -24})};
  const Feldnamen alle{"Menge", "Preis", "Satz", "Gesamt", "Menge2"};
  // Menge gives way to Menge2, which stands just as far below it as the copied total below its
  // original, and Preis to Preis2, copied along with it. Satz has nothing at that distance and
  // stays.
  EXPECT_EQ(mitEigenenQuellen(vorbilder, neue, seite, alle)[1]->berechnung->felder,
            (std::vector<std::string>{"Menge2", "Preis2", "Satz"}));
  // No page and no names means that Menge and Satz do not exist there. A product without its
  // factors would be another one, so the copy loses its calculation.
  EXPECT_FALSE(mitEigenenQuellen(vorbilder, neue, {}, {})[1]->berechnung) << "in a document without the other factors";
  // The copy lies 8 lower than the row it belongs to and still finds Menge2. Preis2 is not on the
  // page this time, so Preis stays.
  EXPECT_EQ(mitEigenenQuellen({gesamt}, {feldKopie(*gesamt, "Gesamt2", {0, -32})}, seite, alle)[0]->berechnung->felder,
            (std::vector<std::string>{"Menge2", "Preis", "Satz"}))
      << "a bit too low";
  EXPECT_EQ(mitEigenenQuellen({gesamt}, {feldKopie(*gesamt, "Gesamt2", {45, -20})}, seite, alle)[0]->berechnung->felder,
            (std::vector<std::string>{"Menge2", "Preis", "Satz"}))
      << "farther to the right";
  // Turns Preis and Menge2 into menus and puts a Preis2 on the page. Menge, a text field, must not
  // be exchanged for the menu below it, while Preis follows to its like.
  std::vector<FormFeldPtr> mitMenues = seite;  // each line chooses its price
  for (const size_t i : {1, 4}) mitMenues[i] = seite[i]->kopie([](FeldDaten& f) { f.typ = FeldTyp::menue; });
  mitMenues.push_back(feldKopie(*mitMenues[1], "Preis2", {0, -24}));
  EXPECT_EQ(
      mitEigenenQuellen({gesamt}, {feldKopie(*gesamt, "Gesamt2", {0, -24})}, mitMenues, alle)[0]->berechnung->felder,
      (std::vector<std::string>{"Menge", "Preis2", "Satz"}))
      << "menus follow menus";
  // Skonto stands exactly one row below Satz, but Satz is not in the row of the total, so it is no
  // part of the line being copied and is not exchanged.
  std::vector<FormFeldPtr> mitSkonto = seite;
  mitSkonto.push_back(feld("Skonto", 0, 476));
  EXPECT_EQ(
      mitEigenenQuellen({gesamt}, {feldKopie(*gesamt, "Gesamt2", {0, -24})}, mitSkonto, alle)[0]->berechnung->felder,
      (std::vector<std::string>{"Menge2", "Preis", "Satz"}))
      << "one rate for all lines, whatever stands below it";
  // The copied total stands below the column that it adds up, not in the next line. Moving its
  // sources down as well would leave out the first line, so the copy counts the same fields.
  const FormFeldPtr netto = feld("Netto", 0, 52)->kopie([](FeldDaten& f) {
    f.berechnung = Berechnung{"SUM", {"Menge", "Menge2"}};
  });
  EXPECT_EQ(mitEigenenQuellen({netto}, {feldKopie(*netto, "Netto1", {0, -24})}, {seite[0], seite[4], netto}, alle)[0]
                ->berechnung->felder,
            netto->berechnung->felder)
      << "once more below its column";
  // Preis becomes Preis1, which the total already counted. Without sorting out the repetition,
  // Preis1 would be added twice.
  const FormFeldPtr summe = feld("Summe", 200, 50)->kopie([](FeldDaten& f) {
    f.berechnung = Berechnung{"SUM", {"Preis", "Preis1"}};
  });
  EXPECT_EQ(mitEigenenQuellen({seite[1], summe}, {feldKopie(*seite[1], "Preis1", {}), feldKopie(*summe, "Summe1", {})},
                              {}, {})[1]
                ->berechnung->felder,
            std::vector<std::string>{"Preis1"})
      << "once";
}

// Ten badges on a sheet, each with a code of its name.
TEST(FeldAblage, CopiedCodesHoldTheirOwnNames) {
  const FormFeldPtr name = neuesFeld({.name = "Name", .rechteck = {0, 100, 50, 120}}),
                    code = neuesFeld({.name = "Code",
                                      .typ = FeldTyp::barcode,
                                      .rechteck = {60, 80, 100, 120},
                                      .optionen = {"Name", "Verein"}});
  const FormFeldPtr name1 = feldKopie(*name, "Name1", {0, -50}), code1 = feldKopie(*code, "Code1", {0, -50});
  const std::vector<std::string> eigene{"Name1", "Verein"};
  // The code copied together with the name points to the new name. "Verein" is not on the page and
  // has no copy, so it stays as it is.
  EXPECT_EQ(mitEigenenQuellen({name, code}, {name1, code1}, {name, code}, {})[1]->optionen, eigene);
  // The same outcome if Name1 was already on the page and the code is copied afterwards.
  EXPECT_EQ(mitEigenenQuellen({code}, {code1}, {name, code, name1}, {})[0]->optionen, eigene);
  // The other way round, the code was copied first and the name follows. Just code1, which stands
  // where the new name belongs, is replaced; the original code keeps its own name. The result maps
  // the old field to its new form.
  const auto danach = codesMitNeuenFeldern({name}, {name1}, {name, code, code1});
  ASSERT_EQ(danach.size(), 1u);
  EXPECT_EQ(danach.at(code1)->optionen, eigene);
}

// An order form: its total was copied down before the quantities, and gets another line a week later.
TEST(FeldAblage, TotalsTakeInWhatIsCopiedAfterThem) {
  // A field without sources gets no calculation at all, not an empty one, so that it is not taken
  // for a total.
  const auto feld = [](const char* name, double x, double y, std::vector<std::string> quellen = {},
                       const char* art = "") {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 20},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{art, quellen})});
  };
  // By index: 0 Menge, 1 Preis, 2 to 4 the line totals at 200, 176 and 152, 5 Netto below them.
  // The three line totals still multiply the first quantity and price.
  std::vector<FormFeldPtr> seite{feld("Menge", 0, 200), feld("Preis", 60, 200)};
  for (int i = 0; i < 3; ++i)
    seite.push_back(
        feld(i ? ("Gesamt" + std::to_string(i)).c_str() : "Gesamt", 120, 200 - 24 * i, {"Menge", "Preis"}, "PRD"));
  seite.push_back(feld("Netto", 120, 50, {"Gesamt", "Gesamt1", "Gesamt2"}, "SUM"));
  // The map is keyed by pointers, whose order is left to chance. Going by name instead gives a
  // fixed order to compare and shows the new sources.
  const auto quellen = [](const std::map<FormFeldPtr, FormFeldPtr>& neu) {
    std::map<std::string, std::vector<std::string>> aus;
    for (const auto& [alt, f] : neu) aus[f->name] = f->berechnung->felder;
    return aus;
  };
  using Quellen = std::map<std::string, std::vector<std::string>>;
  const std::vector<FormFeldPtr> mengen{feldKopie(*seite[0], "Menge1", {0, -24}),
                                        feldKopie(*seite[0], "Menge2", {0, -48})};
  // Two quantities are copied into the lines of Gesamt1 and Gesamt2, and each total takes the one
  // beside it. Preis was not copied and stays.
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[0], seite[0]}, mengen, seite)),
            (Quellen{{"Gesamt1", {"Menge1", "Preis"}}, {"Gesamt2", {"Menge2", "Preis"}}}));
  // Placed by hand, 5 to the side and 4 too high, the copy still belongs to the second line.
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[0]}, {feldKopie(*seite[0], "Menge1", {5, -20})}, seite)),
            (Quellen{{"Gesamt1", {"Menge1", "Preis"}}}))
      << "dragged by hand";
  std::vector<FormFeldPtr> danach = seite;
  // Gesamt1 already names Menge1, but the new field of that name stands in the third line. Gesamt2
  // therefore gets Menge1, and Gesamt1 goes back to Menge.
  danach[3] = feld("Gesamt1", 120, 176, {"Menge1", "Preis"}, "PRD");
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[0]}, {feldKopie(*seite[0], "Menge1", {0, -48})}, danach)),
            (Quellen{{"Gesamt1", {"Menge", "Preis"}}, {"Gesamt2", {"Menge1", "Preis"}}}))
      << "and once more";
  // A further line total directly below the last one joins the sum of the column. In the next
  // check it stands 100 to the side, so it belongs to no column that Netto adds up.
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[4]}, {feldKopie(*seite[4], "Gesamt3", {0, -24})}, seite)),
            (Quellen{{"Netto", {"Gesamt", "Gesamt1", "Gesamt2", "Gesamt3"}}}));
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[4]}, {feldKopie(*seite[4], "Gesamt3", {100, -24})}, seite)), Quellen());

  // With a single line Netto has one source and no column to recognise. A copy downwards is still
  // taken as the next line, a copy beside it is not.
  const std::vector<FormFeldPtr> eine{seite[2], feld("Netto", 120, 50, {"Gesamt"}, "SUM")};
  const std::vector<FormFeldPtr> drunter{feldKopie(*seite[2], "Gesamt1", {0, -24})},
      daneben{feldKopie(*seite[2], "Gesamt1", {60, 0})};
  const Quellen beide{{"Netto", {"Gesamt", "Gesamt1"}}};
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[2]}, drunter, eine)), beide) << "a total drawn below the first line";
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[2]}, daneben, eine)), Quellen());
  // The page of the copy has no totals; those of another page are passed by pointer and searched
  // as well.
  EXPECT_EQ(quellen(mitNeuenQuellen({seite[2]}, drunter, {}, &eine)), beide) << "on another page: it is asked";
}

TEST(FeldAblage, TotalsThatDifferFromTheirNeighbours) {
  // Columns of three lines from a to d, their totals below, and those of the lines at the end.
  const auto feld = [](const std::string& name, double spalte, double zeile, const char* art, std::string quellen) {
    FeldDaten f{.name = name, .rechteck = {60 * spalte, -20 * zeile, 60 * spalte + 50, 16 - 20 * zeile}};
    if (!quellen.empty()) f.berechnung = Berechnung{art, geteilt(quellen, " ")};
    return neuesFeld(f);
  };
  struct Fall {
    const char *art, *a, *b, *ende, *zeile, *erwartet;
  };
  // A name after "-" is missing in that total, one after "+" does not belong there. Two columns
  // that leave out the same line agree and raise no question, and a total that also contains the
  // earlier column is a running one. If A adds three lines and B skips b2, B stands out; if B
  // counts a2 in its place, both are named. A final total that counts A alone lacks B.
  for (const Fall& f :
       std::initializer_list<Fall>{{"SUM", "a1 a2 a3", "b1 b2 b3", "A B", "a1 b1", ""},
                                   {"SUM", "a1 a3", "b1 b3", "A B", "a1 b1", ""},  // one line is "of which"
                                   {"SUM", "a1 a2 a3", "a1 a2 a3 b1 b2 b3", "B", "a1 b1", ""},  // running totals
                                   {"SUM", "a1 a2 a3", "b1 b3", "A B", "a1 b1", "B-b2 "},
                                   {"SUM", "a1 a2 a3", "b1 a2 b3", "A B", "a1 b1", "B-b2 B+a2 "},
                                   {"SUM", "a1 a2 a3", "a1 a2 a3", "A B", "a1 b1", "B+a1 B+a2 B+a3 "},
                                   {"SUM", "a1 a2", "b1 b2 b3 a3", "A B", "a1 b1", "A-a3 B+a3 "},
                                   {"SUM", "a1 a2 a3", "b1 b2 b3", "A", "a1 b1", "G-B "}}) {
    std::vector<FormFeldPtr> seite;
    for (int i = 1; i < 4; ++i)
      for (const char* s : {"a", "b"}) seite.push_back(feld(s + std::to_string(i), *s - 'a', i, "", ""));
    seite.push_back(feld("A", 0, 6, f.art, f.a));
    seite.push_back(feld("B", 1, 6, f.art, f.b));
    seite.push_back(feld("Z", 5, 1, f.art, f.zeile));
    seite.push_back(feld("G", 5, 6, f.art, f.ende));
    std::string aus;
    // Asks about all the fields of the page, also those without a calculation, which must add
    // nothing to the text.
    for (const FormFeldPtr& summe : seite) {
      const Unpassende u = unpassende(*summe, seite);
      for (const FormFeldPtr& x : u.fehlende) aus += summe->name + "-" + x->name + " ";
      for (const FormFeldPtr& x : u.fremde) aus += summe->name + "+" + x->name + " ";
    }
    EXPECT_EQ(aus, f.erwartet) << f.a << " | " << f.b << " | " << f.ende;
  }
}

TEST(FeldAblage, AFeeOfEachLineIsNoBalance) {
  const auto feld = [](const char* name, double x, double y, std::vector<std::string> quellen = {}) {
    return neuesFeld({.name = name,
                      .rechteck = {x, y, x + 50, y + 16},
                      .berechnung = quellen.empty() ? std::nullopt : std::optional(Berechnung{"SUM", quellen})});
  };
  // One line in which the total adds Betrag to the Start above it. From this line alone one cannot
  // tell whether Start is a balance carried on or an amount that recurs in all the lines.
  const std::vector<FormFeldPtr> eine{feld("Start", 60, 120), feld("Betrag", 0, 100),
                                      feld("Summe", 60, 100, {"Start", "Betrag"})};
  std::vector<FormFeldPtr> zwei = eine;
  zwei.push_back(feld("Betrag1", 0, 80));
  zwei.push_back(feld("Summe1", 60, 80, {"Start", "Betrag1"}));
  // The added line still refers to Start. As its total has appeared below the first one, it now
  // carries that on: Summe1 is Summe + Betrag1. The first line is not in the result because it
  // does not change.
  const auto danach = saldenVerketten(eine, zwei);
  ASSERT_EQ(danach.size(), 1u);
  EXPECT_EQ(danach.begin()->second->berechnung->felder, (std::vector<std::string>{"Summe", "Betrag1"}));
  // Both lines were there before in the same form, so adding Start twice is taken as intended.
  EXPECT_TRUE(saldenVerketten(zwei, zwei).empty()) << "somebody has built two lines like this";
}

TEST(FeldAblage, BalancesWithoutAnOpeningAmountChangePlaces) {
  // Builds a cash book in which S1 is in1 and each later balance adds its own amount to the one
  // before. The list gives the line in which each pair stands, so {2, 1, 3} has the second pair on
  // top.
  const auto buch = [](const std::vector<int>& zeilen) {  // by their lines from above
    std::vector<FormFeldPtr> seite;
    for (int i = 1; i <= int(zeilen.size()); ++i) {
      const double y = -20 * zeilen[size_t(i) - 1];
      const std::string n = std::to_string(i);
      Berechnung summe{"SUM", {"in" + n}};
      if (i > 1) summe.felder.insert(summe.felder.begin(), "S" + std::to_string(i - 1));
      seite.push_back(neuesFeld({.name = "in" + n, .rechteck = {0, y, 50, y + 16}}));
      seite.push_back(neuesFeld({.name = "S" + n, .rechteck = {60, y, 110, y + 16}, .berechnung = summe}));
    }
    return seite;
  };
  auto mitKopie = buch({1, 2});
  mitKopie.push_back(neuesFeld({.name = "in3", .rechteck = {0, -60, 50, -44}}));
  // A copy of the first line has no balance before it, so S3 consists of in3 alone although it
  // stands below S2.
  mitKopie.push_back(
      neuesFeld({.name = "S3", .rechteck = {60, -60, 110, -44}, .berechnung = Berechnung{"SUM", {"in3"}}}));
  // The names of the freshly copied fields tell that S3 was not drawn this way on purpose. It
  // takes up the chain as in3 + S2; without the names nothing is changed.
  const auto mit = saldenVerketten(buch({1, 2}), mitKopie, {"in3", "S3"});
  ASSERT_EQ(mit.size(), 1u) << "the first line, copied below the last";
  EXPECT_EQ(mit.begin()->second->berechnung->felder, (std::vector<std::string>{"in3", "S2"}));
  EXPECT_TRUE(saldenVerketten(buch({1, 2}), mitKopie).empty()) << "drawn like this";
  auto dazwischen = buch({1, 9});  // one line, and its total with the costs beside it
  dazwischen.insert(dazwischen.end(), mitKopie.end() - 2, mitKopie.end());
  const auto summe = saldenVerketten(buch({1, 9}), dazwischen, {"in3", "S3"});
  ASSERT_EQ(summe.size(), 1u);
  EXPECT_EQ(summe.begin()->second->berechnung->felder, (std::vector<std::string>{"S1", "in2", "S3"}));
  // Repeats the fields 200 farther right, with a "b" on all their names and sources. The number of
  // fields is fixed before the loop, since the list grows while it runs.
  const auto doppelt = [](std::vector<FormFeldPtr> felder) {  // two such columns side by side
    for (size_t i = 0, menge = felder.size(); i < menge; ++i)
      felder.push_back(felder[i]->kopie([](FeldDaten& f) {
        f.name += "b";
        f.rechteck = f.rechteck.verschoben(200, 0);
        if (f.berechnung)
          for (std::string& quelle : f.berechnung->felder) quelle += "b";
      }));
    return felder;
  };
  // One closing total changes in either column; the two chains must not be mixed up because they
  // share their lines.
  EXPECT_EQ(saldenVerketten(doppelt(buch({1, 9})), doppelt(dazwischen), {"in3", "S3", "in3b", "S3b"}).size(), 2u);
  struct Fall {
    std::vector<int> vorher, danach;
    const char* erwartet;
  };
  // After a move the chain follows the new order of the lines, and only balances that change are
  // named. With {2, 1, 3} the second pair is on top: S2 is in2, S1 adds in1 to S2, and S3 now
  // builds on S1. If the book already ran from the bottom up, as {2, 1} does, it goes on that way,
  // and moving the oldest line farther down changes nothing.
  for (const Fall& f : std::initializer_list<Fall>{{{1, 2, 3}, {1, 2, 3}, ""},
                                                   {{1, 2, 3}, {2, 1, 3}, "S1=in1+S2 S2=in2 S3=S1+in3 "},
                                                   {{1, 2, 3}, {2, 3, 1}, "S1=in1+S3 S3=in3 "},
                                                   {{1, 2, 3}, {4, 2, 3}, "S1=in1+S3 S2=in2 "},
                                                   {{1, 2}, {2, 1}, "S1=in1+S2 S2=in2 "},
                                                   {{2, 1}, {3, 1}, ""},  // the newest line comes first
                                                   {{2, 1}, {1, 2}, "S1=in1+S2 S2=in2 "},
                                                   {{3, 2, 1}, {3, 1, 2}, "S2=S3+in2 S3=S1+in3 "}}) {
    // Sorted by name for the comparison, since the result is keyed by pointers.
    std::map<std::string, std::string> summen;
    for (const auto& [alt, neu] : saldenVerketten(buch(f.vorher), buch(f.danach)))
      summen[neu->name] = verbunden(neu->berechnung->felder, "+");
    std::string aus;
    for (const auto& [name, quellen] : summen) aus += name + "=" + quellen + " ";
    EXPECT_EQ(aus, f.erwartet) << testing::PrintToString(f.danach);
  }
}

TEST(FeldAblage, FieldsNamedByNumbersAreNoLinesOfATotal) {
  const auto feld = [](const char* name, double y) {
    return neuesFeld({.name = name, .rechteck = {0, y, 50, y + 16}});
  };
  // Three fields in one column and a total that counts the upper two; returns how many lines the
  // total leaves out.
  const auto ungezaehlte = [&](const char* eins, const char* zwei, const char* drei) {
    const FormFeldPtr summe = feld("Summe", 0)->kopie([&](FeldDaten& f) {
      f.berechnung = Berechnung{"SUM", {eins, zwei}};
    });
    return ungezaehlteZeilen(*summe, {feld(eins, 80), feld(zwei, 60), feld(drei, 40), summe},
                             [](std::string name) { return name; })
        .size();
  };
  // Betrag3 continues the names and the column of the counted fields, so it is reported. Names
  // that are bare numbers tell nothing about belonging together, so "9" below "1" and "7" is not.
  EXPECT_EQ(ungezaehlte("Betrag1", "Betrag2", "Betrag3"), 1u);
  EXPECT_EQ(ungezaehlte("1", "7", "9"), 0u);
}

TEST(FeldAblage, RadioButtonsStayOneChoice) {
  FeldAblage& ablage = FeldAblage::instanz();
  const auto knopf = [](const char* wert) {
    return neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .exportwert = wert});
  };
  // Two buttons of one choice and a text field, all with the same name. The buttons must get one
  // new name together, or they could be switched on independently; the text field needs another
  // one.
  ablage.setzen({knopf("A"), knopf("B"), neuesFeld({.name = "Wahl"})});
  const auto neu = ablage.holen({"Wahl"});
  EXPECT_EQ(neu[0]->name, "Wahl1");
  EXPECT_EQ(neu[1]->name, "Wahl1");
  EXPECT_EQ(neu[2]->name, "Wahl2");
}

TEST(Csv, Lesen) {
  // The header decides on the separator, here the semicolon, so the comma in "Ort,PLZ" is part of
  // the name; the mark at the very start and the blanks around names go. Quotes hold a separator,
  // a doubled quote and a line break together, and a lone carriage return ends a line. Cells under
  // a nameless column are dropped, one beyond the header is kept as "#5", missing ones are empty,
  // and a line of nothing but blanks is no row.
  const auto zeilen = csvLesen("\uFEFF Name ;Ort,PLZ;;Name2\r\n\"A;\"\"b\"\"\nc\"x; \rnur\"so;1;weg;2;3\n;;  \n");
  ASSERT_EQ(zeilen.size(), 2u);
  EXPECT_EQ(zeilen[0], (FeldWerte{{"Name", "A;\"b\"\ncx"}, {"Ort,PLZ", " "}, {"Name2", ""}}));
  EXPECT_EQ(zeilen[1], (FeldWerte{{"Name", "nur\"so"}, {"Ort,PLZ", "1"}, {"Name2", "2"}, {"#5", "3"}}));
  EXPECT_TRUE(csvLesen("").empty());
  EXPECT_TRUE(csvLesen("Name;Ort\n").empty());
  EXPECT_EQ(*csvLesen("a\tb\n1\t2")[0].finden("b"), "2");
  EXPECT_EQ(*csvLesen("\"Name, Vorname\";\"Ort, Tag\"\nAda;Bonn")[0].finden("Ort, Tag"), "Bonn");
  // The header has no separator, so the table has one column, and semicolons and commas in its
  // rows are plain text.
  EXPECT_EQ(*csvLesen("Firma\nKraft; Bau, Ulm")[0].finden("Firma"), "Kraft; Bau, Ulm");
  // An unquoted comma in the last row pushes its cells to the right. The extra cell lands under
  // "#3" and is reported with its row, counted from 1 without the header, instead of being lost.
  const auto verrutscht = csvLesen("Name,Ort\nAda,Bonn\nMeier, Anna,Ulm");
  EXPECT_EQ(csvPruefen(verrutscht, {textfeld("Name", ""), textfeld("Ort", "")}).unpassend,
            (std::vector<CsvBefund::Zelle>{{2, "#3", "Ulm"}}));
}

TEST(Csv, WerteFuerFelder) {
  const std::vector<FormFeldPtr> felder{
      textfeld("T", ""),
      neuesFeld({.name = "K", .typ = FeldTyp::kontrollkaestchen, .exportwert = "An1"}),
      neuesFeld({.name = "R", .typ = FeldTyp::optionsfeld, .exportwert = "A"}),
      neuesFeld({.name = "R", .typ = FeldTyp::optionsfeld, .exportwert = "B"}),
      neuesFeld({.name = "fest", .nurLesen = true}),
  };
  // A yes in any case and with blanks becomes the box's own export value "An1", while a text keeps
  // its blanks. Read-only fields and names without a field are left out.
  EXPECT_EQ(csvWerteFuerFelder({{"T", " x "}, {"K", " JA "}, {"R", "A"}, {"fest", "1"}, {"fremd", "1"}}, felder),
            (FeldWerte{{"T", " x "}, {"K", "An1"}, {"R", "A"}}));
  // "C" matches no button of the group, so the group is switched off rather than given a value
  // that none of its buttons has.
  EXPECT_EQ(csvWerteFuerFelder({{"K", "nein"}, {"R", "C"}}, felder), (FeldWerte{{"K", "Off"}, {"R", "Off"}}));
  const auto kaestchen = [](const char* wert) {
    return neuesFeld({.name = "JN", .typ = FeldTyp::kontrollkaestchen, .exportwert = wert});
  };
  // Two boxes share one name and stand for yes and no. "nein" here has to tick the box "Nein" and
  // must not be read as switching the other one off.
  for (const char* wahl : {"Ja", "Nein"})
    for (const std::string& zelle : {std::string(wahl), klein(wahl)})
      EXPECT_EQ(csvWerteFuerFelder({{"JN", zelle}}, {kaestchen("Ja"), kaestchen("Nein")}), (FeldWerte{{"JN", wahl}}));

  // An empty cell leaves the question open and fits. "0" could mean the box "Nein" or no answer,
  // so it is reported like the meaningless "x".
  for (const auto& [zelle, passt] : {std::pair{"nein", true}, {"", true}, {"0", false}, {"x", false}})
    EXPECT_EQ(csvPruefen({{{"JN", zelle}}}, {kaestchen("Ja"), kaestchen("Nein")}).unpassend.empty(), passt) << zelle;

  // Answers that are worth 0, 2 and 0 points: collected data name their states.
  std::vector<FormFeldPtr> antworten;
  for (const char* punkte : {"0", "2", "0"})
    antworten.push_back(neuesFeld({.name = "Frage",
                                   .typ = FeldTyp::optionsfeld,
                                   .exportwert = punkte,
                                   .zustand = "/" + std::to_string(antworten.size())}));
  // "2" is both the points of the second button and the state of the third. The state wins, and
  // the value is written as "/2", because the points 0 stand at two buttons and would not say
  // which one was meant.
  for (const char* zelle : {"1", "2", "Off"}) {
    const std::string wert = zelle == std::string("Off") ? "Off" : "/" + std::string(zelle);
    EXPECT_EQ(csvWerteFuerFelder({{"Frage", zelle}}, antworten), (FeldWerte{{"Frage", wert}}));
    EXPECT_TRUE(csvPruefen({{{"Frage", zelle}}}, antworten).unpassend.empty()) << zelle;
  }
}

// An American list: 3 April would be the wrong day, and its last line tells.
TEST(Csv, DaysAreReadAsTheOthersOfTheirFile) {
  const std::vector<FormFeldPtr> felder{textfeld("Text", ""), neuesFeld({.name = "Tag", .typ = FeldTyp::datum})};
  // The first day can be 3 April or 4 March. The same text stands in a plain text field as well,
  // which must stay untouched whatever is found out about the days.
  std::vector<FeldWerte> zeilen{{{"Tag", "03/04/2026"}, {"Text", "03/04/2026"}}, {{"Tag", "1.2.26"}}};
  const std::vector<FeldWerte> vorher = zeilen;
  tageKlaeren(zeilen, felder);
  EXPECT_EQ(zeilen, vorher) << "nothing tells";
  // There is no month 31, so this row writes the month first, and the others with slashes must do
  // so too.
  zeilen.push_back({{"Tag", "12/31/25"}});
  tageKlaeren(zeilen, felder);
  // The settled day is rewritten as year, month and day, which cannot be misread afterwards; the
  // field then gets it in its own format. The day written with points is not affected by what
  // slashes mean.
  EXPECT_EQ(zeilen[0], (FeldWerte{{"Tag", "2026-03-04"}, {"Text", "03/04/2026"}}));
  EXPECT_EQ(csvWerteFuerFelder(zeilen[0], felder), (FeldWerte{{"Text", "03/04/2026"}, {"Tag", "04.03.2026"}}));
  EXPECT_EQ(*zeilen[1].finden("Tag"), "1.2.26");
  EXPECT_EQ(*csvWerteFuerFelder(zeilen[2], felder).finden("Tag"), "31.12.2025");
}

TEST(Csv, AmountsAreReadAsTheOthersOfTheirTable) {
  const std::vector<FormFeldPtr> felder{neuesFeld({.name = "Lohn", .nachkomma = 2}),
                                        neuesFeld({.name = "Steuer", .nachkomma = 2}), textfeld("Text", "")};
  // Puts the second amount into another row and another column, so that it can only help as
  // evidence from the same table. A " ?" is added when the table is still reported as doubtful.
  // The text "60,000" must neither change nor serve as evidence.
  const auto lohn = [&](const char* zelle, const char* anderer) {
    std::vector<FeldWerte> zeilen{{{"Lohn", zelle}, {"Text", "60,000"}}, {{"Steuer", anderer}}};
    betraegeKlaeren(zeilen, felder);
    EXPECT_EQ(*zeilen[0].finden("Text"), "60,000");
    const FeldWerte werte = csvWerteFuerFelder(zeilen[0], felder);
    return *werte.finden("Lohn") + (csvPruefen(zeilen, felder).unpassend.empty() ? "" : " ?");
  };
  // In 8,123.45 the comma separates thousands, so 60,000 is sixty thousand. "1.5" shows the same
  // by its decimal point, and 8.123,45 settles it for the point.
  EXPECT_EQ(lohn("60,000", "8,123.45"), "60000,00");
  EXPECT_EQ(lohn("$60,000", "1.5"), "60000,00");
  EXPECT_EQ(lohn("60.000", "8.123,45"), "60000,00");
  EXPECT_EQ(lohn("60.000", "7"), "60000,00");
  EXPECT_EQ(lohn("60,000", "7"), "60,00 ?") << "nothing tells, and money has two decimals";
  const FormFeldPtr anteil = neuesFeld({.name = "Anteil", .formatArt = "prozent", .nachkomma = 0});
  // A bare 0.5 may mean half a percent or, as a fraction, fifty, so it is reported. With its sign,
  // or as a plain 50, the cell is clear.
  for (const auto& [zelle, anzahl] : {std::pair{"50%", 0u}, {"50", 0u}, {"0.5", 1u}, {"0,5 %", 0u}})
    EXPECT_EQ(csvPruefen({{{"Anteil", zelle}}}, {anteil}).unpassend.size(), anzahl) << zelle;
}

// Spreadsheets write days as their own country does.
TEST(Csv, DaysThatCanBeTwoAreNamed) {
  Sprache::einstellen("de");
  const std::vector<FormFeldPtr> felder{neuesFeld({.name = "Beginn", .typ = FeldTyp::datum})};
  const auto unpassende = [&](std::vector<std::string> tage) {
    std::vector<FeldWerte> zeilen;
    for (const std::string& tag : tage) zeilen.push_back({{"Beginn", tag}});
    tageKlaeren(zeilen, felder);
    return csvPruefen(zeilen, felder).unpassend.size();
  };
  // The first two days can be read either way round and are named. 03/03/27 is the same day in
  // both readings. The later checks show a row that settles the order and two ways of writing that
  // leave no doubt.
  EXPECT_EQ(unpassende({"10/01/27", "10/02/2027", "03/03/27"}), 2u);
  EXPECT_EQ(unpassende({"10/01/27", "10/13/27"}), 0u) << "another row tells";
  EXPECT_EQ(unpassende({"01.10.27", "2027-10-01"}), 0u);
}

TEST(Csv, WhatDoesNotFitIsNamed) {
  Sprache::einstellen("de");
  const std::vector<FormFeldPtr> felder{
      neuesFeld({.name = "Gehalt", .nachkomma = 2}),
      neuesFeld({.name = "Nummer", .kamm = true, .maxLaenge = 6}),
      neuesFeld({.name = "Geburtstag", .typ = FeldTyp::datum}),
      neuesFeld({.name = "Stelle", .typ = FeldTyp::menue, .optionen = {"Koch", "Kellner"}}),
      neuesFeld({.name = "Befristet", .typ = FeldTyp::kontrollkaestchen}),
  };
  // A row in which every cell fits, though none needs to be in its final form: the point in
  // 1234.50 becomes a comma, the day gets its zeros, and the tick becomes the box's export value.
  const FeldWerte gut{
      {"Gehalt", "1234.50"}, {"Nummer", "123456"}, {"Geburtstag", "1.2.1990"}, {"Stelle", "Koch"}, {"Befristet", "✓"}};
  EXPECT_TRUE(csvPruefen({gut}, felder).unpassend.empty());
  EXPECT_EQ(*csvWerteFuerFelder(gut, felder).finden("Gehalt"), "1234,50");
  EXPECT_EQ(*csvWerteFuerFelder(gut, felder).finden("Geburtstag"), "01.02.1990");
  EXPECT_EQ(*csvWerteFuerFelder(gut, felder).finden("Befristet"), "Ja");
  // The five cells under known names fail for different reasons: no number, seven characters for
  // six cells, a day that does not exist, a choice the menu lacks, and a remark where a box can
  // only be on or off. "gehalt" differs from "Gehalt" in its first letter and finds no field.
  const CsvBefund befund = csvPruefen({{{"gehalt", "1"},
                                        {"Gehalt", "vier"},
                                        {"Nummer", "1234567"},
                                        {"Geburtstag", "31.02.1990"},
                                        {"Stelle", "Werkstudent"},
                                        {"Befristet", "ja, bis 31.12."}}},
                                      felder);
  EXPECT_EQ(befund.ohneFeld, std::vector<std::string>{"gehalt"});
  EXPECT_EQ(befund.unpassend.size(), 5u);
}

TEST(Csv, TotalsThatAreWrongInTheTableAreNamed) {
  const std::vector<FormFeldPtr> felder{neuesFeld({.name = "a", .nachkomma = 2}), neuesFeld({.name = "b"}),
                                        neuesFeld({.name = "Summe", .berechnung = Berechnung{"SUM", {"a", "b"}}})};
  const auto unpassend = [&](const FeldWerte& zeile) { return csvPruefen({zeile}, felder).unpassend.size(); };
  // 1,50 + 2 = 3,50 agrees. An empty total will be worked out anyway, and a total without its
  // sources cannot be checked, so neither is named; 99 beside the same sources is.
  EXPECT_EQ(unpassend({{"a", "1,50"}, {"b", "2"}, {"Summe", "3,50"}}), 0u);
  EXPECT_EQ(unpassend({{"a", "1,50"}, {"b", "2"}, {"Summe", ""}}), 0u);
  EXPECT_EQ(unpassend({{"Summe", "99"}}), 0u) << "nothing to work it out from";
  EXPECT_EQ(unpassend({{"a", "1,50"}, {"b", "2"}, {"Summe", "99"}}), 1u);
}

TEST(Xfdf, Schreiben) {
  // Names with points become nested fields, with Ort and PLZ under one shared Adresse, and an
  // empty value is still written. The sign > is escaped only after ]], where XML does not allow it
  // plain; in the attribute the quote has to be escaped as well.
  EXPECT_EQ(xfdfSchreiben({{"Name", "Anna <&> ]]>"}, {"Adresse.Ort", "Köln"}, {"Adresse.PLZ", ""}}, "a\"b.pdf"),
            R"(<?xml version="1.0" encoding="UTF-8"?>
<xfdf xmlns="http://ns.adobe.com/xfdf/" xml:space="preserve">
  <fields>
    <field name="Name">
      <value>Anna &lt;&amp;> ]]&gt;</value>
    </field>
    <field name="Adresse">
      <field name="Ort">
        <value>Köln</value>
      </field>
      <field name="PLZ">
        <value></value>
      </field>
    </field>
  </fields>
  <f href="a&quot;b.pdf"/>
</xfdf>)");
}

TEST(Xfdf, HinUndZurueck) {
  // Line breaks of both kinds, repeated blanks and a value of blanks alone are what an XML reader
  // likes to tidy up; they must come back exactly as they were.
  const FeldWerte werte{{"a.b", " zwei\nZeilen\r\nmit  Abstand "}, {"a.c", "   "}, {"d", "\"<]]>&"}, {"ü.x", "€"}};
  EXPECT_EQ(xfdfLesen(xfdfSchreiben(werte, "x.pdf")), werte);
  // "a" is a field with a value and the parent of "a.b" at the same time. Both values have to
  // survive, whichever of the two comes first.
  for (const FeldWerte& beide : {FeldWerte{{"a", "1"}, {"a.b", "2"}}, FeldWerte{{"a.b", "2"}, {"a", "1"}}})
    EXPECT_EQ(xfdfLesen(xfdfSchreiben(beide, "")), (FeldWerte{{"a", "1"}, {"a.b", "2"}}));
  // For a name passed as a list, each line becomes a value element of its own; on reading they are
  // joined by line breaks again. Other fields keep their line breaks inside one value.
  const std::string liste = xfdfSchreiben({{"l", "x\ny"}}, "", {"l"});
  EXPECT_NE(liste.find("<value>x</value>\n      <value>y</value>"), std::string::npos) << liste;
  EXPECT_EQ(xfdfLesen(liste), (FeldWerte{{"l", "x\ny"}}));
}

TEST(Xfdf, FremdeDateien) {
  // Elements are recognised with a namespace prefix or without. The CDATA part joins the text
  // before it to "1<2", a second value follows on a new line, and a field without a name inside
  // "a" is called "a.".
  EXPECT_EQ(
      xfdfLesen("<x:xfdf xmlns:x='u'><x:fields><x:field name='a'><x:value>1<![CDATA[<2]]></x:value><value>9</value>"
                "<field><value>3</value></field></x:field></x:fields></x:xfdf>"),
      (FeldWerte{{"a", "1<2\n9"}, {"a.", "3"}}));
  // Well-formed XML without fields is simply empty, whereas broken or empty input throws. A caller
  // can tell "no answers" from "no such file".
  EXPECT_TRUE(xfdfLesen("<a/>").empty());
  EXPECT_THROW(xfdfLesen("<a><b></a>"), FormatFehler);
  EXPECT_THROW(xfdfLesen(""), FormatFehler);
  std::string tief;
  // Elements nested a hundred thousand deep must be refused with an error. Following them by
  // recursion without a limit could use up the stack and end the whole program.
  for (int i = 0; i < 100'000; ++i) tief += "<field name='a'>";
  EXPECT_THROW(xfdfLesen("<fields>" + tief), FormatFehler);
}

TEST(Skripte, Schreiben) {
  const auto skripte = [](FeldDaten f) { return formatSkripte(*neuesFeld(std::move(f))); };
  // The second entry is the script for typing, after the one for the format. It is kept here
  // because the script of the euro field has to end with the very same part.
  const std::string PUNKT = skripte({.kommazahl = true})[1].second;  // others would count no "12,5"
  const FeldSkripte euro = skripte({.formatArt = "euro"});
  EXPECT_EQ(euro[0].second, "AFNumber_Format(2, 3, 0, 0, \" €\", false);");
  EXPECT_TRUE(euro[1].second.ends_with("; AFNumber_Keystroke(2, 3, 0, 0, \" €\", false); " + PUNKT));
  // A pasted amount with points between its thousands is recognised first, and the usual keystroke
  // check comes after it.
  EXPECT_TRUE(euro[1].second.starts_with(R"re(if (/^\s*[-+]?\d{1,3}(\.\d{3})+(,\d*)?\s*$/.test(event.change)))re"));
  const std::string englisch = skripte({.nachkomma = 2, .trenner = 0})[1].second;
  EXPECT_TRUE(englisch.ends_with("; AFNumber_Keystroke(2, 0, 0, 0, \"\", false);"));
  // With trenner 0 the comma or the apostrophe separates thousands. The value already has a
  // decimal point, so the last part of the euro script is missing.
  EXPECT_TRUE(englisch.starts_with(R"re(if (/^\s*[-+]?\d{1,3}([,']\d{3})+(\.\d*)?\s*$/.test(event.change)))re"));
  // A share typed as 19 has to be stored as 0.19, so a value above 1 is divided by 100 when typing
  // ends. Rounding to eight decimals removes floating point noise, and the plus sign turns the
  // text from toFixed back into a number.
  const std::string anteil = skripte({.formatArt = "prozent", .trenner = 0})[1].second;
  EXPECT_TRUE(
      anteil.ends_with("if (event.willCommit && event.value > 1) event.value = +(event.value / 100).toFixed(8);"));
  // The kind "uhrzeit" wins over the decimals, which would ask for a number format.
  EXPECT_EQ(skripte({.formatArt = "uhrzeit", .nachkomma = 2})[0].second, "AFTime_FormatEx(\"HH:MM\");");
  // Without a minimum the script still needs a number in its place; the false before the 0
  // switches it off.
  EXPECT_EQ(skripte({.maximum = 99.5}), (FeldSkripte{{"/V", "AFRange_Validate(false, 0, true, 99.5);"}}));
  EXPECT_TRUE(skripte({}).empty());
  EXPECT_EQ(berechnungJs({"SUM", {"a", "b\"c"}}), R"(AFSimple_Calculate("SUM", new Array("a", "b\"c"));)");

  // JavaScript source needs a point in any language. Minus zero and NaN become "0", since neither
  // makes sense as a limit. From 1e15 on a ".0" is added, while 999999999999999 goes without; very
  // large and very small numbers use an exponent.
  const std::pair<double, const char*> zahlen[] = {
      {2, "2"},
      {-0.0, "0"},
      {0.1, "0.1"},
      {1e15, "1000000000000000.0"},
      {999999999999999, "999999999999999"},
      {1e-7, "1e-7"},
      {1e21, "1e+21"},
      {-2.5e-10, "-2.5e-10"},
      {NAN, "0"},
  };
  for (const auto& [zahl, text] : zahlen) EXPECT_EQ(jsZahl(zahl), text);
}

TEST(Skripte, Lesen) {
  // Reads into empty field data, so whatever is set afterwards comes from the script.
  const auto gelesen = [](const std::string& skript) {
    FeldDaten f;
    formatLesen(skript, f);
    return f;
  };
  EXPECT_EQ(gelesen("AFTime_FormatEx(\"HH:MM:ss\")").zeitmuster, "HH:MM:ss");
  // The older call names its pattern by a number, here 1 for "h:MM tt", instead of spelling it
  // out.
  EXPECT_EQ(gelesen("AFTime_Format(1);").zeitmuster, "h:MM tt");
  const FeldDaten dollar = gelesen("AFNumber_Format(2, 0, 0, 0, \"$\", true);");
  EXPECT_TRUE(dollar.nachkomma == 2 && dollar.trenner == 0 && dollar.waehrung == "$" && dollar.waehrungDavor);
  // Three ways to escape the euro sign: by its Unicode number, and by the single byte 80 in
  // hexadecimal, which is 200 in octal.
  for (const char* euro : {"\\u20ac", "\\x80", "\\200"})
    EXPECT_EQ(gelesen("AFNumber_Format(2, 3, 0, 0, \" " + std::string(euro) + "\", false);").waehrung, " €") << euro;
  EXPECT_EQ(gelesen("AFNumber_Format(2, 0, 0, 0, \"\\u24\", true);").waehrung, "$") << "as Writer has it";
  EXPECT_EQ(gelesen("AFPercent_Format(1, 2);").formatArt, "prozent");
  EXPECT_FALSE(gelesen("AFNumber_Format(999999999, 0").nachkomma) << "nobody wants so many digits";
  // The minimum is switched off by false, so its 0 must not be taken for a limit; only the maximum
  // of -2.5 remains.
  const WertBereich nurMax{{}, -2.5};
  EXPECT_EQ(bereichLesen("x; AFRange_Validate( false , 0, true,-2.5 );"), nurMax);
  // "1.2.3" is no number. The whole range is given up, including the readable maximum of 4,
  // instead of keeping half of it.
  EXPECT_EQ(bereichLesen("AFRange_Validate(true, 1.2.3, true, 4);"), WertBereich{});
  EXPECT_EQ(bereichLesen("nichts"), WertBereich{});
}

TEST(Skripte, DatumMusterLesen) {
  // Single and double quotes both count, and a pattern that goes on with a time is kept whole. The
  // older call names its pattern by number, 2 for "mm/dd/yy". A number format names no day, so the
  // result is empty.
  const std::pair<const char*, const char*> faelle[] = {{"AFDate_FormatEx(\"mm/dd/yyyy\");", "mm/dd/yyyy"},
                                                        {"AFDate_FormatEx('d.m.yy')", "d.m.yy"},
                                                        {"AFDate_FormatEx(\"mmm d, yyyy\");", "mmm d, yyyy"},
                                                        {"AFDate_FormatEx(\"m/d/yyyy HH:MM\");", "m/d/yyyy HH:MM"},
                                                        {"AFDate_Format(2);", "mm/dd/yy"},
                                                        {"AFNumber_Format(2, 0);", ""}};
  for (const auto& [skript, muster] : faelle) EXPECT_EQ(datumMusterLesen(skript), muster) << skript;
}

TEST(Skripte, BerechnungenLesen) {
  // The sources may come as an array or as one text with commas, whose blanks are trimmed, and the
  // name of the calculation in small letters. Nothing is recognised if the name is unknown, the
  // list is empty, or the script does more: a condition before the call or a factor after it would
  // give other results. Emptying a zero afterwards is let through, because it changes the look and
  // not the amount.
  const std::pair<const char*, std::optional<Berechnung>> faelle[] = {
      {"AFSimple_Calculate('sum', ['a', 'b'])", Berechnung{"SUM", {"a", "b"}}},
      {"AFSimple_Calculate ( \"AVG\" , \"a, b ,c\");", Berechnung{"AVG", {"a", "b", "c"}}},
      {"AFSimple_Calculate(\"MEDIAN\", [\"a\"])", {}},
      {"AFSimple_Calculate(\"M P\", [\"a\"])", {}},
      {"AFSimple_Calculate(\"SUM\", new Array());", {}},
      {"event.value = 1", {}},
      {"AFSimple_Calculate('SUM', ['a']);\nif (event.value == 0) event.value = \"\";", Berechnung{"SUM", {"a"}}},
      {"AFSimple_Calculate('SUM', ['a']); event.value = event.value * 0.19;", {}},
      {"if (getField('x').value) AFSimple_Calculate('SUM', ['a'])", {}},
  };
  for (const auto& [skript, berechnung] : faelle) EXPECT_EQ(berechnungLesen(skript), berechnung) << skript;
  // Names with quotes, a backslash, a closing bracket or nothing but a comma would end the list
  // early if they were not escaped. Both ways of writing the script must read back to the same
  // calculation, also the longer one for forms with boxes and choices.
  const Berechnung schwierig{"MAX", {"Summe (netto)", "Kunde's \"Nr\"", "a\\b", "x]", ","}};
  for (const bool kaestchen : {false, true})
    EXPECT_EQ(berechnungLesen(berechnungJs(schwierig, kaestchen)), schwierig) << kaestchen;
}

}  // namespace
}  // namespace ostrel
