// Which way a text is read.
#pragma once
#include <algorithm>
#include <string_view>

namespace ostrel {

// Most letters are Hebrew, Arabic …
inline bool linkslaeufig(std::u32string_view text) {
  const auto links = std::ranges::count_if(text, [](char32_t c) {
    return (c >= 0x590 && c < 0x900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
  });
  const auto rechts = std::ranges::count_if(text, [](char32_t c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 0xC0 && c < 0x590) || (c >= 0x900 && c < 0xFB1D) ||
           (c >= 0xFE00 && c < 0xFE70) || c >= 0xFEFF;
  });
  return links > rechts;
}

}  // namespace ostrel
