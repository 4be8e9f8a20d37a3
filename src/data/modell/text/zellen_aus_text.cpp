/*
 * Turns pasted text into rows of cells. Each row is read with tabs as separators and, if that
 * gives a single cell, read again with semicolons. Quoted cells may run over line breaks, so the
 * next row begins where the reading of the last one stopped.
 */
#include "data/modell/text/zellen_aus_text.h"

#include <algorithm>
#include <optional>

#include "grund/text.h"

namespace ostrel {

namespace {

struct Satz {
  std::vector<std::string> zellen;
  size_t ende = 0;  // where the next one begins
};

// Spreadsheets put quotes around cells with line breaks, separators or quotes. Anything else with a quote is as typed.
std::optional<std::string> inAnfuehrung(std::string_view text, size_t& i, char trenner) {
  if (i >= text.size() || text[i] != '"') return std::nullopt;
  std::string aus;
  for (size_t j = i + 1; j < text.size(); ++j) {
    if (text[j] != '"') {
      aus += text[j];
    } else if (j + 1 < text.size() && text[j + 1] == '"') {
      aus += text[++j];
    } else {
      if (j + 1 < text.size() && text[j + 1] != trenner && text[j + 1] != '\n') return std::nullopt;
      // Moves on only when the cell is taken; otherwise the caller reads the same place again as
      // typed.
      i = j + 1;
      return aus;
    }
  }
  return std::nullopt;
}

Satz satz(std::string_view text, size_t i, char trenner) {
  Satz s;
  for (;; ++i) {
    if (auto zelle = inAnfuehrung(text, i, trenner)) {
      s.zellen.push_back(std::move(*zelle));
    } else {
      const size_t ende = std::min(text.find_first_of(std::string{trenner, '\n'}, i), text.size());
      s.zellen.emplace_back(text.substr(i, ende - i));
      i = ende;
    }
    // A separator at the end goes round once more and gives an empty cell: "c;;e;" has four.
    if (i >= text.size() || text[i] == '\n') break;
  }
  s.ende = i + 1;
  return s;
}

}  // namespace

std::vector<std::vector<std::string>> zellenAusText(std::string_view roh) {
  const std::string text = ersetzt(roh, "\r", "");
  std::vector<std::vector<std::string>> zeilen;
  size_t breite = 0;
  for (size_t i = 0; i < text.size();) {
    Satz s = satz(text, i, '\t');
    // The end of the row can move, too: a quoted cell with a line break before ";" is recognised
    // only now.
    if (s.zellen.size() == 1) s = satz(text, i, ';');
    const std::string_view zeile = std::string_view(text).substr(i, s.ende - i);
    i = s.ende;
    if (getrimmt(zeile).empty()) continue;
    breite = std::max(breite, s.zellen.size());
    zeilen.push_back(std::move(s.zellen));
  }
  for (std::vector<std::string>& zeile : zeilen) zeile.resize(breite);
  return zeilen;
}

}  // namespace ostrel
