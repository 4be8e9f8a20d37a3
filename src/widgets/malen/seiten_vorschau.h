// A page as a small picture with its annotations and form values, for thumbnails. Pictures of pages that were shown
// before are there at once; those of tiles that are gone again are not drawn.
#pragma once
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

struct SeitenVorschauArt {
  PdfPagePtr seite;
  std::vector<AnmerkungPtr> anmerkungen{};
  SeitenEintragPtr eintrag{};  // its form fields are shown as they are filled in now
  int breite = 200;            // pixels; the height is `vorschauHoehe`
  bool dunkel = false;         // as in the night mode
};
Knoten SeitenVorschau(SeitenVorschauArt art);

// The page's proportions, within reason: very long pages are shown whole in a box that can still be looked over.
int vorschauHoehe(const PdfPage& seite, int breite);

}  // namespace ostrel
