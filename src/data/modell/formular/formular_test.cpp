#include "data/modell/formular/formular.h"
#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/feld_anordnung.h"

#include <gtest/gtest.h>

#include "data/modell/formular/formular_daten.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/formular/formular_skripte.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

FormFeldPtr textfeld(std::string name, std::string wert) {
  return neuesFeld({.name = std::move(name), .wert = std::move(wert)});
}

TEST(FormFeld, MerktWieDieDateiEsHatte) {
  const FormFeldPtr feld = gelesenesFeld({.name = "Ort", .rechteck = {10, 10, 60, 30}, .wert = "Bonn"});
  EXPECT_FALSE(feld->geaendert() || feld->bewegt() || feld->neu);
  EXPECT_EQ(feld->kopie([](auto&) {}), feld);
  const FormFeldPtr neu = feld->kopie([](auto& f) { f.wert = "Köln"; });
  EXPECT_TRUE(neu->geaendert());
  EXPECT_EQ(neu->quelle->wert, "Bonn");
  EXPECT_FALSE(neu->quelle->quelle);
  EXPECT_FALSE(feld->verschoben(0.01, 0)->bewegt());
  EXPECT_TRUE(feld->verschoben(0.0101, 0)->bewegt());
}

TEST(FormFeld, PflichtLeer) {
  const auto leer = [](FeldTyp typ, std::string wert, bool pflicht) {
    return neuesFeld({.typ = typ, .wert = std::move(wert), .pflicht = pflicht})->pflichtLeer();
  };
  EXPECT_TRUE(leer(FeldTyp::kontrollkaestchen, "Off", true));
  EXPECT_TRUE(leer(FeldTyp::text, "   ", true));
  EXPECT_FALSE(leer(FeldTyp::text, "", false));
}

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
  EXPECT_TRUE(textfeld("", "")->toJson()["berechnung"].is_null());
}

TEST(Bildfeld, HinUndZurueck) {
  const Bytes jpeg(std::string("\xff\xd8\0x", 4));
  const auto bild = bildfeldLesen(bildfeldWert(jpeg, 640, 480));
  ASSERT_TRUE(bild);
  EXPECT_EQ(bild->breite, 640);
  EXPECT_EQ(bild->hoehe, 480);
  EXPECT_EQ(bild->jpeg, jpeg);
  for (const char* falsch : {"", "jpeg:", "jpeg:1x2:", "jpeg:1x2:***",
                             "jpeg:-1x2:QQ==", "jpeg:1x99999999999999999999:QQ==", "jpeg:12:QQ==", "png:1x2:QQ=="})
    EXPECT_FALSE(bildfeldLesen(falsch)) << falsch;
}

TEST(Barcode, Marke) {
  EXPECT_EQ(barcodeMarke(*neuesFeld({.aktion = "  "})), "qr");
  const FormFeldPtr feld = neuesFeld({.optionen = {" a ", "b"}, .beschriftung = "pdf417", .aktion = "Rechnung 17 ü"});
  EXPECT_EQ(barcodeMarkeLesen(barcodeMarke(*feld)), (BarcodeMarke{"pdf417", {" a ", "b"}, "Rechnung 17 ü"}));
  EXPECT_EQ(barcodeMarkeLesen(""), BarcodeMarke{});
  EXPECT_EQ(barcodeMarkeLesen("#inhalt:QQ==\n\n#inhalt:/w=="), (BarcodeMarke{"#inhalt:QQ==", {}, ""}));  // no UTF-8
}

TEST(Barcode, InhaltOhneKennwoerter) {
  const std::vector<FormFeldPtr> felder{
      textfeld("Name", "Anna"),
      textfeld("Name", "zweites Widget"),
      neuesFeld({.name = "PIN", .wert = "1234", .kennwort = true}),
      neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "B", .exportwert = "A"}),
      neuesFeld({.name = "Ja", .typ = FeldTyp::kontrollkaestchen, .wert = "Off"}),
      neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .wert = "B", .exportwert = "B"}),
  };
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({})), "Anna\tB\t");
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({.optionen = {"PIN", "Wahl", "fehlt"}})), "B");
  EXPECT_EQ(barcodeInhalt(felder, *neuesFeld({.aktion = " fest "})), " fest ");
}

TEST(Rechnen, Eingaben) {
  const std::pair<const char*, std::optional<double>> faelle[] = {
      {"1.234", 1234},
      {"1.5", 1.5},
      {"0.125", 0.125},
      {"-1.234.567", -1234567},
      {"1.234,50 €", 1234.5},
      {"12,5 %", 12.5},
      {"1,234.5", 1234.5},
      {"10 eur", 10},
      {"1.2345", 1.2345},
      {"1 234\u00a0567", 1234567},
      {"", {}},
      {"abc", {}},
      {"1.2.3", {}},
      {"inf", {}},
      {"012.345", 12.345},
  };
  for (const auto& [text, zahl] : faelle) EXPECT_EQ(eingabeZahl(text), zahl) << text;
  EXPECT_EQ(zahlSchreiben(true, 1244.5), "1244,5");
  EXPECT_EQ(zahlSchreiben(true, 1.0 / 3), "0,33");
  EXPECT_EQ(zahlSchreiben(false, -0.001), "0");
  EXPECT_EQ(zahlSchreiben(false, NAN), "");
}

TEST(Rechnen, Summen) {
  struct Fall {
    const char *art, *a, *b, *c, *ergebnis;
  };
  const Fall faelle[] = {
      {"SUM", "1.234,50", "10", "", "1244,5"},
      {"SUM", "2.5", "1", "", "3.5"},
      {"SUM", "3", "4", "", "7"},
      {"SUM", "", "x", "", ""},
      {"AVG", "2", "x", "4", "3"},
      {"PRD", "2", "3", "0,5", "3"},
      {"MIN", "2", "-3", "", "-3"},
      {"MAX", "2", "-3", "", "2"},
  };
  for (const Fall& f : faelle) {
    const std::vector<FormFeldPtr> felder{
        textfeld("a", f.a), textfeld("b", f.b), textfeld("c", f.c),
        neuesFeld({.name = "s", .wert = "alt", .berechnung = Berechnung{f.art, {"a", "b", "c", "s", "fehlt"}}})};
    EXPECT_EQ(*neuBerechnen(felder, {}, {}).finden("s"), f.ergebnis) << f.art << f.a;
  }
  const auto betrag = [](const char* quelle, FeldDaten ziel) {
    ziel.name = "s";
    ziel.berechnung = Berechnung{"PRD", {"a", "b"}};
    return *neuBerechnen({textfeld("a", quelle), textfeld("b", "3"), neuesFeld(std::move(ziel))}, {}, {}).finden("s");
  };
  EXPECT_EQ(betrag("12,50", {.formatArt = "euro"}), "37,50") << "as typed amounts";
  EXPECT_EQ(betrag("12.5", {.nachkomma = 1}), "37.5");
  EXPECT_EQ(betrag("0,3333", {.nachkomma = 3}), "1,000");
  EXPECT_EQ(betrag("", {.formatArt = "euro"}), "3,00");
}

TEST(Rechnen, ReihenfolgeDesDokuments) {
  const std::vector<FormFeldPtr> felder{
      neuesFeld({.name = "brutto", .wert = "0", .berechnung = Berechnung{"PRD", {"netto", "satz"}}}),
      neuesFeld({.name = "netto", .wert = "0", .berechnung = Berechnung{"SUM", {"a"}}}), textfeld("a", "5"),
      textfeld("satz", "2")};
  EXPECT_EQ(neuBerechnen(felder, {{"a", "10"}}, {"netto", "brutto"}),
            (FeldWerte{{"a", "10"}, {"netto", "10"}, {"brutto", "20"}}));
  EXPECT_EQ(neuBerechnen(felder, {{"a", "10"}}, {}), (FeldWerte{{"a", "10"}, {"netto", "10"}}));  // one pass only
}

TEST(Rechnen, FeldWertPruefen) {
  struct Fall {
    FeldDaten feld;
    const char *text, *meldung, *wert;
  };
  const std::string uhr = "Bitte eine Uhrzeit eingeben (z. B. 14:30)";
  const Fall faelle[] = {
      {{.formatArt = "uhrzeit"}, "9", "", "09:00"},
      {{.formatArt = "uhrzeit"}, "14.30", "", "14:30"},
      {{.formatArt = "uhrzeit"}, "930", "", "09:30"},
      {{.formatArt = "uhrzeit"}, "2 h 15", "", "02:15"},
      {{.formatArt = "uhrzeit"}, "24:00", uhr.c_str(), "24:00"},
      {{.formatArt = "uhrzeit"}, "7:5", uhr.c_str(), "7:5"},
      {{.formatArt = "euro"}, "1234.5", "", "1234,50"},
      {{.nachkomma = 0}, "x", "Bitte eine Zahl eingeben", "x"},
      {{.minimum = 0.5}, "0,4", "Der Wert muss mindestens {0} sein", "0,4"},
      {{.maximum = 10}, "11", "Der Wert darf höchstens {0} sein", "11"},
      {{.maximum = 10}, " 7 ", "", "7"},
      {{}, " x ", "", " x "},
      {{.typ = FeldTyp::datum, .nachkomma = 2}, "x", "", "x"},
      {{.nachkomma = 2}, "  ", "", "  "},
  };
  for (const Fall& f : faelle) {
    const FeldPruefung p = feldWertPruefen(*neuesFeld(f.feld), f.text);
    EXPECT_EQ(p.meldung, f.meldung) << f.text;
    EXPECT_EQ(p.wert, f.wert) << f.text;
  }
  EXPECT_EQ(feldWertPruefen(*neuesFeld({.minimum = 0.5}), "0").werte[0], "0,50");
  EXPECT_EQ(feldWertPruefen(*neuesFeld({.minimum = 10}), "0").werte[0], "10");
}

TEST(Rahmen, Ausrichten) {
  const std::vector<PdfRechteck> r{{0, 0, 10, 10}, {20, 5, 40, 25}, {100, 50, 130, 60}};
  EXPECT_EQ(rahmenAusrichten(r, 1, "links")[0], (PdfRechteck{20, 0, 30, 10}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "oben")[2], (PdfRechteck{100, 15, 130, 25}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "mitte_h")[0], (PdfRechteck{25, 0, 35, 10}));
  EXPECT_EQ(rahmenAusrichten(r, 1, "groesse")[2], (PdfRechteck{100, 50, 120, 70}));
  EXPECT_EQ(rahmenAusrichten(r, 0, "verteilen_h")[1], (PdfRechteck{45, 5, 65, 25}));
  EXPECT_EQ(rahmenAusrichten(r, 0, "verteilen_v")[1], (PdfRechteck{20, 20, 40, 40}));
  EXPECT_EQ(rahmenAusrichten(r, 0, "quer"), r);
  EXPECT_EQ(rahmenAusrichten({r[0], r[1]}, 0, "verteilen_h")[1], r[1]);
}

TEST(Tabfolge, ZeilenUndSpalten) {
  const auto feld = [](std::string name, double x, double y) {
    return neuesFeld({.name = std::move(name), .rechteck = {x, y, x + 50, y + 20}, .neu = true});
  };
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
  EXPECT_EQ(tabFolge(treppe, false).size(), treppe.size());
}

TEST(Rechnen, EnglischeBetraege) {
  const FormFeldPtr feld = neuesFeld({.name = "a", .formatArt = "punkt", .nachkomma = 2});
  const FormFeldPtr summe =
      neuesFeld({.name = "s", .formatArt = "punkt", .nachkomma = 2, .berechnung = Berechnung{"SUM", {"a"}}});
  const auto gewertet = [&](const char* text) { return feldWertPruefen(*feld, text).wert; };
  Sprache::einstellen("en");
  EXPECT_EQ(gewertet("1,234"), "1234.00");
  EXPECT_EQ(gewertet("1,234.5"), "1234.50");
  EXPECT_EQ(*neuBerechnen({feld, summe}, {{"a", "1,234"}}, {}).finden("s"), "1234.00");
  Sprache::einstellen("de");
  EXPECT_EQ(gewertet("1.234,5"), "1234,50") << "the same form in German hands";
  EXPECT_EQ(formatSkripte(*feld)[0].second, "AFNumber_Format(2, 1, 0, 0, \"\", false);");
}

TEST(FeldAblage, EinfuegenGibtNeueFelder) {
  FeldAblage& ablage = FeldAblage::instanz();
  ablage.setzen({gelesenesFeld({.name = "Text", .rechteck = {0, 0, 10, 10}, .wert = "x", .standardwert = "vor"}),
                 gelesenesFeld({.name = "Text", .typ = FeldTyp::kontrollkaestchen, .wert = "Ja"})});
  auto neu = ablage.holen({"Text", "Text1"});
  EXPECT_EQ(neu[0]->name, "Text2");
  EXPECT_EQ(neu[1]->name, "Text3");
  EXPECT_EQ(neu[0]->wert, "vor");
  EXPECT_EQ(neu[1]->wert, "Off");
  EXPECT_TRUE(neu[0]->neu && neu[0]->quellName.empty() && !neu[0]->quelle && !neu[0]->quellRechteck);
  EXPECT_EQ(neu[0]->rechteck, (PdfRechteck{12, -12, 22, -2}));
  EXPECT_EQ(ablage.holen({})[0]->rechteck.links, 24);
  EXPECT_EQ(ablage.holen({}, PdfPunkt{5, 5})[0]->rechteck, (PdfRechteck{5, -5, 15, 5}));
}

TEST(FeldAblage, RadioButtonsStayOneChoice) {
  FeldAblage& ablage = FeldAblage::instanz();
  const auto knopf = [](const char* wert) {
    return neuesFeld({.name = "Wahl", .typ = FeldTyp::optionsfeld, .exportwert = wert});
  };
  ablage.setzen({knopf("A"), knopf("B"), neuesFeld({.name = "Wahl"})});
  const auto neu = ablage.holen({"Wahl"});
  EXPECT_EQ(neu[0]->name, "Wahl1");
  EXPECT_EQ(neu[1]->name, "Wahl1");
  EXPECT_EQ(neu[2]->name, "Wahl2");
}

TEST(Csv, Lesen) {
  const auto zeilen = csvLesen("\uFEFF Name ;Ort,PLZ;;Name2\r\n\"A;\"\"b\"\"\nc\"x; \rnur\"so;1;weg;2;3\n;;  \n");
  ASSERT_EQ(zeilen.size(), 2u);
  EXPECT_EQ(zeilen[0], (FeldWerte{{"Name", "A;\"b\"\ncx"}, {"Ort,PLZ", " "}, {"Name2", ""}}));
  EXPECT_EQ(zeilen[1], (FeldWerte{{"Name", "nur\"so"}, {"Ort,PLZ", "1"}, {"Name2", "2"}}));
  EXPECT_TRUE(csvLesen("").empty());
  EXPECT_TRUE(csvLesen("Name;Ort\n").empty());
  EXPECT_EQ(*csvLesen("a\tb\n1\t2")[0].finden("b"), "2");
}

TEST(Csv, WerteFuerFelder) {
  const std::vector<FormFeldPtr> felder{
      textfeld("T", ""),
      neuesFeld({.name = "K", .typ = FeldTyp::kontrollkaestchen, .exportwert = "An1"}),
      neuesFeld({.name = "R", .typ = FeldTyp::optionsfeld, .exportwert = "A"}),
      neuesFeld({.name = "R", .typ = FeldTyp::optionsfeld, .exportwert = "B"}),
      neuesFeld({.name = "fest", .nurLesen = true}),
  };
  EXPECT_EQ(csvWerteFuerFelder({{"T", " x "}, {"K", " JA "}, {"R", "A"}, {"fest", "1"}, {"fremd", "1"}}, felder),
            (FeldWerte{{"T", " x "}, {"K", "An1"}, {"R", "A"}}));
  EXPECT_EQ(csvWerteFuerFelder({{"K", "nein"}, {"R", "C"}}, felder), (FeldWerte{{"K", "Off"}, {"R", "Off"}}));
  const auto kaestchen = [](const char* wert) {
    return neuesFeld({.name = "JN", .typ = FeldTyp::kontrollkaestchen, .exportwert = wert});
  };
  for (const char* wahl : {"Ja", "Nein"})
    EXPECT_EQ(csvWerteFuerFelder({{"JN", wahl}}, {kaestchen("Ja"), kaestchen("Nein")}), (FeldWerte{{"JN", wahl}}));
}

TEST(Xfdf, Schreiben) {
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
  const FeldWerte werte{{"a.b", " zwei\nZeilen\r\nmit  Abstand "}, {"a.c", "   "}, {"d", "\"<]]>&"}, {"ü.x", "€"}};
  EXPECT_EQ(xfdfLesen(xfdfSchreiben(werte, "x.pdf")), werte);
  EXPECT_EQ(xfdfLesen(xfdfSchreiben({{"a", "1"}, {"a.b", "2"}}, "")), (FeldWerte{{"a.b", "2"}}));
  EXPECT_EQ(xfdfLesen(xfdfSchreiben({{"a.b", "2"}, {"a", "1"}}, "")), (FeldWerte{{"a", "1"}}));
}

TEST(Xfdf, FremdeDateien) {
  EXPECT_EQ(
      xfdfLesen("<x:xfdf xmlns:x='u'><x:fields><x:field name='a'><x:value>1<![CDATA[<2]]></x:value><value>9</value>"
                "<field><value>3</value></field></x:field></x:fields></x:xfdf>"),
      (FeldWerte{{"a", "1<2"}, {"a.", "3"}}));
  EXPECT_TRUE(xfdfLesen("<a/>").empty());
  EXPECT_THROW(xfdfLesen("<a><b></a>"), FormatFehler);
  EXPECT_THROW(xfdfLesen(""), FormatFehler);
  std::string tief;
  for (int i = 0; i < 100'000; ++i) tief += "<field name='a'>";
  EXPECT_THROW(xfdfLesen("<fields>" + tief), FormatFehler);
}

TEST(Skripte, Schreiben) {
  const auto skripte = [](FeldDaten f) { return formatSkripte(*neuesFeld(std::move(f))); };
  EXPECT_EQ(skripte({.formatArt = "euro"}), (FeldSkripte{{"/F", "AFNumber_Format(2, 3, 0, 0, \" €\", false);"},
                                                         {"/K", "AFNumber_Keystroke(2, 3, 0, 0, \" €\", false);"}}));
  EXPECT_EQ(skripte({.formatArt = "uhrzeit", .nachkomma = 2})[0].second, "AFTime_FormatEx(\"HH:MM\");");
  EXPECT_EQ(skripte({.maximum = 99.5}), (FeldSkripte{{"/V", "AFRange_Validate(false, 0, true, 99.5);"}}));
  EXPECT_TRUE(skripte({}).empty());
  EXPECT_EQ(berechnungJs({"SUM", {"a", "b\"c"}}), R"(AFSimple_Calculate("SUM", new Array("a", "b\"c"));)");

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
  EXPECT_EQ(formatArtLesen("AFTime_FormatEx(\"HH:MM\")"), "uhrzeit");
  EXPECT_EQ(formatArtLesen("AFNumber_Format(2,0,0,0,\"EUR\",true)"), "");
  EXPECT_EQ(nachkommaLesen("AFNumber_Format( 3, 0"), 3);
  EXPECT_TRUE(dezimalpunktLesen("AFNumber_Format(2, 0, 0, 0, \"$\", true);"));
  EXPECT_FALSE(dezimalpunktLesen("AFNumber_Format(2, 3, 0, 0, \" €\", false);"));
  EXPECT_FALSE(nachkommaLesen("AFNumber_Format(999999999, 0"));  // nobody wants so many digits
  const WertBereich nurMax{{}, -2.5};
  EXPECT_EQ(bereichLesen("x; AFRange_Validate( false , 0, true,-2.5 );"), nurMax);
  EXPECT_EQ(bereichLesen("AFRange_Validate(true, 1.2.3, true, 4);"), WertBereich{});
  EXPECT_EQ(bereichLesen("nichts"), WertBereich{});
}

TEST(Skripte, DatumMusterLesen) {
  const std::pair<const char*, const char*> faelle[] = {{"AFDate_FormatEx(\"mm/dd/yyyy\");", "mm/dd/yyyy"},
                                                        {"AFDate_FormatEx('d.m.yy')", "d.m.yy"},
                                                        {"AFDate_FormatEx(\"mmm d, yyyy\");", ""},
                                                        {"AFDate_FormatEx(\"dd/dd/yyyy\");", ""},
                                                        {"AFDate_FormatEx(\"mm/yyyy\");", ""},
                                                        {"AFDate_Format(2);", "mm/dd/yy"},
                                                        {"AFNumber_Format(2, 0);", ""}};
  for (const auto& [skript, muster] : faelle) EXPECT_EQ(datumMusterLesen(skript), muster) << skript;
}

TEST(Skripte, BerechnungenLesen) {
  const std::pair<const char*, std::optional<Berechnung>> faelle[] = {
      {"AFSimple_Calculate('sum', ['a', 'b'])", Berechnung{"SUM", {"a", "b"}}},
      {"AFSimple_Calculate ( \"AVG\" , \"a, b ,c\");", Berechnung{"AVG", {"a", "b", "c"}}},
      {"AFSimple_Calculate(\"MEDIAN\", [\"a\"])", {}},
      {"AFSimple_Calculate(\"M P\", [\"a\"])", {}},
      {"AFSimple_Calculate(\"SUM\", new Array());", {}},
      {"event.value = 1", {}},
  };
  for (const auto& [skript, berechnung] : faelle) EXPECT_EQ(berechnungLesen(skript), berechnung) << skript;
  const Berechnung schwierig{"MAX", {"Summe (netto)", "Kunde's \"Nr\"", "a\\b", "x]", ","}};
  EXPECT_EQ(berechnungLesen(berechnungJs(schwierig)), schwierig);
}

}  // namespace
}  // namespace ostrel
