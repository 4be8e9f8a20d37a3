// Tooltips: appear when the pointer rests on an element with a `hinweis`.
#pragma once
#include <vector>

#include "oberflaeche/element.h"

namespace ostrel {

void blasePruefen(const std::vector<Element*>& unterZeiger);
void blaseWeg();
void blaseVergessen(Element& e);

}  // namespace ostrel
