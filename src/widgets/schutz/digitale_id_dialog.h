// Makes a self-signed digital ID and puts it among the user's own.
#pragma once
#include <optional>
#include <string>

#include "data/signatur/id_speicher.h"

namespace ostrel {

struct NeueId {
  DigitaleId id;
  Kennwort kennwort;
};
Aufgabe<std::optional<NeueId>> digitaleIdErstellenDialog(std::string name);

}  // namespace ostrel
