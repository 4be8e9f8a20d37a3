// The style presets that come with the program, for each kind of annotation that has presets.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/werkzeug_format.h"

namespace ostrel {

bool hatFormate(AnmerkungsArt art);
std::vector<WerkzeugFormat> formatVorgaben(AnmerkungsArt art, double breite);  // their names are German keys for `tr`

}  // namespace ostrel
