// The commands that change only how the document is seen: zoom, places, and the switches of the reading view.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AnsichtBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;
};

}  // namespace ostrel
