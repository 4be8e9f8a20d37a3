// Page labels as the number tree that a PDF's catalog holds under /PageLabels.
#pragma once
#include <vector>

#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdf_roh/datei/pdf_wert.h"

namespace ostrel {

PdfWert pageLabelsDict(const std::vector<LabelBereich>& bereiche);

}  // namespace ostrel
