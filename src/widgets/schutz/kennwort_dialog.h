// Asks for a document's passwords and what may be done without the second one.
#pragma once
#include <optional>
#include <string>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

struct KennwortWahl {
  std::optional<SchutzAngaben> schutz;  // none: the protection goes
};
// Nothing when it was cancelled, or confirmed as it was.
Aufgabe<std::optional<KennwortWahl>> kennwortDialog(std::optional<SchutzAngaben> jetzt);

// For a file that forbids things: who knows this password may lift the limits. From the second attempt on it says that
// the last one was wrong.
Aufgabe<std::optional<std::string>> berechtigungsKennwortErfragen(std::string name, int versuch);

}  // namespace ostrel
