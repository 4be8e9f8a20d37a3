/*
 * Builds small PDF texts in memory, runs the annotation passes over them and compares the
 * dictionaries that come out. A table sends single annotations through a fixed order of passes and
 * reads the written update back as a new file. The other cases call one or two passes and look at
 * the changed objects directly: grouping, replies, pop-ups, appearances, and a file that must stay
 * as it is.
 */
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

// Two pages; the annotations are 10, 11 … on the first, and one more stands directly in the second one's list.
PdfRoh mit(const std::vector<std::string>& annotationen, const std::string& weitere = "") {
  // No startxref is written, so no offsets have to be worked out: a PdfDatei that gets such a text
  // finds the objects by searching for them.
  std::string text = "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n", liste;
  text += "2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >> endobj\n";
  for (size_t i = 0; i < annotationen.size(); ++i) {
    // Numbers from 10 on stay clear of objects 1 to 4. Whatever comes in by `weitere` has to lie
    // above the last annotation, as 20 to 24 do below.
    const std::string n = std::to_string(10 + i);
    text += n + " 0 obj << /Type /Annot " + annotationen[i] + " >> endobj\n";
    liste += n + " 0 R ";
  }
  text += "3 0 obj << /Type /Page /Parent 2 0 R /Annots [" + liste + "] >> endobj\n";
  text += "4 0 obj << /Type /Page /Parent 2 0 R /Annots [<< /Subtype /Link /OstrelLinkSeite (2) >>] >> endobj\n";
  return PdfRoh(Bytes(text + weitere + "trailer << /Root 1 0 R >>\n"));
}

// The names come before the carets: the row with both /OstrelName and /OstrelCaret expects a caret
// that has no /Name left. Direct annotations become objects before anything else looks for keys.
void alle(PdfRoh& roh) {
  annotationenIndirekt(roh);
  namenSchreiben(roh);
  korrekturenSchreiben(roh);
  linkZieleSchreiben(roh);
  antwortenVerknuepfen(roh);
  linienSchreiben(roh);
  stilSchreiben(roh);
  mischmodusSchreiben(roh);
}

TEST(PdfAnnotationen, PrivateAngabenWerdenStandard) {
  struct Fall {
    const char *vorher, *nachher;
  };
  // Unusable values are here on purpose. A name with a blank and a list of three coordinates lose
  // their key and leave nothing behind, a width of -1 becomes 1, and a single dash length gives a
  // solid line. Pages count from 1, so (1) leads to object 3, while (3) lies behind the two pages
  // and gets no /Dest. A key that merely stands inside the text of /Contents is no key.
  const Fall faelle[] = {
      {"/Subtype /Text /OstrelName (Comment)", "/Subtype /Text /Name /Comment"},
      {"/Subtype /Text /OstrelName (Zwei Worte)", "/Subtype /Text"},
      {"/Subtype /Text /OstrelName (Insert) /OstrelCaret (einfuegen)",
       "/Subtype /Caret /OstrelCaret (einfuegen) /Sy /None /RD [0 0 0 0] /Subj (Inserted Text)"},
      {"/Subtype /Ink /InkList [[1 2]] /OstrelLinie (L=10 20 110.5 20;A=None;E=OpenArrow)",
       "/Subtype /Line /L [10 20 110.5 20] /LE [/None /OpenArrow]"},
      {"/Subtype /Ink /InkList [[1 2]] /OstrelLinie (V=0 0 10 10 20 0;A=Circle;E=None;IC=1 0 0)",
       "/Subtype /PolyLine /Vertices [0 0 10 10 20 0] /LE [/Circle /None] /IC [1 0 0]"},
      {"/Subtype /Ink /InkList [[1 2]] /OstrelLinie (V=0 0 10)", "/Subtype /Ink /InkList [[1 2]]"},
      {"/Subtype /Square /OstrelStil (W=2;D=3 1.5;C=1)",
       "/Subtype /Square /BS << /W 2 /S /D /D [3 1.5] >> /BE << /S /C /I 1 >>"},
      {"/Subtype /Square /BS << /W 9 >> /OstrelStil (W=-1;D=4)", "/Subtype /Square /BS << /W 1 /S /S >>"},
      {"/Subtype /Highlight /OstrelMischen (Normal)", "/Subtype /Highlight /BM /Normal"},
      {"/Subtype /Text /Contents (\\) /OstrelName \\(X\\))", "/Subtype /Text /Contents (\\) /OstrelName \\(X\\))"},
      {"/Subtype /Link /OstrelLinkSeite (3)", "/Subtype /Link /OstrelLinkSeite (3)"},
      {"/Subtype /Link /OstrelLinkSeite (1)", "/Subtype /Link /OstrelLinkSeite (1) /Dest [3 0 R /Fit]"},
  };
  for (const Fall& fall : faelle) {
    PdfRoh roh = mit({fall.vorher});
    alle(roh);
    // The update is written out and read again, so that a row also fails when the change was right
    // in memory but is lost in the file.
    const PdfDatei neu(roh.nachtragen());
    PdfWert soll = PdfWert::aus(std::string("<< /Type /Annot ") + fall.nachher + " >>"), ist = neu.objekt(10);
    // The loop below asks only for expected keys. Comparing the sizes as well reveals a private
    // key that was left behind.
    EXPECT_EQ(ist.size(), soll.size()) << pdfWertText(ist);
    for (const auto& [schluessel, wert] : soll.eintraege()) EXPECT_EQ(ist[schluessel], wert) << schluessel;
  }
}

TEST(PdfAnnotationen, ErsetzenIstEineGruppe) {
  // Objects 10 and 11 share k0x1 and become one group: the strike-out points to the caret and
  // gives up its text, which the caret has too. Nothing answers to k0x7, so object 12 must keep
  // its text, or the comment would be lost.
  PdfRoh roh = mit({"/Subtype /StrikeOut /Contents (neu) /OstrelErsetzen (k0x1)",
                    "/Subtype /Text /Contents (neu) /OstrelCaret (ersetzen) /OstrelTeil (k0x1)",
                    "/Subtype /StrikeOut /Contents (allein) /OstrelErsetzen (k0x7)"});
  korrekturenSchreiben(roh);
  const PdfWert strich = roh.objekt(10), caret = roh.objekt(11);
  EXPECT_EQ(strich["/IRT"].verweis(), 11);
  EXPECT_TRUE(strich["/RT"].istName("/Group"));
  EXPECT_FALSE(strich.hat("/Contents"));
  EXPECT_TRUE(caret["/IT"].istName("/Replace"));
  EXPECT_EQ(roh.objekt(12)["/Contents"].text(), "allein");
}

TEST(PdfAnnotationen, Antworten) {
  // Object 10 finds its target in 11. No annotation is called n9x9, so 12 gets no /IRT, yet its
  // private key goes as well.
  PdfRoh roh = mit(
      {"/Subtype /Text /OstrelIRT (n0x1)", "/Subtype /Square /OstrelID (n0x1)", "/Subtype /Text /OstrelIRT (n9x9)"});
  antwortenVerknuepfen(roh);
  EXPECT_EQ(roh.objekt(10)["/IRT"].verweis(), 11);
  EXPECT_FALSE(roh.objekt(12).hat("/IRT"));
  EXPECT_TRUE(roh.mitSchluessel("/OstrelIRT").empty());
  EXPECT_TRUE(roh.mitSchluessel("/OstrelID").empty());
}

TEST(PdfAnnotationen, DirekteWerdenObjekteUndFensterFindenZurueck) {
  // The pop-up's /Parent wrongly leads to the page tree, object 2. The way back is found from the
  // other side, through the /Popup entry of object 10.
  PdfRoh roh = mit({"/Subtype /Text /Popup 11 0 R", "/Subtype /Popup /Parent 2 0 R"});
  annotationenIndirekt(roh);
  linkZieleSchreiben(roh);
  const PdfWert link = roh.objekt(4)["/Annots"][0];
  ASSERT_TRUE(link.istVerweis());
  // The link stood directly in the second page's list. It can be changed by number only after it
  // has become an object, hence the order of the two calls.
  EXPECT_EQ(roh.wert(link, "/Dest")[0].verweis(), 4);
  EXPECT_EQ(roh.objekt(11)["/Parent"].verweis(), 10);
}

TEST(PdfAnnotationen, MultiplizierenErreichtDieErscheinung) {
  const auto form = [](const char* nummer, const char* mehr) {
    return std::string(nummer) + " 0 obj << /Subtype /Form " + mehr + " /Length 1 >> stream\nx\nendstream endobj\n";
  };
  // Three places for the graphics state: form 20 has no resources at all, 21 has them directly,
  // and 22 reaches them through two references. The blend mode has to arrive in each.
  PdfRoh roh = mit({"/Subtype /Highlight /AP << /N 20 0 R >> /OstrelMischen (Multiply)",
                    "/Subtype /Highlight /AP << /N 21 0 R >> /OstrelMischen (Multiply)",
                    "/Subtype /Highlight /AP << /N 22 0 R >> /OstrelMischen (Multiply)"},
                   form("20", "") + form("21", "/Resources << /ExtGState << /GS << /CA 0.5 /BM /Normal >> >> >>") +
                       form("22", "/Resources 23 0 R") +
                       "23 0 obj << /ExtGState 24 0 R >> endobj\n24 0 obj << /GS << /BM /Normal >> >> endobj\n");
  mischmodusSchreiben(roh);
  for (const int n : {20, 21, 22}) {
    const PdfWert gs = roh.wert(roh.wert(roh.wert(PdfWert::verweis(n), "/Resources"), "/ExtGState"), "/GS");
    EXPECT_TRUE(gs["/BM"].istName("/Multiply")) << n;
    // The content must still begin with its old byte after the dictionary around it was changed.
    EXPECT_EQ(roh.stromDaten(n)->text().substr(0, 1), "x");
  }
  // Only /BM is exchanged; the opacity beside it in the same graphics state stays.
  EXPECT_EQ(roh.objekt(21)["/Resources"]["/ExtGState"]["/GS"]["/CA"].zahl(0), 0.5);
}

// The text of /Contents holds the letters of a key. A search that trusted the bytes alone would
// change the file here.
TEST(PdfAnnotationen, OhnePrivateAngabenBleibtDieDatei) {
  PdfRoh roh(
      Bytes(std::string("%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
                        "2 0 obj << /Kids [3 0 R] >> endobj\n3 0 obj << /Type /Page /Annots [4 0 R] >> endobj\n"
                        "4 0 obj << /Subtype /Text /Contents (/OstrelID) >> endobj\ntrailer << /Root 1 0 R >>")));
  alle(roh);
  EXPECT_FALSE(roh.geaendert());
}

}  // namespace
}  // namespace ostrel
