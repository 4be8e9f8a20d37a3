// Columns of numbers that touch: "326" and "329" look like 326329, and only the rows above and below tell them apart.
#pragma once
#include <set>
#include <span>
#include <vector>

#include "engine/textlesung.h"

namespace ostrel {

// The letters with which the number of a next column begins. `zeilen`: the letters of each printed line, in any order.
std::set<size_t> beruehrendeSpalten(std::span<const Buchstabe> buchstaben,
                                    const std::vector<std::vector<size_t>>& zeilen);

}  // namespace ostrel
