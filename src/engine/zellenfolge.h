// Spreadsheets write the cells of several lines behind all others, into the gaps that their rows have there.
#pragma once
#include <optional>

#include "engine/seitentext.h"

namespace ostrel {

// Horizontal text with such cells in their rows; nothing when all are there.
std::optional<PdfPageRawText> zellenEinordnen(const PdfPageRawText& text);

}  // namespace ostrel
