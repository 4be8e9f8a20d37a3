// The document page by page on the whole screen, with its page transition. Works on a copy, with all pending changes.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class PraesentationsTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> zeigen();
};

}  // namespace ostrel
