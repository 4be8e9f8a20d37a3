// What other programs leave undone in a form is done when it is opened, and written with the next save.
#pragma once
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

class PdfDatei;

// Empty totals are worked out. Shares in menus get codes with which others multiply by 0.19, not by 19. What was signed
// stays as it is.
void formularErgaenzen(SeitenListe& seiten, const PdfDatei& datei, const std::vector<std::string>& rechenfolge);

}  // namespace ostrel
