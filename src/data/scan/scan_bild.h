// A page as a picture: from a scanner or a picture file.
#pragma once
#include <optional>

#include "grund/bytes.h"

namespace ostrel {

struct ScanBild {
  Bytes daten;               // of the picture file
  std::optional<int> dpi{};  // none: it does not tell its size on paper
};

}  // namespace ostrel
