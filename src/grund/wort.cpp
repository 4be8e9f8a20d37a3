/*
 * Finds the word around a byte offset: the text is decoded into code points, both bounds are
 * widened there until `trennt` reports a separator, and the prefixes are encoded again to count
 * their bytes.
 */
#include "grund/wort.h"

#include <algorithm>

#include "grund/text.h"

namespace ostrel {
namespace {

bool ziffer(std::u32string_view s, size_t i) { return i < s.size() && s[i] >= '0' && s[i] <= '9'; }

// Boxes to tick, bullets, arrows, and lines to write on: whoever types over the word beside them means to keep them.
bool zeichnung(std::u32string_view s, size_t i) {
  const char32_t c = s[i];
  // A single underscore belongs to its word, as in "a_b"; two or more in a row are a line to write
  // on.
  if (c == '_') return (i > 0 && s[i - 1] == '_') || (i + 1 < s.size() && s[i + 1] == '_');
  return c == 0x2022 || (c >= 0x2190 && c <= 0x21FF) || (c >= 0x2500 && c <= 0x27BF);
}

bool trennt(std::u32string_view s, size_t i) {
  const char32_t c = s[i];
  if ((c == '.' || c == ',' || c == ':' || c == '/') && i > 0 && ziffer(s, i - 1) && ziffer(s, i + 1)) return false;
  return c <= ' ' || c == 0xA0 || zeichnung(s, i) ||
         std::u32string_view(U".,;:!?()[]{}\"„“”‚‘’«»‹›…/\\،؛؟").find(c) != std::u32string_view::npos;
}

}  // namespace

std::optional<std::pair<size_t, size_t>> wortGrenzen(std::string_view text, size_t byte) {
  const std::u32string s = zuUtf32(text);
  size_t i = zuUtf32(text.substr(0, std::min(byte, text.size()))).size();
  // Just behind a word the offset steps back into it: in "ab cd", byte 2 is the blank, so the
  // search starts at "b" and gives {0, 2}.
  if ((i == s.size() || trennt(s, i)) && i > 0 && !trennt(s, i - 1)) --i;
  if (i == s.size() || trennt(s, i)) return std::nullopt;
  size_t von = i, bis = i;
  while (von > 0 && !trennt(s, von - 1)) --von;
  while (bis < s.size() && !trennt(s, bis)) ++bis;
  const auto bytes = [&](size_t n) { return zuUtf8(std::u32string_view(s).substr(0, n)).size(); };
  return std::pair{bytes(von), bytes(bis)};
}

}  // namespace ostrel
