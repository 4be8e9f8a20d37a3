// Draws annotations and fields into the pages, and tells which fonts a file does not bring along.
#pragma once
#include <optional>
#include <set>
#include <string>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct FlachErgebnis {
  Bytes daten{};
  std::set<std::string> nichtEingebettet{};
};
// Links stay, and what the options leave as it is.
Aufgabe<FlachErgebnis> flachUndPruefen(Bytes pdf, FlachOptionen optionen = {});

// The same pages without the fields and texts that were painted into them; nothing where there are none.
Bytes ohneGemaltes(const Bytes& pdf);

// The file to be signed for the first time. Where a form asks programs to draw its fields anew, some draw no signature
// either: the pictures that are missing are appended, and the form asks no more.
Aufgabe<Bytes> feldbilderFestlegen(Bytes pdf);

// The same file with the data of all fonts that the system can lend; `nichtEingebettet` are those that are left.
Aufgabe<FlachErgebnis> schriftenMitgeben(Bytes pdf);

std::optional<Bytes> einbettbareSchrift();  // a font file of the system for texts of our own

}  // namespace ostrel
