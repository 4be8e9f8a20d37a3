// A dictionary as it is written, cut into its entries. Passes over tens of thousands of objects look at them this way,
// and parse only what they change.
#pragma once
#include <string_view>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

struct PdfStueck {
  std::string_view schluessel, wert;  // escapes and all
  bool verweise = false;              // the value refers to other objects
};

struct PdfStuecke {
  Bytes text;  // keeps the pieces alive
  std::vector<PdfStueck> liste;

  // The value; empty when the key is missing.
  std::string_view operator[](std::string_view schluessel) const {
    for (const PdfStueck& s : liste) {
      if (s.schluessel == schluessel) return s.wert;
    }
    return {};
  }
};

}  // namespace ostrel
