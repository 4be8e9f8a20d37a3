// JPEG files out of pixels, and back.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "grund/bytes.h"

namespace ostrel {

// `pixel`: rows from the top without padding, 1 (grey), 3 (RGB) or 4 (RGBA, alpha ignored) bytes each.
Bytes jpegSchreiben(const uint8_t* pixel, int breite, int hoehe, int kanaele, int qualitaet = 88);
// A photo that has to be written anew, with 4 bytes a pixel: nobody sees a difference. Nothing when it is not opaque.
std::optional<Bytes> fotoSchreiben(const Bildpunkte& bild);
// 1 (grey), 3 (RGB) or 4 (CMYK) bytes a pixel, as `jpegLesen` answers them.
Bytes jpegAusFarben(const Bildpunkte& bild, int qualitaet = 88);
// Blue, green, red and a byte that is ignored. Rows are asked for in turn, so that the picture need not be there whole.
// With `dpi`, the file names its resolution.
Bytes jpegAusBgra(int breite, int hoehe, const std::function<const uint8_t*(int y)>& zeile, int qualitaet = 88,
                  int dpi = 0);

// The file without the pixels of which `weg` says so, and without their traces in the blocks that they share with
// others; all other blocks stay exactly as they are. `farben`: of the pixels, as
// `jpegLesen` answers them; `schwarz`: each of the bytes of a black one. Nothing where that does not go: for unusual
// kinds of colours, and when memory is short.
std::optional<Bytes> jpegGeschwaerzt(const Bytes& jpeg, std::string_view farben, const std::vector<bool>& weg,
                                     uint8_t schwarz);

// 1 (grey), 3 (RGB) or 4 (CMYK, as the file has it) bytes a pixel. Nothing when the file is damaged or too large.
// `teiler`: 2, 4 or 8 for a picture that is so much smaller, and there sooner.
std::optional<Bildpunkte> jpegLesen(const Bytes& jpeg, int teiler = 1);

}  // namespace ostrel
