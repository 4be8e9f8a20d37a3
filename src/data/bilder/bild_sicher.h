// Decodes picture files of every kind that the system reads, after a look at their size.
#pragma once
#include <optional>

#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

// RGBA, upright as its EXIF data say; nothing when it is no picture, damaged, or of more than 120 million pixels.
// `laengste`: larger ones are made smaller, so that their longer side is this long. For any thread.
std::optional<Bildpunkte> bildSicherDekodieren(const Bytes& datei, int laengste = 0);

}  // namespace ostrel
