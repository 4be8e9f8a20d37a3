// The slim scroll bars over a viewer's edges. `Betrachter` shows them by itself (`BetrachterArt::balken`).
#pragma once
#include <optional>

#include "betrachter/steuerung.h"

namespace ostrel {

// Where the handle lies, in pixels along the bar.
struct LaufbalkenLage {
  double anfang = 0, laenge = 0;
  double weg = 0;  // how far it can move
};
std::optional<LaufbalkenLage> laufbalkenLage(std::optional<double> festeLaenge, double sichtbarAb, double bahn,
                                             double dokument, double sichtbar);

struct LaufbalkenArt {
  BetrachterSteuerung steuerung;
  bool waagrecht = false;
  double endeFrei = 16;  // the corner where the other bar lies
};
Knoten Laufbalken(LaufbalkenArt art);

}  // namespace ostrel
