// What is the same name for people, though no search would say so: "Zolkiewski", "Mueller", "Lovelace, Ada".
#pragma once
#include <string>
#include <string_view>

#include "grund/lesetext.h"

namespace ostrel {

class AndereSchreibweisen {
 public:
  explicit AndereSchreibweisen(std::u16string_view begriff);
  // Whether the text has the term more often than it was typed. `erkannt`: text recognition has read it.
  bool stehenIn(std::u16string_view text, bool erkannt = false) const;
  // With the last name first, as in lists.
  Stellenliste umgestellt(std::u16string_view text) const;

 private:
  Suchbegriff _genau, _ohneAkzente, _ausgeschrieben, _langesS, _umgestellt, _umgestelltAusgeschrieben;
};

}  // namespace ostrel
