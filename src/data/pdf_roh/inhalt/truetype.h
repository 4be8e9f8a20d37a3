// The glyphs of an embedded TrueType font in another order, and only some of them.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

using Glyphenkarte = std::array<uint8_t, 256>;  // the glyph of each code; 0: none

// Nothing when the font says it in any other way than by one simple table.
std::optional<Glyphenkarte> truetypeKarte(std::string_view datei);

// A font with these glyphs, numbered from 1 on; behind them what they are composed of. Nothing when it is damaged.
std::optional<std::string> truetypeOrdnen(std::string_view datei, const std::vector<int>& glyphen,
                                          const std::optional<Glyphenkarte>& karte);

}  // namespace ostrel
