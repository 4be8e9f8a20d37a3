// Pages in the order in which they were typed: "3, 1-2". Indices count from 0. For selections, where order does not
// matter, there is `bereichLesen`.
#pragma once
#include <string_view>
#include <vector>

namespace ostrel {

struct SeitenSpanne {
  int von = 0, bis = 0;  // from 1, both belong to it
};

// All throw FormatFehler with a sentence for the user. `ungueltig` {0}: the piece; `ausserhalb` {0}: the number of
// pages, {1}: the piece.
std::vector<SeitenSpanne> seitenSpannenLesen(std::string_view text, int seitenzahl, std::string_view ungueltig,
                                             std::string_view ausserhalb);
std::vector<int> druckSeitenLesen(std::string_view text, int seitenzahl);

}  // namespace ostrel
