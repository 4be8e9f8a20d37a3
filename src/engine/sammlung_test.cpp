// Real files, when OSTREL_PDFS names a folder of them.
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>

#include "engine/dokument.h"
#include "engine/linienbilder.h"
#include "engine/pdfium_griffe.h"
#include "grund/abbild.h"

namespace ostrel {
namespace {

constexpr int BREIT = 300, HOCH = 400;

std::vector<std::filesystem::path> dateien() {
  std::vector<std::filesystem::path> aus;
  if (const char* ordner = getenv("OSTREL_PDFS"))
    for (const auto& e : std::filesystem::directory_iterator(ordner))
      if (e.path().extension() == ".pdf") aus.push_back(e.path());
  std::sort(aus.begin(), aus.end());
  return aus;
}

std::vector<uint8_t> alleinGezeichnet(const Bytes& daten) {
  return abwarten(BackgroundWorker::compute([&] {
    std::vector<uint8_t> pixel(BREIT * HOCH * 4);
    const DokumentGriff d(FPDF_LoadMemDocument64(daten.data(), daten.size(), nullptr));
    const SeitenGriff seite(d ? FPDF_LoadPage(d.get(), 0) : nullptr);
    if (!seite) return std::vector<uint8_t>();
    linienbilderErgaenzen(seite.get());
    const BildGriff bild(FPDFBitmap_CreateEx(BREIT, HOCH, FPDFBitmap_BGRx, pixel.data(), BREIT * 4));
    FPDFBitmap_FillRect(bild.get(), 0, 0, BREIT, HOCH, 0xFFFFFFFF);
    nurFehlendeZeichen = FPDFPage_GetAnnotCount(seite.get()) == 0;
    FPDF_RenderPageBitmap(bild.get(), seite.get(), 0, 0, BREIT, HOCH, 0, FPDF_ANNOT);
    nurFehlendeZeichen = false;
    return pixel;
  }));
}

std::optional<PdfImage> gezeichnet(const PdfPagePtr& seite) {
  return abwarten(seite->render(
      {.fullWidth = BREIT, .fullHeight = HOCH, .annotationRenderingMode = PdfAnnotationRenderingMode::annotation}));
}

TEST(Sammlung, WasPdfiumOeffnetSiehtGleichAusAuchNachDemZusammensetzen) {
  if (dateien().empty()) GTEST_SKIP() << "OSTREL_PDFS is not set";
  for (const auto& datei : dateien()) {
    SCOPED_TRACE(datei.filename());
    const Bytes daten = abwarten(DateiAbbild::lesen(datei));
    const std::vector<uint8_t> allein = alleinGezeichnet(daten);
    if (allein.empty()) continue;
    const auto dokument = abwarten(PdfDocument::openData(daten));
    const auto bild = gezeichnet(dokument->pages().at(0));
    ASSERT_TRUE(bild);
    EXPECT_EQ(std::memcmp(bild->pixels.get(), allein.data(), allein.size()), 0);

    if (daten.text().find("/OCProperties") != std::string_view::npos) continue;  // layers are not the pages' own
    const auto neu = abwarten(PdfDocument::createNew());
    neu->setPages(dokument->pages());
    const auto gelesen = abwarten(PdfDocument::openData(abwarten(neu->encodePdf())));
    ASSERT_EQ(gelesen->pages().size(), dokument->pages().size());
    for (size_t i = 0; i < gelesen->pages().size(); ++i) {
      EXPECT_NEAR(gelesen->pages()[i]->width(), dokument->pages()[i]->width(), 0.01);
      const auto vorher = gezeichnet(dokument->pages()[i]), danach = gezeichnet(gelesen->pages()[i]);
      EXPECT_EQ(std::memcmp(vorher->pixels.get(), danach->pixels.get(), vorher->size()), 0) << "page " << i + 1;
    }
  }
}

}  // namespace
}  // namespace ostrel
