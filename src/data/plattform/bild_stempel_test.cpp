/*
 * Runs the stamp store against a temporary data folder and checks taken names, renaming, removal
 * and a damaged file.
 */
#include "data/plattform/bild_stempel.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

using namespace ostrel;

namespace {

std::string namen() {
  std::string aus;
  for (const BildStempel& s : abwarten(BildStempelSpeicher::laden()))
    aus += s.name + "=" + std::string(s.png.text()) + " ";
  return aus;
}

}  // namespace

TEST(BildStempelSpeicher, KeepsWhatOthersAddedAndSetsDamageAside) {
  const auto ordner = std::filesystem::temp_directory_path() / ("stempel_" + std::to_string(getpid()));
  // Has to come before the first access, since the store finds its folder through this variable.
  setenv("XDG_DATA_HOME", ordner.c_str(), 1);
  abwarten(BildStempelSpeicher::hinzufuegen({"Logo", Bytes(std::string("1"))}));
  EXPECT_EQ(abwarten(BildStempelSpeicher::neu({"Logo", Bytes(std::string("2"))})), "Logo (2)");
  abwarten(BildStempelSpeicher::hinzufuegen({"Logo", Bytes(std::string("3"))}));
  // Replacing erases the old "Logo" and appends the new one, hence the order.
  EXPECT_EQ(namen(), "Logo (2)=2 Logo=3 ");
  EXPECT_FALSE(abwarten(BildStempelSpeicher::umbenennen("Logo", "Logo (2)")));
  EXPECT_TRUE(abwarten(BildStempelSpeicher::umbenennen("Logo", "Siegel")));
  // "Logo" is called "Siegel" by now, so even renaming it to itself finds no stamp.
  EXPECT_FALSE(abwarten(BildStempelSpeicher::umbenennen("Logo", "Logo")));
  abwarten(BildStempelSpeicher::entfernen("Logo (2)"));
  EXPECT_EQ(namen(), "Siegel=3 ");
  const auto datei = ordner / "ostrel" / "bildstempel.json";
  // The array is never closed: the whole text fails to parse, and the readable entry B is not
  // listed either.
  std::ofstream(datei) << "[{\"name\": \"A\", \"png\": \"?\"}, {\"name\": \"B\", \"png\": \"Mg==\"}, 7";
  EXPECT_EQ(namen(), "");
  abwarten(BildStempelSpeicher::hinzufuegen({"neu", Bytes(std::string("4"))}));
  int dateien = 0;
  for (const auto& d : std::filesystem::directory_iterator(datei.parent_path()))
    dateien += d.path().filename().string().starts_with("bildstempel.json.beschaedigt");
  EXPECT_EQ(dateien, 1);
  std::filesystem::remove_all(ordner);
}
