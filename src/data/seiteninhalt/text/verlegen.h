// Moves what is drawn on a page, as it is.
#pragma once
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/matrix.h"

namespace ostrel {

// `index` is the object's among those of the page.
void verlegen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const PdfMatrix& weg);

}  // namespace ostrel
