// The slim scroll bars over a viewer's edges. `Betrachter` shows them by itself (`BetrachterArt::balken`).
#pragma once
#include <functional>
#include <optional>
#include <string>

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
  double endeFrei = 16;                                           // the corner where the other bar lies
  std::function<std::optional<std::string>(int)> beschriftung{};  // of a page, where it has one
};
Knoten Laufbalken(LaufbalkenArt art);

}  // namespace ostrel
