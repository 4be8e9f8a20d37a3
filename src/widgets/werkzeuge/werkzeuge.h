// What tools are called and look like wherever they are offered: icon and name of each kind of annotation, the colours
// and widths to choose from, and how a drawing scale is written.
#pragma once
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace werkzeuge {
struct Farbwahl {
  Farbe farbe;
  std::string_view name;  // for `tr`
};
struct Breitenwahl {
  double breite;  // points
  std::string_view name;
};
inline constexpr Farbwahl farben[] = {{0xFFD32F2F, trSpaeter("Rot")},
                                      {0xFF1565C0, trSpaeter("Blau")},
                                      {0xFF2E7D32, trSpaeter("Grün")},
                                      {0xFFEF6C00, trSpaeter("Orange")},
                                      {0xFF000000, trSpaeter("Schwarz")}};
inline constexpr Farbwahl markerFarben[] = {{0xFFFFEB3B, trSpaeter("Gelb")},
                                            {0xFF9CE26A, trSpaeter("Grün")},
                                            {0xFF7FD3FF, trSpaeter("Blau")},
                                            {0xFFFF9AD8, trSpaeter("Pink")},
                                            {0xFFFFB74D, trSpaeter("Orange")}};
inline constexpr Breitenwahl breiten[] = {{1, trSpaeter("Dünn")}, {2, trSpaeter("Mittel")}, {4, trSpaeter("Dick")}};
inline constexpr double deckkraft[] = {1, 0.8, 0.6, 0.4, 0.2};
}  // namespace werkzeuge

struct ArtBeschreibung {
  std::string symbol, name;  // translated
};
ArtBeschreibung beschreibung(AnmerkungsArt art);

}  // namespace ostrel
