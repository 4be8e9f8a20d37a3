// What is looked at before a document is passed on: its password, how it differs from another one, and whether people
// who have it read to them can use it.
#pragma once
#include <vector>

#include "data/dokument/barrierefreiheit.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class PruefBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

  Aufgabe<> kennwort();
  Aufgabe<> vergleichen();
  Aufgabe<> barrierefreiheit();

 private:
  Aufgabe<std::vector<PruefBefund>> befunde();
  Aufgabe<> beheben(std::vector<PruefBefund> befunde);
};

}  // namespace ostrel
