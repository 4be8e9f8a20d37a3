// A command as a record: menus, buttons and the command search show it, each in its own way. Parts of the editor list
// theirs once (`EditorTeil::befehle`); what changes is asked when it is shown.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "oberflaeche/knoten.h"

namespace ostrel {

struct MenueZeile;

struct Befehl {
  std::string id;
  std::string symbol;
  std::string_view titel;                  // German, as `trSpaeter("…")`
  Rueckruf<> aktion;                       // may be a coroutine
  std::string kuerzel{};                   // "Strg+Umschalt+S": only shown, the keys themselves belong to the workspace
  std::function<std::string()> hinweis{};  // a second line, translated
  std::function<bool()> aktiv{};           // none: always
  std::function<bool()> sichtbar{};        // none: always
  std::function<bool()> haken{};           // switched on; none: nothing to switch
  // Inserts something at a place on a page (index, points): the context menu of the pages offers it, too.
  std::function<Aufgabe<>(int seite, double x, double y)> hier{};
  bool nurLesen = false;          // only in the reading view, not among the sorted pages
  bool auchBeschaeftigt = false;  // also while the editor works on the document
  bool tippenBleibt = false;      // takes what is being typed, but leaves the field open
};

}  // namespace ostrel
