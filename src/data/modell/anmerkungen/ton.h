// Recordings of sound notes: uncompressed WAV files with 8 or 16 bits.
#pragma once
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "grund/bytes.h"

namespace ostrel {

// The most that a recording may hold (about 12 minutes in CD quality): what is longer could not be read back from a
// file.
constexpr size_t TON_GRENZE = 64 * 1024 * 1024;

struct Ton {
  int bits = 16;  // 8: unsigned samples; 16: signed, little-endian
  int kanaele = 1;
  uint32_t rate = 0;  // frames in a second
  Bytes proben;       // whole frames
};

std::optional<Ton> wavLesen(const Bytes& wav);  // nothing when it is another format or too long
Bytes wavSchreiben(const Ton& ton);

using Dauer = std::chrono::microseconds;
Dauer tonDauer(const Ton& ton);
std::optional<Dauer> wavDauer(const Bytes& wav);
std::string dauerText(Dauer dauer);  // "1:05"

}  // namespace ostrel
