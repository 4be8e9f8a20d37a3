// Which way a text is read.
#pragma once
#include <algorithm>
#include <string_view>

namespace ostrel {

// A letter or vowel sign, Hebrew, Arabic …; their digits run to the right like all others.
inline bool buchstabeVonRechts(char32_t c) {
  if ((c >= 0x660 && c < 0x66A) || (c >= 0x6F0 && c < 0x6FA)) return false;
  return (c >= 0x590 && c < 0x900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
}

inline bool buchstabeVonLinks(char32_t c) {
  if (c >= 0x2000 && c < 0x20D0) return false;  // dashes, quotation marks, "€" go by their neighbours
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 0xC0 && c < 0x590) || (c >= 0x900 && c < 0xFB1D) ||
         (c >= 0xFE00 && c < 0xFE70) || c >= 0xFEFF;
}

// Most words are Hebrew, Arabic …: they have fewer letters than the names among them.
inline bool linkslaeufig(std::u32string_view text) {
  int vonRechts = 0, vonLinks = 0;
  for (bool rechts = false, links = false; const char32_t c : text) {
    if (c == ' ' || c == '\n') rechts = links = false;
    if (!rechts && buchstabeVonRechts(c)) ++vonRechts, rechts = true;
    if (!links && buchstabeVonLinks(c)) ++vonLinks, links = true;
  }
  return vonRechts > vonLinks;
}

}  // namespace ostrel
