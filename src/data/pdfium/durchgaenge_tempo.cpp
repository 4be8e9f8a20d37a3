/*
 * Measures how long the raw passes over a saved file take, compared with PDFium's encoding of the
 * same pages. A report of 1000 pages is built from raw objects and opened with the engine, whose
 * encoding is then the input of the passes. The encoding must therefore have run once before the
 * comparison starts. The report comes with or without tags.
 */
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "engine/dokument.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

// A report with links from page to page.
Bytes bericht(int seiten, bool getaggt) {
  // Objects 2 and 3, the page tree and the structure tree, stay empty until the loop has gathered
  // their children.
  PdfRoh roh(
      Bytes("%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj 2 0 obj << >> endobj "
            "3 0 obj << >> endobj 4 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj "
            "trailer << /Root 1 0 R >>"));
  std::vector<PdfWert> kinder, absaetze, eltern;
  std::vector<int> nummern;
  // All page numbers are reserved first, because links lead to pages that are built later.
  for (int i = 0; i < seiten; ++i) nummern.push_back(roh.neu());
  for (int i = 0; i < seiten; ++i) {
    std::string inhalt;
    std::vector<PdfWert> links, hier;
    for (int z = 0; z < 20; ++z) {
      // Lines run from y = 780 down to 780 - 19 * 30 = 210, clear of the links, which end at 55.
      // The /MCID is the number that the paragraph's /K names below.
      inhalt += "/P << /MCID " + std::to_string(z) + " >> BDC BT /F1 10 Tf 50 " + std::to_string(780 - z * 30) +
                " Td (Ein Absatz auf Seite " + std::to_string(i) +
                ", so lang wie eine Zeile in einem Bericht.) Tj ET EMC\n";
      PdfWert absatz = PdfWert::aus("<< /Type /StructElem /S /P /P 3 0 R >>");
      absatz.setzen("/K", z);
      absatz.setzen("/Pg", PdfWert::verweis(nummern[i]));
      hier.push_back(PdfWert::verweis(roh.neu(std::move(absatz))));
    }
    for (int l = 0; l < 3; ++l) {
      PdfWert link = PdfWert::aus("<< /Type /Annot /Subtype /Link /Border [0 0 0] >>");
      link.setzen("/Rect", PdfWert::liste({50, l * 20, 200, l * 20 + 15}));
      // The remainder keeps the target within the report: on the last of 1000 pages, l = 2 gives
      // 1001 % 1000 = 1, the second page.
      link.setzen("/Dest", PdfWert::liste({PdfWert::verweis(nummern[(i + l) % seiten]), PdfWert::name("/Fit")}));
      links.push_back(PdfWert::verweis(roh.neu(std::move(link))));
    }
    PdfWert seite =
        PdfWert::aus("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 4 0 R >> >> >>");
    // This is the page's key in the /ParentTree.
    seite.setzen("/StructParents", i);
    seite.setzen("/Annots", PdfWert::liste(std::move(links)));
    seite.setzen("/Contents", PdfWert::verweis(roh.neu(PdfWert::strom(PdfWert::dict(), Bytes(std::move(inhalt))))));
    roh.setzen(nummern[i], std::move(seite));
    kinder.push_back(PdfWert::verweis(nummern[i]));
    // Copied here before the next line moves the list away; the order matters.
    absaetze.insert(absaetze.end(), hier.begin(), hier.end());
    // A number tree holds pairs of key and value with rising keys, which the loop's order
    // provides.
    eltern.insert(eltern.end(), {i, PdfWert::liste(std::move(hier))});
  }
  roh.setzen(2, PdfWert::dict({{"/Type", PdfWert::name("/Pages")}, {"/Count", seiten}, {"/Kids", kinder}}));
  roh.setzen(3, PdfWert::dict({{"/Type", PdfWert::name("/StructTreeRoot")},
                               {"/K", absaetze},
                               {"/ParentTree", PdfWert::dict({{"/Nums", eltern}})}}));
  // Without this entry the structure objects are still written, but the catalog does not lead to
  // them.
  if (getaggt) roh.katalogSetzen("/StructTreeRoot", PdfWert::verweis(3));
  return roh.schreiben();
}

// PDFium leaves the tags out: with them the passes have more to write than it has.
void durchgaengeMessen(const std::string& was, bool getaggt, double hoechstens) {
  constexpr int seiten = 1000;
  const Bytes datei = bericht(seiten, getaggt);
  const auto dokument = abwarten(PdfDocument::openData(datei));
  const auto quelle = std::make_shared<const PdfDatei>(datei);
  SeitenHerkuenfte herkunft;
  // The 0 is the key of the source in the maps below; pages count from 1 here.
  for (int i = 1; i <= seiten; ++i) herkunft.push_back(SeitenHerkunft{0, i});

  Bytes kodiert;
  const auto kodieren = [&] {
    const auto neu = abwarten(PdfDocument::createNew());
    neu->setPages(dokument->pages());
    kodiert = abwarten(neu->encodePdf());
    abwarten(neu->dispose());
  };
  // Fills `kodiert`, which the first of the two measured functions reads.
  kodieren();
  tempo::vergleichen(
      was,
      [&] {
        // The passes change the object, so each run starts from the encoded bytes again.
        PdfRoh roh(kodiert);
        toUnicodeReparieren(roh);
        annotationenIndirekt(roh);
        namenSchreiben(roh);
        korrekturenSchreiben(roh);
        acroFormSchreiben(roh, {.seiten = herkunft, .quellen = {{0, quelle}}});
        linkZieleSchreiben(roh);
        antwortenVerknuepfen(roh);
        linienSchreiben(roh);
        stilSchreiben(roh);
        mischmodusSchreiben(roh);
        ausQuellenUebernehmen(roh, herkunft, {{0, quelle}});
        lesezeichenSchreiben(roh, {{.titel = "Bericht"}});
        metadatenSchreiben(roh, {{"Title", "Bericht"}});
        (void)roh.nachtragen();
      },
      kodieren, hoechstens);
}

TEMPO(sichern_rohe_durchgaenge) {
  durchgaengeMessen("the raw passes of a save against PDFium's encoding", false, 1);
  durchgaengeMessen("the same with 20 tags on each page", true, 1);
}

}  // namespace
}  // namespace ostrel
