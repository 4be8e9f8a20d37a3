// The icons of notes and attachments as polygons in a unit square: x to the right, y DOWN from its top left corner.
#pragma once
#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

std::vector<Figur> symbolFormen(NotizSymbol symbol);
std::vector<Figur> anhangSymbolFormen(AnhangSymbol symbol);  // none for the paper clip, which its writer draws itself
Farbe symbolRand(Farbe farbe);                               // the darker line around an icon

}  // namespace ostrel
