// Amounts, dates, telephone and other numbers as people write them, also those of houses in their street: which
// spellings mean the same one.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/muster.h"

namespace ostrel {

struct Nummer {
  Muster muster;                             // for texts that were folded like the term
  std::vector<std::u16string> ziffern = {};  // the digits of a text must have one of these; none: any text may have it
  bool inSpalten = false;                    // its parts may stand in cells side by side

  bool moeglich(std::u16string_view alleZiffern) const;
};
// Nothing for terms that are no number or have one spelling only. `zumErsetzen`: nothing that can mean something else
// ("1.108"), and no part of an address or a file's name.
std::optional<Nummer> nummerLesen(std::u16string_view begriff, bool zumErsetzen);

// What may be the same: a date that can be two days, an amount without its currency, the account of an IBAN, a
// telephone number without its area code.
std::optional<Muster> aehnlicheNummern(std::u16string_view begriff);

// In all languages of the program, in full and in short, and in Polish; parts of a pattern.
extern const std::array<std::string_view, 12> MONATSNAMEN;

}  // namespace ostrel
