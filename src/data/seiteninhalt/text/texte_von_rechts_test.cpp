#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "grund/datei.h"
#include "grund/leserichtung.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::vector<TextZeile> zeilen(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return abwarten(textZeilenLesen(dokument->pages().back()));
}

// Its font numbers the letters as they come: the code of "4" draws another one. Lam with alef is a single glyph.
TEST(TexteVonRechts, ArabischerAbsatz) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/arabisch.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages().back(), zeilen(pdf)[1].rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  EXPECT_EQ(info->absatz->size(), 3U);
  const std::string alt = info->bearbeitungsText();
  EXPECT_NE(alt.find("كل شهر ميلادي دون تأخير."), std::string::npos) << alt;
  const TextAenderung a{.ausrichtung = TextAusrichtung::rechts,
                        .zeilen = info->absatz,
                        .rechteck = info->rahmen,
                        .alt = alt,
                        .neu = ersetzt(alt, "15", "4711")};
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{1, {a}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  std::string neu;
  for (const TextZeile& z : zeilen(e.pdf)) neu += getrimmt(z.text) + " ";
  EXPECT_NE(neu.find("رقم 4711 لمدة"), std::string::npos) << neu;
}

// Opening hours read the same wherever their line begins.
TEST(TexteVonRechts, ZeitenAmZeilenanfang) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/arabisch.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages().back(), zeilen(pdf)[1].rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  std::string davor;
  double vorher = 0;
  bool amAnfang = false;  // of a line
  for (int i = 0; i < 30; ++i, davor += "من ") {
    const TextAenderung a{.ausrichtung = TextAusrichtung::rechts,
                          .zeilen = info->absatz,
                          .rechteck = info->rahmen,
                          .alt = info->bearbeitungsText(),
                          .neu = ersetzt(info->bearbeitungsText(), "15", davor + "08:00-20:00")};
    const std::string worte =
        ausgabe("pdftotext -bbox {} -", abwarten(seitenInhaltSchreiben(pdf, {.texte = {{1, {a}}}})).pdf);
    const size_t zeiten = worte.find(">20:00-08:00");  // from left to right
    ASSERT_NE(zeiten, worte.npos) << i;
    const double links = std::stod(worte.substr(worte.rfind("xMin=\"", zeiten) + 6));
    amAnfang = amAnfang || (i > 0 && links > vorher);
    vorher = links;
  }
  EXPECT_TRUE(amAnfang);
}

// The lines of an address, a date and a greeting became one text, and were drawn together when one of them changed.
TEST(TexteVonRechts, ZeilenEinesBriefesBleibenFuerSich) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/anschreiben_hebraeisch.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  std::vector<size_t> absaetze;
  for (const TextZeile& z : zeilen(pdf)) {
    const auto info = abwarten(textObjektBei(dokument->pages().back(), z.rechteck.mitte()));
    absaetze.push_back(info && info->absatz ? info->absatz->size() : 1);
  }
  EXPECT_EQ(absaetze, (std::vector<size_t>{1, 1, 1, 1, 1, 2, 2, 1, 1, 1, 1}));
}

// Vowel points stay beside their letters, where other programs look for them.
TEST(TexteVonRechts, PunkteBleibenBeiIhrenBuchstaben) {
  const Bytes leer = testPdf({{"", "/MediaBox [0 0 500 300]"}});
  const SeitenText text{.position = {40, 150}, .text = "שָׁלוֹם יִשְׂרָאֵל"};
  const Bytes pdf = abwarten(seitenInhaltSchreiben(leer, {.seitenTexte = {{0, {text}}}})).pdf;
  const auto gelesen = [](const Bytes& datei) {
    const auto dokument = abwarten(PdfDocument::openData(datei));
    return getrimmt(zuUtf8(abwarten(dokument->pages()[0]->loadText())->fullText));
  };
  const TextZeile z = zeilen(pdf).at(0);
  const TextAenderung a{.rechteck = z.rechteck, .alt = z.text, .neu = getrimmt(z.text) + " 1923"};
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(gelesen(e.pdf), gelesen(pdf) + " 1923");
}

// PDFium tells neighbouring words against the direction of their line in the wrong order.
TEST(TexteVonRechts, BeideRichtungenInEinerZeile) {
  const Bytes leer = testPdf({{"", "/MediaBox [0 0 500 300]"}});
  for (const std::string alt : {"Herr דוד כהן und Frau רחל לוי wohnen hier", "Frau Levi (רחל לוי), seit 1912 hier",
                                "החוזה עם Muster GmbH נחתם בשנת 2026 בעיר היום",
                                "סבא Abraham Cohen נולד בעיר Warschau והיגר עם Schulz-Meier"}) {
    const SeitenText text{.position = {40, 150}, .text = alt};
    const Bytes pdf = abwarten(seitenInhaltSchreiben(leer, {.seitenTexte = {{0, {text}}}})).pdf;
    const TextZeile z = zeilen(pdf).at(0);
    EXPECT_EQ(getrimmt(z.text), alt);
    const std::string neu = ersetzt(ersetzt(ersetzt(z.text, "Frau", "Dame"), "2026", "2027"), "Abraham", "Abram");
    const InhaltErgebnis e =
        abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
    EXPECT_TRUE(e.hinweise.empty());
    EXPECT_EQ(getrimmt(zeilen(e.pdf).at(0).text), getrimmt(neu));
  }
}

// In a table's row with Hebrew words PDFium turns round what has no letters.
TEST(TexteVonRechts, BetraegeFuerSichBehaltenIhreLeerzeichen) {
  const Bytes betrag = testPdf({{"BT /F1 12 Tf 60 100 Td (3,50) Tj ET BT /F1 12 Tf 50 100 Td ($ ) Tj ET", ""}});
  const SeitenText ware{.position = {200, 110}, .text = "מחיר של תפוח"};
  const Bytes pdf = abwarten(seitenInhaltSchreiben(betrag, {.seitenTexte = {{0, {ware}}}})).pdf;
  EXPECT_EQ(getrimmt(zeilen(pdf).back().text), "$ 3,50");
}

// PDFium ends a cell with the blank before the next one: what was added there stood two blanks away.
TEST(TexteVonRechts, ZellenEndenMitIhremWort) {
  const SeitenText gebet{.position = {200, 110}, .text = "מנחה וקבלת שבת"},
      zeit{.position = {60, 110}, .text = "16:15"};
  const Bytes leer = testPdf({{"", ""}});
  const Bytes pdf = abwarten(seitenInhaltSchreiben(leer, {.seitenTexte = {{0, {zeit, gebet}}}})).pdf;
  std::vector<std::string> texte;
  for (const TextZeile& z : zeilen(pdf)) texte.push_back(z.text);
  EXPECT_NE(std::ranges::find(texte, gebet.text), texte.end()) << verbunden(texte, "|");
}

// A bracket that closes what none has opened was not painted, and quotation marks were read as their counterparts.
TEST(TexteVonRechts, ZeichenOhneGegenstueck) {
  for (const char* zeichen : {"‘", "’", "“", "”", "„", "«", "»", ")", "[", "]", "{", "}", "≤", "/", "״"}) {
    const SeitenText text{.position = {40, 150}, .text = std::string("אב") + zeichen + " גד"};
    const Bytes pdf = abwarten(seitenInhaltSchreiben(testPdf({{"", ""}}), {.seitenTexte = {{0, {text}}}})).pdf;
    EXPECT_EQ(getrimmt(zeilen(pdf).at(0).text), text.text);
  }
}

// Some files write each sign between the two directions by itself.
TEST(TexteVonRechts, SatzzeichenBleibenAnIhremWort) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/hebraeisch.pdf");
  const TextZeile z = zeilen(pdf).at(0);
  EXPECT_EQ(getrimmt(z.text), "סבתא כתבה בשנת 1912: \"שלום\". האח שלה, Abram Cohen, נשאר (רחוב 14).");
  const std::string neu = ersetzt(z.text, "Cohen", "Levi");
  const InhaltErgebnis e =
      abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(getrimmt(zeilen(e.pdf).at(0).text), getrimmt(neu));
}

// Brackets around a foreign word are texts of their own, and called by each other's names.
TEST(TexteVonRechts, KlammernUmFremdeWorte) {
  EXPECT_EQ(zeilen(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/klammern_hebraeisch.pdf")).at(1).text,
            "אמא (שרה כהן) גרה ב-Berlin (Mitte) עם 3 ילדים.");
}

// The files' fonts call "(" what is painted as ")" in their Hebrew text. In the second one that font has no Hebrew
// letters.
TEST(TexteVonRechts, KlammernInDeutschemTextDaneben) {
  for (const std::string datei : {"klammern_gemischt", "klammern_vertauscht"}) {
    const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/" + datei + ".pdf");
    const TextZeile z = zeilen(pdf).at(1);
    for (const std::string klammer : {"(", ")"}) {
      const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(
          pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = klammer + " Mitte"}}}}}));
      EXPECT_TRUE(e.hinweise.empty());
      constexpr int SCHARF = 4;
      const Bild b = gemalt(e.pdf, "-r 288").at(0);
      std::vector<int> links;  // where the ink of each of its rows begins
      const PdfRechteck r = zeilen(e.pdf).at(1).rechteck;
      for (int y = b.hoehe - int(r.oben * SCHARF); y < b.hoehe - int(r.unten * SCHARF); ++y)
        for (int x = int((r.links - 1) * SCHARF); x < int((r.links + 5) * SCHARF); ++x)
          if (b.pixel(x, y)[0] < 128) {
            links.push_back(x);
            break;
          }
      ASSERT_GT(links.size(), 20U);
      EXPECT_EQ(links[links.size() / 2] < links.front(), klammer == "(") << datei << " " << klammer;
    }
  }
}

// Of glyphs that the file tells by their letters PDFium knows no width: there were blanks behind them.
TEST(TexteVonRechts, LigaturenTeilenKeinWort) {
  std::string alles;
  for (const TextZeile& z : zeilen(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/ligaturen_gtk.pdf"))) alles += z.text;
  for (const char* wort : {"Aschrafieh", "الإفادة", "الأشرفية"}) EXPECT_NE(alles.find(wort), std::string::npos) << wort;
}

// Strokes that justify a line have no names in the file: they stood as boxes in the words.
TEST(TexteVonRechts, DehnstricheGehoerenZumWort) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/dehnstriche.pdf");
  const TextZeile z = zeilen(pdf).at(0);
  ASSERT_NE(z.text.find("السـيدة فاطمـة بنت"), std::string::npos) << z.text;
  const std::string neu = ersetzt(z.text, "فاطمـة", "مريم");
  const InhaltErgebnis e =
      abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(getrimmt(zeilen(e.pdf).at(0).text), getrimmt(neu));
}

// Behind the 31 first glyphs of a font their code is that of a digit: "7" stood in the words, which no search found.
TEST(TexteVonRechts, DehnstricheSindKeineZiffern) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/dehnstriche_brief.pdf");
  const std::string soll = "يوم الثلاثاء 01.09.2026 في الساعة الثامنة والنصف صباحا في الصف الأول";
  std::string alles;
  for (const TextZeile& z : zeilen(pdf)) alles += z.text;
  EXPECT_NE(ersetzt(alles, "ـ", "").find(soll), std::string::npos) << alles;
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const std::string gelesen = zuUtf8(abwarten(dokument->pages()[0]->loadText())->fullText);
  EXPECT_NE(ersetzt(gelesen, "ـ", "").find(soll), std::string::npos) << gelesen;
}

// Text processors tell the single glyph of lam and alef from left to right: no search found these names.
TEST(TexteVonRechts, NamenMitLamUndAlef) {
  const auto dokument =
      abwarten(PdfDocument::openData(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/arabische_namen.pdf")));
  EXPECT_EQ(verbunden(woerter(zuUtf8(abwarten(dokument->pages()[0]->loadText())->fullText)), " "),
            "صلاح الدين، علاء عبد الله، لالا خلود علا محمد، إسلام الآغا، لؤي الأشقر");
}

// A certificate that is translated line by line: the name between the new words does not turn them round.
TEST(TexteVonRechts, EinAndererTextLiestSichWieErSelbst) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/klammern_vertauscht.pdf");
  const TextZeile z = zeilen(pdf).at(1);
  const std::string neu = "שם החתן בגרמנית: Josef Levi, בן 28";
  const InhaltErgebnis e =
      abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
  EXPECT_EQ(getrimmt(zeilen(e.pdf).at(1).text), neu);
  EXPECT_TRUE(linkslaeufigDanach(U"Name: Josef Levi, 28", zuUtf32(neu)));
  EXPECT_FALSE(linkslaeufigDanach(U"Name: Josef", U"Name: יוסף לוי בן אברהם"));
  EXPECT_FALSE(linkslaeufigDanach(U"Al-Masri", U"Аль-Масри (ورد: المصري)"));
  EXPECT_TRUE(linkslaeufigDanach(U"שלום Anna, אני גר ב Berlin", U"Anna, אני גר ב Berlin"));
}

// A clause that is translated begins its lines at the right.
TEST(TexteVonRechts, UebersetzterAbsatz) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/blocksatz.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const std::vector<TextZeile> alte = zeilen(pdf);
  const auto erste = std::ranges::find_if(alte, [](const TextZeile& z) { return z.text.starts_with("Wir treten in"); });
  ASSERT_NE(erste, alte.end());
  const auto info = abwarten(textObjektBei(dokument->pages().back(), erste->rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  const std::string satz = "אורחים רשאים להישאר עד שלושה לילות בחודש בבית הזה ";
  const TextAenderung a{.ausrichtung = TextAusrichtung::block,
                        .zeilen = info->absatz,
                        .rechteck = info->rahmen,
                        .alt = info->bearbeitungsText(),
                        .neu = satz + satz + "שלום."};
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
  for (const TextZeile& z : zeilen(e.pdf))
    if (z.text.find("שלום") != z.text.npos) EXPECT_NEAR(z.rechteck.rechts, info->rahmen.rechts, 2) << z.text;
  EXPECT_TRUE(std::ranges::any_of(zeilen(e.pdf), [](const auto& z) { return z.text.find("שלום") != z.text.npos; }));
}

// Under the code of "N" the file's font has a lam with its alef, and no "N" at all.
TEST(TexteVonRechts, KeineLigaturStattEinesBuchstabens) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/zwei_schriften.pdf");
  for (const TextZeile& z : zeilen(pdf)) {
    if (!z.text.starts_with("Einladung")) continue;
    const std::string neu = ersetzt(z.text, "Samstag", "Nil");
    const InhaltErgebnis e =
        abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
    std::string alles;
    for (const TextZeile& jetzt : zeilen(e.pdf)) alles += jetzt.text + "|";
    EXPECT_NE(alles.find("Einladung am Nil um 16:15 Uhr."), std::string::npos) << alles;
    return;
  }
  FAIL() << "the line is there";
}

// A letter out of a text processor: amounts, brackets and signs keep their order when another word changes.
TEST(TexteVonRechts, BetraegeUndSatzzeichen) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/brief_hebraeisch.pdf");
  EXPECT_NE(zeilen(pdf).at(0).text.find("מברלין (Berlin) כדי לספר"), std::string::npos) << zeilen(pdf).at(0).text;
  const TextZeile z = zeilen(pdf).at(3);
  EXPECT_EQ(z.text, "המחיר של התמונות הוא 1,250.50 ש\"ח (כ-310 €), וההנחה 10%. נא לשלם עד 24.12.2026.");
  const std::string neu = ersetzt(z.text, "1,250.50", "1,300.00");
  const InhaltErgebnis e =
      abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(zeilen(e.pdf).at(3).text, neu);
}

// All letters of the new name are in the file's font, and GTK writes them as they are read: they were set like Latin
// ones, over each other.
TEST(TexteVonRechts, NameInKlammern) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/namen_gtk.pdf");
  const TextZeile z = zeilen(pdf).at(1);
  EXPECT_EQ(z.text, "Maryam (سمير), Schule am Park");
  const std::string neu = ersetzt(z.text, "سمير", "محمد");
  const InhaltErgebnis e =
      abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {{.rechteck = z.rechteck, .alt = z.text, .neu = neu}}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_EQ(getrimmt(zeilen(e.pdf).at(1).text), neu);
}

// A line ends within "Berlin-Mitte": the hyphen was read before the Latin words, and moved when one of them changed.
TEST(TexteVonRechts, StrichAmZeilenende) {
  const Bytes pdf = dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/strich_am_zeilenende.pdf");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto info = abwarten(textObjektBei(dokument->pages()[0], zeilen(pdf)[0].rechteck.mitte()));
  ASSERT_TRUE(info && info->absatz);
  const std::string alt = info->bearbeitungsText();
  EXPECT_NE(alt.find("(Standesamt Berlin-Mitte)"), std::string::npos) << alt;
  const TextAenderung a{.ausrichtung = TextAusrichtung::rechts,
                        .zeilen = info->absatz,
                        .rechteck = info->rahmen,
                        .alt = alt,
                        .neu = ersetzt(alt, "Berlin", "Essen")};
  const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, {a}}}}));
  EXPECT_TRUE(e.hinweise.empty());
  EXPECT_TRUE(getrimmt(zeilen(e.pdf).at(0).text).ends_with("(Standesamt Essen-")) << zeilen(e.pdf).at(0).text;
}

// Numbers, signs and words of both directions, as two programs write them: read as they were typed, and when a word
// changes, all others stay where they are.
TEST(TexteVonRechts, ZweiRichtungen) {
  const std::string ordner = OSTREL_QUELLEN "/tests/dateien/text/zwei_richtungen";
  const std::vector<std::string> soll = geteilt(getrimmt(dateiLesen(ordner + ".txt").text()), "\n");
  for (const std::string programm : {"_writer", "_gtk"}) {
    const Bytes pdf = dateiLesen(ordner + programm + ".pdf");
    const std::vector<TextZeile> da = zeilen(pdf);
    ASSERT_EQ(da.size(), soll.size());
    for (const bool letztes : {true, false}) {
      SCOPED_TRACE(programm + (letztes ? " last" : " first"));
      std::vector<std::string> neue;
      std::vector<TextAenderung> alle;
      for (size_t i = 0; i < da.size(); ++i) {
        std::string alt = getrimmt(da[i].text), neu = alt;
        EXPECT_EQ(alt, soll[i]);
        const size_t leer = letztes ? neu.rfind(' ') : neu.find(' ');
        neu = letztes ? neu.substr(0, leer + 1) + (neu.ends_with("Ende") ? "Rat" : "גג")
                      : (neu.ends_with("Ende") ? "Rat" : "גג") + neu.substr(leer);
        alle.push_back({.rechteck = da[i].rechteck, .alt = da[i].text, .neu = neu});
        neue.push_back(neu);
      }
      const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, {.texte = {{0, alle}}}));
      EXPECT_TRUE(e.hinweise.empty());
      const std::vector<TextZeile> danach = zeilen(e.pdf);
      ASSERT_EQ(danach.size(), neue.size());
      for (size_t i = 0; i < neue.size(); ++i) EXPECT_EQ(getrimmt(danach[i].text), neue[i]);
      if (!letztes) continue;
      if (programm == "_writer") {  // of the other one Poppler reads single letters apart
        const auto woanders = [](const Bytes& datei) {
          std::string text = ausgabe("pdftotext -layout {} -", datei);
          for (const char* wort : {"סוף", "ختم", "גג", "Ende", "Rat"}) text = ersetzt(text, wort, "");
          return verbunden(woerter(text), " ");
        };
        EXPECT_EQ(woanders(e.pdf), woanders(pdf));
      }
      constexpr double WORT = 32;
      const Bild vorher = gemalt(pdf, "-r 72").at(0), jetzt = gemalt(e.pdf, "-r 72").at(0);
      for (size_t i = 0; i < da.size(); ++i) {
        const PdfRechteck r = da[i].rechteck;
        const bool vonLinks = soll[i].ends_with("Ende");
        int anders = 0;
        for (int y = vorher.hoehe - int(r.oben); y < vorher.hoehe - int(r.unten); ++y)
          for (int x = int(r.links + (vonLinks ? 0 : WORT)); x < int(r.rechts - (vonLinks ? WORT : 0)); ++x)
            anders += std::abs(int(vorher.pixel(x, y)[0]) - int(jetzt.pixel(x, y)[0])) > 64;
        EXPECT_EQ(anders, 0) << soll[i];
      }
    }
  }
}

}  // namespace
}  // namespace ostrel
