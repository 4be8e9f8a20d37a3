// A new PDF whose pages are filled by one picture each.
#pragma once
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

struct BildSeite {
  double breite = 0, hoehe = 0;  // points
  int spalten = 0, zeilen = 0;   // pixels
  Bytes daten{};                 // a JPEG file, or RGB with 8 bits a channel
  bool jpeg = false;
};

Bytes bildSeitenPdf(const std::vector<BildSeite>& seiten);

}  // namespace ostrel
