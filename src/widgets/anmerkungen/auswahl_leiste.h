// The small bar over the selected annotations: colours, text, measuring, aligning, arranging, deleting.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AuswahlLeiste : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
};

}  // namespace ostrel
