// A whole tree of bookmarks put in order: repeated ones found, some taken out, titles changed, and the pages sorted
// by what leads to them.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/lesezeichen/lesezeichen_zeilen.h"

namespace ostrel {

// Those that repeat one before, each with the one that it repeats.
std::map<size_t, size_t> lesezeichenDuplikate(const std::vector<LesezeichenZeile>& zeilen);
// Without these bookmarks. What was below one goes to the bookmark named beside it, or else moves up one level.
std::vector<Lesezeichen> lesezeichenEntfernen(const std::vector<Lesezeichen>& baum,
                                              const std::map<size_t, std::optional<size_t>>& weg);

struct TitelAenderung {
  std::string davor{}, danach{};
  std::string suchen{}, ersetzen{};           // taken literally
  bool grossKlein = false;                    // the search respects case
  std::optional<std::string> schreibweise{};  // "gross", "klein", "satz", "woerter"
};
std::string titelAendern(const std::string& titel, const TitelAenderung& aenderung);

// The new order of all pages: each top-level bookmark (pages from 0, in bookmark order) brings along the pages up to
// the next bookmarked one.
std::vector<int> seitenNachLesezeichen(const std::vector<int>& starts, int seitenzahl);

}  // namespace ostrel
