/*
 * Builds the context menu of a text field from what the field allows, shows it and returns the id
 * of the chosen row, if there is one.
 */
#include "oberflaeche/feldmenue.h"

#include "l10n/sprache.h"

namespace ostrel {

Aufgabe<std::optional<std::string>> feldmenueZeigen(Punkt fenster, FeldMenue m) {
  std::vector<MenueZeile> zeilen;
  if (m.schreibbar) zeilen.push_back({.id = "rueckgaengig", .text = tr("Rückgängig"), .kuerzel = "Strg+Z"});
  // In a read-only field, cut and paste stay visible but inactive, while undo and delete are left
  // out.
  zeilen.push_back(
      {.id = "ausschneiden", .text = tr("Ausschneiden"), .kuerzel = "Strg+X", .aktiv = m.auswahl && m.schreibbar});
  zeilen.push_back({.id = "kopieren", .text = tr("Kopieren"), .kuerzel = "Strg+C", .aktiv = m.auswahl});
  zeilen.push_back({.id = "einfuegen", .text = tr("Einfügen"), .kuerzel = "Strg+V", .aktiv = m.schreibbar});
  zeilen.push_back({.trenner = true});
  zeilen.push_back({.id = "alles_auswaehlen", .text = tr("Alles auswählen"), .kuerzel = "Strg+A"});
  if (m.schreibbar && m.auswahl) zeilen.push_back({.id = "loeschen", .text = tr("Löschen")});
  for (MenueZeile& z : m.eigene) zeilen.push_back(std::move(z));
  co_return co_await menueZeigen(fenster, std::move(zeilen));
}

}  // namespace ostrel
