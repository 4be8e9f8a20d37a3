// The bytes of a file, counted by what they are for.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

// Bytes by category: always the same eight, in their order. Their names go through `tr` where they are shown.
using Platzbedarf = std::vector<std::pair<std::string, int64_t>>;
Platzbedarf platzbedarf(const Bytes& pdf);
Aufgabe<Platzbedarf> platzbedarfImHintergrund(Bytes pdf);

}  // namespace ostrel
