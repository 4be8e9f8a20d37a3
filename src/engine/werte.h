// The engine's small values: enumerations, and points of pages that are shown turned.
// Unless said otherwise, coordinates are those of the unrotated page, from the lower left corner of its visible box.
#pragma once
#include <span>

#include "grund/fehler.h"
#include "grund/geometrie.h"

namespace ostrel {

class PdfPage;

// The position of a member is the number of clockwise quarter turns.
enum class PdfPageRotation { none, clockwise90, clockwise180, clockwise270 };
enum class PdfAnnotationRenderingMode { none, annotation, annotationAndForms };
enum class PdfTextDirection { ltr, rtl, vrtl, unknown };  // vrtl: a vertical line

// Turns with the page by clockwise quarter turns (any number): with the page's own rotation, into the coordinates of
// the page as displayed. `rotateReverse` turns back.
PdfPunkt rotate(PdfPunkt p, int quarterTurns, const PdfPage& page);
PdfPunkt rotateReverse(PdfPunkt p, int quarterTurns, const PdfPage& page);

// The smallest rectangle around all of these, whatever is no number left out; throws when there are none.
PdfRechteck boundingRect(std::span<const PdfRechteck> rects);

}  // namespace ostrel
