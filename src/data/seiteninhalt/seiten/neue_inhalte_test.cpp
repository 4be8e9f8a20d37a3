/*
 * Tests that write texts, headers, backgrounds, hidden text and fonts into small hand-made PDFs,
 * and judge the result as other programs read it. Most tests go one way: build a page, pass it
 * with an order through the writer, then ask for the place of a word, the colour of a point or the
 * plain text. The tests share no state, but several write onto the result of an earlier write,
 * since what counts there is which older text the new one replaces. Places of words count from the
 * top, so a smaller y is higher on the page.
 */
#include "data/bilder/jpeg.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/schriften/schriftliste.h"
#include "data/seiteninhalt/schriften/test_schriften.h"
#include "engine/test_boese.h"

namespace ostrel {
namespace {

// Writes, waits for the result and has qpdf check the file before the test looks at it. Tests that
// need the counters of the result call seitenInhaltSchreiben themselves.
Bytes geschrieben(const Bytes& pdf, InhaltAuftrag auftrag) {
  const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, std::move(auftrag))).pdf;
  ausgabe("qpdf --check {}", neu);
  return neu;
}

// Where Poppler sees the word on the first page: x and y of its upper left corner.
std::pair<int, int> ort(const Bytes& pdf, const std::string& wort) {
  // With -cropbox the places count from the corner of the visible page, not of the MediaBox.
  const std::string alle = ausgabe("pdftotext -bbox -cropbox {} -", pdf);
  // The ">" and "</word>" around it let only a whole word match: "3" does not find "13". From
  // there the search goes back to the start of the same tag, where the coordinates stand. The
  // first match counts.
  const size_t bis = alle.find(">" + wort + "</word>"), von = alle.rfind("<word", bis);
  double x = -1, y = -1;
  // A word that is missing gives (-1, -1), and fractions are cut off below.
  if (bis != std::string::npos) std::sscanf(alle.c_str() + von, "<word xMin=\"%lf\" yMin=\"%lf\"", &x, &y);
  return {int(x), int(y)};
}

TEST(NeueInhalte, Seitentexte) {
  // The page leaves a clip open, and counts from (50, 50).
  const Bytes pdf =
      testPdf({{"1 0 0 rg 0 0 400 400 re f 0 0 5 5 re W n", "/MediaBox [0 0 300 300] /CropBox [50 50 250 250]"}});
  // The line at y = 20 is 4 wide and so covers 18 to 22, across the upper edge of the green area.
  // The three colours below are taken inside the area, on the line and above both.
  const SeitenText tabelle{
      .linien = {{{0, 20}, {100, 20}}}, .rechtecke = {{{0, 0, 100, 20}, 0xFF00FF00}}, .linienbreite = 4};
  const SeitenText text{.position = {10, 150}, .text = "Größe\n\nΕλλάδα", .groesse = 10};
  const Bytes neu = geschrieben(pdf, {.seitenTexte = {{0, {tabelle, text}}}});
  // On the MediaBox this is (100, 60), far outside the clip of 5 by 5 that the page left open: if
  // that still held, the green would not show.
  EXPECT_EQ(farbeBei(neu, 50, 10), "00FF00");
  EXPECT_EQ(farbeBei(neu, 50, 20), "000000");
  EXPECT_EQ(farbeBei(neu, 50, 40), "FF0000");
  EXPECT_EQ(ort(neu, "Größe").first, 10);
  // Two lines of about 12 for letters of size 10: the empty line between the words keeps its
  // height.
  EXPECT_NEAR(ort(neu, "Ελλάδα").second - ort(neu, "Größe").second, 24, 4);
}

TEST(NeueInhalte, KopfzeileUndHintergrund) {
  const SeitenZusatz kopf{.lage = ZusatzLage::obenLinks},
      wasserzeichen{.lage = ZusatzLage::mitte, .groesse = 40, .winkel = 45};
  // Yellow, beneath a page whose own cyan covers x from 100 to 150, the left strip of the visible
  // box.
  const SeitenZusatz grund{.lage = ZusatzLage::hintergrund, .farbe = 0xFFFFFF00};
  for (const int drehung : {0, 90, 180, 270}) {
    SCOPED_TRACE(drehung);
    const Bytes pdf =
        testPdf({{"0 1 1 rg 0 0 150 400 re f", "/MediaBox [100 100 500 400] /Rotate " + std::to_string(drehung)}});
    // The header comes a second time with a blank as its text, and "Seite 1" must still be found
    // in its place.
    const Bytes neu = geschrieben(
        pdf, {.zusaetze = {{0, {{kopf, "Seite 1"}, {wasserzeichen, "Entwurf"}, {grund, ""}, {kopf, " "}}}}});
    EXPECT_EQ(ort(neu, "Seite").first, 28);  // upright in the view, at its upper left
    EXPECT_LT(ort(neu, "Seite").second, 40);
    // The point lies near the lower left of the view. Turned by 90 the cyan strip is at the top
    // and by 180 at the right, so the yellow shows; by 0 and 270 the strip covers this corner.
    EXPECT_EQ(farbeBei(neu, 3, 3), drehung == 0 || drehung == 270 ? "00FFFF" : "FFFF00");  // beneath the content
  }
}

// Pages were moved since they got their numbers.
TEST(NeueInhalte, NeueSeitenzahlenLoesenDieAltenAb) {
  const auto gelesen = [](const Bytes& pdf) {
    std::string text = ausgabe("pdftotext -raw {} -", pdf);
    // Only the letters and their order are compared, as line breaks differ between turned, slanted
    // and plain text. The texts here are ASCII: where char is signed, other letters would go, too.
    std::erase_if(text, [](char c) { return c <= ' '; });
    return text;
  };
  for (const ZusatzLage lage : {ZusatzLage::untenMitte, ZusatzLage::obenRechts, ZusatzLage::mitte}) {
    SCOPED_TRACE(nameVon(lage));
    const SeitenZusatz z{.lage = lage, .winkel = lage == ZusatzLage::mitte ? 45.0 : 0.0};
    const auto mit = [&](const Bytes& pdf, const char* text) {
      return geschrieben(pdf, {.zusaetze = {{0, {{z, text}}}}});
    };
    // The page's own words equal the first header to the letter, so the writer cannot tell the old
    // header by its text alone.
    const Bytes pdf = testPdf({{"BT /F1 10 Tf 50 300 Td (Seite 9 von 68) Tj ET", "/Rotate 90"}});
    const Bytes neu = mit(mit(pdf, "Seite 9 von 68"), "Seite 112 von 121");
    EXPECT_EQ(gelesen(neu), "Seite9von68Seite112von121") << "the page's own words stay";
    // A header that says something else stays, and is read as well as the new one. Watermarks have no place for two.
    const Bytes beide = mit(neu, "Blatt 3");
    if (lage == ZusatzLage::mitte) {
      EXPECT_EQ(gelesen(beide), "Seite9von68Blatt3");
    } else {
      // "Blatt3" has six letters: the new header was added and nothing else went.
      EXPECT_EQ(gelesen(beide).size(), gelesen(neu).size() + 6);
      EXPECT_GT(std::abs(ort(beide, "Blatt").second - ort(beide, "112").second), 9);
      // Of two headers the one that reads alike gives way, and "Blatt 4" takes exactly the place
      // of "Blatt 3".
      EXPECT_EQ(ort(mit(beide, "Blatt 4"), "4"), ort(beide, "3"));
    }

    // Turns the page in the bytes of the file. Both strings have ten characters, hence the two
    // blanks: a change of length would shift the offsets in the cross-reference table. Every copy
    // of the entry is changed, as a file that was written several times may hold older ones.
    std::string gedreht(neu.text());
    for (size_t i = 0; (i = gedreht.find("/Rotate 90", i)) != std::string::npos; ++i)
      gedreht.replace(i, 10, "/Rotate  0");
    EXPECT_EQ(gelesen(mit(Bytes(gedreht), "Seite 7 von 8")), "Seite9von68Seite7von8") << "the page was turned";
  }
}

// They were saved at once, with letters that need a font of their own.
TEST(NeueInhalte, AndereKopfzeilenBleibenBeiNeuenZahlen) {
  const SeitenZusatz oben{.lage = ZusatzLage::obenLinks}, unten;
  // The page's own number stands where a second line would.
  const Bytes pdf = testPdf({{"BT /F1 10 Tf 295 42 Td (12) Tj ET", "/MediaBox [0 0 600 400]"}});
  // "3" gives way to "4", while the 12 stays though it stands close by. The form feed is how
  // pdftotext ends a page.
  EXPECT_EQ(ausgabe("pdftotext -raw {} -", geschrieben(geschrieben(pdf, {.zusaetze = {{0, {{unten, "3"}}}}}),
                                                       {.zusaetze = {{0, {{unten, "4"}}}}})),
            "12\n4\n\f");
  const Bytes alt = geschrieben(pdf, {.zusaetze = {{0, {{oben, "Akte 7"}, {unten, "Şahin, Seite 9 von 68"}}}}});
  const Bytes neu = geschrieben(alt, {.zusaetze = {{0, {{unten, "Şahin, Seite 10 von 69"}}}}});
  const std::string text = ausgabe("pdftotext -raw {} -", neu);
  // First and last match are the same only if the old number is gone. Both would also agree if
  // there were none, which the last check rules out.
  EXPECT_EQ(text.find("Seite"), text.rfind("Seite")) << text;
  EXPECT_NE(text.find("Akte 7"), std::string::npos) << text;
  EXPECT_NE(text.find("Seite 10 von 69"), std::string::npos) << text;
}

// "Seite 4" on or beside a number 1 of the page's author would be read as "Seite 14".
TEST(NeueInhalte, KopfzeilenVerdeckenKeineZahlenDerSeite) {
  // Gives the distance of the new footer from the top of a page with this content. `frei` is that
  // of an empty page, so frei - 14 means one line further up and frei + 14 one line further down.
  const auto hoehe = [](const std::string& inhalt, const std::string& zusatz = "") {
    const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 600 400]" + zusatz}});
    return ort(geschrieben(pdf, {.zusaetze = {{0, {{SeitenZusatz{}, "Seite 4 von 9"}}}}}), "Seite").second;
  };
  const double frei = hoehe("");
  EXPECT_EQ(hoehe("BT /F1 9 Tf 40 30 Td (1) Tj ET"), frei) << "in the corner";
  // Both put the 1 at x = 298, the second by a shift of 200 plus 98: the place has to be worked
  // out with the matrix.
  for (const char* zahl : {"BT /F1 9 Tf 298 30 Td (1) Tj ET", "q 1 0 0 1 200 0 cm BT /F1 9 Tf 98 30 Td (1) Tj ET Q"})
    EXPECT_NEAR(hoehe(zahl), frei - 14, 1) << zahl;
  EXPECT_NEAR(hoehe("BT /F1 9 Tf 262 30 Td (1) Tj ET"), frei - 14, 1) << "close before it";
  EXPECT_NEAR(hoehe("BT /F1 9 Tf 334 30 Td (1) Tj ET"), frei - 14, 1) << "close behind it";
  // Together with the 262 above, this fixes how near a number may come: 245 no longer disturbs.
  EXPECT_EQ(hoehe("BT /F1 9 Tf 245 30 Td (1) Tj ET"), frei) << "far enough";
  EXPECT_NEAR(hoehe("20 31 560 350 re S"), frei - 14, 1) << "a frame would strike it out";
  EXPECT_EQ(hoehe("0.9 g 0 0 600 50 re f"), frei) << "a coloured footer";
  const Bytes zettel = testPdf({{"BT /F1 30 Tf 10 18 Td (Ein Zettel voll) Tj ET", "/MediaBox [0 0 200 50]"}});
  const double y = ort(geschrieben(zettel, {.zusaetze = {{0, {{SeitenZusatz{}, "Seite 4 von 9"}}}}}), "Seite").second;
  EXPECT_TRUE(y >= 0 && y < 40) << "small pages have no line further in: " << y;
  // The page itself is empty here. Only `belegt` tells that something lies from 24 to 38.
  const Bytes formular =
      geschrieben(testPdf({{"", "/MediaBox [0 0 600 400]"}}),
                  {.zusaetze = {{0, {{SeitenZusatz{}, "Seite 4 von 9"}}}}, .belegt = {{0, {{250, 24, 450, 38}}}}});
  EXPECT_NEAR(ort(formular, "Seite").second, frei - 14, 1) << "in a field";
  // On a scan as well, where only the picture shows it.
  std::vector<uint8_t> scan(size_t{1250} * 833, 240);
  // A dark mark where the 1 stood before: at 600 / 1250 = 0.48 its columns 620 to 626 lie at x 298
  // to 300, and its rows 765 to 778 at about 26 to 33 above the lower edge.
  for (int y = 765; y < 778; ++y)
    for (int x = 620; x < 626; ++x) scan[size_t(y) * 1250 + size_t(x)] = 40;
  const Bytes jpeg = jpegSchreiben(scan.data(), 1250, 833, 1, 90);
  const auto aufScan = [&](const char* platz) {
    const Bytes pdf =
        pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 600 400] /Contents 4 0 R "
                        "/Resources << /XObject << /B 5 0 R >> >> >>",
                        strom(std::string("q ") + platz + " cm /B Do Q"),
                        strom(std::string(jpeg.text()),
                              "/Type /XObject /Subtype /Image /Width 1250 /Height 833 /BitsPerComponent 8 "
                              "/ColorSpace /DeviceGray /Filter /DCTDecode")});
    return ort(geschrieben(pdf, {.zusaetze = {{0, {{SeitenZusatz{}, "Seite 4 von 9"}}}}}), "Seite").second;
  };
  EXPECT_NEAR(aufScan("600 0 0 400 0 0"), frei - 14, 1);
  // Moved up by 200, the picture ends above the footer and its mark lies at about 230.
  EXPECT_EQ(aufScan("600 0 0 400 0 200"), frei) << "the number stands elsewhere";
  // Lines of text 12 apart, from y = 90 downwards. Eight of them reach 6 and fill the usual place
  // and the lines next to it, so the footer stays where it was; five end at 42.
  const auto voll = [](int zeilen) {
    std::string aus = "BT /F1 12 Tf 12 TL 40 90 Td ";
    for (int i = 0; i < zeilen; ++i)
      aus += "(Text, der die ganze Breite des Blattes bis zum Rand hin fuellt, und noch etwas mehr) Tj T* ";
    return aus + "ET ";
  };
  EXPECT_EQ(hoehe(voll(8)), frei);
  // Contracts are full down to their own number: below it there is room, and the next day's number finds it there.
  const std::string vertrag = voll(5) + "BT /F1 9 Tf 280 30 Td (1 / 5) Tj ET";
  EXPECT_NEAR(hoehe(vertrag), frei + 14, 1);
  Bytes pdf = testPdf({{vertrag, "/MediaBox [0 0 600 400]"}});
  for (const char* text : {"Blatt 9", "Blatt 10"})
    pdf = geschrieben(pdf, {.zusaetze = {{0, {{SeitenZusatz{}, text}}}}});
  EXPECT_TRUE(ausgabe("pdftotext -raw {} -", pdf).ends_with("1 / 5\nBlatt 10\n\f"));
}

TEST(NeueInhalte, UnsichtbareTextebene) {
  const Bytes pdf = testPdf({{"0 1 1 rg 0 0 150 300 re f", "/MediaBox [0 0 300 300]"}});
  const Bytes neu = geschrieben(pdf, {.ocr = {{0, {{{50, 100, 250, 120}, "Erkannte Zeile"}}}}});
  EXPECT_EQ(ort(neu, "Erkannte").first, 50);
  // The box ends at 120 on a page 300 high, which is 180 from the top.
  EXPECT_NEAR(ort(neu, "Erkannte").second, 180, 4);
  // The hidden line crosses the cyan area and the white beside it, and no pixel may differ.
  EXPECT_EQ(gemalt(neu)[0].rgb, gemalt(pdf)[0].rgb);
}

TEST(NeueInhalte, SchriftenErsetzen) {
  // "Welt" has no position of its own and follows from the width of "Hallo ". The square after the
  // text is filled with the same CMYK colour, which must outlast the new font.
  const Bytes pdf = testPdf(
      {{"0 1 1 0 k BT /F1 20 Tf 20 100 Td (Hallo ) Tj (Welt) Tj ET 0 0 10 10 re f", "/MediaBox [0 0 300 300]"}});
  const auto schriften = [](const Bytes& datei) {
    std::string aus;
    for (const SchriftEintrag& e : abwarten(schriftenAuflisten(abwarten(PdfDocument::openData(datei)))))
      aus += e.name + " " + std::to_string(e.anzahl) + (e.eingebettet ? " embedded" : "") + "; ";
    return aus;
  };
  EXPECT_EQ(schriften(pdf), "Helvetica 2; ");
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.schriften = {{"Helvetica", "times"}}}));
  EXPECT_EQ(e.schriften.ersetzt, 2);
  EXPECT_EQ(schriften(e.pdf), "Times-Roman 2; ");
  EXPECT_EQ(ort(e.pdf, "Hallo").first, 20);
  EXPECT_EQ(ausgabe("pdftotext {} -", e.pdf).substr(0, 10), "Hallo Welt");
  EXPECT_EQ(farbeBei(e.pdf, 5, 5), farbeBei(pdf, 5, 5));
  // A blank in Helvetica is 2.78 wide at size 10, so -2.7 leaves next to nothing and "hier mit"
  // reads as one word. With the narrower blank of Times it must remain one.
  const Bytes ohneBreite =  // as Ghostscript writes a word that came in two pieces
      testPdf({{"BT /F1 10 Tf -2.7 Tw 20 100 Td (hier mit) Tj 0 Tw 33 0 Td (Ihnen und mir) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  EXPECT_EQ(ausgabe("pdftotext -raw {} -",
                    abwarten(seitenInhaltSchreiben(ohneBreite, {.schriften = {{"Helvetica", "times"}}})).pdf),
            "hiermit Ihnen und mir\n\f");
  EXPECT_EQ(
      abwarten(seitenInhaltSchreiben(textflut(), {.schriften = {{"Helvetica", "times"}}})).schriften.uebersprungen, 1);
  // For a font name that is not known both texts stay and are counted as skipped.
  EXPECT_EQ(abwarten(seitenInhaltSchreiben(pdf, {.schriften = {{"Helvetica", "gibtesnicht"}}})).schriften.uebersprungen,
            2);

  const MitStandardschriften gleichBreite;
  const InhaltErgebnis dabei = abwarten(seitenInhaltSchreiben(pdf, {.schriften = {{"Helvetica", "eigene"}}}));
  EXPECT_EQ(dabei.schriften.ersetzt, 2);
  // The name stays and only the embedding is new. As the widths agree, "Welt" may not move at all.
  EXPECT_EQ(schriften(dabei.pdf), "Helvetica 2 embedded; ");
  EXPECT_EQ(ort(dabei.pdf, "Welt"), ort(pdf, "Welt"));
}

// Wider letters run neither over the edge of the page nor into the next column, also where a row is one text.
TEST(NeueInhalte, BreitereSchriftBleibtInIhremPlatz) {
  // In Courier each letter is 6 wide at size 10, so the 52 characters of the first row would end
  // at 30 + 312 = 342 on a page 260 wide. The -1600 in the second row are gaps of 16 between
  // columns.
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 30 200 Td (Wir liefern Ihnen illustrierte Titel mit viel Inhalt) Tj "
                "0 -30 Td [(Titel mit Bild) -1600 (12,50) -1600 (Lieferzeit)] TJ ET",
                "/MediaBox [0 0 260 300]"}});
  const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, {.schriften = {{"Helvetica", "courier"}}})).pdf;
  for (const std::string wort : {"12,50", "Lieferzeit"}) EXPECT_NEAR(ort(neu, wort).first, ort(pdf, wort).first, 1);
  for (const std::string wort : {"Inhalt", "viel"}) EXPECT_LT(ort(neu, wort).first, ort(pdf, wort).first + 10) << wort;
}

}  // namespace
}  // namespace ostrel
