/*
 * Shows a toolbar in full or as one row that scrolls sideways, with a button to switch; whether it
 * is open is kept by the caller, who changes it in `umschalten`.
 */
#include "ui/einklappbare_leiste.h"

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {

Knoten EinklappbareLeiste(Knoten leiste, bool offen, Rueckruf<> umschalten) {
  // The scrolling row hides its scroll bar, which would take up height.
  Knoten inhalt = offen ? std::move(leiste).als("leiste_alle_zeilen")
                        : Rollen(std::move(leiste), {.waagrecht = true, .leiste = false}).als("leiste_eine_zeile");
  Knoten knopf = SymbolKnopf({.symbol = offen ? "klappe_hoch" : "klappe_runter",
                              .hinweis = offen ? tr("Werkzeuge einklappen") : tr("Alle Werkzeuge zeigen"),
                              .bei = std::move(umschalten),
                              .groesse = 16})
                     .als("leiste_aufklappen");
  if (offen) knopf = std::move(knopf).oben().rand(0, 6, 0, 0);  // beside the first row
  return Zeile({std::move(inhalt).dehnen(), std::move(knopf)}, 2).klasse("tief");
}

}  // namespace ostrel
