// A recognised line of a scanned page, laid over its picture as invisible text.
#pragma once
#include <string>

#include "grund/geometrie.h"

namespace ostrel {

struct OcrZeile {
  PdfRechteck rechteck{};
  std::string text{};

  bool operator==(const OcrZeile&) const = default;
};

}  // namespace ostrel
