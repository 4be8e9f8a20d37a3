// Pointers: mouse, pen, eraser, finger and touchpad arrive as the same records, and one recogniser in plain C++ turns
// them into taps, drags, pinches and hovering. Each press has one owner; nobody else acts on it then.
#pragma once
#include <any>
#include <functional>

#include "oberflaeche/knoten.h"

namespace ostrel {

enum class Geraet { maus, finger, stift, radierer, tastfeld };

// Modifier keys, in `Zeiger::mods` and `Taste::mods`.
namespace mod {
inline constexpr unsigned umschalt = 1, strg = 2, alt = 4, super = 8;
}

struct Zeiger {
  Punkt ort;      // inside the element that is told
  Punkt fenster;  // in the window
  int nr = 0;     // tells fingers apart
  int taste = 0;  // 1 main, 2 middle, 3 secondary
  unsigned mods = 0;
  Geraet geraet = Geraet::maus;
  double druck = 1;       // pen pressure, 0 to 1
  double dx = 0, dy = 0;  // wheel: pixels to scroll; drag: way since the press
  int klicks = 1;         // 2 for the second press of a double click
  bool fein = false;      // wheel: smooth steps of a touchpad
  bool strg() const { return mods & mod::strg; }
  bool umschalt() const { return mods & mod::umschalt; }
  bool alt() const { return mods & mod::alt; }
};

enum class Achse { beide, waagrecht, senkrecht };

struct ZeigerArt {
  // Raw events, before any gesture. `auf` (press) answering true owns the press: `bewegt` and `ab` (release) follow,
  // and no gesture is looked for. `verloren` tells that the release will never come.
  std::function<bool(const Zeiger&)> auf;
  std::function<void(const Zeiger&)> bewegt, ab;
  std::function<void()> verloren;
  // The wheel or two fingers on a touchpad; false lets the areas around have it.
  std::function<bool(const Zeiger&)> rad;
  // Hovering without a press; children do not interrupt it.
  std::function<void(const Zeiger&)> schweben;
  std::function<void()> verlassen;

  Rueckruf<Zeiger> tipp, doppelTipp, zweitTipp, mittelTipp, langDruck;
  bool tippWartet = false;  // `tipp` is held back while it may still become a `doppelTipp`
  bool tippBleibt = false;  // a press may wander inside and still be a tap, as on buttons

  // Drags with the main button: `ziehAnfang` has the place of the press, `ziehen` the way since then in dx, dy.
  Rueckruf<Zeiger> ziehAnfang, ziehen, ziehEnde;
  Rueckruf<> ziehAbbruch;      // Escape, the secondary button, a second finger, or the release never came
  bool ziehtNachLang = false;  // a long press begins the drag, too, without any way
  double schwelle = 4;         // pixels before a press becomes a drag; fingers need more
  Achse achse = Achse::beide;
  std::function<bool(const Zeiger&)> darfZiehen;  // at the press: false leaves the drag to the areas around
  // Two fingers, or Ctrl and the wheel on most areas: centre inside the element, factor since the last call, way moved.
  Rueckruf<Punkt, double, Punkt> zoomen;
  Rueckruf<> zoomEnde;
};
Knoten Zeigerflaeche(Knoten inhalt, ZeigerArt art);

// Dragging things from one element to another inside the window.
struct QuellArt {
  std::function<std::any()> daten;  // at the start of the drag; empty refuses it
  std::function<Knoten()> bild;     // follows the pointer
  std::function<void()> ende;       // dropped or given up
  bool langDruck = false;           // begins with a long press; with fingers only so, for else they scroll
};
Knoten Ziehquelle(Knoten inhalt, QuellArt art);
struct AblageArt {
  std::function<bool(const std::any& daten, Punkt ort)> darf;  // called while it hovers
  std::function<void()> weg;                                   // it left again, or was dropped
  Rueckruf<std::any, Punkt> fallen;
};
Knoten Ablage(Knoten inhalt, AblageArt art);

}  // namespace ostrel
