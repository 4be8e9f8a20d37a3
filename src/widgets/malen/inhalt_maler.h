// Paints what the file has for boxes, buttons and frames: the lines, areas and ZapfDingbats signs of a content stream.
#pragma once
#include "data/modell/formular/formular.h"
#include "oberflaeche/griffe.h"

typedef struct _cairo cairo_t;

namespace ostrel {

void inhaltMalen(cairo_t* c, const Rechteck& ort, const Schalterbild& bild);

}  // namespace ostrel
