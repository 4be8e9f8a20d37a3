// How wide a line of an annotation's text is when it is painted.
#pragma once
#include <string>

#include "data/modell/text_format.h"

namespace ostrel {

double gemalteBreite(const std::string& text, const TextFormat& format);  // at font size 1

}  // namespace ostrel
