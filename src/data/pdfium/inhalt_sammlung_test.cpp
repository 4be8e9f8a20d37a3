// Real files, when OSTREL_PDFS names a folder of them: the content streams hold what PDFium paints.
#include <gtest/gtest.h>

#include <filesystem>
#include <iostream>

#include "data/pdfium/inhalt_lauf.h"
#include "data/pdfium/test_schreiben.h"
#include "engine/arbeiter.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

// As the save hands the pages to the content passes: put together and written by PDFium.
Bytes zusammengestellt(const Bytes& daten) {
  const auto quelle = abwarten(PdfDocument::openData(daten));
  const auto neu = abwarten(PdfDocument::createNew());
  neu->setPages(quelle->pages());
  return abwarten(neu->encodePdf());
}

std::vector<std::filesystem::path> sammlung() {
  std::vector<std::filesystem::path> dateien;
  if (const char* ordner = std::getenv("OSTREL_PDFS"))
    for (const auto& e : std::filesystem::directory_iterator(ordner))
      if (e.path().extension() == ".pdf") dateien.push_back(e.path());
  std::ranges::sort(dateien);
  return dateien;
}

TEST(InhaltSammlung, ObjekteWieBeiPdfium) {
  int passend = 0;
  std::vector<std::string> andere;
  for (const auto& datei : sammlung()) {
    Bytes pdf;
    try {
      pdf = zusammengestellt(dateiLesen(datei.string()));
    } catch (const std::exception&) {
      continue;  // damaged, or with a password
    }
    abwarten(BackgroundWorker::compute([&] {
      std::vector<std::string> hinweise;
      InhaltLauf lauf(pdf, hinweise);
      for (int i = 0; i < lauf.seitenzahl(); ++i) {
        const Inhaltsseite s = lauf.seite(i);
        if (s.unpassend.empty())
          ++passend;
        else
          andere.push_back(datei.filename().string() + " " + std::to_string(i + 1) + ": " + s.unpassend);
      }
      return 0;
    }));
  }
  for (const std::string& a : andere) std::cout << a << "\n";
  std::cout << passend << " fit, " << andere.size() << " do not\n";
  EXPECT_LE(andere.size(), passend / 50U);
}

}  // namespace
}  // namespace ostrel
