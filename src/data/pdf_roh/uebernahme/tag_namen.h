// Names in the tag structure: of kinds of tags ("/RoleMap"), of their styles ("/ClassMap"), of single ones ("/ID").
#pragma once
#include <memory>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Those that mean something else in one of the other files get free ones. The topmost tags say which language the
// file's catalogue names: it does not come along.
void tagsTrennen(PdfRoh& roh, const std::vector<std::shared_ptr<const PdfDatei>>& andere);

}  // namespace ostrel
