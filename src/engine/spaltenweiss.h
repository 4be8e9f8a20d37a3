// Many tables, as those of web pages, have rules or bands between their rows alone. These tell the rows. Where each
// cell has a piece of its own, they tell the columns, too; else the white does that runs down through all rows.
#pragma once
#include <utility>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

constexpr double DICK = 3;  // points: a rule at most, and how far the frames of two cells stand apart

struct Strich {  // a rule across `ort`
  double ort = 0, von = 0, bis = 0;
  bool beruehrt(double x, double a, double b) const {
    return von - DICK < x && x < bis + DICK && a - DICK < ort && ort < b + DICK;
  }
};
using Striche = std::vector<Strich>;

struct Textlauf {  // words that follow one another in a line, as one reads the page
  PdfRechteck kasten{};
  double groesse = 0;
};

enum class Spaltenlinien { gezeichnet, stueckweise, keine };

struct Reihenlinien {
  Striche waagerecht{}, senkrecht{};  // the latter as they would be: a cell over several columns has none through it
  Spaltenlinien art = Spaltenlinien::keine;
};
// `stuecke`: of which the rules were put together.
std::vector<Reihenlinien> mitSpaltenweiss(const Striche& waagerecht, const Striche& stuecke,
                                          const std::vector<Textlauf>& texte);

}  // namespace ostrel
