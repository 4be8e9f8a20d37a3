// Character maps (ToUnicode): which text each code of a font stands for, and the repair of maps that say two things.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "grund/bytes.h"

namespace ostrel {

class PdfRoh;

// Rewrites all maps of the file that define a code twice with different results.
void toUnicodeReparieren(PdfRoh& roh);
Bytes toUnicodeReparieren(const Bytes& bytes);  // the same bytes when nothing was to do, or when it fails

// The rewritten map; nothing when it needs no repair.
std::optional<std::string> cmapReparieren(std::string_view text);

}  // namespace ostrel
