/*
 * Builds small PDF files in memory, has them changed and checks what comes out: single page
 * objects, overlays, picture sizes, page sizes, flattened annotations, form fields and several
 * pages on one sheet. Most tests run the same path: source text for a file, one call that returns
 * new bytes, then colours at chosen points, the objects read back, or the text and lists that
 * qpdf, pdftotext and pdfimages print. Objects are numbered by their place in the source lists, so
 * a reference such as "6 0 R" holds only while the order stays. Points are counted from the lower
 * left of the page as it is seen. Tests share helpers and the constant page text, but no changing
 * state.
 */
#include "data/seiteninhalt/lauf/seiten_inhalt.h"

#include "data/bilder/jpeg.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdfium/gezeigtes.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/seiten/blatt.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// CMYK text, spaced text, a shading, an inline image, a form and a path, each in a place of its own.
const std::string BUNT =
    "q 0 0.8 0.9 0.1 k BT /F1 20 Tf 20 260 Td (Rechnung 4711) Tj 3 Tc 0 -30 Td (weit gesetzt) Tj ET Q "
    "q 20 150 60 40 re W n /Sh0 sh Q "
    "q 40 0 0 40 100 150 cm BI /W 2 /H 2 /CS /RGB /BPC 8 ID \xFF\x01\x01\x01\xFF\x01\x01\x01\xFF\xFF\xFF\x01 EI Q "
    "q 1 0 0 1 160 150 cm /Fm0 Do Q "
    "0.2 0.5 0.2 rg 20 90 50 40 re f "
    "0 0 1 RG 4 w 100 90 50 40 re S "
    "BT /F1 12 Tf 20 50 Td [(Eins )-500(zwei )] TJ (drei) Tj ET";

// The list gives the numbers: 1 catalog, 2 page tree, 3 page, 4 content, 5 font, 6 form. A new
// object belongs at the end, or the references before it point elsewhere. Only the content can be
// replaced, so other content may use /F1, /Fm0 and /Sh0 without declaring them, as the test of
// lines does with the form.
Bytes bunteSeite(const std::string& inhalt = BUNT) {
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> "
       "/XObject << /Fm0 6 0 R >> /Shading << /Sh0 << /ShadingType 2 /ColorSpace /DeviceCMYK /Coords [20 0 80 0] "
       "/Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0 0] /C1 [0 1 0 0] /N 1 >> >> >> >> >>",
       strom(inhalt), "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       strom("1 0 0 rg 0 0 30 40 re f", "/Type /XObject /Subtype /Form /BBox [0 0 30 40]")});
}

// Takes the order by value and moves it on, so tests can write it as a braced list in the call.
// Failures come out of here as exceptions, which the test of overlays relies on.
InhaltErgebnis geaendert(const Bytes& pdf, InhaltAuftrag auftrag) {
  return abwarten(seitenInhaltSchreiben(pdf, std::move(auftrag)));
}

// Where the two pictures differ, in points from the lower left.
PdfRechteck unterschiede(const Bytes& vorher, const Bytes& nachher) {
  // Only the first page of each file is compared. One pixel is taken as one point, which is what
  // lets the result be held against the frames of objects.
  const Bild a = gemalt(vorher).at(0), b = gemalt(nachher).at(0);
  // Starting from no points lets the union grow from nothing. The result is one box around all
  // differing pixels, so a single stray pixel far away widens it and fails the tests that allow
  // only a small area.
  PdfRechteck r = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});
  EXPECT_EQ(a.breite, b.breite);
  EXPECT_EQ(a.hoehe, b.hoehe);
  // Pictures count rows from the top and PDF counts from the bottom, hence the turned y: on a page
  // 300 high, the pixel in row 0 at x = 5 becomes the box 5, 299, 6, 300.
  for (int y = 0; y < a.hoehe; ++y)
    for (int x = 0; x < a.breite; ++x)
      if (std::string_view(reinterpret_cast<const char*>(a.pixel(x, y)), 3) !=
          std::string_view(reinterpret_cast<const char*>(b.pixel(x, y)), 3))
        r = r.vereint({double(x), double(a.hoehe - y - 1), double(x + 1), double(a.hoehe - y)});
  // With equal pictures this is still the box made of no points, so callers that expect a change
  // have to ask for an area of their own.
  return r;
}

// Reads the first page only. The index of each object is what later changes refer to, and it
// belongs to exactly this version of the file.
std::vector<SeitenObjekt> objekte(const Bytes& pdf) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  return abwarten(seitenObjekteLesen(dokument->pages()[0]));
}

TEST(SeitenInhalt, GeloeschtWirdNurDasObjekt) {
  const Bytes pdf = bunteSeite();
  const auto alle = objekte(pdf);
  // Two texts in the first block, the shading, the inline image, the form, the filled and the
  // stroked rectangle, and two texts in the last block: 2 + 1 + 1 + 1 + 2 + 2 = 9. The TJ with its
  // two strings counts as one object.
  ASSERT_EQ(alle.size(), 9U);
  for (const SeitenObjekt& o : alle) {
    SCOPED_TRACE(o.index);
    // Each round starts again from the unchanged file. Were the deletions piled up, the indexes
    // read at the start would no longer fit.
    const Bytes neu = geaendert(pdf, {.objekte = {{0, {{.index = o.index, .loeschen = true}}}}}).pdf;
    ausgabe("qpdf --check {}", neu);
    const PdfRechteck anders = unterschiede(pdf, neu);
    // Without a least area, a deletion that does nothing would pass the check of the allowed frame
    // below.
    EXPECT_GT(anders.flaeche(), 40);
    // Three points of room on each side leave space for soft edges and for glyphs that reach a
    // little beyond the frame.
    const PdfRechteck erlaubt = o.rahmen.erweitert(3);
    // Two opposite corners are enough, for a rectangle that contains both contains all that lies
    // between them.
    EXPECT_TRUE(erlaubt.enthaelt({anders.links, anders.unten}) && erlaubt.enthaelt({anders.rechts, anders.oben}))
        << textForm(anders) << " " << textForm(o.rahmen);
    // The picture cannot show that an object was merely made invisible, so the objects are counted
    // again, too.
    EXPECT_EQ(objekte(neu).size(), 8U);
  }
}

TEST(SeitenInhalt, Verschieben) {
  const Bytes pdf = bunteSeite();
  for (const SeitenObjekt& o : objekte(pdf)) {
    SCOPED_TRACE(o.index);
    // Twice 15 to the right and 2 up, about an anchor that scaling by 1 leaves without effect.
    const ObjektAenderung a{.index = o.index, .anker = {50, 50}, .dx = 15, .dy = 2};
    // The same change is given twice in one order, so the second has to build on the first: 2 × 15
    // = 30 to the right and 2 × 2 = 4 up. If one replaced the other, the frame would be off by 15.
    const Bytes neu = geaendert(pdf, {.objekte = {{0, {a, a}}}}).pdf;
    // Looking it up under the old index also demands that moving leaves the order of the objects
    // as it was.
    const SeitenObjekt dort = objekte(neu).at(size_t(o.index));
    EXPECT_EQ(dort.typ, o.typ);
    EXPECT_TRUE(dort.rahmen.ungefaehr(o.rahmen.verschoben(30, 4), 0.6))
        << textForm(dort.rahmen) << " " << textForm(o.rahmen);
    const PdfRechteck anders = unterschiede(pdf, neu);
    // Pixels change where the object was and where it now is, so both frames are allowed, but
    // nothing beside them.
    const PdfRechteck erlaubt = o.rahmen.vereint(dort.rahmen).erweitert(3);
    EXPECT_TRUE(erlaubt.enthaelt({anders.links, anders.unten}) && erlaubt.enthaelt({anders.rechts, anders.oben}))
        << textForm(anders) << " " << textForm(erlaubt);
  }
}

TEST(SeitenInhalt, StilUndStapel) {
  // Three squares, each over the one before.
  const Bytes pdf = bunteSeite("1 0 0 rg 50 50 60 60 re f 0 1 0 rg 70 70 60 60 re f 0 0 1 rg 90 90 60 60 re f");
  // Each call changes one square in a fresh copy. Red covers 50 to 110, green 70 to 130 and blue
  // 90 to 150 in both directions, so (100, 100) lies in all three, and (80, 80) only in red and
  // green.
  const auto mit = [&](int index, ObjektStil stil) {
    return geaendert(pdf, {.objekte = {{0, {{.index = index, .stil = stil}}}}}).pdf;
  };
  EXPECT_EQ(farbeBei(pdf, 100, 100), "0000FF");
  // The number is a place in the old order, before which the object is put. Blue before 0 gives
  // blue, red, green, and before 1 red, blue, green, so green is on top both times.
  EXPECT_EQ(farbeBei(mit(2, {.stapel = 0}), 100, 100), "00FF00");
  EXPECT_EQ(farbeBei(mit(2, {.stapel = 1}), 100, 100), "00FF00");
  // Put before itself, the object stays where it is.
  EXPECT_EQ(farbeBei(mit(2, {.stapel = 2}), 100, 100), "0000FF");
  // Red goes before the old index 2, that is, between green and blue. It covers green at (80, 80)
  // but stays under blue at (100, 100). Counting without the moved object would put it on top
  // instead.
  EXPECT_EQ(farbeBei(mit(0, {.stapel = 2}), 80, 80), "FF0000");
  EXPECT_EQ(farbeBei(mit(0, {.stapel = 2}), 100, 100), "0000FF");
  // One more than the last index means the top.
  EXPECT_EQ(farbeBei(mit(0, {.stapel = 3}), 100, 100), "FF0000");
  // The lower three bytes are the colour that is seen, here FFFF00. The second check shows that
  // blue still lies above the recoloured square.
  EXPECT_EQ(farbeBei(mit(1, {.flaeche = 0xFFFFFF00}), 80, 80), "FFFF00");
  EXPECT_EQ(farbeBei(mit(1, {.flaeche = 0xFFFFFF00}), 100, 100), "0000FF");
  // Multiplying works channel by channel: green 00FF00 over red FF0000 has a zero factor in each
  // of them, which gives black.
  EXPECT_EQ(farbeBei(mit(1, {.mischen = Mischmodus::multiplizieren}), 80, 80), "000000");
}

TEST(SeitenInhalt, Drehen) {
  // A quarter turn about (100, 100) of the visible box, which begins at (10, 20).
  const Bytes pdf = testPdf({{"60 70 20 10 re f", "/MediaBox [0 0 300 300] /CropBox [10 20 290 280]"}});
  // The matrix takes x to 200 - y and y to x. Within the visible box the rectangle spans 50 to 70
  // by 50 to 60, its position less (10, 20). It thus lands at 140 to 150 by 50 to 70. Used on raw
  // page coordinates, the same matrix would put it elsewhere.
  const std::array<double, 6> matrix{0, 1, -1, 0, 200, 0};
  const Bytes neu = geaendert(pdf, {.objekte = {{0, {{.index = 0, .matrix = matrix}}}}}).pdf;
  EXPECT_TRUE(objekte(neu).at(0).rahmen.ungefaehr({140, 50, 150, 70}, 1)) << textForm(objekte(neu).at(0).rahmen);
}

TEST(SeitenInhalt, Ueberlagern) {
  // The open clip covers only 10 by 10 points at the lower left. Content that is simply appended
  // would be cut off by it, so the points checked at (110, 110) and (160, 110) lie well outside.
  const Bytes pdf = bunteSeite("1 0 0 rg 0 0 300 300 re f q 0 0 10 10 re W n");  // leaves its clip open
  const Bytes darueber =
      testPdf({{"0 0 1 rg 0 0 50 100 re f BT /F1 10 Tf 5 40 Td (Stempel) Tj ET", "/MediaBox [0 0 100 100]"}});
  // The pair {0, 0} joins page 0 of the one file with page 0 of the other. The two switches choose
  // whether the sheet is scaled to the page and whether it lies in front.
  const auto mit = [&](bool einpassen, bool vorne) {
    return geaendert(pdf, {.ueberlagerung = Ueberlagerung{darueber, {{0, 0}}, einpassen, vorne}}).pdf;
  };
  const Bytes vorne = mit(false, true);
  ausgabe("qpdf --check {}", vorne);
  // Unscaled and centred, the sheet of 100 points begins at (300 - 100) / 2 = 100, and its blue
  // half reaches from 100 to 150. So 110 is blue and 160 is still red.
  EXPECT_EQ(farbeBei(vorne, 110, 110), "0000FF");
  EXPECT_EQ(farbeBei(vorne, 160, 110), "FF0000");
  // The overlay has to stay text that can be extracted, not become a picture.
  EXPECT_NE(ausgabe("pdftotext {} -", vorne).find("Stempel"), std::string::npos);
  // Fitted to the page, the sheet grows threefold and its blue half covers 0 to 150. In front it
  // hides the red ground; behind, the red ground hides it.
  EXPECT_EQ(farbeBei(mit(true, true), 10, 10), "0000FF");
  EXPECT_EQ(farbeBei(mit(true, false), 10, 10), "FF0000");
  // Bytes that are no PDF have to end in an exception rather than in an unchanged file.
  EXPECT_THROW(geaendert(pdf, {.ueberlagerung = Ueberlagerung{Bytes(std::string("nichts")), {{0, 0}}}}),
               std::runtime_error);
}

// A letterhead with a mark at its upper left, on pages that are turned in the file.
TEST(SeitenInhalt, UeberlagertesStehtAufrecht) {
  const Bytes brief = testPdf({{"0 0 1 rg 0 180 40 20 re f", "/MediaBox [0 0 300 200]"}});
  for (const char* drehung : {"0", "90", "180", "270"}) {
    SCOPED_TRACE(drehung);
    // For quarter turns the box is 200 by 300, otherwise 300 by 200, so the page is seen as 300 by
    // 200 in each round and one set of points serves for all. The box begins at (10, 20), so an
    // ignored origin would show as well.
    const bool quer = std::string_view(drehung) == "90" || std::string_view(drehung) == "270";
    const Bytes pdf = testPdf({{"", std::string("/Rotate ") + drehung +
                                        (quer ? " /MediaBox [10 20 210 320]" : " /MediaBox [10 20 310 220]")}});
    const Bytes neu = geaendert(pdf, {.ueberlagerung = Ueberlagerung{brief, {{0, 0}}, true}}).pdf;
    // The mark covers 0 to 40 by 180 to 200. Two points lie inside near opposite corners, one just
    // to its right and one just below, which catches a mark that is turned, mirrored or stretched.
    EXPECT_EQ(farbeBei(neu, 5, 195), "0000FF");
    EXPECT_EQ(farbeBei(neu, 35, 185), "0000FF");
    EXPECT_EQ(farbeBei(neu, 45, 195), "FFFFFF");
    EXPECT_EQ(farbeBei(neu, 5, 175), "FFFFFF");
  }
  // One that is turned itself: its mark is seen at the upper left, too.
  const Bytes gedreht = testPdf({{"0 0 1 rg 0 0 20 40 re f", "/MediaBox [0 0 200 300] /Rotate 90"}});
  const Bytes neu =
      geaendert(testPdf({{"", "/MediaBox [0 0 300 200]"}}), {.ueberlagerung = Ueberlagerung{gedreht, {{0, 0}}, true}})
          .pdf;
  EXPECT_EQ(farbeBei(neu, 5, 195), "0000FF");
  EXPECT_EQ(farbeBei(neu, 35, 185), "0000FF");
  EXPECT_EQ(farbeBei(neu, 45, 195), "FFFFFF");
}

TEST(SeitenInhalt, Linien) {
  const Bytes pdf = bunteSeite("q 2 0 0 2 0 0 cm /Fm0 Do Q 10 10 m 20 10 l 20 20 l h S 0 0 m 0 5 5 10 10 10 c S");
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const auto linien = abwarten(seitenLinienLesen(dokument->pages()[0]));
  ASSERT_EQ(linien.size(), 9U);  // four of the form's rectangle, three of the triangle, both ends of the curve
  // The form's rectangle of 30 by 40 is doubled by the matrix around it. Its second side runs up
  // from (60, 0) to (60, 80), so both the matrix and the order of the sides are checked.
  EXPECT_EQ(linien[1].second, (PdfPunkt{60, 80}));
  // A curve is not turned into lines. Each of its ends is given as a line without length, so that
  // the point is still in the list.
  EXPECT_EQ(linien[7], (std::pair{PdfPunkt{0, 0}, PdfPunkt{0, 0}}));
  EXPECT_EQ(linien[8], (std::pair{PdfPunkt{10, 10}, PdfPunkt{10, 10}}));

  // The clip ends at 50, so a line from 10 to 90 is reported only as far as it can be seen, up to
  // (50, 10).
  const auto beschnitten = abwarten(PdfDocument::openData(bunteSeite("q 0 0 50 50 re W n 10 10 m 90 10 l S Q")));
  EXPECT_EQ(abwarten(seitenLinienLesen(beschnitten->pages()[0])),
            (std::vector{std::pair{PdfPunkt{10, 10}, PdfPunkt{50, 10}}}));
}

// A photo of 300 × 300 pixels with some noise, which no compression can do away with.
std::string rauschen(bool jpeg) {
  std::vector<uint8_t> p(300 * 300 * 3);
  // A fixed start makes the noise the same in each run, so the sizes on which the tests below
  // depend do not vary. The unsigned product may overflow; it wraps by the rules of the language.
  uint32_t zufall = 1;
  for (size_t i = 0; i < p.size(); ++i) {
    zufall = zufall * 1664525 + 1013904223;
    // 900 bytes are one row, so the brightness rises row by row and starts again after 100 rows.
    // The top four bits of the random number add 0 to 15. The largest value is 100 + 99 + 15 =
    // 214, which fits into a byte.
    p[i] = uint8_t(100 + i / 900 % 100 + (zufall >> 28));
  }
  const std::string kopf =
      "/Type /XObject /Subtype /Image /Width 300 /Height 300 /ColorSpace /DeviceRGB /BitsPerComponent 8 ";
  // The same pixels either as JPEG or as plain samples without a filter. The tests use the pair to
  // see how the way of storing changes the decision.
  return jpeg ? strom(std::string(jpegSchreiben(p.data(), 300, 300, 3, 98).text()), kopf + "/Filter /DCTDecode")
              : strom(std::string(p.begin(), p.end()), kopf);
}

TEST(SeitenInhalt, BilderOptimieren) {
  // Returns how many pictures were rewritten and the list that pdfimages prints of the new file.
  // The picture is object 5, drawn as /B.
  const auto mit = [](const std::string& inhalt, bool jpeg, BildOptimierung o) {
    const Bytes pdf = pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                                      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Contents 4 0 R /Resources "
                                      "<< /XObject << /B 5 0 R >> >> >>",
                                      strom(inhalt), rauschen(jpeg)});
    const InhaltErgebnis e = geaendert(pdf, {.optimieren = o});
    // The two numbers have to agree: a picture counts as rewritten exactly when bytes were saved.
    EXPECT_EQ(e.optimiert.gespart > 0, e.optimiert.bilder > 0);
    return std::pair(e.optimiert.bilder, ausgabe("pdfimages -list {}", e.pdf));
  };
  const std::string einmal = "q 72 0 0 72 10 10 cm /B Do Q ";  // 300 dots an inch
  const auto [bilder, liste] = mit(einmal, true, {.dpi = 150, .farbe = false, .qualitaet = 75});
  EXPECT_EQ(bilder, 1);
  // The list names the resolution in both directions. 300 pixels on 72 points are 300 dots an
  // inch, and half of them are left.
  EXPECT_NE(liste.find(" 150   150 "), std::string::npos) << liste;
  // Going from 300 to 250 keeps 62500 of 90000 pixels, about 69 percent, whereas 150 keeps only a
  // quarter. At so small a step the JPEG is left alone, the plain samples are rewritten, and with
  // .farbe off they are left alone, too.
  EXPECT_EQ(mit(einmal, true, {.dpi = 250}).first, 0);
  EXPECT_EQ(mit(einmal, false, {.dpi = 250}).first, 1);
  EXPECT_EQ(mit(einmal, false, {.dpi = 250, .farbe = false}).first, 0);
  EXPECT_EQ(mit(einmal + einmal, false, {.dpi = 150}).first, 0);  // drawn twice
}

// Pictures for print keep their inks: a logo in cyan goes on matching the ground on which it lies.
TEST(SeitenInhalt, VerkleinerteBilderBehaltenIhreDruckfarben) {
  // Each colour space comes with its number of bytes per pixel. In the name of the spot colour,
  // #20 is the PDF way to write a space.
  const std::pair<std::string, int> faelle[] = {
      {"/DeviceCMYK", 4},
      {"/DeviceGray", 1},
      {"[/Separation /HKS#2041 /DeviceCMYK << /FunctionType 2 /Domain [0 1] /C0 [0 0 0 0] /C1 [1 0 0 0] /N 1 >>]", 1}};
  for (const auto& [raum, kanaele] : faelle) {
    SCOPED_TRACE(raum);
    std::string proben;
    // The length 4 has to be given, for a string made from the bare literal would end at the first
    // zero byte. FF is full cyan, white or the full spot colour, depending on the space.
    for (int i = 0; i < 300 * 300; ++i) proben += kanaele == 4 ? std::string("\xFF\0\0\0", 4) : std::string("\xFF");
    const Bytes pdf = pdfAusObjekten(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Contents 4 0 R /Resources << /XObject << /B 5 0 R >> "
         ">> >>",
         strom("q 72 0 0 72 10 10 cm /B Do Q"),
         strom(proben,
               "/Type /XObject /Subtype /Image /Width 300 /Height 300 /BitsPerComponent 8 /ColorSpace " + raum)});
    const InhaltErgebnis e = geaendert(pdf, {.optimieren = BildOptimierung{.dpi = 150}});
    EXPECT_EQ(e.optimiert.bilder, 1);
    // The picture covers 10 to 82 in both directions, so (40, 40) lies inside it, away from
    // resampled edges.
    EXPECT_EQ(farbeBei(e.pdf, 40, 40), farbeBei(pdf, 40, 40));
    const PdfRoh roh(e.pdf);
    // Equal colours on the screen do not prove equal inks, so the colour space itself is compared.
    // It may have become a reference, hence the resolving, and both sides go through the same
    // writer, so spacing does not matter. The picture has to keep its number 5.
    EXPECT_EQ(pdfWertText(roh.aufloesen(roh.objekt(5).stromDict()["/ColorSpace"])), pdfWertText(PdfWert::aus(raum)));
  }
}

TEST(SeitenInhalt, SeitenAlsBild) {
  const Bytes pdf = testPdf({{"BT /F1 20 Tf 60 70 Td (Text) Tj ET 1 0 0 rg 200 200 50 50 re f",
                              "/MediaBox [0 0 300 300] /CropBox [10 20 290 280] /Rotate 90"}});
  const InhaltErgebnis e = geaendert(pdf, {.alsBildDpi = 144});
  EXPECT_EQ(e.alsBild, 1);
  EXPECT_EQ(getrimmt(ausgabe("pdftotext {} -", e.pdf)), "");
  // The visible box is 280 by 260 points, and 144 dots an inch are two pixels a point: 560 by 520.
  // The width comes first although the page is seen turned, so the picture is stored unturned and
  // the page's own turn still applies.
  EXPECT_NE(ausgabe("pdfimages -list {}", e.pdf).find(" 560   520 "), std::string::npos);
  const Bild a = gemalt(pdf).at(0), b = gemalt(e.pdf).at(0);
  int neue = 0;  // of the square, but for one edge: each program draws letters and rounds edges in its own way
  for (int y = 0; y < a.hoehe; ++y)
    for (int x = 0; x < a.breite; ++x)
      neue += a.pixel(x, y)[0] == 255 && a.pixel(x, y)[1] == 0 && anders(a, b, x, y, 60);
  EXPECT_LE(neue, 51);
}

TEST(SeitenInhalt, SeitenAlsBildInWahrerGroesse) {
  // A unit of 10 makes each number in the box worth ten points, so 30 by 20 is a page of 300 by
  // 200 points.
  const auto alsBild = [](const std::string& box) {
    return geaendert(testPdf({{"", "/MediaBox [0 0 " + box + "] /UserUnit 10"}}), {.alsBildDpi = 144});
  };
  const InhaltErgebnis e = alsBild("30 20"), gross = alsBild("700 700");
  // 300 by 200 points at two pixels a point. Without the unit it would be 60 by 40.
  EXPECT_NE(ausgabe("pdfimages -list {}", e.pdf).find(" 600   400 "), std::string::npos);
  EXPECT_TRUE(e.hinweise.empty());
  ASSERT_EQ(gross.hinweise.size(), 1u);
  // 7000 points at 144 dots an inch would be 14000 pixels a side, 196 million in all. The
  // resolution is lowered instead, and the hint has to name the one used: 65, or about 6319 pixels
  // a side.
  EXPECT_NE(gross.hinweise[0].find(" 65 dpi"), std::string::npos) << gross.hinweise[0];
}

TEST(SeitenInhalt, SeitenAlsBildNennenEbenenFuerDenDruck) {
  // The layer is off on the screen. The argument says whether it is on in print, and the result is
  // the number of hints.
  const auto hinweise = [](const std::string& druck) {
    return geaendert(pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [4 0 R] /D << /OFF [4 0 R] "
                                     ">> >> >>",
                                     "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                                     "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 100 200] >>",
                                     "<< /Type /OCG /Name (Falz) /Usage << /Print << /PrintState " + druck +
                                         " >> >> >>"}),
                     {.alsBildDpi = 72})
        .hinweise.size();
  };
  // Screen and print differ here, so a picture of the page cannot suit both, and a hint is due.
  // Below, the layer is off in both and nothing is said.
  EXPECT_EQ(hinweise("/ON"), 1u);
  EXPECT_EQ(hinweise("/OFF"), 0u);
}

TEST(SeitenMasse, ZieleGehenMit) {
  PdfRoh roh(pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R /Dests << /A [3 0 R /FitR 10 20 30 40] >> /OpenAction << /S /GoTo /D 6 0 R >> "
       ">>",
       "<< /Type /Pages /Count 2 /Kids [3 0 R 4 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [10 10 110 210] /Annots [5 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 100 200] >>",
       "<< /Type /Annot /Subtype /Link /Rect [10 10 20 20] /Dest [4 0 R /XYZ 1 2 3] >>", "[3 0 R /XYZ null 110 1.5]"}));
  // The three targets are stored in different ways: in the catalog's /Dests, in a link, and as
  // object 6 behind the opening action. All are changed in place, so nothing has to be written and
  // read again.
  seitenMasseSchreiben(roh, {}, {{0, {.breite = 200, .hoehe = 400, .faktor = 2, .dx = 5, .dy = 7}}});
  // Each point is taken from the box's corner, scaled and then moved: x = (10 - 10) × 2 + 5 = 5, y
  // = (20 - 10) × 2 + 7 = 27, and likewise 45 and 67.
  EXPECT_EQ(pdfWertText(roh.katalog()["/Dests"]["/A"]), "[3 0 R /FitR 5 27 45 67]");
  // Only the height is a position: (110 - 10) × 2 + 7 = 207. The null means that the left edge
  // stays as it is, and 1.5 is a zoom, so neither is changed.
  EXPECT_EQ(pdfWertText(roh.objekt(6)), "[3 0 R /XYZ null 207 1.5]");
  EXPECT_EQ(pdfWertText(roh.objekt(5)["/Dest"]), "[4 0 R /XYZ 1 2 3]");  // of a page that stays
}

// A form that has no resources but the page's, as old programs wrote them, filled with stripes of 10 points.
TEST(SeitenMasse, MusterInAltenFormularenWachsenEinmal) {
  const Bytes pdf = pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R /Resources << /XObject << /Fm 5 0 R >> "
       "/Pattern << /P 6 0 R >> >> >>",
       strom("/Fm Do"),
       strom("/Pattern cs /P scn 0 0 100 100 re f", "/Type /XObject /Subtype /Form /BBox [0 0 100 100]"),
       strom("1 0 0 rg 0 0 10 20 re f",
             "/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 20 20] "
             "/XStep 20 /YStep 20 /Resources << >>")});
  PdfRoh roh(pdf);
  seitenMasseSchreiben(roh, {}, {{0, {.breite = 200, .hoehe = 200, .faktor = 2, .dx = 0, .dy = 0}}});
  const Bytes neu = roh.schreiben();
  // Each point of the old page is compared with its doubled place. The stripes have to become 20
  // wide: x = 15 is white and so is 30. Had the pattern grown twice, its first stripe would reach
  // to 40 and 30 would be red.
  for (const int x : {5, 15, 25, 35, 45}) EXPECT_EQ(farbeBei(neu, 2 * x, 100), farbeBei(pdf, x, 50)) << x;
}

// An A5 sheet with marks around what is cut out, as print shops get it.
TEST(SeitenMasse, DruckboxenGehenMit) {
  const std::string blatt = "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 100 200] ";
  // Joins the trim box, the bleed box and the unit into one text; an entry that is not there reads
  // "null". The second argument cuts pages, the third resizes them, and each case below uses just
  // one of the two.
  const auto danach = [&](const std::string& boxen, const std::map<int, PdfRechteck>& zuschnitt,
                          const std::map<int, SeitenGroesse>& groesse) {
    PdfRoh roh(pdfAusObjekten(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>", blatt + boxen + " >>"}));
    seitenMasseSchreiben(roh, zuschnitt, groesse);
    const PdfWert s = roh.objekt(3);
    return pdfWertText(s["/TrimBox"]) + pdfWertText(s["/BleedBox"]) + pdfWertText(s["/UserUnit"]);
  };
  const std::string boxen = "/TrimBox [10 20 90 180] /BleedBox [7 17 93 183]";
  // Doubling 100 by 200 gives 200 by 400, but the page is only 380 high. The boxes still grow by
  // the factor alone: a trim box of 10, 20, 90, 180 becomes 20, 40, 180, 360.
  const std::map<int, SeitenGroesse> doppelt{{0, {.breite = 200, .hoehe = 380, .faktor = 2, .dx = 0, .dy = 0}}};
  EXPECT_EQ(danach(boxen, {}, doppelt), "[20 40 180 360][14 34 186 366]null");
  // Without boxes of their own both read as the whole new page. The old unit has to go, or the new
  // size would count tenfold.
  EXPECT_EQ(danach("/UserUnit 10", {}, doppelt), "[0 0 200 380][0 0 200 380]null");
  // Only the side that is really cut pulls the boxes in: the right edge goes from 90 and 93 to 50,
  // the others stay.
  EXPECT_EQ(danach(boxen, {{0, {0, 0, 50, 200}}}, {}), "[10 20 50 180][7 17 50 183]null");
  // The cut is counted from the visible box, which begins at (10, 20), so 40 wide ends at 50. Its
  // other three sides lie on the old visible edge, so the bleed keeps its 7, 17 and 183 beyond
  // them.
  EXPECT_EQ(danach("/CropBox [10 20 90 180] " + boxen, {{0, {0, 0, 40, 160}}}, {}), "[10 20 50 180][7 17 50 183]null");
}

TEST(Flach, AnmerkungenWerdenInhalt) {
  const Bytes pdf =
      testPdf({{"BT /F1 20 Tf 60 70 Td (Text) Tj ET", "/MediaBox [0 0 300 300] /Annots [8 0 R]"},
               {"", "/MediaBox [0 0 300 300] /Annots [9 0 R]"}},
              {"<< /Type /Annot /Subtype /Square /Rect [100 100 200 200] /C [1 0 0] /IC [0 1 0] /F 4 >>",
               "<< /Type /Annot /Subtype /Square /Rect [100 100 200 200] /C [1 0 0] /IC [0 1 0] /F 4 >>"});
  // The two pages carry equal squares, but only page 0 is asked for. The list of page 1 must still
  // hold its annotation. The font is reported because the file names Helvetica without carrying
  // it.
  const FlachErgebnis e = abwarten(flachUndPruefen(pdf, {.seiten = std::set<int>{0}}));
  EXPECT_EQ(e.nichtEingebettet, std::set<std::string>{"Helvetica"});
  EXPECT_EQ(farbeBei(e.daten, 150, 150), "00FF00");
  const PdfRoh roh(e.daten);
  EXPECT_EQ(roh.array(roh.seiten()[0].dict["/Annots"]).size(), 0U);
  EXPECT_EQ(roh.array(roh.seiten()[1].dict["/Annots"]).size(), 1U);
}

TEST(Flach, NotizenStehenAufGedrehtenSeitenAufrecht) {
  for (const char* drehung : {"90", "180", "270"}) {
    SCOPED_TRACE(drehung);
    const Bytes pdf = testPdf(
        {{"", "/MediaBox [0 0 300 200] /Annots [6 0 R] /Rotate " + std::string(drehung)}},
        {"<< /Type /Annot /Subtype /Text /Rect [100 100 120 120] /F 28 /AP << /N 7 0 R >> >>",
         strom("1 0 0 rg 0 10 20 10 re f 0 0 1 rg 0 0 20 10 re f", "/Type /XObject /Subtype /Form /BBox [0 0 20 20]")});
    const Bild vorher = gemalt(pdf).at(0), nachher = gemalt(abwarten(flachUndPruefen(pdf)).daten).at(0);
    int andere = 0;
    for (int y = 0; y < vorher.hoehe; ++y)
      for (int x = 0; x < vorher.breite; ++x) andere += anders(vorher, nachher, x, y) || anders(nachher, vorher, x, y);
    EXPECT_EQ(andere, 0);
    // Two pictures without any note would be equal, too, so some red has to be there. The length
    // is given because the literal contains zero bytes.
    EXPECT_NE(nachher.rgb.find(std::string("\xFF\0\0", 3)), std::string::npos);
  }
}

TEST(Flach, WasNichtDrucktKommtAufWunschMit) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
                            {"<< /Type /Annot /Subtype /Square /Rect [100 100 200 200] /C [1 0 0] /IC [0 1 0] >>"});
  // The square has no /F and thus no print flag. By default it is left out, and with the option
  // below it is painted like the others.
  EXPECT_EQ(farbeBei(abwarten(flachUndPruefen(pdf)).daten, 150, 150), "FFFFFF");
  const FlachOptionen mit{.nichtDruckbare = FlachUmgang::abflachen};
  EXPECT_EQ(farbeBei(abwarten(flachUndPruefen(pdf, mit)).daten, 150, 150), "00FF00");
}

TEST(Flach, MarksForRedactionDoNotLookLikeRedactedText) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
                            {"<< /Type /Annot /Subtype /Redact /F 4 /Rect [100 100 200 200] /AP << /N 7 0 R >> >>",
                             strom("0 g 0 0 100 100 re f", "/Type /XObject /Subtype /Form /BBox [0 0 100 100]")});
  // Painted into the page, the black picture of such a mark could no longer be told from text that
  // was really removed. So it is not drawn, although its print flag is set.
  EXPECT_EQ(farbeBei(abwarten(flachUndPruefen(pdf)).daten, 150, 150), "FFFFFF");
}

// In tagged files the structure leads to annotations, too. What was painted must not be found there, and links stay the
// objects that it names.
TEST(Flach, TagsBehaltenNurWasBleibt) {
  const Bytes pdf = testPdf(
      {{"/P << /MCID 0 >> BDC BT /F1 20 Tf 60 70 Td (Text) Tj ET EMC",
        "/MediaBox [0 0 300 300] /StructParents 0 /Annots [6 0 R 7 0 R 8 0 R]"}},
      {"<< /Type /Annot /Subtype /Text /Rect [100 100 120 120] /Contents (Geheimer Kommentar) /StructParent 1 >>",
       "<< /Type /Annot /Subtype /Square /Rect [10 10 50 50] /C [1 0 0] /F 4 /Contents (Gemalter Kommentar) >>",
       "<< /Type /Annot /Subtype /Link /Rect [60 70 100 90] /A << /S /URI /URI (https://example.org) >> /StructParent "
       "2 "
       ">>",
       "<< /Type /StructTreeRoot /K [10 0 R 11 0 R 12 0 R] /ParentTree << /Nums [0 [10 0 R] 1 11 0 R 2 12 0 R] >> >>",
       "<< /Type /StructElem /S /P /P 9 0 R /Pg 4 0 R /K 0 >>",
       "<< /Type /StructElem /S /Annot /P 9 0 R /Pg 4 0 R /Alt (Geheimes Bild) /K << /Type /OBJR /Obj 6 0 R >> >>",
       "<< /Type /StructElem /S /Link /P 9 0 R /Pg 4 0 R /K << /Type /OBJR /Obj 8 0 R >> >>"},
      "/StructTreeRoot 9 0 R /MarkInfo << /Marked true >>");
  const Bytes flach = abwarten(flachUndPruefen(pdf)).daten;
  // qpdf unpacks the streams and object streams first. A search in packed bytes would find nothing
  // and prove nothing.
  const std::string klar = ausgabe("qpdf --qdf --object-streams=disable {} -", flach);
  // The first and third word come from the note that does not print and from its structure
  // element, the second from the square that is painted. The last is not in the input, so no name
  // of that kind may be left behind.
  for (const char* weg : {"Geheimer", "Gemalter", "Geheimes", "OstrelBeiseite"})
    EXPECT_EQ(klar.find(weg), std::string::npos) << weg;
  const PdfRoh roh(flach);
  // The first and the last find are the same place only if the address does not occur twice, so
  // the link must not exist as a second copy.
  EXPECT_EQ(klar.find("example.org"), klar.rfind("example.org")) << "one link";
  const PdfWert annotationen = roh.array(roh.seiten()[0].dict["/Annots"]);
  ASSERT_EQ(annotationen.size(), 1U);
  const PdfWert elemente = roh.array(roh.dict(roh.katalog()["/StructTreeRoot"])["/K"]);
  // Of the three structure elements, the one for the note has to go. The paragraph and the link
  // remain, in this order.
  ASSERT_EQ(elemente.size(), 2U);
  // The structure has to name the very object that the page lists. An equal copy under another
  // number would break the tie between tag and link.
  EXPECT_EQ(roh.dict(roh.dict(elemente[1])["/K"])["/Obj"], annotationen[0]);
}

// Annotations without pictures: files draw their rectangles close around lines, and mark text that runs upwards.
TEST(Flach, LinienUndMarkierungenOhneBild) {
  const std::pair<const char*, std::pair<int, int>> faelle[] = {
      // and a place that is painted
      {"/Subtype /Line /Rect [50 100 250 100] /L [50 100 250 100] /C [1 0 0] /BS << /W 4 >>", {150, 100}},
      {"/Subtype /Line /Rect [50 100 250 100] /L [50 100 250 100] /BS << /W 4 >>", {150, 100}},
      {"/Subtype /PolyLine /Rect [50 50 50 250] /Vertices [50 50 50 250] /C [1 0 0] /BS << /W 4 >>", {50, 150}},
      {"/Subtype /Polygon /Rect [50 50 250 250] /Vertices [50 50 250 50 50 250] /IC [1 0 0]", {80, 80}},
      {"/Subtype /Ink /Rect [50 100 250 100] /InkList [[50 100 250 100]] /C [1 0 0] /BS << /W 4 >>", {150, 101}},
      {"/Subtype /Highlight /Rect [50 50 250 70] /QuadPoints [50 50 250 50 250 70 50 70] /C [1 0 0]", {60, 60}},
      {"/Subtype /StrikeOut /Rect [50 50 52 250] /QuadPoints [50 50 50 250 52 50 52 250] /C [1 0 0]", {51, 200}},
      {"/Subtype /Underline /Rect [50 50 90 250] /QuadPoints [50 50 50 250 90 50 90 250] /C [1 0 0]", {90, 200}}};
  for (const auto& [eintraege, ort] : faelle) {
    const Bytes pdf = testPdf({{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
                              {std::string("<< /Type /Annot /F 4 ") + eintraege + " >>"});
    EXPECT_NE(farbeBei(abwarten(flachUndPruefen(pdf)).daten, ort.first, ort.second), "FFFFFF") << eintraege;
  }
}

// "Belassen" means that nothing about them changes.
TEST(Flach, WasBleibenSollBleibtWieEsWar) {
  const Bytes pdf =
      testPdf({{"BT /F1 20 Tf 60 70 Td (Text) Tj ET", "/MediaBox [0 0 300 300] /Annots [6 0 R 7 0 R 8 0 R 9 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (A) /V (Ada) /DA (/F1 12 Tf 0 g) /Rect [50 50 200 80] /F 4 "
               "/MK << /BG [0.9 0.9 1] >> >>",
               "<< /Type /Annot /Subtype /Text /Rect [100 100 120 120] /Contents (Notiz) /Popup 8 0 R >>",
               "<< /Type /Annot /Subtype /Popup /Rect [100 100 220 220] /Parent 7 0 R >>",
               "<< /Type /Annot /Subtype /Square /Rect [10 10 50 50] /C [1 0 0] /IC [0 1 0] /F 4 >>"},
              "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) /NeedAppearances true >>");
  // Fields and annotations that do not print are both left alone. Of the four, only the square is
  // neither, so it alone is painted and leaves the list.
  const FlachOptionen belassen{.nichtDruckbare = FlachUmgang::belassen, .formularfelder = FlachUmgang::belassen};
  const Bytes flach = abwarten(flachUndPruefen(pdf, belassen)).daten;
  const PdfRoh vorher(pdf), nachher(flach);
  EXPECT_EQ(pdfWertText(nachher.array(nachher.seiten()[0].dict["/Annots"])), "[6 0 R 7 0 R 8 0 R]");
  // Entries go into a map by name, so their order in the file does not matter, only their names
  // and values.
  const auto eintraege = [](const PdfWert& a) {
    std::map<std::string, std::string> aus;
    for (const auto& [schluessel, wert] : a.eintraege()) aus[schluessel] = pdfWertText(wert);
    return aus;
  };
  for (const int n : {6, 7, 8}) EXPECT_EQ(eintraege(nachher.objekt(n)), eintraege(vorher.objekt(n)));
  EXPECT_EQ(farbeBei(flach, 30, 30), "00FF00");
  // The kept field still has no picture of its own. Without this flag, programs would no longer
  // know that they have to draw it.
  EXPECT_TRUE(nachher.dict(nachher.katalog()["/AcroForm"])["/NeedAppearances"].wahr());
}

// Where a form asks for new pictures, some programs show no signature. Nobody has to draw anything after this.
TEST(Flach, VorDerErstenSignaturSindAlleFeldbilderDa) {
  // The signature is object 7 in both files. Only the argument decides whether the form lists it
  // among its fields, and so whether the file counts as signed.
  const auto formular = [](const std::string& felder) {
    return testPdf(
        {{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
        {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (A) /V (Ada) /DA (/F1 12 Tf 0 g) /Rect [50 50 200 80] /F 4 >>",
         "<< /FT /Sig /T (S) /V << /Type /Sig /Contents <00> /ByteRange [0 1 2 3] /Name (Bob) >> >>"},
        "/AcroForm << /Fields [" + felder +
            "] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> /NeedAppearances true >>");
  };
  const Bytes pdf = formular("6 0 R"), fertig = abwarten(feldbilderFestlegen(pdf));
  // The old bytes stay as they are and the changes are appended. The flag that asks for new
  // pictures is thus still in the old part, and only the appended part is searched for it.
  EXPECT_TRUE(fertig.text().starts_with(pdf.text()));
  EXPECT_EQ(fertig.text().substr(pdf.size()).find("NeedAppearances"), std::string_view::npos);
  EXPECT_EQ(getrimmt(ausgabe("pdftotext {} -", fertig)), "Ada");
  const Bytes signiert = formular("6 0 R 7 0 R");
  // Once a signature is there, not a byte may change, not even by an appendix.
  EXPECT_EQ(abwarten(feldbilderFestlegen(signiert)), signiert);
}

TEST(Flach, LeereSeiten) {
  const std::string feld =
      "<< /Type /Annot /Subtype /Widget /FT /Tx /T (A) /V (Ada) /DA (/Helv 12 Tf 0 g) /Rect [50 50 200 80] /F 4 "
      "/AP << /N 7 0 R >> >>";
  // No entry, null, an empty list, and a packed stream given as object 8: in each case the field
  // has to be drawn on a page that had nothing before.
  for (const std::string inhalt : {"", "/Contents null", "/Contents []", "/Contents 8 0 R"}) {
    SCOPED_TRACE(inhalt);
    const Bytes pdf =
        testPdf({{"", "/MediaBox [0 0 300 300] /Annots [6 0 R] " + inhalt}},
                {feld,
                 strom("BT /F1 12 Tf 2 5 Td (Ada) Tj ET",
                       "/Type /XObject /Subtype /Form /BBox [0 0 150 30] /Resources << /Font << /F1 3 0 R >> >>"),
                 strom(std::string("x\x9c\x03\0\0\0\0\1", 8), "/Filter /FlateDecode")},
                "/AcroForm << /Fields [6 0 R] /DA (/Helv 12 Tf 0 g) >>");
    const Bytes flach = abwarten(flachUndPruefen(pdf, {})).daten;
    ausgabe("qpdf --check {}", flach);
    EXPECT_NE(ausgabe("pdftotext {} - 2>&1", flach).find("Ada"), std::string::npos);
    // Leaving out the first letter finds "Error" as well as "error". The messages are in the text
    // because 2>&1 adds them.
    EXPECT_EQ(ausgabe("pdftotext {} - 2>&1", flach).find("rror"), std::string::npos);
    const PdfRoh roh(flach);
    InhaltSchriften schriften;
    const auto strom = seiteninhaltLesen(roh, roh.seiten()[0].dict, schriften);
    // The new content has to be complete, with each q closed and no Q too many. Otherwise what is
    // drawn later would inherit a wrong state.
    EXPECT_TRUE(strom->befund.ganz && strom->befund.offeneQ == 0 && strom->befund.ueberzaehligeQ.empty())
        << strom->inhalt;
  }
}

// Filled in by a program that left the drawing to others.
TEST(Flach, FelderZeigenWasSieHalten) {
  // The field holds "Neu" and its stored picture says "Alt", so the text that comes out tells
  // which of the two was used. The second argument can drop the flag that asks for new pictures.
  const auto formular = [](const std::string& zusatz, const std::string& verlangt = "/NeedAppearances true") {
    return testPdf(
        {{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
        {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (A) /V (Neu) /Rect [50 50 200 80] /F 4 " + zusatz + " >>",
         strom("BT /F1 12 Tf 2 5 Td (Alt) Tj ET",
               "/Type /XObject /Subtype /Form /BBox [0 0 150 30] /Resources << /Font << /F1 3 0 R >> >>")},
        "/AcroForm << /Fields [6 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> " + verlangt + " >>");
  };
  const auto text = [](const Bytes& pdf) { return getrimmt(ausgabe("pdftotext {} -", pdf)); };
  const Bytes ohneBild = formular(""), altesBild = formular("/AP << /N 7 0 R >>"),
              formatiert = formular("/AP << /N 7 0 R >> /AA << /F << /S /JavaScript /JS (f) >> >>");
  EXPECT_EQ(text(abwarten(flachUndPruefen(ohneBild, {})).daten), "Neu");
  // A field without a picture is drawn from its value even if the form does not ask for it.
  EXPECT_EQ(text(abwarten(flachUndPruefen(formular("", ""), {})).daten), "Neu");
  EXPECT_EQ(text(abwarten(flachUndPruefen(altesBild, {})).daten), "Neu");
  // This field has a script for its format. What its value should look like cannot be known
  // without running it, so the old picture stays.
  EXPECT_EQ(text(abwarten(flachUndPruefen(formatiert, {})).daten), "Alt");
  EXPECT_EQ(text(abwarten(nurGezeigtes(formatiert))), "Alt") << "only its own script knows the format";
  const Bytes gemalt = abwarten(nurGezeigtes(formular("", "")));
  EXPECT_EQ(text(gemalt), "Neu");
  // The form did not have the flag before, and drawing the missing picture must not bring it in.
  EXPECT_FALSE(PdfDatei(gemalt).dict(PdfDatei(gemalt).katalog()["/AcroForm"]).hat("/NeedAppearances"));
  EXPECT_EQ(text(abwarten(nurGezeigtes(altesBild))), "Neu");
}

TEST(Flach, HakenOhneBildBleibenZuSehen) {
  // The stored picture draws a 4 in the font ZaDb, which pdftotext reports as a check mark. Boxes
  // without a picture have to yield the same sign.
  const auto haken = [](const std::string& zustand) {
    const Bytes pdf =
        testPdf({{"", "/MediaBox [0 0 300 300] /Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /FT /Btn /T (A) /Rect [50 50 70 70] /F 4 " + zustand + " >>",
                 strom("BT /ZaDb 12 Tf 2 5 Td (4) Tj ET", "/Type /XObject /Subtype /Form /BBox [0 0 20 20]")},
                "/AcroForm << /Fields [6 0 R] /NeedAppearances true >>");
    return getrimmt(ausgabe("pdftotext {} -", abwarten(flachUndPruefen(pdf, {})).daten));
  };
  EXPECT_EQ(haken("/V /Ja /AS /Ja"), "✔");
  // With no state named, the value alone decides, as long as no picture contradicts it.
  EXPECT_EQ(haken("/V /Ja"), "✔");
  EXPECT_EQ(haken("/V /Off /AS /Off"), "");
  // The value is /Ja, but this box only has a picture for /Nein. So another box of the group is
  // the checked one, and this one stays empty.
  EXPECT_EQ(haken("/V /Ja /AP << /N << /Nein 7 0 R >> >>"), "");  // the chosen one is another of its group
  EXPECT_EQ(haken("/V /Ja /AP << /N << /Aus 8 0 R /Ja 7 0 R >> >>"), "✔");
  EXPECT_EQ(haken("/AS /Ja /AP << /N << /Ja 7 0 R >> >>"), "✔");  // its font is that of the form
}

TEST(Blatt, ZweiSeitenNebeneinander) {
  const std::string box = "/MediaBox [0 0 100 200]";
  const Bytes pdf = testPdf({{"1 0 0 rg 0 0 100 200 re f", box}, {"0 0 1 rg 0 0 100 200 re f", box}});
  // Two columns and one row on 200 by 200 give cells of 100 by 200, exactly the size of a page.
  // The points checked are the middles of the two cells, so swapped pages would show.
  const Bytes blatt = abwarten(mehrereSeitenProBlatt(pdf, 2, 1, 200, 200));
  EXPECT_EQ(gemalt(blatt).size(), 1U);
  EXPECT_EQ(farbeBei(blatt, 50, 100), "FF0000");
  EXPECT_EQ(farbeBei(blatt, 150, 100), "0000FF");
}

}  // namespace
}  // namespace ostrel
