// Columns, cells and footnotes in a page's text: a name that is written in two lines of a cell is one, whatever stands
// between them in the file.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/seitentext.h"
#include "grund/lesetext.h"
#include "grund/muster.h"

namespace ostrel {

// The text with a tab where a column ends.
std::u16string mitSpalten(const PdfPageText& text);

// For spreadsheets: tabs only where the lines around have the same column, and in all of its lines.
std::u16string mitTabulatoren(const PdfPageText& text);

// What `finden` meets only when cells are read line by line, each hit with its parts from the top.
struct Zellentreffer {
  std::vector<TextStelle> teile{};
  std::u16string text{};
};
std::vector<Zellentreffer> inZellen(const PdfPageText& text, std::u16string_view spalten,
                                    const std::function<Stellenliste(std::u16string_view)>& finden);

// Where the page's text ends: footnotes below it are smaller.
size_t endeUeberFussnoten(const PdfPageText& text);

}  // namespace ostrel
