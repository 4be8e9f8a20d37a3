// Redaction, checked with other programs: a number that stands on two pages in every way that a file knows.
#include <algorithm>

#include "data/bilder/jpeg.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "engine/test_boese.h"
#include "engine/zeichner.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

constexpr const char* ZAHL = "neun";

std::string ziffernbild(const std::string& filter) {  // a white picture with a black mark where the number would be
  std::vector<uint8_t> punkte(100 * 20, 255);
  for (int y = 5; y < 15; ++y)
    for (int x = 40; x < 60; ++x) punkte[size_t(y * 100 + x)] = (x + y) % 2 ? 60 : 90;
  const Bytes daten = filter == "/DCTDecode" ? jpegSchreiben(punkte.data(), 100, 20, 1, 95) : Bytes(punkte);
  return strom(std::string(daten.text()),
               "/Type /XObject /Subtype /Image /Width 100 /Height 20 /BitsPerComponent 8 "
               "/ColorSpace /DeviceGray" +
                   (filter.empty() ? "" : " /Filter " + filter));
}

// Text, marked text, a path, an inline picture, a photo and a form, the number always between x = 150 and 178; on two
// pages.
Bytes vorlage() {
  const std::string seite =
      "BT /F1 12 Tf 100 250 Td (Vor dem neun danach) Tj ET "
      "/Span << /ActualText (neun) >> BDC BT /F1 12 Tf 100 220 Td [(Nummer )-100(neun)-100( Ende)] TJ ET EMC "
      "1 0 0 rg 100 190 100 10 re f 0 0 1 RG 2 w 100 180 m 200 180 l S "
      "q 100 0 0 20 100 150 cm /Foto Do Q q 100 0 0 20 100 120 cm /Roh Do Q "
      "q 1 0 0 1 107 90 cm /Fm Do Q "
      "q 100 0 0 4 100 80 cm BI /W 100 /H 1 /CS /G /BPC 8 ID " +
      std::string(100, '\x37') + " EI Q";
  const std::string ressourcen = "<< /Font << /F1 5 0 R >> /XObject << /Foto 6 0 R /Roh 7 0 R /Fm 8 0 R >> >>";
  const std::string blatt = "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources 9 0 R";
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 2 /Kids [3 0 R 10 0 R] >>",
       blatt + " /Annots [11 0 R 12 0 R] >>", strom(seite),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>", ziffernbild("/DCTDecode"),
       ziffernbild(""),
       strom("BT /F1 12 Tf 0 5 Td (Vertrag neun gilt) Tj ET", "/Type /XObject /Subtype /Form /BBox [0 0 150 20]"),
       ressourcen, blatt + " >>",
       "<< /Type /Annot /Subtype /Text /Rect [152 240 170 265] /Contents (neun im Kommentar) >>",
       "<< /Type /Annot /Subtype /Text /Rect [10 10 30 30] /Contents (bleibt) >>"});
}

const PdfRechteck STREIFEN{149.5, 60, 178.5, 270};

TEST(Schwaerzen, NichtsBleibtUebrig) {
  const Bytes pdf = vorlage();
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(
      pdf, {.schwaerzung = {{0, {STREIFEN}}, {1, {STREIFEN}}}, .schwaerzStil = {.text = "geheim"}}));
  EXPECT_EQ(e.hinweise, std::vector<std::string>());
  ausgabe("qpdf --check {}", e.pdf);
  const std::string text = ausgabe("pdftotext -layout {} -", e.pdf);
  EXPECT_EQ(text.find(ZAHL), std::string::npos) << text;
  for (const char* nachbar : {"Vor dem", "danach", "Nummer", "Ende", "Vertrag", "gilt"})
    EXPECT_NE(text.find(nachbar), std::string::npos) << nachbar << "\n" << text;
  const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
  EXPECT_EQ(klar.find(ZAHL), std::string::npos);
  EXPECT_EQ(klar.find("6e65756e"), std::string::npos);  // the same in hexadecimal digits
  EXPECT_EQ(klar.find("im Kommentar"), std::string::npos);
  EXPECT_NE(klar.find("bleibt"), std::string::npos);
  EXPECT_EQ(klar.find("Z\xFFZ\xFF"
                      "Z"),
            std::string::npos);

  const std::vector<Bild> vorher = gemalt(pdf), nachher = gemalt(e.pdf);
  for (size_t s = 0; s < 2; ++s) {
    int neue = 0;
    for (int y = 0; y < 300; ++y)
      for (int x = 0; x < 300; ++x)
        neue += !(x >= 147 && x <= 181 && y >= 29 && y <= 241) && anders(vorher[s], nachher[s], x, y);
    EXPECT_EQ(neue, 0);
  }
}

// The lines of a scan lie askew: an area around a word reaches into those above and below, whose text must still be
// found. Many scanners feed sheets sideways.
TEST(Schwaerzen, NachbarzeilenVonScansBleiben) {
  const std::string zeilen =
      "BT 3 Tr /F1 12 Tf 12 TL 100 200 Td (Zeile davor hier) Tj (Konto neun eins) ' (Zeile danach hier) ' ET";
  const PdfRechteck neun{135, 183.8, 162, 200.9};
  for (const auto& [lage, flaeche] :
       {std::pair("", neun),
        {"0 1 -1 0 300 0 cm ", PdfRechteck{300 - neun.oben, neun.links, 300 - neun.unten, neun.rechts}}}) {
    const Bytes pdf = testPdf({{lage + zeilen, "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R >> >>"}});
    const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {flaeche}}}})).pdf;
    std::string text = ausgabe("pdftotext -raw {} -", neu);
    std::ranges::replace(text, '\n', ' ');
    EXPECT_TRUE(text.starts_with("Zeile davor hier Konto eins Zeile danach hier")) << text;
  }
}

// The room around the letters of one line reaches into the next, and a form may cut off text that stays in the file.
TEST(Schwaerzen, NachbarzeilenBleiben) {
  const Bytes pdf = pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> "
       "/XObject << /Fm 6 0 R >> >> >>",
       strom("BT /F1 12 Tf 11 TL 100 200 Td (Zeile davor hier) Tj (Konto neun eins) ' (Zeile danach hier) ' ET /Fm Do"),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       strom("BT /F1 12 Tf 130 189 Td (geheim) Tj ET",
             "/Type /XObject /Subtype /Form /BBox [0 0 50 50] /Resources << /Font << /F1 5 0 R >> >>")});
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{135, 188, 162, 198.5}}}}}));
  EXPECT_EQ(e.hinweise, std::vector<std::string>());
  const std::string text = ausgabe("pdftotext -layout {} -", e.pdf);
  for (const char* bleibt : {"Zeile davor hier", "Konto", "eins", "Zeile danach hier"})
    EXPECT_NE(text.find(bleibt), std::string::npos) << bleibt << "\n" << text;
  const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
  EXPECT_EQ(klar.find("neun"), std::string::npos);
  EXPECT_EQ(klar.find("geheim"), std::string::npos);

  // As a search marks it: a little larger than the word, over the edge of the comma and the tail of the "g".
  const Bytes satz = testPdf({{"BT /F1 12 Tf 11 TL 100 200 Td (Der Vertrag) Tj (Herr neun, hier) ' ET"}});
  const Bytes neu = abwarten(seitenInhaltSchreiben(satz, {.schwaerzung = {{0, {{128, 185, 154.6, 198.5}}}}})).pdf;
  const std::string rest = ausgabe("pdftotext -layout {} -", neu);
  EXPECT_EQ(rest.find("neun"), std::string::npos);
  for (const char* bleibt : {"Der Vertrag", "Herr", ", hier"}) EXPECT_NE(rest.find(bleibt), std::string::npos) << rest;
  // As a hand draws it over the rows above and below one that is to stay: up to its baseline and to its dots.
  const Bytes konto = testPdf(
      {{"BT /F1 10 Tf 15 TL 100 215 Td (Kasino 99,90) Tj (Spende Berg: 1.234,50, Ali's 1'612) ' (Bar 77,10) ' ET"}});
  const Bytes mitte =
      abwarten(seitenInhaltSchreiben(konto, {.schwaerzung = {{0, {{90, 206.5, 400, 230}, {90, 170, 400, 200.5}}}}}))
          .pdf;
  const std::string reihe = ausgabe("pdftotext -layout {} -", mitte);
  for (const char* weg : {"Kas", "99", "Bar", "77"}) EXPECT_EQ(reihe.find(weg), std::string::npos) << reihe;
  EXPECT_NE(reihe.find("Spende Berg: 1.234,50"), std::string::npos) << reihe;
  EXPECT_NE(reihe.find("Ali's 1'612"), std::string::npos) << reihe;
  // A thin line drawn through the word is no slip.
  const Bytes strich = abwarten(seitenInhaltSchreiben(satz, {.schwaerzung = {{0, {{128, 191, 153, 192}}}}})).pdf;
  EXPECT_EQ(ausgabe("pdftotext -layout {} -", strich).find("neun"), std::string::npos);
}

// Browsers write the letters of many fonts, and emoji, as little pictures (Type 3): a page of these stays text.
TEST(Schwaerzen, GemalteBuchstabenBleibenText) {
  const auto seite = [](const std::string& karte) {
    const std::string maler = strom("600 0 50 0 550 700 d1 50 0 500 700 re f"),
                      nurHier = strom("600 0 50 0 550 700 d1 50 0 444 700 re f");
    return testPdf(
        {{"BT /T 10 Tf 100 200 Td (abcab) Tj /E 10 Tf (a) Tj /F1 10 Tf (hier) Tj ET",
          "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /T 6 0 R /E 7 0 R >> >>"}},
        {"<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] /FirstChar 97 "
         "/LastChar 99 /Widths [600 600 600] /Encoding << /Differences [97 /a /b /c] >> /CharProcs << /a 8 0 R /b 8 0 "
         "R "
         "/c 10 0 R >> /Resources << >> /ToUnicode 9 0 R >>",
         "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] /FirstChar 97 "
         "/LastChar 97 /Widths [600] /Encoding << /Differences [97 /a] >> /CharProcs << /a 8 0 R >> /Resources << >> "
         ">>",
         maler, strom("1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar " + karte + " endbfchar"),
         nurHier});
  };
  const PdfRechteck wort{112, 199, 130, 208};  // the third, fourth and fifth letter, up to the emoji
  const Bytes pdf = seite("<61> <0058> <62> <0059> <63> <005A>");
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {wort}}}}));
  EXPECT_EQ(e.hinweise, std::vector<std::string>());
  const std::string text = ausgabe("pdftotext -layout {} -", e.pdf);
  EXPECT_NE(text.find("XY"), std::string::npos) << text;
  EXPECT_NE(text.find("hier"), std::string::npos) << text;
  EXPECT_EQ(text.find('Z'), std::string::npos) << text;
  const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
  EXPECT_EQ(klar.find("444 700 re"), std::string::npos) << "the picture of a letter that is gone";
  EXPECT_NE(klar.find("500 700 re"), std::string::npos);
  const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(e.pdf).at(0);
  int neue = 0;
  for (int y = 0; y < 300; ++y)
    for (int x = 0; x < 300; ++x) neue += (x < 111 || x > 131) && anders(vorher, nachher, x, y);
  EXPECT_EQ(neue, 0);
  // Insurers do not say which letters these are.
  const Bytes ohneKarte = seite("<64> <0058> <65> <0059> <66> <005A>");
  const InhaltErgebnis stumm = abwarten(seitenInhaltSchreiben(ohneKarte, {.schwaerzung = {{0, {wort}}}}));
  EXPECT_EQ(stumm.hinweise, std::vector<std::string>());
  EXPECT_EQ(ausgabe("qpdf --qdf --object-streams=disable {} -", stumm.pdf).find("444 700 re"), std::string::npos);
}

// A badge that lies askew: the upright frame around the area is far larger in its own coordinates.
TEST(Schwaerzen, GedrehteGruppenVerlierenNurWasGetroffenIst) {
  const Bytes pdf = testPdf({{"q 0.9659 0.2588 -0.2588 0.9659 100 100 cm /Fm Do Q",
                              "/MediaBox [0 0 300 300] "
                              "/Resources << /XObject << /Fm 6 0 R >> >>"}},
                            {strom("1 0 0 rg 0 0 120 40 re f", "/Type /XObject /Subtype /Form /BBox [0 0 120 40]")});
  const auto ohne = [&](const PdfRechteck& f) {
    return abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {f}}}})).pdf;
  };
  const Bytes daneben = ohne({60, 150, 150, 170}), darauf = ohne({100, 100, 130, 130});
  for (const auto& [x, y] : {std::pair{105, 110}, {150, 130}, {200, 145}}) EXPECT_EQ(farbeBei(daneben, x, y), "FF0000");
  EXPECT_EQ(farbeBei(darauf, 115, 115), "000000");
  EXPECT_EQ(farbeBei(darauf, 140, 125), "FF0000");
}

// A page of 300 points, cut at x = 150: what has ink on both sides stays on both, all else on one.
TEST(Schwaerzen, GeteilteSeitenBehaltenWasAufDemSchnittLiegt) {
  const SchwaerzStil stil{.farbe = 0xFFFFFFFF, .teilung = true};
  const auto teil = [&](const Bytes& pdf, bool links) {
    const PdfRechteck aussen = links ? PdfRechteck{151, 0, 300, 200} : PdfRechteck{0, 0, 149, 200};
    return abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {aussen}}}, .schwaerzStil = stil}));
  };
  const std::string schatten = "q /Weich gs 0 0 0 rg 20 150 40 30 re f Q ";
  const std::string ressourcen =
      "/MediaBox [0 0 300 200] /Resources << /Font << /F1 3 0 R >> /ExtGState << /Weich << /SMask << /S /Luminosity "
      "/G 6 0 R >> >> >> >>";
  const std::string gruppe = strom("1 g 0 0 300 200 re f",
                                   "/Type /XObject /Subtype /Form /BBox [0 0 300 200] /Group "
                                   "<< /S /Transparency /CS /DeviceGray >>");
  const Bytes pdf = testPdf(  // the S reaches from 137 to 163
      {{schatten + "BT /F1 40 Tf 30 60 Td (A) Tj 106.5 0 Td (S) Tj 100 0 Td (B) Tj ET", ressourcen}}, {gruppe});
  for (const bool links : {true, false}) {
    SCOPED_TRACE(links);
    const InhaltErgebnis e = teil(pdf, links);
    EXPECT_EQ(e.hinweise, std::vector<std::string>());
    const std::string text = ausgabe("pdftotext {} -", e.pdf);
    EXPECT_NE(text.find('S'), std::string::npos);
    EXPECT_EQ(text.find('A') != std::string::npos, links);
    EXPECT_EQ(text.find('B') != std::string::npos, !links);
    EXPECT_EQ(ausgabe("qpdf --qdf {} -", e.pdf).find("1 g 0 0 300 200 re f") != std::string::npos, links)
        << "the mask goes as well";
  }
  // On the cut itself it cannot be divided: a picture of this part alone.
  const Bytes quer = testPdf({{"q /Weich gs 0 0 0 rg 120 150 60 30 re f Q", ressourcen}}, {gruppe});
  const InhaltErgebnis e = teil(quer, true);
  ASSERT_EQ(e.hinweise.size(), 1U);
  EXPECT_NE(ausgabe("pdfimages -list {}", e.pdf).find(" 630   833 "), std::string::npos);  // 151 × 200 at 300 dpi
  EXPECT_EQ(farbeBei(e.pdf, 140, 165), "000000");
}

// What fills a shape may be a photo or a text. It goes with the last shape that shows it, and not before.
TEST(Schwaerzen, GeteilteSeitenVergessenDieMusterDerAnderen) {
  const auto muster = [](const std::string& text) {
    return strom("BT /F1 12 Tf 2 4 Td (" + text + ") Tj ET",
                 "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 60 20] /XStep 60 /YStep 20 /Resources << /Font "
                 "<< /F1 3 0 R >> >>");
  };
  const Bytes pdf = testPdf({{"/Pattern cs /L scn 20 150 60 20 re f /L scn 20 100 60 20 re f "
                              "/B scn 20 50 60 20 re f 200 50 60 20 re f /R scn 200 100 60 20 re f",
                              "/MediaBox [0 0 300 200] /Resources << /Pattern << /L 6 0 R /R 7 0 R /B 8 0 R >> >>"}},
                            {muster("Linkes"), muster("Rechtes"), muster("Beides")});
  for (const bool links : {true, false}) {
    SCOPED_TRACE(links);
    const PdfRechteck aussen = links ? PdfRechteck{151, 0, 300, 200} : PdfRechteck{0, 0, 149, 200};
    const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(
        pdf, {.schwaerzung = {{0, {aussen}}}, .schwaerzStil = {.farbe = 0xFFFFFFFF, .teilung = true}}));
    EXPECT_EQ(e.hinweise, std::vector<std::string>());
    const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
    EXPECT_EQ(klar.find("Linkes") != std::string::npos, links);
    EXPECT_EQ(klar.find("Rechtes") != std::string::npos, !links);
    const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(e.pdf).at(0);
    int neue = 0;
    for (int y = 0; y < 200; ++y)
      for (int x = links ? 0 : 152; x < (links ? 148 : 300); ++x) neue += anders(vorher, nachher, x, y);
    EXPECT_EQ(neue, 0);
  }
}

// Browsers print the wallpaper of a chat as one shape below all its texts: the page stays text. A pattern that shows
// its tile once may be the very thing to be taken out.
TEST(Schwaerzen, TapetenMachenKeinBild) {
  const std::string alles = "0 0 300 200 re", eineKachel = "70 90 45 25 re";
  for (const auto& [schritt, ausschnitt] : {std::pair("40", alles), {"400", alles}, {"40", eineKachel}}) {
    const Bytes pdf =
        testPdf({{"q " + ausschnitt +
                      " W n /Pattern cs /M scn 0 0 300 200 re f Q BT /F1 12 Tf 50 100 Td (Frau neun hier) Tj ET",
                  "/MediaBox [0 0 300 200] /Resources << /Font << /F1 3 0 R >> /Pattern << /M 6 0 R >> >>"}},
                {strom("0.8 g 5 5 20 10 re f",
                       std::string("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 300 200] /XStep ") + schritt +
                           " /YStep " + schritt + " /Resources << >>")});
    const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{81, 97, 107, 110}}}}}));
    const bool tapete = schritt == std::string("40") && ausschnitt == alles;
    EXPECT_EQ(e.hinweise.empty(), tapete);
    if (!tapete) continue;
    const std::string text = ausgabe("pdftotext -layout {} -", e.pdf);
    EXPECT_EQ(text.find("neun"), std::string::npos) << text;
    EXPECT_NE(text.find("hier"), std::string::npos) << text;
    const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(e.pdf).at(0);
    int neue = 0;
    for (int y = 0; y < 200; ++y)
      for (int x = 0; x < 300; ++x)
        neue += !(x >= 79 && x <= 109 && y >= 88 && y <= 105) && anders(vorher, nachher, x, y);
    EXPECT_EQ(neue, 0);
  }
}

TEST(Schwaerzen, TextAlsSchnittmaske) {
  const Bytes pdf =
      testPdf({{"q BT 7 Tr /F1 40 Tf 50 200 Td (neun) Tj ET 1 0 0 rg 0 0 300 300 re f Q "
                "q BT 7 Tr /F1 40 Tf 50 100 Td (Bleibt) Tj ET 0 0 1 rg 0 0 300 300 re f Q",
                "/MediaBox [0 0 300 300]"}});
  const Bytes e = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{40, 190, 200, 240}}}}})).pdf;
  const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(e).at(0);
  int neue = 0;
  for (int y = 0; y < 300; ++y)
    for (int x = 0; x < 300; ++x)
      neue += !(x >= 38 && x <= 202 && y >= 58 && y <= 112) && anders(vorher, nachher, x, y);
  EXPECT_EQ(neue, 0);
}

TEST(Schwaerzen, BilderSindAuchInnenSchwarz) {
  const Bytes neu = abwarten(seitenInhaltSchreiben(vorlage(), {.schwaerzung = {{0, {STREIFEN}}, {1, {STREIFEN}}}})).pdf;
  const std::string ordner = testing::TempDir() + "geschwaerzte_bilder" + std::to_string(getpid());
  std::filesystem::create_directories(ordner);
  ausgabe("pdfimages {} " + ordner + "/bild", neu);
  int bilder = 0;
  for (const auto& datei : std::filesystem::directory_iterator(ordner)) {
    const Bytes ppm = dateiLesen(datei.path().string());
    int breite = 0, hoehe = 0, kopf = 0;
    if (std::sscanf(std::string(ppm.text().substr(0, 40)).c_str(), "P6 %d %d 255%n", &breite, &hoehe, &kopf) != 2)
      continue;
    ++bilder;
    ASSERT_EQ(breite, 100);
    const auto bei = [&](int x, int y) { return ppm[size_t(kopf) + 1 + size_t(y * breite + x) * 3]; };
    for (int y = 0; y < hoehe; ++y) {
      EXPECT_NE(bei(48, y), 0);
      for (int x = 50; x < 78; ++x) {  // photos take one colour of what stands around, block by block
        const bool glatt = x % 8 == 0 || x == 50 || std::abs(bei(x, y) - bei(x - 1, y)) < 16;
        ASSERT_TRUE(bei(x, y) == 0 || glatt) << datei.path() << " " << x << " " << y;
      }
      EXPECT_NE(bei(80, y), 0);
    }
  }
  EXPECT_EQ(bilder, 6);
  std::filesystem::remove_all(ordner);
}

// A page that shows nothing but this photo; answers what is left of the photo when the area is redacted.
Bytes geschwaerztesFoto(const Bildpunkte& foto, const std::string& matrix, const PdfRechteck& flaeche) {
  const std::string farben = foto.kanaele == 1 ? "/DeviceGray" : foto.kanaele == 3 ? "/DeviceRGB" : "/DeviceCMYK";
  const Bytes pdf = pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 300] /Contents 4 0 R /Resources << /XObject << /S 5 0 R >> >> "
       ">>",
       strom(matrix + " cm /S Do"),
       strom(std::string(jpegAusFarben(foto, 80).text()),
             "/Type /XObject /Subtype /Image /Width 400 /Height 300 /BitsPerComponent 8 /ColorSpace " + farben +
                 " /Filter /DCTDecode")});
  const PdfDatei neu(abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {flaeche}}}})).pdf);
  return neu
      .dekodiert(neu.dict(neu.dict(neu.seiten().at(0).dict["/Resources"])["/XObject"]).eintraege().at(0).second,
                 1 << 20)
      .bytes;
}

Bildpunkte rauschen(int kanaele) {
  Bildpunkte aus = leeresBild(400, 300, kanaele);
  for (size_t i = 0; i < aus.pixel.size(); ++i) aus.pixel[i] = uint8_t(150 + i * 7919 % 97);
  return aus;
}

// All that is not below the area keeps its very colours, and the file its size.
TEST(Schwaerzen, ScansBleibenWieSieSind) {
  const Bildpunkte scan = rauschen(3);
  const Bytes jpeg = jpegAusFarben(scan, 80), neu = geschwaerztesFoto(scan, "400 0 0 300 0 0", {101, 101, 199, 149});
  EXPECT_LE(neu.size(), jpeg.size());
  const auto vorher = jpegLesen(jpeg), nachher = jpegLesen(neu);
  ASSERT_TRUE(nachher);
  for (int y = 0; y < scan.hoehe; ++y)
    for (int x = 0; x < scan.breite; ++x) {
      const auto *a = vorher->zeile(y) + size_t(x) * 3, *b = nachher->zeile(y) + size_t(x) * 3;
      const bool weitWeg = x < 95 || x > 209 || y < 143 || y > 209;  // blocks are 16 pixels wide
      const bool mitten = x >= 113 && x < 191 && y >= 161 && y < 191;
      ASSERT_TRUE(!weitWeg || std::equal(a, a + 3, b)) << x << " " << y;
      ASSERT_TRUE(!mitten || (b[0] < 9 && b[1] < 9 && b[2] < 9)) << x << " " << y;
    }
}

// Photos that differ in nothing but what is below the area become the same file, whatever their colours and their turn.
TEST(Schwaerzen, VonFotosBleibtNichtsVerdecktes) {
  for (const int kanaele : {1, 3, 4})
    for (const char* matrix : {"400 0 0 300 0 0", "0 300 -400 0 400 0", "396 9 -9 296 9 0"}) {
      const Bildpunkte a = rauschen(kanaele);
      Bildpunkte b = a;
      for (int y = 140; y < 160; ++y)
        for (int x = 190; x < 210; ++x)
          for (int k = 0; k < kanaele; ++k) b.zeile(y)[x * kanaele + k] = uint8_t(x * y);
      const PdfRechteck flaeche{150, 100, 250, 200};
      const Bytes rest = geschwaerztesFoto(a, matrix, flaeche);
      EXPECT_EQ(rest, geschwaerztesFoto(b, matrix, flaeche)) << kanaele << " " << matrix;
      EXPECT_LE(rest.size(), jpegAusFarben(a, 80).size() * 11 / 10) << kanaele << " " << matrix;
    }
}

// Each block of a photo bears traces of all that was in it, also where an area ends within.
TEST(Schwaerzen, NebenDerFlaecheBleibenKeineSpuren) {
  const auto rest = [](int abstand) {
    Bildpunkte scan = leeresBild(400, 300, 1);
    std::ranges::fill(scan.pixel, uint8_t(246));
    for (int y = 143; y < 158; ++y)  // letters, as it were, and others beside the area
      for (int x = 20; x < 380; ++x)
        if (x < 90 || x > 215 ? x % 9 < 3 : x > 102 && x < 197 && x % abstand < 3) scan.zeile(y)[x] = 40;
    return geschwaerztesFoto(scan, "400 0 0 300 0 0", {101, 141, 199, 159});
  };
  EXPECT_EQ(rest(7), rest(11));
}

// An area seldom ends where a sample does: around a bright cover, nothing dark may stand out.
TEST(Schwaerzen, GescannteSeitenHabenKeinenSchwarzenRand) {
  const Bytes pdf = pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources << /XObject << /S 5 0 R >> >> "
       ">>",
       strom("300 0 0 300 0 0 cm /S Do"),
       strom(std::string(40 * 40, '\xF0'),
             "/Type /XObject /Subtype /Image /Width 40 /Height 40 /BitsPerComponent 8 /ColorSpace /DeviceGray")});
  const InhaltErgebnis e = abwarten(
      seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{52, 52, 203, 203}}}}, .schwaerzStil = {.farbe = 0xFFFFFFFF}}));
  const Bild bild = gemalt(e.pdf).at(0);
  int dunkelste = 255;
  for (int y = 0; y < 300; ++y)
    for (int x = 0; x < 300; ++x) dunkelste = std::min<int>(dunkelste, bild.pixel(x, y)[0]);
  EXPECT_GT(dunkelste, 0xE0);
}

// Scanners keep letters as a mask over one sample, which is their ink.
TEST(Schwaerzen, DieTinteNebenDerFlaecheBehaeltIhreFarbe) {
  const Bytes pdf = pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources << /XObject << /S 5 0 R >> >> "
       ">>",
       strom("300 0 0 300 0 0 cm /S Do"),
       strom("\x10\x30\xA0",
             "/Type /XObject /Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB "
             "/SMask 6 0 R"),
       strom(std::string(30 * 30, '\xFF'),
             "/Type /XObject /Subtype /Image /Width 30 /Height 30 /BitsPerComponent 8 /ColorSpace /DeviceGray")});
  const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{100, 100, 200, 200}}}}})).pdf;
  const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(neu).at(0);
  for (int k = 0; k < 3; ++k) {
    EXPECT_EQ(nachher.pixel(20, 20)[k], vorher.pixel(20, 20)[k]);
    EXPECT_EQ(nachher.pixel(150, 150)[k], 0);
  }
}

// What PDFium must not read becomes a picture.
TEST(Schwaerzen, ZuVielText) {
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(textflut(), {.schwaerzung = {{0, {{55, 45, 65, 70}}}}}));
  EXPECT_EQ(ausgabe("pdftotext {} -", e.pdf), "\f");
}

// A pattern may hide text, so its page has to become a picture; this one would draw for minutes. It ends with a reason,
// and the engine's worker is free meanwhile.
TEST(Schwaerzen, SeitenDieNiemandZeichnenKannHaltenNichtsAuf) {
  const int vorher = Zeichner::rechnenHoechstens.exchange(1000);
  const Bytes pdf = boeseDateien().back().second;
  EXPECT_THROW(abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{50, 50, 100, 100}}}}})), ZustandFehler);
  Zeichner::rechnenHoechstens = vorher;
}

// A few bytes can ask for minutes of decoding, and a file can hold many of these. What nobody can read has to go whole.
TEST(Schwaerzen, BilderDieNichtFertigWerdenHaltenNichtsAuf) {
  const auto abschnitt = [](int nummer, int art, const std::string& daten) {
    return std::string{0, 0, 0, char(nummer), char(art), 0, 1, 0, 0, 0, char(daten.size())} + daten;
  };
  const std::string gross{0, 0, 0x3E, char(0x80), 0, 0, 0x3E, char(0x80)};  // 16,000 pixels each way
  const std::string wege{0, 3, -1, -3, -1, 2, -2, -2, -2};                  // how its bits are predicted
  std::string jbig2 = abschnitt(0, 48, std::string{0, 0, 0, 9, 0, 0, 0, 9} + std::string(11, '\0'));
  for (int i = 1; i <= 20; ++i) jbig2 += abschnitt(i, 38, gross + std::string(9, '\0') + wege + std::string(4, '\0'));
  std::string inhalt = "q 200 0 0 200 50 50 cm", namen;
  std::vector<std::string> bilder;
  for (int i = 0; i < 20; ++i) {
    inhalt += " /B" + std::to_string(i) + " Do";
    namen += "/B" + std::to_string(i) + " " + std::to_string(6 + i) + " 0 R ";
    bilder.push_back(strom(jbig2,
                           "/Type /XObject /Subtype /Image /Width 9 /Height 9 /BitsPerComponent 1 /ColorSpace "
                           "/DeviceGray /Filter /JBIG2Decode"));
  }
  const Bytes pdf =
      testPdf({{inhalt + " Q", "/MediaBox [0 0 300 300] /Resources << /XObject << " + namen + ">> >>"}}, bilder);
  const int vorher = Zeichner::rechnenHoechstens.exchange(1000);
  InhaltErgebnis e;
  EXPECT_LT(msFuer([&] {
              e = abwarten(seitenInhaltSchreiben(pdf, {.schwaerzung = {{0, {{60, 60, 100, 100}}}}}));
            }),
            10'000);
  Zeichner::rechnenHoechstens = vorher;
  EXPECT_EQ(e.pdf.text().substr(e.pdf.text().rfind("/MediaBox")).find("/JBIG2Decode"), std::string_view::npos);
}

}  // namespace
}  // namespace ostrel
