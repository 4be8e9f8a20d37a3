// What numbers are called where they stand: "Kundennummer 0345 678901" is no telephone. In the languages of the program,
// in French and in Polish.
#pragma once
#include <string_view>

namespace ostrel {

// Whether the words that end here name a number that nobody can ring up. `wieTelefon`: it is written as those are, so
// that only names count that are known.
bool nenntAndereNummer(std::u16string_view davor, bool wieTelefon);

// Whether they name a telephone.
bool nenntTelefon(std::u16string_view davor);

// What a table's heading or the name of a field says of its numbers: "Zählernr." for "Zählernr. (alt)", "Telefon" for
// "Rufnummer privat" and "Telefonnu", which a narrow column cuts off. Empty: nothing.
std::u16string_view nummernname(std::u16string_view ueberschrift);

}  // namespace ostrel
