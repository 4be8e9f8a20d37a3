// PNG files out of pixels.
#pragma once
#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

Bytes pngSchreiben(const Bildpunkte& bild);  // RGB or RGBA. For any thread; throws when there is no memory for it.

}  // namespace ostrel
