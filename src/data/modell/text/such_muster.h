// What search and replace take into account, and the pattern that finds a term accordingly.
#pragma once
#include <string>
#include <string_view>

namespace ostrel {

struct ErsetzenOptionen {
  bool grossKlein = false;  // case must match
  bool ganzesWort = false;
  bool diakritikIgnorieren = false;  // "a" also finds "ä" and "á"
  // Where texts are replaced.
  bool seitentext = true, lesezeichen = true, kommentare = true, felder = true;
  bool operator==(const ErsetzenOptionen&) const = default;
};

char32_t ohneHochstellung(char32_t c);  // most programs raise a common digit for "m²"; others stay as they are

// For `Muster`, which is told about `grossKlein` by its own option.
std::string suchMusterText(std::string_view begriff, const ErsetzenOptionen& optionen);

}  // namespace ostrel
