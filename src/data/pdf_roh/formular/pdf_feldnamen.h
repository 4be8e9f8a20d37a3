// Two forms in one document must not share names: fields of one name show one value.
#pragma once
#include <set>
#include <string>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Gives every top-level field whose name is taken a free one, also in the scripts that calculate with it.
void feldnamenFreimachen(PdfRoh& roh, const std::set<std::string>& vergeben);

}  // namespace ostrel
