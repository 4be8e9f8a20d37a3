// Copied and cut annotations: one store for all open documents, apart from the system's clipboard.
#pragma once
#include <memory>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

class PdfBearbeitung;

struct AnmerkungsAblage {
  using Dokument = std::shared_ptr<PdfBearbeitung>;

  static bool leer();
  static void setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                     bool ausgeschnitten);
  // New copies for this page. Back on their own page, each paste lies a little further right and down; only the first
  // one after a cut takes the old place.
  static std::vector<AnmerkungPtr> holen(const Dokument& ziel, int seite);
};

}  // namespace ostrel
