// Edits that write pages anew: what stood on them and what the user added must go along.
#include <gtest/gtest.h>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schnappschuss.h"
#include "engine/test_pdf.h"

namespace ostrel {
namespace {

std::shared_ptr<PdfBearbeitung> geoeffnet(const Bytes& pdf) {
  return abwarten(PdfBearbeitung::oeffnen(pdf, "test.pdf"));
}

// Red where the annotation stands, so that the two can be compared.
const Testseite ROT{"1 0 0 rg 130 140 100 60 re f",
                    "/MediaBox [0 0 400 500] /CropBox [30 40 380 480] /Annots [6 0 R 7 0 R]"};
const std::vector<std::string> FREMDE{
    "<< /Type /Annot /Subtype /Highlight /Rect [130 140 230 200] /QuadPoints [130 200 230 200 130 140 230 140] "
    "/C [1 1 0] /Contents (fremd) >>",
    "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Ada) /Rect [130 300 230 320] /DA (/Helv 12 Tf 0 g) >>"};

AnmerkungPtr anmerkung(AnmerkungsArt art) {
  AnmerkungsDaten a{.art = art, .punkte = {{100, 160}, {200, 100}}, .farbe = 0xFF0000FF, .breite = 2, .text = "Hier"};
  if (art == AnmerkungsArt::text || art == AnmerkungsArt::notiz) a.punkte.resize(1);
  if (art == AnmerkungsArt::freihand) a.punkte = {{100, 100}, {150, 160}, {200, 100}};
  return neueAnmerkung(std::move(a));
}

TEST(Seiteninhalt, ZuschneidenUndVergroessernNehmenAllesMit) {
  using enum AnmerkungsArt;
  for (const AnmerkungsArt art : {rechteck, freihand, pfeil, messung, text, notiz, hervorheben, stempel}) {
    SCOPED_TRACE(nameVon(art));
    const auto b = geoeffnet(testPdf({ROT}, FREMDE, "/AcroForm << /Fields [7 0 R] >>"));
    const AnmerkungPtr a = anmerkung(art);
    b->anmerkungHinzufuegen(0, a);
    const auto pruefen = [&](double f, double dx, double dy) {
      const SeitenEintrag& e = *b->eintraege()[0];
      ASSERT_EQ(e.anmerkungen.size(), 1U);
      ASSERT_EQ(e.anmerkungen[0]->punkte.size(), a->punkte.size());
      for (size_t i = 0; i < a->punkte.size(); ++i)
        EXPECT_LT(abstand(e.anmerkungen[0]->punkte[i], a->punkte[i] * f + PdfPunkt{dx, dy}), 0.02);
      EXPECT_NEAR(e.anmerkungen[0]->breite, a->breite * f, 0.01);
      ASSERT_EQ(e.fremde.size(), 1U);
      ASSERT_EQ(e.felder.size(), 1U);
      EXPECT_EQ(e.felder[0]->wert, "Ada");
      EXPECT_TRUE(e.felder[0]->rechteck.ungefaehr({100 * f + dx, 260 * f + dy, 200 * f + dx, 280 * f + dy}, 0.02))
          << textForm(e.felder[0]->rechteck);
      const auto rot = abwarten(
          bereichRendern(b->seiten()[0], {100 * f + dx + 3, 100 * f + dy + 3, 100 * f + dx + 4, 100 * f + dy + 4}));
      ASSERT_TRUE(rot);
      EXPECT_EQ(rot->pixel[1], rot->pixel[2]);  // no green: red, perhaps under the yellow mark
    };
    abwarten(b->zuschneiden({0}, {{0, {20, 30, 320, 400}}}));
    EXPECT_DOUBLE_EQ(b->seiten()[0]->width(), 300);
    pruefen(1, -20, -30);
    abwarten(b->groesseAendern({0}, 0, 0, true, 600, 740));
    EXPECT_DOUBLE_EQ(b->seiten()[0]->width(), 600);
    pruefen(2, -40, -60);
  }
}

}  // namespace
}  // namespace ostrel
