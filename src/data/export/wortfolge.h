// Whether the words of a text follow one another as on its page.
#pragma once
#include <utility>
#include <vector>

#include "data/export/seitenworte.h"

namespace ostrel {

struct Wortstelle {  // of a word of the page in the text
  int nummer = -1;   // -1: it was not found there
  bool tabelle = false;
  size_t reihe = 0;
};

// Pairs of words that follow one another on the page, and not in the text. No order of columns is the only right one:
// what counts are neighbours in a line, and lines below one another. `text`: all of its letters and digits.
std::vector<std::pair<int, int>> verstellteWorte(const std::vector<Seitenwort>& worte,
                                                 const std::vector<Wortstelle>& stellen, const std::u16string& text);

}  // namespace ostrel
