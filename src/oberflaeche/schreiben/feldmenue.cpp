/*
 * Builds the menu of a text field from what the field allows, adds the caller's own rows, shows it
 * at a place in the window and hands back the id of the chosen row.
 */
#include "oberflaeche/schreiben/feldmenue.h"

#include "l10n/sprache.h"
#include "oberflaeche/kontextmenue.h"

namespace ostrel {

Aufgabe<std::optional<std::string>> feldmenueZeigen(Punkt fenster, FeldMenue m) {
  std::vector<MenueZeile> zeilen;
  const auto dazu = [&](const char* id, std::string text, const char* kuerzel, bool aktiv) {
    zeilen.push_back({.id = id, .text = std::move(text), .symbol = id, .kuerzel = kuerzel, .aktiv = aktiv});
  };
  if (m.schreibbar) dazu("rueckgaengig", tr("Rückgängig"), "Strg+Z", true);
  // In a read-only field, cutting and pasting stay as inactive rows, while undoing and deleting
  // are left out altogether.
  dazu("ausschneiden", tr("Ausschneiden"), "Strg+X", m.auswahl && m.schreibbar);
  dazu("kopieren", tr("Kopieren"), "Strg+C", m.auswahl);
  dazu("einfuegen", tr("Einfügen"), "Strg+V", m.schreibbar);
  zeilen.push_back({.trenner = true});
  dazu("alles_auswaehlen", tr("Alles auswählen"), "Strg+A", true);
  if (m.schreibbar && m.auswahl) dazu("loeschen", tr("Löschen"), "Entf", true);
  for (MenueZeile& z : m.eigene) zeilen.push_back(std::move(z));
  co_return co_await kontextmenueWaehlen(fenster, std::move(zeilen));
}

}  // namespace ostrel
