// The dialog in which a drawing scale is chosen: presets by the kind of plan, or one's own.
#pragma once
#include <optional>
#include <string_view>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

struct MassstabVorlage {
  int nenner;              // 1 : nenner
  std::string_view titel;  // for `tr`
};

std::vector<MassstabVorlage> massstabVorlagenFiltern(std::string_view suche);
std::optional<double> eigenerMassstab(std::string_view suche);  // "1:333,5", "333"

// The chosen denominator.
Aufgabe<std::optional<double>> massstabVorlageWaehlen(double aktuell);

}  // namespace ostrel
