// What an annotation looks like in other programs, as the text of a content stream, and the private texts from which
// the raw passes make line, border and dash entries. Positions are in the page's own coordinates.
#pragma once
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

std::string erscheinungsbild(const Anmerkung& a);
// The same drawing for whoever is no file, the screen above all: each operator with its numbers, "m" {x, y}, "rg" {r,
// g, b}. "gs" stands for the annotation's opacity and blend mode, "d" has the dashes alone.
using Zeichenbefehl = std::function<void(std::string_view befehl, std::span<const double> werte)>;
void erscheinungsbild(const Anmerkung& a, const Zeichenbefehl& ziel);
// Text markup that looks the standard way is left to the viewers, which draw it from its quad points.
bool eigenesMarkierungsBild(const Anmerkung& a);
uint8_t alphaVon(const Anmerkung& a);

std::optional<std::string> linienMarke(const Anmerkung& a);  // "L=10 20 110 20;A=None;E=OpenArrow"; "P=" for polygons
std::optional<std::string> stilMarke(const Anmerkung& a);    // "W=2;D=3 1.5;C=1"

}  // namespace ostrel
