// The one grey formula, and recolouring by it.
#include <algorithm>
#include <cmath>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"

namespace ostrel {

int grauwert(int rot, int gruen, int blau) {
  // The weights add up to 1000, so a grey keeps its value; pure red gives 76.245, rounded to 76.
  return int(std::clamp(std::lround((299 * rot + 587 * gruen + 114 * blau) / 1000.0), 0L, 255L));
}

uint32_t Einfaerbung::farbeFuer(int rot, int gruen, int blau) const {
  const double hell = grauwert(rot, gruen, blau) / 255.0;
  uint32_t aus = 0;
  // Black becomes `text`, white becomes `hintergrund`, and what lies between is mixed channel by
  // channel.
  for (const int stelle : {16, 8, 0}) {
    const double dunkel = text >> stelle & 255, licht = hintergrund >> stelle & 255;
    aus = aus << 8 | uint32_t(std::clamp(std::lround(dunkel + (licht - dunkel) * hell), 0L, 255L));
  }
  return aus;
}

}  // namespace ostrel
