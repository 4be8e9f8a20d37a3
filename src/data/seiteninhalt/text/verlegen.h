// Moves what is drawn on a page, as it is.
#pragma once
#include <functional>

#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/matrix.h"

namespace ostrel {

// `index` is the object's among those of the page.
void verlegen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const PdfMatrix& weg);
// A path of straight lines, each corner of which finds its own new place on the page.
void umformen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const std::function<PdfPunkt(PdfPunkt)>& neuerOrt);

}  // namespace ostrel
