/*
 * Checks that a mark survives being written and read, that numbers beyond their limits are
 * refused, and that removal takes our marks alone. The cases are tables of input and expected
 * result.
 */
#include "data/pdf_roh/inhalt/aufbaumarken.h"

#include <gtest/gtest.h>

namespace ostrel {

// Whatever stands in a file: numbers out of reach are none.
TEST(Aufbaumarken, Lesung) {
  // Each field differs from its default, so one that gets lost shows up. 120.5 has a single
  // decimal, which tenths hold exactly.
  const Lesemarke ganz{.absatz = 7, .reihe = 3, .ausrichtung = 2, .breite = 120.5, .unter = 6};
  EXPECT_EQ(Lesemarke::aus(ganz.anfang()), ganz);
  struct Fall {
    const char* marke;
    std::optional<Lesemarke> gelesen;
  };
  // In the third case A9 already ends the reading, so the width behind it is never reached.
  // 2147483647 still fits an int but is above the limit of a million.
  for (const auto& [marke, gelesen] : {Fall{"OstrelText0", Lesemarke{}},
                                       {"/OstrelText5R2", Lesemarke{.absatz = 5, .reihe = 2}},
                                       {"/OstrelText5A9B99999999999999 BMC", Lesemarke{.absatz = 5}},
                                       {"/OstrelText2147483647 BMC", {}},
                                       {"/OstrelText-3 BMC", {}},
                                       {"/OstrelText BMC", {}},
                                       {"/Span BMC", {}}})
    EXPECT_EQ(Lesemarke::aus(marke), gelesen) << marke;
}

// Another program may have taken half of them, or written its own between them.
TEST(Aufbaumarken, GehenOhneAnderesMitzunehmen) {
  const std::string text = Lesemarke{.absatz = 1}.anfang(), platz = Platzmarke{.nummer = 1, .weg = 12}.anfang();
  struct Fall {
    std::string vorher;
    const char* danach;
  };
  for (const auto& [vorher, danach] :
       {Fall{text + " (a) Tj EMC", "(a) Tj"},
        {platz + " /P <</MCID 1>> BDC " + text + " (a) Tj EMC EMC EMC", "/P <</MCID 1>> BDC (a) Tj EMC"},
        {"EMC " + text + " (a) Tj", "EMC (a) Tj"},
        {"(" + text + ") Tj", "(/OstrelText1 BMC) Tj"},
        {"/P BMC (a) Tj EMC", "/P BMC (a) Tj EMC"}}) {
    std::string da = ersetzt(vorher, ohneAufbaumarken(vorher)), ohneLuecken;
    // Operators taken out leave their blanks behind. Runs of them shrink to one and those at both
    // ends go, so only the operators are compared.
    for (const char c : da)
      if (c != ' ' || (!ohneLuecken.empty() && ohneLuecken.back() != ' ')) ohneLuecken += c;
    while (ohneLuecken.ends_with(' ')) ohneLuecken.pop_back();
    EXPECT_EQ(ohneLuecken, danach);
  }
}

}  // namespace ostrel
