// The tab with the layers: each one, and all at once, can be shown and hidden.
#include <algorithm>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "widgets/leisten/leiste_ebenen.h"

namespace ostrel {

Knoten EbenenReiter(EditorPtr editor, RollSteuerung rollen) {
  const Ebenen& ebenen = editor->bearbeitung->ebenen();
  const auto an = std::count_if(ebenen.begin(), ebenen.end(), [](const Ebene& x) { return x.sichtbar; });
  // Layers with the same wahl other than 0 are alternatives. If one of three is visible, all three
  // count as shown, so a group in which only one can be on does not keep "all" from being reached.
  const auto gezeigt = [&](const Ebene& e) {  // itself, or another one of its choice
    return std::ranges::any_of(
        ebenen, [&](const Ebene& a) { return a.sichtbar && (a.name == e.name || (e.wahl != 0 && a.wahl == e.wahl)); });
  };
  const bool alle = std::ranges::all_of(ebenen, gezeigt);
  // Ticked if all count as shown, which includes an empty list; empty if none is visible;
  // otherwise in between. A click ignores the new value of the box and goes by alle, so the state
  // in between switches everything on.
  Knoten kopf =
      Haken({.text = tr("Alle Ebenen"),
             .an = alle      ? std::optional(true)
                   : an == 0 ? std::optional(false)
                             : std::nullopt,
             .bei = [editor, alle](bool) { editor->aendern([&] { editor->bearbeitung->alleEbenenSetzen(!alle); }); }})
          .als("ebenen_alle");
  // The list calls this later, row by row, so it fetches the layers anew instead of keeping a
  // reference. The click captures the name and not the index, which could mean another layer by
  // then.
  const auto zeile = [editor](int i) {
    const Ebene& x = editor->bearbeitung->ebenen()[size_t(i)];
    return Zeile(
        {Haken({.text = x.titel(),
                .an = x.sichtbar,
                .bei = [editor, name = x.name](
                           bool neu) { editor->aendern([&] { editor->bearbeitung->ebeneSetzen(name, neu); }); }})
             .als("ebene_" + x.titel())
             .dehnen(),
         Symbol(x.sichtbar ? "auge" : "auge_aus", 18).klasse("blass").rand(6, 0)});
  };
  return Spalte({std::move(kopf).rand(8, 8, 8, 4), Trenner(),
                 Liste({.anzahl = int(ebenen.size()),
                        .bauer = zeile,
                        .schaetzung = 32,
                        .steuerung = std::move(rollen),
                        .oben = 4,
                        .unten = 8})
                     .rand(8, 0, 4, 0)
                     .als("ebenenliste")
                     .hoch()});
}

}  // namespace ostrel
