// Makes room below a text that has grown.
#pragma once
#include <map>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

// In coordinates in which the lines run to the right.
struct Platzstueck {
  int index = 0;  // among the page's objects
  PdfRechteck rahmen{};
};
struct Platzbedarf {
  PdfRechteck text{};     // what has grown, as it was
  double wachstum = 0;    // how far its last line has moved down
  double abstand = 0;     // between its lines
  double groesse = 0;     // of its font
  double seitenende = 0;  // the lower edge of the page
};

// How far each object moves down, up to the next gap that is wide enough. `alle` is what stands on the page beside the
// text. Lines stay whole, and pictures and frames go with the text around them; at the end of the page all draw closer.
std::map<int, double> platzSchaffen(std::vector<Platzstueck> alle, const Platzbedarf& bedarf);

}  // namespace ostrel
