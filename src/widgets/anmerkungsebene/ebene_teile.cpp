// The parts of the annotation layer, in the order in which they are asked.

#include "widgets/anmerkungsebene/feldbau.h"
#include "widgets/anmerkungsebene/felder.h"
#include "widgets/anmerkungsebene/klicks.h"
#include "widgets/anmerkungsebene/korrektur.h"
#include "widgets/anmerkungsebene/messwert.h"
#include "widgets/anmerkungsebene/notizfenster.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/anmerkungsebene/radierer.h"
#include "widgets/anmerkungsebene/schreiben.h"
#include "widgets/anmerkungsebene/seitentext_schreiben.h"

namespace ostrel {

std::vector<std::shared_ptr<EbenenTeil>> ebenenTeile(AnmerkungsEbene& e) {
  // Open editors end before anything else happens.
  return {std::make_shared<FelderTeil>(e),     std::make_shared<SchreibTeil>(e), std::make_shared<MesswertTeil>(e),
          std::make_shared<SeitentextTeil>(e), std::make_shared<PlatzTeil>(e),   std::make_shared<KorrekturTeil>(e),
          std::make_shared<KlickTeil>(e),      std::make_shared<RadierTeil>(e),  std::make_shared<FeldbauTeil>(e),
          std::make_shared<FensterTeil>(e)};
}

}  // namespace ostrel
