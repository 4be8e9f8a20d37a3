// Colours, weights and open branches of the bookmarks, which the engine does not report.
#pragma once
#include "data/modell/lesezeichen.h"
#include "data/pdf_roh/pdf_objekte.h"

namespace ostrel {

// In tree order; never fails. `stileZuordnen` pairs them with the titles that the engine reports.
std::vector<LesezeichenStil> lesezeichenStileLesen(const PdfObjekte& roh);

}  // namespace ostrel
