// One glyph can stand for several letters. Where text runs from right to left, PDFium turns their order around.
#pragma once

namespace ostrel {

// Lam with alef comes as alef and lam.
inline bool verkehrteLigatur(char32_t erster, char32_t zweiter) {
  return zweiter == 0x644 && (erster == 0x622 || erster == 0x623 || erster == 0x625 || erster == 0x627);
}

}  // namespace ostrel
