// The characters of a page with their places, as the engine finds them.
#pragma once
#include <optional>

#include "data/modell/text/text_einrasten.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

SeitenZeichen seitenZeichen(std::u16string text, const std::vector<PdfRect>& rechtecke);
Aufgabe<std::optional<SeitenZeichen>> seitenZeichenLaden(PdfPagePtr seite);  // nothing for pages without text

}  // namespace ostrel
