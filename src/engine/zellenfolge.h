// Spreadsheets write the cells of several lines behind all others, into the gaps that their rows have there.
#pragma once
#include <optional>
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

// Horizontal text with such cells in their rows; nothing when all are there.
std::optional<PdfPageRawText> zellenEinordnen(const PdfPageRawText& text);

// The rows of tables that the file has column by column, cell by cell, or with their values behind all texts, each line
// as one sees it, or `zellenweise` with whole cells side by side. Nothing where there are none.
std::optional<PdfPageRawText> reihenOrdnen(const PdfPageRawText& text, bool zellenweise = false);

struct SpaeteZelle {  // a line of such a cell, and the one that its row begins with
  size_t von = 0, bis = 0;
  size_t reiheVon = 0, reiheBis = 0;
};
std::vector<SpaeteZelle> spaeteZellen(const PdfPageRawText& text);

}  // namespace ostrel
