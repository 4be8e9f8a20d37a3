// The glyphs of an embedded CFF font in another order.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// For fonts whose glyphs go by their numbers: these become 1, 2, 3 …, all others empty. Nothing when that cannot be
// done, or the font is damaged.
std::optional<std::string> cffOrdnen(std::string_view datei, const std::vector<int>& glyphen);

// For fonts whose glyphs go by their names: they stand in the order of these, and mean what they did.
std::optional<std::string> cffNachNamen(std::string_view datei);

}  // namespace ostrel
