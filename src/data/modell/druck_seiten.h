// Pages in the order in which they were typed: "3, 1-2". Indices count from 0. For selections, where order does not
// matter, there is `bereichLesen`.
#pragma once
#include <string_view>
#include <vector>

namespace ostrel {

// Both throw FormatFehler with a sentence for the user.
std::vector<int> druckSeitenLesen(std::string_view text, int seitenzahl);
std::vector<int> wiederholSeitenLesen(std::string_view text, int seitenzahl);  // also "alle", "gerade", "ungerade"

}  // namespace ostrel
