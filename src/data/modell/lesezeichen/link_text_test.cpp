// What people type where the text of an annotation can be changed.
#include <gtest/gtest.h>

#include "data/modell/lesezeichen/link_ziel.h"

namespace ostrel {

// Links are shown without their internal prefix and get it back when stored. An empty optional
// means that the input is refused, so the old text can stay.
TEST(LinkZiel, ChangingTheTextOfAnnotations) {
  const auto mit = [](AnmerkungsArt art, std::string text) {
    return neueAnmerkung({.art = art, .text = std::move(text)});
  };
  const AnmerkungPtr link = mit(AnmerkungsArt::link, "seite:3"), datei = mit(AnmerkungsArt::anhang, "Plan.pdf");
  EXPECT_EQ(textZumTippen(*link), "3");
  EXPECT_EQ(textAusEingabe(*link, "2"), "seite:2");
  EXPECT_EQ(textAusEingabe(*link, "www.beispiel.de"), "https://www.beispiel.de");
  EXPECT_FALSE(textAusEingabe(*link, "javascript:x"));
  EXPECT_FALSE(textAusEingabe(*datei, " ")) << "its name says what kind of file it is";
  EXPECT_EQ(textAusEingabe(*datei, " Grundriss.pdf\n"), "Grundriss.pdf");
  // A note keeps the line break inside it; only the white space at its end goes.
  EXPECT_EQ(textAusEingabe(*mit(AnmerkungsArt::notiz, "alt"), "2\nneu \n"), "2\nneu");
  EXPECT_EQ(linkZielAus("seite:2"), "seite:2");
  // An address copied across two lines is joined without a gap.
  EXPECT_EQ(linkZielAus("https://example.org/ein/lan\r\nger/pfad"), "https://example.org/ein/langer/pfad");
}

}  // namespace ostrel
