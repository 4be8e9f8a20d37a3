// Where German words may be broken at the end of a line, by the patterns of typesetting programs: digits between
// letters allow a break when they are odd, and the highest one wins.
#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "data/modell/text/text_aenderung.h"

namespace ostrel {

// Whether these patterns are for this text: all that is not clearly in another language, by its words or, when these
// tell nothing, by that of the document ("de-AT").
bool deutscherText(std::string_view sprache, std::string_view text);

class Silbentrennung {
 public:
  // One pattern a line, "." for a word's edge; lines that begin with "%" are comments.
  explicit Silbentrennung(std::string_view muster);

  std::vector<int> stellen(std::u16string_view wort) const;             // of letters alone
  std::vector<Trennstelle> stellenImText(std::string_view wort) const;  // with punctuation and hyphens

 private:
  std::unordered_map<std::u16string, std::vector<char>> _muster{};  // the digit before each letter, and after the last
  size_t _laengstes = 0;
};

}  // namespace ostrel
