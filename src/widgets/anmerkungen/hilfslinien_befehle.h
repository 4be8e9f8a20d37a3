// The guide lines of a page by their distances, and the page cut into several along them.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class HilfslinienBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Aufgabe<> dialog();
  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> teilen(int seite);
};

}  // namespace ostrel
