// Copies and turns of annotations: each answers a new annotation, or the same object when the change does not apply.
// Below them what concerns several: their order on the page, and their places on another one.
#pragma once
#include <vector>

#include "data/modell/anmerkung.h"

namespace ostrel {

bool lageAenderbar(const Anmerkung& a);  // its points may be turned and mirrored freely

// A copy to the right and below, without replies, state, lock and mark.
AnmerkungPtr dupliziert(const Anmerkung& a, double versatz = 10);
AnmerkungPtr gedreht(const Anmerkung& a, int viertel);  // clockwise about its centre
// The same by any angle: rectangles, ellipses and clouds become polygons when it is not a right one.
AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad);

enum class Stapel { nachVorn, vordergrund, nachHinten, hintergrund };
// A page's annotations, the topmost last, with the chosen ones one step or all the way up or down.
std::vector<AnmerkungPtr> umstapeln(std::vector<AnmerkungPtr> liste, const std::vector<AnmerkungPtr>& gewaehlt,
                                    Stapel wohin);

struct BlattGroesse {  // unrotated, points
  double breite = 0, hoehe = 0;
};
// Copies without replies for a page of another size: together they keep their distance to the nearer edges.
std::vector<AnmerkungPtr> sammelAnpassen(const std::vector<AnmerkungPtr>& vorlage, BlattGroesse ziel,
                                         BlattGroesse quelle);

}  // namespace ostrel
