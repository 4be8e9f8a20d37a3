// Asks for a document's passwords and what may be done without the second one.
#pragma once
#include <optional>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

struct KennwortWahl {
  std::optional<SchutzAngaben> schutz;  // none: the protection goes
};
// Nothing when it was cancelled, or confirmed as it was.
Aufgabe<std::optional<KennwortWahl>> kennwortDialog(std::optional<SchutzAngaben> jetzt);

}  // namespace ostrel
