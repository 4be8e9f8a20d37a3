// The bar below the pages: where the reader is, page by page, layout, grid, magnifier and zoom. It follows the viewer
// by itself, so that turning pages builds nothing else anew.
#pragma once
#include <optional>
#include <string>

#include "betrachter/betrachter.h"

namespace ostrel {

struct StatusleisteArt {
  BetrachterSteuerung betrachter;
  int seitenzahl = 0;
  std::function<std::optional<std::string>(int seite)> beschriftung;  // page labels
  Rueckruf<> seiteWaehlen;                                            // the page indicator was pressed
  SeitenLayout layout = SeitenLayout::einzeln;
  Rueckruf<SeitenLayout> layoutWaehlen;
  bool raster = false, lupe = false;
  Rueckruf<> rasterUmschalten, lupeUmschalten;
};
Knoten Statusleiste(StatusleisteArt art);

}  // namespace ostrel
