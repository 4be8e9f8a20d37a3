// In which order a form's fields are calculated, and in which the Tab key goes through them.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::optional<std::vector<std::string>>> rechenfolgeDialog(std::vector<std::string> namen);
// "R", "C", "S", or empty for none.
Aufgabe<std::optional<std::string>> tabReihenfolgeDialog(std::string jetzt);

}  // namespace ostrel
