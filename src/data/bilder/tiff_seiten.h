// Faxes and scans of several pages come as one TIFF file. What reads pictures for us reads the first page alone.
#pragma once
#include <cstdint>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

std::vector<uint32_t> tiffSeiten(const Bytes& datei);  // where each page is described; none for other files
Bytes tiffSeite(const Bytes& datei, uint32_t ort);     // the file with that page as its first

}  // namespace ostrel
