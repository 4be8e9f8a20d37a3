// Rewrites a text of a page in a dialog, with everything that can be chosen for it.
#pragma once
#include <optional>

#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "grund/aufgabe.h"

namespace ostrel {

// `bisher` is the change as far as it was made: its `neu` is the text to begin with, its formats are chosen already.
// Nothing when it was cancelled.
Aufgabe<std::optional<TextAenderung>> textBearbeitenDialog(TextObjektInfo info, TextAenderung bisher);

}  // namespace ostrel
