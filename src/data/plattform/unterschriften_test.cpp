/*
 * Takes the signature store through its real JSON file in the data folder: adding, loading and
 * removing, then a list with an unreadable entry, and last a file that is no JSON at all. The
 * steps build on each other, and the first expects that no signatures are stored yet.
 */
#include "data/plattform/unterschriften.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "grund/datei.h"

using namespace ostrel;

TEST(UnterschriftenSpeicher, ChangesOneEntryInTheFileAsItIs) {
  const std::filesystem::path ordner = datenOrdner(), datei = ordner / "unterschriften.json";
  const auto beschaedigte = [&] {
    int n = 0;
    for (const auto& d : std::filesystem::directory_iterator(ordner))
      n += d.path().filename().string().starts_with("unterschriften.json.beschaedigt");
    return n;
  };
  using Speicher = UnterschriftenSpeicher;
  EXPECT_TRUE(abwarten(Speicher::laden()).empty());
  const auto gezeichnet = Unterschrift::ausStrichen({{{10, 50}, {33.3333, 51}, {110, 50}}});
  const Unterschrift bild{.verhaeltnis = 2, .png = Bytes(std::string("png"))};
  abwarten(Speicher::hinzufuegen(*gezeichnet));
  abwarten(Speicher::hinzufuegen(bild));
  const auto da = abwarten(Speicher::laden());
  ASSERT_EQ(da.size(), 2u);
  EXPECT_EQ(da[1], bild);
  // Removal compares the JSON form, so the loaded signature is passed.
  abwarten(Speicher::entfernen(da[0]));  // with its coordinates rounded, as it was stored
  EXPECT_EQ(abwarten(Speicher::laden()), std::vector{bild});

  // An entry that cannot be read is left alone; a damaged file is kept.
  std::ofstream(datei) << R"([{"verhaeltnis": 1}, {"verhaeltnis": 2, "striche": []}])";
  EXPECT_EQ(abwarten(Speicher::laden()).size(), 1u);
  abwarten(Speicher::hinzufuegen(bild));
  // The raw file is read because laden would leave out the very entry that must have survived.
  std::stringstream inhalt;
  inhalt << std::ifstream(datei).rdbuf();
  EXPECT_TRUE(inhalt.str().starts_with(R"([{"verhaeltnis":1},)"));
  std::ofstream(datei) << "{";
  abwarten(Speicher::hinzufuegen(bild));
  // Only the new signature is there: the list began afresh, and the broken file was set aside
  // under another name.
  EXPECT_EQ(abwarten(Speicher::laden()).size(), 1u);
  EXPECT_EQ(beschaedigte(), 1);
  std::filesystem::remove(datei);
}
