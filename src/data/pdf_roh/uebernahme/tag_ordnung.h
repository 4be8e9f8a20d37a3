// The tag structure as a whole: which pages have tags, and in which order it reads them.
#pragma once
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// The pages with content of which no tag says anything, by index. Programs that go by tags pass over them.
std::vector<int> seitenOhneTags(const PdfObjekte& roh);

// A file has one tag "Document" that holds all others: where the first of these topmost tags is one, it takes the rest,
// and those of other documents become its parts.
void unterEinDokument(PdfRoh& roh, int wurzel);

// After pages have come or moved: the topmost tags stand in the order of their pages. `vorher`: the pages as they stood
// before. What was in another order then was meant so, and stays.
void tagsOrdnen(PdfRoh& roh, const std::vector<int>& vorher);

}  // namespace ostrel
