// Words, characters and lines of a text.
#pragma once
#include <string_view>

namespace ostrel {

struct TextZaehlung {
  int woerter = 0, zeichen = 0, ohneLeerraum = 0, zeilen = 0;
  bool operator==(const TextZaehlung&) const = default;
};
TextZaehlung textZaehlen(std::string_view text);

}  // namespace ostrel
