/*
 * Shows the findings of an accessibility check in a dialog and returns whether the user asked to
 * have them repaired. The findings go in as the question of a `Fragebogen`, and the buttons answer
 * it with true or false; nothing is repaired here, so acting on true is up to the caller.
 */
#include "widgets/schutz/barriere_dialog.h"

#include <algorithm>

#include "ui/fragebogen.h"

namespace ostrel {
namespace {

class BarriereBericht : public Fragebogen<std::vector<PruefBefund>, bool> {
  static const char* symbol(PruefStand stand) {
    // Errors and warnings are singled out, and any other state shows as success. `klasse` below
    // divides them the same way, so a new state needs a branch in both.
    return stand == PruefStand::fehler ? "fehler" : stand == PruefStand::warnung ? "info" : "erfolg";
  }
  static const char* klasse(PruefStand stand) {
    return stand == PruefStand::fehler ? "fehler" : stand == PruefStand::warnung ? "warnung" : "erfolg";
  }

  Knoten bauen() override {
    // Counts by the member `stand` of each finding; an empty list gives 0.
    const auto anzahl = [&](PruefStand s) { return std::ranges::count(frage(), s, &PruefBefund::stand); };
    const auto fehler = anzahl(PruefStand::fehler), hinweise = anzahl(PruefStand::warnung);
    Kinder knoepfe(Knopf({.text = tr("Schließen"), .bei = [this] { antworten(false); }}).als("schliessen"));
    // One repairable finding is enough for the second button, whatever its state; without any,
    // closing is the only choice.
    if (std::ranges::any_of(frage(), &PruefBefund::behebbar))
      knoepfe.dazu(bestaetigen("barriere_beheben", tr("Beheben"), [this] { antworten(true); }));
    // As soon as one count is above zero both are shown, such as 2 errors and 0 warnings. The
    // sentence that all is fulfilled needs both at zero, which is also so for an empty list.
    return DialogRahmen({.titel = tr("Barrierefreiheit prüfen"),
                         .inhalt = Spalte(
                             {Text(fehler || hinweise ? tr("{0} Fehler", {std::to_string(fehler)}) + ", " +
                                                            tr("{0} Hinweise", {std::to_string(hinweise)})
                                                      : tr("Alle geprüften Punkte erfüllt"))
                                  .als("barriere_summe"),
                              jedes(frage(),
                                    [](const PruefBefund& b) {
                                      return Zeile({Symbol(symbol(b.stand)).klasse(klasse(b.stand)).oben(),
                                                    Spalte({Text(b.titel),
                                                            Text(b.hinweis, {.umbruch = true}).klasse("klein blass")})
                                                        .dehnen()},
                                                   10)
                                          .als("barriere_" + b.id);
                                    }),
                              klein(tr("Geprüft wird der Aufbau der Datei (angelehnt an PDF/UA, ISO 14289-1). "
                                       "Lesereihenfolge und Alternativtexte von Bildern muss ein Mensch "
                                       "beurteilen"))},
                             10),
                         .knoepfe = std::move(knoepfe),
                         .breite = 568})
        .als("barriere_bericht");
  }
};

}  // namespace

Aufgabe<bool> barriereBerichtZeigen(std::vector<PruefBefund> befunde) {
  // If the dialog ends without an answer, that counts as false, the same as closing it by the
  // button.
  co_return (co_await ausfuellen<BarriereBericht>(std::move(befunde))).value_or(false);
}

}  // namespace ostrel
