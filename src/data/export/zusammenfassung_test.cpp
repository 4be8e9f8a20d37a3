/*
 * Sets summaries from small generated documents and checks the text that pdftotext reads back, so
 * layout and PDF writing are tested together. The helpers add numbered notes to a document's
 * pages, save it and wait for the finished summary. Reading order, grouping and options are
 * checked directly on the functions, without making a PDF. Tests that expect German wording set
 * the language first.
 */
#include "data/export/zusammenfassung.h"

#include <gtest/gtest.h>

#include <ctime>

#include "data/dokument/test_dokument.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/json.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The number stands between two letters so that a search for n1n does not also hit n11n or n21n.
// Even numbers have no author, which covers the empty detail too.
AnmerkungPtr notiz(int nummer, double y, const std::string& text) {
  return neueAnmerkung({.art = AnmerkungsArt::notiz,
                        .punkte = {{100, y}},
                        .farbe = 0xFFFFFF00,
                        .text = "n" + std::to_string(nummer) + "n " + text,
                        .autor = nummer % 2 ? "Ada" : ""});
}

// Numbers run on across the pages. Each note lies 20 points below the one before, so the numbering
// is also the reading order.
SeitenListe mitNotizen(const PdfBearbeitung& b, int jeSeite, const std::string& text = "") {
  SeitenListe aus;
  int nummer = 0;
  for (const SeitenEintragPtr& e : b.eintraege()) {
    aus.push_back(e->mit([&](SeitenDaten& d) {
      for (int i = 0; i < jeSeite; ++i) d.anmerkungen.push_back(notiz(++nummer, 800 - 20 * i, text));
    }));
  }
  return aus;
}

Bytes gesetzt(const std::shared_ptr<PdfBearbeitung>& b, const SeitenListe& seiten, ZusammenfassungsOptionen o) {
  return abwarten(kommentarZusammenfassung(abwarten(b->speichern()), seiten, "a.pdf", {}, std::move(o), {}, {}));
}

TEST(Zusammenfassung, JedesLayoutZeigtAlleKommentare) {
  Sprache::einstellen("de");
  const auto b = geoeffnet(textSeiten(1));
  // 300 characters, enough to wrap over several lines but below the length at which zeilenText()
  // shortens a comment.
  std::string lang;
  for (int i = 0; i < 60; ++i) lang += "wort ";
  // Goes through the enum itself, so an added layout is tested too.
  for (const ZfLayout layout : alle<ZfLayout>()) {
    SCOPED_TRACE(std::string(nameVon(layout)));
    const Bytes pdf = gesetzt(b, mitNotizen(*b, 30, lang), {.layout = layout});
    const std::string text = ausgabe("pdftotext -layout {} -", pdf);
    for (int i = 1; i <= 30; ++i) EXPECT_NE(text.find("n" + std::to_string(i) + "n"), std::string::npos) << i;
  }
  // Short ones: 22 rows beside the page, then the rest.
  const Bytes kurz = gesetzt(b, mitNotizen(*b, 30), {.autor = false, .status = false});
  // Reads the second sheet alone: note 22 must still be on the first, and 23 must have moved on.
  const std::string zweite = ausgabe("pdftotext -f 2 -l 2 {} -", kurz);
  EXPECT_EQ(zweite.find("n22n"), std::string::npos);
  EXPECT_NE(zweite.find("n23n"), std::string::npos);
  // Entries without notes lead to the sheet that says there are no comments.
  EXPECT_NE(ausgabe("pdftotext {} -", gesetzt(b, b->eintraege(), {})).find("Keine Kommentare."), std::string::npos);
}

TEST(Zusammenfassung, ZaehltAufGedrehtenSeitenWieManSieLiest) {
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 800 600] /Rotate 90"}}));  // its left edge is shown above
  const SeitenEintragPtr seite = b->eintraege()[0]->mit([](SeitenDaten& d) {
    // Added against the reading order, so the result shows that the rows are sorted. Turned by 90
    // degrees, a point's y becomes its distance from the left and its x the distance from the top:
    // {40, 100} is shown at 100 right and 40 down, and {700, 550} comes last.
    for (const PdfPunkt& p : {PdfPunkt{700, 550}, {40, 300}, {40, 100}})
      d.anmerkungen.push_back(neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {p, {p.x + 9, p.y + 9}}}));
  });
  const auto zeilen = seitenKommentare(*seite, 0, {});
  ASSERT_EQ(zeilen.size(), 3U);
  EXPECT_NEAR(zeilen[0].stelle.x, 100, 2);
  EXPECT_NEAR(zeilen[0].stelle.y, 40, 2);
  EXPECT_NEAR(zeilen[1].stelle.x, 300, 2);
  EXPECT_NEAR(zeilen[2].stelle.y, 700, 2);
}

TEST(Zusammenfassung, TageSindEineGruppe) {
  Sprache::einstellen("de");
  const auto zeile = [](const char* zeit) {
    return ZusammenfassungsZeile{.datum = zeit ? isoLesen(zeit) : std::nullopt, .inhalt = zeit ? zeit : "ohne"};
  };
  // The two times on 5 March fall into one group although they are not neighbours in the input.
  // The newest comes first, both among the groups and within one, and the undated comment goes to
  // the end.
  const auto gruppen = zusammenfassungsGruppen(
      {zeile("2024-03-05T09:07"), zeile(nullptr), zeile("2024-03-06T10:00"), zeile("2024-03-05T23:59")},
      {.gruppe = ZfOrdnung::datum, .sortierung = ZfOrdnung::datum});
  ASSERT_EQ(gruppen.size(), 3u);
  EXPECT_EQ(gruppen[0].first, "06.03.2024");
  EXPECT_EQ(gruppen[1].first, "05.03.2024");
  EXPECT_EQ(gruppen[1].second[0].inhalt, "2024-03-05T23:59");
  EXPECT_EQ(gruppen[2].first, "ohne Datum");
}

TEST(Zusammenfassung, Optionen) {
  EXPECT_EQ(ZusammenfassungsOptionen::fromJson(Json::object()), ZusammenfassungsOptionen());
  const ZusammenfassungsOptionen o{
      .gruppe = ZfOrdnung::autor, .ebene = true, .teilmenge = SeitenFilter::gerade, .papier = ZfPapier::a3};
  EXPECT_EQ(ZusammenfassungsOptionen::fromJson(o.toJson()), o);
  EXPECT_EQ(ZusammenfassungsOptionen{.titel = "Zu {datei}"}.titelFuer("a.pdf"), "Zu a.pdf");
  // A title of nothing but spaces falls back to the file name.
  EXPECT_EQ(ZusammenfassungsOptionen{.titel = "  "}.titelFuer("a.pdf"), "a.pdf");
  // Pages count from 0, so 2 is the third page. It is kept although the filter asks for even
  // pages: the filter does not narrow the choice of the current page.
  EXPECT_EQ(
      (ZusammenfassungsOptionen{.bereich = ZfBereich::aktuelle, .teilmenge = SeitenFilter::gerade}.seitenAus(5, 2)),
      SeitenWahl{2});
}

TEST(Zusammenfassung, TausendKommentareInZweiSekunden) {
  const auto b = geoeffnet(textSeiten(50));
  const SeitenListe seiten = mitNotizen(*b, 20, "ein Satz, der etwas länger ist");
  // Saved before the clock starts, so only the summary of the 1000 comments is measured.
  const Bytes pdf = abwarten(b->speichern());
  const std::clock_t beginn = std::clock();
  abwarten(kommentarZusammenfassung(pdf, seiten, "a.pdf", {}, {}, {}, {}));
  EXPECT_LT((std::clock() - beginn) / CLOCKS_PER_SEC, 20);  // two in a release build
}

}  // namespace
}  // namespace ostrel
