/*
 * Wraps content in a drop target that takes files from outside, sorts them by whether they can be
 * opened and passes on those that can. The second form builds on the first and starts the opening
 * of the accepted files as a task of the given page.
 */
#include "screens/datei_ablage.h"

#include "data/plattform/datei_aktionen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/zeiger.h"
#include "screens/oeffnen.h"

namespace ostrel {

Knoten DateiAblage(Knoten inhalt, Rueckruf<std::vector<std::string>> bei) {
  return Ablage(std::move(inhalt),
                {.darf = [](const std::any& daten, Punkt) { return daten.type() == typeid(FremdeDateien); },
                 .fallen =
                     [bei](std::any daten, Punkt) {
                       // If oeffenbar accepts the first and third of three paths, pfade gets those
                       // two in dropped order and fremde the file name of the second. An empty
                       // list skips its step, so bei does not run without a path.
                       std::vector<std::string> pfade, fremde;
                       for (std::string& pfad : std::any_cast<FremdeDateien&>(daten).pfade) {
                         if (oeffenbar(pfad)) {
                           pfade.push_back(std::move(pfad));
                         } else {
                           fremde.push_back(DateiAktionen::dateiname(pfad));
                         }
                       }
                       if (!fremde.empty()) meldungZeigen(tr("Keine PDF-Datei: {0}", {verbunden(fremde, ", ")}));
                       if (!pfade.empty()) bei(std::move(pfade));
                     }})
      .voll();
}

Knoten DateiAblage(Knoten inhalt, std::weak_ptr<Zustand> seite) {
  return DateiAblage(std::move(inhalt), [seite](std::vector<std::string> pfade) {
    // The page is held weakly: a drop that arrives after it is gone does nothing.
    if (const auto wer = seite.lock()) wer->starten(alleOeffnen(wer, std::move(pfade)));
  });
}

}  // namespace ostrel
