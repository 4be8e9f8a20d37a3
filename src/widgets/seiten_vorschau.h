// A page as a small picture with its annotations, for thumbnails. Pictures of pages that were shown before are there at
// once; those of tiles that are gone again are not drawn.
#pragma once
#include <vector>

#include "data/modell/anmerkung.h"
#include "engine/seite.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

struct SeitenVorschauArt {
  PdfPagePtr seite;
  std::vector<AnmerkungPtr> anmerkungen{};
  int breite = 200;  // pixels; the height is `vorschauHoehe`
};
Knoten SeitenVorschau(SeitenVorschauArt art);

// The page's proportions, within reason: very long pages are shown whole in a box that can still be looked over.
int vorschauHoehe(const PdfPage& seite, int breite);

}  // namespace ostrel
