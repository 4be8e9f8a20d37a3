/*
 * Feeds typed selections for a document of six pages to `druckSeitenLesen` and compares either the
 * pages in their order or the sentence that the user would see.
 */
#include "data/modell/seiten/druck_seiten.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "grund/fehler.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// Folds both outcomes into one string, so that one table can hold them: pages counted from 1, each
// followed by a space, or the message of the exception.
std::string gelesen(const std::string& text, int seiten) {
  try {
    std::string aus;
    for (const int i : druckSeitenLesen(text, seiten)) aus += std::to_string(i + 1) + " ";
    return aus;
  } catch (const FormatFehler& e) {
    return e.what();
  }
}

TEST(DruckSeiten, FolgeWieGetippt) {
  // The expected messages are German, so the language has to be set before the first reading.
  Sprache::einstellen("de");
  // The map sorts the cases by their text; none may rely on the one before.
  for (const auto& [text, seiten] :
       std::map<std::string, std::string>{{"3, 1-2", "3 1 2 "},
                                          {"1-3;2,,", "1 2 3 2 "},
                                          {" 2 - 4 ", "2 3 4 "},
                                          {"006", "6 "},
                                          {" , ; ", "Keine Seiten angegeben"},
                                          {"2 -", "Ungültige Angabe: 2 -"},
                                          {"a-b", "Ungültige Angabe: a-b"},
                                          {"1-2-3", "Ungültige Angabe: 1-2-3"},
                                          {"5-3", "Seiten gibt es nur von 1 bis 6"},
                                          {"0", "Seiten gibt es nur von 1 bis 6"},
                                          {"99999999999999999999", "Seiten gibt es nur von 1 bis 6"}})
    EXPECT_EQ(gelesen(text, 6), seiten) << text;
}

}  // namespace
