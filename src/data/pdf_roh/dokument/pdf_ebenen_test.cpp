/*
 * Feeds small PDF texts made in memory to the layer functions and checks what is read, written and
 * changed. Results are compared either as Ebenen, where groups of one name fall together, or as
 * the text of sichtbare, which keeps them apart. Edits go to a PdfRoh and are read back from it or
 * from a PdfDatei opened on the bytes of nachtragen.
 */
#include "data/pdf_roh/dokument/pdf_ebenen.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

Bytes pdf(const std::string& objekte) { return "%PDF-1.7\n" + objekte + "trailer << /Root 1 0 R >>\n"; }

// Four groups; two of them share a name, one has none.
std::string gruppen(const std::string& vorgabe) {
  // `vorgabe` becomes the inside of /D. The names try blanks at both ends, UTF-16 (a "Ü"), an
  // empty string and a name object in place of a string.
  return "1 0 obj << /Type /Catalog /OCProperties 2 0 R >> endobj\n"
         "2 0 obj << /OCGs [3 0 R 4 0 R 5 0 R 6 0 R 7 0 R] /D << " +
         vorgabe +
         " >> >> endobj\n"
         "3 0 obj << /Type /OCG /Name ( Plan ) >> endobj\n"
         "4 0 obj << /Type /OCG /Name <FEFF00DC> >> endobj\n"
         "5 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
         "6 0 obj << /Type /OCG /Name () >> endobj\n"
         "7 0 obj << /Type /OCG /Name /Plan2 >> endobj\n";
}

TEST(PdfEbenen, Lesen) {
  // A shared name counts as visible while one of its groups is: object 3 is off, but 5 is on, so
  // Plan is true.
  EXPECT_EQ(ebenenAus(PdfDatei(pdf(gruppen("/OFF [3 0 R 4 0 R]")))),
            (Ebenen{{"Plan", true}, {"Ü", false}, {"Ebene", true}}));
  EXPECT_EQ(ebenenAus(PdfDatei(pdf(gruppen("/BaseState /OFF /ON [5 0 R]")))),
            (Ebenen{{"Plan", true}, {"Ü", false}, {"Ebene", false}}));
  // The 1 is the number of the radio button group; Plan has it although only object 3, not 5, is
  // listed there.
  EXPECT_EQ(ebenenAus(PdfDatei(pdf(gruppen("/RBGroups [[4 0 R 3 0 R]]")))),
            (Ebenen{{"Plan", true, 1}, {"Ü", true, 1}, {"Ebene", true}}));
  EXPECT_TRUE(ebenenAus(PdfDatei(pdf("1 0 obj << >> endobj\n"))).empty());
  EXPECT_TRUE(ebenenAus(PdfDatei(std::string("kaputt"))).empty());
}

TEST(PdfEbenen, Schreiben) {
  PdfRoh roh(
      pdf("1 0 obj << /Type /Catalog >> endobj\n"
          "2 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
          "3 0 obj << /Subtype /Square /OC 2 0 R /OstrelEbene ( Notizen ) >> endobj\n"
          "4 0 obj << /Subtype /Square /OstrelEbene (Plan) >> endobj\n"));
  // Has to come before ebenenSchreiben, which switches groups but makes none. Object 3 leaves Plan
  // for a new group, since the private key outweighs the /OC it had.
  ebenenZuordnen(roh, {"Plan", "Leer "});
  ebenenSchreiben(roh, {{"Plan", false}, {"Notizen", true}, {"Leer", false}});

  const PdfDatei neu(roh.nachtragen());
  EXPECT_EQ(ebenenAus(neu), (Ebenen{{"Plan", false}, {"Leer", false}, {"Notizen", true}}));
  EXPECT_EQ(neu.wert(neu.objekt(3)["/OC"], "/Name").text(), "Notizen");
  // Still number 2: the group that was there is used again, although no catalogue listed it.
  EXPECT_EQ(neu.objekt(4)["/OC"].verweis(), 2);
}

// Three layers, two of one name; the pages show the visible one, the hidden one, and both.
std::shared_ptr<const PdfDatei> plaene() {
  const auto seite = [](const std::string& ebenen) {
    return " 0 obj << /Type /Page /Parent 2 0 R /Resources << /Properties << " + ebenen + " >> >> >> endobj\n";
  };
  // The hidden Plan, object 8, is reached only through the membership dictionary 6, so a search
  // for groups has to look through those.
  return std::make_shared<const PdfDatei>(
      pdf("1 0 obj << /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [7 0 R 8 0 R 9 0 R] /D << /OFF [8 0 R 9 0 R]"
          " /Order [7 0 R 8 0 R 9 0 R] >> >> >> endobj\n"
          "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 >> endobj\n3" +
          seite("/A 7 0 R") + "4" + seite("/B 6 0 R /C 9 0 R") + "5" + seite("/A 7 0 R /B 6 0 R") +
          "6 0 obj << /Type /OCMD /OCGs [8 0 R] >> endobj\n"
          "7 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
          "8 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
          "9 0 obj << /Type /OCG /Name (Notizen) >> endobj\n"));
}

std::string sichtbare(const PdfObjekte& roh) {
  std::string aus;
  for (const Ebenengruppe& g : ebenengruppen(roh)) aus += g.name + (g.sichtbar ? "+" : "-");
  return aus;
}

// What PDFium makes of the second page and the third: the groups are there, the catalogue says nothing of them.
TEST(PdfEbenen, GleicherNameBleibtZweierlei) {
  // The numbers are swapped against the source: 7 here is 8 there, and 8 is 7. Neither number nor
  // name tells the two Plan groups apart, only the place where a page uses them.
  const Bytes kopiert =
      pdf("1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
          "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 9 0 R] /Count 3 >> endobj\n"
          "9 0 obj << /Type /Page >> endobj\n"  // where a link leads
          "3 0 obj << /Type /Page /Resources << /Properties << /B 5 0 R /C 6 0 R >> >> >> endobj\n"
          "4 0 obj << /Type /Page /Resources << /Properties << /A 8 0 R /B 5 0 R >> >> >> endobj\n"
          "5 0 obj << /Type /OCMD /OCGs [7 0 R] >> endobj\n"
          "6 0 obj << /Type /OCG /Name (Notizen) >> endobj\n"
          "7 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
          "8 0 obj << /Type /OCG /Name (Plan) >> endobj\n");
  const SeitenHerkuenfte seiten{SeitenHerkunft{0, 2}, SeitenHerkunft{0, 3}};
  const auto danach = [&](const Ebenen& ebenen) {
    PdfRoh roh(kopiert);
    ebenenSchreiben(roh, ebenen, seiten, {{0, plaene()}});
    return sichtbare(PdfDatei(roh.nachtragen()));
  };
  // Plan is on in the source too, so nothing was changed by name and each group keeps its own
  // state. In the next case Plan differs from the source, so both groups follow it.
  EXPECT_EQ(danach({{"Plan", true}, {"Notizen", false}}), "Notizen-Plan-Plan+");
  EXPECT_EQ(danach({{"Plan", false}, {"Notizen", true}}), "Notizen+Plan-Plan-");  // as the user wants it now
}

// Some files list each layer as shown or hidden, whatever the others are: none may stand in both lists.
TEST(PdfEbenen, GeschalteteStehenInEinerListe) {
  for (const bool sonstAus : {false, true}) {
    PdfRoh roh(pdf("1 0 obj << /Type /Catalog /OCProperties << /OCGs [2 0 R 3 0 R] /D << /ON [2 0 R] /OFF [3 0 R]" +
                   std::string(sonstAus ? " /BaseState /OFF" : "") +
                   " >> >> >> endobj\n2 0 obj << /Type /OCG /Name (Plan) >> endobj\n"
                   "3 0 obj << /Type /OCG /Name (Notizen) >> endobj\n"));
    ebenenAendern(roh, {{"Plan", true}, {"Notizen", false}}, {{"Plan", false}, {"Notizen", true}});
    EXPECT_EQ(sichtbare(roh), "Plan-Notizen+");
    const PdfWert vorgabe = roh.katalog()["/OCProperties"]["/D"];
    // One entry is enough in both cases: Plan under /OFF when the rest is on, Notizen under /ON
    // when the rest is off.
    EXPECT_EQ(vorgabe["/ON"].size() + vorgabe["/OFF"].size(), 1u) << sonstAus;
  }
}

// What a group says of itself wins, whether the file asks it or not: who switches it off has to change that, too.
TEST(PdfEbenen, GruppenMitEigenerAngabe) {
  // The first file asks for the usage of the group, the second lists it as hidden against its own
  // /ViewState; both have to show it.
  for (const char* frage : {"/AS [<< /Event /View /Category [/View] /OCGs [2 0 R] >>]", "/OFF [2 0 R]"}) {
    PdfRoh roh(pdf("1 0 obj << /Type /Catalog /OCProperties << /OCGs [2 0 R] /D << " + std::string(frage) +
                   " >> >> >> endobj\n"
                   "2 0 obj << /Type /OCG /Name (Plan) /Usage << /View << /ViewState /ON >> /Print << /PrintState /ON "
                   ">> >> >> endobj\n"));
    EXPECT_EQ(sichtbare(roh), "Plan+");
    ebenenAendern(roh, {{"Plan", true}}, {{"Plan", false}});
    EXPECT_EQ(sichtbare(roh), "Plan-");
    EXPECT_TRUE(roh.objekt(2)["/Usage"]["/View"]["/ViewState"].istName("/OFF"));
    // Switching on the screen leaves the state for printing alone.
    EXPECT_TRUE(roh.objekt(2)["/Usage"]["/Print"]["/PrintState"].istName("/ON"));
    ebenenSchreiben(roh, {{"Plan", true}});  // as the window writes its pages
    EXPECT_EQ(sichtbare(roh), "Plan+");
  }
}

TEST(PdfEbenen, OhneEbenenBleibtDieDatei) {
  PdfRoh roh(pdf("1 0 obj << /Type /Catalog >> endobj\n"));
  ebenenZuordnen(roh, {});
  ebenenSchreiben(roh, {});
  ebenenSchreiben(roh, {{"Plan", true}});  // no groups in the file
  EXPECT_FALSE(roh.geaendert());
}

}  // namespace
}  // namespace ostrel
