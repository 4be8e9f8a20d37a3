// Takes out of the tag structure what belongs to pages that are gone, or whose text must not be repeated there.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_nachtrag.h"

namespace ostrel {

void tagsStutzen(PdfRoh& roh, const std::unordered_set<int>& seiten);  // page objects

}  // namespace ostrel
