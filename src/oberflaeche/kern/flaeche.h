// The one GTK widget class of this layer: a container without a window that lets an Element measure, place and paint.
// Included only by this layer's sources that talk to GTK.
#pragma once
#include <gtk/gtk.h>

#include <vector>

#include "oberflaeche/element.h"

// GLib's macro stumbles over commas in lambdas.
#undef G_CALLBACK
#define G_CALLBACK(...) (reinterpret_cast<GCallback>(__VA_ARGS__))

namespace ostrel {

GtkWidget* flaecheNeu(Element& e);
bool istFlaeche(GtkWidget* w);
void flaecheLoesen(GtkWidget* w);  // its element goes before it does
void flaecheOrdnen(GtkWidget* w, const std::vector<GtkWidget*>& soll);
Element* elementVon(GtkWidget* w);  // of the widget itself

struct Innen {  // what CSS takes from each side
  int links = 0, oben = 0, rechts = 0, unten = 0;
  int waagrecht() const { return links + rechts; }
  int senkrecht() const { return oben + unten; }
};
Innen innenRand(GtkWidget* w);

// Where a widget lies in the root's coordinates.
Punkt imFenster(GtkWidget* w, Punkt innen = {});
Rechteck imFensterGanz(GtkWidget* w);
Punkt ausFenster(GtkWidget* w, Punkt fenster);
GtkWidget* wurzelWidget();
GtkWidget* gtkFenster();

}  // namespace ostrel
