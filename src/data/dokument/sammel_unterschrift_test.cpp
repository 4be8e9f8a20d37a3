/*
 * Tests how template marks are fitted to other pages and what sammelUnterschreiben makes of whole
 * files. The first test calls sammelAnpassen directly with pages of various sizes and rotations.
 * The others run small PDFs through the complete task, wait for it, and mostly reopen the saved
 * bytes to see which annotations are left and which hints or errors came along.
 */
#include "data/dokument/sammel_unterschrift.h"

#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"

namespace ostrel {
namespace {

SammelVorlage vorlage(int seite = 0) {  // at the lower right of a page of 600 × 800
  // The two points span the frame 400, 20 to 580, 80, which is 20 from the right and lower edges.
  // The reply is there so that the tests run with a mark that has one.
  const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::unterschrift,
                                        .punkte = {{400, 80}, {580, 20}},
                                        .breite = 1,
                                        .striche = {{{0, 0}, {1, 1}}},
                                        .antworten = {{"Ada", "Gut", {}}}});
  return {{a}, {0, 600, 800}, seite};
}

TEST(Sammel, AufGedrehtenSeitenAufrechtInDerselbenEcke) {
  struct Fall {
    SeitenSicht ziel;
    PdfRechteck wo;
  };
  // The distance of 20 to the edges stays, whatever the page size: at a width of 700 the frame
  // ends at 680. With a quarter turn the page's upper right corner is the one shown at the lower
  // right, so on 800 × 600 the frame ends at 780, 580 and is 60 wide and 180 high.
  for (const Fall& f : {Fall{{0, 600, 800}, {400, 20, 580, 80}}, Fall{{0, 700, 900}, {500, 20, 680, 80}},
                        Fall{{1, 800, 600}, {720, 400, 780, 580}}, Fall{{2, 600, 800}, {20, 720, 200, 780}},
                        Fall{{3, 900, 700}, {20, 20, 80, 200}}}) {
    const auto neue = sammelAnpassen(ohneAntworten(vorlage().anmerkungen), f.ziel, vorlage().sicht);
    ASSERT_EQ(neue.size(), 1U);
    EXPECT_TRUE(neue[0]->rahmen().ungefaehr(f.wo, 1e-6)) << f.ziel.drehung << " " << textForm(neue[0]->rahmen());
    EXPECT_EQ(neue[0]->drehung, f.ziel.drehung);
    // And back from there.
    const auto zurueck = sammelAnpassen(neue, vorlage().sicht, f.ziel);
    EXPECT_TRUE(zurueck[0]->rahmen().ungefaehr({400, 20, 580, 80}, 1e-6));
  }
}

TEST(Sammel, OnlyTheNewMarksBecomePartOfThePage) {
  // Neither the form field nor the note touches the place of the mark, so nothing keeps it from
  // being flattened.
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R 7 0 R]"}},
                            {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /Rect [50 50 200 80] /F 4 >>",
                             "<< /Type /Annot /Subtype /Text /Rect [100 100 120 120] /Contents (Notiz) /F 4 >>"},
                            "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) >>");
  const auto aus = abwarten(sammelUnterschreiben({{pdf, "A.pdf"}}, vorlage(), true, SammelSeite::ersteSeite, "",
                                                 [](int, const std::string&) {}));
  ASSERT_FALSE(aus.at(0).fehler) << *aus[0].fehler;
  // The 1 is the number of comments in the file whose text goes along.
  EXPECT_NE(aus[0].hinweis.find('1'), std::string::npos) << "the note goes out with it: " << aus[0].hinweis;
  const auto b = geoeffnet(aus[0].daten);
  const SeitenEintrag& seite = *b->eintraege()[0];
  // The field and the note are still separate objects, while the mark is no longer an annotation.
  EXPECT_EQ(seite.felder.size(), 1u);
  EXPECT_EQ(seite.fremde.size(), 1u);
  EXPECT_TRUE(seite.anmerkungen.empty());
}

// What could not become part of the page is said: whoever gets the file could take it off again.
TEST(Sammel, AufEinemFeldBleibtSieDavorUndDasWirdGesagt) {
  // The field covers exactly the frame of the mark, and the runs differ only in its value /V.
  const auto aus = [](const std::string& wert) {
    const Bytes pdf =
        testPdf({{"", "/MediaBox [0 0 600 800] /Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (" + wert + ") /Rect [400 20 580 80] /F 4 >>"},
                "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) >>");
    return abwarten(sammelUnterschreiben({{pdf, "A.pdf"}}, vorlage(), true, SammelSeite::ersteSeite, "",
                                         [](int, const std::string&) {}))
        .at(0);
  };
  const SammelDatei leer = aus(""), voll = aus("Ada");
  EXPECT_EQ(leer.hinweis, "");
  EXPECT_EQ(geoeffnet(leer.daten)->eintraege()[0]->anmerkungen.size(), 0u);
  // Here fewer marks were flattened than added, which brings the hint; the mark is still an
  // annotation of the page.
  EXPECT_NE(voll.hinweis, "");
  EXPECT_EQ(geoeffnet(voll.daten)->eintraege()[0]->anmerkungen.size(), 1u);
}

// Two files fail for different reasons between two that work: B needs a password to open, and D
// does not allow comments, which is the right that counts without flattening.
TEST(Sammel, EineGesperrteDateiHaeltDieAnderenNichtAuf) {
  const Bytes zwei = textSeiten(2);
  std::string namen;
  const auto aus =
      abwarten(sammelUnterschreiben({{zwei, "A.PDF"},
                                     {verschluesseln(zwei, std::nullopt, "auf", {}), "B.pdf"},
                                     {zwei, "C"},
                                     {verschluesseln(zwei, "eigner", "", {.kommentieren = false}), "D.pdf"}},
                                    vorlage(2), false, SammelSeite::gleicheNummer, "_neu",
                                    [&](int nr, const std::string& name) { namen += std::to_string(nr) + name; }));
  // Progress is reported before a file is opened, so the failing ones appear too.
  EXPECT_EQ(namen, "1A.PDF2B.pdf3C4D.pdf");
  ASSERT_EQ(aus.size(), 4U);
  EXPECT_EQ(aus[0].name + aus[1].name + aus[2].name + aus[3].name, "A_neu.pdfB.pdfC_neu.pdfD.pdf");
  for (const size_t i : {1U, 3U}) EXPECT_TRUE(aus[i].fehler && aus[i].daten.empty());
  // The template sits on index 2, but the file has two pages, so the mark lands on index 1 and the
  // hint names page 3.
  const auto b = geoeffnet(aus[0].daten);
  EXPECT_TRUE(b->eintraege()[0]->anmerkungen.empty());
  EXPECT_EQ(b->eintraege()[1]->anmerkungen.size(), 1U);  // there is no third page: the last one
  EXPECT_NE(aus[0].hinweis.find('3'), std::string::npos) << aus[0].hinweis;
}

}  // namespace
}  // namespace ostrel
