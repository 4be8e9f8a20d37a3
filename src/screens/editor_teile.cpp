#include "screens/editor_teile.h"

#include "widgets/anmerkung_befehle.h"
#include "widgets/ansicht_befehle.h"
#include "widgets/ebene.h"
#include "widgets/editor_suche.h"
#include "widgets/formular_befehle.h"
#include "widgets/kommentar_befehle.h"
#include "widgets/lesezeichen_befehle.h"
#include "widgets/lineal_griffe.h"
#include "widgets/massstab_befehle.h"
#include "widgets/seitenleiste.h"
#include "widgets/speicher_befehle.h"
#include "widgets/verweis_befehle.h"
#include "widgets/werkzeugleiste.h"

namespace ostrel {

std::vector<std::shared_ptr<EditorTeil>> editorTeile(const EditorPtr& e) {
  return {std::make_shared<EditorSuche>(e),         std::make_shared<AnmerkungsTeil>(e),
          std::make_shared<AnmerkungsBefehle>(e),   std::make_shared<MassstabBefehle>(e),
          std::make_shared<AnsichtBefehle>(e),      std::make_shared<SpeicherBefehle>(e),
          std::make_shared<WerkzeugleistenTeil>(e), std::make_shared<LinealTeil>(e),
          std::make_shared<KommentarBefehle>(e),    std::make_shared<LesezeichenBefehle>(e),
          std::make_shared<SeitenleistenTeil>(e),   std::make_shared<VerweisBefehle>(e),
          std::make_shared<FormularBefehle>(e)};
}

}  // namespace ostrel
