/*
 * Runs changes through PDFs built in memory, saves them and reads the result back, so that the
 * bytes on disk count and not the state of the program. The annotation tests go through
 * `fremdeInDokument` and `fertig`, then look at /Annots with the parser or paint the page. The
 * last test appends attachments directly and lets qpdf and pdfdetach judge the file.
 */
#include "data/pdfium/fremdes_schreiben.h"

#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdfium/test_schreiben.h"

namespace ostrel {
namespace {

using enum KommentarStatus;

FremdeAnmerkungPtr fremd(FremdeDaten daten) { return std::make_shared<const FremdeAnmerkung>(std::move(daten)); }

// The annotations of the first page: /Contents, with the index of what they answer to and their state.
std::vector<std::string> seite(const Bytes& pdf) {
  const PdfDatei roh(pdf);
  const PdfWert liste = roh.array(roh.seiten()[0].dict["/Annots"]);
  std::vector<std::string> aus;
  for (const PdfWert& eintrag : liste.liste()) {
    const PdfWert a = roh.dict(eintrag);
    // A link has no /Contents and gives an empty string, which still holds its place in the list.
    std::string text = roh.wert(a, "/Subtype").istName("/Popup") ? "Fenster" : roh.wert(a, "/Contents").text();
    // /IRT is a reference, so the annotation answered to is the list entry with an equal
    // reference: an answer to the first one gets " >0".
    for (size_t i = 0; i < liste.size(); ++i)
      if (a.hat("/IRT") && liste[i] == a["/IRT"]) text += " >" + std::to_string(i);
    if (a.hat("/State")) text += " " + roh.wert(a, "/State").text();
    aus.push_back(std::move(text));
  }
  return aus;
}

using Texte = std::vector<std::string>;

// Indices in /Annots are 0 to 6: a question with its pop-up, an answer to it, an answer to that
// answer, two squares and a link.
struct FremdesSchreiben : testing::Test {
  // Objects from 6 on; the page's visible corner is at (10, 20).
  Bytes pdf = testPdf({{"", "/MediaBox [10 20 310 320] /Annots [6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R]"}},
                      {"<< /Type /Annot /Subtype /Text /NM (a) /Contents (Frage) /Rect [20 30 40 50] /Popup 7 0 R >>",
                       "<< /Type /Annot /Subtype /Popup /Parent 6 0 R /Rect [50 30 90 50] >>",
                       "<< /Type /Annot /Subtype /Text /Contents (Antwort) /Rect [20 30 40 50] /IRT 6 0 R >>",
                       "<< /Type /Annot /Subtype /Text /Contents (Nachfrage) /Rect [20 30 40 50] /IRT 8 0 R >>",
                       "<< /Type /Annot /Subtype /Square /Contents (eins) /Rect [100 100 150 150] >>",
                       "<< /Type /Annot /Subtype /Square /Contents (zwei) /Rect [150 150 100 100] /RC (<p>zwei</p>) >>",
                       "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] >>"});

  Texte nach(std::vector<FremdeAnmerkungPtr> fremde, bool mitAntworten = true) const {
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    // The document has one page, so the entry for page index 7 must be passed over without harm.
    // Each call opens the document anew, and no change carries over to the next.
    abwarten(fremdeInDokument(dokument, {{0, std::move(fremde)}, {7, {fremd({})}}}, mitAntworten));
    return seite(fertig(dokument));
  }
};

TEST_F(FremdesSchreiben, LoeschenNimmtDenGanzenFadenMit) {
  // Four of the seven go: the question, its pop-up, the answer and the answer to the answer, which
  // hangs on the question only through object 8. This holds without `mitAntworten` too.
  EXPECT_EQ(nach({fremd({.name = "a", .entfernt = true, .typ = 1})}, false), (Texte{"eins", "zwei", ""}));
  // No annotation is named "b", so nothing goes.
  EXPECT_EQ(nach({fremd({.name = "b", .entfernt = true, .typ = 1})}).size(), 7u);
}

TEST_F(FremdesSchreiben, GleicheFindenJeIhreEigene) {
  // Places count from the visible corner: 100 - 10 = 90 and 100 - 20 = 80. The second square names
  // its corners the other way round but covers the same place, so both fit this rectangle.
  const PdfRechteck ort{90, 80, 140, 130};
  // The unchanged first entry has to claim the first square, or the removal would hit "eins"
  // instead of "zwei".
  EXPECT_EQ(nach({fremd({.typ = 5, .rechteck = ort}), fremd({.entfernt = true, .typ = 5, .rechteck = ort})})[4],
            "eins");
  const Texte neu = nach({fremd({.textGeaendert = true, .typ = 5, .rechteck = ort, .text = "neu"}),
                          fremd({.textGeaendert = true, .typ = 5, .rechteck = ort, .text = "auch"})},
                         false);
  EXPECT_EQ(neu[4] + " " + neu[5], "neu auch");
}

TEST_F(FremdesSchreiben, AntwortenUndStatus) {
  const Zeitpunkt zeit = *isoLesen("2024-05-06T07:08:09");
  FremdeDaten f{.name = "a", .eigeneAntworten = {{"Ada", "Ja", zeit}}, .status = angenommen, .typ = 1};
  // Without `statusGeaendert` the state is not written: seven annotations and the one answer.
  EXPECT_EQ(nach({fremd(f)}).size(), 8u);
  f.statusGeaendert = true;
  const Texte neu = nach({fremd(f)});
  ASSERT_EQ(neu.size(), 9u);
  EXPECT_EQ(neu[7], "Ja >0");
  // The state is an annotation of its own, answering the same one as the reply does.
  EXPECT_EQ(neu[8], "Ada hat den Status auf \"Angenommen\" gesetzt >0 Accepted");
  EXPECT_EQ(nach({fremd(f)}, false).size(), 7u);
  // A state read from the file keeps who set it.
  f.statusZeit = zeit, f.statusAutor = "Bo", f.status = keiner;
  EXPECT_EQ(nach({fremd(f)})[8], "Bo hat den Status auf \"Kein Status\" gesetzt >0 None");
}

// Viewers show the formatted text, and of text boxes the appearance: neither may keep the old words.
TEST(FremdeTexte, KeinProgrammZeigtDenAlten) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 200 100] /Annots [6 0 R]"}},
                            {"<< /Type /Annot /Subtype /FreeText /Contents (alt) /RC (<p>alt</p>) /F 4 "
                             "/DA (/Helv 12 Tf 0 g) /Rect [20 20 180 80] /AP << /N 7 0 R >> >>",
                             strom("", "/Type /XObject /Subtype /Form /BBox [0 0 1 1]")});
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  const FremdeAnmerkungPtr f =
      fremd({.textGeaendert = true, .typ = 3, .rechteck = {20, 20, 180, 80}, .text = "a < b\nneu"});
  abwarten(fremdeInDokument(dokument, {{0, {f}}}, true));
  const Bytes neu = fertig(dokument);
  const PdfDatei roh(neu);
  const PdfWert a = roh.dict(roh.array(roh.seiten()[0].dict["/Annots"])[0]);
  // Each line becomes a paragraph of its own, and the "<" is escaped, as /RC is markup.
  EXPECT_TRUE(a["/RC"].text().ends_with("<p>a &lt; b</p><p>neu</p></body>")) << a["/RC"].text();
  // The appearance in the source is an empty form. Black can only come from one that was made for
  // the new text.
  EXPECT_NE(gemalt(neu)[0].rgb.find('\0'), std::string::npos);  // Poppler draws black letters
}

TEST(AnhaengeSchreiben, NamenUndBeschreibungen) {
  PdfRoh roh(testPdf({{}}));
  std::vector<NeueDatei> dateien;
  // Names that differ only in case count as equal, and the number goes before the ending. The dot
  // of ".profil" starts no ending, so its number comes last; an empty name becomes "Anhang".
  for (const char* name : {"Plan.pdf", "plan.pdf", "PLAN.pdf", ".profil", ".profil", ""})
    dateien.push_back({name, dateien.empty() ? "Größe" : "", Bytes(std::string(name))});
  eingebetteteDateienAendern(roh, {}, dateien);
  const Bytes pdf = roh.nachtragen();
  ausgabe("qpdf --check {}", pdf);
  const std::string liste = ausgabe("pdfdetach -list {}", pdf);
  EXPECT_TRUE(liste.starts_with("6 embedded files")) << liste;
  for (const char* name : {"Plan.pdf", "plan (2).pdf", "PLAN (3).pdf", ".profil (2)", "Anhang"})
    EXPECT_NE(liste.find(name), std::string::npos) << name;
  // Just the first file was given a description, and it must have stayed with that file.
  int beschrieben = 0;
  for (const int n : roh.mitSchluessel("/EF"))
    if (roh.objekt(n)["/F"].text() == "Plan.pdf") beschrieben += roh.objekt(n)["/Desc"].text() == "Größe";
  EXPECT_EQ(beschrieben, 1);
}

}  // namespace
}  // namespace ostrel
