// PDFium's rectangles as ours.
#pragma once
#include "engine/pdfium.h"
#include "grund/geometrie.h"

namespace ostrel {

inline PdfRechteck pdfRechteck(const FS_RECTF& r) {
  return PdfRechteck::ausPunkten(PdfPunkt{r.left, r.bottom}, PdfPunkt{r.right, r.top});
}

// What the clips of an object leave of the page. PDFium forgets those that cut nothing off: then it has no bounds.
PdfRechteck rahmenVon(FPDF_PAGEOBJECT objekt);

}  // namespace ostrel
