// Draws annotations and fields into the pages, and tells which fonts a file does not bring along.
#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct FlachErgebnis {
  Bytes daten{};
  std::set<std::string> nichtEingebettet{};
};
// Without `seiten` all pages. A page that cannot be flattened is a failure.
Aufgabe<FlachErgebnis> flachUndPruefen(Bytes pdf, std::optional<std::set<int>> seiten);

// The same file with pictures of what its fields hold, where they have none or old ones: printers draw what is there.
// Pages that would harm this program stay as they are; `schaedlich` learns of them.
Aufgabe<Bytes> mitFeldbildern(Bytes pdf, std::function<void(int)> schaedlich);

// The same file with the data of all fonts that the system can lend; `nichtEingebettet` are those that are left.
Aufgabe<FlachErgebnis> schriftenMitgeben(Bytes pdf);

std::optional<Bytes> einbettbareSchrift();  // a font file of the system for texts of our own

}  // namespace ostrel
