// What a file itself says of a page: which texts are one paragraph, and in which cell of a table they stand. Word,
// browsers and newer office programs write it as tags. Where it speaks, nobody needs to guess from places.
#pragma once
#include <unordered_map>

#include "engine/pdfium.h"

namespace ostrel {

class Seitenstruktur {
 public:
  struct Ort {
    int absatz = 0;                           // texts with another number are another paragraph, entry or cell
    int tabelle = -1, reihe = 0, spalte = 0;  // the innermost table around it; -1: none. Rows count on over tables
    int spalten = 1, reihen = 1;              // that its cell covers
    bool benannt =
        false;  // by a tag for paragraphs or cells: those for sections say nothing, browsers use them for all
  };
  Seitenstruktur() = default;
  explicit Seitenstruktur(FPDF_PAGE seite);

  bool leer() const { return _orte.empty(); }
  const Ort* von(FPDF_PAGEOBJECT objekt) const;  // null where the file says nothing
  // How many columns this row has. Some programs leave out cells that are empty.
  int breite(int reihe) const;

 private:
  std::unordered_map<int, Ort> _orte{};     // by the number of the marked content
  std::unordered_map<int, int> _breiten{};  // of rows
};

}  // namespace ostrel
