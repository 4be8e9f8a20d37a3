// What screen readers learn of our surfaces: role, name, state, and how to press them.
#pragma once
#include <gtk/gtk.h>

#include "oberflaeche/element.h"

namespace ostrel {

void vorlesbar(Element& e);  // after every change of an element
GType zugangTyp();           // the accessible object of our widget class

}  // namespace ostrel
