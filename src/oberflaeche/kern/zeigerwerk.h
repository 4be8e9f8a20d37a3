// The pointer dispatcher: finds the elements below a pointer and recognises gestures. GTK's events and the test driver
// feed it the same records.
#pragma once
#include <any>
#include <vector>

#include "oberflaeche/element.h"

namespace ostrel {

enum class Phase { auf, bewegt, ab, verloren };

void zeigerEreignis(Phase phase, Zeiger z);
bool radEreignis(Zeiger z);
void zoomEreignis(Punkt fenster, double faktor, Punkt weg, bool ende);  // touchpad
void zeigerWeg();                                                       // the pointer left the window
void klicksVergessen();                                                 // the next press is a first one
void zeigerVergessen(Element& e);                                       // it goes
void schwebenPruefen();  // what lies below the resting pointer may have changed
bool ziehenAbbrechen();  // Escape during a drag
bool zeigerGedrueckt();
// How many presses and typed letters there were: a dialog that had some is not closed by a click beside it.
long eingabenBisher();
void eingabeZaehlen();

// The elements at a place in the window, the innermost first; empty when nothing solid is there.
std::vector<Element*> treffer(Punkt fenster);
Punkt ortIn(const Element& e, Punkt fenster);

// Something dragged in from another program: answers whether an `Ablage` below takes it.
bool fremdesSchwebt(std::any daten, Punkt fenster);
void fremdesWeg();
bool fremdesFaellt(std::any daten, Punkt fenster);

void zeigerfensterSetzen(void* gdkFenster);  // the GdkWindow of the last event, for the pointer's shape

}  // namespace ostrel
