// The tool bar above the pages: tools in groups, commands on the selected annotation, and the style of what is drawn.
// It shows the annotation controller's state and keeps none of its own.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class WerkzeugleistenTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Knoten bauen(EditorPlatz platz) override;
};

}  // namespace ostrel
