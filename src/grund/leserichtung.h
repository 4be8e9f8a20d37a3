// Which way a text is read.
#pragma once
#include <algorithm>
#include <string_view>
#include <utility>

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

// The way of its first letter: 1 from the right, -1 from the left, 0 for none. So does a paragraph read that is typed.
inline int ersteRichtung(std::u32string_view text) {
  for (const char32_t c : text) {
    if (buchstabeVonRechts(c)) return 1;
    if (buchstabeVonLinks(c)) return -1;
  }
  return 0;
}

// The text as a whole reads from the right: so do its ends, or else most of its words. They have fewer letters than the
// Latin names among them.
template <class Zeichen>
bool linkslaeufig(std::basic_string_view<Zeichen> text) {
  int rechts = 0, links = 0, erste = 0, letzte = 0;
  for (bool wortRechts = false, wortLinks = false; const Zeichen c : text) {
    if (c == ' ' || c == '\n') wortRechts = wortLinks = false;
    const int art = buchstabeVonRechts(char32_t(c)) ? 1 : buchstabeVonLinks(char32_t(c)) ? -1 : 0;
    if (art == 0) continue;
    if (erste == 0) erste = art;
    letzte = art;
    if (art > 0 && !std::exchange(wortRechts, true)) ++rechts;
    if (art < 0 && !std::exchange(wortLinks, true)) ++links;
  }
  return erste == letzte ? erste > 0 : rechts > links;
}
inline bool linkslaeufig(std::u32string_view text) { return linkslaeufig<char32_t>(text); }
inline bool linkslaeufig(std::u16string_view text) { return linkslaeufig<char16_t>(text); }

// The same for changed text. Its words stay in their order as long as it begins that way or ends with the same word:
// what took the place of all of it reads its own way.
inline bool linkslaeufigDanach(std::u32string_view alt, std::u32string_view neu) {
  const auto letztes = [](std::u32string_view t) {
    constexpr std::u32string_view LEER = U" \n";
    t = t.substr(0, t.find_last_not_of(LEER) + 1);
    return t.substr(t.find_last_of(LEER) + 1);
  };
  const auto istLetter = [](char32_t c) { return buchstabeVonRechts(c) || buchstabeVonLinks(c); };
  const bool vorher = linkslaeufig(alt);
  const auto wieVorher = vorher ? buchstabeVonRechts : buchstabeVonLinks;
  if (std::ranges::none_of(neu, wieVorher)) return linkslaeufig(neu);
  const std::u32string_view ende = letztes(neu);  // numbers are the same in all languages
  const bool bleibt = wieVorher(*std::ranges::find_if(neu, istLetter)) ||
                      (ende == letztes(alt) && std::ranges::any_of(ende, istLetter));
  return bleibt ? vorher : linkslaeufig(neu);
}

}  // namespace ostrel
