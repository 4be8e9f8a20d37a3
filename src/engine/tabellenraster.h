// Where the cells of a page's tables meet: the white between their columns runs down through the lines, however narrow
// it is. Copied text gets its tabs from here, Excel its cells.
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/seitentext.h"
#include "engine/zellenfolge.h"

namespace ostrel {

struct Tabellenzelle {
  size_t ort = 0;      // its first letter in the line, or the blank before it
  size_t spalten = 0;  // that end there; empty ones count, so that each cell stands below its heading
  // Where the cells below this heading reach along the line, as one reads it: it may stand beside them.
  std::optional<std::pair<double, double>> darunter{};
  // Where cells are centred or too narrow for their values, a row has several lines: these have the same number here;
  // 0: it has one.
  size_t reihe = 0;
  size_t tabelle = 0;
  size_t spalte = 0;
  double hoehe = 0;  // of the baseline
};
std::vector<Tabellenzelle> tabellenzellen(const PdfPageText& text);

struct GanzeZelle {
  size_t spalte = 0;
  std::u16string text{};                            // in one line
  std::vector<std::pair<size_t, size_t>> zeilen{};  // from where to where these stand in the page's text
};
struct GanzeReihe {  // that has several lines
  size_t von = 0, bis = 0;
  std::vector<GanzeZelle> zellen{};
};
// Where it is known which text belongs to which cell.
std::vector<GanzeReihe> ganzeReihen(const std::u16string& text, const std::vector<Tabellenzelle>& zellen);

// The text with what stands side by side in tables in one row, wherever the file has it; nothing when all is there.
std::optional<PdfPageRawText> tabellenOrdnen(const PdfPageRawText& text);

// How wide all gaps between words are, in font sizes, where programs leave them in place of blanks; 0: they differ.
double wortluecke(const PdfPageText& text);

std::vector<SpaeteZelle> spaeteZellen(const PdfPageText& text);
// Who drags over the rows of a table means all their cells, also those that the file has behind them; of a single row
// those between its first and its last word. Only these.
std::vector<SpaeteZelle> mitgewaehlt(const PdfPageText& text, const std::vector<SpaeteZelle>& spaete, size_t von,
                                     size_t bis);

// For spreadsheets, with a tab for each column. Of a single line only what stands there.
struct Textteil {
  size_t von = 0, bis = std::u16string::npos;
  std::vector<bool> ohne{};  // letters that nobody sees
};
std::u16string mitTabulatoren(const PdfPageText& text, const Textteil& teil = {});

}  // namespace ostrel
