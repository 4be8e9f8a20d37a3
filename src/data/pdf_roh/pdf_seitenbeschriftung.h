// Page labels as the number tree that a PDF's catalog holds under /PageLabels.
#pragma once
#include <vector>

#include "data/modell/seitenbeschriftung.h"
#include "data/pdf_roh/pdf_wert.h"

namespace ostrel {

PdfWert pageLabelsDict(const std::vector<LabelBereich>& bereiche);

}  // namespace ostrel
