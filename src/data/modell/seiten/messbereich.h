// A part of a page that is drawn to a known scale, such as the plan on a drawing sheet.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

struct Messbereich {
  double massstab = 100;                 // 1 : massstab, finite and above 0
  std::optional<PdfRechteck> bereich{};  // from the lower left corner of the page's box; none: the whole page
  std::string name{};

  Messbereich verschoben(double dx, double dy) const;
  Messbereich transformiert(double faktor, double dx, double dy) const;  // the page's content was scaled

  bool operator==(const Messbereich&) const = default;
};

using Messbereiche = std::map<int, std::vector<Messbereich>>;  // by page index from 0

// Metres in one of these ("mm", "ft", …), as measure dictionaries name their units.
std::optional<double> meterJeEinheit(std::string_view einheit);

}  // namespace ostrel
