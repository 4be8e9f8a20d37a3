// Any bytes as a document: everything that is read when one is opened and looked at.
#include "engine/dokument.h"

using namespace ostrel;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* daten, size_t laenge) {
  try {
    const auto dokument = abwarten(PdfDocument::openData(Bytes(std::vector<uint8_t>(daten, daten + laenge))));
    for (size_t i = 0; i < std::min<size_t>(dokument->pages().size(), 3); ++i) {
      const PdfPagePtr& seite = dokument->pages()[i];
      abwarten(seite->loadLinks());
      abwarten(seite->loadStructuredText());
      abwarten(seite->render({.fullWidth = 100, .fullHeight = 100}));
    }
    abwarten(dokument->dispose());
  } catch (const PdfException&) {
  }
  return 0;
}
