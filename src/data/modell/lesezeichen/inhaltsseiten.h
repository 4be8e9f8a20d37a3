// Where each line of a table of contents stands on the sheets that are put before a document.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen_zeilen.h"

namespace ostrel {

struct VerzeichnisEintrag {
  int blatt = 0;  // from 0
  bool fett = false;
  std::optional<int> seite{};  // in the document as it is before the sheets are put in
  std::string titel{};
  double x = 0, y = 0;  // points from the left and the upper edge
};
struct Verzeichnis {
  int blaetter = 1;
  std::vector<VerzeichnisEintrag> eintraege{};
  double zeilenhoehe = 17.05;
};
constexpr double VERZEICHNIS_RAND = 56;
Verzeichnis verzeichnisSetzen(const std::vector<LesezeichenZeile>& zeilen, double seitenhoehe);

}  // namespace ostrel
