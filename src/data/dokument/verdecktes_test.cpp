/*
 * Builds small PDFs in memory, lays shapes on them or crops them, and checks which pages are found
 * or whether a sentence comes. Nearly each case that must be told stands beside a similar one that
 * must not, such as a bar over a name and one over empty paper, so a change that reports too much
 * fails like one that misses something. Where cropping or dividing is tested, the file is also
 * saved and opened again, since the finding must then come from what was written.
 */
#include "data/dokument/verdecktes.h"

#include <gtest/gtest.h>

#include "data/bilder/bildpunkte.h"
#include "data/dokument/test_dokument.h"

namespace ostrel {

TEST(Verdecktes, IsToldWhereShapesCoverSomething) {
  // The name starts at (50,700), inside `text`. The scan is 100 pixels drawn on 300 points, three
  // points each, so its letters in columns 40 to 59 and rows 45 to 54 lie at x 120 to 180 and y
  // 135 to 165, inside `schrift`. `papier` meets only the grain.
  const PdfRechteck text{45, 695, 150, 715}, schrift{100, 100, 200, 200}, leer{300, 400, 400, 500},
      papier{10, 10, 60, 60};
  struct Fall {
    const char* was;
    AnmerkungsDaten form;
    PdfRechteck ort;
    bool lesbar;
  };
  const auto kasten = [](AnmerkungsArt art) {
    return AnmerkungsDaten{.art = art, .farbe = 0xFF000000, .breite = 1, .gefuellt = true};
  };
  // All three start as the same opaque black bar, and each then loses one condition for hiding:
  // opacity, fill or a visible layer.
  AnmerkungsDaten durchsichtig = kasten(AnmerkungsArt::rechteck), rahmen = durchsichtig, unsichtbar = durchsichtig;
  durchsichtig.deckkraft = 0.4;
  rahmen.gefuellt = false;
  unsichtbar.ebene = "Entwurf";
  // A zigzag with a thick pen, and one line, of these ends.
  AnmerkungsDaten gekritzelt{.art = AnmerkungsArt::freihand, .farbe = 0xFF000000, .breite = 4},
      durchgestrichen = gekritzelt;
  // The points climb by 2 from 698 to 710 while the pen is 4 wide, so neighbouring lines overlap
  // over the letters. The single line at 704 covers only 702 to 706 and leaves their tops and feet
  // to be read.
  for (int i = 0; i < 7; ++i) gekritzelt.punkte.push_back({i % 2 ? 140.0 : 45.0, 698.0 + 2 * i});
  durchgestrichen.punkte = {{45, 704}, {140, 704}};
  // `schwarz` is copied while `gelb` is still black, so the two differ in colour alone.
  AnmerkungsDaten gelb = kasten(AnmerkungsArt::hervorheben), schwarz = gelb;
  gelb.farbe = 0xFFFFEB3B;
  // Counter-cases at the edges: "half a letter" ends at 53, three points into the name, and the
  // line to sign on is made of underscores from x 350, which are text but tell nothing.
  const Fall faelle[] = {
      {"a bar over a name", kasten(AnmerkungsArt::rechteck), text, true},
      {"a text box over a name", kasten(AnmerkungsArt::textkasten), text, true},
      {"a bar over a name on a scan", kasten(AnmerkungsArt::rechteck), schrift, true},
      {"a bar over empty paper", kasten(AnmerkungsArt::rechteck), leer, false},
      {"a bar over the grain of a scan", kasten(AnmerkungsArt::rechteck), papier, false},
      {"a line to sign on", kasten(AnmerkungsArt::rechteck), {340, 690, 420, 715}, false},
      {"half a letter", kasten(AnmerkungsArt::rechteck), {20, 695, 53, 715}, false},
      {"the end of a label", kasten(AnmerkungsArt::textkasten), {106, 695, 300, 715}, false},
      {"a line to sign on, on a scan", kasten(AnmerkungsArt::textkasten), {10, 240, 290, 280}, false},
      {"a name scribbled over", gekritzelt, {}, true},
      {"a name crossed out", durchgestrichen, {}, false},
      {"a name under black marker", schwarz, text, true},
      {"a name under yellow marker", gelb, text, false},
      {"a transparent one", durchsichtig, text, false},
      {"a mere frame", rahmen, text, false},
      {"one on a hidden layer", unsichtbar, text, false}};
  // The grain varies only between 0xE0 and 0xF4, far too pale for letters, which are 0x20.
  std::string grau(100 * 100, '\xE0');
  for (size_t i = 0; i < grau.size(); i += 7) grau[i] = '\xF4';
  for (int y = 45; y < 55; ++y)  // dark letters in the middle
    for (int x = 40; x < 60; ++x) grau[size_t(y * 100 + x)] = x % 4 < 2 ? '\x20' : '\xE0';
  // A single row of dark pixels, at y 258 to 261 on the page: dark enough for writing, but too
  // flat.
  for (int x = 5; x < 95; ++x) grau[size_t(13 * 100 + x)] = x % 3 ? '\x20' : '\xE0';  // a dotted line
  const Bytes pdf =
      testPdf({{"BT /F1 12 Tf 50 700 Td (Wolkenstein) Tj 300 0 Td (_______) Tj ET q 300 0 0 300 0 0 cm /Scan Do Q",
                "/MediaBox [0 0 600 800] /Resources << /Font << /F1 3 0 R >> /XObject << /Scan 6 0 R >> >>"}},
              {strom(grau,
                     "/Type /XObject /Subtype /Image /Width 100 /Height 100 /BitsPerComponent 8 "
                     "/ColorSpace /DeviceGray")});
  for (const Fall& f : faelle) {
    // A new document for each case, so that shapes do not add up.
    const auto b = geoeffnet(pdf);
    b->ebeneAnlegen("Entwurf");
    b->ebeneSetzen("Entwurf", false);
    AnmerkungsDaten form = f.form;
    // The scribbles bring their own points; the other shapes are spanned between two opposite
    // corners of `ort`.
    if (form.punkte.empty()) form.punkte = {{f.ort.links, f.ort.oben}, {f.ort.rechts, f.ort.unten}};
    b->anmerkungHinzufuegen(0, neueAnmerkung(std::move(form)));
    EXPECT_EQ(abwarten(verdeckteSeiten(b)), f.lesbar ? std::set<int>{0} : std::set<int>()) << f.was;
  }
}

TEST(Verdecktes, BarsOverPlacedPhotosAreTold) {
  Bildpunkte p = leeresBild(400, 200, 4);  // letters in the lower half
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 400; ++x) {
      uint8_t* punkt = p.zeile(y) + 4 * x;
      // Black stripes, 8 pixels wide, in the rows below 100. The photo has two pixels per point
      // and its top is at 200, so they lie below y 150: the bar at 120 meets them, the one at 170
      // only white.
      std::fill_n(punkt, 3, uint8_t(y > 100 && x / 8 % 2 ? 0 : 255));
      punkt[3] = 255;
    }
  const AnmerkungPtr foto =
      neueAnmerkung({.art = AnmerkungsArt::bild,
                     .punkte = {{100, 100}, {300, 200}},
                     .bild = std::make_shared<const BildDaten>(BildDaten{Bytes(std::move(p.pixel)), 400, 200, {}})});
  const auto balken = [](double unten) {
    return neueAnmerkung({.art = AnmerkungsArt::rechteck,
                          .punkte = {{120, unten}, {280, unten + 20}},
                          .farbe = 0xFF000000,
                          .breite = 1,
                          .gefuellt = true});
  };
  // The order of the list is the order of adding, and thus what lies in front; the last case swaps
  // it.
  const auto seiten = [](std::vector<AnmerkungPtr> liste) {
    const auto b = geoeffnet(testPdf({{""}}));
    for (const AnmerkungPtr& a : liste) b->anmerkungHinzufuegen(0, a);
    return abwarten(verdeckteSeiten(b)).size();
  };
  EXPECT_EQ(seiten({foto, balken(120)}), 1u);
  EXPECT_EQ(seiten({foto, balken(170)}), 0u) << "nothing is written there";
  EXPECT_EQ(seiten({balken(120), foto}), 0u) << "the photo lies in front";
}

TEST(Verdecktes, BarsOfOtherProgramsAreTold) {
  // The entries complete one annotation over the name, whose flag 4 lets it be printed.
  const auto hinweis = [](const char* eintraege) {
    return abwarten(verdecktesHinweis(geoeffnet(
        testPdf({{"BT /F1 12 Tf 50 700 Td (Wolkenstein) Tj ET",
                  "/Annots [<< /Type /Annot /F 4 /Rect [45 690 150 715] " + std::string(eintraege) + " >>]"}}))));
  };
  EXPECT_NE(hinweis("/Subtype /Square /IC [0 0 0]"), "");
  EXPECT_NE(hinweis("/Subtype /Highlight /C [0 0 0] /QuadPoints [45 715 150 715 45 690 150 690]"), "");
  EXPECT_NE(hinweis("/Subtype /Square /IC [1 1 1]"), "") << "whited out";
  EXPECT_NE(hinweis("/Subtype /Redact"), "") << "nobody has applied it";
  EXPECT_EQ(hinweis("/Subtype /Square /IC [1 1 0]"), "");
  // /C of a square is the colour of its border and /IC that of its inside, so the same black hides
  // nothing here.
  EXPECT_EQ(hinweis("/Subtype /Square /C [0 0 0]"), "") << "a mere frame";
}

// White words on dark bars can be read.
TEST(Verdecktes, BarsInPagesAreTold) {
  // The text is the page's whole content, so its order is the order of painting: what comes later
  // covers what came before.
  const auto seiten = [](const std::string& inhalt, Formenwahl gemeint = {}) {
    return abwarten(verdeckteSeiten(geoeffnet(testPdf({{inhalt, ""}})), std::move(gemeint))).size();
  };
  // `balken` sets no colour and takes the current one, black at the start of a page.
  const std::string name = "BT /F1 12 Tf 50 700 Td (Wolkenstein) Tj ET ", balken = "45 695 110 20 re f ";
  EXPECT_EQ(seiten(name + balken), 1);
  // The choice refuses the null shape, so the page's own content is not looked at.
  EXPECT_EQ(seiten(name + balken, [](int, const AnmerkungPtr& a) { return a != nullptr; }), 0) << "not with each save";
  // The matrix moves everything down by 400, which puts the bar from 1095 back to 695, over the
  // name.
  EXPECT_EQ(seiten(name + "1 0 0 1 0 -400 cm 45 1095 110 20 re 300 300 50 50 re f "), 1) << "several in one path";
  EXPECT_EQ(seiten(balken + "1 g " + name), 0) << "the head of a table";
  // The white area leaves a rim of 5 points of the black one, and the name is painted on white.
  EXPECT_EQ(seiten("40 690 120 30 re f 1 g " + balken + "0 g " + name), 0) << "a frame made of two areas";
  EXPECT_EQ(seiten(name + "300 695 110 20 re f"), 0);
  EXPECT_EQ(seiten(name + "1 g " + balken), 1) << "whited out";
  EXPECT_EQ(seiten(name + "0.7 0.8 1 rg " + balken), 1);
  // No bar at all: the words cannot be told from the paper.
  EXPECT_EQ(seiten("1 g " + name), 1) << "white on white";
  EXPECT_EQ(seiten("0.7 0.8 1 rg " + balken + "0 g " + name), 0) << "a shaded cell";
  EXPECT_EQ(seiten("1 g 0 0 612 792 re f 0.6 g " + name), 0) << "pale words on a white ground";
  EXPECT_EQ(seiten("0.2 0.3 0.6 rg " + balken + "1 g " + name), 0);
  EXPECT_EQ(seiten("1 0 0 rg " + balken + "0 g " + name), 0) << "black on red, which differ in one colour only";
  // Yellow and white differ only in blue, so one differing channel must be enough to be seen.
  EXPECT_EQ(seiten("1 g 0 0 612 792 re f 1 1 0 rg " + name), 0) << "yellow on white";
}

// What people cut off goes out with copies, and that is told; the margins that print shops cut are no secret.
TEST(Verdecktes, WhatWasCutOffIsTold) {
  // The second line stands at y 200, so a cut at 600 removes the name and leaves the invoice word.
  const char* inhalt = "BT /F1 12 Tf 50 700 Td (Wolkenstein) Tj 0 -500 Td (Rechnung) Tj ET";
  const auto hinweis = [&](const char* boxen, bool schneiden) {
    const auto b = geoeffnet(testPdf({{inhalt, boxen}}));
    // The second margin is the top one: 200 off 800 leaves 600, the same as the /CropBox below.
    if (schneiden) abwarten(b->zuschneiden({0}, {}, Raender{0, 200, 0, 0}));
    return abwarten(ungesehenesHinweis(b));
  };
  EXPECT_EQ(hinweis("/MediaBox [0 0 600 800]", false), "");
  EXPECT_NE(hinweis("/MediaBox [0 0 600 800]", true), "");
  EXPECT_NE(hinweis("/MediaBox [0 0 600 800] /CropBox [0 0 600 600]", false), "") << "on another day";
  EXPECT_EQ(hinweis("/MediaBox [0 0 600 800] /CropBox [0 0 600 600] /TrimBox [0 0 600 600]", false), "");
  // Between 750 and 800 there is no text, so the crop hides nothing.
  EXPECT_EQ(hinweis("/MediaBox [0 0 600 800] /CropBox [0 0 600 750]", false), "") << "an empty margin";
  // With 0 nothing is cropped and the new size alone must not be reported. With 200 the name must
  // still be told, both before saving and from the frame in the saved file.
  for (const double oben : {200, 0}) {  // also when the cropped pages get the size of others
    const auto b = geoeffnet(testPdf({{inhalt, "/MediaBox [0 0 600 800]"}}));
    if (oben > 0) abwarten(b->zuschneiden({0}, {}, Raender{0, oben, 0, 0}));
    abwarten(b->seitenNormalisieren(420, 595));
    EXPECT_EQ(abwarten(ungesehenesHinweis(b)).empty(), oben == 0);
    EXPECT_EQ(abwarten(ungesehenesHinweis(geoeffnet(abwarten(b->speichern())))).empty(), oben == 0);
  }
}

// The halves of a scan keep the whole picture, in which the other one is black.
TEST(Verdecktes, NothingIsLeftBesideDividedPages) {
  // With `inhaltEntfernen` the other half is really gone and nothing may be told; without it each
  // half still carries the whole picture, which must be told before and after saving.
  for (const bool weg : {true, false}) {
    const auto b = geoeffnet(testPdf(
        {{"q 400 0 0 200 0 0 cm /Scan Do Q", "/MediaBox [0 0 400 200] /Resources << /XObject << /Scan 6 0 R >> >>"}},
        {strom(std::string(200, '\x40'),
               "/Type /XObject /Subtype /Image /Width 20 /Height 10 /ColorSpace /DeviceGray /BitsPerComponent 8")}));
    abwarten(b->seitenAufteilen({0}, {.inhaltEntfernen = weg}));
    ASSERT_EQ(b->seitenzahl(), 2);
    EXPECT_EQ(abwarten(abgeschnittenesHinweis(b)).empty(), weg);
    const auto c = geoeffnet(abwarten(b->speichern()));
    EXPECT_EQ(abwarten(abgeschnittenesHinweis(c)).empty(), weg);
    // The sheet of 400 was divided in the middle.
    EXPECT_EQ(c->seiten()[1]->width(), 200);
  }
}

TEST(Verdecktes, HiddenLayersThatGoAlongAreTold) {
  const auto b = geoeffnet(textSeiten(2));
  b->ebeneAnlegen("Intern");
  AnmerkungsDaten notiz{.art = AnmerkungsArt::rechteck, .punkte = {{100, 100}, {200, 200}}};
  notiz.ebene = "Intern";
  b->anmerkungHinzufuegen(0, neueAnmerkung(std::move(notiz)));
  // Gathers what the export says through its callback; an empty text means that it said nothing.
  const auto auszug = [&](int seite) {
    std::string gesagt;
    abwarten(b->extrahieren({seite}, true, [&](std::string h) { gesagt += h; }));
    return gesagt;
  };
  // The layer is still visible, so there is nothing to warn about.
  EXPECT_EQ(auszug(0), "");
  b->ebeneSetzen("Intern", false);
  EXPECT_NE(auszug(0).find("Intern"), std::string::npos);
  EXPECT_EQ(auszug(1), "") << "nothing of it is there";
  // The shape has no fill and the form is empty, so only the sentence about the layer remains.
  EXPECT_EQ(abwarten(nochZuLesen(b)).size(), 1u);
}

}  // namespace ostrel
