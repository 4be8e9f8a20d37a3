// A file that travels inside the document.
#pragma once
#include <memory>
#include <optional>
#include <string>

#include "grund/bytes.h"

namespace ostrel {

struct Anhang {
  std::string name;
  Bytes daten;
  std::string beschreibung{};
  std::optional<int> seite{};  // index of the page whose file-attachment annotation holds it; none: the document itself
  int stelle = -1;             // in the list of the file that it was read from
};
using AnhangPtr = std::shared_ptr<const Anhang>;  // compared by identity

}  // namespace ostrel
