// The fonts of the whole document: which there are, and others in their place.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SchriftenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> ersetzen();
};

}  // namespace ostrel
