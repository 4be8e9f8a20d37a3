// JPEG files out of pixels.
#pragma once
#include <cstdint>

#include "grund/bytes.h"

namespace ostrel {

// `pixel`: rows from the top without padding, 1 (grey), 3 (RGB) or 4 (RGBA, alpha ignored) bytes each.
Bytes jpegSchreiben(const uint8_t* pixel, int breite, int hoehe, int kanaele, int qualitaet = 88);

}  // namespace ostrel
