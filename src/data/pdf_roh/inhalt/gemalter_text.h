// The text of contents that PDFium does not read as part of a page, as their fonts tell it: letters without any layout.
#pragma once
#include <string>

#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

// `dazwischen` stands between what single operators show: parts of words, or lines.
std::string gemalterText(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view dazwischen = {});

}  // namespace ostrel
