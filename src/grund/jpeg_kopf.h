// What the head of a JPEG file says, read without decoding the picture.
#pragma once
#include <optional>
#include <string_view>

namespace ostrel {

struct JpegKopf {
  int breite = 0, hoehe = 0;  // as stored, before it is turned upright
  int kanaele = 0;            // 1: grey, 3: RGB, 4: CMYK
  int bits = 0;               // of each channel
  int verfahren = 0;          // 0 to 2 are those that PDF readers decode
  bool ganz = false;          // the picture has an end
  int lage = 1;  // the orientation that cameras note, 1 to 8; 1 is upright, also when the file does not say
};

// Nothing when it is no JPEG, or its size is not to be found.
std::optional<JpegKopf> jpegKopf(std::string_view datei);

// The same orientation as WebP and PNG files note it; 1 for all others. The system's readers do not tell it.
int lageNebenBild(std::string_view datei);

}  // namespace ostrel
