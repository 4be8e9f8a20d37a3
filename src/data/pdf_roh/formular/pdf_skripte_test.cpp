/*
 * Checks that scripts and the order of calculation are read from damaged or unusual files, survive
 * being written and read again, and leave a file alone when there is nothing to write. The last
 * test covers the renaming of fields, which has to reach the names inside scripts as well. The
 * files are built from bare object text, with the fields of FELDER shared by the first three
 * tests.
 */
#include "data/pdf_roh/formular/pdf_skripte.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/formular/pdf_feldnamen.h"

namespace ostrel {
namespace {

// There is no cross-reference table, so the reader has to find the objects by itself. Object 1
// must be the catalog.
Bytes pdf(const std::string& objekte) { return "%PDF-1.7\n" + objekte + "trailer << /Root 1 0 R >>\n"; }

// A field "a.b" below a field "a"; a comment whose author is called like the field "c".
const std::string FELDER =
    "10 0 obj << /T (a) /Kids [11 0 R] >> endobj\n"
    "11 0 obj << /T (b) /Parent 10 0 R >> endobj\n"
    "12 0 obj << /Subtype /Text /T (c) >> endobj\n"
    "13 0 obj << /T (c) /FT /Tx >> endobj\n";

TEST(PdfSkripte, Lesen) {
  // Objects 2 and 3 name themselves as their own /Kids, 99 does not exist, (ohne) lacks a value
  // and (kein) has a number for an action. Each of these must be passed over without losing the
  // rest.
  const PdfDatei datei(
      pdf("1 0 obj << /AcroForm << /CO [11 0 R 99 0 R 13 0 R] >> /Names << /JavaScript 2 0 R >> >> endobj\n"
          "2 0 obj << /Names [(eins) << /S /JavaScript /JS (app.alert\\('1 €'\\)) >> (ohne)] /Kids [3 0 R 2 0 R] >> "
          "endobj\n"
          "3 0 obj << /Names [(zwei) << /JS 4 0 R >> (drei) << /JS 5 0 R >> (kein) 7] /Kids [3 0 R] >> endobj\n"
          "4 0 obj << /Length 3 >> stream\n\xC3\xBC!\nendstream endobj\n"
          "5 0 obj << /Length 4 >> stream\n" +
          std::string("\xFE\xFF\x01\x7F", 4) + "\nendstream endobj\n" + FELDER));
  const FormularSkripte s = formularSkripteAus(datei);
  EXPECT_EQ(s.rechenfolge, (std::vector<std::string>{"a.b", "c"}));
  // Object 4 holds the UTF-8 bytes C3 BC and "!", object 5 the UTF-16 of U+017F after its byte
  // order mark.
  EXPECT_EQ(s.js, (std::map<std::string, std::string>{{"eins", "app.alert('1 €')"}, {"zwei", "ü!"}, {"drei", "ſ"}}));
}

TEST(PdfSkripte, SchreibenUndZurueck) {
  // The script of "a" is empty and must still come back as an entry. The first catalog holds its
  // form directly and has an old /CO; the second refers to form and names by reference and has an
  // old script to replace.
  const FormularSkripte skripte{{{"b", "1 < 2"}, {"ä", "\"ü\""}, {"a", ""}}, {"c", "a.b"}};
  const char* kataloge[] = {
      "1 0 obj << /AcroForm << /Fields [10 0 R 13 0 R] /CO [10 0 R] >> >> endobj\n",
      "1 0 obj << /AcroForm 2 0 R /Names 3 0 R >> endobj\n2 0 obj << /Fields [10 0 R 13 0 R] >> endobj\n"
      "3 0 obj << /JavaScript << /Names [(alt) << /JS (x) >>] >> /Dests 4 0 R >> endobj\n",
  };
  for (const char* katalog : kataloge) {
    PdfRoh roh(pdf(katalog + FELDER));
    formularSkripteSchreiben(roh, skripte);
    const PdfDatei neu(roh.nachtragen());
    EXPECT_EQ(formularSkripteAus(neu), skripte) << katalog;
    const PdfWert formular = neu.dict(neu.katalog()["/AcroForm"]);
    EXPECT_EQ(formular["/CO"], PdfWert::aus("[13 0 R 11 0 R]")) << katalog;  // not the comment
    EXPECT_EQ(formular["/Fields"].size(), 2u);
  }
}

TEST(PdfSkripte, NichtsZuSchreiben) {
  PdfRoh roh(pdf("1 0 obj << >> endobj\n" + FELDER));
  formularSkripteSchreiben(roh, {});
  // Object 13 is called "c", but no /Fields leads to it, so the name finds no number.
  formularSkripteSchreiben(roh, {{}, {"c"}});  // no form
  EXPECT_FALSE(roh.geaendert());
}

// Both files have "A" and "Preis 'netto'"; only the new one has "B".
TEST(Feldnamen, ScriptsFollowTheirFields) {
  // "A.x" follows its parent "A", also within a list of names and in a string inside a string. "A
  // " and "A, C" stay as they are, and so does the apostrophe in the comment.
  const std::pair<const char*, const char*> tabelle[] = {
      {R"js(AFSimple_Calculate("SUM", new Array("A", 'A.x', "B"));)js",
       R"js(AFSimple_Calculate("SUM", new Array("A_2", 'A_2.x', "B"));)js"},
      {R"js(AFSimple_Calculate("SUM", "A, B,A.x");)js", R"js(AFSimple_Calculate("SUM", "A_2, B,A_2.x");)js"},
      {R"js(getField("Preis 'netto'").value + "A " + "A, C"; // don't)js",
       R"js(getField("Preis 'netto'_2").value + "A " + "A, C"; // don't)js"},
      {R"js(eval("getField('A')"))js", R"js(eval("getField('A_2')"))js"},
  };
  for (const auto& [vorher, nachher] : tabelle) {
    PdfRoh roh(
        pdf("1 0 obj << /AcroForm << /Fields [2 0 R 3 0 R 4 0 R] >> >> endobj\n"
            "2 0 obj << /T (A) >> endobj\n3 0 obj << /T (B) >> endobj\n"
            "4 0 obj << /T (Preis 'netto') >> endobj\n5 0 obj << /S /JavaScript >> endobj\n"));
    roh.setzen(5, "/JS", PdfWert::text(vorher));
    feldnamenFreimachen(roh, {"A", "Preis 'netto'"});
    EXPECT_EQ(roh.objekt(5)["/JS"].text(), nachher);
  }
}

}  // namespace
}  // namespace ostrel
