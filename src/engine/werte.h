// The engine's small values: rectangles and points of PDF page space (points, y upwards) and enumerations.
// Unless said otherwise, coordinates are those of the unrotated page, from the lower left corner of its visible box.
#pragma once
#include <span>
#include <string>

#include "grund/fehler.h"

namespace ostrel {

class PdfPage;

// The position of a member is the number of clockwise quarter turns.
enum class PdfPageRotation { none, clockwise90, clockwise180, clockwise270 };
enum class PdfAnnotationRenderingMode { none, annotation, annotationAndForms };
enum class PdfTextDirection { ltr, rtl, vrtl, unknown };  // vrtl: a vertical line

struct PdfPoint {
  double x = 0, y = 0;

  // Turns with the page by clockwise quarter turns (any number): with the page's own rotation, into the coordinates of
  // the page as displayed. `rotateReverse` turns back.
  PdfPoint rotate(int quarterTurns, const PdfPage& page) const;
  PdfPoint rotateReverse(int quarterTurns, const PdfPage& page) const;
  PdfPoint differenceTo(PdfPoint other) const { return {other.x - x, other.y - y}; }
  bool operator==(const PdfPoint&) const = default;
};

struct PdfRect {
  double left = 0, top = 0, right = 0, bottom = 0;

  double width() const { return right - left; }
  double height() const { return top - bottom; }
  bool isEmpty() const { return !(left < right && bottom < top); }
  PdfPoint center() const { return {(left + right) / 2, (top + bottom) / 2}; }
  bool containsPoint(PdfPoint p) const { return left <= p.x && p.x <= right && bottom <= p.y && p.y <= top; }
  double distanceSquaredTo(PdfPoint p) const;  // 0 inside; to the nearest point of the rectangle otherwise
  PdfRect rotate(int quarterTurns, const PdfPage& page) const;
  bool operator==(const PdfRect&) const = default;
};

// The smallest rectangle around all of these; throws when there are none.
PdfRect boundingRect(std::span<const PdfRect> rects);

std::string text(const PdfRect& rect);
std::string text(const PdfPoint& point);

}  // namespace ostrel
