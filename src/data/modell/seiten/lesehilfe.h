// What screen readers and title bars need of a document: its language, and whether its title stands for its file name.
#pragma once
#include <string>

namespace ostrel {

struct Lesehilfe {
  std::string sprache{};
  bool titelAnzeigen = false;
  bool operator==(const Lesehilfe&) const = default;
};

}  // namespace ostrel
