// Between PDFium's rectangles (left, top, right, bottom) and ours, which count from the lower left corner.
#pragma once
#include "engine/werte.h"
#include "grund/geometrie.h"

namespace ostrel {

template <class R>  // PdfRect or FS_RECTF
PdfRechteck pdfRechteck(const R& r) {
  return PdfRechteck::ausPunkten(PdfPunkt{r.left, r.bottom}, PdfPunkt{r.right, r.top});
}
inline PdfRect pdfRect(const PdfRechteck& r) { return {r.links, r.oben, r.rechts, r.unten}; }

}  // namespace ostrel
