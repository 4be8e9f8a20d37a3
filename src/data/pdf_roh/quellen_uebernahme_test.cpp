/*
 * Checks what a rebuilt file gets back from the documents its pages came from: link targets, the
 * tag tree, and the fields above form widgets. `quelle` is the opened document and `neu` the file
 * made from its pages, with other object numbers and broken references. Each test passes one
 * origin per page, a source index and a page number from 1, and then looks either at the pending
 * objects in `roh` or at the saved result. The expected object numbers therefore depend on the
 * numbering in these two helpers.
 */
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"

namespace ostrel {
namespace {

// There is no cross-reference table, so the fixtures can be edited without counting byte offsets.
Bytes pdf(const std::string& katalog, const std::string& objekte) {
  return Bytes("%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R " + katalog + " >> endobj\n" + objekte +
               "trailer << /Root 1 0 R >>\n");
}

// An opened document: page 3 has tags, links, and buttons of a field whose other button is on page 4.
std::shared_ptr<const PdfDatei> quelle() {
  // The buttons' appearance names are indexes into /Opt: 22 has /0 for "eins", 23 has /1 for
  // "zwei", 21 has /2 for "drei". /Kids follows that order, while page 3 lists 21 before 22.
  // Element 31 names itself among its children, and attribute object 36 points to element 35 on
  // the other page; both are there for the tag test.
  return std::make_shared<const PdfDatei>(pdf(
      "/StructTreeRoot 30 0 R /Names << /Dests << /Names [(Ziel) << /D [4 0 R /XYZ 0 7 null] >>] >> >>"
      "/AcroForm << /Fields [20 0 R] /DA (/F1 9 Tf) /DR << /Font << /F1 25 0 R >> >> >>",
      "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >> endobj\n"
      "3 0 obj << /Type /Page /Parent 2 0 R /StructParents 5 /Annots [10 0 R 11 0 R 12 0 R 21 0 R 22 0 R] >> endobj\n"
      "4 0 obj << /Type /Page /Parent 2 0 R /Annots [23 0 R] >> endobj\n"
      "10 0 obj << /Subtype /Link /Rect [0 0 10 10] /Dest (Ziel) /StructParent 6 >> endobj\n"
      "11 0 obj << /Subtype /Link /Rect [0 20 10 30] /A << /S /GoTo /D [3 0 R /Fit] >> >> endobj\n"
      "12 0 obj << /Subtype /Link /Rect [0 40 10 50] /A << /S /URI /URI (x:y) >> >> endobj\n"
      "20 0 obj << /T (Gruppe) /Kids [24 0 R] >> endobj\n"
      "24 0 obj << /T (Wahl) /FT /Btn /Ff 49152 /V /0 /Parent 20 0 R /Opt [(eins) (zwei) (drei)]"
      " /Kids [22 0 R 23 0 R 21 0 R] >> endobj\n"
      "21 0 obj << /Subtype /Widget /Parent 24 0 R /Rect [0 60 9 69] /AP << /N << /2 25 0 R >> >> >> endobj\n"
      "22 0 obj << /Subtype /Widget /Parent 24 0 R /Rect [0 70 9 79] /AP << /N << /0 25 0 R >> >> >> endobj\n"
      "23 0 obj << /Subtype /Widget /Parent 24 0 R /Rect [0 80 9 89] /AP << /N << /1 25 0 R >> >> >> endobj\n"
      "25 0 obj << /Type /Font /BaseFont /Arial >> endobj\n"
      "30 0 obj << /Type /StructTreeRoot /K 31 0 R /RoleMap << /Absatz /P >>"
      " /ParentTree << /Nums [5 [32 0 R 33 0 R] 6 34 0 R] >> >> endobj\n"
      "31 0 obj << /S /Document /P 30 0 R /K [32 0 R 33 0 R 34 0 R 35 0 R 31 0 R] >> endobj\n"
      "32 0 obj << /S /Absatz /P 31 0 R /Pg 3 0 R /K 0 /A 36 0 R /ID (b) >> endobj\n"
      "33 0 obj << /S /P /P 31 0 R /K << /Type /MCR /Pg 3 0 R /MCID 1 >> /A 36 0 R /ID (a) >> endobj\n"
      "34 0 obj << /S /Link /P 31 0 R /Pg 3 0 R /K << /Type /OBJR /Obj 10 0 R >> >> endobj\n"
      "35 0 obj << /S /P /P 31 0 R /Pg 4 0 R /K 0 /Alt (Seite zwei) >> endobj\n"
      "36 0 obj << /O /Layout /Verweis 35 0 R >> endobj\n"));
}

// What PDFium makes of its pages: links lead nowhere, and /Parent still counts in the old file. `reihe`: the pages.
PdfRoh neu(const std::string& reihe) {
  const std::string kaputt = "/Dest [null /Fit]";
  // Annotations 5 to 9 stand for 10, 11, 12, 21 and 22 of the source, and 10 for 23. Link 5 is
  // slightly wider than its original and widget 9 has been moved, so neither rectangle matches
  // exactly. Object 24 exists here too, but is no field: following /Parent within this file would
  // lead to the wrong thing.
  return PdfRoh(
      pdf("", "2 0 obj << /Type /Pages /Kids [" + reihe +
                  "] >> endobj\n"
                  "3 0 obj << /Type /Page /StructParents 5 /Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R] >> endobj\n"
                  "4 0 obj << /Type /Page /StructParents 5 /Annots [10 0 R] >> endobj\n"
                  "5 0 obj << /Subtype /Link /Rect [0 0 10.9 10] /StructParent 6 " +
                  kaputt +
                  " >> endobj\n"
                  "6 0 obj << /Subtype /Link /Rect [0 20 10 30] /A << /S /GoTo /D [99 0 R /Fit] >> >> endobj\n"
                  "7 0 obj << /Subtype /Link /Rect [0 40 10 50] /A << /S /URI /URI (x:y) >> >> endobj\n"
                  "8 0 obj << /Subtype /Widget /OstrelWidget (1) /Parent 24 0 R /Rect [0 60 9 69] /AP << /N << /2 11 0 "
                  "R >> >> >> endobj\n"
                  "9 0 obj << /Subtype /Widget /OstrelWidget (1) /Parent 24 0 R /Rect [50 70 59 79] /AP << /N << /0 11 "
                  "0 R >> >> >> endobj\n"
                  "10 0 obj << /Subtype /Widget /OstrelWidget (1) /Parent 24 0 R /Rect [0 80 9 89] /AP << /N << /1 11 "
                  "0 R >> >> >> endobj\n"
                  "11 0 obj << >> endobj\n24 0 obj << /Type /ExtGState >> endobj\n"));
}

TEST(QuellenUebernahme, LinksFuehrenWiederHin) {
  PdfRoh roh = neu("4 0 R 3 0 R");
  // The pages are swapped: object 4 comes first and stems from source page 2, so the origins are
  // swapped as well.
  linkZieleUebernehmen(roh, {SeitenHerkunft{0, 2}, SeitenHerkunft{0, 1}}, {{0, quelle()}});
  // The named destination "Ziel" has been resolved to an explicit one on source page 2, which is
  // object 4 here.
  EXPECT_EQ(roh.objekt(5)["/Dest"], PdfWert::aus("[4 0 R /XYZ 0 7 null]"));
  EXPECT_EQ(roh.objekt(6)["/A"]["/D"], PdfWert::aus("[3 0 R /Fit]"));
  EXPECT_TRUE(roh.objekt(7)["/A"].hat("/URI"));

  PdfRoh einzeln = neu("3 0 R");  // its target is not in the file
  linkZieleUebernehmen(einzeln, {SeitenHerkunft{0, 1}}, {{0, quelle()}});
  // With source page 2 left out, the link keeps the destination it had.
  EXPECT_EQ(einzeln.objekt(5)["/Dest"][1].name(), "/Fit");
  // One page but no origin: the lists must match, or the call throws.
  EXPECT_THROW(linkZieleUebernehmen(einzeln, {}, {{0, quelle()}}), PdfFormatFehler);
}

TEST(QuellenUebernahme, TagsOhneFehlendeSeiten) {
  PdfRoh roh = neu("3 0 R 4 0 R");
  // The second page shows the first one again: it is heard, too, by elements of its own.
  EXPECT_TRUE(ausQuellenUebernehmen(roh, {SeitenHerkunft{0, 1}, SeitenHerkunft{0, 1}}, {{0, quelle()}}).empty());
  const PdfDatei datei(roh.nachtragen());
  const PdfWert wurzel = datei.dict(datei.katalog()["/StructTreeRoot"]), dokument = datei.dict(wurzel["/K"]);
  // Elements 32, 33 and 34 remain. 35 belongs to a page that is not in the file, and the reference
  // of 31 to itself is dropped. The fourth child holds the copies for the second showing of the
  // page.
  ASSERT_EQ(dokument["/K"].size(), 4u);
  const PdfWert absatz = datei.dict(dokument["/K"][0]), zweiter = datei.dict(dokument["/K"][1]);
  EXPECT_EQ(absatz["/K"].ganz(), 0);
  EXPECT_EQ(absatz["/Pg"].verweis(), 3);
  // Both elements shared object 36 in the source and must go on sharing one copy.
  EXPECT_EQ(absatz["/A"], zweiter["/A"]);
  EXPECT_FALSE(datei.dict(absatz["/A"]).hat("/Verweis"));  // to an element that is gone
  EXPECT_EQ(zweiter["/K"]["/MCID"].ganz(), 1);
  EXPECT_EQ(datei.dict(dokument["/K"][2])["/K"]["/Obj"].verweis(), 5);
  EXPECT_TRUE(wurzel["/RoleMap"]["/Absatz"].istName("/P"));
  // The tree has to be sorted by key, although "b" belongs to the earlier element.
  EXPECT_EQ(wurzel["/IDTree"]["/Names"][0].bytes(), "a");

  const PdfWert nummern = datei.dict(wurzel["/ParentTree"])["/Nums"];
  // Keys are given out anew from 0, so the 5 of the source does not survive.
  EXPECT_EQ(datei.objekt(3)["/StructParents"].ganz(), 0);
  EXPECT_EQ(datei.array(nummern[1])[0], dokument["/K"][0]);
  const PdfWert kopie = datei.dict(datei.dict(dokument["/K"][3])["/K"][0]);
  EXPECT_EQ(kopie["/Pg"].verweis(), 4);
  EXPECT_EQ(kopie["/K"].ganz(), 0);
  // Both pages came with the key 5; sharing it would mix up their elements.
  EXPECT_NE(datei.objekt(4)["/StructParents"], datei.objekt(3)["/StructParents"]);
  EXPECT_EQ(datei.objekt(5)["/StructParent"].ganz(), 2);
  // /Nums alternates keys and values, so index 5 is the value of the third key, the 2 that the
  // link has just shown.
  EXPECT_EQ(nummern[5], dokument["/K"][2]);
  EXPECT_TRUE(datei.katalog()["/MarkInfo"]["/Marked"].wahr());
}

// Form XObjects have tagged content of their own; saving gives them new numbers, but not new names.
TEST(QuellenUebernahme, TagsInFormularobjekten) {
  // The form's object number is the parameter, 9 in the source and 4 in the new file, while its
  // resource name /F stays the same and is what connects the two.
  const auto seite = [](const std::string& form) {
    return "2 0 obj << /Type /Pages /Kids [3 0 R] >> endobj\n"
           "3 0 obj << /Type /Page /Resources << /XObject << /F " +
           form + " 0 R >> >> >> endobj\n" + form +
           " 0 obj << /Subtype /Form /StructParents 7 /Length 1 >> stream\nx\nendstream endobj\n";
  };
  const auto alt = std::make_shared<const PdfDatei>(
      pdf("/StructTreeRoot 5 0 R",
          seite("9") + "5 0 obj << /K 6 0 R /ParentTree << /Nums [7 [6 0 R]] >> >> endobj\n"
                       "6 0 obj << /S /P /P 5 0 R /K << /Type /MCR /Pg 3 0 R /Stm 9 0 R /MCID 0 >> >> endobj\n"));
  PdfRoh roh(pdf("", seite("4")));
  tagStrukturUebernehmen(roh, {SeitenHerkunft{0, 1}}, {{0, alt}});
  const PdfWert wurzel = roh.dict(roh.katalog()["/StructTreeRoot"]);
  EXPECT_EQ(roh.dict(wurzel["/K"])["/K"]["/Stm"].verweis(), 4);
  // The form's own key 7 is renumbered like that of a page, and the parent tree must lead from the
  // new key back to the element.
  EXPECT_EQ(roh.objekt(4)["/StructParents"].ganz(), 0);
  EXPECT_EQ(roh.array(roh.dict(wurzel["/ParentTree"])["/Nums"][1])[0], wurzel["/K"]);
}

TEST(QuellenUebernahme, GeschwaerzteSeitenBekommenKeineTags) {
  PdfRoh roh = neu("3 0 R 4 0 R");
  // With both pages in the last argument no tag tree is written at all, yet the links still get
  // their targets.
  ausQuellenUebernehmen(roh, {SeitenHerkunft{0, 1}, SeitenHerkunft{0, 2}}, {{0, quelle()}}, {0, 1});
  EXPECT_FALSE(roh.katalog().hat("/StructTreeRoot"));
  EXPECT_EQ(roh.objekt(5)["/Dest"][0].verweis(), 4);
}

TEST(QuellenUebernahme, FelderBekommenIhreObernZurueck) {
  PdfRoh roh = neu("3 0 R 4 0 R");
  AcroFormAuftrag auftrag;
  auftrag.seiten = {SeitenHerkunft{0, 1}, SeitenHerkunft{0, 2}};
  auftrag.quellen = {{0, quelle()}};
  // Fields go by their full name, the /T of each level joined by dots: object 20 is "Gruppe" and
  // 24 below it "Wahl".
  auftrag.schalterWerte = {{"Gruppe.Wahl", "drei"}};
  acroFormSchreiben(roh, auftrag);
  const PdfDatei datei(roh.nachtragen());
  const PdfWert form = datei.dict(datei.katalog()["/AcroForm"]), gruppe = datei.dict(form["/Fields"][0]);
  // The three buttons share one field under one parent, so the form lists a single top field.
  ASSERT_EQ(form["/Fields"].size(), 1u);
  EXPECT_EQ(gruppe["/T"].text(), "Gruppe");
  const PdfWert wahl = datei.dict(gruppe["/Kids"][0]);
  // In the old order, although the first one was moved: the export values go by it.
  EXPECT_EQ(wahl["/Kids"], PdfWert::aus("[9 0 R 10 0 R 8 0 R]"));
  // "drei" is entry 2 of /Opt, so the value is /2 and only button 8, which has that appearance, is
  // switched on.
  EXPECT_TRUE(wahl["/V"].istName("/2"));
  EXPECT_TRUE(datei.objekt(8)["/AS"].istName("/2"));
  EXPECT_TRUE(datei.objekt(9)["/AS"].istName("/Off"));
  EXPECT_EQ(form["/DA"].bytes(), "/F1 9 Tf");
  EXPECT_EQ(datei.dict(form["/DR"]["/Font"]["/F1"])["/BaseFont"].name(), "/Arial");
  // The source's fonts hold only /F1; this one is added to them.
  EXPECT_TRUE(form["/DR"]["/Font"].hat("/ZaDb"));
}

TEST(QuellenUebernahme, EinKnopfWenigerEinWertWeniger) {
  PdfRoh roh = neu("3 0 R");
  AcroFormAuftrag auftrag;
  auftrag.seiten = {SeitenHerkunft{0, 1}};
  auftrag.quellen = {{0, quelle()}};
  acroFormSchreiben(roh, auftrag);
  // /Parent now leads to the restored field, no longer to the unrelated object 24.
  const PdfWert wahl = roh.dict(roh.objekt(8)["/Parent"]);
  EXPECT_EQ(wahl["/Kids"], PdfWert::aus("[9 0 R 8 0 R]"));
  // Button 23 stayed behind with source page 2, and its export value "zwei" goes with it, so that
  // /Opt still matches /Kids entry by entry.
  EXPECT_EQ(wahl["/Opt"], PdfWert::aus("[(eins) (drei)]"));
}

}  // namespace
}  // namespace ostrel
