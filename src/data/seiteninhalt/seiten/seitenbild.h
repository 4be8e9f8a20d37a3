// Pages as pictures of themselves.
#pragma once
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/geometrie.h"

namespace ostrel {

// The page's content becomes one JPEG picture, in which these areas (in the coordinates of the page) are black.
// Annotations stay. False when PDFium cannot draw the page: then it is as before.
bool alsBildSetzen(InhaltLauf& lauf, int index, double dpi, const std::vector<PdfRechteck>& schwarz = {});

}  // namespace ostrel
