// PDFium reads a hyphen at the end of a line as a sign of its own; the word goes on behind it without a line break.
#pragma once
#include <algorithm>
#include <string>

namespace ostrel {

constexpr char16_t TRENNMARKE = 2;

// In whatever way text extraction marks a word that was divided: 0xAD is the soft hyphen.
constexpr bool istTrennstrich(char32_t c) { return c == '-' || c == TRENNMARKE || c == 0xAD; }

inline std::string mitTrennstrichen(std::string text) {  // as people see it
  std::ranges::replace(text, char(TRENNMARKE), '-');
  return text;
}

}  // namespace ostrel
