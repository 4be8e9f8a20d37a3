// The passes of a save that write what belongs to the document or its pages as a whole.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Paints a colour (RGB, by page index) below the content of pages.
void papierUnterlegen(PdfRoh& roh, const std::map<int, uint32_t>& farben);
void tabReihenfolgeSchreiben(PdfRoh& roh, std::string_view tabs);                // "R", "C" or "S", for all pages
void seitenbeschriftungenSchreiben(PdfRoh& roh, const PdfWert& beschriftungen);  // see pageLabelsDict
// A new information dictionary: the entries that hold a text, by their keys without "/".
void metadatenSchreiben(PdfRoh& roh, const std::map<std::string, std::string>& metadaten);

}  // namespace ostrel
