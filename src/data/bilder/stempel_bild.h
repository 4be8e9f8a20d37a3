// Pictures for stamps: cut out of a drawn page, or from a picture file.
#pragma once
#include <optional>

#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

// `bild` is RGBA. Cut to what is on the paper, as PNG; nothing when it is blank. `durchsichtig`: white paper goes.
std::optional<Bytes> stempelAusPixeln(const Bildpunkte& bild, bool durchsichtig = true);

std::optional<Bytes> stempelPngAusBild(const Bytes& datei);  // nothing when it is no picture

}  // namespace ostrel
