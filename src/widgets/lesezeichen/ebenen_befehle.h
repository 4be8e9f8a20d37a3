// Layers: new ones, and the selected annotations on another one.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class EbenenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> neu();
  Aufgabe<> zuweisen();
};

}  // namespace ostrel
