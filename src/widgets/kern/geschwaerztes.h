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
};
Aufgabe<Wiederholungen> wiederholungen(EditorPtr e, std::vector<std::string> texte);

}  // namespace ostrel
