// Gives fonts that a file only names the data of the system's font of the same measures: for files that must look the
// same everywhere.
#pragma once
#include <functional>
#include <set>
#include <string>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// For jobs of the engine's worker. Fonts for which the system has nothing that fits stay as they are: text may not
// move, so each letter in use must be as wide as the file says.
// `welche` chooses among them by name (none: all). Answers the names of those that have their data now.
std::set<std::string> schriftenEinbetten(PdfRoh& roh, const std::function<bool(const std::string&)>& welche = {});

}  // namespace ostrel
