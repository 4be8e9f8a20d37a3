// Strokes: their length, what the eraser leaves of them, and the smoothing of a stroke that was just drawn.
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

enum class Glaettung { aus, normal, stark };
const std::array<MitgliedTexte, 3>& texte(Glaettung);
inline Glaettung glaettungAusName(std::string_view name) {
  return ausName<Glaettung>(name).value_or(Glaettung::normal);
}

double zugLaenge(const Linienzug& punkte);

bool radierbar(const Anmerkung& a);
// What a circle leaves of a stroke: pieces, none at all when it is erased, or nothing when it was not touched.
std::optional<std::vector<Linienzug>> strichRadieren(const Linienzug& punkte, PdfPunkt mitte, double radius);

// Each annotation that the eraser's way changed, with what replaces it.
using Radiert = std::vector<std::pair<AnmerkungPtr, std::vector<AnmerkungPtr>>>;
Radiert entlangRadieren(const std::vector<AnmerkungPtr>& anmerkungen, PdfPunkt von, PdfPunkt bis, double durchmesser);

Linienzug strichGlaetten(const Linienzug& punkte, Glaettung glaettung);

}  // namespace ostrel
