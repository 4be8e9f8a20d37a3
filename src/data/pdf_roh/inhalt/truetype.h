// The glyphs of an embedded TrueType font in another order, and only some of them.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct Zeichentafel {  // one of the tables by which a font finds its glyphs
  uint32_t plattform = 1, kodierung = 0;
  std::map<uint32_t, int> glyphen{};  // by character or code
};
// None when the font has others, too, that are not understood here.
std::vector<Zeichentafel> truetypeTafeln(std::string_view datei);

struct Glyphname {
  uint32_t nummer = 0;    // of the names that all programs know
  std::string eigener{};  // behind them: the font's own
  auto operator<=>(const Glyphname&) const = default;
};
using Glyphnamen = std::map<int, Glyphname>;
// Some letters of known encodings are found only by them. Names with digits are left out: they may tell an order.
Glyphnamen truetypeNamen(std::string_view datei);

// A font with these glyphs, numbered from 1 on; behind them what they are composed of. `tafeln` and `namen` name them
// by their old numbers. Nothing when it is damaged.
std::optional<std::string> truetypeOrdnen(std::string_view datei, const std::vector<int>& glyphen,
                                          const std::vector<Zeichentafel>& tafeln, const Glyphnamen& namen = {});

}  // namespace ostrel
