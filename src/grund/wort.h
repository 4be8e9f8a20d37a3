// The word at a place in a text, as a double click selects it.
#pragma once
#include <optional>
#include <string_view>
#include <utility>

namespace ostrel {

// In bytes: the word around this one; without one, the word that ends there. A number is one word: "1.250,00", "16:08".
std::optional<std::pair<size_t, size_t>> wortGrenzen(std::string_view text, size_t byte);

}  // namespace ostrel
