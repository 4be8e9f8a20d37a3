/*
 * Builds a PDF of about 100 MB in memory and measures how long it takes to open it and read its
 * objects, next to a run of qpdf --check over the same bytes. qpdf needs a file, so the bytes also
 * go to the temporary directory, under a name with the process number, and are removed at the end.
 */
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/tempo.h"

namespace ostrel {
namespace {

// 100 MB in 200,000 objects: pages with fonts, annotations and packed contents that do not get smaller.
Bytes grosseDatei() {
  PdfRoh roh(Bytes(
      "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj 2 0 obj << >> endobj trailer << /Root 1 0 R >>"));
  std::vector<PdfWert> seiten;
  std::string inhalt;
  // Starts from 1 and wraps at 32 bits: the numbers look random but come out the same in every
  // run.
  for (uint32_t zufall = 1; inhalt.size() < 2500; inhalt += std::to_string(zufall) + " w ")
    zufall = zufall * 1664525 + 1013904223;
  const Bytes gepackt = flateSchreiben(inhalt);
  for (int i = 0; i < 50000; ++i) {
    PdfWert seite = PdfWert::aus("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.28 841.89] >>");
    const PdfWert notiz =
        PdfWert::aus("<< /Type /Annot /Subtype /Text /Rect [10 10 30 30] /Contents (Eine Notiz) /C [1 0.9 0.2] >>");
    seite.setzen("/Annots", PdfWert::liste({PdfWert::verweis(roh.neu(notiz)), PdfWert::verweis(roh.neu(notiz))}));
    seite.setzen("/Contents",
                 PdfWert::verweis(roh.neu(PdfWert::strom(PdfWert::aus("<< /Filter /FlateDecode >>"), gepackt))));
    // Four objects a page, two notes, the contents and the page itself: 50,000 pages make the
    // 200,000.
    seiten.push_back(PdfWert::verweis(roh.neu(std::move(seite))));
  }
  PdfWert baum = PdfWert::aus("<< /Type /Pages /Count 50000 >>");
  baum.setzen("/Kids", std::move(seiten));
  roh.setzen(2, std::move(baum));
  return roh.schreiben();
}

TEMPO(pdf_roh_alle_objekte) {
  const Bytes datei = grosseDatei();
  const std::string pfad =
      std::filesystem::temp_directory_path() / ("ostrel_messung_" + std::to_string(getpid()) + ".pdf");
  std::ofstream(pfad, std::ios::binary) << datei.text();
  size_t eintraege = 0;
  tempo::vergleichen(
      "reading all objects of a 100 MB file against qpdf --check",
      [&] {
        const PdfDatei offen(datei);
        for (const int n : offen.nummern()) {
          const PdfWert w = offen.objekt(n);
          // Streams are unpacked as well, and the sum gives the reading an outcome.
          eintraege += w.istStrom() ? offen.stromDaten(w)->size() : w.size();
        }
      },
      [&] { (void)!std::system(("qpdf --check " + pfad + " > /dev/null 2>&1").c_str()); }, 2, 1);
  std::filesystem::remove(pfad);
}

}  // namespace
}  // namespace ostrel
