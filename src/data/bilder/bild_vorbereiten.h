// A picture file as a JPEG for the page: on white, upright, and no larger than paper needs.
#pragma once
#include <optional>

#include "grund/bytes.h"

namespace ostrel {

struct VorbereitetesBild {
  Bytes jpeg{};
  int breite = 0, hoehe = 0;
};
std::optional<VorbereitetesBild> bildVorbereiten(const Bytes& datei);  // nothing when it is no picture; for any thread

}  // namespace ostrel
