// Documents for tests of the editing core.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "engine/test_pdf.h"
#include "grund/text.h"

namespace ostrel {

// Gives tests small documents and the means to look into them, both through the editing core and
// in the raw file. Bytes from the builder go into the opener, and what a test saves can be opened
// again or searched. Asynchronous calls are waited for here, so tests read from top to bottom.
inline Bytes textSeiten(int anzahl, const std::string& name = "Seite") {
  std::vector<Testseite> aus;
  for (int i = 1; i <= anzahl; ++i)
    aus.push_back({"BT /F1 24 Tf 72 700 Td (" + name + " " + std::to_string(i) + ") Tj ET"});
  return testPdf(aus);
}

inline std::shared_ptr<PdfBearbeitung> geoeffnet(const Bytes& pdf, const std::string& name = "test.pdf") {
  return abwarten(PdfBearbeitung::oeffnen(pdf, name));
}

// The pages' texts, separated by "|".
inline std::string seitenTexte(const PdfBearbeitung& b) {
  std::string aus;
  for (const PdfPagePtr& seite : b.seiten()) {
    const auto text = abwarten(seite->loadText());
    // A page whose text could not be loaded shows as "?".
    aus += (aus.empty() ? "" : "|") + (text ? zuUtf8(text->fullText) : "?");
  }
  return aus;
}

inline bool enthaelt(const Bytes& pdf, std::string_view text) {  // anywhere, also in compressed streams
  const PdfDatei datei(pdf);
  // Looks at one object at a time: text split over two strings or drawn in pieces is not found.
  // Streams are decoded up to a limit of 1 << 24.
  for (const int n : datei.nummern()) {
    const PdfWert w = datei.objekt(n);
    if (pdfWertText(w).find(text) != std::string::npos) return true;
    if (w.istStrom() && datei.dekodiert(w, 1 << 24).bytes.text().find(text) != std::string_view::npos) return true;
  }
  return false;
}

inline AnmerkungPtr testRechteck(PdfRechteck r = {100, 100, 200, 200}) {
  return neueAnmerkung({.art = AnmerkungsArt::rechteck,
                        .punkte = {{r.links, r.oben}, {r.rechts, r.unten}},
                        .farbe = 0xFFFF0000,
                        .breite = 2});
}

}  // namespace ostrel
