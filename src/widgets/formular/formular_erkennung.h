// Paper forms become forms to fill in: on request, or by themselves when a document opens.
#pragma once
#include <map>
#include <optional>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FormularErkennung : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;
  void bereit() override;

 private:
  using Vorschlaege = std::map<int, std::vector<FormFeldPtr>>;  // by page, with names that are free in the document
  Aufgabe<Vorschlaege> suchen(std::optional<int> hoechstens = {});
  Aufgabe<> erkennen();
  Aufgabe<> vonSelbst();
};

}  // namespace ostrel
