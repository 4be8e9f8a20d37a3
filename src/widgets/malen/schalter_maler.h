// Paints check boxes and radio buttons as their file draws them: the lines, areas and ZapfDingbats signs of a content
// stream.
#pragma once
#include "data/modell/formular/formular.h"
#include "oberflaeche/griffe.h"

typedef struct _cairo cairo_t;

namespace ostrel {

void schalterMalen(cairo_t* c, const Rechteck& ort, const Schalterbild& bild);

}  // namespace ostrel
