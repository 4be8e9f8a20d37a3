// What groups other controls: rows of lists, cards, folding sections, dialogs, and the sign for "nothing here".
#include <algorithm>

#include "oberflaeche/fenster.h"
#include "oberflaeche/steuer/steuer_innen.h"

namespace ostrel {
namespace {

// Puts frames around other controls: list rows, cards, dividing lines and dialogs. A dialog is a
// column of head, content and buttons inside an element that chooses the width, and that element
// finds the buttons by their place as the last child of the column. The two must therefore be
// changed together.
struct BreiteArt {
  int breite;
};
// Wants this width, or more when its last row, the buttons, needs it; but gives way in a narrow window.
class DialogElement : public ElementMit<DialogElement, BreiteArt> {
 public:
  Masse messen(bool breite, int fuer) override {
    const Masse m = Element::messen(breite, fuer);
    if (!breite) return m;
    // The only child is the column from DialogRahmen(), and its last child is the button row, or
    // an empty space that stands in for it, so there is always something to measure.
    const int knoepfe = mass(*kinder.front()->kinder.back(), true).nat;
    // With a width of 400, content that needs at least 200 and buttons that want 520, this gives a
    // minimum of 200 and a wish of 520. The natural width of the content is left out, so a long
    // text wraps instead of widening the dialog.
    return {std::min(m.min, art().breite), std::max({m.min, art().breite, knoepfe})};
  }
};

Knoten zweiZeilen(const std::string& titel, const std::string& unter) {
  if (unter.empty()) return Text(titel).dehnen();
  return Spalte({Text(titel), Text(unter).klasse("klein").klasse("blass")}, 1).dehnen();
}

}  // namespace

Knoten Kachel(KachelArt a) {
  Kinder teile = std::move(a.davor);
  if (!a.symbol.empty()) teile.dazu(Symbol(a.symbol, a.dicht ? 18 : 20));
  teile.dazu(zweiZeilen(a.titel, a.unter));
  teile.dazu(std::move(a.dahinter));
  Knoten zeile = Zeile(std::move(teile), a.dicht ? 8 : 11);
  // Both callbacks are tested before they are moved away below. A row with only a `zweitTipp` can
  // be pressed but does not take the focus.
  const bool druck = a.bei || a.zweitTipp;
  if (druck) {
    const bool fokus = bool(a.bei);
    zeile = Druck({.inhalt = std::move(zeile),
                   .bei = std::move(a.bei),
                   .zweitTipp = std::move(a.zweitTipp),
                   .gewaehlt = a.gewaehlt,
                   .fokussierbar = fokus,
                   .anfangsFokus = a.anfangsFokus,
                   .rolle = Rolle::listenzeile,
                   .text = a.titel});
  }
  return std::move(zeile).klasse("kachel").klasseWenn(druck, "druck").klasseWenn(a.dicht, "dicht");
}

Knoten Trenner(bool senkrecht) {
  Knoten linie = Abstand(1, 1).klasse("trenner");
  return senkrecht ? std::move(linie).groesse(1, 20).rand(4, 0) : std::move(linie).groesse(-1, 1).rand(0, 4);
}

Knoten Karte(Knoten inhalt, std::string titel) {
  Knoten kopf = titel.empty() ? nullptr : Text(std::move(titel), {.umbruch = true}).klasse("untertitel");
  return Spalte({std::move(kopf), std::move(inhalt)}, 8).klasse("karte");
}

Knoten DialogRahmen(DialogArt a) {
  Kinder kopf = {a.symbol.empty() ? nullptr : Symbol(a.symbol, 22),
                 Text(a.titel, {.umbruch = true}).klasse("titel").dehnen(), std::move(a.dahinter)};
  Knoten mitte = std::move(a.inhalt).rand(24, 2, 24, 6);
  if (a.rollen) mitte = Rollen(std::move(mitte), {.maxHoehe = 4000});
  Kinder rechts{Fueller()};
  rechts.dazu(std::move(a.knoepfe));
  // The filler that pushes the buttons to the right is always in the list, so more than one entry
  // means that there are buttons.
  Knoten knoepfe = rechts.size() > 1 ? Zeile(std::move(rechts), 8) : nullptr;
  if (a.knoepfeLinks.size() > 0)  // in a narrow window they stand above the others
    knoepfe = Umbruch({Umbruch(std::move(a.knoepfeLinks)), knoepfe ? std::move(knoepfe).dehnen() : nullptr});
  Knoten rahmen = Spalte({Zeile(std::move(kopf), 10).rand(24, 20, 20, 12), std::move(mitte).hoch(),
                          knoepfe ? std::move(knoepfe).rand(24, 12, 24, 18) : Abstand(0, 14)});
  // Text at 1.5 times its size turns a width of 400 into 600; smaller text never makes the dialog
  // narrower.
  const int breite = int(a.breite * std::max(1.0, Fenster::textFaktor()));  // larger texts need more room
  return knoten<DialogElement>({breite}, {std::move(rahmen)}).rolle(Rolle::dialog).vorlesen(a.titel);
}

}  // namespace ostrel
