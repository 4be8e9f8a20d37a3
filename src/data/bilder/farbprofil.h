// Cameras say in a colour profile what their numbers mean: Adobe RGB, Display P3. This program and its files know sRGB
// alone.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "data/bilder/bildpunkte.h"

namespace ostrel {

class Farbprofil {
 public:
  // Of a JPEG or WebP file. Nothing when its colours are those of sRGB, or its profile is of another kind.
  static std::optional<Farbprofil> von(std::string_view datei);
  void nachSrgb(Bildpunkte& bild) const;  // 4 bytes a pixel

 private:
  std::array<std::array<double, 256>, 3> _hell{};  // of each channel: the light that a number means
  std::array<std::array<double, 3>, 3> _matrix{};  // from there to the light of sRGB
  std::array<uint8_t, 3> umgerechnet(const uint8_t* rgb) const;
};

}  // namespace ostrel
