// PNG files out of pixels.
#pragma once
#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

// RGB or RGBA. With `dpi`, the file names its resolution. For any thread; throws when there is no memory for it.
Bytes pngSchreiben(const Bildpunkte& bild, int dpi = 0);

}  // namespace ostrel
