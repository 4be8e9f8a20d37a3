// Names are often typed without their accents, or in other letters: "Zolkiewski", "Mueller".
#pragma once
#include <string>
#include <string_view>

#include "grund/lesetext.h"

namespace ostrel {

class AndereSchreibweisen {
 public:
  explicit AndereSchreibweisen(std::u16string_view begriff);
  // Whether the text has the term more often than it was typed.
  bool stehenIn(std::u16string_view text) const;

 private:
  Suchbegriff _genau, _ohneAkzente, _ausgeschrieben;
};

}  // namespace ostrel
