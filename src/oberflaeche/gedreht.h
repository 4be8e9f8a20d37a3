// Surfaces whose content lies turned, in quarter turns clockwise.
#pragma once
#include <cairo.h>

namespace ostrel {

// From the content, whose upper left corner is its origin, into a surface of this size.
inline cairo_matrix_t gedrehteFlaeche(int viertel, double breite, double hoehe) {
  switch (viertel & 3) {
    case 1:
      return {0, 1, -1, 0, breite, 0};
    case 2:
      return {-1, 0, 0, -1, breite, hoehe};
    case 3:
      return {0, -1, 1, 0, 0, hoehe};
    default:
      return {1, 0, 0, 1, 0, 0};
  }
}

}  // namespace ostrel
