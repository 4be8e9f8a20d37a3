// Terms that the user lists, found in a document and highlighted.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

// The terms of a list that the user typed: each once, however its case.
std::vector<std::string> begriffeAus(std::string_view text);

// New highlights, by position in `seiten`.
Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> begriffeHervorheben(std::vector<PdfPagePtr> seiten,
                                                                      std::vector<std::string> begriffe,
                                                                      std::string autor, uint32_t farbe,
                                                                      bool ganzesWort);

}  // namespace ostrel
