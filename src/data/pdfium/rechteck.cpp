/*
 * Reduces the clip paths of a page object to one rectangle: the box around the points of each
 * path, intersected over all paths.
 */
#include "data/pdfium/rechteck.h"

#include <optional>

#include "data/pdfium/rohe_seite.h"

namespace ostrel {

PdfRechteck rahmenVon(FPDF_PAGEOBJECT objekt) {
  PdfRechteck aus{-1e9, -1e9, 1e9, 1e9};
  const FPDF_CLIPPATH clip = FPDFPageObj_GetClipPath(objekt);
  for (int i = 0, n = clip ? FPDFClipPath_CountPaths(clip) : 0; i < n; ++i) {
    std::optional<PdfRechteck> hier;
    for (int j = 0, m = FPDFClipPath_CountPathSegments(clip, i); j < m; ++j) {
      float x = 0, y = 0;
      FPDFPathSegment_GetPoint(FPDFClipPath_GetPathSegment(clip, i, j), &x, &y);
      const auto punkt = PdfRechteck::ausPunkten(PdfPunkt{x, y}, PdfPunkt{x, y});
      hier = hier ? hier->vereint(punkt) : punkt;
    }
    // A path without points changes nothing; without any clip the bounds stay at 1e9 either way.
    if (hier) aus = gemeinsam(aus, *hier);
  }
  return aus;
}

}  // namespace ostrel
