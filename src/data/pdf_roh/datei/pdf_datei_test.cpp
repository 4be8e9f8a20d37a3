#include "data/pdf_roh/datei/pdf_datei.h"

#include <ctime>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/test_hilfen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::string text(const PdfObjekte& datei, int n) { return pdfWertText(datei.objekt(n)); }

TEST(PdfDatei, NeuesteFassungGilt) {
  PdfBau bau = eineSeite();
  bau.abschnitt({"(alt)", "(bleibt)", "(frei)"}, 6).abschnitt({"(neu)"}, 6).abschnitt({"-"}, 8);
  const PdfDatei datei(bau.bytes());
  EXPECT_FALSE(datei.beschaedigt());
  EXPECT_EQ(text(datei, 6), "(neu)");
  EXPECT_EQ(text(datei, 7), "(bleibt)");
  EXPECT_EQ(text(datei, 8), "null");
  EXPECT_EQ(datei.nummern(), (std::vector<int>{1, 2, 3, 4, 5, 6, 7}));
  EXPECT_EQ(datei.groesse(), 9);
}

// The table calls the packed objects free; the stream beside it knows where they are.
TEST(PdfDatei, HybrideDatei) {
  PdfBau bau;
  bau.abschnitt({"<< /Type /Catalog /Pages 2 0 R /Lang (de) >>", "<< /Type /Pages /Kids [] >>",
                 "<< /Type /ObjStm /N 2 /First 8 /Length 21 >>\nstream\n4 0 5 6 (vier)(fuenf)\nendstream"});
  const size_t ort = bau.text.size(), strom = bau.text.find("3 0 obj");
  std::string eintraege;
  for (const auto& [art, a, b] : {std::tuple<int, size_t, int>{2, 3, 0}, {2, 3, 1}}) {
    eintraege += {char(art), char(a >> 8), char(a), char(b)};
  }
  ASSERT_LT(strom, ort);
  bau.text += "9 0 obj\n<< /Type /XRef /W [1 2 1] /Index [4 2] /Size 6 /Length 8 >>\nstream\n" + eintraege +
              "\nendstream\nendobj\n";
  bau.abschnitt({"-", "-"}, 4, " /XRefStm " + std::to_string(ort));
  const PdfDatei datei(bau.bytes());
  EXPECT_FALSE(datei.beschaedigt());
  EXPECT_EQ(text(datei, 4) + text(datei, 5), "(vier)(fuenf)");
}

TEST(PdfDatei, StroemeUndIhreLaenge) {
  const struct {
    const char *koerper, *daten;
  } faelle[] = {
      {"<< /Length 6 >>\nstream\nendobj\nendstream", "endobj"},
      {"<< /Length 3 0 R >>stream\r\nab endstream c\nendstream", "ab endstream c"},
      {"<< /Length 99 >>\nstream\nkurz\r\nendstream", "kurz"},
      {"<< >>\nstream \nkurz\nendstream", "kurz"},
      {"<< /A (stream) /B <3E>>> stream\nx\nendstream", "x"},
  };
  for (const auto& f : faelle) {
    const PdfDatei datei(PdfBau().abschnitt({"<< /Pages 9 0 R >>", f.koerper, "14"}).bytes());
    const std::optional<Bytes> daten = datei.stromDaten(2);
    EXPECT_EQ(daten ? daten->text() : "nichts", f.daten) << f.koerper;
  }
}

TEST(PdfDatei, BeschaedigteTabelle) {
  // An embedded file's objects, a newer revision, and a table that is off by some bytes
  std::string datei = eineSeite().text;
  datei += "7 0 obj << /Length 37 >> stream\n1 0 obj << /Pages 99 0 R >> endobj xxxx\nendstream endobj\n";
  datei += "5 0 obj << /Neu true >> endobj\n" + std::string("startxref\n12\n%%EOF");
  const PdfDatei gesucht{Bytes(datei)};
  EXPECT_TRUE(gesucht.beschaedigt());
  EXPECT_EQ(gesucht.seiten().size(), 1u);
  EXPECT_EQ(text(gesucht, 5), "<< /Neu true >>");
  EXPECT_EQ(text(gesucht, 1), "<< /Type /Catalog /Pages 2 0 R >>");

  // One wrong offset: only this object is searched for
  std::string einer = eineSeite().text;
  const size_t ort = einer.find(" 00000 n", einer.find(" 00000 n") + 1);
  einer.replace(ort - 3, 3, "001");
  const PdfDatei gut{Bytes(einer)};
  EXPECT_FALSE(gut.beschaedigt());
  EXPECT_EQ(gut.seiten().size(), 1u);

  const PdfDatei fdf{Bytes("%FDF-1.2\n1 0 obj\n<< /FDF << /Fields [] >> >>\nendobj\ntrailer << /Root 1 0 R >>")};
  EXPECT_TRUE(fdf.katalog()["/FDF"].istDict());
  EXPECT_TRUE(PdfDatei(Bytes("kein PDF")).nummern().empty());
}

// Other programs show the pages of these files: what is on them must not be missing here.
TEST(PdfDatei, EinSchadenKostetNichtDieSeiten) {
  const std::string ganz = eineSeite().text;
  // A bracket in the catalogue.
  EXPECT_EQ(PdfDatei{Bytes(ersetzt(ganz, "<< /Type /Catalog", "<< /A 7\n0} /Type /Catalog"))}.seiten().size(), 1u);
  // The table lacks the last three objects, or counts from another one.
  constexpr size_t zeile = 20;
  EXPECT_EQ(PdfDatei{Bytes(std::string(ganz).erase(ganz.rfind("trailer") - 3 * zeile, 3 * zeile))}.seiten().size(), 1u);
  EXPECT_EQ(PdfDatei{Bytes(ersetzt(ganz, "\n1 5\n", "\n3 5\n"))}.seiten().size(), 1u);
  // The last stream has lost its end.
  const PdfDatei offen{
      Bytes("%PDF-1.4\n4 0 obj << /Length 99 >> stream\nabc\nendobj\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
            "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n3 0 obj << /Type /Page >> endobj\n")};
  EXPECT_EQ(offen.seiten().size(), 1u);
  // The word that ends a stream is damaged; another one ends behind the catalogue.
  const PdfDatei verstuemmelt{Bytes(
      "%PDF-1.4\n4 0 obj << /Length 3 >> stream\nabc\nendxtream\nendobj\n1 0 obj << /Type /Catalog /Pages 2 0 R >> "
      "endobj\n2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n3 0 obj << /Type /Page >> endobj\n"
      "5 0 obj << /Length 3 >> stream\nabc\nendstream endobj\n")};
  EXPECT_EQ(verstuemmelt.seiten().size(), 1u);
  // Another object's number has become a name that looks like the page's number.
  EXPECT_EQ(text(PdfDatei{Bytes(ganz + "/3 0 obj\n<< >>\nendobj\nstartxref\n12\n%%EOF")}, 3),
            text(PdfDatei{Bytes(ganz)}, 3));
}

// Each of these made every object cost a walk over the rest of the file.
TEST(PdfDatei, SchaedenKostenNichtQuadratisch) {
  const std::clock_t anfang = std::clock();  // of the processor: other work must not fail this
  for (const char* muster : {"1 0 obj ", "7 0 obj (", "8 0 obj << /A ", "9 0 obj << >> stream "}) {
    std::string datei = "%PDF-1.7\n";
    for (int i = 0; i < 20000; ++i) datei += muster;
    const PdfDatei gelesen{Bytes(datei)};
    for (const int n : gelesen.nummern()) (void)gelesen.objekt(n);
  }
  EXPECT_LT((std::clock() - anfang) / CLOCKS_PER_SEC, 60);  // some 10 with sanitizers

  std::string trailer = eineSeite().text;
  const std::clock_t danach = std::clock();
  for (int i = 0; i < 200000; ++i) trailer += "trailer << ";
  EXPECT_EQ(PdfDatei{Bytes(trailer)}.seiten().size(), 1u);
  EXPECT_LT((std::clock() - danach) / CLOCKS_PER_SEC, 10);
}

TEST(PdfDatei, SeitenErbenUndKreiseEnden) {
  const PdfDatei datei(
      PdfBau()
          .abschnitt({"<< /Pages 2 0 R >>", "<< /Kids [3 0 R 6 0 R 2 0 R 5 0 R] /Rotate 90 /MediaBox [0 0 1 1] >>",
                      "<< /Kids [4 0 R 5 0 R] /Resources << /X 1 >> >>", "<< /Type /Page /Rotate 0 >>",
                      "<< /Type /Page >>", "<< /Type /Page /Kids [4 0 R] >>"})
          .bytes());
  EXPECT_EQ(datei.seitenNummern(), (std::vector<int>{4, 5, 6, 5}));  // pages may come again, branches may not
  const std::vector<PdfSeite> seiten = datei.seiten();
  EXPECT_EQ(seiten[0].dict["/Rotate"].ganz(), 0);
  EXPECT_EQ(seiten[1].dict["/Rotate"].ganz(), 90);
  EXPECT_TRUE(seiten[1].dict["/Resources"].hat("/X"));
  EXPECT_FALSE(seiten[2].dict.hat("/Resources"));
}

TEST(PdfDatei, MitSchluessel) {
  PdfBau bau = eineSeite();
  bau.abschnitt({"<< /OstrelTon (a) >>", "<< /A [<< /OstrelTon (b) >>] >>", "(/OstrelTon)", "<< /OstrelTonart 1 >>"},
                6);
  bau.abschnitt({"<< /Ohne 1 >>"}, 6);
  EXPECT_EQ(PdfDatei(bau.bytes()).mitSchluessel("/OstrelTon"), std::vector<int>{7});
}

}  // namespace
}  // namespace ostrel
