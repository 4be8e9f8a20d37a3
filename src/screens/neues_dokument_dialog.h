// Asks for the number and size of the pages of a new document. Remembers the last choice and keeps named ones.
#pragma once
#include <optional>

#include "grund/aufgabe.h"

namespace ostrel {

struct NeuesDokument {
  int anzahl = 1;
  double breite = 0, hoehe = 0;  // points
};
Aufgabe<std::optional<NeuesDokument>> neuesDokumentDialog();

}  // namespace ostrel
