// What was redacted on the pages may stand in descriptions of pictures, in addresses, in names of layers, articles and
// page labels: in any text of the file that people wrote.
#pragma once
#include <optional>

#include "data/modell/text/geschwaerzter_text.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Nothing: it stays as it is.
std::optional<PdfWert> wertOhne(const PdfWert& wert, const GeschwaerzterText& text);
std::optional<PdfWert> tagOhne(const PdfWert& name, const GeschwaerzterText& text);

int geschwaerztesFinden(const PdfObjekte& roh, const GeschwaerzterText& text);  // how many objects do
void geschwaerztesTilgen(PdfRoh& roh, const GeschwaerzterText& text);

}  // namespace ostrel
