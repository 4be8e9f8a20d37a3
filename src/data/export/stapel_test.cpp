// Many files at once, and two files against each other.
#include "data/export/stapel.h"

#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"
#include "data/export/pdf_vergleich.h"
#include "data/seiteninhalt/schriften/test_schriften.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// One page with an owner and an opening password. The batch supplies no password, so this input
// has to fail.
std::string geschuetzt() {
  const auto b = geoeffnet(textSeiten(1));
  b->schutzSetzen(SchutzAngaben{.eigner = "besitzer", .oeffnen = "geheim"});
  return std::string(abwarten(b->speichern()).text());
}

// Pages full of text; the last digit can be another one.
Bytes vollerSeiten(int anzahl, const std::string& letzte) {
  std::vector<Testseite> seiten;
  // Each page has 70 filler lines, 10 units apart from 780 down, which puts the sum at 80. Only
  // the first page takes `letzte`; the later ones end in 3. With "8" the first page reads "Summe
  // 128" and the second "Summe 123".
  for (int i = 0; i < anzahl; ++i) {
    std::string text = "BT /F1 8 Tf 50 780 Td 10 TL ";
    for (int z = 0; z < 70; ++z) text += "(" + std::string(90, 'm') + ") Tj T* ";
    seiten.push_back({text + "(Summe 12" + (i ? "3" : letzte) + ") Tj ET"});
  }
  return testPdf(seiten);
}

}  // namespace

TEST(Stapel, EachFileGoesOutAtOnceAndFailuresAreNamed) {
  const MitStandardschriften schriften;  // for PDF/A
  // The expected messages below are German.
  Sprache::einstellen("de");
  const Bytes eins = textSeiten(1, "1 0 0 rg Rot"), zwei(geschuetzt()), drei("kein PDF");
  const std::string vorher(eins.text());
  std::vector<std::string> folge;
  // Each read leaves "<name" in `folge`. The closure owns its name and bytes and refers only to
  // `folge`, which must outlive the run.
  const auto datei = [&](std::string name, Bytes daten) {
    return StapelDatei{name, [&folge, name, daten]() -> Aufgabe<Bytes> {
                         folge.push_back("<" + name);
                         co_return daten;
                       }};
  };
  for (const StapelAktion aktion : stapelAktionen()) {
    folge.clear();
    std::vector<Bytes> neue;
    const auto ergebnis = abwarten(stapelAusfuehren(
        {datei("Bericht.PDF", eins), datei("geheim.pdf", zwei), datei("kaputt", drei), datei("b.pdf", eins)},
        {.aktion = aktion, .text = "ENTWURF", .abgeben = [&](Bytes daten, std::string name) -> Aufgabe<> {
           // ">name" marks the handover, so one list shows how reads and handovers interleave.
           folge.push_back(">" + name);
           neue.push_back(std::move(daten));
           co_return;
         }}));
    const std::string name = stapelSchluessel(aktion);
    // Of four inputs, the protected one and the one that is no PDF drop out. This has to be an
    // ASSERT, because `neue[0]` and `folge[1]` are accessed below.
    ASSERT_EQ(neue.size(), 2u) << name << ": " << ergebnis[0].fehler;
    // The first result goes out before the second file is read, and the two failures leave a read
    // without a handover. The last file shows that the run continues after them.
    EXPECT_EQ(folge,
              (std::vector<std::string>{"<Bericht.PDF", ">" + stapelDateiname(aktion, "Bericht.PDF"), "<geheim.pdf",
                                        "<kaputt", "<b.pdf", ">" + stapelDateiname(aktion, "b.pdf")}));
    EXPECT_EQ(ergebnis[1].fehler, "Kennwort nötig");
    EXPECT_FALSE(ergebnis[2].fehler.empty());
    // `folge[1]` is the handover of the first file. Only PDF results can be opened again here;
    // their text must have survived the action.
    if (folge[1].ends_with(".pdf"))
      EXPECT_NE(seitenTexte(*geoeffnet(neue[0])).find("Rot 1"), std::string::npos) << name;
    if (aktion == StapelAktion::seitenzahlen)
      EXPECT_NE(seitenTexte(*geoeffnet(neue[0])).find("Seite 1 von 1"), std::string::npos);
  }
  EXPECT_EQ(stapelDateiname(StapelAktion::graustufen, "Bericht.PDF"), "Bericht_grau.pdf");
  EXPECT_EQ(stapelDateiname(StapelAktion::word, "Notiz"), "Notiz.docx");
  // After all actions the input bytes are still the same.
  EXPECT_EQ(eins.text(), vorher);
}

TEST(Stapel, CopiesTellOfNotesThatTheyKeep) {
  // The comment's text is not part of the page content, so a reader of the copy could miss it.
  const Bytes pdf = testPdf(
      {{"", "/MediaBox [0 0 300 200] /Annots [<< /Subtype /Text /Rect [9 9 30 30] /Contents (Nur für uns) >>]"}});
  // These are the PDF actions for which umgewandelt() counts comment texts. Flattening and PDF/A
  // are left out because they take another path there.
  for (const StapelAktion aktion :
       {StapelAktion::verkleinern, StapelAktion::graustufen, StapelAktion::bereinigen, StapelAktion::normalisierenA4,
        StapelAktion::wasserzeichen, StapelAktion::seitenzahlen}) {
    const auto ergebnis = abwarten(stapelAusfuehren(
        {{"Akte.pdf", [pdf]() -> Aufgabe<Bytes> { co_return pdf; }}},
        {.aktion = aktion, .text = "ABSCHRIFT", .abgeben = [](Bytes, std::string) -> Aufgabe<> { co_return; }}));
    // Comparing the whole string also proves that no other remark was added.
    EXPECT_EQ(ergebnis[0].hinweis, "Texte in 1 Kommentar(en) sind dabei") << stapelSchluessel(aktion);
  }
}

TEST(Vergleich, InkOfAnotherColourAndSmallPrintOnPlans) {
  const auto blatt = [](const std::string& inhalt, const std::string& kasten = "/MediaBox [0 0 300 200]") {
    return testPdf({{inhalt, kasten}});
  };
  // The bar reaches from 90 to 110 and the baseline lies at 95, so the text stands fully on grey.
  const auto zeile = [](const std::string& text) {  // in a shaded row
    return "0.75 g 20 90 260 20 re f 0 g BT /F1 12 Tf 30 95 Td (" + text + ") Tj ET";
  };
  // `x` is a string so that "30.1" reaches the content stream exactly as written.
  const auto wort = [](const std::string& x, int groesse, const std::string& text) {
    return "BT /F1 " + std::to_string(groesse) + " Tf " + x + " 95 Td (" + text + ") Tj ET";
  };
  // On a sheet this wide, one digit of size 6 is a tiny share of the area and must still count.
  const std::string plan = "/MediaBox [0 0 3370 300]";
  const auto mass = [](const std::string& text) { return "BT /F1 6 Tf 1500 120 Td (" + text + ") Tj ET"; };
  struct Fall {
    const char* was;
    Bytes alt, neu;
    bool anders;
  };
  // The pairs fix the limits from both sides. Grey 0.5 against 0.55 and a shift of 0.1 do not
  // count, but a changed digit with that same shift does. In the turned pair, the matrix sends (x,
  // y) to (200 - y, x), so (30.1, 95) lands at (105, 30.1) on the upright sheet, just where
  // /Rotate 270 shows it on the other one.
  for (const Fall& f : std::initializer_list<Fall>{
           {"text on grey", blatt(zeile("Kalium 4,3")), blatt(zeile("Kalium 6,9")), true},
           {"the same on grey", blatt(zeile("Kalium 4,3")), blatt(zeile("Kalium 4,3")), false},
           {"a lamp", blatt("0 0.6 0 rg 9 9 50 50 re f"), blatt("0.8 0 0 rg 9 9 50 50 re f"), true},
           {"nearly the same shade", blatt("0.5 g 9 9 50 50 re f"), blatt("0.55 g 9 9 50 50 re f"), false},
           {"pale print", blatt("0.8 g BT /F1 8 Tf 30 95 Td (Summe 1.284) Tj ET"),
            blatt("0.8 g BT /F1 8 Tf 30 95 Td (Summe 1.234) Tj ET"), true},
           {"another paper", blatt("1 0.98 0.93 rg 0 0 300 200 re f"), blatt(""), false},
           {"a plan", blatt(mass("3,50"), plan), blatt(mass("3,80"), plan), true},
           {"written anew, with rounded places", blatt(wort("30", 12, "Summe 86,10")),
            blatt(wort("30.1", 12, "Summe 86,10")), false},
           {"the same with turned contents",
            blatt(wort("30", 12, "Summe 86,10"), "/MediaBox [0 0 300 200] /Rotate 270"),
            blatt("0 1 -1 0 200 0 cm " + wort("30.1", 12, "Summe 86,10"), "/MediaBox [0 0 200 300]"), false},
           {"a small digit in that", blatt(wort("30", 6, "Summe 86,10")), blatt(wort("30.1", 6, "Summe 66,10")), true},
           {"bold digits", blatt(wort("30", 6, "86,10")), blatt("2 Tr 0.4 w " + wort("30", 6, "86,10")), true}}) {
    const auto v = abwarten(pdfsVergleichen({f.alt, "alt"}, {f.neu, "neu"}));
    EXPECT_EQ(v.unterschiede.at(0).sichtbar(), f.anders) << f.was;
  }
}

// What one of them shows is named as its own, whatever it is drawn on.
TEST(Vergleich, LightLinesOnDarkPictures) {
  const std::string linie = " 40 100 m 260 100 l S", wort = " BT /F1 12 Tf 30 95 Td (Befund) Tj ET";
  // Both files draw `grund`, and only one adds `dazu`, so the addition is the whole difference.
  for (const auto& [was, grund, dazu] : std::initializer_list<std::array<std::string, 3>>{
           {"on an X-ray", "0.1 g 0 0 300 200 re f", "1 0 0 RG 2 w" + linie},
           {"a light box on it", "0.1 g 0 0 300 200 re f", "1 g 50 50 200 100 re f"},
           {"white on a bar", "0 0 0.5 rg 20 85 260 30 re f", "1 g" + wort},
           {"on paper", "", "0 g" + wort}}) {
    const Bytes ohne = testPdf({{grund, "/MediaBox [0 0 300 200]"}}),
                mit = testPdf({{grund + " " + dazu, "/MediaBox [0 0 300 200]"}});
    // Going from `mit` to `ohne`, the addition disappears and must be counted as removed.
    const auto weg = abwarten(pdfsVergleichen({mit, "mit"}, {ohne, "ohne"})).unterschiede.at(0);
    EXPECT_GT(weg.entfernt, 500) << was;
    // A little on the wrong side is tolerated: with 1000 removed, fewer than 50 may count as
    // added.
    EXPECT_LT(weg.hinzu, weg.entfernt / 20) << was;
    // Swapping the two files must swap the two counts exactly.
    const auto neu = abwarten(pdfsVergleichen({ohne, "ohne"}, {mit, "mit"})).unterschiede.at(0);
    EXPECT_EQ(std::pair(neu.hinzu, neu.entfernt), std::pair(weg.entfernt, weg.hinzu)) << was;
  }
}

TEST(Vergleich, AFormLooksLikeItsFlatCopy) {
  const auto b = geoeffnet(textSeiten(1));
  // The filled field is drawn as a form field in one file and as plain page content in the other;
  // both must look the same.
  b->felderHinzufuegen({{0, {neuesFeld({.name = "Name", .rechteck = {40, 100, 240, 120}, .wert = "Katarzyna 4711"})}}});
  const auto v =
      abwarten(pdfsVergleichen({abwarten(b->gezeigt()), "Formular"}, {abwarten(b->speichernAbgeflacht()), "flach"}));
  EXPECT_FALSE(v.unterschiede.at(0).sichtbar()) << v.unterschiede[0].hinzu;
}

TEST(Vergleich, OneDigitOnAFullPage) {
  Sprache::einstellen("de");
  std::vector<int> gemeldet;
  // Three pages against two, where only the last digit of the first page differs: 3 against 8.
  const PdfVergleich v = abwarten(pdfsVergleichen({vollerSeiten(3, "3"), "alt"}, {vollerSeiten(2, "8"), "neu.pdf"},
                                                  [&](int seite, int) { gemeldet.push_back(seite); }));
  // Progress counts from 1 and covers only the pages that both files have.
  EXPECT_EQ(gemeldet, (std::vector<int>{1, 2}));
  ASSERT_EQ(v.unterschiede.size(), 2u);
  EXPECT_TRUE(v.unterschiede[0].sichtbar()) << v.unterschiede[0].hinzu;
  // The share stays below 0.05 percent although the page counts as visibly different, so
  // sichtbar() cannot rest on this share alone.
  EXPECT_LT(v.unterschiede[0].anteil, 0.0005) << "too little to count by share";
  EXPECT_FALSE(v.unterschiede[1].sichtbar());
  EXPECT_EQ(std::pair(v.seitenAlt, v.seitenNeu), std::pair(3, 2));
  const auto b = geoeffnet(v.pdf);
  EXPECT_EQ(b->seitenzahl(), 2);
  // The legend uses the names given with the two files.
  EXPECT_NE(seitenTexte(*b).find("rot = nur alt, blau = nur neu.pdf"), std::string::npos);
  EXPECT_NEAR(b->seiten()[0]->width(), 612, 0.1);
  // At 612 by 792 one pixel matches one unit of the page, and only a strip 12 pixels high is
  // rendered.
  const auto bild = abwarten(b->seiten()[0]->render(
      {.fullWidth = 612, .fullHeight = 792, .width = 612, .height = 12}));  // the legend, in black
  ASSERT_TRUE(bild);
  // Blank paper would leave only high values, so a low one shows that the legend was really drawn.
  EXPECT_LT(*std::min_element(bild->pixels.get(), bild->pixels.get() + bild->size()), 60);
}

}  // namespace ostrel
