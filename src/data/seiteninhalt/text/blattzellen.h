// The cells of spreadsheets, which stand at the foot of their rows or in the middle, with hardly more white between the
// rows than between the lines of a cell. But all of it is so even that the places tell what belongs together.
#pragma once
#include <vector>

#include "data/seiteninhalt/text/seitenspalten.h"

namespace ostrel {

struct Blattzelle {  // of a line, counted from 1; 0: it is in no such table
  int zelle = 0, reihe = 0, spalte = 0;
};

// The lines come from top to bottom. Where anything does not fit, there is no such table.
std::vector<Blattzelle> blattzellen(const std::vector<Satzzeile>& zeilen);

}  // namespace ostrel
