// Where a text was changed while it was typed. Of equal words, only this tells which one stood there before.
#pragma once
#include <cstddef>
#include <string_view>
#include <vector>

namespace ostrel {

// The characters [von, bis) of the old text became so many new ones.
struct Texteingabe {
  size_t von = 0, bis = 0, neu = 0;

  bool operator==(const Texteingabe&) const = default;
};
using Texteingaben = std::vector<Texteingabe>;  // from left to right, never side by side

// With the next change, which led from one text to the other and left the cursor behind what is new.
Texteingaben eingegeben(const Texteingaben& bisher, std::u32string_view vorher, std::u32string_view nachher,
                        size_t cursor);
// Those of a part of the old text that holds all of them, counted from its beginning.
Texteingaben imAusschnitt(Texteingaben eingaben, size_t von);

}  // namespace ostrel
