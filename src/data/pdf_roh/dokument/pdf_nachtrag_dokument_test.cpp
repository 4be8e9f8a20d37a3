/*
 * Checks the passes that add document-wide data, bookmarks and PDF/A marking to a file. Nearly all
 * tests start from the small document of drei(), run one pass on it and then look at the objects.
 * Some read them straight from the PdfRoh, others write the file and parse it again as a PdfDatei,
 * which also covers the saved form. Object numbers in the checks, such as 3 to 5 for the pages,
 * come from the text in drei().
 */
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen_stile.h"
#include "data/pdf_roh/dokument/pdfa.h"

namespace ostrel {
namespace {

// Three pages; the last has no content.
PdfRoh drei(const std::string& katalog = "") {
  // Pages 3 and 4 share the stream 7, once as a plain reference and once in a list, so both forms
  // of /Contents are covered. The /MediaBox stands in the page tree and has to be inherited; its
  // lower edge at 20 and the /CropBox edge at -10 show whether positions are moved by the box.
  return PdfRoh(Bytes("%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R " + katalog + " >> endobj\n" +
                      "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /MediaBox [0 20 100 200] >> endobj\n"
                      "3 0 obj << /Type /Page /Parent 2 0 R /Contents 7 0 R /Tabs /R >> endobj\n"
                      "4 0 obj << /Type /Page /Parent 2 0 R /Contents [7 0 R] /CropBox [0 -10 100 782] >> endobj\n"
                      "5 0 obj << /Type /Page /Parent 2 0 R >> endobj\n"
                      "7 0 obj << /Length 3 >> stream\nq Q\nendstream endobj\n"
                      "trailer << /Root 1 0 R >>\n"));
}

TEST(PdfDokument, PapierLiegtUnterDemInhalt) {
  PdfRoh roh = drei();
  // Two pages have the same colour and must share one stream. Index 9 has no page and is passed
  // over.
  papierUnterlegen(roh, {{0, 0xFFF0C0}, {1, 0xFFF0C0}, {2, 0x000000}, {9, 1}});
  const PdfWert inhalt = roh.objekt(3)["/Contents"];
  ASSERT_EQ(inhalt.size(), 2u);
  EXPECT_EQ(inhalt[1].verweis(), 7);
  EXPECT_EQ(inhalt[0], roh.objekt(4)["/Contents"][0]);
  EXPECT_EQ(roh.stromDaten(inhalt[0])->text(), "q 1.000 0.941 0.753 rg -50000 -50000 100000 100000 re f Q\n");
  // The page had no content, so the background is its single entry.
  EXPECT_EQ(roh.objekt(5)["/Contents"].size(), 1u);
}

TEST(PdfDokument, ReihenfolgeBeschriftungUndMetadaten) {
  PdfRoh roh = drei("/PageLabels << /Nums [] >>");
  tabReihenfolgeSchreiben(roh, "S");
  seitenbeschriftungenSchreiben(roh, PdfWert::aus("<< /Nums [0 << /S /r >>] >>"));
  // "Custom1" falls out because of its digit, the author because it is blank, and the given
  // producer is replaced. That leaves /Title, /Producer and /ModDate.
  metadatenSchreiben(roh, {{"Title", "Größe"}, {"Custom1", "x"}, {"Author", "   "}, {"Producer", "Andere"}});
  const PdfDatei neu(roh.nachtragen());
  for (const int seite : {3, 4, 5}) EXPECT_TRUE(neu.objekt(seite)["/Tabs"].istName("/S"));
  EXPECT_EQ(neu.wert(neu.katalog(), "/PageLabels")["/Nums"].size(), 2u);
  const PdfWert info = neu.dict(neu.trailer()["/Info"]);
  EXPECT_EQ(info["/Title"].text(), "Größe");
  EXPECT_EQ(info["/Producer"].text(), "Ostrel PDF");
  EXPECT_EQ(info.size(), 3u);  // and the date
}

TEST(PdfLesezeichen, BaumMitZaehlernStilenUndZielen) {
  PdfRoh roh = drei("/Outlines 99 0 R /PageMode /UseThumbs");
  // The blank title is dropped and its children B and C move up to A. E points to page index 3,
  // which three pages do not have, so it is dropped as well.
  lesezeichenSchreiben(roh, {{.titel = "A", .seite = 1, .oben = 700, .farbe = 0x336699, .fett = true, .kursiv = true},
                             {.titel = " ", .tiefe = 1},
                             {.titel = "B", .tiefe = 2, .seite = 0, .oben = 123.456, .offen = false},
                             {.titel = "C", .tiefe = 2, .seite = 2},
                             {.titel = "D", .seite = 2},
                             {.titel = "E", .seite = 3}});
  const PdfDatei neu(roh.nachtragen());
  const PdfWert katalog = neu.katalog(), baum = neu.dict(katalog["/Outlines"]);
  EXPECT_TRUE(katalog["/PageMode"].istName("/UseOutlines"));
  EXPECT_EQ(baum["/Count"].ganz(), 3);  // A, B, D: C is hidden in B
  const PdfWert a = neu.dict(baum["/First"]), b = neu.dict(a["/First"]), c = neu.dict(b["/First"]);
  // Negative because B is closed; the number tells how many entries would show if it were opened.
  EXPECT_EQ(b["/Count"].ganz(), -1);
  EXPECT_EQ(c["/Title"].text(), "C");
  EXPECT_EQ(neu.dict(a["/Next"])["/Title"].text(), "D");
  // Heights count from the lower edge of the page's box: 700 with an edge at -10 gives 690. For B,
  // 123.456 with the inherited edge at 20 gives 143.456, written with two decimals.
  EXPECT_EQ(a["/Dest"][3].zahl(0), 690);
  EXPECT_EQ(b["/Dest"][3].zahl(0), 143.46);  // the box comes from the page tree
  // Italic is 1 and bold is 2, so both together make 3.
  EXPECT_EQ(a["/F"].ganz(), 3);
  EXPECT_EQ(lesezeichenStil(neu, a).farbe, 0xFF336699u);
}

TEST(PdfLesezeichen, OhneBrauchbareBleibtDieDatei) {
  PdfRoh roh = drei();
  lesezeichenSchreiben(roh, {{.titel = "  "}, {.titel = "X", .seite = 3}});
  // One title is blank and the other has no page, so nothing is left to write and the document
  // must not count as changed.
  EXPECT_FALSE(roh.geaendert());
}

TEST(PdfA, Kennzeichnen) {
  PdfRoh roh = drei(
      "/OpenAction [3 0 R /Fit] /AA << /WC 4 0 R >> /NeedsRendering true /Metadata 7 0 R"
      " /Names << /JavaScript << >> >>");
  pdfAKennzeichnen(roh, {{"Title", "A & B <1>"}, {"Author", "  "}, {"CreationDate", "D:20260102"}});
  const PdfDatei neu(roh.nachtragen());
  const PdfWert katalog = neu.katalog();
  // /Type, /Pages and the two entries read below fill the four places, so the start action, /AA,
  // /NeedsRendering and the emptied /Names must be gone.
  EXPECT_EQ(katalog.size(), 4u);
  const std::string xmp(neu.stromDaten(katalog["/Metadata"])->text());
  EXPECT_NE(xmp.find("A &amp; B &lt;1&gt;"), std::string::npos);
  // A date without a time is filled up to midnight in UTC.
  EXPECT_NE(xmp.find("<xmp:CreateDate>2026-01-02T00:00:00Z<"), std::string::npos);
  // The blank author must not leave an empty element behind.
  EXPECT_EQ(xmp.find("dc:creator"), std::string::npos);
  EXPECT_EQ(neu.stromDaten(katalog["/OutputIntents"][0]["/DestOutputProfile"])->size(), 512u);
  EXPECT_EQ(neu.dict(neu.trailer()["/Info"])["/Title"].text(), "A & B <1>");
  EXPECT_EQ(xmpDatum("D:20260131120001+01'30'"), "2026-01-31T12:00:01+01:30");
}

TEST(PdfA, OhneVerbotenes) {
  PdfRoh roh = drei();
  const int skript =
      roh.neu(PdfWert::aus("<< /Subtype /Link /Rect [0 0 9 9] /A << /S /JavaScript /JS (x) >> /AA << >> >>"));
  const int link = roh.neu(PdfWert::aus("<< /Subtype /Link /Rect [0 0 9 9] /A << /S /URI /URI (x:y) >> >>"));
  // PDF/A forbids LZW. The data is packed twice, as hexadecimal digits around LZW, so both layers
  // have to be undone before it is packed again with Flate.
  const int lzw = roh.neu(PdfWert::strom(PdfWert::aus("<< /Filter [/ASCIIHexDecode /LZWDecode] /Interpolate true >>"),
                                         Bytes("800B6050220C0C8501>")));
  pdfAKennzeichnen(roh, {});
  // /Subtype and /Rect stay; the script action and /AA go. The link with a /URI action below keeps
  // it.
  EXPECT_EQ(roh.objekt(skript).size(), 2u);
  EXPECT_TRUE(roh.objekt(link).hat("/A"));
  EXPECT_TRUE(roh.objekt(lzw)["/Filter"].istName("/FlateDecode"));
  EXPECT_FALSE(roh.objekt(lzw).hat("/Interpolate"));
  EXPECT_EQ(roh.stromDaten(lzw)->text(), "-----A---B");
}

TEST(PdfA, GrafikzustaendeUndLesezeichen) {
  PdfRoh roh = drei();
  const int zustand = roh.neu(PdfWert::aus("<< /OPM 1 /op true >>"));
  // One graphics state stands inside the resources and the other is an object of its own, so both
  // ways of holding one are covered. Each must lose one of its two entries.
  const int ressourcen = roh.neu(PdfWert::aus("<< /Resources << /ExtGState << /A << /TR /Identity /LW 1 >> /B " +
                                              std::to_string(zustand) + " 0 R >> >> >>"));
  // Bookmarks carry no /Type, so this one can be known only by keys such as /Title and /Parent.
  const int zeichen = roh.neu(PdfWert::aus("<< /Title (A) /Parent 1 0 R /A << /S /JavaScript /JS (x) >> >>"));
  pdfAKennzeichnen(roh, {});
  EXPECT_EQ(roh.objekt(zustand).size(), 1u);
  EXPECT_EQ(roh.objekt(ressourcen)["/Resources"]["/ExtGState"]["/A"].size(), 1u);
  EXPECT_FALSE(roh.objekt(zeichen).hat("/A"));
}

TEST(PdfA, TitelAusDemXmpTeil) {
  PdfRoh roh = drei();
  roh.katalogSetzen(
      "/Metadata",
      PdfWert::verweis(roh.neu(PdfWert::strom(
          PdfWert::aus("<< /Type /Metadata /Subtype /XML >>"),
          Bytes(std::string("<x:xmpmeta xmlns:x='a' xmlns:rdf='b' xmlns:dc='c'><rdf:RDF><rdf:Description><dc:title>"
                            "<rdf:Alt><rdf:li>Vertrag</rdf:li></rdf:Alt></dc:title><dc:creator><rdf:Seq><rdf:li>Ada"
                            "</rdf:li></rdf:Seq></dc:creator></rdf:Description></rdf:RDF></x:xmpmeta>"))))));
  // The title is missing here and has to come from the XMP packet, while the given author wins
  // over the "Ada" in it.
  pdfAKennzeichnen(roh, {{"Author", "Bob"}});
  const PdfWert info = roh.dict(roh.trailer()["/Info"]);
  EXPECT_EQ(info["/Title"].text(), "Vertrag");
  EXPECT_EQ(info["/Author"].text(), "Bob");
}

// Pages taken out of an invoice leave the data for programs behind, and call themselves none.
TEST(PdfAngaben, RechnungNurMitIhrenDaten) {
  // Runs once with the invoice data attached and once without; the XMP packet claims an invoice in
  // both cases.
  for (const bool dabei : {true, false}) {
    PdfRoh roh = drei(dabei ? "/Names << /EmbeddedFiles << /Names [(factur-x.xml) << /F (factur-x.xml) >>] >> >>" : "");
    const std::string xmp =
        "<x:xmpmeta xmlns:x='a' xmlns:rdf='b' xmlns:fx='c'><rdf:RDF><rdf:Description fx:Version='1.0'>"
        "<fx:DocumentFileName>factur-x.xml</fx:DocumentFileName></rdf:Description></rdf:RDF></x:xmpmeta>";
    roh.katalogSetzen("/Metadata",
                      PdfWert::verweis(roh.neu(PdfWert::strom(PdfWert::aus("<< /Type /Metadata >>"), Bytes(xmp)))));
    EXPECT_TRUE(istERechnung(roh));
    angabenAendern(roh, {}, {{"Title", "Auszug"}});
    // Without the attached data the claim has to vanish from the packet, with it the claim must
    // survive the new title.
    EXPECT_EQ(istERechnung(roh), dabei);
    EXPECT_EQ(roh.stromDaten(roh.katalog()["/Metadata"])->text().find("fx:Version") != std::string::npos, dabei);
  }
}

// What a file declares about its tags stays true in its copy, and PDF/A wants it described.
TEST(PdfA, ErklaertWeiterPdfUa) {
  // The claim may be written as an element or as an attribute. Part 2 and a packet without a claim
  // must not lead to one for part 1.
  for (const auto& [xmp, bleibt] : {std::pair("<pdfuaid:part>1</pdfuaid:part>", true), {"pdfuaid:part=\"1\"", true},
                                    {"<pdfuaid:part>2</pdfuaid:part>", false}, {"<dc:title/>", false}}) {
    PdfRoh roh = drei("/StructTreeRoot << /Type /StructTreeRoot >>");
    for (const int n : roh.seitenNummern()) roh.setzen(n, "/Contents", {});  // no page has words outside of its tags
    roh.katalogSetzen("/Metadata",
                      PdfWert::verweis(roh.neu(PdfWert::strom(PdfWert::aus("<< /Type /Metadata >>"), Bytes(xmp)))));
    pdfAKennzeichnen(roh, {});
    const std::string neu(roh.stromDaten(roh.katalog()["/Metadata"])->text());
    EXPECT_EQ(neu.find("<pdfuaid:part>1<") != neu.npos, bleibt) << xmp;
    EXPECT_EQ(neu.find("pdfaSchema:prefix>pdfuaid<") != neu.npos, bleibt) << xmp;
  }
}

// The tints of one of the colours black, red and gold, as the file describes it by itself afterwards.
std::string toene(const std::string& farbe, const char* funktion, const std::string& daten) {
  PdfRoh roh = drei();
  const int f = roh.neu(PdfWert::strom(PdfWert::aus(funktion), Bytes(daten)));
  const int raeume = roh.neu(PdfWert::aus("<< /ColorSpace << /C [/DeviceN [/Black /Rot /Gold] /DeviceGray " +
                                          std::to_string(f) + " 0 R] >> >>"));
  pdfAKennzeichnen(roh, {});
  // Index 4 is the attributes dictionary of a DeviceN array, after the names, the base colour
  // space and the tint function.
  const PdfWert farben = roh.objekt(raeume)["/ColorSpace"]["/C"][4]["/Colorants"];
  // Red and gold get a description, black gets none.
  EXPECT_EQ(farben.size(), 2u);
  return std::string(roh.stromDaten(farben[farbe][3])->text());
}

TEST(PdfA, BeschreibtGemischteDruckfarben) {
  // Red is the second of three inputs, so zeros are put around its tint t: the stack becomes 0 t
  // 0. The old program then adds to 0 t, swaps to t 0 and pops, which leaves t.
  EXPECT_EQ(toene("/Rot", "<< /FunctionType 4 /Domain [0 1 0 1 0 1] /Range [0 1] >>", "{ add exch pop }"),
            "{ 0 exch 0  add exch pop }");
  // The first input varies fastest in a sampled function, so gold, the third, steps by 2 * 2 = 4
  // samples: index 0 is "a" and index 4 is "e".
  EXPECT_EQ(toene("/Gold", "<< /FunctionType 0 /Range [0 1] /Size [2 2 2] /BitsPerSample 8 >>", "abcdefgh"), "ae");
}

// Each description holds the whole calculation: a small file must not become a huge one.
TEST(PdfA, TausendDruckfarbenBrauchenNichtTausendfachenPlatz) {
  std::string namen;
  for (int i = 0; i < 1000; ++i) namen += "/F" + std::to_string(i) + " ";
  PdfRoh roh = drei();
  // A copy of this function for each of the 1000 colours would come to about 100 MB, against the
  // limit of 20 MiB below.
  const int f = roh.neu(
      PdfWert::strom(PdfWert::aus("<< /FunctionType 4 /Range [0 1] >>"), Bytes("{" + std::string(100'000, ' ') + "}")));
  const int raum = roh.neu(PdfWert::aus("[/DeviceN [" + namen + "] /DeviceGray " + std::to_string(f) + " 0 R]"));
  pdfAKennzeichnen(roh, {});
  EXPECT_GT(roh.objekt(raum)[4]["/Colorants"].size(), 32u);
  EXPECT_LT(roh.schreiben().size(), 20u << 20);
}

TEST(PdfA, BerichtigtWasPrueferFinden) {
  // Holds one case for each check below: layers missing from /Order, font entries to remove or
  // add, and a form without /Resources.
  PdfRoh roh(Bytes(
      "%PDF-2.0\n1 0 obj << /Type /Catalog /Pages 2 0 R /Version /2.0 /OCProperties << /OCGs [3 0 R 4 0 R 5 0 R]"
      " /D << /Order [3 0 R [4 0 R]] >> >> >> endobj\n2 0 obj << /Type /Pages /Kids [8 0 R] /Count 1 /F [6 0 R 7 0 R] "
      ">> "
      "endobj\n"
      "3 0 obj << /Type /OCG >> endobj\n4 0 obj << /Type /OCG >> endobj\n5 0 obj << /Type /OCG >> endobj\n"
      "6 0 obj << /FontName /X /CIDSet 3 0 R /CharSet (/A) >> endobj\n7 0 obj << /Subtype /CIDFontType2 >> endobj\n"
      "8 0 obj << /Type /Page /Parent 2 0 R /Resources << /XObject << /X 9 0 R >> >> >> endobj\n"
      "9 0 obj << /Subtype /Form /Length 0 >> stream\n\nendstream endobj\n"
      "trailer << /Root 1 0 R >>"));
  const Bytes datei = alsPdfA(roh, {});
  EXPECT_TRUE(datei.text().starts_with("%PDF-1.7"));
  const PdfDatei neu(datei);
  EXPECT_EQ(neu.trailer()["/ID"].size(), 2u);
  // A /Version in the catalog would override the 1.7 in the header.
  EXPECT_FALSE(neu.katalog().hat("/Version"));
  // Layer 5 was missing from /Order and is added after 3 and the nested list with 4.
  EXPECT_EQ(neu.katalog()["/OCProperties"]["/D"]["/Order"].size(), 3u);
  EXPECT_EQ(neu.objekt(6).size(), 1u);
  EXPECT_TRUE(neu.objekt(7)["/CIDToGIDMap"].istName("/Identity"));
  // The form gets resources with the /XObject entry that its page had.
  EXPECT_TRUE(neu.objekt(9)["/Resources"].hat("/XObject"));
}

}  // namespace
}  // namespace ostrel
