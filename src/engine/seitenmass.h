// Measuring pages. Loading one means parsing its content: drawing processes do it, or the worker in short portions.
#pragma once
#include <vector>

#include "engine/pdfium.h"
#include "engine/seite_pdfium.h"

namespace ostrel {

struct Seitenmass {
  int index = 0;
  PdfPagePdfium::Mass mass;  // width and height are 0 for a page that PDFium cannot load
};

struct Messung {
  std::vector<Seitenmass> seiten;
  int gesamt = 0;  // pages of the document
};

Seitenmass seiteMessen(FPDF_PAGE seite, int index);

}  // namespace ostrel
