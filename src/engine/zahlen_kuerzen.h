// PDFium writes 777.8 as 777.79999. Other programs lay text out with these numbers, and a page box that was exactly A4
// no longer is. This gives the numbers of a file that PDFium has just written back their short form.
#pragma once
#include <span>

namespace ostrel {

// Blanks fill the gaps, so that everything stays in its place. Streams and strings are not touched.
void zahlenKuerzen(std::span<char> pdf);

}  // namespace ostrel
