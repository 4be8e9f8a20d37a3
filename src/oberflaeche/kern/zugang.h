// What screen readers learn of our surfaces: role, name, state, and how to press them.
#pragma once
#include <gtk/gtk.h>

#include "oberflaeche/element.h"

namespace ostrel {

void vorlesbar(Element& e);  // after every change of an element
GType zugangTyp();           // the accessible object of our widget class
GType textZugangTyp();       // that of fields which are surfaces themselves

void cursorVorlesen(Element& e);  // of a text field: it has moved
void aenderungVorlesen(Element& e, size_t von, const std::string& weg, const std::string& dazu);

}  // namespace ostrel
