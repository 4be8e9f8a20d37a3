// The main menu at the end of the title bar: every command for the whole document, in groups. It shows what the rooms
// have registered under these ids, so an entry appears as soon as somebody can do it. The command search offers the
// same.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

struct MenueGruppe {
  std::string_view id, symbol, titel;     // German
  std::vector<std::string_view> befehle;  // ids; empty: a line
};
const std::vector<MenueGruppe>& hauptmenueGruppen();

class HauptmenueTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;
  Knoten bauen(EditorPlatz platz) override;

 private:
  Aufgabe<> zeigen();
  Aufgabe<> suchen();
  Anker _knopf;
};

}  // namespace ostrel
