#include "data/pdf_roh/datei/pdf_parser.h"

#include <gtest/gtest.h>

#include "data/pdf_roh/datei/pdf_datum.h"

namespace ostrel {
namespace {

std::string gelesen(std::string_view text) {
  try {
    return pdfWertText(PdfParser(text).wert());
  } catch (const PdfFormatFehler& f) {
    return f.what();
  }
}

TEST(PdfParser, Werte) {
  const struct {
    const char *text, *soll;
  } faelle[] = {
      {"<</Type/Page/Kids[1 0 R 2 0 R]/Count 2>>", "<< /Type /Page /Kids [1 0 R 2 0 R] /Count 2 >>"},
      {"<< /A 1.50 /B [true null] % >>\n /C [] >>", "<< /A 1.5 /B [true null] /C [] >>"},
      {"<< /A 1 /B 2 /A 3 >>", "<< /A 3 /B 2 >>"},
      {"1 0 obj", "1"},
      {"12 0 R", "12 0 R"},
      {"[-.5 4. +3 --2 0.0000012 12345678901234567890]", "[-0.5 4 3 -2 0.0000012 12345678901234567168]"},
      {"(a(b)c)", "(a\\(b\\)c)"},
      {"(\\101\\60\\0)", "<413000>"},
      {"(a\\\r\nb\\n)", "<61620A>"},
      {"(offen", "(offen)"},
      {"<48 65 6>", "(He`)"},
      {"<</A(>>)/B<3E>>>", "<< /A (>>) /B (>) >>"},
      {"/A#20B#2FC", "/A#20B#2FC"},
      {"/", "/"},
      // Faults of real files that must not cost the object
      {"<< /BaseFont /Arial Bold /Size 3 >>", "<< /BaseFont /Arial /Size 3 >>"},
      {"<< /A 1 /B >>", "<< /A 1 >>"},
      {"<< /A [1 2 endobj", "<< /A [1 2] >>"},
      {"<< /A 1 /B /C5> endobj", "<< /A 1 /B /C5 >>"},
      {"<< /A [0.> 1 2] /B )C /D 1 >>", "<< /A [0] /D 1 >>"},
      {"<< /A 1<B 2 /C 3 >>", "<< /A 1 /C 3 >>"},
      {"<< /A 1 /B [2 3/C 4 >> endobj", "<< /A 1 /B [2 3 /C 4] >>"},
      {"", "Ende"},
      {"<< /A 1", "Schlüssel erwartet"},
      {"[1 2", "Array offen"},
      {"<4", "Hex-String offen"},
      {")", "Unerwartetes Zeichen )"},
  };
  for (const auto& f : faelle) EXPECT_EQ(gelesen(f.text), f.soll) << f.text;
  EXPECT_EQ(PdfWert::aus("/A#20B").name(), "/A B");

  const auto tief = [](int n) { return gelesen(std::string(n, '[') + std::string(n, ']')); };
  EXPECT_EQ(tief(64).size(), 128u);
  EXPECT_EQ(tief(65), "Zu tief verschachtelt");
}

// What is copied as text must mean the same to every reader.
TEST(PdfParser, Stuecke) {
  std::vector<PdfStueck> stuecke;
  ASSERT_TRUE(PdfParser(" <</S/P/A[1 -.5 (a\\)b(c)) <4 1> << /B true >>]/K 12 0 R/N#20 null>> rest").stuecke(stuecke));
  const std::pair<const char*, const char*> soll[] = {
      {"/S", "/P"}, {"/A", "[1 -.5 (a\\)b(c)) <4 1> << /B true >>]"}, {"/K", "12 0 R"}, {"/N#20", "null"}};
  ASSERT_EQ(stuecke.size(), std::size(soll));
  for (size_t i = 0; i < stuecke.size(); ++i) {
    EXPECT_EQ(stuecke[i].schluessel, soll[i].first);
    EXPECT_EQ(stuecke[i].wert, soll[i].second);
    EXPECT_EQ(stuecke[i].verweise, i == 2);
  }
  for (const char* unklar :
       {"", "12", "<< /A 1", "<< /A >>", "<< /A 1 /A 2 >>", "<< /A 1 % >>\n >>", "<< /A --2 >>", "<< /A [1 2 >>",
        "<< /A (b >>", "<< /A <4G> >>", "<< /A b >>", "<< /#41 1 >>", "<< /A /#42 >>", "<< /A 1 2 >>", "<< /A . >>"})
    EXPECT_FALSE(PdfParser(unklar).stuecke(stuecke)) << unklar;
}

TEST(PdfParser, Texte) {
  EXPECT_EQ(pdfText("a(b)\\"), "(a\\(b\\)\\\\)");
  EXPECT_EQ(pdfText("Größe"), "<FEFF0047007200F600DF0065>");
  EXPECT_EQ(PdfWert::aus("<FEFF00E4D83DDE00FF>").text(), "ä😀");
  EXPECT_EQ(PdfWert::aus("(\\357\\273\\277\\303\\244)").text(), "ä");
  EXPECT_EQ(PdfWert::aus("(\\205\\240\\215\\344)").text(), "–€“ä");  // PDFDocEncoding
}

TEST(PdfParser, Daten) {
  EXPECT_EQ(pdfDatum(1767225600, 60), "D:20260101010000+01'00'");
  EXPECT_EQ(pdfDatum(1767225600, -330), "D:20251231183000-05'30'");
  EXPECT_EQ(pdfDatumLesen("D:20260101010000+01'00'"), 1767225600);
  EXPECT_EQ(pdfDatumLesen("20260101"), 1767225600);
  EXPECT_EQ(pdfDatumLesen(" D:2026 "), 1767225600);
  EXPECT_EQ(pdfDatumLesen("D:20251301"), 1767225600);  // month 13 rolls over
  EXPECT_FALSE(pdfDatumLesen("D:20"));
}

std::string befehle(std::string_view inhalt) {
  PdfParser p(inhalt);
  std::string aus;
  for (PdfBefehl b; p.befehl(b);) {
    for (const PdfWert& w : b.werte) aus += pdfWertText(w) + " ";
    aus += b.name + "@" + std::string(inhalt.substr(b.datenVon, b.datenBis - b.datenVon)) + ";";
    EXPECT_EQ(inhalt.substr(b.bis - b.name.size(), b.name == "BI" ? 0 : b.name.size()), b.name == "BI" ? "" : b.name);
  }
  return aus;
}

TEST(PdfParser, Inhaltsstroeme) {
  EXPECT_EQ(befehle("q 1 0 0 1 5 5 cm/F1 12 Tf[(a)-20(b)]TJ (Q) ' Q"),
            "q@;1 0 0 1 5 5 cm@;/F1 12 Tf@;[(a) -20 (b)] TJ@;(Q) '@;Q@;");
  EXPECT_EQ(befehle("1 0 R Q ) ] > 2 w"), "1 0 R@;Q@;2 w@;");  // references do not exist here
  // Four bytes that look like the end: the size of the picture decides …
  EXPECT_EQ(befehle("BI /W 4 /H 1 /BPC 8 /CS /G ID  EI  EI Q"), "<< /W 4 /H 1 /BPC 8 /CS /G >> BI@ EI ;Q@;");
  // … and for filtered data, whether readable text follows.
  EXPECT_EQ(befehle("BI /F /Fl ID x EI \x01 y EI Q"), "<< /F /Fl >> BI@x EI \x01 y;Q@;");
  EXPECT_EQ(befehle("BI /W 1 ID abc"), "<< /W 1 >> BI@abc;");
}

TEST(PdfWert, AenderungenBleibenFuerSich) {
  PdfWert a = PdfWert::aus("<< /A [1 2] /S << /T 1 >> >>");
  const PdfWert alt = a;
  a.setzen("/A", 5);
  a.setzen("/N", PdfWert::name("/Neu"));
  a.entfernen("/S");
  EXPECT_EQ(pdfWertText(a), "<< /A 5 /N /Neu >>");
  EXPECT_EQ(pdfWertText(alt), "<< /A [1 2] /S << /T 1 >> >>");
  EXPECT_TRUE(alt.enthaelt("/T"));

  PdfWert viele = PdfWert::dict();
  for (int i = 0; i < 1000; ++i) viele.setzen("/K" + std::to_string(i), i);
  viele.entfernen("/K500");
  EXPECT_EQ(viele["/K999"].ganz(), 999);
  EXPECT_FALSE(viele.hat("/K500"));
}

}  // namespace
}  // namespace ostrel
