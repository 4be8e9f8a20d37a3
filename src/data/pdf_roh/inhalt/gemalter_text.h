// The text of contents that PDFium does not read as part of a page, as their fonts tell it: letters without any layout.
#pragma once
#include <string>

#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

// How much the fonts tell: some call their letters by codes of their own, or only those of English as others do.
struct Schriftkunde {
  bool ascii = true, alles = true;
  std::string sicher{};  // the letters of English that are sure
  size_t anzahl = 0;     // of all letters
};

// `dazwischen` stands between what single operators show: parts of words, or lines.
std::string gemalterText(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view dazwischen = {},
                         Schriftkunde* kunde = nullptr);

// Whether the codes of a font may mean other letters than usual.
bool hatEigeneZeichen(const PdfObjekte& roh, const PdfWert& schrift);

}  // namespace ostrel
