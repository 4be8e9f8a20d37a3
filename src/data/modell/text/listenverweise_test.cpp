/*
 * Checks which phrases count as references to entries of a list, and whether a list goes on in a
 * text that begins with other signs.
 */
#include "data/modell/text/listenverweise.h"

#include <gtest/gtest.h>

namespace ostrel {

TEST(Listenverweise, NenntEintraege) {
  const auto nennt = [](const char* text, std::set<std::string> zeichen) {
    return listentextLesen(text).nennt(zeichen);
  };
  const std::set<std::string> drei{"4.", "5.", "6."};
  for (const char* text : {"Es gilt Ziffer 5.", "gemäß Ziff.5 Satz 3", "nach den Ziffern 3 und 5 haftet",
                           "siehe Nr. 2 bis 6", "siehe 5.", "im Sinne von Punkt\n5 dieses Vertrags",
                           "Ziffer 5 gilt entsprechend.", "wie in\nPunkt 5 vereinbart", "under clause 5.2 above",
                           "see items 1, 2 and 4", "§ 7 (5)", "Bkz. 5. madde", "Madde 5 uyarınca", "(Nrn. 1, 5)"})
    EXPECT_NE(nennt(text, drei), "") << text;
  // Headings, plain amounts, dates and signs of lines are no references. "Ziffer 3.5" refers to
  // entry 3, which is not in the list.
  for (const char* text : {"TOP 5 Haushalt\nDer Rat berät.", "Punkt 5: Verschiedenes", "in 5 Tagen", "Normal 5",
                           "Nr. 50", "Ziffer 3.5", "unter 5 Jahren", "§ 5 BGB", "am 5. Mai", "5. Haftung"})
    EXPECT_EQ(nennt(text, drei), "") << text;
  EXPECT_EQ(nennt("nach lit. b und c", {"(c)"}), "lit. b und c");
  EXPECT_EQ(nennt("Punkt a) entfällt", {"a)"}), "Punkt a)");
  // A bare letter behind "items" is an article here.
  EXPECT_EQ(nennt("the items a customer buys", {"a)"}), "");
}

TEST(Listenverweise, ListenGehenAufDerNaechstenSeiteWeiter) {
  const Listentext seite = listentextLesen("Vertrag, Blatt 2\na) das Haus\n6. Haftung\n7. Kosten\n(1) Wir");
  EXPECT_TRUE(seite.beginntMit("6."));
  // It has the form of "6.", but is not the first with it.
  EXPECT_FALSE(seite.beginntMit("7."));
  // No line begins with a number and a lone closing bracket: "(1)" has another form.
  EXPECT_FALSE(seite.beginntMit("6)"));
  EXPECT_FALSE(seite.beginntMit("b)"));
}

}  // namespace ostrel
