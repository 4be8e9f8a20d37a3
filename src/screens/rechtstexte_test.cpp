/*
 * Checks that gaps in the maker's details remove paragraphs and sections, and that the four
 * built-in texts can be read.
 */
#include "screens/rechtstexte.h"

#include <gtest/gtest.h>

using namespace ostrel;

namespace {

TEST(Rechtstexte, LeaveOutWhatTheMakerHasNotFilledIn) {
  const auto a =
      rechtstextLesen("# Eins\n\n{firma}\n{ort}\n\n# Zwei\n\nTel. {tel}\n\n# Drei\n\n• fest\n\nvon {firma}\n",
                      "firma=Muster GmbH\nort=Weg 1\\nKöln\ntel=\n");
  // "Zwei" is gone: its only paragraph needs `tel`, which is empty.
  ASSERT_EQ(a.size(), 2u);
  EXPECT_EQ(a[0].absaetze.at(0), "Muster GmbH\nWeg 1\nKöln");
  EXPECT_EQ(a[1].titel + a[1].absaetze.at(0) + a[1].absaetze.at(1), "Drei• festvon Muster GmbH");
}

TEST(Rechtstexte, AreAllThereAndReadable) {
  // The name is printed on failure, because the loop covers several files.
  for (const char* name : {"impressum.de.txt", "impressum.en.txt", "datenschutz.de.txt", "datenschutz.en.txt"})
    EXPECT_FALSE(rechtstextLesen(rechtsDatei(name), rechtsDatei("hersteller.txt")).empty()) << name;
}

}  // namespace
