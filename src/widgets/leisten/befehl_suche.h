// Finds a command by words of its title, its hint or its group, and runs it.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

struct BefehlZeile {  // a command as it is when the search opens; texts are translated
  std::string id, symbol, titel, hinweis{}, kuerzel{}, gruppe{};
};

// Those that hold every word of `suche`, the best first; all when there is none.
std::vector<BefehlZeile> befehleFiltern(const std::vector<BefehlZeile>& befehle, const std::string& suche);

Aufgabe<std::optional<std::string>> befehlSuchen(std::vector<BefehlZeile> befehle);  // the id

}  // namespace ostrel
