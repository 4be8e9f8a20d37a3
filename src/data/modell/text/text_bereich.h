// Raised and lowered stretches of a text while it is edited, as ranges beside the plain text. Positions are UTF-16
// units.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/text/text_marken.h"

namespace ostrel {

struct TextBereich {
  int von = 0;
  int bis = 0;                     // exclusive
  TextLage lage = TextLage::hoch;  // never `normal`

  bool operator==(const TextBereich&) const = default;
};
using TextBereiche = std::vector<TextBereich>;

TextBereiche bereicheOrdnen(TextBereiche bereiche, int laenge);  // sorted, without overlaps; the later range wins
std::string mitMarken(std::string_view text, const TextBereiche& bereiche);
std::pair<std::string, TextBereiche> markenLesen(std::string_view markiert);
TextBereiche bereicheNachziehen(std::string_view alt, std::string_view neu, const TextBereiche& bereiche);
// Raises or lowers the selection, or makes it normal again when it already is so.
TextBereiche lageUmschalten(const TextBereiche& bereiche, int von, int bis, TextLage lage, int laenge);

}  // namespace ostrel
