// The dialogs of the commands on all bookmarks.
#pragma once
#include <optional>
#include <string>

#include "data/modell/lesezeichen/lesezeichen_aufraeumen.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::optional<TitelAenderung>> titelAendernDialog();

struct JedeNteOptionen {
  int abstand = 1;
  bool ersetzen = false;  // the present bookmarks go
  std::string vorlage = "{seite}";
};
Aufgabe<std::optional<JedeNteOptionen>> lesezeichenJedeNteDialog();

}  // namespace ostrel
