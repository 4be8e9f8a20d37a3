// What was drawn on a picture, as the findings on a photo, stays on the same place of it when both are changed
// together.
#pragma once
#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

bool liegtAufBild(const Anmerkung& a, const Anmerkung& bild);  // false when that is no picture

// As the picture has grown or shrunk; lengths measured on it stay what they are.
AnmerkungPtr mitgewachsen(const Anmerkung& a, const Anmerkung& bild, const Anmerkung& neuesBild);

}  // namespace ostrel
