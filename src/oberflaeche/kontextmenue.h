// The context menu of pages, annotations and tabs: rows with icons beside the pointer; submenus unfold in place.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "oberflaeche/knoten.h"

namespace ostrel {

struct MenueZeile;

struct KontextEintrag {  // without an `id`: a line between groups
  std::string id{};      // its row's key is "kontext_" and this
  std::string symbol{}, text{};
  std::string kuerzel{};            // "Strg+C"
  std::optional<uint32_t> farbe{};  // of the icon, ARGB
  Rueckruf<> aktion{};              // once the menu is gone
  std::optional<bool> haken{};
  bool aktiv = true;
  std::vector<KontextEintrag> unter{};
};

Aufgabe<> kontextmenueZeigen(Punkt fenster, std::vector<KontextEintrag> eintraege, std::string titel = {});
// The same for rows without actions: the answer is the id of the chosen one.
Aufgabe<std::optional<std::string>> kontextmenueWaehlen(Punkt fenster, std::vector<MenueZeile> zeilen);

std::string strg(std::string_view taste);                               // "Strg+W"
std::string mitKuerzel(std::string_view text, std::string_view taste);  // "Absatz … (Strg+H)"

}  // namespace ostrel
