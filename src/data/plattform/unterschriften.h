// The user's handwritten signatures, for every document.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/unterschrift.h"
#include "grund/aufgabe.h"

namespace ostrel {

// In the order in which they were made. What cannot be read is missing, and stays in the file.
struct UnterschriftenSpeicher {
  static Aufgabe<std::vector<Unterschrift>> laden();
  static Aufgabe<> hinzufuegen(Unterschrift u);
  static Aufgabe<> entfernen(Unterschrift u);
};

}  // namespace ostrel
