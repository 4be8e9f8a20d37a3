/*
 * Turns points between the unrotated page and the page as turned, and joins rectangles. Both
 * directions need the sides of the unrotated page, so they first undo the swap of width and height
 * that an odd quarter turn brings.
 */
#include "engine/werte.h"

#include <algorithm>
#include <cmath>

#include "engine/seite.h"
#include "grund/drehung.h"

namespace ostrel {
namespace {

struct Mass {
  double breite, hoehe;  // without the page's own rotation
  explicit Mass(const PdfPage& s)
      : breite(int(s.rotation()) % 2 ? s.height() : s.width()), hoehe(int(s.rotation()) % 2 ? s.width() : s.height()) {}
};

}  // namespace

PdfPunkt rotate(PdfPunkt p, int quarterTurns, const PdfPage& page) {
  const Mass m(page);
  // The lowest two bits allow any count: -1 becomes 3, and 5 becomes 1.
  switch (quarterTurns & 3) {
    case 1:
      // On a page 100 wide and 200 high, (10, 20) goes to (20, 90).
      return {p.y, m.breite - p.x};
    case 2:
      return {m.breite - p.x, m.hoehe - p.y};
    case 3:
      return {m.hoehe - p.y, p.x};
    default:
      return p;
  }
}

PdfPunkt rotateReverse(PdfPunkt p, int quarterTurns, const PdfPage& page) {
  const Mass m(page);
  return zurueckgedreht(p, m.breite, m.hoehe, quarterTurns);
}

PdfRechteck boundingRect(std::span<const PdfRechteck> rects) {
  PdfRechteck um = PdfRechteck::ausPunkten(std::vector<PdfPunkt>());
  for (const PdfRechteck& r : rects) {  // the order of the arguments lets a NaN pass without effect
    um.links = std::min(um.links, r.links);
    um.oben = std::max(um.oben, r.oben);
    um.rechts = std::max(um.rechts, r.rechts);
    um.unten = std::min(um.unten, r.unten);
  }
  // The left edge is still infinite when no rectangle gave a number for it.
  if (std::isinf(um.links)) throw ZustandFehler("No rects");
  return um;
}

}  // namespace ostrel
