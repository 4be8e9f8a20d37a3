// Numbers in the data of fonts: the highest byte comes first.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace ostrel {

struct SchriftBeschaedigt {};

inline uint32_t schriftzahl(std::string_view daten, size_t ort, int bytes) {
  if (ort > daten.size() || size_t(bytes) > daten.size() - ort) throw SchriftBeschaedigt();
  uint32_t aus = 0;
  for (int i = 0; i < bytes; ++i) aus = aus << 8 | static_cast<unsigned char>(daten[ort + size_t(i)]);
  return aus;
}

}  // namespace ostrel
