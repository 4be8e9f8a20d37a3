// Takes out of the tag structure what belongs to pages and annotations that are gone, or whose text must not be
// repeated there.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_nachtrag.h"

namespace ostrel {

// Both as the objects that they are.
void tagsStutzen(PdfRoh& roh, const std::unordered_set<int>& seiten, const std::unordered_set<int>& annotationen = {});

}  // namespace ostrel
