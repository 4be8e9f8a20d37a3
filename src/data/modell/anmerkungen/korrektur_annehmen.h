// Carries out a reviewer's correction mark in the text below it: which characters it means, and how the new text joins
// its neighbours.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/text/text_aenderung.h"
#include "data/modell/text/text_einrasten.h"

namespace ostrel {

PdfPunkt korrekturStelle(const Anmerkung& marke);  // a point on the text that it means

struct Korrekturtext {
  std::string alt{}, neu{};
  Texteingaben eingaben{};  // see TextAenderung
};
// Old and new text of these lines. Nothing when a part of the mark cannot be placed for certain: a correction is
// carried out as a whole or not at all.
std::optional<Korrekturtext> korrekturAnwenden(const Anmerkung& marke, const SeitenZeichen& zeichen,
                                               const std::vector<TextZeile>& zeilen);

}  // namespace ostrel
