// Decodes picture files of every kind that the system reads, after a look at their size.
#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

struct Bildwunsch {
  int laengste = 0;               // larger ones are made smaller, so that their longer side is this long
  int64_t punkte = 120'000'000;   // those of more pixels are refused
  bool auchBeschaedigte = false;  // as far as they can be read
};

// For any thread. RGBA in sRGB, upright as its EXIF data say; nothing when it is no picture, damaged or too large.
std::optional<Bildpunkte> bildSicherDekodieren(const Bytes& datei, const Bildwunsch& wunsch = {});
// As the file has it: width and height.
std::optional<std::pair<int, int>> bildSicherMasse(const Bytes& datei, const Bildwunsch& wunsch = {});

// Formats of photos, which keep no pixel exactly: others need not, either.
bool istFotoformat(std::string_view datei);

inline int bildRechnenHoechstens = 10;  // seconds of computing for kinds that may take any time; tests wait less

}  // namespace ostrel
