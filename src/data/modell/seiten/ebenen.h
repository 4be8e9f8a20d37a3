// The document's layers: names in order, each shown or hidden.
#pragma once
#include <string>
#include <vector>

namespace ostrel {

struct Ebene {
  std::string name;
  bool sichtbar = true;
  bool operator==(const Ebene&) const = default;
};
using Ebenen = std::vector<Ebene>;  // names are unique

}  // namespace ostrel
