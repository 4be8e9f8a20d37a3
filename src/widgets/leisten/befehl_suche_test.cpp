/*
 * Runs the command search over five made-up rows with a table of queries and compares the ids that
 * come back, in their order, as one string.
 */
#include "widgets/leisten/befehl_suche.h"

#include <gtest/gtest.h>

using namespace ostrel;

namespace {

TEST(BefehlSuche, FindsByWordsAndRanksTitlesFirst) {
  const std::vector<BefehlZeile> alle = {
      {"leer", "", "Leere Seite einfügen", "", "", "Seiten"},
      {"drehen", "", "Seiten drehen …", "Bereich, gerade/ungerade", "", "Seiten"},
      {"ansicht", "", "Ansicht nach rechts drehen", "", "", "Ansicht"},
      {"groesse", "", "Seitengröße ändern …", "", "", "Seiten"},
      {"resume", "", "Résumé", "", "", ""},
  };
  struct Fall {
    const char *suche, *ids;
  };
  // Blank queries return the whole list in its given order. "seiten" puts drehen and groesse,
  // whose titles start with it, before leer, which has it only as its group.
  const Fall faelle[] = {{"", "leer drehen ansicht groesse resume "},
                         {"  ", "leer drehen ansicht groesse resume "},
                         {"drehen", "drehen ansicht "},
                         {"seiten", "drehen groesse leer "},
                         {"GROESSE", "groesse "},
                         {"größe", "groesse "},
                         {"gerade/seiten", "drehen "},
                         {"resume", "resume "},
                         {"xyz", ""}};
  for (const Fall& f : faelle) {
    std::string ids;
    for (const BefehlZeile& b : befehleFiltern(alle, f.suche)) ids += b.id + " ";
    EXPECT_EQ(ids, f.ids) << f.suche;
  }
}

}  // namespace
