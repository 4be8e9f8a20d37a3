// What a mark says in place of its glyphs (/ActualText): "Łukasz" over an "L", a stroke and "ukasz".
#pragma once
#include <string_view>
#include <vector>

#include "engine/textlesung.h"

namespace ostrel {

// Each letter gets the place of its glyphs. `glyphen`: with what their fonts say, where that is known. Where nothing
// tells which glyph is meant, a letter has the boxes of all that it can be: whoever covers it has covered it wholly.
std::vector<Buchstabe> ersatztextVerteilen(std::u16string_view gesagt, std::vector<Buchstabe> glyphen);

}  // namespace ostrel
