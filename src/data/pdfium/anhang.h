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
};
using AnhangPtr = std::shared_ptr<const Anhang>;  // compared by identity

}  // namespace ostrel
