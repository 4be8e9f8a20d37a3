// Tools for whole documents that need no editing: terms are found and highlighted, and a file's bytes counted by what
// they are for.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

// The terms of a list that the user typed: each once, however its case.
std::vector<std::string> begriffeAus(std::string_view text);

// New highlights, by position in `seiten`.
Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> begriffeHervorheben(std::vector<PdfPagePtr> seiten,
                                                                      std::vector<std::string> begriffe,
                                                                      std::string autor, uint32_t farbe,
                                                                      bool ganzesWort);

// Bytes by category: always the same eight, in their order. Their names go through `tr` where they are shown.
using Platzbedarf = std::vector<std::pair<std::string, int64_t>>;
Platzbedarf platzbedarf(const Bytes& pdf);
Aufgabe<Platzbedarf> platzbedarfImHintergrund(Bytes pdf);

}  // namespace ostrel
