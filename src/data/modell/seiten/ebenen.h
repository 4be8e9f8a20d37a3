// The document's layers: names in order, each shown or hidden.
#pragma once
#include <string>
#include <vector>

namespace ostrel {

struct Ebene {
  std::string name;
  bool sichtbar = true;
  int wahl = 0;  // layers that share a number are a choice: one of them is shown at a time. 0: none
  bool operator==(const Ebene&) const = default;
};
using Ebenen = std::vector<Ebene>;  // names are unique

}  // namespace ostrel
