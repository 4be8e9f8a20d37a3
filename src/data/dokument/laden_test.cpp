// What opening a document reads of its pages.
#include <gtest/gtest.h>

#include <filesystem>

#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/seitenbaum.h"
#include "engine/seite_pdfium.h"
#include "engine/test_pdf.h"
#include "grund/datei.h"
#include "grund/text.h"

using namespace ostrel;

namespace {

std::string seiten(const std::vector<std::string>& eintraege) {
  std::string kinder, pdf = "%PDF-1.7\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n";
  for (size_t i = 0; i < eintraege.size(); ++i) {
    const std::string nr = std::to_string(i + 3);
    pdf += nr + " 0 obj<</Type/Page/Parent 2 0 R" + eintraege[i] + ">>endobj\n";
    kinder += nr + " 0 R ";
  }
  pdf += "2 0 obj<</Type/Pages/MediaBox[10 20 210 320]/Count " + std::to_string(eintraege.size()) + "/Kids[" + kinder +
         "]>>endobj\n";
  return pdf + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

// Opening does not load every page to measure it; it must come to the same result.
void messungenVergleichen(const Bytes& pdf, const std::string& name) {
  std::shared_ptr<PdfDocument> engine;
  try {
    engine = abwarten(PdfDocument::openData(pdf));
  } catch (const std::exception&) {
    return;
  }
  if (engine->pages().empty()) return;
  const auto b = abwarten(PdfBearbeitung::oeffnen(pdf, name));
  ASSERT_EQ(b->seitenzahl(), int(engine->pages().size())) << name;
  for (int i = 0; i < b->seitenzahl(); ++i) {
    const auto ist = unwrap<PdfPagePdfium>(b->eintraege()[i]->seite), soll = unwrap<PdfPagePdfium>(engine->pages()[i]);
    EXPECT_EQ(ist->mass.width, soll->mass.width) << name << " page " << i + 1;
    EXPECT_EQ(ist->mass.height, soll->mass.height) << name << " page " << i + 1;
    EXPECT_EQ(ist->mass.rotation, soll->mass.rotation) << name << " page " << i + 1;
    EXPECT_EQ(ist->mass.ursprung, soll->mass.ursprung) << name << " page " << i + 1;
    EXPECT_TRUE(ist->isLoaded());
  }
}

}  // namespace

// The table says that the second page stands where it does not. Whoever finds it can also turn, copy and save it.
TEST(Laden, PagesThatTheTableMisplacesCanBeUsed) {
  std::string pdf(testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET"}, {"BT /F1 24 Tf 72 700 Td (Zwei) Tj ET"}}).text());
  const std::string ort = std::to_string(pdf.find("6 0 obj"));
  pdf.replace(pdf.rfind(ort + " 00000 n"), ort.size(), std::string(ort.size(), '1'));
  const auto b = abwarten(PdfBearbeitung::oeffnen(Bytes(pdf), "verlegt.pdf"));
  b->drehen({1});
  const auto neu = abwarten(PdfBearbeitung::oeffnen(abwarten(b->auszug({1})), "auszug.pdf"));
  const auto text = abwarten(neu->seiten().at(0)->loadText());
  EXPECT_EQ(text ? zuUtf8(text->fullText) : "?", "Zwei");
  EXPECT_EQ(neu->seiten()[0]->rotation(), PdfPageRotation::clockwise90);
}

// A line too many, as editors of text leave it: all behind it is misplaced.
TEST(Laden, FilesThatWereShiftedAreSavedSound) {
  std::string pdf(testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET"}}, {"<< /Type /Metadata >>", "(letztes)"}).text());
  pdf.insert(pdf.find("6 0 obj"), "% geprüft\n");
  const auto b = abwarten(PdfBearbeitung::oeffnen(Bytes(pdf), "verschoben.pdf"));
  b->drehen({0});
  const Bytes neu = abwarten(b->speichern());
  const PdfDatei datei(neu);
  EXPECT_TRUE(seitenAmOrt(datei));
  for (const int n : datei.nummern())
    EXPECT_EQ(neu.text().substr(datei.ort(n).value_or(0), 2), std::to_string(n) + " ");
}

// A download that broke off: without its table nothing is lost, without a piece of a page the file is damaged.
TEST(Laden, FilesThatLackOnlyTheirTableOpen) {
  const std::string pdf(
      testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET"}}, {"<< /Producer (X) /Title (Brief) >>"}).text());
  const auto b = abwarten(PdfBearbeitung::oeffnen(Bytes(pdf.substr(0, pdf.find("\nxref") + 3)), "halb.pdf"));
  const auto text = abwarten(b->seiten().at(0)->loadText());
  EXPECT_EQ(text ? zuUtf8(text->fullText) : "?", "Eins");
  EXPECT_EQ(b->metadaten["Title"], "Brief");
  EXPECT_THROW(abwarten(PdfBearbeitung::oeffnen(Bytes(pdf.substr(0, pdf.find("Eins"))), "weniger.pdf")), PdfException);
}

// Some writers put a page into its branch itself: it gets a number, and saves keep all that the file says.
TEST(Laden, PagesWithoutNumbersGetOne) {
  const std::string seite = "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>";
  const Bytes pdf = pdfAusObjekten({"<< /Type /Catalog /Pages 2 0 R /PieceInfo << /X << /Private 1 >> >> >>",
                                    "<< /Type /Pages /Count 2 /Kids [3 0 R " + seite + "] /MediaBox [0 0 99 99] >>",
                                    seite, strom("0 0 9 9 re f")});
  const auto b = abwarten(PdfBearbeitung::oeffnen(pdf, "direkt.pdf"));
  ASSERT_EQ(b->seitenzahl(), 2);
  b->drehen({1});
  const Bytes neu = abwarten(b->speichern());
  EXPECT_TRUE(PdfDatei(neu).katalog().hat("/PieceInfo"));
  EXPECT_EQ(abwarten(PdfBearbeitung::oeffnen(neu, "neu.pdf"))->seiten().at(1)->rotation(),
            PdfPageRotation::clockwise90);
}

// A stray word in the list of pages: PDFium shows an empty page there, and would save it.
TEST(Laden, PagesBehindAStrayWordAreFound) {
  const std::string pdf(testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET"}}).text());
  const auto b = abwarten(PdfBearbeitung::oeffnen(Bytes(ersetzt(pdf, "/Kids [", "/Kids [B ")), "wort.pdf"));
  const auto text = abwarten(b->seiten().at(0)->loadText());
  EXPECT_EQ(text ? zuUtf8(text->fullText) : "?", "Eins");
}

// PDFium copies a page without its text, or without all its comments, when one of them is missing in the file.
TEST(Laden, WhatIsMissingInAFileDoesNotCostTheRestOfThePage) {
  const Bytes pdf =
      testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET", "/Contents [5 0 R 99 0 R] /Annots [98 0 R 6 0 R]"}},
              {"<< /Type /Annot /Subtype /Text /Rect [10 10 30 30] /Contents (Hallo) >>"});
  const auto b = abwarten(PdfBearbeitung::oeffnen(pdf, "luecke.pdf"));
  b->duplizieren({0});
  abwarten(b->leereSeitenEinfuegen(0));
  const auto neu = abwarten(PdfBearbeitung::oeffnen(abwarten(b->speichern()), "neu.pdf"));
  ASSERT_EQ(neu->seitenzahl(), 3);
  for (const int i : {0, 2}) {  // an empty one lies between
    const auto text = abwarten(neu->seiten()[size_t(i)]->loadText());
    EXPECT_EQ(text ? zuUtf8(text->fullText) : "?", "Eins");
    EXPECT_EQ(neu->eintraege()[size_t(i)]->fremde.size(), 1u);
  }
}

// PDFium finds no annotations on what does not call itself a page.
TEST(Laden, PagesWithAWrongTypeKeepTheirComments) {
  const std::string pdf(testPdf({{"BT /F1 24 Tf 72 700 Td (Eins) Tj ET"}}).text());
  const auto b = abwarten(PdfBearbeitung::oeffnen(Bytes(ersetzt(pdf, "/Type /Page /", "/Type /Pag2 /")), "art.pdf"));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{20, 40}}, .text = "Hallo"}));
  const auto neu = abwarten(PdfBearbeitung::oeffnen(abwarten(b->speichern()), "neu.pdf"));
  EXPECT_EQ(neu->eintraege().at(0)->anmerkungen.size(), 1u);
}

TEST(Laden, MeasuresPagesAsTheEngineDoes) {
  messungenVergleichen(
      seiten({"", "/MediaBox[0 0 595.276 841.89]/Rotate 90", "/Rotate -90", "/Rotate 450", "/CropBox[50 60 150 200]",
              "/CropBox[0 0 1000 100]", "/CropBox[500 500 600 600]", "/CropBox[150 200 50 60]/Rotate 180",
              "/MediaBox[0 0 0 0]", "/MediaBox[1 2 3]", "/UserUnit 2", "/Rotate 45", "/CropBox[0.1 0.3 99.7 88.8]"}),
      "boxes");
  if (const char* ordner = getenv("OSTREL_PDFS"))
    for (const auto& e : std::filesystem::directory_iterator(ordner))
      if (e.path().extension() == ".pdf") messungenVergleichen(dateiLesen(e.path()), e.path().filename());
}

// As files of PDF 2.0 do, which have no other.
TEST(Laden, TitlesStandInXmp) {
  const Bytes pdf = testPdf(
      {{""}},
      {strom("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
             "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/'><dc:title><rdf:Alt>"
             "<rdf:li xml:lang='x-default'>Akte Wien</rdf:li></rdf:Alt></dc:title></rdf:Description></rdf:RDF>"
             "</x:xmpmeta>",
             "/Type /Metadata /Subtype /XML")},
      "/Metadata 6 0 R");
  const auto b = geoeffnet(pdf);
  EXPECT_EQ(b->metadaten["Title"], "Akte Wien");
  EXPECT_EQ(abwarten(b->speichern()).text(), pdf.text());
  b->metadaten["Title"] = "Akte Graz";
  const Bytes neu = abwarten(b->speichern());
  EXPECT_FALSE(enthaelt(neu, "Wien"));
  EXPECT_EQ(geoeffnet(neu)->metadaten["Title"], "Akte Graz");
}
