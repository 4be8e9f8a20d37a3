/*
 * Keeps a measuring area in step with page content that is moved or scaled, and tells how many
 * metres a named unit has. Both methods return a changed copy. An area without a rectangle stands
 * for the whole page and stays without one.
 */
#include "data/modell/seiten/messbereich.h"

#include "grund/text.h"

namespace ostrel {

Messbereich Messbereich::verschoben(double dx, double dy) const {
  Messbereich neu = *this;
  if (bereich) neu.bereich = bereich->verschoben(dx, dy);
  return neu;
}

Messbereich Messbereich::transformiert(double f, double dx, double dy) const {
  Messbereich neu = *this;
  // Content at half size stands for twice the length per point: 1 : 100 with f = 0.5 becomes 1 :
  // 200. `f` must not be 0.
  neu.massstab /= f;
  // Scaled about the origin first, then shifted, so the shift itself is not scaled: left 10 with f
  // = 0.5 and dx = 10 gives 15.
  if (bereich)
    neu.bereich =
        PdfRechteck{bereich->links * f, bereich->unten * f, bereich->rechts * f, bereich->oben * f}.verschoben(dx, dy);
  return neu;
}

std::optional<double> meterJeEinheit(std::string_view einheit) {
  // Keys must be in lower case, since the lookup lowers its input. A "pt" is 0.0254 / 72, and
  // "ft-in" counts in feet.
  static const std::map<std::string, double, std::less<>> einheiten{
      {"m", 1},
      {"meter", 1},
      {"metre", 1},
      {"meters", 1},
      {"mm", 0.001},
      {"millimeter", 0.001},
      {"cm", 0.01},
      {"zentimeter", 0.01},
      {"centimeter", 0.01},
      {"dm", 0.1},
      {"km", 1000},
      {"kilometer", 1000},
      {"in", 0.0254},
      {"inch", 0.0254},
      {"inches", 0.0254},
      {"\"", 0.0254},
      {"ft", 0.3048},
      {"feet", 0.3048},
      {"foot", 0.3048},
      {"'", 0.3048},
      {"yd", 0.9144},
      {"yard", 0.9144},
      {"yards", 0.9144},
      {"mi", 1609.344},
      {"mile", 1609.344},
      {"miles", 1609.344},
      {"pt", 0.00035277777777777776},
      {"metres", 1},
      {"millimeters", 0.001},
      {"millimetre", 0.001},
      {"millimetres", 0.001},
      {"centimeters", 0.01},
      {"centimetre", 0.01},
      {"centimetres", 0.01},
      {"kilometers", 1000},
      {"kilometres", 1000},
      {"ft-in", 0.3048},
  };
  const auto i = einheiten.find(klein(getrimmt(einheit)));
  return i == einheiten.end() ? std::nullopt : std::optional(i->second);
}

}  // namespace ostrel
