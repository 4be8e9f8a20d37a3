// The letters of an embedded Type 1 font in alphabetical order, and only some of them.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

using Buchstabennamen = std::map<unsigned, std::string>;  // by code, without a slash

struct Type1Datei {
  std::string daten{};
  size_t klar = 0, geheim = 0;  // how long its first two parts are; the third is what follows
};

Buchstabennamen type1Namen(const Type1Datei& datei);  // as the font itself says
// The same font for these codes alone. Nothing when it is damaged.
std::optional<Type1Datei> type1Ordnen(const Type1Datei& datei, const Buchstabennamen& codes);

}  // namespace ostrel
