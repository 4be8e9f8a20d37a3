/*
 * Decides whether a text fits the Windows ANSI character set, by checking each code point.
 */
#include "data/modell/text/text_aenderung.h"

#include <algorithm>
#include <numeric>

#include "grund/text.h"

namespace ostrel {
namespace {}  // namespace

bool winAnsiReicht(std::string_view text) {
  constexpr std::u32string_view weitere = U"€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ";  // at 128 to 159
  const std::u32string zeichen = zuUtf32(text);
  return std::all_of(zeichen.begin(), zeichen.end(), [&](char32_t c) {
    // U+0080 to U+009F fail: Unicode has control characters there.
    return c < 128 || (c >= 160 && c <= 255) || weitere.find(c) != std::u32string_view::npos;
  });
}

}  // namespace ostrel
