// Which lines of a table's column are one cell. All cells of a table begin at the top of their rows, end at the bottom
// or stand in the middle: the values beside them tell where each row is.
#pragma once
#include <limits>
#include <vector>

namespace ostrel {

struct Spaltenzeile {
  double hoehe = 0;    // of its baseline
  double groesse = 0;  // of its highest letter
  double links = 0, rechts = 0;
};

// Lines of one cell.
bool untereinander(const Spaltenzeile& a, const Spaltenzeile& b);

struct Tabellenspalten {
  std::vector<double> reihen{};                      // the heights of its values
  double kopf = std::numeric_limits<double>::max();  // of the lowest heading above them
  std::vector<std::vector<Spaltenzeile>> spalten{};  // each from its highest line on
};

struct Spaltenzelle {
  size_t von = 0, bis = 0;  // lines of its column
  double reihe = 0;         // the height of the values beside it
  bool allein = false;      // it has none, as a heading among the rows
};

// For each column; nothing where all cells have one line, or where nobody can tell which lines are one.
std::vector<std::vector<Spaltenzelle>> zellenNachLage(Tabellenspalten tabelle);

}  // namespace ostrel
