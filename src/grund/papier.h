// Paper: its usual sizes, and lengths on it in millimetres and in points.
#pragma once
#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace ostrel {

// Both rest on 72 points and 25.4 mm to the inch and are each other's reciprocal, so a length goes
// over and back by multiplying alone.
constexpr double PUNKTE_JE_MM = 72 / 25.4, MM_JE_PUNKT = 25.4 / 72;

struct Papierformat {
  // Views, not copies: the table's names are literals and last as long as the program, but text
  // given to another format must be kept alive.
  std::string_view name, gruppe;
  double breite = 0, hoehe = 0;  // mm, upright

  // Width and height in points, to a hundredth as most files have them: 595.28 by 841.89 for A4.
  constexpr std::pair<double, double> punkte() const {
    // Adding 0.5 before the cast rounds to the nearest, for positive lengths only, as the cast
    // cuts toward zero: 210 mm gives 59527.56, then 59528 and so 595.28.
    const auto gerundet = [](double mm) { return double(int(mm * PUNKTE_JE_MM * 100 + 0.5)) / 100; };
    return {gerundet(breite), gerundet(hoehe)};
  }
};

// Each row has its shorter side first. The ANSI sizes are inches times 25.4: Letter, 8.5 by 11, is
// 215.9 by 279.4.
constexpr Papierformat PAPIERFORMATE[] = {{"A0", "ISO", 841, 1189},
                                          {"A1", "ISO", 594, 841},
                                          {"A2", "ISO", 420, 594},
                                          {"A3", "ISO", 297, 420},
                                          {"A4", "ISO", 210, 297},
                                          {"A5", "ISO", 148, 210},
                                          {"A6", "ISO", 105, 148},
                                          {"B0", "ISO", 1000, 1414},
                                          {"B1", "ISO", 707, 1000},
                                          {"B2", "ISO", 500, 707},
                                          {"B3", "ISO", 353, 500},
                                          {"B4", "ISO", 250, 353},
                                          {"B5", "ISO", 176, 250},
                                          {"Letter", "ANSI", 215.9, 279.4},
                                          {"Legal", "ANSI", 215.9, 355.6},
                                          {"Tabloid", "ANSI", 279.4, 431.8},
                                          {"ANSI C", "ANSI", 431.8, 558.8},
                                          {"ANSI D", "ANSI", 558.8, 863.6},
                                          {"ANSI E", "ANSI", 863.6, 1117.6},
                                          {"Executive", "ANSI", 184.15, 266.7},
                                          {"Statement", "ANSI", 139.7, 215.9}};

// Null when there is no such size.
constexpr const Papierformat* papierformat(std::string_view name) {
  // Compares exactly, so "a4" yields null; a hit points into the table itself and is not to be
  // freed.
  const auto p = std::ranges::find(PAPIERFORMATE, name, &Papierformat::name);
  return p == std::end(PAPIERFORMATE) ? nullptr : p;
}
// Worked out while compiling: without an "A4" row a null pointer would be dereferenced here, and
// the build would stop.
constexpr Papierformat A4 = *papierformat("A4");

}  // namespace ostrel
