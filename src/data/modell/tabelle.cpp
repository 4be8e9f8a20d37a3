/*
 * Splits plain text into table rows, skipping blank lines.
 */
#include "data/modell/tabelle.h"

#include <algorithm>

#include "grund/text.h"

namespace ostrel {

std::vector<std::vector<std::string>> zellenAusText(std::string_view text) {
  std::vector<std::vector<std::string>> zeilen;
  size_t breite = 0;
  for (const std::string& zeile : geteilt(ersetzt(text, "\r", ""), "\n")) {
    if (getrimmt(zeile).empty()) continue;
    // Each line chooses for itself: a tab anywhere makes its semicolons ordinary text.
    zeilen.push_back(geteilt(zeile, zeile.find('\t') == std::string::npos ? ";" : "\t"));
    breite = std::max(breite, zeilen.back().size());
  }
  // Short rows are filled up with empty cells.
  for (std::vector<std::string>& zeile : zeilen) zeile.resize(breite);
  return zeilen;
}

}  // namespace ostrel
