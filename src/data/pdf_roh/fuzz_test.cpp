// Inputs that once broke something, read again.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "data/pdf_roh/fuzz_proben.h"

namespace ostrel {

// Feeds each stored input to the probe that the start of its name selects; a pass means that the
// probes come back without a failure. Files with another prefix are merely counted, and an empty
// directory fails the test.
TEST(PdfRoh, FruehereFuzzFunde) {
  int anzahl = 0;
  for (const auto& e : std::filesystem::directory_iterator(OSTREL_QUELLEN "/tests/dateien/fuzz")) {
    std::ifstream datei(e.path(), std::ios::binary);
    const std::string inhalt(std::istreambuf_iterator<char>(datei), {});
    const std::string name = e.path().filename();
    if (name.starts_with("pdf_")) dateiProbe(inhalt);
    if (name.starts_with("syntax_")) parserProbe(inhalt);
    if (name.starts_with("cmap_")) cmapProbe(inhalt);
    ++anzahl;
  }
  EXPECT_GT(anzahl, 0);
}

}  // namespace ostrel
