// The parts of the annotation layer, in the order in which they are asked.
#include "widgets/ebene_feldbau.h"
#include "widgets/ebene_felder.h"
#include "widgets/ebene_fenster.h"
#include "widgets/ebene_klicks.h"
#include "widgets/ebene_korrektur.h"
#include "widgets/ebene_messwert.h"
#include "widgets/ebene_platz.h"
#include "widgets/ebene_radierer.h"
#include "widgets/ebene_schreiben.h"

namespace ostrel {

std::vector<std::shared_ptr<EbenenTeil>> ebenenTeile(AnmerkungsEbene& e) {
  // Open editors end before anything else happens.
  return {std::make_shared<FelderTeil>(e),   std::make_shared<SchreibTeil>(e),   std::make_shared<MesswertTeil>(e),
          std::make_shared<PlatzTeil>(e),    std::make_shared<KorrekturTeil>(e), std::make_shared<KlickTeil>(e),
          std::make_shared<RadierTeil>(e),   std::make_shared<FeldbauTeil>(e),   std::make_shared<FensterTeil>(e)};
}

}  // namespace ostrel
