// What a cleaned document still says of itself: its saved file is searched for it.
#include <gtest/gtest.h>

#include "data/bilder/jpeg.h"
#include "data/dokument/barrierefreiheit.h"
#include "data/dokument/test_dokument.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/pdf_roh/inhalt/cff.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// As phones write it, with a film behind the picture.
std::string mitExif(const std::string& jpeg) {
  // Both segments give their length as two bytes that count themselves but not the marker: 0x13 is
  // 19, so 2 plus the 17 bytes that follow, and 0x0A is 10, so 2 plus 8. The explicit string sizes
  // are needed because the literals contain zero bytes, at which a plain conversion would stop.
  // The 17 also takes in the literal's closing zero. The last text stands behind the end of the
  // picture, where no segment covers it.
  return jpeg.substr(0, 2) + std::string("\xFF\xE1\0\x13", 4) + std::string("Exif\0\0Kamera-471", 17) +
         std::string("\xFF\xE2\0\x0AMPF\0Wien", 12) + jpeg.substr(2) + "Film-Wien";
}

// Builds one box: four bytes of length, four letters of type, then the content. The length
// includes its own eight bytes of header, so the four bytes in the first box of jpx() give 12.
// Only the lowest length byte is filled in, so the content has to stay below 248 bytes.
std::string kasten(const std::string& art, const std::string& inhalt) {
  return std::string("\0\0\0", 3) + char(8 + inhalt.size()) + art + inhalt;
}
// A JPEG 2000 file without any pixels.
std::string jpx() {
  // The word sits in two places, an XML box and a comment segment inside the code stream. The
  // segment's 0x0D is 13: two bytes of length, two of kind and nine of text. "Pixel" follows that
  // segment and stands for picture data, which the first test expects to find again after
  // cleaning.
  return kasten("jP  ", "\r\n\x87\n") + kasten("xml ", "<ort>Wien</ort>") +
         kasten("jp2c", std::string("\xFF\x4F\xFF\x64\0\x0D\0\x01Prog-Wien", 17) + "\xFF\x90Pixel");
}

// With everything that hides beside a page.
Bytes verraeterisch(const std::string& bild) {
  // The references depend on how testPdf numbers things: the font is 3, the first page 4 with its
  // contents as 5, and the extra objects follow from 6 in the order listed. Here 6 is the picture,
  // 7 the metadata, 8 the thumbnail, 9 the JPEG 2000 file, 10 a link, 11 and 12 the attachment, 13
  // and 14 the form's XML and 15 the same picture in hex. An object put in between shifts all
  // later numbers. With a second page the extra objects begin at 8.
  return testPdf(
      {{"q 100 0 0 100 50 50 cm /Foto Do Q BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET",
        "/MediaBox [0 0 612 792] /Thumb 8 0 R /PieceInfo << /Progr << /Private (Notiz-Wien) >> >> /AA << /O << /S "
        "/JavaScript /JS (seiteWien) >> >> /Annots [10 0 R << /Type /Annot /Subtype /Link /Rect [9 0 18 9] /A << /S "
        "/JavaScript /JS (direktWien) >> >>] /Resources << /Font << /F1 3 0 R >> /XObject << /Foto 6 0 R /Karte 9 0 R "
        "/Gepackt 15 0 R "
        ">> >>"}},
      {strom(bild,
             "/Type /XObject /Subtype /Image /Width 4 /Height 4 /ColorSpace /DeviceRGB /BitsPerComponent 8 "
             "/Filter /DCTDecode"),
       strom("<x:xmpmeta>Verfasser-Wien</x:xmpmeta>", "/Type /Metadata /Subtype /XML"),
       strom("Daumen-Wien", "/Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8"),
       strom(jpx(), "/Type /XObject /Subtype /Image /Width 4 /Height 4 /Filter /JPXDecode"),
       "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /A << /S /JavaScript /JS (linkWien) >> >>",
       "<< /Type /Filespec /F (rechnung.xml) /EF << /F 12 0 R >> >>", strom("Betrag-Wien", "/Type /EmbeddedFile"),
       strom("<x:xmpmeta>Gestalter-Wien</x:xmpmeta>", ""), strom("<template/>", ""),
       strom(hexText(bild) + ">",
             "/Type /XObject /Subtype /Image /Width 4 /Height 4 /ColorSpace /DeviceRGB /BitsPerComponent 8 "
             "/Filter [/ASCIIHexDecode /DCTDecode]")},
      "/Metadata 7 0 R /OpenAction << /S /GoTo /D [4 0 R /Fit] /Next << /S /JavaScript /JS (startWien) >> >> "
      "/AcroForm << /Fields [] /XFA [(xmpmeta) 13 0 R (template) 14 0 R] >> /OCProperties << /OCGs [] /D << >> >> /AF "
      "[11 0 R] /Names << /EmbeddedFiles << /Names [(rechnung.xml) 11 0 R] >> "
      ">>");
}

}  // namespace

// Nearly everything planted carries the word "Wien", so one search of the saved file covers all
// hiding places at once. The rest of the test makes sure that cleaning does not simply throw away
// what the page needs.
TEST(Bereinigen, NothingStaysInTheFile) {
  // 4 by 4 pixels with 3 channels make the 48 bytes.
  const std::vector<uint8_t> rot(48, 200);
  const std::string jpeg(jpegSchreiben(rot.data(), 4, 4, 3).text());
  const auto b = geoeffnet(verraeterisch(mitExif(jpeg)));
  const auto da = abwarten(b->entfernbares());
  EXPECT_GT(da.metadaten, 0) << "without any entry of its own";
  // The four are the page's own action, the link written directly into /Annots, the link in object
  // 10 and the script chained behind the opening action by /Next. That last one is found only by
  // following the chain, since the action in front of it merely goes to a page.
  EXPECT_EQ(da.skripte, 4);
  EXPECT_EQ(abwarten(b->bereinigen({})).skripte, 4);
  EXPECT_TRUE(b->ungespeichert());
  const Bytes pdf = abwarten(b->speichern());
  const PdfRoh offen(pdf);
  // The save is read and written out once more, and the search runs over that second writing
  // instead of the bytes as they were saved.
  const std::string alles(PdfRoh(pdf).schreiben().text());
  EXPECT_EQ(alles.find("Wien"), std::string::npos);
  // Object 15 wraps the JPEG in hex digits, so a word left inside it would not show up as letters.
  // The search therefore also looks for its hex form.
  EXPECT_EQ(alles.find(hexText("Wien")), std::string::npos) << "in a picture that was packed once more";
  // The planted segments stand right behind the first two bytes, so the back half of the plain
  // JPEG has to come through byte for byte. A picture that was decoded and compressed again would
  // hardly pass this.
  EXPECT_NE(alles.find(jpeg.substr(jpeg.size() / 2)), std::string::npos) << "the picture's own bytes stay";
  for (const char* bleibt : {"Pixel", "<template/>"}) EXPECT_NE(alles.find(bleibt), std::string::npos) << bleibt;
  // The opening action is kept for its jump to the page, although the script that hung on its
  // /Next has to go. Dropping the whole action would also satisfy the search for the word, but the
  // document would then lose its starting page.
  EXPECT_TRUE(offen.katalog()["/OpenAction"].size() > 0) << "it still opens at its page";
  EXPECT_TRUE(offen.katalog().hat("/OCProperties"));
  const auto c = geoeffnet(pdf);
  const auto rest = abwarten(c->entfernbares());
  // Counting the cleaned file again has to give zero, otherwise users would be offered the same
  // entries after every save.
  EXPECT_EQ(rest.metadaten + rest.skripte, 0);
  EXPECT_EQ(seitenTexte(*c), "Sichtbar");
}

// Wherever a file can hold a text that no search of its pages finds.
TEST(Bereinigen, RedactedTextStaysNowhere) {
  const std::string form = "/Type /XObject /Subtype /Form /BBox [0 0 99 20] /Resources << /Font << /F1 3 0 R >> >>";
  // The word is split over two strings, so no single one in the stream contains it. That is why
  // the check below looks for the two halves and not for the whole word.
  const std::string wort = "BT /F1 9 Tf (Wolken) Tj (stein) Tj ET";
  // Each entry pairs the name of a hiding place, printed when a check fails, with the page
  // contents and the additions to the page's resources that lead there. All of them show the same
  // "Sichtbar", so that one expected text serves every case.
  const std::pair<const char*, Testseite> seiten[] = {
      {"descriptions in marks",
       {"/Span << /Alt (Foto von Wolkenstein) /E <FEFF0057006F006C006B0065006E0073007400650069"
        "006E> >> BDC BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET EMC",
        ""}},
      {"a mark without content", {"/Stelle << /Wer (Wolkenstein) >> DP BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET", ""}},
      {"names of marks", {"/Wolkenstein BMC BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET EMC", ""}},
      {"a comment", {"BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET % fuer Wolkenstein", ""}},
      {"named properties",
       {"/Span /M BDC BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET EMC",
        "/Properties << /M << /ActualText (Sichtbar) /Wer [(Wolkenstein)] >> >>"}},
      {"a tiling pattern",
       {"BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET /Pattern cs /T scn 0 0 99 99 re f", "/Pattern << /T 6 0 R >>"}},
      {"a mask",
       {"/G gs BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET",
        "/ExtGState << /G << /SMask << /S /Luminosity /G 7 0 R >> >> >>"}},
      {"a printing ink",
       {"/C cs 1 scn 9 9 9 9 re f BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET",
        "/ColorSpace << /C [/Separation /Wolkenstein#20Rot /DeviceGray << /FunctionType 2 /Domain "
        "[0 1] /C0 [1] /C1 [0] /N 1 >>] >>"}},
      {"names of fonts",
       {"BT /F1 12 Tf 72 700 Td (Sichtbar) Tj /F2 12 Tf ( ) Tj ET", "/Font << /F1 3 0 R /F2 9 0 R >>"}},
      {"a picture's description", {"/I Do BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET", "/XObject << /I 8 0 R >>"}},
      {"a screen's colours",
       {"/P cs 1 0 0 sc 9 9 9 9 re f BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET",
        "/ColorSpace << /P [/ICCBased 11 0 R] >>"}},
  };
  for (const auto& [ort, seite] : seiten) {
    // All six extra objects are in every file, whether the case refers to them or not: 6 the
    // pattern, 7 the mask, 8 the described picture, 9 and 10 the font with its file, 11 the colour
    // profile. The save may hold neither half of the word, so objects that the case leaves unused
    // must not bring it along either.
    const auto b = geoeffnet(testPdf(
        {{seite.inhalt, "/MediaBox [0 0 612 792] /Resources << /Font << /F1 3 0 R >> " + seite.eintraege + " >>"}},
        {strom(wort, "/PatternType 1 /PaintType 1 /TilingType 1 /XStep 99 /YStep 20 " + form),
         strom("1 g 0 0 612 792 re f " + wort, "/Group << /S /Transparency /CS /DeviceGray >> " + form),
         strom("x",
               "/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8 "
               "/Alt (Wolkenstein)"),
         "<< /Type /Font /Subtype /Type1 /BaseFont /WolkensteinSans-Bold /FontDescriptor << /Type /FontDescriptor "
         "/FontName /WolkensteinSans-Bold /FontFamily (Wolkenstein Sans) /Flags 32 /FontFile3 10 0 R >> >>",
         strom("WolkensteinSans-Bold Wolkenstein Sans", "/Subtype /Type1C"),
         strom(std::string(131, '\0') + "\1desc" + std::string("\0\0\0\x90\0\0\0\x22text\0\0\0\0", 16) +
                   "iMac von Wolkenstein 2020.",
               "/N 3 /Alternate /DeviceRGB")}));
    EXPECT_GT(abwarten(b->entfernbares({"Wolkenstein"})).geschwaerztes, 0) << ort;
    // Removing metadata is switched off, so that the list of redacted words has to do the work and
    // a general clean-up cannot hide a gap in it.
    abwarten(b->bereinigen({.metadaten = false, .geschwaerzt = {"Wolkenstein"}}));
    const Bytes pdf = abwarten(b->speichern());
    for (const char* rest : {"Wolken", "stein"}) EXPECT_FALSE(enthaelt(pdf, rest)) << ort;
    // The word has to go without harm to the page: the visible text is the same in every case,
    // also where the name of a mark, a font or an ink was changed around it.
    EXPECT_EQ(seitenTexte(*geoeffnet(pdf)), "Sichtbar") << ort;
  }
}

// The counterpart to the test before: there the word hangs on the page's contents and resources,
// here on the catalog, the form and the annotations. The hiding place under test comes in through
// the catalog entry, while the page stays the same in all cases.
TEST(Bereinigen, RedactedTextStaysInNoPartOfTheDocument) {
  // An appearance with two states: the normal one is the empty form 6, the one for a pressed mouse
  // button is form 7, which paints the word. A search through the normal look alone would miss it.
  const std::string bild = "<< /N 6 0 R /D 7 0 R >>";
  const std::pair<const char*, const char*> kataloge[] = {
      {"names of tags and their classes",
       "/StructTreeRoot << /Type /StructTreeRoot /RoleMap << /Wolkenstein /P >> /ClassMap << /Wolkenstein << /O "
       "/Layout "
       ">> >> /K [<< /S /Wolkenstein /C /Wolkenstein /P 1 0 R /Pg 4 0 R /K [] >>] /IDTree << /Names [(Wolkenstein) "
       "null] "
       ">> >>"},
      {"templates of pages", "/Names << /Templates << /Names [(Wolkenstein) 8 0 R] >> >>"},
      {"names of places", "/Dests << /Wolkenstein [4 0 R /Fit] >>"},
      {"properties and forms in XML",
       "/Metadata 12 0 R /AcroForm << /Fields [] /XFA [(template) 12 0 R (datasets) 12 0 R] >>"},
      {"scripts of fields",
       "/AcroForm << /Fields [<< /FT /Tx /T (a) /AA << /C << /S /JavaScript /JS (f='Wolkenstein') >> /K << /S "
       "/JavaScript /JS 9 0 R >> >> >>] >>"},
      {"pictures of signatures without a place",
       "/AcroForm << /Fields [<< /FT /Sig /T (a) /Rect [0 0 0 0] /AP << /N 7 0 R >> >>] >>"},
      {"states of check boxes",
       "/AcroForm << /Fields [<< /FT /Btn /T (a) /V /Wolkenstein /AS /Wolkenstein /AP << /N << /Wolkenstein 6 0 R >> "
       ">> "
       ">>] >>"},
      {"fields that stand on no page", "/AcroForm << /Fields [13 0 R] >>"},
  };
  for (const auto& [ort, katalog] : kataloge) {
    // The stamp 10 and the popup 11 are on the page in every case, so each run also tests a name,
    // a pressed appearance and a popup's own text. The other objects matter where the catalog
    // refers to them: 8 is a template, 9 a script kept in a stream, 12 XML with a letter outside
    // ASCII and 13 a choice field that no page lists.
    const auto b = geoeffnet(
        testPdf({{"BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET", "/MediaBox [0 0 612 792] /Annots [10 0 R 11 0 R]"}},
                {strom("", "/Type /XObject /Subtype /Form /BBox [0 0 9 9]"),
                 strom("BT /F1 9 Tf (Wolkenstein) Tj ET",
                       "/Type /XObject /Subtype /Form /BBox [0 0 9 9] /Resources << /Font << /F1 3 0 R >> >>"),
                 "<< /Type /Template /MediaBox [0 0 9 9] /Contents 7 0 R /Resources << /Font << /F1 3 0 R >> >> >>",
                 strom("f='Wolkenstein'", ""),
                 "<< /Type /Annot /Subtype /Stamp /NM (Wolkenstein 1) /Rect [0 0 9 9] /AP " + bild + " >>",
                 "<< /Type /Annot /Subtype /Popup /Rect [0 0 9 9] /Contents (Wolkenstein) >>",
                 strom("<x:xmpmeta xmlns:x='adobe:ns:meta/'>Fr\303\274her: Wolkenstein</x:xmpmeta>", ""),
                 "<< /FT /Ch /Ff 131072 /T (wolkenstein) /V (Frau Wolkenstein) /Opt [(Frau Wolkenstein) (Fritz)] >>"},
                katalog));
    // Scripts are not to be removed here, so the word has to be taken out of the field scripts by
    // the redaction itself. With the removal of scripts on, that case would pass without testing
    // it.
    abwarten(b->bereinigen({.metadaten = false, .skripte = false, .geschwaerzt = {"Wolkenstein"}}));
    EXPECT_FALSE(enthaelt(abwarten(b->speichern()), "Wolkenstein")) << ort;
  }
}

// The page shows none of it, so that nothing there is blackened.
TEST(Bereinigen, RedactedTextStaysInNoPartOfAField) {
  // In each line the word stands beside what the field shows: in another name, the rich text, a
  // button's captions, the default, or the stored half of a choice. In /Opt a pair holds the
  // stored value first and the shown text second, so /V (wolkenstein) with the pair (wolkenstein)
  // (Meier) shows "Meier". Value and option have to be changed together there, or the field no
  // longer finds its text.
  for (const char* feld :
       {"/FT /Tx /V (Meier) /TM (wolkenstein) /TU (An Wolkenstein)", "/FT /Tx /V (Meier) /RV (<p>Wolkenstein</p>)",
        "/FT /Btn /Ff 65536 /MK << /CA (OK) /AC (Wolkenstein) /RC (Wolkenstein) >>",
        "/FT /Ch /Ff 131072 /V (1) /DV (2) /Opt [[(1) (Fritz)] [(2) (Frau Wolkenstein)]]",
        "/FT /Ch /Ff 131072 /V (wolkenstein) /Opt [[(wolkenstein) (Meier)] [(2) (Fritz)]]",
        "/FT /Ch /Ff 131072 /V (Meier) /DV (Wolkenstein) /Opt [(Meier) (Wolkenstein)]",
        "/FT /Tx /V () /DV (Wolkenstein) /AA << /F << /S /JavaScript /JS (AFDate_FormatEx\\(\"dd.mm.yyyy\"\\);) >> >>",
        "/FT /Btn /V /Off /DV /Wolkenstein /AS /Off /AP << /N << /Wolkenstein 7 0 R /Off 7 0 R >> >>"}) {
    const auto b = geoeffnet(
        testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                {"<< /Type /Annot /Subtype /Widget /F 4 /T (a) /Rect [50 50 150 70] " + std::string(feld) + " >>",
                 strom("", "/Type /XObject /Subtype /Form /BBox [0 0 9 9]")},
                "/AcroForm << /Fields [6 0 R] >>"));
    // Taken before cleaning and compared with the reopened save, so the test needs no expected
    // text for each line. What the field shows must be the same on both sides.
    const std::string gezeigt = gezeigterWert(*b->alleFelder().at(0).second);
    // Scripts stay, since one of the fields formats its value with one. The word is to leave the
    // fields by ausFeldern together with the list, not because whole groups of entries were
    // dropped.
    abwarten(b->bereinigen({.metadaten = false, .skripte = false, .geschwaerzt = {"Wolkenstein"}, .ausFeldern = true}));
    const Bytes pdf = abwarten(b->speichern());
    // Both spellings are looked for, because the fields use both while the list given to
    // bereinigen has only the capitalised one.
    for (const char* name : {"Wolkenstein", "wolkenstein"}) EXPECT_FALSE(enthaelt(pdf, name)) << feld;
    EXPECT_EQ(gezeigterWert(*geoeffnet(pdf)->alleFelder().at(0).second), gezeigt) << feld;
  }
}

// Other programs take pages out and leave the answers that stood there.
TEST(Bereinigen, AnswersThatNoPageShowsGo) {
  // Object 6 is listed among the form's fields but has no place on the page, whereas 7 is the
  // page's own field. The word is in both: in the value and the default of the first, and in the
  // rich text of the second beside its harmless value.
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [7 0 R]"}},
                                   {"<< /FT /Tx /T (Gehalt) /V (Wien-4711) /DV (Wien) >>",
                                    "<< /Type /Annot /Subtype /Widget /FT /Tx /T (a) /V (Ada) /RV (<p>Wien</p>) /Rect "
                                    "[50 50 150 70] >>"},
                                   "/AcroForm << /Fields [6 0 R 7 0 R] >>"));
  // Two entries are reported although three strings contain the word, so the number does not count
  // strings.
  EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 2);
  abwarten(b->bereinigen({}));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Wien"));
  // The field on the page keeps its plain value. Only the rich text that differed from it is taken
  // away.
  EXPECT_EQ(geoeffnet(pdf)->alleFelder().at(0).second->wert, "Ada");
}

// Contents still find what they paint, also where the name stands in another stream than its operator.
TEST(Bereinigen, NamesOfPicturesAndFontsTellNothing) {
  const auto bild = [](const std::string& text) {
    return strom("BT /F1 12 Tf 0 5 Td (" + text + ") Tj ET",
                 "/Type /XObject /Subtype /Form /BBox [0 0 99 20] /Resources << /Font << /F1 3 0 R >> >>");
  };
  // The page has two content streams, 6 and 7. The name /Im_wolkenstein ends the first and its
  // operator Do begins the second, so whoever renames has to read them as one. Two names differ
  // only in the case of one letter and must not fall together, and /N1 is already taken, so a new
  // name equal to it would paint the wrong form.
  const Bytes alt = testPdf(
      {{"",
        "/MediaBox [0 0 612 792] /Contents [6 0 R 7 0 R] /Resources << /Font << /Wolkenstein 8 0 R >> /XObject << "
        "/Im_Wolkenstein 9 0 R /Im_wolkenstein 10 0 R /N1 11 0 R >> >>"}},
      {strom("BT /Wolkenstein 12 Tf 72 700 Td (Eins) Tj ET q 1 0 0 1 72 500 cm /Im_Wolkenstein Do Q q 1 0 0 1 72 400 "
             "cm /Im_wolkenstein"),
       strom("Do Q q 1 0 0 1 72 300 cm /N1 Do Q"),
       "<< /Type /Font /Subtype /TrueType /BaseFont /WolkensteinSans-Bold /Encoding /WinAnsiEncoding >>", bild("Zwei"),
       bild("Drei"), bild("Vier")});
  const auto b = geoeffnet(alt);
  const std::string text = seitenTexte(*b);
  // "Vier" is painted last, by the second stream. Finding it shows that the text taken before
  // cleaning is complete; without this, two equally incomplete texts would compare as equal at the
  // end.
  EXPECT_NE(text.find("Vier"), std::string::npos) << text;
  abwarten(b->bereinigen({.metadaten = false, .geschwaerzt = {"Wolkenstein"}}));
  const Bytes neu = abwarten(b->speichern());
  // The first letter is left out so that the search catches the capitalised and the small spelling
  // together.
  EXPECT_FALSE(enthaelt(neu, "olkenstein"));
  EXPECT_EQ(seitenTexte(*geoeffnet(neu)), text);
}

// What is exported from the open document comes from there.
TEST(Bereinigen, TheOpenDocumentForgetsNamesToo) {
  // The name is in the author and the subject of a note from another program and in the prefix of
  // the page labels. The label reads "Wolkenstein 1" before cleaning, since the prefix is followed
  // by the page number.
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 12 Tf 72 700 Td (Sichtbar) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
      {"<< /Type /Annot /Subtype /Text /Rect [9 9 29 29] /T (Wolkenstein) /Subj (An Wolkenstein) /Contents (x) >>"},
      "/PageLabels << /Nums [0 << /P (Wolkenstein ) /S /D >>] >>"));
  const auto notiz = neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{100, 100}, {120, 80}}, .text = "eigen"});
  // Two layers whose names differ only in case, each with a copy of the same note. Once the name
  // is replaced both would be called the same, which is what the numbering checked below has to
  // prevent.
  for (const char* ebene : {"Fall Wolkenstein", "Fall wolkenstein"}) {
    b->ebeneAnlegen(ebene);
    b->anmerkungHinzufuegen(0, notiz->kopie([&](AnmerkungsDaten& k) { k.ebene = ebene; }));
  }
  // Hiding one of the two makes them distinguishable after the renaming. If they were merged or
  // swapped, the visibility would give it away.
  b->ebeneSetzen("Fall wolkenstein", false);
  abwarten(b->bereinigen({.metadaten = false, .geschwaerzt = {"Wolkenstein"}}));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Wolkenstein"));
  // The same checks run on the document still open and on the reopened save. A cleaning that took
  // effect only while writing would pass for the second and fail for the first.
  for (const auto& d : {b, geoeffnet(pdf)}) {
    EXPECT_EQ(d->beschriftungVon(0), "▮▮▮ 1");
    ASSERT_EQ(d->eintraege().at(0)->fremde.size(), 1U);
    EXPECT_EQ(d->eintraege()[0]->fremde[0]->autor, "▮▮▮");
    EXPECT_EQ(d->eintraege()[0]->fremde[0]->betreff, "An ▮▮▮");
    ASSERT_EQ(d->ebenen().size(), 2U);
    // The first layer becomes "Fall ▮▮▮", and as that name is then taken, the second gets " (2)"
    // behind it. The notes and the visibility settings refer to layers by name, so they have to be
    // renamed along with them.
    EXPECT_EQ(d->ebenen()[1].titel(), "Fall ▮▮▮ (2)");
    ASSERT_EQ(d->eintraege()[0]->anmerkungen.size(), 2U);
    EXPECT_EQ(d->eintraege()[0]->anmerkungen[0]->ebene, "Fall ▮▮▮");
    EXPECT_TRUE(d->ebeneSichtbar("Fall ▮▮▮"));
    EXPECT_FALSE(d->ebeneSichtbar("Fall ▮▮▮ (2)"));
  }
}

// A total may count a group by its name.
TEST(Bereinigen, TotalsGoOnCountingRenamedFields) {
  // Builds a text field 20 units high whose lower edge is at y; the remaining entries are passed
  // in as they stand.
  const auto feld = [](const std::string& angaben, int y) {
    const std::string hoehe = std::to_string(y);
    return "<< /Type /Annot /Subtype /Widget /FT /Tx /Rect [50 " + hoehe + " 150 " + std::to_string(y + 20) + "] " +
           angaben + " >>";
  };
  // Object 6 is the group "Posten" with the fields 7 and 8 below it, holding 100 and 50. Object 9
  // is the total, whose script adds up the group by its name and is listed in /CO, the order of
  // calculation. Renaming the group without the string inside that script would leave the total
  // with nothing to add.
  const auto b =
      geoeffnet(testPdf({{"", "/MediaBox [0 0 400 400] /Annots [7 0 R 8 0 R 9 0 R]"}},
                        {"<< /T (Posten) /Kids [7 0 R 8 0 R] >>", feld("/T (0) /Parent 6 0 R /V (100)", 300),
                         feld("/T (1) /Parent 6 0 R /V (50)", 250),
                         feld("/T (Summe) /V (150) /AA << /C << /S /JavaScript /JS (AFSimple_Calculate\\(\"SUM\", new "
                              "Array\\(\"Posten\"\\)\\);) >> >>",
                              200)},
                        "/AcroForm << /Fields [6 0 R 9 0 R] /CO [9 0 R] >>"));
  // The scripts have to stay, as the total is calculated by one. Only the name inside it may
  // change.
  abwarten(b->bereinigen({.metadaten = false, .skripte = false, .geschwaerzt = {"Posten"}, .ausFeldern = true}));
  const auto c = geoeffnet(abwarten(b->speichern()));
  const auto wert = [&](int i) { return c->alleFelder().at(size_t(i)).second->wert; };
  EXPECT_EQ(wert(2), "150");
  c->feldWerteSetzen({{c->alleFelder()[0].second->name, "200"}});
  // Setting the first item to 200 makes the total 200 + 50 = 250. The 150 checked before is merely
  // the stored value and would be right even if the script no longer found its group.
  EXPECT_EQ(wert(2), "250");
}

// Office programs note the company and the manager, some write all of it where PDFium does not look.
TEST(Bereinigen, EntriesThatNoProgramShowsGoToo) {
  const std::string seite = "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>";
  // In the first round the file's information is object 4, which has a manager but no title. In
  // the second it is written directly into the trailer with a title, and object 4 is left without
  // a reference from there. Both times the word has to be gone from the whole file.
  for (const char* info : {"/Info 4 0 R", "/Info << /Title (Akte Wien) >>"}) {
    const Bytes pdf = pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                                      seite, "<< /Manager (Eva Wien) >>"},
                                     info);
    const auto b = geoeffnet(pdf);
    EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 1) << info;
    abwarten(b->bereinigen({}));
    EXPECT_FALSE(enthaelt(abwarten(b->speichern()), "Wien")) << info;
  }
  const auto b =
      geoeffnet(pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>", seite,
                                "<< /Title (Akte) /Manager (Eva Wien) >>"},
                               "/Info 4 0 R"));
  // With metadata kept, only the entry with the word has to change. The title is searched for with
  // its parentheses, so that it must survive as the complete string.
  abwarten(b->bereinigen({.metadaten = false, .geschwaerzt = {"Wien"}}));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Wien"));
  EXPECT_TRUE(enthaelt(pdf, "(Akte)"));
}

TEST(Bereinigen, StatesOfRadioButtonsStayDifferent) {
  const auto knopf = [](const std::string& name, const std::string& as) {
    return "<< /Type /Annot /Subtype /Widget /Parent 6 0 R /Rect [9 9 29 29] /AS /" + as + " /AP << /N << /" + name +
           " 9 0 R /Off 9 0 R >> >> >>";
  };
  const auto b =
      geoeffnet(testPdf({{"", "/MediaBox [0 0 612 792] /Annots [7 0 R 8 0 R]"}},
                        {"<< /FT /Btn /Ff 32768 /T (arzt) /V /Anna /Kids [7 0 R 8 0 R] >>", knopf("Anna", "Anna"),
                         knopf("Hans", "Off"), strom("", "/Type /XObject /Subtype /Form /BBox [0 0 9 9]")},
                        "/AcroForm << /Fields [6 0 R] >>"));
  // "Off" is on the list on purpose. The format uses that name for a button that is not chosen, so
  // it may not be replaced even if it was asked for.
  abwarten(b->bereinigen({.metadaten = false, .geschwaerzt = {"Anna", "Hans", "Off"}}));
  const PdfDatei neu(abwarten(b->speichern()));
  const PdfWert feld = neu.dict(neu.dict(neu.katalog()["/AcroForm"])["/Fields"][0]);
  const auto zustand = [&](int i) { return neu.dict(neu.dict(neu.dict(feld["/Kids"][i])["/AP"])["/N"]).eintraege(); };
  // Counts how often the field's current value is among the states of button i: it should be one
  // for the chosen button and zero for the other.
  const auto hat = [&](int i) { return std::ranges::count(zustand(i), feld["/V"].name(), &PdfWert::Eintrag::first); };
  EXPECT_NE(feld["/V"].name(), "/Anna");
  EXPECT_EQ(std::ranges::count(zustand(1), "/Off", &PdfWert::Eintrag::first), 1) << "that is the format's own word";
  EXPECT_EQ(hat(0), 1);
  EXPECT_EQ(hat(1), 0);
}

// Names may have been replaced by others before.
TEST(Bereinigen, FontsForgetWhatStoodFirst) {
  // The comparison needs the text from before cleaning, because changes inside a font must not
  // alter what its letters are read as.
  const auto b = geoeffnet(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/buchstabenfolge_latein.pdf"));
  const std::string text = seitenTexte(*b);
  abwarten(b->bereinigen({}));
  const Bytes pdf = abwarten(b->speichern());
  const PdfDatei datei(pdf);
  int schriften = 0;
  for (const int n : datei.mitSchluessel("/FontFile3")) {
    const auto daten = datei.stromDaten(datei.objekt(n)["/FontFile3"]);
    if (const auto geordnet = daten ? cffNachNamen(daten->text()) : std::nullopt) {
      // Passing the saved font through cffNachNamen gives back the same bytes, so it is already in
      // the form that this function produces and nothing of an earlier arrangement is left in it.
      EXPECT_EQ(*geordnet, daten->text());
      ++schriften;
    }
  }
  // Without this count the loop could find no readable font at all and the test would still pass.
  EXPECT_EQ(schriften, 1);
  EXPECT_EQ(seitenTexte(*geoeffnet(pdf)), text);
}

// Programs that only append to a file leave in it what a page said before.
TEST(Bereinigen, EarlierStatesOfTheFileGo) {
  PdfRoh datei(testPdf({{"BT /F1 12 Tf 72 700 Td (Vergleich mit Wien) Tj ET", "/MediaBox [0 0 612 792]"}}));
  // Replaces the page's content stream under its existing number. nachtragen then appends the new
  // state behind the old bytes, so a reader sees "Vergleich" while the first sentence is still in
  // the file.
  datei.setzen(datei.seiten().front().dict["/Contents"].verweis(),
               PdfWert::strom(PdfWert::dict(), Bytes("BT /F1 12 Tf 72 700 Td (Vergleich) Tj ET")));
  const Bytes fortgeschrieben = datei.nachtragen();
  // Makes sure that the earlier state really is there; otherwise the later search for the word
  // would prove nothing.
  ASSERT_NE(fortgeschrieben.text().find("Wien"), std::string::npos);
  const auto b = geoeffnet(fortgeschrieben);
  EXPECT_EQ(seitenTexte(*b), "Vergleich");
  // Earlier states are counted as metadata, and as one entry. The current page gives no hint of
  // them, since its text has already been replaced.
  EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 1);
  abwarten(b->bereinigen({}));
  const Bytes sauber = abwarten(b->speichern());
  EXPECT_FALSE(PdfDatei(sauber).mehrereStaende());
  EXPECT_EQ(sauber.text().find("Wien"), std::string::npos);
  EXPECT_EQ(seitenTexte(*geoeffnet(sauber)), "Vergleich");
}

// Comments of all programs, fields, and what the layer itself is called.
TEST(Bereinigen, HiddenLayersTellNothing) {
  // Object 6 is a layer that is switched off. The note 7 and the field 9 belong to it, while the
  // note 8 and the field 10 belong to no layer and have to stay. The note added below puts one of
  // the document's own annotations on the same layer.
  const auto b = geoeffnet(
      testPdf({{"", "/MediaBox [0 0 612 792] /Annots [7 0 R 8 0 R 9 0 R 10 0 R]"}},
              {"<< /Type /OCG /Name (Einkauf-Wien) >>",
               "<< /Type /Annot /Subtype /Text /Rect [9 9 29 29] /Contents (fremd-Wien) /OC 6 0 R >>",
               "<< /Type /Annot /Subtype /Text /Rect [9 9 29 29] /Contents (offen) >>",
               "<< /Type /Annot /Subtype /Widget /FT /Tx /T (preis) /V (Feld-Wien) /Rect [50 9 99 29] /OC 6 0 R >>",
               "<< /Type /Annot /Subtype /Widget /FT /Tx /T (name) /V (Ada) /Rect [50 40 99 60] >>"},
              "/AcroForm << /Fields [9 0 R 10 0 R] >> /OCProperties << /OCGs [6 0 R] /D << /OFF [6 0 R] >> >>"));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::notiz,
                                            .punkte = {{100, 100}, {120, 80}},
                                            .text = "eigen-Wien",
                                            .ebene = "Einkauf-Wien"}));
  // Saves anew at each call, so the checks before and after undoing see the state of that moment.
  const auto alles = [&] { return std::string(PdfRoh(abwarten(b->speichern())).schreiben().text()); };
  // One layer with a foreign note, a field and an own note on it counts as one, not as three.
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 1);
  EXPECT_EQ(abwarten(b->bereinigen({.verborgenes = true})).verborgenes, 1);
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 0);
  EXPECT_TRUE(b->ebenen().empty()) << "saves would go on warning of it";
  EXPECT_EQ(alles().find("Wien"), std::string::npos);
  // As the only layer is gone, the catalog entry that lists layers has to go with it.
  EXPECT_EQ(alles().find("OCProperties"), std::string::npos);
  for (const char* bleibt : {"offen", "(Ada)"}) EXPECT_NE(alles().find(bleibt), std::string::npos) << bleibt;
  // Undoing brings the document's own note back, and the next save contains it again. A file that
  // is to be passed on therefore has to be saved before undoing.
  b->rueckgaengig();
  EXPECT_NE(alles().find("eigen-Wien"), std::string::npos);
}

// A signature or a plan has no letters.
TEST(Bereinigen, HiddenDrawingsGo) {
  // The coordinates 471 and 472 serve as search words, because lines have no text to look for.
  // Layer 6 with 471 is switched off and layer 7 with 472 is visible.
  const auto b = geoeffnet(testPdf({{"/OC /L BDC 471 10 m 90 90 l S EMC /OC /M BDC 10 472 m 90 90 l S EMC",
                                     "/MediaBox [0 0 612 792] /Resources << /Properties << /L 6 0 R /M 7 0 R >> >>"}},
                                   {"<< /Type /OCG /Name (Unterschrift) >>", "<< /Type /OCG /Name (Masse) >>"},
                                   "/OCProperties << /OCGs [6 0 R 7 0 R] /D << /OFF [6 0 R] >> >>"));
  EXPECT_EQ(abwarten(b->bereinigen({.verborgenes = true})).verborgenes, 1);
  const std::string danach(PdfRoh(abwarten(b->speichern())).schreiben().text());
  // Opens the rewritten bytes instead of the save itself, so the layers are read from the same
  // bytes in which the coordinates are searched.
  const auto c = geoeffnet(Bytes(danach));
  ASSERT_EQ(c->ebenen().size(), 1u);
  EXPECT_EQ(c->ebenen()[0].name, "Masse");
  EXPECT_TRUE(enthaelt(Bytes(danach), "472"));
  EXPECT_FALSE(enthaelt(Bytes(danach), "471"));
}

// Cropping hides the head of a scan; others only have to take the crop back.
TEST(Bereinigen, WhatIsCutOffOfPicturesGoes) {
  std::vector<uint8_t> scan(100 * 100, 240);
  // Dark stripes fill the upper 20 of 100 rows. The picture is stretched over 800 units, so a row
  // is 8 units high and the stripes take up the top 160. The crop at 600 cuts off 200 units or 25
  // rows, and with them all of the stripes.
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 100; ++x) scan[size_t(y * 100 + x)] = x % 7 < 3 ? 30 : 240;
  // The second page is cropped by a narrow margin as well, but nothing on it lies outside. It
  // shows that a crop alone is no reason for a change. With two pages the picture is object 8.
  const auto b = geoeffnet(testPdf(
      {{"q 600 0 0 800 0 0 cm /Scan Do Q",
        "/MediaBox [0 0 600 800] /CropBox [0 0 600 600] /Resources << /XObject << /Scan 8 0 R >> >>"},
       {"BT /F1 12 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 600 800] /CropBox [9 9 590 790]"}},
      {strom(std::string(jpegSchreiben(scan.data(), 100, 100, 1).text()),
             "/Type /XObject /Subtype /Image /Width 100 /Height 100 /BitsPerComponent 8 /ColorSpace /DeviceGray "
             "/Filter /DCTDecode")}));
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 1);
  abwarten(b->bereinigen({.verborgenes = true}));
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 0);
  const PdfDatei neu(abwarten(b->speichern()));
  const PdfWert seite = neu.seiten().at(0).dict;
  // The page's outer box shrinks to the crop, so taking the crop back reveals nothing more. The
  // second page keeps its 800 units, as nothing was hidden there.
  EXPECT_EQ(zahlenAus(neu, seite["/MediaBox"]), (std::vector<double>{0, 0, 600, 600}));
  EXPECT_EQ(zahlenAus(neu, neu.seiten().at(1).dict["/MediaBox"]), (std::vector<double>{0, 0, 600, 800}));
  const PdfWert bild = neu.dict(neu.dict(seite["/Resources"])["/XObject"]).eintraege().at(0).second;
  const auto rest = jpegLesen(neu.dekodiert(neu.aufloesen(bild), 1 << 20).bytes);
  ASSERT_TRUE(rest);
  // At a width of 100 the first 1600 pixels are 16 rows, well within the 25 that were cut off. The
  // scan had no value below 30, so a maximum under 20 means that these rows were painted over,
  // both the stripes and the light ground between them.
  EXPECT_LT(*std::max_element(rest->pixel.begin(), rest->pixel.begin() + 1600), 20);
}

// Office programs crop pictures by a frame around them. What is to be seen stays where it was.
TEST(Bereinigen, CroppedPicturesLoseWhatTheyHide) {
  // The photo is light at 200, with its upper 100 rows dark at 40. That edge in the middle shows
  // whether the remaining part has moved or been stretched after cropping.
  std::vector<uint8_t> foto(200 * 200, 200);
  for (int y = 0; y < 100; ++y) std::fill_n(foto.begin() + y * 200, 200, uint8_t(40));  // the upper half
  const std::string bild = "/Type /XObject /Subtype /Image /Width 200 /Height 200 /BitsPerComponent 8 ";
  // The photo covers 100 to 300 in both directions, and the frame lets 100 to 250 through in
  // height. So 150 of the 200 rows are visible and the top 50 are hidden.
  const std::string foto200 = "q 200 0 0 200 100 100 cm /Foto Do Q",
                    gerahmt = "q 100 100 200 150 re W n " + foto200 + " Q";
  // Three ways to the same picture: as a JPEG in a frame, as raw pixels in a frame, and as a JPEG
  // inside a form whose /BBox cuts at the same height. The last case has no clipping path on the
  // page, so the form's own box has to be taken into account.
  for (const auto& [jpeg, inhalt] : {std::pair(true, gerahmt), {false, gerahmt}, {true, std::string("/Form Do")}}) {
    const std::string daten =
        jpeg ? std::string(jpegSchreiben(foto.data(), 200, 200, 1).text()) : std::string(foto.begin(), foto.end());
    // The soft mask has 50 by 50 pixels for a photo of 200 by 200, so cropping has to work out the
    // part to keep separately for each. The page is tagged too, and the picture's description
    // hangs on the marked content around it.
    const auto b = geoeffnet(testPdf(
        {{"/Figure << /MCID 0 >> BDC " + inhalt + " EMC",
          "/MediaBox [0 0 400 400] /StructParents 0 /Resources << /XObject << /Foto 6 0 R /Form 10 0 R >> >>"}},
        {strom(daten, bild + "/ColorSpace /DeviceGray /SMask 7 0 R" + (jpeg ? " /Filter /DCTDecode" : "")),
         strom(std::string(50 * 50, '\xFF'),
               "/Type /XObject /Subtype /Image /Width 50 /Height 50 /BitsPerComponent 8 /ColorSpace /DeviceGray"),
         "<< /Type /StructTreeRoot /K [9 0 R] /ParentTree << /Nums [0 [9 0 R]] >> >>",
         "<< /Type /StructElem /S /Figure /P 8 0 R /Pg 4 0 R /K 0 /Alt (Der Hafen) >>",
         strom(foto200,
               "/Type /XObject /Subtype /Form /BBox [100 100 300 250] /Resources << /XObject << /Foto 6 0 R >> >>")},
        "/StructTreeRoot 8 0 R /MarkInfo << /Marked true >>"));
    const Bytes vorher = abwarten(b->speichern());
    EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 1);
    abwarten(b->bereinigen({.verborgenes = true}));
    EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 0);
    const Bytes nachher = abwarten(b->speichern());
    EXPECT_TRUE(enthaelt(nachher, "Der Hafen"));
    const PdfDatei neu(nachher);
    // 150 rows have to remain and up to 159 are accepted, which leaves room for rounding. The
    // original height of 200 would fail, also if the old picture merely stayed in the file beside
    // the new one.
    for (const int n : neu.mitSchluessel("/Height")) EXPECT_LT(neu.objekt(n)["/Height"].ganz(0), 160) << inhalt;
    const Bild alt = gemalt(vorher).at(0), jetzt = gemalt(nachher).at(0);
    // Taken as points from the top of the page, the visible part reaches from 150 to 300, with the
    // edge between dark and light at 200. The samples at 190 and 210 lie on both sides of that
    // edge, 160 is just below the cut and 140 above it. The tolerance of 6 allows for small
    // changes from compressing again.
    for (const auto& [x, y] : {std::pair(150, 160), {150, 250}, {290, 290}, {150, 140}, {150, 190}, {150, 210}})
      EXPECT_NEAR(alt.pixel(x, y)[0], jetzt.pixel(x, y)[0], 6) << x << " " << y << " " << jpeg;
  }
}

// Spreadsheets put a frame around each cell and the whole text into it.
TEST(Bereinigen, CellsLoseWhatTheirFrameCutsOff) {
  const std::string zeile = "BT /F1 12 Tf 52 %d Td (Ada Lovelace Schweigegeld) Tj ET", zelle = " 80 20 re W n ";
  // Draws one cell: a frame 80 wide and 20 high starting at x 50, with the text beginning at 52.
  // The text is longer than the cell, so its end is clipped at 130. The amount written separately
  // at x 140 stands where the hidden text would run on and must not be taken away with it.
  const auto inhalt = [&](int y) {
    const std::string hoehe = std::to_string(y);
    return "q 50 " + hoehe + zelle + ersetzt(zeile, "%d", std::to_string(y + 5)) + " Q ";
  };
  const Bytes pdf =
      testPdf({{inhalt(300) + inhalt(200) + "BT /F1 12 Tf 140 305 Td (12,50) Tj ET", "/MediaBox [0 0 400 400]"}});
  // The same file is opened twice, to compare two ways of losing the text: b is cleaned of what is
  // hidden, and in c a redaction is applied over the first cell.
  const auto b = geoeffnet(pdf), c = geoeffnet(pdf);
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 1);
  abwarten(b->bereinigen({.verborgenes = true}));
  EXPECT_EQ(abwarten(b->entfernbares()).verborgenes, 0);
  c->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{49, 299}, {131, 321}}}));
  abwarten(c->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  // After cleaning, both cells keep their visible name, hence 2. The redaction from 299 to 321
  // covers only the cell at 300, so one name remains in c. The hidden end must be absent from both
  // texts, also from the second cell of c, which the mark does not touch.
  for (const auto& [d, da] : {std::pair(b, 2), {c, 1}}) {
    const std::string text = seitenTexte(*geoeffnet(abwarten(d->speichern())));
    EXPECT_EQ(text.find("geld"), std::string::npos) << text;
    EXPECT_NE(text.find("12,50"), std::string::npos) << text;
    int namen = 0;
    // The last letter of the name is left out, so the count does not depend on how the letters
    // nearest the cut are treated.
    for (size_t i = text.find("Ada Lovelac"); i != text.npos; i = text.find("Ada Lovelac", i + 1)) ++namen;
    EXPECT_EQ(namen, da) << text;
  }
}

TEST(Bereinigen, HiddenFieldsGoFromPagesWithoutComments) {
  // The hidden field is the only annotation on the page. A cleaning that visited only pages with
  // comments would pass it by.
  const auto b = geoeffnet(
      testPdf({{"", "/MediaBox [0 0 612 792] /Annots [7 0 R]"}},
              {"<< /Type /OCG /Name (Intern) >>",
               "<< /Type /Annot /Subtype /Widget /FT /Tx /T (preis) /V (Feld-Wien) /Rect [50 9 99 29] /OC 6 0 R >>"},
              "/AcroForm << /Fields [7 0 R] >> /OCProperties << /OCGs [6 0 R] /D << /OFF [6 0 R] >> >>"));
  EXPECT_EQ(abwarten(b->bereinigen({.verborgenes = true})).verborgenes, 1);
  EXPECT_EQ(PdfRoh(abwarten(b->speichern())).schreiben().text().find("Wien"), std::string::npos);
}

// Many programs name the places of headings after their text. Links still arrive.
TEST(Bereinigen, NamesOfPlacesTellNothing) {
  // Object 8 is a link that knows its target by name alone. The name is resolved through the tree
  // under /Names to page object 6, the second page, while the older /Dests dictionary holds
  // another name for the first. The tree and the link have to receive the same new name, or the
  // link leads nowhere.
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 12 Tf 72 700 Td (Eins) Tj ET", "/MediaBox [0 0 612 792] /Annots [8 0 R]"}, {"", "/MediaBox [0 0 9 9]"}},
      {"<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /A << /S /GoTo /D (wohnung-wien) >> >>"},
      "/Names << /Dests << /Names [(wohnung-wien) [6 0 R /Fit]] >> >> /Dests << /wien [4 0 R /Fit] >>"));
  EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 1);
  abwarten(b->bereinigen({}));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "wien"));
  const auto neu = geoeffnet(pdf);
  // The new names must not be counted as telling something, or the document would be reported
  // again after every cleaning.
  EXPECT_EQ(abwarten(neu->entfernbares()).metadaten, 0);
  const auto links = abwarten(neu->seiten()[0]->loadLinks(false));
  ASSERT_EQ(links.size(), 1u);
  ASSERT_TRUE(links[0].dest);
  // The target was page object 6, so the second page, and pageNumber counts from one.
  EXPECT_EQ(links[0].dest->pageNumber, 2);
}

// Who gets some pages learns nothing of the others: neither the names of their layers nor the scripts of a form.
TEST(Bereinigen, ExtractedPagesKnowOnlyTheirOwnLayers) {
  // A page whose text belongs to the layer given by its object number and which carries one bead
  // of an article. Both pages call their layer /L, so only the reference tells which layer is
  // meant.
  const auto blatt = [](const std::string& ebene, const std::string& artikel) {
    return Testseite{"/OC /L BDC BT /F1 12 Tf 72 700 Td (Text) Tj ET EMC",
                     "/MediaBox [0 0 612 792] /Resources << /Font << /F1 3 0 R >> /Properties << /L " + ebene +
                         " >> >> /DPart 15 0 R /B [" + artikel + "]"};
  };
  // With two pages the extra objects start at 8: the two layers, a script, then for each page an
  // article with its bead, then the division of the document into parts, and at last a template
  // page. Layer 9, on the second page, is switched off. The catalog ties all of it together, so
  // copying the catalog along with a page would carry everything over.
  const auto b = geoeffnet(testPdf(
      {blatt("8 0 R", "12 0 R"), blatt("9 0 R", "14 0 R")},
      {"<< /Type /OCG /Name (Gehaelter) >>", "<< /Type /OCG /Name (Masse) >>", "<< /S /JavaScript /JS (geheim) >>",
       "<< /F 12 0 R /I << /Title (Kuendigung) >> >>", "<< /T 11 0 R /N 12 0 R /V 12 0 R /P 4 0 R /R [0 0 9 9] >>",
       "<< /F 14 0 R /I << /Title (Vereinsfest) >> >>", "<< /T 13 0 R /N 14 0 R /V 14 0 R /P 6 0 R /R [0 0 9 9] >>",
       "<< /Parent 16 0 R >>", "<< /DPM << /Kunde (Empfaenger Eins) >> /DParts [[15 0 R]] >>",
       "<< /Type /Page /Name (Vorlage) >>"},
      "/OCProperties << /OCGs [8 0 R 9 0 R] /D << /OFF [9 0 R] /Order [(Plan) [8 0 R 9 0 R]] >> >> /Names << "
      "/JavaScript << /Names [(start) 10 0 R] >> /Pages << /Names [(a) 17 0 R] >> >> /Threads [11 0 R 13 0 R] "
      "/DPartRoot << /DPartRootNode 16 0 R >>"));
  b->metadaten = {{"Title", "Akte Meier"}, {"Keywords", "Scheidung"}, {"Author", "Kanzlei Lot"}};
  // auszug counts pages from zero, so this is the second page, with the layer "Masse" and the
  // article "Vereinsfest".
  const Bytes teil = abwarten(b->auszug({1}));
  EXPECT_EQ(geoeffnet(teil)->metadaten["Author"], "Kanzlei Lot");
  // An extract of all pages keeps the title. With only some of them the title and the keywords go,
  // since they describe the whole, while the author stays in both cases.
  EXPECT_EQ(geoeffnet(abwarten(b->auszug({0, 1})))->metadaten["Title"], "Akte Meier");
  for (const char* weg : {"Akte Meier", "Scheidung", "Gehaelter", "geheim", "Kuendigung", "Empfaenger", "Vorlage"})
    EXPECT_FALSE(enthaelt(teil, weg)) << weg;
  EXPECT_TRUE(enthaelt(teil, "Vereinsfest"));
  const auto c = geoeffnet(teil);
  ASSERT_EQ(c->ebenen().size(), 1u);
  EXPECT_EQ(c->ebenen()[0].name, "Masse");
  // The layer was hidden in the original and has to arrive hidden, or the extract would show what
  // the document did not.
  EXPECT_FALSE(c->ebenen()[0].sichtbar);
  // Extracting works on a copy: the open document still has the layer that the extract left out.
  EXPECT_TRUE(enthaelt(abwarten(b->speichern()), "Gehaelter"));
}

TEST(Bereinigen, ExtractedPagesForgetTheTagsOfOthers) {
  // Both pages use the mark number 0, and the page's own key into /ParentTree decides which
  // element is meant. The elements' names are in the /IDTree as well as in the elements, so
  // dropping the first page's element alone would leave its name in the tree.
  const auto b = geoeffnet(testPdf(
      {{"/P << /MCID 0 >> BDC BT /F1 12 Tf 72 700 Td (Eins) Tj ET EMC", "/MediaBox [0 0 612 792] /StructParents 0"},
       {"/P << /MCID 0 >> BDC BT /F1 12 Tf 72 700 Td (Zwei) Tj ET EMC", "/MediaBox [0 0 612 792] /StructParents 1"}},
      {"<< /Type /StructTreeRoot /K [9 0 R 10 0 R] /ParentTree << /Nums [0 [9 0 R] 1 [10 0 R]] >> /IDTree << /Names "
       "[(befund-meier) 9 0 R (befund-schulz) 10 0 R] >> >>",
       "<< /Type /StructElem /S /P /P 8 0 R /Pg 4 0 R /K 0 /ID (befund-meier) >>",
       "<< /Type /StructElem /S /P /P 8 0 R /Pg 6 0 R /K 0 /ID (befund-schulz) >>"},
      "/StructTreeRoot 8 0 R /MarkInfo << /Marked true >>"));
  const Bytes teil = abwarten(b->auszug({1}));
  EXPECT_FALSE(enthaelt(teil, "meier"));
  EXPECT_TRUE(enthaelt(teil, "befund-schulz"));
}

// Data that belongs to a page or a formula is no attachment for viewers, but a file inside of the file.
TEST(Bereinigen, FilesThatBelongToPagesGoToo) {
  // The file hangs on the page by /AF and is not listed under /EmbeddedFiles, so a search of the
  // catalog's attachments would not find it.
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 12 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 612 792] /AF [6 0 R]"}},
      {"<< /Type /Filespec /F (tabelle.csv) /AFRelationship /Data /EF << /F 7 0 R >> >>", strom("Umsatz-Wien", "")}));
  // The control for the search below: without cleaning, a save does contain the data in a form
  // that enthaelt can find.
  EXPECT_TRUE(enthaelt(abwarten(b->speichern()), "Wien"));
  EXPECT_EQ(abwarten(b->bereinigen({})).anhaenge, 1);
  EXPECT_TRUE(b->ungespeichert());
  EXPECT_EQ(abwarten(b->entfernbares()).anhaenge, 0);
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(pdf, "Wien"));
  EXPECT_EQ(seitenTexte(*geoeffnet(pdf)), "Text");
}

TEST(Bereinigen, ActionsThatFollowThemselvesEnd) {
  // Object 6 names itself three times as its own successor. Following /Next without remembering
  // the objects already visited would not end, and the number of paths would triple at each step.
  // What matters is that the count returns; its exact value is left open.
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 612 792]"}},
                            {"<< /S /GoTo /D [4 0 R /Fit] /Next [6 0 R 6 0 R 6 0 R] >>"}, "/OpenAction 6 0 R");
  const auto b = geoeffnet(pdf);
  EXPECT_GT(abwarten(b->entfernbares()).skripte, 0);
}

TEST(Barrierefreiheit, FactsAndWhatCanBeMended) {
  const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td (Text) Tj ET", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                                   {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /Rect [10 10 200 30] >>"},
                                   "/AcroForm << /Fields [6 0 R] >>"));
  // Puts all findings into one line so that a single comparison covers them, their order included.
  // Behind each name stands + for good, ? for a warning or - for a failure, and a ! where it can
  // be mended: "sprache-! " is a missing language that the program can add.
  const auto pruefen = [&] {
    std::string aus;
    for (const PruefBefund& f :
         barrierefreiheitPruefen(PdfDatei(abwarten(b->unverschluesselt())), {2, {1}}, b->metadaten["Title"]))
      aus += f.id +
             (f.stand == PruefStand::ok        ? "+"
              : f.stand == PruefStand::warnung ? "?"
                                               : "-") +
             (f.behebbar ? "! " : " ");
    return aus;
  };
  EXPECT_EQ(pruefen(), "tags- sprache-! titel-! titelanzeige?! schriften? text? felder?! ");
  // Three calls mend four findings: the first sets the language and the showing of the title, the
  // second gives the fields their descriptions, and the title is entered directly. The tags, fonts
  // and text findings are not marked as mendable and stay as they were.
  b->lesehilfeSetzen(spracheVorschlag(), true);
  b->felderBeschriftenAn();
  b->metadaten["Title"] = "T";
  EXPECT_TRUE(b->ungespeichert());
  EXPECT_EQ(pruefen(), "tags- sprache+ titel+ titelanzeige+ schriften? text? felder+ ");
  // An empty language removes the one set before, while the empty second argument leaves the
  // showing of the title as it is. So only "sprache" falls back.
  b->lesehilfeSetzen("", {});  // what was wrong can be taken back
  EXPECT_EQ(pruefen(), "tags- sprache-! titel+ titelanzeige+ schriften? text? felder+ ");
}

TEST(Barrierefreiheit, LanguagesAsPeopleWriteThem) {
  // Fixed first, so that the result does not depend on the language in which the tests happen to
  // run.
  Sprache::einstellen("de");
  // Codes are accepted with blanks around them, with an underscore and in small letters, so "
  // en_gb " becomes "en-GB". Names work in German, in English and in the language itself. Anything
  // else, the empty text included, gives no value instead of a guess.
  const std::pair<const char*, std::optional<std::string>> faelle[] = {
      {"de-DE", "de-DE"}, {" en_gb ", "en-GB"}, {"Englisch", "en"}, {"türkisch", "tr"},
      {"français", "fr"}, {"Polish", "pl"},     {"Unsinn", {}},     {"", {}}};
  for (const auto& [eingabe, soll] : faelle) EXPECT_EQ(sprachkennung(eingabe), soll) << eingabe;
}

// Marks that keep the layout of changed pages tell which texts were changed, and how long they were. They stay with the
// document alone.
TEST(Bereinigen, WelcheTexteGeaendertWurdenErfaehrtNiemand) {
  const auto markiert = [](const Bytes& pdf) {
    // qpdf writes the file out with its streams and objects unpacked; otherwise the name of the
    // mark could be inside compressed data and the search would miss it. The test needs that
    // program to be installed.
    return ausgabe("qpdf --qdf --object-streams=disable {} -", pdf).find("/OstrelText") != std::string::npos;
  };
  const auto b =
      geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td (Miete 900 Euro) Tj ET BT /F1 12 Tf 72 600 Td (Ort) Tj ET"}}));
  EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 0);
  abwarten(b->textAendern(0, {.rechteck = {72, 690, 260, 720}, .alt = "Miete 900 Euro", .neu = "Miete 1200 Euro"}));
  // The change is counted as soon as it is made, before any save has written a mark into a file.
  EXPECT_EQ(abwarten(b->entfernbares()).metadaten, 1) << "not saved yet";
  const Bytes gespeichert = abwarten(b->speichern());
  EXPECT_TRUE(markiert(gespeichert));
  // An ordinary save keeps the marks, because the layout of the changed page depends on them
  // later. The flattened copy has to leave them out without any cleaning.
  EXPECT_FALSE(markiert(abwarten(b->speichernAbgeflacht({}))));
  // Two independent documents from the same marked save, since each of the two ways below has to
  // remove the marks by itself.
  const auto bereinigt = geoeffnet(gespeichert), geschwaerzt = geoeffnet(gespeichert);
  EXPECT_GT(abwarten(bereinigt->bereinigen({})).metadaten, 0);
  EXPECT_FALSE(markiert(abwarten(bereinigt->speichern())));
  // The redaction lies on the beginning of the changed line only. Even so, no mark may remain in
  // the file afterwards, as it would tell about the text that was blackened.
  geschwaerzt->anmerkungenHinzufuegen(
      {{0, {neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{70, 715}, {110, 695}}})}}});
  abwarten(geschwaerzt->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  EXPECT_FALSE(markiert(abwarten(geschwaerzt->speichern())));
}

}  // namespace ostrel
