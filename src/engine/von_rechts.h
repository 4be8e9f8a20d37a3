// Lines in which Hebrew, Arabic … stand: what is painted from left to right is read in another order. Whoever reads a
// line and whoever sets it asks here, so that a changed text leaves the rest of its line where it was.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "grund/leserichtung.h"

namespace ostrel {

// It stands above or below its letter.
inline bool vokalzeichen(char32_t c) { return (c >= 0x591 && c < 0x5C8) || (c >= 0x64B && c < 0x660) || c == 0x670; }

// One glyph can stand for several letters: lam with alef comes as alef and lam, too.
inline bool verkehrteLigatur(char32_t erster, char32_t zweiter) {
  return zweiter == 0x644 && (erster == 0x622 || erster == 0x623 || erster == 0x625 || erster == 0x627);
}

struct GeleseneZeile {
  std::vector<size_t> folge{};  // of each character its place among what is seen
  std::u16string text{};
};
// What stands in a line from left to right, in the order in which it is read. Files call the brackets of text from the
// right by either name: here the first one opens.
GeleseneZeile zeileLesen(std::u16string_view sichtbar);
GeleseneZeile zeileLesen(std::u16string_view sichtbar, bool vonRechts);
// Which way such a line reads: where its ends differ, marks tell it, for they stand behind their words. Changed text
// has to keep to `linkslaeufig`, which knows no places.
bool gemaltVonRechts(std::u16string_view sichtbar);

// The way back: the places in a text of what stands in its line from left to right.
std::vector<size_t> vonLinksNachRechts(std::u16string_view gelesen, bool vonRechts);
// Whether each of its characters runs to the left.
std::vector<bool> nachLinks(std::u16string_view gelesen, bool vonRechts);

}  // namespace ostrel
