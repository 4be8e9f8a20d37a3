/*
 * Runs `linkZielAus` over a table of typed targets and compares the normalised address, or no
 * value where the input is refused.
 */
#include "data/modell/lesezeichen/link_ziel.h"

#include <gtest/gtest.h>

namespace ostrel {

TEST(LinkZiel, Normalised) {
  // Several rows mark borders: six digits are no longer a page, an address without a dot after the
  // '@' is not mail, and a colon before a port does not make a scheme.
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
  };
  for (const auto& [eingabe, ziel] : faelle) EXPECT_EQ(linkZielAus(eingabe), ziel) << eingabe;
}

}  // namespace ostrel
