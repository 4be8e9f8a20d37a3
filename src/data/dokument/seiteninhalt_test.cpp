// Edits that write pages anew: what stood on them and what the user added must go along.
#include <gtest/gtest.h>

#include "data/bilder/jpeg.h"
#include "data/dokument/schnappschuss.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/test_dokument.h"

namespace ostrel {
namespace {

// Red where the annotation stands, so that the two can be compared.
const Testseite ROT{"1 0 0 rg 130 140 100 60 re f",
                    "/MediaBox [0 0 400 500] /CropBox [30 40 380 480] /Annots [6 0 R 7 0 R]"};
// With one page in the file these become objects 6 and 7, the numbers that /Annots and /Fields
// name. Places here count as in the MediaBox, those in the test from the corner of the CropBox at
// (30, 40): the field at 130, 300 is expected at 100, 260.
const std::vector<std::string> FREMDE{
    "<< /Type /Annot /Subtype /Highlight /Rect [130 140 230 200] /QuadPoints [130 200 230 200 130 140 230 140] "
    "/C [1 1 0] /Contents (fremd) >>",
    "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Ada) /Rect [130 300 230 320] /DA (/Helv 12 Tf 0 g) >>"};

// The points fit the red area as displayed, 100 to 200 by 100 to 160. Text and note keep the first
// point alone, freehand gets a path of three, and the other kinds keep both corners.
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
    // A point p must end at p * f + (dx, dy), measured against `a` as it was added and not against
    // the step before. So (100, 100) is expected at (80, 70) after the crop and at (160, 140)
    // after the enlargement.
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
    // The crop left 300 by 370 points, so 600 by 740 is exactly double both ways and leaves no
    // margin that would shift the content. The offsets of the crop double with it.
    abwarten(b->groesseAendern({0}, 0, 0, true, 600, 740));
    EXPECT_DOUBLE_EQ(b->seiten()[0]->width(), 600);
    pruefen(2, -40, -60);
  }
}

Bytes texte(const std::vector<std::string>& seiten) {
  std::vector<Testseite> aus;
  for (const std::string& t : seiten)
    aus.push_back({"BT /F1 20 Tf 50 100 Td (" + t + ") Tj ET", "/MediaBox [0 0 300 200]"});
  return testPdf(aus);
}

// A page whose text does not load gives "?", which keeps it apart from a page with an empty text.
std::string text(const PdfBearbeitung& b, int seite) {
  const auto t = abwarten(b.seiten()[size_t(seite)]->loadText());
  return t ? zuUtf8(t->fullText) : "?";
}

AnmerkungPtr schwaerzung(const PdfRechteck& r) {
  return neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{r.links, r.oben}, {r.rechts, r.unten}}});
}

// Page 1 has a tagged text, a field and a comment under the mark; page 2 shows the same number and stays.
Bytes vertrag() {
  // Two pages take the objects 4 to 7, so the field is 8, the root of the tags 9 and its element
  // 10. /StructParents 0 leads through /ParentTree to that element. The number stands in the
  // content, in the field's value and in /ActualText; a change to the drawn text alone would miss
  // the last two.
  const std::string inhalt = "/P << /MCID 0 >> BDC BT /F1 12 Tf 50 150 Td (Konto 4z9k) Tj ET EMC";
  return testPdf(
      {{inhalt, "/MediaBox [0 0 300 200] /StructParents 0 /Annots [8 0 R]"}, {"", "/MediaBox [0 0 300 200]"}},
      {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Nummer) /V (4z9k) /Rect [80 140 150 165] /DA (/Helv 12 Tf "
       "0 g) >>",
       "<< /Type /StructTreeRoot /K 10 0 R /ParentTree << /Nums [0 [10 0 R]] >> >>",
       "<< /Type /StructElem /S /P /P 9 0 R /Pg 4 0 R /K 0 /ActualText (Konto 4z9k) >>"},
      "/AcroForm << /Fields [8 0 R] >> /StructTreeRoot 9 0 R /MarkInfo << /Marked true >>");
}

TEST(Schwaerzung, NichtsBleibtInDerDatei) {
  for (const bool alsBild : {false, true}) {
    SCOPED_TRACE(alsBild);
    const auto b = geoeffnet(vertrag());
    // Shows that the search can find the number in a saved file. Without this, the check after the
    // redaction could pass just because the number is stored in another form.
    ASSERT_TRUE(enthaelt(abwarten(b->speichern()), "4z9k"));
    const AnmerkungPtr bleibt = neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{250, 20}}, .text = "bleibt"});
    b->anmerkungHinzufuegen(0, bleibt);
    // This comment lies within the area, 84 to 120 by 145 to 165, and repeats the number in its
    // own text, so it has to go. The note at (250, 20) lies outside.
    b->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{90, 150}, {100, 160}}, .text = "über 4z9k"}));
    b->anmerkungHinzufuegen(0, schwaerzung({84, 145, 120, 165}));
    EXPECT_EQ(abwarten(b->schwaerzenAnwenden(alsBild, "verpixeln", 0xFF000000, "")), std::vector<int>{0});
    ASSERT_EQ(b->eintraege()[0]->anmerkungen.size(), 2U);  // the note, and the picture over the area
    EXPECT_EQ(b->eintraege()[0]->anmerkungen[1]->art, AnmerkungsArt::bild);
    EXPECT_TRUE(b->eintraege()[0]->felder.empty());
    // Konto starts at x 50, left of the area, and remains as text when just the covered part is
    // taken out. As a picture the page has no text to find.
    EXPECT_EQ(text(*b, 0).find("Konto") != std::string::npos, !alsBild);
    const Bytes gespeichert = abwarten(b->speichern());
    EXPECT_FALSE(enthaelt(gespeichert, "4z9k"));
    EXPECT_TRUE(enthaelt(gespeichert, "bleibt"));
    b->rueckgaengig();  // one step
    EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 3U);
    EXPECT_NE(text(*b, 0).find("4z9k"), std::string::npos);
  }
  // Without a mark there is nothing to apply: no page is reported, and no step for undoing
  // appears.
  const auto b = geoeffnet(vertrag());
  EXPECT_TRUE(abwarten(b->schwaerzenAnwenden(false, "weich", 0xFF000000, "")).empty());
  EXPECT_FALSE(b->kannRueckgaengig());
}

// Who covers a name on a photo keeps the photo, and what lies below it.
TEST(Schwaerzung, GesetzteFotosVerlierenNurDieStelle) {
  // Grey pixels with full opacity. The JPEG has to be written first, as the pixels are moved away
  // in the next statement.
  const auto foto = [](const PdfRechteck& r, uint8_t grau) {
    Bildpunkte p = leeresBild(100, 100, 4);
    for (size_t i = 0; i < p.pixel.size(); ++i) p.pixel[i] = i % 4 == 3 ? 255 : grau;
    const Bytes jpeg = jpegSchreiben(p.pixel.data(), 100, 100, 4);
    return neueAnmerkung(
        {.art = AnmerkungsArt::bild,
         .punkte = {{r.links, r.unten}, {r.rechts, r.oben}},
         .bild = std::make_shared<const BildDaten>(BildDaten{Bytes(std::move(p.pixel)), 100, 100, jpeg})});
  };
  // Draws at one pixel per point. Rows count from the top, so y is turned round: (30, 30) is row
  // 169, column 30. The first channel is enough, as the photos are grey.
  const auto grau = [](const PdfBearbeitung& b, int x, int y) {  // points from the lower left corner
    const auto bild = abwarten(b.seiten()[0]->render({.fullWidth = 300, .fullHeight = 200}));
    return int(bild->pixels.get()[(size_t(199 - y) * size_t(bild->width) + size_t(x)) * 4]);
  };
  for (const bool alsBild : {false, true}) {
    SCOPED_TRACE(alsBild);
    const auto b = geoeffnet(texte({"Text"}));
    b->anmerkungHinzufuegen(0, foto({20, 20, 80, 80}, 90));
    b->anmerkungHinzufuegen(0, foto({50, 50, 150, 150}, 180));
    b->anmerkungHinzufuegen(0, foto({200, 50, 290, 150}, 60));
    // The area lies wholly within the second photo, which spans 50 to 150 both ways, and touches
    // neither the first nor the third.
    b->anmerkungHinzufuegen(0, schwaerzung({100, 100, 130, 120}));
    EXPECT_TRUE(mitgehendes(*b->eintraege()[0]).empty());
    abwarten(b->schwaerzenAnwenden(alsBild, "schwarz", 0xFF000000, ""));
    // Of three photos and a mark, just the third photo is left as a comment. The first is not
    // covered, but the second overlaps it from 50 to 80: if the second alone went into the page,
    // the first would then lie above it. The points below check this, with 90 where the first
    // stands alone and 180 where both overlap; the 4 allows for JPEG losses.
    ASSERT_EQ(b->eintraege()[0]->anmerkungen.size(), 1u) << "the one beside it stays as it is";
    const auto c = geoeffnet(abwarten(b->speichern()));
    EXPECT_NEAR(grau(*c, 30, 30), 90, 4);
    EXPECT_NEAR(grau(*c, 60, 60), 180, 4) << "it lies above the other";
    EXPECT_NEAR(grau(*c, 140, 140), 180, 4);
    EXPECT_NEAR(grau(*c, 115, 110), 0, 4);
    b->rueckgaengig();
    EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 4u);
  }
}

// Blocks that are means of letters give these away to whoever tries all texts.
TEST(Schwaerzung, GrobeBilderVerratenNichts) {
  Bildpunkte links = leeresBild(120, 24, 4), rechts = links;
  // This sets alpha to 255, too, and the loop below leaves it so, as it writes three channels.
  // `links` ends up with a dark left half, `rechts` with a dark right one.
  std::ranges::fill(links.pixel, uint8_t{255});
  rechts.pixel = links.pixel;
  for (int y = 0; y < 24; ++y)
    for (int x = 0; x < 60; ++x)
      for (int k = 0; k < 3; ++k) {
        links.pixel[size_t((y * 120 + x) * 4 + k)] = 0;
        rechts.pixel[size_t((y * 120 + x + 60) * 4 + k)] = 0;
      }
  for (const bool verpixeln : {true, false}) {
    int heller = 0;  // how often the left half is the brighter one
    for (int lauf = 0; lauf < 200; ++lauf) {
      const Bildpunkte grob = ueberdecken(lauf % 2 ? links : rechts, verpixeln, 60, 12);
      ASSERT_EQ(grob.pixel.size(), links.pixel.size());
      const Bildpunkte haelften = gemittelt(grob, 2, 1);
      // The halves are two pixels, the left at byte 0 and the right at byte 4. Odd runs cover
      // `links` and count if the left comes out brighter; even runs cover `rechts` and count if it
      // comes out darker. So a run counts when the result contradicts the picture. Chance spreads
      // by about 7 around its mean here, which keeps the limit of 40 far from bad luck.
      heller += lauf % 2 ? haelften.pixel[0] > haelften.pixel[4] : haelften.pixel[0] < haelften.pixel[4];
      EXPECT_EQ(haelften.pixel[3], 255);
    }
    EXPECT_GT(heller, 40);  // by chance a hundred; none if it still showed the picture
  }
}

// The page becomes a picture, and its areas look as the user wanted them.
TEST(Schwaerzung, SeitenAlsBildTragenFarbeTextUndGrobesBild) {
  const PdfRechteck flaeche{50, 50, 250, 100};
  const Bytes pdf = testPdf({{"0.2 0.4 0.8 rg 0 0 300 200 re f 1 1 1 rg BT /F1 12 Tf 60 70 Td (Konto 4z9k) Tj ET",
                              "/MediaBox [0 0 300 200]"}});
  // Opens the same bytes for each variant, so that none builds on another, and returns the saved
  // file opened again, so that the checks see what was written.
  const auto geschwaerzt = [&](const char* darstellung, uint32_t farbe, const char* beschriftung) {
    const auto b = geoeffnet(pdf);
    b->anmerkungHinzufuegen(0, schwaerzung(flaeche));
    abwarten(b->schwaerzenAnwenden(true, darstellung, farbe, beschriftung));
    return geoeffnet(abwarten(b->speichern()));
  };
  // Channel by channel, the least and the most that the strip shows.
  const auto grenzen = [](PdfBearbeitung& b, PdfRechteck streifen) {
    const auto bild = abwarten(bereichRendern(b.seiten()[0], streifen, {.dpi = 300}));
    // Channel c keeps its least at 2c and its most at 2c + 1: blue, channel 2, at 4 and 5. They
    // start at 255 and 0, so that the first pixel replaces both. Alpha is left out.
    std::array<int, 6> aus{255, 0, 255, 0, 255, 0};
    for (size_t i = 0; bild && i < bild->pixel.size(); ++i) {
      if (i % 4 == 3) continue;
      int& kleinstes = aus[i % 4 * 2];
      int& groesstes = aus[i % 4 * 2 + 1];
      kleinstes = std::min(kleinstes, int(bild->pixel[i]));
      groesstes = std::max(groesstes, int(bild->pixel[i]));
    }
    return aus;
  };
  // The colour is read as alpha, red, green, blue: 0xFFFFFF00 is opaque yellow, hence 255, 255 and
  // 0 in the strip at the left end of the area. The label is real text in the file, and the only
  // text left there.
  const auto gelb = geschwaerzt("schwarz", 0xFFFFFF00, "geheim");
  EXPECT_EQ(text(*gelb, 0), "geheim");
  EXPECT_EQ(grenzen(*gelb, {52, 52, 60, 98}), (std::array{255, 255, 255, 255, 0, 0}));
  const auto grob = geschwaerzt("verpixeln", 0xFF000000, "");
  // The strip reaches 10 points beyond the area on all four sides and so takes in the ground, 0.2
  // 0.4 0.8 or 51, 102, 204. Blends of it with the white letters do not fall below 51 in red and
  // 204 in blue, while a black line would pull both towards 0.
  const auto rand = grenzen(*grob, {40, 40, 260, 110});
  EXPECT_GT(rand[0], 40) << "no black line around the picture";
  EXPECT_GT(rand[4], 190);
  EXPECT_EQ(text(*grob, 0), "");
}

// The corner of a pattern's piece is thinner and shorter than the fold of a scan, and yet nobody may throw it away.
TEST(Seiteninhalt, FeineLinienSindKeineLeereSeite) {
  const auto dokument =
      abwarten(PdfDocument::openData(testPdf({{""},
                                              {"1 1 0.9 rg 0 0 900 900 re f"},
                                              {"0.3 w 0.5 G 0 5 m 60 0 l S"},
                                              {"0.25 w 0.8 0.8 1 RG [2 4] 0 d 0 400 m 595 420 l S"}})));
  std::vector<bool> leer;
  for (const PdfPagePtr& seite : dokument->pages()) leer.push_back(abwarten(seiteLeer(seite)));
  EXPECT_EQ(leer, (std::vector<bool>{true, true, false, false}));
}

// Page 1 is a scan that lies 2 degrees off, page 2 the same text set straight.
TEST(Seiteninhalt, SchraegeScansWerdenGerade) {
  // The operator ' moves to the next line before it shows its text, so the 45 lines stand from 766
  // down to 150, 14 points apart.
  std::string inhalt = "BT /F1 12 Tf 14 TL 50 780 Td";
  for (int i = 0; i < 45; ++i)
    inhalt += " (Eine Zeile wie in einem Brief, die fast bis zum rechten Rand der Seite reicht.) '";
  inhalt += " ET";
  // A single white pixel, stretched over the page, gives it the full-page picture of a scan. The
  // matrix after it turns the text by 2 degrees clockwise (cosine 0.99939, sine 0.0349), and the
  // shift by -15 and 11 keeps the middle of the page, (297.5, 421), in place to within a point.
  const std::string schraeg = "q 595 0 0 842 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID \xFF EI Q " +
                              std::string("0.99939 -0.0349 0.0349 0.99939 -15 11 cm ") + inhalt;
  const auto b =
      geoeffnet(testPdf({{schraeg, "/MediaBox [0 0 595 842] /Rotate 90"}, {inhalt, "/MediaBox [0 0 595 842]"}}));
  // The box counts before the page's rotation, so 595 is the right width for page 1 as well,
  // although that page is turned by 90 degrees.
  const auto breite = [&](int seite) {  // of the text as it is drawn, from 0 to 1
    const auto box = abwarten(inhaltsRahmen(b->seiten()[size_t(seite)], 0));
    return box ? box->breite() / 595 : 0;
  };
  const AnmerkungPtr notiz = anmerkung(AnmerkungsArt::notiz);
  b->anmerkungHinzufuegen(0, notiz);
  const double vorher = breite(0);
  std::string schritte;
  // Packs both numbers into one: page 1 of 2 gives 12, page 2 of 2 gives 22. The count thus starts
  // at 1 and includes the page that turns out to be straight.
  const auto fortschritt = [&](int seite, int seiten) { schritte += std::to_string(seite * 10 + seiten) + " "; };

  const auto gerichtet = abwarten(b->geradeRichten({0, 1}, fortschritt));
  EXPECT_EQ(schritte, "12 22 ");
  ASSERT_EQ(gerichtet.size(), 1U);
  EXPECT_EQ(gerichtet[0].seite, 0);
  EXPECT_NEAR(gerichtet[0].winkel, -2, 0.1);
  // The block of lines is 44 * 14 = 616 points high. Tilted by 2 degrees it is about 616 * 0.0349
  // = 21 points wider, or 0.036 of the page, so straightening must win back more than the 0.02
  // asked for.
  EXPECT_LT(breite(0), vorher - 0.02);
  EXPECT_NEAR(breite(0), breite(1), 0.01);
  // The straightened page is now a picture and has lost its text; page 2 was left alone and keeps
  // its own.
  EXPECT_EQ(text(*b, 0), "");
  EXPECT_NE(text(*b, 1), "");
  EXPECT_EQ(b->seiten()[0]->rotation(), PdfPageRotation::clockwise90);
  ASSERT_EQ(b->eintraege()[0]->anmerkungen.size(), 1U);
  // The new picture must count as straight, or each further run would draw the page again.
  EXPECT_TRUE(abwarten(b->geradeRichten({0, 1})).empty());
  b->rueckgaengig();
  EXPECT_NE(text(*b, 0), "");

  // With "umkehren" the straight page is rewritten as well and reported with an angle of 0. Its
  // white paper turns black, which the corner shows.
  const auto aufbereitet = abwarten(b->geradeRichten({0, 1}, {}, "umkehren"));
  ASSERT_EQ(aufbereitet.size(), 2U);
  EXPECT_EQ(aufbereitet[1].winkel, 0);
  const auto ecke = abwarten(bereichRendern(b->seiten()[1], {1, 1, 3, 3}));
  ASSERT_TRUE(ecke);
  EXPECT_LT(ecke->pixel[0], 5);
  b->rueckgaengig();
  EXPECT_NE(text(*b, 1), "");

  // Another watermark took the place of the one that the picture of page 1 shows.
  const auto wasserzeichen = [&](const char* wort) {
    b->zusatzSetzen({.text = wort, .lage = ZusatzLage::mitte}, SeitenWahl{0});
  };
  wasserzeichen("Entwurf");
  // The call for page 2 comes when page 1 is already drawn with "Entwurf". A change to the
  // document at that moment must make the run throw rather than put an outdated picture in place.
  const auto dazwischen = [&](int seite, int) {
    if (seite == 2) wasserzeichen("Vertraulich");
  };
  EXPECT_THROW(abwarten(b->geradeRichten({0, 1}, dazwischen, "umkehren")), ZustandFehler);
}

// A scan that lies 2 degrees off, with another program's note and link, a cross and an area for redaction.
class AufDemScan : public testing::TestWithParam<const char*> {};
// In all three variants the visible box is 595 by 842 with its corner at (0, 0), so the places in
// the test hold for each. They differ in the rotation and in a MediaBox that starts at a negative
// corner.
INSTANTIATE_TEST_SUITE_P(Seiteninhalt, AufDemScan,
                         testing::Values("/MediaBox [0 0 595 842]", "/MediaBox [0 0 595 842] /Rotate 270",
                                         "/MediaBox [-40 -30 700 900] /CropBox [0 0 595 842]"));
TEST_P(AufDemScan, GehtMitWennErGeradeWird) {
  std::string inhalt =
      "q 595 0 0 842 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID \xFF EI Q 0.99939 -0.0349 0.0349 0.99939 -15 11 cm "
      "BT /F1 12 Tf 14 TL 50 780 Td";
  for (int i = 0; i < 45; ++i)
    inhalt += " (Eine Zeile wie in einem Brief, die fast bis zum rechten Rand der Seite reicht.) '";
  const auto b = geoeffnet(testPdf(
      {{inhalt + " ET", std::string(GetParam()) + " /Annots [6 0 R 7 0 R 8 0 R] /Trans << /S /Fade >>"}},
      {"<< /Type /Annot /Subtype /Text /Rect [60 700 80 720] /Contents (Hier atmen) >>",
       "<< /Type /Annot /Subtype /Link /Rect [60 100 120 120] /A << /S /URI /URI (https://example.org/coda) >> >>",
       "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Yilmaz) /Rect [480 40 560 60] /DA (/Helv 12 Tf 0 g) >>"},
      "/AcroForm << /Fields [8 0 R] /DA (/Helv 12 Tf 0 g) >>"));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::linie, .punkte = {{500, 421}, {520, 441}}}));
  b->anmerkungHinzufuegen(0, schwaerzung({500, 600, 560, 612}));
  const auto gerichtet = abwarten(b->geradeRichten({0}));
  ASSERT_EQ(gerichtet.size(), 1U);

  // The page turns back by the angle found, about its middle. For -2 degrees w is +2,
  // anticlockwise: (520, 441) lies 222.5 and 20 from the middle and lands near (519.2, 448.8).
  const double w = -gerichtet[0].winkel * M_PI / 180;
  const auto gedreht = [&](PdfPunkt p) {
    const PdfPunkt d = p - PdfPunkt{297.5, 421};
    return PdfPunkt{297.5 + d.x * std::cos(w) - d.y * std::sin(w), 421 + d.x * std::sin(w) + d.y * std::cos(w)};
  };
  const std::vector<AnmerkungPtr>& eigene = b->eintraege()[0]->anmerkungen;
  ASSERT_EQ(eigene.size(), 2U);
  // A line can take its turned points as they are. The area for redaction is given by two corners
  // and cannot tilt, so it has to grow until it holds its four turned corners; a smaller one would
  // leave some of what it covered in the open.
  for (const AnmerkungPtr& a : eigene) {
    if (a->art == AnmerkungsArt::linie)
      EXPECT_LT(abstand(a->punkte[1], gedreht({520, 441})), 0.1);
    else
      for (const PdfPunkt p : {PdfPunkt{500, 600}, {560, 600}, {500, 612}, {560, 612}})
        EXPECT_TRUE(a->rahmen().erweitert(0.01).enthaelt(gedreht(p)));
  }
  const Bytes gespeichert = abwarten(b->speichern());
  for (const char* rest : {"Hier atmen", "https://example.org/coda", "/Fade"})
    EXPECT_TRUE(enthaelt(gespeichert, rest)) << rest;
  const auto wieder = geoeffnet(gespeichert);
  // The field is found in `felder` and the note in `fremde`. The link is in neither, which is why
  // its address was looked up in the bytes. (520, 50) and (70, 710) are the middles of the two
  // rectangles.
  ASSERT_EQ(wieder->eintraege()[0]->felder.size(), 1U);
  EXPECT_EQ(wieder->eintraege()[0]->felder[0]->wert, "Yilmaz");
  EXPECT_LT(abstand(wieder->eintraege()[0]->felder[0]->rechteck.mitte(), gedreht({520, 50})), 0.5);
  ASSERT_EQ(wieder->eintraege()[0]->fremde.size(), 1U);
  EXPECT_LT(abstand(wieder->eintraege()[0]->fremde[0]->rechteck.mitte(), gedreht({70, 710})), 0.5);
  b->rueckgaengig();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[0]->punkte[1], (PdfPunkt{520, 441}));
}

TEST(Schwaerzung, ScansStaySmallAsPictures) {
  std::string rauschen;
  // The generator wraps at 32 bits and gives the same bytes in each run. Its top byte serves as
  // noise, which hardly compresses. 400 * 400 makes the 160000 bytes that /Length states.
  for (uint32_t i = 0, z = 1; i < 400 * 400; ++i) rauschen += char((z = z * 1664525 + 1013904223) >> 24);
  const auto b = geoeffnet(testPdf({{"q 300 0 0 200 0 0 cm /Scan Do Q", "/MediaBox [0 0 300 200] /Resources 6 0 R"}},
                                   {"<< /XObject << /Scan 7 0 R >> >>",
                                    "<< /Type /XObject /Subtype /Image /Width 400 /Height 400 /BitsPerComponent 8 "
                                    "/ColorSpace /DeviceGray /Length 160000 >>\nstream\n" +
                                        rauschen + "\nendstream"}));
  b->anmerkungHinzufuegen(0, schwaerzung({84, 145, 120, 165}));
  abwarten(b->schwaerzenAnwenden(true, "schwarz", 0xFF000000, ""));
  // Noise cannot shrink far, so a much smaller file would have lost the scan. The upper limit
  // leaves room for about six times its 160000 bytes.
  const size_t laenge = abwarten(b->speichern()).size();
  EXPECT_GT(laenge, 100'000U);  // it is there
  EXPECT_LT(laenge, 1'000'000U);
}

// Pages often share one list of resources: what page 1 alone showed must not stay because page 2 lists it, too.
TEST(Schwaerzung, GemeinsameRessourcenBehaltenNichts) {
  const std::string rest = "/MediaBox [0 0 300 200] /Resources 8 0 R";
  // The two pages are objects 4 to 7, the shared list is 8, the forms are 9 and 10. Both texts
  // have ten characters, which keeps each stream at the 42 bytes in /Length; a text of another
  // length needs a new number there.
  const Bytes pdf = testPdf({{"/Fm Do", rest}, {"/Logo Do", rest}},
                            {"<< /XObject << /Fm 9 0 R /Logo 10 0 R >> /Font << /F1 3 0 R >> >>",
                             "<< /Type /XObject /Subtype /Form /BBox [0 0 300 200] /Length 42 >>\nstream\n"
                             "BT /F1 12 Tf 50 150 Td (Konto 4z9k) Tj ET \nendstream",
                             "<< /Type /XObject /Subtype /Form /BBox [0 0 300 200] /Length 42 >>\nstream\n"
                             "BT /F1 12 Tf 50 150 Td (Logo bleib) Tj ET \nendstream"});
  for (const bool alsBild : {false, true}) {
    const auto b = geoeffnet(pdf);
    ASSERT_EQ(text(*b, 0), "Konto 4z9k");
    b->anmerkungHinzufuegen(0, schwaerzung({84, 145, 120, 165}));
    abwarten(b->schwaerzenAnwenden(alsBild, "schwarz", 0xFF000000, ""));
    const Bytes gespeichert = abwarten(b->speichern());
    EXPECT_FALSE(enthaelt(gespeichert, "4z9k"));
    EXPECT_EQ(text(*geoeffnet(gespeichert), 1), "Logo bleib");
  }
  // No redaction here: extracting page 2 alone must leave out the form that the shared list names
  // but this page does not draw.
  const auto b = geoeffnet(pdf);
  const Bytes zweite = abwarten(b->extrahieren({1}));
  EXPECT_FALSE(enthaelt(zweite, "4z9k"));
  EXPECT_TRUE(enthaelt(zweite, "Logo"));
}

TEST(Seiteninhalt, UeberlagernVerteiltDieSeiten) {
  const Bytes darueber = texte({"eins", "zwei"});
  // Two pages laid over five: one to one until they run out, in turn (page i gets i % 2), or the
  // first one throughout.
  const std::pair<const char*, std::vector<const char*>> faelle[] = {
      {"gleiche", {"eins", "zwei", "", "", ""}},
      {"wiederholen", {"eins", "zwei", "eins", "zwei", "eins"}},
      {"erste", {"eins", "eins", "eins", "eins", "eins"}}};
  for (const auto& [zuordnung, soll] : faelle) {
    SCOPED_TRACE(zuordnung);
    const auto b = geoeffnet(texte({"", "", "", "", ""}));
    // The result counts the pages that received a text: 2, 5 and 5.
    EXPECT_EQ(abwarten(b->ueberlagern(darueber, false, {}, true, zuordnung)),
              std::ranges::count_if(soll, [](const char* t) { return *t != 0; }));
    for (int i = 0; i < 5; ++i) EXPECT_EQ(text(*b, i), soll[size_t(i)]);
  }
}

TEST(Seiteninhalt, GrauMitKommentarenIstEinSchritt) {
  const auto b = geoeffnet(texte({"Text"}));
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{9, 9}, {50, 50}}, .farbe = 0xFFFF0000}));
  abwarten(b->inGraustufen({}, false));
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[0]->farbe, 0xFFFF0000);
  b->rueckgaengig();
  abwarten(b->inGraustufen());
  // By default the comments are converted, too. Red weighs 0.299 in the grey value, and 0.299 *
  // 255 is about 76, or 0x4C. The single undo below must bring the red back.
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[0]->farbe, 0xFF4C4C4C);
  b->rueckgaengig();
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[0]->farbe, 0xFFFF0000);

  // The first pixel is opaque red, the other 15 are white. The length 4 has to be given, as the
  // literal contains zero bytes and would otherwise end at the first of them.
  const Bytes rot(std::string(4 * 4 * 4, char(0xFF)).replace(0, 4, "\xFF\0\0\xFF", 4));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::bild,
                                            .punkte = {{9, 9}, {50, 50}},
                                            .bild = std::make_shared<const BildDaten>(BildDaten{rot, 4, 4, {}})}));
  abwarten(b->inGraustufen());
  const uint8_t* foto = b->eintraege()[0]->anmerkungen.at(1)->bild->pixel.data();
  EXPECT_EQ(foto[0], foto[1]);
  EXPECT_EQ(foto[0], foto[2]);
}

// People put photos on a form, and then make the file smaller.
TEST(Seiteninhalt, GesetzteFotosWerdenMitverkleinert) {
  const auto b = geoeffnet(texte({"Text"}));
  Bildpunkte foto = leeresBild(1200, 900, 4);
  uint32_t zufall = 1;
  // Noise makes for a large JPEG, so that the saving can be measured. The loop fills alpha as
  // well, which the next line sets back to opaque.
  for (uint8_t& p : foto.pixel) p = uint8_t((zufall = zufall * 1664525 + 1013904223) >> 24);
  for (size_t i = 3; i < foto.pixel.size(); i += 4) foto.pixel[i] = 255;
  const Bytes jpeg = jpegSchreiben(foto.pixel.data(), 1200, 900, 4);
  const auto bild = std::make_shared<const BildDaten>(BildDaten{Bytes(foto.pixel), 1200, 900, jpeg});
  b->anmerkungHinzufuegen(
      0, neueAnmerkung({.art = AnmerkungsArt::bild, .punkte = {{100, 100}, {244, 208}}, .bild = bild}));

  const OptimierErgebnis ergebnis = abwarten(b->bilderOptimieren({}));
  EXPECT_EQ(ergebnis.bilder, 1);
  EXPECT_GT(ergebnis.gespart, int64_t(jpeg.size()) / 2);
  const AnmerkungPtr a = b->eintraege()[0]->anmerkungen.at(0);
  // The frame is 144 points wide and 300 pixels fill it, which comes to 150 per inch. From 1200
  // pixels across that leaves a quarter, or a sixteenth of the area, while the frame on the page
  // stays where it was.
  EXPECT_EQ(a->bild->breite, 300) << "two inches wide";
  EXPECT_TRUE(a->rahmen().ungefaehr({100, 100, 244, 208}, 0.1));
  EXPECT_LT(abwarten(b->speichern()).size(), jpeg.size() / 2);
  b->rueckgaengig();
  // This compares pointers: the undo must bring back the very same picture, as the small one could
  // not be enlarged again without loss.
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.at(0)->bild, bild);
}

TEST(Seiteninhalt, ObjekteUndVergeblicherVersuch) {
  const auto b = geoeffnet(texte({"Text"}));
  // The page has no pictures. A run that changes nothing must leave no step behind, neither to
  // undo nor to redo.
  EXPECT_EQ(abwarten(b->bilderOptimieren({})).bilder, 0);
  EXPECT_FALSE(b->kannRueckgaengig());
  EXPECT_FALSE(b->kannWiederholen());
  const auto vorher = abwarten(b->objekteLesen(0));
  ASSERT_EQ(vorher.size(), 1U);
  // A choice that fits no object gives 0. The matrix in the next call shifts by 30 and 5 without
  // scaling, and the page's one object, its text, has type 1.
  EXPECT_EQ(abwarten(b->objekteTransformieren(0, [](const SeitenObjekt&) { return false; }, {})), 0);
  EXPECT_EQ(
      abwarten(b->objekteTransformieren(0, [](const SeitenObjekt& o) { return o.typ == 1; }, {1, 0, 0, 1, 30, 5})), 1);
  EXPECT_TRUE(abwarten(b->objekteLesen(0))[0].rahmen.ungefaehr(vorher[0].rahmen.verschoben(30, 5), 0.1));
  EXPECT_EQ(abwarten(b->seitenAlsBild({0}, 72)), 1);
  EXPECT_EQ(text(*b, 0), "");
}

// More pages than are drawn at a time: each has its number, and the font for it is there once, as is the background.
TEST(Seiteninhalt, SeitenzahlenAufVielenSeiten) {
  const auto b = geoeffnet(testPdf(std::vector<Testseite>(230, {"BT /F1 12 Tf 72 700 Td (Blatt) Tj ET"})));
  b->zusatzSetzen({.text = "\u0411 {seite}"});  // a letter that the standard fonts lack
  const std::vector<uint8_t> punkte(8 * 8, 200);
  b->zusatzSetzen({.bild = jpegSchreiben(punkte.data(), 8, 8, 1, 90),
                   .bildBreite = 8,
                   .bildHoehe = 8,
                   .lage = ZusatzLage::hintergrund});
  const Bytes pdf = abwarten(b->speichern());
  const auto neu = geoeffnet(pdf);
  // "Blatt" takes the positions 0 to 4 and two more characters follow, so the added letter is
  // found at 7. The first and last page are tried, and two neighbours in between.
  for (const int seite : {1, 100, 101, 230})
    EXPECT_EQ(zuUtf8(abwarten(neu->seiten()[size_t(seite - 1)]->loadText())->fullText).find("\u0411"), 7u) << seite;
  const PdfDatei datei(pdf);
  // One object with an embedded font and one with a /Width, the background picture, must do for
  // 230 pages. A copy for each page, or for each group drawn together, would raise these counts.
  EXPECT_EQ(std::ranges::count_if(datei.nummern(), [&](int n) { return datei.objekt(n).hat("/FontFile2"); }), 1);
  EXPECT_EQ(datei.mitSchluessel("/Width").size(), 1u);
}

TEST(Seiteninhalt, EinBriefbogenStehtEinmalInDerDatei) {
  const auto b = geoeffnet(testPdf(std::vector<Testseite>(120, {"BT /F1 12 Tf 72 700 Td (Blatt) Tj ET"})));
  const Bytes bogen = testPdf({{"BT /F1 30 Tf 72 750 Td (Kopf) Tj ET"}});
  // With "erste" the letterhead's page goes on each of the 120 pages, which all have to refer to
  // the same form.
  EXPECT_EQ(abwarten(b->ueberlagern(bogen, false, {}, true, "erste")), 120);
  const PdfDatei datei(abwarten(b->speichern()));
  EXPECT_EQ(std::ranges::count_if(datei.nummern(), [&](int n) { return datei.objekt(n)["/Subtype"].istName("/Form"); }),
            1);
}

}  // namespace
}  // namespace ostrel
