// Descriptions of pictures, addresses and descriptions of links, names of layers and page labels may repeat what was
// redacted on the pages.
#pragma once
#include "data/modell/text/geschwaerzter_text.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

int geschwaerztesFinden(const PdfObjekte& roh, const GeschwaerzterText& text);  // how many objects do
void geschwaerztesTilgen(PdfRoh& roh, const GeschwaerzterText& text);

}  // namespace ostrel
