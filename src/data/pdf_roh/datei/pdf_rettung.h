// Downloads that broke off at their very end lack the table of objects, without which PDFium opens nothing. As long as
// all of their objects are there, nothing is lost.
#pragma once
#include <optional>

#include "data/pdf_roh/datei/pdf_datei.h"

namespace ostrel {

// The same document with a table; nothing when anything else is missing.
std::optional<Bytes> mitEndeVersehen(const std::shared_ptr<const PdfDatei>& datei);

}  // namespace ostrel
