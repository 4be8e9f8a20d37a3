// Gives fonts that a file only names the data of the system's font of the same measures: for files that must look the
// same everywhere.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// For jobs of the engine's worker. Fonts for which the system has nothing that fits stay as they are: text may not
// move, so each letter in use must be as wide as the file says.
void schriftenEinbetten(PdfRoh& roh);

}  // namespace ostrel
