// Columns of text that a file writes one after the other.
#pragma once
#include <vector>

#include "data/export/word_export.h"

namespace ostrel {

class Seitenaufbau;

// Short lines beside a text, as the side bar of a curriculum has them, may stand on the same height as its lines, and
// look like the rows of a table. The file tells: it has one column as a whole, and then the other. `folge`: as in
// absaetze_lesen.h; `weg`: lines that do not count.
std::vector<Satzspiegel> geschriebeneSpalten(const Seitenaufbau& aufbau, const std::vector<int>& folge,
                                             const std::vector<bool>& weg);

// Whether one of these stands on the left of such a gap, and the other one on its right.
bool trennt(const Satzspiegel& spiegel, const PdfRechteck& links, const PdfRechteck& rechts);

}  // namespace ostrel
