// The panel beside the pages: thumbnails, contents, comments and layers, each in a tab.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SeitenleistenTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Knoten bauen(EditorPlatz platz) override;
};

}  // namespace ostrel
