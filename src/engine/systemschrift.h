// Fonts of the system for text whose fonts a document does not bring along, as fontconfig chooses them.
#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "engine/schriften.h"

namespace ostrel {

struct Systemschrift {
  std::string familie;
  std::span<const uint8_t> datei;  // stays mapped as long as the program runs
  size_t versatz = 0;              // of this font's tables in a collection
  bool sammlung = false;
};

// The font that was asked for or the one nearest to it that has the letters. None when PDFium's built-in ones serve
// better, or when no font has them. For drawing (`zeichnen`) they also serve where the system lacks the measures.
const Systemschrift* systemschriftFuer(const PdfFontQuery& anfrage, bool zeichnen = false);

}  // namespace ostrel
