// Whether a sheet says what its page says. This knows nothing of how the sheet was made, and shares no rule with the
// code that finds tables: it has the words of the page with their places, and what must hold in any table. It is silent
// where it cannot tell.
#pragma once
#include <map>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "data/export/zellwert.h"
#include "engine/seitentext.h"

namespace ostrel {

enum class Zweifel {
  fehlt,         // words of the page that the sheet lacks
  zuViel,        // words of the sheet that the page lacks
  reihe,         // cells of a row that stand in different lines there, or a number apart from what stands beside it
  spalte,        // numbers below one another that are in different columns
  ueberschrift,  // numbers that are not below their heading
  zelle,         // two numbers or headings in one cell
  folge,         // words that follow one another there, and not in the text
};

struct Abweichung {
  Zweifel art = Zweifel::fehlt;
  size_t reihe = 0;     // of the sheet, from 0
  std::string worte{};  // that tell it
  // Of a cell that has several: what belongs into which column of its row.
  std::map<size_t, std::string> verteilt{};
  size_t tabellenreihe = 0;  // of a table in a text
};
// `seite`: all that one sees there, with what was typed and filled in.
std::vector<Abweichung> gegenprobe(const PdfPageRawText& seite, const ZellenTabelle& tabelle);

// The same of a text: its paragraphs, or lines, and the tables among them. `reihe` counts these.
using Folgeteil = std::variant<std::string, ZellenTabelle>;
std::vector<Abweichung> gegenprobe(const PdfPageRawText& seite, const std::vector<Folgeteil>& text);

// Words in a text file, whatever their order, or the columns of its crosses.
bool fehltEtwas(const PdfPageRawText& seite, const std::string& text);

// Parts such cells, as far as these have only what is printed; whether there were any.
bool zellenVerteilen(ZellenTabelle& tabelle, size_t reihe, const Abweichung& hier);

// The plainest reading: each printed line is a row, and the white between its words parts the columns.
ZellenTabelle zeileFuerZeile(const PdfPageRawText& seite);
// Whether it has these cells in one piece, and their numbers alone.
bool hatGanzeZellen(const ZellenTabelle& tabelle, const ZellenTabelle& diese);

// Tells the user about these pages, by index; nothing when there are none.
std::string vergleichenHinweis(const std::set<int>& seiten);

// Whether the number that is calculated with is the one that people read in this text, with its sign. This shares no
// rule with the code that reads numbers.
bool gleicherWert(const std::string& gedruckt, const Zellwert& wert);

}  // namespace ostrel
