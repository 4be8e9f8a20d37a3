// The document's layers: names in order, each shown or hidden.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct Ebene {
  std::string name;  // in the opened file
  bool sichtbar = true;
  int wahl = 0;             // layers that share a number are a choice: one of them is shown at a time. 0: none
  std::string neuerName{};  // from the next save on: the old one must not be told any more

  const std::string& titel() const { return neuerName.empty() ? name : neuerName; }
  bool heisst(std::string_view n) const { return n == name || (!neuerName.empty() && n == neuerName); }
  bool operator==(const Ebene&) const = default;
};
using Ebenen = std::vector<Ebene>;  // names are unique

// What was on the hidden ones is gone, and their names must not tell it: they get plain ones.
void geleerteUmbenennen(Ebenen& ebenen);
void umbenennen(Ebenen& ebenen, Ebene& e, std::string_view neu);  // no two become one
bool umbenannt(const Ebenen& ebenen);                             // any of them

}  // namespace ostrel
