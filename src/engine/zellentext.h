// Columns, cells and footnotes in a page's text: a name that is written in two lines of a cell is one, whatever stands
// between them in the file.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/seitentext.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/schreibweisen.h"

namespace ostrel {

// The text with a tab where a column ends. Words in equal distances may be cells, or those of a justified line.
enum class Gleichmaessige { zellen, woerter };
std::u16string mitSpalten(const PdfPageText& text, Gleichmaessige sind = Gleichmaessige::zellen);

// What `finden` meets only when cells are read line by line, or names under the labels of a form as one; each hit with
// its parts from the top.
struct Zellentreffer {
  std::vector<TextStelle> teile{};
  std::u16string text{};
};
// `alle`: also in cells whose lines follow one another, where the file tells them.
std::vector<Zellentreffer> inZellen(const PdfPageText& text, std::u16string_view spalten,
                                    const std::function<Stellenliste(std::u16string_view)>& finden, bool alle = false);

// The cells of tables, each with the one above it in its column (by its place here).
struct Zellenstelle {
  TextStelle stelle{};
  std::optional<size_t> darueber{};
};
std::vector<Zellenstelle> spaltenzellen(const PdfPageText& text, std::u16string_view spalten);

// A row that begins on one page and ends on the next: what `finden` meets in a cell that goes on there, with its parts
// on both.
struct Zellenwechsel {
  std::vector<TextStelle> erste{}, zweite{};
  std::u16string text{};
};
std::vector<Zellenwechsel> zellenUeberSeiten(const PdfPageText& erste, std::u16string_view ersteSpalten,
                                             const PdfPageText& zweite, std::u16string_view zweiteSpalten,
                                             const std::function<Stellenliste(std::u16string_view)>& finden);

// Whether the term stands there in another spelling, also in the lines of a cell.
bool andersGeschrieben(const PdfPageText& text, std::u16string_view spalten, const AndereSchreibweisen& begriff);

// Where the text of a page or of its column ends: footnotes below it are smaller.
size_t endeUeberFussnoten(const PdfPageText& text, size_t spaltenende = std::u16string::npos);

}  // namespace ostrel
