// Where the pages lie: one below the other, or two side by side like an opened book. All lengths are points.
#pragma once
#include <vector>

#include "oberflaeche/griffe.h"

namespace ostrel {

enum class SeitenLayout { einzeln, doppelt, doppeltDeckblatt };

struct Seitengroesse {
  double breite = 0, hoehe = 0;
};
struct SeitenAnordnung {
  std::vector<Rechteck> seiten;  // y grows downwards
  double breite = 0, hoehe = 0;  // of the whole document, with its margins
};
SeitenAnordnung seitenAnordnen(const std::vector<Seitengroesse>& seiten, SeitenLayout layout);

}  // namespace ostrel
