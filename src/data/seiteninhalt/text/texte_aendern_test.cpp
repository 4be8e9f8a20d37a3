#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <map>

#include "data/modell/text/schrift_breiten.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "grund/text.h"

namespace ostrel {
namespace {

InhaltErgebnis geaendert(const Bytes& pdf, std::vector<TextAenderung> aenderungen) {
  return abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, std::move(aenderungen)}}}));
}

std::vector<TextZeile> zeilen(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return abwarten(textZeilenLesen(dokument->pages()[0]));
}

// The change that replaces the line with this text.
TextAenderung zeile(const Bytes& pdf, const std::string& alt, const std::string& neu) {
  for (const TextZeile& z : zeilen(pdf))
    if (getrimmt(z.text) == alt) return {.rechteck = z.rechteck, .alt = z.text, .neu = neu};
  ADD_FAILURE() << alt << " is not on the page";
  return {};
}

std::string text(const Bytes& pdf) { return ausgabe("pdftotext -layout {} -", pdf); }

const std::string BRIEF =
    "BT /F1 12 Tf 40 250 Td (Sehr geehrte Frau Meier,) Tj ET "
    "0.1 0.9 0.8 0 k BT /F1 12 Tf 40 200 Td (Ihre Rechnung ) Tj (ist bezahlt.) Tj 0 -15 Td (Vielen Dank!) Tj ET";

TEST(TexteAendern, Schriften) {
  const Bytes pdf = testPdf({{BRIEF, "/MediaBox [0 0 300 300]"}});
  for (const std::string neu :
       {"Schöne Grüße – 5 €", "İstanbul’da ğüşıöç", "Ελληνικά γράμματα", "Русский текст", "مرحبا بالعالم"}) {
    SCOPED_TRACE(neu);
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Vielen Dank!", neu)});
    EXPECT_TRUE(e.hinweise.empty()) << e.hinweise[0];
    ausgabe("qpdf --check {}", e.pdf);
    EXPECT_NE(text(e.pdf).find(neu), std::string::npos) << text(e.pdf);
    EXPECT_EQ(text(e.pdf).find("Vielen"), std::string::npos);
    EXPECT_NE(text(e.pdf).find("Ihre Rechnung ist bezahlt."), std::string::npos);
  }
}

// Without an encoding a font has codes of its own, and PDFium takes more of them for letters than others do.
TEST(TexteAendern, SchriftOhneZeichentabelle) {
  const Bytes pdf = testPdf({{"BT /F2 12 Tf 40 200 Td (Lager am Hafen) Tj ET",
                              "/MediaBox [0 0 400 300] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"});
  for (const std::string neu : {"Außenlager am Hafen", "Lager – am Hafen", "Größe „Lager“ – 5 € am Hafen"})
    EXPECT_NE(text(geaendert(pdf, {zeile(pdf, "Lager am Hafen", neu)}).pdf).find(neu), std::string::npos) << neu;
}

// An installed font of the same name has them, but not for PDFium: an empty box stood there.
TEST(TexteAendern, EmojiInInstalliertenSchriften) {
  const Bytes pdf = testPdf(
      {{"BT /F2 12 Tf 40 200 Td (Bis morgen) Tj ET", "/MediaBox [0 0 400 300] /Resources << /Font << /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /TrueType /BaseFont /DejaVuSans /Encoding /WinAnsiEncoding >>"});
  const Bytes neu = geaendert(pdf, {zeile(pdf, "Bis morgen", "Bis bald 😀 Ayşe")}).pdf;
  EXPECT_EQ(getrimmt(text(neu)), "Bis bald 😀 Ayşe");
}

// Fonts without a code for a character answer with the code itself, and 2 stands for a hyphen in texts.
TEST(TexteAendern, BindestricheBleibenWelche) {
  const Bytes pdf = testPdf({{BRIEF, "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Vielen Dank!", "Vielen Dank, Frau Meier-Abt!")});
  EXPECT_NE(text(e.pdf).find("Meier-Abt"), std::string::npos) << text(e.pdf);
  EXPECT_NE(ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf).find("Meier-Abt!"), std::string::npos);
}

// Letters that the standard fonts lack come from a wider one, and the parts of a name are set one by one.
TEST(TexteAendern, DoppelnamenAusEinerAnderenSchrift) {
  const Bytes pdf = testPdf({{"BT /F2 28 Tf 40 200 Td (Greta Ostermann) Tj ET",
                              "/MediaBox [0 0 600 300] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Greta Ostermann", "Çağla Yıldırım-Szczepańska")});
  EXPECT_EQ(getrimmt(text(e.pdf)), "Çağla Yıldırım-Szczepańska");
}

// As TeX sets them: with the letter in one object, above capitals in one of their own.
TEST(TexteAendern, AkzenteDieFuerSichStehenBleibenBeiIhremBuchstaben) {
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 40 200 Td [(Herr M) -111 (\\250) 444 (uller zahlt 45 Euro f) -111 (\\250) "
                "444 (ur)] TJ 162 2.5 Td (\\250) Tj -2 -2.5 Td (Apfel) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  const std::string alt = "Herr Müller zahlt 45 Euro für Äpfel";
  for (const std::string neu : {"Herr Müller zahlt 1234 Euro für Äpfel", "Frau Müller zahlt 45 Euro für grüne Äpfel",
                                "Herr Müllner zahlt für Äpfel", "Herr Müller zahlt Jörg für süße, grüne Äpfel"}) {
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, alt, neu)});
    EXPECT_TRUE(e.hinweise.empty());
    const auto dokument = abwarten(PdfDocument::openData(pdf));  // nor is it told that letters lie on others
    EXPECT_FALSE(abwarten(textumzuege(dokument->pages()[0], {}, {zeile(pdf, alt, neu)})).at(0).ohnePlatz);
    // Poppler tells the letter and its accent one after the other.
    EXPECT_EQ(getrimmt(ersetzt(ersetzt(text(e.pdf), "u\u0308", "ü"), "A\u0308", "Ä")), neu);
    EXPECT_EQ(getrimmt(zeilen(e.pdf).at(0).text), neu);
  }
}

// To look bold or to throw a shadow, text is painted again a little beside: line by line, or the whole page twice.
TEST(TexteAendern, MehrfachGemalterTextBleibtEiner) {
  const auto seite = [](const std::vector<std::string>& zeilen, const std::string& unten, double weg, bool ganze) {
    std::array<std::string, 2> lagen;
    std::string alles;
    for (size_t i = 0; i < zeilen.size(); ++i)
      for (const int oben : {0, 1}) {
        const double d = oben ? 0 : weg, y = 150 - 30 * double(i) - d;
        const std::string text = "BT " + (oben ? "0 g" : unten) + " /F1 16 Tf " + std::to_string(20 + d) + " " +
                                 std::to_string(y) + " Td (" + zeilen[i] + ") Tj ET ";
        (ganze ? lagen.at(size_t(oben)) : alles) += text;
      }
    return testPdf({{alles + lagen[0] + lagen[1], "/MediaBox [0 0 300 200]"}});
  };
  for (const auto& [unten, weg] : {std::pair<std::string, double>{"0 g", 0.3}, {"0.7 g", 1.5}})
    for (const bool ganze : {false, true}) {
      SCOPED_TRACE(unten + (ganze ? ", the page" : ", each line"));
      const Bytes pdf = seite({"Rechnung Nummer 12", "Zahlbar bis Montag", "Mit Gruss"}, unten, weg, ganze);
      const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Zahlbar bis Montag", "Zahlbar bis Freitag")});
      EXPECT_TRUE(e.hinweise.empty());
      const Bild ist = gemalt(e.pdf).at(0);
      const Bild soll =
          gemalt(seite({"Rechnung Nummer 12", "Zahlbar bis Freitag", "Mit Gruss"}, unten, weg, ganze)).at(0);
      int anders = 0;
      for (int y = 0; y < soll.hoehe; ++y)
        for (int x = 0; x < soll.breite; ++x) anders += std::abs(ist.pixel(x, y)[0] - soll.pixel(x, y)[0]) > 60;
      EXPECT_LT(anders, 5);
      EXPECT_EQ(zeilen(e.pdf).size(), 3U);
    }
}

// Browsers draw a soft shadow as a picture, write its words transparent and then once more; hard ones letter by letter.
TEST(TexteAendern, SchattenAusDemBrowser) {
  const auto breit = [](const std::string& t) { return 20 * standardTextBreite(t, false, "helvetica"); };
  const auto wort = [&](double x, double y, const std::string& t) {
    std::string aus = "BT /F1 20 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td ";
    for (const char c : t) aus += std::string("(") + c + ") Tj " + std::to_string(breit({c})) + " 0 Td ";
    return aus + "ET ";
  };
  const auto weich = [&](double x, const std::string& t, bool bild) {
    return (bild ? "q /Weich gs 1 0 0 rg " + std::to_string(x) + " 96 " + std::to_string(breit(t)) + " 20 re f Q "
                 : "") +
           "q /Klar gs " + wort(x, 100, t) + "Q " + wort(x, 100, t);
  };
  const auto seite = [&](const std::string& erstes, bool bild, const std::string& hart) {
    return testPdf(
        {{weich(20, erstes, bild) + weich(20 + breit(erstes + " "), "Station", true) + "0.7 g " + wort(21, 49, hart) +
              "0 g " + wort(20, 50, hart),
          "/MediaBox [0 0 300 150] /Resources << /Font << /F1 3 0 R >> /ExtGState << /Klar << /ca 0 >> /Weich "
          "<< /ca 0.5 >> >> >>"}});
  };
  const Bytes pdf = seite("April", true, "Hof Ost");
  // The new word needs another font: the old one beside it is set anew, too.
  const InhaltErgebnis e =
      geaendert(pdf, {zeile(pdf, "April Station", "Mai Station"), zeile(pdf, "Hof Ost", "Hof Łódź")});
  EXPECT_TRUE(e.hinweise.empty());
  const Bild ist = gemalt(e.pdf).at(0), soll = gemalt(seite("Mai", false, "Hof")).at(0);
  const auto anders = [&](int x, int y) {
    const auto kanal = [&](int k) { return std::abs(ist.pixel(x, y)[k] - soll.pixel(x, y)[k]); };
    return kanal(0) + kanal(1) > 90;
  };
  int falsche = 0;
  for (int y = 0; y < soll.hoehe; ++y)
    for (int x = 0; x < (y < soll.hoehe / 2 ? soll.breite : soll.breite / 6); ++x) falsche += anders(x, y);
  EXPECT_LT(falsche, 20);
  ASSERT_EQ(zeilen(e.pdf).size(), 2U);
  EXPECT_EQ(getrimmt(zeilen(e.pdf)[0].text), "Mai Station");
}

// A strike-out, a marker's colour and the cover of a redacted word go with their words; what is drawn later hides none.
TEST(TexteAendern, WasAufDenWoerternLiegtGehtMit) {
  const auto seite = [](const std::string& anfang) {
    const auto breit = [](std::string_view t) { return 12 * standardTextBreite(t, false, "helvetica"); };
    const auto zahl = [](double w) { return std::to_string(w) + " "; };
    const double a = 40 + breit(anfang), b = a + breit("740 Euro "), c = b + breit("780 Euro ") + 30;
    const auto wort = [&](double x, const std::string& t) {
      return "BT /F1 12 Tf " + zahl(x) + "200 Td (" + t + ") Tj ET ";
    };
    return testPdf({{wort(40, anfang) + "q 1 1 0 rg " + zahl(b) + "197 " + zahl(breit("780 Euro")) + "12 re f Q " +
                         wort(a, "740 Euro ") + zahl(a) + "203.5 " + zahl(breit("740 Euro")) + "1 re f " +
                         wort(b, "780 Euro ") + zahl(c - 30) + "198 28 10 re f " + wort(c, "je Monat"),
                     "/MediaBox [0 0 400 300]"}});
  };
  const Bytes pdf = seite("Die Miete: ");
  const std::string alt = getrimmt(zeilen(pdf).at(0).text);
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, alt, ersetzt(alt, "Die Miete", "Die gesamte Miete"))});
  EXPECT_TRUE(e.hinweise.empty());
  const Bild ist = gemalt(e.pdf).at(0), soll = gemalt(seite("Die gesamte Miete: ")).at(0);
  int anders = 0;
  for (int y = 0; y < soll.hoehe; ++y)
    for (int x = 0; x < soll.breite; ++x)
      for (int k = 0; k < 3; ++k) anders += std::abs(ist.pixel(x, y)[k] - soll.pixel(x, y)[k]) > 100;
  EXPECT_LT(anders, 30);
}

// The colour that a marker left behind the last words is no frame: new words took a line each.
TEST(TexteAendern, MarkierteWorteSindKeinRahmen) {
  const auto breit = [](std::string_view t) { return 12 * standardTextBreite(t, false, "helvetica"); };
  for (const std::string_view davor : {"Die Frist endet am ", ""}) {
    const double x = 40 + breit(davor), ende = x + breit("Montag");
    const auto wort = [](double wo, std::string_view t) {
      return "BT /F1 12 Tf " + std::to_string(wo) + " 186 Td (" + std::string(t) + ") Tj ET ";
    };
    const std::string oben = davor.empty() ? "Zahlen muss der Mieter alles, was noch offen ist, am" : "";
    const Bytes pdf =
        testPdf({{"BT /F1 12 Tf 40 200 Td (" + oben + ") Tj ET " + wort(40, davor) + "1 1 0 rg " + std::to_string(x) +
                      " 183 " + std::to_string(ende - x) + " 13 re f 0 g " + wort(x, "Montag") + wort(ende, "."),
                  "/MediaBox [0 0 400 300]"}});
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen(pdf).at(0).rechteck.mitte()));
    ASSERT_TRUE(info);
    const std::string alt = info->bearbeitungsText();
    const InhaltErgebnis e = geaendert(
        pdf, {{.zeilen = info->absatz,
               .rechteck = info->rahmen,
               .alt = alt,
               .neu = davor.empty() ? ersetzt(alt, "Zahlen", "Geben") : ersetzt(alt, "Frist", "letzte Frist")}});
    EXPECT_EQ(zeilen(e.pdf).size(), davor.empty() ? 2U : 1U) << text(e.pdf);
  }
}

// The last entry of a full page cannot give way: the new line was printed on it, and nobody was asked.
TEST(TexteAendern, VolleSeiteFragt) {
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 40 72 Td (Anderes ist nicht vereinbart.) Tj 0 -19.5 Td "
                "(Gerichtsstand ist Greifswald.) Tj /F1 9 Tf 130 -29.5 Td (Seite 1 von 2) Tj ET",
                "/MediaBox [0 0 400 600]"}});
  const std::string alt = "Anderes ist nicht vereinbart.";
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto umzug = [&](const std::string& neu) {
    return abwarten(textumzuege(dokument->pages()[0], {}, {zeile(pdf, alt, neu)})).at(0);
  };
  EXPECT_FALSE(umzug(alt + " Punkt.").ohnePlatz);
  EXPECT_TRUE(umzug(alt + " Was vorher besprochen wurde, gilt nicht mehr.").ohnePlatz);
}

// Also in another line an underline ends before the comma.
TEST(TexteAendern, UnterstrichenesOhneSeinKomma) {
  const auto breit = [](std::string_view t) { return 12 * standardTextBreite(t, false, "helvetica"); };
  const std::string davor = "Der Mieter muss alle Schaeden ";
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 14 TL 40 200 Td (" + davor + "melden, sonst) Tj T* " +
                    "(haftet er selbst fuer alle Folgen im Haus.) Tj ET " + std::to_string(40 + breit(davor)) +
                    " 197 " + std::to_string(breit("melden")) + " 1 re f",
                "/MediaBox [0 0 320 300]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen(pdf).at(0).rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  const std::string alt = info->bearbeitungsText();
  const Bild bild = gemalt(geaendert(pdf, {{.zeilen = info->absatz,
                                            .rechteck = info->rahmen,
                                            .alt = alt,
                                            .neu = ersetzt(alt, "muss", "muss in jedem Fall")}})
                               .pdf)
                        .at(0);
  int laengster = 0;  // run of dark pixels
  for (int y = 0; y < bild.hoehe; ++y)
    for (int x = 0, lauf = 0; x < bild.breite; ++x) {
      lauf = bild.pixel(x, y)[0] < 150 ? lauf + 1 : 0;
      laengster = std::max(laengster, lauf);
    }
  EXPECT_NEAR(laengster, breit("melden"), 2);
}

int rote(const Bytes& pdf) {  // pixels
  const Bild b = gemalt(pdf).at(0);
  int aus = 0;
  for (int y = 0; y < b.hoehe; ++y)
    for (int x = 0; x < b.breite; ++x) aus += b.pixel(x, y)[0] - b.pixel(x, y)[1] > 128;
  return aus;
}

TEST(TexteAendern, UnterstrichenerTrennstrichGehtMitSeinemWort) {
  const auto breit = [](std::string_view t) { return 12 * standardTextBreite(t, false, "helvetica"); };
  const auto strich = [&](std::string_view davor, std::string_view wort, int y) {
    return " " + std::to_string(40 + breit(davor)) + " " + std::to_string(y) + " " + std::to_string(breit(wort)) +
           " 1 re f";
  };
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 14 TL 40 200 Td (Der Mieter liest die ganze Haus-) Tj T* "
                "(ordnung, bevor er in die Wohnung zieht.) Tj ET 1 0 0 rg" +
                    strich("Der Mieter liest die ganze ", "Haus", 197) +
                    strich("Der Mieter liest die ganze Haus", "-", 197) + strich("", "ordnung", 183),
                "/MediaBox [0 0 320 300]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen(pdf).at(0).rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  const std::string alt = info->bearbeitungsText();
  const InhaltErgebnis e = geaendert(pdf, {{.zeilen = info->absatz,
                                            .rechteck = info->rahmen,
                                            .alt = alt,
                                            .neu = ersetzt(alt, "liest", "liest am Abend in Ruhe")}});
  EXPECT_NE(text(e.pdf).find("Hausordnung"), std::string::npos) << text(e.pdf);
  EXPECT_NEAR(rote(pdf) - rote(e.pdf), breit("-"), 1.5);
}

// Half of "Ahrens-Petersen" was underlined.
TEST(TexteAendern, DoppelnameIstGanzUnterstrichen) {
  const auto breit = [](std::string_view t) { return 12 * standardTextBreite(t, false, "helvetica"); };
  for (const bool absatz : {false, true}) {
    const Bytes pdf = testPdf({{"BT /F1 12 Tf 14 TL 40 200 Td (Bevollmaechtigt ist Silke Ahrens und) Tj " +
                                    std::string(absatz ? "T* (niemand sonst, solange der Vertrag gilt.) Tj" : "") +
                                    " ET 1 0 0 rg " + std::to_string(40 + breit("Bevollmaechtigt ist ")) + " 197 " +
                                    std::to_string(breit("Silke Ahrens")) + " 1 re f",
                                "/MediaBox [0 0 400 300]"}});
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen(pdf).at(0).rechteck.mitte()));
    ASSERT_TRUE(info);
    const std::string alt = info->bearbeitungsText();
    const InhaltErgebnis e = geaendert(pdf, {{.zeilen = info->absatz,
                                              .rechteck = info->rahmen,
                                              .alt = alt,
                                              .neu = ersetzt(alt, "Ahrens", "Ahrens-Petersen")}});
    EXPECT_NEAR(rote(e.pdf) - rote(pdf), breit("-Petersen"), 2.5) << absatz;
  }
}

// Each word keeps its own look, also between two that change.
TEST(TexteAendern, ZweiAenderungenInEinerZeile) {
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 40 200 Td (Der Mieter ) Tj 1 0 0 rg (Anna Schulz) Tj 0 g ( und der Mieter) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  const InhaltErgebnis e = geaendert(
      pdf, {zeile(pdf, "Der Mieter Anna Schulz und der Mieter", "Der Paechter Anna Schulz und der Paechter")});
  EXPECT_NEAR(rote(e.pdf), rote(pdf), 10);
  EXPECT_NE(text(e.pdf).find("Der Paechter Anna Schulz und der Paechter"), std::string::npos) << text(e.pdf);
}

// Who replaces "Weber" by "Dr. Weber" wants the title to look like the name.
TEST(TexteAendern, TitelSehenAusWieDerName) {
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 40 200 Td (Den Vortrag in der Halle haelt an diesem Abend) Tj 0 -14 Td "
                "(unser Mitglied ) Tj 1 0 0 rg (Weber) Tj 0 g (, der viel gereist ist.) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const TextObjektInfo t = abwarten(textObjekteLesen(dokument->pages()[0])).at(0);
  const std::string alt = t.bearbeitungsText();
  const TextAenderung a{.zeilen = t.absatz,
                        .rechteck = t.rahmen,
                        .alt = alt,
                        .neu = ersetzt(alt, "Weber", "Professor Weber"),
                        .vorWort = true};
  EXPECT_GT(rote(geaendert(pdf, {a}).pdf), 2 * rote(pdf));
}

// PDFium sees the word behind an empty string elsewhere than other programs.
TEST(TexteAendern, LeereZeichenketten) {
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 40 200 Td [(Siehe) -800 ()] TJ (Anhang) Tj 0 -30 Td (Zweite Zeile) Tj ET",
                              "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Zweite Zeile", "Dritte Zeile")});
  EXPECT_TRUE(e.hinweise.empty()) << e.hinweise[0];
  EXPECT_EQ(text(e.pdf), "Siehe Anhang\n\nDritte Zeile\n\f");
}

// A font that brings a few letters along draws boxes for all others.
TEST(TexteAendern, TeilschriftOhneZeichen) {
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 40 200 Td (x) Tj ET", "/MediaBox [0 0 300 300]"}});
  const SeitenText kyrillisch{.position = {40, 150}, .text = "Привет мир"};
  const Bytes mit = abwarten(seitenInhaltSchreiben(pdf, {.seitenTexte = {{0, {kyrillisch}}}})).pdf;
  for (const auto& [neu, schriften] : {std::pair<std::string, int>{"Привет рим", 2}, {"Щука плывёт", 3}}) {
    const InhaltErgebnis e = geaendert(mit, {zeile(mit, "Привет мир", neu)});
    EXPECT_TRUE(e.hinweise.empty());
    EXPECT_NE(text(e.pdf).find(neu), std::string::npos) << text(e.pdf);
    const std::string liste = ausgabe("pdffonts {}", e.pdf);
    EXPECT_EQ(std::ranges::count(liste, '\n'), schriften + 2) << liste;
  }
}

// Words in another font stay words of their line, however narrow its blanks are: the next change finds it whole.
TEST(TexteAendern, AndereSchriftMittenDrin) {
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf -1.4 Tw 40 200 Td (Vielen Dank an alle) Tj ET", "/MediaBox [0 0 300 300]"}});
  const std::string neu = "Frau Щука dankt Юрий Привет allen";
  const Bytes einmal = geaendert(pdf, {zeile(pdf, "Vielen Dank an alle", neu)}).pdf;
  const auto dokument = abwarten(PdfDocument::openData(einmal));
  EXPECT_EQ(getrimmt(zuUtf8(abwarten(dokument->pages()[0]->loadStructuredText())->fullText)), neu);
  const InhaltErgebnis e = geaendert(einmal, {zeile(einmal, neu, "Danke")});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(getrimmt(text(e.pdf)), "Danke");
}

// Behind the number of a heading is a wide gap: a new word in another font begins where the old one did.
TEST(TexteAendern, UeberschriftBehaeltIhrenAbstand) {
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 40 200 Td [(1) -1100 (Preise)] TJ ET", "/MediaBox [0 0 300 300]"}});
  const auto links = [](const Bytes& p, const std::string& wort) {
    const std::string alles = ausgabe("pdftotext -bbox {} -", p);
    const size_t ort = alles.rfind("xMin=\"", alles.find(">" + wort + "<"));
    return ort == alles.npos ? 0 : std::atof(alles.c_str() + ort + 6);
  };
  const std::string alt = getrimmt(zeilen(pdf).at(0).text);
  const Bytes neu = geaendert(pdf, {zeile(pdf, alt, ersetzt(alt, "Preise", "Щука"))}).pdf;
  EXPECT_NEAR(links(neu, "Щука"), links(pdf, "Preise"), 0.5);
}

// Some programs turn the page, and the letters back by a negative size.
TEST(TexteAendern, NegativeSchriftgroesse) {
  for (const char* inhalt : {"BT /F1 -12 Tf -1 0 0 -1 40 200 Tm (Preise 2026 der Firma) Tj ET",
                             "1 0 0 -1 0 300 cm BT -100 Tz /F1 -12 Tf 40 100 Td (Preise 2026 der Firma) Tj ET"}) {
    const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 300 300]"}});
    const std::string neu = "Preise 2026 und 2027 der Firma";
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Preise 2026 der Firma", neu)});
    EXPECT_TRUE(e.hinweise.empty());
    EXPECT_EQ(getrimmt(text(e.pdf)), neu) << inhalt;
    EXPECT_NEAR(zeilen(e.pdf).at(0).rechteck.links, zeilen(pdf).at(0).rechteck.links, 1.5) << inhalt;
  }
}

// The upright rules of a table are often drawn in one stroke: they reach its lower end also when a row has grown, and
// no further where the page is full.
TEST(TexteAendern, TabelleBleibtGeschlossen) {
  std::string inhalt = "0.5 w ";
  for (const char* y : {"260", "240", "220", "200"}) inhalt += std::string("40 ") + y + " m 200 " + y + " l S ";
  for (const char* x : {"40", "140", "200"}) inhalt += std::string(x) + " 260.2 m " + x + " 199.8 l S ";
  inhalt +=
      "BT /F1 12 Tf 44 246 Td (Ventil tauschen) Tj 104 0 Td (3) Tj -104 -20 Td (Anfahrt) Tj 104 0 Td (1) Tj "
      "-104 -20 Td (Pumpe) Tj 104 0 Td (1) Tj ET";
  for (const char* seite : {"/MediaBox [0 0 300 300]", "/MediaBox [0 180 300 480]"}) {
    const Bytes pdf = testPdf({{inhalt, seite}});
    const Bytes neu = geaendert(pdf, {zeile(pdf, "Ventil tauschen", "Ventil im ersten Stock tauschen")}).pdf;
    const Bild bild = gemalt(neu).at(0);
    const auto dunkel = [&](int x, int y) { return std::min(bild.pixel(x, y)[0], bild.pixel(x - 1, y)[0]) < 220; };
    int y = bild.hoehe - 1;
    while (y > 0 && !dunkel(170, y)) --y;
    for (const int x : {40, 140, 200}) {
      EXPECT_TRUE(dunkel(x, y - 5)) << seite << x;
      EXPECT_FALSE(y + 4 < bild.hoehe && dunkel(x, y + 4)) << seite << x;
    }
  }
}

// An offer gets one more position: a second line in each cell of a row.
TEST(TexteAendern, ZweiteZeilenEinerTabellenzeileStehenNebeneinander) {
  std::string inhalt = "0.5 w ";
  for (const char* y : {"260", "230", "200"}) inhalt += std::string("40 ") + y + " m 240 " + y + " l S ";
  for (const char* x : {"40", "140", "180", "240"}) inhalt += std::string(x) + " 260 m " + x + " 200 l S ";
  Bytes pdf = testPdf({{inhalt + "BT /F1 10 Tf 44 248 Td (Anfahrt) Tj 124 0 Td (2) Tj 24 0 Td (150,00) Tj "
                                 "-148 -30 Td (Summe) Tj 148 0 Td (300,00) Tj ET"}});
  for (const auto& [alt, neu] :
       {std::pair{"150,00", "150,00\n180,00"}, std::pair{"2", "2\n1"}, std::pair{"Anfahrt", "Anfahrt\nKlavier"}})
    pdf = geaendert(pdf, {zeile(pdf, alt, neu)}).pdf;
  std::string text = ausgabe("pdftotext -layout {} -", pdf);
  std::erase(text, ' ');
  EXPECT_NE(text.find("Anfahrt2150,00\nKlavier1180,00\n"), std::string::npos) << text;
}

TEST(TexteAendern, NacheinanderUndNichtGefunden) {
  const Bytes pdf = testPdf({{BRIEF, "/MediaBox [0 0 300 300]"}});
  TextAenderung erste = zeile(pdf, "Vielen Dank!", "Besten Dank!"), zweite = erste, fremde = erste;
  zweite.alt = "Besten Dank!";
  zweite.neu = "Herzlichen Dank!";
  fremde.alt = fremde.neu = "gibt es nicht";
  const InhaltErgebnis e = geaendert(pdf, {erste, fremde, zweite, zeile(pdf, "Sehr geehrte Frau Meier,", "")});
  EXPECT_NE(text(e.pdf).find("Herzlichen Dank!"), std::string::npos) << text(e.pdf);
  EXPECT_EQ(text(e.pdf).find("Meier"), std::string::npos);
  ASSERT_EQ(e.hinweise.size(), 1U);
  EXPECT_NE(e.hinweise[0].find("gibt es nicht"), std::string::npos);
}

// Where two pictures of the page differ, in points from the lower left.
PdfRechteck unterschiede(const Bytes& vorher, const Bytes& nachher) {
  const Bild a = gemalt(vorher).at(0), b = gemalt(nachher).at(0);
  PdfRechteck r = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});
  for (int y = 0; y < a.hoehe; ++y)
    for (int x = 0; x < a.breite; ++x)
      if (std::memcmp(a.pixel(x, y), b.pixel(x, y), 3) != 0)
        r = r.vereint({double(x), double(a.hoehe - y - 1), double(x + 1), double(a.hoehe - y)});
  return r;
}

// CMYK text with kerning and wide letters, a shading and an inline image.
const std::string BUNT =
    "q 20 150 60 40 re W n /Sh0 sh Q q 40 0 0 40 100 150 cm BI /W 1 /H 2 /CS /RGB /BPC 8 ID \xFF\x01\x01\x01\xFF\x01 "
    "EI Q "
    "0 0.8 0.9 0.1 k BT 1 Tc /F1 14 Tf 20 250 Td [(Die )-200(R)50(echnung )] TJ (Nr. ) Tj [(4711 )-300(ist "
    "be)40(zahlt)] TJ ET "
    "BT /F1 12 Tf 20 120 Td (Darunter) Tj ET";

Bytes bunteSeite() {
  return testPdf(
      {{BUNT,
        "/MediaBox [0 0 400 300] /Resources << /Font << /F1 3 0 R >> /Shading << /Sh0 << /ShadingType 2 "
        "/ColorSpace /DeviceCMYK /Coords [20 0 80 0] /Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0 0] "
        "/C1 [0 1 0 0] /N 1 >> >> >> >>"}});
}

TEST(TexteAendern, NurDasWortAendertSich) {
  const Bytes pdf = bunteSeite();
  const auto mit = [&](const std::string& neu) {
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Die Rechnung Nr. 4711 ist bezahlt", neu)});
    EXPECT_TRUE(e.hinweise.empty());
    EXPECT_NE(text(e.pdf).find(neu), std::string::npos) << text(e.pdf);
    return unterschiede(pdf, e.pdf);
  };
  // Letters of the same width: nothing else moves. Otherwise only what follows does.
  const PdfRechteck zahl = mit("Die Rechnung Nr. 4712 ist bezahlt");
  EXPECT_LT(zahl.breite(), 12) << textForm(zahl);
  EXPECT_NEAR(zahl.links, 177, 8);
  const PdfRechteck laenger = mit("Die Rechnung Nummer 4711 ist bezahlt");
  EXPECT_GT(laenger.links, 130) << textForm(laenger);
  EXPECT_GT(laenger.unten, 240);
  EXPECT_GT(mit("Die Rechnung Nr. 4711 ist offen").links, 200);
  EXPECT_GT(mit("Die Rechnung 4711 ist bezahlt").links, 120);
  EXPECT_GT(mit("Die Rechnung Nr. 4711 ist gut bezahlt").links, 190);
}

const std::string ABSATZ =
    "BT /F1 10 Tf 50 250 Td (Die erste Zeile eines Absatzes, der) Tj 0 -12 Td (mehrere Zeilen hat und eine Sil-) Tj "
    "0 -12 Td (bentrennung, die ganz bleiben soll,) Tj 0 -12 Td (weil sie so dasteht.) Tj 0 -20 Td (Darunter) Tj ET";

TextAenderung absatz(const Bytes& pdf, PdfPunkt ort = {60, 253}) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], ort));
  return {.zeilen = info->absatz,
          .rechteck = info->rahmen,
          .alt = info->bearbeitungsText(),
          .neu = info->bearbeitungsText()};
}

PdfRechteck rahmen(const Bytes& pdf) {
  PdfRechteck r = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});
  for (const TextZeile& z : zeilen(pdf)) r = r.vereint(z.rechteck);
  return r;
}

// The widths of standard fonts are known in any encoding: only the letter goes.
TEST(TexteAendern, SchriftOhneBreiten) {
  const Bytes pdf = testPdf({{"BT /F2 12 Tf 40 200 Td (Was \\001ndet gro\\002en Beifall) Tj ET",
                              "/MediaBox [0 0 300 300] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman /Encoding << /Type /Encoding "
                             "/Differences [1 /fi /germandbls] >> >>"});
  const std::string alt = zeilen(pdf)[0].text;
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, alt, ersetzt(alt, "Beifall", "Zerfall"))});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_GT(unterschiede(pdf, e.pdf).links, 120) << text(e.pdf);
  EXPECT_EQ(std::ranges::count(ausgabe("pdffonts {}", e.pdf), '\n'), 3) << "another font came along";
}

// Parts of fonts number their letters as they come. Other codes draw nothing, although PDFium has a text for them.
TEST(TexteAendern, TeilschriftMitEigenenCodes) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <01> <0061> <02> <0062> <03> <0063> "
      "endbfchar endcmap";
  const Bytes pdf = testPdf({{"BT /F2 12 Tf 40 200 Td (\\001\\002\\001) Tj ET",
                              "/MediaBox [0 0 300 300] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 1 /LastChar 3 /Widths "
                             "[556 556 500] /Encoding << /Type /Encoding /BaseEncoding /WinAnsiEncoding /Differences "
                             "[1 /a /b /c] >> /ToUnicode 7 0 R >>",
                             strom(karte)});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "aba", "abc")});
  const std::string worte = ausgabe("pdftotext -bbox {} -", e.pdf);
  EXPECT_NE(worte.find("xMax=\"59.34"), std::string::npos) << worte;
}

// A heading of one word, in a font whose blank only other pages use: code 32, which the font lacks, would draw a box.
TEST(TexteAendern, LeerzeichenHatSeinenEigenenCode) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <01> <0061> <02> <0062> <03> <0020> "
      "endbfchar endcmap";
  const Bytes pdf = testPdf({{"BT /F2 12 Tf 40 200 Td (\\001\\002\\001) Tj ET",
                              "/MediaBox [0 0 300 300] /Resources << /Font << /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 1 /LastChar 3 /Widths "
                             "[556 556 278] /Encoding << /Type /Encoding /BaseEncoding /WinAnsiEncoding /Differences "
                             "[1 /a /b /space] >> /ToUnicode 7 0 R >>",
                             strom(karte)});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "aba", "ab ab")});
  EXPECT_EQ(getrimmt(text(e.pdf)), "ab ab");
  const std::string inhalt = ausgabe("qpdf --qdf --object-streams=disable {} -", e.pdf);
  EXPECT_NE(inhalt.find("<0102030102>"), std::string::npos) << inhalt;
}

// TeX draws "ł" as an "l" with a stroke, whose code is that of a blank elsewhere: new blanks would be strokes, too.
TEST(TexteAendern, LeerzeichenDasEtwasMalt) {
  std::string breiten;
  for (int c = ' '; c <= 'z'; ++c) breiten += "600 ";
  const Bytes pdf =
      testPdf({{"BT /F2 10 Tf 40 200 Td [(Herr) -600 (Pawe ) 600 (l) -600 (kommt)] TJ ET",
                "/MediaBox [0 0 300 300] /Resources << /Font << /F2 6 0 R >> >>"}},
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier /FirstChar 32 /LastChar 122 /Widths [" + breiten +
                   "] /Encoding << /Type /Encoding /Differences [32 /hyphen] >> /ToUnicode 7 0 R >>",
               strom("begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <20> "
                     "<0020> endbfchar endcmap")});
  const std::string alt = zeilen(pdf)[0].text;
  const Bytes neu = geaendert(pdf, {zeile(pdf, alt, ersetzt(alt, "kommt", "geht heute"))}).pdf;
  EXPECT_NE(text(neu).find("geht heute"), std::string::npos) << text(neu);
  const std::string inhalt = ausgabe("qpdf --qdf --object-streams=disable {} -", neu);
  EXPECT_EQ(inhalt.find("geht heute"), std::string::npos) << inhalt;
}

TEST(TexteAendern, VorEinerSpalteIstPlatz) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(void            ) -4000 (agopen)] TJ ET", "/MediaBox [0 0 300 300]"}});
  const TextAenderung zelle = zeile(pdf, "void", "void neu");
  // Also when it is told as one line with its neighbour, as where layers are hidden.
  const TextAenderung reihe{.rechteck = zelle.rechteck.vereint(zeile(pdf, "agopen", "").rechteck),
                            .alt = "void agopen",
                            .neu = "void neu agopen"};
  for (const TextAenderung& a : {zelle, reihe}) {
    const std::string neu = ausgabe("pdftotext -bbox {} -", geaendert(pdf, {a}).pdf);
    EXPECT_NE(neu.find("xMin=\"61.1"), std::string::npos) << neu;
    EXPECT_NE(neu.find("xMin=\"131.7"), std::string::npos) << neu;
  }
}

// Joined letters that read as "fl" by a mark alone still do when their paragraph is set anew.
TEST(TexteAendern, VerbundeneBuchstabenBleibenLesbar) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td (Verp) Tj /Span << /ActualText (fl) >> BDC (x) Tj EMC (egung) Tj "
                "0 -12 Td (im Hotel) Tj ET",
                "/MediaBox [0 0 120 300]"}});
  const std::string neu = text(geaendert(pdf, {zeile(pdf, "Verpflegung", "Verpflegung und Anreise mit Bus")}).pdf);
  EXPECT_TRUE(verbunden(woerter(neu), " ").starts_with("Verpflegung und")) << neu;
}

// Cairo writes the cells of a row as one text. Each is read, replaced and deleted by itself; a justified line is none.
// Where a drawn line parts them, they can stand as close as words.
TEST(TexteAendern, ZellenEinerReihe) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(Doppelzimmer) -4000 (489,00) -3000 (549,00) -3000 (609,00)] TJ "
                "0 -30 Td [(Ein) -1700 (Endspiel) -1700 (in) -1700 (Hagen)] TJ "
                "0 -30 Td [(850,00) -400 (Lampe)] TJ ET 0.5 w 72.6 125 m 72.6 155 l S",
                "/MediaBox [0 0 400 300]"}});
  std::vector<std::string> gelesen;
  for (const TextZeile& z : zeilen(pdf)) gelesen.push_back(getrimmt(z.text));
  EXPECT_EQ(gelesen, (std::vector<std::string>{"Doppelzimmer", "489,00", "549,00", "609,00", "Ein Endspiel in Hagen",
                                               "850,00", "Lampe"}));
  const std::string neu = text(geaendert(pdf, {zeile(pdf, "549,00", "565,00"), zeile(pdf, "609,00", "")}).pdf);
  EXPECT_EQ(woerter(neu), woerter("Doppelzimmer 489,00 565,00 Ein Endspiel in Hagen 850,00 Lampe"));
}

// Where columns stand so close that a row opens as one text, they stay in their places behind a new word, too.
TEST(TexteAendern, SpaltenBleibenHinterEinemNeuenWort) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(Erwachsene) -1116 (48,00) -1096 (Mai)] TJ 0 -14 Td [(Jugendliche) -1116 "
                "(12,00) -1096 (Mai)] TJ ET",
                "/MediaBox [0 0 300 300]"}});
  TextAenderung a = absatz(pdf, {45, 189});
  ASSERT_NE(a.alt.find("  12,00"), std::string::npos) << a.alt;
  const auto ort = [](const Bytes& p) {
    const std::string worte = ausgabe("pdftotext -bbox {} -", p);
    const size_t bis = worte.find(">12,00<"), von = worte.rfind("xMin=", bis);
    return std::stod(worte.substr(von + 6));
  };
  a.neu = ersetzt(a.neu, "Jugendliche", "Paweł");  // in another font
  EXPECT_NEAR(ort(geaendert(pdf, {a}).pdf), ort(pdf), 1);
}

// New words before a marked one are none of it, also when they begin as it does: "70 or" came to be struck out as well.
TEST(TexteAendern, NeueWorteVorEinemMitDemselbenAnfang) {
  for (const auto& [alt, neu, davor] : std::vector<std::tuple<std::u32string, std::u32string, std::u32string>>{
           {U"monatlich 740 Euro", U"monatlich 70 oder 740 Euro", U"70 oder "},
           {U"Dienste", U"Die neuen Dienste", U"Die neuen "},
           {U"wird frisch gestrichen", U"wird für frisch gestrichen", U"für "}}) {
    const std::vector<Textherkunft> her = herkunft(alt, neu);
    const size_t von = neu.find(davor);
    for (size_t i = 0; i < neu.size(); ++i)
      EXPECT_EQ(her[i].alt, i < von                  ? int(i)
                            : i < von + davor.size() ? -1
                                                     : int(i - davor.size()))
          << zuUtf8(neu) << " " << i;
    const Textunterschied weg(neu, alt);
    EXPECT_EQ(weg.von, von);
    EXPECT_EQ(weg.bis, von + davor.size());
  }
}

// Browsers write the numbers of a list as texts of their own, with a blank behind them.
TEST(TexteAendern, EintraegeGehenUnterIhrenWortenWeiter) {
  const std::string rest = "und noch viel mehr, das hier in einer Zeile allein bestimmt keinen Platz mehr finden kann.";
  std::string inhalt =
      "BT /F1 11 Tf 40 280 Td (Im Haus gilt nun seit dem ersten Januar diese neue Ordnung, die alle) Tj "
      "0 -14 Td (lesen und beachten, auch wenn sie hier nur zu Besuch sind, also:) Tj ET ";
  for (int i = 0; i < 3; ++i) {
    const std::string y = std::to_string(240 - 14 * i);
    inhalt += "BT /F1 11 Tf 56 " + y + " Td (" + std::to_string(i + 1) +
              ".) Tj 9.17 0 Td ( ) Tj ET BT /F1 11 Tf 68.3 " + y + " Td (" +
              std::array{"Ruhe halten", "Licht aus", "Fenster zu"}[size_t(i)] + ") Tj ET ";
  }
  inhalt += "BT /F1 11 Tf 40 180 Td (Die Verwaltung) Tj ET";
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 420 300]"}});
  for (const std::string alt : {"2. Licht aus", "3. Fenster zu"}) {
    const auto danach = zeilen(geaendert(pdf, {zeile(pdf, alt, alt + " " + rest)}).pdf);
    const auto zweite =
        std::ranges::find_if(danach, [](const TextZeile& z) { return z.text.find("kann.") != z.text.npos; });
    ASSERT_NE(zweite, danach.end());
    EXPECT_NEAR(zweite->rechteck.links, 68.3, 1.5) << alt;
  }
}

// Whoever deletes a job from a CV deletes its years, its name and what was done there: then the next ones come up.
TEST(TexteAendern, GeloeschteStationen) {
  std::string inhalt = "BT /F1 14 Tf 40 280 Td (Beruf) Tj ET ";
  for (int i = 0; i < 4; ++i) {
    const std::string jahr = std::to_string(2010 + 3 * i);
    inhalt += "BT /F1 11 Tf 40 " + std::to_string(260 - 38 * i) + " Td (05/" + jahr + ") Tj 140 0 Td (Firma " + jahr +
              ") Tj 0 -14 Td (Ablage " + jahr + ") Tj ET ";
  }
  inhalt += "BT /F1 14 Tf 40 100 Td (Sprachen) Tj ET";
  const auto hoehe = [](const Bytes& pdf, const std::string& text) {
    for (const TextZeile& z : zeilen(pdf))
      if (z.text.find(text) != z.text.npos) return z.rechteck.unten;
    return -1.0;
  };
  const Bytes alles = testPdf({{inhalt, "/MediaBox [0 0 420 300]"}});
  for (std::vector<std::string> weg : {std::vector<std::string>{"05/2013", "Firma 2013", "Ablage 2013"},
                                       std::vector<std::string>{"Ablage 2013", "Firma 2013", "05/2013"}}) {
    Bytes pdf = alles;
    std::vector<TextAenderung> aufEinmal;
    for (const std::string& w : weg) {
      aufEinmal.push_back(zeile(alles, w, ""));
      pdf = geaendert(pdf, {zeile(pdf, w, "")}).pdf;
    }
    EXPECT_NEAR(hoehe(geaendert(alles, aufEinmal).pdf, "05/2016"), hoehe(pdf, "05/2016"), 0.5);
    for (const std::string& w : {"05/2016", "Firma 2016", "Ablage 2019"})
      EXPECT_NEAR(hoehe(pdf, w), hoehe(alles, w) + 38, 0.5) << w;
    EXPECT_NEAR(hoehe(pdf, "Sprachen"), hoehe(alles, "Sprachen"), 0.1);
  }
}

// Of two equal words only the typing tells which is the old one, with its marks: "nur am Tag und " before "nur".
TEST(TexteAendern, GleicheWorteDavorGetippt) {
  const std::u32string alt = U"Zutritt nur nachts, nur hier";
  struct Schritt {
    size_t ort, weg;
    std::u32string dazu;
  };
  const auto getippt = [&](const std::vector<Schritt>& schritte) {
    std::u32string jetzt = alt;
    Texteingaben e;
    for (const Schritt& s : schritte)
      for (size_t i = 0; i <= s.dazu.size(); ++i) {  // letter by letter
        const std::u32string vorher = jetzt;
        i == 0 ? jetzt.erase(s.ort, s.weg) : jetzt.insert(s.ort + i - 1, 1, s.dazu[i - 1]);
        e = eingegeben(e, vorher, jetzt, s.ort + i);
      }
    return std::pair(jetzt, e);
  };
  // Where "nur", "nachts," and the second "nur" are after each.
  for (const auto& [schritte, neu, orte] :
       std::vector<std::tuple<std::vector<Schritt>, std::u32string, std::array<int, 3>>>{
           {{{8, 0, U"nur am Tag und "}}, U"Zutritt nur am Tag und nur nachts, nur hier", {23, 27, 35}},
           {{{11, 0, U" am Tag und nur"}}, U"Zutritt nur am Tag und nur nachts, nur hier", {8, 27, 35}},
           {{{8, 0, U"nur am Tag und "}, {0, 7, U"Zugang"}, {38, 1, U"H"}},
            U"Zugang nur am Tag und nur nachts, nur Hier",
            {22, 26, 34}},
           {{{20, 0, U"nur dort, "}, {8, 0, U"nur "}}, U"Zutritt nur nur nachts, nur dort, nur hier", {12, 16, 34}},
           {{{8, 12, U""}}, U"Zutritt nur hier", {-1, -1, 8}},
           {{{11, 12, U""}}, U"Zutritt nur hier", {8, -1, -1}}}) {
    const auto [text, eingaben] = getippt(schritte);
    ASSERT_EQ(zuUtf8(text), zuUtf8(neu));
    const std::vector<Textherkunft> her = herkunft(alt, neu, eingaben);
    for (size_t k = 0; k < 3; ++k) {
      const int von = std::array{8, 12, 20}[k];
      const auto da = std::ranges::find(her, von, &Textherkunft::alt);
      EXPECT_EQ(da == her.end() ? -1 : int(da - her.begin()), orte[k]) << zuUtf8(neu) << " " << von;
    }
  }
}

// TeX stretches the gap behind a full stop three times as far as the others. Amounts stand in cells of their own.
TEST(TexteAendern, WeiteLueckeHinterDemSatz) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(Die) -983 (Fahrt) -983 (geht) -983 (nach) -983 (Bremen.) -2395 (Sie)] TJ "
                "0 -40 Td [(Fahrt) -300 (nach) -300 (Bremen.) -2395 (24,50)] TJ ET",
                "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(woerter(absatz(pdf, {42, 203}).alt), woerter("Die Fahrt geht nach Bremen. Sie"));
  EXPECT_EQ(absatz(pdf, {42, 163}).alt, "Fahrt nach Bremen.");
}

// "Pharmacy, 034297" and "555 40. Dentist" were two texts: what was typed behind the last word parted a number.
TEST(TexteAendern, RufnummernGehenInDerNaechstenZeileWeiter) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 240 Td (Notdienst) Tj 0 -14 Td (Apotheke am Markt, 034297) Tj "
                "0 -14 Td (555 40. Zahnarzt Dr. Seidel,) Tj 0 -14 Td (034297 555 61.) Tj "
                "0 -40 Td (Die Praxis in der Lindenstrasse) Tj 0 -14 Td (bleibt im ganzen Monat zu, und) Tj "
                "0 -14 Td (der Notdienst hilft dann weiter.) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(woerter(absatz(pdf, {42, 229}).alt),
            woerter("Apotheke am Markt, 034297 555 40. Zahnarzt Dr. Seidel, 034297 555 61."));
}

// Two words of an imprint, far apart in a narrow justified column, were texts of their own.
TEST(TexteAendern, ZweiWorteImBlocksatz) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(Herausgeber:) -1850 (Kirche) -1850 (St.) -1850 (Marien,)] TJ 0 -12 Td "
                "[(Kirchplatz) -609 (2,) -609 (Leipzig.) -609 (Redaktion:) -609 (Sabine)] TJ 0 -12 Td [(Adam,) -"
                "3591 (redaktion@marien.example.)] TJ 0 -12 Td (Redaktionsschluss ist im Mai.) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(woerter(absatz(pdf, {42, 179}).alt),
            woerter("Herausgeber: Kirche St. Marien, Kirchplatz 2, Leipzig. Redaktion: Sabine Adam, "
                    "redaktion@marien.example. Redaktionsschluss ist im Mai."));
}

// A long word reaches close to the next cell, which begins where those of the other rows do.
TEST(TexteAendern, EngeZellenEinerSpalte) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td [(Wandleuchte) -564 (Lampe)] TJ 0 -14 Td [(Rohr) -4233 (Haken)] TJ "
                "0 -14 Td [(Seil) -4733 (Zange)] TJ 0 -14 Td [(Rohr) -4233 (Kette)] TJ ET",
                "/MediaBox [0 0 400 300]"}});
  std::vector<std::string> gelesen;
  for (const TextZeile& z : zeilen(pdf)) gelesen.push_back(getrimmt(z.text));
  EXPECT_EQ(gelesen, woerter("Wandleuchte Lampe Rohr Haken Seil Zange Rohr Kette"));
  EXPECT_EQ(woerter(text(geaendert(pdf, {zeile(pdf, "Lampe", "")}).pdf)),
            woerter("Wandleuchte Rohr Haken Seil Zange Rohr Kette"));
}

// Amounts can stand as close as words. But the file writes blanks between these, and the others end below each other.
TEST(TexteAendern, EngeBetraegeEinerSpalte) {
  const Bytes pdf = testPdf(
      {{"BT /F1 10 Tf 40 240 Td (Bitte zahlen Sie bis Montag) Tj 1 0 0 1 69.42 200 Tm "
        "[(648,78) -252 (11.312,26)] TJ 1 0 0 1 74.98 186 Tm [(24,38) -1642 (129,37)] TJ "
        "1 0 0 1 61.08 172 Tm [(1.974,77) -2198 (21,75)] TJ 1 0 0 1 80.54 158 Tm [(9,50) -808 (1.045,69)] TJ ET",
        "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(absatz(pdf, {80, 203}).alt, "648,78");
  EXPECT_EQ(absatz(pdf, {120, 203}).alt, "11.312,26");
}

// TeX writes a comma in another font, and all digits up to the next one as one text: they are no spaced word.
TEST(TexteAendern, EinzelneZiffernEinerReihe) {
  const Bytes pdf = testPdf(
      {{"BT /F1 10 Tf 40 200 Td [(4) -3500 (0) -3200 (3) -3800 (7)] TJ 0 -40 Td [(2) -700 (0) -700 (2) -700 (7)] TJ ET",
        "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(absatz(pdf, {42, 203}).alt, "4");
  EXPECT_EQ(verbunden(woerter(absatz(pdf, {42, 163}).alt), ""), "2027");
}

// Printing once more takes the blanks of the letter and leaves those of its table.
TEST(TexteAendern, EngeZellenUnterEinemBrief) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 240 Td [(Bitte) -278 (zahlen) -278 (Sie) -278 (bis) -278 (Montag)] TJ /F1 12 Tf "
                "1 0 0 1 40 200 Tm [(2.418,60) -375 (Haus) -492 (612,40 qm) -557 (84,20 qm)] TJ "
                "1 0 0 1 40 184 Tm [(6.240,00) -375 (Haus) -492 (612,40 qm) -557 (84,20 qm)] TJ "
                "1 0 0 1 40 168 Tm [(1.980,00) -375 (Haus) -492 (612,40 qm) -557 (84,20 qm)] TJ ET",
                "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(absatz(pdf, {100, 203}).alt, "Haus");
  EXPECT_EQ(absatz(pdf, {45, 243}).alt, "Bitte zahlen Sie bis Montag");
}

// The line between them parts a number at the right edge of its cell from the name at the left edge of the next one.
TEST(TexteAendern, EineLinieTrenntZahlUndName) {
  const Bytes pdf = testPdf(
      {{"40 190 m 40 230 l S 66.5 190 m 66.5 230 l S 200 190 m 200 230 l S 40 190 m 200 190 l S 40 210 m 200 210 l S "
        "40 230 m 200 230 l S BT /F1 10 Tf 60 216 Td [(4) -183 (Ada Gross) -3000 (7.6.)] TJ 0 -20 Td [(5) -183 (Eva "
        "Klein) -3000 (7.6.)] TJ ET",
        "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(absatz(pdf, {72, 219}).alt, "Ada Gross");
  EXPECT_EQ(absatz(pdf, {62, 199}).alt, "5");
}

// A roster printed to PDF once more: its rows are one text each, of single letters. All rows tell where the cells
// begin, also where these stand as close as spaced letters. The letters of a heading stay together.
TEST(TexteAendern, DienstplanAusEinzelnenBuchstaben) {
  for (const int luecke : {1500, 300}) {
    SCOPED_TRACE(luecke);
    std::string inhalt = "BT /F1 14 Tf 40 260 Td [(P) -900 (L) -900 (A) -900 (N)] TJ /F1 10 Tf 0 -30 Td";
    for (const std::string dienste : {"NUNNUN", "UNNUNU", "NNUUNN", "UUNNNU"}) {
      inhalt += " [(Ott)";
      for (size_t i = 0; i < dienste.size(); ++i)
        inhalt += " " + std::to_string(-(i == 0 ? 2000 : luecke)) + " (" + dienste[i] + ")";
      inhalt += "] TJ 0 -14 Td";
    }
    const Bytes pdf = testPdf({{inhalt + " (Bitte bis Montag melden) Tj ET", "/MediaBox [0 0 400 300]"}});
    EXPECT_EQ(verbunden(woerter(absatz(pdf, {42, 263}).alt), ""), "PLAN");
    const std::vector<TextZeile> vorher = zeilen(pdf);
    ASSERT_EQ(getrimmt(vorher[1].text), "Ott");
    const Bytes neu = geaendert(pdf, {{.rechteck = vorher[1].rechteck, .alt = vorher[1].text, .neu = "Otten"}}).pdf;
    const std::vector<TextZeile> danach = zeilen(neu);
    ASSERT_EQ(danach.size(), vorher.size());
    for (size_t i = 2; i < vorher.size(); ++i) EXPECT_NEAR(danach[i].rechteck.links, vorher[i].rechteck.links, 0.1);
  }
}

// Straight from a word processor each cell is a text of its own; these stand as close as words.
TEST(TexteAendern, DienstplanMitEngenSpalten) {
  std::string inhalt = "BT /F1 10 Tf";
  int y = 230;
  for (const std::string dienste : {"NUNNUN", "UNNUNU", "NNUUNN", "UUNNNU"}) {
    for (size_t i = 0; i < dienste.size(); ++i)
      inhalt += " 1 0 0 1 " + std::to_string(60 + 11 * i) + " " + std::to_string(y) + " Tm (" + dienste[i] + ") Tj";
    y -= 14;
  }
  EXPECT_EQ(zeilen(testPdf({{inhalt + " ET", "/MediaBox [0 0 400 300]"}})).size(), 24U);
}

// The white on both sides of a frame is as wide: the last word had no room beside the others.
TEST(TexteAendern, VolleZeileImRahmen) {
  const Bytes pdf =
      testPdf({{"0.5 w 40 170 146 40 re S BT /F1 10 Tf 51 192 Td (Der Eintritt kostet 5,00) Tj "
                "0 -12 Td (Euro.) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  EXPECT_EQ(absatz(pdf, {60, 195}).alt, "Der Eintritt kostet 5,00 Euro.");
}

// A contract that was filled in: the name came to stand on the words before its line.
TEST(TexteAendern, EingetragenesGehtMitSeinerLinie) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td (Herr ____________ wohnt hier.) Tj ET BT /F1 10 Tf 80 202 Td (Yilmaz) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  const auto links = [](const Bytes& b) {
    for (const TextZeile& z : zeilen(b))
      if (z.text.find("Yilmaz") != z.text.npos) return z.rechteck.links;
    return 0.0;
  };
  const Bytes neu =
      geaendert(pdf, {zeile(pdf, "Herr ____________ wohnt hier.", "Herr Professor ____________ wohnt hier.")}).pdf;
  EXPECT_NEAR(links(neu) - links(pdf), 10 * standardTextBreite("Professor ", false, "helvetica"), 1) << text(neu);
}

// Two cells of a row that grow towards each other in one go.
TEST(TexteAendern, ZellenWachsenNichtUebereinander) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td (Posten) Tj 143 0 Td (Betrag) Tj -143 -14 Td (Miete) Tj 135 0 Td "
                "(850,00) Tj -135 -14 Td (Strom) Tj 135 0 Td (150,00) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e =
      geaendert(pdf, {zeile(pdf, "Betrag", "Betrag in Euro und Cent"), zeile(pdf, "Posten", "Posten im ganzen Jahr")});
  PdfRechteck rechts;
  for (const TextZeile& z : zeilen(e.pdf))
    if (z.text.find("Cent") != z.text.npos) rechts = z.rechteck;
  for (const TextZeile& z : zeilen(e.pdf))
    if (z.text.find("Posten") != z.text.npos) EXPECT_LT(z.rechteck.rechts, rechts.links) << text(e.pdf);
  EXPECT_GT(rechts.links, 60) << text(e.pdf);
}

// A word that is wider than its cell is divided, rather than to run over the next one.
TEST(TexteAendern, LangeWorteInSchmalenZellen) {
  const Bytes pdf =
      testPdf({{"0.5 w 40 180 60 30 re 100 180 60 30 re S BT /F1 10 Tf 43 200 Td (Name) Tj 60 0 Td (Wert) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Name", "Materialbezeichnung")});
  EXPECT_TRUE(e.hinweise.empty());
  std::string gelesen;
  for (const TextZeile& z : zeilen(e.pdf)) {
    if (getrimmt(z.text) == "Wert") continue;
    EXPECT_LT(z.rechteck.rechts, 100) << z.text;
    gelesen += getrimmt(z.text);
  }
  std::erase_if(gelesen, [](char c) { return c == '-' || c == 2; });  // PDFium's sign for a divided word
  EXPECT_EQ(gelesen, "Materialbezeichnung");
}

// The same below another line; and joined letters are one: no hyphen comes between them.
TEST(TexteAendern, GeteilteWorteBehaltenIhreLigaturen) {
  const std::string karte =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <20> <7E> <0020> endbfrange "
      "1 beginbfchar <01> <00660066> endbfchar endcmap";
  const std::string schrift =
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 6 0 R /Encoding << /Type /Encoding "
      "/BaseEncoding /WinAnsiEncoding /Differences [1 /fi] >> >>";
  for (const std::string davor : {"", "43 212 Td (Reise mit) Tj 0 -12 Td ", "43 212 Td (Reise) Tj 0 -12 Td "}) {
    const std::string inhalt = "0.5 w 40 180 70 50 re 110 180 70 50 re S BT /F1 10 Tf " +
                               (davor.empty() ? "43 200 Td " : davor) + "(Ko\\001er) Tj 70 0 Td (Wert) Tj ET";
    const Bytes pdf =
        testPdf({{inhalt, "/MediaBox [0 0 300 300] /Resources << /Font << /F1 7 0 R >> >>"}},
                {"<< /Length " + std::to_string(karte.size()) + " >> stream\n" + karte + "\nendstream", schrift});
    TextAenderung a = absatz(pdf, {50, 203});
    a.neu = ersetzt(a.neu, "Koffer", "Aufbewahrungskoffer");
    const InhaltErgebnis e = geaendert(pdf, {a});
    EXPECT_NE(text(e.pdf).find("koffer"), std::string::npos) << text(e.pdf);
    for (const TextZeile& z : zeilen(e.pdf))
      if (getrimmt(z.text) != "Wert") EXPECT_LT(z.rechteck.rechts, 110) << z.text;
  }
}

// A title beside the table stands as high as the row that grows: the rule below that row goes down all the same.
TEST(TexteAendern, TabelleNebenEinerUeberschrift) {
  std::string inhalt = "BT /F1 24 Tf 40 545 Td (Farben und Stoffe: Wohnzimmer) Tj ET 0.5 w ";
  for (const char* y : {"585", "561", "534", "510", "487"}) inhalt += std::string("400 ") + y + " m 820 " + y + " l ";
  for (const char* x : {"400", "540", "680", "820"}) inhalt += std::string(x) + " 585 m " + x + " 487 l ";
  inhalt += "S ";
  const auto text = [&](int x, int y, const char* t) {
    inhalt += "BT /F1 9 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  text(402, 551, "Wohnen"), text(542, 551, "Leinen sand, waschbar bei 30"), text(542, 540, "Grad"),
      text(682, 551, "149,00");
  text(402, 525, "Schlafen"), text(542, 525, "Samt petrol"), text(682, 525, "98,50");
  const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 842 595]"}});
  TextAenderung zelle = absatz(pdf, {550, 554});
  zelle.neu += " und bügelfrei auch bei Feuchte";
  const Bytes neu = geaendert(pdf, {zelle}).pdf;
  const Bild bild = gemalt(neu).at(0);
  const auto linieIn = [&](const PdfRechteck& r) {  // where nothing else is painted
    for (int y = int(r.unten) + 1; y < int(r.oben); ++y)
      if (bild.pixel(810, bild.hoehe - y)[0] < 220) return true;
    return false;
  };
  for (const TextZeile& z : zeilen(neu))
    if (z.rechteck.links > 400) EXPECT_FALSE(linieIn(z.rechteck)) << z.text;
}

TEST(TexteAendern, Absatz) {
  const Bytes pdf = testPdf({{ABSATZ, "/MediaBox [0 0 300 300]"}});
  const auto mit = [&](const std::string& alt, const std::string& neu) {
    TextAenderung a = absatz(pdf);
    EXPECT_EQ(a.zeilen->size(), 4U);
    a.neu = ersetzt(a.neu, alt, neu);
    const InhaltErgebnis e = geaendert(pdf, {a});
    EXPECT_TRUE(e.hinweise.empty());
    return e.pdf;
  };
  // In its line there is room for the word.
  const Bytes wort = mit("so dasteht", "da steht");
  EXPECT_LT(unterschiede(pdf, wort).oben, 224);
  EXPECT_NE(text(wort).find("eine Sil-\n"), std::string::npos) << text(wort);
  // Here there is none: from this line on the text is broken anew, and what stands below makes room.
  const Bytes laenger = mit("ganz bleiben", "ganz und gar unbedingt und auf jeden Fall erhalten bleiben");
  EXPECT_LT(unterschiede(pdf, laenger).oben, 237);
  EXPECT_NE(text(laenger).find("bentrennung, die ganz und gar"), std::string::npos) << text(laenger);
  const std::vector<TextZeile> neue = zeilen(laenger);
  ASSERT_EQ(neue.size(), 7U);
  EXPECT_NEAR(neue[5].rechteck.unten - neue[6].rechteck.unten, 20, 1) << text(laenger);
  for (const TextZeile& z : neue) EXPECT_LT(z.rechteck.rechts, 218);
  // No line holds this address: it reached over the edge of the page.
  const std::string adresse = "https://www.beispiel.example/vertrag/wohnung/obergeschoss/zimmer/kueche/bad.html";
  const Bytes lang = mit("ganz bleiben", "auf " + adresse + " bleiben");
  for (const TextZeile& z : zeilen(lang)) EXPECT_LT(z.rechteck.rechts, 218) << z.text;
  EXPECT_NE(ersetzt(text(lang), "\n", "").find(adresse), std::string::npos) << text(lang);
}

// What lies on the text hears where each word and all below it goes, before the page is written.
TEST(TexteAendern, Umzug) {
  const Bytes pdf = testPdf({{ABSATZ + " BT /F1 10 Tf 50 60 Td (Weit unten) Tj ET", "/MediaBox [0 0 300 300]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto umzug = [&](const std::string& alt, const std::string& neu) {
    TextAenderung a = absatz(pdf);
    a.neu = ersetzt(a.neu, alt, neu);
    return abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0);
  };
  // In its line: what follows moves along, the rest stays.
  const Textumzug wort = umzug("so dasteht", "da steht");
  EXPECT_TRUE(wort.gruppen.empty());
  ASSERT_EQ(wort.woerter.size(), 21U);
  EXPECT_TRUE(wort.woerter[0].neu->ungefaehr(wort.woerter[0].alt, 0.1));
  EXPECT_TRUE(wort.woerter[18].neu->ungefaehr(wort.woerter[18].alt, 0.1)) << textForm(*wort.woerter[18].neu);
  // Over several lines: the last words stand lower, and so does what follows closely.
  const Textumzug laenger = umzug("ganz bleiben", "ganz und gar unbedingt und auf jeden Fall erhalten bleiben");
  ASSERT_EQ(laenger.gruppen.size(), 1U);
  EXPECT_TRUE(laenger.gruppen[0].bereich.enthaelt({60, 197})) << textForm(laenger.gruppen[0].bereich);
  EXPECT_NEAR(laenger.gruppen[0].weg.f, -24, 0.1);
  const Textumzug::Wort& letztes = laenger.woerter.back();
  ASSERT_TRUE(letztes.neu);
  EXPECT_LT(letztes.neu->unten, letztes.alt.unten - 11);
  EXPECT_NEAR(letztes.neu->breite(), letztes.alt.breite(), 0.1);
  // Deleted words have no place.
  const Textumzug weg = umzug("mehrere ", "");
  EXPECT_EQ(std::ranges::count_if(weg.woerter, [](const auto& w) { return !w.neu; }), 1);
}

// TeX's large brackets hang from a line above their own, and the opening one has the code 0, which says nothing.
TEST(TexteAendern, KlammernBleibenInIhrerFormel) {
  const std::string schrift =
      "<< /Type /Font /Subtype /Type3 /FontBBox [0 -12 4 0] /FontMatrix [0.1 0 0 0.1 0 0] /FirstChar 0 /LastChar 1 "
      "/Widths [4 4] /Encoding << /Differences [0 /auf /zu] >> /CharProcs << /auf 7 0 R /zu 7 0 R >> >>";
  const std::string formel =
      " BT /F1 10 Tf 50 180 Td (f) Tj 9 0 Td (x = 1) Tj ET 1 0 0 rg BT /F3 10 Tf 54 188 Td <00> Tj 30 0 Td <01> Tj ET";
  const Bytes pdf =
      testPdf({{ABSATZ + formel, "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /F3 6 0 R >> >>"}},
              {schrift, strom("4 0 0 -12 4 0 d1 1 -12 2 12 re f")});
  const auto klammern = [](const Bytes& datei, int tiefer) {
    const Bild bild = gemalt(datei).at(0);
    std::vector<std::pair<int, int>> aus;
    for (int y = 0; y < bild.hoehe; ++y)
      for (int x = 0; x < bild.breite; ++x)
        if (const unsigned char* p = bild.pixel(x, y); p[0] > 200 && p[1] < 50) aus.emplace_back(x, y + tiefer);
    return aus;
  };
  TextAenderung a = absatz(pdf);
  a.neu = ersetzt(a.neu, "ganz bleiben", "ganz und gar unbedingt und auf jeden Fall erhalten bleiben");
  EXPECT_EQ(klammern(pdf, 0).size(), 48U);
  EXPECT_EQ(klammern(geaendert(pdf, {a}).pdf, 0), klammern(pdf, 24));
}

// A label that needs a second line moves the next row of the form: its label and the field far behind it.
TEST(TexteAendern, FelderFolgenIhrerBeschriftung) {
  const Bytes pdf = testPdf(
      {{"BT /F1 11 Tf 20 200 Td (Name:) Tj ET BT /F1 11 Tf 20 176 Td (Ort:) Tj ET", "/MediaBox [0 0 300 300]"}});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  // Beside their label, far away in a table, of several lines.
  for (const PdfRechteck& feld : {PdfRechteck{100, 171, 250, 189}, {200, 171, 250, 189}, {100, 140, 250, 189}}) {
    TextAenderung a = zeile(pdf, "Name:", "Name, Vorname und Wohnort des Gastes:");
    a.felder = {{feld.links, 195, 250, 213}, feld};
    const Textumzug umzug = abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0);
    ASSERT_EQ(umzug.gruppen.size(), 1U);
    for (const PdfPunkt p : {PdfPunkt{25, 179}, feld.mitte()})
      EXPECT_TRUE(umzug.gruppen[0].bereich.enthaelt(p)) << textForm(umzug.gruppen[0].bereich);
  }
}

// Nothing above the cover moves, but the line that it ends does.
TEST(TexteAendern, AbdeckungenFolgenIhrerZeile) {
  const Bytes pdf =
      testPdf({{"BT /F1 11 Tf 20 200 Td (Name:) Tj ET BT /F1 11 Tf 20 176 Td (Ort: Leipzig) Tj ET 76 173 60 13 re f",
                "/MediaBox [0 0 300 300]"}});
  TextAenderung a = zeile(pdf, "Name:", "Name und Wohnort:");
  a.felder = {{70, 195, 250, 213}};
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const Textumzug umzug = abwarten(textumzuege(dokument->pages()[0], {}, {a})).at(0);
  ASSERT_EQ(umzug.gruppen.size(), 1U);
  for (const PdfPunkt p : {PdfPunkt{25, 179}, PdfPunkt{130, 179}})
    EXPECT_TRUE(umzug.gruppen[0].bereich.enthaelt(p)) << textForm(umzug.gruppen[0].bereich);
}

TEST(TexteAendern, Absatzformat) {
  const Bytes pdf = testPdf({{ABSATZ, "/MediaBox [0 0 300 300]"}});
  TextAenderung a = absatz(pdf);
  a.neu = "Die Donaudampfschifffahrtsgesellschaft H\uE0012\uE002O kurz";
  a.silbentrennung = a.unterstrichen = true;
  a.fett = true;
  a.ausrichtung = TextAusrichtung::block;
  a.groesse = 12;
  const InhaltErgebnis e = geaendert(pdf, {a});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_NE(text(e.pdf).find("Donaudampfschiff-\n"), std::string::npos) << text(e.pdf);
  EXPECT_NEAR(rahmen(e.pdf).rechts, rahmen(pdf).rechts, 1.5);
  EXPECT_NE(text(e.pdf).find("kurz"), std::string::npos);
  EXPECT_NE(ausgabe("pdffonts {}", e.pdf).find("Helvetica-Bold"), std::string::npos);
}

TEST(TexteAendern, HochgestelltesBleibtBeiSeinemWort) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td (Meier) Tj ET BT /F1 6 Tf 66 203.5 Td (1) Tj ET BT /F1 10 Tf 72 200 Td (und "
                "Kunz) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  const auto ort = [](const Bytes& p, const std::string& text) {
    for (const TextZeile& z : zeilen(p))
      if (getrimmt(z.text) == text) return z.rechteck.links;
    ADD_FAILURE() << text << " is not on the page";
    return 0.0;
  };
  for (const std::string neu : {"Meier und Kuns", "Obermeier und Kunz", "Мейер und Kunz"}) {
    const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Meier und Kunz", neu)});
    EXPECT_TRUE(e.hinweise.empty());
    const double laenger = zeilen(e.pdf).back().rechteck.breite() - zeilen(pdf).back().rechteck.breite();
    EXPECT_NEAR(ort(e.pdf, "1") - ort(pdf, "1"), laenger, 1) << text(e.pdf);
  }
}

// TeX lowers a closing quotation mark to open with it. In the last line it stands below, but is no text of its own.
TEST(TexteAendern, TiefgestelltesStehtNurEinmalDa) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 40 200 Td (Ein Absatz, dessen Zeilen bis zum Rand) Tj 0 -12 Td (reicht und nennt) Tj 78 "
                "-6.2 Td (\") Tj 4 6.2 Td (Wasser und Erde) Tj -82 -24 Td (Darunter) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  TextAenderung a = absatz(pdf, {60, 203});
  a.neu = ersetzt(a.neu, "reicht", "immer noch reicht");
  const std::string neu = text(geaendert(pdf, {a}).pdf);
  EXPECT_NE(neu.find("immer noch"), std::string::npos);
  EXPECT_EQ(std::ranges::count(neu, '"'), 1) << neu;
}

// Bold words, colours and raised signs go with their text when lines are broken anew.
TEST(TexteAendern, AbsatzBehaeltSeineSchriften) {
  const std::string seite =
      "BT /F1 10 Tf 50 250 Td (Ein Absatz mit einem) Tj /F2 10 Tf ( fetten) Tj /F1 10 Tf ( Wort und) Tj "
      "0 -12 Td 1 0 0 rg (rotem Text) Tj 0 g ( in mehreren vollen Zeilen,) Tj 0 -12 Td (der weiter w\344chst.) Tj ET "
      "BT /F1 6 Tf 131 229.5 Td (7) Tj ET BT /F1 10 Tf 50 206 Td (Darunter) Tj ET";
  const Bytes pdf = testPdf({{seite, "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  TextAenderung a = absatz(pdf);
  ASSERT_EQ(a.zeilen->size(), 3U);
  a.neu = ersetzt(ersetzt(a.neu, "Ein Absatz", "Ein ziemlich langer Absatz"), "weiter", "immer weiter");
  const InhaltErgebnis e = geaendert(pdf, {a});
  EXPECT_TRUE(e.hinweise.empty());
  const std::string neu = verbunden(woerter(ausgabe("pdftotext {} -", e.pdf)), "");
  EXPECT_EQ(neu,
            "EinziemlichlangerAbsatzmiteinemfettenWortundrotemTextinmehrerenvollenZeilen,derimmerweiterwächst.7"
            "Darunter");
  EXPECT_EQ(ausgabe("pdffonts {}", e.pdf), ausgabe("pdffonts {}", pdf));
  const Bild bild = gemalt(e.pdf).at(0);
  int rote = 0;
  for (int y = 0; y < bild.hoehe; ++y)
    for (int x = 0; x < bild.breite; ++x) rote += bild.pixel(x, y)[0] > 200 && bild.pixel(x, y)[1] < 90;
  EXPECT_GT(rote, 20);
}

// The coloured heading of the next column is no word of this one, nor is an empty one.
TEST(TexteAendern, FarbigeZelleDanebenBleibt) {
  for (const std::string daneben : {"BT /F1 11 Tf 130 200 Td (ab 10 St.) Tj ET", ""}) {
    const Bytes pdf =
        testPdf({{"0.8 g 40 195 70 18 re f 110 195 70 18 re f 0 g BT /F1 11 Tf 54 200 Td (Preis EUR) Tj ET " + daneben,
                  "/MediaBox [0 0 300 300]"}});
    TextAenderung a = absatz(pdf, {70, 203});
    ASSERT_EQ(a.alt, "Preis EUR");
    a.neu = "Preis CHF";
    a.ausrichtung = TextAusrichtung::rechts;
    const Bytes neu = geaendert(pdf, {a}).pdf;
    EXPECT_EQ(getrimmt(absatz(neu, {70, 203}).alt), "Preis CHF");
    EXPECT_LT(unterschiede(pdf, neu).rechts, 110);
  }
}

// What is added to a bold name looks like it to its end, also before a plain comma.
TEST(TexteAendern, ErgaenzterNameBehaeltSeineSchrift) {
  const auto seite = [](const std::string& name) {
    return testPdf({{"BT /F1 12 Tf 14 TL 40 214 Td (Die ) Tj /F2 12 Tf 1 0 0 rg (" + name +
                         ") Tj /F1 12 Tf 0 g (, Dresden, liefert alle Waren) Tj T* (bis zum Ende des Monats.) Tj ET",
                     "/MediaBox [0 0 400 300] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                   {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
  };
  const auto rot = [](const Bytes& pdf) {
    const Bild b = gemalt(pdf).at(0);
    int aus = 0;
    for (int y = 0; y < b.hoehe; ++y)
      for (int x = 0; x < b.breite; ++x) aus += b.pixel(x, y)[0] - b.pixel(x, y)[1] > 128;
    return aus;
  };
  const Bytes pdf = seite("Mueller GmbH");
  TextAenderung a = absatz(pdf, {60, 217});
  ASSERT_EQ(a.zeilen->size(), 2U);
  a.neu = ersetzt(a.neu, "GmbH", "GmbH & Co. KG");
  EXPECT_NEAR(rot(geaendert(pdf, {a}).pdf), rot(seite("Mueller GmbH & Co. KG")), 15);
}

// What makes room takes its frame along, and nothing leaves the page.
TEST(TexteAendern, DarunterBleibtAllesAufDerSeite) {
  std::string seite = ABSATZ + " 1 0.9 0.5 rg 45 170 120 16 re f 0 g BT /F1 10 Tf 50 174 Td (Im Rahmen) Tj ET";
  for (int y = 150; y > 10; y -= 14) seite += " BT /F1 10 Tf 50 " + std::to_string(y) + " Td (Zeile) Tj ET";
  const Bytes pdf = testPdf({{seite, "/MediaBox [0 0 300 300]"}});
  TextAenderung a = absatz(pdf);
  a.neu = ersetzt(a.neu, "ganz", "ganz und gar und immer und ewig und noch viel l\u00E4nger als das ganz");
  const InhaltErgebnis e = geaendert(pdf, {a});
  const std::vector<TextZeile> neue = zeilen(e.pdf);
  EXPECT_GT(neue.back().rechteck.unten, -0.01);
  for (const TextZeile& z : neue) {
    if (getrimmt(z.text) != "Im Rahmen") continue;
    EXPECT_LT(z.rechteck.unten, 170);
    const auto bilder = gemalt(e.pdf);
    EXPECT_LT(bilder.at(0).pixel(150, 300 - int(z.rechteck.mitte().y))[2], 200) << "the frame stayed behind";
  }
}

TEST(TexteAendern, BemerkungenNebenPreisenSindZellen) {
  std::string inhalt = "BT /F1 10 Tf ";
  for (int i = 0; i < 8; ++i) {
    const std::string y = " " + std::to_string(250 - 18 * i) + " Tm (";
    inhalt += "1 0 0 1 40" + y + "Arbeit) Tj 1 0 0 1 120" + y + std::to_string(12 + 7 * i) + ",00) Tj 1 0 0 1 160" + y +
              (i % 2 ? "pauschal, ohne Material" : "je Stunde") + ") Tj ";
  }
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 320 300]"}});
  EXPECT_EQ(absatz(pdf, {170, 235}).alt, "pauschal, ohne Material");
  EXPECT_EQ(absatz(pdf, {170, 217}).alt, "je Stunde");
}

// Two tables whose headings stand side by side, as on a menu: a dish that needs another line tears none of the other
// one.
TEST(TexteAendern, TabelleDanebenBleibtGanz) {
  std::string inhalt = "BT /F1 10 Tf ";
  const auto text = [&](const char* marke, int x, int y, const std::string& worte) {
    inhalt += std::string("/OstrelText") + marke + " BMC 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) +
              " Tm (" + worte + ") Tj EMC ";
  };
  text("1", 40, 250, "Dienstag");
  text("2", 180, 250, "Freitag");
  text("3R1", 40, 230, "Huhn mit Reis");
  text("3R1", 40, 218, "und Gurken");
  text("4R1", 130, 230, "6,90");
  text("5R2", 40, 202, "Auflauf");
  text("6R2", 130, 202, "5,50");
  text("7R3", 180, 230, "Pizza");
  text("8R3", 270, 230, "5,90");
  text("9R4", 180, 216, "Salat");
  text("10R4", 270, 216, "5,40");
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 320 300]"}});
  TextAenderung a = absatz(pdf, {190, 233});
  a.neu += " mit Schinken und Pilzen";
  const Bytes neu = geaendert(pdf, {a}).pdf;
  std::map<std::string, double> orte;
  for (const TextZeile& z : zeilen(neu)) orte[getrimmt(z.text)] = z.rechteck.unten;
  EXPECT_NEAR(orte["Huhn mit Reis"] - orte["und Gurken"], 12, 3);
  EXPECT_NEAR(orte["Salat"], orte["5,40"], 2);  // a comma reaches lower
  EXPECT_LT(orte["Salat"], 210);
}

// On a menu a dish is large, and small and grey behind it stands what is in it.
TEST(TexteAendern, ErsetztesGerichtHatBeideSchriften) {
  const std::string inhalt = "BT /F1 12 Tf 40 250 Td (Linseneintopf mit Speck ) Tj .4 g /F1 8 Tf (\\(I, J\\)) Tj ET";
  for (const int breite : {200, 600}) {  // in several lines, and where it stands
    const Bytes pdf = testPdf({{inhalt, "/MediaBox [0 0 " + std::to_string(breite) + " 300]"}});
    const Bytes neu = geaendert(pdf, {zeile(pdf, "Linseneintopf mit Speck (I, J)",
                                            "Rindergulasch mit Rotkohl, dazu Preiselbeeren (A, C, G)")})
                          .pdf;
    const std::string orte = ausgabe("pdftotext -bbox {} -", neu);
    const auto hoehe = [&](const std::string& wort) {
      const size_t ende = orte.find(">" + wort + "<"), von = orte.rfind("yMin=", ende), bis = orte.rfind("yMax=", ende);
      EXPECT_NE(ende, std::string::npos) << wort;
      return std::stod(orte.substr(bis + 6)) - std::stod(orte.substr(von + 6));
    };
    for (const std::string wort : {"Rindergulasch", "Rotkohl,", "dazu", "Preiselbeeren"})
      EXPECT_GT(hoehe(wort), 10) << wort;
    for (const std::string wort : {"(A,", "C,", "G)"}) EXPECT_LT(hoehe(wort), 10) << wort;
  }
}

// People write on it, and a label above it leaves no room for that.
TEST(TexteAendern, SchreiblinieBeginntHinterIhrerBeschriftung) {
  const Bytes pdf = testPdf({{"BT /F1 12 Tf 40 250 Td (Allergien:) Tj 0 -40 Td (Arzt:) Tj ET 97 248 150 .8 re f",
                              "/MediaBox [0 0 300 300]"}});
  const auto linie = [&](const Bytes& seite) {  // where it begins and ends
    const Bild b = gemalt(seite).at(0);
    const auto dunkel = [&](int x) { return b.pixel(x, 51)[0] < 150; };
    int bis = b.breite - 1;
    while (bis > 0 && !dunkel(bis)) --bis;
    int von = bis;
    while (von > 0 && dunkel(von - 1)) --von;
    return std::pair(von, bis);
  };
  const Bytes neu = geaendert(pdf, {zeile(pdf, "Allergien:", "Allergien, Medikamente:")}).pdf;
  const double ende = zeilen(neu).at(0).rechteck.rechts;
  EXPECT_GT(ende, 150);
  EXPECT_NEAR(linie(neu).first, ende + 8, 2);  // as far away as before
  EXPECT_NEAR(linie(neu).second, 247, 2);
  const Bytes zurueck = geaendert(neu, {zeile(neu, "Allergien, Medikamente:", "Allergien:")}).pdf;
  EXPECT_NEAR(linie(zurueck).first, 97, 2);
}

// Its cell was just as wide as the word: typed again it was divided.
TEST(TexteAendern, DasAlteWortPasstWiederInSeineZelle) {
  std::string inhalt = "BT /F1 10 Tf 91.6 200 Td ";
  for (const std::string name : {"Lavendel", "Sonnenhut, rot", "Storchschnabel", "Fetthenne"})
    inhalt += "(" + name + ") Tj 72.8 0 Td (11 cm) Tj 25.5 0 Td (3,90) Tj -98.3 -14.3 Td ";
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 400 300]"}});
  const Bytes kurz = geaendert(pdf, {zeile(pdf, "Storchschnabel", "Akelei")}).pdf;
  EXPECT_EQ(text(geaendert(kurz, {zeile(kurz, "Akelei", "Storchschnabel")}).pdf), text(pdf));
}

// Its link and its colour go with it. They lay on the words before it, as only its full stop was the same.
TEST(TexteAendern, AdresseAmNeuenSatzende) {
  const std::u32string alt = U"Fragen? Schreiben Sie uns: amt@ort.example. Mehr auf www.ort.example/essen.";
  const std::u32string neu = U"Fragen? Rufen Sie an oder schreiben Sie an amt@ort.example.";
  const std::vector<Textherkunft> her = herkunft(alt, neu);
  for (size_t i = 0; i < std::u32string_view(U"amt@ort.example").size(); ++i)
    EXPECT_EQ(her[neu.find(U"amt@") + i].alt, int(alt.find(U"amt@") + i));
  using Adressen = std::vector<std::pair<std::string, std::string>>;
  EXPECT_EQ(geaenderteAdressen(U"Mail: anna@ort.example.", U"Schreiben Sie bitte an emil@ort.example."),
            (Adressen{{"anna@ort.example", "emil@ort.example"}}));
  EXPECT_EQ(geaenderteAdressen(U"Fragen? Schreiben Sie uns: leitung@kita.example. Das Essen steht im Flur aus.",
                               U"Anmeldung bei anna.weber@post.example. Karten gibt es abends an der Kasse."),
            (Adressen{{"leitung@kita.example", "anna.weber@post.example"}}));
  const Adressen weg{{"amt@ort.example", ""}};
  EXPECT_EQ(geaenderteAdressen(U"Schreiben Sie uns: amt@ort.example.", U"Das Amt bleibt am Montag leider zu."), weg);
  EXPECT_EQ(geaenderteAdressen(U"Schreiben Sie uns: amt@ort.example.", U"Kommen Sie."), weg);
  EXPECT_EQ(geaenderteAdressen(U"Kontakt: amt@ort.example", U"Kontakt: www.ort.example"), weg);
  EXPECT_EQ(geaenderteAdressen(U"Kontakt: amt@ort.example", U"Kontakt: Anna Weber"), weg);
  EXPECT_EQ(geaenderteAdressen(U"Kontakt: amt@ort.example", U"An amt@ort.example schreiben"), Adressen());
}

// The link in a note below a price list ends where the prices do, but it goes on with its sentence.
TEST(TexteAendern, LinkUnterPreisenGehoertZuSeinemSatz) {
  const auto breit = [](std::string_view t) { return 10 * standardTextBreite(t, false, "helvetica"); };
  const std::string satz = "Farben weichen vom Druck ab. Bestellung: ", adresse = "anna@eiche-";
  const double rechts = 40 + breit(satz + adresse);
  std::string inhalt = "BT /F1 10 Tf ";
  const auto text = [&](double x, int y, const std::string& worte) {
    inhalt += "1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + worte + ") Tj ";
  };
  int y = 280;
  for (const std::string preis : {"1.200,00", "980,00", "75,00", "649,00"}) {
    text(40, y, "Tisch");
    text(rechts - breit(preis), y, preis);
    y -= 16;
  }
  text(40, 200, satz);
  inhalt += "0 0 1 rg ";
  text(40 + breit(satz), 200, adresse);
  text(40, 188, "und-co.example");
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 340 300]"}});
  EXPECT_EQ(absatz(pdf, {60, 203}).zeilen->size(), 2U);
}

// Recipes with their ingredients on the left: a step that gets longer keeps above the name of the next recipe.
TEST(TexteAendern, NaechstesRezeptMachtPlatz) {
  std::string inhalt = "BT ";
  const auto text = [&](int groesse, int x, int y, const std::string& worte) {
    inhalt += "/F1 " + std::to_string(groesse) + " Tf 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) +
              " Tm (" + worte + ") Tj ";
  };
  const auto rezept = [&](int y, const std::string& name, const std::string& tipp) {
    text(16, 40, y, name);
    text(9, 40, y - 20, "400 g Mehl");
    text(9, 40, y - 31, "5 Eier");
    text(11, 130, y - 21, "Aus Mehl und Eiern einen festen Teig");
    text(11, 130, y - 33, "kneten und lange ruhen lassen.");
    text(11, 130, y - 52, tipp);
  };
  rezept(370, "Nudeln", "Dazu passt Salat.");
  rezept(292, "Waffeln", "Dazu passt Kompott.");
  const Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 340 400]"}});
  TextAenderung a = absatz(pdf, {150, 340});
  a.neu += " Dann rollt man ihn dünn aus, lässt ihn trocknen und schneidet ihn in schmale Streifen.";
  std::map<std::string, double> orte;
  for (const TextZeile& z : zeilen(geaendert(pdf, {a}).pdf)) orte[getrimmt(z.text)] = z.rechteck.unten;
  EXPECT_GT(orte["Dazu passt Salat."], orte["Waffeln"] + 12);
  EXPECT_NEAR(orte["Waffeln"] - orte["Dazu passt Kompott."], 52, 5);
  // An ingredient more has its room on the left.
  TextAenderung eier = absatz(pdf, {45, 341});
  eier.neu += "\n1 Prise Salz";
  for (const TextZeile& z : zeilen(geaendert(pdf, {eier}).pdf)) orte[getrimmt(z.text)] = z.rechteck.unten;
  EXPECT_NEAR(orte["Dazu passt Salat."], 318, 4);
  EXPECT_NEAR(orte["Waffeln"], 292, 5);
}

// One entry more in a table without rules, typed cell by cell: its texts stand side by side, and so do the rows below.
// What only gets longer keeps away from it.
TEST(TexteAendern, NeuerEintragStehtInEinerReihe) {
  std::string inhalt = "BT /F1 10 Tf ";
  const std::vector<std::array<std::string, 3>> reihen{{"Montag", "Anna", "8 - 12 Uhr"},
                                                       {"Dienstag", "Otto", "9 - 13 Uhr"},
                                                       {"Mittwoch", "Emil", "10 - 14 Uhr"},
                                                       {"Freitag", "Rosa", "11 - 15 Uhr"},
                                                       {"Samstag", "Hugo", "12 - 16 Uhr"}};
  for (size_t i = 0; i < reihen.size(); ++i)
    for (size_t k = 0; k < 3; ++k)
      inhalt += "1 0 0 1 " + std::to_string(40 + 90 * k) + " " + std::to_string(250 - 20 * i) + " Tm (" + reihen[i][k] +
                ") Tj ";
  Bytes pdf = testPdf({{inhalt + "ET", "/MediaBox [0 0 320 300]"}});
  const auto hoehe = [&](const std::string& text) {
    for (const TextZeile& z : zeilen(pdf))
      if (getrimmt(z.text) == text) return z.rechteck.mitte().y;
    ADD_FAILURE() << text << " is not on the page";
    return 0.0;
  };
  const auto dazu = [&](PdfPunkt ort, const std::string& neu) {
    TextAenderung a = absatz(pdf, ort);
    a.neu += neu;
    pdf = geaendert(pdf, {a}).pdf;
  };
  dazu({45, 233}, "\nabends");
  dazu({225, 233}, "\n18 - 20 Uhr");
  EXPECT_NEAR(hoehe("abends"), hoehe("18 - 20 Uhr"), 1);
  EXPECT_NEAR(hoehe("Mittwoch"), hoehe("10 - 14 Uhr"), 1);
  dazu({135, 233}, " und Hausmeister");
  EXPECT_GT(hoehe("Hausmeister"), hoehe("abends") + 5);
  EXPECT_NEAR(hoehe("abends"), hoehe("18 - 20 Uhr"), 1);
}

// Answers to tick have no columns: the next one makes way, and nobody is asked for room.
TEST(TexteAendern, AntwortenZumAnkreuzenMachenPlatz) {
  const Bytes pdf = testPdf({{"BT /F2 10 Tf 40 200 Td (3) Tj /F1 10 Tf ( ja) Tj /F2 10 Tf 32 0 Td (7) Tj /F1 10 Tf ( "
                              "nein ) Tj /F2 10 Tf (7) Tj /F1 10 Tf ( noch nicht) Tj ET",
                              "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                            {"<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"});
  TextAenderung a = absatz(pdf, {50, 203});
  a.neu = ersetzt(a.alt, "ja", "ja gerne");
  const InhaltErgebnis e = geaendert(pdf, {a});
  EXPECT_TRUE(e.hinweise.empty()) << e.hinweise[0];
  EXPECT_NE(text(e.pdf).find("ja gerne"), std::string::npos) << text(e.pdf);
}

// A long line that had no room for the next word goes on, though that begins with a capital.
TEST(TexteAendern, LangeZeilenEndenAnIhrerBreite) {
  const Bytes pdf = testPdf(
      {{"BT /F1 10 Tf 40 200 Td (An zwei Tagen hat er schwere Arbeit verrichtet, also keine leichte, zu) Tj 0 -12 Td "
        "(Kosten von 19,5 Stunden und von 143 km mit seinem Wagen zu je 0,65) Tj 0 -12 Td "
        "(Euro, zusammen 92,95 Euro.) Tj ET",
        "/MediaBox [0 0 400 300]"}});
  TextAenderung a = absatz(pdf, {60, 203});
  a.neu = ersetzt(a.alt, "143", "genau 143");
  const Bytes neu = geaendert(pdf, {a}).pdf;
  EXPECT_NE(text(neu).find("0,65 Euro"), std::string::npos) << text(neu);
}

// A button of a web page: its colour reaches below the second line, and its corners stay round.
TEST(TexteAendern, GerundeterRahmenWaechstMit) {
  const Bytes pdf =
      testPdf({{"0 0.6 0.3 rg 44 180 m 136 180 l 138 180 140 182 140 184 c 140 201 l 140 203 138 205 136 205 c "
                "44 205 l 42 205 40 203 40 201 c 40 184 l 40 182 42 180 44 180 c h f 1 g BT /F1 12 Tf 50 188 Td "
                "(Zimmer buchen) Tj ET 0 g BT /F1 12 Tf 40 150 Td (Darunter) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Zimmer buchen", "Zimmer und Tisch buchen")});
  const Bild bild = gemalt(e.pdf).at(0);
  const auto gruen = [&](int x, int y) { return bild.pixel(x, 300 - y)[0] < 50 && bild.pixel(x, 300 - y)[1] > 100; };
  EXPECT_TRUE(gruen(45, 172));
  EXPECT_TRUE(gruen(135, 172));
  EXPECT_FALSE(gruen(40, 166)) << "a sharp corner";
}

TEST(TexteAendern, GezeichneteSchrift) {
  std::string rest;  // browsers name an empty glyph for all other codes
  for (int i = 0; i < 30; ++i) rest += " /leer";
  for (const std::string& fehlende : {std::string(), rest}) {
    const std::string schrift =
        "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 10 10] /FontMatrix [0.1 0 0 0.1 0 0] /FirstChar 97 /LastChar 99 "
        "/Widths [10 10 10] /Encoding << /Differences [97 /a /b /c" +
        fehlende + "] >> /CharProcs << /a 7 0 R /b 8 0 R /c 8 0 R /leer 9 0 R >> >>";
    const Bytes pdf = testPdf(
        {{"BT /F3 12 Tf 40 200 Td (abba) Tj ET", "/MediaBox [0 0 300 300] /Resources << /Font << /F3 6 0 R >> >>"}},
        {schrift, strom("10 0 0 0 8 8 d1 0 0 8 8 re f"), strom("10 0 0 0 8 8 d1 0 0 8 4 re f"), strom("0 0 d0")});
    for (const auto& [neu, schriften] : {std::pair<std::string, int>{"bacab", 1}, {"abxab", 2}}) {
      const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "abba", neu)});
      EXPECT_TRUE(e.hinweise.empty());
      EXPECT_NE(text(e.pdf).find(neu), std::string::npos) << text(e.pdf);
      const std::string liste = ausgabe("pdffonts {}", e.pdf);
      EXPECT_EQ(std::ranges::count(liste, '\n'), schriften + 2) << liste;
    }
  }
}

// Fonts can leave open what their letters are: PDFium tells control characters for them.
TEST(TexteAendern, SchriftOhneBedeutung) {
  const std::string schrift =
      "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 10 10] /FontMatrix [0.1 0 0 0.1 0 0] /FirstChar 1 /LastChar 4 "
      "/Widths [10 10 10 10] /Encoding << /Differences [1 /g1 /g2 /g3 /g4] >> /CharProcs << /g1 7 0 R /g2 8 0 R /g3 7 "
      "0 R /g4 8 0 R >> >>";
  const Bytes pdf = testPdf({{"BT /F3 12 Tf 40 200 Td (\001\003\004) Tj 60 0 Td (\003\001) Tj ET",
                              "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /F3 6 0 R >> >>"}},
                            {schrift, strom("10 0 0 0 8 8 d1 0 0 8 8 re f"), strom("10 0 0 0 8 8 d1 0 0 8 4 re f")});
  for (const TextZeile& z : zeilen(pdf)) {
    const InhaltErgebnis e = geaendert(pdf, {{.rechteck = z.rechteck, .alt = z.text, .neu = "Neu" + z.text.substr(1)}});
    EXPECT_TRUE(e.hinweise.empty());
    EXPECT_NE(text(e.pdf).find("Neu"), std::string::npos) << text(e.pdf);
    // The letters behind it are still there.
    const PdfRechteck anders = unterschiede(pdf, e.pdf);
    EXPECT_GT(anders.breite(), 20) << textForm(anders);
  }
}

TEST(TexteAendern, BleibtInSeinerEbene) {
  const auto datei = [](const char* aus) {
    return testPdf({{"/OC /E1 BDC BT /F1 12 Tf 40 200 Td (Versteckt) Tj ET EMC",
                     "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R >> /Properties << /E1 6 0 R >> >>"}},
                   {"<< /Type /OCG /Name (E) >>"},
                   std::string("/OCProperties << /OCGs [6 0 R] /D << /OFF [") + aus + "] >> >>");
  };
  const Bytes pdf = datei("6 0 R");
  const InhaltErgebnis e = geaendert(pdf, {zeile(datei(""), "Versteckt", "Скрыто")});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_TRUE(unterschiede(pdf, e.pdf).breite() <= 0) << "hidden text shows";
}

// The answers of a test stand on a hidden layer: they are in their gaps when they are shown again.
TEST(TexteAendern, VersteckteWorteBleibenInIhrerLuecke) {
  const auto datei = [](const char* aus) {
    return testPdf({{"BT /F1 12 Tf 40 200 Td (Die Stadt heisst __________ .) Tj ET /OC /E1 BDC BT /F1 12 Tf 130 202 Td "
                     "(Paris) Tj ET EMC /OC /E1 BDC BT /F1 12 Tf 40 100 Td (Unten) Tj ET EMC",
                     "/MediaBox [0 0 400 300] /Resources << /Font << /F1 3 0 R >> /Properties << /E1 6 0 R >> >>"}},
                   {"<< /Type /OCG /Name (E) >>"},
                   std::string("/OCProperties << /OCGs [6 0 R] /D << /OFF [") + aus + "] >> >>");
  };
  const auto ort = [](const Bytes& pdf, const std::string& wort) {
    const std::string alles = ausgabe("pdftotext -bbox {} -", pdf);
    const size_t x = alles.rfind("xMin=\"", alles.find(">" + wort + "<"));
    return x == alles.npos ? 0 : std::atof(alles.c_str() + x + 6);
  };
  const Bytes pdf = datei("6 0 R");
  const TextAenderung laenger = zeile(pdf, "Die Stadt heisst __________ .", "Die schoene Stadt heisst __________ .");
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {laenger}}}, .ebenen = {{"E", false}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_GT(ort(e.pdf, "__________") - ort(pdf, "__________"), 30);
  EXPECT_EQ(text(e.pdf).find("Paris"), std::string::npos) << "still hidden";
  const Bytes gezeigt = Bytes(ersetzt(e.pdf.text(), "/OFF", "/ON "));
  EXPECT_NEAR(ort(gezeigt, "Paris") - ort(gezeigt, "__________"), 130 - ort(pdf, "__________"), 0.5);
  EXPECT_NEAR(ort(gezeigt, "Unten"), 40, 0.5);
}

// Some programs begin the next cell with a blank of its own.
TEST(TexteAendern, LeereHinterDemZellrandStoertNicht) {
  const Bytes pdf =
      testPdf({{"0.5 w 30 190 270 25 re S 77.4 190 m 77.4 215 l S BT /F1 12 Tf 40 200 Td (Menge) Tj ET "
                "BT /F1 12 Tf 77.6 200 Td ( ) Tj ET BT /F1 12 Tf 90 200 Td (Preis) Tj ET",
                "/MediaBox [0 0 400 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Menge", "Mange ")});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(verbunden(woerter(text(e.pdf)), " "), "Mange Preis");
}

TEST(TexteAendern, WasserzeichenBleibtUndStoertNicht) {
  const Bytes pdf = testPdf(
      {{"BT /F1 12 Tf 40 200 Td (Der ) Tj /F2 12 Tf (wichtige) Tj /F1 12 Tf ( Absatz unter einem Wasserzeichen) Tj ET "
        "0.8 g BT /F1 60 Tf 0.7 0.7 -0.7 0.7 70 110 Tm (ENTWURF) Tj ET",
        "/MediaBox [0 0 300 300] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Courier-Bold /Encoding /WinAnsiEncoding >>"});
  const std::string alt = "Der wichtige Absatz unter einem Wasserzeichen";
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, alt, alt + "!")});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_LT(unterschiede(pdf, e.pdf).breite(), 8) << "more than the sign has changed";
}

// A list of products is changed each week for months: once the old words are back, all stands where it stood, and the
// page has not become longer and longer.
TEST(TexteAendern, WasWuchsKommtZurueck) {
  const std::vector<std::string> waren{"Tisch", "Stuhl",   "Bank",   "Regal", "Hocker", "Truhe",
                                       "Lampe", "Spiegel", "Kissen", "Decke", "Korb",   "Vase"};
  std::string seite;
  for (size_t i = 0; i < waren.size(); ++i)
    seite += "BT /F1 12 Tf " + std::to_string(40 + 110 * (i % 3)) + " " + std::to_string(260 - 20 * (i / 3)) + " Td (" +
             waren[i] + ") Tj ET ";
  const auto orte = [](const Bytes& pdf) {
    std::string alles = ausgabe("pdftotext -bbox {} -", pdf);
    alles.erase(0, alles.find("<word"));
    for (size_t i = alles.find('.'); i != alles.npos; i = alles.find('.', i + 1))
      alles.erase(i + 2, alles.find_first_not_of("0123456789", i + 1) - i - 2);  // a tenth of a point is the same place
    return alles;
  };
  const auto ersetzen = [](const Bytes& pdf, const std::string& alt, const std::string& neu) {
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    for (const TextObjektInfo& t : abwarten(textObjekteLesen(dokument->pages()[0])))
      if (t.bearbeitungsText() == alt) {
        const InhaltErgebnis e = geaendert(pdf, {{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = alt, .neu = neu}});
        EXPECT_TRUE(e.hinweise.empty()) << neu;
        return e.pdf;
      }
    ADD_FAILURE() << alt << " does not open";
    return pdf;
  };
  const std::string mehr = " aus Eiche mit Rollen und Griff";
  const Bytes anfang = testPdf({{seite, "/MediaBox [0 0 400 300]"}});
  Bytes pdf = anfang;
  size_t lang = 0;
  for (int woche = 0; woche < 8; ++woche) {
    for (const char* ware : {"Tisch", "Regal", "Truhe"}) pdf = ersetzen(pdf, ware, ware + mehr);
    EXPECT_NE(orte(pdf), orte(anfang));
    for (const char* ware : {"Regal", "Tisch", "Truhe"}) pdf = ersetzen(pdf, ware + mehr, ware);
    EXPECT_EQ(orte(pdf), orte(anfang)) << woche;
    const size_t jetzt = ausgabe("qpdf --qdf --object-streams=disable {} -", pdf).size();
    if (woche == 1) lang = jetzt;
    if (woche > 1) EXPECT_LT(double(jetzt), 1.5 * double(lang)) << woche;
  }
}

// A label without a value does not come up beside the last words of the row above.
TEST(TexteAendern, LeereZeilenBleibenUnterIhrerNachbarin) {
  std::string seite;
  double y = 260;
  for (const auto& [name, wert] : std::vector<std::pair<std::string, std::string>>{{"Name", "Anna Vogt"},
                                                                                   {"Anschrift", "Marktplatz in Bonn"},
                                                                                   {"Telefon", ""},
                                                                                   {"Beruf", "Wirtin im Hirschen"},
                                                                                   {"Firma", ""},
                                                                                   {"Konto", "bei der Sparkasse"}}) {
    seite += "BT /F1 11 Tf 40 " + std::to_string(y) + " Td (" + name + ") Tj ET ";
    if (!wert.empty()) seite += "BT /F1 11 Tf 130 " + std::to_string(y) + " Td (" + wert + ") Tj ET ";
    y -= 17;
  }
  Bytes pdf = testPdf({{seite, "/MediaBox [0 0 330 300]"}});
  const std::string mehr = " und im Sommer bei ihrer Schwester am See";
  for (const auto& [alt, neu] :
       std::vector<std::pair<std::string, std::string>>{{"Marktplatz in Bonn", "Marktplatz in Bonn" + mehr},
                                                        {"Wirtin im Hirschen", "Wirtin im Hirschen" + mehr},
                                                        {"Anna Vogt", ""},
                                                        {"Name", ""}}) {
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    const std::vector<TextObjektInfo> texte = abwarten(textObjekteLesen(dokument->pages()[0]));
    const auto t = std::ranges::find_if(texte, [&](const TextObjektInfo& i) { return i.bearbeitungsText() == alt; });
    ASSERT_NE(t, texte.end()) << alt;
    pdf = geaendert(pdf, {{.zeilen = t->absatz, .rechteck = t->rahmen, .alt = alt, .neu = neu}}).pdf;
  }
  const std::vector<TextZeile> danach = zeilen(pdf);
  for (const char* wort : {"Telefon", "Firma"})
    EXPECT_EQ(std::ranges::count_if(danach,
                                    [&](const TextZeile& z) {
                                      const auto hier = std::ranges::find_if(
                                          danach, [&](const TextZeile& k) { return k.text.starts_with(wort); });
                                      return std::fabs(z.rechteck.mitte().y - hier->rechteck.mitte().y) < 6;
                                    }),
              1)
        << wort;
}

// The rows of a letter's head stay rows, also when one of their names has two lines in another font.
TEST(TexteAendern, GeaenderteNamenBleibenNamen) {
  std::string seite = "BT /F2 16 Tf 57 780 Td (Protokoll) Tj ET BT /F2 11 Tf 57 729 Td (Raum:) Tj ET ";
  const auto text = [&](int x, int y, const std::string& t) {
    seite += "BT /F1 11 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
  };
  text(57, 756, "Datum:");
  text(142, 756, "Montag, 4. Januar 2027, 9:00 bis 10:15 Uhr");
  text(57, 741, "Ort und");
  text(142, 741, "Besprechungsraum 2");
  text(57, 715, "Anwesend:");
  text(142, 715, "Frau Siebert, Herr Okafor, Frau Winkelhausen, Herr Thiele, Herr Anton");
  text(142, 701, "\\(ab 9:30 Uhr\\), Frau Demirci");
  text(57, 687, "Leitung:");
  text(142, 687, "Frau Siebert");
  Bytes pdf = testPdf({{seite, "/MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R /F2 6 0 R >> >>"}},
                      {"<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman /Encoding /WinAnsiEncoding >>"});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  for (const TextObjektInfo& t : abwarten(textObjekteLesen(dokument->pages()[0])))
    if (t.bearbeitungsText() == "Besprechungsraum 2")
      pdf = geaendert(pdf, {{.zeilen = t.absatz,
                             .rechteck = t.rahmen,
                             .alt = "Besprechungsraum 2",
                             .neu = "Besprechungsraum 2 im Erdgeschoss neben der gro\u00dfen K\u00fcche, Zugang nur "
                                    "\u00fcber den Hof hinter dem Haus der Verwaltung"}})
                .pdf;
  const auto hoehe = [&](const std::string& anfang) {
    for (const TextZeile& z : zeilen(pdf))
      if (z.text.starts_with(anfang)) return z.rechteck.mitte().y;
    ADD_FAILURE() << anfang;
    return 0.0;
  };
  EXPECT_GT(hoehe("Besprechungsraum 2 im"), hoehe("Anwesend")) << "it was changed";
  EXPECT_NEAR(hoehe("Anwesend"), hoehe("Frau Siebert, Herr"), 3);
  EXPECT_GT(hoehe("(ab 9:30"), hoehe("Leitung") + 9);
}

// Spreadsheets have the cells of a row end at one height, or stand in its middle. A shorter text does so, too: above,
// it would seem to belong to the row before. The old words are back where they were.
TEST(TexteAendern, GekuerzteZelleBleibtInIhrerReihe) {
  const std::vector<std::pair<std::string, std::vector<std::string>>> reihen{
      {"Anna", {"Verband"}},
      {"Otto", {"Spange links, hat ", "seit Dienstag ", "wieder Schmerzen"}},
      {"Emil", {"Salbe"}},
      {"Rosa", {"bringt die neuen ", "Schuhe mit"}},
      {"Hugo", {"Bad"}}};
  for (const auto& [lage, inReihen] : {std::pair(1.0, false), {0.5, false}, {1.0, true}}) {  // so the file has them
    std::string einzeilige, andere;
    double oben = 270;
    int nummer = 0;
    const auto text = [](double x, double y, const std::string& t) {
      return "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + t + ") Tj ET ";
    };
    for (const auto& [name, anlass] : reihen) {
      const double hoch = 11.5 * double(anlass.size() - 1), hier = oben - lage * hoch;
      einzeilige += text(40, hier, std::to_string(++nummer)) + text(70, hier, name) + text(240, hier, "Uhr");
      for (size_t i = 0; i < anlass.size(); ++i)
        (anlass.size() > 1 && !inReihen ? andere : einzeilige) +=
            text(130, oben - 11.5 * double(i), inReihen ? getrimmt(anlass[i]) : anlass[i]);
      oben -= hoch + 13;
    }
    Bytes pdf = testPdf({{einzeilige + andere, "/MediaBox [0 0 320 300]"}});
    const auto hoehe = [&](const std::string& anfang) {
      for (const TextZeile& z : zeilen(pdf))
        if (z.text.starts_with(anfang)) return z.rechteck.unten;
      ADD_FAILURE() << anfang << " is not on the page";
      return 0.0;
    };
    const auto ersetzen = [&](const std::string& alt, const std::string& neu) {
      const auto dokument = abwarten(PdfDocument::openData(pdf));
      for (const TextObjektInfo& t : abwarten(textObjekteLesen(dokument->pages()[0])))
        if (t.bearbeitungsText() == alt) {
          InhaltErgebnis e = geaendert(pdf, {{.zeilen = t.absatz, .rechteck = t.rahmen, .alt = alt, .neu = neu}});
          pdf = std::move(e.pdf);
          return e.hinweise.empty();
        }
      ADD_FAILURE() << alt << " does not open";
      return false;
    };
    const std::string lang = "Spange links, hat seit Dienstag wieder Schmerzen";
    const double vorher = hoehe("Spange"), emil = hoehe("Emil");
    ersetzen(lang, "Kontrolle");
    ersetzen("bringt die neuen Schuhe mit", "Schuhe");
    EXPECT_EQ(zeilen(pdf).size(), 4 * reihen.size());
    for (const char* wort : {"Otto", "Rosa"})
      EXPECT_EQ(std::ranges::count_if(
                    zeilen(pdf), [&](const TextZeile& z) { return std::fabs(z.rechteck.unten - hoehe(wort)) < 3; }),
                4)
          << wort << " " << lage;
    ersetzen("Kontrolle", lang);
    EXPECT_NEAR(hoehe("Spange"), vorher, 0.1);
    EXPECT_NEAR(hoehe("Emil"), emil, 0.1);
    if (lage < 1 || inReihen) continue;
    ersetzen("Salbe", "Salbe und neue Binden vom Lager in Wolfsburg");  // its row ends with it, too
    EXPECT_LT(hoehe("Emil"), hoehe("Salbe") - 10);
    EXPECT_EQ(std::ranges::count_if(
                  zeilen(pdf), [&](const TextZeile& z) { return std::fabs(z.rechteck.unten - hoehe("Emil")) < 3; }),
              4);
    ersetzen("Salbe und neue Binden vom Lager in Wolfsburg", "Salbe");
    EXPECT_NEAR(hoehe("Emil"), emil, 0.1);
    for (const int frei : {0, 4, 12}) {  // below the last row: there "Salbe" has less room than the name
      pdf = testPdf({{einzeilige + andere, "/MediaBox [0 " + std::to_string(oben - 3 - frei) + " 320 300]"}});
      if (ersetzen("Emil", "Emil Sommerfeld")) EXPECT_GT(hoehe("Salbe"), hoehe("bringt") + 6) << frei;
    }
  }
}

// Some programs set a wide letter spacing and take it back behind each glyph; others leave texts for readers alone.
TEST(TexteAendern, NeueBuchstabenStehenWieDieAlten) {
  const Bytes pdf =
      testPdf({{"BT /F1 10 Tf 11 Tc 40 200 Td [(E)1100(x)1100(a)1100(m)1100(p)1100(l)1100(e)1100(s)] TJ ET "
                "BT /F1 10 Tf 0 Tc 40 150 Td (Paare von ) Tj /Span << /ActualText (protect <) >> BDC (= ) "
                "Tj EMC (Worten) Tj ET",
                "/MediaBox [0 0 300 300]"}});
  std::string alt;
  for (const TextZeile& z : zeilen(pdf))
    if (z.text.find("Worten") != std::string::npos) alt = getrimmt(z.text);
  ASSERT_NE(alt.find("protect"), std::string::npos) << alt;
  const double vorher = zeilen(pdf)[0].rechteck.rechts;
  const InhaltErgebnis e =
      geaendert(pdf, {zeile(pdf, "Examples", "Exampels"), zeile(pdf, alt, ersetzt(alt, "Paare", "Apare"))});
  EXPECT_NEAR(zeilen(e.pdf)[0].rechteck.rechts, vorher, 0.5);
  EXPECT_EQ(ausgabe("pdftotext {} -", e.pdf).find("protect <protect"), std::string::npos);
  EXPECT_NE(ausgabe("pdftotext {} -", e.pdf).find("protect"), std::string::npos);
  const Bytes ohne = geaendert(pdf, {zeile(pdf, "Examples", "Exampels")}).pdf;
  EXPECT_TRUE(unterschiede(ohne, e.pdf).breite() <= 0) << "the line stayed whole";
}

// Marked content can give a text of its own for copying: it would still say the old one.
TEST(TexteAendern, AuchBeimKopierenSteht) {
  const Bytes pdf = testPdf({{"/Span << /ActualText (Alter Text) >> BDC BT /F1 12 Tf 40 200 Td (Alter Text) Tj ET EMC",
                              "/MediaBox [0 0 300 300]"}});
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "Alter Text", "Neuer Text")});
  EXPECT_NE(text(e.pdf).find("Neuer Text"), std::string::npos) << text(e.pdf);
}

// Screen readers go by the marks around the lines: new words among replaced ones stand in the mark of their neighbours.
TEST(TexteAendern, NeueWorteWerdenInIhrerFolgeGehoert) {
  const Bytes pdf =
      testPdf({{"/P <</MCID 0>> BDC BT /F1 12 Tf 20 200 Td (Das Archiv verwahrt Akten und macht) Tj ET EMC "
                "/P <</MCID 1>> BDC BT /F1 12 Tf 20 186 Td (sie allen Menschen zum Lesen frei) Tj ET EMC",
                "/MediaBox [0 0 240 300]"}});
  for (size_t n = 1; n < 12; ++n) {
    const std::string neu =
        "Der Rat und " + std::string(n, 'x') + " folgende Satzung wegen der Akten von einst beschloss";
    const InhaltErgebnis e = geaendert(pdf, {{.zeilen = zeilen(pdf), .neu = neu}});
    EXPECT_EQ(verbunden(woerter(ausgabe("pdftotext -raw {} -", e.pdf)), " "), neu);
  }
}

TEST(TexteAendern, VonRechtsNachLinks) {
  const Bytes leer = testPdf({{"BT /F1 12 Tf 40 200 Td (x) Tj ET", "/MediaBox [0 0 300 300]"}});
  const SeitenText hebraeisch{.position = {40, 150}, .text = "שלום עולם טוב"};
  const Bytes pdf = abwarten(seitenInhaltSchreiben(leer, {.seitenTexte = {{0, {hebraeisch}}}})).pdf;
  const InhaltErgebnis e = geaendert(pdf, {zeile(pdf, "שלום עולם טוב", "שלום עולם גדול טוב")});
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_NE(ausgabe("pdftotext {} -", e.pdf).find("שלום עולם גדול טוב"), std::string::npos) << text(e.pdf);
  // Numbers follow each other from the right, too; Poppler tells them as they stand.
  const InhaltErgebnis zahlen = geaendert(pdf, {zeile(pdf, "שלום עולם טוב", "שלום 15 2025 טוב")});
  EXPECT_NE(text(zahlen.pdf).find("2025 15"), std::string::npos) << text(zahlen.pdf);
}

TEST(TexteAendern, GedrehterAbsatz) {
  const Bytes pdf = testPdf({{"0 1 -1 0 300 0 cm " + ABSATZ, "/MediaBox [0 0 300 300]"}});
  TextAenderung a{.zeilen = std::vector<TextZeile>{}};
  for (const TextZeile& z : zeilen(pdf))
    if (z.text != "Darunter") a.zeilen->push_back(z);
  std::ranges::sort(*a.zeilen, {}, [](const TextZeile& z) { return z.rechteck.links; });
  a.neu = "Ein neuer Text, der wieder umbrochen wird und sich dreht wie der alte";
  a.farbe = 0xFFFF0000;
  const InhaltErgebnis e = geaendert(pdf, {a});
  EXPECT_TRUE(e.hinweise.empty());
  const std::string neu = text(e.pdf);
  EXPECT_NE(neu.find("Ein neuer Text, der wieder"), std::string::npos) << neu;
  EXPECT_EQ(neu.find("Absatzes"), std::string::npos);
  const PdfRechteck anders = unterschiede(pdf, e.pdf);
  EXPECT_GT(anders.hoehe(), anders.breite()) << textForm(anders);
}

}  // namespace
}  // namespace ostrel
