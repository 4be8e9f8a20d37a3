/*
 * Answers changed copies of a bookmark and leaves the original as it was; smoothing hands the
 * level access to the header's template.
 */
#include "data/modell/lesezeichen/lesezeichen.h"

#include "grund/text.h"

namespace ostrel {

Lesezeichen Lesezeichen::mitErsatz(SeitenZiel seite, double faktor, double dx, double dy) const {
  Lesezeichen neu = *this;
  neu.ersatzZiele.push_back({std::move(seite), faktor, dx, dy});
  return neu;
}

Lesezeichen Lesezeichen::mitZiel(SeitenZiel seite) const {
  Lesezeichen neu = *this;
  neu.ziel = std::move(seite);
  // It described a spot on the old page. The height in oben stays.
  neu.links.reset();
  neu.ersatzZiele.clear();
  return neu;
}

std::vector<Lesezeichen> tiefenGlaetten(std::vector<Lesezeichen> liste) {
  return tiefenGlaetten(
      std::move(liste), [](const Lesezeichen& l) { return l.tiefe; },
      [](Lesezeichen l, int tiefe) {
        l.tiefe = tiefe;
        return l;
      });
}

}  // namespace ostrel
