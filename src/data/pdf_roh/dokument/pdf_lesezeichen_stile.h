// Colours, weights and open branches of the bookmarks, which the engine does not report.
#pragma once
#include <functional>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// Calls f(entry, level) for every bookmark, in tree order. Damaged outlines are followed as far as they go.
void gliederungDurchlaufen(const PdfObjekte& roh,
                           const std::function<void(const PdfWert& eintrag, int tiefe, int nummer)>& f);
LesezeichenStil lesezeichenStil(const PdfObjekte& roh, const PdfWert& eintrag);

}  // namespace ostrel
