// Fields and typed texts that have been painted into their page: the tags that named the fields hold what was painted,
// and texts get tags of their own.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// `gemalt`: the annotations by their objects in `vorher`, the same file before. PDFium has painted them by one form on
// the page, and keeps fields alone.
void gemaltesTaggen(PdfRoh& roh, const PdfObjekte& vorher, int seite, const std::unordered_set<int>& gemalt);

}  // namespace ostrel
