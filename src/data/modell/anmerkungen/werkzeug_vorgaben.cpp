/*
 * Builds the list of presets for a kind from one table of colours. Plain colours come first, then
 * clouds where the kind can have them, then inner dimensions for measurements. Callers may rely on
 * this order, as the position is all that tells the groups apart besides the style itself.
 */
#include "data/modell/anmerkungen/werkzeug_vorgaben.h"

#include <cmath>

#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr Farbe SCHWARZ = 0xFF000000;

struct FarbVorgabe {
  Farbe farbe;
  std::string_view name, wolke, innenmass;
};
// The order of the rows is the order of the presets within each group.
constexpr std::array<FarbVorgabe, 7> FARBEN{{
    {0xFFD32F2F, trSpaeter("Rot"), trSpaeter("Rote Wolke"), trSpaeter("Rotes Innenmaß")},
    {0xFFAB47BC, trSpaeter("Violett"), trSpaeter("Violette Wolke"), trSpaeter("Violettes Innenmaß")},
    {0xFF5C6BC0, trSpaeter("Indigo"), trSpaeter("Indigofarbene Wolke"), trSpaeter("Indigofarbenes Innenmaß")},
    {0xFF1E88E5, trSpaeter("Blau"), trSpaeter("Blaue Wolke"), trSpaeter("Blaues Innenmaß")},
    {0xFF43A047, trSpaeter("Grün"), trSpaeter("Grüne Wolke"), trSpaeter("Grünes Innenmaß")},
    {0xFFFDD835, trSpaeter("Gelb"), trSpaeter("Gelbe Wolke"), trSpaeter("Gelbes Innenmaß")},
    {SCHWARZ, trSpaeter("Schwarz"), trSpaeter("Schwarze Wolke"), trSpaeter("Schwarzes Innenmaß")},
}};

// Moves each channel 15 percent of the way to white: 211 becomes 211 + 44 * 0.15 = 217.6, rounded
// to 218, and 0 becomes 38.
Farbe aufgehellt(Farbe farbe) {
  // After three shifts by 8 bits this is the topmost byte: the result is opaque, whatever the
  // given colour was.
  Farbe aus = 0xFF;
  for (const int bit : {16, 8, 0}) {
    const double c = farbe >> bit & 0xFF;
    aus = aus << 8 | Farbe(std::lround(c + (255 - c) * 0.15));
  }
  return aus;
}

}  // namespace

bool hatFormate(AnmerkungsArt art) {
  switch (art) {
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::messung:
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::wolke:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
    case AnmerkungsArt::polylinie:
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      return true;
    default:
      return false;
  }
}

std::vector<WerkzeugFormat> formatVorgaben(AnmerkungsArt art, double breite) {
  std::vector<WerkzeugFormat> aus;
  if (!hatFormate(art)) return aus;
  const bool kasten = art == AnmerkungsArt::textkasten || art == AnmerkungsArt::legende;
  // Boxes with text keep black letters in each colour of frame; other kinds leave the text colour
  // unset.
  const std::optional<Farbe> textfarbe = kasten ? std::optional(SCHWARZ) : std::nullopt;
  for (const FarbVorgabe& f : FARBEN)
    aus.push_back({.name = std::string(f.name), .farbe = f.farbe, .breite = breite, .textfarbe = textfarbe});
  // With clouds there are 14 presets instead of 7. Only those of text boxes are filled, with the
  // lighter shade of their frame.
  if (wolkenfaehig(art)) {
    for (const FarbVorgabe& f : FARBEN) {
      aus.push_back({.name = std::string(f.wolke),
                     .farbe = f.farbe,
                     .breite = breite,
                     .gefuellt = kasten,
                     .textfarbe = textfarbe,
                     .wolkig = 2});
      if (kasten) aus.back().fuellfarbe = aufgehellt(f.farbe);
    }
  }
  if (art == AnmerkungsArt::messung) {
    // Both ends get the reversed arrow, which makes the measurement an inner dimension.
    constexpr auto ENDE = Linienende::geschlossenerPfeilUmgedreht;
    for (const FarbVorgabe& f : FARBEN)
      aus.push_back(
          {.name = std::string(f.innenmass), .farbe = f.farbe, .breite = breite, .anfang = ENDE, .ende = ENDE});
  }
  return aus;
}

}  // namespace ostrel
