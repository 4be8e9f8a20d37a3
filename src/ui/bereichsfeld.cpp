/*
 * Recognises a tap by exclusion: gaining focus chooses the button unless Tab or an arrow key is
 * down at that moment.
 */
#include "ui/bereichsfeld.h"

#include <algorithm>

#include "l10n/sprache.h"
#include "oberflaeche/tastatur.h"

namespace ostrel {

Knoten Bereichsfeld(EingabeArt art, Rueckruf<> waehlen) {
  // Both callbacks replace whatever the caller had set in `art`.
  art.beiAenderung = [waehlen](std::string) { waehlen(); };
  art.beiFokus = [waehlen](bool da) {
    constexpr unsigned WEGE[] = {taste::tab, taste::oben, taste::unten, taste::links, taste::rechts};
    const bool vorbei = std::ranges::any_of(WEGE, [](unsigned t) { return Tastatur::instanz().gedrueckt(t); });
    if (da && !vorbei) waehlen();
  };
  return Eingabe(std::move(art)).vorlesen(tr("Seiten"));
}

}  // namespace ostrel
