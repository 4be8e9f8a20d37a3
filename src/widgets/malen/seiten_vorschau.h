// A page as a small picture with its annotations and form values, for thumbnails. Pictures of pages that were shown
// before are there at once; those of tiles that are gone again are not drawn.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

// Comments of other programs that lie in front of own ones, by their places in the file, and a page with these alone.
struct VorschauDavor {
  std::vector<int> stellen{};
  std::function<Aufgabe<std::shared_ptr<PdfDocument>>()> lesen{};
};

struct SeitenVorschauArt {
  PdfPagePtr seite;
  std::vector<AnmerkungPtr> anmerkungen{};
  SeitenEintragPtr eintrag{};  // its form fields are shown as they are filled in now
  VorschauDavor davor{};
  int breite = 200;     // pixels; the height is `vorschauHoehe`
  bool dunkel = false;  // as in the night mode
};
Knoten SeitenVorschau(SeitenVorschauArt art);

// The page's proportions, within reason: very long pages are shown whole in a box that can still be looked over.
int vorschauHoehe(const PdfPage& seite, int breite);

}  // namespace ostrel
