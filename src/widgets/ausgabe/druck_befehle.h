// Printing. There are only printers on the network: both commands lead there.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class DruckBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

  Aufgabe<> drucken();
};

}  // namespace ostrel
