// Where the cells of a page's tables meet: the white between their columns runs down through the lines, however narrow
// it is. Copied text gets its tabs from here, Excel its cells.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

// How many columns end at each place of the text: at the blank between two cells, and before the first letter of a line
// that begins further to the right. Empty cells count, so that each one stands below its heading.
std::vector<uint8_t> spaltenenden(const PdfPageText& text);

// For spreadsheets, with a tab for each column. Of a single line only what stands there.
struct Textteil {
  size_t von = 0, bis = std::u16string::npos;
  std::vector<bool> ohne{};  // letters that nobody sees
};
std::u16string mitTabulatoren(const PdfPageText& text, const Textteil& teil = {});

}  // namespace ostrel
