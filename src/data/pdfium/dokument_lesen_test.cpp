/*
 * Checks what is read from opened documents: bookmarks, attached files, page labels, information
 * entries and page origins. The tests build small PDFs as text, open them through the engine and
 * compare the results with values worked out by hand. Bookmarks also go through a raw save and are
 * read again, which must give the same list. Object numbers in the texts follow from the order of
 * the listed objects, so inserting one shifts the references after it.
 */
#include "data/pdfium/dokument_lesen.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "engine/dokument.h"
#include "engine/test_pdf.h"

namespace ostrel {
namespace {

// Two pages, 4 and 6; further objects start at 8.
Bytes zweiSeiten(const std::vector<std::string>& weitere, const std::string& katalog) {
  // The crop box starts at 10, 20 and not at zero, so that a reader which forgets to subtract the
  // origin gives wrong heights.
  return testPdf({{"", "/MediaBox [0 0 600 800]"}, {"", "/Annots [12 0 R]"}}, weitere, katalog,
                 "/MediaBox [0 0 600 800] /CropBox [10 20 500 700]");
}

std::shared_ptr<PdfDocument> offen(const Bytes& pdf) { return abwarten(PdfDocument::openData(pdf)); }

// The object number depends on the file a bookmark was read from, so it is cleared before lists
// are compared.
std::vector<Lesezeichen> ohneObjekte(std::vector<Lesezeichen> liste) {
  for (Lesezeichen& l : liste) l.objekt = 0;
  return liste;
}

TEST(DokumentLesen, LesezeichenMitOrtUeberschriftUndAdresse) {
  // The texts are objects 8 to 13. Object 12 is null because the second page names it in /Annots.
  // The last bookmark has the first as its /Next, a ring that the reader must leave after one
  // round.
  const Bytes pdf = zweiSeiten(
      {"<< /Title ( Eins ) /Dest [4 0 R /XYZ null 650 null] /Next 9 0 R /First 10 0 R /Count -1 /C [1 0 0] /F 2 >>",
       "<< /Title (Kopf) /Next 11 0 R >>", "<< /Title (Darunter) /A << /S /GoTo /D (ziel) >> >>",
       "<< /Title (Netz) /A << /S /URI /URI (https://example.org/) >> /Next 13 0 R >>", "null",
       "<< /Title (Ganz) /Dest [1 /XYZ null null null] /Next 8 0 R >>"},
      "/Outlines << /First 8 0 R >> /Names << /Dests << /Names [(ziel) << /D [6 0 R /FitH 420] >>] >> >>");
  const auto dokument = offen(pdf);
  const std::vector<Lesezeichen> l = ohneObjekte(abwarten(lesezeichenLaden(dokument)));
  // Heights count from the crop box's lower edge: 650 - 20 = 630 and 420 - 20 = 400. The negative
  // /Count gives a closed entry, /F 2 a bold one. In /Dest [1 ...] the page is an index from zero,
  // hence the second page.
  const std::vector<Lesezeichen> soll{
      {.titel = "Eins", .ziel = {dokument, 1}, .oben = 630, .farbe = 0xFFFF0000, .fett = true, .offen = false},
      {.titel = "Darunter", .tiefe = 1, .ziel = {dokument, 2}, .oben = 400},
      {.titel = "Kopf"},
      {.titel = "Netz", .aktion = pdfWertText(PdfWert::aus("<< /S /URI /URI (https://example.org/) >>"))},
      {.titel = "Ganz", .ziel = {dokument, 2}}};
  EXPECT_EQ(l, soll);
}

// What bookmarks do besides showing a page goes through a save as it was, with all that it refers to.
TEST(DokumentLesen, LesezeichenBehaltenIhreAktionen) {
  // Objects 8 to 15. The action in 14 names itself as its /Next, so following references without a
  // stop would never end.
  const Bytes pdf = zweiSeiten(
      {"<< /Title (Datei) /A << /S /GoToR /F 12 0 R /D [3 /Fit] /NewWindow true >> /Next 9 0 R >>",
       "<< /Title (Skript) /A 13 0 R /Next 10 0 R >>",
       "<< /Title (Start) /A << /S /Launch /F (a.txt) /Next << /S /Named /N /NextPage >> >> /Next 11 0 R >>",
       "<< /Title (Kreis) /A 14 0 R >>", "<< /Type /Filespec /F (Anlage.pdf) /UF (Anlage.pdf) >>",
       "<< /S /JavaScript /JS 15 0 R >>", "<< /S /Named /N /Print /Next 14 0 R >>", strom("app.alert('Hallo');")},
      "/Outlines << /First 8 0 R >>");
  const std::vector<Lesezeichen> l = ohneObjekte(abwarten(lesezeichenLaden(offen(pdf))));
  ASSERT_EQ(l.size(), 4u);
  const auto aktion = [](const char* text) { return pdfWertText(PdfWert::aus(text)); };
  // The reference to object 12 is replaced by its content, since the number would mean nothing in
  // another file.
  EXPECT_EQ(l[0].aktion, aktion("<< /S /GoToR /F << /Type /Filespec /F (Anlage.pdf) /UF (Anlage.pdf) >> /D [3 /Fit] "
                                "/NewWindow true >>"));
  // The script stood in a stream and comes back as a string, with its brackets escaped.
  EXPECT_EQ(l[1].aktion, aktion("<< /S /JavaScript /JS (app.alert\\('Hallo'\\);) >>"));
  EXPECT_EQ(l[2].aktion, aktion("<< /S /Launch /F (a.txt) /Next << /S /Named /N /NextPage >> >>"));

  PdfRoh roh(testPdf({{}}));
  // A heading without page or action goes in front, which is why the lists are compared with a
  // shift of one.
  std::vector<LesezeichenEintrag> eintraege{{.titel = "Kopf", .seite = -1}};
  for (const Lesezeichen& z : l) eintraege.push_back({.titel = z.titel, .seite = -1, .aktion = z.aktion});
  lesezeichenSchreiben(roh, eintraege);
  const std::vector<Lesezeichen> neu = ohneObjekte(abwarten(lesezeichenLaden(offen(roh.schreiben()))));
  ASSERT_EQ(neu.size(), 5u);
  EXPECT_EQ(neu[0].aktion, "");
  for (size_t i = 0; i < l.size(); ++i) EXPECT_EQ(neu[i + 1], l[i]);
}

// The first label has prefix and start number, giving "A-7"; the empty entry from the second page
// on gives no label.
const std::string dateien =
    "/Names << /EmbeddedFiles << /Kids [<< /Names [(a) 8 0 R (b) 9 0 R] >>] >> >> /PageLabels << /Nums [0 << /P (A-) "
    "/S "
    "/D /St 7 >> 1 << >>] >>";
// Objects 8 to 12. The second file has no name of its own, so its key in the name tree, "b",
// stands in. The last is the annotation on the second page.
const std::vector<std::string> dateiObjekte{
    "<< /Type /Filespec /UF (Bericht.txt) /Desc (Die Fassung vom Mai) /EF << /F 10 0 R >> >>",
    "<< /Type /Filespec /EF << /F 11 0 R >> >>", strom("Inhalt"), strom(""),
    "<< /Subtype /FileAttachment /Rect [0 0 9 9] /FS << /F (c.txt) /EF << /F 10 0 R >> >> >>"};

TEST(DokumentLesen, AnhaengeUndBeschriftungen) {
  const auto dokument = offen(zweiSeiten(dateiObjekte, dateien));
  // Pages -1 and 5 do not exist and must be passed over; 1 is the second page.
  const std::vector<AnhangPtr> a = abwarten(anhaengeLesen(dokument, {-1, 1, 5}));
  ASSERT_EQ(a.size(), 3u);
  EXPECT_EQ(a[0]->name, "Bericht.txt");
  EXPECT_EQ(a[0]->beschreibung, "Die Fassung vom Mai");
  EXPECT_EQ(a[0]->daten.text(), "Inhalt");
  EXPECT_EQ(a[1]->name, "b");
  EXPECT_TRUE(a[1]->daten.empty());
  EXPECT_EQ(a[2]->name, "c.txt");
  EXPECT_EQ(a[2]->seite, 1);
  EXPECT_EQ(abwarten(seitenBeschriftungenLesen(dokument)), (Beschriftungen{"A-7", std::nullopt}));
}

// The readers of the raw file get the password from the engine.
TEST(DokumentLesen, AuchAusVerschluesseltenDateien) {
  const Bytes pdf = verschluesseln(zweiSeiten(dateiObjekte, dateien), {}, "geheim", {});
  const auto dokument = abwarten(PdfDocument::openData(
      pdf, []() -> Aufgabe<std::optional<std::string>> { co_return std::optional<std::string>("geheim"); }));
  // With no pages asked for, the annotation's file is left out: two files, not three.
  const std::vector<AnhangPtr> a = abwarten(anhaengeLesen(dokument, {}));
  ASSERT_EQ(a.size(), 2u);
  EXPECT_EQ(a[0]->daten.text(), "Inhalt");
}

TEST(DokumentLesen, MetadatenUndUrsprung) {
  // The crop box is on the parent node and must be inherited. A title of spaces and the unknown
  // key are dropped, while the author keeps its spaces.
  const auto dokument = offen(pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] /CropBox [10 20 500 700] >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 600 800] >>",
       "<< /Title (   ) /Author ( Eva ) /Subject (\\000O\\000h) /CreationDate (D:20260101) /Sonst (x) >>"},
      "/Info 4 0 R"));
  EXPECT_EQ(
      abwarten(metadatenLesen(dokument)),
      (std::map<std::string, std::string>{{"Author", " Eva "}, {"CreationDate", "D:20260101"}, {"Subject", "Oh"}}));
  // Turning a page leaves its origin as it was, since that is in the page's own coordinates.
  EXPECT_EQ(
      abwarten(seitenUrsprunge({dokument->pages()[0], dokument->pages()[0]->rotatedBy(PdfPageRotation::clockwise90)})),
      (std::vector<PdfPunkt>{{10, 20}, {10, 20}}));
}

}  // namespace
}  // namespace ostrel
