// How large one unit of a page is. PDFium takes it for a point, but very large sheets say otherwise (/UserUnit).
#pragma once
#include <vector>

#include "engine/seite.h"

namespace ostrel {

class PdfObjekte;

double punkteJeEinheit(const PdfPagePtr& seite);
void punkteJeEinheitMerken(const PdfPagePtr& seite, double punkte);  // by who reads the file, before anybody asks
void einheitenLesen(const PdfObjekte& roh, const std::vector<PdfPagePtr>& seiten);

}  // namespace ostrel
