// Measuring pages on the worker. Loading a page means parsing its content, so it is done in short portions.
#pragma once
#include <vector>

#include "engine/pdfium.h"
#include "engine/seite_pdfium.h"

namespace ostrel {

struct Seitenmass {
  int index = 0;
  PdfPagePdfium::Mass mass;  // width and height are 0 for a page that PDFium cannot load
  bool anmerkungen = false;  // anything but plain links
};

struct Messung {
  std::vector<Seitenmass> seiten;
  int gesamt = 0;  // pages of the document
};

struct Messauftrag {
  std::vector<int> indizes;  // in this order; those that the document lacks are left out
  int ms = 0;                // stop after this time, but not before the first page; 0: never
};

Messung seitenMessen(FPDF_DOCUMENT dokument, const Messauftrag& auftrag);

}  // namespace ostrel
