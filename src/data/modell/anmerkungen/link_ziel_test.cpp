/*
 * Checks how typed link targets are normalised or refused, and how typed text becomes the text of
 * links, attachments and notes. An empty optional stands for a refused entry.
 */
#include "data/modell/anmerkungen/link_ziel.h"

#include <gtest/gtest.h>

namespace ostrel {

TEST(LinkZiel, Normalised) {
  const std::pair<const char*, std::optional<std::string>> faelle[] = {
      {"  ", std::nullopt},
      {"007", "seite:7"},
      {"123456", "https://123456"},
      {" HTTP://a.de ", "HTTP://a.de"},
      {"ada@example.org", "mailto:ada@example.org"},
      {"ada@example", "https://ada@example"},
      {"a@b@c.de", "https://a@b@c.de"},
      {"example.org/x", "https://example.org/x"},
      {"beispiel.de:8080", "https://beispiel.de:8080"},
      {"localhost:80/x", "https://localhost:80/x"},
      {"javascript:alert(1)", std::nullopt},
      {"file:///etc/passwd", std::nullopt},
      {"seite:2", "seite:2"},
      {"https://example.org/ein/lan\r\nger/pfad", "https://example.org/ein/langer/pfad"},
  };
  for (const auto& [eingabe, ziel] : faelle) EXPECT_EQ(linkZielAus(eingabe), ziel) << eingabe;
}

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
  // A note keeps the break inside its text and loses the blank space at its end.
  EXPECT_EQ(textAusEingabe(*mit(AnmerkungsArt::notiz, "alt"), "2\nneu \n"), "2\nneu");
}

}  // namespace ostrel
