// Several annotations of a page brought into line, spread out or made as large as the first of them, on the page as it
// is shown.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

enum class Ausrichtung {
  links,
  mitteWaagrecht,
  rechts,
  oben,
  mitteSenkrecht,
  unten,
  waagrechtVerteilen,
  senkrechtVerteilen,
  gleicheBreite,
  gleicheHoehe,
  gleicheGroesse,
  waagrechtAbstand,
  senkrechtAbstand,
};
const std::array<MitgliedTexte, 13>& texte(Ausrichtung);
size_t mindestens(Ausrichtung wie);  // so many annotations are needed

// In the order they came. `abstand` (points) is for the last two; `drehung` the quarter turns of the shown page.
std::vector<AnmerkungPtr> ausrichten(const std::vector<AnmerkungPtr>& anmerkungen, Ausrichtung wie, double abstand = 0,
                                     int drehung = 0);

}  // namespace ostrel
