#include "screens/editor_teile.h"

#include "widgets/ansicht_befehle.h"
#include "widgets/ebene.h"
#include "widgets/editor_suche.h"
#include "widgets/speicher_befehle.h"

namespace ostrel {

std::vector<std::shared_ptr<EditorTeil>> editorTeile(const EditorPtr& e) {
  return {std::make_shared<EditorSuche>(e), std::make_shared<AnmerkungsTeil>(e), std::make_shared<AnsichtBefehle>(e),
          std::make_shared<SpeicherBefehle>(e)};
}

}  // namespace ostrel
