// Copies and turns of annotations: each answers a new annotation, or the same object when the change does not apply.
#pragma once
#include "data/modell/anmerkung.h"

namespace ostrel {

bool lageAenderbar(const Anmerkung& a);  // its points may be turned and mirrored freely

// A copy to the right and below, without replies, state, lock and mark.
AnmerkungPtr dupliziert(const Anmerkung& a, double versatz = 10);
AnmerkungPtr gedreht(const Anmerkung& a, int viertel);  // clockwise about its centre
// The same by any angle: rectangles, ellipses and clouds become polygons when it is not a right one.
AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad);

}  // namespace ostrel
