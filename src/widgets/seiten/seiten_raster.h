// The page sorter: all pages as tiles to mark and to drag to other places, with the page commands below.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SeitenRasterTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Knoten bauen(EditorPlatz platz) override;
};

}  // namespace ostrel
