// GTK's key events on their way through the layer.
#pragma once
#include <gtk/gtk.h>

#include "oberflaeche/tastatur.h"

namespace ostrel {

bool tasteEreignis(GdkEventKey* e);
bool textTaste(const Taste& t);  // what text fields use themselves; everything else is for shortcuts first
void alleTastenLos();            // the window lost the focus: no release will come
std::pair<unsigned, unsigned> kuerzelLesen(std::string_view kuerzel);  // value, modifiers

}  // namespace ostrel
