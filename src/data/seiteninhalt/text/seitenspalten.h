// Pages that are set in columns, such as programmes and newsletters: lists, tables and prices within a column form no
// rows with what stands beside them in the next one.
#pragma once
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

struct Satzzeile {
  PdfRechteck box{};
  double grundlinie = 0, groesse = 0;
  bool mitten = false;  // begins in the middle of a sentence
  bool worte = true;    // and not only digits
  int ort = 0;          // in the order of the file
};

// The column of each line, counted through over the page as they are read; -1: it stands in none. The lines come from
// top to bottom.
// Rules that reach from one column into another, as those of a table do, part what is above from what is below.
std::vector<int> seitenspalten(const std::vector<Satzzeile>& zeilen, const std::vector<PdfRechteck>& linien);

}  // namespace ostrel
