// A picture file made ready to lie behind pages: upright, opaque, and no larger than paper needs.
#pragma once
#include <optional>

#include "grund/bytes.h"

namespace ostrel {

struct Hintergrundbild {
  Bytes jpeg{};
  int breite = 0, hoehe = 0;  // pixels
};
// For background tasks. Nothing when the file is no picture, or one of absurd size.
std::optional<Hintergrundbild> hintergrundbild(const Bytes& datei);

}  // namespace ostrel
