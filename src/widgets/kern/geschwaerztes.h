// Where a document still tells what was redacted on its pages.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

// What lies below the areas that are marked for redaction, as long as it is there.
Aufgabe<std::vector<std::string>> vorgemerkteTexte(EditorPtr e);

// What beside the pages' content repeats one of these texts.
struct Wiederholungen {
  std::vector<std::string> orte{};  // as people call them
  bool kommentare = false, lesezeichen = false;
  int stellen = 0;                   // links and names that the clean-up can replace
  std::vector<std::string> texte{};  // that were looked for
};
// `getilgt`: links, descriptions and names do not tell them any more.
Aufgabe<Wiederholungen> wiederholungen(EditorPtr e, std::vector<std::string> texte, bool getilgt = false);

}  // namespace ostrel
