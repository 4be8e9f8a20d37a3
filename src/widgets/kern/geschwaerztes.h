// Where a document still tells what was redacted on its pages.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

std::string vereinfacht(std::string_view text);  // to be compared: small letters, single blanks

// What lies below the areas that are marked for redaction, as long as it is there.
Aufgabe<std::vector<std::string>> vorgemerkteTexte(EditorPtr e);
// The places beside the pages' content that repeat one of these texts, as people call them.
Aufgabe<std::vector<std::string>> wiederholungen(EditorPtr e, std::vector<std::string> texte);

}  // namespace ostrel
