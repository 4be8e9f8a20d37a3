// A page's text as people read it and search in it: lines go on in the next one.
#pragma once
#include <string>
#include <vector>

namespace ostrel {

// `stelle[i]` is where unit i stands in the page's text, and one more for its end.
struct Lesetext {
  std::u16string text;
  std::vector<int> stelle;
};

// `trennungenWeg`: words that are divided at the end of a line are whole.
Lesetext lesetext(const std::u16string& t, bool trennungenWeg);

}  // namespace ostrel
