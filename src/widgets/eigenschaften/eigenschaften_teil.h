// The properties panel beside the pages: it shows what is selected, or the options of the tool, and changes it.
#pragma once
#include <functional>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class EigenschaftenTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Knoten bauen(EditorPlatz platz) override;
  Aufgabe<> eingabeUebernehmen() override;

  std::function<void()> uebernehmen;  // what is being typed in the panel; empty while there is none
};

}  // namespace ostrel
