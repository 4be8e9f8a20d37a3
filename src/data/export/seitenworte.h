// The words of a page with their places, for those who compare a copy with it.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

// Letters and digits only: blanks, hyphens, dots to write on, raised marks and strokes that lengthen words come and go.
std::u16string wortkern(std::u16string_view text);

struct Seitenwort {
  std::u16string kern{};
  std::string text{};            // as printed
  PdfRechteck ort{};             // upright, of its letters and digits; of its signs where it has no others
  PdfRechteck ganz{};            // the same of all its signs
  bool quer = false;             // it runs otherwise than most
  bool ohneLeerzeichen = false;  // the file has none before it, though it has some elsewhere

  bool hatKomma() const;   // between digits, or a dot
  bool istBetrag() const;  // "12,50", "1.234.50-", "(7.00)"
};
std::vector<Seitenwort> seitenworte(const PdfPageRawText& seite);

int haeufigsteDrehung(const PdfPageRawText& seite);  // of its letters, in quarter turns to the left

}  // namespace ostrel
