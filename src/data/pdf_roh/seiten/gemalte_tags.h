// Fields that have been painted into their page: the tags that named them hold what was painted.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// `gemalt`: the annotations, which are still there as objects. PDFium has painted them by one form on the page.
void gemaltesTaggen(PdfRoh& roh, int seite, const std::unordered_set<int>& gemalt);

}  // namespace ostrel
