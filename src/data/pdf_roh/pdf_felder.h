// The fields of a form beyond their widgets.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/pdf_nachtrag.h"

namespace ostrel {

// After widgets were taken off their pages: fields that have none left go, from the form as from the fields above them.
void felderOhneWidgets(PdfRoh& roh, const std::unordered_set<int>& widgets);

}  // namespace ostrel
