// Points of a page that is shown turned.
#pragma once
#include "grund/geometrie.h"

namespace ostrel {

// Where the point of the turned page lies on the page as it is; both count from the lower left corner.
inline PdfPunkt zurueckgedreht(PdfPunkt p, double breite, double hoehe, int viertel) {
  switch (viertel & 3) {
    case 1:
      return {breite - p.y, p.x};
    case 2:
      return {breite - p.x, hoehe - p.y};
    case 3:
      return {p.y, hoehe - p.x};
    default:
      return p;
  }
}

}  // namespace ostrel
