// Laying children at their `Knoten::platz`, for elements that show them on top of something.
#pragma once
#include "oberflaeche/element.h"

namespace ostrel {

// `raum` is what the place refers to, in the parent; with `einpassen`, the child stays inside `grenzen`.
void anPlatzLegen(Element& kind, const Rechteck& raum, const Rechteck& grenzen);

}  // namespace ostrel
