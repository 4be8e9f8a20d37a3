// Faxes and scans of several pages come as one TIFF file. What reads pictures for us reads the first page alone.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

std::vector<uint32_t> tiffSeiten(const Bytes& datei);  // where each page is described; none for other files
bool tiffLiegtQuer(std::string_view datei);            // its first page is shown turned by a quarter turn
Bytes tiffSeite(const Bytes& datei, uint32_t ort);     // the file with that page as its first

}  // namespace ostrel
